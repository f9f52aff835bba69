#pragma once

#include "core/common/memory_mapped_file.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <ctime>
#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

static_assert(std::endian::native == std::endian::little, "The index files are read in place");

using Bytes = std::span<const std::uint8_t>;

template <class T>
T load_unaligned(const std::uint8_t* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// Throws Transportation_network_corrupt_exception.
[[noreturn]] void throw_corrupt_index(const char* operation);

// A File_section is one stretch of an index file. Its first bytes are mapped into memory, or copied
// there, and the others read on demand; any number of threads may read at once.
//
// Reading outside the section throws Transportation_network_corrupt_exception, and reading what a
// file that is too short lacks throws Transportation_network_file_io_exception.
class File_section {
public:
    File_section() = default;
    File_section(const File_section&) = delete;
    File_section& operator=(const File_section&) = delete;
    ~File_section() { close(); }

    // Maps or copies no more than the file holds. Throws when the file cannot be opened, mapped or
    // copied.
    void open(const std::string& path, std::int64_t offset, std::int64_t size,
              std::int64_t mapped_size, bool copies);
    void close() noexcept;

    std::int64_t get_size() const { return size_; }
    bool is_wholly_mapped() const { return mapped_size_ == size_; }

    // Whether the file had any of it when it was opened.
    bool is_present() const { return present_size_ > 0; }

    // Whether the file has been written or cut since, or its drive has gone.
    bool has_changed() const;

    // Whether reading depends on the file, which is not so for a wholly copied section.
    bool needs_file() const { return !copy_ || mapped_size_ < size_; }

    // The section as an array of T.
    template <class T>
    T get_value(std::int64_t index) const {
        const std::int64_t start = index * std::int64_t(sizeof(T));
        if (is_mapped_(start, sizeof(T))) [[likely]]
            return load_unaligned<T>(data_ + start);
        T value;
        read_(start, sizeof value, &value, "Network_index::File_section::get_value");
        return value;
    }

    // Up to `count` bytes, fewer at the section's end. They lie in the mapping or in `scratch`.
    Bytes get_little_endian_data(std::int64_t start, std::int64_t count,
                                 std::vector<std::uint8_t>& scratch) const {
        if (count > 0 && is_mapped_(start, count)) [[likely]]
            return {data_ + start, std::size_t(count)};
        return get_cut_or_unmapped_data_(start, count, scratch);
    }

private:
    bool is_mapped_(std::int64_t start, std::int64_t count) const {
        return start >= 0 && start + count <= mapped_size_;
    }
    Bytes get_cut_or_unmapped_data_(std::int64_t start, std::int64_t count,
                                    std::vector<std::uint8_t>& scratch) const;
    void read_(std::int64_t start, std::int64_t count, void* out, const char* operation) const;

    const std::uint8_t* data_ = nullptr;
    std::int64_t mapped_size_ = 0;
    std::int64_t offset_ = 0;
    std::int64_t size_ = 0;
    std::int64_t present_size_ = 0; // what the file holds of the section
    timespec written_{};            // when the file was written last
    Common::Memory_mapped_file mapping_;
    std::unique_ptr<std::uint8_t[]> copy_; // in place of the mapping
    int descriptor_ = -1;
};

// The sections in the order of their numbers.
enum class Section {
    adjacency_data,
    adjacency_offsets,
    junction_weights,
    edge_weights,
    turn_weights,
    profile_data,
    profile_block_offsets,
    profile_slots,
    edge_chain_data,
    edge_chain_offsets,
    junction_source_indexes,
    junction_source_lookup,
    edge_source_lookup,
    turn_source_indexes,
    turn_element_lists,
    turn_source_lookup,
};

inline constexpr int section_count = 16;

// Bytes, by section number.
using Section_sizes = std::array<std::int64_t, section_count>;

// File_sections are the sixteen sections of an index's five data files.
class File_sections {
public:
    // The files are named `base_path` and a suffix. Sections that have no bytes stay closed. Those
    // of a small index are copied, so that a solve survives that the files are copied over or their
    // drive is pulled out.
    void open(const std::string& base_path, const Section_sizes& sizes,
              const Section_sizes& mapped_sizes);
    void close() noexcept;

    // Throws Transportation_network_file_open_exception unless all five files can be read.
    static void check_files(const std::string& base_path);

    const File_section& operator[](Section section) const { return sections_[int(section)]; }

    // As after a copy over the open files.
    bool have_changed() const { return have_changed_(false); }

    // Throws Transportation_network_file_io_exception if what has been read since they were opened
    // may not be theirs.
    void check_after_reading() const;

private:
    bool have_changed_(bool only_needed) const;

    std::array<File_section, section_count> sections_;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
