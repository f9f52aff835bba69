/*
 * Turns a label position into letters on the map and then into the ground they cover. The spec
 * comes first, with its anchor in map units and its offsets in pixels. From it, calc_layout sets
 * either one offset for the whole box or a place and a direction for each grapheme, and
 * calc_footprint makes rectangles in map units of these. Texts on lines go through
 * Grapheme_line_layout, which steps along the line letter by letter and gives up where one cannot
 * be fitted. The steps have to share one family and one view, as the later ones build on what the
 * earlier ones measured.
 */
#include "core/labeling/layout/label_text_layout.h"

#include "core/labeling/layout/ring_anchor.h"
#include "core/labeling/layout/text_path.h"
#include "core/labeling/layout/text_utilities.h"
#include "core/labeling/model/label_symbol_interface.h"

#include <algorithm>

namespace Vorl_runtimecore::Labeling {

namespace {

constexpr double quarter_turn = std::numbers::pi / 2;

// The line positions come in groups of these five.
enum class Line_station { after, along, before, start, end };

// This relies on the enumerators from line_above_after on being consecutive, in the order of
// Line_station. The one seven places after it gives 7 % 5 = 2, which is `before`.
Line_station station_of(Label_position position) {
    return Line_station((int(position) - int(Label_position::line_above_after)) % 5);
}

// Which of the eight positions around a point lies in that direction; only an exact quarter turn
// gives one on an axis.
int compass_index_of(double radians) {
    // Even results are the axes and odd ones the quadrants between them: 180 degrees gives 4, and
    // 30 degrees gives 1.
    const double angle = normalize_angle(radians);
    for (int quarter = 0; quarter < 4; ++quarter) {
        if (angle == quarter * quarter_turn)
            return 2 * quarter;
        if (angle < (quarter + 1) * quarter_turn)
            return 2 * quarter + 1;
    }
    // Reached when rounding leaves the angle at a full turn; it then counts with the last
    // quadrant.
    return 7;
}

// Gives the lower left corner of the text's box, in pixels from the point. A position of value 2
// means 90 degrees and the middle of the bottom edge: with a symbol 8 wide and a box of 40 by 10,
// the corner is (0, 4) - (20, 0) = (-20, 4).
Point_2D corner_beside_point(const Label_family& family, Label_position position) {
    // For each of the eight, the point of the text's box that touches the symbol.
    constexpr Point_2D handles[] = {{0, 0.5}, {0, 0}, {0.5, 0}, {1, 0},
                                    {1, 0.5}, {1, 1}, {0.5, 1}, {0, 1}};
    // Without an angle of its own, a position stands for its number times 45 degrees, so the
    // enumerators have to start at 0 in the order of `handles`.
    const double angle =
        position == Label_position::point_offset_angle      ? family.label_class.get_offset_angle()
        : position == Label_position::point_attribute_angle ? family.offset_angle
                                                            : int(position) * quarter_turn / 2;
    const Point_2D handle =
        handles[is_fixed_position(position) ? compass_index_of(angle) : int(position)];
    const Envelope_2D& box = family.text_box();
    return Point_2D{std::cos(angle), std::sin(angle)} * (family.feature_family.symbol_width() / 2) -
           Point_2D{handle.x * box.get_width(), handle.y * box.get_height()};
}

// Gives the height of the first row's baseline above the line, in pixels. Two rows with a spacing
// of 12 and a half line of 1 have the bottom of the first row at 13 above the line, at -13 below
// it, and at 0 when centred on it, where the second row then ends at -12.
double line_offset_of(const Label_family& family, Label_position position, double spacing) {
    const Label_symbol_interface& symbol = *family.label_class.get_label_symbol();
    const auto& graphemes = family.get_grapheme_metrics();
    // A double, so that half of an odd number of rows keeps its fraction: one centred row starts
    // at -0.5 times the spacing.
    const double rows = graphemes ? graphemes->row_ends.size() : 0;
    const double half_line = family.feature_family.symbol_width() / 2;
    const double bottom_of_first_row = is_above_line(position)   ? half_line + (rows - 1) * spacing
                                       : is_below_line(position) ? -(half_line + spacing)
                                                                 : (rows / 2 - 1) * spacing;
    // Letters hang below their baseline by the descender, so the baseline is raised by as much
    // from the bottom of the row.
    return bottom_of_first_row + std::abs(symbol.get_descender());
}

// This sets the rows of one text along a line. Its distances are in pixels.
class Grapheme_line_layout {
public:
    // The graphemes need at least one row, as the widest is taken from them, and the line needs a
    // length; calc_layout turns away anything else.
    Grapheme_line_layout(const Label_class& label_class, const Grapheme_metrics& graphemes,
                         const Points& line, const Layout_spec& spec, const Layout_view& view)
        : symbol_(*label_class.get_label_symbol()), graphemes_(graphemes),
          line_spacing_(spec.line_spacing), row_widths_(calc_row_widths(graphemes)),
          widest_row_(std::ranges::max(row_widths_)) {
        const double outline = symbol_.get_text_outline_width();
        const double unit = view.units_per_pixel;
        line_length_ = length_of(line) / unit;
        const Line_station station = station_of(spec.position);
        const bool begins_there = station == Line_station::after || station == Line_station::start;
        // The share of the widest row that lies before the anchor. On a line of 200 pixels, a row
        // of 60 starts at 70 in the middle, at 140 for `end`, and at 200 for `after`, wholly
        // beyond the line.
        const double share_before = begins_there ? 0 : station == Line_station::along ? 0.5 : 1;
        row_offset_ = spec.line_offset + outline;
        start_ = spec.along_fraction * line_length_ - outline - widest_row_ * share_before;
        // The path is built for just the stretch that the text covers, so `start_` has to be final
        // by now.
        path_.emplace(line, start_, start_ + widest_row_, spec.anchor, unit,
                      spec.smoothing_reach());

        // Whichever way their lines run, texts within five degrees of the vertical read upwards.
        constexpr Point_2D middle_of_upright{0.9961946980917455, 0.08715574274765824};
        // The text is judged by the straight way from its start to its end, so a bend between them
        // does not count.
        const Point_2D way =
            (path_->at(start_ + widest_row_).point - path_->at(start_).point).get_unit_vector();
        const Point_2D turn = view.map_orientation;
        const Point_2D way_on_screen{way.x * turn.x - way.y * turn.y,
                                     way.x * turn.y + way.y * turn.x};
        // The upright directions run from -85 to 95 degrees on the screen. A line at 93 degrees
        // keeps its way, and one at -87 is read backwards, which is again 93.
        const bool is_upright = way_on_screen.dot_product(middle_of_upright) >= 0;
        if (!is_upright && (label_class.get_keep_upright() || station == Line_station::along))
            reading_sign_ = -1;
        // The sign has to be settled first, as it tells on which side of the line the text lies
        // and so which bulges of the line it has to clear.
        if (is_above_line(spec.position))
            row_offset_ += path_->reach_of_line(reading_sign_);
        else if (is_below_line(spec.position))
            row_offset_ -= path_->reach_of_line(-reading_sign_);
    }

