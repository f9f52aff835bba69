/*
 * Builds a list of named symbols for a test to draw. Small helpers join pieces of JSON text, which
 * nest: a marker's text holds the whole text of its outline, and a layer's text holds its effects.
 * Quotes stay single through all this nesting until `read` swaps them and turns the outermost text
 * into a symbol. Two functions append to one vector, first the vorl types and a composite, then
 * the CIM layers, so the order of their calls fixes each sample's place in the list.
 */
#include "core/map_renderer/symbols/tests/symbol_samples.h"

#include "core/hal/image_argb_32.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/raster/canvas.h"

#include <stdexcept>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using std::string;
using enum Symbol_sample::Shape;
using enum Symbol_sample::Likeness;

// JSON is written with single quotes here.
const string red = "[215,40,40,255]";
// `picture` repeats red, blue and yellow as numbers of its own, so a change here does not reach
// the flag.
const string blue = "[30,80,200,255]";
const string green = "[40,150,70,255]";
const string yellow = "[250,210,70,255]";
const string black = "[0,0,0,255]";

// The type is written first and without spaces, which the prefix test in `read` relies on.
// `members` comes without braces and may be empty: the comma then goes too, as in
// {'type':'CIMGradientPattern'}.
string object(const string& type, const string& members) {
    return "{'type':'" + type + "'" + (members.empty() ? "" : ",") + members + "}";
}

// The text is taken by value because the quotes are swapped in place. Every single quote is
// swapped, so a sample's words cannot hold an apostrophe: it would end the JSON string early.
Symbol_ptr read(string json) {
    std::ranges::replace(json, '\'', '"');
    const bool is_cim = json.starts_with(R"({"type":"CIM)");
    const Symbol_ptr symbol = is_cim ? CIM_symbol::create() : Symbol_2D::create(json);
    // A type that yields no symbol stops the building of the list, with the whole text in the
    // exception to show which sample it was.
    if (!symbol)
        throw std::invalid_argument(json);
    // This call is needed in both cases: `CIM_symbol::create` is given no text, so its layers can
    // only come from here.
    symbol->from_JSON(json);
    return symbol;
}

// A flag of 32 by 32 pixels that shows every mirroring and turn, in base64.
string picture() {
    const auto image = HAL::Image_ARGB_32::create(32, 32);
    Raster::Canvas canvas(image->bitmap());
    // Painted from back to front: yellow covers everything, then blue takes one side and red the
    // corner beside it. With three unequal parts, no turn or mirroring leaves the picture as it
    // was.
    canvas.draw_rect({0, 0, 32, 32}, {.color = {250, 210, 70, 255}});
    canvas.draw_rect({0, 0, 8, 32}, {.color = {30, 80, 200, 255}});
    canvas.draw_rect({8, 0, 24, 12}, {.color = {215, 40, 40, 255}});
    string text;
    image->get_encoded_data(Raster::Encoder_type::png, text);
    return text;
}

// `style` completes a name, so "Dash" becomes vorlSLSDash. Numbers are passed as text and reach
// the JSON exactly as written, with no formatting of doubles in between.
string simple_line(const string& style, const string& width, const string& color = blue) {
    return object("vorlSLS",
                  "'style':'vorlSLS" + style + "','width':" + width + ",'color':" + color);
}

// `more` is put just before the closing brace, so it has to start with a comma, as in
// ",'angle':30".
string simple_marker(const string& style, const string& more = "") {
    return object("vorlSMS", "'style':'vorlSMS" + style + "','size':21,'color':" + red +
                                 ",'outline':" + simple_line("Solid", "1.5", black) + more);
}

string simple_fill(const string& style, const string& color = green) {
    return object("vorlSFS", "'style':'vorlSFS" + style + "','color':" + color +
                                 ",'outline':" + simple_line("Solid", "1.5", black));
}

// `font` lands inside the font object and `more` after it, among the symbol's own members. Both
// need a leading comma when they are not empty.
string text(const string& words, const string& more = "", const string& family = "DejaVu Sans",
            const string& font = "") {
    return object("vorlTS", "'text':'" + words + "','font':{'family':'" + family + "','size':12" +
                                font + "}" + more);
}

// The rendering mode is a setting of the whole pipeline, not of a symbol. It is switched only
// while this symbol is read and then set to texture_font, so the samples read later get the usual
// mode.
Symbol_ptr whole_image(const string& json) {
    Vector_pipeline::set_text_rendering_mode(Text_rendering_mode::whole_image);
    const Symbol_ptr symbol = read(json);
    Vector_pipeline::set_text_rendering_mode(Text_rendering_mode::texture_font);
    return symbol;
}

