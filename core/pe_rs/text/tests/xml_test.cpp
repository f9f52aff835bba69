/*
 * Checks the XML side on two levels: first the plain document tree with its loading, saving,
 * searching and limits, then the objects written to XML and read from it. The helpers save into
 * fixed buffers and expect a return value of 0, so the tests can compare whole strings. Trees and
 * results are held by owning pointers, while the parts of an adjusted system are built as raw
 * pointers and handed to it. Error numbers are those that the WKT reader uses where the fault is
 * the same, such as 403 for a second authority.
 */
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/xml.h"
#include "core/pe_rs/text/xml_document.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

namespace {

std::string saved_xml(const pe_xd_t* document, unsigned flags) {
    // Large enough for the documents here; a longer one would make the check below fail and come
    // back cut.
    char text[4096];
    EXPECT_EQ(pe_vxml_save_buf(text, sizeof text, document, flags, nullptr), 0);
    return text;
}

std::string xml_of(const pe_object_t* object, unsigned flags, const char* auth = nullptr) {
    char text[8192];
    EXPECT_EQ(pe_xml_object_to_buf(object, auth, flags, sizeof text, text), 0);
    return text;
}

std::string repeated_xml(const std::string& text, int count) {
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

TEST(Xml_document, is_written_in_each_layout) {
    // Loading already changes the text: the blanks after "t" and "x" go, the one before "t" stays,
    // and "lost", which follows a child, is dropped. The layouts below show what is left.
    const pe_xd_ptr root(
        pe_vxml_load_buf("\n <?xml version='1.0'?><A> t <B k='v&lt;'>x </B>lost<C/></A>", nullptr));
    const std::pair<unsigned, const char*> cases[] = {
        {0, R"(<?xml version="1.0" encoding="UTF-8"?><A> t<B k="v&lt;">x</B><C/></A>)"},
        {0x41, "<A>\n  t\n <B k=\"v&lt;\">x</B>\n <C/>\n</A>\n"},
        {0x5A, "<A>\n\t t\n\t<B\n\t\tk=\"v&lt;\"\n\t\t>x</B>\n\t<C></C>\n</A>\n"},
    };
    for (const auto& [flags, expected] : cases)
        EXPECT_EQ(saved_xml(root.get(), flags), expected);
    // Element, attribute and value are all found in spite of their case. The value is compared
    // after decoding, as "v<" and not as "v&lt;".
    EXPECT_STREQ(pe_xd_find_attr(root->child, "b", "K", "V<", ""), "x");
    EXPECT_EQ(pe_xd_find_patt(root.get(), "c"), root->child->next);
    EXPECT_EQ(pe_xd_find_patt(root.get(), "c."), nullptr);

    // The compact text has 31 characters and would need 32 bytes. The first 30 stay in the buffer,
    // unlike with `pe_xml_object_to_buf`, which leaves it empty.
    char text[31], error[PE_VXML_ERROR_MAX];
    EXPECT_EQ(pe_vxml_save_buf(text, sizeof text, root.get(), 0x40, error), 31);
    EXPECT_STREQ(text, "<A> t<B k=\"v&lt;\">x</B><C/></A");
    EXPECT_STREQ(error, "Buffer length exceeded");
}

TEST(Xml_document, keeps_utf8_and_converts_stray_bytes) {
    const Testing::Temporary_folder folder;
    // Valid UTF-8 is kept. The single byte E9 becomes the character of that number, and so does
    // each of the three bytes ED A0 80, which encode a surrogate and are thus not valid. The
    // control character 1 turns into "^A", while the line break and the quote survive the round
    // trip.
    const pe_xd_ptr item(pe_xd_new_item("A", "é😀 \xE9 \xED\xA0\x80 \x01\n\"."));
    ASSERT_EQ(pe_vxml_save_file(folder.file("a.xml").c_str(), item.get(), 0, nullptr), 0);
    const pe_xd_ptr loaded(pe_vxml_load_file(folder.file("a.xml").c_str(), nullptr));
    ASSERT_TRUE(loaded);
    EXPECT_STREQ(loaded->text, "é😀 é í\u00A0\u0080 ^A\n\".");
}

TEST(Xml_document, ends_with_the_root_not_with_its_name) {
    // The inner A closes first. A loader that stopped at the name of the root would miss C and D
    // and count one child instead of three.
    const std::string text = "<A><A><B/></A><C>" + std::string(2000, 'x') + "</C><D/></A>";
    const pe_xd_ptr root(pe_vxml_load_buf(text.c_str(), nullptr));
    ASSERT_EQ(pe_xd_count(root->child), 3);
    EXPECT_EQ(root->child->next->text, std::string(1023, 'x'));

    // Nonzero keeps an element. The root remains although its name does not start with C, and its
    // children A and D go.
    const auto keep_c = [](void*, pe_xd_t* element) -> int { return element->name[0] == 'C'; };
    const pe_xd_ptr filtered(pe_vxml_load_buf_cb(text.c_str(), keep_c, nullptr, nullptr));
    ASSERT_EQ(pe_xd_count(filtered->child), 1);
    EXPECT_STREQ(filtered->child->name, "C");
}

TEST(Xml_document, refuses_what_is_malformed_or_too_large) {
    // Besides faults of syntax there are limits: a name of 64 characters, 65 levels and 20000
    // children are each refused.
    const std::pair<std::string, const char*> cases[] = {
        {"", "Empty buffer"},
        {" \n", "Empty input stream"},
        {"<A>\n</B>", "line 2: col 2: mismatched tag"},
        {"<A><B/>", "no element found"},
        {"<" + std::string(64, 'A') + "/>", "too long"},
        {repeated_xml("<A>", 65) + repeated_xml("</A>", 65), "too large"},
        {"<A>" + repeated_xml("<B/>", 20000) + "</A>", "too large"},
    };
    for (const auto& [text, message] : cases) {
        char error[PE_VXML_ERROR_MAX];
        // The owning pointer releases the tree should a text be accepted against expectation.
        EXPECT_FALSE(pe_xd_ptr(pe_vxml_load_buf(text.c_str(), error)));
        EXPECT_THAT(error, testing::HasSubstr(message));
    }
}

TEST(Xml_object, is_written_as_the_flags_ask) {
    const pe_object_ptr wgs84(pe_factory_geogcs(4326));
    const std::string body =
        R"(<DATUM name="D_WGS_1984"><SPHEROID name="WGS_1984" axis="6378137.0" flattening="298.257223563"/></DATUM>)"
        R"(<PRIMEM name="Greenwich" longitude="0.0"/><ANGUNIT name="Degree" factor="0.0174532925199433"/>)";
    const std::string start = R"(<GEOGCS name="GCS_WGS_1984">)";
    EXPECT_EQ(xml_of(wgs84.get(), 0), start + body + "</GEOGCS>");
    // The version is an attribute of its own here and needs no flag, while in WKT it is joined to
    // the name on request.
    EXPECT_EQ(xml_of(wgs84.get(), PE_WKT_AUTH_TOP),
              start + body +
                  R"(<AUTHORITY authname="EPSG" authcode="4326" authver="8.2.6"/></GEOGCS>)");
    EXPECT_THAT(xml_of(wgs84.get(), 0, "PostGIS"),
                testing::StartsWith(R"(<GEOGCS name="WGS 84">)"));
    // PE_WKT_CANONICAL wins over the naming system that is passed along with it.
    EXPECT_THAT(xml_of(wgs84.get(), PE_WKT_CANONICAL, "PostGIS"), testing::StartsWith(start));

    char text[16] = "x";
    // The length comes back when the text does not fit, and the old "x" must be gone.
    EXPECT_EQ(pe_xml_object_to_buf(wgs84.get(), nullptr, 0, sizeof text, text),
              int(xml_of(wgs84.get(), 0).size()));
    EXPECT_STREQ(text, "");
}

TEST(Xml_object, reads_back_with_all_that_describes_it) {
    pe_object_t* utm = pe_factory_projcs(32633);
    pe_object_uname_set(utm, u"Fuseau nº 33 <é>");
    pe_object_metadata_set(utm, pe_factory_metadata(PE_TYPE_PROJCS, 32633));
    pe_object_t* method =
        pe_factory_object_from_string_by_type(PE_TYPE_HTMETHOD, "Affine_Parametric");
    // `adjusted` holds the parts from here on. `utm` is still used below, which is valid only as
    // long as `adjusted` lives.
    const pe_object_ptr adjusted(pe_adjhcs_new(
        "Site", utm, method, pe_array_htmethod_default(method), pe_factory_linunit(9002)));

    const unsigned all = PE_WKT_AUTH_ALL | PE_WKT_DISPNAME_ALL | PE_WKT_UNIT_TEXTS | PE_WKT_PRETTY;
    const std::string text = xml_of(adjusted.get(), all);
    // Each piece stands for something optional: display name, metadata, unit texts, array values,
    // and a code deep inside.
    for (const char* part :
         {"nº 33", "<METADATA", "plural=\"Feet\"", "<VALUE>", "authcode=\"7030\""})
        EXPECT_THAT(text, testing::HasSubstr(part));
    const pe_object_ptr copy(pe_xml_buf_to_object(0, text.c_str(), nullptr, nullptr));
    // Stricter than comparing objects, since the text also carries codes, display names and unit
    // texts.
    EXPECT_EQ(xml_of(copy.get(), all), text);

    const pe_object_ptr inner(pe_xml_buf_to_object(PE_TYPE_GEOGCS, text.c_str(), nullptr, nullptr));
    EXPECT_TRUE(pe_object_eq(inner.get(), pe_projcs_geogcs(utm)));
    // Asking for a combined system when there is only a projected one gives a combined system
    // around it.
    const pe_object_ptr combined(
        pe_xml_buf_to_object(PE_TYPE_HVCOORDSYS, xml_of(utm, 0).c_str(), nullptr, nullptr));
    EXPECT_TRUE(pe_object_eq(pe_hvcoordsys_coordsys(combined.get()), utm));
}

TEST(Xml_object, keeps_the_first_fault) {
    const std::string sphere = "<SPHEROID name='S' axis='1' flattening='0'/>";
    const std::string authority = "<AUTHORITY authname='A' authcode='1'/>";
    const struct {
        int mask;
        std::string text;
        int error;
    } cases[] = {
        {0, "<datum name='D'><COMMENT/><AUTHORITY/>" + sphere + "</datum>", 0},
        {0, "<ARRAY num='1'><VALUE>2</VALUE></ARRAY>", 0},
        {0, "<ARRAY num_values='2'><VALUE>2</VALUE></ARRAY>", 425},
        {0, "<DATUM><SPHEROID axis='1'/>" + authority + "</DATUM>", 452},
        {0, "<DATUM>" + sphere + sphere + "</DATUM>", 415},
        {0, "<DATUM>" + authority + authority + sphere + "</DATUM>", 403},
        {0, "<DATUM/>", 327},
        {0, "<PROJCS><PARAMETER name='Colour' value='1'/></PROJCS>", 604},
        {0, "<DATUM>", 602},
        {0, "<DATA/>", 603},
        {PE_TYPE_PROJCS, sphere, 603},
    };
    for (const auto& c : cases) {
        pe_err_t err;
        const pe_object_ptr object(pe_xml_buf_to_object(c.mask, c.text.c_str(), nullptr, &err));
        // The number must be 0 after success too, so both columns are checked for each row.
        EXPECT_EQ(err.number, c.error) << c.text;
        EXPECT_EQ(!object, c.error != 0) << c.text;
    }
}

} // namespace
