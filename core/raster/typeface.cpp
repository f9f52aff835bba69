/*
 * Finds installed faces through fontconfig, opens each with FreeType for its outlines and with
 * HarfBuzz for its tables and character map, and serves glyphs from both. Requests by name go
 * through one cache for the process. A character the face lacks sends `find_lender` through the
 * other installed faces, and the number it returns goes into the upper half of the glyph, by which
 * `outline` finds the lender again. The cache's mutex guards its maps; each face's own mutex
 * guards its outlines, its lenders and its FreeType state.
 */
#include "core/raster/typeface.h"

#include "core/common/exception.h"
#include "core/raster/bitmap.h"
#include "core/raster/typeface_face.h"

#include <freetype/ftbbox.h>
#include <freetype/ftoutln.h>
#include <unicode/uchar.h>

#include <cstring>

#include <map>
#include <mutex>
#include <tuple>

namespace Vorl_runtimecore::Raster {

namespace {

// Null unless the file holds an OpenType or TrueType face with outlines or coloured pictures.
std::unique_ptr<Typeface::Face> open_face(const char* file, int index, Typeface::Style imitated) {
    auto face = std::make_unique<Typeface::Face>();
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library) != 0)
        return nullptr;
    face->library.reset(library);
    FT_Face source = nullptr;
    if (FT_New_Face(library, file, index, &source) != 0)
        return nullptr;
    // Face declares `library` before `glyph_source`, so the source is ended first. That order
    // matters, since ending a FreeType library also ends the faces still open in it.
    face->glyph_source.reset(source);
    const bool has_outlines = FT_IS_SCALABLE(source) && source->units_per_EM != 0;
    // HarfBuzz needs the tables of an SFNT file. A face without outlines must have at least one
    // size of pictures, because `read_picture` takes the largest without asking whether there is
    // one.
    if (!FT_IS_SFNT(source) || !(has_outlines || (FT_HAS_COLOR(source) && source->num_fixed_sizes)))
        return nullptr;

    const Handle<hb_blob_t, hb_blob_destroy> blob(hb_blob_create_from_file(file));
    const Handle<hb_face_t, hb_face_destroy> tables(hb_face_create(blob.get(), index));
    // HarfBuzz returns an empty object rather than null when it fails, so the count of glyphs is
    // what tells. The two handles may end with this function: the font keeps its face, and the
    // face its blob.
    if (hb_face_get_glyph_count(tables.get()) == 0)
        return nullptr;
    face->shaper.reset(hb_font_create(tables.get()));
    hb_font_make_immutable(face->shaper.get());

    // FreeType's figure has a meaning only for scalable faces; for pictures HarfBuzz supplies one,
    // and the divisions below never meet a zero.
    face->units_per_em = has_outlines ? source->units_per_EM : int(hb_face_get_upem(tables.get()));
    const double em = face->units_per_em;
    face->family = source->family_name ? source->family_name : "";
    // FreeType counts the descender upwards, so it is negative below the baseline: -483 units of
    // 2048 become a descent of 0.236.
    face->metrics = {source->ascender / em, -source->descender / em, source->height / em};
    // The style as it will look, imitated or not. `find_lender` searches with it, so that borrowed
    // glyphs match in weight and slant.
    face->style = {imitated.bold || (source->style_flags & FT_STYLE_FLAG_BOLD),
                   imitated.italic || (source->style_flags & FT_STYLE_FLAG_ITALIC)};
    face->imitated = imitated;
    return face;
}

int integer_of(const FcPattern* pattern, const char* name) {
    int value = 0; // stays so for a property that is absent
    FcPatternGetInteger(pattern, name, 0, &value);
    return value;
}

Handle<FcFontSet, FcFontSetDestroy> faces_like(const std::string& family, Typeface::Style style) {
    const Handle<FcPattern, FcPatternDestroy> wanted(FcPatternCreate());
    // With no family in the pattern, the substitutions below fill in the default one. Both must
    // run before the sort, which compares only what the pattern holds.
    if (!family.empty())
        FcPatternAddString(wanted.get(), FC_FAMILY,
                           reinterpret_cast<const FcChar8*>(family.c_str()));
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_NORMAL);
    FcPatternAddInteger(wanted.get(), FC_SLANT, style.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result = FcResultNoMatch;
    // FcFalse turns trimming off. Trimming drops a face whose characters are all covered by
    // earlier ones, and with it could go a face of coloured emoji that stands behind one with
    // outlines.
    return Handle<FcFontSet, FcFontSetDestroy>(
        FcFontSort(nullptr, wanted.get(), FcFalse, nullptr, &result));
}

