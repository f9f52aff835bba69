/*
 * Turns sequences in drawing order into runs, so that neighbours with the same draw state go to
 * the GPU in one call. `Sequence_runs::add` opens a run or extends the last one, and its
 * subclasses note what to draw: ranges of vertices, or indices that are copied to a GPU buffer.
 * `Run_section::build` fills the runs, reordered if a plan allows it, and keeps what `suits` and
 * `may_show_in` need to judge them for a later view. Runs of indices still need
 * `finalize_run_construction` before they are drawn.
 */
#include "core/map_renderer/sequences/sequence_runs.h"

#include "core/common/exception.h"
#include "core/hal/buffers.h"
#include "core/hal/device.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// A run's `first` and `count` pick entries of `firsts_` and `counts_` here, not vertices. The two
// lists must stay equally long.
class Vertex_buffer_runs final : public Sequence_runs {
public:
    void clear() override {
        Sequence_runs::clear();
        firsts_.clear();
        counts_.clear();
    }

    void draw_run(const HAL::Device_ptr& device, std::size_t index) const override {
        const Run& run = runs_[index];
        device->multi_draw_arrays(HAL::Primitive_type::triangles, &firsts_[run.first],
                                  &counts_[run.first], int(run.count));
    }

private:
    void append_to_run_(Run& run, const Sequence_vertex_list& list, int first_vertex) override {
        // A range grows while blocks lie end to end: 6 vertices at 0 and 6 at 6 give one range of
        // 12, and a block at 24 opens the next. A new run needs a range of its own even if its
        // block adjoins the last one, since a range belongs to one run. The first test also keeps
        // `back` away from empty lists.
        if (run.count == 0 || firsts_.back() + counts_.back() != first_vertex) {
            firsts_.push_back(first_vertex);
            counts_.push_back(0);
            ++run.count;
        }
        counts_.back() += int(list.vertices().size());
    }

    std::vector<int> firsts_;
    std::vector<int> counts_;
};

// `indices_` is collected on the CPU, while `buffer_` holds what was uploaded last. Between
// `clear` and `finalize_run_construction` the runs need not match the buffer, so nothing may be
// drawn then.
template <class Index>
class Index_buffer_runs final : public Sequence_runs {
public:
    void clear() override {
        Sequence_runs::clear();
        indices_.clear();
    }

    void finalize_run_construction(const HAL::Device_ptr& device) override {
        if (!runs_.empty())
            rebuild_ib_(device);
    }

    void begin_draw(const HAL::Device_ptr& device) override {
        if (buffer_)
            buffer_->bind(device);
    }

    void draw_run(const HAL::Device_ptr& device, std::size_t index) const override {
        device->draw_elements(HAL::Primitive_type::triangles, index_type, nullptr,
                              unsigned(runs_[index].first), unsigned(runs_[index].count));
    }

    void end_draw(const HAL::Device_ptr& device) override {
        if (buffer_)
            buffer_->unbind(device);
    }

private:
    static constexpr auto index_type =
        sizeof(Index) == 2 ? HAL::Index_data_type::uint16 : HAL::Index_data_type::uint32;

    void append_to_run_(Run& run, const Sequence_vertex_list& list, int first_vertex) override {
        // A sequence counts its vertices from 0, so its indices are moved to where its block
        // starts: index 2 of a block at vertex 100 becomes 102.
        for (const std::uint32_t index : list.indices())
            indices_.push_back(Index(index + std::uint32_t(first_vertex)));
        run.count += list.indices().size();
    }

