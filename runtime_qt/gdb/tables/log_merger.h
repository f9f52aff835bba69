#pragma once

#include "runtime_qt/gdb/tables/edit_listener.h"

#include <QTimer>

#include <chrono>

namespace VorlRuntimeQt {

// A LogMerger brings the edits of a database into its file, on its own thread: on another one that
// could spoil a copy which a script is just taking. Each merge waits for the disk several times. So
// the first edit after a quiet time is merged at once, but while more follow, that is done every
// ten seconds, and once they end. Where the disk is full, it says so once and tries again as often.
// Without edits it sleeps. It ends with the database.
class LogMerger : public QTimer {
public:
    using Database = Vorl_runtimecore::Map_renderer::Shared_database;

    LogMerger(std::weak_ptr<Database> database, QObject* parent);

private:
    using Clock = std::chrono::steady_clock;

    void noteEdit();
    void merge();

    const std::weak_ptr<Database> database_;
    const EditListener listener_;
    Clock::time_point lastEdit_;
    Clock::time_point mergeBy_;
    bool hasFailed_ = false;
};

} // namespace VorlRuntimeQt
