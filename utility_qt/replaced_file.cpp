#include "utility_qt/replaced_file.h"

#include "core/sqlite_rs/handles/foreign_log.h"
#include "utility_qt/file_utility.h"

#include <cstdio>
#include <filesystem>
#include <utility>
#include <vector>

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

bool replaceFile(const QString& path, const std::function<bool()>& replace) {
    std::vector<std::pair<QString, QString>> aside;
    bool succeeded = true;
    for (const QString& journal : {path + "-journal", path + "-wal", path + "-shm"}) {
        if (databaseOfJournal(journal).isNull())
            continue;
        const QString kept = nameAside(journal);
        succeeded = succeeded && renameOver(journal, kept);
        if (succeeded)
            aside.emplace_back(journal, kept);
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
    succeeded = succeeded && replace();
    if (!succeeded && !former.isEmpty())
        QFile::remove(former);
    for (const auto& [journal, kept] : aside) {
        if (!succeeded)
            renameOver(kept, journal);
        else if (journal.endsWith("-shm")) // only the index of the log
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
