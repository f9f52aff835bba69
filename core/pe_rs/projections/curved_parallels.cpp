// World maps with curved parallels. Formulas: Snyder and Voxland, "An album of map projections",
// 1989.

#include "core/pe_rs/projections/spheres.h"
#include "core/pe_rs/projections/world.h"

namespace Pe_projections {
namespace {

// Aitoff's and Hammer's maps are azimuthal maps of the hemisphere that half the longitudes fill,
// drawn twice as wide.
Direction with_half_longitude(Lon_lat p) {
    return Observer{{0, 1}}.towards({p.lam / 2, sin_cos(p.phi)});
}

Lon_lat with_double_longitude(Direction d) {
    const double parallel = length(d.east, d.up);
    // On the outline `up` is 0, and must not be less by rounding.
    const double up = std::abs(d.up) <= PE_EPS ? 0 : d.up;
    return {parallel <= 4 * PE_EPS ? 0 : 2 * std::atan2(d.east, up), std::atan2(d.north, parallel)};
}

struct Aitoff {
    // The arc from the centre over its sine.
    static double stretch(Direction d) {
        const double sine = length(d.east, d.north);
        return sine == 0 ? 1 : std::atan2(sine, d.up) / sine;
    }

    static Plane forward(Lon_lat p) {
        const Direction d = with_half_longitude(p);
        const double k = stretch(d);
        return {2 * k * d.east, k * d.north};
    }

    static Lon_lat inverse(Plane p) {
        const double arc = length(p.x / 2, p.y), k = arc == 0 ? 1 : std::sin(arc) / arc;
        return with_double_longitude({k * p.x / 2, k * p.y, std::cos(arc)});
    }
};

struct Hammer {
    static Plane forward(Lon_lat p) {
        const Direction d = with_half_longitude(p);
        const double k = std::sqrt(2 / (1 + d.up));
        return {2 * k * d.east, k * d.north};
    }

    // Outside the ellipse a point is NaN, but counts.
    static Lon_lat inverse(Plane p) {
        const double chord2 = snapped(square(p.x / 2) + square(p.y), 2);
        if (chord2 > 2)
            return {PE_NAN, PE_NAN};
        const double k = std::sqrt(1 - chord2 / 4);
        return with_double_longitude({k * p.x / 2, k * p.y, 1 - chord2 / 2});
    }
};

// The mean of Aitoff's and the equirectangular map.
class Winkel_tripel {
public:
    explicit Winkel_tripel(const double* parm)
        : cylinder_(std::cos(parm[PE_SLOT_STANDARD_PARALLEL_1])) {}

    Plane forward(Lon_lat p) const {
        const Plane q = Aitoff::forward(p);
        return {(q.x + cylinder_ * p.lam) / 2, (q.y + p.phi) / 2};
    }

    // Newton's method in the first quadrant. A point is refused when it lies more than 5° beyond
    // the edge meridian or 30 m beyond the pole line.
    std::optional<Lon_lat> inverse(Plane p) const {
        constexpr double max_lam = PE_PI * 37 / 36, max_phi = PE_HALF_PI + 5e-6;
        const Plane target{std::abs(p.x), std::abs(p.y)};
        Lon_lat q{0, std::min(target.y, PE_HALF_PI)};
        q.lam = std::min(2 * target.x / (cylinder_ + std::cos(q.phi)), PE_PI);
        for (int pass = 0; pass < 30; ++pass) {
            const auto [step, miss] = step_towards(target, q);
            if (miss < PE_EPS) {
                const double lam = q.lam > PE_PI && q.lam - PE_PI < 2e-7 ? PE_PI : q.lam;
                return Lon_lat{pe_sign(p.x) * lam, pe_sign(p.y) * std::min(q.phi, PE_HALF_PI)};
            }
            q = {std::clamp(q.lam + step.lam, 0.0, max_lam),
                 std::clamp(q.phi + step.phi, 0.0, max_phi)};
        }
        return std::nullopt;
    }

private:
    struct Step {
        Lon_lat step;
        double miss;
    };

