// World maps with straight parallels. Formulas: Snyder and Voxland, "An album of map projections",
// 1989. Off the map most inverses give what the formulas give, and count it.

#include "core/pe_rs/geodesy/root_finder.h"
#include "core/pe_rs/projections/spheres.h"
#include "core/pe_rs/projections/world.h"

#include <span>

namespace Pe_projections {
namespace {

// Maps longitude and latitude to the plane and back for world maps whose parallels are straight
// lines. For a single latitude, a shape gives the height of its parallel and the x that one radian
// of longitude takes up there; `Straight_parallels` then multiplies by the longitude, or divides
// by the same width on the way back. Shapes whose equation has no closed solution iterate in
// `parallel` alone, since their inverses follow directly from y. `Goode_homolosine` does both
// directions itself, because its lobes have their own central meridians. The macros at the end
// define the projections from these types.
struct Parallel {
    double width; // x per longitude
    double y;
};

// The map whose parallels `Shape` gives by `parallel(phi)`, and takes back by `latitude(y)`.
template <class Shape>
struct Straight_parallels : Shape {
    using Shape::Shape;

    Plane forward(Lon_lat p) const {
        const Parallel parallel = Shape::parallel(p.phi);
        return {parallel.width * p.lam, parallel.y};
    }

    // A pole that is a point lies on the central meridian.
    Lon_lat inverse(Plane p) const {
        const auto [phi, width] = Shape::latitude(p.y);
        // The test has a tolerance because the width at a point pole is rarely an exact 0: cos of
        // the double nearest π/2 is about 6e-17, and dividing by that would give a wild longitude.
        return {std::abs(width) <= 4 * PE_EPS ? 0 : p.x / width, phi};
    }
};

// The width must be the one that `parallel` gives at the same φ, or a point would not return to
// its longitude.
struct Latitude {
    double phi, width;
};

struct Mollweide {
    static constexpr double height = std::numbers::sqrt2, width = height / PE_HALF_PI;

    // Solves 2θ + sin 2θ = π sin φ. The root is triple at the pole, so Newton's method runs on
    // d = π - 2θ, for which d - sin d is known to full precision there.
    static Sin_cos auxiliary_angle(double phi) {
        // On the equator cos(d / 2) would leave about 6e-17 instead of 0. Returning φ itself also
        // keeps the sign of a zero.
        if (phi == 0)
            return {phi, 1};
        // This is π - π sin |φ|, written with half the distance from the pole so that nothing
        // cancels there. At 30° it is 2π · sin² 30° = π / 2.
        const double target = PE_TWO_PI * square(std::sin((PE_HALF_PI - std::abs(phi)) / 2));
        // For small d, d - sin d is about d³ / 6, which gives the cube root; the next line adds
        // further terms of the inverted series. At φ = 30° they give 2.307, where the solution is
        // 2.310.
        double d = std::cbrt(6 * target);
        d *= polynomial({1.0, 1.0 / 60, 1.0 / 1400, 1.0 / 25200}, d * d); // exact below 0.05
        // Near the pole the series is final and the loop is skipped, which keeps the divisor 1 -
        // cos d away from 0. A NaN fails the comparison and passes through.
        for (int pass = 0; pass < 10 && d > 0.05; ++pass) {
            const Sin_cos at = sin_cos(d);
            const double step = (d - at.sin - target) / (1 - at.cos);
            d -= step;
            // The step has already been taken here. Newton's error shrinks with the square of the
            // step, so after one below 1e-8 only rounding is left.
            if (std::abs(step) < 1e-8)
                break;
        }
        // θ = π/2 - d/2, so sine and cosine change places. The solution was for |φ|, hence the
        // sign is put back on the sine.
        return {std::copysign(std::cos(d / 2), phi), std::sin(d / 2)};
    }

    static Parallel parallel(double phi) {
        const Sin_cos theta = auxiliary_angle(phi);
        return {width * theta.cos, height * theta.sin};
    }

