/*
 * Adds a tolerant comparison of numbers and the aggregates for variance and standard deviation to
 * a connection. The comparison is registered through the common wrapper, whereas the aggregates go
 * to SQLite directly, as they need a callback for each row and another for the end. Both callbacks
 * share a Moments that SQLite keeps for each group.
 */
#include "core/sqlite_rs/functions/functions.h"

#include <sqlite3.h>

#include <bit>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

bool approximately_equal(double a, double b) {
    if (a == b)
        return true;
    // Equal infinities have already passed the test above, so what is left here, an infinity
    // against another value or a NaN, is unequal.
    if (!std::isfinite(a) || !std::isfinite(b))
        return false;
    // The tolerance grows with the mean magnitude but never falls below 2^-48, so that values near
    // zero compare well. Halving before adding keeps two huge numbers from overflowing.
    if (std::abs(a - b) <= (std::abs(a) * 0.5 + std::abs(b) * 0.5 + 1) * 0x1p-48)
        return true;
    if (std::min(std::abs(a), std::abs(b)) < 1 || (a < 0) != (b < 0))
        return false;
    // For doubles of the same sign, the difference of the bit patterns counts the representable
    // steps between them. The test above rules out mixed signs, for which that count would mean
    // nothing.
    return std::abs(std::bit_cast<std::int64_t>(a) - std::bit_cast<std::int64_t>(b)) <= 16;
}

void answer_approximately_equal(Call& call) {
    const Value a = call.arguments[0], b = call.arguments[1];
    if (a.is_null() || b.is_null())
        return;
    if (!a.is_number() || !b.is_number())
        call.refuse("Invalid argument type");
    call.result.set(approximately_equal(a.real(), b.real()));
}

// The state of Welford's method, which SQLite zeroes.
struct Moments {
    double mean;
    double squared_deviations;
    std::int64_t count;
};

Moments* moments_of(sqlite3_context* context) {
    // The first call in a group allocates zeroed memory and later calls return the same block.
    auto* moments = static_cast<Moments*>(sqlite3_aggregate_context(context, sizeof(Moments)));
    if (!moments)
        sqlite3_result_error_nomem(context);
    return moments;
}

void add_sample(sqlite3_context* context, int, sqlite3_value** values) {
    // Text, blob and null have higher type codes than the two numbers and are skipped. Text that
    // looks like a number is converted first and counts.
    if (sqlite3_value_numeric_type(values[0]) > SQLITE_FLOAT)
        return;
    if (Moments* moments = moments_of(context)) {
        const double x = sqlite3_value_double(values[0]), from_old_mean = x - moments->mean;
        moments->mean += from_old_mean / double(++moments->count);
        // One factor uses the new mean and the other the old. After 2 and 4 the mean is 3 and the
        // sum is (4 - 3) * 2 = 2, which gives a sample variance of 2 and a population deviation of
        // 1.
        moments->squared_deviations += (x - moments->mean) * from_old_mean;
    }
}

enum class Spread { sample_variance, sample_deviation, population_deviation };

template <Spread spread>
void answer_spread(sqlite3_context* context) {
    const Moments* moments = moments_of(context);
    if (!moments || moments->count == 0)
        return;
    // The comparison counts as 1 for the sample forms. A single sample then has the divisor 0 and
    // a spread of 0, while a group without numbers has already returned NULL.
    const std::int64_t divisor = moments->count - (spread != Spread::population_deviation);
    const double variance = divisor ? moments->squared_deviations / double(divisor) : 0;
    sqlite3_result_double(context,
                          spread == Spread::sample_variance ? variance : std::sqrt(variance));
}

} // namespace

void register_number_functions(const Shared_info& info) {
    register_functions(info, {{"ApproxEq", 2, Function_kind::pure, answer_approximately_equal}});

    static constexpr std::pair<const char*, void (*)(sqlite3_context*)> aggregates[] = {
        {"stddev", answer_spread<Spread::sample_deviation>},
        {"stddev_samp", answer_spread<Spread::sample_deviation>},
        {"stddev_pop", answer_spread<Spread::population_deviation>},
        {"var", answer_spread<Spread::sample_variance>}};
    sqlite3* const handle = info->connection().handle();
    for (const auto& [name, answer] : aggregates) {
        check_result(sqlite3_create_function(handle, name, 1,
                                             SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS,
                                             nullptr, nullptr, add_sample, answer),
                     handle);
    }
}

} // namespace Vorl_runtimecore::Sqlite_rs
