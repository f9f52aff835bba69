/*
 * Tests the definitions of fields, tables, relationship classes, domains and workspaces, along
 * with spatial references and query geometries. Many tests write an object to XML, read it back
 * and compare the two; others check which changes are refused and what a permitted change does to
 * the parts that depend on it. The helpers xml_of and parsed make up the round trip, and replaced
 * alters the XML in between. Most table tests start from parcels(), whose change tracking is
 * already cleared, so what is tracked afterwards comes from the test itself.
 */
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/query_geometry.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <gmock/gmock.h>

#include <cmath>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using enum Value_type;
using Index_type = Index_definition::Index_type;
using Shape = Geometry::Geometry;
using Geometry::Spatial_reference;

std::string xml_of(const Item_definition& definition) {
    Xml_writer writer;
    definition.write_(writer, true);
    return writer.get_text();
}

template <class Definition>
Definition parsed(const std::string& xml) {
    Xml_reader reader(xml);
    // Each call reads into a fresh definition, because reading appends fields to those already
    // there.
    Definition definition;
    definition.read_(reader);
    return definition;
}

// Replaces the first occurrence. If the text is missing, find returns npos and replace throws
// std::out_of_range, so a test cannot go on with unaltered XML by mistake.
std::string replaced(std::string text, const std::string& from, const std::string& to) {
    return text.replace(text.find(from), from.size(), to);
}

Table_definition parcels() {
    Table_definition table;
    table.set_name("Parcels");
    table.add_field({"OBJECTID", object_id});
    table.add_field({"Owner", "Owner's name", string, 50});
    table.add_field({"Kind", int16});
    table.add_field({"Shape", Shape::GEOMETRY_POLYGON, Spatial_reference::WGS_1984});
    // Makes the table look as if it had been stored: its four fields no longer count as added.
    table.clear_change_tracking_();
    return table;
}

// Works on a copy, as a caller of the public interface would. The definition changes in
// alter_field, which matches the copy to the stored field through the original name it carries.
void rename_field(auto& definition, const std::string& from, const std::string& to) {
    Field_definition field = definition.get_field(from);
    field.set_name(to);
    definition.alter_field(field);
}

TEST(Field_definition, converts_only_doubles_that_fit_into_defaults) {
    Field_definition field("a", int16);
    field.set_default_value(3.0);
    EXPECT_EQ(field.get_default_value(), Row_value(std::int16_t(3)));
    // One value for each way to fail: a fraction, a number above the int16 maximum of 32767, one
    // far outside any integer type, and one that is no number.
    for (const double value : {3.5, 40000.0, 1e300, std::nan("")})
        EXPECT_THROW(field.set_default_value(value), Common::Sqlite_mismatch_exception);
    // The value 3 would fit, but conversion is offered for doubles alone; an integer of another
    // width is refused with a different exception.
    EXPECT_THROW(field.set_default_value(std::int32_t(3)), Common::Internal_error_exception);
    EXPECT_THROW(Field_definition("a", global_id).set_nullable(true),
                 Id_field_not_nullable_exception);
}

TEST(Table_definition, survives_its_xml) {
    Table_definition table = parcels();
    // Quotes, a space and a dot in the name check that quoting and the "main." prefix are undone
    // correctly, and that the name is not cut at its own dot.
    table.set_name("My \"best\" parcels.2014");
    table.set_change_tracked(true);
    Field_definition sold("Sold on", date);
    sold.set_default_value(Common::Date_time::from_string("2014-05-13T16:53:20.123"));
    // These characters have to be escaped in XML and restored on reading.
    sold.set_domain("Dates & <times>");
    table.add_field(sold);
    // The field is stored as "Kind"; the other spelling checks that the lookup ignores case.
    table.enable_subtypes("kind", 2, "Field");
    table.add_subtype(-1, "Forest");
    table.enable_editor_tracking();
    // Index 3 is "Shape", the fourth field of parcels(); fields added later come after it.
    table.get_fields_()[3].set_has_z(true);

    const auto read = parsed<Table_definition>(xml_of(table));
    EXPECT_TRUE(read == table);
    // Comparing the text as well catches differences that operator== might not look at.
    EXPECT_EQ(xml_of(read), xml_of(table));
    // Subtype -1 was given no default for this field, so the default of the field itself is
    // expected.
    EXPECT_EQ(read.get_field("sold on").get_default_value_for_subtype(-1),
              sold.get_default_value());
    EXPECT_TRUE(
        read.get_field("Shape").get_spatial_reference()->equals(*Spatial_reference::create(4326)));
    EXPECT_THAT(get_referenced_domains(read), ElementsAre("Dates & <times>"));
}