    static Latitude latitude(double y) {
        const double sine = within_one(y / height), cosine = cosine_of(sine);
        // sin φ = (θ + sin θ cos θ) / (π/2), the forward equation halved. At y = √2 the sine is 1
        // and the cosine 0, so φ is 90° and the width 0.
        return {std::asin(within_one((std::asin(sine) + sine * cosine) / PE_HALF_PI)),
                width * cosine};
    }
};

struct Eckert_i {
    static constexpr double scale = 0.9213177319235613; // 2 sqrt(2 / 3π)

    static Parallel parallel(double phi) {
        // Both values are linear in |φ|, so the meridians are straight with a bend at the equator.
        // At the pole the factor is 1 - 1/2, a pole line half as long as the equator.
        return {scale * (1 - std::abs(phi) / PE_PI), scale * phi};
    }
    static Latitude latitude(double y) { return {y / scale, parallel(y / scale).width}; }
};

struct Eckert_ii {
    static constexpr double width = 2 / 4.3416075273496055; // 2 / sqrt(6π)
    static constexpr double height = 1.4472025091165353;    // sqrt(2π / 3)

    static Parallel parallel(double phi) {
        // The root falls from 2 at the equator to 1 at the pole, which makes the pole line half
        // the equator and puts it at y = `height`.
        const double root = std::sqrt(4 - 3 * std::sin(std::abs(phi)));
        return {width * root, pe_sign(phi) * height * (2 - root)};
    }
    static Latitude latitude(double y) {
        const double root = 2 - std::abs(y) / height;
        // Solves root² = 4 - 3 sin |φ| for the sine; the sign of y then chooses the hemisphere.
        return {pe_sign(y) * std::asin(within_one((4 - root * root) / 3)), width * root};
    }
};

struct Eckert_iii {
    static constexpr double scale = 2 / 4.736662856426298; // 2 / sqrt(4π + π²)

    static Parallel parallel(double phi) {
        // φ / (π/2) is taken as the sine of an angle whose cosine shapes the elliptic meridians.
        // It is 1 at the pole, where the width falls from 2 · `scale` to `scale`.
        return {scale * (1 + cosine_of(snapped(phi / PE_HALF_PI, 1))), 2 * scale * phi};
    }
    static Latitude latitude(double y) {
        return {y / (2 * scale), parallel(y / (2 * scale)).width};
    }
};

struct Eckert_iv {
    static constexpr double width = Eckert_iii::scale, height = width * PE_PI;
    // The value of θ + sin θ (2 + cos θ) at θ = π/2, so that sin φ = 1 leads to the pole line.
    static constexpr double at_pole = 2 + PE_HALF_PI;

    static double equation(const double* target, double theta) {
        // Zero at the θ sought. The part before the target rises steadily from 0 to `at_pole`
        // between 0 and π/2, so there is one root.
        return theta + std::sin(theta) * (2 + std::cos(theta)) - *target;
    }

    static Parallel parallel(double phi) {
        const double target = at_pole * std::sin(std::abs(phi));
        // The root is sought for |φ| and given its sign afterwards. A NaN goes around the root
        // finder and on into both results.
        const double theta = std::isnan(phi) ? phi : pe_sign(phi) * pe_zeroin(&target, equation);
        return {width * (1 + std::cos(theta)), height * std::sin(theta)};
    }
    static Latitude latitude(double y) {
        const double sine = within_one(y / height), cosine = cosine_of(sine);
        return {std::asin(within_one((std::asin(sine) + sine * (2 + cosine)) / at_pole)),
                width * (1 + cosine)};
    }
};

struct Eckert_v {
    static constexpr double scale = 1 / 2.267508027238226; // 1 / sqrt(2 + π)

    static Parallel parallel(double phi) { return {scale * (1 + std::cos(phi)), 2 * scale * phi}; }
    static Latitude latitude(double y) {
        return {y / (2 * scale), parallel(y / (2 * scale)).width};
    }
};

// The fifth, with its parallels moved to keep areas.
struct Eckert_vi {
    static constexpr double at_pole = 1 + PE_HALF_PI;

