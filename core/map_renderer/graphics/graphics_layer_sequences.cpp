#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/common/background_task.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/symbol_2d.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In points, on any side.
double reach_around(const Symbol_ptr& symbol) {
    const auto box = symbol ? symbol->get_inflate_envelope() : Geometry::Envelope_2D{};
    return box.is_empty()
               ? 0
               : std::hypot(std::max(-box.xmin, box.xmax), std::max(-box.ymin, box.ymax));
}

} // namespace

void Graphics_layer::create_or_replace_sequences_for_graphic_async_(const Graphic_2D_ptr& graphic,
                                                                    Sequence_update_type type) {
    if (!graphic_buffer_)
        return;
    if (!asynchronous_updates_) {
        create_or_update_sequences_for_graphic_(graphic, Sequence_update_type::all);
        return set_dirty();
    }
    const auto [entry, is_new] = pending_updates_.try_emplace(graphic->id());
    if (is_new)
        entry->second = update_queue_.insert(update_queue_.end(), {graphic, type, ++last_update_});
    else if (type == Sequence_update_type::all)
        entry->second->type = type;
    note_pending_updates_();
}

// Whether the GPU shows what has left, or holds back what has come.
bool Graphics_layer::is_exchanging_() const {
    return batch_end_ || !removed_.empty() || !removed_in_batch_.empty();
}

void Graphics_layer::note_pending_updates_() {
    has_pending_updates_ = !update_queue_.empty() || is_exchanging_();
}

void Graphics_layer::abandon_build_() {
    is_build_unwanted_ = true;
    in_work_.reset();
}

void Graphics_layer::clear_pending_sequence_update_(int id) {
    if (in_work_ && in_work_->graphic->id() == id) {
        if (batch_end_ && in_work_->number <= *batch_end_)
            reopen_batch_();
        abandon_build_();
    }
    const auto entry = pending_updates_.extract(id);
    if (!entry)
        return;
    if (batch_end_ && entry.mapped()->number <= *batch_end_)
        reopen_batch_();
    update_queue_.erase(entry.mapped());
    note_pending_updates_();
}

// On the pulse, when no script is half way.
void Graphics_layer::close_batch_() {
    batch_closed_ = Clock::now();
    if (!batch_end_ && removed_in_batch_.empty())
        batch_start_ = batch_closed_;
    batch_end_ = last_update_;
    std::ranges::move(std::exchange(removed_, {}), std::back_inserter(removed_in_batch_));
    has_removed_ = false;
}

// On the pulse, too. What nothing has followed need not wait for a long batch.
void Graphics_layer::take_away_without_successors_() {
    if (batch_end_ != last_update_)
        return;
    for (const auto& sequences : std::exchange(removed_, {}))
        sequences->remove_from_buffer();
    has_removed_ = false;
    if (graphic_buffer_ && removed_in_batch_.empty())
        graphic_buffer_->show_exchange(); // the graphic in work may take long
    set_dirty();
}

// What has left before it was built may have a successor, and until that is built, too, its
// predecessor stays. Replacements without a pause must not put off the rest for good.
void Graphics_layer::reopen_batch_() {
    constexpr std::chrono::milliseconds longest_wait(500);
    if (!removed_in_batch_.empty() && Clock::now() - batch_start_ < longest_wait)
        batch_end_.reset();
}

bool Graphics_layer::is_batch_built_() const {
    return update_queue_.empty() || update_queue_.front().number > *batch_end_;
}

void Graphics_layer::show_batch_() {
    const Removed_sequences removed = std::exchange(removed_in_batch_, {});
    batch_end_.reset();
    note_pending_updates_();
    if (!graphic_buffer_)
        return;
    graphic_buffer_->hold_exchange();
    for (const auto& sequences : removed)
        sequences->remove_from_buffer();
    graphic_buffer_->show_exchange();
    built_until_ = batch_closed_;
    set_dirty();
}

