/*
 * Gives every JSON failure a class of its own below one common base, so that a handler can catch a
 * single condition or, through JSON_exception, all of them. The aliases only fix a code and a
 * label; their constructor forwards its arguments to one of the constructors declared here, which
 * sets 6000, and then overwrites that with the code of the alias. Codes 6001 to 6039 are each
 * taken once, with 6039 standing apart from the order of the others, so a new condition needs a
 * number beyond them.
 */
#pragma once

#include "core/common/exception.h"

#include <cstddef>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {

// The base of every failure to read, build or write JSON; code 6000.
//
// The label of each derived class is itself a JSON string, quotes included, so it can be put into
// a JSON report as it stands.
class JSON_exception : public Exception {
public:
    // Has to be requested, because the constructors below suppress the implicit one. The message
    // is then empty and the source is Library::common.
    JSON_exception() = default;
    // Takes a finished message and adds no offset. A std::string_view does not fit here, since its
    // conversion to std::string is explicit; a literal or a std::string does.
    JSON_exception(std::string message, Library source);
    // With three arguments the second one selects the constructor: text is appended to the message
    // as it is, while a number is taken for an offset and set off by a colon. So "key " with
    // "name" gives "key name", but "key" with 12 gives "key : 12".
    JSON_exception(std::string message, std::string_view extra, Library source);

    // For a fault at a place in the input. The message is "<text> : <offset>", the text cut at its
    // first zero byte.
    JSON_exception(std::string_view text, std::size_t offset, Library source);
    // Names the single character found at the offset: a closing brace at 17 gives "} : 17". A zero
    // byte is kept here, unlike in the text form, so the message then begins with it and looks
    // empty when read through c_str(). The argument is one byte, so for a character of several
    // bytes in UTF-8 the message holds just a part of it and is not valid UTF-8 by itself.
    JSON_exception(char character, std::size_t offset, Library source);

    // Each class below overrides this with its own label. The label of the base has no quotes
    // around it, so a JSON report has to add them, while those of the derived classes bring theirs
    // along. The message is never quoted or escaped: for a quotation mark at offset 3 it is the
    // mark itself followed by " : 3", and it has to be escaped before it goes into JSON.
    const char* what() const noexcept override;
};

// Of the parser.
using JSON_parser_invalid_token_exception =
    Coded_exception<JSON_exception, 6001, R"("invalid call with current token type")">;
using JSON_parser_invalid_character_exception =
    Coded_exception<JSON_exception, 6002, R"("invalid character")">;
using JSON_parser_invalid_unicode_exception =
    Coded_exception<JSON_exception, 6003, R"("invalid unicode")">;
using JSON_parser_invalid_json_start_exception =
    Coded_exception<JSON_exception, 6004, R"("invalid start of json - expecting { or [")">;
using JSON_parser_invalid_end_of_pair_exception =
    Coded_exception<JSON_exception, 6005, R"("invalid end of pair - expecting , or }")">;
using JSON_parser_invalid_end_of_element_exception =
    Coded_exception<JSON_exception, 6006, R"("invalid end of element - expecting , or ]")">;
using JSON_parser_invalid_escape_sequence_exception =
    Coded_exception<JSON_exception, 6007,
                    R"("invalid escape sequence - expecting \", \\, /, b, f, n, r, t, or u")">;
using JSON_parser_invalid_end_of_field_name_exception =
    Coded_exception<JSON_exception, 6008, R"("invalid end of field name - expecting a colon")">;
using JSON_parser_invalid_start_of_field_name_exception =
    Coded_exception<JSON_exception, 6009, R"("invalid start of field name - expecting \"")">;
using JSON_parser_invalid_start_of_comment_exception =
    Coded_exception<JSON_exception, 6010,
                    R"("invalid start of comment - expecting c/c++ comment")">;
using JSON_parser_invalid_dec_digit_exception =
    Coded_exception<JSON_exception, 6011, R"("invalid decimal digit")">;
using JSON_parser_invalid_hex_digit_exception =
    Coded_exception<JSON_exception, 6012, R"("invalid hexadecimal digit")">;
