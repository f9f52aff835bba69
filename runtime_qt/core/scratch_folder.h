#pragma once

#include <QString>

namespace VorlRuntimeQt {

// Where this process keeps what must not outlive it: a folder in the system's temporary one that
// only its owner can enter. It goes with the process. For any thread.
QString scratch_folder();

// Removes the folders that processes have left which were killed.
void remove_abandoned_scratch_folders();

} // namespace VorlRuntimeQt
