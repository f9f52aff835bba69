#pragma once

#include "core/cim_rasterizer/model/symbol.h"

#include <string_view>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace Vorl_runtimecore::Cim_rasterizer {

// Reads the object at whose start the parser stands, or its root, and stops on the object's end.
// Null if it is no symbol that can be read, or if the text is empty.
//
// Malformed JSON throws the parser's exceptions. What is no object, has a list or a property of the
// wrong make, or nests symbols and groups more than 64 deep throws std::invalid_argument.
std::shared_ptr<Symbol> import_symbol_from_JSON(Common::JSON_parser& parser);
std::shared_ptr<Symbol> import_symbol_from_JSON(std::string_view text);

// An object that is no text placement gives one of unknown type. The parser forms throw like those
// above; the text forms give null instead.
std::shared_ptr<Text_placement> import_text_placement_from_JSON(Common::JSON_parser& parser);
std::shared_ptr<Text_placement> import_text_placement_from_JSON(std::string_view text);

// The same from an object of the type "CIMTrelinLabelPlacementProperties".
std::shared_ptr<Text_placement> import_trelin_text_placement_from_JSON(Common::JSON_parser& parser);
std::shared_ptr<Text_placement> import_trelin_text_placement_from_JSON(std::string_view text);

} // namespace Vorl_runtimecore::Cim_rasterizer
