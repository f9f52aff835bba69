#include "core/geocoding/storage/memory_manager.h"

#include <algorithm>
#include <iomanip>
#include <iostream>
#include <sstream>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr std::uint64_t mebibyte = 1 << 20;
constexpr std::uint64_t minimum_headroom = 20 * mebibyte;
constexpr double share_given_out = 0.8;
constexpr std::uint64_t management_period = 10000;

// No machine has this much, and the signed sums of the management cannot overflow below it.
constexpr std::uint64_t largest_budget = std::uint64_t{1} << 56;

} // namespace

std::uint64_t Memory_consumer_proxy::mc_get_unajustable_mem() const {
    const Memory_consumer* child = _mc_get_child_consumer();
    return _mc_get_own_consumption() + (child ? child->mc_get_unajustable_mem() : 0);
}

std::uint64_t Memory_consumer_proxy::mc_get_adjustable_mem_max() const {
    const Memory_consumer* child = _mc_get_child_consumer();
    return child ? child->mc_get_adjustable_mem_max() : 0;
}

std::uint64_t Memory_consumer_proxy::mc_get_adjustable_mem_used() const {
    const Memory_consumer* child = _mc_get_child_consumer();
    return child ? child->mc_get_adjustable_mem_used() : 0;
}

std::uint64_t Memory_consumer_proxy::mc_get_adjustable_mem_limit() const {
    const Memory_consumer* child = _mc_get_child_consumer();
    return child ? child->mc_get_adjustable_mem_limit() : 0;
}

std::uint64_t Memory_consumer_proxy::mc_set_adjustable_mem_limit(std::uint64_t limit) {
    Memory_consumer* child = _mc_get_child_consumer();
    return child ? child->mc_set_adjustable_mem_limit(limit) : 0;
}

void Memory_consumer_proxy::mc_set_memory_manager(std::uint32_t index, Memory_manager* manager) {
    if (Memory_consumer* child = _mc_get_child_consumer())
        child->mc_set_memory_manager(index, manager);
}

// A consumer is starved with fewer than five hits to a miss, over enough lookups to tell.
bool Memory_manager_impl::Consumer_info::is_starved() const {
    const std::uint64_t new_hits = hits - managed_hits;
    const std::uint64_t new_misses = misses - managed_misses;
    return new_hits + new_misses > 100 && new_hits < 5 * new_misses;
}

void Memory_manager_impl::cache_hit(std::uint32_t index, bool hit) {
    if (index >= consumers_.size())
        return;
    ++(hit ? consumers_[index].hits : consumers_[index].misses);
    if (++call_count_ % management_period == 0)
        manage_();
}

void Memory_manager_impl::add_memory_consumer(std::string name,
                                              std::shared_ptr<Memory_consumer> consumer) {
    consumers_.push_back({std::move(name), std::move(consumer)});
    consumers_.back().consumer->mc_set_memory_manager(
        static_cast<std::uint32_t>(consumers_.size() - 1), this);
}

void Memory_manager_impl::set_memory_size(std::uint64_t bytes) {
    if (bytes == memory_size_)
        return;
    std::uint64_t unadjustable = 0, maximum = 0;
    for (const Consumer_info& info : consumers_) {
        unadjustable += info.consumer->mc_get_unajustable_mem();
        maximum += info.consumer->mc_get_adjustable_mem_max();
    }
    memory_size_ = std::max(std::min(bytes, largest_budget), unadjustable + minimum_headroom);
    if (maximum == 0)
        return;

    const auto budget =
        static_cast<std::uint64_t>(double(memory_size_ - unadjustable) * share_given_out);
    const double ratio = double(budget) / double(maximum);
    for (const Consumer_info& info : consumers_) {
        if (const auto limit = static_cast<std::uint64_t>(
                double(info.consumer->mc_get_adjustable_mem_max()) * ratio))
            info.consumer->mc_set_adjustable_mem_limit(limit);
    }
}

void Memory_manager_impl::get_memory_info(std::uint64_t& allowed, std::uint64_t& allocated,
                                          std::uint64_t& size, std::uint64_t& unadjustable) const {
    allowed = allocated = size = unadjustable = 0;
    for (const Consumer_info& info : consumers_) {
        const std::uint64_t fixed = info.consumer->mc_get_unajustable_mem();
        unadjustable += fixed;
        allowed += fixed + info.consumer->mc_get_adjustable_mem_limit();
        allocated += fixed + info.consumer->mc_get_adjustable_mem_used();
        size += fixed + info.consumer->mc_get_adjustable_mem_max();
    }
}

void Memory_manager_impl::clear() {
    for (const Consumer_info& info : consumers_)
        info.consumer->mc_set_memory_manager(0, nullptr);
    consumers_.clear();
}

