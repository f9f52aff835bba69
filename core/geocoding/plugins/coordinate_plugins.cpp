/*
 * Turns coordinates and military grid references into candidates and back, shifts candidates by a
 * distance, and reduces geometries to the centre of their bounds. Each calculate checks the number
 * of its arguments, reads them by position and hands its outcome back through result. Where a
 * class reads settings, that has to happen before calculate, because it prepares the reprojection
 * or the scale that the calculation relies on. The forward conversions meet in candidate_at_,
 * which leads from degrees into the locator's spatial reference, while to_degrees_ leads back.
 * Plugin_MGRS also keeps state between calls, so their order can matter.
 */
#include "core/geocoding/plugins/coordinate_plugins.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/plugins/geometry_helpers.h"
#include "core/geocoding/plugins/plugin_factory.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr auto grid_mode = Geometry::Spatial_reference::Mgrs_conversion_mode::automatic;

// Gives a factor and not a replacement for the number's own sign, so a longitude of -5 with "W"
// comes out as 5. Case and surrounding spaces do not matter.
double sign_of_hemisphere(const Variant& value, std::wstring_view positive,
                          std::wstring_view negative) {
    const std::wstring sign = to_upper(trim(value.to_wstring()));
    if (sign == L"-" || sign == negative)
        return -1;
    if (!sign.empty() && sign != L"+" && sign != positive)
        throw_wrong_argument();
    return 1;
}

// Cuts the part before `mark`, or else before the first space, off the text and reads its number.
double take_angle_part(std::wstring_view& text, wchar_t mark) {
    // The text shrinks with each call, so degrees, minutes and seconds must be taken in this
    // order. Both "12°30'" and "12 30" give 12 first and leave the minutes at the front.
    std::size_t end = text.find(mark);
    if (end == text.npos)
        end = std::min(text.find(L' '), text.size());
    const std::string part = to_utf8(text.substr(0, end));
    // The end may already be the size of the text, and substr throws for a start beyond the size,
    // hence the min.
    text = trim(text.substr(std::min(end + 1, text.size())));
    double value = 0;
    // An empty part counts as 0, which is what makes minutes and seconds optional.
    if (!part.empty() && Common::String_utils::str_to_double(part, value) == 0)
        throw Invalid_coordinate_exception();
    return value;
}

// Reads one angle and checks its size against the limit, which itself is allowed. "12°30'S" gives
// 12 + 30 / 60 = 12.5 and then -12.5.
double parse_component(const Variant& value, double limit) {
    if (value.to_wstring().empty())
        throw Invalid_coordinate_exception();
    // The views below point into this string, so it has to live as long as they do.
    const std::wstring upper = to_upper(trim(value.to_wstring()));
    constexpr std::wstring_view hemispheres = L"NESW";
    std::wstring_view text = upper;
    if (text.size() > 1 && hemispheres.find(text.front()) != text.npos)
        text = trim(text.substr(1));
    if (text.size() > 1 && hemispheres.find(text.back()) != text.npos)
        text = trim(text.substr(0, text.size() - 1));

    const double degrees = take_angle_part(text, L'°');
    const double minutes = take_angle_part(text, L'\'');
    const double seconds = take_angle_part(text, L'"');
    // Minutes and seconds are added to the bare size of the degrees, so that "-12 30" becomes
    // -12.5 and not -11.5. The sign follows at the end.
    const double angle = std::abs(degrees) + minutes / 60 + seconds / 3600;
    // The negated comparison also catches NaN, for which every ordered comparison is false.
    if (!(std::abs(angle) <= limit))
        throw Invalid_coordinate_exception();
    const bool is_west_or_south = upper.find_first_of(L"WS") != upper.npos;
    // A minus together with W or S cancels out, so "-12 S" is 12. The sign bit is used because it
    // also tells -0 from 0, which matters for an angle such as "-0°30'".
    return is_west_or_south != std::signbit(degrees) ? -angle : angle;
}

