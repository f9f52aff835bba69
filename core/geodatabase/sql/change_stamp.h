#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Geodatabase {

// A Change_stamp stays the same for as long as nobody but the connection itself has changed the
// database and it has undone nothing. Whatever is cached from a database is kept beside one.
struct Change_stamp {
    std::int64_t data_version = -1;
    std::int64_t rollbacks = -1;

    bool operator==(const Change_stamp&) const = default;
};

} // namespace Vorl_runtimecore::Geodatabase
