/*
 * Reads and writes single geometries as GeoJSON through a streaming iterator and writer, without
 * building a tree. On import, one pass over the object gathers the numbers into a flat array,
 * along with path ends, array depth and values per position. Only when the object has ended are
 * axes swapped, the named type checked against that depth and the geometry built. On export, a
 * view of the geometry calls back a helper that emits the nested arrays. Both directions share one
 * table of type names, and the text overloads wrap those for iterator and writer.
 */
#include "core/geometry/formats/operator_geojson.h"

#include "core/common/json_parser.h"
#include "core/common/json_string_writer.h"
#include "core/geometry/formats/geojson_crs.h"
#include "core/geometry/formats/ogc_model.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/written_coordinate.h"
#include "core/geometry/model/point.h"

#include <optional>
#include <vector>

namespace Vorl_runtimecore::Geometry {

using Common::JSON_iterator;
using Common::JSON_token;

namespace {

struct GeoJSON_type {
    std::string_view name;
    OGC_type type;
    int depth; // how many arrays lie around a number
};

// Depth alone does not settle the type, as LineString and MultiPoint both have 2. Import searches
// by name, export by type; export uses the row found directly, so each type that an OGC_view
// reports needs one.
constexpr GeoJSON_type GeoJSON_types[] = {
    {"Point", OGC_type::point, 1},
    {"LineString", OGC_type::line_string, 2},
    {"Polygon", OGC_type::polygon, 3},
    {"MultiPoint", OGC_type::multi_point, 2},
    {"MultiLineString", OGC_type::multi_line_string, 3},
    {"MultiPolygon", OGC_type::multi_polygon, 4},
};

void require_in_GeoJSON(bool condition) {
    if (!condition)
        throw_invalid_argument_exception();
}

// The type and the axis order may come behind the coordinates, so those are first kept as written.
class Operator_import_from_GeoJSON_helper {
public:
    explicit Operator_import_from_GeoJSON_helper(JSON_iterator& json) : json_(json) {}

    std::shared_ptr<Map_geometry> import_from_GeoJSON(int flags, Geometry_type wanted) {
        std::optional<std::string> type_name;
        std::optional<GeoJSON_crs> crs;
        bool has_coordinates = false;
        // Each branch must leave the iterator on the last token of its value, or the next token
        // would not be a member name or the end.
        while (json_.next_token() != JSON_token::end_object) {
            const std::string name = json_.current_string();
            const JSON_token value = json_.next_token();
            if (name == "type") {
                require_in_GeoJSON(!type_name && value == JSON_token::value_string);
                type_name = json_.current_string();
            } else if (name == "coordinates") {
                require_in_GeoJSON(!std::exchange(has_coordinates, true));
                // Null counts as an empty array: no values and depth 0, which suits each type in
                // the table.
                if (value != JSON_token::value_null)
                    import_coordinates_(1);
            } else if (name == "crs" || name == "crsURN") {
                // Both names fill the same slot, so an object with "crs" and "crsURN" is refused,
                // as is one that repeats either.
                require_in_GeoJSON(!crs);
                crs = name == "crs" ? GeoJSON_crs::import_spatial_reference_from_crs(json_)
                                    : GeoJSON_crs::import_spatial_reference_from_crsURN(json_);
            } else {
                json_.skip_children();
            }
        }
        require_in_GeoJSON(type_name && has_coordinates);
        // Only the first two values of a position trade places: [50, 8, 100] becomes [8, 50, 100].
        // Without values width_ is 0, but then the loop does not start.
        for (std::size_t i = 0; crs && crs->swap_axes && i < values_.size(); i += width_)
            std::swap(values_[i], values_[i + 1]);
        return std::make_shared<Map_geometry>(
            create_geometry_(flags, *type_name, wanted),
            crs ? crs->reference : Spatial_reference::create(Spatial_reference::WGS_1984));
    }

private:
    static constexpr int max_depth_ = 4;

    // An array of positions.
    struct Path {
        std::size_t end; // in the values
        bool starts_polygon;
    };

    // Null and "NaN" count as numbers, in line with read_double. The range test depends on the
    // order of the enumerators in JSON_token.
    bool is_double_() const {
        const JSON_token token = json_.current_token();
        return (token >= JSON_token::value_double && token <= JSON_token::value_null) ||
               (token == JSON_token::value_string && json_.current_string_view() == "NaN");
    }

