/*
 * Checks which datum shifts lead from one coordinate system to another and where they bring a
 * place. The tests build transformations from WKIDs or from well-known text, then compare the
 * signed codes of their steps, or move a point through them and compare it with PROJ, a known
 * formula or a successor system. Transformations are cached, stated shifts are remembered and
 * reports come once per process, so the tests share state, and the order of calls within a test
 * often matters. Tests that need grids or defaults on disk run their checks in a child process,
 * whose exit code brings the result back.
 */
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/default_transformations.h"
#include "core/geometry/references/tests/support.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/transformations/geographic_methods.h"
#include "core/pe_rs/transformations/gtlist.h"
#include "testing/temporary_folder.h"

#include <proj.h>

#include <map>
#include <random>
#include <regex>

namespace Vorl_runtimecore::Geometry::Reference_tests {
namespace {

// WKIDs, negated for inverse steps.
using Steps = std::vector<int>;

// Lists the steps in the order in which they are applied. A transformation without a composite
// gives the same empty list as one with an empty composite, so comparing with Steps{} means that
// no shift takes place.
Steps steps_of(const std::shared_ptr<Projection_transformation>& transformation) {
    Steps steps;
    const auto& composite = transformation->get_geographic_transformations();
    for (int i = 0; composite && i < composite->count(); ++i) {
        const auto step = composite->get_geog_tran(i);
        steps.push_back(step->is_inverted() ? -step->get_ID() : step->get_ID());
    }
    return steps;
}

// An EPSG transformation as PROJ carries it out.
Point_2D shifted_by_proj(int code, Point_2D point) {
    // The sign of a code tells the direction alone, so the database is asked for its absolute
    // value, and proj_trans below gets PJ_FWD or PJ_INV by the sign.
    PJ* operation =
        proj_create_from_database(nullptr, "EPSG", std::to_string(std::abs(code)).c_str(),
                                  PJ_CATEGORY_COORDINATE_OPERATION, false, nullptr);
    // EPSG's geographic systems count latitude first and PROJ keeps that order, while Point_2D has
    // longitude in x. The coordinates are therefore swapped on the way in and again on the way
    // out.
    const PJ_COORD result =
        proj_trans(operation, code > 0 ? PJ_FWD : PJ_INV, proj_coord(point.y, point.x, 0, 0));
    proj_destroy(operation);
    return {result.v[1], result.v[0]};
}

using Files = std::vector<std::pair<std::string, std::string>>;

// The data folder is read once per process, so each set of files gets a process of its own.
template <class Check>
void expect_with_data_files(const Files& files, Check check) {
    // In this style the child starts the test program afresh instead of inheriting the parent's
    // memory, so nothing that earlier tests loaded is there. It runs the test again from its
    // beginning up to this call, so what a test does ahead of the call happens in the child too.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The work has a scope of its own because std::exit does not destroy automatic objects: the
    // folder's destructor must have run before the exit below. Within the scope the folder
    // outlives the check, which reads its files.
    const auto run = [&] {
        const Testing::Temporary_folder folder;
        for (const auto& [name, content] : files)
            folder.write(name, content);
        // This has to come before the check, whose first transformation may make the engine read
        // the folder.
        Spatial_reference::set_pedata_folder(folder.path().c_str());
        check();
        return testing::Test::HasFailure();
    };
    // Failed expectations in the child do not reach the parent's test result. HasFailure turns
    // them into exit code 1, which the parent then reports as a failure, together with what the
    // child printed.
    EXPECT_EXIT(std::exit(run()), testing::ExitedWithCode(0), "");
}

// The point is a copy that serves as input and output at once, so the caller's place stays as it
// was and can be compared with the result.
Point_2D moved(const std::shared_ptr<Projection_transformation>& way, Point_2D point) {
    Projection_utils::transform_points_in_place(way, &point, 1, &point);
    return point;
}

// Half of a NADCON grid, from 30° N 110° W, that shifts all by so many seconds.
std::string nadcon_grid(float seconds) {
    // The layout is 64 letters of text, then eight values of four bytes, which makes 96 bytes. The
    // grid has a node at each degree, from 110° W to 81° W and from 30° N to 37° N.
    std::string bytes(64, ' ');
    // Writes each value as it lies in memory, from left to right. The format has four bytes per
    // field, so callers must pass exactly std::int32_t or float: a double would move all fields
    // after it.
    const auto append = [&](const auto... values) {
        (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    };
    constexpr std::int32_t columns = 30, rows = 8;
    append(columns, rows, std::int32_t(1), -110.0f, 1.0f, 30.0f, 1.0f, 0.0f);
    // All records are as long as a row, which is its number and 30 shifts: 4 * 31 = 124 bytes. The
    // header is filled up with zeros to that length, and with 8 rows the file has 9 * 124 = 1116
    // bytes.
    bytes.resize(4 * (columns + 1));
    for (std::int32_t row = 0; row < rows; ++row) {
        append(row);
        for (int column = 0; column < columns; ++column)
            append(seconds);
    }
    return bytes;
}

} // namespace

TEST(Datum_shifts, the_common_pairs_lead_the_right_way) {
    // Each step must start at the datum where the one before it ended.
    const auto datum_of = [](const std::string& text, bool last) {
        // The text of a transformation holds the system it starts from and then the one it ends
        // in, so the first DATUM[ and the last one are its two ends. The result runs up to the
        // comma after the name, as in DATUM["D_WGS_1984".
        const std::size_t start = last ? text.rfind("DATUM[") : text.find("DATUM[");
        return text.substr(start, text.find(',', start) - start);
    };
    const std::pair<int, int> pairs[] = {{4326, 4269}, {4326, 4267}, {4326, 4230}, {4326, 4258},
                                         {4326, 4284}, {4269, 4267}, {4269, 4284}, {4230, 4258},
                                         {4230, 4284}, {4258, 4284}, {4314, 4284}};
    for (const auto& [a, b] : pairs) {
        // Both directions are tried, so the 11 pairs make 22 ways, and a step that is right one
        // way but not inverted on the way back shows up.
        for (const auto& way : {between(a, b), between(b, a)}) {
            SCOPED_TRACE(testing::PrintToString(steps_of(way)));
            const auto& composite = way->get_geographic_transformations();
            // The loop below would pass over a missing composite or crash on it, so the test stops
            // here if a pair has no steps.
            ASSERT_TRUE(composite);
            std::string datum = datum_of(way->get_input_SR()->get_text(), false);
            for (int i = 0; i < composite->count(); ++i) {
                const auto step = composite->get_geog_tran(i);
                // An inverted step begins at the datum that its text names last, so is_inverted()
                // itself picks the right end. Its negation below picks the end where the step
                // arrives, which the next step must start from.
                EXPECT_EQ(datum_of(step->get_text(), step->is_inverted()), datum);
                datum = datum_of(step->get_text(), !step->is_inverted());
            }
            EXPECT_EQ(datum_of(way->get_output_SR()->get_text(), false), datum);

            const Steps steps = steps_of(way);
            // The chain of datums has been checked by now. What is left out is the comparison with
            // PROJ, since shifted_by_proj looks its codes up under EPSG.
            if (std::ranges::any_of(steps, [](int code) { return std::abs(code) == 108190; }))
                continue; // not EPSG's
            // The comparison is about formulas and directions, not about accuracy, so one place
            // serves all pairs although it lies far from North America.
            Point_2D ours{12, 51}, theirs = ours;
            // The steps are put into a new composite and carried out through create_ex. What is
            // compared with PROJ is thus the very list that steps_of gives, whatever else the
            // chosen transformation may do.
            const auto shown = Composite_geographic_transformation::create();
            for (int i = 0; i < composite->count(); ++i)
                shown->add(composite->get_geog_tran(i));
            for (const int code : steps)
                theirs = shifted_by_proj(code, theirs);
            const auto as_shown = Projection_transformation::create_ex(way->get_input_SR(),
                                                                       way->get_output_SR(), shown);
            EXPECT_TRUE(Projection_utils::PE_geog_to_geog(*as_shown, &ours, 1, false));
            // In degrees, 2e-7 is about 2 cm of latitude.
            EXPECT_LT(Point_2D::distance(ours, theirs), 2e-7);
        }
    }
    // The negative code says that the step is kept as one from WGS 84 to NAD83 and runs backwards
    // here.
    EXPECT_EQ(steps_of(between(4269, 4326)), Steps{-108190});
    EXPECT_EQ(steps_of(between(4326, 4490)), Steps{});
    // the replaced ones miss northern Sweden by 0.3 m
    EXPECT_EQ(steps_of(between(3021, 4326)), Steps{1896});
    EXPECT_EQ(steps_of(between(4258, 3021)), (Steps{-1878, -1895}));
    EXPECT_EQ(steps_of(between(4618, 31980)), Steps{15485}); // the mean misses Tefe by 9 m
    EXPECT_EQ(steps_of(between(4727, 4326)), Steps{15818});  // 15817 misses Midway by a kilometre
    EXPECT_EQ(steps_of(between(4240, 4326)), Steps{1154});   // 1812 misses Thailand by 190 m
    EXPECT_EQ(steps_of(between(3906, 9140)), (Steps{3962, -9144})); // 9142 misses by 1.6 km
    EXPECT_EQ(steps_of(between(4141, 4326)), Steps{9676});          // 1073 misses Israel by 10 m
    EXPECT_EQ(steps_of(between(24879, 4326)), Steps{1201});         // not those of a single country
    // An inverted transformation keeps its positive code, which is why steps_of has to add the
    // sign itself.
    EXPECT_EQ(Geographic_transformation::create(9676, true)->get_ID(), 9676);
}

// The places are those that PROJ 9.1 gives.
TEST(Datum_shifts, bring_old_grids_and_own_systems_to_the_right_place) {
    // The last bracket closes the GEOGCS that the text in front of it has opened, so this can end
    // a geographic system or stand in the middle of a projected one.
    const std::string degrees = R"(,PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]])";
    // Its name leads to no known datum, so the way to WGS 84 has to come from TOWGS84. The last
    // case makes the system again from its own get_text, so the shift must also survive being
    // written out.
    const auto own_bessel = Spatial_reference::create(
        R"(GEOGCS["unknown",DATUM["Unknown based on Bessel 1841 ellipsoid",)"
        R"(SPHEROID["Bessel 1841",6377397.155,299.1528128],)"
        R"(TOWGS84[598.1,73.7,418.2,0.202,0.045,-2.455,6.7]])" +
        degrees);
    const auto british = Spatial_reference::create(
        R"(PROJCS["unknown",GEOGCS["unknown",)"
        R"(DATUM["OSGB_1936",SPHEROID["Airy 1830",6377563.396,299.3249646]])" +
        degrees +
        R"(,PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",49],)"
        R"(PARAMETER["central_meridian",-2],PARAMETER["scale_factor",0.9996012717],)"
        R"(PARAMETER["false_easting",400000],PARAMETER["false_northing",-100000],UNIT["metre",1]])");
    // Lambert II as GDAL reads it from a MapInfo file: from Paris, but in degrees.
    const auto french = Spatial_reference::create(
        R"(PROJCS["unnamed",GEOGCS["unnamed",DATUM["NTF_Paris_Meridian",)"
        R"(SPHEROID["Clarke 1880 modified",6378249.2,293.4660213]],)"
        R"(PRIMEM["Paris",2.337229166667],UNIT["degree",0.0174532925199433]],)"
        R"(PROJECTION["Lambert_Conformal_Conic_2SP"],PARAMETER["latitude_of_origin",46.8],)"
        R"(PARAMETER["central_meridian",0],PARAMETER["standard_parallel_1",45.8989188889],)"
        R"(PARAMETER["standard_parallel_2",47.6960144444],PARAMETER["false_easting",600000],)"
        R"(PARAMETER["false_northing",2200000],UNIT["metre",1]])");
    // Degrees of latitude in a metre, about 9e-6, for the tolerances of cases that end in a
    // geographic system.
    constexpr double metre = 1 / 111000.0;
    // Places are in the unit of the system they belong to and tolerances in that of `to`. So 0.5
    // is half a foot for 32040, and 5 * metre is 4.5e-5 degrees for 4490.
    const struct {
        std::shared_ptr<Spatial_reference> from, to;
        Point_2D place, expected;
        double tolerance;
    } cases[] = {
        {sr(27572), sr(2154), {600000, 2428000}, {651313.03, 6861349.81}, 2},
        {sr(28355), sr(7855), {300000, 5800000}, {300000.489, 5800001.475}, 0.01},
        {sr(4284), sr(4490), {120, 45}, {120.000770761, 45.000416907}, 5 * metre},
        {sr(3785), sr(27700), {0, 6700000}, {539093.56, 173433.08}, 3},
        {sr(4326), sr(2320), {30.52, 39.78}, {544582.32, 4405416.72}, 0.5},   // ED50, Turkey
        {sr(4326), sr(32040), {-99.205, 29.225}, {1934724.6, 505965.7}, 0.5}, // NAD27, Texas
        {sr(4326), sr(26734), {-150, 64.87}, {500391.7, 3972709.1}, 0.5},     // NAD27, Alaska
        // PSAD56 in Chile, Bolivia and Ecuador
        {sr(4326), sr(24879), {-70.6693, -33.4489}, {345030.002, 6298073.499}, 0.1},
        {sr(4326), sr(24878), {-72.94, -41.47}, {672253.976, 5407379.914}, 0.1},
        {sr(5361), sr(24879), {357212.333, 7383822.561}, {357395.629, 7384196.016}, 0.1},
        // where two of its shifts meet
        {sr(4326), sr(24879), {-69.5, -26.00372}, {450146.747, 7124183.534}, 5},
        {sr(4326), sr(24879), {-68.13, -16.5}, {593036.646, 8175933.567}, 0.1},
        {sr(4326), sr(4248), {-68.13, -16.5}, {-68.128309077, -16.49638078}, 0.1 * metre},
        {sr(4326), sr(24877), {-79.9, -2.2}, {622571.214, 9757151.992}, 0.1},
        // PSAD56 in Patagonia, where no transformation is meant for it: by that of the north
        {sr(4326), sr(24879), {-71.5, -46}, {306603.546, 4903286.708}, 0.1},
        // NAD27 in Quebec and Juneau, Monte Mario in Sardinia: boxes of others reach there
        {sr(4326), sr(26718), {-74.37, 49.92}, {545204.633, 5529696.917}, 0.1},
        {sr(4326), sr(26731), {-134.42, 58.3}, {2541023.616, 2363110.381}, 0.3},
        {sr(4326), sr(3003), {9.11, 39.22}, {1509526.711, 4341201.779}, 0.1},
        // Quebec's own adjustment of NAD27, by the shift of NAD27
        {sr(4326), sr(4609), {-71.2, 46.8}, {-71.200402612, 46.799926682}, 0.1 * metre},
        // Kalianpur 1937 in India, by that of 1975, and in Bangladesh and Myanmar
        {sr(4326), sr(4144), {77.21, 28.61}, {77.211275669, 28.609956545}, 0.1 * metre},
        {sr(4326), sr(4144), {90.4, 23.8}, {90.402817207, 23.799317172}, 0.1 * metre},
        {sr(4326), sr(4144), {96, 16.5}, {96.002780955, 16.498770748}, 0.1 * metre},
        // S-JTSK in Prague and Košice
        {sr(4326), sr(5514), {14.42, 50.09}, {-742860.13, -1042721.345}, 0.1},
        {sr(4326), sr(5514), {21.26, 48.72}, {-262642.856, -1239634.944}, 0.1},
        // Ain el Abd in Saudi Arabia
        {sr(4326), sr(20439), {50.1, 26.3}, {410195.34, 2909205.277}, 6},
        {sr(4326), sr(20437), {39.2, 21.5}, {520809.159, 2377489.849}, 6},
        {sr(9333), sr(20439), {50.1, 26.3}, {410195.34, 2909205.277}, 6},
        // GDM2000 in Malaysia, NAD83 (HARN Corrected) in Puerto Rico
        {sr(3375), sr(3168), {410073.001, 347389.585}, {410267.208, 347383.705}, 0.1},
        {sr(3376), sr(29873), {708309.855, 662280.911}, {707933.604, 662333.243}, 0.1},
        {sr(8545), sr(4139), {-66.1, 18.4}, {-66.10037124, 18.40197503}, 0.1 * metre},
        // Canada's NAD83 and its realizations
        {sr(4326), sr(8255), {-106, 52}, {-105.9999875, 51.999992251}, 0.1 * metre},
        {sr(4269), sr(4617), {-106, 52}, {-106, 52}, 0.1 * metre},
        {sr(4269), sr(8255), {-106, 52}, {-106, 52}, 0.1 * metre},
        {british, sr(4326), {651409.903, 313177.27}, {1.716051990, 52.657978599}, 3 * metre},
        {french, sr(4326), {600000, 2428000}, {2.336505663, 48.850346593}, 0.1 * metre},
        {own_bessel, sr(4326), {9, 51}, {8.998951908, 50.998738701}, 0.01 * metre},
        {Spatial_reference::create(own_bessel->get_text()),
         sr(3857),
         {9, 51},
         {1001758.744, 6621070.617},
         0.01},
    };
    for (const auto& [from, to, place, expected, tolerance] : cases) {
        Point_2D there = place, back;
        Projection_utils::transform_points_in_place(Projection_transformation::create(from, to),
                                                    &place, 1, &there);
        // The reference's text and the place that was found go into the message, since many of the
        // cases share a system and the codes alone would not tell them apart.
        EXPECT_LT(Point_2D::distance(there, expected), tolerance)
            << from->get_text() << there.x << ' ' << there.y;
        // The way back is created on its own and not as the inverse of the first, so the choice
        // made from `to` to `from` must be the same shift turned round. Another shift would miss
        // the starting place.
        Projection_utils::transform_points_in_place(Projection_transformation::create(to, from),
                                                    &there, 1, &back);
        EXPECT_LT(Point_2D::distance(back, place), 0.01) << from->get_text();
    }
}

