/*
 * Translates the projections of foreign well-known text into the engine's names and parameters,
 * and fits coordinates to the axes that the text states. Projection_text cuts the projected part
 * into a head, parameters and a tail; with_own_projection applies the rule for the projection's
 * name and joins the pieces again. Axes are dealt with on the engine object instead:
 * turn_to_stated_axes turns it by half a turn where its projection allows that, and throws where
 * no change would fit. The functions that find and turn such grids also work alone, for writing
 * text.
 */
#include "core/geometry/references/foreign_projections.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/text/wkt2.h"
#include "core/pe_rs/text/wkt_tokens.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

namespace Vorl_runtimecore::Geometry {
namespace {

// Whither the first and the second coordinate of a file grow.
enum class Axes { east_and_north, west_and_south, south_and_west, other };

// What a text says of its outermost horizontal system, however it is laid out.
struct Stated_axes {
    // If the text can't be split into tokens, the default stands: no projection name, and axes to
    // the east and north.
    explicit Stated_axes(const std::string& text) {
        pe_objtokens_t list;
        const char* keyword = pe_wkt_find_keyword(text.c_str(), "projcs") ? "projcs" : "geogcs";
        if (pe_objstring_to_tokens(&list, text.c_str(), keyword) != 0)
            return;
        std::vector<std::string> directions;
        for (int i = 0; i + 1 < list.count; ++i) {
            const auto is = [&](const char* word) {
                // Level 1 holds the outermost system's own keywords and level 2 what is in their
                // brackets, so the axes of a geographic system nested in a projected one don't
                // count.
                return list.tokens[i].level == 1 && list.tokens[i + 1].level == 2 &&
                       pe_strcmp_ci(list.tokens[i].text, word) == 0;
            };
            if (is("PROJECTION"))
                projection = list.tokens[i + 1].text;
            else if (is("AXIS") && i + 2 < list.count && list.tokens[i + 2].level == 2)
                directions.push_back(Common::Ascii::to_lower(list.tokens[i + 2].text));
        }
        if (directions.size() >= 2)
            axes = axes_of_(directions[0], directions[1]);
    }

    bool projection_is(const char* name) const {
        return pe_strcmp_ci(projection.c_str(), name) == 0;
    }

    std::string projection;
    Axes axes = Axes::east_and_north;

private:
    static Axes axes_of_(std::string_view first, std::string_view second) {
        const auto is_known = [](std::string_view direction) {
            return direction == "east" || direction == "west" || direction == "north" ||
                   direction == "south";
        };
        // Both axes of a polar system go to the north, or both to the south, along two meridians.
        if (!is_known(first) || !is_known(second) || first == second)
            return Axes::east_and_north;
        if (first == "east" && second == "north")
            return Axes::east_and_north;
        if (first == "north" && second == "east") // files have the easting first all the same
            return Axes::east_and_north;
        if (first == "west" && second == "south")
            return Axes::west_and_south;
        // What remains, such as east with south, is a mirrored map, which no half turn can
        // produce.
        return first == "south" && second == "west" ? Axes::south_and_west : Axes::other;
    }
};

constexpr const char* south_orientated = "Transverse_Mercator_South_Orientated";

// The projection and its parameters, cut out of the text of a system.
class Projection_text {
public:
    // Keeps views into the text, which must outlive this object. It stays incomplete if there is
    // no projection, no parameter, or a value that is not a number.
    explicit Projection_text(std::string_view text) {
        constexpr std::string_view start = "PROJECTION[\"", parameter_start = "PARAMETER[\"";
        const std::size_t name_at = text.find(start);
        if (name_at == text.npos)
            return;
        head_ = text.substr(0, name_at);
        projection = quoted_(text, name_at + start.size());
        std::size_t end = text.npos;
        for (auto at = text.find(parameter_start, name_at); at != text.npos;
             at = text.find(parameter_start, at + 1)) {
            const std::string_view name = quoted_(text, at + parameter_start.size());
            // The 1 skips the closing quote; after it, commas and white space may stand before the
            // value.
            const std::size_t value_at =
                text.find_first_not_of(", \t\r\n", at + parameter_start.size() + name.size() + 1);
            if (value_at == text.npos)
                return;
            double value;
            const auto [value_end, error] =
                std::from_chars(text.data() + value_at, text.data() + text.size(), value);
            end = text.find(']', value_end - text.data());
            if (error != std::errc() || end == text.npos)
                return;
            parameters_.emplace_back(name, value);
        }
        if (end == text.npos)
            return;
        // The tail starts behind the last parameter's bracket. What stood between parameters is
        // not kept.
        tail_ = text.substr(end + 1);
        is_complete = true;
    }

