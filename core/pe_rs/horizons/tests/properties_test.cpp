// Horizons have no outside truth, so each is held against its own projection.

#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/horizons/tests/systems.h"
#include "core/pe_rs/projections/geog_to_proj.h"

#include <array>
#include <random>

namespace Test_horizons {
namespace {

using Xy = std::array<double, 2>;

// A named set of parameters under which the projections are tried; the name appears in the trace
// of a failure.
struct Aspect {
    const char* name;
    Values values; // a projection takes those that it knows
};

// Sets the centre under all the names that projections use for it. Inserting into a map adds only
// the keys that are not there yet, so the height of 35786e3 given for "south" wins over the 500e3
// here.
Values centred(double longitude, double latitude, Values others) {
    others.insert({{cm, longitude},
                   {lon0, longitude},
                   {lonc, longitude},
                   {lat0, latitude},
                   {latc, latitude},
                   {height, 500e3}});
    return others;
}

// Together these place the centre on the equator, in both hemispheres, near a pole and on it.
// "north" also sets a scale, false offsets, a mirrored x and a rotation, so that outlines and
// round trips have to carry those too.
const Aspect aspects[] = {
    {"equator", centred(0, 0, {{sp1, 10}, {sp2, 25}, {pseudo_sp, 25}, {rotation, 0}})},
    {"north", centred(24.8, 49.5,
                      {{sp1, 35},
                       {sp2, 65},
                       {pseudo_sp, 78.5},
                       {azimuth, 30.3},
                       {scale, 0.9999},
                       {central_parallel, 40},
                       {lon1, 10},
                       {lat1, 40},
                       {lon2, 50},
                       {lat2, 60},
                       {option, 1},
                       {sphere_type, 3},
                       {fe, 5e5},
                       {fn, -1e6},
                       {x_scale, -1},
                       {rotation, 90}})},
    {"south", centred(173, -41,
                      {{sp1, -50},
                       {sp2, -20},
                       {pseudo_sp, -60},
                       {azimuth, -53},
                       {central_parallel, -70},
                       {height, 35786e3},
                       {lon1, 160},
                       {lat1, -50},
                       {lon2, -170},
                       {lat2, -25},
                       {option, 2},
                       {sphere_type, 1}})},
    {"high", centred(-100, 80,
                     {{sp1, 71},
                      {sp2, 85},
                      {azimuth, 110},
                      {lon1, -100},
                      {lat1, 70},
                      {lon2, 60},
                      {lat2, 75},
                      {option, 13},
                      {sphere_type, 2}})},
    // An oblique cylinder's poles next to the Earth's, and two points on opposite meridians.
    {"grazing", centred(-90, 0.3,
                        {{sp1, 30},
                         {sp2, -30},
                         {azimuth, 89.5},
                         {lon1, -90},
                         {lat1, -45},
                         {lon2, 90},
                         {lat2, 80},
                         {option, 901}})},
    {"pole", centred(-45, 90,
                     {{sp1, 70},
                      {sp2, 70},
                      {azimuth, 20},
                      {lon1, -45},
                      {lat1, 90},
                      {lon2, 30},
                      {lat2, 20},
                      {option, 10}})},
};

// Compares places, not coordinates: longitudes 180 and -180 are 0 apart, and so are any two
// longitudes at a pole, where a plain difference would report a large error. The axis of 1 makes
// the distance an angle in radians.
double angle_between(Xy a, Xy b) {
    double angle;
    pe_great_circle_distance(1, a[0] * PE_RADIANS_PER_DEGREE, a[1] * PE_RADIANS_PER_DEGREE,
                             b[0] * PE_RADIANS_PER_DEGREE, b[1] * PE_RADIANS_PER_DEGREE, &angle,
                             nullptr, nullptr);
    return angle / PE_RADIANS_PER_DEGREE;
}

Xy converted(const pe_object_ptr& system, Xy point, int direction) {
    double pair[1][2] = {{point[0], point[1]}};
    // A failed conversion becomes NaN, which the relation calls outside and distance_to_outline
    // calls infinitely far, so a failure cannot pass for a good point.
    if (pe_proj_geog(system.get(), 1, pair, direction) != 1)
        return {PE_NAN, PE_NAN};
    return {pair[0][0], pair[0][1]};
}

double distance_to_outline(const pe_horizon_t& part, Xy p) {
    if (std::isnan(p[0] + p[1]))
        return PE_INFINITY;
    // For a box this is the largest overshoot over its four sides, negative for a point within:
    // for a box from 0 to 10 each way, the point (12, 5) gives 2.
    if (part.kind == PE_HORIZON_BOX)
        return std::max({part.coord[0][0] - p[0], p[0] - part.coord[1][0], part.coord[0][1] - p[1],
                         p[1] - part.coord[1][1]});
    double least = PE_INFINITY;
    for (int i = 1; i < part.size; ++i) {
        const double *a = part.coord[i - 1], *b = part.coord[i];
        const double dx = b[0] - a[0], dy = b[1] - a[1], px = p[0] - a[0], py = p[1] - a[1];
        // `t` is the nearest place on the segment, held between its ends. The tiny addend keeps
        // two equal points from giving 0 / 0; `t` is then 0 and the distance is taken to the point
        // itself.
        const double t = std::clamp((px * dx + py * dy) / (dx * dx + dy * dy + 1e-300), 0.0, 1.0);
        least = std::min(least, (px - t * dx) * (px - t * dx) + (py - t * dy) * (py - t * dy));
    }
    return std::sqrt(least);
}

void expect_well_formed(const pe_horizon_ptr& horizon) {
    for (const pe_horizon_t& part : parts_of(horizon)) {
        // Points are stored as consecutive pairs, so the pointer difference halved is the index of
        // the point.
        for (const double* point : points_of(part))
            ASSERT_TRUE(std::isfinite(point[0] + point[1]))
                << "point " << (point - part.coord[0]) / 2;
        if (part.kind == PE_HORIZON_BOX) {
            EXPECT_LT(part.coord[0][0], part.coord[1][0]);
            EXPECT_LT(part.coord[0][1], part.coord[1][1]);
        } else if (part.kind == PE_HORIZON_RING) {
            // A ring repeats its first point exactly at the end, and its area is positive only
            // when it runs in the expected direction. A box must have width and height, while
            // other kinds are only checked for finite numbers.
            EXPECT_TRUE(std::ranges::equal(part.coord[0], part.coord[part.size - 1]));
            EXPECT_GT(area_of(part), 0);
        }
    }
}

// Random points, and points a hundredth of a degree off the outline on all sides.
std::vector<Xy> samples_for(const pe_horizon_ptr& horizon) {
    // The fixed seed gives the same points on every run, so a failure can be repeated.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> unit(-1, 1);
    std::vector<Xy> samples(200);
    for (Xy& sample : samples)
        sample = {180 * unit(random), 90 * unit(random)};
    for (const pe_horizon_t& part : parts_of(horizon)) {
        // The parts share about 150 points: 30 each for five parts, 11 each for thirteen.
        for (int i = 0; i < 150 / horizon->nump; ++i) {
            const int at = random() % (part.size - 1);
            const double *a = part.coord[at], *b = part.coord[at + 1];
            const double t = (unit(random) + 1) / 2, turn = PE_PI * unit(random);
            Xy point{std::lerp(a[0], b[0], t), std::lerp(a[1], b[1], t)};
            // The corners of a box are its only points, so the interpolated point lies on the
            // diagonal. Replacing one coordinate puts it on a side; i = 0, 1, 2, 3 gives west,
            // south, east, north in turn.
            if (part.kind == PE_HORIZON_BOX)
                point[i % 2] = part.coord[i / 2 % 2][i % 2];
            point = {point[0] + 0.01 * std::cos(turn), point[1] + 0.01 * std::sin(turn)};
            // A step across a pole is no latitude, so it is dropped. A longitude past 180 may
            // stay, since the relation wraps it.
            if (std::abs(point[1]) < 90)
                samples.push_back(point);
        }
    }
    return samples;
}

// One projection in one aspect.
class Subject {
public:
    // `name` must end in a null character, because data() is passed on as a C string.
    Subject(std::string_view name, double flattening, const Values& values)
        : system_(make_system(name.data(), flattening, values)), region_(gcs_horizon(system_)),
          outline_(pcs_horizon(system_)), info_(info_of(system_)) {
        if (name == "New_Zealand_Map_Grid") { // its outline is drawn on a sphere
            stray_ = 5e-3;
            round_trip_ = 0.02;
        }
        // The allowances below are for the spheroid only; on the sphere these projections keep the
        // strict defaults.
        if (flattening == sphere)
            return;
        if (name == "Transverse_Mercator" || name == "Gauss_Kruger")
            stray_ = 0.03; // the outline narrows towards the poles, the region does not
        if (name == "Cassini")
            round_trip_ = 1.5; // the series, 45° out
        if (name == "Vertical_Near_Side_Perspective")
            round_trip_ = 0.05; // the limb is taken to be a circle
        overlaps_ = name.starts_with("Hotine") || name.starts_with("Rectified");
    }

