/*
 * Creates tables in memory and in temporary files, and compares what comes back after edits with
 * known rows, a plain model or an earlier state of the file. Many tests build on places(), whose
 * rows lie at (Size, 1) when made by place(). A search by between() then picks rows by their Size,
 * so that rows, index and extent can be checked against one another. The later tests disturb the
 * work with crashes, full disks, aborted transactions, open cursors and other threads. An open
 * database belongs to one thread, so code in another thread opens the file for itself.
 */
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sql/date_literals.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "testing/crash.h"
#include "testing/endurance.h"
#include "testing/full_disk.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Geodatabase::tables_test {

using Common::Date_time;
using testing::ElementsAre;
using Ids = Table::Ids;
using Finding = Table::Field_error::Error_code;

// The spatial index is what between() searches, and GlobalID is what Parent refers to in
// create_tree. With `tracked` the same rows are kept with change tracking, and several tests run
// both ways and expect the same answers.
Table_definition places(const std::string& name, bool tracked) {
    Table_definition table;
    table.set_name(name);
    table.add_field({"Id", Value_type::object_id});
    table.add_field({"GlobalID", Value_type::global_id});
    table.add_field({"Size", Value_type::int32});
    table.add_field({"Parent", Value_type::guid});
    table.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POINT, Geometry::Spatial_reference::WGS_1984});
    table.add_index({"", Index_definition::Index_type::spatial, "Shape"});
    table.set_change_tracked(tracked);
    return table;
}

// Callers may pass a database whose last pointer ends with the same statement, so they rely on the
// returned table to keep its database alive.
std::shared_ptr<Table> create(Database& database, Table_definition definition) {
    return database.create(definition);
}

// Rows may have children in their own table, which go with them, and attachments.
std::shared_ptr<Table> create_tree(Database& database, bool tracked) {
    // The space, the apostrophe and the double quotes make any statement fail that puts the name
    // in without quoting it.
    Table_definition definition = places("Tree's \"A\"", tracked);
    definition.enable_attachments();
    definition.add_field({"rowid", Value_type::string}); // hides SQLite's own
    const auto table = database.create(definition);
    Relationship_class_definition children;
    children.set_name("children");
    children.set_origin_table(definition.get_name());
    children.set_destination_table(definition.get_name());
    // Parent holds the GlobalID of another row of the same table, as origin and destination are
    // one. Being composite, the relationship makes children go with their parent, and theirs with
    // them.
    children.set_origin_foreign_key("Parent");
    children.set_composite(true);
    database.create(children);
    return table;
}

// The point repeats the size as its x, so place(4) lies at (4, 1) and is found by between(3, 5).
Row_values place(int size) {
    return {{"Size", size}, {"Shape", std::make_shared<Geometry::Point>(size, 1)}};
}

// Reads the cursor from where it stands to its end. The ids are sorted because the queries here
// ask for no order, and the tests compare whole lists.
Ids ids_of(Cursor rows) {
    Ids ids;
    while (rows.next())
        ids.push_back(rows.get_id());
    std::ranges::sort(ids);
    return ids;
}

// The cursor comes back already on its row, so callers read values from it without calling next().
// A missing row is reported here, but the caller still goes on with the cursor.
Cursor row_of(Table& table, std::int64_t id) {
    Cursor row = table.query({"", "Id = " + std::to_string(id)});
    EXPECT_TRUE(row.next());
    return row;
}

// The box reaches from y = 0 to y = 2, around the y = 1 of all places, so x alone decides.
Query_filter between(double xmin, double xmax) {
    Query_filter filter;
    filter.set_search_envelope(std::make_shared<Geometry::Envelope>(xmin, 0, xmax, 2));
    return filter;
}

TEST(Names, follow_their_rules) {
    // Both names are shorter than 20 and are trimmed all the same. Three small vowels go from the
    // left: the capital O stays, and area_east has lost its three before the underscore, so "east"
    // stays whole.
    EXPECT_EQ(trim_name("Parcel_Owners", 20), "Prcl_Ownrs");
    EXPECT_EQ(trim_name("area_east", 20), "r_east");
    EXPECT_EQ(unqualify("a.b.\"c.d\""), "c.d");
    EXPECT_EQ(read_placeholder(unquote_name(make_placeholder("a b", "c"))), "\"a b\".c");
    // In UTF-8 the last letter takes two bytes. It has to go as a whole, since a cut between them
    // would leave text that is not valid.
    EXPECT_EQ(construct_table_view_name(std::string(123, 'a') + "ä"),
              std::string(123, 'a') + "_evw");
    EXPECT_EQ(to_string(from_string("00112233445566778899aabbccddeeff"), Guid_option::registry),
              "{00112233-4455-6677-8899-AABBCCDDEEFF}");
    // The one real literal is rewritten. The quote after 'Update' also follows the letters "date",
    // but it ends a string; "date" in double quotes is a column, and the last one stands in a
    // comment.
    EXPECT_EQ(
        rewrite_date_literals("s = 'Update' and \"date\" > DATE '2014-01-01' -- date 'x'", false),
        "s = 'Update' and \"date\" > julianday('2014-01-01') -- date 'x'");
    // An F alone, for interiors that do not meet, is also true of shapes far apart, which a search
    // by boxes would miss. The second pattern asks that a boundary meets an interior along a line,
    // so the boxes must meet and the index may be used.
    EXPECT_FALSE(is_spatial_indexable(Spatial_operator::relate, "F********"));
    EXPECT_TRUE(is_spatial_indexable(Spatial_operator::relate, "F**1*****"));
}

