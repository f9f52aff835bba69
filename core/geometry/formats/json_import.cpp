/*
 * Turns JSON given as text, as a parsed object or as a running iterator into geometries, spatial
 * references, datum shifts and projection transformations. Text and objects are first wrapped in
 * an iterator that is moved to its first token; the iterator overloads then hand over to the
 * helper's functions, most after checking that token. These share one cursor and one convention: a
 * value's reader starts on its first token and leaves the cursor on its last, so that the next
 * next_token() gives the following member or element.
 */
#include "core/geometry/formats/operator_json.h"

#include "core/common/json_parser.h"
#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/json_document_sequential.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/projection_transformation.h"

namespace Vorl_runtimecore::Geometry {

using Common::JSON_iterator;
using Common::JSON_token;

namespace {

using JSON_reading = Operator_import_from_JSON_helper;

// `token` has to be the iterator's current one, as the value itself is taken from there. The
// string is compared exactly, so "nan" goes on to current_double_value().
double read_json_coordinate(const JSON_iterator& json, JSON_token token) {
    if (token == JSON_token::value_null ||
        (token == JSON_token::value_string && json.current_string_view() == "NaN")) [[unlikely]]
        return quiet_nan;
    return json.current_double_value();
}

void require_json_token(JSON_token token, JSON_token expected, const char* message) {
    if (token != expected) [[unlikely]]
        throw_invalid_argument_exception(message);
}

// Reads the members of a geometry object, which come in any order.
class REST_geometry_reader {
public:
    REST_geometry_reader(Geometry_type wanted, JSON_iterator& json)
        : wanted_(wanted), json_(json) {}

    // From a field name to the last token of its value.
    void read_member() {
        const std::string_view name = json_.current_string_view();
        // A name that is not listed gives the end of names_, index 17, which is `unknown`.
        const auto member = Member(std::ranges::find(names_, name) - std::begin(names_));
        const JSON_token value = json_.next_token();
        // `unknown` is ruled out first: type_of_() would take it for an envelope member, and
        // coordinates_ has no slot for it. An unwanted member leaves no bit, so build() treats it
        // as absent.
        if (member == unknown || has_(member) || !admits_(member))
            return json_.skip_children();
        seen_ |= 1 << member;
        // Relies on the order of the enum: numbers from x on, before them the two flags, before
        // these the arrays. ymin is member 10 and goes to slot 10 - 5 = 5.
        if (member >= x) {
            coordinates_[member - x] = read_json_coordinate(json_, value);
        } else if (member >= has_z) {
            (member == has_z ? layout_.has_z : layout_.has_m) = value == JSON_token::value_true;
            // A value other than true counts as false; an array or object still has to be stepped
            // over to keep the cursor in place.
            json_.skip_children();
        } else {
            // An array member replaces one of another name read earlier: with no wanted type,
            // "rings" followed by "paths" gives a polyline.
            vertices_.clear();
            vertices_type_ = type_of_(member);
            member == points ? read_points_() : read_paths_(member == rings);
        }
    }

    // Null when no member told of a geometry.
    std::shared_ptr<Geometry> build() const {
        // If members of several kinds came, arrays outrank point coordinates, and those outrank
        // envelope bounds. The layout is applied only here, so "hasZ" may follow the vertices.
        if (vertices_type_ != Geometry::GEOMETRY_UNKNOWN)
            return vertices_.build(vertices_type_, layout_);
        if (has_(x) || has_(y) || has_(z) || has_(m))
            return build_point_();
        // The shift drops the bits below xmin. After "hasZ" alone seen_ is 8 and 8 >> 9 is 0,
        // which gives null; after "xmin" it is 512, which leaves 1.
        return seen_ >> xmin ? build_envelope_() : nullptr;
    }

private:
    // clang-format off
    enum Member {
        // The order carries meaning: comparisons with x and xmin, the bits of seen_, the slots of
        // coordinates_ and the entries of names_ depend on it. A new member belongs in its group,
        // at the same place in both lists.
        rings, paths, points, has_z, has_m,
        x, y, z, m,
        xmin, ymin, xmax, ymax, zmin, zmax, mmin, mmax,
        unknown
    };
    static constexpr std::string_view names_[unknown] = {
        "rings", "paths", "points", "hasZ", "hasM",
        "x", "y", "z", "m",
        "xmin", "ymin", "xmax", "ymax", "zmin", "zmax", "mmin", "mmax"};
    // clang-format on

