#include "core/common/ascii.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/spatial_ref.h"
#include "core/geodatabase/network/definition_names.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {
namespace Network_xml {
namespace {

// Reads the time of "1899-12-30T07::30::00", which may also have single colons.
int read_minutes_after_midnight(std::string_view text) {
    const auto two_digits = [&](std::size_t at) {
        require_xml(at + 1 < text.size() && Common::Ascii::is_digit(text[at]) &&
                    Common::Ascii::is_digit(text[at + 1]));
        return (text[at] - '0') * 10 + (text[at + 1] - '0');
    };
    const int hours = two_digits(11);
    return hours * 60 + two_digits(text.size() > 14 && text[14] == ':' ? 15 : 14);
}

// A Definition_reader fills an empty network definition. Elements must come in their fixed order.
class Definition_reader {
public:
    using Definition = Transportation_network_definition;
    using Directions = Definition::Directions;
    using Property = Definition::Assignment::Property;

    Definition_reader(Definition& definition, Xml_reader& xml)
        : definition_(definition), xml_(xml) {}

    void read() {
        xml_.move_into_item(Xml_types::TRANSPORTATION_NETWORK);
        read_head_();
        optional_record_("NetworkDirections", [&] { read_directions_(); });
        skip_({"Properties", "UserData"});
        for (const Source_group& group : source_groups)
            list_(std::string(group.item) + 's', group.item, [&] { read_source_(group); });
        definition_.set_directions(directions_);
        list_("EvaluatedNetworkAttributes", "EvaluatedNetworkAttribute",
              [&] { read_attribute_(); });
        list_("NetworkAssignments", "NetworkAssignment", [&] { read_assignment_(); });
        read_tail_();
        xml_.move_out_of_inner();
    }

private:
    bool at_(std::string_view name) const { return xml_.is_element_name_equals(name); }

    void skip_(std::initializer_list<std::string_view> names) {
        for (std::string_view name : names)
            xml_.skip_element(name);
    }

    std::string read_table_name_(std::string_view name, bool next = true) {
        return Definition::unqualify_table_name(xml_.read_string(name, next));
    }

    // These four end behind their element, whether or not it has a sibling.
    template <class Read>
    void record_(std::string_view name, Read&& read_children) {
        xml_.move_to_nonempty_inner(name);
        read_children();
        xml_.move_out_of_inner();
        xml_.move_next();
    }

    template <class Read>
    void optional_record_(std::string_view name, Read&& read_children) {
        if (at_(name))
            record_(name, read_children);
    }

    template <class Read>
    void list_(std::string_view name, std::string_view item_name, Read&& read_item) {
        require_xml(at_(name));
        if (xml_.move_to_inner()) {
            while (!xml_.get_current_element_name().empty())
                record_(item_name, read_item);
            xml_.move_out_of_inner();
        }
        xml_.move_next();
    }

    template <class Read>
    void optional_list_(std::string_view name, std::string_view item_name, Read&& read_item) {
        if (at_(name))
            list_(name, item_name, read_item);
    }

    std::vector<Property> read_property_array_() {
        std::vector<Property> properties;
        list_("PropertyArray", "PropertySetProperty", [&] {
            constexpr std::string_view types[] = {"xs:boolean", "xs:short",  "xs:int",
                                                  "xs:float",   "xs:double", "xs:string"};
            std::string key = xml_.read_string("Key");
            const std::string type = xml_.get_attribute_value(Xml_types::XSITYPE);
            require_xml(std::ranges::find(types, type) != std::end(types));
            properties.push_back(
                {std::move(key), type.substr(3), xml_.read_string("Value", false)});
        });
        return properties;
    }

    void read_head_() {
        skip_({"CatalogPath"});
        definition_.set_name(std::string(unqualify(xml_.read_string("Name"))));
        skip_({"ChildrenExpanded", "DatasetType"});
        definition_.set_dataset_id_(xml_.read_int64("DSID"));
        skip_({"Versioned", "CanVersion", "ConfigurationKeyword"});
        if (at_("RequiredGeodatabaseClientVersion"))
            xml_.move_next();

        Spatial_ref reference;
        if (at_("SpatialReference"))
            reference.read_spatial_ref_(xml_);
        else
            reference.read(xml_);
        definition_.set_spatial_reference_code(Definition::Code(reference.get_wkid()));
        xml_.move_next();
        skip_({"LogicalNetworkName", "NetworkType", "Buildable", "SupportsTurns"});
    }

