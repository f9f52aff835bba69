/*
 * Converts between the runtime's values and the texts, lists and maps that QML holds, reads the
 * properties of any QObject by reflection, and routes Qt's log messages. Input that cannot be read
 * mostly ends as a default, zero or empty value instead of an error. The message handler is the
 * one part with lasting shared state: installing it stores the handler it replaces,
 * `messageHandler` calls the custom handler and then the stored one, and uninstalling puts the
 * stored one back.
 */
#include "runtime_qml/base/value_conversions.h"

#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <QImage>

#include <atomic>
#include <cstdlib>

qint64 Utility::fromQString(const QString& text) {
    bool isNumber = false;
    // A number beyond 64 bits fails here like any other bad text: it gives 0 and the warning.
    const qint64 number = text.toLongLong(&isNumber);
    if (!isNumber && !text.isEmpty())
        qWarning("%s is no whole number, as ids are", qUtf8Printable(text));
    return number;
}

// A bad text becomes 0 and is not dropped, so positions in the result still match those in
// `texts`.
QList<qint64> Utility::fromQStringList(const QStringList& texts) {
    QList<qint64> numbers;
    numbers.reserve(texts.size());
    for (const QString& text : texts)
        numbers += fromQString(text);
    return numbers;
}

QStringList Utility::toQStringList(const QList<qint64>& numbers) {
    QStringList texts;
    texts.reserve(numbers.size());
    for (const qint64 number : numbers)
        texts += QString::number(number);
    return texts;
}

bool Utility::toBool(const QString& text, bool defaultValue) {
    if (text.isEmpty())
        return defaultValue;
    if (QStringView(u"ty1").contains(text.front(), Qt::CaseInsensitive))
        return true;
    // A text in neither set gives the default: "on" and "off" both begin with "o", so they give
    // true for a default of true, and false for false.
    return defaultValue && !QStringView(u"fn0").contains(text.front(), Qt::CaseInsensitive);
}

// Empty text, "1.5" and numbers beyond the range of int all give the default.
int Utility::toInt(const QString& text, int defaultValue) {
    bool ok = false;
    const int number = text.toInt(&ok);
    return ok ? number : defaultValue;
}

// Reads in the C locale whatever the system's is, so "1,5" gives the default.
double Utility::toDouble(const QString& text, double defaultValue) {
    bool ok = false;
    const double number = text.toDouble(&ok);
    return ok ? number : defaultValue;
}

QUrl Utility::urlFromPath(const QString& path) {
    return path.startsWith(":/") ? QUrl("qrc:///" + path.mid(2)) : QUrl::fromLocalFile(path);
}

QColor Utility::toColor(const QVariant& value) {
    const QVariant plain = JsonUtility::unwrapped(value);
    if (plain.userType() == QMetaType::QColor) // its text would lose the alpha
        return plain.value<QColor>();
    if (!plain.canConvert<QVariantList>())
        return QColor(plain.toString());
    // Missing parts read as 0, but a missing alpha as 255: [255, 0, 0] is an opaque red, and an
    // empty list an opaque black.
    const auto parts = plain.value<QVariantList>();
    return {parts.value(0).toInt(), parts.value(1).toInt(), parts.value(2).toInt(),
            parts.value(3, 255).toInt()};
}

QVariantList Utility::toJsonColor(const QColor& color) {
    return {color.red(), color.green(), color.blue(), color.alpha()};
}

QColor Utility::randomColor() {
    static const QStringList names = QColor::colorNames();
    // Draws again after black or white.
    for (;;) {
        const QColor color(names[std::rand() % names.size()]);
        if (color != Qt::black && color != Qt::white)
            return color;
    }
}

QPixmap Utility::pixmapGrayscale(const QPixmap& pixmap) {
    // ARGB32 has one 32-bit QRgb a pixel, which the cast below relies on, and colours not
    // multiplied by alpha, so gray and alpha can be set apart. A null pixmap has height 0 and
    // skips the loops.
    QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            // Weighted as (11 * red + 16 * green + 5 * blue) / 32: pure red gives 2805 / 32, so
            // 87.
            const int gray = qGray(row[x]);
            row[x] = qRgba(gray, gray, gray, qAlpha(row[x]));
        }
    }
    return QPixmap::fromImage(image);
}