    static Parallel parallel(double phi) {
        const double target = at_pole * std::sin(phi);
        double theta = phi;
        // Newton's method for θ + sin θ = `target`, starting at φ. The divisor is at least 1 for θ
        // up to ±90°. At φ = 30° the target is 1.2854, and the first step moves θ from 0.5236 to
        // 0.6639.
        for (int pass = 0; pass < 52; ++pass) {
            const double step = (theta + std::sin(theta) - target) / (1 + std::cos(theta));
            // Written as a negation so that a NaN step ends the loop too.
            if (!(std::abs(step) > PE_EPS))
                break;
            theta -= step;
        }
        return Eckert_v::parallel(theta);
    }
    static Latitude latitude(double y) {
        // What `Eckert_v` calls the latitude is θ here; the next line turns it into φ.
        const auto [theta, width] = Eckert_v::latitude(y);
        return {std::asin(within_one((theta + std::sin(theta)) / at_pole)), width};
    }
};

struct Quartic_authalic {
    static Parallel parallel(double phi) {
        return {std::cos(phi) / std::cos(phi / 2), 2 * std::sin(phi / 2)};
    }
    static Latitude latitude(double y) {
        // y = 1 gives 2 · asin 0.5 = 60°. The pole lies at y = √2, so larger values give latitudes
        // beyond 90°.
        const double phi = 2 * std::asin(within_one(y / 2));
        return {phi, parallel(phi).width};
    }
};

struct Craster_parabolic {
    static constexpr double width = 0.9772050238058398;  // sqrt(3 / π)
    static constexpr double height = 3.0699801238394655; // sqrt(3π)

    static Parallel parallel(double phi) {
        const double sine = std::sin(phi / 3);
        // At the pole sin 30° = 0.5, so the width is 1 - 4 · 0.25 = 0 and y is half of `height`.
        return {width * (1 - 4 * sine * sine), height * sine};
    }
    static Latitude latitude(double y) {
        return {3 * std::asin(y / height), width * (1 - 4 * square(y / height))};
    }
};

struct Flat_polar_quartic {
    static constexpr double height = 1.874758284622695; // 2 sqrt(3 / (2 + sqrt 2))
    // sin(θ/2) + sin θ at θ = 90°, that is √2 / 2 + 1.
    static constexpr double at_pole = 1.7071067811865475;

    static double width(Sin_cos half) {
        // 1 - 2 sin²(θ/2) is cos θ, which is 1 at the equator and 0 at the pole. The bracket falls
        // from 3 to 1, so the pole line is a third of the equator.
        return (2 * (1 - 2 * half.sin * half.sin) / half.cos + 1) / 3.2004125807650623;
    }

    static Parallel parallel(double phi) {
        const double target = at_pole * std::sin(phi);
        double theta = phi;
        for (int pass = 0; pass < 50; ++pass) {
            const Sin_cos half = sin_cos(theta / 2);
            // Newton's step for sin(θ/2) + sin θ = `target`, both terms and their derivatives
            // taken from the half angle alone. Unlike in `Eckert_vi`, the step is applied before
            // it is tested, so the last small one still counts.
            const double step = (half.sin * (1 + 2 * half.cos) - target) /
                                (half.cos / 2 + 1 - 2 * half.sin * half.sin);
            theta -= step;
            if (!(std::abs(step) > 1e-9))
                break;
        }
        const Sin_cos half = sin_cos(theta / 2);
        return {width(half), height * half.sin};
    }
    static Latitude latitude(double y) {
        const Sin_cos half{y / height, cosine_of(y / height)};
        return {std::asin(snapped(half.sin * (1 + 2 * half.cos) / at_pole, 1)), width(half)};
    }
};

// The mean of the equirectangular and the sinusoidal map.
struct Winkel_i {
    // The constant width of the equirectangular half of the mean. The parameter is an angle in
    // radians.
    explicit Winkel_i(const double* parm) : cylinder(std::cos(parm[PE_SLOT_STANDARD_PARALLEL_1])) {}

    Parallel parallel(double phi) const { return {(cylinder + std::cos(phi)) / 2, phi}; }
    Latitude latitude(double y) const { return {y, parallel(y).width}; }

    double cylinder;
};

// The same with elliptic meridians.
struct Winkel_ii {
    explicit Winkel_ii(const double* parm)
        : cylinder(std::cos(parm[PE_SLOT_STANDARD_PARALLEL_1])) {}

