/*
 * Turns a sketch, a list of roads drawn as points, into a network description with junctions,
 * edges, streets, attribute values and signposts, and gives helpers that solve a route with
 * directions and read its texts. The describer does its work in the constructor: it defines the
 * schema, counts the uses of the points, then adds the roads in order, and the caller takes the
 * finished network member. The counts must be complete before the first road is added, because
 * they decide where roads are cut into edges. Edges, streets and junctions refer to each other by
 * index.
 */
#include "core/dromik/task/tests/sketched_roads.h"

#include "core/dromik/text/built_in_documents.h"

namespace Vorl_runtimecore::Dromik {
namespace {

namespace Network = Sample_data::Network;
using Geodatabase::Value_type;

// A Sketch_describer adds the roads of a sketch to a network, one by one.
class Sketch_describer {
public:
    Sketch_describer(const Sketch& sketch, bool in_degrees) : in_degrees_(in_degrees) {
        define_();
        // A later road may touch an earlier one at an inner point, so the uses are counted over
        // the whole sketch first. A point that one road passes twice also counts as two.
        for (const Sketched_road& road : sketch) {
            for (const Geometry::Point_2D point : road.points)
                ++uses_[{point.x, point.y}];
        }
        for (const Sketched_road& road : sketch)
            add_road_(road);
        // The number of junctions is known only after the last road. Each of them gets zone 1,
        // whatever the zones of its roads.
        network.attributes[zone].junctions.assign(network.junctions.size(), 1);
    }

    Network::Description network;

private:
    // These are indices into network.attributes, so their order must be that of the list in
    // define_().
    enum { meters, minutes, oneway, gravel, road_class, zone };

    void define_() {
        using Type = Attribute_value_type;
        // Makes a boolean restriction whose factor is the value of its "Usage" parameter.
        const auto limit = [](const char* name, double factor) {
            return Network::Attribute{{name,
                                       Attribute_type::restriction,
                                       Type::boolean,
                                       {},
                                       true,
                                       {{"Usage", Geodatabase::Parameter_usage_type::restriction,
                                         Attribute_value(factor)}}}};
        };
        // These are the EPSG codes of WGS 84 and of UTM zone 33 north. They must agree with the
        // coordinates that place_in_sketch() gives for the same flag.
        network.spatial_reference = in_degrees_ ? 4326 : 32633;
        network.attributes = {
            {{"Meters", Attribute_type::cost, Type::float64, Attribute_units::meters}},
            {{"Minutes", Attribute_type::cost, Type::float64, Attribute_units::minutes, true}},
            limit("Oneway", -1),
            limit("Gravel", 2),
            {{"Class", Attribute_type::descriptor, Type::integer}},
            {{"Zone", Attribute_type::descriptor, Type::integer}}};
        // The values of "Zone" count the time zones from 1, so 1 is the first name below and 2 the
        // second.
        network.time_zone_attribute = "Zone";
        network.time_zones = {"W. Europe Standard Time", "FLE Standard Time"};
        network.has_heights = true;

        // "Order" is a word of SQL.
        network.street_fields = {{"Name", Value_type::string, 64},
                                 {"Order", Value_type::string, 64},
                                 {"Area", Value_type::string, 64},
                                 {"Floor", Value_type::int32}};
        network.junction_fields = {{"Door", Value_type::string, 64}};
        // Attributes and fields are referred to by name here and below, so a name changed above
        // must be changed here too.
        network.directions = {Attribute_units::meters, "Meters", "Minutes", "Class"};
        network.directions.source_directions = {
            {"Streets",
             "Area",
             {{.street_name_field_name = "Name"}, {.street_name_field_name = "Order"}},
             {{"Level", "Floor", "Floor", "Floor"}}},
            {"Roads_Junctions", "", {{.street_name_field_name = "Door"}}}};
    }

    // Returns the index of the junction at a point, adding it on first use. Points are compared
    // exactly and in sketch coordinates, so 100 and 100.001 give two junctions.
    int get_junction_(Geometry::Point_2D point) {
        const auto [entry, is_new] =
            junctions_.try_emplace({point.x, point.y}, int(network.junctions.size()));
        if (is_new)
            network.junctions.push_back({place_in_sketch(point, in_degrees_).get_xy()});
        return entry->second;
    }

