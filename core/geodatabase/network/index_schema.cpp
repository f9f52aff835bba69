/*
 * Reads a schema file field by field into a Schema, and converts between the object ids of sources
 * and handles. The order of calls in the reader is the order of the file, since each call consumes
 * bytes from one stream; the version, read first, decides which fields follow. Counts come early
 * because the old section sizes are worked out from the number of edges. Sources read on the way
 * go to Source_defs, which numbers them as they are added and then answers in both directions.
 */
#include "core/geodatabase/network/index_schema.h"

#include "core/geodatabase/base/exceptions.h"

#include <istream>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

// A Schema_file_reader reads the fields of a schema file in their order. Lists grow as their bytes
// arrive, so a wrong count cannot claim memory.
class Schema_file_reader {
public:
    explicit Schema_file_reader(std::istream& file) : file_(file) {}

    Schema read() {
        schema_.version = read_int32_();
        if (schema_.version == 1 || schema_.version > 3)
            throw Transportation_network_unsupported_exception(operation_, this_library);
        read_counts_();
        read_hierarchy_ranges_(schema_.elements[int(Element_type::junction)]);
        read_hierarchy_ranges_(schema_.elements[int(Element_type::edge)]);
        read_columns_();
        for (Schema::Elements& elements : schema_.elements)
            elements.restrictions = read_int32_vector_();
        if (schema_.version == 3)
            read_sparse_lookups_();
        read_sources_();
        const std::int32_t profile_count = read_int32_();
        const auto largest_value = read_<double>("Network_index::read_double_");
        if (schema_.version >= 2)
            read_section_sizes_();
        else
            read_old_section_sizes_();
        // A negative count leaves the codec as it was made.
        if (profile_count >= 0)
            schema_.profile_codec.initialize(largest_value, profile_count);
        return std::move(schema_);
    }

private:
    static constexpr const char* operation_ = "Network_index::read_schema_file_";

    // Copies the bytes as they lie in the file. A short read throws, so no half-filled value gets
    // out.
    template <class T>
    T read_(const char* operation) {
        T value;
        if (!file_.read(reinterpret_cast<char*>(&value), sizeof value))
            throw Transportation_network_file_io_exception(operation, this_library);
        return value;
    }

    std::uint8_t read_byte_() { return read_<std::uint8_t>("Network_index::read_byte_"); }
    std::int32_t read_int32_() { return read_<std::int32_t>("Network_index::read_int32_"); }

    std::int32_t read_count_() {
        const std::int32_t count = read_int32_();
        if (count < 0)
            throw_corrupt_index(operation_);
        return count;
    }

    std::vector<std::uint8_t> read_byte_vector_() {
        std::vector<std::uint8_t> bytes;
        for (std::int32_t left = read_count_(); left > 0; --left)
            bytes.push_back(read_<std::uint8_t>("Network_index::read_byte_vector_"));
        return bytes;
    }

    // A negative count gives an empty list here, whereas read_count_ refuses it.
    std::vector<std::int32_t> read_int32_vector_() {
        std::vector<std::int32_t> values;
        for (std::int32_t left = read_int32_(); left > 0; --left)
            values.push_back(read_int32_());
        return values;
    }

    void read_counts_() {
        // Records cannot name higher ids, and the ids of directed edges then fit 32 bits too.
        constexpr std::int32_t largest_id = (1 << 29) - 1;
        for (Schema::Elements& elements : schema_.elements) {
            elements.count = read_count_();
            if (elements.count > largest_id)
                throw_corrupt_index(operation_);
        }
        schema_.max_adjacency_count = read_int32_();
    }

    void read_hierarchy_ranges_(Schema::Elements& elements) {
        // Braces evaluate from left to right, so last_id is read before value.
        for (std::int32_t left = read_int32_(); left > 0; --left)
            elements.hierarchy_ranges.push_back({read_int32_(), read_int32_()});
    }

    void read_columns_() {
        const std::int32_t column_count = read_count_();
        for (Schema::Elements& elements : schema_.elements) {
            std::vector<Weight_def> definitions;
            for (std::int32_t column = 0; column < column_count; ++column)
                definitions.emplace_back().decode(read_byte_vector_());
            elements.record_size =
                Weight_codec::populate_weight_codecs(definitions, elements.codecs);
        }
    }

