#pragma once

#include <QJSValue>
#include <QObject>
#include <QVariant>

// Bytes that QML reads and changes one by one, or as text.
//
// Text is stored as UTF-8. `textEncoding` counts only for `setStringData` with
// `TextEncodingUnknown`, and for dates and URLs that are assigned to `data`.
class BinaryData : public QObject {
    Q_OBJECT
    // True until something is stored, and after `clear`. Data that was cut to nothing is empty, but
    // not null.
    Q_PROPERTY(bool isNull READ isNull NOTIFY sizeChanged)
    // Whether `size` is 0.
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY sizeChanged)
    // In bytes. Writing it cuts off the end, or adds zeros.
    Q_PROPERTY(int size READ size WRITE setSize NOTIFY sizeChanged)
    // All bytes, as an ArrayBuffer. A text can be assigned, too.
    Q_PROPERTY(QVariant data READ data WRITE setData NOTIFY dataChanged)
    Q_PROPERTY(TextEncoding textEncoding MEMBER m_textEncoding NOTIFY textEncodingChanged)

public:
    enum TextEncoding : int {
        TextEncodingUnknown = -1,
        TextEncodingUtf8,
        TextEncodingLatin1,
        TextEncodingLocal8Bit,
        TextEncodingUtf16
    };
    Q_ENUM(TextEncoding)

    explicit BinaryData(QObject* parent = nullptr);
    explicit BinaryData(const QByteArray& bytes, QObject* parent = nullptr);

    // The new object belongs to the scripts' garbage collector. A string is taken as UTF-8.
    static BinaryData* fromByteArray(const QByteArray& bytes, QObject* parent = nullptr);
    static BinaryData* fromValue(const QJSValue& value, QObject* parent = nullptr);

    bool isNull() const { return m_data.isNull(); }
    bool isEmpty() const { return m_data.isEmpty(); }
    int size() const { return m_data.size(); }
    void setSize(int size);
    QVariant data() const { return m_data; }
    // Strings and numbers are stored as UTF-8; dates and URLs in `textEncoding`.
    void setData(const QVariant& value);

    // Removes all bytes.
    Q_INVOKABLE void clear();
    // From -128 to 127; undefined outside the data.
    Q_INVOKABLE QJSValue dataAt(int index) const;
    // Stores the lowest 8 bits of the number. False outside the data.
    Q_INVOKABLE bool setDataAt(int index, int byteValue);
    // Gives all bytes this value. Without a size, or with a negative one, their number stays.
    Q_INVOKABLE void fill(int byteValue, int size = -1);
    // The text that the bytes are in this encoding, by default UTF-8. It ends at the first zero.
    Q_INVOKABLE QString stringData(TextEncoding encoding = TextEncodingUtf8) const;
    // Replaces all bytes by those of the text. A null text leaves none. `TextEncodingUnknown`
    // stands for `textEncoding`. An object changes nothing.
    Q_INVOKABLE void setStringData(const QJSValue& string,
                                   TextEncoding encoding = TextEncodingUtf8);

signals:
    void sizeChanged();
    void dataChanged();
    void textEncodingChanged();

private:
    void replace(const QByteArray& bytes);

    QByteArray m_data;
    TextEncoding m_textEncoding = TextEncodingUtf8;
};
