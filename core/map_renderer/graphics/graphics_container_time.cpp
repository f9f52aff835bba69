/*
 * Keeps what a container shows in step with the map's time, and feeds its graphics as observations
 * to the engine that makes tracks of them. The setters and a newly attached engine just raise a
 * stale flag; the work waits for the next pulse in follow_view_, which takes the lock once
 * something has changed. The pulse filters the graphics first, and this reports them to the engine
 * and marks the tracks stale. The tracks are updated last, because the engine has to see the
 * graphics as the filter left them.
 */
#include "core/map_renderer/graphics/graphics_container.h"
#include "core/map_renderer/graphics/temporal_renderer_engine.h"
#include "core/map_renderer/map/map.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

void Graphics_container::set_start_time_field(std::string name) {
    const std::lock_guard lock(mutex_);
    start_time_field_ = std::move(name);
    filter_is_stale_ = true;
}

void Graphics_container::set_end_time_field(std::string name) {
    const std::lock_guard lock(mutex_);
    end_time_field_ = std::move(name);
    filter_is_stale_ = true;
}

void Graphics_container::set_time_offset(std::int64_t offset) {
    const std::lock_guard lock(mutex_);
    time_offset_ = offset;
    filter_is_stale_ = true;
}

// Tests against the caller's extent and not the map's, so the answer can differ from what the
// layer shows at the moment.
bool Graphics_container::graphic_intersects_time_extent(int id,
                                                        const Values::Time_extent& extent) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->is_in_time_extent(extent, start_time_field_, end_time_field_,
                                                     time_offset_);
}

void Graphics_container::follow_view_(const Display_properties& display) {
    wrap_width_ = display.is_wrap_around() ? display.world_width() : 0;
    if (const auto map = shared_layer_()->bound_map()) {
        auto reference = map->spatial_reference();
        const std::lock_guard lock(map_reference_mutex_);
        // The swap leaves the old reference in the local, which outlives the lock, so it is
        // released after the mutex is free.
        map_reference_.swap(reference);
    }
    const bool is_aware = is_time_aware();
    const bool has_moved_on = time_extent_ != display.time_extent();
    if (!has_moved_on && follows_time_ == is_aware && !filter_is_stale_ && !tracks_are_stale_)
        return;

    const std::lock_guard lock(mutex_);
    time_extent_ = display.time_extent();
    const bool has_switched = std::exchange(follows_time_, is_aware) != is_aware;
    // The exchange stands first so that the flag is cleared whichever condition holds. A new
    // extent alone matters just to a layer that is time aware or has an engine.
    if (filter_is_stale_.exchange(false) || has_switched || (has_moved_on && (is_aware || engine_)))
        filter_for_time_extent_();
    if (tracks_are_stale_.exchange(false))
        update_tracks_();
}

void Graphics_container::filter_by_time_(Graphic_2D& graphic) {
    // Without time awareness, graphics already in time are skipped. One that an earlier filter put
    // out of time is evaluated again with a default extent, so it does not stay bound to the old
    // one.
    if (follows_time_ || !graphic.is_in_time())
        graphic.update_for_time_extent_(follows_time_ ? time_extent_ : Values::Time_extent{},
                                        start_time_field_, end_time_field_, time_offset_);
}

void Graphics_container::filter_for_time_extent_() {
    const bool ages = engine_ && engine_->set_time(time_extent_, start_time_field_);
    Ids changed;
    for (const auto& [order, graphic] : graphics_) {
        const bool was_drawn = graphic->is_drawn();
        filter_by_time_(*graphic);
        observe_(graphic);
        // A graphic that was hidden anyway and now also falls out of time is not drawn before or
        // after, so it is not reported.
        if (graphic->is_drawn() != was_drawn)
            changed.push_back(graphic->id());
    }
    if (!changed.empty())
        notify_(&Content_changed_callback::on_graphics_updated, changed);
    if (ages)
        on_all_looks_changed_();
    on_time_filtered_();
    if (engine_ && follows_time_)
        graphic_updated_(0);
}

void Graphics_container::observe_(const Graphic_2D_ptr& graphic) {
    if (!engine_)
        return;
    tracks_are_stale_ = true;
    // With both rules false, as in Graphics_layer, a visible graphic that is in time counts even
    // if the layer is not time aware, and a hidden one is taken out of the engine.
    const bool counts = (follows_time_ || !rules_.tracks_need_time_awareness) &&
                        graphic->is_in_time() &&
                        (graphic->visible() || rules_.tracks_follow_drawing);
    if (!counts)
        return engine_->on_temporal_graphic_removed(graphic->id());
    engine_->on_temporal_graphic_updated(
        graphic, graphic->graphic_time(start_time_field_, end_time_field_, time_offset_),
        rules_.tracks_follow_drawing ? graphic->draw_index() : 0);
}

void Graphics_container::update_tracks_() {
    if (!engine_)
        return;
    const Temporal_renderer_engine::Changes changes = engine_->update();
    for (const Graphic_2D_ptr& line : changes.dropped_lines)
        on_graphic_leaving_(*line, nullptr);
    for (const Graphic_2D_ptr& line : changes.redrawn_lines)
        on_graphic_changed_(line, Change::look);
    for (const int id : changes.observations) {
        // The engine may name an observation that the container does not hold; the lookup then
        // gives null and the id is skipped.
        if (const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id))
            on_graphic_changed_(graphic, Change::look);
    }
}

std::shared_ptr<Temporal_renderer_engine>
Graphics_container::attach_temporal_engine_(const std::shared_ptr<Temporal_renderer>& renderer) {
    // This locks the mutex itself, and the mutex is not recursive, so it has to run before the
    // lock below is taken.
    detach_temporal_engine_(nullptr);
    const std::lock_guard lock(mutex_);
    engine_ = Temporal_renderer_engine::create(renderer);
    filter_is_stale_ = true;
    return engine_;
}

// A renderer that several layers share names only the engine of the last, so that is not compared.
void Graphics_container::detach_temporal_engine_(const std::shared_ptr<Temporal_renderer_engine>&) {
    const std::lock_guard lock(mutex_);
    if (!engine_)
        return;
    // The lines have to leave the layer while the engine still lists them, or their sequences
    // would stay behind.
    for (const Graphic_2D_ptr& line : engine_->track_lines())
        on_graphic_leaving_(*line, nullptr);
    engine_->clear();
    engine_.reset();
}

} // namespace Vorl_runtimecore::Map_renderer