    void check() const {
        // The later checks dereference all three, and sampling needs rings with finite points, so
        // a failure in these first steps ends the check. A fatal failure ends only the function it
        // occurs in, which is why the calls are wrapped.
        ASSERT_TRUE(region_ && outline_ && info_);
        ASSERT_NO_FATAL_FAILURE(expect_well_formed(region_));
        ASSERT_NO_FATAL_FAILURE(expect_well_formed(outline_));
        check_extent();
        check_centre();
        check_region();
        check_outline();
    }

private:
    // Any relation other than outside converts to true, so edges and vertices count as in the
    // region; in_outline does the same.
    bool in_region(Xy p) const {
        return pe_point_to_horizon_relation(system_.get(), region_.get(), PE_HORIZON_GCS, p[0],
                                            p[1]);
    }
    bool in_outline(Xy p) const {
        return pe_point_to_horizon_relation(system_.get(), outline_.get(), PE_HORIZON_PCS, p[0],
                                            p[1]);
    }
    // The longer side of the domain, which turns `stray_` into a length: for a world 40,000 km
    // wide the default of 1e-3 allows 40 km.
    double size() const {
        return std::max(info_->domain_maxx - info_->domain_minx,
                        info_->domain_maxy - info_->domain_miny);
    }

    void check_extent() const {
        ASSERT_TRUE(info_->flags & PE_PCSINFO_DOMAIN_PRESENT);
        double low[2], high[2];
        pe_horizon_default_pcsminmax(system_.get(), low, high);
        // One-sided: the domain may be wider than the default limits but may not cut into them by
        // a whole unit.
        EXPECT_LT(std::max({info_->domain_minx - low[0], info_->domain_miny - low[1],
                            high[0] - info_->domain_maxx, high[1] - info_->domain_maxy}),
                  1);
    }

