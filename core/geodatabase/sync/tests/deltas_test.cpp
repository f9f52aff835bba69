#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/lost_parts.h"
#include "core/geodatabase/sync/overtaken_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"
#include "core/geodatabase/sync/tests/replicas.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/upload_delta.h"
#include "core/geodatabase/sync/upload_trace.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "testing/crash.h"
#include "testing/endurance.h"
#include "testing/full_disk.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using namespace Replicas;
using enum DataChangesDelta_type;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

constexpr auto since_acknowledged = Difference_from::last_acknowledged_upload;

class Deltas : public testing::TestWithParam<Sync_model> {
protected:
    Deltas() { table = database->open<Table>(wells); }

    std::shared_ptr<Database> make_replica(const std::string& name) const {
        auto replica = Database::create_database(folder.file(name), Create_option::fail_existing);
        replica->execute_sql_("PRAGMA synchronous = OFF");
        fill(*replica, GetParam());
        return replica;
    }

    std::vector<Sync_error> apply(const Delta& delta) {
        std::vector<Sync_error> errors;
        database->sync_replica_database(delta.database, errors);
        return errors;
    }

    std::int64_t server_gen(Database& replica, const std::string& name = wells) const {
        const Sync_replica_info info = replica.get_sync_replica_info();
        return per_layer()
                   ? std::ranges::find(info.datasets, name, &Sync_dataset_info::name)->server_gen
                   : info.server_gen;
    }

    bool per_layer() const { return GetParam() == Sync_model::per_layer; }

    // Closes the replica, and returns the bytes of its file.
    std::string put_away() {
        Database::close(database);
        return Testing::read_file(path);
    }

    Testing::Temporary_folder folder;
    const std::string path = folder.file("replica");
    std::shared_ptr<Database> database = make_replica("replica");
    std::shared_ptr<Table> table;
};
INSTANTIATE_TEST_SUITE_P(, Deltas, testing::Values(Sync_model::per_replica, Sync_model::per_layer));

auto names_row(int key, int code) {
    return testing::AllOf(Field(&Sync_error::global_id, guid(key)),
                          Field(&Sync_error::error_code, code));
}

