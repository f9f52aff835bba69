/*
 * Computes the nodes of an expression tree against a shared host. Leaf nodes fetch a column, the
 * input, a property or a geometry from the host, or return a constant. A method node passes itself
 * to its plug-in method as the argument list, and an argument is computed when the plug-in asks
 * for it by index. The host set on a method node is handed down to its parameters, so setting it
 * at the root reaches the whole tree.
 */
#include "core/geocoding/base/virtual_value.h"

#include "core/common/exception.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

Virtual_value_host& Virtual_value_host_client::required_host_() const {
    if (!host_)
        throw Common::Internal_error_exception("The value has no host", Common::Library::geocoding);
    return *host_;
}

bool Virtual_value::get_value(std::wstring& out) {
    Variant value;
    if (!get_value(value))
        return false;
    out = value.to_wstring();
    return true;
}

// The base class derives the text from the Variant; here it is the other way round. Both overloads
// must therefore stay overridden, or the two would call each other without end.
bool Virtual_value_db::get_value(Variant& out) {
    std::wstring text;
    if (!get_value(text))
        return false;
    out = Variant(std::move(text));
    return true;
}

bool Virtual_value_db::get_value(std::wstring& out) {
    return required_host_().get_db_value(column_, out);
}

bool Virtual_value_input::get_value(Variant& out) {
    return required_host_().get_input_value(out);
}

const Variant& Virtual_value_input::get_value_ex() {
    return required_host_().get_input_value_ex();
}

bool Virtual_value_variant::get_value(Variant& out) {
    out = constant_;
    return true;
}

bool Virtual_value_component::get_value(Variant& out) {
    // A missing property is no failure: the default takes its place, and the caller cannot tell
    // which of the two it got.
    if (!required_host_().get_component(name_, out))
        out = default_;
    return true;
}

bool Virtual_value_search::get_value(Variant& out) {
    return required_host_().get_component(key_, out);
}

bool Virtual_value_geometry::get_value(Variant& out) {
    std::shared_ptr<Geometry::Geometry> geometry;
    const bool found = required_host_().get_db_geometry(geometry);
    out = found ? Variant(std::move(geometry)) : Variant();
    return found;
}

// Parameters are cloned because they have one owner each. The clones still point to the original's
// host until set_host is called on the copy.
Virtual_value_method::Virtual_value_method(const Virtual_value_method& other)
    : Virtual_value_impl(other), Value_buffer(other), method_(other.method_) {
    for (const auto& parameter : other.parameters_)
        parameters_.push_back(parameter->clone());
}

void Virtual_value_method::add_parameter(std::unique_ptr<Virtual_value> parameter) {
    // The host may still be null here. A later set_host reaches the parameters added so far, so
    // either order works.
    parameter->set_host(get_host());
    parameters_.push_back(std::move(parameter));
}

void Virtual_value_method::set_host(Virtual_value_host* host) {
    Virtual_value::set_host(host);
    for (const auto& parameter : parameters_)
        parameter->set_host(host);
}

bool Virtual_value_method::get_value(Variant& out) {
    if (!method_)
        throw Common::Internal_error_exception("The value has no method",
                                               Common::Library::geocoding);
    method_->calculate(this, required_host_().get_current_properties(), out);
    return true;
}

void Virtual_value_method::get_value(std::size_t index, Variant& out) {
    Virtual_value& parameter = parameter_(index);
    // The parameter's success is not reported, and one that fails may leave `out` untouched.
    // Clearing it first makes a missing argument arrive as empty, not as the value of the argument
    // fetched before it.
    out = {};
    parameter.get_value(out);
}

const Variant& Virtual_value_method::get_value_ex(std::size_t index) {
    return parameter_(index).get_value_ex();
}

Virtual_value& Virtual_value_method::parameter_(std::size_t index) const {
    if (index >= parameters_.size())
        throw std::out_of_range("Field index is out of range");
    return *parameters_[index];
}

} // namespace Vorl_runtimecore::Geocoding