TEST(Table, gives_back_every_type_of_value) {
    // Values at which a conversion would show: a negative 16-bit number, one beyond 32 bits, a
    // float that differs from the double 0.1, a time with milliseconds, an empty text that must
    // not turn into null, and a blob that starts with a zero byte.
    const Row_values values{{"a", std::int16_t(-3)},
                            {"b", 70000},
                            {"c", std::int64_t(1) << 40},
                            {"d", Database::create_guid()},
                            {"e", 0.1f},
                            {"f", 0.1},
                            {"g", Date_time::from_string("2014-05-06T07:08:09.250")},
                            {"h", ""},
                            {"i", Blob{0, 255}}};
    Table_definition definition;
    definition.set_name("all");
    for (const auto& [name, value] : values)
        definition.add_field({name, value.get_type()});
    const auto table = Database::create_memory_database()->create(definition);
    // A row of nulls comes first, so the search by date below has a row to pass over.
    table->insert({{"a", Row_value()}});
    table->insert(values);

    Cursor row = table->query({"", "g = date '2014-05-06 07:08:09.250'"});
    ASSERT_TRUE(row.next());
    for (const auto& [name, value] : values)
        EXPECT_TRUE(Row_value(row[name]) == value) << name;
    // Types are not widened: "b" is a 32-bit field and cannot be read as 64-bit, though 70000
    // would fit. Likewise the int 1 is refused below for the 16-bit field "a". The capital B shows
    // that names are found in either case.
    EXPECT_THROW(Row_value(row["B"]).as<std::int64_t>(), Common::Sqlite_mismatch_exception);
    EXPECT_THROW(table->insert({{"a", 1}}), Data_type_mismatch_exception);
    EXPECT_THROW(table->insert({{"z", 1}}), Field_not_found_exception);
    EXPECT_THROW(table->query({"", "1; drop table \"all\""}), Multiple_sql_statements_exception);
    // A condition may not reach functions that change the database. This one is also stepped with
    // next(), so the refusal may come while the statement is prepared or while it runs.
    EXPECT_THROW(table->query({"", "exists (select * from pragma_optimize(2))"}).next(),
                 Common::Sqlite_exception);
    EXPECT_THROW(table->query({"", "DropGeometryMetadata(null, 'all')"}), Common::Sqlite_exception);
}

TEST(Table, keeps_an_outline_from_an_unfinished_sketch) {
    Table_definition zones;
    zones.set_name("zones");
    zones.add_field({"Id", Value_type::object_id});
    zones.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POLYGON, Geometry::Spatial_reference::WGS_1984});
    const auto table = create(*Database::create_memory_database(), zones);
    const auto ring = [](const std::vector<Geometry::Point_2D>& corners) {
        const auto shape = std::make_shared<Geometry::Polygon>();
        shape->add_path(corners);
        return Row_values{{"Shape", shape}};
    };
    const std::int64_t id = table->insert(ring({{0, 0}, {0, 1}, {1, 0}}));
    // One corner and two corners enclose no area, so neither makes a polygon. After each refusal
    // the stored triangle must still be there and not have given way to an empty shape.
    for (const Row_values& sketch : {ring({{5, 5}}), ring({{5, 5}, {6, 5}})}) {
        EXPECT_THROW(table->update(id, sketch), Common::Invalid_argument_exception);
        EXPECT_THROW(table->insert(sketch), Common::Invalid_argument_exception);
        EXPECT_FALSE(row_of(*table, id)["Shape"].get_geometry()->is_empty());
        EXPECT_GT(table->insert(sketch, true), 0); // as a service has it
    }
}

TEST(Table, counts_the_limit_after_the_exact_test) {
    const auto table = create(*Database::create_memory_database(), places("p", true));
    for (int size = 1; size <= 9; ++size)
        table->insert(place(size));
    // The upper edge runs from (0, 0) to (9, 2), so it reaches y = 1 at x = 4.5. The box around
    // the wedge holds all nine points, though. Were the limit of 2 counted on hits of the index,
    // rows 1 and 2 would use it up and then fail the exact test.
    const auto wedge = std::make_shared<Geometry::Polygon>(); // meets y = 1 from x = 4.5 on
    wedge->add_path(std::vector<Geometry::Point_2D>{{0, 0}, {9, 2}, {9, 0}});
    // Neither Id nor Shape is among the fields asked for, yet the exact test needs the shape and
    // ids_of needs the id.
    Query_filter filter("Size", "");
    filter.set_intersects(wedge);
    filter.set_limit(2);
    EXPECT_THAT(ids_of(table->query(filter)), ElementsAre(5, 6));

    Query_filter boxes;
    boxes.set_search_envelopes({{0, 0, 1.5, 2}, {7.5, 0, 8.5, 2}});
    // The boxes remain in the degrees of the table, and the output alone is projected. One degree
    // of longitude at x = 1 becomes 111319.49 metres.
    boxes.set_output_spatial_reference(Geometry::Spatial_reference::create(3857));
    EXPECT_THAT(ids_of(table->query(boxes)), ElementsAre(1, 8));
    Cursor first = table->query(boxes);
    first.next();
    EXPECT_NEAR(first["shape"].get_geometry()->get_envelope_2D().xmin, 111319.49, 0.01);
}