// Pins the exact elements and their order for the smallest useful table, one with a name and an id
// field. The order matters because reading passes over some elements by count. A dataset id that
// was not set appears as -1, and no field filter is written because the table has none.
TEST(Table_definition, has_the_stored_form) {
    Table_definition table;
    table.set_name("T");
    table.add_field({"Id", object_id});
    Xml_writer writer;
    table.write_(writer, false);
    EXPECT_EQ(
        writer.get_text(),
        R"(<DETableInfo xsi:type="typens:DETableInfo"><CatalogPath>\main.T</CatalogPath>)"
        "<Name>main.T</Name><ChildrenExpanded>false</ChildrenExpanded>"
        "<DatasetType>vorlDTTable</DatasetType><DSID>-1</DSID><Versioned>false</Versioned>"
        "<CanVersion>false</CanVersion><ConfigurationKeyword></ConfigurationKeyword>"
        "<RequiredGeodatabaseClientVersion>10.0</RequiredGeodatabaseClientVersion>"
        "<HasOID>true</HasOID><OIDFieldName>Id</OIDFieldName>"
        R"(<GPFieldInfoExs xsi:type="typens:ArrayOfGPFieldInfoEx">)"
        R"(<GPFieldInfoEx xsi:type="typens:GPFieldInfoEx"><Name>Id</Name><Alias></Alias>)"
        "<ModelName></ModelName><FieldType>vorlFieldTypeOID</FieldType>"
        "<IsNullable>false</IsNullable><Required>true</Required><Editable>false</Editable>"
        "</GPFieldInfoEx></GPFieldInfoExs><CLSID>{7A566981-C114-11D2-8A28-006097AFF44E}</CLSID>"
        R"(<EXTCLSID></EXTCLSID><RelationshipClassNames xsi:type="typens:Names">)"
        "</RelationshipClassNames><AliasName></AliasName><ModelName></ModelName>"
        "<HasGlobalID>false</HasGlobalID><GlobalIDFieldName></GlobalIDFieldName>"
        R"(<RasterFieldName></RasterFieldName><ExtensionProperties xsi:type="typens:PropertySet">)"
        R"(<PropertyArray xsi:type="typens:ArrayOfPropertySetProperty"/></ExtensionProperties>)"
        R"(<ControllerMemberships xsi:type="typens:ArrayOfControllerMembership">)"
        "</ControllerMemberships><EditorTrackingEnabled>false</EditorTrackingEnabled>"
        "<CreatorFieldName></CreatorFieldName><CreatedAtFieldName></CreatedAtFieldName>"
        "<EditorFieldName></EditorFieldName><EditedAtFieldName></EditedAtFieldName>"
        "<IsTimeInUTC>true</IsTimeInUTC><ChangeTracked>false</ChangeTracked></DETableInfo>");
}

TEST(Table_definition, carries_foreign_markup_through_copies) {
    // The rest of the old tag now belongs to Q, so the XML stays well formed. Single quotes and
    // character references would probably not survive being parsed and written again, so equal
    // text at the end shows that the markup is carried verbatim.
    std::string xml = replaced(xml_of(parcels()), "<PropertyArray", "<P k='1'>&#10;&lt;</P><Q");
    // Matches the start of the closing root tag, which puts the filter last, where read_tail_
    // looks for it.
    xml = replaced(xml, "</DEF",
                   "<FieldFilteringEnabled>true</FieldFilteringEnabled><FilteredFieldNames "
                   "xsi:type=\"typens:Names\"><Name>Owner</Name></FilteredFieldNames></DEF");
    const auto read = parsed<Table_definition>(xml);
    // Writes a copy rather than the table that was read, so a member forgotten in copying would
    // show up.
    EXPECT_EQ(xml_of(Table_definition(read)), xml);
}

TEST(Table_definition, is_not_editable_with_what_cannot_be_kept_consistent) {
    Table_definition tracked = parcels();
    tracked.enable_editor_tracking();
    const std::string xml = xml_of(tracked);
    // Each variant can still be read, but both changing the table and writing it must be refused,
    // or the unsupported part would be lost or become inconsistent.
    for (const std::string& changed :
         {replaced(xml, "vorlFTSimple", "vorlFTAnnotation"),
          replaced(xml, "<IsTimeInUTC>true", "<IsTimeInUTC>false"),
          replaced(xml, "</ControllerMemberships>",
                   "<ControllerMembership xsi:type='typens:T'/></ControllerMemberships>")}) {
        auto table = parsed<Table_definition>(changed);
        EXPECT_THROW(table.delete_field("Owner"), Table_not_editable_exception);
        EXPECT_THROW(xml_of(table), Table_not_editable_exception);
    }
    // Without this element the count in read_head_ goes one too far, and the reader is not at the
    // fields when it checks for them.
    EXPECT_THROW(parsed<Table_definition>(replaced(xml, "<Versioned>false</Versioned>", "")),
                 Bad_xml_exception);
}

