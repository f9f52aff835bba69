#pragma once

#include <QVariant>

// The values in the text of Qt's INI files, decoded with care.
//
// Qt decodes the bytes in "@Variant(...)" as soon as it reads a section, and believes every count
// in them: sixty bytes take all memory. So it gets the text with a mark before each value that
// begins with "@", and gives back the text behind it.
namespace IniValues {

QByteArray marked(const QByteArray& text);
QByteArray unmarked(QByteArray text);

// What Qt would make of the value if it were not marked. A text that can't be decoded, or is of a
// type that no app stores, becomes one that `encoded` turns back into what it was, and that is
// neither null nor convertible to anything.
QVariant decoded(const QVariant& markedValue);
QVariant encoded(const QVariant& value);

// Also of a list with such an element.
bool isUndecoded(const QVariant& value);

} // namespace IniValues
