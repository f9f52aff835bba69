#include "core/raster/shaping.h"

#include "core/common/exception.h"
#include "core/raster/typeface_face.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <limits>
#include <new>

namespace Vorl_runtimecore::Raster {

namespace {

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
        if (U_SUCCESS(status) && own > USCRIPT_INHERITED && own != USCRIPT_UNKNOWN) {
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

Script tag_of(UScriptCode code) {
    return hb_tag_from_string(uscript_getShortName(code), -1);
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
    const Handle<UBiDi, ubidi_close> analysis(ubidi_open());
    UErrorCode status = U_ZERO_ERROR;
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
        const UBiDiDirection direction = ubidi_getVisualRun(analysis.get(), i, &start, &length);
        runs.push_back({std::size_t(start), std::size_t(length), direction == UBIDI_RTL});
    }
    return runs;
}

Shaped_text shape(const Font& font, std::u16string_view text, Script script, bool right_to_left) {
    if (!font.typeface)
        throw Common::Null_ptr_exception("The font has no typeface.", Common::Library::hal);
    const Handle<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(text.data()),
                        length_of(text), 0, -1);
    hb_buffer_set_script(buffer.get(), hb_script_from_iso15924_tag(script));
    hb_buffer_set_direction(buffer.get(), right_to_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_shape(font.typeface->face().shaper.get(), buffer.get(), nullptr, 0);
    if (!hb_buffer_allocation_successful(buffer.get()))
        throw std::bad_alloc();

    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    const double scale = font.size / font.typeface->units_per_em();
    Shaped_text shaped;
    shaped.glyphs.reserve(count);
    shaped.char_indices.reserve(count);
    shaped.positions.reserve(2 * std::size_t{count} + 2);
    double pen = 0;
    for (unsigned i = 0; i < count; ++i) {
        shaped.glyphs.push_back(glyphs[i].codepoint);
        shaped.char_indices.push_back(glyphs[i].cluster);
        shaped.positions.push_back(float((pen + places[i].x_offset) * scale));
        shaped.positions.push_back(float(-places[i].y_offset * scale));
        pen += places[i].x_advance;
    }
    shaped.positions.push_back(float(pen * scale));
    shaped.positions.push_back(0);
    return shaped;
}

} // namespace Vorl_runtimecore::Raster
