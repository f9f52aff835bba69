/*
 * Draws the content of a graphic buffer to the screen and, through the same code, into an
 * offscreen buffer where colours stand for ids. Both visitors end in draw_, which works out a
 * shifted view for each copy of the world, leaves out the sections that show in none, and draws
 * the runs of the others in order. Picking needs set_pick_parameters before the first visit: it
 * makes a small view around the point, visit renders that view while a Pick_target is in place,
 * and pick_ids_ turns the pixels read back into numbers.
 */
#include "core/map_renderer/sequences/sequence_visitors.h"

#include "core/common/exception.h"
#include "core/hal/device.h"
#include "core/hal/frame_buffer.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Makes the pipeline's frame buffer the target for a scope. The scissor test is lifted: it hides
// the layers that lie under opaque tiles, and these can be picked all the same.
class Pick_target {
public:
    // The scissor state is read before the body turns the test off, so that the destructor can
    // restore it. Device, buffer and `frame` are kept as references and must outlive this object.
    Pick_target(const HAL::Device_ptr& device, HAL::Frame_buffer& buffer,
                const Display_properties& area, const Display_properties& frame)
        : device_(device), buffer_(buffer), frame_(frame),
          had_scissor_test_(device->is_scissor_test_enabled()) {
        // Binding comes before the other changes: if it throws, no destructor runs, and the
        // scissor test and viewport are still as they were.
        if (!buffer.bind(device, area.width(), area.height()) || !buffer.is_bound())
            throw Common::Internal_error_exception("Failed to bind pick frame buffer",
                                                   Common::Library::map_renderer);
        device->set_enable_scissor_test(false);
        device->set_viewport(0, 0, area.width(), area.height());
        // Black is id 0, which pick_ids_ leaves out, so a pixel that nothing covers yields no id.
        device->clear(HAL::clear_color, 0, 0, 0, 1, 0, 0);
    }
    Pick_target(const Pick_target&) = delete;

    ~Pick_target() {
        buffer_.un_bind(device_);
        device_->set_viewport(frame_.viewport_x(), frame_.viewport_y(), frame_.width(),
                              frame_.height());
        device_->set_enable_scissor_test(had_scissor_test_);
    }

private:
    const HAL::Device_ptr& device_;
    HAL::Frame_buffer& buffer_;
    const Display_properties& frame_;
    const bool had_scissor_test_;
};

// Takes in all four corners, because in a turned view two opposite ones would not span what is
// visible.
Geometry::Envelope_2D map_box_of(const Display_properties& display) {
    Geometry::Envelope_2D box{};
    for (const double x : {0, display.width()})
        for (const double y : {0, display.height()})
            box.merge(display.display_to_map({x, y}));
    return box;
}

} // namespace

void Sequence_draw_visitor::visit(Vector_pipeline& pipeline,
                                  const Graphic_buffer::Content& content) {
    draw_(pipeline, content, display_, HAL::Shader_type::normal);
}

