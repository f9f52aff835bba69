/*
 * Checks, on real files in a temporary folder, how a feature cache stores the layers of a service,
 * tells imported rows from the user's edits, and shares one file among threads and connections.
 * The fixture supplies one change-tracked layer, Trees, and a listener. Its tests put rows in as
 * service replies through `import` or as edits, then compare the rows, the change counts and what
 * the listener heard. Those about the log also look at the file and the `-wal` beside it. The
 * GeoPackage tests write their tables with SQL and open the result, and the last one ends a
 * process.
 */
#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geometry/model/point.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "core/map_renderer/feature_cache/extent_across_edge.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/map_renderer/renderers/renderer.h"
#include "testing/file_server.h"
#include "testing/gdb/geopackage.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using Source = Feature_cache::Data_source;
using Change = Source::Change_type;
using Geodatabase::Row_values;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// Holds the odd cases that the first test relies on: an empty template before the one that gives a
// default, a domain that is inherited, a third number in a range, and a field `Hidden` that
// templates and types mention but `fields` lacks. The text has to end with the brace of the outer
// object, which `trees_with` cuts off.
const std::string trees_json = R"({
  "id": 3, "name": "Trees", "type": "Feature Layer", "geometryType": "vorlGeometryPoint",
  "capabilities": "Query,Editing", "objectIdField": "FID", "hasAttachments": true,
  "extent": {"spatialReference": {"wkid": 25833}},
  "drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlSMS", "size": 4}}},
  "editFieldsInfo": {"creatorField": "Who", "editDateField": null},
  "fields": [
    {"name": "FID", "alias": "", "type": "vorlFieldTypeInteger", "nullable": true},
    {"name": "Geom", "type": "vorlFieldTypeGeometry"},
    {"name": "Order", "alias": "", "type": "vorlFieldTypeString", "length": 9, "editable": true},
    {"name": "Who", "alias": "", "type": "vorlFieldTypeString", "length": 50, "editable": true},
    {"name": "Kind", "alias": null, "type": "vorlFieldTypeSmallInteger", "editable": true},
    {"name": "Height", "alias": "", "type": "vorlFieldTypeDouble", "editable": true,
     "domain": {"type": "range", "name": "Heights", "range": [1, 60, 99]}}],
  "relationships": null,
  "templates": [{}, {"prototype": {"attributes": {"Order": "first", "Who": null, "Hidden": 1}}},
                {"prototype": {"attributes": {"Order": "second"}}}],
  "typeIdField": "Kind",
  "types": [
    {"id": 1, "name": "Oak", "domains": {"Height": {"type": "inherited"},
     "Hidden": {"type": "codedValue", "name": "Gone", "codedValues": []}},
     "templates": [{"prototype": {"attributes": {"Height": 30}}}]},
    {"id": 2, "name": "Hedge", "domains": {"Height": {"type": "codedValue", "name": "Cuts",
     "codedValues": [{"name": "Low", "code": 1}]}}}]})";

// Makes a variant of the description by adding members at its end, so `members` has to begin with
// a comma. A member that the description already has is given twice then, and the tests count on
// the later one: with `, "name": "Nests"` the table is called Nests.
std::shared_ptr<Common::JSON_object> trees_with(const std::string& members = "") {
    const std::string text = trees_json.substr(0, trees_json.size() - 1) + members + '}';
    return std::make_shared<Common::JSON_object>(text);
}

// One feature as a service sends it, at (x, 0). The order is put in as it is, so it must not
// contain quotes or backslashes. Who, Kind and Height are left out.
std::string tree(int id, int x, const std::string& order = "a") {
    return R"({"geometry": {"y": 0, "x": )" + std::to_string(x) + R"(}, "attributes": {"FID": )" +
           std::to_string(id) + R"(, "Order": ")" + order + "\"}}";
}

// Values for an edit, which name the shape's column in the table, SHAPE, and not the service's
// field Geom.
Row_values at(double x) {
    return {{"SHAPE", std::make_shared<Geometry::Point>(x, 0)}};
}

// Keeps one entry in `heard` for each call, even for a call without changes, so its size counts
// the calls. `area` holds just the envelope of the last call. Nothing guards either of them, so
// edits on several threads must not reach it.
struct Listener : Source::Data_changed_callback {
    void on_rows_changed_(const Changes& changes, const Geometry::Envelope& envelope) override {
        heard.push_back(changes);
        envelope.query_envelope(area);
    }
    std::vector<Changes> heard;
    Geometry::Envelope_2D area;
};

class Feature_cache_test : public testing::Test {
protected:
    // Tracking is turned on before any row exists, so that later edits count as changes. The
    // listener comes last and so hears nothing of the setting up.
    Feature_cache_test() {
        source->enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
        source->add_data_changed_callback(listener);
    }

    // Sends the features through the same path as a reply of the service. `after` is for further
    // members of the reply and has to begin with a comma.
    void import(const std::string& features, const std::string& after = "") {
        Common::JSON_parser reply(R"({"Features": [)" + features + ']' + after + '}');
        source->import_rows(reply, true);
    }

    // The column's name is a keyword of SQL and has to be quoted. Nulls become "-". No order is
    // asked for, and the tests expect the rows by ascending id. The cursor ends with the loop, and
    // with it the use of a connection.
    std::vector<std::string> orders() const {
        std::vector<std::string> texts;
        for (auto rows = source->query({Feature_cache::quote_identifier("Order"), ""});
             rows.next();)
            texts.push_back(rows[0].is_null() ? "-" : rows[0].as<std::string>());
        return texts;
    }

