/*
 * Tests how a change-tracked table tells what was inserted, updated and deleted since a moment or
 * an upload. The fixture keeps one database file in a temporary folder and reopens it where a
 * result has to come from the file. A long random test compares the answers with a plain map that
 * goes through the same edits. Other tests follow an upload: edit, start_upload, which gives a
 * generation, perhaps more edits, then acknowledge_upload with that generation, the service's ids
 * and the refused rows. Several place their edits in time with set_last_upload_time instead of
 * waiting for the clock.
 */
#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/tests/replicas.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <future>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using namespace Replicas;
using Common::Date_time;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr auto given = Difference_from::given_moment;

class History : public testing::Test {
protected:
    History() { open(Database::create_database(path, Create_option::fail_existing), true); }

    // Takes over a new or an existing database. The table handle comes from the database that is
    // open now, so it has to be fetched again here after a reopening.
    void open(std::shared_ptr<Database> opened, bool is_new = false) {
        database = std::move(opened);
        // SQLite keeps this setting per connection and not in the file, so it is repeated at each
        // opening. It spares the tests the wait for the disk at their many commits.
        database->execute_sql_("PRAGMA synchronous = OFF");
        if (is_new)
            fill(*database, Sync_model::per_layer);
        table = database->open<Table>(wells);
    }

    // What a test sees after this has been read from the file. Handles that a test took from the
    // former database don't follow; the member table does.
    void reopen() {
        Database::close(database);
        open(Database::open_database(path));
    }

    // Takes the key of a well, not its object id, and gives the id of the photo, which is there to
    // read once the photo has been added.
    std::int64_t add_photo(int key) {
        Attachment photo;
        photo.set_name("photo");
        photo.set_data({1, 2, 3});
        table->get_attachment_manager_()->add_attachment(id_of(*table, key), photo);
        return photo.get_id();
    }

    // Declared before the database, and so destroyed after it: the handles are let go before the
    // folder is.
    Testing::Temporary_folder folder;
    const std::string path = folder.file("replica.geodatabase");
    std::shared_ptr<Database> database;
    std::shared_ptr<Table> table;
};

// The model keeps, by object id, a row's key, its depth and the round of its last edit.
struct Model_row {
    // The round decides later whether a row counts as updated since some other round.
    int key, depth, round;
};
using Model = std::map<std::int64_t, Model_row>;

// Turns object ids into keys, as the tables are compared by key and depth. No row hides another,
// because edit_at_random doesn't let two rows have the same key.
Rows rows_if(const Model& model, const auto& wanted) {
    Rows rows;
    for (const auto& [id, row] : model) {
        if (wanted(id, row))
            rows[row.key] = row.depth;
    }
    return rows;
}

// Makes one random edit in the table and the same one in the model. Of the four actions, 0
// deletes, 1 and 2 update, and 3 inserts; without a chosen row it is an insertion too. An
// insertion whose key is taken is left out, so a call may change nothing.
void edit_at_random(Table& table, Model& model, std::mt19937& random, int round) {
    const int key = 1 + random() % 25, depth = random() % 80;
    const auto holder =
        std::ranges::find(model, key, [](const auto& entry) { return entry.second.key; });
    // One more than the size, so that the end can come up as well. With an empty model the
    // remainder is 0, which is the end, and nothing is dereferenced.
    const auto chosen = std::next(model.begin(), random() % (model.size() + 1));
    const int action = random() % 4;
    Row_values values = row(key, depth);
    // A key can move from one row to another in these edits, and the global id must not move with
    // it.
    values.erase("GlobalID");
    if (chosen != model.end() && action == 0) {
        table.delete_rows({chosen->first});
        model.erase(chosen);
    } else if (chosen != model.end() && action <= 2) {
        // The key belongs to another row, so the table has to refuse the update. The model stays
        // as it is, and the next comparison shows whether the failed update has left traces inside
        // the transaction.
        if (holder != model.end() && holder != chosen) {
            EXPECT_THROW(table.update(chosen->first, values), Common::Sqlite_constraint_exception);
            return;
        }
        table.update(chosen->first, values);
        // The round is noted even if key and depth come out as they were, since an update with
        // equal values still counts as a change.
        chosen->second = {key, depth, round};
    } else if (holder == model.end()) {
        model[table.insert(values)] = {key, depth, round};
    }
}