    // The pointer leads into the list, so set, drop and rename may invalidate it.
    const double* find(std::string_view name) const {
        for (const auto& [known, value] : parameters_)
            if (Common::Ascii::equals_ignoring_case(known, name))
                return &value;
        return nullptr;
    }
    double get(std::string_view name, double missing) const {
        const double* value = find(name);
        return value ? *value : missing;
    }
    // Replaces every spelling of the name by the given one and moves it to the end of the list.
    // The value is passed by copy, so it may come from the entry that is dropped.
    void set(std::string_view name, double value) {
        drop(name);
        parameters_.emplace_back(name, value);
    }
    void drop(std::string_view name) {
        std::erase_if(parameters_, [name](const auto& parameter) {
            return Common::Ascii::equals_ignoring_case(parameter.first, name);
        });
    }
    // The names must differ in more than case, or the second step would drop what the first has
    // set. Without such a parameter nothing happens.
    void rename(std::string_view from, std::string_view to) {
        if (const double* value = find(from)) {
            set(to, *value);
            drop(from);
        }
    }

    // How some programs say that a system is not what the rest of the text makes of it.
    bool has_extension() const { return tail_.find("EXTENSION[\"PROJ4\"") != tail_.npos; }
    bool is_on_sphere() const { return tail_.find("+a=6378137 +b=6378137 ") != tail_.npos; }

    std::string write() const {
        std::string text(head_);
        text.append("PROJECTION[\"").append(projection).append("\"]");
        for (const auto& [name, value] : parameters_) {
            text.append(",PARAMETER[\"").append(name).append("\",");
            Common::String_utils::append_double(value, text);
            text += ']';
        }
        return text.append(tail_);
    }

    std::string projection;
    bool is_complete = false;

private:
    static std::string_view quoted_(std::string_view text, std::size_t start) {
        return text.substr(start, text.find('"', start) - start);
    }

