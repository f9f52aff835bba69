#pragma once

#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/text/structure_generators.h"

#include <iosfwd>

// The tokens that word distances, durations and clock times. The data's lengths are in the
// context's length units, its durations in seconds.
namespace Vorl_runtimecore::Dromik {

// What people who speak a language write before the decimals: '.' or ','. Its code may name a
// region, as in "pt-BR".
char decimal_mark_of(std::string_view language);

// Rounds to one decimal, which is left out if it is zero.
std::string double_to_string(double value, char decimal_mark = '.');

// A wall-clock time as `locale` writes it, without seconds. Empty for the epoch and for the least
// and the greatest time, which all stand for none.
std::string time_to_string(Date_time time, const std::locale& locale, bool with_date);

// Accumulated_token_data sums one key's values along a leg.
class Accumulated_token_data {
public:
    explicit Accumulated_token_data(const char* key) : key_(key) {}

    // The record of `from` always counts, that of `to` only if `to` lies at its end.
    double get_value(const Recognition_data& data, Recognition_result::Position from,
                     Recognition_result::Position to) const;

private:
    const char* key_;
};

// A Threshold is a pair of rules for an amount: "< 1 min" and "5 min".
struct Threshold {
    double value = 0;          // seconds, or a distance in the units that are shown
    Shared_generator below;    // is handed the threshold; may be null
    Shared_generator standard; // is handed the amount; may be null
};

// A Threshold_token_base measures something and words it by a threshold.
class Threshold_token_base : public Text_token {
protected:
    enum class Mode { distance, time };

    Threshold_token_base(Threshold threshold, Mode mode)
        : threshold_(std::move(threshold)), mode_(mode) {}

private:
    std::string get_text_(const Context& context) const final;
    bool get_threshold_condition_(const Context& context, double total) const;

    // Nothing if there is to be no text.
    virtual std::optional<double> measure_(const Context& context) const = 0;

    Threshold threshold_;
    Mode mode_;
};

// A Total_length_token is the length of the whole leg.
class Total_length_token final : public Threshold_token_base {
public:
    explicit Total_length_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::distance) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// A Travel_time_token is the duration of the whole leg.
class Travel_time_token final : public Threshold_token_base {
public:
    explicit Travel_time_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::time) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// An Item_length_token is the length of a maneuver.
class Item_length_token final : public Threshold_token_base {
public:
    explicit Item_length_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::distance) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// An Item_time_token is the duration of a maneuver. It has no text without time units.
class Item_time_token final : public Threshold_token_base {
public:
    explicit Item_time_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::time) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// A Stop_length_token is the length that a stop adds. Like all amounts of a stop, it is told on
// arrival and is 0 on departure.
class Stop_length_token final : public Threshold_token_base {
public:
    explicit Stop_length_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::distance) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// A Stop_full_time_token is the stay at a stop together with the wait.
class Stop_full_time_token final : public Threshold_token_base {
public:
    explicit Stop_full_time_token(Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::time) {}

private:
    std::optional<double> measure_(const Context& context) const override;
};

// A Stop_time_span_token is one of a stop's durations.
class Stop_time_span_token final : public Threshold_token_base {
public:
    Stop_time_span_token(const char* key, Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::time), key_(key) {}

private:
    std::optional<double> measure_(const Context& context) const override;

    const char* key_;
};

// A Stop_total_time_span_token is one duration of the first two stops together.
class Stop_total_time_span_token final : public Threshold_token_base {
public:
    Stop_total_time_span_token(const char* key, Threshold threshold)
        : Threshold_token_base(std::move(threshold), Mode::time), key_(key) {}

private:
    std::optional<double> measure_(const Context& context) const override;

    const char* key_;
};

// A Cumulative_distance_token hands a rule the length of the route before a maneuver.
class Cumulative_distance_token final : public Text_token {
public:
    explicit Cumulative_distance_token(Shared_generator wording) : wording_(std::move(wording)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator wording_;
};

// A Time_zone_change_token hands a rule the seconds by which the clock jumps.
class Time_zone_change_token final : public Text_token {
public:
    explicit Time_zone_change_token(Shared_generator wording) : wording_(std::move(wording)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator wording_;
};

// A Number_token words the amount that another token has handed to its rule.
class Number_token : public Text_token {
    std::string get_text_(const Context& context) const final;
    virtual std::string format_(double amount, const Context& context) const = 0;
};

// A Distance_paramater is a length of the data in the units that are shown.
class Distance_paramater final : public Number_token {
public:
    explicit Distance_paramater(char decimal_mark) : decimal_mark_(decimal_mark) {}

private:
    std::string format_(double length, const Context& context) const override;

    char decimal_mark_;
};

// A Min_distance_parameter is a threshold, which is in those units already.
class Min_distance_parameter final : public Number_token {
public:
    explicit Min_distance_parameter(char decimal_mark) : decimal_mark_(decimal_mark) {}

private:
    std::string format_(double distance, const Context&) const override;

    char decimal_mark_;
};

class Days_token final : public Number_token {
    std::string format_(double seconds, const Context&) const override;
};

// These two split a duration, rounded to the minute and without its sign. Zero has no text.
class Total_hours final : public Number_token {
    std::string format_(double seconds, const Context&) const override;
};

class Rounded_minutes_of_hour final : public Number_token {
    std::string format_(double seconds, const Context&) const override;
};

class Sign_token final : public Number_token {
    std::string format_(double amount, const Context&) const override;
};

// A Distance_units_token is the name of the units that are shown.
class Distance_units_token final : public Text_token {
public:
    using Names = std::map<Attribute_units, Shared_generator>;

    explicit Distance_units_token(Names names) : names_(std::move(names)) {}

private:
    std::string get_text_(const Context& context) const override;

    Names names_;
};

// The four tokens below are clock times, as the user's locale writes them. A Stop_time_stamp_token
// is the start or the end of a stop's time window.
class Stop_time_stamp_token final : public Text_token {
public:
    explicit Stop_time_stamp_token(const char* key) : key_(key) {}

private:
    std::string get_text_(const Context& context) const override;

    const char* key_;
};

// A Total_ETA_end_token is the departure from the second stop.
class Total_ETA_end_token final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

// An Arrive_time_token is when a maneuver is reached, without the date.
class Arrive_time_token final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

// A Depart_time_token is when the road is left that a maneuver leads onto.
class Depart_time_token final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

} // namespace Vorl_runtimecore::Dromik
