/*
 * Runs a label expression as a series of steps over one shared stack of values. Value, newline and
 * attribute tokens push an operand; the others overwrite the top value in place, after popping a
 * second operand if they take one. So a two-operand step leaves the stack one shorter. Arithmetic
 * turns its operands into doubles, while joining and case changes take their texts from
 * `variant_to_string`. Tokens keep nothing from a run, since `apply` is const and writes to the
 * stack alone.
 */
#pragma once

#include "core/common/unicode_text.h"
#include "core/labeling/expressions/text_formatting.h"

#include <vector>

namespace Vorl_runtimecore::Labeling {

// A token is one step of a parsed label expression: it replaces its operands on top of the stack,
// the last one uppermost, by its result. The parser sees to it that they are there.
class Token {
public:
    using Stack = std::vector<Variant>;

    virtual ~Token() = default;
    virtual void apply(Stack& stack, const Attribute_map& attributes) const = 0;

protected:
    // The value is moved out first because `pop_back` destroys its slot.
    static Variant pop_(Stack& stack) {
        Variant top = std::move(stack.back());
        stack.pop_back();
        return top;
    }
};

class Value_token final : public Token {
public:
    explicit Value_token(Variant value) : value_(std::move(value)) {}
    void apply(Stack& stack, const Attribute_map&) const override { stack.push_back(value_); }

private:
    Variant value_;
};

class Newline_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override { stack.emplace_back("\n"); }
};

class Attribute_token final : public Token {
public:
    explicit Attribute_token(std::string_view name) : name_(name) {}

    void apply(Stack& stack, const Attribute_map& attributes) const override {
        const auto found = attributes.find(name_);
        // A missing attribute becomes an empty text, so it adds nothing to a label that is joined
        // from parts.
        stack.push_back(found == attributes.end() ? Variant("") : found->second);
    }

private:
    std::string name_;
};

class Concat_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        const Variant right = pop_(stack);
        Variant& left = stack.back();
        // The length is tested before joining, so a label may pass the limit once: 7999 bytes and
        // a part of 500 give 8499, and later parts are dropped. The right operand is already
        // popped by then, so the stack has its proper height on this path too.
        if (left.type() == Variant::Type::string &&
            left.value_as_const_string_ref().size() >= longest_label)
            return;
        left = variant_to_string(left) + variant_to_string(right);
    }

private:
    // In bytes. A map shows no more of a text, and to copy it for each of many parts takes minutes.
    static constexpr std::size_t longest_label = 8000;
};

template <class Operation>
class Binary_operator_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        // The right operand lies on top and must be popped before the left is read: for 7 - 2 the
        // stack holds 7, then 2, and ends with 5.
        const double right = pop_(stack).template value_as_number<double>();
        stack.back() = Operation()(stack.back().template value_as_number<double>(), right);
    }
};

class Unary_operator_token final : public Token {
public:
    // The sign is 1 or -1.
    explicit Unary_operator_token(double sign) : sign_(sign) {}

    void apply(Stack& stack, const Attribute_map&) const override {
        stack.back() = sign_ * stack.back().value_as_number<double>();
    }

private:
    double sign_;
};

class Lcase_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        stack.back() = Common::Unicode::to_lower(variant_to_string(stack.back()));
    }
};

class Ucase_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        stack.back() = Common::Unicode::to_upper(variant_to_string(stack.back()));
    }
};

class Round_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        // The decimals are the last operand, so they come off before the value to be rounded.
        const int decimals = pop_(stack).value_as_number<std::int32_t>();
        stack.back() = round_to_string(stack.back(), decimals);
    }
};

class Format_date_time_token final : public Token {
public:
    void apply(Stack& stack, const Attribute_map&) const override {
        const std::string format = pop_(stack).value_as_string();
        stack.back() = format_date_time(stack.back(), format);
    }
};

} // namespace Vorl_runtimecore::Labeling
