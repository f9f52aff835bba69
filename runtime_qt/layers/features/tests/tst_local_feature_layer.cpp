/*
 * Tests layers that draw from tables of a local GeoPackage. Each test writes a small file with
 * SQL, opens it as a Geodatabase and shows a table of it. The first looks at extents across the
 * antimeridian. The other two look at how layer and file part: the layer must release a file that
 * is closed and take it up again, and a drawing that is still reading must not hold up
 * finishFile().
 */
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/layers/features/feature_layer.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "testing/temporary_folder.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "testing/gdb/geopackage.h"
#endif

#include <QDir>
#include <QFileInfo>
#include <QTest>

using namespace VorlRuntimeQt;

class TestLocalFeatureLayer : public QObject {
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
        // The line crosses the antimeridian itself. Counted on eastwards it runs from 179.5 to
        // 180.5, within the points at 179 and 182, so it must not change the result. Taken by its
        // plain coordinates it would span 359 degrees.
        for (const Geometry& place : {Geometry(Point(179, -18, wgs84)), Geometry(ferry),
                                      Geometry(Point(-178, -16, wgs84))}) {
            const std::unique_ptr<Feature> mark(marks->createNewFeature({}, place));
            QVERIFY(marks->addFeature(mark.get()) > 0);
        }
        FeatureLayer layer(marks);
        layer.initialize();
        QTRY_VERIFY(layer.isReady());
        // The reference is checked as well, because the extents must still be in 4326 after the
        // layer has joined a map with another one.
        const auto isNarrow = [](const Envelope& extent) {
            return std::abs(extent.xMin() - 179) < 1e-6 && std::abs(extent.xMax() - 182) < 1e-6 &&
                   extent.spatialReference().wkid() == 4326;
        };
        // A map takes the second for its first view.
        QVERIFY(isNarrow(layer.fullExtent()) && isNarrow(layer.initialExtent()));

        // One that has another spatial reference does not draw the layer, but can look there.
        Testing::QuadrantLayer ground;
        Testing::MapWindow window;
        QVERIFY(window.open(&ground) && window.map->addLayer(&layer));
        QVERIFY(isNarrow(layer.fullExtent()) && isNarrow(layer.initialExtent()));
    }

    void letsGoOfAFileThatIsClosed() {
        const Testing::Temporary_folder folder;
        const std::string path = folder.file("marks.gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents values ('marks', 'features', 0, 0, 9, 9, null);
            insert into gpkg_geometry_columns values ('marks', 'place', 'POINT', 4326, 0, 0);
            create table marks (id INTEGER PRIMARY KEY, place POINT))");
        auto file = std::make_unique<Geodatabase>(QString::fromStdString(path));
        // The table stands on its own and outlives the Geodatabase, so the layer can keep pointing
        // to it while the file is closed and opened again.
        GeodatabaseFeatureTable marks;
        marks.setGeodatabaseWithLayerName(file.get(), "marks");
        const std::unique_ptr<Feature> mark(
            marks.createNewFeature({}, Point(0, 0, SpatialReference(4326))));
        QVERIFY(marks.addFeature(mark.get()) == 1);
        FeatureLayer layer(&marks);
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        const auto shown = [&] { return layer.featureIds(200, 150, 4, 0); };
        // Linux lists every open descriptor of the process as a link in this folder. The search
        // therefore also finds connections that the layer holds for its drawing, not just that of
        // the Geodatabase. Elsewhere the folder is missing and the test would fail at the first
        // isOpen().
        const auto isOpen = [&] {
            const QFileInfoList handles =
                QDir("/proc/self/fd").entryInfoList(QDir::Files | QDir::System);
            return std::ranges::any_of(handles, [&](const QFileInfo& handle) {
                return handle.symLinkTarget() == QString::fromStdString(path);
            });
        };
        QTRY_COMPARE(shown(), QList<qint64>{1});
        QVERIFY(isOpen());

        marks.end();
        file = nullptr;
        // The features have to be gone at once, whereas the descriptor may take a moment to close,
        // so only the next check waits.
        QCOMPARE(shown(), QList<qint64>());
        QTRY_VERIFY(!isOpen());

        // The same layer and table pick up the reopened file without another initialization.
        file = std::make_unique<Geodatabase>(QString::fromStdString(path));
        marks.setGeodatabaseWithLayerName(file.get(), "marks");
        QTRY_COMPARE(shown(), QList<qint64>{1});
    }

    void aDrawingGivesWayToWhoeverClosesTheFile() {
        const Testing::Temporary_folder folder;
        const std::string path = folder.file("marks.gpkg");
        // The recursive query in the view counts without a limit, so max(i) never has a result.
        // Reading "slow" goes on until somebody interrupts it.
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents values ('marks', 'features', 0, 0, 9, 9, null),
                                             ('slow', 'features', 0, 0, 9, 9, null);
            insert into gpkg_geometry_columns values ('marks', 'place', 'POINT', 4326, 0, 0),
                                                     ('slow', 'place', 'POINT', 4326, 0, 0);
            create table marks (id INTEGER PRIMARY KEY, place POINT);
            insert into marks values (1, null);
            create view slow as select id, place from marks where
                (with n(i) as (select 1 union all select i + 1 from n) select max(i) from n) > 0)");
        Geodatabase file(QString::fromStdString(path));
        GeodatabaseFeatureTable* const marks = file.geodatabaseFeatureTableByLayerName("marks");
        GeodatabaseFeatureTable* const slow = file.geodatabaseFeatureTableByLayerName("slow");
        QVERIFY(marks && slow);
        FeatureLayer layer(slow);
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        // A drawing that never ends gives no signal to wait for, so this leaves it some time to
        // begin.
        QTest::qWait(300);
        const std::unique_ptr<Feature> mark(
            marks->createNewFeature({}, Point(3, 3, SpatialReference(4326))));
        QVERIFY(marks->addFeature(mark.get()) > 0);
        // The new feature is still in the write-ahead log, which shows that finishFile() has
        // something to do.
        QVERIFY(QFileInfo(file.path() + "-wal").size() > 0);
        // An empty text means success. SQLite can empty its log only when no reader is in the way,
        // so a size of 0 shows that the endless drawing was interrupted. QFileInfo also gives 0 if
        // the log has been removed.
        QCOMPARE(file.finishFile(), QString());
        QCOMPARE(QFileInfo(file.path() + "-wal").size(), 0);
    }
};

QTEST_MAIN(TestLocalFeatureLayer)
#include "tst_local_feature_layer.moc"
