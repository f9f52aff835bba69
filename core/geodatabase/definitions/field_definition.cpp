/*
 * Holds what describes one column: its name, type, flags, default values, domains and spatial
 * reference, and moves part of that to and from XML. Default values are fitted to the field's type
 * when they are set, so the type has to be in place first. A definition read from XML lacks what
 * write_ leaves out, such as the width, and merge_with_serialized_ fills some of these gaps from
 * the column itself. Equality is lenient for the same kind of gap: a width, alias or spatial
 * reference that one side lacks does not count as a difference.
 */
#include "core/geodatabase/definitions/field_definition.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geodatabase {

using Common::Ascii::equals_ignoring_case;

namespace {

// Fields of these types can't be made nullable through set_nullable, and set_type fixes their
// flags.
bool is_id_type(Value_type type) {
    return type == Value_type::object_id || type == Value_type::global_id;
}

// Dates count as OLE automation dates.
double stored_number(const Row_value& value) {
    switch (value.get_type()) {
    case Value_type::int16:
        return std::int16_t(value);
    case Value_type::int32:
        return std::int32_t(value);
    case Value_type::int64:
        // Beyond 2^53 neighbouring integers share a double: 9007199254740993 becomes
        // 9007199254740992.
        return double(std::int64_t(value));
    case Value_type::float32:
        return float(value);
    case Value_type::date:
        return value.as<Common::Date_time>().to_ole();
    default:
        return double(value);
    }
}

// A value of the field's own type passes unchanged. Of the others only a float64 is converted, and
// only if the number survives: for an int32 field 3.0 becomes 3, while 2.5 throws.
Row_value converted_default(const Row_value& value, Value_type type) {
    if (value.get_type() == type)
        return value;
    if (value.get_type() != Value_type::float64)
        throw Common::Internal_error_exception("Non-convertible value type in convert.",
                                               this_library);
    const Row_value converted = number_as(type, double(value));
    if (converted.is_null())
        throw Common::Sqlite_mismatch_exception("Wrong value type for default value", this_library);
    // Compares the result with the input to catch a lost fraction or digit. Float32 is exempt,
    // since even 0.1 changes when it is rounded to a float.
    if (type != Value_type::float32 && stored_number(converted) != double(value))
        throw Common::Sqlite_mismatch_exception("", this_library);
    return converted;
}

Row_value read_numeric_default(const Xml_reader& reader, Value_type type) {
    // Reverses stored_number, so a date arrives here as its OLE number and has to be handled apart
    // from the plain numbers.
    const double number = reader.get_content_as_double();
    if (type == Value_type::date)
        return Row_value(Common::Date_time::from_ole(number));
    // The largest 64-bit integer is written as a double that lies just beyond it.
    if (type == Value_type::int64 && number == 0x1p63)
        return Row_value(std::int64_t(INT64_MAX));
    // Unlike converted_default, this does not compare the result with the number read; only a null
    // result throws.
    Row_value value = number_as(type, number);
    if (value.is_null())
        throw Common::Sqlite_mismatch_exception("", this_library);
    return value;
}

} // namespace

Field_definition::Field_definition(std::string name, Value_type type, std::int32_t width)
    : Field_definition(std::move(name), "", type, width) {}

Field_definition::Field_definition(std::string name, std::string alias, Value_type type,
                                   std::int32_t width)
    : name_(std::move(name)), alias_name_(std::move(alias)), width_(width) {
    // Goes through set_type instead of the initializer list, so that an id type also gets its
    // fixed flags.
    set_type(type);
}

Field_definition::Field_definition(std::string name, Value_type type, Nullable nullable,
                                   std::int32_t width)
    : Field_definition(std::move(name), "", type, nullable, width) {}

Field_definition::Field_definition(std::string name, std::string alias, Value_type type,
                                   Nullable nullable, std::int32_t width)
    : name_(std::move(name)), alias_name_(std::move(alias)), type_(type), width_(width),
      nullable_(nullable == Nullable::nullable) {}

Field_definition::Field_definition(std::string name, Geometry_type type,
                                   Geometry::Spatial_reference::Code code)
    : Field_definition(std::move(name), type, Spatial_ref::create(code)) {}

Field_definition::Field_definition(std::string name, Geometry_type type,
                                   const std::string& reference_text)
    : Field_definition(std::move(name), type, Spatial_ref::create(reference_text)) {}

// Keeps the pointer and not a copy, so the field shares the reference with the caller. The other
// two geometry constructors create one and end up here.
Field_definition::Field_definition(std::string name, Geometry_type type,
                                   std::shared_ptr<Spatial_ref> reference)
    : name_(std::move(name)), type_(Value_type::geometry), spatial_ref_(std::move(reference)),
      shape_type_(type) {}

