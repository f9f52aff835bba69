/*
 * Pins down the text helpers by example: loose comparison, names of types and statuses, tokens,
 * patterns, encodings, numbers, synonyms and error records. Most cases pass a literal and compare
 * the result, including what happens at the end of a buffer. Where a look-up returns a `const
 * char*` and EXPECT_EQ or ASSERT_EQ is used, the address itself is compared and not the text. The
 * error test installs a routine for the whole process and must take it out again.
 */
#include "core/pe_rs/support/errors.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(Engine_strings, compare_loosely_and_strictly) {
    EXPECT_EQ(pe_strcmp_ci("GCS_WGS_1984", "gcs wgs(1984)"), 0);
    // A null text compares like one that holds nothing but ignored characters.
    EXPECT_EQ(pe_strcmp_ci(nullptr, "_"), 0);
    EXPECT_GT(pe_strcmp_ci("GCS_WGS_1984", "GCS_WGS_1972"), 0);
    // The underscore is skipped, so b meets the first byte of é, 0xC3, which must count as greater
    // and not as a negative char.
    EXPECT_LT(pe_strcmp_ci("a_b", "aé"), 0);
    EXPECT_NE(pe_strcmp_ci_u(u"a(b)", u"ab"), 0);
    EXPECT_EQ(pe_strcmp_i("GEOG-CS", "geog_cs"), 0);
    EXPECT_NE(pe_strcmp_i("geog cs", "geog_cs"), 0);
    EXPECT_EQ(pe_strncmp_ci2("LANGUAGE=fr", "language="), 0);
    // The digit in the name tells which argument sets the length: here "abc" does, and "ab" is too
    // short, while above the shorter second text ends the comparison.
    EXPECT_NE(pe_strncmp_ci1("abc", "ab"), 0);
    // The lone v begins a match that breaks off at the comma, and the search must go on from
    // there. The result points into the original text, underscore included.
    EXPECT_STREQ(pe_strstr_ci("a_ _ _ _ _v,Vert_CS[", "VERTCS"), "Vert_CS[");
}

TEST(Engine_strings, name_types_and_statuses) {
    EXPECT_STREQ(pe_status_to_string(0x84), "code");
    EXPECT_STREQ(pe_status_to_string(0x100), "");
    EXPECT_EQ(pe_string_to_status("Do-Not-Use"), PE_STATUS_DONOTUSE);
    // Numbers keep their low eight bits: 300 - 256 = 44.
    EXPECT_EQ(pe_string_to_status("300"), 44);
    EXPECT_EQ(pe_abbr_to_type("PCS"), PE_TYPE_PROJCS);
    EXPECT_EQ(pe_name_to_type("pcs"), 0);
    // 5 joins the bits 1 and 4, a mix that has no row of its own, unlike 3 for "coordsys".
    EXPECT_STREQ(pe_type_to_abbr(5), "");
}

