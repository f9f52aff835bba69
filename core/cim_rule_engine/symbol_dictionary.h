#pragma once

#include "core/cim_rule_engine/bounded_cache.h"
#include "core/cim_rule_engine/dictionary_search.h"
#include "core/cim_rule_engine/rule_engine.h"

namespace Vorl_runtimecore::Cim_rule_engine {

// This is one part of a symbol as the dictionary has it: CIM JSON, and labels.
class Cim_rule_symbol {
public:
    struct Label {
        std::string label_id;
        std::string symbol_json; // of the text symbol
        std::string expression;
        std::string placement_json;
        std::string text; // what the expression comes to
    };

    // Empty if the dictionary has no such item.
    const std::string& main_symbol_str() const { return main_symbol_; }
    void set_main_symbol_str(std::string json) { main_symbol_ = std::move(json); }

    const std::vector<Label>& labels() const { return labels_; }
    void add_label(Label label) { labels_.push_back(std::move(label)); }

private:
    std::string main_symbol_;
    std::vector<Label> labels_;
};

// A symbol dictionary is the file of one standard's symbols together with that standard's rule
// engine. There is one of each name, open until the process ends. Any threads may use it.
class Symbol_dictionary {
    struct Private_key {};

public:
    enum Database_field { Field_name, Field_key, Field_category, Field_class, Field_tags };

    // Each under its key.
    using Symbol_parts = std::vector<std::pair<std::string, std::shared_ptr<Cim_rule_symbol>>>;

    // Replaces the factory of that name, for a dictionary that is not open yet.
    static void register_rule_engine(const std::string& name, Rule_engine::Factory factory);
    static Texts get_available_rule_engines();

    // Unless it is open already, opens "<name>.dat" in the folder, which ends with its separator;
    // without one, in the folder <name> of the runtime environment's dictionaries. Null if there is
    // no such file or no such rule engine.
    static std::shared_ptr<Symbol_dictionary> get_instance_by_name(const std::string& name,
                                                                   const std::string& folder);

    explicit Symbol_dictionary(Private_key) {}

    const std::string& name() const { return name_; }
    const std::string& version() const { return provider_->database_version(); }
    const std::string& dictionary_database_path() const { return provider_->database_source(); }

    // The rule engine has no lock of its own; the operations below take the dictionary's.
    const std::shared_ptr<Rule_engine>& rule_engine() const { return rule_engine_; }

    std::shared_ptr<Dictionary_search> create_search() const;

    // The lowest part comes first, and has all the labels.
    Symbol_parts construct_cim_symbol(const Attribute_map& attributes);

    // As the rule engine has them.
    Geometry::Geometry_type symbol_attributes_to_geometry_type(const Attribute_map& attributes);
    Geometry_ptr get_derived_geometry_from_control_points(const Attribute_map& attributes,
                                                          const Geometry_ptr& control_points,
                                                          const Spatial_reference_ptr& map);
    Geometry_ptr get_control_points_from_geometry(const Attribute_map& attributes,
                                                  const Geometry_ptr& geometry,
                                                  const Spatial_reference_ptr& map);

    // Of the first item of that name; the class is given by its name. Both replace their output,
    // and tell whether anything is in it.
    bool get_symbol_attribute(const std::string& symbol_name, Database_field field,
                              std::string& value);
    bool get_symbol_attributes(const std::string& symbol_name,
                               std::span<const Database_field> fields, Texts& values);

private:
    struct Expression_part {
        std::string text;
        bool is_field;
    };

    struct Label_rule {
        Cim_rule_symbol::Label label; // without its text
        std::vector<Expression_part> parts;
    };

    static std::vector<Expression_part> get_expression_parts_(std::string_view expression);
    static std::string use_expression_parts_(std::span<const Expression_part> parts,
                                             const Attribute_map& attributes);

    bool init_(const std::string& name, const std::string& folder);
    std::string json_name_to_json_(const std::string& key_or_id, bool by_key);
    std::optional<Label_rule> read_label_rule_(const std::string& label_id);

    static inline std::mutex ms_instance_mutex; // guards the next two
    static inline std::map<std::string, std::shared_ptr<Symbol_dictionary>> ms_active_dictionaries;
    static inline std::map<std::string, Rule_engine::Factory> ms_factory_map;

    std::string name_;
    std::shared_ptr<Rule_engine> rule_engine_;
    const Dictionary_data_provider_ptr provider_ = std::make_shared<Dictionary_data_provider>();
    Bounded_cache<std::string> json_cache_;
    Bounded_cache<std::optional<Label_rule>> label_cache_;
};

} // namespace Vorl_runtimecore::Cim_rule_engine
