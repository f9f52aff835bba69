#include "runtime_qt/core/recovery_folder.h"

#include "utility_qt/file_utility.h"

#include <QDebug>

namespace VorlRuntimeQt {

bool clear_directory(const QString& path, bool remove_itself) {
    const QFileInfo folder(path);
    if (folder.isSymLink())
        return !remove_itself || QFile::remove(path);
    if (!folder.exists())
        return true;
    const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& entry : QDir(path).entryInfoList(everything, QDir::DirsFirst)) {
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

QString Recovery_folder::read(const QString& file_name) const {
    const QString file = path_ + '/' + file_name;
    return QFile::exists(file) ? QString::fromUtf8(FileUtility::readFile(file)) : QString();
}

bool Recovery_folder::write(const QString& file_name, const QString& text) const {
    if (FileUtility::mkpath(path_) &&
        FileUtility::writeFile(path_ + '/' + file_name, text.toUtf8()))
        return true;
    qWarning() << "The job cannot be taken up later: unable to write to" << path_;
    return false;
}

void Recovery_folder::remove() const {
    if (clear_directory(path_, true))
        QDir().rmdir(QFileInfo(path_).path());
    else
        qWarning() << "Unable to remove" << path_;
}

} // namespace VorlRuntimeQt
