// This file reads the expressions of a configuration, and the formatters made of them.

#include "core/geocoding/configuration/configuration_reader.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

// The stored byte is converted straight to this enum, so the order of the names is part of the
// format: 0 is a constant and 5 a search.
enum class Stored_value_kind : std::uint8_t {
    constant,
    database,
    method,
    input,
    component,
    search
};

// Methods nest by recursion, so this bound keeps a damaged stream from using up the stack.
constexpr int max_expression_depth = 64;

// Three codes share the integer type, and a code without a case of its own counts as text, so an
// unknown one raises no error here.
Variant::Variant_type variant_type_of(std::uint8_t stored_type) {
    switch (stored_type) {
    case 1:
    case 5:
    case 8:
        return Variant::Variant_type::integer;
    case 2:
        return Variant::Variant_type::boolean;
    case 4:
        return Variant::Variant_type::number;
    default:
        return Variant::Variant_type::text;
    }
}

} // namespace

std::unique_ptr<Virtual_value> Configuration_reader::load_virtual_value_(int depth) {
    switch (Stored_value_kind{in_.read_u8()}) {
    case Stored_value_kind::constant:
        return std::make_unique<Virtual_value_variant>(load_constant_());
    case Stored_value_kind::database:
        // The stored number counts from one, since 0 stands for the geometry: 3 gives index 2.
        if (const std::size_t number = in_.read_u16())
            return std::make_unique<Virtual_value_db>(number - 1);
        return std::make_unique<Virtual_value_geometry>();
    case Stored_value_kind::method:
        if (std::unique_ptr<Virtual_value_method> method = load_method_(depth))
            return method;
        // An absent method turns into an empty constant, so the caller still gets an object and
        // not null.
        return std::make_unique<Virtual_value_variant>(Variant());
    case Stored_value_kind::input:
        return std::make_unique<Virtual_value_input>();
    case Stored_value_kind::component: {
        // The name needs a statement of its own. Both reads advance the same stream, and the order
        // in which arguments are evaluated is not fixed.
        std::string name = in_.read_string();
        return std::make_unique<Virtual_value_component>(std::move(name), load_constant_());
    }
    case Stored_value_kind::search: {
        const std::string name = in_.read_string();
        return std::make_unique<Virtual_value_search>(name, in_.read_flag());
    }
    }
    // Reached when the kind byte is above 5.
    throw_damaged_configuration();
}

std::unique_ptr<Virtual_value_method> Configuration_reader::load_method_(int depth) {
    if (!in_.read_flag())
        return nullptr;
    // The test follows the flag, so at depth 64 an absent method is still accepted.
    if (depth == max_expression_depth)
        throw_damaged_configuration();
    auto method = std::make_unique<Virtual_value_method>();
    method->set_method(load_plugin_());
    in_.read_each([&] { method->add_parameter(load_virtual_value_(depth + 1)); });
    return method;
}

std::shared_ptr<Plugin_method> Configuration_reader::load_plugin_() {
    const std::string name = in_.read_string();
    return target_.add_plugin(name, load_properties_());
}

Variant Configuration_reader::load_constant_() {
    const Variant::Variant_type type = variant_type_of(in_.read_u8());
    // Constants of all types are stored as text and converted afterwards.
    Variant constant(in_.read_wstring());
    constant.change_type(type);
    return constant;
}

void Configuration_reader::load_formatter_(Candidate_formatter& formatter) {
    in_.read_each([&] {
        std::wstring separator = in_.read_wstring();
        std::wstring null_text = in_.read_wstring();
        auto source_path = in_.read_list([&] { return std::uint64_t{in_.read_u16()}; });
        // The expression comes last in the stream. It is the one argument here that reads, so the
        // evaluation order does not matter.
        formatter.add_entry(load_virtual_value_(), std::move(separator), std::move(null_text),
                            std::move(source_path));
    });
}

} // namespace Vorl_runtimecore::Geocoding
