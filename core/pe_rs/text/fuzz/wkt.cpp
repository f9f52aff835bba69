// Any text is read as several kinds of object. What is read with an error record must also be read
// without one. The result is written, read again and cloned, and the clone must have the same text.

#include "core/pe_rs/text/wkt.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

void check(const pe_object_t* object) {
    constexpr unsigned flags = PE_WKT_AUTH_ALL | PE_WKT_DISPNAME_ALL | PE_WKT_UNIT_TEXTS;
    char text[PE_WKT_DEFAULT_SIZE];
    pe_object_to_string_auth_ext(object, "EPSG", flags | PE_WKT_PRETTY, text);
    const pe_object_ptr again(pe_object_from_string_auth(text, "EPSG"));
    pe_object_eq(again.get(), object);

    const pe_object_ptr copy(pe_object_clone(object));
    char copy_text[PE_WKT_DEFAULT_SIZE];
    if (std::strcmp(pe_object_to_string_ext(object, flags | PE_WKT_CANONICAL, text),
                    pe_object_to_string_ext(copy.get(), flags | PE_WKT_CANONICAL, copy_text)) != 0)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    for (const int type : {PE_TYPE_NONE, PE_TYPE_COORDSYS, PE_TYPE_HVDATUM, PE_TYPE_LINUNIT}) {
        pe_err_t err;
        const pe_object_ptr strict(pe_object_from_string_by_type_errext(type, text.c_str(), &err));
        const pe_object_ptr lenient(pe_object_from_string_by_type(type, text.c_str()));
        if (strict && !lenient)
            std::abort();
        check(lenient.get());
    }
    return 0;
}
