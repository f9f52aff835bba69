// Parcels that share their borders, stored in a national grid and edited on a Web Mercator map.

#include "core/common/json_object.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/polygon.h"
#include "runtime_qt/gdb/sync/replica.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/multi_path.h"
#include "testing/endurance.h"
#include "testing/temporary_folder.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#endif

#include <QTest>

#include <gdal.h>
#include <ogr_api.h>
#include <ogr_srs_api.h>

#include <map>
#include <random>

using namespace VorlRuntimeQt;
using Core_geometry::Point_2D;
using Shapes = std::map<qint64, Polygon>;

namespace {

// Built on first use and shared from then on. Rows, landmarks and the exact comparisons of shapes
// are in this reference; map() is only what edits are drawn in.
const SpatialReference& grid() {
    static const SpatialReference reference(27700);
    return reference;
}
const SpatialReference& map() {
    static const SpatialReference reference(3857);
    return reference;
}

// One side of a replica.
std::string newGeodatabase(const std::string& path) {
    const auto cache = Vorl_runtimecore::Map_renderer::Feature_cache::create(path, false);
    cache
        ->insert_feature_source(std::make_shared<Vorl_runtimecore::Common::JSON_object>(R"({
        "id": 0, "name": "Parcels", "type": "Feature Layer", "geometryType": "vorlGeometryPolygon",
        "capabilities": "Query,Create,Update,Delete,Editing", "objectIdField": "OBJECTID",
        "extent": {"spatialReference": {"wkid": 27700}},
        "fields": [{"name": "OBJECTID", "type": "vorlFieldTypeOID"},
                   {"name": "GlobalID", "type": "vorlFieldTypeGlobalID"},
                   {"name": "Name", "type": "vorlFieldTypeString", "editable": true}]})"),
                                0, nullptr)
        ->enable_change_tracking(true, "", Core_gdb::Sync_model::per_layer);
    // Each file made here gets the same replica id, which makes two of them sides of one replica.
    // Layer 0 is the id given in the JSON above. front() needs a dataset to be there already.
    cache->get_database()->change_replica_([](Core_gdb::Sync_replica_definition& replica) {
        replica.replica_id = {{1}};
        replica.sync_datasets.front().layer_id = 0;
    });
    return path;
}

std::string newGeoPackage(const std::string& path, OGRwkbGeometryType type = wkbPolygon) {
    GDALAllRegister();
    GDALDatasetH file =
        GDALCreate(GDALGetDriverByName("GPKG"), path.c_str(), 0, 0, 0, GDT_Unknown, nullptr);
    OGRSpatialReferenceH reference = OSRNewSpatialReference(nullptr);
    OSRImportFromEPSG(reference, 27700);
    OGRLayerH layer = GDALDatasetCreateLayer(file, "Parcels", reference, type, nullptr);
    // Drops only this function's hold on the reference. The field definition below can likewise be
    // destroyed at once, because the layer keeps a copy of it.
    OSRRelease(reference);
    OGRFieldDefnH field = OGR_Fld_Create("Name", OFTString);
    OGR_L_CreateField(layer, field, true);
    OGR_Fld_Destroy(field);
    // Closing writes the file out, so it has to happen before the path is handed to a Geodatabase.
    GDALClose(file);
    return path;
}

// The span points into the shape's own storage. Use it only while that shape lives and is not
// being changed. The cast is unchecked, so the shape must hold a polygon.
std::span<const Point_2D> corners(const Polygon& shape) {
    return static_cast<const Core_geometry::Polygon&>(*shape.getImpl()->core()).get_points();
}

bool hasArcs(const Polygon& shape) {
    return static_cast<const Core_geometry::Polygon&>(*shape.getImpl()->core())
        .has_non_linear_segments();
}

// The index of the corner there, or -1. Splits and merges may move corners within the tolerance.
int cornerAt(const Polygon& shape, Point_2D place) {
    // The tolerance is in the units of the shape's own reference, so the place must be given in
    // that reference too. Only the first match is returned. The iterator outlives the temporary
    // span because it points into the shape.
    const auto found = std::ranges::find_if(
        corners(shape), [&](Point_2D corner) { return Point_2D::distance(corner, place) < 2e-3; });
    return found == corners(shape).end() ? -1 : int(found - corners(shape).begin());
}

