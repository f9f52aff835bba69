/*
 * Reads one feature of a service's directions into a maneuver with its measures, text, shape and
 * strings, and converts the maneuver and string types to and from service texts. JSON text is
 * parsed to a map, and fromVariantMap then uses the two tables and decodes the compressed
 * geometry. A read replaces the strings in any case, but leaves the attributes or the geometry as
 * they were if the input has none.
 */
#include "runtime_qt/dk/model/routing_direction.h"

#include "runtime_qt/core/literals.h"
#include "runtime_qt/dk/model/compressed_geometry.h"
#include "runtime_qt/services/base/service_json.h"
#include "utility_qt/server_text.h"

namespace VorlRuntimeQt {
namespace {

// The value ahead of the rows is the one for a text that no row has. Unlike the units of network
// attributes, the unknown maneuver has a row, and so a text of its own.
const Literals<RoutingManeuver> maneuver_literals{
    RoutingManeuverUnknown,
    {{RoutingManeuverUnknown, "vorlDMTUnknown"},
     {RoutingManeuverStop, "vorlDMTStop"},
     {RoutingManeuverStraight, "vorlDMTStraight"},
     {RoutingManeuverBearLeft, "vorlDMTBearLeft"},
     {RoutingManeuverBearRight, "vorlDMTBearRight"},
     {RoutingManeuverTurnLeft, "vorlDMTTurnLeft"},
     {RoutingManeuverTurnRight, "vorlDMTTurnRight"},
     {RoutingManeuverSharpLeft, "vorlDMTSharpLeft"},
     {RoutingManeuverSharpRight, "vorlDMTSharpRight"},
     {RoutingManeuverUTurn, "vorlDMTUTurn"},
     {RoutingManeuverFerry, "vorlDMTFerry"},
     {RoutingManeuverRoundabout, "vorlDMTRoundabout"},
     {RoutingManeuverHighwayMerge, "vorlDMTHighwayMerge"},
     {RoutingManeuverHighwayExit, "vorlDMTHighwayExit"},
     {RoutingManeuverHighwayChange, "vorlDMTHighwayChange"},
     {RoutingManeuverForkCenter, "vorlDMTForkCenter"},
     {RoutingManeuverForkLeft, "vorlDMTForkLeft"},
     {RoutingManeuverForkRight, "vorlDMTForkRight"},
     {RoutingManeuverDepart, "vorlDMTDepart"},
     {RoutingManeuverTripItem, "vorlDMTTripItem"},
     {RoutingManeuverEndOfFerry, "vorlDMTEndOfFerry"},
     {RoutingManeuverRampRight, "vorlDMTRampRight"},
     {RoutingManeuverRampLeft, "vorlDMTRampLeft"},
     {RoutingManeuverTurnLeftRight, "vorlDMTTurnLeftRight"},
     {RoutingManeuverTurnRightLeft, "vorlDMTTurnRightLeft"},
     {RoutingManeuverTurnRightRight, "vorlDMTTurnRightRight"},
     {RoutingManeuverTurnLeftLeft, "vorlDMTTurnLeftLeft"},
     {RoutingManeuverPedestrianRamp, "vorlDMTPedestrianRamp"},
     {RoutingManeuverElevator, "vorlDMTElevator"},
     {RoutingManeuverEscalator, "vorlDMTEscalator"},
     {RoutingManeuverStairs, "vorlDMTStairs"},
     {RoutingManeuverDoorPassage, "vorlDMTDoorPassage"}}};

// Letter case is ignored in this table, so "VORLDSTLENGTH" also gives DirectionsStringTypeLength.
const Literals<DirectionsStringType> string_type_literals{
    DirectionsStringTypeGeneral,
    {{DirectionsStringTypeGeneral, "vorlDSTGeneral"},
     {DirectionsStringTypeDepart, "vorlDSTDepart"},
     {DirectionsStringTypeArrive, "vorlDSTArrive"},
     {DirectionsStringTypeLength, "vorlDSTLength"},
     {DirectionsStringTypeTime, "vorlDSTTime"},
     {DirectionsStringTypeSummary, "vorlDSTSummary"},
     {DirectionsStringTypeTimeWindow, "vorlDSTTimeWindow"},
     {DirectionsStringTypeViolationTime, "vorlDSTViolationTime"},
     {DirectionsStringTypeWaitTime, "vorlDSTWaitTime"},
     {DirectionsStringTypeServiceTime, "vorlDSTServiceTime"},
     {DirectionsStringTypeEstimatedArrivalTime, "vorlDSTEstimatedArrivalTime"},
     {DirectionsStringTypeCumulativeLength, "vorlDSTCumulativeLength"},
     {DirectionsStringTypeStreetName, "vorlDSTStreetName"},
     {DirectionsStringTypeAltName, "vorlDSTAltName"},
     {DirectionsStringTypeBranch, "vorlDSTBranch"},
     {DirectionsStringTypeToward, "vorlDSTToward"},
     {DirectionsStringTypeCrossStreet, "vorlDSTCrossStreet"},
     {DirectionsStringTypeExit, "vorlDSTExit"}},
    Qt::CaseInsensitive};

} // namespace

// A length string with the value "2 km" gives "DirectionsString [type=vorlDSTLength, value=2 km]".
QString DirectionsString::toString() const {
    return "DirectionsString [type=" + DirectionsStringTypeToQString(type_) + ", value=" + value_ +
           ']';
}

QString DirectionsString::DirectionsStringTypeToQString(DirectionsStringType type) {
    return string_type_literals.text(type);
}

DirectionsStringType DirectionsString::QStringToDirectionsStringType(const QString& text) {
    return string_type_literals.value(text);
}

// The stored geometry stays null; the empty polyline is made for the caller, so comparing two
// directions still compares what was stored.
Geometry RoutingDirection::geometry() const {
    return geometry_.isNull() ? Geometry(Polyline()) : geometry_;
}

void RoutingDirection::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void RoutingDirection::fromVariantMap(const QVariantMap& json, const SpatialReference& reference) {
    // If there are attributes, all five fields are overwritten, and a missing key gives zero, an
    // unknown maneuver or an empty text. A map with just a length of 1.5 thus also resets the time
    // to 0.
    if (const QVariantMap attributes = json["attributes"].toMap(); !attributes.isEmpty()) {
        length_ = attributes["length"].toDouble();
        time_ = attributes["time"].toDouble();
        // Milliseconds since 1970 need 64 bits: a present-day value is near 1.7 trillion, while an
        // int ends near 2.1 billion.
        eta_ = attributes["ETA"].toLongLong();
        maneuver_ = StringToRoutingManeuver(attributes["maneuverType"].toString());
        text_ = NetworkUtility::readableText(attributes["text"].toString());
    }
    if (const QString shape = json["compressedGeometry"].toString(); !shape.isEmpty())
        geometry_ = DKUtil::decompressGeometry(shape, reference);

    // Strings are appended below, so without this a second read would repeat them.
    strings_.clear();
    for (const QVariant& element : json["strings"].toList()) {
        const QVariantMap string = element.toMap();
        const QString value = NetworkUtility::readableText(string["string"].toString());
        const QString type = string["stringType"].toString();
        // A string needs both a text and a type. An empty type drops it, but a type that the table
        // lacks keeps it as a general one.
        if (!value.isEmpty() && !type.isEmpty())
            strings_.append({DirectionsString::QStringToDirectionsStringType(type), value});
    }
}

// The text is tested for null, so a direction whose text was set to "" does not count as empty.
bool RoutingDirection::isEmpty() const {
    return length_ == 0 && time_ == 0 && text_.isNull() && eta_ == 0 &&
           maneuver_ == RoutingManeuverUnknown && strings_.isEmpty() && events_.isEmpty();
}

// The exchange resets the whole object to its defaults and returns the old one, from which the
// geometry is put back. A field added later is therefore cleared without a change here.
void RoutingDirection::clear() {
    geometry_ = std::exchange(*this, {}).geometry_;
}

QString RoutingDirection::RoutingManeuverToString(RoutingManeuver maneuver) {
    return maneuver_literals.text(maneuver);
}

RoutingManeuver RoutingDirection::StringToRoutingManeuver(const QString& text) {
    return maneuver_literals.value(text);
}

} // namespace VorlRuntimeQt
