#pragma once

#include "core/common/shared_room.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/hal/tex_quad_shader_program.h"
#include "core/raster/bitmap.h"

namespace Vorl_runtimecore::Map_renderer {

// Of a 32-bit bitmap: whether all its pixels are transparent, all opaque, or neither.
enum class Coverage { none, partial, full };
Coverage coverage_of(const Raster::Bitmap& bitmap);

// Leaves one pixel of a picture that has only one colour, as much of a sea or an overlay has: that
// is stretched, and looks the same.
void reduce_if_plain(std::shared_ptr<Raster::Bitmap>& picture);

// Makes a picture smaller that has more pixels than that. It keeps its proportions.
void scale_down(std::shared_ptr<Raster::Bitmap>& picture, double most_pixels);

// The tiles and pictures of all layers share a limit, as a web map can name hundreds of layers:
// that of a dozen which fill a view of `view_pixels` and its surroundings. This takes a picture's
// part, which is to be kept for as long as the picture. Pixels beyond the `needed` ones go if
// others may want the memory. Where nothing is left, the picture becomes coarse, and its part is
// empty.
Common::Shared_room::Part take_memory(std::shared_ptr<Raster::Bitmap>& picture, double needed,
                                      double view_pixels);

// Whether so little is left that hidden layers must give theirs back.
bool is_memory_short();

// Draws as much of a picture as lies in `part`, within a batch of `program`. The whole picture
// fills `extent`; `origin` is where the batch's matrix has its own. Blending is turned on or off as
// the picture needs it: the caller turns it on again after the last.
void draw_picture_part(const HAL::Device_ptr& device, HAL::Tex_quad_shader_program& program,
                       const std::shared_ptr<HAL::Texture>& texture, Coverage coverage,
                       float opacity, HAL::Texture_sampling_mode mode,
                       const Geometry::Envelope_2D& extent, const Geometry::Envelope_2D& part,
                       Geometry::Point_2D origin);

} // namespace Vorl_runtimecore::Map_renderer
