#pragma once

#include "core/hal/graphics_hardware_resource.h"
#include "core/map_renderer/animation/duration_tester.h"
#include "core/map_renderer/grids/grid_sequences.h"
#include "core/map_renderer/grids/ups_grid.h"

namespace Vorl_runtimecore::Map_renderer {

class Graphic_buffer;
class Map;

// A grid renderer draws one level of a grid. This base decides when its lines and its labels have
// to be built anew and for what area, and brings them to the GPU; a subclass says what they are.
//
// All but `draw` is for one thread at a time. `draw` touches only what `calculate` has handed it
// and the GPU's side, so the two may run at once; but not beside `init` and `uninitialize`.
class Grid_renderer {
public:
    using Style = Grid_style;
    using Envelope_2D = Geometry::Envelope_2D;
    using Point_2D = Geometry::Point_2D;

    // What a frame shows; null for what is hidden.
    struct Content {
        bool operator==(const Content&) const = default;

        std::shared_ptr<Multi_sequence> lines;
        std::shared_ptr<Multi_sequence> labels;
    };

    Grid_renderer(const Grid_renderer&) = delete;
    Grid_renderer& operator=(const Grid_renderer&) = delete;
    virtual ~Grid_renderer() = default;

    const std::string& name() const { return name_; }

    // Until then, and after `uninitialize`, nothing is drawn. The cache is for the map's spatial
    // reference. `uninitialize` hands the GPU objects to the map, if that is still there.
    virtual void init(const Map& map, std::shared_ptr<Projection_cache> cache);
    void uninitialize(Map* map);

    const Style& style() const { return style_; }
    void set_style(const Style& style);
    int style_changes() const { return style_changes_; }

    // Takes the properties that concern it.
    virtual void apply_properties(const Grid_properties& properties);

    // Brings the content up to date for a view, and returns whether it has changed. What has to be
    // built goes through `collector`, a new one. A failure leaves that part empty, and the first is
    // told on standard error.
    bool calculate(const Display_properties& display, Grid_sequences& collector);
    const Content& content() const { return content_; }

    // What the labels of the content cover in that view.
    std::vector<Labeling::Rect> label_areas(const Display_properties& display) const;

    // These are for the render thread.
    void draw_lines(const HAL::Device_ptr& device, const Display_properties_ptr& display,
                    const Content& content);
    void draw_labels(const HAL::Device_ptr& device, const Display_properties_ptr& display,
                     const Content& content);
    void release_hardware_resources();

protected:
    // What is to be built, and where it goes.
    struct Request {
        bool lines;
        bool labels;
        const Display_properties& display;
        Grid_sequences& collector;
    };

    Grid_renderer(std::string name, const Style& style);

    // Called before each decision whether to build, to invalidate what the view has outdated.
    virtual void follow_view_(const Display_properties&) {}
    void invalidate_(bool lines, bool labels);

    // Whether the labels were built for another view than exactly this one.
    bool has_moved_since_labelling_(const Display_properties& display) const;

    // Each passes on to the next, unless it is overridden. The map extents lie in copy 0 of the
    // world; there are two where the view crosses its edge.
    virtual void calc_intersecting_map_(std::span<const Envelope_2D> extents,
                                        const Request& request);
    virtual void calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                               const Request& request);
    virtual void calc_intersecting_geographic_(const Envelope_2D&, const Request&) {}

    // The part of the map that the level lies in; empty for all of it.
    virtual Envelope_2D get_xydomain_() const { return {}; }

    UPS_grid::Pole_type pole_type_() const;

    // The axes for a Grid_axes_label_style, `offset` points inside the edges of the view.
    Grid_util::Screen_axes screen_axes_(int style, double offset, const Request& request) const;

    std::shared_ptr<Projection_cache> cache_;    // the one that suits the view
    Spatial_reference_ptr geographic_reference_; // null for a map that lies nowhere on Earth

private:
    // The lines or the labels, and what they were built for.
    struct Bounded_sequences {
        bool suits(const Display_properties& display) const;

        std::shared_ptr<Multi_sequence> sequences;
        std::vector<Grid_sequences::Label> labels;
        Envelope_2D bounds; // empty once they are outdated
        double scale = 0;
        bool complete = false;
        bool wrap = false;
    };

    // A buffer on the GPU, and what it holds.
    struct Filled_buffer {
        std::shared_ptr<Graphic_buffer> buffer;
        std::shared_ptr<Multi_sequence> sequences;
    };

    static void draw_through_(Filled_buffer& filled,
                              const std::shared_ptr<Multi_sequence>& sequences,
                              const HAL::Device_ptr& device, const Display_properties_ptr& display);

    void rebuild_(const Request& request);
    void map_to_geographic_(Envelope_2D extent, std::vector<Envelope_2D>& out) const;
    void cylindrical_to_geographic_(Envelope_2D extent, std::vector<Envelope_2D>& out) const;

    // A datum shift moves each pole and the antimeridian by some metres. On a map of another datum
    // the lines that end there would come out at any longitude, or on the world's other edge. So a
    // view from far away, where no shift can be seen, does without.
    std::shared_ptr<Projection_cache> exact_cache_;
    std::shared_ptr<Projection_cache> far_cache_;

    const std::string name_;
    Style style_;
    int style_changes_ = 0;
    int animation_flags_ = Grid_animation_flags::keep_labels | Grid_animation_flags::keep_lines;
    float text_scale_;

    Bounded_sequences lines_;
    Bounded_sequences labels_;
    Envelope_2D labelled_view_;
    double labelled_rotation_ = 0;
    double last_steady_scale_ = 0;
    Duration_tester long_animation_; // lets the level be built anew once a second
    bool has_failed_ = false;
    Content content_;

    Filled_buffer line_buffer_;
    Filled_buffer label_buffer_;
};

} // namespace Vorl_runtimecore::Map_renderer
