/*
 * Finds the offsets of a zone at an instant. The zone's eras give the standard offset and either a
 * fixed amount or a rule set. For a rule set, the amount carried over from earlier years is the
 * start, and the year's rules are applied in order until one is not reached yet.
 */
#include "core/geodatabase/time_zones/time_zone_offsets.h"

#include "core/geodatabase/time_zones/rule_days.h"
#include "core/geodatabase/time_zones/zone_data.h"

#include <algorithm>

namespace {

using Time_zone_data::Rule;

// Whether `moment`, on the rule's own clock, has reached the rule's transition of `rule_year`.
bool is_rule_reached(const Rule& rule, int rule_year, int moment) {
    int seconds = 0, day = 0, month = 0, year = 0;
    break_unix(moment, seconds, day, month, year);
    // The rule's clock can show a year next to `rule_year` around New Year; the year alone then
    // decides.
    if (year != rule_year)
        return year > rule_year;
    // `resolve_day` takes any other month for a later one, so earlier months have to be ruled out
    // first.
    return month >= rule.month && resolve_day(rule.day, day, month, rule.month, year, moment,
                                              rule.hour, rule.minute, seconds);
}

int amount_at_start_of_year(std::span<const Rule> rules, int year) {
    int amount = 0;
    int latest_year = 0;
    for (const Rule& rule : rules) {
        const int last_year = std::min<int>(rule.last_year, year - 1);
        // On a tie the later rule wins, as rules of one year are in calendar order. For 2010,
        // rules ending in 2006 and 2037 count as 2006 and 2009, so the second sets the amount.
        if (rule.first_year < year && last_year >= latest_year) {
            latest_year = last_year;
            amount = rule.amount;
        }
    }
    return amount;
}

// The amount that the latest transition up to the instant has set.
int resolve_ruleset(std::span<const Rule> rules, int instant, int standard_offset) {
    using enum Time_zone_data::Time_base;
    int seconds = 0, day = 0, month = 0, year = 0;
    break_unix(instant + standard_offset, seconds, day, month, year);

    // Around New Year a rule's clock may show another year than the standard time.
    const int first_year = year - (month == 0 && day == 0);
    // Counted from 0, this is 31 December.
    const int last_year = year + (month == 11 && day == 30);
    int amount = amount_at_start_of_year(rules, first_year);
    for (year = first_year; year <= last_year; ++year) {
        for (const Rule& rule : rules) {
            if (year < rule.first_year || year > rule.last_year)
                continue;
            // A wall clock includes the amount set by the rules before this one, so they must be
            // applied in order.
            const int moment = instant + (rule.base == universal ? 0 : standard_offset) +
                               (rule.base == wall ? amount : 0);
            if (!is_rule_reached(rule, year, moment))
                return amount;
            amount = rule.amount;
        }
    }
    return amount;
}

} // namespace

void get_offset_for_tz(int switch_code, int instant, int& standard_offset, int& amount) noexcept {
    using namespace Time_zone_data;
    if (switch_code < 1 || switch_code > std::ssize(zones) || zones[switch_code - 1].eras.empty()) {
        standard_offset = amount = 0;
        return;
    }
    instant = std::max(instant, 0);
    // The first era that ends after the instant is taken, which relies on eras being sorted by
    // their end.
    for (const Era& era : zones[switch_code - 1].eras) {
        if (instant < era.end) {
            standard_offset = era.standard_offset;
            amount = era.rule_set < 0
                         ? era.amount
                         : resolve_ruleset(rule_sets[era.rule_set], instant, standard_offset);
            return;
        }
    }
}
