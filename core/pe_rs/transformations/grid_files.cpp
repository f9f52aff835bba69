/*
 * Helpers for reading, writing and clipping grid files. Reads go to a given offset and either
 * deliver all bytes or fail. For clipping, needed_part intersects a grid with an area of interest
 * in degrees, and cells_outside turns the result into whole cells to drop on each side.
 */
#include "core/pe_rs/transformations/grid_files.h"

#include "core/pe_rs/geodesy/angles.h"

#include <cerrno>
#include <cstdarg>
#include <locale.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Pe_grids {

std::int64_t file_size(std::FILE* file) {
    struct stat status;
    return file && fstat(fileno(file), &status) == 0 ? status.st_size : 0;
}

bool read_at(std::FILE* file, std::int64_t offset, void* bytes, std::size_t size) {
    if (!file)
        return false;
    // One pread may deliver less than asked for, so the loop goes on from there. An interrupted
    // call is repeated; the end of the file is a failure, with the buffer perhaps partly filled.
    for (std::size_t done = 0; done < size;) {
        const ssize_t count =
            pread(fileno(file), static_cast<char*>(bytes) + done, size - done, offset + done);
        if (count > 0)
            done += count;
        else if (count == 0 || errno != EINTR)
            return false;
    }
    return true;
}

// Flushing makes a failure to write buffered bytes show up here.
bool write_all(std::FILE* file, std::string_view bytes) {
    return file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() &&
           std::fflush(file) == 0;
}

int print(std::FILE* file, const char* format, ...) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", locale_t{});
    // uselocale affects only the calling thread, whose own locale is put back below.
    const locale_t own = uselocale(plain);
    std::va_list arguments;
    va_start(arguments, format);
    const int length = std::vfprintf(file, format, arguments);
    va_end(arguments);
    uselocale(own);
    return length;
}

bool is_sound_grid(const Box& box, double lon_step, double lat_step, int columns, int rows,
                   int least) {
    // NaN fails the comparison, so it is refused along with infinity.
    const auto positive = [](double x) { return x > 0 && std::isfinite(x); };
    return positive(lon_step) && positive(lat_step) && positive(box.east - box.west) &&
           positive(box.north - box.south) && columns >= least && rows >= least;
}

std::optional<Box> needed_part(const Box& grid, const pe_gcs_extent_t* area) {
    if (pe_gcs_extent_is_empty(area))
        return grid;
    const double degrees = area->factor / PE_RADIANS_PER_DEGREE;
    Box part{PE_INFINITY, std::max(grid.south, area->slat * degrees), -PE_INFINITY,
             std::min(grid.north, area->nlat * degrees)};
    const double west = area->llon * degrees + area->primem;
    // An area from 170 to -170 crosses the 180° meridian and becomes 170 to 190.
    const double east = area->rlon * degrees + area->primem + (area->rlon < area->llon ? 360 : 0);
    // An area from -175 to -165 meets a grid from 180 to 200 after one turn, as 185 to 195. If
    // several turns meet the grid, the part spans them all.
    for (const double turn : {-720, -360, 0, 360, 720}) {
        if (west + turn < grid.east && grid.west < east + turn) {
            part.west = std::min(part.west, std::max(grid.west, west + turn));
            part.east = std::max(part.east, std::min(grid.east, east + turn));
        }
    }
    return part.west < part.east && part.south < part.north ? std::optional(part) : std::nullopt;
}

Cuts cells_outside(const Box& grid, const Box& part, double lon_step, double lat_step) {
    // Truncating keeps cells that are partly needed: a gap of 2.7 steps cuts 2.
    const auto cells = [](double gap, double step) { return std::max(0, bounded_int(gap / step)); };
    return {cells(part.west - grid.west, lon_step), cells(part.south - grid.south, lat_step),
            cells(grid.east - part.east, lon_step), cells(grid.north - part.north, lat_step)};
}

} // namespace Pe_grids
