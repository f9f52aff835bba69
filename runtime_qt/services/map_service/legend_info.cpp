#include "runtime_qt/services/map_service/legend_info.h"

#include "runtime_qt/core/decoded_picture.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/services/base/service_json.h"

#include <QBuffer>

namespace VorlRuntimeQt {

namespace {

void put_unless_empty(QVariantMap& json, const char* key, const QString& text) {
    if (!text.isEmpty())
        json[key] = text;
}

} // namespace

bool LegendItemInfo::isEmpty() const {
    return label_.isEmpty() && imageUrl_.isEmpty() && contentType_.isEmpty() && values_.isEmpty() &&
           imageData_.isEmpty();
}

QImage LegendItemInfo::image() const {
    return decoded_picture(imageData_, most_pixels_of_swatch);
}

QStringList LegendItemInfo::values() const {
    QStringList texts;
    for (const QVariant& value : values_)
        texts.append(value.toString());
    return texts;
}

void LegendItemInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void LegendItemInfo::fromVariantMap(const QVariantMap& json) {
    using Row = Record<LegendItemInfo>::Row;
    static const Record<LegendItemInfo> plain_members{
        Row("label", &LegendItemInfo::label_),
        Row("url", &LegendItemInfo::imageUrl_),
        Row("contentType", &LegendItemInfo::contentType_),
    };
    plain_members.read(*this, json);

    imageData_ = QByteArray::fromBase64(json["imageData"].toString().toLatin1());
    values_.clear();
    for (const QVariant& value : json["values"].toList()) {
        if (value.isValid())
            values_.append(value);
    }
}

QString LegendItemInfo::toJson() const {
    return JSON_helper::variant_map_to_JSON(toVariantMap());
}

QVariantMap LegendItemInfo::toVariantMap() const {
    QVariantMap json;
    put_unless_empty(json, "label", label_);
    put_unless_empty(json, "url", imageUrl_);
    put_unless_empty(json, "contentType", contentType_);
    const QImage picture = image();
    if (QBuffer png; !picture.isNull() && picture.save(&png, "PNG"))
        json["imageData"] = QString::fromLatin1(png.data().toBase64());
    if (!values_.isEmpty())
        json["values"] = values_;
    return json;
}

bool LayerLegendInfo::isEmpty() const {
    return layerId_ == -1 && layerName_.isEmpty() && layerType_.isEmpty() &&
           serviceUrl_.isEmpty() && items_.isEmpty() && qIsNaN(minScale_) && qIsNaN(maxScale_);
}

void LayerLegendInfo::fromJson(const QString& json, const QString& serviceUrl) {
    fromVariantMap(Service_json::parse(json), serviceUrl);
}

void LayerLegendInfo::fromVariantMap(const QVariantMap& json, const QString& serviceUrl) {
    using Row = Record<LayerLegendInfo>::Row;
    static const Record<LayerLegendInfo> plain_members{
        Row("layerId", &LayerLegendInfo::layerId_),
        Row("layerName", &LayerLegendInfo::layerName_),
        Row("layerType", &LayerLegendInfo::layerType_),
        Row("minScale", &LayerLegendInfo::minScale_),
        Row("maxScale", &LayerLegendInfo::maxScale_),
    };
    plain_members.read(*this, json);

    serviceUrl_ = serviceUrl;
    items_.clear();
    for (const LegendItemInfo& item : Service_json::read_list<LegendItemInfo>(json["legend"])) {
        if (!item.isEmpty())
            items_.append(item);
    }
}

QString LayerLegendInfo::toJson() const {
    QVariantMap json;
    if (layerId_ != -1)
        json["layerId"] = layerId_;
    put_unless_empty(json, "layerName", layerName_);
    put_unless_empty(json, "layerType", layerType_);
    if (!qIsNaN(minScale_))
        json["minScale"] = minScale_;
    if (!qIsNaN(maxScale_))
        json["maxScale"] = maxScale_;
    QVariantList items;
    for (const LegendItemInfo& item : items_)
        items.append(item.toVariantMap());
    if (!items.isEmpty())
        json["legend"] = items;
    return JSON_helper::variant_map_to_JSON(json);
}

LayerLegendInfo LayerLegendInfoCollection::layerLegendInfo(int layerId) const {
    for (const LayerLegendInfo& legend : legends_) {
        if (legend.layerId() == layerId)
            return legend;
    }
    return {};
}

void LayerLegendInfoCollection::fromJson(const QString& json, const QString& serviceUrl) {
    fromVariantMap(Service_json::parse(json), serviceUrl);
}

void LayerLegendInfoCollection::fromVariantMap(const QVariantMap& json, const QString& serviceUrl) {
    legends_.clear();
    for (const QVariant& element : json["layers"].toList()) {
        LayerLegendInfo legend;
        legend.fromVariantMap(element.toMap(), serviceUrl);
        if (!legend.isEmpty())
            legends_.append(legend);
    }
}

} // namespace VorlRuntimeQt
