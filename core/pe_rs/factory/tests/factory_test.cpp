/*
 * Tests of the factory, which makes objects from codes, macros, names and texts and finds the code
 * of an object again. The first tests compare single results with literal values: texts, statuses,
 * error numbers, extents and renumberings. The tests of Built_in_definitions instead walk the
 * records of the database with id pe_database_id(0), or the row tables, and send them through the
 * factory and back. No test sets the factory up: the first call does that, and one test tears it
 * down repeatedly to make that first call happen again.
 */
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"

#include <gtest/gtest.h>
#include <latch>
#include <thread>

namespace {

TEST(Factory, builds_a_projected_system_with_all_its_parts) {
    const pe_object_ptr utm(pe_factory_coordsys(32633));
    char text[PE_BUFFER_MAX];
    // The adjacent literals join into one string without breaks, so the expected text is a single
    // line. The comparison covers the order of the parameters and the form of the numbers too,
    // such as 500000.0.
    EXPECT_STREQ(pe_object_to_string(utm.get(), text),
                 R"(PROJCS["WGS_1984_UTM_Zone_33N",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",)"
                 R"(SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],)"
                 R"(UNIT["Degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],)"
                 R"(PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],)"
                 R"(PARAMETER["Central_Meridian",15.0],PARAMETER["Scale_Factor",0.9996],)"
                 R"(PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])");
    EXPECT_STREQ(utm->auth_name, "EPSG");
    EXPECT_STREQ(utm->auth_version, "8.2.6");
    // 0 is the result for an object that agrees with its code; the test of equal objects below
    // gets 1 for a wrong datum.
    EXPECT_EQ(pe_factory_code_validate(utm.get()), 0);

    const pe_object_ptr nadcon(pe_factory_geogtran(1241));
    EXPECT_STREQ(pe_geogtran_parameters_ptr(nadcon.get())[PE_SLOT_DATASET]->name, "Dataset_conus");
}

TEST(Factory, takes_codes_macros_names_and_texts) {
    // Type 0 leaves the kind of object to the text. That is enough for a macro, for a text with a
    // keyword and for 102100, while 5, 4326 and a bare name give errors 225, 226 and 463. Code -1
    // alone does not mean failure: the prime meridian read from its text has it too, with
    // PE_STATUS_STRING. Nor does error 0 mean success: 103999 gives code -1 and status 0 without
    // an error number.
    const struct {
        int type;
        const char* text;
        int code, status, error;
    } cases[] = {
        {PE_TYPE_GEOGCS, "4326", 4326, PE_STATUS_CODE, 0},
        {0, "102100", 3857, PE_STATUS_CODECHANGE, 0},
        {PE_TYPE_PROJCS, "2983", 2983, PE_STATUS_DEAD, 0},
        {PE_TYPE_GEOGTRAN, "108190", 108190, PE_STATUS_CODE, 0},
        {PE_TYPE_UNIT, "9102", 9102, PE_STATUS_CODE, 0},
        {PE_TYPE_HVDATUM, "5103", 5103, PE_STATUS_CODE, 0},
        {0, "  pe_gcs_wgs_1984", 4326, PE_STATUS_CODE, 0},
        {0, "PE_U_MINUTE", 9103, PE_STATUS_CODE, 0},
        {0, "PE_PRJ_TRANSVERSE_MERCATOR", 43006, PE_STATUS_CODE, 0},
        {PE_TYPE_COORDSYS, "WGS 84 / UTM zone 33N", 32633, PE_STATUS_CODE, 0},
        {PE_TYPE_GEOGCS, "gcs wgs 1984", 4326, PE_STATUS_CODE, 0},
        {0, "PRIMEM [\"Greenwich\",0]", -1, PE_STATUS_STRING, 0},
        {PE_TYPE_PROJCS, "103999", -1, 0, 0},
        {PE_TYPE_GEOGCS, "1000", -1, 0, 201},
        {PE_TYPE_GEOXYZCS, "4326", -1, 0, 201},
        {0, "5", -1, 0, 225},
        {0, "4326", -1, 0, 226},
        {0, "PE_GCS_NOWHERE", -1, 0, 227},
        {PE_TYPE_PROJCS, "PE_GCS_WGS_1984", -1, 0, 228},
        {0, " ", -1, 0, 456},
        {0, "GCS_WGS_1984", -1, 0, 463},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // A new record for each row, so that no error number carries over from the row before.
        pe_err_t err;
        const pe_object_ptr object(
            pe_factory_object_from_string_by_type_errext(c.type, c.text, &err));
        EXPECT_EQ(pe_object_code(object.get()), c.code);
        EXPECT_EQ(pe_object_status(object.get()), c.status);
        EXPECT_EQ(err.number, c.error);
    }
}

