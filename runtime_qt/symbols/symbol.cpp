/*
 * Gives a symbol value its behaviour on top of a shared core symbol: its type, its JSON and its
 * images. Reading goes straight to the shared core. Changes take one of two ways: `fromJson` fills
 * a clone and swaps it in, while the typed setters of the header come through `privateCore`, which
 * clones a core that is shared. Either way the other holders keep what they had.
 */
#include "runtime_qt/symbols/symbol.h"

#include "core/common/exception.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/symbol_image.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/core_values.h"

#include <QDebug>

namespace VorlRuntimeQt {

namespace {

using Core_renderer::Symbol_type;

// By SymbolType.
constexpr std::array core_symbol_types = {Symbol_type(0),
                                          Symbol_type::marker,
                                          Symbol_type::line,
                                          Symbol_type::fill,
                                          Symbol_type(2048),
                                          Symbol_type::cim,
                                          Symbol_type::composite,
                                          Symbol_type::simple_marker,
                                          Symbol_type::picture_marker,
                                          Symbol_type::texture_font,
                                          Symbol_type::text,
                                          Symbol_type::simple_line,
                                          Symbol_type::simple_fill,
                                          Symbol_type::picture_fill};

// A new QImage has uninitialised pixels, so it is filled before anybody sees it.
QImage blank_image(int width, int height) {
    QImage image(width, height, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    return image;
}

} // namespace

SymbolType Symbol::rtc_type_to_symbol_type(Symbol_type type) {
    // This has to precede the search, which would find this kind at index 9 and give
    // TextureFontMarkerSymbol.
    if (type == Symbol_type::texture_font)
        return SymbolType::TextSymbol;
    const auto found = std::ranges::find(core_symbol_types, type);
    // The index is the enum's number: `line` stands at index 2, and LineSymbol is 2. The table and
    // the enum must therefore keep the same order.
    return SymbolType(found == core_symbol_types.end() ? 0 : found - core_symbol_types.begin());
}

Symbol_type Symbol::symbol_type_to_rtc_type(SymbolType type) {
    // A negative number becomes a huge one here, so the single comparison below catches both ends;
    // 14 and -1 both end at entry 0.
    const auto index = static_cast<std::size_t>(type);
    return core_symbol_types[index < core_symbol_types.size() ? index : 0];
}

SymbolType Symbol::symbolType() const {
    return core_ ? rtc_type_to_symbol_type(core_->type()) : typeIfNull_;
}

QString Symbol::toJson() const {
    try {
        return core_ ? QString::fromStdString(core_->to_JSON()) : QString();
    } catch (const Vorl_runtimecore::Common::Exception&) {
        // Only a picture marker gets by with a warning and an empty text; for other kinds the
        // caller sees the exception.
        if (symbolType() != SymbolType::PictureMarkerSymbol)
            throw;
        qWarning() << "The picture of a symbol cannot be written:"
                   << message_of_current_exception();
        return {};
    }
}

QVariantMap Symbol::toVariantMap() const {
    QVariantMap json;
    if (core_)
        JSON_helper::load_JSON(json, toJson());
    return json;
}

void Symbol::fromJson(const QString& json) {
    // Without a core there is no kind that could read the text.
    if (!core_)
        return;
    // The core may throw halfway through the text. As that happens to the clone, `core_` still
    // holds the complete old symbol.
    Core changed = core_->clone();
    changed->from_JSON(to_core_text(json));
    core_ = std::move(changed);
}

QImage Symbol::createSymbolImage(const Geometry& geometry, int width, int height,
                                 const QColor& background) const {
    // Checked before the symbol, so even a null symbol gives a transparent image for an empty
    // geometry.
    if (geometry.isEmpty())
        return blank_image(width, height);
    const auto* const symbol = read<Core_renderer::Symbol_2D>();
    if (!symbol)
        return {};
    try {
        return to_QImage(*Vorl_runtimecore::HAL::Image_ARGB_32::create(
            symbol->get_legend_swatch(geometry.getImpl()->core()->get_geometry_type(), width,
                                      height, to_core_color(background), 0)));
    } catch (const std::exception&) {
        qWarning() << "The image of a symbol cannot be drawn:" << message_of_current_exception();
        // Widened before multiplying: 65536 by 65536 is 4294967296, which an int cannot hold. For
        // such a size not even a blank image is tried.
        const bool isTooLarge =
            qint64(width) * height > Vorl_runtimecore::Raster::Bitmap::max_pixel_count;
        return isTooLarge ? QImage() : blank_image(width, height);
    }
}

QList<QImage> Symbol::createSymbolImages(const QList<Symbol>& symbols,
                                         const QList<Geometry>& geometries, int width, int height,
                                         const QColor& background) {
    QList<QImage> images;
    if (symbols.size() == geometries.size()) {
        for (int i = 0; i < symbols.size(); ++i)
            images.append(symbols[i].createSymbolImage(geometries[i], width, height, background));
    }
    return images;
}

Core_renderer::Symbol* Symbol::privateCore() {
    // `edit` has already found a core of its kind, so `core_` is not null here. The clone must
    // come before the call below, which changes the symbol.
    if (cow_ptr<Core_renderer::Symbol>::is_shared(core_))
        core_ = core_->clone();
    // Whoever fetches the pictures of a renderer doesn't know what has been made of its symbol.
    if (auto* const picture = dynamic_cast<Core_renderer::Symbol_image*>(core_.get()))
        picture->leave_download(false);
    return core_.get();
}

// The core made here is what lets the constructor from JSON work, as `fromJson` leaves a null
// symbol alone.
MultiLayerSymbol::MultiLayerSymbol() : Symbol(Core_renderer::CIM_symbol::create()) {}

} // namespace VorlRuntimeQt
