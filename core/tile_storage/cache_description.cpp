/*
 * Turns the descriptions stored beside the tiles into plain structures. The XML files are
 * flattened into a map from path to text, from which single values are fetched; the configuration
 * is returned only if it passes a final check that the grid can be used. The JSON description is
 * instead read in one pass, through nested callbacks that fill a shared Service_description and
 * leave defaults for what is absent. Absence is thus mostly harmless, while text in place of an
 * XML number throws.
 */
#include "core/tile_storage/cache_description.h"

#include "core/common/json_members.h"
#include "core/common/string_utils.h"
#include "core/tile_storage/xml_string_reader.h"

#include <climits>
#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Tile_storage {

namespace {

using Common::for_each_member;
using Common::JSON_parser;
using Common::JSON_token;
using Common::Ascii::equals_ignoring_case;

// Without a zero byte, find returns npos and the whole text remains. The result points into
// `bytes`, which must outlive it.
std::string_view text_before_zero(std::span<const std::uint8_t> bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return text.substr(0, text.find('\0'));
}

// The values of an XML file. One that is missing or empty reads as 0.
class Xml_values {
public:
    bool read(const Stream_provider& cache, std::string_view name) {
        const auto file = cache.open_file(name);
        // The length is tested before reading, so an oversized file costs no memory.
        const auto bytes =
            file && file->length() <= longest_description ? file->read_all() : std::nullopt;
        return bytes && Xml_string_reader::parse_xml(text_before_zero(*bytes), properties_);
    }

    // The view points into the map and is valid only as long as this object.
    std::string_view text(const std::string& path) const {
        const auto found = properties_.find(path);
        return found == properties_.end() ? std::string_view() : found->second;
    }

    bool has(const std::string& path) const { return !text(path).empty(); }

    double number(const std::string& path) const {
        double value = 0;
        // The converter's result of 0 is taken as failure. Missing text is not converted at all
        // and leaves 0.
        if (has(path) && Common::String_utils::str_to_double(text(path), value) == 0)
            throw std::invalid_argument("Not a number: " + path);
        return value;
    }

    // A number too large for an int gives -1, which is of no more use.
    int integer(const std::string& path) const {
        // NaN fails the comparison too and gives -1; fractions are cut off. The check in is_usable
        // turns down -1 for the tile sizes, the packet size and the id of the spatial reference.
        const double value = number(path);
        return std::abs(value) <= INT_MAX ? int(value) : -1;
    }

private:
    Xml_properties properties_;
};

std::vector<Cache_configuration::Level> read_levels(const Xml_values& xml) {
    std::vector<Cache_configuration::Level> levels;
    const auto read_level = [&](const std::string& prefix) {
        if (!xml.has(prefix + "LevelID"))
            return false;
        levels.push_back({xml.integer(prefix + "LevelID"), xml.number(prefix + "Scale"),
                          xml.number(prefix + "Resolution")});
        return true;
    };
    // A single level is looked for directly under this path, several under numbered ones:
    // "LODInfo/0/", "LODInfo/1/" and so on. Each level read lengthens the list, so its size is the
    // next number, and the first number without a LevelID ends the loop.
    const std::string prefix = "/CacheInfo/TileCacheInfo/LODInfos/LODInfo/";
    if (!read_level(prefix)) {
        while (read_level(prefix + std::to_string(levels.size()) + '/')) {
        }
    }
    return levels;
}

bool is_usable(const Cache_configuration& cache) {
    const auto has_resolution = [](const Cache_configuration::Level& level) {
        // The comparison already fails for NaN, but infinity needs the second test.
        return level.resolution > 0 && std::isfinite(level.resolution);
    };
    return cache.tile_width > 0 && cache.tile_height > 0 && cache.packet_size > 0 &&
           (cache.wkid ? *cache.wkid >= 0 : !cache.wkt.empty()) && std::isfinite(cache.origin_x) &&
           std::isfinite(cache.origin_y) && !cache.levels.empty() &&
           std::ranges::all_of(cache.levels, has_resolution);
}

Cache_extent read_initial_extent(JSON_parser& json) {
    Cache_extent extent;
    const std::pair<const char*, double*> fields[] = {{"xmin", &extent.xmin},
                                                      {"ymin", &extent.ymin},
                                                      {"xmax", &extent.xmax},
                                                      {"ymax", &extent.ymax}};
    for_each_member(json, [&](std::string_view name) {
        for (const auto& [key, value] : fields) {
            // The member's name only has to begin with the key. Corners that are not mentioned
            // stay 0.
            if (Common::Ascii::starts_with_ignoring_case(name, key))
                *value = json.current_double_value();
        }
    });
    return extent;
}

double read_scale_limit(const JSON_parser& json) {
    // A limit of null means the same as 0: none.
    return json.current_token() == JSON_token::value_null ? 0 : json.current_double_value();
}

void read_service_contents(JSON_parser& json, Service_description& description) {
    for_each_member(json, [&](std::string_view name) {
        if (equals_ignoring_case(name, "initialExtent")) {
            // Any other value, such as null, leaves the extent unset, which differs from an extent
            // of zeros.
            if (json.current_token() == JSON_token::start_object)
                description.initial_extent = read_initial_extent(json);
        } else if (equals_ignoring_case(name, "minScale")) {
            description.minimum_scale = read_scale_limit(json);
        } else if (equals_ignoring_case(name, "maxScale")) {
            description.maximum_scale = read_scale_limit(json);
        }
    });
}

// The resource with the legend begins with the name "legend", behind which stands the legend
// itself.
void read_service_resource(JSON_parser& json, Service_description& description) {
    // Only the order of the members tells what they are. In {"name": "legend", "contents": {...}}
    // the first member marks the resource and the second is taken, whatever its name. With the two
    // exchanged, nothing is found.
    int position = 0;
    bool is_legend = false;
    for_each_member(json, [&](std::string_view name) {
        if (position == 0) {
            is_legend = equals_ignoring_case(name, "name") &&
                        json.current_token() == JSON_token::value_string &&
                        json.current_string_view() == "legend";
        } else if (position == 1 && is_legend && json.current_token() == JSON_token::start_object) {
            description.legend_json = json.children_as_string();
        }
        ++position;
    });
}

} // namespace

