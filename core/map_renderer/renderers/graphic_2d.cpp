/*
 * Keeps the sequences that draw a graphic in step with its geometry and display settings. A setter
 * stores its value and, if sequences exist, changes them in place; a build applies the stored
 * values to new ones. A build runs through begins_build_(), build_sequences_() and
 * take_sequences_(). It may work on a copy from copy_to_build_from_() while the graphic itself
 * goes on changing, and follow_changes_() then makes up the difference. Sequences have to leave
 * their buffer when they are dropped, which delete_sequences_() sees to.
 */
#include "core/map_renderer/renderers/graphic_2d.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/map_renderer/sequences/multi_sequence.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/text/texture_mosaic.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

std::shared_ptr<Graphic_2D> Graphic_2D::create(Symbol_ptr symbol,
                                               std::shared_ptr<Geometry::Geometry> geometry) {
    auto graphic = std::make_shared<Graphic_2D>(Private_key{});
    graphic->set_symbol(std::move(symbol));
    graphic->set_geometry(std::move(geometry));
    return graphic;
}

// The sequences are not copied, so the copy does not draw through those of the other graphic.
Graphic_2D::Graphic_2D(const Graphic_2D& other)
    : Graphic(other), enable_shared_from_this(), selection_draw_mode_(other.selection_draw_mode_),
      in_time_(other.in_time_) {}

Graphic_2D& Graphic_2D::operator=(const Graphic_2D& other) {
    Graphic::operator=(other);
    selection_draw_mode_ = other.selection_draw_mode_;
    return *this;
}

// Assigning through the base alone would copy just the common part, so another kind of graphic is
// refused.
Graphic_2D& Graphic_2D::operator=(const Graphic& other) {
    if (const auto* same_kind = dynamic_cast<const Graphic_2D*>(&other))
        return *this = *same_kind;
    throw Common::Invalid_argument_exception(
        "Invalid assignment between different class instances.", Common::Library::map_renderer);
}

void Graphic_2D::apply_visibility_(Multi_sequence& sequences) const {
    const bool shows = is_drawn();
    // Text that belongs to the symbol also needs text_visible(); the other sequences follow
    // is_drawn() alone.
    sequences.for_each([&](const Sequence_ptr& sequence) {
        const bool is_text = sequence->type() == Sequence_type::text && sequence->is_symbol_text();
        sequence->set_visible(shows && (text_visible() || !is_text));
    });
}

void Graphic_2D::set_alpha(std::uint8_t alpha) {
    // The value is stored even without sequences, and create_graphic_sequences_() applies it
    // later. An unchanged value touches nothing.
    if (std::exchange(settings_.alpha, alpha) != alpha && sequences_)
        sequences_->apply_alpha(alpha);
}

void Graphic_2D::set_display(const Display& display) {
    const Display former = std::exchange(settings_.display, display);
    if (!sequences_)
        return;
    if (former.visible != display.visible)
        apply_visibility_(*sequences_);
    if (former.draw_index != display.draw_index)
        sequences_->set_z_order(display.draw_index, Multi_sequence::keep_graphic_z,
                                Multi_sequence::keep_sub_z);
}

void Graphic_2D::set_text_visible(bool visible) {
    if (std::exchange(settings_.text_visible, visible) != visible && sequences_)
        apply_visibility_(*sequences_);
}

bool Graphic_2D::is_near(Point_2D location, double distance) const {
    const auto* point = dynamic_cast<const Geometry::Point*>(geometry_.get());
    return point && Point_2D::distance(point->get_xy_unchecked(), location) <= distance;
}

bool Graphic_2D::has_halo_() const {
    return selected() && selection_draw_mode_ == Selection_draw_mode::halo;
}

void Graphic_2D::set_selection_draw_mode(Selection_draw_mode mode) {
    if (std::exchange(selection_draw_mode_, mode) != mode)
        select_with_halo(has_halo_());
}

void Graphic_2D::select_with_halo(bool on) {
    if (sequences_)
        sequences_->set_halo_active(on);
}

