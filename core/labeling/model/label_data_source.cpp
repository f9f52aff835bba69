/*
 * Passes queries on to a three-dimensional source and flattens each feature that comes back into
 * the caller's two-dimensional record.
 */
#include "core/labeling/model/label_data_source.h"

namespace Vorl_runtimecore::Labeling {

void Label_data_source_adapter_3d_2d::set_query(
    const Label_class& label_class, const Extent& extent, const std::vector<Feature_id>& ids,
    const std::shared_ptr<Feature_recognizer>& recognizer) {
    source_->set_query(label_class, extent, ids, recognizer);
}

bool Label_data_source_adapter_3d_2d::get_next_feature(Feature_data_2D_& feature) {
    // The same record is lent for each call. Its contents are copied even when nothing was found,
    // so only the result tells whether `feature` counts.
    const bool found = source_->get_next_feature(lent_);
    feature.set_id(lent_.get_id());
    feature.set_width_pixel(lent_.get_width_pixel());
    feature.set_has_ink(lent_.has_ink());
    feature.set_offset_angle(lent_.get_offset_angle());
    feature.set_text(lent_.get_text());
    feature.set_geometries(lent_.parts());
    return found;
}

} // namespace Vorl_runtimecore::Labeling
