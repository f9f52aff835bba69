#pragma once

#include "core/geocoding/base/results_browser.h"
#include "core/geocoding/storage/compressed_storage.h"
#include "core/geocoding/storage/field_ids.h"

#include <variant>

namespace Vorl_runtimecore::Geocoding {

// A Comp_id_enum walks the ids of one list of links. It needs no storage any more.
class Comp_id_enum final : public Results_browser<Search_result_item> {
public:
    // An entry is an id; or, with its top bit set, that id and the next; or all ones, followed by
    // the first id and the length of a run. A broken run throws Unsupported_file_format_exception.
    explicit Comp_id_enum(std::span<const std::uint32_t> entries);

    void reset() override { run_ = taken_ = 0; }
    bool next(Search_result_item* item) override;
    bool has_results() const override { return !runs_.empty(); }
    std::shared_ptr<Results_browser> clone() const override;

private:
    struct Run {
        std::uint32_t first;
        std::uint32_t count; // never 0
    };

    std::vector<Run> runs_;
    std::uint32_t run_ = 0;
    std::uint32_t taken_ = 0;
};

// A Relationship gives the records that each id of a dictionary is linked to.
class Relationship {
public:
    virtual ~Relationship() = default;

    virtual std::uint32_t num_ids() const = 0;

    // Throws Unsupported_file_format_exception for an id that is not below `num_ids`.
    virtual std::shared_ptr<Results_browser<Search_result_item>> get_links(std::uint32_t id) = 0;

    // A position beyond the fields throws std::out_of_range.
    virtual std::size_t num_fields() const = 0;
    virtual std::uint32_t get_field(std::size_t position) const = 0;
};

// Calls `take` with each id that `id` is linked to, for as long as it returns true. A link that is
// not below `target_count` throws Unsupported_file_format_exception.
template <class Take>
void for_each_link(Relationship& relationship, std::uint32_t id, std::uint32_t target_count,
                   Take take) {
    const auto links = relationship.get_links(id);
    links->reset();
    for (Search_result_item link; links->next(&link);) {
        if (link.id >= target_count)
            throw_unsupported_format("A link in the locator's data leads nowhere");
        if (!take(link.id))
            return;
    }
}

// This relationship is read from an item of the locator's data, by one thread at a time.
class Relationship_impl final : public Relationship, public Memory_consumer_proxy {
public:
    // Reads only the fields at the start of the item, where the stream must stand.
    static void get_fields(Bit_stream& stream, Field_ids field_ids,
                           std::vector<std::uint32_t>& out);

    void initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids);

    std::uint32_t num_ids() const override { return id_count_; }
    std::shared_ptr<Results_browser<Search_result_item>> get_links(std::uint32_t id) override;
    std::size_t num_fields() const override { return fields_.size(); }
    std::uint32_t get_field(std::size_t position) const override;

private:
    Memory_consumer* _mc_get_child_consumer() const override { return links_.get(); }
    std::uint64_t _mc_get_own_consumption() const override { return 280 + 4 * fields_.size(); }

    std::vector<std::uint32_t> fields_;
    std::unique_ptr<Compressed_storage_uint32> links_;
    std::uint32_t id_count_ = 0;
};

// A Relationship_reverse is the table of the records, with one value for each record and field.
class Relationship_reverse {
public:
    virtual ~Relationship_reverse() = default;

    // `field` is a position. These are false when there is no such field, or when it is of another
    // kind; a number can be read as text too. A record beyond the stored ones throws
    // Unsupported_file_format_exception.
    virtual bool get_value(std::uint32_t record, std::size_t field, std::uint32_t& out) = 0;
    virtual bool get_value(std::uint32_t record, std::size_t field, std::uint64_t& out) = 0;
    virtual bool get_value(std::uint32_t record, std::size_t field, std::wstring& out) = 0;

    virtual std::uint32_t num_records() const = 0;

    // A position beyond the fields throws std::out_of_range.
    virtual std::size_t num_fields() const = 0;
    virtual std::uint32_t get_field(std::size_t position) const = 0;
};

// This table is read from an item of the locator's data, by one thread at a time. Each field is a
// storage of its own, with an equal share of the memory limit.
class Relationship_reverse_impl final : public Relationship_reverse, public Memory_consumer {
public:
    // Throws std::runtime_error for a list of fields that contradicts itself or has unknown kinds.
    void initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids);
    void deinitialize();

    bool get_value(std::uint32_t record, std::size_t field, std::uint32_t& out) override;
    bool get_value(std::uint32_t record, std::size_t field, std::uint64_t& out) override;
    bool get_value(std::uint32_t record, std::size_t field, std::wstring& out) override;
    std::uint32_t num_records() const override { return record_count_; }
    std::size_t num_fields() const override { return fields_.size(); }
    std::uint32_t get_field(std::size_t position) const override;

    std::uint64_t mc_get_unajustable_mem() const override;
    std::uint64_t mc_get_adjustable_mem_max() const override;
    std::uint64_t mc_get_adjustable_mem_used() const override;
    std::uint64_t mc_get_adjustable_mem_limit() const override;
    std::uint64_t mc_set_adjustable_mem_limit(std::uint64_t limit) override;
    void mc_set_memory_manager(std::uint32_t index, Memory_manager* manager) override;

private:
    template <class Element>
    bool read_(std::uint32_t record, std::size_t field, Element& out);
    std::uint64_t total_(std::uint64_t (Memory_consumer::*amount)() const) const;

    std::uint32_t record_count_ = 0;
    std::vector<std::uint32_t> fields_;
    std::vector<std::unique_ptr<Memory_consumer>> storages_; // a Compressed_storage for each field
};

} // namespace Vorl_runtimecore::Geocoding
