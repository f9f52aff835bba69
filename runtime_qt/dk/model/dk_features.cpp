/*
 * Writes features for a request, as a JSON object or, for a compressed list of graphics, as a bare
 * text of coordinates. The list and the layer each override request_value(), and toJson() makes
 * text of whatever that returns. Optional members are left out while unset, and graphics deleted
 * in the meantime are skipped.
 */
#include "runtime_qt/dk/model/dk_features.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

QString DKFeatures::toJson() const {
    const QVariant value = request_value();
    // A value that is text already goes out as it is, without being encoded as JSON.
    return value.userType() == QMetaType::QString ? value.toString()
                                                  : JSON_helper::variant_to_JSON(value);
}

QString DKFeaturesAsFeature::coordinates_text_() const {
    // Fixed notation keeps exponents out of the text: 1.5 becomes "1.50000000000000".
    const auto text = [](double number) { return QString::number(number, 'f', 14); };
    QStringList points;
    for (const Graphic* const graphic : features_) {
        if (!graphic)
            continue;
        const Point point = Wrap_around_util::within_world(graphic->geometry());
        points.append(text(point.x()) + ',' + text(point.y()) +
                      (hasZ_ ? ',' + text(point.z()) : QString()));
    }
    return points.join(';');
}

QVariant DKFeaturesAsFeature::request_value() const {
    if (compressed_)
        return Service_json::text(coordinates_text_());

    QVariantMap json{{"type", "features"}, {"hasZ", hasZ_}};
    if (!url_.isEmpty())
        json["url"] = url_;
    // Deleted graphics still count here, so a list of nothing else gives an empty "features"
    // array.
    if (!features_.isEmpty()) {
        QVariantList written;
        for (const Graphic* const graphic : features_) {
            if (graphic)
                written.append(graphic->toVariantMap());
        }
        json["features"] = written;
    }
    if (avoidsRestricted_)
        json["doNotLocateOnRestrictedElements"] = true;
    return json;
}

QVariant DKFeaturesAsLayer::request_value() const {
    QVariantMap json{{"type", "layer"}};
    if (!layerName_.isEmpty())
        json["layerName"] = layerName_;
    if (!where_.isEmpty())
        json["where"] = where_;
    if (!filter_.isEmpty()) {
        json["geometry"] = Service_json::parse(
            GeometryEngine::geometryToJson(Wrap_around_util::area_to_search(filter_.geometry())));
        json["spatialRel"] = Query::fromSpatialRelationshipType(filter_.spatialRelationship());
    }
    if (avoidsRestricted_)
        json["doNotLocateOnRestrictedElements"] = true;
    return json;
}

// The cast gives null for a null pointer and for a layer alike, so both end in the empty list.
QList<Graphic*> graphics_of(const DKFeatures* features) {
    const auto* const list = qobject_cast<const DKFeaturesAsFeature*>(features);
    return list ? list->features() : QList<Graphic*>();
}

} // namespace VorlRuntimeQt
