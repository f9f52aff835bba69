/*
 * Opens symbol dictionaries by name and turns attributes into symbol parts, labels and geometry. A
 * factory has to be registered before a dictionary of its name is asked for; opening joins the
 * rule engine it makes with a data provider on the database file. To build a symbol, the engine
 * names keys and label ids for the attributes, and the provider delivers their content through two
 * caches. Factories and open dictionaries share one static mutex, while symbols, geometry and item
 * attributes are worked out under the provider's lock.
 */
#include "core/cim_rule_engine/symbol_dictionary.h"

#include "core/common/ascii.h"
#include "core/common/report.h"
#include "core/common/runtime_environment.h"

namespace Vorl_runtimecore::Cim_rule_engine {

void Symbol_dictionary::register_rule_engine(const std::string& name,
                                             Rule_engine::Factory factory) {
    const std::lock_guard lock(ms_instance_mutex);
    ms_factory_map[name] = factory;
}

Texts Symbol_dictionary::get_available_rule_engines() {
    const std::lock_guard lock(ms_instance_mutex);
    Texts names;
    for (const auto& [name, factory] : ms_factory_map)
        names.push_back(name);
    return names;
}

std::shared_ptr<Symbol_dictionary>
Symbol_dictionary::get_instance_by_name(const std::string& name, const std::string& folder) {
    const std::lock_guard lock(ms_instance_mutex);
    // An open dictionary is returned whatever the folder says, so the first successful call
    // decides which file a name stands for.
    if (const auto open = ms_active_dictionaries.find(name); open != ms_active_dictionaries.end())
        return open->second;
    const auto dictionary = std::make_shared<Symbol_dictionary>(Private_key{});
    // init_ runs under the mutex, so two threads cannot open one name twice. The mutex is not
    // recursive: neither init_ nor a factory may call the static functions above. A dictionary
    // that fails is not stored, and the next call tries again.
    return dictionary->init_(name, folder) ? ms_active_dictionaries[name] = dictionary : nullptr;
}

bool Symbol_dictionary::init_(const std::string& name, const std::string& folder) {
    const auto factory = ms_factory_map.find(name);
    if (factory == ms_factory_map.end() || !factory->second)
        return false;
    const auto environment = Common::Runtime_environment::query_instance();
    // With an empty folder, the name "dict" leads to "dict/dict.dat" under the default path.
    const std::string place =
        folder.empty() ? environment->default_symbol_dictionary_path() + '/' + name + '/' : folder;
    rule_engine_ = factory->second();
    if (!rule_engine_ || !provider_->set_database_source(place + name + ".dat"))
        return false;

    // An empty file is a database too. It would draw nothing, and keep a sound one from opening.
    if (provider_->get_symbol_fields().empty()) {
        Common::report("%s is no symbol dictionary", dictionary_database_path().c_str());
        return false;
    }
    // The engine gets its provider last, once the database is known to be open and to have fields,
    // as it may choose its tables by the file's name at once.
    rule_engine_->set_data_provider(provider_);
    name_ = name;
    return true;
}

std::shared_ptr<Dictionary_search> Symbol_dictionary::create_search() const {
    return std::make_shared<Dictionary_search>(provider_);
}

Symbol_dictionary::Symbol_parts
Symbol_dictionary::construct_cim_symbol(const Attribute_map& attributes) {
    // One lock spans the whole construction, because the rule engine and both caches are used and
    // filled on the way.
    const auto lock = provider_->lock();
    Symbol_parts parts;
    for (const std::string& key : rule_engine_->get_symbol_names(attributes)) {
        const auto part = std::make_shared<Cim_rule_symbol>();
        part->set_main_symbol_str(
            json_cache_.get(key, [&] { return json_name_to_json_(key, true); }));
        parts.emplace_back(key, part);
    }
    if (parts.empty())
        return parts;

    for (const std::string& id : rule_engine_->symbol_attributes_to_label_ids(attributes)) {
        if (const auto& rule = label_cache_.get(id, [&] { return read_label_rule_(id); })) {
            // The cached rule serves symbols of different attributes, so the label is copied
            // before the text for these attributes goes in.
            Cim_rule_symbol::Label label = rule->label;
            label.text = use_expression_parts_(rule->parts, attributes);
            parts.front().second->add_label(std::move(label));
        }
    }
    return parts;
}

std::string Symbol_dictionary::json_name_to_json_(const std::string& key_or_id, bool by_key) {
    return provider_->get_content(field_item_content, table_items,
                                  by_key ? field_item_key : field_item_id, key_or_id);
}

std::optional<Symbol_dictionary::Label_rule>
Symbol_dictionary::read_label_rule_(const std::string& label_id) {
    const Texts rule = provider_->get_label_tuple(label_id);
    // The three values are the id of the text symbol's item, the expression, and the id of the
    // placement's item. Any other number of values makes no rule, and that outcome is cached like
    // a rule.
    if (rule.size() != 3)
        return std::nullopt;
    return Label_rule{{label_id, json_name_to_json_(rule[0], false), rule[1],
                       json_name_to_json_(rule[2], false), ""},
                      get_expression_parts_(rule[1])};
}

// Splits an expression into plain text and bracketed field names. "[speed]-[course]" becomes the
// field speed, the text "-" and the field course. "PL [name" has no closing bracket and becomes
// the texts "PL " and "*ERROR*", which then show in the label.
std::vector<Symbol_dictionary::Expression_part>
Symbol_dictionary::get_expression_parts_(std::string_view rest) {
    std::vector<Expression_part> parts;
    while (!rest.empty()) {
        const std::size_t open = rest.find('[');
        if (open != 0)
            parts.push_back({std::string(rest.substr(0, open)), false});
        if (open == rest.npos)
            break;
        const std::size_t close = rest.find(']', open);
        if (close == rest.npos) {
            parts.push_back({"*ERROR*", false});
            break;
        }
        parts.push_back({std::string(rest.substr(open + 1, close - open - 1)), true});
        rest.remove_prefix(close + 1);
    }
    return parts;
}

// Joins the parts. For "[speed]-[course]", a speed of 10 alone gives "10-", and neither value
// gives "" instead of "-". "PL [name]" without a name stays "PL ", because its letters count as
// text worth showing.
std::string Symbol_dictionary::use_expression_parts_(std::span<const Expression_part> parts,
                                                     const Attribute_map& attributes) {
    std::string text;
    bool has_fields = false;
    bool has_values = false;
    for (const Expression_part& part : parts) {
        if (!part.is_field) {
            text += part.text;
            continue;
        }
        has_fields = true;
        if (const auto& value = case_insensitive_search(attributes, part.text); has_value(value)) {
            const std::string field = label_text_of(value);
            has_values |= !field.empty();
            text += field;
        }
    }
    // The dash between two fields is not to show without them.
    if (has_fields && !has_values && std::ranges::none_of(text, Common::Ascii::is_alnum))
        text.clear();
    return text;
}

Geometry::Geometry_type
Symbol_dictionary::symbol_attributes_to_geometry_type(const Attribute_map& attributes) {
    const auto lock = provider_->lock();
    return rule_engine_->get_geometry_type(attributes);
}

Geometry_ptr
Symbol_dictionary::get_derived_geometry_from_control_points(const Attribute_map& attributes,
                                                            const Geometry_ptr& control_points,
                                                            const Spatial_reference_ptr& map) {
    const auto lock = provider_->lock();
    return rule_engine_->get_derived_geometry_from_control_points(attributes, control_points, map);
}

Geometry_ptr Symbol_dictionary::get_control_points_from_geometry(const Attribute_map& attributes,
                                                                 const Geometry_ptr& geometry,
                                                                 const Spatial_reference_ptr& map) {
    const auto lock = provider_->lock();
    return rule_engine_->get_control_points_from_geometry(attributes, geometry, map);
}

bool Symbol_dictionary::get_symbol_attribute(const std::string& symbol_name, Database_field field,
                                             std::string& value) {
    Texts values;
    value = get_symbol_attributes(symbol_name, {&field, 1}, values) ? values.front() : "";
    return !value.empty();
}

bool Symbol_dictionary::get_symbol_attributes(const std::string& symbol_name,
                                              std::span<const Database_field> fields,
                                              Texts& values) {
    // The order must be that of Database_field, whose values index this table. An item holds its
    // class as a number, so a subquery fetches the name.
    constexpr const char* columns[] = {
        field_item_name, field_item_key, field_item_category,
        "(SELECT CLASSES.NAME FROM CLASSES WHERE CLASSES.ID = ITEMS.CLASS)", field_item_tags};
    values.clear();
    std::string list;
    for (const Database_field field : fields) {
        // A negative field is out of range too, since the cast makes it huge. The output is
        // already cleared by then.
        if (std::size_t(field) >= std::size(columns))
            return false;
        list.append(list.empty() ? "" : ",").append(columns[field]);
    }
    const auto lock = provider_->lock();
    values = provider_->get_fields_for_symbol(symbol_name, field_item_name, list);
    return !values.empty();
}

} // namespace Vorl_runtimecore::Cim_rule_engine
