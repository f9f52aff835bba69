/*
 * Checks how spatial references are created from codes and texts, compared, written out, snapped
 * and shared between threads, and how units convert. Many tests make a system in two ways and
 * compare the results, either by `equals`, which needs the same shared horizontal and vertical
 * values, or by projecting a point and measuring the distance. PROJ serves as the independent
 * source: it writes texts in several editions of well-known text and projects the same points.
 */
#include "core/geometry/model/polyline.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/exchanged_text.h"
#include "core/geometry/references/same_coordinates.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/references/tests/support.h"

#include <proj.h>

#include <future>
#include <numbers>

namespace Vorl_runtimecore::Geometry::Reference_tests {

TEST(Spatial_references, one_system_is_equal_under_all_its_names) {
    // Two codes for one system, the current one and an older one. A negative vertical code, as in
    // the list below, counts as none.
    const auto latest = sr(3857), old = sr(102100);
    const auto from_text = Spatial_reference::create(latest->get_text());
    for (const auto& other : {old, from_text, Spatial_reference::create(3857, -5),
                              Spatial_reference::create(latest->get_text_extended(1))}) {
        EXPECT_TRUE(latest->equals(*other));
        EXPECT_EQ(other->get_hash_code(), latest->get_hash_code());
        EXPECT_EQ(other->get_latest_ID(), 3857);
        EXPECT_EQ(other->get_old_ID(), 102100);
    }
    // `get_ID` keeps the code that was asked for, while the latest and the old one are the same
    // for both. A text leads to the latest.
    EXPECT_EQ(old->get_ID(), 102100);
    EXPECT_EQ(from_text->get_ID(), 3857);
    EXPECT_TRUE(latest->get_GCS()->equals(*sr(4326)));
    // Compares pointers: the geographic system is built once and then handed out again.
    EXPECT_EQ(latest->get_GCS(), latest->get_GCS());
    EXPECT_FALSE(latest->equals(*sr(3395)));
    EXPECT_TRUE(sr(20047)->get_GCS()->equals(*sr(7844)));

    // The caller owns the copy, so the smart pointer frees it. The system made from it needs no
    // code to be equal to the first.
    const pe_object_ptr copy(latest->get_pe_coordsys_copy());
    EXPECT_TRUE(Spatial_reference::create(copy.get(), nullptr)->equals(*latest));
}

TEST(Spatial_references, have_the_same_coordinates_whatever_their_names) {
    const auto other_programs = Spatial_reference::create(
        R"(PROJCS["ETRS-TM35FIN",GEOGCS["ETRS89",DATUM["European_Terrestrial_Reference_System_1989",)"
        R"(SPHEROID["GRS 1980",6378137,298.257222101]],PRIMEM["Greenwich",0],)"
        R"(UNIT["degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],)"
        R"(PARAMETER["latitude_of_origin",0],PARAMETER["central_meridian",27],)"
        R"(PARAMETER["scale_factor",0.9996],PARAMETER["false_easting",500000],)"
        R"(PARAMETER["false_northing",0],UNIT["metre",1]])");
    for (const auto& same : {sr(5048), sr(25835), other_programs}) {
        // Same coordinates and equality are two questions: these systems give a place the same
        // numbers but have different value objects, so `equals` denies it.
        EXPECT_TRUE(have_same_coordinates(*sr(3067), *same)) << same->get_text();
        EXPECT_FALSE(sr(3067)->equals(*same));
    }
    // The datum of WGS 84, the zone beside it, a false easting with the zone's number, and degrees.
    for (const int other : {32635, 25834, 3879, 4258})
        EXPECT_FALSE(have_same_coordinates(*sr(3067), *sr(other))) << other;
    // Same unit and kind of system, but another datum, which is enough to tell them apart.
    EXPECT_FALSE(have_same_coordinates(*sr(4258), *sr(4326)));
    EXPECT_FALSE(have_same_coordinates(*sr(5513), *sr(5514))); // southing and westing
}

