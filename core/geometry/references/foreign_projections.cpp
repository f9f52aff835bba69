#include "core/geometry/references/foreign_projections.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geometry/references/engine.h"
#include "core/pe_rs/geodesy/angles.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

namespace Vorl_runtimecore::Geometry {
namespace {

// The projection and its parameters, cut out of the text of a system.
class Projection_text {
public:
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
        tail_ = text.substr(end + 1);
        is_complete = true;
    }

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
    void set(std::string_view name, double value) {
        drop(name);
        parameters_.emplace_back(name, value);
    }
    void drop(std::string_view name) {
        std::erase_if(parameters_, [name](const auto& parameter) {
            return Common::Ascii::equals_ignoring_case(parameter.first, name);
        });
    }
    void rename(std::string_view from, std::string_view to) {
        if (const double* value = find(from)) {
            set(to, *value);
            drop(from);
        }
    }

    bool has_axes_to_east_and_north() const {
        const std::size_t east = tail_.find(",EAST]");
        return east != tail_.npos && tail_.find(",NORTH]", east) != tail_.npos;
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

    std::string_view projection;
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
    const double e2 = geographic.getDatum()->getSpheroid()->getESquared();
    const double sine = std::sqrt((1 - scale * scale) / (1 - scale * scale * e2));
    return std::asin(sine) / geographic.getUnit()->getUnitFactor();
}

bool use_own_mercator(Projection_text& text, const PE::PeGeogcs& geographic) {
    if (text.get("latitude_of_origin", 0) != 0)
        return false;
    if (text.has_extension()) { // the maps of the web
        text.projection = "Mercator_Auxiliary_Sphere";
        text.set("Standard_Parallel_1", 0);
        text.set("Auxiliary_Sphere_Type", 0);
        return text.is_on_sphere() && text.get("scale_factor", 1) == 1;
    }
    if (text.projection == "Mercator_1SP")
        text.set("Standard_Parallel_1", true_parallel(text.get("scale_factor", 1), geographic));
    else if (text.get("scale_factor", 1) != 1)
        return false;
    text.drop("scale_factor");
    text.projection = "Mercator";
    return text.find("Standard_Parallel_1") && !std::isnan(*text.find("Standard_Parallel_1"));
}

// The latitude of origin is the pole, or else the parallel that is true to scale.
bool use_own_polar_stereographic(Projection_text& text, const PE::PeGeogcs& geographic) {
    const double latitude = text.get("latitude_of_origin", 0);
    const double pole = PE_HALF_PI / geographic.getUnit()->getUnitFactor();
    if (std::abs(std::abs(latitude) - pole) < 1e-9 * pole) {
        text.projection = "Stereographic";
        return true;
    }
    text.projection = latitude > 0 ? "Stereographic_North_Pole" : "Stereographic_South_Pole";
    text.rename("latitude_of_origin", "Standard_Parallel_1");
    return latitude != 0 && text.get("scale_factor", 1) == 1;
}

void use_center(Projection_text& text) {
    text.rename("latitude_of_origin", "Latitude_Of_Center");
    text.rename("central_meridian", "Longitude_Of_Center");
}

bool use_own_projection(Projection_text& text, const PE::PeGeogcs& geographic) {
    const std::string_view name = text.projection;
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
    if (name == "Krovak") { // as it stands, the engine's own counts to the south and the west
        text.set("X_Scale", -1);
        text.set("Y_Scale", 1);
        text.set("XY_Plane_Rotation", 90);
        return text.has_axes_to_east_and_north();
    }
    text.rename("latitude_of_center", "Latitude_Of_Origin");
    text.rename("longitude_of_center", "Central_Meridian");
    if (name == "Mercator_1SP" || name == "Mercator_2SP" || name == "Mercator_Variant_A")
        return use_own_mercator(text, geographic);
    if (text.has_extension())
        return false;
    if (name == "Polar_Stereographic")
        return use_own_polar_stereographic(text, geographic);
    if (name == "Transverse_Mercator_South_Orientated") { // which the engine has as a half turn
        text.projection = "Transverse_Mercator";
        text.set("scale_factor", -text.get("scale_factor", 1));
        return true;
    }
    if (name == "Behrmann") { // some programs give it a parallel, which the engine's has at 30°
        text.projection = "Cylindrical_Equal_Area";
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

std::string_view projected_part(std::string_view text) {
    text = Common::Ascii::trim(text);
    const bool combined = text.starts_with("COMPD_CS") || text.starts_with("HVCOORDSYS");
    text.remove_prefix(combined ? std::min(text.find("PROJCS["), text.size()) : 0);
    if (!text.starts_with("PROJCS"))
        return {};
    int depth = 0;
    bool quoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        quoted ^= text[i] == '"';
        if (quoted)
            continue;
        depth += (text[i] == '[') - (text[i] == ']');
        if (text[i] == ']' && depth == 0)
            return text.substr(0, i + 1);
    }
    return text;
}

bool may_mean_another_projection(std::string_view text) {
    return text.find("PROJECTION[\"Krovak\"") != text.npos ||
           text.find("PROJECTION[\"Behrmann\"") != text.npos;
}

std::string with_own_projection(const std::string& text) {
    Projection_text parts(projected_part(text));
    const bool is_own = parts.find("X_Scale") || parts.find("XY_Plane_Rotation");
    if (!parts.is_complete || is_own)
        return {};
    const Engine_ptr<PE::PeGeogcs> geographic(PE::PeGeogcs::fromString(text.c_str()));
    return geographic && use_own_projection(parts, *geographic) ? parts.write() : std::string();
}

} // namespace Vorl_runtimecore::Geometry
