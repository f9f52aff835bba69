/*
 * Reads shapes from blocks of compressed coordinates on an integer grid and turns them into
 * points, polylines or polygons in world units. `initialize` comes first and reads the header,
 * axes, block table and cell grid in that order, since the later parts depend on flags and counts
 * from the earlier ones. To fetch a record, its block is looked up in the table and decoded from
 * the start through a small cache of slots. A search by location narrows from grid cells to blocks
 * to the bounds of single shapes, with decoders of its own that leave the cache alone.
 */
#include "core/geocoding/storage/geometry_storage.h"

#include "core/geocoding/base/spatial_reference_text.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/references/spatial_reference.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr std::uint32_t geometry_storage_version = 0x10000;
// The entries before this one begin with the grid's columns, rows, cell width and cell height. The
// cells follow row by row, and each holds the place of a list: a length, then that many block
// numbers.
constexpr std::uint64_t first_cell_entry = 5;

[[noreturn]] void throw_damaged_geometries() {
    throw_unsupported_format("The geometries in the locator's data are damaged");
}

// Missing or unknown text gives a local system, not null, so null is left to mean that the text
// could not be read.
std::shared_ptr<Geometry::Spatial_reference> stored_spatial_reference(const std::string& text) {
    if (text.empty() || text == unknown_coordinate_system_text)
        return Geometry::Spatial_reference::create_local();
    return spatial_reference_from_text(text);
}

// Truncates, and saturates far outside any grid, where sums still fit.
std::int64_t whole_grid_units(double units) {
    // NaN is handled first because clamping would let it through, and its conversion to an integer
    // is undefined. 12.9 becomes 12 and -12.9 becomes -12.
    return std::isnan(units) ? 0 : static_cast<std::int64_t>(std::clamp(units, -1e15, 1e15));
}

void sort_without_repeats(std::vector<std::uint32_t>& numbers) {
    std::sort(numbers.begin(), numbers.end());
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

} // namespace

void Geometry_storage_impl::initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids) {
    stream_ = std::move(stream);
    Bit_stream& in = *stream_;
    in.set_position(0);
    // The first word of the stream gives the position of the header.
    in.set_position(in.read_uint32());
    if (in.read_uint32() != geometry_storage_version)
        throw std::runtime_error("Invalid file version");

    const std::uint32_t flags = in.read_uint32();
    holds_areas_ = flags & 1;
    has_z_ = flags & 2;
    has_m_ = flags & 4;
    in.skip_bits(2 * 32); // reserved
    const std::uint32_t table_position = in.read_uint32();
    const std::uint32_t bounds_position = in.read_uint32();
    const std::uint32_t grid_position = in.read_uint32();
    field_ = read_field_id(in, field_ids);
    spatial_reference_ = stored_spatial_reference(to_utf8(in.read_text()));
    in.skip_bits(5 * 64 + 32); // reserved
    const std::uint64_t records_per_block = in.read_uint32();
    // The sum is made in 64 bits, because two words from the file could overflow 32.
    const std::uint64_t block_buffer_size = 12 * records_per_block + in.read_uint32();
    const std::uint32_t record_count = in.read_uint32();
    max_parts_ = in.read_uint32();
    max_points_ = in.read_uint32();
    read_axes_();
    read_blocks_(in.read_uint32(), table_position, bounds_position);
    // Every record below the count must lie in some block. `block_info_for_record` relies on this
    // when it uses the block it finds without testing for the end of the table.
    if (record_count > (blocks_.empty() ? 0 : blocks_.back().end_record))
        throw_damaged_geometries();
    read_grid_(grid_position);
    // The count is set only once the tables have been read. If one of them throws, it stays zero
    // and every record is refused.
    record_count_ = record_count;
    own_consumption_ = estimate_consumption_(block_buffer_size);
}

