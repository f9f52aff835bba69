/*
 * Finds out what became of edits whose upload had no answer, and leaves pending just what the
 * service still lacks. It compares up to four states of a row: before the edit, as sent, as it is
 * here now, and as the service has it. read_unanswered_edits takes the sent state from the table's
 * history, find_unanswered_rows says what to ask the service for, and settle_unanswered_edits
 * imports the replies and merges them. What ties these steps together is the table's query moment:
 * versions that begin after it are edits made here, and those up to it came from the service.
 */
#include "runtime_qt/gdb/service/unanswered_edits.h"

#include "core/common/json_parser.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {
namespace {

using Core_gdb::Row_values;
namespace Common = Vorl_runtimecore::Common;

// As the service had the row before, if it did, and as it is now.
struct Pending_row {
    // Empty if no former state is known, as for a row that was added here; values_to_send then
    // judges by what was sent.
    std::optional<Row_values> before;
    Row_values now;
};

// Without the fields that nobody enters.
Row_values read_values(const Core_gdb::Table_definition& table, const auto& row,
                       const std::string& prefix = "") {
    Row_values values;
    for (const Core_gdb::Field_definition& field : table.get_fields()) {
        if (Core_gdb::is_entered_field(table, field))
            values.emplace(field.get_name(), Core_gdb::Row_value(row[prefix + field.get_name()]));
    }
    return values;
}

// Any version of any row.
std::optional<Row_values> read_version(Core_gdb::Table& table, std::int64_t version) {
    Core_gdb::Cursor row = Core_gdb::query_version(table, version);
    return row.next() ? std::optional(read_values(table.describe(), row)) : std::nullopt;
}

// At the latest moment, edits made here count too. The service's own state of an edited row can be
// read this way only after its pending versions have been reverted. Without a value, the row is
// deleted.
std::optional<Row_values> read_present_row(Core_gdb::Table& table, std::int64_t id) {
    const auto version = Core_gdb::find_version(*table.open_database_(), table.describe(), id,
                                                Core_gdb::latest_moment);
    return version ? read_version(table, *version) : std::nullopt;
}

std::string text_of_version(const Core_cache::Data_source& source, Core_gdb::Table& table,
                            std::int64_t version, const std::string& field) {
    // A table may have no global id or creator field; its name is then empty and must not get into
    // the SQL.
    if (field.empty())
        return {};
    auto found =
        Core_gdb::sql_of(*table.open_database_())
            .query("select " + Core_gdb::quote_name(field) + " from " +
                       Core_gdb::quote_name(source.get_table_name()) + " where gdb_archive_oid = ?",
                   version);
    return found.step() ? std::string(found[0].text()) : std::string();
}

// What was entered here and is still to be sent, given the row as the service has it.
Row_values values_to_send(const Pending_row& row, const Row_values* sent, const Row_values& there) {
    Row_values values;
    for (const auto& [name, now] : row.now) {
        const bool is_as_before = row.before && row.before->at(name) == now;
        const bool is_as_sent = sent && sent->at(name) == now;
        // The field was set back here, and the service does not have the sent value, so there is
        // nothing to undo. With 5 before, 7 sent, 5 now and 9 there, the 9 stays.
        const bool is_given_up = is_as_before && sent && there.at(name) != sent->at(name);
        // Without a former state, a value that is still as sent counts as untouched: the added row
        // has arrived, so a different value there is a later change. If nothing is known to have
        // been sent either, each value that differs goes out.
        const bool is_untouched =
            row.before ? is_given_up || (is_as_before && (!sent || is_as_sent)) : is_as_sent;
        if (!is_untouched && there.at(name) != now)
            values.emplace(name, now);
    }
    return values;
}

// The former values of the disputed fields.
Row_values values_in_dispute(const Pending_row& row, const Row_values& sent,
                             const Row_values& there) {
    Row_values disputed;
    for (const auto& [name, theirs] : there) {
        const Core_gdb::Row_value &before = row.before->at(name), &ours = sent.at(name),
                                  &now = row.now.at(name);
        if (ours != before && now != before && theirs != before && theirs != ours && theirs != now)
            disputed.emplace(name, before);
    }
    return disputed;
}

// Those of these rows with updates.
std::map<std::int64_t, Pending_row> read_updated_rows(Core_gdb::Table& table, const auto& ids) {
    std::map<std::int64_t, Pending_row> updated;
    for (auto rows = table.get_changed_rows(); rows.next();) {
        if (ids.contains(rows.get_id()))
            updated[rows.get_id()] = {
                read_values(table.describe(), rows,
                            Core_gdb::Change_tracking::GDB_ORIGINAL_QUALIFIER),
                read_values(table.describe(), rows)};
    }
    return updated;
}

// A new row that was deleted soon after it had been sent, or while it was, has left nothing here
// that would tell the service. Returns whether that has any such row.
bool delete_returned_rows(const Data_source_ptr& source, Core_gdb::Table& table,
                          const Unanswered_edits& edits) {
    const std::string name = Core_gdb::quote_name(source->get_table_name()),
                      id_field = Core_gdb::quote_name(source->get_oid_field_name()),
                      global_id = Core_gdb::quote_name(source->get_global_id_field_name());
    Core_gdb::Table::Ids returned;
    for (const auto& [id, sent] : edits) {
        // An id that has changed belongs to a row that has been joined already.
        if (!sent.was_added || table.check_negative_id(id) != id)
            continue;
        auto found = Core_gdb::sql_of(*table.open_database_())
                         .query("select " + id_field + " from " + name + " where " + global_id +
                                    " = ?1 and gdb_to_date = " + Core_gdb::infinite_date +
                                    " and not exists (select 1 from " + name + " where " +
                                    id_field + " = ?2)",
                                sent.global_id, id);
        if (found.step())
            returned.push_back(found[0].integer());
    }
    if (!returned.empty())
        table.delete_rows(returned);
    return !returned.empty();
}

// What the same user has made at the service since, by global id, but for the rows that are known
// to come from here.
std::map<std::string, Row_values> read_likely_rows(const Core_cache::Data_source& source,
                                                   Core_gdb::Table& table, const Sent_row& sent) {
    // Allows for a service clock that is behind: for an upload sent at 12:00:00, a row created at
    // 11:59:20 still counts, and one created at 11:58:50 does not.
    constexpr double clock_error = 1. / 24 / 60; // a minute, in days
    const Core_gdb::Table_definition& definition = table.describe();
    std::set<std::int64_t> known;
    // Rows that have taken the place of one from here are accounted for, and must not be matched a
    // second time.
    for (const auto& [former_id, id] : table.get_changed_row_ids_())
        known.insert(id);
    std::map<std::string, std::int64_t> versions;
    // The condition on gdb_from_date keeps out the rows that wait here, which would otherwise
    // match themselves.
    for (auto found =
             Core_gdb::sql_of(*table.open_database_())
                 .query("select gdb_archive_oid, " +
                            Core_gdb::quote_name(source.get_oid_field_name()) + ", " +
                            Core_gdb::quote_name(source.get_global_id_field_name()) + " from " +
                            Core_gdb::quote_name(source.get_table_name()) + " where " +
                            Core_gdb::quote_name(definition.get_creator_field()) + " = ?1 and " +
                            Core_gdb::quote_name(definition.get_creation_time_field()) +
                            " >= ?2 and gdb_from_date <= ?3 and gdb_to_date = " +
                            Core_gdb::infinite_date,
                        sent.creator, sent.sent_at.to_julian_date() - clock_error,
                        table.get_query_moment().to_julian_date());
         found.step();) {
        if (!known.contains(found[1].integer()))
            versions.emplace(found[2].text(), found[0].integer());
    }
    std::map<std::string, Row_values> rows;
    for (const auto& [global_id, version] : versions)
        rows[global_id] = read_version(table, version).value();
    return rows;
}

// A row without a shape may be one of many alike, as in a tally, which others may keep under the
// same account.
bool is_recognisable(const Core_cache::Data_source& source, const Sent_row& sent) {
    const auto shape = sent.values.find(source.get_geometry_field_name());
    return sent.was_added && !sent.creator.empty() && shape != sent.values.end() &&
           !shape->second.is_null();
}

// Has the rows that wait here take the global ids that the service has given them. All edits are
// those of one upload.
void take_global_ids(const Data_source_ptr& source, Core_gdb::Table& table,
                     Unanswered_edits& edits) {
    const Core_gdb::Table_definition& definition = table.describe();
    // An edit is open while its row can be told from others and still has the id it was sent
    // under.
    const auto is_open = [&](const auto& edit) {
        return is_recognisable(*source, edit.second) &&
               table.check_negative_id(edit.first) == edit.first;
    };
    // One open edit is enough for the search, because the creator and the time of sending are the
    // same throughout an upload. It also shows that there is a creator field, since its creator is
    // not empty; the creation time field has to be checked.
    const auto first = std::ranges::find_if(edits, is_open);
    if (first == edits.end() || definition.get_creation_time_field().empty())
        return;
    std::map<std::string, Row_values> rows = read_likely_rows(*source, table, first->second);
    std::set<std::string> kept; // by a service that takes ours
    // This pass has to end before any matching begins. Otherwise an edit could take a row with
    // equal values that the service stored under the global id of a later edit.
    for (const auto& [id, sent] : edits) {
        if (rows.erase(sent.global_id) > 0)
            kept.insert(sent.global_id);
    }
    auto& sql = Core_gdb::sql_of(*table.open_database_());
    for (auto& edit : edits) {
        auto& [id, sent] = edit;
        // All entered values have to be equal, the shape included. A row that was changed at the
        // service since then is not recognised, and its edit keeps its global id.
        const auto found =
            std::ranges::find_if(rows, [&](const auto& row) { return row.second == sent.values; });
        if (found == rows.end() || kept.contains(sent.global_id) || !is_open(edit))
            continue;
        sql.run("update " + Core_gdb::quote_name(source->get_table_name()) + " set " +
                    Core_gdb::quote_name(source->get_global_id_field_name()) + " = ? where " +
                    Core_gdb::quote_name(source->get_oid_field_name()) + " = ?",
                found->first, id);
        // The attachments refer to their row by global id and have to follow it. This needs the
        // former id, so it comes before `sent.global_id` is overwritten.
        if (definition.get_attachments_enabled())
            sql.run("update " + Core_gdb::quote_name(table.get_attachment_table_name()) +
                        " set REL_GLOBALID = ? where REL_GLOBALID = ?",
                    found->first, sent.global_id);
        // Set even if the row was deleted here and the update above met nothing:
        // delete_returned_rows then finds the service's row by this id.
        sent.global_id = found->first;
        // A row goes to one edit only, so two equal new rows get one global id each.
        rows.erase(found);
    }
}

void import_replies(const Data_source_ptr& source, const QList<QByteArray>& replies) {
    for (const QByteArray& reply : replies) {
        // The parser borrows the bytes, so `reply` has to outlive it.
        auto parser =
            Common::JSON_parser::borrowing(std::string_view(reply.constData(), reply.size()));
        source->import_rows(parser, true);
    }
}

} // namespace

