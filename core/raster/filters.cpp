/*
 * Replaces the bytes of a bitmap by the maximum, the mean or a weighted sum of their neighbours,
 * first along x and then along y. For each axis, filter_both_axes lets pad make a larger copy with
 * the border filled in, and hands it to a pass that writes its results into the bitmap. The second
 * axis therefore works on the results of the first. A pass finds its neighbours through the step
 * and size in Windows and need not know which axis it serves.
 */
#include "core/raster/filters.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace Vorl_runtimecore::Raster {

namespace {

// A copy of a bitmap with a margin along one axis. The window of byte i of the original's row y is
// then `size` bytes, `step` apart, from byte i of the copy's row y on. That holds for either axis,
// and makes every loop below one over consecutive bytes.
struct Windows {
    std::size_t start_of_row(int y) const { return y * padded.row_bytes(); }

    Bitmap padded;
    std::size_t step = 0;
    std::size_t size = 0;
};

// One of the two radii is 0.
bool pad(const Bitmap& bitmap, int radius_x, int radius_y, Edge edge, Windows& windows) {
    Bitmap& padded = windows.padded;
    if (!padded.allocate(bitmap.width() + 2 * radius_x, bitmap.height() + 2 * radius_y,
                         bitmap.format()))
        return false;
    if (edge == Edge::transparent) {
        padded.copy_from(bitmap, radius_x, radius_y);
    } else {
        // One copy must begin exactly where the margin ends. With a radius of 3 and a period of 5,
        // copies start at -2, 3 and 8.
        const auto first = [](int radius, int period) { return radius % period - period; };
        for (int y = first(radius_y, bitmap.height()); y < padded.height(); y += bitmap.height())
            for (int x = first(radius_x, bitmap.width()); x < padded.width(); x += bitmap.width())
                padded.copy_from(bitmap, x, y);
    }
    windows.step = radius_x > 0 ? padded.bytes_per_pixel() : padded.row_bytes();
    windows.size = 2 * (radius_x + radius_y) + 1;
    return true;
}

template <class Pass>
bool filter_both_axes(Bitmap& bitmap, int radius_x, int radius_y, Edge edge, Pass pass) {
    if (bitmap.is_empty() || std::min(radius_x, radius_y) < 0 ||
        std::max(radius_x, radius_y) > Bitmap::max_side)
        return false;
    for (const auto& [x, y] : {std::pair(radius_x, 0), std::pair(0, radius_y)}) {
        // A window of one pixel would change nothing, so the padded copy is spared.
        if (x + y == 0)
            continue;
        // A fresh copy for each axis lets a pass overwrite the bitmap while it reads, and even use
        // up the copy, as take_maxima does.
        Windows windows;
        if (!pad(bitmap, x, y, edge, windows))
            return false;
        pass(windows, bitmap);
    }
    return true;
}

// Doubles the reach of every byte's maximum until it spans the window.
void take_maxima(Windows& windows, Bitmap& target) {
    const std::span<std::uint8_t> bytes = windows.padded.bytes();
    for (std::size_t reach = 1; reach < windows.size;) {
        // A window of 7 goes through reaches of 1, 2, 4 and 7. As i rises, bytes[i + distance]
        // still holds its value from the round before.
        const std::size_t more = std::min(reach, windows.size - reach);
        const std::size_t distance = more * windows.step;
        for (std::size_t i = 0; i + distance < bytes.size(); ++i)
            bytes[i] = std::max(bytes[i], bytes[i + distance]);
        reach += more;
    }
    // Bytes whose reach ran past the end of a row or of the copy hold no proper maximum, but they
    // lie outside the part that is taken here.
    target.copy_from(windows.padded, 0, 0);
}

// A window's sum is the difference of two running totals, even after these have overflowed.
void take_means(const Windows& windows, Bitmap& target) {
    const std::span<const std::uint8_t> bytes = windows.padded.bytes();
    std::vector<std::uint32_t> totals(bytes.size() + windows.step);
    // Totals advance by `step` and so stay within one channel or column. For bytes 10, 20, 30 and
    // a step of 1 they are 0, 10, 30, 60; the window of three sums to 60 - 0, and its mean is 20.
    for (std::size_t i = 0; i < bytes.size(); ++i)
        totals[i + windows.step] = totals[i] + bytes[i];

    const std::size_t row_bytes = target.row_bytes();
    const auto size = std::uint32_t(windows.size);
    for (int y = 0; y < target.height(); ++y) {
        const std::uint32_t* before = &totals[windows.start_of_row(y)];
        const std::uint32_t* after = before + size * windows.step;
        std::uint8_t* row = &target.bytes()[y * row_bytes];
        for (std::size_t i = 0; i < row_bytes; ++i)
            row[i] = std::uint8_t((after[i] - before[i]) / size);
    }
}

// Needs one weight for each place in the window, with a total of 1; a larger total could push a
// sum beyond what a byte holds.
void take_weighted_sums(const Windows& windows, std::span<const float> weights, Bitmap& target) {
    const std::size_t row_bytes = target.row_bytes();
    std::vector<float> sums(row_bytes);
    for (int y = 0; y < target.height(); ++y) {
        // Starting from a half makes the final conversion, which truncates, round to the nearest.
        std::ranges::fill(sums, 0.5f);
        std::size_t start = windows.start_of_row(y);
        for (const float weight : weights) {
            const std::uint8_t* source = &windows.padded.bytes()[start];
            float* sum = sums.data();
            for (std::size_t i = 0; i < row_bytes; ++i)
                sum[i] += weight * source[i];
            start += windows.step;
        }
        std::ranges::transform(sums, &target.bytes()[y * row_bytes],
                               [](float sum) { return std::uint8_t(sum); });
    }
}

} // namespace

// A radius as large as the bitmap already reaches every column or row, so more would cost memory
// without changing the result. Negative radii pass through the minimum and are refused later.
bool dilate(Bitmap& bitmap, int radius_x, int radius_y, Edge edge) {
    return filter_both_axes(bitmap, std::min(radius_x, bitmap.width()),
                            std::min(radius_y, bitmap.height()), edge, take_maxima);
}

bool box_blur(Bitmap& bitmap, int radius_x, int radius_y, Edge edge) {
    return filter_both_axes(bitmap, radius_x, radius_y, edge, take_means);
}

bool blur(Bitmap& bitmap, double sigma, Edge edge) {
    // Written as a negation so that NaN is refused, too.
    if (!(sigma >= 0 && sigma <= Bitmap::max_side))
        return false;
    // At three deviations a weight is about a hundredth of the middle one. A sigma of 1.5 gives a
    // radius of 5 and 11 weights.
    const int radius = int(std::ceil(3 * sigma));
    std::vector<float> weights;
    // For a sigma of 0 the middle weight stands alone, and testing i first avoids dividing 0 by 0.
    for (int i = -radius; i <= radius; ++i)
        weights.push_back(i == 0 ? 1.0f : float(std::exp(-0.5 * (i / sigma) * (i / sigma))));
    // Weights that total 1 leave an evenly coloured area as it was.
    const double total = std::accumulate(weights.begin(), weights.end(), 0.0);
    for (float& weight : weights)
        weight = float(weight / total);
    return filter_both_axes(bitmap, radius, radius, edge, [&](Windows& windows, Bitmap& target) {
        take_weighted_sums(windows, weights, target);
    });
}

} // namespace Vorl_runtimecore::Raster
