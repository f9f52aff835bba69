#include "framework/files/tests/full_disk.h"
#include "framework/zip/unzip_file.h"
#include "framework/zip/zip_writer.h"
#include "testing/crash.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

class ZipFailuresTest : public QObject {
    Q_OBJECT

private slots:
    void aFullDiskLeavesTheArchiveAsItWas() {
        const QTemporaryDir folder;
        QByteArray noise(100'000, 0);
        QRandomGenerator(1).generate(noise.begin(), noise.end());
        QVERIFY(FileUtility::writeFile(folder.filePath("noise"), noise));
        const QByteArray archive = FileUtility::readFile("data/survey.zip");
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QVERIFY(FileUtility::writeFile(writer.path(), archive));

        for (const bool append : {true, false}) {
            std::optional<FullDisk> disk(50'000);
            const bool added = writer.addFile(folder.filePath("noise"), {}, {}, append);
            disk.reset();
            QVERIFY(!added);
            QCOMPARE(FileUtility::readFile(writer.path()), archive);
        }
    }

    void aPrivateEntryStaysPrivate() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::writeFile(folder.filePath("key"), "old"));
        UnZipFile archive;
        QVERIFY(archive.open("data/private.zip") && archive.extractAll(QDir(folder.path())));
        QVERIFY(
            !(QFile::permissions(folder.filePath("key")) & (QFile::ReadGroup | QFile::ReadOther)));
    }

    void aCrashDuringAnAppendLeavesAWholeArchive() {
        const QTemporaryDir folder;
        QByteArray noise(150'000, 0); // more than the room that an append makes at first
        QRandomGenerator(1).generate(noise.begin(), noise.end());
        const QString source = folder.filePath("noise");
        QVERIFY(FileUtility::writeFile(source, noise));
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QVERIFY(writer.addFile(source, "old"));
        const QByteArray archive = FileUtility::readFile(writer.path());
        const auto wholeEntries = [&] {
            UnZipFile file;
            QStringList names;
            for (bool more = file.open(writer.path()) && file.gotoFirstFile(); more;
                 more = file.gotoNextFile())
                names += file.readCurrentFile() == noise ? file.currentFileName() : "damaged";
            return names.join(' ');
        };

        for (const QByteArray& stub : {QByteArray(), QByteArray("#!/bin/sh\n")}) {
            bool crashed = true;
            for (int step = 0; crashed; ++step) {
                QVERIFY(FileUtility::writeFile(writer.path(), stub + archive));
                crashed = crashAtStep(step, [&] { writer.addFile(source, "new"); });
                const QString left = wholeEntries();
                QVERIFY2(left == "old new" || (crashed && left == "old"), qPrintable(left));
                QVERIFY(writer.addFile(source, "next"));
                QCOMPARE(wholeEntries(), left + " next");
            }
        }
    }

    void entriesOfAnySizeComeBackInAnyOrder() {
        const QTemporaryDir folder;
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QMap<QString, QByteArray> entries;
        for (const int size : {70'000, 0, 1, 300'000, 16'384, 5'000}) {
            QByteArray& noise = entries[QString::number(size)] = QByteArray(size, 0);
            QRandomGenerator(size).generate(noise.begin(), noise.end());
            QVERIFY(FileUtility::writeFile(folder.filePath("noise"), noise));
            QVERIFY(writer.addFile(folder.filePath("noise"), QString::number(size)));
        }
        UnZipFile file;
        QVERIFY(file.open(writer.path()));
        for (const QString& name : entries.keys())
            QVERIFY(file.locateFile(name) && file.readCurrentFile() == entries[name]);
    }

    void noDamagedArchivePassesForWhole() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("a.zip");
        const QByteArray archive = FileUtility::readFile("data/survey.zip");
        const int lastEntry = archive.lastIndexOf("PK\1\2");
        for (const QByteArray& damaged :
             {archive.left(archive.size() / 2), QByteArray(archive).replace(lastEntry, 2, "XX"),
              FileUtility::readFile("data/hostile.zip")}) {
            QVERIFY(FileUtility::writeFile(path, damaged));
            UnZipFile file;
            QVERIFY(!file.open(path) || !file.extractAll(QDir(folder.filePath("out"))));
        }
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("a.zip"));
    }
};

QTEST_GUILESS_MAIN(ZipFailuresTest)
#include "tst_zip_failures.moc"
