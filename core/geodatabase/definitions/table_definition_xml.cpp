// The stored form of a Table_definition.

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/definitions/table_definition.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Ties a shape type to its XML text and its catalog code. Writing looks a row up by type, reading
// by text.
struct Stored_shape_type {
    Field_definition::Geometry_type type;
    std::string_view text;
    std::int32_t catalog_code;
    bool is_read; // a field of curves is read as one of no particular type
};

// Types and texts must each stay unique, because both lookups take the first match. The texts and
// codes are stored forms, so changing one alters how existing data is understood.
constexpr Stored_shape_type stored_shape_types[] = {
    {Geometry::Geometry::GEOMETRY_POINT, "vorlGeometryPoint", 1, true},
    {Geometry::Geometry::GEOMETRY_MULTI_POINT, "vorlGeometryMultipoint", 2, true},
    {Geometry::Geometry::GEOMETRY_POLYLINE, "vorlGeometryPolyline", 3, true},
    {Geometry::Geometry::GEOMETRY_POLYGON, "vorlGeometryPolygon", 4, true},
    {Geometry::Geometry::GEOMETRY_ENVELOPE, "vorlGeometryEnvelope", 5, true},
    {Geometry::Geometry::GEOMETRY_LINE, "vorlGeometryLine", 13, true},
    {Geometry::Geometry::GEOMETRY_CUBIC_BEZIER, "vorlGeometryBezier3Curve", 15, false},
    {Geometry::Geometry::GEOMETRY_ELLIPTIC_ARC, "vorlGeometryEllipticArc", 16, false}};

// Returns a pointer into the constant table, or null for a type without a row. The callers treat
// null differently: the catalog fields throw, while write_shape_ writes a null geometry type.
const Stored_shape_type* stored_shape_type(const Field_definition& shape) {
    const auto found =
        std::ranges::find(stored_shape_types, shape.get_shape_type(), &Stored_shape_type::type);
    return found == std::end(stored_shape_types) ? nullptr : found;
}

// In the order of `Table_definition::tracking_fields_`.
constexpr std::string_view tracking_elements[] = {"CreatorFieldName", "CreatedAtFieldName",
                                                  "EditorFieldName", "EditedAtFieldName"};

void write_subtype_field(Xml_writer& writer, const Field_definition& field, std::int32_t code) {
    const std::string domain = field.get_domain_for_subtype(code);
    const Row_value value = field.get_default_value_for_subtype(code);
    // A field with neither a domain nor a default for this code gets no element at all, and
    // reading then leaves it without either.
    if (domain.empty() && value.is_null())
        return;
    writer.start_element("SubtypeFieldInfo", "typens:SubtypeFieldInfo");
    writer.add_element("FieldName", field.get_name());
    // An empty DomainName stands for no domain; read_subtype_field_ checks for content before it
    // sets one.
    if (domain.empty())
        writer.add_empty_element("DomainName");
    else
        writer.add_element("DomainName", domain);
    // A date is stored as its OLE number rather than as a date, and read_subtype_field_ converts
    // it back by looking at the type of the field. The two must change together.
    if (value.get_type() == Value_type::date)
        write_value_with_type(writer, "DefaultValue",
                              Row_value(value.as<Common::Date_time>().to_ole()));
    else if (!value.is_null())
        write_value_with_type(writer, "DefaultValue", value);
    writer.add_end_element("SubtypeFieldInfo");
}

} // namespace

Catalog_dataset_fields Table_definition::get_catalog_dataset_fields_() const {
    // The path is the name behind one backslash, so a table called roads gets \roads.
    Catalog_dataset_fields columns{.path = "\\" + get_name(), .properties = 1};
    if (const Field_definition* shape = find_field(Value_type::geometry)) {
        const Stored_shape_type* type = stored_shape_type(*shape);
        // A feature class needs a catalog code for its shape, so a type outside the table is an
        // error here. A polygon field, for instance, gives subtype2 the value 4.
        if (!type)
            throw Invalid_shape_type_exception("", this_library);
        columns.subtype1 = 1;
        columns.subtype2 = type->catalog_code;
        columns.info1 = shape->get_name();
    }
    return columns;
}

