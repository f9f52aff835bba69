/*
 * Writes small locators to temporary folders, opens them again with Geocoder::create and checks
 * what searches return. Two tests run over the whole table of encodings, so the same data must
 * give the same answers however it is stored. The data comes from three routes: a generated
 * description, a list of addresses turned into a description, and map extracts passed through
 * gather. The last test damages the generated description and expects the writer to refuse it.
 */
#include "core/geometry/model/polygon.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/osm_locators.h"
#include "sample_data/locator/tests/asking.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <random>

namespace Sample_data::Locator {
namespace {

namespace Geometry = Vorl_runtimecore::Geometry;

// The first entry keeps every default and the others override members in different mixes; a member
// left out of an entry keeps its default too. Both tests that loop over this table pick up a new
// entry without further change.
const Encoding c_encodings[] = {
    {},
    {.symbols = Encoding::Symbols::integer_table,
     .repeat_bits = true,
     .scaled = true,
     .compress_texts = false,
     .block_size = 7,
     .wide_index = true,
     .shapes_per_block = 3,
     .fixed_start = true,
     .segment_size = 13,
     .scatter_segments = true},
    {.symbols = Encoding::Symbols::bit_string_table,
     .from_base = true,
     .block_size = 1,
     .shapes_per_block = 1,
     .repeat_first_point = true},
    {.repeat_bits = true, .from_base = true, .scaled = true, .repeat_first_point = true},
};

// Each record is found by "<kind> <name>".
Description describe_random_records() {
    // The order of the fields is also the order of the values in each record below, since the test
    // pairs fields[column] with values[column].
    Description description{
        .single_line = Input{"SingleLine"},
        .single_line_symbol = "Line",
        .symbols = {{"Line", {{{symbol("Both").searches("all")}, Result{search("all")}}}},
                    {"Both", {{{symbol("Kind").as_word(), symbol("Name").as_word()}}}},
                    {"Kind"},
                    {"Name"}},
        .fields = {{.name = "Kind", .symbol = "Kind"},
                   {.name = "Name", .symbol = "Name"},
                   {"Note", Field::Storage::text},
                   {"Small", Field::Storage::uint32},
                   {"Large", Field::Storage::uint64}},
        .links = {{"Name", "Kind"}, {"Kind"}},
        .geometry = {.kind = Geometry_format::Kind::areas, .has_z = true, .has_m = true}};
    // Every field is also an output under its own name, so that each stored value can be compared
    // after a search.
    for (const Field& stored : description.fields)
        description.outputs.push_back({stored.name, field(stored.name)});

    // With a fixed seed the engine gives the same sequence on every run, so a failure can be
    // repeated.
    std::mt19937_64 random(29);
    const std::string notes[] = {"", "𠮷野家", "aaaaaaaaaaaaaaaaaaaaaaaa", "Straße"};
    // Multiples of 1/8 below 512. Divided by 16 they are still exact in binary, so the input
    // coordinates themselves carry no rounding.
    const auto fraction = [&] { return double(random() % 4096) / 8; };
    for (int number = 0; number < 300; ++number) {
        Record record{{number % 3 ? "Öl" : "Ölhof", std::to_string(number / 2) + "x",
                       notes[random() % 4], std::to_string(std::uint32_t(random()) / 6 * 6),
                       std::to_string(random() >> random() % 64)}};
        // Odd records lose the trailing x, which makes all names distinct: records 10 and 11
        // become "5x" and "5". One name is thus often the beginning of another, and "Öl 0" must
        // find record 1 but not record 0, "Ölhof 0x".
        record.values[1].resize(record.values[1].size() - number % 2);
        // One to three parts with three to six vertices each.
        for (std::size_t part = random() % 3 + 1; part > 0; --part) {
            Path& path = record.shape.emplace_back();
            for (std::size_t count = random() % 4 + 3; count > 0; --count)
                path.push_back({fraction() / 16 - 20, fraction() / 16, fraction(), -fraction()});
        }
        description.records.push_back(std::move(record));
    }
    return description;
}

// The cast throws std::bad_cast if the geometry is no polygon. A failed ASSERT leaves only this
// function, and the calling test goes on with its next record.
void expect_shape(const Geometry::Geometry& geometry, const Shape& shape) {
    const auto& polygon = dynamic_cast<const Geometry::Polygon&>(geometry);
    ASSERT_EQ(polygon.get_path_count(), std::ssize(shape));
    // Points are numbered through all paths without starting again, so after the loops the index
    // is the expected total.
    std::int64_t index = 0;
    for (const Path& path : shape) {
        for (const Vertex& vertex : path) {
            Geometry::Point point;
            polygon.get_point_by_val(index++, point);
            EXPECT_NEAR(point.get_x(), vertex.x, 1e-7);
            EXPECT_NEAR(point.get_y(), vertex.y, 1e-7);
            EXPECT_NEAR(point.get_z(), vertex.z, 1e-9);
            EXPECT_NEAR(point.get_m(), vertex.m, 1e-9);
        }
    }
    // Catches surplus points, such as a first point that is repeated in storage and then handed
    // out as well.
    EXPECT_EQ(polygon.get_point_count(), index);
}

TEST(Locator_writer, every_encoding_is_read_back) {
    const Description description = describe_random_records();
    const Testing::Temporary_folder folder;
    for (const Encoding& encoding : c_encodings) {
        // Names the failing encoding by its index in the table, which works only because the loop
        // variable is a reference into the array.
        SCOPED_TRACE(&encoding - c_encodings);
        const auto locator =
            Geocoder::create(write_locator(folder.path(), "random", description, encoding),
                             {.preload_dictionaries = encoding.scaled});
        for (const Record& record : description.records) {
            const Candidates found = find(*locator, record.values[0] + ' ' + record.values[1]);
            ASSERT_EQ(found.size(), 1u) << record.values[1];
            for (std::size_t column = 0; column < record.values.size(); ++column)
                EXPECT_EQ(found[0].attributes.at(description.fields[column].name),
                          record.values[column]);
            expect_shape(*found[0].location, record.shape);
        }
    }
}

TEST(Locator_writer, null_shapes_are_passed_over_in_reverse) {
    std::vector<Address> addresses;
    for (int number = 0; number < 40; ++number)
        addresses.push_back({"Weg", std::to_string(number), {}, {number * 0.001, 0}});
    Description description = describe_addresses(addresses);
    // Only houses 0, 4, 8 and so on keep a shape. This relies on the records being in the order of
    // the addresses.
    for (std::size_t number = 0; number < 40; ++number)
        if (number % 4 != 0)
            description.records[number].shape.clear();

    const Testing::Temporary_folder folder;
    for (const Encoding& encoding : c_encodings) {
        const auto locator =
            Geocoder::create(write_locator(folder.path(), "sparse", description, encoding));
        // Asks at the place of the next house, whose shape was cleared. For number 4 that is x =
        // 0.005: house 4 is 0.001 away and house 8 is 0.003 away, so "Weg 4" must win.
        for (int number = 0; number < 36; number += 4)
            EXPECT_EQ(reverse_geocode(*locator, {(number + 1) * 0.001, 0}, 500).at(0).address,
                      "Weg " + std::to_string(number));
    }
}

TEST(Locator_writer, an_extract_elsewhere_has_its_own_words) {
    Osm::Extract extract;
    // Both ways contain node 2, which makes the corner that the intersection search below finds at
    // -71.098.
    extract.ways = {{1, {1, 2}, {{-71.1, 42.3}, {-71.098, 42.3}}, {}},
                    {2, {2, 3}, {{-71.098, 42.3}, {-71.098, 42.301}}, {}}};
    extract.ways[0].tags.assign({{"highway", "residential"}, {"name", "West Main Street"}});
    extract.ways[1].tags.assign({{"highway", "residential"}, {"name", "First Avenue"}});
    for (const auto& [house, lon] :
         {std::pair("110", -71.0982), std::pair("130; 130a", -71.0998)}) {
        // Latitude 42.3002 puts the houses north of the street, which runs along 42.3.
        extract.nodes.push_back({0, {lon, 42.3002}, {}});
        extract.nodes.back().tags.assign(
            {{"addr:street", "West Main Street"}, {"addr:housenumber", house}});
    }

    const Testing::Temporary_folder folder;
    const auto all = Geocoder::create(write_locators(folder.path(), gather(extract)));
    EXPECT_EQ(find(*all, "110 west main st").at(0).score, 100);
    EXPECT_EQ(find(*all, "130a West Main Street").at(0).score, 100);
    // The odd side has no houses.
    EXPECT_EQ(find(*all, "115 West Main St.").at(0).attributes.at("Addr_type"), "Place");
    // House 114 is interpolated: it lies (114 - 110) / (130 - 110) = 0.2 of the way from -71.0982
    // to -71.0998, which is -71.09852. The latitude must fall on the side of the houses.
    const Osm::Position between =
        position_of(geocode(*all, {{"Address", "114 West Main St."}}).at(0));
    EXPECT_NEAR(between.lon, -71.09852, 1e-6);
    EXPECT_GT(between.lat, 42.3);
    EXPECT_NEAR(position_of(find(*all, "First Ave and West Main St").at(0)).lon, -71.098, 1e-7);

    EXPECT_NEAR(position_of(find(*all, "46,8°N 71,2°W").at(0)).lon, -71.2, 1e-9);
    EXPECT_TRUE(find(*all, "46,8°N 71,2°O").empty()); // the west in French

    // An empty extract still has to give a locator that opens and simply finds nothing.
    EXPECT_TRUE(find(*Geocoder::create(write_locators(folder.path(), {})), "Weg 1").empty());
}

// As in Japan and in Queens. The street also has a house of the other kind.
TEST(Locator_writer, a_house_in_a_block_is_not_taken_for_its_neighbour) {
    Osm::Extract extract;
    extract.ways = {{1, {1, 2}, {{132.76, 33.84}, {132.77, 33.84}}, {}}};
    extract.ways[0].tags.assign({{"highway", "residential"}, {"name", "３丁目"}});
    const auto add_house = [&](const char* street, const char* house) {
        extract.nodes.push_back({0, {132.761 + 0.001 * double(extract.nodes.size()), 33.8401}, {}});
        extract.nodes.back().tags.assign({{"addr:street", street}, {"addr:housenumber", house}});
    };
    for (const char* house : {"1-5", "37-12", "３７－１８", "112"})
        add_house("３丁目", house);
    add_house("一番町", "1-5"); // which is no road
    const Testing::Temporary_folder folder;
    const auto all = Geocoder::create(write_locators(folder.path(), gather(extract)));
    // The second member is the house expected in the answer, with its leading space; empty means
    // that only the street is found. 37-14 is not interpolated between 37-12 and 37-18, while
    // 37-12-401 falls back to 37-12 and a bare 1 reaches 1-5.
    const std::pair<const char*, const char*> cases[] = {
        {"37-12", " 37-12"}, {"37-18", " 37-18"},   {"37-12-401", " 37-12"}, {"37-14", ""},
        {"5-7", ""},         {"1-3", ""},           {"12-37", ""},           {"112-114", " 112"},
        {"1", " 1-5"},       {"37 - 12", " 37-12"},
    };
    for (const auto& [typed, house] : cases) {
        const Candidates found = find(*all, std::string("3丁目 ") + typed);
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_EQ(found[0].address, std::string("3丁目") + house) << typed;
        // The score must be below 80 exactly when no house is expected, so a fallback to the
        // street can be told from a real match.
        EXPECT_EQ(found[0].score < 80, *house == 0) << typed;
    }
    EXPECT_EQ(find(*all, "一番町 5-7").at(0).address, "一番町");
}

TEST(Locator_writer, names_are_found_whatever_their_accents) {
    const std::pair<const char*, const char*> names[] = {
        {"Náměstí Míru", "namesti miru"},     {"Đường Nguyễn Huệ", "Duong Nguyen Hue"},
        {"Οδός Ερμού", "ΟΔΟΣ ΕΡΜΟΥ"},         {"Λεωφόρος Συγγρού", "λεωφορος συγγρου"},
        {"улица Королёва", "Улица Королева"}, {"شارع الأزهر", "شارع الازهر"},
        {"Strada Ștefan", "Strada Ştefan"},
    };
    std::vector<Address> addresses;
    // All addresses share house number, town and position, so the street name alone decides which
    // one is found.
    for (const auto& [name, typed] : names)
        addresses.push_back({name, "5", {"", "Děčín"}, {1, 1}});
    const Testing::Temporary_folder folder;
    const auto locator =
        Geocoder::create(write_locator(folder.path(), "accents", describe_addresses(addresses)));
    for (const auto& [name, typed] : names) {
        // "deci" is typed without accents and is only the beginning of Děčín, yet the answer must
        // carry the stored spelling in full.
        const Candidates found = find(*locator, typed + std::string(" 5, deci"));
        ASSERT_EQ(found.size(), 1u) << typed;
        EXPECT_EQ(found[0].address, name + std::string(" 5, Děčín"));
    }
}

TEST(Locator_writer, a_description_that_contradicts_itself_is_refused) {
    using Damage = void (*)(Description&);
    // In turn: a symbol still referred to is gone, a link names a field without a symbol, a value
    // is missing, a text has a line break, a number is 2^32 and so one too large for uint32, and a
    // point at x = 1e6 stands where areas are declared.
    for (const Damage damage : std::initializer_list<Damage>{
             [](Description& d) { d.symbols.pop_back(); },
             [](Description& d) { d.links = {{"Note"}}; },
             [](Description& d) { d.records[0].values.pop_back(); },
             [](Description& d) { d.records[0].values[2] = "two\nlines"; },
             [](Description& d) { d.records[0].values[3] = "4294967296"; },
             [](Description& d) { d.records[0].shape = point(1e6, 0); }}) {
        Description description = describe_random_records();
        damage(description);
        const Testing::Temporary_folder folder;
        // File system errors derive from std::runtime_error, so a failure to write does not pass
        // for a refusal. The folder is new for each case and must stay empty, so a refusal may
        // leave no partial output behind.
        EXPECT_THROW(write_locator(folder.path(), "bad", description), std::logic_error);
        EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
    }
}

} // namespace
} // namespace Sample_data::Locator
