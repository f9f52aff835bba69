/*
 * Judges whether a copy was made by the service of a replica, from the address, the service's name
 * and the global ids of rows. match_services settles equal addresses at once and reads rows only
 * if they differ. Both it and count_missing_rows rest on compare_rows, which holds the rows known
 * at the last acknowledged upload against those now in the copy. Edits still to be uploaded decide
 * which tables must agree.
 */
#include "core/geodatabase/sync/moved_service.h"

#include "core/common/ascii.h"
#include "core/geodatabase/sync/archive_sql.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Common::Ascii::equals_ignoring_case;

// Its views point into the caller's string, which must outlive it. The scheme is dropped, and
// letter case is left for the comparisons to ignore.
struct Address {
    explicit Address(std::string_view url) {
        std::string_view default_port = ":80";
        if (const auto scheme = url.find("://"); scheme != url.npos) {
            if (equals_ignoring_case(url.substr(0, scheme), "https"))
                default_port = ":443";
            url.remove_prefix(scheme + 3);
        }
        while (url.ends_with('/'))
            url.remove_suffix(1);
        server = url.substr(0, url.find('/'));
        path = url.substr(server.size());
        // Only the scheme's own default goes: https with :443 and http with :80 both leave the
        // bare host, but https with :80 keeps its port.
        if (server.ends_with(default_port))
            server.remove_suffix(default_port.size());
    }

    std::string_view host() const {
        const auto port = server.rfind(':');
        // A bracketed IPv6 address without a port has colons of its own, so cutting at the last
        // one would break it.
        return server.ends_with(']') ? server : server.substr(0, port);
    }

    // As the server knows the service. A proxy may put it below another folder.
    std::string_view name() const {
        constexpr std::string_view folder = "/services/";
        // The last match counts, so "/proxy/services/rest/services/Town" gives "Town". Only the
        // path is lowered here; the folder must be written in lower case.
        const auto found = std::ranges::find_end(path, folder, [](char one, char other) {
            return Common::Ascii::to_lower(one) == other;
        });
        return found.empty() ? path : std::string_view(found.end(), path.end());
    }

    std::string_view server, path;
};

// Sorted. These are the rows that the service had when it last answered an upload.
std::vector<Guid> served_rows(Database& replica, const Table_definition& table) {
    std::vector<Guid> ids;
    const std::string global_id = quote_name(table.get_field_name(Value_type::global_id));
    // Takes versions begun by that moment and not yet ended: a row deleted here since still
    // counts, one added since does not.
    for (Sqlite_rs::Statement row =
             sql_of(replica).query("select " + global_id + " from " + quote_name(table.get_name()) +
                                       " where gdb_from_date <= ?1 and gdb_to_date > ?1 and " +
                                       global_id + " is not null",
                                   acknowledged_upload(replica, table.get_name()));
         row.step();)
        ids.push_back(from_string(row[0].text()));
    // compare_rows searches this by binary search, which needs the order of Guid itself.
    std::ranges::sort(ids);
    return ids;
}

struct Common_rows {
    std::string table;
    std::int64_t layer = -1;
    bool are_files = false;
    std::size_t former = 0, present = 0, common = 0;
};

std::vector<Common_rows> compare_rows(Database& replica, Database& copy) {
    const Sync_replica_definition definition = replica.get_sync_replica_definition_();
    std::vector<Common_rows> tables;
    for (const Table_definition& table : tracked_tables(replica)) {
        if (table.get_field_name(Value_type::global_id).empty())
            continue;
        const std::vector<Guid> former = served_rows(replica, table);
        // Entered before the copy is looked at, so that a table it lacks stays listed with nothing
        // in common and counts as wholly missing.
        Common_rows& rows = tables.emplace_back(
            table.get_name(), definition.find_sync_dataset(table.get_name())->layer_id,
            table.is_attachment_table_(), former.size());
        if (!copy.exists_(Item_type::table, table.get_name()))
            continue;
        const auto present = copy.open<Table>(table.get_name());
        const std::string global_id = present->describe().get_field_name(Value_type::global_id);
        if (global_id.empty())
            continue;
        for (Cursor row = present->query({quote_name(global_id), ""}); row.next(); ++rows.present)
            rows.common += std::ranges::binary_search(former, row.get_global_id());
    }
    return tables;
}

// Those with edits that are to be uploaded, also of their files.
std::set<std::int64_t> edited_layers(Database& replica) {
    const Sync_replica_definition definition = replica.get_sync_replica_definition_();
    std::set<std::int64_t> layers;
    for (const std::string& table : replica.get_changed_tables())
        layers.insert(definition.find_sync_dataset(table)->layer_id);
    return layers;
}

} // namespace

bool is_same_address(std::string_view one, std::string_view other) {
    const Address first(one), second(other);
    return equals_ignoring_case(first.server, second.server) &&
           equals_ignoring_case(first.path, second.path);
}

Service_match match_services(Database& replica, Database& copy) {
    const std::string former_url = replica.get_sync_replica_definition_().service_name,
                      present_url = copy.get_sync_replica_definition_().service_name;
    if (is_same_address(former_url, present_url))
        return Service_match::same;
    const Address former(former_url), present(present_url);
    const bool has_name = equals_ignoring_case(former.name(), present.name());
    const std::vector<Common_rows> tables = compare_rows(replica, copy);
    const bool has_rows = std::ranges::any_of(tables, &Common_rows::common);
    const std::set<std::int64_t> edited = edited_layers(replica);
    // Services that were made from one template may share the rows of some tables.
    const bool has_others = std::ranges::any_of(tables, [&](const Common_rows& rows) {
        // An empty table proves nothing. With 10 former rows, 12 present and none in common, a
        // table speaks against the match, but once another table shares rows, only if its layer
        // has edits.
        return !rows.are_files && (!has_rows || edited.contains(rows.layer)) && rows.former > 0 &&
               rows.present > 0 && rows.common == 0;
    });
    // Without common rows, as when all tables are empty, the same name must also be on the same
    // host, whatever the port.
    if (has_name && !has_others &&
        (has_rows || equals_ignoring_case(former.host(), present.host())))
        return Service_match::same;
    return has_name || has_rows ? Service_match::doubtful : Service_match::other;
}

std::map<std::string, std::size_t> count_missing_rows(Database& replica, Database& copy) {
    std::map<std::string, std::size_t> missing;
    for (const Common_rows& rows : compare_rows(replica, copy)) {
        // Of 10 former rows with 7 in common, 3 are missing. Tables that lack none get no entry,
        // and rows new in the copy don't matter.
        if (rows.common < rows.former)
            missing[rows.table] = rows.former - rows.common;
    }
    return missing;
}

} // namespace Vorl_runtimecore::Geodatabase
