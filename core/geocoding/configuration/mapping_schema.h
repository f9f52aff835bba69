#pragma once

#include "core/geocoding/base/candidate_formatter.h"
#include "core/geocoding/base/geocoder.h"
#include "core/geocoding/configuration/ranking_strategy.h"

namespace Vorl_runtimecore::Geocoding {

// A Mapping_schema names the fields of a locator's reference data, and says how the fields of a
// result are made from them.
struct Mapping_schema {
    static constexpr std::size_t no_field = static_cast<std::size_t>(-1);

    struct Datasource_field {
        std::string name;
        bool mapped = false;                          // whether the data fills it
        Symbol* symbol = nullptr;                     // whose text is compared with it
        std::unique_ptr<Virtual_value_method> method; // scores that text; may be null
    };

    struct Output_field {
        Value_type type = Value_type::unknown;
        std::string name;
        std::string alias;
        std::string enable_property;
        std::uint16_t code = 0; // stored in the file, and without effect
        std::uint64_t length = 0;
        bool reverse_output = true; // written for reverse and for optimistic requests
        bool forward_output = true;
        std::int64_t datasource_index = -1; // -1 for a computed field
        bool enabled = false;

        // A field has one of these two. The formatter belongs to the configuration.
        std::unique_ptr<Virtual_value> value;
        Candidate_formatter* formatter = nullptr;
    };

    struct Dictionary_info {
        std::size_t field_index = no_field;
        bool option = false; // stored in the file, and without effect
        bool indexed = false;
        std::string name; // of the input field that feeds it
        std::string word_separators;
        bool search_mode_1 = false; // leading zeros are optional
        bool search_mode_2 = false; // only the digits at the start are matched
    };

    struct Reverse_geocoding {
        bool search_data = false; // without this, the plug-in alone makes the result
        std::vector<Output_field> output_fields;
        std::shared_ptr<Plugin_method> plugin; // may be null
    };

    using Field_groups = std::vector<std::vector<std::uint64_t>>;

    // Ignores ASCII case, and gives `no_field` for an unknown name.
    std::size_t find_datasource_field(std::string_view name) const;

    std::uint32_t schema_type = 0; // the geometry type of the reference data
    std::vector<Datasource_field> datasource_fields;
    std::vector<Output_field> output_fields;

    // These fields are not read from the records: their methods score a text, and leave the field's
    // value among the candidate's properties.
    std::unordered_map<std::string, std::unique_ptr<Virtual_value_method>> field_methods;

    std::unique_ptr<Virtual_value_method> geometry_method; // null for the record's own geometry
    std::vector<Dictionary_info> dictionaries;
    Field_groups first_field_groups;
    Field_groups second_field_groups;
    std::optional<Ranking_strategy> ranking_strategy;
    std::unordered_map<std::string, Reverse_geocoding> reverse_geocodings;
    Virtual_record_base output_record; // the host of all output fields' values
};

} // namespace Vorl_runtimecore::Geocoding