// EPSG has no way from Taiwan's old datum. The shift is the one that surveyors there use, and the
// place is that of PROJ 9.1.
TEST(Datum_shifts, that_a_file_states_serve_where_the_database_has_none) {
    constexpr const char* text =
        R"(PROJCS["Lome_UTM_31N",GEOGCS["Lome",DATUM["Lome",)"
        R"(SPHEROID["Clarke_1880_IGN",6378249.2,293.466021293627],)"
        R"(TOWGS84[-90,-20,230,0,0,0,0]],)"
        R"(PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],)"
        R"(PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",0],)"
        R"(PARAMETER["central_meridian",3],PARAMETER["scale_factor",0.9996],)"
        R"(PARAMETER["false_easting",500000],PARAMETER["false_northing",0],UNIT["Meter",1]])";
    // One point in two systems: in metres of the grid and in degrees of WGS 84.
    const Point_2D peg{300965.832, 718603.964}, place{1.2, 6.5};
    // This must run before the file's text is read, because reading it makes its shift known to
    // the whole process. Until then the way misses by more than 0.001 degrees, some 110 m.
    EXPECT_GT(Point_2D::distance(moved(between(25231, 4326), peg), place), 0.001);
    const auto file = Spatial_reference::create(text);
    EXPECT_EQ(file->get_ID(), 25231); // so it goes with other layers in that
    // The plain WKID has to profit as well as the file's own reference. The way from 25231 was
    // already asked for above, so an answer kept from that time, without the shift, would fail
    // here.
    for (const auto& reference : {file, sr(25231)}) {
        const auto way = Projection_transformation::create(reference, sr(4326));
        EXPECT_LT(Point_2D::distance(moved(way, peg), place), 5e-7);
    }
    EXPECT_LT(Point_2D::distance(moved(between(4326, 25231), place), peg), 0.001);

    // A second file with the same datum and another shift: the first number becomes -95. The shift
    // that was read first stays in force, as the unchanged result below shows.
    Spatial_reference::create(replaced(text, "-90", "-95"));
    // Capturing starts after the second text was read, so the report is expected when the
    // transformation is made or used and not when a file is opened.
    testing::internal::CaptureStderr();
    EXPECT_LT(Point_2D::distance(moved(between(25231, 4326), peg), place), 5e-7);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("state different shifts"),
              std::string::npos);
}