    static Geometry_type type_of_(Member member) {
        if (member >= x)
            return member >= xmin ? Geometry::GEOMETRY_ENVELOPE : Geometry::GEOMETRY_POINT;
        if (member == points)
            return Geometry::GEOMETRY_MULTI_POINT;
        return member == rings ? Geometry::GEOMETRY_POLYGON : Geometry::GEOMETRY_POLYLINE;
    }
    // The two flags are let through ahead of type_of_(), which would take them for polyline
    // members.
    bool admits_(Member member) const {
        return wanted_ == Geometry::GEOMETRY_UNKNOWN || member == has_z || member == has_m ||
               wanted_ == type_of_(member);
    }
    bool has_(Member member) const { return seen_ >> member & 1; }
    // For members from x on, as slots are counted from there. An absent one reads as NaN, not as
    // the 0 its slot starts with.
    double get_(Member member) const { return has_(member) ? coordinates_[member - x] : quiet_nan; }

    // From the start of a vertex; returns how many values it has. Those behind the fourth are lost.
    int read_vertex_(const char* too_short) {
        double values[4];
        int count = 0;
        // Goes on to the closing bracket even past the fourth value, because the caller's loop
        // expects the next vertex or the end of its own array after it. [1, 2, 3, 4, 5] returns 4.
        for (JSON_token token; (token = json_.next_token()) != JSON_token::end_array;) {
            const double value = read_json_coordinate(json_, token);
            if (count < 4)
                values[count++] = value;
        }
        if (count < 2)
            throw_invalid_argument_exception(too_short);
        vertices_.add(values, count);
        return count;
    }

    // An empty array is accepted: it adds no vertex, but vertices_type_ is set by then, so build()
    // still takes the multipoint branch.
    void read_points_() {
        require_json_token(json_.current_token(), JSON_token::start_array,
                           "failed to parse multipoint: array of vertices is expected");
        for (JSON_token token; (token = json_.next_token()) != JSON_token::end_array;) {
            require_json_token(token, JSON_token::start_array,
                               "failed to parse multipoint: array is expected, multipoint vertices "
                               "consist of arrays of cooridinates");
            read_vertex_(
                "failed to parse multipoint: each vertex array has to have at least 2 elements");
        }
    }

    void read_paths_(bool are_rings) {
        require_json_token(json_.current_token(), JSON_token::start_array,
                           "failed to parse multipath: array of array of vertices is expected");
        for (JSON_token token; (token = json_.next_token()) != JSON_token::end_array;) {
            require_json_token(token, JSON_token::start_array,
                               "failed to parse multipath: ring/path array is expected");
            read_path_(are_rings);
        }
    }

    void read_path_(bool is_ring) {
        // 0 stands for "no vertex yet", which works because read_vertex_() returns at least 2.
        int first_width = 0;
        int last_width = 0;
        for (JSON_token token; (token = json_.next_token()) != JSON_token::end_array;) {
            require_json_token(token, JSON_token::start_array,
                               "failed to parse multipath: array is expected, rings/paths vertices "
                               "consist of arrays of cooridinates");
            last_width = read_vertex_(
                "failed to parse multipath: each vertex array has to have at least 2 elements");
            if (first_width == 0)
                first_width = last_width;
        }
        // An empty ring or path is left out rather than refused.
        if (first_width == 0)
            return;
        // Short parts are padded: a ring with the lone vertex A becomes A, A, A, a path A, A. A
        // ring padded to 3 stays that long, since the closing test below asks for more than 3.
        while (vertices_.open_path_size() < (is_ring ? 3 : 2))
            vertices_.repeat_last();
        // By bits a NaN equals an identical NaN, which == would deny, while 0.0 and -0.0 differ.
        const auto same_bits = [](double a, double b) {
            return std::bit_cast<std::uint64_t>(a) == std::bit_cast<std::uint64_t>(b);
        };
        // The closing vertex goes, as path_closed stands for the last edge.
        // [[0,0],[0,1],[1,1],[0,0]] keeps 3 of its 4 vertices, while A, B, A keeps its 3. If the
        // first vertex is [0,0,5] and the last [0,0], the widths differ and the last one stays.
        if (is_ring && vertices_.open_path_size() > 3 && first_width == last_width &&
            vertices_.ends_where_it_starts(same_bits))
            vertices_.drop_last();
        vertices_.end_path(is_ring ? Multi_path_impl::path_closed : 0);
    }

