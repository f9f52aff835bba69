#include "core/geocoding/storage/relationship.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

enum class Field_compression_type : std::uint32_t { uint32, uint64, string };

template <class Element>
std::unique_ptr<Memory_consumer> open_field_of(const std::shared_ptr<Bit_stream>& stream,
                                               std::uint32_t position) {
    auto storage = std::make_unique<Compressed_storage<Element>>();
    storage->initialize(stream, position, 2000);
    return storage;
}

std::unique_ptr<Memory_consumer> open_field(const std::shared_ptr<Bit_stream>& stream,
                                            Field_compression_type kind, std::uint32_t position) {
    switch (kind) {
    case Field_compression_type::uint32:
        return open_field_of<std::uint32_t>(stream, position);
    case Field_compression_type::uint64:
        return open_field_of<std::uint64_t>(stream, position);
    case Field_compression_type::string:
        return open_field_of<std::wstring>(stream, position);
    }
    throw std::runtime_error("Invalid file format");
}

[[noreturn]] void throw_damaged_links() {
    throw_unsupported_format("A list of links in the locator's data is damaged");
}

} // namespace

Comp_id_enum::Comp_id_enum(std::span<const std::uint32_t> entries) {
    constexpr std::uint32_t run_mark = 0xFFFFFFFF;
    constexpr std::uint32_t pair_bit = 0x80000000;
    runs_.reserve(entries.size());
    for (std::size_t i = 0; i < entries.size(); ++i) {
        if (entries[i] != run_mark) {
            runs_.push_back({entries[i] & ~pair_bit, entries[i] & pair_bit ? 2u : 1u});
            continue;
        }
        if (entries.size() - i < 3 || entries[i + 2] > UINT32_MAX - entries[i + 1])
            throw_damaged_links();
        if (entries[i + 2] != 0)
            runs_.push_back({entries[i + 1], entries[i + 2]});
        i += 2;
    }
}

bool Comp_id_enum::next(Search_result_item* item) {
    if (run_ == runs_.size())
        return false;
    *item = {.id = runs_[run_].first + taken_};
    if (++taken_ == runs_[run_].count) {
        ++run_;
        taken_ = 0;
    }
    return true;
}

std::shared_ptr<Results_browser<Search_result_item>> Comp_id_enum::clone() const {
    auto copy = std::make_shared<Comp_id_enum>(*this);
    copy->reset();
    return copy;
}

void Relationship_impl::get_fields(Bit_stream& stream, Field_ids field_ids,
                                   std::vector<std::uint32_t>& out) {
    out.clear();
    stream.skip_bits(32); // reserved
    for (std::uint32_t left = stream.read_uint32(); left > 0; --left)
        out.push_back(read_field_id(stream, field_ids));
}

void Relationship_impl::initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids) {
    id_count_ = 0;
    get_fields(*stream, field_ids, fields_);
    links_ = std::make_unique<Compressed_storage_uint32>();
    links_->initialize(stream, stream->get_position(), 1000);
    const std::uint32_t id_count = links_->at(0);
    if (id_count >= links_->size())
        throw_damaged_links();
    id_count_ = id_count;
}

std::shared_ptr<Results_browser<Search_result_item>>
Relationship_impl::get_links(std::uint32_t id) {
    if (id >= id_count_)
        throw_damaged_links();
    const std::uint64_t list = links_->at(id + 1);
    return std::make_shared<Comp_id_enum>(links_->read(list + 1, links_->at(list)));
}

std::uint32_t Relationship_impl::get_field(std::size_t position) const {
    if (position >= fields_.size())
        throw std::out_of_range("Field position is out of range");
    return fields_[position];
}

void Relationship_reverse_impl::initialize(std::shared_ptr<Bit_stream> stream,
                                           Field_ids field_ids) {
    deinitialize();
    stream->set_position(0);
    Relationship_impl::get_fields(*stream, field_ids, fields_);
    record_count_ = stream->read_uint32();
    if (stream->read_uint32() != fields_.size())
        throw std::runtime_error("Invalid file");

    std::vector<std::uint32_t> kinds(fields_.size()), positions(fields_.size());
    for (std::uint32_t& kind : kinds)
        kind = stream->read_uint32();
    for (std::uint32_t& position : positions)
        position = stream->read_uint32();

    std::uint64_t index_bytes = 0;
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        storages_.push_back(open_field(stream, Field_compression_type{kinds[i]}, positions[i]));
        // Many fields that all point to one large index must not fill the memory.
        index_bytes += storages_.back()->mc_get_unajustable_mem();
        stream->require_plausible(index_bytes / 4);
    }
}

void Relationship_reverse_impl::deinitialize() {
    record_count_ = 0;
    fields_.clear();
    storages_.clear();
}

template <class Element>
bool Relationship_reverse_impl::read_(std::uint32_t record, std::size_t field, Element& out) {
    auto* storage = field < storages_.size()
                        ? dynamic_cast<Compressed_storage<Element>*>(storages_[field].get())
                        : nullptr;
    if (storage)
        out = storage->at(record);
    return storage != nullptr;
}

bool Relationship_reverse_impl::get_value(std::uint32_t record, std::size_t field,
                                          std::uint32_t& out) {
    return read_(record, field, out);
}

bool Relationship_reverse_impl::get_value(std::uint32_t record, std::size_t field,
                                          std::uint64_t& out) {
    return read_(record, field, out);
}

bool Relationship_reverse_impl::get_value(std::uint32_t record, std::size_t field,
                                          std::wstring& out) {
    if (read_(record, field, out))
        return true;
    if (std::uint32_t narrow = 0; read_(record, field, narrow))
        out = std::to_wstring(narrow);
    else if (std::uint64_t wide = 0; read_(record, field, wide))
        out = std::to_wstring(wide);
    else
        return false;
    return true;
}

std::uint32_t Relationship_reverse_impl::get_field(std::size_t position) const {
    if (position >= fields_.size())
        throw std::out_of_range("field index is out of range");
    return fields_[position];
}

std::uint64_t Relationship_reverse_impl::mc_get_unajustable_mem() const {
    return 160 + 5 * fields_.size() + total_(&Memory_consumer::mc_get_unajustable_mem);
}

std::uint64_t Relationship_reverse_impl::mc_get_adjustable_mem_max() const {
    return total_(&Memory_consumer::mc_get_adjustable_mem_max);
}

std::uint64_t Relationship_reverse_impl::mc_get_adjustable_mem_used() const {
    return total_(&Memory_consumer::mc_get_adjustable_mem_used);
}

std::uint64_t Relationship_reverse_impl::mc_get_adjustable_mem_limit() const {
    return total_(&Memory_consumer::mc_get_adjustable_mem_limit);
}

std::uint64_t Relationship_reverse_impl::mc_set_adjustable_mem_limit(std::uint64_t limit) {
    for (const auto& storage : storages_)
        storage->mc_set_adjustable_mem_limit(limit / storages_.size());
    return mc_get_adjustable_mem_limit();
}

void Relationship_reverse_impl::mc_set_memory_manager(std::uint32_t index,
                                                      Memory_manager* manager) {
    for (const auto& storage : storages_)
        storage->mc_set_memory_manager(index, manager);
}

std::uint64_t Relationship_reverse_impl::total_(std::uint64_t (Memory_consumer::*amount)()
                                                    const) const {
    std::uint64_t total = 0;
    for (const auto& storage : storages_)
        total += (*storage.*amount)();
    return total;
}

} // namespace Vorl_runtimecore::Geocoding