// Their codes lie outside the engine's ranges.
TEST(Spatial_references, newer_systems_are_known_by_their_codes) {
    for (const int code : {7844, 7855, 8518, 9377}) {
        const auto system = sr(code);
        EXPECT_TRUE(Spatial_reference::is_valid_horizontal_wkid(code));
        // The two brackets close the authority and the system, so the code has to be the last
        // thing in the text.
        const std::string authority = "AUTHORITY[\"EPSG\"," + std::to_string(code) + "]]";
        EXPECT_TRUE(system->get_text_extended(0).ends_with(authority)) << code;
        EXPECT_TRUE(Spatial_reference::create(system->get_text())->equals(*system)) << code;
    }
    EXPECT_EQ(Spatial_reference::create(25832, 7837)->get_vertical_ID(), 7837); // Germany's heights
}

TEST(Spatial_references, a_text_cannot_change_what_a_wkid_means) {
    const auto genuine = sr(32633);
    // Still bears the code 32633 but has another false easting. It must become a system of its own
    // and must not take the place of the real one, which is asked for again below.
    const auto forged =
        Spatial_reference::create(replaced(genuine->get_text_extended(0), "500000.0", "1.0"));
    EXPECT_FALSE(forged->equals(*genuine));
    EXPECT_TRUE(sr(32633)->equals(*genuine));

    // The reverse case: the definition of zone 34, with central meridian 21, under a code that is
    // not its own.
    const std::string other_zone =
        replaced(replaced(replaced(genuine->get_text_extended(0), "33N", "34N"), "15.0", "21.0"),
                 "32633", "12345");
    // Stays alive while 32634 is looked up, so a value kept from this text could be found by then.
    // The lookup must still report its own code.
    const auto mislabelled = Spatial_reference::create(other_zone);
    EXPECT_EQ(sr(32634)->get_latest_ID(), 32634);
}

TEST(Spatial_references, other_programs_texts_mean_what_they_say) {
    const std::string wgs84 =
        R"(DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563]],PRIMEM["Greenwich",0],)"
        R"(UNIT["degree",0.0174532925199433])";
    // Wraps a datum in a transverse Mercator system where both levels are called "unknown", so
    // that the datum itself has to tell which geographic system it is.
    const auto projected = [](std::string_view datum) {
        return R"(PROJCS["unknown",GEOGCS["unknown",)" + std::string(datum) +
               R"(,PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],)"
               R"(PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",0],)"
               R"(PARAMETER["central_meridian",9],PARAMETER["scale_factor",1],)"
               R"(PARAMETER["false_easting",3500000],PARAMETER["false_northing",0],UNIT["metre",1]])";
    };
    // The expected code is that of the geographic system, for projected texts too. One literal has
    // a delimiter of its own because its text contains a parenthesis followed by a quotation mark,
    // which would end a plain raw string.
    const struct {
        std::string text;
        int geographic;
    } cases[] = {
        {R"(GEOGCS["unknown",)" + wgs84 + "]", 4326},
        {R"x(GEOGCS["WGS 84 (CRS84)",)x" + wgs84 + R"(,AUTHORITY["OGC","CRS84"]])", 4326},
        {projected(R"(DATUM["Deutsches_Hauptdreiecksnetz",)"
                   R"(SPHEROID["Bessel 1841",6377397.155,299.1528128],AUTHORITY["EPSG","6314"]])"),
         4314},
        {R"(GEOGCS["GCS_GDA2020",DATUM["D_GDA2020",SPHEROID["GRS_1980",6378137,298.257222101]],)"
         R"(PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]])",
         7844},
    };
    for (const auto& [text, geographic] : cases)
        EXPECT_EQ(Spatial_reference::create(text)->get_GCS()->get_ID(), geographic) << text;
}

