/*
 * Drives the JSON tree from reading text, streams or a running parser to changing, walking,
 * writing and destroying it. Helpers turn a node, or the result or error code of a getter, into
 * text, so that whole behaviours compare as one string. Nodes are shared: getters hand out the
 * stored node itself, which can outlive its tree.
 */
#include "core/common/json_object.h"

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>

namespace Vorl_runtimecore::Common {
namespace {

// append_as_string adds to the given text, so the buffer has to start empty.
std::string node_text(const JSON_value& node) {
    std::string text;
    node.append_as_string(text);
    return text;
}

// What `read` returns, as text, or "!" and the code it throws.
template <class Read>
std::string getter_outcome(Read read) {
    try {
        // A stream prints doubles with six significant digits by default, hence 3e+09 or
        // 4.29497e+09 in the expected texts.
        return (std::ostringstream() << std::boolalpha << read()).str();
    } catch (const JSON_exception& exception) {
        return "!" + std::to_string(exception.code());
    }
}

// Reads the value as int32, int64, double, string and bool.
template <class Container, class Key>
std::string getter_outcomes(const Container& container, Key key) {
    return getter_outcome([&] { return container.get_int32(key); }) + ' ' +
           getter_outcome([&] { return container.get_int64(key); }) + ' ' +
           getter_outcome([&] { return container.get_double(key); }) + ' ' +
           getter_outcome([&] { return container.get_string(key); }) + ' ' +
           getter_outcome([&] { return container.get_bool(key); });
}

TEST(Json_object, reads_and_writes_every_kind_of_value) {
    // The text behind the closing bracket is never looked at. NaN and the overflowing -1e999 are
    // stored as doubles but written as null, because JSON has no notation for them. 0.1 comes back
    // with 17 digits, enough to restore the same double.
    const std::string text = R"([1, 2147483648, 1.5, "\u00e9\"\n</\u000b", true, false, null,
                                 {"a\t": [{}, []]}, [[0.1]], NaN, -1e999] trailing)";
    std::istringstream stream(text);
    for (const JSON_array& array : {JSON_array(text), JSON_array(stream)}) {
        std::vector<int> types;
        for (auto elements = array.get_iterator(); elements.next();)
            types.push_back(elements.get_current_value()->get_value_type());
        EXPECT_EQ(types, (std::vector{16, 32, 64, 4, 8, 8, 0, 1, 2, 64, 64}));

        // to_JSON_string replaces the old contents, unlike append_as_string.
        std::string out = "replaced";
        array.to_JSON_string(out);
        EXPECT_EQ(out, R"([1,2147483648,1.5,"é\"\n<\/\u000b",true,false,null,)"
                       R"({"a\t":[{},[]]},[[0.10000000000000001]],null,null])");
    }
}

TEST(Json_object, keeps_the_last_of_members_with_one_name) {
    std::string text;
    JSON_object(R"({"a": {"x": [1]}, "A": 2, "a": [3]})").to_JSON_string(text);
    // The order of members is not fixed, so both orders pass. Names are case-sensitive, which
    // keeps "A" beside "a".
    EXPECT_TRUE(text == R"({"a":[3],"A":2})" || text == R"({"A":2,"a":[3]})") << text;
}

TEST(Json_object, converts_between_kinds_only_where_nothing_is_lost) {
    const std::pair<std::string, std::string> cases[] = {
        {"-7", "-7 -7 -7 !6027 !6028"},
        {"3000000000", "!6024 3000000000 3e+09 !6027 !6028"},
        {"2.0", "!6024 !6025 2 !6027 !6028"},
        {"null", "!6024 !6025 nan !6027 !6028"},
        {"false", "!6024 !6025 !6026 !6027 false"},
        {"[]", "!6024 !6025 !6026 !6027 !6028"},
        {"{}", "!6024 !6025 !6026 !6027 !6028"},
        {R"("42")", "42 42 42 42 !6028"},
        {R"("2.5")", "!6024 !6025 2.5 2.5 !6028"},
        {R"("NaN")", "!6024 !6025 nan NaN !6028"},
        {R"("42x")", "!6024 !6025 !6026 42x !6028"},
        {R"("true")", "!6024 !6025 !6026 true !6028"},
        {R"("")", "!6024 !6025 !6026  !6028"},
        {R"("4294967297")", "!6024 4294967297 4.29497e+09 4294967297 !6028"},
        {R"("9223372036854775808")", "!6024 !6025 9.22337e+18 9223372036854775808 !6028"},
    };
    // Each value is read through an object and through an array, which must agree. The kind counts
    // as well as the number: 2.0 is refused as an integer, while the string "42" converts because
    // all of it is a number. "42x" stays a string only. 9223372036854775808 is one above the int64
    // maximum and so reads only as double or string.
    for (const auto& [value, outcomes] : cases) {
        EXPECT_EQ(getter_outcomes(JSON_object("{\"v\":" + value + "}"), "v"), outcomes) << value;
        EXPECT_EQ(getter_outcomes(JSON_array("[" + value + "]"), 0u), outcomes) << value;
    }
    // A missing name or index has its own code, the same for all five getters.
    EXPECT_EQ(getter_outcomes(JSON_object(R"({"V":1})"), "v"), "!6031 !6031 !6031 !6031 !6031");
    EXPECT_EQ(getter_outcomes(JSON_array("[1]"), 1u), "!6032 !6032 !6032 !6032 !6032");
}

