/*
 * Defers what each insert of a long run would otherwise repeat: the next id, the extent and the
 * entries of one spatial index. insert_into counts the run and decides at its seventeenth insert
 * whether to hold, the hold_ methods collect while it does, and end() writes the lot through
 * write_. Any drop() or end() puts the count back to zero, so the next run has to earn its holding
 * again.
 */
#include "core/sqlite_rs/handles/insert_run.h"

#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/packed_rtree.h"

#include <sqlite3.h>

#include <cmath>
#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

constexpr int shortest_run = 16;
constexpr std::size_t most_entries_held = 1'000'000; // 24 MB

// The nearest float can lie inside the true bound. For 0.1 it is about 0.1000000015, which as a
// lower bound would shut the point out, so it steps down to about 0.0999999940.
float rounded_down(double value) {
    const auto rounded = static_cast<float>(value);
    return rounded > value ? std::nextafter(rounded, -INFINITY) : rounded;
}

float rounded_up(double value) {
    const auto rounded = static_cast<float>(value);
    return rounded < value ? std::nextafter(rounded, INFINITY) : rounded;
}

} // namespace

Insert_run::Index_entry::Index_entry(std::int64_t id, double xmin, double xmax, double ymin,
                                     double ymax)
    : id(id), bounds{rounded_down(xmin), rounded_up(xmax), rounded_down(ymin), rounded_up(ymax)} {}

void Insert_run::insert_into(const std::string& table,
                             const std::function<bool()>& has_own_triggers,
                             const std::function<void()>& insert) {
    if (table != table_) {
        before_statement();
        table_ = table;
    }
    const Part part(*this);
    // length_ counts the inserts that succeeded, so sixteen are complete here. It then stops at
    // seventeen, which keeps has_own_triggers from being asked again.
    if (length_ == shortest_run)
        holds_ = connection_.in_transaction() && !has_own_triggers();
    const std::size_t entry_count = held_.entries.size();
    is_inserting_ = true;
    try {
        insert();
    } catch (...) {
        is_inserting_ = false;
        // Entries are only appended while an insert runs, so cutting back to the former count
        // removes just those of the failed row.
        held_.entries.resize(entry_count);
        throw;
    }
    is_inserting_ = false;
    length_ = std::min(length_ + 1, shortest_run + 1);
    if (held_.entries.size() >= most_entries_held)
        end();
}

bool Insert_run::hold_next_id(const std::string& table, std::int64_t id,
                              std::function<void(std::int64_t)> write) {
    if (!holds_ || table != table_)
        return false;
    held_.highest_id = std::max(held_.highest_id, id);
    held_.write_next_id = std::move(write);
    return true;
}

bool Insert_run::hold_extent(const std::string& table, std::function<void()> write) {
    if (!holds_ || table != table_)
        return false;
    held_.write_extent = std::move(write);
    return true;
}

bool Insert_run::hold_index_entry(const std::string& index, const Index_entry& entry) {
    // Held has room for one index name. While entries of one index wait, those of another are
    // refused and left to the caller.
    if (!holds_ || !is_inserting_ || (!held_.entries.empty() && held_.index != index))
        return false;
    held_.index = index;
    held_.entries.push_back(entry);
    return true;
}

void Insert_run::drop() noexcept {
    held_ = {};
    table_.clear();
    length_ = 0;
    holds_ = false;
}

void Insert_run::end() {
    // Emptying held_ and dropping the run first means that nothing is held anew or ended twice
    // while write_ runs its own statements.
    const Held held = std::exchange(held_, {});
    const bool is_alive = holds_ && connection_.in_transaction();
    drop();
    if (!is_alive)
        return;
    const Part part(*this);
    // Writing the index may insert rows of its own, which would change the id that the app asks
    // for after its insert.
    const std::int64_t last_id = connection_.last_insert_rowid();
    try {
        write_(held);
    } catch (...) {
        // The rows are in the table already, but their index entries or next id are not. Undoing
        // the whole transaction keeps a later commit from storing that mismatch.
        sqlite3_exec(connection_.handle(), "ROLLBACK", nullptr, nullptr, nullptr);
        throw;
    }
    sqlite3_set_last_insert_rowid(connection_.handle(), last_id);
}

void Insert_run::write_(const Held& held) {
    if (held.write_next_id)
        held.write_next_id(held.highest_id);
    if (held.write_extent)
        held.write_extent();
    add_to_rtree(connection_, held.index, held.entries);
}

} // namespace Vorl_runtimecore::Sqlite_rs
