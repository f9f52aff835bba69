#pragma once

#include "sample_data/locator/format/bits.h"
#include "sample_data/locator/format/encoding.h"

#include <optional>
#include <span>
#include <vector>

namespace Sample_data::Locator {

// A Sequence codes numbers that are known beforehand, as differences under a Huffman code. Its head
// comes first in the file; its values follow in their order, with anything else between them.
class Sequence {
public:
    struct Form {
        int version = 0;                        // or 1
        int width = 32;                         // or 64
        std::optional<std::uint64_t> base = {}; // in place of what the encoding would choose
    };

    Sequence(std::span<const std::uint64_t> values, Form form, const Encoding& encoding);

    void write_head(Bits& bits) const;
    void write_next(Bits& bits);

private:
    struct Step {
        bool repeats = false;
        unsigned symbol = 0;
        std::uint64_t rest = 0; // the bits of the magnitude below its highest
    };
    struct Code {
        std::uint64_t bits = 0;
        int length = 0;
    };

    Step step_by(std::uint64_t difference) const;
    void build_tree();
    void write_table(Bits& bits) const;

    Form form_;
    Encoding encoding_;
    std::uint64_t scale_ = 1;
    std::vector<Step> steps_;
    std::size_t next_ = 0;
    std::vector<unsigned> leaves_;   // their symbols
    std::vector<unsigned> children_; // two for each inner node
    std::vector<Code> codes_;        // by symbol
};

} // namespace Sample_data::Locator
