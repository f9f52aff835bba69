// From a code to a coordinate system, and from the text of a .prj file to its code.

#include "core/pe_rs/factory/factory.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/text/wkt.h"

#include <benchmark/benchmark.h>
#include <proj.h>
#include <string>
#include <vector>

namespace {

// Sixty zones in each of the two hemispheres.
constexpr int zone_count = 120; // UTM on WGS 84

// Numbers 0 to 59 give the northern zones 32601 to 32660, and 60 to 119 the southern ones 32701 to
// 32760: 75 gives 32601 + 15 + 100 = 32716. From 120 on the codes repeat, so a counter that keeps
// growing can be passed in.
int zone_code(std::size_t i) {
    return 32601 + i % 60 + 100 * (i / 60 % 2);
}

std::vector<std::string> zone_texts() {
    std::vector<std::string> texts;
    for (int i = 0; i < zone_count; ++i) {
        char text[PE_BUFFER_MAX];
        // The temporary object lives to the end of this statement, and the text is copied into the
        // vector before the buffer goes out of scope.
        texts.push_back(
            pe_object_to_string(pe_object_ptr(pe_factory_projcs(zone_code(i))).get(), text));
    }
    return texts;
}

// The codes of the first `count` projected systems.
std::vector<int> projected_codes(int count) {
    std::vector<int> codes;
    pe_db_record_t record;
    for (int i = 0; i < count; ++i) {
        // Reads by position in the first database, not by code, so the codes come in the order of
        // its index.
        pe_database_index(pe_database_id(0), PE_TYPE_PROJCS, PE_DB_REC_OBJECT, i, &record);
        codes.push_back(record.data.head.code);
    }
    return codes;
}

// The template argument is the number of codes gone through in turn: with 1,000 nearly every
// request is for another system than the last ones, with 10 the same few come back.
template <int count>
void code_to_object_ours(benchmark::State& state) {
    const std::vector<int> codes = projected_codes(count);
    std::size_t i = 0;
    for (auto _ : state) {
        // The temporary pointer frees the object at once, so a round covers making and destroying
        // it, as in the PROJ case.
        if (!pe_object_ptr(pe_factory_coordsys(codes[i++ % count])))
            state.SkipWithError("unknown code");
    }
}

template <int count>
void code_to_object_proj(benchmark::State& state) {
    const std::vector<int> codes = projected_codes(count);
    // The context is made and destroyed outside the loop, so its cost is not timed while anything
    // it keeps serves the later rounds.
    PJ_CONTEXT* context = proj_context_create();
    std::size_t i = 0;
    for (auto _ : state) {
        PJ* system =
            proj_create_from_database(context, "EPSG", std::to_string(codes[i++ % count]).c_str(),
                                      PJ_CATEGORY_CRS, 0, nullptr);
        if (!system)
            state.SkipWithError("unknown code");
        proj_destroy(system);
    }
    proj_context_destroy(context);
}
BENCHMARK(code_to_object_ours<1000>)->Name("code_to_object/ours");
BENCHMARK(code_to_object_proj<1000>)->Name("code_to_object/proj");

// With few systems PROJ shares those that it has made. The factory makes each anew: here it is the
// spatial references that share them.
void same_code_again_ours(benchmark::State& state) {
    // Ten codes, as in the PROJ case that this is compared with.
    const std::vector<int> codes = projected_codes(10);
    std::size_t i = 0;
    for (auto _ : state) {
        if (!Vorl_runtimecore::Geometry::Spatial_reference::create(codes[i++ % codes.size()]))
            state.SkipWithError("unknown code");
    }
}
BENCHMARK(same_code_again_ours)->Name("same_code_again/ours");
BENCHMARK(code_to_object_proj<10>)->Name("same_code_again/proj");

void text_to_code_ours(benchmark::State& state) {
    const std::vector<std::string> texts = zone_texts();
    std::size_t i = 0;
    for (auto _ : state) {
        // The counter advances in the check below and not here, so that the text and the expected
        // code belong to the same zone. Both repeat after 120.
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
        // Parsing and identifying are timed together, since our factory is likewise measured from
        // the text to the code. The check asks for at least one match and does not compare the
        // code.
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
