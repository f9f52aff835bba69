// Projections that show the whole world around a central meridian.

#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// How far an outline stays inside the 180th meridian, so that the inverse brings it back to the
// same side.
constexpr double tight = 2e-13, loose = 2e-9, mollweide_inset = 2.2e-12;

// `inset` is a reference, so an argument has to name a constant such as `tight` or `loose`; a
// literal will not do. The outline is laid out around longitude 0 and knows nothing of the central
// meridian.
template <const pe_prj_vector_t& projection, const double& inset = tight>
Part pointed_outline(const double* sph, double* parm) {
    return project_centred(pe_horizon_pcs_world_point_poles_setup(0.25, inset), projection, sph,
                           parm);
}

// The counterpart for projections that draw the poles as lines. It differs from `pointed_outline`
// in the setup function alone.
template <const pe_prj_vector_t& projection, const double& inset = tight>
Part flat_outline(const double* sph, double* parm) {
    return project_centred(pe_horizon_pcs_world_straight_line_poles_setup(0.25, 0.1, 89, inset),
                           projection, sph, parm);
}

template <const pe_prj_vector_t& projection, const double& inset = tight>
Part hexagon_outline(const double* sph, double* parm) {
    // The edges are straight from pole to equator and bend there, so six points describe the
    // outline: the four corners and both ends of the equator, clockwise from the southwest.
    const double x = PE_PI - inset, y = PE_HALF_PI;
    return project_centred(ring({{-x, -y}, {-x, 0}, {-x, y}, {x, y}, {x, 0}, {x, -y}}), projection,
                           sph, parm);
}

Part loximuthal_outline(const double* sph, double* parm) {
    return project_centred(pe_horizon_pcs_world_straight_line_poles_setup(0.25, 0.01, 85, loose),
                           pe_prj_loximuthal_vector, sph, parm);
}

// The two edges close in on each other at the pole next to the standard parallel, so the outline
// keeps more and more distance from the cut there.
Part bonne_outline(const double* sph, double* parm) {
    const double parallel = parm[PE_SLOT_STANDARD_PARALLEL_1];
    // At 0° the projection is the sinusoidal one and at 90° Werner's. There the gap is 0 and
    // `narrowing` lies above any latitude, so the small constant inset holds throughout.
    const bool is_plain = parallel == 0 || pe_is_half_pi(parallel);
    const double side = pe_sign(parallel);
    // The gap grows with the parallel: 4e-4 radians at 45°, half of that at 22.5°. At 45° the
    // narrowing starts at 67.5°, midway between the parallel and the pole.
    const double gap = is_plain ? 0 : std::abs(parallel) * 4e-4 / PE_QUARTER_PI;
    const double narrowing = is_plain ? PE_PI : (PE_HALF_PI + std::abs(parallel)) / 2;
    const double sine = std::sin(narrowing);
    // For a parallel of 45° this is about 87.5°.
    const double steep = PE_HALF_PI - PE_PI / 8 * sine * (1 - sine) - degrees(sine);
    const auto inset = [=](double phi) {
        // Positive on the side of the standard parallel, so one formula serves both hemispheres
        // and the other half keeps the constant inset.
        const double height = side * phi;
        if (height < narrowing)
            return 2e-12;
        // Grows from one gap at `narrowing` to two at the pole. Beyond `steep` the tangent widens
        // it much faster: for a parallel of 45° from about 7.6e-4 to 0.017 radians at 87.5°.
        const double linear = ((height - narrowing) / (PE_HALF_PI - narrowing) + 1) * gap;
        return height >= steep ? linear * std::tan(height) : linear;
    };

    Points points;
    for (const double up : {1.0, -1.0}) {
        // The pole next to the standard parallel is cut short by the gap, the other one is kept in
        // full. In the north that is the start of the second round.
        points.push_back({0, -up * (PE_HALF_PI - (up == side ? 0 : gap))});
        // Up the western edge and then down the eastern one, from 89.95° to 89.95° in steps of
        // 0.05°. The poles are left out here, which also keeps the tangent in `inset` away from
        // 90°.
        append_each(points, 1, 3599, [=](int i) {
            const double phi = up * (degrees(i * 0.05) - PE_HALF_PI);
            return Point{up * (inset(phi) - PE_PI), phi};
        });
    }
    return project_centred(ring(std::move(points)), pe_prj_bonne_vector, sph, parm);
}

