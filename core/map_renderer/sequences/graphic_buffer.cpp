/*
 * Packs the vertices of many sequences into one GPU buffer and keeps the runs that draw them in
 * step with it. Adding, changing or removing a sequence is only bookkeeping under `mutex_`: its
 * bytes are counted, it is queued in `to_place_` or `to_refresh_`, and its section is marked
 * stale. `visit_sequences` then has `update_` place and upload what is queued, or lay out the
 * whole buffer anew, and build the stale sections. The runs are finalized and drawn after the
 * mutex is released. If an update fails, buffer and runs are dropped together, so that the next
 * visit rebuilds both.
 */
#include "core/map_renderer/sequences/graphic_buffer.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/hal/buffers.h"
#include "core/map_renderer/sequences/vector_pipeline.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

constexpr int gpu_vertex_bytes = Sequence_vertex_list::vertex_size_in_bytes;
constexpr std::int64_t vbo_min_bytes = 65536;
constexpr std::int64_t vbo_extra_bytes = 65536;
// Rounded down to whole vertices, since sizes and offsets go to the HAL as `int`.
constexpr std::int64_t vbo_max_bytes =
    std::numeric_limits<int>::max() / gpu_vertex_bytes * gpu_vertex_bytes;
constexpr std::int64_t bytes_of_16_bit_indices = 65536 * gpu_vertex_bytes;
constexpr std::size_t vertices_per_upload = 32768;
// `fit_section_` splits a section that exceeds twice this number, and lets one below a quarter of
// it absorb the next. The wide gap between the limits keeps a section from splitting and merging
// in turn.
constexpr std::size_t sequences_per_section = 1024;

// Clamped before the cast, so that a huge sequence cannot overflow the `int`.
int vertex_bytes_of(const Sequence& sequence) {
    return int(
        std::min(std::ssize(sequence.vertex_list().vertices()) * gpu_vertex_bytes, vbo_max_bytes));
}

[[noreturn]] void throw_buffer_failure(const char* message) {
    throw Common::Internal_error_exception(message, Common::Library::map_renderer);
}

// Unbinds in the destructor, and so also when the visitor throws. It keeps references only, so the
// device pointer and the buffer must outlive it.
class Vertex_buffer_binding {
public:
    Vertex_buffer_binding(const HAL::Device_ptr& device, HAL::Vertex_buffer& buffer)
        : device_(device), buffer_(buffer) {
        buffer.bind(device, gpu_vertex_bytes, 0);
    }
    Vertex_buffer_binding(const Vertex_buffer_binding&) = delete;
    ~Vertex_buffer_binding() { buffer_.unbind(device_); }

private:
    const HAL::Device_ptr& device_;
    HAL::Vertex_buffer& buffer_;
};

} // namespace

std::shared_ptr<Graphic_buffer>
Graphic_buffer::create(const std::shared_ptr<Vector_pipeline>& pipeline, HAL::Buffer_type type,
                       Graphic_buffer_update_mode mode) {
    // `add_to_buffer` hands out `weak_from_this()`, which needs an owning shared pointer; the
    // private key makes this the way to get a buffer.
    return std::make_shared<Graphic_buffer>(Private_key{}, pipeline, type, mode);
}

Graphic_buffer::Graphic_buffer(Private_key, const std::shared_ptr<Vector_pipeline>& pipeline,
                               HAL::Buffer_type type, Graphic_buffer_update_mode mode)
    : pipeline_(pipeline), buffer_type_(type), update_mode_(mode) {
    // The lowest key lets `section_of_` step back from any upper bound. This section is never
    // erased, not even when the buffer is empty.
    sections_.try_emplace({{INT_MIN, INT_MIN, SHRT_MIN}, 0});
}

// The sequences are not told: their owners may be using them, and find the buffer gone.
Graphic_buffer::~Graphic_buffer() = default;

// One that holds nothing on the GPU is no leak: its layer may have left a map that no longer draws.
void Graphic_buffer::print(std::ostream& out) const {
    if (vbo_)
        print_(out, "Graphic_buffer", id(), {vbo_.get()});
}

