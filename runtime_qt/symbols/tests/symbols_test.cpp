/*
 * Checks that symbols behave as independent values although they share cores, and that they
 * survive JSON, views of another kind and drawing. Several tests hold on to one core or copy,
 * change another symbol and then check that the first still reads as before. Others send a symbol
 * through a factory or draw it and compare the outcome.
 */
#include "core/common/exception.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/symbols/fill_symbols.h"
#include "runtime_qt/symbols/text_symbol.h"

#include <gtest/gtest.h>

namespace VorlRuntimeQt {
namespace {

TEST(Symbols, a_change_reaches_nobody_who_shares_the_symbol) {
    SimpleLineSymbol line(Qt::blue, 2, SimpleLineSymbolStyle::Dot);
    SimpleFillSymbol fill(Qt::green, SimpleFillSymbolStyle::Cross, line);
    const Symbol::Core drawn = fill.core();
    const std::string before = drawn->to_JSON();

    line.setColor(Qt::red);
    // The outline is handed out as a value of its own, so this width never reaches the fill: its
    // outline is still 2 wide below.
    fill.outline().setWidth(9);
    fill.setColor(QColor(1, 2, 3, 4));
    // Names a style only, so the colour set just before has to survive.
    fill.fromJson(R"({"style": "vorlSFSNull"})");

    EXPECT_EQ(drawn->to_JSON(), before);
    EXPECT_TRUE(fill.outline() == SimpleLineSymbol(Qt::blue, 2, SimpleLineSymbolStyle::Dot));
    EXPECT_EQ(fill.color(), QColor(1, 2, 3, 4));
    EXPECT_EQ(fill.style(), SimpleFillSymbolStyle::Null);
}

TEST(Symbols, a_view_of_another_kind_reads_as_null_and_writes_nothing) {
    const SimpleMarkerSymbol marker;
    // A text view over a marker's core: setters write nothing, text() is null, and size() falls
    // back on the default of 15.
    TextSymbol text(marker);
    text.setText("A");
    EXPECT_TRUE(text.text().isNull());
    EXPECT_FALSE(text.textOutlineColor().isValid() || text.antiAliased());
    EXPECT_EQ(text.size(), 15);
    LineSymbol line(marker);
    line.setColor(Qt::blue);
    EXPECT_TRUE(text == marker && line == marker);

    // An empty marker keeps its kind even as a plain Symbol, and an empty fill names its own too,
    // but an empty line names only Symbol.
    EXPECT_EQ(Symbol(MarkerSymbol()).type(), SymbolType::MarkerSymbol);
    EXPECT_EQ(FillSymbol().type(), SymbolType::FillSymbol);
    EXPECT_EQ(LineSymbol().type(), SymbolType::Symbol);
    EXPECT_TRUE(marker.outline().isNull());
}

TEST(Symbols, the_factories_know_each_kind) {
    // The array holds plain Symbols, so type and JSON must survive without the derived class. The
    // text has quotes and letters beyond ASCII to test escaping and encoding.
    const Symbol symbols[] = {
        SimpleMarkerSymbol(Qt::cyan, 12, SimpleMarkerSymbolStyle::X, SimpleLineSymbol()),
        PictureMarkerSymbol(QUrl("https://host.example/a.png"), 3, 4),
        SimpleLineSymbol(),
        SimpleFillSymbol(),
        TextSymbol(Qt::red, 20, "\"Grüße\""),
        MultiLayerSymbol(R"({"type": "CIMLineSymbol", "symbolLayers": [
            {"type": "CIMSolidStroke", "width": 3, "color": [255, 0, 0, 255]}]})")};
    for (const Symbol& symbol : symbols) {
        const Symbol back = Symbol::symbolFromJson(symbol.toJson());
        EXPECT_FALSE(back.isNull());
        EXPECT_EQ(back.type(), symbol.type());
        EXPECT_EQ(back.toJson().toStdString(), symbol.toJson().toStdString());
    }
    EXPECT_EQ(Symbol::symbolFromJson(R"({"type": "VORLSMS"})").type(),
              SymbolType::SimpleMarkerSymbol);
    for (const char* unknown : {"", "[", "{}", R"({"type": "vorlXYZ"})"})
        EXPECT_TRUE(Symbol::symbolFromJson(unknown).isNull()) << unknown;
    // A core whose kind the factory does not turn into a symbol gives a null one, not an
    // exception.
    EXPECT_TRUE(Symbol::create(Core_renderer::Picture_fill_symbol::create()).isNull());

