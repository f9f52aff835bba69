/*
 * Turns the JSON description of a service's layer into a table with domains, subtypes and default
 * values, and later fits a stored table to a newer description. Both paths gather the definitions
 * in a Layer_schema first, and its store or renew then writes them, the domains before the table
 * that names them. Fields have to be defined before templates and types, which alter them. Both
 * paths run in a transaction that is committed last, so an exception on the way leaves nothing
 * half done.
 */
#include "core/map_renderer/feature_cache/layer_schema.h"

#include "core/common/json_object.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/base/type_names.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/tables/domain_schema.h"
#include "core/map_renderer/feature_cache/service_items.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Common::JSON_array;
using Common::JSON_object;
using Common::JSON_value;
using Geodatabase::Field_definition;
using Geodatabase::Value_type;

constexpr std::pair<std::string_view, Geometry::Geometry_type> shape_type_literals[] = {
    {"vorlGeometryPoint", Geometry::Geometry::GEOMETRY_POINT},
    {"vorlGeometryEnvelope", Geometry::Geometry::GEOMETRY_ENVELOPE},
    {"vorlGeometryMultipoint", Geometry::Geometry::GEOMETRY_MULTI_POINT},
    {"vorlGeometryPolyline", Geometry::Geometry::GEOMETRY_POLYLINE},
    {"vorlGeometryPolygon", Geometry::Geometry::GEOMETRY_POLYGON}};

// Unknown names and int64 both throw, so define_fields_ gets neither.
Value_type field_type_of(std::string_view name) {
    const auto type = Geodatabase::type_of_name(name);
    if (!type || *type == Value_type::int64) // only geodatabases have that
        throw_invalid_service_json();
    return *type;
}

// The check is what makes the static_cast valid, as that tests nothing itself. The result refers
// into the value, which its owner has to keep alive.
const JSON_array& as_array(const std::shared_ptr<JSON_value>& value) {
    if (value->get_value_type() != JSON_value::value_array)
        throw_invalid_service_json();
    return static_cast<const JSON_array&>(*value);
}

const JSON_object& as_object(const std::shared_ptr<JSON_value>& value) {
    if (value->get_value_type() != JSON_value::value_object)
        throw_invalid_service_json();
    return static_cast<const JSON_object&>(*value);
}

// A missing member, a null and a false all count as false.
bool states_true(const JSON_object& object, std::string_view name) {
    return is_stated(object, name) && object.get_bool(name);
}

std::string stated_text(const JSON_object& object, std::string_view name) {
    return is_stated(object, name) ? object.get_string(name) : "";
}

bool holds_integers(Value_type type) {
    return type == Value_type::int16 || type == Value_type::int32 || type == Value_type::int64;
}

// A Layer_schema is the table and the domains that a description asks for.
class Layer_schema {
public:
    explicit Layer_schema(const std::string& name) { table_.set_name(name); }
    explicit Layer_schema(Geodatabase::Table_definition stored) : table_(std::move(stored)) {}

    // The shape column comes from here alone, since define_fields_ skips the geometry fields of
    // the description. It is called SHAPE, whatever name the service gives it.
    void define_shape(const JSON_object& layer, Geometry::Geometry_type type,
                      const Geometry::Spatial_reference* reference) {
        if (!reference)
            throw Common::Invalid_argument_exception("A spatial reference is required.",
                                                     Common::Library::map_renderer);
        // An id says nothing of a vertical system.
        const int id = reference->has_vertical_coordinate_system() ? 0 : reference->get_ID();
        // A reference with the id 4326 and no vertical system is stored by that code. With a
        // vertical system the id is taken as 0, and the full text is stored, which keeps the
        // system of the heights.
        auto shape = id > 0 ? Field_definition("SHAPE", type, Geometry::Spatial_reference::Code(id))
                            : Field_definition("SHAPE", type, reference->get_text());
        shape.set_has_z(states_true(layer, "hasZ"));
        shape.set_has_m(states_true(layer, "hasM"));
        table_.add_field(shape);
        table_.add_index(
            {"SHAPE_idx", Geodatabase::Index_definition::Index_type::spatial, "SHAPE"});
    }