    // The order of these members matters: each of the next three is made from one above it, and
    // they are destroyed in reverse, so the source and the cache let go of the file before the
    // folder goes.
    Testing::Temporary_folder folder;
    std::string path = folder.file("cache.geodatabase");
    std::shared_ptr<Feature_cache> cache = Feature_cache::create(path, false);
    std::shared_ptr<Feature_cache::Feature_source> source =
        cache->insert_feature_source(trees_with(), 0, nullptr);
    std::shared_ptr<Listener> listener = std::make_shared<Listener>();
};

TEST_F(Feature_cache_test, a_description_becomes_a_table_that_is_found_again) {
    // Both are let go first, so that what follows comes from the file and not from objects in
    // memory.
    source.reset();
    cache.reset();
    cache = Feature_cache::open(path, false);
    ASSERT_EQ(cache->get_feature_sources().size(), 1u);
    source = cache->get_feature_sources()[0];
    EXPECT_EQ(source->get_service_id(), 3);
    EXPECT_EQ(source->get_oid_field_name(), "FID");
    EXPECT_EQ(source->get_spatial_reference()->get_ID(), 25833);
    // The renderer is loaded by a step of its own, which has to come before it is asked for.
    source->load_renderer_();
    EXPECT_EQ(source->get_renderer()->type(), Renderer_type::simple);

    const auto table = source->describe();
    // The service's geometry field does not become a field of that name, as the shape has its own
    // column.
    EXPECT_FALSE(table->find_field("Geom"));
    EXPECT_EQ(table->get_creator_field(), "Who");
    EXPECT_THAT(table->get_subtypes(), ElementsAre(Pair(1, "Oak"), Pair(2, "Hedge")));
    // The first template is empty and the third says "second", so the default comes from the first
    // template that has a value for the field.
    EXPECT_EQ(table->get_field("Order").get_default_value().as<std::string>(), "first");
    const auto height = table->get_field("Height");
    // This default comes from the template inside the type Oak, as the field has none that holds
    // for the whole layer.
    EXPECT_EQ(height.get_default_value_for_subtype(1).as<double>(), 30.0);
    // Oak's domain is "inherited", which leads back to the field's own. Hedge replaces it with one
    // of coded values.
    EXPECT_EQ(height.get_domain_for_subtype(1), "Heights");
    EXPECT_EQ(height.get_domain_for_subtype(2), "Cuts");
    // The range is given as 1, 60, 99. That 61 is refused shows that the second number is the
    // upper limit and the third has no effect.
    EXPECT_FALSE(cache->get_database()->describe<Geodatabase::Domain>("Heights")->is_valid(61.0));
}

TEST_F(Feature_cache_test, a_refused_description_leaves_nothing) {
    // Each fault is added after the new name and so takes the place of a good member. The last one
    // overrides "More" itself: "TREES" collides with the table Trees, as names differ by more than
    // case.
    for (const char* fault :
         {R"("relationships": {})", R"("geometryType": "blob")", R"("extent": null)",
          R"("typeIdField": "")", R"("fields": [{"type": "x"}])", R"("name": "TREES")"}) {
        EXPECT_THROW(cache->insert_feature_source(
                         trees_with(R"(, "name": "More", )" + std::string(fault)), 0, nullptr),
                     Common::Exception)
            << fault;
    }
    // A description with a geometry is refused as a plain data source. The place 2 is refused as
    // well, since there is one source so far and 1 would be the next free place.
    const auto more = trees_with(R"(, "name": "More")");
    EXPECT_THROW(cache->insert_data_source(more, 0), Common::Invalid_argument_exception);
    EXPECT_THROW(cache->insert_feature_source(more, 2, nullptr),
                 Common::Invalid_argument_exception);
    // The same description is accepted now, so none of the failures above has left a table called
    // More in the way.
    cache->insert_feature_source(more, 1, nullptr);
    // A second cache reads the list from the file, which has to show the two good layers and no
    // remains of the refused ones.
    EXPECT_EQ(Feature_cache::open(path, false)->get_feature_sources().size(), 2u);
}

TEST_F(Feature_cache_test, imports_replace_rows_but_not_local_edits) {
    import(tree(1, 10) + ',' + tree(2, 20) + R"(, {"geometry": null, "attributes": {"FID": 3}})");
    // Three rows in one reply make one call, not three.
    EXPECT_EQ(listener->heard.size(), 1u);
    EXPECT_FALSE(source->read_table()->has_changes());
    // Field names are found whatever their case. This edit is what the next import must not
    // overwrite.
    source->update_row(2, {{"order", "mine"}});
    import(tree(1, 10, "b") + ',' + tree(2, 20, "b") + ',' + tree(1, 10, "c"));
    // Row 1 comes twice in the second reply, and the last one, "c", stays. Row 2 keeps the edit.
    // Row 3 is not in that reply and remains; its null shows that an import does not fill in the
    // default "first".
    EXPECT_THAT(orders(), ElementsAre("c", "mine", "-"));
    EXPECT_EQ(source->read_table()->get_changed_rows_count(), 1);
    // Replacing a row by an import must not be counted as a delete, or it would look like an edit
    // of the user.
    EXPECT_EQ(source->read_table()->get_deleted_rows_count(), 0);

    // Row 2 has a local edit and survives, so the listener hears of 1 and 3 alone.
    source->delete_all_rows(false);
    EXPECT_THAT(listener->heard.back(),
                ElementsAre(Pair(1, Change::deleted), Pair(3, Change::deleted)));
    EXPECT_THAT(orders(), ElementsAre("mine"));
    source->revert_changes({}, {});
    // A revert is announced by a call without any rows, so a listener cannot learn from the list
    // which ones have changed.
    EXPECT_THAT(listener->heard.back(), IsEmpty());
}

