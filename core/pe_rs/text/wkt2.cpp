/*
 * Rewrites a coordinate system from the words of the second edition of well-known text into those
 * of the first. `pe_wkt_of_first_edition` looks at the leading keyword, lets `Parser` build a tree
 * of `Element`, and has `Writer` walk that tree and append to one string. Any part that has no
 * counterpart makes the writing fail as a whole, and the half-written string is dropped. Units
 * need care on the way, because the second edition lets a value carry its own, while the first has
 * one for the whole system. Names go through two tables, which also serve
 * `pe_projection_of_first_edition`.
 */
#include "core/pe_rs/text/wkt2.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/pe_rs/geodesy/angles.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <initializer_list>
#include <span>
#include <vector>

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

// An element with what it holds, or a plain value without anything.
struct Element {
    std::string text; // the keyword or the value, without quotes
    // Keeps values apart from keywords: a system named "AXIS" must not be found by `is`.
    bool is_element = false;
    std::vector<Element> items{};

    bool is(std::initializer_list<std::string_view> keywords) const {
        return is_element && std::ranges::any_of(keywords, [this](std::string_view keyword) {
                   return Ascii::equals_ignoring_case(text, keyword);
               });
    }
    // Looks at direct items only and returns the first in the order of the text, not of
    // `keywords`. The pointer leads into this element and is valid as long as `items` is
    // unchanged.
    const Element* find(std::initializer_list<std::string_view> keywords) const {
        const auto found =
            std::ranges::find_if(items, [&](const Element& item) { return item.is(keywords); });
        return found == items.end() ? nullptr : &*found;
    }
    std::string_view name() const { return items.empty() ? std::string_view() : items[0].text; }
    // `from_chars` leaves `value` alone when it fails, so a missing item, a word or a number out
    // of range gives NaN. `factor_of_` relies on that.
    double number(std::size_t index) const {
        double value = std::nan("");
        if (index < items.size()) {
            const std::string& digits = items[index].text;
            std::from_chars(digits.data(), digits.data() + digits.size(), value);
        }
        return value;
    }
};

// Reads in one pass by cutting characters off the front of `rest_`. It holds only a view, so the
// text must outlive it; the elements get copies.
class Parser {
public:
    explicit Parser(std::string_view text) : rest_(text) {}

    // A lone value is refused, as the outermost item must be an element. What follows its closing
    // bracket is not looked at.
    std::optional<Element> parse() {
        Element element;
        return read_(element, 0) && element.is_element ? std::optional(std::move(element))
                                                       : std::nullopt;
    }

private:
    // Bounds the recursion of `read_`, which would otherwise be as deep as the input likes.
    static constexpr int max_depth = 16;

    char next_() {
        rest_ = Ascii::trim_left(rest_);
        return rest_.empty() ? '\0' : rest_.front();
    }
    // Takes one character if it is among those given. Blanks before it are gone even when the
    // answer is false, which does no harm between tokens.
    bool take_(std::string_view characters) {
        const char c = next_();
        if (!c || characters.find(c) == characters.npos)
            return false;
        rest_.remove_prefix(1);
        return true;
    }

    // Starts behind the opening quote. Of a doubled quote one is kept: from `a""b",1` the result
    // is `a"b`, and `,1` remains. False if the text ends before the closing quote.
    bool read_quoted_(std::string& text) {
        for (std::size_t i = 0; i < rest_.size(); ++i) {
            if (rest_[i] != '"') {
                text += rest_[i];
            } else if (i + 1 < rest_.size() && rest_[i + 1] == '"') {
                text += rest_[i++];
            } else {
                rest_.remove_prefix(i + 1);
                return true;
            }
        }
        return false;
    }

