#pragma once

#include "core/labeling/expressions/attributes.h"

#include <memory>
#include <optional>
#include <vector>

// The tree of a parsed where clause. An operator works on texts if its first operand is a text and
// on doubles otherwise, and converts its other operands to suit.
namespace Vorl_runtimecore::Labeling {

// A node is one operator or operand of a where clause, and owns the operands below it.
class Where_clause_node {
public:
    using Pointer = std::unique_ptr<const Where_clause_node>;
    using Children = std::vector<Pointer>;

    explicit Where_clause_node(Children children = {});
    virtual ~Where_clause_node() = default;

    // Throws what `Variant::value_as_number` throws for a text that is no number.
    virtual Variant eval(const Attribute_map& attributes) const = 0;

    // How deep evaluation and destruction recurse; 1 for a leaf.
    int height() const { return height_; }

protected:
    const Children children_;

private:
    int height_ = 1;
};

class Value_node final : public Where_clause_node {
public:
    explicit Value_node(Variant value) : value_(std::move(value)) {}
    Variant eval(const Attribute_map&) const override { return value_; }

private:
    Variant value_;
};

// This node gives an attribute's value, or the empty value for a feature without it.
class Attribute_node final : public Where_clause_node {
public:
    explicit Attribute_node(std::string_view name) : name_(name) {}
    Variant eval(const Attribute_map& attributes) const override;

private:
    std::string name_;
};

// This node holds a function's name and arguments. No function is known: it gives the empty value.
class Function_call_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map&) const override { return {}; }
};

class Or_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

class And_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

class Not_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

class Is_null_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

// This node's children are the value and its two inclusive bounds.
class Between_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

// This node's children are the value and then the items of the list.
class In_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;
    Variant eval(const Attribute_map& attributes) const override;
};

// This node's children are the value and the pattern.
class Like_node final : public Where_clause_node {
public:
    Like_node(Children children, std::optional<char> escape)
        : Where_clause_node(std::move(children)), escape_(escape) {}
    Variant eval(const Attribute_map& attributes) const override;

private:
    std::optional<char> escape_;
};

enum class Compare_type { equal, less, greater, not_equal, less_or_equal, greater_or_equal };

class Compare_node final : public Where_clause_node {
public:
    Compare_node(Children children, Compare_type comparison)
        : Where_clause_node(std::move(children)), comparison_(comparison) {}
    Variant eval(const Attribute_map& attributes) const override;

private:
    Compare_type comparison_;
};

// This node calculates with two numbers. Of texts a sum is their concatenation, and anything else
// the empty text.
template <class Operation>
class Arithmetic_node final : public Where_clause_node {
public:
    using Where_clause_node::Where_clause_node;

    Variant eval(const Attribute_map& attributes) const override {
        const Variant left = children_[0]->eval(attributes);
        const Variant right = children_[1]->eval(attributes);
        if (const auto* text = left.get_if<std::string>()) {
            constexpr bool is_sum = std::is_same_v<Operation, std::plus<>>;
            return is_sum ? *text + right.value_as_string() : std::string();
        }
        return Operation()(left.value_as_number<double>(), right.value_as_number<double>());
    }
};

using Add_node = Arithmetic_node<std::plus<>>;
using Sub_node = Arithmetic_node<std::minus<>>;
using Mult_node = Arithmetic_node<std::multiplies<>>;
using Divide_node = Arithmetic_node<std::divides<>>;

} // namespace Vorl_runtimecore::Labeling
