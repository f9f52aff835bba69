// Places along lines.

#include "core/labeling/engine/place_finder.h"

#include <map>
#include <ranges>

namespace Vorl_runtimecore::Labeling {

// Finds where the label's earlier anchor lies on the line, as a fraction of its length, with two
// pixels of tolerance. If the zoom has changed too much, or the position was not along a line,
// there is no such fraction.
std::optional<double> Place_finder::former_fraction_(const Label_2D& label,
                                                     const Points& line) const {
    constexpr double rounding = 2; // pixels, as lines leave out what cannot be seen
    return has_hardly_zoomed_since(label) && is_along_line(*label.position)
               ? fraction_at(line, label.render_position.feature_anchor,
                             rounding * view_.units_per_pixel)
               : std::nullopt;
}

// Collects likely centres first and lays texts out only afterwards, the best first. The search
// ends at the first that fits, so on success the trial holds the layout of that place.
bool Place_finder::find_place_along_(const Label_2D& label, Label_position position,
                                     bool may_stick_out, Trial& trial) const {
    constexpr double gently_bent = 0.98;
    const Points& line = *trial.part;
    const double width = view_.text_length(label);
    // The line's length divides below, so it must be above zero.
    if (!(width > 0 && length_of(line) > 0) || (width > length_of(line) && !may_stick_out))
        return false;
    const Visible_part part = visible_part_of_(line, *label.family, width / 8);
    // Half the text as a fraction of the line. A text of 100 on a line of 400 gives 0.125, so its
    // centre may lie from 0.125 to 0.875, or up to the very ends if it may stick out.
    const double half = width / 2 / length_of(line);
    const double from_end = may_stick_out ? 0 : half;

    // This saves the layout of most texts that would cover others.
    const auto is_taken = [&](double fraction) {
        return is_centered(position) && std::ranges::any_of(part.taken, [&](double other) {
                   return std::abs(other - fraction) < half;
               });
    };
    const auto is_straight = [&](double fraction, double length) {
        return straightness_at(line, fraction, length) >= gently_bent;
    };
    constexpr double long_stretch = 4; // texts
    enum class Course { long_straight, straight, bent };
    const auto may_fit_at = [&](double fraction) {
        // Where the view cuts the line, the centre keeps 1.5 halves away, even if the text may
        // stick out. With a half of 0.125 and a line seen from 0.25 on, the first centre is at
        // 0.4375.
        const auto has_room = [=](const Stretch& seen) {
            return fraction >= (seen.from > 0 ? seen.from + 1.5 * half : from_end) &&
                   fraction <= (seen.to < 1 ? seen.to - 1.5 * half : 1 - from_end);
        };
        return std::ranges::any_of(part.stretches, has_room) && !is_taken(fraction);
    };
    const auto fits_at = [&](double fraction) {
        return can_place_at_position_(label, position, {fraction}, trial);
    };
    if (trial.winds)
        return std::ranges::any_of(
            places_for_winding_text_(line, width, part),
            [&](double fraction) { return may_fit_at(fraction) && fits_at(fraction); });
    const auto course_at = [&](double fraction) {
        return !is_straight(fraction, width)                  ? Course::bent
               : !is_straight(fraction, long_stretch * width) ? Course::straight
                                                              : Course::long_straight;
    };
    std::vector<std::pair<Course, double>> places;
    for (Positions_along_line_generator generator(position); generator.next();)
        if (const double fraction = part.at(generator.get_offset()); may_fit_at(fraction))
            places.emplace_back(course_at(fraction), fraction);
    // The order of the values in Course ranks the places, and a stable sort keeps the generator's
    // order among equals.
    std::ranges::stable_sort(places, {}, &std::pair<Course, double>::first);
    return std::ranges::any_of(places, [&](const auto& place) { return fits_at(place.second); });
}

std::vector<double> Place_finder::places_for_winding_text_(const Points& line, double width,
                                                           const Visible_part& part) const {
    constexpr double most_steps = 64;
    const Point_2D rightwards{view_.map_orientation.x, -view_.map_orientation.y};
    const double length = part.size() * length_of(line);
    // Places lie a quarter of a text apart: 1000 of visible line and a text of 100 give 40 steps,
    // so 41 places.
    const int steps = int(std::clamp(length / (width / 4), 1.0, most_steps));
    // Places that are equally easy to read all stay, in their order along the line. A plain map
    // would keep only one of them.
    std::multimap<double, double, std::greater<>> by_ease; // of reading
    for (int i = 0; i <= steps; ++i) {
        const double fraction = part.at(double(i) / steps);
        by_ease.emplace(ease_of_reading(way_of_text(line, fraction, width), rightwards), fraction);
    }
    const auto places = std::views::values(by_ease);
    return {places.begin(), places.end()};
}

Place_finder::Visible_part
Place_finder::visible_part_of_(const Points& line, const Label_family& family, double step) const {
    constexpr double most_places = 10'000;
    const double margin = family.label_class.get_num_label_buffer_pixels() * view_.units_per_pixel;
    Visible_part part{stretches_within(line, view_.extent.get_corners(), view_.wrap_width), {}};
    // The second bound limits the samples on very long lines. With a step of 8 on a line of 1024
    // the stride is 1/128, so a stretch from 0.25 to 0.5 gets 32 steps and both its ends are
    // sampled.
    const double stride = std::max(step / length_of(line), part.size() / most_places);
    for (const auto& [from, to] : part.stretches) {
        const int steps = int(std::max((to - from) / stride, 1.0));
        for (int i = 0; i <= steps; ++i) {
            const double fraction = std::lerp(from, to, double(i) / steps);
            const Point_2D point = in_central_world(
                place_at_distance_along_line(line, fraction * length_of(line)).point,
                view_.wrap_width);
            // Labels that give way to this family do not make a place taken.
            if (obstacles_.any_label_near(point, margin / 2, [&](const Label_2D& other) {
                    return !precedence_.gives_way(other, family);
                }))
                part.taken.push_back(fraction);
        }
    }
    return part;
}

bool Place_finder::stands_beside_itself_(const Label_2D& label, const Footprint& footprint) const {
    const double width = view_.text_length(label);
    const Point_2D centre = in_central_world(footprint.envelope.get_center(), view_.wrap_width);
    // Looks for a label of the same street within one text width, but lets pass those on pieces
    // that go on in each other.
    return obstacles_.has_label_like(label) &&
           obstacles_.any_label_near(centre, width, [&](const Label_2D& other) {
               return arms_.are_of_one_street(label, other) &&
                      !arms_.go_on_in_each_other(label, other);
           });
}

} // namespace Vorl_runtimecore::Labeling