    bool read_(Element& element, int depth) {
        if (take_("\""))
            return read_quoted_(element.text);
        // A bare word runs up to the next punctuation, or to the end of the text. Blanks within it
        // stay and those around it go.
        const std::size_t length = std::min(rest_.find_first_of(",[]()\""), rest_.size());
        element.text = Ascii::trim(rest_.substr(0, length));
        rest_.remove_prefix(length);
        // Without a bracket this is a value, which may not be empty. So `ID[]` and `ID[,1]` are
        // refused, while a quoted empty string passed above.
        if (!take_("[("))
            return !element.text.empty();
        element.is_element = true;
        do {
            // The reference to the new item stays valid during the call, because deeper levels add
            // only to that item's own list.
            if (depth == max_depth || !read_(element.items.emplace_back(), depth + 1))
                return false;
        } while (take_(","));
        return take_("])");
    }

    std::string_view rest_;
};

// One row of the tables below. An empty `first` makes `write_projected_` give up on the system.
struct Word {
    std::string_view second;
    std::string_view first;
    std::string_view besides{}; // parameters that the engine wants besides
};

// Starts with a comma because it is appended as it stands behind the last parameter.
constexpr std::string_view on_authalic_sphere = R"(,PARAMETER["Auxiliary_Sphere_Type",2])";

// Only methods whose names differ by more than blanks and punctuation, or that need something
// besides. Without a first name, other programs draw them otherwise than the engine.
constexpr Word method_names[] = {
    {"Albers Equal Area", "Albers_Conic_Equal_Area"},
    {"American Polyconic", "Polyconic"},
    {"Hotine Oblique Mercator (variant A)", "Hotine_Oblique_Mercator"},
    {"Hotine Oblique Mercator (variant B)", "Hotine_Oblique_Mercator_Azimuth_Center"},
    {"Colombia Urban", "IGAC_Plano_Cartesiano"},
    {"Equidistant Cylindrical", "Equirectangular"},
    {"Equidistant Cylindrical (Spherical)", "Equirectangular"},
    {"Interrupted Goode Homolosine", "Goode_Homolosine", R"(,PARAMETER["Option",1])"},
    {"Interrupted Goode Homolosine Ocean", "Goode_Homolosine", R"(,PARAMETER["Option",2])"},
    {"Krovak (North Orientated)", "Krovak"},
    {"Lambert Azimuthal Equal Area (Spherical)", "Lambert_Azimuthal_Equal_Area_Auxiliary_Sphere",
     on_authalic_sphere},
    {"Lambert Cylindrical Equal Area", "Cylindrical_Equal_Area"},
    {"Lambert Cylindrical Equal Area (Spherical)", "Cylindrical_Equal_Area"},
    {"Lambert Conic Conformal (1SP)", "Lambert_Conformal_Conic_1SP"},
    {"Lambert Conic Conformal (2SP)", "Lambert_Conformal_Conic_2SP"},
    {"Lambert Conic Conformal (2SP Michigan)", "Lambert_Conformal_Conic_2SP"},
    {"Mercator (1SP) (Spherical)", "Mercator_1SP"},
    {"Mercator (variant A)", "Mercator_1SP"},
    {"Mercator (variant B)", "Mercator_2SP"},
    {"Miller Cylindrical", "Miller_Cylindrical_Auxiliary_Sphere", on_authalic_sphere},
    {"Modified Azimuthal Equidistant", "Azimuthal_Equidistant"},
    {"Orthographic (Spherical)", "Orthographic_Auxiliary_Sphere",
     R"(,PARAMETER["Auxiliary_Sphere_Type",0])"},
    {"Polar Stereographic (variant A)", "Polar_Stereographic"},
    {"Polar Stereographic (variant B)", "Polar_Stereographic"},
    {"Popular Visualisation Pseudo Mercator", "Mercator_Auxiliary_Sphere",
     R"(,PARAMETER["Standard_Parallel_1",0],PARAMETER["Auxiliary_Sphere_Type",0])"},
    {"Robinson", {}},
    {"Times", {}},
    {"Transverse Mercator (South Orientated)", "Transverse_Mercator_South_Orientated"},
    {"Van Der Grinten", "Van_der_Grinten_I_Auxiliary_Sphere", on_authalic_sphere},
    {"Vertical Perspective", "Vertical_Near_Side_Perspective"},
    {"Winkel II", {}},
};

