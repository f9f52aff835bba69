/*
 * Runs marker and text placements by looking up the operator for their type in a constant table. A
 * marker operator gets the input geometries as a cursor and returns a cursor of transformations,
 * while a text operator computes all its labels at once. A type without an entry, or missing
 * input, gives a cursor with no results instead of null, so callers can loop over it without a
 * test.
 */
#include "core/cim_rasterizer/effects/carto_operator.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/geometry/base/geometry_cursors.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// Operator is a function type, so `run` is a plain function pointer and the tables can be constant
// expressions.
template <class Operator>
struct Operator_entry {
    Property_set_type type;
    Operator* run;
};

constexpr Operator_entry<Marker_placement_operator> marker_operators[] = {
    {Property_set_type::along_line, Carto_operator::along_line},
    {Property_set_type::at_extremities, Carto_operator::at_extremities},
    {Property_set_type::decorations, Carto_operator::decorations},
    {Property_set_type::inside_polygon, Carto_operator::inside_polygon},
    {Property_set_type::on_line, Carto_operator::on_line},
    {Property_set_type::on_point, Carto_operator::on_point},
    {Property_set_type::on_vertices, Carto_operator::on_vertices},
    {Property_set_type::polygon_center, Carto_operator::polygon_center},
};

constexpr Operator_entry<Text_placement_operator> text_operators[] = {
    {Property_set_type::text_on_point, Carto_operator::text_on_point},
    {Property_set_type::text_on_line, Carto_operator::text_on_line},
    {Property_set_type::text_on_area, Carto_operator::text_on_area},
};

// The size is deduced from the table, so a new entry needs no other change. Returns null for a
// type that is not listed.
template <class Operator, std::size_t Count>
Operator* find_operator(const Operator_entry<Operator> (&table)[Count], Property_set_type type) {
    for (const auto& entry : table)
        if (entry.type == type)
            return entry.run;
    return nullptr;
}

// The using declaration keeps the base's overload with an anchor visible, which the override would
// otherwise hide.
class Empty_transfo_cursor final : public Transformation_cursor {
public:
    using Transformation_cursor::next;
    std::optional<Transformation_2D> next() override { return {}; }
};

} // namespace

std::shared_ptr<Transformation_cursor>
Marker_placement::execute(Geometry_ptr geometry, double scale, const Envelope_2D& window) const {
    return execute(std::make_shared<Geometry::Simple_geometry_cursor>(std::move(geometry)), scale,
                   window);
}

std::shared_ptr<Transformation_cursor>
Marker_placement::execute(std::shared_ptr<Geometry_cursor> input, double scale,
                          const Envelope_2D& window) const {
    const auto run = find_operator(marker_operators, type_);
    if (!run || !input)
        return std::make_shared<Empty_transfo_cursor>();
    // The input is a temporary that refers to this placement. The operator must read the
    // properties during the call and not keep the reference.
    return run({std::move(input), *this, scale, window});
}

std::shared_ptr<Text_transformation_cursor>
Text_placement::execute(const Geometry_ptr& geometry, const Envelope_2D& symbol_envelope,
                        double /*scale*/) const {
    const auto run = find_operator(text_operators, type_);
    // Empty geometries are turned away here, because the text operators do not take them.
    if (!run || !geometry || geometry->is_empty())
        return std::make_shared<Text_transformation_cursor>();
    // A text without extent is placed as a single point at the origin.
    const Envelope_2D box = symbol_envelope.is_empty() ? Envelope_2D{0, 0, 0, 0} : symbol_envelope;
    return std::make_shared<Text_transformation_cursor>(run(*geometry, *this, box));
}

} // namespace Vorl_runtimecore::Cim_rasterizer
