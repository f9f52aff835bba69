// Any input is read as a shape buffer, whole and for its bounds.

#include "core/geometry/formats/fuzz/rewriting.h"

using namespace Vorl_runtimecore::Geometry;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto bytes = std::as_bytes(std::span(data, size));
    for (const Geometry_type type : {Geometry::GEOMETRY_UNKNOWN, Geometry::GEOMETRY_ENVELOPE})
        check_reader([&] {
            return Operator_import_from_vorl_shape::local()->execute(0, type, bytes, nullptr);
        });
    return 0;
}
