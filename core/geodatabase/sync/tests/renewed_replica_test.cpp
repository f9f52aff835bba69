#include "core/geodatabase/sync/renewed_replica.h"

#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/tests/replicas.h"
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

class Renewed_replica : public testing::TestWithParam<Sync_model> {
protected:
    static std::shared_ptr<Database> make(const Guid& id) {
        auto database = Database::create_memory_database();
        fill(*database, GetParam());
        database->change_replica_([&](Sync_replica_definition& replica) {
            replica.replica_id = id;
            replica.server_gen = 70;
            for (Sync_dataset_definition& dataset : replica.sync_datasets)
                dataset.server_gen = 70;
        });
        return database;
    }

    // What the service has made of the copy's rows.
    void serve(const Row_values& values) const {
        copy->get_connection_().set_last_upload_time(copy->get_last_upload_time_(wells, unsent));
        theirs->use_last_upload_as_transaction_time(true);
        if (const std::int64_t id = id_of(*theirs, values.at("Key").as<int>()))
            theirs->update(id, values);
        else
            theirs->insert(values, true);
        theirs->use_last_upload_as_transaction_time(false);
    }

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
    ours->update(id_of(*ours, 5), {{"Depth", 55}});
    ours->insert(row(7, 70), true);
    ours->update(1, {{"Depth", 11}});
    ours->update(2, {{"Depth", 22}});
    Attachment photo;
    photo.set_data({1, 2, 3});
    ours->get_attachment_manager_()->add_attachment(3, photo);

    serve({{"Key", 1}, {"Local", "theirs"}});
    serve({{"Key", 2}, {"Depth", 23}, {"Local", "theirs"}});
    theirs->delete_rows_({3}, false);
    serve(row(4, 44));
    serve(row(5, 50));
    serve(row(6, 60));

    ASSERT_TRUE(can_renew_replica(*database, *copy));
    renew_replica(database, copy);
    EXPECT_EQ(rows_of(*database),
              (Rows{{1, 11}, {2, 22}, {3, 30}, {4, 44}, {5, 55}, {6, 60}, {7, 70}}));
    Cursor merged = ours->query({"", "Local = 'theirs'"});
    EXPECT_EQ(rows_in(std::move(merged)), (Rows{{1, 11}, {2, 22}}));
    EXPECT_THAT(Held_edits(*database).list(),
                testing::UnorderedElementsAre(Field(&Sync_error::global_id, guid(2)),
                                              Field(&Sync_error::global_id, guid(3))));
    EXPECT_EQ(rows_in(ours->get_changed_rows(unsent)), (Rows{{1, 11}, {2, 22}, {5, 55}}));
    const Sync_replica_info info = database->get_sync_replica_info();
    EXPECT_EQ(info.replica_id, new_id);
    EXPECT_EQ(GetParam() == Sync_model::per_layer ? info.datasets[0].server_gen : info.server_gen,
              70);
    const auto photos_left = ours->get_attachment_manager_()->get_attachments(id_of(*ours, 3));
    ASSERT_EQ(photos_left.size(), 1);
}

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
    limit(*copy, 2);
    copy->change_replica_([](Sync_replica_definition& replica) {
        replica.sync_datasets[0].where_clause = "Depth > 20";
    });
    EXPECT_FALSE(can_renew_replica(*database, *copy));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
