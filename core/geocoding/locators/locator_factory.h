#pragma once

#include "core/geocoding/base/geocoder.h"
#include "core/geocoding/base/locator_file.h"
#include "core/geocoding/storage/memory_manager.h"

#include <mutex>

namespace Vorl_runtimecore::Geocoding {

// A Locator_family is what a locator shares with all its members, and with theirs.
struct Locator_family {
    // Reading one locator's data may evict blocks of any other, so each request to a single locator
    // holds the one mutex.
    std::shared_ptr<Memory_manager> memory_manager = std::make_shared<Memory_manager_impl>();
    std::mutex mutex;

    // All members, with those of members. A few small composites that each name the next one
    // several times would otherwise take all memory.
    static constexpr int most_members = 256;
    int members = 0;

    // The canonical paths of the composites that are being opened, the outermost first.
    std::vector<std::string> opening;
};

// The settings as the keys "UseManagedDictionaries" and "RuntimeMemoryLimit" of a file change them.
Geocoder_settings settings_from_file(const Locator_property_map& file, Geocoder_settings settings);

// Opens the locator that a ".loc" file describes. Without `keep_settings`, the file may change the
// settings. A locator that is no member of another has no `family` yet.
std::unique_ptr<Geocoder> create_locator(const std::string& path, Geocoder_settings settings,
                                         bool keep_settings,
                                         std::shared_ptr<Locator_family> family = nullptr);

} // namespace Vorl_runtimecore::Geocoding