void Geometry_storage_impl::read_axes_() {
    Bit_stream& in = *stream_;
    x_.resolution = y_.resolution = in.read_float64();
    x_.origin = in.read_float64();
    y_.origin = in.read_float64();
    // The negated comparison also rejects NaN. One infinite or NaN term is enough to make the sum
    // not finite, so a single test covers all three numbers.
    if (!(x_.resolution > 0) || !std::isfinite(x_.resolution + x_.origin + y_.origin))
        throw_damaged_geometries();
    // Both pairs are stored when the data has either z or m.
    if (has_zm_()) {
        for (Axis* axis : {&z_, &m_}) {
            axis->resolution = in.read_float64();
            axis->origin = in.read_float64();
        }
    }
    x_.shift = static_cast<std::int32_t>(in.read_uint32());
    y_.shift = static_cast<std::int32_t>(in.read_uint32());
    const double width = in.read_uint32();
    const double height = in.read_uint32();
    // The extent starts at grid unit `-shift`. With origin -180, resolution 0.001, shift 500 and
    // width 360000, x runs from -180.5 to 179.5. The shift becomes a double before it is negated,
    // since the lowest 32-bit value has no positive counterpart.
    envelope_ = std::make_shared<Geometry::Envelope>(
        x_.to_world(-double(x_.shift)), y_.to_world(-double(y_.shift)),
        x_.to_world(width - x_.shift), y_.to_world(height - y_.shift));
}

void Geometry_storage_impl::read_blocks_(std::uint32_t block_count, std::uint32_t table_position,
                                         std::uint32_t bounds_position) {
    Bit_stream& in = *stream_;
    in.set_position(table_position);
    // Each entry takes at least two words, so a false block count is caught before memory is
    // allocated for it.
    in.require_bits(std::uint64_t{block_count} * 64);
    blocks_.resize(block_count);
    // The table stores only where each block ends, and a block starts where the one before it
    // ended. Ends of 40, 40 and 95 give records 0 to 39, an empty block, and 40 to 94. Ends may
    // not decrease, because the binary search over them needs their order.
    std::uint32_t records = 0;
    for (Block& block : blocks_) {
        block.first_record = records;
        block.end_record = records = in.read_uint32();
        block.position = in.read_uint32();
        block.zm_position = has_zm_() ? in.read_uint32() : 0;
        if (block.end_record < block.first_record)
            throw_damaged_geometries();
    }
    in.require_plausible(records);

    in.set_position(bounds_position);
    const auto read_edge = [&] { return static_cast<std::int32_t>(in.read_uint32()); };
    // Braces guarantee that the four reads run from left to right, as the order in the file
    // requires. Arguments in parentheses would not.
    for (Block& block : blocks_)
        block.bounds = {read_edge(), read_edge(), read_edge(), read_edge()};
}

void Geometry_storage_impl::read_grid_(std::uint32_t position) {
    grid_index_ = std::make_unique<Compressed_storage_uint32>();
    grid_index_->initialize(stream_, position, 200);
    // Data without blocks has no grid to check, and searches return before they would use one.
    if (blocks_.empty())
        return;
    const std::vector<std::uint32_t> head = grid_index_->read(0, first_cell_entry);
    // Reading the head has already thrown if the index has fewer entries than that, so the
    // subtraction below cannot wrap. The product of two 32-bit numbers fits in 64 bits. Cells of
    // zero width or height are refused because `blocks_meeting_` divides by both.
    const std::uint64_t cell_count = std::uint64_t{head[0]} * head[1];
    if (cell_count == 0 || cell_count > grid_index_->size() - first_cell_entry || head[2] == 0 ||
        head[3] == 0)
        throw_damaged_geometries();
    stream_->require_plausible(cell_count);
    grid_ = {head[0], head[1], head[2], head[3]};
}

