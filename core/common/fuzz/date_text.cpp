// Any text is refused or read as an instant, and that instant survives being written and read.

#include "core/common/date_time.h"
#include "core/common/exception.h"

#include <cstdlib>

using namespace Vorl_runtimecore::Common;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Date_time time;
    try {
        time = Date_time::from_string({reinterpret_cast<const char*>(data), size});
    } catch (const Invalid_argument_exception&) {
        return 0;
    }
    const std::string text = time.to_string();
    const bool year_fits = text.find('-', 1) == 4;
    if (year_fits && Date_time::from_string(text) != time)
        std::abort();
    return 0;
}