    void define(const JSON_object& layer) {
        if (states_true(layer, "hasAttachments"))
            table_.enable_attachments();
        // These names have to be known before define_fields_ runs, because it locks the fields
        // that they name. Names that are not stated stay empty and match no field.
        if (is_stated(layer, "editFieldsInfo")) {
            const auto info = layer.get_JSON_object("editFieldsInfo");
            tracking_ = {stated_text(*info, "creatorField"),
                         stated_text(*info, "creationDateField"), stated_text(*info, "editorField"),
                         stated_text(*info, "editDateField")};
        }
        define_fields_(as_array(layer["fields"]), stated_text(layer, "objectIdField"));
        table_.enable_editor_tracking(tracking_[0], tracking_[1], tracking_[2], tracking_[3]);
        // Templates of the layer itself give default values for all rows. Those within a type come
        // afterwards and hold for its subtype.
        if (is_stated(layer, "templates"))
            define_default_values_(as_array(layer["templates"]), std::nullopt);
        if (is_stated(layer, "types"))
            define_types_(stated_text(layer, "typeIdField"), as_array(layer["types"]));
        if (is_stated(layer, "relationships")) // they are checked, but the cache keeps none
            as_array(layer["relationships"]);
    }

    // The database is asked anew for each domain, so one that two fields share, and that is
    // gathered twice, is created once, from its first definition. A domain of the same kind and
    // name that was there before is left as it is.
    void store(Geodatabase::Database& database) {
        const auto transaction = database.start_transaction();
        const auto create_if_missing = [&](auto& domain) {
            if (!database.exists_(domain.get_item_type(), domain.get_name()))
                database.create(domain);
        };
        for (auto& domain : domains_)
            std::visit(create_if_missing, domain);
        database.create(table_);
        transaction->commit();
    }

    // For a table that is stored there.
    void renew(Geodatabase::Database& database, const JSON_object& layer) {
        // A copy from before the changes, to tell at the end whether the table has to be written
        // at all.
        const Geodatabase::Table_definition before = table_;
        // Has to be set before the first define_domain_, which looks up the field types of stored
        // domains through it.
        stored_ = &database;
        const JSON_array& fields = as_array(layer["fields"]);
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const JSON_object& json = as_object(fields[i]);
            if (!table_.find_field(json.get_string("name")))
                continue;
            Field_definition field = table_.get_field(json.get_string("name"));
            // define_domain_ is called even if the name turns out to be the same, because it also
            // gathers the domain's present contents for renew_domain_. A field that comes without
            // a domain gets the empty name and so loses the one it had.
            std::string domain =
                json.has_pair("domain")
                    ? define_domain_(*json.get_JSON_object("domain"), field.get_type())
                    : "";
            if (!Geodatabase::same_name(domain, field.get_domain())) {
                field.set_domain(std::move(domain));
                table_.alter_field(field);
            }
        }
        // Types that only the service's symbols tell apart are no subtypes of the table.
        if (table_.get_subtypes_enabled() && is_stated(layer, "types") &&
            as_array(layer["types"]).size() > 0) {
            // The subtypes are built anew, so that those the service has dropped disappear. The
            // default one is remembered across this: if it was 2 and the types are now 1, 2 and 3,
            // it becomes 2 again. If 2 is gone, the default that the new subtypes brought along
            // stays.
            const std::int32_t usual = table_.get_default_subtype();
            table_.disable_subtypes();
            define_types_(stated_text(layer, "typeIdField"), as_array(layer["types"]));
            if (table_.get_subtype_exists(usual))
                table_.set_default_subtype(usual);
        }
        bool has_lost_domain = false; // which was put into another's place
        for (auto& domain : domains_)
            std::visit([&](auto& given) { has_lost_domain |= renew_domain_(database, given); },
                       domain);
        // A replaced domain forces the update even if both definitions are equal. Its deletion
        // took it off the stored fields, while table_ still names it.
        if (has_lost_domain || !allows_the_same_(before, table_))
            database.update(table_);
    }

