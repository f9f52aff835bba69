/*
 * Turns the name of a time zone into the switch code that the offset lookup takes. A tz database
 * name is searched for directly in the compiled-in zones, and its position there becomes the code.
 * A Windows name takes one step more: the table below translates it to a tz name, which then goes
 * through the same search. Both ways end in 0 when nothing usable is found, so a caller can't tell
 * an unknown name from a zone without data. The tables are constant and nothing is cached, so each
 * call searches from the start.
 */
#include "core/geodatabase/time_zones/time_zone_names.h"

#include "core/geodatabase/time_zones/zone_data.h"

#include <utility>

namespace {

// The default territory's pairs of the Unicode CLDR mapping.
constexpr std::pair<std::string_view, std::string_view> g_windowsTimeZonesToOlsonTimeZones[] = {
    {"Dateline Standard Time", "Etc/GMT+12"},
    {"UTC-11", "Etc/GMT+11"},
    {"Hawaiian Standard Time", "Pacific/Honolulu"},
    {"Alaskan Standard Time", "America/Anchorage"},
    {"Pacific Standard Time (Mexico)", "America/Santa_Isabel"},
    {"Pacific Standard Time", "America/Los_Angeles"},
    {"US Mountain Standard Time", "America/Phoenix"},
    {"Mountain Standard Time (Mexico)", "America/Chihuahua"},
    {"Mountain Standard Time", "America/Denver"},
    {"Central America Standard Time", "America/Guatemala"},
    {"Central Standard Time", "America/Chicago"},
    {"Central Standard Time (Mexico)", "America/Mexico_City"},
    {"Canada Central Standard Time", "America/Regina"},
    {"SA Pacific Standard Time", "America/Bogota"},
    {"Eastern Standard Time", "America/New_York"},
    {"US Eastern Standard Time", "America/Indiana/Indianapolis"},
    {"Venezuela Standard Time", "America/Caracas"},
    {"Paraguay Standard Time", "America/Asuncion"},
    {"Atlantic Standard Time", "America/Halifax"},
    {"Central Brazilian Standard Time", "America/Cuiaba"},
    {"SA Western Standard Time", "America/La_Paz"},
    {"Pacific SA Standard Time", "America/Santiago"},
    {"Newfoundland Standard Time", "America/St_Johns"},
    {"E. South America Standard Time", "America/Sao_Paulo"},
    {"Argentina Standard Time", "America/Argentina/Buenos_Aires"},
    {"SA Eastern Standard Time", "America/Cayenne"},
    {"Greenland Standard Time", "America/Godthab"},
    {"Montevideo Standard Time", "America/Montevideo"},
    {"Bahia Standard Time", "America/Bahia"},
    {"UTC-02", "Etc/GMT+2"},
    {"Azores Standard Time", "Atlantic/Azores"},
    {"Cape Verde Standard Time", "Atlantic/Cape_Verde"},
    {"Morocco Standard Time", "Africa/Casablanca"},
    {"UTC", "Etc/GMT"},
    {"GMT Standard Time", "Europe/London"},
    {"Greenwich Standard Time", "Atlantic/Reykjavik"},
    {"W. Europe Standard Time", "Europe/Berlin"},
    {"Central Europe Standard Time", "Europe/Budapest"},
    {"Romance Standard Time", "Europe/Paris"},
    {"Central European Standard Time", "Europe/Warsaw"},
    {"W. Central Africa Standard Time", "Africa/Lagos"},
    {"Namibia Standard Time", "Africa/Windhoek"},
    {"Jordan Standard Time", "Asia/Amman"},
    {"GTB Standard Time", "Europe/Bucharest"},
    {"Middle East Standard Time", "Asia/Beirut"},
    {"Egypt Standard Time", "Africa/Cairo"},
    {"Syria Standard Time", "Asia/Damascus"},
    {"E. Europe Standard Time", "Asia/Nicosia"},
    {"South Africa Standard Time", "Africa/Johannesburg"},
    {"FLE Standard Time", "Europe/Kiev"},
    {"Turkey Standard Time", "Europe/Istanbul"},
    {"Israel Standard Time", "Asia/Jerusalem"},
    {"Arabic Standard Time", "Asia/Baghdad"},
    {"Kaliningrad Standard Time", "Europe/Kaliningrad"},
    {"Arab Standard Time", "Asia/Riyadh"},
    {"E. Africa Standard Time", "Africa/Nairobi"},
    {"Iran Standard Time", "Asia/Tehran"},
    {"Arabian Standard Time", "Asia/Dubai"},
    {"Azerbaijan Standard Time", "Asia/Baku"},
    {"Russian Standard Time", "Europe/Moscow"},
    {"Mauritius Standard Time", "Indian/Mauritius"},
    {"Georgian Standard Time", "Asia/Tbilisi"},
    {"Caucasus Standard Time", "Asia/Yerevan"},
    {"Afghanistan Standard Time", "Asia/Kabul"},
    {"Pakistan Standard Time", "Asia/Karachi"},
    {"West Asia Standard Time", "Asia/Tashkent"},
    {"India Standard Time", "Asia/Kolkata"},
    {"Sri Lanka Standard Time", "Asia/Colombo"},
    {"Nepal Standard Time", "Asia/Kathmandu"},
    {"Central Asia Standard Time", "Asia/Almaty"},
    {"Bangladesh Standard Time", "Asia/Dhaka"},
    {"Ekaterinburg Standard Time", "Asia/Yekaterinburg"},
    {"Myanmar Standard Time", "Asia/Rangoon"},
    {"SE Asia Standard Time", "Asia/Bangkok"},
    {"N. Central Asia Standard Time", "Asia/Novosibirsk"},
    {"China Standard Time", "Asia/Shanghai"},
    {"North Asia Standard Time", "Asia/Krasnoyarsk"},
    {"Singapore Standard Time", "Asia/Singapore"},
    {"W. Australia Standard Time", "Australia/Perth"},
    {"Taipei Standard Time", "Asia/Taipei"},
    {"Ulaanbaatar Standard Time", "Asia/Ulaanbaatar"},
    {"North Asia East Standard Time", "Asia/Irkutsk"},
    {"Tokyo Standard Time", "Asia/Tokyo"},
    {"Korea Standard Time", "Asia/Seoul"},
    {"Cen. Australia Standard Time", "Australia/Adelaide"},
    {"AUS Central Standard Time", "Australia/Darwin"},
    {"E. Australia Standard Time", "Australia/Brisbane"},
    {"AUS Eastern Standard Time", "Australia/Sydney"},
    {"West Pacific Standard Time", "Pacific/Port_Moresby"},
    {"Tasmania Standard Time", "Australia/Hobart"},
    {"Yakutsk Standard Time", "Asia/Yakutsk"},
    {"Central Pacific Standard Time", "Pacific/Guadalcanal"},
    {"Vladivostok Standard Time", "Asia/Vladivostok"},
    {"New Zealand Standard Time", "Pacific/Auckland"},
    {"UTC+12", "Etc/GMT-12"},
    {"Fiji Standard Time", "Pacific/Fiji"},
    {"Magadan Standard Time", "Asia/Magadan"},
    {"Tonga Standard Time", "Pacific/Tongatapu"},
    {"Samoa Standard Time", "Pacific/Apia"},
};

} // namespace

