#include "utility_qt/replaced_file.h"

#include "core/sqlite_rs/handles/foreign_log.h"
#include "utility_qt/file_utility.h"

#include <cstdio>
#include <utility>
#include <vector>

namespace {

bool renameOver(const QString& source, const QString& target) {
    return std::rename(QFile::encodeName(source), QFile::encodeName(target)) == 0;
}

QString nameAside(const QString& journal) {
    const auto isTaken = [](const std::string& name) {
        const QFileInfo file(QFile::decodeName(name.c_str()));
        return file.exists() || file.isSymLink();
    };
    const std::string name =
        Vorl_runtimecore::Sqlite_rs::name_aside(QFile::encodeName(journal).toStdString(), isTaken);
    return QFile::decodeName(name.c_str());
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
    succeeded = succeeded && replace();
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