Unanswered_edits read_unanswered_edits(Data_source_ptr source, std::int64_t generation,
                                       QList<qint64> ids, QList<qint64> added_ids) {
    const Core_renderer::Source_table table = source->lock_table();
    const auto sent_at = Common::Date_time::from_unix_milliseconds(generation);
    // Rows are read as they stood when the upload was made, so later edits do not get into the
    // sent values. A row without a version at that moment is left out.
    const double moment = sent_at.to_julian_date();
    Unanswered_edits edits;
    for (const qint64 id : std::as_const(ids)) {
        const auto version =
            Core_gdb::find_version(*table->open_database_(), table->describe(), id, moment);
        if (auto sent = version ? read_version(*table, *version) : std::nullopt)
            edits[id] = {
                std::move(*sent), added_ids.contains(id),
                text_of_version(*source, *table, *version, source->get_global_id_field_name()),
                text_of_version(*source, *table, *version, table->describe().get_creator_field()),
                sent_at};
    }
    return edits;
}

Unanswered_rows find_unanswered_rows(const Data_source_ptr& source, const Unanswered_edits& edits) {
    Unanswered_rows rows;
    for (const auto& [id, sent] : edits) {
        // Rows that the service had before are asked for by id, added ones by global id. As the
        // service may have replaced that, recognisable ones are also sought by creator and within
        // the area that their shapes span.
        if (!sent.was_added)
            rows.ids.append(id);
        else if (!sent.global_id.empty())
            rows.global_ids.append(QString::fromStdString(sent.global_id));
        if (!is_recognisable(*source, sent))
            continue;
        rows.creator = QString::fromStdString(sent.creator);
        rows.area.merge(
            sent.values.at(source->get_geometry_field_name()).get_geometry()->get_envelope_2D());
    }
    return rows;
}

