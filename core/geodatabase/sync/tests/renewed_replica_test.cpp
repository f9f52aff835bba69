/*
 * Tests how a replica with unsent edits is moved onto a newly downloaded copy. The fixture makes
 * both from the same rows: edits are made in ours, serve plays the service's changes into the
 * copy, and renew_replica merges the copy into the database. The tests then look at the rows, at
 * the edits that still wait to be sent and at the conflicts in Held_edits. create_delta_database
 * stands for an upload, which counts as unanswered until acknowledge_upload follows. Several tests
 * renew more than once, because a renewal must not take its own results for edits made here.
 */
#include "core/geodatabase/sync/renewed_replica.h"

#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/tests/replicas.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geodatabase/xml/xml_reader.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using namespace Replicas;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

constexpr auto unsent = Difference_from::last_acknowledged_upload;
constexpr Guid new_id{{9}};

// The tests run once for each of the two sync models, which keep the server generation in
// different places.
class Renewed_replica : public testing::TestWithParam<Sync_model> {
protected:
    static std::shared_ptr<Database> make(const Guid& id, const Field_definition& local = {
                                                              "Local", Value_type::string, 50}) {
        auto database = Database::create_memory_database();
        fill(*database, GetParam(), local);
        database->change_replica_([&](Sync_replica_definition& replica) {
            replica.replica_id = id;
            // Set for the replica and for its datasets, as one model reads the first and the other
            // the second.
            replica.server_gen = 70;
            for (Sync_dataset_definition& dataset : replica.sync_datasets)
                dataset.server_gen = 70;
        });
        return database;
    }

    // What the service has made of the copy's rows.
    static void serve(Database& copy, const Row_values& values) {
        const auto table = copy.open<Table>(wells);
        // The writes below get the time of the last acknowledged upload. Otherwise they would be
        // the copy's own unsent edits and not the service's state.
        copy.get_connection_().set_last_upload_time(copy.get_last_upload_time_(wells, unsent));
        table->use_last_upload_as_transaction_time(true);
        // An id of 0 means that the copy has no such well, and then the values must be a full row.
        // For an existing well they may be a part, and the other fields stay.
        if (const std::int64_t id = id_of(*table, values.at("Key").as<int>()))
            table->update(id, values);
        else
            table->insert(values, true);
        table->use_last_upload_as_transaction_time(false);
    }

    // The order matters, since the tables below are opened from these two. Renewal changes the
    // database in place, so ours can be used before and after it.
    const std::shared_ptr<Database> database = make(replica_id), copy = make(new_id);
    const std::shared_ptr<Table> ours = database->open<Table>(wells),
                                 theirs = copy->open<Table>(wells);
};
INSTANTIATE_TEST_SUITE_P(, Renewed_replica,
                         testing::Values(Sync_model::per_replica, Sync_model::per_layer));

TEST_P(Renewed_replica, keeps_what_was_entered_on_either_side) {
    for (const int key : {4, 5, 6})
        ours->insert(row(key, 10 * key), true);
    database->create_delta_database(true, false); // has arrived, but without an answer
    // From here on the edits are later than the upload, which took wells 4, 5 and 6 as they were
    // first entered.
    ours->update(id_of(*ours, 5), {{"Depth", 55}});
    ours->insert(row(7, 70), true);
    ours->update(1, {{"Depth", 11}});
    ours->update(2, {{"Depth", 22}});
    Attachment photo;
    photo.set_data({1, 2, 3});
    ours->get_attachment_manager_()->add_attachment(3, photo);

    serve(*copy, {{"Key", 1}, {"Local", "theirs"}});
    serve(*copy, {{"Key", 2}, {"Depth", 23}, {"Local", "theirs"}});
    theirs->delete_rows_({3}, false);
    serve(*copy, row(4, 44));
    serve(*copy, row(5, 50));
    serve(*copy, row(6, 60));

    ASSERT_TRUE(can_renew_replica(*database, *copy));
    renew_replica(database, copy, true);
    // Wells 1, 2 and 5 keep the depths entered here. Well 4 was sent with 40 and not touched
    // since, so the service's 44 wins. Well 7 is unknown to the copy but was entered after the
    // upload, so it stays.
    EXPECT_EQ(rows_of(*database),
              (Rows{{1, 11}, {2, 22}, {3, 30}, {4, 44}, {5, 55}, {6, 60}, {7, 70}}));
    // The merge goes field by field: well 2 keeps its own depth and still takes the other field
    // from the service.
    Cursor merged = ours->query({"", "Local = 'theirs'"});
    EXPECT_EQ(rows_in(std::move(merged)), (Rows{{1, 11}, {2, 22}}));
    // Well 2 has two different depths, 22 and 23. Well 3 was deleted there while it got a photo
    // here, so it is kept and held too.
    EXPECT_THAT(Held_edits(*database).list(),
                testing::UnorderedElementsAre(Field(&Sync_error::global_id, guid(2)),
                                              Field(&Sync_error::global_id, guid(3))));
    // The service has other depths for these three: 10, 23 and 50. Well 7 waits as well, but as an
    // insertion.
    EXPECT_EQ(rows_in(ours->get_changed_rows(unsent)), (Rows{{1, 11}, {2, 22}, {5, 55}}));
    const Sync_replica_info info = database->get_sync_replica_info();
    EXPECT_EQ(info.replica_id, new_id);
    EXPECT_EQ(GetParam() == Sync_model::per_layer ? info.datasets[0].server_gen : info.server_gen,
              70);
    const auto photos_left = ours->get_attachment_manager_()->get_attachments(id_of(*ours, 3));
    ASSERT_EQ(photos_left.size(), 1);
}

