#include "framework/zip/entry_name.h"

#include <QTextCodec>
#include <QtEndian>

#include <zlib.h>

#include <algorithm>

namespace {

constexpr char formatsOwnPage[] = "IBM437";

bool isAscii(const QByteArray& bytes) {
    return std::all_of(bytes.begin(), bytes.end(), [](char byte) { return uchar(byte) < 0x80; });
}

// The name in UTF-8 that some programs put beside the old one. It counts while that has the
// checksum noted with it: others may have renamed the entry since. Null without one.
QString nameInExtraField(const QByteArray& field, const QByteArray& bytes) {
    constexpr quint16 unicodePath = 0x7075;
    constexpr int headSize = 4, noteSize = 5; // the kind and the size; a version and the checksum
    for (int at = 0; at + headSize <= field.size();) {
        const auto kind = qFromLittleEndian<quint16>(field.constData() + at);
        const int size = qFromLittleEndian<quint16>(field.constData() + at + 2);
        const QByteArray data = field.mid(at + headSize, size);
        at += headSize + size;
        if (kind != unicodePath || data.size() != size || size <= noteSize || data[0] != 1)
            continue;
        const auto* const old = reinterpret_cast<const Bytef*>(bytes.constData());
        if (qFromLittleEndian<quint32>(data.constData() + 1) == crc32(0, old, uInt(bytes.size())))
            return QString::fromUtf8(data.mid(noteSize));
    }
    return {};
}

// What programs on Windows write in a system of this language.
QByteArray pageOf(const QLocale& system) {
    switch (system.language()) {
    case QLocale::Japanese:
        return "Shift_JIS";
    case QLocale::Korean:
        return "windows-949";
    case QLocale::Chinese:
        return system.script() == QLocale::TraditionalHanScript ? "Big5" : "GBK";
    case QLocale::Russian:
    case QLocale::Ukrainian:
    case QLocale::Belarusian:
    case QLocale::Bulgarian:
        return "IBM866";
    case QLocale::Polish:
    case QLocale::Czech:
    case QLocale::Slovak:
    case QLocale::Hungarian:
    case QLocale::Slovenian:
    case QLocale::Croatian:
    case QLocale::Romanian:
        return "IBM852";
    case QLocale::Portuguese:
    case QLocale::Spanish:
    case QLocale::Catalan:
    case QLocale::Galician:
    case QLocale::Basque:
    case QLocale::French:
    case QLocale::Italian:
    case QLocale::German:
    case QLocale::Dutch:
    case QLocale::Danish:
    case QLocale::Swedish:
    case QLocale::NorwegianBokmal:
    case QLocale::NorwegianNynorsk:
    case QLocale::Finnish:
    case QLocale::Icelandic:
    case QLocale::Irish:
        return "IBM850";
    case QLocale::Turkish:
    case QLocale::Azerbaijani:
        return "IBM857";
    case QLocale::Estonian:
    case QLocale::Latvian:
    case QLocale::Lithuanian:
        return "IBM775";
    case QLocale::Hebrew:
        return "IBM862";
    default:
        return formatsOwnPage;
    }
}

// Null if the bytes are no text in that code page.
QString textIn(const QByteArray& page, const QByteArray& bytes) {
    const QTextCodec* const codec = QTextCodec::codecForName(page);
    const QString text = codec ? codec->toUnicode(bytes) : QString();
    return codec && codec->fromUnicode(text) == bytes ? text : QString();
}

QString textInFormatsOwnPage(const QByteArray& bytes) {
    static const QString upperHalf =
        QStringLiteral(u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»"
                       u"░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀"
                       u"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0");
    QString decoded = QString::fromLatin1(bytes);
    for (QChar& letter : decoded)
        if (letter >= QChar(0x80))
            letter = upperHalf[letter.unicode() - 0x80];
    return decoded;
}

// Some programs write '\\' between folders. In a text with a character for each byte, one behind a
// character of the upper half may really be the second byte of a Japanese or Chinese one.
QString withPlainJoints(QString text, bool isByteForByte) {
    for (int i = 0; i < text.size(); ++i)
        if (text[i] == '\\' && !(isByteForByte && i > 0 && text[i - 1] >= QChar(0x80)))
            text[i] = '/';
    return text;
}

} // namespace

EntryName readEntryName(const QByteArray& bytes, const QByteArray& extraField, bool isMarkedUtf8,
                        const QLocale& system) {
    if (!isMarkedUtf8)
        if (const QString name = nameInExtraField(extraField, bytes); !name.isEmpty())
            return {withPlainJoints(name, false), {}};
    // Names without a mark are mostly UTF-8, too. Of the others, two could become the same name.
    QTextCodec::ConverterState state; // counts no invalid ones where a long name is cut
    if (!isAscii(bytes))
        QTextCodec::codecForName("UTF-8")->toUnicode(bytes, bytes.size(), &state);
    if (isMarkedUtf8 || state.invalidChars == 0)
        return {withPlainJoints(QString::fromUtf8(bytes), false), {}};

    const QByteArray page = pageOf(system);
    const QString text = page == formatsOwnPage ? QString() : textIn(page, bytes);
    if (text.isEmpty())
        return {withPlainJoints(textInFormatsOwnPage(bytes), true), formatsOwnPage};
    return {withPlainJoints(text, page.startsWith("IBM")), page};
}
