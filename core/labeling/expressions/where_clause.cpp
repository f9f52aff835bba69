/*
 * Parses the text of a where clause into a tree of nodes and evaluates that tree for a feature.
 * `set_expression` runs a parser that lives for this one call and writes the status and the
 * attribute names straight into the clause through references. Parsing goes from `parse_or` down
 * to `atom`, which returns to the top for parentheses and function arguments. A syntax error
 * travels as an exception up to `parse`, which turns it into a status and a tree that holds for
 * every feature. `eval` then needs just the finished tree, the status and the mode.
 */
#include "core/labeling/expressions/where_clause.h"

#include "core/common/exception.h"
#include "core/labeling/expressions/text_cursor.h"
#include "core/labeling/expressions/where_clause_nodes.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// This parser descends through one clause with a function for each level of binding, the loosest
// first. Each leaves the cursor behind the white space that follows what it has read.
class Where_clause_parser_AST {
public:
    using Node = Where_clause_node::Pointer;
    using Children = Where_clause_node::Children;
    using Status = Where_clause::Parsing_status;

    Where_clause_parser_AST(std::string_view text, Attribute_names& names)
        : cursor_(text), names_(names) {}

    // Without a condition to be had, returns one that always holds.
    Node parse(Status& status) {
        // The names belong to the clause, so those of an earlier text must go even if the new text
        // is empty.
        names_.clear();
        status = Status::empty_expression;
        if (!cursor_.at_end()) {
            try {
                cursor_.skip_space();
                // Success is assumed before the descent starts; a failure overwrites it in the
                // handler below.
                status = Status::success;
                return parse_or();
            } catch (const Parsing_exception& failure) {
                // The code is cast unchecked, so whatever throws this exception during a parse
                // must use the numbers of `Parsing_status`.
                status = static_cast<Status>(failure.code());
            }
        }
        return make<Value_node>(1);
    }

    bool function_seen() const { return function_seen_; }

private:
    // A chain of operators is parsed in a loop, but evaluated and destroyed by recursion.
    static constexpr int max_height = 1000;

    template <class Kind, class... Arguments>
    static Node make(Arguments&&... arguments) {
        // The height is known only once the node exists. As the children were made here too, a
        // refused node is at most 1001 high, which bounds the recursion that destroys it.
        Node node = std::make_unique<Kind>(std::forward<Arguments>(arguments)...);
        if (node->height() > max_height)
            throw Parsing_exception(Status::too_deeply_nested);
        return node;
    }

    template <class... Nodes>
    static Children operands(Nodes&&... nodes) {
        // The nodes are pushed one by one because an initializer list would copy them, and a
        // unique pointer cannot be copied. Named arguments are moved from as well. In
        // `operands(left, parse_and())` that is sound, since `left` is emptied only after
        // `parse_and` has returned.
        Children children;
        (children.push_back(std::move(nodes)), ...);
        return children;
    }

    static Node negated_if(bool negated, Node node) {
        return negated ? make<Not_node>(operands(node)) : std::move(node);
    }

    // Matches whole words only, so that NOTES is a name.
    bool attempt_keyword(std::string_view keyword) {
        const std::string_view rest = cursor_.rest();
        if (!Common::Ascii::starts_with_ignoring_case(rest, keyword))
            return false;
        if (rest.size() > keyword.size()) {
            const char next = rest[keyword.size()];
            // A byte with its high bit set is part of a letter outside ASCII, so a name such as
            // `ORé` is not cut after OR.
            if (Common::Ascii::is_alnum(next) || next == '_' || (next & 0x80) != 0)
                return false;
        }
        // The letters are passed as the text spells them, so `and` and `AND` both match.
        return cursor_.attempt_match(rest.substr(0, keyword.size()));
    }

    // Matches the keyword with or without a NOT before it.
    bool attempt_negatable(std::string_view keyword, bool& negated) {
        // A NOT may belong to a looser operator. In `a NOT IN (1)` it is `parse_like` that reads
        // NOT first and finds no LIKE; the copy puts the cursor back before NOT, so that
        // `parse_in` can read it again. After such a miss `negated` may be true and must not be
        // used.
        const Text_cursor before = cursor_;
        negated = attempt_keyword("NOT");
        if (attempt_keyword(keyword))
            return true;
        cursor_ = before;
        return false;
    }

    Node parse_or() {
        Node left = parse_and();
        // Operators of one level group to the left: `a OR b OR c` becomes (a OR b) OR c. Each
        // further operator makes the tree one higher, which is what `max_height` limits.
        while (attempt_keyword("OR"))
            left = make<Or_node>(operands(left, parse_and()));
        return left;
    }

