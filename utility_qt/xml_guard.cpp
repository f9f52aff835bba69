#include "utility_qt/xml_guard.h"

#include <QHash>
#include <QRegularExpression>
#include <QTextCodec>

namespace XmlGuard {
namespace {

constexpr int deepestNesting = 512;
constexpr int mostAttributes = 1024; // of one element; Qt compares each with all others
constexpr qint64 mostExpandedCharacters = 1 << 24;
constexpr int longestReference = 16;
constexpr qint64 mostValues = 1'500'000; // elements and attributes; each takes some 300 bytes

// Returns the position behind the next `end`, or the end of the text.
int behind(const QString& xml, int from, QLatin1String end) {
    const int found = xml.indexOf(end, from);
    return found < 0 ? xml.size() : found + end.size();
}

// Returns the position behind the comment, CDATA section or instruction that starts at `from`, or
// `from` if none does.
int behindLiteral(const QString& xml, int from) {
    const QStringView rest = QStringView(xml).mid(from);
    return rest.startsWith(u"<!--")        ? behind(xml, from + 4, QLatin1String("-->"))
           : rest.startsWith(u"<![CDATA[") ? behind(xml, from, QLatin1String("]]>"))
           : rest.startsWith(u"<?")        ? behind(xml, from + 2, QLatin1String("?>"))
                                           : from;
}

// Returns the tag or declaration that starts at `from`. That of the document type ends where the
// declarations within it begin.
QStringView markupAt(const QString& xml, int from) {
    int at = from + 1;
    while (at < xml.size() && xml[at] != u'>' && xml[at] != u'<') {
        const bool isQuote = xml[at] == u'"' || xml[at] == u'\'';
        at = isQuote ? behind(xml, at + 1, QLatin1String(xml[at] == u'"' ? "\"" : "'")) : at + 1;
    }
    return QStringView(xml).mid(from, at - from);
}

// Returns how many attributes a tag has, or for how many a declaration has a value.
int quotedValues(QStringView markup) {
    int count = 0;
    QChar quote; // null outside of a value
    for (const QChar letter : markup) {
        if (!quote.isNull()) {
            quote = letter == quote ? QChar() : quote;
        } else if (letter == u'"' || letter == u'\'') {
            quote = letter;
            ++count;
        }
    }
    return count;
}

QStringView firstWord(QStringView text) {
    text = text.trimmed();
    const auto end =
        std::ranges::find_if(text, [](QChar letter) { return letter.isSpace() || letter == u'/'; });
    return text.left(end - text.begin());
}

// Character references below 100 could spell markup, and so could large ones, which Qt cuts to 16
// bits.
bool declaresPlainText(QStringView declaration) {
    static const QRegularExpression other(
        "[<%]|&(?!(amp|lt|gt|quot|apos|#[1-9]\\d{2,3}|#x[A-Fa-f][\\dA-Fa-f]{1,3});)");
    return !other.match(declaration.mid(1).toString()).hasMatch();
}

} // namespace

QString decoded(const QByteArray& bytes) {
    QTextCodec* codec = QTextCodec::codecForUtfText(bytes, nullptr);
    if (!codec &&
        (bytes.startsWith(QByteArray("<\0", 2)) || bytes.startsWith(QByteArray("\0<", 2))))
        codec = QTextCodec::codecForName(bytes[0] ? "UTF-16LE" : "UTF-16BE");
    if (!codec) {
        static const QRegularExpression declaration(
            R"(^\s*<\?xml[^>]*encoding\s*=\s*["']([\w.:-]+))");
        const QString name = declaration.match(QString::fromLatin1(bytes.left(200))).captured(1);
        if (!name.startsWith("UTF", Qt::CaseInsensitive))
            codec = QTextCodec::codecForName(name.toLatin1());
    }
    return codec ? codec->toUnicode(bytes) : QString::fromUtf8(bytes);
}

QString withWideCharacters(const QString& xml) {
    QString result;
    int copied = 0;
    for (int at = xml.contains("&#") ? 0 : xml.size(); at < xml.size(); ++at) {
        if (xml[at] == u'<') {
            at = std::max(behindLiteral(xml, at) - 1, at);
        } else if (xml[at] == u'&') {
            const QString reference = xml.mid(at, longestReference).section(u';', 0, 0);
            const bool isHex = reference.startsWith("&#x");
            const int digits = isHex ? 3 : 2;
            bool isNumber = false;
            const uint code = reference.midRef(digits).toUInt(&isNumber, isHex ? 16 : 10);
            const int end = at + reference.size();
            if (!isNumber || !reference.startsWith("&#") || end == xml.size() || xml[end] != u';' ||
                code <= 0xFFFF || code > QChar::LastValidCodePoint)
                continue;
            result += xml.midRef(copied, at - copied) + QString::fromUcs4(&code, 1);
            at = end;
            copied = end + 1;
        }
    }
    return copied == 0 ? xml : result + xml.midRef(copied);
}

QString dangerIn(const QString& xml) {
    int depth = 0;
    qint64 values = 0;
    qint64 longestEntity = 0;
    QHash<QStringView, int> declared; // the attributes that each element of a name gets
    for (int at = xml.indexOf(u'<'); at >= 0; at = xml.indexOf(u'<', at)) {
        if (const int next = behindLiteral(xml, at); next > at) {
            at = next;
        } else {
            const QStringView markup = markupAt(xml, at);
            at += markup.size();
            if (markup.startsWith(u"<!ENTITY")) {
                if (!declaresPlainText(markup))
                    return "An entity holds markup or other entities";
                longestEntity = std::max<qint64>(longestEntity, markup.size());
            } else if (markup.startsWith(u"<!")) {
                if (const QLatin1String list("<!ATTLIST"); markup.startsWith(list))
                    declared[firstWord(markup.mid(list.size()))] += quotedValues(markup);
                if (std::ranges::count(markup, u'(') > deepestNesting)
                    return "A declaration is nested too deeply";
            } else if (markup.startsWith(u"</")) {
                depth = std::max(depth - 1, 0);
            } else {
                const auto signs = std::ranges::count(markup, u'=');
                const int added = declared.isEmpty() ? 0 : declared.value(firstWord(markup.mid(1)));
                values += 1 + signs + added;
                if (values > mostValues)
                    return "It has more elements than the memory should hold";
                if (signs + added > mostAttributes && quotedValues(markup) + added > mostAttributes)
                    return "An element has too many attributes";
                if (!markup.endsWith(u'/') && ++depth > deepestNesting)
                    return "Elements are nested too deeply";
            }
        }
    }
    if (longestEntity > 0 && longestEntity * xml.count(u'&') > mostExpandedCharacters)
        return "Entities expand to too much text";
    return {};
}

} // namespace XmlGuard
