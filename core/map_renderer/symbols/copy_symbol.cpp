/*
 * Copies the settings of one symbol onto another if both can be cast to the same kind.
 * `copy_symbol` tries one kind after another until one fits.
 */
#include "core/map_renderer/symbols/copy_symbol.h"

#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

template <class Kind>
bool copy_symbol_as(const Symbol_ptr& source, const Symbol_ptr& destination) {
    const auto* from = dynamic_cast<const Kind*>(source.get());
    auto* to = dynamic_cast<Kind*>(destination.get());
    // A null pointer fails its cast and gives false. A symbol copied onto itself is left alone,
    // but still counts as a success.
    if (from && to && from != to)
        *to = *from;
    return from && to;
}

} // namespace

// A try that fails changes nothing, so the next may follow. Between CIM symbols the type is copied
// too, so a standard destination can become multi-part.
bool copy_symbol(const Symbol_ptr& source, const Symbol_ptr& destination) {
    return copy_line_symbol(source, destination) || copy_fill_symbol(source, destination) ||
           copy_symbol_as<Simple_marker_symbol>(source, destination) ||
           copy_symbol_as<Picture_marker_symbol>(source, destination) ||
           copy_symbol_as<CIM_symbol>(source, destination);
}

bool copy_line_symbol(const Symbol_ptr& source, const Symbol_ptr& destination) {
    return copy_symbol_as<Simple_line_symbol>(source, destination);
}

bool copy_fill_symbol(const Symbol_ptr& source, const Symbol_ptr& destination) {
    return copy_symbol_as<Simple_fill_symbol>(source, destination);
}

} // namespace Vorl_runtimecore::Map_renderer
