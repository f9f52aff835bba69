#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Tile_storage {

// A growable row of bits that knows how many are set. It needs no memory as long as they have all
// been clear, or all set. Indexes outside it read as clear, and are ignored when written.
class Bit_set {
public:
    Bit_set() = default;

    // All clear. A negative size counts as 0.
    explicit Bit_set(int size) { set_size(size); }

    // Bit i is bit i % 32 of word i / 32. The bits are counted, whatever `count` says, unless there
    // are no words: then it is 0 for all clear, or `size` for all set. Throws
    // Invalid_argument_exception for any other such count, a negative size and too few words.
    Bit_set(std::span<const std::uint32_t> words, int size, int count);

    // Hands over the words, if there are any, and leaves the set empty.
    std::vector<std::uint32_t> move();

    int get_size() const { return size_; }
    int num_dwords_used_() const { return static_cast<int>((size_ + std::int64_t{31}) / 32); }

    // The number of set bits: of all, and of those up to and including `last`.
    int count() const { return count_; }
    int count(int last) const;

    // New bits are clear.
    void set_size(int size);

    // Appends `bit_count` bits. Throws Out_of_range_exception if an int cannot count them.
    void extend(int bit_count, bool value);

    bool is_set(int index) const;
    void set(int index) { set_range(index, index); }
    void clear(int index) { clear_range(index, index); }
    void set_all() { set_range(0, size_ - 1); }
    void clear_all() { clear_range(0, size_ - 1); }

    // From `first` to `last`, both ends included.
    void set_range(int first, int last) { assign_range_(first, last, true); }
    void clear_range(int first, int last) { assign_range_(first, last, false); }

    // The nearest set bit after or before `index`; -1 if there is none.
    int get_next_set(int index) const;
    int get_prev_set(int index) const;

    // These three throw Invalid_argument_exception for a set of another size.
    void and_(const Bit_set& other);
    void or_(const Bit_set& other);
    void xor_(const Bit_set& other);
    void not_();

    bool equals(const Bit_set& other) const;

private:
    bool is_uniform_() const { return count_ == 0 || count_ == size_; }
    void alloc_bits_();

    // Also clears what lies beyond the size.
    void calc_num_set_();

    void assign_range_(int first, int last, bool value);
    void check_same_size_(const Bit_set& other) const;

    template <class Operation>
    void combine_(const Bit_set& other, Operation operation);

    std::vector<std::uint32_t> words_; // may be empty while the set is uniform
    int size_ = 0;
    int count_ = 0;
};

} // namespace Vorl_runtimecore::Tile_storage
