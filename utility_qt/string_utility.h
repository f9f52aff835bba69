#pragma once

#include <QJSValue>
#include <QString>

#include <optional>

// Text to bytes and back. Reading stops at the first zero character. An encoding that is none of
// TextEncoding's draws a warning; it decodes as UTF-8 and encodes to nothing.
class StringUtility {
public:
    // UTF-16 is written in the machine's byte order without a mark; a mark is honoured when read.
    enum TextEncoding { Utf8, Latin1, Local8Bit, Utf16 };

    // UTF-8. Null for a missing or an empty file.
    static QString readFile(const QString& path);
    // UTF-8. Leaves the old file or the new.
    static bool writeFile(const QString& path, const QString& text);

    static QString toString(const QByteArray& bytes, int encoding);
    static QByteArray toStringData(const QString& text, int encoding);
    // What people type or paste, without the characters that have no look of their own, such as
    // direction marks and soft hyphens. The joiners that spell Persian and Indian words stay.
    static QString withoutInvisible(const QString& text);
    // The decimal digits of all scripts as those from 0 to 9, the Arabic decimal point as one, and
    // the wide letters and signs of East Asian keyboards as those of ASCII.
    static QString withPlainCharacters(const QString& text);
    static QString plainInput(const QString& text) {
        return withPlainCharacters(withoutInvisible(text));
    }

    // Whether a text from outside is an id, such as a portal's item has: one fit for an address and
    // for the name of a file or a folder.
    static bool isPlainId(const QString& text);

    // What a script gives as a text; a null one for undefined and null. Nothing, with a warning,
    // for a function, and for an object that could only tell its kind, "[object Object]".
    static std::optional<QString> givenText(const QJSValue& value);

    // A script's string in the encoding, or the bytes it holds (an ArrayBuffer or a view of one).
    // Null, with a warning, for any other value.
    static QByteArray toValueData(const QJSValue& value, int encoding);
};