private:
    static bool allows_the_same_(const Geodatabase::Table_definition& a,
                                 const Geodatabase::Table_definition& b) {
        // Names of domains are enough here, as renew_domain_ stores their contents by itself. Each
        // field of one table is found in the other, because renew neither adds nor removes fields.
        // The subtypes are compared first, so the codes asked for below exist in both.
        return a.get_subtypes() == b.get_subtypes() &&
               std::ranges::all_of(a.get_fields(), [&](const Field_definition& field) {
                   const Field_definition& other = b.get_field(field.get_name());
                   return Geodatabase::same_name(field.get_domain(), other.get_domain()) &&
                          std::ranges::all_of(a.get_subtypes(), [&](const auto& subtype) {
                              return Geodatabase::same_name(
                                  field.get_domain_for_subtype(subtype.first),
                                  other.get_domain_for_subtype(subtype.first));
                          });
               });
    }

    // Whether one of another kind had the name, which takes it off its fields.
    template <class Kind>
    static bool renew_domain_(Geodatabase::Database& database, Kind& domain) {
        using Geodatabase::Details::Domain_schema;
        const auto shared = database.shared_from_this();
        const auto stored = Domain_schema::find(shared, domain.get_name());
        // Domains are found by name alone, so a stored range may turn up where the service now
        // lists codes. That cannot become the other kind by an update, so it is deleted and the
        // new one created.
        const bool is_other = stored && stored->get_item_type() != domain.get_item_type();
        if (is_other)
            Domain_schema::delete_item(shared, domain.get_name());
        if (!stored || is_other) {
            database.create(domain);
            return is_other;
        }
        // The service's JSON is not read for these three. Without the copies, the update would
        // replace the stored ones with those of a fresh definition.
        domain.set_description(stored->get_description());
        domain.set_merge_policy(stored->get_merge_policy());
        domain.set_split_policy(stored->get_split_policy());
        database.update(domain);
        return false;
    }

    void define_fields_(const JSON_array& fields, const std::string& object_id_field) {
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const JSON_object& json = as_object(fields[i]);
            Value_type type = field_type_of(json.get_string("type"));
            if (type == Value_type::geometry)
                continue;
            const std::string& name = json.get_string("name");
            // The name alone does not decide: a field called the object id field becomes one if it
            // is an int32, and keeps its type otherwise.
            if (name == object_id_field && type == Value_type::int32)
                type = Value_type::object_id;
            Field_definition field(name, stated_text(json, "alias"), type,
                                   is_stated(json, "length") ? json.get_int32("length") : 0);

            // What the geodatabase fills in itself has to be as it needs it.
            const bool managed = type == Value_type::object_id || type == Value_type::global_id ||
                                 std::ranges::any_of(tracking_, Geodatabase::name_equals(name));
            // A field can be edited only if the description says so outright. Without a statement,
            // or with null or false, it is locked, and so are managed fields whatever the service
            // says. Their "nullable" is ignored as well.
            if (managed || !is_stated(json, "editable") || !json.get_bool("editable"))
                field.set_not_editable();
            if (!managed && is_stated(json, "nullable"))
                field.set_nullable(json.get_bool("nullable"));
            if (json.has_pair("domain"))
                field.set_domain(define_domain_(*json.get_JSON_object("domain"), type));
            table_.add_field(std::move(field));
        }
    }

    // Returns its name, which is empty for an empty object.
    std::string define_domain_(const JSON_object& json, Value_type type) {
        if (json.size() == 0)
            return "";
        const std::string& name = json.get_string("name");
        // A stored domain keeps its field type, and its values are converted to that. If an int32
        // domain is met through an int16 field, its codes are read as int32. A domain that is not
        // stored yet takes the type of the field it is met through, as it does for a new table.
        if (stored_) { // fields of several types may share it
            const auto known =
                Geodatabase::Details::Domain_schema::find(stored_->shared_from_this(), name);
            type = known ? known->get_field_type() : type;
        }
        if (json.get_string("type") == "range")
            define_range_domain_(name, type, as_array(json["range"]));
        else if (json.get_string("type") == "codedValue")
            define_coded_domain_(name, type, as_array(json["codedValues"]));
        return name;
    }

    void define_range_domain_(const std::string& name, Value_type type, const JSON_array& range) {
        // The first two elements are the limits, so [0, 100] allows 0 to 100, and further ones are
        // ignored. The size is checked before either is read.
        if (range.size() < 2)
            throw_invalid_service_json();
        Geodatabase::Range_domain domain(name, type);
        domain.set_min_value(get_row_value(type, range[0]));
        domain.set_max_value(get_row_value(type, range[1]));
        domains_.emplace_back(std::move(domain));
    }

    void define_coded_domain_(const std::string& name, Value_type type, const JSON_array& codes) {
        Geodatabase::Coded_value_domain domain(name, type);
        for (std::size_t i = 0; i < codes.size(); ++i) {
            const JSON_object& entry = as_object(codes[i]);
            domain.add_code(get_row_value(type, entry["code"]), entry.get_string("name"));
        }
        domains_.emplace_back(std::move(domain));
    }

    void define_types_(const std::string& field, const JSON_array& types) {
        // Comes before the check of the field name, since a layer with an empty list of types
        // needs no type field.
        if (types.size() == 0)
            return;
        if (field.empty())
            throw Common::Invalid_argument_exception(
                "Subtype field name is is required for subtypes.", Common::Library::map_renderer);
        // A service may tell its types apart by a text. A geodatabase has no such subtypes.
        if (!holds_integers(table_.get_field(field).get_type()))
            return;
        for (std::size_t i = 0; i < types.size(); ++i) {
            // Entries that are no objects, such as null, are passed over here, whereas elements of
            // "fields" and "codedValues" throw in that case.
            if (types[i]->get_value_type() == JSON_value::value_object)
                define_type_(field, as_object(types[i]));
        }
    }

    void define_type_(const std::string& field, const JSON_object& type) {
        const std::int32_t code = type.get_int32("id");
        // The first type turns subtypes on and names their field, and later ones join it. With the
        // ids 1 and 2, enable_subtypes gets 1 and add_subtype gets 2. For a stored table, renew
        // turns them off beforehand, so that this starts afresh.
        if (table_.get_subtypes_enabled())
            table_.add_subtype(code, type.get_string("name"));
        else
            table_.enable_subtypes(field, code, type.get_string("name"));
        if (is_stated(type, "domains"))
            define_domains_for_subtype_(code, as_object(type["domains"]));
        if (is_stated(type, "templates"))
            define_default_values_(as_array(type["templates"]), code);
    }

    void define_domains_for_subtype_(std::int32_t code, const JSON_object& domains) {
        for (auto entry = domains.get_iterator(); entry.next();) {
            const auto domain = domains.get_JSON_object(entry.get_current_key());
            // An empty or inherited domain sets nothing for the subtype, which leaves the field's
            // own domain to apply.
            if (domain->size() == 0 || domain->get_string("type") == "inherited" ||
                !table_.find_field(entry.get_current_key()))
                continue;
            // This is a copy, so the change reaches the table through alter_field below.
            Field_definition field = table_.get_field(entry.get_current_key());
            field.set_domain_for_subtype(code, define_domain_(*domain, field.get_type()));
            table_.alter_field(field);
        }
    }

    // Without a subtype they are for all rows. A layer that hides fields of another one still names
    // them here, and with its subtypes' domains.
    void define_default_values_(const JSON_array& templates, std::optional<std::int32_t> subtype) {
        // One template decides, the first that has attributes. The others add nothing, even for
        // fields that it leaves out.
        const std::shared_ptr<JSON_object> attributes = first_prototype_(templates);
        if (!attributes)
            return;
        for (auto entry = attributes->get_iterator(); entry.next();) {
            if (!table_.find_field(entry.get_current_key()))
                continue;
            Field_definition field = table_.get_field(entry.get_current_key());
            const auto value = get_row_value(field.get_type(), entry.get_current_value());
            // A null sets no default and leaves an earlier one alone. From {"STATUS": 1, "NOTE":
            // null}, just STATUS gets a default value.
            if (value.is_null())
                continue;
            if (subtype)
                field.set_default_value_for_subtype(*subtype, value);
            else
                field.set_default_value(value);
            table_.alter_field(field);
        }
    }

    // Passes over entries that are no objects or have no prototype with attributes. The result is
    // null if none is left, which callers take as no default values.
    static std::shared_ptr<JSON_object> first_prototype_(const JSON_array& templates) {
        for (std::size_t i = 0; i < templates.size(); ++i) {
            const auto* entry = dynamic_cast<const JSON_object*>(templates[i].get());
            if (!entry || !entry->has_pair("prototype"))
                continue;
            const auto prototype = entry->get_JSON_object("prototype");
            if (prototype->has_pair("attributes"))
                return prototype->get_JSON_object("attributes");
        }
        return nullptr;
    }

    Geodatabase::Table_definition table_;
    // Not owned. It stays null while a new table is made, and renew sets it.
    Geodatabase::Database* stored_ = nullptr; // where it is, if it was stored before
    std::array<std::string, 4> tracking_;     // creator, creation date, editor, edit date
    // One name may occur several times, if fields or subtypes share a domain. In store the first
    // definition counts, in renew the last, as it updates what the earlier ones have stored.
    std::vector<std::variant<Geodatabase::Range_domain, Geodatabase::Coded_value_domain>> domains_;
};

} // namespace