    Parallel parallel(double phi) const {
        // An ellipse takes the place of the cosine: at 45° the ratio is 0.5 and its cosine 0.866,
        // where the sinusoidal map has 0.707.
        return {(cylinder + cosine_of(within_one(phi / PE_HALF_PI))) / 2, phi};
    }
    Latitude latitude(double y) const { return {y, parallel(y).width}; }

    double cylinder;
};

// Loxodromes from the centre are straight and true to scale.
struct Loximuthal {
    explicit Loximuthal(const double* parm) : phi1(parm[PE_SLOT_CENTRAL_PARALLEL]) {}

    Parallel parallel(double phi) const {
        // On the central parallel the quotient below would be 0 / 0; its limit is cos φ1.
        if (pe_eq(phi, phi1))
            return {std::cos(phi1), 0};
        // The isometric latitude is infinite at a pole, so φ must leave it before the division by
        // cos φ.
        phi = off_pole(phi);
        // The difference of the isometric latitudes, without subtracting them.
        const double isometric =
            std::asinh(2 * std::cos((phi + phi1) / 2) * std::sin((phi - phi1) / 2) /
                       (std::cos(phi) * std::cos(phi1)));
        // For φ = 60° and φ1 = 0 the arc sinh gets 0.866 / 0.5 = 1.732 and gives 1.317, so the
        // width is 1.0472 / 1.317 = 0.795.
        return {(phi - phi1) / isometric, phi - phi1};
    }
    Latitude latitude(double y) const { return {y + phi1, parallel(y + phi1).width}; }

    double phi1;
};

// Robinson's table of every fifth parallel, from -5° so that the first interval is symmetric, read
// along the parabola through three rows.
struct Robinson_table {
    using Column = double[20];

    static constexpr double spacing = 5 * PE_RADIANS_PER_DEGREE;
    // Index 1 is the equator and index 19 the pole. The row for -5° has the negative height but
    // the same width as the row for 5°, which makes heights odd and widths even around the
    // equator.
    static constexpr Column heights = {-0.062, 0,      0.062,  0.124,  0.186,  0.248,  0.31,
                                       0.372,  0.434,  0.4958, 0.5571, 0.6176, 0.6769, 0.7346,
                                       0.7903, 0.8435, 0.8936, 0.9394, 0.9761, 1};
    static constexpr Column widths = {0.9986, 1,      0.9986, 0.9954, 0.99,   0.9822, 0.973,
                                      0.96,   0.9427, 0.9216, 0.8962, 0.8679, 0.835,  0.7986,
                                      0.7597, 0.7186, 0.6732, 0.6213, 0.5722, 0.5322};
    static constexpr Column tarvin_widths = {0.9844, 0.9858, 0.9844, 0.9813, 0.9759, 0.9682, 0.9591,
                                             0.9463, 0.9293, 0.9085, 0.8835, 0.8556, 0.8231, 0.7872,
                                             0.7489, 0.7084, 0.6636, 0.6125, 0.5641, 0.5246};

    // `part` of the way from `row` to the next.
    static double read(const Column& column, int row, double part) {
        // The weights give the row itself at part 0 and the next row at part 1. `row` must lie in
        // 1 to 18, since both neighbours are read.
        return column[row - 1] * part * (part - 1) / 2 + column[row] * (1 - part) * (1 + part) +
               column[row + 1] * part * (part + 1) / 2;
    }

    static Parallel parallel(const Column& column, double phi) {
        // Converting a NaN to int below would be undefined.
        if (std::isnan(phi))
            return {phi, phi};
        const double steps = std::min(std::abs(phi) / spacing, 18.0);
        // The row stops at 18, so the pole is read as part 1 of the last interval and not past the
        // table. A latitude of 47° is 9.4 steps: row 10, which is 45°, and part 0.4.
        const int row = std::min(static_cast<int>(steps), 17) + 1;
        const double part = steps - (row - 1);
        return {read(column, row, part), pe_sign(phi) * read(heights, row, part)};
    }