// Several names share one target, since the first edition does not tell a natural from a false
// origin. Names that differ only in blanks need no row: "False easting" becomes "False_easting" by
// the general rule.
constexpr Word parameter_names[] = {
    {"Latitude of natural origin", "latitude_of_origin"},
    {"Longitude of natural origin", "central_meridian"},
    {"Scale factor at natural origin", "scale_factor"},
    {"Latitude of false origin", "latitude_of_origin"},
    {"Longitude of false origin", "central_meridian"},
    {"Easting at false origin", "false_easting"},
    {"Northing at false origin", "false_northing"},
    {"Latitude of 1st standard parallel", "standard_parallel_1"},
    {"Latitude of 2nd standard parallel", "standard_parallel_2"},
    {"Latitude of standard parallel", "latitude_of_origin"},
    {"Latitude of projection centre", "latitude_of_center"},
    {"Longitude of projection centre", "longitude_of_center"},
    {"Longitude of origin", "longitude_of_center"},
    {"Azimuth of initial line", "azimuth"},
    {"Azimuth at projection centre", "azimuth"},
    {"Angle from Rectified to Skew Grid", "rectified_grid_angle"},
    {"Scale factor on initial line", "scale_factor"},
    {"Scale factor at projection centre", "scale_factor"},
    {"Easting at projection centre", "false_easting"},
    {"Northing at projection centre", "false_northing"},
    {"Co-latitude of cone axis", "azimuth"},
    {"Latitude of pseudo standard parallel", "pseudo_standard_parallel_1"},
    {"Scale factor on pseudo standard parallel", "scale_factor"},
    {"Ellipsoid scaling factor", "scale_factor"},
    {"Projection plane origin height", "Height"},
    {"Latitude of topocentric origin", "latitude_of_center"},
    {"Longitude of topocentric origin", "longitude_of_center"},
    {"Viewpoint height", "Height"},
};

// `spelled` receives the name of a word that stays.
Word in_first_words(std::span<const Word> words, std::string_view name, std::string& spelled) {
    for (const Word& word : words)
        if (Ascii::equals_ignoring_case(word.second, name))
            return word;
    // Every character other than a letter or digit becomes one underscore, so "Mercator (variant
    // C)" gives "Mercator__variant_C_". The returned word points into `spelled`, which must
    // therefore outlive it unchanged.
    spelled.clear();
    for (const char c : name)
        spelled += Ascii::is_alpha(c) || Ascii::is_digit(c) ? c : '_';
    return {name, spelled};
}

// Good for one system: `text` only grows, and `to_wgs84_` is kept between calls. After a false
// result `text` holds a fragment and is of no use.
class Writer {
public:
    // Also called for the parts of compound and bound systems, so these may contain any kind
    // listed here. An unknown keyword gives false.
    bool write(const Element& crs) {
        if (crs.is({"GEOGCRS", "GEOGRAPHICCRS", "GEODCRS", "GEODETICCRS"}))
            return write_geographic_(crs);
        if (crs.is({"PROJCRS", "PROJECTEDCRS"}))
            return write_projected_(crs);
        if (crs.is({"VERTCRS", "VERTICALCRS"}))
            return write_vertical_(crs);
        if (crs.is({"COMPOUNDCRS"}))
            return write_compound_(crs);
        return crs.is({"BOUNDCRS"}) && write_bound_(crs);
    }

    std::string text;

private:
    void open_(std::string_view keyword, std::string_view name) {
        // Only the very first element goes without a comma. Each later one follows a name, a value
        // or a closed element, since a bracket is never left open without a name behind it.
        if (!text.empty())
            text += ',';
        text.append(keyword).append("[\"");
        for (const char c : name)
            text.append(c == '"' ? 2 : 1, c);
        text += '"';
    }
    void put_(double value) {
        text += ',';
        Vorl_runtimecore::Common::String_utils::append_double(value, text);
    }
    void open_(std::string_view keyword, std::string_view name, double value) {
        open_(keyword, name);
        put_(value);
    }

