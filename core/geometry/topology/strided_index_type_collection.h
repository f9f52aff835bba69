#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// A pool of records with a fixed number of 64-bit fields: the nodes of the topological structures.
//
// A record's handle is its address, so a field costs one memory access, and stays valid until the
// record is deleted; -1 means none. Handles are not checked. A record also has a small index, for
// side arrays, which it keeps when it is reused.
class Strided_index_type_collection {
public:
    explicit Strided_index_type_collection(int field_count) : field_count_(field_count) {}

    Strided_index_type_collection(Strided_index_type_collection&& other) noexcept { swap_(other); }
    Strided_index_type_collection& operator=(Strided_index_type_collection&& other) noexcept {
        swap_(other);
        return *this;
    }

    // Markers for owners to use where -1 has a meaning already.
    static constexpr std::int64_t impossible_index_2() { return -2; }
    static constexpr std::int64_t impossible_index_3() { return -3; }

    // Whether this can be a record's handle; it may be a deleted record's.
    static constexpr bool is_valid_element(std::int64_t handle) { return handle > 0; }

    static std::int64_t get_field(std::int64_t handle, int field) { return record_(handle)[field]; }
    static void set_field(std::int64_t handle, int field, std::int64_t value) {
        record_(handle)[field] = value;
    }
    std::int64_t element_to_index(std::int64_t handle) const {
        return get_field(handle, field_count_);
    }

    // A record whose fields are all -1. Deleted records are reused first, the latest first.
    std::int64_t new_element() {
        std::int64_t* record;
        if (free_ != -1) {
            record = record_(free_);
            free_ = record[0];
        } else {
            if (fresh_ == fresh_end_) [[unlikely]]
                find_fresh_slot_();
            record = fresh_;
            fresh_ += field_count_ + 1;
            record[field_count_] = next_index_++;
        }
        std::fill_n(record, field_count_, -1);
        ++size_;
        return reinterpret_cast<std::int64_t>(record);
    }

    void delete_element(std::int64_t handle) {
        --size_;
        if (element_to_index(handle) + 1 != next_index_) {
            set_field(handle, 0, free_);
            free_ = handle;
            return;
        }
        --next_index_;
        if (record_(handle) + field_count_ + 1 == fresh_)
            fresh_ = record_(handle);
        else // it lies in the block before
            fresh_ = fresh_end_ = nullptr;
    }

    // Indices start again at 0. `release` also frees the memory.
    void delete_all(bool release);

    // These exchange fields, not indices.
    void swap(std::int64_t a, std::int64_t b) {
        for (int field = 0; field < field_count_; ++field)
            swap_field(a, b, field);
    }
    static void swap_field(std::int64_t a, std::int64_t b, int field) {
        std::swap(record_(a)[field], record_(b)[field]);
    }

    // Live records.
    std::int64_t size() const { return size_; }

    // Records that fit without another allocation; every index is below it.
    std::int64_t capacity() const { return capacity_; }

    // Never shrinks.
    void set_capacity(std::int64_t count);

    std::int64_t estimate_memory_size() const;

private:
    struct Block {
        std::unique_ptr<std::int64_t[]> words;
        std::int64_t first_index;
        std::int64_t record_count;
    };

    static std::int64_t* record_(std::int64_t handle) {
        return reinterpret_cast<std::int64_t*>(handle);
    }
    void find_fresh_slot_();
    void swap_(Strided_index_type_collection& other) noexcept;

    int field_count_ = 1;       // the index follows the fields
    std::vector<Block> blocks_; // each doubles the capacity, so small shapes stay cheap
    std::int64_t free_ = -1;    // chained through field 0
    std::int64_t* fresh_ = nullptr;
    std::int64_t* fresh_end_ = nullptr;
    std::int64_t next_index_ = 0;
    std::int64_t size_ = 0;
    std::int64_t capacity_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
