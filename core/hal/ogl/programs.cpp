/*
 * Holds the shader texts for drawing images, tiles, an offscreen buffer and a magnifier. Each
 * Program_sources has a vertex and a fragment program in GLSL and a pair in ARB assembly with the
 * same arithmetic, so a change to one has to be made in the other. GLSL inputs go by name; ARB
 * programs take them by number, and program.local is counted separately for vertex and fragment
 * programs. Without a #version line the GLSL is read as version 1.10, which has attribute, varying
 * and texture2D.
 */
#include "core/hal/ogl/programs.h"

namespace Vorl_runtimecore::HAL::Programs {

namespace {

// Turns a premultiplied texel into straight colour and scales only its alpha. At alpha 0.5 a texel
// (0.25, 0, 0, 0.5) gives k.w = 2 and becomes (0.5, 0, 0, 0.25). The lower limit, 1/256, keeps RCP
// from dividing by zero where the texel is transparent. The text must begin with !!ARBfp1.0, so no
// line break may come before it.
constexpr const char* image_fragment_arb = R"(!!ARBfp1.0
PARAM alpha = program.local[0];
TEMP c, k;
TEX c, fragment.texcoord[0], texture[0], 2D;
MAX_SAT k.w, c.w, 0.00390625;
RCP k.w, k.w;
MUL result.color.xyz, c, k.w;
MUL result.color.w, c.w, alpha.x;
END)";

// The clamp does what MAX_SAT does above. Three sets of programs share this text, so renaming
// sampler2d, alpha or v_texCoord affects image_renderer, screen_image_renderer and tex_quad alike.
constexpr const char* image_fragment_glsl = R"(
uniform sampler2D sampler2d;
uniform float alpha;
varying vec2 v_texCoord;
void main() {
    vec4 c = texture2D(sampler2d, v_texCoord);
    gl_FragColor = vec4(c.rgb * (1.0 / clamp(c.a, 0.00390625, 1.0)), c.a * alpha);
})";

// Corners are exactly where they are given, so that no pixel falls between two tiles that share
// them.
constexpr const char* tex_quad_vertex_glsl = R"(
uniform mat4 model_view_matrix;
uniform vec4 position_info; // lower left and upper right
attribute vec2 map_coord;
attribute vec2 tex_coord;
varying vec2 v_texCoord;
void main() {
    v_texCoord = tex_coord;
    vec2 place = position_info.xy * (0.5 - map_coord) + position_info.zw * (0.5 + map_coord);
    gl_Position = model_view_matrix * vec4(place, 0.0, 1.0);
})";

// Weighs the two corners by 0.5 - c and 0.5 + c. With position_info (10, 20, 110, 70), a vertex at
// (-0.5, -0.5) has the weights 1 and 0 and lands on (10, 20), while (0.5, 0.5) lands on (110, 70).
// As z is 0 and w is 1, column[2] has no part and column[3] is added whole.
constexpr const char* tex_quad_vertex_arb = R"(!!ARBvp1.0
PARAM column[4] = { program.local[1..4] };
PARAM position_info = program.local[5];
TEMP p, share, sum;
SUB share, 0.5, vertex.attrib[0];
MUL p, position_info, share;
ADD share, 0.5, vertex.attrib[0];
MAD p, position_info.zwzw, share, p;
MUL sum, column[0], p.x;
MAD sum, column[1], p.y, sum;
ADD result.position, sum, column[3];
MOV result.texcoord[0], vertex.attrib[1];
END)";

} // namespace

// Corners arrive in clip coordinates, so there is no matrix, and SWZ fills in z = 0 and w = 1. The
// GLSL fragment text repeats image_fragment_glsl under other uniform names, whereas the ARB one
// has no such names and can be shared.
const Program_sources offscreen_buffer{
    .glsl_vertex = R"(
attribute vec2 a_coord;
attribute vec2 a_texCoord;
varying vec2 v_texCoord;
void main() {
    v_texCoord = a_texCoord;
    gl_Position = vec4(a_coord, 0.0, 1.0);
})",
    .glsl_fragment = R"(
