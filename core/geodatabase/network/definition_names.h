#pragma once

#include "core/geodatabase/network/transportation_network_definition.h"

#include <array>

// The vocabulary that the reader and the writer of a network definition's XML share.
namespace Vorl_runtimecore::Geodatabase::Network_xml {

// A Name_table holds the texts of an enumeration's values. An unknown value or text stands for the
// first row.
template <class Enum, std::size_t Size>
struct Name_table {
    struct Row {
        int value;
        std::string_view name;
    };
    Row rows[Size];

    constexpr std::string_view get_name(Enum value) const {
        for (const Row& row : rows) {
            if (row.value == int(value))
                return row.name;
        }
        return rows[0].name;
    }

    // Stored definitions also have "vorlNA" where the names here begin with "vorlDK".
    Enum get_value(std::string text) const {
        if (text.starts_with("vorlNA"))
            text.replace(4, 2, "DK");
        for (const Row& row : rows) {
            if (row.name == text)
                return Enum(row.value);
        }
        return Enum(rows[0].value);
    }
};

inline constexpr Name_table<Edge_direction, 2> c_edge_direction_strings{
    {{0, "vorlNEDAlongDigitized"}, {1, "vorlNEDAgainstDigitized"}}};

inline constexpr Name_table<Element_type, 3> c_element_type_strings{
    {{0, "vorlNETJunction"}, {1, "vorlNETEdge"}, {2, "vorlNETTurn"}}};

inline constexpr Name_table<Attribute_type, 4> c_attribute_type_strings{{{0, "vorlDKUTCost"},
                                                                         {1, "vorlDKUTRestriction"},
                                                                         {2, "vorlDKUTDescriptor"},
                                                                         {3, "vorlDKUTHierarchy"}}};

// Floats have no name of their own, and are read back as doubles.
inline constexpr Name_table<Attribute_value_type, 4> c_attribute_value_type_strings{
    {{1, "vorlDKDTBoolean"}, {2, "vorlDKDTInteger"}, {4, "vorlDKDTDouble"}, {3, "vorlDKDTDouble"}}};

inline constexpr Name_table<Attribute_units, 9> c_units_strings{{{0, "Unknown"},
                                                                 {1, "Feet"},
                                                                 {2, "Miles"},
                                                                 {3, "Meters"},
                                                                 {4, "Kilometers"},
                                                                 {5, "NauticalMiles"},
                                                                 {6, "DecimalDegrees"},
                                                                 {7, "Minutes"},
                                                                 {8, "Hours"}}};

inline constexpr Name_table<Attribute_units, 7> c_directions_distance_units_strings{
    {{0, "vorlDKUUnknown"},
     {1, "vorlDKUFeet"},
     {2, "vorlDKUMiles"},
     {3, "vorlDKUMeters"},
     {4, "vorlDKUKilometers"},
     {5, "vorlDKUNauticalMiles"},
     {6, "vorlDKUDecimalDegrees"}}};

inline constexpr Name_table<Parameter_usage_type, 2> c_attribute_parameter_type_strings{
    {{0, "vorlDKPUTGeneral"}, {1, "vorlDKPUTRestriction"}}};

// A Source_group is one of the four lists of sources. The list's element is named like its items,
// with an "s" at the end.
struct Source_group {
    std::string_view item;
    Element_type element_type;
    bool system_junctions;

    // The elements that end an item; nothing is kept of them.
    std::array<std::string_view, 3> tail;
};

inline constexpr Source_group source_groups[] = {
    {"EdgeFeatureSource",
     Element_type::edge,
     false,
     {"FromElevationFieldName", "ToElevationFieldName", "Connectivity"}},
    {"JunctionFeatureSource",
     Element_type::junction,
     false,
     {"ElevationFieldName", "Connectivity"}},
    {"SystemJunctionSource", Element_type::junction, true, {"ElevationFieldName"}},
    {"TurnFeatureSource", Element_type::turn, false, {}},
};

} // namespace Vorl_runtimecore::Geodatabase::Network_xml
