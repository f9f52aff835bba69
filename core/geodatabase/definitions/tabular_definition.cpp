/*
 * Keeps the fields and indexes of a definition consistent with each other and moves them to and
 * from the stored XML. An addition first goes through a clash check, clash_of_ for fields and
 * make_room_for_ for indexes, which settles what becomes of an existing one; append_field_ itself
 * looks at types, not at names. Removing or renaming a field carries over to the indexes on it,
 * and changed_fields_ collects the names involved until clear_change_tracking_ empties it. The
 * writing and reading halves must agree on the order of elements, since part of the reading goes
 * by position.
 */
#include "core/geodatabase/definitions/tabular_definition.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// A table has at most one field of each of these types, and keeps it.
bool is_special_type(Value_type type) {
    return type == Value_type::object_id || type == Value_type::global_id ||
           type == Value_type::geometry;
}

} // namespace

const Field_definition* Tabular_definition::find_field(std::string_view name) const {
    const auto found = std::ranges::find_if(fields_, name_equals(name));
    return found == fields_.end() ? nullptr : &*found;
}

const Field_definition* Tabular_definition::find_field(Value_type type) const {
    const auto found = std::ranges::find(fields_, type, &Field_definition::get_type);
    return found == fields_.end() ? nullptr : &*found;
}

Field_definition* Tabular_definition::edit_field_(std::string_view name) {
    // The cast is sound because this method is not const, so the fields behind the pointer are not
    // const either.
    return const_cast<Field_definition*>(find_field(name));
}

Field_definition Tabular_definition::get_field(std::string_view name) const {
    const Field_definition* field = find_field(name);
    if (!field)
        throw Field_not_found_exception("", this_library);
    // The caller gets a copy; changes to it take effect when it is handed to replace_field_.
    return *field;
}

std::string Tabular_definition::get_field_name(Value_type type) const {
    const Field_definition* field = find_field(type);
    return field ? field->get_name() : "";
}

void Tabular_definition::clear_change_tracking_() {
    Item_definition::clear_change_tracking_();
    changed_fields_.value.clear();
    for (Field_definition& field : fields_)
        field.clear_change_tracking_();
}

Tabular_definition::Clash Tabular_definition::clash_of_(const Field_definition& field,
                                                        Create_option option) const {
    const Field_definition* existing = find_field(field.get_name());
    if (!existing)
        return Clash::none;
    // Nothing is deleted here. The caller has to remove the old field before it appends the new
    // one.
    if (option == Create_option::replace_existing)
        return Clash::delete_existing;
    // Asking to keep the existing field helps only if it equals the new one; a different field
    // under the same name is still an error.
    if (option != Create_option::keep_existing || *existing != field)
        throw Field_exists_exception(field.get_name(), this_library);
    return Clash::keep_existing;
}

void Tabular_definition::append_field_(Field_definition field) {
    if (is_special_type(field.get_type()) && find_field(field.get_type()))
        throw Duplicate_field_not_allowed_exception("", this_library);
    // A field that was copied and given another name is new here, and renames nothing.
    field.clear_change_tracking_();
    // The name is recorded before the next line moves the field away.
    changed_fields_.value.push_back(field.get_name());
    fields_.push_back(std::move(field));
}

std::string Tabular_definition::remove_field_(std::string_view name) {
    const auto field = std::ranges::find_if(fields_, name_equals(name));
    if (field == fields_.end())
        throw Field_not_found_exception("", this_library);
    // This refusal comes before any change, so a failed call leaves fields, indexes and tracking
    // as they were.
    if (is_special_type(field->get_type()) || !field->get_deletable())
        throw Cannot_delete_field_exception("", this_library);
    // Copied because the erase below destroys the field, while the index check, the tracking and
    // the caller still need its name in the stored spelling.
    std::string stored_name = field->get_name();
    fields_.erase(field);
    // An index over several fields goes as a whole, even if its other fields remain.
    std::erase_if(indexes_, [&](const auto& index) { return index.covers(stored_name); });
    changed_fields_.value.push_back(stored_name);
    return stored_name;
}

