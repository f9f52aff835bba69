/*
 * Builds a complete little network on disk for the tests: its definition, its index files put
 * together byte by byte, and the geodatabase tables with streets, junctions, a time zone and
 * traffic profiles. The constructor runs these steps and then registers the definition in the
 * catalog, which also opens the network. The parts refer to one another by position: rows by their
 * id, attributes by their place in the enum, index records by byte offsets. A change to one street
 * therefore touches its table row, its index bytes, the offsets behind them and the numbers that
 * the tests expect.
 */
#include "core/geodatabase/network/tests/small_network.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geodatabase {
namespace {

// In metres east and north of junction 1. Junction n is at index n - 1, and both the tables and
// the index take their coordinates from here, so that the two agree.
constexpr Geometry::Point_2D junction_places[] = {
    {0, 0}, {100, 0}, {200, 0}, {100, 100}, {200, 100}};

// The 24 weight definitions of one element type; those not given have no values.
void add_columns(Byte_list& schema, std::map<int, Byte_list> columns) {
    // A definition follows its own length in bytes. One that is not given still takes its turn, as
    // the length 1 and a zero byte, because a definition is known by its position among the 24.
    for (int column = 0; column < 24; ++column) {
        const std::string text =
            columns.contains(column) ? columns[column].text : std::string(1, 0);
        schema.ints({std::int32_t(text.size())}).text += text;
    }
}

} // namespace

// The definition comes first because the tables need its spatial reference. The index files must
// be there before the network is created, since create() ends by opening it. The database lies in
// `folder_`, which the class declares before `database_`: the folder exists in time and is removed
// after the database is released.
Small_network::Small_network(bool in_degrees)
    : in_degrees_(in_degrees), database_(Database::create_database(folder_.file("town.geodatabase"),
                                                                   Create_option::fail_existing)) {
    define_();
    write_index_();
    const auto transaction = database_->start_transaction();
    write_tables_();
    Details::Transportation_network_schema::create(database_, definition);
    transaction->commit();
}

