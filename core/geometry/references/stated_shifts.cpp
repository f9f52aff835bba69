/*
 * Collects shifts to WGS 84 that texts state and keeps them by datum code in one table for the
 * whole process. `note` has the engine parse a text and enters what it finds; `find` and `peek`
 * look it up under the same mutex. The rest works on datum names: `read_name` takes the words
 * after the keyword and lets `read_numbers` try each grouping, and `with_shift_of_long_name`
 * writes the result back into a text as a TOWGS84 clause.
 */
#include "core/geometry/references/stated_shifts.h"

#include "core/common/string_utils.h"
#include "core/geometry/references/foreign_projections.h"
#include "core/pe_rs/facade/factory.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <map>
#include <mutex>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry::Stated_shifts {
namespace {

struct Known_shift {
    pe_to_wgs84_t values;
    bool is_disputed = false; // another text states another one
};

struct Known_shifts {
    std::mutex mutex;
    std::map<int, Known_shift> by_datum; // its code
    // Atomic because `get_count` reads it without the mutex.
    std::atomic<int> count = 0;
};

// Never destroyed: threads may outlive static objects.
Known_shifts& known_shifts() {
    static auto* const shifts = new Known_shifts;
    return *shifts;
}

constexpr std::string_view keyword = "towgs84";

// All ways to read `words` as so many numbers, each of one word or of two around its decimal point.
void read_numbers(std::span<const std::string_view> words, std::size_t count,
                  std::vector<double>& read, std::vector<std::vector<double>>& readings) {
    // A number takes one or two words, so fewer than `count` or more than twice as many cannot
    // fit. Six words for three numbers leave one reading: -199_87_74_79_246_62 is -199.87, 74.79,
    // 246.62.
    if (words.size() < count || words.size() > 2 * count)
        return;
    if (count == 0)
        return readings.push_back(read);
    const auto take = [&](std::size_t used, const std::string& number) {
        double value = 0;
        // The whole word has to be a number, otherwise this branch ends.
        if (Common::String_utils::str_to_double(number, value) != number.size())
            return;
        read.push_back(value);
        read_numbers(words.subspan(used), count - 1, read, readings);
        read.pop_back();
    };
    // Nobody writes a needless 0 on either side of the point.
    const std::string first(words[0]);
    // A lone 0 may stand for itself, while 05 may not. For a word of minus signs alone this is
    // npos, and the `min` below keeps the index inside the word.
    const std::size_t digits = first.find_first_not_of('-');
    const bool has_point = first.find('.') != first.npos;
    if (has_point || digits + 1 == first.size() || first[std::min(digits, first.size() - 1)] != '0')
        take(1, first);
    // The part after the point can have no sign or point of its own and, by the rule above, no 0
    // at its end: 87_10 is never 87.10.
    if (words.size() > 1 && !has_point && words[1].find_first_of("-.") == std::string_view::npos &&
        !words[1].ends_with('0'))
        take(2, first + '.' + std::string(words[1]));
}

// Datums are turned by seconds and scaled by millionths. What is more was divided wrongly.
bool is_likely(const std::vector<double>& shift) {
    constexpr double most_seconds = 60, most_millionths = 100;
    // A shift of three numbers passes. In one of seven, indices 3 to 5 are the turns and 6 is the
    // scale.
    return shift.size() < 7 ||
           (std::all_of(shift.begin() + 3, shift.begin() + 6,
                        [](double turn) { return std::abs(turn) <= most_seconds; }) &&
            std::abs(shift[6]) <= most_millionths);
}

} // namespace

bool is_in_name(std::string_view datum) {
    return datum.find(keyword) != datum.npos;
}

bool may_be_cut(std::string_view datum) {
    // The added 1 is the terminating zero, so a name that just fills the engine's buffer counts as
    // possibly cut.
    return datum.size() + 1 >= PE_NAME_MAX;
}

