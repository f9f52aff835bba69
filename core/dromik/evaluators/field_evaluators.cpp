#include "core/dromik/evaluators/field_evaluators.h"

#include "core/common/string_utils.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Field_value = Directed_field::Value;

const Field_value& read_source_field(const Traversal_result& path, const Source_object& object,
                                     const Source_fields& names, const Field_value& fallback) {
    const std::size_t source = object.source_index;
    if (source >= names.size() || names[source].empty())
        return fallback;
    const Field_value& value = path.get_field_value(object, names[source]);
    return value.get_type() == fallback.get_type() ? value : fallback;
}

const Field_value& read_directed_field(const Directed_field& field, const Traversal_result& path,
                                       const Source_object_range& range) {
    return read_source_field(path, range.source_object,
                             range.to_position > range.from_position ? field.along : field.against,
                             field.default_value);
}

Field_value get_default_field_value(const Directions_configuration::Attribute& attribute) {
    const auto is_one_of = [&](std::initializer_list<std::string_view> names) {
        return std::ranges::count(names, attribute.name) > 0;
    };
    if (is_one_of({"LEVEL", "FROMVALENCY", "TOVALENCY"})) {
        std::int32_t number = 0;
        Common::String_utils::str_to_int32(attribute.default_value, number);
        return number;
    }
    if (is_one_of({"TURNANGLE", "FROMAZIMUTH", "TOAZIMUTH", "CURVE_ANGLE", "LENGTH", "TIME"})) {
        double number = 0;
        Common::String_utils::str_to_double(attribute.default_value, number);
        return number;
    }
    return attribute.default_value;
}

} // namespace

const Field_value& Directed_field::get_edge_info(const Traversal_result& path, int record) const {
    return read_directed_field(*this, path, path.records.at(record).edge_source);
}

const Field_value& Directed_field::get_adjacent_edge_info(const Traversal_result& path, int record,
                                                          int adjacent) const {
    return read_directed_field(*this, path,
                               path.get_adjacent_edge_source_range_info(record, adjacent));
}

const Field_value& Directed_field::get_junction_info(const Traversal_result& path,
                                                     int record) const {
    return read_source_field(path, path.records.at(record).junction_source, undirected,
                             default_value);
}

void Field_value_evaluator::get_edge_info(int record, std::int32_t& value) const {
    value = field_.get_edge_info(get_path_(), record).as<std::int32_t>();
}

void Field_value_evaluator::get_edge_info(int record, std::string& value) const {
    value = field_.get_edge_info(get_path_(), record).as<std::string>();
}

void Field_value_evaluator::get_adjacent_info(int record, int adjacent, std::int32_t& value) const {
    value = field_.get_adjacent_edge_info(get_path_(), record, adjacent).as<std::int32_t>();
}

void Field_value_evaluator::get_adjacent_info(int record, int adjacent, std::string& value) const {
    value = field_.get_adjacent_edge_info(get_path_(), record, adjacent).as<std::string>();
}

void Field_value_evaluator::get_to_junction_info(int record, std::string& value) const {
    value = field_.get_junction_info(get_path_(), record).as<std::string>();
}

const Directions_configuration::Attribute* find_style_attribute(const Style_attributes& attributes,
                                                                std::string_view name) {
    const auto found =
        std::ranges::find(attributes, name, &Directions_configuration::Attribute::name);
    return found == attributes.end() ? nullptr : &*found;
}

std::unique_ptr<Evaluator_observer>
Field_evaluator_factory::create_admin_area_field(const Style_attributes& attributes,
                                                 const std::vector<Source_directions>& sources) {
    const auto* attribute =
        find_style_attribute(attributes, Recognition_data::s_cross_border_evaluator);
    if (!attribute)
        return nullptr;
    Source_fields names;
    for (const Source_directions& source : sources)
        names.push_back(source.admin_area_field_name);
    return std::make_unique<Field_value_evaluator>(
        attribute->name, make_simple_field(names, attribute->default_value));
}

std::vector<std::unique_ptr<Evaluator_observer>>
Field_evaluator_factory::create_mapping_fields(const Style_attributes& attributes,
                                               const std::vector<Source_directions>& sources) {
    using Mapping = Transportation_network_definition::Directions::Field_mapping;
    std::vector<std::unique_ptr<Evaluator_observer>> evaluators;
    for (const auto& attribute : attributes) {
        if (attribute.origin != Directions_configuration::Attribute_origin_type::source)
            continue;
        Directed_field field{{}, {}, {}, get_default_field_value(attribute)};
        for (const Source_directions& source : sources) {
            const auto found = std::ranges::find(source.field_mappings, attribute.origin_field,
                                                 &Mapping::key_name);
            const Mapping mapping = found == source.field_mappings.end() ? Mapping() : *found;
            field.along.push_back(mapping.along_field_name);
            field.against.push_back(mapping.against_field_name);
            field.undirected.push_back(mapping.undirected_field_name);
        }
        evaluators.push_back(
            std::make_unique<Field_value_evaluator>(attribute.name, std::move(field)));
    }
    return evaluators;
}

} // namespace Vorl_runtimecore::Dromik
