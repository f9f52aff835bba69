#include "sample_data/network/osm_network.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <regex>
#include <set>

#include <unordered_map>

namespace Sample_data::Network {
namespace {

// The numbers are those that directions know.
enum class Road_class { street = 1, highway, ramp, ferry, roundabout, major_road };

struct Road_kind {
    std::string_view tag;
    int level;
    double speed; // what a car makes without a limit, in km/h
    Road_class road_class;
};

constexpr std::string_view c_track = "track";
constexpr Road_kind c_ferry{"ferry", 2, 12, Road_class::ferry};
constexpr Road_kind c_road_kinds[] = {
    {"motorway", 1, 115, Road_class::highway},    {"motorway_link", 1, 55, Road_class::ramp},
    {"trunk", 1, 90, Road_class::highway},        {"trunk_link", 1, 50, Road_class::ramp},
    {"primary", 1, 75, Road_class::major_road},   {"primary_link", 1, 40, Road_class::ramp},
    {"secondary", 2, 65, Road_class::major_road}, {"secondary_link", 2, 35, Road_class::ramp},
    {"tertiary", 2, 50, Road_class::street},      {"tertiary_link", 2, 30, Road_class::ramp},
    {"unclassified", 3, 40, Road_class::street},  {"residential", 3, 28, Road_class::street},
    {"road", 3, 25, Road_class::street},          {"service", 3, 15, Road_class::street},
    {"living_street", 3, 7, Road_class::street},  {c_track, 3, 20, Road_class::street}};

// The value of the first key that the element has.
std::string_view get_first(const Osm::Tags& tags, std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys)
        if (tags.has(key))
            return tags.get(key);
    return {};
}

std::string_view get_car_access(const Osm::Tags& tags) {
    return get_first(tags, {"motorcar", "motor_vehicle", "vehicle", "access"});
}

// Whether cars may not pass at times, as in "no @ (Nov 15-Jun 1)". A closure to heavy or long
// vehicles, as in "no @ (weight>7.5)", is none to them.
bool is_closed_at_times(const Osm::Tags& tags) {
    static const std::regex closure(R"((^|;) *no *@ *(\([^()<>]*\)|[^;()<>]+) *(;|$))");
    for (const std::string key : {"motorcar", "motor_vehicle", "vehicle", "access"}) {
        if (tags.has(key + ":conditional"))
            return std::regex_search(std::string(tags.get(key + ":conditional")), closure);
        if (tags.has(key))
            return false;
    }
    return false;
}

// Whether the tags say so themselves.
bool is_open_to_cars(const Osm::Tags& tags) {
    const std::string_view access = get_car_access(tags);
    return access == "yes" || access == "permissive" || access == "designated";
}

// Whether cars may drive on a road only to get to what lies at it, or with a permission.
bool is_closed_to_through_traffic(const Osm::Tags& tags) {
    constexpr std::string_view kinds[] = {"agricultural", "customers", "delivery", "destination",
                                          "forestry",     "permit",    "private",  "residents"};
    return std::ranges::count(kinds, get_car_access(tags)) > 0;
}

// What stands across a road at a node.
enum class Barrier {
    none, // or nothing that keeps cars from passing
    gate, // opens for those who live or work behind it
    block // opens for nobody, such as a bollard
};

Barrier get_barrier(const Osm::Tags& tags) {
    constexpr std::string_view passages[] = {"border_control",    "cattle_grid", "entrance",
                                             "height_restrictor", "kerb",        "no",
                                             "toll_booth"};
    constexpr std::string_view gates[] = {"chain",     "gate",         "hampshire_gate",
                                          "lift_gate", "sliding_gate", "swing_gate"};
    const std::string_view kind = tags.get("barrier"), access = get_car_access(tags);
    const auto is_one_of = [&](const auto& kinds) { return std::ranges::count(kinds, kind) > 0; };
    const bool is_open =
        access.empty() ? is_one_of(passages) || tags.get("locked") == "no" : is_open_to_cars(tags);
    if (kind.empty() || (is_open && tags.get("locked") != "yes"))
        return Barrier::none;
    return is_one_of(gates) && access != "no" ? Barrier::gate : Barrier::block;
}

// Null for a way that is not for cars.
const Road_kind* find_road_kind(const Osm::Way& way) {
    const std::string_view access = get_car_access(way.tags);
    if (way.node_ids.size() < 2 || way.tags.get("area") == "yes" || access == "no")
        return nullptr;
    if (way.tags.get("route") == c_ferry.tag)
        return access == "yes" ? &c_ferry : nullptr;
    if (way.tags.get("highway") == c_track && !is_open_to_cars(way.tags))
        return nullptr;
    const auto kind = std::ranges::find(c_road_kinds, way.tags.get("highway"), &Road_kind::tag);
    return kind == std::end(c_road_kinds) ? nullptr : kind;
}

bool is_roundabout(const Osm::Tags& tags) {
    return tags.get("junction") == "roundabout" || tags.get("junction") == "circular";
}

bool is_wrong_way(const Osm::Tags& tags, bool along) {
    const std::string_view oneway = tags.get("oneway");
    if (oneway.empty())
        return !along && (is_roundabout(tags) || tags.get("highway") == "motorway");
    return along ? oneway == "-1" || oneway == "reverse"
                 : oneway == "yes" || oneway == "true" || oneway == "1";
}

// Whether cars drive round in a circle, which is a roundabout to them whether or not it is signed
// as one. By the area that a line of its length can enclose at most.
bool is_circle(const Osm::Way& way) {
    if (!way.is_closed() || is_wrong_way(way.tags, true) == is_wrong_way(way.tags, false))
        return false;
    const Osm::Position start = way.positions.front();
    const auto get_place = [&](Osm::Position position) {
        return Point_2D{(position.lon - start.lon) * std::cos(start.lat * std::numbers::pi / 180),
                        position.lat - start.lat};
    };
    double length = 0, area = 0;
    for (std::size_t i = 1; i < way.positions.size(); ++i) {
        const Point_2D from = get_place(way.positions[i - 1]), to = get_place(way.positions[i]);
        length += (to - from).length();
        area += from.cross_product(to) / 2;
    }
    return std::abs(area) > 0.95 * length * length / (4 * std::numbers::pi);
}

// In km/h. Traffic keeps somewhat below a limit.
double estimate_speed(const Osm::Tags& tags, const Road_kind& kind, bool along) {
    const std::string_view text =
        get_first(tags, {along ? "maxspeed:forward" : "maxspeed:backward", "maxspeed"});
    int limit = 0;
    std::from_chars(text.data(), text.data() + text.size(), limit);
    if (limit <= 0)
        return kind.speed;
    return std::min(kind.speed, 0.85 * limit * (text.ends_with("mph") ? 1.609344 : 1));
}

// In minutes, from texts like "40", "0:40", "0:40:00" and "PT40M"; 0 if the tag is missing or is
// none of these.
double get_duration(const Osm::Tags& tags) {
    static const std::regex clock(R"((?:(\d{1,4}):)?(\d{1,4})(?::(\d\d))?)");
    static const std::regex period(R"(PT(?:(\d{1,4})H)?(?:(\d{1,4})M)?(?:(\d{1,4})S)?)");
    const std::string text(tags.get("duration"));
    std::smatch parts;
    if (!std::regex_match(text, parts, clock) && !std::regex_match(text, parts, period))
        return 0;
    const auto get = [&](int part) { return parts[part].matched ? std::stoi(parts[part]) : 0; };
    return 60 * get(1) + get(2) + get(3) / 60.0;
}

// From the radii of curvature of WGS 84 halfway, which is good to a millimetre in a kilometre.
double measure_step(Osm::Position from, Osm::Position to) {
    constexpr double degree = std::numbers::pi / 180, radius = 6378137, e2 = 0.00669437999014;
    const double latitude = (from.lat + to.lat) / 2 * degree;
    const double w2 = 1 - e2 * std::pow(std::sin(latitude), 2);
    return radius / std::sqrt(w2) * degree *
           std::hypot(std::remainder(to.lon - from.lon, 360) * std::cos(latitude),
                      (to.lat - from.lat) * (1 - e2) / w2);
}

std::vector<std::string> split_sign_texts(std::string_view list) {
    std::vector<std::string> texts;
    while (!list.empty() && texts.size() < Signpost::most_texts) {
        const std::string_view text = list.substr(0, list.find(';'));
        list.remove_prefix(std::min(text.size() + 1, list.size()));
        if (const std::size_t start = text.find_first_not_of(' '); start != text.npos)
            texts.emplace_back(text.substr(start));
    }
    return texts;
}

// The roads for cars, but for scraps that join no others: a stop that lands on a yard with only a
// track to it would have no route at all.
std::vector<const Osm::Way*> list_roads(const Osm::Extract& extract) {
    std::vector<const Osm::Way*> roads;
    for (const Osm::Way& way : extract.ways)
        if (find_road_kind(way))
            roads.push_back(&way);

    std::unordered_map<std::int64_t, std::int64_t> parents; // a forest of the nodes that are joined
    const auto find_root = [&](std::int64_t node) {
        while (parents.try_emplace(node, node).first->second != node) {
            std::int64_t& parent = parents[node];
            parent = parents[parent];
            node = parent;
        }
        return node;
    };
    for (const Osm::Way* road : roads) {
        const std::int64_t root = find_root(road->node_ids[0]);
        for (const std::int64_t node : road->node_ids)
            parents[find_root(node)] = root;
    }
    std::unordered_map<std::int64_t, int> sizes;
    int largest = 0;
    for (const Osm::Way* road : roads)
        largest = std::max(largest, ++sizes[find_root(road->node_ids[0])]);
    std::erase_if(roads, [&](const Osm::Way* road) {
        return sizes[find_root(road->node_ids[0])] < std::min(largest / 100, 30);
    });
    return roads;
}

class Road_describer {
public:
    explicit Road_describer(const Osm::Extract& extract) : extract_(extract) {}

