#pragma once

#include "core/labeling/model/feature_data.h"

#include <memory>

namespace Vorl_runtimecore::Labeling {

class Extent;
class Label_class;

// A recognizer tells a data source which features the engine has already. It may note what it is
// asked: in a reload, a feature that nobody asks about loses its label.
class Feature_recognizer {
public:
    virtual ~Feature_recognizer() = default;
    virtual bool is_feature_known(const Feature_id& id) = 0;
};

// This recognizer serves queries for changed features, which must all be delivered anew.
class Update_feature_recognizer final : public Feature_recognizer {
public:
    bool is_feature_known(const Feature_id&) override { return false; }
};

// A label data source delivers a layer's features to the label engine; the two share it. Queries
// run one at a time on the labelling thread.
template <Dimension D>
class Label_data_source {
public:
    virtual ~Label_data_source() = default;

    // Starts a query in place of the last one, whose recognizer must not be used again. Without
    // ids it is for all features. The recognizer may be null. A class without an expression asks
    // for the symbols that the layer shows at points, and for no texts.
    virtual void set_query(const Label_class& label_class, const Extent& extent,
                           const std::vector<Feature_id>& ids,
                           const std::shared_ptr<Feature_recognizer>& recognizer) = 0;

    // Fills the record with the next feature that is visible, has a geometry, passes the where
    // clause, is unknown to the recognizer and reaches into the extent, tested in this order. False
    // at the end, and once the layer is gone.
    virtual bool get_next_feature(Feature_data<D>& feature) = 0;

    // The engine calls this after each query, finished or not, and on the thread that started it.
    virtual void end_query() {}

    // Whether the last query has ended before its last feature, since its data cannot be read just
    // now. Then features that it has not delivered keep their labels.
    virtual bool was_cut_short() const { return false; }

    // The engine sets it once, when the source is registered.
    int get_data_source_id() const { return data_source_id_; }
    void set_data_source_id(int id) { data_source_id_ = id; }

private:
    int data_source_id_ = c_data_source_id_uninitialized;
};

// This adapter delivers the features of a three-dimensional source without their heights. It has no
// id of its own: the engine files it under that of the source.
class Label_data_source_adapter_3d_2d final : public Label_data_source<two_dimensions> {
public:
    // The source must not be null.
    explicit Label_data_source_adapter_3d_2d(
        std::shared_ptr<Label_data_source<three_dimensions>> source)
        : source_(std::move(source)) {}

    void set_query(const Label_class& label_class, const Extent& extent,
                   const std::vector<Feature_id>& ids,
                   const std::shared_ptr<Feature_recognizer>& recognizer) override;
    bool get_next_feature(Feature_data_2D_& feature) override;
    void end_query() override { source_->end_query(); }
    bool was_cut_short() const override { return source_->was_cut_short(); }

private:
    std::shared_ptr<Label_data_source<three_dimensions>> source_;
    Feature_data_3D_ lent_;
};

} // namespace Vorl_runtimecore::Labeling
