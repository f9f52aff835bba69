/*
 * Pairs global ids with object ids in one temporary table, keyed by the global id as text. Ids
 * enter without a row through ask_for or with one through add, look_up_in fills in the rows of a
 * whole table at once, and find and for_each_local_row read the result. A null id means that no
 * row is known yet.
 */
#include "core/geodatabase/sync/id_map.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Ids bound to the guid column are spelt here, since its primary key compares text exactly.
std::string id_map_key(const Guid& id) {
    return to_string(id, Guid_option::registry);
}

} // namespace

// The table is never dropped, which SQLite would refuse while the caller has a cursor open.
Id_map::Id_map(Database& local) : sql_(sql_of(local)) {
    sql_.execute(R"(create temp table if not exists "gdb$id_map" (guid text primary key, id)
                    without rowid; delete from temp."gdb$id_map")");
}

void Id_map::ask_for(const Guid& id) {
    sql_.cached(R"(insert or ignore into temp."gdb$id_map" (guid) values (?))")
        .bind_all(id_map_key(id))
        .run();
}

void Id_map::look_up_in(const std::string& source, const std::string& global_id_field,
                        const std::string& object_id_field) {
    const std::string global_id = qualify("s", global_id_field);
    // The upper call matches the stored ids to that spelling, so the insert replaces the waiting
    // entry instead of adding a second one.
    sql_.run(R"(insert or replace into temp."gdb$id_map" select upper()" + global_id + "), " +
             qualify("s", object_id_field) + " from " + source + " s where " + global_id +
             R"( in (select guid from temp."gdb$id_map"))");
}

bool Id_map::add(const Guid& id, std::int64_t row) {
    sql_.cached(R"(insert into temp."gdb$id_map" values (?1, ?2)
                   on conflict do update set id = ?2 where id is null)")
        .bind_all(id_map_key(id), row)
        .run();
    // If the id has a row, the where clause stops the update and nothing counts as changed.
    return sql_.changes() > 0;
}

bool Id_map::has_local_rows() {
    return sql_.prepare(R"(select 1 from temp."gdb$id_map" where id is not null)").step();
}

std::optional<std::int64_t> Id_map::find(const Guid& id) {
    Sqlite_rs::Statement row = sql_.cached(R"(select id from temp."gdb$id_map" where guid = ?)");
    if (!row.bind_all(id_map_key(id)).step() || row[0].is_null())
        return std::nullopt;
    return row[0].integer();
}

void Id_map::for_each_local_row(const std::function<void(const Guid&, std::int64_t)>& visit) {
    for (Sqlite_rs::Statement row = sql_.prepare(
             R"(select guid, id from temp."gdb$id_map" where id is not null order by id)");
         row.step();)
        visit(from_string(row[0].text()), row[1].integer());
}

} // namespace Vorl_runtimecore::Geodatabase
