/*
 * Turns a list of numbers into prefix-coded bits. The constructor does the work: it scales the
 * values, takes each as a difference from a base or from the value before, splits that into a
 * symbol and plain bits, and builds the tree from the counts of the symbols. The writers read the
 * result: write_head gives the tree, and write_next gives one value a call, in order, as next_
 * advances. A call beyond the last value throws.
 */
#include "sample_data/locator/format/numbers.h"

#include <algorithm>
#include <numeric>
#include <queue>

namespace Sample_data::Locator {

namespace {

// A symbol holds the width of a magnitude, a sign and the lowest bit of the difference.
constexpr unsigned c_symbol_count = 64 * 4;

int width_of(std::size_t value) {
    return std::max(1, int(std::bit_width(value)));
}

} // namespace

Sequence::Sequence(std::span<const std::uint64_t> values, Form form, const Encoding& encoding)
    : form_(form), encoding_(encoding) {
    if (encoding.scaled) {
        std::uint64_t divisor = 0;
        for (const std::uint64_t value : values)
            divisor = std::gcd(divisor, value);
        // Zeros do not change a gcd, so a list that is empty or all zeros leaves 0, by which
        // nothing could be divided.
        scale_ = std::max<std::uint64_t>(divisor, 1);
    }
    if (!form_.base && encoding.from_base && !values.empty())
        form_.base = std::ranges::min(values) / scale_;

    // Starting from 0 makes a first value of 0 a repeat when repeat bits are on.
    std::uint64_t previous = 0;
    steps_.reserve(values.size());
    for (const std::uint64_t scaled : values) {
        const std::uint64_t value = scaled / scale_;
        steps_.push_back(encoding.repeat_bits && value == previous
                             ? Step{.repeats = true}
                             : step_by(value - form_.base.value_or(previous)));
        previous = value;
    }
    build_tree();
}

Sequence::Step Sequence::step_by(std::uint64_t difference) const {
    // The difference has wrapped as unsigned, so it is first read as signed at the form's width.
    // 13 gives half 6, three bits wide, so the symbol is 3 * 4 + 1 = 13 and the rest 6 - 4 = 2. -5
    // gives half -3, magnitude 2, symbol 2 * 4 + 2 + 1 = 11 and rest 0.
    const std::int64_t half =
        (form_.width == 32 ? std::int32_t(difference) : std::int64_t(difference)) >> 1;
    const std::uint64_t magnitude = std::uint64_t(half < 0 ? ~half : half);
    return {.symbol = unsigned(std::bit_width(magnitude) << 2 | (half < 0) << 1 | (difference & 1)),
            .rest = magnitude - std::bit_floor(magnitude)};
}

void Sequence::build_tree() {
    std::vector<std::size_t> counts(c_symbol_count);
    for (const Step& step : steps_)
        counts[step.symbol] += !step.repeats;
    for (unsigned symbol = 0; symbol < c_symbol_count; ++symbol)
        if (counts[symbol] != 0)
            leaves_.push_back(symbol);
    // A lone leaf is the root itself, and its code has length 0.
    if (leaves_.empty())
        leaves_.push_back(0);

    // The inner nodes are numbered downwards, so that the root, which is made last, is node 0.
    const unsigned inner_count = unsigned(leaves_.size()) - 1;
    using Weighted = std::pair<std::size_t, unsigned>;
    std::priority_queue<Weighted, std::vector<Weighted>, std::greater<>> lightest;
    for (unsigned leaf = 0; leaf < leaves_.size(); ++leaf)
        lightest.emplace(counts[leaves_[leaf]], inner_count + leaf);
    children_.resize(2 * inner_count);
    // Counts of 5, 2 and 1 belong to leaves numbered 2, 3 and 4. Node 1 joins 4 and 3, then node 0
    // joins 1 and 2, so children_ is 1, 2, 4, 3.
    for (unsigned node = inner_count; node-- > 0;) {
        std::size_t weight = 0;
        for (const unsigned side : {0u, 1u}) {
            weight += lightest.top().first;
            children_[2 * node + side] = lightest.top().second;
            lightest.pop();
        }
        lightest.emplace(weight, node);
    }

    std::vector<Code> node_codes(inner_count + leaves_.size());
    // A parent has a lower number than its inner children, so its code is ready before theirs are
    // made. The root's choice is the lowest bit: the counts 5, 2 and 1 get the codes 1 in one bit,
    // then 2 and 0 in two.
    for (unsigned child = 0; child < children_.size(); ++child) {
        const Code parent = node_codes[child / 2];
        node_codes[children_[child]] = {parent.bits | std::uint64_t(child % 2) << parent.length,
                                        parent.length + 1};
    }
    codes_.resize(c_symbol_count);
    for (unsigned leaf = 0; leaf < leaves_.size(); ++leaf)
        codes_[leaves_[leaf]] = node_codes[inner_count + leaf];
}

void Sequence::write_head(Bits& bits) const {
    const bool in_tree = encoding_.symbols == Encoding::Symbols::in_tree;
    bits.add(encoding_.repeat_bits);
    bits.add(false); // no value marks the end
    bits.add(form_.base.has_value());
    if (form_.base)
        bits.add_groups(*form_.base);
    bits.add(scale_ != 1);
    if (scale_ != 1)
        bits.add_groups(scale_);
    bits.add(in_tree);

    const int leaf_width = width_of(in_tree ? leaves_.back() : leaves_.size() - 1);
    for (const std::size_t number : {leaves_.size(), std::size_t(leaf_width)}) {
        if (form_.version == 0)
            bits.add_u32(number);
        else
            bits.add_groups(number);
    }
    // The highest node number is 2 * inner_count, which is also children_.size(), so this width
    // holds every child.
    for (const unsigned child : children_)
        bits.add(child, width_of(children_.size()));
    for (std::size_t leaf = 0; leaf < leaves_.size(); ++leaf)
        bits.add(in_tree ? leaves_[leaf] : leaf, leaf_width);
    if (!in_tree)
        write_table(bits);
}

void Sequence::write_table(Bits& bits) const {
    const bool integers =
        form_.version != 0 || encoding_.symbols == Encoding::Symbols::integer_table;
    bits.add_groups(leaves_.size());
    if (form_.version == 0)
        bits.add(integers);
    if (integers) {
        for (const unsigned symbol : leaves_)
            bits.add_groups(symbol);
        return;
    }

    bits.add_groups(leaves_.size()); // in bytes, of which each symbol takes one
    int width = 0;
    // The symbols 1, 5 and 11 have widths 1, 3 and 4, which are stored as the increases 1, 2 and
    // 1.
    for (const unsigned symbol : leaves_) {
        bits.add(false); // the symbols ascend, so their widths do
        bits.add_groups(std::uint64_t(width_of(symbol) - width));
        width = width_of(symbol);
        bits.add(symbol, width);
    }
}

void Sequence::write_next(Bits& bits) {
    const Step& step = steps_.at(next_++);
    if (encoding_.repeat_bits)
        bits.add(step.repeats);
    if (step.repeats)
        return;
    bits.add(codes_[step.symbol].bits, codes_[step.symbol].length);
    // The symbol gives the width of the magnitude, and so its highest set bit, which is left out
    // here.
    bits.add(step.rest, int(step.symbol >> 2) - 1);
}

} // namespace Sample_data::Locator