    void read_tail_() {
        if (at_("HierarchyAttributeName"))
            xml_.move_next();
        skip_({"HierarchyMaxValues", "NetworkElevationModel", "LogicalNetworkID",
               "SchemaGeneration"});
        optional_record_("TrafficData", [&] { read_traffic_data_(); });
        if (at_("TimeZoneAttributeName"))
            definition_.set_time_zone_attribute_name(xml_.read_string("TimeZoneAttributeName"));
        if (at_("TimeZoneTableName"))
            definition_.set_time_zone_table_name(read_table_name_("TimeZoneTableName"));
        xml_.skip_element("BuildTime", false);
    }

    void read_directions_() {
        directions_.length_units = c_directions_distance_units_strings.get_value(
            xml_.read_string("DefaultOutputLengthUnits"));
        directions_.length_attribute_name = xml_.read_string("LengthAttributeName");
        directions_.time_attribute_name = xml_.read_string("TimeAttributeName");
        directions_.road_class_attribute_name = xml_.read_string("RoadClassAttributeName");
        directions_.signpost_feature_class_name = read_table_name_("SignpostFeatureClassName");
        directions_.signpost_streets_table_name =
            read_table_name_("SignpostStreetsTableName", false);
        xml_.move_next();
        optional_list_("AttributeMappings", "DirectionsAttributeMapping", [&] {
            auto& mapping = directions_.attribute_mappings.emplace_back();
            mapping.key_name = xml_.read_string("KeyName", false);
            if (xml_.move_next() && at_("AttributeName"))
                mapping.attribute_name = xml_.get_content_as_string();
        });
    }

    void read_source_(const Source_group& group) {
        Definition::Source source;
        skip_({"ID", "ClassID"});
        source.name = read_table_name_("Name");
        source.element_type = c_element_type_strings.get_value(xml_.read_string("ElementType"));
        require_xml(at_("Properties"));
        if (xml_.move_to_inner()) {
            for (const Property& property : read_property_array_()) {
                if (property.key == "DefaultLocatable")
                    source.default_locatable = property.value_text == "true";
            }
            xml_.move_out_of_inner();
        }
        xml_.move_next();

        Directions::Source_directions own{.source_name = source.name};
        optional_record_("NetworkSourceDirections", [&] { read_source_directions_(own); });
        for (std::string_view name : group.tail) {
            require_xml(name.empty() || at_(name));
            xml_.move_next();
        }
        definition_.add_source(source);
        directions_.source_directions.push_back(std::move(own));
    }

    void read_source_directions_(Directions::Source_directions& own) {
        own.admin_area_field_name = xml_.read_string("AdminAreaFieldName");
        skip_({"Shields"});
        list_("StreetNameFields", "StreetNameFields",
              [&] { own.street_name_fields.push_back(read_street_name_fields_()); });
        optional_list_("FieldMappings", "DirectionsFieldMapping",
                       [&] { own.field_mappings.push_back(read_field_mapping_()); });
        optional_list_("LandmarkEventSources", "DirectionsLandmarkSource",
                       [&] { own.landmark_event_sources.push_back(read_landmark_source_()); });
        optional_list_("LandmarkManeuverSources", "DirectionsLandmarkSource",
                       [&] { own.landmark_maneuver_sources.push_back(read_landmark_source_()); });
    }

    Directions::Street_name_fields read_street_name_fields_() {
        return {xml_.read_string("PrefixDirectionFieldName"),
                xml_.read_string("PrefixTypeFieldName"),
                xml_.read_string("StreetNameFieldName"),
                xml_.read_string("SuffixDirectionsFieldName"),
                xml_.read_string("SuffixTypeFieldName"),
                xml_.read_int32("Priority"),
                xml_.read_string("HighwayDirectionFieldName"),
                xml_.read_string("LanguageFieldName"),
                xml_.read_string("FullNameFieldName", false)};
    }

    Directions::Field_mapping read_field_mapping_() {
        Directions::Field_mapping mapping{.key_name = xml_.read_string("KeyName", false)};
        while (xml_.move_next()) {
            if (at_("UndirectedFieldName"))
                mapping.undirected_field_name = xml_.get_content_as_string();
            else if (at_("AlongFieldName"))
                mapping.along_field_name = xml_.get_content_as_string();
            else if (at_("AgainstFieldName"))
                mapping.against_field_name = xml_.get_content_as_string();
        }
        return mapping;
    }

    Directions::Landmark_source read_landmark_source_() {
        Directions::Landmark_source source{
            read_table_name_("FeatureClassName"), xml_.read_string("LabelFieldName"),
            xml_.read_string("LevelFieldName"), xml_.read_double("SearchTolerance")};
        skip_({"SearchToleranceUnits"});
        source.use_spatial_search = xml_.read_bool("UseSpatialSearch", false);
        return source;
    }

