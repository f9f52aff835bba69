/*
 * Holds the vertices and properties of one drawable part and changes them while a graphic buffer
 * may be reading them. Vertices are appended only while the sequence is in no buffer. Later
 * changes take a Content_lock, alter the members under the buffer's mutex and then report whether
 * content, properties or both have changed. Rotating, scaling, moving and fading all pass through
 * change_vertices_, which compares the draw state before and after, because new vertices can alter
 * it too.
 */
#include "core/map_renderer/sequences/sequence.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/geometry/model/geometry.h"
#include "core/map_renderer/sequences/graphic_buffer.h"
#include "core/map_renderer/text/texture_mosaic.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

// This lock keeps the sequence's buffer, if it is in one, from reading it for a scope, and tells
// that buffer what has changed.
class Sequence::Content_lock {
public:
    explicit Content_lock(const Sequence& sequence)
        : sequence_(sequence), buffer_(sequence.in_buffer_ ? sequence.buffer_.lock() : nullptr) {
        if (buffer_)
            lock_ = std::unique_lock(buffer_->mutex_);
        // in_buffer_ and buffer_ only tell which mutex to take. Whether the sequence really is a
        // member is read from the placement, which that mutex guards.
        is_member_ = buffer_ && sequence.placement_.buffer == buffer_.get();
    }

    // Null unless the sequence is in one.
    Graphic_buffer* buffer() const { return is_member_ ? buffer_.get() : nullptr; }

    void properties_changed() const {
        if (is_member_)
            buffer_->on_sequence_properties_changed_(sequence_);
    }

    void content_changed(Sequence& sequence, Vertex_data_change_flags flags) const {
        if (is_member_)
            buffer_->on_sequence_content_changed_(sequence, flags);
    }

private:
    const Sequence& sequence_;
    // The shared pointer keeps the buffer alive for the scope. It must stay declared before lock_,
    // so that the mutex is released before the buffer can be destroyed.
    const std::shared_ptr<Graphic_buffer> buffer_;
    std::unique_lock<std::mutex> lock_;
    bool is_member_;
};

std::pair<int, int> world_copies_between(double west, double east, double world_width) {
    constexpr double most_copies = 256;
    if (!(world_width > 0))
        return {0, 0};
    // The comparisons are negated so that NaN throws as well. For a world 360 wide, the geometry
    // may span less than 92160 units.
    if (!(std::max(-west, east) < world_width * 1e6 && east - west < world_width * most_copies))
        throw Common::Internal_error_exception("The geometry spans too many copies of the world",
                                               Common::Library::map_renderer);
    const int first = world_index_of(west, world_width);
    // Mirroring the eastern end makes a seam there belong to the copy before it, so a box that
    // merely touches the seam does not reach the next copy.
    const int last = -world_index_of(-east, world_width);
    if (first <= last)
        return {first, last};
    // Here first is greater than last, so for a seam in the east the last is nearer to copy 0, and
    // for one in the west the first.
    const int nearer = west > 0 ? last : first; // the interval is a point on a seam
    return {nearer, nearer};
}

Sequence::Sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color,
                   std::size_t capacity)
    : mosaic_(std::move(atlas)), vertex_list_(setting.local_origin, capacity, setting.indexed),
      world_width_(setting.world_width), z_order_(setting.z_order), pick_id_(setting.pick_id),
      base_alpha_(color.alpha) {}

Geometry::Point_2D Sequence::calc_local_origin(const Geometry::Geometry* geometry,
                                               double world_width) {
    if (!geometry)
        return {Geometry::quiet_nan, Geometry::quiet_nan};
    const Point_2D centre = geometry->get_envelope_2D().get_center();
    return {normalize_x(centre.x, world_width), centre.y};
}

Geometry::Point_2D Sequence::normalize_relative_(const Point_2D& point) const {
    return Point_2D{normalize_x(point.x, world_width_), point.y} - vertex_list_.origin();
}

