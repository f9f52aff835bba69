/*
 * Checks that updating a folder from a gathered one leaves a whole item, keeps the files that the
 * update does not bring, and does so when processes compete or crash. The tests build their
 * folders from maps of relative path to content, run the update and compare all files read back
 * with an expected map. So a stray or lost file fails a test as well as a wrong content does.
 */
#include "framework/portal/folder_update.h"
#include "framework/portal/gathering_folder.h"
#include "testing/crash.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

#include <sys/wait.h>
#include <unistd.h>

class FolderUpdateTest : public QObject {
    Q_OBJECT

    using Files = QMap<QString, QByteArray>;

    // Writes the files and the folders they need. Contents must not be empty, as a write of 0
    // bytes fails the check.
    static void fill(const QDir& folder, const Files& files) {
        for (const QString& name : files.keys()) {
            QVERIFY(FileUtility::mkpath(QFileInfo(folder, name).path()));
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(files[name]) > 0);
        }
    }

    // Hidden files count, so that leftovers show. Empty folders and links to folders do not
    // appear, so the crash test has to check its link separately.
    static Files contentOf(const QDir& folder) {
        Files files;
        QDirIterator entries(folder.path(), QDir::Files | QDir::Hidden,
                             QDirIterator::Subdirectories);
        while (entries.hasNext()) {
            const QString path = entries.next();
            files[folder.relativeFilePath(path)] = FileUtility::readFile(path);
        }
        return files;
    }

