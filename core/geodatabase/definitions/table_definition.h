#pragma once

#include "core/geodatabase/definitions/tabular_definition.h"
#include "core/geometry/model/envelope.h"

#include <array>

namespace Vorl_runtimecore::Geodatabase {

// A Table_definition is the schema of a table, or of a feature class if it has a geometry field.
//
// A table that takes part in something that this system cannot keep consistent, such as a network,
// or a view that nothing can be written through, is not editable: changing its fields, subtypes,
// editor tracking or attachments, and writing its XML, throw Table_not_editable_exception.
class Table_definition final : public Tabular_definition {
public:
    Item_type get_item_type() const override { return Item_type::table; }
    bool get_is_editable() const { return editable_; }
    void set_not_editable_() { editable_ = false; }

    // Renames the spatial index too. Throws Reserved_name_exception.
    void set_name(const std::string& name) override;

    // There can be one field each of the types object id, global id and geometry, and neither these
    // nor the subtype field can be deleted.
    void add_field(Field_definition field, Create_option option = Create_option::fail_existing);
    void delete_field(const std::string& name);

    // Takes a changed, and perhaps renamed, copy of a field; see `validate_field_update`.
    void alter_field(const Field_definition& field);

    // There can be one spatial index.
    void add_index(Index_definition index, Create_option option = Create_option::fail_existing);
    void delete_index(const std::string& name);

    // Quoted; "" when there is none.
    std::string get_spatial_index_name() const;

    // Replaces all subtypes by this one, which becomes the default. The field holds integers.
    void enable_subtypes(const std::string& field, std::int32_t code, const std::string& name);
    void disable_subtypes();

    // A new subtype starts with the fields' own domains and default values.
    void add_subtype(std::int32_t code, const std::string& name);
    void delete_subtype(std::int32_t code);
    void set_default_subtype(std::int32_t code);

    bool get_subtypes_enabled() const { return !subtype_field_.empty(); }
    const std::string& get_subtype_field() const { return subtype_field_; }
    std::int32_t get_default_subtype() const { return default_subtype_; }
    bool get_subtype_exists(std::int32_t code) const { return subtypes_.contains(code); }
    const std::map<std::int32_t, std::string>& get_subtypes() const& { return subtypes_; }
    std::map<std::int32_t, std::string> get_subtypes() && { return subtypes_; }

    // Throws Subtype_invalid_exception when a field has a domain for a code that is no subtype.
    void validate_subtypes() const;

    // Adds the fields that record who made and last changed a row, and when. An empty name leaves
    // that out. Disabling keeps the fields.
    void enable_editor_tracking(const std::string& creator = "created_user",
                                const std::string& creation_time = "created_date",
                                const std::string& editor = "last_edited_user",
                                const std::string& edit_time = "last_edited_date");
    void disable_editor_tracking();
    bool get_editor_tracking_enabled() const;
    const std::string& get_creator_field() const { return tracking_fields_[0]; }
    const std::string& get_creation_time_field() const { return tracking_fields_[1]; }
    const std::string& get_editor_field() const { return tracking_fields_[2]; }
    const std::string& get_edit_time_field() const { return tracking_fields_[3]; }

    void enable_attachments();
    void disable_attachments();
    bool get_attachments_enabled() const { return attachments_enabled_; }

    // Records what the catalog says, on a table that is not editable too.
    void set_attachments_enabled_(bool enabled) { attachments_enabled_ = enabled; }

    // For an attachment table: whose attachments it holds, and by which field it refers to them.
    void set_attachment_table_info_(std::string base_table, std::string key);
    void set_attachment_table_oid_(std::string name) { attachment_base_oid_ = std::move(name); }
    bool is_attachment_table_() const { return !attachment_base_table_.empty(); }
    const std::string& get_attachment_base_table_() const { return attachment_base_table_; }
    const std::string& get_attachment_base_table_oid_() const { return attachment_base_oid_; }
    const std::string& get_attachment_base_table_key_() const { return attachment_base_key_; }

    // Around the features that were stored so far.
    Geometry::Envelope get_extent() const { return extent_; }
    const Geometry::Envelope& get_extent_() const { return extent_; }
    void set_extent_(Geometry::Envelope extent) { extent_ = std::move(extent); }

    // Whether the extent had to grow to hold `envelope`.
    bool update_extent_(const Geometry::Envelope& envelope);

    void alter_geometry_type_(Field_definition::Geometry_type type);

    // Takes the fields and indexes of SQLite's schema, and completes the fields with those it had.
    void set_fields_and_indexes_(std::vector<Field_definition> fields,
                                 std::vector<Index_definition> indexes);

    // Writing needs a name, and a spatial reference on the shape field: Null_value_exception.
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;
    Catalog_dataset_fields get_catalog_dataset_fields_() const override;

    // The order of fields and indexes does not count, nor does the extent.
    bool operator==(const Table_definition& other) const;

private:
    // The subtype field's value for a code. Throws Value_out_of_range_exception.
    Row_value subtype_value_(std::int32_t code) const;
    void follow_field_(const std::string& name, const std::string& new_name);

    void write_subtypes_(Xml_writer& writer) const;
    void write_shape_(Xml_writer& writer, const Field_definition& shape) const;
    void read_subtypes_(Xml_reader& reader);
    void read_subtype_field_(Xml_reader& reader, std::int32_t code);
    void read_editor_tracking_(Xml_reader& reader);
    void read_shape_(Xml_reader& reader, Field_definition& shape);

    std::map<std::int32_t, std::string> subtypes_;
    std::string subtype_field_;
    std::int32_t default_subtype_ = 0;
    std::array<std::string, 4> tracking_fields_; // creator, creation time, editor, edit time
    bool time_in_utc_ = true;
    bool editable_ = true;
    bool attachments_enabled_ = false;
    std::string attachment_base_table_;
    std::string attachment_base_oid_;
    std::string attachment_base_key_;
    Geometry::Envelope extent_;
};

} // namespace Vorl_runtimecore::Geodatabase
