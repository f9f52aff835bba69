/*
 * Supplies the tables behind Enums_converter: each specialization of names_ pairs the texts that
 * styles use with the enumerators of one enumeration. Both directions of convert scan a table from
 * its top and stop at the first match, so the order of rows matters wherever a value occurs twice.
 * Reading a text that has no row fails, apart from Origin_type, and so does writing a value that
 * has none; value_of turns the former into an exception. The header only declares names_, so
 * converting an enumeration that has no table fails at link time.
 */
#include "core/dromik/styles/enums_converter.h"

namespace Vorl_runtimecore::Dromik {

// Scoped to the function, `using enum` lets the tables share short enumerators such as `stop`,
// `none` and `unknown`, which would clash if they were all brought in at namespace level.
template <>
auto Enums_converter::names_<Directions_configuration::Recognizer_type>() -> std::span<const Name> {
    using enum Directions_configuration::Recognizer_type;
    // The array must be static: the returned span only points at it, and an ordinary local would
    // be gone by the time convert walks the rows. Name takes a member of any enumeration and keeps
    // just its number, so a row with a foreign enumerator would still compile.
    static constexpr Name names[]{
        {"eRTStop", stop},           {"eRTDepart", depart},
        {"eRTSimple", simple},       {"eRTSequence", sequence},
        {"eRTFork", fork},           {"eRTUTurn", u_turn},
        {"eRTEvent", event},         {"eRTRestrictionViolation", restriction_violation},
        {"eRTComplex", complex},     {"eRTAreaPassage", area_passage},
        {"eRTElevation", elevation}, {"eRTTurningArc", turning_arc},
        {"eRTTimeZone", time_zone},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Recognizer_parameter>()
    -> std::span<const Name> {
    using enum Directions_configuration::Recognizer_parameter;
    // "FactClassChange" is also what parse_recognizer_parameter assumes for a parameter with no
    // name; without this row such a parameter would throw.
    static constexpr Name names[]{
        {"FactClassChange", fact_class_change},
        {"ClassValue", class_value},
        {"FactConnectionRoad", fact_connection_road},
        {"FactIntersection", fact_intersection},
        {"DistanceThreshold", distance_threshold},
        {"DepartTowardThreshold", depart_toward_threshold},
        {"ConnectionThreshold", connection_threshold},
        {"RoundaboutThreshold", roundabout_threshold},
        {"Origin", origin},
        {"BuildingNameAttribute", building_name_attribute},
        {"ClosePointsThreshold", close_points_threshold},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Conflict_resolve_action>()
    -> std::span<const Name> {
    using enum Directions_configuration::Conflict_resolve_action;
    // Whole texts are compared, so rows that begin alike, such as "eCATRestrict" and
    // "eCATRestrictBeginning", can stand in either order.
    static constexpr Name names[]{
        {"eCATRestrict", restrict},
        {"eCATRestrictBeginning", restrict_beginning},
        {"eCATRestrictContinuation", restrict_continuation},
        {"eCATExtend", extend},
        {"eCATMerge", merge},
        {"eCATAbsorb", absorb},
        {"eCATReplacePrimary", replace_primary},
        {"eCATReplaceSecondary", replace_secondary},
        {"eCATMergeBeginning", merge_beginning},
        {"eCATMergeEnding", merge_ending},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Evaluator_type>() -> std::span<const Name> {
    using enum Directions_configuration::Evaluator_type;
    // No row stands for a missing type, and parse_single_evaluator converts whatever it has, so
    // each evaluator has to state one of these two.
    static constexpr Name names[]{{"eETSingle", single}, {"eETMultiple", multiple}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Instruction_type>()
    -> std::span<const Name> {
    using enum Directions_configuration::Instruction_type;
    // Several of these enumerators also occur in Recognizer_type, but with another prefix:
    // "eRTFork" is not accepted as an instruction, nor "eITFork" as a recognizer.
    static constexpr Name names[]{
        {"eITTurn", turn},
        {"eITUTurn", u_turn},
        {"eITFerry", ferry},
        {"eITHeader", header},
        {"eITFooter", footer},
        {"eITDepart", depart},
        {"eITArrive", arrive},
        {"eITFork", fork},
        {"eITRamp", ramp},
        {"eITEvent", event},
        {"eITRoundabout", roundabout},
        {"eITComplex", complex},
        {"eITElevation", elevation},
        {"eITPassage", passage},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Token_type>() -> std::span<const Name> {
    using enum Directions_configuration::Token_type;
    // parse_single_token picks the list that a token joins from this value; a row added here needs
    // a case in that switch, or its tokens are read and then dropped.
    static constexpr Name names[]{
        {"eTTSystem", system},
        {"eTTSector", sector},
        {"eTTSelect", select},
        {"eTTPosition", position},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Token_feed_type>() -> std::span<const Name> {
    using enum Directions_configuration::Token_feed_type;
    // Sector tokens and select tokens both draw on this table, as parse_single_token reads one
    // "feedType" for either.
    static constexpr Name names[]{
        {"eTFTAzimuth", azimuth},
        {"eTFTTurnAngle", turn_angle},
        {"eTFTForkSide", fork_side},
        {"eTFTLandmarkPosition", landmark_position},
        {"eTFTClassValue", class_value},
        {"eTFTDoorTransition", door_transition},
        {"eTFTElevationCourse", elevation_course},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Sector_type>() -> std::span<const Name> {
    using enum Directions_configuration::Sector_type;
    // Here `none` has a text of its own. parse_sectors gives it and `other` one place each, while
    // sectors of type `range` form a list.
    static constexpr Name names[]{{"eSSTRange", range}, {"eSSTNone", none}, {"eSSTOther", other}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Token_parameter_type>()
    -> std::span<const Name> {
    using enum Directions_configuration::Token_parameter_type;
    // `unknown` has no row. parse_token_parameter starts from it and keeps it when the name is not
    // found, and turning it back into text returns false.
    static constexpr Name names[]{
        {"SignID", sign_id},       {"Threshold", threshold}, {"SignIDAttribute", sign_id_attribute},
        {"Origin", origin},        {"Position", position},   {"ElementType", element_type},
        {"SystemKey", system_key},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Token_resource_key>()
    -> std::span<const Name> {
    using enum Directions_configuration::Token_resource_key;
    static constexpr Name names[]{
        {"", none},
        {"BelowThreshold", below_threshold},
        {"Standard", standard},
        {"SideLeft", side_left},
        {"SideRight", side_right},
    };
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Origin_type>() -> std::span<const Name> {
    using enum Directions_configuration::Origin_type;
    // In this table a text without a row still converts: convert answers `recorded`, even for a
    // misspelling such as "eOTbegin". In the other direction `recorded` finds no row and returns
    // false.
    static constexpr Name names[]{{"eOTBegin", begin}, {"eOTEnd", end}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Position_type>() -> std::span<const Name> {
    using enum Directions_configuration::Position_type;
    static constexpr Name names[]{{"ePTPrevious", previous}, {"ePTCurrent", current}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::System_key>() -> std::span<const Name> {
    using enum Directions_configuration::System_key;
    static constexpr Name names[]{{"eSKTDepartment", department},
                                  {"eSKTDestination", destination},
                                  {"eSKTDoorPosition", door_position}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Unit_style_type>() -> std::span<const Name> {
    using enum Directions_configuration::Unit_style_type;
    static constexpr Name names[]{{"Singular", singular}, {"Plural", plural}, {"Neutral", neutral}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Output_group_type>()
    -> std::span<const Name> {
    using enum Directions_configuration::Output_group_type;
    // parse_single_group compares the result with `stop` to recognize a time window, so the id of
    // a group affects how its strings are read.
    static constexpr Name names[]{{"Summary", summary}, {"Maneuver", maneuver}, {"Stop", stop}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Landmark_recognizer_type>()
    -> std::span<const Name> {
    using enum Directions_configuration::Landmark_recognizer_type;
    static constexpr Name names[]{{"eLRTGuidance", guidance}, {"eLRTPassage", passage}};
    return names;
}

template <>
auto Enums_converter::names_<Directions_configuration::Attribute_origin_type>()
    -> std::span<const Name> {
    using enum Directions_configuration::Attribute_origin_type;
    // Matched against the part of an attribute's origin before its first dot: "network.Level"
    // gives `network`.
    static constexpr Name names[]{{"", none}, {"network", network}, {"source", source}};
    return names;
}

template <>
auto Enums_converter::names_<Road_class>() -> std::span<const Name> {
    using enum Road_class;
    // `unknown` has a text here, so it converts both ways, in contrast to the `unknown` of
    // Token_parameter_type.
    static constexpr Name names[]{
        {"vorlRCUnknown", unknown},
        {"vorlRCStreet", street},
        {"vorlRCHighway", highway},
        {"vorlRCRamp", ramp},
        {"vorlRCFerry", ferry},
        {"vorlRCRoundabout", roundabout},
        {"vorlRCMajorRoad", major_road},
        {"vorlRCWalkway", walkway},
        {"vorlRCTurningArc", turning_arc},
        {"vorlRCStairs", stairs},
        {"vorlRCEscalator", escalator},
        {"vorlRCElevator", elevator},
        {"vorlRCPedestrianRamp", pedestrian_ramp},
    };
    return names;
}

template <>
auto Enums_converter::names_<Source_type>() -> std::span<const Name> {
    using enum Source_type;
    static constexpr Name names[]{
        {"eSTUnknown", unknown},
        {"eSTStreets", streets},
        {"eSTWalkways", walkways},
        {"eSTElevations", elevations},
    };
    return names;
}

template <>
auto Enums_converter::names_<Fork_side>() -> std::span<const Name> {
    using enum Fork_side;
    static constexpr Name names[]{
        {"eCVTForkSideLeft", left}, {"eCVTForkSideRight", right}, {"eCVTForkSideCenter", center}};
    return names;
}

template <>
auto Enums_converter::names_<Elevation_course>() -> std::span<const Name> {
    using enum Elevation_course;
    static constexpr Name names[]{{"eECUp", up}, {"eECDown", down}};
    return names;
}

template <>
auto Enums_converter::names_<Door_transition_type>() -> std::span<const Name> {
    using enum Door_transition_type;
    // Inside this function `exit` means the enumerator, since the declaration above hides the C
    // library function of that name.
    static constexpr Name names[]{{"eDTTEnter", enter}, {"eDTTExit", exit}, {"eDTTPass", pass}};
    return names;
}

template <>
auto Enums_converter::names_<Landmark_position>() -> std::span<const Name> {
    using enum Landmark_position;
    static constexpr Name names[]{
        {"eCVTLandmarkSideLeft", side_left},
        {"eCVTLandmarkSideRight", side_right},
        {"eCVTLandmarkNearCornerLeft", near_corner_left},
        {"eCVTLandmarkNearCornerRight", near_corner_right},
        {"eCVTLandmarkFarCornerLeft", far_corner_left},
        {"eCVTLandmarkFarCornerRight", far_corner_right},
    };
    return names;
}

template <>
auto Enums_converter::names_<Stop_type>() -> std::span<const Name> {
    using enum Stop_type;
    static constexpr Name names[]{
        {"Header", header},
        {"Depart", depart},
        {"Footer", footer},
        {"Arrive", arrive},
    };
    return names;
}

template <>
auto Enums_converter::names_<Department_type>() -> std::span<const Name> {
    using enum Department_type;
    // `continue` is a reserved word in C++, so the text "Continue" maps to an enumerator that is
    // spelled differently.
    static constexpr Name names[]{{"Start", start}, {"Continue", continuation}};
    return names;
}

template <>
auto Enums_converter::names_<Route_result::Direction_maneuver_type>() -> std::span<const Name> {
    using enum Route_result::Direction_maneuver_type;
    // No text and no enumerator occurs twice, so convert does not depend on the order of these
    // rows. A second text for an enumerator would have to go below the one that should be written
    // back.
    static constexpr Name names[]{
        {"", unknown},
        {"vorlDMTStop", stop},
        {"vorlDMTStraight", straight},
        {"vorlDMTBearLeft", bear_left},
        {"vorlDMTBearRight", bear_right},
        {"vorlDMTTurnLeft", turn_left},
        {"vorlDMTTurnRight", turn_right},
        {"vorlDMTSharpLeft", sharp_left},
        {"vorlDMTSharpRight", sharp_right},
        {"vorlDMTUTurn", u_turn},
        {"vorlDMTFerry", ferry},
        {"vorlDMTRoundabout", roundabout},
        {"vorlDMTHighwayMerge", highway_merge},
        {"vorlDMTHighwayExit", highway_exit},
        {"vorlDMTHighwayChange", highway_change},
        {"vorlDMTForkCenter", fork_center},
        {"vorlDMTForkLeft", fork_left},
        {"vorlDMTForkRight", fork_right},
        {"vorlDMTDepart", depart},
        {"vorlDMTTripItem", trip_item},
        {"vorlDMTEndOfFerry", end_of_ferry},
        {"vorlDMTRampRight", ramp_right},
        {"vorlDMTRampLeft", ramp_left},
        {"vorlDMTTurnLeftRight", turn_left_right},
        {"vorlDMTTurnRightLeft", turn_right_left},
        {"vorlDMTTurnRightRight", turn_right_right},
        {"vorlDMTTurnLeftLeft", turn_left_left},
        {"vorlDMTPedestrianRamp", pedestrian_ramp},
        {"vorlDMTElevator", elevator},
        {"vorlDMTEscalator", escalator},
        {"vorlDMTStairs", stairs},
        {"vorlDMTPassage", passage},
    };
    return names;
}

// Networks know neither yards nor seconds.
template <>
auto Enums_converter::names_<Attribute_units>() -> std::span<const Name> {
    using enum Attribute_units;
    // "Yard" and "Second" are accepted and both become `unknown`, whereas a text outside the
    // table, such as "Inch", makes convert return false. Writing `unknown` gives "Yard", the first
    // of the two, so "Second" does not survive a round trip.
    static constexpr Name names[]{
        {"Mile", miles},   {"Kilometer", kilometers},        {"Meter", meters},   {"Foot", feet},
        {"Yard", unknown}, {"NauticalMile", nautical_miles}, {"Second", unknown},
    };
    return names;
}

template <>
auto Enums_converter::names_<Route_result::Direction_string_type>() -> std::span<const Name> {
    using enum Route_result::Direction_string_type;
    // Several texts share a value, and the order of rows decides which is written back: `time`
    // gives "Time", never "FullTime", and `summary` gives "Drive". "General" reads as `summary`,
    // not as `general`; the latter comes from "DayEnd", "RestBreak" and "AfterBreak" and is never
    // written, as convert refuses it before it reaches the table. `time_window` has no row;
    // parse_single_group recognizes it by its string id instead.
    static constexpr Name names[]{
        {"DayEnd", general},
        {"RestBreak", general},
        {"AfterBreak", general},
        {"Length", length},
        {"Time", time},
        {"FullTime", time},
        {"Drive", summary},
        {"General", summary},
        {"ViolationTime", violation_time},
        {"WaitTime", wait_time},
        {"StayTime", service_time},
        {"ETA", estimated_arrival_time},
        {"CumulLength", cumulative_length},
        {"Street", street_name},
        {"AltNames", alternative_name},
        {"Branch", branch},
        {"Toward", toward},
        {"CrossStreet", cross_street},
        {"Exit", exit},
    };
    return names;
}

} // namespace Vorl_runtimecore::Dromik
