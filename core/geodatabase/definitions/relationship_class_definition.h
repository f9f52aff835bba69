#pragma once

#include "core/geodatabase/definitions/tabular_definition.h"

namespace Vorl_runtimecore::Geodatabase {

class Relationship_class;

// A Relationship_class_definition describes a stored link between an origin and a destination
// table.
//
// In a simple class the destination rows hold their origin's key in the origin foreign key. A class
// that is many-to-many or has fields keeps both foreign keys in a table of its own name instead.
class Relationship_class_definition final : public Tabular_definition {
public:
    using Item_t = Relationship_class;

    enum class Cardinality { one_to_one = 0, one_to_many = 1, many_to_many = 2 };

    Item_type get_item_type() const override { return Item_type::relationship_class; }

    // A primary key that is left empty becomes the table's global id, or else its object id.
    const std::string& get_origin_table() const { return origin_.table; }
    const std::string& get_origin_primary_key() const { return origin_.primary_key; }
    const std::string& get_origin_foreign_key() const { return origin_.foreign_key; }
    const std::string& get_destination_table() const { return destination_.table; }
    const std::string& get_destination_primary_key() const { return destination_.primary_key; }
    const std::string& get_destination_foreign_key() const { return destination_.foreign_key; }
    void set_origin_table(const std::string& name) { origin_.table = name; }
    void set_origin_primary_key(const std::string& name) { origin_.primary_key = name; }
    void set_origin_foreign_key(const std::string& name) { origin_.foreign_key = name; }
    void set_destination_table(const std::string& name) { destination_.table = name; }
    void set_destination_primary_key(const std::string& name) { destination_.primary_key = name; }
    void set_destination_foreign_key(const std::string& name) { destination_.foreign_key = name; }

    Cardinality get_cardinality() const { return cardinality_; }
    void set_cardinality(Cardinality cardinality) { cardinality_ = cardinality; }

    // Whether deleting an origin row deletes its destination rows.
    bool get_composite() const { return composite_; }
    void set_composite(bool composite) { composite_ = composite; }

    bool get_is_attachment_relationship() const { return is_attachment_; }
    void set_is_attachment_relationship_() { is_attachment_ = true; }

    bool requires_table_() const {
        return cardinality_ == Cardinality::many_to_many || !fields_.empty();
    }

    // As on a table, but there can be no geometry or raster field, the foreign keys cannot be
    // deleted, and deleting an index that is
    // not there is no error.
    void add_field(Field_definition field, Create_option option = Create_option::fail_existing);
    void delete_field(const std::string& name);
    void alter_field(const Field_definition& field);
    void add_index(Index_definition index, Create_option option = Create_option::fail_existing);
    void delete_index(const std::string& name);

    // Takes the fields and indexes of the class's own table, if it needs one. A field that it had
    // already stays as it was.
    void set_fields_and_indexes_(std::vector<Field_definition> fields,
                                 std::vector<Index_definition> indexes);

    // These follow a change of the origin or the destination table, which may be the same one.
    // `field_renamed_` returns whether the field was a key; `field_dropped_` then throws
    // Relationship_class_key_exception.
    void item_renamed_(Item_type type, const std::string& old_name, const std::string& new_name);
    bool field_renamed_(const std::string& table, const std::string& old_name,
                        const std::string& new_name);
    void field_dropped_(const std::string& table, const std::string& field) const;

    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;
    Catalog_dataset_fields get_catalog_dataset_fields_() const override;

    bool operator==(const Relationship_class_definition& other) const;

private:
    struct Side {
        bool operator==(const Side& other) const;
        void write_table(Xml_writer& writer, const std::string& role) const;
        void write_keys(Xml_writer& writer, const std::string& role) const;
        void read_table(Xml_reader& reader, const std::string& role);
        void read_keys(Xml_reader& reader, const std::string& role);

        std::string table;
        std::string primary_key;
        std::string foreign_key;
    };

    void read_table_part_(Xml_reader& reader);

    Side origin_;
    Side destination_;
    Cardinality cardinality_ = Cardinality::one_to_many;
    bool composite_ = false;
    bool is_attachment_ = false;

    // These are only carried from the stored XML to the stored XML.
    std::string forward_path_label_;
    std::string backward_path_label_;
    std::string notification_ = "vorlRelNotificationNone";
    std::string rules_; // markup
};

} // namespace Vorl_runtimecore::Geodatabase
