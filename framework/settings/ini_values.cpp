/*
 * Keeps Qt from decoding typed INI values itself and decodes them here, so that bytes which do not
 * fit their type yield no value. Marks go into the text before QSettings reads it, in front of
 * each value or list element that may begin with "@", and Qt then returns these as plain text.
 * Decoding takes the mark off and interprets the rest; text that Qt has written again needs its
 * marks removed. A streamed variant is first walked through to check its types and counts, and
 * read only after that.
 */
#include "framework/settings/ini_values.h"

#include <QDataStream>
#include <QJSEngine>
#include <QPoint>
#include <QRect>
#include <QRegularExpression>

namespace {

// No text holds the character U+FFFE.
constexpr char valueMarkInText[] = "\\xfffe@";
// What Qt makes of the escape above when it reads it. The two must change together.
const QString valueMark = QChar(0xFFFE) + QString('@');

// Limits the recursion of skipVariant, as a level costs only a few bytes of input but a stack
// frame here.
constexpr int deepestValue = 500;

// Walks through a text as Qt does.
class IniScanner {
public:
    explicit IniScanner(const QByteArray& text) : text_(text) {}

    // Bytes are copied in their order and only marks are added. Each line_ takes at least one
    // byte, so the loop ends.
    QByteArray marked() {
        while (at_ < text_.size())
            line_();
        return std::move(result_);
    }

private:
    char now_() const { return at_ < text_.size() ? text_[at_] : '\0'; }
    // strchr also finds the zero that ends its string, so a zero byte in the text has to be ruled
    // out first.
    bool isOneOf_(const char* characters) const {
        return at_ < text_.size() && text_[at_] && strchr(characters, text_[at_]);
    }
    void take_() { result_ += text_[at_++]; }
    void takeAll_(const char* characters) {
        while (isOneOf_(characters))
            take_();
    }
    // A backslash takes the next character with it, and a line end of two characters.
    void takeEscape_() {
        take_();
        const char next = now_();
        if (at_ < text_.size())
            take_();
        if ((next == '\r' && now_() == '\n') || (next == '\n' && now_() == '\r'))
            take_();
    }

    // A line ends outside quotes, at its end or at a comment.
    void line_() {
        takeAll_(" \t\r\n\v\f");
        if (now_() == ';') {
            while (at_ < text_.size() && !isOneOf_("\r\n"))
                take_();
            return;
        }
        bool isValue = false;
        bool isQuoted = false;
        while (at_ < text_.size() && (isQuoted || !isOneOf_("\r\n;"))) {
            const char now = now_();
            if (now == '\\') {
                takeEscape_();
                continue;
            }
            isQuoted ^= now == '"';
            take_();
            // Only the first "=" outside quotes starts the value, and commas count only after it.
            // So "list=a, @@b" becomes "list=a, \xfffe@@@b": "a" gets no mark, the second element
            // does.
            const bool isFirstEquals = now == '=' && !isValue;
            if (!isQuoted && (isFirstEquals || (now == ',' && isValue))) {
                isValue = true;
                element_();
            }
        }
    }

    // Marks an element if its text may begin with "@", which may be escaped.
    void element_() {
        takeAll_(" \t");
        // Looks ahead past quotes and blanks without taking them, so the mark lands before an
        // opening quote. A blank inside quotes belongs to the text and ends the search.
        int first = at_;
        for (bool isQuoted = false; first < text_.size(); ++first) {
            if (text_[first] == '"')
                isQuoted = !isQuoted;
            else if (isQuoted || (text_[first] != ' ' && text_[first] != '\t'))
                break;
        }
        // A backslash may begin an escaped "@". If it stands for something else, the mark does no
        // harm, since decoding removes it.
        if (first < text_.size() && (text_[first] == '@' || text_[first] == '\\'))
            result_ += valueMarkInText;
    }