    std::shared_ptr<Geometry> build_point_() const {
        // An absent or NaN y takes x with it: {"x": 5} gives NaN for both. The reverse does not
        // hold, so y alone is kept beside a NaN x.
        auto point = std::make_shared<Point>(std::isnan(get_(y)) ? quiet_nan : get_(x), get_(y));
        // A given null counts as given and sets NaN; an absent z or m is not set at all.
        if (has_(z))
            point->set_z(get_(z));
        if (has_(m))
            point->set_m(get_(m));
        return point;
    }

    std::shared_ptr<Geometry> build_envelope_() const {
        auto envelope = std::make_shared<Envelope>();
        // isunordered() is true if either argument is NaN, so a single absent or null bound leaves
        // x and y as the constructor made them. The z and m intervals don't depend on this; they
        // need both ends given, though a null end passes as NaN.
        if (!std::isunordered(get_(xmin), get_(ymin)) && !std::isunordered(get_(xmax), get_(ymax)))
            envelope->set_coords(get_(xmin), get_(ymin), get_(xmax), get_(ymax));
        if (has_(zmin) && has_(zmax))
            envelope->set_interval(Semantics::Z, 0, get_(zmin), get_(zmax));
        if (has_(mmin) && has_(mmax))
            envelope->set_interval(Semantics::M, 0, get_(mmin), get_(mmax));
        return envelope;
    }

    const Geometry_type wanted_;
    // Not owned: it must outlive the reader, which moves it forward.
    JSON_iterator& json_;
    unsigned seen_ = 0; // a bit for each member
    // Slot 0 is x and slot 11 is mmax; a slot has a meaning only if its bit in seen_ is set.
    double coordinates_[unknown - x] = {};
    Vertex_collector::Layout layout_;
    // Also tells build() whether an array member was read.
    Geometry_type vertices_type_ = Geometry::GEOMETRY_UNKNOWN;
    Vertex_collector vertices_;
};

// The members by which a spatial reference or a datum shift is named. Of each the first counts,
// and only when it has the right type.
struct JSON_identifiers {
    // Starts on the object's opening token and ends on its closing one.
    explicit JSON_identifiers(JSON_iterator& json) {
        // The first four names are in the order of `ids`, so an index below 4 picks its target.
        constexpr std::string_view names[] = {"wkid",          "latestWkid", "vcsWkid",
                                              "latestVcsWkid", "wkt",        "transformForward"};
        int* const ids[] = {&wkid, &latest_wkid, &vertical_wkid, &latest_vertical_wkid};
        // The extra slot takes the names that are not listed, whose index is 6; without it,
        // marking them would write past the end.
        bool seen[std::size(names) + 1] = {};
        while (json.next_token() != JSON_token::end_object) {
            const auto index = std::ranges::find(names, json.current_string_view()) - names;
            const JSON_token value = json.next_token();
            // The kind of value was saved before this, as an array or object is left on its last
            // token. A plain value is still current and can be read below.
            json.skip_children();
            // A name is marked even if its value has the wrong type: {"wkid": "a", "wkid": 4326}
            // leaves wkid at -1.
            if (std::exchange(seen[index], true) || index == std::ssize(names))
                continue;
            if (index < std::ssize(ids) && value == JSON_token::value_int32)
                *ids[index] = json.current_int32_value();
            else if (names[index] == "wkt" && value == JSON_token::value_string)
                text = json.current_string();
            else if (names[index] == "transformForward")
                forward = value != JSON_token::value_false;
        }
    }

