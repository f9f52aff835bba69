/*
 * Holds the renderer's settings for the process and some helpers for spatial references, JSON and
 * geometries. Each setting is an atomic of its own, so threads need no lock to read or set one,
 * but two settings read in a row may come from different moments. Both ways to create a spatial
 * reference go through one mutex, and the remaining functions keep no state.
 */
#include "core/map_renderer/view/support.h"

#include "core/common/ascii.h"
#include "core/common/json_parser.h"
#include "core/geometry/model/geometry.h"
#include "core/geometry/references/same_coordinates.h"
#include "core/geometry/references/spatial_reference.h"

#include <atomic>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// With these first values a point is 96 / 72, or about 1.33, pixels.
std::atomic<float> gs_pixels_per_inch = 96;
std::atomic<float> gs_points_conversion_factor = 72;
std::atomic gs_exported_image_color_byte_order = Image_color_byte_order::as_drawn;

// Several ids are in use for Web Mercator, and they count as one here.
bool is_web_mercator(int id) {
    return id == 3785 || id == 3857 || id == 102100 || id == 102113;
}

} // namespace

float pixels_per_inch() {
    return gs_pixels_per_inch;
}

void set_pixels_per_inch(float value) {
    gs_pixels_per_inch = value;
}

float points_conversion_factor() {
    return gs_points_conversion_factor;
}

void set_points_conversion_factor(float value) {
    gs_points_conversion_factor = value;
}

Image_color_byte_order export_image_color_byte_order() {
    return gs_exported_image_color_byte_order;
}

void set_export_image_color_byte_order(Image_color_byte_order order) {
    gs_exported_image_color_byte_order = order;
}

Spatial_reference_ptr Spatial_reference_factory::create(int well_known_id) {
    if (well_known_id < 0)
        return nullptr;
    // Held until the reference is made, and shared with the form that takes text, so the two never
    // create at the same time.
    const std::lock_guard lock(m_mutex);
    return Geometry::Spatial_reference::create(well_known_id);
}

Spatial_reference_ptr Spatial_reference_factory::create(const char* well_known_text) {
    if (!well_known_text)
        return nullptr;
    const std::lock_guard lock(m_mutex);
    return Geometry::Spatial_reference::create(well_known_text);
}

bool are_spatial_references_equivalent(const Spatial_reference_ptr& a,
                                       const Spatial_reference_ptr& b) {
    if (!a || !b)
        return false;
    if (a == b || Geometry::have_same_coordinates(*a, *b))
        return true;
    const int id_a = a->get_ID();
    const int id_b = b->get_ID();
    // One positive id is enough for the ids to decide: 3857 matches 102100, but a reference with
    // an id never matches one without, whatever their texts say. The texts count only if neither
    // has an id.
    if (id_a > 0 || id_b > 0)
        return id_a == id_b || (is_web_mercator(id_a) && is_web_mercator(id_b));
    return Common::Ascii::equals_ignoring_case(a->get_text(), b->get_text());
}

// On success the parser stands on the field's name, and its value is still to be read. The search
// only goes forward, so fields already passed are not found by a later call.
bool skip_json(Common::JSON_parser& parser, std::string_view field_name) {
    using Token = Common::JSON_parser::JSON_token;
    // A parser that already stands on a field name stays there, so that this field is tested, too.
    if (parser.current_token() != Token::field_name)
        parser.next_token();
    for (; parser.current_token() == Token::field_name; parser.next_token()) {
        if (parser.current_string_view() == field_name)
            return true;
        // Goes to the value and past all it contains, so names in nested objects don't count: in
        // {"a": {"x": 1}, "x": 2}, a search for x stops at the outer one.
        parser.next_token();
        parser.skip_children();
    }
    return false;
}

bool is_null_or_empty(const std::shared_ptr<const Geometry::Geometry>& geometry) {
    return !geometry || geometry->is_empty();
}

} // namespace Vorl_runtimecore::Map_renderer
