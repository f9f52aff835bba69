#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/styles/directions_configuration.h"

// The evaluators that read the fields of a network's features.
namespace Vorl_runtimecore::Dromik {

using Source_directions = Transportation_network_definition::Directions::Source_directions;
using Style_attributes = std::vector<Directions_configuration::Attribute>;

// One field name for each source; empty where a source has no such field.
using Source_fields = std::vector<std::string>;

// A Directed_field is a value of a network's features that may depend on the direction of travel.
// Where there is no feature, no field or a value of another type, it is the default.
struct Directed_field {
    using Value = Geodatabase::Row_value;

    const Value& get_edge_info(const Traversal_result& path, int record) const;
    const Value& get_adjacent_edge_info(const Traversal_result& path, int record,
                                        int adjacent) const;
    const Value& get_junction_info(const Traversal_result& path, int record) const;

    Source_fields along;
    Source_fields against;
    Source_fields undirected; // for junctions
    Value default_value;
};

// The field that is the same in both directions.
inline Directed_field make_simple_field(const Source_fields& names, std::string default_value) {
    return {names, names, names, std::move(default_value)};
}

// A Field_value_evaluator gives a field's value as a 32-bit integer or a string, whichever it is.
class Field_value_evaluator final : public Evaluator_observer {
public:
    Field_value_evaluator(std::string key, Directed_field field)
        : Evaluator_observer(std::move(key), field.default_value.get_type()),
          field_(std::move(field)) {}

    void get_edge_info(int record, std::int32_t& value) const override;
    void get_edge_info(int record, std::string& value) const override;
    void get_adjacent_info(int record, int adjacent, std::int32_t& value) const override;
    void get_adjacent_info(int record, int adjacent, std::string& value) const override;
    void get_to_junction_info(int record, std::string& value) const override;

private:
    Directed_field field_;
};

// The Field_evaluator_factory makes the field evaluators that a style's attributes ask for.
struct Field_evaluator_factory {
    // Of the administrative areas, or indoors the buildings; null if the style has no use for them.
    static std::unique_ptr<Evaluator_observer>
    create_admin_area_field(const Style_attributes& attributes,
                            const std::vector<Source_directions>& sources);

    // One for each attribute that comes from a source's field mapping.
    static std::vector<std::unique_ptr<Evaluator_observer>>
    create_mapping_fields(const Style_attributes& attributes,
                          const std::vector<Source_directions>& sources);
};

// Null when the style has no attribute of that name.
const Directions_configuration::Attribute* find_style_attribute(const Style_attributes& attributes,
                                                                std::string_view name);

} // namespace Vorl_runtimecore::Dromik
