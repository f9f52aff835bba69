/*
 * Keeps the fields, indexes and keys of a relationship class in step with each other and with the
 * tables that it links, and converts the whole to and from XML. Each of the two sides holds a
 * table, a primary key and a foreign key, all as plain names, so renames have to be carried into
 * them. Primary keys are fields of the linked tables. Foreign keys are fields of the class's own
 * table if it requires one; otherwise the origin's foreign key is a field of the destination
 * table. Reading takes the elements in the order in which writing puts them.
 */
#include "core/geodatabase/definitions/relationship_class_definition.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

using Common::Ascii::equals_ignoring_case;

namespace {

// By the cardinalities' numbers.
constexpr std::string_view cardinality_texts[] = {
    "vorlRelCardinalityOneToOne", "vorlRelCardinalityOneToMany", "vorlRelCardinalityManyToMany"};

// What a relationship class has in its XML, between "ExtensionProperties" and "IsTimeInUTC", only
// because a table has it.
constexpr std::string_view unused_tracking_elements[] = {"CreatorFieldName", "CreatedAtFieldName",
                                                         "EditorFieldName", "EditedAtFieldName"};

// The role is the side followed by the kind of key: "OriginPrimary" is written as
// "vorlRelKeyRoleOriginPrimary", which read_keys compares in full.
void write_key(Xml_writer& writer, const std::string& field, const std::string& role) {
    writer.start_element("RelationshipClassKey", "typens:RelationshipClassKey");
    writer.add_element("ObjectKeyName", field);
    writer.add_element("ClassKeyName", "");
    writer.add_element("KeyRole", "vorlRelKeyRole" + role);
    writer.add_end_element("RelationshipClassKey");
}

} // namespace

void Relationship_class_definition::add_field(Field_definition field, Create_option option) {
    const Clash clash = clash_of_(field, option);
    if (clash == Clash::keep_existing)
        return;
    // Checked before the deletion below, so that a field refused for its type does not cost the
    // class the field that it was to replace.
    if (field.get_type() == Value_type::geometry || field.get_type() == Value_type::raster)
        throw Field_not_supported_on_relationship_class_exception("", this_library);
    if (clash == Clash::delete_existing)
        delete_field(field.get_name());
    append_field_(std::move(field));
}

// Refuses to drop a foreign key, but only if the class itself has a field of that name. Without
// its own table, the origin's foreign key names a field of the destination table, and an equal
// name here means nothing. Primary keys are not checked, as they belong to the linked tables.
void Relationship_class_definition::delete_field(const std::string& name) {
    const name_equals is_field(name);
    if (find_field(name) && (is_field(origin_.foreign_key) || is_field(destination_.foreign_key)))
        throw Relationship_class_key_exception(get_name() + "." + name, this_library);
    remove_field_(name);
}

// The foreign keys refer to the class's own fields by name, so a key that matches the previous
// name takes the new one.
void Relationship_class_definition::alter_field(const Field_definition& field) {
    const std::string previous_name = replace_field_(field);
    for (Side* side : {&origin_, &destination_}) {
        // An empty previous name is excluded because it could match a foreign key that is not set.
        if (!previous_name.empty() && name_equals(previous_name)(side->foreign_key))
            side->foreign_key = field.get_name();
    }
}

void Relationship_class_definition::add_index(Index_definition index, Create_option option) {
    if (make_room_for_(index, option))
        indexes_.push_back(std::move(index));
}

void Relationship_class_definition::delete_index(const std::string& name) {
    std::erase_if(indexes_, name_equals(name));
}

// Takes over the given fields as the list that counts, then puts the earlier description in place
// of each field that both lists have. With A and B before and B and C given, the result is the
// earlier B and the given C; A is gone. A class without its own table ignores both lists.
void Relationship_class_definition::set_fields_and_indexes_(std::vector<Field_definition> fields,
                                                            std::vector<Index_definition> indexes) {
    if (!requires_table_())
        return;
    // The exchange installs the new list before the loop runs, so edit_field_ searches the new
    // fields while `previous` walks through the old ones.
    for (Field_definition& previous : std::exchange(fields_, std::move(fields))) {
        if (Field_definition* field = edit_field_(previous.get_name())) {
            if (previous.get_width() == 0) // the XML holds no widths
                previous.set_width(field->get_width());
            *field = std::move(previous);
        }
    }
    adopt_indexes_(std::move(indexes));
}

// Both sides are tested, since a class may link a table to itself. Items other than tables change
// nothing.
void Relationship_class_definition::item_renamed_(Item_type type, const std::string& old_name,
                                                  const std::string& new_name) {
    const name_equals is_table(old_name);
    for (Side* side : {&origin_, &destination_}) {
        if (type == Item_type::table && is_table(side->table))
            side->table = new_name;
    }
}

