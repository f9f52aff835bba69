/*
 * Holds one byte array and turns what scripts hand over into bytes for it. Values, text and
 * clearing end in `replace`, which reports both data and size, while `setDataAt` alters a byte in
 * place and reports just the data. Text goes through StringUtility first, with an encoding chosen
 * by the caller or taken from the object.
 */
#include "framework/utility/binary_data.h"

#include "framework/base/debug.h"
#include "framework/base/velmora_object.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/string_utility.h"

static bool isTooLarge(int size) {
    // With two bytes for each character, 2^29 characters take 1 GiB, which is below the largest
    // int.
    constexpr int largest = 1 << 29; // what still fits a QString
    if (size > largest)
        qCWarning(FRAMEWORK_CORE) << "BinaryData cannot hold so many bytes:" << size;
    return size > largest;
}

BinaryData::BinaryData(QObject* parent) : QObject(parent) {}

BinaryData::BinaryData(const QByteArray& bytes, QObject* parent) : QObject(parent), m_data(bytes) {}

BinaryData* BinaryData::fromByteArray(const QByteArray& bytes, QObject* parent) {
    return VelmoraObject::setJavaScriptOwnership(new BinaryData(bytes, parent));
}

BinaryData* BinaryData::fromValue(const QJSValue& value, QObject* parent) {
    return fromByteArray(StringUtility::toValueData(value, TextEncodingUtf8), parent);
}

void BinaryData::setSize(int size) {
    if (size == m_data.size())
        return;
    if (isTooLarge(size))
        return;
    // The last argument makes this cut as well as pad: "abc" becomes "ab" for 2, and gets two
    // zeros for 5. A negative size counts as 0.
    m_data = m_data.leftJustified(std::max(size, 0), '\0', true);
    emit sizeChanged();
}

void BinaryData::setData(const QVariant& data) {
    const QVariant view = PlainValue::bytesOfView(data.value<QJSValue>());
    const QVariant value = view.isValid() ? view : JsonUtility::unwrapped(data);
    // This has to come before the test for a string: a QString converts to QByteArray too, as
    // UTF-8, so the branch below is left to types such as dates and URLs.
    if (value.canConvert<QByteArray>())
        replace(value.toByteArray());
    else if (value.canConvert<QString>())
        replace(StringUtility::toStringData(value.toString(), m_textEncoding));
    else
        qCWarning(FRAMEWORK_CORE) << Q_FUNC_INFO << "Unsupported:" << value;
}

void BinaryData::clear() {
    // Asks for null, not for empty, so that data cut to nothing still becomes null, while a second
    // call emits no signals.
    if (!isNull())
        replace({});
}

QJSValue BinaryData::dataAt(int index) const {
    return index >= 0 && index < size() ? QJSValue(qint8(m_data.at(index))) : QJSValue();
}

bool BinaryData::setDataAt(int index, int byteValue) {
    if (index < 0 || index >= size())
        return false;
    // 300 is stored as 44, and 200 reads back as -56 through `dataAt`.
    m_data[index] = char(byteValue);
    emit dataChanged();
    return true;
}

void BinaryData::fill(int byteValue, int size) {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << "byteValue:" << byteValue << "size:" << size;
    // A negative size passes, and QByteArray::fill then keeps the length, which is why
    // `sizeChanged` depends on the sign below.
    if (isTooLarge(size))
        return;
    m_data.fill(char(byteValue), size);
    if (size >= 0)
        emit sizeChanged();
    emit dataChanged();
}

QString BinaryData::stringData(TextEncoding encoding) const {
    return StringUtility::toString(m_data, encoding);
}

void BinaryData::setStringData(const QJSValue& string, TextEncoding encoding) {
    const std::optional<QString> text = StringUtility::givenText(string);
    // An empty text that is not null is encoded like others; just a null one clears. Without a
    // text the bytes stay.
    if (text && !text->isNull())
        replace(StringUtility::toStringData(*text, encoding < 0 ? m_textEncoding : encoding));
    else if (text)
        clear();
}

// Stores the bytes before either signal, so handlers of both see the new data and its new size.
void BinaryData::replace(const QByteArray& bytes) {
    m_data = bytes;
    emit dataChanged();
    emit sizeChanged();
}