TEST(Table, keeps_the_rules_of_its_service_and_domains) {
    const auto database = Database::create_memory_database();
    Range_domain small("small", Value_type::int32);
    small.set_max_value(5);
    database->create(small);
    Table_definition definition = places("p", true);
    Field_definition size = definition.get_field("Size");
    size.set_domain("small");
    definition.alter_field(size);
    definition.enable_editor_tracking();
    // The rules are stored before the table is created, and under 'P' while the table is called
    // "p", so they have to be found whatever the case.
    database->execute_sql_(R"(create table GDB_ServiceItems(DatasetName, ItemId, ItemInfo);
        insert into GDB_ServiceItems values ('P', 0, '{"allowGeometryUpdates": false,
        "ownershipBasedAccessControlForFeatures": {"allowOthersToUpdate": false, "allowOthersToDelete": false}}'))");
    const auto table = database->create(definition);
    // A null in Parent is fine and gives no finding. The others come in the order of the values: 6
    // is above the domain's 5, 1 is no geometry, and x is not a field. "size" is reported by the
    // name it has in the table.
    EXPECT_THAT(
        table->validate_for_insert({{"size", 6}, {"Parent", Row_value()}, {"Shape", 1}, {"x", 1}}),
        ElementsAre(Table::Field_error("Size", Finding::invalid_value),
                    Table::Field_error("Shape", Finding::type_mismatch),
                    Table::Field_error("x", Finding::unknown_field)));

    // Inserted before a user is set, this row has an empty creator. Others may change it, while
    // the row of ann is closed to bob.
    const auto anybodys = table->insert(place(1));
    database->set_user("ann");
    const auto anns = table->insert(place(2));
    database->set_user("bob");
    EXPECT_THROW(table->update(anns, place(3)), Access_control_denied);
    EXPECT_THROW(table->update(anybodys, {{"Id", anns}}), Cannot_update_field_type_exception);
    // One forbidden row refuses the whole call. The update that follows needs the other row, which
    // shows that it was not deleted on the way.
    EXPECT_THROW(table->delete_rows({anybodys, anns}), Access_control_denied);
    // The service forbids changes of geometry. That does not refuse the edit: the shape is left
    // out, so the point stays at x = 1 while bob is noted as the last editor.
    table->update(anybodys, place(3));
    const Cursor row = row_of(*table, anybodys);
    EXPECT_EQ(row["created_user"].as<std::string>(), "");
    EXPECT_EQ(row["last_edited_user"].as<std::string>(), "bob");
    EXPECT_NEAR(row["Shape"].get_geometry()->get_envelope_2D().xmin, 1, 1e-6);
}

TEST(Table, follows_changes_of_its_schema_and_their_rollback) {
    const auto database = Database::create_memory_database();
    const auto table = create_tree(*database, false);
    const std::string old_name = table->describe().get_name();
    const auto id = table->insert(place(4));
    Attachment photo;
    photo.set_data({1, 2});
    row_of(*table, id).add_attachment(photo);
    auto views = database->create_geometry_collection_views(old_name);
    EXPECT_THAT(ids_of(views[0]->query(between(3, 5))), ElementsAre(id));
    EXPECT_EQ(views[3]->get_row_count(), 0);

    // The first round is aborted and must leave the old name and fields, so the second can make
    // the same change again from the start and commit it.
    for (const bool keep : {false, true}) {
        const auto transaction = database->start_transaction();
        Table_definition changed = table->describe();
        // The old field gives up its name and a new field of text takes it. If the table went on
        // with columns remembered from before, "Size" would read 4 instead of null after the
        // commit, or "Girth" would not be found.
        Field_definition size = changed.get_field("Size");
        size.set_name("Girth");
        changed.alter_field(size);
        changed.add_field({"Size", Value_type::string});
        changed.set_name("new");
        changed.set_change_tracked(true);
        database->update(changed);
        keep ? transaction->commit() : transaction->abort();

        // The table opened by name is the very object held since before the change, so it must
        // have followed the rename or the rollback itself. "NEW" is found as "new".
        EXPECT_EQ(database->open<Table>(keep ? "NEW" : old_name), table);
        EXPECT_THAT(ids_of(table->query(between(3, 5))), ElementsAre(id));
        const Cursor row = row_of(*table, id);
        EXPECT_EQ(row[keep ? "Girth" : "Size"].as<int>(), 4);
        EXPECT_EQ(row["Size"].is_null(), keep);
        EXPECT_EQ(row.get_attachments().at(0).get_data(), (Blob{1, 2}));
    }
    // The table of the attachments goes, too, or the list would not be empty. The object held here
    // outlives its table and answers with an exception from then on.
    database->delete_item<Table>("new");
    EXPECT_THAT(database->list(Item_type::table), testing::IsEmpty());
    EXPECT_THROW(table->query(), Common::Illegal_state_exception);
}

TEST(Table, answers_each_search_anew_and_lets_others_write_after_it) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    const auto database = Database::create_database(path, Create_option::fail_existing);
    const auto table = create(*database, places("p", false));
    const Ids ids{table->insert(place(1)), table->insert(place(2)), table->insert(place(3))};
    const auto among = [](Ids listed) {
        // The "or" has to be bracketed when the list of ids is joined to it. Otherwise "Size = 1"
        // would hold without regard to the list, and the row of size 1 would turn up in a search
        // among the other two.
        Query_filter filter("", "Size = 1 or Size = 2");
        filter.set_ids(std::move(listed));
        return filter;
    };
    {
        // This search is left open while the same one runs with other bounds. If they shared one
        // statement, the later bounds would move or end this cursor, and the last next() of the
        // block would fail.
        Cursor unfinished = table->query(between(0.5, 3.5));
        ASSERT_TRUE(unfinished.next());
        EXPECT_THAT(ids_of(table->query(between(1.5, 2.5))), ElementsAre(ids[1]));
        EXPECT_THAT(ids_of(table->query(between(2.5, 3.5))), ElementsAre(ids[2]));
        // Not read until another list has been searched, so it must have kept its own ids.
        Cursor listed = table->query(among({ids[1], ids[2]}));
        EXPECT_THAT(ids_of(table->query(among({ids[0], 99}))), ElementsAre(ids[0]));
        EXPECT_THAT(ids_of(std::move(listed)), ElementsAre(ids[1]));
        EXPECT_TRUE(unfinished.next());
    }
    // The write goes through a connection of its own, and gets through if the finished cursors
    // have let go of their locks. join() makes sure that it is done before the next search, which
    // must see the new row.
    std::jthread([&] { Database::open_database(path)->open<Table>("p")->insert(place(2)); }).join();
    EXPECT_EQ(ids_of(table->query(between(1.5, 2.5))).size(), 2u);

    Table_definition wider = table->describe();
    wider.add_field({"Girth", Value_type::int32});
    database->update(wider);
    // The same search ran before the field was added, so an answer from a remembered statement
    // would lack the column.
    EXPECT_NO_THROW(table->query(between(1.5, 2.5))["Girth"]);
}