std::string Tabular_definition::replace_field_(const Field_definition& changed) {
    // A copy of a field that is renamed here already brings that rename along.
    Field_definition* field = edit_field_(changed.get_name());
    const bool renames =
        changed.is_renamed_() && !(field && field->is_renamed_() &&
                                   field->get_original_name_() == changed.get_original_name_());
    if (renames) {
        if (field)
            throw Field_exists_exception(changed.get_name(), this_library);
        // The new name is free, so the field to change is still listed under the name it had
        // before. If "Kind" becomes "Sort", the search for "Sort" finds nothing and this one finds
        // "Kind".
        field = edit_field_(changed.get_original_name_());
    }
    if (!field)
        throw Field_not_found_exception("", this_library);
    // Must run while the old state is intact: it compares old and new, and a throw here leaves the
    // definition unchanged.
    validate_field_update(*field, changed);

    // Taken before alter_, which overwrites the field in place.
    const std::string previous_name = field->get_name();
    field->alter_(changed);
    if (!renames)
        return "";
    // Indexes refer to their fields by name, so each one has to follow the rename or it would
    // point to a field that is gone.
    for (Index_definition& index : indexes_)
        index.field_renamed_(changed);
    changed_fields_.value.push_back(previous_name);
    return previous_name;
}

bool Tabular_definition::make_room_for_(const Index_definition& index, Create_option option) {
    // A table holds one spatial index at most, so any spatial index clashes with a new one,
    // whatever their names. Other indexes clash by name.
    const auto existing = index.is_spatial()
                              ? std::ranges::find_if(indexes_, &Index_definition::is_spatial)
                              : std::ranges::find_if(indexes_, name_equals(index.get_name()));
    // Indexes that still wait for their names do not clash.
    const bool clashes =
        existing != indexes_.end() && (index.is_spatial() || !index.get_name().empty());
    if (clashes && option == Create_option::keep_existing && *existing == index)
        return false;
    if (clashes && option != Create_option::replace_existing)
        throw Index_exists_exception(index.get_name(), this_library);
    // The fields are checked before the old index is erased, so that a replacement with an unknown
    // field does not cost the table its existing index.
    for (const std::string& field : index.get_fields()) {
        if (!find_field(field))
            throw Field_not_found_exception("", this_library);
    }
    if (clashes)
        indexes_.erase(existing);
    return true;
}

void Tabular_definition::adopt_indexes_(std::vector<Index_definition> indexes) {
    // The fields must be in place before this call, because their types decide. An index on an id
    // field together with another field is kept.
    std::erase_if(indexes, [&](const Index_definition& index) {
        const Field_definition* field =
            index.get_fields().size() == 1 ? find_field(index.get_fields().front()) : nullptr;
        return field && (field->get_type() == Value_type::object_id ||
                         field->get_type() == Value_type::global_id);
    });
    indexes_ = std::move(indexes);
}

void Tabular_definition::write_head_(Xml_writer& writer, std::string_view dataset_type,
                                     const std::string& object_id_field) const {
    if (get_name().empty())
        throw Common::Null_value_exception("", this_library);
    // A table "T" gets the name "main.T" and the catalog path "\main.T"; read_head_ takes the
    // prefix off again with unqualify.
    const std::string name = "main." + quote_only_if_required(get_name());
    writer.add_element("CatalogPath", "\\" + name);
    writer.add_element("Name", name);
    writer.add_element("ChildrenExpanded", false);
    writer.add_element("DatasetType", dataset_type);
    writer.add_element("DSID", get_dataset_id());
    writer.add_element("Versioned", false);
    writer.add_element("CanVersion", false);
    writer.add_element("ConfigurationKeyword", "");
    writer.add_element("RequiredGeodatabaseClientVersion", "10.0");
    writer.add_element("HasOID", !object_id_field.empty());
    writer.add_element("OIDFieldName", object_id_field);
    writer.start_element("GPFieldInfoExs", "typens:ArrayOfGPFieldInfoEx");
    for (const Field_definition& field : fields_)
        field.write_(writer, false);
    writer.add_end_element("GPFieldInfoExs");
}