TEST(Table_definition, keeps_its_rules_for_fields) {
    Table_definition table = parcels();
    // Makes "Kind" the subtype field, which is why it is among the fields that cannot be deleted
    // below.
    table.enable_subtypes("Kind", 1, "One");
    EXPECT_THROW(table.add_field({"\"OWNER\"", string}), Field_exists_exception);
    // The stored field is found despite the different case, and a field given without alias or
    // width is accepted as the same one.
    EXPECT_NO_THROW(table.add_field({"owner", string}, Create_option::keep_existing));
    EXPECT_THROW(table.add_field({"Id", object_id}), Duplicate_field_not_allowed_exception);
    EXPECT_THROW(table.add_field({"gdb_to_date", date}), Reserved_name_exception);
    EXPECT_THROW(rename_field(table, "Owner", "gdb_to_date"), Reserved_name_exception);
    // A change of case alone is refused, because the search for the new name finds the very field
    // being renamed.
    EXPECT_THROW(rename_field(table, "Owner", "OWNER"), Field_exists_exception);
    EXPECT_THROW(table.alter_field({"Owner", string, 51}), Cannot_alter_field_width_exception);
    // The subtype field is an int16, so a code of 40000 does not fit.
    EXPECT_THROW(table.add_subtype(40000, "Large"), Value_out_of_range_exception);
    for (const char* kept : {"OBJECTID", "Shape", "\"kind\""})
        EXPECT_THROW(table.delete_field(kept), Cannot_delete_field_exception);
    // None of the refused calls left a trace, and neither did the one that kept the existing
    // field.
    EXPECT_TRUE(table.get_changed_fields_().empty());

    table.add_field({"Area", float64});
    // Covers both fields, so deleting "Owner" has to remove the whole index although "Kind" stays.
    table.add_index({"", Index_type::unique, "Kind", "Owner"});
    table.delete_field("OWNER");
    EXPECT_TRUE(table.get_indexes().empty());
    EXPECT_EQ(table.get_field("Kind").get_alias_name(), "");
    // In the order of the changes, and with the stored spelling "Owner" rather than the "OWNER"
    // that was passed in.
    EXPECT_THAT(table.get_changed_fields_(), ElementsAre("Area", "Owner"));
}

TEST(Table_definition, follows_a_field_through_several_renames) {
    Table_definition table = parcels();
    table.add_index({"", Index_type::ordinary, "kind"});
    table.enable_subtypes("Kind", 1, "One");
    rename_field(table, "Kind", "Sort");
    // Hands back a field that is renamed already, without changing it. This must count neither as
    // a second rename nor as a clash with itself.
    table.alter_field(table.get_field("Sort"));
    rename_field(table, "Sort", "Use");
    // The original name stays the one from before the first rename, not the "Sort" in between,
    // while the subtype field and the index follow to the latest name.
    EXPECT_EQ(table.get_field("Use").get_original_name_(), "Kind");
    EXPECT_EQ(table.get_subtype_field(), "Use");
    EXPECT_THAT(table.get_indexes().front().get_fields(), ElementsAre("Use"));
}

TEST(Table_definition, names_its_indexes) {
    Table_definition table = parcels();
    table.add_index({"ux_prcls_1", Index_type::unique, "Owner"});
    table.add_index({"", Index_type::unique, "Kind"});
    // The number 1 is taken by "ux_prcls_1", since names are compared without regard to case, so
    // the generated name moves on to 2.
    EXPECT_EQ(table.get_indexes().back().get_name(), "UX_Prcls_2");

    const Index_definition spatial("", Index_type::spatial, "Shape");
    table.add_index(spatial);
    // The index has no name of its own here; it clashes because the table already has a spatial
    // index.
    EXPECT_THROW(table.add_index(spatial), Index_exists_exception);
    table.add_index(spatial, Create_option::replace_existing);
    table.set_name("Lots");
    // Two unique indexes and one spatial index: the replacement took the place of the old one
    // instead of adding a fourth.
    EXPECT_EQ(table.get_indexes().size(), 3u);
    // The name of the spatial index is made from the names of table and field, so it follows when
    // the table is renamed.
    EXPECT_EQ(table.get_spatial_index_name(), "\"st_spindex__Lots_Shape\"");
    EXPECT_EQ(table.get_original_name_(), "Parcels");
    // A copy starts afresh: its current name is its original name, and the rename is not carried
    // over.
    EXPECT_EQ(Table_definition(table).get_original_name_(), "Lots");
}

