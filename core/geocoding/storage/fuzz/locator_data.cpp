// Any input is opened as a compound file, and both it and its items are given to every reader.

#include "core/geocoding/storage/compound_file_storage.h"
#include "core/geocoding/storage/geometry_storage.h"
#include "core/geocoding/storage/relationship.h"
#include "core/geocoding/storage/sparse_array.h"
#include "core/geometry/model/point.h"

#include <stdexcept>

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geocoding;

namespace {

// Places 0 to 3 in the input resolve to an id, and larger ones take the error path of
// `read_field_id`.
constexpr std::uint32_t field_ids[] = {0, 1, 2, 3};
// The counts come from the input and may be huge, so this keeps each run short.
constexpr std::uint32_t most = 4; // items, records and the like that are looked at

void read_geometries(const std::shared_ptr<Bit_stream>& stream) {
    Geometry_storage_impl storage;
    storage.initialize(stream, field_ids);
    for (std::uint32_t record = 0; record < std::min(storage.count(), most); ++record)
        storage.get_geometry(record);
    // At 179 a distance of 5 reaches past 180, so the second search across the meridian runs too,
    // unless the data is projected.
    storage.get_geometries_indexes(Geometry::Point(179, 60), 5);
}

void read_links(const std::shared_ptr<Bit_stream>& stream) {
    Relationship_impl relationship;
    relationship.initialize(stream, field_ids);
    Search_result_item item;
    for (std::uint32_t id = 0; id < std::min(relationship.num_ids(), most); ++id)
        relationship.get_links(id)->next(&item);
}

void read_records(const std::shared_ptr<Bit_stream>& stream) {
    Relationship_reverse_impl table;
    table.initialize(stream, field_ids);
    std::wstring text;
    for (std::size_t field = 0; field < most; ++field)
        table.get_value(0, field, text);
}

void read_tuples(const std::shared_ptr<Bit_stream>& stream) {
    Sparse_array array;
    array.initialize(stream, false);
    // The wildcard stands between two plain keys, so one lookup mixes both kinds.
    const std::uint32_t keys[] = {0, Sparse_array::wildcard, 9};
    std::vector<std::uint32_t> values;
    array.at(keys, values);
}

// Only the errors by which the readers report damage may come out of `work`.
template <class Work>
void allowing_damage(Work work) {
    // Other exceptions, such as std::out_of_range or std::bad_alloc, pass through and end the run.
    try {
        work();
    } catch (const Unsupported_file_format_exception&) {
    } catch (const std::invalid_argument&) {
    } catch (const std::runtime_error&) {
    }
}

void read_item(const std::shared_ptr<Input_stream>& item) {
    for (const auto reader : {read_geometries, read_links, read_records, read_tuples}) {
        // The readers share the item, so each starts again from its beginning. Each also has its
        // own error guard, so damage that stops one reader does not keep the next from running.
        item->set_position(0);
        allowing_damage([&] { reader(std::make_shared<Bit_stream>(item)); });
    }
}

void read_items(Stream_factory& storage, bool descend) {
    std::string name;
    bool more = storage.get_first(nullptr, nullptr, &name);
    for (std::uint32_t i = 0; more && i < most; ++i) {
        if (const auto item = storage.open_file(name))
            read_item(item);
        // The nested call passes false, so the recursion goes one level deep at most. A name is
        // tried both as a file and as a storage.
        if (const auto directory = descend ? storage.open_storage(name) : nullptr)
            read_items(*directory, false);
        more = storage.get_next(nullptr, nullptr, &name);
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto file = std::make_shared<Plain_file>(
        std::make_unique<Common::Memory_stream>(data, static_cast<std::int64_t>(size)));
    // The raw input goes to the readers first, so they are reached even when it does not open as a
    // compound file.
    read_item(file);
    allowing_damage([&] {
        const auto storage = std::make_shared<Compound_file_storage>();
        storage->initialize(file);
        read_items(*storage, true);
    });
    return 0;
}
