// The geometric effects, one row for each.
//
// A new effect needs a type and names for its settings in model/property_indexes.h, a row here, and
// an operator, which carto_operator.h declares and a file beside it defines. `get_reach` tells how
// far outside the view a shape may lie and still be drawn in it.

#include "core/cim_rasterizer/effects/geometric_effect.h"

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/model/can_render_type.h"
#include "core/cim_rasterizer/model/property_defs.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/base/geometry_cursors.h"

#include <algorithm>
#include <array>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using namespace Properties;
using Geometry::Geometry_type;

// Tables like this one pair the index under which an effect keeps a setting with the setting's
// name and the kind of its value; an enumeration adds its literals. The functions below read
// settings by index, so effects that name a setting differently can share code.
constexpr Property_def s_CIM_add_control_points[] = {
    {Add_control_points::angle_tolerance, "angleTolerance", Property_def::angle},
};

constexpr Property_enum_def arrow_type_literals[] = {
    {"OpenEnded", 0}, {"Block", 1}, {"Crossed", 2}};
constexpr Literal_table s_arrow_type{arrow_type_literals, 0};
constexpr Property_def s_CIM_arrow[] = {
    {Arrow::type, "geometricEffectArrowType", Property_def::enumeration, &s_arrow_type},
    {Arrow::width, "width", Property_def::distance},
};

constexpr Property_def s_CIM_buffer[] = {
    {Buffer::size, "size", Property_def::distance},
};

constexpr Property_def s_CIM_cut[] = {
    {Cut_curve::begin_cut, "beginCut", Property_def::distance},
    {Cut_curve::end_cut, "endCut", Property_def::distance},
    {Cut_curve::invert, "invert", Property_def::boolean},
};

// The number in a row counts, not its place: HalfGap is 3 and FullPattern 2, although HalfGap
// comes first. Both settings for endings in s_CIM_dashes use this table.
constexpr Property_enum_def dashes_endings_literals[] = {{"NoConstraint", 0}, {"HalfPattern", 1},
                                                         {"HalfGap", 3},      {"FullPattern", 2},
                                                         {"FullGap", 4},      {"Custom", 5}};
constexpr Literal_table s_dashes_endings{dashes_endings_literals, 0};
constexpr Property_def s_CIM_dashes[] = {
    {Dashes::custom_ending_offset, "customEndingOffset", Property_def::distance},
    {Dashes::dash_template, "dashTemplate", Property_def::number_list},
    {Dashes::ending, "lineDashEnding", Property_def::enumeration, &s_dashes_endings},
    {Dashes::offset_along_line, "offsetAlongLine", Property_def::distance},
    {Property_def::not_kept, "controlPointEnding", Property_def::enumeration, &s_dashes_endings},
};

constexpr Property_enum_def donut_method_literals[] = {
    {"Mitered", 0}, {"Bevelled", 1}, {"Rounded", 2}, {"TrueBuffer", 3}};
constexpr Literal_table s_donut_method{donut_method_literals, 0};
constexpr Property_def s_CIM_donut[] = {
    {Donut::width, "width", Property_def::distance},
    {Donut::method, "method", Property_def::enumeration, &s_donut_method},
    {Donut::simplify_geometries, "simplifyGeometries", Property_def::boolean},
};

constexpr Property_enum_def enclosing_polygon_method_literals[] = {
    {"ClosePath", 0}, {"ConvexHull", 1}, {"RectangularBox", 2}};
constexpr Literal_table s_enclosing_polygon_method{enclosing_polygon_method_literals, 0};
constexpr Property_def s_CIM_enclosing_polygon[] = {
    {Enclosing_polygon::method, "method", Property_def::enumeration, &s_enclosing_polygon_method},
};

constexpr Property_def s_CIM_jog[] = {
    {Jog::length, "length", Property_def::distance},
    {Jog::position, "position", Property_def::number},
    {Jog::angle, "angle", Property_def::angle},
};

constexpr Property_def s_CIM_move[] = {
    {Move::x_offset, "xOffset", Property_def::distance},
    {Move::y_offset, "yOffset", Property_def::distance},
};

// These numbers must agree with offset_curve_method_literals, since both effects keep them in
// Offset::method and run the same operator: Round here and Rounded there are both 2.
constexpr Property_enum_def offset_method_literals[] = {{"Miter", 0}, {"Round", 2}, {"Bevel", 1}};
constexpr Literal_table s_offset_method{offset_method_literals, 0};
constexpr Property_def s_CIM_offset[] = {
    {Offset::method, "joinStyle", Property_def::enumeration, &s_offset_method},
    {Offset::offset, "offset", Property_def::distance},
};

