/*
 * Tries the file classes on entries that are no plain files: pipes, devices, huge files and
 * symbolic links. For links, the tests set who owns them, who may write in their folder and
 * whether they lie on a removable drive, then check which deeds still follow them. Tables of named
 * lambdas run the same check over many methods, and the name tells which one failed. Some cases
 * need root and are skipped without it.
 */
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
    // Opening a pipe usually blocks until somebody opens its other end. Nobody does so at first,
    // so a method that waited would hang the test instead of failing it.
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

        // With O_NONBLOCK a reader may open the pipe before there is a writer. Now that the other
        // end is open, the same writeFile() that was refused above has to succeed.
        const int reader = ::open(QFile::encodeName(path), O_RDONLY | O_NONBLOCK);
        // The fifth byte stays 0 and ends the text for the comparison.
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
        // Qt takes a path that begins with a colon for one in the program's resources, so no
        // folder on a disk leads to it.
        for (const char* const path : {"", ":lost", ":/lost/oak"}) {
            for (const int mode : {0, 1, 2, 59})
                QVERIFY(!File(QString(path)).open(mode));
        }
    }

    void whatHasNoEndIsNotReadToIt() {
        File file("/dev/zero");
        QVERIFY(file.open(File::OpenModeReadOnly));
        QCOMPARE(file.read(3).toByteArray().size(), 3);
        // A device has no size that could warn of its length. The read has to give up with an
        // error and hand out nothing, not even the part it has seen.
        QCOMPARE(file.readAll().toByteArray().size(), 0);
        QCOMPARE(file.error(), int(File::ErrorRead));
    }

    void aHugeFileIsNotReadAtOnce() {
        const QTemporaryDir home;
        QImage(1, 1, QImage::Format_RGB32).save(home.filePath("huge"), "PNG");
        // While small, the picture can be read, so the refusal after the resize comes from the
        // size alone.
        QVERIFY(!PictureUtility::readFile(home.filePath("huge")).isNull());
        QVERIFY(QFile::resize(home.filePath("huge"), FileUtility::largestFileInMemory + 1));
        FileFolder folder(home.path());
        QVERIFY(PictureUtility::readFile(home.filePath("huge")).isNull());
        QCOMPARE(folder.readFile("huge").toByteArray().size(), 0);
        const std::unique_ptr<Settings> settings(folder.settingsFile("huge"));
        settings->setValue("tree", "oak");
        // Writes at once, while the old contents are too large to be read. The checks below find
        // the PNG signature and the full length, so the settings must not have replaced the file.
        settings->sync();
        QVERIFY(!keepIfDamagedJson(home.filePath("huge"),
                                   FileUtility::readFile(home.filePath("huge"))));

        File file(home.filePath("huge"));
        QVERIFY(file.open(File::OpenModeReadOnly));
        QCOMPARE(file.readAll().toByteArray().size(), 0);
        QCOMPARE(file.error(), int(File::ErrorRead));
        // The refused readAll() has left the position at 0, so this gets the first four bytes.
        QCOMPARE(file.read(4).toByteArray(), QByteArray("\x89PNG"));
        // The limit is for what is left, not for the whole file: of `largestFileInMemory` + 1
        // bytes, 4 are read, and the other `largestFileInMemory` - 3 may come at once.
        QCOMPARE(file.readAll().toByteArray().size(), FileUtility::largestFileInMemory - 3);

        QVERIFY(QFile::resize(home.filePath("huge"), 2 * FileUtility::largestFileInMemory));
        file.setPosition(4096); // behind the picture, where it has no line ends
        // Without a line end the line would be all the rest, nearly twice the limit, so readLine()
        // has to stop before the end of the file.
        file.readLine();
        QVERIFY(!file.atEnd());
    }

    void nothingIsWrittenThroughAnothersLink() {
        const QTemporaryDir home;
        FileFolder folder(home.path());
        // Each writer gets the name of a link to "diary" and tries to change what lies behind it.
        // For "file" and "log", opening alone has to empty the target.
        const std::pair<const char*, std::function<void(const QString&)>> writers[] = {
            {"text", [&](const QString& name) { folder.writeTextFile(name, "new"); }},
            {"file",
             [&](const QString& name) { File(home.filePath(name)).open(File::OpenModeWriteOnly); }},
            {"log", [&](const QString& name) { LogOutput::openFile(home.filePath(name), false); }},
            {"settings.ini",
             [&](const QString& name) {
                 // The settings are destroyed before the lambda returns, so that what they write
                 // at the end is there when the target is checked.
                 const std::unique_ptr<Settings> settings(folder.settingsFile(name));
                 settings->setValue("tree", "oak");
             }},
            {"settings.json", [&](const QString& name) {
                 Settings(home.filePath(name), Settings::jsonFormat()).setValue("tree", "oak");
             }}};
        // The user's own links come first, so these cases are checked even where giving a link
        // away fails and the rest is skipped.
        for (const bool isOwn : {true, false}) {
            for (const auto& [name, write] : writers) {
                const QString target = home.filePath("diary");
                const QString link = home.filePath(name);
                // Written anew for each case, as the one before may have changed it. An empty JSON
                // object is also a valid start for the JSON settings.
                QVERIFY(FileUtility::writeFile(target, "{}"));
                // Removes the link, not its target. QFile::link() would fail on a name that is
                // taken.
                QFile::remove(link);
                QVERIFY(QFile::link(target, link));
                constexpr uid_t another = 65534;
                // `lchown` changes the owner of the link itself; `chown` would give away the
                // diary.
                if (!isOwn && ::lchown(QFile::encodeName(link), another, another) != 0)
                    QSKIP("Only root can give a link away");
                write(name);
                // Through an own link the text has to change, through another's it has to stay
                // "{}".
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
            // Removes first, whatever `copied` says, so that no copy is left to spoil the next
            // attempt. True only if the copy was both reported and there.
            return QFile::remove(copy) && copied;
        };
        // "link" is itself the planted link. In "folder/letter" the file is a plain one, but the
        // way to it leads through a link.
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
        // An own link is followed for both. Another's link in a folder open to all is followed for
        // neither. Where only the folder's owner can add entries, another's link may be read
        // through, but still not written through.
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
            // The readers go first: in the first case "packed" makes copies.zip, to which the link
            // "pack" leads.
            for (const auto& [deed, succeeds] : readers)
                QVERIFY2(succeeds() == each.isRead, deed);
            for (const auto& [deed, succeeds] : writers)
                QVERIFY2(succeeds() == each.isWritten, deed);
        }
    }

    void noLinkLeadsOutOfAStick() {
        // QTemporaryDir adds random letters to these names. The first folder has to lie under
        // /media to count as a removable drive, the second anywhere else.
        const QTemporaryDir stick("/media/stick"), home("/dev/shm/home");
        if (!stick.isValid() || !home.isValid())
            QSKIP("Only root can put something where drives appear");
        FileFolder folder(stick.path()), own(home.path());
        QVERIFY(own.writeTextFile("secret", "private") && own.makePath("empty/inner"));
        QVERIFY(own.writeTextFile("settings", "pin=4711"));
        QVERIFY(folder.writeTextFile("own", "public") && folder.makePath("photos"));
        ZipWriter packed;
        packed.setPath(home.filePath("packed.zip"));
        // The entry is named so that unpacking it into "photos" would go through the link
        // "photos/all" and end in the home folder.
        QVERIFY(packed.addFile(stick.filePath("own"), "all/unpacked"));
        for (const auto& [name, target] : std::initializer_list<std::pair<QString, QString>>{
                 {"within", stick.filePath("own")},
                 {"letter", home.filePath("secret")},
                 {"new", home.filePath("new")},
                 {"pack.zip", home.filePath("packed.zip")},
                 {"photos/all", home.path()},
                 {"photos/beside", home.path() + "/empty"},
                 {"hidden", "photos/all/secret"}})
            QVERIFY(QFile::link(target, stick.filePath(name)));
        // A link of the user onto the stick. What lies behind it has to obey the stick's rules,
        // even when the path begins at home.
        QVERIFY(QFile::link(stick.filePath("photos"), home.filePath("photos")));

        // A link that stays on the stick works for reading and writing, so the refusals below are
        // not for links as such.
        QCOMPARE(folder.readTextFile("within"), "public");
        QVERIFY(folder.writeTextFile("within", "changed"));
        ZipReader reader, planted;
        reader.setPath(home.filePath("packed.zip"));
        planted.setPath(stick.filePath("pack.zip"));
        const QString copy = home.filePath("copy");
        // Compared after the deeds, so that one which reports failure but has made or removed
        // something at home is found too.
        const auto before = own.fileNames("*", true) + own.folderNames("*", true);
        const std::pair<const char*, std::function<bool()>> deeds[] = {
            {"read", [&] { return !folder.readTextFile("letter").isEmpty(); }},
            {"read behind two links", [&] { return !folder.readTextFile("hidden").isEmpty(); }},
            {"read by an own link",
             [&] { return !own.readTextFile("photos/all/secret").isEmpty(); }},
            {"read beside",
             [&] { return !folder.readTextFile("photos/beside/../secret").isEmpty(); }},
            {"read from an archive", [&] { return !planted.fileNames().isEmpty(); }},
            {"read as settings",
             [&] {
                 const std::unique_ptr<Settings> known(folder.settingsFile("photos/all/settings"));
                 // The folder "a" doesn't exist. If saving these settings made it, only the
                 // comparison of the listings would show it, as the lambda answers for `known`
                 // alone.
                 const std::unique_ptr<Settings> made(folder.settingsFile("photos/all/a/settings"));
                 made->setValue("tree", "oak");
                 return known->contains("pin");
             }},
            {"written", [&] { return folder.writeTextFile("letter", "exported"); }},
            {"written anew", [&] { return folder.writeTextFile("new", "exported"); }},
            {"written below", [&] { return folder.writeTextFile("photos/all/new", "exported"); }},
            {"moved", [&] { return folder.renameFile("letter", copy); }},
            {"moved from below", [&] { return folder.renameFile("photos/all/secret", "taken"); }},
            {"moved below", [&] { return folder.renameFile("own", "photos/all/own"); }},
            {"copied below", [&] { return folder.copyFile("own", "photos/all/own"); }},
            {"removed", [&] { return folder.removeFile("photos/all/secret"); }},
            {"a folder made", [&] { return folder.makePath("photos/all/made"); }},
            {"this folder made",
             [&] { return FileFolder(stick.filePath("photos/all/made")).makeFolder(); }},
            {"a path removed", [&] { return folder.removePath("photos/all/empty/inner"); }},
            {"a folder removed", [&] { return folder.removeFolder("photos/all/empty", true); }},
            {"this folder removed",
             [&] { return FileFolder(stick.filePath("photos/all/empty")).removeFolder(); }},
            {"listed", [&] { return folder.fileNames("*", true).contains("photos/all/secret"); }},
            {"listed itself",
             [&] { return !FileFolder(stick.filePath("photos/all")).fileNames().isEmpty(); }},
            {"unpacked", [&] { return reader.extractAll(stick.filePath("photos")); }},
            {"packed", [&] {
                 ZipWriter writer;
                 writer.setPath(stick.filePath("photos/all/new.zip"));
                 return writer.addFile(stick.filePath("own"));
             }}};
        for (const auto& [deed, succeeds] : deeds)
            QVERIFY2(!succeeds(), deed);
        QCOMPARE(own.fileNames("*", true) + own.folderNames("*", true), before);
        QCOMPARE(own.readTextFile("secret"), "private");

        // The folder holds links that lead out, so its copy can't be whole: the call has to fail,
        // and leave out "all".
        QVERIFY(!folder.copyFile("photos", copy));
        QVERIFY(!QFile::exists(copy + "/all"));
        // Removing is allowed where it takes the link itself. Even the removal with contents must
        // not go through "all" or "beside", so the files at home are still there.
        QVERIFY(folder.removeFile("letter") && folder.removeFolder("photos", true));
        QVERIFY(own.fileExists("secret") && own.fileExists("empty/inner"));
    }

    // Each folder has two links to the next, which makes millions of paths.
    void linksOnAStickMultiplyNothing() {
        const QTemporaryDir stick("/media/stick"), home;
        if (!stick.isValid())
            QSKIP("Only root can put something where drives appear");
        FileFolder folder(stick.path()), own(home.path());
        // Two choices at each of 24 steps make 2^24 paths from "d0" to "leaf", about 16.8 million,
        // so visiting each would take far too long.
        constexpr int depth = 24;
        for (int each = 0; each <= depth; ++each) {
            QVERIFY(folder.makePath(QString("d%1").arg(each)));
            // The last folder gets no links of this kind. The others are relative to the folder
            // that holds them: "d0/a" leads to "../d1".
            for (const char* name : {"a", "b"})
                QVERIFY(each == depth ||
                        QFile::link(QString("../d%1").arg(each + 1),
                                    stick.filePath(QString("d%1/%2").arg(each).arg(name))));
        }
        QVERIFY(folder.writeTextFile(QString("d%1/leaf").arg(depth), "oak"));
        // Closes a loop: from the last folder the way leads back to the top of the stick.
        QVERIFY(QFile::link("..", stick.filePath(QString("d%1/up").arg(depth))));

        // However many ways lead to it, the one file is listed once.
        QCOMPARE(FileFolder(stick.filePath("d0")).fileNames("*", true).size(), 1);
        QVERIFY(folder.copyFile("", home.filePath("copy")));
        // Fewer than 576 files, so the copy can't have one for each path. Both ways to the leaf
        // still have to work in it.
        QVERIFY(own.fileNames("*", true).size() < depth * depth);
        QCOMPARE(own.readTextFile(QString("copy/d%1/leaf").arg(depth)), "oak");
        QCOMPARE(own.readTextFile(QString("copy/d%1/b/leaf").arg(depth - 1)), "oak");
        // Copied alone, "d24" holds a link that leads out of it, to the top of the stick. The copy
        // fails and goes without "up".
        QVERIFY(!folder.copyFile(QString("d%1").arg(depth), home.filePath("part")));
        QVERIFY(!own.fileExists("part/up"));
    }

    void linksOfTheUserLeadEverywhere() {
        const QTemporaryDir home, shared;
        FileFolder folder(home.path());
        QVERIFY(FileUtility::writeFile(shared.filePath("photo"), "oak"));
        QVERIFY(folder.makePath("work"));
        for (const char* name : {"work/first", "work/second"})
            QVERIFY(QFile::link(shared.path(), home.filePath(name)));
        // Leads back to the folder above "work", so following it without end would list
        // "work/up/work/up" and so on.
        QVERIFY(QFile::link(home.path(), home.filePath("work/up")));
        // Unlike on a stick, both links to the same folder are followed, and the photo is listed
        // under each. The loop through "up" adds nothing.
        QCOMPARE(folder.fileNames("*", true),
                 QStringList({"work/first/photo", "work/second/photo"}));
        QVERIFY(folder.copyFile("work", "copy"));
        QCOMPARE(folder.readTextFile("copy/second/photo"), "oak");
        // In the copy, "up" still leads to the original home folder, not to a second copy of it.
        QCOMPARE(QFileInfo(home.filePath("copy/up")).canonicalFilePath(),
                 QFileInfo(home.path()).canonicalFilePath());
        // Both removals can succeed only if "copy/second" holds a photo of its own. If it led to
        // `shared`, the first would take the only photo and leave none for the second.
        QVERIFY(folder.removeFile("copy/second/photo") && folder.removeFile("work/first/photo"));
        // The second removal went through the user's link and took the original.
        QVERIFY(!QFile::exists(shared.filePath("photo")));
    }
};

// No display is needed, as QImage works without a GUI application.
QTEST_GUILESS_MAIN(OddFilesTest)
#include "tst_odd_files.moc"
