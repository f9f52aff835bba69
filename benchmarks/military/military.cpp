// Military symbols have no peer in Debian. For comparison, milsymbol 3.0.4 under node 20 takes
// 0.13 to 0.17 s for 10,000 different codes once it is warm, and 1.6 s for its first pass.

#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "core/map_renderer/military/message_processor.h"
#include "testing/map/offscreen_map.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Map_renderer;

constexpr int symbol_count = 10'000;
constexpr char folder[] = RESOURCE_DIR "/symbols/mil2525c";

// The rule engine is registered under the name that create() then asks for, so this order matters.
std::shared_ptr<Dictionary_adapter> open_dictionary() {
    Dictionary_adapter::register_rule_engine("mil2525c",
                                             Cim_rule_engine_plugin::Mil2525c_rule_engine::create);
    return Dictionary_adapter::create("mil2525c", folder);
}

// Every warfighting icon in its four identities, and again with other echelons.
std::vector<std::string> different_codes(const Dictionary_adapter& dictionary) {
    std::vector<std::string> keys;
    // Of all the names found, those count whose key has ten characters and begins with 'S'.
    for (const std::string& name : dictionary.create_search()->search(""))
        if (std::string key;
            dictionary.get_symbol_attribute(name, Dictionary_adapter::Dictionary::Field_key, key) &&
            key.size() == 10 && key[0] == 'S')
            keys.push_back(key);
    std::vector<std::string> codes;
    // The keys are gone through again and again, with the next letter in each round. With 4,000
    // keys, i = 4,500 would take key 500 and the letter 'B'. A code has 10 + 1 + 1 + 3 = 15
    // characters. At least one key is required, as their number is the divisor.
    for (std::size_t i = 0; i < symbol_count; ++i)
        codes.push_back(keys[i % keys.size()] + '-' + char('A' + i / keys.size()) + "---");
    return codes;
}

// The first pass also reads every icon from the file.
void codes_to_symbols(benchmark::State& state, bool warm) {
    // Each call opens its own dictionary, so a cold run does not profit from the icons that an
    // earlier one has read.
    const auto dictionary = open_dictionary();
    const std::vector<std::string> codes = different_codes(*dictionary);
    const auto pass = [&] {
        for (const std::string& code : codes) {
            const auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
            dictionary->construct_cim_symbol({{"sic", code}}, *symbol, 1);
            if (symbol->parts().size() != 2)
                return state.SkipWithError(("No symbol for " + code).c_str());
        }
    };
    if (warm)
        pass();
    for (auto _ : state)
        pass();
}
// A single iteration, because a second one would find the icons loaded and pull the average down.
BENCHMARK_CAPTURE(codes_to_symbols, first pass, false)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(codes_to_symbols, warm, true)->Unit(benchmark::kMillisecond);

// These are labelled units on a map, a twentieth of them in view.
struct Units {
    // The map is shown and has its layer before the processor gets the group to fill. All units
    // are reported in full once and the map has settled before any frame is timed.
    Units() {
        const auto group = Group_layer_2D::create();
        map.show(3857, {0, 0}, 100);
        map->add_layer(group);
        processor = Message_processor::create(Message_processor::Processor_type::mil2525c, nullptr,
                                              nullptr, group, folder, 1);
        for (int i = 0; i < symbol_count; ++i)
            report(i, true);
        map.settle();
    }

    // Sends a position for one unit, and with `in_full` its code and label too. The id tells the
    // processor which unit is meant, so a later report can leave out what has not changed.
    void report(int unit, bool in_full) {
        // Three degrees are about 334 km in Web Mercator. The picture of 800 by 600 pixels at 100
        // metres each shows 80 by 60 km of that square, or some 4 percent.
        std::uniform_real_distribution<double> degrees(-1.5, 1.5);
        Values::Property_set message;
        message.set_property("_ID", std::to_string(unit));
        message.set_property("_Action", "update");
        message.set_property("_Type", "report");
        message.set_property("_WKID", 4326);
        message.set_property("_control_points", std::to_string(degrees(random)) + ',' +
                                                    std::to_string(degrees(random)));
        if (in_full) {
            message.set_property("sic", codes[unit]);
            message.set_property("uniqueDesignation", std::to_string(unit));
        }
        if (!processor->process_message(message))
            throw std::runtime_error("A report was refused.");
    }

    // Filling this member also registers the rule engine, and members are initialized before the
    // constructor body creates the processor.
    const std::vector<std::string> codes = different_codes(*open_dictionary());
    Testing::Offscreen_map map{800, 600};
    std::shared_ptr<Message_processor> processor;
    // The default seed makes the units start and move in the same way in each run.
    std::mt19937 random;
};

// One of 60 frames a second, with its share of 1,000 reports, beside a frame with a single one.
void frame(benchmark::State& state, int reports, bool in_full) {
    // Setting up the units is costly but falls outside the loop, which times the reports and the
    // step of the map together.
    Units units;
    for (auto _ : state) {
        for (int i = 0; i < reports; ++i)
            units.report(int(units.random() % symbol_count), in_full);
        units.map.step();
    }
}
// 1,000 reports over 60 frames are 16.7, rounded up to 17. The fixed 60 iterations make up one
// second, and they spare repeated setups to find a suitable number.
BENCHMARK_CAPTURE(frame, ours, 17, false)->Iterations(60)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frame, with code and label, 17, true)
    ->Iterations(60)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frame, a quiet map, 1, false)->Iterations(60)->Unit(benchmark::kMillisecond);

} // namespace