bool Graphic_2D::update_for_time_extent_(const Values::Time_extent& extent,
                                         std::string_view start_field, std::string_view end_field,
                                         std::int64_t offset) {
    in_time_ = is_in_time_extent(extent, start_field, end_field, offset);
    if (sequences_)
        apply_visibility_(*sequences_);
    return in_time_;
}

// Gives null if the factory makes nothing. Visibility, halo, alpha and scale are not handed to the
// factory as such, so they are applied to the new sequences afterwards, as the setters do with
// existing ones.
std::shared_ptr<Multi_sequence>
Graphic_2D::create_graphic_sequences_(const Sequence_factory& factory, const Symbol_ptr& symbol,
                                      float angle, Point_2D anchor) const {
    const auto sequences = factory.create(
        symbol, geometry_, {draw_index(), id(), 0},
        float(Geometry::Angle_utils::convert_to_360_range(double(orientation_angle()) + angle)),
        pick_number_, anchor,
        has_halo_() ? Line_connector_mode::connectors_always
                    : Line_connector_mode::connectors_when_needed);
    if (!sequences)
        return nullptr;
    apply_visibility_(*sequences);
    sequences->set_halo_active(has_halo_());
    if (alpha() != 255)
        sequences->apply_alpha(alpha());
    // The scale factor is applied to markers alone. The anchor is converted because sequences
    // count in pixels.
    if (is_of_family(symbol->type(), Symbol_type::marker) && settings_.scale_factor != 1)
        sequences->scale(settings_.scale_factor, anchor * pixels_per_point());
    return sequences;
}

void Graphic_2D::create_or_update_sequences_(const Sequence_factory& factory,
                                             const Symbol_ptr& symbol, float angle,
                                             Point_2D anchor) {
    if (!begins_build_(factory, symbol))
        return;
    // An empty optional means that the build failed, and the old sequences stay. A null pointer
    // inside it means that there is nothing to draw, which take_sequences_() does act on.
    if (auto fresh = build_sequences_(factory, symbol, angle, anchor))
        take_sequences_(factory, std::move(*fresh), *symbol, *this, anchor, false);
}

// A refresh for the scale builds only if there are no sequences yet or if they depend on the
// scale. Without a geometry or symbol, a full build deletes what was drawn before, while a refresh
// leaves it.
bool Graphic_2D::begins_build_(const Sequence_factory& factory, const Symbol_ptr& symbol) {
    const bool is_refresh = factory.mode() == Sequence_factory_mode::scale_dependent_only;
    if (has_geometry_() && symbol)
        return !is_refresh || !sequences_ || scale_dependent_;
    if (!is_refresh)
        delete_sequences_();
    return false;
}

// Takes what a build reads from the graphic itself; the symbol is passed separately. The geometry
// is shared, not cloned, because follow_changes_() compares the pointers to see whether it was
// replaced meanwhile.
Graphic_2D Graphic_2D::copy_to_build_from_() const {
    Graphic_2D copy{Private_key{}};
    copy.settings_ = settings_;
    copy.geometry_ = geometry_;
    copy.selection_draw_mode_ = selection_draw_mode_;
    copy.pick_number_ = pick_number_;
    copy.in_time_ = in_time_;
    return copy;
}

std::optional<std::shared_ptr<Multi_sequence>>
Graphic_2D::build_sequences_(const Sequence_factory& factory, const Symbol_ptr& symbol, float angle,
                             Point_2D anchor) const try {
    return create_graphic_sequences_(factory, symbol, angle, anchor);
} catch (...) {
    Common::report_current_exception("Failed to generate sequences for graphic");
    return std::nullopt;
}