    void rebuild_ib_(const HAL::Device_ptr& device) {
        const auto fail = [this](const char* message) {
            // Once the buffer is gone, the next rebuild creates a new one instead of resizing one
            // in an unknown state.
            buffer_.reset();
            throw Common::Internal_error_exception(message, Common::Library::map_renderer);
        };
        const int count = Geometry::convert_value<int>(double(indices_.size()));
        // The spare half saves resizing: 1000 indices get room for 1500, so a later rebuild with
        // 1400 reuses the buffer.
        const int room = Geometry::convert_value<int>(1.5 * count);
        if (!buffer_) {
            buffer_ = HAL::Index_buffer::create(device, room, index_type,
                                                HAL::Buffer_usage::static_write);
            if (!buffer_->is_valid())
                fail("Index_buffer_runs::rebuild_ib_ Failed to create Index Buffer");
        } else if (buffer_->count() < count && !buffer_->resize(device, room)) {
            fail("Failed to resize Index Buffer");
        }
        if (count > 0 &&
            !buffer_->set_data(device, indices_.data(), 0, count * int(sizeof(Index)), true))
            fail("Failed to fill Index Buffer");
        buffer_->unbind(device);
    }

    std::vector<Index> indices_;
    std::shared_ptr<HAL::Index_buffer> buffer_;
};

} // namespace

std::unique_ptr<Sequence_runs> Sequence_runs::create(HAL::Buffer_type type) {
    if (type == HAL::Buffer_type::indices_32)
        return std::make_unique<Index_buffer_runs<std::uint32_t>>();
    if (type == HAL::Buffer_type::indices_16)
        return std::make_unique<Index_buffer_runs<std::uint16_t>>();
    return std::make_unique<Vertex_buffer_runs>();
}

void Sequence_runs::add(const Sequence& sequence) {
    const Sequence::Block block = sequence.placement_.block;
    // What cannot be drawn is left out before states are compared, so it does not split the run
    // around it.
    if (!sequence.visible() || !sequence.mosaic() || block.length <= 0)
        return;
    // Only the last run is ever extended, so equal states merge only as neighbours and the drawing
    // order is kept. It also means that a new run begins at the current end of the subclass's
    // list.
    if (Sequence::Draw_state state = sequence.draw_state(); runs_.empty())
        runs_.push_back({std::move(state)});
    else if (state != runs_.back().state)
        runs_.push_back({std::move(state), runs_.back().first + runs_.back().count});
    append_to_run_(runs_.back(), sequence.vertex_list(),
                   block.offset / Sequence_vertex_list::vertex_size_in_bytes);
}

void Run_section::build(std::vector<Drawn_sequence> sequences, double units_per_pixel) {
    // Fewer calls than this are not worth a plan.
    constexpr std::size_t few_runs = 8;

    const auto add_all = [&] {
        runs->clear();
        for (const Drawn_sequence& drawn : sequences)
            runs->add(*drawn.sequence);
    };
    footprint = {};
    for (const Drawn_sequence& drawn : sequences)
        footprint.merge(drawn.footprint);
    // This first pass, in the given order, counts the runs. With 8 or fewer there is no plan, and
    // a `planned_view` of 0 suits every view. The runs are built again only if `plan_runs` reports
    // a new order.
    add_all();
    planned_view = runs->run_count() > few_runs ? units_per_pixel : 0;
    is_reordered = planned_view > 0 && plan_runs(sequences, footprint, units_per_pixel);
    if (is_reordered)
        add_all();
    is_stale = false;
}

bool Run_section::suits(double units_per_pixel) const {
    constexpr double finer_views = 4; // in which more can be drawn together
    // A plan made at 8 units per pixel serves finer views down to 2. Coarser views are limited
    // only for reordered runs, as the given drawing order holds at any scale.
    return planned_view == 0 ||
           (units_per_pixel * finer_views >= planned_view &&
            (!is_reordered || units_per_pixel <= planned_view * coarser_views));
}

bool Run_section::may_show_in(const Geometry::Envelope_2D& view, double units_per_pixel) const {
    // The reach counts in pixels, so it covers more of the map in coarser views: a reach of 15 at
    // 2 units per pixel gives a margin of 32 units.
    const double margin = (footprint.reach + 1) * units_per_pixel;
    return runs && runs->run_count() > 0 &&
           view.get_inflated(margin, margin).is_intersecting(footprint.places);
}

} // namespace Vorl_runtimecore::Map_renderer