TEST(Spatial_references, a_local_text_states_no_more_than_its_unit) {
    // The number is the unit in metres. 1 is what remains where the text gives no usable length: a
    // unit of 0, an angle, no unit, or a text that breaks off. Even these make a local system
    // instead of throwing.
    const std::pair<const char*, double> cases[] = {
        {R"(LOCAL_CS["Site grid",LOCAL_DATUM["x",0],UNIT["foot",0.3048,AUTHORITY["EPSG","9002"]]])",
         0.3048},
        {R"x(ENGCRS["Site grid",EDATUM["x"],CS[Cartesian,2],
            AXIS["(E)",east,ORDER[1],LENGTHUNIT["US survey foot",0.304800609601219]],
            AXIS["(N)",north,ORDER[2],LENGTHUNIT["US survey foot",0.304800609601219]]])x",
         0.304800609601219},
        {R"(LOCAL_CS["Undefined SRS",LOCAL_DATUM["unknown",32767],UNIT["unknown",0]])", 1},
        {R"(LOCAL_CS["Site grid",UNIT["degree",0.0174532925199433]])", 1},
        {R"(LOCAL_CS["Site grid"])", 1},
        {R"(LOCAL_CS["Site)", 1},
    };
    for (const auto& [text, metres] : cases) {
        const auto reference = Spatial_reference::create(text);
        EXPECT_EQ(reference->get_coordinate_system_type(), Spatial_reference::local) << text;
        EXPECT_EQ(reference->get_unit()->get_unit_to_base_factor(), metres) << text;
    }
}

// The second edition's texts of PROJ's database, which also writes the first edition's.
TEST(Spatial_references, both_editions_of_well_known_text_say_the_same) {
    // PROJ owns the text it returns and frees it with the object, so it is copied into a string
    // before `system` goes.
    const auto text_by_proj = [](const char* code, PJ_WKT_TYPE edition) {
        const std::unique_ptr<PJ, decltype(&proj_destroy)> system(
            proj_create_from_database(nullptr, "EPSG", code, PJ_CATEGORY_CRS, false, nullptr),
            proj_destroy);
        std::string text = proj_as_wkt(nullptr, system.get(), edition, nullptr);
        return text;
    };
    for (const char* code : {"4326", "4807", "7844", "25832", "27572", "2056", "3035", "3857",
                             "5514", "28992", "3031", "2263", "3005", "29903"}) {
        SCOPED_TRACE(code);
        const auto system = sr(std::atoi(code));
        for (const PJ_WKT_TYPE edition : {PJ_WKT2_2015, PJ_WKT2_2019, PJ_WKT2_2019_SIMPLIFIED}) {
            std::string text = text_by_proj(code, edition);
            EXPECT_EQ(Spatial_reference::create(text)->get_ID(), system->get_ID()) << text;

            // Without its code and its name, a system is known by what it says.
            text.erase(text.rfind(",", text.rfind("ID[")));
            // The cut runs from the comma before the last code to the end and takes the closing
            // bracket along, which is added again here.
            text = replaced(text + "]", "\"", "\"My ");
            const auto own = Spatial_reference::create(text);
            // The geographic part has to be recognised down to the same shared value, while the
            // projected part, below, need only put points in the same places.
            EXPECT_TRUE(own->get_GCS()->equal_horizontal(*system->get_GCS())) << text;
            const auto& known = Spatial_reference_impl::of(*system).get_value();
            // Geographic systems have no projection to try.
            if (!known.get_projcs())
                continue;
            // Each sample pairs a place on the map with the same place on the globe. Projecting
            // the second with the system read from the text must give the first, to within a
            // thousandth of the map's unit.
            for (const auto& [on_map, on_globe] : known.get_samples()) {
                Point_2D place = on_globe;
                Projection_utils::PE_geog_to_proj(*own, &place, 1);
                EXPECT_LT(Point_2D::distance(place, on_map), 0.001) << text;
            }
        }
    }
    // 7415 joins a horizontal with a vertical system; the code of the latter has to come through.
    EXPECT_EQ(Spatial_reference::create(text_by_proj("7415", PJ_WKT2_2019))->get_vertical_ID(),
              5709);
}

