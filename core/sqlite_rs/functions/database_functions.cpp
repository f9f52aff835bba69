/*
 * Implements the SQL functions that hand out row ids and global ids and that tell what kind of
 * database is open. Next_RowID is the one that writes: it takes an id from the generator tables
 * and removes a block that is used up. The others read the schema, the connection's shared state
 * or SQLite's random numbers.
 */
#include "core/sqlite_rs/functions/functions.h"
#include "core/sqlite_rs/functions/lookups.h"

#include <sqlite3.h>

#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// Of a table's blocks of ids the one with the most left; an unlimited one (-1) comes last.
std::string select_generator(const std::string& database) {
    return "SELECT r._rowid_ FROM " + qualified(database, Tables::generators) + " r JOIN " +
           qualified(database, Tables::registry) +
           " t USING (registration_id) WHERE t.table_name = ? COLLATE nocase"
           " ORDER BY r.num_ids DESC LIMIT 1";
}

// One statement reads and advances the generator, so two connections never get the same id.
void next_row_id(Call& call) {
    const std::string database = call.arguments.size() == 2 ? call.database() : default_database;
    // The table is the last argument in both forms, Next_RowID(table) and Next_RowID(database,
    // table).
    const Value table = call.arguments[call.arguments.size() - 1];
    if (!table.is_text())
        call.refuse("Invalid type for table argument");

    const std::string generators = qualified(database, Tables::generators);
    Statement take;
    try {
        // The right-hand sides see the old row, so last_id receives the id that is handed out.
        // With base_id 900 and num_ids 2, the row becomes last_id 900, base_id 901, num_ids 1. The
        // max() keeps an unlimited block at -1.
        take = call.db.cached("UPDATE " + generators +
                              " SET last_id = base_id, base_id = base_id + 1,"
                              " num_ids = max(num_ids - 1, -1) WHERE _rowid_ = (" +
                              select_generator(database) +
                              ") AND (num_ids > 0 OR num_ids = -1)"
                              " RETURNING last_id, num_ids, _rowid_");
    } catch (const Common::Sqlite_error_exception&) {
        // The missing table is looked for only after preparing has failed, so the usual call does
        // not pay for it.
        if (!call.db.table_exists(Tables::generators, database))
            throw Function_error("Next_RowID requires a Geodatabase.");
        throw;
    }
    call.step = 6;
    // No row means that the table has no generator, or that the chosen one has neither ids left
    // nor the mark -1. The second query tells these cases apart.
    if (!take.bind_all(table).step()) {
        call.fail(call.db.query(select_generator(database), table).step()
                      ? "Corrupted Generator entry."
                      : "table not found or is not registered with geodatabase.");
    }
    // The id is read before run() moves the statement past its row.
    const std::int64_t id = take[0].integer();
    // A block with 0 left must go, because it would sort before an unlimited one and be chosen
    // again at each later call.
    if (take[1].integer() == 0) // while `take` runs, this is part of its transaction
        call.db.run("DELETE FROM " + generators + " WHERE _rowid_ = ?", take[2].integer());
    take.run();
    call.result.set(id);
}

void next_global_id(Call& call) {
    std::uint8_t bytes[16];
    sqlite3_randomness(sizeof bytes, bytes);
    // These two lines set the version 4 and variant bits of a random UUID. 0xFF becomes 0x4F in
    // byte 6 and 0xBF in byte 8.
    bytes[6] = (bytes[6] & 0x0F) | 0x40;
    bytes[8] = (bytes[8] & 0x3F) | 0x80;
    std::string text = "{";
    for (int i = 0; i < 16; ++i) {
        // Hyphens before bytes 4, 6, 8 and 10 give groups of 8, 4, 4, 4 and 12 digits.
        if (i == 4 || i == 6 || i == 8 || i == 10)
            text += '-';
        for (const int digit : {bytes[i] >> 4, bytes[i] & 15})
            text += "0123456789ABCDEF"[digit];
    }
    call.result.set(text + '}');
}

void answer_database_type(Call& call) {
    // A single NULL counts as no name. Two or more arguments count as named, so that
    // optional_database() refuses them.
    const bool named =
        call.arguments.size() != 1 ? call.arguments.size() > 1 : !call.arguments[0].is_null();
    if (!named && call.info.is_geopackage)
        return call.result.set("GeoPackage");
    const std::string database = named ? call.optional_database() : default_database;
    // The first table that exists decides, so a database with both the registry and the search
    // table is a VorlGeoDatabase.
    static constexpr std::pair<const char*, const char*> marks[] = {
        {"spatialite_history", "SpatiaLite"},
        {Tables::registry, "VorlGeoDatabase"},
        {Tables::search, "VorlSpatialType"},
        {Tables::gpkg_contents, "GeoPackage"}};
    for (const auto& [table, type] : marks) {
        if (call.db.table_exists(table, database))
            return call.result.set(type);
    }
    call.result.set("None");
}

// Nothing changes these settings of a connection.
void answer_authorizer_info(Call& call) {
    // An argument that is no integer counts as 0. For that and other numbers without a case no
    // result is set, which SQLite returns as NULL.
    switch (call.arguments[0].is_integer() ? call.arguments[0].integer() : 0) {
    case 1:
        return call.result.set(default_database);
    case 2:
    case 5:
        return call.result.set("");
    case 3:
    case 4:
        return call.result.set(-1);
    case 6:
        return call.result.set(0);
    }
}

void answer_read_only_probe(Call& call) {
    // Answers the flag as it was and then sets it, so a second call on the connection gives true.
    call.result.set(std::exchange(call.info.read_only_probe, true));
}

} // namespace

void register_database_functions(const Shared_info& info) {
    using enum Function_kind;
    // Next_RowID has two fixed arities, so SQLite itself rejects other counts. As changes_rows it
    // runs without a savepoint.
    register_functions(info, {{"Next_RowID", 1, changes_rows, next_row_id},
                              {"Next_RowID", 2, changes_rows, next_row_id},
                              {"Next_GlobalID", 0, varying, next_global_id},
                              {"GeoDatabaseType", -1, varying, answer_database_type},
                              {"GetAuthorizerInfo", 1, varying, answer_authorizer_info},
                              {"ActualMainIsReadOnly", 0, varying, answer_read_only_probe}});
}

} // namespace Vorl_runtimecore::Sqlite_rs