// What one side has edited reaches the other.
void exchange(const Geodatabase& from, const Geodatabase& to) {
    const Testing::Temporary_folder folder;
    const QString delta = QString::fromStdString(folder.file("delta"));
    const Replica sender(from);
    const SyncGeodatabaseParameters request = sender.sync_geodatabase_parameters();
    const qint64 generation = sender.create_client_delta(request, 0, delta);
    // Generation 0 is taken to mean that there is nothing to pass on, so nothing is acknowledged
    // and the receiver is left alone.
    if (generation == 0)
        return;
    sender.acknowledge_upload(request, {}, generation);
    sender.trim();
    Sync_result result;
    Replica(to).sync_server_delta(delta, result);
    if (!result.errors().isEmpty())
        throw std::runtime_error("rows could not be stored");
}

// Keyed by GlobalID, because the two files number their rows independently and object ids cannot
// be used to pair them.
QMap<QString, Polygon> shapesByGlobalId(const Geodatabase& survey) {
    GeodatabaseFeatureTable& table = *survey.geodatabaseFeatureTables().value(0);
    Query query;
    query.setWhere("1=1");
    QMap<QString, Polygon> shapes;
    for (const qint64 id : table.queryIdsAndWait(query)) {
        const std::unique_ptr<Feature> parcel(table.feature(id));
        shapes[parcel->attributeValue("GlobalID").toString()] = parcel->geometry();
    }
    return shapes;
}

// The days' work on one table.
class Office {
public:
    // A `colleague` has the other side of the replica, still empty.
    Office(const std::string& path, const std::string& colleague, bool withArcs, unsigned seed)
        : survey_(QString::fromStdString(path)), colleague_(QString::fromStdString(colleague)),
          table_(*survey_.geodatabaseFeatureTables().value(0)), random_(seed) {
        // Corners are shared. The outermost ones stay where they are.
        Point_2D places[size + 1][size + 1];
        // Rows and columns 0 and 7 give a remainder of 0 and are not shifted, so the outline stays
        // a square of 280 by 280 and the total area 78400. Inner corners are shifted by up to 3
        // each way, far less than the spacing of 40.
        for (int row = 0; row <= size; ++row) {
            for (int column = 0; column <= size; ++column) {
                const bool inside = row % size && column % size;
                places[row][column] = {412000.0 + 40 * column + (inside ? shift() : 0),
                                       288000.0 + 40 * row + (inside ? shift() : 0)};
            }
        }
        for (int row = 0; row < size; ++row) {
            for (int column = 0; column < size; ++column) {
                // Runs up the west side, along the north, down the east and back along the south.
                // Side 0 is therefore the west border and side 2 the east one, as bend() expects.
                const Point_2D ring[] = {places[row][column], places[row + 1][column],
                                         places[row + 1][column + 1], places[row][column + 1]};
                const auto shape = std::make_shared<Core_geometry::Polygon>();
                shape->add_path(ring);
                // Some borders between west and east are arcs.
                const auto bend = [&](int side, int border) {
                    // The choice depends only on the row and the border's number, so both parcels
                    // beside a border choose alike. In row 1, border 2 is bent for column 1 (its
                    // side 2) and for column 2 (its side 0), as 1 + 2 divides by 3. Borders 0 and
                    // 7 stay straight to keep the outline.
                    if (!withArcs || border % size == 0 || (row + border) % 3)
                        return;
                    const Point_2D a = ring[side], b = ring[(side + 1) % 4];
                    // The neighbour runs along this border from b to a, but the sum is the same,
                    // so both parcels get the same arc, bulging 3 to the east.
                    const Point_2D middle = (a + b) / 2 + Point_2D{3, 0};
                    shape->get_impl_()->replace_segment(side,
                                                        Core_geometry::Elliptic_arc(a, b, middle));
                };
                bend(0, column);
                bend(2, column + 1);
                Feature parcel(Geometry_impl::create(shape, grid()), {{"Name", "parcel"}});
                ids_.push_back(table_.addFeature(parcel.clone()));
            }
        }
        for (int row = 1; row < size; ++row)
            landmarks_.insert(landmarks_.end(), places[row] + 1, places[row] + size);
        // The starting point is what the table returns, not the shapes built above, because
        // check() compares exactly and storing may already have moved corners slightly.
        shapes_ = read(grid());
    }

    const Shapes& shapes() const { return shapes_; }

    // Every id in ids_ must be a row that exists, since the result is used without a test. That is
    // why split() and merge() keep ids_ in step with the table.
    Shapes read(const SpatialReference& reference) {
        Shapes shapes;
        for (const qint64 id : ids_)
            shapes[id] = onMap(id, reference)->geometry();
        return shapes;
    }

    // Each returns the ids of the parcels whose shape it may change.
    std::set<qint64> rename() {
        // The empty set makes check() demand that every shape is exactly as before, including that
        // of the renamed parcel.
        rename(table_, anyParcel());
        return {};
    }

