#pragma once

#include <QImage>

namespace VorlRuntimeQt {

// A picture in a corner of the view, over the map.
struct Logo_info {
    enum class Corner { bottom_left = 0, bottom_right = 1, top_left = 2, top_right = 3 };

    // The logo's place in a view of that size, both in item pixels.
    QRect rect_in(const QSize& view) const {
        const QSize size(static_cast<int>(image.width() / image.devicePixelRatio()),
                         static_cast<int>(image.height() / image.devicePixelRatio()));
        const bool right = corner == Corner::bottom_right || corner == Corner::top_right;
        const bool bottom = corner == Corner::bottom_left || corner == Corner::bottom_right;
        return {QPoint(right ? view.width() - size.width() : 0,
                       bottom ? view.height() - size.height() : 0),
                size};
    }

    QImage image;
    Corner corner = Corner::bottom_right;
};

} // namespace VorlRuntimeQt