    // Closes the element and puts the code in before the bracket: `ID["EPSG",4326]` becomes
    // `AUTHORITY["EPSG","4326"]`. It has to be called after all other parts are written, with the
    // source of the element that is being closed.
    void close_(const Element& source) {
        const Element* id = source.find({"ID"});
        if (id && id->items.size() > 1) {
            open_("AUTHORITY", id->name());
            text.append(",\"").append(id->items[1].text).append("\"]");
        }
        text += ']';
    }

    // The unit that an element states itself, or else for its first axis. The geographic system in
    // a projected one may have neither, and counts like its prime meridian.
    static const Element* unit_of_(const Element& crs, std::string_view keyword) {
        if (const Element* unit = crs.find({keyword, "UNIT"}))
            return unit;
        // The prime meridian is asked only if there is no axis at all. An axis without a unit ends
        // the search with null.
        const Element* part = crs.find({"AXIS"});
        if (!part)
            part = crs.find({"PRIMEM", "PRIMEMERIDIAN"});
        return part ? part->find({keyword, "UNIT"}) : nullptr;
    }
    static double factor_of_(const Element* unit, double missing) {
        const double factor = unit ? unit->number(1) : missing;
        // The comparison is false for NaN as well, so an unreadable factor falls back just like
        // zero or a negative one.
        return factor > 0 ? factor : missing;
    }
    void write_unit_(const Element* unit, std::string_view missing_name, double missing) {
        open_("UNIT", unit ? unit->name() : missing_name, factor_of_(unit, missing));
        text += ']';
    }
    // From `AXIS["Lat",north,ORDER[1]]` only `AXIS["Lat",NORTH]` is left. The direction is a bare
    // word in capitals, and an axis without one is skipped.
    void write_axes_(const Element& crs) {
        for (const Element& axis : crs.items) {
            if (!axis.is({"AXIS"}) || axis.items.size() < 2)
                continue;
            open_("AXIS", axis.name());
            text += ',';
            for (const char c : axis.items[1].text)
                text += Ascii::to_upper(c);
            text += ']';
        }
    }

    bool write_geographic_(const Element& crs) {
        const Element* datum =
            crs.find({"DATUM", "GEODETICDATUM", "TRF", "GEODETICREFERENCEFRAME", "ENSEMBLE"});
        const Element* ellipsoid = datum ? datum->find({"ELLIPSOID", "SPHEROID"}) : nullptr;
        // The base of a projected system may come without CS, which is accepted. If there is one
        // it must be ellipsoidal, so geocentric systems are refused.
        const Element* axes = crs.find({"CS"});
        if (!ellipsoid || (axes && !Ascii::equals_ignoring_case(axes->name(), "ellipsoidal")))
            return false;

        open_("GEOGCS", crs.name());
        std::string_view name = datum->name();
        constexpr std::string_view ensemble = " ensemble";
        // "World Geodetic System 1984 ensemble" is written as "World Geodetic System 1984".
        if (datum->is({"ENSEMBLE"}) && name.ends_with(ensemble))
            name.remove_suffix(ensemble.size());
        open_("DATUM", name);
        // The axis is written in metres: 6378.137 with a unit of 1000 gives 6378137. The inverse
        // flattening has no unit and is passed on.
        open_("SPHEROID", ellipsoid->name(),
              ellipsoid->number(1) * factor_of_(ellipsoid->find({"LENGTHUNIT", "UNIT"}), 1));
        put_(ellipsoid->number(2));
        // The shift belongs inside the datum, behind the spheroid and before the code that
        // `close_` adds. It is empty unless `write_bound_` has set it.
        text.append("]").append(to_wgs84_);
        close_(*datum);

        const Element* unit = unit_of_(crs, "ANGLEUNIT");
        const Element* meridian = crs.find({"PRIMEM", "PRIMEMERIDIAN"});
        // The meridian's own unit counts first, then that of the system, then degrees. The
        // longitude is always written in degrees: 2.5969213 grads times 0.9 gives 2.33722917, even
        // if the system itself is in grads.
        const double meridian_unit =
            factor_of_(meridian ? meridian->find({"ANGLEUNIT", "UNIT"}) : nullptr,
                       factor_of_(unit, PE_RADIANS_PER_DEGREE));
        open_("PRIMEM", meridian ? meridian->name() : "Greenwich",
              meridian ? meridian->number(1) * (meridian_unit / PE_RADIANS_PER_DEGREE) : 0);
        text += ']';
        write_unit_(unit, "degree", PE_RADIANS_PER_DEGREE);
        write_axes_(crs);
        close_(crs);
        return true;
    }

