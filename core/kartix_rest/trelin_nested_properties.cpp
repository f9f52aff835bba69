/*
 * Expands the list of each nested group of placement settings into the definitions of its class,
 * with the group's CIM type name. The lists are the ones that declare the classes, so a new
 * setting needs no change here, but a new group does.
 */
#include "core/kartix_rest/trelin_nested_properties.h"

#include "core/kartix_rest/json_fields.h"

namespace Vorl_runtimecore::Kartix_rest::CIM {

// Class, type name and list must belong together. The two zone lists share eight member names and
// keys and differ, apart from defaults, only in `center`, so they are easily confused.
KARTIX_DEFINE_PROPERTIES(Trelin_external_zone_priorities, "CIMTrelinExternalZonePriorities",
                         TRELIN_EXTERNAL_ZONE_PRIORITIES)

KARTIX_DEFINE_PROPERTIES(Trelin_internal_zone_priorities, "CIMTrelinInternalZonePriorities",
                         TRELIN_INTERNAL_ZONE_PRIORITIES)

KARTIX_DEFINE_PROPERTIES(Trelin_strategy_priorities, "CIMTrelinStrategyPriorities",
                         TRELIN_STRATEGY_PRIORITIES)

KARTIX_DEFINE_PROPERTIES(Trelin_stacking_separator, "CIMTrelinStackingSeparator",
                         TRELIN_STACKING_SEPARATOR)

KARTIX_DEFINE_PROPERTIES(Trelin_label_stacking_properties, "CIMTrelinLabelStackingProperties",
                         TRELIN_LABEL_STACKING_PROPERTIES)

KARTIX_DEFINE_PROPERTIES(Trelin_offset_along_line_properties, "CIMTrelinOffsetAlongLineProperties",
                         TRELIN_OFFSET_ALONG_LINE_PROPERTIES)

KARTIX_DEFINE_PROPERTIES(Trelin_rotation_properties, "CIMTrelinRotationProperties",
                         TRELIN_ROTATION_PROPERTIES)

} // namespace Vorl_runtimecore::Kartix_rest::CIM
