// The placements of texts. Their lengths are not scaled.

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/effects/geometry_walker.h"
#include "core/cim_rasterizer/model/property_indexes.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Label = Text_transformation_cursor::Label;

// This says on which side of a place a text lies, on each axis: -1, 0 for across it, or 1.
struct Side {
    // The y axis points up: 1 is the side of ymax and -1 the side of ymin, just as 1 in x is the
    // side of xmax.
    int x;
    int y;
};

// The alignment is the opposite of the side, since it names the edge of the text that touches the
// place. For {1, 1} the text gets left and bottom, so it grows away from the place to the upper
// right.
void align_to(Side side, Label& label) {
    using Horizontal = Text_horizontal_alignment;
    using Vertical = Text_vertical_alignment;
    label.horizontal = side.x > 0   ? Horizontal::left
                       : side.x < 0 ? Horizontal::right
                                    : Horizontal::center;
    label.vertical = side.y > 0 ? Vertical::bottom : side.y < 0 ? Vertical::top : Vertical::center;
}

// Each axis is chosen on its own, so {0, 1} gives the middle of the top edge and {0, 0} the
// center.
Point_2D point_of_box(const Envelope_2D& box, Side side) {
    const Point_2D center = box.get_center();
    return {side.x > 0   ? box.xmax
            : side.x < 0 ? box.xmin
                         : center.x,
            side.y > 0   ? box.ymax
            : side.y < 0 ? box.ymin
                         : center.y};
}

// This is where along a line a text lies.
struct Station {
    // Without a value the text has no place on the line, and `text_on_line` leaves it at the
    // center of the envelope.
    std::optional<double> distance; // from the start
    // Unlike the distance, this goes into the label's transformation and not into the walk along
    // the geometry.
    double shift = 0;               // onward from there, in points
    // With 0 the text is centered on its station.
    int side = 0;                   // 1 if the text runs on from there, -1 if it ends there
};

// Turns the offset along the line into a station on a path of this length. With a length of 200
// and 25 percent, the distance is 50, so the station lies at 50 from the start or at 150 from the
// end.
Station get_station(const Property_set& properties, double length) {
    using namespace Properties::Text_on_line;
    const double amount = properties.get_as_double(offset_along);
    const bool in_percent = properties.get_as_enum<Unit>(offset_along_unit) == Unit::percent;
    const double distance = in_percent ? length * amount / 100 : amount;
    // Text at an absolute distance, or at up to 15 percent, runs inward from its station, so it
    // doesn't reach back over the near end of the line. Further in it is centered: 10 percent
    // gives 1, 50 percent gives 0.
    const int inward = in_percent && amount > 15 ? 0 : 1;
    switch (properties.get_as_enum<Along>(offset_along_method)) {
    case Along::best:
        return {length / 2};
    case Along::before_start:
        // The text lies beyond the line, where there is no point to walk to. So the station is the
        // end itself, and the offset becomes a shift away from the line.
        return {0, -amount, -1};
    case Along::from_start:
        return {distance, 0, inward};
    case Along::from_end:
        // This mirrors the case above: inward from the end means against the line's direction,
        // hence the minus sign.
        return {length - distance, 0, -inward};
    case Along::after_end:
        return {length, amount, 1};
    }
    // Reached only with a value that is none of the cases; the station then has no distance.
    return {};
}

// 1 for a text above the line, -1 for one below it.
int get_side_of_line(const Property_set& properties) {
    using namespace Properties::Text_on_line;
    const auto constraint = properties.get_as_enum<Constraint>(constraint_offset);
    // This goes before the constraint: a centered text lies across the line whatever the
    // constraint says.
    if (properties.get_as_boolean(centered))
        return 0;
    // The comparisons count as 0 or 1, so their difference is 1, -1, or 0 if the constraint is
    // neither of the two.
    return (constraint == Constraint::above_line) - (constraint == Constraint::below_line);
}

} // namespace