// Of a well whose depth was 10 at the service's last answer.
struct Depths {
    std::string what;
    // A sent depth of 10 means that the upload had no edit of it. The second is the depth here at
    // the renewal, and the third the one in the new copy.
    int sent, present, theirs;
    // The first is what the caller tells renew_replica. The second decides whether the copy has
    // the well that went with the same upload.
    bool may_have_upload, has_arrived;
    int expected;
    bool is_held;
};

TEST_P(Renewed_replica, holds_what_nobody_can_decide) {
    // Some cases differ in what is known and not in the depths. With 11 sent, 11 here and 10
    // there, an upload that can't have arrived leaves a plain edit. If it may have arrived,
    // somebody may have taken the 11 back, so 11 is kept and held. Likewise, 11 there and 10 here
    // is clear once the upload is known to have arrived, and held if it isn't.
    const Depths cases[] = {
        {"edited here", 10, 11, 10, false, false, 11, false},
        {"edited there", 10, 10, 12, false, false, 12, false},
        {"edited on both sides", 10, 11, 12, false, false, 11, true},
        {"edited alike", 10, 12, 12, false, false, 12, false},
        {"refused at once", 11, 11, 10, false, false, 11, false},
        {"lost, or taken back there", 11, 11, 10, true, false, 11, true},
        {"arrived, and taken back here", 11, 10, 11, true, true, 10, false},
        {"arrived, or entered there, and taken back here", 11, 10, 11, true, false, 10, true},
        {"arrived, and edited on", 11, 13, 11, true, true, 13, false},
        {"arrived, and edited there", 11, 11, 12, false, true, 11, true},
        {"lost, and taken back here", 11, 10, 10, true, false, 10, false},
        {"taken back here, and edited there", 11, 10, 12, true, false, 12, false},
    };
    for (const Depths& depths : cases) {
        SCOPED_TRACE(depths.what);
        const auto replica = make(replica_id), renewed = make(new_id);
        const auto table = replica->open<Table>(wells);
        // Goes with the upload as its mark: if the copy has well 4, the upload has arrived. If
        // not, the well must still be here after the renewal.
        table->insert(row(4, 40), true);
        if (depths.sent != 10)
            table->update(1, {{"Depth", depths.sent}});
        replica->create_delta_database(true, false);
        if (depths.present != depths.sent)
            table->update(1, {{"Depth", depths.present}});
        // The other field is changed there in each case and must arrive, even where the depth is
        // held.
        serve(*renewed, {{"Key", 1}, {"Depth", depths.theirs}, {"Local", "theirs"}});
        if (depths.has_arrived)
            serve(*renewed, row(4, 40));
        for (int time = 0; time < 2; ++time) { // the second one changes nothing
            renew_replica(replica, renewed, depths.may_have_upload);
            end_undone_edits(*replica);
            EXPECT_EQ(rows_of(*replica), (Rows{{1, depths.expected}, {2, 20}, {3, 30}, {4, 40}}));
            EXPECT_EQ(rows_in(table->query({"", "Local = 'theirs'"})).size(), 1);
            EXPECT_EQ(Held_edits(*replica).list().size(), depths.is_held);
            // Well 1 is the only row that can count, so the number is 1 or 0. An edit waits
            // exactly when the depth kept here isn't the service's: 11 against 10 waits, 12
            // against 12 doesn't.
            EXPECT_EQ(table->get_changed_rows_count(unsent), depths.expected != depths.theirs);
        }
    }
}

