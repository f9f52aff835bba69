#pragma once

#include "core/labeling/layout/connection.h"
#include "core/labeling/model/label_layer_interface.h"

#include <list>
#include <utility>

namespace Vorl_runtimecore::Labeling {

// This store holds the features that have labels. A change leaves the labels that it concerns
// marked for the next pass, and takes the graphics of those that go out of the layer. It belongs to
// the labelling thread.
//
// The operations that return a bool say whether they have changed anything.
class Feature_store {
public:
    using Class_test = std::function<bool(const Label_class&)>;

    explicit Feature_store(Label_layer_interface& layer) : layer_(layer) {}

    std::list<Feature_family>& features() { return features_; }

    // By their ids, so that it does not matter which came first.
    void sort_features();
    Connection& connection() { return connection_; }

    bool contains(const Feature_id& id) const { return positions_.contains(id); }

    // Null if there is none.
    Label_family* find_label_family(const Feature_id& id, const Label_class& label_class) const;

    // The view's scale for each map unit of a pixel; lines are simplified by it.
    void set_scale_per_unit(double ratio) { scale_per_unit_ = ratio; }

    // Adds the feature or replaces its geometry, which it takes out of the record, and gives it the
    // record's text for that class. The class must outlive its labels.
    Label_family& add_feature(Feature_data_2D_& record, const Label_class& label_class);

    // The text is not stacked.
    bool set_feature_text(const Feature_id& id, const std::string& text);
    bool set_feature_location(const Feature_id& id, Point_2D point);

    // A feature goes with its last label family.
    bool remove_feature(const Feature_id& id);
    bool remove_labels(const Feature_id& id, const Label_class& label_class);
    bool remove_labels_if(const std::function<bool(const Label_family&)>& test);

    // Notes where the names of areas are. What it shows of these has to be worked out anew.
    void note_new_view(double units_per_pixel);

    // Marks the labels of these classes.
    bool review_label_positions(const Class_test& test);

    // Marks what may have to change once the view has only moved: all but the shown labels that are
    // still in view, which from now on hold their places.
    bool review_for_pan(const Extent& extent);

    // The same for a view that somebody's fingers zoom. All labels that still show hold their
    // places, and on the way out, those that have had to go don't come back before it rests.
    bool review_for_zoom(const Extent& extent, bool zooms_in);

    // Marks what may find a place wholly in view, or one at all, now that the view rests: of the
    // labels whose class leaves their place open, those that are cut or hidden, and of the others
    // those that were left out while it moved. Names of areas that show are to be compared with
    // what can be seen of these.
    bool review_at_edge(const Extent& extent);

    // After a change of the class that keeps its texts and their look.
    bool review_for_label_class_change(const Label_class& label_class, bool has_new_position);

    void note_new_room() { has_new_room_ = true; }

    // That of a feature without a label.
    void note_new_symbol() { has_new_features_ = true; }

    // Whether something has gone or moved since the last call, so that hidden labels may fit now.
    bool take_has_new_room() { return std::exchange(has_new_room_, false); }

    // Whether a feature has come since the last call. As sources often hand out one twice while
    // they load, that counts too, but for a point that has moved.
    bool take_has_new_features() { return std::exchange(has_new_features_, false); }

private:
    using Position = std::list<Feature_family>::iterator;

    Feature_family* find_feature_family_(const Feature_id& id) const;
    void remove_graphic_(int id);

    template <class Test>
    bool remove_labels_of_(Position feature, const Test& test);

    Label_layer_interface& layer_;
    std::list<Feature_family> features_;
    std::unordered_map<Feature_id, Position, Feature_id_hash> positions_;
    Connection connection_;
    double scale_per_unit_ = 1;
    bool has_new_room_ = false;
    bool has_new_features_ = false;
    bool is_sorted_ = true;
};

// Whether a label with that footprint counts as lying in the view. With `wholly`, all of it has to.
bool is_in_view(const Footprint& footprint, const Extent& extent, bool wholly);

} // namespace Vorl_runtimecore::Labeling
