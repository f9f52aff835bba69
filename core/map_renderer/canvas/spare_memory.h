#pragma once

#include "core/raster/bitmap.h"

// Drawing, labelling and tiles need much memory for a moment, and soon again. What is free until
// then is kept at hand, since pages fresh from the system take half as long again; but not for
// longer, as a small device ends the app that holds the most. Any threads may call at once.
namespace Vorl_runtimecore::Map_renderer {

// A transparent bitmap, whose memory is kept for the next one when nobody holds it any more. Null
// where Bitmap::create gives null.
std::shared_ptr<Raster::Bitmap> create_passing_bitmap(int width, int height);

// An empty one, which may take over the pixels of another.
std::shared_ptr<Raster::Bitmap> create_passing_bitmap();

// Called at the end of such work, and by each pulse. Once nothing has ended for two seconds, what
// is free goes back to the system, on a task thread.
void note_end_of_heavy_work();
void give_back_memory_at_rest();

} // namespace Vorl_runtimecore::Map_renderer
