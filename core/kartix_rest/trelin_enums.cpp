#include "core/kartix_rest/trelin_enums.h"

namespace Vorl_runtimecore::Kartix_rest::CIM {

std::span<const std::string_view> get_literals(Trelin_unit) {
    static constexpr std::string_view literals[] = {"Map", "MM", "Inch", "Point", "Percentage"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_stacking_alignment) {
    static constexpr std::string_view literals[] = {
        "ChooseBest", "ConstrainLeftOrRight", "ConstrainLeft", "ConstrainRight", "ConstrainCenter"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_offset_along_line_method) {
    static constexpr std::string_view literals[] = {"BestPositionAlongLine", "BeforeStartOfLine",
                                                    "AlongLineFromStart", "AlongLineFromEnd",
                                                    "AfterEndOfLine"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_label_anchor_point) {
    static constexpr std::string_view literals[] = {"CenterOfLabel", "NearestSideOfLabel",
                                                    "FurthestSideOfLabel"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_label_rotation_type) {
    static constexpr std::string_view literals[] = {"Geographic", "Arithmetic", "Radians", "QZ7"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_rotation_alignment_type) {
    static constexpr std::string_view literals[] = {"Straight", "Horizontal", "Perpendicular"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_connection_type) {
    static constexpr std::string_view literals[] = {"MinimizeLabels", "Unambiguous"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_constrain_offset) {
    static constexpr std::string_view literals[] = {"NoConstraint", "AboveLine", "BelowLine",
                                                    "LeftOfLine", "RightOfLine"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_contour_alignment_type) {
    static constexpr std::string_view literals[] = {"Uphill", "Page"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_contour_ladder_type) {
    static constexpr std::string_view literals[] = {"None", "Straight", "Curved"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_feature_type) {
    static constexpr std::string_view literals[] = {"Point", "Line", "Polygon"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_graticule_alignment_type) {
    static constexpr std::string_view literals[] = {"Straight", "StraightNoFlip", "Curved",
                                                    "CurvedNoFlip"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_line_feature_type) {
    static constexpr std::string_view literals[] = {"General", "Street", "StreetAddressRange",
                                                    "Contour", "River"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_line_placement_method) {
    static constexpr std::string_view literals[] = {
        "CenteredHorizontalOnLine",    "CenteredStraightOnLine",     "CenteredCurvedOnLine",
        "CenteredPerpendicularOnLine", "OffsetHorizontalFromLine",   "OffsetStraightFromLine",
        "OffsetCurvedFromLine",        "OffsetPerpendicularFromLine"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_multi_part_option) {
    static constexpr std::string_view literals[] = {"OneLabelPerFeature", "OneLabelPerPart",
                                                    "OneLabelPerSegment"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_point_placement_method) {
    static constexpr std::string_view literals[] = {
        "AroundPoint", "CenteredOnPoint",  "NorthOfPoint", "NorthEastOfPoint",
        "EastOfPoint", "SouthEastOfPoint", "SouthOfPoint", "SouthWestOfPoint",
        "WestOfPoint", "NorthWestOfPoint"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_anchor_point_type) {
    static constexpr std::string_view literals[] = {"GeometricCenter", "ErodedCenter", "Perimeter",
                                                    "UnclippedGeometricCenter"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_polygon_feature_type) {
    static constexpr std::string_view literals[] = {"General", "LandParcel", "River", "Boundary"};
    return literals;
}

std::span<const std::string_view> get_literals(Trelin_polygon_placement_method) {
    static constexpr std::string_view literals[] = {
        "HorizontalInPolygon",     "StraightInPolygon",   "CurvedInPolygon",
        "HorizontalAroundPolygon", "RepeatAlongBoundary", "CurvedAroundPolygon"};
    return literals;
}

} // namespace Vorl_runtimecore::Kartix_rest::CIM
