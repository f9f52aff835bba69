/*
 * Writes geometries as JSON, WKT, GeoJSON, WKB, shape and compressed shape, reads them back and
 * compares the results with the source. through_every_format does the conversions and returns a
 * map from format name to result, which most of the tests loop over. The binary formats sit in a
 * table of write and read functions that two tests also use directly, one by index and one to feed
 * in truncated records. Random input is rounded to sixteenths, the cell size of the grid used for
 * compressed shapes, so the comparisons can be exact.
 */
#include "core/geometry/formats/tests/support.h"

#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/operator_geojson.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <numbers>
#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

using Shared = std::shared_ptr<Geometry>;

// A grid whose cells are exact in binary.
Spatial_reference_precision_descriptor sixteenths() {
    Spatial_reference_precision_descriptor grid;
    // Coordinates from random_geometry stay within 25600 of zero and its z and m between -2000 and
    // 2295, so they lie above these origins.
    grid.set_grid_params(-1e6, -2e6, 16);
    grid.set_z_params(-100000, 16);
    grid.set_m_params(-50000, 16);
    return grid;
}

struct Binary_format {
    const char* name;
    std::function<std::shared_ptr<Byte_buffer>(const Geometry&)> write;
    std::function<Shared(std::span<const std::byte>)> read;
};

// The order matters: the curve test picks the compressed entry as binary_formats[2]. That entry
// must write and read with the same grid, because the reader is handed the grid as an argument.
const Binary_format binary_formats[] = {
    {"WKB", [](auto& g) { return Operator_export_to_WKB::local()->execute(0, g, nullptr); },
     [](auto b) { return Operator_import_from_WKB::local()->execute(0, any_type, b, nullptr); }},
    {"shape",
     [](auto& g) { return Operator_export_to_vorl_shape::local()->execute(0, &g, nullptr); },
     [](auto b) {
         return Operator_import_from_vorl_shape::local()->execute(0, any_type, b, nullptr);
     }},
    {"compressed",
     [](auto& g) { return export_to_zq_shape_function(g, 0, sixteenths(), nullptr, nullptr); },
     [](auto b) {
         return Operator_import_from_zq_shape::local()->execute(sixteenths(), b, nullptr);
     }},
};

std::map<std::string, Shared> through_every_format(const Shared& geometry) {
    std::map<std::string, Shared> results{{"JSON", stored(shown(geometry))},
                                          {"WKT", from_wkt(to_wkt(geometry))}};
    // GeoJSON tells coordinates apart by position alone, and the third is the height. A geometry
    // with M but no Z is therefore left out, which gives it five results instead of six.
    if (geometry->has_attribute(Semantics::Z) || !geometry->has_attribute(Semantics::M)) {
        const std::string text =
            Operator_export_to_GeoJSON::local()->execute(0, *geometry, nullptr, nullptr);
        results["GeoJSON"] = Operator_import_from_GeoJSON::local()
                                 ->execute(0, any_type, text, nullptr)
                                 ->get_geometry();
    }
    // The written buffer is a temporary that lives to the end of the full expression, so the span
    // from bytes() stays valid while read runs.
    for (const Binary_format& format : binary_formats)
        results[format.name] = format.read(format.write(*geometry)->bytes());
    return results;
}

// Nested rings of alternating direction, or points or paths at their vertices. A fifth of the
// measures are missing.
Shared random_geometry(std::mt19937& random, Geometry_type type) {
    const Vertex_description* description = description_with(random() % 2, random() % 2);
    const Shared geometry = Geometry::create(type, description);
    // Rounds to the nearest sixteenth: 0.7 becomes 11 / 16 = 0.6875.
    const auto on_grid = [](double value) { return std::lround(value * 16) / 16.0; };
    // The ring number counts down and the radius is 100 << 2 * ring, so radii shrink from at most
    // 25600 to 400 and each ring lies inside the one before. The first ring has turn -1 and runs
    // clockwise.
    for (int ring = 1 + random() % 4, turn = -1; ring > 0; --ring, turn = -turn) {
        // Usually 4 to 9 vertices, but up to 303 in about one ring out of eight. Even 303 vertices
        // on the smallest radius are about 8 units apart, far more than a grid cell.
        const int size = 4 + random() % (random() % 8 ? 6 : 300);
        for (int i = 0; i < size; ++i) {
            const double angle = turn * 2 * std::numbers::pi * i / size, radius = 100 << 2 * ring;
            Point point(description);
            point.set_xy(on_grid(radius * std::cos(angle)), on_grid(radius * std::sin(angle)));
            if (point.has_attribute(Semantics::Z))
                point.set_z(on_grid(random() / 1e6 - 2000));
            if (point.has_attribute(Semantics::M) && random() % 5)
                point.set_m(on_grid(random() / 1e6 - 2000));
            // A point geometry is the first vertex of the first ring, where the angle is 0: for
            // radius 1600 it is (1600, 0).
            if (type == Geometry::GEOMETRY_POINT)
                return point.clone();
            if (auto* paths = dynamic_cast<Multi_path*>(geometry.get()))
                i == 0 ? paths->start_path(point) : paths->line_to(point);
            else
                static_cast<Multi_point&>(*geometry).add(point);
        }
    }
    return geometry;
}