Sequence::Draw_state Sequence::draw_state() const {
    const bool has_one_color = type() == Sequence_type::area || is_soft_edge_;
    const std::span<const Sequence_vertex> vertices = vertex_list_.vertices();
    // With one colour throughout, the first vertex speaks for all. Other sequences, such as lines,
    // are not taken for opaque even at full alpha.
    const bool is_opaque =
        has_one_color && !vertices.empty() && vertices.front().color.alpha == 255;
    // The stroke number runs from 1 to 251 and then starts again. A fill at sub_z 4 gets 5, and so
    // does its soft edge at sub_z 5, because the flag subtracts one.
    return {mosaic_,
            vertex_attributes_format(),
            orientation_mode_,
            orientation_,
            tile_size_,
            nearest_optimizable(),
            halo() && mosaic_ && mosaic_->has_halos(),
            tints_once_ && !is_opaque ? 1 + (z_order_.sub_z - is_soft_edge_) % 251 : 0};
}

void Sequence::check_open_() const {
    if (in_buffer_.load(std::memory_order_relaxed))
        throw Common::Internal_error_exception("Sequence is closed for incremental update",
                                               Common::Library::map_renderer);
}

std::uint32_t Sequence::append_unique_vertex(Point_2D relative, Point_2D offset, double s, double t,
                                             Color_RGBA color, std::uint32_t opacity_step) {
    check_open_();
    // The last field packs the low 24 bits of the pick id with the opacity step above them: id 5
    // and step 2 give 0x02000005.
    return vertex_list_.append_unique_vertex({relative, float(offset.x), float(offset.y), float(s),
                                              float(t), color,
                                              (pick_id_ & 0xFFFFFF) | opacity_step << 24});
}

void Sequence::append_shared_vertex(std::uint32_t number) {
    check_open_();
    vertex_list_.append_shared_vertex(number);
}

void Sequence::change_property_(bool& property, bool value) {
    if (property == value)
        return;
    // The buffer may be reading the property for a drawing, so it is written only under the lock.
    // The comparison above needs none, since only the owner writes.
    const Content_lock lock(*this);
    property = value;
    lock.properties_changed();
}

void Sequence::set_orientation(HAL::Orientation_mode mode, float angle) {
    // The angle is compared with the stored one, so tiny steps add up until they count. Full turns
    // are not removed: 0 and 360 are different.
    if (mode == orientation_mode_ && std::abs(angle - orientation_) <= 1e-6f)
        return;
    const Content_lock lock(*this);
    orientation_mode_ = mode;
    orientation_ = angle;
    lock.properties_changed();
}

void Sequence::change_z_order(const Sequence_z_order& z_order) {
    if (z_order == z_order_)
        return;
    const Content_lock lock(*this);
    // The buffer makes the change itself, and at this point the sequence still has its old place
    // in the order.
    if (Graphic_buffer* buffer = lock.buffer())
        buffer->change_sequence_z_order_(*this, z_order);
    else
        z_order_ = z_order;
}

template <class Change>
void Sequence::change_vertices_(Change change) {
    // The mutex is not recursive, so the change must not call anything that takes a Content_lock
    // on this sequence. It must also keep the number of vertices, as they are reported as
    // rewritten in place.
    const Content_lock lock(*this);
    const Draw_state before = draw_state();
    change();
    lock.content_changed(*this, Vertex_data_change_flags::vertex_data);
    if (draw_state() != before)
        lock.properties_changed();
}

void Sequence::transform(const Point_2D& offset, float angle, float ratio, std::uint8_t alpha,
                         bool move, bool rotate, bool scale, bool alpha_too,
                         const Point_2D& centre) {
    // Only in the point format are the offsets free to turn and grow, so the other formats ignore
    // both requests. If nothing else was asked for, no lock is taken.
    if (vertex_attributes_format() != HAL::Vertex_attributes_format::point)
        rotate = scale = false;
    if (!(move || rotate || scale || alpha_too))
        return;
    change_vertices_([&] {
        if (move) { // what crosses the antimeridian comes back on the other side
            const Point_2D origin = vertex_list_.origin() + offset;
            vertex_list_.set_origin({normalize_x(origin.x, world_width_), origin.y});
        }
        // This starts from the base alpha and not from the current one, so repeated calls do not
        // compound: base 200 with alpha 128 gives 100 each time.
        if (alpha_too)
            vertex_list_.set_alpha(std::uint8_t(base_alpha_ * alpha / 255));
        if (rotate)
            vertex_list_.rotate_delta(angle, centre);
        if (scale)
            vertex_list_.scale_by_ratio(ratio, centre);
        // This runs once, after both steps, and before change_vertices_ compares draw states, so
        // that a change of nearest_optimizable is noticed.
        if (rotate || scale)
            on_offsets_changed_();
    });
}