    Osm_network describe(const std::string& time_zone) {
        define_();
        const std::vector<const Osm::Way*> roads = list_roads(extract_);
        const auto is_road = [](const Osm::Way& way) { return find_road_kind(way) != nullptr; };
        const auto is_closed_track = [&](const Osm::Way& way) {
            return way.tags.get("highway") == c_track && !is_road(way);
        };
        const auto omitted_tracks = std::ranges::count_if(extract_.ways, is_closed_track);
        const auto omitted_roads =
            std::ranges::count_if(extract_.ways, is_road) - std::ssize(roads);
        const auto roads_closed_at_times = std::ranges::count_if(
            roads, [](const Osm::Way* road) { return is_closed_at_times(road->tags); });
        for (const Osm::Way* road : roads)
            for (const std::int64_t node : road->node_ids)
                ++uses_[node];
        for (const Osm::Node& node : extract_.nodes)
            if (uses_.contains(node.id) && get_barrier(node.tags) != Barrier::none)
                barriers_[node.id] = get_barrier(node.tags);
        for (const Osm::Way* road : roads)
            add_road_(*road, *find_road_kind(*road));
        for (const Barrier kind : {Barrier::block, Barrier::gate}) // so that gates stay open rather
            for (const auto& [node, barrier] : barriers_)
                if (barrier == kind)
                    close_road_(junctions_.at(node));
        for (const Osm::Way* road : roads)
            for (const bool along : {true, false})
                add_signposts_(*road, along);
        std::vector<const Osm::Way*> links;
        std::ranges::copy_if(roads, std::back_inserter(links),
                             [&](const Osm::Way* road) { return is_crossing_link_(*road); });
        for (const Osm::Way* link : links)
            merge_into_street_(way_edges_.at(link->id));

        // Turns through a single node come first, as they can never be in each other's way.
        std::vector<std::int64_t> omitted;
        for (const bool through_ways : {false, true})
            for (const Osm::Relation& relation : extract_.relations)
                if (binds_cars_(relation) && !list_ways_(relation, "via").empty() == through_ways &&
                    !add_restriction_(relation))
                    omitted.push_back(relation.id);

        network_.time_zones = {time_zone};
        Attribute& zones = network_.attributes[time_zone_id];
        zones.along = zones.against = std::vector(network_.edges.size(), 1.0);
        zones.junctions.assign(network_.junctions.size(), 1);
        zones.turns.assign(network_.turns.size(), 1);
        network_.attributes[no_turn].turns.assign(network_.turns.size(), 1);
        return {std::move(network_), std::move(omitted), omitted_tracks, omitted_roads,
                roads_closed_at_times};
    }

private:
    using Path = std::vector<Directed_edge>;
    enum {
        meters,
        minutes,
        oneway,
        no_turn,
        no_through_traffic,
        hierarchy,
        road_class,
        time_zone_id
    };