// Follows a field renamed in one of the linked tables and returns whether a key changed. A rename
// in the class's own table goes through alter_field instead.
bool Relationship_class_definition::field_renamed_(const std::string& table,
                                                   const std::string& old_name,
                                                   const std::string& new_name) {
    const name_equals is_table(table), is_field(old_name);
    bool changed = false;
    const auto follow = [&](const std::string& key_table, std::string& key) {
        if (is_table(key_table) && is_field(key)) {
            key = new_name;
            changed = true;
        }
    };
    follow(origin_.table, origin_.primary_key);
    follow(destination_.table, destination_.primary_key);
    // Only without its own table does the class have the origin's foreign key in the destination
    // table. Otherwise a field of that table with the same name is unrelated and must not alter
    // the key.
    if (!requires_table_())
        follow(destination_.table, origin_.foreign_key);
    return changed;
}

// Renames the field to its own name on a copy: the result is true exactly when a key uses the
// field, and this definition stays untouched.
void Relationship_class_definition::field_dropped_(const std::string& table,
                                                   const std::string& field) const {
    if (Relationship_class_definition(*this).field_renamed_(table, field, field))
        throw Relationship_class_key_exception(table + "." + field, this_library);
}

// The cardinality is stored one higher than its number, so one-to-many, number 1, becomes 2. The
// second subtype is 1 with fields and 0 without, hence not the -1 that stands for NULL.
Catalog_dataset_fields Relationship_class_definition::get_catalog_dataset_fields_() const {
    return {.path = "\\" + get_name(),
            .subtype1 = int(cardinality_) + 1,
            .subtype2 = !fields_.empty(),
            .properties = 1};
}

// A table Pipes that needs no quotes is written as "\main.Pipes"; read_table passes the text
// through unqualify.
void Relationship_class_definition::Side::write_table(Xml_writer& writer,
                                                      const std::string& role) const {
    writer.start_element(role + "ClassNames", Xml_types::NAMES);
    writer.add_element("Name", "\\main." + quote_only_if_required(table));
    writer.add_end_element(role + "ClassNames");
}

void Relationship_class_definition::Side::write_keys(Xml_writer& writer,
                                                     const std::string& role) const {
    writer.start_element(role + "ClassKeys", "typens:ArrayOfRelationshipClassKey");
    write_key(writer, primary_key, role + "Primary");
    write_key(writer, foreign_key, role + "Foreign");
    writer.add_end_element(role + "ClassKeys");
}

// Each name overwrites the one before, so of several the last counts.
void Relationship_class_definition::Side::read_table(Xml_reader& reader, const std::string& role) {
    reader.move_to_nonempty_inner(role + "ClassNames");
    for (; reader.is_element_name_equals("Name"); reader.move_next())
        table = unqualify(reader.get_content_as_string());
    reader.move_out_of_inner();
    reader.pass_over();
}

// The role decides which key an entry sets, so the two may come in either order, and a key without
// an entry keeps its value. A role of the other side is refused.
void Relationship_class_definition::Side::read_keys(Xml_reader& reader, const std::string& role) {
    reader.move_to_nonempty_inner(role + "ClassKeys");
    for (; reader.is_element_name_equals("RelationshipClassKey"); reader.move_next()) {
        require_xml(reader.move_to_inner());
        // Held in a local because the role, which tells where the name belongs, comes later in the
        // element.
        std::string field = reader.read_string("ObjectKeyName");
        reader.skip_element("ClassKeyName");
        const std::string key_role = reader.read_string("KeyRole", false);
        const bool is_primary = key_role == "vorlRelKeyRole" + role + "Primary";
        require_xml(is_primary || key_role == "vorlRelKeyRole" + role + "Foreign");
        (is_primary ? primary_key : foreign_key) = std::move(field);
        reader.move_out_of_inner();
    }
    reader.move_out_of_inner();
    reader.pass_over();
}

// The order of the elements is part of the format: read_ and read_table_part_ step through them in
// sequence, so an element added or moved here needs the same change there.
void Relationship_class_definition::write_(Xml_writer& writer, bool is_root) const {
    writer.start_item(Xml_types::RELATIONSHIP_CLASS, is_root);
    write_head_(writer, "vorlDTRelationshipClass", "");
    writer.add_element("CLSID", "");
    write_names_(writer);
    writer.add_element("ControllerMemberships", "", "typens:ArrayOfControllerMembership");
    writer.add_element("EditorTrackingEnabled", false);
    for (const std::string_view name : unused_tracking_elements)
        writer.add_element(name, "");
    writer.add_element("IsTimeInUTC", true);

    writer.add_element("Cardinality", cardinality_texts[int(cardinality_)]);
    writer.add_element("Notification", notification_);
    // Derived from the fields, which is why read_ skips it.
    writer.add_element("IsAttributed", !fields_.empty());
    writer.add_element("IsComposite", composite_);
    origin_.write_table(writer, "Origin");
    destination_.write_table(writer, "Destination");
    writer.add_element("KeyType", "vorlRelKeyTypeSingle");
    writer.add_element("ClassKey", "vorlRelClassKeyUndefined");
    writer.add_element("ForwardPathLabel", forward_path_label_);
    writer.add_element("BackwardPathLabel", backward_path_label_);
    writer.add_element("IsReflexive", false);
    origin_.write_keys(writer, "Origin");
    // Left out for a class without its own table, so read_ tests for the element before it reads
    // these keys.
    if (requires_table_())
        destination_.write_keys(writer, "Destination");
    writer.add_raw_element("RelationshipRules", rules_, "typens:ArrayOfRelationshipRule");
    writer.add_element("IsAttachmentRelationship", is_attachment_);
    write_tail_(writer);
    writer.add_end_element(Xml_types::RELATIONSHIP_CLASS);
}