TEST_F(Feature_cache_test, shapes_keep_the_heights_that_their_layer_has) {
    // This layer has heights but no measures. The source of the fixture is replaced, so that
    // `import` fills the new one.
    source = cache->insert_feature_source(std::make_shared<Common::JSON_object>(R"({
            "id": 4, "name": "Trails", "geometryType": "vorlGeometryPolyline", "hasZ": true,
            "extent": {"spatialReference": {"wkid": 25833}}, "objectIdField": "FID",
            "fields": [{"name": "FID", "type": "vorlFieldTypeOID"}]})"),
                                          1, nullptr);
    // The second shape does not say that it has heights, and its third number is taken as one
    // because the layer has them. The third shape brings measures too, which are dropped. All have
    // the id 1, so each replaces the one before.
    for (const std::string shape :
         {R"("hasZ": true, "paths": [[[0, 0, 7], [1, 0, 8]]])",
          R"("paths": [[[0, 0, 7], [1, 0, 8]]])",
          R"("hasZ": true, "hasM": true, "paths": [[[0, 0, 7, 1], [1, 0, 8, 2]]])"}) {
        import(R"({"geometry": {)" + shape + R"(}, "attributes": {"FID": 1}})");
        auto row = source->query({"SHAPE", ""});
        ASSERT_TRUE(row.next()) << shape;
        const auto line = source->read_shape(row[0]);
        const auto heights = line->query_interval(Geometry::Semantics::Z, 0);
        EXPECT_THAT(std::pair(heights.vmin, heights.vmax), Pair(7, 8)) << shape;
        EXPECT_FALSE(line->has_attribute(Geometry::Semantics::M)) << shape;
    }
}

TEST_F(Feature_cache_test, a_reply_in_another_reference_stores_nothing) {
    // The layer is in 25833 and the reply says 4326. It says so after its features, so rows that
    // were already read must not remain.
    EXPECT_THROW(import(tree(1, 10), R"(, "spatialReference": {"wkid": 4326})"),
                 Common::Invalid_argument_exception);
    EXPECT_THAT(orders(), IsEmpty());
    EXPECT_THAT(listener->heard, IsEmpty());
    // An import stores rows without counting them as changes. If it fails halfway, that state has
    // to end too, or this insert would go uncounted and be lost to a sync.
    source->insert_row_(at(1), false);
    EXPECT_TRUE(source->read_table()->has_changes()) << "edits must be the user's again";
}

TEST_F(Feature_cache_test, a_move_is_announced_for_both_places) {
    import(tree(1, 10) + ',' + tree(2, 500));
    // Whoever draws has to clear the old place and fill the new one, so the envelope spans 10 to
    // 30. Tree 2 at 500 was not touched and must not widen it.
    source->update_row(1, at(30));
    EXPECT_NEAR(listener->area.xmin, 10, 0.01);
    EXPECT_NEAR(listener->area.xmax, 30, 0.01);
    // Deleting an id that does not exist is no error, and nobody is told: the two calls are the
    // import and the move.
    source->delete_rows_({77}, false);
    EXPECT_EQ(listener->heard.size(), 2u);
}

// Nests are parts of trees, or only refer to them.
std::shared_ptr<Feature_cache::Feature_source> add_nests(Feature_cache& cache, bool composite) {
    // The nests have the same fields as the trees, since only the name and the id of the
    // description change.
    const auto nests =
        cache.insert_feature_source(trees_with(R"(, "name": "Nests", "id": 4)"), 0, nullptr);
    Geodatabase::Relationship_class_definition relationship;
    relationship.set_name("TreeNests");
    relationship.set_origin_table("Trees");
    relationship.set_origin_primary_key("FID");
    relationship.set_destination_table("Nests");
    // A nest's Kind holds the FID of its tree. The field is a small integer, which is why the
    // tests give it 16-bit values.
    relationship.set_origin_foreign_key("Kind");
    relationship.set_composite(composite);
    cache.get_database()->create(relationship);
    return nests;
}

TEST_F(Feature_cache_test, what_refers_to_a_deleted_feature_does_so_again_when_it_returns) {
    const auto nests = add_nests(*cache, false);
    import(tree(1, 10) + ',' + tree(2, 20));
    nests->enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
    for (const std::int16_t tree_id : {1, 2}) {
        Row_values values = at(900);
        values["Kind"] = tree_id;
        nests->insert_row_(values, false);
    }
    // Counts the rows that still refer to tree 2. No columns are asked for, as none is looked at.
    const auto of_tree_2 = [&] {
        int count = 0;
        for (auto rows = nests->query({"", "Kind = 2"}); rows.next();)
            ++count;
        return count;
    };
    // Of edits in one moment only the last is kept.
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // Deleting the tree takes the reference out of the nest, which is an edit in another table
    // than the one that is reverted below.
    source->delete_rows_({2}, false);
    EXPECT_EQ(of_tree_2(), 0);
    // Only the trees are reverted, and yet the nest refers to tree 2 again.
    source->revert_changes({}, {});
    EXPECT_EQ(of_tree_2(), 1);
}

