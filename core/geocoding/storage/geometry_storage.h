#pragma once

#include "core/geocoding/storage/compressed_storage.h"
#include "core/geocoding/storage/field_ids.h"
#include "core/geocoding/storage/shape_decoder.h"

#include <string_view>

namespace Vorl_runtimecore::Geometry {
class Envelope;
class Geometry;
class Point;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geocoding {

// Locator data has this text in place of a coordinate system that is unknown.
inline constexpr std::string_view unknown_coordinate_system_text =
    "{00000000-0000-0000-0000-000000000000}";

// A Geometry_storage holds the geometries of a locator's reference data. A record that is not
// below `count` throws std::out_of_range.
class Geometry_storage {
public:
    virtual ~Geometry_storage() = default;

    // A shape of one vertex is a point, and one of none an empty point.
    virtual std::unique_ptr<Geometry::Geometry> get_geometry(std::uint32_t record) = 0;

    // The records, in ascending order, whose bounds come within `distance` of the point along each
    // axis. The distance is in the data's units; for geographic data, in degrees of latitude.
    virtual std::vector<std::uint32_t> get_geometries_indexes(const Geometry::Point& point,
                                                              double distance) = 0;

    // This is a rough test: it looks at the bounds of the whole block that the record lies in.
    virtual bool is_geometry_intersects(std::uint32_t record,
                                        const Geometry::Envelope& envelope) const = 0;

    virtual std::uint32_t count() const = 0;

    // Null when the stored text cannot be read.
    virtual std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const = 0;

    virtual std::shared_ptr<Geometry::Envelope> get_envelope() const = 0;
    virtual std::uint32_t get_field() const = 0;
};

// This storage decodes blocks of shapes on an integer grid, and keeps the last ten of them. It
// serves one thread at a time. Damage throws Unsupported_file_format_exception.
class Geometry_storage_impl final : public Geometry_storage, public Memory_consumer_proxy {
public:
    // Called once. Throws std::runtime_error for an unknown version.
    void initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids);

    std::unique_ptr<Geometry::Geometry> get_geometry(std::uint32_t record) override;
    std::vector<std::uint32_t> get_geometries_indexes(const Geometry::Point& point,
                                                      double distance) override;
    bool is_geometry_intersects(std::uint32_t record,
                                const Geometry::Envelope& envelope) const override;
    std::uint32_t count() const override { return record_count_; }
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const override {
        return spatial_reference_;
    }
    std::shared_ptr<Geometry::Envelope> get_envelope() const override { return envelope_; }
    std::uint32_t get_field() const override { return field_; }

    // Appends the records of one search, without looking across the 180th meridian.
    void get_geometries_indexes(double x, double y, double distance,
                                std::vector<std::uint32_t>& out);

    void block_info_for_record(std::uint32_t record, std::uint32_t& block,
                               std::uint32_t& index_in_block) const;

private:
    // An Axis maps grid units to the world. Bounds and cells count from `-shift`.
    struct Axis {
        double to_world(double grid) const { return origin + grid * resolution; }
        double to_grid(double world) const { return (world - origin) / resolution; }

        double origin = 0;
        double resolution = 1;
        std::int32_t shift = 0;
    };

    struct Block {
        std::uint32_t first_record = 0;
        std::uint32_t end_record = 0;
        std::uint32_t position = 0;
        std::uint32_t zm_position = 0;
        Shape_bounds bounds{};
    };

    // A Shape_block is one coordinate stream of a block, as far as it has been decoded.
    struct Shape_block {
        const Shape_multipart& shape(Bit_stream& stream, std::uint32_t index);

        Shape_line_decompressor_dispatcher decoder;
        std::vector<Shape_multipart> shapes;
    };

    struct Cache_slot {
        std::uint32_t block;
        Shape_block xy;
        std::optional<Shape_block> zm;
    };

    struct Grid {
        std::int64_t columns = 0;
        std::int64_t rows = 0;
        std::int64_t cell_width = 0;
        std::int64_t cell_height = 0;
    };

    Memory_consumer* _mc_get_child_consumer() const override { return grid_index_.get(); }
    std::uint64_t _mc_get_own_consumption() const override { return own_consumption_; }

    bool has_zm_() const { return has_z_ || has_m_; }
    void read_axes_();
    void read_blocks_(std::uint32_t block_count, std::uint32_t table_position,
                      std::uint32_t bounds_position);
    void read_grid_(std::uint32_t position);
    std::uint64_t estimate_consumption_(std::uint64_t block_buffer_size) const;

    Shape_line_decompressor_dispatcher decoder_at_(std::uint32_t position) const;
    std::optional<Cache_slot>& slot_for_(std::uint32_t block);
    std::unique_ptr<Geometry::Geometry> shape_to_geometry_(const Shape_multipart& xy,
                                                           const Shape_multipart* zm) const;

    bool may_wrap_() const;
    double reach_in_x_(double y, double distance) const;
    std::vector<std::uint32_t> blocks_meeting_(const Shape_bounds& shifted);

    std::shared_ptr<Bit_stream> stream_;
    bool holds_areas_ = false;
    bool has_z_ = false;
    bool has_m_ = false;
    std::uint32_t field_ = 0;
    std::uint32_t record_count_ = 0;
    std::uint32_t max_parts_ = 0;
    std::uint32_t max_points_ = 0;
    Axis x_, y_, z_, m_;
    std::shared_ptr<Geometry::Spatial_reference> spatial_reference_;
    std::shared_ptr<Geometry::Envelope> envelope_;
    std::vector<Block> blocks_;
    Grid grid_;
    std::unique_ptr<Compressed_storage_uint32> grid_index_;
    std::array<std::optional<Cache_slot>, 10> slots_; // reused in a circle
    std::size_t next_slot_ = 0;
    std::uint64_t own_consumption_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
