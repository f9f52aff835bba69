// The queue of a Label_engine, and the changes of its settings, sources and classes.

#include "core/labeling/engine/label_engine.h"

#include "core/common/background_task.h"
#include "core/labeling/engine/placement_pass.h"
#include "core/labeling/model/label_symbol_interface.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// Whether the labels that were made for the one can serve the other.
bool make_same_labels(const Label_class& a, const Label_class& b) {
    // Of the placement position only the feature type counts here: a move between two positions of
    // one type keeps the labels, and `update_label_class_` has them reviewed instead of removed.
    return a.get_label_expression() == b.get_label_expression() &&
           a.get_where_clause() == b.get_where_clause() &&
           a.use_coded_values() == b.use_coded_values() && a.get_stacking() == b.get_stacking() &&
           a.get_stack_after_num_chars() == b.get_stack_after_num_chars() &&
           get_feature_type(a.get_placement_position()) ==
               get_feature_type(b.get_placement_position()) &&
           a.get_label_symbol()->equal(b.get_label_symbol());
}

bool is_any_label_class(const Label_class&) {
    return true;
}

} // namespace

void Label_engine::schedule_(Event event) {
    const std::lock_guard lock(events_mutex_);
    pending_events_.push_back(std::move(event));
}

bool Label_engine::has_pending_events() const {
    const std::lock_guard lock(events_mutex_);
    return !pending_events_.empty();
}

void Label_engine::cancel_update_labels() {
    const std::lock_guard lock(events_mutex_);
    // Set under the lock, so that a request cannot fall between the test and the reset in
    // `take_events_` and be lost there.
    cancel_requested_ = stop_requested_ = true;
}

std::list<Label_engine::Event> Label_engine::take_events_(bool is_first_batch) {
    const std::lock_guard lock(events_mutex_);
    // A request from before the first batch is dropped, so a cancel while nothing runs does not
    // stop the next run. Later on, a stop gives an empty batch, which ends the loop and leaves the
    // queue as it is.
    if (stop_requested_ && !is_first_batch)
        return {};
    cancel_requested_ = stop_requested_ = false;
    // This iterator points into the list that is being handed out. A reload scheduled from now on
    // must join the queue as a new event, not replace one that is already being worked off.
    pending_reload_.reset();
    return std::exchange(pending_events_, {});
}

void Label_engine::update_labels() {
    // Events run without the lock, so they may schedule others, which the next round picks up.
    // However many events of a batch ask for placing, it gets one pass.
    for (auto batch = take_events_(true); !batch.empty(); batch = take_events_(false)) {
        bool needs_placing = false;
        for (const Event& event : batch) {
            try {
                needs_placing |= event();
            } catch (...) {
                Common::report_current_exception("A change of the labels has failed");
                // The event may have made part of its change before it threw, so the labels are
                // placed anyway.
                needs_placing = true;
            }
        }
        if (needs_placing && current_extent_)
            place_labels_();
    }
}

void Label_engine::place_labels_() try {
    std::vector<Marker_in_layer> markers;
    // Markers of features that the store holds are left out here. The pointers lead into
    // `data_sources_`, which must not change during the pass.
    for (const auto& [source_id, source] : data_sources_)
        for (const auto& [id, marker] : source.markers)
            if (!store_.contains({source_id, id}))
                markers.push_back({&marker, height_of_(source_id)});
    const Placement_rules rules{
        deconfliction_type_,
        [this](const Label_class& kind) { return is_shown_(kind); },
        taken_areas_,
        is_view_moving_,
        markers,
        [this](const Label_class& kind) { return height_of_(kind.get_data_source_id()); },
    };
    // An unfinished pass leaves an event that does nothing but ask for placing, so that the rest
    // is taken up even if no other change comes.
    if (!place_labels(store_, layer_, *current_extent_, rules, cancel_requested_))
        schedule_([] { return true; });
} catch (...) {
    Common::report_current_exception("Placing the labels has failed");
}

bool Label_engine::is_shown_(const Label_class& label_class) const {
    // A class whose source is not known, such as one for features added by hand, is not hidden on
    // that account. Without an extent there is no scale to test, so nothing is shown.
    const auto source = data_sources_.find(label_class.get_data_source_id());
    return all_labels_visible_ && (source == data_sources_.end() || source->second.visible) &&
           label_class.is_visible() && current_extent_ &&
           current_extent_->is_visible(label_class.get_minscale(), label_class.get_maxscale());
}

void Label_engine::schedule_set_deconfliction_type(Deconfliction type) {
    schedule_([this, type] {
        deconfliction_type_ = type;
        return store_.review_label_positions(is_any_label_class);
    });
}

void Label_engine::schedule_set_all_label_visibility(bool visible) {
    schedule_([this, visible] {
        all_labels_visible_ = visible;
        // Null asks for the present view again. The reload joins the next batch, while the marks
        // already count for this one.
        if (visible)
            schedule_reload_extent(nullptr);
        return store_.review_label_positions(is_any_label_class);
    });
}