TEST_F(Feature_cache_test, features_that_a_delete_takes_along_are_announced_and_come_back) {
    const auto nests = add_nests(*cache, true);
    import(tree(1, 10) + ',' + tree(2, 20));
    const auto add_nest = [&](std::int16_t tree_id) {
        Row_values values = at(900);
        values["Kind"] = tree_id;
        return nests->insert_row_(values, false);
    };
    // This nest and the next exist before tracking starts, so they do not count as inserted later
    // on.
    add_nest(1);
    const std::int64_t doomed = add_nest(2);
    nests->enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
    // Before the tree goes, its nests are in three states: one changed, one inserted, and one
    // inserted and deleted again by itself. The revert has to bring back the first two in just
    // these states.
    nests->update_row(doomed, {{"order", "mine"}});
    const std::int64_t doomed_too = add_nest(2);
    nests->delete_rows_({add_nest(2)}, false); // by itself
    const auto of_nests = std::make_shared<Listener>();
    nests->add_data_changed_callback(of_nests);

    source->delete_rows_({2}, false);
    // The order is compared too: the nest that was added later comes first. The nest of tree 1 and
    // the one deleted before are not in the list.
    EXPECT_THAT(of_nests->heard.back(),
                ElementsAre(Pair(doomed_too, Change::deleted), Pair(doomed, Change::deleted)));
    const std::size_t heard = of_nests->heard.size();
    EXPECT_NEAR(of_nests->area.xmax, 900, 0.01);

    source->revert_changes({}, {});
    // Three are the nest of tree 1 and the two that went with tree 2. The one that was deleted by
    // itself stays deleted, as the revert concerns the trees.
    EXPECT_EQ(nests->get_row_count(), 3);
    // The nests' own edits outlive the revert of the trees: "mine" is still a change, and the nest
    // added after it is still an insert.
    EXPECT_EQ(nests->read_table()->get_changed_rows_count(), 1);
    EXPECT_EQ(nests->read_table()->get_inserted_rows_count(), 1);
    EXPECT_EQ(of_nests->heard.size(), heard + 1);
}

TEST_F(Feature_cache_test, reverted_rows_have_the_attachments_that_they_had) {
    import(tree(1, 10) + ',' + tree(2, 20));
    Common::JSON_parser reply(R"({"attachmentInfos": [
        {"id": 8, "name": "a.png", "contentType": "image/png", "size": 2}]})");
    // Row 1 gets an attachment that the service knows, which is no edit and has to come back with
    // the row.
    source->import_attachment_infos(reply, 1);
    // A row of the user's own and an imported one both get a photo as a local edit. The insert
    // runs once, when the list is made.
    for (const std::int64_t id : {source->insert_row_(at(5), false), std::int64_t(2)}) {
        Geodatabase::Attachment photo;
        photo.set_name("b.png");
        photo.set_type("image/png");
        photo.set_data(Geodatabase::Blob{1});
        // Adding an attachment is an edit, so it needs the connection for edits. The table is
        // declared before the cursor, so that the cursor ends first, and both end with each round,
        // which frees the lock.
        const Source_table table = source->lock_table();
        Geodatabase::Cursor row = table->query({"", source->get_row_id_where_clause({&id, 1})});
        ASSERT_TRUE(row.next());
        row.add_attachment(photo);
    }
    source->delete_rows_({1}, false);

    source->revert_changes({}, {});
    // Row 1 has its attachment from the service again, and no other row that is left has kept a
    // photo.
    for (auto rows = source->query(Geodatabase::Query_filter()); rows.next();)
        EXPECT_EQ(rows->get_attachments().size(), rows.get_id() == 1 ? 1u : 0u) << rows.get_id();
    EXPECT_FALSE(source->check_attachment_table_()->has_changes());
}

TEST_F(Feature_cache_test, transactions_are_heard_once_and_counted_once) {
    EXPECT_EQ(source->get_row_count(), 0);
    {
        // Ends without a commit, so its row is undone. The count has to follow both ways: 1
        // inside, 0 after.
        Feature_cache::Transaction dropped(cache);
        import(tree(1, 10));
        EXPECT_EQ(source->get_row_count(), 1);
    }
    EXPECT_EQ(source->get_row_count(), 0);
    Feature_cache::Transaction outer(cache);
    // The commit of the inner one settles nothing by itself. Until the outer one commits, nobody
    // is told and other threads see no rows.
    Feature_cache::Transaction inner(cache);
    import(tree(1, 10));
    inner.commit();
    source->insert_row_(at(5), false);
    EXPECT_EQ(source->get_row_count(), 2);
    EXPECT_THAT(listener->heard, IsEmpty());
    // It has to be another thread, which reads through a connection of its own. On this thread the
    // query would get the connection for edits and see the uncommitted rows.
    EXPECT_THAT(std::async(std::launch::async, [&] { return orders(); }).get(), IsEmpty());
    outer.commit();
    // One call with both rows, the imported and the inserted one. The dropped transaction was not
    // heard of at all.
    EXPECT_THAT(listener->heard, ElementsAre(testing::SizeIs(2)));
    EXPECT_THROW(outer.commit(), Common::Null_value_exception);

    // An edit through another cache on the same file has to reach this source's count, 2 + 1 = 3.
    Feature_cache::open(path, false)->get_feature_sources()[0]->insert_row_(at(6), false);
    EXPECT_EQ(source->get_row_count(), 3);
}

TEST_F(Feature_cache_test, the_service_limits_the_edits) {
    // "Editing" alone gives 14, but beside an operation that is named it adds nothing:
    // "Query,Editing,Update" is 5, not 15. Case does not matter, while a word with a blank before
    // it is not recognized.
    for (const auto& [text, flags] : {std::pair("Query,Create,Update,Delete,Editing", 15u),
                                      {"editing", 14u},
                                      {"Query,Editing,Update", 5u},
                                      {" Query", 0u}})
        EXPECT_EQ(Source::parse_service_capabilities_(text), flags) << text;

    source = cache->insert_feature_source(
        trees_with(R"(, "name": "Fixed", "id": 4, "capabilities": "Create")"), 0, nullptr);
    // This is a new source, so the tracking that the fixture turned on does not cover it.
    source->enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
    import(tree(1, 10));
    EXPECT_THROW(source->update_row(1, at(1)), Geodatabase::Access_control_denied);
    EXPECT_THROW(source->delete_rows_({1}, false), Geodatabase::Access_control_denied);
    // A row that the user has added may be changed and deleted even where the service allows
    // nothing but creating. The imported row 1 is the one that remains.
    const std::int64_t own = source->insert_row_(at(2), false);
    source->update_row(own, at(3));
    source->delete_rows_({own}, false);
    EXPECT_EQ(source->get_row_count(), 1);
}

