/*
 * Builds the chain of objects that turns legs into directions, and tells whether a finished chain
 * suits another solve. Several members are made from earlier ones, so their order of declaration
 * matters. Building locks the wording to read its style and language, so the caller must not hold
 * that lock.
 */
#include "core/dromik/task/directions_stages.h"

#include "core/dromik/search/route_shape_creator.h"

namespace Vorl_runtimecore::Dromik {

Directions_stages::Directions_stages(const Directions_wording& wording,
                                     const Transportation_network_view& view,
                                     const Route_settings& settings)
    : network(view.get_network()), time_attribute(settings.directions_time_attribute),
      restriction_attributes(settings.restriction_attributes),
      reference(create_network_spatial_reference(view.get_definition())),
      evaluators(wording.get_style(), network, settings, Network_metric(reference)),
      data(evaluators.get_references(), evaluators.get_road_names(), restriction_attributes),
      launcher(wording.get_style(), data, evaluators.get_length_units()),
      landmarks(wording.get_style(), network, reference), maneuvers(wording) {
    evaluators.set_language(wording.get_language().id);
}

// The network must be the very same object, and the restriction attributes must match in order as
// well as in name.
bool Directions_stages::fit(const Transportation_network_view& view,
                            const Route_settings& settings) const {
    return network == view.get_network() && time_attribute == settings.directions_time_attribute &&
           restriction_attributes == settings.restriction_attributes;
}

} // namespace Vorl_runtimecore::Dromik