// PROJ writes the texts and projects the points.
TEST(Spatial_references, rarer_projections_of_other_programs_lie_where_they_say) {
    using Proj_ptr = std::unique_ptr<PJ, decltype(&proj_destroy)>;
    // Returns an owner, so that each PROJ object is freed at the end of its scope or expression.
    const auto made = [](const std::string& definition) {
        return Proj_ptr(proj_create(nullptr, definition.c_str()), proj_destroy);
    };
    // None of these has a code to fall back on, so the projection's name and parameters in the
    // text have to be understood. The last one also counts in US survey feet.
    for (const std::string definition :
         {"+proj=aeqd +lat_0=52 +lon_0=9", "+proj=bonne +lat_1=45 +lon_0=10",
          "+proj=cea +lat_ts=20 +lon_0=10", "+proj=eqc +lat_ts=30 +lon_0=10",
          "+proj=gnom +lat_0=50 +lon_0=10", "+proj=igh +lon_0=0", "+proj=mill +lon_0=10",
          "+proj=ortho +lat_0=50 +lon_0=10", "+proj=vandg +lon_0=10",
          "+proj=lcc +lat_0=46 +lat_1=44 +lat_2=49 +lon_0=3 +x_0=609601 +units=us-ft"}) {
        // Without +type=crs PROJ would take the string for an operation and not for a coordinate
        // system.
        const Proj_ptr system = made(definition + " +ellps=GRS80 +type=crs");
        const Proj_ptr geographic = made("+proj=longlat +ellps=GRS80 +type=crs");
        // Both systems are on the same ellipsoid, so the way between them is the bare projection
        // without a change of datum.
        const Proj_ptr way(proj_create_crs_to_crs_from_pj(nullptr, geographic.get(), system.get(),
                                                          nullptr, nullptr),
                           proj_destroy);
        // Longitude first: a system made from +proj=longlat has its axes in that order.
        const PJ_XY expected = proj_trans(way.get(), PJ_FWD, proj_coord(13, 51, 0, 0)).xy;
        for (const PJ_WKT_TYPE edition :
             {PJ_WKT1_GDAL, PJ_WKT2_2015, PJ_WKT2_2019, PJ_WKT2_2019_SIMPLIFIED}) {
            const std::string text = proj_as_wkt(nullptr, system.get(), edition, nullptr);
            Point_2D place{13, 51};
            Projection_utils::PE_geog_to_proj(*Spatial_reference::create(text), &place, 1);
            // The bound is in the system's own unit: 2 mm for those in metres.
            EXPECT_LT(Point_2D::distance(place, {expected.x, expected.y}), 0.002) << text;
        }
    }
    const auto text_of = [&](const char* code, PJ_WKT_TYPE edition) {
        // The temporary PROJ object lives until the end of the full expression, by which time the
        // string has been copied.
        return std::string(
            proj_as_wkt(nullptr, made("EPSG:" + std::string(code)).get(), edition, nullptr));
    };
    // Systems with codes have to lead back to these from both editions.
    for (const PJ_WKT_TYPE edition : {PJ_WKT1_GDAL, PJ_WKT2_2019_SIMPLIFIED}) {
        for (const char* code : {"31300", "2985", "22391"})
            EXPECT_EQ(Spatial_reference::create(text_of(code, edition))->get_ID(), std::atoi(code));
        EXPECT_THROW(Spatial_reference::create(text_of("8044", edition)),
                     Invalid_argument_exception); // southings, then westings
    }
    // Another spelling of the projection's name, with spaces and parentheses in place of
    // underscores, must be understood as well.
    const std::string southern =
        replaced(text_of("2048", PJ_WKT1_GDAL), "_South_Orientated", " (South Orientated)");
    EXPECT_EQ(Spatial_reference::create(replaced(southern, "Transverse_", "Transverse "))->get_ID(),
              2048);
    // For this projection the second edition's text is refused, instead of being read as something
    // similar.
    const std::string robinson = proj_as_wkt(
        nullptr, made("+proj=robin +datum=WGS84 +type=crs").get(), PJ_WKT2_2019, nullptr);
    EXPECT_THROW(Spatial_reference::create(robinson), Invalid_argument_exception);
}

