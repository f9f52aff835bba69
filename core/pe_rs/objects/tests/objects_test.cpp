/*
 * Checks the rules that the object layer promises its callers: equality, ownership after a
 * refusal, lazily made authorities, registry look-ups, unit changes and the loading of constants.
 * Systems are mainly parsed from text assembled by the sample helpers, and smart pointers own the
 * results. The tests of loading instead build a projection and a method from small scripted
 * functions, which share the global counters and the result to return. A test that counts calls
 * therefore has to reset those globals before its first load.
 */
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/text/tests/wkt_samples.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <gtest/gtest.h>

#include <numbers>
#include <thread>
#include <vector>

namespace Wkt_samples {
namespace {

// Radians in one degree. A grad is 0.9 degree, so `radians * 0.9` is the factor of that unit.
constexpr double radians = std::numbers::pi / 180;
const std::string meridian = parameter("Central_Meridian", "-96");

// A null `second` leaves the parameter out altogether, which is not the same as passing "0": the
// Albers cases below tell the two apart.
std::string parallels(const char* first, const char* second = nullptr) {
    return meridian + parameter("Standard_Parallel_1", first) +
           (second ? parameter("Standard_Parallel_2", second) : "");
}

TEST(Objects, Equality) {
    // The grid file is part of the parameter's name, as in `Dataset_conus`, and its value is just
    // 0. Equality of two grid transformations therefore depends on comparing names, where a
    // leading folder such as `usa/` does not count.
    const auto grid = [](const char* method, const char* file) {
        return transformation(method, parameter(std::string("Dataset_") + file, "0"));
    };
    // Whether this value matters depends on the projection. Mercator with a standard parallel is
    // equal with and without it, while Cassini and Lambert with one parallel are not. A scale
    // factor of 1 or a false easting of 0 equals a missing parameter.
    const std::string scale = parameter("Scale_Factor", "0.9996");
    const std::string origin = parameter("Latitude_Of_Origin", "45");
    const char* const lambert = "Lambert_Conformal_Conic";
    // Several pairs sit on either side of a tolerance. A unit factor that is off by 2e-15 still
    // matches, but one that is off by 1e-14 does not. An inverse flattening of 298.25722356301
    // matches 298.257223563, but 298.257222101 does not. The value 1e999 is beyond the range of a
    // double and must not pass as close to 1.
    const struct {
        std::string a, b;
        bool equal;
    } cases[] = {
        {metre, R"(LINUNIT["METER",1.000000000000002])", true},
        {R"(UNIT["Rope",1])", R"(LINUNIT["Rope",1.00000000000001])", false},
        {R"(UNIT["Rope",1])", R"(LINUNIT["Rope",1])", true},
        {R"(ANGUNIT["Rope",1])", R"(LINUNIT["Rope",1])", false},
        {R"(PARAMETER["P",1e999])", R"(PARAMETER["P",1])", false},
        {R"(SPHEROID["S",6378137,298.257223563])", R"(SPHEROID["S",6378137,298.25722356301])",
         true},
        {R"(SPHEROID["S",6378137,298.257223563])", R"(SPHEROID["S",6378137,298.257222101])", false},
        {datum, R"(DATUM["wgs 1984",)" + spheroid + "]", true},
        {datum, R"(VDATUM["D_WGS_1984"])", false},
        {wgs84, R"(GEOGCS["WGS_1984",)" + datum + "," + greenwich + "," + degree + "]", true},
        {wgs84, R"(GEOGCS["WGS_1984",)" + datum + R"(,PRIMEM["Greenwich",1],)" + degree + "]",
         false},
        {R"(AUTHORITY["EPSG:1",4326])", R"(AUTHORITY["epsg:2",4326])", true},
        {R"(HVCOORDSYS["Named",)" + wgs84 + "," + navd88 + "]", wgs84 + "," + navd88, true},
        {R"(HVCOORDSYS["Named",)" + navd88 + "]", wgs84 + "," + navd88, false},
        {grid("NADCON", "usa/conus"), grid("HARN", "conus"), true},
        {grid("NADCON", "conus"), grid("NADCON", "alaska"), false},
        {grid("NADCON", "conus"), grid("NTv2", "conus"), false},
        {projected("Gauss_Kruger", meridian), projected("Transverse_Mercator", meridian), true},
        {projected("Cassini", meridian), projected("Cassini", meridian, "Other"), false},
        {projected("Cassini", meridian), projected("Cassini", meridian + scale), false},
        {projected("Cassini", meridian),
         projected("Cassini",
                   meridian + parameter("Scale_Factor", "1") + parameter("False_Easting", "0")),
         true},
        {projected("Mercator", parallels("0")), projected("Mercator", parallels("0") + scale),
         true},
        {projected("Mercator", parallels("0")), projected("Mercator", parallels("1")), false},
        {projected("Albers", parallels("20", "60")), projected("Albers", parallels("60", "20")),
         true},
        {projected("Albers", parallels("45")), projected("Albers", parallels("45", "45")), true},
        {projected("Albers", parallels("45")), projected("Albers", parallels("45", "0")), false},
        {projected(lambert, meridian + origin), projected(lambert, parallels("45") + origin), true},
        {projected(lambert, parallels("45")), projected(lambert, parallels("45") + scale), false},
    };
    // Each pair is compared in both orders, because a rule that looks at the parameters of one
    // side alone could give an answer that depends on the order.
    for (const auto& [a, b, equal] : cases) {
        const pe_object_ptr first = parse(a), second = parse(b);
        ASSERT_TRUE(first && second) << a << '\n' << b;
        EXPECT_EQ(pe_object_eq(first.get(), second.get()), equal) << a << '\n' << b;
        EXPECT_EQ(pe_object_eq(second.get(), first.get()), equal) << b << '\n' << a;
    }
}

// Constructors take their components only on success. The smart pointers here thus go on owning
// what they pass, and a constructor that freed an argument before refusing would cause a second
// free at the end of the test.
TEST(Objects, RefusedArgumentsStayWithTheCaller) {
    const pe_object_ptr a_datum = parse(datum), primem = parse(greenwich), unit = parse(metre);
    pe_err_t err;
    // Wrapping the result frees an object that was made against expectation. The answer is then 0,
    // which matches none of the expected numbers.
    const auto refusal = [&err](pe_object_t* made) { return pe_object_ptr(made) ? 0 : err.number; };
    const pe_gcs_extent_t extent;

    // The metre is a unit of length, where a geographic system needs an angular one.
    EXPECT_EQ(refusal(pe_geogcs_new_errext("G", a_datum.get(), primem.get(), unit.get(), &err)),
              322);
    EXPECT_EQ(refusal(pe_geogcs_new_errext("G", primem.get(), nullptr, nullptr, &err)), 334);
    EXPECT_EQ(refusal(pe_datum_new_errext("D", a_datum.get(), &err)), 327);
    EXPECT_EQ(refusal(pe_vertcs_new_errext("V", a_datum.get(), nullptr, unit.get(), &err)), 330);
    EXPECT_EQ(refusal(pe_hvcoordsys_new_errext(nullptr, nullptr, &err)), 339);
    EXPECT_EQ(refusal(pe_linunit_new_errext("U", 0, &err)), 304);
    EXPECT_EQ(refusal(pe_spheroid_new_errext("S", 1, 1.0000001, &err)), 303);
    EXPECT_EQ(refusal(pe_metadata_new_errext("M", &extent, -1, 0, &err)), 352);
    EXPECT_EQ(refusal(pe_projection_new_errext("None", nullptr, nullptr, nullptr, &err)), 340);
    EXPECT_EQ(refusal(pe_methlist_method_from_code(9999, &err)), 215);
    EXPECT_STREQ(err.text, "Invalid method factory code: 9999");
    // The datum went through three refused calls above, and its text must have come through them
    // unchanged.
    EXPECT_EQ(text_of(a_datum.get()), datum);
}

TEST(Objects, AnotherTypeIsLeftAlone) {
    const pe_object_ptr object = parse(datum), name(pe_dispname_new("Name"));
    // The buffer starts with text, so that returning it unwritten would not pass for the empty
    // name.
    char buffer[PE_NAME_MAX] = "old";
    EXPECT_STREQ(pe_geogcs_name(object.get(), buffer), "");
    EXPECT_FALSE(pe_geogcs_clone(object.get()));
    pe_geogcs_dispname_set(object.get(), name.get());
    // Deleting through the wrong type must do nothing. Otherwise the next line would read freed
    // memory and `object` would free it again.
    pe_coordsys_del(object.get());
    EXPECT_EQ(text_of(object.get(), PE_WKT_DISPNAME_ALL), datum);
}

TEST(Objects, AuthorityIsMadeOnceAndClonedWithTheIdentity) {
    const pe_object_ptr object = parse(wgs84);
    pe_geogcs_code_set(object.get(), 4326, 3, "", "");
    // Without an authority name there is nothing to make an authority from, so the result is null
    // although a code is set.
    EXPECT_FALSE(pe_geogcs_authority(object.get()));
    pe_geogcs_code_set(object.get(), 4326, 3, "EPSG", "");
    pe_object_t* authority = pe_geogcs_authority(object.get());
    // The authority already exists by now, so the new code does not reach it. From here on the
    // code is 4269 while the authority keeps 4326, and the clone must copy both as they are.
    pe_geogcs_code_set(object.get(), 4269, 3, "EPSG", "");
    // Setting the authority that the object already holds must not free it first and then use it.
    pe_geogcs_authority_set(object.get(), authority);
    pe_geogcs_uname_set(object.get(), u"Welt");

    const pe_object_ptr copy(pe_geogcs_clone(object.get()));
    EXPECT_NE(pe_geogcs_authority(copy.get()), authority);
    EXPECT_EQ(pe_authority_authcode(pe_geogcs_authority(copy.get())), 4326);
    EXPECT_EQ(pe_geogcs_code(copy.get()), 4269);
    EXPECT_EQ(pe_geogcs_dbid(copy.get()), 3);
    // Room for two names of PE_NAME_MAX - 1 characters, the three characters of " (" and ")", and
    // the terminator: 2 * PE_NAME_MAX + 2 in all.
    char16_t name[2 * PE_NAME_MAX + 2];
    EXPECT_EQ(std::u16string(pe_geogcs_uname_ext(copy.get(), 2, name)), u"Welt (GCS_WGS_1984)");
}

TEST(Objects, BuiltInValuesAreFoundByNameAndCode) {
    for (const pe_spheroid_row_t& row : pe_spheroid_tbl) {
        // Both values are slightly off but within tolerance. Validation must find the row and
        // overwrite them with its exact numbers, hence the comparison with `==` below.
        double axis = row.axis + 0.005, flattening = row.flattening + 1e-9;
        EXPECT_EQ(pe_spheroid_validate(row.name, &axis, &flattening), &row);
        EXPECT_TRUE(axis == row.axis && flattening == row.flattening) << row.name;
    }
    // The axis is 0.1 m off, too far to match. The flattening by itself is within about 4e-11 of
    // the row, so leaving it unchanged shows that the two values are corrected together or not at
    // all.
    double axis = 6378137.1, flattening = 0.0033528107;
    pe_spheroid_validate("wgs 1984", &axis, &flattening);
    EXPECT_EQ(flattening, 0.0033528107);

    // The name alone does not decide the type: with 0.3048 "Foot" is recognised as a linear unit,
    // but with 0.5 it stays a plain unit.
    EXPECT_EQ(pe_object_ptr(pe_unit_new("Foot", 0.3048))->type, PE_TYPE_LINUNIT);
    EXPECT_EQ(pe_object_ptr(pe_unit_new("Foot", 0.5))->type, PE_TYPE_UNIT);
    // From metres to US survey feet, of 1200/3937 m each. The international foot would give
    // 3.28084 instead of 3.28083.
    EXPECT_DOUBLE_EQ(pe_linunit_conversion_factor_from_codes(9001, 9003), 3937.0 / 1200);
    EXPECT_TRUE(std::isnan(pe_angunit_conversion_factor_from_codes(9102, 1)));
}

TEST(Registries, EveryMethodIsValidWithItsDefaultsAndWithNoFewer) {
    const auto check = [](pe_object_t* made, auto defaults, auto valid) {
        const pe_object_ptr method(made);
        ASSERT_TRUE(method);
        // Left uninitialised, so `defaults` has to write every slot, with null for the unused
        // ones. The loop below reads and frees them all.
        pe_object_t* slots[PE_PARM_MAX];
        int count = defaults(method.get(), slots);
        EXPECT_TRUE(valid(slots, "T", method->code, nullptr)) << method->name;
        for (pe_object_t*& slot : slots) {
            // `taken` frees the parameter, and its slot stays empty for the later rounds. Each
            // removal lowers `count`, which must end at 0: this proves that `defaults` returned
            // the number of slots it filled.
            if (const pe_object_ptr taken{std::exchange(slot, nullptr)}) {
                pe_err_t err = {};
                EXPECT_FALSE(valid(slots, "T", method->code, &err)) << method->name;
                EXPECT_EQ(err.number, 347);
                --count;
            }
        }
        EXPECT_EQ(count, 0);
    };
    // One registry is read by name and the other by code, so the loops cover both kinds of look-up
    // as well.
    for (const pe_mth_vector_t* entry : pe_methlist_tbl)
        check(pe_methlist_method_from_name(entry->name, nullptr), pe_method_defaults,
              pe_method_valid);
    for (const pe_vtm_vector_t* entry : pe_vtmethlist_tbl)
        check(pe_vtmethlist_vtmethod_from_code(entry->code, nullptr), pe_vtmethod_defaults,
              pe_vtmethod_valid);
}

TEST(Registries, LookUps) {
    // Each entry must be found by its own code and name. Two entries that shared one would fail
    // here, since a look-up returns a single entry.
    for (const pe_prj_vector_t* entry : pe_projlist_tbl) {
        EXPECT_EQ(pe_projlist_from_code(entry->code), entry);
        EXPECT_EQ(pe_projlist_from_name(entry->name), entry);
    }
    EXPECT_FALSE(pe_projlist_from_indx(pe_projlist_count()));
    // Names match without regard to case or to the kind of separator. A dataset name is recognised
    // by its prefix, which must end at a separator, so "Datasets" is unknown.
    EXPECT_EQ(pe_parmlist_index_from_name("false easting"), 0);
    EXPECT_EQ(pe_parmlist_index_from_name("DATASET-conus"), 15);
    EXPECT_EQ(pe_parmlist_index_from_name("Datasets"), -1);
    EXPECT_FALSE(pe_parmlist_from_name(nullptr));
}

TEST(Projcs, ParameterArrayIsInRadiansAndMetresWithTheGapsFilled) {
    const pe_object_ptr in_metres =
        parse(projected("Lambert_Conformal_Conic", meridian + parameter("False_Easting", "600") +
                                                       parameter("Latitude_Of_Origin", "45") +
                                                       parameter("Height", "30")));
    const pe_object_ptr foot(pe_linunit_new("Foot", 0.3048)),
        grad(pe_angunit_new("Grad", radians * 0.9));
    pe_projcs_code_set(in_metres.get(), 1234, 0, "EPSG", "");
    // Latitude 45 becomes 45 / 0.9 = 50 grads in slot 6. The altered system is no longer the
    // registered one, so its code falls back to -1.
    const pe_object_ptr in_feet(
        pe_projcs_clone_alterunits(in_metres.get(), foot.get(), grad.get()));
    EXPECT_EQ(pe_projcs_code(in_feet.get()), -1);
    EXPECT_DOUBLE_EQ(pe_parameter_value(pe_projcs_parameters_ptr(in_feet.get())[6]), 50);

    // No standard parallel was given, so slots 3 and 4 take the latitude of origin from slot 6.
    // Slot 5 is the missing scale factor, filled with 1.
    const double expected[PE_PARM_MAX] = {
        600, 0, -96 * radians, 45 * radians, 45 * radians, 1, 45 * radians, 0, 0, 0, 0, 0, 0, 0,
        0,   30};
    // The units must cancel out: both systems describe the same projection, so their arrays agree
    // in radians and metres.
    for (const pe_object_t* system : {in_metres.get(), in_feet.get()}) {
        double values[PE_PARM_MAX];
        pe_projcs_parm_array(system, values);
        for (int slot = 0; slot < PE_PARM_MAX; ++slot)
            EXPECT_DOUBLE_EQ(values[slot], expected[slot]) << slot;
    }

    // Changing metres to metres alters nothing, so the result is a plain clone and keeps its code.
    const pe_object_ptr same(
        pe_projcs_clone_alterunits(in_metres.get(), parse(metre).get(), nullptr));
    EXPECT_EQ(pe_projcs_code(same.get()), 1234);
    // Slot 15 held a height above, but here it holds an option. Conversion must go by what the
    // parameter is and not by its slot, or the 2 would be divided by 0.3048.
    const pe_object_ptr cube = parse(projected("Cube", meridian + parameter("Option", "2")));
    const pe_object_ptr cube_in_feet(pe_projcs_clone_alterunits(cube.get(), foot.get(), nullptr));
    EXPECT_EQ(pe_parameter_value(pe_projcs_parameters_ptr(cube_in_feet.get())[15]), 2);
}

TEST(Vertcs, ShiftKeepsItsLengthInAnotherUnit) {
    const pe_object_ptr system = parse(navd88), foot(pe_linunit_new("Foot", 0.3048));
    // 10 m is 10 / 0.3048 = 32.8084 feet. The parameter in slot 1 is not a length and keeps its
    // value.
    pe_parameter_value_set(pe_vertcs_parameters_ptr(system.get())[0], 10);
    const pe_object_ptr in_feet(pe_vertcs_clone_alterunits(system.get(), foot.get()));
    EXPECT_DOUBLE_EQ(pe_parameter_value(pe_vertcs_parameters_ptr(in_feet.get())[0]),
                     32.80839895013123);
    EXPECT_EQ(pe_parameter_value(pe_vertcs_parameters_ptr(in_feet.get())[1]), 1);
}

// What the scripted constants functions below return, and how often they ran.
int load_result;
// Atomic because loaders may run on several threads. These are globals because the scripted
// lambdas become plain function pointers, which cannot capture anything.
std::atomic<int> loads, unloads;

int slow_load() {
    ++loads;
    // The pause keeps the first loader busy long enough for the other threads to arrive while it
    // still holds the lock.
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return load_result;
}

pe_object_ptr scripted_projcs() {
    // Coordinates pass through unchanged, so the results in the tests below show the handling of
    // units and false origin alone.
    const pe_prj_func identity = [](auto, auto, int n, auto, auto, auto) { return n; };
    pe_object_t* slots[PE_PARM_MAX] = {pe_parameter_new("False_Easting", 1000)};
    pe_object_t* projection = pe_projection_new_extended(
        "Scripted", identity, identity, nullptr, pe_horizon_gcs_normal_cylindrical, nullptr,
        nullptr, [](auto, auto, auto) { return slow_load(); }, nullptr);
    // The new system takes over the geographic system, projection, parameter and unit. `slots`
    // itself is a local array whose pointers are copied.
    return pe_object_ptr(pe_projcs_new("P", parse(wgs84).release(), projection, slots,
                                       pe_linunit_new("Kilometer", 1000)));
}

TEST(Projcs, ThreadsShareOneLoadAndOneAuthority) {
    const pe_object_ptr system = scripted_projcs();
    pe_projcs_code_set(system.get(), 1, 0, "EPSG", "");
    // `load_result` is a plain int, so it is set before the threads start and not touched while
    // they run.
    loads = load_result = 0;
    std::vector<pe_object_t*> authorities(4);
    {
        // Leaving this block joins the threads, so the checks after it see finished work.
        std::vector<std::jthread> threads;
        // The loop variable is a reference, so each thread writes to its own element of the
        // vector, which is not resized meanwhile.
        for (pe_object_t*& authority : authorities) {
            threads.emplace_back([&] {
                authority = pe_projcs_authority(system.get());
                const pe_object_ptr copy(pe_projcs_clone(system.get()));
                // A clone may be taken while another thread is loading, and it starts without
                // constants in either case.
                EXPECT_EQ(pe_projcs_constants_status(copy.get()), PE_CONSTANTS_NOT_LOADED);
                // The false easting of 1000 km arrives as 1e6 metres, and only after loading has
                // finished.
                EXPECT_EQ(pe_projcs_setup(system.get())->parm[0], 1e6);
            });
        }
    }
    EXPECT_EQ(loads, 1);
    EXPECT_EQ(authorities, std::vector(4, pe_projcs_authority(system.get())));
}

TEST(Projcs, FailedConstantsAreTriedAgainOnlyAfterUnloading) {
    const pe_object_ptr system = scripted_projcs();
    load_result = -1;
    EXPECT_FALSE(pe_projcs_load_constants(system.get()));
    load_result = 0;
    // The loader would succeed now, but it is not asked again: the failure is settled until the
    // constants are unloaded.
    EXPECT_FALSE(pe_projcs_load_constants(system.get()));
    pe_projcs_unload_constants(system.get());
    EXPECT_TRUE(pe_projcs_load_constants(system.get()));
    EXPECT_TRUE(pe_projcs_isconstloaded(system.get()));
}

TEST(Projcs, HorizonComesInTheSystemsUnitWithItsFalseOrigin) {
    double min[2], max[2];
    ASSERT_EQ(pe_horizon_default_pcsminmax(scripted_projcs().get(), min, max), 1);
    // The unscaled horizon reaches pi to either side and pi/2 up. Taken as metres, that is pi/1000
    // and pi/2000 kilometres, and the false easting moves the left edge to 1000 - 0.00314 =
    // 999.99686.
    EXPECT_NEAR(min[0], 1000 - std::numbers::pi / 1000, 1e-9);
    EXPECT_DOUBLE_EQ(max[1], std::numbers::pi / 2000);
}

TEST(Geogtran, LoadingFollowsWhatTheMethodAnswers) {
    const pe_mth_func identity = [](auto, auto, auto, auto, int n, auto, auto) { return n; };
    const pe_mth_load_func load = [](auto, const char* dataset, auto, auto) {
        // The loader receives the parameter's name, since that is what identifies the grid.
        EXPECT_STREQ(dataset, "Dataset_grid");
        return slow_load();
    };
    pe_object_t* slots[PE_PARM_MAX] = {};
    slots[PE_SLOT_DATASET] = pe_parameter_new("Dataset_grid", 0);
    pe_object_ptr shift(
        pe_geogtran_new("T", parse(wgs84).release(), parse(wgs84).release(),
                        pe_method_new_extended(
                            "Scripted", identity, identity, load, [](auto) { ++unloads; }, nullptr),
                        slots));
    const auto load_with = [&](int result) {
        load_result = result;
        return pe_geogtran_load_constants(shift.get());
    };
    loads = unloads = 0;

    // An answer of 0 settles nothing, so the next call asks the loader again. Being outside the
    // extent is settled, so the third call returns false without loading, which makes two loads.
    EXPECT_FALSE(load_with(0));
    EXPECT_FALSE(load_with(PE_CONSTANTS_OUTSIDE_EXTENT));
    EXPECT_FALSE(load_with(PE_CONSTANTS_LOADED));
    EXPECT_EQ(loads, 2);
    // The release function runs even though no constants were loaded, so it has to cope with a
    // null record. This is the first of the two unloads counted below.
    pe_geogtran_unload_constants(shift.get());
    EXPECT_TRUE(load_with(PE_CONSTANTS_LOADED));
    // The constants are loaded already, so the loader does not run and its failure has no effect.
    EXPECT_TRUE(load_with(PE_CONSTANTS_FAILED));
    // Destroying the transformation releases its constants through the method, which must still
    // exist at that point. This is the second unload.
    shift.reset();
    EXPECT_EQ(unloads, 2);
}

} // namespace
} // namespace Wkt_samples
