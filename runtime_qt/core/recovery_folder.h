#pragma once

#include <QString>

namespace VorlRuntimeQt {

// Removes the files below a folder, and with `remove_itself` the folders too. A link is removed,
// never entered. Stops with false at the first thing that stays; true for a missing folder.
bool clear_directory(const QString& path, bool remove_itself);

// A recovery folder holds what a request needs to take up its job on a server after the process has
// ended. It is "<root>/<kind>/<name>"; the root is the user's, and is never removed.
class Recovery_folder {
public:
    Recovery_folder(const QString& root, const QString& kind, const QString& name);

    // Absolute.
    QString path() const { return path_; }

    // Empty for a file that is not there.
    QString read(const QString& file_name) const;
    // Leaves the old text or the new, whatever happens. A failure is logged.
    bool write(const QString& file_name, const QString& text) const;
    // With the folder of its kind, if that holds no other.
    void remove() const;

private:
    QString path_;
};

} // namespace VorlRuntimeQt