TEST_F(Feature_cache_test, attachments_of_the_service_are_no_edits) {
    import(tree(1, 10));
    // The same list comes twice, as after a second download. The attachment must be found by its
    // id and not be added again.
    for (int round = 0; round < 2; ++round) {
        Common::JSON_parser reply(R"({"attachmentInfos": [
            {"id": 8, "name": "a.png", "contentType": "image/png", "size": 2}]})");
        source->import_attachment_infos(reply, 1);
    }
    // Data for an attachment that no list has named is refused, so the list has to come before the
    // data.
    EXPECT_THROW(source->import_attachment_data(1, 9, {1}), Common::Not_found_exception);
    source->import_attachment_data(1, 8, {1, 2});
    EXPECT_FALSE(source->check_attachment_table_()->has_changes());
    auto row = source->query(Source::Ids{1});
    ASSERT_TRUE(row.next());
    ASSERT_EQ(row->get_attachments().size(), 1u);
    EXPECT_THAT(row->get_attachments()[0].get_data(), ElementsAre(1, 2));
}

TEST_F(Feature_cache_test, readers_and_editors_do_not_disturb_each_other) {
    import(tree(1, 10) + ',' + tree(2, 20));
    // Stays open until the end of the test, so the edits below have to commit while a query is
    // under way.
    auto open_cursor = source->query(Geodatabase::Query_filter());
    ASSERT_TRUE(open_cursor.next());
    std::vector<std::future<void>> threads;
    // The listener is called on the thread that edits, and its list is not guarded, so four
    // threads must not reach it.
    source->remove_data_changed_callback(listener);
    for (int i = 0; i < 4; ++i) {
        threads.push_back(std::async(std::launch::async, [&] {
            for (int k = 0; k < 10; ++k) {
                source->insert_row_(at(k), false);
                // After its insert number k + 1 a thread has to see at least 2 + k + 1 rows: the
                // two imported ones and its own. Those of the other threads may come on top.
                EXPECT_GT(orders().size(), 2u + k);
            }
        }));
    }
    // Waits for each thread and passes on an exception that it ended with. After that there are 2
    // + 4 * 10 = 42 rows.
    for (auto& thread : threads)
        thread.get();
    EXPECT_EQ(source->get_row_count(), 42);
    EXPECT_EQ(listener->heard.size(), 1u);
}

TEST_F(Feature_cache_test, an_edit_in_a_window_comes_before_what_takes_long) {
    const auto shared = cache->get_shared_database().lock();
    const auto other = Feature_cache::open(path, false)->get_feature_sources()[0];
    int count = 0;
    // The window edits once through the same database, where it waits for the mutex, and once
    // through another one that has the file open, where it meets the lock of the file.
    for (const auto& editor : {source, other}) {
        std::promise<void> began;
        int runs = 0;
        // Kept outside the change, so that the cursor is still in the middle of its rows when the
        // first run is undone.
        std::optional<Geodatabase::Cursor> active;
        auto change = std::async(std::launch::async, [&] {
            shared->make_long_change([&](Geodatabase::Database& database) {
                const auto table = database.open<Geodatabase::Table>(source->get_table_name());
                // A long change within another does not give way by itself, since the lock is then
                // held twice. Its row belongs to the outer one and is undone with it.
                shared->make_long_change([&](Geodatabase::Database&) { table->insert(at(1)); });
                active.emplace(table->query(Geodatabase::Query_filter()));
                active->next();
                // The second run ends here, with its insert done. It must not go on to the
                // promise, which can be set only once.
                if (++runs > 1)
                    return;
                began.set_value();
                // Counting to a billion lasts until the window's edit interrupts it. The exception
                // is caught here, so the change returns as if it had succeeded, and has to be
                // undone and repeated all the same.
                EXPECT_THROW(
                    database.execute_sql_("with n(i) as (select 1 union all select i from n limit"
                                          " 1000000000) select count(*) from n"),
                    Common::Sqlite_interrupt_exception);
            });
        });
        began.get_future().wait();
        std::async(std::launch::async, [&] {
            // Makes this thread count as one of a window, whose wait for the lock tells long
            // changes that they are in its way. It is a thread of its own, so the mark does not
            // stay on that of the test.
            Sqlite_rs::Schema_limits::let_no_window_hang_on_this_thread();
            EXPECT_EQ(editor->get_row_count(), count);
            editor->insert_row_(at(2), false);
            // The edit is in before the long change has finished: the row from the interrupted run
            // is gone, and that of the second run is yet to come.
            EXPECT_EQ(editor->get_row_count(), count + 1);
        }).get();
        change.get();
        EXPECT_EQ(runs, 2);
        // One row from the window and one from the second run. Without the undoing there would be
        // three.
        EXPECT_EQ(source->get_row_count(), count += 2);
    }
}

