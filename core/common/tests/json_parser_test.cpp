/*
 * Runs the pull parser over the same documents as text and as a stream and expects equal tokens,
 * values, errors and offsets. A parser starts before its first token; next_token moves it on, the
 * current_ methods read where it stands, and none marks the end of the root. Scanning only finds
 * and types a token, while its value is converted on request. The last tests cover what is special
 * to one kind of input, such as moved texts and streams that cannot seek.
 */
#include "core/common/json_parser.h"

#include "core/common/json_exception.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>

namespace Vorl_runtimecore::Common::JSON_parser_tests {
namespace {

// What `read` throws, as "<code> <message>".
template <class Read>
std::string failure_of(Read read) {
    // Only JSON exceptions become text; others leave the helper and fail the test.
    try {
        read();
    } catch (const JSON_exception& error) {
        return std::to_string(error.code()) + ' ' + error.message();
    }
    return "no failure";
}

// The remaining tokens, each as "<number>=<text> ".
std::string rest_of(JSON_parser& json) {
    // The text is the raw source of the token, with quotes and escapes kept. Reading stops at
    // none, which comes after the root closes, so anything behind the root goes unseen.
    std::string tokens;
    while (json.next_token() != JSON_token::none)
        tokens += std::to_string(static_cast<int>(json.current_token())) + '=' +
                  std::string(json.current_text()) + ' ';
    return tokens;
}

enum class Input { text, stream };

// Each test of this fixture runs once per input kind. The stream parser owns its stream through
// the shared pointer, so the returned parser stays usable after the helper ends.
class JSON_parser_input : public ::testing::TestWithParam<Input> {
protected:
    JSON_parser parser(std::string text, int tokens_read = 0) const {
        JSON_parser json;
        if (GetParam() == Input::text)
            json.reset_parser(std::move(text));
        else
            json.reset_parser(std::make_shared<std::istringstream>(text));
        for (int i = 0; i < tokens_read; ++i)
            json.next_token();
        return json;
    }

    // Two tokens are read, the bracket and the value, so the parser stands on the value itself.
    JSON_parser on_value(const std::string& value) const { return parser('[' + value + ']', 2); }

    // Text is scanned in blocks of sixteen bytes, except near its ends.
    JSON_parser on_inner_value(const std::string& value) const {
        // Sixteen blanks on each side keep the value a full block away from both ends, so it goes
        // through the block scan, while on_value covers the path near the ends.
        const std::string margin(16, ' ');
        return parser(margin + '[' + value + ']' + margin, 2);
    }
};

INSTANTIATE_TEST_SUITE_P(JSON, JSON_parser_input, ::testing::Values(Input::text, Input::stream));

TEST_P(JSON_parser_input, reads_every_kind_of_token_between_comments_and_stops_behind_the_root) {
    const std::string document = "// a\n/**/{\v\"k\\n\" /*/ **/ :\f[1,-2.5e+3 // b\r\n, 3000000000,"
                                 "NaN,\"s\",null,true,false,[],{}] , \"\":0}";
    JSON_parser json = parser(document + " /* not JSON");
    EXPECT_EQ(json.current_token_start_index(), std::string::npos);
    EXPECT_EQ(rest_of(json), R"(1={ 5="k\n" 2=[ 8=1 7=-2.5e+3 9=3000000000 7=NaN 6="s" 10=null )"
                             R"(11=true 12=false 2=[ 4=] 1={ 3=} 4=] 5="" 8=0 3=} )");
    EXPECT_EQ(json.next_token(), JSON_token::none);
    EXPECT_EQ(json.current_text(), "");
    // After the root the index is the offset just behind it, here the length of the document.
    EXPECT_EQ(json.current_token_start_index(), document.size());
}

TEST_P(JSON_parser_input, says_what_is_wrong_and_where) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "6019  : 0"},
        {"[1, \n", "6019  : 5"},
        {" \"a\"", "6004 \" : 1"},
        {"[1,]", "6002 ] : 3"},
        {"[Infinity]", "6002 I : 1"},
        {"[\xFF]", "6002 \xFF : 1"},
        {R"({"a":1])", "6005 ] : 6"},
        {"[01]", "6006 1 : 2"},
        {"[1}", "6006 } : 2"},
        {R"(["\x"])", "6007 x : 3"},
        {R"({"a" 1})", "6008 1 : 5"},
        {R"({"a":1,})", "6009 } : 7"},
        {"[ /x]", "6010 /x : 2"},
        {"[-NaN]", "6011 N : 2"},
        {"[1.]", "6011 ] : 3"},
        {"[1e+]", "6011 ] : 4"},
        {R"(["\u12G4"])", "6012 G : 6"},
        {"[nan, 1]", "6013 nan, : 1"},
        {"[tRue]", "6014 tRue : 1"},
        {"[fals] ", "6015 fals] : 1"},
        {"[NAN]", "6017 NAN : 1"},
        {"[true", "6019 true : 1"},
        {"[-12.5", "6019 -12.5 : 1"},
        {R"(["abc\u00)", R"(6019 "abc\u00 : 1)"},
        {"[ /*/", "6019 /*/ : 2"},
        {"[ // a", "6019 // a : 2"},
    };
    // Messages hold the offending text and its offset from 0. A token cut off by the end is
    // reported from its start, as -12.5 at 1. A misspelt word is shown as long as the word its
    // first letter calls for: "fals]" has the five characters of false, "nan," the four of null.
    for (const auto& [text, expected] : cases) {
        JSON_parser json = parser(text);
        EXPECT_EQ(failure_of([&] { rest_of(json); }), expected) << text;
        // A failed read leaves no current token behind.
        EXPECT_EQ(json.current_token(), JSON_token::none) << text;
    }
}