std::optional<pe_to_wgs84_t> read_name(std::string_view datum) {
    if (!is_in_name(datum))
        return std::nullopt;
    std::string_view rest = datum.substr(datum.find(keyword) + keyword.size());
    std::vector<std::string_view> words;
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find_first_of("_=, "), rest.size());
        if (end > 0)
            words.push_back(rest.substr(0, end));
        // The last word has no separator after it, hence the `min`.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    std::vector<double> read;
    std::vector<std::vector<double>> readings;
    for (const std::size_t count : {3, 7})
        read_numbers(words, count, read, readings);
    std::erase_if(readings, [](const auto& shift) { return !is_likely(shift); });
    // With 1_2_3_4 the point could stand in three places, so there are three readings and no
    // answer.
    if (readings.size() != 1)
        return std::nullopt;
    // Starts as zeros, which remain for turns and scale when three numbers were read.
    pe_to_wgs84_t values{};
    std::ranges::copy(readings[0], values.begin());
    return values;
}

std::string with_shift_of_long_name(std::string text) {
    constexpr std::string_view opening = "DATUM[\"";
    const std::size_t start = text.find(opening);
    if (start == text.npos)
        return text;
    const std::string_view datum = first_object(std::string_view(text).substr(start));
    const std::string_view rest = datum.substr(std::min(opening.size(), datum.size()));
    const std::string_view name = rest.substr(0, rest.find('"'));
    // One that is only just short enough may come from a text of the engine's.
    if (name.size() < PE_NAME_MAX || datum.find("TOWGS84[") != datum.npos || !datum.ends_with(']'))
        return text;
    const auto values = read_name(name);
    if (!values)
        return text;
    std::string stated = ",TOWGS84[";
    for (const double value : *values) {
        char digits[32];
        stated.append(digits, std::to_chars(digits, std::end(digits), value).ptr) += ',';
    }
    // Overwrites the comma after the last number.
    stated.back() = ']';
    // Goes in just before the bracket that closes the datum.
    return text.insert(start + datum.size() - 1, stated);
}

void note(const std::string& text, const PE::PeDatum& known) {
    if (known.getCode() <= 0 || text.find("TOWGS84") == text.npos)
        return;
    const Engine_ptr<PE::PeGeogcs> system(PE::PeGeogcs::fromString(text.c_str()));
    const pe_to_wgs84_t* const way =
        system ? pe_datum_to_wgs84(system->getDatum()->getObj()) : nullptr;
    if (!way || *way == pe_to_wgs84_t{}) // as programs write where they know none
        return;
    constexpr double tolerance = 1; // metres
    const auto axis_of = [](const PE::PeDatum& datum) { return datum.getSpheroid()->getAxis(); };
    if (std::abs(axis_of(*system->getDatum()) - axis_of(known)) > tolerance)
        return;
    Known_shifts& shifts = known_shifts();
    const std::lock_guard lock(shifts.mutex);
    // Leaves an existing entry untouched, so the first shift stays.
    const auto [entry, is_new] = shifts.by_datum.try_emplace(known.getCode(), Known_shift{*way});
    const bool differs = entry->second.values != *way;
    // Counts a datum once when it is new and once more at its first contradiction: texts stating
    // A, B and C for one datum add 2. `exchange` runs only for a differing shift.
    if (is_new || (differs && !std::exchange(entry->second.is_disputed, true)))
        ++shifts.count;
}

std::optional<pe_to_wgs84_t> find(const PE::PeDatum& datum) {
    Known_shifts& shifts = known_shifts();
    const std::lock_guard lock(shifts.mutex);
    const auto found = shifts.by_datum.find(datum.getCode());
    if (found == shifts.by_datum.end())
        return std::nullopt;
    char name[PE_NAME_MAX];
    if (found->second.is_disputed)
        Projection_utils::log_once("Files state different shifts for the datum " +
                                   std::string(datum.getName(name)) +
                                   ": the first one that was read serves for all.");
    return found->second.values;
}

std::optional<pe_to_wgs84_t> peek(const PE::PeDatum& datum) {
    Known_shifts& shifts = known_shifts();
    const std::lock_guard lock(shifts.mutex);
    const auto found = shifts.by_datum.find(datum.getCode());
    return found == shifts.by_datum.end() ? std::nullopt : std::optional(found->second.values);
}

int get_count() {
    return known_shifts().count;
}

} // namespace Vorl_runtimecore::Geometry::Stated_shifts