std::optional<Cache_configuration> read_cache_configuration(const Stream_provider& cache) {
    Xml_values xml;
    if (!xml.read(cache, "conf.xml"))
        return std::nullopt;
    const std::string grid = "/CacheInfo/TileCacheInfo/";
    const std::string storage = "/CacheInfo/CacheStorageInfo/";
    // Tiles stored in another way, or a file that does not say how, give nothing before any number
    // is read.
    if (!equals_ignoring_case(xml.text(storage + "StorageFormat"),
                              "vorlMapCacheStorageModeCompact"))
        return std::nullopt;

    Cache_configuration result;
    result.tile_width = xml.integer(grid + "TileCols");
    result.tile_height = xml.integer(grid + "TileRows");
    result.dpi = xml.integer(grid + "DPI");
    result.packet_size = xml.integer(storage + "PacketSize");
    const std::string_view format = xml.text("/CacheInfo/TileImageInfo/CacheTileFormat");
    // Whatever is not JPEG, a missing format included, counts as PNG.
    result.tile_format = equals_ignoring_case(format, "JPEG") ? ".jpg" : ".png";
    // Set only if it is there, as a missing number would read as the id 0 and hide the well-known
    // text.
    if (xml.has(grid + "SpatialReference/WKID"))
        result.wkid = xml.integer(grid + "SpatialReference/WKID");
    result.wkt = xml.text(grid + "SpatialReference/WKT");
    result.origin_x = xml.number(grid + "TileOrigin/X");
    result.origin_y = xml.number(grid + "TileOrigin/Y");
    result.levels = read_levels(xml);
    return is_usable(result) ? std::optional(result) : std::nullopt;
}

std::optional<Cache_extent> read_cache_extent(const Stream_provider& cache) {
    Xml_values xml;
    if (!xml.read(cache, "conf.cdi"))
        return std::nullopt;
    const Cache_extent extent{xml.number("/EnvelopeN/XMin"), xml.number("/EnvelopeN/YMin"),
                              xml.number("/EnvelopeN/XMax"), xml.number("/EnvelopeN/YMax")};
    // The differences cover both corners at once: an infinite or NaN coordinate makes its
    // difference infinite or NaN, and so do finite ones too far apart for a double. Exchanged
    // corners pass.
    if (!std::isfinite(extent.xmax - extent.xmin) || !std::isfinite(extent.ymax - extent.ymin))
        return std::nullopt;
    return extent;
}

Service_description parse_service_description(std::span<const std::uint8_t> bytes) {
    Service_description description;
    // The parser borrows the text, so `bytes` must stay alive until it is done.
    JSON_parser json = JSON_parser::borrowing(text_before_zero(bytes));
    // Moves onto the first token, which has to be current before the members are walked through.
    json.next_token();
    for_each_member(json, [&](std::string_view name) {
        if (equals_ignoring_case(name, "contents")) {
            read_service_contents(json, description);
        } else if (equals_ignoring_case(name, "resources") &&
                   json.current_token() == JSON_token::start_array) {
            // Each turn stands on the start of one resource. If several hold a legend, the last
            // one is kept.
            while (json.next_token() != JSON_token::end_array)
                read_service_resource(json, description);
        }
    });
    // The limits are denominators, so the minimum scale has the larger number: 1000 and 500000
    // become 500000 and 1000. A 0 is no limit and must not take part, or it would change sides.
    if (description.minimum_scale != 0 && description.maximum_scale != 0 &&
        description.maximum_scale > description.minimum_scale)
        std::swap(description.minimum_scale, description.maximum_scale);
    return description;
}

} // namespace Vorl_runtimecore::Tile_storage
