/*
 * Turns the settings for an image service's picture into the texts of a request. toQuery gathers
 * the items, and a mosaic rule and a rendering rule go in as JSON. Enumeration values and their
 * texts are matched by position in the lists below. Unset or empty settings are mostly left out,
 * which leaves them to the service. The toString methods of MosaicRule and RasterFunction also
 * decide equality, so a new field must be added there to count in comparisons.
 */
#include "runtime_qt/layers/dynamic/image_service_parameters.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/geometry_engine.h"

namespace VorlRuntimeQt {

namespace {

// By the values of their enumerations.
const QStringList image_format_texts = {"bmp", "gif",   "jpg",  "jpgpng",
                                        "png", "png24", "png8", "tiff"};
// RSPMajority is 2 and so reads "Majority". A text moved here without the same move in the
// enumeration would ask the service for another method.
const QStringList resampling_texts = {"BilinearInterpolation", "CubicConvolution", "Majority",
                                      "NearestNeighbor"};
const QStringList mosaic_method_texts = {
    "vorlMosaicNone",  "vorlMosaicAttribute", "vorlMosaicCenter",   "vorlMosaicLockRaster",
    "vorlMosaicNadir", "vorlMosaicNorthwest", "vorlMosaicSeamline", "vorlMosaicViewpoint"};
const QStringList mosaic_operation_texts = {"Blend", "First", "Last", "Max", "Mean", "Min"};

// Both an unset value and one beyond the end of the list give an empty text, which
// add_unless_empty then drops.
template <class Enum>
QString text_if_set(const QStringList& texts, std::optional<Enum> value) {
    return value ? texts.value(*value) : QString();
}

// The match is exact: "png" gives the value 4 in the image formats, while "PNG" gives the
// fallback.
template <class Enum>
Enum value_of_text(const QStringList& texts, const QString& text, Enum otherwise) {
    return texts.contains(text) ? static_cast<Enum>(texts.indexOf(text)) : otherwise;
}

QString joined_numbers(const QList<int>& numbers, const char* separator = ",") {
    QStringList texts;
    for (const int number : numbers)
        texts.append(QString::number(number));
    return texts.join(separator);
}

// {4, 7} becomes "(4)(7)", as the separator closes one bracket and opens the next; an empty list
// would give "()" without the check.
QString bracketed_numbers(const QList<int>& numbers) {
    return numbers.isEmpty() ? QString() : '(' + joined_numbers(numbers, ")(") + ')';
}

template <class Members>
void add_unless_empty(Members& members, const char* key, const QString& text) {
    if (!text.isEmpty())
        members[key] = text;
}

} // namespace

QString MosaicRule::toJson() const {
    QVariantMap json = {{"ascending", ascending_}};
    add_unless_empty(json, "mosaicMethod", text_if_set(mosaic_method_texts, method_));
    add_unless_empty(json, "mosaicOperation", text_if_set(mosaic_operation_texts, operation_));
    add_unless_empty(json, "where", where_);
    add_unless_empty(json, "sortField", sortField_);
    add_unless_empty(json, "sortValue", sortValue_);
    if (!lockRasterIds_.isEmpty())
        json["lockRasterIds"] = QVariantList(lockRasterIds_.begin(), lockRasterIds_.end());
    if (!objectIds_.isEmpty())
        json["fids"] = '[' + joined_numbers(objectIds_) + ']';
    // Parsing the point's JSON again nests it as an object; the bare text would be quoted as a
    // string.
    if (QVariantMap point;
        !viewpoint_.isEmpty() &&
        JSON_helper::load_JSON(point, GeometryEngine::geometryToJson(viewpoint_)))
        json["viewpoint"] = point;
    return JSON_helper::variant_map_to_JSON(json);
}

QString MosaicRule::toString() const {
    // All texts go into one arg call, which fills the markers in a single pass. In a chain of
    // calls, a "%9" inside the where clause could be taken for a marker.
    return QString(
               "MosaicRule [ascending=%1, lockRasterIds=%2, method=%3, objectIds=%4, operation=%5, "
               "sortField=%6, sortValue=%7, viewpoint=(%8,%9), where=%10, "
               "viewpointSpatialReference=%11]")
        .arg(QString(ascending_ ? "true" : "false"), bracketed_numbers(lockRasterIds_),
             text_if_set(mosaic_method_texts, method_), bracketed_numbers(objectIds_),
             text_if_set(mosaic_operation_texts, operation_), sortField_, sortValue_,
             QString::number(viewpoint_.x()), QString::number(viewpoint_.y()), where_,
             QString::number(viewpoint_.spatialReference().wkid()));
}

QString RasterFunction::toJson() const {
    QVariantMap json;
    add_unless_empty(json, "rasterFunction", functionName_);
    add_unless_empty(json, "variableName", variableName_);
    // Works on a copy, so that parsing the text does not turn it into a map that would win over a
    // later setArguments.
    QVariantMap arguments = argumentsAsMap_;
    if (arguments.isEmpty() && !JSON_helper::load_JSON(arguments, arguments_))
        arguments.clear();
    // Text without members, be it unreadable or "{}", is passed on as it stands instead of being
    // lost.
    if (arguments.isEmpty())
        add_unless_empty(json, "rasterFunctionArguments", arguments_);
    else
        json["rasterFunctionArguments"] = arguments;
    return JSON_helper::variant_map_to_JSON(json);
}

QString RasterFunction::toString() const {
    QString entries;
    for (auto entry = argumentsAsMap_.begin(); entry != argumentsAsMap_.end(); ++entry) {
        // QVariant::toString gives an empty text for maps and lists, hence JSON for these.
        const bool is_container = entry->type() == QVariant::Map || entry->type() == QVariant::List;
        entries += '(' + entry.key() + ',' +
                   (is_container ? JSON_helper::variant_to_JSON(*entry) : entry->toString()) + ')';
    }
    return QString(
               "RasterFunction [functionName=%1, arguments=%2, mapArguments=%3, variableName=%4]")
        .arg(functionName_, arguments_, entries, variableName_);
}

QString ImageServiceParameters::imageFormatToString(ImageFormat format) {
    return image_format_texts.value(format);
}

ImageFormat ImageServiceParameters::imageFormatFromString(const QString& text) {
    return value_of_text(image_format_texts, text, ImageFormatJpgPng);
}

QString ImageServiceParameters::RSPToString(RSP method) {
    return resampling_texts.value(method);
}

RSP ImageServiceParameters::RSPFromString(const QString& text) {
    return value_of_text(resampling_texts, text, RSPNearestNeighbor);
}

QHash<QString, QString> ImageServiceParameters::toQuery() const {
    QHash<QString, QString> query;
    add_unless_empty(query, "format", text_if_set(image_format_texts, format_));
    add_unless_empty(query, "interpolation", text_if_set(resampling_texts, interpolation_));
    add_unless_empty(query, "bandIds", joined_numbers(bandIds_));
    if (pixelType_)
        query["pixelType"] = pixelTypeToString(*pixelType_);
    // Zero is a proper value here and is sent, whereas a compression quality of zero counts as
    // unset.
    if (noData_ != -1)
        query["noData"] = QString::number(noData_);
    if (compressionQuality_ > 0)
        query["compressionQuality"] = QString::number(compressionQuality_);
    // Written anew for each query, so changes made to a rule after it was set are included.
    if (renderingRule_)
        query["renderingRule"] = renderingRule_->toJson();
    if (mosaicRule_)
        query["mosaicRule"] = mosaicRule_->toJson();
    return query;
}

QString ImageServiceParameters::toString() const {
    // Unlike toQuery, this also shows what is unset: as an empty text, or as -1 for the two
    // numbers.
    return QString("ImageServiceParameters [format=%1, pixelType=%2, noData=%3, interpolation=%4, "
                   "compressionQuality=%5, bandIds=%6, mosaicRule=%7, renderingRule=%8]")
        .arg(text_if_set(image_format_texts, format_),
             pixelType_ ? pixelTypeToString(*pixelType_) : QString(), QString::number(noData_),
             text_if_set(resampling_texts, interpolation_), QString::number(compressionQuality_),
             bracketed_numbers(bandIds_), mosaicRule_ ? mosaicRule_->toString() : QString(),
             renderingRule_ ? renderingRule_->toString() : QString());
}

} // namespace VorlRuntimeQt