// Elements are written in the order in which read_ consumes them. The reader moves forward and
// skips some elements by position, so a new or moved element needs the same change there.
void Table_definition::write_(Xml_writer& writer, bool is_root) const {
    if_not_editable_throw(*this);
    const Field_definition* shape = find_field(Value_type::geometry);
    const char* const element = shape ? Xml_types::FEATURE_CLASS : Xml_types::TABLE;
    writer.start_item(element, is_root);
    write_head_(writer, shape ? "vorlDTFeatureClass" : "vorlDTTable",
                get_field_name(Value_type::object_id));
    writer.add_element("CLSID", shape ? "{52353152-891A-11D0-BEC6-00805F7C4268}"
                                      : "{7A566981-C114-11D2-8A28-006097AFF44E}");
    write_names_(writer);
    // The subtype elements are left out as a whole when there are none; read_ recognises them by
    // the leading SubtypeFieldName.
    if (!subtypes_.empty())
        write_subtypes_(writer);
    // A table with a membership is not editable, so there is never one to write.
    writer.add_element("ControllerMemberships", "", "typens:ArrayOfControllerMembership");
    writer.add_element("EditorTrackingEnabled", get_editor_tracking_enabled());
    // Empty names are written too, because read_editor_tracking_ reads all four elements by name
    // and in this order.
    for (std::size_t i = 0; i < tracking_fields_.size(); ++i)
        writer.add_element(tracking_elements[i], tracking_fields_[i]);
    writer.add_element("IsTimeInUTC", time_in_utc_);
    if (shape)
        write_shape_(writer, *shape);
    write_tail_(writer);
    writer.add_end_element(element);
}

void Table_definition::write_subtypes_(Xml_writer& writer) const {
    writer.add_element("SubtypeFieldName", subtype_field_);
    writer.add_element("DefaultSubtypeCode", default_subtype_);
    writer.start_element("Subtypes", "typens:ArrayOfSubtype");
    for (const auto& [code, name] : subtypes_) {
        writer.start_element("Subtype", "typens:Subtype");
        writer.add_element("SubtypeName", name);
        writer.add_element("SubtypeCode", code);
        writer.start_element("FieldInfos", "typens:ArrayOfSubtypeFieldInfo");
        // Each subtype is offered all the fields, and write_subtype_field drops those with nothing
        // to say. Three subtypes and ten fields give at most thirty entries.
        for (const Field_definition& field : fields_)
            write_subtype_field(writer, field, code);
        writer.add_end_element("FieldInfos");
        writer.add_end_element("Subtype");
    }
    writer.add_end_element("Subtypes");
}

void Table_definition::write_shape_(Xml_writer& writer, const Field_definition& shape) const {
    // Checked before the first shape element is written, since the reference is dereferenced at
    // the end of this method.
    if (!shape.get_spatial_ref())
        throw Common::Null_value_exception("The shape field has no spatial reference.",
                                           this_library);
    const Stored_shape_type* type = stored_shape_type(shape);
    writer.add_element("FeatureType", "vorlFTSimple");
    writer.add_element("ShapeType", type ? type->text : "vorlGeometryNull");
    writer.add_element("ShapeFieldName", shape.get_name());
    writer.add_element("HasM", shape.get_has_m());
    writer.add_element("HasZ", shape.get_has_z());
    // Derived from the index list at the time of writing. read_shape_ passes over it, so the
    // indexes themselves remain the source.
    writer.add_element("HasSpatialIndex", !get_spatial_index_name().empty());
    writer.add_element("AreaFieldName", "");
    writer.add_element("LengthFieldName", "");
    shape.get_spatial_ref()->write(writer);
}

void Table_definition::read_(Xml_reader& reader) {
    const bool is_feature_class = reader.is_item(Xml_types::FEATURE_CLASS);
    reader.move_into_item(is_feature_class ? Xml_types::FEATURE_CLASS : Xml_types::TABLE);
    read_head_(reader);
    reader.pass_over(3);
    // The extension properties are kept as raw XML, and must be copied before the next call moves
    // the reader past them.
    extension_properties_ = reader.get_current_xml();
    reader.skip_element("ExtensionProperties");
    if (reader.is_element_name_equals("SubtypeFieldName"))
        read_subtypes_(reader);

    // One membership is enough to make the table not editable. The entries are checked for their
    // form but not kept, which is harmless to the stored XML because write_ refuses such a table.
    if (reader.move_to_inner("ControllerMemberships")) {
        do {
            require_xml(reader.is_element_name_equals("ControllerMembership") &&
                        !reader.get_attribute_value(Xml_types::XSITYPE).empty());
        } while (reader.move_next());
        reader.move_out_of_inner();
        editable_ = false;
    }
    // Steps past ControllerMemberships itself, whether it was empty or has just been read and
    // left.
    reader.pass_over();
    read_editor_tracking_(reader);
    read_field_filter_(reader);

    const auto shape =
        std::ranges::find(fields_, Value_type::geometry, &Field_definition::get_type);
    // The shape elements complete a geometry field that is already in the list, so the fields have
    // to be read before this point.
    if (is_feature_class && shape != fields_.end())
        read_shape_(reader, *shape);
    read_tail_(reader);
    reader.move_out_of_inner();
}

