// Geohashes: a cell's column and row, their bits interleaved from the column's highest on and
// written five to a character.

#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// A character's place here is its five-bit value. Capitals are absent, so "N" and "S" can mark the
// poles without being mistaken for cells.
constexpr std::string_view geohash_alphabet = "0123456789bcdefghjkmnpqrstuvwxyz";
constexpr int longest_geohash_read = 20;
constexpr int longest_geohash_written = 25; // 63 bits of longitude

bool is_pole_marker(std::string_view text) {
    return text.starts_with('N') || text.starts_with('S');
}

// Which of 2^bits equal parts of [-reach, reach] holds the value. Halving keeps the edges exact.
std::uint64_t geohash_index(double value, double reach, int bits) {
    std::uint64_t index = 0;
    for (double low = -reach, high = reach; bits > 0; --bits) {
        const double middle = (low + high) / 2;
        index = index * 2 + (value >= middle);
        (value >= middle ? low : high) = middle;
    }
    return index;
}

// Undoes geohash_index from the highest bit down: part 6 of 3 bits and reach 90 narrows to [0,
// 90], [45, 90] and [45, 67.5]. No bits leave the whole range.
Envelope_1D geohash_interval(std::uint64_t index, double reach, int bits) {
    Envelope_1D part{-reach, reach};
    while (bits-- > 0)
        ((index >> bits) & 1 ? part.vmin : part.vmax) = part.get_center();
    return part;
}

struct Geohash_cell {
    int length = 0; // in characters
    std::uint64_t column = 0;
    std::uint64_t row = 0;

    // Longitude comes first, so an odd length gives it the extra bit: 5 characters are 25 bits, 13
    // for the column and 12 for the row.
    int column_bits() const { return (5 * length + 1) / 2; }
    int row_bits() const { return 5 * length / 2; }
    std::uint64_t last_column() const { return (std::uint64_t{1} << column_bits()) - 1; }
    std::uint64_t last_row() const { return (std::uint64_t{1} << row_bits()) - 1; }

    // Longitudes wrap and latitudes do not: 190 becomes -170, while a latitude above 90 falls into
    // the top row. Exactly 180 is kept and belongs to the last column, not the first.
    static Geohash_cell at(Point_2D degrees, int length) {
        if (std::abs(degrees.x) > 180) {
            degrees.x = std::fmod(degrees.x, 360);
            if (std::abs(degrees.x) > 180)
                degrees.x -= std::copysign(360, degrees.x);
        }
        Geohash_cell cell{length};
        cell.column = geohash_index(degrees.x, 180, cell.column_bits());
        cell.row = geohash_index(degrees.y, 90, cell.row_bits());
        return cell;
    }

    static Geohash_cell decode(std::string_view text) {
        if (text.size() > longest_geohash_read)
            throw_invalid_argument_exception("geohash is too long");
        Geohash_cell cell{static_cast<int>(text.size())};
        if (text == "S" || text.starts_with('N'))
            return cell;
        // Even bits go to the column and odd ones to the row. For "s", digit 24 or binary 11000,
        // the column gets 100 and the row 10: column 4 of 8 and row 2 of 4, from 0 to 45 degrees
        // both ways.
        for (int bit = 0; bit < 5 * cell.length; ++bit) {
            const std::size_t digit = geohash_alphabet.find(text[bit / 5]);
            if (digit == std::string_view::npos)
                throw_invalid_argument_exception("bad geohash");
            std::uint64_t& index = bit % 2 == 0 ? cell.column : cell.row;
            index = index * 2 + ((digit >> (4 - bit % 5)) & 1);
        }
        return cell;
    }

    std::string encode() const {
        std::string text;
        std::size_t digit = 0;
        for (int bit = 0; bit < 5 * length; ++bit) {
            const std::uint64_t rest = bit % 2 == 0 ? column >> (column_bits() - 1 - bit / 2)
                                                    : row >> (row_bits() - 1 - bit / 2);
            digit = digit * 2 + (rest & 1);
            if (bit % 5 == 4)
                text += geohash_alphabet[std::exchange(digit, 0)];
        }
        return text;
    }

    // In degrees.
    Envelope_2D get_box() const {
        const Envelope_1D x = geohash_interval(column, 180, column_bits());
        const Envelope_1D y = geohash_interval(row, 90, row_bits());
        return {x.vmin, y.vmin, x.vmax, y.vmax};
    }

    // Steps of -1, 0 or 1.
    std::string neighbour(int dx, int dy) const {
        if (dy < 0 && row == 0)
            return "S";
        if (dy > 0 && row == last_row())
            return "N";
        // The mask wraps the columns: at length 1, east of column 7 is 8 & 7 = 0, and west of
        // column 0 is 7. Rows need no mask, as steps past the poles have returned a marker above.
        return Geohash_cell{length, (column + dx) & last_column(), row + dy}.encode();
    }
};

double geohash_units_per_degree(const Spatial_reference& reference) {
    return Spatial_reference_impl::of(reference).get_value().get_one_degree_GCS_unit();
}