bool is_stated(const JSON_object& object, std::string_view name) {
    // The member is looked up only after has_pair has found it.
    return object.has_pair(name) && object[name]->get_value_type() != JSON_value::value_null;
}

void throw_invalid_service_json() {
    throw Common::Invalid_argument_exception("Invalid JSON.", Common::Library::map_renderer);
}

Geodatabase::Row_value get_row_value(Value_type type, const std::shared_ptr<JSON_value>& value) {
    // Comes before the type is looked at, so a null is accepted even for the types that throw
    // below.
    if (!value || value->get_value_type() == JSON_value::value_null)
        return {};
    const auto unsupported = [](const char* name) {
        return Common::Not_implemented_exception("Geodatabase::Value_type::", name,
                                                 Common::Library::map_renderer);
    };
    JSON_array held; // only containers convert their values
    held.put_element(0, value);
    switch (type) {
    case Value_type::int16:
        return std::int16_t(held.get_int32(0));
    case Value_type::int32:
        return held.get_int32(0);
    case Value_type::int64:
    case Value_type::object_id:
        return held.get_int64(0);
    case Value_type::guid:
    case Value_type::global_id:
        return Geodatabase::from_string(held.get_string(0));
    case Value_type::float32:
        return float(held.get_double(0));
    case Value_type::float64:
        return held.get_double(0);
    case Value_type::date:
        // Counted from the start of 1970 in UTC, so 86400000 is the beginning of 2 January 1970.
        return Common::Date_time::from_unix_milliseconds(held.get_int64(0));
    case Value_type::string:
    case Value_type::xml:
        return held.get_string(0);
    case Value_type::blob:
        throw unsupported("blob");
    case Value_type::geometry:
        throw unsupported("geometry");
    case Value_type::raster:
        throw unsupported("raster");
    // Nulls have returned above, so a value that gets here does not fit the type, and the throw
    // after the switch rejects it.
    case Value_type::null:
        break;
    }
    throw_invalid_service_json();
}

