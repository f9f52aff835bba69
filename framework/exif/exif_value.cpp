/*
 * Turns C++ values into the bytes of an EXIF tag and back. A value is a type, an element count and
 * a stretch of a byte block, with that block's byte order. The constructors pack elements in the
 * machine's order, while `fromBlock` only points into a file's block. `toFileBytes` cuts the
 * stretch out and reverses it where the wanted order differs; the vector getters ask it for the
 * machine's order, and the single getters take the first element of those vectors.
 */
#include "framework/exif/exif_value.h"

#include <QLocale>
#include <QTextCodec>

// Values that were read all share their file's block, so that no count in it can cost memory.
struct QExifValue::Data {
    Type type;
    // With `offset` and the element size, this must stay inside `block`: `toString` reads that far
    // without another check.
    int count;
    QByteArray block;
    int offset;
    QSysInfo::Endian order;
};

namespace {

constexpr char exifTimeFormat[] = "yyyy:MM:dd HH:mm:ss";
constexpr int characterCodeSize = 8;

// The array is indexed by TextEncoding, so both must keep the same order. "JIS" is filled up with
// five NULs, "UNICODE" with one.
QByteArray characterCode(QExifValue::TextEncoding encoding) {
    constexpr const char* names[] = {"", "ASCII", "JIS", "UNICODE", ""};
    return QByteArray(names[encoding]).leftJustified(characterCodeSize, '\0');
}

template <class Element>
QByteArray bytesOf(const QVector<Element>& values) {
    return QByteArray(reinterpret_cast<const char*>(values.data()),
                      values.size() * sizeof(Element));
}

// Bytes behind the last whole group stay as they are. `width` must be above 0, or the loop would
// not end.
void reverseEach(char* begin, char* end, int width) {
    for (; end - begin >= width; begin += width)
        std::reverse(begin, begin + width);
}

// Cameras write UTF-8 where the standard knows only ASCII.
QString narrowText(const char* text, int size) {
    QTextCodec::ConverterState state;
    // One sequence that is broken, or cut off at the end, makes the whole text Latin-1: in
    // "B\xE4ume" the byte E4 calls for two more bytes, but "u" cannot be one.
    const QString unicode = QTextCodec::codecForName("UTF-8")->toUnicode(text, size, &state);
    return state.invalidChars || state.remainingChars ? QString::fromLatin1(text, size) : unicode;
}

QString withoutPadding(const QString& text) {
    int size = text.size();
    while (size > 0 && text[size - 1].isNull())
        --size;
    return text.left(size);
}

bool hasByteOrderMark(const QByteArray& text) {
    return text.startsWith("\xFF\xFE") || text.startsWith("\xFE\xFF");
}

} // namespace

// `bytes` must be in the machine's order, and `type` must have a size, since the count is a
// division by it.
QExifValue::QExifValue(Type type, const QByteArray& bytes)
    : m_data(std::make_shared<Data>(
          Data{type, bytes.size() / elementSize(type), bytes, 0, QSysInfo::ByteOrder})) {}

QExifValue::QExifValue(const QVector<quint8>& values) : QExifValue(Byte, bytesOf(values)) {}
QExifValue::QExifValue(const QVector<quint16>& values) : QExifValue(Short, bytesOf(values)) {}
QExifValue::QExifValue(const QVector<quint32>& values) : QExifValue(Long, bytesOf(values)) {}
QExifValue::QExifValue(const QVector<qint32>& values) : QExifValue(SignedLong, bytesOf(values)) {}
QExifValue::QExifValue(const QVector<QExifURational>& values)
    : QExifValue(Rational, bytesOf(values)) {}
QExifValue::QExifValue(const QVector<QExifSRational>& values)
    : QExifValue(SignedRational, bytesOf(values)) {}
QExifValue::QExifValue(const QByteArray& undefined) : QExifValue(Undefined, undefined) {}
QExifValue::QExifValue(const QDateTime& time)
    : QExifValue(QLocale::c().toString(time, exifTimeFormat)) {}

// Apart from Ascii, the assignments go through the QByteArray constructor and so become Undefined.
QExifValue::QExifValue(const QString& text, TextEncoding encoding) {
    if (encoding == EncodingNone)
        *this = QExifValue(Ascii, text.toLatin1() + '\0');
    else if (encoding == EncodingAscii)
        *this = characterCode(encoding).append(text.toLatin1());
    else if (encoding == EncodingUndefined)
        *this = characterCode(encoding).append(text.toLocal8Bit());
    else if (const QTextCodec* codec =
                 QTextCodec::codecForName(encoding == EncodingJis ? "JIS X 0208" : "UTF-16"))
        *this = characterCode(encoding).append(codec->fromUnicode(text));
}

QExifValue QExifValue::fromBlock(Type type, quint32 count, const QByteArray& block, qint64 offset,
                                 QSysInfo::Endian order) {
    // Clamped first, so that the room left is not negative. With 34 bytes, offset 8 and 8-byte
    // elements, a claimed count of 4294967295 becomes 26 / 8 = 3. A negative `offset` is not
    // caught here.
    offset = std::min<qint64>(offset, block.size());
    const int present = std::min<qint64>(count, (block.size() - offset) / elementSize(type));
    // The readers of Ascii need a last byte to drop or overwrite, so an empty text becomes a lone
    // terminator.
    if (type == Ascii && present == 0)
        return QExifValue(QString());
    QExifValue value;
    value.m_data = std::make_shared<Data>(Data{type, present, block, int(offset), order});
    return value;
}