// Asks fontconfig's own record, so no font file is opened. The set belongs to the pattern and is
// not freed here.
bool covers(const FcPattern* candidate, char32_t character) {
    FcCharSet* characters = nullptr;
    return FcPatternGetCharSet(candidate, FC_CHARSET, 0, &characters) == FcResultMatch &&
           FcCharSetHasChar(characters, character);
}

// Whether its glyphs are coloured pictures instead of outlines.
bool has_pictures(const FcPattern* candidate) {
    FcBool colored = FcFalse; // stays so in the patterns of old font formats
    FcBool outlined = FcFalse;
    FcPatternGetBool(candidate, FC_COLOR, 0, &colored);
    FcPatternGetBool(candidate, FC_OUTLINE, 0, &outlined);
    // A face that has both counts as one with outlines, in keeping with the test on an open face
    // below.
    return colored && !outlined;
}

bool has_pictures(const Typeface& typeface) {
    return !FT_IS_SCALABLE(typeface.face().glyph_source.get());
}

// Whether these characters together are to be a coloured picture. A selector among them decides
// that, and otherwise Unicode's data.
bool is_emoji(std::u32string_view characters) {
    constexpr std::u32string_view selectors = U"\uFE0E\uFE0F"; // text, emoji
    // The first selector decides for the whole cluster. U+2600 alone is text, with U+FE0F after it
    // a picture.
    const auto selector = characters.find_first_of(selectors);
    return selector != characters.npos
               ? characters[selector] == selectors.back()
               : std::ranges::any_of(characters, [](char32_t each) {
                     return u_hasBinaryProperty(UChar32(each), UCHAR_EMOJI_PRESENTATION);
                 });
}

// Looks only in the character map, without shaping. It needs no lock, since the shaper is
// immutable.
Glyph_id own_glyph(const Typeface& typeface, char32_t character) {
    hb_codepoint_t glyph = 0;
    hb_font_t* shaper = typeface.face().shaper.get();
    return hb_font_get_nominal_glyph(shaper, character, &glyph) ? glyph : 0;
}

