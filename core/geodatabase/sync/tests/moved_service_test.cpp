/*
 * Tests how two replicas are judged to come from the same service after its address has changed.
 * Each case fills a second database like the first, gives it another address and perhaps other
 * rows, and match_services then answers same, doubtful or other. A smaller test covers the
 * comparison of addresses by itself.
 */
#include "core/geodatabase/sync/moved_service.h"

#include "core/geodatabase/sync/tests/replicas.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using namespace Replicas;
using enum Service_match;

std::shared_ptr<Database> copy_from(const std::string& url) {
    auto database = Database::create_memory_database();
    fill(*database, Sync_model::per_replica);
    database->change_replica_(
        [&](Sync_replica_definition& replica) { replica.service_name = url; });
    return database;
}

// Removes the rows with the ids 1 to 3, which leaves room for a row that the other replica doesn't
// have.
void clear(Database& copy, const std::string& table) {
    copy.open<Table>(table)->delete_rows_({1, 2, 3}, false);
}

TEST(Moved_service, has_the_name_and_the_rows_of_the_former_one) {
    const auto replica = copy_from("http://office:6080/site/rest/services/Field/FeatureServer");
    // An edit that is waiting here must not make the rows look foreign: the cases with like rows
    // still expect a match.
    replica->open<Table>(wells)->update(1, {{"Depth", 11}});
    enum Rows { alike, none, others, other_wells, other_notes };
    struct Case {
        std::string url;
        Rows rows;
        Service_match expected;
    };
    // An equal address settles it, whatever the rows. With the same host and name but another
    // port, like or missing rows will do, and foreign ones raise doubt. On another host the wells
    // have to agree, and no rows are too little. Another name is doubtful with like rows and
    // another service with foreign ones.
    const Case cases[] = {
        {"http://OFFICE:6080/site/rest/services/field/FeatureServer/", others, same},
        {"https://office:6443/site/rest/services/Field/FeatureServer", alike, same},
        {"https://office:6443/site/rest/services/Field/FeatureServer", none, same},
        {"https://office:6443/site/rest/services/Field/FeatureServer", others, doubtful},
        {"https://10.0.0.5/proxy/gis/rest/Services/Field/FeatureServer", alike, same},
        {"https://10.0.0.5/site/rest/services/Field/FeatureServer", none, doubtful},
        {"https://10.0.0.5/site/rest/services/Field/FeatureServer", other_wells, doubtful},
        {"https://10.0.0.5/site/rest/services/Field/FeatureServer", other_notes, same},
        {"http://office:6080/site/rest/services/Next/FeatureServer", alike, doubtful},
        {"http://office:6080/site/rest/services/Next/FeatureServer", others, other},
    };
    for (const auto& [url, rows, expected] : cases) {
        SCOPED_TRACE(url + ", rows " + std::to_string(rows));
        const auto copy = copy_from(url);
        if (rows != alike && rows != other_notes)
            clear(*copy, wells);
        if (rows != alike && rows != other_wells)
            clear(*copy, notes);
        // Well or note 9 is in one replica but not in the other. For others both tables have been
        // emptied and the wells get it, so the notes stay empty.
        if (rows != alike && rows != none)
            copy->open<Table>(rows == other_notes ? notes : wells)->insert(row(9, 90), true);
        EXPECT_EQ(match_services(*replica, *copy), expected);
    }
}

TEST(Moved_service, writes_one_address_in_several_ways) {
    EXPECT_TRUE(is_same_address("http://a:80/b", "https://A:443/B/"));
    // The colons inside the brackets belong to the host, and the port starts after them.
    EXPECT_TRUE(is_same_address("http://[::1]:80/b", "http://[::1]/b"));
    // Port 443 is the default of https and not of http, so it can't be dropped here as it is in
    // the first pair.
    EXPECT_FALSE(is_same_address("http://a:443/b", "http://a/b"));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