    Step step_towards(Plane target, Lon_lat p) const {
        const Sin_cos half = sin_cos(p.lam / 2), phi = sin_cos(p.phi);
        const Direction d{phi.cos * half.sin, phi.sin, phi.cos * half.cos};
        const double k = Aitoff::stretch(d), sine2 = square(d.east) + square(d.north);
        const double k_by_up = sine2 < 1e-8 ? -1.0 / 3 : (d.up * k - 1) / sine2;
        const double k_by_lam = -k_by_up * d.east / 2, k_by_phi = -k_by_up * phi.sin * half.cos;
        const Plane by_lam{k_by_lam * d.east + (k * d.up + cylinder_) / 2, k_by_lam * d.north / 2};
        const Plane by_phi{k_by_phi * d.east - k * phi.sin * half.sin,
                           (k_by_phi * d.north + k * phi.cos + 1) / 2};
        const double dx = target.x - (k * d.east + cylinder_ * p.lam / 2);
        const double dy = target.y - (k * d.north + p.phi) / 2;
        const double determinant = by_lam.x * by_phi.y - by_lam.y * by_phi.x;
        return {{(dx * by_phi.y - dy * by_phi.x) / determinant,
                 (dy * by_lam.x - dx * by_lam.y) / determinant},
                length(dx, dy)};
    }

    double cylinder_;
};

// The world in a circle. The usual formulas cancel to nothing next to the equator and the central
// meridian; these are the same with their differences of roots rationalised. A parallel crosses the
// central meridian at y = πt.
struct Van_der_grinten {
    static Plane forward(Lon_lat p) {
        if (pe_is_tiny(p.phi))
            return {p.lam, 0};
        const double sine = pe_is_half_pi(p.phi) ? 1 : within_one(std::abs(p.phi) / PE_HALF_PI);
        const double t = sine / (1 + cosine_of(sine));
        if (pe_is_tiny(p.lam) || t == 1)
            return {0, pe_sign(p.phi) * PE_PI * t};

        const double a = std::abs(PE_PI / p.lam - p.lam / PE_PI) / 2, a2 = a * a;
        const double g = (1 + t) / (2 * t), p_minus_g = g * square(1 - t) / t, pp = g + p_minus_g;
        const double gap = p_minus_g * (pp + g); // P² - G²
        const double lead = a * (gap + g * (1 - t) / (2 * t));
        const double x = gap / (lead + std::sqrt(lead * lead + gap * (pp * pp + a2)));
        const double y =
            (a2 / t + g * g) /
            (pp * (a2 + g) + a * std::sqrt(a2 * (gap + square((1 - t) / (2 * t))) + gap));
        return {pe_sign(p.lam) * PE_PI * x, pe_sign(p.phi) * PE_PI * y};
    }

    static Lon_lat inverse(Plane p) {
        const double x = p.x / PE_PI, y = std::abs(p.y) / PE_PI, r2 = x * x + y * y;
        // y/t is the largest root of v³ - v² - r²y v + y³.
        const double spread = 1 + 3 * r2 * y, root = std::sqrt(spread);
        const double angle =
            std::acos(within_one((2 + 9 * r2 * y - 27 * y * y * y) / (2 * spread * root)));
        const double t = 3 * y / (1 + 2 * root * std::cos(angle / 3));
        const double inside = pe_eq(r2, 1) ? 0 : 1 - r2;
        return {pe_is_tiny(x) ? 0 : PE_TWO_PI * x / (inside + length(inside, 2 * x)),
                pe_sign(p.y) * PE_PI * t / (1 + t * t)};
    }
};

} // namespace
} // namespace Pe_projections

PE_DEFINE_PLAIN_PROJECTION(aitoff, World<Aitoff>)
PE_DEFINE_PLAIN_PROJECTION(hammer_aitoff, World<Hammer>)
PE_DEFINE_PROJECTION(winkel_tripel, World<Winkel_tripel>)
PE_DEFINE_PLAIN_PROJECTION(van_der_grinten_i, World<Van_der_grinten>)
PE_DEFINE_PROJECTION(van_der_grinten_i_auxs, On_auxiliary_sphere<World<Van_der_grinten>>)
