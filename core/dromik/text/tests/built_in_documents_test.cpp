/*
 * Checks the built-in documents of each language by wording their strings on a leg that gains
 * names step by step, and by comparing them with English. Each parameterised test loads a style
 * and its language document, makes a Text_generator_factory from the two, and words the created
 * generators with a Worded_leg. The checks find leftover rule signs, bad spacing, lost names and
 * equal texts for left and right.
 */
#include "core/common/string_utils.h"
#include "core/dromik/text/built_in_documents.h"
#include "core/dromik/text/tests/worded_leg.h"
#include "core/dromik/text/text_generator_factory.h"

#include <gmock/gmock.h>
#include <set>
#include <unicode/uchar.h>

namespace Vorl_runtimecore::Dromik {
namespace {

using testing::HasSubstr;

TEST(Built_in_documents, are_found_by_their_exact_names) {
    EXPECT_THAT(directions_languages(),
                testing::ElementsAre("ar", "de", "en", "es", "fr", "he", "it", "ja", "ko", "lt",
                                     "nl", "pl", "pt-BR", "pt-PT", "ru", "sv", "zh-CN"));
    // A style may be asked for by a short name or by its id, with the same document as result.
    EXPECT_EQ(directions_document("campus", "de").value(), directions_document("DK Doruza", "de"));
    EXPECT_THAT(directions_document("navigation").value(), HasSubstr("conflictResolver"));
    // A language is not found by the first part of its code: pt-BR and pt-PT exist, but not pt.
    EXPECT_FALSE(directions_document("desktop", "pt"));
    EXPECT_FALSE(directions_document("walking", "en"));
}

// The strings that stand for a whole maneuver or event.
std::set<std::string> sentences_of(const Directions_configuration::Style& style) {
    std::set<std::string> ids;
    for (const auto& evaluator : style.evaluators) {
        for (const auto& instruction : evaluator.instructions)
            ids.insert({instruction.resource, instruction.alternate_resource});
    }
    for (const auto& landmark : style.landmarks)
        ids.insert(landmark.resource);
    ids.erase("");
    return ids;
}

void expect_sentence(const std::string& text) {
    char32_t first = 0;
    ASSERT_GT(Common::read_C32_from_UTF8(text, first), 0u);
    // Scripts without case have no capitals, so the first character need only be a letter or digit
    // that is not lower case.
    EXPECT_TRUE(u_isalnum(first) && !u_islower(first)) << text;
    EXPECT_FALSE(text.ends_with(' ') || text.ends_with(',')) << text;
    for (const char* flaw : {"  ", " ,", "()", "（）"})
        EXPECT_EQ(text.find(flaw), std::string::npos) << text;
}

// Also with an angle in each sector, on roads without names, with names, and with signposts.
void expect_wording(const Text_generator& generator, bool is_sentence) {
    Worded_leg leg;
    leg.classify();
    leg.result.set_extra(Extra_data_type::restriction_name, std::string("Toll"));
    leg.result.set_extra(Extra_data_type::landmark_name, std::string("Yew"));
    // The steps add to the same leg, so their order matters: if furnish came first, no text would
    // be tried on roads without names.
    for (const auto enrich :
         {&Worded_leg::classify, &Worded_leg::furnish, &Worded_leg::add_signpost}) {
        (leg.*enrich)();
        for (const double angle : {0, 10, 30, 90, 150, 180, 200, 270, 330, 350, 360}) {
            leg.result.turn_angle = angle;
            const std::string text = leg.word(generator);
            EXPECT_EQ(text.find_first_of("{}[]#@%*|\">"), std::string::npos) << text;
            // A string that is not a sentence may be empty or begin in lower case, so it is worded
            // just once for each step, at angle 0.
            if (!is_sentence)
                break;
            expect_sentence(text);
        }
    }
}

class Built_in_language : public testing::TestWithParam<std::string> {};

TEST_P(Built_in_language, words_every_string_of_every_style) {
    const std::pair<const char*, std::size_t> sizes[]{
        {"DK Desktop", 183}, {"DK Navigation", 180}, {"DK Doruza", 249}};
    for (const auto& [style_id, size] : sizes) {
        const auto style = Directions_configuration::create_by_id(style_id);
        const auto language =
            Directions_resources::load_from_string(*directions_document(style_id, GetParam()));
        EXPECT_EQ(language->id, GetParam());
        EXPECT_EQ(language->style_id, style_id);
        // The map drops repeated ids, so the sizes count distinct strings, and a string that is
        // added to a style must be counted above.
        EXPECT_EQ(std::map(language->strings.begin(), language->strings.end()).size(), size);

        Text_generator_factory factory(*style, *language);
        for (const auto& string : language->strings) {
            SCOPED_TRACE(string.first);
            expect_wording(*factory.create(string.first), false);
        }
        for (const std::string& id : sentences_of(*style)) {
            SCOPED_TRACE(id);
            expect_wording(*factory.create(id), true);
        }
        // These strings are only built here, not worded, which is enough to find a missing id or a
        // broken rule.
        for (const auto& group : style->formatting.groups) {
            for (const auto& resource : group.resources)
                EXPECT_NO_THROW(factory.create(resource.second)) << resource.second;
        }
    }
}

// A phrase that is copied from its neighbour, or that drops its gap, misleads without failing.
TEST_P(Built_in_language, tells_sides_apart_and_names_the_road) {
    for (const std::string& style_id : Directions_configuration::get_styles()) {
        const auto style = Directions_configuration::create_by_id(style_id);
        const auto language =
            Directions_resources::load_from_string(*directions_document(style_id, GetParam()));
        const auto english =
            Directions_resources::load_from_string(*directions_document(style_id, "en"));
        Text_generator_factory factory(*style, *language);
        Text_generator_factory english_factory(*style, *english);
        Worded_leg leg;
        leg.furnish();
        leg.add_signpost();

        for (const auto& string : language->strings) {
            const std::string& id = string.first;
            const std::string text = leg.word(*factory.create(id));
            const std::string english_text = leg.word(*english_factory.create(id));
            // A name must appear in both languages or in neither, so a gap lost in translation
            // shows up as a difference.
            for (const char* name :
                 {"Birch", "Oak", "Elm", "Home", "Wood", "Yew", "A7", "Pine", "12"})
                EXPECT_EQ(text.find(name) != text.npos, english_text.find(name) != text.npos) << id;

            // The English fork has its side in a string of its own.
            const std::size_t side = id.find("Left");
            if (side != id.npos && english_text != "keep") {
                // Replaces the 4 characters of Left, so an id that gets here needs a twin with
                // Right in the same place.
                const std::string mirrored = std::string(id).replace(side, 4, "Right");
                EXPECT_NE(text, leg.word(*factory.create(mirrored))) << id;
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, Built_in_language, testing::ValuesIn(directions_languages()));

} // namespace
} // namespace Vorl_runtimecore::Dromik