TEST(Factory, gives_a_code_only_to_an_equal_object) {
    // Both systems get the same name, prime meridian and unit. Only the datum differs, so a lookup
    // that went by the name would give 4326 to both.
    const auto wgs84_on = [](int datum) {
        return pe_object_ptr(pe_geogcs_new("GCS_WGS_1984", pe_factory_datum(datum),
                                           pe_primem_new("Greenwich", 0),
                                           pe_factory_angunit(9102)));
    };
    const pe_object_ptr right = wgs84_on(6326), wrong = wgs84_on(6269);
    EXPECT_EQ(pe_authority_authcode(pe_factory_authority(right.get())), 4326);
    EXPECT_EQ(pe_factory_code_validate(wrong.get()), 1);
    // Read after the validation, which must not leave a code in an object that it turned down.
    EXPECT_EQ(wrong->code, 0);

    const pe_object_ptr metre(pe_linunit_new("meter", 1));
    // The temporary pointer lives to the end of the full expression, so the area unit still exists
    // while its code is read.
    EXPECT_EQ(pe_object_code(pe_object_ptr(pe_factory_linunit_to_areaunit(metre.get())).get()),
              109404);
}

// As ogr2ogr 3.6 writes them beside a shapefile.
TEST(Factory, knows_the_systems_of_prj_files) {
    // The literals are cut at a fixed width, even inside words, and join without a gap; a space
    // added at a cut would change a name or number. The parallels are rounded to 13 decimals, as
    // in 41.0333333333333, and the code must be found all the same.
    const std::pair<int, const char*> cases[] = {
        {2263,
         R"(PROJCS["NAD_1983_StatePlane_New_York_Long_Island_FIPS_3104_Feet",GEOGCS["GCS_North_A)"
         R"(merican_1983",DATUM["D_North_American_1983",SPHEROID["GRS_1980",6378137.0,298.257222)"
         R"(101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Lambert)"
         R"(_Conformal_Conic"],PARAMETER["False_Easting",984250.0],PARAMETER["False_Northing",0.)"
         R"(0],PARAMETER["Central_Meridian",-74.0],PARAMETER["Standard_Parallel_1",41.0333333333)"
         R"(333],PARAMETER["Standard_Parallel_2",40.6666666666667],PARAMETER["Latitude_Of_Origin)"
         R"(",40.1666666666667],UNIT["US survey foot",0.304800609601219]])"},
        {32407,
         R"(PROJCS["WGS_72BE_UTM_zone_7N",GEOGCS["GCS_WGS_1972_BE",DATUM["D_WGS_1972_BE",SPHEROI)"
         R"(D["WGS_1972",6378135.0,298.26]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.017453292519)"
         R"(9433]],PROJECTION["Transverse_Mercator"],PARAMETER["False_Easting",500000.0],PARAMET)"
         R"(ER["False_Northing",0.0],PARAMETER["Central_Meridian",-141.0],PARAMETER["Scale_Facto)"
         R"(r",0.9996],PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])"},
    };
    for (const auto& [code, text] : cases)
        EXPECT_EQ(pe_factory_code(pe_object_ptr(pe_coordsys_from_string(text)).get()), code);
}

