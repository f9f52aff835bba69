#pragma once

#include "core/geocoding/plugins/plugin_support.h"

namespace Vorl_runtimecore::Geocoding {

enum class Arithmetic { add, subtract, multiply, divide };

// This method folds its arguments from the left. What is no number counts as 0.
//
// It computes in 32-bit integers, which wrap, until it meets a double. A quotient of integers that
// has no such result is computed as a double.
template <Arithmetic Operation>
class Plugin_operation final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

using Plugin_op_add = Plugin_operation<Arithmetic::add>;
using Plugin_op_sub = Plugin_operation<Arithmetic::subtract>;
using Plugin_op_mul = Plugin_operation<Arithmetic::multiply>;
using Plugin_op_div = Plugin_operation<Arithmetic::divide>;

// This is the base of the methods that take values as true or false. Every text is true that is not
// empty or, unless "IgnoreSpaces" is off, blank.
class Plugin_with_conditions : public Plain_plugin {
protected:
    bool variant_to_bool_(const Variant& value) const;

private:
    void read_settings_(Property_set& settings, const Field_positions&) override;

    bool ignore_spaces_ = true;
};

enum class Logic { conjunction, disjunction, exclusive_disjunction };

// This method combines the truths of all its arguments. Without any, it is false.
template <Logic Operation>
class Plugin_boolean_op final : public Plugin_with_conditions {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

using Plugin_op_and = Plugin_boolean_op<Logic::conjunction>;
using Plugin_op_or = Plugin_boolean_op<Logic::disjunction>;
using Plugin_op_xor = Plugin_boolean_op<Logic::exclusive_disjunction>;

// This method negates its one argument.
class Plugin_op_not final : public Plugin_with_conditions {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method gives its second argument when the first is true, and else its third. The other one
// is not computed.
class Plugin_select final : public Plugin_with_conditions {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method takes a value, one of "=", "<", "<=", ">" and ">=", and another value. It compares
// numbers where both are, unless "AsText" is set, and texts otherwise.
class Plugin_compare final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    void read_settings_(Property_set& settings, const Field_positions&) override;
    int compare_(Variant left, Variant right) const;

    bool case_sensitive_ = true;
    bool as_text_ = false;
};

} // namespace Vorl_runtimecore::Geocoding
