#pragma once

#include "core/map_renderer/sequences/block_allocator.h"
#include "core/map_renderer/sequences/sequence_runs.h"

#include <chrono>
#include <map>
#include <mutex>
#include <unordered_set>

namespace Vorl_runtimecore::HAL {
class Vertex_buffer;
}

namespace Vorl_runtimecore::Map_renderer {

class Sequence_factory;
class Sequence_visitor;
class Vector_pipeline;

// When a new sequence is given its room: by the visit that uploads it, or when it is added.
enum class Graphic_buffer_update_mode : std::int32_t { deferred = 0, immediate = 1 };

enum class Sequence_factory_mode { scale_dependent_only = 0, all_sequences = 1 };

// A graphic buffer keeps the vertices of many sequences in one buffer on the GPU, and the sequences
// in drawing order.
//
// Any threads may add, change and remove sequences; that touches no GPU. The next visit, on the
// render thread, uploads only what has changed. Nobody waits for the drawing itself.
class Graphic_buffer final : public HAL::Graphics_hardware_resource,
                             public HAL::Id_generator<Graphic_buffer>,
                             public std::enable_shared_from_this<Graphic_buffer> {
    struct Private_key {};

public:
    // Whether a visit may put off additions, removals and changes of order or properties until the
    // update interval has passed. Vertices that change in place are never put off.
    enum class Allow_throttling { yes = 0, no = 1 };

    // A place in the drawing order: the z-order, then the age.
    using Draw_key = std::pair<Sequence_z_order, std::uint64_t>;

    // Each from its key up to the next one's. The first has the lowest key there is.
    using Sections = std::map<Draw_key, Run_section>;

    // What a visitor draws.
    struct Content {
        const Sections& sections;
        Geometry::Point_2D world_origin; // of the vertices on the GPU
        double world_width;              // in which they count their copies; 0 if none wraps
    };

    // The buffer holds the pipeline weakly. One with 16-bit indices stops drawing for good once it
    // has held 65536 vertices.
    static std::shared_ptr<Graphic_buffer> create(const std::shared_ptr<Vector_pipeline>& pipeline,
                                                  HAL::Buffer_type type,
                                                  Graphic_buffer_update_mode mode);

    Graphic_buffer(Private_key, const std::shared_ptr<Vector_pipeline>& pipeline,
                   HAL::Buffer_type type, Graphic_buffer_update_mode mode);
    ~Graphic_buffer() override;

    void print(std::ostream& out) const override;

    std::shared_ptr<Vector_pipeline> pipeline() const { return pipeline_.lock(); }
    bool uses_index_buffer() const { return buffer_type_ != HAL::Buffer_type::vertices_only; }

    // See symbols/sequence_factory.h. `world_width` is -1 for a world that does not wrap.
    std::shared_ptr<Sequence_factory>
    create_sequence_factory(Sequence_factory_mode mode, double world_width, double resolution);

    // Takes the sequence out of any other buffer. Throws Invalid_argument_exception unless both or
    // neither are indexed.
    void add_to_buffer(const Sequence_ptr& sequence);
    void remove_from_buffer(const Sequence_ptr& sequence);
    void clear_buffer();
    std::size_t sequence_count() const;

    // From the first call to the second, what is added does not show yet, and what is removed still
    // does. So sequences can take the place of others within one frame.
    void hold_exchange();
    void show_exchange();

    // The next four never wait for a visit, so the pulse may call them.

    // The point that the GPU's floats count from. Drawing is right with any, and exact with one
    // near the view. It is NaN until it is set, or the first visit takes the display's.
    Geometry::Point_2D world_origin() const;
    void on_world_origin_changed(const Geometry::Point_2D& origin);

    // 0 at first.
    void set_update_interval_ms(double interval) { update_interval_ms_ = interval; }

    // Whether changes wait and the update interval has passed: then a frame is due.
    bool vbo_update_required() const;

    // Whether changes wait at all.
    bool has_pending_updates() const { return has_updates_; }

    // The rest is for the render thread. A visit does nothing once the pipeline is gone, and throws
    // Internal_error_exception if the GPU fails; the next then starts afresh.
    void visit_sequences(const HAL::Device_ptr& device,
                         const std::shared_ptr<Sequence_visitor>& visitor,
                         Allow_throttling throttling);

    // A visit makes what it needs, so the first only spares it some time. It returns true.
    bool init_graphics_hardware_resources(const HAL::Device_ptr& device);
    void release_renderer_resources();

    // Of the GPU's buffer, and of all that has ever been sent to it.
    int vbo_size() const { return vbo_size_; }
    std::int64_t uploaded_bytes() const { return uploaded_bytes_; }

private:
    friend class Sequence;

    using Block = Sequence::Block;
    using Clock = std::chrono::steady_clock;
    using Sequence_set = std::unordered_set<Sequence*>;

    static Draw_key key_of_(const Draw_key& key) { return key; }
    static Draw_key key_of_(const auto& sequence) {
        return {sequence->z_order_, sequence->serial_};
    }

    struct Draw_order_less {
        using is_transparent = void;
        bool operator()(const auto& a, const auto& b) const { return key_of_(a) < key_of_(b); }
    };
    using Ordered_sequences = std::set<Sequence_ptr, Draw_order_less>;

    bool interval_has_passed_() const;

    // With `mutex_` held.
    void on_sequence_content_changed_(Sequence& sequence, Vertex_data_change_flags flags);
    void on_sequence_properties_changed_(const Sequence& sequence);
    Run_section& section_of_(const Sequence& sequence);
    void change_sequence_z_order_(Sequence& sequence, const Sequence_z_order& z_order);
    void queue_placement_(Sequence& sequence);
    void give_up_room_(Sequence& sequence);
    void remove_(const Sequence_ptr& sequence);
    void on_removed_(Sequence& sequence);
    std::vector<Sequence_runs*> update_(const HAL::Device_ptr& device,
                                        const Sequence_visitor& visitor,
                                        Allow_throttling throttling);
    std::vector<Sequence_runs*> build_stale_sections_(double units_per_pixel);
    Ordered_sequences::iterator fit_section_(Sections::iterator section,
                                             Ordered_sequences::iterator first);
    void mark_all_sections_stale_();
    bool place_queued_();
    bool upload_changed_(const HAL::Device_ptr& device);
    void rebuild_vbo_(const HAL::Device_ptr& device);
    bool upload_(const HAL::Device_ptr& device, std::span<Sequence* const> by_offset);
    int calc_vbo_size_() const;
    bool vbo_compact_required_() const;

    const std::weak_ptr<Vector_pipeline> pipeline_;
    const HAL::Buffer_type buffer_type_;
    const Graphic_buffer_update_mode update_mode_;

    std::atomic<double> update_interval_ms_ = 0;
    std::atomic<Clock::time_point> last_update_time_ = Clock::now();
    std::atomic<bool> has_updates_ = false;

    mutable std::mutex origin_mutex_; // a leaf
    Geometry::Point_2D world_origin_{Geometry::quiet_nan, Geometry::quiet_nan};

    mutable std::mutex mutex_; // also guards what the sequences draw
    Ordered_sequences sequences_;
    bool holds_exchange_ = false;
    Sequence_set arriving_; // those that an exchange holds back
    Sequence_set leaving_;
    Sequence_set to_place_;   // the runs do not show their vertices yet
    Sequence_set to_refresh_; // rewritten in place
    Block_allocator free_blocks_;
    std::vector<Block> retired_blocks_; // given up, but the runs may still draw them
    std::int64_t vertex_bytes_ = 0;
    Sections sections_; // others only mark them stale, so the render thread draws without the lock
    bool runs_are_stale_ = false;
    bool force_full_update_ = false;
    bool index_overflow_ = false;

    // The render thread's.
    std::shared_ptr<HAL::Vertex_buffer> vbo_;
    int vbo_size_ = 0;
    std::int64_t uploaded_bytes_ = 0;
    Geometry::Point_2D uploaded_origin_{};
    double uploaded_world_width_ = 0;
    std::vector<GPU_vertex> upload_scratch_;
};

// A visitor does something with the content of a graphic buffer, on the render thread.
class Sequence_visitor {
public:
    virtual ~Sequence_visitor() = default;

    // For a buffer that has not been given one.
    virtual Geometry::Point_2D world_origin() const = 0;

    // Of the view that is drawn.
    virtual double units_per_pixel() const = 0;

    // With the pipeline prepared and the vertex buffer bound. Not called if there is no run.
    virtual void visit(Vector_pipeline& pipeline, const Graphic_buffer::Content& content) = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