// Gives easting and northing the same number of digits, five at most and `least` at least, by
// cutting them or filling them up with zeros.
std::wstring even_grid_digits(std::wstring_view digits, std::size_t least) {
    // A space decides where the northing starts. Without one the digits are halved, and an odd one
    // goes to the easting: "12345" splits into "123" and "45", which becomes "123450".
    const std::size_t space = digits.find(L' ');
    const std::size_t middle = space != digits.npos ? space : (digits.size() + 1) / 2;
    std::wstring easting(digits.substr(0, middle));
    std::wstring northing(trim(digits.substr(middle)));
    // The longer half sets the length, so "12 3456" becomes "12003456" and no typed digit is lost
    // below five.
    const auto count = std::clamp<std::size_t>(std::max(easting.size(), northing.size()), least, 5);
    easting.resize(count, L'0');
    northing.resize(count, L'0');
    return easting + northing;
}

// Turns a failed conversion into an empty optional, so that calculate can answer with an empty
// result. Other exceptions pass through.
std::optional<Geometry::Point_2D> place_of_grid_reference(std::wstring_view reference) {
    try {
        return create_default_spatial_reference()
            ->from_military_grid({to_utf8(reference)}, grid_mode)
            .at(0);
    } catch (const Geometry::Notation_conversion_exception&) {
        return std::nullopt;
    }
}

} // namespace

void Plugin_with_coordinates::read_settings_(Property_set& settings, const Field_positions&) {
    auto reference = locator_spatial_reference(settings);
    // A local system is replaced by null before the reprojector sees it. The default reference is
    // the client side, so to_internal leads from degrees to the locator and to_client leads back.
    if (reference->get_coordinate_system_type() == Geometry::Spatial_reference::local)
        reference = nullptr;
    reprojector_.initialize(reference, create_default_spatial_reference());
}

// Returns null for both kinds of failure, and the caller decides what that means:
// Plugin_create_point and Plugin_lat_long throw, while Plugin_MGRS leaves its result empty.
std::shared_ptr<Candidate> Plugin_with_coordinates::candidate_at_(Geometry::Point_2D degrees,
                                                                  std::wstring text) const {
    // Longitudes up to 360 pass, so a count from 0 to 360 works as well as one from -180 to 180.
    // The negated form sends NaN to the null return too.
    if (!(std::abs(degrees.x) <= 360 && std::abs(degrees.y) <= 90))
        return nullptr;
    const auto point = reprojector_.to_internal(std::make_shared<Geometry::Point>(degrees));
    if (point->is_empty())
        return nullptr;
    auto candidate = new_candidate_at(as_point(point.get()));
    candidate->set_text(std::move(text));
    candidate->set_score(1);
    return candidate;
}

Geometry::Point_2D Plugin_with_coordinates::to_degrees_(Geometry::Point_2D point) const {
    return as_point(reprojector_.to_client(std::make_shared<Geometry::Point>(point)).get())
        .get_xy();
}

void Plugin_create_point::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    // A fifth argument is accepted but not read.
    if (const std::size_t count = argument_count(parameters); count != 4 && count != 5)
        throw_wrong_argument();
    double x = argument(parameters, 1).to_double();
    double y = argument(parameters, 3).to_double();
    x *= sign_of_hemisphere(argument(parameters, 0), L"E", L"W");
    y *= sign_of_hemisphere(argument(parameters, 2), L"N", L"S");
    // Both numbers already carry their hemisphere here, so the text shows a western longitude as
    // negative.
    auto candidate = candidate_at_({x, y}, L"Longitude: " + format_number(x, 8) + L"; Latitude: " +
                                               format_number(y, 8));
    if (!candidate)
        throw Invalid_coordinate_exception();
    result = Variant(std::move(candidate));
}

// The separator in the middle is counted but not read. "12°30'W" and "45 15" give x = -12.5 and y
// = 45.25.
void Plugin_lat_long::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 3)
        throw_wrong_setting();
    const double x = parse_component(argument(parameters, 0), 180);
    const double y = parse_component(argument(parameters, 2), 90);
    auto candidate = candidate_at_({x, y}, format_number(x, 17) + L' ' + format_number(y, 17));
    if (!candidate)
        throw Invalid_coordinate_exception();
    result = Variant(std::move(candidate));
}