// At 60° north a degree of longitude is half as long as one of latitude, 55,660 m against 111,320
// m. A street of 100 m thus spans about 0.0018 degrees eastwards and 0.0009 northwards.
Geometry::Point Small_network::at(double east, double north) const {
    return in_degrees_ ? Geometry::Point(13 + east / 55'660, 60 + north / 111'320)
                       : Geometry::Point(500'000 + east, 5'900'000 + north);
}

std::shared_ptr<Transportation_network> Small_network::open() const {
    return Details::Transportation_network_schema::open(database_, "Town");
}

// The catalog item is looked up as "Town", so a test may change anything in the definition but its
// name. The index files are not written again and keep their stored values.
void Small_network::store_definition() {
    database_->get_catalog_dataset_()->update_item({Item_type::network_dataset, "Town"},
                                                   definition);
}

void Small_network::define_() {
    using enum Attribute_type;
    using enum Attribute_value_type;
    using Units = Attribute_units;
    definition.set_name("Town");
    // EPSG codes: 4326 is WGS 84 in degrees, 32633 is UTM zone 33 north in metres.
    definition.set_spatial_reference_code(
        Geometry::Spatial_reference::Code(in_degrees_ ? 4326 : 32633));
    // The order gives the source indexes: 0 for the streets, 1 for the junctions and 2 for the
    // turns.
    definition.add_source({"Streets", Element_type::edge});
    definition.add_source({"Town_Junctions", Element_type::junction});
    definition.add_source({"Turns", Element_type::turn});

    // The attributes must be added in the order of the enum Attribute, whose values the tests pass
    // as attribute indexes.
    definition.add_attribute({"Meters", cost, float64, Units::meters});
    definition.add_attribute({"Minutes", cost, float64, Units::minutes, true});
    definition.add_attribute(
        {"Oneway",
         restriction,
         boolean,
         Units::unknown,
         true,
         {{"Usage", Parameter_usage_type::restriction, Attribute_value(-1.0)}}});
    definition.add_attribute({"NoTurn", restriction, boolean, Units::unknown, true});
    definition.add_attribute({"Zone", descriptor, integer});
    definition.add_attribute({"Traffic", cost, float64, Units::minutes});
    definition.add_attribute({"MaxHeight", descriptor, float64, Units::meters});
    definition.add_attribute({"Height",
                              restriction,
                              boolean,
                              Units::unknown,
                              false,
                              {{"Vehicle", Parameter_usage_type::general, Attribute_value(2.0)}}});

    // An edge is closed when its "MaxHeight" is less than "Vehicle". For e3 that is 3.5 < 2, false
    // by default, and 3.5 < 4, true once a test sets the parameter to 4. The empty source name
    // makes this the default for edges.
    definition.add_assignment({"Height",
                               Element_type::edge,
                               "",
                               {},
                               function_evaluator_clsid,
                               {{"Arg1AttributeNameOrConstantValue", "string", "MaxHeight"},
                                {"Operator", "string", "<"},
                                {"Arg2ParameterNameOrConstantValue", "string", "Vehicle"}}});
    // An assignment names one direction, so a street needs two of them for its two edges.
    for (const auto direction :
         {Edge_direction::along_digitized, Edge_direction::against_digitized}) {
        definition.add_assignment({"Traffic",
                                   Element_type::edge,
                                   "Streets",
                                   direction,
                                   traffic_edge_evaluator_clsid,
                                   {{"WeekdayFallbackAttributeName", "string", "Minutes"},
                                    {"WeekendFallbackAttributeName", "string", "Minutes"},
                                    {"TimeNeutralAttributeName", "string", "Minutes"}}});
    }
    // The network's constructor rejects a definition that names a time zone attribute without a
    // table for it, or one that it cannot find among the attributes.
    definition.set_time_zone_attribute_name("Zone");
    definition.set_time_zone_table_name("Zones");
    // Slices of 60 minutes, the first from minute 420, which is 7 o'clock. The columns At7 and At8
    // thus cover 7 to 9, and no base time column is named, so their values count as speeds.
    definition.set_traffic_data({"Profiles", 60, 7 * 60, "At7", "At8"});
    definition.set_directions(
        {.length_units = Units::meters,
         .length_attribute_name = "Meters",
         .time_attribute_name = "Minutes",
         .source_directions = {{"Streets", "", {{.street_name_field_name = "Order"}}},
                               {"Town_Junctions"},
                               {"Turns"}}});
}

void Small_network::write_tables_() {
    using Shape = Geometry::Geometry;
    const auto create = [&](const std::string& name, std::vector<Field_definition> fields) {
        Table_definition table;
        table.set_name(name);
        table.add_field({"OBJECTID", Value_type::object_id});
        for (const Field_definition& field : fields)
            table.add_field(field);
        return database_->create(table);
    };
    const auto code = definition.get_spatial_reference_code();
    const auto place = [&](int junction) {
        return at(junction_places[junction - 1].x, junction_places[junction - 1].y);
    };

    // The names' field is called like a word of SQL.
    const auto streets = create(
        "Streets", {{"Shape", Shape::GEOMETRY_POLYLINE, code}, {"Order", Value_type::string, 20}});
    // The rows get their ids in this order, and the tests address "Main" as object 1. It runs
    // straight from junction 1 to 3 through junction 2, so four features make five streets. The
    // third has a null name.
    const std::tuple<Row_value, int, int> features[] = {
        {"Main", 1, 3}, {"Low", 2, 4}, {Row_value(), 4, 5}, {"Slow", 3, 5}};
    for (const auto& [name, from, to] : features) {
        auto line = std::make_shared<Geometry::Polyline>();
        line->start_path(place(from));
        line->line_to(place(to));
        streets->insert({{"Shape", line}, {"Order", name}});
    }
    const auto junctions = create("Town_Junctions", {{"Shape", Shape::GEOMETRY_POINT, code}});
    // Inserted in ascending order, so that a row's id is the number of its junction.
    for (int junction = 1; junction <= 5; ++junction)
        junctions->insert({{"Shape", std::make_shared<Geometry::Point>(place(junction))}});
    // This table stays empty; the turns themselves stand in the index.
    create("Turns", {{"Shape", Shape::GEOMETRY_POLYLINE, code}});
    // The single row has the id 1, which is the zone number that the network looks up.
    create("Zones", {{"MSTIMEZONE", Value_type::string, 50}})
        ->insert({{"MSTIMEZONE", "W. Europe Standard Time"}});
    // As speeds, 1.0 leaves the travel time as it is and 0.5 doubles it: the two minutes of e5
    // northwards become four from 8 o'clock.
    create("Profiles", {{"At7", Value_type::float64}, {"At8", Value_type::float64}})
        ->insert({{"At7", 1.0}, {"At8", 0.5}});
}

void Small_network::write_index_() {
    // clang-format off
    std::array<Byte_list, 16> sections;
    sections[0].bytes({5, 1, 0x09,  6, 3, 0x0F,
                       2, 3, 0x0A,  1, 1, 0x0B,  3, 4, 0x0F,  /* turn */ 1, 0, 2, 0x09,
                       4, 3, 0x08,  6, 4, 0x0A,  1, 5, 0x0F,
                       1, 3, 0x0A,  4, 5, 0x47,               /* turn */ 2, 5, 0, 0x02,
                       1, 4, 0x22,  5, 1, 0x0E,               /* turn */ 2, 3, 1, 0x04});
    // Byte offsets into section 0, where the five junctions take 6, 13, 9, 10 and 10 bytes, with
    // its whole length of 48 at the end. Adding or removing a byte there moves the offsets behind
    // it.
    sections[1].ints({0, 6, 19, 28, 38, 48});
    // Through at(), so that the index is in the same spatial reference as the features.
    for (const auto [east, north] : junction_places)
        sections[2].add({at(east, north).get_x(), at(east, north).get_y()});
    sections[3].bytes({0x0A, 0x00, 100, 100, 64, 64,   0x02, 0x00, 100, 100, 64, 64,
                       0x08, 0x06, 100, 100,  0,  0,   0x19, 0x00, 100, 100, 64, 64,
                       0x48, 0x01, 100, 100,  0,  0,   0xA4, 0x00, 200, 200, 64, 64});
    sections[4].bytes({0x01, 0x02});
    sections[5].bytes({0, 0x00, 0xEE, 0x01, 0x80});
    sections[6].ints({0});
    sections[7].bytes({0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0});
    sections[8].ints({0}).bytes({0xB9, 5, 4, 6, 2, 1, 3}).add({0.5f})
               .ints({1}).bytes({0x07, 3, 2, 4})
               .ints({2}).bytes({0x07, 4, 1, 5})
               .ints({3}).bytes({0x07, 5, 2, 5});
    // Offsets into section 8: its first record has 4 + 7 + 4 = 15 bytes and the next two have 8,
    // which gives 15, 23 and 31.
    sections[9].ints({0, 0, 15, 23, 31, 0});
    sections[10].ints({0, 1, 2, 3, 4});
    sections[11].ints({1, 2, 3, 4, 5});
    sections[12].ints({0, 1, 2, 3,  1, 3, 4, 5});
    sections[13].ints({0, 1});
    sections[14].ints({1, 2});
    sections[15].ints({0, 1, 2});

    const Byte_list bit = Byte_list().bytes({0x41});
    const Byte_list byte = Byte_list().bytes({0x02}).ints({2, 0, 255});
    const Byte_list one = Byte_list().bytes({0x0A}).ints({1, 1});
    const Byte_list real = Byte_list().bytes({0x04}).ints({0});
    const Byte_list times = Byte_list().bytes({0x0C}).ints({3}).add({1.0, 2.0, 3.0});
    const Byte_list heights = Byte_list().bytes({0x0B}).ints({2}).add({0.0f, 3.5f});

    Byte_list schema;
    schema.ints({/* version */ 3, /* elements */ 5, 6, 2, 3, /* hierarchy */ 0, 0, 24});
    add_columns(schema, {{8, one}, {16, real}, {17, real}});
    add_columns(schema, {{0, byte}, {1, byte}, {2, times}, {3, times}, {5, bit}, {8, one},
                         {12, heights}, {13, heights}, {18, byte}, {19, byte},
                         {20, bit}, {21, bit}, {22, bit}, {23, bit}});
    add_columns(schema, {{2, Byte_list().bytes({0x0C}).ints({2}).add({0.0, 5.0})}, {6, bit}});
    schema.ints({/* restrictions */ 0,  1, oneway,  1, no_turn})
          .ints({/* sparse */ 0, 4, 0}).bytes({0, 1, 0})
          .ints({3}).bytes({1}).ints({1, 4}).bytes({0}).ints({1, 5}).bytes({2}).ints({1, 2})
          .ints({/* profiles */ 1}).add({128.0}).ints({16});
    // clang-format on
    for (const Byte_list& section : sections)
        schema.ints({std::int32_t(section.text.size())});
    // The schema holds the size of all 16 sections, so it can be finished only when they are
    // filled.
    folder_.write("town.tn/Town_schema", schema.ints({13, 15, -1, -1, -1}).text);

    // The number is the section after the last one in the file, and `next` runs on from file to
    // file. "_weight_values" thus takes sections 2 to 4, with 80 + 36 + 2 = 118 bytes. The order
    // of the files must follow that of the sections.
    const std::pair<std::string, std::size_t> files[] = {{"_adjacencies", 2},
                                                         {"_weight_values", 5},
                                                         {"_historical_traffic", 8},
                                                         {"_edge_chains", 10},
                                                         {"_source_data", 16}};
    std::size_t next = 0;
    for (const auto& [suffix, end] : files) {
        std::string content;
        for (; next < end; ++next)
            content += sections[next].text;
        folder_.write("town.tn/Town" + suffix, content);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
