// Projected coordinates to and from text, against the C library.

#include "core/common/string_utils.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <random>
#include <vector>

namespace {

using Vorl_runtimecore::Common::String_utils;

// The fixed seed gives the writers and the readers the same 10,000 values.
std::vector<double> coordinates() {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> metres(-2e7, 2e7);
    std::vector<double> values(10'000);
    for (double& value : values)
        value = metres(random);
    return values;
}

template <class Append>
void write_doubles(benchmark::State& state, Append append) {
    const std::vector<double> values = coordinates();
    std::string text;
    for (auto _ : state) {
        // Clearing keeps the string's memory, so after the first pass the loop measures formatting
        // rather than allocation.
        text.clear();
        for (const double value : values)
            append(value, text);
        benchmark::DoNotOptimize(text.data());
    }
}

template <class Read>
void read_doubles(benchmark::State& state, Read read) {
    // The texts are written before the timing starts, and by our writer for both readers, so both
    // parse identical input.
    std::vector<std::string> texts;
    for (const double value : coordinates())
        String_utils::append_double(value, texts.emplace_back());
    for (auto _ : state) {
        for (const std::string& text : texts)
            benchmark::DoNotOptimize(read(text));
    }
}

BENCHMARK_CAPTURE(write_doubles, ours, [](double value, std::string& text) {
    String_utils::append_double(value, text);
});

BENCHMARK_CAPTURE(write_doubles, snprintf, [](double value, std::string& text) {
    // The longest result of %.17g has 24 characters: a sign, 17 digits, a point and an exponent
    // such as e-308. With the closing zero it fits in 32.
    char buffer[32];
    text.append(buffer, std::snprintf(buffer, sizeof buffer, "%.17g", value));
});

BENCHMARK_CAPTURE(read_doubles, ours, [](const std::string& text) {
    double value = 0;
    String_utils::str_to_double(text, value);
    return value;
});

BENCHMARK_CAPTURE(read_doubles, strtod,
                  [](const std::string& text) { return std::strtod(text.c_str(), nullptr); });

} // namespace
