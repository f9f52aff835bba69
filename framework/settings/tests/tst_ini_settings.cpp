#include "framework/files/file_folder.h"
#include "framework/files/tests/full_disk.h"
#include "framework/settings/settings.h"
#include "framework/settings/settings_base.h"
#include "utility_qt/file_utility.h"

#include <QtTest>

class IniSettingsTest : public QObject {
    Q_OBJECT

private slots:
    void aStoreIsWrittenAsQtDoesOrNotAtAll() {
        const QTemporaryDir home;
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
            for (const int room : {500, changed.size() - 1}) {
                const FullDisk disk(room);
                change(*store);
                FileUtility::pathVariable("unknown"); // opens the default store, which writes it
                store->sync();
            }
            QCOMPARE(FileUtility::readFile(path), old);
            QCOMPARE(store->status(), QSettings::AccessError);
            store->sync();
            QCOMPARE(FileUtility::readFile(path), changed);
        }
    }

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

QTEST_GUILESS_MAIN(IniSettingsTest)
#include "tst_ini_settings.moc"
