/*
 * Keeps a list of global ids in a temporary table, so that SQL statements can pass over the rows
 * that these name. The constructor starts with an empty list, add fills it, and unless_arriving
 * gives the condition that reads it. The table belongs to the database and not to the object, so
 * objects on the same database share one list.
 */
#include "core/geodatabase/sync/arriving_rows.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr char empty_arriving_rows[] = R"(delete from temp."gdb$arriving_rows")";

void create_arriving_rows(Database& local) {
    sql_of(local).execute(
        R"(create temp table if not exists "gdb$arriving_rows" (guid text primary key) without rowid)");
}

} // namespace

Arriving_rows::Arriving_rows(Database& local) : local_(local) {
    create_arriving_rows(local);
    sql_of(local).execute(empty_arriving_rows);
}

// After a failure the transaction may be gone, and the table with it.
Arriving_rows::~Arriving_rows() {
    try {
        create_arriving_rows(local_);
        sql_of(local_).execute(empty_arriving_rows);
    } catch (const Common::Exception&) { // the next delta empties it
    }
}

void Arriving_rows::add(Cursor rows) {
    while (rows.next())
        sql_of(local_)
            .cached(R"(insert or ignore into temp."gdb$arriving_rows" values (?))")
            .bind_all(to_string(rows.get_global_id(), Guid_option::registry))
            .run();
}

std::string Arriving_rows::unless_arriving(Database& local, const std::string& column) {
    // Without the table, a statement with this condition would not compile; an empty one excludes
    // nothing.
    create_arriving_rows(local);
    return R"( and not exists (select 1 from temp."gdb$arriving_rows" a where a.guid = upper()" +
           column + "))";
}

} // namespace Vorl_runtimecore::Geodatabase