    void define_() {
        using enum Geodatabase::Attribute_type;
        using Type = Geodatabase::Attribute_value_type;
        using Units = Geodatabase::Attribute_units;
        const auto limit = [](const char* name, double factor) {
            const Definition::Attribute::Parameter usage{
                "Restriction Usage", Geodatabase::Parameter_usage_type::restriction,
                Geodatabase::Attribute_value(factor)};
            return Attribute{{name, restriction, Type::boolean, Units::unknown, true, {usage}}};
        };
        network_.attributes = {
            {{"Meters", cost, Type::float64, Units::meters}},
            {{"Minutes", cost, Type::float64, Units::minutes, true}},
            limit("Oneway", -1),
            limit("NoTurn", -1),
            limit("NoThroughTraffic", 5),
            {{"Hierarchy", Geodatabase::Attribute_type::hierarchy, Type::integer, {}, true}},
            {{"RoadClass", descriptor, Type::integer}},
            {{"TimeZone", descriptor, Type::integer}}};
        network_.time_zone_attribute = "TimeZone";

        network_.directions = {Units::kilometers, "Meters", "Minutes", "RoadClass"};
        auto& streets = network_.directions.source_directions.emplace_back();
        streets.source_name = network_.street_sources[0];
        int priority = 0;
        for (const char* field : {"Name", "Ref"}) {
            network_.street_fields.emplace_back(field, Geodatabase::Value_type::string, 255);
            streets.street_name_fields.push_back({.street_name_field_name = field,
                                                  .priority = ++priority,
                                                  .full_name_field_name = field});
        }
    }

