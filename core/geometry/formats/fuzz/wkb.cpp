// Any input is read as well-known binary.

#include "core/geometry/formats/curved_wkb.h"
#include "core/geometry/formats/fuzz/rewriting.h"
#include "core/geometry/formats/operator_wkb.h"

using namespace Vorl_runtimecore::Geometry;

// Hands the same bytes to the plain reader and then to the curved one, each through its own
// check_reader call. The return value 0 is what libFuzzer expects of every ordinary run.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto bytes = std::as_bytes(std::span(data, size));
    check_reader([&] {
        return Operator_import_from_WKB::local()->execute(0, Geometry::GEOMETRY_UNKNOWN, bytes,
                                                          nullptr);
    });
    check_reader([&] { return import_curved_WKB(bytes); });
    return 0;
}