uniform sampler2D u_texture;
uniform float u_alpha;
varying vec2 v_texCoord;
void main() {
    vec4 c = texture2D(u_texture, v_texCoord);
    gl_FragColor = vec4(c.rgb * (1.0 / clamp(c.a, 0.00390625, 1.0)), c.a * u_alpha);
})",
    .arb_vertex = R"(!!ARBvp1.0
SWZ result.position, vertex.attrib[0], x, y, 0, 1;
MOV result.texcoord[0], vertex.attrib[1];
END)",
    .arb_fragment = image_fragment_arb,
};

// Here map_coord is itself the place, not a share of a rectangle as in tex_quad, and only the
// matrix moves it. The ARB form expects the matrix column by column in program.local 1 to 4.
const Program_sources image_renderer{
    .glsl_vertex = R"(
uniform mat4 model_view_matrix;
attribute vec2 map_coord;
attribute vec2 tex_coord;
varying vec2 v_texCoord;
void main() {
    v_texCoord = tex_coord;
    gl_Position = model_view_matrix * vec4(map_coord, 0.0, 1.0);
})",
    .glsl_fragment = image_fragment_glsl,
    .arb_vertex = R"(!!ARBvp1.0
PARAM column[4] = { program.local[1..4] };
TEMP sum;
MUL sum, column[0], vertex.attrib[0].x;
MAD sum, column[1], vertex.attrib[0].y, sum;
ADD result.position, sum, column[3];
MOV result.texcoord[0], vertex.attrib[1];
END)",
    .arb_fragment = image_fragment_arb,
};

// A centre of (0.5, 0) and a size of (0.4, 0.2) put screen_coord (0.5, -0.5) at (0.7, -0.1) in
// clip coordinates. MAD also computes z and w, which SWZ then replaces by 0 and 1.
const Program_sources screen_image_renderer{
    .glsl_vertex = R"(
uniform vec4 position_info; // centre and size
attribute vec2 screen_coord;
attribute vec2 tex_coord;
varying vec2 v_texCoord;
void main() {
    v_texCoord = tex_coord;
    gl_Position = vec4(position_info.xy + screen_coord * position_info.zw, 0.0, 1.0);
})",
    .glsl_fragment = image_fragment_glsl,
    .arb_vertex = R"(!!ARBvp1.0
PARAM position_info = program.local[1];
TEMP p;
MAD p, vertex.attrib[0], position_info.zwzw, position_info;
SWZ result.position, p, x, y, 0, 1;
MOV result.texcoord[0], vertex.attrib[1];
END)",
    .arb_fragment = image_fragment_arb,
};

// Filled by position: GLSL vertex, GLSL fragment, ARB vertex, ARB fragment. All four are texts, so
// the compiler would not notice two exchanged.
const Program_sources tex_quad{tex_quad_vertex_glsl, image_fragment_glsl, tex_quad_vertex_arb,
                               image_fragment_arb};

const Program_sources tex_quad_premultiplied{
    .glsl_vertex = tex_quad_vertex_glsl,
    .glsl_fragment = R"(
uniform sampler2D sampler2d;
uniform float alpha;
varying vec2 v_texCoord;
void main() {
    gl_FragColor = texture2D(sampler2d, v_texCoord) * alpha;
})",
    .arb_vertex = tex_quad_vertex_arb,
    .arb_fragment = R"(!!ARBfp1.0
PARAM alpha = program.local[0];
TEMP c;
TEX c, fragment.texcoord[0], texture[0], 2D;
MUL result.color, c, alpha.x;
END)",
};