// Computed once for the worst case, in which every slot that can be in use holds the largest
// block. With 3 blocks, at most 100 records in each and a buffer of 2000, a slot takes 8 + 800 +
// 2000 = 2808 bytes, or 5616 with z or m, and 3 slots are counted.
std::uint64_t Geometry_storage_impl::estimate_consumption_(std::uint64_t block_buffer_size) const {
    std::uint64_t largest_block = 0;
    for (const Block& block : blocks_)
        largest_block =
            std::max<std::uint64_t>(largest_block, block.end_record - block.first_record);
    const std::uint64_t slot_size =
        (8 + 8 * largest_block + block_buffer_size) * (has_zm_() ? 2 : 1);
    const std::uint64_t largest_shape =
        4 * (std::uint64_t{max_parts_} + 1) + 8 * (std::uint64_t{max_points_} + 1);
    return 560 + (has_zm_() ? 28 : 24) * blocks_.size() +
           slot_size * std::min(blocks_.size(), slots_.size()) + largest_shape;
}

void Geometry_storage_impl::block_info_for_record(std::uint32_t record, std::uint32_t& block,
                                                  std::uint32_t& index_in_block) const {
    if (record >= record_count_)
        throw std::out_of_range("Geometry index is out of range");
    // Finds the first block that ends after the record, which steps over empty blocks. With ends
    // of 40, 40 and 95, record 40 is in block 2 at index 0.
    const auto found = std::partition_point(blocks_.begin(), blocks_.end(), [&](const Block& each) {
        return each.end_record <= record;
    });
    block = static_cast<std::uint32_t>(found - blocks_.begin());
    index_in_block = record - found->first_record;
}

std::unique_ptr<Geometry::Geometry> Geometry_storage_impl::get_geometry(std::uint32_t record) {
    std::uint32_t block = 0, index = 0;
    block_info_for_record(record, block, index);
    std::optional<Cache_slot>& slot = slot_for_(block);
    // A failed decode also leaves an unfinished shape in the slot's list, which a later call would
    // take for a good one. Once the slot is empty, the next request decodes the block from its
    // start.
    try {
        return shape_to_geometry_(slot->xy.shape(*stream_, index),
                                  slot->zm ? &slot->zm->shape(*stream_, index) : nullptr);
    } catch (...) {
        slot.reset(); // its decoder may have stopped in the middle of a shape
        throw;
    }
}

// The decoder only moves forward, so index 7 in a fresh block decodes shapes 0 to 7, and index 3
// is then answered from the list. The reference holds until the list grows again.
const Shape_multipart& Geometry_storage_impl::Shape_block::shape(Bit_stream& stream,
                                                                 std::uint32_t index) {
    while (shapes.size() <= index)
        decoder.process(stream, shapes.emplace_back());
    return shapes[index];
}

Shape_line_decompressor_dispatcher
Geometry_storage_impl::decoder_at_(std::uint32_t position) const {
    return {*stream_, position, max_parts_, max_points_};
}

auto Geometry_storage_impl::slot_for_(std::uint32_t block) -> std::optional<Cache_slot>& {
    for (std::optional<Cache_slot>& slot : slots_) {
        if (slot && slot->block == block)
            return slot;
    }
    // The new slot is complete before it replaces an old one, so if this throws, the cache is
    // unchanged.
    Cache_slot fresh{block, {decoder_at_(blocks_[block].position), {}}, std::nullopt};
    if (has_zm_())
        fresh.zm = Shape_block{decoder_at_(blocks_[block].zm_position), {}};
    // Slots are replaced in turn, whatever their use: the eleventh block to be loaded takes the
    // place of the first, even if that was just read.
    return slots_[next_slot_++ % slots_.size()] = std::move(fresh);
}