TEST(Spatial_ref, survives_its_xml_with_or_without_a_code) {
    // Changing the false easting from 500000 to 7 gives a valid reference that no longer matches
    // its code, so it has to be stored as text.
    const std::string custom =
        replaced(Spatial_reference::create(25833)->get_text(), "500000.0", "7.0");
    for (const auto& written : {Spatial_ref::create(Spatial_reference::Code(102100)),
                                Spatial_ref::create(custom), Spatial_ref::create("undefined")}) {
        Xml_writer writer;
        writer.start_element("Root");
        written->write(writer);
        writer.add_end_element("Root");
        Xml_reader reader(writer.get_text());
        // Steps inside the root element, because read expects the reader to be at the element it
        // is to read.
        reader.move_to_inner();
        Spatial_ref read;
        read.read(reader);
        EXPECT_EQ(read.get_wkid(), written->get_wkid());
        EXPECT_EQ(read.get_precision(), written->get_precision());
        EXPECT_TRUE(read.get_spatial_ref()->equal_horizontal(*written->get_spatial_ref()));
    }
}

TEST(Query_geometry, is_projected_on_request_and_written_as_it_was_read) {
    Xml_writer reference;
    Spatial_ref::create(Spatial_reference::WGS_1984)->write_spatial_ref_(reference);
    const std::string xml =
        R"(<QueryGeometry xsi:type="typens:PolygonN"><HasID>false</HasID><HasZ>false</HasZ>)"
        R"(<HasM>false</HasM><Extent xsi:nil="true"/><RingArray><Ring><PointArray>)"
        "<Point><X>0</X><Y>0</Y></Point><Point><X>0</X><Y>2</Y></Point>"
        "<Point><X>1</X><Y>0</Y></Point><Point><X>0</X><Y>0</Y></Point>"
        "</PointArray></Ring></RingArray>" +
        reference.get_text() + "</QueryGeometry>";
    const std::string document = "<Root>" + xml + "<Next/></Root>";
    Xml_reader reader(document);
    reader.move_to_inner();
    Query_geometry area;
    area.read(reader);
    // Reading must consume exactly its own element and leave the reader at the following one.
    EXPECT_TRUE(reader.is_element_name_equals("Next"));
    // The ring is a right triangle with legs 1 and 2, so its area is 1 * 2 / 2 = 1.
    EXPECT_EQ(area.get_geometry()->calculate_area_2D(), 1);

    Geometry::Envelope_2D box;
    area.get_geometry(Spatial_reference::create(3857))->query_envelope(box);
    EXPECT_NEAR(box.xmax, 111319.49, 0.01); // a degree of the equator

    Xml_writer writer;
    area.write(writer);
    // The projection requested above must not affect what is stored; the text comes out as it went
    // in.
    EXPECT_EQ(writer.get_text(), xml);
}

TEST(Workspace_definition, syncs_only_where_it_was_locked) {
    Workspace_definition workspace;
    // Before it is locked, a workspace may sync from any path, even without a device id.
    EXPECT_TRUE(workspace.can_sync("anywhere", {}));
    workspace.set_realm("a&b");
    workspace.lock_for_sync("/data/a", {0x0A, 0xFF}, false);
    // Once locked, the workspace cannot be locked again for another path and device.
    EXPECT_THROW(workspace.lock_for_sync("/data/b", {1}, false), Cannot_sync_copy_exception);
    // Each byte becomes two hexadecimal digits, so 0x0A keeps its leading zero.
    EXPECT_THAT(xml_of(workspace), HasSubstr("<DeviceID>0AFF</DeviceID>"));

    const auto read = parsed<Workspace_definition>(xml_of(workspace));
    EXPECT_TRUE(read == workspace);
    EXPECT_TRUE(read.can_sync("/data/a", {0x0A, 0xFF}));
    // Unlike the names of tables and fields, paths are compared with regard to case. The next line
    // shows that the right path alone is not enough without the device id.
    EXPECT_FALSE(read.can_sync("/data/A", {0x0A, 0xFF}));
    EXPECT_FALSE(read.can_sync("/data/a", {}));
}