// By what EPSG says of their accuracy. Each is reported once, so the test below comes later.
TEST(Datum_shifts, are_reported_rough_where_no_region_has_a_good_one) {
    for (const auto& [code, report] : {std::pair(4131, "places may lie some 44 m off"), // Vietnam
                                       {4255, "places may lie some 50 m off"},          // no figure
                                       {4248, ""}}) {
        // The report is written while the transformation is created, so capturing has to begin
        // before that. No point needs to be moved.
        testing::internal::CaptureStderr();
        between(code, 3857);
        const std::string log = testing::internal::GetCapturedStderr();
        // An empty report asks for silence. It needs a branch of its own, as find("") succeeds on
        // each text and would let any message pass.
        EXPECT_TRUE(*report ? log.find(report) != log.npos : log.empty()) << log;
    }
}

// Of each system that EPSG's transformations connect with others, to another one that it meets.
TEST(Datum_shifts, exist_wherever_epsg_has_a_way) {
    // Systems that transformations connect, directly or through others, end up with the same group
    // number.
    struct System {
        int code, group;
        pe_gcs_extent_t area;
    };
    std::vector<System> systems;
    // All reads fill this one record. The reference `step` below is good until the next read, and
    // what must last longer is copied into a System.
    pe_db_record_t record;
    const int database = pe_database_id(0);
    // The index function gives 0 for success, so the loops go on until the first row that it can't
    // deliver.
    const auto read = [&](int type, int row) {
        return pe_database_index(database, type, PE_DB_REC_OBJECT, row, &record) == 0;
    };
    for (int row = 0; read(PE_TYPE_GEOGCS, row); ++row) {
        const int code = record.data.geogcs.code;
        // The row serves as the first group number, so each system starts in a group of its own.
        // Systems without a known area are left out, since no partner that they meet could be
        // found.
        System system{code, row, {}};
        if (pe_factory_gtlist_cs_extent(&system.area, pe_object_ptr(pe_factory_geogcs(code)).get()))
            systems.push_back(system);
    }
    const auto group_of = [&](int code) {
        const auto found = std::ranges::find(systems, code, &System::code);
        return found == systems.end() ? -1 : found->group;
    };
    for (int row = 0; read(PE_TYPE_GEOGTRAN, row); ++row) {
        const auto& step = record.data.geogtran;
        // A step by grid works only where its file is installed, so it does not count as a
        // connection here.
        if (pe_mth_is_grid(step.method))
            continue;
        // Joins two groups by giving one the number of the other. If a step leads from a system in
        // group 5 to one in group 9, all systems of group 9 move to group 5, so a chain of steps
        // becomes one group whatever the order of the rows.
        const int kept = group_of(step.geogcs1), merged = group_of(step.geogcs2);
        for (System& system : systems)
            system.group = system.group == merged ? kept : system.group;
    }

    // The seed is fixed and the standard lays down the sequence of this generator, so each run
    // picks the same partners for the same database and a failure can be repeated.
    std::minstd_rand random(1);
    for (const System& from : systems) {
        std::vector<int> partners;
        for (const System& to : systems) {
            // A partner must be reachable by steps without grids and share some ground with the
            // system. Between places that lie apart no shift need exist.
            if (to.code != from.code && to.group == from.group &&
                pe_gcs_extent_intersect(&from.area, &to.area, nullptr) != PE_EXTENTS_DISJOINT)
                partners.push_back(to.code);
        }
        // The remainder below would divide by zero for a system that has no partner.
        if (partners.empty())
            continue;
        // One partner for each system keeps the number of transformations near that of the
        // systems, where all pairs would be far more.
        const int to = partners[random() % partners.size()];
        // The sum is the same in both directions, so the exception holds whichever of the two is
        // `from`. Between them no composite is demanded.
        const bool is_same = from.code + to == 4055 + 4326; // a sphere with WGS 84's latitudes
        EXPECT_TRUE(is_same || between(from.code, to)->get_geographic_transformations())
            << from.code << " to " << to;
    }
}

// Each place is in WGS 84, and as PROJ 9.1 gives it in the degrees that the grids are made from: in
// Jakarta by the transformation for the land.
TEST(Datum_shifts, a_place_is_one_place_in_all_grids_of_an_old_datum) {
    // The grids of a row rest on one old datum, and `expected` is the place in the degrees of that
    // datum. São Paulo moves from -46.6333 to -46.632846561, about 46 m to the east.
    const struct {
        std::vector<int> grids;
        Point_2D place, expected;
    } cases[] = {{{29193, 29192, 29101}, {-46.6333, -23.5505}, {-46.632846561, -23.550010556}},
                 {{2308, 21148}, {106.8, -6.2}, {106.798517263, -6.200164920}},
                 {{23036, 23035, 2320}, {30.52, 39.78}, {30.520395118, 39.780991275}},
                 {{4400, 3371}, {173.2, 52.9}, {173.203013764, 52.901648698}}}; // by the date line
    for (const auto& [grids, place, expected] : cases) {
        for (const int grid : grids) {
            const Point_2D there = moved(between(4326, grid), place);
            // Undoes the projection and leaves the datum as it is. The results of different zones
            // can then be compared with the same degrees, and a zone that was given another shift
            // stands out.
            const auto in_degrees = sr(grid)->get_SR_to_GCS_transform();
            EXPECT_LT(Point_2D::distance(moved(in_degrees, there), expected), 1e-7) << grid;
            // The way back has to use the same shift, or the place would not return to within 1e-7
            // degrees, about 1 cm.
            EXPECT_LT(Point_2D::distance(moved(between(grid, 4326), there), place), 1e-7) << grid;
        }
    }
}