TEST_P(Deltas, carry_one_replicas_edits_to_another) {
    const std::string file = folder.file("upload");
    EXPECT_THROW(database->create_delta_database(file, Create_option::fail_existing, false),
                 Database_does_not_have_changes_exception);
    EXPECT_FALSE(std::filesystem::exists(file));

    const std::int64_t id = table->insert(row(4, 40), true);
    table->update(1, row(1, 11));
    table->delete_rows({2});
    Attachment photo;
    photo.set_data({1, 2, 3});
    table->get_attachment_manager_()->add_attachment(id, photo);
    Database::close(database->create_delta_database(file, Create_option::fail_existing, false));
    EXPECT_LT(std::filesystem::file_size(file), 90'000) << "a poor line takes 2 kB a second";
    table->update(3, {{"Depth", 33}});
    database->acknowledge_upload();
    EXPECT_THROW(database->acknowledge_upload(), Replica_no_upload_to_acknowledge_exception);
    EXPECT_EQ(rows_in(table->get_changed_rows(since_acknowledged)), (Rows{{3, 33}}));

    const auto other = make_replica("other");
    std::vector<Sync_error> errors;
    other->sync_replica_database(Database::open_database(file), errors);
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(rows_of(*other), (Rows{{1, 11}, {3, 30}, {4, 40}}));
    EXPECT_THAT(other->get_changed_tables(), IsEmpty());

    const auto copy = other->open<Table>(wells);
    Query_filter near;
    near.set_search_envelope(std::make_shared<Geometry::Envelope>(3.5, 35, 4.5, 45));
    Cursor found = copy->query(near);
    ASSERT_TRUE(found.next());
    EXPECT_THAT(found.get_attachments().at(0).get_data(), ElementsAre(1, 2, 3));
    EXPECT_GE(copy->get_extent()->get_envelope_2D().ymax, 39.9);
}

TEST_P(Deltas, make_no_number_of_a_text_without_one) {
    Delta delta;
    delta.add(wells, updates, {row(1, 11), row(2, 0)});
    delta.database->execute_sql_("update T_1_2 set Depth = 'deep' where Key = 2");
    EXPECT_THAT(apply(delta), IsEmpty());
    EXPECT_EQ(rows_in(table->query({"", "Depth is not null"})), (Rows{{1, 11}, {3, 30}}));
}

TEST(Row_copier, refuses_no_row_for_a_text_in_a_required_number_field) {
    const auto database = Database::create_memory_database();
    Table_definition sent, own;
    sent.set_name("sent");
    own.set_name("own");
    for (Table_definition* const table : {&sent, &own})
        table->add_field({"Id", Value_type::object_id});
    sent.add_field({"Depth", Value_type::int32});
    own.add_field({"Depth", Value_type::int32, Nullable::not_nullable});
    const auto source = database->create(sent), target = database->create(own);
    source->insert({{"Depth", 1}});
    database->execute_sql_("update sent set Depth = 'deep'");

    Cursor row = source->query();
    ASSERT_TRUE(row.next());
    Row_copier copier(*target, row, Row_copier::Mode::insert, Row_copier::Pace::row_by_row);
    copier.copy_row(1);
    copier.finish();
    EXPECT_EQ(target->get_row_count(), 1);
}

TEST_P(Deltas, are_applied_by_global_id_and_spare_pending_edits) {
    table->update(1, {{"Local", "mine"}});
    database->create_delta_database(true, false);
    database->acknowledge_upload();
    table->update(2, {{"Depth", 22}});
    table->delete_rows({3});

    for (const int depth : {11, 12}) { // both downloads are dated at the same upload
        EXPECT_THAT(apply(Delta()
                              .add(wells, inserts, {row(1, depth), row(3, 30)})
                              .add(wells, updates, {row(2, 0), row(4, depth)})
                              .add(wells, deletes, {row(2, 0), row(9, 0)})
                              .add(notes, deletes, {row(1, 0)})),
                    ElementsAre(names_row(3, 3070), names_row(2, 3070), names_row(2, 3070)));
        EXPECT_EQ(rows_of(*database), (Rows{{1, depth}, {2, 22}, {4, depth}}));
    }
    EXPECT_EQ(rows_in(table->query({"", "Local = 'mine'"})), (Rows{{1, 12}}));
    EXPECT_THAT(rows_of(*database, notes), IsEmpty());
    EXPECT_EQ(server_gen(*database), 7);
    table->revert_changes();
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// Well 1 was only moved here, and the depths of the others put back after the service had got them.
// Somebody else has changed that of well 3 since.
TEST_P(Deltas, after_an_upload_without_an_answer_bring_what_only_others_have_changed) {
    table->update(1, {{"Shape", row(1, 11)["Shape"]}});
    table->update(2, {{"Depth", 22}});
    table->update(3, {{"Depth", 33}});
    database->create_delta_database(true, false);
    table->update(2, {{"Depth", 20}});
    table->update(3, {{"Depth", 30}});
    for (const int depth : {15, 16}) {
        Row_values theirs = row(1, 10);
        theirs["Depth"] = depth;
        apply(Delta().add(wells, updates, {theirs, row(2, 22), row(3, depth)}));
        EXPECT_EQ(rows_of(*database), (Rows{{1, depth}, {2, 20}, {3, depth}}));
    }
}

TEST_P(Deltas, leave_others_what_was_undone_after_an_upload_without_an_answer) {
    database->change_replica_([](Sync_replica_definition& replica) { replica.set_name("wells"); });
    table->update(1, {{"Depth", 11}});
    table->update(2, {{"Depth", 22}});
    table->delete_rows({3});
    database->create_delta_database(true, false);
    table->update(2, {{"Depth", 23}});
    table->revert_changes();
    EXPECT_EQ(rows_of(*database), (Rows{{1, 10}, {2, 20}, {3, 30}}));
    apply(Delta().add(wells, updates, {row(1, 11), row(2, 25), row(3, 35)}));
    EXPECT_EQ(rows_of(*database), (Rows{{1, 10}, {2, 25}, {3, 35}}));
    EXPECT_EQ(rows_in(table->get_changed_rows()).count(1), 1u); // the service has yet to hear of it
}

TEST_P(Deltas, that_replace_what_others_have_changed_tell_the_log) {
    table->update(1, {{"Depth", 11}, {"Local", "mine"}});
    database->create_delta_database(true, false);
    acknowledge_upload(*database, {wells}, {});
    for (const int edited : {2, 3})
        table->update(edited, {{"Depth", 22}});
    for (const bool was_last_edited_here : {true, false}) {
        testing::internal::CaptureStderr();
        const int theirs = was_last_edited_here ? 21 : 23;
        apply(Delta().add(wells, updates, {row(1, 10), row(2, theirs), row(3, 30)}));
        const std::string log = testing::internal::GetCapturedStderr();
        EXPECT_EQ(log.find("entered here, in Well's \"A\": 1 (Depth)\n") != log.npos,
                  was_last_edited_here)
            << log;
        EXPECT_NE(log.find("service has from somebody else, in Well's \"A\": 2 (Depth)\n"),
                  log.npos)
            << log;
        EXPECT_EQ(log.find("3 ("), log.npos) << log;
    }
}

// A value is somebody's until somebody else's replaces it, whatever happens to the rest of its row.
TEST_P(Deltas, that_replace_what_was_entered_here_tell_the_log_of_each_value_once) {
    const auto log_of = [&](const Row_values& theirs) {
        testing::internal::CaptureStderr();
        apply(Delta().add(wells, updates, {theirs}));
        const std::string log = testing::internal::GetCapturedStderr();
        const std::size_t row = log.rfind(": ");
        return row == log.npos ? "" : log.substr(row + 2);
    };
    const auto upload = [&] {
        database->create_delta_database(true, false);
        acknowledge_upload(*database, {wells}, {});
    };
    const std::int64_t id = table->insert(row(4, 40), true);
    table->update(1, {{"Depth", 11}});
    upload();
    const auto moved = [](int key, int depth) {
        Row_values values = row(key, depth);
        values["Shape"] = std::make_shared<Geometry::Point>(0, 0);
        return values;
    };
    EXPECT_EQ(log_of(moved(1, 11)), ""); // only the depth was entered here
    EXPECT_EQ(log_of(moved(1, 10)), "1 (Depth)\n");
    EXPECT_EQ(log_of(moved(1, 9)), "");
    EXPECT_EQ(log_of(moved(4, 40)), std::to_string(id) + " (Shape)\n");
    EXPECT_EQ(log_of(row(4, 41)), std::to_string(id) + " (Depth)\n");
    table->update(id, {{"Depth", 42}});
    upload();
    EXPECT_EQ(log_of(row(4, 43)), std::to_string(id) + " (Depth)\n");
}

// The service sends a row once, and the replica skips it as pending.
TEST_P(Deltas, tell_that_an_unanswered_insert_has_arrived_so_that_its_deletion_is_sent) {
    const std::int64_t deleted_before = table->insert(row(4, 40), true);
    const std::int64_t deleted_after = table->insert(row(5, 50), true);
    const std::int64_t changed = table->insert(row(6, 60), true);
    database->create_delta_database(true, false);
    table->delete_rows({deleted_before});
    table->update(changed, {{"Depth", 61}});
    for (int downloads = 0; downloads < 2; ++downloads)
        apply(Delta().add(wells, inserts, {row(4, 40), row(5, 50), row(6, 0)}));
    table->delete_rows({deleted_after});

    EXPECT_EQ(rows_of(*database), (Rows{{1, 10}, {2, 20}, {3, 30}, {6, 61}}));
    EXPECT_EQ(rows_in(table->get_deleted_rows(since_acknowledged)), (Rows{{4, 40}, {5, 50}}));
    EXPECT_EQ(rows_in(table->get_changed_rows(since_acknowledged)), (Rows{{6, 61}}));
}

// Others have changed its depth since, and only the other field was edited here after the upload.
TEST_P(Deltas, bring_what_others_have_changed_in_an_unanswered_insert) {
    const std::int64_t id = table->insert(row(4, 40), true);
    database->create_delta_database(true, false);
    table->update(id, {{"Local", "mine"}});
    for (const int depth : {41, 42}) {
        apply(Delta().add(wells, inserts, {row(4, depth)}));
        EXPECT_EQ(rows_in(table->query({"", "Local = 'mine'"})), (Rows{{4, depth}}));
    }
    table->update(id, {{"Depth", 40}}); // somebody means it
    apply(Delta().add(wells, updates, {row(4, 42)}));
    EXPECT_EQ(rows_in(table->query({"", "Depth = 40"})), (Rows{{4, 40}}));
}

// Unless an upload without an answer may have brought other values to the service.
TEST_P(Deltas, delete_a_row_whose_old_values_somebody_has_put_back) {
    for (const int depth : {11, 10})
        table->update(1, {{"Depth", depth}});
    table->update(2, {{"Depth", 22}});
    apply(Delta().add(wells, deletes, {row(1, 0), row(2, 0)}));
    EXPECT_EQ(rows_of(*database), (Rows{{2, 22}, {3, 30}}));

    table->update(3, {{"Depth", 33}});
    database->create_delta_database(true, false);
    table->update(3, {{"Depth", 30}});
    apply(Delta().add(wells, deletes, {row(3, 0)}));
    EXPECT_EQ(rows_of(*database), (Rows{{2, 22}, {3, 30}}));
}

TEST_P(Deltas, that_delete_a_row_spare_pending_edits_of_related_rows) {
    Relationship_class_definition noted;
    noted.set_name("noted");
    noted.set_origin_table(wells);
    noted.set_origin_primary_key("Depth");
    noted.set_destination_table(notes);
    noted.set_origin_foreign_key("Depth");
    database->create(noted);
    table->update(3, {{"Depth", 33}});
    if (per_layer()) { // the wells are uploaded later than the notes
        database->acknowledge_upload(database->start_upload(wells), wells, {}, {});
    }
    const auto related = database->open<Table>(notes);
    related->insert(row(2, 10), true);

    EXPECT_THAT(apply(Delta().add(wells, deletes, {row(1, 0)})), IsEmpty());
    EXPECT_EQ(rows_of(*database), (Rows{{2, 20}, {3, 33}}));
    EXPECT_TRUE(related->query({"", "Key = 1 and Depth is null"}).next());
    EXPECT_EQ(related->get_changed_rows_count(since_acknowledged), 0);
    EXPECT_EQ(rows_in(related->get_inserted_rows(since_acknowledged)), (Rows{{2, 10}}));
}

// Wells are parts of notes. The service tells of a well that was moved to another note, and has no
// reason to tell of its photo.
class Moved_parts : public Deltas {
protected:
    Moved_parts() {
        Relationship_class_definition noted;
        noted.set_name("noted");
        noted.set_origin_table(notes);
        noted.set_origin_primary_key("Key");
        noted.set_destination_table(wells);
        noted.set_origin_foreign_key("Depth");
        noted.set_composite(true);
        database->create(noted);
        for (const int key : {10, 20})
            owners->insert(row(key, 0), true);
        for (const int well : {1, 2})
            add_photo(well);
        upload();
    }

    void add_photo(int well) {
        Attachment photo;
        photo.set_data({1, 2, 3});
        table->get_attachment_manager_()->add_attachment(well, photo);
    }

    void upload() {
        database->create_delta_database(true, false);
        acknowledge_upload(*database, {wells, notes, photos}, {});
    }

    std::int64_t photo_count() { return database->open<Table>(photos)->get_row_count(); }

    const std::shared_ptr<Table> owners = database->open<Table>(notes);
};
INSTANTIATE_TEST_SUITE_P(, Moved_parts,
                         testing::Values(Sync_model::per_replica, Sync_model::per_layer));

TEST_P(Moved_parts, keep_their_own_when_the_service_deletes_the_former_owner) {
    EXPECT_THAT(apply(Delta().add(notes, deletes, {row(10, 0)}).add(wells, updates, {row(1, 30)})),
                IsEmpty());
    EXPECT_EQ(rows_of(*database), (Rows{{1, 30}, {2, 20}, {3, 30}}));
    EXPECT_EQ(photo_count(), 2);
    apply(Delta().add(notes, deletes, {row(20, 0)}));
    EXPECT_EQ(rows_of(*database), (Rows{{1, 30}, {3, 30}}));
    EXPECT_EQ(photo_count(), 1);
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Moved_parts, return_with_their_own_when_the_former_owner_was_deleted_here) {
    const auto files = database->open<Table>(photos);
    const auto delete_owner_of = [&](int well) {
        owners->delete_rows({id_of(*owners, 10 * well)});
    };
    for (const bool is_accepted : {false, true}) {
        const int well = is_accepted ? 2 : 1, photos_before = int(photo_count());
        add_photo(well); // of which the service has yet to hear
        delete_owner_of(well);
        EXPECT_EQ(photo_count(), photos_before - 1);
        if (is_accepted)
            upload();
        apply(Delta().add(wells, updates, {row(well, 1)}));
        EXPECT_EQ(photo_count(), photos_before + 1);
        EXPECT_EQ(files->get_inserted_rows_count(since_acknowledged), 1);
        upload();
        EXPECT_THAT(database->get_changed_tables(), IsEmpty());
    }
    EXPECT_EQ(rows_of(*database), (Rows{{1, 1}, {2, 1}, {3, 30}}));
}

// Nothing can be a part of it, and others may have worked on it all the same.
TEST_P(Moved_parts, let_a_deleted_owner_without_a_key_return) {
    const auto nameless = [](int depth) {
        return Row_values{{"GlobalID", guid(40)}, {"Depth", depth}};
    };
    const std::int64_t id = owners->insert(nameless(1), true);
    upload();
    owners->delete_rows({id});
    EXPECT_THAT(apply(Delta().add(notes, updates, {nameless(2)})), IsEmpty());
    EXPECT_TRUE(owners->query({"", "Depth = 2"}).next());
}

// Notes are parts of wells, or only refer to them.
void relate_notes(Database& database, bool composite) {
    Relationship_class_definition noted;
    noted.set_name("noted");
    noted.set_origin_table(wells);
    noted.set_origin_primary_key("Key");
    noted.set_destination_table(notes);
    noted.set_origin_foreign_key("Depth");
    noted.set_composite(composite);
    database.create(noted);
}

// A well and the notes on it, a photo, and the verdicts of a service on them.
class Refusals : public Deltas {
protected:
    Refusals() { relate_notes(*database, true); }

    std::int64_t add_photo(int key, const Blob& data = {1, 2, 3}) {
        Attachment photo;
        photo.set_data(data);
        table->get_attachment_manager_()->add_attachment(id_of(*table, key), photo);
        return photo.get_id();
    }

    Sync_error refusal_of_photo(std::int64_t id) {
        Cursor photo =
            database->open<Table>(photos)->query({"", "ATTACHMENTID = " + std::to_string(id)});
        EXPECT_TRUE(photo.next());
        return {photo.get_global_id(), 1000, "too large", photos, id, 1, true};
    }

    static Sync_error refusal_of(int key) { return {guid(key), 1000, "no", wells}; }

    // What goes with an upload, which ends with these refusals.
    Rows upload(const std::vector<Sync_error>& refusals, int* photo_count = nullptr) {
        const auto delta = database->create_delta_database(true, false);
        Rows sent;
        int sent_photos = 0;
        for (const auto& item : delta->list_all()) {
            if (item.name.ends_with("_inserts") || item.name.ends_with("_updates")) {
                const auto part = delta->open<Table>(item.name);
                if (part->describe().find_field("ATT_NAME"))
                    sent_photos += int(part->get_row_count());
                else
                    sent.merge(rows_in(part->query()));
            }
        }
        if (photo_count)
            *photo_count = sent_photos;
        acknowledge_upload(*database, {wells, notes, photos}, refusals);
        return sent;
    }

    int pending_photos() {
        return int(database->open<Table>(photos)->get_inserted_rows_count(since_acknowledged));
    }
};
INSTANTIATE_TEST_SUITE_P(, Refusals,
                         testing::Values(Sync_model::per_replica, Sync_model::per_layer));

TEST_P(Refusals, stay_pending_with_all_that_belongs_to_them) {
    table->insert(row(4, 40), true);
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 3), true);
    related->insert(row(9, 4), true); // a note on well 4
    add_photo(3);
    add_photo(4);
    table->update(1, {{"Depth", 11}});
    table->delete_rows({2});
    table->update(3, {{"Depth", 33}});
    upload({refusal_of(4), refusal_of(1), refusal_of(2)});

    // The service drops what it has no well for, and a colleague changes the others.
    apply(Delta().add(notes, deletes, {row(9, 0)}).add(wells, updates, {row(1, 12)}));
    EXPECT_EQ(rows_in(table->get_inserted_rows()), (Rows{{4, 40}}));
    EXPECT_EQ(rows_in(table->get_changed_rows()), (Rows{{1, 11}}));
    EXPECT_EQ(rows_in(table->get_deleted_rows()), (Rows{{2, 20}}));
    EXPECT_EQ(rows_in(related->get_inserted_rows()), (Rows{{9, 4}}));
    EXPECT_EQ(pending_photos(), 1);

    // Who gives up gets what the service has.
    table->revert_changes();
    EXPECT_EQ(rows_of(*database), (Rows{{1, 12}, {2, 20}, {3, 33}}));
}

