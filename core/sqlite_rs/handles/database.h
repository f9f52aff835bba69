#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

// A thin layer over SQLite for the renderer's own small files; geodatabases have their own engine.
//
// Nothing throws: failure is false or null. A busy or locked database is waited for. The users of a
// connection take turns, by a mutex of their own.
namespace Vorl_runtimecore::Map_renderer::Database {

// By the parameter's name, such as ":row_id". Text is copied; a blob must stay until the statement
// has run.
bool bind_null(sqlite3_stmt* statement, const char* name);
bool bind_int(sqlite3_stmt* statement, const char* name, std::int64_t value);
bool bind_text(sqlite3_stmt* statement, const char* name, const std::string& value);
bool bind_blob(sqlite3_stmt* statement, const char* name, std::span<const std::uint8_t> bytes);

// With `want_row`, true leaves the statement on its first row for the caller to read and reset.
// Without, it runs to its end. `code` is SQLite's extended result of the last step.
bool execute_statement(int& code, sqlite3_stmt* statement, bool want_row);

// SQLite's destructor callback for an array of std::uint8_t made with new.
void free_data(void* bytes);

// Whether SQL reserves the word, in any letter case.
bool is_keyword(std::string_view name);

// A multiple of 10 to the `power`: towards zero, or the nearest with halves away from zero.
double magnitude_(double value, int power, bool round);

class Statement {
public:
    // Takes the handle over; null for null.
    static std::shared_ptr<Statement> create(sqlite3_stmt* handle);

    explicit Statement(sqlite3_stmt* handle) : handle(handle) {}
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;
    ~Statement();

    sqlite3_stmt* const handle;
};

// The index of each result column by its name; of two with one name, the first.
class Column_map : public std::map<std::string, int> {
public:
    // Null for null, and for a statement without result columns.
    static std::shared_ptr<Column_map> create(sqlite3_stmt* statement);
};

class Connection {
    struct Private_key {};

public:
    enum class Journal_mode { truncate = 0, remove = 1, memory = 2, write_ahead = 3 };

    // Opens the file, or creates it.
    static std::shared_ptr<Connection> create(const std::string& path, Journal_mode mode);

    Connection(Private_key, std::string path, Journal_mode mode);
    ~Connection();

    // One statement, whose rows are discarded.
    bool exec_SQL(const std::string& sql);

    // Null also for text without a statement.
    std::shared_ptr<Statement> prep_SQL(const std::string& sql);

    // SQLite's extended result of the last of those two.
    int last_result_code() const { return last_result_code_; }

    // They nest in one transaction, which the outermost end rolls back if any end has asked for it.
    bool start_transaction();
    bool end_transaction(bool rollback);

    // Both arguments are SQL, and must not come from outside.
    bool create_temp_table(const std::string& name, const std::string& column_definitions);

    bool table_exists(const std::string& name);

    void set_delete_on_close(bool remove) { delete_on_close_ = remove; }

    // For the users to keep prepared statements in, under numbers of their choice.
    std::map<int, std::shared_ptr<Statement>> statement_cache;

private:
    const std::string path_;
    const Journal_mode journal_mode_;
    sqlite3* handle_ = nullptr;
    int last_result_code_ = 0;
    bool delete_on_close_ = false;

    std::mutex transaction_mutex_;
    int transaction_depth_ = 0;
    bool rollback_pending_ = false;
};

// A transaction that is rolled back unless it has been committed.
class Transaction {
public:
    // Null for null.
    static std::shared_ptr<Transaction> create(std::shared_ptr<Connection> connection);

    explicit Transaction(std::shared_ptr<Connection> connection);
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    ~Transaction();

    // False if it could not be started, and once it has ended.
    bool is_active() const { return connection_ != nullptr; }

    bool commit();

private:
    std::shared_ptr<Connection> connection_;
};

} // namespace Vorl_runtimecore::Map_renderer::Database
