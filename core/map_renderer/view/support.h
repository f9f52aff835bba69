#pragma once

#include <memory>
#include <mutex>
#include <string_view>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Map_renderer {

using Spatial_reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

// Settings of the process, for any thread. Map::create sets the first two.

// Of the screen; 96 at first.
float pixels_per_inch();
void set_pixels_per_inch(float value);

// Points per inch of symbol sizes; 72 at first.
float points_conversion_factor();
void set_points_conversion_factor(float value);

inline double pixels_per_point() {
    return double{pixels_per_inch()} / points_conversion_factor();
}

// How many pixels of the screen are as wide as one of a coarse screen, of which an inch has 96.
// Labels are placed in those, so that a street has the same name on every screen and on paper.
inline double pixels_per_coarse_pixel() {
    return pixels_per_inch() / 96.0;
}
inline double coarse_pixels_per_point() {
    return 96.0 / points_conversion_factor();
}

// Of the images that the renderer hands out: as they are drawn, which is the default, or with red
// and blue exchanged.
enum class Image_color_byte_order { swapped = 0, as_drawn = 1 };
Image_color_byte_order export_image_color_byte_order();
void set_export_image_color_byte_order(Image_color_byte_order order);

// Makes spatial references one at a time, and throws what Spatial_reference::create does.
class Spatial_reference_factory {
public:
    // Null for a negative id.
    static Spatial_reference_ptr create(int well_known_id);

    // Null for null.
    static Spatial_reference_ptr create(const char* well_known_text);

private:
    static inline std::mutex m_mutex;
};

// Whether coordinates in one can be drawn in the other as they are. False if either is null.
bool are_spatial_references_equivalent(const Spatial_reference_ptr& a,
                                       const Spatial_reference_ptr& b);

// Moves the parser on to that field name of the object it is in or at the start of. False if the
// object ends first.
bool skip_json(Common::JSON_parser& parser, std::string_view field_name);

bool is_null_or_empty(const std::shared_ptr<const Geometry::Geometry>& geometry);

} // namespace Vorl_runtimecore::Map_renderer
