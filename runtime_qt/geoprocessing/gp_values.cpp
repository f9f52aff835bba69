/*
 * Reads, writes and prints the parameters that carry one value. Each readValue gets the members
 * that GPParameter::fromVariantMap has prepared, and in many kinds keeps the old value where they
 * hold nothing usable. The scalar kinds search them with scalar_among, while the URL and unit
 * kinds pick members by name. An unset date, file or raster layer is written as a null variant.
 */
#include "runtime_qt/geoprocessing/gp_values.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

template <class T>
std::optional<T> scalar_among(const QVariantMap& members) {
    // An object given as the value has been spread into members, so {"value": {"x": 7}} arrives as
    // {"x": 7} and yields 7; without "value", the members are tried in the order of their keys.
    const auto candidates =
        members.contains("value") ? QVariantList{members["value"]} : members.values();
    for (const QVariant& candidate : candidates) {
        if (candidate.canConvert<T>())
            return candidate.value<T>();
    }
    return std::nullopt;
}

// For 5 in a GPLong this gives "GPLong [value=5]".
QString labelled_value(const char* type, const QString& value) {
    return type + QStringLiteral(" [value=") + value + ']';
}

QVariant raster_value(const GP_raster& raster) {
    return QVariantMap{{"url", Service_json::text(raster.url.toString())},
                       {"format", Service_json::text(raster.format)}};
}

} // namespace

QString GPBoolean::toString() const {
    return labelled_value(typeName, Service_json::flag(state_));
}

void GPBoolean::readValue(const QVariantMap& members) {
    state_ = scalar_among<bool>(members).value_or(state_);
}

QString GPDate::toString() const {
    return labelled_value(typeName, state_.toString(Qt::TextDate));
}

QVariant GPDate::generateValueParams() const {
    return hasValue() ? QVariant(state_.toMSecsSinceEpoch()) : QVariant();
}

void GPDate::readValue(const QVariantMap& members) {
    if (const auto milliseconds = scalar_among<qint64>(members))
        state_ = QDateTime::fromMSecsSinceEpoch(*milliseconds);
}

QString GPDouble::toString() const {
    return labelled_value(typeName, QString::number(value()));
}

void GPDouble::readValue(const QVariantMap& members) {
    // With nothing read and nothing set this stores NaN, which hasValue still reports as unset.
    state_ = scalar_among<double>(members).value_or(value());
}

QString GPLong::toString() const {
    return labelled_value(typeName, QString::number(state_));
}

void GPLong::readValue(const QVariantMap& members) {
    state_ = scalar_among<qint64>(members).value_or(state_);
}

QVariant GPString::generateValueParams() const {
    return Service_json::text(state_);
}

void GPString::readValue(const QVariantMap& members) {
    state_ = scalar_among<QString>(members).value_or(state_);
}

QVariant GPDataFile::generateValueParams() const {
    return state_.isEmpty() ? QVariant() : state_.toString();
}

void GPDataFile::readValue(const QVariantMap& members) {
    // A bare URL arrives as the member "value", while an object brings "url".
    if (const QString url = members.value("url", members["value"]).toString(); !url.isEmpty())
        setUrl(url);
}

QString GPLinearUnit::toString() const {
    return "GPLinearUnit [distance=" + QString::number(distance()) + ", units=" + units() + ']';
}

QVariant GPLinearUnit::generateValueParams() const {
    return QVariantMap{{"distance", distance()}, {"units", Service_json::text(units())}};
}

void GPLinearUnit::readValue(const QVariantMap& members) {
    // An unset distance is written as null.
    const QVariant distance = members.value("distance", 0);
    // A missing distance becomes 0 and a null one NaN, and missing units clear the old ones.
    state_ = {distance.isNull() ? qQNaN() : distance.toDouble(), members["units"].toString()};
}

QVariant GPRasterData::generateValueParams() const {
    return raster_value(state_);
}

void GPRasterData::readValue(const QVariantMap& members) {
    if (const QString url = members["url"].toString(); !url.isEmpty())
        setUrl(url);
    // Unlike the URL, the format is replaced even by an empty one.
    setFormat(members["format"].toString());
}

QVariant GPRasterDataLayer::generateValueParams() const {
    return state_.raster ? raster_value(*state_.raster) : QVariant();
}

void GPRasterDataLayer::readValue(const QVariantMap& members) {
    state_.image.read(members);
    // The checks matter because either setter creates the raster: a layer with only a map image
    // must stay without one, so that generateValueParams returns a null variant.
    if (const QString url = members["url"].toString(); !url.isEmpty())
        setRasterDataUrl(url);
    if (const QString format = members["format"].toString(); !format.isEmpty())
        setFormat(format);
}

} // namespace VorlRuntimeQt
