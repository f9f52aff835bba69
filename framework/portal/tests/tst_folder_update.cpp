#include "framework/portal/folder_update.h"
#include "testing/crash.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

class FolderUpdateTest : public QObject {
    Q_OBJECT

    using Files = QMap<QString, QByteArray>;

    static void fill(const QDir& folder, const Files& files) {
        for (const QString& name : files.keys()) {
            QVERIFY(FileUtility::mkpath(QFileInfo(folder, name).path()));
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(files[name]) > 0);
        }
    }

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
    void aCrashLeavesOneVersionAndTheUsersFiles() {
        const Files update{{"iteminfo.json", "2"}, {"main.qml", "2"}, {"qml/a.qml", "2"}};
        const Files before{{"iteminfo.json", "1"},
                           {"main.qml", "1"},
                           {"qml/a.qml", "1"},
                           {"qml/.notes", "mine"},
                           {"own/trees.db", "mine"}};
        Files after = before;
        after.insert(update);
        const QFile::Permissions closed = QFile::ReadUser | QFile::WriteUser | QFile::ExeUser |
                                          QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
        // In memory where possible: an update waits for all that anybody has written to its disk.
        const QString place = QFileInfo("/dev/shm").isWritable() ? "/dev/shm" : QDir::tempPath();
        bool crashed = true;
        for (int step = 0; crashed; ++step) {
            const QTemporaryDir apps(place + "/apps");
            const QString app = apps.filePath("app"), gathered = apps.filePath("gathered");
            fill(app, before);
            fill(gathered, update);
            QVERIFY(QFile::setPermissions(app + "/own", closed) && QFile::link("own", app + "/to"));
            crashed = crashAtStep(step, [&] { updateFolder(gathered, app); });
            QVERIFY(QDir(gathered).removeRecursively());
            if (!crashed || contentOf(app) != before)
                QCOMPARE(contentOf(app), after);
            QCOMPARE(QFile::permissions(app + "/own"), closed);
            QCOMPARE(QFile::symLinkTarget(app + "/to"), app + "/own");
        }
    }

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
