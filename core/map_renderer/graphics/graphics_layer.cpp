/*
 * Draws a container's graphics by giving each one sequences, and decides for each change whether
 * these must be rebuilt or a redraw will do. Changes arrive through on_graphic_changed_ and
 * departures through on_graphic_leaving_, both with the container's lock held; the public setters
 * take that lock and then end in the same hooks or in set_dirty. Sequences are rebuilt when the
 * symbol, the cut at the world's edge or the turn to north changes, while simple moves and fades
 * act on those that exist. State shared with drawing is under frame_mutex_, which is taken after
 * the container's lock where both are needed.
 */
#include "core/map_renderer/graphics/graphics_layer.h"

#include "core/common/exception.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/sequences/multi_sequence.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/north.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Its sequences are cut there, so they cannot just be moved.
bool lies_over_edge(const Graphic_2D& graphic,
                    const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    if (graphic.geometry_type() == Geometry::Geometry::GEOMETRY_POINT ||
        is_null_or_empty(graphic.geometry()) || !reference || !reference->is_pannable())
        return false;
    // Touching the edge is not crossing it: in a world from -180 to 180, a box from 170 to 190
    // lies over the edge, and one from 170 to 180 does not.
    const Geometry::Envelope_2D box = graphic.geometry()->get_envelope_2D();
    const Geometry::Envelope_2D world = reference->get_pannable_extent();
    return box.xmin < world.xmin || box.xmax > world.xmax;
}

} // namespace

std::shared_ptr<Graphics_layer>
Graphics_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback,
                       Graphic_buffer_update_mode mode) {
    return std::make_shared<Graphics_layer>(Private_key{}, std::move(callback), mode);
}

// With these rules, tracks are built even while the layer is not time aware, hidden graphics do
// not count as observations, and the engine gets 0 in place of each draw index.
Graphics_layer::Graphics_layer(Private_key,
                               std::shared_ptr<Spatial_reference_status_callback> callback,
                               Graphic_buffer_update_mode mode)
    : Layer_2D(std::move(callback), Type::unknown),
      Graphics_container({.has_strict_selection = false,
                          .keeps_selection_on_replacing = false,
                          .tracks_need_time_awareness = false,
                          .tracks_follow_drawing = false}),
      buffer_update_mode_(mode) {}

void Graphics_layer::on_graphic_changed_(const Graphic_2D_ptr& graphic, Change change) {
    // Track lines arrive as a change of look and not as entered, so they take no number here.
    if (change == Change::entered)
        take_pick_number_(*graphic);
    graphic->set_selection_draw_mode(selection_symbol_ ? Graphic::Selection_draw_mode::symbol
                                                       : Graphic::Selection_draw_mode::halo);
    // A halo can be switched on the existing sequences. With a selection symbol, selecting changes
    // the symbol that is drawn, and so the sequences have to be built again.
    const bool only_glows = change == Change::selection && !selection_symbol_ &&
                            !graphic->need_sequence_refresh_for_halo_();
    if (only_glows)
        graphic->select_with_halo(graphic->selected());
    if (only_glows || change == Change::display)
        set_dirty();
    else
        create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
}

void Graphics_layer::on_graphic_leaving_(Graphic_2D& graphic, const Graphic_2D_ptr& successor) {
    const int id = graphic.id();
    clear_pending_sequence_update_(id);
    if (const std::uint32_t number = graphic.pick_number()) {
        // The slot is set to -1 before the number is free again, so until its next use it does not
        // lead to the id of a graphic that has left.
        ids_by_pick_number_[number] = -1;
        free_pick_numbers_.push_back(number);
        graphic.set_pick_number_(0);
    }
    // With asynchronous updates the sequences are only queued here, and the queue keeps them
    // alive; otherwise they leave the buffer at once.
    if (auto shown = graphic.release_sequences_(); shown && asynchronous_updates_) {
        removed_.push_back(std::move(shown));
        has_removed_ = true;
        note_pending_updates_();
    } else if (shown) {
        shown->remove_from_buffer();
        set_dirty();
    }
    // A successor enters next, so a container that is empty just between the two keeps its reach.
    if (graphics_.empty() && !successor) {
        const std::lock_guard lock(frame_mutex_);
        frame_.symbol_reach = 0;
    }
}

// Ids never repeat and so outgrow the 24 bits that the GPU can pick; these numbers are used again.
void Graphics_layer::take_pick_number_(Graphic_2D& graphic) {
    constexpr std::size_t number_count = 0xFFFFFF;
    // The table grows by one slot when no number is free, and the new number is the old size.
    // Growth stops at 16,777,215 slots, so the highest number is 16,777,214. After that a graphic
    // goes without a number until another one leaves.
    if (free_pick_numbers_.empty() && ids_by_pick_number_.size() < number_count) {
        free_pick_numbers_.push_back(std::uint32_t(ids_by_pick_number_.size()));
        ids_by_pick_number_.emplace_back();
    }
    if (free_pick_numbers_.empty())
        return;
    graphic.set_pick_number_(free_pick_numbers_.back());
    ids_by_pick_number_[free_pick_numbers_.back()] = graphic.id();
    free_pick_numbers_.pop_back();
}

