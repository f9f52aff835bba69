/*
 * Builds a Text_placement from JSON of two kinds. One is a property set whose type is looked up in
 * s_text_placements. The other is a Trelin label placement, which is first read into its own class
 * and then translated, by its feature type, into the set for points, lines or areas. The overloads
 * that take a parser let exceptions through, while those that take text make a parser themselves
 * and answer null where the text cannot be read.
 */
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/cim_rasterizer/json/value_reader.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/kartix_rest/trelin_label_placement_properties.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using namespace Kartix_rest::CIM;

// Map units and percentages stay as they are.
double to_points(double length, Trelin_unit unit) {
    // 25.4 mm give 72 points and half an inch gives 36. The division is one of floating-point
    // numbers, so nothing is cut off.
    return length * (unit == Trelin_unit::mm ? 72 / 25.4 : unit == Trelin_unit::inch ? 72 : 1);
}

double get_primary_offset(const Trelin_label_placement_properties& source) {
    return to_points(source.get_primary_offset(), source.get_primary_offset_unit());
}

// Only the symbol's JSON keeps what `effects/text_placements.cpp` does not use, such as that a text
// is to be repeated along its line.
//
// Where an enumeration is stored as it is, both list the same things in the same order.

void from_trelin_point(Text_placement& placement, const Trelin_label_placement_properties& source) {
    using namespace Properties::Text_on_point;
    // The names of the properties come from the namespace opened above, and each kind of placement
    // has its own `method` and `offset`. The type set here has to match that namespace, or the
    // numbers would be read as other properties.
    placement.type_ = Property_set_type::text_on_point;
    placement.set_as_enum(method, source.get_point_placement_method());
    placement.set_as_double(offset, get_primary_offset(source));
}

void from_trelin_line(Text_placement& placement, const Trelin_label_placement_properties& source) {
    using namespace Properties::Text_on_line;
    placement.type_ = Property_set_type::text_on_line;

    // The four methods come first centred on the line, and then beside it.
    const auto kind = static_cast<std::int32_t>(source.get_line_placement_method());
    // The remainder is the method and the other half of the number says where the text lies: kinds
    // 1 and 5 both store method 1, but 1 is centred on the line and 5 is beside it. This holds
    // only as long as the source enumeration keeps its order.
    placement.set_as_integer(method, kind % 4);
    // Only one of the two properties is set, so a centred text has no constraint on its side, and
    // a text beside the line has no `centered` at all.
    if (kind < 4)
        placement.set_as_boolean(centered, true);
    else
        placement.set_as_enum(constraint_offset, source.get_constrain_offset());
    placement.set_as_double(offset, get_primary_offset(source));
    placement.set_as_enum(multipart_option, source.get_multi_part_option());

    const Trelin_offset_along_line_properties along = source.get_offset_along_line_properties();
    const Trelin_unit unit = along.get_distance_unit();
    placement.set_as_enum(offset_along_method, along.get_placement_method());
    placement.set_as_double(offset_along, to_points(along.get_distance(), unit));
    // Lengths have been converted by now, so the unit has to be stored to match: 10 mm become
    // about 28.35 with Unit::points, while 50 percent stay 50 with Unit::percent.
    placement.set_as_enum(offset_along_unit,
                          unit == Trelin_unit::percentage ? Unit::percent : Unit::points);
    placement.set_as_boolean(use_line_direction, along.get_use_line_direction());
    placement.set_as_boolean(repeat_label, source.get_repeat_label());
    placement.set_as_double(min_repeat_interval, source.get_minimum_repetition_interval());
}

