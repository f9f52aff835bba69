/*
 * Checks that settings in a JSON file survive damage, a restart and a full disk. The tests work on
 * app.json in temporary folders of their own. They let the Settings object go out of scope, often
 * as a temporary, before they read the file back, since the write must be done by then.
 */
#include "framework/files/tests/full_disk.h"
#include "framework/settings/settings.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

class JsonSettingsTest : public QObject {
    Q_OBJECT

private slots:
    void aDamagedFileSurvivesTheNextWrite() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("app.json");
        // The second text differs from the first, so its copy must get a new name instead of
        // replacing the first copy.
        for (const char* cut : {"{\"surveyor\": \"An", "{\"surveyor\": \"Bert"}) {
            QVERIFY(FileUtility::writeFile(path, cut));
            Settings(path, Settings::jsonFormat()).setValue("portal/port", 443);
            QCOMPARE(FileUtility::readFile(path), "{\n    \"portal/port\": 443\n}\n");
        }
        QCOMPARE(FileUtility::readFile(path + ".damaged"), "{\"surveyor\": \"An");
        QCOMPARE(FileUtility::readFile(path + ".damaged-2"), "{\"surveyor\": \"Bert");
    }

    void aValueReadsAlikeAtTheNextStart() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("app.json");
        const QVariantMap point{{"x", 1.5}, {"y", 2.0}};
        // The first pass reads from the object that has just stored the point, the second from the
        // file. A QPointF must be a plain map of x and y in both.
        for (int start = 0; start < 2; ++start) {
            Settings settings(path, Settings::jsonFormat());
            if (start == 0)
                settings.setValue("view", QVariantMap{{"centre", QPointF(1.5, 2)}});
            QCOMPARE(settings.value("view").toMap()["centre"], QVariant(point));
        }
    }

    void aFullDiskLeavesTheOldFile() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("app.json");
        const QByteArray old = "{\"surveyor\": \"Ann\"}";
        QVERIFY(FileUtility::writeFile(path, old));
        {
            // The 1000 characters of the note exceed this limit, so the write has to fail without
            // touching the old content.
            const FullDisk disk(500); // room for the lock file
            Settings(path, Settings::jsonFormat()).setValue("notes", QString(1000, 'x'));
        }
        QCOMPARE(FileUtility::readFile(path), old);
    }
};

QTEST_GUILESS_MAIN(JsonSettingsTest)
#include "tst_json_settings.moc"
