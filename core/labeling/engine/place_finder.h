#pragma once

#include "core/labeling/engine/land_index.h"
#include "core/labeling/engine/obstacles.h"
#include "core/labeling/engine/precedence.h"
#include "core/labeling/engine/view_geometry.h"
#include "core/labeling/layout/connection.h"
#include "core/labeling/model/position_generators.h"

namespace Vorl_runtimecore::Labeling {

// A trial is a label laid out in one place, and what was found there.
struct Trial {
    const Points* part = nullptr; // of its feature, or a line that several pieces form
    bool winds = false;           // whether a text along a line may go round narrow bends
    bool keeps_within = false;    // whether one in an area may not stick out of that
    bool spans_borders = false;   // whether more of one may lie in neighbours than there
    bool is_close = false;        // whether half the margin will do
    bool meets_bends = false;     // which kept the text from one of the places that were tried
    bool meets_symbols = false;   // and so did these

    // How many pixels a text keeps from other areas, if it has to.
    std::optional<double> land_clearance;

    // Of the label for which this one would move aside, and of others that do. None if it does not.
    std::span<const Footprint> kept_clear;

    Render_position render_position;
    Footprint footprint;
    Footprint with_margin;    // no label that was placed before may lie on this
    bool is_aside = false;    // off its centre
    bool needs_room = false;  // from labels that give way
    bool is_kept_off = false; // by a symbol, or by a label where the class leaves the place open
};

// This looks for the place of one label among those that have been placed before. It changes none
// of them: a trial only tells which would have to make room.
class Place_finder {
public:
    using Deconfliction = Label_class::Label_deconfliction_type;

    // All of these must outlive it.
    Place_finder(const Placement_rules& rules, const View_geometry& view,
                 const Obstacles& obstacles, const Precedence& precedence, Street_arms& arms,
                 Land_index& lands)
        : rules_(rules), view_(view), obstacles_(obstacles), precedence_(precedence), arms_(arms),
          lands_(lands) {}

    // The label then lies there as `trial` says. One on a line looks for another place along it,
    // and one in an area for another within that. Of the others, one that a symbol keeps from its
    // place looks for another around its point or, if it is centred, above and below its place.
    std::optional<Label_position> find_position(const Label_2D& label, Trial& trial) const;

    // The same for the name of an area that has no room there.
    enum class Beside {
        in_sea,
        in_sea_from_middle, // where it begins or ends at the middle of one side of the area
        over_coasts         // of neighbours; only that of a small area among them
    };
    bool find_place_beside_area(const Label_2D& label, Beside way, Trial& trial) const;

    // The map's type limits that of the class.
    Deconfliction deconfliction_of(const Label_2D& label) const;

    // Whether it goes to another side of its point if something is in the way.
    bool moves_around_symbols(const Label_2D& label) const;

    // Whether a label on a line or in an area keeps its place there.
    bool has_hardly_zoomed_since(const Label_2D& label) const;

    // Whether the edge of the view cuts a name that could have gone elsewhere.
    bool is_cut(const Label_class& label_class, const Footprint& footprint) const;

private:
    // What can be seen of a line.
    struct Visible_part {
        // In lengths of the line.
        double size() const {
            double sum = 0;
            for (const auto& [from, to] : stretches)
                sum += to - from;
            return sum;
        }

        // The place on the line with that share of what can be seen before it.
        double at(double share) const {
            double rest = share * size();
            for (const auto& [from, to] : stretches) {
                if (from + rest <= to)
                    return from + rest;
                rest -= to - from;
            }
            return stretches.empty() ? 0 : stretches.back().to;
        }

        std::vector<Stretch> stretches;
        std::vector<double> taken; // some places where other labels lie on it
    };

    bool can_place_at_position_(const Label_2D& label, Label_position position,
                                const Text_place& place, Trial& trial) const;
    std::optional<Label_position> first_that_fits_(const Label_2D& label,
                                                   Alternative_positions_generator&& generator,
                                                   Trial& trial) const;
    void add_margin_(double pixels, Trial& trial) const;

    // Symbols of upper layers are kept clear of. Others are only left in sight, or no shop in a row
    // could have its name above it. A name that has to cover some may hide lesser ones, but leaves
    // half of those that have names, and most of those that matter as much as its own.
    bool covers_symbol_(const Label_2D& label, const Footprint& footprint) const;

    // Around points, in place_finder_points.cpp.

