/*
 * Keeps text files in a folder two levels below a root, and deletes folders without following
 * links. Writing first makes both levels and checks who owns them; reading checks the owners too
 * and gives an empty text where it cannot read. Removal goes depth first through clear_directory,
 * which the scratch folders use as well.
 */
#include "runtime_qt/core/recovery_folder.h"

#include "utility_qt/file_utility.h"

#include <QDebug>

namespace VorlRuntimeQt {

bool clear_directory(const QString& path, bool remove_itself) {
    const QFileInfo folder(path);
    if (FileUtility::leadsAstray(path, FileUtility::Renaming))
        return false;
    // Tested before exists(), which follows links: a dangling one would pass for a missing folder
    // and stay behind.
    if (folder.isSymLink())
        return !remove_itself || QFile::remove(path);
    if (!folder.exists())
        return true;
    const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& entry : QDir(path).entryInfoList(everything, QDir::DirsFirst)) {
        // isDir() is also true for a link to a folder; without the second test the recursion would
        // empty the link's target.
        const bool cleared = entry.isDir() && !entry.isSymLink()
                                 ? clear_directory(entry.filePath(), remove_itself)
                                 : QFile::remove(entry.filePath());
        if (!cleared)
            return false;
    }
    return !remove_itself || QDir().rmdir(path);
}

Recovery_folder::Recovery_folder(const QString& root, const QString& kind, const QString& name)
    : path_(QDir(root).absoluteFilePath(kind + '/' + name)) {}

bool Recovery_folder::is_own_() const {
    return FileUtility::isOwn(QFileInfo(path_).path()) && FileUtility::isOwn(path_);
}

bool Recovery_folder::make() const {
    const QString kind = QFileInfo(path_).path();
    // The upper folder is checked before anything is made in it; is_own_() then checks both
    // levels.
    return FileUtility::mkpath(kind) && FileUtility::isOwn(kind) && FileUtility::mkpath(path_) &&
           is_own_();
}

QString Recovery_folder::read(const QString& file_name) const {
    const QString file = path_ + '/' + file_name;
    return is_own_() && QFile::exists(file) ? QString::fromUtf8(FileUtility::readFile(file))
                                            : QString();
}

bool Recovery_folder::write(const QString& file_name, const QString& text) const {
    if (make() && FileUtility::writeFile(path_ + '/' + file_name, text.toUtf8()))
        return true;
    qWarning() << "The job cannot be taken up later: unable to write to" << path_;
    return false;
}

void Recovery_folder::remove() const {
    const QString kind = QFileInfo(path_).path();
    // rmdir fails on a folder that still holds something, so other folders of the same kind
    // survive.
    if (!QFileInfo(kind).isSymLink() && clear_directory(path_, true))
        QDir().rmdir(kind);
    else
        qWarning() << "Unable to remove" << path_;
}

} // namespace VorlRuntimeQt
