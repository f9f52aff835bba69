#include "core/geocoding/plugins/operator_plugins.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

// Makes the value an integer or a double. False, with the value as it was, when it is no number.
bool to_numeric(Variant& value) {
    using Type = Variant::Variant_type;
    if (value.is_empty())
        value = Variant(0);
    if (value.type() != Type::text)
        return value.type() == Type::integer || value.type() == Type::number;

    const std::string utf8 = to_utf8(value.text());
    const std::string_view text = Common::Ascii::trim(utf8);
    std::int32_t integer = 0;
    double number = 0;
    if (text.empty())
        return false;
    if (Common::String_utils::str_to_int32(text, integer) == text.size())
        value = Variant(integer);
    else if (Common::String_utils::str_to_double(text, number) == text.size())
        value = Variant(number);
    return value.type() != Type::text;
}

template <class Number>
Number apply_arithmetic(Arithmetic operation, Number a, Number b) {
    return operation == Arithmetic::add        ? a + b
           : operation == Arithmetic::subtract ? a - b
           : operation == Arithmetic::multiply ? a * b
                                               : a / b;
}

Variant combine_numbers(Arithmetic operation, const Variant& a, const Variant& b) {
    constexpr auto integer = Variant::Variant_type::integer;
    const bool stays_integer =
        a.type() == integer && b.type() == integer &&
        !(operation == Arithmetic::divide &&
          (b.to_int() == 0 || (a.to_int() == INT32_MIN && b.to_int() == -1)));
    if (!stays_integer)
        return Variant(apply_arithmetic(operation, a.to_double(), b.to_double()));
    return Variant(static_cast<std::int32_t>(
        apply_arithmetic<std::int64_t>(operation, a.to_int(), b.to_int())));
}

} // namespace

template <Arithmetic Operation>
void Plugin_operation<Operation>::calculate(Value_buffer* parameters, Property_set*,
                                            Variant& result) {
    Variant total(0);
    for (std::size_t i = 0; i < argument_count(parameters); ++i) {
        Variant value = argument(parameters, i);
        if (!to_numeric(value))
            value = Variant(0);
        total = i == 0 ? value : combine_numbers(Operation, total, value);
    }
    result = std::move(total);
}

template class Plugin_operation<Arithmetic::add>;
template class Plugin_operation<Arithmetic::subtract>;
template class Plugin_operation<Arithmetic::multiply>;
template class Plugin_operation<Arithmetic::divide>;

void Plugin_with_conditions::read_settings_(Property_set& settings, const Field_positions&) {
    ignore_spaces_ = setting_or(settings, "IgnoreSpaces", true).to_bool();
}

bool Plugin_with_conditions::variant_to_bool_(const Variant& value) const {
    if (value.type() != Variant::Variant_type::text)
        return value.to_bool();
    return !(ignore_spaces_ ? trim(value.text()).empty() : value.text().empty());
}

template <Logic Operation>
void Plugin_boolean_op<Operation>::calculate(Value_buffer* parameters, Property_set*,
                                             Variant& result) {
    const std::size_t count = argument_count(parameters);
    std::size_t truths = 0;
    for (std::size_t i = 0; i < count; ++i)
        truths += variant_to_bool_(argument(parameters, i));
    result = Variant(Operation == Logic::conjunction   ? truths > 0 && truths == count
                     : Operation == Logic::disjunction ? truths > 0
                                                       : truths % 2 == 1);
}

template class Plugin_boolean_op<Logic::conjunction>;
template class Plugin_boolean_op<Logic::disjunction>;
template class Plugin_boolean_op<Logic::exclusive_disjunction>;

void Plugin_op_not::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 1)
        throw_wrong_argument();
    result = Variant(!variant_to_bool_(argument(parameters, 0)));
}

void Plugin_select::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    result = argument(parameters, variant_to_bool_(argument(parameters, 0)) ? 1 : 2);
}

void Plugin_compare::read_settings_(Property_set& settings, const Field_positions&) {
    case_sensitive_ = setting_or(settings, "CaseSensitive", true).to_bool();
    as_text_ = setting_or(settings, "AsText", false).to_bool();
}

void Plugin_compare::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 3)
        throw_wrong_argument();
    Variant left = argument(parameters, 0);
    Variant right = argument(parameters, 2);
    const std::wstring relation = argument(parameters, 1).to_wstring();
    if (relation != L"=" && relation != L"<" && relation != L"<=" && relation != L">" &&
        relation != L">=")
        throw_wrong_argument();
    const int order = compare_(std::move(left), std::move(right));
    result = Variant(relation.find(order == 0 ? L'=' : order < 0 ? L'<' : L'>') != relation.npos);
}

int Plugin_compare::compare_(Variant left, Variant right) const {
    if (!as_text_ && to_numeric(left) && to_numeric(right)) {
        const double a = left.to_double();
        const double b = right.to_double();
        return a == b ? 0 : a < b ? -1 : 1;
    }
    const std::wstring a = left.to_wstring();
    const std::wstring b = right.to_wstring();
    return case_sensitive_ ? a.compare(b) : to_upper(a).compare(to_upper(b));
}

} // namespace Vorl_runtimecore::Geocoding
