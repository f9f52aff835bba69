/*
 * Exercises two table wrappers against the runtime tables beneath them. The first test edits one
 * row of a small GeoPackage through the wrapper and reads it back through the runtime table. The
 * second emits the runtime's completion signal itself, then watches the wrapper's status until the
 * list of IDs is ready.
 */
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "testing/temporary_folder.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "testing/gdb/geopackage.h"
#endif

#include <QQmlEngine>
#include <QRegularExpression>
#include <QTest>

using VorlRuntimeQt::Geodatabase;

class TestTableWrappers : public QObject {
    Q_OBJECT

private slots:
    void infiniteNumbersStayButAreNotTaken() {
        const Testing::Temporary_folder folder;
        const std::string path = folder.file("wells.gpkg");
        // SQLite reads 9e999, which is beyond the range of a double, as infinity, so `flow` is
        // infinite from the start.
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('wells', 'attributes');
            create table wells (id INTEGER PRIMARY KEY, name TEXT, flow REAL, depth REAL);
            insert into wells values (1, 'a', 9e999, 3))");
        Geodatabase file(QString::fromStdString(path));
        QmlGeodatabaseFeatureTable wells(file.geodatabaseFeatureTables().value(0), nullptr);
        const auto values = [&] {
            const std::unique_ptr<VorlRuntimeQt::Feature> well(wells.rtFeatureTable()->feature(1));
            return well->attributes();
        };

        QVariantMap given = values();
        given["name"] = "b";
        // The infinite `flow` goes back unchanged beside the new name, and must not make the
        // update fail.
        QVERIFY(wells.updateFeature("1", QVariantMap{{"attributes", given}}));
        QCOMPARE(values(), given);
        QCOMPARE(given["flow"].toDouble(), qInf());

        // A new infinity is refused for a number field and for a text field alike.
        for (const char* const field : {"depth", "name"}) {
            const QVariantMap odd{{"attributes", QVariantMap{{field, qInf()}}}};
            // Must precede the update: QTest fails the test if the announced warning never comes.
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression(QString(field) + ": \"inf\""));
            QVERIFY(!wells.updateFeature("1", odd));
        }
        QCOMPARE(values(), given);
    }

    void millionsOfIdsLetTheEventLoopRun() {
        constexpr int count = 2'000'000;
        QList<qint64> ids;
        ids.reserve(count);
        // The IDs exceed 32 bits but stay below 2^53, so the last one, 9'001'999'999, is exact as
        // a JavaScript number.
        for (int i = 0; i < count; ++i)
            ids.append(9'000'000'000 + i);
        QQmlEngine engine;
        VorlRuntimeQt::FeatureTable runtime;
        QmlFeatureTable table(&runtime, nullptr);
        // The table is on the stack, so the engine's garbage collector must not delete it.
        engine.setObjectOwnership(&table, QQmlEngine::CppOwnership);
        engine.newQObject(&table);

        table.queryIds(QVariantMap());
        emit runtime.queryIdsComplete(ids);
        // Still in progress straight after the signal: the list is not finished within the emit.
        QCOMPARE(table.queryIdsStatus(), QmlEnums::QueryIdsStatusInProgress);
        QTRY_COMPARE_WITH_TIMEOUT(table.queryIdsStatus(), QmlEnums::QueryIdsStatusCompleted,
                                  60'000);
        const QJSValue found = table.queryIdsResults().value<QJSValue>();
        QCOMPARE(found.property("length").toInt(), count);
        QCOMPARE(found.property(count - 1).toNumber(), double(ids.last()));
    }
};

QTEST_GUILESS_MAIN(TestTableWrappers)
#include "tst_table_wrappers.moc"
