/*
 * Cuts a line of text into runs and turns such runs into placed glyphs. script_runs and
 * direction_runs each cut the whole text by themselves, and shape takes a text with the one script
 * and direction that its caller names. It first tries the typeface's own face on the whole text;
 * if a glyph is missing, or emoji may be present, it starts again with face_runs, which picks a
 * lender for each cluster. shape_run then appends one run after another to the same Shaped_text,
 * from left to right. The ICU and HarfBuzz objects that are kept between calls belong to one
 * thread each.
 */
#include "core/raster/shaping.h"

#include "core/common/exception.h"
#include "core/raster/typeface_face.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <limits>
#include <new>
#include <string>

namespace Vorl_runtimecore::Raster {

namespace {

// ICU and HarfBuzz count in int, so a longer text has to be refused before the cast could wrap its
// length.
int length_of(std::u16string_view text) {
    if (text.size() > std::size_t(std::numeric_limits<int>::max()))
        throw Common::Out_of_range_exception("The text is too long.", Common::Library::hal);
    return int(text.size());
}

// Gives the characters of a text their scripts, one after the other.
class Script_resolver {
public:
    // USCRIPT_COMMON until the first character that has a script of its own.
    UScriptCode next(UChar32 character) {
        UErrorCode status = U_ZERO_ERROR;
        const UScriptCode own = uscript_getScript(character, &status);
        // Common and inherited have the two lowest codes, so this comparison shuts out both, and
        // negative codes too. Such characters keep the script in force.
        if (U_SUCCESS(status) && own > USCRIPT_INHERITED && own != USCRIPT_UNKNOWN) {
            // Brackets opened before the first script were noted as common. Without this step, the
            // closing one in "(a)" would bring USCRIPT_COMMON back and begin a run of its own.
            if (current_ == USCRIPT_COMMON)
                for (Bracket& bracket : open_)
                    bracket.script = own;
            current_ = own;
        } else {
            follow_brackets_(character);
        }
        return current_;
    }

private:
    struct Bracket {
        UChar32 closing;
        UScriptCode script;
    };

    // Opening brackets are stacked with the script in force before them, so a Cyrillic word in
    // brackets within Latin text gives way to Latin again at the closing bracket. A closing
    // bracket that does not match the innermost open one changes nothing.
    void follow_brackets_(UChar32 character) {
        if (u_getIntPropertyValue(character, UCHAR_BIDI_PAIRED_BRACKET_TYPE) == U_BPT_OPEN) {
            open_.push_back({u_getBidiPairedBracket(character), current_});
        } else if (!open_.empty() && open_.back().closing == character) {
            current_ = open_.back().script;
            open_.pop_back();
        }
    }

