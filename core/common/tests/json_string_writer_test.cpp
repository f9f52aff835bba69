/*
 * Drives the JSON writer through its public calls and checks both the text it builds and the
 * exceptions it throws. The first test spells sequences of calls as strings, which call_writer
 * plays on one writer, so a table row can bring it into a state, probe that state and then finish
 * the document. The remaining tests pin down how typed values, quoted text, inserted JSON and a
 * borrowed buffer end up in the output.
 */
#include "core/common/json_string_writer.h"

#include "core/common/json_exception.h"
#include "core/common/json_object.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

namespace Vorl_runtimecore::Common {
namespace {

// Makes the writer call that a character stands for; returns the code it throws, or 0.
int call_writer(JSON_string_writer& writer, char call) {
    // Zero means success, and a character without a case also gives zero. Exceptions of other
    // types pass through and fail the test.
    try {
        std::string text;
        switch (call) {
        case '{':
            writer.start_object();
            break;
        case '[':
            writer.start_array();
            break;
        case '}':
            writer.end_object();
            break;
        case ']':
            writer.end_array();
            break;
        case 'k':
            writer.add_field_name("k");
            break;
        case '1':
            writer.add_int32(1);
            break;
        case 'p':
            writer.add_pair("p", 2);
            break;
        case 'j':
            writer.add_JSON("[3]", true);
            break;
        case 't':
            writer.add_JSON_value(JSON_array("[4]"));
            break;
        case 'g':
            writer.get_JSON_string();
            break;
        case 'm':
            writer.move_JSON_to_string(text);
            break;
        }
    } catch (const JSON_exception& exception) {
        return exception.code();
    }
    return 0;
}

TEST(Json_string_writer, refuses_calls_out_of_place_and_goes_on_unharmed) {
    // The calls in before and after must succeed; each one in refused must throw the code. After
    // "{", for instance, eight calls fail with 6036, yet "p}" still yields {"p":2}, so a refused
    // call leaves neither text nor a changed state. The state picks the code, not the call.
    const struct {
        std::string before, refused;
        int code;
        std::string after, text;
    } cases[] = {
        {"", "}]k1pgm", 6035, "{}", "{}"},
        {"{", "{[]1jtgm", 6036, "p}", R"({"p":2})"},
        {"{k[]", "{[]1jtgm", 6036, "kj}", R"({"k":[],"k":[3]})"},
        {"{k", "}]kpgm", 6038, "t}", R"({"k":[4]})"},
        {"[", "}kpgm", 6037, "1]", "[1]"},
        {"[{p}", "}kpgm", 6037, "[]jt1]", R"([{"p":2},[],[3],[4],1])"},
        {"[]", "{[}]k1pjt", 6033, "", "[]"},
        {"j", "{[}]k1pjt", 6033, "", "[3]"},
        {"t", "{[}]k1pjt", 6033, "", "[4]"},
        {"[]m", "{[}]k1pjt", 6033, "", ""},
    };
    JSON_string_writer writer;
    for (const auto& [before, refused, code, after, text] : cases) {
        SCOPED_TRACE(before);
        // The writer is shared by the rows, so reset must also revive one whose document is
        // complete or moved out.
        writer.reset();
        for (const char call : before)
            ASSERT_EQ(call_writer(writer, call), 0) << call;
        for (const char call : refused)
            EXPECT_EQ(call_writer(writer, call), code) << call;
        for (const char call : after)
            ASSERT_EQ(call_writer(writer, call), 0) << call;
        // After "[]m" the text is gone but the document still counts as complete, so this reads an
        // empty string instead of throwing.
        EXPECT_EQ(writer.get_JSON_string(), text);
    }
}

TEST(Json_string_writer, writes_each_pair_as_its_own_type) {
    JSON_string_writer string_writer;
    JSON_writer& writer = string_writer;
    char buffer[] = "buffer";
    writer.start_object();
    // A char pointer converts to bool more readily than to std::string, so without a fitting
    // overload this value would come out as true.
    writer.add_pair("a", "literal");
    writer.add_pair("b", buffer);
    writer.add_pair("c", std::string("string"));
    writer.add_pair("d", true);
    writer.add_pair("e", 0);
    // This value has no positive counterpart in 64 bits, so its digits cannot come from simply
    // negating it.
    writer.add_pair("f", std::numeric_limits<std::int64_t>::min());
    writer.add_pair("g", 0.1);
    // The float is widened to double first, and 17 significant digits then show its rounding
    // error.
    writer.add_pair("h", 0.1f);
    writer.add_pair_null("i");
    // The refusal must come before the name is written: the object can still be closed, and "j" is
    // absent from the text.
    EXPECT_THROW(writer.add_pair("j", static_cast<const char*>(nullptr)), Null_ptr_exception);
    writer.end_object();
    EXPECT_EQ(string_writer.get_JSON_string(),
              R"({"a":"literal","b":"buffer","c":"string","d":true,"e":0,)"
              R"("f":-9223372036854775808,"g":0.10000000000000001,"h":0.10000000149011612,)"
              R"("i":null})");
}

TEST(Json_string_writer, writes_doubles_as_json_numbers_or_null) {
    using Limits = std::numeric_limits<double>;
    JSON_string_writer writer;
    writer.start_array();
    for (const double value : {1.0, 1e21, Limits::quiet_NaN(), Limits::infinity()})
        writer.add_double(value);
    writer.add_double(-Limits::infinity(), 3);
    // Precision counts significant digits and is kept within 1 to 17: 3 gives 3.14, -1 gives 3,
    // and 40 gives 3.1415899999999999.
    for (const int precision : {3, -1, 40})
        writer.add_double(3.14159, precision);
    writer.end_array();
    EXPECT_EQ(writer.get_JSON_string(), "[1,1e+21,null,null,null,3.14,3,3.1415899999999999]");
}

TEST(Json_string_writer, escapes_what_json_and_web_pages_need) {
    // A slash is escaped only after "<", which keeps "</script>" in a string from ending a script
    // element. The view made with substr has a "<" just before its first byte, which must not
    // count. Bytes from 0x7f up pass unchanged, even when they are not valid UTF-8.
    const std::pair<std::string_view, std::string> cases[] = {
        {"", R"("")"},
        {"a\"b\\c", R"("a\"b\\c")"},
        {"\b\t\n\f\r", R"("\b\t\n\f\r")"},
        {"\x01x\x0b\x1f ", R"("\u0001x\u000b\u001f ")"},
        {"/a/</b><//", R"("/a/<\/b><\//")"},
        {std::string_view("</").substr(1), R"("/")"},
        {"\x7f\xc3\xa9\xff", "\"\x7f\xc3\xa9\xff\""},
    };
    for (const auto& [text, quoted] : cases) {
        std::string out = "<";
        JSON_string_writer::append_quote(text, out);
        EXPECT_EQ(out, "<" + quoted);
    }
}

TEST(Json_string_writer, checks_inserted_text_on_request) {
    JSON_string_writer writer;
    writer.start_array();
    writer.add_JSON(" { } \v\n", true);
    // Each refused text must leave nothing behind, not even a comma.
    EXPECT_THROW(writer.add_JSON("{}x", true), JSON_string_writer_invalid_json_input_exception);
    EXPECT_THROW(writer.add_JSON("[] /**/", true), JSON_string_writer_invalid_json_input_exception);
    EXPECT_THROW(writer.add_JSON("1", true), JSON_parser_invalid_json_start_exception);
    EXPECT_THROW(writer.add_JSON("[{]]", true), JSON_parser_invalid_start_of_field_name_exception);
    writer.add_JSON("1", false);
    writer.end_array();
    EXPECT_EQ(writer.get_JSON_string(), "[ { } \v\n,1]");
}

TEST(Json_string_writer, hands_a_borrowed_buffer_back_without_copying) {
    // A thousand characters do not fit inside the string object, so moving it hands over the heap
    // storage, and reset has to keep that storage.
    std::string buffer(1000, 'x');
    const void* const storage = buffer.data();
    JSON_string_writer writer(std::move(buffer));
    writer.start_object();
    writer.reset();
    writer.start_array();
    writer.end_array();
    writer.move_JSON_to_string(buffer);
    EXPECT_EQ(buffer, "[]");
    EXPECT_EQ(static_cast<const void*>(buffer.data()), storage);
}

} // namespace
} // namespace Vorl_runtimecore::Common
