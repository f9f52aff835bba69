#pragma once

#include <QString>

namespace NetworkUtility {

// A text from a server that people read, such as an address, a direction or why something failed,
// as far as anybody would read it. The time to lay out a word grows with the square of its length,
// so a label with a very long one would hold up the app.
inline QString readableText(const QString& text) {
    constexpr int most = 4000;
    if (text.size() <= most)
        return text;
    return text.left(text.at(most - 1).isHighSurrogate() ? most - 1 : most) + QChar(0x2026);
}

} // namespace NetworkUtility
