/*
 * Holds a list of shared symbols and passes drawing and measuring on to them in order. Members
 * come in through `add_symbol` and assignment, and both first call `check_not_inside_`, so that no
 * composite comes to contain itself at any depth. The recursion in drawing, measuring and the
 * check itself relies on this to end.
 */
#include "core/map_renderer/symbols/composite_symbol.h"

#include "core/common/exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

Composite_symbol& Composite_symbol::operator=(const Composite_symbol& other) {
    // The members are checked before anything changes, so a throw here leaves this composite as it
    // was.
    for (const Symbol_ptr& member : other.members_)
        check_not_inside_(*member);
    Symbol_2D::operator=(other);
    members_ = std::vector(other.members_); // `other` may live only as one of the members
    return *this;
}

std::string Composite_symbol::to_JSON() const {
    throw Common::Not_implemented_exception("compositeSymbol to JSON not implemented",
                                            Common::Library::map_renderer);
}

void Composite_symbol::read_JSON_(Common::JSON_parser&) {
    throw Common::Not_implemented_exception("compositeSymbol from JSON not implemented",
                                            Common::Library::map_renderer);
}

void Composite_symbol::check_not_inside_(const Symbol& symbol) const {
    if (&symbol == this)
        throw Common::Invalid_argument_exception("A composite symbol cannot hold itself.",
                                                 Common::Library::map_renderer);
    // Symbols are compared by address, so an equal copy may go in. If A holds B, adding A to B
    // finds B among A's members and throws.
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(&symbol))
        for (const Symbol_ptr& member : composite->members_)
            check_not_inside_(*member);
}

void Composite_symbol::add_symbol(Symbol_ptr symbol) {
    if (!symbol)
        return;
    check_not_inside_(*symbol);
    members_.push_back(std::move(symbol));
    set_dirty();
}

Symbol_ptr Composite_symbol::query_symbol(int index) const {
    const auto found = std::ranges::find(members_, index, &Symbol::index);
    return found == members_.end() ? nullptr : *found;
}

bool Composite_symbol::remove_symbol(int index) {
    // Of several members with this index only the lowest goes. Finding none does not mark the
    // composite dirty.
    const auto found = std::ranges::find(members_, index, &Symbol::index);
    if (found == members_.end())
        return false;
    members_.erase(found);
    set_dirty();
    return true;
}

void Composite_symbol::push_symbols(Cim_symbol_list& out, float angle,
                                    Internal_symbol_use_case use_case) const {
    for (const Symbol_ptr& member : members_)
        member->push_symbols(out, angle, use_case);
}

Geometry::Envelope_2D Composite_symbol::get_inflate_envelope() const {
    // The members are shared and can change without notice to this composite, so their envelopes
    // are merged anew on each call.
    Geometry::Envelope_2D reach{0, 0, 0, 0};
    for (const Symbol_ptr& member : members_)
        reach.merge(member->get_inflate_envelope());
    return reach;
}

} // namespace Vorl_runtimecore::Map_renderer
