#include "runtime_qt/layers/wms/wms_extent.h"

#include <algorithm>
#include <optional>

namespace VorlRuntimeQt {

namespace {

// The EPSG codes whose first axis is latitude or northing.
constexpr std::pair<int, int> s_EPSG_ranges[] = {
    {2044, 2045},   {2081, 2083},   {2085, 2086},   {2093, 2093},   {2096, 2098},   {2105, 2132},
    {2169, 2170},   {2176, 2180},   {2193, 2193},   {2200, 2200},   {2206, 2212},   {2319, 2319},
    {2320, 2462},   {2523, 2549},   {2551, 2735},   {2738, 2758},   {2935, 2941},   {2953, 2953},
    {3006, 3030},   {3034, 3035},   {3038, 3051},   {3058, 3059},   {3068, 3068},   {3114, 3118},
    {3126, 3138},   {3300, 3301},   {3328, 3335},   {3346, 3346},   {3350, 3352},   {3366, 3366},
    {3416, 3416},   {4001, 4999},   {20004, 20032}, {20064, 20092}, {21413, 21423}, {21473, 21483},
    {21896, 21899}, {22171, 22177}, {22181, 22187}, {22191, 22197}, {25884, 25884}, {27205, 27232},
    {27391, 27398}, {27492, 27492}, {28402, 28432}, {28462, 28492}, {30161, 30179}, {30800, 30800},
    {31251, 31259}, {31275, 31279}, {31281, 31290}, {31466, 31700}};

// WMS's own codes, "CRS:84" and its like, with their well-known ids.
constexpr std::pair<int, int> s_CRS_EPSG[] = {{84, 4326}, {83, 4269}, {27, 4267}};

std::optional<int> number_after(const QString& authority, const QString& code) {
    const QString text = code.trimmed();
    if (!text.startsWith(authority, Qt::CaseInsensitive))
        return std::nullopt;
    return text.mid(authority.size()).toInt();
}

} // namespace

Envelope Wms_extent::in_map_order(const QString& version) const {
    Envelope box = is_axis_swapping_needed(version, SR_name) ? swap_axis(extent) : extent;
    box.replaceSpatialReference(SpatialReference(to_WKID(SR_name)));
    return box;
}

int Wms_extent::to_WKID(const QString& code) {
    if (const auto number = number_after("EPSG:", code))
        return *number == 900913 ? 3857 : *number;
    for (const auto& [number, wkid] : s_CRS_EPSG) {
        if (number_after("CRS:", code) == number)
            return wkid;
    }
    return -1;
}

QString Wms_extent::best_SR_name(const SpatialReference& reference, const QStringList& offered) {
    if (reference.isEmpty())
        return {};
    if (reference.isAnyWebMercator() && !offered.isEmpty()) {
        for (const char* code : {"EPSG:3857", "EPSG:3785", "EPSG:102100", "EPSG:900913"}) {
            if (offered.contains(code))
                return code;
        }
        return "EPSG:102113";
    }
    for (const auto& [number, wkid] : s_CRS_EPSG) {
        if (const QString code = QString("CRS:%1").arg(number);
            reference.wkid() == wkid && offered.contains(code))
            return code;
    }
    return QString("EPSG:%1").arg(reference.wkid());
}

bool Wms_extent::is_axis_swapping_needed(const QString& version, const QString& code) {
    const int number = number_after("EPSG:", code).value_or(0);
    return version == version_1_3_0 &&
           std::ranges::any_of(s_EPSG_ranges, [number](const auto& range) {
               return range.first <= number && number <= range.second;
           });
}

} // namespace VorlRuntimeQt
