/*
 * Checks relationship classes by linking rows of two small tables through their object ids and
 * reading the linked rows back. Each test runs twice, once with change-tracked tables and once
 * without, on a database of its own. A test usually takes a definition from `owns`, adjusts it,
 * passes it to `create`, links rows through the returned class, and compares what `ids_in`
 * collects from the cursor.
 */
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/tables/relationship_class.h"
#include "core/geometry/model/point.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Cardinality = Relationship_class_definition::Cardinality;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Three owners and four lots, the lot n at (n, 0); the parameter says whether they are tracked.
class Relationships : public testing::TestWithParam<bool> {
protected:
    // Fills the table with rows whose "Size" equals n. The tests rely on the ids of a new table
    // running 1, 2, 3 in the order of insertion, so that lot 3 has the size 3 and lies at (3, 0).
    // "Parent" is not set here; it is the foreign key that `owns` names.
    std::shared_ptr<Table> make_table(const std::string& name, int rows) {
        Table_definition definition;
        definition.set_name(name);
        definition.set_change_tracked(GetParam());
        definition.add_field({"Id", Value_type::object_id});
        definition.add_field({"GlobalID", Value_type::global_id});
        definition.add_field({"Parent", Value_type::guid});
        definition.add_field({"Size", Value_type::int32});
        definition.add_field(
            {"Shape", Geometry::Geometry::GEOMETRY_POINT, Geometry::Spatial_reference::WGS_1984});
        definition.add_index({"", Index_definition::Index_type::spatial, "Shape"});
        const auto table = database->create(definition);
        for (int n = 1; n <= rows; ++n) {
            const auto id = table->insert({{"Shape", std::make_shared<Geometry::Point>(n, 0)}});
            table->update(id, {{"Size", n}}); // so that a tracked row has an old version
        }
        return table;
    }

    // Describes a class from owners to lots. The origin is written in lower case although the
    // table is "Owners", so each use also checks that table names ignore case. "Parent" is a field
    // of both tables, whereas "Child" is in neither.
    static Relationship_class_definition owns(Cardinality cardinality, bool attributed = false) {
        Relationship_class_definition definition;
        definition.set_name("Owns it");
        definition.set_origin_table("owners");
        definition.set_destination_table("Lots");
        definition.set_origin_foreign_key("Parent");
        definition.set_destination_foreign_key("Child");
        definition.set_cardinality(cardinality);
        if (attributed)
            definition.add_field({"Since", Value_type::date});
        return definition;
    }

    std::shared_ptr<Relationship_class> create(Relationship_class_definition definition,
                                               Create_option option = {}) {
        return database->create(definition, option);
    }

    // Reads the cursor to its end and keeps its order, so a caller may use ElementsAre where the
    // order matters and UnorderedElementsAre where it doesn't.
    static std::vector<std::int64_t> ids_in(Cursor rows, const std::string& column = "Id") {
        std::vector<std::int64_t> ids;
        while (rows.next())
            ids.push_back(rows[column].as<std::int64_t>());
        return ids;
    }

    // Must stay ahead of the two tables: members are initialized in the order of their
    // declaration, and make_table already uses the database.
    const std::shared_ptr<Database> database = Database::create_memory_database();
    const std::shared_ptr<Table> owners = make_table("Owners", 3);
    const std::shared_ptr<Table> lots = make_table("Lots", 4);
};

INSTANTIATE_TEST_SUITE_P(Tracked, Relationships, testing::Bool());

