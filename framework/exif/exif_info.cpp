#include "framework/exif/exif_info.h"

#include "framework/base/debug.h"

namespace {

using Header = QExifImageHeader;

QVariantList toVariantList(const QExifValue& value) {
    if (value.type() == QExifValue::Ascii)
        return {value.toString()};
    if (value.type() == QExifValue::Undefined)
        return {value.toByteArray()};
    QVariantList list; // at most one of these has elements
    for (const int number : value.toByteVector())
        list += number;
    for (const int number : value.toShortVector())
        list += number;
    for (const uint number : value.toLongVector())
        list += number;
    for (const int number : value.toSignedLongVector())
        list += number;
    for (const auto& [numerator, denominator] : value.toRationalVector())
        list += double(numerator) / denominator;
    for (const auto& [numerator, denominator] : value.toSignedRationalVector())
        list += double(numerator) / denominator;
    return list;
}

QVariant toVariant(const QExifValue& value) {
    const QVariantList list = toVariantList(value);
    if (value.count() > 1)
        return list;
    const bool isRational =
        value.type() == QExifValue::Rational || value.type() == QExifValue::SignedRational;
    return list.value(0, isRational ? QVariant(qQNaN()) : QVariant(0));
}

template <class Tag>
QVariant tagValue(const Header& header, int number) {
    const auto tag = Tag(number);
    return tag == number && header.contains(tag) ? toVariant(header.value(tag)) : QVariant();
}

double toDecimalDegrees(const QExifValue& angle, const QExifValue& hemisphere, char negative) {
    const bool isFractions =
        angle.type() == QExifValue::Rational || angle.type() == QExifValue::SignedRational;
    if (!isFractions || angle.count() < 3)
        return qQNaN();
    const QVariantList parts = toVariantList(angle);
    const double degrees =
        parts[0].toDouble() + parts[1].toDouble() / 60 + parts[2].toDouble() / 3600;
    return hemisphere.toString().startsWith(negative) ? -degrees : degrees;
}

QList<int> tagNumbers(const QList<quint16>& tags) {
    return QList<int>(tags.begin(), tags.end());
}

template <class Tag>
void logTags(const Header& header, const QList<quint16>& tags, const char* label) {
    for (const quint16 tag : tags) {
        const QExifValue value = header.value(Tag(tag));
        qCDebug(FRAMEWORK_FILE) << label << tag << "type" << int(value.type()) << "count"
                                << value.count() << "=" << toVariant(value);
    }
}

} // namespace

ExifInfo::ExifInfo(QObject* parent) : FileInfo(parent) {}

ExifInfo::ExifInfo(const QString& path, QObject* parent) : FileInfo(path, parent) {
    loadExif();
}

void ExifInfo::loadExif() {
    m_header.clear();
    m_isExifValid = isFile() && m_header.loadFromJpeg(filePath());
}

void ExifInfo::announceEntry() {
    loadExif();
    FileInfo::announceEntry();
    emit exifChanged();
}

NumberList<int> ExifInfo::imageTags() const {
    return tagNumbers(m_header.imageTags());
}

NumberList<int> ExifInfo::extendedTags() const {
    return tagNumbers(m_header.extendedTags());
}

NumberList<int> ExifInfo::gpsTags() const {
    return tagNumbers(m_header.gpsTags());
}

double ExifInfo::gpsLongitude() const {
    return toDecimalDegrees(m_header.value(Header::GpsLongitude),
                            m_header.value(Header::GpsLongitudeRef), 'W');
}

double ExifInfo::gpsLatitude() const {
    return toDecimalDegrees(m_header.value(Header::GpsLatitude),
                            m_header.value(Header::GpsLatitudeRef), 'S');
}

double ExifInfo::gpsAltitude() const {
    const QExifValue altitude = m_header.value(Header::GpsAltitude);
    const bool isNumber =
        altitude.type() != QExifValue::Ascii && altitude.type() != QExifValue::Undefined;
    return isNumber && altitude.count() == 1 ? toVariant(altitude).toDouble() : qQNaN();
}

QVariant ExifInfo::imageValue(int imageTag) const {
    return tagValue<Header::ImageTag>(m_header, imageTag);
}

QVariant ExifInfo::extendedValue(int extendedTag) const {
    return tagValue<Header::ExifExtendedTag>(m_header, extendedTag);
}

QVariant ExifInfo::gpsValue(int gpsTag) const {
    return tagValue<Header::GpsTag>(m_header, gpsTag);
}

void ExifInfo::log() const {
    if (!m_isExifValid) {
        qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "No EXIF info";
        return;
    }
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "Image tags";
    logTags<Header::ImageTag>(m_header, m_header.imageTags(), "imageTag");
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "Extended tags";
    logTags<Header::ExifExtendedTag>(m_header, m_header.extendedTags(), "extendedTag");
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "GPS tags";
    logTags<Header::GpsTag>(m_header, m_header.gpsTags(), "gpsTag");
}
