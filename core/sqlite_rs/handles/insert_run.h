#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {

class Connection;

// Many inserts into a table, one after the other in a transaction, would each write again what can
// be written once at their end: the next id of the table, its extent, and its spatial index. An
// Insert_run holds that back until any other statement of the connection begins, the commit
// included, so that nobody misses it. A rollback drops it.
//
// Single edits gain nothing and are written at once, as is everything in a table with triggers of
// its own, which might need the index in the midst of an insert.
class Insert_run {
public:
    // The entry of a row in an R-tree, with bounds that are rounded outwards, as SQLite does.
    struct Index_entry {
        Index_entry() = default;
        Index_entry(std::int64_t id, double xmin, double xmax, double ymin, double ymax);

        std::int64_t id = 0;
        float bounds[4]{}; // xmin, xmax, ymin, ymax
    };

    explicit Insert_run(Connection& connection) : connection_(connection) {}

    // Statements during its life don't end the run.
    class Part {
    public:
        explicit Part(Insert_run& run) : run_(run) { ++run_.open_parts_; }
        Part(const Part&) = delete;
        Part& operator=(const Part&) = delete;
        ~Part() { --run_.open_parts_; }

    private:
        Insert_run& run_;
    };

    // Inserts a row into a table. Of a failed insert nothing is held back. `has_own_triggers` is
    // asked once in a longer run.
    void insert_into(const std::string& table, const std::function<bool()>& has_own_triggers,
                     const std::function<void()>& insert);

    // These return whether the work can wait. If not, it is the caller's, in a Part.
    bool hold_next_id(const std::string& table, std::int64_t id,
                      std::function<void(std::int64_t highest)> write);
    bool hold_extent(const std::string& table, std::function<void()> write); // in place of the last
    bool hold_index_entry(const std::string& index, const Index_entry& entry);

    // To be called before any statement begins.
    void before_statement() {
        if (length_ != 0 && open_parts_ == 0) [[unlikely]]
            end();
    }

    // Writes what is held back. After a failure the transaction is rolled back.
    void end();

    void drop() noexcept;

private:
    struct Held {
        std::int64_t highest_id = 0;
        std::function<void(std::int64_t)> write_next_id;
        std::function<void()> write_extent;
        std::string index; // its bare name
        std::vector<Index_entry> entries;
    };

    void write_(const Held& held);

    Connection& connection_;
    std::string table_;
    int length_ = 0;
    int open_parts_ = 0;
    bool holds_ = false;
    bool is_inserting_ = false;
    Held held_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