// PROJ writes the texts and projects the points, an easting before its northing as files have them.
TEST(Spatial_references, axes_of_other_programs_count_as_they_are_named) {
    using Proj_ptr = std::unique_ptr<PJ, decltype(&proj_destroy)>;
    // False origin, scale and unit are all unlike the usual ones, so that a mistake in the sign or
    // unit of an axis moves the point far beyond the bound.
    const std::string site = "+proj=etmerc +lon_0=19 +k=0.9999 +x_0=2000 +y_0=4000000 +units=ft";
    const std::string cone = "+proj=lcc +lat_0=-34 +lat_1=-33 +lat_2=-35 +lon_0=19";
    const Point_2D cape_town{18.4241, -33.9249}, prague{14.42, 50.09};
    const auto place_by_proj = [](const PJ* system, Point_2D place) {
        // Starting from the system's own geographic base keeps changes of datum out of the
        // comparison.
        const Proj_ptr geographic(proj_crs_get_geodetic_crs(nullptr, system), proj_destroy);
        const Proj_ptr as_named(
            proj_create_crs_to_crs_from_pj(nullptr, geographic.get(), system, nullptr, nullptr),
            proj_destroy);
        // The way as defined follows the order of the axes in the definition, which may be
        // latitude or northing first. This puts longitude and easting first, as `Point_2D` has
        // them.
        const Proj_ptr way(proj_normalize_for_visualization(nullptr, as_named.get()), proj_destroy);
        const PJ_XY found = proj_trans(way.get(), PJ_FWD, proj_coord(place.x, place.y, 0, 0)).xy;
        return Point_2D{found.x, found.y};
    };
    // `is_expressible` is false where creation must throw. That depends on the projection as well
    // as on the axes: +axis=wsu works for the transverse Mercator but not for the cone.
    const struct {
        std::string definition;
        Point_2D place;
        bool is_expressible = true;
    } cases[] = {
        {site + " +axis=wsu", cape_town},
        {site + " +axis=neu", cape_town},
        {site + " +axis=swu", cape_town, false},
        {site + " +axis=wnu", cape_town, false},
        {site + " +axis=esu", cape_town, false},
        {cone + " +axis=neu", cape_town},
        {cone + " +axis=wsu", cape_town, false},
        {"EPSG:2048", cape_town},
        {"EPSG:5513", prague},
        {"EPSG:5514", prague},
        {"EPSG:32761", cape_town},
    };
    for (const auto& [definition, place, is_expressible] : cases) {
        // The strings still lack an ellipsoid and the mark of a coordinate system; the EPSG codes
        // bring both.
        const std::string ending = definition[0] == '+' ? " +ellps=WGS84 +type=crs" : "";
        const Proj_ptr system(proj_create(nullptr, (definition + ending).c_str()), proj_destroy);
        const Point_2D expected = place_by_proj(system.get(), place);
        for (const PJ_WKT_TYPE edition : {PJ_WKT1_GDAL, PJ_WKT2_2019}) {
            // Without this option PROJ leaves some axes out of texts of the first edition, and
            // there would be nothing to read. The list has to end with a null.
            const char* const options[] = {"OUTPUT_AXIS=YES", nullptr};
            std::string text = proj_as_wkt(nullptr, system.get(), edition, options);
            // `erase` removes everything from the comma before the last code, including the
            // closing bracket, and returns the string, so the bracket can be appended at once.
            if (definition[0] == 'E') // what it says counts even without its code
                text.erase(text.rfind(",", text.rfind(edition == PJ_WKT1_GDAL ? "AUTH" : "ID["))) +=
                    ']';
            SCOPED_TRACE(text);
            if (!is_expressible) {
                EXPECT_THROW(Spatial_reference::create(text), Invalid_argument_exception);
                continue;
            }
            const auto own = Spatial_reference::create(text);
            Point_2D found = place;
            // Projects in place, so `found` starts as degrees and ends as map coordinates.
            Projection_utils::PE_geog_to_proj(*own, &found, 1);
            EXPECT_LT(Point_2D::distance(found, expected), 0.002);

            for (const int verbosity : {-1, 0, 1}) { // and so the other way round
                // PROJ must read our text and put the point where it was, and we must get the same
                // shared horizontal value back from it, at each verbosity.
                const std::string written = text_for_other_programs(*own, verbosity);
                const Proj_ptr read(proj_create(nullptr, written.c_str()), proj_destroy);
                // Ends the test if PROJ cannot read the text, as the next line needs the object.
                ASSERT_TRUE(read) << written;
                EXPECT_LT(Point_2D::distance(place_by_proj(read.get(), place), expected), 0.002)
                    << written;
                EXPECT_TRUE(Spatial_reference::create(written)->equal_horizontal(*own)) << written;
            }
        }
    }
}

