// Any input is decoded as a text, and must come back from its own encoding, also when that is
// broken up by things that the decoder skips.

#include "core/common/base64.h"

#include <cstdint>
#include <cstdlib>

using namespace Vorl_runtimecore::Common;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const std::string text = base64_encode(data, size);

    std::string broken;
    for (std::size_t i = 0; i < text.size(); ++i) {
        broken += text[i];
        if (const std::uint8_t choice = data[i % size] % 8; choice < 2)
            broken += choice ? "\\n" : "\r\n";
    }

    if (base64_decode(input).size() > size * 3 / 4 || base64_decode(text) != input ||
        base64_decode(broken) != input)
        std::abort();
    return 0;
}
