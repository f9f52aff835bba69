// How the graphics of a container reach the label engine.

#include "core/common/background_task.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/graphics/graphics_container.h"
#include "core/map_renderer/labels/label_features.h"
#include "core/map_renderer/view/shown_geometry.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// This source walks the graphics of a container, which it does not keep alive. It holds no lock
// between its calls: a graphic that changes meanwhile is reported to the engine anyway.
class Graphics_container_label_data_source final
    : public Labeling::Label_data_source<Labeling::two_dimensions> {
public:
    explicit Graphics_container_label_data_source(std::weak_ptr<Graphics_container> container)
        : container_(std::move(container)) {}

    // This only settles which ids to walk. The graphics themselves are read one at a time in
    // get_next_feature(), so they are taken as they are by then.
    void set_query(const Labeling::Label_class& label_class, const Labeling::Extent& extent,
                   const std::vector<Labeling::Feature_id>& ids,
                   const std::shared_ptr<Labeling::Feature_recognizer>& recognizer) override {
        label_class_ = &label_class;
        view_ = dynamic_cast<const Label_extent_2D&>(extent);
        recognizer_ = recognizer;
        next_ = 0;
        graphic_ids_.clear();
        for (const Labeling::Feature_id& id : ids)
            graphic_ids_.push_back(int(id.object_id));
        // A query without a label expression gets no graphics, even if it names some. Otherwise
        // the ids that were asked for are kept, and an empty list stands for the whole container.
        // If the container is gone, the list stays empty.
        if (label_class.get_label_expression().empty())
            graphic_ids_.clear(); // graphics may move all the time
        else if (const auto container = container_.lock(); container && ids.empty())
            graphic_ids_ = container->get_graphics_ids();
    }

    bool get_next_feature(Labeling::Feature_data_2D_& record) override {
        // The container is held for the length of this call only. Once it is gone, the walk ends
        // here with false.
        const auto container = container_.lock();
        while (container && next_ < graphic_ids_.size()) {
            // The position moves on before the graphic is read, so one that throws is not tried
            // again and cannot hold up the walk.
            const int id = graphic_ids_[next_++];
            try {
                if (container->is_graphic_drawn(id) && get_feature_(*container, id, record))
                    return true;
            } catch (const std::exception&) {
                // The list of ids may be older than the container's content. A failure on a
                // graphic that is no longer there is to be expected and goes unreported.
                if (container->has_graphic(id)) // or else it has just been removed
                    Common::report_current_exception(
                        "Exception thrown in "
                        "Graphics_container_label_data_source::get_next_feature()");
            }
        }
        return false;
    }

private:
    bool get_feature_(Graphics_container& container, int id, Labeling::Feature_data_2D_& record) {
        // This fetches just the attributes that are named. It is used twice, for the where clause
        // and later for the text, so a graphic that the clause rules out never has its text
        // attributes read.
        const auto attributes = [&](const Labeling::Attribute_names& names) {
            Values::Attribute_map values;
            for (const std::string& name : names)
                values.emplace(name, container.get_attribute(id, name));
            return values;
        };
        const auto geometry = container.get_geometry(id);
        const Labeling::Where_clause& where = label_class_->get_where_clause_evaluator();
        // The class's condition is evaluated here for each graphic, as there is no database to do
        // it. The geometry is tested first, which spares the attributes of an empty one.
        if (is_null_or_empty(geometry) || !where.eval(attributes(where.attribute_names())))
            return false;

        // The recognizer is asked with the record's id, so the id is set before.
        record.set_id({get_data_source_id(), id});
        if ((recognizer_ && recognizer_->is_feature_known(record.get_id())) ||
            !set_label_geometry(
                record,
                *shown_geometry(geometry, container.map_reference(), view_.get_wrap_around_width()),
                view_))
            return false;
        // A graphic without a symbol gets no label either. The clearance is worked out anew for
        // each graphic.
        const Symbol_ptr symbol = container.query_symbol(id);
        if (!symbol)
            return false;
        Label_clearance(*symbol).write_to(record);
        record.set_text(label_class_->evaluate_text_expression(
            attributes(label_class_->get_label_expression().attributes_used())));
        return true;
    }

    const std::weak_ptr<Graphics_container> container_;
    const Labeling::Label_class* label_class_ = nullptr;
    Label_extent_2D view_;
    std::shared_ptr<Labeling::Feature_recognizer> recognizer_;
    Graphics_container::Ids graphic_ids_;
    std::size_t next_ = 0;
};

// This listener has the engine look again at every graphic that has come, changed or gone.
class Graphics_container_label_data_source_callback final
    : public Graphics_container::Content_changed_callback {
public:
    using Ids = Graphics_container::Ids;

    Graphics_container_label_data_source_callback(std::weak_ptr<Labeling::Label_engine> engine,
                                                  int data_source_id)
        : engine_(std::move(engine)), data_source_id_(data_source_id) {}

    // All three kinds of change take the same way: the engine is given only the ids, and what
    // became of the graphics shows when it asks the source for them.
    void on_graphics_added(const Ids& ids) override { on_graphics_changed_(ids); }
    void on_graphics_updated(const Ids& ids) override { on_graphics_changed_(ids); }
    void on_graphics_removed(const Ids& ids) override { on_graphics_changed_(ids); }

private:
    void on_graphics_changed_(const Ids& ids) {
        std::vector<Labeling::Feature_id> features;
        for (const int id : ids)
            features.push_back({data_source_id_, id});
        // The listener does not keep the engine alive. Changes that come after its end are
        // dropped.
        if (const auto engine = engine_.lock())
            engine->schedule_update_features(features, data_source_id_);
    }

    const std::weak_ptr<Labeling::Label_engine> engine_;
    const int data_source_id_;
};

} // namespace

int Graphics_container::register_label_data_source_(const Label_engine_ptr& engine) {
    // This shared_ptr points to the container but shares the ownership of its layer. The weak_ptr
    // that the source makes from it therefore expires together with the layer.
    const Labeling::Label_engine::Source_ptr source =
        std::make_shared<Graphics_container_label_data_source>(
            std::shared_ptr<Graphics_container>(shared_layer_(), this));
    // The source is added first because the listener needs the id that the engine gives it.
    const int id = engine->schedule_add_data_source(source);
    label_listener_ = std::make_shared<Graphics_container_label_data_source_callback>(engine, id);
    add_content_changed_callback(label_listener_);
    return id;
}

void Graphics_container::un_register_label_data_source_() {
    // The member is emptied and its old value handed on in one step, so no listener is left behind
    // that has already been taken off.
    remove_content_changed_callback(std::exchange(label_listener_, nullptr));
}

} // namespace Vorl_runtimecore::Map_renderer
