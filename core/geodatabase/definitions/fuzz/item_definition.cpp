// Any text is refused or read as an item's definition, and what that writes is well-formed.

#include "core/common/exception.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/historical_marker.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/definitions/sync_replica_definition.h"
#include "core/geodatabase/definitions/table_definition.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geodatabase;

namespace {

// Reads the text as one kind of definition and writes it back as a root element. The writer is
// declared before the try block because its text is still needed after the handler.
template <class Definition>
void read_and_write(std::string_view text) {
    Xml_writer writer;
    try {
        Xml_reader reader(text);
        Definition definition;
        definition.read_(reader);
        definition.write_(writer, true);
    } catch (const Common::Exception&) {
        // A Common::Exception counts as a refusal of the text and ends this attempt quietly; an
        // exception of another type escapes.
        return;
    }
    // This stands outside the try block, so that an exception over the writer's own output escapes
    // instead of passing for a refusal.
    Xml_reader again(writer.get_text());
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // Each call starts a new reader on the same bytes, so a refusal by one kind does not stop the
    // others.
    read_and_write<Table_definition>(text);
    read_and_write<Relationship_class_definition>(text);
    read_and_write<Coded_value_domain>(text);
    read_and_write<Range_domain>(text);
    read_and_write<Workspace_definition>(text);
    read_and_write<Sync_replica_definition>(text);
    read_and_write<Historical_marker>(text);
    return 0;
}
