#pragma once

#include <QImage>

namespace VorlRuntimeQt {

struct Screen_density {
    // The defaults where there is no screen.
    static Screen_density of_primary_screen();

    int dpi = 96;    // device pixels per inch
    float ratio = 1; // device pixels per item pixel

    // What maps are drawn with. At each ratio an inch has as many item pixels, or texts would
    // differ by a hair in their size on the map, and so would the names that have room there.
    float exact_dpi = 96;
};

// One of the runtime's own pictures, :/images/res/[<folder>/]<name>-<density>.<extension>, in the
// density that suits the screen: "medium" from 155 dpi on and "large" from 330, or from twice those
// for one whose every density has twice the pixels that it needs (`high_resolution`). A medium one
// stands in for a missing large one; else null.
QImage image_from_resource(const QString& name, const QString& extension, const QString& folder,
                           bool high_resolution,
                           Screen_density screen = Screen_density::of_primary_screen());

} // namespace VorlRuntimeQt