    void read_attribute_() {
        Definition::Attribute attribute;
        skip_({"ID"});
        attribute.name = xml_.read_string("Name");
        attribute.units = c_units_strings.get_value(xml_.read_string("Units"));
        attribute.data_type =
            c_attribute_value_type_strings.get_value(xml_.read_string("DataType"));
        attribute.usage_type = c_attribute_type_strings.get_value(xml_.read_string("UsageType"));
        skip_({"UserData"});
        attribute.use_by_default = xml_.read_bool("UseByDefault");
        list_("AttributeParameters", "NetworkAttributeParameter", [&] {
            auto& parameter = attribute.parameters.emplace_back();
            parameter.name = xml_.read_string("Name");
            skip_({"VarType"});
            read_attribute_value_("Value");
            parameter.value = read_attribute_value_("DefaultValue");
            parameter.usage_type = c_attribute_parameter_type_strings.get_value(
                xml_.read_string("ParameterUsageType", false));
        });
        xml_.skip_element("TimeAware", false);
        definition_.add_attribute(attribute);
    }

    Attribute_value read_attribute_value_(std::string_view name) {
        const std::string type = xml_.get_attribute_value(Xml_types::XSITYPE);
        Attribute_value value;
        if (type == "xs:boolean")
            value = Attribute_value(xml_.get_content_as_bool());
        else if (type == "xs:short" || type == "xs:int")
            value = Attribute_value(xml_.get_content_as_int32());
        else if (type == "xs:float")
            value = Attribute_value(xml_.get_content_as_float());
        else if (type == "xs:double")
            value = Attribute_value(xml_.get_content_as_double());
        require_xml(value.get_type() != Attribute_value_type::none);
        xml_.skip_element(name);
        return value;
    }

    void read_assignment_() {
        Definition::Assignment assignment;
        const bool is_default = xml_.read_bool("IsDefault");
        skip_({"ID"});
        assignment.attribute_name = xml_.read_string("NetworkAttributeName");
        if (definition_.find_attribute(assignment.attribute_name) < 0) {
            throw Transportation_network_corrupt_exception(
                "Transportation_network_definition::read_assignment", this_library);
        }
        if (is_default) {
            assignment.element_type =
                c_element_type_strings.get_value(xml_.read_string("NetworkElementType"));
        } else {
            assignment.source_name = read_table_name_("NetworkSourceName");
            const int source = definition_.find_source(assignment.source_name);
            if (source < 0) {
                throw Transportation_network_corrupt_exception(
                    "Transportation_network_definition::read_network_assignments_", this_library);
            }
            assignment.element_type = definition_.get_sources()[source].element_type;
        }
        assignment.evaluator_clsid = xml_.read_string("NetworkEvaluatorCLSID");
        const std::string direction = xml_.read_string("NetworkEdgeDirection");
        if (!is_default)
            assignment.edge_direction = c_edge_direction_strings.get_value(direction);
        record_("NetworkEvaluatorData", [&] { assignment.properties = read_property_array_(); });
        definition_.add_assignment(assignment);
    }

    void read_traffic_data_() {
        Definition::Traffic_data traffic{
            read_table_name_("ProfilesTableName"), xml_.read_int32("TimeSliceDurationInMinutes"),
            read_minutes_after_midnight(xml_.read_string("FirstTimeSliceStartTime")),
            xml_.read_string("FirstTimeSliceFieldName"),
            xml_.read_string("LastTimeSliceFieldName")};
        skip_({"JoinTableName"});
        traffic.base_travel_time_field_name = xml_.read_string("JoinTableBaseTravelTimeFieldName");
        skip_({"JoinTableBaseTravelTimeUnits"});
        xml_.skip_element("JoinTableProfileIDFieldNames", false);
        if (xml_.move_next()) {
            skip_({"TrafficLengthAttributeName", "JoinTableBaseSpeedFieldName",
                   "JoinTableBaseSpeedUnits", "DynamicTrafficTableName",
                   "DynamicTrafficTMCFieldName"});
            xml_.skip_element("TrafficFeedLocation", false);
        }
        definition_.set_traffic_data(traffic);
    }

    Definition& definition_;
    Xml_reader& xml_;
    Directions directions_;
};

} // namespace
} // namespace Network_xml

void Transportation_network_definition::read_(Xml_reader& reader) {
    *this = Transportation_network_definition();
    Network_xml::Definition_reader(*this, reader).read();
}

} // namespace Vorl_runtimecore::Geodatabase