void Graphic_buffer::add_to_buffer(const Sequence_ptr& sequence) {
    if (sequence->vertex_list().is_indexed() != uses_index_buffer())
        throw Common::Invalid_argument_exception(
            "Tried to add a sequence that is not compatible with index buffers usage",
            Common::Library::map_renderer);
    if (sequence->in_buffer_ && sequence->buffer_.lock().get() == this)
        return;
    sequence->remove_from_buffer();

    const std::lock_guard lock(mutex_);
    // The sequence may still be here, waiting for an exchange to end. It is taken out completely
    // first, or its bytes would be counted twice.
    if (leaving_.erase(sequence.get()) > 0)
        remove_(sequence);
    // The hint makes this cheap for a sequence that draws last; any other still lands in its right
    // place.
    sequences_.emplace_hint(sequences_.end(), sequence);
    sequence->buffer_ = weak_from_this();
    sequence->placement_ = {this};
    sequence->in_buffer_ = true;
    if (holds_exchange_)
        arriving_.insert(sequence.get());
    queue_placement_(*sequence);
}

void Graphic_buffer::remove_from_buffer(const Sequence_ptr& sequence) {
    const std::lock_guard lock(mutex_);
    if (sequence->placement_.buffer != this)
        return;
    // What is on show has to stay until `show_exchange`. A sequence that only arrived during the
    // exchange was never shown, so it can go at once.
    if (holds_exchange_ && !arriving_.contains(sequence.get()))
        leaving_.insert(sequence.get());
    else
        remove_(sequence);
}

// The caller must hold a pointer of its own, because the sequence is still used after the set has
// dropped its one. `on_removed_` comes last, as it wipes the placement that `give_up_room_` reads.
void Graphic_buffer::remove_(const Sequence_ptr& sequence) {
    give_up_room_(*sequence);
    arriving_.erase(sequence.get());
    sequences_.erase(sequence);
    on_removed_(*sequence);
}

void Graphic_buffer::hold_exchange() {
    const std::lock_guard lock(mutex_);
    holds_exchange_ = true;
}

void Graphic_buffer::show_exchange() {
    std::vector<Sequence_ptr> removed; // they die without the lock
    const std::lock_guard lock(mutex_);
    // Both sets are emptied by the exchanges below before their members are handled, so `remove_`
    // cannot disturb the loop that calls it. The arrivals were already placed like other
    // sequences; marking their sections stale is what brings them into the runs.
    holds_exchange_ = false;
    for (const Sequence* sequence : std::exchange(arriving_, {}))
        on_sequence_properties_changed_(*sequence);
    for (Sequence* sequence : std::exchange(leaving_, {}))
        remove_(removed.emplace_back(sequence->shared_from_this()));
}

void Graphic_buffer::on_removed_(Sequence& sequence) {
    sequence.placement_ = {};
    sequence.in_buffer_ = false;
}

void Graphic_buffer::clear_buffer() {
    decltype(sequences_) former; // they die without the lock
    const std::lock_guard lock(mutex_);
    former.swap(sequences_);
    for (const Sequence_ptr& sequence : former)
        on_removed_(*sequence);
    arriving_.clear();
    leaving_.clear();
    to_place_.clear();
    to_refresh_.clear();
    // Dropped rather than released: the allocator is reset as well, and must not get back room
    // that it no longer manages.
    retired_blocks_.clear();
    free_blocks_.reset({}); // so the next visit lays everything out anew
    vertex_bytes_ = 0;
    // Keeps throttling from leaving the removed sequences on the screen.
    force_full_update_ = true;
    mark_all_sections_stale_();
    has_updates_ = true;
}

std::size_t Graphic_buffer::sequence_count() const {
    const std::lock_guard lock(mutex_);
    return sequences_.size();
}

// Counts the sequence's bytes and queues it for upload. `counted_bytes` remembers what was added,
// so that `give_up_room_` subtracts the same number even if the vertex list has changed since.
void Graphic_buffer::queue_placement_(Sequence& sequence) {
    Sequence::Placement& placement = sequence.placement_;
    placement.counted_bytes = vertex_bytes_of(sequence);
    vertex_bytes_ += placement.counted_bytes;
    // The limit itself already counts as too many, so a total of 65536 vertices trips it. The
    // exchange makes sure that this is reported once.
    if (buffer_type_ == HAL::Buffer_type::indices_16 && vertex_bytes_ >= bytes_of_16_bit_indices &&
        !std::exchange(index_overflow_, true))
        Common::report("Graphic_buffer: too many vertices for 16-bit indices");
    // Finding no room here is no error: the block stays unset, and `place_queued_` tries again
    // once the retired blocks are free.
    if (update_mode_ != Graphic_buffer_update_mode::deferred)
        placement.block = free_blocks_.allocate(placement.counted_bytes).value_or(Block{});
    to_place_.insert(&sequence);
    on_sequence_properties_changed_(sequence);
}