// The pulse starts it, not each change: so a script that adds many graphics does not share the lock
// with it, and nothing is built before the view is known.
void Graphics_layer::start_sequence_task_() {
    const auto layer = std::static_pointer_cast<Graphics_layer>(shared_from_this());
    try {
        Common::run_in_background("Graphics_layer::sequence_update_task_",
                                  [layer] { layer->sequence_update_task_(); });
    } catch (...) {
        is_task_running_ = false;
        throw;
    }
}

// The task leaves its thread to others after each slice of time, and the lock after each graphic.
// Where nothing is taken away, each slice shows at once.
void Graphics_layer::sequence_update_task_() {
    const auto end = Clock::now() + std::chrono::milliseconds(20);
    for (bool has_time = true; has_time;) {
        std::unique_lock lock(mutex_);
        const bool is_built = batch_end_ && is_batch_built_();
        if (is_built)
            show_batch_();
        if (is_built || !batch_end_ || is_paused_) {
            is_task_running_ = false;
            return;
        }
        graphic_buffer_->hold_exchange();
        build_next_graphic_(lock);
        has_time = Clock::now() < end;
        if (!has_time && graphic_buffer_ && removed_in_batch_.empty())
            graphic_buffer_->show_exchange();
    }
    start_sequence_task_();
}

// A graphic that fails leaves the queue like any other, so that it holds up none.
void Graphics_layer::build_next_graphic_(std::unique_lock<Fair_mutex>& lock) {
    const Pending_update next = std::move(update_queue_.front());
    update_queue_.pop_front();
    pending_updates_.erase(next.graphic->id());
    in_work_ = next;
    is_build_unwanted_ = false;
    try {
        create_or_update_sequences_for_graphic_(next.graphic, next.type, &lock);
    } catch (...) {
        Common::report_current_exception(
            "Exception thrown in Graphics_layer::sequence_update_task_()");
        if (!lock.owns_lock())
            lock.lock();
    }
    in_work_.reset();
}

void Graphics_layer::make_sequence_factories_() {
    const auto make = [this](Sequence_factory_mode mode) {
        auto factory =
            graphic_buffer_
                ? graphic_buffer_->create_sequence_factory(mode, world_width_, sequence_resolution_)
                : nullptr;
        if (factory) {
            factory->set_reference(sequence_reference_);
            factory->set_counts_from_north(markers_count_from_north_);
        }
        return factory;
    };
    sequence_factory_ = make(Sequence_factory_mode::all_sequences);
    refresh_sequence_factory_ = make(Sequence_factory_mode::scale_dependent_only);
}

void Graphics_layer::note_reach_(double reach) {
    const std::lock_guard lock(frame_mutex_);
    frame_.symbol_reach = std::max(frame_.symbol_reach, reach);
}

