#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

class Memory_manager;

// A Memory_consumer is a storage whose cache lives on a share of a memory budget. All amounts are
// bytes.
class Memory_consumer {
public:
    virtual ~Memory_consumer() = default;

    // What cannot be released.
    virtual std::uint64_t mc_get_unajustable_mem() const = 0;

    // What the cache would hold with everything in it; 0 without a cache.
    virtual std::uint64_t mc_get_adjustable_mem_max() const = 0;

    virtual std::uint64_t mc_get_adjustable_mem_used() const = 0;
    virtual std::uint64_t mc_get_adjustable_mem_limit() const = 0;

    // Evicts until the cache fits, and returns the limit now in effect.
    virtual std::uint64_t mc_set_adjustable_mem_limit(std::uint64_t limit) = 0;

    // Says to whom, and under which index, lookups are reported. A null manager detaches.
    virtual void mc_set_memory_manager(std::uint32_t index, Memory_manager* manager) = 0;
};

// This is the base of a consumer whose cache lives in one of its members.
class Memory_consumer_proxy : public Memory_consumer {
public:
    std::uint64_t mc_get_unajustable_mem() const override;
    std::uint64_t mc_get_adjustable_mem_max() const override;
    std::uint64_t mc_get_adjustable_mem_used() const override;
    std::uint64_t mc_get_adjustable_mem_limit() const override;
    std::uint64_t mc_set_adjustable_mem_limit(std::uint64_t limit) override;
    void mc_set_memory_manager(std::uint32_t index, Memory_manager* manager) override;

protected:
    // May be null.
    virtual Memory_consumer* _mc_get_child_consumer() const = 0;
    virtual std::uint64_t _mc_get_own_consumption() const = 0;
};

// A Memory_manager divides one budget among the caches of one or several locators.
//
// It takes no lock, and any `cache_hit` may evict blocks of any consumer. So all who share a
// manager must also share one lock around everything that reads their storages.
class Memory_manager {
public:
    virtual ~Memory_manager() = default;

    // Counts one lookup. An unknown index is ignored.
    virtual void cache_hit(std::uint32_t index, bool hit) = 0;

    // Gives out no memory yet: call `set_memory_size` when all consumers are there.
    virtual void add_memory_consumer(std::string name,
                                     std::shared_ptr<Memory_consumer> consumer) = 0;

    // Gives each consumer the same fraction of its maximum. Does nothing for the current size.
    virtual void set_memory_size(std::uint64_t bytes) = 0;

    // The totals of the limits, the amounts used and the maxima, each with the unadjustable memory.
    virtual void get_memory_info(std::uint64_t& allowed, std::uint64_t& allocated,
                                 std::uint64_t& size, std::uint64_t& unadjustable) const = 0;
};

// This manager moves memory, every ten thousand lookups, to the consumers that miss most.
class Memory_manager_impl final : public Memory_manager {
public:
    Memory_manager_impl() = default;
    Memory_manager_impl(const Memory_manager_impl&) = delete;
    Memory_manager_impl& operator=(const Memory_manager_impl&) = delete;
    ~Memory_manager_impl() override { clear(); }

    void cache_hit(std::uint32_t index, bool hit) override;
    void add_memory_consumer(std::string name, std::shared_ptr<Memory_consumer> consumer) override;
    void set_memory_size(std::uint64_t bytes) override;
    void get_memory_info(std::uint64_t& allowed, std::uint64_t& allocated, std::uint64_t& size,
                         std::uint64_t& unadjustable) const override;

    // Detaches and releases all consumers.
    void clear();

    // Writes a table of the consumers to the standard output.
    void log_memory_consumption() const;

private:
    struct Consumer_info {
        bool is_starved() const;
        bool is_idle() const { return hits == managed_hits && misses == managed_misses; }

        std::string name;
        std::shared_ptr<Memory_consumer> consumer;
        std::uint64_t hits = 0;
        std::uint64_t misses = 0;
        std::uint64_t managed_hits = 0; // as of the last management
        std::uint64_t managed_misses = 0;
    };

    void manage_();
    void shrink_();
    void grow_(std::int64_t cache_count);
    void rebalance_();

    // Sets a consumer's limit to what it uses plus `change`, and books the difference.
    void resize_(Memory_consumer& consumer, std::int64_t change);

    std::vector<Consumer_info> consumers_;
    std::uint64_t call_count_ = 0;
    std::int64_t free_memory_ = 0;
    std::uint64_t memory_size_ = 1 << 30;
};

} // namespace Vorl_runtimecore::Geocoding
