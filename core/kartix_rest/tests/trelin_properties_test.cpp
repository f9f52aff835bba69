#include "core/common/json_exception.h"
#include "core/kartix_rest/trelin_label_placement_properties.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Kartix_rest::CIM {
namespace {

template <class T = Trelin_label_placement_properties>
T read(const std::string& json) {
    Common::JSON_parser parser(json);
    return from_JSON<T>(parser);
}

template <class T>
std::string write(const T& value) {
    Common::JSON_string_writer writer;
    to_JSON(value, writer);
    return writer.get_JSON_string();
}

TEST(Trelin_properties, unknown_fields_are_reported_and_written_last) {
    std::string reported;
    set_unknown_JSON_handler(
        [&](const char*, const char* name, const char* text) { (reported += name) += text; });
    const auto zones = read<Trelin_external_zone_priorities>(
        R"({"z":[1, 2],"aboveLeft":9,"aboveRight":null,"type":{"a":1},"a":"b"})");
    set_unknown_JSON_handler({});
    EXPECT_EQ(reported, R"(z[1, 2]a"b")");
    EXPECT_EQ(write(zones),
              R"({"type":"CIMTrelinExternalZonePriorities","aboveLeft":9,"a":"b","z":[1, 2]})");
}

TEST(Trelin_properties, are_read_back_as_written) {
    const auto properties = read(
        R"({"featureType":"polygon","labelPriority":"0","secondaryOffset":100.5,"truncationMarkerCharacter":"",
        "labelStackingProperties":{"separators":[null,{"separator":",","splitAfter":false}],"other":true}})");
    EXPECT_EQ(properties.get_feature_type(), Trelin_feature_type::point);
    EXPECT_EQ(properties.get_label_priority(), 0);
    EXPECT_EQ(properties.get_label_stacking_properties().get_separators().at(0).get_separator(),
              ",");
    EXPECT_TRUE(read(write(properties)) == properties);
    EXPECT_FALSE(read(R"({"other":1})") == read("{}"));
}

TEST(Trelin_properties, values_of_the_wrong_kind_throw) {
    EXPECT_THROW(read(R"({"labelBuffer":5.0})"), Common::JSON_parser_invalid_token_exception);
    EXPECT_THROW(read(R"({"repeatLabel":1})"), Common::JSON_parser_invalid_token_exception);
    EXPECT_THROW(read(R"({"rotationProperties":1})"),
                 Common::JSON_object_expecting_start_object_exception);
    EXPECT_THROW(read(R"({"labelStackingProperties":{"separators":{}}})"),
                 Common::JSON_object_expecting_start_array_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Kartix_rest::CIM
