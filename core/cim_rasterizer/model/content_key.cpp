/*
 * Feeds the settings of a marker, and of all that hangs below it, into one MD5 digest. The
 * overloads of add_ call one another, from markers to symbols, layers, strokes and patterns, and
 * from there to markers again. The digest sees a single run of bytes without separators, so types,
 * sizes and null flags go in ahead of the parts that depend on them. A setting that is not added
 * here can change without changing the key.
 */
#include "core/cim_rasterizer/model/content_key.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/geometry/model/multi_path.h"
#include "core/hal/image_argb_32.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// This digests every setting that the drawing reads.
class Content_digest {
public:
    // The values go in from left to right, and that order is part of the key: swapping two
    // arguments gives the same marker another one.
    template <class... Values>
    void add(const Values&... values) {
        (add_(values), ...);
    }

    // This ends the digest, so each key needs a new Content_digest.
    Common::MD5::Digest finish() { return md5_.finalize(); }

private:
    // The bytes in memory are digested, not the value. The width of the type and the byte order of
    // the machine therefore count, and 0.0 and -0.0 give different keys although they compare
    // equal.
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T>
    void add_(T value) { md5_.append_chunk_(&value, sizeof value); }

    template <class T>
    void add_(const std::shared_ptr<T>& pointer) {
        // The flag marks the place of a null. Without it, a missing marker followed by a pattern
        // could give the same bytes as other combinations.
        add(pointer != nullptr);
        if (pointer)
            add_(*pointer);
    }

    template <class T>
    void add_(const std::vector<T>& list) {
        // The size keeps neighbouring lists apart: {1, 2} followed by {3} would otherwise give the
        // same bytes as {1} followed by {2, 3}.
        add(list.size());
        for (const T& element : list)
            add_(element);
    }

    // Takes the elements as one block of memory, so they must hold neither padding, whose bytes
    // are arbitrary, nor pointers, which differ between equal contents. The size goes in first for
    // the same reason as with lists.
    template <class T>
    void add_bytes_(std::span<const T> values) {
        add(values.size());
        if (!values.empty())
            md5_.append_chunk_(values.data(), values.size_bytes());
    }

    void add_(const std::string& text) { add_bytes_(std::span(text)); }
    void add_(Color_RGBA color) { add(color.word()); }
    void add_(const Envelope_2D& box) { add(box.xmin, box.ymin, box.xmax, box.ymax); }
    void add_(const Geometry::Geometry& geometry);
    void add_(const Property_set& set);
    void add_(const Marker& marker);
    void add_(const Picture_marker& picture);
    void add_(const Pattern& pattern);
    void add_(const Symbol_layer& layer);
    void add_(const Text_layer& text);
    void add_(const Symbol& symbol) { add(symbol.get_effects(), symbol.get_layers()); }
    void add_(const Stroke& stroke) {
        add(stroke.width_, stroke.cap_, stroke.join_, stroke.marker_, stroke.pattern());
    }

    Common::MD5 md5_;
};

void Content_digest::add_(const Geometry::Geometry& geometry) {
    const auto type = geometry.get_geometry_type();
    // These exist for every geometry. The hash code alone would not do, as different shapes can
    // share one, so points and paths are added below where there are any.
    add(type, geometry.get_envelope_2D(), geometry.get_hash_code());
    if (Geometry::Geometry::is_multi_vertex(type))
        add_bytes_(static_cast<const Geometry::Multi_vertex_geometry&>(geometry).get_points());
    // The same points can be divided in several ways: four of them may be one path or two paths of
    // two, and each path may be open or closed.
    if (Geometry::Geometry::is_multi_path(type)) {
        const auto& paths = static_cast<const Multi_path&>(geometry);
        for (std::int64_t i = 0; i < paths.get_path_count(); ++i)
            add(paths.get_path_size(i), paths.is_closed_path(i));
    }
}

void Content_digest::add_(const Property_set& set) {
    add(set.type_, set.get_property_count());
    for (std::size_t i = 0; i < set.get_property_count(); ++i) {
        const auto& [index, property] = set.get_property(i);
        // The index of the variant goes in ahead of the value, so that properties of different
        // kinds stay apart even if their bytes are the same.
        add(index, property.value.index());
        std::visit([this](const auto& value) { this->add(value); }, property.value);
    }
}