TEST_P(JSON_parser_input, types_integers_by_their_range) {
    for (const std::string text : {"0", "-999999999", "2147483647", "-2147483648"}) {
        EXPECT_EQ(on_value(text).current_token(), JSON_token::value_int32) << text;
        EXPECT_EQ(std::to_string(on_inner_value(text).current_int32_value()), text);
    }
    for (const std::string text : {"2147483648", "-2147483649", "10000000000",
                                   "9223372036854775807", "-9223372036854775808"}) {
        EXPECT_EQ(on_value(text).current_token(), JSON_token::value_int64) << text;
        EXPECT_EQ(std::to_string(on_inner_value(text).current_int64_value()), text);
    }
    // Whole numbers beyond the int64 range become doubles, and so does anything with a point or
    // exponent, even if its value is whole.
    for (const char* text :
         {"9223372036854775808", "-9223372036854775809", "10000000000000000000", "1.0", "1E5"})
        EXPECT_EQ(on_value(text).current_token(), JSON_token::value_double) << text;
}

TEST_P(JSON_parser_input, rounds_numbers_as_the_c_library_does) {
    // 9007199254740993 is 2^53 + 1, halfway between two doubles, and must round to the even one.
    // 1e400 overflows to infinity, 1e-400 falls to zero, and the 1 with 150 zeros cancels its
    // exponent to give 1.
    std::vector<std::string> numbers = {
        "-0",       "-0.0",  "9007199254740993", "1e23",
        "4.9e-324", "1e400", "1e-400",           '1' + std::string(150, '0') + "e-150"};
    std::mt19937_64 random(1);
    for (int i = 0; i < 20000; ++i) {
        const double value = std::ldexp(static_cast<double>(static_cast<std::int64_t>(random())),
                                        static_cast<int>(random() % 80) - 80);
        char text[40];
        // The precision cycles from 1 to 21 digits, more than the 17 that identify a double, so
        // rounding is also tested with surplus digits.
        std::snprintf(text, sizeof text, "%.*g", 1 + i % 21, value);
        numbers.push_back(text);
    }
    for (const std::string& text : numbers) {
        const double value = on_inner_value(text).current_double_value();
        ASSERT_EQ(on_value(text).current_double_value(), value) << text;
        const double expected = std::strtod(text.c_str(), nullptr);
        ASSERT_EQ(value, expected) << text;
        // -0.0 equals 0.0, so only the sign bit shows whether the sign was kept, even for "-0"
        // without a point.
        ASSERT_EQ(std::signbit(value), std::signbit(expected)) << text;
    }
}