    // Or else the text sticks out at an end, by more than a pixel.
    bool lies_on_line() const { return start_ > -1 && start_ + widest_row_ < line_length_ + 1; }

    // Works once for each object, as `row_offset_` goes down with every row and is not set back.
    // If this returns false, `positions` is left partly filled.
    bool layout(std::vector<Grapheme_position>& positions) {
        using enum Cim_rasterizer::Text_info::Horizontal_alignment;
        const auto alignment = symbol_.get_horizontal_alignment();
        const double share_before = alignment == center ? 0.5 : alignment == right ? 1 : 0;
        positions.resize(graphemes_.metrics.size());
        std::size_t first = 0;
        for (std::size_t row = 0; row < row_widths_.size(); ++row) {
            const double indent = (widest_row_ - row_widths_[row]) * share_before;
            const std::size_t end = graphemes_.row_ends[row];
            // Against the line, a row begins at its far end and runs back. With a start of 70, a
            // widest row of 60 and a centred row of 40, the indent is 10: the row runs from 80 to
            // 120, or from 120 to 80.
            distance_ = reading_sign_ > 0 ? start_ + indent : start_ + widest_row_ - indent;
            if (!layout_row_(std::span(positions).subspan(first, end - first),
                             &graphemes_.metrics[first]))
                return false;
            first = end;
            row_offset_ -= line_spacing_;
        }
        return true;
    }

private:
    // The letters touch at half their height, where gaps and overlaps in a bend are least seen.
    bool layout_row_(std::span<Grapheme_position> positions, const Grapheme_metric* metric) {
        const double half_height = line_spacing_ / 4;
        const double offset = row_offset_ + half_height;
        // Each row has its own distance from the line and so its own stretch in a bend; the last
        // row's would be a poor first guess.
        stretch_ = 1;
        Point_2D from = place_of_(distance_, offset);
        for (Grapheme_position& position : positions) {
            const double advance = (metric++)->advance;
            const double start = distance_;
            const std::optional<Point_2D> to = step_(from, advance, offset);
            if (!to)
                return false;
            // A long piece is drawn as one straight chord. If its middle strays from the path by
            // more than a quarter of the line spacing, it would cut across the bend.
            const bool is_long = advance > line_spacing_; // letters that join
            if (is_long && Point_2D::distance((from + *to) / 2, place_of_((start + distance_) / 2,
                                                                          offset)) > half_height)
                return false;
            const Point_2D direction = (*to - from).get_unit_vector();
            // The steps run at half the letters' height, so each place is brought down to the
            // baseline, square to the letter's own direction.
            position = {from - left_normal_of(direction) * half_height, direction};
            from = *to;
        }
        return true;
    }