void Sequence::apply_alpha(std::uint8_t alpha) {
    transform({}, 0, 1, alpha, false, false, false, true, {});
}

void Sequence::scale(float ratio, const Point_2D& centre) {
    // The alpha of 0 is not applied, because its flag is false.
    transform({}, 0, ratio, 0, false, false, true, false, centre);
}

void Sequence::rotate(float angle, const Point_2D& centre) {
    transform({}, angle, 1, 0, false, true, false, false, centre);
}

void Sequence::move_map_coordinates(const Point_2D& offset) {
    transform(offset, 0, 1, 0, true, false, false, false, {});
}

void Sequence::move_screen_coordinates(const Point_2D& offset) {
    // A shift leaves the differences between offsets as they were, and those are what
    // Point_sequence judges by, so on_offsets_changed_ is not called.
    change_vertices_([&] { vertex_list_.move_offsets(offset); });
}

// The atlas comes along: texture coordinates mean nothing in another.
void Sequence::transfer_vertices(Sequence& other) {
    if (&other == this)
        return;
    // This throws before anything has changed, so a refused transfer leaves both sequences as they
    // were.
    other.check_open_();
    Sequence_vertex_list& fresh = other.vertex_list_;
    // This must be found out before the exchange below empties the other list. Equal counts and
    // indices let the buffer rewrite the vertices where they are; otherwise it is told that the
    // layout has changed.
    const bool keeps_layout = mosaic_ == other.mosaic_ &&
                              fresh.vertices().size() == vertex_list_.vertices().size() &&
                              std::ranges::equal(fresh.indices(), vertex_list_.indices());
    const Content_lock lock(*this);
    const Draw_state before = draw_state();
    vertex_list_ = std::exchange(fresh, {fresh.origin(), 0, fresh.is_indexed()});
    mosaic_ = other.mosaic_;
    world_width_ = other.world_width_;
    tile_size_ = other.tile_size_;
    tints_once_ = other.tints_once_;
    is_soft_edge_ = other.is_soft_edge_;
    base_alpha_ = other.base_alpha_;
    scale_dependent_ = other.scale_dependent_;
    follows_zoom_ = other.follows_zoom_;
    // The hook reads the new vertices and may change what draw_state returns, so it belongs after
    // the exchange and before the comparison.
    on_vertices_taken_(other);
    lock.content_changed(*this, keeps_layout ? Vertex_data_change_flags::vertex_data
                                             : Vertex_data_change_flags::layout);
    if (draw_state() != before)
        lock.properties_changed();
}

void Sequence::add_to_buffer(const std::shared_ptr<Graphic_buffer>& buffer) {
    if (!buffer)
        throw Common::Null_ptr_exception("A sequence cannot be added to no buffer",
                                         Common::Library::map_renderer);
    if (vertex_list_.is_indexed() != buffer->uses_index_buffer())
        throw Common::Invalid_argument_exception(
            "Sequence index buffer usage does not match Graphic buffer usage",
            Common::Library::map_renderer);
    if (in_buffer_)
        Common::report("Already in buffer");
    buffer->add_to_buffer(shared_from_this());
}

void Sequence::remove_from_buffer() {
    // If the buffer no longer exists, only the flag is left to clear. Once it is cleared, vertices
    // can be appended again.
    if (const auto buffer = in_buffer_ ? buffer_.lock() : nullptr)
        buffer->remove_from_buffer(shared_from_this());
    in_buffer_ = false;
}

} // namespace Vorl_runtimecore::Map_renderer
