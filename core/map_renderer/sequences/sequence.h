#pragma once

#include "core/common/fixed_128.h"
#include "core/hal/graphics_abstraction.h"
#include "core/map_renderer/sequences/sequence_vertex_list.h"

#include <atomic>
#include <memory>

namespace Vorl_runtimecore::Geometry {
class Geometry;
}

namespace Vorl_runtimecore::Map_renderer {

class Graphic_buffer;
class Texture_mosaic;

// Sequences are drawn in ascending order of this, and equal ones in the order of their making.
struct Sequence_z_order {
    auto operator<=>(const Sequence_z_order&) const = default;

    // The next part of a symbol lies above this one, as long as there are numbers.
    void raise_sub_z() { sub_z = short(std::min(sub_z + 1, 32767)); }

    int layer_z = 0;
    int graphic_z = 0;
    short sub_z = 0;
};

enum class Sequence_type { point = 1, line, area, text, placeholder };

// What a change of vertices has touched. With `vertex_data` alone they are rewritten in place.
enum class Vertex_data_change_flags { vertex_data = 4, layout = 15 };

// A sequence is the batch of textured triangles that draws one part of one symbol.
//
// It is filled by one thread, and then closed by being added to a graphic buffer. From then on its
// owner, one thread at a time, may still change it as a whole while the buffer is drawn. It must be
// held by a shared pointer.
class Sequence : public std::enable_shared_from_this<Sequence> {
public:
    using Point_2D = Geometry::Point_2D;
    using Color_RGBA = Cim_rasterizer::Color_RGBA;

    static constexpr Point_2D zero_zero{0, 0};

    // What the sequences of one symbol on one geometry have in common.
    struct Setting {
        Point_2D local_origin{};
        double world_width = -1; // not positive for a world that does not wrap
        Sequence_z_order z_order{};
        std::uint32_t pick_id = 0;
        bool indexed = false; // as the buffer is
    };

    // All that the programs need besides the vertices. Neighbours that agree in it are drawn with
    // one call.
    struct Draw_state {
        bool operator==(const Draw_state&) const = default;

        std::shared_ptr<Texture_mosaic> atlas;
        HAL::Vertex_attributes_format format;
        HAL::Orientation_mode orientation_mode;
        float orientation;
        Point_2D tile_size; // in pixels, of an area's pattern, which repeats over the whole map
        bool nearest_optimizable;
        bool halo;

        // Not 0 for what tints each pixel once, such as a translucent line, however often it passes
        // over itself. It tells a line from the others of its symbol.
        int stroke;
    };

    // Bytes of the buffer's storage.
    struct Block {
        static constexpr int not_set = -1;

        bool is_set() const { return offset != not_set; }
        auto operator<=>(const Block&) const = default;

        int offset = not_set;
        int length = not_set;
    };

    // The middle of the geometry's box, in copy 0 of the world; NaN for null.
    static Point_2D calc_local_origin(const Geometry::Geometry* geometry, double world_width);

    Sequence(const Sequence&) = delete;
    Sequence& operator=(const Sequence&) = delete;
    virtual ~Sequence() = default;

    virtual Sequence_type type() const = 0;
    virtual HAL::Vertex_attributes_format vertex_attributes_format() const = 0;

    const std::shared_ptr<Texture_mosaic>& mosaic() const { return mosaic_; }
    const Sequence_vertex_list& vertex_list() const { return vertex_list_; }
    double world_width() const { return world_width_; }
    std::uint8_t base_alpha() const { return base_alpha_; }
    Draw_state draw_state() const;

    const Sequence_z_order& z_order() const { return z_order_; }
    void change_z_order(const Sequence_z_order& z_order);

    bool visible() const { return visible_; }
    void set_visible(bool visible) { change_property_(visible_, visible); }

    // The glow of selection. An area shows none: its outline does.
    bool halo_active() const { return halo_active_; }
    bool halo() const { return halo_active_ && type() != Sequence_type::area; }
    void set_halo_active(bool active) { change_property_(halo_active_, active); }
    void set_halo_style(HAL::Halo_symbol_style style) {
        set_halo_active(style == HAL::Halo_symbol_style::on);
    }

    // These four are for the owner; drawing does not heed them. The first means that the sequence
    // is to be built anew when the map's scale has changed, the second that this cannot wait for
    // the end of a zoom, the last that it is a text within a graphic's symbol.
    bool scale_dependent() const { return scale_dependent_; }
    void set_scale_dependent(bool dependent) { scale_dependent_ = dependent; }
    bool follows_zoom() const { return follows_zoom_; }
    void set_follows_zoom(bool follows) { follows_zoom_ = follows; }
    float screen_scale() const { return screen_scale_; }
    void set_screen_scale(float scale) { screen_scale_ = scale; }
    bool is_symbol_text() const { return symbol_text_; }
    void set_symbol_text(bool is_text) { symbol_text_ = is_text; }

