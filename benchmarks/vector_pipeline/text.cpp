// Laying out a label, with its directions and scripts, against HarfBuzz shaping it as one run.

#include "core/map_renderer/text/text_layout.h"
#include "core/raster/typeface_face.h"

#include <benchmark/benchmark.h>

namespace {

using namespace Vorl_runtimecore;
using Map_renderer::Text_layout;

// Two labels run from left to right, the Arabic one from right to left. The cases choose by index,
// so DenseRange below must match the length of this array.
const char* const labels[] = {"Friedrich-Engels-Ring", "Große Krauthöferstraße",
                              "شارع الملك عبد العزيز"};

Map_renderer::Layout_font_ptr label_font() {
    return Map_renderer::Layout_font_factory::create("DejaVu Sans", 14, 0);
}

void lay_out_ours(benchmark::State& state) {
    const auto font = label_font();
    const char* text = labels[state.range()];
    // The layout object is made anew in each pass and is part of the time; the font is not.
    for (auto _ : state)
        benchmark::DoNotOptimize(Text_layout::create_compatible(text)->layout(
            font, 1, text, {}, {}, Text_layout::Layout_metrics::angles, 0));
}

void lay_out_harfbuzz(benchmark::State& state) {
    hb_font_t* font = label_font()->raster_font().typeface->face().shaper.get();
    const Raster::Handle<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    for (auto _ : state) {
        // Shaping replaces the text in the buffer with glyphs, so each pass must empty it and add
        // the text again.
        hb_buffer_clear_contents(buffer.get());
        hb_buffer_add_utf8(buffer.get(), labels[state.range()], -1, 0, -1);
        // Sets direction, script and language from the text; hb_shape needs the direction to be
        // set.
        hb_buffer_guess_segment_properties(buffer.get());
        hb_shape(font, buffer.get(), nullptr, 0);
    }
}

BENCHMARK(lay_out_ours)->Name("lay_out_label/ours")->DenseRange(0, 2);
BENCHMARK(lay_out_harfbuzz)->Name("lay_out_label/HarfBuzz")->DenseRange(0, 2);

} // namespace
