/*
 * Reads a level-two dictionary from its stream: first a head with the key count and the fields,
 * then the tuples, which go to a sparse array that answers the lookups.
 */
#include "core/geocoding/dictionaries/dictionary_l2.h"

namespace Vorl_runtimecore::Geocoding {

void Dictionary_l2_impl::get_fields(Bit_stream& stream, Field_ids field_ids,
                                    std::vector<std::uint32_t>& out) {
    read_head_(stream, field_ids, out);
}

void Dictionary_l2_impl::initialize(std::shared_ptr<Bit_stream> stream, Field_ids field_ids,
                                    bool with_cache) {
    // The head must be read first, because that moves the stream on to where the tuples are
    // initialized from.
    key_count_ = read_head_(*stream, field_ids, fields_);
    tuples_->initialize(std::move(stream), with_cache);
}

std::uint32_t Dictionary_l2_impl::read_head_(Bit_stream& stream, Field_ids field_ids,
                                             std::vector<std::uint32_t>& fields) {
    stream.skip_bits(32);
    const std::uint32_t key_count = stream.read_uint32();
    fields.clear();
    for (std::uint32_t left = stream.read_uint32(); left > 0; --left)
        fields.push_back(read_field_id(stream, field_ids));
    return key_count;
}

} // namespace Vorl_runtimecore::Geocoding