// Somebody else has made the well 12 deep. If the upload has arrived, the service has the name from
// here, and that goes too.
TEST_P(Renewed_replica, leaves_the_others_value_when_the_old_one_is_put_back) {
    for (const bool has_arrived : {false, true}) {
        SCOPED_TRACE(has_arrived);
        const auto replica = make(replica_id), renewed = make(new_id);
        const auto table = replica->open<Table>(wells);
        table->update(1, {{"Depth", 11}, {"Local", "mine"}});
        if (has_arrived)
            replica->create_delta_database(true, false);
        serve(*renewed, {{"Key", 1}, {"Depth", 12}});
        if (has_arrived)
            serve(*renewed, {{"Key", 1}, {"Local", "mine"}});
        renew_replica(replica, renewed, has_arrived);
        // The depths 11 here and 12 there conflict, and the 11 stays until somebody decides.
        EXPECT_EQ(Held_edits(*replica).list().size(), 1);
        // Back to the depth from before the edit. That withdraws the edit, so the row gets the
        // service's 12 and not a new edit to 10.
        table->update(1, {{"Depth", 10}});
        end_undone_edits(*replica);
        EXPECT_EQ(rows_in(table->query({"", "Local = 'mine'"})), (Rows{{1, 12}}));
        table->update(1, {{"Depth", 10}, {"Local", Row_value()}});
        end_undone_edits(*replica);
        EXPECT_EQ(rows_in(table->query({"", "Local is null"})).at(1), 12);
        // If the upload has arrived, the service has the name, and emptying the field is an edit
        // to send. If not, the field is empty on both sides and nothing waits.
        EXPECT_EQ(table->get_changed_rows_count(unsent), has_arrived);
    }
}

// The row has been edited by two calls, and nobody here has touched the other field.
TEST_P(Renewed_replica, takes_what_others_go_on_to_change) {
    const std::int64_t third = id_of(*ours, 3);
    ours->update(1, {{"Depth", 11}});
    ours->update(1, {{"Depth", 12}});
    theirs->delete_rows_({2}, false);
    // The second value must replace the first, which works only if a renewal notes the value it
    // has taken as the service's and not as an edit made here.
    for (const char* const value : {"first", "second"}) {
        serve(*copy, {{"Key", 1}, {"Local", value}});
        serve(*copy, {{"Key", 3}, {"Local", value}});
        renew_replica(database, copy, false);
        EXPECT_EQ(rows_in(ours->query({"", std::string("Local = '") + value + '\''})),
                  (Rows{{1, 12}, {3, 30}}));
        // The well is updated in place. Deleting and inserting it again would give it another
        // object id.
        EXPECT_EQ(id_of(*ours, 3), third);
    }
    EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
}

// Well 3 is back, for what somebody else has done to it. Then its photo is replaced here.
TEST_P(Renewed_replica, keeps_what_is_done_to_parts_that_have_returned) {
    Attachment photo;
    photo.set_data({1, 2, 3});
    Attachment_manager& manager = *ours->get_attachment_manager_();
    manager.add_attachment(3, photo);
    database->create_delta_database(true, false);
    acknowledge_upload(*database, {wells, photos}, {});
    Cursor file = database->open<Table>(photos)->query();
    ASSERT_TRUE(file.next());
    // The copy gets the photo's row field by field, ids included, so that both sides have the same
    // photo and not two alike.
    Row_values values;
    for (const Field_definition& field : file.describe())
        values.emplace(field.get_name(), Row_value(file[field.get_name()], {}));
    copy->open<Table>(photos)->insert(values, true);

    ours->delete_rows({3});
    // The deletion has been sent, but the well is in the copy with a new depth, so the renewal
    // brings it back together with its photo.
    database->create_delta_database(true, false);
    serve(*copy, {{"Key", 3}, {"Depth", 31}});
    renew_replica(database, copy, false);
    photo.set_data({4, 5});
    // The photo is still known by the id from when it was added, so the returned one has to be
    // found under that id.
    manager.update_attachment(photo);
    renew_replica(database, copy, false);
    const std::vector<Attachment> left = manager.get_attachments(3);
    // The second renewal sees the old bytes in the copy. It must neither put them back nor add
    // them as a second photo.
    ASSERT_EQ(left.size(), 1);
    EXPECT_EQ(manager.get_data(left[0].get_id()), (Blob{4, 5}));
}

