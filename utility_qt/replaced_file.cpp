#include "utility_qt/replaced_file.h"

#include "core/sqlite_files/safe_files.h"
#include "core/sqlite_rs/handles/foreign_log.h"
#include "utility_qt/file_utility.h"

#include <cstdio>
#include <filesystem>
#include <utility>
#include <vector>

using Vorl_runtimecore::Sqlite_files::write_journals_back;

namespace {

bool renameOver(const QString& source, const QString& target) {
    return std::rename(QFile::encodeName(source), QFile::encodeName(target)) == 0;
}

QString nameOfReplacedFile(const QString& keptJournal) {
    const std::string journal = QFile::encodeName(keptJournal).toStdString();
    return QFile::decodeName(Vorl_runtimecore::Sqlite_rs::name_of_replaced_file(journal).c_str());
}

bool isTaken(const QString& path) {
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

QString nameAside(const QString& journal) {
    const auto isTaken = [](const std::string& name) {
        const QString path = QFile::decodeName(name.c_str());
        return ::isTaken(path) || ::isTaken(nameOfReplacedFile(path));
    };
    const std::string name =
        Vorl_runtimecore::Sqlite_rs::name_aside(QFile::encodeName(journal).toStdString(), isTaken);
    return QFile::decodeName(name.c_str());
}

// As a hard link, which takes neither time nor space, where the disk has them.
bool keepFile(const QString& path, const QString& kept) {
    const std::filesystem::path source = QFile::encodeName(path).toStdString();
    const std::filesystem::path target = QFile::encodeName(kept).toStdString();
    std::error_code error;
    std::filesystem::create_hard_link(source, target, error);
    return !error || std::filesystem::copy_file(source, target, error);
}

} // namespace

// The journals can go only one by one, and before the new file comes. So all is kept under other
// names first, and then the former database is made whole without them: whenever this ends, its
// last edits are in what lies at `path`.
bool replaceFile(const QString& path, const std::function<bool()>& replace) {
    std::vector<std::pair<QString, QString>> aside;
    bool succeeded = true, isWritable = QFile::exists(path);
    for (const QString& journal : {path + "-journal", path + "-wal", path + "-shm"}) {
        if (databaseOfJournal(journal).isNull()) {
            isWritable = isWritable && QFileInfo(journal).size() == 0; // SQLite would remove it
            continue;
        }
        aside.emplace_back(journal, nameAside(journal));
        succeeded = succeeded && keepFile(journal, aside.back().second);
    }
    QString former; // the file that is replaced
    for (const auto& [journal, kept] : aside) {
        const QString name = nameOfReplacedFile(kept);
        if (!succeeded || name.isEmpty() || !QFile::exists(path))
            continue;
        former = name;
        if (!keepFile(path, former))
            qWarning("%s cannot be kept as %s.", qUtf8Printable(path), qUtf8Printable(former));
    }
    if (succeeded && !aside.empty() && isWritable)
        write_journals_back(QFile::encodeName(QFileInfo(path).absoluteFilePath()).toStdString());
    QStringList moved; // the journals that SQLite has not removed
    for (const auto& [journal, kept] : aside) {
        if (!succeeded || !isTaken(journal))
            continue;
        QFile::remove(kept); // or it is the same file, and stays under both names
        succeeded = renameOver(journal, kept);
        if (succeeded)
            moved.append(journal);
    }
    succeeded = succeeded && replace();
    if (!succeeded && !former.isEmpty())
        QFile::remove(former);
    for (const auto& [journal, kept] : aside) {
        if (!succeeded && moved.contains(journal))
            renameOver(kept, journal);
        else if (!succeeded || journal.endsWith("-shm")) // only the index of the log
            QFile::remove(kept);
        else
            qWarning("%s has replaced another file. The last edits of that are not in it, but kept "
                     "in %s.",
                     qUtf8Printable(path), qUtf8Printable(kept));
    }
    return succeeded;
}

QString databaseOfJournal(const QString& path) {
    for (const auto& [ending, start] : {std::pair("-journal", "\xd9\xd5\x05\xf9"),
                                        {"-wal", "\x37\x7f\x06"},
                                        {"-shm", "\x18\xe2\x2d"}}) {
        if (!path.endsWith(QLatin1String(ending)))
            continue;
        QFile file(path); // which people may have named so by themselves
        if (FileUtility::openToRead(file) && file.peek(4).startsWith(start))
            return path.chopped(qstrlen(ending));
    }
    return {};
}

void warnOfLeftLog(const QString& path) {
    const QString log = path + "-wal";
    if (!databaseOfJournal(log).isNull())
        qWarning("%s goes without its last edits, which are in %s. Both files belong together.",
                 qUtf8Printable(path), qUtf8Printable(log));
}
