// A feature service's reply of 20 MB, read token by token. Both readers convert every number and
// unescape every string. Ours rounds every number correctly; RapidJSON runs in its default, faster
// mode, which may be a few units off in the last place.

#include "core/common/json_parser.h"

#include <benchmark/benchmark.h>
#include <rapidjson/reader.h>

#include <cmath>
#include <cstdio>
#include <random>
#include <string>

namespace {

using Vorl_runtimecore::Common::JSON_parser;
using Vorl_runtimecore::Common::JSON_token;

// The formatted text must stay below 400 characters: snprintf returns the full length even when it
// cuts the text, and that length is what is appended.
template <class... Values>
void append(std::string& out, const char* format, Values... values) {
    char text[400];
    out.append(text, std::snprintf(text, sizeof text, format, values...));
}

// Parcels with attributes and a ring each, in web Mercator metres. Services write coordinates with
// all 17 digits or rounded, so the features take turns.
std::string make_reply() {
    // A fixed seed gives the same reply on each run, so that times can be compared.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> offset(-50, 50);
    std::string reply = R"({"objectIdFieldName":"OBJECTID","spatialReference":{"wkid":3857},)"
                        R"("features":[)";
    double x = -13046000;
    double y = 4036000;
    // The size is checked only between features, so the last one is complete and the reply ends
    // slightly above 20 MB.
    for (int id = 1; reply.size() < 20'000'000; ++id) {
        append(reply,
               R"({"attributes":{"OBJECTID":%d,"ADDRESS":"%d Orchard Hill Road","OWNER":"%s",)"
               R"("ZONE":"R-%d","AREA":%.2f,"EDITED":%lld,"VACANT":%s,"NOTE":null},)"
               R"("geometry":{"rings":[[)",
               id, static_cast<int>(random() % 9000),
               id % 10 ? "Valley Water District" : R"(Caf\u00e9 \"Le Coin\")", id % 7,
               900 + offset(random), 1'600'000'000'000LL + id * 7919LL, id % 3 ? "false" : "true");
        // A ring gets 4 to 23 vertices. The walk in x and y goes on from one parcel to the next.
        for (auto vertices = 4 + random() % 20; vertices > 0; --vertices) {
            x += offset(random);
            y += offset(random);
            append(reply, id % 2 ? "[%.17g,%.17g]," : "[%.4f,%.4f],", x, y);
        }
        // The comma after the last vertex becomes the bracket that closes the ring; the text added
        // next closes the rings, the geometry and the feature.
        reply.back() = ']';
        reply += "]}},";
    }
    // In the same way the comma after the last feature becomes the end of the features array.
    reply.back() = ']';
    return reply + '}';
}

// Made on the first call, which comes from readers_agree() before the timed loop, so its making is
// not measured.
const std::string& reply() {
    static const std::string text = make_reply();
    return text;
}

// Sums that depend on every token, so that no conversion can be skipped and two readers can be
// compared.
struct Totals {
    double numbers = 0;
    std::size_t characters = 0;
    std::size_t other_tokens = 0;
};

Totals read_with_ours(const std::string& text) {
    Totals totals;
    JSON_parser json = JSON_parser::borrowing(text);
    for (;;) {
        switch (json.next_token()) {
        case JSON_token::none:
            return totals;
        // Names count together with string values because RapidJSON's base handler passes each key
        // on to String().
        case JSON_token::field_name:
        case JSON_token::value_string:
            totals.characters += json.current_string_view().size();
            break;
        case JSON_token::value_double:
            totals.numbers += json.current_double_value();
            break;
        case JSON_token::value_int32:
        case JSON_token::value_int64:
            totals.numbers += static_cast<double>(json.current_int64_value());
            break;
        default:
            ++totals.other_tokens;
        }
    }
}

// The base class sends the events not handled here, such as null, booleans and the starts and ends
// of objects and arrays, to Default(). These are the tokens that reach the default case in
// read_with_ours.
struct Handler : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Handler> {
    bool Default() {
        ++totals.other_tokens;
        return true;
    }
    bool String(const char*, rapidjson::SizeType length, bool) {
        totals.characters += length;
        return true;
    }
    bool Double(double value) {
        totals.numbers += value;
        return true;
    }
    // RapidJSON chooses the event by sign and size: 3857 arrives as Uint, EDITED as Uint64. All of
    // them join the one sum.
    bool Int(int value) { return Double(value); }
    bool Uint(unsigned value) { return Double(value); }
    bool Int64(std::int64_t value) { return Double(static_cast<double>(value)); }
    bool Uint64(std::uint64_t value) { return Double(static_cast<double>(value)); }

    Totals totals;
};

Totals read_with_rapidjson(const std::string& text) {
    Handler handler;
    rapidjson::StringStream stream(text.c_str());
    rapidjson::Reader().Parse(stream, handler);
    return handler.totals;
}

// The counts must match exactly, but the sums only to one part in 10^12, as the last digits of a
// converted number may differ.
bool readers_agree() {
    const Totals ours = read_with_ours(reply());
    const Totals theirs = read_with_rapidjson(reply());
    return ours.characters == theirs.characters && ours.other_tokens == theirs.other_tokens &&
           std::abs(ours.numbers / theirs.numbers - 1) < 1e-12;
}

template <Totals (*read)(const std::string&)>
void feature_reply(benchmark::State& state) {
    // After SkipWithError the timed loop runs no iterations, so a reader that loses tokens gets no
    // time reported.
    if (!readers_agree())
        state.SkipWithError("the readers disagree");
    for (auto _ : state)
        benchmark::DoNotOptimize(read(reply()));
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(reply().size()));
}

BENCHMARK(feature_reply<read_with_ours>)
    ->Name("json_feature_reply/ours")
    ->Unit(benchmark::kMillisecond);
BENCHMARK(feature_reply<read_with_rapidjson>)
    ->Name("json_feature_reply/rapidjson")
    ->Unit(benchmark::kMillisecond);

} // namespace