QVariantMap Utility::toVariantMap(const QMap<QString, QString>& texts) {
    QVariantMap map;
    for (auto entry = texts.begin(); entry != texts.end(); ++entry)
        map.insert(entry.key(), entry.value());
    return map;
}

QMap<QString, QString> Utility::toStringMap(const QVariantMap& map) {
    QMap<QString, QString> texts;
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        const PlainValue plain(*entry);
        // Null is let through to `textOf`; only a refused value or one without a text is left out,
        // and the rest of the map still goes on.
        if (plain.isRefused() || (!plain.value().isNull() && !plain.value().canConvert<QString>()))
            qWarning().noquote() << "Left out, as it is no text:" << entry.key();
        else
            texts.insert(entry.key(), JsonUtility::textOf(plain.value()));
    }
    return texts;
}

QString Utility::propertiesToString(const QVariantMap& properties) {
    QStringList pairs;
    for (auto entry = properties.begin(); entry != properties.end(); ++entry)
        pairs += entry.key() + ": " + entry.value().toString();
    return pairs.join("; ");
}

QVariantMap Utility::parseProperties(const QString& text, bool lowerCaseKeys) {
    QVariantMap properties;
    for (const QString& pair : text.split(u';', Qt::SkipEmptyParts)) {
        const int colon = pair.indexOf(u':');
        // Also skips a pair without a colon, where the index is -1. The index counts from before
        // trimming: "ab:1" has it at 2 and is skipped, " ab:1" at 3 and is kept.
        if (colon <= 2)
            continue;
        const QString key = pair.left(colon).trimmed();
        // Only the first colon splits, so "time: 12:30" gives "12:30". A later pair replaces an
        // earlier one of the same key, which lower case makes of "Name" and "name".
        properties.insert(lowerCaseKeys ? key.toLower() : key, pair.mid(colon + 1).trimmed());
    }
    return properties;
}

QVariant ObjectUtility::read(const QObject* object, const QMetaProperty& property) {
    const QVariant value = property.read(object);
    // True for flags too. A value that has no single key gives a null text.
    if (property.isEnumType())
        return QString::fromLatin1(property.enumerator().valueToKey(value.toInt()));
    return value;
}

QVariantMap ObjectUtility::toVariantMap(const QObject* object) {
    QVariantMap map;
    const QMetaObject* metaObject = object->metaObject();
    for (int i = 0; i < metaObject->propertyCount(); ++i) {
        const QMetaProperty property = metaObject->property(i);
        // A property that cannot be read gives an invalid variant, which counts as null, so this
        // test drops it as well.
        if (const QVariant value = read(object, property); !value.isNull())
            map.insert(property.name(), value);
    }
    return map;
}

QObject* ObjectUtility::ancestor(const QObject* object, const char* className) {
    // The search starts above the object, which is therefore not returned even if it inherits the
    // class itself.
    QObject* parent = object ? object->parent() : nullptr;
    while (parent && !parent->inherits(className))
        parent = parent->parent();
    return parent;
}

namespace {

// Messages come from any thread.
std::atomic<QtMessageHandler> customHandler = nullptr;
std::atomic<QtMessageHandler> previousHandler = nullptr;
std::atomic<bool> invokesPreviousHandler = true;

} // namespace

void LogUtility::installMessageHandler() {
    // Chained to itself, it would never return.
    if (const auto replaced = qInstallMessageHandler(messageHandler); replaced != messageHandler)
        previousHandler = replaced;
}

void LogUtility::uninstallMessageHandler() {
    // If nothing has been stored, this passes null, which brings back Qt's default handler.
    qInstallMessageHandler(previousHandler);
}

void LogUtility::setCustomMessageHandler(QtMessageHandler handler, bool invokePrevious) {
    customHandler = handler;
    invokesPreviousHandler = invokePrevious || !handler;
}

void LogUtility::messageHandler(QtMsgType type, const QMessageLogContext& context,
                                const QString& message) {
    // Each handler is loaded once into a local, so that another thread cannot set it to null
    // between the test and the call.
    if (const QtMessageHandler custom = customHandler)
        custom(type, context, message);
    if (const QtMessageHandler previous = previousHandler; previous && invokesPreviousHandler)
        previous(type, context, message);
}

bool LogUtility::isQmlContext(const QMessageLogContext& context) {
    // A message without a file name has a null pointer here, which makes an empty text and so
    // gives false.
    return QLatin1String(context.file).startsWith(QLatin1String("file:"));
}