// With `lock`, which is `mutex_`'s, others can use the layer while the graphic is built.
void Graphics_layer::create_or_update_sequences_for_graphic_(const Graphic_2D_ptr& graphic,
                                                             Sequence_update_type type,
                                                             std::unique_lock<Fair_mutex>* lock) {
    const auto [symbol, rotation] = look_of_(graphic);
    bind_symbol_resources_(*graphic, symbol);
    graphic->set_text_visible(labels_shown_);
    const Geometry::Point_2D anchor = transformation_anchor_(symbol);
    const bool is_whole = type == Sequence_update_type::all;
    const std::shared_ptr<Sequence_factory> factory =
        is_whole ? sequence_factory_ : refresh_sequence_factory_;

    // A graphic's own marker or text may be changed in place, under the lock. A small one is soon
    // built, and of a large one this takes a copy.
    constexpr float large = 100; // points
    const auto own =
        symbol == graphic->symbol() ? std::dynamic_pointer_cast<Marker_symbol>(symbol) : nullptr;
    if (!lock || (own && !(std::max(own->width(), own->height()) > large))) {
        note_reach_(reach_around(symbol));
        graphic->create_or_update_sequences_(*factory, symbol, rotation, anchor);
        has_zoom_followers_ = has_zoom_followers_ || graphic->follows_zoom();
        return;
    }
    if (!graphic->begins_build_(*factory, symbol))
        return;
    const auto own_copy = clone_of(own);
    const Symbol_ptr drawn = own ? own_copy : symbol;
    const Graphic_2D source = graphic->copy_to_build_from_();
    lock->unlock();
    std::optional<Multi_sequence_ptr> fresh;
    {
        const Cim_rasterizer::Drawing_limit limit(Cim_rasterizer::Drawing_limit::default_units,
                                                  &is_build_unwanted_);
        fresh = source.build_sequences_(*factory, drawn, rotation, anchor);
    }
    const double reach = reach_around(drawn); // others use it, too, so it is measured to the end
    lock->lock();
    if (!in_work_ || !fresh)
        return;
    note_reach_(reach);
    if (batch_end_)
        graphic_buffer_->hold_exchange(); // what was taken away meanwhile has ended it
    const auto next = pending_updates_.find(graphic->id());
    const bool is_outdated =
        next != pending_updates_.end() && next->second->type == Sequence_update_type::all;
    graphic->take_sequences_(*factory, std::move(*fresh), *symbol, source, anchor, is_outdated);
    has_zoom_followers_ = has_zoom_followers_ || graphic->follows_zoom();
    const bool has_shifted =
        own && (own->xoffset() != own_copy->xoffset() || own->yoffset() != own_copy->yoffset());
    if (has_shifted || graphic->has_collapsed_sequences_())
        create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
    else if (graphic->is_scale_dependent() &&
             factory != (is_whole ? sequence_factory_ : refresh_sequence_factory_))
        create_or_replace_sequences_for_graphic_async_(graphic,
                                                       Sequence_update_type::scale_dependent);
}

void Graphics_layer::bind_symbol_resources_(const Graphic_2D& graphic, const Symbol_ptr& symbol) {
    if (const auto pipeline = symbol && graphic_buffer_ ? graphic_buffer_->pipeline() : nullptr)
        pipeline->bind_symbol_resources(symbol, {shared_from_this(), this},
                                        symbol == graphic.symbol());
}

// An image may arrive within a build, so the graphics that need it wait for the next pulse.
void Graphics_layer::bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                                    const std::shared_ptr<HAL::Image_ARGB_32>& image) {
    const Common::Fixed_128 key = Sequence_factory::glyph_id(*symbol_image);
    symbol_image->set_image(image, false);
    const std::lock_guard lock(frame_mutex_);
    arrived_images_.insert(key);
}

void Graphics_layer::replace_placeholder_sequences_() {
    std::unique_lock frame_lock(frame_mutex_);
    const auto keys = std::exchange(arrived_images_, {});
    frame_lock.unlock();
    if (keys.empty())
        return;
    const std::lock_guard lock(mutex_);
    for_each_drawn_([&](const Graphic_2D_ptr& graphic) {
        const auto awaits = [&](const Common::Fixed_128& key) {
            return graphic->has_placeholder_sequence_for_(key);
        };
        if (std::ranges::any_of(keys, awaits))
            create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
    });
}

void Graphics_layer::leave_outdated_atlases_(const Graphic_buffer& buffer) {
    const auto pipeline = buffer.pipeline();
    const int count = pipeline ? pipeline->textures_manager().outdated_atlas_count() : 0;
    if (std::exchange(known_outdated_atlases_, count) == count)
        return;
    const std::lock_guard lock(mutex_);
    for_each_drawn_([this](const Graphic_2D_ptr& graphic) {
        if (graphic->draws_from_outdated_atlas_())
            create_or_replace_sequences_for_graphic_async_(graphic, Sequence_update_type::all);
    });
}

} // namespace Vorl_runtimecore::Map_renderer