TEST(Spatial_references, a_vertical_system_counts_and_survives_the_text) {
    const auto with_feet = Spatial_reference::create(32633, 5702);
    EXPECT_TRUE(with_feet->equal_horizontal(*sr(32633)));
    EXPECT_FALSE(with_feet->equals(*sr(32633)));
    // Heights have the tolerance of 0.001 m in feet. The bound does not tell the two kinds of foot
    // apart: 0.001 / 0.3048 is 0.0032808399, and with the US survey foot it is 0.0032808333, about
    // 6.6e-9 less.
    EXPECT_NEAR(with_feet->get_tolerance(Semantics::Z), 0.001 / 0.3048, 1e-8);
    // The geographic system takes the vertical one over from the projected one.
    EXPECT_EQ(with_feet->get_GCS()->get_vertical_ID(), 5702);

    const std::string text = with_feet->get_text();
    EXPECT_TRUE(Spatial_reference::is_valid_spatial_reference_wkt(text.c_str()));
    // Equality here means that both parts, horizontal and vertical, were found again in the text.
    EXPECT_TRUE(Spatial_reference::create(text)->equals(*with_feet));
}

TEST(Spatial_references, refuse_what_names_no_system) {
    EXPECT_THROW(sr(0), Invalid_argument_exception);
    // A vertical code in the place of a horizontal one; the next line has it the other way round.
    EXPECT_THROW(sr(5703), Invalid_argument_exception);
    EXPECT_THROW(Spatial_reference::create(4326, 4326), Invalid_argument_exception);
    // An empty text, one that breaks off, and a null pointer: creation throws for each, while the
    // check answers false without throwing.
    for (const char* text : {"", "GEOGCS[", static_cast<const char*>(nullptr)}) {
        EXPECT_THROW(Spatial_reference::create(text), Invalid_argument_exception);
        EXPECT_FALSE(Spatial_reference::is_valid_spatial_reference_wkt(text));
    }
    EXPECT_THROW(sr(4326)->get_text_extended(2), Invalid_argument_exception);
    EXPECT_TRUE(Spatial_reference::is_valid_vertical_wkid(5703));
    EXPECT_FALSE(Spatial_reference::is_valid_horizontal_wkid(5703));

    // Standard parallels at the two poles lie symmetrically about the equator, which leaves no
    // cone to project on.
    const std::string flat_cone =
        replaced(replaced(sr(5070)->get_text(), "29.5", "90.0"), "45.5", "-90.0");
    EXPECT_THROW(Spatial_reference::create(flat_cone), Invalid_argument_exception);
}

