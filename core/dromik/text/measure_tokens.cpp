/*
 * Turns the lengths, durations and clock times of a leg into text. A threshold token gets an
 * amount from its measure_ and picks the rule for small or for ordinary amounts. The cumulative
 * distance and the clock shift go straight to their one rule. In either case text_with_number puts
 * the amount into a copy of the context, and the number tokens inside the rule read it from there
 * and format it. Clock times take another path, which ends in time_to_string.
 */
#include "core/dromik/text/measure_tokens.h"

#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/model/attribute_units_converter.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iomanip>
#include <locale>
#include <sstream>

namespace Vorl_runtimecore::Dromik {

namespace {

// to_chars ignores the locale and groups no digits, so a '.' can only be the decimal mark.
std::string with_decimals(double value, int decimals) {
    char text[320]; // the greatest double has 309 digits
    return {text,
            std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr};
}

// The fraction is cut off, not rounded: 1.5 gives "1" and 0.75 gives no text.
std::string count_unless_zero(double count) {
    return count >= 1 ? with_decimals(std::floor(count), 0) : "";
}

// Half a minute rounds up: 89 seconds give 1 and 90 give 2. Total_hours and
// Rounded_minutes_of_hour must both start from this value, or 3590 seconds could come out as 60
// minutes without an hour.
double rounded_minutes(double seconds) {
    return std::floor(std::abs(seconds) / 60 + 0.5);
}

// The locale is never destroyed, since a solve may outlast the static objects.
const std::locale& environment_locale() {
    static const std::locale* const locale = [] {
        try {
            return new std::locale("");
        } catch (const std::runtime_error&) { // LANG names one that is not installed
            return new std::locale(std::locale::classic());
        }
    }();
    return *locale;
}

// put_time takes its forms from the stream's locale; without imbue the global one would decide.
std::string format_time(const std::tm& fields, const std::locale& locale, bool with_date) {
    std::ostringstream text;
    text.imbue(locale);
    text << std::put_time(&fields, with_date ? "%x %X" : "%X");
    return text.str();
}

// The context is a copy, so the caller's numbers and strings stay as they are. Exactly one number
// is left in it, the one that Number_token takes from the front.
std::string text_with_number(const Text_generator& wording, Text_generator::Context context,
                             double number) {
    context.time_window_wanted = false;
    context.additional_strings.clear();
    context.additional_numbers.assign(1, number);
    return text_of(wording, context);
}

// The end lies at the end of the last record, so that one counts too: with 5 records the sum
// covers 0 to 4.
double total_of_leg(const Recognition_data& data, const char* key) {
    return Accumulated_token_data(key).get_value(data, {0, 0}, {data.get_record_count() - 1, 1});
}

// The stop whose amounts and times a result tells. Those of a departure were told on arrival.
std::optional<int> told_stop(const Recognition_result& result) {
    if (result.result_type == Recognition_result::Result_type::stop_departure)
        return std::nullopt;
    return result.get_extra(Extra_data_type::stop_index);
}

// Without a stop or an evaluator the value is T(), which is 0 for an amount. A threshold token
// then words a zero; it does not fall silent.
template <class T>
T value_at_stop(const Recognition_data& data, const char* key, std::optional<int> stop) {
    const auto* evaluator = data.find(key);
    return evaluator && stop ? evaluator->at_stop<T>(*stop) : T();
}

double amount_at_stop(const Text_generator::Context& context, const char* key) {
    return value_at_stop<double>(context.data, key, told_stop(context.result));
}

} // namespace

char decimal_mark_of(std::string_view language) {
    constexpr std::string_view with_comma[] = {"de", "es", "fr", "it", "lt",
                                               "nl", "pl", "pt", "ru", "sv"};
    // "pt-BR" is cut to "pt" and gets the comma. A code without a hyphen is compared whole.
    return std::ranges::count(with_comma, language.substr(0, language.find('-'))) > 0 ? ',' : '.';
}

std::string double_to_string(double value, char decimal_mark) {
    // Finds out whether the decimal would be zero after rounding: 2.96 gives 30.1, cut to 30,
    // remainder 0, so the text is "3" and not "3.0". For 2.94 the remainder is 9 and the text
    // "2.9".
    const bool has_tenths = std::fmod(std::trunc(value * 10 + 0.5), 10) != 0;
    std::string text = with_decimals(value, has_tenths ? 1 : 0);
    std::ranges::replace(text, '.', decimal_mark);
    return text;
}

std::string time_to_string(Date_time time, const std::locale& locale, bool with_date) {
    const std::time_t seconds = time.to_time_t();
    std::tm fields{};
    if (seconds == 0 || time == Date_time::min() || time == Date_time::max() ||
        !gmtime_r(&seconds, &fields))
        return {};
    std::string text = format_time(fields, locale, with_date);

    // The seconds stand where two times differ that differ in nothing else.
    fields.tm_sec = 0;
    const std::string one = format_time(fields, locale, with_date);
    // 11 differs from 00 in both digits; with 1, only the last digit would be found.
    fields.tm_sec = 11;
    const std::string other = format_time(fields, locale, with_date);
    const auto [begin, other_begin] = std::ranges::mismatch(one, other);
    // With not_equal_to, mismatch runs on while the texts differ and stops where they agree again.
    // In "02:05:00 PM" the stretch is 6 to 8.
    const auto end =
        std::mismatch(begin, one.end(), other_begin, other.end(), std::not_equal_to()).first;
    const std::size_t start = begin - one.begin();
    // The colon goes with the seconds: erase(5, 3) makes "02:05 PM" of "02:05:37 PM". The text
    // stays whole if the locale shows no seconds or puts something else before them.
    if (begin != end && start > 0 && start <= text.size() && text[start - 1] == ':')
        text.erase(start - 1, end - begin + 1);
    return text;
}

// A maneuver that starts and ends inside record 3 would have an empty range; the maximum extends
// it to 4, so that record 3 counts.
double Accumulated_token_data::get_value(const Recognition_data& data,
                                         Recognition_result::Position from,
                                         Recognition_result::Position to) const {
    return data.sum(data.find_key(key_), from.record,
                    std::max(to.get_whole_records(), from.record + 1));
}

std::string Threshold_token_base::get_text_(const Context& context) const {
    const std::optional<double> total = measure_(context);
    if (!total)
        return {};
    // The lower rule is handed the threshold, not the amount: 40 seconds against a threshold of 60
    // hand it 60. Without a lower rule, small amounts go on to the standard one.
    if (threshold_.below && get_threshold_condition_(context, *total))
        return text_with_number(*threshold_.below, context, threshold_.value);
    return threshold_.standard ? text_with_number(*threshold_.standard, context, *total) : "";
}

bool Threshold_token_base::get_threshold_condition_(const Context& context, double total) const {
    if (mode_ == Mode::time)
        return total < threshold_.value;
    const Attribute_units shown =
        Attribute_units_converter::get_attribute_units(context.distance_units);
    // The slack keeps a total that misses the threshold only by a conversion error out of the
    // lower rule: against a converted threshold of 100, a total of 99.999995 still gets the
    // standard rule.
    constexpr double rounding = 0.00001;
    return total <
           Attribute_units_converter(shown, threshold_.value).to(context.length_units) - rounding;
}

std::optional<double> Total_length_token::measure_(const Context& context) const {
    return total_of_leg(context.data, Recognition_data::s_length_evaluator);
}

std::optional<double> Travel_time_token::measure_(const Context& context) const {
    return total_of_leg(context.data, Recognition_data::s_time_evaluator);
}

std::optional<double> Item_length_token::measure_(const Context& context) const {
    return Accumulated_token_data(Recognition_data::s_length_evaluator)
        .get_value(context.data, context.result.from, context.result.to);
}

std::optional<double> Item_time_token::measure_(const Context& context) const {
    // Nothing and not 0, because a zero would still be worded by the threshold's rules.
    if (context.time_units == Attribute_units::unknown)
        return std::nullopt;
    return Accumulated_token_data(Recognition_data::s_time_evaluator)
        .get_value(context.data, context.result.from, context.result.to);
}

std::optional<double> Stop_length_token::measure_(const Context& context) const {
    return amount_at_stop(context, Recognition_data::s_length_evaluator);
}

std::optional<double> Stop_full_time_token::measure_(const Context& context) const {
    return amount_at_stop(context, Recognition_data::s_stop_stay_time_evaluator) +
           amount_at_stop(context, Recognition_data::s_stop_wait_time_evaluator);
}

std::optional<double> Stop_time_span_token::measure_(const Context& context) const {
    return amount_at_stop(context, key_);
}

// Adds up stops 0 and 1, whichever stop the result tells. If it tells none, the amount is 0, which
// the rules still word.
std::optional<double> Stop_total_time_span_token::measure_(const Context& context) const {
    if (!told_stop(context.result))
        return 0;
    return value_at_stop<double>(context.data, key_, 0) +
           value_at_stop<double>(context.data, key_, 1);
}

std::string Cumulative_distance_token::get_text_(const Context& context) const {
    const Recognition_data& data = context.data;
    double length = data[Recognition_data::cumulative_length].at_edge<double>(
        context.result.from.get_whole_records());
    // What the first stop adds comes after the start.
    if (context.result.result_type == Recognition_result::Result_type::route_start) {
        // If the first stop adds 30 and the cumulative length here is 30, the start reads 0. The
        // list has to be checked, since front() needs an element.
        const auto stops = data[Recognition_data::stops].at_edge<std::vector<std::int32_t>>(0);
        if (!stops.empty())
            length -= data[Recognition_data::length].at_stop<double>(stops.front());
    }
    return text_with_number(*wording_, context, length);
}

std::string Time_zone_change_token::get_text_(const Context& context) const {
    const auto* shifts = context.data.find(Recognition_data::s_UTC_shift_evaluator);
    if (!shifts)
        return {};
    // The rule gets a fresh context, into which only the length units and eta_wanted are carried
    // over. The caller's distance and time units do not reach it.
    Context inner{context.result, context.data};
    inner.length_units = context.length_units;
    inner.eta_wanted = context.eta_wanted;
    return text_with_number(*wording_, inner,
                            shifts->at_edge<std::int32_t>(context.result.from.record));
}

std::string Number_token::get_text_(const Context& context) const {
    if (context.additional_numbers.empty())
        return {};
    return format_(context.additional_numbers.front(), context);
}

std::string Distance_paramater::format_(double length, const Context& context) const {
    // Converted before it is rounded, so the decimal counts in the units that are shown: 1260
    // meters in kilometers give "1.3".
    return double_to_string(
        Attribute_units_converter(context.length_units, length).to(context.distance_units),
        decimal_mark_);
}

std::string Min_distance_parameter::format_(double distance, const Context&) const {
    return double_to_string(distance, decimal_mark_);
}

// Cuts toward zero. For -3600 seconds trunc gives -0.0, which would print as "-0" if 0.0 were not
// added.
std::string Days_token::format_(double seconds, const Context&) const {
    return with_decimals(std::trunc(seconds / 86400) + 0.0, 0); // the sum is never a negative zero
}

// Days are not taken out: 90000 seconds are 1500 minutes and give "25".
std::string Total_hours::format_(double seconds, const Context&) const {
    return count_unless_zero(rounded_minutes(seconds) / 60);
}

// 5400 seconds are 90 minutes and give "30". 3590 seconds round to 60 minutes, which leave no text
// here and "1" in Total_hours.
std::string Rounded_minutes_of_hour::format_(double seconds, const Context&) const {
    return count_unless_zero(std::fmod(rounded_minutes(seconds), 60));
}

// Total_hours and Rounded_minutes_of_hour drop the sign, so a rule that needs it takes it from
// here. Zero gets the plus.
std::string Sign_token::format_(double amount, const Context&) const {
    return amount < 0 ? "-" : "+";
}

std::string Distance_units_token::get_text_(const Context& context) const {
    const auto name =
        names_.find(Attribute_units_converter::get_attribute_units(context.distance_units));
    // Units without an entry, or with a null generator, have no text.
    return name != names_.end() && name->second ? text_of(*name->second, context) : "";
}

std::string Stop_time_stamp_token::get_text_(const Context& context) const {
    return time_to_string(value_at_stop<Date_time>(context.data, key_, told_stop(context.result)),
                          environment_locale(), true);
}

// Reads stop 1 whichever stop the result tells, as Stop_total_time_span_token does with its two.
std::string Total_ETA_end_token::get_text_(const Context& context) const {
    if (context.result.result_type == Recognition_result::Result_type::stop_departure)
        return {};
    return time_to_string(
        value_at_stop<Date_time>(context.data, Recognition_data::s_stop_depart_time_evaluator, 1),
        environment_locale(), true);
}

std::string Arrive_time_token::get_text_(const Context& context) const {
    return time_to_string(context.result.time, environment_locale(), false);
}

std::string Depart_time_token::get_text_(const Context& context) const {
    const auto* arrivals = context.data.find(Recognition_data::s_ETA_evaluator);
    const auto record = context.result.get_extra(Extra_data_type::target_record);
    if (!arrivals || !record)
        return {};
    // The index after the target record, held at the last record: of 5 records, target 2 reads
    // edge 3, and target 4 reads edge 4, not 5.
    const int next = std::min(*record + 1, context.data.get_record_count() - 1);
    return time_to_string(arrivals->at_edge<Date_time>(next), environment_locale(), true);
}

} // namespace Vorl_runtimecore::Dromik
