#pragma once

#include <QString>

// Qt's XML readers recurse once for each level of a document and expand entities without a limit,
// so a few hundred bytes can freeze or end the process. Every document from outside passes this
// guard first.
namespace XmlGuard {

// Decodes a document by its byte-order mark or its declaration. Give the reader this text and not
// the bytes, so that it reads what the guard has seen.
QString decoded(const QByteArray& bytes);

// Writes out the character references beyond U+FFFF, such as those of emoji, which Qt's DOM reader
// cuts to 16 bits. Give the result to the guard as well.
QString withWideCharacters(const QString& xml);

// Says why the document must not be read, or returns an empty text. It may have a document type,
// whose entities stand for plain text. Whether it is well-formed is left to the reader.
QString dangerIn(const QString& xml);

} // namespace XmlGuard