    // -1 means not given. The importers try a horizontal id only if it is above 0, so a given 0 is
    // treated alike.
    int wkid = -1;
    int latest_wkid = -1;
    int vertical_wkid = -1;
    int latest_vertical_wkid = -1;
    std::string text;
    // Turned off by a literal false alone; null or a number leaves it on.
    bool forward = true;
};

// Unless `result` is made already. An identifier that names nothing leaves it null, for the next.
template <class Object, class... Arguments>
void try_identifier(std::shared_ptr<Object>& result, bool is_given, Arguments... arguments) {
    // This makes a row of calls on one `result` a list of preferences, ended by the first success.
    if (result || !is_given)
        return;
    // Other exceptions, such as std::bad_alloc, are no sign of an unknown identifier and reach the
    // caller.
    try {
        result = Object::create(arguments...);
    } catch (const Common::Exception&) {
        result = nullptr;
    }
}

// Moved to the first token because the readers look at current_token() before they advance.
JSON_document_sequential walk_from_root(const Common::JSON_value& root) {
    JSON_document_sequential walk(root);
    walk.next_token();
    return walk;
}

} // namespace

double Operator_import_from_JSON_helper::read_double(const JSON_iterator& json) {
    return read_json_coordinate(json, json.current_token());
}

// Accepts whatever type the members tell of. "spatialReference" is stepped over as a name the
// reader doesn't know. The opening token is not checked here, so the caller must already stand on
// it.
std::shared_ptr<Geometry>
Operator_import_from_JSON_helper::import_geometry_from_JSON(int flags, JSON_iterator& json) {
    std::shared_ptr<Geometry> geometry;
    std::shared_ptr<Spatial_reference> unread;
    import_map_geometry_from_JSON(Geometry::GEOMETRY_UNKNOWN, flags, json, geometry, unread, true,
                                  false);
    return geometry;
}

// Expects the iterator on the object's opening token. `geometry` and `reference` keep what the
// caller put there if nothing is found for them.
void Operator_import_from_JSON_helper::import_map_geometry_from_JSON(
    Geometry_type type, int, JSON_iterator& json, std::shared_ptr<Geometry>& geometry,
    std::shared_ptr<Spatial_reference>& reference, bool read_geometry, bool read_reference) {
    REST_geometry_reader reader(type, json);
    while (json.next_token() != JSON_token::end_object) {
        if (read_reference && json.current_string_view() == "spatialReference") {
            // The first "spatialReference" counts, even a null one; a second is stepped over like
            // other unknown names.
            read_reference = false;
            if (json.next_token() == JSON_token::value_null)
                continue;
            require_json_token(json.current_token(), JSON_token::start_object,
                               "failed to parse spatial reference: object or null is expected");
            reference = import_from_JSON_spatial_reference(json);
        } else if (read_geometry) {
            reader.read_member();
        } else {
            json.next_token();
            json.skip_children();
        }
    }
    // Without `read_geometry` the reader has seen no member, so build() gives null.
    if (std::shared_ptr<Geometry> built = reader.build())
        geometry = std::move(built);
}

// Prefers text, then the latest ids, then the older ones. Null if none of them works, with no
// exception to tell an unknown reference from an absent one.
std::shared_ptr<Spatial_reference>
Operator_import_from_JSON_helper::import_from_JSON_spatial_reference(JSON_iterator& json) {
    const JSON_identifiers ids(json);
    // {"latestWkid": 3857, "vcsWkid": 5773} thus tries 3857 together with 5773.
    const int latest_vertical =
        ids.latest_vertical_wkid > 0 ? ids.latest_vertical_wkid : ids.vertical_wkid;
    std::shared_ptr<Spatial_reference> reference;
    try_identifier(reference, !ids.text.empty(), std::string_view(ids.text));
    // {"wkid": 102100, "latestWkid": 3857} tries 3857 here and 102100 next, each with -1 for the
    // vertical id.
    try_identifier(reference, ids.latest_wkid > 0, ids.latest_wkid, latest_vertical);
    try_identifier(reference, ids.wkid > 0, ids.wkid, ids.vertical_wkid);
    // Both horizontal ids have failed with their vertical ones, so the vertical part is given up
    // for 0. Without a vertical id there is nothing to give up, and these two are passed over.
    try_identifier(reference, ids.latest_wkid > 0 && latest_vertical > 0, ids.latest_wkid, 0);
    try_identifier(reference, ids.wkid > 0 && ids.vertical_wkid > 0, ids.wkid, 0);
    return reference;
}

// A step that is named but not found throws, unlike a spatial reference. An object without a
// usable name, such as {} or {"wkid": 0}, gives null and is left out of the composite.
std::shared_ptr<Geographic_transformation>
Operator_import_from_JSON_helper::import_from_JSON_geographic_transformation(JSON_iterator& json) {
    const JSON_identifiers ids(json);
    std::shared_ptr<Geographic_transformation> step;
    try_identifier(step, !ids.text.empty(), std::string_view(ids.text), !ids.forward);
    try_identifier(step, ids.latest_wkid > 0, ids.latest_wkid, !ids.forward);
    try_identifier(step, ids.wkid > 0, ids.wkid, !ids.forward);
    // Without one of its steps a datum shift would still run, and land in the wrong place.
    if (!step && (!ids.text.empty() || ids.latest_wkid > 0 || ids.wkid > 0))
        throw_invalid_argument_exception(
            "failed to import geographic transformations: unknown transformation");
    return step;
}

// null and [] differ: the first gives a null pointer, the second a composite without steps. Null
// elements are passed over, and steps are added in array order.
std::shared_ptr<Composite_geographic_transformation>
Operator_import_from_JSON_helper::import_from_JSON_composite_geographic_transformation(
    JSON_iterator& json) {
    if (json.current_token() == JSON_token::value_null)
        return nullptr;
    require_json_token(json.current_token(), JSON_token::start_array,
                       "failed to import geographic transformations: start of array is expected");
    auto composite = Composite_geographic_transformation::create();
    for (JSON_token token; (token = json.next_token()) != JSON_token::end_array;) {
        if (token == JSON_token::value_null)
            continue;
        require_json_token(
            token, JSON_token::start_object,
            "failed to import geographic transformations: start of object is expected");
        if (auto step = import_from_JSON_geographic_transformation(json))
            composite->add(std::move(step));
    }
    return composite;
}

std::shared_ptr<Projection_transformation>
Operator_import_from_JSON_helper::import_from_JSON_projection_transformation(JSON_iterator& json) {
    std::shared_ptr<Spatial_reference> input;
    std::shared_ptr<Spatial_reference> output;
    std::shared_ptr<Composite_geographic_transformation> shift;
    bool is_shift_given = false;
    while (json.next_token() != JSON_token::end_object) {
        // A string of its own, since it is compared after next_token() has moved on.
        const std::string name = json.current_string();
        const bool is_object = json.next_token() == JSON_token::start_object;
        // Testing `!input` lets a second "srIn" count if the first named nothing. A value that is
        // not an object ends in the last branch.
        if (name == "srIn" && !input && is_object) {
            input = import_from_JSON_spatial_reference(json);
        } else if (name == "srOut" && !output && is_object) {
            output = import_from_JSON_spatial_reference(json);
        } else if (name == "geoTransformations" && !shift) {
            // Kept apart from `shift`, which is null for a given null too: that case goes to
            // create_ex() with a null shift, an absent member to create().
            is_shift_given = true;
            shift = import_from_JSON_composite_geographic_transformation(json);
        } else {
            json.skip_children();
        }
    }
    // One missing or unknown reference makes the whole result null.
    if (!input || !output)
        return nullptr;
    return is_shift_given ? Projection_transformation::create_ex(input, output, shift)
                          : Projection_transformation::create(input, output);
}

// `text` has to stay valid during the call, as the parser borrows it. The first token is fetched
// here because the iterator overload checks it.
std::shared_ptr<Map_geometry> Operator_import_from_JSON::execute(int flags, Geometry_type type,
                                                                 std::string_view text,
                                                                 Progress_tracker* tracker) const {
    auto parser = Common::JSON_parser::borrowing(text);
    parser.next_token();
    return execute(flags, type, parser, tracker);
}

std::shared_ptr<Map_geometry> Operator_import_from_JSON::execute(int flags, Geometry_type type,
                                                                 const Common::JSON_object& object,
                                                                 Progress_tracker* tracker) const {
    auto walk = walk_from_root(object);
    return execute(flags, type, walk, tracker);
}

std::shared_ptr<Geometry>
Operator_import_from_JSON::import_geometry(int flags, Geometry_type type,
                                           const Common::JSON_object& object,
                                           Progress_tracker* tracker) const {
    auto walk = walk_from_root(object);
    return import_geometry(flags, type, walk, tracker);
}

std::shared_ptr<Spatial_reference>
Operator_import_from_JSON::import_spatial_reference(const Common::JSON_object& object,
                                                    Progress_tracker* tracker) const {
    auto walk = walk_from_root(object);
    return import_spatial_reference(walk, tracker);
}

std::shared_ptr<Projection_transformation>
Operator_import_from_JSON::import_projection_transformation(const Common::JSON_object& object,
                                                            Progress_tracker* tracker) const {
    auto walk = walk_from_root(object);
    return import_projection_transformation(walk, tracker);
}

std::shared_ptr<Composite_geographic_transformation>
Operator_import_from_JSON::import_composite_geographic_transformation(
    const Common::JSON_value& array, Progress_tracker* tracker) const {
    auto walk = walk_from_root(array);
    return import_composite_geographic_transformation(walk, tracker);
}

std::shared_ptr<Map_geometry> Operator_import_from_JSON_local::execute(int flags,
                                                                       Geometry_type type,
                                                                       JSON_iterator& json,
                                                                       Progress_tracker*) const {
    require_json_token(json.current_token(), JSON_token::start_object,
                       "failed to import map geometry: start of object is expected");
    std::shared_ptr<Geometry> geometry;
    std::shared_ptr<Spatial_reference> reference;
    JSON_reading::import_map_geometry_from_JSON(type, flags, json, geometry, reference, true, true);
    // One of the two is enough: an object with just a known spatial reference gives a Map_geometry
    // whose geometry is null.
    if (!geometry && !reference)
        return nullptr;
    return std::make_shared<Map_geometry>(std::move(geometry), std::move(reference));
}

std::shared_ptr<Geometry>
Operator_import_from_JSON_local::import_geometry(int flags, Geometry_type type, JSON_iterator& json,
                                                 Progress_tracker*) const {
    require_json_token(json.current_token(), JSON_token::start_object,
                       "failed to import geometry: start of object is expected");
    std::shared_ptr<Geometry> geometry;
    // Fills the reference parameter and stays null, as reading it is turned off.
    std::shared_ptr<Spatial_reference> unread;
    JSON_reading::import_map_geometry_from_JSON(type, flags, json, geometry, unread, true, false);
    // Null also if the members belong to another type than the wanted one, such as "rings" when a
    // point is wanted.
    return geometry;
}

std::shared_ptr<Spatial_reference>
Operator_import_from_JSON_local::import_spatial_reference(JSON_iterator& json,
                                                          Progress_tracker*) const {
    require_json_token(json.current_token(), JSON_token::start_object,
                       "failed to import spatial reference: start of object is expected");
    return JSON_reading::import_from_JSON_spatial_reference(json);
}

std::shared_ptr<Projection_transformation>
Operator_import_from_JSON_local::import_projection_transformation(JSON_iterator& json,
                                                                  Progress_tracker*) const {
    require_json_token(json.current_token(), JSON_token::start_object,
                       "projection transformation: start of object is expected");
    return JSON_reading::import_from_JSON_projection_transformation(json);
}

std::shared_ptr<Composite_geographic_transformation>
Operator_import_from_JSON_local::import_composite_geographic_transformation(
    JSON_iterator& json, Progress_tracker*) const {
    // The first token is left to the helper to check, since it accepts null as well as an array.
    return JSON_reading::import_from_JSON_composite_geographic_transformation(json);
}

} // namespace Vorl_runtimecore::Geometry
