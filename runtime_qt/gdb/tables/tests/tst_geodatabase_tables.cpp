/*
 * Runs the tables of a geodatabase against real files in a temporary folder: values, shapes,
 * queries, edits, attachments and the log that SQLite keeps beside a file. The results are
 * compared with expected rows, with what GDAL or SQLite reads from the same file, or with the size
 * of that log. Before each test init() opens a new survey of six trees; tests that need a
 * GeoPackage write one and call open(), which puts it in the place of the survey. The current
 * table belongs to the current geodatabase, so pointers to it end with the next open() or reset().
 * A refused edit shows up as a warning, which has to be announced before the edit is made.
 */
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/gdb/tables/attachment_store.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/tasks/query/related_records.h"
#include "testing/file_server.h"
#include "testing/full_disk.h"
#include "testing/gdb/survey.h"
#include "testing/temporary_folder.h"
#include "testing/time_zone.h"
#include "utility_qt/file_utility.h"

#ifndef Q_MOC_RUN // which cannot read <concepts>
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "testing/gdb/geopackage.h"
#endif

#include <QElapsedTimer>
#include <QJSEngine>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include <gdal.h>
#include <ogr_api.h>
#include <ogr_srs_api.h>

#include <csignal>
#include <fstream>
#include <future>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace VorlRuntimeQt;
using Ids = QList<qint64>;
using Owned = std::unique_ptr<Feature>;

namespace {

// Made once, at the first call, and shared by the tests as a reference. 25833 is UTM zone 33 north
// on ETRS89, in which the survey's places are given in metres.
const SpatialReference& utm() {
    static const SpatialReference reference(25833);
    return reference;
}

Query where(const QString& clause) {
    Query query;
    query.setWhere(clause);
    return query;
}

// Null after an error.
std::unique_ptr<FeatureResult> resultOf(FeatureTable& table, const Query& query) {
    std::unique_ptr<FeatureResult> result;
    QEventLoop loop;
    // Only this signal ends the loop, so it has to come after a failed query too, then with a null
    // pointer. The result belongs to whoever receives it, which is why it goes straight into the
    // unique_ptr.
    QObject::connect(&table, &FeatureTable::queryFeaturesComplete, &loop,
                     [&](FeatureResult* found) {
                         result.reset(found);
                         loop.quit();
                     });
    // A quit() before exec() would be lost, so this counts on the answer coming through the event
    // loop and not from within the call.
    table.queryFeatures(query);
    loop.exec();
    return result;
}

QVariantList column(const FeatureResult& result, const QString& name) {
    QVariantList values;
    // Starts from the front each time, so that a test can read several columns from one result.
    // Afterwards the iterator stands at the end.
    result.iterator()->toFront();
    while (result.iterator()->hasNext()) {
        // Statistics come as records, which the iterator keeps, and rows as features, which the
        // caller has to delete. A row that has gone since the query comes as null and is left out.
        if (auto* records = qobject_cast<AggregateFeatureIterator*>(result.iterator()))
            values.append(records->next().value(name));
        else if (const Owned row{static_cast<FeatureQueryIterator*>(result.iterator())->next()})
            values.append(row->attributeValue(name));
    }
    return values;
}

// The table "parcels" with shapes of that type, given as texts.
void writeShapes(const std::string& path, int wkid, OGRwkbGeometryType type,
                 const QList<QByteArray>& texts) {
    GDALAllRegister();
    GDALDatasetH file =
        GDALCreate(GDALGetDriverByName("GPKG"), path.c_str(), 0, 0, 0, GDT_Unknown, nullptr);
    OGRSpatialReferenceH reference = OSRNewSpatialReference(nullptr);
    OSRImportFromEPSG(reference, wkid);
    OGRLayerH layer = GDALDatasetCreateLayer(file, "parcels", reference, type, nullptr);
    // The layer holds on to the reference by itself, so the one from OSRNewSpatialReference can be
    // let go here.
    OSRRelease(reference);
    OGRFieldDefnH field = OGR_Fld_Create("group", OFTInteger);
    OGR_L_CreateField(layer, field, true);
    OGR_Fld_Destroy(field);
    // A column for bytes that stays null in the rows written here. A test of copied blobs fills it
    // later.
    field = OGR_Fld_Create("scan", OFTBinary);
    OGR_L_CreateField(layer, field, true);
    OGR_Fld_Destroy(field);
    // One transaction for all rows spares SQLite a commit for each. A QCOMPARE that fails in a
    // helper returns from the helper alone: the test counts as failed but goes on with its next
    // line.
    QCOMPARE(OGR_L_StartTransaction(layer), OGRERR_NONE);
    for (int i = 0; i < texts.size(); ++i) {
        // A copy of its own, because the parser takes a pointer to writable text and moves it on
        // as it reads.
        QByteArray text = texts[i];
        char* position = text.data();
        OGRGeometryH shape = nullptr;
        OGR_G_CreateFromWkt(&position, nullptr, &shape);
        OGRFeatureH feature = OGR_F_Create(OGR_L_GetLayerDefn(layer));
        // Hands the shape over to the feature, which frees it, so there is no call here to destroy
        // it.
        OGR_F_SetGeometryDirectly(feature, shape);
        // Field 0 is "group". The numbers run 0, 2, 4, 1, 3 and start again, so each group is
        // spread over the whole table and not found in one place.
        OGR_F_SetFieldInteger(feature, 0, i * 7 % 5);
        QCOMPARE(OGR_L_CreateFeature(layer, feature), OGRERR_NONE);
        OGR_F_Destroy(feature);
    }
    QCOMPARE(OGR_L_CommitTransaction(layer), OGRERR_NONE);
    // Closing is what completes the file, so the tests open it only after this helper has
    // returned.
    GDALClose(file);
}

// 200 parcels, triangles on a grid of 20 by 10.
void writeParcels(const std::string& path, int wkid = 25833) {
    QList<QByteArray> texts;
    for (int i = 0; i < 200; ++i) {
        // Parcel 45, for instance, is in column 5 of row 2 and starts at 380500, 5935200. The last
        // column starts at 381900.
        const int x = 380000 + i % 20 * 100, y = 5935000 + i / 20 * 100;
        // The right angle is at the lower left and the two short sides are 90 long. The upper
        // right half of each box is empty, and a gap of 10 parts the parcels.
        texts += QString("POLYGON((%1 %2,%3 %2,%1 %4,%1 %2))")
                     .arg(x)
                     .arg(y)
                     .arg(x + 90)
                     .arg(y + 90)
                     .toUtf8();
    }
    writeShapes(path, wkid, wkbPolygon, texts);
}

// One inspection whose values a form can spoil: a day, a time and a number beyond 2^53.
void writeInspection(const std::string& path) {
    GDALAllRegister();
    GDALDatasetH file =
        GDALCreate(GDALGetDriverByName("GPKG"), path.c_str(), 0, 0, 0, GDT_Unknown, nullptr);
    OGRLayerH layer = GDALDatasetCreateLayer(file, "inspections", nullptr, wkbNone, nullptr);
    // The number is 2^53 + 1, the first whole number that a double cannot hold: on its way through
    // one it would become 9007199254740992.
    const std::tuple<const char*, OGRFieldType, const char*> fields[] = {
        {"Due", OFTDate, "2024-02-29"},
        {"Seen", OFTDateTime, "2024-02-29T08:00:00+01:00"},
        {"Serial", OFTInteger64, "9007199254740993"},
        {"Note", OFTString, ""}};
    for (const auto& [name, type, value] : fields) {
        OGRFieldDefnH field = OGR_Fld_Create(name, type);
        OGR_L_CreateField(layer, field, true);
        OGR_Fld_Destroy(field);
    }
    OGRFeatureH feature = OGR_F_Create(OGR_L_GetLayerDefn(layer));
    // GDAL turns each text into the type of its field. The index fits because the fields were
    // created in the order of this array.
    for (std::size_t i = 0; i < std::size(fields); ++i)
        OGR_F_SetFieldString(feature, int(i), std::get<2>(fields[i]));
    QCOMPARE(OGR_L_CreateFeature(layer, feature), OGRERR_NONE);
    OGR_F_Destroy(feature);
    GDALClose(file);
}

// A well, a few of whose values suit their columns, and two that have shapes of other kinds.
void writeOddWells(const std::string& path) {
    // SQLite keeps a value that does not convert to the type of its column as it is: "depth" holds
    // 3.5 though it is an INTEGER, "flow" holds the text '1,5', and "code" holds 70000 though it
    // is called a SMALLINT.
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('wells', 'features');
        insert into gpkg_geometry_columns values ('wells', 'geom', 'GEOMETRY', 4326, 0, 0);
        create table wells (id INTEGER PRIMARY KEY, geom GEOMETRY, name TEXT, dug DATE,
            seen DATETIME NOT NULL DEFAULT '2000-01-01T00:00:00.000Z', depth INTEGER, flow REAL,
            dry BOOLEAN, share FLOAT, code SMALLINT, year DATE, note TEXT, serial INTEGER,
            owner TEXT DEFAULT 'town');
        insert into wells values (1,
            x'47500001E610000001080000000300000000000000000000000000000000000000000000000000F03F000000000000F03F00000000000000400000000000000000',
            'a', '29.02.2024', '01.03.2020 10:00', 3.5, '1,5', 'ja', 0.1, 70000, '2024', x'00FF',
            9007199254740993, null);
        insert into wells (id, geom, name) values (2,
            x'47500001E6100000010700000002000000010100000000000000000000000000000000000000010200000000000000',
            'a'))");
}

// All but the id and the name.
QStringList storedWell(const std::string& path, qint64 id) {
    using Vorl_runtimecore::Sqlite_rs::Connection;
    Connection file(path, Connection::Access::read_only);
    // quote() writes a value as an SQL literal, so a comparison also sees a change of type: the
    // text '1' and the number 1 look different.
    auto row = file.query("select quote(geom), quote(dug), quote(seen), quote(depth), quote(flow), "
                          "quote(dry), quote(share), quote(code), quote(year), quote(note), "
                          "quote(serial), quote(owner) from wells where id = ?",
                          id);
    QStringList values;
    for (int i = 0; row.step() && i < 12; ++i)
        values.append(QString::fromStdString(std::string(row[i].text())));
    return values;
}

// Reads the first row of the first layer as texts, with GDAL and without the code under test, so
// that a mistake made alike in writing and reading would still show.
QStringList inspectionByGdal(const std::string& path) {
    GDALDatasetH file = GDALOpenEx(path.c_str(), GDAL_OF_VECTOR, nullptr, nullptr, nullptr);
    OGRFeatureH feature = OGR_L_GetNextFeature(GDALDatasetGetLayer(file, 0));
    QStringList values;
    for (int i = 0; i < OGR_F_GetFieldCount(feature); ++i)
        values.append(OGR_F_GetFieldAsString(feature, i));
    // A feature refers to the definition of its layer, so it has to go before the file is closed.
    OGR_F_Destroy(feature);
    GDALClose(file);
    return values;
}

// The answer that GDAL gives to the same question. Both filters hold together, and the area is in
// the coordinates of the layer.
Ids idsByGdal(const std::string& path, const char* clause, const Envelope& area) {
    GDALDatasetH file = GDALOpenEx(path.c_str(), GDAL_OF_VECTOR, nullptr, nullptr, nullptr);
    OGRLayerH layer = GDALDatasetGetLayer(file, 0);
    OGR_L_SetAttributeFilter(layer, clause);
    OGR_L_SetSpatialFilterRect(layer, area.xMin(), area.yMin(), area.xMax(), area.yMax());
    Ids ids;
    // The step of the loop frees each feature after its id has been taken, and a null feature ends
    // the loop before that.
    for (OGRFeatureH feature; (feature = OGR_L_GetNextFeature(layer)); OGR_F_Destroy(feature))
        ids.append(OGR_F_GetFID(feature));
    GDALClose(file);
    // Rows may come in the order of the spatial index, while the tests compare with ids that
    // ascend.
    std::sort(ids.begin(), ids.end());
    return ids;
}

} // namespace

// QTest runs the private slots one after the other on a single object, so the members outlive each
// test. What a test leaves in them is replaced by the next init().
class TestGeodatabaseTables : public QObject {
    Q_OBJECT

