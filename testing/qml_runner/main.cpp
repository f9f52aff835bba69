// Runs a Qt Quick test, which may `import Testing 1.0`: qml_test_runner -input tst_map.qml

#include "testing/qml_runner/log_spy.h"
#include "testing/qml_runner/qml_feature_service.h"
#include "testing/qml_runner/qml_scripted_server.h"
#include "testing/qml_runner/scripted_portal.h"
#include "testing/qml_runner/test_files.h"
#include "testing/qml_runner/test_geodatabases.h"
#include "testing/qml_runner/test_tiles.h"

#include <QQmlEngine>
#include <QtQuickTest/quicktest.h>

namespace Testing {

// Qt Quick Test calls these slots by name.
class RunnerSetup : public QObject {
    Q_OBJECT

public slots:
    // Called once the application exists and before the tests are loaded, so the types are known
    // when a test file imports them. The version must match the import in the tests.
    void applicationAvailable() {
        qmlRegisterType<LogSpy>("Testing", 1, 0, "LogSpy");
        qmlRegisterType<QmlFeatureService>("Testing", 1, 0, "FeatureService");
        qmlRegisterType<ScriptedPortal>("Testing", 1, 0, "ScriptedPortal");
        qmlRegisterType<QmlScriptedServer>("Testing", 1, 0, "ScriptedServer");
        // This type is written in QML, so it is registered by the URL of its resource.
        qmlRegisterType(QUrl("qrc:/testing/TroublesTestCase.qml"), "Testing", 1, 0,
                        "TroublesTestCase");
        // The engine calls the function when a test first uses the singleton, and owns the object
        // from then on.
        qmlRegisterSingletonType<TestFiles>("Testing", 1, 0, "TestFiles",
                                            [](QQmlEngine*, QJSEngine*) { return new TestFiles; });
        qmlRegisterSingletonType<TestGeodatabases>(
            "Testing", 1, 0, "TestGeodatabases",
            [](QQmlEngine*, QJSEngine*) { return new TestGeodatabases; });
        qmlRegisterSingletonType<TestTiles>("Testing", 1, 0, "TestTiles",
                                            [](QQmlEngine*, QJSEngine*) { return new TestTiles; });
    }
};

} // namespace Testing

int main(int argc, char** argv) {
    // Lives on the stack until the run is over, as the runner keeps only a pointer to it.
    Testing::RunnerSetup setup;
    // No source directory is built in, so the tests are named with -input.
    return quick_test_main_with_setup(argc, argv, "qml", nullptr, &setup);
}

#include "main.moc"