// Cubic sampling takes off less contrast than linear sampling, and as much all along a line. Five
// linear samples stand for the sixteen texels around a place but for their corners, which hardly
// count. What stands out against transparent texels keeps its colour.
const Program_sources tex_quad_sharpened{
    .glsl_vertex = tex_quad_vertex_glsl,
    .glsl_fragment = R"(
uniform sampler2D sampler2d;
uniform float alpha;
uniform vec4 texel; // width, height, and how many there are
varying vec2 v_texCoord;
void main() {
    vec2 place = v_texCoord * texel.zw - 0.5;
    vec2 f = fract(place);
    vec2 g = 1.0 - f;
    vec2 before = -f * g * g;
    vec2 after = -f * f * g;
    vec2 middle = 1.0 - before - after;
    vec2 corner = (place - f + 0.5) * texel.xy;
    vec2 at = corner + ((g - 2.0) * g * g + 1.0) / middle * texel.xy;
    vec2 behind = corner + 2.0 * texel.xy;
    corner -= texel.xy;
    vec4 c = texture2D(sampler2d, at) * (middle.x * middle.y) +
             texture2D(sampler2d, vec2(corner.x, at.y)) * (before.x * middle.y) +
             texture2D(sampler2d, vec2(behind.x, at.y)) * (after.x * middle.y) +
             texture2D(sampler2d, vec2(at.x, corner.y)) * (middle.x * before.y) +
             texture2D(sampler2d, vec2(at.x, behind.y)) * (middle.x * after.y);
    float a = c.a / (middle.x + middle.y - middle.x * middle.y);
    gl_FragColor = vec4(clamp(c.rgb / max(c.a, 0.00390625), 0.0, 1.0), clamp(a, 0.0, 1.0) * alpha);
})",
    .arb_vertex = tex_quad_vertex_arb,
    .arb_fragment = R"(!!ARBfp1.0
PARAM alpha = program.local[0];
PARAM texel = program.local[1];
TEMP place, f, g, h, before, after, middle, at, corner, behind, to, k, t, c;
MAD place, fragment.texcoord[0], texel.zwzw, -0.5;
FRC f, place;
SUB g, 1.0, f;
MUL h, f, g;
MUL before, -h, g;
MUL after, -h, f;
ADD middle, h, 1.0;
SUB corner, place, f;
ADD corner, corner, 0.5;
MUL corner, corner, texel.xyxy;
ADD at, g, -2.0;
MUL at, at, g;
MAD at, at, g, 1.0;
RCP k.x, middle.x;
RCP k.y, middle.y;
MUL at, at, k.xyxy;
MAD at, at, texel.xyxy, corner;
MAD behind, texel.xyxy, 2.0, corner;
SUB corner, corner, texel.xyxy;
MUL k.x, middle.x, middle.y;
TEX t, at, texture[0], 2D;
MUL c, t, k.x;
MOV to, at;
MOV to.x, corner.x;
MUL k.y, before.x, middle.y;
TEX t, to, texture[0], 2D;
MAD c, t, k.y, c;
MOV to.x, behind.x;
MUL k.y, after.x, middle.y;
TEX t, to, texture[0], 2D;
MAD c, t, k.y, c;
MOV to, at;
MOV to.y, corner.y;
MUL k.y, middle.x, before.y;
TEX t, to, texture[0], 2D;
MAD c, t, k.y, c;
MOV to.y, behind.y;
MUL k.y, middle.x, after.y;
TEX t, to, texture[0], 2D;
MAD c, t, k.y, c;
ADD k.y, middle.x, middle.y;
SUB k.y, k.y, k.x;
RCP k.y, k.y;
MAX k.x, c.w, 0.00390625;
RCP k.x, k.x;
MUL_SAT result.color.xyz, c, k.x;
MUL_SAT c.w, c.w, k.y;
MUL result.color.w, c.w, alpha.x;
END)",
};