// Well 3 is deleted here, with its note 8 and a photo. The service brings something for it.
TEST_P(Refusals, of_deletions_leave_others_what_they_have_done_meanwhile) {
    const std::tuple<const char*, std::string, Row_values, bool> news[] = {
        {"the same as before", wells, row(3, 30), false},
        {"a note that has left it", notes, row(8, 2), false},
        {"another depth", wells, row(3, 31), true},
        {"a new note", notes, row(9, 3), true},
        {"a note of another well", notes, row(1, 3), true},
        {"a changed note", notes, {{"GlobalID", guid(8)}, {"Key", 88}, {"Depth", 3}}, true},
    };
    for (const auto& [what, where, values, is_new] : news) {
        SCOPED_TRACE(what);
        database = make_replica(what);
        relate_notes(*database, true);
        const auto parts = database->open<Table>(notes);
        table = database->open<Table>(wells);
        parts->insert(row(8, 3), true);
        add_photo(3);
        upload({});
        table->delete_rows({3});
        upload({refusal_of(3)});
        apply(Delta().add(where, updates, {values}));

        Held_edits held(*database);
        EXPECT_EQ(rows_of(*database).contains(3), is_new);
        EXPECT_EQ(database->open<Table>(photos)->get_row_count(), is_new);
        EXPECT_EQ(database->get_changed_tables().empty(), is_new);
        EXPECT_EQ(held.list().size(), is_new);
        if (is_new) {
            EXPECT_THAT(held.list(), ElementsAre(names_row(3, 3070)));
            EXPECT_EQ(parts->get_row_count(), std::string_view(what) == "a new note" ? 3 : 2);
        }
        held.note_told();
        EXPECT_THAT(held.list(), IsEmpty());
    }
}

// Note 8 has gone with well 3 and come back with it. Then it is deleted by itself.
TEST_P(Refusals, of_deletions_tell_of_parts_that_were_deleted_after_their_return) {
    const auto parts = database->open<Table>(notes);
    parts->insert(row(8, 3), true);
    upload({});
    table->delete_rows({3});
    upload({refusal_of(3)});
    apply(Delta().add(wells, updates, {row(3, 31)}));
    Held_edits(*database).note_told();

    parts->delete_rows({id_of(*parts, 8)});
    apply(Delta().add(notes, updates, {{{"GlobalID", guid(8)}, {"Key", 88}, {"Depth", 3}}}));
    EXPECT_EQ(rows_of(*database, notes).count(88), 1);
    EXPECT_THAT(Held_edits(*database).list(), ElementsAre(names_row(8, 3070)));
}

TEST_P(Refusals, of_an_upload_without_a_layer_leave_its_edits_pending) {
    if (!per_layer())
        return;
    table->insert(row(4, 40), true);
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 1), true);
    related->insert(row(9, 4), true);
    const auto set_direction_of_notes = [&](Sync_direction direction) {
        database->change_replica_([&](Sync_replica_definition& replica) {
            for (Sync_dataset_definition& dataset : replica.sync_datasets) {
                if (dataset.get_name() == notes)
                    dataset.sync_direction = direction;
            }
        });
    };
    set_direction_of_notes(Sync_direction::download);
    database->create_delta_database(true, false);
    set_direction_of_notes(Sync_direction::bidirectional);
    acknowledge_upload(*database, {wells, photos}, {refusal_of(4)});
    EXPECT_EQ(upload({refusal_of(4)}), (Rows{{4, 40}, {8, 1}, {9, 4}}));
}

