#pragma once

#include <QByteArray>

namespace Testing {

// JSON written with single quotes: "{'id':1}"_json. Raw strings with quotes in them make moc
// overlook the test's class.
inline QByteArray operator""_json(const char* text, std::size_t size) {
    return QByteArray(text, int(size)).replace('\'', '"');
}

} // namespace Testing