// An upload has gone over somebody's depth, which the new copy gets back. Then it is changed again.
TEST_P(Renewed_replica, leaves_to_others_what_it_has_restored_for_them) {
    ours->update(1, {{"Local", "mine"}});
    database->create_delta_database(true, false);
    serve(*copy, {{"Key", 1}, {"Local", "mine"}});
    // The copy has depth 10 again, and the delta passed along tells that somebody had made it 12.
    renew_replica(database, copy, true,
                  {Delta().add(wells, DataChangesDelta_type::updates, {row(1, 12)}).database});
    // The copy lacks the 12, so it has to wait as a change for the service to get it back.
    EXPECT_EQ(rows_in(ours->get_changed_rows(unsent)), (Rows{{1, 12}}));
    std::vector<Sync_error> errors;
    // The renewal has given the replica the id of the copy; the former one is put back before the
    // next delta is applied.
    database->change_replica_(
        [&](Sync_replica_definition& replica) { replica.replica_id = replica_id; });
    database->sync_replica_database(
        Delta().add(wells, DataChangesDelta_type::updates, {row(1, 13)}).database, errors);
    // The 12 waits like an edit but wasn't entered here, so the incoming 13 replaces it. The name,
    // which was entered here, stays.
    EXPECT_EQ(rows_in(ours->query({"", "Local = 'mine'"})), (Rows{{1, 13}}));
}

// Well 1 was synced. Well 2 was too, but without an answer, as were the new ones, and wells 3 and 5
// have other edits that wait.
TEST_P(Renewed_replica, tells_the_log_which_values_from_here_are_replaced) {
    const auto change = [&](int key, int depth) { ours->update(key, {{"Depth", depth}}); };
    change(1, 11);
    change(3, 33);
    database->create_delta_database(true, false);
    acknowledge_upload(*database, {wells}, {});
    change(2, 22);
    ours->insert(row(4, 40), true);
    ours->insert(row(5, 50), true);
    database->create_delta_database(true, false);
    ours->update(3, {{"Local", "mine"}});
    ours->update(id_of(*ours, 5), {{"Local", "mine"}});
    serve(*copy, {{"Key", 2}, {"Depth", 22}});
    for (const int key : {4, 5}) {
        serve(*copy, row(key, 10 * key));
        // Gives the new wells depths 4 and 5 instead of 40 and 50, as if somebody had edited them
        // after the upload arrived.
        serve(*copy, {{"Key", key}, {"Depth", key}});
    }
    testing::internal::CaptureStderr();
    renew_replica(database, copy, true);
    // Wells 4 and 5 have the local ids -10 and -11. Wells 1 and 4 are told apart from 3 and 5,
    // which have other edits waiting. Well 2 has depth 22 on both sides, so nothing of it is
    // replaced.
    EXPECT_THAT(
        testing::internal::GetCapturedStderr(),
        testing::AllOf(testing::HasSubstr(R"(entered here, in Well's "A": -10 (Depth), 1 (Depth))"),
                       testing::HasSubstr(R"(entered here, in Well's "A": -11 (Depth), 3 (Depth))"),
                       testing::Not(testing::HasSubstr("2 (Depth)"))));

    // Now the depth of well 2 differs too, and the 22 entered here gives way to 20.
    serve(*copy, {{"Key", 2}, {"Depth", 20}});
    testing::internal::CaptureStderr();
    renew_replica(database, copy, false);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::HasSubstr(R"(entered here, in Well's "A": 2 (Depth))"));
}

// Wells 1 and 7 have edits, well 2 was synced, and well 4 has gone with an upload without an
// answer.
TEST_P(Renewed_replica, keeps_what_was_entered_in_a_field_that_the_service_renames) {
    const auto renamed = make(new_id, {"Lokal", Value_type::string, 50});
    ours->update(2, {{"Local", "synced"}});
    database->create_delta_database(true, false);
    acknowledge_upload(*database, {wells}, {});
    const auto add = [&](int key) {
        Row_values values = row(key, 10 * key);
        values["Local"] = "mine";
        ours->insert(values, true);
    };
    add(4);
    database->create_delta_database(true, false);
    ours->update(1, {{"Local", "mine"}});
    add(7);
    serve(*renamed, row(4, 40));
    for (const int key : {1, 2})
        serve(*renamed, {{"Key", key}, {"Depth", key}});

    ASSERT_TRUE(can_renew_replica(*database, *renamed));
    // A renamed field can't be told from one that was removed and another that was added.
    EXPECT_THAT(changes_of_schema(*database, *renamed),
                testing::HasSubstr("Lokal is new, Local is gone"));
    // The second pass has to find the same state as the first, so the values of the lost field
    // must outlast a renewal and be reported again.
    for (int time = 0; time < 2; ++time) {
        testing::internal::CaptureStderr();
        renew_replica(database, renamed, true);
        EXPECT_THAT(testing::internal::GetCapturedStderr(),
                    testing::HasSubstr("-11 (Local), -10 (Local), 1 (Local)"));
        end_undone_edits(*database);
        EXPECT_EQ(rows_in(ours->query({"", "Local = 'mine'"})), (Rows{{1, 1}, {4, 40}, {7, 70}}));
        EXPECT_EQ(rows_in(ours->query({"", "Local = 'synced'"})), (Rows{{2, 2}}));
        // Well 4 is in the copy but without its value for the field, so it waits as an update.
        // Well 7 isn't there and waits as an insertion. Well 2 keeps its value, but as that was
        // acknowledged, nothing waits.
        EXPECT_EQ(rows_in(ours->get_changed_rows(unsent)), (Rows{{1, 1}, {4, 40}}));
        EXPECT_THAT(Held_edits(*database).list(), IsEmpty());
    }

    // The value of well 2 is the one at stake: it is no longer an edit to send, and the copy lacks
    // it. Once the new field has it, nothing is left behind, although the edits of the other wells
    // still wait.
    EXPECT_TRUE(leaves_values_behind(*database, *renamed));
    serve(*renamed, {{"Key", 2}, {"Lokal", "synced"}});
    EXPECT_FALSE(leaves_values_behind(*database, *renamed));
}

