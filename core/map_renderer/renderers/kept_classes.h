#pragma once

#include "core/common/shared_room.h"

#include <memory>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// How many classes a renderer keeps of those in a JSON text. A few bytes of a service's packed
// answer are a class here that takes a thousand. Copies of a renderer share the symbols of their
// classes, and so this too.
class Kept_classes {
public:
    // Far more than anybody tells apart on a map.
    static constexpr std::size_t most = 20'000;

    // Whether there is room for another one beside so many. The first few always fit, and after one
    // that doesn't none does.
    bool fits_beside(std::size_t count);

    // A line in the log if there was no room for one.
    void report_lack(const std::string& field, std::size_t kept) const;

private:
    std::vector<std::shared_ptr<Common::Shared_room::Part>> parts_;
    bool is_full_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