    bool write_projected_(const Element& crs) {
        const Element* base = crs.find({"BASEGEOGCRS", "BASEGEODCRS"});
        const Element* conversion = crs.find({"CONVERSION", "DERIVINGCONVERSION"});
        const Element* method = conversion ? conversion->find({"METHOD", "PROJECTION"}) : nullptr;
        open_("PROJCS", crs.name());
        // The order of the conditions matters: the base is written only once the method is known
        // to exist, and it must directly follow the name of the system.
        if (!base || !method || !write_geographic_(*base))
            return false;

        const Element* unit = unit_of_(crs, "LENGTHUNIT");
        // Must live until the name has been written, because `projection` may point into it.
        std::string spelled;
        const Word projection = in_first_words(method_names, method->name(), spelled);
        if (projection.first.empty())
            return false;
        open_("PROJECTION", projection.first);
        text += ']';
        for (const Element& parameter : conversion->items) {
            if (parameter.is({"PARAMETER"}))
                write_parameter_(parameter, *base, unit);
        }
        // Behind the parameters of the conversion and before the unit.
        text += projection.besides;
        write_unit_(unit, "metre", 1);
        write_axes_(crs);
        close_(crs);
        return true;
    }

    void write_parameter_(const Element& parameter, const Element& base, const Element* length) {
        const std::string_view name = parameter.name();
        // The words are searched without their first letter, so that "False easting" and "Easting
        // at false origin" both match "asting".
        const auto is_about = [name](std::string_view word) {
            return name.find(word) != name.npos;
        };
        double value = parameter.number(1);
        // A height of 0 changes nothing and is dropped. Any other height is written as a parameter
        // like the rest.
        if (name == "Ellipsoidal height of topocentric origin" && value == 0)
            return;
        const Element* own = parameter.find({"ANGLEUNIT", "LENGTHUNIT", "UNIT"});
        // Lengths are brought to the unit of the projected system: 500 with a unit of 1000 becomes
        // 500000 in metres. Without a unit of its own a value is taken to be in the system's
        // already.
        if (own && (is_about("asting") || is_about("orthing") || is_about("eight")))
            value *= factor_of_(own, 1) / factor_of_(length, 1);
        else if (own && !is_about("factor"))
            value *= factor_of_(own, PE_RADIANS_PER_DEGREE) /
                     factor_of_(unit_of_(base, "ANGLEUNIT"), PE_RADIANS_PER_DEGREE);
        std::string spelled;
        open_("PARAMETER", in_first_words(parameter_names, name, spelled).first, value);
        text += ']';
    }

    bool write_vertical_(const Element& crs) {
        const Element* datum =
            crs.find({"VDATUM", "VERTICALDATUM", "VRF", "VERTICALREFERENCEFRAME", "ENSEMBLE"});
        const Element* axis = crs.find({"AXIS"});
        if (!datum)
            return false;
        open_("VERTCS", crs.name());
        open_("VDATUM", datum->name());
        close_(*datum);
        // Without an axis, or with any other direction, heights count upwards.
        const bool counts_down = axis && axis->items.size() > 1 &&
                                 Ascii::equals_ignoring_case(axis->items[1].text, "down");
        text.append(R"(,PARAMETER["Vertical_Shift",0],PARAMETER["Direction",)")
            .append(counts_down ? "-1]" : "1]");
        write_unit_(unit_of_(crs, "LENGTHUNIT"), "metre", 1);
        close_(crs);
        return true;
    }