    // Moves on to the place that lies so far from the last one.
    std::optional<Point_2D> step_(Point_2D from, double advance, double offset) {
        // Finds by trial the step on the line that moves the letter by its advance. Where places
        // lie 1.2 times as far apart as on the line, an advance of 10 tries 10, 8 and 8.4, which
        // gives 10.08 and is near enough. The stretch of 0.84 then starts the next letter off
        // close to its answer.
        double step = advance * stretch_;
        for (int round = 0; round < 5; ++round) {
            const Point_2D to = place_of_(distance_ + step * reading_sign_, offset);
            const double missing = advance - Point_2D::distance(from, to);
            if (std::abs(missing) < 0.1) {
                distance_ += step * reading_sign_;
                stretch_ = step / advance;
                return to;
            }
            step += missing;
        }
        return std::nullopt;
    }

    // Offsets count upwards as the reader sees it. Against the line, the left normal of the
    // tangent points down for the reader, so the sign turns it round.
    Point_2D place_of_(double distance, double offset) const {
        const Place_on_line place = path_->at(distance);
        return place.point + left_normal_of(place.tangent) * (offset * reading_sign_);
    }

    const Label_symbol_interface& symbol_;
    const Grapheme_metrics& graphemes_;
    const double line_spacing_;
    // Has to be declared before `widest_row_`, which is initialized from it.
    const std::vector<double> row_widths_;
    const double widest_row_;
    // Empty until the constructor knows where the text starts.
    std::optional<Text_path> path_;
    int reading_sign_ = 1; // whether the text reads with the line or against it
    double start_ = 0;     // of the widest row, along the line
    double line_length_ = 0;
    // The height of the current row's baseline above the line, as the reader sees it.
    double row_offset_ = 0;
    double distance_ = 0;
    double stretch_ = 1; // how much longer the last step was on the line than in the text
};

// A line that is may go on so beyond its end, where another piece of the street follows.
bool is_nearly_straight(const std::vector<Grapheme_position>& places) {
    // Each letter is held against the first, not against its neighbour, so a slow bend adds up: a
    // letter at 16 degrees fails even if each turns by just one.
    const double twelfth = std::cos(std::numbers::pi / 12);
    return std::ranges::all_of(places, [&](const Grapheme_position& place) {
        return place.direction.dot_product(places.front().direction) >= twelfth;
    });
}

// By more than a sixteenth of a turn between neighbouring letters, or an eighth within `window`
// pixels: no reader goes round a corner.
bool bends_too_sharply(const Render_position& position, double window) {
    const double between_neighbours = std::cos(std::numbers::pi / 8);
    const double within_window = std::cos(std::numbers::pi / 4);
    const std::vector<Grapheme_position>& places = position.grapheme_positions;
    const std::vector<Grapheme_metric>& metrics = position.grapheme_metrics->metrics;
    // The first letter still within `window` of the current one. It moves forward and stops at the
    // current letter at the latest, where the distance is zero.
    std::size_t first = 0;
    for (std::size_t i = 1; i < places.size(); ++i) {
        if (places[i].direction == places[i - 1].direction)
            continue;
        // An exempt letter may turn sharply against its neighbour, but the test over the window
        // below still applies to it.
        if (!metrics[i - 1].bend_exempt && !metrics[i].bend_exempt &&
            places[i - 1].direction.dot_product(places[i].direction) < between_neighbours)
            return true;
        while (Point_2D::distance(places[first].point, places[i].point) > window)
            ++first;
        if (places[first].direction.dot_product(places[i].direction) < within_window)
            return true;
    }
    return false;
}

// The text was turned by its direction at one place; elsewhere the line may run the other way.
bool has_grapheme_on_its_head(const Render_position& position, Point_2D map_orientation) {
    // The screen's rightward direction as seen on the map, which is the map's turn taken
    // backwards. The limit of -0.5 is the cosine of 120 degrees: a letter at 115 passes and one at
    // 125 does not.
    const Point_2D rightwards{map_orientation.x, -map_orientation.y};
    return std::ranges::any_of(position.grapheme_positions, [&](const Grapheme_position& place) {
        return place.direction.dot_product(rightwards) < -0.5;
    });
}

void create_character_rects(const Render_position& position, double outline_width, double unit,
                            std::vector<Rect>& rects) {
    rects.clear();
    for (std::size_t i = 0; i < position.grapheme_positions.size(); ++i) {
        const auto [point, direction] = position.grapheme_positions[i];
        Envelope_2D box = position.grapheme_metrics->metrics[i].box;
        // The layout moved the text up and back along the line by one outline width. Where it
        // reads with the line, twice that below and to the right gives a box with one width to
        // spare on every side.
        box.ymin -= 2 * outline_width;
        box.xmax += 2 * outline_width;
        const Point_2D origin = position.feature_anchor + (position.offset + point) * unit;
        rects.push_back(Rect::of_box(box, origin, direction, unit));
    }
}

} // namespace

Layout_view::Layout_view(const Extent& extent)
    : units_per_pixel(extent.get_units_per_pixel()), wrap_width(extent.get_wrap_around_width()) {
    const double angle = extent.get_orientation_deg() * (std::numbers::pi / 180);
    map_orientation = {std::cos(angle), std::sin(angle)};
}

Layout_spec calc_layout_spec(const Label_family& family, Label_position position,
                             const Points& part, const Layout_view& view, const Text_place& place) {
    // The first point is the anchor for points and for the line positions at the start, so the
    // part must not be empty.
    Layout_spec spec{position, part.points().front()};
    if (is_line(position)) {
        spec.line_spacing = family.label_class.get_label_symbol()->get_line_spacing();
        const Line_station station = station_of(position);
        if (station == Line_station::along) {
            // The part is in map units, so the text's width is converted before the two are
            // compared.
            spec.along_fraction =
                place.along_fraction
                    ? *place.along_fraction
                    : fraction_for_text(part, family.text_box().get_width() * view.units_per_pixel,
                                        {view.map_orientation.x, -view.map_orientation.y});
            spec.anchor =
                place_at_distance_along_line(part, spec.along_fraction * length_of(part)).point;
        } else if (station == Line_station::after || station == Line_station::end) {
            spec.along_fraction = 1;
            spec.anchor = part.points().back();
        }
        spec.line_offset = line_offset_of(family, position, spec.line_spacing);
    } else if (is_polygon(position) || position == Label_position::point_center_center) {
        const Point_2D size{family.text_box().get_width(), family.text_box().get_height()};
        const Point_2D rightwards =
            Point_2D{view.map_orientation.x, -view.map_orientation.y} * view.units_per_pixel;
        // The box's sides are passed as vectors on the map, so the search allows for a map that is
        // turned.
        if (is_polygon(position))
            spec.anchor = place.anchor ? *place.anchor
                                       : anchor_for_text(part, family.feature_family.holes(),
                                                         rightwards * size.x,
                                                         left_normal_of(rightwards) * size.y);
        spec.corner = size / -2;
    } else {
        spec.corner = corner_beside_point(family, position);
    }
    // Has no effect for texts on lines, as calc_layout does not read the corner for them.
    spec.corner += Point_2D{place.shift, place.rise};
    return spec;
}

bool calc_layout(const Label_family& family, const Points& part, const Layout_spec& spec,
                 const Layout_view& view, Render_position& result) {
    result.feature_anchor = spec.anchor;
    result.label_orientation = {1, 0};
    result.align_to_map = is_line(spec.position);
    result.grapheme_positions.clear();
    if (!result.align_to_map) {
        // The text's box need not start at the origin. If its lower left is (1, -3) and the corner
        // (-20, -5), the offset is (-21, -2), and calc_footprint gets the corner back by moving
        // the box.
        result.offset = spec.corner - Point_2D{family.text_box().xmin, family.text_box().ymin};
        result.grapheme_metrics.reset();
        return true;
    }
    result.offset = {};
    result.grapheme_metrics = family.get_grapheme_metrics();
    const Grapheme_metrics* const graphemes = result.grapheme_metrics.get();
    // Written so that a length that is not a number fails as well. By now `result` has been
    // changed, so after a false it is not to be used.
    if (!graphemes || graphemes->metrics.empty() || graphemes->row_ends.empty() ||
        !(length_of(part) > 0))
        return false;
    Grapheme_line_layout layout(family.label_class, *graphemes, part, spec, view);
    // The order matters, as the later tests read the positions that the layout fills in. With a
    // line spacing of 12 the window for bends is 36 pixels, or 12 for a text that winds.
    return layout.layout(result.grapheme_positions) &&
           !bends_too_sharply(result, 2 * spec.smoothing_reach()) &&
           (!is_along_line(spec.position) || layout.lies_on_line() ||
            is_nearly_straight(result.grapheme_positions));
}

bool calc_footprint(const Label_family& family, const Layout_view& view,
                    const Render_position& position, Footprint& result) {
    if (position.uses_exact_positioning()) {
        if (family.label_class.get_keep_upright() &&
            has_grapheme_on_its_head(position, view.map_orientation))
            return false;
        create_character_rects(position,
                               family.label_class.get_label_symbol()->get_text_outline_width(),
                               view.units_per_pixel, result.rects);
    } else {
        // Dot and cross product give the text's direction less the map's turn. On a map turned by
        // 30 degrees, a level text runs at -30 on the map and so is level on the screen.
        const Point_2D own = position.label_orientation;
        const Point_2D turn = position.align_to_map ? Point_2D{1, 0} : view.map_orientation;
        Envelope_2D box = family.text_box();
        box.move(position.offset.x, position.offset.y);
        result.rects.assign(1, Rect::of_box(box, position.feature_anchor,
                                            {turn.dot_product(own), turn.cross_product(own)},
                                            view.units_per_pixel));
    }
    // Has to come after either branch, as the envelope is still that of the former rectangles.
    result.normalize_for_wrap_around(view.wrap_width);
    return true;
}

} // namespace Vorl_runtimecore::Labeling