// The grids of a row have the same projection and unit and differ in the realization of their
// datum, so their raw coordinates can be compared directly.
TEST(Datum_shifts, a_gps_position_is_one_place_in_all_realizations_of_nad83) {
    const struct {
        Point_2D place;
        std::vector<int> grids;
    } states[] = {{{-95.44, 44.12}, {26993, 2812, 3596, 6504}},     // Minnesota
                  {{-149.9, 61.2}, {3338, 3467, 6393}},             // Alaska
                  {{-157.8, 21.4}, {26963, 2784, 6630}},            // Hawaii
                  {{-66.1, 18.4}, {32161, 2866, 4437, 6566, 6307}}, // Puerto Rico
                  {{144.8, 13.5}, {4414, 6637}}};                   // Guam
    for (const auto& [place, grids] : states) {
        std::optional<Point_2D> first;
        for (const int grid : grids) {
            Point_2D there;
            Projection_utils::transform_points_in_place(between(4326, grid), &place, 1, &there);
            // The first grid is compared with itself, which gives zero, and then becomes the
            // measure for the others: value_or keeps it from being replaced in later rounds.
            EXPECT_LT(Point_2D::distance(there, first.value_or(there)), 0.01) << grid;
            first = first.value_or(there);
        }
    }
}

// Germany's zones of Pulkovo 1942, Western Sahara's of Merchich, a Chinese one of Beijing 1954.
TEST(Datum_shifts, lead_from_grids_that_no_transformation_is_meant_for) {
    // The codes show that the other end of the way counts too: 3833 goes to WGS 84 by 15995, but
    // from 25832, which is on ETRS89, it is reached by 15994 run backwards.
    const std::tuple<int, int, Steps> cases[] = {{3833, 4326, {15995}},
                                                 {25832, 3833, {-15994}},
                                                 {26195, 4326, {1166}},
                                                 {2421, 4326, {15921}}};
    for (const auto& [from, to, steps] : cases)
        EXPECT_EQ(steps_of(between(from, to)), steps) << from << " to " << to;
}

TEST(Datum_shifts, the_area_of_interest_chooses_in_any_unit_and_meridian) {
    // The area is stated in the unit and from the meridian of the input system, not in degrees of
    // WGS 84.
    const auto for_area = [](const std::shared_ptr<Spatial_reference>& input, Envelope_2D area) {
        return steps_of(Projection_transformation::create(input, sr(4326), area));
    };
    const Steps cuba = for_area(sr(4267), {-80, 21, -79, 22});
    const Steps alaska = for_area(sr(4267), {-150, 62, -149, 63});
    // Shows that the area has an influence at all. Without this, the equalities below would also
    // hold if it were ignored.
    EXPECT_NE(cuba, alaska);
    // The same area as before with 360 added: 210 - 360 = -150. Longitudes beyond 180 must be
    // brought back before they are compared with the areas of the transformations.
    EXPECT_EQ(for_area(sr(4267), {210, 62, 211, 63}), alaska);

    // The datum stays and the unit alone changes. A grad is 0.9 degrees, so the corner at -80
    // degrees becomes -80 / 0.9 = -88.89 grads. Taken for degrees, such numbers would describe
    // another area.
    const auto in_grads = Spatial_reference::create(replaced(
        sr(4267)->get_text(), "\"Degree\",0.0174532925199433", "\"Grad\",0.01570796326794897"));
    EXPECT_EQ(for_area(in_grads, {-80 / 0.9, 21 / 0.9, -79 / 0.9, 22 / 0.9}), cuba);
}

TEST(Datum_shifts, a_missing_grid_fails_every_time) {
    const auto way = Projection_transformation::create_ex(
        sr(4267), sr(4269), Composite_geographic_transformation::create(1241, false));
    // The second attempt matters: a grid remembered as missing after the first must still raise
    // the exception and not let the point through unshifted.
    for (int attempt = 0; attempt < 2; ++attempt) {
        Point_2D point{-100, 40};
        EXPECT_THROW(Projection_utils::PE_geog_to_geog(*way, &point, 1, false),
                     Common::IO_exception);
    }
}

TEST(Datum_shifts, a_long_path_along_the_antimeridian_stays_in_one_piece) {
    std::vector<Point_2D> points;
    // The path climbs from the south pole to 89.94° N and sways by 0.01 degrees around 180°. The
    // sine runs through 30 radians, so after its start the path crosses the antimeridian nine more
    // times.
    for (int i = 0; i < 3000; ++i)
        points.push_back({180 + 0.01 * std::sin(i / 100.0), -90 + i * 0.06});
    Projection_utils::PE_geog_to_geog(*between(4230, 4326), points.data(), points.size(), true);
    for (std::size_t i = 1; i < points.size(); ++i) {
        // Neighbours differ by far less than a degree. If one came back as 180 and the next as
        // -180, the jump would be about 360. The test stops at the first break instead of
        // reporting each of them.
        ASSERT_LT(std::abs(points[i].x - points[i - 1].x), 1) << i;
        ASSERT_LE(std::abs(points[i].y), 90);
    }
}

// One published grid of Germany, as PROJ's data package installs it. PROJ gives the place on it.
TEST(Datum_shifts, an_installed_grid_serves_where_it_has_data) {
    // PROJ is asked where its own copy of the grid lies, and the bytes are then written into the
    // temporary data folder under the path that the engine looks for.
    const std::string grid = Testing::read_file(proj_grid_info("BETA2007.gsb").filename);
    // A transformation that was chosen before the grid was there would be handed out again.
    const auto coarse = Projection_transformation::create_ex(
        sr(4314), sr(4258), Composite_geographic_transformation::create(1776, false));
    expect_with_data_files({{"ntv2/germany/BETA2007.gsb", grid}}, [&] {
        EXPECT_LT(Point_2D::distance(moved(between(31467, 25832), {3500000, 5700000}),
                                     {499926.1716, 5698160.0402}),
                  0.001);
        const auto there = between(4314, 4258), back = between(4258, 4314);
        // This place lies east of the grid. The way with the grid has to fall back on 1776 there,
        // and exactly so, hence the comparison without a tolerance.
        const Point_2D far_away{20, 51};
        EXPECT_EQ(moved(there, far_away), moved(coarse, far_away));

        // Around the western edge, where the two shifts differ by metres.
        constexpr double west = 5.5, metre = 1 / 70000.0;
        // Here metre is one of longitude at 51° N, where a degree is about 70 km long. The loop
        // goes from 300 m west of the edge to 300 m east of it in steps of 7 m, some 86 places.
        for (double x = west - 300 * metre; x < west + 300 * metre; x += 7 * metre) {
            const Point_2D place{x, 51};
            EXPECT_LT(Point_2D::distance(moved(there, place), moved(coarse, place)), 5 * metre);
            // A shift can carry a place across the edge, so the way back may take the other of the
            // two shifts. The error is then their difference, which is why metres are allowed
            // here.
            EXPECT_LT(Point_2D::distance(moved(back, moved(there, place)), place), 5 * metre);
        }
    });
    // The file has the right name but holds no grid. It must neither raise an exception nor spoil
    // the result: a shift without a grid takes over.
    expect_with_data_files({{"ntv2/germany/BETA2007.gsb", "damaged"}}, [&] {
        EXPECT_LT(Point_2D::distance(moved(between(4314, 4258), {9, 51}), moved(coarse, {9, 51})),
                  5e-5); // some metres, as the shifts without a grid differ
    });
    // The first file lies in a folder where it is not looked for, and the report has to name the
    // right place. The second is in the right folder and differs in the case of its name alone, so
    // it must not be reported.
    expect_with_data_files(
        {{"ntv2/de/beta2007.gsb", grid}, {"ntv2/germany/BeTA2007.GSB", grid}}, [] {
            testing::internal::CaptureStderr();
            between(4314, 4258);
            const std::string log = testing::internal::GetCapturedStderr();
            EXPECT_NE(log.find("ntv2/de/beta2007.gsb is not used: its place is "), log.npos) << log;
            EXPECT_NE(log.find("/ntv2/germany/BETA2007.gsb"), log.npos) << log;
            EXPECT_EQ(log.find("BeTA2007"), log.npos) << log;
        });
}

// Texas, in feet. Without grids, positions in WGS 84 lie within half a metre of PROJ's ITRF2014.
TEST(Datum_shifts, the_grid_of_an_old_datum_leads_to_all_realizations_of_the_new_one) {
    // The .las file holds the shifts of latitude and the .los file those of longitude. Different
    // numbers in them reveal a mix-up of the two.
    const Files grid{{"nadcon/conus.las", nadcon_grid(1)}, {"nadcon/conus.los", nadcon_grid(2)}};
    expect_with_data_files(grid, [] {
        const Point_2D home{-99.08, 30.44}, peg{2395000, 283000};
        const Point_2D shifted = moved(between(4267, 4269), {-99, 30.5});
        // NADCON counts longitude positive to the west, so 2 seconds are taken off -99, while the
        // second of latitude is added to 30.5.
        EXPECT_LT(Point_2D::distance(shifted, {-99 - 2 / 3600.0, 30.5 + 1 / 3600.0}), 1e-7);
        // The result for 2277 is the measure for the other two grids, which have the same
        // projection and unit.
        const Point_2D place_of_peg = moved(between(32039, 2277), peg);
        for (const int grid : {2277, 6578, 2918}) {
            SCOPED_TRACE(grid);
            EXPECT_LT(
                Point_2D::distance(moved(between(4326, grid), home), {2691537.15, 10125984.77}),
                0.01);
            EXPECT_LT(Point_2D::distance(moved(between(32039, grid), peg), place_of_peg), 0.01);
            // The detour through WGS 84 must end where the direct way does. It would not if the
            // two halves chose shifts that don't cancel out.
            const Point_2D in_wgs84 = moved(between(32039, 4326), peg);
            EXPECT_LT(Point_2D::distance(moved(between(4326, grid), in_wgs84), place_of_peg), 0.01);
        }
    });
}

