// Finding the town's addresses with one wrong letter in the street, in the town alone and among a
// hundred towns.

#include "core/geocoding/base/wide_text.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/ground.h"
#include "sample_data/locator/osm/osm_locators.h"
#include "sample_data/locator/tests/asking.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <algorithm>

namespace {

using namespace Sample_data;
using namespace Sample_data::Locator;
namespace Geocoding = Vorl_runtimecore::Geocoding;

// Gathered once and then shared, so that the locators, the SQLite table and the questions all come
// from the same addresses.
const Gazetteer& get_gazetteer() {
    static const Gazetteer gazetteer = gather(Osm::read_extract(Osm::town_extract_path()));
    return gazetteer;
}

// The locators below call this while they are being made, so the folder is finished before them
// and, as statics go in reverse order, destroyed after them.
const Testing::Temporary_folder& get_folder() {
    static const Testing::Temporary_folder folder;
    return folder;
}

Geocoder& get_composite() {
    static const auto locator =
        Geocoder::create(write_locators(get_folder().path(), get_gazetteer()));
    return *locator;
}

Geocoder& get_addresses() {
    get_composite();
    static const auto locator = Geocoder::create(get_folder().file("addresses.loc"));
    return *locator;
}

// Changes the first letters of a name, differently for each town.
std::string renamed(std::string name, int town) {
    // The first letter stays, and the next four move by amounts that depend on the town. For town
    // 7 they are 7, 8, 8 and 8, which turns "Lange" into "Lhvom"; town 0 changes nothing. Bytes
    // outside a to z are left alone, so letters of several bytes stay whole.
    int shift = town;
    for (std::size_t place = 1; place < 5 && place < name.size(); ++place, shift = shift / 5 + town)
        if (name[place] >= 'a' && name[place] <= 'z')
            name[place] = char('a' + (name[place] - 'a' + shift) % 26);
    return name;
}

// Every town has cities and postcodes of its own. Every second has the same streets as the first.
Geocoder& get_hundred_towns() {
    static const auto locator = [] {
        std::vector<Address> addresses;
        for (int town = 0; town < 100; ++town) {
            for (Address address : get_gazetteer().addresses) {
                // The factor is 0 for even towns, which keep their streets, and the town's number
                // for odd ones.
                address.street = renamed(address.street, town % 2 * town);
                // The zero in front lets stoi read an empty postcode as 0 instead of throwing.
                // Town 3 turns 17000 into 18500.
                address.zone = {std::to_string(std::stoi('0' + address.zone.postcode) + 500 * town),
                                renamed(address.zone.city, town)};
                // The towns stand in ten columns and ten rows: town 23 lies 1.2 degrees east and
                // 0.6 degrees south of the first.
                address.position.lon += town % 10 * 0.4;
                address.position.lat -= town / 10 * 0.3;
                addresses.push_back(std::move(address));
            }
        }
        return Geocoder::create(
            write_locator(get_folder().path(), "hundred", describe_addresses(addresses)));
    }();
    return *locator;
}

// Times `finds(typed, address)` over addresses all through the town, and counts how often it does.
template <class Finds>
void ask_with_wrong_letters(benchmark::State& state, Finds finds) {
    const std::vector<Address>& addresses = get_gazetteer().addresses;
    std::size_t count = 0, hits = 0;
    for (auto _ : state) {
        // Steps of 4,099, a prime, visit every address before one returns, unless their number is
        // a multiple of it. The list must not be empty. Every run asks in the same order, so the
        // finders compared get the same questions.
        const std::size_t index = ++count * 4099 % addresses.size();
        Address typed = addresses[index];
        typed.street = with_wrong_letter(typed.street, count);
        hits += finds(line_of(typed), addresses[index]);
    }
    // The share of questions whose first answer was right, to be read beside the time: a quick
    // finder that misses is no better.
    state.counters["first"] = double(hits) / double(count);
}

void find_ours(benchmark::State& state, Geocoder& (*get_locator)()) {
    // Fetched before the timing, as the first call may have to write the locator.
    Geocoder& locator = get_locator();
    ask_with_wrong_letters(state, [&](const std::string& typed, const Address& address) {
        // Only the first candidate counts, and it must lie within 10 centimetres of the address
        // that was misspelt.
        const Candidates found = find(locator, typed);
        return !found.empty() && meters_between(position_of(found[0]), address.position) < 0.1;
    });
}

// Any three characters in a row may match; the rank counts how many do, and how rare they are.
std::string any_trigram_of(const std::string& text) {
    // Widened so that three characters are cut out and not three bytes, which could split an
    // umlaut.
    const std::wstring wide = Geocoding::to_wide(text);
    std::string query;
    // "Str 1" becomes "Str" OR "tr " OR "r 1", each in quotes so that FTS5 reads it as text.
    // Adding 3 on the left avoids an unsigned subtraction below zero, so a text shorter than three
    // characters gives an empty query.
    for (std::size_t place = 0; place + 3 <= wide.size(); ++place)
        query += (place ? " OR \"" : "\"") + Geocoding::to_utf8(wide.substr(place, 3)) + '"';
    return query;
}

void find_sqlite(benchmark::State& state) {
    sqlite3* database = nullptr;
    sqlite3_stmt *insert = nullptr, *select = nullptr;
    sqlite3_open(":memory:", &database);
    // The transaction opened here holds all the inserts and ends with the COMMIT below; without it
    // each row would be a transaction of its own.
    sqlite3_exec(database, "CREATE VIRTUAL TABLE a USING fts5(line, tokenize = 'trigram'); BEGIN",
                 nullptr, nullptr, nullptr);
    sqlite3_prepare_v2(database, "INSERT INTO a VALUES (?)", -1, &insert, nullptr);
    for (const Address& address : get_gazetteer().addresses) {
        // SQLITE_TRANSIENT makes SQLite copy the text, since the string from line_of() is gone at
        // the end of this statement.
        sqlite3_bind_text(insert, 1, line_of(address).c_str(), -1, SQLITE_TRANSIENT);
        sqlite3_step(insert);
        sqlite3_reset(insert);
    }
    // Merges the index into one piece before the timing, so that the searches meet it at its best.
    sqlite3_exec(database, "COMMIT; INSERT INTO a(a) VALUES ('optimize')", nullptr, nullptr,
                 nullptr);
    // If the library lacks the trigram tokenizer, the table was not created, and it shows here.
    if (sqlite3_prepare_v2(database, "SELECT line FROM a WHERE a MATCH ? ORDER BY rank LIMIT 10",
                           -1, &select, nullptr) != SQLITE_OK)
        state.SkipWithError(sqlite3_errmsg(database));

    ask_with_wrong_letters(state, [&](const std::string& typed, const Address& address) {
        // The statement still stands on the last answer's row, and SQLite refuses to bind to it
        // until it is reset.
        sqlite3_reset(select);
        sqlite3_bind_text(select, 1, any_trigram_of(typed).c_str(), -1, SQLITE_TRANSIENT);
        // A hit here is the same line of text, where find_ours compares positions. Ordering by
        // rank makes SQLite weigh all matches before it returns the first row.
        return sqlite3_step(select) == SQLITE_ROW &&
               line_of(address) == reinterpret_cast<const char*>(sqlite3_column_text(select, 0));
    });
    // Both statements must go first, as sqlite3_close fails while any is left.
    sqlite3_finalize(insert);
    sqlite3_finalize(select);
    sqlite3_close(database);
}

void reverse_ours(benchmark::State& state) {
    Geocoder& locator = get_composite();
    const std::vector<Address>& addresses = get_gazetteer().addresses;
    std::size_t count = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            reverse_geocode(locator, addresses[++count * 4099 % addresses.size()].position, 100));
}

// Nearly the longest text that is read at all, in which every word could begin an address.
void paste_ours(benchmark::State& state) {
    Geocoder& locator = get_composite();
    std::string page;
    // The piece has 31 characters, so the page stops at 31 pieces, or 961 characters.
    while (page.size() < 950)
        page += "Stargarder Str. 18 Lange Str 1 ";
    for (auto _ : state)
        benchmark::DoNotOptimize(find(locator, page));
}

BENCHMARK_CAPTURE(find_ours, , get_addresses)->Name("wrong_letter/ours");
BENCHMARK(find_sqlite)->Name("wrong_letter/sqlite_fts5");
BENCHMARK_CAPTURE(find_ours, , get_hundred_towns)->Name("wrong_letter/ours_among_100_towns");
BENCHMARK_CAPTURE(find_ours, , get_composite)->Name("wrong_letter_in_composite/ours");
// The same search as above under a second name: its table holds only addresses.
BENCHMARK(find_sqlite)->Name("wrong_letter_in_composite/sqlite_fts5");
BENCHMARK(reverse_ours)->Name("reverse/ours");
BENCHMARK(paste_ours)->Name("pasted_page/ours");

} // namespace
