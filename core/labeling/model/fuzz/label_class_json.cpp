// Any text is refused with one of the core's exceptions or read as a label class, which can be
// copied. Symbols have readers of their own, and are passed over here.

#include "core/common/exception.h"
#include "core/labeling/model/label_class.h"

#include <cstdlib>

using namespace Vorl_runtimecore;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Labeling::Label_class read;
    try {
        read.from_JSON({reinterpret_cast<const char*>(data), size}, nullptr);
    } catch (const Common::Exception&) {
        return 0;
    }
    const Labeling::Label_class copy(read);
    if (copy.get_label_expression() != read.get_label_expression() || is_valid(copy))
        std::abort();
    return 0;
}
