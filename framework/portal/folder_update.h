#pragma once

#include <QString>

// What becomes of a file that an update also has. The item's description is always replaced.
enum class OldFiles { Replaced, Kept };

// Gives the folder `target` the files of the folder `source`, which lies on the same file system,
// and keeps its other files. What is left at `source` afterwards is for the caller to remove.
//
// It happens in one step: a failure or a crash leaves the old folder or the new. Only where files
// cannot be linked or folders exchanged (memory cards), or where `target` holds a read-only folder
// or a link in place of a folder of `source`, are the files moved one by one.
//
// One process at a time updates the folders beside `target`.
bool updateFolder(const QString& source, const QString& target,
                  OldFiles oldFiles = OldFiles::Replaced);
