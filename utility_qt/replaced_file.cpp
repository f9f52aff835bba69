#include "utility_qt/replaced_file.h"

#include "utility_qt/file_utility.h"

#include <cstdio>

namespace {

bool renameOver(const QString& source, const QString& target) {
    return std::rename(QFile::encodeName(source), QFile::encodeName(target)) == 0;
}

} // namespace

bool replaceFile(const QString& path, const std::function<bool()>& replace) {
    QStringList aside;
    bool succeeded = true;
    for (const QString& journal : {path + "-journal", path + "-wal", path + "-shm"}) {
        if (databaseOfJournal(journal).isNull())
            continue;
        succeeded = succeeded && renameOver(journal, journal + replacedFileEnding);
        if (succeeded)
            aside += journal;
    }
    succeeded = succeeded && replace();
    for (const QString& journal : aside) {
        if (!succeeded)
            renameOver(journal + replacedFileEnding, journal);
        else if (journal.endsWith("-shm")) // only the index of the log
            QFile::remove(journal + replacedFileEnding);
        else
            qWarning("%s has replaced another file. The last edits of that are not in it, but kept "
                     "in %s%s.",
                     qUtf8Printable(path), qUtf8Printable(journal), replacedFileEnding);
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