TEST(Database, is_one_object_for_a_file_and_a_thread) {
    const Testing::Temporary_folder folder;
    const auto first =
        Database::create_database(folder.file("A.gdb"), Create_option::fail_existing);
    // Another spelling of the same path gives the same object. The next line needs a file system
    // that tells A.gdb from a.gdb, as the two are expected to be different files.
    EXPECT_EQ(Database::open_database(folder.file("./A.gdb")), first);
    EXPECT_NE(Database::create_database(folder.file("a.gdb"), Create_option::keep_existing), first);
    std::jthread([&] { EXPECT_NE(Database::open_database(folder.file("A.gdb")), first); }).join();
    const auto table = create(*first, places("p", false));
    // The former object is still held here, but the path now leads to the new one. A table of the
    // former must refuse to write, or its row would go to a file that has been replaced.
    const auto second =
        Database::create_database(folder.file("A.gdb"), Create_option::replace_existing);
    EXPECT_EQ(Database::open_database(folder.file("A.gdb")), second);
    EXPECT_THROW(table->insert(place(1)), Common::Sqlite_misuse_exception);
}

// A Model_row is a row as plain values.
struct Model_row {
    int size = 0;
    // The id of the parent, or 0 for none, where the table itself stores a GlobalID.
    std::int64_t parent = 0;
    // Kept sorted on both sides, so that == does not depend on the order in which attachments are
    // read.
    std::vector<Blob> attachments{};
    bool operator==(const Model_row&) const = default;
};
using Model = std::map<std::int64_t, Model_row>;

Model read_model(Table& table) {
    Model model;
    std::map<Guid, std::int64_t> ids;
    // Read by rising id, so a parent comes before its children: a child is inserted later and gets
    // a higher id. Otherwise ids.at() would throw for a parent not yet seen.
    for (Cursor rows = table.query({"", "", "Id"}); rows.next();) {
        ids[rows.get_global_id()] = rows.get_id();
        Model_row& row = model[rows.get_id()];
        row.size = rows["Size"].as<int>();
        row.parent = rows["Parent"].is_null() ? 0 : ids.at(rows["Parent"].as<Guid>());
        for (const Attachment& attachment : rows.get_attachments())
            row.attachments.push_back(attachment.get_data());
        std::ranges::sort(row.attachments);
    }
    return model;
}

void edit_at_random(Table& table, Model& model, std::mt19937& random) {
    const int size = random() % 50;
    // Of nine choices, two insert a row, two a child, two update, one attaches and two delete. An
    // empty model leaves nothing to pick from, so it gets choice 0, an insert.
    const int choice = model.empty() ? 0 : random() % 9;
    const auto id = model.empty() ? 0 : std::next(model.begin(), random() % model.size())->first;
    if (choice < 2) {
        model[table.insert(place(size))] = {size};
    } else if (choice < 4) {
        Row_values child = place(size);
        child["Parent"] = row_of(table, id).get_global_id();
        model[table.insert(child)] = {size, id};
    } else if (choice < 6) {
        table.update(id, place(size));
        // The size alone changes. The values of place() have no Parent, so the row keeps the one
        // it had.
        model[id].size = size;
    } else if (choice < 7) {
        Attachment photo;
        // As many bytes as the size says, so a size of 0 makes an empty attachment.
        photo.set_data(Blob(size, 7));
        row_of(table, id).add_attachment(photo);
        model[id].attachments.push_back(photo.get_data());
        std::ranges::sort(model[id].attachments);
    } else {
        table.delete_rows({id});
        model.erase(id);
        // One pass finds all descendants, as the map goes by rising id and children have higher
        // ids than their parents. With 3 deleted, its child 5 goes first, and then 8, a child of
        // 5, finds its parent gone.
        std::erase_if(model, [&](auto& row) {
            return row.second.parent && !model.contains(row.second.parent);
        });
    }
}

