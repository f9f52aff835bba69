/*
 * Builds the JSON text of a built-in directions style from constant tables and, for callers who
 * want the record, parses that text into a Style. One Style_writer is made for each document with
 * the flag of the style, and the functions below pass it along, so a choice such as
 * writer.is(campus) depends on it and not on the id. Nested callbacks mirror the nesting of the
 * JSON, and their order is the order of the document. The tokens and the recognition part come
 * from functions defined elsewhere, which write into the same open style object.
 */
#include "core/dromik/styles/built_in_styles.h"

#include "core/dromik/styles/json_directions_parser.h"
#include "core/dromik/styles/style_writer.h"

namespace Vorl_runtimecore::Dromik {

namespace Built_in_styles {
namespace {

// The ratio is how many of `id` make one `base_unit`: one mile is 5280 feet or 1.60934 kilometers.
// Two rows have the id Yard, so only the base unit tells them apart, and the stem can't be derived
// from the id.
struct Unit_row {
    std::string_view id;
    std::string_view base_unit;
    double ratio;
    std::string_view stem;
};

// Seconds have no value of their own among the units, and share that of yards.
constexpr Unit_row units[]{
    {"Mile", "Mile", 1, "UnitMile"},         {"Kilometer", "Mile", 1.60934, "UnitKilometer"},
    {"Meter", "Mile", 1609.34, "UnitMeter"}, {"Foot", "Mile", 5280, "UnitFoot"},
    {"Yard", "Mile", 1760, "UnitYard"},      {"NauticalMile", "Mile", 0.868976, "UnitNautical"},
    {"Yard", "Yard", 1, "UnitSecond"},
};

struct Attribute_row {
    Styles styles;
    std::string_view name;
    std::string_view default_value{};
    // Only the campus rows name a field here.
    std::string_view origin{};
};

// The system tokens refer to SIGN_ID by name through their SignIDAttribute parameter, so a new
// name is needed in both places.
constexpr Attribute_row attributes[]{
    {all, "ROADGROUP", "-1"},
    {all, "NAME"},
    {all, "ALT_NAME"},
    {all, "ALT_NAME2"},
    {all, "ALT_NAME3"},
    {all, "ALT_NAME4"},
    {all, "SHAPE"},
    {all, "LENGTH"},
    {all, "TIME"},
    {all, "SIGN_ID", "-1"},
    {all, "FROMAZIMUTH"},
    {all, "TOAZIMUTH"},
    {all, "TURNANGLE", "0"},
    {all, "FROMVALENCY"},
    {all, "TOVALENCY"},
    {all, "CROSSADMINBORDER"},
    {desktop, "UTC_SHIFT"},
    {roads, "ONE_WAY"},
    {all, "CURVE_ANGLE", "0"},
    {campus, "LEVEL", "-1", "source.Level"},
    {campus, "FROM_FLOOR_NAME", "", "source.FromFloorName"},
    {campus, "TO_FLOOR_NAME", "", "source.ToFloorName"},
};

struct Landmark_row {
    Styles styles;
    std::string_view type;
    // Kept as text and handed on unchanged as a parameter. 0.0019 miles are about 3 meters.
    std::string_view miles;
    std::string_view resource;
};

constexpr Landmark_row landmarks[]{
    {campus, "eLRTGuidance", "0.0019", "campusEventLandmarkManeuverGuidance"},
    {campus, "eLRTPassage", "0.0011999999999999999", "campusEventLandmarkPassageVerification"},
};

void write_unit(Style_writer& writer, const Unit_row& unit) {
    writer.object({{"id", unit.id}, {"baseUnit", unit.base_unit}}, [&] {
        writer.member("ratio").add_double(unit.ratio);
        writer.array_member("resources", [&] {
            // Each unit gets three strings. For Mile, the stem UnitMile is combined with Singular,
            // Plural and Neutral in turn.
            for (const char* form : {"Singular", "Plural", "Neutral"})
                writer.resource(form, writer.road_id(unit.stem, form));
        });
    });
}

// A key may be empty, as that of StopTimeWindow is; it is passed on like the others.
void write_group(Style_writer& writer, std::string_view id, Style_writer::Members resources) {
    writer.object({{"id", id}}, [&] {
        writer.array_member("resources", [&] {
            for (const auto& [key, resource] : resources)
                writer.resource(key, resource);
        });
    });
}

void write_groups(Style_writer& writer) {
    write_group(writer, "Stop",
                {{"General", "StopSummary"},
                 {"", "StopTimeWindow"},
                 {"StayTime", "StopStayTime"},
                 {"FullTime", "StopFullTime"},
                 {"WaitTime", "StopWaitTime"},
                 {"ViolationTime", "StopViolationTime"},
                 {"Length", "StopLength"}});
    // The key stays Drive for the campus style too, and only the string behind it changes to the
    // walking one. Plain literals are the same ids in each style, while own_id and road_id work
    // them out.
    write_group(writer, "Maneuver",
                {{"Drive", writer.own_id("Direction", writer.is(campus) ? "Walk" : "Drive")},
                 {"Length", "DirectionLength"},
                 {"Time", "DirectionTime"},
                 {"ETA", "DirectionETA"},
                 {"CumulLength", "DirectionCumulativeLength"},
                 {"Branch", "DirectionBranch"},
                 {"Toward", "DirectionToward"},
                 {"CrossStreet", "DirectionCrossStreet"},
                 {"Exit", "DirectionExitName"},
                 {"Street", "DirectionStreet"},
                 {"AltNames", writer.road_id("DirectionAltNames")},
                 {"DayEnd", writer.road_id("DirectionDayEnd")},
                 {"RestBreak", writer.road_id("DirectionRestBreak")},
                 {"AfterBreak", writer.road_id("DirectionAfterBreak")}});
}

void write_formatting(Style_writer& writer) {
    writer.array_member("unit", [&] {
        // Units have no styles field, so all rows go into each document.
        for (const Unit_row& unit : units)
            write_unit(writer, unit);
    });
    writer.array_member("group", [&] { write_groups(writer); });
}

void write_network(Style_writer& writer) {
    writer.array_member("attributes", attributes, [&](const Attribute_row& row) {
        writer.object({{"name", row.name}, {"default", row.default_value}, {"origin", row.origin}});
    });
    writer.array_member("plugins", [&] {
        // For a style outside `roads` the callback adds no plugin.
        if (writer.is(roads))
            writer.object({{"id", "FixUnnamed"}},
                          [&] { writer.member("sensitivity").add_double(0.5); });
    });
}

void write_landmark(Style_writer& writer, const Landmark_row& row) {
    writer.object({{"type", row.type}}, [&] {
        writer.array_member("params", [&] { writer.parameter("distanceThreshold", row.miles); });
        writer.array_member("resources", [&] { writer.resource("", row.resource); });
    });
}

void write_style(Style_writer& writer, std::string_view id) {
    // The desktop style is marked as default here and also returned by get_default_style, so the
    // two must change together.
    writer.object({{"id", id}, {"default", writer.is(desktop) ? "yes" : ""}}, [&] {
        write_recognition(writer);
        write_tokens(writer);
        writer.object_member("formatting", [&] { write_formatting(writer); });
        writer.object_member("network", [&] { write_network(writer); });
        writer.array_member("landmarks", landmarks,
                            [&](const Landmark_row& row) { write_landmark(writer, row); });
    });
}

// Writes exactly one style into the array. The flag and the id are not checked against each other;
// the caller has to pair them.
std::string write_document(Styles style, std::string_view id) {
    Style_writer writer(style);
    writer.object({}, [&] {
        writer.object_member("directions", [&] {
            writer.object_member("settings", [&] {
                writer.array_member("styles", [&] { write_style(writer, id); });
            });
        });
    });
    return writer.get_document();
}

} // namespace
} // namespace Built_in_styles

// Compares the whole id, including case, and builds the text anew on each call.
std::optional<std::string> built_in_style_document(std::string_view id) {
    using namespace Built_in_styles;
    if (id == g_desktop_style)
        return write_document(desktop, id);
    if (id == g_navigation_style)
        return write_document(navigation, id);
    if (id == g_campus_style)
        return write_document(campus, id);
    return std::nullopt;
}

std::unique_ptr<Directions_configuration::Style>
Directions_configuration::create_by_id(std::string_view id) {
    const std::optional<std::string> document = built_in_style_document(id);
    if (!document)
        throw std::runtime_error("Unknown directions style: " + std::string(id));
    // Taking the front relies on the document holding one style. The unknown id has to be rejected
    // first, as there would be no text to parse.
    return std::move(JSON_directions_parser::parse_directions(*document).front());
}

} // namespace Vorl_runtimecore::Dromik
