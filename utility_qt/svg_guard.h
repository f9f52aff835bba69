#pragma once

#include <QSize>
#include <QStringList>

// Qt draws whatever an SVG asks for, however long that takes: a line of 35 KB that crosses itself
// again and again holds it for seconds. These look at an SVG that has passed the XmlGuard.
namespace SvgGuard {

struct Contents {
    QStringList pictures; // their sources
    // Whether elements repeat each other too often or in too long a chain, which could end the
    // process, or meet too many style rules. Qt couldn't even load it in a reasonable time.
    bool isTangled = false;
};
Contents contentsOf(const QByteArray& svg);

// Most of the work is that Qt notes each pixel that an outline passes, and walks along the row's
// notes to find its place. Each such step takes some nanoseconds.
constexpr double mostSteps = 1.5e8;

struct Drawing {
    QSize size;
    double steps = 0; // grow with the square of the drawing's scale
};
// Loads it, and so the pictures within.
Drawing measure(const QByteArray& svg);

} // namespace SvgGuard
