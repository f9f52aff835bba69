/*
 * Translates between a WMS server's codes for coordinate systems and well-known ids, and turns the
 * server's boxes so that x runs east. A box goes through in_map_order, which asks
 * is_axis_swapping_needed about the order of the axes and to_WKID for the spatial reference. The
 * other way, best_SR_name picks the code under which to ask for a reference. The functions keep no
 * state but share number_after and the tables, so an entry in s_CRS_EPSG takes effect in both
 * directions.
 */
#include "runtime_qt/layers/wms/wms_extent.h"

#include <algorithm>
#include <optional>

namespace VorlRuntimeQt {

namespace {

// The EPSG codes whose first axis is latitude or northing, from the EPSG Geodetic Parameter Dataset
// 10.076. Some ranges hold codes that EPSG does not use.
constexpr std::pair<int, int> s_EPSG_ranges[] = {
    {2036, 2036},   {2044, 2045},   {2065, 2065},   {2081, 2083},   {2085, 2086},   {2091, 2093},
    {2096, 2098},   {2105, 2132},   {2166, 2180},   {2193, 2193},   {2199, 2200},   {2206, 2212},
    {2218, 2218},   {2221, 2221},   {2296, 2307},   {2319, 2549},   {2551, 2735},   {2738, 2758},
    {2935, 2941},   {2953, 2953},   {2963, 2963},   {3006, 3030},   {3034, 3035},   {3038, 3051},
    {3058, 3059},   {3068, 3068},   {3114, 3118},   {3120, 3120},   {3126, 3140},   {3144, 3147},
    {3150, 3152},   {3173, 3173},   {3300, 3301},   {3328, 3335},   {3346, 3346},   {3350, 3352},
    {3366, 3366},   {3386, 3390},   {3396, 3399},   {3407, 3407},   {3414, 3414},   {3416, 3416},
    {3764, 3764},   {3788, 3793},   {3795, 3796},   {3819, 3824},   {3833, 3854},   {3873, 3889},
    {3906, 3911},   {4001, 4047},   {4052, 4055},   {4075, 4081},   {4120, 4216},   {4218, 4326},
    {4417, 4417},   {4434, 4434},   {4463, 4463},   {4470, 4470},   {4475, 4483},   {4490, 4558},
    {4568, 4646},   {4652, 4824},   {4839, 5013},   {5017, 5017},   {5048, 5048},   {5105, 5188},
    {5224, 5224},   {5228, 5233},   {5246, 5246},   {5252, 5264},   {5269, 5275},   {5324, 5324},
    {5340, 5354},   {5360, 5360},   {5365, 5381},   {5393, 5393},   {5451, 5451},   {5464, 5464},
    {5467, 5467},   {5479, 5489},   {5513, 5513},   {5515, 5515},   {5518, 5520},   {5524, 5527},
    {5546, 5546},   {5561, 5588},   {5593, 5593},   {5632, 5639},   {5651, 5653},   {5681, 5681},
    {5886, 5886},   {6135, 6135},   {6207, 6207},   {6244, 6275},   {6311, 6311},   {6318, 6325},
    {6362, 6365},   {6372, 6387},   {6668, 6687},   {6706, 6709},   {6783, 6783},   {6870, 6876},
    {6881, 6883},   {6892, 6894},   {6962, 6962},   {6980, 6983},   {6987, 6990},   {7073, 7073},
    {7136, 7139},   {7373, 7373},   {7683, 7686},   {7798, 7801},   {7825, 7844},   {7881, 7881},
    {7886, 7886},   {8042, 8045},   {8086, 8086},   {8232, 8255},   {8351, 8352},   {8427, 8449},
    {8545, 8545},   {8685, 8685},   {8694, 8818},   {8860, 8900},   {8907, 8907},   {8949, 8949},
    {8972, 9140},   {9148, 9148},   {9153, 9153},   {9184, 9184},   {9221, 9254},   {9271, 9294},
    {9299, 9299},   {9309, 9309},   {9333, 9333},   {9364, 9364},   {9372, 9372},   {9377, 9384},
    {9403, 9403},   {9453, 9453},   {9470, 9470},   {9474, 9475},   {9498, 9547},   {9696, 9696},
    {9702, 9702},   {9739, 9739},   {9755, 9758},   {9763, 9763},   {9777, 9777},   {9782, 9782},
    {9821, 9821},   {9831, 9841},   {9851, 9866},   {9871, 9871},   {9895, 9939},   {9964, 9964},
    {9969, 9969},   {9974, 9974},   {9990, 9990},   {20004, 20041}, {20064, 20092}, {20904, 20932},
    {21004, 21032}, {21207, 21264}, {21307, 21483}, {21896, 21899}, {22171, 22197}, {22240, 22240},
    {25884, 25884}, {27205, 27232}, {27391, 27398}, {27492, 27492}, {28402, 28492}, {29701, 29702},
    {30161, 30179}, {30800, 30800}, {31251, 31259}, {31275, 31290}, {31466, 31469}, {31700, 31700},
    {32661, 32661}, {32761, 32761}};

// Krovak grids of the same list whose x is the southing here as well, and y the westing.
constexpr int s_southing_grids[] = {2065, 5513, 8352};

// WMS's own codes, "CRS:84" and its like, with their well-known ids.
constexpr std::pair<int, int> s_CRS_EPSG[] = {{84, 4326}, {83, 4269}, {27, 4267}};

// Empty if the code has another prefix, but 0 if the prefix fits and no number follows, since
// toInt gives 0 on failure. So " epsg:4326 " gives 4326 and "EPSG:abc" gives 0.
std::optional<int> number_after(const QString& authority, const QString& code) {
    const QString text = code.trimmed();
    if (!text.startsWith(authority, Qt::CaseInsensitive))
        return std::nullopt;
    return text.mid(authority.size()).toInt();
}

} // namespace

Envelope Wms_extent::in_map_order(const QString& version) const {
    // The code and the version together decide. In 1.3.0 a world box for "EPSG:4326" has x from
    // -90 to 90 and y from -180 to 180, and comes out with x from -180 to 180; for "CRS:84" it
    // stays as it is.
    Envelope box = is_axis_swapping_needed(version, SR_name) ? swap_axis(extent) : extent;
    box.replaceSpatialReference(SpatialReference(to_WKID(SR_name)));
    return box;
}

// "EPSG:900913" becomes 3857, "CRS:84" becomes 4326, and any other EPSG number is passed on
// without a check that it exists.
int Wms_extent::to_WKID(const QString& code) {
    if (const auto number = number_after("EPSG:", code))
        return *number == 900913 ? 3857 : *number;
    for (const auto& [number, wkid] : s_CRS_EPSG) {
        // An empty optional equals no number, so a code without the "CRS:" prefix matches no entry
        // and ends at -1.
        if (number_after("CRS:", code) == number)
            return wkid;
    }
    return -1;
}

QString Wms_extent::best_SR_name(const SpatialReference& reference, const QStringList& offered) {
    if (reference.isEmpty())
        return {};
    // The first of these that the server offers wins, whatever the order of its own list: of
    // "EPSG:900913" and "EPSG:102100" it is the latter. The comparison is exact, including case.
    // If none is offered, the answer is 102113 without a look at the list. With an empty list, the
    // reference's own id is used below.
    if (reference.isAnyWebMercator() && !offered.isEmpty()) {
        for (const char* code : {"EPSG:3857", "EPSG:3785", "EPSG:102100", "EPSG:900913"}) {
            if (offered.contains(code))
                return code;
        }
        return "EPSG:102113";
    }
    // A CRS code is preferred where it is offered, since its boxes need no swap in any version:
    // 4326 gives "CRS:84" if the list has it, else "EPSG:4326".
    for (const auto& [number, wkid] : s_CRS_EPSG) {
        if (const QString code = QString("CRS:%1").arg(number);
            reference.wkid() == wkid && offered.contains(code))
            return code;
    }
    return QString("EPSG:%1").arg(reference.wkid());
}

bool Wms_extent::is_axis_swapping_needed(const QString& version, const QString& code) {
    // Codes of other authorities count as 0, which lies in no range, so they are never swapped.
    const int number = number_after("EPSG:", code).value_or(0);
    // The southing grids lie within the ranges too, so they must be ruled out separately. In
    // 1.3.0, 4326 is swapped as part of 4218 to 4326, while 3857 falls between 3854 and 3873 and
    // is not.
    return version == version_1_3_0 && !std::ranges::count(s_southing_grids, number) &&
           std::ranges::any_of(s_EPSG_ranges, [number](const auto& range) {
               return range.first <= number && number <= range.second;
           });
}

} // namespace VorlRuntimeQt