// Uses up the cursor. The set sorts the ids, so the tests needn't rely on the order in which the
// rows arrive.
std::set<std::int64_t> ids_of(Cursor rows) {
    std::set<std::int64_t> ids;
    while (rows.next())
        ids.insert(rows.get_id());
    return ids;
}

TEST_F(History, tells_the_changes_since_any_moment_of_random_edits) {
    const Date_time start = table->get_query_moment();
    // Gives each round a moment of its own, 101 ms after the one before: round 7 is at start + 707
    // ms.
    const auto time_of = [&](int round) { return start + std::chrono::milliseconds(101 * round); };
    // states[n] is the table after round n, and states[0] the three wells that the fixture has
    // filled in.
    std::vector<Model> states{{{1, {1, 10, 0}}, {2, {2, 20, 0}}, {3, {3, 30, 0}}}};
    // A fixed seed, so that a failure comes back at the same round.
    std::mt19937 random(20);

    for (int round = 1; round <= 500; ++round) {
        if (round % 100 == 0)
            reopen();
        Model now = states.back();
        // Has to come before the edits, which get their place in time from it. Changes since
        // time_of(round) then leave out this round's edits, and changes since time_of(round - 1)
        // have them.
        database->get_connection_().set_last_upload_time(time_of(round));
        const auto transaction = database->start_transaction();
        for (int edits = random() % 12; edits > 0; --edits)
            edit_at_random(*table, now, random, round);
        // About one round in six is taken back. The model returns to the last state, which is
        // still pushed again below, because the index in states must stay equal to the round.
        if (random() % 6 == 0) {
            transaction->abort();
            now = states.back();
        } else {
            transaction->commit();
        }
        states.push_back(now);
        ASSERT_EQ(rows_of(*database), rows_if(now, [](auto, auto) { return true; }));

        // Looks back at most 11 rounds and not before round 0: in round 3 the divisor is 4, which
        // gives 0 to 3, and in round 500 it is 12, which gives 489 to 500. With since equal to
        // round, nothing may be reported.
        const int since = round - random() % std::min(round + 1, 12);
        const Model& then = states[since];
        const Date_time moment = time_of(since);
        // The row must exist at both ends. One that was inserted after the moment and then updated
        // is an insertion, and one that came and went in between appears nowhere.
        const auto is_updated = [&](std::int64_t id, auto) {
            return then.contains(id) && now.contains(id) && now.at(id).round > since;
        };
        std::set<std::int64_t> deleted;
        for (const auto& [id, row] : then) {
            if (!now.contains(id))
                deleted.insert(id);
        }
        const Rows inserted =
                       rows_if(now, [&](std::int64_t id, auto) { return !then.contains(id); }),
                   updated = rows_if(now, is_updated);
        ASSERT_EQ(rows_in(table->get_inserted_rows(given, moment)), inserted);
        ASSERT_EQ(rows_in(table->get_changed_rows(given, moment)), updated);
        ASSERT_EQ(ids_of(table->get_deleted_rows(given, moment)), deleted);
        ASSERT_EQ(table->get_changed_rows_count(given, moment), std::ssize(updated));
        ASSERT_EQ(table->has_changes(given, moment),
                  inserted.size() + updated.size() + deleted.size() > 0);
        // The old$ columns have the value at the given moment, not the one before the latest edit.
        // A depth that went from 10 to 20 to 30 since then gives 10.
        for (Cursor rows = table->get_changed_rows(given, moment); rows.next();)
            ASSERT_EQ(rows["old$Depth"].as<int>(), then.at(rows.get_id()).depth);
    }
    // The rounds go down because each revert starts from what the one before has left.
    for (const int round : {400, 123, 0}) {
        table->revert_changes(given, time_of(round));
        EXPECT_EQ(rows_of(*database), rows_if(states[round], [](auto, auto) { return true; }));
    }
    // This moment is 101 ms before the history begins, where the table can't know what has
    // changed.
    EXPECT_THROW(table->has_changes(given, time_of(-1)), Invalid_date_exception);
}

