#pragma once

#include "core/map_renderer/feature_cache/data_source.h"

#include <list>

namespace Vorl_runtimecore::Map_renderer {

// A Transaction makes one thread's edits and imports in a cache one change. Other threads' edits
// wait for its end. On committing, each source's listeners hear of all its changes at once; if it
// is destroyed before that, nothing has happened. Transactions nest.
class Feature_cache::Transaction {
public:
    explicit Transaction(const std::shared_ptr<Feature_cache>& cache);

    // For the source's database, whether its cache is still there or not. Only this source's
    // listeners are kept waiting, so no other may be edited meanwhile.
    explicit Transaction(std::shared_ptr<Data_source> source);
    ~Transaction();

    // Throws Null_value_exception the second time.
    void commit();

private:
    void start_();

    Shared_database::Access access_;
    std::vector<std::shared_ptr<Data_source>> sources_;
    std::list<Data_source::Change_log> logs_;
    std::unique_ptr<Geodatabase::Transaction> transaction_;
};

} // namespace Vorl_runtimecore::Map_renderer
