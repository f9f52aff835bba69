#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "testing/temporary_folder.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "testing/gdb/geopackage.h"
#endif

#include <QRegularExpression>
#include <QTest>

using VorlRuntimeQt::Geodatabase;

class TestTableWrappers : public QObject {
    Q_OBJECT

private slots:
    void infiniteNumbersStayButAreNotTaken() {
        const Testing::Temporary_folder folder;
        const std::string path = folder.file("wells.gpkg");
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
        QVERIFY(wells.updateFeature("1", QVariantMap{{"attributes", given}}));
        QCOMPARE(values(), given);
        QCOMPARE(given["flow"].toDouble(), qInf());

        for (const char* const field : {"depth", "name"}) {
            const QVariantMap odd{{"attributes", QVariantMap{{field, qInf()}}}};
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression(QString(field) + ": \"inf\""));
            QVERIFY(!wells.updateFeature("1", odd));
        }
        QCOMPARE(values(), given);
    }
};

QTEST_GUILESS_MAIN(TestTableWrappers)
#include "tst_table_wrappers.moc"