void add_rest_samples(std::vector<Symbol_sample>& samples) {
    // Reads the text at once, so a bad sample throws while the list is built and not when it is
    // drawn. Symbols that need more than their JSON are pushed directly instead.
    const auto add = [&](string name, auto shape, auto likeness, const string& json) {
        samples.push_back({std::move(name), shape, likeness, read(json)});
    };
    for (const string style : {"Circle", "Cross", "Diamond", "Square", "X", "Triangle"})
        add(style, point, same, simple_marker(style));
    add("turned 30", point, same, simple_marker("Triangle", ",'angle':30"));
    add("offset", point, same, simple_marker("Square", ",'xoffset':15,'yoffset':6"));
    // Holds members only, without type or braces, so that the samples below can append an angle or
    // a colour before `object` closes it.
    const string image = "'imageData':'" + picture() + "','width':24,'height':24";
    add("picture", point, same, object("vorlPMS", image));
    add("picture 30, faint", point, same,
        object("vorlPMS", image + ",'angle':30,'color':[255,255,255,128]"));
    // The anchors are set on the finished symbol, so this sample cannot go through `add`. The
    // casts are to references: if the text gave anything but a marker, they would throw
    // std::bad_cast.
    const auto anchored = read(object("vorlPMS", image + ",'angle':30"));
    dynamic_cast<Marker_symbol&>(*anchored).set_xanchor(-16);
    dynamic_cast<Marker_symbol&>(*anchored).set_yanchor(10);
    samples.push_back({"anchored", point, same, anchored});

    add("thin", bent_line, same, simple_line("Solid", "1.125"));
    add("solid", bent_line, loose, simple_line("Solid", "3")); // the GPU's ends are flush
    for (const string style : {"Dash", "Dot", "DashDot", "DashDotDot"})
        add(style, bent_line, same, simple_line(style, "2.25"));
    // Patterns may start elsewhere on the GPU, so they are marked shifted and the test looks for
    // the best fit. The solid and null fills below have no pattern and are compared in place.
    for (const string style : {"BackwardDiagonal", "ForwardDiagonal", "Cross", "DiagonalCross",
                               "Horizontal", "Vertical"})
        add(style, area, shifted, simple_fill(style));
    add("solid fill", area, same, simple_fill("Solid", "[40,150,70,128]"));
    add("null fill", area, same, simple_fill("Null"));
    add("picture fill", area, shifted,
        object("vorlPFS", "'imageData':'" + picture() + "','width':12,'height':12"));
    // Put together with `add_symbol` from members that are each read on their own. The list of
    // temporary strings lives until the loop ends, so `member` may refer into it.
    const auto composite = Composite_symbol::create();
    for (const string& member : {simple_fill("Solid", yellow), text("Lake")})
        composite->add_symbol(read(member));
    samples.push_back({"composite", area, same, composite});

    // Starts with a comma to fit the `more` of `text`, and further members can follow it.
    const string halo = ",'borderLineSize':1.5,'borderLineColor':" + yellow;
    add("text", point, same, text("Main St"));
    add("halo", point, same, text("Main St", halo + ",'color':" + blue));
    add("left, baseline", point, same,
        text("gap", halo + ",'horizontalAlignment':'left','verticalAlignment':'baseline'"));
    add("right, top", point, same,
        text("gap", ",'horizontalAlignment':'right','verticalAlignment':'top'"));
    // The doubled backslash leaves a backslash and an n in the JSON, which its parser turns into a
    // line break. A raw line break inside a JSON string would not be valid.
    add("two lines, 20", point, same, text("Old\\nTown", halo + ",'angle':20"));
    add("styles", point, same,
        text("Ferry", "", "DejaVu Serif",
             ",'weight':'bold','style':'italic','decoration':'underline'"));
    add("background", point, same,
        text("Pier 7", ",'backgroundColor':" + yellow,
             "Nimbus Sans")); // leaves a gap between lines
    // Has to be read under the other rendering mode, so it goes round `add`, which would call
    // `read` in the usual one.
    samples.push_back(
        {"one image", point, same, whole_image(text("Main St", halo + ",'angle':-20"))});
    // These scripts need more than one glyph after another: Arabic joins its letters and runs from
    // right to left, Hebrew here changes direction before the Latin part, Devanagari forms
    // conjuncts and reorders vowels, and Thai stacks marks above its letters.
    add("Arabic", point, same, text("مَدِينة السلام", halo));
    add("Hebrew, Latin", point, same, text("שָׁלוֹם St 5", halo));
    add("Devanagari", point, same, text("दिल्ली क्षेत्र", halo, "Lohit Devanagari"));
    add("Thai", point, same, text("กรุงเทพฯ น้ำที่", halo, "Garuda"));
}