    // Its own place comes first, then the last one. One that costs no other label its own comes
    // before one that does, and of these, one where the edge of the view does not cut the label,
    // and then one that leaves room beside points without a label.
    std::optional<Label_position> find_place_around_(const Label_2D& label, Trial& trial) const;

    // Another label or the edge of the view keeps this one from showing if its class says where it
    // goes, unless a symbol is in the way as well, or if its feature is named already.
    bool may_leave_place_(const Label_2D& label, const Trial& trial) const;

    // Whether the name of a point shows on that side of it, which is not its own. Others may have
    // come closer since than it would go to them, and it had better stay than vanish.
    bool has_gone_there_(const Label_2D& label, Label_position position) const;
    bool avoids_edge_(const Label_class& label_class) const;

    static constexpr int impossible = 1000;
    static constexpr int cost_of_label = 4;

    // What it costs others that the label lies as the trial says. To fill a gap, or to name a large
    // area, a few may move aside.
    int cost_of_room_(const Label_2D& label, const Trial& trial) const;

    // Whether it finds a place that keeps clear of these footprints and costs no other label its
    // own. That place joins them.
    bool can_move_aside_(const Label_2D& label, std::vector<Footprint>& kept_clear) const;

    // Along lines, in place_finder_lines.cpp.

    std::optional<double> former_fraction_(const Label_2D& label, const Points& line) const;

    // A stretch with a corner or a jog is taken only if no other has room, and one that is not much
    // longer than the text only if no long one has: between two corners, a reader takes it for a
    // part of the street that it meets. Unless `may_stick_out`, the text keeps within the ends of
    // its line. Where that leaves the view, the text stays a quarter of its length away, so that it
    // need not move again as soon as the map does.
    bool find_place_along_(const Label_2D& label, Label_position position, bool may_stick_out,
                           Trial& trial) const;

    // Places a quarter of the text apart, or more on a long line. The straightest come first, and
    // of those that bend alike, the most level.
    std::vector<double> places_for_winding_text_(const Points& line, double width,
                                                 const Visible_part& part) const;

    // Looks for other labels at places a `step` apart, or more where very much of a line can be
    // seen.
    Visible_part visible_part_of_(const Points& line, const Label_family& family,
                                  double step) const;

    // Whether another arm of the street has the same name within the length of the text.
    bool stands_beside_itself_(const Label_2D& label, const Footprint& footprint) const;

    // In areas, in place_finder_areas.cpp.

    // A name that has found no better place in its area had better stay than vanish.
    bool fits_where_it_is_(const Label_2D& label, Trial& trial) const;

    // Moves a centred text up or down by as little as will do. That of an area stays within it.
    bool find_place_above_or_below_(const Label_2D& label, Label_position position,
                                    Trial& trial) const;

    // A symbol only moves the text up or down if that will do. Else it takes another place in the
    // area or, if the view cuts the text where it belongs, in what can be seen of that.
    bool find_place_in_area_(const Label_2D& label, Label_position position, Trial& trial) const;

    // The nearest free place to where the text was in the view before or, if that is now a corner,
    // to the middle. In an area that is too small for it, it may stick out, unless that is the rest
    // of one.
    bool find_place_near_(const Label_2D& label, Label_position position, const Points& area,
                          const std::vector<Vertices>& holes, Point_2D middle, Trial& trial) const;
    bool lies_within_(const Points& ring, const Trial& trial) const;
    bool stands_near_its_area_(const Label_2D& label, const Trial& trial) const;

    // Whether the area is small, has others around it, and a symbol stands on it.
    bool is_hidden_among_others_(const Label_2D& label) const;
    bool comes_close_to_other_land_(const Label_2D& label, const Trial& trial) const;
    bool lies_on_other_land_(const Label_2D& label, Point_2D middle, Point_2D along,
                             Point_2D up) const;

    // Whether readers would take it for the name of a neighbour, as more of it lies there than on
    // its own area. One that spans borders may have more in each of several that have names, if its
    // own area lies below its middle. Those of other layers are no neighbours, nor is one that its
    // own is a part of, like the town around a park.
    bool strays_into_neighbours_(const Label_2D& label, const Trial& trial) const;

    // Whether an area has the same name close by, as the other piece of a lake may.
    bool stands_beside_namesake_(const Label_2D& label, const Footprint& footprint) const;

    const Placement_rules& rules_;
    const View_geometry& view_;
    const Obstacles& obstacles_;
    const Precedence& precedence_;
    Street_arms& arms_;
    Land_index& lands_;
};

} // namespace Vorl_runtimecore::Labeling
