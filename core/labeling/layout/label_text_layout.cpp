#include "core/labeling/layout/label_text_layout.h"

#include "core/labeling/layout/ring_anchor.h"
#include "core/labeling/layout/text_utilities.h"
#include "core/labeling/model/label_symbol_interface.h"

#include <algorithm>

namespace Vorl_runtimecore::Labeling {

namespace {

using Row_alignment = Cim_rasterizer::Text_info::Horizontal_alignment;

constexpr double quarter_turn = std::numbers::pi / 2;

// The line positions come in groups of these five.
enum class Line_station { after, along, before, start, end };

Line_station station_of(Label_position position) {
    return Line_station((int(position) - int(Label_position::line_above_after)) % 5);
}

// Which of the eight positions around a point lies in that direction; only an exact quarter turn
// gives one on an axis.
int compass_index_of(double radians) {
    const double angle = normalize_angle(radians);
    for (int quarter = 0; quarter < 4; ++quarter) {
        if (angle == quarter * quarter_turn)
            return 2 * quarter;
        if (angle < (quarter + 1) * quarter_turn)
            return 2 * quarter + 1;
    }
    return 7;
}

Point_2D corner_beside_point(const Label_family& family, Label_position position) {
    // For each of the eight, the point of the text's box that touches the symbol.
    constexpr Point_2D handles[] = {{0, 0.5}, {0, 0}, {0.5, 0}, {1, 0},
                                    {1, 0.5}, {1, 1}, {0.5, 1}, {0, 1}};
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

double line_offset_of(const Label_family& family, Label_position position) {
    const Label_symbol_interface& symbol = *family.label_class.get_label_symbol();
    const auto& graphemes = family.get_grapheme_metrics();
    const double rows = graphemes ? graphemes->row_ends.size() : 0;
    const double spacing = symbol.get_line_spacing();
    const double half_line = family.feature_family.symbol_width() / 2;
    const double bottom_of_first_row = is_above_line(position)   ? half_line + (rows - 1) * spacing
                                       : is_below_line(position) ? -(half_line + spacing)
                                                                 : (rows / 2 - 1) * spacing;
    return bottom_of_first_row + std::abs(symbol.get_descender());
}

// This sets the rows of one text along a line. Its distances are in map units.
class Grapheme_line_layout {
public:
    Grapheme_line_layout(const Label_class& label_class, const Grapheme_metrics& graphemes,
                         const Points& line, const Layout_spec& spec, const Layout_view& view)
        : symbol_(*label_class.get_label_symbol()), graphemes_(graphemes), line_(line),
          anchor_(spec.anchor), unit_(view.units_per_pixel),
          alignment_(symbol_.get_horizontal_alignment()), row_widths_(calc_row_widths(graphemes)),
          widest_row_(std::ranges::max(row_widths_) * unit_) {
        const double outline = symbol_.get_text_outline_width();
        row_offset_ = (spec.line_offset + outline) * unit_;
        const double reference = spec.along_fraction * length_of(line) - outline * unit_;

        // A text may lean five degrees past the vertical before it is turned over.
        constexpr double sine_of_lean = 0.08715574274765824;
        const Point_2D tangent = place_at_distance_along_line(line, reference).tangent;
        const Point_2D turn = view.map_orientation;
        const bool is_upright = tangent.x * turn.x - tangent.y * turn.y >= -sine_of_lean;
        const Line_station station = station_of(spec.position);
        if (!is_upright && (label_class.get_keep_upright() || station == Line_station::along))
            reading_sign_ = -1;
        step_sign_ = is_reversed_() ? -reading_sign_ : reading_sign_;

        const bool begins_there = station == Line_station::after || station == Line_station::start;
        const double share_before = begins_there ? 0 : station == Line_station::along ? 0.5 : 1;
        start_distance_ = reference + widest_row_ * ((step_sign_ < 0) - share_before);
    }

    bool layout(std::vector<Grapheme_position>& positions) {
        positions.resize(graphemes_.metrics.size());
        std::size_t first = 0;
        for (std::size_t row = 0; row < row_widths_.size(); ++row) {
            if (row > 0)
                row_offset_ -= symbol_.get_line_spacing() * unit_;
            distance_ = start_distance_;
            if (alignment_ == Row_alignment::center)
                distance_ += step_sign_ * (widest_row_ - row_widths_[row] * unit_) / 2;
            const std::size_t end = graphemes_.row_ends[row];
            if (!layout_row_(first, end, positions))
                return false;
            first = end;
        }
        return true;
    }

private:
    // Rows that are flush right are laid from their last grapheme to their first.
    bool is_reversed_() const { return alignment_ == Row_alignment::right; }

    bool layout_row_(std::size_t first, std::size_t end,
                     std::vector<Grapheme_position>& positions) {
        previous_.reset();
        for (std::size_t i = first; i < end; ++i) {
            const std::size_t index = is_reversed_() ? end - 1 - (i - first) : i;
            const Grapheme_metric& metric = graphemes_.metrics[index];
            const double step = step_sign_ * metric.advance * unit_;
            distance_ += is_reversed_() ? step : 0;
            if (!layout_rect_(metric, step / 10, positions[index]))
                return false;
            distance_ += is_reversed_() ? 0 : step;
        }
        return true;
    }

    // On the inside of a bend, a grapheme is pushed on until it is clear of the one before.
    bool layout_rect_(const Grapheme_metric& metric, double push, Grapheme_position& result) {
        for (int pushes = 0; pushes < 5; ++pushes, distance_ += push) {
            const Place_on_line place = place_at_distance_along_line(line_, distance_);
            const Point_2D direction = place.tangent * reading_sign_;
            const Point_2D origin = place.point - anchor_ + left_normal_of(direction) * row_offset_;
            Rect rect = Rect::of_box(metric.box, origin, direction, unit_);
            rect.apply_scale(0.9);

            const bool bends = previous_ && direction != previous_->direction;
            if (!bends && pushes > 0)
                return false;
            if (bends && rect.overlaps(previous_->rect))
                continue;
            previous_ = Laid{rect, direction};
            result = {origin / unit_, direction};
            return true;
        }
        return false;
    }

    struct Laid {
        Rect rect;
        Point_2D direction;
    };

    const Label_symbol_interface& symbol_;
    const Grapheme_metrics& graphemes_;
    const Points& line_;
    const Point_2D anchor_;
    const double unit_; // a pixel
    const Row_alignment alignment_;
    const std::vector<double> row_widths_; // pixels
    const double widest_row_;
    int reading_sign_ = 1; // whether the text reads with the line or against it
    int step_sign_ = 1;    // the same for the order in which its graphemes are laid
    double start_distance_ = 0;
    double row_offset_ = 0;
    double distance_ = 0;
    std::optional<Laid> previous_;
};

// Between words a text may turn a corner, but not fold back over itself.
bool bends_too_sharply(const Render_position& position) {
    const double within_words = std::cos(std::numbers::pi / 8);
    constexpr double between_words = -0.01;
    const std::vector<Grapheme_position>& places = position.grapheme_positions;
    std::optional<std::size_t> previous;
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (position.grapheme_metrics->metrics[i].bend_exempt)
            continue;
        if (previous && places[*previous].direction.dot_product(places[i].direction) <
                            (*previous + 1 == i ? within_words : between_words))
            return true;
        previous = i;
    }
    return false;
}

// The text was turned by its direction at one place; elsewhere the line may run the other way.
bool has_grapheme_on_its_head(const Render_position& position, Point_2D map_orientation) {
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
                             const Points& part, std::optional<double> along_fraction) {
    Layout_spec spec{position, part.points().front()};
    if (is_line(position)) {
        const Line_station station = station_of(position);
        if (station == Line_station::along) {
            spec.along_fraction = along_fraction.value_or(fraction_of_longest_segment(part));
            spec.anchor =
                place_at_distance_along_line(part, spec.along_fraction * length_of(part)).point;
        } else if (station == Line_station::after || station == Line_station::end) {
            spec.along_fraction = 1;
            spec.anchor = part.points().back();
        }
        spec.line_offset = line_offset_of(family, position);
    } else if (is_polygon(position) || position == Label_position::point_center_center) {
        if (is_polygon(position))
            spec.anchor = get_centroid(part, family.feature_family.holes());
        spec.corner = Point_2D{family.text_box().get_width(), family.text_box().get_height()} / -2;
    } else {
        spec.corner = corner_beside_point(family, position);
    }
    return spec;
}

bool calc_layout(const Label_family& family, const Points& part, const Layout_spec& spec,
                 const Layout_view& view, Render_position& result) {
    result.feature_anchor = spec.anchor;
    result.label_orientation = {1, 0};
    result.align_to_map = is_line(spec.position);
    result.grapheme_positions.clear();
    if (!result.align_to_map) {
        result.offset = spec.corner - Point_2D{family.text_box().xmin, family.text_box().ymin};
        result.grapheme_metrics.reset();
        return true;
    }
    result.offset = {};
    result.grapheme_metrics = family.get_grapheme_metrics();
    const Grapheme_metrics* const graphemes = result.grapheme_metrics.get();
    return graphemes && !graphemes->metrics.empty() && !graphemes->row_ends.empty() &&
           length_of(part) > 0 &&
           Grapheme_line_layout(family.label_class, *graphemes, part, spec, view)
               .layout(result.grapheme_positions);
}

bool calc_footprint(const Label_family& family, const Layout_view& view,
                    const Render_position& position, Footprint& result) {
    if (position.uses_exact_positioning()) {
        if (bends_too_sharply(position) ||
            (family.label_class.get_keep_upright() &&
             has_grapheme_on_its_head(position, view.map_orientation)))
            return false;
        create_character_rects(position,
                               family.label_class.get_label_symbol()->get_text_outline_width(),
                               view.units_per_pixel, result.rects);
    } else {
        const Point_2D own = position.label_orientation;
        const Point_2D turn = position.align_to_map ? Point_2D{1, 0} : view.map_orientation;
        Envelope_2D box = family.text_box();
        box.move(position.offset.x, position.offset.y);
        result.rects.assign(1, Rect::of_box(box, position.feature_anchor,
                                            {turn.dot_product(own), turn.cross_product(own)},
                                            view.units_per_pixel));
    }
    result.normalize_for_wrap_around(view.wrap_width);
    return true;
}

} // namespace Vorl_runtimecore::Labeling