    bool write_compound_(const Element& crs) {
        open_("COMPD_CS", crs.name());
        for (const Element& part : crs.items) {
            // The name is no element and is passed over, as are the listed descriptions. Any other
            // element has to be a system that can be written, or the whole compound fails.
            if (part.is_element && !part.is({"ID", "USAGE", "SCOPE", "AREA", "BBOX", "REMARK"}) &&
                !write(part))
                return false;
        }
        close_(crs);
        return true;
    }

    // A system with its shift to WGS 84, if that is one that TOWGS84 can tell.
    bool write_bound_(const Element& bound) {
        const Element* source = bound.find({"SOURCECRS"});
        const Element* target = bound.find({"TARGETCRS"});
        const Element* shift = bound.find({"ABRIDGEDTRANSFORMATION"});
        if (!source || source->items.empty())
            return false;
        // Has to be set before the source is written, since `write_geographic_` puts it into the
        // datum. With another target, or a shift that cannot be told, the source is written
        // without one.
        if (target && !target->items.empty() && target->items[0].name() == "WGS 84" && shift)
            to_wgs84_ = to_wgs84(*shift);
        return write(source->items[0]);
    }

    static std::string to_wgs84(const Element& shift) {
        static constexpr std::string_view names[] = {
            "X-axis translation", "Y-axis translation", "Z-axis translation", "X-axis rotation",
            "Y-axis rotation",    "Z-axis rotation",    "Scale difference"};
        const Element* method = shift.find({"METHOD"});
        // The two conventions for rotations differ only in sign, so those of a coordinate frame
        // method are negated below.
        const bool turns_frame = method && method->name().starts_with("Coordinate Frame");
        std::string text = ",TOWGS84[";
        for (int i = 0; i < 7; ++i) {
            const auto parameter = std::ranges::find_if(shift.items, [i](const Element& item) {
                return item.is({"PARAMETER"}) && item.name() == names[i];
            });
            // The three translations are required; without one of them there is no TOWGS84 at all.
            // Missing rotations count as 0, and a missing scale as the ratio 1, which comes out as
            // 0.
            if (parameter == shift.items.end() && i < 3)
                return {};
            double value = parameter == shift.items.end() ? i == 6 : parameter->number(1);
            if (i == 6) // a ratio here, parts per million there
                value = std::round((value - 1) * 1e15) / 1e9;
            else if (i >= 3 && turns_frame)
                value = -value;
            text.append(i > 0, ',');
            Vorl_runtimecore::Common::String_utils::append_double(value, text);
        }
        return text + "]";
    }

    // Empty, or a complete `,TOWGS84[...]` with its leading comma.
    std::string to_wgs84_;
};

} // namespace

std::optional<std::string> pe_wkt_of_first_edition(std::string_view text) {
    text = Ascii::trim_left(text);
    const std::string_view keyword = Ascii::trim(text.substr(0, text.find_first_of("[(")));
    constexpr std::size_t longest = 0x10000; // many times what any system needs
    // Cheap tests before any parsing. The shortest keywords that `write` knows, such as PROJCRS,
    // have seven letters, and words of the first edition such as GEOGCS do not end in CRS. A null
    // result means both that the text is of another kind and that it cannot be rewritten.
    if (text.size() > longest || keyword.size() < 7 ||
        !Ascii::equals_ignoring_case(keyword.substr(keyword.size() - 3), "CRS"))
        return std::nullopt;
    const std::optional<Element> crs = Parser(text).parse();
    Writer writer;
    return crs && writer.write(*crs) ? std::optional(std::move(writer.text)) : std::nullopt;
}

std::string pe_projection_of_first_edition(std::string_view name) {
    // A name without blanks or brackets is taken as not being of the second edition, so "Robinson"
    // returns empty before the table is asked.
    if (name.find_first_of(" (") == name.npos)
        return {};
    std::string spelled;
    const Word word = in_first_words(method_names, name, spelled);
    // "Mercator (variant A)" gives "Mercator_1SP". A method that needs further parameters returns
    // empty, because the name alone would lose them. The result is a copy, as `word.first` may
    // point into the local `spelled`.
    return word.besides.empty() ? std::string(word.first) : std::string();
}
