/*
 * Puts guarded versions of some SQL functions in place of SQLite's own, where the file's SQL may
 * call them. Each version estimates its work from the arguments, asks the connection's
 * Schema_limits whether the step can afford it, and then lets a second connection in memory
 * compute the answer. That one still has the built-in functions, whereas a call on the watched
 * connection would come back to the replacement. It is made only when a function needs it, and is
 * shared by all of them.
 */
#include "core/sqlite_rs/handles/slow_functions.h"

#include "core/common/ascii.h"
#include "core/sqlite_rs/handles/connection.h"

#include <sqlite3.h>

#include <cmath>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// A double, so that the product of two lengths cannot overflow as an int would.
double length(Value value) {
    return sqlite3_value_bytes(value.handle()); // which leaves a blob a blob
}

// Needs two arguments, which the arities in the table below ensure. The third one of `replace`
// does not count.
double product_of_lengths(Arguments arguments) {
    return length(arguments[0]) * length(arguments[1]);
}

// How often `%.*c` and its like write their characters, which they do even past the longest length.
double repetitions(Arguments arguments) {
    const std::string_view format = arguments.size() > 0 ? arguments[0].text() : "";
    double sum = 0;
    // Argument 0 is the format itself, so the first value to be written is argument 1.
    int next = 1;
    for (std::size_t i = format.find('%'); i < format.size(); i = format.find('%', i + 1)) {
        double largest = 0, number = 0;
        for (++i; i < format.size() && !Common::Ascii::is_alpha(format[i]) && format[i] != '%';
             ++i) {
            // A star takes its number from the next argument, cut to an int; it becomes a double
            // before abs, as the smallest int has no positive counterpart. Any other character
            // that is no digit, such as the point, starts a new number, and the largest is kept:
            // `%5.3c` counts 5.
            if (format[i] == '*')
                number =
                    next < arguments.size() ? std::abs(double(int(arguments[next].integer()))) : 0;
            else
                number = Common::Ascii::is_digit(format[i]) ? 10 * number + (format[i] - '0') : 0;
            next += format[i] == '*';
            largest = std::max(largest, number);
        }
        // An `l` before the conversion changes nothing but the size of integers.
        i = std::min(format.find_first_not_of('l', i), format.size());
        if (i < format.size() && format[i] == 'c')
            sum += largest;
        // `%%` and `%n` use up no argument. For `%.*c` with 1000000 the star takes argument 1, the
        // sum grows by 1,000,000 and the next conversion starts at argument 3.
        next += i < format.size() && format[i] != '%' && format[i] != 'n';
    }
    return sum;
}

struct Slow_function {
    std::string_view name;
    int arity;
    double (*work)(Arguments);
    double comparisons; // for a unit of that work; many bytes can be compared at once
};

// An arity of -1 takes any number of arguments. By these weights, `instr` on 1,000,000 and 10,000
// bytes costs 100,000,000 and is admitted, while `trim` on 100,000 and 10,000 costs 1,000,000,000
// and is refused.
constexpr Slow_function functions[] = {{"format", -1, repetitions, 2},
                                       {"instr", 2, product_of_lengths, 0.01},
                                       {"json_patch", 2, product_of_lengths, 0.02},
                                       {"ltrim", 2, product_of_lengths, 1},
                                       {"printf", -1, repetitions, 2},
                                       {"replace", 3, product_of_lengths, 0.01},
                                       {"rtrim", 2, product_of_lengths, 1},
                                       {"trim", 2, product_of_lengths, 1}};

// For `instr` and 2 this gives `SELECT instr(?,?)`.
std::string call_of(std::string_view function, int arguments) {
    std::string sql = "SELECT " + std::string(function) + '(';
    for (int i = 0; i < arguments; ++i)
        sql += i > 0 ? ",?" : "?";
    return sql + ')';
}

} // namespace

void watch_slow_functions(Connection& connection) {
    std::shared_ptr<Connection> original; // has SQLite's own functions
    for (const Slow_function& function : functions) {
        if (!connection.schema_limits().calls(function.name))
            continue;
        if (!original)
            original = std::make_shared<Connection>(":memory:", Connection::Access::create);
        // Refers to `connection`, which must outlive the function, but shares ownership of
        // `original`, so that lives as long as the last function using it.
        const auto answer = [&connection, original, &function,
                             usual_call = call_of(function.name, function.arity)](
                                Arguments arguments, Result result) {
            if (!connection.schema_limits().admits_call(function.work(arguments) *
                                                        function.comparisons))
                check_result(SQLITE_INTERRUPT, nullptr);
            // Passed on at each call, because a step lowers the connection's limit while it runs
            // and restores it afterwards.
            sqlite3_limit(original->handle(), SQLITE_LIMIT_LENGTH,
                          sqlite3_limit(connection.handle(), SQLITE_LIMIT_LENGTH, -1));
            Statement call = original->cached(
                function.arity < 0 ? call_of(function.name, arguments.size()) : usual_call);
            for (int i = 0; i < arguments.size(); ++i)
                call.bind(i + 1, arguments[i]);
            call.step();
            // The value belongs to the row of `call`, so it is handed over before that statement
            // ends.
            result.set(call[0]);
        };
        connection.create_function(std::string(function.name), function.arity, Function_kind::pure,
                                   answer);
    }
}

} // namespace Vorl_runtimecore::Sqlite_rs
