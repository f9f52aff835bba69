// The text functions that the built-in styles define or configure.

#include "core/dromik/model/turn_angles.h"
#include "core/dromik/styles/style_writer.h"

#include <span>

namespace Vorl_runtimecore::Dromik::Built_in_styles {

namespace {

// A Range reaches from the end of the one before it up to `to`, in degrees.
struct Range {
    // Not part of the range itself, which ends just before it. Rows must therefore rise, and the
    // last one of a full circle ends at 360.
    double to;
    // Joined to the token's stem by own_id, unless it is one of the placeholders below, which
    // ending_of replaces first.
    std::string_view ending;          // of its string's id
    std::string_view maneuver_type{}; // without "vorlDMT"
};

// These stand for the endings that each token of a shape gives for itself.
constexpr std::string_view ahead = "<ahead>";
// Replaced by the token's other_ending, so a range to the side shares its string with the
// eSSTOther sector.
constexpr std::string_view aside = "<aside>";
// Has no field in a row: ending_of picks the word by the token's styles.
constexpr std::string_view behind = "<behind>";

// Straight on lies on both sides of zero, so it needs a first and a last range with the same
// ending. TurnActionBeforeElevation takes the six ranges between them by position, so adding or
// removing a row here means adjusting its subspan.
constexpr Range turn_shape[]{
    {Turn_angles::straight_on, ahead, "Straight"},
    {Turn_angles::bear_right, "BearRight", "BearRight"},
    {Turn_angles::turn_right, "TurnRight", "TurnRight"},
    {Turn_angles::sharp_right, "MakeSharpRight", "SharpRight"},
    {Turn_angles::sharp_left, "MakeSharpLeft", "SharpLeft"},
    {Turn_angles::turn_left, "TurnLeft", "TurnLeft"},
    {Turn_angles::bear_left, "BearLeft", "BearLeft"},
    {360, ahead, "Straight"},
};

// Has the limits and endings of turn_shape, and differs only in the maneuver types of the two bear
// ranges, which are RampRight and RampLeft.
constexpr Range ramp_shape[]{
    {Turn_angles::straight_on, ahead, "Straight"},
    {Turn_angles::bear_right, "BearRight", "RampRight"},
    {Turn_angles::turn_right, "TurnRight", "TurnRight"},
    {Turn_angles::sharp_right, "MakeSharpRight", "SharpRight"},
    {Turn_angles::sharp_left, "MakeSharpLeft", "SharpLeft"},
    {Turn_angles::turn_left, "TurnLeft", "TurnLeft"},
    {Turn_angles::bear_left, "BearLeft", "RampLeft"},
    {360, ahead, "Straight"},
};

// Has no range for straight on: an angle just above 0 is already BearRight, and one just below 360
// is BearLeft. Tokens of this shape thus need no ahead_ending.
constexpr Range bearing_shape[]{
    {Turn_angles::bear_right, "BearRight", "BearRight"},
    {Turn_angles::turn_right, "TurnRight", "TurnRight"},
    {Turn_angles::sharp_right, "MakeSharpRight", "SharpRight"},
    {Turn_angles::sharp_left, "MakeSharpLeft", "SharpLeft"},
    {Turn_angles::turn_left, "TurnLeft", "TurnLeft"},
    {360, "BearLeft", "BearLeft"},
};

// Splits straight on further: 3 or 357 degrees give ContinueForward, while 5 degrees already give
// KeepRight. The endings are spelled out instead of using `ahead`, so Typed::turns would not take
// the Straight type from these ranges. arc_row drops the first row by position.
constexpr Range walking_shape[]{
    {5, "ContinueForward", "Straight"},
    {Turn_angles::straight_on, "KeepRight", "Straight"},
    {Turn_angles::bear_right, "BearRight", "BearRight"},
    {Turn_angles::turn_right, "TurnRight", "TurnRight"},
    {Turn_angles::sharp_right, "MakeSharpRight", "SharpRight"},
    {Turn_angles::sharp_left, "MakeSharpLeft", "SharpLeft"},
    {Turn_angles::turn_left, "TurnLeft", "TurnLeft"},
    {Turn_angles::bear_left, "BearLeft", "BearLeft"},
    {355, "KeepLeft", "Straight"},
    {360, "ContinueForward", "Straight"},
};

// An angle of 90 or 270 is aside, 180 is behind, and 2 or 358 is ahead. Left and right aren't told
// apart. No range has a maneuver type, so the `typed` field makes no difference with this shape.
constexpr Range arrive_shape[]{{5, ahead}, {175, aside}, {185, behind}, {355, aside}, {360, ahead}};
// Exactly 180 degrees is on the left, because a range excludes its end.
constexpr Range side_shape[]{{180, "RightSide"}, {360, "LeftSide"}};

// Each direction covers 45 degrees around its own angle, as E does from 67.5 to 112.5. North is
// cut in two by zero and so appears first and last.
constexpr Range azimuth_shape[]{
    {22.5, "N"},   {67.5, "NE"}, {112.5, "E"},  {157.5, "SE"}, {202.5, "S"},
    {247.5, "SW"}, {292.5, "W"}, {337.5, "NW"}, {360, "N"},
};

// Which of a shape's ranges set the maneuver type.
enum class Typed { all, turns, none };

// Many rows fill these fields by position, so a field inserted in the middle would shift their
// values. The order also has to match the designated initializers.
struct Sector_row {
    Styles styles;
    std::string_view id;
    std::span<const Range> shape;
    // If empty, write_sectors leaves out both the eSSTNone and the eSSTOther sector, even when
    // other_ending is set.
    std::string_view none_ending{};
    std::string_view other_ending{};
    // Needed when the shape has an `ahead` range. Without it, that range would get the stem with
    // an empty ending.
    std::string_view ahead_ending{};
    Typed typed = Typed::all;
    // Where the first range begins. If leading ranges are cut off, this must be the end of the
    // last one cut, or the first remaining range would reach back to 0.
    double from = 0;
    // Null and empty differ: null means the token's id is used, while "" gives strings with no
    // stem, as for DoorSide, whose endings are RightSide and LeftSide.
    const char* stem = nullptr; // of its strings' ids, unless that is its own
};

// Sets the last field of a row without having to spell out `typed` and `from` before it.
constexpr Sector_row with_stem(const char* stem, Sector_row row) {
    row.stem = stem;
    return row;
}

// Leaves out the range from 0 to 5, so the sectors begin with KeepRight at 5, but keeps the one
// from 355 to 360. With no none_ending there is no eSSTOther sector either, so an angle below 5
// has no sector in these tokens.
constexpr Sector_row arc_row(std::string_view id) {
    return {.styles = campus, .id = id, .shape = std::span(walking_shape).subspan(1), .from = 5};
}

// GoForward serves for a missing angle, for any other angle and, through `aside`, for the sides.
// So 90 degrees gives GoForward, 180 gives GoBack and 2 gives the ahead_ending.
constexpr Sector_row walk_on_row(std::string_view id, std::string_view ahead_ending) {
    return {campus, id, arrive_shape, "GoForward", "GoForward", ahead_ending};
}

// An id may have several rows if their styles don't overlap: SkipHighwayRampAction has one for
// desktop and one for navigation, which differ only in `typed`. FirstActionBearing and
// SecondActionBearing use shorter stems, so their strings are named after FirstAction and
// SecondAction and not after the token.
constexpr Sector_row sector_tokens[]{
    {campus, "TurnHallwayAction", walking_shape, "Continue", "Go"},
    {campus, "TurnWalkwayAction", walking_shape, "Continue", "Go"},
    {campus, "TurnToHallwayAction", walking_shape, "Continue", "Go"},
    {campus, "TurnToWalkwayAction", walking_shape, "Continue", "Go"},
    arc_row("ArcToHallwayAction"),
    arc_row("ArcToWalkwayAction"),
    arc_row("ArcToAction"),
    {.styles = campus,
     .id = "TurnActionBeforeElevation",
     .shape = std::span(turn_shape).subspan(1, 6),
     .typed = Typed::none,
     .from = Turn_angles::straight_on,
     .stem = "BeforeElevationAction"},
    with_stem("", {campus, "DoorSide", side_shape}),
    {roads, "Azimuth", azimuth_shape},
    {roads, "LocalRoadAction", turn_shape, "Continue", "Go", "Continue"},
    {roads, "PathCurveAction", turn_shape, "Continue", "Continue", "Continue"},
    with_stem("FirstAction",
              {desktop | campus, "FirstActionBearing", bearing_shape, "Continue", "Continue"}),
    with_stem("SecondAction",
              {desktop | campus, "SecondActionBearing", bearing_shape, "Continue", "Continue"}),
    {desktop, "SkipHighwayRampAction", ramp_shape, "TakeRamp", "TakeRamp", "AtFork"},
    {desktop, "SkipSignpostRampAction", ramp_shape, "TakeRamp", "TakeRamp", "AtFork"},
    {navigation, "SkipHighwayRampAction", ramp_shape, "TakeRamp", "TakeRamp", "AtFork",
     Typed::turns},
    {navigation, "SkipSignpostRampAction", ramp_shape, "TakeRamp", "TakeRamp", "AtFork",
     Typed::turns},
    {roads, "UTurnRampAction", ramp_shape, "TakeRamp", "TakeRamp", "Fork"},
    {roads, "HighwayAction", turn_shape, "Go", "Go", "Go"},
    {desktop, "EndOfFerryAction", turn_shape, "Go", "Go", "Go"},
    {navigation, "EndOfFerryAction", turn_shape, "Go", "Go", "Go", Typed::none},
    {roads, "StopArriveAction", arrive_shape, "Go", "Go", "Continue"},
    {navigation, "CrossingBorderTurnAction", turn_shape, "Continue", "Go", "Continue"},
    {navigation, "CrossingBorderFerryAction", turn_shape, "Continue", "Go", "Continue"},
    walk_on_row("ContinueHallwayAction", "Forward"),
    walk_on_row("ContinueWalkwayAction", "Forward"),
    walk_on_row("GoToHallwayAction", "ContinueForward"),
    walk_on_row("GoToWalkwayAction", "ContinueForward"),
    walk_on_row("ToAction", "ContinueForward"),
    walk_on_row("ToHallwayAction", "ContinueForward"),
    walk_on_row("ToWalkwayAction", "ContinueForward"),
};

// The value is the name that the document gives for one value of the token's feed type. An empty
// maneuver type is written as an empty name.
struct Case_row {
    std::string_view value;
    std::string_view ending;
    std::string_view maneuver_type{};
};

// Has no case for eCVTForkSideCenter, unlike the two fork tables below.
constexpr Case_row ramp_cases[]{
    {"eCVTForkSideLeft", "Left", "RampLeft"},
    {"eCVTForkSideRight", "Right", "RampRight"},
};

constexpr Case_row fork_cases[]{
    {"eCVTForkSideLeft", "Left", "ForkLeft"},
    {"eCVTForkSideRight", "Right", "ForkRight"},
    {"eCVTForkSideCenter", "Straight", "ForkCenter"},
};

// The same values and endings as fork_cases but without maneuver types, for a token that words the
// side and sets no type.
constexpr Case_row fork_side_cases[]{
    {"eCVTForkSideLeft", "Left"},
    {"eCVTForkSideRight", "Right"},
    {"eCVTForkSideCenter", "Straight"},
};

constexpr Case_row elevation_cases[]{
    {"vorlRCEscalator", "Escalator", "Escalator"},
    {"vorlRCElevator", "Elevator", "Elevator"},
    {"vorlRCStairs", "Stairs", "Stairs"},
    {"vorlRCPedestrianRamp", "Ramp", "PedestrianRamp"},
};

// ElevationCourse shares the stem Elevation with ElevationName, so these endings must differ from
// those of elevation_cases, or two meanings would get one string.
constexpr Case_row course_cases[]{{"eECUp", "Up"}, {"eECDown", "Down"}};

// Shared by all the door tokens, each of which uses its own id as stem. A changed ending therefore
// needs a matching string for each of them.
constexpr Case_row door_cases[]{
    {"eDTTEnter", "GoInside"},
    {"eDTTExit", "GoOutside"},
    {"eDTTPass", "Go"},
};

constexpr Case_row landmark_cases[]{
    {"eCVTLandmarkSideLeft", "Left"},           {"eCVTLandmarkSideRight", "Right"},
    {"eCVTLandmarkFarCornerLeft", "FarLeft"},   {"eCVTLandmarkFarCornerRight", "FarRight"},
    {"eCVTLandmarkNearCornerLeft", "NearLeft"}, {"eCVTLandmarkNearCornerRight", "NearRight"},
};

// The feed type is given by the row here, whereas for a Sector_row it follows from the id. The
// `stem` has the same meaning in both, as write_string_of reads it from either.
struct Select_row {
    Styles styles;
    std::string_view id;
    std::string_view feed_type;
    std::span<const Case_row> cases;
    const char* stem = nullptr;
};

// For example, eCVTForkSideLeft in UTurnRampActionAtFork gives the ending Left and the type
// vorlDMTRampLeft, while in ForkAction it gives the same ending with vorlDMTForkLeft.
constexpr Select_row select_tokens[]{
    {roads, "SkipHighwayRampActionAtFork", "eTFTForkSide", ramp_cases},
    {roads, "SkipSignpostRampActionAtFork", "eTFTForkSide", ramp_cases},
    {roads, "UTurnRampActionAtFork", "eTFTForkSide", ramp_cases},
    {roads, "ForkAction", "eTFTForkSide", fork_cases},
    {roads, "ForkSide", "eTFTForkSide", fork_side_cases},
    {campus, "ElevationName", "eTFTClassValue", elevation_cases, "Elevation"},
    {campus, "ElevationCourse", "eTFTElevationCourse", course_cases, "Elevation"},
    {campus, "TakeDoorAction", "eTFTDoorTransition", door_cases},
    {campus, "TakeDoorToHallwayAction", "eTFTDoorTransition", door_cases},
    {campus, "TakeDoorToWalkwayAction", "eTFTDoorTransition", door_cases},
    {campus, "DoorAction", "eTFTDoorTransition", door_cases},
    {campus, "DoorToAction", "eTFTDoorTransition", door_cases},
    {campus, "DoorToHallwayAction", "eTFTDoorTransition", door_cases},
    {campus, "DoorToWalkwayAction", "eTFTDoorTransition", door_cases},
    {campus, "LandmarkPosition", "eTFTLandmarkPosition", landmark_cases, "LandmarkOnThe"},
};

// The defaults are empty strings and not null, because write_token reads the first character of a
// value to see whether the entry is used.
struct Token_entry {
    const char* key = "";
    const char* value = "";
};

// The resources are string ids of the road styles.
struct System_row {
    Styles styles;
    std::string_view id;
    // Passed to the writer even when left empty, unlike the resources, which are skipped if they
    // have no value.
    Token_entry parameter{};
    Token_entry first_resource{};
    Token_entry second_resource{};
};

// The lengths share one threshold and one pair of strings, so a change here affects all of them.
constexpr System_row length_row(std::string_view id) {
    return {all,
            id,
            {"Threshold", "0.1"},
            {"BelowThreshold", "DistanceShort"},
            {"Standard", "DistanceLong"}};
}

// The default strings are those of the stop times; the route and travel times pass their own pair.
constexpr System_row time_row(Styles styles, std::string_view id,
                              const char* below = "StopTimeShort",
                              const char* standard = "StopTimeLong") {
    return {styles, id, {"Threshold", "60"}, {"BelowThreshold", below}, {"Standard", standard}};
}

// The value is the name of an attribute in the network part of the style and must match it there.
constexpr Token_entry sign_id{"SignIDAttribute", "SIGN_ID"};

// StopStayTime has a threshold except in the navigation style, where a single Standard string
// serves for any duration. The campus strings of StopSide carry their prefix in the table, because
// write_token passes each resource through road_id whatever the style. SignpostExit and
// LandmarkName have no strings at all.
constexpr System_row system_tokens[]{
    length_row("TotalLength"),
    length_row("ItemLength"),
    {all, "CumulativeDistance", {}, {"Standard", "CumulativeDistanceLong"}},
    length_row("StopLength"),
    time_row(all, "TotalTimeSpan", "TimeShort", "TimeLong"),
    time_row(all, "ItemTime", "TimeShort", "TimeLong"),
    time_row(all, "TravelTime", "TravelTimeShort", "TravelTimeLong"),
    time_row(desktop | campus, "StopStayTime"),
    {navigation, "StopStayTime", {}, {"Standard", "StopTimeLong"}},
    time_row(all, "StopWaitTime"),
    time_row(all, "StopViolationTime"),
    time_row(all, "StopFullTime"),
    time_row(desktop | campus, "TotalStopWaitTime"),
    time_row(desktop | campus, "TotalStopViolationTime"),
    {desktop | campus, "TZChange", {}, {"Standard", "TimeZoneChange"}},
    {all, "Destination", sign_id, {"", "SignpostDestination"}},
    {all, "Branch", sign_id, {"", "SignpostDestination"}},
    {all, "SignpostExit", sign_id},
    {roads, "StopSide", {}, {"SideLeft", "StopSideLeft"}, {"SideRight", "StopSideRight"}},
    {campus,
     "StopSide",
     {},
     {"SideLeft", "campusStopSideLeft"},
     {"SideRight", "campusStopSideRight"}},
    {all, "CrossNames", {}, {"", "CrossNames"}},
    {campus, "LandmarkName"},
};

struct Position_row {
    Styles styles;
    std::string_view id;
    std::string_view origin;
    std::string_view position;
    std::string_view system_key{};
};

// SecondTurn differs between desktop and campus only in its origin. `To` has no origin or position
// and is described by its system key alone.
constexpr Position_row position_tokens[]{
    {desktop | campus, "FirstTurn", "eOTBegin", "ePTCurrent"},
    {desktop, "SecondTurn", "SecondSimpleTurn", "ePTCurrent"},
    {campus, "SecondTurn", "SecondTurningArc", "ePTCurrent"},
    {campus, "From", "eOTBegin", "ePTPrevious"},
    {campus, "To", "", "", "eSKTDestination"},
};

// BearRight becomes vorlDMTBearRight. An empty name stays empty, so that a range or case without a
// type doesn't yield the bare prefix.
std::string maneuver_type_name(std::string_view short_name) {
    return short_name.empty() ? "" : std::string("vorlDMT").append(short_name);
}

// Works for rows with an `id` and a `stem`, that is Sector_row and Select_row, and writes a single
// resource with an empty key. The stem is tested for null and not for emptiness, which keeps an
// intended "" from falling back to the id.
template <class Row>
void write_string_of(Style_writer& writer, const Row& token, std::string_view ending) {
    writer.array_member("resources", [&] {
        writer.resource("", writer.own_id(token.stem ? token.stem : token.id, ending));
    });
}

std::string_view ending_of(const Range& range, const Sector_row& token) {
    // Tests for exactly campus, so a row that combines campus with another style would get Back.
    if (range.ending == behind)
        return token.styles == campus ? "GoBack" : "Back";
    if (range.ending == aside)
        return token.other_ending;
    return range.ending == ahead ? token.ahead_ending : range.ending;
}

// Turns the upper limits of the shape into sectors with both ends. With arrive_shape and a start
// of 0 these are 0 to 5, 5 to 175, 175 to 185, 185 to 355 and 355 to 360, without gaps or
// overlaps.
void write_sectors(Style_writer& writer, const Sector_row& token) {
    double from = token.from;
    for (const Range& range : token.shape) {
        // Must look at the placeholder in the range, before ending_of replaces it. With
        // Typed::turns, a ramp that goes straight on has no type, while one that bears right keeps
        // vorlDMTRampRight.
        const bool is_typed =
            token.typed == Typed::all || (token.typed == Typed::turns && range.ending != ahead);
        const std::string type = maneuver_type_name(is_typed ? range.maneuver_type : "");
        writer.object({{"spanType", "eSSTRange"}, {"maneuverType", type}}, [&] {
            // Writes the old start and at once stores this range's end as the start of the next
            // one, so the callback has to run once for each range and in order.
            writer.member("from").add_double(std::exchange(from, range.to));
            writer.member("to").add_double(range.to);
            write_string_of(writer, token, ending_of(range, token));
        });
    }
    if (token.none_ending.empty())
        return;
    writer.object({{"spanType", "eSSTNone"}},
                  [&] { write_string_of(writer, token, token.none_ending); });
    writer.object({{"spanType", "eSSTOther"}},
                  [&] { write_string_of(writer, token, token.other_ending); });
}

void write_token(Style_writer& writer, const Sector_row& token) {
    // Azimuth is recognized by its id, so renaming that token would turn its feed into a turn
    // angle.
    const std::string_view feed_type = token.id == "Azimuth" ? "eTFTAzimuth" : "eTFTTurnAngle";
    writer.object({{"id", token.id}, {"type", "eTTSector"}, {"feedType", feed_type}},
                  [&] { writer.array_member("sectors", [&] { write_sectors(writer, token); }); });
}

// Writes one case per row in table order. A value without a row gets no case, and there is no
// fallback like the eSSTOther sector.
void write_token(Style_writer& writer, const Select_row& token) {
    writer.object({{"id", token.id}, {"type", "eTTSelect"}, {"feedType", token.feed_type}}, [&] {
        writer.array_member("cases", [&] {
            for (const Case_row& choice : token.cases) {
                const std::string type = maneuver_type_name(choice.maneuver_type);
                writer.object({{"value", choice.value}, {"maneuverType", type}},
                              [&] { write_string_of(writer, token, choice.ending); });
            }
        });
    });
}

void write_token(Style_writer& writer, const System_row& token) {
    writer.object({{"id", token.id}, {"type", "eTTSystem"}}, [&] {
        writer.array_member("params",
                            [&] { writer.parameter(token.parameter.key, token.parameter.value); });
        writer.array_member("resources", [&] {
            for (const Token_entry& resource : {token.first_resource, token.second_resource}) {
                // The value decides and not the key: CrossNames has an empty key but is written,
                // while an unused second entry is left out.
                if (*resource.value)
                    writer.resource(resource.key, writer.road_id(resource.value));
            }
        });
    });
}

// Passes on all three parameters, including those the row leaves empty, such as the system key of
// FirstTurn.
void write_token(Style_writer& writer, const Position_row& token) {
    writer.object({{"id", token.id}, {"type", "eTTPosition"}}, [&] {
        writer.array_member("params", [&] {
            writer.parameter("Origin", token.origin);
            writer.parameter("Position", token.position);
            writer.parameter("SystemKey", token.system_key);
        });
    });
}

} // namespace

// Puts the four kinds of token into one array, where their `type` tells them apart. The type of
// the row selects the write_token overload, so a new kind needs a table, an overload and a line
// here.
void write_tokens(Style_writer& writer) {
    const auto write = [&](const auto& token) { write_token(writer, token); };
    writer.array_member("tokens", [&] {
        writer.each(sector_tokens, write);
        writer.each(select_tokens, write);
        writer.each(system_tokens, write);
        writer.each(position_tokens, write);
    });
}

} // namespace Vorl_runtimecore::Dromik::Built_in_styles
