#include "runtime_qt/services/map_service/image_service_info.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

namespace {

QList<double> band_values(const QVariant& array) {
    QList<double> values;
    for (const QVariant& value : array.toList())
        values.append(value.toDouble());
    return values;
}

} // namespace

bool ImageServiceInfo::isEmpty() const {
    const auto all_empty = [](const auto&... values) { return (values.isEmpty() && ...); };
    const auto all_nan = [](auto... values) { return (qIsNaN(values) && ...); };
    return all_nan(currentVersion_, pixelSizeX_, pixelSizeY_, minPixelSize_, maxPixelSize_,
                   minScale_, maxScale_) &&
           all_empty(serviceDescription_, name_, description_, copyrightText_, serviceDataType_,
                     objectIdField_, url_, extent_, initialExtent_, fullExtent_, minValues_,
                     maxValues_, meanValues_, stdvValues_) &&
           fields_.empty() && bandCount_ == -1 && pixelType_ == PixelTypeUnknown;
}

void ImageServiceInfo::fromJson(const QString& json, const QString& url) {
    fromVariantMap(Service_json::parse(json), url);
}

void ImageServiceInfo::fromVariantMap(const QVariantMap& json, const QString& url) {
    url_ = url;
    currentVersion_ = json["currentVersion"].toDouble();
    serviceDescription_ = json["serviceDescription"].toString();
    name_ = json["name"].toString();
    description_ = json["description"].toString();
    copyrightText_ = json["copyrightText"].toString();
    serviceDataType_ = json["serviceDataType"].toString();
    bandCount_ = json["bandCount"].toInt();
    minValues_ = band_values(json["minValues"]);
    maxValues_ = band_values(json["maxValues"]);
    meanValues_ = band_values(json["meanValues"]);
    stdvValues_ = band_values(json["stdvValues"]);

    if (const QVariantMap extent = json["extent"].toMap(); !extent.isEmpty())
        extent_ = Service_json::read_envelope(extent);
    for (const auto& [key, member] :
         {std::pair{"initialExtent", &initialExtent_}, {"fullExtent", &fullExtent_}}) {
        if (const Envelope extent = Service_json::read_envelope(json[key].toMap());
            !extent.isEmpty())
            *member = extent;
    }
    for (const auto& [key, member] : {std::pair{"pixelSizeX", &pixelSizeX_},
                                      {"pixelSizeY", &pixelSizeY_},
                                      {"minPixelSize", &minPixelSize_},
                                      {"maxPixelSize", &maxPixelSize_},
                                      {"minScale", &minScale_},
                                      {"maxScale", &maxScale_}})
        *member = json.value(key, *member).toDouble();
    if (const QString type = json["pixelType"].toString(); !type.isEmpty())
        pixelType_ = pixelTypeFromString(type);

    objectIdField_ = json["objectIdField"].toString();
    fields_.clear();
    for (const QVariant& element : json["fields"].toList()) {
        Field& field = fields_.emplace_back();
        field.fromVariantMap(element.toMap());
        if (field.fieldType() == FieldTypeObjectId)
            objectIdField_ = field.name();
    }
}

QList<Field> ImageServiceInfo::fields() const {
    return {fields_.begin(), fields_.end()};
}

} // namespace VorlRuntimeQt
