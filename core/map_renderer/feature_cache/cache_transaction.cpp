/*
 * Groups the edits of a cache's sources, or of one source, in a database transaction with a change
 * log per source. The constructors take the access, open the logs and then start the transaction;
 * commit ends it and tells the listeners.
 */
#include "core/map_renderer/feature_cache/cache_transaction.h"

#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_source.h"

namespace Vorl_runtimecore::Map_renderer {

Feature_cache::Transaction::Transaction(const std::shared_ptr<Feature_cache>& cache)
    : access_(cache->get_database()) {
    std::ranges::copy(cache->get_feature_sources(), std::back_inserter(sources_));
    std::ranges::copy(cache->get_data_sources(), std::back_inserter(sources_));
    start_();
}

Feature_cache::Transaction::Transaction(std::shared_ptr<Data_source> source)
    : access_(std::move(source->lock_table().access())), sources_{std::move(source)} {
    start_();
}

Feature_cache::Transaction::~Transaction() = default;

void Feature_cache::Transaction::start_() {
    for (const auto& source : sources_)
        logs_.emplace_back(*source);
    transaction_ = access_->start_transaction();
}

void Feature_cache::Transaction::commit() {
    if (!transaction_)
        throw Common::Null_value_exception("Geodatabase transaction is null!",
                                           Common::Library::map_renderer);
    transaction_->commit();
    transaction_.reset();
    // Each log holds its own access to the database, so all are closed before the first one sends;
    // listeners are then not called under this transaction's locks.
    for (Data_source::Change_log& log : logs_)
        log.close();
    access_.release();
    for (Data_source::Change_log& log : logs_)
        log.send();
}

} // namespace Vorl_runtimecore::Map_renderer
