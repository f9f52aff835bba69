#include "utility_qt/string_utility.h"

#include "utility_qt/file_utility.h"
#include "utility_qt/plain_value.h"

#include <QDebug>

#include <cstring>

QString StringUtility::readFile(const QString& path) {
    const QByteArray bytes = FileUtility::readFile(path);
    return bytes.isEmpty() ? QString() : toString(bytes, Utf8);
}

bool StringUtility::writeFile(const QString& path, const QString& text) {
    return FileUtility::writeFile(path, text.toUtf8());
}

QString StringUtility::withoutInvisible(const QString& text) {
    const QVector<uint> characters = text.toUcs4();
    const auto joins = [&](int index) {
        constexpr uint firstJoinedScript = 0x600; // Arabic
        const uint character = characters.value(index);
        return character >= firstJoinedScript &&
               (QChar::isLetter(character) || QChar::isMark(character));
    };
    QString visible;
    for (int i = 0; i < characters.size(); ++i) {
        const uint character = characters[i];
        const bool isJoiner = character == 0x200C || character == 0x200D;
        if (QChar::category(character) != QChar::Other_Format ||
            (isJoiner && joins(i - 1) && joins(i + 1)))
            visible += QString::fromUcs4(&character, 1);
    }
    return visible;
}

QString StringUtility::withPlainCharacters(const QString& text) {
    constexpr uint firstFullWidth = 0xFF01, lastFullWidth = 0xFF5E;
    QString plain;
    for (const uint character : text.toUcs4()) {
        if (character >= firstFullWidth && character <= lastFullWidth)
            plain += QChar('!' + character - firstFullWidth);
        else if (QChar::category(character) == QChar::Number_DecimalDigit)
            plain += QChar('0' + QChar::digitValue(character));
        else if (character == 0x66B)
            plain += '.';
        else
            plain += QString::fromUcs4(&character, 1);
    }
    return plain;
}

QString StringUtility::toString(const QByteArray& bytes, int encoding) {
    switch (encoding) {
    case Utf8:
        return QString::fromUtf8(bytes);
    case Latin1:
        return QString::fromLatin1(bytes);
    case Local8Bit:
        return QString::fromLocal8Bit(bytes);
    case Utf16: {
        std::u16string units(bytes.size() / 2, 0);
        std::memcpy(units.data(), bytes.constData(), 2 * units.size());
        return QString::fromUtf16(units.c_str());
    }
    }
    qWarning() << Q_FUNC_INFO << "Undefined encoding:" << encoding;
    return QString::fromUtf8(bytes);
}

QByteArray StringUtility::toStringData(const QString& text, int encoding) {
    switch (encoding) {
    case Utf8:
        return text.toUtf8();
    case Latin1:
        return text.toLatin1();
    case Local8Bit:
        return text.toLocal8Bit();
    case Utf16: {
        const QStringRef units = text.leftRef(text.indexOf(QChar::Null));
        return QByteArray(reinterpret_cast<const char*>(units.constData()), 2 * units.size());
    }
    }
    qWarning() << Q_FUNC_INFO << "Undefined encoding:" << encoding;
    return {};
}

bool StringUtility::isPlainId(const QString& text) {
    return !text.isEmpty() && std::ranges::all_of(text, [](QChar c) {
        return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
               c == '_' || c == '-';
    });
}

std::optional<QString> StringUtility::givenText(const QJSValue& value) {
    if (value.isUndefined() || value.isNull())
        return QString();
    const QString text = "" + value.toString(); // an empty one arrives as a null text
    const bool isKind = value.isCallable() || text.contains("[object Object]") ||
                        (value.isQObject() && text.contains("(0x"));
    if (value.isString() || !isKind)
        return text;
    qWarning("An object or a function was given as a text. JSON.stringify makes one of an object.");
    return std::nullopt;
}

QByteArray StringUtility::toValueData(const QJSValue& value, int encoding) {
    if (value.isString()) // an empty one arrives as a null text, but is not nothing
        return toStringData("" + value.toString(), encoding);
    if (const QVariant bytes = PlainValue::bytesOfView(value); bytes.isValid())
        return bytes.toByteArray();
    const QVariant variant = value.toVariant();
    // The engine hands every QByteArray to scripts as an ArrayBuffer, which is not isVariant().
    if (variant.userType() == QMetaType::QByteArray ||
        (value.isVariant() && variant.canConvert<QByteArray>())) {
        const QByteArray bytes = variant.toByteArray();
        return bytes.isNull() ? QByteArray("") : bytes;
    }
    qWarning() << Q_FUNC_INFO
               << (value.isVariant() ? "Unsupported variant type:" : "Unsupported data type:")
               << variant;
    return {};
}
