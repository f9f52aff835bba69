// A delta of 100,000 points, half of them new, applied to an indexed table of as many, beside
// GDAL's upsert of the same into a GeoPackage, which keeps no history. And "has it edits?" over a
// million unedited rows, beside one scan of an index.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geometry/model/point.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <gdal.h>
#include <ogr_api.h>

#include <random>

namespace {

using namespace Vorl_runtimecore;
using namespace Geodatabase;

constexpr int delta_rows = 100'000;

// The service's edits move a point by a few metres.
Geometry::Point_2D place_of(int key, int version) {
    // Keys fill rows of 400 points, a thousandth of a degree apart. Key 50,001 is at 13.001,
    // 53.125 in version 0 and at 13.0011, 53.125 in version 1.
    return {13 + key % 400 * 1e-3 + version * 1e-4, 53 + key / 400 * 1e-3};
}

std::string name_of(int key, int version) {
    return "well " + std::to_string(key) + ", version " + std::to_string(version);
}

// The key alone decides the Guid, so a row has the same one in the table, in the delta and in both
// packages, and can be matched by it. The seed is key + 1 because this generator treats a seed of
// 0 as 1, which would give keys 0 and 1 the same Guid.
Guid guid_of(int key) {
    std::minstd_rand random(key + 1);
    Guid guid;
    for (std::uint8_t& byte : guid)
        byte = std::uint8_t(random() >> 8);
    return guid;
}

// The table has version 0, and the delta version 1 of its second half and of as many rows more.
int first_key(int version) {
    // Version 0 has the keys 0 to 99,999 and version 1 those from 50,000 to 149,999, so 50,000
    // rows are changed and 50,000 are new.
    return version * delta_rows / 2;
}

// Writes either side of the exchange. Only version 0, the table to be updated, tracks its changes
// and has a spatial index; the delta's table is plain. The definition is returned because the
// delta's catalog has to describe the table it changes.
Table_definition write_wells(Database& database, const std::string& name, int version) {
    Table_definition definition;
    definition.set_name(name);
    definition.set_change_tracked(version == 0);
    definition.add_field({"Id", Value_type::object_id});
    definition.add_field({"GlobalID", Value_type::global_id});
    definition.add_field({"Name", Value_type::string});
    definition.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POINT, Geometry::Spatial_reference::WGS_1984});
    if (version == 0)
        definition.add_index({"", Index_definition::Index_type::spatial, "Shape"});
    // One transaction for all the rows, since a commit for each would take far longer.
    const auto transaction = database.start_transaction();
    const auto table = database.create(definition);
    for (int key = first_key(version); key < first_key(version) + delta_rows; ++key)
        table->insert({{"GlobalID", guid_of(key)},
                       {"Name", name_of(key, version)},
                       {"Shape", std::make_shared<Geometry::Point>(place_of(key, version))}},
                      true);
    transaction->commit();
    return definition;
}

void apply_delta_ours(benchmark::State& state) {
    const Testing::Temporary_folder folder;
    const auto replica =
        Database::create_database(folder.file("replica"), Create_option::fail_existing);
    const Table_definition wells = write_wells(*replica, "wells", 0);
    // The replica is registered after the table is filled, so the first 100,000 rows are what it
    // starts from and not edits of its own.
    replica->create_local_replica("service", Sync_model::per_replica);

    const auto delta =
        Database::create_database(folder.file("delta"), Create_option::fail_existing);
    Catalog_delta_dataset catalog;
    catalog.create_delta_dataset_tables(delta);
    // Ties the delta to this replica by its id, which exists only once the replica has been
    // registered.
    catalog.create_data_changes_item(replica->get_sync_replica_info().replica_id, 1);
    write_wells(*delta, "T_1_updates", 1);
    // The catalog must name the table just as write_wells created it. New and changed rows alike
    // are sent as updates, so the sync has to tell them apart by itself.
    catalog.create_delta_table_item(
        catalog.create_changes_dataset_item(wells, 0, 1, DataChangesDatasets_type::feature_class),
        "T_1_updates", DataChangesDelta_type::updates);

    for (auto _ : state)
        replica->sync_replica_database(delta);
    // 100,000 rows and the 50,000 new ones make 150,000. The test comes after the loop and so
    // costs no measured time.
    if (replica->open<Table>("wells")->get_row_count() != delta_rows * 3 / 2)
        state.SkipWithError("rows are missing");
}

// Writes each byte as two letters from A to P, one for each half: 47, which is 2 × 16 + 15,
// becomes "CP".
std::string guid_text(int key) {
    std::string text;
    for (const std::uint8_t byte : guid_of(key))
        text += {char('A' + byte / 16), char('A' + byte % 16)};
    return text;
}

