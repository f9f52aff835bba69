// Any input is read as a compressed shape.

#include "core/geometry/formats/fuzz/rewriting.h"
#include "core/geometry/formats/operator_zq_shape.h"

using namespace Vorl_runtimecore::Geometry;

// Runs the reader inside `check_reader`, which accepts a refusal but rethrows internal errors and
// aborts if the rewritten copy has lost vertices.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto bytes = std::as_bytes(std::span(data, size));
    check_reader(
        [&] { return Operator_import_from_zq_shape::local()->execute({}, bytes, nullptr); });
    return 0;
}