    const MultiLayerSymbol layers(R"({"type": "CIMPointSymbol", "symbolLayers": []})");
    EXPECT_EQ(Symbol::create(layers.core()).type(), SymbolType::MultiLayerSymbol);
    EXPECT_EQ(layers.toVariantMap()["type"], "CIMPointSymbol");
}

TEST(Symbols, equal_maps_share_a_core_until_one_is_changed) {
    // Builds a new map on each call, so a shared core can come only from equal content.
    const auto marker = [](const QVariant& size) {
        return Symbol::symbolFromVariantMap({{"type", "vorlSMS"},
                                             {"style", "vorlSMSCircle"},
                                             {"size", size},
                                             {"color", QVariantList{255, 0, 0, 255}}});
    };
    SimpleMarkerSymbol one(marker(9));
    const SimpleMarkerSymbol other(marker(9));
    EXPECT_EQ(one.core(), other.core());
    // Equal means of the same type too: the text 9 does not share a core with the number 9.
    for (const QVariant& size : {QVariant(10), QVariant("9")})
        EXPECT_NE(one.core(), marker(size).core());
    // The change must part this symbol from the shared core, for the other holder and for later
    // equal maps.
    one.setSize(20);
    EXPECT_EQ(other.size(), 9);
    EXPECT_EQ(SimpleMarkerSymbol(marker(9)).size(), 9);

    // Here no second symbol holds the core, yet a change written into it in place would make the
    // next equal map read 20 instead of 12.
    SimpleMarkerSymbol only(marker(12));
    only.setSize(20);
    EXPECT_EQ(SimpleMarkerSymbol(marker(12)).size(), 12);
}

TEST(Symbols, refused_JSON_changes_nothing) {
    SimpleLineSymbol line;
    EXPECT_THROW(line.fromJson(R"({"width": 7, "style": "wavy"})"),
                 Vorl_runtimecore::Common::Exception);
    EXPECT_TRUE(line == SimpleLineSymbol());
}

TEST(Symbols, a_picture_is_opaque_without_alpha_and_follows_its_URL) {
    QImage image(32, 16, QImage::Format_RGB32);
    // The top byte is 0, but Format_RGB32 has no alpha, so the marker must show ff there. Rows of
    // 32-bit pixels have no padding, so one fill covers them all.
    std::fill_n(reinterpret_cast<QRgb*>(image.bits()), 32 * 16, 0x00102030);
    PictureMarkerSymbol marker(image);
    EXPECT_EQ(marker.image().pixel(5, 5), 0xff102030);
    // The size is three quarters of the pixels: 32 * 0.75 = 24 and 16 * 0.75 = 12.
    EXPECT_EQ(QSizeF(marker.width(), marker.height()), QSizeF(24, 12));

    // The first URL leaves the given image in place; moving on to a different URL drops it.
    marker.setUrl(QUrl("https://host.example/a.png"));
    EXPECT_FALSE(marker.image().isNull());
    marker.setUrl(QUrl("https://host.example/b.png"));
    EXPECT_TRUE(marker.image().isNull());
    EXPECT_EQ(marker.url(), QUrl("https://host.example/b.png"));
    marker.setUrl(QUrl::fromLocalFile("/missing.png"));
    marker.fromJson(R"({"url": "https://host.example/a.png"})");
    EXPECT_EQ(marker.url(), QUrl("https://host.example/a.png"));

    // Opacity is held to 0 to 1, with NaN as 0. Since 0.3 must come back exactly, it cannot pass
    // through a float or an 8-bit alpha.
    for (const auto& [given, kept] :
         {std::pair(-1.0, 0.0), {0.5, 0.5}, {0.3, 0.3}, {2, 1}, {qQNaN(), 0}}) {
        marker.setOpacity(given);
        EXPECT_EQ(marker.opacity(), kept);
    }
}

TEST(Symbols, images) {
    const SimpleMarkerSymbol marker(Qt::blue, 12, SimpleMarkerSymbolStyle::Square);
    // The point lies far outside the 40 by 30 image, yet the marker appears at its centre, 20,15,
    // and the corner keeps the background.
    const QImage drawn = marker.createSymbolImage(Point(500, 500), 40, 30, Qt::yellow);
    EXPECT_EQ(drawn.size(), QSize(40, 30));
    EXPECT_EQ(drawn.pixelColor(20, 15), QColor(Qt::blue));
    EXPECT_EQ(drawn.pixelColor(1, 1), QColor(Qt::yellow));

    // An empty point gives a transparent image, without even the background colour.
    EXPECT_EQ(marker.createSymbolImage(Point(), 4, 4, Qt::red).pixel(2, 2), 0u);
    EXPECT_TRUE(Symbol().createSymbolImage(Point(0, 0), 4, 4, Qt::red).isNull());
    // Two symbols with one point do not pair up, so the result is an empty list.
    EXPECT_TRUE(
        Symbol::createSymbolImages({marker, marker}, {Point(0, 0)}, 4, 4, Qt::red).isEmpty());
}

} // namespace
} // namespace VorlRuntimeQt
