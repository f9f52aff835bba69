// What the built-in styles recognize along a route, and which string words each finding.
//
// A rule joins conditions by And, Or and Not. A condition is a fact of the first table, such as
// "@NameChanged", or a call of a function that evaluators/rule_conditions.cpp lists. Functions see
// the attributes that built_in_styles.cpp lists, such as TURNANGLE, on both sides of a junction.
// No rule sees other findings: recognizers/recognition_launcher.h has those of a whole route.

#include "core/dromik/styles/style_writer.h"

#include <span>

namespace Vorl_runtimecore::Dromik::Built_in_styles {

namespace {

// One entry of the facts list. An id may recur for different styles, as Intersection does for
// roads and campus. No function in this file reads the styles of this or the later tables; the
// rows go to Style_writer::array_member with that field in them.
struct Fact_row {
    Styles styles;
    std::string_view id;
    std::string_view rule{};
};

// @AzimuthChange holds for any TURNANGLE but 0, @TurnAzimuth only for the range from 45 to 315. An
// angle of 350 is thus a change of direction but not a turn. Rules name a fact with the @ sign,
// while recognizer parameters and checkFact name it without, so renaming Intersection means
// searching for both forms.
constexpr Fact_row facts[]{
    {roads, "Intersection"},
    {campus, "Intersection", "Not checkValue(FROMVALENCY, 1)"},
    {all, "NameChanged", "changed(NAME)"},
    {all, "AzimuthChange", "Not checkValue(TURNANGLE, 0)"},
    {roads, "ClassChange", "changed(ROADGROUP)"},
    {all, "BorderCrossing", "changed(CROSSADMINBORDER)"},
    {navigation, "TimeChanged", "changed(UTC_SHIFT)"},
    {roads, "ExitFerry", "changedFrom(ROADGROUP, vorlRCFerry)"},
    {roads, "EnterFerry", "changedTo(ROADGROUP, vorlRCFerry)"},
    {roads, "TurnAzimuth", "checkRange(TURNANGLE, 45, 315)"},
    {campus, "TurningArc", "checkValue(ROADGROUP, vorlRCTurningArc)"},
};

// Distances are miles.
struct Recognizer_row {
    struct Parameter {
        const char* name = "";
        const char* value = "";
    };

