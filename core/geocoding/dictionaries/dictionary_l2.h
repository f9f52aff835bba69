#pragma once

#include "core/geocoding/dictionaries/dictionary.h"
#include "core/geocoding/storage/field_ids.h"
#include "core/geocoding/storage/sparse_array.h"

namespace Vorl_runtimecore::Geocoding {

// This level-two dictionary is read from an item of the locator's data, by one thread at a time.
class Dictionary_l2_impl final : public Dictionary_l2, public Memory_consumer_proxy {
public:
    // Reads only the fields at the start of the item, where the stream must stand.
    static void get_fields(Bit_stream& stream, Field_ids field_ids,
                           std::vector<std::uint32_t>& out);

    // The cache remembers tuples that found nothing.
    void initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids, bool with_cache);

    bool find(std::span<const std::uint32_t> tuple, std::uint32_t& id) override {
        return tuples_->at(tuple, id);
    }
    bool find(std::span<const std::uint32_t> tuple, std::vector<std::uint32_t>& ids) override {
        return tuples_->at(tuple, ids);
    }
    std::size_t num_fields() const override { return fields_.size(); }
    std::uint32_t get_field(std::size_t position) const override { return fields_.at(position); }
    std::uint32_t num_keys() const override { return key_count_; }

private:
    // Returns the number of keys.
    static std::uint32_t read_head_(Bit_stream& stream, Field_ids field_ids,
                                    std::vector<std::uint32_t>& fields);

    Memory_consumer* _mc_get_child_consumer() const override { return tuples_.get(); }
    std::uint64_t _mc_get_own_consumption() const override {
        return sizeof *this + 4 * fields_.size();
    }

    std::unique_ptr<Sparse_array> tuples_ = std::make_unique<Sparse_array>();
    std::vector<std::uint32_t> fields_;
    std::uint32_t key_count_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
