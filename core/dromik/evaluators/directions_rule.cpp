/*
 * Turns the text of a condition into a single callable by operator precedence, without keeping a
 * syntax tree. The builder holds two stacks: operands wait as callables, and operators wait until
 * one that binds no more tightly arrives and folds them. Tokens flow from the tokenizer into the
 * builder, and what is left at the end becomes the root that evaluate calls.
 */
#include "core/dromik/evaluators/directions_rule.h"

#include "core/dromik/evaluators/rule_conditions.h"
#include "core/dromik/styles/directions_rule_tokenizer.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// A Rule_builder joins operands by their operators' precedence, as they come.
class Rule_builder {
public:
    using Token = Directions_rule_tokenizer::Token_type;
    using Condition = Directions_rule::Condition;
    using Context = Directions_rule::Context;

    void add_operand(Condition condition) { operands_.push_back(std::move(condition)); }

    // In "A Or B And C", And outranks the waiting Or, so both wait; at the end And joins B and C,
    // then Or joins A to that. Equal operators fold at once, and so group from the left.
    void add_operator(Token token) {
        if (token != Token::open_bracket)
            apply_down_to_(token);
        if (token == Token::close_bracket)
            operators_.pop_back();
        else
            operators_.push_back(token);
    }

    Condition finish() {
        apply_down_to_(Token::close_bracket);
        return pop_();
    }

private:
    Condition pop_() {
        Condition top = std::move(operands_.back());
        operands_.pop_back();
        return top;
    }

    // An opening bracket is weaker than all else, and stays.
    void apply_down_to_(Token weakest) {
        for (; !operators_.empty() && operators_.back() >= weakest; operators_.pop_back()) {
            Condition right = pop_();
            if (operators_.back() == Token::not_operator) {
                add_operand(std::not_fn(std::move(right)));
                continue;
            }
            // A true left side settles Or, and a false one settles And; the right side is then not
            // evaluated.
            const bool decisive = operators_.back() == Token::or_operator;
            add_operand(
                [decisive, left = pop_(), right = std::move(right)](const Context& context) {
                    return left(context) == decisive ? decisive : right(context);
                });
        }
    }

    std::vector<Condition> operands_;
    std::vector<Token> operators_;
};

} // namespace

bool Directions_rule::create(std::string_view text, const References& references) {
    using Token = Rule_builder::Token;
    Rule_builder builder;
    for (Directions_rule_tokenizer tokens(text); tokens.go_next();) {
        const Token type = tokens.get_token_type();
        if (type != Token::fact && type != Token::function_call) {
            builder.add_operator(type);
            continue;
        }
        Condition operand = type == Token::fact
                                ? create_fact_condition(tokens.get_token_data(), references)
                                : create_function_condition(tokens.get_token_data(), references);
        // An empty condition means that the name could not be bound. Clearing the root also drops
        // a rule left by an earlier call.
        if (!operand) {
            root_ = nullptr;
            return false;
        }
        builder.add_operand(std::move(operand));
    }
    root_ = builder.finish();
    return true;
}

} // namespace Vorl_runtimecore::Dromik
