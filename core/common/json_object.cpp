/*
 * Builds a JSON tree from parser tokens, gives typed access to its nodes and writes it back as
 * compact text. The constructors lead through `read_container` to `read_tree`, which makes
 * children with `node_of_token` and stores them through `put_pair` and `put_element`. The typed
 * getters look a node up and leave checks and conversions to the shared `node_as_` helpers, while
 * text goes through `write_tree`. Reading and writing keep their own stacks of open containers and
 * destruction uses a list per thread, so depth costs heap memory, not call stack. Stored children
 * are never null pointers, and the code dereferences them without asking.
 */
#include "core/common/json_object.h"

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "core/common/json_string_writer.h"
#include "core/common/string_utils.h"

#include <limits>
#include <variant>

namespace Vorl_runtimecore::Common {

namespace {

// The caller names the exception type. The condition is evaluated before the call, so code that
// depends on it must stand in a later statement or behind `&&` within the condition.
template <class Failure>
void require_or_throw(bool condition) {
    if (!condition)
        throw Failure("", Library::common);
}

// Works because the kinds are single bits. Null is 0 and matches no mask, so it has to be tested
// with `==`.
bool is_container_node(const JSON_value& node) {
    return node.get_value_type() & (JSON_value::value_object | JSON_value::value_array);
}

// Lets go of a dying container's child. Left to the shared pointers, destructors would nest as deep
// as the tree and overflow the stack; so only the outermost call on a thread destroys containers,
// and the calls that this causes hand it theirs.
void release_child_node(std::shared_ptr<JSON_value>& child) noexcept {
    // Set while an outermost call is at work on this thread. It points to that call's local
    // `pending`, so it must be cleared before the call returns.
    thread_local std::vector<std::shared_ptr<JSON_value>>* handed_over = nullptr;
    // A leaf has no children, so it can stay where it is and die with its container without
    // nesting.
    if (!is_container_node(*child))
        return;
    if (handed_over) {
        handed_over->push_back(std::move(child));
        return;
    }
    std::vector<std::shared_ptr<JSON_value>> pending;
    handed_over = &pending;
    // If this was the last owner, the child's destructor runs now and its own containers land in
    // `pending`. If another tree still holds the child, only the count drops and nothing is added.
    child.reset();
    while (!pending.empty()) {
        // Moved out before the pop, so that the destructor runs at the end of this pass, when
        // `pending` is no longer being changed. That destructor may push further containers onto
        // it. For `[[[]]]` the outermost call resets the middle array, which hands over the
        // innermost, and this loop destroys that one.
        const std::shared_ptr<JSON_value> dying = std::move(pending.back());
        pending.pop_back();
    }
    handed_over = nullptr;
}

// The node of the parser's current token; a container is still empty.
std::shared_ptr<JSON_value> node_of_token(const JSON_parser& parser) {
    // The static type of each value picks the JSON_number constructor, and with it the type the
    // node keeps. Strings are copied, so the tree does not depend on the parser's text afterwards.
    switch (parser.current_token()) {
    case JSON_token::start_object:
        return std::make_shared<JSON_object>();
    case JSON_token::start_array:
        return std::make_shared<JSON_array>();
    case JSON_token::value_string:
        return std::make_shared<JSON_string>(parser.current_string());
    case JSON_token::value_double:
        return std::make_shared<JSON_number>(parser.current_double_value());
    case JSON_token::value_int32:
        return std::make_shared<JSON_number>(parser.current_int32_value());
    case JSON_token::value_int64:
        return std::make_shared<JSON_number>(parser.current_int64_value());
    case JSON_token::value_true:
        return std::make_shared<JSON_bool>(true);
    case JSON_token::value_false:
        return std::make_shared<JSON_bool>(false);
    default:
        return std::make_shared<JSON_null>();
    }
}

// These add the parser's next child to an object or array and return it, or null at its end.
JSON_value* read_child_node(JSON_parser& parser, JSON_object& object) {
    if (parser.next_token() == JSON_token::end_object)
        return nullptr;
    std::string name = parser.current_string();
    parser.next_token();
    std::shared_ptr<JSON_value> node = node_of_token(parser);
    JSON_value* const child = node.get();
    // A repeated name replaces the earlier value and may destroy it. That value has been read to
    // its end by then, so no pointer on the stack of `read_tree` leads into it.
    object.put_pair(std::move(name), std::move(node));
    return child;
}

JSON_value* read_child_node(JSON_parser& parser, JSON_array& array) {
    if (parser.next_token() == JSON_token::end_array)
        return nullptr;
    std::shared_ptr<JSON_value> node = node_of_token(parser);
    JSON_value* const child = node.get();
    // The index equals the size, so this appends. The raw pointer stays good because the array now
    // owns the node.
    array.put_element(array.size(), std::move(node));
    return child;
}

// Fills the container `root`, on whose opening bracket the parser stands. A node takes about a
// hundred bytes, however short its text. A stream of features makes many trees, each of which may
// go before the next one comes, so this counts for each tree.
void read_tree(JSON_parser& parser, JSON_value& root) {
    // 536,870,912 / 100, rounded down, is 5,368,709.
    constexpr std::size_t most_nodes = JSON_iterator::most_kept / 100;
    std::size_t nodes = 0;
    // The path from the root to the container being filled. The pointers survive growth of the
    // parents, since rehashing or reallocating moves the shared pointers and not the nodes they
    // own.
    std::vector<JSON_value*> open;
    open.reserve(20);
    open.push_back(&root);
    while (!open.empty()) {
        JSON_value& parent = *open.back();
        JSON_value* const child = parent.get_value_type() == JSON_value::value_object
                                      ? read_child_node(parser, static_cast<JSON_object&>(parent))
                                      : read_child_node(parser, static_cast<JSON_array&>(parent));
        if (!child)
            open.pop_back();
        else if (is_container_node(*child))
            open.push_back(child);
        // Counts passes, and finding a closing bracket is one too: `[1,[2]]` takes five, three for
        // the children and two for the ends.
        if (++nodes > most_nodes) [[unlikely]]
            JSON_iterator::refuse_size();
    }
}

// Runs inside the constructors of the root. Its member container is already built there, and the
// virtual `get_value_type` already answers for the final class. If reading throws, the root's
// destructor does not run, but its members still release the children read so far.
template <class Wrong_start>
void read_container(JSON_parser& parser, JSON_value& root) {
    // A fresh parser has no token yet. One that already stands on a token is not moved, so a
    // container in the middle of a document can be read as well.
    if (parser.current_token() == JSON_token::none)
        parser.next_token();
    const bool is_object = root.get_value_type() == JSON_value::value_object;
    require_or_throw<Wrong_start>(parser.current_token() ==
                                  (is_object ? JSON_token::start_object : JSON_token::start_array));
    read_tree(parser, root);
}

template <class Wrong_start, class Input>
void read_document(Input& input, JSON_value& root) {
    JSON_parser parser = JSON_parser::borrowing(input);
    read_container<Wrong_start>(parser, root);
}

// These write what stands before the next child of an object or array and return the child; at the
// end they write the closing bracket and return null.
const JSON_value* write_up_to_child(JSON_object::Iterator& members, std::string& out) {
    // `next` has to come first, as `is_first` throws before it.
    if (!members.next()) {
        out += '}';
        return nullptr;
    }
    if (!members.is_first())
        out += ',';
    JSON_string_writer::append_quote(members.get_current_key(), out);
    out += ':';
    return members.get_current_value().get();
}

const JSON_value* write_up_to_child(JSON_array::Iterator& elements, std::string& out) {
    if (!elements.next()) {
        out += ']';
        return nullptr;
    }
    if (!elements.is_first())
        out += ',';
    return elements.get_current_value().get();
}

// Each pass handles one node and then asks the innermost open container for the next. For
// `{"a":[1]}` it writes `{`, `"a":`, `[`, `1`, `]` and `}`; the null that comes with a closing
// bracket pops that container on the following pass. A root that is a leaf is written at once, and
// the loop ends because nothing is open.
void write_tree(const JSON_value& root, std::string& out) {
    std::vector<std::variant<JSON_object::Iterator, JSON_array::Iterator>> open;
    open.reserve(20);
    const JSON_value* node = &root;
    for (;;) {
        if (!node) {
            open.pop_back();
        } else if (const auto type = node->get_value_type(); type == JSON_value::value_object) {
            out += '{';
            open.emplace_back(static_cast<const JSON_object*>(node)->get_iterator());
        } else if (type == JSON_value::value_array) {
            out += '[';
            open.emplace_back(static_cast<const JSON_array*>(node)->get_iterator());
        } else {
            // Only leaves get here. The containers' own `append_as_string` calls `write_tree`, so
            // sending them this way would bring the recursion back.
            node->append_as_string(out);
        }
        if (open.empty())
            return;
        node = std::visit([&](auto& at) { return write_up_to_child(at, out); }, open.back());
    }
}

std::string text_of_tree(const JSON_value& root) {
    std::string text;
    text.reserve(100);
    write_tree(root, text);
    return text;
}

bool is_number_node(const JSON_value& node) {
    return node.get_value_type() &
           (JSON_value::value_int32 | JSON_value::value_int64 | JSON_value::value_double);
}

// The reference points into the node and is good only as long as the node lives. A caller who
// keeps the text beyond that must copy it.
template <class Wrong_kind>
const std::string& node_as_string(const JSON_value& node) {
    require_or_throw<Wrong_kind>(node.get_value_type() == JSON_value::value_string);
    return static_cast<const JSON_string&>(node).get_string();
}

// The number that a string node spells from its first to its last character.
template <class Failure, class Number>
Number node_as_spelled_number(const JSON_value& node,
                              std::size_t (*convert)(std::string_view, Number&)) {
    const std::string& text = node_as_string<Failure>(node);
    Number number = 0;
    // The converter's result must match the length: for "12px" a result of 2 is not 4, so this
    // throws. The empty text is refused first, because a result of 0 would match its length and
    // pass as the number 0. A node that is no string fails with the same exception one step
    // earlier.
    require_or_throw<Failure>(!text.empty() && convert(text, number) == text.size());
    return number;
}

// For a number node the stored type decides, while a string is judged by its text. So an int64
// node holding 5 throws here, but the string "5" is converted.
std::int32_t node_as_int32(const JSON_value& node) {
    if (is_number_node(node))
        return static_cast<const JSON_number&>(node).get_int32();
    return node_as_spelled_number<JSON_object_expecting_value_int32_exception, std::int32_t>(
        node, String_utils::str_to_int32);
}

std::int64_t node_as_int64(const JSON_value& node) {
    if (is_number_node(node))
        return static_cast<const JSON_number&>(node).get_int64();
    return node_as_spelled_number<JSON_object_expecting_integer_type_exception, std::int64_t>(
        node, String_utils::str_to_int64);
}

double node_as_double(const JSON_value& node) {
    if (is_number_node(node))
        return static_cast<const JSON_number&>(node).get_double();
    // Only the double getter takes null, as the integer types have no value to stand for it.
    if (node.get_value_type() == JSON_value::value_null)
        return std::numeric_limits<double>::quiet_NaN();
    return node_as_spelled_number<JSON_object_expecting_number_type_exception, double>(
        node, String_utils::str_to_double);
}

bool node_as_bool(const JSON_value& node) {
    require_or_throw<JSON_object_expecting_value_bool_exception>(node.get_value_type() ==
                                                                 JSON_value::value_bool);
    return static_cast<const JSON_bool&>(node).get_bool();
}

// `type` must be the kind that belongs to `Container`, since the cast relies on that comparison
// alone. The result shares the node with the tree, so changes made through it show there; changes
// to the empty container given for null do not.
template <class Container, class Wrong_kind>
std::shared_ptr<Container> node_as_container(const std::shared_ptr<JSON_value>& node,
                                             JSON_value::Value_type type) {
    if (node->get_value_type() == JSON_value::value_null)
        return std::make_shared<Container>();
    require_or_throw<Wrong_kind>(node->get_value_type() == type);
    return std::static_pointer_cast<Container>(node);
}

} // namespace

void JSON_null::append_as_string(std::string& out) const {
    out += "null";
}

void JSON_bool::append_as_string(std::string& out) const {
    out += value_ ? "true" : "false";
}

void JSON_string::append_as_string(std::string& out) const {
    JSON_string_writer::append_quote(value_, out);
}

void JSON_number::append_as_string(std::string& out) const {
    // `type_` tells which union member is live. Both integer types are kept in `integer_`.
    if (type_ == value_double)
        JSON_string_writer::append_number(double_, out);
    else
        String_utils::append_int64(integer_, out);
}

// Tests the type and not the range. The cast loses nothing, because a `value_int32` node was made
// from an int32.
std::int32_t JSON_number::get_int32() const {
    require_or_throw<JSON_object_expecting_value_int32_exception>(type_ == value_int32);
    return static_cast<std::int32_t>(integer_);
}

std::int64_t JSON_number::get_int64() const {
    require_or_throw<JSON_object_expecting_integer_type_exception>(type_ != value_double);
    return integer_;
}

// Large int64 values are rounded: 9007199254740993 becomes 9007199254740992, as a double holds 53
// significant bits.
double JSON_number::get_double() const noexcept {
    return type_ == value_double ? double_ : static_cast<double>(integer_);
}

bool JSON_object::Iterator::next() noexcept {
    // The first call only marks the start, since `current_` already stands on the first member.
    // Later calls step forward, and at the end the iterator stays put. With two members the calls
    // give true, true, false, and false from then on.
    if (std::exchange(started_, true) && current_ != pairs_->end())
        ++current_;
    return current_ != pairs_->end();
}

const std::string& JSON_object::Iterator::get_current_key() const {
    require_or_throw<JSON_object_iterator_is_finished_exception>(!is_last());
    return current_->first;
}

const std::shared_ptr<JSON_value>& JSON_object::Iterator::get_current_value() const {
    require_or_throw<JSON_object_iterator_is_finished_exception>(!is_last());
    return current_->second;
}

bool JSON_object::Iterator::is_first() const {
    // In an empty object the beginning is also the end, so without the first test it would claim
    // to stand on a first member. `is_last` also throws here if `next` has not been called.
    return !is_last() && current_ == pairs_->begin();
}

bool JSON_object::Iterator::is_last() const {
    require_or_throw<JSON_object_iterator_not_started_exception>(started_);
    return current_ == pairs_->end();
}

JSON_object::JSON_object(std::string_view text) {
    read_document<JSON_parser_invalid_token_exception>(text, *this);
}

JSON_object::JSON_object(std::istream& in) {
    read_document<JSON_parser_invalid_token_exception>(in, *this);
}

JSON_object::JSON_object(JSON_parser& parser) {
    read_container<JSON_object_expecting_start_object_exception>(parser, *this);
}

// Runs before `pairs_` is destroyed, so containers are taken out of it or reset first, and what is
// left to the map is leaves and null pointers.
JSON_object::~JSON_object() {
    for (auto& [name, value] : pairs_)
        release_child_node(value);
}

void JSON_object::append_as_string(std::string& out) const {
    write_tree(*this, out);
}

void JSON_object::to_JSON_string(std::string& out) const {
    // The text is built apart and then assigned, so `out` keeps its old contents if writing
    // throws.
    out = text_of_tree(*this);
}

const std::shared_ptr<JSON_value>& JSON_object::get_JSON_value(std::string_view name) const {
    // The hash and comparison are transparent, so the lookup needs no temporary string. The
    // reference returned below survives insertions of other members, but not the removal of this
    // one.
    const auto pair = pairs_.find(name);
    require_or_throw<JSON_object_key_not_found_exception>(pair != pairs_.end());
    return pair->second;
}

std::shared_ptr<JSON_object> JSON_object::get_JSON_object(std::string_view name) const {
    return node_as_container<JSON_object, JSON_object_expecting_value_object_exception>(
        get_JSON_value(name), value_object);
}

std::shared_ptr<JSON_array> JSON_object::get_JSON_array(std::string_view name) const {
    return node_as_container<JSON_array, JSON_object_expecting_value_array_exception>(
        get_JSON_value(name), value_array);
}

std::int32_t JSON_object::get_int32(std::string_view name) const {
    return node_as_int32(*get_JSON_value(name));
}

std::int64_t JSON_object::get_int64(std::string_view name) const {
    return node_as_int64(*get_JSON_value(name));
}

double JSON_object::get_double(std::string_view name) const {
    return node_as_double(*get_JSON_value(name));
}

const std::string& JSON_object::get_string(std::string_view name) const {
    return node_as_string<JSON_object_expecting_value_string_exception>(*get_JSON_value(name));
}

bool JSON_object::get_bool(std::string_view name) const {
    return node_as_bool(*get_JSON_value(name));
}

// Turning null into a removal keeps null pointers out of the map. Removing a name that is not
// there does nothing, unlike a null given to `JSON_array::put_element`, which throws past the end.
void JSON_object::put_pair(std::string name, std::shared_ptr<JSON_value> value) {
    if (value)
        pairs_.insert_or_assign(std::move(name), std::move(value));
    else
        pairs_.erase(name);
}

void JSON_object::put_pair_int32(std::string name, std::int32_t value) {
    put_pair(std::move(name), std::make_shared<JSON_number>(value));
}

// The node stays an int64 however small the value, so `get_int32` refuses a 5 stored this way.
// Once written out and parsed again, the same 5 is an int32.
void JSON_object::put_pair_int64(std::string name, std::int64_t value) {
    put_pair(std::move(name), std::make_shared<JSON_number>(value));
}

void JSON_object::put_pair_double(std::string name, double value) {
    put_pair(std::move(name), std::make_shared<JSON_number>(value));
}

void JSON_object::put_pair_string(std::string name, std::string value) {
    put_pair(std::move(name), std::make_shared<JSON_string>(std::move(value)));
}

void JSON_object::put_pair_bool(std::string name, bool value) {
    put_pair(std::move(name), std::make_shared<JSON_bool>(value));
}

std::shared_ptr<JSON_value> JSON_object::remove_pair(std::string_view name) {
    const auto pair = pairs_.find(name);
    if (pair == pairs_.end())
        return nullptr;
    // `extract` unlinks the entry without destroying it, and the pointer is moved out before the
    // temporary handle goes, so the value lives on with the caller.
    return std::move(pairs_.extract(pair).mapped());
}

bool JSON_array::Iterator::next() noexcept {
    // As in an object, the first call does not step. The position is an index, and it stops at the
    // size.
    if (std::exchange(started_, true) && current_ < elements_->size())
        ++current_;
    return current_ < elements_->size();
}

const std::shared_ptr<JSON_value>& JSON_array::Iterator::get_current_value() const {
    require_or_throw<JSON_object_iterator_is_finished_exception>(!is_last());
    return (*elements_)[current_];
}

bool JSON_array::Iterator::is_first() const {
    return !is_last() && current_ == 0;
}

bool JSON_array::Iterator::is_last() const {
    require_or_throw<JSON_object_iterator_not_started_exception>(started_);
    return current_ >= elements_->size();
}

JSON_array::JSON_array(std::string_view text) {
    read_document<JSON_object_expecting_start_array_exception>(text, *this);
}

JSON_array::JSON_array(std::istream& in) {
    read_document<JSON_object_expecting_start_array_exception>(in, *this);
}

JSON_array::JSON_array(JSON_parser& parser) {
    read_container<JSON_object_expecting_start_array_exception>(parser, *this);
}

JSON_array::~JSON_array() {
    for (std::shared_ptr<JSON_value>& element : elements_)
        release_child_node(element);
}

void JSON_array::append_as_string(std::string& out) const {
    write_tree(*this, out);
}

void JSON_array::to_JSON_string(std::string& out) const {
    out = text_of_tree(*this);
}

// The reference is to a slot of the vector. Adding or removing elements can invalidate it or leave
// it on another element, so copy the pointer to keep the node.
const std::shared_ptr<JSON_value>& JSON_array::get_JSON_value(std::size_t index) const {
    require_or_throw<JSON_object_index_out_of_range_exception>(index < elements_.size());
    return elements_[index];
}

std::int32_t JSON_array::get_int32(std::size_t index) const {
    return node_as_int32(*get_JSON_value(index));
}

std::int64_t JSON_array::get_int64(std::size_t index) const {
    return node_as_int64(*get_JSON_value(index));
}

double JSON_array::get_double(std::size_t index) const {
    return node_as_double(*get_JSON_value(index));
}

const std::string& JSON_array::get_string(std::size_t index) const {
    return node_as_string<JSON_object_expecting_value_string_exception>(*get_JSON_value(index));
}

bool JSON_array::get_bool(std::size_t index) const {
    return node_as_bool(*get_JSON_value(index));
}

void JSON_array::put_element(std::size_t index, std::shared_ptr<JSON_value> value) {
    if (!value) {
        remove_element(index);
    } else if (index < elements_.size()) {
        elements_[index] = std::move(value);
    } else {
        if (index > elements_.size())
            elements_.resize(index, std::make_shared<JSON_null>());
        elements_.push_back(std::move(value));
    }
}

void JSON_array::put_element_int32(std::size_t index, std::int32_t value) {
    put_element(index, std::make_shared<JSON_number>(value));
}

void JSON_array::put_element_int64(std::size_t index, std::int64_t value) {
    put_element(index, std::make_shared<JSON_number>(value));
}

void JSON_array::put_element_double(std::size_t index, double value) {
    put_element(index, std::make_shared<JSON_number>(value));
}

void JSON_array::put_element_string(std::size_t index, std::string value) {
    put_element(index, std::make_shared<JSON_string>(std::move(value)));
}

void JSON_array::put_element_bool(std::size_t index, bool value) {
    put_element(index, std::make_shared<JSON_bool>(value));
}

std::shared_ptr<JSON_value> JSON_array::remove_element(std::size_t index) {
    // Copies the pointer, so the element outlives the erasure, and checks the index before the
    // iterator arithmetic below.
    std::shared_ptr<JSON_value> element = get_JSON_value(index);
    elements_.erase(elements_.begin() + static_cast<std::ptrdiff_t>(index));
    return element;
}

std::shared_ptr<JSON_object> JSON_parser::current_JSON_object() {
    // The constructor would accept a parser that has not begun and move it to the root. This check
    // refuses that case, and it reports a wrong token with the parser's own exception. Afterwards
    // the parser stands on the object's end token.
    require_or_throw<JSON_parser_invalid_token_exception>(current_token() ==
                                                          JSON_token::start_object);
    return std::make_shared<JSON_object>(*this);
}

std::shared_ptr<JSON_array> JSON_parser::current_JSON_array() {
    require_or_throw<JSON_parser_invalid_token_exception>(current_token() ==
                                                          JSON_token::start_array);
    return std::make_shared<JSON_array>(*this);
}

} // namespace Vorl_runtimecore::Common
