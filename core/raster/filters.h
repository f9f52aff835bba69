#pragma once

#include "core/raster/bitmap.h"

// Filters that replace every byte of a bitmap from its neighbours in the same channel. They return
// false for an empty bitmap, a negative radius, and when there is no room for the bitmap with a
// margin of the radius; the pixels are then unchanged or filtered along x only.
namespace Vorl_runtimecore::Raster {

// What lies beyond a bitmap's border.
enum class Edge { transparent, wrap };

// The maximum of the pixels at most that many columns and rows away.
[[nodiscard]] bool dilate(Bitmap& bitmap, int radius_x, int radius_y,
                          Edge edge = Edge::transparent);

// Their mean, along x and then along y, rounded down each time.
[[nodiscard]] bool box_blur(Bitmap& bitmap, int radius_x, int radius_y,
                            Edge edge = Edge::transparent);

// A Gaussian blur with a standard deviation of `sigma` pixels.
[[nodiscard]] bool blur(Bitmap& bitmap, double sigma, Edge edge = Edge::transparent);

} // namespace Vorl_runtimecore::Raster