void Sequence_draw_visitor::draw_(Vector_pipeline& pipeline, const Graphic_buffer::Content& content,
                                  const Display_properties& display, HAL::Shader_type type) const {
    using enum HAL::Blend_factor;
    device_->set_enable_blending(true);
    // The result is the source plus what lies below times one minus the source's alpha. Half
    // transparent red, stored as 0.5, over full red gives 0.5 + 1 * 0.5 = 1.
    device_->set_blend_function(one, one_minus_source_alpha, one, one_minus_source_alpha);

    // The depth buffer notes which line has tinted a pixel last.
    bool has_clear_depth = false;
    // A fragment passes if its depth differs from the stored one, and then stores its own, so
    // overlapping triangles of one depth tint a pixel once. The clear waits for the first such run
    // of a call, and must follow the enabling of depth writes, since a clear obeys the write mask.
    const auto start_tinting_once = [&] {
        device_->set_enable_depth_test(true);
        device_->set_depth_func(HAL::Compare_function::not_equal);
        device_->set_enable_depth_write(true);
        if (!std::exchange(has_clear_depth, true))
            device_->clear(HAL::clear_depth, 0, 0, 0, 0, 1, 0);
    };
    const auto draw_run = [&](const Sequence_runs& runs, std::size_t run,
                              const Sequence_shaders::Pass& pass, HAL::Shader_type program) {
        const Sequence::Draw_state& state = runs.state(run);
        const std::shared_ptr<HAL::Texture>& texture = state.atlas->texture();
        if (!texture)
            return;
        const auto sampling =
            type == HAL::Shader_type::pick || (state.nearest_optimizable && allow_nearest_sampling)
                ? HAL::Texture_sampling_mode::nearest
                : HAL::Texture_sampling_mode::linear;
        texture->set_sampling_mode(sampling);
        texture->bind(device_, 0);
        const Sequence_shaders& shaders = pipeline.shaders_manager().get_shaders_for(state.format);
        const bool tints_once = state.stroke > 0 && program == HAL::Shader_type::normal;
        if (tints_once)
            start_tinting_once();
        shaders.activate_program(device_, pass, state, sampling, program);
        runs.draw_run(device_, run);
        shaders.deactivate_program(device_, program);
        // Runs without a stroke number are drawn with no depth test. Left on, it would drop their
        // fragments wherever the depths happen to be equal.
        if (tints_once) {
            device_->set_enable_depth_test(false);
            device_->set_enable_depth_write(false);
        }
    };

    // What is selected may take several runs, as a text with a background does. The glows of
    // neighbours lie below them all.
    const auto draw_glows = [&](const Sequence_runs& runs, std::size_t first,
                                const Sequence_shaders::Pass& pass) {
        // Called before each run, but it acts at the first of a group with halos. If runs 1, 2 and
        // 4 have one, run 1 brings the glows of 1 and 2, run 2 adds nothing, and run 4 brings its
        // own.
        if (type != HAL::Shader_type::normal || (first > 0 && runs.state(first - 1).halo))
            return;
        for (std::size_t run = first; run < runs.run_count() && runs.state(run).halo; ++run)
            draw_run(runs, run, pass, HAL::Shader_type::halo);
    };

    struct World_copy {
        Display_properties display;
        Geometry::Envelope_2D view;
        int worlds;
    };
    std::vector<World_copy> copies;
    Geometry::Point_2D anchor{};
    double offset = 0;
    int count = 0;
    display.normalized_anchor_and_offset(margin_, anchor, offset, count);
    Display_properties moved = display;
    moved.set_world_origin(content.world_origin);
    // Taken before the view is shifted, so that hatches keep their place on the screen in each
    // copy.
    const Geometry::Point_2D to_pattern = display.pattern_origin() - display.map_anchor();
    // With a world 360 wide and its origin at 0, an anchor at 720 gives `worlds` = -2. The view
    // moves to 0, and its box is then moved back by 720, to be compared with the sections where
    // they really lie.
    for (int copy = 0; copy < count; ++copy, anchor.x -= offset) {
        // The view is brought near the origin by whole worlds, and the content with it.
        const int worlds = -world_index_of(anchor.x - content.world_origin.x, content.world_width);
        moved.update_transform({anchor.x + worlds * content.world_width, anchor.y},
                               display.display_anchor(), display.scale(), display.rotation(),
                               false);
        moved.set_pattern_origin(moved.map_anchor() + to_pattern);
        Geometry::Envelope_2D view = map_box_of(moved);
        view.move(-worlds * content.world_width, 0);
        copies.push_back({moved, view, worlds});
    }

    // Each run in all copies before the next: what lies on top reaches over the antimeridian, and
    // must not be covered there by what lies below it in the other copy.
    std::vector<Sequence_shaders::Pass> passes;
    for (const auto& [key, section] : content.sections) {
        passes.clear();
        for (const World_copy& copy : copies)
            if (section.may_show_in(copy.view, display.units_per_pixel()))
                passes.push_back({copy.display, copy.worlds, content.world_width});
        if (passes.empty())
            continue;
        section.runs->begin_draw(device_);
        // For copies A and B and two runs without halos the order is 0A, 0B, 1A, 1B.
        for (std::size_t run = 0; run < section.runs->run_count(); ++run) {
            for (const Sequence_shaders::Pass& pass : passes)
                draw_glows(*section.runs, run, pass);
            for (const Sequence_shaders::Pass& pass : passes)
                draw_run(*section.runs, run, pass, type);
        }
        section.runs->end_draw(device_);
    }
}