void Table_definition::read_subtypes_(Xml_reader& reader) {
    // Must be known before the field entries are read, because read_subtype_field_ compares their
    // names with it.
    subtype_field_ = reader.read_string("SubtypeFieldName");
    default_subtype_ = reader.read_int32("DefaultSubtypeCode");
    reader.move_to_nonempty_inner("Subtypes");
    for (; reader.is_element_name_equals("Subtype"); reader.move_next()) {
        require_xml(reader.move_to_inner());
        std::string name = reader.read_string("SubtypeName");
        const std::int32_t code = reader.read_int32("SubtypeCode");
        // A second subtype with the same code makes the XML invalid instead of replacing the
        // first.
        require_xml(subtypes_.emplace(code, std::move(name)).second);
        require_xml(reader.is_element_name_equals("FieldInfos"));
        reader.for_each_child("SubtypeFieldInfo", [&] {
            require_xml(reader.move_to_inner());
            read_subtype_field_(reader, code);
            reader.move_out_of_inner();
        });
        reader.move_out_of_inner();
    }
    // Leaving the list puts the reader back on Subtypes, and the next call moves beyond it to what
    // follows.
    reader.move_out_of_inner();
    reader.pass_over();
}

void Table_definition::read_subtype_field_(Xml_reader& reader, std::int32_t code) {
    const std::string name = reader.read_string("FieldName");
    // Entries for the subtype field itself are ignored, in line with add_subtype. Returning with
    // elements unread is fine, as the caller leaves the whole SubtypeFieldInfo afterwards.
    if (name_equals(name)(subtype_field_))
        return;
    Field_definition* field = edit_field_(name);
    // An entry for a field that the table does not have makes the XML invalid.
    require_xml(field);
    if (reader.is_element_name_equals("DomainName")) {
        if (reader.has_content())
            field->set_domain_for_subtype(code, reader.get_content_as_string());
        reader.move_next();
    }
    if (!reader.is_element_name_equals("DefaultValue"))
        return;
    Row_value value = read_value_with_type(reader);
    // Undoes the conversion in write_subtype_field. The field's type decides, because a float64 in
    // a field of another type is an ordinary number; a value already typed as a date is left
    // alone.
    if (field->get_type() == Value_type::date && value.get_type() == Value_type::float64)
        value = Row_value(Common::Date_time::from_ole(double(value)));
    if (!value.is_null())
        field->set_default_value_for_subtype(code, value);
}

void Table_definition::read_editor_tracking_(Xml_reader& reader) {
    // The flag is not read, since get_editor_tracking_enabled derives the answer from the four
    // names.
    reader.skip_element("EditorTrackingEnabled");
    for (std::size_t i = 0; i < tracking_fields_.size(); ++i)
        tracking_fields_[i] = reader.read_string(tracking_elements[i]);
    // An empty IsTimeInUTC leaves the member as it was, which is true for a new definition.
    if (reader.has_content())
        time_in_utc_ = reader.get_content_as_bool();
    reader.skip_element("IsTimeInUTC");
    // Tracked times that are not in UTC make the table not editable. Without tracking the setting
    // has no such effect.
    if (!time_in_utc_ && get_editor_tracking_enabled())
        editable_ = false;
}

void Table_definition::read_shape_(Xml_reader& reader, Field_definition& shape) {
    // Other feature types can still be read, but not edited or written back. Reading goes on so
    // that the rest of the schema is available.
    if (reader.read_string("FeatureType") != "vorlFTSimple")
        editable_ = false;
    const auto type = std::ranges::find(stored_shape_types, reader.read_string("ShapeType"),
                                        &Stored_shape_type::text);
    // An unknown text, or a row marked as not read, leaves the field's shape type unchanged. This
    // covers the vorlGeometryNull that write_shape_ emits for a type without a row.
    if (type != std::end(stored_shape_types) && type->is_read)
        shape.set_shape_type(type->type);
    // Skips ShapeFieldName, since the field was already found by its geometry type.
    reader.pass_over();
    shape.set_has_m(reader.read_bool("HasM"));
    shape.set_has_z(reader.read_bool("HasZ"));
    reader.pass_over();
    reader.skip_element("AreaFieldName");
    reader.skip_element("LengthFieldName");
    // GeometryStorage is optional: write_shape_ does not produce it, but XML that contains it can
    // be read.
    if (reader.is_element_name_equals("GeometryStorage"))
        reader.pass_over();
    shape.read_spatial_ref(reader);
    reader.pass_over();
}

} // namespace Vorl_runtimecore::Geodatabase