// Innsbruck, in the old system of Ferro and in that from Greenwich, by a grid that moves it
// elsewhere than all else does.
TEST(Datum_shifts, a_grid_also_serves_systems_that_count_from_another_meridian) {
    const std::string grid = Testing::read_file(proj_grid_info("BETA2007.gsb").filename);
    expect_with_data_files({{"ntv2/austria/AT_GIS_GRID.gsb", grid}}, [] {
        // Ferro lies 17°40' west of Greenwich, so the longitude 11.4 becomes 11.4 + 17.6667 =
        // 29.0667 when it is counted from there.
        constexpr double ferro = -17 - 2 / 3.0;
        const Point_2D place{11.4, 47.27}, from_ferro{place.x - ferro, place.y};
        for (const int target : {4258, 4326}) {
            SCOPED_TRACE(target);
            const Point_2D wanted = moved(between(4312, target), place);
            // Makes sure that the grid is in use and moves the place by about a metre or more.
            // Without a shift the comparisons below could hold and prove nothing.
            EXPECT_GT(Point_2D::distance(wanted, place), 1e-5);
            EXPECT_LT(Point_2D::distance(moved(between(4805, target), from_ferro), wanted), 1e-9);
            EXPECT_LT(Point_2D::distance(moved(between(target, 4805), wanted), from_ferro), 1e-8);
        }
    });
}

TEST(Datum_shifts, composites_invert_compare_and_lock) {
    // The composite goes from NAD83 to WGS 84 by 1188 and on to NAD27 by 1172 backwards. The
    // second step is made from text, so it has no code of its own.
    const auto composite = Composite_geographic_transformation::create(1188, false);
    const auto by_text = Geographic_transformation::create(
        Geographic_transformation::create(1172, false)->get_text(), true);
    composite->add(by_text);
    EXPECT_EQ(by_text->get_latest_ID(), -1);

    const auto expected = Composite_geographic_transformation::create(1172, false);
    expected->add(Geographic_transformation::create(1188, true));
    // Inverting {1188, -1172} gives {1172, -1188}: the order turns round and so does each step.
    // The step without a code must equal the numbered one, so equality can't rest on codes.
    EXPECT_TRUE(composite->get_inverse()->equals(*expected));
    EXPECT_FALSE(composite->equals(*expected));
    // The composite has two steps, so 1 is the last valid index.
    EXPECT_THROW(composite->remove(2), Common::Out_of_range_exception);
    EXPECT_THROW(Geographic_transformation::create(4326, false), Invalid_argument_exception);

    // Once a transformation uses the composite, it can no longer be changed. Transformations are
    // handed out from a cache, and a later change would alter them for others too.
    const auto way = Projection_transformation::create_ex(sr(4269), sr(4267), composite);
    EXPECT_THROW(composite->add(by_text), Invalid_call_exception);
    EXPECT_THROW(composite->set_geog_tran(0, by_text), Invalid_call_exception);
    const auto inverse = way->get_inverse()->get_geographic_transformations();
    // The composite was put together as the reverse of what is chosen by default from NAD27 to
    // NAD83, so the inverse has to agree with that step by step.
    const auto usual = between(4267, 4269)->get_geographic_transformations();
    ASSERT_EQ(inverse->count(), usual->count());
    for (int i = 0; i < usual->count(); ++i)
        EXPECT_TRUE(inverse->get_geog_tran(i)->equals(*usual->get_geog_tran(i)));
    // A local system has no datum from which the steps could start.
    EXPECT_THROW(Projection_transformation::create_ex(Spatial_reference::create_local(), sr(4326),
                                                      composite),
                 Invalid_argument_exception);
    EXPECT_EQ(Composite_geographic_transformation::query_gt_list(sr(4267), sr(4326), {}, 3).size(),
              3u);
}

TEST(Projection_transformations, the_cache_tells_tolerances_apart_and_forgets_the_oldest) {
    const auto first = between(4277, 3857);
    EXPECT_FALSE(steps_of(first).empty());
    // Comparing shared pointers compares addresses, so this asks for the very same object from the
    // cache and not just for an equal one.
    EXPECT_EQ(between(4277, 3857), first);
    // 102100 is the same grid as 3857 under another number. The cached way must not stand in for
    // it, or the caller would get an output reference with the wrong ID.
    EXPECT_EQ(between(4277, 102100)->get_output_SR()->get_ID(), 102100);

    auto grid = sr(3857)->get_precision_descriptor();
    // The coarse reference differs from 3857 in its tolerance alone. A cache that looked just at
    // codes would return the way with the fine tolerance.
    grid.set_tolerance(Semantics::POSITION, 10);
    const auto coarse = Spatial_reference::create_with_new_precision(sr(3857), grid);
    EXPECT_TRUE(
        Projection_transformation::create(sr(4277), coarse)->get_output_SR()->equals(*coarse));

    // With the two above, these ten make twelve other ways since the first was last asked for,
    // enough to push it out. If the cache is made larger, more zones are needed here.
    for (int zone = 32601; zone <= 32610; ++zone)
        between(4277, zone);
    // The old object is still held by `first`, so a new one can't have the same address by chance.
    EXPECT_NE(between(4277, 3857), first);
    EXPECT_TRUE(between(4277, 3857)->equals(*first));
    EXPECT_TRUE(between(3857, 102100)->is_identity());
}

TEST(Default_shifts, malformed_records_are_refused) {
    // In this order: five numbers, seven, a fraction, a letter, a missing comma, a number too
    // large for 32 bits, no outer braces, and a text that breaks off. A record has exactly six
    // whole numbers.
    for (const char* text :
         {"{[[1,2,3,4,5]]}", "{[[1,2,3,4,5,6,7]]}", "{[[1,2,3.0,4,5,6]]}", "{[[1,2,3,x,5,6]]}",
          "{[[1,2 2,3,4,5,6]]}", "{[[1,2,99999999999,4,5,6]]}", "[[1,2,3,4,5,6]]", "{[[1,2,3"})
        EXPECT_THROW(Geog_tran_defaults::parse(text), Common::IO_exception) << text;
}

TEST(Default_shifts, the_file_decides_alone) {
    // A record names two systems and then two steps, each as a code and a flag for its inverse,
    // with code 0 for no step. The first record thus leaves its first step empty and takes 1188
    // backwards.
    const std::string defaults = R"({"v": 1.5, "defaults": [
        [4326, 4269, 0, 0, 1188, 1], [4267, 4326, 1173, 0, 0, 0], [4230, 4326, 0, 0, 0, 0]]})";
    expect_with_data_files({{"gtdefaults.json", defaults}}, [] {
        // Records also serve the opposite direction. The second one leads from 4267 to 4326 by
        // 1173, so the way asked for here is 1173 backwards.
        EXPECT_EQ(steps_of(between(4326, 4267)), Steps{-1173});
        EXPECT_EQ(steps_of(between(4269, 4326)), Steps{1188});
        // A record with two empty steps means no shift. The pair after it has no record at all and
        // gets none either, although a shift is found for that system when no such file is there.
        EXPECT_EQ(steps_of(between(4230, 4326)), Steps{});
        EXPECT_EQ(steps_of(between(4277, 4326)), Steps{});
    });
}

TEST(Default_shifts, a_malformed_file_fails_once_and_then_counts_as_absent) {
    // The record has two numbers instead of six. The first call raises the exception, and the
    // second gets the built-in choice, as if there were no file.
    expect_with_data_files({{"gtdefaults.json", "{[[4267, 4326]]}"}}, [] {
        EXPECT_THROW(between(4267, 4326), Common::IO_exception);
        EXPECT_EQ(steps_of(between(4267, 4326)), Steps{1172});
    });
}

TEST(Datum_shifts, do_not_depend_on_what_was_projected_before) {
    const Steps for_zone_4 = steps_of(between(4326, 31468));
    // Nineteen other ways push the first answer out of the cache, so the last line has to make the
    // choice anew instead of getting the old object back.
    for (int zone = 32601; zone < 32620; ++zone) // makes the cache of transformations forget
        between(4314, zone);
    // Another system on the same German datum, but for Berlin. If a choice were remembered by
    // datum and not by system, zone 4 would now get the one made for this region.
    between(4326, 3068);
    EXPECT_EQ(steps_of(between(4326, 31468)), for_zone_4);
}

