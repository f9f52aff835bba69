#pragma once

#include "utility_qt/path_lock.h"

#include <QLocalServer>

#include <functional>
#include <memory>

// An app that plays on this display. Two of them would write the same settings and files, and each
// would undo what the other has kept there. So whoever starts an app once more, as by a second tap
// on its icon, gets the window that is there.
class RunningApp {
public:
    // `app` is all that tells it from others. While it plays here, `show` is called for each start
    // that has found it.
    RunningApp(const QStringList& app, std::function<void()> show);

    // Whether another process plays it, which has shown its window.
    bool isElsewhere() const { return m_isElsewhere; }

private:
    std::unique_ptr<PathLock> m_lock; // until all that the app writes is written
    QLocalServer m_server;
    bool m_isElsewhere = false;
};