    // Cuts the road into edges at its junctions. The road needs a first point, and a second one to
    // have an edge at all. For (0, 0), (100, 0), (100, 200) with an unshared middle point there is
    // one edge of 300 metres with one bend; if another road uses the middle point, there are two
    // edges, of 100 and 200 metres.
    void add_road_(const Sketched_road& road) {
        Network::Street street{};
        street.fields = {{"Name", road.name},
                         {"Order", road.number},
                         {"Area", road.area},
                         {"Floor", road.level}};
        Network::Edge edge{get_junction_(road.points[0])};
        // Measured between sketch points, so it stays in metres when the network is in degrees.
        double length = 0;
        for (std::size_t i = 1; i < road.points.size(); ++i) {
            const Geometry::Point_2D point = road.points[i];
            length += (point - road.points[i - 1]).length();
            // An inner point used once only bends the edge. The last point closes the edge even if
            // no other road uses it.
            if (uses_[{point.x, point.y}] < 2 && i + 1 < road.points.size()) {
                edge.bends.push_back(place_in_sketch(point, in_degrees_).get_xy());
                continue;
            }
            edge.to = get_junction_(point);
            street.edges.push_back(int(network.edges.size()));
            // The next edge starts at the junction where this one ends, with no bends. The index
            // was stored in the street just before, while the size was still that of the edges
            // already there.
            network.edges.push_back(std::exchange(edge, {edge.to}));
            add_values_(road, std::exchange(length, 0));
        }
        // The last exchange left an edge that starts at the road's last point, so its from is the
        // end junction.
        Network::Junction& end = network.junctions[edge.from];
        // Rises add up where several roads end at one junction: 3 and 4 give a height of 7.
        end.height += road.rise;
        if (!road.door.empty())
            end.fields["Door"] = road.door;
        // The street must be in the list before add_sign_() runs, which reads streets[0] even when
        // this is the first road.
        network.streets.push_back(street);
        if (!road.destinations.empty())
            add_sign_(road, street.edges[0]);
    }

    // Appends one value per attribute and direction. It must run once for each edge, in the order
    // of the edges, so that position i belongs to edge i. At 600 metres a minute, 300 metres take
    // 0.5 minutes. A one-way road is restricted only against the order of its points.
    void add_values_(const Sketched_road& road, double length) {
        const auto set = [&](int attribute, double along, double against) {
            network.attributes[attribute].along.push_back(along);
            network.attributes[attribute].against.push_back(against);
        };
        set(meters, length, length);
        set(minutes, length / 600, length / 600);
        set(oneway, false, road.is_oneway);
        set(gravel, road.is_avoided, road.is_avoided);
        set(road_class, int(road.road_class), int(road.road_class));
        set(zone, road.time_zone, road.time_zone);
    }

    // Puts the sign on the edge of the first road that arrives where this road begins. If no edge
    // of the first road ends there, for instance because both roads begin at the same point, there
    // is no signpost.
    void add_sign_(const Sketched_road& road, int first_edge) {
        for (const int edge : network.streets[0].edges) {
            if (network.edges[edge].to == network.edges[first_edge].from)
                network.signposts.push_back(
                    {{{edge}, {first_edge}}, road.exit, {}, road.destinations});
        }
    }

    const bool in_degrees_;
    // Counts by sketch coordinates, complete before any road is added.
    std::map<std::pair<double, double>, int> uses_;
    // Indices into network.junctions by the same coordinates.
    std::map<std::pair<double, double>, int> junctions_;
};

} // namespace

Geometry::Point place_in_sketch(Geometry::Point_2D point, bool in_degrees) {
    // The lengths of a degree of longitude and of latitude there.
    if (in_degrees)
        return {15 + point.x / 71'696, 50 + point.y / 111'229};
    // In UTM an easting of 500,000 is the central meridian of the zone, 15° E for zone 33.
    return {500'000 + point.x, 5'500'000 + point.y};
}

Network::Description describe_sketch(const Sketch& sketch, bool in_degrees) {
    return Sketch_describer(sketch, in_degrees).network;
}

Route_settings make_directions_settings(const Route_task& task,
                                        const std::vector<Geometry::Point>& stops) {
    // A stop's letter comes from the number of stops before it is appended: 0 gives "A" and 2
    // gives "C". The letters end after 26 stops.
    Route_settings settings = task.get_default_settings();
    settings.return_directions = true;
    settings.directions_length_units = Distance_units::meters;
    for (const Geometry::Point& stop : stops)
        settings.stops.emplace_back(std::string(1, char('A' + settings.stops.size())), stop);
    return settings;
}

Route_result solve_with_directions(Route_task& task, Route_settings& settings,
                                   std::string_view style, std::string_view language) {
    // An unknown style or language has no document, and value() then throws
    // std::bad_optional_access before anything is solved.
    task.set_directions_json_content(directions_document(style, language).value());
    return task.solve(settings, Route_cancel());
}

std::string find_string(const Route_result::Direction_strings& strings,
                        Route_result::Direction_string_type type) {
    // The first string of the type wins if there are several.
    for (const auto& [text, its_type] : strings) {
        if (its_type == type)
            return text;
    }
    return {};
}

std::string list_instructions(const Route_result& route) {
    std::string lines;
    for (const Route_result::Direction_maneuver& maneuver : route.maneuvers) {
        // The main text is the first string. A maneuver or event without strings makes at() throw
        // std::out_of_range.
        lines += maneuver.strings.at(0).first + '\n';
        for (const Route_result::Direction_event& event : maneuver.events)
            lines += "  " + event.strings.at(0).first + '\n';
    }
    return lines;
}

} // namespace Vorl_runtimecore::Dromik