Geometry::Geometry_type geometry_type_from_literal(std::string_view literal) {
    // The comparison is exact, case included, so "vorlgeometrypoint" throws.
    for (const auto& [text, type] : shape_type_literals) {
        if (text == literal)
            return type;
    }
    throw_invalid_service_json();
}

void create_layer_table(Geodatabase::Database& database, const std::string& name,
                        const JSON_object& layer, Geometry::Geometry_type geometry_type,
                        const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    Layer_schema schema(name);
    // Skipping this for an unknown type is what allows a null reference, which define_shape
    // rejects.
    if (geometry_type != Geometry::Geometry::GEOMETRY_UNKNOWN)
        schema.define_shape(layer, geometry_type, reference.get());
    schema.define(layer);
    schema.store(database);
}

void renew_layer_description(Geodatabase::Database& database, const std::string& table,
                             const std::string& description) {
    // Without a table of service items there is no place for the description, so this throws
    // before anything is changed.
    const Service_items* const items = Service_items::find(database);
    if (!items)
        throw_invalid_service_json();
    // Spans the change of the table and that of the stored text, so the two cannot come to
    // disagree if either fails.
    const auto transaction = database.start_transaction();
    Layer_schema(database.describe<Geodatabase::Table>(table))
        .renew(database, JSON_object(description));
    // The names of the table and the column depend on the form that was found, so they are put
    // into the statement, while the description and the dataset's name are bound as parameters and
    // need no escaping. Names are stored without quotes, hence unquote_name, and nocase lets
    // "roads" find "Roads".
    database.get_connection_().connection().run(std::string("update ") + items->table + " set " +
                                                    items->info_column +
                                                    " = ? where DatasetName = ? collate nocase",
                                                description, Geodatabase::unquote_name(table));
    transaction->commit();
}

} // namespace Vorl_runtimecore::Map_renderer
