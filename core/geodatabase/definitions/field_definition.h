#pragma once

#include "core/geodatabase/base/row_value.h"
#include "core/geodatabase/definitions/spatial_ref.h"
#include "core/geometry/model/geometry.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

enum class Nullable { not_nullable = 0, nullable = 1 };

// A Field_definition describes one column of a table or of an attributed relationship class.
class Field_definition {
public:
    using Geometry_type = Geometry::Geometry::Geometry_type;
    using Geometry_storage = Geodatabase::Geometry_storage;

    Field_definition() = default;

    // An object id or a global id is neither nullable nor editable, and an object id not deletable.
    // `width` is the length of a text, or 0.
    Field_definition(std::string name, Value_type type, std::int32_t width = 0);
    Field_definition(std::string name, std::string alias, Value_type type, std::int32_t width = 0);

    // These make no such exception.
    Field_definition(std::string name, Value_type type, Nullable nullable, std::int32_t width = 0);
    Field_definition(std::string name, std::string alias, Value_type type, Nullable nullable,
                     std::int32_t width = 0);

    // A shape field without z and m.
    Field_definition(std::string name, Geometry_type type, Geometry::Spatial_reference::Code code);
    Field_definition(std::string name, Geometry_type type, const std::string& reference_text);
    Field_definition(std::string name, Geometry_type type, std::shared_ptr<Spatial_ref> reference);

    const std::string& get_name() const { return name_; }
    void set_name(std::string name);

    const std::string& get_alias_name() const { return alias_name_; }
    void set_alias_name(std::string alias) { alias_name_ = std::move(alias); }

    Value_type get_type() const { return type_; }
    void set_type(Value_type type);

    std::int32_t get_width() const { return width_; }
    void set_width(std::int32_t width) { width_ = width; }

    bool get_nullable() const { return nullable_; }
    // Throws Id_field_not_nullable_exception for an object id or a global id.
    void set_nullable(bool nullable);

    bool get_editable() const { return editable_; }
    void set_not_editable() { editable_ = false; }
    bool get_deletable() const { return deletable_; }
    void set_not_deletable() { deletable_ = false; }

    // Domains by name; "" is none.
    const std::string& get_domain() const { return domain_; }
    void set_domain(std::string domain) { domain_ = std::move(domain); }
    void remove_domain() { domain_.clear(); }
    std::string get_domain_for_subtype(std::int32_t code) const;
    void set_domain_for_subtype(std::int32_t code, std::string domain);
    void remove_domain_from_subtype(std::int32_t code) { subtype_domains_.erase(code); }
    std::vector<std::int32_t> get_subtypes_for_domains() const;

    // Drops the domains and default values of all subtypes.
    void remove_subtypes();

    // A null value is none. The setters take the field's own type, and a double for any number that
    // can hold it; they throw for all else.
    const Row_value& get_default_value() const { return default_value_; }
    void set_default_value(const Row_value& value);
    void remove_default_value() { default_value_.set_null(); }
    Row_value get_default_value_for_subtype(std::int32_t code) const;
    void set_default_value_for_subtype(std::int32_t code, const Row_value& value);
    void remove_default_value_from_subtype(std::int32_t code) { subtype_defaults_.erase(code); }

    // Without a spatial reference these give 0, "" and null.
    std::int32_t get_spatial_reference_code() const;
    std::string get_spatial_reference_text() const;
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const;
    const std::shared_ptr<Spatial_ref>& get_spatial_ref() const { return spatial_ref_; }
    void set_spatial_reference_code(Geometry::Spatial_reference::Code code);
    void set_spatial_ref_(std::shared_ptr<Spatial_ref> value) { spatial_ref_ = std::move(value); }
    void read_spatial_ref(Xml_reader& reader);

    Geometry_type get_shape_type() const { return shape_type_; }
    void set_shape_type(Geometry_type type) { shape_type_ = type; }
    bool get_has_z() const { return has_z_; }
    void set_has_z(bool has_z) { has_z_ = has_z; }
    bool get_has_m() const { return has_m_; }
    void set_has_m(bool has_m) { has_m_ = has_m; }
    Geometry_storage get_geometry_storage() const { return geometry_storage_; }
    void set_geometry_storage_(Geometry_storage storage) { geometry_storage_ = storage; }

    // A rename that is not stored yet. Unlike an item's, it is copied with the field.
    bool is_renamed_() const { return !former_name_.empty(); }
    const std::string& get_original_name_() const { return is_renamed_() ? former_name_ : name_; }
    void clear_change_tracking_() { former_name_.clear(); }

    // Becomes `changed`, but keeps its alias if that has none, and the name of its stored column
    // through any number of renames.
    void alter_(const Field_definition& changed);

    // Completes a field that was read from SQLite's schema with what the catalog knows of it.
    void merge_with_serialized_(const Field_definition& stored);

    // The element holds neither the width, the subtypes' values nor anything about shapes.
    void write_(Xml_writer& writer, bool is_root) const;
    void read_(Xml_reader& reader);

    // Names compare without regard to case. A width of 0, an empty alias and a missing spatial
    // reference agree with any.
    bool operator==(const Field_definition& other) const;

private:
    void write_default_value_(Xml_writer& writer) const;

    std::string name_;
    std::string former_name_;
    std::string alias_name_;
    std::string model_name_;
    Value_type type_ = Value_type::null;
    std::int32_t width_ = 0;
    bool nullable_ = true;
    bool editable_ = true;
    bool deletable_ = true;
    bool domain_fixed_ = false;
    std::string domain_;
    Row_value default_value_;
    std::map<std::int32_t, std::string> subtype_domains_;
    std::map<std::int32_t, Row_value> subtype_defaults_;
    std::shared_ptr<Spatial_ref> spatial_ref_;
    Geometry_type shape_type_ = Geometry::Geometry::GEOMETRY_UNKNOWN;
    bool has_z_ = false;
    bool has_m_ = false;
    Geometry_storage geometry_storage_ = Geometry_storage::zq_shape;
};

} // namespace Vorl_runtimecore::Geodatabase
