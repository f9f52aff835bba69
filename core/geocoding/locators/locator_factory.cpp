/*
 * Turns the path of a locator's text file into an open locator. The properties read from the file
 * first adjust the settings, if the caller allows that, and then decide between a composite and a
 * single locator. A composite is handed the family and the settings for opening its members, so
 * that they share one memory manager. The outermost call makes the family and sets its memory size
 * at the end.
 */
#include "core/geocoding/locators/locator_factory.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geocoding/locators/composite_locator.h"
#include "core/geocoding/locators/vurido_locator.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A positive number of bytes, which may be followed by "KB", "MB" or "GB".
std::optional<std::uint64_t> parse_memory_limit(std::string_view text) {
    std::int64_t number = 0;
    const std::size_t used = Common::String_utils::str_to_int64(text, number);
    if (used == 0 || number <= 0)
        return std::nullopt;
    const std::string unit = Common::Ascii::to_upper(Common::Ascii::trim(text.substr(used)));
    const int shift = unit == "KB" ? 10 : unit == "MB" ? 20 : unit == "GB" ? 30 : 0;
    // The number is capped before the shift, so the product cannot overflow: "64 kb" gives 64 <<
    // 10 = 65536. An unknown unit leaves the shift at 0, so "10 TB" is 10 bytes.
    return std::min(number, INT64_MAX >> shift) << shift;
}

// The values of a key that occurs several times are joined by "|".
Property_set_impl single_locator_properties(const Locator_property_map& file) {
    Property_set_impl properties;
    // The inner loop moves on to the next key, so this one has no step of its own. Empty values at
    // the start add no "|": "", "A" and "B" give "A|B".
    for (auto line = file.begin(); line != file.end();) {
        const std::string& key = line->first;
        std::string joined;
        for (const auto end = file.upper_bound(key); line != end; ++line)
            joined += (joined.empty() ? "" : "|") + line->second;
        properties.set_property(key, Variant(joined));
    }
    return properties;
}

} // namespace

Geocoder_settings settings_from_file(const Locator_property_map& file, Geocoder_settings settings) {
    if (const std::string* managed = find_property(file, "UseManagedDictionaries"))
        settings.preload_dictionaries = !Common::Ascii::equals_ignoring_case(*managed, "true");
    // A limit that cannot be read leaves the one already in the settings.
    if (const std::string* limit = find_property(file, "RuntimeMemoryLimit"))
        settings.memory_limit = parse_memory_limit(*limit).value_or(settings.memory_limit);
    return settings;
}

std::unique_ptr<Geocoder> create_locator(const std::string& path, Geocoder_settings settings,
                                         bool keep_settings,
                                         std::shared_ptr<Locator_family> family) {
    if (path.empty())
        throw std::invalid_argument("Locator path cannot be empty");
    const Locator_property_map file = read_locator_file(path);
    if (!keep_settings)
        settings = settings_from_file(file, settings);

    const bool is_outermost = !family;
    if (is_outermost)
        family = std::make_shared<Locator_family>();
    std::unique_ptr<Geocoder> locator;
    if (file.contains("CL.Locator")) {
        locator = std::make_unique<Composite_locator>(path, file, settings, family);
    } else {
        Property_set_impl properties = single_locator_properties(file);
        locator = std::make_unique<Vurido_locator>(path, &properties, settings, family);
    }

    // Only now are all there among whom the memory is divided.
    if (is_outermost)
        family->memory_manager->set_memory_size(settings.memory_limit);
    return locator;
}

std::unique_ptr<Geocoder> Geocoder::create(const std::string& path,
                                           const Geocoder_settings& settings) {
    return create_locator(path, settings, true);
}

std::unique_ptr<Geocoder> Geocoder::create(const std::string& path) {
    // 200 << 20 bytes are 200 MB, which hold unless the file names another limit.
    return create_locator(path, {.memory_limit = 200 << 20}, false);
}

} // namespace Vorl_runtimecore::Geocoding
