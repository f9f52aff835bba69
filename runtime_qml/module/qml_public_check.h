#pragma once

#include <QUrl>
#include <QVariant>

#include <memory>

namespace VorlRuntimeQt {
class Http_client;
class Http_transfer;
} // namespace VorlRuntimeQt

// Finds out whether a layer shows some of its features to everybody, for this module's own QML
// components. Tasks can't tell: once the user has signed in at a server, they show that to all its
// services. Applications don't see it.
class QmlPublicCheck : public QObject {
    Q_OBJECT

public:
    explicit QmlPublicCheck(QObject* parent = nullptr);
    ~QmlPublicCheck() override;

    // Asks the layer for those features without a sign-in.
    Q_INVOKABLE void ask(const QUrl& layer, const QVariantList& objectIds);

signals:
    // `isPublic` is also false where there was no answer.
    void answered(bool isPublic);

private:
    const std::unique_ptr<VorlRuntimeQt::Http_client> m_client;
    std::unique_ptr<VorlRuntimeQt::Http_transfer> m_transfer;
};