void Label_engine::schedule_set_taken_areas(std::vector<Rect> areas) {
    schedule_([this, areas = std::move(areas)] {
        // The same areas again cost no pass. Otherwise no label is marked here; the note of new
        // room lets hidden ones be tried where an area has gone.
        if (areas == taken_areas_)
            return false;
        taken_areas_ = areas;
        store_.note_new_room();
        return true;
    });
}

void Label_engine::schedule_set_view_moving(bool is_moving) {
    schedule_([this, is_moving] {
        is_view_moving_ = is_moving;
        // The start of a movement only sets the flag. At rest, a zoom has all labels reviewed,
        // since it changes the choice among them, and a mere pan only those that `review_at_edge`
        // picks. Reading the zoom flag also resets it.
        if (is_moving || !current_extent_)
            return false;
        return std::exchange(has_zoomed_in_motion_, false)
                   ? store_.review_label_positions(is_any_label_class)
                   : store_.review_at_edge(*current_extent_);
    });
}

int Label_engine::schedule_add_data_source(const Source_ptr& source) {
    if (!source)
        return c_data_source_id_uninitialized;
    // The id is given at once, on the caller's thread, so it can be returned before the event has
    // run. Changes scheduled afterwards with this id find the source, because the queue keeps its
    // order.
    const int id = next_data_source_id_++;
    source->set_data_source_id(id);
    schedule_([this, id, source] {
        data_sources_[id].source = source;
        return false;
    });
    return id;
}

int Label_engine::schedule_add_data_source(
    const std::shared_ptr<Label_data_source<three_dimensions>>& source) {
    if (!source)
        return c_data_source_id_uninitialized;
    // The adapter gets its id in the overload above; the source that it wraps has to be given the
    // same one here.
    const int id =
        schedule_add_data_source(Source_ptr(new Label_data_source_adapter_3d_2d(source)));
    source->set_data_source_id(id); // no query comes before a class names this id
    return id;
}

void Label_engine::schedule_remove_data_source(int id) {
    schedule_([this, id] {
        const auto found = data_sources_.find(id);
        if (found == data_sources_.end())
            return false;
        // The classes go before the source, as `classes_of_` finds none for an unknown source. It
        // returns a list of its own, so removing classes from the map does not disturb the loop.
        bool removed = false;
        for (const Label_class* label_class : classes_of_(id))
            removed |= remove_label_class_(label_class->get_id());
        // The markers vanish with the source even if it had no labels, and labels that kept off
        // them may fit now.
        if (!found->second.markers.empty()) {
            store_.note_new_room();
            removed = true;
        }
        data_sources_.erase(found);
        return removed;
    });
}

void Label_engine::schedule_set_data_source_scale_range(int id, double max_scale,
                                                        double min_scale) {
    schedule_([this, id, max_scale, min_scale] {
        bool changed = false;
        for (Label_class* label_class : classes_of_(id)) {
            // Passing over a class that already has this range spares a reload and a review.
            if (label_class->get_maxscale() == max_scale &&
                label_class->get_minscale() == min_scale)
                continue;
            label_class->constrain_scale_range(max_scale, min_scale);
            changed |= follow_class_change_(*label_class, false);
        }
        return changed;
    });
}

void Label_engine::schedule_set_data_source_visibility(int id, bool visible) {
    schedule_([this, id, visible] {
        const auto found = data_sources_.find(id);
        if (found == data_sources_.end())
            return false;
        found->second.visible = visible;
        if (visible)
            schedule_reload_extent(nullptr);
        return store_.review_label_positions(
            [id](const Label_class& kind) { return kind.get_data_source_id() == id; });
    });
}

void Label_engine::schedule_set_data_source_order(std::vector<int> ids) {
    schedule_([this, ids = std::move(ids)] {
        // Sources of equal height stay in the order of their ids. With sources 0, 1 and 2 and
        // nothing ordered yet, setting {0, 1} gives 0, 1, 2 as before and marks nothing, while {2,
        // 0} gives 2, 0, 1 and marks all labels.
        const auto sources_by_height = [this] {
            std::vector<int> sources;
            for (const auto& [id, source] : data_sources_)
                sources.push_back(id);
            std::ranges::stable_sort(sources, {}, [this](int id) { return height_of_(id); });
            return sources;
        };
        const std::vector<int> former = sources_by_height();
        source_order_ = ids;
        return former != sources_by_height() && store_.review_label_positions(is_any_label_class);
    });
}

int Label_engine::height_of_(int data_source_id) const {
    // An id that is not in the list gets the list's size: with {5, 3}, source 3 has height 1 and
    // source 8 has height 2.
    return int(std::ranges::find(source_order_, data_source_id) - source_order_.begin());
}

Label_class* Label_engine::find_class_(int id) const {
    const auto found = label_classes_.find(id);
    return found == label_classes_.end() ? nullptr : found->second.get();
}

std::vector<Label_class*> Label_engine::classes_of_(int data_source_id) const {
    std::vector<Label_class*> classes;
    if (data_sources_.contains(data_source_id))
        for (const auto& [id, label_class] : label_classes_)
            if (label_class->get_data_source_id() == data_source_id)
                classes.push_back(label_class.get());
    return classes;
}