void from_trelin_zones(Text_placement& placement, const Trelin_external_zone_priorities& zones) {
    using namespace Properties::Text_on_area;
    using Ranked = std::pair<std::int32_t, Zone>;
    // The highest number wins, and among equal ones the first in this list: with 2 for both
    // above_right and below_left and less elsewhere, the text goes above_right. Reordering the
    // rows changes how ties end.
    const Ranked ranked[] = {
        {zones.get_above_left(), Zone::above_left},
        {zones.get_above_center(), Zone::above_center},
        {zones.get_above_right(), Zone::above_right},
        {zones.get_center_left(), Zone::center_left},
        {zones.get_center_right(), Zone::center_right},
        {zones.get_below_left(), Zone::below_left},
        {zones.get_below_center(), Zone::below_center},
        {zones.get_below_right(), Zone::below_right},
    };
    // Negative priorities rule a zone out. If all eight are negative, the property stays unset.
    if (const Ranked best = std::ranges::max(ranked, {}, &Ranked::first); best.first >= 0)
        placement.set_as_enum(external_zone, best.second);
}

void from_trelin_polygon(Text_placement& placement,
                         const Trelin_label_placement_properties& source) {
    using namespace Properties::Text_on_area;
    placement.type_ = Property_set_type::text_on_area;
    const auto kind = source.get_polygon_placement_method();
    // The curved method is matched by name, not by number, and repeat_along_boundary leaves the
    // method unset. The rest are stored by their number.
    if (kind == Trelin_polygon_placement_method::curved_around_polygon)
        placement.set_as_enum(method, Method::curved_around);
    else if (kind != Trelin_polygon_placement_method::repeat_along_boundary)
        placement.set_as_enum(method, kind);
    from_trelin_zones(placement, source.get_polygon_external_zones());
    placement.set_as_double(offset, get_primary_offset(source));
    // Unlike on lines, one_label_per_segment is left out for areas, so the property is then
    // missing from the set.
    if (source.get_multi_part_option() != Trelin_multi_part_option::one_label_per_segment)
        placement.set_as_enum(multipart_option, source.get_multi_part_option());
    placement.set_as_boolean(avoid_holes, source.get_avoid_polygon_holes());
    placement.set_as_boolean(can_place_outside, source.get_can_place_label_outside_polygon());
}

// Null tells the caller that the text is no placement.
std::shared_ptr<Text_placement>
import_or_null(std::string_view text,
               std::shared_ptr<Text_placement> (*read)(Common::JSON_parser&)) {
    // Value_reader throws std::invalid_argument for text that does not start with an object, so
    // this ends here as null, too. Exceptions of other kinds, such as std::bad_alloc, still reach
    // the caller.
    try {
        auto parser = Common::JSON_parser::borrowing(text);
        return read(parser);
    } catch (const Common::Exception&) {
        return nullptr;
    } catch (const std::invalid_argument&) {
        return nullptr;
    }
}

} // namespace

std::shared_ptr<Text_placement> import_text_placement_from_JSON(Common::JSON_parser& parser) {
    auto placement = std::make_shared<Text_placement>();
    // An object whose type is not in the table is skipped without an exception. The caller then
    // gets a placement as it was constructed, not null.
    Value_reader(parser).read_property_set(*placement, s_text_placements);
    return placement;
}

std::shared_ptr<Text_placement> import_text_placement_from_JSON(std::string_view text) {
    // The parameter type of import_or_null picks the overload that takes a parser, so this does
    // not call itself.
    return import_or_null(text, import_text_placement_from_JSON);
}

std::shared_ptr<Text_placement>
import_trelin_text_placement_from_JSON(Common::JSON_parser& parser) {
    // This is made only for what its constructor does: it moves a fresh parser to the first token
    // and throws unless an object starts there. It has to come before from_JSON, which reads from
    // the same parser.
    const Value_reader on_an_object(parser);
    const auto source = Kartix_rest::from_JSON<Trelin_label_placement_properties>(parser);
    auto placement = std::make_shared<Text_placement>();
    // A feature type other than these three leaves the placement as it was constructed.
    switch (source.get_feature_type()) {
    case Trelin_feature_type::point:
        from_trelin_point(*placement, source);
        break;
    case Trelin_feature_type::line:
        from_trelin_line(*placement, source);
        break;
    case Trelin_feature_type::polygon:
        from_trelin_polygon(*placement, source);
        break;
    }
    return placement;
}

std::shared_ptr<Text_placement> import_trelin_text_placement_from_JSON(std::string_view text) {
    return import_or_null(text, import_trelin_text_placement_from_JSON);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