// Removes the service's copies of rows whose upload has not been acknowledged, so that such a row
// is not here twice, under two ids. The copy has the same global id, another id and a version from
// before the last acknowledged upload.
void leave_out_sent_rows(const Data_source_ptr& source, const Unanswered_edits& edits) {
    using enum Core_gdb::Difference_from;
    const Core_renderer::Source_table table = source->lock_table();
    if (source->get_global_id_field_name().empty() || !table->describe().get_change_tracked())
        return;
    const double sent = table->get_query_moment(last_upload).to_julian_date(),
                 answered = table->get_query_moment(last_acknowledged_upload).to_julian_date();
    const std::string name = Core_gdb::quote_name(source->get_table_name()),
                      id_field = Core_gdb::quote_name(source->get_oid_field_name()),
                      global_id = Core_gdb::quote_name(source->get_global_id_field_name());
    for (const auto& [id, row] : edits) {
        // Takes an added row whose own version is later than the acknowledged moment, and deletes
        // older versions that have its global id under another id.
        if (row.was_added && id >= 0)
            Core_gdb::sql_of(*table->open_database_())
                .run("delete from " + name + " where " + global_id + " = ?1 and " + id_field +
                         " <> ?2 and gdb_from_date <= ?3 and exists (select 1 from " + name +
                         " where " + id_field + " = ?2 and gdb_from_date > ?3)",
                     row.global_id, id, answered);
    }
    // Nothing was sent after the last acknowledged upload, so the range in the next statement
    // would be empty.
    if (sent <= answered)
        return;
    // Covers the rows of the open upload. With 10 acknowledged and 20 sent, a row from 15 has its
    // copy from 8 removed; a row whose only version is from 25 was not in that upload and is
    // passed over.
    Core_gdb::sql_of(*table->open_database_())
        .run("delete from " + name + " where " + id_field + " in (select theirs." + id_field +
                 " from " + name + " mine cross join " + name + " theirs on theirs." + global_id +
                 " = mine." + global_id + " and theirs." + id_field + " <> mine." + id_field +
                 " where mine.gdb_from_date > ?1 and mine.gdb_from_date <= ?2 and"
                 " theirs.gdb_from_date <= ?1 and theirs.gdb_to_date = " +
                 Core_gdb::infinite_date + ')',
             answered, sent);
}

