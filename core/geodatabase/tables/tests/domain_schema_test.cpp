/*
 * Checks that domains in an in-memory database stay in step with the table fields that refer to
 * them. The fixture stores two domains and a table that uses them. The tests then edit the local
 * object `uses`, hand it to the database, and look at the result from two sides: the table's
 * description, and `stored`, the object that the first create returned.
 */
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/tables/domain_schema.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

// The table "Lots" uses the domain "Uses" for a field and its subtype, and "Sizes" for another.
class Domains : public testing::Test {
protected:
    Domains() {
        uses.add_code(1, "Field");
        stored = database->create(uses);
        Range_domain sizes("Sizes", Value_type::int32);
        database->create(sizes);

        Table_definition table;
        table.set_name("Lots");
        table.add_field({"Kind", Value_type::int32});
        for (const char* name : {"Uses", "Sizes"}) {
            Field_definition field(name, Value_type::int32);
            field.set_domain(name);
            table.add_field(field);
        }
        table.enable_subtypes("Kind", 1, "One");
        database->create(table);
    }

    std::set<std::string> used() {
        return get_referenced_domains(database->describe<Table>("Lots"));
    }

    const std::shared_ptr<Database> database = Database::create_memory_database();
    Coded_value_domain uses{"Uses", Value_type::int32};
    std::shared_ptr<Coded_value_domain> stored;
};

TEST_F(Domains, fields_follow_a_rename_and_lose_a_deleted_domain) {
    uses.set_name("Uses 2.0");
    uses.add_code(2, "Forest");
    database->update(uses);
    // A std::set iterates in sorted order, so "Sizes" leads here, while the list below still gives
    // the renamed domain first, as it was created first.
    EXPECT_THAT(used(), testing::ElementsAre("Sizes", "Uses 2.0"));
    EXPECT_THAT(database->list(Item_type::domain), testing::ElementsAre("Uses 2.0", "Sizes"));
    // The lookup ignores case and gives the object that create returned, so a holder of that
    // pointer sees the new name and code 2.
    EXPECT_EQ(database->describe<Domain>("uses 2.0"), stored);
    EXPECT_TRUE(stored->is_valid(2));
    EXPECT_THROW(database->describe<Domain>("Uses"), Item_not_found_exception);

    database->delete_item<Domain>("Uses 2.0");
    EXPECT_THAT(used(), testing::ElementsAre("Sizes"));
    EXPECT_THROW(database->describe<Domain>("Uses 2.0"), Item_not_found_exception);
}

TEST_F(Domains, creating_again_keeps_or_replaces) {
    EXPECT_EQ(database->create(uses, Create_option::keep_existing), stored);
    uses.set_description("Changed");
    // Keeping succeeds only while the definitions agree; a changed description is enough to make
    // it throw.
    EXPECT_THROW(database->create(uses, Create_option::keep_existing),
                 Item_already_exists_exception);
    EXPECT_EQ(database->create(uses, Create_option::replace_existing), stored);
    EXPECT_EQ(stored->get_description(), "Changed");
    // Replacing reuses the stored object but cuts the fields' references to it, as a deletion
    // would.
    EXPECT_THAT(used(), testing::ElementsAre("Sizes"));
    // "Uses" exists, but as a coded value domain, so it is not found as a range domain.
    EXPECT_THROW(Details::Range_domain_schema::describe(database, "Uses"),
                 Item_not_found_exception);
}

TEST_F(Domains, a_rollback_brings_the_stored_domain_back) {
    {
        // Nothing commits this transaction, so the end of the block rolls it back. The local
        // `uses` keeps code 2 afterwards, which is why the check below asks the database.
        const auto transaction = database->start_transaction();
        uses.add_code(2, "Forest");
        database->update(uses);
    }
    EXPECT_FALSE(database->describe<Domain>("Uses")->is_valid(2));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