// The first version of well-known text as PROJ and GDAL write it, and as GeoPackages carry it.
std::string text_by_proj(int code) {
    PJ* system = proj_create_from_database(nullptr, "EPSG", std::to_string(code).c_str(),
                                           PJ_CATEGORY_CRS, false, nullptr);
    // The text that proj_as_wkt returns belongs to the PJ object and is gone with it, so it must
    // be copied into a string before proj_destroy.
    const std::string text = proj_as_wkt(nullptr, system, PJ_WKT1_GDAL, nullptr);
    proj_destroy(system);
    return text;
}

// As GeoPackages carry it that were made from a file with its text beside it.
std::string text_without_codes(int code) {
    // The comma and any line break before the node go with it, so the brackets and commas that
    // remain still make valid text.
    static const std::regex authority(R"re(,\s*AUTHORITY\["[^"]*","[^"]*"\])re");
    return std::regex_replace(text_by_proj(code), authority, "");
}

std::string renamed(const std::string& text) {
    // Replaces the name of the projected system alone and leaves those of its datum and geographic
    // system, by which the system can still be found. A text without PROJCS comes back unchanged.
    static const std::regex name(R"re(PROJCS\["[^"]*")re");
    return std::regex_replace(text, name, "PROJCS[\"mine\"");
}

TEST(Datum_shifts, are_found_for_texts_in_the_spelling_of_other_programs) {
    for (const int code : {4326, 4807, 27700, 31468, 5514, 25833, 2056, 21781, 28992, 31370, 27572,
                           2263, 3035, 3857})
        EXPECT_EQ(Spatial_reference::create(text_by_proj(code).c_str())->get_latest_ID(), code);

    // There is no AUTHORITY here, so the code has to be found from the names and numbers.
    const auto unnumbered = Spatial_reference::create(
        R"(GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563]],)"
        R"(PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]])");
    EXPECT_EQ(unnumbered->get_ID(), 4326);

    // An edited text that kept its code is taken at its word, on the datum that it names.
    const auto edited =
        Spatial_reference::create(replaced(text_by_proj(27700), "400000", "0").c_str());
    // The text still carries the code 27700, but its false easting no longer fits, so the numbers
    // win over the code. An ID of zero or below means that no code is known.
    EXPECT_LE(edited->get_ID(), 0);
    EXPECT_TRUE(edited->get_GCS()->equal_horizontal(*sr(4277)));
}

TEST(Datum_shifts, are_found_for_each_name_of_a_datum) {
    constexpr const char *hayford = "6378388,297", *bessel = "6377397.155,299.1528128",
                         *sad = "6378160,298.25", *irish = "6377340.189,299.3249646";
    // The name and the spheroid have to agree. D_Datum_Lisboa_Hayford gives 4207 on the spheroid
    // with 297, but 0, which means not recognized, on Bessel's.
    const std::tuple<const char*, const char*, int> cases[] = {
        {"D_Datum_Lisboa_Hayford", hayford, 4207},
        {"Lisbon_1937", hayford, 4207},
        {"Lisboa_DLX", hayford, 4207},
        {"D_Datum_Lisboa_Bessel", bessel, 4666},
        {"D_Datum_Lisboa_Hayford", bessel, 0}, // the name belongs to another spheroid
        {"D_Observatorio_Meteorologico_1939", hayford, 4182},
        {"GRACIOSA BASE SW 1948", hayford, 4183},
        {"D_Sao_Braz", hayford, 4184},
        {"Sao Bras", hayford, 0}, // EPSG has it for the surveys of 1940 and 1995
        {"SAD69", sad, 4618},
        {"D_SAD_1969", sad, 4618},
        {"South_American_Datum_1969", sad, 4618},
        {"Ireland_1965", irish, 4299},
        {"D_Ireland_1965", irish, 4299},
        {"D_Roma_1940", hayford, 4265},
        {"ED50", hayford, 4230},
        {"D_European_Datum_1950", hayford, 4230},
        {"Corrego Alegre 1970-72", hayford, 4225},
        {"DHDN_Potsdam_Rauenberg", bessel, 4314},
        {"NAD_27_Alaska", "6378206.4,294.9786982", 4267},
        {"NAD83", "6378137,298.257222101", 4269},
    };
    for (const auto& [datum, spheroid, code] : cases) {
        // The geographic system is called once "unnamed" and once like its datum, since the name
        // of the datum has to be enough in either case.
        for (const std::string& system : {std::string("unnamed"), std::string(datum)}) {
            const auto reference = Spatial_reference::create(
                "GEOGCS[\"" + system + "\",DATUM[\"" + datum + "\",SPHEROID[\"s\"," + spheroid +
                "]],PRIMEM[\"Greenwich\",0],UNIT[\"degree\",0.0174532925199433]]");
            // Zero and negative IDs both stand for an unknown system, so max brings them together
            // as 0.
            EXPECT_EQ(std::max(reference->get_ID(), 0), code) << system << ' ' << datum;
        }
    }
}

TEST(Datum_shifts, are_reported_missing_where_a_system_states_no_datum) {
    constexpr const char* bessel = "6377397.155,299.1528128";
    // The flag says whether a report is due. A nameless datum on the spheroid of WGS 84 passes
    // silently to 4326 but not to 21781, whose datum lies elsewhere. In the last case both
    // readings give seven numbers, so nothing tells them apart and no shift is taken from the
    // name.
    const std::tuple<const char*, const char*, bool, int> cases[] = {
        {"D_Site", bessel, true, 4326},
        {"D_Unknown_based_on_Bessel_1841_ellipsoid", bessel, true, 4326},
        {"Not_specified_based_on_Bessel_1841_ellipsoid", bessel, true, 4326},
        {"unknown", "6378388,297", true, 4326},
        {"D_Unknown_based_on_WGS84_ellipsoid", "6378137,298.257223563", false, 4326},
        {"D_Unknown_based_on_WGS84_ellipsoid", "6378137,298.257223563", true, 21781},
        {"D_Unknown_based_on_GRS80_ellipsoid", "6378137,298.257222101", false, 4326},
        {"D_Unknown_based_on_a_sphere", "6371007.181,0", false, 4326},
        // 0,0,4.5,… or 0,0.4,5,…
        {"D_Unknown_based_on_WGS_72_ellipsoid_using_towgs84_0_0_4_5_0_0_0_554_0_2263",
         "6378135,298.26", true, 4326},
    };
    int number = 0;
    for (const auto& [datum, spheroid, is_reported, other] : cases) {
        const std::string name = "Site " + std::to_string(++number); // each is reported once
        const std::string text = "GEOGCS[\"" + name + "\",DATUM[\"" + datum + "\",SPHEROID[\"s\"," +
                                 spheroid + "]],PRIMEM[\"Greenwich\",0]," +
                                 "UNIT[\"Degree\",0.0174532925199433]]";
        testing::internal::CaptureStderr();
        Projection_transformation::create(Spatial_reference::create(text.c_str()), sr(other));
        const std::string log = testing::internal::GetCapturedStderr();
        EXPECT_EQ(log.find("No datum shift is known between ") != log.npos, is_reported)
            << datum << ": " << log;
    }
}

// Callers put a shift in by replacing "]],PRIMEM", so the spheroid has to stay the last part of
// the datum and PRIMEM has to follow it directly.
std::string own_degrees(const std::string& name, const std::string& datum) {
    return "GEOGCS[\"" + name + "\",DATUM[\"" + datum +
           R"(",SPHEROID["GRS_1980",6378137,298.257222101]],PRIMEM["Greenwich",0],)"
           R"(UNIT["Degree",0.0174532925199433]])";
}

// Programs write the mean of western Europe for ED50.
TEST(Datum_shifts, that_a_file_states_beside_the_known_ones_are_reported) {
    // Each fragment stops after the third number of TOWGS84. The text that follows it below adds
    // zeros for the three rotations and the scale and closes the brackets.
    const std::tuple<int, const char*, bool> files[] = {
        {4230,
         R"("ED50",DATUM["European_Datum_1950",SPHEROID["i",6378388,297],TOWGS84[-87,-98,-121)",
         false},
        {4284,
         R"("Pulkovo 1942",DATUM["Pulkovo_1942",SPHEROID["k",6378245,298.3],TOWGS84[300,9,-81)",
         true}};
    for (const auto& [code, start, is_reported] : files) {
        const Point_2D place{30, 50}, expected = moved(between(code, 4326), place);
        const auto file = Spatial_reference::create(
            ("GEOGCS[" + std::string(start) +
             R"(,0,0,0,0]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]])")
                .c_str());
        testing::internal::CaptureStderr();
        // The comparison is exact, as the shift in the file must have no part in the result. The
        // flag concerns the message alone: the mean for ED50 is passed over silently, the odd one
        // for Pulkovo is not.
        EXPECT_EQ(moved(Projection_transformation::create(file, sr(4326)), place), expected);
        const std::string log = testing::internal::GetCapturedStderr();
        EXPECT_EQ(log.find("beside the known ones: it is not used") != log.npos, is_reported)
            << log;
    }
}

