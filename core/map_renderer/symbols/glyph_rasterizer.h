#pragma once

#include "core/common/md5.h"
#include "core/map_renderer/text/text_layout.h"
#include "core/map_renderer/text/texture_mosaic.h"
#include "core/map_renderer/view/symbol_styles.h"

#include <type_traits>

namespace Vorl_runtimecore::Cim_rasterizer {
class Marker;
}

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Map_renderer {

// The glyph rasterizer makes the pictures of symbols for the atlases. Scales are in pixels per
// point, margins in pixels on each side. A picture that cannot be made has no bitmap.
class Glyph_rasterizer {
public:
    using Marker_ptr = std::shared_ptr<Cim_rasterizer::Marker>;

    Glyph_rasterizer() = delete;

    // How many texels for each pixel keep a marker or letter crisp. One that is turned never meets
    // the pixels of its picture, which shows where they are large.
    static int density_for(bool is_turned);

    // Anchored at the marker's origin, with `density` texels for each pixel.
    static Glyph_image create_symbol_image(const Marker_ptr& marker, double scale, int margin,
                                           int density = 1);

    // The marker's envelope as one period of a fill; or of a line along its x axis, with the margin
    // on both sides of that, and two texels for each pixel to keep it crisp at any angle.
    static Glyph_image create_fill_tile(const Marker_ptr& marker, double scale);
    static Glyph_image create_line_tile(const Marker_ptr& marker, double scale, int margin);

    // Stretched to `size` pixels, and anchored in its middle.
    static Glyph_image create_picture_image(const HAL::Image_ARGB_32& picture, Raster::Size size,
                                            int margin, int density = 1);

    // With halo and background, anchored as the text is aligned.
    static Glyph_image create_text_image(const Layout_font_ptr& font, const Text_layout& layout,
                                         const Cim_rasterizer::Text_info& info,
                                         std::string_view text, std::uint32_t trim_flags,
                                         int margin);
};

// The key of a picture in the atlases: a digest of all that it is made from.
template <class... Values>
Common::Fixed_128 make_glyph_key(Symbol_type type, const Values&... values) {
    Common::MD5 digest;
    const auto add = [&]<class Value>(const Value& value) {
        if constexpr (std::is_convertible_v<Value, std::string_view>) {
            const std::string_view text = value;
            const std::size_t length = text.size();
            digest.append_chunk_(&length, sizeof length);
            digest.append_chunk_(text.data(), length);
        } else {
            static_assert(std::is_arithmetic_v<Value> ||
                          std::has_unique_object_representations_v<Value>);
            digest.append_chunk_(&value, sizeof value);
        }
    };
    add(type);
    (add(values), ...);
    return Common::Fixed_128::from_digest(digest.finalize());
}

} // namespace Vorl_runtimecore::Map_renderer