    Testing::Temporary_folder m_folder;
    // Numbers the files, so that those of different tests never share a name within the one
    // folder.
    int m_files = 0;
    std::unique_ptr<Geodatabase> m_survey;
    // Owned by m_survey, and dangling once that is reset. Tests that close the geodatabase have to
    // call open() before they use it again.
    GeodatabaseFeatureTable* m_trees = nullptr;

    std::string newPath(const char* ending) {
        return m_folder.file(std::to_string(++m_files) + ending);
    }

    // The new geodatabase is open before the assignment closes the old one, so reopening the same
    // path has both on the file for a moment. A file without tables leaves m_trees null.
    void open(const std::string& path) {
        m_survey = std::make_unique<Geodatabase>(QString::fromStdString(path));
        m_trees = m_survey->geodatabaseFeatureTables().value(0);
    }

    // Tree 1 has the name "tree 1" and the height 2 and stands at x 380010, and each tree is
    // planted on the day after 1970 began that its number says. Many expected values below rest on
    // that.
    void openSurvey(int trees) {
        const std::string path = newPath(".geodatabase");
        Testing::write_survey(path, trees);
        open(path);
    }

    // Stands for exactly one warning and must come before the call that causes it. The test fails
    // if the warning does not come, so a refusal without a reason is noticed too.
    static void expectRefusal(const char* reason) {
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression(reason));
    }

