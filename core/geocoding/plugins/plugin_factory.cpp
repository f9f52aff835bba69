#include "core/geocoding/plugins/plugin_factory.h"

#include "core/common/ascii.h"
#include "core/geocoding/plugins/coordinate_plugins.h"
#include "core/geocoding/plugins/operator_plugins.h"
#include "core/geocoding/plugins/range_plugins.h"
#include "core/geocoding/plugins/score_plugins.h"
#include "core/geocoding/plugins/street_plugins.h"
#include "core/geocoding/plugins/text_plugins.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

template <class Plugin>
std::shared_ptr<Plugin_method> make_plugin() {
    return std::make_shared<Plugin>();
}

constexpr std::pair<std::string_view, std::shared_ptr<Plugin_method> (*)()> plugin_makers[] = {
    {"MatchHouseToRange", make_plugin<Plugin_match_house_to_range>},
    {"CalculateScore", make_plugin<Plugin_calculate_score>},
    {"CalculatePermutableScore", make_plugin<Plugin_calculate_permutable_score>},
    {"Select", make_plugin<Plugin_select>},
    {"Interpolate", make_plugin<Plugin_interpolate>},
    {"Intersection", make_plugin<Plugin_intersection>},
    {"GenerateHousesFromRange", make_plugin<Plugin_generate_houses_from_range>},
    {"ReverseGeocodeIntersections", make_plugin<Plugin_reverse_intersection>},
    {"NoOp", make_plugin<Plugin_NOP>},
    {"Concatenate", make_plugin<Plugin_concatenate>},
    {"CreatePoint", make_plugin<Plugin_create_point>},
    {"DirectedOffset", make_plugin<Plugin_directed_offset>},
    {"CalculatePolygonCentroid", make_plugin<Plugin_calculate_polygon_centroid>},
    {"MatchZipPlus4ToRange", make_plugin<Plugin_match_ZIP4_to_range>},
    {"Substring", make_plugin<Plugin_substring>},
    {"Translate", make_plugin<Plugin_translate>},
    {"Compare", make_plugin<Plugin_compare>},
    {"OpAdd", make_plugin<Plugin_op_add>},
    {"OpSubtract", make_plugin<Plugin_op_sub>},
    {"OpMultiply", make_plugin<Plugin_op_mul>},
    {"OpDivide", make_plugin<Plugin_op_div>},
    {"OpAnd", make_plugin<Plugin_op_and>},
    {"OpOr", make_plugin<Plugin_op_or>},
    {"OpXor", make_plugin<Plugin_op_xor>},
    {"OpNot", make_plugin<Plugin_op_not>},
    {"CreatePointMGRS", make_plugin<Plugin_MGRS>},
    {"ReverseMGRS", make_plugin<Plugin_MGRS_reverse>},
    {"LatLongPlugin", make_plugin<Plugin_lat_long>},
};

} // namespace

std::shared_ptr<Plugin_method> create_plugin(std::string_view name) {
    for (const auto& [known, make] : plugin_makers) {
        if (Common::Ascii::equals_ignoring_case(name, known))
            return make();
    }
    throw_wrong_setting();
}

} // namespace Vorl_runtimecore::Geocoding