void Plugin_MGRS::read_settings_(Property_set& settings, const Field_positions& fields) {
    // The base has to set up the reprojector, without which candidate_at_ cannot work.
    Plugin_with_coordinates::read_settings_(settings, fields);
    // Without this setting the option is 0, and the first calculate throws in
    // consider_100km_id_option_.
    option_ = setting_or(settings, "GZDand100kmIDOption", 0).to_int();
    // Only the id is named here, so zone and band fall back to "32" and "N". A setting such as
    // "33U" replaces them below, and one of fewer than three characters leaves them.
    default_square_ = {.id = setting_or(settings, "100kmIDDefaultValue", L"").to_wstring()};
    const std::wstring zone_and_band = setting_or(settings, "GZDDefaultValue", L"").to_wstring();
    if (zone_and_band.size() >= 3) {
        default_square_.zone = zone_and_band.substr(0, 2);
        default_square_.band = zone_and_band.substr(2, 1);
    }
}

Plugin_MGRS::Square Plugin_MGRS::consider_100km_id_option_() const {
    if (option_ == 0)
        throw_wrong_setting();
    // Until a reference has succeeded, option 2 yields zone "32", band "N" and an empty id.
    // Options other than 1 and 2 take the square "AA" in that zone and band.
    return option_ == 1 ? default_square_ : option_ == 2 ? last_square_ : Square{.id = L"AA"};
}

void Plugin_MGRS::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    result = {};
    const std::size_t count = argument_count(parameters);
    // The index 4 - count below is unsigned, so more than four arguments must not get past this
    // point.
    if (count > 4)
        throw_wrong_setting();
    Square square = consider_100km_id_option_();
    std::wstring digits = L"000000000000";
    std::wstring* const pieces[] = {&square.zone, &square.band, &square.id, &digits};
    for (std::size_t i = 0; i < count; ++i)
        *pieces[4 - count + i] = argument(parameters, i).to_wstring();
    // As the first of four arguments, this marker empties the zone. It must match exactly, because
    // trimming and upper-casing come later.
    if (count > 0 && *pieces[4 - count] == L"_UPS_")
        square.zone.clear();
    for (std::wstring* piece : pieces)
        *piece = to_upper(trim(*piece));
    // Zone "5" becomes "05", while an empty zone stays empty.
    if (square.zone.size() == 1)
        square.zone = L'0' + square.zone;
    // Easting and northing need a digit each. The result was cleared above, so it stays empty.
    if (digits.size() < 2)
        return;

    // The corner of a coarse cell may lie outside its band, so the cell is read as it was typed.
    const std::wstring letters = square.zone + square.band + square.id;
    const auto place = place_of_grid_reference(letters + even_grid_digits(digits, 1));
    // The candidate's text is filled up to five digits a side although the place is not: "12 34"
    // is located as "1234" and shown as "1200034000".
    const std::wstring reference = letters + even_grid_digits(digits, 5);
    if (auto candidate = place ? candidate_at_(*place, reference) : nullptr) {
        // The square is remembered only after success, so a bad reference does not change what
        // option 2 falls back on.
        last_square_ = std::move(square);
        result = Variant(std::move(candidate));
    }
}

void Plugin_MGRS_reverse::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 2)
        throw_wrong_setting();
    const Variant place = argument(parameters, 0);
    if (place.type() != Variant::Variant_type::geometry)
        throw_wrong_argument();
    const Geometry::Geometry* geometry = place.geometry().get();
    const auto* line = dynamic_cast<const Geometry::Multi_path*>(geometry);
    // For a line the last vertex counts.
    const Geometry::Point_2D point =
        line ? line->get_xy(line->get_point_count() - 1) : as_point(geometry).get_xy();

    // The grid conversion needs degrees, but the candidate below keeps the point in the locator's
    // own reference.
    const auto references = create_default_spatial_reference()->to_military_grid(
        grid_mode, 5, true, true, {to_degrees_(point)});
    auto candidate = new_candidate_at(Geometry::Point(point));
    candidate->set_property("MGRS", Variant(references.at(0)));
    result = Variant(std::move(candidate));
}