    // Only a reference, so the text must outlive the scanner.
    const QByteArray& text_;
    int at_ = 0;
    QByteArray result_;
};

// Qt streams settings in the form of Qt 4.0, with that version's numbers for the types.
enum StreamedType : quint32 {
    StreamedMap = 8,
    StreamedList = 9,
    StreamedStringList = 11,
    StreamedDateTime = 16,
    StreamedHash = 28,
    StreamedByName = 127,
};

// Types whose readers look at the bytes that are left before they allocate.
bool isPlainType(quint32 type) {
    constexpr quint32 uuid = 30, font = 64, color = 67, keySequence = 76, matrix4x4 = 82,
                      quaternion = 86, longNumber = 129, floatNumber = 135, regularExpression = 141,
                      jsonDocument = 145, null = 148;
    // The first condition also covers map, list and string list, but skipVariant deals with those
    // before it asks.
    return type < StreamedHash || type == uuid || type == font || type == color ||
           type == keySequence || (type >= matrix4x4 && type <= quaternion) ||
           (type >= longNumber && type <= floatNumber) ||
           (type >= regularExpression && type <= jsonDocument) || type == null;
}

// Qt reads what scripts leave only once there has been an engine.
void registerScriptValues() {
    // The initializer of a static runs once, also when several threads arrive together.
    static const bool isDone = [] {
        const QJSEngine engine;
        return true;
    }();
    Q_UNUSED(isDone)
}

bool skipText(QDataStream& stream) {
    QString text;
    stream >> text;
    return stream.status() == QDataStream::Ok;
}

bool skipVariant(QDataStream& stream, int depth = 0);

// Scripts leave their arrays and objects as a QJSValue, which is a variant behind a number.
bool skipNamedValue(QDataStream& stream, int depth) {
    constexpr quint32 isNullOrUndefined = 3;
    constexpr int coordinateSize = 3 * sizeof(double);
    registerScriptValues();
    QByteArray name;
    stream >> name;
    // Names are streamed with their final zero byte, hence 15 and 9 bytes instead of 14 and 8.
    if (name == QByteArray("QGeoCoordinate\0", 15))
        return stream.skipRawData(coordinateSize) == coordinateSize;
    quint32 state = 0;
    stream >> state;
    // Null and undefined end with the state. Other script values have a variant behind it, one
    // level deeper. Any other name is refused.
    return name == QByteArray("QJSValue\0", 9) && stream.status() == QDataStream::Ok &&
           ((state & isNullOrUndefined) || skipVariant(stream, depth + 1));
}

// Goes behind a variant whose counts fit the bytes. Each element takes four bytes at least.
bool skipVariant(QDataStream& stream, int depth) {
    const qint64 start = stream.device()->pos();
    quint32 type = 0;
    stream >> type;
    if (stream.status() != QDataStream::Ok || depth > deepestValue)
        return false;
    if (type == StreamedByName)
        return skipNamedValue(stream, depth);
    if (type != StreamedMap && type != StreamedHash && type != StreamedList &&
        type != StreamedStringList) {
        QVariant value;
        // Reading a variant starts at its type number, so the stream goes back to it. The comma
        // lets the reading stand between the conditions, and the status then tells whether it
        // worked.
        return isPlainType(type) && stream.device()->seek(start) && (stream >> value, true) &&
               stream.status() == QDataStream::Ok;
    }
    quint32 count = 0;
    stream >> count;
    // With 20 bytes left, a count of 5 passes and 6 is refused, before the real reading could
    // allocate for it.
    if (count > stream.device()->bytesAvailable() / 4)
        return false;
    // An entry of a map or hash is a text and a variant, an element of a list only a variant, one
    // of a string list only a text.
    for (; count > 0; --count) {
        if (type != StreamedList && !skipText(stream))
            return false;
        if (type != StreamedStringList && !skipVariant(stream, depth + 1))
            return false;
    }
    return true;
}

std::optional<QVariant> streamedValue(QByteArray bytes, bool isDateTime) {
    QDataStream stream(&bytes, QIODevice::ReadOnly);
    stream.setVersion(isDateTime ? QDataStream::Qt_5_6 : QDataStream::Qt_4_0);
    // A "DateTime" must start with its type number 16 in four bytes, highest first. Other variants
    // have to pass the walk, which leaves the stream behind the value, hence the seek to 0.
    if (isDateTime ? !bytes.startsWith(QByteArray("\0\0\0\x10", 4)) : !skipVariant(stream))
        return {};
    stream.device()->seek(0);
    QVariant value;
    stream >> value;
    return stream.status() == QDataStream::Ok ? std::optional(value) : std::nullopt;
}

// No value means that the text can't be decoded. Text with an unknown type or a wrong count of
// numbers is no failure and stays as it is: "@home" remains "@home", while "@@home" loses one "@".
std::optional<QVariant> decodedText(const QString& text) {
    if (!text.startsWith('@'))
        return text;
    const int bracket = text.indexOf('(');
    if (bracket > 0 && text.endsWith(')')) {
        const QString type = text.mid(1, bracket - 1);
        const QString inner = text.mid(bracket + 1).chopped(1);
        if (type == "ByteArray")
            return inner.toLatin1();
        if (type == "String")
            return inner;
        if (type == "Variant" || type == "DateTime")
            return streamedValue(inner.toLatin1(), type == "DateTime");
        // A result that holds an invalid variant, unlike the empty one that reports a failure.
        if (type == "Invalid" && inner.isEmpty())
            return QVariant();
        if (type == "Rect" || type == "Size" || type == "Point") {
            QList<int> numbers; // as Qt finds them, also where brackets follow
            QString number;
            // For "@Size(3 4)" this sees "3 4)": the blank adds 3 and starts a new number, the
            // bracket adds 4. Letters give 0.
            for (const QChar character : text.mid(bracket + 1)) {
                if (character == ' ' || character == ')')
                    numbers << number.toInt();
                if (character == ' ')
                    number.clear();
                else if (character != ')')
                    number += character;
            }
            if (type == "Rect" && numbers.size() == 4)
                return QRect(numbers[0], numbers[1], numbers[2], numbers[3]);
            if (type == "Size" && numbers.size() == 2)
                return QSize(numbers[0], numbers[1]);
            if (type == "Point" && numbers.size() == 2)
                return QPoint(numbers[0], numbers[1]);
        }
    }
    return text.startsWith("@@") ? text.mid(1) : text;
}

QString withoutMark(const QString& text) {
    return text.startsWith(valueMark) ? text.mid(valueMark.size()) : text;
}

} // namespace

