// How a Label_layer shows, hides and animates its graphics.

#include "core/common/background_task.h"
#include "core/geometry/model/point.h"
#include "core/labeling/model/label_class.h"
#include "core/map_renderer/labels/label_layer.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/text/label_layout.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Null unless the class has a text symbol.
std::shared_ptr<Text_symbol> build_text_symbol(const std::string& text,
                                               const Labeling::Label_class& label_class,
                                               const Labeling::Render_position& position) {
    const auto* pattern =
        dynamic_cast<const Label_text_symbol_impl*>(label_class.get_label_symbol().get());
    if (!pattern || !pattern->symbol())
        return nullptr;
    // Each label has a symbol of its own, because the text, offset and layout set below belong to
    // one label while the class's pattern serves many.
    const auto symbol = std::make_shared<Texture_font_symbol>(*pattern->symbol());
    symbol->set_font_info(pattern->font_as_measured());
    symbol->set_text(text);
    symbol->set_alignment(position.align_to_map ? Marker_angle_alignment::map
                                                : Marker_angle_alignment::screen);
    symbol->set_angle(0);
    const Geometry::Point_2D offset = position.offset / coarse_pixels_per_point();
    symbol->set_offset(float(offset.x), float(offset.y));
    symbol->set_has_halo(false);
    if (position.uses_exact_positioning())
        symbol->set_layout_object(
            Label_layout::create(position.grapheme_metrics, position.grapheme_positions));
    return symbol;
}

} // namespace

// Edits run under the lock and end in settle_label_(), so a caller sets fields and need not work
// out whether the label now shows or has to be animated. An id without a state or a graphic is
// passed over, as when the label has already gone.
template <class Edit>
void Label_layer::change_label_(int id, const Edit& change) {
    const std::lock_guard lock(mutex_);
    const auto found = states_.find(id);
    const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id);
    if (found == states_.end() || !graphic)
        return;
    change(graphic, found->second);
    settle_label_(id, found->second);
}

// Whether it shows follows from the engine's word and the scale, whichever has changed.
void Label_layer::settle_label_(int id, Label_state& state) {
    track_nearest_scale_thresholds_(state.min_scale);
    track_nearest_scale_thresholds_(state.max_scale);
    state.set_shown(!state.hidden_on_request && state.is_in_scale_range(scale_), fade_frames_);
    // A label removed before its first step has a presence of 0 and nothing left to animate. It is
    // queued all the same because it is gone, as step_label_() is what erases its state and hands
    // its graphic over for removal.
    if (state.is_animating() || state.is_gone()) {
        animating_.insert(id);
        has_animations_ = true;
    }
}

// At a scale of 5000, limits of 1000 and 20000 become the lower and the upper threshold, and one
// of 50000 then changes nothing. A limit equal to the scale becomes both, so the next
// follow_scale_() walks through the labels again. With a positive scale, limits of 0 or less do
// not count.
void Label_layer::track_nearest_scale_thresholds_(double threshold) {
    const double scale = scale_;
    if (threshold <= scale && threshold > lower_threshold_)
        lower_threshold_ = threshold;
    if (threshold >= scale && threshold < upper_threshold_)
        upper_threshold_ = threshold;
}

// While the scale stays strictly between the thresholds no label can cross a limit, so the call
// ends without the lock. Otherwise both thresholds are opened wide and settle_label_() narrows
// them again. That reads `scale_`, which therefore has to hold the new scale already.
void Label_layer::follow_scale_(double scale) {
    if (scale > lower_threshold_ && scale < upper_threshold_)
        return;
    const std::lock_guard lock(mutex_);
    lower_threshold_ = 0;
    upper_threshold_ = Geometry::positive_infinity;
    for (auto& [id, state] : states_) {
        // Its limits need no watching: set_graphic_visibility() settles the label when it may show
        // again, and takes them in then.
        if (state.hidden_on_request)
            continue;
        settle_label_(id, state);
        state.follow_zoom(scale);
        if (const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id))
            graphic->set_alpha(state.alpha()); // before the next frame
    }
}

int Label_layer::add_label_(const Graphic_ptr& graphic, const Label_state& state) {
    // The graphic stays unseen until its alpha is raised later, even with no fade frames. A label
    // added outside its scale range is marked as not shown while its presence is still 0, so it
    // does not flash up.
    graphic->set_alpha(0);
    const int id = Graphics_layer::add_graphic(graphic);
    const std::lock_guard lock(mutex_);
    settle_label_(id, states_.emplace(id, state).first->second);
    return id;
}

int Label_layer::add_graphic(const Graphic_ptr& graphic) {
    // The graphic's own alpha becomes the opacity to which it fades in, so an alpha of 51 gives
    // 0.2.
    return graphic ? add_label_(graphic, {graphic->alpha() / 255.0, fade_frames_}) : -1;
}

int Label_layer::add_graphic_label(const std::string& text,
                                   const Labeling::Label_class& label_class,
                                   const Labeling::Render_position& position) {
    const auto symbol = build_text_symbol(text, label_class, position);
    if (!symbol)
        return -1;
    const auto graphic =
        Graphic_2D::create(symbol, std::make_shared<Geometry::Point>(position.feature_anchor.x,
                                                                     position.feature_anchor.y));
    if (!position.uses_exact_positioning())
        graphic->rotate_(float(position.get_angle_deg()), {0, 0});
    Label_state state(position.opacity, fade_frames_);
    // The limits have to be set before add_label_(), which settles the label by them.
    state.min_scale = position.minscale;
    state.max_scale = position.maxscale;
    return add_label_(graphic, state);
}