// Joiners, selectors and other ignorable characters count as shown without a glyph. Otherwise a
// face with every visible character of a cluster would be turned down for an invisible one.
bool shows(const Typeface& typeface, char32_t character) {
    return own_glyph(typeface, character) != 0 ||
           u_hasBinaryProperty(UChar32(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool shows_all(const Typeface& typeface, std::u32string_view characters) {
    return std::ranges::all_of(characters, [&](char32_t each) { return shows(typeface, each); });
}

// Keeps each face open under the file it came from, and apart from that the answer to each
// request, so that two names for one file share a Typeface. The private methods expect the caller
// to hold the mutex, which cannot be locked twice.
class Typeface_cache {
public:
    static Typeface_cache& instance() {
        // Never destroyed: task threads may still be drawing text while the process ends.
        static Typeface_cache& cache = *new Typeface_cache;
        return cache;
    }

    std::shared_ptr<const Typeface> find(std::string_view family, Typeface::Style style) {
        const std::lock_guard lock(mutex_);
        const Request request{family, style.bold, style.italic};
        auto known = by_request_.find(request);
        // If `match_` throws, nothing is stored, and the next request searches again.
        if (known == by_request_.end())
            known = by_request_.emplace(request, match_(std::string(family), style)).first;
        return known->second;
    }

    // Null if the file is no usable font.
    std::shared_ptr<const Typeface> open(const FcPattern* candidate, Typeface::Style style) {
        const std::lock_guard lock(mutex_);
        return open_(candidate, style);
    }

private:
    using Request = std::tuple<std::string, bool, bool>;
    using Source = std::tuple<std::string, int, bool, bool>;

    std::shared_ptr<const Typeface> match_(const std::string& family, Typeface::Style style) {
        const auto candidates = faces_like(family, style);
        // Takes the first candidate that opens and has outlines. Faces with pictures only are
        // passed over here and serve as lenders alone.
        for (int i = 0; candidates && i < candidates->nfont; ++i)
            if (auto typeface = open_(candidates->fonts[i], style);
                typeface && FT_IS_SCALABLE(typeface->face().glyph_source.get()))
                return typeface;
        throw Common::Not_found_exception("No usable font is installed.", Common::Library::hal);
    }

    std::shared_ptr<const Typeface> open_(const FcPattern* candidate, Typeface::Style style) {
        FcChar8* name = nullptr;
        if (FcPatternGetString(candidate, FC_FILE, 0, &name) != FcResultMatch)
            return nullptr;
        const char* file = reinterpret_cast<const char*>(name);
        const int index = integer_of(candidate, FC_INDEX);
        // Imitates only what was asked for and the face lacks. A bold request met by a face of
        // normal weight is emboldened, one of demibold or more is left alone, and an oblique face
        // passes for italic. An absent weight or slant reads as 0 and so counts as plain.
        const Typeface::Style imitated{
            style.bold && integer_of(candidate, FC_WEIGHT) < FC_WEIGHT_DEMIBOLD,
            style.italic && integer_of(candidate, FC_SLANT) == FC_SLANT_ROMAN};
        // The imitation is part of the key, because the same file gives other outlines with it. A
        // file that fails leaves a null entry, which is tried again on the next call.
        auto& typeface = by_source_[{file, index, imitated.bold, imitated.italic}];
        if (!typeface)
            if (auto face = open_face(file, index, imitated))
                typeface = std::make_shared<Typeface>(std::move(face));
        return typeface;
    }

    std::mutex mutex_;
    std::map<Request, std::shared_ptr<const Typeface>> by_request_;
    std::map<Source, std::shared_ptr<const Typeface>> by_source_;
};

// Collects what FreeType reports while it walks an outline. Each instance of `add` is a callback
// for one verb, with as many points as that verb takes; the division by `em` and the change of
// sign turn font units with y upwards into ems with y downwards. At 2048 units, (1024, 512)
// becomes (0.5, -0.25). Returning 0 lets the walk go on.
struct Outline_reader {
    template <Glyph_outline::Verb Verb, class... Vectors>
    static int add(const Vectors*... points, void* self) {
        auto& reader = *static_cast<Outline_reader*>(self);
        reader.outline.verbs.push_back(Verb);
        (reader.outline.points.push_back({points->x / reader.em, -points->y / reader.em}), ...);
        return 0;
    }

    double em;
    Glyph_outline outline;
};

// From the largest of the face's pictures of the glyph.
Glyph_outline read_picture(const Typeface::Face& face, Glyph_id glyph) {
    const FT_Face source = face.glyph_source.get();
    const std::span sizes(source->available_sizes, std::size_t(source->num_fixed_sizes));
    const auto largest = std::ranges::max_element(sizes, {}, &FT_Bitmap_Size::y_ppem);
    // Both calls change the state of the FreeType face, so the caller must hold its lock
    // exclusively, as `outline` does.
    if (FT_Select_Size(source, int(largest - sizes.begin())) != 0 ||
        FT_Load_Glyph(source, glyph, FT_LOAD_COLOR) != 0)
        return {};
    const FT_Bitmap& pixels = source->glyph->bitmap;
    // Pixels per em of the chosen size, which turns the picture's pixels into ems: 96 pixels at 64
    // per em are 1.5 em.
    const double em = source->size->metrics.y_ppem;
    const auto picture = Bitmap::create(int(pixels.width), int(pixels.rows));
    if (!picture || pixels.pixel_mode != FT_PIXEL_MODE_BGRA || em == 0)
        return {};
    // The pixels belong to FreeType and are overwritten by its next glyph, hence the copy. It goes
    // by rows because FreeType's may be further apart than they are long.
    for (int y = 0; y < picture->height(); ++y)
        std::memcpy(picture->row(y).data(), pixels.buffer + std::ptrdiff_t(y) * pixels.pitch,
                    picture->row_bytes());

    Glyph_outline result;
    result.bounds = Rect{0, 0, pixels.width / em, pixels.rows / em}.moved(
        source->glyph->bitmap_left / em, -source->glyph->bitmap_top / em);
    // HarfBuzz gives the advance in font units, so it is divided by the units per em and not by
    // the pixels.
    result.advance =
        hb_font_get_glyph_h_advance(face.shaper.get(), glyph) / double(face.units_per_em);
    result.picture = picture;
    return result;
}

Glyph_outline read_outline(const Typeface::Face& face, Glyph_id glyph) {
    const FT_Face source = face.glyph_source.get();
    if (!FT_IS_SCALABLE(source))
        return read_picture(face, glyph);
    // Without scaling, coordinates stay in font units and unhinted. The changes below are made in
    // FreeType's own copy of the outline, which the next load replaces.
    if (FT_Load_Glyph(source, glyph, FT_LOAD_NO_SCALE) != 0 ||
        source->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return {};
    FT_Outline& shape = source->glyph->outline;
    if (face.imitated.bold) { // about the middle of each stem, so that the advance still fits
        // For 2048 units the strength is 85. FreeType adds it to the right and the top, so moving
        // back by 42 spreads it over both sides.
        const FT_Pos strength = face.units_per_em / 24;
        FT_Outline_Embolden(&shape, strength);
        FT_Outline_Translate(&shape, -strength / 2, -strength / 2);
    }
    if (face.imitated.italic) {
        // The matrix moves a point sideways by 0x366A / 0x10000, or 0.2126, of its height: 1000
        // units up means 213 to the right. The baseline stays where it is.
        const FT_Matrix slant{0x10000, 0x0366A, 0, 0x10000}; // 12 degrees
        FT_Outline_Transform(&shape, &slant);
    }

    using enum Glyph_outline::Verb;
    const FT_Outline_Funcs steps{Outline_reader::add<move, FT_Vector>,
                                 Outline_reader::add<line, FT_Vector>,
                                 Outline_reader::add<quadratic, FT_Vector, FT_Vector>,
                                 Outline_reader::add<cubic, FT_Vector, FT_Vector, FT_Vector>,
                                 0,
                                 0};
    const double em = face.units_per_em;
    Outline_reader reader{em, {}};
    FT_BBox box{};
    // This box follows the curves themselves and not their control points, so the bounds fit the
    // ink. A blank glyph such as a space passes with no verbs and keeps its advance.
    if (FT_Outline_Decompose(&shape, &steps, &reader) != 0 ||
        FT_Outline_Get_BBox(&shape, &box) != 0)
        return {};
    // With y turned over, the highest point gives the top: from -483 to 1901 at 2048 units becomes
    // a top of -0.928 and a bottom of 0.236.
    reader.outline.bounds = {box.xMin / em, -box.yMax / em, box.xMax / em, -box.yMin / em};
    reader.outline.advance = source->glyph->metrics.horiAdvance / em;
    return std::move(reader.outline);
}

} // namespace

std::shared_ptr<const Typeface> Typeface::find(std::string_view family, Style style) {
    return Typeface_cache::instance().find(family, style);
}

std::shared_ptr<const Typeface> Typeface::find(std::string_view family) {
    return find(family, Style{});
}

Typeface::Typeface(std::unique_ptr<Face> face) : face_(std::move(face)) {}

// Defined here because the header only declares Face, and the pointer needs the whole type to
// delete it.
Typeface::~Typeface() = default;

const std::string& Typeface::family() const {
    return face_->family;
}

int Typeface::units_per_em() const {
    return face_->units_per_em;
}

const Font_metrics& Typeface::metrics() const {
    return face_->metrics;
}

Glyph_id Typeface::glyph(char32_t code_point) const {
    if (const Glyph_id own = own_glyph(*this, code_point))
        return own;
    const unsigned number = find_lender({&code_point, 1});
    // Glyph 0x24 of lender 3 becomes 0x30024. The lender is open by now, since `find_lender` opens
    // a face before it returns its number.
    return number == 0 ? 0 : own_glyph(*lender(number), code_point) | number << 16;
}

unsigned Typeface::find_lender(std::u32string_view characters, unsigned preferred) const {
    const bool as_emoji = is_emoji(characters);
    const bool own_shows_all = shows_all(*this, characters);
    if (own_shows_all && has_pictures(*this) == as_emoji)
        return 0;
    const char32_t first = characters.front();
    const auto kind = u_charType(UChar32(first));
    if (kind == U_CONTROL_CHAR || kind == U_PRIVATE_USE_CHAR)
        return 0;
    // This does not open anything; a number not yet open gives null and the search goes on. With 0
    // it repeats the test that the typeface itself has just failed.
    if (const Typeface* known = lender(preferred);
        known && has_pictures(*known) == as_emoji && shows_all(*known, characters))
        return preferred;

    // Sorting every installed face is slow, so it waits for the first need. Other threads wait
    // here until it is done, after which the list is read without a lock.
    std::call_once(face_->sorting,
                   [this] { face_->others = faces_like(face_->family, face_->style); });
    unsigned shows_all_otherwise = 0; // as a picture instead of an outline, or the reverse
    unsigned shows_first = 0;
    // Numbers start at 1, as 0 is the typeface itself, and must fit the 16 bits of the glyph's
    // upper half.
    for (int i = 0; face_->others && i < std::min(face_->others->nfont, 0xFFFF); ++i) {
        const FcPattern* candidate = face_->others->fonts[i];
        const bool is_as_wanted = has_pictures(candidate) == as_emoji;
        // Both tests use the pattern alone and spare opening the file. A face of the wrong kind is
        // of no more use once another is known to show everything.
        if ((!is_as_wanted && (own_shows_all || shows_all_otherwise != 0)) ||
            !covers(candidate, first))
            continue;
        const unsigned number = unsigned(i) + 1;
        const Typeface* other = open_lender_(number);
        // The file may fail to open or disagree with fontconfig's record, so the open face is
        // asked again.
        if (!other || !shows(*other, first))
            continue;
        if (shows_all(*other, characters)) {
            if (is_as_wanted)
                return number;
            shows_all_otherwise = number;
        }
        if (shows_first == 0)
            shows_first = number;
    }
    // No face of the wanted kind shows everything. Next best is the typeface itself in the other
    // kind, then a lender in the other kind, and last whoever has the first character, the
    // typeface before others.
    if (own_shows_all || shows_all_otherwise != 0)
        return own_shows_all ? 0 : shows_all_otherwise;
    return shows(*this, first) ? 0 : shows_first;
}

const Typeface* Typeface::lender(unsigned number) const {
    if (number == 0)
        return this;
    // The pointer outlives the lock because lenders are never removed.
    const std::shared_lock reading(face_->mutex);
    const auto known = face_->lenders.find(number);
    return known == face_->lenders.end() ? nullptr : known->second.get();
}

const Typeface* Typeface::open_lender_(unsigned number) const {
    {
        const std::shared_lock reading(face_->mutex);
        if (const auto known = face_->lenders.find(number); known != face_->lenders.end())
            return known->second.get();
    }
    // Opened without the face's lock, so readers are not held up by the file. Two threads may both
    // get here; the cache gives them the same object, and the first entry stays. A null is stored
    // too, so a bad file is not tried again for this typeface.
    auto other = Typeface_cache::instance().open(face_->others->fonts[number - 1], face_->style);
    const std::lock_guard writing(face_->mutex);
    return face_->lenders.try_emplace(number, std::move(other)).first->second.get();
}

const Glyph_outline& Typeface::outline(Glyph_id glyph) const {
    if (const unsigned number = glyph >> 16) {
        static const Glyph_outline nothing;
        const Typeface* other = lender(number);
        // The lower half alone has no lender number, so this goes one step deep and uses the
        // lender's own lock.
        return other ? other->outline(glyph & 0xFFFF) : nothing;
    }
    {
        const std::shared_lock reading(face_->mutex);
        if (const auto known = face_->outlines.find(glyph); known != face_->outlines.end())
            return known->second;
    }
    // The exclusive lock also covers the FreeType calls in `read_outline`. If another thread
    // stored the glyph in between, its entry stays. References into the map survive its growth and
    // nothing is erased, so one can be returned; a failed glyph is kept as an empty outline.
    const std::lock_guard writing(face_->mutex);
    return face_->outlines.try_emplace(glyph, read_outline(*face_, glyph)).first->second;
}

std::vector<std::uint8_t> Typeface::table(std::uint32_t tag) const {
    if (tag == 0) // would give the whole file
        return {};
    // The bytes last only as long as this blob, hence the copy. An absent table gives a blob of
    // length 0 and so an empty result.
    const Handle<hb_blob_t, hb_blob_destroy> blob(
        hb_face_reference_table(hb_font_get_face(face_->shaper.get()), tag));
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(blob.get(), &length);
    return {bytes, bytes + length};
}

} // namespace Vorl_runtimecore::Raster