    // The colleague renames a parcel too, and its shape comes back with the name.
    std::set<qint64> sync() {
        // Tables in a GeoPackage have no colleague: their path is empty, and the edit does
        // nothing.
        if (!colleague_.isValid())
            return {};
        exchange(survey_, colleague_);
        // Compared before the colleague edits anything, and exactly. The first exchange has to
        // carry over all the parcels, later ones only what has changed since.
        expect(shapesByGlobalId(colleague_) == shapesByGlobalId(survey_), "the colleague's differ");
        GeodatabaseFeatureTable& theirs = *colleague_.geodatabaseFeatureTables().value(0);
        Query query;
        query.setWhere("1=1");
        const QList<qint64> ids = theirs.queryIdsAndWait(query);
        rename(theirs, ids[random_() % ids.size()]);
        exchange(colleague_, survey_);
        return {};
    }

    std::set<qint64> moveCorner() {
        // A reference into landmarks_, overwritten only after the loop, because each parcel still
        // has to be searched at the old place. After merges no parcel may have a corner here; then
        // nothing is moved and the landmark stays.
        Point_2D& place = landmarks_[random_() % landmarks_.size()];
        std::set<qint64> moved;
        Point target;
        Point_2D newPlace = place;
        for (const auto& [id, stored] : shapes_) {
            const int corner = cornerAt(stored, place);
            if (corner < 0)
                continue;
            const auto parcel = onMap(id);
            Polygon drawn = parcel->geometry();
            const Point shown = GeometryEngine::project(
                Point(corners(stored)[corner].x, corners(stored)[corner].y, grid()), map());
            // Chosen once, by the first parcel that has the corner, and reused for the rest. A
            // target for each parcel would tear the shared corner apart.
            if (target.isEmpty())
                target = Point(shown.x() + shift() / 10, shown.y() + shift() / 10, map());
            int handles = 0; // more than one where a parcel touches itself
            // Every corner found is set to the target and so leaves the old place, and the search
            // ends when none is left there.
            for (int handle; (handle = cornerAt(drawn, {shown.x(), shown.y()})) >= 0; ++handles)
                drawn.setPoint(handle, target);
            expect(handles > 0, "a corner is not where the map shows it");
            parcel->setGeometry(drawn);
            expect(table_.updateFeature(id, parcel.get()));
            const Polygon now = onMap(id, grid())->geometry();
            // A shape that has lost its last arc is stored on the table's grid.
            const bool isRounded = hasArcs(stored) && !hasArcs(now);
            // Each corner stored before must still be there with identical coordinates, apart from
            // the one moved. Only a shape that has just lost its last arc is allowed the
            // tolerance.
            for (int i = 0; i < stored.pointCount(); ++i) {
                const Point_2D kept = corners(stored)[i];
                expect(kept == corners(stored)[corner] ||
                           std::ranges::count(corners(now), kept) > 0 ||
                           (isRounded && cornerAt(now, kept) >= 0),
                       "another corner moved");
            }
            const Point nearby = GeometryEngine::project(target, grid());
            // Storing may shift the new corner a little, so the landmark takes the stored corner
            // nearest to the target rather than the target itself.
            newPlace = *std::ranges::min_element(corners(now), {}, [&](Point_2D candidate) {
                return Point_2D::distance(candidate, {nearby.x(), nearby.y()});
            });
            moved.insert(id);
        }
        place = newPlace;
        return moved;
    }

    // From one corner to the one opposite.
    std::set<qint64> split() {
        const qint64 id = anyParcel();
        const auto parcel = onMap(id);
        const Polygon whole = parcel->geometry();
        // Only parcels with four corners have the diagonal used below, so the triangles left by a
        // split are not split again. The area is measured on the map.
        if (shapes_[id].pointCount() != 4 || whole.calculateArea2D() < 500)
            return {};
        const auto shown = [&](int corner) {
            const Point_2D place = corners(shapes_[id])[corner];
            const Point on = GeometryEngine::project(Point(place.x, place.y, grid()), map());
            return Point_2D{on.x(), on.y()};
        };
        // The cutting rectangle has one long edge on the line through a and c and lies wholly to
        // its left. With a at (0, 0) and c at (40, 40), far is (120, 120) and the corners are
        // (-120, -120), (-240, 0), (40, 280) and (160, 160), which covers everything the parcel
        // has on that side.
        const Point_2D a = shown(0), c = shown(2), far = (c - a) * 3;
        const auto side = std::make_shared<Core_geometry::Polygon>();
        side->add_path(std::array{a - far, a - far + Point_2D{-far.y, far.x},
                                  c + far + Point_2D{-far.y, far.x}, c + far});
        const Geometry half = Geometry_impl::create(side, map());
        // Both pieces come from the same parcel and the same rectangle, so together they fill the
        // old shape. The old row keeps the rest and the new row takes this part.
        Feature part(GeometryEngine::intersect(whole, half), {{"Name", "new"}});
        const Geometry rest = GeometryEngine::difference(whole, half);
        expect(!part.geometry().isEmpty() && !rest.isEmpty());
        const qint64 added = table_.addFeature(part.clone());
        expect(added != -1);
        parcel->setGeometry(rest);
        expect(table_.updateFeature(id, parcel.get()));
        ids_.push_back(added);
        return {id, added};
    }

