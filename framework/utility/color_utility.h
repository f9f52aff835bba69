#pragma once

#include <QColor>

class ColorUtility {
public:
    // Black or white, whichever reads better on `color`, with `tint` (if valid) laid over it.
    static QColor contrastColor(const QColor& color, const QColor& tint = {});
    // `alpha` from 0 to 1.
    static QColor alphaColor(QColor color, double alpha);
    // One of the named colours, neither black nor white.
    static QColor randomColor();
};
