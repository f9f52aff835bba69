// Any text is refused or read as a network's definition, and what that writes is well-formed.

#include "core/common/exception.h"
#include "core/geodatabase/network/transportation_network_definition.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geodatabase;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Xml_writer writer;
    try {
        Xml_reader reader(std::string_view(reinterpret_cast<const char*>(data), size));
        Transportation_network_definition definition;
        definition.read_(reader);
        definition.write_(writer, true);
    } catch (const Common::Exception&) {
        return 0;
    }
    Xml_reader again(writer.get_text());
    return 0;
}
