#pragma once

#include "runtime_qt/core/job.h"

namespace VorlRuntimeQt {

// A claim keeps all other jobs, of any process, from working on the same file or folder for as long
// as a copy of it lives. It is the file "<path>.lock"; that of a process that has died is void.
using File_claim = std::shared_ptr<void>;

// Null while somebody else has the claim. Throws Job_failure if the lock cannot be written.
File_claim try_to_claim(const QString& path);

// Waits for its turn.
Job<File_claim> claim(QString path);

} // namespace VorlRuntimeQt