void Plugin_directed_offset::read_settings_(Property_set& settings, const Field_positions&) {
    const auto reference = locator_spatial_reference(settings);
    // Local systems count as angular as well. For angular ones do_calculate_ does not use
    // units_per_meter_.
    angular_ = reference->get_coordinate_system_type() != Geometry::Spatial_reference::projected;
    units_per_meter_ = get_distance_in_units(reference, Unit_type::meters, 1);
}

// A single candidate gives a single one back. An array gives an array in the same order, and an
// empty array an empty one.
void Plugin_directed_offset::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 4)
        throw_wrong_argument();
    const double distance = argument(parameters, 0).to_double();
    const Unit_type unit = argument(parameters, 1).to_unit_type();
    const double bearing = argument(parameters, 2).to_double();
    const Variant sources = argument(parameters, 3);
    if (sources.type() == Variant::Variant_type::candidate) {
        result = do_calculate_(sources, distance, unit, bearing);
        return;
    }
    if (sources.type() != Variant::Variant_type::array)
        throw_wrong_argument();
    std::vector<Variant> moved;
    for (const Variant& source : sources.items())
        moved.push_back(do_calculate_(source, distance, unit, bearing));
    result = Variant(std::move(moved));
}

Variant Plugin_directed_offset::do_calculate_(const Variant& source, double distance,
                                              Unit_type unit, double bearing) const {
    Candidate& origin = as_candidate(source);
    const auto geometry = origin.get_geometry();
    // This reference points into the geometry, which the local pointer above keeps alive.
    const Geometry::Point& start = as_point(geometry.get());
    double meters = 0;
    double radians = 0;
    to_std_units(distance, unit, meters, radians);
    // Bearings run clockwise from north, so the sine belongs to x and the cosine to y: 90 gives a
    // step of about (1, 0).
    Geometry::Point_2D step{std::sin(bearing * radians_per_degree),
                            std::cos(bearing * radians_per_degree)};
    step *= angular_ ? radians / radians_per_degree : meters * units_per_meter_;
    // A degree of longitude shrinks with latitude. About 111195 metres are one degree, so at
    // latitude 60 a bearing of 90 moves x by 1 / 0.5 = 2 degrees.
    if (angular_)
        step.x /= std::cos(start.get_y() * radians_per_degree);
    const Geometry::Point_2D end = start.get_xy() + step;

    auto candidate = new_candidate_at(start.has_attribute(Geometry::Semantics::Z)
                                          ? Geometry::Point(end.x, end.y, start.get_z())
                                          : Geometry::Point(end));
    const std::wstring text(trim(origin.get_text()));
    candidate->set_text(text.empty() ? format_number(end.x, 8) + L", " + format_number(end.y, 8)
                                     : text);
    // Distance and unit are recorded as they were given, not as converted.
    candidate->set_property("Distance", Variant(distance));
    candidate->set_property("Units", Variant(std::wstring(unit_name(unit))));
    candidate->set_property("Bearing", Variant(bearing));
    candidate->set_score(origin.get_score());
    candidate->add_source_candidate(source.candidate());
    return Variant(std::move(candidate));
}

void Plugin_calculate_polygon_centroid::calculate(Value_buffer* parameters, Property_set*,
                                                  Variant& result) {
    if (argument_count(parameters) != 1)
        throw_wrong_argument();
    std::shared_ptr<Geometry::Geometry> geometry = argument(parameters, 0).geometry();
    result = {};
    if (geometry && !geometry->is_empty()) {
        // The centre is that of the bounding box, so for an L-shaped polygon it may lie outside
        // the shape.
        geometry = std::make_shared<Geometry::Point>(geometry->get_envelope_2D().get_center());
        result = Variant(std::move(geometry));
    }
}

} // namespace Vorl_runtimecore::Geocoding
