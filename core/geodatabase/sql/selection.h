#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {
class Connection;
}

namespace Vorl_runtimecore::Geodatabase {

// The id lists of one connection's selections, by number.
using Selection_lists = std::map<std::int64_t, std::shared_ptr<const std::vector<std::int64_t>>>;

// Gives a connection the table-valued function through which SQL reads its selections. That needs
// no temporary table, so it changes no schema and no rollback can take it away.
std::shared_ptr<Selection_lists> register_selections(Sqlite_rs::Connection& connection);

// A Sqlite_selection shows SQL a list of row ids as a table with the one column "value".
class Sqlite_selection {
public:
    explicit Sqlite_selection(std::shared_ptr<Selection_lists> lists);
    Sqlite_selection(const Sqlite_selection&) = delete;
    Sqlite_selection& operator=(const Sqlite_selection&) = delete;
    ~Sqlite_selection();

    // For use after "in" and "from".
    std::string get_name() const;

    // A scan that is under way keeps the list that it began with.
    void bind_rows(std::span<const std::int64_t> ids);
    void unbind() { bind_rows({}); }

private:
    std::shared_ptr<Selection_lists> lists_;
    std::int64_t number_ = 0;
};

} // namespace Vorl_runtimecore::Geodatabase
