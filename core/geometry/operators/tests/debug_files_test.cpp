/*
 * Writes a geometry to disk in several formats and reads it back, then feeds short drawing scripts
 * to the loader that turns them into geometries. Both tests work in a temporary folder, and both
 * cover the errors for bad input beside the results for good input. The round trip reuses one file
 * name, so each load must come before the next save.
 */
#include "core/geometry/base/operator.h"
#include "core/geometry/formats/map_geometry.h"
#include "core/geometry/operators/tests/shapes.h"
#include "testing/temporary_folder.h"

namespace Vorl_runtimecore::Geometry::Test_shapes {
namespace {

using Debug = Operator_factory_local;

TEST(Debug_files, BringAGeometryBack) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("shape"), missing = folder.file("no/such");
    // Fractions such as 0.1 have no exact binary form, so equality after loading shows that the
    // text formats keep enough digits.
    const auto polygon = ring(square(0.1, 0.2, 3));

    Debug::SaveJSONToTextFileDbg(file.c_str(), *polygon, Spatial_reference::create(4326).get());
    const auto loaded = Debug::LoadGeometryFromJSONFileDbg(file.c_str());
    EXPECT_TRUE(loaded->get_geometry()->equals(*polygon));
    ASSERT_TRUE(loaded->get_spatial_reference());
    // The file still holds the JSON at this point; the next save overwrites it.
    EXPECT_EQ(Debug::SaveGeometryToJSONStringDbg(*loaded), Testing::read_file(file));
    Debug::SaveToWKTFileDbg(file.c_str(), *polygon);
    EXPECT_TRUE(Debug::LoadGeometryFromWKTFileDbg(file.c_str())->equals(*polygon));
    Debug::SaveShapeToBinaryFileDbg(file.c_str(), *polygon);
    EXPECT_TRUE(Debug::LoadShapeFromBinaryFileDbg(file.c_str())->equals(*polygon));

    // The parent folder does not exist, which is an I/O failure; a null name is reported as an
    // invalid argument instead.
    EXPECT_THROW(Debug::SaveToWKTFileDbg(missing.c_str(), *polygon), Common::IO_exception);
    EXPECT_THROW(Debug::LoadGeometryFromWKTFileDbg(missing.c_str()), Common::IO_exception);
    EXPECT_THROW(Debug::LoadShapeFromBinaryFileDbg(nullptr), Common::Invalid_argument_exception);
}

TEST(Debug_files, CarryOutDrawingCommands) {
    const Testing::Temporary_folder folder;
    const auto load = [&](const std::string& text, bool as_polygons = false) {
        return Debug::LoadGeometryFromBGLFileDbg(folder.write("drawing", text).c_str(),
                                                 as_polygons);
    };
    // Windows line ends and a blank line are accepted, `l 10` comes out as (10, 0), and `q` ends
    // the drawing.
    EXPECT_TRUE(load("m 0 0\r\nl 10\r\nl 10 10\r\nh\r\n\r\nq", true)
                    .at(0)
                    ->equals(*ring({{0, 0}, {10, 0}, {10, 10}})));

    // A `*` ends a geometry even if nothing was drawn, so the leading one yields an empty first
    // entry. Three `b` lines make one cubic curve, whose height 3t(1 - t) peaks at 0.75. The `a`
    // line adds a quarter of a unit circle, pi / 2 long, before a line of 2.
    const auto lines = load("*\nm 0 0\nb 1 1\nb 2 1\nb 3 0\n*\nm 1 0\na 0 1 1 1 0 0 0 0\nl 0 3");
    ASSERT_EQ(lines.size(), 3);
    EXPECT_TRUE(lines[0]->is_empty());
    EXPECT_EQ(lines[1]->get_envelope_2D(), (Envelope_2D{0, 0, 3, 0.75}));
    EXPECT_NEAR(lines[2]->calculate_length_2D(), std::numbers::pi / 2 + 2, 1e-12);

    // Among the rejected scripts, `l` and `h` lack a start point, and a `*` discards the earlier
    // one, so the next drawing needs its own `m`.
    for (const char* bad : {"m 0 0\nq 1 2", "l 1 1", "h", "b 1 1", "m 0 0\n*\nl 1 1",
                            "m 0 0\nb2 1 1", "m 0 0\nc 1 1"})
        EXPECT_THROW(load(bad), Common::IO_exception) << bad;
    EXPECT_THROW(load(std::string(5000, 'x')), Common::IO_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Test_shapes
