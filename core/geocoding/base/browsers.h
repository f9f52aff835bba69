#pragma once

#include "core/geocoding/base/results_browser.h"

#include <span>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

using Search_browser = Results_browser<Search_result_item>;

// A Match_result_item holds the keys that match the first `length` characters of a text.
struct Match_result_item {
    std::uint64_t length = 0;
    std::shared_ptr<Search_browser> browser;
};

using Match_browser = Results_browser<Match_result_item>;

// This browser walks ranges of ids in the order of their first ids, all with the score 0.
// Overlapping ranges are each walked in full; a range that ends before it begins ends the walk.
class Search_browser_range final : public Search_browser {
public:
    using Range = std::pair<std::uint32_t, std::uint32_t>; // both ends are included

    static std::shared_ptr<Search_browser_range> create(std::vector<Range> ranges);
    void set_ranges(std::vector<Range> ranges);

    void reset() override { range_ = taken_ = 0; }
    bool next(Search_result_item* item) override;
    bool has_results() const override { return !ranges_.empty(); }
    std::shared_ptr<Search_browser> clone() const override { return create(ranges_); }

private:
    std::vector<Range> ranges_;
    std::size_t range_ = 0;
    std::uint64_t taken_ = 0;
};

// This browser gives each id once, with its highest score: the best first, then the exact ones,
// then by id. Clones share the items.
class Search_browser_vector final : public Search_browser {
public:
    static std::shared_ptr<Search_browser_vector> create(std::vector<Search_result_item> items);
    static std::shared_ptr<Search_browser_vector> create(std::span<const std::uint32_t> ids);
    void set_array(std::vector<Search_result_item> items);
    void set_array(std::span<const std::uint32_t> ids);

    void reset() override { position_ = 0; }
    bool next(Search_result_item* item) override;
    bool has_results() const override { return items_ && !items_->empty(); }
    std::shared_ptr<Search_browser> clone() const override;

private:
    std::shared_ptr<const std::vector<Search_result_item>> items_;
    std::size_t position_ = 0;
};

// This browser collects ids. After `reset`, it gives each once, in ascending order, and writes
// nothing but the id into an item.
class Search_browser_simple final : public Search_browser {
public:
    void append(std::uint32_t id);
    void clear();
    void sort_array();

    void reset() override;
    bool next(Search_result_item* item) override;
    bool has_results() const override { return !ids_.empty(); }
    std::shared_ptr<Search_browser> clone() const override;

private:
    std::vector<std::uint32_t> ids_;
    std::size_t position_ = 0;
    bool sorted_ = false;
};

// This browser gives matches, the longest first. A clone has browsers of its own in its items.
class Match_browser_vector final : public Match_browser {
public:
    static std::shared_ptr<Match_browser_vector> create(std::vector<Match_result_item> items);
    void set_array(std::vector<Match_result_item> items);

    void reset() override { position_ = 0; }
    bool next(Match_result_item* item) override;
    bool has_results() const override { return !items_.empty(); }
    std::shared_ptr<Match_browser> clone() const override;

private:
    std::vector<Match_result_item> items_;
    std::size_t position_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