    std::string_view head_;
    std::string_view tail_;
    std::vector<std::pair<std::string_view, double>> parameters_;
};

constexpr double authalic_sphere = 2; // as Auxiliary_Sphere_Type

// Projections that differ in nothing but names, and in parameters that the engine wants besides.
// "Robinson" is missing on purpose: other programs draw it in another size.
struct Other_name {
    std::string_view theirs, own;
    bool has_center = false; // the engine's has a centre, not an origin
    std::string_view parameter{};
    double value = 0;
};
constexpr Other_name other_names[] = {
    {"Albers_Conic_Equal_Area", "Albers"},
    {"Azimuthal_Equidistant", "Azimuthal_Equidistant"},
    {"Equidistant_Conic", "Equidistant_Conic"},
    {"Gnomonic", "Gnomonic", true},
    {"IGAC_Plano_Cartesiano", "IGAC_Plano_Cartesiano", true},
    {"Interrupted_Goode_Homolosine", "Goode_Homolosine", false, "Option", 1},
    {"Lambert_Azimuthal_Equal_Area", "Lambert_Azimuthal_Equal_Area"},
    {"Miller_Cylindrical", "Miller_Cylindrical_Auxiliary_Sphere", false, "Auxiliary_Sphere_Type",
     authalic_sphere},
    {"Orthographic_Auxiliary_Sphere", "Orthographic_Auxiliary_Sphere", true},
    {"Sinusoidal", "Sinusoidal"},
    {"VanDerGrinten", "Van_der_Grinten_I_Auxiliary_Sphere", false, "Auxiliary_Sphere_Type",
     authalic_sphere},
    {"Vertical_Near_Side_Perspective", "Vertical_Near_Side_Perspective", true},
};

constexpr std::pair<std::string_view, std::string_view> parameters_of_two_points[] = {
    {"latitude_of_point_1", "Latitude_Of_1st_Point"},
    {"longitude_of_point_1", "Longitude_Of_1st_Point"},
    {"latitude_of_point_2", "Latitude_Of_2nd_Point"},
    {"longitude_of_point_2", "Longitude_Of_2nd_Point"},
};

// The parallel at which a Mercator map with this scale on the equator is true to scale.
double true_parallel(double scale, const PE::PeGeogcs& geographic) {
    // On the ellipsoid the scale k at sine s obeys k² (1 - e² s²) = 1 - s², solved here for s. On
    // a sphere, a scale of 0.5 gives s = 0.866 and thus 60 degrees. A scale above 1 has no such
    // parallel and gives NaN.
    const double e2 = geographic.getDatum()->getSpheroid()->getESquared();
    const double sine = std::sqrt((1 - scale * scale) / (1 - scale * scale * e2));
    return std::asin(sine) / geographic.getUnit()->getUnitFactor();
}

bool use_own_mercator(Projection_text& text, const PE::PeGeogcs& geographic) {
    if (text.get("latitude_of_origin", 0) != 0)
        return false;
    // The extension overrides the ellipsoid, so the spherical projection is taken, but only if the
    // extension gives the expected sphere and no other scale is set.
    if (text.has_extension()) { // the maps of the web
        text.projection = "Mercator_Auxiliary_Sphere";
        text.set("Standard_Parallel_1", 0);
        text.set("Auxiliary_Sphere_Type", 0);
        return text.is_on_sphere() && text.get("scale_factor", 1) == 1;
    }
    // One standard parallel replaces the scale factor. Where the text doesn't define the map by
    // its scale, a factor other than 1 would be lost, so such a text is refused.
    if (text.projection == "Mercator_1SP")
        text.set("Standard_Parallel_1", true_parallel(text.get("scale_factor", 1), geographic));
    else if (text.get("scale_factor", 1) != 1)
        return false;
    text.drop("scale_factor");
    text.projection = "Mercator";
    // Refuses a text without a parallel, and a scale above 1, for which true_parallel gave NaN.
    return text.find("Standard_Parallel_1") && !std::isnan(*text.find("Standard_Parallel_1"));
}

// The latitude of origin is the pole, or else the parallel that is true to scale.
bool use_own_polar_stereographic(Projection_text& text, const PE::PeGeogcs& geographic) {
    const double latitude = text.get("latitude_of_origin", 0);
    // The pole in the system's own angular unit: 90 for degrees. The tolerance scales with it, so
    // that rounded values in other units still match.
    const double pole = PE_HALF_PI / geographic.getUnit()->getUnitFactor();
    if (std::abs(std::abs(latitude) - pole) < 1e-9 * pole) {
        text.projection = "Stereographic";
        return true;
    }
    text.projection = latitude > 0 ? "Stereographic_North_Pole" : "Stereographic_South_Pole";
    text.rename("latitude_of_origin", "Standard_Parallel_1");
    // At latitude 0 there is no telling which pole is meant. A standard parallel already fixes the
    // scale, so another factor can't be kept. With degrees, -71 and a factor of 1 become the south
    // pole's projection with that parallel.
    return latitude != 0 && text.get("scale_factor", 1) == 1;
}

// Those that a negative scale factor turns by half a turn.
constexpr std::string_view turned_by_scale[] = {"Transverse_Mercator", "Gauss_Kruger"};

void use_center(Projection_text& text) {
    text.rename("latitude_of_origin", "Latitude_Of_Center");
    text.rename("central_meridian", "Longitude_Of_Center");
}

// The engine's own, as it stands, counts to the south and the west.
bool use_own_krovak(Projection_text& text, Axes axes) {
    // Text that states no axes also counts as east and north, and so gets the turned form.
    const bool is_turned = axes == Axes::east_and_north;
    text.set("X_Scale", is_turned ? -1 : 1);
    text.set("Y_Scale", 1);
    text.set("XY_Plane_Rotation", is_turned ? 90 : 0);
    return is_turned || axes == Axes::south_and_west;
}

bool use_own_projection(Projection_text& text, const PE::PeGeogcs& geographic) {
    // A copy, since text.projection is overwritten below while the name is still being compared.
    const std::string name = text.projection;
    // Handled before the renaming below, because these projections keep the parameters of their
    // centre.
    if (name == "Hotine_Oblique_Mercator" || name == "Hotine_Oblique_Mercator_Azimuth_Center") {
        text.projection = name.ends_with("Center") ? "Rectified_Skew_Orthomorphic_Center"
                                                   : "Rectified_Skew_Orthomorphic_Natural_Origin";
        text.rename("rectified_grid_angle", "XY_Plane_Rotation");
        return text.find("XY_Plane_Rotation");
    }
    if (name == "Hotine_Oblique_Mercator_Two_Point_Natural_Origin") {
        for (const auto& [theirs, own] : parameters_of_two_points)
            text.rename(theirs, own);
        return true;
    }
    // From here on the rules need to know only one spelling of the origin. Projections that want a
    // centre get it back through use_center.
    text.rename("latitude_of_center", "Latitude_Of_Origin");
    text.rename("longitude_of_center", "Central_Meridian");
    // Must come before the test for an extension, which Mercator can make use of and the others
    // can't.
    if (name == "Mercator_1SP" || name == "Mercator_2SP" || name == "Mercator_Variant_A")
        return use_own_mercator(text, geographic);
    if (text.has_extension())
        return false;
    if (name == "Polar_Stereographic")
        return use_own_polar_stereographic(text, geographic);
    if (name == south_orientated) { // which the engine has as a half turn
        text.projection = "Transverse_Mercator";
        // A missing factor counts as 1 and becomes -1; 0.9996 becomes -0.9996.
        text.set("scale_factor", -text.get("scale_factor", 1));
        return true;
    }
    if (name == "Behrmann") { // some programs give it a parallel, which the engine's has at 30°
        text.projection = "Cylindrical_Equal_Area";
        // With a parallel of 30, stated or not, the text needs no other projection. With 40 it
        // becomes the general equal-area cylinder, which keeps that parallel.
        return text.get("Standard_Parallel_1", 30) != 30;
    }
    if (name == "Bonne") {
        text.rename("latitude_of_origin", "Standard_Parallel_1");
        return true;
    }
    if (name == "Equirectangular") {
        const bool starts_at_equator = text.get("latitude_of_origin", 0) == 0;
        text.projection = "Equidistant_Cylindrical";
        text.drop("latitude_of_origin");
        // Names match in any case, so this also respells a parallel that is there, and adds 0
        // where there is none.
        text.set("Standard_Parallel_1", text.get("standard_parallel_1", 0));
        return starts_at_equator;
    }
    if (name == "Orthographic") { // the engine's own is a sphere's
        text.projection = "Local";
        text.set("Azimuth", 0);
        text.set("Scale_Factor", 1);
        use_center(text);
        return true;
    }
    // Entries whose two names are the same still matter: finding one makes the caller write the
    // text with the parameters renamed above.
    const auto other = std::ranges::find(other_names, name, &Other_name::theirs);
    if (other == std::end(other_names))
        return false;
    text.projection = other->own;
    if (other->has_center)
        use_center(text);
    if (!other->parameter.empty())
        text.set(other->parameter, other->value);
    return true;
}

} // namespace

std::string_view first_object(std::string_view text) {
    int depth = 0;
    bool quoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Brackets within quotes don't count, so a name such as "Zone [1]" can't end the object
        // early. If the brackets never close, the whole text is returned.
        quoted ^= text[i] == '"';
        if (quoted)
            continue;
        depth += (text[i] == '[') - (text[i] == ']');
        if (text[i] == ']' && depth == 0)
            return text.substr(0, i + 1);
    }
    return text;
}