// Then the service has the row from somebody else. What an upload may have brought there, and
// nobody has changed here since, is theirs.
TEST_P(Refusals, of_new_rows_are_no_undone_edits) {
    table->insert(row(4, 40), true);
    upload({refusal_of(4)});
    apply(Delta().add(wells, inserts, {row(4, 41)}));
    table->insert(row(5, 50), true);
    table->insert(row(6, 60), true);
    database->create_delta_database(true, false); // whose answer is long in coming
    apply(Delta().add(wells, inserts, {row(5, 51), row(6, 61)}));
    acknowledge_upload(*database, {wells, notes, photos}, {refusal_of(4), refusal_of(5)});
    end_undone_edits(*database);
    EXPECT_EQ(rows_of(*database), (Rows{{1, 10}, {2, 20}, {3, 30}, {4, 40}, {5, 51}, {6, 61}}));
}

TEST_P(Refusals, of_files_are_sent_again_only_after_a_change) {
    const std::int64_t large = add_photo(1);
    table->insert(row(4, 40), true);
    const std::int64_t orphan = add_photo(4);
    upload({refusal_of_photo(large), refusal_of(4), refusal_of_photo(orphan)});
    EXPECT_EQ(pending_photos(), 2);
    EXPECT_EQ(Held_edits(*database).list().size(), 2u);

    int sent = -1;
    EXPECT_EQ(upload({refusal_of(4)}, &sent), (Rows{{4, 40}}));
    EXPECT_EQ(sent, 0);
    table->update(1, {{"Depth", 11}}); // does not make the photo smaller
    table->update(id_of(*table, 4), {{"Depth", 41}});
    EXPECT_EQ(upload({}, &sent), (Rows{{1, 11}, {4, 41}}));
    EXPECT_EQ(sent, 1);
    EXPECT_EQ(pending_photos(), 1);
    EXPECT_THROW(database->create_delta_database(true, false),
                 Database_does_not_have_changes_exception);
    EXPECT_TRUE(database->open<Table>(photos)->has_changes());
    database->open<Table>(photos)->update(large, {{"DATA", Blob{1}}});
    upload({}, &sent);
    EXPECT_EQ(sent, 1);
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// An upload that may have to be made anew carries none, and theirs nothing that it would go over.
TEST_P(Refusals, leave_large_files_their_turn) {
    const Blob large(500'000);
    const auto has_postponed = [&] {
        return Held_edits(*database).has_postponed_edits(
            latest_upload_gen(database->get_sync_replica_definition_()));
    };
    int sent = 0;
    const auto upload = [&](const std::vector<Sync_error>& refusals) {
        divide_upload(*database);
        return Refusals::upload(refusals, &sent);
    };
    table->update(1, {{"Depth", 11}});
    table->update(2, {{"Depth", 22}});
    table->insert(row(5, 50), true);
    const std::int64_t photo = add_photo(2, large);
    add_photo(5);
    EXPECT_EQ(upload({refusal_of(2)}), (Rows{{1, 11}, {2, 22}, {5, 50}}));
    EXPECT_EQ(sent, 0);
    EXPECT_TRUE(has_postponed());

    table->delete_rows({3});
    table->insert(row(6, 60), true);
    EXPECT_EQ(upload({refusal_of_photo(photo)}), (Rows{{6, 60}}));
    EXPECT_EQ(sent, 2);
    EXPECT_TRUE(has_postponed());

    EXPECT_EQ(upload({}), (Rows{{2, 22}})); // without which the service may have refused its photo
    EXPECT_EQ(sent, 0);
    EXPECT_FALSE(has_postponed());
    EXPECT_TRUE(Held_edits(*database).has_free_rows());
    upload({});
    EXPECT_EQ(sent, 1);
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, of_files_end_when_neither_side_has_their_feature) {
    table->insert(row(4, 40), true);
    const std::int64_t photo = add_photo(4);
    database->execute_sql_("delete from " + quote_name(wells) + " where Key = 4");
    upload({refusal_of_photo(photo)});
    EXPECT_TRUE(Held_edits(*database).drop_deleted_rows());
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, end_when_a_file_or_a_row_is_again_what_the_service_has) {
    const std::int64_t photo = add_photo(1);
    upload({});
    const auto files = database->open<Table>(photos);
    files->update(photo, {{"DATA", Blob{1}}});
    table->update(2, {{"Depth", 22}});
    upload({refusal_of_photo(photo), refusal_of(2)});
    end_undone_edits(*database);
    EXPECT_EQ(database->get_changed_tables().size(), 2u);

    files->update(photo, {{"DATA", Blob{1, 2, 3}}});
    table->update(2, {{"Depth", 20}});
    end_undone_edits(*database);
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
}

// The service may have taken the note, as it has the well again.
TEST_P(Refusals, explain_what_stays_pending_until_its_owner_has_returned) {
    const auto is_unexplained = [&](const std::vector<Sync_error>& refusals) {
        const std::int64_t upload = latest_upload_gen(database->get_sync_replica_definition_());
        return has_unexplained_edits(*database, upload, refusals);
    };
    const auto related = database->open<Table>(notes);
    table->insert(row(4, 40), true);
    related->insert(row(8, 1), true);
    related->insert(row(9, 4), true);
    apply(Delta().add(wells, deletes, {row(1, 0)}));
    upload({refusal_of(4)});
    EXPECT_FALSE(is_unexplained({refusal_of(4)}));
    apply(Delta().add(wells, inserts, {row(1, 10)}));
    EXPECT_TRUE(is_unexplained({refusal_of(4)}));
    upload({refusal_of(4)});
    EXPECT_FALSE(is_unexplained({refusal_of(4)}));
}

TEST_P(Refusals, for_want_of_a_deleted_parent_keep_it_until_they_are_gone_or_it_is_wanted_again) {
    for (const bool is_wanted : {false, true}) {
        const int key = is_wanted ? 1 : 2;
        const std::int64_t photo = add_photo(key);
        upload({refusal_of_photo(photo)});
        apply(Delta().add(wells, deletes, {row(key, 0)}));
        EXPECT_EQ(rows_of(*database).count(key), 1u);
        EXPECT_THAT(Held_edits(*database).list(),
                    UnorderedElementsAre(Field(&Sync_error::object_id, photo),
                                         Field(&Sync_error::global_id, guid(key))));
        EXPECT_THROW(database->create_delta_database(true, false),
                     Database_does_not_have_changes_exception);
        if (is_wanted) {
            table->update(key, {{"Depth", 5}});
            int sent = 0;
            EXPECT_EQ(upload({}, &sent), (Rows{{key, 5}}));
            EXPECT_EQ(sent, 1);
        } else {
            database->open<Table>(photos)->delete_rows({photo});
            apply(Delta().add(notes, updates, {row(1, 5)}));
        }
        EXPECT_EQ(rows_of(*database).count(key), is_wanted ? 1u : 0u);
        EXPECT_THAT(database->get_changed_tables(), IsEmpty());
        EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    }
}

// Only the places of wells 1 and 3 were changed here, that of well 3 after its deletion, when only
// a note kept it. Both sides have changed the depth of well 2.
TEST_P(Refusals, to_give_up_a_deleted_feature_take_over_what_others_return_with_it) {
    const auto move = [&](int key) {
        table->update(key, {{"Shape", std::make_shared<Geometry::Point>(key, 80)}});
    };
    database->open<Table>(notes)->insert(row(8, 3), true);
    for (const bool is_sent : {false, true}) {
        move(1);
        table->update(2, {{"Depth", 22}});
        apply(Delta().add(wells, deletes, {row(1, 0), row(2, 0), row(3, 0)}));
        move(3);
        EXPECT_THAT(rows_to_replace(*database), UnorderedElementsAre(guid(1), guid(2), guid(3)))
            << "a sync must ask for others' edits before it sends these";
        if (is_sent)
            database->create_delta_database(true, false);
        apply(Delta().add(wells, inserts, {row(1, 15), row(2, 25), row(3, 35)}));
        EXPECT_EQ(rows_of(*database), (Rows{{1, 15}, {2, 22}, {3, 35}}));
        Query_filter there;
        there.set_search_envelope(std::make_shared<Geometry::Envelope>(0, 79, 4, 81));
        EXPECT_EQ(rows_in(table->query(there)), (Rows{{1, 15}, {3, 35}}));
        if (!is_sent) {
            table->revert_changes();
            EXPECT_EQ(rows_of(*database), (Rows{{1, 15}, {2, 25}, {3, 35}}));
            apply(Delta().add(wells, updates, {row(1, 10), row(2, 20), row(3, 30)}));
        }
    }
}

TEST_P(Refusals, end_when_an_earlier_version_has_uploaded_what_was_held) {
    upload({refusal_of_photo(add_photo(1))});
    apply(Delta().add(wells, deletes, {row(1, 0)}));
    EXPECT_EQ(Held_edits(*database).list().size(), 2u);

    database->execute_sql_("alter table GDB_HeldEdits rename to Unknown");
    int sent = 0;
    EXPECT_EQ(upload({}, &sent), (Rows{{1, 10}}));
    EXPECT_EQ(sent, 1);
    database->execute_sql_("alter table Unknown rename to GDB_HeldEdits");

    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    EXPECT_FALSE(Held_edits(*database).has_free_rows());
    apply(Delta().add(notes, updates, {row(1, 5)}));
    EXPECT_EQ(rows_of(*database).count(1), 1u);
}

TEST_P(Refusals, of_files_say_nothing_of_what_has_replaced_them_since) {
    const std::int64_t photo = add_photo(1);
    database->create_delta_database(true, false);
    database->open<Table>(photos)->update(photo, {{"DATA", Blob{1}}});
    acknowledge_upload(*database, {wells, notes, photos}, {refusal_of_photo(photo)});
    int sent = 0;
    upload({}, &sent);
    EXPECT_EQ(sent, 1);
}

TEST_P(Refusals, of_files_end_when_their_deleted_feature_is_wanted_again) {
    table->update(1, {{"Depth", 11}});
    const std::int64_t photo = add_photo(1);
    upload({refusal_of(1), refusal_of_photo(photo)});
    apply(Delta().add(wells, deletes, {row(1, 0)}));
    table->update(1, {{"Depth", 12}});
    int sent = 0;
    EXPECT_EQ(upload({}, &sent), (Rows{{1, 12}}));
    EXPECT_EQ(sent, 1);
}

TEST_P(Refusals, stay_with_what_they_belong_to_when_a_snapshot_lacks_it) {
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 2), true);
    related->insert(row(9, 3), true);
    EXPECT_THAT(apply(Delta().add(wells, data, {row(4, 40), row(2, 22)})), IsEmpty());
    EXPECT_EQ(rows_of(*database), (Rows{{2, 22}, {3, 30}, {4, 40}}));
    EXPECT_EQ(id_of(*table, 2), 2);
    EXPECT_THAT(Held_edits(*database).list(), ElementsAre(Field(&Sync_error::global_id, guid(3))));
    EXPECT_EQ(upload({}), (Rows{{8, 2}, {9, 3}}));
}