private slots:
    // QTest calls this before each test, and before each row of a test with data.
    void init() { openSurvey(6); }

    // Each case is tried as a new row and as an update, since both have to refuse it and name the
    // field or the reason. 70000 is beyond a small integer, and "1.000" is refused because its
    // point may part the thousands.
    void valuesThatDoNotFitAreRefused() {
        const std::pair<QVariantMap, const char*> cases[] = {
            {{{"Kind", 70000}}, "Kind"},
            {{{"Kind", "abc"}}, "Kind"},
            {{{"Order", 1.5}}, "Order"},
            {{{"Order", "1.000"}}, "Order"},
            {{{"Height", qQNaN()}}, "Height"},
            {{{"Planted", "soon"}}, "date"},
            {{{"Sketch", "x"}}, "Sketch"},
            {{{"Colour", "red"}}, "no field \"Colour\""},
            {{{"Name", QString(41, L'ş')}}, "the field takes 40"}};
        for (const auto& [attributes, reason] : cases) {
            const Owned feature(m_trees->createNewFeature(attributes, Point(1, 2, utm())));
            expectRefusal(reason);
            QCOMPARE(m_trees->addFeature(feature.get()), -1);
            expectRefusal(reason);
            QVERIFY(!m_trees->updateFeature(1, feature.get()));
        }
        expectRefusal("no feature with the id 99");
        // The feature itself is sound, being tree 1. It is the missing row that makes this fail.
        QVERIFY(!m_trees->updateFeature(99, m_trees->feature(1)));
        // Neither count may go up for a refused edit, and as neither can be negative, their sum
        // shows it for both.
        QCOMPARE(m_trees->addedFeaturesCount() + m_trees->updatedFeaturesCount(), 0);
    }

    // As a map that repeats gives them: the places east of 180° lie beyond its world.
    void placesBeyondTheAntimeridianAreStoredWithinTheWorld() {
        const SpatialReference mercator(3857);
        const double edge = mercator.pannableExtent().xMax();
        const std::string path = newPath(".gpkg");
        writeParcels(path, 3857);
        open(path);
        // Adds a square of 10 by 10 whose middle is at x. The group 9 does not occur among the
        // parcels written before, so the queries below can ask for these alone.
        const auto add = [&](double x) {
            Polygon parcel(mercator);
            parcel.addEnvelope(Envelope(x - 5, 0, x + 5, 10, mercator), false);
            return m_trees->addFeature(m_trees->createNewFeature({{"group", 9}}, parcel));
        };
        // The first lies 20 before the edge and the second 20 beyond it. Braces evaluate from left
        // to right, so the ids have that order.
        const Ids added{add(edge - 20), add(edge + 20)};
        const Envelope stored = m_trees->feature(added[1])->geometry().queryEnvelope();
        // Beyond the edge by 20 is the same place as 20 after the opposite edge, so the middle
        // must be stored at 20 - edge.
        QCOMPARE(qRound(stored.centerX() + edge), 20);

        Query query = where("\"group\" = 9");
        // The area reaches beyond the world as the map does, and has to find the square that is
        // stored at the other end.
        query.setGeometry(Envelope(edge - 25, 0, edge + 25, 10, mercator));
        QCOMPARE(m_trees->queryIdsAndWait(query), added);

        // This column holds shapes of one part only, so one across the edge reaches out beyond it.
        const int across = add(edge);
        QCOMPARE(qRound(m_trees->feature(across)->geometry().queryEnvelope().width()), 10);
        // The last two are the same place, written once beyond the edge and once within the world:
        // edge + 4 less the whole width of 2 * edge is 4 - edge.
        for (const double x : {edge - 4, edge + 4, 4 - edge}) {
            query.setGeometry(Envelope(x - 0.5, 1, x + 0.5, 2, mercator));
            QCOMPARE(m_trees->queryIdsAndWait(query), Ids{across});
        }
    }

    // As other programs write them, who join places on both sides.
    void linesThatJumpAcrossTheAntimeridianLieThere() {
        const std::string path = newPath(".gpkg");
        writeShapes(path, 4326, wkbLineString,
                    {"LINESTRING(179.95 -17,-179.95 -17)", "LINESTRING(-180 -17,180 -17)",
                     "LINESTRING(-179.95 -17,-180 -17,180 -17,179.95 -17)"});
        open(path);
        const SpatialReference wgs84(4326);
        // The first and third lines are short ones across 180°. The second goes round the whole
        // world, so it is the only one found at 9°. 180.03 is the same meridian as -179.97 and
        // must give the same rows.
        for (const auto& [x, ids] : {std::pair{179.97, Ids{1, 2, 3}},
                                     {-179.97, {1, 2, 3}},
                                     {180.03, {1, 2, 3}},
                                     {9, {2}}}) {
            Query query;
            query.setGeometry(Envelope(x - 0.01, -18, x + 0.01, -16, wgs84));
            QCOMPARE(m_trees->queryIdsAndWait(query), ids);
        }
        // Whoever carries a track on does so at its end.
        const Polyline track = m_trees->feature(3)->geometry();
        QCOMPARE(track.pathCount(), 1);
        const double end = track.point(track.pointCount() - 1).x();
        // The line was given with its end at 179.95. The table may give it with a whole turn more
        // or less, which the remainder takes away.
        QVERIFY(std::abs(std::remainder(end - 179.95, 360)) < 1e-9);
    }

    // The table keeps a plot across the edge of its world in two parts, with corners on 180°.
    void cornersMoveBackOverTheAntimeridian() {
        for (const int wkid : {4326, 3857}) {
            const std::string path = newPath(".gpkg");
            // Makes an empty table, as the shapes have to come through the code under test.
            writeShapes(path, wkid, wkbMultiPolygon, {});
            open(path);
            const SpatialReference reference(wkid);
            // Takes degrees in both rounds, so that the same plot is drawn in a table of degrees
            // and in one of metres.
            const auto at = [&](double longitude, double latitude) {
                return GeometryEngine::project(Point(longitude, latitude, SpatialReference(4326)),
                                               reference);
            };
            // Three corners stay where they are and the one at the upper right is given. The same
            // function draws the plot that is stored first and the one expected after each move.
            const auto plot = [&](const Point& moving) {
                Polygon corners(reference);
                corners.startPath(at(179.93, -16.5));
                corners.lineTo(at(179.93, -16.4));
                corners.lineTo(moving);
                corners.lineTo(at(-179.93, -16.5));
                return corners;
            };
            Point corner = at(-179.93, -16.4);
            const Owned drawn(m_trees->createNewFeature({}, plot(corner)));
            const int id = m_trees->addFeature(drawn.get());
            const auto read = [&] { return Polygon(m_trees->feature(id)->geometry()); };
            // The corner first moves further east, then back over 180° to the western side, then
            // east again, so that the plot is cut, whole and cut once more.
            for (const double longitude : {-179.85, 179.97, -179.9}) {
                Polygon edited = read();
                // Whoever edits the plot must see one ring of four corners, without the parts and
                // the corners on 180° that are only there for storing.
                QCOMPARE(edited.pathCount(), 1);
                QCOMPARE(edited.pointCount(), 4);
                const QVariant sent = m_trees->feature(id)->toVariantMap({})["geometry"];
                const Envelope extent = GeometryEngine::fromJsonToGeometry(
                                            JSON_helper::variant_map_to_JSON(sent.toMap()))
                                            .queryEnvelope();
                // What is sent to others has to stay within the world, unlike the shape that is
                // handed out for editing. The margin allows for rounding.
                QVERIFY(extent.xMin() >= reference.pannableExtent().xMin() - 1e-6);
                QVERIFY(extent.xMax() <= reference.pannableExtent().xMax() + 1e-6);
                // The ring may start at another corner after it was stored, so the index is looked
                // up from the place where the corner was last.
                edited.setPoint(GeometryEngine::nearestVertex(edited, corner).vertexIndex(),
                                at(longitude, -16.4));
                Feature* const feature = m_trees->feature(id);
                feature->setGeometry(edited);
                QVERIFY(m_trees->updateFeature(id, feature));
                // A ring that closed the wrong way round the earth would have a very different
                // area, so comparing the areas finds that without comparing corners.
                const double area = GeometryEngine::geodesicArea(read());
                const double wanted = GeometryEngine::geodesicArea(plot(at(longitude, -16.4)));
                QVERIFY2(std::abs(area / wanted - 1) < 1e-6, qPrintable(QString::number(area)));
                // The next round looks for the corner where this one has left it.
                corner = at(longitude, -16.4);
            }
        }
    }

    // Whose corners jump from one side to the other, as other programs write them.
    void ringsThatJumpAcrossTheAntimeridianKeepTheirInside() {
        const std::string path = newPath(".gpkg");
        writeShapes(path, 4326, wkbPolygon,
                    {"POLYGON((179.9 0,-179.9 0,-179.9 1,179.9 1,179.9 0),"
                     "(179.95 0.4,179.95 0.6,-179.95 0.6,-179.95 0.4,179.95 0.4))",
                     "POLYGON((-179.6 1,-179.7 0,-179.9 0,179.8 1,-179.9 2,-179.7 2,-179.6 1))"});
        open(path);
        // The first is 0.2 wide and 1 high, less a hole of 0.1 by 0.2, which leaves 0.18. The
        // second widens from 0.2 to 0.6 over one degree and narrows again, which gives twice 0.4.
        for (const auto& [id, area] : {std::pair{1, 0.18}, {2, 0.8}})
            QVERIFY(std::abs(m_trees->feature(id)->geometry().calculateArea2D() - area) < 1e-9);
    }

    // A column of lines cannot take a shape in two parts, so the track must be stored in one piece
    // without growing a stretch round the earth.
    void tracksAcrossTheAntimeridianFitIntoColumnsOfOnePart() {
        // The corners at 180 and -180 are nearly the same place, but in plain degrees the step
        // between them looks like 360.
        const QString track = R"({"paths":[[[179.95,-17],[180,-17],[-180,-17.01],[-179.95,-17]]],)"
                              R"("spatialReference":{"wkid":4326}})";
        const Geometry degrees = GeometryEngine::fromJsonToGeometry(track);
        const double length = GeometryEngine::geodesicLength(degrees, nullptr);
        // Columns in degrees, in the metres of web maps and in two references made for the
        // Pacific. Each takes the track from three references, as a drawn shape need not have that
        // of its table.
        for (const int wkid : {4326, 3857, 3460, 3832}) {
            const std::string path = newPath(".gpkg");
            writeShapes(path, wkid, wkbLineString, {});
            open(path);
            for (const Geometry& shape :
                 {degrees, GeometryEngine::project(degrees, SpatialReference(3857)),
                  GeometryEngine::project(degrees, SpatialReference(3460))}) {
                const Owned feature(m_trees->createNewFeature({}, shape));
                const int id = m_trees->addFeature(feature.get());
                QVERIFY(id > 0);
                const double stored =
                    GeometryEngine::geodesicLength(m_trees->feature(id)->geometry(), nullptr);
                // A track that went round the other way would be longer by most of the earth's
                // girth, far beyond this margin.
                QVERIFY2(std::abs(stored - length) < 1, qPrintable(QString::number(stored)));
            }
        }
    }

    void zonesAcrossTheAntimeridianKeepTheirAreaInEveryTable() {
        const SpatialReference wgs84(4326);
        const auto polygon = [&](const char* ring) {
            return GeometryEngine::fromJsonToGeometry(
                QString(R"({"rings":[%1],"spatialReference":{"wkid":4326}})").arg(ring));
        };
        // Areas are measured in degrees whatever the table holds, so that the shape before and the
        // shape after are compared alike.
        const auto area = [&](const Geometry& shape) {
            return GeometryEngine::geodesicArea(GeometryEngine::project(shape, wgs84));
        };
        // From 172 to -150 it is 38 degrees across the antimeridian, not 322 the other way.
        const Geometry zone = polygon("[[172,51],[172,54],[-150,54],[-150,51],[172,51]]");
        Polygon view(wgs84);
        // The opposite case: 340 degrees wide and not across 180°. A rule that simply took the
        // shorter way would make a box of 20 degrees of it.
        view.addEnvelope(Envelope(-170, -20, 170, 20, wgs84), false);
        for (const int wkid : {4326, 3857}) {
            const std::string path = newPath(".gpkg");
            writeShapes(path, wkid, wkbMultiPolygon, {});
            open(path);
            const auto stored = [&](const Geometry& shape) {
                const Owned feature(m_trees->createNewFeature({}, shape));
                return m_trees->feature(m_trees->addFeature(feature.get()))->geometry();
            };
            QVERIFY(std::abs(area(stored(zone)) / area(zone) - 1) <
                    0.05); // cut at 180°, it bends less
            QCOMPARE(GeometryEngine::project(stored(view), wgs84).queryEnvelope().width(), 340.0);
            // Each of these goes once round a pole, so there is no telling an inside on a flat map
            // until the ring also has corners along the edge of the world.
            for (const char* ring :
                 {"[[0,85],[90,85],[180,85],[-90,85],[0,85]]", "[[0,70],[120,75],[-120,72],[0,70]]",
                  "[[-180,-80],[0,-82],[180,-80],[-180,-80]]",
                  "[[-180,85],[0,85],[180,85],[-180,85]]"}) {
                expectRefusal("needs corners there");
                const Owned cap(m_trees->createNewFeature({}, polygon(ring)));
                QVERIFY(m_trees->addFeature(cap.get()) <= 0);
            }
            // The same kind of cap with corners at both ends of the edge is an ordinary ring on
            // the map, and is taken.
            const Geometry cap =
                polygon("[[-180,80],[0,82],[180,80],[180,85],[-180,85],[-180,80]]");
            QVERIFY(std::abs(area(stored(cap)) / area(cap) - 1) < 0.05);
        }
    }

    // Draws the same stripes and asks the same questions around 0° and around 180°, and wants the
    // same ids. The place where nothing special happens thus supplies the expected result for the
    // other.
    void relationsHoldAcrossTheAntimeridianAsAnywhere() {
        const auto stripe = [](double from, double to, const SpatialReference& reference) {
            return Envelope(GeometryEngine::project(
                Envelope(from, -17, to, -16, SpatialReference(4326)), reference));
        };
        // Offsets in degrees from the middle, and the id of each stripe is its place in this list.
        // They share edges, overlap, contain each other or lie apart, and the last one is 177
        // degrees wide.
        const std::pair<double, double> stripes[] = {
            {-2, 0}, {0, 2}, {-1, 1}, {-3, 3}, {0, 0.5}, {-4, -3}, {-2, 2}, {0.5, 2}, {-178, -1}};
        for (const auto& [wkid, column] : {std::pair{4326, wkbMultiPolygon},
                                           {3857, wkbMultiPolygon},
                                           {4326, wkbPolygon}, // reaches out beyond the world
                                           {3857, wkbPolygon}}) {
            const SpatialReference reference(wkid);
            // One list of ids for each question, in the order in which they are asked, so that
            // both middles can be compared as a whole.
            QMap<double, QList<Ids>> found;
            for (const double middle : {0.0, 180.0}) {
                const std::string path = newPath(".gpkg");
                writeShapes(path, wkid, column, {});
                open(path);
                for (const auto& [from, to] : stripes) {
                    Polygon shape(reference);
                    shape.addEnvelope(stripe(middle + from, middle + to, reference), false);
                    const Owned feature(m_trees->createNewFeature({}, shape));
                    QVERIFY(m_trees->addFeature(feature.get()) > 0);
                }
                for (const auto relationship :
                     {SpatialRelationshipIntersects, SpatialRelationshipTouches,
                      SpatialRelationshipOverlaps, SpatialRelationshipContains,
                      SpatialRelationshipWithin}) {
                    for (const auto& [from, to] : stripes) {
                        Query query;
                        query.setSpatialRelationship(relationship);
                        query.setGeometry(stripe(middle + from, middle + to, reference));
                        found[middle].append(m_trees->queryIdsAndWait(query));
                    }
                }
            }
            // The first question asks what intersects the stripe from -2 to 0. Stripes 2 and 5
            // only touch it at 0 and count, while 6 ends at -3 and 8 begins at 0.5. Without this
            // line two empty results would pass as equal.
            QCOMPARE(found[0].first(), (Ids{1, 2, 3, 4, 5, 7, 9}));
            QCOMPARE(found[180], found[0]);
        }
    }

    void areasFindWhatLiesInThemInGridsThatAreTurned() {
        const std::string path = newPath(".gpkg");
        // The axes of this grid are turned against north, so a box in degrees becomes a slanted
        // figure there, and its bounding box holds more than was asked for.
        writeShapes(path, 5514, wkbPoint, {});
        open(path);
        const SpatialReference wgs84(4326);
        Ids inside;
        for (int i = 0; i < 100; ++i) {
            const double x = 14 + 0.013 * (i % 10), y = 50 + 0.007 * (i / 10);
            const Owned feature(m_trees->createNewFeature({}, Point(x, y, wgs84)));
            const int id = m_trees->addFeature(feature.get());
            // Decided in degrees, without the grid. Columns 2 to 7 and rows 2 to 7 pass, which
            // makes 36 of the 100 points.
            if (x > 14.02 && x < 14.1 && y > 50.01 && y < 50.05)
                inside.append(id);
        }
        Query query;
        query.setGeometry(Envelope(14.02, 50.01, 14.1, 50.05, wgs84));
        QCOMPARE(m_trees->queryIdsAndWait(query), inside);

        // A parallel bends there by some kilometres.
        Ids ends;
        for (const double y : {50.98, 51.02}) {
            const Owned feature(m_trees->createNewFeature({}, Point(15.5, y, wgs84)));
            ends.append(m_trees->addFeature(feature.get()));
        }
        // The points lie 0.02° below and above its upper edge, about two kilometres each. Were
        // only the corners carried over to the grid and joined there by straight lines, the edge
        // would miss them by more than that.
        Polygon country(wgs84);
        country.addEnvelope(Envelope(12, 50.5, 19, 51, wgs84), false);
        query.setGeometry(country);
        QCOMPARE(m_trees->queryIdsAndWait(query), Ids{ends.first()});
    }

    // The box runs from 175 to 185, so it crosses 180° and its right edge is written beyond it. In
    // this grid for Alaska the box has no straight sides either.
    void boxesAcrossTheAntimeridianHoldAllOfTheirAreaInGrids() {
        const std::string path = newPath(".gpkg");
        writeShapes(path, 3338, wkbPoint, {});
        open(path);
        const SpatialReference wgs84(4326);
        Ids soundings;
        // The points are close to the edges of the box on purpose: -179.9 is 180.1 and -175.1 is
        // 184.9. A box that is carried over too small would lose some of them.
        for (const double x : {175.1, 178.0, -179.9, -175.1}) {
            for (const double y : {52.01, 52.99}) {
                const Owned feature(m_trees->createNewFeature({}, Point(x, y, wgs84)));
                soundings.append(m_trees->addFeature(feature.get()));
            }
        }
        Query query;
        query.setGeometry(Envelope(175, 52, 185, 53, wgs84));
        QCOMPARE(m_trees->queryIdsAndWait(query), soundings);
    }

    void areasStayNarrowAcrossTheAntimeridian() {
        const SpatialReference mercator(3857), fiji(3460);
        const double edge = mercator.pannableExtent().xMax();
        const std::string path = newPath(".gpkg");
        writeParcels(path, 3857); // from 3.4° E on
        open(path);
        const double south = -1920825; // 17° S
        Ids added;
        // One parcel at 20° east, one 20 before the edge and one 20 after it on the other side.
        // Only the last two are near the place asked about.
        for (const double x : {2226389.0, edge - 20, 20 - edge}) {
            Polygon parcel(mercator);
            parcel.addEnvelope(Envelope(x - 5, south, x + 5, south + 10, mercator), false);
            added.append(m_trees->addFeature(m_trees->createNewFeature({{"group", 9}}, parcel)));
        }
        const Envelope extent = m_trees->extent();
        // The extent goes on past the edge to take in the last parcel: 20 beyond it, and 5 more
        // for half its width. Going round the world instead would give an extent as wide as the
        // map.
        QVERIFY(std::abs(extent.xMin() - 380000) < 5 && std::abs(extent.xMax() - edge - 25) < 5);

        const Point place = GeometryEngine::project(180, -17, fiji);
        Query query = where("\"group\" = 9");
        // A square of 500 metres around 180° in the grid of Fiji. In the table's own coordinates
        // it has one piece at each end of the world.
        query.setGeometry(
            Envelope(place.x() - 250, place.y() - 250, place.x() + 250, place.y() + 250, fiji));
        for (const auto relationship :
             {SpatialRelationshipIntersects, SpatialRelationshipEnvelopeIntersects}) {
            query.setSpatialRelationship(relationship);
            // The parcel at 20° east has the same latitude. It would be found if the two pieces
            // were joined to one box across the whole map, which is easily done when only
            // envelopes are compared.
            QCOMPARE(m_trees->queryIdsAndWait(query), added.mid(1));
        }
    }

    // A form hands back an empty text for each field that was left blank. A number or a date then
    // becomes null and is not refused, while a name stays an empty text.
    void onlyTextFieldsHoldAnEmptyText() {
        const Owned feature(m_trees->createNewFeature(
            {{"Name", ""}, {"Height", ""}, {"Planted", ""}, {"Sketch", ""}}, Point(1, 2, utm())));
        QVERIFY(m_trees->updateFeature(1, feature.get()));
        const Feature* const stored = m_trees->feature(1);
        QCOMPARE(stored->attributeValue("Name"), QVariant(QString("")));
        QVERIFY(stored->attributeValue("Height").isNull());
        QVERIFY(stored->attributeValue("Planted").isNull());
    }

    void aBatchKeepsWhatCameBeforeItsRefusal() {
        const Geometry degrees =
            GeometryEngine::project(Point(380500, 5935500, utm()), SpatialReference(4326));
        // The names are written in another letter case, the number and the date are texts and the
        // place is in degrees, and all of it has to be converted on the way in.
        auto* const good = new Feature(
            degrees, {{"name", "new"}, {"Kind", "2"}, {"Planted", "1970-01-02T00:00:00Z"}});
        Feature bad(Envelope(0, 0, 1, 1, utm()), {});
        expectRefusal("wrong type");
        // The null pointer gives -1 and the batch goes on to the envelope, which is no point and
        // is refused. The last entry would fit, but nothing is added after a refusal.
        const Ids ids = m_trees->addFeatures({good, nullptr, &bad, good});
        QCOMPARE(ids.mid(1), Ids({-1, -1, -1}));
        QCOMPARE(good->uniqueId(), ids[0]);
        const Feature* const stored = m_trees->feature(ids[0]);
        QCOMPARE(stored->attributeValue("Name"), "new");
        // Midnight in UTC one day after 1970 began, in milliseconds.
        QCOMPARE(stored->attributeValue("Planted"), 86'400'000);
        QVERIFY(std::abs(Point(stored->geometry()).x() - 380500) < 0.01);

        // Added twice, it stands for the later row, and goes with that.
        const QPointer<Feature> watched(good);
        const qint64 again = m_trees->addFeature(good);
        QVERIFY(m_trees->deleteFeature(ids[0]) && watched);
        QVERIFY(m_trees->deleteFeature(again) && !watched);
        // Six and the two that were added, less the two that were deleted.
        QCOMPARE(m_trees->numberOfFeatures(), 6);
    }

    // Unlike a batch of new rows, a batch of updates takes back what it has done when one of them
    // is refused. The first change is sound and comes first, so it would be left behind otherwise.
    void aBatchOfUpdatesIsDoneWholeOrNotAtAll() {
        Feature* const first = m_trees->feature(1);
        Feature* const second = m_trees->feature(2);
        first->setAttributeValue("Name", "renamed");
        first->setGeometry(Point(380001, 5935000, utm()));
        second->setAttributeValue("Kind", 70000);
        expectRefusal("Kind");
        QVERIFY(!m_trees->updateFeatures({1, 2}, {first, second}));
        QCOMPARE(m_trees->feature(1)->attributeValue("Name"), "tree 1");
        // The row that was taken back must not be listed as edited either.
        QCOMPARE(m_trees->updatedFeaturesCount(), 0);
        second->setAttributeValue("Kind", 2);
        QVERIFY(m_trees->updateFeatures({1, 2}, {first, second}));
        QCOMPARE(Point(m_trees->feature(1)->geometry()).x(), 380001.0);
    }

    void aFeatureThatIsWrittenBackLosesNothing() {
        // Puts bytes into the row through the data source, below the table.
        m_trees->dataSource()->update_row(1, {{"Sketch", Core_gdb::Blob{7}}});
        Feature* const feature = m_trees->feature(1);
        feature->setAttributeValue("NAME", "renamed");
        QVERIFY(m_trees->updateFeature(1, feature));
        QCOMPARE(m_trees->feature(1)->attributeValue("Name"), "renamed");
        // Asks for the bytes in the file itself, together with a field that nobody has touched.
        QCOMPARE(m_trees->queryIdsAndWait(where("Sketch = x'07' and Height = 2")), Ids({1}));
        QVERIFY(m_trees->editInfo(m_trees->feature(1), ActionTypeEdit).dateValue() > 0);
        QVERIFY(m_trees->editCapabilities(feature).isUpdate);

        QVERIFY(m_trees->deleteFeature(3));
        QCOMPARE(m_trees->updatedFeatures()->featureIds(), Ids({1}));
        QCOMPARE(m_trees->deletedFeatures(), Ids({3}));
        // Without any added rows this is null and not an empty result.
        QVERIFY(!m_trees->addedFeatures());
        const auto* const visits = m_trees->geodatabase()->geodatabaseFeatureTableByLayerId(1);
        QVERIFY(m_trees->deleteFeature(1));
        // The visits refer to their tree, so deleting tree 1 empties the reference of visit 3 and
        // leaves the visit itself in place.
        QVERIFY(visits->feature(3)->attributeValue("PARENT_OBJECTID").isNull());
        m_trees->clearEdits();
        // Taking back the edits has to undo that consequence in the other table as well, and leave
        // no trace of it among the edits there.
        QCOMPARE(visits->feature(3)->attributeValue("PARENT_OBJECTID"), 1);
        QCOMPARE(visits->updatedFeaturesCount(), 0);
        QVERIFY(m_trees->checkFeatureExists(3));
        QCOMPARE(m_trees->feature(1)->attributeValue("Name"), "tree 1");
    }

    void aLayerMayLeaveFeaturesToWhoeverMadeThem() {
        const auto database = m_trees->dataSource()->lock_table()->open_database_();
        // Lets others delete but says nothing of updates, which then remain with the creator. The
        // field "Name" is made to hold the creator, so that the test can set it like any
        // attribute.
        database->execute_sql_(R"(update GDB_ServiceItems set ItemInfo = json_set(ItemInfo,
            '$.ownershipBasedAccessControlForFeatures', json('{"allowOthersToDelete": true}'),
            '$.editFieldsInfo.creatorField', 'Name', '$.editFieldsInfo.realm', 'town')
            where ItemId = 0)");
        database->set_user("ann");
        database->set_realm("town");
        const QString path = m_survey->path();
        // Opens the file anew, so that the layer's changed description and the user are read from
        // the start.
        open(path.toStdString());
        Feature* const feature = m_trees->feature(1);
        UserCredentials bob;
        bob.setUserAccount("bob", "secret");
        GeodatabaseFeatureTable bobs;
        bobs.setCredentials(&bob);
        // A second table on the same layer with credentials of its own, to ask the same question
        // for two users side by side.
        bobs.setGeodatabaseWithLayerId(m_survey.get(), 0);
        // A creator without a realm counts as one of the layer's own, the same name from another
        // realm is somebody else, and an empty creator belongs to nobody.
        for (const auto& [creator, isAnns, isBobs] : {std::tuple("ann@town", true, false),
                                                      {"bob@town", false, true},
                                                      {"bob", false, true},
                                                      {"ann@city", false, false},
                                                      {"", false, false}}) {
            feature->setAttributeValue("Name", creator);
            QCOMPARE(m_trees->editCapabilities(feature).isUpdate, isAnns);
            QCOMPARE(bobs.editCapabilities(feature).isUpdate, isBobs);
            QVERIFY(bobs.editCapabilities(feature).isDelete);
        }
    }

    void whatAnotherProgramStoredIsLeftAlone() {
        const std::string path = newPath(".gpkg");
        writeOddWells(path);
        open(path);
        QJSEngine engine;
        for (const qint64 id : {1, 2}) {
            // What is stored is noted before the first edit and compared after the edits of the
            // name, so a value that was only read and handed back must not be rewritten in a
            // neater form.
            const QStringList before = storedWell(path, id);
            Feature* const well = m_trees->feature(id);
            well->setAttributeValue("NAME", "b");
            QVERIFY(m_trees->updateFeature(id, well));
            // As scripts and forms hand all of it back: as numbers, and as texts.
            QVariantMap attributes =
                engine.toScriptValue(m_trees->feature(id)->attributes()).toVariant().toMap();
            attributes["name"] = "c";
            Feature whole(well->geometry(), attributes);
            QVERIFY(m_trees->updateFeature(id, &whole));
            // Null has to stay null. Its text would be an empty one, and that is another value for
            // a text field.
            for (QVariant& value : attributes)
                value = value.isNull() ? value : value.toString();
            attributes["name"] = "d";
            // Has no shape at all, which must leave the stored one in place and not erase it.
            Feature form({}, attributes);
            QVERIFY(m_trees->updateFeature(id, &form));
            QCOMPARE(storedWell(path, id), before);
            QCOMPARE(m_trees->feature(id)->attributeValue("name"), "d");

            // A copy gets a row of its own, and the odd values have to come along unchanged
            // although a new row is written in full.
            const qint64 copy = m_trees->addFeature(m_trees->feature(id));
            QVERIFY(copy > 2);
            QCOMPARE(storedWell(path, copy), before);
        }
    }

    void valuesAreWholeWhateverTheirColumnIsTakenFor() {
        const std::string path = newPath(".gpkg");
        // The views have columns without a declared type, computed from others, and "later" has no
        // row at all while the file is opened, so its rows cannot tell what its columns hold.
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('parcels', 'attributes'),
                ('shown', 'attributes'), ('later', 'attributes');
            create table parcels (id INTEGER PRIMARY KEY, area REAL, rooms INTEGER, day DATE, note);
            insert into parcels values (1, null, 1, '2024-02-29', null),
                (2, 5397.68, 2.5, '20240229', ' wet '), (3, '5.397,68', '2a', '2024', 0.5);
            create view shown as select id, ifnull(area / 1000, 0) as size, trim(note) as remark,
                case when id > 1 then rooms end as rooms from parcels;
            create view later as select * from shown where id > 3)");
        open(path);
        const auto values = [&](const char* table, qint64 id) {
            return m_survey->geodatabaseFeatureTableByLayerName(table)->feature(id)->attributes();
        };
        const QVariant day = values("parcels", 1)["day"];
        QVERIFY(!day.isNull());
        // "20240229" is read as the same day as the one with dashes, 2.5 stays 2.5 in a column of
        // whole numbers, and the blanks around the text are kept.
        QCOMPARE(
            values("parcels", 2),
            QVariantMap(
                {{"id", 2LL}, {"area", 5397.68}, {"rooms", 2.5}, {"day", day}, {"note", " wet "}}));
        // What is no number comes as the text that it is and is not cut to 5.397 or 2. A year
        // alone gives no day, so that one is null.
        QCOMPARE(
            values("parcels", 3),
            QVariantMap(
                {{"id", 3LL}, {"area", "5.397,68"}, {"rooms", "2a"}, {"day", {}}, {"note", 0.5}}));
        QCOMPARE(values("shown", 2),
                 QVariantMap({{"id", 2LL}, {"size", 5.39768}, {"remark", "wet"}, {"rooms", 2.5}}));
        // Undone deletions bring them back.
        QVariantMap parcel = values("parcels", 3);
        Feature* const deleted = m_trees->feature(3);
        QVERIFY(m_trees->deleteFeature(3));
        // The new row may have another id than the deleted one, and apart from that the two have
        // to be equal.
        parcel["id"] = m_trees->addFeature(deleted);
        QCOMPARE(m_trees->feature(parcel["id"].toLongLong())->attributes(), parcel);

        const qint64 id =
            m_trees->addFeature(new Feature({}, {{"area", 1500}, {"rooms", 3}, {"note", "dry "}}));
        // The first row that this view ever shows. Its values must have proper types all the same:
        // 1500 / 1000 is 1.5, and the text has lost its blank.
        QCOMPARE(values("later", id),
                 QVariantMap({{"id", id}, {"size", 1.5}, {"remark", "dry"}, {"rooms", 3LL}}));
    }

    // A field that is missing from the attributes gets its default, while one that is given as
    // null stays null, except where the column does not allow that.
    void onlyWhatIsNotGivenHasItsDefault() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('fields', 'attributes');
            create table fields (id INTEGER PRIMARY KEY, crop TEXT DEFAULT 'wheat',
                rows INTEGER NOT NULL DEFAULT 7, seeds AS (100 * rows)))");
        open(path);
        const auto added = [&](const QVariantMap& attributes) {
            Feature feature({}, attributes);
            QVariantMap row = Owned(m_trees->feature(m_trees->addFeature(&feature)))->attributes();
            row.remove("id");
            return row;
        };
        QCOMPARE(added({{"rows", 2}}),
                 QVariantMap({{"crop", "wheat"}, {"rows", 2LL}, {"seeds", 200LL}}));
        // "rows" may not be null and falls back on 7, from which the file computes 700 seeds.
        // "crop" was given as null and does not become 'wheat'.
        const QVariantMap bare{{"crop", {}}, {"rows", 7LL}, {"seeds", 700LL}};
        QCOMPARE(added({{"crop", {}}, {"rows", {}}}), bare);

        // Row 2 has no crop. Adding it again after its deletion must not fill that in.
        const Owned former(m_trees->feature(2));
        QVERIFY(m_trees->deleteFeature(2));
        const Owned again(m_trees->feature(m_trees->addFeature(former.get())));
        QCOMPARE(again->attributes()["crop"], QVariant());

        // The file computes "seeds" by itself. To write it alone is refused, but next to a field
        // that can be written it does not stop the update, as a form sends back the fields that it
        // shows.
        expectRefusal("seeds");
        Feature seeds({}, {{"seeds", 9}}), rows({}, {{"seeds", 9}, {"rows", 3}});
        QVERIFY(!m_trees->updateFeature(1, &seeds));
        QVERIFY(m_trees->updateFeature(1, &rows));
    }

    void aNewRowKeepsTheIdThatItComesWithIfItIsFree() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('hedges', 'attributes');
            create table hedges (fid INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT);
            insert into hedges values (3, 'old'))");
        open(path);
        QList<Feature*> hedges;
        // 2, 4 and "9" are free and are kept. Null, the 3 that is taken, a negative number and a
        // broken one get new ids instead: 5, 6, 10 and 11. The first gets 5 and not 4, which a
        // later row asks for.
        for (const QVariant& fid : {QVariant(), QVariant(2), QVariant(3.), QVariant(4),
                                    QVariant("9"), QVariant(-5), QVariant(20.5)})
            hedges.append(new Feature({}, {{"fid", fid}, {"name", "new"}}));
        QCOMPARE(m_trees->addFeatures(hedges), Ids({5, 2, 6, 4, 9, 10, 11}));
        // The row that already had the id 3 is not overwritten.
        QCOMPARE(Owned(m_trees->feature(3))->attributeValue("name"), "old");
    }

    void theLogNamesTheFieldsThatAnotherTablesRowsLose() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('former', 'attributes'),
                ('present', 'attributes');
            create table former (fid INTEGER PRIMARY KEY, code TEXT, density REAL, empty TEXT,
                unused REAL);
            insert into former values (1, 'a', 2.5, '', null), (2, 'b', 3.5, '', null);
            create table present (id INTEGER PRIMARY KEY, code TEXT, "per hectare" REAL))");
        open(path);
        FeatureTable& present = *m_survey->geodatabaseFeatureTableByLayerName("present");
        // A message handler is a plain function, so the lambda cannot capture anything and the
        // list has to be static.
        static QStringList told;
        told.clear();
        const auto former = qInstallMessageHandler(
            [](QtMsgType type, const QMessageLogContext&, const QString& text) {
                if (type == QtWarningMsg)
                    told.append(text);
            });
        const Ids ids = present.addFeatures({m_trees->feature(1), m_trees->feature(2)});
        const bool isUpdated = present.updateFeature(ids[0], Owned(m_trees->feature(2)).get());
        // Put back before the first comparison, since a failed one returns at once and would leave
        // the handler in place for the tests that follow.
        qInstallMessageHandler(former);
        QCOMPARE(ids, Ids({1, 2}));
        QVERIFY(isUpdated);
        QCOMPARE(present.feature(1)->attributeValue("code"), "b");
        // Three writes lose the same field and it is told once. The empty text and the null are no
        // loss, so "empty" and "unused" are not named.
        QCOMPARE(told.size(), 1);
        QVERIFY2(told[0].contains("no field \"density\""), qPrintable(told[0]));
    }

    void valuesOutsideTheirDomainsAreRefusedButStay() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('trees', 'attributes');
            create table gpkg_data_columns (table_name, column_name, name, title, description,
                mime_type, constraint_name);
            insert into gpkg_data_columns (table_name, column_name, constraint_name) values
                ('trees', 'kind', 'kinds'), ('trees', 'height', 'heights');
            create table gpkg_data_column_constraints (constraint_name, constraint_type, value, min,
                minIsInclusive, max, maxIsInclusive, description);
            insert into gpkg_data_column_constraints values
                ('kinds', 'enum', 'oak', null, null, null, null, 'Oak'),
                ('heights', 'range', null, 0, 1, 50, 1, null);
            create table trees (id INTEGER PRIMARY KEY, name TEXT, kind TEXT, height INTEGER);
            insert into trees values (1, 'a', 'rose', 70))");
        open(path);
        Feature* const tree = m_trees->feature(1);
        tree->setAttributeValue("name", "b");
        // The row already has a kind and a height outside their domains. They were not changed, so
        // they do not keep the name from being saved.
        QVERIFY(m_trees->updateFeature(1, tree));
        // "lily" is not in the list, and 51 is one above a limit that still belongs to the range.
        for (const QVariantMap& odd : {QVariantMap{{"kind", "lily"}}, {{"height", 51}}}) {
            const Feature feature({}, odd);
            expectRefusal("domain");
            QVERIFY(!m_trees->updateFeature(1, feature.clone(m_trees)));
            expectRefusal("domain");
            QCOMPARE(m_trees->addFeature(feature.clone(m_trees)), -1);
        }
        QCOMPARE(m_trees->feature(1)->attributes(),
                 QVariantMap({{"id", 1LL}, {"name", "b"}, {"kind", "rose"}, {"height", 70LL}}));
        // An empty text becomes null before the domain is looked at, and the text "50" is exactly
        // the upper limit.
        const Feature form({}, {{"kind", ""}, {"height", "50"}});
        QVERIFY(m_trees->updateFeature(1, form.clone(m_trees)));
        QVERIFY(m_trees->feature(1)->attributeValue("kind").isNull());
    }

    void onlyWhatWasChangedIsWritten() {
        // Three readings of the same row, each of which remembers the values it was read with.
        // What is written depends on that difference.
        Feature* const untouched = m_trees->feature(1);
        Feature* const mine = m_trees->feature(1);
        Feature* const theirs = m_trees->feature(1);
        theirs->setAttributeValue("Height", 50);
        theirs->setGeometry(Point(380001, 5935000, utm()));
        QVERIFY(m_trees->updateFeature(1, theirs));
        mine->setAttributeValue("Name", "mine");
        // This one still carries the old height and place. It only writes the name, so the changes
        // made in between have to stay.
        QVERIFY(m_trees->updateFeature(1, mine));
        const auto stored = [&] {
            const Feature* const tree = m_trees->feature(1);
            return QVariantList{tree->attributeValue("Name"), tree->attributeValue("Height"),
                                Point(tree->geometry()).x()};
        };
        QCOMPARE(stored(), QVariantList({"mine", 50, 380001.0}));
        Query query = where("Height = 50");
        // The place is now given in degrees. Writing it back would move the tree by a rounding
        // error, or undo the move that follows here.
        query.setOutSpatialReference(SpatialReference(4326));
        const auto found = resultOf(*m_trees, query);
        const Owned projected(static_cast<FeatureQueryIterator*>(found->iterator())->next());
        theirs->setGeometry(Point(380002, 5935000, utm()));
        QVERIFY(m_trees->updateFeature(1, theirs));
        projected->setAttributeValue("Name", "projected");
        QVERIFY(m_trees->updateFeature(1, projected.get()));
        QCOMPARE(stored(), QVariantList({"projected", 50, 380002.0}));
        // Goes back to the name it was read with, which still differs from the stored one and has
        // to be written.
        mine->setAttributeValue("Name", "tree 1");
        QVERIFY(m_trees->updateFeature(1, mine));
        QCOMPARE(stored(), QVariantList({"tree 1", 50, 380002.0}));
        // One that nobody has changed brings the row back to what it was.
        QVERIFY(m_trees->updateFeature(1, untouched));
        QCOMPARE(stored(), QVariantList({"tree 1", 2, 380010.0}));
    }

    // QTest runs the test below once for each zone and names the run after it.
    void aFormSavedTenTimesChangesNothing_data() {
        QTest::addColumn<QString>("zone");
        for (const char* zone : Testing::time_zones)
            QTest::newRow(zone) << zone;
    }

    void aFormSavedTenTimesChangesNothing() {
        QFETCH(QString, zone);
        // The zone of the process lasts as long as this object, so the steps below, the script's
        // dates included, all see it.
        const Testing::Time_zone clock(qUtf8Printable(zone));
        const std::string path = newPath(".gpkg");
        writeInspection(path);
        const QStringList before = inspectionByGdal(path);
        open(path);
        QJSEngine engine;
        // Does what a form with a date field does: it cuts "Due" to midnight on the local clock.
        // Just there a day can slip to the one before when the zone is not taken into account.
        QJSValue form = engine.evaluate(R"((function(attributes, note) {
            const due = new Date(attributes.Due)
            attributes.Due = new Date(due.getFullYear(), due.getMonth(), due.getDate())
            attributes.Seen = new Date(attributes.Seen)
            attributes.Note = note
            return attributes
        }))");
        for (int save = 1; save <= 10; ++save) {
            const QVariantMap attributes = m_trees->feature(1)->attributes();
            // A number in JavaScript is a double, so "Serial" comes back one too small. The number
            // in the file must not follow.
            const QJSValue filled = form.call({engine.toScriptValue(attributes), save});
            Feature feature({}, filled.toVariant().toMap());
            QVERIFY(m_trees->updateFeature(1, &feature));
        }
        QCOMPARE(m_trees->queryIdsAndWait(where("Due = date '2024-02-29'")), Ids({1}));
        // Closes the file first, so that GDAL reads what was finally written and finds no other
        // program on it.
        m_survey.reset();
        // The first three fields have to be as they were before the ten saves. The fourth is the
        // note, which holds the number of the last save.
        QCOMPARE(inspectionByGdal(path).mid(0, 3), before.mid(0, 3));
        QCOMPARE(inspectionByGdal(path)[3], "10");

        // A day that the form chooses, and the same as a text, also with its midnight, which the
        // clocks of Cairo leap over.
        open(path);
        // The months of a script count from 0, so 3 is April.
        for (const QVariant& day : {engine.evaluate("new Date(2024, 3, 26)").toVariant(),
                                    QVariant("2024-04-26"), QVariant("2024-04-26T00:00:00")}) {
            Feature feature({}, {{"Due", day}});
            QVERIFY(m_trees->updateFeature(1, &feature));
            QCOMPARE(m_trees->queryIdsAndWait(where("Due = '2024-04-26'")), Ids({1}));
        }

        // A text field takes a date as JSON has it, which is the same moment in each zone.
        Feature noted({}, {{"Note", engine.evaluate("new Date(0)").toVariant()}});
        QVERIFY(m_trees->updateFeature(1, &noted));
        QCOMPARE(m_trees->feature(1)->attributeValue("Note").toString(),
                 "1970-01-01T00:00:00.000Z");
    }

    void queriesKeepTheirClausesApartAndTheirOrder() {
        // Carries an "or" and ends in a comment. Put next to the other conditions without care,
        // the "or" would let in other ids and the comment would swallow what follows.
        Query query = where("Kind = 1 or Height > 9 -- odd or tall");
        query.setObjectIds({2, 3, 5, 6});
        query.setOrderByFields(
            {{"order", OrderByFieldsAscending}, {"Height", OrderByFieldsDescending}});
        query.setOutFields({"Name"});
        query.setMaxFeatures(2);
        query.setOutSpatialReference(SpatialReference(4326));
        const auto result = resultOf(*m_trees, query);
        QCOMPARE(column(*result, "Name"), QVariantList({"tree 6", "tree 5"}));
        // column() has read to the end, so previous() gives the last row. It holds the one field
        // that was asked for, and its place in degrees.
        const Owned last(static_cast<FeatureQueryIterator*>(result->iterator())->previous());
        QCOMPARE(last->attributeNames(), QStringList("Name"));
        QVERIFY(std::abs(Point(last->geometry()).x() - 13.19) < 0.01);
    }

    void queriesKnowAllLetters() {
        for (const char* name : {"Zebra", "Ärger", "Москва", "Straße", "zu"})
            m_trees->addFeature(new Feature(Point(1, 2, utm()), {{"Name", name}}));
        // SQLite by itself ignores case for the letters of ASCII alone, and these go beyond them.
        // "ß" becomes "SS" in capitals, a pattern of null matches nothing, and the last case shows
        // the order of the names: Ä with A, and Cyrillic at the end.
        const std::pair<const char*, QVariantList> cases[] = {
            {"Name like 'ä%'", {"Ärger"}},
            {"Name LIKE '%СКВА' or name not like '%e%' and Name like 'Z_'", {"zu", "Москва"}},
            {"lower(Name) = 'ärger' or upper(Name) = 'STRASSE'", {"Ärger", "Straße"}},
            {"Name like '%\\%' escape '\\' or Name like null", {}},
            {"OBJECTID not between 1 and 6", {"Ärger", "Straße", "Zebra", "zu", "Москва"}}};
        for (const auto& [clause, names] : cases) {
            Query query = where(clause);
            query.setOrderByFields({{"Name", OrderByFieldsAscending}});
            QCOMPARE(column(*resultOf(*m_trees, query), "Name"), names);
        }
    }

    void aMisspeltNameInDoubleQuotesFindsNoRows() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('finds', 'attributes');
            create table finds (id INTEGER PRIMARY KEY, "Όνομα" TEXT, kind TEXT, height DOUBLE,
                seen DATETIME);
            insert into finds values (1, 'Έλος', 'jar', 12, '2024-02-29T08:00:00Z'),
                (2, 'ΕΛΟΣ', 'lamp', 7, '1979-07-15T08:00:00Z');
            create table ranks ("rank" INTEGER, title TEXT);
            insert into ranks values (0, 'jar'), (1, 'vase'))");
        open(path);
        FeatureTable& finds = *m_survey->geodatabaseFeatureTableByLayerName("finds");
        QString error;
        connect(&finds, &FeatureTable::queryFeaturesError, this,
                [&](const QString& failure) { error = failure; });
        // SQLite takes a name in double quotes that it does not know for a text, so the first
        // clause would be true for each row. It has to fail instead, and say what to write.
        for (const char* clause :
             {R"("Notes" IS NOT NULL)", R"("Notes" LIKE '%e%')", R"(length("Notes") > 0)",
              R"("Notes" <> kind)", R"(height < "Notes")", R"("Not""es" < date '1979-01-01')",
              R"(id IN (SELECT id FROM finds WHERE "Notes" > 1))"}) {
            QVERIFY2(!resultOf(finds, where(clause)), clause);
            // One of the names has a doubled quote inside, which stands for a single one, so only
            // its beginning is compared.
            QVERIFY2(error.contains("no such column: Not") && error.contains("single quotes"),
                     qPrintable(error));
        }
        // Here the quotes stand where a value is compared with a field, and what is no column is
        // taken for a text. In the query on "ranks", "title" is a column: 'jar' has the rank 0,
        // and 1 + 0 is the id of the jar.
        const std::pair<const char*, Ids> cases[] = {
            {R"(kind = "jar" and "kind" <> "lamp" and kind <> "")", {1}},
            {R"(lower(kind) IN ("jar", "pot") or kind like "J%")", {1}},
            {R"(kind <> "Heights" and kind not in ("lamp", "hight"))", {1}},
            {R"(height > "8" and kind between "a" and "k")", {1}},
            {R"(seen < "2000-01-01" and seen < date("now", "-1 day"))", {2}},
            {R"(id IN (SELECT "id" FROM finds AS "all finds" WHERE "all finds".kind = "jar"))",
             {1}},
            {R"(id IN (SELECT 1 + "rank" FROM ranks WHERE kind = "title"))", {1}},
            {R"("όνομα" = 'Έλος' and ΌΝΟΜΑ like 'έ%')", {1}},
            {"lower(Όνομα) = 'ελοσ' and lower(Όνομα) in ('ελος')", {2}},
        };
        for (const auto& [clause, ids] : cases)
            QCOMPARE(finds.queryIdsAndWait(where(clause)), ids);
    }

    void tablesFollowWhatAnotherProgramChanges() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values
                ('huts', 'attributes'), ('walls', 'attributes');
            create table gpkg_data_columns (table_name, column_name, name, title, constraint_name);
            insert into gpkg_data_columns values ('huts', 'grade', null, null, 'grades');
            create table gpkg_data_column_constraints (constraint_name, constraint_type, value, min,
                min_is_inclusive, max, max_is_inclusive, description);
            insert into gpkg_data_column_constraints (constraint_name, constraint_type, value)
                values ('grades', 'enum', 'A'), ('grades', 'enum', 'B');
            create table huts (id INTEGER PRIMARY KEY, name TEXT, phone TEXT, grade TEXT, note TEXT);
            insert into huts values (1, 'Skogar', '123', 'A', 'old');
            create table walls (id INTEGER PRIMARY KEY, length REAL))");
        open(path);
        GeodatabaseFeatureTable& huts = *m_survey->geodatabaseFeatureTableByLayerName("huts");
        QSignalSpy edited(&huts, &FeatureTable::edited);
        QSignalSpy described(&huts, &GeodatabaseFeatureTable::described);
        QSignalSpy lost(&huts, &GeodatabaseFeatureTable::lost);
        // Writes through a connection of its own, which is closed again at once, as another
        // program would.
        const auto outside = [&](const char* script) {
            Vorl_runtimecore::Sqlite_rs::Connection(
                path, Vorl_runtimecore::Sqlite_rs::Connection::Access::read_write)
                .execute(script);
        };
        const auto names = [&] {
            QStringList names;
            for (const Field& field : huts.fields())
                names.append(field.name());
            return names.join(' ');
        };
        const auto set = [&](Feature& feature, const QString& name, const QVariant& value) {
            feature.setAttributeValue(name, value);
            return huts.updateFeature(1, &feature);
        };

        outside("update huts set name = 'Hvanngil'");
        // New values alone are announced as an edit. The fields are the same, so nothing is
        // described anew.
        QTRY_COMPARE(edited.count(), 1);
        QCOMPARE(described.count(), 0);
        const Owned form(huts.feature(1));
        QCOMPARE(form->attributeValue("name").toString(), "Hvanngil");

        outside(
            R"(alter table huts rename column phone to "call"; alter table huts drop column note;
                   alter table huts add column height REAL;
                   update gpkg_data_column_constraints set value = 'C' where value = 'B')");
        // Comes before the signal is waited for, so the write itself has to notice that the
        // columns have gone.
        for (const char* gone : {"phone", "note"})
            QVERIFY(!set(*Owned(new Feature(Geometry(), {})), gone, "x"));
        QTRY_COMPARE(described.count(), 1);
        QCOMPARE(names(), "id name call grade height");
        QCOMPARE(huts.feature(1)->attributes(), QVariantMap({{"id", 1},
                                                             {"name", "Hvanngil"},
                                                             {"call", "123"},
                                                             {"grade", "A"},
                                                             {"height", QVariant()}}));
        // The list of grades has changed along with the columns: "B" is no longer in it, and "C"
        // in the next line is.
        QVERIFY(!set(*Owned(new Feature(Geometry(), {})), "grade", "B"));
        QVERIFY(set(*form, "grade", "C")); // which still has the fields that have gone
        // The old form may keep a value of a lost field as long as that is as it was read. A new
        // value for it would be lost without a word, so it is refused.
        QVERIFY(!set(*form, "phone", "456"));

        outside("alter table huts rename to cabins; update gpkg_contents set table_name = 'cabins' "
                "where table_name = 'huts'");
        QTRY_COMPARE(lost.count(), 1);
        // The table object outlives its table in the file. It reports that it is not ready, and
        // why, by the name it was looking for.
        QVERIFY(!huts.isInitialized() && huts.whyMissing().contains("huts"));
        const auto* const cabins = m_survey->geodatabaseFeatureTableByLayerName("cabins");
        QVERIFY(cabins && cabins->numberOfFeatures() == 1);

        // Another table of the same name, now with shapes. The same object has to find it and take
        // over its fields.
        outside(R"(insert into gpkg_contents (table_name, data_type) values ('huts', 'features');
                   insert into gpkg_geometry_columns values ('huts', 'place', 'POINT', 4326, 0, 0);
                   create table huts (fid INTEGER PRIMARY KEY, place POINT, name TEXT))");
        QTRY_VERIFY(huts.isInitialized());
        QCOMPARE(names(), "fid name");
        QVERIFY(huts.hasGeometry());
        QCOMPARE(huts.addFeature(new Feature(Point(1, 2, SpatialReference(4326)), {})), 1);
    }

    // As if a file server had gone, which is asked every two seconds.
    void aFileThatCannotBeReadAnyMoreIsLoggedOnce() {
        const std::string path = m_folder.write("server/a.gpkg", "");
        Testing::write_geopackage(path, "create table a (id INTEGER PRIMARY KEY)");
        open(path);
        // Static for the handler, which cannot capture, and set to 0 in a line of its own so that
        // a repeated run starts afresh.
        static int told;
        told = 0;
        const auto former =
            qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
                told += text.startsWith("Cannot read what another program has changed");
            });
        // Overwrites the start of the file, where SQLite has its header, while the tables are
        // open.
        std::fstream(path) << std::string(4096, 'x');
        const bool isTold = QTest::qWaitFor([] { return told > 0; });
        // Longer than the pause between two looks at the file, so at least one more has failed by
        // the time the messages are counted.
        QTest::qWait(3000);
        qInstallMessageHandler(former);
        QVERIFY(isTold);
        QCOMPARE(told, 1);
    }

    void aTextIsFoundWhateverIsInIt() {
        // Has the characters that mean something in SQL or in its patterns: a quote, a percent
        // sign, an underscore and a backslash.
        const char name[] = R"(L'Étoile, 50% _ C:\1)";
        m_trees->addFeature(new Feature(Point(1, 2, utm()), {{"Name", name}}));
        for (const char* text : {"l'étoile", "50% _", R"(c:\1)", "t%e", "t_ile"}) {
            Query query;
            query.setText(text);
            const QVariantList found = column(*resultOf(*m_trees, query), "Name");
            // Qt's plain search decides what is right. "t%e" and "t_ile" would match "toile" as
            // patterns but do not occur as they are written, so they must find nothing.
            QCOMPARE(found.contains(name), QString(name).contains(text, Qt::CaseInsensitive));
        }
    }

    void aTableHasItsNameInAnyLetterCase() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('ILICA', 'attributes'),
                ('ılıca', 'attributes'), ('İLÇE', 'attributes');
            create table ILICA (id INTEGER PRIMARY KEY);
            create table ılıca (id INTEGER PRIMARY KEY);
            create table İLÇE (id INTEGER PRIMARY KEY))");
        open(path);
        // The Turkish i with and without a dot are different letters. Two of the tables could be
        // taken for each other when case is ignored, so a name that fits exactly has to win.
        for (const auto& [name, found] :
             {std::pair("ilçe", "İLÇE"), {"ılıca", "ılıca"}, {"ILICA", "ILICA"}})
            QCOMPARE(m_survey->geodatabaseFeatureTableByLayerName(name)->tableName(), found);
    }

    void aTimeExtentChoosesRows() {
        const auto day = [](int count) {
            return QDateTime::fromMSecsSinceEpoch(count * qint64(86'400'000));
        };
        TimeExtent extent(day(2), day(4));
        Query query = where("Kind = 1 or Kind = 2");
        query.setTimeExtent(&extent);
        // Both ends belong to the extent, which leaves the trees planted on days 2, 3 and 4. The
        // "or" of the clause must not widen that.
        QCOMPARE(m_trees->queryIdsAndWait(query), Ids({2, 3, 4}));
        // The query keeps the address and not a copy, so it sees the open end without being told,
        // and the extent has to outlive it. Trees 2 to 6 remain.
        extent.setEndDate({});
        QCOMPARE(column(*resultOf(*m_trees, query), "Name").size(), 5);
    }

    void wrongQueriesAreErrors() {
        Query ordered;
        ordered.setOrderByFields({{"(select 1)", OrderByFieldsAscending}});
        // Not even a statement, and asked for as distinct values, so that queries of that kind are
        // seen to report their errors as well.
        Query distinct = where("nonsense(");
        distinct.setOutFields({"Kind"});
        distinct.setReturnDistinctValues(true);
        int errors = 0;
        connect(m_trees, &FeatureTable::queryFeaturesError, this, [&] { ++errors; });
        for (const Query& query :
             {where("Colour = 1"), where("1); delete from Trees; --"), ordered, distinct})
            QVERIFY(!resultOf(*m_trees, query));
        QCOMPARE(errors, 4);
        // The clause that tries to end the statement and delete the trees must not have been
        // carried out in part.
        QCOMPARE(m_trees->numberOfFeatures(), 6);
    }

    void statisticsAndDistinctValuesHaveTheirTypes() {
        Query query;
        query.setGroupByFieldsForStatistics({"kind"});
        // The last name has quotes in it, and is used again for the order below, so it must be
        // quoted properly in both places.
        query.setOutStatistics({{StatisticsTypeVariance, "Height", "spread"},
                                {StatisticsTypeAverage, "Planted", "middle"},
                                {StatisticsTypeMax, "Planted", "latest \"one\""}});
        query.setOrderByFields({{"latest \"one\"", OrderByFieldsDescending}});
        const auto groups = resultOf(*m_trees, query);
        QCOMPARE(column(*groups, "Kind"), QVariantList({2, 1}));
        QCOMPARE(column(*groups, "spread")[0].type(), QVariant::Double);
        // Three heights that are 4 apart, such as 4, 8 and 12, have the squares 16, 0 and 16 from
        // their mean. Divided by one less than their count, that is 16.
        QCOMPARE(column(*groups, "spread"), QVariantList({16, 16}));
        QCOMPARE(column(*groups, "latest \"one\"")[0], 6 * 86'400'000);
        // Days 2, 4 and 6 have their middle on day 4. A date that was computed comes in
        // milliseconds like one that is stored.
        QCOMPARE(column(*groups, "middle")[0], 4 * 86'400'000);
        query = Query();
        query.setOutStatistics({{StatisticsTypeVariance, "Kind", "spread"}});
        // Without groups the whole table is one, so a single row comes back.
        QCOMPARE(column(*resultOf(*m_trees, query), "spread").size(), 1);

        query = Query();
        query.setOutFields({"Kind"});
        query.setReturnGeometry(false);
        query.setReturnDistinctValues(true);
        query.setOrderByFields({{"Kind", OrderByFieldsAscending}});
        QCOMPARE(column(*resultOf(*m_trees, query), "Kind"), QVariantList({1, 2}));
    }

    void readingAheadHidesNoEdit() {
        // More rows than the six of init(), so that the iterator has some read ahead and others
        // still before it.
        openSurvey(100);
        const auto result = resultOf(*m_trees, {});
        auto* const rows = static_cast<FeatureQueryIterator*>(result->iterator());
        for (int id = 1; id <= 40; ++id)
            QCOMPARE(Owned(rows->next())->uniqueId(), id);
        // Edits the same file through a second geodatabase, which the iterator's own table hears
        // nothing of directly.
        Geodatabase other(m_survey->path());
        Feature change({}, {{"Name", "changed"}});
        QVERIFY(other.geodatabaseFeatureTableByLayerName("trees")->updateFeature(41, &change));
        QVERIFY(m_trees->deleteFeature(50));
        // Row 41 may have been read ahead already, and its new name must be seen all the same.
        QCOMPARE(Owned(rows->peekNext())->attributeValue("Name"), "changed");
        for (int id = 41; id <= 100; ++id) {
            const Owned row(rows->next());
            // A row that was deleted after the query keeps its place and comes as null, so the ids
            // after it do not shift.
            QCOMPARE(row ? row->uniqueId() : 0, id == 50 ? 0 : id);
        }
        m_survey.reset();
        // The iterator may outlive its geodatabase. It then has no more rows to give, and says so
        // with null.
        QVERIFY(!rows->previous());
    }

    void aFeatureThatIsLookedAtLateIsAsItsRowWas() {
        const auto result = resultOf(*m_trees, {});
        auto* const rows = static_cast<FeatureQueryIterator*>(result->iterator());
        const Owned first(rows->next());
        const Owned second(rows->next());
        Feature change(Point(1, 1, utm()), {{"Name", "changed"}});
        // Neither of the two features has been asked for a value yet, so they cannot have read it
        // before the row changes under them.
        QVERIFY(m_trees->updateFeatures({1, 2}, {&change, &change}));
        QCOMPARE(first->attributeValue("Name"), "tree 1");
        QVERIFY(m_trees->deleteFeatures({1, 2}));
        m_survey.reset();
        // Row and file are both gone by now. The features have to have taken over the former shape
        // and values before that happened.
        QCOMPARE(Point(first->geometry()).x(), 380010.0);
        QCOMPARE(Point(second->geometry()).x(), 380020.0);
        QCOMPARE(second->attributeValue("Name"), "tree 2");
    }

    void singleValuesAreThoseAmongAll() {
        const auto result = resultOf(*m_trees, {});
        auto* const rows = static_cast<FeatureQueryIterator*>(result->iterator());
        const Owned whole(rows->next());
        // A step forward and one back give the same row twice, as two features. One is asked for
        // all of its values at once and the other for each by itself.
        const Owned single(rows->previous());
        const QVariantMap values = whole->attributes();
        for (auto value = values.begin(); value != values.end(); ++value)
            QCOMPARE(single->findAttribute(value.key().toUpper()).value(), *value);
        // The beginning of a name is not the name.
        QVERIFY(!single->findAttribute("Nam"));
        // Compared once before all attributes are read and once after, as the reading of the one
        // must not disturb the other.
        QVERIFY(single->geometry() == whole->geometry());
        QCOMPARE(single->attributes(), values);
        QVERIFY(single->geometry() == whole->geometry());
    }

    void relatedRowsAreGroupedByTheFeatureAskedAbout() {
        QMap<qint64, QVariantList> notes;
        connect(m_trees, &GeodatabaseFeatureTable::queryRelatedComplete, this,
                [&](const QMap<qint64, FeatureResult*>& results) {
                    for (const qint64 id : results.keys())
                        notes[id] = column(*results[id], "Note");
                    // The results belong to the receiver, so their notes are copied out first and
                    // then they are deleted.
                    qDeleteAll(results);
                });
        QueryRelatedRecordsParameters parameters;
        parameters.setRelationshipId(0);
        parameters.setObjectIds({1, 2, 3});
        parameters.setDefinitionExpression("OBJECTID <> 1");
        m_trees->queryRelated(parameters);
        // Three trees were asked about. The third has no visit that fits, and is missing from the
        // answer instead of having an empty list.
        QTRY_COMPARE(notes.keys(), Ids({1, 2}));
        QCOMPARE(notes[1], QVariantList{"third"});
        QCOMPARE(notes[2], QVariantList{"second"});
    }

    void aGeoPackageAnswersAsGdalDoes() {
        const std::string path = newPath(".gpkg");
        writeParcels(path);
        open(path);
        QCOMPARE(m_trees->geometryType(), GeometryType::Polygon);
        QCOMPARE(m_trees->spatialReference().wkid(), 25833);
        // The last of the 20 columns starts at 381900, and its triangle is 90 wide.
        QCOMPARE(m_trees->extent().xMax(), 381990.0);

        // Its corner lies in the box of a triangle, and misses the triangle.
        const Envelope area(380280, 5935280, 381050, 5935650, utm());
        // The word belongs to SQL, so the field has to be quoted here and in the clause for GDAL.
        Query query = where("\"group\" < 3");
        query.setGeometry(area);
        query.setOrderByFields({{"fid", OrderByFieldsAscending}});
        const Ids expected = idsByGdal(path, "\"group\" < 3", area);
        // Keeps the comparison from passing with two empty or nearly empty lists.
        QVERIFY(expected.size() > 10);
        QCOMPARE(m_trees->queryIdsAndWait(query), expected);
        query.setOrderByFields({});
        query.setOutStatistics({{StatisticsTypeCount, "group", "n"}});
        // The count goes another way than the list of ids, and has to respect both the clause and
        // the exact shape too.
        QCOMPARE(column(*resultOf(*m_trees, query), "n"), QVariantList{expected.size()});

        const qint64 copy = m_trees->addFeature(m_trees->feature(expected[0]));
        m_survey.reset();
        // GDAL searches through the spatial index of the file, so the new row must have been
        // entered there. Its id is the highest and comes last.
        QCOMPARE(idsByGdal(path, "\"group\" < 3", area), expected + Ids{copy});
    }

    void aGeoPackageKeepsAnOutlineFromAnUnfinishedSketch() {
        const std::string path = newPath(".gpkg");
        writeParcels(path);
        open(path);
        const Geometry outline = m_trees->feature(1)->geometry();
        // Two corners make no area. Stored as they are, they would replace a good outline by
        // nothing.
        Polygon sketch(utm());
        sketch.startPath(380000, 5935000);
        sketch.lineTo(380100, 5935000);
        Feature change(sketch, {});
        expectRefusal("three corners");
        QVERIFY(!m_trees->updateFeature(1, &change));
        QVERIFY(m_trees->feature(1)->geometry() == outline);
    }

    void aGeoPackagesTimesAreOrderedAsMoments() {
        const Testing::Time_zone here("Asia/Taipei");
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('visits', 'attributes');
            create table visits (id INTEGER PRIMARY KEY, seen DATETIME);
            insert into visits values (1, '2026-06-01T08:00:00+02:00'),
                (2, '2026-06-01T06:30:00Z'), (3, '2026-06-01T09:00:00+02:00'),
                (4, '31/12/2026'), -- as some people type it: no date
                (5, '2026-06-01T14:45:00.000'))"); // on the clock, as GDAL writes it
        open(path);
        Query query;
        query.setOrderByFields({{"seen", OrderByFieldsDescending}});
        // In UTC the rows are at 6:00, 6:30, 7:00 and, for the last one, 6:45, as Taipei is eight
        // hours ahead. By their texts they would come in another order. The one that is no date
        // stands at the later end.
        QCOMPARE(m_trees->queryIdsAndWait(query), Ids({4, 3, 5, 2, 1}));
        query.setOrderByFields({});
        query.setOutStatistics(
            {{StatisticsTypeMin, "seen", "first"}, {StatisticsTypeMax, "seen", "last"}});
        const auto ends = resultOf(*m_trees, query);
        const QDateTime day(QDate(2026, 6, 1), {}, Qt::UTC);
        // 8:00 at two hours ahead of UTC is 6:00. The row that is no date is left out of both the
        // first and the last.
        QCOMPARE(column(*ends, "first")[0], day.addSecs(6 * 3600).toMSecsSinceEpoch());
        QCOMPARE(column(*ends, "last")[0], day.addSecs(7 * 3600).toMSecsSinceEpoch());
    }

    void statisticsTakeATextForNoOtherNumber() {
        const std::string path = newPath(".gpkg");
        Testing::write_geopackage(path, R"(
            insert into gpkg_contents (table_name, data_type) values ('trees', 'attributes');
            create table trees (id INTEGER PRIMARY KEY, age INTEGER, height TEXT);
            insert into trees values (1, 4, '4'), (2, '3,5', '3,5'), (3, 2, '2'))");
        open(path);
        // Only 4 and 2 count as numbers. SQLite would read '3,5' as 3 and make the sum 9. The
        // variance is 1 + 1 divided by one less than the count.
        const std::pair<StatisticsType, double> cases[] = {
            {StatisticsTypeSum, 6}, {StatisticsTypeAverage, 3},  {StatisticsTypeMin, 2},
            {StatisticsTypeMax, 4}, {StatisticsTypeVariance, 2}, {StatisticsTypeCount, 2}};
        for (const auto& [type, expected] : cases) {
            Query query;
            query.setOutStatistics({{type, "age", "of numbers"}, {type, "height", "of texts"}});
            const auto result = resultOf(*m_trees, query);
            QCOMPARE(column(*result, "of numbers"), QVariantList{expected});
            // The count is not compared for the texts, as a text can be counted without being a
            // number.
            if (type != StatisticsTypeCount)
                QCOMPARE(column(*result, "of texts")[0].toDouble(), expected);
        }
    }

    void aFullDiskIsTheReasonOfARefusedPhoto() {
        const GeodatabaseAttachment photo("photo", "a.jpg", "image/jpeg");
        // Refuses from the first write on, for as long as this object lives. It has to be made
        // after the photo and before the call.
        const Testing::Full_disk disk(0);
        expectRefusal("disk is full");
        // Calls the store directly to see the text of the error: SQLite's own reason has to follow
        // the general sentence.
        QCOMPARE(Attachment_store::add_attachment(m_trees->dataSource(), 1, &photo)
                     .error()
                     .description(),
                 "There was an unknown error adding the attachment. database or disk is full");
    }

    void aFullDiskIsTheReasonOfARefusedFeature() {
        QString reason;
        connect(m_trees, &FeatureTable::editRefused, [&](const QString& text) { reason = text; });
        // Lets the disk fill up one write later in each round, so that each step of adding a row
        // is once the one that fails. It ends with the round in which nothing was refused.
        for (int writes = 0;; ++writes) {
            Feature last(Point(1, 2, utm()), {{"Name", "last"}});
            const Testing::Full_disk disk(writes);
            const qint64 id = m_trees->addFeature(&last);
            if (!disk.has_refused())
                break;
            // A refused write need not make the edit fail. When the edit does fail, the reason
            // must name the disk.
            if (id == -1)
                QVERIFY2(reason.contains("disk is full"), qPrintable(reason));
        }
    }

    void editsSurviveBeingKilled() {
        const std::string path = m_survey->path().toStdString();
        // Closed before the fork, because a connection of SQLite must not be carried over into a
        // child process.
        m_survey.reset();
        const pid_t child = fork();
        if (child == 0) {
            open(path);
            const qint64 id =
                m_trees->addFeature(new Feature(Point(1, 2, utm()), {{"Name", "last"}}));
            m_trees->updateFeature(id, new Feature(Point(3, 4, utm()), {}));
            m_trees->deleteFeature(6);
            m_trees->addAttachment(
                id, new GeodatabaseAttachment(QByteArray("photo"), "a.jpg", "image/jpeg"));
            // This signal cannot be caught, so no destructor runs and nothing is written on the
            // way out. What the parent finds is what each edit had already put on the disk.
            raise(SIGKILL);
        }
        waitpid(child, nullptr, 0);
        open(path);
        const Owned added(m_trees->addedFeatures()->next());
        // The row was added at 1 and then moved to 3, so both edits have come through and in their
        // order.
        QVERIFY(std::abs(Point(added->geometry()).x() - 3) < 0.01);
        QCOMPARE(m_trees->deletedFeatures(), Ids({6}));
        const QVariantMap photo =
            Attachment_store::added_attachments(m_trees->dataSource()).value(0);
        // The photo has to hang on the row that was added in the same run, by the id that the row
        // has kept.
        QCOMPARE(photo["REL_OBJECTID"], added->uniqueId());
        QCOMPARE(Attachment_store::retrieve_existing_attachment(
                     m_trees->dataSource(), added->uniqueId(), photo["ATTACHMENTID"].toLongLong())
                     ->data(),
                 "photo");
    }

    void aCopyOfTheOpenFileAloneHasTheEdits() {
        const QString path = m_survey->path(),
                      copy = QString::fromStdString(newPath(".geodatabase"));
        // SQLite puts edits into the log first. A log that is empty or missing, which has the size
        // 0 as well, means that the file holds everything by itself.
        const auto isWhole = [&] { return QFileInfo(path + "-wal").size() == 0; };
        QTRY_VERIFY(isWhole());
        const qint64 id = m_trees->addFeature(m_trees->feature(1));
        // A query that is still being read keeps the edit waiting, and not the other way round.
        std::optional rows(m_trees->dataSource()->query(Core_gdb::Query_filter()));
        QVERIFY(rows->next());
        QVERIFY(m_trees->deleteFeature(2));
        // The edit went through at once, but its log cannot be merged while the reader may still
        // need the former state.
        QVERIFY(!m_survey->featureCache()->merge_log());
        // Ends the reader. From here on the merge has to happen by itself.
        rows.reset();
        QTRY_VERIFY(isWhole());
        // Copies the file alone, without its log, as somebody would who sends it on.
        QVERIFY(QFile::copy(path, copy));
        open(copy.toStdString());
        QVERIFY(m_trees->checkFeatureExists(id));
        QVERIFY(!m_trees->checkFeatureExists(2));
    }

    // Each merge waits for the disk, and a timer that goes on takes power.
    void aTrackIsMergedNowAndThen() {
        const auto isWhole = [path = m_survey->path()] {
            return QFileInfo(path + "-wal").size() == 0;
        };
        QElapsedTimer sinceEdit;
        // Goes round until an edit is merged within two seconds. The next edit then follows right
        // upon a merge, which is the state that the rest of the test needs.
        do {
            QTRY_VERIFY_WITH_TIMEOUT(isWhole(), 20000);
            sinceEdit.start();
            m_trees->addFeature(m_trees->feature(1));
            QTRY_VERIFY_WITH_TIMEOUT(isWhole(), 20000);
        } while (sinceEdit.elapsed() > 2000);
        m_trees->addFeature(m_trees->feature(1));
        QTest::qWait(1200);
        // So soon after the last merge the edit has to wait, and shares the next one with whatever
        // else comes in.
        QVERIFY(!isWhole());
        QTRY_VERIFY_WITH_TIMEOUT(isWhole(), 20000);
        const QList<QTimer*> timers = m_survey->findChildren<QTimer*>();
        QCOMPARE(timers.size(), 1);
        // The one timer must have stopped once there is nothing left to merge.
        QVERIFY(!timers[0]->isActive());
    }

    void aCopiedFeatureKeepsItsBlobs() {
        const std::string package = newPath(".gpkg");
        writeParcels(package);
        const Geodatabase parcels(QString::fromStdString(package));
        const Core_gdb::Blob sketch{1, 2, 3};
        // The same test for both kinds of file. The second geodatabase is held by the test, so its
        // table lives as long as that.
        for (const auto& [table, field] : {std::pair(m_trees, "Sketch"),
                                           {parcels.geodatabaseFeatureTables().value(0), "scan"}}) {
            Core_cache::Data_source& source = *table->dataSource();
            source.update_row(1, {{field, sketch}});
            const std::array ids{std::int64_t(table->addFeature(table->feature(1)))};
            // Looks the bytes up by the id of the new row and below the feature, so that what was
            // really stored is compared.
            auto copy = source.query({field, source.get_row_id_where_clause(ids)});
            QVERIFY(copy.next());
            QCOMPARE(copy[field].as<Core_gdb::Blob>(), sketch);
        }
    }

    // As when a page of an app goes, and the script has not collected its table yet.
    void aTableThatOutlivesItsGeodatabaseKeepsTheFileWhole() {
        const QString path = m_survey->path();
        // Not one of the geodatabase's own tables but an object of the test, which stays when the
        // geodatabase goes.
        GeodatabaseFeatureTable table;
        table.setGeodatabaseWithLayerName(m_survey.get(), "Trees");
        const auto isWhole = [&] { return QFileInfo(path + "-wal").size() == 0; };
        QVERIFY(table.deleteFeature(1));
        m_survey.reset();
        // Without waiting: closing the geodatabase merges the log even though this table still has
        // the file.
        QVERIFY(isWhole());
        // The table goes on working, and nobody else is left to care for the log, so this edit has
        // to be merged on its account.
        QVERIFY(table.deleteFeature(2));
        QVERIFY(!isWhole());
        QTRY_VERIFY(isWhole());
    }

    void aQueryKeepsAFileFromBeingWholeOnlyWhileItIsRead() {
        QVERIFY(m_trees->deleteFeature(1));
        // Tells the main thread that the first row has been read, so that the edit surely falls
        // into the time of the query.
        std::promise<void> reading;
        const auto reader = std::async([&] {
            auto rows = m_trees->dataSource()->query(Core_gdb::Query_filter());
            rows.next();
            reading.set_value();
            // Keeps the query open for a while after that. It ends with the function, when its
            // rows are destroyed.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        });
        reading.get_future().wait();
        QVERIFY(m_trees->deleteFeature(2));
        // Has to wait for the reader instead of giving up. An empty text means that it went well.
        QCOMPARE(m_survey->finishFile(), QString());
        QCOMPARE(QFileInfo(m_survey->path() + "-wal").size(), 0);
    }

    void aFileThatCannotBeFinishedSaysSo() {
        QVERIFY(m_trees->deleteFeature(1));
        {
            const Testing::Full_disk disk(0);
            const QString trouble = m_survey->finishFile();
            // The message has to give the reason and the file that must not be left behind when
            // the other is copied.
            QVERIFY2(trouble.contains("disk is full"), qPrintable(trouble));
            QVERIFY2(trouble.contains(m_survey->path() + "-wal"), qPrintable(trouble));
        }
        // The failure is not final: with room on the disk the same call completes the file.
        QCOMPARE(m_survey->finishFile(), QString());
        QCOMPARE(QFileInfo(m_survey->path() + "-wal").size(), 0);
    }

    // The last byte was taken when the app was closed. A log would take more.
    void aFullDiskKeepsNoFileFromBeingRead() {
        const std::string path = m_survey->path().toStdString();
        m_survey.reset();
        {
            const Testing::Full_disk disk(0);
            // Opening and reading must get by without writing, although the disk refuses it from
            // the first write.
            open(path);
            QVERIFY(m_trees->checkFeatureExists(1));
        }
        // Now there is room again, and a table that was opened on a full disk can still be edited.
        QVERIFY(m_trees->deleteFeature(1));
        QCOMPARE(m_survey->finishFile(), QString());
    }

    void closingDuringQueriesIsHarmless() {
        // Several rounds, because the moment at which the closing meets the queries differs from
        // one to the next.
        for (int round = 0; round < 10; ++round) {
            m_trees->queryFeatures({});
            m_trees->queryIds({});
            m_trees->retrieveAttachment(1, 1);
            QCoreApplication::processEvents();
            QVERIFY(m_trees->addFeature(m_trees->feature(1)) != -1);
            // Opens the file again and closes the former geodatabase with its three requests still
            // under way. Their answers must not reach a table that is gone.
            open(m_survey->path().toStdString());
        }
        // The six trees and one from each round.
        QCOMPARE(m_trees->numberOfFeatures(), 16);
    }

    void anEndlessQueryEndsWithItsTable() {
        Query endless;
        // The recursion has no end, so its maximum is never reached and the query runs until it is
        // stopped.
        endless.setWhere("(WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) "
                         "SELECT max(i) FROM n) > 0");
        const QSignalSpy failures(m_trees, &FeatureTable::queryFeaturesError);
        m_trees->queryFeatures(endless);
        QTest::qWait(100);
        // Makes sure that the query is still running and has not failed at once for some other
        // reason.
        QCOMPARE(failures.size(), 0);
        // Ends the running query, which then reports a reason of its own and not just silence.
        m_survey->endTables();
        QTRY_COMPARE(failures.size(), 1);
        QCOMPARE(failures[0][0].toString(),
                 "The geodatabase was closed before the query had ended.");

        // A script declares tables of its own. The edit can only be merged without a reader.
        open(m_survey->path().toStdString());
        GeodatabaseFeatureTable declared;
        declared.setGeodatabaseWithLayerName(m_survey.get(), m_trees->featureServiceLayerName());
        declared.queryFeatures(endless);
        QTest::qWait(100);
        m_trees->addFeature(m_trees->feature(1));
        // Reaches the declared table, which the geodatabase does not own. Its query would
        // otherwise keep the log from being merged.
        emit m_survey->stopQueries();
        QCOMPARE(m_survey->finishFile(), QString());
        QCOMPARE(QFileInfo(m_survey->path() + "-wal").size(), 0);

        m_trees->queryFeatures(endless);
        QTest::qWait(100);
        m_survey.reset(); // or this program would not end
    }

    void anAttachmentIsAFileThatStaysInItsFolder() {
        QImage picture(2, 2, QImage::Format_RGB32);
        picture.fill(Qt::red);
        // The name tries to leave the folder and no type is given. The bytes are those of a PNG,
        // made from the picture.
        GeodatabaseAttachment photo(picture, "../a.png", "");
        QVERIFY(photo.data().startsWith("\x89PNG"));
        const QString folder = QString::fromStdString(m_folder.path());
        // Null means that nothing was saved. The permission to overwrite does not help a name that
        // leads elsewhere.
        QVERIFY(photo.saveToFile(folder, true).isNull());
        photo.setName(".a.png");
        // The leading dot would hide the file, so it is left out of the name.
        QCOMPARE(photo.saveToFile(folder, false), folder + "/a.png");
        // There is such a file now, and it may not be overwritten.
        QVERIFY(photo.saveToFile(folder, false).isNull());

        // SQLite would write the log of a former database into the new one.
        const QString log = folder + "/a.png-wal";
        QVERIFY(FileUtility::writeFile(log, "\x37\x7f\x06\x82"));
        // Replaces the picture, and what lies beside it under the name of a log must go with the
        // old file.
        QCOMPARE(photo.saveToFile(folder, true), folder + "/a.png");
        QVERIFY(!QFile::exists(log));
    }

    void aServicesReplyBecomesAResult() {
        // The first of the features is empty and has neither a shape nor values.
        const std::unique_ptr<FeatureResult> result(FeatureResult::create(QString(R"({
            "fields": [{"name": "A", "type": "vorlFieldTypeOID"}], "objectIds": [8],
            "spatialReference": {"wkid": 4326},
            "features": [{}, {"attributes": {"A": 5}, "geometry": {"x": 1, "y": 2}},
                         {"attributes": {"A": 6}}]})"),
                                                                          1));
        auto* const rows = static_cast<FeatureQueryIterator*>(result->iterator());
        QCOMPARE(result->featureCount(), 2);
        // The point names no reference of its own and takes that of the whole reply. Peeking
        // leaves the iterator where it is, so the next line still gets the same row.
        QCOMPARE(rows->peekNext()->geometry().spatialReference().wkid(), 4326);
        QCOMPARE(rows->next()->uniqueId(), 5);
        QCOMPARE(rows->next()->uniqueId(), 8);
    }
};

// Runs without a display, but with the event loop that signals, timers and the waiting macros
// need.
QTEST_GUILESS_MAIN(TestGeodatabaseTables)
#include "tst_geodatabase_tables.moc"