    int get_junction_(const Osm::Way& way, std::size_t vertex) {
        const auto [entry, is_new] =
            junctions_.try_emplace(way.node_ids[vertex], int(network_.junctions.size()));
        if (is_new) {
            network_.junctions.push_back({{way.positions[vertex].lon, way.positions[vertex].lat}});
            exits_.emplace_back();
        }
        return entry->second;
    }

    // A way is one street from barrier to barrier, cut at every node that it shares. Only an edge
    // too short to be told from its neighbours by its position on the line becomes a street of its
    // own.
    void add_road_(const Osm::Way& way, const Road_kind& kind) {
        constexpr double shortest = 0.1;
        Street street{};
        street.fields = {{"Name", std::string(get_first(way.tags, {"name", "ref"}))},
                         {"Ref", std::string(way.tags.get("ref"))}};
        double previous_length = 0;
        for (std::size_t first = 0, last = 1; last < way.node_ids.size(); ++last) {
            if (uses_[way.node_ids[last]] < 2 && !barriers_.contains(way.node_ids[last]) &&
                last + 1 < way.node_ids.size())
                continue;
            const bool is_behind_barrier = barriers_.contains(way.node_ids[first]);
            const int edge = add_edge_(way, kind, std::exchange(first, last), last);
            const double length = network_.attributes[meters].along[edge];
            if (std::min(length, std::exchange(previous_length, length)) < shortest ||
                is_behind_barrier)
                network_.streets.push_back(street);
            network_.streets.back().edges.push_back(edge);
            edge_streets_.push_back(int(network_.streets.size()) - 1);
            way_edges_[way.id].push_back({edge, true});
        }
        if (const double duration = get_duration(way.tags);
            kind.road_class == Road_class::ferry && duration > 0)
            share_out_(duration, way_edges_[way.id]);
    }

    // Gives each edge its part of the minutes, by its length.
    void share_out_(double duration, const Path& edges) {
        const std::vector<double>& lengths = network_.attributes[meters].along;
        double total = 0;
        for (const Directed_edge step : edges)
            total += lengths[step.edge];
        Attribute& times = network_.attributes[minutes];
        for (const Directed_edge step : edges)
            if (total > 0)
                times.along[step.edge] = times.against[step.edge] =
                    duration * lengths[step.edge] / total;
    }

    int add_edge_(const Osm::Way& way, const Road_kind& kind, std::size_t first, std::size_t last) {
        const int number = int(network_.edges.size());
        Edge edge{get_junction_(way, first), get_junction_(way, last), kind.level};
        const bool is_round = is_roundabout(way.tags) || is_circle(way);
        double length = 0;
        for (std::size_t i = first + 1; i <= last; ++i) {
            length += measure_step(way.positions[i - 1], way.positions[i]);
            if (i < last)
                edge.bends.push_back({way.positions[i].lon, way.positions[i].lat});
        }
        exits_[edge.from].push_back({number, true});
        exits_[edge.to].push_back({number, false});
        network_.edges.push_back(std::move(edge));

        for (const bool along : {true, false}) {
            const auto set = [&](int attribute, double value) {
                Attribute& values = network_.attributes[attribute];
                (along ? values.along : values.against).push_back(value);
            };
            set(meters, length);
            set(minutes, length / 1000 / estimate_speed(way.tags, kind, along) * 60);
            set(oneway, is_wrong_way(way.tags, along));
            set(no_through_traffic, is_closed_to_through_traffic(way.tags));
            set(road_class, int(is_round ? Road_class::roundabout : kind.road_class));
        }
        return number;
    }

