#include "core/map_renderer/canvas/spare_memory.h"

#include "core/common/background_task.h"

#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Clock = std::chrono::steady_clock;

constexpr Clock::rep nothing_owed = 0;
std::atomic<Clock::rep> last_heavy_work = nothing_owed;

// A bitmap keeps memory that was made for a larger one.
std::size_t capacity_of(Raster::Bitmap& bitmap) {
    return malloc_usable_size(bitmap.bytes().data());
}

class Spare_bitmaps {
public:
    static Spare_bitmaps& instance() {
        // Never destroyed: a pass may still be drawing while the process ends.
        static Spare_bitmaps& bitmaps = *new Spare_bitmaps;
        return bitmaps;
    }

    // One whose memory suits that many bytes; null if there is none.
    std::unique_ptr<Raster::Bitmap> take(std::size_t size) {
        const std::lock_guard lock(mutex_);
        const auto suits = [size](const auto& bitmap) {
            return capacity_of(*bitmap) >= size && capacity_of(*bitmap) / 2 <= size;
        };
        const auto found = std::ranges::find_if(bitmaps_, suits);
        if (found == bitmaps_.end())
            return nullptr;
        auto bitmap = std::move(*found);
        bitmaps_.erase(found);
        return bitmap;
    }

    // Unless there are enough, of the large ones first of all.
    void keep(std::unique_ptr<Raster::Bitmap> bitmap) {
        const std::lock_guard lock(mutex_);
        std::size_t total = 0;
        for (const auto& each : bitmaps_)
            total += capacity_of(*each);
        if (total < (most_bitmaps - 1) * capacity_of(*bitmap) && bitmaps_.size() < most_bitmaps)
            bitmaps_.push_back(std::move(bitmap));
    }

    void drop_all() {
        const std::lock_guard lock(mutex_);
        bitmaps_.clear();
    }

private:
    static constexpr std::size_t most_bitmaps = 6;

    Spare_bitmaps() {
        bitmaps_.reserve(most_bitmaps); // so that `keep` cannot fail

        // Left to itself, the allocator takes the size of the first large block that is freed for a
        // common one, and from then on keeps all of up to that size.
        mallopt(M_MMAP_THRESHOLD, 1 << 20);
        mallopt(M_TRIM_THRESHOLD, 4 << 20);
    }

    std::mutex mutex_;
    std::vector<std::unique_ptr<Raster::Bitmap>> bitmaps_;
};

void give_back_memory() {
    constexpr std::size_t much = 32 << 20;

    Spare_bitmaps::instance().drop_all();
    if (mallinfo2().fordblks > much)
        malloc_trim(0);
}

std::shared_ptr<Raster::Bitmap> shared_until_spare(std::unique_ptr<Raster::Bitmap> bitmap) {
    return {bitmap.release(), [](Raster::Bitmap* spare) {
                Spare_bitmaps::instance().keep(std::unique_ptr<Raster::Bitmap>(spare));
            }};
}

} // namespace

std::shared_ptr<Raster::Bitmap> create_passing_bitmap() {
    return shared_until_spare(std::make_unique<Raster::Bitmap>());
}

std::shared_ptr<Raster::Bitmap> create_passing_bitmap(int width, int height) {
    const std::int64_t size = std::int64_t{4} * width * height;
    auto bitmap = size > 0 ? Spare_bitmaps::instance().take(std::size_t(size)) : nullptr;
    if (!bitmap)
        bitmap = std::make_unique<Raster::Bitmap>();
    return bitmap->allocate(width, height) ? shared_until_spare(std::move(bitmap)) : nullptr;
}

void note_end_of_heavy_work() {
    last_heavy_work = Clock::now().time_since_epoch().count();
}

void give_back_memory_at_rest() {
    constexpr Clock::duration rest = std::chrono::seconds(2);

    Clock::rep last = last_heavy_work;
    if (last != nothing_owed && Clock::now().time_since_epoch().count() - last > rest.count() &&
        last_heavy_work.compare_exchange_strong(last, nothing_owed))
        Common::run_in_background("give_back_memory", give_back_memory, Common::Task_priority::low);
}

} // namespace Vorl_runtimecore::Map_renderer