// The service answers for an upload only by what a later delta has of it.
TEST_P(Refusals, to_answer_for_an_upload_leave_pending_what_the_service_lacks) {
    const auto related = database->open<Table>(notes);
    table->update(1, row(1, 11));
    table->update(2, row(2, 22));
    table->update(3, {{"Depth", 33}});
    related->insert(row(9, 2), true);
    const std::int64_t note = id_of(*related, 9);
    database->create_delta_database(true, false);
    const auto trace = [&](const Delta& delta) { return trace_upload(database, delta.database); };

    EXPECT_FALSE(trace(Delta().add(wells, updates, {row(3, 33)})).has_arrived); // may be by chance
    EXPECT_FALSE(trace(Delta().add(notes, deletes, {row(9, 0)})).has_arrived);  // or refused
    EXPECT_TRUE(trace(Delta().add(notes, inserts, {row(9, 0)})).has_arrived);
    Upload_trace found = trace(Delta().add(wells, updates, {row(1, 12), row(4, 40)}));
    EXPECT_FALSE(found.has_arrived);
    EXPECT_EQ(found.disputed, (Rows_by_table{{wells, {1}}}));
    found = trace(Delta().add(wells, updates, {row(1, 11), row(2, 21)}));
    EXPECT_TRUE(found.has_arrived);
    EXPECT_EQ(found.missing, (Rows_by_table{{wells, {3}}, {notes, {note}}}));

    acknowledge_upload(*database, {wells, notes, photos}, {}, found.missing);
    EXPECT_EQ(upload({}), (Rows{{3, 33}, {9, 2}}));
    EXPECT_FALSE(trace(Delta().add(notes, inserts, {row(9, 2)})).has_arrived); // all is answered
}

TEST_P(Refusals, to_answer_for_an_upload_leave_disputed_rows_to_people) {
    for (const int key : {1, 2, 3}) {
        table->update(key, {{"Depth", 100 + key}});
        Held_edits(*database).hold_disputed_row(table->describe(), key);
    }
    EXPECT_THROW(database->create_delta_database(true, false),
                 Database_does_not_have_changes_exception);
    table->update(1, {{"Local", "before anybody is told"}});
    EXPECT_EQ(Held_edits(*database).list().size(), 3u);
    Held_edits(*database).note_told();
    testing::internal::CaptureStderr();
    apply(Delta().add(wells, updates, {row(1, 12), row(2, 23)}).add(wells, deletes, {row(3, 0)}));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), ""); // no upload replaces these
    EXPECT_EQ(rows_of(*database), (Rows{{1, 101}, {2, 102}, {3, 103}}));

    table->update(1, {{"Depth", 13}}); // sends it
    table->update(2, row(2, 23));      // gives it up
    end_undone_edits(*database);
    EXPECT_EQ(upload({}), (Rows{{1, 13}, {3, 103}}));
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, spare_what_somebody_has_moved_away_from_a_deleted_feature) {
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 1), true);
    related->insert(row(9, 3), true);
    upload({});
    table->delete_rows({1, 3});
    EXPECT_EQ(rows_of(*database, notes).size(), 1u);
    apply(Delta().add(notes, updates, {row(8, 2)}));
    upload({});
    apply(Delta().add(notes, updates, {row(9, 2)}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {8, 2}, {9, 2}}));
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// Its parts may come again with it, from somebody who has kept them.
TEST_P(Refusals, to_keep_a_deleted_feature_leave_to_others_what_they_have_moved_away) {
    const auto related = database->open<Table>(notes);
    for (const int note : {8, 9})
        related->insert(row(note, 1), true);
    upload({});
    for (const int note : {8, 9})
        related->update(id_of(*related, note), {{"Local", "mine"}});
    apply(Delta().add(wells, deletes, {row(1, 0)}).add(notes, updates, {row(8, 2)}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {8, 2}, {9, 1}}));

    table->delete_rows({1});
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {8, 2}}));
    EXPECT_TRUE(related->query({"", "Key = 8 and Local = 'mine'"}).next());
    EXPECT_EQ(upload({}), (Rows{{8, 2}}));
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// Somebody else makes one part of another well, and another of one that isn't here.
TEST_P(Refusals, to_keep_a_deleted_feature_leave_to_others_what_they_bring_back_of_it) {
    const auto related = database->open<Table>(notes);
    for (const int note : {6, 7})
        related->insert(row(note, 1), true);
    upload({});
    related->insert(row(8, 1), true); // keeps well 1
    apply(Delta().add(wells, deletes, {row(1, 0)}).add(notes, deletes, {row(6, 0), row(7, 0)}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {6, 1}, {7, 1}, {8, 1}}));

    table->delete_rows({1});
    apply(Delta().add(notes, inserts, {row(6, 2), row(7, 99)}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {6, 2}, {7, 99}}));
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// Its deletion was taken back for what a colleague had done, who then deletes it himself.
TEST_P(Refusals, let_go_what_is_deleted_on_both_sides) {
    for (const int key : {1, 2, 3})
        table->update(key, {{"Shape", std::make_shared<Geometry::Point>(key, 80)}});
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // or their deletion undoes that
    table->delete_rows({1, 2, 3});
    apply(Delta().add(wells, updates, {row(1, 11), row(2, 22), row(3, 33)}));
    EXPECT_EQ(rows_of(*database), (Rows{{1, 11}, {2, 22}, {3, 33}}));
    table->update(2, {{"Depth", 23}}); // somebody wants it after all
    apply(Delta().add(wells, updates, {row(1, 12)}));
    apply(Delta().add(wells, deletes, {row(1, 0), row(2, 0)}));
    Held_edits(*database).note_told();
    apply(Delta().add(wells, deletes, {row(3, 0)}));
    EXPECT_EQ(rows_of(*database), (Rows{{2, 23}, {3, 33}}));
}

