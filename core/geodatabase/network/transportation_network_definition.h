#pragma once

#include "core/geodatabase/definitions/item_definition.h"
#include "core/geometry/references/spatial_reference.h"

#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

// A Transportation_network_definition describes a network dataset: its source tables, its
// attributes and how their values are found, and its settings for directions, traffic and time
// zones. Sources and attributes are known everywhere by their positions in its lists. Names are
// compared exactly, and need not be unique: the first one counts.
class Transportation_network_definition final : public Item_definition {
public:
    enum class Element_type : std::int32_t { junction, edge, turn };
    enum class Edge_direction : std::int32_t { along_digitized, against_digitized };
    enum class Attribute_type : std::int32_t { cost, restriction, descriptor, hierarchy };
    enum class Attribute_value_type : std::int32_t { none, boolean, integer, float32, float64 };
    enum class Parameter_usage_type : std::int32_t { general, restriction };
    enum class Attribute_units : std::int32_t {
        unknown,
        feet,
        miles,
        meters,
        kilometers,
        nautical_miles,
        decimal_degrees,
        minutes,
        hours,
    };

    // An Attribute_value is the value of an attribute or a parameter, or none. It can be read as
    // any type: false and no value are 0, true is 1.
    class Attribute_value {
    public:
        Attribute_value() = default;
        explicit Attribute_value(bool value) : type_(Type::boolean), value_(value) {}
        explicit Attribute_value(std::int32_t value) : type_(Type::integer), value_(value) {}
        explicit Attribute_value(float value) : type_(Type::float32), value_(value) {}
        explicit Attribute_value(double value) : type_(Type::float64), value_(value) {}

        Attribute_value_type get_type() const { return type_; }
        bool as_bool() const { return value_ != 0; }
        std::int32_t as_int32() const; // cut towards 0; 0 for what does not fit
        double as_double() const { return value_; }

        bool operator==(const Attribute_value&) const = default;

    private:
        using Type = Attribute_value_type;

        Type type_ = Type::none;
        double value_ = 0;
    };

    struct Source {
        std::string name{}; // of its table
        Element_type element_type = Element_type::junction;
        bool default_locatable = true; // whether stops and barriers are placed on it

        bool operator==(const Source&) const = default;
    };

    struct Attribute {
        struct Parameter {
            std::string name{};
            Parameter_usage_type usage_type = Parameter_usage_type::general;
            Attribute_value value{}; // the default

            bool operator==(const Parameter&) const = default;
        };

        std::string name{};
        Attribute_type usage_type = Attribute_type::cost;
        Attribute_value_type data_type = Attribute_value_type::float64;
        Attribute_units units = Attribute_units::unknown;
        bool use_by_default = false;
        std::vector<Parameter> parameters{};

        // Null when there is none.
        const Parameter* find_parameter(std::string_view parameter_name) const;

        // The last parameter of restriction usage, whose value is the penalty factor; or null.
        const Parameter* find_restriction_usage_parameter() const;

        bool operator==(const Attribute&) const = default;
    };

    // An Assignment names the evaluator of an attribute for one source, or without a source name
    // for all elements of one type.
    struct Assignment {
        struct Property {
            std::string key{};
            std::string value_type{}; // "boolean", "short", "int", "float", "double" or "string"
            std::string value_text{};

            bool operator==(const Property&) const = default;
        };

        std::string attribute_name{};
        Element_type element_type = Element_type::junction;
        std::string source_name{};
        Edge_direction edge_direction = Edge_direction::along_digitized;
        std::string evaluator_clsid{};
        std::vector<Property> properties{};

        bool operator==(const Assignment&) const = default;
    };

    // Directions say where the texts and numbers of turn-by-turn directions come from. An empty
    // name means that there is no such attribute, table or field.
    struct Directions {
        struct Attribute_mapping {
            std::string key_name{};
            std::string attribute_name{};

            bool operator==(const Attribute_mapping&) const = default;
        };

        struct Street_name_fields {
            std::string prefix_direction_field_name{};
            std::string prefix_type_field_name{};
            std::string street_name_field_name{};
            std::string suffix_direction_field_name{};
            std::string suffix_type_field_name{};
            std::int32_t priority = -1;
            std::string highway_direction_field_name{};
            std::string language_field_name{};
            std::string full_name_field_name{};

            bool operator==(const Street_name_fields&) const = default;
        };

        struct Field_mapping {
            std::string key_name{};
            std::string undirected_field_name{};
            std::string along_field_name{};
            std::string against_field_name{};

            bool operator==(const Field_mapping&) const = default;
        };

