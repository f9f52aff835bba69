/*
 * Checks reading and writing of well-known text against exact strings, error numbers and buffer
 * contents. Most tests parse a text, write the object again and compare, so that one check covers
 * both directions. Whether an error record is passed to `parse` matters throughout: with one, the
 * first fault ends the reading; without one, reading goes on and may return an object that lacks
 * the faulty part. The message handler is shared state, which the one test that sets it also
 * resets.
 */
#include "core/pe_rs/text/tests/wkt_samples.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Wkt_samples {
namespace {

constexpr unsigned everything = PE_WKT_AUTH_ALL | PE_WKT_DISPNAME_ALL;

// `text` with one more part in its outermost element.
std::string with(std::string text, const std::string& part) {
    // Goes in before the last character, which must be the closing bracket: `with(metre, X)` gives
    // `UNIT["Meter",1.0,X]`. For a pair of systems the part would land in the second one.
    return text.insert(text.size() - 1, "," + part);
}

const std::string metadata = R"(METADATA["World",-180.0,-90.0,180.0,90.0,0.0,0.0174532925199433,)"
                             R"(1.5,1262])";
const std::string coefficients = R"(ARRAY["Coefficients",2,1.0,-0.5])";

TEST(Wkt, EveryTypeReadsBackAsWrittenAndSoDoesItsClone) {
    const std::string texts[] = {
        degree,
        metre,
        greenwich,
        spheroid,
        datum,
        wgs84,
        utm33,
        navd88,
        metadata,
        with(coefficients, R"(DISPNAME["Koeffizienten für x"])"),
        R"(AREAUNIT["Hectare",10000.0])",
        R"(UNIT["Cubit",0.4572])",
        R"(SPHEROID["Sphere",6371000.0,0.0])",
        R"(VDATUM["say ""when"", [please]"])",
        R"(AUTHORITY["EPSG",4326])",
        R"(DISPNAME["Zürich"])",
        R"(PROJECTION["Mercator"])",
        R"(PARAMETER["Scale_Factor",0.9996])",
        R"(METHOD["NTv2"])",
        R"(HTMETHOD["Affine_Parametric"])",
        R"(VTMETHOD["EGM96"])",
        R"(GEOXYZCS["XYZ",)" + wgs84 + "," + metre + "]",
        with(with(with(utm33, metadata), R"(DISPNAME["UTM"])"), R"(AUTHORITY["EPSG",32633])"),
        R"(HVCOORDSYS["Both",)" + utm33 + "," + navd88 + "]",
        utm33 + "," + navd88,
        transformation("NTv2", parameter("Dataset_germany/BETA2007", "0.0")),
        R"(VERTTRAN["Up",)" + wgs84 + "," + navd88 + "," + navd88 +
            R"(,VTMETHOD["Vertical_Offset"])" + parameter("Vertical_Offset", "2.5") + "]",
        R"(ADJHCS["Site",)" + utm33 + R"(,HTMETHOD["Affine_Parametric"],)" + coefficients + "," +
            metre + "]",
    };
    for (const std::string& text : texts) {
        SCOPED_TRACE(text);
        pe_err_t err;
        // With `err` given, an optional part that cannot be read fails the whole text, instead of
        // being left out and showing up only as a difference below.
        const pe_object_ptr object = parse(text, &err);
        ASSERT_TRUE(object) << err.text;
        EXPECT_EQ(object->status, PE_STATUS_STRING);
        // Codes are asked for only where the text has one, and then at the top, since that is
        // where the samples carry it.
        EXPECT_EQ(
            text_of(object.get(), PE_WKT_DISPNAME_ALL |
                                      (text.find("AUTHORITY") != text.npos ? PE_WKT_AUTH_TOP : 0)),
            text);

        const pe_object_ptr copy(pe_object_clone(object.get()));
        EXPECT_EQ(text_of(copy.get(), everything), text_of(object.get(), everything));
        // None of these three forms equals the sample text, so they are read back and compared as
        // objects. The XML form goes through the same `parse`, which knows it by its leading "<".
        for (const unsigned flags :
             {everything | PE_WKT_UNIT_TEXTS, PE_WKT_PRETTY_TABS, PE_WKT_XML})
            EXPECT_TRUE(pe_object_eq(parse(text_of(copy.get(), flags)).get(), object.get()))
                << flags;
    }
}

TEST(Wkt, AcceptsWhatOtherWritersEmit) {
    // The first text has a number before the keyword, round brackets, blanks within the quotes and
    // words after the end. The second has backslashes before its quotes, no closing bracket for
    // the datum, a shift of three values that is filled up to seven, and a flattening of
    // 298.2572236 that is read as 298.257223563. Further down, a flattening of 1e12 counts as a
    // sphere and becomes 0.0, and a prime meridian without a longitude gets 0.0.
    const std::pair<std::string, std::string> cases[] = {
        {"12 Ang_Unit ( \" Degree\t\" , 0.0174532925199433 ) trailing", degree},
        {R"(DATUM[\"D_WGS_1984\",TOWGS84[1,2,-3.5],ELLIPSOID["WGS_1984",6378137,298.2572236])",
         with(datum, "TOWGS84[1.0,2.0,-3.5,0.0,0.0,0.0,0.0]")},
        {with(metre, R"(AUTHORITY["OGC","CRS84"])"), metre},
        {R"(GEOGCS["GCS_WGS_1984",)" + degree + R"(,AXIS["Lat",NORTH],)" + greenwich + "," + datum +
             "]",
         wgs84},
        {R"(SPHEROID["Ball",1,1e12])", R"(SPHEROID["Ball",1.0,0.0])"},
        {R"(PRIMEM["Greenwich",AUTHORITY["EPSG",8901]])", greenwich},
        {R"(COMPD_CS["C",)" + navd88 + "]", R"(HVCOORDSYS["C",)" + navd88 + "]"},
        {R"(VERT_DATUM["V",2005])", R"(VDATUM["V"])"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text_of(parse(text).get()), expected);

    const pe_object_ptr unit(pe_angunit_from_string(degree.c_str()));
    // The text gives 15 digits, 0.0174532925199433, yet the factor must be the exact double for a
    // degree. Hence the comparison without a tolerance.
    EXPECT_EQ(pe_angunit_factor(unit.get()), 0.017453292519943295);
    // Asks for a geographic system in the text of a projected one, which is moreover enclosed in
    // quotes as a whole. The reader has to find the inner element all the same.
    const pe_object_ptr nested(pe_geogcs_from_string(('"' + utm33 + '"').c_str()));
    EXPECT_EQ(text_of(nested.get()), wgs84);
}

TEST(Wkt, NamesAreNotKeywords) {
    // A search for keywords that looked into quoted names would take this for a projected system,
    // because the name even has a bracket after the word.
    const std::string geographic =
        R"(GEOGCS["old projcs[1]",)" + datum + "," + greenwich + "," + degree + "]";
    EXPECT_EQ(text_of(pe_object_ptr(pe_coordsys_from_string(geographic.c_str())).get()),
              geographic);
    EXPECT_TRUE(pe_projcs_p(parse(projected("Fuller", "", "no vertcs here")).get()));
}

TEST(Wkt, RefusesWithTheFirstFault) {
    const std::string meridian = parameter("Central_Meridian", "3");
    // Keyword, name and 255 values make 257 parts, while the text itself stays short. So it is the
    // number of parts that is refused here, not the length.
    std::string many_tokens = "VDATUM[v";
    for (int i = 0; i < 255; ++i)
        many_tokens += ",1";

    // `message` is compared only where it is given. Some neighbouring rows differ in one detail to
    // keep two faults apart: `Vertical_Shift` is a parameter known elsewhere but not to Robinson
    // (424), `Colour` is not known at all (423). The array of 17 has as many values as it
    // announces and is refused nevertheless.
    const struct {
        std::string text;
        int number;
        const char* message = nullptr;
    } cases[] = {
        {" \n", 456},
        {"FOO[1,2]", 461, "Unrecognized object keyword in WKT string: FOO[1,2"},
        {"DATUM", 466},
        {R"(UNIT["Degree)", 469},
        {R"(UNIT["De"gree",1])", 458},
        {R"(DATUM["D",)" + spheroid + "x]", 458},
        {"VDATUM[\"" + std::string(3062, 'v') + "\"]", 467},
        {many_tokens + "]", 468},
        {R"(UNIT["Degree"])", 459},
        {R"(UNIT["Degree",-1])", 422, "Degree: -1.000000"},
        {R"(UNIT[Degree[1]])", 455},
        {R"(SPHEROID["S",0,300])", 420},
        {R"(SPHEROID["S",1,0.5])", 421},
        {R"(PRIMEM["P",180.5])", 419},
        {R"(ARRAY["A",3,1,2])", 425, "A: 3"},
        {R"(ARRAY["A",17,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17])", 425},
        {R"(DATUM["D"])", 442},
        {with(datum, spheroid), 415},
        {with(with(metre, R"(AUTHORITY["A",1])"), R"(AUTHORITY["A",2])"), 403},
        {R"(AUTHORITY["A",none])", 311},
        {R"(GEOGCS["G",)" + greenwich + "]", 431},
        {projected("Unheard_Of", meridian), 309},
        {projected("Mercator", meridian), 347, "Missing parameter: Standard_Parallel_1"},
        {projected("Robinson", meridian + parameter("Longitude_Of_Origin", "3")), 411,
         "Test: Longitude_Of_Origin"},
        {projected("Robinson", meridian + parameter("Vertical_Shift", "0")), 424},
        {projected("Robinson", meridian + parameter("Colour", "0")), 423},
        {R"(HVCOORDSYS["C",)" + utm33 + "," + wgs84 + "]", 404},
        {R"(HVCOORDSYS["C"])", 430},
        {with(transformation("Null", ""), wgs84), 406},
        {transformation("Molodensky", ""), 347, "Missing parameter: X_Axis_Translation"},
        {R"(VERTTRAN["Up",)" + utm33 + "," + navd88 + "," + navd88 + R"(,VTMETHOD["EGM96"]])", 312,
         "Up: projcs should be geogcs"},
    };
    for (const auto& [text, number, message] : cases) {
        // One of the texts has over 3000 characters, which would drown the message of a failure.
        SCOPED_TRACE(text.substr(0, 400));
        pe_err_t err;
        EXPECT_FALSE(parse(text, &err));
        EXPECT_EQ(err.number, number);
        if (message) {
            EXPECT_STREQ(err.text, message);
        }
        // Once more without a record: reading then goes on after a fault, but none of these texts
        // may yield an object that way.
        EXPECT_FALSE(parse(text));
    }
}

TEST(Wkt, LongestElementIsReadAndItsNameCut) {
    pe_err_t err;
    // Eight characters before the name, 3061 in it and two after it make 3071, which still passes.
    // One more character is refused with 467 in the test above.
    const pe_object_ptr object = parse("VDATUM[\"" + std::string(3061, 'v') + "\"]", &err);
    ASSERT_TRUE(object);
    EXPECT_EQ(object->name, std::string(79, 'v'));
    // The record holds a number although an object came back, for the name was cut from 3061 to 79
    // characters. Callers must therefore judge success by the object and not by `err.number`.
    EXPECT_EQ(err.number, 354);
}

TEST(Wkt, WithoutAnErrorRecordAllFaultsAreHeardAndOptionalPartsMayFail) {
    std::vector<int> heard;
    // The handler is a plain function pointer, so the lambda cannot capture anything; the vector
    // reaches it through `user`.
    pe_msg_setrtn(&heard, PE_ERR_ERROR, PE_ERR_TYPE_STRING,
                  [](void* user, const pe_err_t* message) {
                      static_cast<std::vector<int>*>(user)->push_back(message->number);
                  });
    EXPECT_FALSE(parse(R"(GEOGCS["G",PRIMEM["P",200]])"));
    // The handler must go before `heard` does, as it would otherwise write to a vector that no
    // longer exists. The parses below would also add to it.
    pe_msg_setrtn(nullptr, 0, 0, nullptr);
    // The order counts: the longitude of 200 is found first, and then come the complaints of the
    // geographic system around it.
    EXPECT_EQ(heard, (std::vector{419, 431, 440, 427}));

    const std::string broken = with(utm33, R"(METADATA["short",1])");
    pe_err_t err;
    EXPECT_FALSE(parse(broken, &err));
    EXPECT_STREQ(err.function, "pe_metadata_from_tokens");
    // Metadata would be written with flags of 0, so equality with `utm33` shows that the broken
    // part was left out.
    EXPECT_EQ(text_of(parse(broken).get()), utm33);

    const std::string half_a_pair = projected("Unheard_Of", "") + "," + navd88;
    EXPECT_FALSE(parse(half_a_pair, &err));
    EXPECT_EQ(err.number, 309);
    // Without a record even half of a pair may be lost: the projected system fails and the
    // vertical one comes back alone. The result can thus be of another type than the text
    // suggests.
    EXPECT_EQ(text_of(parse(half_a_pair).get()), navd88);
}

TEST(Wkt, SynonymsAreReadAsOwnNamesAndWrittenBack) {
    const pe_object_ptr system = parse(utm33);
    const std::string foreign = text_of(system.get(), 0, "EPSG");
    // The projected system and its unit take the EPSG spelling, while the geographic system within
    // keeps the engine's name.
    EXPECT_TRUE(foreign.starts_with(R"(PROJCS["WGS 84 / UTM zone 33N",GEOGCS["GCS_WGS_1984")"));
    EXPECT_TRUE(foreign.ends_with(R"(UNIT["metre",1.0]])"));

    const pe_object_ptr read(pe_projcs_from_string_auth(foreign.c_str(), "EPSG"));
    EXPECT_TRUE(pe_projcs_eq(read.get(), system.get()));
    // Names are written as they were read, without naming the authority again. Only
    // PE_WKT_CANONICAL brings back the engine's own.
    EXPECT_EQ(text_of(read.get()), foreign);
    EXPECT_EQ(text_of(read.get(), PE_WKT_CANONICAL), utm33);

    const std::string parameters =
        parameter("False_Easting", "0.0") + parameter("False_Northing", "0.0") +
        parameter("Central_Meridian", "3.0") + parameter("Standard_Parallel_1", "44.0") +
        parameter("Standard_Parallel_2", "49.0") + parameter("Latitude_Of_Origin", "46.5");
    // The second spelling is that of the second edition, with blanks and brackets. Both must end
    // as the name without a suffix.
    for (const char* name : {"Lambert_Conformal_Conic_2SP", "Lambert Conic Conformal (2SP)"})
        EXPECT_EQ(text_of(parse(projected(name, parameters)).get(), PE_WKT_CANONICAL),
                  projected("Lambert_Conformal_Conic", parameters));
}

TEST(Wkt, KnownDefinitionsAreCorrectedOnlyAtTheTop) {
    const std::string hong_kong =
        R"(DATUM["D_Hong_Kong_1963",SPHEROID["International_1924",6378388.0,297.0]])";
    // Read alone, the datum gets a longer name. Within a system it must not change the name of
    // that system, as the next check shows.
    EXPECT_STREQ(parse(hong_kong)->name, "D_Hong_Kong_1963_67");
    const auto system = [](const std::string& name, const std::string& datum,
                           const std::string& unit) {
        return "GEOGCS[\"" + name + "\"," + datum + "," + greenwich + "," + unit + "]";
    };
    EXPECT_STREQ(parse(system("GCS_Hong_Kong_1963", hong_kong, degree))->name,
                 "GCS_Hong_Kong_1963");
    const std::string carthage = R"(DATUM["D_Carthage",)" + spheroid + "]";
    // Here the unit decides: in grads the system is renamed, in degrees it keeps its name.
    EXPECT_STREQ(
        parse(system("GCS_Carthage", carthage, R"(UNIT["Grad",0.01570796326794897])"))->name,
        "GCS_Carthage_Grad");
    EXPECT_STREQ(parse(system("GCS_Carthage", carthage, degree))->name, "GCS_Carthage");

    const auto british_scale = [&](const std::string& easting) {
        const pe_object_ptr grid =
            parse(R"(PROJCS["British_National_Grid",)" + system("GCS_OSGB_1936", datum, degree) +
                  R"(,PROJECTION["Transverse_Mercator"])" + parameter("False_Easting", easting) +
                  parameter("False_Northing", "-100000") + parameter("Central_Meridian", "-2") +
                  parameter("Scale_Factor", "0.999601272") + parameter("Latitude_Of_Origin", "49") +
                  "," + metre + "]");
        // The parameters have fixed slots whatever their order in the text; slot 5 is the scale
        // factor here.
        return pe_parameter_value(pe_projcs_parameters_ptr(grid.get())[5]);
    };
    // 0.999601272 is corrected to 0.9996012717 only if the other values match the known grid as
    // well. With a false easting of 400001 the number stays as it was written.
    EXPECT_EQ(british_scale("400000"), 0.9996012717);
    EXPECT_EQ(british_scale("400001"), 0.999601272);
}

TEST(Wkt, FlagsChooseWhereAuthoritiesAndTextsStand) {
    const pe_object_ptr object = parse(with(wgs84, metadata));
    pe_geogcs_code_set(object.get(), 4326, 0, "EPSG", nullptr);
    // Changes the prime meridian within `object`, so its code turns up when the whole system is
    // written.
    pe_primem_code_set(pe_geogcs_primem(object.get()), 8901, 0, "EPSG", "9");
    const auto text = [&](unsigned flags) {
        return text_of(object.get(), flags | PE_WKT_NO_METADATA);
    };

    EXPECT_EQ(text(PE_WKT_AUTH_TOP), with(wgs84, R"(AUTHORITY["EPSG",4326])"));
    EXPECT_EQ(text(PE_WKT_AUTH_TOP | PE_WKT_AUTH_ALL), wgs84);
    // The prime meridian shows its own version, 9. The system was given none and shows 8.2.6. The
    // datum, spheroid and unit have no code, so PE_WKT_AUTH_ALL adds nothing to them.
    EXPECT_EQ(text(PE_WKT_AUTH_ALL | PE_WKT_AUTH_VERSION),
              R"(GEOGCS["GCS_WGS_1984",)" + datum + "," +
                  with(greenwich, R"(AUTHORITY["EPSG:9",8901])") + "," + degree +
                  R"(,AUTHORITY["EPSG:8.2.6",4326]])");

    char version[PE_VERSION_MAX];
    EXPECT_STREQ(pe_authority_version(parse(R"(AUTHORITY["EPSG:9.3",1])").get(), version), "9.3");
    // The empty plural has to keep its place, or "ft" would be read as the plural.
    const std::string foot = R"(UNIT["Foot",0.3048,"Fuß","","ft"])";
    EXPECT_EQ(text_of(parse(foot).get(), PE_WKT_UNIT_TEXTS), foot);
}

TEST(Wkt, PrettyLayout) {
    EXPECT_EQ(text_of(parse(wgs84).get(), PE_WKT_PRETTY),
              "GEOGCS[\"GCS_WGS_1984\",\n"
              " DATUM[\"D_WGS_1984\",\n"
              "  SPHEROID[\"WGS_1984\", 6378137.0, 298.257223563]],\n"
              " PRIMEM[\"Greenwich\", 0.0],\n"
              " UNIT[\"Degree\", 0.0174532925199433]]");
    // Source and destination are the same array, which must have room for the longer result. The
    // comma and the bracket within the quotes must not start a new line.
    char text[64] = R"(A["x,[y",B["z",1]])";
    EXPECT_STREQ(pe_str_expand_wkt(text, "> ", PE_WKT_PRETTY_TABS, sizeof text, text),
                 "> A[\"x,[y\",\n> \tB[\"z\", 1]]");
}

TEST(Wkt, ShortBufferStaysEmptyAndLearnsTheLength) {
    const pe_object_ptr object = parse(wgs84);
    for (const auto& [flags, length] : {std::pair(0u, 145), std::pair(PE_WKT_PRETTY, 158)}) {
        // The sizes run up to the first that fits: 145 characters need 146 bytes. Each smaller
        // size must return the length and leave the buffer empty.
        for (int size = 1; size <= length + 1; ++size) {
            std::string buffer(200, '#');
            const int result = pe_geogcs_to_string_len(object.get(), flags, size, buffer.data());
            ASSERT_EQ(result, size > length ? 0 : length);
            ASSERT_EQ(int(std::strlen(buffer.c_str())), size > length ? length : 0);
            // Nothing may be written at or beyond `size`, so the filler has to be intact from
            // there on.
            ASSERT_EQ(buffer.find_first_not_of('#', size), buffer.npos);
        }
    }
    char buffer[8] = "old";
    // A geographic system is no projected one, which gives -1. The old content must go even then.
    EXPECT_EQ(pe_projcs_to_string_len(object.get(), 0, sizeof buffer, buffer), -1);
    EXPECT_STREQ(buffer, "");
}

} // namespace
} // namespace Wkt_samples