// Shift and alignment depend only on the properties and the symbol's box, so they are worked out
// once. A multipoint then gets a label for each of its points, and other geometries get one at the
// center of their envelope.
std::vector<Label> Carto_operator::text_on_point(const Geometry::Geometry& geometry,
                                                 const Property_set& properties,
                                                 const Envelope_2D& symbol_envelope) {
    using namespace Properties::Text_on_point;
    constexpr Side sides[] = {{0, 0},  {0, 1},   {1, 1},  {1, 0}, {1, -1},
                              {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}}; // from `centered` on

    Label label{geometry.get_envelope_2D().get_center(), {}};
    // The methods count from 1 here. A 0 wraps around to a huge index and fails the check, as does
    // a value above 9, and the label then keeps its default shift and alignment. A 3 gives index
    // 2, the side {1, 1}.
    if (const auto index = std::size_t(properties.get_as_integer(method)) - 1;
        index < std::size(sides)) {
        const Side side = sides[index];
        const double gap = properties.get_as_double(offset);
        const Point_2D edge = point_of_box(symbol_envelope, side);
        // The gap is added on top of the symbol's own extent: with xmax at 8 and a gap of 2, a
        // text on the right starts at 10. On an axis with side 0 no gap is added.
        label.transformation.set_shift(edge.x + side.x * gap, edge.y + side.y * gap);
        align_to(side, label);
    }
    // The cast below is valid only for a multipoint, so other types must leave here.
    if (geometry.get_geometry_type() != Geometry_type::GEOMETRY_MULTI_POINT)
        return {label};

    std::vector<Label> labels;
    for (const Point_2D point :
         static_cast<const Geometry::Multi_vertex_geometry&>(geometry).get_points()) {
        label.anchor = point;
        labels.push_back(label);
    }
    return labels;
}

std::vector<Label> Carto_operator::text_on_line(const Geometry::Geometry& geometry,
                                                const Property_set& properties,
                                                const Envelope_2D& symbol_envelope) {
    using namespace Properties::Text_on_line;
    // Points and envelopes have no direction to follow and get no label at all.
    if (!Geometry::Geometry::is_multi_path(geometry.get_geometry_type()))
        return {};

    // The text goes on the first path that has a length.
    const auto& paths = static_cast<const Multi_path&>(geometry);
    Geometry_walker walker;
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
        if (walker.init(paths, path, {}, false))
            break;
    // The length is that of the one path the walker stands on, not of the whole geometry.
    const Station station = get_station(properties, walker.get_length());

    const int side = get_side_of_line(properties);
    // Starts from the top or bottom of the symbol's box and goes on outward. Below the line, with
    // ymin at -3 and an offset of 2, this is -3 - 2 = -5.
    const double across = side == 0 ? 0
                                    : point_of_box(symbol_envelope, {0, side}).y +
                                          side * properties.get_as_double(offset);
    const auto kind = properties.get_as_enum<Method>(method);
    const bool is_perpendicular = kind == Method::perpendicular;

    Label label{geometry.get_envelope_2D().get_center(), {}};
    // A perpendicular text is turned by a quarter, so the axes swap: what is along the line is the
    // text's vertical, and what is across it is its horizontal, with the sign reversed.
    align_to(is_perpendicular ? Side{-side, station.side} : Side{station.side, side}, label);

    // Turned to the right, the text has the line's left side at its own left.
    if (is_perpendicular)
        label.transformation.set_shift(-across, station.shift);
    else
        label.transformation.set_shift(station.shift, across);

    // The range check relies on the order of the enumerators. A method outside it leaves the label
    // at the envelope's center and unrotated, but with the shift and alignment from above.
    const bool is_on_line =
        station.distance && kind >= Method::horizontal && kind <= Method::perpendicular;
    if (const auto at = is_on_line ? walker.next_point(*station.distance) : std::nullopt) {
        label.anchor = at->point;
        if (is_perpendicular)
            label.transformation.rotate(at->direction.y, -at->direction.x);
        else if (kind != Method::horizontal)
            label.transformation.rotate(at->direction.x, at->direction.y);
    }
    return {label};
}

std::vector<Label> Carto_operator::text_on_area(const Geometry::Geometry& geometry,
                                                const Property_set& properties,
                                                const Envelope_2D&) {
    using namespace Properties::Text_on_area;
    constexpr Side sides[] = {{-1, 1}, {0, 1},  {1, 1},   {1, 0},
                              {1, -1}, {0, -1}, {-1, -1}, {-1, 0}}; // in the order of the zones

    // The sides refer to the envelope of the area, so beside a slanted or hollow outline the text
    // can stand well off the shape.
    const Envelope_2D box = geometry.get_envelope_2D();
    Label label{box.get_center(), {}};
    const auto kind = properties.get_as_enum<Method>(method);
    // Zones count from 0, unlike the methods of a text on a point. The unsigned cast makes a
    // negative zone huge, so the one comparison below rejects it too.
    const auto zone = std::size_t(properties.get_as_integer(external_zone));
    if ((kind == Method::horizontal_around || kind == Method::curved_around) &&
        zone < std::size(sides)) {
        const Side side = sides[zone];
        const double gap = properties.get_as_double(offset);
        label.anchor = point_of_box(box, side);
        // The anchor already lies on the edge of the box, so the shift holds nothing but the gap.
        label.transformation.set_shift(side.x * gap, side.y * gap);
        align_to(side, label);
    }
    return {label};
}

} // namespace Vorl_runtimecore::Cim_rasterizer