TEST_F(Feature_cache_test, a_long_log_is_merged_while_the_caller_goes_on) {
    import(tree(1, 10));
    {
        // SQLite merges a long log by itself after a commit, but not past what an open query still
        // reads. So the log still has the 9,000,000 bytes when the block ends.
        auto open_cursor = source->query(Geodatabase::Query_filter());
        ASSERT_TRUE(open_cursor.next());
        cache->get_database()->execute_sql_("CREATE TABLE photos AS SELECT zeroblob(9000000)");
    }
    // The log is longer than the 4 MiB that are merged at once, so this call only starts the other
    // thread and returns false.
    EXPECT_FALSE(cache->merge_log());
    while (!cache->merge_log())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The log is emptied, not deleted, while connections to the file are open.
    EXPECT_EQ(std::filesystem::file_size(path + "-wal"), 0u);
    EXPECT_GT(std::filesystem::file_size(path), 9'000'000u);
}

TEST_F(Feature_cache_test, a_file_does_without_a_log_until_its_next_edit) {
    const auto has_log = [&] {
        // Byte 18 of the header of an SQLite file is 2 with a write-ahead log and 1 with a
        // rollback journal. It is read from the file itself, so no further connection comes into
        // play.
        std::ifstream file(path, std::ios::binary);
        return file.seekg(18).get() == 2; // what needs one to be read
    };
    source->insert_row_(at(1), false);
    EXPECT_TRUE(cache->merge_log());
    {
        auto open_cursor = source->query(Geodatabase::Query_filter());
        ASSERT_TRUE(open_cursor.next());
        // The query's connection is in the way. The attempt has to leave everything as it was,
        // with the log still in use.
        EXPECT_FALSE(cache->leave_log());
        EXPECT_TRUE(has_log());
    }
    // The query's connection has been given back and is idle by now. It is closed first, as SQLite
    // ends a log only for the last connection.
    EXPECT_TRUE(cache->leave_log());
    EXPECT_FALSE(has_log());
    // Without a new edit, merging must not bring the log back, or the file could not be left
    // alone.
    EXPECT_TRUE(cache->merge_log());
    EXPECT_FALSE(has_log());
    source->insert_row_(at(2), false);
    // The edit only notes that the file wants its log again. It is this call that switches over.
    EXPECT_TRUE(cache->merge_log());
    EXPECT_TRUE(has_log());
    EXPECT_EQ(source->get_row_count(), 2);
}

