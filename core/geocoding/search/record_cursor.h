#pragma once

#include "core/geocoding/base/virtual_value_host.h"
#include "core/geocoding/search/data_manager.h"

namespace Vorl_runtimecore::Geocoding {

// A Record_cursor walks the records that a search has found.
class Record_cursor {
public:
    virtual ~Record_cursor() = default;

    virtual void reset() = 0;

    // False at the end, with `out` untouched.
    virtual bool next(std::shared_ptr<Database_record>& out) = 0;

    // Throws std::runtime_error for a locator without geometries.
    virtual std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const = 0;
};

// This cursor reads the records of a data manager. It must be owned by a shared pointer: its
// records keep it alive, and read through it when first asked. A column is a data-source field.
class Record_cursor_impl final : public Record_cursor,
                                 public std::enable_shared_from_this<Record_cursor_impl> {
public:
    void initialize(const Data_manager& data);

    // The extent is a rough filter: it keeps out only records that certainly lie outside.
    void set_search_result(std::shared_ptr<Search_browser> record_ids);
    void set_search_result(std::shared_ptr<Search_browser> record_ids,
                           const Geometry::Envelope& extent);

    void reset() override;
    bool next(std::shared_ptr<Database_record>& out) override;
    std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const override;

    bool get_geometry(std::uint32_t geometry_id, std::shared_ptr<Geometry::Geometry>& out);

    // False for the geometry's column and beyond the last stored one; empty for a gap.
    bool get_field_value(std::uint32_t record, std::size_t column, std::wstring& out);

private:
    static constexpr std::size_t no_position = static_cast<std::size_t>(-1);

    struct Column {
        std::size_t position = no_position;     // in the table of the records
        std::shared_ptr<Dictionary> dictionary; // when the table holds ids of its keys
    };

    std::uint32_t geometry_id_of_(std::uint32_t record);

    std::shared_ptr<Search_browser> result_;
    std::shared_ptr<const Geometry::Envelope> extent_; // null while nothing is filtered
    std::shared_ptr<Relationship_reverse> table_;
    std::shared_ptr<Geometry_storage> geometries_;
    std::size_t geometry_column_ = 0;
    std::vector<Column> columns_;
};

} // namespace Vorl_runtimecore::Geocoding