// Merges each waiting row with the row that the service returned for it under another id. Say row
// -3 was sent with the name "A" and then renamed "B", and comes back as 812 with "A": -3 is
// removed, its id leads to 812, and "B" becomes a pending update of 812. `edits` is a copy,
// because take_global_ids changes it.
Settled_edits join_returned_rows(const Data_source_ptr& source, Unanswered_edits edits) {
    Settled_edits joined;
    const Core_renderer::Source_table table = source->lock_table();
    if (source->get_global_id_field_name().empty() || !table->describe().get_change_tracked())
        return joined;
    Core_gdb::Database& database = *table->open_database_();
    const std::string name = Core_gdb::quote_name(source->get_table_name()),
                      id_field = Core_gdb::quote_name(source->get_oid_field_name()),
                      global_id = Core_gdb::quote_name(source->get_global_id_field_name());
    // The global ids come first, since both the deletions and the pairs below are found by them.
    take_global_ids(source, *table, edits);
    const bool has_returned_rows = delete_returned_rows(source, *table, edits);
    // `cross join` begins with the pending rows, which are few.
    std::vector<std::pair<std::int64_t, std::int64_t>> pairs;
    for (auto found = Core_gdb::sql_of(database).query(
             "select distinct mine." + id_field + ", theirs." + id_field + " from " + name +
                 " mine cross join " + name + " theirs on theirs." + global_id + " = mine." +
                 global_id + " and theirs." + id_field + " <> mine." + id_field +
                 " where mine.gdb_from_date > ?1 and theirs.gdb_from_date <= ?1 and"
                 " theirs.gdb_to_date = " +
                 Core_gdb::infinite_date,
             table->get_query_moment().to_julian_date());
         found.step();)
        pairs.emplace_back(found[0].integer(), found[1].integer());

    const std::map<std::int64_t, std::int64_t> ids(pairs.begin(), pairs.end());
    // Read now, because the loop deletes the former rows and their history with them.
    const auto updated =
        ids.empty() ? std::map<std::int64_t, Pending_row>() : read_updated_rows(*table, ids);
    for (const auto& [former_id, id] : pairs) {
        // Both states have to be read before the former row is deleted.
        const std::optional<Row_values> mine = read_present_row(*table, former_id);
        const Row_values theirs = read_present_row(*table, id).value();
        Core_gdb::sql_of(database).run("delete from " + name + " where " + id_field + " = ?",
                                       former_id);
        table->row_ids_changed_({{former_id, id}});
        // The row was deleted here while it waited, so the deletion is passed on to the row that
        // has taken its place.
        if (!mine) {
            table->delete_rows({id});
            continue;
        }
        const auto edit = edits.find(former_id);
        const Row_values* const sent = edit == edits.end() ? nullptr : &edit->second.values;
        const auto known = updated.find(former_id);
        const bool was_known = known != updated.end();
        if (former_id >= 0 && !was_known && !sent)
            continue; // it was only saved as it is
        // For a row without a recorded update there is no former state, so its values are judged
        // by what was sent.
        const Pending_row row = was_known ? known->second : Pending_row{{}, *mine};
        const Row_values values = values_to_send(row, sent, theirs);
        if (values.empty())
            continue;
        table->update(id, values);
        // A dispute needs both the former and the sent state; values_in_dispute reads them without
        // asking.
        if (!was_known || !sent)
            continue;
        if (Row_values disputed = values_in_dispute(row, *sent, theirs); !disputed.empty())
            joined.disputed[id] = std::move(disputed);
    }
    joined.has_arrived = has_returned_rows || !pairs.empty();
    if (joined.has_arrived)
        source->dispatch_data_changed_({}, source->get_extent(), true);
    return joined;
}

