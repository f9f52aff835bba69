#pragma once

#include <map>
#include <string>

namespace Vorl_runtimecore::Map_renderer {

// A message type says where the graphics of its messages go. It is described by a file such as
//
//   {"type": "position_report", "layerName": "Units",
//    "renderer": {"type": "dictionary", "dictionaryType": "mil2525c"}}
struct Message_type_info {
    std::string type;
    std::string layer_name; // of the points; lines and areas have "_Lines" and "_Areas" appended
    std::string renderer;   // JSON, for new layers
};

using Message_types = std::map<std::string, Message_type_info, std::less<>>;

// From the ".json" files in the folder's "messagetypes"; none if there is no such folder. Of two
// files for one type, the later name holds. Throws the parser's exceptions for malformed JSON.
Message_types load_message_type_info_files(const std::string& folder);

} // namespace Vorl_runtimecore::Map_renderer