void Graphic_2D::take_sequences_(const Sequence_factory& factory,
                                 std::shared_ptr<Multi_sequence> fresh, const Symbol& symbol,
                                 const Graphic_2D& source, Point_2D anchor, bool is_outdated) {
    if (fresh && &source != this)
        follow_changes_(*fresh, source, anchor, is_outdated);
    if (sequences_ && factory.mode() == Sequence_factory_mode::scale_dependent_only) {
        // An empty set stands in for none, so that the old scale-dependent sequences are still
        // replaced and leave the buffer.
        if (!fresh)
            fresh = Multi_sequence::create();
        const bool transfer = is_of_family(symbol.type(), Symbol_type::fill) ||
                              is_of_family(symbol.type(), Symbol_type::line);
        sequences_->replace_scale_dependent(*fresh, transfer)->remove_from_buffer();
        fresh->add_to_buffer(factory.graphic_buffer());
    } else {
        if (fresh)
            fresh->add_to_buffer(factory.graphic_buffer());
        // Has to come before the two assignments below, because it takes out the old sequences and
        // resets collapsed_.
        delete_sequences_();
        sequences_ = std::move(fresh);
        // Sequences built at a scale of 0 cannot be scaled up to the present factor, as 0 times
        // any ratio stays 0.
        collapsed_ = source.settings_.scale_factor == 0 && settings_.scale_factor != 0;
    }
    scale_dependent_ = sequences_ && sequences_->scale_dependent();
    follows_zoom_ = sequences_ && sequences_->follows_zoom();
}

void Graphic_2D::follow_changes_(Multi_sequence& sequences, const Graphic_2D& source,
                                 Point_2D anchor, bool is_outdated) const {
    const Settings& now = settings_;
    const Settings& then = source.settings_;
    // A geometry is replaced rather than changed in place, so another pointer counts as a move. If
    // the build is outdated, only points still follow by a shift.
    const bool has_moved = geometry_ != source.geometry_ && has_geometry_() &&
                           (!is_outdated || Geometry::Geometry::is_point(geometry_type()));
    const Point_2D offset = has_moved ? geometry_->get_envelope_2D().get_center() -
                                            source.geometry_->get_envelope_2D().get_center()
                                      : Point_2D{};
    // Takes the short way round: from 170 to -170 is a turn by 20, not by -340.
    const float turn =
        float(within_half_turn(double(now.orientation_angle) - then.orientation_angle));
    // A former factor of 0 gives infinity or NaN, and the sequences are then not resized.
    const float ratio = now.scale_factor / then.scale_factor;
    const bool resizes = std::isfinite(ratio) && ratio != 1;
    sequences.transform(offset, turn, ratio, now.alpha, has_moved, turn != 0, resizes,
                        now.alpha != then.alpha, anchor * pixels_per_point());
    if (now.display.draw_index != then.display.draw_index)
        sequences.set_z_order(now.display.draw_index, Multi_sequence::keep_graphic_z,
                              Multi_sequence::keep_sub_z);
    if (is_drawn() != source.is_drawn() || now.text_visible != then.text_visible)
        apply_visibility_(sequences);
    if (has_halo_() != source.has_halo_())
        sequences.set_halo_active(has_halo_());
}

void Graphic_2D::delete_sequences_() {
    if (const auto old = release_sequences_())
        old->remove_from_buffer();
}

std::shared_ptr<Multi_sequence> Graphic_2D::release_sequences_() {
    // These flags describe the sequences and go with them. Whoever calls this takes over the
    // removal from the buffer.
    scale_dependent_ = follows_zoom_ = collapsed_ = false;
    return std::move(sequences_);
}

bool Graphic_2D::has_placeholder_sequence_for_(const Common::Fixed_128& key) const {
    return sequences_ && sequences_->has_placeholder_for(key);
}

bool Graphic_2D::draws_from_outdated_atlas_() const {
    return sequences_ &&
           std::ranges::any_of(sequences_->sequences(), [](const Sequence_ptr& sequence) {
               return sequence->mosaic() && sequence->mosaic()->is_outdated();
           });
}

// The connector mode is chosen at build time by whether there is a halo, so for lines and areas
// switching the halo in place may not be enough.
bool Graphic_2D::need_sequence_refresh_for_halo_() const {
    return sequences_ &&
           (sequences_->find(Sequence_type::line) || sequences_->find(Sequence_type::area));
}

