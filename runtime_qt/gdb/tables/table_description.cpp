// What a service says of a table's layer, and what it would say of a table that came from none.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/geometry_engine.h"

namespace VorlRuntimeQt {

namespace {

using Core_gdb::Value_type;

// The numbers of the layer's JSON come out in three types: whole ones as qint64, whatever their
// width, both widths of float as double, and dates as a qint64 of milliseconds since 1970. A value
// of another type, null among them, becomes an invalid QVariant.
QVariant json_of(const Core_gdb::Row_value& value) {
    switch (value.get_type()) {
    case Value_type::int16:
    case Value_type::int32:
    case Value_type::int64:
        return qint64(value.get_integer());
    case Value_type::float32:
        return double(value.as<float>());
    case Value_type::float64:
        return value.as<double>();
    case Value_type::date:
        return qint64(value.as<Vorl_runtimecore::Common::Date_time>().to_unix_milliseconds());
    case Value_type::guid:
        return Geodatabase_table_util::guid_to_text(value.as<Core_gdb::Guid>());
    case Value_type::string:
        return QString::fromStdString(value.as<std::string>());
    default:
        return {};
    }
}

// A Layer_describer writes the JSON of one open table.
class Layer_describer {
public:
    // Only references are kept, so the table must stay open as long as the describer is used.
    explicit Layer_describer(Core_gdb::Table& table)
        : table_(table), definition_(table.describe()), database_(*table.open_database_()) {}

    QVariantMap layer() const {
        // Both must agree: a table whose definition allows edits is still offered for queries only
        // when its database was opened for reading.
        const bool editable =
            definition_.get_is_editable() && !database_.get_connection_().is_read_only();
        // These are the entries of a table without shapes. The type is replaced, and the shape's
        // entries are added, below.
        QVariantMap json{
            {"id", -1},
            {"name", text_(definition_.get_name())},
            {"type", "Table"},
            {"capabilities", editable ? "Query,Create,Update,Delete,Editing" : "Query"},
            {"objectIdField", text_(definition_.get_field_name(Value_type::object_id))},
            {"globalIdField", text_(definition_.get_field_name(Value_type::global_id))},
            {"typeIdField", text_(definition_.get_subtype_field())},
            {"hasAttachments", definition_.get_attachments_enabled()},
            {"allowGeometryUpdates", true},
            {"defaultVisibility", true},
            {"fields", fields_()},
            {"types", types_()},
            {"editFieldsInfo", edit_fields_()}};
        // The geometry field alone decides whether this is a layer with shapes. Without one the
        // type stays "Table", and there are no keys for z, m or the geometry type.
        if (const auto* shape = definition_.find_field(Value_type::geometry)) {
            json["type"] = "Feature Layer";
            json["hasZ"] = shape->get_has_z();
            json["hasM"] = shape->get_has_m();
            json["geometryType"] = GeometryEngine::toStringfromGeometryType(
                Geometry_impl::convert_from_core_geometry_type(shape->get_shape_type()));
        }
        return json;
    }

private:
    static QString text_(const std::string& text) { return QString::fromStdString(text); }

    // The geometry field is left out here, since layer() tells of it in entries of its own. A
    // field without an alias gets its name as one, so that "alias" is not left empty.
    QVariantList fields_() const {
        QVariantList list;
        for (const Core_gdb::Field_definition& field : definition_.get_fields()) {
            if (field.get_type() == Value_type::geometry)
                continue;
            const std::string& alias = field.get_alias_name();
            list.append(
                QVariantMap{{"name", text_(field.get_name())},
                            {"alias", text_(alias.empty() ? field.get_name() : alias)},
                            {"type", Geodatabase_table_util::type_to_string(field.get_type())},
                            {"length", field.get_width()},
                            {"editable", field.get_editable()},
                            {"nullable", field.get_nullable()},
                            {"domain", domain_(field.get_domain())}});
        }
        return list;
    }

