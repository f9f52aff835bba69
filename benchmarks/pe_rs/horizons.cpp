// What a spatial reference asks for before it first draws: both horizons and the description. No
// other library has horizons to compare with.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/objects/pcsinfo.h"

#include <benchmark/benchmark.h>

namespace {

void horizons_of(benchmark::State& state, int code) {
    const pe_object_ptr system(pe_factory_projcs(code));
    for (auto _ : state) {
        const pe_horizon_ptr region(pe_horizon_gcs_generate(system.get()));
        const pe_horizon_ptr outline(pe_horizon_pcs_generate(system.get()));
        pe_pcsinfo_del(pe_pcsinfo_generate(system.get()));
        if (!region || !outline)
            state.SkipWithError("no horizon");
    }
}

BENCHMARK_CAPTURE(horizons_of, 3857, 3857)->Name("horizons_web_mercator/ours");
BENCHMARK_CAPTURE(horizons_of, 32632, 32632)->Name("horizons_utm/ours");
BENCHMARK_CAPTURE(horizons_of, 3035, 3035)->Name("horizons_azimuthal/ours");
BENCHMARK_CAPTURE(horizons_of, 2056, 2056)->Name("horizons_oblique_mercator/ours");

} // namespace
