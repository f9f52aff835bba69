#pragma once

#include <QVariant>

#include <optional>

// The values in the text of Qt's INI files, decoded with care.
//
// Qt decodes the bytes in "@Variant(...)" as soon as it reads a section, and believes every count
// in them: sixty bytes take all memory. So it gets the text with a mark before each value that
// begins with "@", and gives back the text behind it.
namespace IniValues {

QByteArray marked(const QByteArray& text);
QByteArray unmarked(QByteArray text);

// What Qt would make of the value if it were not marked. None of a text that can't be decoded, or
// is of a type that no app stores. Written as it is, the marked value becomes the text that it was.
std::optional<QVariant> decoded(const QVariant& markedValue);

} // namespace IniValues