TEST(Spatial_references, grids_and_tolerances_follow_the_unit) {
    // Scales are grid steps per unit. In each case the tolerance is ten steps: 1e-8 times 1e9 for
    // degrees, 0.001 times 1e4 for metres. Other units convert both, so a foot of 0.3048 m has 1e4
    // * 0.3048 = 3048 steps, and a grad of 0.9 degrees has 0.9e9.
    const struct {
        std::shared_ptr<Spatial_reference> reference;
        double scale;
        double tolerance;
    } cases[] = {{sr(4326), 1e9, 1e-8},
                 {sr(4807), 0.9e9, 1e-8 / 0.9},
                 {sr(32633), 1e4, 0.001},
                 {sr(2222), 3048, 0.001 / 0.3048},
                 {Spatial_reference::create_local(), 1e5, 1e-4}};
    for (const auto& [reference, scale, tolerance] : cases) {
        const auto& grid = reference->get_precision_descriptor();
        // Dividing first gives one relative bound for values as far apart as 1e-8 and 1e9.
        EXPECT_NEAR(grid.xy_scale / scale, 1, 1e-12);
        EXPECT_NEAR(reference->get_tolerance(Semantics::POSITION) / tolerance, 1, 1e-12);
        EXPECT_EQ(grid.z_scale, 10000);
        EXPECT_EQ(grid.m_scale, 10000);
        EXPECT_TRUE(grid.get_xy_grid_range().contains(-180, -90));
    }

    // A copy: `auto` drops the reference, so the descriptor of the existing system stays as it is.
    auto coarse = sr(32633)->get_precision_descriptor();
    coarse.set_tolerance(Semantics::POSITION, 10);
    const auto changed = Spatial_reference::create_with_new_precision(sr(32633), coarse);
    EXPECT_EQ(changed->get_tolerance(Semantics::POSITION), 10);
    // The horizontal value is still shared, but the descriptor counts for equality too.
    EXPECT_FALSE(changed->equals(*sr(32633)));
    EXPECT_TRUE(changed->equal_horizontal(*sr(32633)));
}

TEST(Spatial_references, local_ones_have_only_a_unit) {
    const auto metres = Spatial_reference::create_local();
    // Metres are the default, and where the unit object came from does not matter.
    EXPECT_TRUE(metres->equals(*Spatial_reference::create_local(sr(3857)->get_unit())));
    // Has the descriptor of the first, so the unit is the one thing that differs.
    EXPECT_FALSE(metres->equals(
        *Spatial_reference::create_local(Unit::create(9002), metres->get_precision_descriptor())));
    EXPECT_EQ(metres->get_text(), "");
    EXPECT_FALSE(metres->is_pannable());
    // Two kinds of error: the geographic system does not exist at all for a local one, while the
    // extent is refused as an unsuitable argument.
    EXPECT_THROW(metres->get_GCS(), Invalid_call_exception);
    EXPECT_THROW(metres->get_full_world_extent(), Invalid_argument_exception);
}

TEST(Spatial_references, pannable_extents) {
    EXPECT_EQ(sr(4326)->get_pannable_extent(), (Envelope_2D{-180, -90, 180, 90}));
    // 180 degrees are 200 grads and 90 degrees are 100, up to rounding.
    EXPECT_TRUE(sr(4807)->get_pannable_extent().equals({-200, -100, 200, 100}, 1e-12));

    const Envelope_2D web = sr(3857)->get_pannable_extent();
    // Half the circumference of the sphere, the radius times pi, about 20037508.34 metres.
    EXPECT_DOUBLE_EQ(web.xmax, 6378137 * std::numbers::pi);
    EXPECT_EQ(web.xmin, -web.xmax);
    EXPECT_GT(web.ymax, web.xmax);
    EXPECT_TRUE(sr(3857)->get_full_world_extent().contains(web));
    EXPECT_DOUBLE_EQ(sr(3002)->get_pannable_extent().get_center().x, 3900000); // false easting
    // A zone does not reach around the world, so it has no such extent.
    EXPECT_THROW(sr(32633)->get_pannable_extent(), Invalid_argument_exception);
}

