#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/multi_path.h"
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
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('marks', 'features');
            insert into gpkg_geometry_columns values ('marks', 'place', 'GEOMETRY', 4326, 0, 0);
            create table marks (id INTEGER PRIMARY KEY, place GEOMETRY))");
        Geodatabase file(QString::fromStdString(path));
        GeodatabaseFeatureTable* const marks = file.geodatabaseFeatureTables().value(0);
        QVERIFY(marks);
        const SpatialReference wgs84(4326);
        Polyline ferry(wgs84);
        ferry.startPath(Point(179.5, -17, wgs84));
        ferry.lineTo(Point(-179.5, -17, wgs84));
        for (const Geometry& place : {Geometry(Point(179, -18, wgs84)), Geometry(ferry),
                                      Geometry(Point(-178, -16, wgs84))}) {
            const std::unique_ptr<Feature> mark(marks->createNewFeature({}, place));
            QVERIFY(marks->addFeature(mark.get()) > 0);
        }
        FeatureLayer layer(marks);
        layer.initialize();
        QTRY_VERIFY(layer.isReady());
        // A map takes the second for its first view.
        for (const Envelope& extent : {layer.fullExtent(), layer.initialExtent()})
            QVERIFY(std::abs(extent.xMin() - 179) < 1e-6 && std::abs(extent.xMax() - 182) < 1e-6);
    }
};

QTEST_MAIN(TestFeatureLayerExtent)
#include "tst_feature_layer_extent.moc"