// A colleague who knew of no deletion brings the well back with all that he has of it, but has
// changed note 7 himself.
TEST_P(Refusals, to_keep_a_deleted_feature_bring_back_no_part_that_was_deleted_before) {
    const auto related = database->open<Table>(notes);
    for (const std::string before : {"service deletes it", "service hears of it", "well goes"}) {
        SCOPED_TRACE(before);
        std::vector<Row_values> parts{row(5, 1), row(6, 1), row(7, 1)};
        for (const Row_values& part : parts)
            related->insert(part, true);
        upload({});
        related->delete_rows({id_of(*related, 6), id_of(*related, 7)});
        if (before == "service hears of it")
            upload({});
        parts[2]["Shape"] = std::make_shared<Geometry::Point>(7, 80);
        if (before == "well goes") {
            table->delete_rows({id_of(*table, 1)});
            apply(Delta().add(wells, updates, {row(1, 11)}).add(notes, updates, {parts[2]}));
        } else {
            apply(Delta().add(wells, deletes, {row(1, 0)}).add(notes, deletes, parts));
            apply(Delta().add(wells, inserts, {row(1, 10)}).add(notes, inserts, parts));
        }
        EXPECT_EQ(rows_of(*database, notes).count(5), 1u);
        EXPECT_EQ(rows_of(*database, notes).count(6), 0u);
        EXPECT_EQ(related->get_deleted_rows_count(since_acknowledged), 1);
        upload({});
        EXPECT_THAT(database->get_changed_tables(), IsEmpty());
        related->delete_rows({id_of(*related, 5), id_of(*related, 7)});
        upload({});
    }
}

TEST_P(Refusals, end_with_all_parts_when_a_kept_feature_is_deleted) {
    const std::int64_t id = add_photo(1);
    const Row_values photo{{"GlobalID", refusal_of_photo(id).global_id}};
    const auto all = database->create_snapshot_database(true);
    upload({});
    database->open<Table>(photos)->update(id, {{"DATA", Blob{1}}}); // keeps well 1
    apply(Delta().add(wells, deletes, {row(1, 0)}).add(photos, deletes, {photo}));
    upload({refusal_of_photo(id)});
    EXPECT_EQ(database->open<Table>(photos)->get_row_count(), 1);
    database->open<Table>(notes)->update(1, {{"Depth", 11}});
    database->create_delta_database(true, false); // and nobody knows whether it arrives
    table->delete_rows({1});
    database->sync_replica_database(all);
    EXPECT_EQ(database->open<Table>(photos)->get_row_count(), 1);
    upload({});
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// The upload has well 1, which the service had deleted, and its parts are to follow. It is deleted
// here before that is answered, and returns for what others have done to it.
TEST_P(Refusals, to_keep_a_deleted_feature_bring_back_parts_that_were_yet_to_follow) {
    database->change_replica_([](Sync_replica_definition& replica) { replica.set_name("wells"); });
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 1), true);
    const Row_values photo{{"GlobalID", refusal_of_photo(add_photo(1)).global_id}};
    upload({});
    table->update(1, {{"Depth", 11}});
    apply(Delta()
              .add(wells, deletes, {row(1, 0)})
              .add(notes, deletes, {row(8, 0)})
              .add(photos, deletes, {photo}));
    database->create_delta_database(true, false);
    table->delete_rows({1});
    acknowledge_upload(*database, {wells, notes, photos}, {});
    EXPECT_EQ(related->get_deleted_rows_count(since_acknowledged), 0);
    EXPECT_EQ(database->open<Table>(photos)->get_deleted_rows_count(since_acknowledged), 0);

    apply(Delta().add(wells, updates, {row(1, 12)}));
    int sent_photos = 0;
    EXPECT_EQ(upload({}, &sent_photos), (Rows{{8, 1}}));
    EXPECT_EQ(sent_photos, 1);
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// A feature that stays brings all that was part of it back to the service, as after a deletion.
TEST_P(Refusals, keep_all_parts_of_a_feature_that_a_snapshot_lacks) {
    const auto related = database->open<Table>(notes);
    for (const int well : {1, 2, 3}) {
        related->insert(row(10 + well, well), true);
        add_photo(well);
    }
    upload({});
    related->insert(row(20, 2), true); // keeps well 2
    table->update(3, {{"Depth", 33}});
    table->insert(row(5, 50), true); // the service has never had it
    const std::vector<Row_values> none;
    apply(Delta().add(wells, data, {row(4, 40)}).add(notes, data, none).add(photos, data, none));
    EXPECT_EQ(rows_of(*database), (Rows{{2, 20}, {3, 33}, {4, 40}, {5, 50}}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{12, 2}, {13, 3}, {20, 2}}));
    EXPECT_EQ(database->open<Table>(photos)->get_row_count(), 2);

    table->update(2, {{"Depth", 22}});
    Rows sent = upload({});
    EXPECT_TRUE(Held_edits(*database).has_free_rows()); // now that the service has well 3
    sent.merge(upload({}));
    EXPECT_EQ(sent, (Rows{{2, 22}, {3, 33}, {5, 50}, {12, 2}, {13, 3}, {20, 2}}));
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, of_deletions_keep_what_was_moved_there_and_let_go_what_was_moved_away) {
    const auto related = database->open<Table>(notes);
    related->insert(row(8, 1), true);
    related->insert(row(9, 3), true);
    upload({});
    related->update(id_of(*related, 8), {{"Depth", 3}});
    related->update(id_of(*related, 9), {{"Depth", 2}});
    database->create_delta_database(true, false); // and nobody knows whether it arrives
    table->delete_rows({3});
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {9, 2}}));
    const auto deleted_notes = [&] {
        const std::set<std::int64_t> waiting =
            Held_edits(*database).rows_to_leave_out(related->describe());
        Rows free;
        for (auto rows = related->get_deleted_rows(since_acknowledged); rows.next();) {
            if (!waiting.contains(rows.get_id()))
                free.emplace(rows["Key"].as<int>(), rows["Depth"].as<int>());
        }
        return free;
    };
    EXPECT_EQ(upload({refusal_of(3)}), (Rows{{9, 2}}));
    for (int times = 0; times < 2; ++times) {
        EXPECT_THAT(deleted_notes(), IsEmpty());
        EXPECT_THAT(upload({refusal_of(3)}), IsEmpty());
    }
    upload({});
    EXPECT_EQ(deleted_notes(), (Rows{{8, 3}}));
    upload({});
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, of_deletions_keep_what_was_moved_there_a_moment_before) {
    for (const bool in_one_transaction : {false, true}) {
        const int well = in_one_transaction ? 3 : 2;
        const auto related = database->open<Table>(notes);
        related->insert(row(8, 1), true);
        upload({});
        const auto transaction = in_one_transaction ? database->start_transaction() : nullptr;
        related->update(id_of(*related, 8), {{"Depth", well}});
        table->delete_rows({well});
        if (transaction)
            transaction->commit();
        upload({refusal_of(well)});
        const auto waiting = Held_edits(*database).rows_to_leave_out(related->describe());
        EXPECT_EQ(waiting.size(), 1u);
        upload({});
        upload({});
        EXPECT_THAT(database->get_changed_tables(), IsEmpty());
    }
}