TEST_F(History, names_the_changed_fields_and_reverts_one_row) {
    table->update(1, {{"Depth", 11}});
    // Writes a whole row, though the key stays 2. The fields are therefore told by comparing
    // values, not by what the call has passed: Depth and Shape differ, Key doesn't.
    table->update(2, row(2, 22));
    for (Difference_cursor rows = table->get_changed_rows(); rows.next();) {
        if (rows.get_id() == 1) {
            EXPECT_THAT(rows.get_changed_fields(), ElementsAre("Depth"));
        } else {
            EXPECT_THAT(rows.get_changed_fields(), ElementsAre("Depth", "Shape"));
            // Takes back the row under the cursor while the cursor is still in use. Well 1 keeps
            // its 11.
            rows.revert_changes();
        }
    }
    EXPECT_EQ(rows_of(*database), (Rows{{1, 11}, {2, 20}, {3, 30}}));
    EXPECT_THAT(database->get_changed_tables(), ElementsAre(wells));
    database->revert_database();
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_F(History, an_edit_by_the_same_unnamed_user_changes_no_user) {
    Table_definition definition = definition_of("visits");
    definition.enable_editor_tracking();
    definition.set_change_tracked(true);
    const auto visits = database->create(definition);
    // Keeps its own start, taken from the new table, because the moments must lie within that
    // table's history.
    const auto at = [start = visits->get_query_moment()](int round) {
        return start + std::chrono::milliseconds(101 * round);
    };
    database->get_connection_().set_last_upload_time(at(1));
    const std::int64_t id = visits->insert(row(1, 10));
    database->get_connection_().set_last_upload_time(at(2));
    visits->update(id, {{"Depth", 11}});
    // The insertion at round 1 belongs to the starting state, so the row counts as changed and not
    // as inserted. Its editor is the same before and after, which leaves the depth and the time of
    // the edit.
    Difference_cursor rows = visits->get_changed_rows(given, at(1));
    ASSERT_TRUE(rows.next());
    EXPECT_THAT(rows.get_changed_fields(), ElementsAre("Depth", definition.get_edit_time_field()));
}

TEST_F(History, keeps_only_edited_rows_and_what_a_sync_needs) {
    table->update(1, {{"Depth", 11}});
    add_photo(2);
    // The photo is in a table of its own, yet it makes well 2 an edited row.
    EXPECT_TRUE(table->is_edited(1) && table->is_edited(2) && !table->is_edited(3));
    Cursor photo = database->open<Table>(photos)->get_inserted_rows({}, {}, true);
    ASSERT_TRUE(photo.next());
    EXPECT_EQ(photo["REL_OBJECTID"].as<int>(), 2);
    photo.reset();

    EXPECT_THAT(table->delete_non_edited_rows(), ElementsAre(3));
    // Counts the stored versions of rows, former ones included, where rows_of would show the
    // present ones.
    const auto versions = [&] {
        return ids_of(database->query("select gdb_archive_oid from " + quote_name(wells),
                                      "gdb_archive_oid"))
            .size();
    };
    database->trim_history();
    // Well 1 has two versions, the one with depth 10 and the one with 11, and well 2 has one.
    // Trimming must spare the former version while the edit is still to be sent.
    EXPECT_EQ(versions(), 3u);
    database->acknowledge_upload(database->start_upload(wells), wells, {}, {});
    database->trim_history();
    // With the answer the comparison starts from depth 11, so the version with 10 can go.
    EXPECT_EQ(versions(), 2u);
    EXPECT_EQ(rows_of(*database), (Rows{{1, 11}, {2, 20}}));
}

TEST_F(History, sends_refused_changes_again_as_the_same_kind) {
    const std::int64_t accepted = table->insert(row(4, 40)), refused = table->insert(row(5, 1));
    const std::int64_t first = database->start_upload(wells); // no answer comes to this one
    table->update(refused, {{"Depth", 50}});
    table->update(1, {{"Depth", 11}});
    table->delete_rows({2, 3});
    const std::int64_t generation = database->start_upload(wells);
    EXPECT_GT(generation, first);
    table->update(accepted, {{"Depth", 41}});

    // The pairs give the service's id for a local one, here 104, and the last list has the refused
    // rows. Well 3 is in neither and so counts as accepted.
    database->acknowledge_upload(generation, wells, {{accepted, 104}}, {refused, 1, 2});
    reopen();
    constexpr auto acknowledged = Difference_from::last_acknowledged_upload;
    // The refused insertion remains an insertion, with the depth 50 that it got later, although
    // two uploads have contained it.
    EXPECT_EQ(rows_in(table->get_inserted_rows(acknowledged)), (Rows{{5, 50}}));
    // Shows the depths that the changes start from. The refused update of well 1 still starts from
    // 10. Well 4 has been accepted with 40 and edited to 41 after the upload began, so it is now
    // an update.
    EXPECT_EQ(rows_in(table->get_changed_rows(acknowledged), "old$Depth"),
              (Rows{{1, 10}, {4, 40}}));
    EXPECT_THAT(ids_of(table->get_deleted_rows(acknowledged)), ElementsAre(2));
    EXPECT_EQ(id_of(*table, 4), 104);
}

TEST_F(History, keeps_a_refusal_that_a_later_answer_has_overtaken) {
    table->update(1, {{"Depth", 11}});
    const std::int64_t slow = database->start_upload(wells);
    table->update(2, {{"Depth", 22}});
    database->acknowledge_upload(database->start_upload(wells), wells, {}, {});
    // The older upload is answered after the newer one. Its refusal must bring well 1 back among
    // the changes, though the boundary has already moved past that edit, and must leave well 2
    // settled.
    database->acknowledge_upload(slow, wells, {}, {1});
    EXPECT_EQ(rows_in(table->get_changed_rows()), (Rows{{1, 11}}));
}

TEST_F(History, keeps_new_photos_pending_when_other_features_are_deleted) {
    const std::int64_t gone = add_photo(1), kept = add_photo(2);
    database->acknowledge_upload(database->start_upload(photos), photos, {}, {});
    const std::int64_t unsent = add_photo(3);
    table->delete_rows({1, 2});
    // The service has deleted well 1 with its photo, but has refused to delete well 2. The photo
    // of well 1 thus needs no deletion of its own, while that of well 2 does.
    database->acknowledge_upload(database->start_upload(wells), wells, {}, {2});

    const auto attachments = database->open<Table>(photos);
    EXPECT_THAT(ids_of(attachments->get_inserted_rows()), ElementsAre(unsent));
    EXPECT_THAT(ids_of(attachments->get_deleted_rows()), ElementsAre(kept)) << gone;
}

// A feature that the service sends anew takes its photos along, and brings none.
TEST_F(History, deletes_no_photo_for_a_deletion_that_was_made_during_an_upload) {
    add_photo(1);
    database->acknowledge_upload(database->start_upload(photos), photos, {}, {});
    const std::int64_t unsent = add_photo(2);
    table->update(2, {{"Depth", 21}});
    const std::int64_t generation = database->start_upload(wells);
    // Made after the upload began, so the answer below doesn't cover it and it has to stay
    // pending.
    table->delete_rows({3});
    database->acknowledge_upload(generation, wells, {}, {});

    // Until this is turned off again, edits count as made at the last upload and so as the
    // service's own. The photo that goes with well 1 must not turn into a deletion to be sent.
    table->use_last_upload_as_transaction_time(true);
    table->delete_rows({1});
    table->insert(row(1, 10), true);
    table->use_last_upload_as_transaction_time(false);
    const auto attachments = database->open<Table>(photos);
    EXPECT_THAT(ids_of(attachments->get_deleted_rows()), IsEmpty());
    EXPECT_THAT(ids_of(attachments->get_inserted_rows()), ElementsAre(unsent));
    EXPECT_THAT(ids_of(table->get_deleted_rows()), ElementsAre(3));
}

// The service's users may have worked on the row too, and then it returns.
TEST_F(History, keeps_an_edit_that_is_followed_at_once_by_a_deletion) {
    table->update(1, {{"Depth", 11}});
    // Puts the deletion into a later millisecond than the edit, but close behind it.
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    table->delete_rows({1});
    EXPECT_EQ(rows_of(*database), (Rows{{2, 20}, {3, 30}}));
    EXPECT_THAT(ids_of(table->get_deleted_rows()), ElementsAre(1));
    // Brings the row back with its edit: depth 11, still counted as a change from 10.
    undo_deletion(*database, table->describe(), 1);
    EXPECT_EQ(rows_in(table->get_changed_rows()), (Rows{{1, 11}}));
}

TEST_F(History, gives_foreign_keys_the_services_ids) {
    Relationship_class_definition link;
    link.set_name("link");
    link.set_origin_table(wells);
    link.set_origin_primary_key("Id");
    link.set_destination_table(notes);
    link.set_origin_foreign_key("Depth");
    database->create(link);
    const std::int64_t id = table->insert(row(4, 40));
    // Depth serves as the foreign key here, so the note points to the new well by its local id.
    database->open<Table>(notes)->update(1, {{"Depth", int(id)}});
    database->acknowledge_upload(database->start_upload(wells), wells, {{id, 104}}, {});
    // The answer changes the id of the well to 104, and the note must follow or it would point to
    // nothing. The old id can still be translated for those who have kept it.
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 104}}));
    EXPECT_EQ(table->check_negative_id(id), 104);
}

