/*
 * Appends JSON text piece by piece to one string, while a state records what may come next. Calls
 * that extend the document test this state first, through require_ or begin_value_, and a misfit
 * throws before the text is touched. Opening a container stacks the state that will hold after its
 * end, and closing it takes that state back, so nesting needs no recursion. The root turns the
 * state from start to accept, the only one in which the text is handed out.
 */
#include "core/common/json_string_writer.h"

#include "core/common/json_exception.h"
#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/common/string_utils.h"

#include <array>
#include <cmath>
#include <limits>
#include <utility>

namespace Vorl_runtimecore::Common {

namespace {

// For each byte, the character behind the backslash of its escape; 0 if it is never escaped.
constexpr std::array<char, 256> written_escapes = [] {
    std::array<char, 256> escapes{};
    for (std::size_t control = 1; control < 0x20; ++control)
        escapes[control] = 'u';
    escapes['\b'] = 'b';
    escapes['\t'] = 't';
    escapes['\n'] = 'n';
    escapes['\f'] = 'f';
    escapes['\r'] = 'r';
    escapes['"'] = '"';
    escapes['\\'] = '\\';
    // Only a candidate: append_quote looks at the preceding character before it uses this entry.
    escapes['/'] = '/';
    return escapes;
}();

void append_double_or_null(double value, int precision, std::string& out) {
    if (std::isfinite(value))
        String_utils::append_double(value, precision, out);
    else
        out += "null";
}

// Skipping the children of the first token takes the parser to the end of that container without
// building a tree. The rest is searched by hand: "{} " passes, "{} x" throws.
void check_inserted_JSON(std::string_view text) {
    JSON_parser parser = JSON_parser::borrowing(text);
    parser.next_token();
    parser.skip_children();
    if (text.find_first_not_of(" \t\n\v\f\r", parser.current_token_end_index()) != text.npos)
        throw JSON_string_writer_invalid_json_input_exception("", Library::common);
}

} // namespace

JSON_string_writer::JSON_string_writer(std::string&& buffer) {
    reset(std::move(buffer));
}

void JSON_string_writer::reset() {
    state_ = State::start;
    resumed_states_.clear();
    json_.clear();
}

void JSON_string_writer::reset(std::string&& buffer) {
    // The exchange surely empties `buffer`, which a plain move does not promise. The old text
    // comes along and is dropped by the reset that follows, so that must come second.
    json_ = std::exchange(buffer, {});
    reset();
}

std::string JSON_string_writer::get_JSON_string() const {
    require_(state_ == State::accept);
    return json_;
}

void JSON_string_writer::move_JSON_to_string(std::string& out) {
    require_(state_ == State::accept);
    // The state stays at accept, so further values are still refused as coming after the root.
    out = std::exchange(json_, {});
}

void JSON_string_writer::start_object() {
    open_('{', State::object_start);
}

void JSON_string_writer::start_array() {
    open_('[', State::array_start);
}

void JSON_string_writer::end_object() {
    // After a field name neither state holds, so an object cannot end with a name that lacks its
    // value.
    require_(state_ == State::object_start || state_ == State::pair_end);
    close_('}');
}

void JSON_string_writer::end_array() {
    require_(state_ == State::array_start || state_ == State::element_end);
    close_(']');
}

// Writes no colon: begin_value_ adds it together with the value. Earlier names are not remembered,
// so a duplicate goes unnoticed.
void JSON_string_writer::add_field_name(std::string_view name) {
    require_(state_ == State::object_start || state_ == State::pair_end);
    if (state_ == State::pair_end)
        json_ += ',';
    append_quote(name, json_);
    state_ = State::field_name_end;
}

void JSON_string_writer::add_string(std::string_view value) {
    begin_value_();
    append_quote(value, json_);
}

void JSON_string_writer::add_double(double value) {
    begin_value_();
    append_number(value, json_);
}

void JSON_string_writer::add_double(double value, int precision) {
    begin_value_();
    append_double_or_null(value, precision, json_);
}

void JSON_string_writer::add_int64(std::int64_t value) {
    begin_value_();
    String_utils::append_int64(value, json_);
}

void JSON_string_writer::add_int32(std::int32_t value) {
    begin_value_();
    String_utils::append_int32(value, json_);
}

void JSON_string_writer::add_bool(bool value) {
    begin_value_();
    json_ += value ? "true" : "false";
}

void JSON_string_writer::add_null() {
    begin_value_();
    json_ += "null";
}

void JSON_string_writer::add_JSON(std::string_view text, bool check) {
    // Comes before the separator and the change of state, so that a rejected text leaves the
    // document as it was.
    if (check)
        check_inserted_JSON(text);
    begin_value_or_root_();
    json_ += text;
}

void JSON_string_writer::add_JSON_value(const JSON_value& value) {
    begin_value_or_root_();
    value.append_as_string(json_);
}

// Copies runs of plain characters whole and stops only at escapes; `copied` is where the pending
// run starts. For "</a" the slash at index 1 flushes "<", adds "\/" and sets `copied` to 2, and
// the "a" follows after the loop.
void JSON_string_writer::append_quote(std::string_view text, std::string& out) {
    out += '"';
    std::size_t copied = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // As a signed char, a byte from 0x80 up would be a negative index into the table.
        const auto byte = static_cast<unsigned char>(text[i]);
        const char escape = written_escapes[byte];
        if (escape == 0 || (escape == '/' && (i == 0 || text[i - 1] != '<')))
            continue;
        out += text.substr(copied, i - copied);
        out += '\\';
        out += escape;
        if (escape == 'u')
            String_utils::append_int_as_hex(byte, 4, out);
        copied = i + 1;
    }
    out += text.substr(copied);
    out += '"';
}