        struct Landmark_source {
            std::string feature_class_name{};
            std::string label_field_name{};
            std::string level_field_name{};
            double search_tolerance = -1; // metres
            bool use_spatial_search = false;

            bool operator==(const Landmark_source&) const = default;
        };

        struct Source_directions {
            std::string source_name{};
            std::string admin_area_field_name{};
            std::vector<Street_name_fields> street_name_fields{};
            std::vector<Field_mapping> field_mappings{};
            std::vector<Landmark_source> landmark_event_sources{};
            std::vector<Landmark_source> landmark_maneuver_sources{};

            bool operator==(const Source_directions&) const = default;
        };

        Attribute_units length_units = Attribute_units::unknown;
        std::string length_attribute_name{}; // empty when the network has no directions
        std::string time_attribute_name{};
        std::string road_class_attribute_name{};
        std::string signpost_feature_class_name{};
        std::string signpost_streets_table_name{};
        std::vector<Attribute_mapping> attribute_mappings{};

        // In a definition that was read, there is one for each source, in the sources' order.
        std::vector<Source_directions> source_directions{};

        bool operator==(const Directions&) const = default;
    };

    struct Traffic_data {
        std::string profiles_table_name{};             // empty without historical traffic
        std::int32_t time_slice_duration = -1;         // minutes
        std::int32_t first_time_slice_start_time = -1; // minutes after midnight
        std::string first_time_slice_field_name{};
        std::string last_time_slice_field_name{};
        std::string base_travel_time_field_name{}; // empty when the profiles hold speed factors

        bool operator==(const Traffic_data&) const = default;
    };

    using Code = Geometry::Spatial_reference::Code;

    Item_type get_item_type() const override { return Item_type::network_dataset; }

    // 0 when the network has none.
    Code get_spatial_reference_code() const { return spatial_reference_code_; }
    void set_spatial_reference_code(Code code) { spatial_reference_code_ = code; }

    // The look-ups give -1 for an unknown name.
    int get_source_count() const { return int(sources_.size()); }
    const std::vector<Source>& get_sources() const { return sources_; }
    int find_source(std::string_view name) const;
    void add_source(const Source& source) { sources_.push_back(source); }

    int get_attribute_count() const { return int(attributes_.size()); }
    const std::vector<Attribute>& get_attributes() const { return attributes_; }
    int find_attribute(std::string_view name) const;
    int find_attribute(std::string_view name, Attribute_type usage) const; // -1 for another usage
    void add_attribute(const Attribute& attribute) { attributes_.push_back(attribute); }

    const std::vector<Assignment>& get_assignments() const { return assignments_; }
    void add_assignment(const Assignment& assignment) { assignments_.push_back(assignment); }

    const Directions& get_directions() const { return directions_; }
    void set_directions(const Directions& directions) { directions_ = directions; }

    const Traffic_data& get_traffic_data() const { return traffic_data_; }
    void set_traffic_data(const Traffic_data& traffic_data) { traffic_data_ = traffic_data; }

    // The attribute's name and the table's are empty when the network has no time zones.
    const std::string& get_time_zone_attribute_name() const { return time_zone_attribute_name_; }
    void set_time_zone_attribute_name(const std::string& name) { time_zone_attribute_name_ = name; }
    const std::string& get_time_zone_table_name() const { return time_zone_table_name_; }
    void set_time_zone_table_name(const std::string& name) { time_zone_table_name_ = name; }

    // The size of one unit, or -1 for a unit of another kind. A degree counts as 60 nautical miles.
    static double convert_units_to_meters(Attribute_units units);
    static double convert_units_to_miles(Attribute_units units);
    static double convert_units_to_seconds(Attribute_units units);

    // What follows the first point, or the whole name.
    static std::string unqualify_table_name(std::string_view name);

    // `read_` replaces everything. An assignment to an unknown attribute or source throws
    // Transportation_network_corrupt_exception.
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

private:
    Code spatial_reference_code_{};
    std::vector<Source> sources_;
    std::vector<Attribute> attributes_;
    std::string time_zone_attribute_name_;
    std::string time_zone_table_name_;
    Directions directions_;
    Traffic_data traffic_data_;
    std::vector<Assignment> assignments_;
};

using Element_type = Transportation_network_definition::Element_type;
using Edge_direction = Transportation_network_definition::Edge_direction;
using Attribute_type = Transportation_network_definition::Attribute_type;
using Attribute_value_type = Transportation_network_definition::Attribute_value_type;
using Attribute_units = Transportation_network_definition::Attribute_units;
using Parameter_usage_type = Transportation_network_definition::Parameter_usage_type;
using Attribute_value = Transportation_network_definition::Attribute_value;

} // namespace Vorl_runtimecore::Geodatabase
