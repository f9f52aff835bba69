#include "core/common/json_string_writer.h"
#include "core/geometry/base/operator.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_wkt.h"
#include "core/geometry/model/multi_path.h"

#include <charconv>
#include <fstream>
#include <utility>

namespace Vorl_runtimecore::Geometry {
namespace {

std::string read_debug_file(const char* path) {
    if (!path)
        throw_invalid_argument_exception();
    std::ifstream file(path, std::ios::binary);
    std::string bytes;
    for (char block[4096]; file.read(block, sizeof block).gcount() > 0;)
        bytes.append(block, file.gcount());
    if (!file.is_open() || file.bad())
        throw_io_exception();
    return bytes;
}

void write_debug_file(const char* path, std::string_view bytes) {
    if (!path)
        throw_invalid_argument_exception();
    std::ofstream file(path, std::ios::binary);
    file.write(bytes.data(), std::ssize(bytes));
    file.close();
    if (!file)
        throw_io_exception();
}

std::string debug_json(const Geometry* geometry, const Spatial_reference* reference) {
    Common::JSON_string_writer writer;
    OperatorExportToJSONCursor::export_to_JSON(0, geometry, reference, writer);
    return std::string(writer.get_JSON_string());
}

class BGL_reader {
public:
    explicit BGL_reader(Geometry_type type) : type_(type) {}

    std::vector<std::shared_ptr<Geometry>> read(std::string_view text) {
        for (std::string_view line; !(line = take_line_(text)).empty();)
            carry_out_(line);
        return std::move(geometries_);
    }

private:
    // Of at most 1000 bytes; the rest of a longer one counts as the next.
    static std::string_view take_line_(std::string_view& text) {
        const std::string_view head = text.substr(0, 1000);
        const std::string_view line = head.substr(0, head.find_first_of("\r\n"));
        text.remove_prefix(line.size());
        const std::size_t ending = text.starts_with('\r') ? 2 : text.starts_with('\n');
        text.remove_prefix(std::min(ending, text.size()));
        return line;
    }

    static std::string_view take_word_(std::string_view& line) {
        line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
        const std::string_view word = line.substr(0, line.find_first_of(" \t"));
        line.remove_prefix(word.size());
        return word;
    }

    // Up to the first word that is no number.
    static void read_numbers_(std::string_view line, std::span<double> numbers) {
        for (double& number : numbers) {
            std::string_view word = take_word_(line);
            word.remove_prefix(word.starts_with('+'));
            if (std::from_chars(word.data(), word.data() + word.size(), number).ec != std::errc())
                return;
        }
    }

    void carry_out_(std::string_view line) {
        const std::string_view command = take_word_(line);
        if (command.empty() || command.starts_with("b2"))
            throw_io_exception();
        const Point_2D previous{numbers_[0], numbers_[1]};
        read_numbers_(line, std::span(numbers_).first(command[0] == 'a' ? 8 : 2));
        const Point_2D point{numbers_[0], numbers_[1]};
        if (!paths_) {
            geometries_.push_back(Geometry::create(type_));
            paths_ = static_cast<Multi_path*>(geometries_.back().get());
            pen_.reset();
        }

        if (!pen_ && command[0] != '*' && command[0] != 'm')
            throw_io_exception();
        switch (command[0]) {
        case '*':
            paths_ = nullptr;
            return;
        case 'm':
            pen_ = point;
            has_segment_ = false;
            return;
        case 'h':
            if (has_segment_)
                paths_->close_path_with_line();
            return;
        case 'l':
            return draw_(Line(*pen_, point));
        case 'a':
            return draw_(make_arc_(previous, point));
        case 'b':
            controls_.push_back(point);
            if (controls_.size() == 3) {
                draw_(Cubic_bezier(*pen_, controls_[0], controls_[1], point));
                controls_.clear();
            }
            return;
        default:
            throw_io_exception();
        }
    }

    Elliptic_arc make_arc_(Point_2D from, Point_2D to) const {
        const auto [minor, major] = std::minmax(numbers_[2], numbers_[3]);
        Elliptic_arc arc;
        arc.construct_elliptic_arc(from, to, major, minor / major, numbers_[6], false,
                                   numbers_[7] == 0, {numbers_[4], numbers_[5]});
        return arc;
    }

    void draw_(const Segment& segment) {
        paths_->add_segment(segment, !std::exchange(has_segment_, true));
        pen_ = segment.get_end_xy();
    }

    Geometry_type type_;
    std::vector<std::shared_ptr<Geometry>> geometries_;
    Multi_path* paths_ = nullptr; // null while the next line begins a new geometry
    std::optional<Point_2D> pen_; // the end of the current path
    bool has_segment_ = false;    // of the current path
    double numbers_[8] = {};
    std::vector<Point_2D> controls_;
};

} // namespace

void Operator_factory_local::SaveJSONToTextFileDbg(const char* path, const Geometry& geometry,
                                                   const Spatial_reference* reference) {
    write_debug_file(path, debug_json(&geometry, reference));
}

std::string
Operator_factory_local::SaveGeometryToJSONStringDbg(const Geometry& geometry,
                                                    const Spatial_reference* reference) {
    return debug_json(&geometry, reference);
}

std::string Operator_factory_local::SaveGeometryToJSONStringDbg(const Map_geometry& geometry) {
    return Operator_export_to_JSON::local()->execute(0, geometry.get_geometry(),
                                                     geometry.get_spatial_reference(), nullptr);
}

std::shared_ptr<Map_geometry>
Operator_factory_local::LoadGeometryFromJSONFileDbg(const char* path) {
    return LoadGeometryFromJSONStringDbg(read_debug_file(path).c_str());
}

std::shared_ptr<Map_geometry>
Operator_factory_local::LoadGeometryFromJSONStringDbg(const char* text) {
    if (!text)
        throw_invalid_argument_exception();
    return Operator_import_from_JSON::local()->execute(0, Geometry::GEOMETRY_UNKNOWN,
                                                       std::string_view(text), nullptr);
}

void Operator_factory_local::SaveToWKTFileDbg(const char* path, const Geometry& geometry) {
    write_debug_file(path, Operator_export_to_WKT::local()->execute(0, geometry, nullptr));
}

std::shared_ptr<Geometry> Operator_factory_local::LoadGeometryFromWKTFileDbg(const char* path) {
    return Operator_import_from_WKT::local()->execute(0, Geometry::GEOMETRY_UNKNOWN,
                                                      read_debug_file(path), nullptr);
}

void Operator_factory_local::SaveShapeToBinaryFileDbg(const char* path, const Geometry& geometry) {
    const auto buffer = Operator_export_to_vorl_shape::local()->execute(0, &geometry, nullptr);
    write_debug_file(path, {buffer->data(), buffer->bytes().size()});
}

std::shared_ptr<Geometry> Operator_factory_local::LoadShapeFromBinaryFileDbg(const char* path) {
    const std::string bytes = read_debug_file(path);
    return Operator_import_from_vorl_shape::local()->execute(
        0, Geometry::GEOMETRY_UNKNOWN, std::as_bytes(std::span(bytes)), nullptr);
}

std::vector<std::shared_ptr<Geometry>>
Operator_factory_local::LoadGeometryFromBGLFileDbg(const char* path, bool as_polygons) {
    return BGL_reader(as_polygons ? Geometry::GEOMETRY_POLYGON : Geometry::GEOMETRY_POLYLINE)
        .read(read_debug_file(path));
}

} // namespace Vorl_runtimecore::Geometry
