/*
 * Derives colours by calculation or by chance and keeps no state between calls.
 */
#include "framework/utility/color_utility.h"

#include <QRandomGenerator>

QColor ColorUtility::contrastColor(const QColor& color, const QColor& tint) {
    // The grey value weighs green most and blue least: pure blue has 39 and gets white.
    const QColor contrast = qGray(color.rgb()) <= 128 ? Qt::white : Qt::black;
    if (!tint.isValid() || tint.alpha() == 0)
        return contrast;
    if (tint.alpha() == 255)
        return tint;
    const auto blend = [&](double channel) {
        // Black and white have equal channels, so red stands for all three. An alpha of 128 over
        // white turns a channel of 0 into 127.
        return std::lerp(contrast.redF(), channel, tint.alphaF());
    };
    return QColor::fromRgbF(blend(tint.redF()), blend(tint.greenF()), blend(tint.blueF()));
}

QColor ColorUtility::alphaColor(QColor color, double alpha) {
    color.setAlphaF(alpha);
    return color;
}

QColor ColorUtility::randomColor() {
    const QStringList names = QColor::colorNames();
    for (;;) {
        const QColor color(names[QRandomGenerator::global()->bounded(names.size())]);
        if (color != Qt::black && color != Qt::white)
            return color;
    }
}