// A symbol may reach far across the antimeridian, and another pass over a few pixels costs little.
Sequence_pick_visitor::Sequence_pick_visitor(HAL::Device_ptr device,
                                             const Display_properties& display)
    : Sequence_draw_visitor(std::move(device), display, float(display.width())) {}

// A view of its own, for the map's would keep its anchor off centre and within the map's limits.
void Sequence_pick_visitor::set_pick_parameters(Geometry::Point_2D screen_point, int width,
                                                int height,
                                                std::shared_ptr<const Raster::Bitmap> mask) {
    // One byte per pixel and the same size are what let pick_ids_ use one index for both mask and
    // picture.
    const bool mask_fits = !mask || (mask->size() == Raster::Size{width, height} &&
                                     mask->format() == Raster::Bitmap::Format::alpha_8);
    // Dropped first, so that after bad arguments a visit throws instead of picking in the previous
    // area.
    area_ = nullptr;
    if (width > 0 && height > 0 && mask_fits)
        area_ = Display_properties::create(
            display_.inches_per_map_unit(),
            display_.display_to_map(display_.flip_y(screen_point.x, screen_point.y)),
            display_.scale(), display_.rotation(), width, height, int(display_.pixels_per_inch()));
    if (!area_)
        throw Common::Invalid_argument_exception("Invalid pick area",
                                                 Common::Library::map_renderer);
    // Without these the small view would not find the copies of the world that the map shows
    // beyond the antimeridian.
    area_->set_world_width(display_.world_width());
    area_->set_is_wrap_around(display_.is_wrap_around());
    mask_ = std::move(mask);
    picked_ids.clear();
}

void Sequence_pick_visitor::visit(Vector_pipeline& pipeline,
                                  const Graphic_buffer::Content& content) {
    if (!area_)
        throw Common::Invalid_call_exception("The pick area has not been set",
                                             Common::Library::map_renderer);
    picked_ids.clear();
    HAL::Frame_buffer& buffer = *pipeline.pick_frame_buffer();
    // Lives until the end of the visit, because the pixels must be read while the buffer is still
    // bound.
    const Pick_target target(device_, buffer, *area_, display_);
    draw_(pipeline, content, *area_, HAL::Shader_type::pick);
    // Four bytes for each pixel, so 6400 for an area of 40 by 40. The product is taken in 64 bits,
    // where it cannot overflow as an int could.
    if (!buffer.read_pixels(device_) ||
        std::ssize(buffer.bits()) != std::int64_t{4} * area_->width() * area_->height())
        throw Common::Internal_error_exception("Failed to read from pick frame buffer",
                                               Common::Library::map_renderer);
    pick_ids_(buffer.bits());
}

void Sequence_pick_visitor::pick_ids_(std::span<const std::uint8_t> pixels) {
    for (std::size_t i = 0; i < pixels.size() / 4; ++i) {
        // Red is the lowest byte: the bytes 1, 2, 3 make 0x030201. The fourth byte, alpha, plays
        // no part.
        const std::uint32_t id = pixels[4 * i] | pixels[4 * i + 1] << 8 | pixels[4 * i + 2] << 16;
        const bool counts = id != 0 && id != 0xFFFFFF && (!mask_ || mask_->bytes()[i] != 0);
        if (counts && seen_ids_.insert(id).second)
            picked_ids.push_back(id);
    }
}

} // namespace Vorl_runtimecore::Map_renderer