// Whether the sequence is still queued decides what becomes of its block. If it is, no run draws
// from the block yet, and others may have it at once. If not, the present runs may still read it,
// so it is retired until a visit that replaces them.
void Graphic_buffer::give_up_room_(Sequence& sequence) {
    const Block block = std::exchange(sequence.placement_.block, {});
    vertex_bytes_ -= std::exchange(sequence.placement_.counted_bytes, 0);
    to_refresh_.erase(&sequence);
    if (to_place_.erase(&sequence))
        free_blocks_.release(block);
    else
        retired_blocks_.push_back(block);
    on_sequence_properties_changed_(sequence);
}

void Graphic_buffer::on_sequence_content_changed_(Sequence& sequence,
                                                  Vertex_data_change_flags flags) {
    // Anything beyond new values in the same vertices may change their number, so the sequence
    // gets a new block. Otherwise the old block is rewritten, unless the sequence is queued
    // anyway, as that upload will read the new values.
    if (flags != Vertex_data_change_flags::vertex_data) {
        give_up_room_(sequence);
        queue_placement_(sequence);
    } else if (!to_place_.contains(&sequence)) {
        to_refresh_.insert(&sequence);
        // Most in-place changes leave the runs alone, but a reordered section has to be built
        // again, and without delay: `force_full_update_` overrides the throttling.
        if (Run_section& section = section_of_(sequence); section.is_reordered)
            section.is_stale = runs_are_stale_ = force_full_update_ = true;
        has_updates_ = true;
    }
}

void Graphic_buffer::on_sequence_properties_changed_(const Sequence& sequence) {
    section_of_(sequence).is_stale = true;
    runs_are_stale_ = true;
    has_updates_ = true;
}

// Finds the last section whose key is not above the sequence's. With sections starting at 10 and
// 20, a sequence at 19 belongs to the first and one at 20 to the second.
Run_section& Graphic_buffer::section_of_(const Sequence& sequence) {
    return std::prev(sections_.upper_bound(key_of_(&sequence)))->second;
}

void Graphic_buffer::mark_all_sections_stale_() {
    for (auto& [key, section] : sections_)
        section.is_stale = true;
    runs_are_stale_ = true;
}

// The set is ordered by a key that lives in the sequence itself, so the node must be out of the
// set while the z-order changes. Sections are marked before and after, because the old one loses
// the sequence and the new one gains it. The sequence must be in this buffer.
void Graphic_buffer::change_sequence_z_order_(Sequence& sequence, const Sequence_z_order& z_order) {
    on_sequence_properties_changed_(sequence);
    auto node = sequences_.extract(sequences_.find(&sequence));
    sequence.z_order_ = z_order;
    sequences_.insert(std::move(node));
    on_sequence_properties_changed_(sequence);
}

Geometry::Point_2D Graphic_buffer::world_origin() const {
    const std::lock_guard lock(origin_mutex_);
    return world_origin_;
}

void Graphic_buffer::on_world_origin_changed(const Geometry::Point_2D& origin) {
    const std::lock_guard lock(origin_mutex_);
    if (std::exchange(world_origin_, origin) != origin)
        has_updates_ = true;
}

// Reads atomics only and takes no lock. With the initial interval of 0 it is always true.
bool Graphic_buffer::interval_has_passed_() const {
    const std::chrono::duration<double, std::milli> passed =
        Clock::now() - last_update_time_.load();
    return passed.count() >= update_interval_ms_;
}

bool Graphic_buffer::vbo_update_required() const {
    return has_updates_ && interval_has_passed_();
}