// The order is essential. The pending updates are read and then reverted, so that the import meets
// the rows as the service had them; afterwards what is still to be sent is put back on top. The
// transaction is committed last, as the steps between leave rows without their edits.
Settled_edits settle_unanswered_edits(Data_source_ptr source, QList<QByteArray> replies,
                                      Unanswered_edits edits) {
    Core_cache::Transaction transaction(source);
    const Core_renderer::Source_table table = source->lock_table();
    auto updated = read_updated_rows(*table, edits);
    // Added rows are left to join_returned_rows, which finds them by global id rather than by id.
    std::erase_if(updated, [&](const auto& row) { return edits.at(row.first).was_added; });
    const double moment = table->get_query_moment().to_julian_date();
    for (const auto& [id, row] : updated)
        Core_gdb::revert_versions(*table->open_database_(), table->describe(), moment, id);
    import_replies(source, replies);

    Settled_edits settled = join_returned_rows(source, edits);
    // A negative id that now leads to one of zero or more belongs to a row that has got its place
    // among the service's rows.
    for (const auto& [id, sent] : edits) // an import may have joined it before
        settled.has_arrived |= id < 0 && table->check_negative_id(id) >= 0;
    for (const auto& [id, row] : updated) {
        const Row_values& sent = edits.at(id).values;
        // As the edits were reverted, this is the service's state after the import.
        const Row_values there = read_present_row(*table, id).value();
        const Row_values values = values_to_send(row, &sent, there);
        // The service lacks nothing of this edit, so it counts as arrived and the row stays
        // reverted, with nothing pending.
        if (values.empty()) {
            settled.has_arrived = true;
            continue;
        }
        // With 5 before, 7 sent, 8 here and 7 there, 8 becomes a new edit on top of the service's
        // 7.
        table->update(id, values);
        if (Row_values disputed = values_in_dispute(row, sent, there); !disputed.empty())
            settled.disputed[id] = std::move(disputed);
    }
    if (!updated.empty())
        source->dispatch_data_changed_({}, source->get_extent(), true);
    transaction.commit();
    return settled;
}