    // A pole for anything beyond the pole line.
    static Latitude latitude(const Column& column, double y) {
        const double height = std::min(std::abs(y), 1.0);
        // The search leaves out the first two rows and the last, which keeps `row` in 1 to 18. A
        // height of 0.5 finds 0.5571 at index 10 and so starts from row 9, or 40°.
        const int row = std::lower_bound(heights + 2, heights + 19, height) - heights - 1;
        const double slope = (heights[row + 1] - heights[row - 1]) / 2;
        const double bend = (heights[row + 1] + heights[row - 1]) / 2 - heights[row];
        const double rise = height - heights[row];
        // Solves rise = slope · part + bend · part². This form of the root does not divide by
        // `bend`, which is 0 around the equator, where the heights are evenly spaced. For a height
        // of 0.5 the part is about 0.068, giving 40.34°.
        const double part = 2 * rise / (slope + std::sqrt(slope * slope + 4 * bend * rise));
        return {pe_sign(y) * std::min((row - 1 + part) * spacing, PE_HALF_PI),
                read(column, row, part)};
    }
};

struct Robinson_shape {
    static constexpr double width = 0.8487, height = width * 0.5072 * PE_PI;

    static Parallel parallel(double phi) {
        const Parallel row = Robinson_table::parallel(Robinson_table::widths, phi);
        return {width * row.width, height * row.y};
    }
    static Latitude latitude(double y) {
        const Latitude row = Robinson_table::latitude(Robinson_table::widths, y / height);
        return {row.phi, width * row.width};
    }
};

struct Robinson_tarvin {
    static Parallel parallel(double phi) {
        const Parallel row = Robinson_table::parallel(Robinson_table::tarvin_widths, phi);
        // The table's heights end at 1, so the poles come to lie at y = ±π/2.
        return {row.width, PE_HALF_PI * row.y};
    }
    static Latitude latitude(double y) {
        return Robinson_table::latitude(Robinson_table::tarvin_widths, y / PE_HALF_PI);
    }
};

// Sinusoidal up to the latitude where Mollweide's parallels are as long, then Mollweide's. Option 1
// interrupts the oceans, option 2 the continents.
class Goode_homolosine {
public:
    explicit Goode_homolosine(const double* parm)
        : option_(choice(parm[PE_SLOT_OPTION])), cap_shift_(Mollweide::parallel(seam).y - seam) {}

    Plane forward(Lon_lat p) const {
        const double middle = lobe_middle(p.lam, p.phi);
        Parallel parallel{std::cos(p.phi), p.phi};
        if (std::abs(p.phi) > seam) {
            parallel = Mollweide::parallel(p.phi);
            parallel.y -= std::copysign(cap_shift_, p.phi);
        }
        // Only the distance from the lobe's middle shrinks. Under option 1, longitude 50° at 40°
        // north has its middle at 30°, so x is 0.766 · 20° + 30° = 45.3°, in radians.
        return {parallel.width * (p.lam - middle) + middle, parallel.y};
    }

    // A point in a gap belongs to the lobe above or below which it lies.
    std::optional<Lon_lat> inverse(Plane p) const {
        // Both coordinates are snapped before the range test, so that rounding at the edge of the
        // map does not reject a point.
        const double x = snapped(p.x, PE_PI), y = snapped(p.y, Mollweide::height);
        if (std::abs(x) > PE_PI || std::abs(y) > Mollweide::height)
            return std::nullopt;
        const double middle = lobe_middle(x, y);
        // Below the seam y equals φ, so the same constant separates the two maps here. The caps
        // get back the shift that `forward` took off.
        const auto [phi, width] = std::abs(y) <= seam
                                      ? Latitude{y, std::cos(y)}
                                      : Mollweide::latitude(y + std::copysign(cap_shift_, y));
        // At a point pole each longitude of a lobe meets at its middle, so that is returned
        // instead of 0 / 0.
        return Lon_lat{width == 0 ? middle : (x - middle) / width + middle, phi};
    }

private:
    static constexpr double seam = 0.7109888814838452;