Part plate_carree_rectangle(const double* sph, const double*) {
    return cylinder(sph[0], PE_HALF_PI * sph[0]);
}

// The standard parallel narrows the map and leaves its height alone: at 60° the cylinder has half
// the radius.
Part equidistant_rectangle(const double* sph, const double* parm) {
    return cylinder(sph[0] * std::cos(parm[PE_SLOT_STANDARD_PARALLEL_1]), PE_HALF_PI * sph[0]);
}

Part equidistant_auxs_rectangle(const double* sph, const double* parm) {
    // Radius and parallel both have to be taken over to the auxiliary sphere; mixing one of them
    // with the spheroid's own value would give a rectangle of the wrong width.
    const double radius = auxiliary_radius(sph, parm);
    const double parallel = auxiliary_latitude(sph, parm, parm[PE_SLOT_STANDARD_PARALLEL_1]);
    return cylinder(radius * std::cos(parallel), PE_HALF_PI * radius);
}

Part equidistant_ellipsoidal_rectangle(const double* sph, const double* parm) {
    // The rectifying radius times 90° is the true length of the meridian from equator to pole.
    return cylinder(parallel_radius(sph, parm[PE_SLOT_STANDARD_PARALLEL_1]),
                    PE_HALF_PI * pe_rect_r(sph[0], sph[1]));
}

Part gall_rectangle(const double* sph, const double*) {
    // The cylinder cuts the globe at 45°, whose cosine is 1 / sqrt(2). The pole lies at tan(90° /
    // 2) times the sum of both radii, or 1.707 times the axis.
    const double radius = sph[0] / std::numbers::sqrt2;
    return cylinder(radius, std::tan(PE_QUARTER_PI) * (sph[0] + radius));
}

Part miller_rectangle(const double* sph, const double*) {
    constexpr double pole = 1.8427300347011126; // ln tan(45° + 0.4 · 90°)
    // The height is 1.8427 / 0.8 = 2.303 times the axis. Dividing by 0.8 undoes the factor that
    // moves the pole to 72° on Mercator's scale.
    return cylinder(sph[0], pole * sph[0] / 0.8);
}

Part miller_auxs_rectangle(const double* sph, const double* parm) {
    // Takes the place of `sph`, with the auxiliary radius and an eccentricity of zero.
    const double sphere[2] = {auxiliary_radius(sph, parm), 0};
    return miller_rectangle(sphere, parm);
}

Part equal_area_cylinder(const double* sph, double parallel) {
    const double radius = parallel_radius(sph, parallel), authalic = pe_auth_r(sph[0], sph[1]);
    // Width times height is 2π · radius · 2 · authalic² / radius = 4π · authalic², the area of the
    // globe, whatever the parallel.
    return cylinder(radius, authalic * authalic / radius);
}

Part behrmann_rectangle(const double* sph, const double*) {
    return equal_area_cylinder(sph, degrees(30));
}

Part equal_area_rectangle(const double* sph, const double* parm) {
    return equal_area_cylinder(sph, parm[PE_SLOT_STANDARD_PARALLEL_1]);
}

// The poles, and the ends of the widest parallel, which is found by Newton's method.
Points loximuthal_extremes(const double*, double* parm) {
    // The isometric latitude on the sphere. The width at a latitude is the ratio of its distance
    // from the central parallel to the difference of isometric latitudes, and the widest parallel
    // is where that ratio peaks.
    const auto isometric = [](double phi) { return std::atanh(std::sin(phi)); };
    const double central = parm[PE_SLOT_CENTRAL_PARALLEL], central_psi = isometric(central);
    // For small latitudes the peak lies at minus half the central parallel, so 40° starts the
    // search at -20°.
    double phi = -central / 2;
    // Near the equator this is the answer, and the iteration would divide rounding errors.
    for (int round = 0; round < 100 && std::abs(central) > 1e-3; ++round) {
        const double rise = phi - central, psi = isometric(phi) - central_psi;
        // `slope` is the second derivative of the ratio over its first, times cos(phi), so
        // cos(phi) / slope is Newton's step. At the peak the divisor goes to 0, the slope grows
        // without limit and the step vanishes.
        const double slope = std::sin(phi) * rise / (rise - psi * std::cos(phi)) - 2 / psi;
        // `std::exchange` hands back the old latitude for the test below. The limit of 100 rounds
        // ends the loop even if the two never agree.
        const double before = std::exchange(phi, phi - std::cos(phi) / slope);
        if (pe_eq(phi, before))
            break;
    }
    return {{0, PE_HALF_PI}, {0, -PE_HALF_PI}, {PE_PI, phi}, {-PE_PI, phi}};
}

