/*
 * Turns the record ids found by a search into records whose values and geometry are read on
 * demand. Initializing maps each data-source field to its position in the record table and, where
 * there is one, to the dictionary that decodes it. Setting a result then rewinds it, and next()
 * steps through it, skipping records outside the extent if one is set. The records hand their
 * reads back to the cursor.
 */
#include "core/geocoding/search/record_cursor.h"

#include "core/geometry/model/envelope.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// This record reads each of its values, and its geometry, when they are first asked for.
class Database_record_impl final : public Database_record {
public:
    Database_record_impl(std::shared_ptr<Record_cursor_impl> cursor, std::uint32_t id,
                         std::uint32_t geometry_id)
        : cursor_(std::move(cursor)), id_(id), geometry_id_(geometry_id) {}

    std::uint64_t get_id() const override { return id_; }

    // A value is remembered after its first successful read. A failed read is not, so asking again
    // goes back to the cursor.
    bool get_value(std::size_t column, std::wstring& out) override {
        for (const auto& [known, text] : values_) {
            if (known == column) {
                out = text;
                return true;
            }
        }
        if (!cursor_->get_field_value(id_, column, out))
            return false;
        values_.emplace_back(column, out);
        return true;
    }

    // The geometry is loaded once and then shared, so callers receive the same object each time.
    bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override {
        if (!geometry_ && !cursor_->get_geometry(geometry_id_, geometry_))
            return false;
        out = geometry_;
        return true;
    }

private:
    std::shared_ptr<Record_cursor_impl> cursor_;
    std::uint32_t id_;
    std::uint32_t geometry_id_;
    std::vector<std::pair<std::size_t, std::wstring>> values_; // a record has only a few
    std::shared_ptr<Geometry::Geometry> geometry_;
};

} // namespace

void Record_cursor_impl::initialize(const Data_manager& data) {
    geometries_ = data.get_geometry_storage(0);
    geometry_column_ = geometries_ ? geometries_->get_field() : 0;
    table_ = data.get_relationship_reverse(0);

    columns_.assign(1, {});
    for (std::size_t position = 0; table_ && position < table_->num_fields(); ++position) {
        const std::size_t column = table_->get_field(position);
        // Columns are indexed by field, not by table position. Fields 2 and 5 give six columns, of
        // which 0, 1, 3 and 4 keep no_position and read as empty text.
        columns_.resize(std::max(columns_.size(), column + 1));
        columns_[column].position = position;
    }
    for (std::size_t i = 0; i < data.num_dictionaries(); ++i) {
        auto dictionary = data.get_dictionary(i);
        const std::size_t column = dictionary->get_field_id();
        // The first dictionary for a field wins, and dictionaries for fields beyond the table's
        // last one are ignored.
        if (column < columns_.size() && !columns_[column].dictionary)
            columns_[column].dictionary = std::move(dictionary);
    }
}

// Dropping the extent keeps a filter from an earlier search from hiding records of this one.
void Record_cursor_impl::set_search_result(std::shared_ptr<Search_browser> record_ids) {
    result_ = std::move(record_ids);
    extent_.reset();
    reset();
}

void Record_cursor_impl::set_search_result(std::shared_ptr<Search_browser> record_ids,
                                           const Geometry::Envelope& extent) {
    // This must come before the extent is set, because the call clears it. The extent is copied,
    // and kept only with geometries, which lets next() use geometries_ whenever extent_ is set.
    set_search_result(std::move(record_ids));
    if (geometries_)
        extent_ = std::make_shared<Geometry::Envelope>(extent);
}

void Record_cursor_impl::reset() {
    if (result_)
        result_->reset();
}

bool Record_cursor_impl::next(std::shared_ptr<Database_record>& out) {
    for (Search_result_item item; result_ && result_->next(&item);) {
        const std::uint32_t geometry_id = geometry_id_of_(item.id);
        // Without a table each record gets geometry id 0, which says nothing about its place, so
        // the filter is left out.
        if (table_ && extent_ && !geometries_->is_geometry_intersects(geometry_id, *extent_))
            continue;
        // The record carries its own ids, so it remains readable after the cursor has moved on.
        out = std::make_shared<Database_record_impl>(shared_from_this(), item.id, geometry_id);
        return true;
    }
    return false;
}

std::shared_ptr<Geometry::Spatial_reference> Record_cursor_impl::get_spatial_reference() const {
    if (!geometries_)
        throw std::runtime_error("Spatial reference is not defined");
    return geometries_->get_spatial_reference();
}

bool Record_cursor_impl::get_geometry(std::uint32_t geometry_id,
                                      std::shared_ptr<Geometry::Geometry>& out) {
    // An id outside the storage is reported as false instead of being passed on.
    if (!geometries_ || geometry_id >= geometries_->count())
        return false;
    out = geometries_->get_geometry(geometry_id);
    return true;
}

bool Record_cursor_impl::get_field_value(std::uint32_t record, std::size_t column,
                                         std::wstring& out) {
    if (column >= columns_.size() || column == geometry_column_ || !table_)
        return false;
    out.clear();
    const auto& [position, dictionary] = columns_[column];
    // A gap between stored fields counts as a successful read of empty text, unlike a column
    // beyond the last one, which gives false above.
    if (position == no_position)
        return true;
    // Without a dictionary the table holds the text itself; otherwise it holds the id of a key,
    // which is decoded below.
    if (!dictionary)
        return table_->get_value(record, position, out);

    std::uint32_t key_id = 0;
    if (!table_->get_value(record, position, key_id))
        return false;
    // With 10 keys, the ids 0 to 9 are valid and 10 throws. The check stands before the lookup so
    // that damaged data is reported and not taken for a missing value.
    if (key_id >= dictionary->num_keys())
        throw_unsupported_format("A record in the locator's data has an unknown value");
    std::wstring_view key;
    if (!dictionary->get_key_by_id(key_id, key))
        return false;
    out = key;
    return true;
}

// Gives 0 when there is no table or no geometries, and callers must not take that for a real link.
// With both present, a geometry id that cannot be read is an error.
std::uint32_t Record_cursor_impl::geometry_id_of_(std::uint32_t record) {
    std::uint32_t id = 0;
    if (!table_ || !geometries_)
        return id;
    if (geometry_column_ >= columns_.size() ||
        !table_->get_value(record, columns_[geometry_column_].position, id))
        throw std::runtime_error("Cannot find geometry ID via reverse relationship");
    return id;
}

} // namespace Vorl_runtimecore::Geocoding