// The code is the position in `zones` counted from 1, and `get_offset_for_tz` undoes this by
// reading `zones[code - 1]`. The two must change together. Because a code is only a position, it
// shifts when the generated table gains, loses or reorders an entry; what has to outlast a build
// should therefore be kept as a name and not as a code.
int olson_string_to_switch_code(std::string_view name) {
    int code = 0;
    for (const Time_zone_data::Zone& zone : Time_zone_data::zones) {
        // Counts before the comparison, so the first zone gets 1 and 0 stays free for "none".
        // Entries without eras are counted as well; skipping them here would shift the code of
        // each zone behind them. A match at index 262 gives 263.
        ++code;
        // The name alone is not enough: an entry without eras has no offsets to give, so its name
        // is treated like an unknown one. The comparison covers the whole name and its case.
        if (zone.name == name && !zone.eras.empty())
            return code;
    }
    return 0;
}

// Runs through the pairs and then through the zones, both from the start. "Eastern Standard Time"
// becomes "America/New_York", whose position is the result. A new pair therefore works only if its
// second name is spelled exactly as in the zone data; otherwise the Windows name silently gives 0.
int windows_string_to_switch_code(std::string_view name) {
    for (const auto& [windows_name, zone_name] : g_windowsTimeZonesToOlsonTimeZones) {
        // Whole names are compared, so "Pacific Standard Time" passes over the earlier entry that
        // ends in "(Mexico)". The first match decides, even when its zone has no code; later pairs
        // are not tried, so a second pair for the same Windows name would have no effect.
        if (windows_name == name)
            return olson_string_to_switch_code(zone_name);
    }
    // Also the result for a tz name such as "America/New_York", since only the Windows side of the
    // pairs is searched.
    return 0;
}