std::string_view projected_part(std::string_view text) {
    text = Common::Ascii::trim(text);
    const bool combined = text.starts_with("COMPD_CS") || text.starts_with("HVCOORDSYS");
    // In a combined system the projected one comes after the outer name. If there is none, the
    // prefix takes all of the text and the result is empty.
    text.remove_prefix(combined ? std::min(text.find("PROJCS["), text.size()) : 0);
    return text.starts_with("PROJCS") ? first_object(text) : std::string_view();
}

bool may_mean_another_projection(std::string_view text) {
    return text.find("PROJECTION[\"Krovak\"") != text.npos ||
           text.find("PROJECTION[\"Behrmann\"") != text.npos;
}

// Returns the projected part alone, rewritten, or no text where there is nothing to translate.
std::string with_own_projection(const std::string& text) {
    Projection_text parts(projected_part(text));
    // These parameters are the engine's own, so a text that has one is already in its terms and
    // must not be translated again.
    const bool is_own = parts.find("X_Scale") || parts.find("XY_Plane_Rotation");
    if (!parts.is_complete || is_own)
        return {};
    const Engine_ptr<PE::PeGeogcs> geographic(PE::PeGeogcs::fromString(text.c_str()));
    if (!geographic)
        return {};
    // Done first, so that the rules below see the newer name. Such a renaming is reason enough to
    // write the text, even if no rule follows.
    const std::string renamed = pe_projection_of_first_edition(parts.projection);
    if (!renamed.empty())
        parts.projection = renamed;
    const bool is_known = parts.projection == "Krovak"
                              ? use_own_krovak(parts, Stated_axes(text).axes)
                              : use_own_projection(parts, *geographic);
    return is_known || !renamed.empty() ? parts.write() : std::string();
}