TEST(Table, agrees_with_a_plain_model) {
    for (const bool tracked : {false, true}) {
        const Testing::Temporary_folder folder;
        auto table = create_tree(
            *Database::create_database(folder.file("a"), Create_option::fail_existing), tracked);
        const std::string name = table->describe().get_name();
        // The same seed for both kinds of table repeats the same draws, and a failure can be
        // repeated as well.
        std::mt19937 random(1);
        Model model;
        for (int round = 0; round < 60 * Testing::endurance(); ++round) {
            const auto database = table->get_database();
            const auto outer = database->start_transaction();
            for (int part = 0; part < 4; ++part) {
                // One part in four is never committed, and its end of scope undoes it inside the
                // outer transaction, which goes on. The model takes over `changed` on commit
                // alone, so five edits count together or not at all.
                const auto inner = database->start_transaction();
                Model changed = model;
                for (int edit = 0; edit < 5; ++edit)
                    edit_at_random(*table, changed, random);
                if (random() % 4 != 0) {
                    inner->commit();
                    model = changed;
                }
            }
            outer->commit();
            // Closing and opening again makes the checks read what the file holds, and not what
            // the objects remember. This happens in round 0, too.
            if (round % 10 == 0) {
                Database::close(database);
                table = Database::open_database(folder.file("a"))->open<Table>(name);
            }

            ASSERT_TRUE(read_model(*table) == model) << round;
            Ids near;
            std::int64_t attachments = 0;
            for (const auto& [id, row] : model) {
                attachments += std::ssize(row.attachments);
                if (row.size >= 10 && row.size <= 20)
                    near.push_back(id);
                // The margin of 1e-6 allows for rounding of stored coordinates. The extent has to
                // hold each row, but may be larger.
                ASSERT_TRUE(
                    table->get_extent()->get_box().get_inflated(1e-6, 1e-6).contains(row.size, 1));
            }
            ASSERT_EQ(ids_of(table->query(between(9.5, 20.5))), near);
            // Counting the attachments' own table finds those left behind by deleted rows, which
            // read_model would never meet.
            ASSERT_EQ(table->get_database()
                          ->open<Table>(table->get_attachment_table_name())
                          ->get_row_count(),
                      attachments);
        }
    }
}

// The index holds the path from one edge of the world to the other as a box that spans all between.
TEST(Table, is_searched_all_round_the_world) {
    const auto database = Database::create_memory_database();
    Table_definition lines;
    lines.set_name("lines");
    lines.add_field({"Id", Value_type::object_id});
    lines.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POLYLINE, Geometry::Spatial_reference::WGS_1984});
    lines.add_index({"", Index_definition::Index_type::spatial, "Shape"});
    const auto table = create(*database, lines);
    // Rows 1 to 3. The second crosses the 180th meridian: its box in the index runs from -179 to
    // 179, while the line itself covers two degrees.
    for (const auto& [from, to] : {std::pair(9, 11), {179, -179}, {-178, -176}}) {
        const auto line = std::make_shared<Geometry::Polyline>();
        line->start_path(Geometry::Point(from, -0.5));
        line->line_to(Geometry::Point(to, 0.5));
        table->insert({{"Shape", line}});
    }
    const auto find = [&](double xmin, double xmax, double ymin = -1) {
        Query_filter filter;
        filter.set_intersects(std::make_shared<Geometry::Envelope>(xmin, ymin, xmax, 2));
        return ids_of(table->query(filter));
    };
    for (const int turn : {-360, 0, 360}) {
        EXPECT_THAT(find(10 + turn, 20 + turn), ElementsAre(1));
        EXPECT_THAT(find(179.5 + turn, 179.8 + turn), ElementsAre(2));
        EXPECT_THAT(find(-179.5 + turn, -177 + turn), ElementsAre(2, 3));
        EXPECT_THAT(find(20 + turn, 30 + turn), ElementsAre());
        EXPECT_THAT(find(-180 + turn, 180 + turn, 1), ElementsAre());
    }

    Query_filter filter;
    filter.set_search_envelopes({{10, -1, 20, 1}, {10, 1, 20, 2}, Geometry::Envelope()});
    EXPECT_THAT(ids_of(table->query(filter)), ElementsAre(1, 2));
    // With nothing but an empty envelope the answer is no row, not all of them as without a
    // filter.
    filter.set_search_envelopes({Geometry::Envelope()});
    EXPECT_THAT(ids_of(table->query(filter)), ElementsAre());
}

// The text of everything that is stored, but for times and random ids.
std::string state_of(const std::string& path) {
    const auto database = Database::open_database(path);
    std::string state;
    for (const std::string& name : database->list(Item_type::table)) {
        const auto table = database->open<Table>(name);
        // The rows are counted twice, in the table and through the index. If a change reached one
        // without the other, the text would match neither the old state nor the new.
        state += name + std::to_string(table->describe().get_fields().size()) + ':' +
                 std::to_string(table->get_row_count()) + ':' +
                 std::to_string(ids_of(table->query(between(0, 99))).size()) + ' ';
    }
    Cursor check = database->query("pragma integrity_check");
    check.next();
    return state + check[0].as<std::string>();
}