TEST_P(Renewed_replica, keeps_edits_of_a_field_that_gets_other_properties) {
    Field_definition fixed("Local", Value_type::string, 50);
    fixed.set_not_editable();
    ours->update(1, {{"Local", "mine"}});
    // The value has four characters and the first definition allows two; the second allows no
    // edits. Neither may cost the edit that was made before. The second pass goes on from the
    // database that the first has renewed.
    for (const Field_definition& field : {{"Local", Value_type::string, 2}, fixed}) {
        const auto changed = make(new_id, field);
        ASSERT_TRUE(can_renew_replica(*database, *changed));
        EXPECT_NE(changes_of_schema(*database, *changed), "");
        renew_replica(database, changed, false);
        EXPECT_EQ(rows_in(ours->query({"", "Local = 'mine'"})), (Rows{{1, 10}}));
        EXPECT_EQ(ours->get_changed_rows_count(unsent), 1);
    }
    // A text can't be kept in a field of whole numbers, so here renewal is ruled out.
    EXPECT_FALSE(can_renew_replica(*database, *make(new_id, {"Local", Value_type::int32})));
}

// Reads the area from XML. The ring has five points, as the last one repeats the first to close
// it: size 2 gives (0,0), (0,2), (2,2), (2,0), (0,0).
Query_geometry square(int size) {
    const std::string far = std::to_string(size);
    const auto point = [](const std::string& x, const std::string& y) {
        return "<Point><X>" + x + "</X><Y>" + y + "</Y></Point>";
    };
    const std::string document =
        R"(<Root><QueryGeometry xsi:type="typens:PolygonN"><HasID>false</HasID><HasZ>false</HasZ>)"
        R"(<HasM>false</HasM><Extent xsi:nil="true"/><RingArray><Ring><PointArray>)" +
        point("0", "0") + point("0", far) + point(far, far) + point(far, "0") + point("0", "0") +
        "</PointArray></Ring></RingArray></QueryGeometry><Next/></Root>";
    Xml_reader reader(document);
    reader.move_to_inner();
    Query_geometry area;
    area.read(reader);
    return area;
}

TEST_P(Renewed_replica, has_the_layers_and_at_least_the_area_of_the_former_one) {
    const auto limit = [](Database& replica, int size) {
        replica.change_replica_(
            [&](Sync_replica_definition& definition) { definition.query_geometry = square(size); });
    };
    limit(*database, 2);
    EXPECT_TRUE(can_renew_replica(*database, *copy)); // which has no limits
    limit(*copy, 2);
    EXPECT_TRUE(can_renew_replica(*database, *copy));
    limit(*copy, 3);
    EXPECT_TRUE(can_renew_replica(*database, *copy));
    limit(*copy, 1);
    EXPECT_FALSE(can_renew_replica(*database, *copy));
    // An area that was accepted above, so that what follows can fail only for the condition on the
    // rows.
    limit(*copy, 2);
    copy->change_replica_([](Sync_replica_definition& replica) {
        replica.sync_datasets[0].where_clause = "Depth > 20";
    });
    EXPECT_FALSE(can_renew_replica(*database, *copy));
    copy->change_replica_([](Sync_replica_definition& replica) {
        // Without the condition the layer id is the one difference left, and it is enough to
        // refuse.
        replica.sync_datasets[0].where_clause.clear();
        replica.sync_datasets[0].layer_id = 5;
    });
    EXPECT_FALSE(can_renew_replica(*database, *copy));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
