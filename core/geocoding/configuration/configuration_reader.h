#pragma once

#include "core/geocoding/configuration/data_reader.h"
#include "core/geocoding/configuration/vurido_configuration.h"

#include <map>

namespace Vorl_runtimecore::Geocoding {

// A Configuration_reader fills an empty configuration from a ".locb" file.
//
// The file begins with a directory of its sections, which may lie in any order. They name each
// other's items by numbers, also items that are read later.
class Configuration_reader {
public:
    Configuration_reader(Input_stream& stream, Vurido_configuration& target);

    void load(Property_set* caller_properties);

private:
    enum class Section : std::uint8_t {
        properties = 1,
        inputs,
        mapping_schema,
        aliases,
        grammar,
        formatters,
        equivalency_tables
    };

    // The frame and the small sections are read in configuration_reader.cpp.
    void load_directory_();
    bool go_to_(Section section);
    Property_set_impl load_properties_();
    void load_inputs_();
    Equivalency_table load_equivalency_table_();

    // These are in value_section.cpp. An absent method is null, and as a value an empty constant.
    std::unique_ptr<Virtual_value> load_virtual_value_(int depth = 0);
    std::unique_ptr<Virtual_value_method> load_method_(int depth = 0);
    std::shared_ptr<Plugin_method> load_plugin_();
    Variant load_constant_();
    void load_formatter_(Candidate_formatter& formatter);

    // These are in schema_section.cpp.
    void load_mapping_schema_();
    void load_datasource_field_();
    std::size_t load_field_index_();
    void load_output_fields_(std::vector<Mapping_schema::Output_field>& fields);
    std::uint16_t load_output_source_(Mapping_schema::Output_field& field, std::uint8_t kind);
    Mapping_schema::Dictionary_info load_dictionary_info_();
    Mapping_schema::Field_groups load_field_groups_();
    void load_ranking_strategy_();
    void load_reverse_geocoding_();

    // These are in grammar_section.cpp.
    void load_grammar_();
    void load_symbol_(Symbol& symbol);
    Alternative load_alternative_();
    std::shared_ptr<Result_evaluator> load_evaluator_();
    State load_element_();
    State load_element_options_(std::uint16_t flags);
    Symbol& declared_symbol_(std::size_t number);
    Symbol& add_symbol_(Symbol_kind kind);
    Symbol& add_literal_(const std::wstring& text);
    void load_synonym_dictionary_();
    void load_synonym_group_(Synonym_dictionary& dictionary);
    std::shared_ptr<Search_strategy> load_strategy_();

    Data_reader in_;
    Vurido_configuration& target_;
    std::map<Section, std::uint64_t> directory_;
    std::map<std::size_t, std::size_t> input_indexes_; // of the multiline fields, by item number
    std::size_t declared_count_ = 0;                   // of the symbols
    std::size_t text_allowance_;                       // for all word lists together

    std::map<const Equivalency_table*, std::shared_ptr<Search_strategy>> strategies_;

    // These run when all sections have been read.
    std::vector<std::function<void()>> deferred_bindings_;

    // Bindings may point to the fields of an entry that a later one has replaced.
    std::vector<Mapping_schema::Reverse_geocoding> replaced_reverse_geocodings_;
};

} // namespace Vorl_runtimecore::Geocoding