    void read_sparse_lookups_() {
        // The file holds three counts and then three flags, so a single loop would mix them up.
        for (Schema::Elements& elements : schema_.elements)
            elements.sparse_count = read_int32_();
        for (Schema::Elements& elements : schema_.elements)
            elements.lookup_sparse = read_byte_() != 0;
    }

    void read_sources_() {
        const bool has_first_ids = schema_.version == 3;
        for (std::int32_t left = read_int32_(); left > 0; --left) {
            const std::int32_t type = has_first_ids ? read_byte_() : read_int32_();
            const std::int32_t first = has_first_ids ? read_int32_() : 0;
            // Types other than 0 and 1 count as turns. Before version 3 a source starts at id 0,
            // so a last id of 9 stands for ten objects.
            schema_.sources.add_source(
                {type == 0 || type == 1 ? Element_type(type) : Element_type::turn, first,
                 read_int32_()});
        }
    }

    void read_section_sizes_() {
        const std::vector<std::int32_t> sizes = read_int32_vector_();
        // The array has room for sixteen sizes; those that a shorter list leaves out stay 0.
        if (sizes.size() > section_count)
            throw_corrupt_index(operation_);
        std::ranges::copy(sizes, schema_.section_sizes.begin());
        schema_.max_adjacency_bytes = read_int32_();
        schema_.max_edge_chain_bytes = read_int32_();
        schema_.partial_adjacency_bytes = read_int32_();
        schema_.partial_profile_bytes = read_int32_();
        schema_.partial_edge_chain_bytes = read_int32_();
    }

    // Version 0 has its sections in another order, padded to 8 bytes, and 6 and 7 as one.
    void read_old_section_sizes_() {
        Section_sizes& sizes = schema_.section_sizes;
        read_int32_();
        // Rounds up to a multiple of 8, 13 becoming 16, in 64 bits so that adding 7 cannot
        // overflow. Section 6 is not in the list and stays 0 until it is split off below.
        for (int section : {0, 1, 2, 3, 4, 5, 7, 10, 11, 12, 8, 9, 13, 14, 15})
            sizes[section] = (std::int64_t(read_int32_()) + 7) / 8 * 8;
        if (sizes[7] != 0) {
            // Section 6 takes one 32-bit offset for each block of eight edges, so 20 edges need 3
            // * 4 = 12 bytes, and section 7 keeps the rest.
            sizes[6] = (schema_.of(Element_type::edge).count + 7) / 8 * 4;
            sizes[7] -= sizes[6];
        }
    }

    std::istream& file_;
    Schema schema_;
};

} // namespace

Schema Schema::read(std::istream& file) {
    return Schema_file_reader(file).read();
}

void Source_defs::add_source(const Source_def& source) {
    const auto type = std::size_t(source.element_type);
    // An empty source, say from 0 to -1, counts 0. The checks come before the first change, so a
    // refused source leaves the numbering as it was.
    const std::int64_t count = std::int64_t(source.last_object_id) - source.first_object_id + 1;
    if (source.first_object_id < 0 || count < 0 || type > 2 || totals_[type] + count > INT32_MAX)
        throw Common::Invalid_argument_exception("Source_defs::add_source", this_library);
    sources_.push_back(source);
    first_handles_.push_back(totals_[type]);
    totals_[type] += std::int32_t(count);
}

std::int32_t Source_defs::get_handle(Element_type type, Source_oid object) const {
    if (object.source_index < 0 || object.source_index >= std::ssize(sources_))
        return -1;
    const Source_def& source = sources_[object.source_index];
    if (source.element_type != type || object.object_id < source.first_object_id ||
        object.object_id > source.last_object_id)
        return -1;
    // If two edge sources hold the ids 0 to 9 and 0 to 4, object 3 of the second has the handle 10
    // + 3 = 13.
    return first_handles_[object.source_index] + (object.object_id - source.first_object_id);
}

Source_oid Source_defs::get_object(Element_type type, std::int32_t handle) const {
    for (std::int32_t i = 0; handle >= 0 && i < std::ssize(sources_); ++i) {
        const Source_def& source = sources_[i];
        const std::int32_t offset = handle - first_handles_[i];
        // The offset is not negative for a source of this type, because each starts where the one
        // before it ended and the first that reaches the handle is taken. An empty source is
        // passed over, as its last id lies below its first.
        if (source.element_type == type && offset <= source.last_object_id - source.first_object_id)
            return {i, source.first_object_id + offset};
    }
    return {};
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