// Does more than compute: it moves the geometry so that the centre of its envelope lies at the
// target, and returns the shift. A centre at (5, 5) and a target of (8, 5) give (3, 0). Without a
// geometry, or for kinds other than points and multi-vertex ones, it returns nothing and moves
// nothing.
std::optional<Geometry::Point_2D> Graphic_2D::get_relative_location_(Point_2D target) {
    const Geometry::Geometry_type type = geometry_type();
    if (!has_geometry_() ||
        !(Geometry::Geometry::is_point(type) || Geometry::Geometry::is_multi_vertex(type)))
        return std::nullopt;
    Geometry::Envelope_2D box;
    geometry_->query_loose_envelope(box);
    const Point_2D offset = target - box.get_center();
    // Moved as a clone because others may share the old geometry, a copy under build among them.
    std::shared_ptr<Geometry::Geometry> moved = geometry_->clone();
    moved->apply_transformation(Geometry::Transformation_2D{1, 0, offset.x, 0, 1, offset.y});
    geometry_ = std::move(moved);
    return offset;
}

bool Graphic_2D::move_to_(Point_2D target) {
    const std::optional<Point_2D> offset = get_relative_location_(target);
    if (!offset || offset->norm(0) <= Geometry::double_epsilon)
        return false;
    if (sequences_)
        sequences_->move_map_coordinates(*offset);
    return true;
}

bool Graphic_2D::set_symbol_offset_(Point_2D offset) {
    auto* marker = dynamic_cast<Marker_symbol*>(symbol().get());
    if (!has_geometry_() || !marker)
        return false;
    // Worked out before set_offset() overwrites the old offset, since the sequences are moved by
    // the difference.
    const Point_2D step = offset - Point_2D{marker->xoffset(), marker->yoffset()};
    if (step.norm(0) <= 1e-6)
        return false;
    marker->set_offset(float(offset.x), float(offset.y));
    if (sequences_)
        sequences_->move_screen_coordinates(step * pixels_per_point());
    return true;
}

float Graphic_2D::turn_to_(float angle) {
    const float before = std::exchange(settings_.orientation_angle, float(within_half_turn(angle)));
    return float(within_half_turn(double(settings_.orientation_angle) - before));
}

// Returns what to multiply the present size by: from 0.5 to 2 it is 4. Leaving 0 would take an
// infinite ratio, so this returns 1 and, if there are sequences, sets collapsed_.
float Graphic_2D::resize_to_(float factor) {
    const float ratio = factor / std::exchange(settings_.scale_factor, factor);
    if (std::isfinite(ratio))
        return ratio;
    collapsed_ |= sequences_ && factor != 0;
    return 1;
}

bool Graphic_2D::rotate_(float angle, Point_2D anchor) {
    if (!has_geometry_())
        return false;
    // The angle is stored in the first part of the if, so it is kept even without sequences and
    // used by the next build.
    if (const float step = turn_to_(angle); sequences_)
        sequences_->rotate(step, anchor * pixels_per_point());
    return true;
}

bool Graphic_2D::scale_(float factor, Point_2D anchor) {
    if (!has_geometry_())
        return false;
    if (const float ratio = resize_to_(factor); sequences_)
        sequences_->scale(ratio, anchor * pixels_per_point());
    return true;
}

bool Graphic_2D::set_graphic_alpha_(std::uint8_t alpha) {
    if (has_geometry_())
        set_alpha(alpha);
    return has_geometry_();
}

// Applies several changes to the sequences in one call. Unlike rotate_() and scale_(), it stores
// nothing if there are no sequences.
bool Graphic_2D::transform_(const Transform_info& info, Point_2D anchor) {
    if (!has_geometry_() || !sequences_)
        return false;
    const bool moves = info.flags & Transform_info::move;
    const bool turns = info.flags & Transform_info::rotate;
    const bool resizes = info.flags & Transform_info::resize;
    const bool fades = info.flags & Transform_info::fade;
    // Comes first, so that a geometry which cannot be moved leaves the alpha, angle and scale
    // untouched. Without a move the shift is zero.
    const std::optional<Point_2D> offset = moves ? get_relative_location_(info.target) : Point_2D{};
    if (!offset)
        return false;
    if (fades)
        settings_.alpha = info.alpha;
    sequences_->transform(*offset, turns ? turn_to_(info.angle) : 0,
                          resizes ? resize_to_(info.scale) : 1, settings_.alpha, moves, turns,
                          resizes, fades, anchor * pixels_per_point());
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
