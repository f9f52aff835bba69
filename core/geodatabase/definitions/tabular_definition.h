#pragma once

#include "core/geodatabase/definitions/create_option.h"
#include "core/geodatabase/definitions/field_definition.h"
#include "core/geodatabase/definitions/index_definition.h"
#include "core/geodatabase/definitions/item_definition.h"

namespace Vorl_runtimecore::Geodatabase {

// A Tabular_definition is what the definitions of tables and of relationship classes share: fields,
// indexes and the XML about them. Fields and indexes are found without regard to quotes and case.
class Tabular_definition : public Item_definition {
public:
    // A temporary definition hands out values, so that a loop over them is safe.
    const std::vector<Field_definition>& get_fields() const& { return fields_; }
    std::vector<Field_definition> get_fields() && { return fields_; }
    std::vector<Field_definition>& get_fields_() { return fields_; }
    const std::vector<Field_definition>& get_fields_() const { return fields_; }

    const std::vector<Index_definition>& get_indexes() const& { return indexes_; }
    std::vector<Index_definition> get_indexes() && { return indexes_; }
    std::vector<Index_definition>& get_indexes_() { return indexes_; }
    const std::vector<Index_definition>& get_indexes_() const { return indexes_; }

    // Throws Field_not_found_exception.
    Field_definition get_field(std::string_view name) const;

    // Null when there is none; by type, the first. Good until the definition changes.
    const Field_definition* find_field(std::string_view name) const;
    const Field_definition* find_field(Value_type type) const;

    // Of the first field of that type, or "".
    std::string get_field_name(Value_type type) const;

    // The fields that were added or deleted, and the former names of renamed ones.
    const std::vector<std::string>& get_changed_fields_() const { return changed_fields_.value; }
    void clear_change_tracking_() override;

protected:
    Tabular_definition() = default;
    Tabular_definition(const Tabular_definition&) = default;
    Tabular_definition(Tabular_definition&&) = default;
    Tabular_definition& operator=(const Tabular_definition&) = default;
    Tabular_definition& operator=(Tabular_definition&&) = default;

    // What must happen before a field or an index is added.
    enum class Clash { none, keep_existing, delete_existing };
    Clash clash_of_(const Field_definition& field, Create_option option) const;
    void append_field_(Field_definition field);

    // Returns the stored name. Indexes on the field go with it.
    std::string remove_field_(std::string_view name);

    // Returns the field's previous name if it was renamed, else "".
    std::string replace_field_(const Field_definition& changed);

    // False when an equal index is there already, and stays.
    bool make_room_for_(const Index_definition& index, Create_option option);

    // Takes the indexes but for those that the declaration of an id field implies.
    void adopt_indexes_(std::vector<Index_definition> indexes);

    Field_definition* edit_field_(std::string_view name);

    // From "CatalogPath" to "GPFieldInfoExs"; reading goes on past "ModelName".
    void write_head_(Xml_writer& writer, std::string_view dataset_type,
                     const std::string& object_id_field) const;
    void read_head_(Xml_reader& reader);

    // From "EXTCLSID" to "ExtensionProperties".
    void write_names_(Xml_writer& writer) const;

    // "ChangeTracked" and the field filter, which end a definition; all are optional.
    void write_tail_(Xml_writer& writer) const;
    void read_tail_(Xml_reader& reader);
    void read_field_filter_(Xml_reader& reader);
    bool has_same_field_filter_(const Tabular_definition& other) const;

    std::vector<Field_definition> fields_;
    std::vector<Index_definition> indexes_;

    // These are only carried from the stored XML to the stored XML.
    std::string alias_name_;
    std::string model_name_;
    std::string extension_properties_;                // markup
    std::optional<std::string> filtered_field_names_; // markup

private:
    Unsaved<std::vector<std::string>> changed_fields_;
};

} // namespace Vorl_runtimecore::Geodatabase