    Node parse_and() {
        Node left = parse_not();
        while (attempt_keyword("AND"))
            left = make<And_node>(operands(left, parse_not()));
        return left;
    }

    Node parse_not() {
        // NOT binds more loosely than comparisons, so `NOT a = 1` negates the comparison and not
        // `a`.
        const bool negated = attempt_keyword("NOT");
        return negated_if(negated, parse_between());
    }

    Node parse_between() {
        Node value = parse_is();
        bool negated = false;
        if (!attempt_negatable("BETWEEN", negated))
            return value;
        // Bounds are read one level below BETWEEN, where no AND is taken. So in `a BETWEEN 1 AND 5
        // AND b = 2` the first AND separates the bounds, and the second is left for `parse_and`.
        Node low = parse_is();
        if (!attempt_keyword("AND"))
            throw Parsing_exception(Status::missing_and);
        return negated_if(negated, make<Between_node>(operands(value, low, parse_is())));
    }

    Node parse_is() {
        Node value = parse_in();
        if (!attempt_keyword("IS"))
            return value;
        bool negated = false;
        if (!attempt_negatable("NULL", negated))
            throw Parsing_exception(Status::missing_null);
        return negated_if(negated, make<Is_null_node>(operands(value)));
    }

    Node parse_in() {
        Node value = parse_like();
        bool negated = false;
        if (!attempt_negatable("IN", negated))
            return value;
        cursor_.skip_expected("(", Status::missing_open_parenthesis);
        // The value must be child 0, because `In_node` compares it with all children after it.
        // Items are atoms: a sum such as `b + 1` needs parentheses of its own, or the `+` is met
        // where a comma or the closing parenthesis must stand.
        Children children = operands(value);
        do
            children.push_back(atom());
        while (cursor_.attempt_match(","));
        cursor_.skip_expected(")", Status::missing_close_parenthesis);
        return negated_if(negated, make<In_node>(std::move(children)));
    }

    Node parse_like() {
        Node value = parse_compare();
        bool negated = false;
        if (!attempt_negatable("LIKE", negated))
            return value;
        Node pattern = atom();
        const std::optional<char> escape = parse_escape();
        return negated_if(negated, make<Like_node>(operands(value, pattern), escape));
    }

    std::optional<char> parse_escape() {
        if (!attempt_keyword("ESCAPE"))
            return std::nullopt;
        cursor_.skip_expected("'", Status::missing_escape_quote);
        if (cursor_.at_end())
            throw Parsing_exception(Status::unexpected_end);
        // The check above makes sure that there is a byte to take. Just one is taken, so an escape
        // character outside ASCII fails at the closing quote.
        const char escape = cursor_.take(1).front();
        cursor_.skip_expected("'", Status::missing_escape_quote);
        return escape;
    }

    std::optional<Compare_type> attempt_comparison() {
        using enum Compare_type;
        // The order matters: if `>` came before `>=`, then `a >= 1` would leave the `=` to the
        // right operand.
        static constexpr std::pair<std::string_view, Compare_type> longest_first[] = {
            {">=", greater_or_equal},
            {"<=", less_or_equal},
            {"<>", not_equal},
            {"!=", not_equal},
            {"=", equal},
            {"<", less},
            {">", greater}};
        for (const auto& [symbol, comparison] : longest_first) {
            if (cursor_.attempt_match(symbol))
                return comparison;
        }
        return std::nullopt;
    }

    Node parse_compare() {
        // A chain compares results: `a < b < c` compares the outcome of `a < b` with `c`.
        Node left = parse_add_or_minus();
        while (const auto comparison = attempt_comparison())
            left = make<Compare_node>(operands(left, parse_add_or_minus()), *comparison);
        return left;
    }

    Node parse_add_or_minus() {
        // Plus and minus share one loop so that they group strictly from the left: 7 - 2 + 1 is 6,
        // not 4.
        for (Node left = parse_mult_or_divide();;) {
            if (cursor_.attempt_match("+"))
                left = make<Add_node>(operands(left, parse_mult_or_divide()));
            else if (cursor_.attempt_match("-"))
                left = make<Sub_node>(operands(left, parse_mult_or_divide()));
            else
                return left;
        }
    }

    Node parse_mult_or_divide() {
        for (Node left = atom();;) {
            if (cursor_.attempt_match("*"))
                left = make<Mult_node>(operands(left, atom()));
            else if (cursor_.attempt_match("/"))
                left = make<Divide_node>(operands(left, atom()));
            else
                return left;
        }
    }