TEST_P(JSON_parser_input, converts_across_kinds_only_where_nothing_is_lost) {
    for (const char* text : {"NaN", "null", R"("NaN")", R"("N\u0061N")"})
        EXPECT_TRUE(std::isnan(on_value(text).current_double_value())) << text;
    EXPECT_EQ(on_value(R"("12.5")").current_double_value(), 12.5);
    EXPECT_EQ(on_value(R"("42")").current_int32_value(), 42);
    // 4294967297 is 2^32 + 1; cut to 32 bits it would silently become 1, which is why the int32
    // getter refuses it below.
    EXPECT_EQ(on_value(R"("4294967297")").current_int64_value(), 4294967297);
    // A number read as a string is its source text, with the trailing zero kept.
    // JSON_object::get_string refuses numbers instead.
    EXPECT_EQ(on_value("1.50").current_string(), "1.50");
    EXPECT_EQ(on_value("null").current_string(), "null");
    EXPECT_TRUE(on_value("true").current_bool_value());
    EXPECT_FALSE(on_value("false").current_bool_value());

    using Refusal = JSON_parser_invalid_token_exception;
    for (const char* text : {R"("")", R"("1x")", "true", "[]"})
        EXPECT_THROW(on_value(text).current_double_value(), Refusal) << text;
    for (const char* text : {R"("")", R"("42a")", R"("4294967297")", "2147483648", "1.0", "null"})
        EXPECT_THROW(on_value(text).current_int32_value(), Refusal) << text;
    for (const char* text : {R"("9223372036854775808")", "1e3"})
        EXPECT_THROW(on_value(text).current_int64_value(), Refusal) << text;
    EXPECT_THROW(on_value(R"("true")").current_bool_value(), Refusal);
    EXPECT_THROW(on_value("{}").current_string(), Refusal);
    // Before the first token there is nothing to convert, and this is refused like a wrong kind.
    EXPECT_THROW(parser("[]").current_string(), Refusal);
}

TEST_P(JSON_parser_input, unescapes_strings) {
    // The escaped backslash uses up both characters, so the u0041 behind it stays plain text.
    EXPECT_EQ(on_value(R"("a\"\\\/\b\f\n\r\t\\u0041")").current_string(),
              "a\"\\/\b\f\n\r\t\\u0041");
    // The two surrogates combine to 0x10000 + 0x3D * 0x400 + 0x200 = 0x1F600, a single character.
    EXPECT_EQ(on_value(R"("\u0041\u00e9\u20AC\uD83D\ude00z")").current_string(), "Aé€😀z");

    const std::pair<const char*, const char*> broken[] = {
        {R"("a\uDE00")", "6003 DE00 : 5"},
        {R"("\uD83Dx")", "6003 D83D : 4"},
        {R"("\uD83D\u0041")", "6003 0041 : 10"},
        {R"("\u0041\u0000")", "6003 0000 : 10"},
    };
    for (const auto& [text, expected] : broken) {
        // Scanning accepts these strings; the bad code unit is noticed only when the value is
        // asked for. The offset points at the four hex digits, not at the backslash.
        const JSON_parser json = on_value(text);
        EXPECT_EQ(failure_of([&] { json.current_string(); }), expected);
    }
}

TEST_P(JSON_parser_input, runs_of_characters_and_digits_end_at_the_right_byte) {
    for (int byte = 0; byte < 256; ++byte) {
        const char c = static_cast<char>(byte);
        // Lengths 1 to 33 put the ending byte at every place within a block and just behind one
        // and two full blocks.
        for (std::size_t length = 1; length < 34; ++length) {
            const std::string run(length, '9');
            if (c != '"' && c != '\\') {
                // Control characters and bytes that are not valid UTF-8 pass through strings
                // unchanged.
                ASSERT_EQ(on_inner_value('"' + run + c + '"').current_string(), run + c);
            }
            if ((c < '0' || c > '9') && c != '.' && c != 'e' && c != 'E') {
                ASSERT_EQ(on_inner_value(run + c).current_text(), run);
            }
        }
    }
}

TEST_P(JSON_parser_input, skips_and_extracts_children) {
    const std::string inner = R"({ "a\/" : [ 1, [], {"b":"]"} ], /* c */ "d" : {} })";
    JSON_parser json = parser("[" + inner + ", [[1], [2]], 3]", 2);
    // Text input returns the source slice with its blanks and comments; a stream keeps no source,
    // so the children are rebuilt from tokens in compact form. The escape in the name survives
    // both ways.
    EXPECT_EQ(json.children_as_string(),
              GetParam() == Input::text ? inner : R"({"a\/":[1,[],{"b":"]"}],"d":{}})");
    EXPECT_EQ(json.current_token(), JSON_token::end_object);
    json.next_token();
    json.skip_children();
    EXPECT_EQ(json.current_token(), JSON_token::end_array);
    json.next_token();
    // On a plain value there are no children: skipping does not move, and the extracted text is
    // empty.
    json.skip_children();
    EXPECT_EQ(json.children_as_string(), "");
    EXPECT_EQ(json.current_int32_value(), 3);

    const std::string deep = std::string(1'000'000, '[') + std::string(1'000'000, ']');
    EXPECT_TRUE(parser(deep, 1).children_as_string() == deep);
}