std::unique_ptr<Geometry::Geometry>
Geometry_storage_impl::shape_to_geometry_(const Shape_multipart& xy,
                                          const Shape_multipart* zm) const {
    if (xy.points.empty())
        return std::make_unique<Geometry::Point>();
    // The second stream carries z as the x of its points and m as their y. It may have more points
    // than the first but not fewer, since `vertex` uses one index for both.
    if (zm && zm->points.size() < xy.points.size())
        throw_damaged_geometries();

    const auto vertex = [&](std::size_t i) {
        Geometry::Point point(x_.to_world(xy.points[i].x), y_.to_world(xy.points[i].y));
        // `zm` is not null here, because `slot_for_` fills it whenever the data has z or m.
        if (has_z_)
            point.set_z(z_.to_world(zm->points[i].x));
        if (has_m_)
            point.set_m(m_.to_world(zm->points[i].y));
        return point;
    };
    if (xy.points.size() == 1)
        return std::make_unique<Geometry::Point>(vertex(0));

    std::unique_ptr<Geometry::Multi_path> paths;
    if (holds_areas_)
        paths = std::make_unique<Geometry::Polygon>();
    else
        paths = std::make_unique<Geometry::Polyline>();
    // The parts share one list of points, so this runs on from part to part: sizes 3 and 4 take
    // points 0 to 2 and 3 to 6. A part of size zero starts no path.
    std::size_t next = 0;
    for (const std::uint32_t size : xy.part_sizes) {
        if (size > 0)
            paths->start_path(vertex(next++));
        for (std::uint32_t i = 1; i < size; ++i)
            paths->line_to(vertex(next++));
    }
    return paths;
}

std::vector<std::uint32_t>
Geometry_storage_impl::get_geometries_indexes(const Geometry::Point& point, double distance) {
    const double x = point.get_x(), y = point.get_y();
    std::vector<std::uint32_t> records;
    get_geometries_indexes(x, y, distance, records);

    const double reach = reach_in_x_(y, distance);
    // Around x = 179 with a reach of 5, the range ends at 184, so a second search at -181 finds
    // shapes just east of the meridian. Both searches may find the same record, hence the sort.
    if (may_wrap_() && (x - reach < -180 || x + reach > 180)) {
        get_geometries_indexes(x < 0 ? x + 360 : x - 360, y, distance, records);
        sort_without_repeats(records);
    }
    return records;
}

void Geometry_storage_impl::get_geometries_indexes(double x, double y, double distance,
                                                   std::vector<std::uint32_t>& out) {
    // The negated comparison refuses a NaN distance as well as a negative one.
    if (blocks_.empty() || std::isnan(x) || std::isnan(y) || !(distance >= 0))
        return;
    const std::int64_t column = whole_grid_units(x_.to_grid(x));
    const std::int64_t row = whole_grid_units(y_.to_grid(y));
    const std::int64_t x_reach = whole_grid_units(reach_in_x_(y, distance) / x_.resolution);
    const std::int64_t y_reach = whole_grid_units(distance / y_.resolution);
    // Shapes have bounds in plain grid units, while cells and block bounds count from `-shift`. So
    // `range` is for the shapes and `shifted` is for choosing blocks.
    const Shape_bounds range{column - x_reach, column + x_reach, row - y_reach, row + y_reach};
    const Shape_bounds shifted{range.xmin + x_.shift, range.xmax + x_.shift, range.ymin + y_.shift,
                               range.ymax + y_.shift};

    Shape_multipart shape;
    for (const std::uint32_t number : blocks_meeting_(shifted)) {
        const Block& block = blocks_[number];
        Shape_line_decompressor_dispatcher decoder = decoder_at_(block.position);
        // Each record is decoded in turn, even one that is not wanted, because the decoder cannot
        // skip. The last block may hold more records than the count allows, and these are left
        // out.
        for (std::uint32_t record = block.first_record;
             record < std::min(block.end_record, record_count_); ++record) {
            decoder.process(*stream_, shape);
            if (!shape.points.empty() && shape.bounds().meets(range))
                out.push_back(record);
        }
    }
}