QByteArray QExifValue::toFileBytes(QSysInfo::Endian order) const {
    if (isNull())
        return {};
    QByteArray bytes = m_data->block.mid(m_data->offset, count() * elementSize(type()));
    // Text from a file may lack its terminator; the last byte is given up for one, just as
    // `toString` leaves it out.
    if (type() == Ascii)
        bytes.back() = '\0';
    if (order == m_data->order)
        return bytes;
    // A rational is two numbers of 4 bytes, so its halves are reversed apart: 00 00 00 48 00 00 00
    // 01 becomes 48 00 00 00 01 00 00 00. Text marked UNICODE is swapped by 16-bit units behind
    // its character code, unless a byte order mark already tells its order.
    if (encoding() != EncodingUnicode)
        reverseEach(bytes.begin(), bytes.end(), std::min(elementSize(type()), 4));
    else if (!hasByteOrderMark(bytes.mid(characterCodeSize)))
        reverseEach(bytes.begin() + characterCodeSize, bytes.end(), 2);
    return bytes;
}

int QExifValue::elementSize(int type) {
    constexpr int sizes[] = {0, 1, 1, 2, 4, 8, 0, 1, 0, 4, 8};
    return type >= 0 && type < std::ssize(sizes) ? sizes[type] : 0;
}

QExifValue::Type QExifValue::type() const {
    // A null value passes for an empty Byte, which keeps the text getters from reaching through
    // the null pointer.
    return m_data ? m_data->type : Byte;
}

int QExifValue::count() const {
    return m_data ? m_data->count : 0;
}

QExifValue::TextEncoding QExifValue::encoding() const {
    // A bare character code with no text behind it counts as no encoding.
    if (type() == Undefined && count() > characterCodeSize)
        for (const TextEncoding known :
             {EncodingAscii, EncodingJis, EncodingUnicode, EncodingUndefined})
            if (m_data->block.mid(m_data->offset, characterCodeSize) == characterCode(known))
                return known;
    return EncodingNone;
}

template <class Element>
QVector<Element> QExifValue::elements(Type wanted) const {
    if (type() != wanted)
        return {};
    QVector<Element> values(count());
    std::ranges::copy(toFileBytes(QSysInfo::ByteOrder), reinterpret_cast<char*>(values.data()));
    return values;
}

QVector<quint8> QExifValue::toByteVector() const {
    return elements<quint8>(Byte);
}

QVector<quint16> QExifValue::toShortVector() const {
    return elements<quint16>(Short);
}

QVector<quint32> QExifValue::toLongVector() const {
    return elements<quint32>(Long);
}

QVector<qint32> QExifValue::toSignedLongVector() const {
    return elements<qint32>(SignedLong);
}

QVector<QExifURational> QExifValue::toRationalVector() const {
    return elements<QExifURational>(Rational);
}

QVector<QExifSRational> QExifValue::toSignedRationalVector() const {
    return elements<QExifSRational>(SignedRational);
}

quint8 QExifValue::toByte() const {
    return count() == 1 ? toByteVector().value(0) : 0;
}

quint16 QExifValue::toShort() const {
    return count() == 1 ? toShortVector().value(0, toByte()) : 0;
}

quint32 QExifValue::toLong() const {
    // The vector of another type is empty, so the fallbacks lead on from Long to SignedLong, Short
    // and Byte. A signed -1 comes out as 4294967295, which `toSignedLong` turns back.
    return count() == 1 ? toLongVector().value(0, toSignedLongVector().value(0, toShort())) : 0;
}

QExifURational QExifValue::toRational() const {
    return count() == 1 ? toRationalVector().value(0) : QExifURational();
}

QExifSRational QExifValue::toSignedRational() const {
    return count() == 1 ? toSignedRationalVector().value(0) : QExifSRational();
}

QByteArray QExifValue::toByteArray() const {
    if (type() != Ascii && type() != Undefined)
        return {};
    // The comparison counts as 1 for Ascii and so drops the terminator. Undefined bytes keep their
    // character code.
    return m_data->block.mid(m_data->offset, count() - (type() == Ascii));
}

QString QExifValue::toString() const {
    if (type() == Ascii)
        return withoutPadding(narrowText(m_data->block.constData() + m_data->offset, count() - 1));
    // In the machine's order, which the UTF-16 codec assumes for text without a mark.
    const QByteArray text = toFileBytes(QSysInfo::ByteOrder).mid(characterCodeSize);
    switch (encoding()) {
    case EncodingAscii:
        return withoutPadding(narrowText(text.constData(), text.size()));
    case EncodingUndefined:
        return withoutPadding(QString::fromLocal8Bit(text));
    case EncodingUnicode:
        return withoutPadding(QTextCodec::codecForName("UTF-16")->toUnicode(text));
    case EncodingJis:
        if (const QTextCodec* codec = QTextCodec::codecForName("JIS X 0208"))
            return withoutPadding(codec->toUnicode(text));
        break;
    case EncodingNone:
        break;
    }
    return {};
}

QDateTime QExifValue::toDateTime() const {
    // Nineteen characters and the terminator make 20.
    return type() == Ascii && count() == 20 ? QDateTime::fromString(toString(), exifTimeFormat)
                                            : QDateTime();
}
