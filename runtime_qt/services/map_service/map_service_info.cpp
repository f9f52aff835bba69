#include "runtime_qt/services/map_service/map_service_info.h"

#include "runtime_qt/core/record.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

namespace {

MapServiceLayerInfo* read_sub_layer(const QVariantMap& json, const QString& service_url) {
    const auto set_url = [&](MapServiceLayerInfo* layer) {
        layer->setUrl(url_of_sub_layer(service_url, layer->layerId()));
    };
    auto* layer = new MapServiceLayerInfo(
        json["name"].toString(), json["id"].toInt(), json["defaultVisibility"].toBool(),
        json["minScale"].toDouble(), json["maxScale"].toDouble(), GeometryType::Geometry);
    set_url(layer);
    for (const QVariant& id : json["subLayerIds"].toList()) {
        auto* child = new MapServiceLayerInfo;
        child->setLayerId(id.toInt());
        set_url(child);
        layer->addLayer(child);
    }
    return layer;
}

QString dump_extent(const Envelope& extent) {
    return QString("{%1,%2,%3,%4}")
        .arg(extent.xMin())
        .arg(extent.yMin())
        .arg(extent.xMax())
        .arg(extent.yMax());
}

} // namespace

bool MapServiceInfo::operator==(const MapServiceInfo& other) const {
    return toString().compare(other.toString(), Qt::CaseInsensitive) == 0;
}

bool MapServiceInfo::isEmpty() const {
    return url_.isEmpty() && !singleFusedMapCache_ && !dynamicLayers_ && maximumRecordCount_ == 0 &&
           qIsNaN(minScale_) && qIsNaN(maxScale_);
}

void MapServiceInfo::clear() {
    url_.clear();
    singleFusedMapCache_ = dynamicLayers_ = exportTilesAllowed_ = false;
    maximumRecordCount_ = 0;
    maxExportTilesCount_ = 0;
    minScale_ = maxScale_ = qQNaN();
}

void MapServiceInfo::fromJson(const QString& json, const QString& url) {
    fromVariantMap(Service_json::parse(json), url);
}

void MapServiceInfo::fromVariantMap(const QVariantMap& json, const QString& url) {
    using Row = Record<MapServiceInfo>::Row;
    static const Record<MapServiceInfo> plain_members{
        Row("serviceDescription", &MapServiceInfo::serviceDescription_),
        Row("mapName", &MapServiceInfo::mapName_),
        Row("description", &MapServiceInfo::description_),
        Row("copyrightText", &MapServiceInfo::copyrightText_),
        Row("units", &MapServiceInfo::units_),
        Row("supportedImageFormatTypes", &MapServiceInfo::imageFormats_),
        Row("capabilities", &MapServiceInfo::capabilities_),
        Row("singleFusedMapCache", &MapServiceInfo::singleFusedMapCache_),
        Row("supportsDynamicLayers", &MapServiceInfo::dynamicLayers_),
        Row("maxRecordCount", &MapServiceInfo::maximumRecordCount_),
        Row("maxExportTilesCount", &MapServiceInfo::maxExportTilesCount_),
        Row("minScale", &MapServiceInfo::minScale_),
        Row("maxScale", &MapServiceInfo::maxScale_),
        Row("exportTilesAllowed", &MapServiceInfo::exportTilesAllowed_).keeps(),
        Row("tables", &MapServiceInfo::tables_),
    };
    plain_members.read(*this, json);

    url_ = url;

    layers_.retire();
    for (const QVariant& layer : json["layers"].toList())
        layers_.add(read_sub_layer(layer.toMap(), url));

    if (const QVariantMap reference = json["spatialReference"].toMap(); !reference.isEmpty())
        spatialReference_ = SpatialReference::fromVariantMap(reference);
    if (const QVariantMap extent = json["fullExtent"].toMap(); !extent.isEmpty())
        fullExtent_ = Service_json::read_envelope(extent);
    if (const Envelope extent = Service_json::read_envelope(json["initialExtent"].toMap());
        !extent.isEmpty())
        initialExtent_ = extent;
    if (const QVariantMap scheme = json["tileInfo"].toMap(); !scheme.isEmpty())
        tileInfo_.fromVariantMap(scheme);
    if (const QVariantMap time = json["timeInfo"].toMap(); !time.isEmpty()) {
        timeInfo_.replace(new TimeInfo);
        timeInfo()->fromVariantMap(time);
    }
}

QString MapServiceInfo::toString() const {
    using Service_json::flag;
    QString layers;
    for (const MapServiceLayerInfo* layer : layers_.all())
        layers += '{' + layer->toString() + '}';
    return "MapServiceInfo [serviceDescription=" + serviceDescription_ + ", mapName=" + mapName_ +
           ", description=" + description_ + ", copyrightText=" + copyrightText_ +
           ", layers=" + layers + ", tables=" + Service_json::dump_list(tables_) +
           ", spatialReference=" + Service_json::dump(spatialReference_) +
           ", singleFusedMapCache=" + flag(singleFusedMapCache_) +
           ", tileInfo=" + tileInfo_.toString() + ", initialExtent=" + dump_extent(initialExtent_) +
           ", fullExtent=" + dump_extent(fullExtent_) + ", units=" + units_ +
           ", supportedImageFormatTypes=" + imageFormats_ +
           ", timeInfo=" + (timeInfo() ? timeInfo()->toString() : QString()) +
           ", minScale=" + QString::number(minScale_) + ", maxScale=" + QString::number(maxScale_) +
           ", exportTilesAllowed=" + flag(exportTilesAllowed_) +
           ", maxExportTilesCount=" + QString::number(maxExportTilesCount_) + ']';
}

Envelope MapServiceInfo::initialExtent() const {
    return Service_json::initial_extent_in(spatialReference_, initialExtent_, fullExtent_);
}

QList<MapServiceLayerInfo*> MapServiceInfo::layers(const QString& name) const {
    QList<MapServiceLayerInfo*> named;
    for (MapServiceLayerInfo* layer : layers()) {
        if (layer->name() == name)
            named.append(layer);
    }
    return named;
}

MapServiceLayerInfo* MapServiceInfo::layer(int id) const {
    for (MapServiceLayerInfo* layer : layers()) {
        if (layer->layerId() == id)
            return layer;
    }
    return nullptr;
}

} // namespace VorlRuntimeQt