    // Fields share one, which may be long.
    QVariant domain_(const std::string& name) const {
        // An invalid QVariant stands for no domain. types_() relies on that to leave such fields
        // out.
        if (name.empty())
            return {};
        // Each domain is read from the database once per describer. If five fields share one, and
        // three subtypes name it again, the other lookups find it in the map.
        auto known = domains_.find(name);
        if (known == domains_.end())
            known = domains_.emplace(name, read_domain_(name)).first;
        return known->second;
    }

    // Reads the domain anew on every call, so go through domain_(), which keeps the result.
    QVariant read_domain_(const std::string& name) const {
        const auto domain = database_.describe<Core_gdb::Domain>(name);
        // The class of the domain tells its kind. What is no range is taken to be a list of coded
        // values, so a third kind would need a branch of its own before the cast below.
        if (const auto* range = dynamic_cast<const Core_gdb::Range_domain*>(domain.get())) {
            const QVariantList bounds{json_of(range->get_min_value()),
                                      json_of(range->get_max_value())};
            return QVariantMap{{"type", "range"}, {"name", text_(name)}, {"range", bounds}};
        }
        QVariantList codes;
        for (const auto& [code, label] :
             static_cast<const Core_gdb::Coded_value_domain&>(*domain).get_codes_and_values())
            codes.append(QVariantMap{{"code", json_of(code)}, {"name", text_(label)}});
        return QVariantMap{{"type", "codedValue"}, {"name", text_(name)}, {"codedValues", codes}};
    }

    // One entry for each subtype, so a table without subtypes gets an empty list.
    QVariantList types_() const {
        QVariantList list;
        for (const auto& [code, name] : definition_.get_subtypes()) {
            QVariantMap domains;
            for (const Core_gdb::Field_definition& field : definition_.get_fields()) {
                // A subtype may give a field another domain than the field has by itself, so this
                // asks by the subtype's code. Fields that have no domain for it are not listed.
                if (const QVariant json = domain_(field.get_domain_for_subtype(code));
                    json.isValid())
                    domains.insert(text_(field.get_name()), json);
            }
            QVariantMap defaults;
            for (const auto& [field, value] : table_.get_defaults(code))
                defaults.insert(text_(field), json_of(value));
            // This has to come after the defaults, because insert() replaces what is there. If the
            // defaults of subtype 3 hold a 1 in the subtype field, a new feature of that type
            // still starts with 3.
            defaults.insert(text_(definition_.get_subtype_field()), code);
            // The type's only template, under the name of the type itself.
            const QVariantMap first{{"name", text_(name)},
                                    {"prototype", QVariantMap{{"attributes", defaults}}}};
            list.append(QVariantMap{{"id", code},
                                    {"name", text_(name)},
                                    {"domains", domains},
                                    {"templates", QVariantList{first}}});
        }
        return list;
    }

    QVariantMap edit_fields_() const {
        return {{"creatorField", text_(definition_.get_creator_field())},
                {"creationDateField", text_(definition_.get_creation_time_field())},
                {"editorField", text_(definition_.get_editor_field())},
                {"editDateField", text_(definition_.get_edit_time_field())}};
    }

    Core_gdb::Table& table_;
    const Core_gdb::Table_definition& definition_;
    Core_gdb::Database& database_;
    // Filled by domain_() while layer(), which is const, runs, hence mutable. For the same reason
    // two threads must not share a describer.
    mutable std::map<std::string, QVariant> domains_;
};

} // namespace

// A description that is stored with the table wins and is returned as parsed. Only if there is
// none, or an empty one, is the table itself described.
QVariantMap Geodatabase_table_util::describe_as_layer(const Core_cache::Data_source& source) {
    std::string text, advanced;
    // The result of lock_table() lives until the end of the whole return statement, and so
    // outlasts the describer that refers to the table. Splitting the statement would need a
    // variable that holds it.
    if (!source.query_schema_info(text, advanced) || text.empty())
        return Layer_describer(*source.lock_table()).layer();
    QVariantMap json;
    JSON_helper::load_JSON(json, QString::fromStdString(text));
    return json;
}

} // namespace VorlRuntimeQt
