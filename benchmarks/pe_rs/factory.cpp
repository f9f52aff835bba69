// From a code to a coordinate system, and from the text of a .prj file to its code. Both go round
// the 120 UTM zones of WGS 84.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/text/wkt.h"

#include <benchmark/benchmark.h>
#include <proj.h>
#include <string>
#include <vector>

namespace {

constexpr int zone_count = 120;

int zone_code(std::size_t i) {
    return 32601 + i % 60 + 100 * (i / 60 % 2);
}

std::vector<std::string> zone_texts() {
    std::vector<std::string> texts;
    for (int i = 0; i < zone_count; ++i) {
        char text[PE_BUFFER_MAX];
        texts.push_back(
            pe_object_to_string(pe_object_ptr(pe_factory_projcs(zone_code(i))).get(), text));
    }
    return texts;
}

void code_to_object_ours(benchmark::State& state) {
    std::size_t i = 0;
    for (auto _ : state) {
        if (!pe_object_ptr(pe_factory_coordsys(zone_code(i++))))
            state.SkipWithError("unknown code");
    }
}
BENCHMARK(code_to_object_ours)->Name("code_to_object/ours");

// PROJ keeps the systems that it has made, so all but the first round come from its cache.
void code_to_object_proj(benchmark::State& state) {
    PJ_CONTEXT* context = proj_context_create();
    std::size_t i = 0;
    for (auto _ : state) {
        PJ* system = proj_create_from_database(
            context, "EPSG", std::to_string(zone_code(i++)).c_str(), PJ_CATEGORY_CRS, 0, nullptr);
        if (!system)
            state.SkipWithError("unknown code");
        proj_destroy(system);
    }
    proj_context_destroy(context);
}
BENCHMARK(code_to_object_proj)->Name("code_to_object/proj");

void text_to_code_ours(benchmark::State& state) {
    const std::vector<std::string> texts = zone_texts();
    std::size_t i = 0;
    for (auto _ : state) {
        const pe_object_ptr system(pe_coordsys_from_string(texts[i % zone_count].c_str()));
        if (pe_factory_code(system.get()) != zone_code(i++))
            state.SkipWithError("wrong code");
    }
}
BENCHMARK(text_to_code_ours)->Name("text_to_code/ours");

void text_to_code_proj(benchmark::State& state) {
    const std::vector<std::string> texts = zone_texts();
    PJ_CONTEXT* context = proj_context_create();
    std::size_t i = 0;
    for (auto _ : state) {
        PJ* system = proj_create(context, texts[i++ % zone_count].c_str());
        PJ_OBJ_LIST* matches = proj_identify(context, system, "EPSG", nullptr, nullptr);
        if (proj_list_get_count(matches) == 0)
            state.SkipWithError("no code");
        proj_list_destroy(matches);
        proj_destroy(system);
    }
    proj_context_destroy(context);
}
BENCHMARK(text_to_code_proj)->Name("text_to_code/proj");

} // namespace