    // Joins the parcel with the first one in ids_ that shares a length of border with it, and does
    // nothing if there is none.
    std::set<qint64> merge() {
        const qint64 id = anyParcel();
        const auto parcel = onMap(id);
        for (const qint64 other : ids_) {
            const auto neighbour = onMap(other);
            if (other == id || GeometryEngine::disjoint(parcel->geometry(), neighbour->geometry()))
                continue;
            const Polygon both = GeometryEngine::join({parcel->geometry(), neighbour->geometry()});
            const double borders =
                parcel->geometry().calculateLength2D() + neighbour->geometry().calculateLength2D();
            // A shared border counts twice in the sum and not at all in the joined outline. Two
            // squares with sides of 40 give 320 apart and 240 joined, so they merge. Meeting only
            // in a corner they stay at 320, which is above 319.
            if (both.calculateLength2D() > borders - 1) // they meet in a corner
                continue;
            parcel->setGeometry(both);
            // The neighbour is deleted only once the larger shape has been stored.
            expect(table_.updateFeature(id, parcel.get()) && table_.deleteFeature(other));
            // This invalidates the loop's iterators, so the return must follow at once. The
            // deleted id is returned as well, or check() would count its absence as a fault.
            std::erase(ids_, other);
            return {id, other};
        }
        return {};
    }

    // Reads what is stored and finds whatever changed without having been edited.
    void check(const std::set<qint64>& edited) {
        // Must run after every edit, with the ids that edit returned. Unlisted parcels have to be
        // present and exactly equal to the last reading. Listed ones are not compared here; their
        // new shapes become the basis for the next check.
        expect(table_.numberOfFeatures() == int(ids_.size()), "the count is wrong");
        Shapes now = read(grid());
        for (const auto& [id, shape] : shapes_) {
            if (!edited.contains(id) && !(now.contains(id) && now[id] == shape))
                ++faults_;
        }
        shapes_ = std::move(now);
    }

    int faults() const { return faults_; }

private:
    static constexpr int size = 7;

    // Counts and carries on, so an edit runs to its end and the test looks at faults() afterwards.
    // As this is a plain function, table calls passed as the condition are always carried out.
    void expect(bool condition, const char* what = "") {
        faults_ += !condition;
        if (!condition)
            qWarning("fault %s", what);
    }
    double shift() { return std::uniform_real_distribution(-3.0, 3.0)(random_); }
    // ids_ must not be empty. It never becomes so, because merge() needs two parcels and leaves
    // one.
    qint64 anyParcel() { return ids_[random_() % ids_.size()]; }

    // The parcel is read in map coordinates and written back whole, so its shape makes the trip
    // from grid to map and back although only the name changes.
    void rename(GeodatabaseFeatureTable& table, qint64 id) {
        const auto parcel = read(table, id, map());
        parcel->setAttributeValue("Name", QString("number %1").arg(random_()));
        expect(table.updateFeature(id, parcel.get()));
    }

    std::unique_ptr<Feature> onMap(qint64 id, const SpatialReference& reference = map()) {
        return read(table_, id, reference);
    }

    static std::unique_ptr<Feature> read(GeodatabaseFeatureTable& table, qint64 id,
                                         const SpatialReference& reference) {
        Query query;
        query.setObjectIds({id});
        query.setOutSpatialReference(reference);
        std::unique_ptr<FeatureResult> found;
        QEventLoop loop;
        // Connected before the query starts so that its completion is not missed. With the loop as
        // context, the connection ends with this call, and a later completion cannot reach the
        // local variables.
        QObject::connect(&table, &FeatureTable::queryFeaturesComplete, &loop,
                         [&](FeatureResult* result) {
                             found.reset(result);
                             loop.quit();
                         });
        table.queryFeatures(query);
        loop.exec();
        return std::unique_ptr<Feature>(
            static_cast<FeatureQueryIterator*>(found->iterator())->next());
    }

