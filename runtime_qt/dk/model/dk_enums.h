#pragma once

// The choices that the parameters of network analysis offer. A server default is never sent.
namespace VorlRuntimeQt {

enum DKOutputLine : int {
    DKOutputLineNoLine,
    DKOutputLineStraight,
    DKOutputLineTrueShape,
    DKOutputLineTrueShapeWithMeasure,
    DKOutputLineServerDefault,
};

enum UTurnRestriction : int {
    UTurnRestrictionAllowBacktrack,
    UTurnRestrictionAtDeadEndsOnly,
    UTurnRestrictionNoBackTrack,
    UTurnRestrictionAtDeadEndsAndIntersections,
    UTurnRestrictionServerDefault,
};

enum DKOutputPolygon : int {
    DKOutputPolygonNoOutput,
    DKOutputPolygonSimplified,
    DKOutputPolygonDetailed,
    DKOutputPolygonServerDefault,
};

enum DKTravelDirection : int {
    DKTravelDirectionFromFacility,
    DKTravelDirectionToFacility,
    DKTravelDirectionServerDefault,
};

enum DirectionsOutputType : int {
    DirectionsOutputTypeComplete,
    DirectionsOutputTypeCompleteNoEvents,
    DirectionsOutputTypeInstructionsOnly,
    DirectionsOutputTypeStandard,
    DirectionsOutputTypeSummaryOnly,
};

// Numbered unlike AttributeUnits and the solver's units: never cast between them.
enum DirectionsLengthUnit : int {
    DirectionsLengthUnitFeet,
    DirectionsLengthUnitKilometers,
    DirectionsLengthUnitMeters,
    DirectionsLengthUnitMiles,
    DirectionsLengthUnitNauticalMiles,
    DirectionsLengthUnitYards,
    DirectionsLengthUnitServerDefault,
};

enum DKTimeOfDayUsage : int {
    DKTimeOfDayUsageStartTime,
    DKTimeOfDayUsageEndTime,
    DKTimeOfDayUsageNotUsed,
    DKTimeOfDayUsageServerDefault,
};

} // namespace VorlRuntimeQt