TEST_F(Feature_cache_test, a_file_that_is_copied_over_the_open_one_stays_as_it_is) {
    const std::string office = path + "-office";
    const auto bytes_of = [](const std::string& file) {
        std::ifstream stream(file, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    };
    source->insert_row_(at(1), false);
    EXPECT_TRUE(cache->merge_log());
    // With the log ended, the copy made next is whole by itself: it has the one row.
    EXPECT_TRUE(cache->leave_log());
    std::filesystem::copy_file(path, office);
    // Once everything has reached the file before it is replaced, and once the row at 3 is in the
    // log alone.
    for (const bool is_merged : {true, false}) {
        source->insert_row_(at(2), false);
        EXPECT_TRUE(cache->merge_log());
        if (!is_merged)
            source->insert_row_(at(3), false);
        // Writes into the existing file instead of putting another in its place, so its identity
        // stays the same and the open connections now see foreign content.
        std::ofstream(path, std::ios::binary) << bytes_of(office);
        EXPECT_TRUE(cache->has_lost_file());
        EXPECT_THROW(source->insert_row_(at(4), false), Common::Sqlite_readonly_exception);
        // Both calls report success, though the cache's own edits are given up. They must not
        // write a page of the former content over the new file, which the comparison of bytes
        // shows.
        EXPECT_TRUE(cache->merge_log());
        EXPECT_TRUE(cache->leave_log());
        EXPECT_TRUE(bytes_of(path) == bytes_of(office));
        // A log that stayed behind would belong to the former content, but be found beside the new
        // file.
        EXPECT_FALSE(std::filesystem::exists(path + "-wal"));
        // The former cache lives on until the end of the round, so the new one opens the file
        // while the old one still exists.
        const auto former = std::exchange(cache, Feature_cache::open(path, false));
        source = cache->get_feature_sources()[0];
        // One row, as in the copy. The rows at 2 and 3 are gone with the file that had them.
        EXPECT_EQ(source->get_row_count(), 1);
    }
}

TEST_F(Feature_cache_test, an_edit_does_not_wait_long_for_another_program) {
    source->insert_row_(at(1), false);
    EXPECT_TRUE(cache->merge_log());
    Sqlite_rs::Connection other(path, Sqlite_rs::Connection::Access::read_write);
    // Takes the lock for writing at once and holds it, as a program in the middle of an edit does.
    other.execute("begin immediate");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THROW(source->insert_row_(at(2), false), Common::Sqlite_busy_exception);
    // The patience is two seconds. The limit is ten times that, which leaves room for a slow
    // machine.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    other.execute("rollback");
    // The same edit succeeds now, and the count of 2 shows that the failed one has left no row.
    source->insert_row_(at(2), false);
    EXPECT_EQ(source->get_row_count(), 2);
}

TEST_F(Feature_cache_test, a_file_that_another_program_reads_is_read_at_once_and_edited_later) {
    source->insert_row_(at(1), false);
    source.reset();
    cache.reset();
    Sqlite_rs::Connection other(path, Sqlite_rs::Connection::Access::read_only);
    Sqlite_rs::Statement read = other.prepare("select * from sqlite_master");
    // The statement stops at its first row and is not reset, so this connection goes on reading
    // the file until `read.reset()`.
    ASSERT_TRUE(read.step());

    cache = Feature_cache::open(path, false);
    source = cache->get_feature_sources()[0];
    EXPECT_EQ(source->get_row_count(), 1);
    // While the other program reads, the file cannot get a log, and without one a commit has to
    // wait until no one reads.
    EXPECT_THROW(source->insert_row_(at(2), false), Common::Sqlite_busy_exception);
    // False although nothing of this cache needs merging, since the file still waits for its log.
    EXPECT_FALSE(cache->merge_log());
    read.reset();
    // The same call now gets the file its log, and with it connections for readers. So the query
    // below no longer holds up the edit that follows it.
    EXPECT_TRUE(cache->merge_log());
    auto rows = source->query(Geodatabase::Query_filter());
    EXPECT_TRUE(rows.next());
    std::async([&] {
        source->insert_row_(at(3), false);
    }).get(); // the open query is in nobody's way
    EXPECT_EQ(source->get_row_count(), 2);
}

TEST_F(Feature_cache_test, two_computers_see_each_others_edits_of_a_file_on_a_server) {
    const std::string shared = folder.write("server/cache.geodatabase", "");
    source->insert_row_(at(1), false);
    EXPECT_TRUE(cache->merge_log());
    // The file exists already, as an empty one, and has to be overwritten.
    std::filesystem::copy_file(path, shared, std::filesystem::copy_options::overwrite_existing);
    // Two caches in one process take the parts of the two computers.
    const auto first = Feature_cache::open(shared, false),
               second = Feature_cache::open(shared, false);
    int count = 1;
    for (const auto& editor : {first, second, first}) {
        // Open during the edit, which succeeds because the query reads a copy of its rows where
        // there is no log.
        auto open_cursor = first->get_feature_sources()[0]->query(Geodatabase::Query_filter());
        ASSERT_TRUE(open_cursor.next());
        editor->get_feature_sources()[0]->insert_row_(at(2), false);
        // Starts at 1 for the step above. The cursor then ends with the rows from before the edit:
        // 1, 2 and 3 in the three rounds.
        int seen = 1;
        while (open_cursor.next())
            ++seen;
        EXPECT_EQ(seen, count);
        EXPECT_FALSE(std::filesystem::exists(shared + "-wal"));
        EXPECT_TRUE(editor->merge_log());
        ++count;
        // Both have to notice the edit, whichever of them made it.
        for (const auto& reader : {first, second})
            EXPECT_EQ(reader->get_feature_sources()[0]->get_row_count(), count);
    }
}

// As other programs leave them, or a service describes them.
TEST_F(Feature_cache_test, passes_over_tables_that_cannot_be_used) {
    cache->insert_feature_source(trees_with(R"(, "id": 4, "name": "Bushes")"), 1, nullptr);
    cache->insert_feature_source(trees_with(R"(, "id": 5, "name": "Hedges")"), 2, nullptr);
    source->insert_row_(at(1), false);
    // The texts are replaced with their quotes, so the descriptions remain valid JSON. The first
    // loses its capabilities and stays usable; the second gets a type that nobody knows and is
    // passed over.
    for (const auto& [id, before, after] :
         {std::tuple("3", R"("Query,Editing")", "null"), {"4", R"("Feature Layer")", R"("Gone")"}})
        cache->get_database()->execute_sql_(
            "update GDB_ServiceItems set ItemInfo = replace(ItemInfo, '" + std::string(before) +
            "', '" + after + "') where ItemId = " + id);
    source.reset();
    cache.reset();
    cache = Feature_cache::open(path, false);
    ASSERT_THAT(cache->get_unusable_tables(), ElementsAre(Pair("Bushes", "Unknown service type.")));
    // Trees and Hedges are left: one bad table does not keep its neighbours from being opened.
    ASSERT_EQ(cache->get_feature_sources().size(), 2u);
    source = cache->get_feature_sources()[0];
    // Capabilities that are null do not forbid edits.
    source->insert_row_(at(2), false);
    EXPECT_EQ(source->get_row_count(), 2);
}

TEST(Geopackage_cache, passes_over_tables_that_cannot_be_used) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // Each bad table fails at another point. `dropped` is listed but does not exist, `broken`
    // names a column that SQLite misses only when the view is used, `by_name` has no row numbers,
    // and `found` meets a damaged index only when its rows are read.
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('dropped', 'features'),
            ('broken', 'features'), ('by_name', 'features'), ('trees', 'features'),
            ('computed', 'features'), ('notes', 'attributes'), ('found', 'attributes');
        insert into gpkg_geometry_columns select table_name, 'geom', 'POINT', 4326, 0, 0
            from gpkg_contents where data_type = 'features';
        create table trees (fid INTEGER PRIMARY KEY, geom POINT, name TEXT);
        insert into trees (name) values ('a');
        create table by_name (name TEXT PRIMARY KEY, geom POINT) without rowid;
        create view broken as select fid, geom, missing from trees;
        create view computed as select fid + 0 as id, geom from trees;
        create table notes (id INTEGER PRIMARY KEY, note TEXT);
        create virtual table words using fts4(word);
        insert into words values ('a');
        update words_segdir set root = x'7f', leaves_end_block = 9223372036854775807;
        create view found as select rowid as id, word from words where words match 'a')");
    const auto cache = Feature_cache::open(path, false);
    EXPECT_THAT(cache->get_unusable_tables(),
                ElementsAre(Pair("dropped", testing::_), Pair("broken", testing::_),
                            Pair("by_name", testing::_), Pair("found", testing::_)));
    const auto sources = cache->get_feature_sources();
    ASSERT_EQ(sources.size(), 2u);
    EXPECT_EQ(sources[0]->get_name(), "trees");
    // The second source is the view `computed`. A view has no row numbers of its own, so the id
    // comes from its column `id`.
    auto rows = sources[1]->query(Geodatabase::Query_filter());
    EXPECT_TRUE(rows.next() && rows.get_id() == 1);
    // The table without shapes is among the data sources, and its first row gets the id 1.
    EXPECT_EQ(cache->get_data_sources()[0]->insert_row_({{"note", "x"}}, false), 1);
}