void Graphic_buffer::visit_sequences(const HAL::Device_ptr& device,
                                     const std::shared_ptr<Sequence_visitor>& visitor,
                                     Allow_throttling throttling) {
    const auto pipeline = pipeline_.lock();
    if (!pipeline) {
        // Nothing can be drawn any more, so `vbo_update_required` should not go on asking for
        // frames on account of old changes.
        has_updates_ = false;
        return;
    }
    try {
        std::unique_lock lock(mutex_);
        const auto new_runs = update_(device, *visitor, throttling);
        // Finalizing and drawing can take long, and other threads may change sequences meanwhile.
        lock.unlock();
        for (Sequence_runs* runs : new_runs)
            runs->finalize_run_construction(device);
    } catch (...) {
        release_renderer_resources();
        throw;
    }

    // Only now, for the runs may show pictures that were made after the frame began.
    const auto has_runs = [](const Sections::value_type& entry) {
        return entry.second.runs && entry.second.runs->run_count() > 0;
    };
    // Runs exist only together with `vbo_`, as `release_renderer_resources` drops both; so the
    // buffer can be dereferenced once a run is found.
    if (std::ranges::none_of(sections_, has_runs) || !pipeline->prepare(device))
        return;
    const Vertex_buffer_binding binding(device, *vbo_);
    visitor->visit(*pipeline, {sections_, uploaded_origin_, uploaded_world_width_});
}

// Returns the runs that it has built.
std::vector<Sequence_runs*> Graphic_buffer::update_(const HAL::Device_ptr& device,
                                                    const Sequence_visitor& visitor,
                                                    Allow_throttling throttling) {
    std::unique_lock origin_lock(origin_mutex_);
    // The sum is finite only if both coordinates are, so one test finds NaN or infinity in either.
    if (!std::isfinite(world_origin_.x + world_origin_.y))
        world_origin_ = visitor.world_origin();
    const bool has_moved = std::exchange(uploaded_origin_, world_origin_) != world_origin_;
    // Cleared while both mutexes are held: a later change of the origin or of a sequence sets it
    // again and is not lost.
    has_updates_ = false;
    origin_lock.unlock();

    if (index_overflow_ || (!vbo_ && sequences_.empty())) {
        release_renderer_resources();
        return {};
    }
    for (auto& [key, section] : sections_)
        if (!section.suits(visitor.units_per_pixel()))
            section.is_stale = runs_are_stale_ = force_full_update_ = true;
    // A moved origin invalidates each vertex on the GPU, as they are stored relative to it.
    bool rebuild = !vbo_ || has_moved;
    const bool is_due = rebuild || force_full_update_ || throttling == Allow_throttling::no ||
                        interval_has_passed_();
    // Skipped while throttled, so queued sequences keep waiting; `upload_changed_` below still
    // sends those rewritten in place.
    if (runs_are_stale_ && is_due && !rebuild)
        rebuild = !place_queued_() || vbo_compact_required_();
    // A failed partial upload falls back to a full rebuild, which throws if it fails too. As a
    // rebuild moves the blocks, the runs of all sections are out of date afterwards.
    if (rebuild || !upload_changed_(device)) {
        rebuild_vbo_(device);
        mark_all_sections_stale_();
    } else if (!runs_are_stale_ || !is_due) {
        // The flag was cleared above, but the changes are only put off, so a later frame has to be
        // asked for again.
        if (runs_are_stale_)
            has_updates_ = true;
        return {};
    }

    runs_are_stale_ = force_full_update_ = false;
    last_update_time_ = Clock::now();
    return build_stale_sections_(visitor.units_per_pixel());
}

std::vector<Sequence_runs*> Graphic_buffer::build_stale_sections_(double units_per_pixel) {
    std::vector<Sequence_runs*> built;
    for (auto entry = sections_.begin(); entry != sections_.end(); ++entry) {
        Run_section& section = entry->second;
        if (!section.is_stale)
            continue;
        const auto first = sequences_.lower_bound(entry->first);
        // May erase sections after this one or insert one directly behind it. Iterators of a map
        // survive both, and the loop comes to the new section next.
        const auto end = fit_section_(entry, first);
        if (!section.runs)
            section.runs = Sequence_runs::create(buffer_type_);
        std::vector<Drawn_sequence> drawn;
        // Leaving sequences are still in the set and so remain drawn, while arriving ones are held
        // back here.
        for (auto sequence = first; sequence != end; ++sequence)
            if ((*sequence)->visible() && !arriving_.contains(sequence->get()))
                drawn.push_back({sequence->get(), Footprint::of(**sequence)});
        section.build(std::move(drawn), units_per_pixel);
        built.push_back(section.runs.get());
    }
    return built;
}