    Styles styles;
    // The key by which conflict and instruction rows refer to a finding. It differs from a fact's
    // id even where the two are spelled alike, as with the campus TurningArc.
    std::string_view id;
    // Several ids can share a type and differ in their parameters: RampOn and Roundabout are both
    // eRTSequence, told apart by ClassValue alone.
    std::string_view type;
    std::string_view rule{};
    // In metres, the UTurn thresholds of 0.031 and 0.25 are about 50 and 402, the ComplexTurn
    // distance of 0.04 is about 64, and the campus ClosePointsThreshold of 0.00006 is about 0.1.
    Parameter parameters[3]{};
};

// The SimpleTurn rows of desktop and navigation differ in their angles. Where a road bends by 35
// with no intersection and no new name, desktop needs @TurnAzimuth, which starts at 45, and finds
// nothing; navigation accepts 30 to 330 and finds a turn. At an intersection neither looks at the
// angle, so going straight on is a finding too, and the instruction rules have to sort it out. The
// last part of the Ferry rule serves a new name on board, when the road group stays the same.
constexpr Recognizer_row recognizers[]{
    {roads, "Stop", "eRTStop"},
    {roads,
     "Department",
     "eRTDepart",
     "",
     {{"FactConnectionRoad", "Intersection"}, {"DepartTowardThreshold", "1.0"}}},
    {desktop, "SimpleTurn", "eRTSimple",
     "@Intersection Or @NameChanged Or (@AzimuthChange And @TurnAzimuth)"},
    {navigation, "SimpleTurn", "eRTSimple",
     "@Intersection Or @NameChanged Or (@AzimuthChange And checkRange(TURNANGLE, 30, 330))"},
    {navigation, "CrossingBorder", "eRTSimple", "@BorderCrossing"},
    {roads, "Ferry", "eRTSimple",
     "@EnterFerry Or @ExitFerry Or (checkValue(ROADGROUP, vorlRCFerry) And @NameChanged)"},
    {roads,
     "RampOn",
     "eRTSequence",
     "",
     {{"FactClassChange", "ClassChange"}, {"ClassValue", "vorlRCRamp"}}},
    {roads,
     "Roundabout",
     "eRTSequence",
     "",
     {{"FactClassChange", "ClassChange"}, {"ClassValue", "vorlRCRoundabout"}}},
    {roads,
     "UTurn",
     "eRTUTurn",
     "",
     {{"FactClassChange", "ClassChange"},
      {"ConnectionThreshold", "0.031"},
      {"RoundaboutThreshold", "0.25"}}},
    {roads,
     "Fork",
     "eRTFork",
     "",
     {{"FactClassChange", "ClassChange"}, {"FactIntersection", "Intersection"}}},
    {desktop,
     "ComplexTurn",
     "eRTComplex",
     "@Intersection And @TurnAzimuth",
     {{"DistanceThreshold", "0.04"}, {"Origin", "SecondSimpleTurn"}}},
    {desktop, "Events", "eRTEvent", "@BorderCrossing"},
    {desktop, "ViolatedRestriction", "eRTRestrictionViolation"},
    {desktop, "TZChanged", "eRTTimeZone"},
    {campus, "Stop", "eRTStop"},
    {campus,
     "Department",
     "eRTDepart",
     "",
     {{"FactConnectionRoad", "Intersection"},
      {"DepartTowardThreshold", "1.0"},
      {"ClosePointsThreshold", "0.00006"}}},
    {campus, "Elevation", "eRTElevation"},
    {campus, "DoorPassage", "eRTAreaPassage", "", {{"BuildingNameAttribute", "CROSSADMINBORDER"}}},
    {campus, "TurningArc", "eRTTurningArc"},
    {campus,
     "SimpleTurn",
     "eRTSimple",
     "@NameChanged And Not checkSource(eSTElevations)",
     {{"ClosePointsThreshold", "0.00006"}}},
    {campus, "EnterBuilding", "eRTEvent", "@BorderCrossing"},
    {campus, "ViolatedRestriction", "eRTRestrictionViolation"},
};

struct Conflict_row {
    Styles styles;
    int priority;
    // Either side of a conflict may be a recognizer's id or the result of another row. RampTo and
    // RoundaboutRamp, for instance, have no recognizer and arise only from this table.
    std::string_view primary;
    std::string_view secondary;
    std::string_view action;
    // A new name needs instruction rows in the table of each style that can produce it, as
    // TurnAfterStop has for desktop and navigation.
    std::string_view result{};
    // Set only in rows that also have a result.
    std::string_view origin{};
};

// Some rows take what others produce, and the priorities follow that chain: RoundaboutRamp is made
// at 2 and meets RampTo at 3; TurningArcAndDoorPassage is made at 1 and meets SimpleTurn at 2.
// Changing a priority can part a row from the finding it needs. The rows are not sorted by
// priority, and a pair may stand here twice, as Roundabout and UTurn do at 2 and 3 with different
// actions.
constexpr Conflict_row conflicts[]{
    {navigation, 1, "Stop", "SimpleTurn", "eCATRestrictBeginning"},
    {roads, 1, "Stop", "UTurn", "eCATRestrictBeginning"},
    {roads, 1, "Stop", "Fork", "eCATRestrictBeginning"},
    {roads, 1, "Department", "SimpleTurn", "eCATRestrictBeginning"},
    {roads, 1, "Department", "UTurn", "eCATRestrictBeginning"},
    {roads, 1, "Department", "Fork", "eCATRestrictBeginning"},
    {desktop, 1, "ComplexTurn", "ComplexTurn", "eCATRestrict"},
    {roads, 1, "Ferry", "SimpleTurn", "eCATRestrict"},
    {roads, 1, "RampOn", "SimpleTurn", "eCATRestrictContinuation"},
    {desktop, 1, "RampOn", "ComplexTurn", "eCATRestrictContinuation"},
    {roads, 1, "Roundabout", "SimpleTurn", "eCATRestrict"},
    {desktop, 1, "Roundabout", "ComplexTurn", "eCATRestrict"},
    {roads, 1, "UTurn", "SimpleTurn", "eCATRestrict"},
    {desktop, 1, "UTurn", "ComplexTurn", "eCATRestrict"},
    {roads, 1, "UTurn", "Fork", "eCATRestrict"},
    {roads, 1, "Fork", "SimpleTurn", "eCATRestrictBeginning"},
    {desktop, 1, "Fork", "ComplexTurn", "eCATRestrictBeginning"},
    {roads, 1, "RampOn", "Fork", "eCATRestrictBeginning", "RampTo"},
    {navigation, 1, "CrossingBorder", "Ferry", "eCATMerge"},
    {roads, 2, "Stop", "RampOn", "eCATMerge"},
    {desktop, 2, "ComplexTurn", "UTurn", "eCATReplacePrimary"},
    {desktop, 2, "ComplexTurn", "Roundabout", "eCATReplacePrimary"},
    {desktop, 2, "ComplexTurn", "RampOn", "eCATReplacePrimary"},
    {desktop, 2, "ComplexTurn", "RampTo", "eCATReplacePrimary"},
    {desktop, 2, "ComplexTurn", "Fork", "eCATReplacePrimary"},
    {desktop, 2, "ComplexTurn", "Ferry", "eCATReplacePrimary"},
    {roads, 2, "RampOn", "Roundabout", "eCATExtend", "RampTo", "RoundaboutEnd"},
    {roads, 2, "Roundabout", "RampOn", "eCATMerge", "RoundaboutRamp", "RoundaboutEnd"},
    {roads, 2, "UTurn", "RampOn", "eCATAbsorb", "UTurnViaRamp"},
    {roads, 2, "Roundabout", "UTurn", "eCATAbsorb", "UTurnViaRoundabout"},
    {roads, 3, "Roundabout", "UTurn", "eCATMergeEnding"},
    {roads, 3, "RampTo", "Roundabout", "eCATExtend", "RampTo", "RoundaboutEnd"},
    {roads, 3, "RampTo", "RampOn", "eCATMerge", "RampTo"},
    {roads, 3, "RampTo", "RoundaboutRamp", "eCATExtend", "RampTo"},
    {desktop, 3, "ComplexTurn", "SimpleTurn", "eCATRestrict"},
    {navigation, 2, "CrossingBorder", "SimpleTurn", "eCATMerge", "CrossingBorderAndTurn"},
    {navigation, 3, "CrossingBorderAndTurn", "Ferry", "eCATMerge"},
    {navigation, 3, "CrossingBorderAndTurn", "RampOn", "eCATMerge"},
    {roads, 3, "Stop", "SimpleTurn", "eCATReplaceSecondary", "TurnAfterStop"},
    {campus, 1, "Elevation", "SimpleTurn", "eCATRestrict"},
    {campus, 1, "Elevation", "TurningArc", "eCATRestrict"},
    {campus, 1, "TurningArc", "SimpleTurn", "eCATRestrict"},
    {campus, 1, "TurningArc", "Department", "eCATMerge"},
    {campus, 1, "Elevation", "Department", "eCATMerge"},
    {campus, 1, "Department", "SimpleTurn", "eCATMerge"},
    {campus, 2, "TurningArc", "TurningArc", "eCATMerge", "DoubleTurn", "SecondTurningArc"},
    {campus, 1, "DoorPassage", "SimpleTurn", "eCATMerge", "DoorPassageAndTurn"},
    {campus, 1, "DoorPassage", "TurningArc", "eCATReplacePrimary", "DoorPassageBeforeTurningArc"},
    {campus, 1, "DoorPassage", "Department", "eCATReplacePrimary", "DoorPassageBeforeDepartment"},
    {campus, 1, "TurningArc", "DoorPassage", "eCATMergeEnding", "TurningArcAndDoorPassage"},
    {campus, 2, "TurningArcAndDoorPassage", "SimpleTurn", "eCATRestrict"},
};

// The rows of one recognizer follow each other; the first whose rule holds is taken.
struct Instruction_row {
    // A recognizer's id or the result of a conflict row. write_evaluators begins a new object when
    // this changes, so a group split in two would give two objects for one id.
    std::string_view recognizer;
    std::string_view type;
    std::string_view resource;
    // A row without a rule is the fallback of its group and stands last in it; placed earlier it
    // would hide the rows after it.
    std::string_view rule{};
    // Filled only in rows for boarding or departing by ferry.
    std::string_view summary{};
};

// Order matters within a group. A departure by ferry also fits the rule of ManeuverAnyRoad, which
// excludes only roundabouts, so the ferry row has to precede it. Roundabout goes from narrow to
// wide: staying on the same named highway or major road, then ending on the roundabout itself,
// then the rest. For SimpleTurn it can be that no rule holds, as when a ramp runs onto a highway
// of another name: the first row excludes ramps, the second a change of name, the third highways.
constexpr Instruction_row desktop_instructions[]{
    {"Stop", "eITHeader", "ManeuverHeader",
     "checkKey(keyStopInfo, Header) And checkKey(keyStopInfo, Depart)"},
    {"Stop", "eITFooter", "ManeuverFooter",
     "checkKey(keyStopInfo, Footer) And checkKey(keyStopInfo, Arrive)"},
    {"Stop", "eITDepart", "ManeuverDepart",
     "checkKey(keyStopInfo, Depart) And Not checkKey(keyStopInfo, Header)"},
    {"Stop", "eITArrive", "ManeuverArrive",
     "checkKey(keyStopInfo, Arrive) And Not checkKey(keyStopInfo, Footer)"},
    {"Department", "eITFerry", "ManeuverFerry",
     "checkKey(keyDepartment, Start) And checkValue(ROADGROUP, vorlRCFerry)",
     "ManeuverFerryBypass"},
    {"Department", "eITTurn", "ManeuverAnyRoad",
     "checkKey(keyDepartment, Start) And Not checkValue(ROADGROUP, vorlRCRoundabout)"},
    {"Department", "eITTurn", "ManeuverStopArrive",
     "checkKey(keyDepartment, Continue) And Not checkValue(ROADGROUP, vorlRCRoundabout)"},
    {"SimpleTurn", "eITTurn", "ManeuverOntoHighway",
     "Not changedFrom(ROADGROUP, vorlRCRamp) And checkValue(ROADGROUP, vorlRCHighway) And "
     "@NameChanged"},
    {"SimpleTurn", "eITTurn", "ManeuverPathCurves",
     "@Intersection And Not @NameChanged And (@TurnAzimuth Or @OWN_FORK)"},
    {"SimpleTurn", "eITTurn", "ManeuverTurnOntoLocalRoad",
     "@NameChanged And Not checkValue(ROADGROUP, vorlRCHighway) And (@AzimuthChange Or Not "
     "checkValue(NAME, eNull))"},
    {"ComplexTurn", "eITComplex", "ManeuverDoubleTurn"},
    {"TurnAfterStop", "eITTurn", "ManeuverOntoHighway", "checkValue(ROADGROUP, vorlRCHighway)"},
    {"TurnAfterStop", "eITTurn", "ManeuverPathCurves",
     "@Intersection And Not @NameChanged And (@TurnAzimuth Or @OWN_FORK)"},
    {"TurnAfterStop", "eITTurn", "ManeuverTurnOntoLocalRoad",
     "@NameChanged And Not checkValue(ROADGROUP, vorlRCHighway)"},
    {"UTurnViaRamp", "eITUTurn", "ManeuverUTurnViaRamp"},
    {"UTurnViaRoundabout", "eITUTurn", "ManeuverUTurnViaRoundabout"},
    {"UTurn", "eITUTurn", "ManeuverUTurn"},
    {"Ferry", "eITFerry", "ManeuverFerry",
     "@EnterFerry Or (checkValue(ROADGROUP, vorlRCFerry) And @NameChanged)", "ManeuverFerryBypass"},
    {"Ferry", "eITTurn", "ManeuverEndOfFerry", "@ExitFerry"},
    {"Fork", "eITFork", "ManeuverFork"},
    {"Roundabout", "eITEvent", "EventTakeRoundaboutToStay",
     "Not (changed(NAME) Or checkValue(NAME, eNull) Or changed(ROADGROUP) Or checkTurnAngle(90, "
     "270)) And (checkValue(ROADGROUP, vorlRCHighway) Or checkValue(ROADGROUP, vorlRCMajorRoad))"},
    {"Roundabout", "eITRoundabout", "ManeuverStopOnRoundabout",
     "checkValue(ROADGROUP, vorlRCRoundabout) And Not @NameChanged"},
    {"Roundabout", "eITRoundabout", "ManeuverSkipRoundabout"},
    {"RoundaboutRamp", "eITRoundabout", "ManeuverSkipRoundaboutRamp"},
    {"RampOn", "eITRamp", "ManeuverSkipHighwayRamps",
     "checkValue(ROADGROUP, vorlRCHighway) And (checkFact(Intersection) Or changed(NAME))"},
    {"RampOn", "eITRamp", "ManeuverSkipSignpostRamps", "checkFact(Intersection) Or changed(NAME)"},
    {"RampTo", "eITRamp", "ManeuverSkipSignpostRamps"},
    {"TZChanged", "eITEvent", "EventTimeChanged"},
    {"Events", "eITEvent", "EventCrossingBorder", "@BorderCrossing"},
    {"ViolatedRestriction", "eITEvent", "EventRestrictionViolation"},
};

// SimpleTurn rules lean more on the angle than for desktop. A local road with a new name straight
// ahead gets a text there but none here, where TURNANGLE must lie in the range from 20 to 340. A
// turn of 90 from one highway to another of a different name fits both mobManeuverOntoHighway and
// mobHighwayChanges, and the earlier row wins; at 40 only the second holds. For RampOn, 20 towards
// a highway gives mobManeuverSkipHighwayRamps, while 90 falls through to the next row.
constexpr Instruction_row navigation_instructions[]{
    {"Stop", "eITHeader", "mobManeuverHeader",
     "checkKey(keyStopInfo, Header) And checkKey(keyStopInfo, Depart)"},
    {"Stop", "eITFooter", "mobManeuverFooter",
     "checkKey(keyStopInfo, Footer) And checkKey(keyStopInfo, Arrive)"},
    {"Stop", "eITDepart", "mobManeuverDepart",
     "checkKey(keyStopInfo, Depart) And Not checkKey(keyStopInfo, Header)"},
    {"Stop", "eITArrive", "mobManeuverArrive",
     "checkKey(keyStopInfo, Arrive) And Not checkKey(keyStopInfo, Footer)"},
    {"Department", "eITFerry", "ManeuverFerry",
     "checkKey(keyDepartment, Start) And checkValue(ROADGROUP, vorlRCFerry)",
     "mobManeuverFerryBypass"},
    {"Department", "eITTurn", "mobManeuverAnyRoad",
     "checkKey(keyDepartment, Start) And Not checkValue(ROADGROUP, vorlRCRoundabout)"},
    {"Department", "eITTurn", "mobManeuverStopArrive",
     "checkKey(keyDepartment, Continue) And Not checkValue(ROADGROUP, vorlRCRoundabout)"},
    {"SimpleTurn", "eITTurn", "mobManeuverOntoHighway",
     "checkValue(ROADGROUP, vorlRCHighway) And Not changedFrom(ROADGROUP, vorlRCRamp) And "
     "checkRange(TURNANGLE, 55, 330)"},
    {"SimpleTurn", "eITTurn", "mobHighwayChanges",
     "Not changed(ROADGROUP) And checkValue(ROADGROUP, vorlRCHighway) And @NameChanged And "
     "(@AzimuthChange Or Not checkValue(NAME, eNull))"},
    {"SimpleTurn", "eITTurn", "mobManeuverPathCurves",
     "@Intersection And Not @NameChanged And (@TurnAzimuth Or @OWN_FORK)"},
    {"SimpleTurn", "eITTurn", "mobManeuverTurnOntoLocalRoad",
     "@NameChanged And Not checkValue(ROADGROUP, vorlRCHighway) And checkRange(TURNANGLE, 20, "
     "340)"},
    {"TurnAfterStop", "eITTurn", "mobManeuverOntoHighway", "checkValue(ROADGROUP, vorlRCHighway)"},
    {"TurnAfterStop", "eITTurn", "mobManeuverPathCurves",
     "@Intersection And Not @NameChanged And (@TurnAzimuth Or @OWN_FORK)"},
    {"TurnAfterStop", "eITTurn", "mobManeuverTurnOntoLocalRoad",
     "@NameChanged And Not checkValue(ROADGROUP, vorlRCHighway) And checkRange(TURNANGLE, 20, "
     "340)"},
    {"CrossingBorder", "eITTurn", "mobManeuverCrossingBorderFerry",
     "checkValue(ROADGROUP, vorlRCFerry)"},
    {"CrossingBorder", "eITTurn", "mobManeuverCrossingBorder"},
    {"CrossingBorderAndTurn", "eITTurn", "mobManeuverCrossingBorderFerry",
     "checkValue(ROADGROUP, vorlRCFerry)"},
    {"CrossingBorderAndTurn", "eITTurn", "mobManeuverCrossingBorderTurn"},
    {"UTurnViaRamp", "eITUTurn", "mobManeuverUTurnViaRamp"},
    {"UTurnViaRoundabout", "eITUTurn", "mobManeuverUTurnViaRoundabout"},
    {"UTurn", "eITUTurn", "mobManeuverUTurn"},
    {"Ferry", "eITFerry", "mobManeuverFerry",
     "@EnterFerry Or (checkValue(ROADGROUP, vorlRCFerry) And @NameChanged)",
     "mobManeuverFerryBypass"},
    {"Ferry", "eITTurn", "mobManeuverEndOfFerry", "@ExitFerry"},
    {"Fork", "eITFork", "mobManeuverFork"},
    {"Roundabout", "eITRoundabout", "mobManeuverStopOnRoundabout",
     "checkValue(ROADGROUP, vorlRCRoundabout) And Not @NameChanged"},
    {"Roundabout", "eITRoundabout", "mobManeuverSkipRoundabout"},
    {"RoundaboutRamp", "eITRoundabout", "mobManeuverSkipRoundaboutRamp"},
    {"RampOn", "eITRamp", "mobManeuverSkipHighwayRamps",
     "checkValue(ROADGROUP, vorlRCHighway) And Not checkRange(TURNANGLE, 60, 330)"},
    {"RampOn", "eITRamp", "mobManeuverSkipSignpostRamps"},
    {"RampTo", "eITRamp", "mobManeuverSkipSignpostRamps"},
};

// CROSSADMINBORDER holds the building here, and eNull stands for being outside. A turn that also
// enters a building, not from an elevator, is passed over by the first rows, which want no
// @BorderCrossing, and by campusManeuverEnter, which wants no @AzimuthChange; it reaches the
// second campusManeuverTurnToHallway row near the end. Going straight from one building into
// another fits neither the exit nor the enter rule, since eNull is on neither side. TurningArc
// takes the case without keyDestination first, TurningArcAndDoorPassage takes it last.
constexpr Instruction_row campus_instructions[]{
    {"Stop", "eITHeader", "campusManeuverHeader",
     "checkKey(keyStopInfo, Header) And checkKey(keyStopInfo, Depart)"},
    {"Stop", "eITFooter", "campusManeuverFooter",
     "checkKey(keyStopInfo, Footer) And checkKey(keyStopInfo, Arrive)"},
    {"Stop", "eITDepart", "campusManeuverDepart",
     "checkKey(keyStopInfo, Depart) And Not checkKey(keyStopInfo, Header)"},
    {"Stop", "eITArrive", "campusManeuverArrive",
     "checkKey(keyStopInfo, Arrive) And Not checkKey(keyStopInfo, Footer)"},
    {"Department", "eITTurn", "campusManeuverDepartHallway",
     "checkKey(keyDepartment, Start) And Not checkValue(CROSSADMINBORDER, eNull)"},
    {"Department", "eITTurn", "campusManeuverDepartWalkway", "checkKey(keyDepartment, Start)"},
    {"Department", "eITTurn", "campusManeuverContinueHallway",
     "checkKey(keyDepartment, Continue) And Not checkValue(CROSSADMINBORDER, eNull)"},
    {"Department", "eITTurn", "campusManeuverContinueWalkway", "checkKey(keyDepartment, Continue)"},
    {"TurningArc", "eITTurn", "campusManeuverArcTo", "Not checkKey(keyDestination)"},
    {"TurningArc", "eITTurn", "campusManeuverArcToHallway",
     "Not checkValue(CROSSADMINBORDER, eNull)"},
    {"TurningArc", "eITTurn", "campusManeuverArcToWalkway", "checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnToHallway",
     "@AzimuthChange And Not changedFrom(ROADGROUP, vorlRCElevator) And Not @BorderCrossing And "
     "Not checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnToWalkway",
     "@AzimuthChange And Not changedFrom(ROADGROUP, vorlRCElevator) And Not @BorderCrossing"},
    {"SimpleTurn", "eITTurn", "campusManeuverExit",
     "Not @AzimuthChange And @BorderCrossing And checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverEnter",
     "Not @AzimuthChange And @BorderCrossing And changedFrom(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnHallway",
     "changedFrom(ROADGROUP, vorlRCElevator) And Not checkValue(CROSSADMINBORDER, eNull) "},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnWalkway",
     "changedFrom(ROADGROUP, vorlRCElevator)"},
    {"SimpleTurn", "eITTurn", "campusManeuverContinueHallway",
     "Not @AzimuthChange And Not checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverContinueWalkway",
     "Not @AzimuthChange And checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnToHallway",
     "Not checkValue(CROSSADMINBORDER, eNull)"},
    {"SimpleTurn", "eITTurn", "campusManeuverTurnToWalkway"},
    {"DoubleTurn", "eITComplex", "campusManeuverDoubleTurn"},
    {"Elevation", "eITElevation", "campusManeuverElevation"},
    {"EnterBuilding", "eITEvent", "campusEventEnterBuilding",
     "@BorderCrossing And Not checkValue(CROSSADMINBORDER, eNull)"},
    {"EnterBuilding", "eITEvent", "campusEventLeaveBuilding", "@BorderCrossing"},
    {"DoorPassage", "eITPassage", "campusManeuverDoor", "checkKey(keyLastRoad)"},
    {"DoorPassage", "eITPassage", "campusManeuverDoorTo"},
    {"DoorPassageAndTurn", "eITTurn", "campusManeuverDoorToHallway",
     "Not checkValue(CROSSADMINBORDER, eNull)"},
    {"DoorPassageAndTurn", "eITTurn", "campusManeuverDoorToWalkway"},
    {"DoorPassageBeforeTurningArc", "eITPassage", "campusManeuverDoor"},
    {"DoorPassageBeforeDepartment", "eITPassage", "campusManeuverDoor"},
    {"TurningArcAndDoorPassage", "eITTurn", "campusManeuverTakeDoorToWalkway",
     "checkKey(keyDestination) And checkValue(CROSSADMINBORDER, eNull)"},
    {"TurningArcAndDoorPassage", "eITTurn", "campusManeuverTakeDoorToHallway",
     "checkKey(keyDestination)"},
    {"TurningArcAndDoorPassage", "eITTurn", "campusManeuverTakeDoor"},
    {"ViolatedRestriction", "eITEvent", "campusEventRestrictionViolation"},
};

void write_recognizer(Style_writer& writer, const Recognizer_row& row) {
    writer.object({{"id", row.id}, {"type", row.type}, {"rule", row.rule}}, [&] {
        writer.array_member("params", [&] {
            // All three slots are passed on, including those that a row leaves with an empty name
            // and value.
            for (const Recognizer_row::Parameter& parameter : row.parameters)
                writer.parameter(parameter.name, parameter.value);
        });
    });
}

void write_conflict(Style_writer& writer, const Conflict_row& row) {
    // The priority is a number and is added in the callback, apart from the members that are text.
    writer.object({{"primary", row.primary},
                   {"secondary", row.secondary},
                   {"action", row.action},
                   {"result", row.result},
                   {"origin", row.origin}},
                  [&] { writer.member("priority").add_int32(row.priority); });
}

void write_instruction(Style_writer& writer, const Instruction_row& row) {
    writer.object({{"type", row.type}, {"rule", row.rule}}, [&] {
        writer.array_member("resource", [&] {
            writer.resource("", row.resource);
            // Outside the ferry rows this passes an empty string.
            writer.resource("drive", row.summary);
        });
    });
}

// Turns each run of rows with one recognizer into one object; the three Department rows of desktop
// become one object with three instructions. The outer loop has no step of its own: the innermost
// loop moves row, captured by reference, past the group. That needs the writer to run both
// callbacks once and before it returns, or the outer loop would not advance. The first row of a
// run matches its own id, so a pass moves on by at least one row.
void write_evaluators(Style_writer& writer, std::span<const Instruction_row> rows) {
    for (auto row = rows.begin(); row != rows.end();) {
        const std::string_view id = row->recognizer;
        // Only the desktop table has Events, so the other two yield eETSingle throughout, even for
        // the event rows of EnterBuilding.
        const std::string_view type = id == "Events" ? "eETMultiple" : "eETSingle";
        writer.object({{"recognizerId", id}, {"type", type}}, [&] {
            writer.array_member("instruction", [&] {
                for (; row != rows.end() && row->recognizer == id; ++row)
                    write_instruction(writer, *row);
            });
        });
    }
}

} // namespace

// The later lists build on the earlier ones: recognizers name facts, conflicts name recognizers or
// each other's results, and evaluators name findings of both kinds and use facts in their rules.
// The links are plain strings, so a misspelt id still compiles, and a renamed one has to be
// changed in all the tables.
void write_recognition(Style_writer& writer) {
    writer.array_member("facts", facts, [&](const Fact_row& row) {
        writer.object({{"id", row.id}, {"rule", row.rule}});
    });
    writer.array_member("recognition", recognizers,
                        [&](const Recognizer_row& row) { write_recognizer(writer, row); });
    writer.array_member("conflictResolver", conflicts,
                        [&](const Conflict_row& row) { write_conflict(writer, row); });
    writer.array_member("evaluators", [&] {
        // Instruction rows carry no styles, so a whole table is chosen. Whatever is neither
        // desktop nor navigation gets the campus table; a further style would need its own branch
        // here.
        if (writer.is(desktop))
            write_evaluators(writer, desktop_instructions);
        else if (writer.is(navigation))
            write_evaluators(writer, navigation_instructions);
        else
            write_evaluators(writer, campus_instructions);
    });
}

} // namespace Vorl_runtimecore::Dromik::Built_in_styles