    // All recursion passes through here.
    Node atom() {
        // Open parentheses nest calls before any node exists, so `max_height` cannot limit them
        // and this counter must. It goes down again after each operand, so operands side by side
        // do not add up. After an exception it stays raised, which is harmless because the whole
        // parse ends.
        if (nesting_++ > Text_cursor::max_nesting)
            throw Parsing_exception(Status::too_deeply_nested);
        Node node = parse_operand();
        --nesting_;
        cursor_.skip_space();
        return node;
    }

    Node parse_operand() {
        if (cursor_.at_end())
            throw Parsing_exception(Status::unexpected_end);
        if (cursor_.next_char_is('['))
            return parse_attribute("]");
        if (cursor_.next_char_is('"'))
            return parse_attribute("\"");
        if (cursor_.next_char_is('\''))
            return parse_string();
        if (cursor_.at_digit())
            return make<Value_node>(cursor_.get_number());
        // A sign is arithmetic with 0, and binds more tightly than any operator: `-2 * 3` is (0 -
        // 2) * 3. As the 0 is the first operand, a text behind the sign is taken as a number, so
        // `-'3'` gives -3.
        if (cursor_.attempt_match("-"))
            return make<Sub_node>(operands(make<Value_node>(0), atom()));
        if (cursor_.attempt_match("+"))
            return make<Add_node>(operands(make<Value_node>(0), atom()));
        if (cursor_.attempt_match("(")) {
            Node inner = parse_or();
            cursor_.skip_expected(")", Status::missing_close_parenthesis);
            return inner;
        }
        // What begins in no other way is a name, and the parenthesis behind it tells a function
        // from an attribute.
        const std::string_view name = parse_attribute_identifier();
        return cursor_.attempt_match("(") ? parse_function(name) : attribute(name);
    }

    Node attribute(std::string_view name) {
        names_.emplace(name);
        return make<Attribute_node>(name);
    }

    // Spaces just inside the delimiters are dropped, so `[ Name ]` means `Name`.
    Node parse_attribute(std::string_view closing) {
        cursor_.take(1);
        const std::string_view name = Common::Ascii::trim(cursor_.get_until(closing.front()));
        cursor_.skip_expected(closing, Status::unexpected_end);
        return attribute(name);
    }

    // A doubled quote stands for one.
    Node parse_string() {
        cursor_.take(1);
        std::string text(cursor_.get_until('\''));
        // For `'it''s'` the first piece is `it`; the pair of quotes then adds one quote, and the
        // next piece adds `s`. A single quote ends the loop and is taken as the closing one.
        while (cursor_.rest().starts_with("''")) {
            text += cursor_.take(2).front();
            text += cursor_.get_until('\'');
        }
        cursor_.skip_expected("'", Status::unterminated_string);
        return make<Value_node>(std::move(text));
    }

    std::string_view parse_attribute_identifier() {
        // A dot is no delimiter, so `roads.name` is one name.
        constexpr std::string_view delimiters = "<>[]+-()*/=!,\" \t\n\v\f\r";
        const std::string_view name = cursor_.take(cursor_.rest().find_first_of(delimiters));
        cursor_.skip_space();
        return name;
    }

    // Starts behind the opening parenthesis.
    Node parse_function(std::string_view name) {
        function_seen_ = true;
        // The function's name becomes child 0 and the arguments follow. Its node is made directly
        // and not by `attribute`, which keeps the name out of the clause's attribute names.
        Children children = operands(make<Attribute_node>(name));
        if (!cursor_.next_char_is(')')) {
            do
                children.push_back(parse_or());
            while (cursor_.attempt_match(","));
        }
        cursor_.skip_expected(")", Status::missing_open_parenthesis);
        return make<Function_call_node>(std::move(children));
    }

    Text_cursor cursor_;
    Attribute_names& names_;
    int nesting_ = 0;
    bool function_seen_ = false;
};

} // namespace

void Where_clause::set_expression(std::string_view text) {
    Where_clause_parser_AST parser(text, attribute_names_);
    root_ = parser.parse(status_);
    // The parser knows whether there was a function only after `parse` has run, so this must come
    // second.
    evaluation_mode_ =
        parser.function_seen() ? Evaluation_mode::has_function_call : Evaluation_mode::evaluable;
}

bool Where_clause::eval(const Attribute_map& attributes) const {
    // The mode may report a function even after a failed parse. The status is tested too, so that
    // a failed clause holds for every feature instead of throwing.
    if (status_ == Parsing_status::success &&
        evaluation_mode_ == Evaluation_mode::has_function_call)
        throw Common::Not_implemented_exception("Functions in where clause evaluation",
                                                Common::Library::labeling);
    return !root_ || root_->eval(attributes).value_as_bool();
}

} // namespace Vorl_runtimecore::Labeling