std::optional<double> scale_that_turns(const PE::PeCoordsys& system) {
    // Must precede the cast, which is valid for projected systems only.
    if (system.getType() != PE_TYPE_PROJCS)
        return std::nullopt;
    const auto& projected = static_cast<const PE::PeProjcs&>(system);
    const PE::PeParameter* scale = projected.getParameters()[PE_SLOT_SCALE_FACTOR];
    char name[PE_NAME_MAX];
    const std::string_view projection = projected.getProjection()->getName(name);
    // A slot is null where the projection has no such parameter.
    if (!scale || std::ranges::find(turned_by_scale, projection) == std::end(turned_by_scale))
        return std::nullopt;
    return scale->getValue();
}

bool turn_half_round(PE::PeCoordsys& system) {
    // Asks only whether the projection can be turned; the sign of its scale doesn't matter, so a
    // second call turns it back.
    if (!scale_that_turns(system))
        return false;
    PE::PeParameter** parameters = static_cast<const PE::PeProjcs&>(system).getParameters();
    // An easting is the false easting plus the scaled distance. Negating both terms negates the
    // sum: 500 + 100 = 600 becomes -500 - 100 = -600, which counts to the west. Subtracting from 0
    // keeps a zero offset from becoming -0.
    for (const int slot : {PE_SLOT_SCALE_FACTOR, PE_SLOT_FALSE_EASTING, PE_SLOT_FALSE_NORTHING})
        if (PE::PeParameter* parameter = parameters[slot])
            parameter->setValue(0 - parameter->getValue());
    return true;
}

void turn_to_stated_axes(PE::PeCoordsys& system, const std::string& text) {
    const Stated_axes stated(text);
    if (stated.axes == Axes::east_and_north || stated.projection_is(south_orientated))
        return; // the latter has its axes by its nature
    // Here the engine's own axes are those of the text, so there is nothing to turn.
    if (stated.projection_is("Krovak") && stated.axes == Axes::south_and_west)
        return;
    // The system is changed only for these axes. If its projection can't be turned, it is left as
    // it was and the error below follows.
    if (stated.axes == Axes::west_and_south && turn_half_round(system))
        return;
    throw_invalid_argument_exception(
        "its coordinates count along other axes than the projection can have");
}

} // namespace Vorl_runtimecore::Geometry