TEST(Database, keeps_the_old_or_the_new_state_when_killed_or_full) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    {
        const auto database = Database::create_database(path, Create_option::fail_existing);
        const auto table = create_tree(*database, true);
        Attachment photo;
        row_of(*table, table->insert(place(1))).add_attachment(photo);
        create(*database, places("plain", false))->insert(place(1));
    }
    // Read after the block above has let go of its database, so that the bytes are those of a
    // closed file. Each trial below starts from them.
    const std::string bytes = Testing::read_file(path);
    const std::string before = state_of(path);
    const auto tree = [&] { return Database::open_database(path)->open<Table>("Tree's \"A\""); };
    const std::function<void()> changes[] = {
        [&] { tree()->insert(place(2)); }, [&] { tree()->delete_rows({1}); },
        [&] {
            const auto database = Database::open_database(path);
            const auto table = database->open<Table>("plain");
            const auto transaction = database->start_transaction();
            // The remainder keeps x from 0 to 89, inside the window in which state_of counts.
            for (int size = 1; size <= 1200; ++size)
                table->insert(place(size % 90));
            transaction->commit();
        },
        [&] {
            const auto database = Database::open_database(path);
            Table_definition changed = database->describe<Table>("plain");
            changed.delete_field("Size");
            database->update(changed);
        }};
    const int stride = Testing::endurance() > 1 ? 1 : 31;
    for (const auto& change : changes) {
        const auto restore = [&] { Sqlite::delete_if_exists(path), folder.write("a", bytes); };
        restore();
        change();
        // An undisturbed run gives the new state to compare with. If it looked like the old one,
        // the checks below could not tell them apart.
        const std::string after = state_of(path);
        ASSERT_NE(after, before);
        // Each trial starts from the saved bytes and dies one stride later, until a run ends
        // before its step is reached. After a crash both states are right, since the commit may
        // just have been made.
        for (int step = 0; restore(), crashAtStep(step, change); step += stride)
            ASSERT_THAT(state_of(path), testing::AnyOf(before, after)) << step;
        // Unlike after a crash, the process lives to tell: a change that threw must have left the
        // old state, and one that returned must have left the new. The loop ends with the first
        // run that has enough room.
        for (int writes = 0, failed = true; failed; writes += stride) {
            restore();
            try {
                const Testing::Full_disk disk(writes);
                change();
                failed = false;
            } catch (const Common::Sqlite_exception&) {
            }
            ASSERT_EQ(state_of(path), failed ? before : after) << writes;
        }
    }
}

TEST(Database, leaves_no_file_for_whose_creation_the_disk_had_no_room) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    bool failed = true;
    for (int writes = 0; failed; ++writes) {
        try {
            const Testing::Full_disk disk(writes);
            Database::close(Database::create_database(path, Create_option::fail_existing));
            failed = false;
        } catch (const Common::Sqlite_exception&) {
        }
        // Creation either returned and the file is there, or threw and left none.
        ASSERT_EQ(Sqlite::database_exists(path), !failed) << writes;
        // With no write allowed, creation must fail. Success at 0 would mean that the full disk
        // had no effect and the test proved nothing.
        ASSERT_TRUE(failed || writes > 0);
    }
}

TEST(Transaction, stores_nothing_more_once_sqlite_has_rolled_it_back) {
    const auto database = Database::create_memory_database();
    const auto table = create(*database, places("p", true));
    const auto transaction = database->start_transaction();
    table->insert(place(1));
    // Ends the transaction beneath the object that stands for it, as SQLite itself may do after
    // some errors. From here a plain insert would be committed by itself, so the insert and the
    // commit below have to throw until abort() has cleared the state.
    database->get_connection_().connection().execute("rollback");
    EXPECT_THROW(table->insert(place(2)), Common::Sqlite_abort_exception);
    EXPECT_THROW(transaction->commit(), Common::Sqlite_abort_exception);
    transaction->abort();
    table->insert(place(3));
    // The row of size 1 went with the rollback, and the one of size 2 was refused. The extent must
    // have forgotten the first, too, and so starts at 3.
    EXPECT_EQ(table->get_row_count(), 1);
    EXPECT_NEAR(table->get_extent()->get_box().xmin, 3, 1e-6);
}

TEST(Table, has_the_extent_of_its_rows_also_after_some_have_gone) {
    for (const bool tracked : {false, true}) {
        const auto database = Database::create_memory_database();
        const auto table = create(*database, places("p", tracked));
        // Opens the table by name for each answer, and rounds away the small differences of stored
        // coordinates.
        const auto extent = [&] {
            const auto box = database->open<Table>("p")->get_extent()->get_box();
            return std::pair(std::round(box.xmin), std::round(box.xmax));
        };
        table->insert(place(1));
        table->insert(place(2));
        // Alone at the right edge, so moving it to 50 and then deleting it must draw the extent
        // in, at last to the 2 of its neighbour.
        const std::int64_t misplaced = table->insert(place(90));
        EXPECT_EQ(extent(), std::pair(1.0, 90.0));
        table->update(misplaced, place(50));
        EXPECT_EQ(extent(), std::pair(1.0, 50.0));
        table->delete_rows({misplaced});
        EXPECT_EQ(extent(), std::pair(1.0, 2.0));

        // That of a large table is found once somebody asks.
        const auto transaction = database->start_transaction();
        for (int i = 0; i < 1100; ++i)
            table->insert(place(3));
        const std::int64_t far = table->insert(place(80));
        table->delete_rows({far});
        // Comes after the delete, so that the extent out of date is not simply widened by the new
        // point and then taken for right: 80 would remain instead of 4.
        table->insert(place(4));
        transaction->commit();
        EXPECT_EQ(extent(), std::pair(1.0, 4.0));
    }
}

