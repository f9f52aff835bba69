#include "core/map_renderer/sequences/sequence_programs.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Each program is put together from steps, which stand here in both languages side by side.
struct Program_step {
    const char* glsl;
    const char* arb;
};

// Worlds are added up as whole numbers before they meet the width, so that a sum of 0 leaves the
// place exact.
constexpr Program_step vertex_start{R"(
uniform mat4 pos_matrix;
uniform mat4 o_matrix;
uniform mat4 tex_matrix;
uniform vec2 world_shift;
uniform vec4 highlight_color;
uniform float stroke;
attribute vec2 mapcoor;
attribute vec2 vertex;
attribute vec2 tex_coord;
attribute vec4 color;
attribute vec4 id;
varying vec2 v_tex_coord;
varying vec4 v_color;
varying vec4 v_id;
void main() {
    vec2 p = mapcoor;
    float top_byte = id.a * 255.0 + 0.5;
    float opacity_step = floor(top_byte / 64.0);
    p.x += (floor(top_byte - opacity_step * 64.0) + world_shift.x - 32.0) * world_shift.y;
    p += (o_matrix * vec4(vertex, 0.0, 0.0)).xy;
    gl_Position = pos_matrix * vec4(p, 0.0, 1.0);
    v_tex_coord = (tex_matrix * vec4(tex_coord, 0.0, 1.0)).xy;
)",
                                    R"(!!ARBvp1.0
PARAM pos[4] = { program.local[1..4] };
PARAM o[4] = { program.local[5..8] };
PARAM tex[4] = { program.local[9..12] };
PARAM world_shift = program.local[13];
PARAM highlight_color = program.local[14];
PARAM stroke = program.local[15];
TEMP p, sum, worlds;
MAD worlds.x, vertex.attrib[4].w, 255.0, 0.5;
MUL worlds.w, worlds.x, 0.015625;
FLR worlds.w, worlds.w;
MAD worlds.x, worlds.w, -64.0, worlds.x;
FLR worlds.x, worlds.x;
ADD worlds.x, worlds.x, world_shift.x;
SUB worlds.x, worlds.x, 32.0;
MOV p, vertex.attrib[0];
MAD p.x, worlds.x, world_shift.y, p.x;
MUL sum, o[0], vertex.attrib[1].x;
MAD sum, o[1], vertex.attrib[1].y, sum;
ADD p, p, sum;
MUL sum, pos[0], p.x;
MAD sum, pos[1], p.y, sum;
ADD result.position, sum, pos[3];
MUL sum, tex[0], vertex.attrib[2].x;
MAD sum, tex[1], vertex.attrib[2].y, sum;
ADD result.texcoord[0], sum, tex[3];
)"};

// See Line_sequence::fold_in.
constexpr Program_step unfold_pixels{R"(    float pixels = floor(tex_coord.y / 2.0 + 0.25);
    v_tex_coord += vec2(pixels / 512.0, pixels * -2.0);
)",
                                     R"(MAD worlds.y, vertex.attrib[2].y, 0.5, 0.25;
FLR worlds.y, worlds.y;
ADD sum, sum, tex[3];
MAD sum.x, worlds.y, 0.001953125, sum.x;
MAD sum.y, worlds.y, -2.0, sum.y;
MOV result.texcoord[0], sum;
)"};

// A pattern lies on the map, so that it runs on from one area to the next.
constexpr Program_step lay_pattern{"    v_tex_coord = (tex_matrix * vec4(p, 0.0, 1.0)).xy;\n",
                                   R"(MUL sum, tex[0], p.x;
MAD sum, tex[1], p.y, sum;
ADD result.texcoord[0], sum, tex[3];
)"};

constexpr Program_step pass_on_color{"v_color = vec4(color.rgb * color.a, color.a);\n", R"(
MUL result.texcoord[1].xyz, vertex.attrib[3], vertex.attrib[3].w;
MOV result.texcoord[1].w, vertex.attrib[3].w;
)"};

// The parts of a translucent line that are drawn first have an opacity step, and no glow of their
// own.
constexpr Program_step pass_on_highlight{
    "v_color = highlight_color * step(opacity_step, 0.5);\n",
    "SLT worlds.z, worlds.w, 0.5;\nMUL result.texcoord[1], highlight_color, worlds.z;\n"};