TEST(Engine_strings, split_into_tokens) {
    const auto split = [](const char* text, const char* separator, int max = 0) {
        pe_token_t tokens;
        pe_str_tokenize(&tokens, text, separator, max);
        // The tokens are copied out because `tokens` ends with the call.
        return std::vector<std::string>(tokens.tokens, tokens.tokens + tokens.count);
    };
    EXPECT_THAT(split(" a , \" b,c \" ,'d' ", ","), ElementsAre("a", "b,c", "d"));
    EXPECT_THAT(split("a,,b,", ","), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(split("a  b c", nullptr), ElementsAre("a", "b", "c"));
    // Once the maximum is reached, the last token takes the rest unsplit.
    EXPECT_THAT(split("a  b c", nullptr, 2), ElementsAre("a", "b c"));
    EXPECT_THAT(split("\"", ","), ElementsAre("\""));
    // 3071 characters and a terminator just fill PE_BUFFER_MAX. They would make 3072 empty tokens,
    // but the count stops at 256. One character more and the text gives no tokens.
    EXPECT_EQ(split(std::string(3071, ',').c_str(), ",").size(), 256u);
    EXPECT_THAT(split(std::string(3072, 'x').c_str(), ","), ElementsAre());
}

TEST(Engine_strings, match_patterns) {
    // The first ".grd" is not at the end, so the star has to give up that match and stretch to the
    // second.
    EXPECT_TRUE(pe_str_glob_match("egm96.grd.grd", "*.GRD"));
    EXPECT_TRUE(pe_str_glob_match("abc", "abc*"));
    EXPECT_TRUE(pe_str_glob_match_u(u"abc", "a?c"));
    EXPECT_FALSE(pe_str_glob_match("ac", "a?c"));
    EXPECT_FALSE(pe_str_glob_match("", "*"));
    // Trying out every way to share 200 letters among the stars would practically never end, so
    // this also guards the running time.
    EXPECT_FALSE(pe_str_glob_match(std::string(200, 'a').c_str(), "*a*a*a*a*a*a*a*a*a*a*b"));
}

TEST(Engine_strings, convert_between_encodings) {
    // Besides valid text, the cases cover a lead byte with a wrong successor, which becomes one
    // question mark together with it, a stray continuation byte and a cut-off sequence, which
    // vanish, and a four-byte character, which becomes U+FFFD. The literal before "B" is split
    // because B would otherwise count as a digit of the hex escape.
    const std::pair<const char*, std::u16string> cases[] = {{"A\xC3\xA9\xE2\x82\xAC", u"Aé€"},
                                                            {"A\xC3"
                                                             "B",
                                                             u"A?"},
                                                            {"\xA9", u""},
                                                            {"\xF0\x9F\x98\x80", u"\uFFFD"},
                                                            {"a\xE2\x82", u"a"}};
    for (const auto& [bytes, units] : cases) {
        char16_t wide[8];
        pe_str_utf8_to_uni(wide, bytes, 8);
        EXPECT_EQ(wide, units);
        EXPECT_EQ(pe_str_utf8_to_uni_len(bytes), int(units.size()));
    }
    char text[8];
    // a and é take 3 bytes; the 3 of € and the terminator would make 7, more than the 6 allowed.
    EXPECT_EQ(pe_str_uni_to_utf8(text, u"aé€", 6), 3)
        << "stops before a character that does not fit";
    EXPECT_STREQ(text, "aé");
    EXPECT_EQ(pe_strncpy(text, "aéé", 5), 3);
    EXPECT_STREQ(text, "aé");
    pe_str_uni_to_asc(text, u"\u2019\u4E2Dxy", 4);
    EXPECT_STREQ(text, "'x");
}

TEST(Engine_numbers, are_written_with_sixteen_digits) {
    // Sixteen digits hide the rounding noise of 0.30000000000000004. Plain notation reaches from
    // 1e-9 to 1e15 here, yet a number near 1e-9 with sixteen digits of its own gets an exponent.
    const std::pair<double, const char*> cases[] = {
        {0, "0.0"},
        {-0.5, "-0.5"},
        {1, "1.0"},
        {0.1, "0.1"},
        {0.30000000000000004, "0.3"},
        {0.017453292519943295, "0.0174532925199433"},
        {0.3048006096012192, "0.3048006096012192"},
        {298.257223563, "298.257223563"},
        {6378137, "6378137.0"},
        {6356752.314245179, "6356752.314245179"},
        {0.00001, "0.00001"},
        {1e-9, "0.000000001"},
        {1e-10, "1e-10"},
        {1e15, "1000000000000000.0"},
        {1e16, "1e+16"},
        {-1.234567891234567e-9, "-1.234567891234567e-09"},
        {pe_double_infinity(-1), "Inf"},
        {pe_double_nan(), "NaN"}};
    char text[PE_DTOA_MAX];
    for (const auto& [number, expected] : cases)
        EXPECT_STREQ(pe_dtoa(text, 16, number), expected);
    EXPECT_STREQ(pe_dtoa(text, 3, 12.3456), "12.3");
    EXPECT_EQ(pe_atod(" +6378137.5]"), 6378137.5);
    EXPECT_EQ(pe_snprintf(text, 8, "%s", "0123456789"), 7);
    EXPECT_STREQ(text, "012345");
}

TEST(Engine_synonyms, go_by_naming_system) {
    char out[PE_NAME_MAX], orig[PE_NAME_MAX];
    const char* epsg = "abidjan 1987 / tm 5 nw";
    EXPECT_STREQ(pe_synonym_lookup_by_syn(PE_TYPE_PROJCS, epsg, "EPSG", out, orig),
                 "Abidjan_1987_TM_5_NW");
    EXPECT_STREQ(orig, "Abidjan 1987 / TM 5 NW");
    EXPECT_STREQ(pe_synonym_lookup_by_syn(PE_TYPE_PROJCS, epsg, "*", out, orig),
                 "Abidjan_1987_TM_5_NW");
    // The same pointer comes back, which is how a caller recognises that nothing was found.
    EXPECT_EQ(pe_synonym_lookup_by_syn(PE_TYPE_PROJCS, epsg, nullptr, out, orig), epsg);
    EXPECT_STREQ(pe_synonym_lookup_by_syn(PE_TYPE_GEOGCS, "GCS_K0_1949", "!", out, orig),
                 "GCS_Kerguelen_Island_1949");
    EXPECT_STREQ(orig, "");
    const char* own = "Abidjan_1987_TM_5_NW";
    EXPECT_STREQ(pe_synonym_lookup_by_act(PE_TYPE_PROJCS, own, "EPSG", out, orig),
                 "Abidjan 1987 / TM 5 NW");
    EXPECT_EQ(pe_synonym_lookup_by_act(PE_TYPE_PROJCS, own, "*", out, orig), own);
}

TEST(Engine_synonyms, are_all_in_the_index) {
    // Visits the single-bit types up to the highest; types without synonyms have a null table and
    // are passed over.
    for (int type = 1; type <= PE_TYPE_AREAUNIT; type <<= 1) {
        const pe_synonym_tbl_t* table = pe_synonym_tbl(type);
        for (int i = 0; table && i < table->count; ++i) {
            const pe_synonym_t& entry = table->entries[i];
            // Compares addresses, so the look-up must end at this very entry's name in the table,
            // and it must do so without buffers.
            ASSERT_EQ(pe_synonym_lookup_by_syn(type, entry.synonym(), entry.naming_system(),
                                               nullptr, nullptr),
                      entry.actual());
        }
    }
}

TEST(Engine_errors, keep_the_first_of_the_highest_level_and_reach_the_routine) {
    std::vector<std::string> heard;
    pe_msg_setrtn(&heard, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE,
                  [](void* user, const pe_err_t* message) {
                      static_cast<std::vector<std::string>*>(user)->push_back(message->text);
                  });
    pe_err_t err;
    pe_err_clear(&err);
    pe_err_set(&err, PE_ERR_WARNING, PE_ERR_TYPE_DATABASE, 354, "first");
    pe_err_arg(&err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 505, "second", 'd', 7);
    // Equal in level to "second", so the record stays as it is, but the routine still hears it.
    // Code 999 has no text, and its number stands in.
    pe_err_set(&err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 999, "third");
    pe_err_arg(&err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 132, "fourth", 's',
               std::string(999, 'x').c_str());
    // The routine holds a pointer to `heard`, so it must be gone before that vector is.
    pe_msg_setrtn(nullptr, 0, 0, nullptr);
    EXPECT_STREQ(err.function, "second");
    EXPECT_THAT(heard, ElementsAre("Invalid code value: 7", "999"));
}

} // namespace
