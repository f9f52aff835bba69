/*
 * Writes a transportation network definition as one XML item, through an Xml_writer that the
 * caller supplies. Transportation_network_definition::write_ makes a short-lived writer object
 * over the definition, and its write() goes through the parts in document order: head, directions,
 * sources, attributes, assignments and tail. The nested elements built here go through element_,
 * which keeps start and end paired; record_ and list_ sit on it and derive the type names. The
 * order of the calls is the order of the elements in the output, so moving a line changes the
 * format. A part without content is left out, nil or empty, as each place decides for itself.
 */
#include "core/geodatabase/definitions/spatial_ref.h"
#include "core/geodatabase/network/definition_names.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>
#include <cstdio>

namespace Vorl_runtimecore::Geodatabase {
namespace Network_xml {
namespace {

// A Definition_writer writes the parts of one network definition.
class Definition_writer {
public:
    using Definition = Transportation_network_definition;
    using Directions = Definition::Directions;
    using Property = Definition::Assignment::Property;

    // Keeps references only, so the definition and the XML writer must both outlive this object.
    Definition_writer(const Definition& definition, Xml_writer& xml)
        : definition_(definition), xml_(xml) {}

    void write(bool is_root) {
        xml_.start_item(Xml_types::TRANSPORTATION_NETWORK, is_root);
        write_head_();
        // The length attribute's name decides whether the network has directions at all.
        // write_source_ tests the same name, so without it neither this record nor the directions
        // of any source are written.
        if (!definition_.get_directions().length_attribute_name.empty())
            record_("NetworkDirections", [&] { write_directions_(definition_.get_directions()); });
        xml_.add_nil_element("Properties");
        xml_.add_nil_element("UserData");
        write_sources_();
        write_attributes_();
        list_("NetworkAssignments", "NetworkAssignment", definition_.get_assignments(),
              [&](const auto& assignment) { write_assignment_(assignment); });
        write_tail_();
        xml_.add_end_element(Xml_types::TRANSPORTATION_NETWORK);
    }

private:
    // Runs write_content between the start and the end of the element, before it returns. The
    // lambdas passed here can therefore capture locals by reference.
    template <class Write>
    void element_(std::string_view name, const std::string& type, Write&& write_content) {
        xml_.start_element(name, type);
        write_content();
        xml_.add_end_element(name);
    }

    // For elements whose type has the same name as the element: "TrafficData" gets the type
    // "typens:TrafficData".
    template <class Write>
    void record_(std::string_view name, Write&& write_content) {
        element_(name, "typens:" + std::string(name), write_content);
    }

    // The list's type comes from the name of its items, not from its own. "AttributeMappings" with
    // items "DirectionsAttributeMapping" gets the type "typens:ArrayOfDirectionsAttributeMapping".
    // Empty items still give the outer element, so a caller that wants nothing written must test
    // for that first.
    template <class Items, class Write>
    void list_(std::string_view name, std::string_view item_name, const Items& items,
               Write&& write_item) {
        element_(name, "typens:ArrayOf" + std::string(item_name), [&] {
            for (const auto& item : items)
                record_(item_name, [&] { write_item(item); });
        });
    }

    // For elements that are left out when they have no text, where a plain add_element would still
    // write them.
    void text_if_any_(std::string_view name, const std::string& text) {
        if (!text.empty())
            xml_.add_element(name, text);
    }

    // An empty vector gives a property set with an empty PropertyArray, which write_source_ relies
    // on for "Connectivity". The value types come without their prefix: "boolean" is written as
    // "xs:boolean".
    void property_set_(std::string_view name, const std::vector<Property>& properties) {
        element_(name, "typens:PropertySet", [&] {
            list_("PropertyArray", "PropertySetProperty", properties, [&](const Property& each) {
                xml_.add_element("Key", each.key);
                xml_.add_element("Value", each.value_text, "xs:" + each.value_type);
            });
        });
    }

    void write_head_() {
        const std::string& name = definition_.get_name();
        // The path is the name behind a single backslash, so a network named Roads gets \Roads.
        xml_.add_element("CatalogPath", "\\" + name);
        xml_.add_element("Name", name);
        xml_.add_element("ChildrenExpanded", false);
        xml_.add_element("DatasetType", "vorlDTNetworkDataset");
        xml_.add_element("DSID", definition_.get_dataset_id());
        xml_.add_element("Versioned", false);
        xml_.add_element("CanVersion", false);
        xml_.add_empty_element("ConfigurationKeyword");
        Spatial_ref::create(definition_.get_spatial_reference_code())->write(xml_);
        xml_.add_element("LogicalNetworkName", name);
        xml_.add_element("NetworkType", 1);
        xml_.add_element("Buildable", false);
        xml_.add_element("SupportsTurns", true);
    }