TEST(Factory, counts_a_grid_from_its_own_prime_meridian) {
    // Each pair holds a grid counted from a local prime meridian and its counterpart counted from
    // Greenwich.
    for (const auto& [local, greenwich] :
         {std::pair(26591, 3003), {26592, 3004}, {21100, 3001}, {25700, 3002}}) {
        const pe_object_ptr systems[] = {pe_object_ptr(pe_factory_projcs(local)),
                                         pe_object_ptr(pe_factory_projcs(greenwich))};
        // The central meridian as seen from Greenwich: the longitude of the prime meridian plus
        // the parameter. A prime meridian at 12.5 and a parameter of -3.5 would give 9, the same
        // as Greenwich with a parameter of 9.
        const auto meridian = [](const pe_object_ptr& system) {
            const pe_object_t* geogcs = pe_projcs_geogcs(system.get());
            return pe_primem_longitude(pe_geogcs_primem(geogcs)) +
                   pe_parameter_value(
                       pe_projcs_parameters_ptr(system.get())[PE_SLOT_CENTRAL_MERIDIAN]);
        };
        // The sum of two rounded numbers need not equal the single one to the last bit, hence the
        // tolerance.
        EXPECT_NEAR(meridian(systems[0]), meridian(systems[1]), 1e-12) << local;
    }
}

TEST(Factory, describes_its_definitions) {
    char text[3 * PE_DESCRIPTION_MAX];
    pe_factory_description(PE_TYPE_COORDSYS, 32633, text);
    EXPECT_STREQ(text, "WGS 84 / UTM zone 33N");
    pe_factory_description(PE_TYPE_GEOGCS, 4326, text);
    EXPECT_STREQ(text, "WGS 84");
    // 4326 is a geographic system, so asking for it as a projected one fails. The buffer still
    // holds "WGS 84" from the call before, and the next check shows that a failure empties it.
    EXPECT_EQ(pe_factory_description(PE_TYPE_PROJCS, 4326, text), -1);
    EXPECT_STREQ(text, "");

    const pe_object_ptr metadata(pe_factory_metadata(PE_TYPE_PROJCS, 32633));
    const pe_gcs_extent_t& extent = *pe_metadata_gcs_extent_ptr(metadata.get());
    // West, south, east and north in degrees: zone 33 spans 12 to 18 around its central meridian
    // of 15.
    EXPECT_EQ(std::tuple(extent.llon, extent.slat, extent.rlon, extent.nlat),
              std::tuple(12, 0, 18, 84));
    // Compared as a whole, 0x80 + 0x08 + 0x02 + 0x01, so one type too many fails as well as one
    // too few.
    EXPECT_EQ(pe_factory_coderanges_mask(PE_TYPE_CODED, 4326), 0x8B);
}

TEST(Factory, tells_both_sides_of_a_renumbering) {
    using VORL_Kartix_PE::PeFactoryCodechange;
    // Asked with the old code or the new one, queryChange fills in the same pair. The query names
    // the wider PE_TYPE_COORDSYS, and the answer the narrower PE_TYPE_PROJCS.
    for (int code : {102100, 3857}) {
        PeFactoryCodechange before, after;
        ASSERT_EQ(PeFactoryCodechange::queryChange(PE_TYPE_COORDSYS, code, before, after), 0);
        EXPECT_EQ(std::tuple(before.getType(), before.getCode(), after.getCode()),
                  std::tuple(PE_TYPE_PROJCS, 102100, 3857));
        EXPECT_STREQ(before.getAuthName(), "VORL");
        // queryChangeForNew accepts just the old code: it returns 0 for 102100 and something else
        // for 3857.
        EXPECT_EQ(PeFactoryCodechange::queryChangeForNew(PE_TYPE_PROJCS, code, before, after) == 0,
                  code == 102100);
    }
}

TEST(Factory, may_be_first_used_by_many_threads_at_once) {
    // A race shows only now and then, so the first use is repeated.
    for (int round = 0; round < 20; ++round) {
        pe_factory_uninit();
        // Holds the threads back until all four have arrived, so that their calls overlap. It is
        // declared before the threads and so outlives them.
        std::latch start(4);
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([&] {
                start.arrive_and_wait();
                EXPECT_TRUE(pe_object_ptr(pe_factory_projcs(3857)));
            });
        }
        // Destroying a jthread joins it. The count below is therefore read when no thread is
        // loading any more; a second load by another thread would make it differ from 1.
        threads.clear();
        ASSERT_EQ(pe_database_num_loaded(), 1);
    }
}

