/*
 * Reads the JSON replies of a geocode into plain values and puts these into result objects.
 * Geocode_matches::read works on values alone and so can run on a pool thread, while the QObjects
 * are made from its matches afterwards. Reading mostly adds to what is there: a geometry or
 * reference that the JSON lacks keeps its former value.
 */
#include "runtime_qt/geocode/locator_results.h"

#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/request_values.h"
#include "utility_qt/server_text.h"

#include <cmath>

namespace VorlRuntimeQt {
namespace {

template <class Kind>
void read_geometry_into(Kind& geometry, const QVariant& json) {
    // A missing member, a null and {} all give an empty map here, so none of them wipes out a
    // geometry that was read before.
    if (!json.toMap().isEmpty())
        geometry = Request_values::Shape::read(json);
}

void read_reference_into(SpatialReference& reference, const QVariantMap& owner) {
    if (const QVariantMap json = owner["spatialReference"].toMap(); !json.isEmpty())
        reference = SpatialReference::fromVariantMap(json);
}

// Takes numbers and numeric texts alike: "90.2" gives 90. What is no number gives 0, and so does
// NaN or a value beyond the range of int, which qRound could not represent.
int read_score(const QVariant& json) {
    const double score = json.toDouble();
    return std::abs(score) < std::numeric_limits<int>::max() ? qRound(score) : 0;
}

QString dump_location(const Point& point) {
    return point.isEmpty() ? QString() : QString("%1, %2").arg(point.x()).arg(point.y());
}

} // namespace

Text_map read_texts(const QVariant& json) {
    const QVariantMap members = json.toMap();
    Text_map texts;
    // A member that is itself an object has no text form and becomes an empty text; its key stays.
    for (auto member = members.begin(); member != members.end(); ++member)
        texts.insert(member.key(), NetworkUtility::readableText(member->toString()));
    return texts;
}

QString dump_texts(const Text_map& texts) {
    QString dump;
    for (auto entry = texts.begin(); entry != texts.end(); ++entry)
        dump += '(' + entry.key() + ',' + entry.value() + ')';
    return dump;
}

void Geocode_match::read(const QVariantMap& json) {
    // Presence decides, not content: an "address" that is there but empty still wins over "name".
    // With neither key the present address is kept.
    address =
        NetworkUtility::readableText(json.value("address", json.value("name", address)).toString());
    read_geometry_into(extent, json["extent"]);
    // The feature comes first, so that the candidate's own location, score and attributes, read
    // below, take precedence over it. Attributes are replaced as a whole, not merged.
    if (const QVariantMap feature = json["feature"].toMap(); !feature.isEmpty()) {
        read_geometry_into(location, feature["geometry"]);
        attributes = read_texts(feature["attributes"]);
        if (const QString text = attributes.value("Score"); !text.isEmpty())
            score = read_score(text);
    }
    read_geometry_into(location, json["location"]);
    if (json.contains("score"))
        score = read_score(json["score"]);
    if (json.contains("attributes"))
        attributes = read_texts(json["attributes"]);
    // This only notes the reference. Moving the geometries into it is the work of set_reference.
    read_reference_into(reference, json);
}

void Geocode_match::set_reference(const SpatialReference& target) {
    // An empty target clears the reference and leaves the geometries as they are.
    reference = target;
    if (target.isEmpty())
        return;
    // Tells whether a geometry has to be projected. One without a reference is merely tagged: x =
    // 1.5 stays 1.5 under WKID 4326, but a later change to 3857 finds another reference and
    // projects it to about 166979.
    const auto lies_elsewhere = [&](Geometry& geometry) {
        if (geometry.isEmpty())
            return false;
        geometry.setSpatialReference(target); // if it has none
        return geometry.spatialReference() != target;
    };
    if (lies_elsewhere(extent))
        extent = GeometryEngine::project(extent, target).queryEnvelope();
    if (lies_elsewhere(location))
        location = GeometryEngine::project(location, target);
}

Geocode_matches Geocode_matches::read(const QVariantMap& reply, const QString& list_key) {
    Geocode_matches matches;
    read_reference_into(matches.reference, reply);
    for (const QVariant& element : reply[list_key].toList()) {
        const QVariantMap json = element.toMap();
        if (json.isEmpty())
            continue;
        Geocode_match match;
        match.read(json);
        // Without a common reference in the reply, each match keeps what its own JSON gave it.
        if (!matches.reference.isEmpty())
            match.set_reference(matches.reference);
        matches.list.append(match);
    }
    return matches;
}

void LocatorGeocodeResult::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

QString LocatorGeocodeResult::toString() const {
    const SpatialReference& reference = match_.reference;
    return QString("GeocodeResult [address=%1, location=[%2], score=%3, attributes=[%4], "
                   "spatialReference=[%5]]")
        .arg(match_.address, dump_location(match_.location), QString::number(match_.score),
             dump_texts(match_.attributes),
             reference.isEmpty() ? QString()
                                 : QString::number(reference.wkid()) + ',' + reference.text());
}

// The address fields are replaced even if the reply has none, whereas the location and the
// reference then stay.
void LocatorReverseGeocodeResult::fromVariantMap(const QVariantMap& json) {
    address_fields_ = read_texts(json["address"]);
    read_geometry_into(location_, json["location"]);
    read_reference_into(reference_, json);
}

void LocatorReverseGeocodeResult::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

QString LocatorReverseGeocodeResult::toString() const {
    return QString("LocatorReverseGeocodeResult [addressFields=[%1], location=[%2]]")
        .arg(dump_texts(address_fields_), dump_location(location_));
}

void BatchGeocodeResult::setLocations(const QList<LocatorGeocodeResult*>& locations) {
    locations_ = locations;
    for (LocatorGeocodeResult* const location : locations) {
        // Null entries stay in the list but cannot be adopted. QObject accepts a parent only
        // within the same thread, so the results must live in the thread of this object.
        if (location)
            location->setParent(this);
    }
}

void BatchGeocodeResult::fromVariantMap(const QVariantMap& json) {
    const Geocode_matches matches = Geocode_matches::read(json, "locations");
    // Only the list is emptied. The former results remain children, so pointers that a caller took
    // from locations() stay valid until this object goes.
    locations_.clear();
    for (const Geocode_match& match : matches.list)
        locations_.append(new LocatorGeocodeResult(match, this));
    if (!matches.reference.isEmpty())
        reference_ = matches.reference;
}

void BatchGeocodeResult::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

} // namespace VorlRuntimeQt
