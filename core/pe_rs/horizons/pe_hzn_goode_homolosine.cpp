/*
 * Builds the regions and projected outlines of the Goode homolosine, whole or interrupted into
 * lobes. The option parameter picks a table of lobes or none, and that choice steers both horizons
 * and the description. In geographic coordinates an interrupted world is the whole minus thin cuts
 * placed around the central meridian. In projected ones it is a single ring that runs into and out
 * of the cuts, drawn in longitudes from the central meridian.
 */
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// In degrees from the central meridian, from west to east. A cut lies between each two lobes.
struct Lobes {
    // `lobed_ring` pairs cut i - 1 with centre i, so there must be one more centre than cuts.
    std::initializer_list<double> centres, cuts;
};

struct Interruptions {
    Lobes north, south;
};

// Null stands for the uninterrupted projection, which the callers handle apart.
const Interruptions* goode_interruptions(const double* parm) {
    static constexpr Interruptions of_oceans{{{-100, 30}, {-40}},
                                             {{-160, -60, 20, 140}, {-100, -20, 80}}};
    static constexpr Interruptions of_land{{{-140, -10, 130}, {-100, 60}},
                                           {{-110, 20, 140}, {-60, 100}}};
    const int option = selector(parm[PE_SLOT_OPTION]);
    return option == 1 ? &of_oceans : option == 2 ? &of_land : nullptr;
}

// Runs up the western side and down the eastern one. The 719 steps of 0.25 degrees from -90 end at
// 89.75, and the pole itself is then added exactly.
Part pole_to_pole_cut(double longitude) {
    Points points;
    for (const double up : {1.0, -1.0}) {
        const double x = longitude - up * margin;
        points.push_back({x, -up * PE_HALF_PI});
        append_steps(points, points.back(), {0, up * degrees(0.25)}, 719);
        points.push_back({x, up * PE_HALF_PI});
    }
    return hole(std::move(points), copies_around(longitude, margin));
}

Parts pe_hzn_goode_homolosine_horizon_gcs(const double* sph, const double* parm) {
    const Interruptions* interruptions = goode_interruptions(parm);
    if (!interruptions)
        return {whole_world(sph, parm)};
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]);
    Parts parts{pole_to_pole_cut(pe_delta(meridian + PE_PI))};
    for (const double cut : interruptions->north.cuts)
        parts.push_back(meridian_cut(pe_delta(meridian + degrees(cut)), 1));
    for (const double cut : interruptions->south.cuts)
        parts.push_back(meridian_cut(pe_delta(meridian + degrees(cut)), -1));
    return parts;
}

// Goes clockwise from the pole of the westernmost southern lobe. A pole is one point per lobe, at
// the lobe's centre.
Part lobed_ring(const Interruptions& interruptions) {
    const auto& [north, south] = interruptions;
    Points points{{degrees(*south.centres.begin()), -PE_HALF_PI}};
    append_steps(points, {margin - PE_PI, -PE_HALF_PI}, {0, degrees(0.25)}, 719);
    for (std::size_t i = 0; i < north.centres.size(); ++i) {
        if (i > 0)
            append_notch(points, degrees(north.cuts.begin()[i - 1]), 1);
        points.push_back({degrees(north.centres.begin()[i]), PE_HALF_PI});
    }
    append_steps(points, {PE_PI - margin, PE_HALF_PI}, {0, -degrees(0.25)}, 719);
    // From east to west, so centre i comes before cut i - 1: for the oceans 140, cut 80, 20, cut
    // -20, -60, cut -100. Centre 0 is left out because it began the ring.
    for (std::size_t i = south.cuts.size(); i > 0; --i) {
        points.push_back({degrees(south.centres.begin()[i]), -PE_HALF_PI});
        append_notch(points, degrees(south.cuts.begin()[i - 1]), -1);
    }
    return ring(std::move(points));
}

Part pe_hzn_goode_homolosine_horizon_pcs(const double* sph, double* parm) {
    const Interruptions* interruptions = goode_interruptions(parm);
    return project_centred(interruptions ? lobed_ring(*interruptions)
                                         : pe_horizon_pcs_world_point_poles_setup(0.25, margin),
                           pe_prj_goode_homolosine_vector, sph, parm);
}

Description describe_goode(const double*, const double* parm) {
    return {parm[PE_SLOT_CENTRAL_MERIDIAN],
            poles(Pole::point_on_outline) | entire_world |
                flag_if(goode_interruptions(parm), edge_duplicated)};
}

Points goode_extremes(const double*, double*) {
    return {{-PE_PI, 0}, {0, PE_HALF_PI}, {PE_PI, 0}, {0, -PE_HALF_PI}};
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_goode_homolosine_vector =
    entry<pe_hzn_goode_homolosine_horizon_gcs, pe_hzn_goode_homolosine_horizon_pcs, describe_goode>(
        43059, defaults_with<PE_PAR_OPTION, PE_PAR_CENTRAL_MERIDIAN>, extent_from<goode_extremes>);

} // namespace Pe_horizons
