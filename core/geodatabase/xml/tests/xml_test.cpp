/*
 * Checks the XML writer against the exact text it stores, and the reader against that text,
 * against looser documents and against malformed ones. Values make the round trip through
 * `write_value_with_type` and `read_value_with_type`, which carry the type in an attribute.
 */
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <gtest/gtest.h>

#include <limits>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using namespace std::string_literals;

TEST(Xml_writer, writes_the_stored_form) {
    Xml_writer writer;
    writer.start_item("Item", false);
    // The s suffix keeps the zero byte in the string; the writer ends the text there, so "cut" is
    // not written.
    writer.add_element("Text", "a<b>&'\"\0cut"s);
    writer.add_element("Blank", "");
    writer.add_empty_element("Empty");
    // Nine significant digits for a float and seventeen for a double are enough to read back the
    // same value.
    writer.add_element("Single", 0.1f);
    writer.add_element("Double", 0.1);
    writer.add_element("Id", from_string("00112233445566778899aabbccddeeff"));
    write_value_with_type(writer, "Code", std::int16_t(-1));
    writer.add_end_element("Item");
    EXPECT_EQ(writer.get_text(),
              R"(<Item xsi:type="typens:Item"><Text>a&lt;b&gt;&amp;&apos;&quot;</Text>)"
              "<Blank></Blank><Empty /><Single>0.100000001</Single>"
              "<Double>0.10000000000000001</Double><Id>{00112233-4455-6677-8899-AABBCCDDEEFF}</Id>"
              R"(<Code xsi:type="xs:short">-1</Code></Item>)");
}

TEST(Xml_reader, gives_back_every_value_that_was_written) {
    // The text "&#10;" must not come back as a line feed, nor "\r\n" as "\n". Byte 0 is left out
    // below because the writer stops at it.
    std::string all_bytes = "]]>&#10;\r\n";
    for (int byte = 1; byte < 256; ++byte)
        all_bytes += char(byte);
    const Row_value values[] = {std::int16_t(-32768),
                                std::int32_t(-1),
                                std::numeric_limits<std::int64_t>::min(),
                                std::numeric_limits<float>::lowest(),
                                1.0 / 3,
                                "",
                                all_bytes,
                                Common::Date_time::from_unix_milliseconds(1400000000123),
                                Common::Date_time::from_julian_date(0)};
    for (const Row_value& value : values) {
        Xml_writer writer;
        write_value_with_type(writer, "Value", value);
        EXPECT_EQ(read_value_with_type(Xml_reader(writer.get_text())), value) << writer.get_text();
    }
    EXPECT_TRUE(read_value_with_type(Xml_reader("<Value xsi:nil='true'/>")).is_null());
    EXPECT_THROW(read_value_with_type(Xml_reader("<Value>1</Value>")), Bad_xml_exception);
}

TEST(Xml_reader, walks_the_documents_of_other_writers) {
    // The document claims to be UTF-16 but is UTF-8, and has a space ahead of its declaration and
    // a zero byte at its end.
    const std::string text = "\xEF\xBB\xBF <?xml version='1.0' encoding='utf-16'?><!-- c -->\n"
                             "<r k = 'a&amp;b'>\n <a>x&#10;&#xE4; &nbsp; & &#0;</a><!-- c --><?p?>"
                             "<b><c q=\"1\">&lt;</c></b><d/><e>TRUE</e></r >\0"s;
    Xml_reader reader(text);
    EXPECT_EQ(reader.get_attribute_value("k"), "a&b");
    EXPECT_EQ(reader.get_attribute_value("missing"), "");
    reader.move_to_nonempty_inner("r");
    // Known references are resolved, while "&nbsp;", a lone "&" and "&#0;" stay as they are. The
    // reader then stands on "b", past the comment and the instruction.
    EXPECT_EQ(reader.read_string("a"), "x\n\xC3\xA4 &nbsp; & &#0;");
    EXPECT_EQ(reader.get_current_xml(), "<c q=\"1\">&lt;</c>");
    // The wrong name throws without moving the reader, so "d" can still be found from "b".
    EXPECT_THROW(reader.skip_element("d"), Bad_xml_exception);
    ASSERT_TRUE(reader.move_next("d"));
    EXPECT_FALSE(reader.has_content());
    EXPECT_FALSE(reader.move_to_inner());
    reader.pass_over();
    // "TRUE" in capitals is not read as true.
    EXPECT_FALSE(reader.read_bool("e", false));
    EXPECT_FALSE(reader.move_next());
    // The default does not help once there is no element left.
    EXPECT_THROW(reader.read_bool("e", false), Bad_xml_exception);
    reader.move_out_of_inner();
    EXPECT_EQ(reader.get_current_element_name(), "r");
    // Leaving the root leaves no current element to ask about.
    reader.move_out_of_inner();
    EXPECT_THROW(reader.has_content(), Bad_xml_exception);
}

TEST(Xml_reader, refuses_what_is_malformed) {
    // The depth must lead to an exception too, and not to an exhausted stack.
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<a>";
    // CDATA sections and document types are legal XML, but this reader refuses them. The s suffix
    // keeps the zero bytes of the UTF-16 sample.
    for (const std::string& text :
         {""s, "text<a/>"s, "<a>"s, "<a></ab>"s, "<a k='1></a>"s, "<a>< b/></a>"s,
          "\xFF\xFE<\0a\0/\0>\0"s, "<a><![CDATA[x]]></a>"s, "<!DOCTYPE a><a/>"s, deep})
        EXPECT_THROW(Xml_reader{text}, Bad_xml_exception) << text.substr(0, 40);
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
