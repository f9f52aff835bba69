/*
 * Turns the text of control points into points and back. Reading carries the last number and a
 * flag from one number to the next; writing puts a comma inside each pair and a semicolon between
 * pairs.
 */
#include "core/cim_rule_engine/control_points.h"

#include "core/common/string_utils.h"

namespace Vorl_runtimecore::Cim_rule_engine {

std::vector<Geometry::Point_2D> control_points_string_to_points(std::string_view text) {
    constexpr std::string_view separators = ",;";
    std::vector<Geometry::Point_2D> points;
    bool has_x = false;
    double x = 0;
    for (std::size_t start = text.find_first_not_of(separators); start != text.npos;) {
        const std::size_t end = text.find_first_of(separators, start);
        double number = 0;
        Common::String_utils::str_to_double(text.substr(start, end - start), number);
        if (!std::isfinite(number))
            return {};
        // The flag flips with each number. For "3,4;5", 3 is kept as x, 4 completes the point (3,
        // 4), and 5 is still waiting when the loop ends.
        if (has_x)
            points.push_back({x, number});
        x = number;
        has_x = !has_x;
        // After the last number `end` may be npos, from which the search finds nothing, so the
        // loop stops.
        start = text.find_first_not_of(separators, end);
    }
    return points;
}

std::string control_points_to_string(std::span<const Geometry::Point_2D> points,
                                     std::chars_format format, int precision) {
    std::string text;
    const auto append = [&](double number) {
        char digits[400]; // the largest double has 309 before the point
        text.append(digits, std::to_chars(digits, std::end(digits), number, format, precision).ptr);
    };
    for (const Geometry::Point_2D point : points) {
        if (!text.empty())
            text += ';';
        append(point.x);
        text += ',';
        append(point.y);
    }
    return text;
}

} // namespace Vorl_runtimecore::Cim_rule_engine
