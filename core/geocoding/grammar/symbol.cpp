/*
 * Picks the first usable alternative of a grammar symbol and writes symbols as text for the log.
 */
#include "core/geocoding/grammar/symbol.h"

namespace Vorl_runtimecore::Geocoding {

const Alternative& Alternative::null_instance() {
    // This is never deleted, so it stays valid while other static objects are destroyed. There is
    // one instance, and callers can tell it by its address.
    static const Alternative* const empty = new Alternative;
    return *empty;
}

void Alternative::to_log_string(std::string& out) const {
    out.clear();
    for (const State& state : states)
        state.symbol->append_to_log(out);
}

const Alternative& Symbol::get_first_alternative(bool allow_extent_only) const {
    for (const Alternative& alternative : alternatives) {
        if (alternative.enabled && (allow_extent_only || !alternative.extent_only))
            return alternative;
    }
    return Alternative::null_instance();
}

std::string& Symbol::append_to_log(std::string& out) const {
    // A symbol named x reads "x", [x] or $x here.
    out += kind == Symbol_kind::terminal       ? '"' + name + '"'
           : kind == Symbol_kind::non_terminal ? '[' + name + ']'
                                               : '$' + name;
    return out += ' ';
}

} // namespace Vorl_runtimecore::Geocoding
