#pragma once

#include "core/map_renderer/symbols/symbol.h"

namespace Vorl_runtimecore::Map_renderer {

// These give `destination` the settings of `source`. They return false, and change nothing, unless
// both are of the same kind: a simple marker, line or fill, a picture marker, or a CIM symbol.
bool copy_symbol(const Symbol_ptr& source, const Symbol_ptr& destination);

// The same for only one kind.
bool copy_line_symbol(const Symbol_ptr& source, const Symbol_ptr& destination);
bool copy_fill_symbol(const Symbol_ptr& source, const Symbol_ptr& destination);

} // namespace Vorl_runtimecore::Map_renderer