constexpr Property_enum_def offset_curve_method_literals[] = {
    {"Mitered", 0}, {"Bevelled", 1}, {"Rounded", 2}, {"Square", 3}};
constexpr Literal_table s_offset_curve_method{offset_curve_method_literals, 0};
constexpr Property_enum_def offset_curve_option_literals[] = {{"Fast", 0}, {"Accurate", 1}};
constexpr Literal_table s_offset_curve_option{offset_curve_option_literals, 0};
constexpr Property_def s_CIM_offset_curve[] = {
    {Offset::count, "count", Property_def::integer},
    {Offset::method, "method", Property_def::enumeration, &s_offset_curve_method},
    {Offset::offset, "offset", Property_def::distance},
    {Offset::option, "option", Property_def::enumeration, &s_offset_curve_option},
};

constexpr Property_def s_CIM_reverse[] = {
    {Reverse::reverse, "reverse", Property_def::boolean},
};

constexpr Property_def s_CIM_rotate[] = {
    {Rotate::angle, "angle", Property_def::angle},
};

constexpr Property_def s_CIM_tapered_polygon[] = {
    {Tapered_polygon::from_width, "fromWidth", Property_def::distance},
    {Tapered_polygon::to_width, "toWidth", Property_def::distance},
    {Tapered_polygon::length, "length", Property_def::distance},
};

constexpr Property_enum_def wave_waveform_literals[] = {
    {"Sinus", 0}, {"Square", 1}, {"Triangle", 2}, {"Random", 3}};
constexpr Literal_table s_wave_waveform{wave_waveform_literals, 0};
constexpr Property_def s_CIM_wave[] = {
    {Wave::amplitude, "amplitude", Property_def::distance},
    {Wave::period, "period", Property_def::distance},
    {Wave::seed, "seed", Property_def::integer},
    {Wave::waveform, "waveform", Property_def::enumeration, &s_wave_waveform},
};

// One row of the table below. A row may leave out whatever has a default, but get_type has none
// and is called without a check for null, so each row must set it.
struct Effect {
    Property_set_def def;

    // Without one, the effect changes nothing.
    Geometric_effect_operator* run = nullptr;

    // The type that it makes of a geometry's; GEOMETRY_UNKNOWN if it cannot take it.
    Geometry_type (*get_type)(Geometry_type);

    // How far it may move a geometry, in points; never negative.
    double (*get_reach)(const Geometric_effect&) = [](const Geometric_effect&) { return 0.0; };

    // See geometric_effect.h. Jogs alternate from dash to dash, and a rotation can swing a long
    // dash far to the side.
    bool acts_locally = true;
    bool acts_on_stretches = false; // only asked if there is an operator
};

constexpr Geometry_type none = Geometry_type::GEOMETRY_UNKNOWN;
constexpr Geometry_type polyline = Geometry_type::GEOMETRY_POLYLINE;
constexpr Geometry_type polygon = Geometry_type::GEOMETRY_POLYGON;

// Passes every type on, points included, where change_type refuses all but polylines and polygons.
Geometry_type keep_type(Geometry_type type) {
    return type;
}

// Takes polylines or polygons, and makes of each what the template says.
template <Geometry_type of_polyline, Geometry_type of_polygon>
Geometry_type change_type(Geometry_type type) {
    // With change_type<polygon, none>, a polyline gives a polygon, while a polygon gives
    // GEOMETRY_UNKNOWN, as something the effect cannot take. Other types give that whatever the
    // template says.
    return type == polyline ? of_polyline : type == polygon ? of_polygon : none;
}

// The largest of these settings, whatever their signs.
template <std::int32_t... settings>
double reach(const Geometric_effect& effect) {
    // Settings may be negative, so their sizes are compared: a move of -3 and 2 points gives 3.
    // That is the larger shift along one axis, not the diagonal distance of about 3.6.
    return std::max({std::abs(effect.get_as_double(settings))...});
}

template <std::int32_t... settings>
double half_reach(const Geometric_effect& effect) {
    return reach<settings...>(effect) / 2;
}

// The reach grows with the number of curves: an offset of -3 with a count of 4 gives 12. A count
// below 1 is taken as 1, so that it cannot make the reach zero or negative.
// CIMGeometricEffectOffset has no setting for the count at all.
double offset_reach(const Geometric_effect& effect) {
    return reach<Offset::offset>(effect) * std::max(1, effect.get_as_integer(Offset::count));
}