TEST_P(Relationships, every_kind_of_class_keeps_its_cardinality) {
    for (const Cardinality cardinality :
         {Cardinality::one_to_one, Cardinality::one_to_many, Cardinality::many_to_many}) {
        for (const bool attributed : {false, true}) {
            // Names the failing combination, since the same checks run for six of them: three
            // cardinalities, each with and without attributes.
            SCOPED_TRACE(testing::Message() << int(cardinality) << attributed);
            const auto link =
                create(owns(cardinality, attributed), Create_option::replace_existing);
            link->create_relationship(1, 3);
            link->create_relationship(2, 3);
            // Lot 3 was linked to owner 1 and then to owner 2. Only many-to-many keeps both; in
            // the other kinds a lot has one owner, so the second call moves it from owner 1 to
            // owner 2 without an error.
            if (cardinality == Cardinality::many_to_many)
                EXPECT_THAT(ids_in(link->get_related(lots, {3})), UnorderedElementsAre(1, 2));
            else
                EXPECT_THAT(ids_in(link->get_related(lots, {3})), ElementsAre(2));

            // Without attributes the pair (1, 1) was never linked, so this checks that deleting an
            // absent relationship does no harm. With attributes the pair (1, 3) still exists for
            // many-to-many, and has already given way to (2, 3) for the other kinds.
            link->delete_relationship(1, attributed ? 3 : 1);
            if (cardinality == Cardinality::one_to_one) {
                // Owner 2 still has lot 3. A second lot for the same owner is refused, unlike a
                // second owner for the same lot, which replaced the first one above.
                EXPECT_THROW(link->create_relationship(2, 4),
                             Relationship_class_one_to_one_exception);
                link->create_relationship(1, 4); // its former relationship does not count
                link->delete_relationship(1, 4);
                // Owner 1 is linked to a fifth lot, which is then deleted. Whatever that
                // relationship leaves behind must not count as the owner's one lot, or the next
                // link to lot 4 would throw.
                const std::int64_t lost = lots->insert({});
                link->create_relationship(1, lost);
                lots->delete_rows({lost});
                link->create_relationship(1, 4);
                link->delete_relationship(1, 4);
            } else {
                link->create_relationship(2, 4);
                // The table may also be given by name, in any case. Owner 3 has no lots, so both
                // results belong to owner 2.
                EXPECT_THAT(ids_in(link->get_related("OWNERS", {2, 3})),
                            UnorderedElementsAre(3, 4));
                link->delete_relationship(2, 4);
            }
            link->delete_relationship(2, 3);
            EXPECT_THAT(ids_in(link->get_related(owners, {2})), IsEmpty());
            // An empty list of ids gives no rows; it does not stand for all rows.
            EXPECT_THAT(ids_in(link->get_related(owners, {})), IsEmpty());
        }
    }
    // The extra lots were deleted again, and neither deleting relationships nor replacing the
    // class has removed a row of the table.
    EXPECT_EQ(lots->get_row_count(), 4);
}

TEST_P(Relationships, a_filter_orders_and_limits_the_related_rows) {
    // One-to-one is left out because owner 1 gets three lots here.
    for (const Cardinality cardinality : {Cardinality::one_to_many, Cardinality::many_to_many}) {
        const auto link = create(owns(cardinality), Create_option::replace_existing);
        for (const std::int64_t lot : {2, 3, 4})
            link->create_relationship(1, lot);

        // The filter names only "Size", yet `ids_in` can still read "Id" from the rows. As each
        // size equals the id, descending sizes give the lots 4, 3, 2.
        Query_filter filter("Size", "Size < 9", "Size desc");
        EXPECT_THAT(ids_in(link->get_related(owners, {1}, filter)), ElementsAre(4, 3, 2));
        filter.set_order_by("Size");
        filter.set_limit(1);
        EXPECT_THAT(ids_in(link->get_related(owners, {1}, filter)), ElementsAre(2));
        // The envelope spans x from 2.5 to 9, so it holds the lots 3 and 4 but not 2. The limit of
        // 1 is still set and has to apply after the spatial condition: applied first, it would
        // pick lot 2 and leave nothing.
        filter.set_intersects(std::make_shared<Geometry::Envelope>(2.5, -1, 9, 1));
        EXPECT_THAT(ids_in(link->get_related(owners, {1}, filter)), ElementsAre(3));
    }
}

TEST_P(Relationships, attributes_come_with_the_related_rows) {
    const auto link = create(owns(Cardinality::many_to_many, true));
    const auto day = Common::Date_time::from_string("2014-05-13");
    // The attribute is given as "since" and later as "Since", as field names ignore case. The
    // empty date is there to be overwritten by the update.
    link->create_relationship(2, 4, {{"since", Common::Date_time()}});
    link->update_attributes(2, 4, {{"Since", day}});
    Cursor row = link->get_related(owners, {2});
    ASSERT_TRUE(row.next());
    EXPECT_EQ(row.get_id(), 4);
    // The class name contains a space, so it has to be quoted when it qualifies a column.
    EXPECT_EQ(row["\"Owns it\".Since"].as<Common::Date_time>(), day);
    EXPECT_EQ(row["Owners.Id"].as<std::int64_t>(), 2);
    // A second row would mean that update_attributes had added a relationship instead of changing
    // the existing one.
    EXPECT_FALSE(row.next());
}

