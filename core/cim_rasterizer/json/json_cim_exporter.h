#pragma once

#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// These two append to `out`, and append nothing for null or for what the format has no name for. A
// text symbol without layers throws std::out_of_range.
void export_symbol_to_JSON(const std::shared_ptr<Symbol>& symbol, std::string& out);
void export_text_placement_to_JSON(const std::shared_ptr<Text_placement>& placement,
                                   std::string& out);

} // namespace Vorl_runtimecore::Cim_rasterizer