TEST(Json_object, hands_out_stored_containers_and_fresh_ones_for_null) {
    const JSON_object object(R"({"o": {}, "a": [], "n": null})");
    // These compare pointers: the getter returns the stored node, so changes made through it reach
    // the tree.
    EXPECT_EQ(object.get_JSON_object("o"), object["o"]);
    EXPECT_EQ(object.get_JSON_array("a"), object["a"]);
    // For null the getter makes a new empty container and leaves the member null, so anything put
    // into that container does not reach the object.
    EXPECT_EQ(node_text(*object.get_JSON_object("n")), "{}");
    EXPECT_EQ(node_text(*object.get_JSON_array("n")), "[]");
    EXPECT_EQ(node_text(*object["n"]), "null");
    EXPECT_THROW(object.get_JSON_object("a"), JSON_object_expecting_value_object_exception);
    EXPECT_THROW(object.get_JSON_array("o"), JSON_object_expecting_value_array_exception);
}

TEST(Json_object, reads_one_container_from_the_middle_of_a_document) {
    JSON_parser parser(std::string(R"([{"a": {}}, [[1]], 2])"));
    EXPECT_THROW(parser.current_JSON_array(), JSON_parser_invalid_token_exception);
    // The constructor reads a first token only if the parser has none yet. Here it moves to '['
    // and fails there. The array attempt below already stands on '{' and fails without moving, so
    // the object can still be read afterwards.
    EXPECT_THROW(JSON_object{parser}, JSON_object_expecting_start_object_exception);
    parser.next_token();
    EXPECT_THROW(JSON_array{parser}, JSON_object_expecting_start_array_exception);
    EXPECT_EQ(node_text(*parser.current_JSON_object()), R"({"a":{}})");
    // Reading a container leaves the parser on its closing token, so next_token continues with the
    // sibling behind it.
    EXPECT_EQ(parser.current_token(), JSON_token::end_object);
    parser.next_token();
    EXPECT_THROW(parser.current_JSON_object(), JSON_parser_invalid_token_exception);
    EXPECT_EQ(node_text(*parser.current_JSON_array()), "[[1]]");
    EXPECT_EQ(parser.next_token(), JSON_token::value_int32);
}

TEST(Json_object, refuses_a_root_of_the_other_kind) {
    // From text, the wrong root is reported with another exception type than from a parser
    // standing on '[', so handlers must cover both.
    EXPECT_THROW(JSON_object(R"(["a", 1])"), JSON_parser_invalid_token_exception);
    EXPECT_THROW(JSON_array("{}"), JSON_object_expecting_start_array_exception);
}

TEST(Json_object, puts_and_removes_members) {
    JSON_object object(R"({"bool": 0, "gone": 1, "taken": [2]})");
    object.put_pair_bool("bool", true);
    object.put_pair_int32("int32", 1);
    object.put_pair_int64("int64", 1);
    // The setter decides the stored kind, not the value: 1 is kept here as a double, type 64.
    object.put_pair_double("double", 1);
    object.put_pair_string("string", "1");
    // Putting a member's own node back must not lose it.
    object.put_pair("string", object["string"]);
    // A null pointer removes the member, so "gone" is absent from the types below; it does not
    // store a JSON null.
    object.put_pair("gone", nullptr);
    EXPECT_TRUE(object.has_pair("taken"));
    EXPECT_EQ(node_text(*object.remove_pair("taken")), "[2]");
    EXPECT_FALSE(object.has_pair("taken"));
    EXPECT_EQ(object.remove_pair("taken"), nullptr);

    std::map<std::string, int> types;
    for (auto members = object.get_iterator(); members.next();)
        types[members.get_current_key()] = members.get_current_value()->get_value_type();
    EXPECT_EQ(types,
              (std::map<std::string, int>{
                  {"string", 4}, {"bool", 8}, {"int32", 16}, {"int64", 32}, {"double", 64}}));
}