void Field_definition::set_name(std::string name) {
    // The exchange stores the new name and hands back the old one. Only the last step is
    // remembered: after a, b and c in turn, the former name is b.
    former_name_ = std::exchange(name_, std::move(name));
}

void Field_definition::set_type(Value_type type) {
    type_ = type;
    // An object id can't be deleted, a global id can. Changing to any other type leaves the three
    // flags as they are, so those set here remain after a change away from an id type.
    if (is_id_type(type)) {
        nullable_ = editable_ = false;
        deletable_ = type == Value_type::global_id;
    }
}

void Field_definition::set_nullable(bool nullable) {
    // Tested before the change, so a refused call alters nothing. Passing false is accepted for
    // every type.
    if (nullable && is_id_type(type_))
        throw Id_field_not_nullable_exception("", this_library);
    nullable_ = nullable;
}

std::string Field_definition::get_domain_for_subtype(std::int32_t code) const {
    const auto found = subtype_domains_.find(code);
    // An empty result can mean that the subtype has no entry or that an empty domain was set for
    // it; get_subtypes_for_domains lists the code only in the second case.
    return found == subtype_domains_.end() ? "" : found->second;
}

void Field_definition::set_domain_for_subtype(std::int32_t code, std::string domain) {
    subtype_domains_[code] = std::move(domain);
}

std::vector<std::int32_t> Field_definition::get_subtypes_for_domains() const {
    std::vector<std::int32_t> codes;
    // Takes the codes from the domains alone, so a subtype that has just a default value is not
    // listed.
    for (const auto& [code, domain] : subtype_domains_)
        codes.push_back(code);
    return codes;
}

void Field_definition::remove_subtypes() {
    // Domains and defaults are kept in separate maps by subtype code, so both must be cleared. The
    // field's own domain and default value stay.
    subtype_domains_.clear();
    subtype_defaults_.clear();
}

void Field_definition::set_default_value(const Row_value& value) {
    // Converts for the type of this moment; a later set_type does not convert the stored value
    // again.
    default_value_ = converted_default(value, type_);
}

Row_value Field_definition::get_default_value_for_subtype(std::int32_t code) const {
    const auto found = subtype_defaults_.find(code);
    // Gives a null value for a subtype without an entry and does not fall back on the field's own
    // default.
    return found == subtype_defaults_.end() ? Row_value() : found->second;
}

void Field_definition::set_default_value_for_subtype(std::int32_t code, const Row_value& value) {
    // The conversion runs before the map is touched, so if it throws, the subtype keeps its former
    // default.
    subtype_defaults_.insert_or_assign(code, converted_default(value, type_));
}

std::int32_t Field_definition::get_spatial_reference_code() const {
    // Zero stands for a field without a spatial reference.
    return spatial_ref_ ? spatial_ref_->get_wkid() : 0;
}

std::string Field_definition::get_spatial_reference_text() const {
    return spatial_ref_ ? spatial_ref_->get_spatial_ref()->get_text() : "";
}

std::shared_ptr<Geometry::Spatial_reference> Field_definition::get_spatial_reference() const {
    return spatial_ref_ ? spatial_ref_->get_spatial_ref() : nullptr;
}

void Field_definition::set_spatial_reference_code(Geometry::Spatial_reference::Code code) {
    // Puts a new object in place of the old one, so whoever shares the old one sees no change.
    spatial_ref_ = Spatial_ref::create(code);
}

void Field_definition::read_spatial_ref(Xml_reader& reader) {
    // Starts from a new object, since the present one may be shared with others, who would see it
    // change while it is read.
    spatial_ref_ = Spatial_ref::init();
    spatial_ref_->read(reader);
}

void Field_definition::alter_(const Field_definition& changed) {
    // Works on a copy, so this field's old alias and former name can still be read until the final
    // assignment.
    Field_definition altered = changed;
    if (altered.alias_name_.empty())
        altered.alias_name_ = alias_name_;
    // Keeps the earliest name over several changes: if this field went from a to b and the change
    // renames b to c, the result is c with a as its former name.
    if (is_renamed_())
        altered.former_name_ = former_name_;
    *this = std::move(altered);
}

// The stored definition wins except where it has nothing to offer. A column Height stored as
// HEIGHT keeps its own spelling, but stored as height it takes the stored one.
void Field_definition::merge_with_serialized_(const Field_definition& stored) {
    Field_definition merged = stored;
    // Some writers store names in capitals only; then the column has the better spelling.
    if (equals_ignoring_case(name_, stored.name_) &&
        std::ranges::none_of(stored.name_, Common::Ascii::is_lower))
        merged.name_ = name_;
    // The XML of write_ has no width, so a definition that came from it can't supply one.
    if (stored.width_ <= 0)
        merged.width_ = width_;
    // Neither this nor the geometry storage is part of the XML, so both must be carried over from
    // this field.
    merged.former_name_ = former_name_;
    merged.geometry_storage_ = geometry_storage_;
    *this = std::move(merged);
}

