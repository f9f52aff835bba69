/*
 * Plays small apps from temporary folders in real windows and checks their size, title, stores,
 * language, exit code and errors. Each test makes its own player, as a process may have only one
 * at a time, and has it parse a made-up command line, which the view follows when it is shown.
 * Within a test the order of the steps often matters, since one start of an app reads what an
 * earlier one has stored.
 */
#include "framework/player/app_view.h"

#include <QQuickItem>
#include <QtTest>

class AppPlayerTest : public QObject {
    Q_OBJECT

    static void write(const QString& path, const QByteArray& text) {
        // Missing folders are made and an existing file is replaced. The text must not be empty,
        // or the check of the written size fails. A failed check leaves only this function, so the
        // calling test runs on. The file is closed on return, before an app reads it.
        QFile file(path);
        QVERIFY(QDir().mkpath(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly) &&
                file.write(text) > 0);
    }

private slots:
    void playsAFolder() {
        const QTemporaryDir folder;
        write(folder.filePath("appinfo.json"),
              "{\"mainFile\": \"start.qml\", \"display\": {\"desktop\": {\"minimumWidth\": 300}}}");
        // This module lies outside the folders that the engine searches by itself, so the app
        // loads only if --import reaches the engine.
        write(folder.filePath("extra/Mine/qmldir"), "Thing 1.0 Thing.qml");
        write(folder.filePath("extra/Mine/Thing.qml"), "import QtQuick 2.0; Item {}");
        write(folder.filePath("start.qml"),
              "import Kartix.Velmora 1.0; import Kartix.Velmora.Controls 1.0; import Mine 1.0\n"
              "App { Thing {} Fader {} property string seen: productVersion + "
              "Velmora.player.settings.portalUsername\n"
              "      function quit() { Qt.quit() } }");
        AppletsPlayer player;
        // The spaces check that the name is trimmed on reading: after the version "1.2.15" the app
        // sees "ann", which makes "1.2.15ann".
        player.settings()->setPortalUsername(" ann ");
        // parse() takes the list given here and reports errors by its result, while process()
        // would end the test program. The first entry stands for the program's name and is
        // skipped. The odd case of "FullScreen" checks that the state is found in any case.
        QVERIFY(player.commandLineParser().parse(
            {"player", "--frameless", "--show=FullScreen", "--import", folder.filePath("extra")}));
        const std::unique_ptr<AppView> view(player.createAppView(folder.path(), nullptr));
        QVERIFY(view->appComponent()); // so the program and the QML share one copy of the classes
        QCOMPARE(view->rootObject()->property("seen"), "1.2.15ann");
        QCOMPARE(view->minimumWidth(), 300);
        QCOMPARE(view->windowState(), Qt::WindowFullScreen);
        QVERIFY(view->isVisible() && view->flags().testFlag(Qt::FramelessWindowHint));
        AppView plain(&player); // neither the app nor its description says how high it is
        QVERIFY(plain.loadApplet(folder.path()) && !plain.size().isEmpty());
        write(folder.filePath("small.qml"), "import QtQuick 2.0; Item { width: 200; height: 100 }");
        AppView small(&player);
        QVERIFY(small.loadApplet(folder.filePath("small.qml")));
        // The app asks for 200 by 100, but the appinfo.json in its folder sets a minimum width of
        // 300, so only the width grows.
        QCOMPARE(small.size(), QSize(300, 100));
        QMetaObject::invokeMethod(view->rootObject(), "quit");
        // The window closes from the event loop, so the check has to wait for it.
        QTRY_VERIFY(!view->isVisible());
    }