    // Or next to it, since a cut may start there.
    void check_centre() const {
        pe_object_t* const* parameters = pe_projcs_parameters_ptr(system_.get());
        const auto value = [=](int slot) { return pe_parameter_value(parameters[slot]); };
        // A projection has its centre under one of several names, so the candidates are added up.
        // That works only as long as an absent parameter counts as 0. The factor 0.98 then moves a
        // latitude of 90 to 88.2, off the pole.
        const double latitude =
            parameters[PE_SLOT_LONGITUDE_OF_1ST_POINT]
                ? value(PE_SLOT_LATITUDE_OF_1ST_POINT)
                : value(PE_SLOT_LATITUDE_OF_ORIGIN) + value(PE_SLOT_LATITUDE_OF_CENTER);
        const Xy centre{value(PE_SLOT_CENTRAL_MERIDIAN) + value(PE_SLOT_LONGITUDE_OF_CENTER) +
                            value(PE_SLOT_LONGITUDE_OF_1ST_POINT) + 0.1,
                        0.98 * latitude};
        // A layout chosen by option may show only some faces, and the centre need not be on them.
        // If the first part is a hole, the centre is still required.
        const bool shows_a_part = parameters[PE_SLOT_OPTION] && region_->inclusive;
        EXPECT_TRUE(shows_a_part || in_region(centre));
    }

    // What the region holds is projected into the outline, and comes back.
    void check_region() const {
        int inside = 0;
        for (const Xy point : samples_for(region_)) {
            if (!in_region(point))
                continue;
            ++inside;
            const Xy image = converted(system_, point, PE_TRANSFORM_G_TO_P);
            ASSERT_TRUE(in_outline(image) ||
                        distance_to_outline(*outline_, image) < stray_ * size())
                << point[0] << ", " << point[1];
            // Near the opposite meridian the image overlaps itself, so a projected point may come
            // back on the other side. With a central meridian of -90, longitude 89.5 is 179.5 away
            // and skipped, while 170 is 100 away and kept. The point must still project into the
            // outline.
            if (overlaps_ &&
                std::abs(std::remainder(point[0] - info_->central_meridian, 360)) > 179.3)
                continue;
            ASSERT_LT(angle_between(point, converted(system_, image, PE_TRANSFORM_P_TO_G)),
                      round_trip_)
                << point[0] << ", " << point[1];
        }
        // Without this, a region that is almost empty would pass for lack of points to test.
        EXPECT_GT(inside, 30);
    }

