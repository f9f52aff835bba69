/*
 * Puts the zip classes through full disks, crashes, power cuts and damaged or absurd archives, and
 * checks what is left in the folder afterwards. The archives are made with ZipWriter or read from
 * the data folder, then often altered byte by byte, and read back with UnZipFile or ZipReader. For
 * power cuts, the changes of one append are recorded and replayed in part on a copy in memory, by
 * apply() and afterPowerCut(). The random generators have fixed seeds, so each run tests the same
 * cases.
 */
#include "framework/files/tests/full_disk.h"
#include "framework/zip/unzip_file.h"
#include "framework/zip/zip_reader.h"
#include "framework/zip/zip_writer.h"
#include "testing/crash.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

class ZipFailuresTest : public QObject {
    Q_OBJECT

    static void apply(QByteArray& file, const FileChange& change) {
        if (change.kind == FileChange::Resize)
            file.resize(change.position);
        if (change.kind != FileChange::Write)
            return;
        // A write beyond the end leaves a gap, which reads as zeros like a hole in a file.
        const int end = change.position + change.bytes.size();
        if (end > file.size())
            file.append(QByteArray(end - file.size(), '\0'));
        file.replace(change.position, change.bytes.size(), change.bytes.data(),
                     change.bytes.size());
    }

    // Of the changes since the last wait, any sectors may have reached the disk.
    static QByteArray afterPowerCut(QByteArray file, const std::vector<FileChange>& changes,
                                    QRandomGenerator& random) {
        // `next` trails behind `change` and catches up at each wait, so all that came before the
        // last wait is applied whole and in order. What follows it is left to chance below.
        auto next = changes.begin();
        for (auto change = next; change != changes.end(); ++change)
            if (change->kind == FileChange::Wait)
                for (; next != change; ++next)
                    apply(file, *next);
        // From 1 to 9, the upper bound being excluded: each later change survives with a chance of
        // 10 to 90 percent, the same one throughout a cut.
        const int share = random.bounded(1, 10);
        for (; next != changes.end(); ++next) {
            constexpr size_t sector = 512;
            if (next->kind == FileChange::Resize && random.bounded(10) < share)
                apply(file, *next);
            for (size_t done = 0, count = 0; done < next->bytes.size(); done += count) {
                const size_t position = next->position + done;
                // Up to the next border between sectors. A write of 1000 bytes at position 500
                // falls into 12, 512 and 476 bytes, each of which is kept or lost by itself.
                count = std::min(sector - position % sector, next->bytes.size() - done);
                if (random.bounded(10) < share)
                    apply(file, {FileChange::Write, position, next->bytes.substr(done, count)});
            }
        }
        return file;
    }

private slots:
    void aFewKilobytesFillNoMemory() {
        const QTemporaryDir folder;
        QFile zeros(folder.filePath("zeros"));
        // One byte more than 16 MiB, all zeros, which deflate can shrink about a thousandfold. The
        // entry is found, but reading it must give null and not the content.
        QVERIFY(zeros.open(QIODevice::WriteOnly) && zeros.resize((1 << 24) + 1));
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QVERIFY(writer.addFile(zeros.fileName()));
        UnZipFile archive(*QLoggingCategory::defaultCategory());
        QVERIFY(archive.open(writer.path()) && archive.locateFile("zeros"));
        QVERIFY(archive.readCurrentFile().isNull());
    }