std::vector<std::uint32_t> Geometry_storage_impl::blocks_meeting_(const Shape_bounds& shifted) {
    // Places outside the grid fall into its edge cells. With 8 columns of width 100, x = -50 gives
    // 0, 250 gives 2 and 5000 gives 7. Blocks picked up needlessly this way are dropped by the
    // test of their bounds.
    const auto column_of = [&](std::int64_t x) {
        return std::clamp<std::int64_t>(x / grid_.cell_width, 0, grid_.columns - 1);
    };
    const auto row_of = [&](std::int64_t y) {
        return std::clamp<std::int64_t>(y / grid_.cell_height, 0, grid_.rows - 1);
    };

    // Cells may share a list, which is then read once.
    std::vector<std::uint32_t> lists;
    const std::int64_t first_column = column_of(shifted.xmin);
    const std::int64_t column_count = column_of(shifted.xmax) - first_column + 1;
    // Neighbouring cells of a row are adjacent in the index, so one read covers them. With 8
    // columns, row 2 and column 3 lie at entry 5 + 16 + 3 = 24.
    for (std::int64_t row = row_of(shifted.ymin); row <= row_of(shifted.ymax); ++row) {
        const auto cells =
            grid_index_->read(first_cell_entry + row * grid_.columns + first_column, column_count);
        lists.insert(lists.end(), cells.begin(), cells.end());
    }
    sort_without_repeats(lists);

    std::vector<std::uint32_t> found;
    std::uint64_t entry_count = 0;
    // The loop variable has 64 bits so that `list + 1` cannot wrap to zero.
    for (const std::uint64_t list : lists) {
        const std::uint32_t length = grid_index_->at(list);
        // The running total is checked, not just each length, since many lists could overlap and
        // add up to far more than the data holds.
        stream_->require_plausible(entry_count += length);
        for (const std::uint32_t block : grid_index_->read(list + 1, length)) {
            if (block >= blocks_.size())
                throw_damaged_geometries();
            if (blocks_[block].bounds.meets(shifted))
                found.push_back(block);
        }
    }
    // A block that spans several cells is in several lists, and its records must be reported once.
    sort_without_repeats(found);
    return found;
}

bool Geometry_storage_impl::is_geometry_intersects(std::uint32_t record,
                                                   const Geometry::Envelope& envelope) const {
    std::uint32_t block = 0, index = 0;
    // This runs before the test for an empty envelope, so a bad record throws in either case.
    block_info_for_record(record, block, index);
    if (envelope.is_empty())
        return false;

    const Geometry::Envelope_2D& box = envelope.get_box();
    const auto shifted = [](const Axis& axis, double world) {
        return whole_grid_units(axis.to_grid(world) + axis.shift);
    };
    const auto meets = [&](double offset) {
        return blocks_[block].bounds.meets({shifted(x_, box.xmin + offset),
                                            shifted(x_, box.xmax + offset), shifted(y_, box.ymin),
                                            shifted(y_, box.ymax)});
    };
    // The box is also tried one full turn to each side. A box from 175 to 185 meets a block just
    // east of -180 only once it has moved to -185 to -175.
    return meets(0) || (may_wrap_() && (meets(360) || meets(-360)));
}

// Data in an unknown system may well be in degrees; projected data is not.
bool Geometry_storage_impl::may_wrap_() const {
    return !spatial_reference_ || spatial_reference_->get_coordinate_system_type() !=
                                      Geometry::Spatial_reference::projected;
}

// Degrees of longitude grow shorter towards the poles.
double Geometry_storage_impl::reach_in_x_(double y, double distance) const {
    // Only a system known to be geographic has its reach stretched. An unreadable one may still
    // wrap, but keeps the plain distance.
    if (!spatial_reference_ ||
        spatial_reference_->get_coordinate_system_type() != Geometry::Spatial_reference::geographic)
        return distance;
    // At latitude 60 the cosine is 0.5, so a distance of 5 reaches 10 degrees of longitude. Near
    // the poles the quotient grows without useful bound, and a full turn is enough.
    return std::min(distance / std::cos(std::min(std::abs(y), 90.0) * std::numbers::pi / 180),
                    360.0);
}

} // namespace Vorl_runtimecore::Geocoding
