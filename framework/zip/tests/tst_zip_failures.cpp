#include "framework/zip/unzip_file.h"
#include "framework/zip/zip_writer.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

#include <csignal>
#include <sys/resource.h>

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

        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit tight{50'000, usual.rlim_max};
        std::signal(SIGXFSZ, SIG_IGN);
        for (const bool append : {true, false}) {
            setrlimit(RLIMIT_FSIZE, &tight);
            const bool added = writer.addFile(folder.filePath("noise"), {}, {}, append);
            setrlimit(RLIMIT_FSIZE, &usual);
            QVERIFY(!added);
            QCOMPARE(FileUtility::readFile(writer.path()), archive);
        }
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