    // From the start of an array, the outermost being at level 1, to its end.
    void import_coordinates_(int level) {
        // Until a position is found, empty arrays may nest down to level 4; after that nothing may
        // lie deeper than the position did. This also bounds the recursion.
        require_in_GeoJSON(json_.current_token() == JSON_token::start_array &&
                           level <= (values_.empty() ? max_depth_ : depth_));
        depth_ = std::max(depth_, level);
        json_.next_token();
        if (is_double_()) {
            // All positions must lie at one level: in [[[0,0]],[1,1]] the first sets the depth to
            // 3, and the second fails here at level 2.
            require_in_GeoJSON(level == depth_);
            return add_coordinate_();
        }
        const std::size_t value_count = values_.size();
        const std::size_t path_count = paths_.size();
        for (; json_.current_token() != JSON_token::end_array; json_.next_token())
            import_coordinates_(level + 1);
        // An array without numbers leaves no path, so a recorded path is never empty.
        if (values_.size() == value_count)
            return;
        // Levels are counted from the innermost, since the type may still be unread. At depth 4,
        // an array at level 3 ends a ring, and one at level 2 marks the first ring it added. That
        // ring exists because numbers were added below. Lines of depth 3 get the mark too, but it
        // is read only for areas.
        if (level == depth_ - 1)
            paths_.push_back({values_.size(), false});
        else if (level == depth_ - 2)
            paths_[path_count].starts_polygon = true;
    }

    void add_coordinate_() {
        int count = 0;
        for (; json_.current_token() != JSON_token::end_array; json_.next_token(), ++count) {
            require_in_GeoJSON(count < 4 && is_double_());
            values_.push_back(Operator_import_from_JSON_helper::read_double(json_));
        }
        // The flat array is cut by a single width_, so [1,2] and [1,2,3] cannot be mixed.
        require_in_GeoJSON(count >= 2 && (width_ == 0 || width_ == count));
        width_ = count;
    }

    std::shared_ptr<Geometry> create_geometry_(int flags, std::string_view name,
                                               Geometry_type wanted) const {
        const auto* named = std::ranges::find(GeoJSON_types, name, &GeoJSON_type::name);
        const bool is_known = named != std::end(GeoJSON_types);
        // An unknown name is a wrong type if the caller asked for a particular one, and malformed
        // input if any would do.
        if (!is_known && wanted != Geometry::GEOMETRY_UNKNOWN)
            throw_Invalid_shapetype_exception();
        require_in_GeoJSON(is_known);
        const Geometry_type type = geometry_type_for(named->type, wanted);
        // Empty coordinates may be shallower than the type demands: [] and [[]] both suit a
        // Polygon, but [[]] does not suit a Point.
        require_in_GeoJSON(values_.empty() ? depth_ <= named->depth : depth_ == named->depth);
        if (type == Geometry::GEOMETRY_POINT)
            return create_point_();

        Vertex_collector vertices;
        std::size_t next = 0;
        // An end counts numbers, not vertices: two rings of four positions with z end at 12 and
        // 24. The index runs on from path to path.
        for (const Path& path : paths_) {
            for (; next < path.end; next += width_)
                vertices.add(&values_[next], width_);
            if (Geometry::is_multi_path(type))
                end_OGC_path(vertices,
                             Geometry::is_area(type) ? OGC_ring_flags(path.starts_polygon) : 0);
        }
        std::shared_ptr<Geometry> geometry = vertices.build(type, {width_ > 2, width_ > 3});
        orient_OGC_rings(*geometry, flags);
        return geometry;
    }

    std::shared_ptr<Geometry> create_point_() const {
        auto point = std::make_shared<Point>(description_with(width_ > 2, width_ > 3));
        if (!values_.empty()) {
            // A NaN in y spreads to x, so [3, null] becomes NaN in both; a NaN in x leaves y as
            // read.
            point->set_xy(std::isnan(values_[1]) ? quiet_nan : values_[0], values_[1]);
            std::copy(values_.begin() + 2, values_.end(), point->edit_attribute_values().begin());
        }
        return point;
    }