constexpr Geometry_type feature_types[] = {Geometry::GEOMETRY_POINT, Geometry::GEOMETRY_MULTI_POINT,
                                           Geometry::GEOMETRY_POLYLINE, Geometry::GEOMETRY_POLYGON};

Shared bounds_of(const Geometry& geometry) {
    auto envelope = std::make_shared<Envelope>();
    geometry.query_envelope(*envelope);
    return envelope;
}

TEST(Round_trip, keeps_vertices_z_m_paths_and_bounds) {
    // The fixed seed makes the generator produce the same numbers on each run; 400 rounds give 100
    // geometries of each type.
    std::mt19937 random(9);
    for (int round = 0; round < 400; ++round) {
        const Shared geometry = random_geometry(random, feature_types[round % 4]);
        for (const auto& [format, result] : through_every_format(geometry)) {
            ASSERT_TRUE(result->equals(*geometry)) << format << ": " << shown(geometry);
            ASSERT_EQ(shown(bounds_of(*result)), shown(bounds_of(*geometry))) << format;
        }
    }
}

TEST(Round_trip, keeps_the_type_of_an_empty_geometry) {
    // Z and M are switched on together, so GeoJSON takes part in both cases.
    for (const Geometry_type type : feature_types)
        for (const bool z_and_m : {false, true})
            for (const auto& [format, result] :
                 through_every_format(Geometry::create(type, description_with(z_and_m, z_and_m))))
                EXPECT_TRUE(result->is_empty() && result->get_geometry_type() == type) << format;
}

TEST(Round_trip, keeps_the_last_side_of_a_closed_polyline) {
    // The boundary of the 3 by 4 box is 14 long. Without its closing side it would measure 10 or
    // 11.
    for (const auto& [format, result] : through_every_format(Envelope(0, 0, 3, 4).get_boundary()))
        EXPECT_EQ(result->calculate_length_2D(), 14) << format;
}

TEST(Round_trip, keeps_curves_exactly_or_as_fine_lines) {
    const auto polygon = std::make_shared<Polygon>();
    polygon->add_segment(Elliptic_arc({-100, 0}, {100, 0}, {0, 100}), true);
    // The first arc leaves a straight closing side from (100, 0) back to (-100, 0). Replacing that
    // segment with a second arc completes the circle.
    polygon->get_impl_()->replace_segment(1, Elliptic_arc({100, 0}, {-100, 0}, {0, -100}));
    Cubic_bezier bezier;
    bezier.construct({0, 0}, {10, -10}, {20, -10}, {30, 0});
    polygon->add_segment(bezier, true);
    polygon->add_segment(Elliptic_arc({30, 0}, {10, 10}, 20, 0.5, 0.3, false, true), false);
    const double area = polygon->calculate_area_2D();
    for (const auto& [format, result] : through_every_format(polygon)) {
        const bool is_exact = format == "shape" || format == "compressed";
        // Two arcs in the circle plus the Bezier and the arc after it make 4 curves. The other
        // formats return lines only, hence the looser area tolerance.
        EXPECT_EQ(static_cast<Polygon&>(*result).get_impl_()->get_curve_count(), is_exact ? 4 : 0);
        EXPECT_NEAR(result->calculate_area_2D(), area, is_exact ? 1e-8 : 0.02) << format;
    }

    const double z = 7;
    const auto blob = export_to_zq_shape_function(*polygon, 0, sixteenths(), &z, nullptr);
    // The polygon has no Z of its own, so the default passed to the export fills it. 7 is a
    // multiple of a sixteenth and returns exactly.
    EXPECT_EQ(binary_formats[2].read(blob->bytes())->query_interval(Semantics::Z, 0),
              (Envelope_1D{7, 7}));
}

TEST(Round_trip, refuses_every_record_that_is_cut_short) {
    for (const char* text : {"POINT M (1 2 3)", "MULTIPOINT Z (1 2 3, 4 5 6)",
                             "POLYGON M ((0 0 1, 9 0 2, 9 9 3), (5 1 4, 8 4 5, 8 1 6))"}) {
        for (const Binary_format& format : binary_formats) {
            const std::vector<std::byte> bytes = bytes_of(format.write(*from_wkt(text)));
            // Runs from the empty record to the one lacking just its last byte; the full length is
            // excluded because it is valid.
            for (std::size_t size = 0; size < bytes.size(); ++size)
                EXPECT_THROW(format.read(std::vector(bytes.begin(), bytes.begin() + size)),
                             Common::Invalid_argument_exception)
                    << format.name << ' ' << text << ' ' << size;
        }
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
