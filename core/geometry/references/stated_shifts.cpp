#include "core/geometry/references/stated_shifts.h"

#include "core/pe_rs/facade/factory.h"

#include <atomic>
#include <map>
#include <mutex>

namespace Vorl_runtimecore::Geometry::Stated_shifts {
namespace {

struct Known_shifts {
    std::mutex mutex;
    std::map<int, pe_to_wgs84_t> by_datum; // its code
    std::atomic<int> count = 0;
};

// Never destroyed: threads may outlive static objects.
Known_shifts& known_shifts() {
    static auto* const shifts = new Known_shifts;
    return *shifts;
}

} // namespace

void note(const std::string& text, const PE::PeDatum& known) {
    if (known.getCode() <= 0 || text.find("TOWGS84") == text.npos)
        return;
    const Engine_ptr<PE::PeGeogcs> system(PE::PeGeogcs::fromString(text.c_str()));
    const pe_to_wgs84_t* const way =
        system ? pe_datum_to_wgs84(system->getDatum()->getObj()) : nullptr;
    if (!way || *way == pe_to_wgs84_t{}) // as programs write where they know none
        return;
    Known_shifts& shifts = known_shifts();
    const std::lock_guard lock(shifts.mutex);
    if (shifts.by_datum.emplace(known.getCode(), *way).second)
        ++shifts.count;
}

std::optional<pe_to_wgs84_t> find(const PE::PeDatum& datum) {
    Known_shifts& shifts = known_shifts();
    const std::lock_guard lock(shifts.mutex);
    const auto found = shifts.by_datum.find(datum.getCode());
    return found == shifts.by_datum.end() ? std::nullopt : std::optional(found->second);
}

int get_count() {
    return known_shifts().count;
}

} // namespace Vorl_runtimecore::Geometry::Stated_shifts
