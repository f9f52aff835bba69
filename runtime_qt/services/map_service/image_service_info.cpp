#include "runtime_qt/services/map_service/image_service_info.h"

#include "runtime_qt/core/record.h"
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
    using Row = Record<ImageServiceInfo>::Row;
    static const Record<ImageServiceInfo> plain_members{
        Row("currentVersion", &ImageServiceInfo::currentVersion_),
        Row("serviceDescription", &ImageServiceInfo::serviceDescription_),
        Row("name", &ImageServiceInfo::name_),
        Row("description", &ImageServiceInfo::description_),
        Row("copyrightText", &ImageServiceInfo::copyrightText_),
        Row("serviceDataType", &ImageServiceInfo::serviceDataType_),
        Row("bandCount", &ImageServiceInfo::bandCount_),
        Row("objectIdField", &ImageServiceInfo::objectIdField_),
        Row("pixelSizeX", &ImageServiceInfo::pixelSizeX_).keeps(),
        Row("pixelSizeY", &ImageServiceInfo::pixelSizeY_).keeps(),
        Row("minPixelSize", &ImageServiceInfo::minPixelSize_).keeps(),
        Row("maxPixelSize", &ImageServiceInfo::maxPixelSize_).keeps(),
        Row("minScale", &ImageServiceInfo::minScale_).keeps(),
        Row("maxScale", &ImageServiceInfo::maxScale_).keeps(),
    };
    plain_members.read(*this, json);

    url_ = url;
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
    if (const QString type = json["pixelType"].toString(); !type.isEmpty())
        pixelType_ = pixelTypeFromString(type);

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
