#include "core/raster/typeface.h"

#include "core/common/exception.h"
#include "core/raster/typeface_face.h"

#include <fontconfig/fontconfig.h>
#include <freetype/ftbbox.h>
#include <freetype/ftoutln.h>

#include <map>
#include <mutex>
#include <tuple>

namespace Vorl_runtimecore::Raster {

namespace {

// Null unless the file holds an OpenType or TrueType face with outlines.
std::unique_ptr<Typeface::Face> open_face(const char* file, int index, Typeface::Style imitated) {
    auto face = std::make_unique<Typeface::Face>();
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library) != 0)
        return nullptr;
    face->library.reset(library);
    FT_Face source = nullptr;
    if (FT_New_Face(library, file, index, &source) != 0)
        return nullptr;
    face->glyph_source.reset(source);
    if (!FT_IS_SFNT(source) || !FT_IS_SCALABLE(source) || source->units_per_EM == 0)
        return nullptr;

    const Handle<hb_blob_t, hb_blob_destroy> blob(hb_blob_create_from_file(file));
    const Handle<hb_face_t, hb_face_destroy> tables(hb_face_create(blob.get(), index));
    if (hb_face_get_glyph_count(tables.get()) == 0)
        return nullptr;
    face->shaper.reset(hb_font_create(tables.get()));
    hb_font_make_immutable(face->shaper.get());

    const double em = source->units_per_EM;
    face->family = source->family_name ? source->family_name : "";
    face->units_per_em = source->units_per_EM;
    face->metrics = {source->ascender / em, -source->descender / em, source->height / em};
    face->imitated = imitated;
    return face;
}

int integer_of(const FcPattern* pattern, const char* name) {
    int value = 0; // stays so for a property that is absent
    FcPatternGetInteger(pattern, name, 0, &value);
    return value;
}

class Typeface_cache {
public:
    std::shared_ptr<const Typeface> find(std::string_view family, Typeface::Style style) {
        const std::lock_guard lock(mutex_);
        const Request request{family, style.bold, style.italic};
        auto known = by_request_.find(request);
        if (known == by_request_.end())
            known = by_request_.emplace(request, match_(std::string(family), style)).first;
        return known->second;
    }

private:
    using Request = std::tuple<std::string, bool, bool>;
    using Source = std::tuple<std::string, int, bool, bool>;

    std::shared_ptr<const Typeface> match_(const std::string& family, Typeface::Style style) {
        const Handle<FcPattern, FcPatternDestroy> wanted(FcPatternCreate());
        if (!family.empty())
            FcPatternAddString(wanted.get(), FC_FAMILY,
                               reinterpret_cast<const FcChar8*>(family.c_str()));
        FcPatternAddInteger(wanted.get(), FC_WEIGHT,
                            style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_NORMAL);
        FcPatternAddInteger(wanted.get(), FC_SLANT,
                            style.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
        FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
        FcDefaultSubstitute(wanted.get());

        FcResult result = FcResultNoMatch;
        const Handle<FcFontSet, FcFontSetDestroy> candidates(
            FcFontSort(nullptr, wanted.get(), FcFalse, nullptr, &result));
        for (int i = 0; candidates && i < candidates->nfont; ++i)
            if (auto typeface = open_(candidates->fonts[i], style))
                return typeface;
        throw Common::Not_found_exception("No usable font is installed.", Common::Library::hal);
    }

    std::shared_ptr<const Typeface> open_(const FcPattern* candidate, Typeface::Style style) {
        FcChar8* name = nullptr;
        if (FcPatternGetString(candidate, FC_FILE, 0, &name) != FcResultMatch)
            return nullptr;
        const char* file = reinterpret_cast<const char*>(name);
        const int index = integer_of(candidate, FC_INDEX);
        const Typeface::Style imitated{
            style.bold && integer_of(candidate, FC_WEIGHT) < FC_WEIGHT_DEMIBOLD,
            style.italic && integer_of(candidate, FC_SLANT) == FC_SLANT_ROMAN};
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

Glyph_outline read_outline(const Typeface::Face& face, Glyph_id glyph) {
    const FT_Face source = face.glyph_source.get();
    if (FT_Load_Glyph(source, glyph, FT_LOAD_NO_SCALE) != 0 ||
        source->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return {};
    FT_Outline& shape = source->glyph->outline;
    if (face.imitated.bold) { // about the middle of each stem, so that the advance still fits
        const FT_Pos strength = face.units_per_em / 24;
        FT_Outline_Embolden(&shape, strength);
        FT_Outline_Translate(&shape, -strength / 2, -strength / 2);
    }
    if (face.imitated.italic) {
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
    if (FT_Outline_Decompose(&shape, &steps, &reader) != 0 ||
        FT_Outline_Get_BBox(&shape, &box) != 0)
        return {};
    reader.outline.bounds = {box.xMin / em, -box.yMax / em, box.xMax / em, -box.yMin / em};
    reader.outline.advance = source->glyph->metrics.horiAdvance / em;
    return std::move(reader.outline);
}

} // namespace

std::shared_ptr<const Typeface> Typeface::find(std::string_view family, Style style) {
    // Never destroyed: task threads may still be drawing text while the process ends.
    static Typeface_cache& cache = *new Typeface_cache;
    return cache.find(family, style);
}

std::shared_ptr<const Typeface> Typeface::find(std::string_view family) {
    return find(family, Style{});
}

Typeface::Typeface(std::unique_ptr<Face> face) : face_(std::move(face)) {}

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
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(face_->shaper.get(), code_point, &glyph) ? glyph : 0;
}

const Glyph_outline& Typeface::outline(Glyph_id glyph) const {
    {
        const std::shared_lock reading(face_->mutex);
        if (const auto known = face_->outlines.find(glyph); known != face_->outlines.end())
            return known->second;
    }
    const std::lock_guard writing(face_->mutex);
    return face_->outlines.try_emplace(glyph, read_outline(*face_, glyph)).first->second;
}

std::vector<std::uint8_t> Typeface::table(std::uint32_t tag) const {
    if (tag == 0) // would give the whole file
        return {};
    const Handle<hb_blob_t, hb_blob_destroy> blob(
        hb_face_reference_table(hb_font_get_face(face_->shaper.get()), tag));
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(blob.get(), &length);
    return {bytes, bytes + length};
}

} // namespace Vorl_runtimecore::Raster