TEST_P(JSON_parser_input, comes_back_to_saved_positions_even_after_an_error) {
    JSON_parser json = parser(R"({"a\n":[1,"later"],"b":?})", 2);
    ASSERT_TRUE(json.push_position());
    json.next_token();
    json.next_token();
    ASSERT_TRUE(json.push_position());
    // The error strikes at '?', behind both saved positions, and must not spoil them.
    EXPECT_THROW(rest_of(json), JSON_parser_invalid_character_exception);

    // Positions come back last in, first out: first the 1 inside the array, then the name before
    // it. Once both are taken, popping returns false.
    ASSERT_TRUE(json.pop_position());
    EXPECT_EQ(json.current_int32_value(), 1);
    json.next_token();
    EXPECT_EQ(json.current_string(), "later");
    EXPECT_EQ(json.next_token(), JSON_token::end_array);

    ASSERT_TRUE(json.pop_position());
    EXPECT_EQ(json.current_string(), "a\n");
    EXPECT_EQ(json.next_token(), JSON_token::start_array);
    EXPECT_FALSE(json.pop_position());
}

TEST_P(JSON_parser_input, takes_an_inner_container_as_a_new_root) {
    JSON_parser json = parser(R"({"a":[1],"b":2})", 4);
    // Offset 5 is the '[' of the inner array. Reading then ends at its own bracket, so "b" is
    // never reached.
    ASSERT_TRUE(json.reset_to_position(5));
    EXPECT_EQ(rest_of(json), "2=[ 8=1 4=] ");
    EXPECT_FALSE(json.reset_to_position(100));
    EXPECT_EQ(json.next_token(), JSON_token::none);
}

TEST(JSON_parser_text, outlives_a_move_and_is_forgotten_by_a_reset) {
    JSON_parser json;
    EXPECT_EQ(json.next_token(), JSON_token::none);
    EXPECT_FALSE(json.push_position());
    EXPECT_FALSE(json.reset_to_position(0));

    // A short std::string commonly keeps its characters inside the object, so a move changes their
    // address and the parser must not hold on to the old one.
    json = JSON_parser("[1]");
    EXPECT_EQ(json.JSON_string(), "[1]");
    json.next_token();
    json.push_position();
    json.reset_parser(std::make_shared<const std::string>("{}"));
    // Saved offsets belong to the old text, so a reset drops them.
    EXPECT_FALSE(json.pop_position());
    EXPECT_EQ(rest_of(json), "1={ 3=} ");
}

TEST(JSON_parser_stream, counts_from_its_own_start_and_keeps_what_follows_the_root) {
    std::istringstream stream("head [12] tail");
    stream.seekg(4);
    JSON_parser json = JSON_parser::borrowing(stream);
    json.next_token();
    json.next_token();
    // Offsets are stream positions, including the "head" skipped before parsing, and the end index
    // is exclusive: 12 covers 6 and 7.
    EXPECT_EQ(json.current_token_start_index(), 6u);
    EXPECT_EQ(json.current_token_end_index(), 8u);
    rest_of(json);
    // The position is directly behind ']', so the caller can read " tail" next.
    EXPECT_EQ(stream.tellg(), 9);
}

TEST(JSON_parser_stream, that_cannot_seek_is_read_on_after_a_failed_return) {
    struct Pipe : std::streambuf {
        char text[3] = {'[', '1', ']'};
        // No seek function is overridden, so every seek on this buffer fails.
        Pipe() { setg(text, text, text + 3); }
    } pipe;
    std::istream stream(&pipe);
    JSON_parser json = JSON_parser::borrowing(stream);
    ASSERT_TRUE(json.push_position());
    json.next_token();
    // Saving works without seeking, so the failure appears only on return. The parser stays where
    // it was and continues with the 1.
    EXPECT_FALSE(json.pop_position());
    EXPECT_EQ(rest_of(json), "8=1 4=] ");

    // A file that does not open behaves like empty input.
    JSON_parser missing(std::make_shared<std::ifstream>("no such file"));
    EXPECT_THROW(missing.next_token(), JSON_parser_unexpected_end_of_data_exception);
}

TEST(JSON_exception_label, is_a_json_string) {
    const JSON_parser_invalid_escape_sequence_exception error('x', 17, Library::common);
    // The label brings its own quotes and escapes, so it can be placed into a JSON document as it
    // is.
    JSON_parser json('[' + std::string(error.what()) + ']');
    json.next_token();
    json.next_token();
    EXPECT_EQ(json.current_string(),
              R"(invalid escape sequence - expecting ", \, /, b, f, n, r, t, or u)");
}

} // namespace
} // namespace Vorl_runtimecore::Common::JSON_parser_tests
