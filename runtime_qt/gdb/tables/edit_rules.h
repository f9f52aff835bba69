#pragma once

#include "runtime_qt/services/feature_service/feature_layer_info.h"

// What follows from a layer's description for the edits of its features, in a table or on the map.
namespace VorlRuntimeQt {

class Feature;

// What anybody may do in an editable layer.
EditCapabilities edit_capabilities_of(const FeatureLayerInfo& layer);

// What `user` may do to the feature under the layer's rules of ownership. The name may lack the
// layer's realm.
EditCapabilities edit_capabilities_of(const FeatureLayerInfo& layer, const Feature& feature,
                                      const QString& user);

// Empty if the feature tells neither who nor when. `no_date` stands for a date that it lacks.
EditInfo edit_info_of(const FeatureLayerInfo& layer, const Feature& feature, ActionType action,
                      qint64 no_date);

} // namespace VorlRuntimeQt
