#include "framework/files/file.h"
#include "framework/files/file_folder.h"
#include "framework/files/file_info.h"
#include "framework/logging/log_output.h"
#include "framework/settings/settings.h"
#include "framework/utility/damaged_json.h"
#include "framework/zip/zip_reader.h"
#include "framework/zip/zip_writer.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"

#include <QtTest>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

class OddFilesTest : public QObject {
    Q_OBJECT

private slots:
    void aPipeIsNotWaitedFor() {
        const QTemporaryDir home;
        const QString path = home.filePath("pipe");
        QCOMPARE(::mkfifo(QFile::encodeName(path), 0600), 0);
        File file(path);
        for (const int mode : {File::OpenModeReadOnly, File::OpenModeWriteOnly}) {
            QVERIFY(!file.open(mode));
            QCOMPARE(file.error(), int(File::ErrorOpen));
        }
        QVERIFY(!FileUtility::writeFile(path, "text"));
        QVERIFY(!LogOutput::openFile(path, false));
        const std::unique_ptr<Settings> settings(FileFolder(home.path()).settingsFile("pipe"));
        QCOMPARE(settings->value("tree", "none").toString(), "none");

        const int reader = ::open(QFile::encodeName(path), O_RDONLY | O_NONBLOCK);
        char text[5] = {};
        QVERIFY(FileUtility::writeFile(path, "text"));
        QCOMPARE(::read(reader, text, 4), 4);
        ::close(reader);
        QCOMPARE(text, "text");
    }

    void whatLiesOnNoDiskIsNotLookedForEndlessly() {
        const QTemporaryDir home;
        ZipWriter writer;
        writer.setPath(home.filePath("a.zip"));
        QVERIFY(writer.addFile(QCoreApplication::applicationFilePath(), "a"));
        ZipReader reader;
        reader.setPath(home.filePath("a.zip"));
        QVERIFY(!reader.extractFile("a", ""));
        for (const char* const path : {"", ":lost", ":/lost/oak"}) {
            for (const int mode : {0, 1, 2, 59})
                QVERIFY(!File(QString(path)).open(mode));
        }
    }

    void whatHasNoEndIsNotReadToIt() {
        File file("/dev/zero");
        QVERIFY(file.open(File::OpenModeReadOnly));
        QCOMPARE(file.read(3).toByteArray().size(), 3);
        QCOMPARE(file.readAll().toByteArray().size(), 0);
        QCOMPARE(file.error(), int(File::ErrorRead));
    }

    void aHugeFileIsNotReadAtOnce() {
        const QTemporaryDir home;
        QImage(1, 1, QImage::Format_RGB32).save(home.filePath("huge"), "PNG");
        QVERIFY(!PictureUtility::readFile(home.filePath("huge")).isNull());
        QVERIFY(QFile::resize(home.filePath("huge"), FileUtility::largestFileInMemory + 1));
        FileFolder folder(home.path());
        QVERIFY(PictureUtility::readFile(home.filePath("huge")).isNull());
        QCOMPARE(folder.readFile("huge").toByteArray().size(), 0);
        const std::unique_ptr<Settings> settings(folder.settingsFile("huge"));
        settings->setValue("tree", "oak");
        settings->sync();
        QVERIFY(!keepIfDamagedJson(home.filePath("huge"),
                                   FileUtility::readFile(home.filePath("huge"))));

        File file(home.filePath("huge"));
        QVERIFY(file.open(File::OpenModeReadOnly));
        QCOMPARE(file.readAll().toByteArray().size(), 0);
        QCOMPARE(file.error(), int(File::ErrorRead));
        QCOMPARE(file.read(4).toByteArray(), QByteArray("\x89PNG"));
        QCOMPARE(file.readAll().toByteArray().size(), FileUtility::largestFileInMemory - 3);
    }

    void nothingIsWrittenThroughAnothersLink() {
        const QTemporaryDir home;
        FileFolder folder(home.path());
        const std::pair<const char*, std::function<void(const QString&)>> writers[] = {
            {"text", [&](const QString& name) { folder.writeTextFile(name, "new"); }},
            {"file",
             [&](const QString& name) { File(home.filePath(name)).open(File::OpenModeWriteOnly); }},
            {"log", [&](const QString& name) { LogOutput::openFile(home.filePath(name), false); }},
            {"settings.ini",
             [&](const QString& name) {
                 const std::unique_ptr<Settings> settings(folder.settingsFile(name));
                 settings->setValue("tree", "oak");
             }},
            {"settings.json", [&](const QString& name) {
                 Settings(home.filePath(name), Settings::jsonFormat()).setValue("tree", "oak");
             }}};
        for (const bool isOwn : {true, false}) {
            for (const auto& [name, write] : writers) {
                const QString target = home.filePath("diary");
                const QString link = home.filePath(name);
                QVERIFY(FileUtility::writeFile(target, "{}"));
                QFile::remove(link);
                QVERIFY(QFile::link(target, link));
                constexpr uid_t another = 65534;
                if (!isOwn && ::lchown(QFile::encodeName(link), another, another) != 0)
                    QSKIP("Only root can give a link away");
                write(name);
                QVERIFY2((FileUtility::readFile(target) == "{}") != isOwn, name);
            }
        }
    }

