#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// Junction_marks say what a search has done at each junction. Their memory, and the time to clear
// them, grow with the part of the network that was searched.
class Junction_marks {
public:
    enum class Mark : std::uint8_t {
        none,
        expanded,  // some edges that go on from it have labels
        exhausted, // all have, and no later arrival can better one
    };

    Mark get(std::uint32_t junction) const {
        const std::size_t page = junction / page_size;
        return page < pages_.size() && pages_[page] ? (*pages_[page])[junction % page_size]
                                                    : Mark::none;
    }

    void set(std::uint32_t junction, Mark mark) {
        const std::size_t page = junction / page_size;
        if (page >= pages_.size())
            pages_.resize(page + 1);
        if (!pages_[page])
            pages_[page] = std::make_unique<Page>();
        (*pages_[page])[junction % page_size] = mark;
    }

    void clear() { pages_.clear(); }

private:
    static constexpr std::size_t page_size = 2048;
    using Page = std::array<Mark, page_size>;

    std::vector<std::unique_ptr<Page>> pages_;
};

} // namespace Vorl_runtimecore::Dromik