void Relationship_class_definition::read_table_part_(Xml_reader& reader) {
    read_head_(reader);
    const bool has_global_id = reader.read_bool("HasGlobalID");
    const std::string global_id = reader.read_string("GlobalIDFieldName");
    // The field list may lack the global id that the element announces; it is then added, and a
    // field that is already listed is not doubled.
    if (has_global_id && !find_field(global_id))
        fields_.emplace_back(global_id, Value_type::global_id);
    reader.skip_element("RasterFieldName");
    // The XML must be copied before the skip, which moves the reader past it. It is kept as raw
    // text.
    extension_properties_ = reader.get_current_xml();
    reader.skip_element("ExtensionProperties");
    reader.skip_element("ControllerMemberships");
    reader.skip_element("EditorTrackingEnabled");
    for (const std::string_view name : unused_tracking_elements)
        reader.skip_element(name);
    reader.skip_element("IsTimeInUTC");
    read_field_filter_(reader);
}

void Relationship_class_definition::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::RELATIONSHIP_CLASS);
    read_table_part_(reader);
    // The position in the array is the cardinality's number: the second text, at 1, gives
    // one-to-many. An unknown text is not refused but leaves the cardinality as it was.
    const auto cardinality =
        std::ranges::find(cardinality_texts, reader.read_string("Cardinality"));
    if (cardinality != std::end(cardinality_texts))
        cardinality_ = Cardinality(cardinality - cardinality_texts);
    // Adds an object id to a class with its own table, unless the fields read above already
    // include one or the name "RID" is taken.
    if (requires_table_() && !find_field("RID") && !find_field(Value_type::object_id))
        fields_.emplace_back("RID", Value_type::object_id);

    notification_ = reader.read_string("Notification");
    reader.skip_element("IsAttributed");
    composite_ = reader.read_bool("IsComposite");
    origin_.read_table(reader, "Origin");
    destination_.read_table(reader, "Destination");
    reader.skip_element("KeyType");
    reader.skip_element("ClassKey");
    forward_path_label_ = reader.read_string("ForwardPathLabel");
    backward_path_label_ = reader.read_string("BackwardPathLabel");
    reader.skip_element("IsReflexive");
    origin_.read_keys(reader, "Origin");
    if (reader.is_element_name_equals("DestinationClassKeys"))
        destination_.read_keys(reader, "Destination");
    // Kept as raw XML, which write_ puts back without interpreting the rules.
    rules_ = reader.get_current_xml();
    reader.skip_element("RelationshipRules");
    is_attachment_ = reader.read_bool("IsAttachmentRelationship", false);
    reader.move_next();
    read_tail_(reader);
    reader.move_out_of_inner();
}

// Ignores letter case but not quotes, unlike name_equals.
bool Relationship_class_definition::Side::operator==(const Side& other) const {
    return equals_ignoring_case(table, other.table) &&
           equals_ignoring_case(primary_key, other.primary_key) &&
           equals_ignoring_case(foreign_key, other.foreign_key);
}

bool Relationship_class_definition::operator==(const Relationship_class_definition& other) const {
    // One function makes the tuple for both definitions, so they cannot differ in members or
    // order. Fields and indexes are compared in sequence, so the same fields in another order make
    // the definitions unequal.
    const auto members = [](const Relationship_class_definition& d) {
        return std::tie(d.origin_, d.destination_, d.cardinality_, d.composite_, d.is_attachment_,
                        d.fields_, d.indexes_, d.notification_, d.rules_);
    };
    // Dataset ids also agree if either is -1, so a definition that was never stored can equal its
    // stored counterpart.
    return members(*this) == members(other) && equals_ignoring_case(get_name(), other.get_name()) &&
           equal_dsid(get_dataset_id(), other.get_dataset_id()) &&
           equals_ignoring_case(forward_path_label_, other.forward_path_label_) &&
           equals_ignoring_case(backward_path_label_, other.backward_path_label_) &&
           equals_ignoring_case(alias_name_, other.alias_name_) &&
           equals_ignoring_case(model_name_, other.model_name_) && has_same_field_filter_(other);
}

} // namespace Vorl_runtimecore::Geodatabase
