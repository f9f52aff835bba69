/*
 * Tests the INI stores against Qt's own: what they write must equal what QSettings writes, and
 * what they read must equal what it reads, except for values that are refused. Each test works in
 * a temporary folder and mostly opens a store through FileFolder. Stores are often deleted at
 * once, since their destructors write the file that the next step reads. The inputs range from a
 * full disk and text typed by hand to huge counts and random pieces of syntax.
 */
#include "framework/files/file_folder.h"
#include "framework/files/tests/full_disk.h"
#include "framework/settings/ini_format.h"
#include "framework/settings/ini_values.h"
#include "framework/settings/settings.h"
#include "framework/settings/settings_base.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

#include <random>

class IniSettingsTest : public QObject {
    Q_OBJECT

private slots:
    // Qt's own format makes the same change in a reference file, which gives the expected bytes.
    // Each kind of store then fails twice for want of room, must leave the old text whole, and
    // must write the full text once there is room.
    void aStoreIsWrittenAsQtDoesOrNotAtAll() {
        const QTemporaryDir home;
        // Set before any default store is opened, so that the test writes into the temporary
        // folder and not into the settings of whoever runs it.
        QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, home.path());
        QCoreApplication::setOrganizationName("Survey");
        const QString defaultPath = QSettings().fileName();
        FileFolder folder;
        folder.setPath(home.path());
        const QByteArray old = "gone=1\nsurveyor=Ann\n[urls]\nhttp://town=\"a, b\", \\xe9\n";
        const auto change = [](QSettings& store) {
            store.remove("gone");
            store.setValue("notes/first", QString(1000, 'x'));
            store.setValue("g\u00e9neral/place", QPointF(1.5, 2));
        };
        const QString referencePath = home.filePath("reference.ini");
        QVERIFY(FileUtility::writeFile(referencePath, old));
        // The temporary store is destroyed at the end of this statement and so has written the
        // file before the next line reads it.
        change(*std::make_unique<QSettings>(referencePath, QSettings::IniFormat));
        const QByteArray changed = FileUtility::readFile(referencePath);

