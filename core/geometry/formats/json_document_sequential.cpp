/*
 * Replays a JSON tree in memory as a stream of tokens. A stack holds one iterator for each open
 * object or array, and the innermost one decides what comes next. Entering a value remembers its
 * node, from which the accessors read; they check the current token first, because it tells which
 * type the node has.
 */
#include "core/geometry/formats/json_document_sequential.h"

#include "core/common/json_exception.h"

namespace Vorl_runtimecore::Geometry {

using Common::JSON_token;
using Common::JSON_value;

// The old token must stay in place while advance_ runs, which reads it to tell a name from a
// value.
JSON_token JSON_document_sequential::next_token() {
    return token_ = advance_();
}

JSON_token JSON_document_sequential::advance_() {
    if (!started_) {
        // The value types are bit flags, so one mask tests for both kinds of container.
        if (!(value_->get_value_type() & (JSON_value::value_object | JSON_value::value_array)))
            throw Common::JSON_parser_invalid_json_start_exception("", Common::Library::geometry);
        started_ = true;
        return enter_(*value_);
    }
    // The root has been closed; further calls keep giving none.
    if (open_containers_.empty())
        return JSON_token::none;
    if (Elements* elements = std::get_if<Elements>(&open_containers_.back()))
        return elements->next() ? enter_(*elements->get_current_value()) : leave_();
    Members& members = std::get<Members>(open_containers_.back());
    // After a name comes its value. After anything else, the end of a nested container included,
    // comes the next member or the end of this object.
    if (token_ == JSON_token::field_name)
        return enter_(*members.get_current_value());
    return members.next() ? JSON_token::field_name : leave_();
}

JSON_token JSON_document_sequential::enter_(const JSON_value& value) {
    value_ = &value;
    switch (value.get_value_type()) {
    case JSON_value::value_object:
        // The iterator stands before the first member, so an empty object ends at the next call.
        open_containers_.push_back(static_cast<const Common::JSON_object&>(value).get_iterator());
        return JSON_token::start_object;
    case JSON_value::value_array:
        open_containers_.push_back(static_cast<const Common::JSON_array&>(value).get_iterator());
        return JSON_token::start_array;
    case JSON_value::value_string:
        return JSON_token::value_string;
    case JSON_value::value_bool:
        return static_cast<const Common::JSON_bool&>(value).get_bool() ? JSON_token::value_true
                                                                       : JSON_token::value_false;
    case JSON_value::value_int32:
        return JSON_token::value_int32;
    case JSON_value::value_int64:
        return JSON_token::value_int64;
    case JSON_value::value_double:
        return JSON_token::value_double;
    default:
        return JSON_token::value_null;
    }
}

JSON_token JSON_document_sequential::leave_() {
    // The kind has to be read before the iterator is popped.
    const bool is_object = std::holds_alternative<Members>(open_containers_.back());
    open_containers_.pop_back();
    return is_object ? JSON_token::end_object : JSON_token::end_array;
}

// Drops the iterator without visiting the children and makes the end token current. On a name, a
// scalar or an end token it does nothing.
void JSON_document_sequential::skip_children() {
    if (token_ == JSON_token::start_object || token_ == JSON_token::start_array)
        token_ = leave_();
}

template <class Node>
const Node& JSON_document_sequential::current_(bool token_fits) const {
    if (!token_fits)
        throw Common::JSON_parser_invalid_token_exception("", Common::Library::geometry);
    return static_cast<const Node&>(*value_);
}

std::string_view JSON_document_sequential::current_string_view() const {
    // At a name, value_ still points to a node entered earlier, so the key comes from the
    // iterator.
    if (token_ == JSON_token::field_name)
        return std::get<Members>(open_containers_.back()).get_current_key();
    return current_<Common::JSON_string>(token_ == JSON_token::value_string).get_string();
}

double JSON_document_sequential::current_double_value() const {
    // Relies on the number tokens being neighbours in JSON_token, from value_double to
    // value_int64.
    return current_<Common::JSON_number>(token_ >= JSON_token::value_double &&
                                         token_ <= JSON_token::value_int64)
        .get_double();
}

std::int32_t JSON_document_sequential::current_int32_value() const {
    // An int64 token is refused here even if its number would fit, whereas current_int64_value
    // takes both.
    return current_<Common::JSON_number>(token_ == JSON_token::value_int32).get_int32();
}

std::int64_t JSON_document_sequential::current_int64_value() const {
    return current_<Common::JSON_number>(token_ == JSON_token::value_int32 ||
                                         token_ == JSON_token::value_int64)
        .get_int64();
}

bool JSON_document_sequential::current_bool_value() const {
    return current_<Common::JSON_bool>(token_ == JSON_token::value_true ||
                                       token_ == JSON_token::value_false)
        .get_bool();
}

} // namespace Vorl_runtimecore::Geometry
