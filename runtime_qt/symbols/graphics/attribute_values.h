#pragma once

#include "core/map_renderer/renderers/graphic.h"

#include <QVariantMap>

// Attribute values on their way between Qt and the core.
namespace VorlRuntimeQt {

// Numbers keep their width and sign. A date-time that is not valid is null; whatever the core has
// no kind for (a date without time, a list) is empty, unless Qt reads it as a truth value.
Vorl_runtimecore::Values::Variant to_runtime_variant(const QVariant& value);

// A date comes in local time. Null, empty and unknown values are the invalid variant.
QVariant from_runtime_variant(const Vorl_runtimecore::Values::Variant& value);

Vorl_runtimecore::Values::Attribute_map to_runtime_attributes(const QVariantMap& attributes);
QVariantMap from_runtime_attributes(const Vorl_runtimecore::Values::Attribute_map& attributes);

} // namespace VorlRuntimeQt
