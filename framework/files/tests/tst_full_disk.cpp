/*
 * Checks that copying, moving and writing report a failure when a file can't be stored whole. A
 * limit on file sizes plays the full disk, and a second file system makes a move copy the bytes.
 */
#include "framework/files/file.h"
#include "framework/files/file_folder.h"
#include "framework/files/tests/full_disk.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

#include <fstream>

class FullDiskTest : public QObject {
    Q_OBJECT

private slots:
    void aFileArrivesWholeOrStaysWhereItIs() {
        const QTemporaryDir device;
        const QTemporaryDir card("/dev/shm/card");
        if (!card.isValid() || QStorageInfo(card.path()) == QStorageInfo(device.path()))
            QSKIP("There is no second file system");
        const QByteArray photo(5000, 'x');
        const QString target = card.filePath("photo");
        QVERIFY(FileUtility::writeFile(device.filePath("photo"), photo));
        FileFolder folder(device.path());

        // Only 1000 of the 5000 bytes fit. The limit holds for the whole process, even for a log
        // of this test, so the results are checked after it is lifted.
        std::optional<FullDisk> disk(1000);
        const bool copied = folder.copyFile("photo", target);
        // Between file systems a rename has to copy first, and may remove the source only after
        // that.
        const bool moved = folder.renameFile("photo", target);
        disk.reset();
        QVERIFY(!copied);
        QVERIFY(!moved);
        QVERIFY(QDir(card.path()).isEmpty());

        QVERIFY(folder.renameFile("photo", target));
        QCOMPARE(FileUtility::readFile(target), photo);
        QVERIFY(!folder.fileExists("photo"));
    }

    void aCopyWithoutUnreadableNamesIsNoWholeCopy() {
        const QTemporaryDir home;
        const QByteArray source = QFile::encodeName(home.filePath("source"));
        QVERIFY(QDir().mkpath(home.filePath("source")));
        // The lone byte E4 is not valid UTF-8, so Qt can't hand the name back unchanged. The copy
        // has to fail rather than pass over the file silently.
        std::ofstream(source.toStdString() + "/fr\xE4nz") << "kept";
        QVERIFY(!FileFolder(home.path()).copyFile("source", home.filePath("copy")));
    }

    void flushAndCloseTellOfWhatEarlierWritesLost() {
        const QTemporaryDir device;
        File file(device.filePath("track"));
        QVERIFY(file.open(File::OpenModeWriteOnly));
        std::optional<FullDisk> disk(1000);
        file.writeLine(QString(100000, 'x')); // too long for a buffer
        disk.reset();
        QVERIFY(!file.flush());
        // Closing must neither clear nor replace the error that flush() has met.
        const int error = file.error();
        file.close();
        QVERIFY(error != File::NoError);
        QCOMPARE(file.error(), error);
    }
};

QTEST_GUILESS_MAIN(FullDiskTest)
#include "tst_full_disk.moc"