    JSON_iterator& json_;
    std::vector<double> values_;
    std::vector<Path> paths_;
    int width_ = 0; // of every position, as the first has decided
    int depth_ = 0; // the deepest level so far; it is final with the first position
};

class Operator_export_to_GeoJSON_helper {
public:
    static void export_to_GeoJSON(int flags, const Geometry& geometry,
                                  const Spatial_reference* reference, Common::JSON_writer& writer) {
        if (lacks_required_simplicity(flags, geometry, Geometry::GEOMETRY_POLYGON, 2))
            throw_Corrupted_geometry_exception();
        const OGC_view view(flags, geometry, reference);
        // A third value is read back as z, so m cannot stand there alone. This check and the one
        // above come before anything is written.
        if (view.has_m() && !view.has_z())
            throw_invalid_call_exception();
        writer.start_object();
        writer.add_pair("type",
                        std::ranges::find(GeoJSON_types, view.type(), &GeoJSON_type::type)->name);
        writer.add_field_name("coordinates");
        Operator_export_to_GeoJSON_helper helper(view, significant_digits(flags), writer);
        view.write(helper);
        GeoJSON_crs::export_spatial_reference_to_GeoJSON(reference, writer);
        writer.end_object();
    }

    void open(OGC_type, std::int64_t) { writer_.start_array(); }
    void close() { writer_.end_array(); }

    void add(OGC_type type, Vertex_run run) {
        // A point with a NaN position is written as [], which the import takes back as an empty
        // point.
        if (view_.type() == OGC_type::point && run.size() > 0 && view_.vertices().xy[0].is_NAN())
            run = {};
        if (type == OGC_type::point && run.size() > 0)
            return point_text_(run.start);
        writer_.start_array();
        run.for_each([&](std::int64_t vertex) { point_text_(vertex); });
        writer_.end_array();
    }

private:
    Operator_export_to_GeoJSON_helper(const OGC_view& view, int digits, Common::JSON_writer& writer)
        : view_(view), digits_(digits), writer_(writer) {}

    void point_text_(std::int64_t i) {
        const auto& [xy, z, m, ids] = view_.vertices();
        // A null array doubles as the flag for a missing z or m; the 0 is then a mere placeholder.
        OperatorExportToJSONCursor::write_point(z, m, xy[i].x, xy[i].y, z ? z[i] : 0, m ? m[i] : 0,
                                                digits_, writer_);
    }

    // Held by reference, like the writer, so both must outlive the helper.
    const OGC_view& view_;
    const int digits_;
    Common::JSON_writer& writer_;
};

} // namespace

std::shared_ptr<Map_geometry>
Operator_import_from_GeoJSON::execute(int flags, Geometry_type type, std::string_view text,
                                      Progress_tracker* tracker) const {
    auto parser = Common::JSON_parser::borrowing(text);
    // The overload called next expects to stand on the first token already.
    parser.next_token();
    return execute(flags, type, parser, tracker);
}

std::shared_ptr<Map_geometry> Operator_import_from_GeoJSON_local::execute(int flags,
                                                                          Geometry_type type,
                                                                          JSON_iterator& json,
                                                                          Progress_tracker*) const {
    if (json.current_token() != JSON_token::start_object)
        throw_invalid_argument_exception("failed to import geometry: start of object is expected");
    // The helper gathers the state of one object, so each call makes a new one.
    return Operator_import_from_GeoJSON_helper(json).import_from_GeoJSON(flags, type);
}

void Operator_export_to_GeoJSON::execute(int flags, const Geometry& geometry,
                                         const std::shared_ptr<Spatial_reference>& reference,
                                         std::string& out, Progress_tracker* tracker) const {
    // The string moves into the writer and back so that its storage can be reused; if the export
    // throws, the move back is skipped.
    Common::JSON_string_writer writer(std::move(out));
    execute(flags, geometry, reference, writer, tracker);
    writer.move_JSON_to_string(out);
}

std::string Operator_export_to_GeoJSON::execute(int flags, const Geometry& geometry,
                                                const std::shared_ptr<Spatial_reference>& reference,
                                                Progress_tracker* tracker) const {
    std::string text;
    execute(flags, geometry, reference, text, tracker);
    return text;
}

void Operator_export_to_GeoJSON_local::execute(int flags, const Geometry& geometry,
                                               const std::shared_ptr<Spatial_reference>& reference,
                                               Common::JSON_writer& writer,
                                               Progress_tracker*) const {
    Operator_export_to_GeoJSON_helper::export_to_GeoJSON(flags, geometry, reference.get(), writer);
}

} // namespace Vorl_runtimecore::Geometry
