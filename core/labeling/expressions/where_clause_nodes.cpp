/*
 * Evaluates the tree of a where clause for one feature. Each node asks its children afresh and
 * stores nothing, so one tree serves many features. Equality, order, BETWEEN and IN all rest on
 * `order_of_operands`, while the logical nodes read their operands as bools.
 */
#include "core/labeling/expressions/where_clause_nodes.h"

#include "core/labeling/expressions/like_matcher.h"

#include <algorithm>
#include <compare>

namespace Vorl_runtimecore::Labeling {

namespace {

// Unordered if either is NaN.
std::partial_ordering order_of_operands(const Variant& left, const Variant& right) {
    // The left operand alone decides: the text '10' comes before '9', byte by byte, but the number
    // 10 is greater than the text '9'.
    if (const auto* text = left.get_if<std::string>())
        return *text <=> right.value_as_string();
    return left.value_as_number<double>() <=> right.value_as_number<double>();
}

} // namespace

Where_clause_node::Where_clause_node(Children children) : children_(std::move(children)) {
    // A node is one higher than its highest child: over children of heights 1 and 3 it has 4.
    for (const Pointer& child : children_)
        height_ = std::max(height_, child->height() + 1);
}

Variant Attribute_node::eval(const Attribute_map& attributes) const {
    const auto found = attributes.find(name_);
    // The empty value, unlike an empty text, is what `Is_null_node` recognizes.
    return found == attributes.end() ? Variant() : found->second;
}

Variant Or_node::eval(const Attribute_map& attributes) const {
    // The right side is not evaluated once the left one holds, so a text there that is no number
    // does not throw.
    return children_[0]->eval(attributes).value_as_bool() ||
           children_[1]->eval(attributes).value_as_bool();
}

Variant And_node::eval(const Attribute_map& attributes) const {
    return children_[0]->eval(attributes).value_as_bool() &&
           children_[1]->eval(attributes).value_as_bool();
}

Variant Not_node::eval(const Attribute_map& attributes) const {
    return !children_[0]->eval(attributes).value_as_bool();
}

Variant Is_null_node::eval(const Attribute_map& attributes) const {
    const Variant::Type type = children_[0]->eval(attributes).type();
    return type == Variant::Type::empty || type == Variant::Type::null;
}

Variant Between_node::eval(const Attribute_map& attributes) const {
    const Variant value = children_[0]->eval(attributes);
    // The value is the left operand for both bounds, so its type rules both comparisons. If the
    // low bound exceeds the high one, nothing matches.
    const auto to_low = order_of_operands(value, children_[1]->eval(attributes));
    const auto to_high = order_of_operands(value, children_[2]->eval(attributes));
    return std::is_gteq(to_low) && std::is_lteq(to_high);
}

Variant In_node::eval(const Attribute_map& attributes) const {
    const Variant value = children_[0]->eval(attributes);
    // The search starts behind the value itself and stops at the first equal item.
    return std::any_of(children_.begin() + 1, children_.end(), [&](const Pointer& item) {
        return std::is_eq(order_of_operands(value, item->eval(attributes)));
    });
}

Variant Like_node::eval(const Attribute_map& attributes) const {
    const std::string pattern = children_[1]->eval(attributes).value_as_string();
    return attempt_like_match(pattern, children_[0]->eval(attributes).value_as_string(), escape_);
}

Variant Compare_node::eval(const Attribute_map& attributes) const {
    const Variant left = children_[0]->eval(attributes);
    const auto order = order_of_operands(left, children_[1]->eval(attributes));
    switch (comparison_) {
    case Compare_type::equal:
        return std::is_eq(order);
    case Compare_type::less:
        return std::is_lt(order);
    case Compare_type::greater:
        return std::is_gt(order);
    case Compare_type::not_equal:
        // With NaN the order is unordered, and this is the one comparison that then holds.
        return std::is_neq(order);
    case Compare_type::less_or_equal:
        return std::is_lteq(order);
    case Compare_type::greater_or_equal:
        break;
    }
    return std::is_gteq(order);
}

} // namespace Vorl_runtimecore::Labeling