TEST(Spatial_references, snapping_rounds_each_attribute_to_its_grid) {
    // An origin off zero and unequal scales, so that mixing up two attributes would show. M has a
    // scale below 1, which makes its steps 2 wide.
    Spatial_reference_precision_descriptor grid{
        .false_x = 0.25, .xy_scale = 1, .z_scale = 10, .m_scale = 0.5};
    Polyline line;
    line.start_path(Point_3D{0.75, -0.5, 12.34});
    line.line_to(Point_3D{3.7, 2.6, 0});
    line.set_attribute(Semantics::M, 0, 0, 3.1);
    const Polyline original = line;
    // Captures by reference: each call takes the grid as it is then and changes `line` itself.
    const auto snap = [&] {
        Spatial_reference_impl::of(*Spatial_reference::create_local(nullptr, grid))
            .snap_geometry(line);
    };

    snap(); // floating point
    EXPECT_TRUE(line.equals(original));
    // The one change between the two calls, and it alone turns the rounding on.
    grid.precision = Spatial_reference_precision_descriptor::integer_53;
    snap();
    // x: 0.75 - 0.25 + 0.5 = 1, so 1 + 0.25 = 1.25. y: -0.5 + 0.5 = 0, as halves go up. z: 12.34 *
    // 10 + 0.5 = 123.9, so 123 / 10 = 12.3.
    EXPECT_EQ(line.get_xyz(0), (Point_3D{1.25, 0, 12.3}));
    // 3.1 * 0.5 + 0.5 = 2.05, so 2 / 0.5 = 4.
    EXPECT_EQ(line.get_attribute_as_dbl(Semantics::M, 0, 0), 4);
    // The second point goes from 3.7 to 3.25 and from 2.6 to 3. An envelope remembered from before
    // the snapping would still have the old values.
    EXPECT_EQ(line.get_envelope_2D(), (Envelope_2D{1.25, 0, 3.25, 3}));
}

TEST(Spatial_references, threads_agree_while_the_caches_turn_over) {
    const auto all_zones = [] {
        std::vector<std::shared_ptr<Spatial_reference>> kept;
        for (int zone = 0; zone < 120; ++zone) {
            // Northern and southern zones by turns: 32601, 32701, 32602 and so on up to 32760.
            // Most references are dropped at once, while every tenth is made a second time from
            // its text and kept.
            const auto reference = sr(32601 + zone / 2 + zone % 2 * 100);
            if (zone % 10 == 0)
                kept.push_back(Spatial_reference::create(reference->get_text()));
        }
        return kept;
    };
    auto other = std::async(std::launch::async, all_zones);
    // Equality goes by the address of the shared values, so both threads must have got the same
    // objects for each of the twelve systems, whichever of them made them first.
    EXPECT_TRUE(std::ranges::equal(all_zones(), other.get(),
                                   [](const auto& a, const auto& b) { return a->equals(*b); }));
}

TEST(Units, convert_and_compare_within_their_kind) {
    const auto metre = Unit::create(9001), foot = Unit::create(9002), radian = Unit::create(9101);
    EXPECT_DOUBLE_EQ(Unit::convert_units(2, *foot, *metre), 0.6096);
    // A length and an angle have no factor between them, so asking throws, whereas comparing them
    // is allowed and gives false.
    EXPECT_THROW(metre->get_conversion_factor(*radian), Invalid_argument_exception);
    EXPECT_FALSE(metre->equals(*radian));
    EXPECT_EQ(metre->get_name(), sr(3857)->get_unit()->get_name());
    EXPECT_EQ(sr(4326)->get_unit()->get_ID(), 9102);
    // The code of a coordinate system is not that of a unit.
    EXPECT_THROW(Unit::create(4326), Invalid_argument_exception);

    for (const auto& side : {metre, foot}) {
        // The cast to a reference throws if the unit is not a linear one.
        const auto square = Area_unit::create_from_linear_unit(dynamic_cast<Linear_unit&>(*side));
        // The factor is squared: 0.3048 * 0.3048 = 0.09290304 square metres for the foot.
        EXPECT_DOUBLE_EQ(square->get_unit_to_base_factor(),
                         std::pow(side->get_unit_to_base_factor(), 2));
        // The area unit has a code of its own that leads back to it, and the linear unit can be
        // recovered from it.
        EXPECT_TRUE(Unit::create(square->get_ID())->equals(*square));
        EXPECT_TRUE(Linear_unit::create_from_area_unit(*square)->equals(*side));
    }
}

} // namespace Vorl_runtimecore::Geometry::Reference_tests
