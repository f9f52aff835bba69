#pragma once

#include "core/map_renderer/sequences/sequence.h"

#include <functional>
#include <limits>

namespace Vorl_runtimecore::Map_renderer {

// A multi-sequence holds the sequences of one graphic, and passes each operation on to all of them.
// It serves one thread at a time.
class Multi_sequence {
public:
    using Point_2D = Geometry::Point_2D;

    // For `set_z_order`.
    static constexpr int keep_graphic_z = std::numeric_limits<int>::min();
    static constexpr short keep_sub_z = std::numeric_limits<short>::min();

    static std::shared_ptr<Multi_sequence> create(std::size_t capacity = 0);

    // Empty for null.
    static std::shared_ptr<Multi_sequence> create(Sequence_ptr sequence);

    const std::vector<Sequence_ptr>& sequences() const { return sequences_; }
    bool is_empty() const { return sequences_.empty(); }

    // Null is not added.
    void add(Sequence_ptr sequence);
    void add(const Multi_sequence& other);

    void remove(const Sequence_ptr& sequence) { std::erase(sequences_, Sequence_ptr(sequence)); }
    void clear() { sequences_.clear(); }

    // The first of that type, or null.
    Sequence_ptr find(Sequence_type type) const;
    void for_each(const std::function<void(const Sequence_ptr&)>& function) const;
    bool has_placeholder_for(const Common::Fixed_128& key) const;

    void set_visible(bool visible) { each_(&Sequence::set_visible, visible); }
    void set_visible(bool visible, const std::function<bool(const Sequence_ptr&)>& is_meant);
    void set_halo_active(bool active) { each_(&Sequence::set_halo_active, active); }
    void set_scale_dependent(bool dependent) { each_(&Sequence::set_scale_dependent, dependent); }
    void set_screen_scale(float scale) { each_(&Sequence::set_screen_scale, scale); }
    void set_orientation(HAL::Orientation_mode mode, float angle) {
        each_(&Sequence::set_orientation, mode, angle);
    }
    void set_z_order(int layer_z, int graphic_z, short sub_z);

    void apply_alpha(std::uint8_t alpha) { each_(&Sequence::apply_alpha, alpha); }
    void scale(float ratio, const Point_2D& centre) { each_(&Sequence::scale, ratio, centre); }
    void rotate(float angle, const Point_2D& centre) { each_(&Sequence::rotate, angle, centre); }
    void move_map_coordinates(const Point_2D& by) { each_(&Sequence::move_map_coordinates, by); }
    void move_screen_coordinates(const Point_2D& by) {
        each_(&Sequence::move_screen_coordinates, by);
    }
    void transform(const Point_2D& offset, float angle, float ratio, std::uint8_t alpha, bool move,
                   bool rotate, bool scale, bool alpha_too, const Point_2D& centre) {
        each_(&Sequence::transform, offset, angle, ratio, alpha, move, rotate, scale, alpha_too,
              centre);
    }

    // Of any sequence.
    bool visible() const;
    bool halo_active() const;
    bool scale_dependent() const;
    bool follows_zoom() const;

    // Of the first sequence.
    float screen_scale() const { return is_empty() ? 1 : sequences_[0]->screen_scale(); }
    float orientation() const { return is_empty() ? 0 : sequences_[0]->orientation(); }
    HAL::Orientation_mode orientation_mode() const {
        return is_empty() ? HAL::Orientation_mode{} : sequences_[0]->orientation_mode();
    }

    // Placeholders stay outside.
    void add_to_buffer(const std::shared_ptr<Graphic_buffer>& buffer);
    void remove_from_buffer() { each_(&Sequence::remove_from_buffer); }

    // Puts the sequences of `fresh` in the place of those that depend on the scale, and returns
    // those, for the caller to remove from their buffer. With `transfer`, one that has a
    // counterpart in `fresh` stays and takes over its vertices, and the counterpart leaves `fresh`.
    std::shared_ptr<Multi_sequence> replace_scale_dependent(Multi_sequence& fresh, bool transfer);

private:
    template <class Operation, class... Arguments>
    void each_(Operation operation, const Arguments&... arguments) {
        for (const Sequence_ptr& sequence : sequences_)
            ((*sequence).*operation)(arguments...);
    }

    std::vector<Sequence_ptr> sequences_;
};

using Multi_sequence_ptr = std::shared_ptr<Multi_sequence>;

} // namespace Vorl_runtimecore::Map_renderer