// The topmost layer first.
string cim(const string& kind, const string& layers) {
    return object("CIM" + kind + "Symbol", "'symbolLayers':[" + layers + "]");
}

string effect(const string& name, const string& members) {
    return object("CIMGeometricEffect" + name, members);
}

// An argument for `more` replaces the default and is not added to it, so a caller who passes other
// members must name the cap style again if butt caps are wanted.
string stroke(const string& color, const string& width, const string& effects = "",
              const string& more = ",'capStyle':'Butt'") {
    return object("CIMSolidStroke",
                  "'color':" + color + ",'width':" + width + ",'effects':[" + effects + "]" + more);
}

// `pattern` is the middle of a name: "Hatch" becomes CIMHatchPattern. The effects belong to the
// fill layer, not to the pattern inside it.
string fill(const string& pattern, const string& members, const string& effects = "") {
    return object("CIMFill", "'pattern':" + object("CIM" + pattern + "Pattern", members) +
                                 ",'effects':[" + effects + "]");
}

string solid(const string& color, const string& effects = "") {
    return fill("Solid", "'color':" + color, effects);
}

string dot(const string& size, const string& more = "") {
    return object("CIMSimpleMarker", "'size':" + size + ",'fillColor':" + red + more);
}

// A pennant that points to the right, with its pole above the middle.
string pennant(const string& size, const string& more = "") {
    // The ring repeats its first point to close itself and reaches exactly to the frame below,
    // from -5 to 5 both ways. It has no symmetry, so a marker that is mirrored or turned wrongly
    // can be told from a right one.
    const string graphic = object(
        "CIMMarkerGraphic", "'geometry':{'rings':[[[-5,-5],[-5,5],[-2,5],[-2,2],[5,0],[-5,-5]]]},"
                            "'symbol':" +
                                cim("Polygon", solid(red)));
    return object("CIMVectorMarker", "'size':" + size +
                                         ",'frame':{'xmin':-5,'ymin':-5,'xmax':5,'ymax':5},"
                                         "'markerGraphics':[" +
                                         graphic + "]" + more);
}

// `members` go to the placement, not to the layer around it. To give the layer itself more
// members, `with_effect` edits the finished text.
string placed(const string& placement, const string& members,
              const string& marker = pennant("10")) {
    return object("CIMPlacedPointSymbols",
                  "'pointSymbolPlacementEffect':" + object(placement, members) +
                      ",'pointSymbol':" + cim("Point", marker));
}

// Unlike elsewhere, `more` takes no leading comma and must not be empty, because the comma before
// it is always written. The letters are painted by a polygon symbol, here a black fill.
string text_layer(const string& words, const string& more) {
    return object("CIMTextLayer", "'text':'" + words +
                                      "','fontFamilyName':'DejaVu Sans','height':9,"
                                      "'symbol':" +
                                      cim("Polygon", solid(black)) + "," + more);
}