    void move_start_(Directed_edge way, int junction) {
        std::erase(exits_[network_.start_of(way)], way);
        exits_[junction].push_back(way);
        Edge& edge = network_.edges[way.edge];
        (way.along ? edge.from : edge.to) = junction;
    }

    // Parts the two arms of a road at a barrier. If cars would then no longer get from each side to
    // the other, they may pass, but only those who have to: the arms are avoided like roads
    // that are closed to through traffic.
    void close_road_(int junction) {
        const Path arms = exits_[junction];
        if (arms.size() != 2)
            return;
        const int other_side = int(network_.junctions.size());
        network_.junctions.push_back(network_.junctions[junction]);
        exits_.emplace_back();
        move_start_(arms[1], other_side);
        if (is_reachable_(junction, other_side) && is_reachable_(other_side, junction))
            return;

        move_start_(arms[1], junction);
        network_.junctions.pop_back();
        exits_.pop_back();
        Attribute& avoided = network_.attributes[no_through_traffic];
        for (const Directed_edge arm : arms)
            avoided.along[arm.edge] = avoided.against[arm.edge] = 1;
    }

    // Searches from both ends by turns, as either may lie in a small yard, which is soon searched.
    bool is_reachable_(int start, int end) const {
        const Attribute& closed = network_.attributes[oneway];
        std::vector<int> found[] = {{start}, {end}};
        std::unordered_map<int, bool> sides{{start, false}, {end, true}};
        for (std::size_t next = 0; next < std::min(found[0].size(), found[1].size()); ++next) {
            for (const bool backwards : {false, true}) {
                for (const Directed_edge exit : exits_[found[backwards][next]]) {
                    if ((exit.along != backwards ? closed.along : closed.against)[exit.edge])
                        continue;
                    const int junction = network_.end_of(exit);
                    const auto [side, is_new] = sides.try_emplace(junction, backwards);
                    if (side->second != backwards)
                        return true;
                    if (is_new)
                        found[backwards].push_back(junction);
                }
            }
        }
        return false;
    }

    static Path reverse_(Path path) {
        std::ranges::reverse(path);
        for (Directed_edge& way : path)
            way = way.reversed();
        return path;
    }

    // The few metres by which a street crosses a carriageway are mapped as a link, but are no ramp.
    // Neither are they the last of several ways that make up a ramp.
    bool is_crossing_link_(const Osm::Way& way) const {
        const Road_kind& kind = *find_road_kind(way);
        const Path& edges = way_edges_.at(way.id);
        double length = 0;
        for (const Directed_edge step : edges)
            length += network_.attributes[meters].along[step.edge];
        const bool is_last_piece = edges.size() == 1 && (continues_ramp_(edges.front()) ||
                                                         continues_ramp_(edges.back().reversed()));
        return kind.road_class == Road_class::ramp && kind.speed < 50 && length < 40 &&
               !is_last_piece;
    }

    // Whether a ramp ends where the edge starts, and no other road does.
    bool continues_ramp_(Directed_edge way) const {
        const Path& exits = exits_[network_.start_of(way)];
        return exits.size() == 2 && std::ranges::all_of(exits, [&](Directed_edge exit) {
                   return network_.attributes[road_class].along[exit.edge] == int(Road_class::ramp);
               });
    }

    // A unit vector, at the start of the edge.
    Point_2D get_heading_(Directed_edge way) const {
        const std::vector<Point_2D>& bends = network_.edges[way.edge].bends;
        const Point_2D start = network_.junctions[network_.start_of(way)].place;
        Point_2D step = (bends.empty() ? network_.junctions[network_.end_of(way)].place
                         : way.along   ? bends.front()
                                       : bends.back()) -
                        start;
        step.x *= std::cos(start.y * std::numbers::pi / 180);
        return step * (1 / step.length());
    }