// Of many rows in a transaction, the index, the extent and the next id are written together.
TEST(Transaction, keeps_everything_about_many_new_rows_in_step) {
    // Spreads neighbours over the index: sizes 1, 2 and 5 lie at 37.1, 74.1 and 6.1. As 37 and 179
    // have no common factor, any 179 sizes in a row take each remainder from 0 to 178 once, and
    // the largest x is 178.1.
    const auto scattered = [](int size) {
        return Row_values{{"Size", size},
                          {"Shape", std::make_shared<Geometry::Point>(size * 37 % 179 + 0.1, 1)}};
    };
    for (const bool tracked : {false, true}) {
        const auto database = Database::create_memory_database();
        const auto table = create(*database, places("p", tracked));
        Sqlite_rs::Connection& sql = database->get_connection_().connection();
        int size = 0;
        // Returns the last id. `size` goes on counting over all calls, those later undone
        // included.
        const auto insert = [&](int count) {
            std::int64_t last = 0;
            while (count-- > 0)
                last = table->insert(scattered(++size));
            return last;
        };
        const auto check = [&](int rows) {
            // Asks SQLite directly, past the table's own methods. Whatever has been put off for
            // the index must therefore be written before this statement runs.
            Sqlite_rs::Statement index =
                sql.query("select rtreecheck(name), (select count(*) from p) from sqlite_master "
                          "where sql like '%using rtree(%'");
            ASSERT_TRUE(index.step());
            EXPECT_EQ(index[0].text(), "ok");
            EXPECT_EQ(index[1].integer(), rows);
            EXPECT_EQ(std::ssize(ids_of(table->query(between(-1, 180)))), rows);
            Ids near;
            for (Cursor row = table->query(); row.next();) {
                // The same rows picked without the index: a remainder of 19 lies at 19.1, inside
                // the window that ends at 19.5, and 20 lies at 20.1, outside.
                if (row["Size"].as<int>() * 37 % 179 < 20)
                    near.push_back(row.get_id());
            }
            std::ranges::sort(near);
            EXPECT_EQ(ids_of(table->query(between(0, 19.5))), near);
        };

        const auto outer = database->start_transaction();
        EXPECT_EQ(insert(3000), 3000);
        check(3000); // also for a connection that was asked for before
        insert(40);
        {
            // The abort has to take back these 2000 and leave the 40 before them, whether or not
            // their index entries had been written by then: 3000 + 40 = 3040.
            const auto undone = database->start_transaction();
            insert(2000);
            undone->abort();
        }
        check(3040);
        insert(30);
        // Id 3001 belongs to the first of the 40 rows. The failed insert must leave no entry in
        // the index for its point at x = 5, and the transaction goes on after it.
        EXPECT_THROW(
            table->insert({{"Id", 3001}, {"Shape", std::make_shared<Geometry::Point>(5, 1)}}, true),
            Common::Sqlite_exception);
        Cursor reader = table->query(between(0, 30));
        ASSERT_TRUE(reader.next());
        insert(4000); // while somebody reads the index
        outer->commit();
        // Reads the search to its end after the commit, which it must survive. The rows now are
        // 3040 + 30 + 4000 = 7070.
        while (reader.next()) {
        }
        check(7070);
        const std::int64_t next = insert(1);
        EXPECT_EQ(std::ssize(ids_of(table->query({"", "Id = " + std::to_string(next)}))), 1);
        EXPECT_NEAR(table->get_extent()->get_box().xmax, 178.1, 1e-6);
        // A trigger that deletes rows as they are inserted. The three of size -1 below are gone
        // again at once, and the index must not keep their points, which the check would find from
        // x = -1 on. The count is 7070 + 1 + 20 = 7091.
        sql.run("create trigger own after insert on p begin delete from p where Size = -1; end");
        const auto again = database->start_transaction();
        insert(20);
        for (int i = 0; i < 3; ++i)
            table->insert(place(-1));
        again->commit();
        if (!tracked)
            check(7091);
    }
}

TEST(Transaction, undoes_a_nested_change_of_megabytes) {
    const auto database = Database::create_temp_database("");
    const auto outer = database->start_transaction();
    // 3000 rows of 1000 characters make about three megabytes, all of it overwritten by the
    // update. The padded text turns back into its number by + 0, so a row that was not restored
    // shows as different from i.
    database->execute_sql_(
        "create table t as with recursive n(i) as (values (1) union all "
        "select i + 1 from n limit 3000) select i, printf('%1000d', i) as text from n");
    const auto inner = database->start_transaction();
    database->execute_sql_("update t set text = printf('%1000d', 0)");
    inner->abort();
    EXPECT_FALSE(database->query("select 1 from t where i <> text + 0").next());
}