    void aFullDiskLeavesTheArchiveAsItWas() {
        const QTemporaryDir folder;
        // Noise doesn't compress, so the entry needs about 100,000 bytes, twice the number given
        // to FullDisk below.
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
            // Ends the shortage before anything is checked, so that it covers addFile() alone. The
            // second round starts from the same archive, since the first has just been found to
            // leave it unchanged.
            disk.reset();
            QVERIFY(!added);
            QCOMPARE(FileUtility::readFile(writer.path()), archive);
        }
    }

    // The format's own fields: an entry's size is at 24, and the archive's end has the number of
    // entries at 8 and 10, and the size of their list at 12.
    void whatNoDiskHoldsIsNotBegun() {
        const QTemporaryDir folder;
        QVERIFY(FileUtility::writeFile(folder.filePath("note"), "short"));
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QVERIFY(writer.addFile(folder.filePath("note")));
        QByteArray archive = FileUtility::readFile(writer.path());
        const int list = archive.lastIndexOf("PK\1\2"), end = archive.lastIndexOf("PK\5\6");
        // With the original entry that makes 60,001, which still fits the 16 bits of the two
        // counts. At nearly 4 GB each, the entries claim about 258 TB.
        constexpr quint16 count = 60'000;
        const QByteArray huge =
            archive.mid(list, end - list).replace(24, 4, "\xF0\xFF\xFF\xFF"); // of 4 GB
        // The fields are set before the insertion, as that moves the end record and `end` would no
        // longer point to it. The new records go behind the first one, so the start of the list
        // stays right.
        qToLittleEndian<quint16>(count + 1, archive.data() + end + 8);
        qToLittleEndian<quint16>(count + 1, archive.data() + end + 10);
        qToLittleEndian<quint32>(huge.size() * (count + 1), archive.data() + end + 12);
        archive.insert(end, huge.repeated(count));
        QVERIFY(FileUtility::writeFile(writer.path(), archive));

        ZipReader reader;
        reader.setPath(writer.path());
        const QSignalSpy errors(&reader, &ZipReader::error);
        QVERIFY(!reader.extractAll(folder.filePath("out")));
        // One error for the whole archive, not one for each entry.
        QCOMPARE(errors.size(), 1);
        UnZipFile file;
        QVERIFY(file.open(writer.path()) && !file.extractAll(QDir(folder.filePath("out"))));
        QVERIFY(!QFile::exists(folder.filePath("out")));

        // A single one, whose 64 bits for the size stand in an extra field.
        QByteArray vast = archive.mid(list, end - list).replace(24, 4, "\xFF\xFF\xFF\xFF");
        // The length of the extra field, in octal: 12 bytes. Lengths are given to QByteArray
        // because the literals contain zeros, at which it would stop otherwise.
        vast.replace(30, 2, QByteArray("\14\0", 2));
        // Block number 1 with 8 bytes, the lowest first. Only the last is set, to octal 20 or 16,
        // which makes 16 << 56, the 1 << 60 expected below.
        vast.append(QByteArray("\1\0\10\0\0\0\0\0\0\0\0\20", 12));
        archive.replace(list, archive.lastIndexOf("PK\5\6") - list, vast);
        // Searched for again, because one record has taken the place of 60,001 and the end has
        // moved. Counts and size of the list must then fit the single entry.
        const int newEnd = archive.lastIndexOf("PK\5\6");
        qToLittleEndian<quint16>(1, archive.data() + newEnd + 8);
        qToLittleEndian<quint16>(1, archive.data() + newEnd + 10);
        qToLittleEndian<quint32>(vast.size(), archive.data() + newEnd + 12);
        QVERIFY(FileUtility::writeFile(writer.path(), archive));
        reader.refresh();
        QCOMPARE(QScopedPointer(reader.fileInfo("note"))->size(), qint64(1) << 60);
        int reason = 0;
        connect(&reader, &ZipReader::error,
                [&](const QString&, const QString&, int result) { reason = result; });
        QVERIFY(!reader.extractFile("note", folder.filePath("out")));
        QCOMPARE(reason, int(ZipReader::ErrNo)); // and not that it is damaged
        QVERIFY(!QFile::exists(folder.filePath("out")));
    }

    void aPrivateEntryStaysPrivate() {
        const QTemporaryDir folder;
        // An old file with ordinary permissions lies where the entry goes. Unpacking must not pass
        // these on to the private content.
        QVERIFY(FileUtility::writeFile(folder.filePath("key"), "old"));
        UnZipFile archive;
        QVERIFY(archive.open("data/private.zip") && archive.extractAll(QDir(folder.path())));
        QVERIFY(
            !(QFile::permissions(folder.filePath("key")) & (QFile::ReadGroup | QFile::ReadOther)));
    }

    void aCrashDuringAnAppendLeavesAWholeArchive() {
        // In memory where possible: the test writes the archive anew for each step.
        const QString place = QFileInfo("/dev/shm").isWritable() ? "/dev/shm" : QDir::tempPath();
        const QTemporaryDir folder(place + "/zip");
        QByteArray noise(150'000, 0); // more than the room that an append makes at first
        QRandomGenerator(1).generate(noise.begin(), noise.end());
        const QString source = folder.filePath("noise");
        QVERIFY(FileUtility::writeFile(source, noise));
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QVERIFY(writer.addFile(source, "old"));
        const QByteArray archive = FileUtility::readFile(writer.path());
        // The names in the archive's order, with "damaged" for an entry whose content differs. An
        // archive that doesn't open gives an empty text, which matches none of the expected ones.
        const auto wholeEntries = [&] {
            UnZipFile file;
            QStringList names;
            for (bool more = file.open(writer.path()) && file.gotoFirstFile(); more;
                 more = file.gotoNextFile())
                names += file.readCurrentFile() == noise ? file.currentFileName() : "damaged";
            return names.join(' ');
        };

        // The second archive has a script in front that its offsets don't count, so the append has
        // to allow for the difference.
        for (const QByteArray& stub : {QByteArray(), QByteArray("#!/bin/sh\n")}) {
            bool crashed = true;
            // Each round starts from the old archive and stops the append one step later, until it
            // gets through without a crash. That last round must have the new entry; the ones
            // before may have it or not.
            for (int step = 0; crashed; ++step) {
                QVERIFY(FileUtility::writeFile(writer.path(), stub + archive));
                crashed = crashAtStep(step, [&] { writer.addFile(source, "new"); });
                const QString left = wholeEntries();
                QVERIFY2(left == "old new" || (crashed && left == "old"), qPrintable(left));
                // What a crash leaves must also take another entry, in spite of any unused bytes
                // in it.
                QVERIFY(writer.addFile(source, "next"));
                QCOMPARE(wholeEntries(), left + " next");
            }
        }
    }

    void aPowerCutDuringAnAppendLeavesAWholeArchive() {
        const QTemporaryDir folder;
        const QString source = folder.filePath("noise"), path = folder.filePath("a.zip");
        QByteArray noise(200'000, 0);
        QRandomGenerator random(1);
        random.generate(noise.begin(), noise.end());
        QVERIFY(FileUtility::writeFile(source, noise));
        ZipWriter writer;
        writer.setPath(path);
        QVERIFY(writer.addFile(source, "old"));
        QCoreApplication::processEvents();
        const QByteArray archive = FileUtility::readFile(path);
        // The old entry has to be intact in any case. The new one may be missing, but if it is
        // listed, its content must be right.
        const auto isWhole = [&](const QByteArray& left) {
            UnZipFile file;
            return FileUtility::writeFile(path, left) && file.open(path) &&
                   file.locateFile("old") && file.readCurrentFile() == noise &&
                   (!file.locateFile("new") || file.readCurrentFile() == noise);
        };

        const std::vector<FileChange> changes =
            changesOf(path.toStdString(), [&] { writer.addFile(source, "new"); });
        // The file with all changes so far, in contrast to the random remains, which start from
        // the old archive each time.
        QByteArray present = archive;
        for (auto next = changes.begin(); next != changes.end(); ++next) {
            // Five different cuts after each change, as a single one might happen to keep just the
            // harmless sectors.
            for (int i = 0; i < 5; ++i)
                QVERIFY(isWhole(afterPowerCut(archive, {changes.begin(), next + 1}, random)));
            // Where a file system has no holes, a crash can come while it fills this one.
            if (next->kind == FileChange::Write && next->position > size_t(present.size()))
                QVERIFY(isWhole(present + QByteArray(next->position - present.size(), '\0')));
            apply(present, *next);
        }
        // With all changes made, the archive must have grown by more than the noise. Otherwise an
        // append that did nothing would pass, too.
        QVERIFY(isWhole(present) && present.size() > archive.size() + noise.size());
    }

    void entriesOfAnySizeComeBackInAnyOrder() {
        const QTemporaryDir folder;
        ZipWriter writer;
        writer.setPath(folder.filePath("a.zip"));
        QMap<QString, QByteArray> entries;
        for (const int size : {70'000, 0, 1, 300'000, 16'384, 5'000}) {
            // The reference leads into the map, so filling the noise fills the expected entry. The
            // size is the seed as well.
            QByteArray& noise = entries[QString::number(size)] = QByteArray(size, 0);
            QRandomGenerator(size).generate(noise.begin(), noise.end());
            QVERIFY(FileUtility::writeFile(folder.filePath("noise"), noise));
            QVERIFY(writer.addFile(folder.filePath("noise"), QString::number(size)));
        }
        UnZipFile file;
        QVERIFY(file.open(writer.path()));
        // The map sorts its keys as text: 0, 1, 16384, 300000, 5000, 70000. That is not the order
        // of writing, so the reader has to jump back and forth.
        for (const QString& name : entries.keys())
            QVERIFY(file.locateFile(name) && file.readCurrentFile() == entries[name]);

        ZipReader reader;
        reader.setPath(writer.path());
        QCOMPARE(reader.fileNames().size(), entries.size());
        QVERIFY(reader.fileNames().isSharedWith(reader.fileNames())); // read for each name in QML
    }

    void noDamagedArchivePassesForWhole() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("a.zip");
        const QByteArray archive = FileUtility::readFile("data/survey.zip");
        const int lastEntry = archive.lastIndexOf("PK\1\2");

        ZipWriter writer;
        writer.setPath(folder.filePath("out.zip"));
        QVERIFY(FileUtility::writeFile(folder.filePath("out.txt"), "the same"));
        for (const char* name : {"one", "two"})
            QVERIFY(writer.addFile(folder.filePath("out.txt"), name));
        QByteArray sharing = FileUtility::readFile(writer.path());
        // The last record's offset becomes 0, the place of the first entry. Both have the same
        // content, so size and checksum fit, and only the shared place shows that something is
        // wrong.
        sharing.replace(sharing.lastIndexOf("PK\1\2") + 42, 4, QByteArray(4, '\0'));
        // Both files have to go, as the last check expects nothing but the archive in the folder.
        QVERIFY(QFile::remove(writer.path()) && QFile::remove(folder.filePath("out.txt")));

        // An archive cut in half, one whose last directory record has lost its signature, one from
        // the data folder, and the one with a shared place. The second is altered in a copy, since
        // replace() works in place.
        for (const QByteArray& damaged :
             {archive.left(archive.size() / 2), QByteArray(archive).replace(lastEntry, 2, "XX"),
              FileUtility::readFile("data/hostile.zip"), sharing}) {
            QVERIFY(FileUtility::writeFile(path, damaged));
            UnZipFile file;
            // It doesn't matter whether opening or unpacking notices the damage, as long as one of
            // them does.
            QVERIFY(!file.open(path) || !file.extractAll(QDir(folder.filePath("out"))));
        }
        // Lists files only, so a folder "out" may exist. A file that got out of it into the folder
        // above would show up here.
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("a.zip"));
    }
};

QTEST_GUILESS_MAIN(ZipFailuresTest)
#include "tst_zip_failures.moc"