        const std::pair<std::function<QSettings*()>, QString> stores[] = {
            {[&] { return folder.settingsFile(""); }, home.filePath("settings.ini")},
            {[] { return new SettingsBase; }, defaultPath},
            {[] { return new Settings; }, defaultPath}};
        QVERIFY(FileUtility::mkpath(QFileInfo(defaultPath).path()));
        for (const auto& [open, path] : stores) {
            QVERIFY(FileUtility::writeFile(path, old));
            const std::unique_ptr<QSettings> store(open());
            QCOMPARE(store->value("surveyor"), "Ann");
            // With 500 bytes the long note alone does not fit; with one byte less than the whole
            // text, only the very end is missing.
            for (const int room : {500, changed.size() - 1}) {
                const FullDisk disk(room);
                change(*store);
                FileUtility::pathVariable("unknown"); // opens the default store, which writes it
                store->sync();
            }
            QCOMPARE(FileUtility::readFile(path), old);
            QCOMPARE(store->status(), QSettings::AccessError);
            // The small disk went out of scope with the loop above, and the store still holds the
            // changes, so this sync can write them.
            store->sync();
            QCOMPARE(FileUtility::readFile(path), changed);
        }
    }

    void readsWhatPeopleWrite() {
        const QTemporaryDir home;
        FileFolder folder;
        folder.setPath(home.path());
        const QString path = home.filePath("settings.ini");
        // Each call opens a new store, and dropping it writes what was set.
        const auto open = [&] { return std::unique_ptr<Settings>(folder.settingsFile("")); };
        const auto values = [&] {
            const auto store = open();
            return QStringList{store->value("Bäume").toString(),
                               store->value("Straßen/Name").toString()};
        };
        const QStringList written{"Eiche, ärztlich", "Łódź"};
        QVERIFY(FileUtility::writeFile(path, "Bäume=\"Eiche, ärztlich\"\na//b=ö\nlabel=\\xe4\n"
                                             "[Straßen]\nName=Łódź\n"));
        QCOMPARE(values(), written);
        open()->setValue("count", 1);
        // The same values again, now from the text that the store itself has written.
        QCOMPARE(values(), written);
        QCOMPARE(QSettings(path, QSettings::IniFormat).value("Bäume"), written[0]);
        QCOMPARE(open()->value("label"), "ä");
        QVERIFY(FileUtility::readFile(path).contains("b=\\xf6\n")); // no key to read it by

        // In Latin-1 the "ö" is a single byte that is not valid UTF-8, so the text has to be
        // recognized as Latin-1.
        QVERIFY(FileUtility::writeFile(path, QString("town=Köln\n").toLatin1()));
        QCOMPARE(open()->value("town"), "Köln");

        const auto store = open();
        // The default is the opposite of what is expected, here and in the loop below, so a value
        // that was taken for missing would fail the test.
        for (const QString no : {"off", "No", "FALSE", "0"}) {
            store->setValue("gps", no);
            QVERIFY2(!store->boolValue("gps", true), qPrintable(no));
        }
        for (const QString yes : {"on", "yes", "true", "1"}) {
            store->setValue("gps", yes);
            QVERIFY2(store->boolValue("gps"), qPrintable(yes));
        }
    }

    void datesAreMoments() {
        const QTemporaryDir home;
        const QString path = home.filePath("settings");
        for (const QSettings::Format format : {QSettings::IniFormat, Settings::jsonFormat()}) {
            // The sign in TZ counts westwards: CET-1 is one hour ahead of UTC, and EST5 five
            // behind. So 8:00 is stored as 7:00 UTC, which is 1709190000 seconds after the epoch,
            // and must be read as that moment in the other zone.
            qputenv("TZ", "CET-1");
            const QDateTime when({2024, 2, 29}, {8, 0});
            Settings(path, format).setValue("visit", QVariantMap{{"when", when}});
            qputenv("TZ", "EST5");
            const QVariant read = Settings(path, format).value("visit").toMap()["when"];
            QCOMPARE(read.toDateTime().toMSecsSinceEpoch(), 1709190000000);
            // Both formats use the same path, so the INI text must be gone before the JSON store
            // opens it.
            QVERIFY(QFile::remove(path));
        }
        qunsetenv("TZ");
    }

    // A null as the whole value would remove the key, but one within a map or a list must stay:
    // without it, 4.12 would move to the first place of its list.
    void objectsKeepTheirNulls() {
        const QTemporaryDir home;
        FileFolder folder;
        folder.setPath(home.path());
        const QVariant null = QVariant::fromValue(nullptr); // as scripts give it
        const QVariantMap tree{{"felled", null}, {"girths", QVariantList{null, 4.12}}};
        std::unique_ptr<Settings>(folder.settingsFile(""))->setValue("tree", tree);
        QCOMPARE(std::unique_ptr<Settings>(folder.settingsFile(""))->value("tree").toMap(), tree);
    }

    void countsInAFileAreNotBelieved() {
        const QTemporaryDir home;
        FileFolder folder;
        folder.setPath(home.path());
        const QByteArray ofScript = "\\0\\0\\0\\x7f\\0\\0\\0\\tQJSValue\\0\\0\\0\\0\\0";
        const QByteArray hostile =
            "coordinate=@Variant(\\0\\0\\0\\x7f\\0\\0\\0\\xfQGeoCoordinate\\0)\n"
            "deep=@Variant(" +
            QByteArray("\\0\\0\\0\\t\\0\\0\\0\\x1").repeated(200000) +
            ")\n"
            "deepScript=@Variant(" +
            ofScript.repeated(50000) +
            "\\0\\0\\0\\x2\\0\\0\\0\\x1)\n"
            "escaped=\\x40Variant(\\0\\0\\0\\v\\x7f\\xff\\xff\\xff)\n"
            "list=a, @Variant(\\0\\0\\0\\t\\x7f\\xff\\xff\\xff)\n"
            "map=@Variant(\\0\\0\\0\\b\\x7f\\xff\\xff\\xff)\n"
            "script=@Variant(" +
            ofScript + "\\0\\0\\0\\t\\x7f\\xff\\xff\\xff)\n";
        QVERIFY(FileUtility::writeFile(home.filePath("settings.ini"), hostile + "town=Ulm\n"));
        // The first round reads the text as given and the second what the store wrote after "town"
        // was changed, so the refused values must do no harm in either.
        for (const QString town : {"Ulm", "Bonn"}) {
            const std::unique_ptr<Settings> store(folder.settingsFile(""));
            QCOMPARE(store->value("town"), town);
            // Asked past Settings::value, so "none" shows that QSettings itself finds no value
            // under these keys.
            for (const QString key :
                 {"coordinate", "deep", "deepScript", "escaped", "list", "map", "script"})
                QCOMPARE(store->QSettings::value(key, "none"), "none"); // as Qt's Settings ask
            store->setValue("town", "Bonn");
        }
        const QByteArray kept = FileUtility::readFile(home.filePath("settings.ini"));
        // Values that could not be decoded outlast the rewriting byte for byte, apart from the
        // escaped "@", which is written plainly.
        QCOMPARE(kept, "[General]\n" + QByteArray(hostile).replace("\\x40", "@") + "town=Bonn\n");
    }

    // Puts random pieces of INI syntax together and compares what Qt's format and the checked one
    // make of the same text. Qt's result is the measure, even where the text is malformed.
    void readsAnyTextAsQtDoes() {
        const QTemporaryDir home;
        const QString path = home.filePath("settings.ini");
        QByteArrayList pieces;
        for (const char* piece : {"@",
                                  "\\x40",
                                  "\\100",
                                  "\"",
                                  ",",
                                  ";",
                                  "=",
                                  "\\",
                                  " ",
                                  "\t",
                                  "\n",
                                  "\r\n",
                                  "\\\n",
                                  "\\q",
                                  "a",
                                  "[b]",
                                  "@@",
                                  "@Size(1 2)",
                                  "@Rect(1 2 3 4)",
                                  "@Rect(1 2)",
                                  "@Invalid()",
                                  "@String(x)",
                                  "@ByteArray(\\xe4)",
                                  "@Variant(\\0\\0\\0\\x11\\0\\0\\0\\x3x:y)"})
            pieces << piece;
        // A fixed seed gives the same 400 texts in each run, so a failure can be repeated.
        std::mt19937 random(7);
        for (int i = 0; i < 400; ++i) {
            QByteArray text;
            for (int key = 0; key < 3; ++key) {
                text += "k" + QByteArray::number(key) + "=";
                // From none to seven pieces, so empty values occur too.
                for (int count = int(random() % 8); count > 0; --count)
                    text += pieces[int(random() % unsigned(pieces.size()))];
                text += '\n';
            }
            const auto valuesIn = [&](const QByteArray& written, QSettings::Format format) {
                // QSettings can keep a parsed file in memory by its name, so every text gets a new
                // one.
                const QString name = path + QString::number(i) + (written == text ? "" : "m");
                QFile file(name);
                file.open(QIODevice::WriteOnly);
                file.write(written);
                file.close();
                const QSettings store(name, format);
                QVariantMap values;
                for (const QString& key : store.allKeys()) {
                    const QVariant value = key.isEmpty() ? QVariant() : store.value(key);
                    if (store.contains(key)) // "@Invalid()" is read as an empty list
                        values[key] = value.isValid() ? value : QStringList();
                }
                return values;
            };
            // Behind a mark, Qt must see nothing to decode, so only texts and lists of texts may
            // come out; a size or a rectangle here would mean that a value was left unmarked.
            for (const QVariant& value : valuesIn(IniValues::marked(text), QSettings::IniFormat))
                QVERIFY2(value.userType() == QMetaType::QString ||
                             value.userType() == QMetaType::QStringList,
                         text);
            const QVariantMap expected = valuesIn(text, QSettings::IniFormat);
            const QVariantMap found = valuesIn(text, CheckedIni::formatFor(path));
            QVERIFY2(found == expected, text);
        }
    }

    // In an INI file the section [General] holds the keys without a group, so a group of that
    // name, in whatever case, must not get mixed up with them: "General/a", "general/a" and "a"
    // are three settings.
    void keepsWhatQtsTextCannotTellApart() {
        const QTemporaryDir home;
        FileFolder folder;
        folder.setPath(home.path());
        const QVariantMap values{{"General/a", "1"},
                                 {"general/a", "2"},
                                 {"GENERAL/b/c", "3"},
                                 {"a", "4"},
                                 {"emptied", QStringList()}};
        for (int i = 0; i < 2; ++i) { // the second time over the first one's text
            std::unique_ptr<Settings> store(folder.settingsFile(""));
            for (auto entry = values.begin(); entry != values.end(); ++entry)
                store->setValue(entry.key(), entry.value());
            store.reset(folder.settingsFile(""));
            QVariantMap found;
            for (const QString& key : store->allKeys())
                found[key] = store->value(key, "lost");
            QCOMPARE(found, values);
        }
    }
};

// Runs with a QCoreApplication, which the organization's name and the stores need, but without a
// display.
QTEST_GUILESS_MAIN(IniSettingsTest)
#include "tst_ini_settings.moc"