TEST_P(Relationships, a_table_can_be_related_to_itself) {
    Relationship_class_definition definition = owns(Cardinality::one_to_many);
    definition.set_origin_table("Lots");
    // Created first, so that "Lots" takes part in two classes, which the last check expects in the
    // order of their creation.
    create(owns(Cardinality::many_to_many));
    definition.set_name("Contains");
    const auto link = create(definition);
    link->create_relationship(1, 2);
    link->create_relationship(2, 3);
    EXPECT_THAT(ids_in(link->get_related(lots, {1})), ElementsAre(2));
    // With the same table on both sides, a plain "Id" is that of the related row, while "Lots.Id"
    // is that of the row asked about, here 2. The single result also shows that the search runs
    // from origin to destination only: lot 2 leads to lot 3 and not back to lot 1.
    EXPECT_THAT(ids_in(link->get_related(lots, {2}, Query_filter("", "Lots.Size > 0")), "Lots.Id"),
                ElementsAre(2));
    EXPECT_THAT(lots->get_relationship_classes(), ElementsAre("Owns it", "Contains"));
}

TEST_P(Relationships, an_update_reaches_the_table_and_the_open_class) {
    const auto link = create(owns(Cardinality::many_to_many, true));
    link->create_relationship(1, 2);
    Relationship_class_definition definition = link->describe();
    definition.set_name("Holds");
    definition.add_index({"", Index_definition::Index_type::ordinary, "Since"});
    database->update(definition);
    // The rename keeps the open object in use: opening the new name gives the same pointer, and
    // `link` describes the new state.
    EXPECT_EQ(database->open<Relationship_class>("holds"), link);
    EXPECT_FALSE(database->exists_(Item_type::table, "Owns it"));
    // One index was added above and `owns` defines none, so the other two came with the class
    // itself.
    EXPECT_EQ(link->describe().get_indexes().size(), 3u);

    Relationship_class_definition namesake = owns(Cardinality::many_to_many);
    namesake.set_destination_table("Owners");
    EXPECT_NO_THROW(create(namesake)); // although the names of its indexes are taken

    // Described afresh, so that the next update starts from the class as it is now stored.
    definition = link->describe();
    definition.delete_field("Since");
    if (GetParam()) {
        EXPECT_THROW(database->update(definition),
                     Cannot_update_schema_if_change_tracking_exception);
    }
    // Dropping a field is refused while the class is tracked, but passes when the same update
    // turns tracking off. In the untracked run this update turns tracking on instead.
    definition.set_change_tracked(!GetParam());
    database->update(definition);
    EXPECT_FALSE(link->describe().find_field("Since"));
    link->create_relationship(1, 3);
    // Lot 2 was linked before both updates, so the relationships must survive the change of fields
    // and tracking.
    EXPECT_THAT(ids_in(link->get_related(owners, {1})), UnorderedElementsAre(2, 3));
}

TEST_P(Relationships, what_fails_or_is_rolled_back_leaves_the_class_as_it_was) {
    const auto link = create(owns(Cardinality::many_to_many));
    link->create_relationship(1, 2);

    Relationship_class_definition other = owns(Cardinality::many_to_many);
    other.set_origin_primary_key("Missing");
    // The missing key makes the creation fail although replacing is allowed, and the old class
    // with its relationship must still be there, as the last checks of this block show.
    EXPECT_THROW(create(other, Create_option::replace_existing), Field_not_found_exception);
    EXPECT_THROW(create(other, Create_option::keep_existing), Item_already_exists_exception);
    other.set_name("Second");
    // The name "Second" is free, yet the class is refused as already existing. The exception also
    // shows that this is noticed before the missing key.
    EXPECT_THROW(create(other), Item_already_exists_exception);
    EXPECT_EQ(create(link->describe(), Create_option::keep_existing), link);
    EXPECT_THAT(ids_in(link->get_related(owners, {1})), ElementsAre(2));

    database->delete_item<Relationship_class>("owns it");
    // An object that outlives its deleted class throws on use, and the table that bore the class's
    // name is gone too.
    EXPECT_THROW(link->get_related(owners, {1}), Common::Illegal_state_exception);
    EXPECT_FALSE(database->exists_(Item_type::table, "Owns it"));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