// The graphic stays until it has faded out: leave() marks the label, settle_label_() queues it,
// and a later step_animation_() removes it.
void Label_layer::remove_graphic(int id) {
    change_label_(id,
                  [&](const Graphic_2D_ptr&, Label_state& state) { state.leave(fade_frames_); });
}

bool Label_layer::is_graphic_visible(int id) const {
    const std::lock_guard lock(mutex_);
    const auto found = states_.find(id);
    return found != states_.end() && found->second.is_shown();
}

void Label_layer::set_graphic_visibility(int id, bool visible) {
    change_label_(
        id, [&](const Graphic_2D_ptr&, Label_state& state) { state.hidden_on_request = !visible; });
}

void Label_layer::set_graphic_label_minscale(int id, double scale) {
    change_label_(id, [&](const Graphic_2D_ptr&, Label_state& state) { state.min_scale = scale; });
}

void Label_layer::set_graphic_label_maxscale(int id, double scale) {
    change_label_(id, [&](const Graphic_2D_ptr&, Label_state& state) { state.max_scale = scale; });
}

void Label_layer::set_graphic_label_opacity(int id, double opacity) {
    change_label_(id, [&](const Graphic_2D_ptr& graphic, Label_state& state) {
        state.set_opacity(opacity);
        graphic->set_alpha(state.alpha());
        set_dirty();
    });
}

void Label_layer::set_graphic_label_position(int id, Geometry::Point_2D anchor) {
    if (has_graphic(id))
        move_graphic(id, anchor.x, anchor.y);
}

void Label_layer::set_graphic_label_text(int id, const std::string& text) {
    if (has_graphic(id))
        set_graphic_symbol_text(id, text);
}

void Label_layer::set_graphic_label_offset(int id, Geometry::Point_2D offset) {
    change_label_(id, [&](const Graphic_2D_ptr& graphic, Label_state& state) {
        const Geometry::Point_2D target = offset / coarse_pixels_per_point();
        // A move starts from the offset that the symbol has now. Without a marker symbol or move
        // frames the offset is set at once, and a move still under way is dropped, or its next
        // step would overwrite the new offset.
        const auto* marker = dynamic_cast<const Marker_symbol*>(graphic->symbol().get());
        if (marker && move_frames_ > 0)
            return state.start_move({marker->xoffset(), marker->yoffset()}, target);
        state.stop_move();
        graphic->set_symbol_offset_(target);
        set_dirty();
    });
}

void Label_layer::set_graphic_label_angle(int id, double degrees) {
    change_label_(id, [&](const Graphic_2D_ptr& graphic, Label_state& state) {
        if (rotate_frames_ > 0)
            return state.start_turn(graphic->orientation_angle(), degrees, orientation_);
        state.stop_turn();
        graphic->rotate_(float(degrees), {0, 0});
        set_dirty();
    });
}

void Label_layer::set_graphic_label_graphemes(
    int id, const std::vector<Labeling::Grapheme_position>& graphemes) {
    change_label_(id, [&](const Graphic_2D_ptr& graphic, Label_state&) {
        const auto* symbol = dynamic_cast<const Text_symbol*>(graphic->symbol().get());
        const auto layout =
            symbol ? std::dynamic_pointer_cast<Label_layout>(symbol->layout_object()) : nullptr;
        if (!layout)
            return;
        // Only a label built with exact positioning has such a layout. It is changed in place, and
        // the graphic's sequences are then replaced to match.
        layout->set_grapheme_positions(graphemes);
        graphic_updated_(id);
        create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
    });
}

void Label_layer::step_animation_(double time) {
    Ids gone;
    {
        const std::lock_guard lock(mutex_);
        std::erase_if(animating_, [&](int id) { return !step_label_(id, time, gone); });
        has_animations_ = !animating_.empty();
    }
    // The lock is given back first. The states of these labels are already erased, so a change
    // that comes in between finds no label.
    if (!gone.empty())
        remove_graphics(gone);
    set_dirty();
}

// Returns whether it goes on.
bool Label_layer::step_label_(int id, double time, Ids& gone) try {
    const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id);
    Label_state& state = states_.at(id);
    const Label_state::Step step = state.step(time, move_frames_, rotate_frames_);
    state.follow_zoom(scale_);
    if (!graphic || state.is_gone()) {
        if (graphic)
            gone.push_back(id);
        // `state` refers into the map and is dead after this, hence the return.
        states_.erase(id);
        return false;
    }
    if (step.offset)
        graphic->set_symbol_offset_(*step.offset);
    if (step.angle)
        graphic->rotate_(float(*step.angle), {0, 0});
    graphic->set_alpha(state.alpha());
    return state.is_animating();
} catch (...) {
    Common::report_current_exception("Exception thrown in Label_layer::step_animation_()");
    return false;
}

} // namespace Vorl_runtimecore::Map_renderer