void Graphics_layer::on_all_looks_changed_() {
    for_each_drawn_([this](const Graphic_2D_ptr& graphic) {
        create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
    });
    // The label methods read this pointer under frame_mutex_ alone, so they need not wait for the
    // container's lock. It becomes null if the renderer does not control labels.
    const std::lock_guard lock(frame_mutex_);
    renderer_labels_ = std::dynamic_pointer_cast<Label_visibility_control>(renderer_);
}

// Points and multi-vertex geometries are shifted along with their sequences where possible; other
// kinds are moved by the base class and always built again.
void Graphics_layer::move_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target) {
    const auto type = graphic->geometry_type();
    if (Geometry::Geometry::is_point(type) || Geometry::Geometry::is_multi_vertex(type)) {
        const Geometry::Point_2D start = graphic->geometry()->get_envelope_2D().get_center();
        // Both this and the start must be read before the move. A polygon from 170 to 190 that is
        // centred on 100 then spans 90 to 110 and crosses nothing, but its sequences are still
        // cut, so they must be rebuilt.
        const bool was_cut = lies_over_edge(*graphic, sequence_reference_);
        graphic->move_to_(target);
        const Symbol_ptr symbol = markers_count_from_north_ ? look_of_(graphic).symbol : nullptr;
        // North can lie in another direction at the target, and a marker that counts from it then
        // needs a new angle, which moving its sequences does not give.
        const bool turns =
            symbol && counts_from_north(*symbol) &&
            turn_to_north(map_reference(), start) != turn_to_north(map_reference(), target);
        if (turns || was_cut || lies_over_edge(*graphic, sequence_reference_))
            on_graphic_changed_(graphic, Change::look);
        return;
    }
    Graphics_container::move_graphic_(graphic, target);
    on_graphic_changed_(graphic, Change::look);
}

// The selection symbol replaces the graphic's symbol, but the renderer's rotation still applies to
// it.
Graphics_container::Look Graphics_layer::look_of_(const Graphic_2D_ptr& graphic) const {
    return {graphic->selected() && selection_symbol_ ? selection_symbol_ : symbol_for_(graphic),
            renderer_ ? renderer_->evaluate_rotation_expression(graphic) : 0};
}

Geometry::Point_2D Graphics_layer::transformation_anchor_(const Symbol_ptr& symbol) const {
    const auto* marker = dynamic_cast<const Marker_symbol*>(symbol.get());
    if (!marker || marker_anchor_mode_ != Marker_transformation_anchor::symbol_offset)
        return {0, 0};
    return {marker->xoffset(), marker->yoffset()};
}

void Graphics_layer::remove_graphic(int id) {
    // Tested ahead of the base class, so that an unknown id is reported as an internal error and
    // not as an invalid argument. The plural remove_graphics is not virtual and does not pass
    // through here.
    if (!has_graphic(id))
        throw Common::Internal_error_exception("Invalid graphic ID!",
                                               Common::Library::map_renderer);
    Graphics_container::remove_graphic(id);
}

Symbol_type Graphics_layer::symbol_type(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->symbol_type();
}

// For a selected graphic this gives the selection symbol, if there is one, because it asks for the
// look that is drawn.
Symbol_ptr Graphics_layer::query_symbol(int id) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr graphic = get_graphic_by_id_(id);
    const Symbol_ptr symbol = look_of_(graphic).symbol;
    bind_symbol_resources_(*graphic, symbol);
    return symbol;
}

float Graphics_layer::get_graphic_rotation(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->orientation_angle();
}

// The flag tells transform_graphic which member counts; it also takes the lock, so none may be
// held here.
void Graphics_layer::rotate_graphic(int id, float angle) {
    transform_graphic(id, {.angle = angle, .flags = Transform_info::rotate});
}

void Graphics_layer::scale_graphic(int id, float factor) {
    transform_graphic(id, {.scale = factor, .flags = Transform_info::resize});
}

void Graphics_layer::transform_graphic(int id, const Transform_info& info) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    const Geometry::Point_2D anchor = transformation_anchor_(look_of_(graphic).symbol);
    const bool moves = info.flags & Transform_info::move;
    // Has to be read before the transformation, which overwrites the position. Without a move the
    // cut cannot change through the target, so the test is skipped.
    const bool was_cut = moves && lies_over_edge(*graphic, sequence_reference_);
    if (graphic->sequences()) {
        graphic->transform_(info, anchor);
    } else { // the values are kept for the sequences to come
        if (moves)
            graphic->move_to_(info.target);
        if (info.flags & Transform_info::rotate)
            graphic->rotate_(info.angle, anchor);
        if (info.flags & Transform_info::resize)
            graphic->scale_(info.scale, anchor);
        if (info.flags & Transform_info::fade)
            graphic->set_graphic_alpha_(info.alpha);
    }
    const bool is_cut_anew = was_cut || (moves && lies_over_edge(*graphic, sequence_reference_));
    // Shifted sequences cannot be cut or joined at the edge, and collapsed ones cannot be reused,
    // so these cases are built again. For the rest a redraw is enough.
    on_graphic_changed_(graphic, is_cut_anew || graphic->has_collapsed_sequences_()
                                     ? Change::look
                                     : Change::display);
    graphic_updated_(id);
}

