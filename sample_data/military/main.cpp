// Writes a symbol dictionary from its compressed rows. Each line of those holds the name of a table
// and the values of one row, with tabs between them.

#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/names.h"

#include <zlib.h>

#include <filesystem>
#include <iostream>
#include <sstream>
#include <vector>

namespace Sample_data::Military {

namespace {

namespace Sqlite_rs = Vorl_runtimecore::Sqlite_rs;

// The drawing comes last in an item, so that searches need not read past it.
constexpr const char* dictionary_schema = R"(
    CREATE TABLE DatabaseVersion (Version TEXT NOT NULL);
    CREATE TABLE CLASSES (ID INTEGER PRIMARY KEY, NAME TEXT NOT NULL);
    CREATE TABLE LabelRules (ID INTEGER PRIMARY KEY, Symbol INTEGER NOT NULL,
        Expression TEXT NOT NULL, Placement INTEGER NOT NULL);
    CREATE TABLE ITEMS (ID INTEGER PRIMARY KEY, CLASS INTEGER NOT NULL, CATEGORY TEXT NOT NULL,
        NAME TEXT NOT NULL UNIQUE, TAGS TEXT NOT NULL, Key TEXT NOT NULL, LabelRules TEXT NOT NULL,
        CONTENT TEXT NOT NULL);
    CREATE INDEX items_by_key ON ITEMS (Key, CLASS, LabelRules);
)";

// Reads the whole file into memory. gzopen also accepts a file that isn't compressed, and gzread
// then passes its bytes through unchanged.
std::string read_compressed(const std::string& path) {
    const std::unique_ptr<gzFile_s, int (*)(gzFile)> file(gzopen(path.c_str(), "rb"), gzclose);
    if (!file)
        throw std::runtime_error("Cannot open " + path);
    std::string text;
    std::vector<char> block(1 << 16);
    // gzread returns 0 at the end and a negative number on failure, and both end the loop. The
    // check of gzerror below tells them apart.
    for (int count; (count = gzread(file.get(), block.data(), unsigned(block.size()))) > 0;)
        text.append(block.data(), std::size_t(count));
    int code = Z_OK;
    if (const char* message = gzerror(file.get(), &code); code != Z_OK)
        throw std::runtime_error(message);
    return text;
}

// The line "CLASSES", "1", "Points" runs INSERT INTO CLASSES VALUES (?, ?) with two strings bound.
// The table's column types turn "1" into a number.
void insert_row(Sqlite_rs::Connection& database, const std::string& line) {
    std::vector<std::string> fields;
    std::istringstream stream(line);
    // Two tabs in a row give an empty string, so the later values keep their columns.
    for (std::string field; std::getline(stream, field, '\t');)
        fields.push_back(std::move(field));

    // A table name can't be a bound parameter, so it becomes part of the SQL. An empty line has no
    // field 0, and at() throws.
    std::string sql = "INSERT INTO " + Sqlite_rs::quote_bare_name(fields.at(0)) + " VALUES (?";
    for (std::size_t i = 2; i < fields.size(); ++i)
        sql += ", ?";
    // The SQL depends only on the table and the number of values, so lines of one table ask for
    // the same statement.
    Sqlite_rs::Statement insert = database.cached(sql + ')');
    // SQL parameters count from 1, and the values do too, since field 0 is the table.
    for (std::size_t i = 1; i < fields.size(); ++i)
        insert.bind(int(i), fields[i]);
    insert.run();
}

// All work goes to a ".part" file, which takes the final name only once complete. A failure before
// that leaves an earlier dictionary as it was.
void write_dictionary(const std::string& rows_path, const std::string& path) {
    std::istringstream rows(read_compressed(rows_path));
    const std::string unfinished = path + ".part";
    // A failed run can leave this file behind, and its tables would clash with the schema.
    // Removing a missing file is no error.
    std::filesystem::remove(unfinished);
    {
        Sqlite_rs::Connection database(unfinished, Sqlite_rs::Connection::Access::create);
        // SQLite fixes the page size when it first writes the database, so this must precede the
        // schema.
        database.execute("PRAGMA page_size = 16384");
        // One savepoint spans the schema and all rows. Without it SQLite would commit after each
        // insert, which is far slower.
        Sqlite_rs::Savepoint all(database);
        database.execute(dictionary_schema);
        for (std::string line; std::getline(rows, line);)
            insert_row(database, line);
        all.release();
    }
    // The block above has closed the connection by now, so the file is moved with nothing left to
    // write.
    std::filesystem::rename(unfinished, path);
}

} // namespace

} // namespace Sample_data::Military

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "Usage: write_dictionary <rows.tsv.gz> <dictionary.dat>\n";
        return 2;
    }
    try {
        Sample_data::Military::write_dictionary(argv[1], argv[2]);
    } catch (const std::exception& error) {
        std::cerr << "write_dictionary: " << error.what() << '\n';
        return 1;
    }
}