using JSON_parser_expecting_null_exception =
    Coded_exception<JSON_exception, 6013, R"("expecting null")">;
using JSON_parser_expecting_true_exception =
    Coded_exception<JSON_exception, 6014, R"("expecting true")">;
using JSON_parser_expecting_false_exception =
    Coded_exception<JSON_exception, 6015, R"("expecting false")">;
using JSON_parser_expecting_closing_quote_exception =
    Coded_exception<JSON_exception, 6016, R"("expecting \"")">;
using JSON_parser_expecting_nan_exception =
    Coded_exception<JSON_exception, 6017, R"("expecting NaN")">;
using JSON_parser_expecting_end_of_comment_exception =
    Coded_exception<JSON_exception, 6018, R"("expecting ending of c/c++ comment")">;
using JSON_parser_unexpected_end_of_data_exception =
    Coded_exception<JSON_exception, 6019, R"("reached end of data")">;

// Of readers that keep what they read; see JSON_iterator::count_kept.
using JSON_too_large_exception =
    Coded_exception<JSON_exception, 6039, R"("the values would fill the memory")">;

// Of the value tree, arrays and scalars included.
using JSON_object_expecting_start_object_exception =
    Coded_exception<JSON_exception, 6020,
                    R"("expecting the current token of the JSON_parser to be start_object")">;
using JSON_object_expecting_start_array_exception =
    Coded_exception<JSON_exception, 6021,
                    R"("expecting the current token of the JSON_parser to be start_array")">;
using JSON_object_expecting_value_object_exception =
    Coded_exception<JSON_exception, 6022, R"("expecting value type to be value_object")">;
using JSON_object_expecting_value_array_exception =
    Coded_exception<JSON_exception, 6023, R"("expecting value type to be value_array")">;
using JSON_object_expecting_value_int32_exception =
    Coded_exception<JSON_exception, 6024, R"("expecting value type to be value_int32")">;
using JSON_object_expecting_integer_type_exception =
    Coded_exception<JSON_exception, 6025,
                    R"("expecting value type to be value_int32 or value_int64")">;
using JSON_object_expecting_number_type_exception =
    Coded_exception<JSON_exception, 6026,
                    R"("expecting value type to be value_int32, value_int64, or value_double")">;
using JSON_object_expecting_value_string_exception =
    Coded_exception<JSON_exception, 6027, R"("expecting value type to be value_string")">;
using JSON_object_expecting_value_bool_exception =
    Coded_exception<JSON_exception, 6028, R"("expecting value type to be value_bool")">;
using JSON_object_iterator_not_started_exception =
    Coded_exception<JSON_exception, 6029, R"("iterator has not been started")">;
using JSON_object_iterator_is_finished_exception =
    Coded_exception<JSON_exception, 6030, R"("iterator is finished")">;
using JSON_object_key_not_found_exception =
    Coded_exception<JSON_exception, 6031, R"("key not found")">;
using JSON_object_index_out_of_range_exception =
    Coded_exception<JSON_exception, 6032, R"("index is out of range")">;

// Of the writer.
using JSON_string_writer_json_is_complete_exception =
    Coded_exception<JSON_exception, 6033, R"("the JSON is complete")">;
using JSON_string_writer_invalid_json_input_exception =
    Coded_exception<JSON_exception, 6034, R"("the input string is not valid JSON")">;
using JSON_string_writer_expecting_container_exception =
    Coded_exception<JSON_exception, 6035, R"("expecting to add a start object or start array")">;
using JSON_string_writer_expecting_key_or_end_object_exception =
    Coded_exception<JSON_exception, 6036, R"("expecting to add a field name or end object")">;
using JSON_string_writer_expecting_value_or_end_array_exception =
    Coded_exception<JSON_exception, 6037, R"("expecting to add a value or end array")">;
using JSON_string_writer_expecting_value_exception =
    Coded_exception<JSON_exception, 6038, R"("expecting to add a value")">;

} // namespace Vorl_runtimecore::Common
