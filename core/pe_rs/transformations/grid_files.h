#pragma once

// What the readers and writers of grid files share.

#include "core/pe_rs/geodesy/gcs_extent.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <string_view>

namespace Pe_grids {

struct File_closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, File_closer>;

// 0 when it cannot be told.
std::int64_t file_size(std::FILE* file);

// Whether all `size` bytes could be read. It leaves the stream's position alone, so any number of
// threads may read one file without a lock.
bool read_at(std::FILE* file, std::int64_t offset, void* bytes, std::size_t size);

bool write_all(std::FILE* file, std::string_view bytes);

// fprintf with '.' as the decimal point, whatever the locale.
[[gnu::format(printf, 2, 3)]] int print(std::FILE* file, const char* format, ...);

// Resizes a container, unless there is no memory.
template <class Container>
[[nodiscard]] bool try_resize(Container& container, std::int64_t size) {
    try {
        container.resize(static_cast<std::size_t>(size));
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// `value` with its bytes reversed, if `swap`.
template <class Number>
Number swapped_if(bool swap, Number value) {
    if (!swap)
        return value;
    auto bytes = std::bit_cast<std::array<char, sizeof value>>(value);
    std::reverse(bytes.begin(), bytes.end());
    return std::bit_cast<Number>(bytes);
}

template <class Number>
void append_number(std::string& bytes, bool swap, Number value) {
    const auto raw = std::bit_cast<std::array<char, sizeof value>>(swapped_if(swap, value));
    bytes.append(raw.data(), raw.size());
}

// `x` truncated, and limited to what an int holds with room to spare; 0 for NaN.
inline int bounded_int(double x) {
    return x == x ? static_cast<int>(std::clamp(x, -2e9, 2e9)) : 0;
}

// Degrees east of Greenwich and north; longitudes ascend, and may pass ±180°.
struct Box {
    double west, south, east, north;
};

// Whether a grid has an area, positive spacings and at least `least` nodes each way.
bool is_sound_grid(const Box& box, double lon_step, double lat_step, int columns, int rows,
                   int least = 2);

// The part of `grid` that an area of interest needs, with longitudes compared modulo 360°; none
// when they don't overlap. Without an area, or with an empty one, that is all of it.
std::optional<Box> needed_part(const Box& grid, const pe_gcs_extent_t* area);

// The numbers of whole cells on each side of a grid that lie outside a part of it.
struct Cuts {
    int west, south, east, north;
};
Cuts cells_outside(const Box& grid, const Box& part, double lon_step, double lat_step);

} // namespace Pe_grids