QByteArray IniValues::marked(const QByteArray& text) {
    return IniScanner(text).marked();
}

// Qt writes a text with a zero byte in it as "@String(...)".
QByteArray IniValues::unmarked(QByteArray text) {
    // The wrapper arose around a marked text, so its start and its closing bracket must both go:
    // "@String(\xfffe@@Variant(\0))" becomes "@Variant(\0)" again.
    const QByteArray wrapped = QByteArray("@String(") + valueMarkInText;
    for (int at = 0; (at = text.indexOf(wrapped, at)) >= 0;) {
        const bool isQuoted = at > 0 && text[at - 1] == '"';
        text.remove(at, wrapped.size());
        // Finds the end of the element: the closing quote, or else a comma or line end. An escaped
        // character is passed together with its backslash, so an escaped quote does not end it.
        while (at < text.size() &&
               (isQuoted ? text[at] != '"' : text[at] != ',' && text[at] != '\n'))
            at += text[at] == '\\' ? 2 : 1;
        text.remove(at - 1, 1);
    }
    // This has to come last, since the search above knows Qt's wrapper from an "@String(" of the
    // old text by the mark.
    return text.replace(valueMarkInText, "");
}

// Of a list with an element that isn't just a text, Qt makes a list of variants.
std::optional<QVariant> IniValues::decoded(const QVariant& markedValue) {
    if (markedValue.userType() == QMetaType::QString)
        return decodedText(withoutMark(markedValue.toString()));
    // Only texts and lists of texts can hold marks.
    if (markedValue.userType() != QMetaType::QStringList)
        return markedValue;
    QStringList texts;
    QVariantList values;
    bool isMixed = false;
    for (const QString& element : markedValue.toStringList()) {
        const QString text = withoutMark(element);
        const std::optional<QVariant> value = decodedText(text);
        // One element that can't be decoded drops the whole list.
        if (!value)
            return {};
        values << *value;
        texts << value->toString();
        // "a" and "@@b" give the texts "a" and "@b"; "a" and "@Point(1 2)" give variants. An
        // element such as "@home" also leads to variants, though it stays a text.
        isMixed |= text.startsWith('@') && !text.startsWith("@@");
    }
    return isMixed ? QVariant(values) : QVariant(texts);
}
