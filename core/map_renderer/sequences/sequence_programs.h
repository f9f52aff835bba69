#pragma once

#include "core/hal/graphics_abstraction.h"

#include <string>

namespace Vorl_runtimecore::Map_renderer {

// These are the texts of one program for sequences, in both languages.
//
// The attributes are "mapcoor", "vertex", "tex_coord", "color" and "id", in this order, and the
// texture is that of unit 0. The uniforms belong to the vertex stage.
struct Sequence_program_texts {
    // Where an ARB program has "pos_matrix", "o_matrix", "tex_matrix", "world_shift" (worlds and
    // their width), "highlight_color" and "stroke".
    enum ARB_location {
        position_matrix = 1,
        offset_matrix = 5,
        texture_matrix = 9,
        world_shift = 13,
        highlight_color = 14,
        stroke = 15
    };

    Sequence_program_texts(HAL::Vertex_attributes_format format, HAL::Shader_type type);

    std::string name;
    std::string glsl_vertex;
    std::string glsl_fragment;
    std::string arb_vertex;
    std::string arb_fragment;
};

} // namespace Vorl_runtimecore::Map_renderer