// The service had deleted two of the wells, and has them again from the upload, but nothing else.
TEST_P(Refusals, leave_the_parts_of_returned_features_to_the_next_upload) {
    const auto related = database->open<Table>(notes);
    for (const int well : {1, 2, 3}) {
        related->insert(row(10 + well, well), true);
        add_photo(well);
    }
    upload({});
    for (const int well : {1, 2, 3})
        table->update(well, {{"Depth", 11 * well}});
    related->insert(row(20, 3), true);
    const Delta answer = std::move(Delta()
                                       .add(wells, data, {row(1, 11), row(2, 22), row(3, 33)})
                                       .add(notes, data, {row(12, 2), row(20, 3)})
                                       .add(photos, data, {}));
    database->create_delta_database(true, false);
    hold_parts_of_returned_rows(database, answer.database, {});
    acknowledge_upload(*database, {wells, notes, photos}, {});
    apply(answer);
    EXPECT_EQ(rows_of(*database, notes), (Rows{{11, 1}, {12, 2}, {13, 3}, {20, 3}}));
    EXPECT_EQ(database->open<Table>(photos)->get_row_count(), 2);
    int sent_photos = 0;
    EXPECT_EQ(upload({}, &sent_photos), (Rows{{11, 1}, {13, 3}}));
    EXPECT_EQ(sent_photos, 2);
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

// The service lists the wells as new, but not the photo and the note, which it has from here.
TEST_P(Refusals, keep_what_was_accepted_for_a_feature_that_others_have_brought_back) {
    const auto related = database->open<Table>(notes);
    add_photo(1);
    upload({});
    const std::int64_t photo = add_photo(1);
    related->insert(row(8, 2), true);
    apply(Delta().add(wells, deletes, {row(1, 0), row(2, 0)}));
    const Delta answer = std::move(Delta().add(wells, inserts, {row(1, 15), row(2, 25)}));
    database->create_delta_database(true, false);
    restore_overtaken_edits(database, {}, answer.database);
    acknowledge_upload(*database, {wells, notes, photos}, {});
    EXPECT_FALSE(Held_edits(*database).drop_deleted_rows())
        << "a sync may end before it is applied";
    apply(answer);
    EXPECT_EQ(rows_of(*database), (Rows{{1, 15}, {2, 25}, {3, 30}}));
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}, {8, 2}}));
    EXPECT_TRUE(database->open<Table>(photos)
                    ->query({"", "ATTACHMENTID = " + std::to_string(photo)})
                    .next());
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
}

TEST_P(Refusals, keep_what_belongs_to_a_row_of_the_same_table_and_spare_circles) {
    Relationship_class_definition inner;
    inner.set_name("inner");
    inner.set_origin_table(notes);
    inner.set_origin_primary_key("Key");
    inner.set_destination_table(notes);
    inner.set_origin_foreign_key("Depth");
    inner.set_composite(true);
    database->create(inner);
    const auto related = database->open<Table>(notes);
    for (const auto& [key, owner] : Rows{{20, 20}, {21, 20}, {22, 21}, {31, 32}, {32, 31}})
        related->insert(row(key, owner), true);
    upload({});

    related->update(id_of(*related, 20), {{"Local", "mine"}});
    apply(Delta().add(notes, deletes, {row(20, 0), row(21, 0), row(22, 0)}));
    Rows sent;
    for (int uploads = 0; uploads < 3; ++uploads)
        sent.merge(upload({}));
    EXPECT_EQ(sent, (Rows{{20, 20}, {21, 20}, {22, 21}}));
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());

    related->delete_rows({id_of(*related, 20), id_of(*related, 31)});
    EXPECT_EQ(rows_of(*database, notes), (Rows{{1, 10}}));
    const auto waiting = Held_edits(*database).rows_to_leave_out(related->describe());
    EXPECT_EQ(waiting.size(), 2u); // for the note that they belong to
    upload({});
    upload({});
    upload({});
    EXPECT_THAT(database->get_changed_tables(), IsEmpty());
}

TEST_P(Refusals, hold_and_drop_parts_that_are_parts_of_themselves) {
    Relationship_class_definition circular;
    circular.set_name("circular");
    circular.set_origin_table(notes);
    circular.set_origin_primary_key("Depth");
    circular.set_destination_table(notes);
    circular.set_origin_foreign_key("Depth");
    circular.set_composite(true);
    database->create(circular);
    const auto related = database->open<Table>(notes);
    related->delete_rows({1}); // its global id is that of the well
    related->insert(row(11, 1), true);
    upload({});
    table->update(1, {{"Depth", 11}});
    const Delta answer = std::move(Delta().add(wells, data, {row(1, 11)}).add(notes, data, {}));
    database->create_delta_database(true, false);
    hold_parts_of_returned_rows(database, answer.database, {});
    Held_edits held(*database);
    EXPECT_THAT(held.rows_of(related->describe()), ElementsAre(id_of(*related, 11)));

    held.hold_deleted_row(table->describe(), 1);
    EXPECT_TRUE(held.drop_deleted_rows());
    EXPECT_THAT(rows_of(*database, notes), IsEmpty());
}

TEST_P(Deltas, tell_the_effects_of_a_deletion_only_after_it_is_accepted) {
    for (const bool composite : {true, false}) {
        const auto replica = make_replica(composite ? "parts" : "references");
        relate_notes(*replica, composite);
        const auto related = replica->open<Table>(notes), origin = replica->open<Table>(wells);
        related->insert(row(8, 3), true);
        Attachment photo;
        photo.set_data({1, 2, 3});
        origin->get_attachment_manager_()->add_attachment(3, photo);

        // The numbers of rows that go, in the order of the tables.
        const auto upload = [&](const std::vector<Sync_error>& refusals) {
            std::vector<std::int64_t> sent;
            const auto delta = replica->create_delta_database(true, false);
            for (const auto& item : delta->list_all()) {
                if (item.name.starts_with("T_"))
                    sent.push_back(delta->open<Table>(item.name)->get_row_count());
            }
            acknowledge_upload(*replica, {wells, notes, photos}, refusals);
            return sent;
        };
        upload({});
        origin->delete_rows({3});
        for (int times = 0; times < 2; ++times) {
            EXPECT_THAT(upload({{guid(3), 1000, "no", wells}}), ElementsAre(1));
            EXPECT_FALSE(Held_edits(*replica).has_free_rows());
        }
        EXPECT_THAT(upload({}), ElementsAre(1));
        EXPECT_TRUE(Held_edits(*replica).has_free_rows());
        EXPECT_THAT(upload({}), ElementsAre(1, 1));
        EXPECT_FALSE(Held_edits(*replica).has_free_rows());
        EXPECT_THAT(replica->get_changed_tables(), IsEmpty());
    }
}

TEST_P(Deltas, of_several_batches_write_each_row_once) {
    Rows expected = rows_of(*database);
    for (const int depth : {1, 2}) {
        std::vector<Row_values> rows;
        for (int key = 2; key < 250 * depth; ++key)
            rows.push_back(row(key, expected[key] = depth + key % 7));
        EXPECT_THAT(apply(Delta().add(wells, updates, rows)), IsEmpty());
        EXPECT_EQ(rows_of(*database), expected);
    }
}

TEST_P(Deltas, replace_all_but_pending_edits_with_a_snapshot) {
    table->update(2, {{"Depth", 22}});
    table->insert(row(5, 50));
    EXPECT_THAT(apply(Delta().add(wells, data, {row(2, 0), row(3, 31), row(4, 40)})),
                ElementsAre(names_row(2, 3070)));
    EXPECT_EQ(rows_of(*database), (Rows{{2, 22}, {3, 31}, {4, 40}, {5, 50}}));
    EXPECT_EQ(rows_in(table->get_changed_rows(), "old$Depth"), (Rows{{2, 0}}));
    EXPECT_EQ(rows_of(*database->create_snapshot_database(true), "T_1_data"), rows_of(*database));
}

TEST_P(Deltas, find_a_table_with_a_dot_in_its_name) {
    Table_definition definition = definition_of("No. 1");
    definition.set_change_tracked(true);
    database->create(definition);
    EXPECT_THAT(apply(Delta().add("No. 1", inserts, {row(1, 1)})), IsEmpty());
    EXPECT_EQ(rows_of(*database, "No. 1"), (Rows{{1, 1}}));
}

TEST_P(Deltas, fail_as_a_whole_or_layer_by_layer) {
    Row_values clash = row(8, 0);
    clash["Key"] = 1;
    Delta delta;
    delta.add(wells, inserts, {row(4, 40), clash})
        .add("unknown", inserts, {row(1, 1)})
        .add(notes, updates, {row(1, 5)});
    delta.database->execute_sql_("drop table T_3_2");

    std::vector<Sync_error> errors;
    const auto dataset = [](const char* name) {
        return testing::AllOf(Field(&Sync_error::table_name, name),
                              Field(&Sync_error::description, "Failed to sync table."));
    };
    if (per_layer()) {
        database->sync_replica_database(delta.database, errors);
        EXPECT_THAT(errors, ElementsAre(names_row(8, 1019), dataset("unknown"), dataset(notes)));
    } else {
        EXPECT_THROW(database->sync_replica_database(delta.database, errors),
                     Common::Sqlite_constraint_exception);
        EXPECT_THAT(errors, ElementsAre(names_row(8, 1019), dataset(wells)));
    }
    EXPECT_EQ(rows_of(*database).size(), per_layer() ? 4u : 3u);
    EXPECT_EQ(server_gen(*database), per_layer() ? 7 : 0);
    EXPECT_EQ(server_gen(*database, notes), 0);
    table->update(1, {{"Depth", 11}}); // is the user's again
    EXPECT_TRUE(table->has_changes());
}