void write_package(const std::string& path, int version) {
    GDALDatasetH package =
        GDALCreate(GDALGetDriverByName("GPKG"), path.c_str(), 0, 0, 0, GDT_Unknown, nullptr);
    OGRLayerH layer = GDALDatasetCreateLayer(package, "wells", nullptr, wkbPoint, nullptr);
    for (const char* name : {"GlobalID", "Name"}) {
        OGRFieldDefnH field = OGR_Fld_Create(name, OFTString);
        // Makes GlobalID unique, which is what lets the upsert find the row to replace. It has to
        // be set before the field is created from this definition.
        OGR_Fld_SetUnique(field, name[0] == 'G');
        OGR_L_CreateField(layer, field, true);
        OGR_Fld_Destroy(field);
    }
    GDALDatasetStartTransaction(package, false);
    for (int key = first_key(version); key < first_key(version) + delta_rows; ++key) {
        OGRFeatureH feature = OGR_F_Create(OGR_L_GetLayerDefn(layer));
        OGRGeometryH point = OGR_G_CreateGeometry(wkbPoint);
        OGR_G_SetPoint_2D(point, 0, place_of(key, version).x, place_of(key, version).y);
        // The feature takes over the point, so destroying the feature frees both.
        OGR_F_SetGeometryDirectly(feature, point);
        // The numbers 0 and 1 follow the order in which the fields were created above.
        OGR_F_SetFieldString(feature, 0, guid_text(key).c_str());
        OGR_F_SetFieldString(feature, 1, name_of(key, version).c_str());
        if (OGR_L_CreateFeature(layer, feature) != OGRERR_NONE)
            throw std::runtime_error("cannot write a feature");
        OGR_F_Destroy(feature);
    }
    GDALDatasetCommitTransaction(package);
    GDALClose(package);
}

void apply_delta_gdal(benchmark::State& state) {
    GDALAllRegister();
    const Testing::Temporary_folder folder;
    const std::string replica_path = folder.file("replica.gpkg"),
                      delta_path = folder.file("delta.gpkg");
    write_package(replica_path, 0);
    write_package(delta_path, 1);
    // Opening and closing are part of the time, because GDAL may put off work until a dataset is
    // closed. In apply_delta_ours both databases are open beforehand.
    for (auto _ : state) {
        GDALDatasetH delta =
            GDALOpenEx(delta_path.c_str(), GDAL_OF_VECTOR, nullptr, nullptr, nullptr);
        GDALDatasetH replica = GDALOpenEx(replica_path.c_str(), GDAL_OF_VECTOR | GDAL_OF_UPDATE,
                                          nullptr, nullptr, nullptr);
        OGRLayerH source = GDALDatasetGetLayer(delta, 0), target = GDALDatasetGetLayer(replica, 0);
        GDALDatasetStartTransaction(replica, false);
        // Ends when the layer returns null. Each feature read belongs to the caller, so both it
        // and its copy are destroyed in the loop.
        while (OGRFeatureH sent = OGR_L_GetNextFeature(source)) {
            OGRFeatureH feature = OGR_F_Create(OGR_L_GetLayerDefn(target));
            // The copy takes the geometry and the fields but not the feature id, so GlobalID
            // decides which row is replaced. The ids would not do, as both packages number their
            // rows from the start.
            if (OGR_F_SetFrom(feature, sent, true) != OGRERR_NONE ||
                OGR_L_UpsertFeature(target, feature) != OGRERR_NONE)
                throw std::runtime_error("cannot upsert a feature");
            OGR_F_Destroy(feature);
            OGR_F_Destroy(sent);
        }
        GDALDatasetCommitTransaction(replica);
        GDALClose(replica);
        GDALClose(delta);
    }
}

Database& unedited_million() {
    // Constructed before the database and therefore destroyed after it.
    static const Testing::Temporary_folder folder;
    static const auto database = [] {
        auto made = Database::create_database(folder.file("million"), Create_option::fail_existing);
        Table_definition definition;
        definition.set_name("t");
        definition.set_change_tracked(true);
        definition.add_field({"Id", Value_type::object_id});
        definition.add_field({"Name", Value_type::string});
        made->create(definition);
        // The recursive query counts from 1 to 1,000,000 and stops at its limit. Each name is 100
        // zeros, the hex form of 50 zero bytes, which gives the rows some width. Plain SQL fills
        // the table in one statement instead of a million inserts.
        made->execute_sql_(
            "with n(i) as (select 1 union all select i + 1 from n limit 1000000)"
            " insert into t (Id, Name, gdb_from_date) select i, hex(zeroblob(50)), 2451545 from n");
        // Comes after the rows, so that they do not count as edits; has_edits_ours reports an
        // error if they do.
        made->create_local_replica("service", Sync_model::per_replica);
        return made;
    }();
    return *database;
}

void has_edits_ours(benchmark::State& state) {
    // The database is built and the table opened before the loop, so only the question itself is
    // timed.
    const auto table = unedited_million().open<Table>("t");
    for (auto _ : state) {
        if (table->has_changes())
            state.SkipWithError("there are no edits");
    }
}

void has_edits_index_scan(benchmark::State& state) {
    // The yardstick uses the same database through its own SQL connection, so both read the same
    // rows.
    Sqlite_rs::Connection& sql = unedited_million().get_connection_().connection();
    for (auto _ : state)
        sql.run("select Id from t where gdb_to_date < 0");
}

// One iteration only: a second would find the new rows already there and measure a different task.
// The same holds for GDAL below.
BENCHMARK(apply_delta_ours)->Name("apply_delta/ours")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(apply_delta_gdal)->Name("apply_delta/gdal")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(has_edits_ours)->Name("has_edits/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(has_edits_index_scan)->Name("has_edits/index_scan")->Unit(benchmark::kMillisecond);

} // namespace