    // And the region leaves out no more than slivers of what the outline holds.
    void check_outline() const {
        double low[2], high[2];
        pe_horizon_default_pcsminmax(system_.get(), low, high);
        int inside = 0, lost = 0;
        for (int row = 0; row < 8; ++row) {
            for (int column = 0; column < 8; ++column) {
                // The fractions 0.4 and 0.55 keep the grid off the border and off the middle
                // lines, where outlines tend to have their cuts: columns 3 and 4 fall at 0.425 and
                // 0.55 of the width.
                const Xy point{std::lerp(low[0], high[0], (column + 0.4) / 8),
                               std::lerp(low[1], high[1], (row + 0.55) / 8)};
                if (in_outline(point)) {
                    ++inside;
                    // A point of the outline that cannot be converted back becomes NaN and counts
                    // as lost.
                    lost += !in_region(converted(system_, point, PE_TRANSFORM_P_TO_G));
                }
            }
        }
        // With 40 points inside, at most 3 may be lost. With none inside the test fails too, since
        // 0 is not less than 0.
        EXPECT_LT(lost, inside / 10.0);
    }

    // Members are initialised in the order of declaration, and the horizons and the summary are
    // made from `system_`, so it has to stay first.
    pe_object_ptr system_;
    pe_horizon_ptr region_, outline_;
    std::optional<pe_pcsinfo_t> info_;
    double stray_ = 1e-3;      // beyond the outline's chords, as a share of its size
    double round_trip_ = 1e-4; // degrees
    bool overlaps_ = false;    // along the meridian opposite the central one
};

// Leaves out pairs that have no outline by design: the test of impossible parameters expects none
// for IGAC_Plano_Cartesiano next to a pole or for Ney_Modified_Conic with parallels of 30 and -30,
// which "grazing" has.
bool is_meant_for(std::string_view projection, std::string_view aspect) {
    if (projection == "New_Zealand_Map_Grid")
        return aspect == "south";
    return !(projection == "IGAC_Plano_Cartesiano" && aspect == "pole") &&
           !(projection == "Ney_Modified_Conic" && aspect == "grazing");
}

class Horizon_of : public testing::TestWithParam<const char*> {};

TEST_P(Horizon_of, AgreesWithTheProjection) {
    for (const double flattening : {sphere, spheroid}) {
        // Up to twelve subjects for each projection, two figures by six aspects. A fatal failure
        // in one returns from its check, and the loop goes on to the next.
        for (const Aspect& aspect : aspects) {
            SCOPED_TRACE(testing::Message() << aspect.name << ", flattening " << flattening);
            if (is_meant_for(GetParam(), aspect.name))
                Subject(GetParam(), flattening, aspect.values).check();
        }
    }
}

TEST(Horizon, EveryLayoutAgreesWithTheProjection) {
    // The extra round 16 stands for option 902. The central meridian moves along with the layout
    // and passes a full turn, 47 * 8 = 376, so longitudes out of the usual range are tried as
    // well.
    for (int layout = 0; layout <= 16; ++layout) {
        SCOPED_TRACE(testing::Message() << "cube " << layout);
        Subject("Cube", sphere, {{option, layout < 16 ? layout : 902}, {cm, 47 * layout}}).check();
    }
    for (const int face : {1,  2,  3,  4,  5,  6,  7,  8,  9,   10,  11,  12,
                           13, 14, 15, 16, 17, 18, 19, 20, 106, 117, 206, 217}) {
        SCOPED_TRACE(testing::Message() << "face " << face);
        Subject("Fuller", sphere, {{option, face}}).check();
    }
}

std::vector<const char*> projection_names() {
    std::vector<const char*> names;
    for (const pe_prj_vector_t* projection : pe_projlist_tbl)
        names.push_back(projection->name);
    return names;
}

// One test for each projection in the table, so a new entry is covered without a change here. Its
// name becomes part of the test's name, which must be unique and made of letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Every, Horizon_of, testing::ValuesIn(projection_names()),
                         [](const auto& info) { return std::string(info.param); });

} // namespace
} // namespace Test_horizons