    // In a folder where everybody may put something, it may lead to what only the user can read.
    void nothingIsHandedOnThroughAPlantedLink() {
        constexpr uid_t another = 65534;
        const QTemporaryDir home, shared;
        FileFolder folder(shared.path());
        ZipWriter archive, other;
        archive.setPath(home.filePath("copies.zip"));
        other.setPath(shared.filePath("pack"));
        const QString copy = home.filePath("copy");
        const QString link = shared.filePath("link");
        const auto isCopied = [&](const char* name) {
            const bool copied = folder.copyFile(name, copy);
            return QFile::remove(copy) && copied;
        };
        const std::pair<const char*, std::function<bool()>> readers[] = {
            {"read", [&] { return folder.readTextFile("link") == "private"; }},
            {"copied", [&] { return isCopied("link"); }},
            {"copied from a folder", [&] { return isCopied("folder/letter"); }},
            {"packed", [&] { return archive.addFile(link); }}};
        const std::pair<const char*, std::function<bool()>> writers[] = {
            {"opened to all", [&] { return FileInfo(link).setPermissions(0x6666); }},
            {"packed into", [&] { return other.addFile(home.filePath("note")); }}};
        const std::pair<const char*, QString> links[] = {{"link", home.filePath("letter")},
                                                         {"folder", home.path()},
                                                         {"pack", home.filePath("copies.zip")}};
        QVERIFY(FileUtility::writeFile(home.filePath("letter"), "private"));
        QVERIFY(FileUtility::writeFile(home.filePath("note"), "public"));

        struct Case {
            uid_t owner;
            mode_t folder;
            bool isRead;
            bool isWritten;
        };
        for (const Case& each :
             {Case{::geteuid(), 0777, true, true}, Case{another, 0777, false, false},
              Case{another, 0755, true, false}}) {
            for (const auto& [name, target] : links) {
                const QString path = shared.filePath(name);
                QFile::remove(path);
                QVERIFY(QFile::link(target, path));
                if (each.owner == another &&
                    ::lchown(QFile::encodeName(path), another, another) != 0)
                    QSKIP("Only root can give a link away");
            }
            QCOMPARE(::chmod(QFile::encodeName(shared.path()), each.folder), 0);
            for (const auto& [deed, succeeds] : readers)
                QVERIFY2(succeeds() == each.isRead, deed);
            for (const auto& [deed, succeeds] : writers)
                QVERIFY2(succeeds() == each.isWritten, deed);
        }
    }

    void noLinkLeadsOutOfAStick() {
        const QTemporaryDir stick("/media/stick"), home("/dev/shm/home");
        if (!stick.isValid() || !home.isValid())
            QSKIP("Only root can put something where drives appear");
        const QString secret = home.filePath("secret");
        QVERIFY(FileUtility::writeFile(secret, "private"));
        QVERIFY(FileUtility::writeFile(stick.filePath("own"), "public"));
        QVERIFY(QDir(stick.path()).mkdir("photos"));
        for (const auto& [name, target] :
             {std::pair("within", stick.filePath("own")), std::pair("letter", secret),
              std::pair("new", home.filePath("new")), std::pair("photos/all", home.path())})
            QVERIFY(QFile::link(target, stick.filePath(name)));

        FileFolder folder(stick.path());
        QCOMPARE(folder.readTextFile("within"), "public");
        QVERIFY(folder.writeTextFile("within", "changed"));
        QCOMPARE(folder.readTextFile("letter"), QString());
        QVERIFY(!folder.copyFile("photos", home.filePath("copy")));
        QVERIFY(!QFile::exists(home.filePath("copy/all/secret")));
        for (const char* name : {"letter", "new", "photos/all/new"})
            QVERIFY2(!folder.writeTextFile(name, "exported"), name);
        QCOMPARE(FileUtility::readFile(secret), "private");
        QVERIFY(!QFile::exists(home.filePath("new")));
    }
};

QTEST_GUILESS_MAIN(OddFilesTest)
#include "tst_odd_files.moc"
