/*
 * Stores bits in 32-bit words next to a running count, and answers from the count alone while the
 * bits are all equal. Words are allocated once a change makes the set mixed, and they may stay
 * when it becomes uniform again. Two rules hold between calls: a mixed set has its words, and the
 * bits of the last word beyond the size are clear. Counting, searching, comparing and growing
 * depend on both.
 */
#include "core/tile_storage/bit_set.h"

#include "core/common/exception.h"

#include <bit>
#include <functional>
#include <limits>
#include <utility>

namespace Vorl_runtimecore::Tile_storage {

namespace {

constexpr std::uint32_t all_bits = 0xFFFFFFFF;

// Within the word of the bit, itself included.
std::uint32_t bits_up_to(int index) {
    // For index 34, which is bit 2 of its word, this is 0x00000007 and bits_from gives 0xFFFFFFFC.
    // Both contain bit 2, so their intersection can describe a single bit.
    return all_bits >> (31 - index % 32);
}
std::uint32_t bits_from(int index) {
    return all_bits << index % 32;
}

} // namespace

Bit_set::Bit_set(std::span<const std::uint32_t> words, int size, int count)
    : size_(size), count_(count) {
    if (size < 0 || (words.empty() ? !is_uniform_() : std::ssize(words) < num_dwords_used_()))
        throw Common::Invalid_argument_exception("The words do not fit the bit set.",
                                                 Common::Library::map_renderer);
    if (!words.empty()) {
        // Surplus words are dropped before counting, as the last word kept must be the one that
        // holds the end of the set.
        words_.assign(words.begin(), words.begin() + num_dwords_used_());
        calc_num_set_();
    }
}

// A uniform set may have no words to give, so the size and count must be asked for beforehand if
// they matter.
std::vector<std::uint32_t> Bit_set::move() {
    size_ = count_ = 0;
    return std::exchange(words_, {});
}

int Bit_set::count(int last) const {
    if (last < 0 || count_ == 0)
        return 0;
    if (last >= size_ - 1)
        return count_;
    if (count_ == size_)
        return last + 1;
    // The set is mixed from here on, so the words exist. For `last` = 40 the mask on word 1 is
    // 0x1FF, for bits 32 to 40, and word 0 is counted whole.
    int result = std::popcount(words_[last / 32] & bits_up_to(last));
    for (int i = 0; i < last / 32; ++i)
        result += std::popcount(words_[i]);
    return result;
}

void Bit_set::set_size(int size) {
    size = std::max(size, 0);
    // A clear set can grow and any uniform one can shrink without words. A full set that grows
    // becomes mixed, as its new bits are clear.
    if (words_.empty() && (count_ == 0 || size <= size_)) {
        size_ = size;
        count_ = std::min(count_, size);
        return;
    }
    alloc_bits_();
    // The bits to be cut off are cleared while the old size still holds, which keeps the count
    // right and the tail clear. Going from 40 to 10 clears bits 10 to 39, then drops word 1. When
    // growing, the range is empty.
    clear_range(size, size_ - 1);
    size_ = size;
    words_.resize(num_dwords_used_());
}

void Bit_set::extend(int bit_count, bool value) {
    if (bit_count <= 0)
        return;
    if (bit_count > std::numeric_limits<int>::max() - size_)
        throw Common::Out_of_range_exception("The bit set is too large.",
                                             Common::Library::map_renderer);
    // An empty set also passes here, with 0 of 0 bits set, and so becomes full without words.
    if (value && words_.empty() && count_ == size_) {
        count_ = size_ += bit_count;
        return;
    }
    set_size(size_ + bit_count);
    if (value)
        set_range(size_ - bit_count, size_ - 1);
}

bool Bit_set::is_set(int index) const {
    if (index < 0 || index >= size_)
        return false;
    return is_uniform_() ? count_ != 0 : words_[index / 32] >> index % 32 & 1;
}

int Bit_set::get_next_set(int index) const {
    if (count_ == 0 || index >= size_ - 1)
        return -1;
    // A negative index starts the search at bit 0, so -1 begins a walk over the set bits.
    const int first = std::max(index + 1, 0);
    if (count_ == size_)
        return first;
    // The mask hides the bits before the start in the first word only; the loop then replaces it
    // by all bits.
    std::uint32_t mask = bits_from(first);
    for (int i = first / 32; i < std::ssize(words_); ++i, mask = all_bits)
        if (const std::uint32_t word = words_[i] & mask)
            return i * 32 + std::countr_zero(word);
    return -1;
}

int Bit_set::get_prev_set(int index) const {
    if (count_ == 0 || index <= 0)
        return -1;
    // An index beyond the end searches from the last bit.
    const int last = std::min(index, size_) - 1;
    if (count_ == size_)
        return last;
    std::uint32_t mask = bits_up_to(last);
    for (int i = last / 32; i >= 0; --i, mask = all_bits)
        if (const std::uint32_t word = words_[i] & mask)
            return i * 32 + 31 - std::countl_zero(word);
    return -1;
}

// Both sets must have the same size and `other` must have words, which the callers ensure by
// handling a uniform `other` themselves.
template <class Operation>
void Bit_set::combine_(const Bit_set& other, Operation operation) {
    alloc_bits_();
    for (std::size_t i = 0; i < words_.size(); ++i)
        words_[i] = operation(words_[i], other.words_[i]);
    calc_num_set_();
}

void Bit_set::and_(const Bit_set& other) {
    check_same_size_(other);
    if (other.count_ == 0)
        clear_all();
    else if (count_ != 0 && !other.is_uniform_())
        combine_(other, std::bit_and{});
}

void Bit_set::or_(const Bit_set& other) {
    check_same_size_(other);
    if (other.count_ == size_)
        set_all();
    else if (count_ != size_ && !other.is_uniform_())
        combine_(other, std::bit_or{});
}

void Bit_set::xor_(const Bit_set& other) {
    check_same_size_(other);
    if (other.count_ == size_)
        not_();
    else if (!other.is_uniform_())
        combine_(other, std::bit_xor{});
}

void Bit_set::not_() {
    count_ = size_ - count_;
    for (std::uint32_t& word : words_)
        word = ~word;
    // The inversion has also set the unused bits of the last word, which must be clear again.
    if (!words_.empty())
        words_.back() &= bits_up_to(size_ - 1);
}

bool Bit_set::equals(const Bit_set& other) const {
    // Equal size and count settle it for uniform sets, of which one may have words and the other
    // none.
    return size_ == other.size_ && count_ == other.count_ &&
           (is_uniform_() || words_ == other.words_);
}

void Bit_set::alloc_bits_() {
    if (!words_.empty() || size_ == 0)
        return;
    words_.assign(num_dwords_used_(), count_ == 0 ? 0 : all_bits);
    // A full set of 40 bits gets the words 0xFFFFFFFF and 0x000000FF.
    words_.back() &= bits_up_to(size_ - 1);
}

void Bit_set::calc_num_set_() {
    if (!words_.empty())
        words_.back() &= bits_up_to(size_ - 1);
    count_ = 0;
    for (const std::uint32_t word : words_)
        count_ += std::popcount(word);
}

void Bit_set::assign_range_(int first, int last, bool value) {
    first = std::max(first, 0);
    last = std::min(last, size_ - 1);
    // The count at which the whole set already has this value, so that there is nothing to do.
    const int uniform_count = value ? size_ : 0;
    if (first > last || count_ == uniform_count)
        return;
    if (words_.empty() && first == 0 && last == size_ - 1) {
        count_ = uniform_count;
        return;
    }
    alloc_bits_();
    for (int i = first / 32; i <= last / 32; ++i) {
        // For bits 30 to 33 the masks are 0xC0000000 in word 0 and 0x00000003 in word 1. Within a
        // single word both ends apply.
        const std::uint32_t mask = (i == first / 32 ? bits_from(first) : all_bits) &
                                   (i == last / 32 ? bits_up_to(last) : all_bits);
        const std::uint32_t word = value ? words_[i] | mask : words_[i] & ~mask;
        // Only bits that really change alter the count, so writing a range twice does no harm.
        count_ += std::popcount(word) - std::popcount(words_[i]);
        words_[i] = word;
    }
}

void Bit_set::check_same_size_(const Bit_set& other) const {
    if (other.size_ != size_)
        throw Common::Invalid_argument_exception("The bit sets differ in size.",
                                                 Common::Library::map_renderer);
}

} // namespace Vorl_runtimecore::Tile_storage
