/*
 * Expands the list of placement settings once more, now for the definitions of its class, and ties
 * them to their CIM type name.
 */
#include "core/kartix_rest/trelin_label_placement_properties.h"

#include "core/kartix_rest/json_fields.h"

namespace Vorl_runtimecore::Kartix_rest::CIM {

KARTIX_DEFINE_PROPERTIES(Trelin_label_placement_properties, "CIMTrelinLabelPlacementProperties",
                         TRELIN_LABEL_PLACEMENT_PROPERTIES)

} // namespace Vorl_runtimecore::Kartix_rest::CIM