TEST_P(Deltas, report_the_services_verdicts_with_the_features_of_attachments) {
    Attachment photo;
    table->get_attachment_manager_()->add_attachment(2, photo);
    table->update(1, {{"Depth", 11}});
    const auto answer = database->create_delta_database(true, false);
    answer->execute_sql_("alter table GDB_DataChangesEditResults add ObjectType;"
                         "insert into GDB_DataChangesEditResults (SyncedLayerId, ObjectType, "
                         "ObjectId, Success, Code)"
                         " values (0, 0, 1, 1, 0), (9, 0, 1, 0, 500), (0, 1, " +
                         std::to_string(photo.get_id()) + ", 0, 501)");
    const std::vector<Sync_error> failures = database->get_data_changes_edit_results(answer, true);
    ASSERT_EQ(failures.size(), 2u);
    EXPECT_EQ(failures[0].error_code, 500);
    EXPECT_EQ(failures[1].table_name, photos);
    EXPECT_EQ(failures[1].parent_global_id, guid(2));
    EXPECT_EQ(failures[1].parent_table_name, wells);
}

TEST_P(Deltas, are_made_only_where_the_replica_is_locked_to) {
    table->delete_rows({1});
    database->lock_for_sync({1});
    EXPECT_THROW(database->lock_for_sync({1}), Cannot_sync_copy_exception);
    EXPECT_THROW(database->create_delta_database(true, Blob{2}, false), Cannot_sync_copy_exception);
    database->reregister_replica(guid(5), {2}, "ann");
    EXPECT_TRUE(database->create_delta_database(true, Blob{2}, false));
    EXPECT_EQ(database->get_editor_tracking_name_(), "ann");

    Sync_replica_info info = database->get_sync_replica_info();
    EXPECT_EQ(info.replica_id, guid(5));
    info.sync_direction = Sync_direction::download;
    for (Sync_dataset_info& dataset : info.datasets)
        dataset.sync_direction = Sync_direction::download;
    database->update_sync_replica_info(info);
    const std::string kept = make_replica("kept")->get_file();
    EXPECT_THROW(database->create_delta_database(kept, {2}, Create_option::keep_existing, false),
                 Database_does_not_have_changes_exception);
    EXPECT_TRUE(std::filesystem::exists(kept));
}

// Whatever cuts it short, a download is there whole or not at all, and the user's edit is pending.
class Interrupted_download : public Deltas {
protected:
    Interrupted_download() {
        table->update(2, {{"Depth", 22}});
        Delta(Database::create_database(delta_path, Create_option::fail_existing))
            .add(wells, updates, {row(1, 11), row(4, 40)})
            .add(wells, deletes, {row(3, 0)})
            .add(notes, updates, {row(1, 5)});
        bytes = put_away();
    }

    void restore() {
        std::filesystem::remove(path + "-journal");
        folder.write("replica", bytes);
    }

    // Returns whether the download is there.
    bool check(Database& replica) {
        const bool applied = server_gen(replica) == 7;
        EXPECT_EQ(rows_of(replica),
                  (applied ? Rows{{1, 11}, {2, 22}, {4, 40}} : Rows{{1, 10}, {2, 22}, {3, 30}}));
        EXPECT_EQ(rows_of(replica, notes), (Rows{{1, applied ? 5 : 10}}));
        EXPECT_EQ(rows_in(replica.open<Table>(wells)->get_changed_rows()), (Rows{{2, 22}}));
        return applied;
    }

    const std::string delta_path = folder.file("delta");
    std::string bytes;
};
INSTANTIATE_TEST_SUITE_P(, Interrupted_download,
                         testing::Values(Sync_model::per_replica, Sync_model::per_layer));

// The model with the most steps stands for both: they commit alike.
using Killed_download = Interrupted_download;
INSTANTIATE_TEST_SUITE_P(, Killed_download, testing::Values(Sync_model::per_layer));

TEST_P(Killed_download, at_any_system_call) {
    std::set<bool> outcomes;
    bool killed = true;
    const int stride = Testing::endurance() > 1 ? 1 : 7;
    for (int step = 0; killed && !HasFailure(); step += stride) {
        restore();
        {
            const auto replica = Database::open_database(path),
                       delta = Database::open_database(delta_path);
            replica->execute_sql_("PRAGMA synchronous = OFF"); // only a loss of power needs that
            killed = crashAtStep(step, [&] { replica->sync_replica_database(delta); });
        }
        outcomes.insert(check(*Database::open_database(path)));
    }
    EXPECT_THAT(outcomes, ElementsAre(false, true));
}

TEST_P(Interrupted_download, by_a_full_disk) {
    bool failed = true;
    for (int writes = 0; failed && !HasFailure(); ++writes) {
        restore();
        const auto replica = Database::open_database(path);
        replica->execute_sql_("PRAGMA synchronous = OFF; PRAGMA cache_size = 2");
        try {
            const Testing::Full_disk disk(writes);
            replica->sync_replica_database(Database::open_database(delta_path));
            failed = false;
        } catch (const Common::Sqlite_exception&) {
        }
        EXPECT_EQ(check(*replica), !failed) << writes;
        EXPECT_TRUE(failed || writes > 0);
        replica->open<Table>(notes)->update(1, {{"Depth", 6}});
        EXPECT_THAT(replica->get_changed_tables(), UnorderedElementsAre(wells, notes));
    }
}

TEST_P(Interrupted_download, by_damage_to_the_delta) {
    const std::string sound = Testing::read_file(delta_path);
    std::mt19937 random(static_cast<unsigned>(GetParam()));
    int refused = 0;
    for (int round = 0; round < 100 && !HasFailure(); ++round) {
        std::string damaged = sound;
        for (int hits = 0; hits < 12;) {
            char& byte = damaged[random() % damaged.size()];
            if (byte != 0 && ++hits)
                byte = char(random());
        }
        folder.write("delta", damaged);
        restore();
        const auto replica = Database::open_database(path);
        replica->execute_sql_("PRAGMA synchronous = OFF");
        try {
            replica->sync_replica_database(Database::open_database(delta_path));
        } catch (const std::exception&) {
            ++refused;
            EXPECT_FALSE(check(*replica));
        }
        EXPECT_EQ(rows_in(replica->open<Table>(wells)->get_changed_rows()), (Rows{{2, 22}}));
    }
    EXPECT_GT(refused, 0);
}

TEST_P(Deltas, miss_no_edit_of_another_thread) {
    std::atomic<int> uploads = 0;
    std::atomic<bool> done = false;
    std::jthread editor([&] {
        const auto own = Database::open_database(path);
        own->execute_sql_("PRAGMA synchronous = OFF");
        const auto edited = own->open<Table>(wells);
        for (int key = 4; uploads < 6; ++key) {
            const auto transaction = own->start_transaction();
            edited->update(edited->insert(row(key, 0), true), {{"Depth", 1}});
            if (key % 3 == 0)
                edited->delete_rows({id_of(*edited, key - 2)});
            transaction->commit();
            std::this_thread::sleep_for(std::chrono::milliseconds(3));
        }
        done = true;
    });
    std::jthread reader([&] {
        for (const auto own = Database::open_database(path); !done;
             std::this_thread::sleep_for(std::chrono::milliseconds(5)))
            EXPECT_GE(rows_of(*own).size(), 3u);
    });

    const auto service = make_replica("service");
    for (bool last = false; !last; ++uploads) {
        last = done;
        if (table->has_changes(since_acknowledged)) {
            service->sync_replica_database(database->create_delta_database(true, false));
            database->acknowledge_upload();
        }
        EXPECT_THAT(apply(Delta().add(notes, updates, {row(1, uploads)})), IsEmpty());
        std::this_thread::sleep_for(std::chrono::milliseconds(40));
    }
    EXPECT_EQ(rows_of(*service), rows_of(*database));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
