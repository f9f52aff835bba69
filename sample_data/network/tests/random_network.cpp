/*
 * Builds a random but repeatable road network on a square grid. Junctions come first, then streets
 * along rows and columns, a few extra edges, turns, and at last the attribute values, which depend
 * on everything before them. Elements refer to each other by their position in the lists of the
 * description, so lists only grow. The random choices all come from one Dice in a fixed order, so
 * a draw that is added or moved changes the rest of the network for the same seed.
 */
#include "sample_data/network/tests/random_network.h"

#include "sample_data/network/layout.h"

#include <set>

namespace Sample_data::Network {
namespace {

// Serves for one network only, as make() moves the result out of it.
class Random_network {
public:
    Random_network(unsigned seed, int side) : dice_{std::mt19937(seed)}, side_(side) {}

    Description make() {
        define_();
        for (int i = 0; i < side_ * side_; ++i) {
            // Junctions are numbered by rows, 100 apart: with a side of 10, number 23 starts from
            // x 500300 and y 5900200. The shift by near_() is small enough to keep neighbours
            // apart.
            const Point_2D place{500'000.0 + i % side_ * 100, 5'900'000.0 + i / side_ * 100};
            network_.junctions.push_back({near_(place), !dice_.one_in(5)});
        }
        for (int line = 0; line < side_; ++line) {
            const int level = line % 8 == 2 ? 1 : line % 4 == 0 ? 2 : 3;
            add_streets_(line * side_, 1, level);
            add_streets_(line, side_, level);
        }
        for (int i = 0; i < side_; ++i) {
            // Leaves out the last junction, so that the next number exists. Even rounds make a
            // loop at one junction; odd rounds join it to the next number, beside any street there
            // or, from the end of a row, right across the grid.
            const int junction = dice_.below(side_ * side_ - 1);
            network_.streets.push_back({{add_edge_(junction, junction + i % 2, 3, 2)}});
        }
        add_turns_();
        set_values_();
        return std::move(network_);
    }

private:
    // Positions in the list of attributes that define_() fills, so both must keep the same order.
    // Traffic comes last and gets no values of its own.
    enum { minutes, closed, toll, hierarchy, zone };

    void define_() {
        using enum Geodatabase::Attribute_type;
        using Type = Geodatabase::Attribute_value_type;
        constexpr auto time = Geodatabase::Attribute_units::minutes;
        // This parameter makes Toll a restriction that is avoided at three times the cost, while
        // Closed, without one, prohibits.
        const Definition::Attribute::Parameter avoided{
            "Usage", Geodatabase::Parameter_usage_type::restriction,
            Geodatabase::Attribute_value(3.0)};
        network_.attributes = {
            {{"Minutes", cost, Type::float64, time, true}},
            {{"Closed", restriction, Type::boolean, {}, true}},
            {{"Toll", restriction, Type::boolean, {}, true, {avoided}}},
            {{"Hierarchy", Geodatabase::Attribute_type::hierarchy, Type::integer}},
            {{"Zone", descriptor, Type::integer}},
            {{"Traffic", cost, Type::float64, time}}};
        network_.spatial_reference = 32633;
        network_.street_sources = {"Streets", "Lanes"};
        network_.junctions_are_locatable = true;
        network_.time_zone_attribute = "Zone";
        network_.time_zones = {"W. Europe Standard Time", "Tokyo Standard Time"};

        // Two sources in two directions make four assignments, which all name Minutes as the
        // fallback.
        for (const std::string& source : network_.street_sources)
            for (const int direction : {0, 1})
                network_.assignments.push_back(
                    {"Traffic",
                     Geodatabase::Element_type::edge,
                     source,
                     Geodatabase::Edge_direction(direction),
                     "{848AA108-2899-4830-9405-4B02AD3CD312}",
                     {{"WeekdayFallbackAttributeName", "string", "Minutes"},
                      {"WeekendFallbackAttributeName", "string", "Minutes"},
                      {"TimeNeutralAttributeName", "string", "Minutes"}}});
        network_.traffic = {5, 60, dice_.one_in(2)};
        for (int profile = 0; profile < 4; ++profile) {
            network_.traffic.profiles.emplace_back(270);
            for (double& factor : network_.traffic.profiles.back())
                factor = dice_.real(0.5, 3);
        }
    }

    // Shifts by whole units from -25 to 25. The braces fix the order of the two draws, x before y,
    // which function arguments would not.
    Point_2D near_(Point_2D place) {
        return {place.x + dice_.below(51) - 25, place.y + dice_.below(51) - 25};
    }

    int add_edge_(int from, int to, int level, int bends) {
        Edge edge{from, to, level};
        const Point_2D start = network_.junctions[from].place, end = network_.junctions[to].place;
        // Spaces the bends evenly before it shifts them: two lie near 1/3 and 2/3 of the way.
        for (int i = 1; i <= bends; ++i)
            edge.bends.push_back(near_(start + (end - start) * (i / (bends + 1.0))));
        network_.edges.push_back(std::move(edge));
        return int(network_.edges.size()) - 1;
    }

    // Divides a line of the grid into streets of one to nine steps, each beginning where the last
    // one ended. With a side of 12, a first draw of 8 ends at 9, and a next draw of 5 would reach
    // 15 but is cut to 11, which ends the loop.
    void add_streets_(int first, int step, int level) {
        for (int start = 0, end = 0; start + 1 < side_; start = end) {
            end = std::min(start + 1 + dice_.below(9), side_ - 1);
            std::vector<int> junctions;
            for (int i = start; i <= end; ++i)
                junctions.push_back(first + i * step);
            if (dice_.one_in(2))
                std::ranges::reverse(junctions);

            // A hyperedge needs at least two edges to span. Streets that have one keep all their
            // edges, while others lose some at random, about one in four at level 3.
            const bool is_spanned = end - start >= 2 && dice_.one_in(6);
            Street street{.edges{}, .source = dice_.below(2)};
            for (int i = 0; i < end - start; ++i)
                if (is_spanned || !dice_.one_in(level == 3 ? 4 : 40))
                    street.edges.push_back(
                        add_edge_(junctions[i], junctions[i + 1], level, dice_.below(3)));
            // Hyperedges rank one level above the edges beneath them, but no higher than 1.
            if (is_spanned)
                add_hyperedges_(street, junctions, std::max(level - 1, 1));
            if (!street.edges.empty())
                network_.streets.push_back(std::move(street));
        }
    }

    // Hyperedges in hyperedges.
    void add_hyperedges_(Street& street, std::span<const int> junctions, int level) {
        if (junctions.size() < 3)
            return;
        street.hyperedges.push_back(add_edge_(junctions.front(), junctions.back(), level, 0));
        // The cut is an inner junction that both parts share: five junctions cut at 2 give 0 to 2
        // and 2 to 4. Both parts are shorter than the whole, so the recursion ends.
        const int cut = 1 + dice_.below(junctions.size() - 2);
        for (const auto part : {junctions.first(cut + 1), junctions.subspan(cut)})
            if (!dice_.one_in(3))
                add_hyperedges_(street, part, level);
    }

    void add_turns_() {
        std::vector<std::vector<Directed_edge>> exits(network_.junctions.size());
        // Streets with hyperedges offer no exits here, so no turn begins, ends or passes on them.
        for (const Street& street : network_.streets)
            for (const int edge : street.hyperedges.empty() ? street.edges : std::vector<int>())
                for (const Directed_edge way : {Directed_edge{edge, true}, {edge, false}})
                    exits[network_.start_of(way)].push_back(way);

        std::vector<Turn_role> roles(network_.edges.size());
        std::set<std::pair<Directed_edge, Directed_edge>> ends;
        for (std::size_t attempt = 0; attempt < 2 * exits.size(); ++attempt) {
            // Longer turns are tried first, while few edges have a role yet. With 100 junctions,
            // the first 25 of 200 attempts aim at three or four edges and the others at two.
            const std::size_t length = attempt < exits.size() / 4 ? 3 + dice_.below(2) : 2;
            std::vector<Directed_edge> ways;
            // The roles are claimed in a copy, so an attempt that fails leaves no trace.
            std::vector<Turn_role> claimed = roles;
            for (int at = dice_.below(exits.size()); ways.size() < length && !exits[at].empty();) {
                const Directed_edge way = exits[at][dice_.below(exits[at].size())];
                const bool is_outer = ways.empty() || ways.size() + 1 == length;
                const Turn_role role = is_outer ? Turn_role::outer : Turn_role::inner;
                // An edge may be outer in several turns or inner in several, but not both. A clash
                // stops the walk before it is long enough, and the test below then drops it.
                if (const Turn_role old = std::exchange(claimed[way.edge], role);
                    old != role && old != Turn_role::none)
                    break;
                ways.push_back(way);
                at = network_.end_of(way);
            }
            // No two turns share their first and last directed edge, the pair by which
            // Plain_router finds them.
            if (ways.size() == length && ends.emplace(ways.front(), ways.back()).second) {
                network_.turns.push_back({ways, dice_.one_in(4)});
                roles = claimed;
            }
        }
    }

    void add_values_(std::vector<double> Attribute::*list, double cost, bool is_plain, int odds,
                     int zone_id) {
        // Appends one value to each of four lists, so it must be called once per element and in
        // the order of the elements. A cost of -1 closes an element. Plain elements get neither
        // that nor a restriction, and take no draws.
        std::vector<Attribute>& attributes = network_.attributes;
        (attributes[minutes].*list).push_back(!is_plain && dice_.one_in(60) ? -1 : cost);
        (attributes[closed].*list).push_back(!is_plain && dice_.one_in(odds));
        (attributes[toll].*list).push_back(!is_plain && dice_.one_in(12));
        (attributes[zone].*list).push_back(zone_id);
    }

    // What lies under a hyperedge has nothing but a cost by its length, so that the two agree.
    void set_values_() {
        const Layout layout(network_);
        // Columns in the left half are in zone 1 and the others in zone 2; with a side of 10, zone
        // 1 has columns 0 to 4.
        const auto zone_of = [&](int junction) { return junction % side_ < side_ / 2 ? 1 : 2; };
        std::set<int> plain_junctions;
        for (int edge = 0; edge < std::ssize(network_.edges); ++edge) {
            const Chain& chain = layout.chains[layout.spans[edge].street];
            const bool is_plain = !network_.streets[layout.spans[edge].street].hyperedges.empty();
            const auto [from, to] = layout.get_positions({edge});
            if (is_plain)
                plain_junctions.insert(chain.junctions.begin(), chain.junctions.end());
            for (const bool along : {true, false}) {
                // Differences of positions add up along a chain, so a hyperedge costs as much as
                // the edges under it. Elsewhere the cost grows with the level: 0.3 to 0.7 at level
                // 1, but 0.9 to 2.1 at level 3.
                const double cost = is_plain ? (to - from) * double(chain.pieces.size())
                                             : dice_.real(0.3, 0.7) * network_.edges[edge].level;
                add_values_(along ? &Attribute::along : &Attribute::against, cost, is_plain,
                            network_.edges[edge].level == 3 ? 7 : 30,
                            zone_of(network_.edges[edge].from));
                // Has to follow add_values_() directly, as add_traffic_() looks at the last cost
                // in the list.
                if (!is_plain && !dice_.one_in(4))
                    add_traffic_({edge, along});
            }
        }
        for (int junction = 0; junction < side_ * side_; ++junction) {
            const bool is_plain = plain_junctions.contains(junction);
            // Junctions on streets with hyperedges lose their feature and cost nothing, as a route
            // over the hyperedge skips them. They are known only once the loop over the edges is
            // done.
            network_.junctions[junction].has_feature &= !is_plain;
            add_values_(&Attribute::junctions, is_plain ? 0 : dice_.real(0, 0.5), is_plain, 40,
                        zone_of(junction));
        }
        for (std::size_t turn = 0; turn < network_.turns.size(); ++turn)
            add_values_(&Attribute::turns, dice_.real(0, 2), false, 3, 1);
    }

    // Whole seconds below 256 are stored exactly.
    void add_traffic_(Directed_edge way) {
        const Attribute& cost = network_.attributes[minutes];
        // A way that its cost closes gets no traffic.
        if ((way.along ? cost.along : cost.against).back() < 0)
            return;
        Edge_traffic traffic{way, 10.0 + dice_.below(100)};
        traffic.profiles.fill(std::uint16_t(1 + dice_.below(4)));
        // Half of the ways keep one profile throughout; the others draw each entry anew, and only
        // there can 0 occur.
        if (dice_.one_in(2))
            for (std::uint16_t& profile : traffic.profiles)
                profile = std::uint16_t(dice_.below(5));
        network_.traffic.edges.push_back(traffic);
    }

    Dice dice_;
    const int side_;
    Description network_;
};

} // namespace

// The side counts the junctions along a line: 10 gives 100 junctions, and 10 extra edges beside
// the streets of the grid.
Description make_random_network(unsigned seed, int side) {
    return Random_network(seed, side).make();
}

} // namespace Sample_data::Network