    void write_tail_() {
        const auto& attributes = definition_.get_attributes();
        // Only the first attribute with the hierarchy usage counts; later ones are not named here.
        // The element itself is written in either case, empty if there is no such attribute.
        const auto hierarchy = std::ranges::find(attributes, Attribute_type::hierarchy,
                                                 &Definition::Attribute::usage_type);
        if (hierarchy == attributes.end())
            xml_.add_empty_element("HierarchyAttributeName");
        else
            xml_.add_element("HierarchyAttributeName", hierarchy->name);
        xml_.add_empty_element("HierarchyMaxValues");
        for (const char* name : {"NetworkElevationModel", "LogicalNetworkID", "SchemaGeneration"})
            xml_.add_element(name, -1);
        // The name of the profiles table stands for the traffic data as a whole: if it is empty,
        // the other traffic fields are not written even if they are set.
        if (!definition_.get_traffic_data().profiles_table_name.empty())
            record_("TrafficData", [&] { write_traffic_data_(definition_.get_traffic_data()); });
        text_if_any_("TimeZoneAttributeName", definition_.get_time_zone_attribute_name());
        text_if_any_("TimeZoneTableName", definition_.get_time_zone_table_name());
        xml_.add_element("BuildTime", -1);
    }

    void write_directions_(const Directions& directions) {
        xml_.add_element("DefaultOutputLengthUnits",
                         c_directions_distance_units_strings.get_name(directions.length_units));
        xml_.add_element("LengthAttributeName", directions.length_attribute_name);
        xml_.add_element("TimeAttributeName", directions.time_attribute_name);
        xml_.add_element("RoadClassAttributeName", directions.road_class_attribute_name);
        xml_.add_element("SignpostFeatureClassName", directions.signpost_feature_class_name);
        xml_.add_element("SignpostStreetsTableName", directions.signpost_streets_table_name);
        // The mappings are the last part of this record, so the return skips nothing else.
        // Elements added after them would be lost whenever there are no mappings.
        if (directions.attribute_mappings.empty())
            return;
        list_("AttributeMappings", "DirectionsAttributeMapping", directions.attribute_mappings,
              [&](const Directions::Attribute_mapping& mapping) {
                  xml_.add_element("KeyName", mapping.key_name);
                  text_if_any_("AttributeName", mapping.attribute_name);
              });
    }

    // Writes one list for each source group, even if no source belongs to it. The ids run on
    // through all the groups: if the first group has two sources, they get 1 and 2, and the next
    // group starts with 3. So the order of source_groups decides the ids, as does the order of the
    // sources within the definition.
    void write_sources_() {
        const std::string system_junctions = definition_.get_name() + "_Junctions";
        int id = 0;
        for (const Source_group& group : source_groups) {
            // A copy, because the sources of other groups are erased from it. Erasing keeps the
            // rest in the definition's order.
            std::vector<Definition::Source> members = definition_.get_sources();
            // The junction source named after the network, such as Roads_Junctions for Roads, goes
            // to the group marked system_junctions, and the other junction sources go to the
            // unmarked one. The name matters for junctions only; other element types go by their
            // type alone.
            std::erase_if(members, [&](const Definition::Source& source) {
                return source.element_type != group.element_type ||
                       (source.element_type == Element_type::junction &&
                        (source.name == system_junctions) != group.system_junctions);
            });
            // The list is named after its items with an s added. The id is raised inside the
            // lambda, once for each source that is written.
            list_(std::string(group.item) + 's', group.item, members,
                  [&](const Definition::Source& source) { write_source_(source, ++id, group); });
        }
    }

    void write_source_(const Definition::Source& source, int id, const Source_group& group) {
        xml_.add_element("ID", id);
        xml_.add_element("ClassID", -1);
        xml_.add_element("Name", source.name);
        xml_.add_element("ElementType", c_element_type_strings.get_name(source.element_type));
        // Only the value false is spelled out, as a property set with one entry. A source that is
        // locatable by default has nil properties.
        if (source.default_locatable)
            xml_.add_nil_element("Properties");
        else
            property_set_("Properties", {{"DefaultLocatable", "boolean", "false"}});

        const Directions& directions = definition_.get_directions();
        // Source directions are matched to sources by name, and the first match wins.
        const auto own = std::ranges::find(directions.source_directions, source.name,
                                           &Directions::Source_directions::source_name);
        // The test against end() must stay before own is dereferenced, since a source need not
        // have directions. One without street name fields gets no record either, even if its other
        // direction fields are set.
        if (!directions.length_attribute_name.empty() &&
            own != directions.source_directions.end() && !own->street_name_fields.empty())
            record_("NetworkSourceDirections", [&] { write_source_directions_(*own); });

        // The tail holds the names of the elements that close this kind of source, in their order.
        // Blank names are skipped, and "Connectivity" alone is written as an empty property set
        // instead of an empty element.
        for (std::string_view name : group.tail) {
            if (name == "Connectivity")
                property_set_(name, {});
            else if (!name.empty())
                xml_.add_empty_element(name);
        }
    }

