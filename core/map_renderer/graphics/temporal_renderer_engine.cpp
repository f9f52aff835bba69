/*
 * Sorts temporal graphics into tracks by their track id, keeps the latest observation of each
 * track, and draws a line through its points. Updates and removals only record the observation and
 * mark its track as changed; update() then works through the marked tracks and returns which
 * observations and lines are affected. Without a renderer, updates are ignored but removals still
 * count.
 */
#include "core/map_renderer/graphics/temporal_renderer_engine.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

bool Temporal_renderer_engine::set_time(const Values::Time_extent& extent,
                                        const std::string& time_stamp_field) {
    const auto renderer = renderer_.lock();
    if (!renderer)
        return false;
    renderer->set_time_extent_(extent);
    renderer->set_time_stamp_field_(time_stamp_field);
    // Both values are set in either case; the result tells only whether the renderer has a symbol
    // ager.
    return renderer->symbol_ager() != nullptr;
}

void Temporal_renderer_engine::on_temporal_graphic_updated(const Graphic_2D_ptr& graphic,
                                                           const Values::Time_extent& time,
                                                           int draw_index) {
    const auto renderer = renderer_.lock();
    if (!renderer)
        return;
    const int id = graphic->id();
    Observation observation{graphic->get_attribute(renderer->track_id_field()).value_as_string(),
                            {time.start, draw_index, id},
                            graphic->geometry()};
    // An observation with the same track, place and geometry leaves its track unmarked, so
    // update() does not redraw the line for it.
    if (const auto known = observations_.find(id);
        known != observations_.end() && known->second == observation)
        return;
    // The old entry is found by its former track and place, so it must go before the new one is
    // stored. A graphic that moves from track A to track B thereby marks both.
    on_temporal_graphic_removed(id);
    if (time.is_unbounded() && observation.track_id.empty())
        return;
    tracks_[observation.track_id].observations.emplace(observation.place, graphic);
    changed_tracks_.insert(observation.track_id);
    observations_.emplace(id, std::move(observation));
}

void Temporal_renderer_engine::on_temporal_graphic_removed(int id) {
    if (const auto known = observations_.extract(id)) {
        // An emptied track stays in tracks_ until update(), which looks up each marked track with
        // at() and still has to report its line as dropped.
        tracks_.at(known.mapped().track_id).observations.erase(known.mapped().place);
        changed_tracks_.insert(known.mapped().track_id);
    }
}

Temporal_renderer_engine::Changes Temporal_renderer_engine::update() {
    const auto renderer = renderer_.lock();
    const std::set<std::string> changed = std::exchange(changed_tracks_, {});
    Changes changes;

    // All at first, for an observation may have gone from one track to another.
    for (const std::string& track_id : changed)
        latest_.erase(tracks_.at(track_id).latest_id);

    for (const std::string& track_id : changed) {
        Track& track = tracks_.at(track_id);
        const int latest = track.observations.empty() ? -1 : track.observations.rbegin()->first.id;
        // If observation 9 follows 7 as the latest, both ids are reported, as both may now look
        // different. An emptied track has -1 as its latest, which is erased below. The former id
        // may belong to a graphic that has been removed.
        if (const int former = std::exchange(track.latest_id, latest); former != latest)
            changes.observations.insert(changes.observations.end(), {former, latest});
        if (track.observations.empty()) {
            if (track.line)
                changes.dropped_lines.push_back(track.line);
            tracks_.erase(track_id);
            // `track` refers to the element just erased, so nothing below may run for it.
            continue;
        }
        latest_.insert(latest);
        if (renderer && renderer->track_renderer()) {
            draw_line_(track, *renderer->track_renderer());
            changes.redrawn_lines.push_back(track.line);
        }
    }
    std::erase(changes.observations, -1);
    return changes;
}

void Temporal_renderer_engine::draw_line_(Track& track, const Renderer& track_renderer) {
    std::vector<Geometry::Point_2D> points;
    // Graphics without geometry, with an empty point or with another kind of geometry add no
    // point, but they still count as observations.
    for (const auto& [place, graphic] : track.observations) {
        const auto* point = dynamic_cast<const Geometry::Point*>(graphic->geometry().get());
        if (point && !point->is_empty())
            points.push_back(point->get_xy());
    }
    const auto path = std::make_shared<Geometry::Polyline>();
    // A single point makes no line, so the polyline stays empty.
    if (points.size() > 1)
        path->add_path(points);

    // The line graphic is made once and then changed in place, so it keeps its id through later
    // redraws.
    if (!track.line) {
        track.line = Graphic_2D::create();
        track.line->set_id(next_line_id_--);
        track.line->set_draw_index(std::numeric_limits<int>::min());
    }
    // The latest observation chooses the symbol of the whole line. There must be at least one,
    // which update() ensures by handling empty tracks first.
    track.line->set_symbol(track_renderer.get_symbol(track.observations.rbegin()->second));
    track.line->set_geometry(track.line->symbol() ? path : nullptr);
}

// Reports no changes, so a caller that has to take the lines away must get them from track_lines()
// beforehand. The line id counter runs on, so new lines do not reuse the ids of old ones.
void Temporal_renderer_engine::clear() {
    tracks_.clear();
    observations_.clear();
    changed_tracks_.clear();
    latest_.clear();
}

std::vector<Temporal_renderer_engine::Graphic_2D_ptr>
Temporal_renderer_engine::track_lines() const {
    std::vector<Graphic_2D_ptr> lines;
    for (const auto& [track_id, track] : tracks_) {
        if (track.line)
            lines.push_back(track.line);
    }
    return lines;
}

} // namespace Vorl_runtimecore::Map_renderer
