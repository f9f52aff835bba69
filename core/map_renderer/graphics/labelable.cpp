/*
 * Turns changes of a layer and its label classes into work scheduled on the map's label engine.
 * Enabling and binding meet in on_enable_or_binding_changed_, which adds or removes the data
 * source; other changes become updates of features, extent or classes. One mutex guards all this
 * state and is not recursive, so the private helpers rely on their caller's lock, except
 * refresh_label_classes_, which the timer calls. The engine is held weakly, and once it is gone
 * changes are only recorded here.
 */
#include "core/map_renderer/graphics/labelable.h"

#include "core/common/exception.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

bool Labelable::labels_enabled() const {
    const std::lock_guard lock(labels_mutex_);
    return labels_enabled_;
}

void Labelable::set_labels_enabled(bool enabled) {
    const std::lock_guard lock(labels_mutex_);
    // Only one of the two flags changes here, so the other is passed on as it stands.
    on_enable_or_binding_changed_(enabled, labels_bound_);
}

int Labelable::add_label_class(const std::shared_ptr<Labeling::Label_class>& label_class) {
    if (!label_class)
        throw Common::Invalid_argument_exception("The label class must not be null.",
                                                 Common::Library::map_renderer);
    const std::lock_guard lock(labels_mutex_);
    // emplace leaves an existing class of the same id in place, so a refused call changes nothing.
    if (!label_classes_.emplace(label_class->get_id(), label_class).second)
        throw Common::Invalid_argument_exception("Label class with same id already added",
                                                 Common::Library::map_renderer);
    // An engine can be registered while labels are off, through join_label_engine_. The class then
    // only waits in label_classes_, and goes to the engine when enabling the labels registers the
    // source anew.
    if (const Label_engine_ptr engine = registered_engine_.lock(); engine && labels_enabled_)
        engine->schedule_add_label_class(constrained_label_class_(*label_class), label_source_id_);
    return label_class->get_id();
}

bool Labelable::has_label_classes() const {
    const std::lock_guard lock(labels_mutex_);
    return !label_classes_.empty();
}

std::set<std::string> Labelable::labeling_attributes() const {
    const std::lock_guard lock(labels_mutex_);
    std::set<std::string> names;
    for (const auto& [id, label_class] : label_classes_) {
        const auto& shown = label_class->get_label_expression().attributes_used();
        const auto& tested = label_class->get_where_clause_evaluator().attribute_names();
        // The where clause counts too: a class that shows one attribute and filters by another
        // needs both to be loaded. The set drops names that several classes share.
        names.insert(shown.begin(), shown.end());
        names.insert(tested.begin(), tested.end());
    }
    return names;
}

void Labelable::on_label_source_change_(Source_change_type change) {
    using enum Source_change_type;
    const std::lock_guard lock(labels_mutex_);
    // Binding is handled before the engine is looked up, because on `bound` there is normally none
    // registered yet.
    if (change == bound || change == unbound)
        return on_enable_or_binding_changed_(labels_enabled_, change == bound);
    const Label_engine_ptr engine = registered_engine_.lock();
    if (!engine)
        return;
    if (change == rows)
        engine->schedule_reload_extent(nullptr);
    else if (change == contents)
        engine->schedule_update_all_features(label_source_id_);
    else
        schedule_refresh_();
}

void Labelable::on_label_features_changed_(const std::vector<std::int64_t>& ids) {
    const std::lock_guard lock(labels_mutex_);
    const Label_engine_ptr engine = registered_engine_.lock();
    if (!engine)
        return;
    std::vector<Labeling::Feature_id> features;
    for (const std::int64_t id : ids)
        features.push_back({label_source_id_, id});
    engine->schedule_update_features(features, label_source_id_);
}