// Expects a definition without fields, since those it reads are appended to the list. The calls
// follow the element order of write_head_ and then of write_names_.
void Tabular_definition::read_head_(Xml_reader& reader) {
    reader.skip_element("CatalogPath");
    set_name(unqualify(reader.read_string("Name")));
    reader.skip_element("ChildrenExpanded");
    reader.pass_over();
    set_dataset_id_(reader.read_int64("DSID"));
    // These are the six elements from "Versioned" to "OIDFieldName". They are passed by count, so
    // if one is missing the reader ends up beyond the fields and the next check throws.
    reader.pass_over(6);
    require_xml(reader.is_element_name_equals("GPFieldInfoExs"));
    reader.for_each_child(Xml_types::FIELDINFO, [&] { fields_.emplace_back().read_(reader); });
    reader.pass_over(3);
    reader.skip_element("RelationshipClassNames");
    alias_name_ = reader.read_string("AliasName");
    model_name_ = reader.read_string("ModelName");
}

void Tabular_definition::write_names_(Xml_writer& writer) const {
    writer.add_element("EXTCLSID", "");
    writer.add_element("RelationshipClassNames", "", Xml_types::NAMES);
    writer.add_element("AliasName", alias_name_);
    writer.add_element("ModelName", model_name_);
    writer.add_element("HasGlobalID", find_field(Value_type::global_id) != nullptr);
    writer.add_element("GlobalIDFieldName", get_field_name(Value_type::global_id));
    writer.add_element("RasterFieldName", get_field_name(Value_type::raster));
    // The properties are inserted as markup, without escaping, so that they come out exactly as
    // they were read.
    writer.add_raw_element("ExtensionProperties",
                           extension_properties_.empty()
                               ? R"(<PropertyArray xsi:type="typens:ArrayOfPropertySetProperty"/>)"
                               : extension_properties_,
                           "typens:PropertySet");
}

void Tabular_definition::write_tail_(Xml_writer& writer) const {
    writer.add_element("ChangeTracked", get_change_tracked());
    // There are three states: no value writes nothing, an empty value writes a disabled filter
    // with an empty list, and other markup writes an enabled one.
    if (!filtered_field_names_)
        return;
    writer.add_element("FieldFilteringEnabled", !filtered_field_names_->empty());
    if (filtered_field_names_->empty())
        writer.add_empty_element("FilteredFieldNames", Xml_types::NAMES);
    else
        writer.add_raw_element("FilteredFieldNames", *filtered_field_names_, Xml_types::NAMES);
}

void Tabular_definition::read_tail_(Xml_reader& reader) {
    // Without the element, the flag keeps the value it had and the reader stays where it is.
    if (reader.is_element_name_equals("ChangeTracked")) {
        set_change_tracked(reader.get_content_as_bool());
        reader.move_next();
    }
    read_field_filter_(reader);
}

void Tabular_definition::read_field_filter_(Xml_reader& reader) {
    if (!reader.is_element_name_equals("FieldFilteringEnabled"))
        return;
    // Sets an empty but present value, which tells a filter without names from a definition that
    // has no filter elements.
    filtered_field_names_.emplace();
    reader.move_next();
    if (reader.is_element_name_equals("FilteredFieldNames")) {
        filtered_field_names_ = reader.get_current_xml();
        reader.move_next();
    }
}

bool Tabular_definition::has_same_field_filter_(const Tabular_definition& other) const {
    // Presence is compared separately, because value_or("") makes an absent filter look like an
    // empty one.
    return filtered_field_names_.has_value() == other.filtered_field_names_.has_value() &&
           Common::Ascii::equals_ignoring_case(filtered_field_names_.value_or(""),
                                               other.filtered_field_names_.value_or(""));
}

} // namespace Vorl_runtimecore::Geodatabase