TEST(Cursor, does_not_keep_its_own_connection_from_writing) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    const auto database = Database::create_database(path, Create_option::fail_existing);
    // With a log, other connections can write while a cursor reads, which the first of the writes
    // below needs.
    database->execute_sql_("PRAGMA journal_mode = WAL; PRAGMA synchronous = OFF");
    const auto table = create_tree(*database, true);
    const Ids ids{table->insert(place(1)), table->insert(place(2)), table->insert(place(3))};
    create(*database, places("other", false));

    const std::function<void(Cursor&)> writes[] = {
        [&](Cursor& row) { // on a state of the file that is no longer the latest
            // After this commit the cursor reads an older state of the file. SQLite does not let a
            // connection write on top of such a state, yet the attachment has to be stored.
            std::jthread([&] {
                Database::open_database(path)->open<Table>("other")->insert(place(1));
            }).join();
            Attachment photo;
            row.add_attachment(photo);
        },
        [&](Cursor& row) {
            table->update(row.get_id(), {{"Parent", Row_value()}});
        },
        [&](Cursor&) { database->trim_history(); },
        [&](Cursor&) {
            Table_definition other = places("other", false);
            database->create(other, Create_option::replace_existing);
        }};
    for (const auto& write : writes) {
        Cursor rows = table->query();
        // The second run repeats the writes after reset(), which must start the cursor from the
        // first row again.
        for (int run = 0; run < 2; ++run, rows.reset()) {
            Ids seen;
            // A write that set the cursor back would make it run for ever, so it stops at nine
            // rows where three are expected.
            while (seen.size() < 9 && rows.next()) {
                write(rows);
                seen.push_back(rows.get_id());
                // Checked after the write: the cursor must still stand on its row, with values and
                // shape intact. The rows come in the order of their sizes 1, 2 and 3.
                EXPECT_EQ(rows["Size"].as<int>(), std::ssize(seen));
                EXPECT_NEAR(rows["Shape"].get_geometry()->get_envelope_2D().xmin, seen.size(),
                            1e-6);
            }
            EXPECT_EQ(seen, ids) << &write - writes;
        }
    }
    // One attachment from each of the two runs of the first write.
    EXPECT_EQ(row_of(*table, ids[2]).get_attachments().size(), 2u);
}

TEST(Database, leaves_no_log_when_two_threads_close_it_at_once) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    Database::create_database(path, Create_option::fail_existing);
    for (int round = 0; round < 20; ++round) {
        const auto own = Database::open_database(path);
        own->execute_sql_("PRAGMA synchronous = OFF; PRAGMA journal_mode = WAL");
        own->set_user(std::to_string(round));
        std::atomic<int> ready = 0;
        const auto close = [&](const std::shared_ptr<Database>& database) {
            // Each thread reports itself and spins until both have, so that the two calls of
            // close() fall together as nearly as possible.
            for (++ready; ready < 2;)
                std::this_thread::yield();
            Database::close(database);
        };
        std::jthread other([&] { close(Database::open_database(path)); });
        close(own);
        other.join();
        ASSERT_FALSE(Sqlite::database_exists(path + "-wal"));
        constexpr int write_version = 18; // in the header: 2 with a log
        // A 1 means that the file has gone back to working without a log, so it is complete by
        // itself and can be copied as one file.
        ASSERT_EQ(Testing::read_file(path)[write_version], 1);
    }
}

TEST(Database, closing_a_replaced_file_leaves_the_new_ones_log) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    const auto open_with_log = [&] {
        auto database = Database::open_database(path);
        database->execute_sql_("PRAGMA journal_mode = WAL");
        database->set_user("me");
        create(*database, places("p", false));
        return database;
    };
    Database::create_database(path, Create_option::fail_existing);
    auto former = open_with_log();
    // Removes the files while `former` still has them open, which needs a system that allows it.
    // The path is then free for a new database, and `former` goes on with files that no longer
    // have a name.
    for (const char* ending : {"", "-wal", "-shm"})
        std::filesystem::remove(path + ending);
    Database::create_database(path, Create_option::fail_existing);
    const auto present = open_with_log();
    ASSERT_TRUE(std::filesystem::exists(path + "-wal"));
    // The log of `former` had the same path as that of `present`. Removing it by name on close
    // would take away the new one's, with changes that may not yet be in the main file.
    Database::close(former);
    EXPECT_TRUE(std::filesystem::exists(path + "-wal"));
}

TEST(Database, lets_threads_read_and_edit_at_once) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a");
    const auto table =
        create(*Database::create_database(path, Create_option::fail_existing), places("p", true));
    const auto write = [&] {
        const auto own = Database::open_database(path)->open<Table>("p");
        for (int i = 0; i < 10; ++i) {
            // The two rows of a pair are committed together, and the reader relies on it: an odd
            // number of rows would mean that it had seen half a transaction.
            const auto pair = own->get_database()->start_transaction();
            own->insert(place(i));
            own->insert(place(i));
            pair->commit();
        }
    };
    const auto read = [&] {
        for (int i = 0; i < 30; ++i)
            EXPECT_EQ(
                ids_of(Database::open_database(path)->open<Table>("p")->query(between(-1, 99)))
                        .size() %
                    2,
                0u);
    };
    { std::jthread threads[] = {std::jthread(write), std::jthread(write), std::jthread(read)}; }
    // Two writers with ten pairs each make 40 rows. This table was opened before the threads
    // began, so it must notice what they wrote, the extent up to x = 9 included.
    EXPECT_EQ(table->get_row_count(), 40);
    EXPECT_NEAR(table->get_extent()->get_box().xmax, 9, 1e-6);
}

} // namespace Vorl_runtimecore::Geodatabase::tables_test
