#pragma once

#include <QDateTime>
#include <QSysInfo>
#include <QVector>

#include <memory>

using QExifURational = QPair<quint32, quint32>; // numerator, denominator
using QExifSRational = QPair<qint32, qint32>;

// The value of one EXIF tag: a TIFF field type and its elements. Immutable; copies share the data,
// and only they are equal. A conversion that does not fit the value answers zero or empty.
class QExifValue {
public:
    enum Type {
        Byte = 1,
        Ascii,
        Short,
        Long,
        Rational,
        Undefined = 7,
        SignedLong = 9,
        SignedRational
    };
    // The character code at the head of a comment that is stored as Undefined.
    enum TextEncoding {
        EncodingNone,
        EncodingAscii,
        EncodingJis,
        EncodingUnicode,
        EncodingUndefined
    };

    // Null: no bytes.
    QExifValue() = default;
    QExifValue(quint8 value) : QExifValue(QVector{value}) {}
    QExifValue(quint16 value) : QExifValue(QVector{value}) {}
    QExifValue(quint32 value) : QExifValue(QVector{value}) {}
    QExifValue(qint32 value) : QExifValue(QVector{value}) {}
    QExifValue(const QExifURational& value) : QExifValue(QVector<QExifURational>{value}) {}
    QExifValue(const QExifSRational& value) : QExifValue(QVector<QExifSRational>{value}) {}
    QExifValue(const QVector<quint8>& values);
    QExifValue(const QVector<quint16>& values);
    QExifValue(const QVector<quint32>& values);
    QExifValue(const QVector<qint32>& values);
    QExifValue(const QVector<QExifURational>& values);
    QExifValue(const QVector<QExifSRational>& values);
    QExifValue(const QByteArray& undefined);
    QExifValue(const QDateTime& time);
    // Ascii without an encoding, else Undefined; null where Qt lacks the encoding's codec.
    QExifValue(const QString& text, TextEncoding encoding = EncodingNone);

    // The elements that lie at `offset` in a file's `block`: `count`, or as many as are there.
    static QExifValue fromBlock(Type type, quint32 count, const QByteArray& block, qint64 offset,
                                QSysInfo::Endian order);
    // The elements as a file of that byte order holds them.
    QByteArray toFileBytes(QSysInfo::Endian order) const;
    // In a file; 0 for a type that is none of Type's.
    static int elementSize(int type);

    bool operator==(const QExifValue&) const = default;
    bool isNull() const { return !m_data; }
    Type type() const;
    // Of an Ascii value, with its terminator.
    int count() const;
    TextEncoding encoding() const;

    // Of a single element, whose type is this or a smaller one.
    quint8 toByte() const;
    quint16 toShort() const;
    quint32 toLong() const;
    qint32 toSignedLong() const { return qint32(toLong()); }
    QExifURational toRational() const;
    QExifSRational toSignedRational() const;

    // Of exactly this type.
    QVector<quint8> toByteVector() const;
    QVector<quint16> toShortVector() const;
    QVector<quint32> toLongVector() const;
    QVector<qint32> toSignedLongVector() const;
    QVector<QExifURational> toRationalVector() const;
    QVector<QExifSRational> toSignedRationalVector() const;

    // Of Ascii and Undefined.
    QByteArray toByteArray() const;
    QString toString() const;
    QDateTime toDateTime() const;

private:
    struct Data;

    QExifValue(Type type, const QByteArray& bytes);
    template <class Element>
    QVector<Element> elements(Type wanted) const;

    std::shared_ptr<const Data> m_data;
};
