#pragma once

#include "core/common/fixed_128.h"
#include "core/map_renderer/renderers/graphic.h"

namespace Vorl_runtimecore::Map_renderer {

class Multi_sequence;
class Sequence_factory;

// This is one step of a graphic's animation. Only the members that the flags name count.
struct Transform_info {
    enum Flag : std::uint32_t { move = 1, rotate = 2, resize = 4, fade = 8 };

    float angle = 0; // degrees clockwise
    float scale = 1;
    std::uint8_t alpha = 255;
    Geometry::Point_2D target{};
    std::uint32_t flags = 0;
};

// This graphic also owns the sequences that draw it on the GPU, once a layer has had them built,
// and keeps them in step with itself. A copy has none.
//
// An anchor is the place that a symbol turns and grows about, in points from the geometry.
class Graphic_2D final : public Graphic, public std::enable_shared_from_this<Graphic_2D> {
    struct Private_key {};

public:
    using Point_2D = Geometry::Point_2D;

    // Shares both; either may be null.
    static std::shared_ptr<Graphic_2D> create(Symbol_ptr symbol = nullptr,
                                              std::shared_ptr<Geometry::Geometry> geometry = {});
    explicit Graphic_2D(Private_key) {}
    Graphic_2D(const Graphic_2D& other);

    // These leave the sequences, and whether it is in time. The second throws
    // Invalid_argument_exception for another kind of graphic.
    Graphic_2D& operator=(const Graphic_2D& other);
    Graphic_2D& operator=(const Graphic& other);

    std::shared_ptr<Graphic> clone() const override { return std::make_shared<Graphic_2D>(*this); }
    std::string to_JSON() const override { return attributes_to_JSON_(); }

    // The layer has to have the sequences built anew.
    void set_symbol(Symbol_ptr symbol) override { symbol_.symbol = std::move(symbol); }

    void set_alpha(std::uint8_t alpha) override;
    void set_display(const Display& display) override;
    void set_text_visible(bool visible) override;

    // Drawing, hit tests and labels all go by this: it is visible, has a geometry, and is in time.
    bool is_drawn() const { return visible() && in_time_ && has_geometry_(); }

    // Only a point can be.
    bool is_near(Point_2D location, double distance) const;

    void set_selection_draw_mode(Selection_draw_mode mode);
    void select_with_halo(bool on);

    // Whether the graphic's time meets the extent; while it does not, the graphic is hidden.
    bool is_in_time() const { return in_time_; }
    bool update_for_time_extent_(const Values::Time_extent& extent, std::string_view start_field,
                                 std::string_view end_field, std::int64_t offset);

    // Null until they are built.
    const std::shared_ptr<Multi_sequence>& sequences() const { return sequences_; }

    // These put new sequences into the factory's buffer in place of the old: all, or those that
    // depend on the map's scale, as the factory's mode says. The graphic is turned by a further
    // `angle`. A failure goes to standard error, and leaves the old ones.
    void create_or_update_sequences_(const Sequence_factory& factory, const Symbol_ptr& symbol,
                                     float angle, Point_2D anchor);

    // The same in three steps. The second takes long, but needs only a copy, while others change
    // the graphic. The first says whether there is anything to build; if there is nothing to draw,
    // the old ones go. The third makes up for those changes; `is_outdated` says that the graphic
    // has to be built once more, as its shape may be another.
    bool begins_build_(const Sequence_factory& factory, const Symbol_ptr& symbol);
    Graphic_2D copy_to_build_from_() const;
    std::optional<std::shared_ptr<Multi_sequence>> build_sequences_(const Sequence_factory& factory,
                                                                    const Symbol_ptr& symbol,
                                                                    float angle,
                                                                    Point_2D anchor) const;
    void take_sequences_(const Sequence_factory& factory, std::shared_ptr<Multi_sequence> fresh,
                         const Symbol& symbol, const Graphic_2D& source, Point_2D anchor,
                         bool is_outdated);

    void delete_sequences_();

    // Gives them up, but leaves them in their buffer.
    std::shared_ptr<Multi_sequence> release_sequences_();

    // What the GPU finds when it picks new sequences: 24 bits, and 0 for nothing. It is not copied.
    std::uint32_t pick_number() const { return pick_number_; }
    void set_pick_number_(std::uint32_t number) { pick_number_ = number; }

    bool has_placeholder_sequence_for_(const Common::Fixed_128& key) const;
    bool draws_from_outdated_atlas_() const;

    // Whether it has lines or areas, which are built differently while they are selected.
    bool need_sequence_refresh_for_halo_() const;

    // Whether it has grown from a scale of 0, which its sequences cannot follow: the layer has to
    // have them built anew.
    bool has_collapsed_sequences_() const { return collapsed_; }

    // The rest changes the graphic and its sequences at once. Without a geometry each does nothing
    // and returns false.

    // Puts a moved copy in the geometry's place, so that the point or the middle of the box lies at
    // `target`, and returns by how much. Nothing for envelopes and segments.
    std::optional<Point_2D> get_relative_location_(Point_2D target);

    // These two are also false if that changes nothing. The second is for marker symbols.
    bool move_to_(Point_2D target);
    bool set_symbol_offset_(Point_2D offset);

    bool rotate_(float angle, Point_2D anchor);
    bool scale_(float factor, Point_2D anchor);
    bool set_graphic_alpha_(std::uint8_t alpha);

    // Also false without sequences.
    bool transform_(const Transform_info& info, Point_2D anchor);

private:
    bool has_geometry_() const { return geometry_ && !geometry_->is_empty(); }
    bool has_halo_() const;
    std::shared_ptr<Multi_sequence> create_graphic_sequences_(const Sequence_factory& factory,
                                                              const Symbol_ptr& symbol, float angle,
                                                              Point_2D anchor) const;
    void follow_changes_(Multi_sequence& sequences, const Graphic_2D& source, Point_2D anchor,
                         bool is_outdated) const;
    void apply_visibility_(Multi_sequence& sequences) const;

    // These store the value, and return the step that the sequences have to take.
    float turn_to_(float angle);
    float resize_to_(float factor);

    std::shared_ptr<Multi_sequence> sequences_;
    Selection_draw_mode selection_draw_mode_ = Selection_draw_mode::halo;
    std::uint32_t pick_number_ = 0;
    bool in_time_ = true;
    bool collapsed_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
