#pragma once

#include "core/map_renderer/graphics/timer_event.h"
#include "core/map_renderer/layers/layer.h"

#include <map>
#include <set>

namespace Vorl_runtimecore::Labeling {
class Label_class;
class Label_engine;
} // namespace Vorl_runtimecore::Labeling

namespace Vorl_runtimecore::Map_renderer {

// This is the side of a Layer_2D whose items can carry labels. It keeps the layer's label classes.
// While labels are enabled and the layer is on a map, that map's engine has the layer's data source
// and copies of the classes, with the layer's visibility, opacity and scale range worked in.
//
// The layer reports every change of itself to `on_label_source_change_`. For any threads.
class Labelable : public virtual Layer {
public:
    using Label_engine_ptr = std::shared_ptr<Labeling::Label_engine>;

    enum class Source_change_type : std::int32_t {
        bound = 0,
        unbound = 1,
        visibility = 2,
        opacity = 3,
        scale_range = 4,
        rows = 5,     // others are shown than before
        contents = 6, // any of them may have changed
    };

    // Off at first. It stays as it is when the layer leaves its map.
    bool labels_enabled() const;
    void set_labels_enabled(bool enabled);

    // Nobody changes the class afterwards. Returns its id; throws Invalid_argument_exception for
    // null, and if the layer has a class of that id.
    int add_label_class(const std::shared_ptr<Labeling::Label_class>& label_class);

    // Without any, it shows no labels.
    bool has_label_classes() const;

    // For the map's label layer: returns the id of the layer's data source in that engine, or -1.
    int join_label_engine_(const Label_engine_ptr& engine);

    // The attributes that the classes' expressions and where clauses read.
    std::set<std::string> labeling_attributes() const;

    // Changes of visibility, opacity and scale range reach the engine together, after 100 ms.
    void on_label_source_change_(Source_change_type change);

protected:
    Labelable() = default;

    // The engine needs this layer's data source even while its labels are off, as the names of
    // other layers keep off its symbols.
    virtual bool has_lasting_symbols_() const { return false; }

    // These items have come, changed or gone.
    void on_label_features_changed_(const std::vector<std::int64_t>& ids);

    // The first adds the layer's data source to the engine and returns its id; the second comes
    // before that source is removed. They must not call the functions above.
    virtual int register_label_data_source_(const Label_engine_ptr& engine) = 0;
    virtual void un_register_label_data_source_() {}

private:
    void schedule_refresh_();
    void refresh_label_classes_();

    // With `labels_mutex_` held.
    void on_enable_or_binding_changed_(bool enabled, bool bound);
    void register_label_classes_and_sources_();
    void un_register_label_classes_and_sources_();
    Label_engine_ptr label_engine_();
    std::shared_ptr<Labeling::Label_class>
    constrained_label_class_(const Labeling::Label_class& label_class) const;

    mutable std::mutex labels_mutex_;
    bool labels_enabled_ = false;
    bool labels_bound_ = false;
    std::weak_ptr<Labeling::Label_engine> registered_engine_;
    int label_source_id_ = -1;
    std::map<int, std::shared_ptr<const Labeling::Label_class>> label_classes_;
    Timer_event refresh_timer_;
};

} // namespace Vorl_runtimecore::Map_renderer
