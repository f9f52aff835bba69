#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {
class Connection;
}

namespace Vorl_runtimecore::Cim_rule_engine {

using Texts = std::vector<std::string>;

// A dictionary database reads the SQLite file of a symbol dictionary, all of it as text; NULL is
// the empty text. For one thread at a time.
//
// Nothing throws. A query that cannot run gives false, and says why on standard error.
class Dictionary_database {
public:
    // A query is one statement, with a value for each of its parameters.
    struct Query {
        std::string sql;
        Texts values{};
        bool use_cache = false; // keeps the prepared statement for the next query of the same text
    };

    Dictionary_database();
    ~Dictionary_database();

    // Read-only. False for what is no database, and while another file is open.
    bool open(const std::string& path);
    void close();

    // Leaves `value` as it is if there is no row, or the value is NULL.
    bool execute_scalar_query(std::string& value, const Query& query, int column = 0);

    // These append.
    bool execute_vector_query(Texts& values, const Query& query, int column = 0);
    bool execute_query(std::vector<Texts>& rows, const Query& query);
    bool get_column_names(Texts& names, std::string_view table);

private:
    template <class Reader>
    bool run_(const Query& query, int column, Reader read);

    std::unique_ptr<Sqlite_rs::Connection> connection_;
    std::string last_failure_; // is not reported again
};

} // namespace Vorl_runtimecore::Cim_rule_engine