int Label_engine::schedule_add_label_class(const Class_ptr& label_class, int data_source_id) {
    if (!label_class || !is_valid(*label_class))
        return -1;
    // The event takes a copy, so what happens to the caller's class afterwards has no effect on
    // it.
    schedule_([this, copy = *label_class, data_source_id] {
        const bool has_replaced = remove_label_class_(copy.get_id());
        add_label_class_(copy, data_source_id);
        // A new class has no labels yet, so only the removal of a former one with the same id
        // calls for placing. Its own labels come with the reload.
        return has_replaced;
    });
    return label_class->get_id();
}

void Label_engine::add_label_class_(const Label_class& label_class, int data_source_id) {
    const auto own = std::make_shared<Label_class>(label_class);
    if (const auto found = data_sources_.find(data_source_id);
        found != data_sources_.end() && found->second.source)
        own->set_data_source_id(data_source_id);
    layer_.before_add_update_label_class(own);
    label_classes_[own->get_id()] = own;
    if (data_source_id != c_data_source_id_uninitialized)
        schedule_reload_extent(nullptr);
    layer_.after_add_update_label_class(own);
}

void Label_engine::schedule_update_label_class(int id, const Class_ptr& label_class) {
    if (label_class && is_valid(*label_class))
        schedule_([this, id, copy = *label_class] { return update_label_class_(id, copy); });
}

bool Label_engine::update_label_class_(int id, const Label_class& changed) {
    if (!find_class_(id))
        return false;
    // This pointer keeps the object alive while `remove_label_class_` takes it out of the map. The
    // new settings are written into the same object, because label families that stay refer to it
    // by its address.
    const std::shared_ptr<Label_class> own = label_classes_[id];
    layer_.before_add_update_label_class(own);
    // Both comparisons need the old settings, so they come before the assignment.
    const bool has_new_position = own->get_placement_position() != changed.get_placement_position();
    const bool has_removed = !make_same_labels(*own, changed) && remove_label_class_(id);
    *own = changed;
    // Puts the class back if the removal above has erased it; otherwise this changes nothing.
    label_classes_[id] = own;
    const bool has_marked = follow_class_change_(*own, has_new_position);
    layer_.after_add_update_label_class(own);
    return has_removed || has_marked;
}

// A class that was not shown has no features yet, so it is reloaded even if nothing was marked.
bool Label_engine::follow_class_change_(const Label_class& label_class, bool has_new_position) {
    if (label_class.get_data_source_id() != c_data_source_id_uninitialized)
        schedule_reload_extent(nullptr);
    return store_.review_for_label_class_change(label_class, has_new_position);
}

void Label_engine::schedule_set_label_class_scale_range(int id, double max_scale,
                                                        double min_scale) {
    schedule_([this, id, max_scale, min_scale] {
        Label_class* const own = find_class_(id);
        if (!own || (own->get_maxscale() == max_scale && own->get_minscale() == min_scale))
            return false;
        own->set_scale_range(max_scale, min_scale);
        return follow_class_change_(*own, false);
    });
}

void Label_engine::schedule_remove_label_class(int id) {
    schedule_([this, id] { return remove_label_class_(id); });
}

bool Label_engine::remove_label_class_(int id) {
    if (!find_class_(id))
        return false;
    // Holds the class until the layer has heard of its removal, after the map has let go of it.
    // The labels must go first, since they refer to the class.
    const std::shared_ptr<Label_class> own = label_classes_[id];
    layer_.before_remove_label_class(own);
    const bool removed = store_.remove_labels_if(
        [&](const Label_family& family) { return &family.label_class == own.get(); });
    label_classes_.erase(id);
    layer_.after_remove_label_class(own);
    return removed;
}

void Label_engine::send_animation_frames_() {
    // Switching animation off sends zeros but keeps the stored counts. With 18 fade frames the
    // layer gets 0, and 18 again when it is switched on.
    layer_.set_animation_fade_frames(animation_.enabled ? animation_.fade_frames : 0);
    layer_.set_animation_move_frames(animation_.enabled ? animation_.move_frames : 0);
    layer_.set_animation_rotate_frames(animation_.enabled ? animation_.rotate_frames : 0);
}

void Label_engine::set_is_animation_enabled(bool enabled) {
    if (std::exchange(animation_.enabled, enabled) != enabled)
        send_animation_frames_();
}

void Label_engine::set_animation_fade_frames(std::uint8_t frames) {
    // While animation is off, a new count is only stored; `send_animation_frames_` passes it on
    // later. An unchanged count is not sent again.
    if (std::exchange(animation_.fade_frames, frames) != frames && animation_.enabled)
        layer_.set_animation_fade_frames(frames);
}

void Label_engine::set_animation_move_frames(std::uint8_t frames) {
    if (std::exchange(animation_.move_frames, frames) != frames && animation_.enabled)
        layer_.set_animation_move_frames(frames);
}

void Label_engine::set_animation_rotate_frames(std::uint8_t frames) {
    if (std::exchange(animation_.rotate_frames, frames) != frames && animation_.enabled)
        layer_.set_animation_rotate_frames(frames);
}

} // namespace Vorl_runtimecore::Labeling