TEST(Json_object, puts_and_removes_elements) {
    JSON_array array;
    // Writing beyond the end fills the gap with nulls, here at 0, 1 and 2.
    array.put_element_string(3, "s");
    array.put_element(6, array[3]); // the argument lies in the storage that has to grow
    EXPECT_EQ(node_text(array), R"([null,null,null,"s",null,null,"s"])");
    array.put_element_int32(0, 1);
    array.put_element_int64(1, 1LL << 40);
    array.put_element_double(2, 0.5);
    array.put_element_bool(7, false);
    // A null pointer removes the element and closes the gap: eight elements become seven, and
    // remove_element(0) leaves six. Index 6 is then just past the end, so the removal below is
    // refused, although storing a real node there would extend the array.
    array.put_element(4, nullptr);
    EXPECT_EQ(node_text(*array.remove_element(0)), "1");
    EXPECT_THROW(array.put_element(6, nullptr), JSON_object_index_out_of_range_exception);
    EXPECT_EQ(node_text(array), R"([1099511627776,0.5,"s",null,"s",false])");
}

template <class Container>
void expect_iterator_walks(const Container& container) {
    auto iterator = container.get_iterator();
    EXPECT_THROW(iterator.get_current_value(), JSON_object_iterator_not_started_exception);
    EXPECT_THROW(iterator.is_first(), JSON_object_iterator_not_started_exception);
    EXPECT_THROW(iterator.is_last(), JSON_object_iterator_not_started_exception);
    for (std::size_t i = 0; i < container.size(); ++i) {
        ASSERT_TRUE(iterator.next());
        EXPECT_EQ(iterator.is_first(), i == 0);
        // is_last stays false even on the final element. It turns true only once next() has
        // returned false, so it cannot be used to detect the last element inside a loop.
        EXPECT_FALSE(iterator.is_last());
    }
    EXPECT_FALSE(iterator.next());
    EXPECT_FALSE(iterator.next());
    EXPECT_FALSE(iterator.is_first());
    EXPECT_TRUE(iterator.is_last());
    EXPECT_THROW(iterator.get_current_value(), JSON_object_iterator_is_finished_exception);
}

TEST(Json_object, iterators_know_where_they_stand) {
    expect_iterator_walks(JSON_object());
    expect_iterator_walks(JSON_object(R"({"a": 1, "b": 2})"));
    expect_iterator_walks(JSON_array());
    expect_iterator_walks(JSON_array("[1, 2]"));
}

TEST(Json_object, survives_any_depth) {
    // One stack frame per level would exhaust the call stack at this depth, so reading, writing
    // and destroying must all work without recursion.
    constexpr int depth = 200'000;
    const std::pair<std::string, std::string> levels[] = {{"[", "]"}, {"{\"a\":", "}"}};
    for (const auto& [open, close] : levels) {
        std::string text = "[";
        for (int i = 0; i < depth; ++i)
            text += open;
        // The text ends with every level still open, so a half-built tree of full depth has to be
        // torn down as well.
        EXPECT_THROW(JSON_array{text}, JSON_parser_unexpected_end_of_data_exception);
        text += "0";
        for (int i = 0; i < depth; ++i)
            text += close;
        text += "]";
        // Comparing inside EXPECT_TRUE keeps a failure from printing the huge texts.
        EXPECT_TRUE(node_text(JSON_array(text)) == text);
    }
}

TEST(Json_object, a_dying_tree_spares_the_nodes_that_others_hold) {
    auto tree = std::make_unique<JSON_object>(R"({"a": {"kept": [[1], {"b": []}], "lost": []}})");
    const auto kept = tree->get_JSON_object("a")->get_JSON_array("kept");
    const std::weak_ptr<JSON_value> lost = tree->get_JSON_object("a")->get_JSON_value("lost");
    // Teardown may take apart only nodes that nobody else holds. `kept` still owns its array and,
    // through it, the children; "lost" has only a weak reference and dies with the tree.
    tree.reset();
    EXPECT_EQ(node_text(*kept), R"([[1],{"b":[]}])");
    EXPECT_TRUE(lost.expired());
}

} // namespace
} // namespace Vorl_runtimecore::Common