void JSON_string_writer::append_number(double value, std::string& out) {
    append_double_or_null(value, std::numeric_limits<double>::max_digits10, out);
}

// In [1,2] the first value finds array_start and writes no comma; the second finds element_end and
// does. A plain value at start falls to the default, so it cannot become the root.
void JSON_string_writer::begin_value_() {
    switch (state_) {
    case State::element_end:
        json_ += ',';
        break;
    case State::array_start:
        state_ = State::element_end;
        break;
    case State::field_name_end:
        json_ += ':';
        state_ = State::pair_end;
        break;
    default:
        refuse_();
    }
}

void JSON_string_writer::begin_value_or_root_() {
    if (state_ == State::start)
        state_ = State::accept;
    else
        begin_value_();
}

void JSON_string_writer::open_(char bracket, State inside) {
    // Must run before the push, since it sets the state that holds after the new container. For
    // the bracket in {"a":[ it writes the colon and moves to pair_end; that is pushed, and the
    // closing bracket brings it back.
    begin_value_or_root_();
    json_ += bracket;
    resumed_states_.push_back(state_);
    state_ = inside;
}

// Checks nothing itself: the states that its callers require occur only inside a container, so the
// stack is not empty.
void JSON_string_writer::close_(char bracket) {
    json_ += bracket;
    state_ = resumed_states_.back();
    resumed_states_.pop_back();
}

void JSON_string_writer::require_(bool call_fits) const {
    if (!call_fits)
        refuse_();
}

// Picks the exception by the state alone, not by the call that failed. accept leaves the switch
// for the last throw, so no path returns.
void JSON_string_writer::refuse_() const {
    switch (state_) {
    case State::start:
        throw JSON_string_writer_expecting_container_exception("", Library::common);
    case State::object_start:
    case State::pair_end:
        throw JSON_string_writer_expecting_key_or_end_object_exception("", Library::common);
    case State::field_name_end:
        throw JSON_string_writer_expecting_value_exception("", Library::common);
    case State::array_start:
    case State::element_end:
        throw JSON_string_writer_expecting_value_or_end_array_exception("", Library::common);
    case State::accept:
        break;
    }
    throw JSON_string_writer_json_is_complete_exception("", Library::common);
}

} // namespace Vorl_runtimecore::Common
