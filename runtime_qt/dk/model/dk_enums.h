#pragma once

#include "runtime_qt/core/qml_enums.h"

// The choices that the parameters of network analysis offer. A server default is never sent.
namespace VorlRuntimeQt {

using DKOutputLine = QmlEnums::DKOutputLine;
using enum QmlEnums::DKOutputLine;

using UTurnRestriction = QmlEnums::UTurnRestriction;
using enum QmlEnums::UTurnRestriction;

using DKOutputPolygon = QmlEnums::DKOutputPolygon;
using enum QmlEnums::DKOutputPolygon;

using DKTravelDirection = QmlEnums::DKTravelDirection;
using enum QmlEnums::DKTravelDirection;

using DirectionsOutputType = QmlEnums::DirectionsOutputType;
using enum QmlEnums::DirectionsOutputType;

// Numbered unlike AttributeUnits and the solver's units: never cast between them.
using DirectionsLengthUnit = QmlEnums::DirectionsLengthUnit;
using enum QmlEnums::DirectionsLengthUnit;

using DKTimeOfDayUsage = QmlEnums::DKTimeOfDayUsage;
using enum QmlEnums::DKTimeOfDayUsage;

} // namespace VorlRuntimeQt