// As shapefiles keep it that were made from a definition with a shift.
TEST(Datum_shifts, are_read_from_the_name_of_a_datum) {
    const std::string start = "D_Unknown_based_on_GRS80_ellipsoid_using_towgs84";
    const Point_2D place{23.7275, 37.9838};
    // The same shift stated properly in TOWGS84 gives the measure for the names below.
    const auto stated = Spatial_reference::create(replaced(
        own_degrees("own", "own"), "]],PRIMEM", "],TOWGS84[-199.87,74.79,246.62]],PRIMEM"));
    const Point_2D expected = moved(Projection_transformation::create(stated, sr(4326)), place);
    EXPECT_GT(Point_2D::distance(expected, place), 0.001);
    // In a name, the underscore stands for the comma as well as for the decimal point:
    // _-199_87_74_79_246_62 has to be read as -199.87, 74.79, 246.62. The second spelling adds
    // four zeros, and the third keeps the usual signs.
    for (const char* shift : {"_-199_87_74_79_246_62", "_-199_87_74_79_246_62_0_0_0_0",
                              "=-199.87,74.79,246.62,0,0,0,0"}) {
        const auto named = Spatial_reference::create(own_degrees("GCS_unknown", start + shift));
        const Point_2D there = moved(Projection_transformation::create(named, sr(4326)), place);
        EXPECT_LT(Point_2D::distance(there, expected), 1e-9) << shift;
    }
}

// The engine keeps 79 letters of a name.
TEST(Datum_shifts, are_read_from_a_long_name_only_as_a_whole) {
    // The name has 87 letters, eight more than are kept. Its numbers read 25, -141, -78.5, 0,
    // 0.35, 0.736, 0, the same as in the TOWGS84 below.
    const std::string name = "D_Unknown_based_on_Krassovsky_1942_ellipsoid_using_towgs84"
                             "_25_-141_-78_5_0_0_35_0_736_0";
    const Point_2D place{74.27, 41};
    const auto shifted = [&](const std::string& text) {
        return moved(
            Projection_transformation::create(Spatial_reference::create(text.c_str()), sr(4326)),
            place);
    };
    const Point_2D expected = shifted(replaced(own_degrees("own", "own"), "]],PRIMEM",
                                               "],TOWGS84[25,-141,-78.5,0,0.35,0.736,0]],PRIMEM"));
    EXPECT_GT(Point_2D::distance(expected, place), 0.0001);
    const std::string whole = own_degrees("GCS_unknown", name);
    EXPECT_LT(Point_2D::distance(shifted(whole), expected), 1e-9);
    // Written out and read again, the system must still have its shift, although the whole name
    // does not fit into what the engine keeps.
    const std::string kept = Spatial_reference::create(whole.c_str())->get_text();
    EXPECT_LT(Point_2D::distance(shifted(kept), expected), 1e-9) << kept;

    testing::internal::CaptureStderr();
    // The first 79 letters end after _35, so the last two numbers are missing. Half a shift must
    // not be applied: the place stays exactly where it is and the missing shift is reported.
    EXPECT_EQ(shifted(own_degrees("GCS_cut", name.substr(0, 79))), place);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("No datum shift is known"),
              std::string::npos);
}

// EPSG has no shift for these. In metres.
TEST(Datum_shifts, of_old_surveys_agree_with_what_else_is_known_of_them) {
    // The formula that Taiwan's surveyors use between the two grids of 121° E.
    const auto in_taiwan = [](Point_2D old) {
        // For Keelung the easting grows by 807.8 + 5.03 + 18.13 = 830.96 m, and the northing
        // changes by -248.6 + 43.06 + 2.12 = -203.42 m.
        constexpr double a = 0.00001549, b = 0.000006521;
        return Point_2D{old.x + 807.8 + a * old.x + b * old.y,
                        old.y - 248.6 + a * old.y + b * old.x};
    };
    // Other formulas between two grids, as EPSG has them, the first for a grid in feet.
    const auto affine = [](double x, double y, double scale, double turn) {
        // The numbers are captured by value, since the returned function is used after this call
        // has ended.
        return [=](Point_2D old) {
            return Point_2D{x + scale * old.x + turn * old.y, y - turn * old.x + scale * old.y};
        };
    };
    // The scale also turns feet into metres. The first Jamaican place, at 180000 and 520000 feet,
    // comes to about 137228.46 and 186581.62 metres.
    const auto in_jamaica = affine(82357.457, 28091.324, 0.304794369, 1.5417425e-05);
    const auto in_mauritania = affine(-409.264, -88.803, 1.00017432259949, 9.14562824e-05);
    // Tolerances are in the unit of `other`. They follow how well each comparison is known, from
    // half a metre for a formula to 30 m for an observatory.
    const struct {
        int old, other;
        Point_2D place, expected;
        double tolerance;
    } cases[] = {
        {3828, 3826, {325000, 2780000}, in_taiwan({325000, 2780000}), 1},   // Keelung
        {3828, 3826, {222000, 2427000}, in_taiwan({222000, 2427000}), 1.5}, // Kenting
        {3828, 3826, {100000, 2607000}, in_taiwan({100000, 2607000}), 2},   // Penghu
        {24100, 24200, {180000, 520000}, in_jamaica({180000, 520000}), 0.5},
        {24100, 24200, {800000, 330000}, in_jamaica({800000, 330000}), 0.5},
        {3368, 3344, {200000, 2900000}, in_mauritania({200000, 2900000}), 1},
        {3368, 3344, {800000, 1700000}, in_mauritania({800000, 1700000}), 1},
        // Belgium kept the numbers of its old grid.
        {21500, 31370, {30000, 200000}, {30000, 200000}, 3},
        {21500, 31370, {260000, 80000}, {260000, 80000}, 3},
        // Partridge Hill has the same degrees in both.
        {3407, 2326, {132033.92, 62565.96}, {836694.05, 819069.80}, 1},
        // The old observatory of Stockholm, at 59°20'30" N 18°03'17" E, and that of Paris.
        {3027, 3006, {1628001.6, 6582288.1}, {673729.5, 6582087.0}, 30},
        {27500, 2154, {104219.2, 240529.5}, {651298.2, 6859798.8}, 30},
    };
    for (const auto& [old, other, place, expected, tolerance] : cases) {
        SCOPED_TRACE(old);
        const Point_2D found = moved(between(old, other), place);
        EXPECT_LT(Point_2D::distance(found, expected), tolerance) << found.x << ' ' << found.y;
    }
}

// Kranj, Sarajevo and Skopje, in files that call the datum MGI, as Austria's.
TEST(Datum_shifts, of_yugoslavias_old_grids_are_those_of_their_successors) {
    // The parameters are strings because they go into the text of the file as they stand.
    const std::tuple<int, int, const char*, const char*, const char*, Point_2D> cases[] = {
        {3787, 3912, "15", "500000", "-5000000", {450680, 122400}},
        {31276, 8678, "18", "6500000", "0", {6532000, 4857000}},
        {31277, 6316, "21", "7500000", "0", {7535000, 4651000}},
    };
    for (const auto& [old, successor, meridian, east, north, place] : cases) {
        SCOPED_TRACE(old);
        const std::string file =
            R"(PROJCS["own",GEOGCS["GCS_MGI",DATUM["D_MGI",)"
            R"(SPHEROID["Bessel_1841",6377397.155,299.1528128]],PRIMEM["Greenwich",0.0],)"
            R"(UNIT["Degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],)"
            R"(PARAMETER["False_Easting",)" +
            std::string(east) + R"(],PARAMETER["False_Northing",)" + north +
            R"(],PARAMETER["Central_Meridian",)" + meridian +
            R"(],PARAMETER["Scale_Factor",0.9999],PARAMETER["Latitude_Of_Origin",0.0],)"
            R"(UNIT["Meter",1.0]])";
        // The old grid and its successor share their coordinates, so the same place can be read in
        // both and must give the same degrees.
        const Point_2D expected = moved(between(successor, 4326), place);
        EXPECT_LT(Point_2D::distance(moved(between(old, 4326), place), expected), 1e-9);
        // The text names the datum MGI and carries no code, so the parameters of the zone are what
        // sets it apart from an Austrian system. Within 1e-9 degrees, a tenth of a millimetre, no
        // other shift would pass.
        const auto read = Spatial_reference::create(file.c_str());
        EXPECT_LT(Point_2D::distance(
                      moved(Projection_transformation::create(read, sr(4326)), place), expected),
                  1e-9);
    }
}