    UScriptCode current_ = USCRIPT_COMMON;
    std::vector<Bracket> open_;
};

constexpr char16_t first_hebrew = 0x590; // nothing before it runs from right to left, or joins

// Whether it is a letter, or a vowel's sign, that hangs from a bar over the whole word.
bool has_headline(UChar32 letter) {
    UErrorCode status = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(letter, &status);
    // The category matters because digits of these scripts have the script but no bar.
    return (U_GET_GC_MASK(letter) & (U_GC_L_MASK | U_GC_M_MASK)) != 0 &&
           (script == USCRIPT_DEVANAGARI || script == USCRIPT_BENGALI ||
            script == USCRIPT_GURMUKHI);
}

// ICU's short names are the four-letter codes, so USCRIPT_LATIN gives "Latn". Text without a
// script of its own gives "Zyyy".
Script tag_of(UScriptCode code) {
    return hb_tag_from_string(uscript_getShortName(code), -1);
}

// Whether a face that has all of the text may have to leave some of it to one with colours.
bool may_hold_emoji(std::u16string_view text) {
    // Looks at code units, not characters: the high surrogates 0xD83C to 0xD83E begin U+1F000 to
    // U+1FBFF, and 0xFE0F asks for the coloured form of the character before it. A yes for text
    // without emoji merely sends shape() to face_runs at once.
    return std::ranges::any_of(text, [](char16_t unit) {
        return (unit >= 0x231A && unit <= 0x2B55) || (unit >= 0xD83C && unit <= 0xD83E) ||
               unit == 0xFE0F;
    });
}

// Characters that one face shows; `lender` is its number in the typeface.
struct Face_run {
    std::size_t start;
    std::size_t length;
    unsigned lender;
};

// What is seen as one character stays together.
std::vector<Face_run> face_runs(const Typeface& typeface, std::u16string_view text) {
    std::vector<Face_run> runs;
    const int length = length_of(text);
    std::u32string together;
    // Each round takes one cluster, from `next` to `end`, and finds a face for it as a whole, so a
    // mark is not parted from its letter.
    for (int next = 0, end = 0; next < length; next = end) {
        together.clear();
        for (bool joins = true; joins && end < length;) {
            const int start = end;
            UChar32 character = 0;
            U16_NEXT(text, end, length, character);
            const int kind = u_getIntPropertyValue(character, UCHAR_GRAPHEME_CLUSTER_BREAK);
            // The first character joins whatever it is, which moves `end` on and keeps back() off
            // an empty string. After a zero width joiner the next one joins too: U+1F469 U+200D
            // U+1F4BB is one cluster of five units.
            joins = together.empty() || together.back() == 0x200D || kind == U_GCB_EXTEND ||
                    kind == U_GCB_SPACING_MARK || kind == U_GCB_ZWJ;
            if (joins)
                together.push_back(char32_t(character));
            else
                end = start;
        }
        const unsigned lender =
            typeface.find_lender(together, runs.empty() ? 0 : runs.back().lender);
        if (runs.empty() || runs.back().lender != lender)
            runs.push_back({std::size_t(next), 0, lender});
        // Measured from the run's start, so a cluster with the same lender lengthens the run. The
        // runs follow each other without gaps and cover the text.
        runs.back().length = std::size_t(end) - runs.back().start;
    }
    return runs;
}

// Appends the run at the pen behind the last glyph.
void shape_run(Shaped_text& shaped, const Font& font, std::u16string_view text, const Face_run& run,
               Script script, bool right_to_left) {
    // Reused to save allocations. The reset also clears the script and direction of the run
    // before.
    thread_local const Handle<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    hb_buffer_reset(buffer.get());
    // HarfBuzz gets the whole text and the run's place in it. Letters outside the run thus still
    // shape those at its ends, as Arabic needs where the face changes, and clusters count from the
    // start of the text.
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(text.data()),
                        length_of(text), unsigned(run.start), int(run.length));
    hb_buffer_set_script(buffer.get(), hb_script_from_iso15924_tag(script));
    hb_buffer_set_direction(buffer.get(), right_to_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    const Typeface& typeface = *font.typeface->lender(run.lender);
    hb_shape(typeface.face().shaper.get(), buffer.get(), nullptr, 0);
    // HarfBuzz does not throw when memory runs out; it marks the buffer instead.
    if (!hb_buffer_allocation_successful(buffer.get()))
        throw std::bad_alloc();

    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    const double scale = font.size / typeface.units_per_em();
    // The last pair is the pen behind the earlier runs. Its x has to be read before the resize
    // drops the pair: after 3 glyphs there are 8 numbers, of which 6 stay.
    const float left = shaped.positions.empty() ? 0 : shaped.positions.end()[-2];
    shaped.positions.resize(2 * shaped.glyphs.size());
    shaped.glyphs.reserve(shaped.glyphs.size() + count);
    shaped.char_indices.reserve(shaped.char_indices.size() + count);
    shaped.positions.reserve(shaped.positions.size() + 2 * std::size_t{count} + 2);
    double pen = 0;
    for (unsigned i = 0; i < count; ++i) {
        const Glyph_id glyph = glyphs[i].codepoint;
        // The lender goes above the low 16 bits: glyph 5 of lender 2 becomes 0x20005. A missing
        // glyph stays plain 0 whatever the lender, which is what shape() searches for.
        shaped.glyphs.push_back(glyph == 0 ? 0 : glyph | run.lender << 16);
        shaped.char_indices.push_back(glyphs[i].cluster);
        shaped.positions.push_back(left + float((pen + places[i].x_offset) * scale));
        // HarfBuzz's y points upwards.
        shaped.positions.push_back(float(-places[i].y_offset * scale));
        pen += places[i].x_advance;
    }
    shaped.positions.push_back(left + float(pen * scale));
    shaped.positions.push_back(0);
}

} // namespace

std::vector<Script_run> script_runs(std::u16string_view text) {
    std::vector<Script_run> runs;
    Script_resolver resolver;
    UScriptCode previous = USCRIPT_COMMON;
    const int length = length_of(text);
    for (int end = 0; end < length;) {
        const std::size_t start = end;
        UChar32 character = 0;
        U16_NEXT(text, end, length, character);
        const UScriptCode code = resolver.next(character);
        // While the script is still common, the first real one renames the run instead of starting
        // another: "12 ab" is one Latin run of 5. Once the resolver has found a script it does not
        // return to common, so later changes do start runs.
        if (runs.empty() || (code != previous && previous != USCRIPT_COMMON))
            runs.push_back({start, 0, tag_of(code)});
        else if (code != previous)
            runs.back().script = tag_of(code);
        runs.back().length = end - runs.back().start;
        previous = code;
    }
    return runs;
}

std::vector<Direction_run> direction_runs(std::u16string_view text) {
    if (text.empty())
        return {};
    // Surrogates lie above the bound, so a text with any takes the longer way.
    if (std::ranges::all_of(text, [](char16_t unit) { return unit < first_hebrew; }))
        return {{0, text.size(), false}};
    thread_local const Handle<UBiDi, ubidi_close> analysis(ubidi_open());
    UErrorCode status = U_ZERO_ERROR;
    // A text without any strong character counts as left to right. ICU calls do nothing once the
    // status has failed, so the one check below serves both calls.
    ubidi_setPara(analysis.get(), text.data(), length_of(text), UBIDI_DEFAULT_LTR, nullptr,
                  &status);
    const int count = ubidi_countRuns(analysis.get(), &status);
    if (U_FAILURE(status))
        throw Common::Internal_error_exception(
            "Failed to find the directions of a text: ", u_errorName(status), Common::Library::hal);
    std::vector<Direction_run> runs;
    for (int i = 0; i < count; ++i) {
        std::int32_t start = 0;
        std::int32_t length = 0;
        // `i` counts from the left, while `start` is a place in the text. Two Hebrew letters, a
        // blank and "ab" give {3, 2, false} and then {0, 3, true}.
        const UBiDiDirection direction = ubidi_getVisualRun(analysis.get(), i, &start, &length);
        runs.push_back({std::size_t(start), std::size_t(length), direction == UBIDI_RTL});
    }
    return runs;
}

// `start` must lie within the text and at the beginning of a character.
bool joins_letter_before(std::u16string_view text, std::size_t start) {
    if (text[start] < first_hebrew)
        return false;
    const auto joining_of = [](UChar32 letter) {
        return u_getIntPropertyValue(letter, UCHAR_JOINING_TYPE);
    };
    int place = int(start);
    UChar32 letter = 0;
    U16_NEXT(text, place, length_of(text), letter);
    // Stays a blank, which joins nothing, if the text begins at `start`. The loop steps back over
    // transparent marks, such as Arabic vowel signs, to the letter that carries them.
    UChar32 before = ' ';
    for (place = int(start); place > 0;) {
        U16_PREV(text, 0, place, before);
        if (joining_of(before) != U_JT_TRANSPARENT)
            break;
    }
    const int own = joining_of(letter);
    const int other = joining_of(before);
    // The letter must reach back and the one before it must reach on. Alef after beh joins, but
    // beh after alef does not, since alef joins on its right side alone.
    return ((own == U_JT_DUAL_JOINING || own == U_JT_RIGHT_JOINING || own == U_JT_JOIN_CAUSING) &&
            (other == U_JT_DUAL_JOINING || other == U_JT_LEFT_JOINING ||
             other == U_JT_JOIN_CAUSING)) ||
           (has_headline(letter) && has_headline(before));
}

Shaped_text shape(const Font& font, std::u16string_view text, Script script, bool right_to_left) {
    if (!font.typeface)
        throw Common::Null_ptr_exception("The font has no typeface.", Common::Library::hal);
    Shaped_text shaped;
    if (!may_hold_emoji(text)) {
        // Empty text ends here as well, with no glyphs and the pen at (0, 0).
        shape_run(shaped, font, text, {0, text.size(), 0}, script, right_to_left);
        if (std::ranges::find(shaped.glyphs, Glyph_id{0}) == shaped.glyphs.end())
            return shaped;
    }

    std::vector<Face_run> runs = face_runs(*font.typeface, text);
    // shape_run appends towards the right, and in text from right to left the last run is the
    // leftmost.
    if (right_to_left)
        std::ranges::reverse(runs);
    // Drops the glyphs of the first attempt.
    shaped = {};
    for (const Face_run& run : runs)
        shape_run(shaped, font, text, run, script, right_to_left);
    return shaped;
}

} // namespace Vorl_runtimecore::Raster