constexpr std::uint32_t world_flags = convex | entire_world | upright;
// These three differ in how a pole appears: as a point, as a line at the end of a curved outline,
// or as the edge of a rectangle, which can also be panned.
constexpr auto pointed_world = always<poles(Pole::point_on_outline) | world_flags>;
constexpr auto flat_world = always<poles(Pole::line_on_outline) | world_flags | densify>;
constexpr auto rectangular_world = always<poles(Pole::line_on_outline) | world_flags | pannable>;

// Away from the equator the standard parallel bends the outline inwards, so it is no longer
// convex. With the parallel at 0° the sinusoidal outline remains, which is.
Description describe_bonne(const double* sph, const double* parm) {
    Description description = pointed_world(sph, parm);
    if (!pe_is_tiny(parm[PE_SLOT_STANDARD_PARALLEL_1]))
        description.flags &= ~convex;
    return description;
}

// The line of the pole is as long as the cosine of the standard parallel, so at 90° it shrinks to
// a point.
Description describe_winkel_tripel(const double* sph, const double* parm) {
    return pe_is_half_pi(parm[PE_SLOT_STANDARD_PARALLEL_1]) ? pointed_world(sph, parm)
                                                            : flat_world(sph, parm);
}

// The geographic region is the whole world for each entry made here; what varies is the outline on
// the map, the flags and the parameters that follow the central meridian. `extent` may be null.
template <auto outline, auto describe, int... parameters>
constexpr pe_hzn_vector_t world_entry(int code, pe_pcsminmax_func extent) {
    return entry<whole_world, outline, describe>(
        code, defaults_with<PE_PAR_CENTRAL_MERIDIAN, parameters...>, extent);
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_aitoff_vector =
    world_entry<pointed_outline<pe_prj_aitoff_vector>, pointed_world>(
        43043, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_behrmann_vector =
    world_entry<behrmann_rectangle, rectangular_world>(43017, pe_horizon_world_box_pcsminmax);
// The shape depends on the standard parallel, and no extent function is given.
constinit const pe_hzn_vector_t pe_hzn_bonne_vector =
    world_entry<bonne_outline, describe_bonne, PE_PAR_STANDARD_PARALLEL_1>(43024, nullptr);
constinit const pe_hzn_vector_t pe_hzn_craster_parabolic_vector =
    world_entry<pointed_outline<pe_prj_craster_parabolic_vector, loose>, pointed_world>(
        43046, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_cylindrical_eqarea_vector =
    world_entry<equal_area_rectangle, rectangular_world, PE_PAR_STANDARD_PARALLEL_1>(43034,
                                                                                     nullptr);
constinit const pe_hzn_vector_t pe_hzn_eckert_i_vector =
    world_entry<hexagon_outline<pe_prj_eckert_i_vector, loose>, flat_world>(
        43015, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_ii_vector =
    world_entry<hexagon_outline<pe_prj_eckert_ii_vector>, flat_world>(
        43014, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_iii_vector =
    world_entry<flat_outline<pe_prj_eckert_iii_vector>, flat_world>(
        43013, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_iv_vector =
    world_entry<flat_outline<pe_prj_eckert_iv_vector>, flat_world>(43012,
                                                                   pe_horizon_world_oval_pcsminmax);
// The auxiliary variants need their own projection vector as well as the extra parameter, since
// the outline is projected through that vector.
constinit const pe_hzn_vector_t pe_hzn_eckert_iv_auxs_vector =
    world_entry<flat_outline<pe_prj_eckert_iv_auxs_vector>, flat_world,
                PE_PAR_AUXILIARY_SPHERE_TYPE>(43112, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_v_vector =
    world_entry<flat_outline<pe_prj_eckert_v_vector>, flat_world>(43011,
                                                                  pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_vi_vector =
    world_entry<flat_outline<pe_prj_eckert_vi_vector>, flat_world>(43010,
                                                                   pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_eckert_vi_auxs_vector =
    world_entry<flat_outline<pe_prj_eckert_vi_auxs_vector>, flat_world,
                PE_PAR_AUXILIARY_SPHERE_TYPE>(43110, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_equidistant_cylindrical_vector =
    world_entry<equidistant_rectangle, rectangular_world, PE_PAR_STANDARD_PARALLEL_1>(
        43002, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_equidistant_cylindrical_auxs_vector =
    world_entry<equidistant_auxs_rectangle, rectangular_world, PE_PAR_STANDARD_PARALLEL_1,
                PE_PAR_AUXILIARY_SPHERE_TYPE>(43102, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_equidistant_cylindrical_ellipsoidal_vector =
    world_entry<equidistant_ellipsoidal_rectangle, rectangular_world, PE_PAR_STANDARD_PARALLEL_1>(
        43061, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_flat_polar_quartic_vector =
    world_entry<flat_outline<pe_prj_flat_polar_quartic_vector>, flat_world>(
        43045, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_gall_stereographic_vector =
    world_entry<gall_rectangle, rectangular_world>(43016, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_hammer_aitoff_vector =
    world_entry<pointed_outline<pe_prj_hammer_aitoff_vector>, pointed_world>(
        43044, pe_horizon_world_oval_pcsminmax);
// The outline comes from the setup for straight poles, yet the poles are described as points: the
// isometric latitude is infinite there, which brings the width to 0. The widest parallel moves
// with the central one, so the extent is computed from the parameters.
constinit const pe_hzn_vector_t pe_hzn_loximuthal_vector =
    world_entry<loximuthal_outline, pointed_world, PE_PAR_CENTRAL_PARALLEL>(
        43023, extent_from<loximuthal_extremes>);
constinit const pe_hzn_vector_t pe_hzn_miller_cylindrical_vector =
    world_entry<miller_rectangle, rectangular_world>(43003, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_miller_cylindrical_auxs_vector =
    world_entry<miller_auxs_rectangle, rectangular_world, PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43103, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_mollweide_vector =
    world_entry<pointed_outline<pe_prj_mollweide_vector, mollweide_inset>, pointed_world>(
        43009, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_mollweide_auxs_vector =
    world_entry<pointed_outline<pe_prj_mollweide_auxs_vector, mollweide_inset>, pointed_world,
                PE_PAR_AUXILIARY_SPHERE_TYPE>(43109, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_plate_carree_vector =
    world_entry<plate_carree_rectangle, rectangular_world>(43001, pe_horizon_world_box_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_polyconic_vector =
    world_entry<pointed_outline<pe_prj_polyconic_vector>, pointed_world, PE_PAR_LATITUDE_OF_ORIGIN>(
        43021, nullptr);
constinit const pe_hzn_vector_t pe_hzn_quartic_authalic_vector =
    world_entry<pointed_outline<pe_prj_quartic_authalic_vector, loose>, pointed_world>(
        43022, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_robinson_vector =
    world_entry<flat_outline<pe_prj_robinson_vector>, flat_world>(43030,
                                                                  pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_robinson_tarvin_vector =
    world_entry<flat_outline<pe_prj_robinson_tarvin_vector>, flat_world>(
        43057, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_sinusoidal_vector =
    world_entry<pointed_outline<pe_prj_sinusoidal_vector>, pointed_world>(
        43008, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_times_vector =
    world_entry<flat_outline<pe_prj_times_vector>, flat_world>(43048,
                                                               pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_van_der_grinten_i_vector =
    world_entry<pointed_outline<pe_prj_van_der_grinten_i_vector>, pointed_world>(
        43029, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_van_der_grinten_i_auxs_vector =
    world_entry<pointed_outline<pe_prj_van_der_grinten_i_auxs_vector>, pointed_world,
                PE_PAR_AUXILIARY_SPHERE_TYPE>(43129, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_winkel_i_vector =
    world_entry<flat_outline<pe_prj_winkel_i_vector>, flat_world, PE_PAR_STANDARD_PARALLEL_1>(
        43018, pe_horizon_world_oval_pcsminmax);
constinit const pe_hzn_vector_t pe_hzn_winkel_ii_vector =
    world_entry<flat_outline<pe_prj_winkel_ii_vector, loose>, flat_world,
                PE_PAR_STANDARD_PARALLEL_1>(43019, pe_horizon_world_oval_pcsminmax);
// The one entry here whose kind of pole depends on a parameter, so it takes a describing function
// instead of fixed flags.
constinit const pe_hzn_vector_t pe_hzn_winkel_tripel_vector =
    world_entry<flat_outline<pe_prj_winkel_tripel_vector>, describe_winkel_tripel,
                PE_PAR_STANDARD_PARALLEL_1>(43042, pe_horizon_world_oval_pcsminmax);

} // namespace Pe_horizons
