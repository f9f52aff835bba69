#include "core/geocoding/base/browsers.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geocoding {

std::shared_ptr<Search_browser_range> Search_browser_range::create(std::vector<Range> ranges) {
    auto browser = std::make_shared<Search_browser_range>();
    browser->set_ranges(std::move(ranges));
    return browser;
}

void Search_browser_range::set_ranges(std::vector<Range> ranges) {
    ranges_ = std::move(ranges);
    std::sort(ranges_.begin(), ranges_.end());
    reset();
}

bool Search_browser_range::next(Search_result_item* item) {
    if (range_ >= ranges_.size())
        return false;
    const auto [first, last] = ranges_[range_];
    if (last < first)
        return false;
    *item = {.id = static_cast<std::uint32_t>(first + taken_++)};
    if (item->id == last) {
        ++range_;
        taken_ = 0;
    }
    return true;
}

std::shared_ptr<Search_browser_vector>
Search_browser_vector::create(std::vector<Search_result_item> items) {
    auto browser = std::make_shared<Search_browser_vector>();
    browser->set_array(std::move(items));
    return browser;
}

std::shared_ptr<Search_browser_vector>
Search_browser_vector::create(std::span<const std::uint32_t> ids) {
    auto browser = std::make_shared<Search_browser_vector>();
    browser->set_array(ids);
    return browser;
}

void Search_browser_vector::set_array(std::vector<Search_result_item> items) {
    using Item = Search_result_item;
    // Costs come from a file, so a score need not be a number. Such a score comes last.
    const auto quality = [](const Item& item) {
        return std::pair(std::isnan(item.score) ? HUGE_VAL : -item.score, !item.exact);
    };
    std::ranges::sort(items, {}, [&](const Item& i) { return std::pair(i.id, quality(i)); });
    items.erase(std::unique(items.begin(), items.end(),
                            [](const Item& a, const Item& b) { return a.id == b.id; }),
                items.end());
    std::ranges::sort(items, {}, [&](const Item& i) { return std::pair(quality(i), i.id); });
    items_ = std::make_shared<const std::vector<Item>>(std::move(items));
    reset();
}

void Search_browser_vector::set_array(std::span<const std::uint32_t> ids) {
    std::vector<Search_result_item> items;
    items.reserve(ids.size());
    for (const std::uint32_t id : ids)
        items.push_back({.id = id});
    set_array(std::move(items));
}

bool Search_browser_vector::next(Search_result_item* item) {
    if (!items_ || position_ >= items_->size())
        return false;
    *item = (*items_)[position_++];
    return true;
}

std::shared_ptr<Search_browser> Search_browser_vector::clone() const {
    auto browser = std::make_shared<Search_browser_vector>();
    browser->items_ = items_;
    return browser;
}

void Search_browser_simple::append(std::uint32_t id) {
    ids_.push_back(id);
    sorted_ = false;
}

void Search_browser_simple::clear() {
    ids_.clear();
    position_ = 0;
}

void Search_browser_simple::sort_array() {
    std::sort(ids_.begin(), ids_.end());
    ids_.erase(std::unique(ids_.begin(), ids_.end()), ids_.end());
    sorted_ = true;
}

void Search_browser_simple::reset() {
    if (!sorted_)
        sort_array();
    position_ = 0;
}

bool Search_browser_simple::next(Search_result_item* item) {
    if (position_ >= ids_.size())
        return false;
    item->id = ids_[position_++];
    return true;
}

std::shared_ptr<Search_browser> Search_browser_simple::clone() const {
    auto browser = std::make_shared<Search_browser_simple>(*this);
    browser->reset();
    return browser;
}

std::shared_ptr<Match_browser_vector>
Match_browser_vector::create(std::vector<Match_result_item> items) {
    auto browser = std::make_shared<Match_browser_vector>();
    browser->set_array(std::move(items));
    return browser;
}

void Match_browser_vector::set_array(std::vector<Match_result_item> items) {
    items_ = std::move(items);
    std::ranges::sort(items_, std::greater<>(), &Match_result_item::length);
    reset();
}

bool Match_browser_vector::next(Match_result_item* item) {
    if (position_ >= items_.size())
        return false;
    *item = items_[position_++];
    return true;
}

std::shared_ptr<Match_browser> Match_browser_vector::clone() const {
    auto browser = std::make_shared<Match_browser_vector>();
    browser->items_.reserve(items_.size());
    for (const Match_result_item& item : items_)
        browser->items_.push_back({item.length, item.browser->clone()});
    return browser;
}

} // namespace Vorl_runtimecore::Geocoding
