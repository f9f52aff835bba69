#include "utility_qt/replaced_file.h"

#include <QtTest>

#include <sqlite3.h>

namespace {

// Runs the SQL, and returns the last value that it gives.
QString ask(sqlite3* database, const QByteArray& sql) {
    QString answer;
    char* error = nullptr;
    const auto take = [](void* answer, int, char** values, char**) {
        *static_cast<QString*>(answer) = values[0];
        return 0;
    };
    return sqlite3_exec(database, sql.constData(), take, &answer, &error) == SQLITE_OK ? answer
                                                                                       : error;
}

std::shared_ptr<sqlite3> open(const QString& path) {
    sqlite3* database = nullptr;
    sqlite3_open(QFile::encodeName(path), &database);
    return {database, sqlite3_close};
}

void copyDatabase(const QString& source, const QString& target) {
    for (const char* ending : {"", "-wal", "-journal"})
        QFile::copy(source + ending, target + ending);
}

} // namespace

class TestReplacedFile : public QObject {
    Q_OBJECT

private slots:
    void theFormerDatabaseIsWholeUntilTheNewOneIsThere_data() {
        QTest::addColumn<QByteArray>("mode");
        QTest::addColumn<bool>("isOpen");
        QTest::newRow("with the log of an app that was killed") << QByteArray("wal") << false;
        QTest::newRow("with a log in use") << QByteArray("wal") << true;
        QTest::newRow("with an edit that was cut") << QByteArray("delete") << false;
    }

    // An app may end just then.
    void theFormerDatabaseIsWholeUntilTheNewOneIsThere() {
        QFETCH(QByteArray, mode);
        QFETCH(bool, isOpen);
        const QTemporaryDir folder;
        const QString written = folder.filePath("written.db"), left = folder.filePath("left.db"),
                      path = isOpen ? written : folder.filePath("trees.db");
        const auto database = open(written);
        ask(database.get(), "PRAGMA journal_mode = " + mode +
                                "; PRAGMA cache_size = 2; CREATE TABLE trees (name, bark);"
                                " WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n"
                                " WHERE i < 99) INSERT INTO trees SELECT 'oak', zeroblob(3000)"
                                " FROM n");
        if (mode == "delete")
            ask(database.get(), "BEGIN; UPDATE trees SET name = 'elm', bark = zeroblob(3001)");
        if (!isOpen)
            copyDatabase(written, path);
        constexpr char oaks[] = "PRAGMA integrity_check; SELECT count(*) FROM trees WHERE name ="
                                " 'oak' AND length(bark) = 3000";
        const bool isReplaced = replaceFile(path, [&] {
            copyDatabase(path, left);
            return false;
        });
        QVERIFY(!isReplaced);
        QCOMPARE(ask(open(left).get(), oaks), "99");
        QCOMPARE(ask(open(path).get(), oaks), "99");
    }
};

QTEST_GUILESS_MAIN(TestReplacedFile)
#include "tst_replaced_file.moc"