void add_cim_samples(std::vector<Symbol_sample>& samples) {
    // Takes layers only and wraps them in the symbol that suits the shape: point gives
    // CIMPointSymbol, area CIMPolygonSymbol, and both kinds of line CIMLineSymbol.
    const auto add = [&](string name, auto shape, auto likeness, const string& layers) {
        const char* kind = shape == point ? "Point" : shape == area ? "Polygon" : "Line";
        samples.push_back({std::move(name), shape, likeness, read(cim(kind, layers))});
    };
    const string url = "'url':'data:image/png;base64," + picture() + "'";
    // Layers are listed from the top down. The guide has its comma in front and goes last, beneath
    // what is tested, to show the untouched path; the outline has its comma behind and goes first,
    // on top.
    const string guide = "," + stroke(blue, "0.75");
    const string outline = stroke(black, "0.75") + ",";

    add("two markers", point, same,
        dot("9") + "," +
            object("CIMSimpleMarker", "'size':21,'simpleMarkerType':'Square','rotation':20,"
                                      "'fillColor':" +
                                          yellow +
                                          ",'outlineWidth':1.5,"
                                          "'outlineColor':" +
                                          black));
    add("vector, 30, offset", point, same, pennant("24", ",'rotation':30,'offsetX':12"));
    add("character", point, same,
        object("CIMCharacterMarker",
               "'size':27,'fontFamilyName':'DejaVu Sans','characterIndex':9992,"
               "'symbol':" +
                   cim("Polygon", solid(blue))));
    add("picture marker", point, same, object("CIMPictureMarker", url + ",'size':18,'scaleX':2"));
    // The graphic's geometry is a single point, so its symbol is a point symbol with text above a
    // dot. The angle of 0 fills the member that `text_layer` requires.
    const string lettered =
        object("CIMMarkerGraphic",
               "'geometry':{'x':0,'y':0},'symbol':" +
                   cim("Point", text_layer("Camp site", "'angle':0") + "," + dot("9")));
    add("text in marker", point, same,
        object("CIMVectorMarker", "'markerGraphics':[" + lettered + "]"));
    add("text north", point, same,
        text_layer("Peak", "'textPlacement':{'type':'point','method':'north','offset':2}") + "," +
            dot("9"));
    // The placement sits on the group and not on the text, which carries an alignment instead.
    add("aligned group", point, same,
        object("CIMGroupLayer",
               "'textPlacement':{'type':'point','method':'centered'},'symbolLayers':[" + dot("9") +
                   "," +
                   text_layer("Spring", "'alignment':{'type':'Anchor','srcAnchorX':'Right',"
                                        "'srcAnchorY':'Center','dstAnchorX':'Left',"
                                        "'dstAnchorY':'Center'}") +
                   "]"));
    add("text on line", straight_line, same,
        text_layer("Creek", "'textPlacement':{'type':'line','method':'straight','offset':3}") +
            guide);
    add("text in area", area, same,
        outline + text_layer("Park", "'textPlacement':{'type':'area','method':'horizontal'}"));

    // The narrow yellow stroke lies on the wide black one and leaves (6 - 3) / 2 = 1.5 of black on
    // each side.
    add("casing", bent_line, same, stroke(yellow, "3") + "," + stroke(black, "6"));
    add("square, miter", bent_line, loose, // the GPU's ends are flush, its joins rounded
        stroke(blue, "6", "", ",'capStyle':'Square','joinStyle':'Miter'"));
    // The effects change only the red stroke. The guide below keeps the original path, so that a
    // shift, cut or turn shows against it.
    const auto add_effect = [&](string name, auto shape, auto likeness, const string& effects) {
        add(std::move(name), shape, likeness, stroke(red, "1.5", effects) + guide);
    };
    const string dashes = effect("Dashes", "'dashTemplate':[9,3]");
    const string offset = effect("Offset", "'offset':6,'joinStyle':'Round'");
    add_effect("dashes", straight_line, same, dashes);
    add_effect("dashes, fitted", bent_line, same,
               effect("Dashes", "'dashTemplate':[6,3,1.5,3],'lineDashEnding':'HalfPattern'"));
    // Here the effects belong to the symbol and not to a layer. `cim` writes layers only, so the
    // object is spelled out. The stroke is half transparent, so dashes that overlapped would show
    // darker.
    samples.push_back(
        {"dashes of all", bent_line, same,
         read(object("CIMLineSymbol", "'effects':[" + dashes + "],'symbolLayers':[" +
                                          stroke("[215,40,40,128]", "6", "", ",'capStyle':'Butt'") +
                                          "]"))});
    add_effect("offset", bent_line, same, offset);
    add_effect("dashes, offset", straight_line, same, dashes + "," + offset);
    // One dash and its gap take 20 + 4 = 24. The trailing comma lets a second effect follow in the
    // same array.
    const string long_dashes = effect("Dashes", "'dashTemplate':[20,4]") + ",";
    add_effect("dashes, jog", straight_line, same,
               long_dashes + effect("Jog", "'length':18,'angle':225,'position':50"));
    add_effect("dashes, rotate", straight_line, same, long_dashes + effect("Rotate", "'angle':30"));
    add_effect("dashes, taper", straight_line, tiled,
               long_dashes + effect("TaperedPolygon", "'fromWidth':9,'toWidth':9"));
    add_effect("offset curve x 2", bent_line, same, effect("OffsetCurve", "'offset':-4,'count':2"));
    add_effect("cut", bent_line, same, effect("CutCurve", "'beginCut':12,'endCut':24"));
    add_effect("jog", straight_line, same, effect("Jog", "'length':18,'angle':225,'position':50"));
    add_effect("rotate", straight_line, same, effect("Rotate", "'angle':30"));
    for (const string form : {"Sinus", "Square", "Triangle"})
        add_effect(form + " wave", straight_line, form == "Triangle" ? same : tiled,
                   effect("Wave", "'period':15,'amplitude':9,'waveform':'" + form + "'"));
    // The fixed seed is what makes a random wave comparable between two drawings.
    add_effect("random wave", straight_line, same,
               effect("Wave", "'period':15,'amplitude':9,'waveform':'Random','seed':3"));
    for (const string form : {"OpenEnded", "Block", "Crossed"})
        add_effect(form + " arrow", straight_line, same,
                   effect("Arrow", "'width':9,'geometricEffectArrowType':'" + form + "'"));
    // The effect makes a polygon of the line, so a fill can paint it although the shape is a line.
    add("taper", bent_line, same,
        solid(green, effect("TaperedPolygon", "'fromWidth':6,'toWidth':6")));
    add_effect("without effect", area, same,
               effect("Buffer", "'size':3") + "," + effect("Donut", "'width':3") + "," +
                   effect("EnclosingPolygon", "") + "," + effect("Move", "'xOffset':3"));

    const string on_line = "CIMPointSymbolPlacement";
    add("along line", straight_line, tiled,
        placed(on_line + "AlongLineSameSize", "'placementTemplate':[15],'angleToLine':true,"
                                              "'endings':'WithHalfGap'") +
            guide);
    add("extremities", bent_line, same,
        placed(on_line + "AtExtremities", "'extremityPlacement':'Both','angleToLine':true") +
            guide);
    add("decorations", bent_line, same,
        placed(on_line + "Decorations", "'positionArray':[0.1,0.5,0.9],'positionAsRatio':true,"
                                        "'angleToLine':true,'offset':4") +
            guide);
    add("on line", bent_line, same,
        placed(on_line + "OnLine", "'relativeTo':'LineMiddle','angleToLine':true") + guide);
    // Puts the effects before the last character, which must be the layer's closing brace:
    // {'type':'A'} becomes {'type':'A','effects':[...]}. The layer needs at least one member
    // already, because a comma is written first.
    const auto with_effect = [](string layer, const string& effects) {
        return layer.insert(layer.size() - 1, ",'effects':[" + effects + "]");
    };
    add("reversed, start", bent_line, same,
        with_effect(placed(on_line + "OnLine", "'relativeTo':'LineBeginning','angleToLine':true"),
                    effect("Reverse", "'reverse':true")) +
            guide);
    add("vertices", bent_line, same,
        placed(on_line + "OnVertices", "'placeOnRegularVertices':true,'placeOnEndPoints':true") +
            guide);
    // The test's bent line has inside angles of about 74 and 118 degrees at its two corners, both
    // below the tolerance of 120. A less bent line could change what this sample shows.
    add("control points", bent_line, same,
        with_effect(placed(on_line + "OnVertices", "'placeOnControlPoints':true", dot("6")),
                    effect("AddControlPoints", "'angleTolerance':120")) +
            guide);
    add("centre", area, same, outline + placed("CIMFillPlacementPolygonCenter", "'offsetY':9"));
    const string grid = "'stepX':12,'stepY':9,'shiftOddRows':true";
    add("inside", area, shifted,
        outline + placed("CIMFillPlacementInsidePolygon", grid, pennant("6")));

    const string hatch_line = "'lineSymbol':" + cim("Line", stroke(green, "1.5"));
    add("hatch", area, shifted, outline + fill("Hatch", hatch_line + ",'separation':6"));
    add("hatch 30", area, shifted,
        outline + fill("Hatch", hatch_line + ",'separation':6,'rotation':30"));
    add("marker pattern", area, shifted,
        outline + fill("Marker", "'symbol':" + cim("Point", dot("4.5")) + ",'markerPlacement':" +
                                     object("CIMFillPlacementInsidePolygon",
                                            "'stepX':7.5,'stepY':7.5,'gridAngle':20")));
    add("tiled", area, shifted, outline + fill("Tiled", url + ",'height':12,'scaleX':1"));
    // No members at all, so everything about the gradient is left to its defaults.
    add("gradient", area, same, fill("Gradient", ""));
    // The fill draws back by 3 while the outline, 0.75 wide, stays centred on the edge. That
    // leaves a gap of 3 - 0.375 = 2.625 between them.
    add("shrunk fill", area, same, outline + solid(green, effect("Offset", "'offset':-3")));
}

} // namespace

// Reads every text anew on each call, so callers do not share symbols. A sample's index sets its
// cell on the sheet, so one inserted early moves all that follow.
std::vector<Symbol_sample> symbol_samples() {
    std::vector<Symbol_sample> samples;
    add_rest_samples(samples);
    add_cim_samples(samples);
    return samples;
}

} // namespace Vorl_runtimecore::Map_renderer