    // Makes a link a street, which bears the name of the road that it continues most directly.
    void merge_into_street_(const Path& link) {
        const auto fields = [&](Directed_edge way) -> Geodatabase::Row_values& {
            return network_.streets[edge_streets_[way.edge]].fields;
        };
        const auto is_named = [&](Directed_edge way) {
            return !fields(way).at("Name").as<std::string>().empty();
        };
        std::optional<Directed_edge> continued;
        double straightest = 0.8; // the cosine of the bend
        for (const Directed_edge end : {link.front(), link.back().reversed()}) {
            for (const Directed_edge other : exits_[network_.start_of(end)]) {
                const double straightness = -get_heading_(end).dot_product(get_heading_(other));
                if (is_named(other) && straightness > straightest) {
                    straightest = straightness;
                    continued = other;
                }
            }
        }
        Attribute& classes = network_.attributes[road_class];
        for (const Directed_edge step : link) {
            classes.along[step.edge] = classes.against[step.edge] = int(Road_class::street);
            if (continued && !is_named(step))
                fields(step) = fields(*continued);
        }
    }

    // The destinations of a way are signed on every road that leads to its beginning, and so is the
    // number of an exit at which a ramp begins.
    void add_signposts_(const Osm::Way& way, bool along) {
        if (is_wrong_way(way.tags, along))
            return;
        const auto get = [&](const std::string& key) {
            const std::string_view text = way.tags.get(key + (along ? ":forward" : ":backward"));
            return text.empty() && along ? way.tags.get(key) : text;
        };
        const Path& edges = way_edges_.at(way.id);
        const Directed_edge first = along ? edges.front() : edges.back().reversed();
        Signpost sign{
            {}, "", split_sign_texts(get("destination:ref")), split_sign_texts(get("destination"))};
        const Osm::Node* node =
            extract_.find_node(along ? way.node_ids.front() : way.node_ids.back());
        if (node && node->tags.get("highway") == "motorway_junction" &&
            find_road_kind(way)->road_class == Road_class::ramp)
            sign.exit_name = get_first(node->tags, {"ref", "name"});
        if (sign.exit_name.empty() && sign.branches.empty() && sign.destinations.empty())
            return;

        const Attribute& closed = network_.attributes[oneway];
        for (const Directed_edge exit : exits_[network_.start_of(first)]) {
            if (exit != first && !(exit.along ? closed.against : closed.along)[exit.edge]) {
                sign.edges = {exit.reversed(), first};
                network_.signposts.push_back(sign);
            }
        }
    }

    static std::string_view get_restriction_(const Osm::Relation& relation) {
        return get_first(relation.tags, {"restriction:motorcar", "restriction"});
    }

    bool binds_cars_(const Osm::Relation& relation) const {
        const auto is_open = [&](std::string_view role) {
            return std::ranges::any_of(list_ways_(relation, role), [&](std::int64_t way) {
                return way_edges_.contains(way) || !extract_.find_way(way);
            });
        };
        const std::string_view kind = get_restriction_(relation);
        return relation.tags.get("type").starts_with("restriction") && is_open("from") &&
               ((kind.starts_with("no_") && is_open("to")) || kind.starts_with("only_")) &&
               relation.tags.get("except").find("motorcar") == kind.npos;
    }

    static std::vector<std::int64_t> list_ways_(const Osm::Relation& relation,
                                                std::string_view role) {
        std::vector<std::int64_t> ids;
        for (const Osm::Member& member : relation.members)
            if (member.role == role && member.kind == Osm::Member::Kind::way)
                ids.push_back(member.id);
        return ids;
    }

    // The whole of a way from one of its ends; empty if it does not end at the junction.
    Path follow_way_(std::int64_t way, int junction) const {
        const auto edges = way_edges_.find(way);
        if (edges == way_edges_.end())
            return {};
        if (network_.start_of(edges->second.front()) == junction)
            return edges->second;
        return network_.end_of(edges->second.back()) == junction ? reverse_(edges->second) : Path();
    }