void Labelable::schedule_refresh_() {
    // The caller holds labels_mutex_, and refresh_label_classes_ locks it again, so the refresh
    // must run later from the timer and never directly from here. The weak pointer lets the layer
    // go while the timer is pending.
    refresh_timer_.set(std::chrono::milliseconds(100),
                       [this, layer = dynamic_cast<Layer_2D&>(*this).weak_from_this()] {
                           if (const auto alive = layer.lock())
                               refresh_label_classes_();
                       });
}

void Labelable::refresh_label_classes_() {
    const std::lock_guard lock(labels_mutex_);
    // Looked up afresh, since the source may have been removed while the timer ran.
    const Label_engine_ptr engine = registered_engine_.lock();
    if (!engine)
        return;
    for (const auto& [id, label_class] : label_classes_)
        engine->schedule_update_label_class(id, constrained_label_class_(*label_class));
    engine->schedule_reload_extent(nullptr); // for the symbols
}

// Compares the state before and after, and does nothing if labels stay active. Turning labels off
// removes the source. If join_label_engine_ added a source while labels were off, enabling them
// first removes it and then registers a new one with the classes; setting them off again keeps it,
// and leaving the map removes it.
void Labelable::on_enable_or_binding_changed_(bool enabled, bool bound) {
    const bool was_active = labels_enabled_ && labels_bound_;
    const bool is_active = enabled && bound;
    labels_enabled_ = enabled;
    labels_bound_ = bound;
    if (is_active && was_active)
        return;
    if (label_source_id_ != -1 && (is_active || was_active || !bound))
        un_register_label_classes_and_sources_();
    if (is_active)
        register_label_classes_and_sources_();
}

int Labelable::join_label_engine_(const Label_engine_ptr& engine) {
    const std::lock_guard lock(labels_mutex_);
    // Adds the source without label classes, as labels may be off. If a source exists already its
    // id is returned, so repeated calls add no second one.
    if (label_source_id_ == -1 && labels_bound_ && has_lasting_symbols_()) {
        label_source_id_ = register_label_data_source_(engine);
        registered_engine_ = engine;
        engine->schedule_reload_extent(nullptr);
    }
    return label_source_id_;
}

Labelable::Label_engine_ptr Labelable::label_engine_() {
    const std::shared_ptr<Map> map = dynamic_cast<Layer_2D&>(*this).bound_map();
    return map ? map->label_engine() : nullptr;
}

void Labelable::register_label_classes_and_sources_() {
    const Label_engine_ptr engine = label_engine_();
    if (!engine)
        return;
    label_source_id_ = register_label_data_source_(engine);
    registered_engine_ = engine;
    for (const auto& [id, label_class] : label_classes_)
        engine->schedule_add_label_class(constrained_label_class_(*label_class), label_source_id_);
}

// The classes go with their source.
void Labelable::un_register_label_classes_and_sources_() {
    // The order matters: the derived class is told while the source still exists, and the id is
    // needed for the removal before it is reset to -1.
    un_register_label_data_source_();
    if (const Label_engine_ptr engine = registered_engine_.lock())
        engine->schedule_remove_data_source(label_source_id_);
    registered_engine_.reset();
    label_source_id_ = -1;
}

std::shared_ptr<Labeling::Label_class>
Labelable::constrained_label_class_(const Labeling::Label_class& label_class) const {
    // Works on a copy so that the layer's values are applied once to the class's own. With a class
    // opacity of 0.8 and a layer opacity of 0.5 the engine gets 0.4, and a second refresh gives
    // 0.4 again, not 0.2.
    const auto copy = std::make_shared<Labeling::Label_class>(label_class);
    // Negative scales and NaN both fail the comparison and become 0.
    const auto limit = [](double scale) { return scale > 0 ? scale : 0; };
    copy->constrain_scale_range(limit(effective_maximum_scale()), limit(effective_minimum_scale()));
    copy->set_visibility(label_class.is_visible() && effective_visible());
    copy->set_opacity(label_class.get_opacity() * effective_opacity());
    return copy;
}

} // namespace Vorl_runtimecore::Map_renderer