// Rows that are deleted or have no global id are skipped, so the result may be shorter than `ids`
// and its positions do not correspond to theirs.
QStringList read_global_ids(Data_source_ptr source, QList<qint64> ids) {
    QStringList global_ids;
    const Core_renderer::Source_table table = source->lock_table();
    for (const qint64 id : std::as_const(ids)) {
        const auto version = Core_gdb::find_version(*table->open_database_(), table->describe(), id,
                                                    Core_gdb::latest_moment);
        const std::string global_id =
            version ? text_of_version(*source, *table, *version, source->get_global_id_field_name())
                    : std::string();
        if (!global_id.empty())
            global_ids.append(QString::fromStdString(global_id));
    }
    return global_ids;
}

bool follow_returned_rows(Data_source_ptr source, QList<QByteArray> replies, QList<qint64> ids) {
    Core_cache::Transaction transaction(source);
    import_replies(source, replies);
    // Without edits no global ids are taken over and no returned rows deleted; only rows with
    // pending versions are joined.
    bool any = join_returned_rows(source, {}).has_arrived;

    // Rows without edits of their own may have attachments that wait.
    const Core_renderer::Source_table table = source->lock_table();
    const std::string name = Core_gdb::quote_name(source->get_table_name()),
                      id_field = Core_gdb::quote_name(source->get_oid_field_name()),
                      global_id = Core_gdb::quote_name(source->get_global_id_field_name());
    for (const qint64 id : std::as_const(ids)) {
        // Unlike the query in join_returned_rows, this asks for no pending version of the waiting
        // row. Rows that were joined there are deleted by now and give no result.
        auto found =
            Core_gdb::sql_of(*table->open_database_())
                .query("select theirs." + id_field + " from " + name + " mine cross join " + name +
                           " theirs on theirs." + global_id + " = mine." + global_id +
                           " and theirs." + id_field + " <> mine." + id_field + " where mine." +
                           id_field + " = ? and theirs.gdb_to_date = " + Core_gdb::infinite_date,
                       id);
        if (!found.step())
            continue;
        const std::int64_t present_id = found[0].integer();
        // Ends the query before the table that it reads is changed.
        found.reset();
        // There are no edits to merge, so the former row goes and just its id is led to the
        // present one.
        Core_gdb::sql_of(*table->open_database_())
            .run("delete from " + name + " where " + id_field + " = ?", id);
        table->row_ids_changed_({{id, present_id}});
        any = true;
    }
    if (any)
        source->dispatch_data_changed_({}, source->get_extent(), true);
    transaction.commit();
    return any;
}

// A disputed field that was set back to its former value is given up, and the service's value
// stands. If it was 5 at first, is 9 at the service and 5 here again, the pending 5 is dropped and
// the row shows 9. Other edits of the row stay pending.
bool leave_restored_fields(Data_source_ptr source, Former_values disputed) {
    Core_cache::Transaction transaction(source);
    const Core_renderer::Source_table table = source->lock_table();
    const double moment = table->get_query_moment().to_julian_date();
    bool any = false;
    for (const auto& [id, row] : read_updated_rows(*table, disputed)) {
        const Row_values& former = disputed.at(id);
        Row_values edited = row.now;
        // Leaves the fields that differ from the service's state, which are the ones with an edit.
        std::erase_if(
            edited, [&](const auto& value) { return value.second == row.before->at(value.first); });
        const auto is_restored = [&](const auto& value) {
            const auto found = former.find(value.first);
            return found != former.end() && found->second == value.second;
        };
        // Rows without a restored field keep their pending versions as they are.
        if (std::erase_if(edited, is_restored) == 0)
            continue;
        // A single field cannot be taken out of a pending version here, so the row is reverted as
        // a whole and the remaining edits are made anew. If none remain, nothing of the row is
        // pending.
        Core_gdb::revert_versions(*table->open_database_(), table->describe(), moment, id);
        if (!edited.empty())
            table->update(id, edited);
        any = true;
    }
    if (any)
        source->dispatch_data_changed_({}, source->get_extent(), true);
    transaction.commit();
    return any;
}

} // namespace VorlRuntimeQt