    void anAppMayNameItsWindow() {
        const QTemporaryDir folder;
        write(folder.filePath("plain.qml"), "import QtQuick 2.0; Item {}");
        // The attached window is null until the item is in one, hence the condition. The title is
        // set while the app loads, so createAppView() finds it changed and leaves it.
        write(folder.filePath("named.qml"),
              "import QtQuick 2.15; import QtQuick.Window 2.15; Item { id: app; Binding { target: "
              "app.Window.window; property: 'title'; value: 'Trees'; when: app.Window.window } }");
        AppletsPlayer player;
        player.commandLineParser().parse({"player"});
        const auto titleOf = [&](const char* name) {
            return std::unique_ptr<AppView>(player.createAppView(folder.filePath(name), nullptr))
                ->title();
        };
        QCOMPARE(titleOf("plain.qml"), QGuiApplication::applicationDisplayName());
        QCOMPARE(titleOf("named.qml"), "Trees");
    }

    void appsKeepTheirStoresApart() {
        const QTemporaryDir folder;
        AppletsPlayer player;
        player.setKeepsAppsApart(true);
        player.commandLineParser().parse({"player"});
        player.settings()->setValue("city", "Lübeck"); // from when all apps had one store
        // The value has to be in the file before the first app gets a store of its own, which
        // starts with what was shared.
        player.settings()->sync();
        // Writes an app, plays it and returns the city it found, together with the folder of its
        // databases. The city is read before the new one is set, so each call tells what an
        // earlier one has left. The view is gone on return, which ends the app's Settings object
        // before the next start. With `start`, the same app is played by another spelling of its
        // path.
        const auto play = [&](const QString& name, const QString& city, const QString& start = {}) {
            const QString file = folder.filePath(name + "/main.qml");
            const QString path = start.isEmpty() ? file : start;
            write(folder.filePath(name + "/appinfo.json"), "{}");
            write(file,
                  "import QtQuick 2.0; import Qt.labs.settings 1.0\n"
                  "Item { property alias city: store.city\n"
                  "       Settings { id: store; property string city; property bool frameless: "
                  "true } }");
            const std::unique_ptr<AppView> view(player.createAppView(path, nullptr));
            const QString found = view->rootObject()->property("city").toString();
            view->rootObject()->setProperty("city", city);
            return std::pair(found, view->engine()->offlineStoragePath());
        };
        const auto bikes = play("bikes", "Berlin");
        const auto trees = play("trees", "Aachen");
        QCOMPARE(bikes.first, "Lübeck");
        QCOMPARE(trees.first, "Lübeck");
        QVERIFY(trees.second != bikes.second);
        // The second start finds the "Berlin" of its own first start and not the "Aachen" that
        // trees has stored since.
        QCOMPARE(play("bikes", "Bonn"), std::pair(QString("Berlin"), bikes.second));
        // Both apps have stored a true `frameless` of their own, which must not reach the player's
        // setting of that name.
        QVERIFY(!player.commandLineParser().frameless());
        QCOMPARE(AppletsPlayerSettings().value("city"), "Lübeck");

        const QString former = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.filePath("bikes")));
        QVERIFY(QFile::link(folder.filePath("bikes"), folder.filePath("trees/link")));
        // All of these lead to the folder bikes and so to its store. In the fourth, the link leads
        // to bikes, so what is above it is the temporary folder; cleaning the text alone would
        // give trees/bikes, which doesn't exist.
        for (const QString& start : {QString("."), QString("main.qml"), QString("../bikes/"),
                                     QString("../trees/link/../bikes"),
                                     QUrl::fromLocalFile(folder.filePath("bikes")).toString()})
            QCOMPARE(play("bikes", "Bonn", start), std::pair(QString("Bonn"), bikes.second));
        // The current folder belongs to the whole process, and this one is removed at the end of
        // the test.
        QVERIFY(QDir::setCurrent(former));

        // What apps had together, when those that were started as "." shared their stores.
        QSettings(QSettings().fileName().replace("/bikes/", "/"), QSettings::IniFormat)
            .setValue("city", "Emden");
        // The text is no real database, as only the file's way into the next app's folder is
        // checked. It lies one level above the folder of bikes, where the shared stores were.
        write(QFileInfo(bikes.second).path() + "/Databases/notes.sqlite", "rows");
        const auto ships = play("ships", "Kiel");
        // The store shared by apps started as "." goes before the older one, which still has
        // "Lübeck".
        QCOMPARE(ships.first, "Emden");
        QFile notes(ships.second + "/Databases/notes.sqlite");
        QVERIFY(notes.open(QIODevice::ReadOnly));
        QCOMPARE(notes.readAll(), "rows");
        // An app that has its own store keeps it, so the shared "Emden" doesn't replace "Bonn".
        QCOMPARE(play("bikes", "Bonn"), std::pair(QString("Bonn"), bikes.second));
    }

    void qtsSettingsKeepWhatScriptsStore() {
        const QTemporaryDir folder;
        const QString path = folder.filePath("stored/main.qml");
        // The ten values are stored under "v0" to "v9" by setValue(), and two more through
        // properties. `found` is read as the app loads, with "none" for a missing key. Both sides
        // are compared as JSON, since lists and objects would otherwise differ by identity.
        // Nothing writes `home`, so it must stay undefined.
        write(path, R"(
            import QtQuick 2.15
            import QtPositioning 5.15
            import Qt.labs.settings 1.0
            Item {
                function values() {
                    return [["S1", 2, { open: true }], { at: [QtPositioning.coordinate(53, 13)] }, [],
                            QtPositioning.coordinate(53, 13, 7), Qt.vector3d(1, 2, 3), new Date(0),
                            Qt.matrix4x4(), Qt.font({ family: "Sans" }), Qt.rgba(1, 0, 0, 1), null]
                }
                property string found: JSON.stringify([store.home, store.places, store.center].concat(
                                       values().map((each, index) => store.value("v" + index, "none"))))
                property string expected: JSON.stringify([undefined, [{ at: QtPositioning.coordinate(1, 2) }],
                                          QtPositioning.coordinate(1, 2)].concat(values()))
                Settings { id: store; property var home; property var places: []; property var center }
                function write() {
                    store.places = [{ at: QtPositioning.coordinate(1, 2) }]
                    store.center = QtPositioning.coordinate(1, 2)
                    values().forEach((each, index) => store.setValue("v" + index, each))
                }
            })");
        AppletsPlayer player;
        player.setKeepsAppsApart(true);
        player.commandLineParser().parse({"player"});
        // The first start only writes. The next two compare, before anything else is changed.
        for (int start = 0; start < 3; ++start) { // the third reads what the second has written
            {
                const std::unique_ptr<AppView> view(player.createAppView(path, nullptr));
                QObject* const root = view->rootObject();
                if (start > 0)
                    QCOMPARE(root->property("found"), root->property("expected"));
                else
                    QMetaObject::invokeMethod(root, "write");
                // A new number each time changes the store, so the file is written again together
                // with the values that were read from it.
                QSettings().setValue("start", start);
            }
            QFile store(QSettings().fileName()); // as old as this, it is read anew
            QVERIFY(store.open(QIODevice::ReadWrite));
            // The times are 1, 2 and 3 seconds after the epoch, so no two starts leave the file
            // with the same one, however fast they follow each other. The file has to be open for
            // this.
            QVERIFY(store.setFileTime(QDateTime::fromSecsSinceEpoch(start + 1),
                                      QFileDevice::FileModificationTime));
        }
    }

    void speaksTheUsersLanguage() {
        const QTemporaryDir folder;
        write(folder.filePath("main.qml"), "import QtQuick 2.0; Item { property string text: "
                                           "qsTr(\"Tree\") }");
        for (const QByteArray language : {"de", "en", "ja"}) {
            // The context must be "main", as qsTr() looks a text up under the name of its QML file
            // without the suffix.
            write(folder.filePath("texts.ts"),
                  "<TS version=\"2.1\"><context><name>main</name><message><source>Tree</source>"
                  "<translation>" +
                      language + " Baum</translation></message></context></TS>");
            QDir(folder.path()).mkdir("i18n");
            // The tool lrelease must be in the search path; if it can't be started, execute()
            // returns a negative number and the check fails.
            QCOMPARE(
                QProcess::execute("lrelease", {"-silent", folder.filePath("texts.ts"), "-qm",
                                               folder.filePath("i18n/qml_" + language + ".qm")}),
                0);
        }
        AppletsPlayer player;
        player.commandLineParser().parse({"player"});
        // The locale is set before the view is made, so that the app is loaded in that language.
        // An empty text means that it did not load.
        const auto textIn = [&](const char* language) {
            QLocale::setDefault(QLocale(language));
            AppView view(&player);
            return view.loadApplet(folder.filePath("main.qml"))
                       ? view.rootObject()->property("text").toString()
                       : QString();
        };
        // There is no file for Austria, so the one for "de" serves. For "fr" there is none at all,
        // and the source text stays. The locale "C" names no language and gets the English texts.
        QCOMPARE(textIn("de_AT"), "de Baum");
        QCOMPARE(textIn("ja"), "ja Baum");
        QCOMPARE(textIn("fr"), "Tree");
        QCOMPARE(textIn("C"), "en Baum");

        write(folder.filePath("appinfo.json"), "{\"environment\": {\"STYLE_OF_APP\": \"Own\"}}");
        AppView view(&player);
        QVERIFY(view.loadApplet(folder.path()));
        QCOMPARE(qgetenv("STYLE_OF_APP"), "Own"); // also without an App that reads it
        // Here the app stays loaded, so its binding has to be evaluated again at each change.
        // Going through three languages also shows that the former translation gives way to the
        // next.
        for (const auto& [language, text] :
             {std::pair("ja", "ja Baum"), {"de", "de Baum"}, {"en", "en Baum"}}) {
            view.engine()->setUiLanguage(language);
            QCOMPARE(view.rootObject()->property("text"), text);
        }
        // The default locale is the process's, so the tests that follow would otherwise inherit
        // "C".
        QLocale::setDefault(QLocale::system());
    }

    void tellsItsExitCodeAndSurvivesAWarningAtTheEnd() {
        const QTemporaryDir folder;
        write(folder.filePath("app.qml"), "import QtQuick 2.0; Item { Component.onCompleted: "
                                          "Qt.exit(3); Component.onDestruction: typo() }");
        AppletsPlayer player;
        player.commandLineParser().parse({"player"});
        const std::unique_ptr<AppView> view(
            player.createAppView(folder.filePath("app.qml"), nullptr));
        // The app has called Qt.exit(3) while loading, before this spy exists. It still catches
        // the signal, because that is sent only from the event loop.
        QSignalSpy ends(view.get(), &AppView::appEnded);
        QVERIFY(ends.wait());
        QCOMPARE(ends[0][0], 3);
        // The warning comes when the view is destroyed on leaving the test, so it must be
        // announced before. The test also fails if it doesn't come.
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("typo is not defined"));
    }

    void saysWhyItCannotPlay() {
        const QTemporaryDir folder;
        write(folder.filePath("broken.qml"), "Nonsense {");
        QWindow window;
        // As the parent is a window, parentWindow() returns it and the view becomes its child.
        auto* player = new AppletsPlayer(&window); // the one before has left the registry
        QCOMPARE(AppletsRuntime::appletsPlayer(), player);
        player->commandLineParser().parse({"player"});
        const QSignalSpy errors(player, &AppletsPlayer::playError);
        QVERIFY(!player->startApplet(folder.filePath("missing")));
        player->setDefaultAppletPath(folder.filePath("broken.qml"));
        // The default exists but is no valid QML, so a view is made and the result is true. With
        // the missing path before, that makes two errors.
        QVERIFY(player->startApplet(folder.filePath("missing")));
        QCOMPARE(errors.size(), 2);
        QVERIFY(window.findChild<AppView*>());
    }
};

QTEST_MAIN(AppPlayerTest)
#include "tst_app_player.moc"
