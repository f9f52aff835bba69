#pragma once

#include "core/labeling/engine/placement_pass.h"
#include "core/labeling/model/label_data_source.h"

#include <atomic>
#include <map>
#include <mutex>
#include <set>

namespace Vorl_runtimecore::Labeling {

// This factory makes label classes. Each function gives null unless the class is valid.
struct Label_class_factory {
    using Symbol = Label_class::Symbol_pointer;

    std::shared_ptr<Label_class> create_label_class(const Symbol& symbol, std::string expression,
                                                    std::string where_clause = {}) const {
        const auto made =
            std::make_shared<Label_class>(symbol, std::move(expression), std::move(where_clause));
        return is_valid(*made) ? made : nullptr;
    }

    std::shared_ptr<Label_class> create_label_class(std::string_view json,
                                                    const Symbol& symbol) const {
        return Label_class::create(json, symbol);
    }
};

// The label engine decides which labels a map shows, and where.
//
// Nothing changes it directly. Any thread may schedule a change, which only joins a queue; one
// thread at a time works that off in `update_labels`, with one placement pass for a burst of
// changes. A change that names an unknown class, source or feature does nothing.
class Label_engine {
public:
    using Class_ptr = std::shared_ptr<const Label_class>;
    using Extent_ptr = std::shared_ptr<const Extent>;
    using Source_ptr = std::shared_ptr<Label_data_source<two_dimensions>>;
    using Deconfliction = Label_class::Label_deconfliction_type;

    // The layer must be alive whenever `update_labels` runs or an animation setting changes.
    explicit Label_engine(Label_layer_interface& layer) : layer_(layer), store_(layer) {}

    static Label_class_factory get_label_class_factory() { return {}; }

    // The map's type limits the type of each class.
    void schedule_set_deconfliction_type(Deconfliction type);
    void schedule_set_all_label_visibility(bool visible);

    // Labels keep off these, unless they heed no others either.
    void schedule_set_taken_areas(std::vector<Rect> areas);

    // While the view moves and zooms, names that show stay, and none goes and comes back. Once it
    // rests, those that its edge cuts go to another side of their points, unless their class says
    // where they go.
    void schedule_set_view_moving(bool is_moving);

    // Data sources. Adding one gives it its id, which is returned; removing it removes its classes.

    int schedule_add_data_source(const Source_ptr& source);
    int
    schedule_add_data_source(const std::shared_ptr<Label_data_source<three_dimensions>>& source);
    void schedule_remove_data_source(int id);
    void schedule_set_data_source_scale_range(int id, double max_scale, double min_scale);
    void schedule_set_data_source_visibility(int id, bool visible);

    // The sources in the order of their layers, the bottom one first. Labels of the upper ones
    // come first within a priority.
    void schedule_set_data_source_order(std::vector<int> ids);

    // These features, or any, have been added, changed or removed.
    void schedule_update_features(const std::vector<Feature_id>& ids, int data_source_id);
    void schedule_update_all_features(int data_source_id);

    // Label classes, of which the engine keeps copies.

    // Returns the class's id, or -1 if it is null or not valid.
    int schedule_add_label_class(const Class_ptr& label_class,
                                 int data_source_id = c_data_source_id_uninitialized);
    void schedule_update_label_class(int id, const Class_ptr& label_class);
    void schedule_set_label_class_scale_range(int id, double max_scale, double min_scale);
    void schedule_remove_label_class(int id);

    // Features that come from no data source. The width is that of the symbol, in pixels.

    void schedule_add_feature(const Feature_id& id, Point_2D point, double width, int class_id,
                              const std::string& text) {
        schedule_line_add_feature(id, {point}, width, class_id, text);
    }
    void schedule_line_add_feature(const Feature_id& id, const Vertices& points, double width,
                                   int class_id, const std::string& text);
    void schedule_remove_feature(const Feature_id& id);
    void schedule_set_feature_text(const Feature_id& id, const std::string& text);
    void schedule_set_feature_location(const Feature_id& id, Point_2D point);

    // Has the sources asked which features lie in that view; with null, in the present one. It
    // replaces a reload that is waiting, and interrupts the work for the view before.
    void schedule_reload_extent(const Extent_ptr& extent);

