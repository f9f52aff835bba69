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

    // Whether the folder exists afterwards and is the user's. Where several accounts may write to
    // the root, another one's folder could lead the job's files elsewhere.
    bool make() const;

    // Empty for a file that is not there, and in another account's folder.
    QString read(const QString& file_name) const;
    // Leaves the old text or the new, whatever happens. A failure is logged.
    bool write(const QString& file_name, const QString& text) const;
    // With the folder of its kind, if that holds no other.
    void remove() const;

private:
    bool is_own_() const;

    QString path_;
};

} // namespace VorlRuntimeQt