// The order of elements matters to read_: it looks for the alias, model name and domain before
// FieldType, for the default value between FieldType and IsNullable, and for the other flags after
// that.
void Field_definition::write_(Xml_writer& writer, bool is_root) const {
    const char* const element = is_root ? Xml_types::FIELDINFO_FULLNAME : Xml_types::FIELDINFO;
    writer.begin_start_element(element);
    if (is_root)
        add_namespaces(writer);
    writer.add_attribute(Xml_types::XSITYPE, Xml_types::FIELDINFO_FULLNAME);
    writer.end_start_element();

    writer.add_element("Name", quote_only_if_required(name_));
    writer.add_element("Alias", alias_name_);
    writer.add_element("ModelName", model_name_);
    if (!domain_.empty())
        writer.add_element("DomainName", domain_);
    writer.start_element("FieldType");
    write_fieldtype_text(writer, type_);
    writer.add_end_element("FieldType");
    if (!default_value_.is_null())
        write_default_value_(writer);
    writer.add_element("IsNullable", nullable_);
    if (domain_fixed_)
        writer.add_element("DomainFixed", true);
    // Required is the opposite of deletable_. Like DomainFixed and Editable, it is written only
    // when it departs from the usual state.
    if (!deletable_)
        writer.add_element("Required", true);
    if (!editable_)
        writer.add_element("Editable", false);
    writer.add_end_element(element);
}

void Field_definition::write_default_value_(Xml_writer& writer) const {
    // Dates go out as OLE numbers. Converting a zero serves to find out whether the type takes
    // numbers at all; one that doesn't, and is neither text nor date, throws.
    if (type_ == Value_type::string)
        writer.add_element("DefaultValueString", default_value_.as<std::string>());
    else if (type_ == Value_type::date || !number_as(type_, 0).is_null())
        writer.add_element("DefaultValueNumeric", stored_number(default_value_));
    else
        throw Default_value_not_supported_exception("", this_library);
}

void Field_definition::read_(Xml_reader& reader) {
    const auto at = [&](std::string_view name) { return reader.is_element_name_equals(name); };

    reader.move_into_item(Xml_types::FIELDINFO);
    name_ = unqualify(reader.read_string("Name"));
    // Elements up to FieldType may come in any order or be absent, and unknown ones are passed
    // over.
    for (; !at("FieldType"); reader.pass_over()) {
        if (at("Alias"))
            alias_name_ = reader.get_content_as_string();
        else if (at("ModelName"))
            model_name_ = reader.get_content_as_string();
        else if (at("DomainName"))
            domain_ = reader.get_content_as_string();
    }
    // The type must be known before the next loop, where read_numeric_default needs it to convert
    // the number.
    type_ = read_fieldtype_from_text(reader.read_string("FieldType"));
    for (; !at("IsNullable"); reader.pass_over()) {
        if (at("DefaultValueNumeric"))
            default_value_ = read_numeric_default(reader, type_);
        else if (at("DefaultValueString"))
            default_value_ = Row_value(reader.get_content_as_string());
    }
    nullable_ = reader.get_content_as_bool();
    // For DomainFixed and Required the presence of the element decides and its content is not
    // read; Editable is read for its value. Flags without an element keep the value they had
    // before the call.
    while (reader.move_next()) {
        if (at("Editable"))
            editable_ = reader.get_content_as_bool();
        else if (at("DomainFixed"))
            domain_fixed_ = true;
        else if (at("Required"))
            deletable_ = false;
    }
    reader.move_out_of_inner();
}

bool Field_definition::operator==(const Field_definition& other) const {
    // Ties references, so nothing is copied. The former name and the geometry storage are left out
    // of the comparison altogether.
    const auto exact = [](const Field_definition& f) {
        return std::tie(f.type_, f.nullable_, f.editable_, f.deletable_, f.subtype_domains_,
                        f.default_value_, f.subtype_defaults_, f.shape_type_, f.has_z_, f.has_m_,
                        f.domain_fixed_);
    };
    // Since a zero width matches any other, equality does not carry over: widths 10 and 20 both
    // equal 0 but not each other. Don't build sets or groups on this operator. Spatial references
    // compare by their wkid alone.
    return exact(*this) == exact(other) && equals_ignoring_case(name_, other.name_) &&
           equals_ignoring_case(domain_, other.domain_) &&
           equals_ignoring_case(model_name_, other.model_name_) &&
           (width_ == other.width_ || width_ == 0 || other.width_ == 0) &&
           (!spatial_ref_ || !other.spatial_ref_ ||
            spatial_ref_->get_wkid() == other.spatial_ref_->get_wkid()) &&
           (alias_name_.empty() || other.alias_name_.empty() ||
            equals_ignoring_case(alias_name_, other.alias_name_));
}

} // namespace Vorl_runtimecore::Geodatabase