    // Serves longitudes in `forward` and plane x in `inverse`. That works because no width exceeds
    // 1: points only move towards the middle of their lobe, and so stay between its edges.
    double lobe_middle(double x, double y) const {
        struct Lobe {
            double west, middle; // degrees
        };
        // A lobe reaches to the west edge of the next, so each table must run from west to east.
        static constexpr Lobe land_north[] = {{-180, -100}, {-40, 30}};
        static constexpr Lobe land_south[] = {{-180, -160}, {-100, -60}, {-20, 20}, {80, 140}};
        static constexpr Lobe sea_north[] = {{-180, -140}, {-100, -10}, {60, 130}};
        static constexpr Lobe sea_south[] = {{-180, -110}, {-60, 20}, {100, 140}};

        using Lobes = std::span<const Lobe>;
        // The equator counts as north. Other options leave the list empty, and the map is then
        // uninterrupted around longitude 0.
        const Lobes lobes = option_ == 1   ? (y >= 0 ? Lobes(land_north) : land_south)
                            : option_ == 2 ? (y >= 0 ? Lobes(sea_north) : sea_south)
                                           : Lobes();
        double middle = 0;
        for (const Lobe& lobe : lobes) {
            // The last lobe that starts at or west of x wins. In the south under option 1, x =
            // -60° passes -180° and -100° but not -20°, so the middle is -60°.
            if (x >= lobe.west * PE_RADIANS_PER_DEGREE)
                middle = lobe.middle * PE_RADIANS_PER_DEGREE;
        }
        return middle;
    }

    int option_;
    double cap_shift_;
};

template <class Shape>
using Pseudocylinder = World<Straight_parallels<Shape>>;

struct Robinson : Pseudocylinder<Robinson_shape> {
    // The base gets a sphere with the spheroid's area, so the flattening affects the radius alone
    // and latitudes are used as they are.
    Robinson(Spheroid spheroid, const double* parm)
        : World(Spheroid(authalic_radius(spheroid), 0), parm) {}
};

} // namespace
} // namespace Pe_projections

// The variants on an auxiliary sphere take its radius from a parameter; for type 3 they also
// convert latitudes to authalic ones before the shape sees them, and back after the inverse.
PE_DEFINE_PROJECTION(mollweide, Pseudocylinder<Mollweide>)
PE_DEFINE_PROJECTION(mollweide_auxs, On_auxiliary_sphere<Pseudocylinder<Mollweide>>)
PE_DEFINE_PLAIN_PROJECTION(eckert_i, Pseudocylinder<Eckert_i>)
PE_DEFINE_PLAIN_PROJECTION(eckert_ii, Pseudocylinder<Eckert_ii>)
PE_DEFINE_PLAIN_PROJECTION(eckert_iii, Pseudocylinder<Eckert_iii>)
PE_DEFINE_PLAIN_PROJECTION(eckert_iv, Pseudocylinder<Eckert_iv>)
PE_DEFINE_PROJECTION(eckert_iv_auxs, On_auxiliary_sphere<Pseudocylinder<Eckert_iv>>)
PE_DEFINE_PLAIN_PROJECTION(eckert_v, Pseudocylinder<Eckert_v>)
PE_DEFINE_PLAIN_PROJECTION(eckert_vi, Pseudocylinder<Eckert_vi>)
PE_DEFINE_PROJECTION(eckert_vi_auxs, On_auxiliary_sphere<Pseudocylinder<Eckert_vi>>)
PE_DEFINE_PLAIN_PROJECTION(quartic_authalic, Pseudocylinder<Quartic_authalic>)
PE_DEFINE_PROJECTION(craster_parabolic, Pseudocylinder<Craster_parabolic>)
PE_DEFINE_PROJECTION(flat_polar_quartic, Pseudocylinder<Flat_polar_quartic>)
PE_DEFINE_PLAIN_PROJECTION(winkel_i, Pseudocylinder<Winkel_i>)
PE_DEFINE_PLAIN_PROJECTION(winkel_ii, Pseudocylinder<Winkel_ii>)
PE_DEFINE_PLAIN_PROJECTION(loximuthal, Pseudocylinder<Loximuthal>)
PE_DEFINE_PROJECTION(robinson, Robinson)
PE_DEFINE_PLAIN_PROJECTION(robinson_tarvin, Pseudocylinder<Robinson_tarvin>)
PE_DEFINE_PROJECTION(goode_homolosine, World<Goode_homolosine>)
