#pragma once

#include "core/map_renderer/renderers/graphic_2d.h"
#include "core/map_renderer/renderers/temporal_renderer.h"

#include <set>
#include <unordered_map>

namespace Vorl_runtimecore::Map_renderer {

// This is the place of an observation in its track.
struct Graphics_draw_order {
    std::int64_t time;
    int draw_index;
    int id;

    auto operator<=>(const Graphics_draw_order&) const = default;
};

// The engine sorts the graphics of one layer into tracks, by the attribute that a temporal renderer
// names; it knows the latest observation of each, and makes the lines that join their points.
//
// A change touches only its own track, and takes effect with the next `update`. The layer's lock
// guards the engine.
class Temporal_renderer_engine {
    struct Private_key {};

public:
    using Graphic_2D_ptr = std::shared_ptr<Graphic_2D>;

    // What the layer has to draw anew.
    struct Changes {
        std::vector<int> observations; // have become the latest, or ceased to be
        std::vector<Graphic_2D_ptr> redrawn_lines;
        std::vector<Graphic_2D_ptr> dropped_lines;
    };

    // The engine holds the renderer weakly, and does nothing once that is gone.
    static std::shared_ptr<Temporal_renderer_engine>
    create(const std::shared_ptr<Temporal_renderer>& renderer) {
        return std::make_shared<Temporal_renderer_engine>(Private_key{}, renderer);
    }
    Temporal_renderer_engine(Private_key, const std::shared_ptr<Temporal_renderer>& renderer)
        : renderer_(renderer) {}

    // Passes both on to the renderer, and returns whether its symbols depend on them.
    bool set_time(const Values::Time_extent& extent, const std::string& time_stamp_field);

    // For a graphic that is new or has changed. One with neither a time nor a track is ignored.
    void on_temporal_graphic_updated(const Graphic_2D_ptr& graphic, const Values::Time_extent& time,
                                     int draw_index);
    void on_temporal_graphic_removed(int id);

    Changes update();
    void clear();

    bool is_latest(int id) const { return latest_.contains(id); }

    // In the order of the tracks' ids. They have negative ids, and the lowest draw index.
    std::vector<Graphic_2D_ptr> track_lines() const;

private:
    struct Track {
        std::map<Graphics_draw_order, Graphic_2D_ptr> observations;
        int latest_id = -1;
        Graphic_2D_ptr line;
    };

    struct Observation {
        std::string track_id;
        Graphics_draw_order place;
        std::shared_ptr<Geometry::Geometry> geometry;

        bool operator==(const Observation&) const = default;
    };

    void draw_line_(Track& track, const Renderer& track_renderer);

    const std::weak_ptr<Temporal_renderer> renderer_;
    std::map<std::string, Track> tracks_;
    std::unordered_map<int, Observation> observations_;
    std::set<std::string> changed_tracks_;
    std::set<int> latest_;
    int next_line_id_ = -2;
};

} // namespace Vorl_runtimecore::Map_renderer