    // The offsets, or an area's pattern, are turned by that many degrees clockwise from the
    // screen's or the map's up.
    HAL::Orientation_mode orientation_mode() const { return orientation_mode_; }
    float orientation() const { return orientation_; }
    void set_orientation(HAL::Orientation_mode mode, float angle);

    // Whether each texel covers one pixel, so that it looks best without interpolation.
    virtual bool nearest_optimizable() const { return false; }

    // Relative to the alpha that the sequence was made with.
    void apply_alpha(std::uint8_t alpha);

    // Only points and texts can be scaled and rotated. Centres are in pixels.
    void scale(float ratio, const Point_2D& centre);
    void rotate(float angle, const Point_2D& centre);

    void move_map_coordinates(const Point_2D& offset);
    void move_screen_coordinates(const Point_2D& offset);

    // As far as the flags say: moves on the map, applies the alpha, rotates, scales.
    void transform(const Point_2D& offset, float angle, float ratio, std::uint8_t alpha, bool move,
                   bool rotate, bool scale, bool alpha_too, const Point_2D& centre);

    // Takes the triangles of `other`, which is in no buffer and is left without. Place in the
    // drawing order and properties stay.
    void transfer_vertices(Sequence& other);

    // Throws Invalid_argument_exception unless both or neither are indexed.
    void add_to_buffer(const std::shared_ptr<Graphic_buffer>& buffer);
    void remove_from_buffer();
    bool is_in_buffer() const { return in_buffer_; }

protected:
    Sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color,
             std::size_t capacity);

    // From the local origin to the same place in copy 0 of the world.
    Point_2D normalize_relative_(const Point_2D& point) const;

    // These throw Internal_error_exception while the sequence is in a buffer. See GPU_vertex for
    // the opacity step.
    std::uint32_t append_unique_vertex(Point_2D relative, Point_2D offset, double s, double t,
                                       Color_RGBA color, std::uint32_t opacity_step = 0);
    void append_shared_vertex(std::uint32_t number);

    // Called with the buffer locked, after the offsets were rotated or scaled, or taken from
    // `other`.
    virtual void on_offsets_changed_() {}
    virtual void on_vertices_taken_(const Sequence& /*other*/) {}

    HAL::Orientation_mode orientation_mode_ = HAL::Orientation_mode::map_aligned;
    Point_2D tile_size_{1, 1}; // of an area, in pixels

    // For a translucent line, whose inner parts come before its edges, and for a fill, with which
    // its soft edge shares the number. These two may fade, and need it only while translucent.
    bool tints_once_ = false;
    bool is_soft_edge_ = false; // of the sequence below it in the symbol

private:
    friend class Graphic_buffer;
    friend class Sequence_runs;
    class Content_lock;

    // The buffer's notes, under its mutex.
    struct Placement {
        const Graphic_buffer* buffer = nullptr;
        Block block{};
        int counted_bytes = 0;
    };

    void change_property_(bool& property, bool value);
    void check_open_() const;

    template <class Change>
    void change_vertices_(Change change);

    static inline std::atomic<std::uint64_t> next_serial_ = 0;

    const std::uint64_t serial_ = next_serial_++;
    std::shared_ptr<Texture_mosaic> mosaic_;
    Sequence_vertex_list vertex_list_;
    double world_width_;
    Sequence_z_order z_order_;
    const std::uint32_t pick_id_;
    float orientation_ = 0;
    float screen_scale_ = 1;
    std::uint8_t base_alpha_;
    bool visible_ = true;
    bool halo_active_ = false;
    bool scale_dependent_ = false;
    bool follows_zoom_ = false;
    bool symbol_text_ = false;

    std::atomic<bool> in_buffer_ = false;
    std::weak_ptr<Graphic_buffer> buffer_; // only the owner's calls write it
    Placement placement_;
};

using Sequence_ptr = std::shared_ptr<Sequence>;

// A placeholder stands for a part of a symbol whose picture is still being downloaded.
class Placeholder_sequence final : public Sequence {
public:
    static std::shared_ptr<Placeholder_sequence> create(const Common::Fixed_128& key,
                                                        Sequence_type stands_for) {
        return std::make_shared<Placeholder_sequence>(key, stands_for);
    }
    Placeholder_sequence(const Common::Fixed_128& key, Sequence_type stands_for)
        : Sequence(nullptr, {}, {}, 0), key_(key), stands_for_(stands_for) {}

    Sequence_type type() const override { return Sequence_type::placeholder; }
    HAL::Vertex_attributes_format vertex_attributes_format() const override { return {}; }

    const Common::Fixed_128& key() const { return key_; }
    Sequence_type stands_for() const { return stands_for_; }

private:
    const Common::Fixed_128 key_;
    const Sequence_type stands_for_;
};

// The first and the last copy of the world that the open interval from `west` to `east` reaches
// into; both 0 for a world that does not wrap. Throws Internal_error_exception for more copies than
// any sound geometry spans.
std::pair<int, int> world_copies_between(double west, double east, double world_width);

} // namespace Vorl_runtimecore::Map_renderer
