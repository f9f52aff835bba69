#pragma once

#include "runtime_qt/map/layers/layer.h"

#include <QUrl>

namespace VorlRuntimeQt {
class TimeExtent;
}

namespace Testing {

// A tiled layer in Web Mercator that reaches 2048 m from the origin, with levels of 16 down to 1 m
// a pixel: red in the north-west, green in the north-east, blue and yellow below them. With a URL
// it first reads a description from there.
class QuadrantLayer : public VorlRuntimeQt::Layer {
public:
    explicit QuadrantLayer(const QUrl& service = {}, int wkid = 3857);

    // How many answers to its requests it has been given.
    int replyCount() const;

    // What its map has told it last.
    VorlRuntimeQt::TimeExtent* mapTimeInterval() const;
};

} // namespace Testing
