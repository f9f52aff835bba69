// This file reads the mapping schema of a configuration.

#include "core/geocoding/base/spatial_reference_text.h"
#include "core/geocoding/configuration/configuration_reader.h"
#include "core/geometry/model/geometry.h"

#include <array>
#include <utility>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Stored numbers start at 1, so 3 is a polygon; 0 and 4 are refused.
constexpr std::array stored_schema_types{Geometry::Geometry::GEOMETRY_POINT,
                                         Geometry::Geometry::GEOMETRY_POLYLINE,
                                         Geometry::Geometry::GEOMETRY_POLYGON};

constexpr std::uint8_t output_of_component = 1;
constexpr std::uint8_t output_of_database_value = 2; // any other kind is a formatter

Value_type output_type_of(std::uint8_t stored_type) {
    using enum Value_type;
    // A stored 8 is an integer; from 9 on the type is unknown, but the file is not refused.
    constexpr Value_type types[] = {string,    integer,   integer,  date,   number,
                                    object_id, global_id, geometry, integer};
    return stored_type < std::size(types) ? types[stored_type] : unknown;
}

} // namespace

// The datasource fields come first, since later parts name them by index, and load_field_index_()
// checks each index against the finished list.
void Configuration_reader::load_mapping_schema_() {
    Mapping_schema& schema = target_.mapping_schema;
    schema.schema_type = numbered_item(stored_schema_types, in_.read_u8());
    in_.read_each([&] { load_datasource_field_(); });
    in_.read_each([&] {
        const std::string& name = schema.datasource_fields[load_field_index_()].name;
        schema.field_methods[name] = load_method_();
    });
    load_output_fields_(schema.output_fields);
    schema.geometry_method = load_method_();
    schema.dictionaries = in_.read_list([&] { return load_dictionary_info_(); });
    schema.first_field_groups = load_field_groups_();
    schema.second_field_groups = load_field_groups_();
    if (in_.read_flag())
        load_ranking_strategy_();
    in_.read_each([&] { load_reverse_geocoding_(); });
}

void Configuration_reader::load_datasource_field_() {
    auto& fields = target_.mapping_schema.datasource_fields;
    const std::size_t index = fields.size();
    Mapping_schema::Datasource_field field;
    field.name = in_.read_string();
    field.mapped = in_.read_flag();
    if (const std::size_t number = in_.read_u16()) {
        // The vector may still move its elements while it grows, so the binding keeps the index
        // and not a pointer to the field.
        deferred_bindings_.push_back([this, &fields, index, number] {
            fields[index].symbol = &numbered_item(target_.symbols, number);
        });
    }
    field.method = load_method_();
    // Must come before the move, which takes the name away. Of two fields with one name, the later
    // is indexed.
    target_.field_indexes[field.name] = index;
    fields.push_back(std::move(field));
}

// Indexes count from 0, unlike the numbers that numbered_item() takes, so without any fields even
// 0 is refused.
std::size_t Configuration_reader::load_field_index_() {
    const std::size_t index = in_.read_u16();
    if (index >= target_.mapping_schema.datasource_fields.size())
        throw_damaged_configuration();
    return index;
}

void Configuration_reader::load_output_fields_(std::vector<Mapping_schema::Output_field>& fields) {
    // Has one number for each field, in the same order; it is 0 for a field that has a value.
    std::vector<std::uint16_t> formatter_numbers;
    fields = in_.read_list([&] {
        Mapping_schema::Output_field field;
        field.type = output_type_of(in_.read_u8());
        const std::uint8_t source_kind = in_.read_u8();
        field.name = in_.read_string();
        field.alias = in_.read_string();
        field.enable_property = in_.read_string();
        field.code = in_.read_u16();
        field.length = in_.read_u16();
        field.reverse_output = in_.read_flag();
        field.forward_output = in_.read_flag();
        formatter_numbers.push_back(load_output_source_(field, source_kind));
        // Output fields of reverse geocodings come through here too, and a later geometry field
        // with a text overwrites the spatial reference that an earlier one set.
        if (field.type == Value_type::geometry) {
            if (const std::string text = in_.read_string(); !text.empty())
                target_.spatial_reference = spatial_reference_from_text(text);
            // This number is not used, but leaving out the read would shift all that follows.
            in_.read_u16();
        }
        // Decided once, here, so the properties must be loaded before the schema.
        field.enabled =
            field.enable_property.empty() || target_.get_property(field.enable_property).to_bool();
        return field;
    });

    // Pointers to the fields are taken only now that the list is complete and in its final place.
    // Its elements must then stay there until the bindings have run. A formatter number of 0 is
    // refused at that time.
    for (std::size_t i = 0; i < fields.size(); ++i) {
        if (fields[i].value) {
            fields[i].value->set_host(&target_.mapping_schema.output_record);
            continue;
        }
        deferred_bindings_.push_back([this, field = &fields[i], number = formatter_numbers[i]] {
            field->formatter = &numbered_item(target_.formatters, number);
        });
    }
}

// Gives the field its value, or else returns the number of its formatter.
std::uint16_t Configuration_reader::load_output_source_(Mapping_schema::Output_field& field,
                                                        std::uint8_t kind) {
    if (kind == output_of_component) {
        field.value = std::make_unique<Virtual_value_component>(in_.read_string());
    } else if (kind == output_of_database_value) {
        const std::size_t index = load_field_index_();
        field.datasource_index = static_cast<std::int64_t>(index);
        field.value = std::make_unique<Virtual_value_db>(index);
    }
    return field.value ? 0 : in_.read_u16();
}

Mapping_schema::Dictionary_info Configuration_reader::load_dictionary_info_() {
    Mapping_schema::Dictionary_info dictionary;
    dictionary.field_index = load_field_index_();
    dictionary.option = in_.read_u8() == 1;
    dictionary.indexed = in_.read_flag();
    dictionary.name = in_.read_string();
    dictionary.word_separators = in_.read_string();
    const std::uint8_t search_mode = in_.read_u8();
    // Any other mode, such as 0, leaves both off.
    dictionary.search_mode_1 = search_mode == 1;
    dictionary.search_mode_2 = search_mode == 2;
    return dictionary;
}

Mapping_schema::Field_groups Configuration_reader::load_field_groups_() {
    return in_.read_list([&] {
        auto group = in_.read_list([&] { return std::uint64_t{load_field_index_()}; });
        // A list without groups is accepted, but not a group without fields.
        if (group.empty())
            throw_damaged_configuration();
        return group;
    });
}

void Configuration_reader::load_ranking_strategy_() {
    const std::size_t field = load_field_index_();
    const bool ascending = in_.read_flag();
    in_.read_flag();
    Ranking_strategy& strategy = target_.mapping_schema.ranking_strategy.emplace(field, ascending);
    in_.read_each([&] {
        // Read in its own statement, because the order in which a call's arguments are evaluated
        // is unspecified and the value comes first in the file.
        std::wstring value = in_.read_wstring();
        strategy.map(std::move(value), in_.read_wstring());
    });
}

void Configuration_reader::load_reverse_geocoding_() {
    auto& entry = target_.mapping_schema.reverse_geocodings[in_.read_string()];
    // Under a repeated name, the earlier entry is moved aside instead of destroyed: deferred
    // bindings hold pointers to its output fields, and moving a vector leaves its elements where
    // they are. A new name just adds an empty entry.
    replaced_reverse_geocodings_.push_back(std::exchange(entry, {}));
    entry.search_data = in_.read_flag();
    load_output_fields_(entry.output_fields);
    if (in_.read_flag())
        entry.plugin = load_plugin_();
}

} // namespace Vorl_runtimecore::Geocoding