void Graphics_layer::set_graphic_alpha(int id, std::uint8_t alpha) {
    const std::lock_guard lock(mutex_);
    // Redraws if the alpha was taken over, but does not tell the listeners, unlike
    // transform_graphic.
    if (get_graphic_by_id_(id)->set_graphic_alpha_(alpha))
        set_dirty();
}

std::uint8_t Graphics_layer::set_graphic_alpha_delta(int id, int delta) {
    const std::lock_guard lock(mutex_);
    Graphic_2D& graphic = *get_graphic_by_id_(id);
    // The sum is made in 64 bits so that an extreme delta cannot overflow. An alpha of 200 with a
    // delta of 100 gives 300 and is cut to 255; 40 with -100 gives -60 and becomes 0.
    const auto alpha =
        std::uint8_t(std::clamp<std::int64_t>(std::int64_t{delta} + graphic.alpha(), 0, 255));
    if (alpha != graphic.alpha() && graphic.set_graphic_alpha_(alpha))
        set_dirty();
    return alpha;
}

Geometry::Point_2D Graphics_layer::get_graphic_symbol_offset(int id) const {
    const std::lock_guard lock(mutex_);
    const auto* marker = dynamic_cast<const Marker_symbol*>(get_graphic_by_id_(id)->symbol().get());
    // Also reached when the graphic has no symbol, since the cast of null is null. NaN is not
    // equal to itself, so callers have to test for it with isnan.
    if (!marker)
        return {Geometry::quiet_nan, Geometry::quiet_nan};
    return {marker->xoffset(), marker->yoffset()};
}

void Graphics_layer::set_graphic_symbol_offset(int id, Geometry::Point_2D offset) {
    const std::lock_guard lock(mutex_);
    if (get_graphic_by_id_(id)->set_symbol_offset_(offset))
        set_dirty();
    graphic_updated_(id);
}

void Graphics_layer::set_graphic_symbol_text(int id, const std::string& text) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    auto* symbol = dynamic_cast<Text_symbol*>(graphic->symbol().get());
    // Another kind of symbol, or the same text, ends the call silently: nothing is rebuilt and no
    // listener is called.
    if (!symbol || symbol->text() == text)
        return;
    symbol->set_text(text);
    on_graphic_changed_(graphic, Change::look);
    graphic_updated_(id);
}

void Graphics_layer::set_marker_anchor_mode(Marker_transformation_anchor mode) {
    const std::lock_guard lock(mutex_);
    // Setting the same mode again costs nothing; a real change rebuilds the sequences of all that
    // is drawn.
    if (std::exchange(marker_anchor_mode_, mode) != mode)
        on_all_looks_changed_();
}

void Graphics_layer::regenerate_graphics() {
    const std::lock_guard lock(mutex_);
    on_all_looks_changed_();
}

// Returns a shared pointer, so the control stays alive for the caller even if the renderer is
// replaced once the lock is released.
std::shared_ptr<Label_visibility_control> Graphics_layer::renderer_label_control_() const {
    const std::lock_guard lock(frame_mutex_);
    return renderer_labels_;
}

bool Graphics_layer::labels_visible() const {
    const auto control = renderer_label_control_();
    // The qualified name calls the layer's own setting in the base class; without it the method
    // would call itself.
    return control ? control->labels_visible() : Label_visibility_control::labels_visible();
}

double Graphics_layer::min_label_scale() const {
    const auto control = renderer_label_control_();
    return control ? control->min_label_scale() : Label_visibility_control::min_label_scale();
}

double Graphics_layer::max_label_scale() const {
    const auto control = renderer_label_control_();
    return control ? control->max_label_scale() : Label_visibility_control::max_label_scale();
}

// While the renderer controls labels, the value goes to it and the layer's own setting is left
// alone. That setting counts again once a renderer without such control is in place. The two scale
// setters work alike.
void Graphics_layer::set_labels_visible(bool visible) {
    if (const auto control = renderer_label_control_())
        control->set_labels_visible(visible);
    else
        Label_visibility_control::set_labels_visible(visible);
}

void Graphics_layer::set_min_label_scale(double scale) {
    if (const auto control = renderer_label_control_())
        control->set_min_label_scale(scale);
    else
        Label_visibility_control::set_min_label_scale(scale);
}

void Graphics_layer::set_max_label_scale(double scale) {
    if (const auto control = renderer_label_control_())
        control->set_max_label_scale(scale);
    else
        Label_visibility_control::set_max_label_scale(scale);
}

} // namespace Vorl_runtimecore::Map_renderer