    void write_source_directions_(const Directions::Source_directions& directions) {
        xml_.add_element("AdminAreaFieldName", directions.admin_area_field_name);
        xml_.add_nil_element("Shields");
        // The list and its items share the name StreetNameFields here. Only their types tell them
        // apart: typens:ArrayOfStreetNameFields outside and typens:StreetNameFields inside.
        list_("StreetNameFields", "StreetNameFields", directions.street_name_fields,
              [&](const auto& fields) { write_street_name_fields_(fields); });
        // Unlike the street name fields, the mappings and both kinds of landmark sources are left
        // out completely when they are empty. The test is needed because list_ would write an
        // empty list.
        if (!directions.field_mappings.empty()) {
            list_("FieldMappings", "DirectionsFieldMapping", directions.field_mappings,
                  [&](const Directions::Field_mapping& mapping) {
                      // A mapping names just the fields it has, so the undirected, along and
                      // against names can each be missing.
                      xml_.add_element("KeyName", mapping.key_name);
                      text_if_any_("UndirectedFieldName", mapping.undirected_field_name);
                      text_if_any_("AlongFieldName", mapping.along_field_name);
                      text_if_any_("AgainstFieldName", mapping.against_field_name);
                  });
        }
        write_landmark_sources_("LandmarkEventSources", directions.landmark_event_sources);
        write_landmark_sources_("LandmarkManeuverSources", directions.landmark_maneuver_sources);
    }

    void write_street_name_fields_(const Directions::Street_name_fields& fields) {
        xml_.add_element("PrefixDirectionFieldName", fields.prefix_direction_field_name);
        xml_.add_element("PrefixTypeFieldName", fields.prefix_type_field_name);
        xml_.add_element("StreetNameFieldName", fields.street_name_field_name);
        xml_.add_element("SuffixDirectionsFieldName", fields.suffix_direction_field_name);
        xml_.add_element("SuffixTypeFieldName", fields.suffix_type_field_name);
        xml_.add_element("Priority", fields.priority);
        xml_.add_element("HighwayDirectionFieldName", fields.highway_direction_field_name);
        xml_.add_element("LanguageFieldName", fields.language_field_name);
        xml_.add_element("FullNameFieldName", fields.full_name_field_name);
    }

    void write_landmark_sources_(std::string_view name,
                                 const std::vector<Directions::Landmark_source>& sources) {
        if (sources.empty())
            return;
        list_(name, "DirectionsLandmarkSource", sources, [&](const auto& source) {
            xml_.add_element("FeatureClassName", source.feature_class_name);
            xml_.add_element("LabelFieldName", source.label_field_name);
            xml_.add_element("LevelFieldName", source.level_field_name);
            xml_.add_element("SearchTolerance", source.search_tolerance);
            // The unit is fixed, so search_tolerance is written as a number of meters without
            // conversion.
            xml_.add_element("SearchToleranceUnits", "vorlMeters");
            xml_.add_element("UseSpatialSearch", source.use_spatial_search);
        });
    }

    // Attributes are numbered from 1 in the definition's order, apart from the sources' ids.
    void write_attributes_() {
        int id = 0;
        list_("EvaluatedNetworkAttributes", "EvaluatedNetworkAttribute",
              definition_.get_attributes(),
              [&](const auto& attribute) { write_attribute_(attribute, ++id); });
    }

    void write_attribute_(const Definition::Attribute& attribute, int id) {
        xml_.add_element("ID", id);
        xml_.add_element("Name", attribute.name);
        xml_.add_element("Units", c_units_strings.get_name(attribute.units));
        xml_.add_element("DataType", c_attribute_value_type_strings.get_name(attribute.data_type));
        xml_.add_element("UsageType", c_attribute_type_strings.get_name(attribute.usage_type));
        xml_.add_nil_element("UserData");
        xml_.add_element("UseByDefault", attribute.use_by_default);
        list_("AttributeParameters", "NetworkAttributeParameter", attribute.parameters,
              [&](const auto& parameter) { write_parameter_(parameter); });
        xml_.add_element("TimeAware", false);
    }