// A section that has become small takes in those after it, and one that has doubled gives what lies
// beyond its size to a new one. Returns the end of its sequences.
Graphic_buffer::Ordered_sequences::iterator
Graphic_buffer::fit_section_(Sections::iterator section, Ordered_sequences::iterator first) {
    auto next = std::next(section);
    auto sequence = first;
    for (std::size_t count = 0; sequence != sequences_.end(); ++sequence, ++count) {
        // The next section starts at or before this sequence. After 300 sequences the current one
        // is large enough and ends here; after only 100, it swallows the next and counts on.
        while (next != sections_.end() && next->first <= key_of_(*sequence)) {
            if (count >= sequences_per_section / 4)
                return sequence;
            next = sections_.erase(next);
        }
        // Reached only if there is a 2049th sequence. The section keeps 1024, and the rest goes to
        // the new one, which is split in the same way when it is fitted: 5000 sequences end up as
        // 1024, 1024, 1024 and 1928.
        if (count == 2 * sequences_per_section) {
            const auto middle = std::next(first, sequences_per_section);
            sections_.try_emplace(key_of_(*middle));
            return middle;
        }
    }
    // The sequences have run out, so whatever sections follow are empty.
    sections_.erase(next, sections_.end());
    return sequence;
}

// False if there is not room for all.
bool Graphic_buffer::place_queued_() {
    // Safe to reuse now: the sections that drew from these blocks were marked stale when the
    // blocks were given up, and are rebuilt in this same visit.
    for (const Block& block : std::exchange(retired_blocks_, {}))
        free_blocks_.release(block);

    // In drawing order, so that neighbours in a run tend to be neighbours in the buffer.
    std::vector<Sequence*> queued(to_place_.begin(), to_place_.end());
    std::ranges::sort(queued, Draw_order_less{});
    for (Sequence* sequence : queued) {
        Sequence::Placement& placement = sequence->placement_;
        if (!placement.block.is_set())
            placement.block = free_blocks_.allocate(placement.counted_bytes).value_or(Block{});
        // Blocks assigned so far need no undoing, since the caller then rebuilds and assigns each
        // block anew.
        if (!placement.block.is_set())
            return false;
    }
    // The two sets have no member in common, so this leaves `to_place_` empty.
    to_refresh_.merge(to_place_);
    return true;
}

bool Graphic_buffer::upload_changed_(const HAL::Device_ptr& device) {
    if (to_refresh_.empty())
        return true;
    std::vector<Sequence*> changed(to_refresh_.begin(), to_refresh_.end());
    to_refresh_ = Sequence_set(); // `clear` would cost as much as the set ever held
    // Merged, not replaced: until the section is built again, its footprint covers both the old
    // and the new vertices.
    for (const Sequence* sequence : changed)
        section_of_(*sequence).footprint.merge(Footprint::of(*sequence));
    std::ranges::sort(changed, {}, [](Sequence* sequence) { return sequence->placement_.block; });
    return upload_(device, changed);
}