// Two names may share a type; a search by type finds the first.
constexpr Effect effects[] = {
    {.def = {Property_set_type::add_control_points, "CIMGeometricEffectAddControlPoints",
             s_CIM_add_control_points},
     .run = Carto_operator::add_control_points,
     .get_type = change_type<polyline, polygon>,
     .acts_on_stretches = true},
    {.def = {Property_set_type::arrow, "CIMGeometricEffectArrow", s_CIM_arrow},
     .run = Carto_operator::arrow,
     .get_type = change_type<polyline, none>,
     .get_reach = reach<Arrow::width>},
    {.def = {Property_set_type::buffer, "CIMGeometricEffectBuffer", s_CIM_buffer},
     .get_type = change_type<none, polygon>,
     .get_reach = reach<Buffer::size>},
    {.def = {Property_set_type::cut_curve, "CIMGeometricEffectCutCurve", s_CIM_cut},
     .run = Carto_operator::cut_curve,
     .get_type = change_type<polyline, none>},
    {.def = {Property_set_type::dashes, "CIMGeometricEffectDashes", s_CIM_dashes},
     .run = Carto_operator::dash,
     .get_type = change_type<polyline, polyline>},
    {.def = {Property_set_type::donut, "CIMGeometricEffectDonut", s_CIM_donut},
     .get_type = change_type<none, polygon>},
    {.def = {Property_set_type::enclosing_polygon, "CIMGeometricEffectEnclosingPolygon",
             s_CIM_enclosing_polygon},
     .get_type = change_type<polygon, polygon>},
    {.def = {Property_set_type::jog, "CIMGeometricEffectJog", s_CIM_jog},
     .run = Carto_operator::jog,
     .get_type = change_type<polyline, none>,
     .get_reach = half_reach<Jog::length>,
     .acts_locally = false},
    {.def = {Property_set_type::move, "CIMGeometricEffectMove", s_CIM_move},
     .get_type = keep_type,
     .get_reach = reach<Move::x_offset, Move::y_offset>},
    {.def = {Property_set_type::offset, "CIMGeometricEffectOffset", s_CIM_offset},
     .run = Carto_operator::offset_curve,
     .get_type = change_type<polyline, polygon>,
     .get_reach = offset_reach,
     .acts_on_stretches = true},
    {.def = {Property_set_type::offset, "CIMGeometricEffectOffsetCurve", s_CIM_offset_curve},
     .run = Carto_operator::offset_curve,
     .get_type = change_type<polyline, polygon>,
     .get_reach = offset_reach,
     .acts_on_stretches = true},
    {.def = {Property_set_type::reverse, "CIMGeometricEffectReverse", s_CIM_reverse},
     .run = Carto_operator::reverse,
     .get_type = change_type<polyline, none>,
     .acts_on_stretches = true},
    {.def = {Property_set_type::rotate, "CIMGeometricEffectRotate", s_CIM_rotate},
     .run = Carto_operator::rotate,
     .get_type = keep_type,
     .acts_locally = false},
    {.def = {Property_set_type::tapered_polygon, "CIMGeometricEffectTaperedPolygon",
             s_CIM_tapered_polygon},
     .run = Carto_operator::tapered_polygon,
     .get_type = change_type<polygon, none>,
     .get_reach = half_reach<Tapered_polygon::from_width, Tapered_polygon::to_width>},
    {.def = {Property_set_type::wave, "CIMGeometricEffectWave", s_CIM_wave},
     .run = Carto_operator::wave,
     .get_type = change_type<polyline, polygon>,
     .get_reach = reach<Wave::amplitude>},
};

// Taken from the rows at compile time, so a new row in effects needs no second entry here, and
// both arrays keep the same size and order.
constexpr auto effect_defs = [] {
    std::array<Property_set_def, std::size(effects)> defs{};
    std::ranges::transform(effects, defs.begin(), &Effect::def);
    return defs;
}();

// The result points into the static table, so it stays valid and nobody has to free it. It is null
// for a type without a row, and each caller chooses its own answer to that.
const Effect* find_effect(Property_set_type type) {
    const auto found =
        std::ranges::find(effects, type, [](const auto& row) { return row.def.type; });
    return found == std::end(effects) ? nullptr : found;
}

// Whether it would take seconds to follow the whole path. A line across the world has millions of
// dashes on the map of a street, and shows better without them than not at all. With a window, most
// of a wave is measured but not drawn.
bool repeats_too_often(const Geometric_effect& effect, const Geometry::Geometry& geometry,
                       double units_per_point, bool has_window) {
    // This stays zero for effects other than dashes and waves, and for an empty template, and then
    // the test below is false.
    double period = 0;
    // The number of periods that a path may have. Dashes of 4 and 2 points make a period of 6, so
    // at 2 units per point a path may be 600,000 units long before they are left out.
    double most = 50'000;
    if (effect.type_ == Property_set_type::dashes) {
        for (const double length : effect.get_as_double_array(Dashes::dash_template))
            period += std::abs(length);
    } else if (effect.type_ == Property_set_type::wave) {
        period = std::abs(effect.get_as_double(Wave::period));
        most = has_window ? 100'000 : 10'000;
    }
    // The period is in points but the length in units of the geometry, hence the factor. Points
    // have dimension 0 and are sorted out before any length is asked for.
    return period > 0 && geometry.get_dimension() > 0 &&
           geometry.calculate_length_2D() > most * period * units_per_point;
}

} // namespace

