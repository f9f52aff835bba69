#pragma once

#include "core/common/weak_map.h"
#include "core/geodatabase/database/database_cache.h"

#include <mutex>
#include <string>

namespace Vorl_runtimecore::Map_renderer {

// The one Value of its type that all share who have opened the same file, for a `part` of it such
// as a table. For a database in memory, which has no file, it is a new one.
template <class Value>
std::shared_ptr<Value> shared_by_file(const std::string& file, const std::string& part = {}) {
    using Key = std::pair<Geodatabase::Database_cache::File_identity, std::string>;
    static std::mutex mutex;
    static auto& known = *new Common::Weak_map<Key, Value>; // threads may outlast main()

    auto value = std::make_shared<Value>();
    const auto identity = Geodatabase::Database_cache::identity_of(file);
    if (!identity)
        return value;
    const std::lock_guard guard(mutex);
    const Key key(*identity, part);
    if (auto others = known.find(key))
        return others;
    known.add(key, value);
    return value;
}

} // namespace Vorl_runtimecore::Map_renderer