private slots:
    void downloadsOfSeveralProcessesLeaveAWholeItem() {
        const Files files{
            {"iteminfo.json", "1"}, {"qmldir", "1"}, {"a/b.qml", "1"}, {"a/c.qml", "1"}};
        // The processes may meet in another order each time, hence several rounds.
        for (int round = 0; round < 10; ++round) {
            const QTemporaryDir items;
            QDir(items.path()).mkdir(".partial-module"); // a crash has left it
            std::vector<pid_t> processes;
            for (int i = 0; i < 3; ++i) {
                // In the child, fork returns 0, so the last element of its own copy of the list
                // sends it into the branch below.
                processes.push_back(fork());
                if (processes.back() == 0) {
                    const auto gathering =
                        std::make_unique<GatheringFolder>(items.path(), "module");
                    fill(gathering->path(), files);
                    const bool isUpdated =
                        updateFolder(gathering->path(), items.filePath("module"));
                    // Leaves without running destructors. Otherwise the child's copy of `items`
                    // would remove the folder that its siblings and the parent still use.
                    _exit(isUpdated ? 0 : 1);
                }
            }
            for (const pid_t process : processes) {
                // A status of 0 means a normal exit with code 0. The -1 stays, and fails the
                // check, if waitpid itself fails.
                int status = -1;
                waitpid(process, &status, 0);
                QCOMPARE(status, 0);
            }
            QCOMPARE(contentOf(items.filePath("module")), files);
            // Made and destroyed at once. After that nothing but the item may be left, neither the
            // folder of the crash nor any of the children's.
            GatheringFolder(items.path(), "module");
            QCOMPARE(QDir(items.path())
                         .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                     QStringList("module"));
        }
    }

    // "a/b.qml" stays as it was and the missing "a/c.qml" arrives, but "iteminfo.json" is replaced
    // even though old files are kept.
    void anIncompleteItemGetsWhatItLacks() {
        const QTemporaryDir items;
        fill(items.filePath("module"), {{"iteminfo.json", "old"}, {"a/b.qml", "mine"}});
        fill(items.filePath("fresh"),
             {{"iteminfo.json", "new"}, {"a/b.qml", "new"}, {"a/c.qml", "new"}});
        QVERIFY(updateFolder(items.filePath("fresh"), items.filePath("module"), OldFiles::Kept));
        QCOMPARE(contentOf(items.filePath("module")),
                 (Files{{"iteminfo.json", "new"}, {"a/b.qml", "mine"}, {"a/c.qml", "new"}}));
    }

    // The replaced database and its "-wal" file move aside under names with the same number. The
    // log's name without a number is taken by an earlier update, so both get "-2", although the
    // database's would be free. "own.db" is not in the update and keeps its log.
    void aDatabaseGetsNoLogOfItsFormerVersion() {
        const QByteArray log = "\x37\x7f\x06\x82", earlier = "of an earlier update";
        const QTemporaryDir apps;
        fill(apps.filePath("app"), {{"trees.db", "old"},
                                    {"trees.db-wal", log},
                                    {"trees.db-wal-of-replaced-file", earlier},
                                    {"own.db", "mine"},
                                    {"own.db-wal", log}});
        fill(apps.filePath("gathered"), {{"trees.db", "new"}});
        QVERIFY(updateFolder(apps.filePath("gathered"), apps.filePath("app")));
        QCOMPARE(contentOf(apps.filePath("app")), (Files{{"trees.db", "new"},
                                                         {"trees.db-of-replaced-file-2", "old"},
                                                         {"trees.db-wal-of-replaced-file", earlier},
                                                         {"trees.db-wal-of-replaced-file-2", log},
                                                         {"own.db", "mine"},
                                                         {"own.db-wal", log}}));
    }

    void aCrashLeavesOneVersionAndTheUsersFiles() {
        const Files update{{"iteminfo.json", "2"}, {"main.qml", "2"}, {"qml/a.qml", "2"}};
        const Files before{{"iteminfo.json", "1"},
                           {"main.qml", "1"},
                           {"qml/a.qml", "1"},
                           {"qml/.notes", "mine"},
                           {"own/trees.db", "mine"}};
        // Inserting a map overwrites equal keys: three files with "2" and the user's two files
        // remain.
        Files after = before;
        after.insert(update);
        // Qt reports the rights of a file's owner and those of the current user separately, so the
        // comparison below needs both sets.
        const QFile::Permissions closed = QFile::ReadUser | QFile::WriteUser | QFile::ExeUser |
                                          QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
        // In memory where possible: an update waits for all that anybody has written to its disk.
        const QString place = QFileInfo("/dev/shm").isWritable() ? "/dev/shm" : QDir::tempPath();
        bool crashed = true;
        // Crashes at step 0, then 1 and so on, each time on new folders, until an update gets
        // through.
        for (int step = 0; crashed; ++step) {
            const QTemporaryDir apps(place + "/apps");
            const QString app = apps.filePath("app"), gathered = apps.filePath("gathered");
            fill(app, before);
            fill(gathered, update);
            QVERIFY(QFile::setPermissions(app + "/own", closed) && QFile::link("own", app + "/to"));
            crashed = crashAtStep(step, [&] { updateFolder(gathered, app); });
            // The app must be whole without what is left of the gathered files.
            QVERIFY(QDir(gathered).removeRecursively());
            // After a crash either version will do, but no mix of them. An update that got through
            // must have left the new one.
            if (!crashed || contentOf(app) != before)
                QCOMPARE(contentOf(app), after);
            QCOMPARE(QFile::permissions(app + "/own"), closed);
            // Qt gives the target as an absolute path, though the link holds just "own".
            QCOMPARE(QFile::symLinkTarget(app + "/to"), app + "/own");
        }
    }

    // The gathered file "own" meets a folder of that name. The whole update is refused, so "a.qml"
    // keeps its "1" too.
    void aFileNeverTakesThePlaceOfAFolder() {
        const QTemporaryDir apps;
        const Files before{{"a.qml", "1"}, {"own/trees.db", "mine"}};
        fill(apps.filePath("app"), before);
        fill(apps.filePath("gathered"), {{"a.qml", "2"}, {"own", "2"}});
        QVERIFY(!updateFolder(apps.filePath("gathered"), apps.filePath("app")));
        QCOMPARE(contentOf(apps.filePath("app")), before);
    }
};

QTEST_GUILESS_MAIN(FolderUpdateTest)
#include "tst_folder_update.moc"
