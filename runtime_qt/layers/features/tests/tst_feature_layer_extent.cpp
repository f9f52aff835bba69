/*
 * Checks that a layer over a GeoPackage table with points on both sides of the antimeridian
 * reports a narrow extent across it, not one around the globe.
 */
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/layers/features/feature_layer.h"
#include "testing/temporary_folder.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "testing/gdb/geopackage.h"
#endif

#include <QTest>

using namespace VorlRuntimeQt;

class TestFeatureLayerExtent : public QObject {
    Q_OBJECT

private slots:
    void staysNarrowAcrossTheAntimeridian() {
        const Testing::Temporary_folder folder;
        const std::string path = folder.file("marks.gpkg");
        // The row in gpkg_contents names no bounds, so the extent has to come from the features
        // themselves.
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('marks', 'features');
            insert into gpkg_geometry_columns values ('marks', 'place', 'POINT', 4326, 0, 0);
            create table marks (id INTEGER PRIMARY KEY, place POINT))");
        Geodatabase file(QString::fromStdString(path));
        GeodatabaseFeatureTable* const marks = file.geodatabaseFeatureTables().value(0);
        QVERIFY(marks);
        // The latitudes come to about -17.99 and -16.01, so the extent has a height too.
        for (const double x : {179.0, -178.0}) {
            const std::unique_ptr<Feature> mark(
                marks->createNewFeature({}, Point(x, -17 - x / 180, SpatialReference(4326))));
            QVERIFY(marks->addFeature(mark.get()) > 0);
        }
        FeatureLayer layer(marks);
        layer.initialize();
        QTRY_VERIFY(layer.isReady());
        const Envelope extent = layer.fullExtent();
        // Counted on eastwards, -178 is -178 + 360 = 182, which makes the extent 3 degrees wide.
        // Plain minimum and maximum would give 357.
        QVERIFY(std::abs(extent.xMin() - 179) < 1e-6 && std::abs(extent.xMax() - 182) < 1e-6);
    }
};

QTEST_MAIN(TestFeatureLayerExtent)
#include "tst_feature_layer_extent.moc"
