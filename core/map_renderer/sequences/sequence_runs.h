#pragma once

#include "core/hal/graphics_hardware_resource.h"
#include "core/map_renderer/sequences/run_plan.h"

namespace Vorl_runtimecore::Map_renderer {

// These are the runs of a graphic buffer: stretches of its drawing order that one call draws. They
// belong to the render thread. They hold no sequence, so they can be drawn while those change.
class Sequence_runs {
public:
    // Ranges of vertices, or a list of indices, as the type says.
    static std::unique_ptr<Sequence_runs> create(HAL::Buffer_type type);

    virtual ~Sequence_runs() = default;

    // Building: `clear`, `add` for each sequence in drawing order while its buffer is locked, then
    // `finalize_run_construction`, which throws Internal_error_exception if the GPU fails.
    virtual void clear() { runs_.clear(); }
    void add(const Sequence& sequence);
    virtual void finalize_run_construction(const HAL::Device_ptr&) {}

    std::size_t run_count() const { return runs_.size(); }
    const Sequence::Draw_state& state(std::size_t run) const { return runs_[run].state; }

    // With the vertex buffer bound and a program active.
    virtual void begin_draw(const HAL::Device_ptr&) {}
    virtual void draw_run(const HAL::Device_ptr& device, std::size_t run) const = 0;
    virtual void end_draw(const HAL::Device_ptr&) {}

protected:
    // `first` and `count` are ranges or indices.
    struct Run {
        Sequence::Draw_state state;
        std::size_t first = 0;
        std::size_t count = 0;
    };

    virtual void append_to_run_(Run& run, const Sequence_vertex_list& list, int first_vertex) = 0;

    std::vector<Run> runs_;
};

// A section is a stretch of a buffer's drawing order, of about a thousand sequences, with runs of
// its own. So a change builds only its section's runs anew, and a section out of view is not drawn.
struct Run_section {
    // Of the sequences in drawing order, whose buffer is locked, for views like the given one.
    void build(std::vector<Drawn_sequence> sequences, double units_per_pixel);

    bool may_show_in(const Geometry::Envelope_2D& view, double units_per_pixel) const;

    // Whether the runs, if planned, still are right and good for such a view.
    bool suits(double units_per_pixel) const;

    std::unique_ptr<Sequence_runs> runs; // null until they are built
    Footprint footprint{};               // of all sequences
    double planned_view = 0;             // its units per pixel; 0 if there was no need for a plan

    // Guarded by the buffer's mutex.
    bool is_stale = true;
    bool is_reordered = false; // so the runs are wrong once a sequence has moved
};

} // namespace Vorl_runtimecore::Map_renderer