TEST(Coded_value_domain, holds_distinct_codes_of_its_type) {
    Coded_value_domain domain("Uses v1.2", int32);
    domain.add_code(1, "<one>");
    domain.add_code(2, "");
    EXPECT_THROW(domain.add_code(1, "again"), Duplicate_code_exception);
    // The value 3 would fit into an int32, but a code must have exactly the type of the domain.
    EXPECT_THROW(domain.add_code(std::int16_t(3), ""), Common::Sqlite_mismatch_exception);
    EXPECT_TRUE(parsed<Coded_value_domain>(xml_of(domain)) == domain);
    domain.delete_code(1);
    // The first deletion succeeded, so the code is now missing; deleting it twice is an error
    // rather than a silent no-op.
    EXPECT_THROW(domain.delete_code(1), Missing_code_exception);
    EXPECT_FALSE(domain.is_valid(1));
    EXPECT_TRUE(domain.is_valid(2));
}

TEST(Range_domain, starts_with_the_whole_range_of_its_type) {
    // One value for each type that can have a range. Each is below the highest value of its type,
    // which the checks further down rely on.
    for (const Row_value& value : {Row_value(std::int16_t(-5)), Row_value(-5), Row_value(-5.0f),
                                   Row_value(-5.0), Row_value(Common::Date_time())}) {
        Range_domain domain("Range", value.get_type());
        EXPECT_TRUE(domain.is_valid(value));
        EXPECT_TRUE(parsed<Range_domain>(xml_of(domain)) == domain) << xml_of(domain);
        const Row_value highest = domain.get_max_value();
        domain.set_max_value(value);
        // The upper bound belongs to the range, so a value equal to it is valid.
        EXPECT_TRUE(domain.is_valid(value));
        EXPECT_FALSE(domain.is_valid(highest));
        // The old maximum now lies above the new one, so using it as the minimum would turn the
        // range around.
        EXPECT_THROW(domain.set_min_value(highest), Min_max_reversed_exception);
    }
    EXPECT_FALSE(Range_domain("Range", float64).is_valid(std::nan("")));
    EXPECT_THROW(Range_domain("Range", string), Invalid_type_for_domain_exception);
}

// Both ends are the same table, so a change to "Staff" concerns the origin and the destination at
// once. "Boss" refers to the "Id" of another row.
Relationship_class_definition staff_to_staff() {
    Relationship_class_definition definition;
    definition.set_name("Reports to");
    definition.set_origin_table("Staff");
    definition.set_destination_table("Staff");
    definition.set_origin_primary_key("Id");
    definition.set_origin_foreign_key("Boss");
    return definition;
}

TEST(Relationship_class_definition, survives_its_xml) {
    Relationship_class_definition definition = staff_to_staff();
    definition.set_composite(true);
    EXPECT_TRUE(parsed<Relationship_class_definition>(xml_of(definition)) == definition);

    definition.set_cardinality(Relationship_class_definition::Cardinality::many_to_many);
    // A many-to-many relationship is given keys for both sides, so the destination keys are set as
    // well.
    definition.set_destination_primary_key("Id");
    definition.set_destination_foreign_key("Worker");
    const std::string xml = xml_of(definition);
    definition.add_field({"RID", object_id});
    // The XML was written before "RID" was added, yet what is read from it is expected to equal
    // the definition that has this field.
    EXPECT_TRUE(parsed<Relationship_class_definition>(xml) == definition);
    EXPECT_THROW(parsed<Relationship_class_definition>(replaced(xml, "OriginForeign", "Other")),
                 Bad_xml_exception);
}

TEST(Relationship_class_definition, follows_a_table_that_is_related_to_itself) {
    Relationship_class_definition definition = staff_to_staff();
    // "Boss" is a key of the relationship, so its table may not drop it; table and field are
    // recognized in any case. "Name" below is no key and may go.
    EXPECT_THROW(definition.field_dropped_("staff", "BOSS"), Relationship_class_key_exception);
    EXPECT_NO_THROW(definition.field_dropped_("Staff", "Name"));
    EXPECT_TRUE(definition.field_renamed_("Staff", "Boss", "Chief"));
    // A single call has to update both ends, and it comes after the key was renamed, so the two
    // kinds of change must not disturb each other.
    definition.item_renamed_(Item_type::table, "STAFF", "People");
    EXPECT_EQ(definition.get_origin_foreign_key(), "Chief");
    EXPECT_EQ(definition.get_origin_table(), "People");
    EXPECT_EQ(definition.get_destination_table(), "People");
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