constinit const Property_set_defs s_CIM_geometric_effects = effect_defs;

// A type without a row counts as local, since execute hands its input through unchanged. In the
// table, only jogs and rotations say false.
bool acts_locally(const std::shared_ptr<Geometric_effect>& effect) {
    const Effect* row = effect ? find_effect(effect->type_) : nullptr;
    return !row || row->acts_locally;
}

// An effect without an operator leaves the path as it is, so the flag in its row is not read. That
// is why the rows for buffers, donuts, enclosing polygons and moves need not set it.
bool acts_on_stretches(const std::shared_ptr<Geometric_effect>& effect) {
    const Effect* row = effect ? find_effect(effect->type_) : nullptr;
    return !row || !row->run || row->acts_on_stretches;
}

double Geometric_effect::get_inflate_size() const {
    const Effect* row = find_effect(type_);
    return row ? row->get_reach(*this) : 0;
}

// No effect keeps the type, but an effect without a row gives GEOMETRY_UNKNOWN. This is stricter
// than execute, which lets the geometry pass.
Geometry_type can_render_type(const std::shared_ptr<Geometric_effect>& effect, Geometry_type type) {
    if (!effect)
        return type;
    const Effect* row = find_effect(effect->type_);
    return row ? row->get_type(type) : none;
}

// Wraps the geometry in a cursor, so that both overloads take the same way through the table and
// operators only deal with cursors.
std::shared_ptr<Geometry_cursor> Geometric_effect::execute(Geometry_ptr geometry, double scale,
                                                           const Envelope_2D& window) const {
    return execute(std::make_shared<Geometry::Simple_geometry_cursor>(std::move(geometry)), scale,
                   window);
}

// Without a row or an operator, the cursor that came in is returned, so a chain can go on with it.
// It is moved from only on the branch that runs the operator.
std::shared_ptr<Geometry_cursor> Geometric_effect::execute(std::shared_ptr<Geometry_cursor> input,
                                                           double scale,
                                                           const Envelope_2D& window) const {
    const Effect* row = find_effect(type_);
    return row && row->run ? row->run({std::move(input), *this, scale, window}) : input;
}

// Runs the effects in order, each on the cursor that the one before returned. The result is null
// if none was run, because the chain is empty or each effect was null or left out; it then stands
// for the unchanged geometry. The geometry must not be null, as its length may be measured.
std::shared_ptr<Geometry_cursor> Effect_chain::execute_effects(const Geometry_ptr& geometry,
                                                               double units_per_point,
                                                               const Envelope_2D& window) const {
    std::shared_ptr<Geometry_cursor> cursor;
    bool lacks_dashes = false;
    for (auto at = effects_.begin(); at != effects_.end(); ++at) {
        // Once dashes are left out, the whole path would pass for a single dash. An arrow or a
        // wave would come out quite different on that, so it is skipped, while an offset or a
        // reversal still applies.
        if (!*at || (lacks_dashes && !acts_on_stretches(*at)))
            continue;
        const bool makes_dashes = (*at)->type_ == Property_set_type::dashes;
        // An effect may leave out what lies outside the window only if its results are painted and
        // every later effect treats a stretch the same without the rest. A wave before a cut must
        // therefore come out whole, and gets an empty envelope, which means no window. Dashes get
        // the window in any case.
        const bool may_omit =
            makes_dashes ||
            (paints_results_() && std::all_of(at + 1, effects_.end(), acts_on_stretches));
        const Envelope_2D needed = may_omit ? window : Envelope_2D{};
        // Only an effect that has to follow the whole path is tested. The length is that of the
        // geometry that entered the chain, even after other effects have run, as those have left
        // only a cursor.
        if (needed.is_empty() &&
            repeats_too_often(**at, *geometry, units_per_point, !window.is_empty())) {
            lacks_dashes |= makes_dashes;
            continue;
        }
        cursor = cursor ? (*at)->execute(std::move(cursor), units_per_point, needed)
                        : (*at)->execute(geometry, units_per_point, needed);
    }
    return cursor;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