// The depth comes of the pick id and the stroke, and has nothing to do with what lies on top. The
// low bytes of the id count most, so that neighbours differ in 16 bits, too.
constexpr Program_step tell_strokes_apart{
    R"(    float number = fract((id.b * 255.0 + stroke) / 256.0);
    number = id.r * 255.0 + (id.g * 255.0 + number) / 256.0;
    gl_Position.z = number / 128.0 - 1.0;
)",
    R"(MAD worlds.z, vertex.attrib[4].z, 255.0, stroke.x;
MUL worlds.z, worlds.z, 0.00390625;
FRC worlds.z, worlds.z;
MAD worlds.z, vertex.attrib[4].y, 255.0, worlds.z;
MUL worlds.z, worlds.z, 0.00390625;
MAD worlds.z, vertex.attrib[4].x, 255.0, worlds.z;
MAD result.position.z, worlds.z, 0.0078125, -1.0;
)"};

constexpr Program_step pass_on_id{"v_id = vec4(id.rgb, 1.0);\n",
                                  "SWZ result.texcoord[2], vertex.attrib[4], x, y, z, 1;\n"};

constexpr Program_step fragment_start{R"(
uniform sampler2D sampler2d;
varying vec2 v_tex_coord;
varying vec4 v_color;
varying vec4 v_id;
void main() {
    vec4 c = texture2D(sampler2d, v_tex_coord);
)",
                                      R"(!!ARBfp1.0
TEMP c, shows;
TEX c, fragment.texcoord[0], texture[0], 2D;
)"};

// The gaps of a line have an alpha of 1 in 255. A vertex can ask for more than a gap's: for half of
// the opacity, or nearly all of it.
constexpr Program_step pass_on_least_opacity{
    "v_id = vec4(0.0, 0.0, 0.0, 0.005882 + opacity_step * 0.485);\n",
    "MAD result.texcoord[2], worlds.w, 0.485, 0.005882;\n"};
constexpr Program_step drop_gaps{"if (c.a < v_id.a) discard;\n",
                                 "SUB shows.x, c.w, fragment.texcoord[2].w;\nKIL shows.x;\n"};

constexpr Program_step tint{"c *= v_color;\n", "MUL c, c, fragment.texcoord[1];\n"};

constexpr Program_step id_where_drawn{
    "c = v_id * step(0.00390625, c.a);\n",
    "SGE shows.x, c.w, 0.00390625;\nMUL c, fragment.texcoord[2], shows.x;\n"};

constexpr Program_step id_everywhere{"c = v_id;\n", "MOV c, fragment.texcoord[2];\n"};

constexpr Program_step put_out{"gl_FragColor = c;\n", "MOV result.color, c;\n"};
constexpr Program_step stage_end{"}\n", "END"};

} // namespace

Sequence_program_texts::Sequence_program_texts(HAL::Vertex_attributes_format format,
                                               HAL::Shader_type type) {
    using enum HAL::Vertex_attributes_format;
    const bool is_halo = type == HAL::Shader_type::halo;
    const bool is_pick = type == HAL::Shader_type::pick;
    name = format == area   ? "seq_render_area"
           : format == line ? "seq_render_line"
                            : "seq_render_point";
    name += is_pick ? "_pick" : is_halo ? "_halo" : "";

    const auto add_to_vertex = [this](const Program_step& step) {
        glsl_vertex += step.glsl;
        arb_vertex += step.arb;
    };
    add_to_vertex(vertex_start);
    if (format == line)
        add_to_vertex(unfold_pixels);
    if (format == area)
        add_to_vertex(lay_pattern);
    add_to_vertex(is_halo ? pass_on_highlight : pass_on_color);
    if (is_pick)
        add_to_vertex(pass_on_id);
    if (format == line && type == HAL::Shader_type::normal)
        add_to_vertex(pass_on_least_opacity);
    if (format != point && type == HAL::Shader_type::normal)
        add_to_vertex(tell_strokes_apart);
    add_to_vertex(stage_end);

    const auto add_to_fragment = [this](const Program_step& step) {
        glsl_fragment += step.glsl;
        arb_fragment += step.arb;
    };
    add_to_fragment(fragment_start);
    if (format == line && type == HAL::Shader_type::normal)
        add_to_fragment(drop_gaps);
    if (!is_pick || format == point)
        add_to_fragment(tint);
    if (is_pick)
        add_to_fragment(format == area ? id_everywhere : id_where_drawn);
    add_to_fragment(put_out);
    add_to_fragment(stage_end);
}

} // namespace Vorl_runtimecore::Map_renderer