// In degrees, without what lies beyond the poles.
Envelope_2D geohash_box(const Spatial_reference& reference, Envelope_2D box) {
    box.normalize();
    box.scale(1 / geohash_units_per_degree(reference));
    return box.intersect({-positive_infinity, -90, positive_infinity, 90}) ? box : Envelope_2D{};
}

// Whether the cells of the box's corners are the same or adjacent, and leave none of it out.
bool corner_cells_cover(const Envelope_2D& box, int length) {
    const auto low = Geohash_cell::at({box.xmin, box.ymin}, length);
    const auto high = Geohash_cell::at({box.xmax, box.ymax}, length);
    // Counted modulo the number of columns, so that a box may cross the 180th meridian: from
    // column 7 to column 0 of 8 is (0 - 7) & 7 = 1 step, hence 2 columns.
    const std::uint64_t columns = 1 + ((high.column - low.column) & low.last_column());
    // The width test catches corners that have wrapped around: a box from 0 to 360 has both in one
    // column, yet is far wider than it. The factor forgives rounding.
    return columns <= 2 && high.row - low.row <= 1 &&
           columns * low.get_box().get_width() >= box.get_width() * (1 - 16 * double_epsilon);
}

} // namespace

std::string Spatial_reference::to_geohash(Point_2D point, int length) const {
    const double degree = geohash_units_per_degree(*this);
    if (length < 0 || length > longest_geohash_written || !std::isfinite(point.x) || point.is_NAN())
        throw_invalid_argument_exception();
    return Geohash_cell::at(point / degree, length).encode();
}

Envelope_2D Spatial_reference::from_geohash_to_GCS_envelope(std::string_view geohash) const {
    Envelope_2D box = Geohash_cell::decode(geohash).get_box();
    box.scale(geohash_units_per_degree(*this));
    return box;
}

std::string Spatial_reference::calculate_containing_geohash(const Envelope_2D& box) const {
    const Envelope_2D part = geohash_box(*this, box);
    // Beyond half a turn no cell is wide enough, wherever the corners have wrapped around to.
    if (!(part.get_width() <= 180))
        return {};
    std::string low = Geohash_cell::at({part.xmin, part.ymin}, longest_geohash_read).encode();
    const std::string high =
        Geohash_cell::at({part.xmax, part.ymax}, longest_geohash_read).encode();
    // Equal first characters mean a common cell, so the shared prefix names the smallest cell that
    // holds both corners. Corners on both sides of the equator differ from the first character on,
    // which leaves the empty text.
    low.erase(std::ranges::mismatch(low, high).in1, low.end());
    return low;
}

std::vector<std::string> Spatial_reference::calculate_covering_geohashes(const Envelope_2D& box,
                                                                         int reserved) const {
    if (reserved != 0)
        throw_invalid_argument_exception("reserved != 0");
    const Envelope_2D part = geohash_box(*this, box);
    if (part.is_empty())
        throw_invalid_argument_exception("calculate_covering_geohashes: envelope out of bounds");

    // Length 0 is taken unchecked, so a box too wide for any longer one gets a single empty text,
    // the whole world.
    int length = 0;
    while (length < longest_geohash_read && corner_cells_cover(part, length + 1))
        ++length;
    std::vector<std::string> cells;
    // The cells form a block of at most two by two, so the box's corners name them all; equal ones
    // are listed once.
    for (int corner = 0; corner < 4; ++corner) {
        std::string cell = Geohash_cell::at(part.query_corner(corner), length).encode();
        if (std::ranges::find(cells, cell) == cells.end())
            cells.push_back(std::move(cell));
    }
    return cells;
}

std::vector<std::string>
Spatial_reference::calculate_geohash_neighbours(std::string_view geohash) const {
    if (geohash.empty() || is_pole_marker(geohash))
        return {};
    const auto cell = Geohash_cell::decode(geohash);
    const bool top = cell.row == cell.last_row(), bottom = cell.row == 0;
    std::vector<std::string> neighbours;
    for (int dx = -1; dx <= 1; ++dx) {
        // Rows past a pole are left out, because neighbour would return the same marker for each
        // of the three columns; it is added once below. That makes 8 entries, or 5 and a marker in
        // an outer row.
        for (int dy = bottom ? 0 : -1; dy <= (top ? 0 : 1); ++dy) {
            if (dx != 0 || dy != 0)
                neighbours.push_back(cell.neighbour(dx, dy));
        }
    }
    if (top || bottom)
        neighbours.push_back(top ? "N" : "S");
    return neighbours;
}

std::string Spatial_reference::calculate_geohash_neighbour(std::string_view geohash, int dx,
                                                           int dy) const {
    if (geohash.empty() || is_pole_marker(geohash))
        return {};
    // Only the signs of the steps count: 5 becomes 1.
    return Geohash_cell::decode(geohash).neighbour((dx > 0) - (dx < 0), (dy > 0) - (dy < 0));
}

} // namespace Vorl_runtimecore::Geometry
