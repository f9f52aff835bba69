// The first byte chooses the type to ask for. What is read must be written as a well-formed
// document.

#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/xml.h"
#include "core/pe_rs/text/xml_document.h"

#include <cstdlib>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0)
        return 0;
    const int mask = data[0] < 27 ? 1 << data[0] : 0;
    const std::string text(data + 1, data + size);
    pe_err_t err;
    const pe_object_ptr object(pe_xml_buf_to_object(mask, text.c_str(), nullptr, &err));
    if (!object && err.level != PE_ERR_ERROR)
        std::abort();

    static char written[1 << 18];
    const unsigned flags = PE_WKT_AUTH_ALL | PE_WKT_DISPNAME_ALL | PE_WKT_UNIT_TEXTS;
    if (object &&
        (pe_xml_object_to_buf(object.get(), "EPSG", flags, sizeof written, written) != 0 ||
         !pe_xd_ptr(pe_vxml_load_buf(written, nullptr))))
        std::abort();
    return 0;
}