    // The edges from the last of one way, over the ways in between, to the first of another; empty
    // if they do not join at the junction and beyond.
    Path trace_(std::int64_t from, int junction, const std::vector<std::int64_t>& via,
                std::int64_t to) const {
        const Path approach = follow_way_(from, junction);
        if (approach.empty())
            return {};
        Path path{approach.front().reversed()};
        for (const std::int64_t way : via) {
            const Path passage = follow_way_(way, network_.end_of(path.back()));
            if (passage.empty())
                return {};
            path.insert(path.end(), passage.begin(), passage.end());
        }
        const Path departure = follow_way_(to, network_.end_of(path.back()));
        if (departure.empty())
            return {};
        path.push_back(departure.front());
        const auto is_parted = [&](Directed_edge way, Directed_edge next) {
            return network_.end_of(way) != network_.start_of(next);
        };
        return std::ranges::adjacent_find(path, is_parted) == path.end() ? path : Path();
    }

    // The junctions at which a restriction may leave its first way.
    std::vector<int> list_entrances_(const Osm::Relation& relation, std::int64_t from) const {
        for (const Osm::Member& member : relation.members)
            if (member.role == "via" && member.kind == Osm::Member::Kind::node)
                return junctions_.contains(member.id) ? std::vector{junctions_.at(member.id)}
                                                      : std::vector<int>();
        if (!way_edges_.contains(from))
            return {};
        const Path& edges = way_edges_.at(from);
        return {network_.end_of(edges.back()), network_.start_of(edges.front())};
    }

    // Every way of straying from a path.
    std::vector<Path> list_departures_(const Path& path) const {
        std::vector<Path> departures;
        for (auto next = path.begin() + 1; next != path.end(); ++next)
            for (const Directed_edge exit : exits_[network_.start_of(*next)])
                if (exit != *next)
                    departures.emplace_back(path.begin(), next).push_back(exit);
        return departures;
    }

    // Whoever may not turn back across a divided road may not drive once round its crossing either,
    // to come from another way.
    void add_circles_(std::vector<Path>& paths) const {
        const std::vector<Path> forbidden = paths;
        for (const Path& path : forbidden)
            for (const Directed_edge exit : exits_[network_.start_of(path.back())])
                if (path.size() > 3 && exit != path.back() &&
                    network_.end_of(exit) == network_.end_of(path.front()))
                    paths.emplace_back(path.begin(), path.end() - 1).push_back(exit);
    }

    bool add_restriction_(const Osm::Relation& relation) {
        std::vector<Path> paths;
        for (const std::int64_t from : list_ways_(relation, "from"))
            for (const std::int64_t to : list_ways_(relation, "to"))
                for (const int junction : list_entrances_(relation, from))
                    if (Path path = trace_(from, junction, list_ways_(relation, "via"), to);
                        !path.empty())
                        paths.push_back(std::move(path));
        if (paths.empty())
            return false;
        if (get_restriction_(relation).starts_with("only_"))
            paths = list_departures_(paths.front());
        else
            add_circles_(paths);

        // Turning back in the middle of a restriction cannot be told from following it.
        std::erase_if(paths, [](const Path& path) {
            return path.size() > 2 && path.back() == path.end()[-2].reversed();
        });
        if (!claim_edges_(paths))
            return false;
        for (const Path& path : paths)
            network_.turns.push_back({path, &path != paths.data()});
        return true;
    }

    // Fails if an edge would lie inside one turn and at an end of another.
    bool claim_edges_(const std::vector<Path>& turns) {
        std::set<int> outer, inner;
        for (const Path& turn : turns)
            for (const Directed_edge& way : turn)
                (&way == &turn.front() || &way == &turn.back() ? outer : inner).insert(way.edge);
        for (const int edge : inner)
            if (outer.contains(edge) || outer_edges_.contains(edge))
                return false;
        if (std::ranges::any_of(outer, [&](int edge) { return inner_edges_.contains(edge); }))
            return false;
        outer_edges_.merge(outer);
        inner_edges_.merge(inner);
        return true;
    }

    const Osm::Extract& extract_;
    Description network_;
    std::unordered_map<std::int64_t, int> uses_;      // by node: how often roads pass it
    std::map<std::int64_t, Barrier> barriers_;        // by node, on roads
    std::unordered_map<std::int64_t, int> junctions_; // by node
    std::unordered_map<std::int64_t, Path> way_edges_;
    std::vector<Path> exits_; // by junction
    std::vector<int> edge_streets_;
    std::set<int> outer_edges_, inner_edges_;
};

} // namespace

Osm_network describe_roads(const Osm::Extract& extract, const std::string& time_zone) {
    return Road_describer(extract).describe(time_zone);
}

} // namespace Sample_data::Network
