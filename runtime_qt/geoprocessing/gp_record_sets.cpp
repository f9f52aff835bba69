/*
 * Reads, writes and clones the two kinds of parameter that carry graphics. GP_rows handles the
 * list of graphics for both, and the layer adds a geometry type, a spatial reference and a map
 * image. Graphics are held by weak pointers, so one that has been deleted turns null and is
 * skipped when cloning or writing. Those read or cloned become children of the parameter.
 */
#include "runtime_qt/geoprocessing/gp_record_sets.h"

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

void GP_rows::detach(QObject* owner) {
    // The member is emptied first, so that the clones are appended to a new list while the old one
    // is walked.
    for (const Graphic* graphic : std::exchange(graphics, {})) {
        if (graphic)
            graphics.append(graphic->clone(owner));
    }
}

void GP_rows::read(const QVariantMap& members, const SpatialReference& reference, QObject* owner) {
    graphics.clear();
    for (const QVariant& element : members["features"].toList()) {
        QVariantMap feature = element.toMap();
        if (feature.isEmpty())
            continue;
        auto* const graphic = new Graphic(owner);
        graphics.append(graphic);
        // A failure is put down to the symbol: the feature is read again without it, and a second
        // failure goes to the caller.
        try {
            graphic->fromVariantMap(feature, reference);
        } catch (const std::exception&) {
            qWarning("A feature is read without its symbol: %s",
                     qUtf8Printable(message_of_current_exception()));
            feature.remove("symbol");
            graphic->fromVariantMap(feature, reference);
        }
    }
    exceeded_transfer_limit = members["exceededTransferLimit"].toBool();
}

QVariantMap GP_rows::write() const {
    if (graphics.isEmpty())
        return {};
    QVariantList features;
    for (const Graphic* graphic : graphics) {
        // The qualified call keeps to what Feature writes, even where Graphic overrides the
        // method.
        if (graphic)
            features.append(graphic->Feature::toVariantMap());
    }
    return {{"features", features}};
}

GPParameter* GPRecordSet::clone(QObject* parent) const {
    auto* const copy = static_cast<GPRecordSet*>(GP_kind::clone(parent));
    // GP_kind::clone has copied the pointers, which still lead to this set's own graphics; without
    // this step they would turn null in the copy once those are deleted.
    copy->state_.detach(copy);
    return copy;
}

void GPRecordSet::setGraphics(const QList<Graphic*>& graphics) {
    state_.graphics = {graphics.begin(), graphics.end()};
}

void GPRecordSet::addGraphic(Graphic* graphic) {
    if (graphic)
        state_.graphics.append(graphic);
}

QVariantMap GPRecordSet::generateRequestParams() const {
    QVariantMap entry = GPParameter::generateRequestParams();
    entry["exceededTransferLimit"] = Service_json::flag(state_.exceeded_transfer_limit);
    return entry;
}

void GPRecordSet::readValue(const QVariantMap& members) {
    state_.read(members, SpatialReference::fromVariantMap(members["spatialReference"].toMap()),
                this);
}

GPParameter* GPFeatureRecordSetLayer::clone(QObject* parent) const {
    auto* const copy = static_cast<GPFeatureRecordSetLayer*>(GP_kind::clone(parent));
    copy->state_.detach(copy);
    return copy;
}

void GPFeatureRecordSetLayer::setGraphics(const QList<Graphic*>& graphics) {
    state_.graphics.clear();
    // Each goes through addGraphic, which skips null and may take over a spatial reference; one
    // already held survives the clearing.
    for (Graphic* graphic : graphics)
        addGraphic(graphic);
}

void GPFeatureRecordSetLayer::addGraphic(Graphic* graphic) {
    if (!graphic)
        return;
    state_.graphics.append(graphic);
    if (state_.reference.isEmpty())
        state_.reference = graphic->spatialReference();
}

QVariantMap GPFeatureRecordSetLayer::generateRequestParams() const {
    QVariantMap entry = GPParameter::generateRequestParams();
    entry["exceededTransferLimit"] = state_.exceeded_transfer_limit;
    return entry;
}

QVariant GPFeatureRecordSetLayer::generateValueParams() const {
    QVariantMap value = state_.write();
    if (geometryType() != GeometryType::Geometry)
        value["geometryType"] = GeometryEngine::toStringfromGeometryType(geometryType());
    // A positive wkid wins over the text: with 4326 only {"wkid": 4326} is sent, and the text goes
    // out only without such a number.
    if (const int wkid = state_.reference.wkid(); wkid > 0)
        value["spatialReference"] = QVariantMap{{"wkid", wkid}};
    else if (!state_.reference.isEmpty())
        value["spatialReference"] = QVariantMap{{"wkt", state_.reference.text()}};
    return value;
}

void GPFeatureRecordSetLayer::readValue(const QVariantMap& members) {
    // Settled before the rows, which are read with it; if the JSON has none, the earlier reference
    // applies.
    if (const QVariantMap reference = members["spatialReference"].toMap(); !reference.isEmpty())
        state_.reference = SpatialReference::fromVariantMap(reference);
    state_.read(members, state_.reference, this);
    if (const QString type = members["geometryType"].toString(); !type.isEmpty())
        state_.geometry_type = GeometryEngine::toGeometryTypefromString(type);
    state_.image.read(members);
}

} // namespace VorlRuntimeQt
