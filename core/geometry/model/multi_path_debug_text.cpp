#include "core/common/string_utils.h"
#include "core/geometry/model/multi_path_impl.h"

#include <fstream>
#include <iomanip>

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr std::string_view debug_data_marker = "***DATA***";
constexpr std::string_view debug_path_marker = "*Path Index: ";

std::string_view debug_name_of(Semantics semantics) {
    switch (semantics) {
    case Semantics::Z:
        return "Z";
    case Semantics::M:
        return "M";
    case Semantics::ID:
        return "ID";
    default:
        throw_internal_error_exception();
    }
}

void write_debug_summary(const Multi_path_impl& geometry, std::ostream& out) {
    const Envelope_2D box = geometry.get_envelope_2D();
    out << (geometry.is_polygon() ? "*polygon" : "*POLYLINE") << "\n*Native Output"
        << "\n*area: " << geometry.calculate_area_2D()
        << "\n*length: " << geometry.calculate_length_2D()
        << "\n*Point count: " << geometry.get_point_count()
        << "\n*Path count: " << geometry.get_path_count() << "\n*query_envelope(Envelope): "
        << "\n*\tXminmax: " << box.xmin << ' ' << box.xmax << "\n*\tYminmax: " << box.ymin << ' '
        << box.ymax << '\n';
    if (geometry.is_empty())
        return;
    for (const Semantics semantics : geometry.get_description()->get_attributes().subspan(1)) {
        const Envelope_1D range = geometry.query_interval(semantics, 0);
        out << "*\t" << debug_name_of(semantics) << ": \t" << range.vmin << "  " << range.vmax
            << "\n\n";
    }
    out << debug_data_marker << '\n';
}

void write_debug_path(const Multi_path_impl& geometry, std::int64_t path, std::ostream& out) {
    const std::int64_t size = geometry.get_path_size(path);
    const bool closed = geometry.is_closed_path(path);
    out << debug_path_marker << path << "  Path Size: " << size << (closed ? "  Closed" : "  Open")
        << (geometry.is_polygon() && !closed ? "#################### ERROR !!!!!" : "")
        << "\n*Path area: " << geometry.calculate_ring_area_2D(path)
        << "\n*Path length: " << (size > 0 ? geometry.calculate_path_length_2D(path) : 0.0) << '\n';
    for (auto vertex = geometry.get_path_start(path); vertex < geometry.get_path_end(path);
         ++vertex) {
        out << geometry.get_xy(vertex).x << "  " << geometry.get_xy(vertex).y;
        for (const Semantics semantics : geometry.get_description()->get_attributes().subspan(1)) {
            if (semantics == Semantics::ID)
                out << "  " << geometry.get_attribute_as_int(semantics, vertex, 0);
            else
                out << "  " << geometry.get_attribute_as_dbl(semantics, vertex, 0);
        }
        out << "\t\t#" << vertex << '\n';
    }
}

std::optional<Point_2D> parse_debug_vertex(std::string_view line) {
    Point_2D point;
    const std::size_t used = Common::String_utils::str_to_double(line, point.x);
    if (used == 0 || Common::String_utils::str_to_double(line.substr(used), point.y) == 0)
        return std::nullopt;
    return point;
}

} // namespace

bool Multi_path_impl::save_to_text_file_dbg(const std::filesystem::path& file) const {
    std::ofstream out(file);
    out.imbue(std::locale::classic());
    out << std::fixed << std::setprecision(22);
    write_debug_summary(*this, out);
    for (std::int64_t path = 0; !is_empty() && path < get_path_count(); ++path)
        write_debug_path(*this, path, out);
    out.close();
    return !out.fail();
}

bool Multi_path_impl::load_from_text_file_dbg(const std::filesystem::path& file) {
    set_empty();
    std::ifstream in(file);
    if (!in)
        return false;
    std::string line;
    while (line != debug_data_marker)
        if (!std::getline(in, line))
            throw_invalid_argument_exception();

    std::vector<Point_2D> points;
    bool closed = false;
    const auto end_path = [&] {
        if (points.empty())
            return;
        add_path(points.data(), std::ssize(points), true);
        if (closed)
            close_path_with_line();
        points.clear();
    };
    while (std::getline(in, line)) {
        if (line.starts_with('*'))
            end_path();
        else if (const std::optional<Point_2D> point = parse_debug_vertex(line))
            points.push_back(*point);
        if (line.starts_with(debug_path_marker))
            closed = line.find("Closed") != std::string::npos;
    }
    end_path();
    return !in.bad();
}

} // namespace Vorl_runtimecore::Geometry