// In time that grows with their number, not with its square.
TEST(Geopackage_cache, opens_thousands_of_tables_at_once) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // One transaction holds the whole script, since a commit for each of the 5000 tables would
    // take far longer than the test itself.
    std::string script = "begin; create table gpkg_data_columns (table_name, column_name, title, "
                         "constraint_name); create table gpkg_data_column_constraints (name, type, "
                         "value, min, min_inclusive, max, max_inclusive, description);";
    constexpr int count = 5000;
    for (int i = 0; i < count; ++i)
        script += "create table t" + std::to_string(i) + " (fid INTEGER PRIMARY KEY, geom POINT);";
    // The lists have the names in capitals and the tables in small letters, so a lookup has to
    // ignore case. Each table also has a constraint of its own, so that looking these up grows
    // with the number as well.
    Testing::write_geopackage(path, script + R"(
        insert into gpkg_contents (table_name, data_type)
            select upper(name), 'features' from sqlite_master where name glob 't[0-9]*';
        insert into gpkg_geometry_columns
            select table_name, 'geom', 'POINT', 4326, 0, 0 from gpkg_contents;
        insert into gpkg_data_columns select table_name, 'fid', '', table_name from gpkg_contents;
        insert into gpkg_data_column_constraints (name, type, value)
            select table_name, 'enum', 1 from gpkg_contents; commit)");
    // The time of the processor does not grow when other programs keep the machine busy, as that
    // of a wall clock would.
    const std::clock_t began = std::clock();
    const auto cache = Feature_cache::open(path, false);
    EXPECT_LT(std::clock() - began, 8 * CLOCKS_PER_SEC); // of the processor's time
    EXPECT_EQ(cache->get_feature_sources().size(), count);
}

// Not every program heeds the standard, and its data is there all the same.
TEST(Geopackage_cache, reads_tables_without_an_integer_key) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // The key is a text, and a column called rowid hides the name by which SQLite's own row number
    // is usually read. Both must not confuse the ids.
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('trees', 'features');
        insert into gpkg_geometry_columns values ('trees', 'geom', 'POINT', 4326, 0, 0);
        create table trees (code TEXT PRIMARY KEY, rowid TEXT, geom POINT);
        insert into trees values
            ('b', 'x', x'47500001E6100000010100000000000000000000400000000000000840'),
            ('a', 'y', null))");
    const auto cache = Feature_cache::open(path, false);
    ASSERT_EQ(cache->get_feature_sources().size(), 1u);
    const auto trees = cache->get_feature_sources()[0];
    Geodatabase::Query_filter near;
    near.set_search_envelope(std::make_shared<Geometry::Envelope>(1, 2, 3, 4));
    auto rows = trees->query(near);
    ASSERT_TRUE(rows.next());
    // The id is the number of the row by insertion. By the text key "a" would come first.
    EXPECT_EQ(rows.get_id(), 1);
    EXPECT_EQ(rows["code"].as<std::string>(), "b");
    EXPECT_EQ(rows["rowid"].as<std::string>(), "x");
    EXPECT_FALSE(rows.next());
    // The row without a shape is not found by place but still counts.
    EXPECT_EQ(trees->get_row_count(), 2);
    // Without an integer key the table is for reading only, and a delete is refused instead of
    // being ignored.
    EXPECT_FALSE(trees->describe()->get_is_editable());
    EXPECT_THROW(trees->delete_rows_({1}, false), Common::Exception);
}

// One on each side of the antimeridian, and one that somebody has mistyped.
TEST(Geopackage_cache, has_an_extent_despite_a_place_beyond_all_worlds) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('trees', 'features');
        insert into gpkg_geometry_columns values ('trees', 'geom', 'POINT', 4326, 0, 0);
        create table trees (fid INTEGER PRIMARY KEY, geom POINT);
        insert into trees (geom) values
            (x'47500001E6100000010100000000000000004065C0000000000000F03F'),
            (x'47500001E6100000010100000000000000004065400000000000000040'),
            (x'47500001E61000000101000000879ED46024665C460000000000000840'))");
    // The given extent reaches to 9e30 because of the mistyped place. The result runs from 170 to
    // 190, which is -170 + 360, so it crosses the antimeridian instead of going around the world.
    const auto cache = Feature_cache::open(path, false);
    EXPECT_EQ(extent_across_edge(*cache->get_feature_sources().at(0), {-170, 1, 9e30, 3}),
              (Geometry::Envelope_2D{170, 1, 190, 3}));
}

TEST(Feature_cache_exit, a_process_that_keeps_a_source_to_its_end_leaves_whole_files) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("cache.geodatabase");
    // Runs in a process of its own. `std::exit` does not destroy the local variables, so neither
    // the cache nor the folder is cleaned up on the way out.
    const auto edit_and_end = [&] {
        const auto cache = Feature_cache::create(path, false);
        // Allocated and not deleted, so no destructor closes the file. That is left to the
        // function that Shared_database registers for the exit.
        static auto& kept = *new auto(cache->insert_feature_source(trees_with(), 0, nullptr));
        kept->insert_row_(at(1), false);
        // The idle connection that this leaves has to be closed before the one for edits, as
        // SQLite removes a log with the last connection.
        kept->query(Geodatabase::Query_filter()).next(); // on a connection that is kept for later
        std::exit(0);
    };
    EXPECT_EXIT(edit_and_end(), testing::ExitedWithCode(0), "");
    // No log is left, and the row is there all the same, so the edit was merged into the file
    // before the process ended.
    EXPECT_FALSE(std::filesystem::exists(path + "-wal"));
    EXPECT_EQ(Feature_cache::open(path, false)->get_feature_sources()[0]->get_row_count(), 1);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