void Memory_manager_impl::log_memory_consumption() const {
    std::ostringstream report;
    report.imbue(std::locale::classic());
    report << std::fixed << std::setprecision(2) << std::left
           << "\n----------------- Memeory usage -----------------------\n";
    const auto column = [&](const char* label, auto value) {
        report << std::setw(15) << label << std::setw(10) << value;
    };
    for (const Consumer_info& info : consumers_) {
        column("Cache Hits = ", info.hits);
        column(", Cache Miss = ", info.misses);
        column(", Unadj = ", double(info.consumer->mc_get_unajustable_mem()) / mebibyte);
        column(", Allowed = ", double(info.consumer->mc_get_adjustable_mem_limit()) / mebibyte);
        column(", Allocated = ", double(info.consumer->mc_get_adjustable_mem_used()) / mebibyte);
        column(", Size = ", double(info.consumer->mc_get_adjustable_mem_max()) / mebibyte);
        report << ", " << info.name << '\n';
    }
    std::uint64_t allowed, allocated, size, unadjustable;
    get_memory_info(allowed, allocated, size, unadjustable);
    report << "Total allowed = " << allowed / mebibyte
           << ", Total allocated = " << allocated / mebibyte << ", Total size = " << size / mebibyte
           << ", Total unadjustable = " << unadjustable / mebibyte << "\n\n";
    std::cout << report.str() << std::flush;
}

void Memory_manager_impl::manage_() {
    std::uint64_t taken = 0;
    std::int64_t cache_count = 0;
    for (const Consumer_info& info : consumers_) {
        taken += info.consumer->mc_get_unajustable_mem();
        if (info.consumer->mc_get_adjustable_mem_max() != 0) {
            taken += info.consumer->mc_get_adjustable_mem_limit();
            ++cache_count;
        }
    }
    free_memory_ = static_cast<std::int64_t>(memory_size_ - taken);

    if (free_memory_ <= 0)
        shrink_();
    if (free_memory_ <= 0)
        rebalance_();
    else if (cache_count > 0)
        grow_(cache_count);

    for (Consumer_info& info : consumers_) {
        info.managed_hits = info.hits;
        info.managed_misses = info.misses;
    }
}

void Memory_manager_impl::shrink_() {
    for (const Consumer_info& info : consumers_) {
        Memory_consumer& consumer = *info.consumer;
        const std::uint64_t used = consumer.mc_get_adjustable_mem_used();
        const std::uint64_t limit = consumer.mc_get_adjustable_mem_limit();
        if (consumer.mc_get_adjustable_mem_max() != 0 && used < limit)
            free_memory_ +=
                static_cast<std::int64_t>(limit - consumer.mc_set_adjustable_mem_limit(used));
    }
}

void Memory_manager_impl::grow_(std::int64_t cache_count) {
    const std::int64_t step = std::max<std::int64_t>(free_memory_ / (2 * cache_count), mebibyte);
    for (const Consumer_info& info : consumers_) {
        Memory_consumer& consumer = *info.consumer;
        const std::uint64_t used = consumer.mc_get_adjustable_mem_used();
        if (free_memory_ > 0 && info.misses != info.managed_misses &&
            used >= consumer.mc_get_adjustable_mem_limit() &&
            used < consumer.mc_get_adjustable_mem_max())
            resize_(consumer, step);
    }
}

void Memory_manager_impl::rebalance_() {
    const std::int64_t starved =
        std::count_if(consumers_.begin(), consumers_.end(),
                      [](const Consumer_info& info) { return info.is_starved(); });
    if (starved == 0)
        return;
    // The members of a large composite have small caches, and are asked one after the other. So
    // those that nobody asks now give all they have.
    for (const Consumer_info& info : consumers_) {
        const std::uint64_t used = info.consumer->mc_get_adjustable_mem_used();
        if (!info.is_starved() && info.consumer->mc_get_adjustable_mem_max() != 0 &&
            (used > mebibyte || info.is_idle()))
            resize_(*info.consumer, -static_cast<std::int64_t>(std::min(used, mebibyte)));
    }
    if (free_memory_ <= 0)
        return;
    const std::int64_t share = free_memory_ / starved;
    for (const Consumer_info& info : consumers_) {
        if (info.is_starved())
            resize_(*info.consumer, share);
    }
}

void Memory_manager_impl::resize_(Memory_consumer& consumer, std::int64_t change) {
    const std::uint64_t used = consumer.mc_get_adjustable_mem_used();
    free_memory_ +=
        static_cast<std::int64_t>(used - consumer.mc_set_adjustable_mem_limit(used + change));
}

} // namespace Vorl_runtimecore::Geocoding