// Neighbours go up together, and a large sequence in pieces, so that the copy stays in the cache.
bool Graphic_buffer::upload_(const HAL::Device_ptr& device, std::span<Sequence* const> by_offset) {
    // `start` is the byte offset at which the staged vertices will go. Take blocks at vertices 0
    // to 100, 100 to 150 and 200 to 220: the second begins where the staged ones end and joins
    // them, while the third does not, so 150 vertices are sent first and `start` moves to 200.
    int start = 0;
    const auto staged_bytes = [&] { return int(upload_scratch_.size()) * gpu_vertex_bytes; };
    const auto flush = [&] {
        const int bytes = staged_bytes();
        uploaded_bytes_ += bytes;
        // Having nothing staged counts as success, as happens when the first block does not begin
        // at 0.
        const bool is_sent =
            bytes == 0 || vbo_->set_data(device, upload_scratch_.data(), start, bytes, false);
        upload_scratch_.clear();
        start += bytes;
        return is_sent;
    };
    for (const Sequence* sequence : by_offset) {
        const Block block = sequence->placement_.block;
        // An empty block has no meaningful offset, and would only interrupt a row of neighbours.
        if (block.length == 0)
            continue;
        if (block.offset != start + staged_bytes()) {
            if (!flush())
                return false;
            start = block.offset;
        }
        // The first sequence that wraps sets the width, which then holds until the next rebuild.
        if (uploaded_world_width_ == 0 && sequence->world_width() > 0)
            uploaded_world_width_ = sequence->world_width();
        const Sequence_vertex_list& list = sequence->vertex_list();
        // With nothing staged before, 70000 vertices go as 32768, 32768 and 4464; the last piece
        // stays staged and may be joined by the next block.
        for (auto rest = list.vertices(); !rest.empty();) {
            const auto piece = rest.first(std::min(rest.size(), vertices_per_upload));
            rest = rest.subspan(piece.size());
            list.append_world_origin_relative_vertices(upload_scratch_, piece, uploaded_origin_,
                                                       uploaded_world_width_);
            if (upload_scratch_.size() >= vertices_per_upload && !flush())
                return false;
        }
    }
    return flush();
}

int Graphic_buffer::calc_vbo_size_() const {
    // Leaves room to grow, so that not every addition forces a rebuild. An empty buffer asks for
    // (65536 + 65536) * 1.5 = 196608 bytes, and one with 1000000 bytes in use for 1598304, unless
    // the cap is lower.
    const std::int64_t base = std::max(vertex_bytes_, vbo_min_bytes) + vbo_extra_bytes;
    const bool is_short = buffer_type_ == HAL::Buffer_type::indices_16;
    return int(std::min(base + base / 2, is_short ? bytes_of_16_bit_indices : vbo_max_bytes));
}

// Only a buffer that is both in pieces and twice too large is worth the time.
bool Graphic_buffer::vbo_compact_required_() const {
    return 2 * free_blocks_.free_block_count() >= sequences_.size() + 2 &&
           calc_vbo_size_() < vbo_size_ / 2;
}

void Graphic_buffer::rebuild_vbo_(const HAL::Device_ptr& device) {
    const int size = calc_vbo_size_();
    if (!vbo_) {
        vbo_ = HAL::Vertex_buffer::create(device, size, HAL::Buffer_usage::dynamic_write);
        if (!vbo_->is_valid())
            throw_buffer_failure("Failed to create VBO");
    } else if (!vbo_->resize(device, size)) {
        throw_buffer_failure("Failed to resize VBO");
    }
    // The size is capped, so it can be less than what the sequences need; without this check,
    // blocks would lie beyond the end.
    if (vertex_bytes_ > size)
        throw_buffer_failure("Failed to resize VBO");
    vbo_size_ = size;

    std::vector<Sequence*> in_order;
    in_order.reserve(sequences_.size());
    int offset = 0;
    // Hidden and arriving sequences get their room too, so showing them later needs new runs but
    // no new upload.
    for (const Sequence_ptr& sequence : sequences_) {
        Sequence::Placement& placement = sequence->placement_;
        placement.block = {placement.counted_bytes > 0 ? offset : 0, placement.counted_bytes};
        offset += placement.counted_bytes;
        in_order.push_back(sequence.get());
    }
    // The blocks lie without gaps, so what is left is a single free block at the end. With 6000 of
    // 196608 bytes used, it starts at 6000 and has 190608.
    free_blocks_.reset({offset, size - offset});
    retired_blocks_.clear();
    to_place_ = Sequence_set();
    to_refresh_ = Sequence_set();
    uploaded_world_width_ = 0;
    if (!upload_(device, in_order))
        throw_buffer_failure("Failed to fill VBO");
}

bool Graphic_buffer::init_graphics_hardware_resources(const HAL::Device_ptr& device) {
    if (const auto pipeline = pipeline_.lock())
        pipeline->prepare(device);
    return true;
}

// Sequences and their bookkeeping stay, so the next visit finds no `vbo_` and uploads them all
// again. This takes no lock itself, because `update_` calls it with `mutex_` held.
void Graphic_buffer::release_renderer_resources() {
    for (auto& [key, section] : sections_)
        section.runs.reset();
    vbo_.reset();
    vbo_size_ = 0;
}

} // namespace Vorl_runtimecore::Map_renderer