TEST_F(History, keeps_edits_in_order_while_the_clock_is_behind_the_last_one) {
    // With the last upload 50 hours ahead, the clock would put each new edit before those already
    // made. Times have to go on from the latest one in the file, for other connections too.
    const Date_time ahead = Date_time::now() + std::chrono::hours(50);
    database->get_connection_().set_last_upload_time(ahead);
    table->update(1, {{"Depth", 11}});
    reopen();

    const auto other = std::async(std::launch::async, [&] { // a connection of its own
        const auto opened = Database::open_database(path);
        opened->open<Table>(wells)->update(1, {{"Depth", 12}});
        opened->open<Table>(wells)->delete_rows({2});
        opened->start_upload(wells);
        opened->open<Table>(wells)->update(3, {{"Depth", 31}});
    });
    // The insertion must come after the other connection's upload, as the last checks expect well
    // 4 to be still unsent.
    other.wait();
    table->insert(row(4, 40));
    EXPECT_EQ(rows_of(*database), (Rows{{1, 12}, {3, 31}, {4, 40}}));
    EXPECT_EQ(rows_in(table->get_changed_rows(Difference_from::last_acknowledged_upload)),
              (Rows{{1, 12}, {3, 31}}));

    // The time of the last upload in milliseconds is the number that acknowledge_upload takes as
    // generation. It lies beyond the time set ahead, not at the clock's.
    const std::int64_t sent =
        database->get_last_upload_time_(wells, Difference_from::last_upload).to_unix_milliseconds();
    EXPECT_GT(sent, ahead.to_unix_milliseconds());
    database->acknowledge_upload(sent, wells, {}, {});
    // Wells 1 and 2 were edited before that upload and are settled. Well 3 was edited and well 4
    // inserted after it, so both wait.
    EXPECT_EQ(rows_in(table->get_changed_rows()), (Rows{{3, 31}}));
    EXPECT_EQ(rows_in(table->get_inserted_rows()), (Rows{{4, 40}}));
    EXPECT_THAT(ids_of(table->get_deleted_rows()), IsEmpty());
}