    // Whether that view differs from the last one that was scheduled.
    bool does_need_to_reload(const Extent_ptr& extent) const;

    bool has_pending_events() const;

    // Returns when the queue is empty. A change that throws is reported on standard error.
    void update_labels();

    // Makes a running `update_labels` return soon. What it has left undone stays in the queue.
    void cancel_update_labels();

    // These act at once, and belong to one thread. Frames are those of the layer.
    bool get_is_animation_enabled() const { return animation_.enabled; }
    std::uint8_t get_animation_fade_frames() const { return animation_.fade_frames; }
    std::uint8_t get_animation_move_frames() const { return animation_.move_frames; }
    std::uint8_t get_animation_rotate_frames() const { return animation_.rotate_frames; }
    void set_is_animation_enabled(bool enabled);
    void set_animation_fade_frames(std::uint8_t frames);
    void set_animation_move_frames(std::uint8_t frames);
    void set_animation_rotate_frames(std::uint8_t frames);

private:
    // An event returns whether labels have to be placed.
    using Event = std::function<bool()>;

    using Markers = std::unordered_map<std::int64_t, Marker>;

    struct Data_source_data {
        Source_ptr source;
        bool visible = true;
        bool has_changed = false; // the next reload has to read even the known features
        Markers markers;          // maybe also of features with a label
    };

    void schedule_(Event event);
    std::list<Event> take_events_(bool is_first_batch);
    void place_labels_();
    void send_animation_frames_();

    // The rest runs within events.
    int height_of_(int data_source_id) const; // one that has not been ordered yet lies on top
    Label_class* find_class_(int id) const;
    std::vector<Label_class*> classes_of_(int data_source_id) const;
    bool is_shown_(const Label_class& label_class) const;
    void add_label_class_(const Label_class& label_class, int data_source_id);
    bool update_label_class_(int id, const Label_class& changed);
    bool remove_label_class_(int id);
    bool follow_class_change_(const Label_class& label_class, bool has_new_position);

    bool reload_extent_(const Extent_ptr& extent);
    bool adopt_extent_(const Extent_ptr& extent);
    bool reload_class_(Data_source_data& source, const Label_class& label_class);
    bool update_features_(int data_source_id);

    // With ids only a stop ends it early.
    bool query_(Data_source_data& source, const Label_class& label_class,
                const std::vector<Feature_id>& ids, bool skips_known);

    void query_markers_(int data_source_id, const std::vector<Feature_id>& ids);

    // Whether there are any.
    bool note_new_markers_(const Markers& markers, const Markers& former);

    Label_layer_interface& layer_;
    std::atomic<int> next_data_source_id_ = 0;
    std::atomic<bool> cancel_requested_ = false; // ends the running reload or pass
    std::atomic<bool> stop_requested_ = false;   // ends `update_labels`

    struct {
        bool enabled = true;
        std::uint8_t fade_frames = 18;
        std::uint8_t move_frames = 0;
        std::uint8_t rotate_frames = 0;
    } animation_;

    mutable std::mutex events_mutex_; // guards the next four
    std::list<Event> pending_events_;
    std::optional<std::list<Event>::iterator> pending_reload_;
    std::map<int, std::set<Feature_id>> pending_updates_; // by data source
    Extent_ptr requested_extent_;

    // The labelling thread's.
    Extent_ptr current_extent_;
    bool all_labels_visible_ = true;
    Deconfliction deconfliction_type_ = Deconfliction::deconfliction_with_alternatives;
    std::map<int, Data_source_data> data_sources_;
    std::map<int, std::shared_ptr<Label_class>> label_classes_;
    std::vector<Rect> taken_areas_;
    bool is_view_moving_ = false;
    bool has_zoomed_in_motion_ = false; // so the choice of labels is out of date
    std::vector<int> source_order_;
    const Label_class marker_class_;
    Feature_store store_;
    std::uint64_t query_number_ = 0;
};

inline std::shared_ptr<Label_engine> create_label_engine_2d(Label_layer_interface& layer) {
    return std::make_shared<Label_engine>(layer);
}

} // namespace Vorl_runtimecore::Labeling