void Content_digest::add_(const Marker& marker) {
    // What all markers share comes first, and then what belongs to the one class that matches. The
    // marker's type leads, so two classes with equal numbers do not meet in one key.
    add(marker.get_marker_type(), marker.size_, marker.rotation_, marker.rotate_clockwise_,
        marker.anchor_point_.x, marker.anchor_point_.y, marker.anchor_point_units_,
        marker.scale_strokes_and_fills_, marker.offset_x_, marker.offset_y_, marker.envelope_);
    if (const auto* simple = dynamic_cast<const Simple_marker*>(&marker)) {
        add(simple->fill_color_, simple->outline_color_, simple->outline_width_,
            simple->simple_marker_type_);
    } else if (const auto* vector = dynamic_cast<const Vector_marker*>(&marker)) {
        add(vector->frame_, vector->get_graphic_count());
        // Geometry and symbol go in as pairs, so exchanging the symbols of two graphics changes
        // the key, and so does their order.
        for (std::size_t i = 0; i < vector->get_graphic_count(); ++i)
            add(vector->get_graphic_geometry(i), vector->get_graphic_symbol(i));
    } else if (const auto* character = dynamic_cast<const Character_marker*>(&marker)) {
        add(character->font_family_name_, character->character_index_, character->symbol_,
            character->scale_x_);
    } else if (const auto* picture = dynamic_cast<const Picture_marker*>(&marker)) {
        add(*picture);
    }
}

void Content_digest::add_(const Picture_marker& picture) {
    add(picture.scale_x_, picture.opacity_);
    // An image without data adds nothing, just like a missing one. The width is added beside the
    // checksum, so that images whose checksums agree but whose rows differ in length stay apart.
    if (const auto& image = picture.get_image_data(); image && image->has_data()) {
        add(image->width());
        const Common::MD5::Digest digest = image->checksum();
        add_bytes_(std::span<const std::uint8_t>(digest.bytes));
    }
}

void Content_digest::add_(const Pattern& pattern) {
    add(pattern.get_pattern_type());
    // A pattern that can name its colour is described by its type and that colour alone. The
    // others are told apart by class, and hatches and marker patterns lead on to further symbols.
    if (Color_RGBA color; pattern.get_color(color))
        add(color);
    else if (const auto* hatch = dynamic_cast<const Hatch_pattern*>(&pattern))
        add(hatch->line_symbol(), hatch->rotation_, hatch->separation_, hatch->offset_x_,
            hatch->offset_y_);
    else if (const auto* markers = dynamic_cast<const Marker_pattern*>(&pattern))
        add(markers->symbol_, markers->placement_);
    else if (const auto* tiled = dynamic_cast<const Tiled_pattern*>(&pattern))
        add(tiled->get_tile(), tiled->height_, tiled->rotation_);
    else if (const auto* texture = dynamic_cast<const Texture_pattern*>(&pattern))
        add(texture->marker_, texture->angle_);
}

void Content_digest::add_(const Symbol_layer& layer) {
    add(layer.get_symbol_layer_type(), layer.enabled_, layer.get_effects());
    // This stands outside the chain below, because a boxed layer has settings of its own class as
    // well and needs both.
    if (const Boxed_layer* boxed = layer.as_boxed())
        add(boxed->text_placement_, boxed->alignment_, boxed->box_);
    if (const auto* fill = dynamic_cast<const Fill_layer*>(&layer))
        add(fill->pattern_);
    else if (const auto* stroke = dynamic_cast<const Stroke_layer*>(&layer))
        add(stroke->stroke_);
    else if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer))
        add(marker->marker_, marker->placement_);
    else if (const auto* text = dynamic_cast<const Text_layer*>(&layer))
        add(*text);
    else if (const auto* group = dynamic_cast<const Group_layer*>(&layer))
        add(group->get_layers());
}

void Content_digest::add_(const Text_layer& text) {
    // This way a new member does not compile until it is digested, too.
    const auto& [family, size, flags] = text.font_info_;
    add(text.text_, text.x_offset_, text.y_offset_, text.angle_, family, size, flags);
    // The text settings come as a tuple, which is unpacked into one call, so the order in which
    // members() lists them is part of the key.
    std::apply([this](const auto&... members) { add(members...); }, text.text_info_.members());
}

} // namespace

Common::MD5::Digest get_content_key(const Marker& marker) {
    Content_digest digest;
    digest.add(marker);
    return digest.finish();
}

} // namespace Vorl_runtimecore::Cim_rasterizer
