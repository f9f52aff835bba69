#pragma once

#include "core/geocoding/base/input_stream.h"
#include "core/geocoding/configuration/mapping_schema.h"
#include "core/geocoding/grammar/equivalency_table.h"
#include "core/geocoding/grammar/synonyms.h"
#include "core/geocoding/search/data_manager.h"

#include <set>

namespace Vorl_runtimecore::Geocoding {

// A Field_impl describes one input of a locator.
struct Field_impl {
    std::string name;
    std::string alias;
    Value_type type = Value_type::string;
    bool required = false;
    bool active = true; // false when the reference data has nothing to compare it with
    std::vector<std::string> alternate_names;
};

// A Vurido_configuration is all that makes a single locator behave as it does, apart from its
// reference data: the content of a ".locb" file.
//
// Its members point to each other, and computing with them changes them, so it stays where it is
// and serves one thread at a time. Rows and candidates made from it must not outlive it.
class Vurido_configuration {
public:
    using Search_mode = Data_manager_impl::Parameters::Search_mode;

    // The caller's properties, which may be null, win over the stored ones. Throws
    // Unsupported_file_format_exception for a damaged stream, and whatever a plug-in, a pattern or
    // the conversion of a constant throws.
    Vurido_configuration(Input_stream& stream, Property_set* caller_properties);

    // Ignores ASCII case; null for an unknown name.
    const Equivalency_table* get_equivalency_table(std::string_view name) const;

    // Gives `default_value` when the locator has no property of this name.
    Variant get_property(const std::string& name, Variant default_value = {});

    // Creates a plug-in, and initializes it with its own properties and then the locator's.
    std::shared_ptr<Plugin_method> add_plugin(std::string_view name,
                                              Property_set_impl own_properties);
    void reinitialize_plugins();

    // Also tells the plug-ins, by the property "Locator.SpatialReference".
    void set_spatial_reference(std::shared_ptr<Geometry::Spatial_reference> reference);

    // Marks the symbols of the fields that have an indexed dictionary.
    void update_grammar_with_dictionaries();

    bool requires_data() const { return !mapping_schema.datasource_fields.empty(); }

    // Each call makes a new row with all data-source fields. That of a reverse request has the
    // geometry of its record, where the other computes one.
    std::shared_ptr<Virtual_row_impl> get_query_processor() const;
    std::shared_ptr<Virtual_row_impl> get_reverse_query_processor() const;

    // The symbols of the stored fields whose dictionaries are indexed, or of those that are not.
    std::set<const Symbol*> get_indexed_symbols(bool indexed) const;

    // These have one entry for each data-source field.
    std::vector<std::wstring> get_dictionaries_word_separators() const;
    std::vector<Search_mode> get_dictionaries_search_modes() const;

    Property_set_impl properties;
    std::deque<Equivalency_table> equivalency_tables;
    std::deque<Candidate_formatter> formatters;

    std::vector<Field_impl> multiline_fields;
    std::optional<Field_impl> single_line_field;

    std::deque<Symbol> symbols; // the declared ones, and then those that stand for their elements
    std::deque<Synonym_dictionary> synonym_dictionaries;

    // These read an address in several fields and one in a single line. Either may be null.
    Symbol* start_symbol = nullptr;
    Symbol* single_line_symbol = nullptr;

    // A request reads the one alternative of the first: one of the two above, which the parser puts
    // in, and then the second, which is the end of the input.
    Symbol text_symbol;
    Symbol terminator_symbol;

    Mapping_schema mapping_schema;
    std::unordered_map<std::string, std::uint64_t> field_indexes;   // of the data-source fields
    std::shared_ptr<Geometry::Spatial_reference> spatial_reference; // may be null

private:
    struct Initialized_plugin {
        std::shared_ptr<Plugin_method> plugin;
        Property_set_impl properties;
    };

    void initialize_plugin_(Initialized_plugin& entry);

    std::vector<Initialized_plugin> plugins_;
    std::vector<Equivalency_table*> tables_for_plugins_;
};

} // namespace Vorl_runtimecore::Geocoding
