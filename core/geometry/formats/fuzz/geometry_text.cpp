// Any input is read as well-known text, as REST JSON and as GeoJSON.

#include "core/geometry/formats/fuzz/rewriting.h"
#include "core/geometry/formats/operator_geojson.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/operator_wkt.h"

using namespace Vorl_runtimecore::Geometry;

// Gives the same text to three readers in turn, each under its own `check_reader`, so a refusal by
// one does not keep the others from running. The view carries its length, as the input has no
// terminating zero.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    constexpr Geometry_type any = Geometry::GEOMETRY_UNKNOWN;
    // Passes a null result on, which `check_reader` accepts.
    const auto geometry_of = [](const std::shared_ptr<Map_geometry>& read) {
        return read ? read->get_geometry() : nullptr;
    };
    check_reader([&] { return Operator_import_from_WKT::local()->execute(0, any, text, nullptr); });
    check_reader([&] {
        return geometry_of(Operator_import_from_JSON::local()->execute(0, any, text, nullptr));
    });
    check_reader([&] {
        return geometry_of(Operator_import_from_GeoJSON::local()->execute(0, any, text, nullptr));
    });
    return 0;
}