// Takes one record through creation, both text forms and its macro, and expects the same object
// and code each time. A failed ASSERT returns from this function alone, so the caller goes on with
// the next record.
void check_definition(int type, const pe_db_record_t& record) {
    const int code = record.data.head.code;
    pe_err_t err;
    const pe_object_ptr object(pe_factory_create_by_type(type, code, &err));
    ASSERT_TRUE(object) << err.text;
    EXPECT_EQ(object->status, record.status);

    for (unsigned flags : {0u, PE_WKT_XML}) {
        char text[4 * PE_BUFFER_MAX];
        ASSERT_EQ(pe_object_to_string_len(object.get(), flags, sizeof text, text), 0);
        const pe_object_ptr copy(pe_object_from_string_by_type_errext(type, text, &err));
        EXPECT_TRUE(pe_object_eq(object.get(), copy.get())) << text << err.text;
        // The copy was read from a text, so this looks for the code by what the object contains.
        EXPECT_EQ(pe_factory_code(copy.get()), code) << text;
    }
    char macro[PE_NAME_MAX];
    pe_factory_int_to_defstring(type, code, macro);
    EXPECT_EQ(pe_factory_defstring_to_int(nullptr, macro), code) << macro;
}

TEST(Built_in_definitions, read_back_from_their_texts_and_find_their_codes) {
    const int builtin = pe_database_id(0);
    // Doubling visits one type bit at a time. PE_TYPE_CODED is a mask, so the loop ends after its
    // highest bit; bits outside the mask and those of PE_DB_TYPES_OF_REGISTRIES are skipped.
    for (int type = 1; type <= PE_TYPE_CODED; type <<= 1) {
        if (!(type & PE_TYPE_CODED & ~PE_DB_TYPES_OF_REGISTRIES))
            continue;
        for (int i = 0; i < pe_factory_count(type); ++i) {
            pe_db_record_t record;
            // The limit comes from the factory and the record from the built-in database, so this
            // also checks that they agree on the number.
            ASSERT_EQ(pe_database_index(builtin, type, PE_DB_REC_OBJECT, i, &record), 0);
            SCOPED_TRACE(record.name);
            check_definition(type, record);
        }
    }
}

TEST(Built_in_definitions, have_the_exact_values_that_texts_get) {
    const auto definition = [](int type, int code) {
        pe_err_t err;
        return pe_object_ptr(pe_factory_create_by_type(type, code, &err));
    };
    // Spans let tables of different lengths share one loop.
    const struct {
        int type;
        std::span<const pe_unit_row_t> rows;
    } tables[] = {{PE_TYPE_ANGUNIT, pe_angunit_tbl},
                  {PE_TYPE_LINUNIT, pe_linunit_tbl},
                  {PE_TYPE_AREAUNIT, pe_areaunit_tbl}};
    for (const auto& table : tables) {
        for (const pe_unit_row_t& row : table.rows) {
            const pe_object_ptr unit = definition(table.type, row.code);
            ASSERT_TRUE(unit) << row.code;
            EXPECT_STREQ(unit->name, row.name);
            // EXPECT_EQ on doubles allows no tolerance: a factor that is off in its last bit
            // fails.
            EXPECT_EQ(pe_anyunit_factor(unit.get()), row.factor) << row.name;
        }
    }
    for (const pe_spheroid_row_t& row : pe_spheroid_tbl) {
        const pe_object_ptr spheroid = definition(PE_TYPE_SPHEROID, row.code);
        ASSERT_TRUE(spheroid) << row.code;
        EXPECT_STREQ(spheroid->name, row.name);
        EXPECT_EQ(pe_spheroid_axis(spheroid.get()), row.axis) << row.name;
        EXPECT_EQ(pe_spheroid_flattening(spheroid.get()), row.flattening) << row.name;
    }
}

TEST(Built_in_definitions, enumerate_as_many_records_as_they_count) {
    for (int type : {PE_TYPE_AREAINFO, PE_TYPE_DESCRIPTION, PE_TYPE_METADATA, PE_TYPE_DEFSTRING}) {
        pe_db_record_t record;
        int count = 0;
        // The count doubles as the next position, so the loop stops at the first position without
        // a record. A gap would make it smaller than pe_factory_count.
        while (pe_database_index(pe_database_id(0), type, PE_DB_REC_OBJECT, count, &record) == 0)
            ++count;
        // Without this a type with no records at all would pass, as 0 equals 0.
        EXPECT_GT(count, 0);
        EXPECT_EQ(count, pe_factory_count(type)) << pe_type_to_name(type);
    }
}

} // namespace
