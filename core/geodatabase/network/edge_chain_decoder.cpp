/*
 * Unpacks the record of one line feature into elements, junctions and positions. decode() reads
 * the parts in the order they are stored, and each step needs the counts from the one before:
 * codes, gap mask, ids, then positions. The pieces' ends follow from their order; those of the
 * hyperedges come last, by matching brackets. The vectors are reused, so each call replaces the
 * record before.
 */
#include "core/geodatabase/network/edge_chain_decoder.h"

#include "core/geodatabase/base/exceptions.h"

#include <deque>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

constexpr const char* chain_operation = "Edge_chain_decoder::decode";

void require_sound_chain(bool condition) {
    if (!condition)
        throw Common::Internal_error_exception(chain_operation, this_library);
}

} // namespace

void Edge_chain_decoder::decode(Bytes record) {
    Record_reader reader(record, chain_operation);
    reader.take(sizeof(std::int32_t)); // the feature's handle
    const std::int64_t junction_count = read_codes_(reader);
    const std::int64_t hyperedge_count = std::ranges::count_if(elements_, &Element::opens);
    // Four junctions and one hyperedge make 3 + 1 = 4 elements. Gaps neither open nor close
    // anything, so counting brackets before they are inserted is correct.
    const std::int64_t element_count = junction_count - 1 + hyperedge_count;
    require_sound_chain(hyperedge_count == std::ranges::count_if(elements_, &Element::closes) &&
                        element_count >= std::ssize(elements_));
    // The mask is in the record only if some elements have no code.
    if (element_count > std::ssize(elements_))
        insert_gaps_(reader, element_count);
    read_ids_(reader, junction_count);
    read_positions_(reader);
    for (std::int32_t piece = 0; piece < junction_count - 1; ++piece) {
        elements_[piece].from = piece;
        elements_[piece].to = piece + 1;
    }
    if (hyperedge_count > 0)
        match_brackets_();
}

// Reads the two bits of each element that has an edge, and returns the number of junctions. What
// the codes leave of their last byte tells that number if it can.
std::int64_t Edge_chain_decoder::read_codes_(Record_reader& reader) {
    enum Code { plain, opening, closing, last };
    elements_.clear();
    unsigned bits = 0;
    for (unsigned code = plain; code != last; bits >>= 2) {
        if (elements_.size() % 4 == 0)
            bits = reader.read_byte();
        // Codes lie four to a byte, lowest bits first. The one marked last still stands for an
        // element, a plain one.
        code = bits & 3;
        elements_.push_back({0, code == opening, code == closing});
    }
    // The byte 0x0B holds the code 3 and leaves binary 10, two bits wide, so there are 3
    // junctions. If nothing is left, a varint follows, and 5 means 7 junctions.
    return bits != 0 ? std::int64_t(std::bit_width(bits)) + 1 : reader.read_varint() + 2;
}

void Edge_chain_decoder::insert_gaps_(Record_reader& reader, std::int64_t element_count) {
    const std::uint8_t* mask = reader.take((element_count + 7) / 8);
    std::int64_t coded = std::ssize(elements_);
    elements_.resize(element_count);
    // Going backwards spreads the coded elements in place without overwriting any not yet moved.
    // With A and B coded and the mask 010, B moves to 2, 1 becomes a gap and A stays at 0.
    for (std::int64_t i = element_count - 1; i >= 0; --i) {
        const bool is_gap = mask[i / 8] >> i % 8 & 1;
        require_sound_chain(is_gap ? coded <= i : coded > 0);
        elements_[i] = is_gap ? Element{-1, false, false} : elements_[--coded];
    }
}

void Edge_chain_decoder::read_ids_(Record_reader& reader, std::int64_t junction_count) {
    std::int32_t largest = 0;
    for (Element& element : elements_) {
        if (element.edge != -1)
            largest = std::max(largest, element.edge = reader.read_varint());
    }
    // The ids depend on the largest stored number, which is known only after the first pass.
    // Junctions have a largest of their own.
    for (Element& element : elements_) {
        if (element.edge != -1)
            element.edge = from_max_delta(element.edge, largest);
    }
    junctions_.clear();
    while (std::ssize(junctions_) < junction_count)
        junctions_.push_back(reader.read_varint());
    largest = std::ranges::max(junctions_);
    for (std::int32_t& junction : junctions_)
        junction = from_max_delta(junction, largest);
}

void Edge_chain_decoder::read_positions_(Record_reader& reader) {
    positions_.assign(1, 0);
    // Only the inner junctions have stored positions; the ends are 0 and 1. Four junctions thus
    // take two floats.
    while (positions_.size() + 1 < junctions_.size()) {
        const double position = load_unaligned<float>(reader.take(sizeof(float)));
        // Written as a negation so that NaN fails too.
        if (!(position >= positions_.back() && position <= 1))
            throw_corrupt_index(chain_operation);
        positions_.push_back(position);
    }
    positions_.push_back(1);
}

// Each hyperedge takes the first opening bracket in the queue that a closing one follows directly.
// Those before it go to the back, where the hyperedges' own brackets join them for the next level.
// So each level of the hierarchy takes a round, and no network has more than a few.
void Edge_chain_decoder::match_brackets_() {
    constexpr std::int64_t most_rounds = 64;
    // Bounds the turning of the queue, which would never end if no opening bracket met a closing
    // one.
    std::int64_t moves_left = most_rounds * std::ssize(elements_);
    struct Bracket {
        std::int32_t position;
        bool opens;
    };
    std::deque<Bracket> queue;
    for (std::size_t i = 0; i < elements_.size(); ++i) {
        Element& element = elements_[i];
        if (i >= junctions_.size() - 1 && element.edge != -1) {
            require_sound_chain(queue.size() >= 2);
            for (; !queue[0].opens || queue[1].opens; --moves_left) {
                require_sound_chain(moves_left > 0);
                queue.push_back(queue.front());
                queue.pop_front();
            }
            element.from = queue[0].position;
            element.to = queue[1].position;
            // Turning the queue can bring an opening bracket before a closing one from further
            // back on the line.
            require_sound_chain(element.from < element.to);
            queue.erase(queue.begin(), queue.begin() + 2);
        }
        // Must follow the matching, since a hyperedge that is itself a bracket has its ends only
        // then.
        if (element.opens || element.closes)
            queue.push_back({element.opens ? element.from : element.to, element.opens});
    }
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
