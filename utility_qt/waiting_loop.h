#pragma once

#include <QEventLoop>
#include <QPointer>
#include <QVector>

// The event loop of a call that waits in the midst of its caller's code, such as a handler in QML.
// The app lives on meanwhile, and may close the very page whose handler waits. So in the GUI thread
// whatever is due for deletion by `deleteLater`, as pages are, stays until the caller has returned
// to the event loop below it. Items vanish from the screen at once.
class WaitingLoop : public QEventLoop {
public:
    WaitingLoop();
    ~WaitingLoop() override;

private:
    bool eventFilter(QObject* object, QEvent* event) override;

    QVector<QPointer<QObject>> m_leaving;
};