    // A parameter has one value in the definition, which is written both as its current value and
    // as its default.
    void write_parameter_(const Definition::Attribute::Parameter& parameter) {
        // The numbers of OLE automation's variant types, by our value type.
        constexpr int variant_types[] = {11, 11, 3, 11, 5};
        xml_.add_element("Name", parameter.name);
        // The value type serves directly as the index, so the table must keep the order of
        // Attribute_value_type and have an entry for each of its values.
        xml_.add_element("VarType", variant_types[int(parameter.value.get_type())]);
        write_attribute_value_("Value", parameter.value);
        write_attribute_value_("DefaultValue", parameter.value);
        xml_.add_element("ParameterUsageType",
                         c_attribute_parameter_type_strings.get_name(parameter.usage_type));
    }

    // Writes the value with the XML type that fits it; a value of type none gives an empty
    // element. There is no default case, so a new value type without a case here would write no
    // element at all.
    void write_attribute_value_(std::string_view name, const Attribute_value& value) {
        switch (value.get_type()) {
        case Attribute_value_type::none:
            return xml_.add_empty_element(name);
        case Attribute_value_type::boolean:
            return xml_.add_element(name, value.as_bool(), "xs:boolean");
        case Attribute_value_type::integer:
            return xml_.add_element(name, value.as_int32(), "xs:int");
        case Attribute_value_type::float32:
            // A float32 is taken out as a double and narrowed again, so that the number passed on
            // agrees with xs:float.
            return xml_.add_element(name, float(value.as_double()), "xs:float");
        case Attribute_value_type::float64:
            return xml_.add_element(name, value.as_double(), "xs:double");
        }
    }

    void write_assignment_(const Definition::Assignment& assignment) {
        // An assignment without a source name is the default for an element type. It is written
        // with NetworkElementType, the others with NetworkSourceName, and never with both.
        const bool is_default = assignment.source_name.empty();
        xml_.add_element("IsDefault", is_default);
        xml_.add_element("ID", -1);
        xml_.add_element("NetworkAttributeName", assignment.attribute_name);
        if (is_default)
            xml_.add_element("NetworkElementType",
                             c_element_type_strings.get_name(assignment.element_type));
        else
            xml_.add_element("NetworkSourceName", assignment.source_name);
        xml_.add_element("NetworkEvaluatorCLSID", assignment.evaluator_clsid);
        // A direction has meaning only for an assignment to an edge source. Defaults and other
        // element types get vorlNEDNone, whatever edge_direction holds.
        xml_.add_element("NetworkEdgeDirection",
                         is_default || assignment.element_type != Element_type::edge
                             ? "vorlNEDNone"
                             : c_edge_direction_strings.get_name(assignment.edge_direction));
        property_set_("NetworkEvaluatorData", assignment.properties);
    }

    void write_traffic_data_(const Definition::Traffic_data& traffic) {
        // The doubled colons are part of the format: readers take the digits by their positions.
        const int minutes = std::clamp(traffic.first_time_slice_start_time, 0, 1439);
        char start[48];
        std::snprintf(start, sizeof start, "1899-12-30T%02d::%02d::00", minutes / 60, minutes % 60);

        xml_.add_element("ProfilesTableName", traffic.profiles_table_name);
        xml_.add_element("TimeSliceDurationInMinutes", traffic.time_slice_duration);
        xml_.add_element("FirstTimeSliceStartTime", std::string_view(start));
        xml_.add_element("FirstTimeSliceFieldName", traffic.first_time_slice_field_name);
        xml_.add_element("LastTimeSliceFieldName", traffic.last_time_slice_field_name);
        xml_.add_empty_element("JoinTableName");
        xml_.add_element("JoinTableBaseTravelTimeFieldName", traffic.base_travel_time_field_name);
        xml_.add_element("JoinTableBaseTravelTimeUnits", "Unknown");
        xml_.add_empty_element("JoinTableProfileIDFieldNames", "typens:ArrayOfString");
        xml_.add_empty_element("TrafficLengthAttributeName");
        xml_.add_empty_element("JoinTableBaseSpeedFieldName");
        xml_.add_element("JoinTableBaseSpeedUnits", "Unknown");
        xml_.add_empty_element("DynamicTrafficTableName");
        xml_.add_empty_element("DynamicTrafficTMCFieldName");
        xml_.add_empty_element("TrafficFeedLocation");
    }

    const Definition& definition_;
    Xml_writer& xml_;
};

} // namespace
} // namespace Network_xml

// The writer object lasts for this one statement, so its references to the definition and to the
// XML writer cannot dangle.
void Transportation_network_definition::write_(Xml_writer& writer, bool is_root) const {
    Network_xml::Definition_writer(*this, writer).write(is_root);
}

} // namespace Vorl_runtimecore::Geodatabase