// EPSG had these on another datum or spheroid, and so have the texts of files. The successors are
// those that EPSG names.
TEST(Datum_shifts, of_withdrawn_systems_are_those_of_their_successors) {
    const auto grid = [](const std::string& geographic, const std::string& projection,
                         const std::string& parameters) {
        return R"(PROJCS["own",)" + geographic + R"(,PROJECTION[")" + projection + R"("],)" +
               parameters + R"(,UNIT["Meter",1.0]])";
    };
    // The name is used for the system with GCS_ and for the datum with D_ before it, the way these
    // files spell them.
    const auto on = [](const std::string& name, const std::string& spheroid) {
        return R"(GEOGCS["GCS_)" + name + R"(",DATUM["D_)" + name + R"(",SPHEROID[)" + spheroid +
               R"(]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])";
    };
    const std::string international = R"("International_1924",6378388.0,297.0)";
    // This text puts the grid on NAD27, as the old definition had it, and still has to be given
    // the shift of its successor 5559.
    const std::string norte =
        grid(on("North_American_1927", R"("Clarke_1866",6378206.4,294.978698213898)"),
             "Lambert_Conformal_Conic",
             R"(PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",292209.579],)"
             R"(PARAMETER["Central_Meridian",-90.3333333333333],)"
             R"(PARAMETER["Standard_Parallel_1",16.8166666666667],)"
             R"(PARAMETER["Scale_Factor",0.99992226],)"
             R"(PARAMETER["Latitude_Of_Origin",16.8166666666667])");
    const std::string caledonia = grid(
        on("RGNC_1991", international), "Lambert_Conformal_Conic",
        R"(PARAMETER["False_Easting",400000.0],PARAMETER["False_Northing",300000.0],)"
        R"(PARAMETER["Central_Meridian",166.0],PARAMETER["Standard_Parallel_1",-20.6666666666667],)"
        R"(PARAMETER["Standard_Parallel_2",-22.3333333333333],)"
        R"(PARAMETER["Latitude_Of_Origin",-21.5])");
    const std::string third_zone =
        grid(on("Pulkovo_1942", R"("Krasovsky_1940",6378245.0,298.3)"), "Gauss_Kruger",
             R"(PARAMETER["False_Easting",3500000.0],PARAMETER["False_Northing",0.0],)"
             R"(PARAMETER["Central_Meridian",15.0],PARAMETER["Scale_Factor",1.0],)"
             R"(PARAMETER["Latitude_Of_Origin",0.0])");
    const struct {
        int old, successor;
        Point_2D degrees;
        // The empty default lets a row leave the text out. Such a system is tested by its number
        // alone.
        std::string text = {};
    } cases[] = {
        {5458, 5559, {-90.5, 16.5}, norte},
        {32061, 5559, {-90.5, 16.5}},
        {32062, 5459, {-90.5, 14.6}},
        {2983, 3164, {166.6, -20.6}},
        {2984, 3163, {166.4, -22.2}, caledonia},
        {4645, 4749, {166.4, -22.2}, on("RGNC_1991", international)},
        {28403, 3333, {13.7, 51.0}, third_zone},
        {26801, 5623, {-83.0, 42.3}},
        {2191, 2942, {-16.9, 32.7}},
        {29636, 20136, {32.5, 15.6}},
        {4228, 4192, {9.7, 4.0}},
        {4235, 4623, {-52.3, 4.9}},
    };
    for (const auto& [old, successor, degrees, text] : cases) {
        SCOPED_TRACE(old);
        // The place is computed in the successor and then read as a coordinate of the old system.
        // That works because both have the same grid numbers, and it fails if the old one keeps
        // its former datum or spheroid.
        const Point_2D place = moved(between(4326, successor), degrees);
        std::vector<std::shared_ptr<Spatial_reference>> spellings{sr(old)};
        if (!text.empty())
            spellings.push_back(Spatial_reference::create(text.c_str()));
        for (const auto& spelling : spellings) {
            const Point_2D read =
                moved(Projection_transformation::create(spelling, sr(4326)), place);
            EXPECT_LT(Point_2D::distance(read, degrees), 1e-5); // a metre
        }
    }
}

TEST(Datum_shifts, are_reported_missing_for_each_datum_of_one_name) {
    // Both systems are called "one name" and differ in their datum. If reports were remembered by
    // the name of the system alone, the second one would be left out.
    for (const char* datum : {"Own_one", "Own_two"}) {
        testing::internal::CaptureStderr();
        Projection_transformation::create(Spatial_reference::create(own_degrees("one name", datum)),
                                          sr(4326));
        EXPECT_NE(testing::internal::GetCapturedStderr().find(datum), std::string::npos);
    }
}

TEST(Spatial_references, are_known_by_their_names_or_numbers_where_the_codes_are_missing) {
    for (const int code : {2056, 21781, 28992, 30169, 3003, 3021, 31370, 25832, 31467, 7856}) {
        // Three spellings are tried: PROJ's text with its own name, the same under a strange name,
        // and the engine's own text under that name. The last two can be recognized by their
        // numbers alone.
        const std::string text = text_without_codes(code), own = sr(code)->get_text();
        for (const std::string& variant : {text, renamed(text), renamed(own)})
            EXPECT_EQ(Spatial_reference::create(variant.c_str())->get_ID(), code) << variant;
    }
    // New York's east and New Jersey have the same grid, so only the datum is sure.
    const auto shared = Spatial_reference::create(renamed(text_without_codes(2260)).c_str());
    EXPECT_LE(shared->get_ID(), 0);
    EXPECT_EQ(shared->get_GCS()->get_ID(), 4269);
    // The same zone, moved by 10 cm.
    const std::string moved = replaced(text_without_codes(2056), "2600000", "2600000.1");
    const auto own = Spatial_reference::create(moved.c_str());
    EXPECT_LE(own->get_ID(), 0);
    // The grid no longer is 2056, but its datum is unchanged, so the steps to WGS 84 must be the
    // same.
    EXPECT_EQ(steps_of(Projection_transformation::create(own, sr(4326))),
              steps_of(between(2056, 4326)));
    // A withdrawn datum on a variant of the spheroid.
    EXPECT_EQ(Spatial_reference::create(text_without_codes(29183).c_str())->get_GCS()->get_ID(),
              4618);
}

// Somebody's own system has neither a code nor a known name. A place in each, to tell it by.
TEST(Spatial_references, are_read_in_the_words_of_other_programs) {
    struct Case {
        int code;
        Point_2D place;
    };
    const Case cases[] = {{2263, {-74, 40.7}}, {3003, {9, 45}},      {3031, {30, -80}},
                          {3035, {12, 50}},    {3395, {8, -20}},     {3577, {140, -30}},
                          {3857, {8, 47}},     {2056, {8, 47}},      {5041, {40, 85}},
                          {5514, {14, 50}},    {3002, {119, -4}},    {28992, {5, 52}},
                          {29873, {114, 4}},   {30200, {-61, 10.5}}, {22234, {22, -30}},
                          {24100, {-77, 18}},  {3388, {51, 42}}};
    for (const auto& [code, place] : cases) {
        const std::string text = renamed(text_without_codes(code));
        // Projects the place from the degrees of the system's own datum, so no datum shift is
        // involved and a difference comes from the projection or its parameters. EXPECT is needed
        // in here, as ASSERT does not work in a function that returns a value.
        const auto position_in = [&](const std::shared_ptr<Spatial_reference>& reference) {
            Point_2D point = place;
            EXPECT_EQ(Operator_project::local()->transform(reference->get_GCS_to_SR_transform(),
                                                           &point, 1, &point),
                      1u);
            return point;
        };
        EXPECT_LT(Point_2D::distance(position_in(Spatial_reference::create(text.c_str())),
                                     position_in(sr(code))),
                  1e-3)
            << text;
    }
    // A compound system is split in two: get_ID gives the code of the horizontal part and
    // get_vertical_ID that of the heights, not the code of the whole.
    const std::tuple<int, int, int> combined[] = {{7415, 28992, 5709}, {6893, 3395, 3855}};
    for (const auto& [code, horizontal, vertical] : combined) {
        const auto reference = Spatial_reference::create(text_by_proj(code).c_str());
        EXPECT_EQ(reference->get_ID(), horizontal);
        EXPECT_EQ(reference->get_vertical_ID(), vertical);
    }
    // The central meridian becomes "x". Such a text must be refused, since reading the value as 0
    // would give a system that looks right.
    const std::string damaged = replaced(text_by_proj(3395), "meridian\",0", "meridian\",x");
    EXPECT_THROW(Spatial_reference::create(damaged.c_str()), Invalid_argument_exception);
}

} // namespace Vorl_runtimecore::Geometry::Reference_tests
