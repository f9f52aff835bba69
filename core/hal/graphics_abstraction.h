#pragma once

// The terms in which drawing is asked for, whatever the graphics interface.
namespace Vorl_runtimecore::Graphics_abstraction {

enum class Blend_factor {
    zero,
    one,
    source_color,
    one_minus_source_color,
    source_alpha,
    one_minus_source_alpha,
    destination_color,
    one_minus_destination_color,
    destination_alpha,
    one_minus_destination_alpha,
    source_alpha_saturate,
};

enum class Blend_operation { add = 1, subtract, reverse_subtract };

// Which triangles are left out.
enum class Cull_mode { none, counter_clockwise, clockwise };

enum class Polygon_mode { fill, line, point };

enum class Compare_function {
    never,
    less,
    equal,
    less_or_equal,
    greater,
    not_equal,
    greater_or_equal,
    always,
};

enum class Stencil_operation {
    keep,
    zero,
    replace,
    increment_wrap,
    increment,
    decrement_wrap,
    decrement,
    invert,
};

enum class Primitive_type { points, lines, line_strip, triangles, triangle_strip, triangle_fan };

enum class Index_data_type { uint16, uint32 };

// A stage of a program.
enum class Shader_type { vertex, fragment };

enum class Pixel_format {
    b8g8r8a8 = 3,
    d24fs8 = 7, // depth and stencil
    r16 = 11,
    dxt1 = 13,
    dxt3 = 14,
    dxt5 = 15,
};

enum class Texture_type { two_dimensional = 1, three_dimensional, cube_map };
enum class Texture_usage { filled_once = 1, updated = 3 };
enum class Texture_sampling_mode { nearest, linear };
enum class Texture_wrap_mode { clamp_to_edge, repeat, mirrored_repeat, clamp_to_border };
enum class Texture_mipmap_mode { none, mipmapped };

// How often a buffer's content is replaced, and whether it is read while locked.
enum class Buffer_usage {
    static_read_write = 1,
    static_write,
    dynamic_read_write,
    dynamic_write,
    stream_read_write,
    stream_write,
};

} // namespace Vorl_runtimecore::Graphics_abstraction

namespace Vorl_runtimecore::HAL {

using Graphics_abstraction::Blend_factor;
using Graphics_abstraction::Blend_operation;
using Graphics_abstraction::Buffer_usage;
using Graphics_abstraction::Compare_function;
using Graphics_abstraction::Cull_mode;
using Graphics_abstraction::Index_data_type;
using Graphics_abstraction::Pixel_format;
using Graphics_abstraction::Polygon_mode;
using Graphics_abstraction::Primitive_type;
using Graphics_abstraction::Stencil_operation;
using Graphics_abstraction::Texture_mipmap_mode;
using Graphics_abstraction::Texture_sampling_mode;
using Graphics_abstraction::Texture_type;
using Graphics_abstraction::Texture_usage;
using Graphics_abstraction::Texture_wrap_mode;

// HAL::Shader_type is something else: what a program of the vector pipeline is for.
using Shader_stage = Graphics_abstraction::Shader_type;

// The kinds that the vector pipeline sorts its batches and programs by.
enum class Shader_type { none, normal, halo, pick };
enum class Buffer_type { vertices_only, indices_16, indices_32 };
enum class Vertex_attributes_format { none, point, line, area };
enum class Orientation_mode { screen_aligned, map_aligned };
enum class Halo_symbol_style { off, on };

} // namespace Vorl_runtimecore::HAL