    // Keep this above table_, which the constructor binds to a table taken from it; members are
    // initialised in the order of declaration.
    Geodatabase survey_;
    Geodatabase colleague_;
    GeodatabaseFeatureTable& table_;
    std::mt19937 random_;
    std::vector<qint64> ids_;
    std::vector<Point_2D> landmarks_; // where parcels meet
    // As last read from the table, in grid coordinates. During an edit these are still the shapes
    // from before it.
    Shapes shapes_;
    int faults_ = 0;
};

double totalArea(const Shapes& shapes) {
    double area = 0;
    for (const auto& [id, shape] : shapes)
        area += shape.calculateArea2D();
    return area;
}

} // namespace

// Runs random edits through Office and checks after each one that nothing else changed, then
// compares how parcels meet on the grid and on the map. A separate test stores a line that crosses
// its own path.
class TestParcelEditing : public QObject {
    Q_OBJECT

private slots:
    void aDayOfEditingLeavesAlone_data() {
        QTest::addColumn<bool>("isGeoPackage");
        QTest::addColumn<unsigned>("seed");
        for (unsigned seed = 1; seed <= 2u * Testing::endurance(); ++seed) {
            QTest::addRow("geodatabase %u", seed) << false << seed;
            QTest::addRow("GeoPackage %u", seed) << true << seed;
        }
    }

    void aDayOfEditingLeavesAlone() {
        QFETCH(bool, isGeoPackage);
        QFETCH(unsigned, seed);
        // Declared before the office so that it is destroyed after it, when the geodatabases no
        // longer use the files.
        Testing::Temporary_folder folder;
        Office office(isGeoPackage ? newGeoPackage(folder.file("parcels.gpkg"))
                                   : newGeodatabase(folder.file("parcels.geodatabase")),
                      isGeoPackage ? "" : newGeodatabase(folder.file("colleague.geodatabase")),
                      !isGeoPackage, seed);
        const double area = totalArea(office.shapes());
        std::mt19937 random(seed);
        for (int edit = 0; edit < 60; ++edit) {
            using Work = std::set<qint64> (Office::*)();
            // Renaming and moving corners are listed twice and so come up twice as often as the
            // others. The failure message prints the index into this list.
            constexpr Work works[] = {&Office::rename,     &Office::rename, &Office::moveCorner,
                                      &Office::moveCorner, &Office::split,  &Office::merge,
                                      &Office::sync};
            const int kind = int(random() % std::size(works));
            office.check((office.*works[kind])());
            QVERIFY2(office.faults() == 0, qPrintable(QString("edit %1: %2").arg(edit).arg(kind)));
        }
        // Inner corners are shared and the outline never moves, so what one parcel loses another
        // gains, up to rounding.
        QVERIFY(std::abs(totalArea(office.shapes()) - area) < 0.1);

        const Shapes drawn = office.read(map());
        for (const auto& [id, shape] : office.shapes()) {
            for (const auto& [other, neighbour] : office.shapes()) {
                // Takes each pair once and skips a parcel paired with itself.
                if (id >= other)
                    continue;
                const bool apart = GeometryEngine::disjoint(drawn.at(id), drawn.at(other));
                QCOMPARE(GeometryEngine::disjoint(shape, neighbour), apart);
                // Parcels that are not apart may share only their boundaries. An overlap makes
                // touches() false while apart is false too, and fails here.
                QCOMPARE(GeometryEngine::touches(shape, neighbour), !apart);
            }
        }
    }

    void aTrackInAGeoPackageStaysWhole() {
        // There and back, with a loop on the way.
        const Polyline track({{{0, 0}, {100, 0}, {50, 50}, {50, -50}, {100, 0}, {0, 0}}}, grid());
        // The same single-path line has to come back unchanged whether the layer is declared for
        // lines, for multi-lines or for any geometry.
        for (const OGRwkbGeometryType type : {wkbLineString, wkbMultiLineString, wkbUnknown}) {
            Testing::Temporary_folder folder;
            const Geodatabase survey(
                QString::fromStdString(newGeoPackage(folder.file("tracks.gpkg"), type)));
            GeodatabaseFeatureTable& table = *survey.geodatabaseFeatureTables().value(0);
            const qint64 id = table.addFeature(table.createNewFeature({}, track));
            QVERIFY(id != -1);
            QCOMPARE(table.feature(id)->geometry(), track);
        }
    }
};

// Provides the application object that the event loop in Office::read() needs, without a display.
QTEST_GUILESS_MAIN(TestParcelEditing)
#include "tst_parcel_editing.moc"
