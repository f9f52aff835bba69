#pragma once

#include "core/map_renderer/sequences/sequence_shaders.h"
#include "core/map_renderer/text/textures_manager.h"
#include "core/map_renderer/view/selection_glow.h"

namespace Vorl_runtimecore::HAL {
class Frame_buffer;
class Image_ARGB_32;
} // namespace Vorl_runtimecore::HAL

namespace Vorl_runtimecore::Map_renderer {

class Resource_request_manager;
class Symbol;
class Symbol_image;
class Symbol_resource_bind;

// Whether new text symbols are drawn as one picture each, or glyph by glyph from shared atlases.
enum class Text_rendering_mode { whole_image = 0, texture_font = 1 };

// The vector pipeline is what the graphic buffers of one map share: programs, atlases, the target
// for picking, and the downloads of symbols' pictures. Its statics are settings of the process.
//
// Operations that take a device are for the render thread, the others for any.
class Vector_pipeline final : public std::enable_shared_from_this<Vector_pipeline> {
    struct Private_key {};

public:
    static std::shared_ptr<Vector_pipeline> create() {
        return std::make_shared<Vector_pipeline>(Private_key{});
    }
    explicit Vector_pipeline(Private_key) {}

    // Of the glow around what is selected, for what is drawn next.
    static Cim_rasterizer::Color_RGBA selection_color() { return s_selection_color; }
    static void set_selection_color(Cim_rasterizer::Color_RGBA color) { s_selection_color = color; }

    // The width of the selection's glow in points. Less than 4 pixels is ignored; more is rounded
    // up to an even number, and is at most 256.
    static int selection_size();
    static void set_selection_size(int points);
    static inline std::atomic<int> s_selection_size_in_pixels =
        selection_glow_width * 96 / 72; // on a coarse screen

    static Text_rendering_mode text_rendering_mode() { return s_text_rendering_mode; }
    static void set_text_rendering_mode(Text_rendering_mode mode) { s_text_rendering_mode = mode; }

    // The picture of 32 by 32 pixels that shows where one could not be downloaded. Nobody changes
    // it, and by its address it can be told from a picture of the application's.
    static std::shared_ptr<HAL::Image_ARGB_32> error_icon();

    Textures_manager& textures_manager() { return textures_manager_; }
    Shaders_manager& shaders_manager() { return shaders_manager_; }

    // Null until the map's host can fetch resources.
    std::shared_ptr<Resource_request_manager> resource_request_manager() const;
    void set_resource_request_manager(std::shared_ptr<Resource_request_manager> manager);

    // Asks for the pictures that the symbol lacks, and sets those that are at hand. `binder` is
    // told when the others arrive. `is_own` tells that the symbol is a graphic's, and no renderer's
    // whose pictures may be left to somebody else. Returns whether the symbol has all.
    bool bind_symbol_resources(const std::shared_ptr<Symbol>& symbol,
                               const std::shared_ptr<Symbol_resource_bind>& binder,
                               bool is_own = false);

    // Uploads the atlases and drops those out of use. The programs are built when there is first
    // something to draw. Returns whether sequences can be drawn; after a failure, which goes to
    // standard error, they cannot until the resources have been released.
    bool prepare(const HAL::Device_ptr& device);

    void release_renderer_resources(const HAL::Device_ptr& device);

    // Gives a pipeline that has failed another try. All else is made again when it is needed.
    void realloc_graphics_hardware_resources(const HAL::Device_ptr& device);

    // For the render thread.
    const std::shared_ptr<HAL::Frame_buffer>& pick_frame_buffer();

private:
    enum class GPU_state { not_made, made, failed };

    bool bind_symbol_image_(const std::shared_ptr<Symbol_image>& image,
                            const std::shared_ptr<Symbol_resource_bind>& binder, bool is_own);

    static inline std::atomic<Cim_rasterizer::Color_RGBA> s_selection_color = selection_glow_color;
    static inline std::atomic<Text_rendering_mode> s_text_rendering_mode =
        Text_rendering_mode::texture_font;

    Textures_manager textures_manager_{s_selection_size_in_pixels};
    Shaders_manager shaders_manager_;
    std::shared_ptr<HAL::Frame_buffer> frame_buffer_;
    std::atomic<GPU_state> gpu_state_ = GPU_state::not_made;

    mutable std::mutex mutex_;
    std::shared_ptr<Resource_request_manager> resource_request_manager_;
};

} // namespace Vorl_runtimecore::Map_renderer