// The lookup texture's bytes adjust red, green and blue in this order, and are uploaded as blue,
// green, red.
const Program_sources tex_quad_advanced{
    .glsl_vertex = tex_quad_vertex_glsl,
    .glsl_fragment = R"(
uniform sampler2D sampler2d;
uniform sampler2D sampler_effects_lookup;
uniform float alpha;
varying vec2 v_texCoord;
void main() {
    vec4 c = texture2D(sampler2d, v_texCoord);
    vec3 straight = c.rgb * (1.0 / clamp(c.a, 0.00390625, 1.0));
    gl_FragColor = vec4(texture2D(sampler_effects_lookup, vec2(straight.r, 0.5)).b,
                        texture2D(sampler_effects_lookup, vec2(straight.g, 0.5)).g,
                        texture2D(sampler_effects_lookup, vec2(straight.b, 0.5)).r,
                        c.a * alpha);
})",
    .arb_vertex = tex_quad_vertex_arb,
    .arb_fragment = R"(!!ARBfp1.0
PARAM alpha = program.local[0];
TEMP c, k, straight, red, green, blue;
TEX c, fragment.texcoord[0], texture[0], 2D;
MAX_SAT k.w, c.w, 0.00390625;
RCP k.w, k.w;
MUL straight.xyz, c, k.w;
MOV straight.w, 0.5;
TEX red, straight.xwww, texture[1], 2D;
TEX green, straight.ywww, texture[1], 2D;
TEX blue, straight.zwww, texture[1], 2D;
MOV result.color.x, red.z;
MOV result.color.y, green.y;
MOV result.color.z, blue.x;
MUL result.color.w, c.w, alpha.x;
END)",
};

// The weights of the mask add up to 1, so white gives gray = 0 and hides the picture, while black
// gives 1 and shows it whole. The overlay is made straight and mixed in by its own alpha: over a
// black mask, an overlay alpha of 0.25 gives three quarters picture, one quarter overlay and a
// final alpha of 1. Mask and overlay share the second texture coordinates.
const Program_sources magnifier{
    .glsl_vertex = R"(
attribute vec2 a_coord;
attribute vec2 a_texCoord;
attribute vec2 a_overley_texCoord;
varying vec2 v_texCoord;
varying vec2 v_overley_texCoord;
void main() {
    v_texCoord = a_texCoord;
    v_overley_texCoord = a_overley_texCoord;
    gl_Position = vec4(a_coord, 0.0, 1.0);
})",
    .glsl_fragment = R"(
uniform sampler2D u_texture;
uniform sampler2D u_mask_texture;
uniform sampler2D u_overly_texture;
varying vec2 v_texCoord;
varying vec2 v_overley_texCoord;
void main() {
    vec3 mask = texture2D(u_mask_texture, v_overley_texCoord).rgb;
    float gray = 1.0 - dot(mask, vec3(0.3, 0.59, 0.11));
    vec3 color = texture2D(u_texture, v_texCoord).rgb * gray;
    vec4 overlay = texture2D(u_overly_texture, v_overley_texCoord);
    overlay.rgb *= 1.0 / clamp(overlay.a, 0.00390625, 1.0);
    gl_FragColor = vec4(mix(color, overlay.rgb, overlay.a), max(gray, overlay.a));
})",
    .arb_vertex = R"(!!ARBvp1.0
SWZ result.position, vertex.attrib[0], x, y, 0, 1;
MOV result.texcoord[0], vertex.attrib[1];
MOV result.texcoord[1], vertex.attrib[2];
END)",
    .arb_fragment = R"(!!ARBfp1.0
TEMP color, mask, overlay, gray, k;
TEX color, fragment.texcoord[0], texture[0], 2D;
TEX mask, fragment.texcoord[1], texture[1], 2D;
TEX overlay, fragment.texcoord[1], texture[2], 2D;
DP3 gray, mask, { 0.3, 0.59, 0.11, 0.0 };
SUB gray, 1.0, gray;
MUL color, color, gray;
MAX_SAT k.w, overlay.w, 0.00390625;
RCP k.w, k.w;
MUL overlay.xyz, overlay, k.w;
LRP result.color.xyz, overlay.w, overlay, color;
MAX result.color.w, gray.w, overlay.w;
END)",
};

} // namespace Vorl_runtimecore::HAL::Programs