TEST_F(History, says_once_that_the_clock_is_behind) {
    // Static, so that the sink can count without a capture, and set to 0 for the case that the
    // test is repeated in one process.
    static int reports;
    reports = 0;
    Common::set_report_sink([](const char* text) {
        reports += std::string_view(text).starts_with(clock_behind_message);
    });
    database->get_connection_().set_last_upload_time(Date_time::now() + std::chrono::hours(2));
    table->update(1, {{"Depth", 11}});
    reopen();
    // With the update before the reopening these make five edits on two connections, and one
    // report in all.
    for (int depth = 12; depth < 16; ++depth)
        table->update(1, {{"Depth", depth}});
    // Put back before the test ends, or later tests would report to this counter.
    Common::set_report_sink(nullptr);
    EXPECT_EQ(reports, 1);
}

TEST_F(History, mends_the_triggers_of_earlier_releases_on_opening) {
    // Stands in for a faulty old trigger: an update through the view would empty the table. The
    // note survives only if opening the file replaces the trigger.
    database->execute_sql_(
        "drop trigger notes_evw_update; create trigger notes_evw_update instead of"
        " update on notes_evw begin delete from notes; end");
    reopen();
    database->open<Table>(notes)->update(1, {{"Depth", 5}});
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 5}}));
}

TEST_F(History, tracks_tables_with_long_names) {
    std::string name = "x";
    // The character takes three bytes in UTF-8, so the name has 151 bytes and the digit is the
    // 152nd. The two names differ in nothing but that digit.
    for (int i = 0; i < 50; ++i)
        name += "井";
    Table_definition first = definition_of(name + '1'), second = definition_of(name + '2');
    first.set_change_tracked(true);
    second.set_change_tracked(true);
    database->create(first)->insert(row(1, 1));
    EXPECT_THAT(get_change_tracked_tables(database.get()), testing::Contains(name + '1'));
    // The second table is refused as one that exists already, and the first must keep its row.
    EXPECT_THROW(database->create(second), Item_already_exists_exception);
    EXPECT_EQ(rows_of(*database, name + '1'), (Rows{{1, 1}}));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
