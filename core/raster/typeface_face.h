#pragma once

// Private to this library.

#include "core/raster/typeface.h"

#include <fontconfig/fontconfig.h>
#include <freetype/freetype.h>
#include <hb.h>

#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace Vorl_runtimecore::Raster {

template <auto Destroy>
struct Call {
    void operator()(auto* object) const { Destroy(object); }
};

// An object of a C library, with the function that ends it.
template <class Object, auto Destroy>
using Handle = std::unique_ptr<Object, Call<Destroy>>;

struct Typeface::Face {
    // Immutable, hence free of locks; measures in font units.
    Handle<hb_font_t, hb_font_destroy> shaper;

    std::string family;
    int units_per_em = 0;
    Font_metrics metrics;
    Style style;
    Style imitated;

    // A library of its own, so that no lock is needed between faces.
    mutable std::shared_mutex mutex;
    Handle<FT_LibraryRec_, FT_Done_FreeType> library;
    Handle<FT_FaceRec, FT_Done_Face> glyph_source;
    mutable std::unordered_map<Glyph_id, Glyph_outline> outlines;

    // The installed faces, the most similar first, found when the first character is missing. Only
    // those are open that have lent a glyph; one that cannot be opened is null. Their numbers count
    // from 1.
    mutable std::once_flag sorting;
    mutable Handle<FcFontSet, FcFontSetDestroy> others;
    mutable std::unordered_map<unsigned, std::shared_ptr<const Typeface>> lenders;
};

} // namespace Vorl_runtimecore::Raster
