/*
 * Writes the layer descriptions of a town map as JSON text: fields, symbols, renderers and label
 * classes. Small builders fill templates through `filled`; their strings go into kinds, the kinds
 * into themes, and `Theme::description` joins it all for a layer. `Kind::matches` decides from the
 * same kinds which elements a legend entry takes, so their order matters for sorting as well as
 * for drawing. Text is inserted without escaping, so names and conditions must not contain double
 * quotes or backslashes.
 */
#include "sample_data/town_map/town_style.h"

#include <algorithm>
#include <sstream>

namespace Sample_data::Town {

namespace {

// Colours are written 0xRRGGBB, and sizes in points.
using Rgb = unsigned;

// The text with each "$" replaced by the next value.
template <class... Values>
std::string filled(std::string_view text, const Values&... values) {
    // Each value goes in at the next `$` of what is left of the text, so a `$` inside an inserted
    // value stays as it is. The text needs at least one `$` for each value: "[$,$]" with 1 and 2
    // gives "[1,2]".
    std::ostringstream out;
    // A new stream takes the global locale, which might write 0,4 or 40.000; JSON and SQL need 0.4
    // and 40000.
    out.imbue(std::locale::classic());
    const auto put = [&](const auto& value) {
        const std::size_t place = text.find('$');
        out << text.substr(0, place) << value;
        text.remove_prefix(place + 1);
    };
    (put(values), ...);
    out << text;
    return out.str();
}

std::string array_of(const auto& items, const auto& json_of) {
    std::string list;
    for (const auto& item : items)
        list += (list.empty() ? "" : ",") + json_of(item);
    return '[' + list + ']';
}

std::string color(Rgb rgb) {
    // Red is not masked, so the number must stay within 24 bits. 0xc3dcb2 gives [195,220,178,255],
    // where the last value is full opacity.
    return filled("[$,$,$,255]", rgb >> 16, rgb >> 8 & 0xff, rgb & 0xff);
}

std::string line(Rgb rgb, double width, const char* style = "Solid") {
    return filled(R"({"type":"vorlSLS","style":"vorlSLS$","color":$,"width":$})", style, color(rgb),
                  width);
}

std::string fill(Rgb rgb, const std::string& outline = "null") {
    return filled(R"({"type":"vorlSFS","style":"vorlSFSSolid","color":$,"outline":$})", color(rgb),
                  outline);
}

std::string marker(Rgb rgb, double size, const char* style = "Circle") {
    return filled(R"({"type":"vorlSMS","style":"vorlSMS$","color":$,"size":$,"outline":$})", style,
                  color(rgb), size, line(0xffffff, size / 8));
}

std::string stroke(const char* name, Rgb rgb, double width, const char* cap = "Round",
                   const char* effects = "") {
    return filled(R"({"type":"CIMSolidStroke","name":"$","color":$,"width":$,"capStyle":"$",)"
                  R"("joinStyle":"Round","effects":[$]})",
                  name, color(rgb), width, cap, effects);
}

// A line of two strokes. The layer draws all casings before any core, so that junctions are open.
Kind cased(const char* name, const std::string& core, const std::string& casing, const char* tags) {
    // The name serves twice, as the legend entry and as `symbolName`, by which `symbol_levels`
    // refers to the symbol. The core stands before the casing, as the list runs from the top down.
    return {name,
            filled(R"({"type":"CIMSymbolReference","symbolName":"$","symbol":)"
                   R"({"type":"CIMLineSymbol","symbolLayers":[$,$]}})",
                   name, core, casing),
            tags};
}

// The casing shows 0.55 points on either side of the core: a core of 2.2 has a casing of 3.3.
Kind road(const char* name, Rgb core, Rgb casing, double width, const char* tags) {
    return cased(name, stroke("core", core, width), stroke("casing", casing, width + 1.1), tags);
}

std::string symbol_levels(const std::vector<Kind>& kinds) {
    std::vector<std::string> levels;
    // The outer loop runs over the strokes, so the cores of all kinds come before all casings. For
    // Streets: Street core, Pedestrian core, Street casing, Pedestrian casing. With the loops
    // swapped, the casing of one road would cut across the core of another.
    for (const char* layer : {"core", "casing"}) {
        for (const Kind& kind : kinds)
            levels.push_back(
                filled(R"({"symbolReferenceName":"$","symbolLayerName":"$"})", kind.name, layer));
    }
    return filled(R"({"useSymbolLayerDrawing":true,"symbolLayers":$})",
                  array_of(levels, std::identity()));
}

struct Lettering {
    const char* placement;
    Rgb rgb;
    double size;
    const char* style = "normal";
    const char* weight = "normal";
};

// One label class, shown from `minimum_scale` in to `maximum_scale`, where 0 sets no limit.
// `where` stands between double quotes in the JSON, so SQL texts in it take single quotes; an
// empty one leaves no feature out.
std::string label(const Lettering& look, const std::string& where, int minimum_scale,
                  int maximum_scale = 0, const char* field = "Name") {
    return filled(R"({"labelExpression":"[$]","labelPlacement":"vorlServer$","minScale":$,)"
                  R"("maxScale":$,"useCodedValues":true,"where":"$","symbol":{"type":"vorlTS",)"
                  R"("color":$,"borderLineColor":[255,255,255,210],"borderLineSize":0.9,)"
                  R"("font":{"family":"DejaVu Sans","size":$,"style":"$","weight":"$"}}})",
                  field, look.placement, minimum_scale, maximum_scale, where, color(look.rgb),
                  look.size, look.style, look.weight);
}

// A class for each of a series of scales, with the names that first have room at that scale.
// `letters` says in SQL how many a name needs in a row.
std::string labels_with_room(const Lettering& look, int minimum_scale, const char* letters,
                             const std::string& where = "Name IS NOT NULL") {
    // An inch is 0.0254 metres and has 72 points. Times the scale, a size on the map becomes a
    // length on the ground.
    constexpr double metres_per_point = 0.0254 / 72;
    std::string classes;
    std::string not_sooner;
    // Each step takes two thirds of the scale in whole numbers: 40000, 26666, 17777 and so on down
    // to 1560, nine classes. A start of 1500 or less gives no class at all.
    for (int scale = minimum_scale; scale > 1500; scale = scale * 2 / 3) {
        // The room for the letters, in map units. For 8 points at 30000 this gives "length(Name) *
        // 38.9467", so a name of ten letters needs more than 389.467.
        const std::string needed =
            filled("$ * $", letters, 0.46 * look.size * metres_per_point * scale);
        classes += (classes.empty() ? "" : ",") +
                   label(look, where + not_sooner + " AND Room > " + needed, scale);
        // A class has no lower limit of scale, so a name that it takes keeps its label on zooming
        // in. The next class must leave that name out, or it would be labelled twice. The last
        // threshold is enough, as they fall with the scale: for ten letters of 8 points, the class
        // at 20000 that follows 30000 takes a Room over 259.644 and up to 389.467.
        not_sooner = " AND Room <= " + needed;
    }
    return classes;
}

std::string line_labels(int minimum_scale, Rgb rgb, double size, const char* style = "normal") {
    return labels_with_room({"LinePlacementCenterAlong", rgb, size, style}, minimum_scale,
                            "length(Name)");
}

// The names of areas are stacked, and may stick out a little.
std::string area_labels(int minimum_scale, Rgb rgb, double size, const std::string& where) {
    // Three letters' width is asked for whatever the name: 8 points at 40000 need a Room over 3 *
    // 51.9289, about 156.
    return labels_with_room({"PolygonPlacementAlwaysHorizontal", rgb, size, "italic"},
                            minimum_scale, "3", where);
}

std::string renderer_by_kind(const std::vector<Kind>& kinds, const auto& value_of) {
    // `value_of` gives what the field Kind holds for a kind: its name in a theme, its code in the
    // observations. Even a code is written between quotes.
    return filled(R"({"type":"uniqueValue","field1":"Kind","uniqueValueInfos":$})",
                  array_of(kinds, [&](const Kind& kind) {
                      return filled(R"({"value":"$","label":"$","symbol":$})", value_of(kind),
                                    kind.name, kind.symbol);
                  }));
}

std::string field(const std::string& name, const char* type, const std::string& more = "") {
    // `more` follows right after the closing quote of the type, so it has to be empty or begin
    // with a comma.
    return filled(R"({"name":"$","alias":"$","type":"vorlFieldType$"$})", name, name, type, more);
}

// The kinds are tried from the top, so a park that also has landuse=grass is a Park, not a Meadow.
// The ground has no tags and so matches no element. Only forests, parks and cemeteries get names.
Theme land() {
    return {
        .name = "Land",
        .kinds =
            {
                {ground_kind, fill(0xf4f1ea), ""},
                {"Forest", fill(0xc3dcb2), "landuse=forest natural=wood"},
                {"Scrub", fill(0xd3e3bf), "natural=scrub natural=heath"},
                {"Wetland", fill(0xd5e8dc), "natural=wetland natural=marsh"},
                {"Park", fill(0xcfe8bf),
                 "leisure=park leisure=garden leisure=playground leisure=golf_course "
                 "landuse=village_green landuse=recreation_ground"},
                {"Sports", fill(0xbfe0c4), "leisure=pitch leisure=stadium leisure=track"},
                {"Cemetery", fill(0xc6d8c2), "landuse=cemetery amenity=grave_yard"},
                {"Gardens", fill(0xe0eacd), "landuse=allotments landuse=orchard"},
                {"Meadow", fill(0xe3edd2), "landuse=meadow landuse=grass natural=grassland"},
                {"Farmland", fill(0xf2efdf), "landuse=farmland landuse=farm"},
                {"Sand", fill(0xf5ead0), "natural=beach natural=sand landuse=quarry"},
                {"Public", fill(0xf1e8d6), "amenity=school amenity=hospital amenity=university"},
                {"Parking", fill(0xe9e8e8), "amenity=parking aeroway=apron"},
                {"Trade", fill(0xe9e1e3),
                 "landuse=industrial landuse=commercial landuse=retail landuse=railway "
                 "landuse=garages"},
                {"Housing", fill(0xeae5dd), "landuse=residential landuse=farmyard"},
            },
        .label_classes = area_labels(
            40000, 0x4d7043, 8, "Name IS NOT NULL AND Kind IN ('Forest', 'Park', 'Cemetery')")};
}

// The kinds that take any value stand after those with single ones: a pharmacy must reach Health
// before amenity=* in Service claims it. Points have no Room, so their one label class is bound by
// scale alone.
Theme places() {
    return {.name = "Places",
            .shape = Shape_kind::point,
            .minimum_scale = 15000,
            .kinds =
                {
                    {"Food", marker(0xd98a3d, 5.5),
                     "amenity=restaurant amenity=cafe amenity=fast_food amenity=pub amenity=bar"},
                    {"Health", marker(0xcf5f62, 5.5),
                     "amenity=pharmacy amenity=doctors amenity=dentist amenity=hospital"},
                    {"Transport", marker(0x5b8fc7, 5.5),
                     "highway=bus_stop railway=station railway=halt amenity=fuel"},
                    {"Shop", marker(0xa583b8, 5.5), "shop=*"},
                    {"Sight", marker(0x4f9d86, 5.5), "tourism=* historic=*"},
                    {"Service", marker(0x8d8a85, 5.5), "amenity=* office=*"},
                },
            .label_classes = label({"PointLabelPlacementAboveCenter", 0x5f4b3a, 7}, "", 2500)};
}

} // namespace

bool Kind::matches(const Osm::Tags& element) const {
    // Cuts one tag after another off the front: "landuse=forest natural=wood" gives
    // landuse=forest, then natural=wood. An empty list never enters the loop and matches nothing.
    for (std::string_view rest = tags; !rest.empty();) {
        const std::string_view tag = rest.substr(0, rest.find(' '));
        rest.remove_prefix(std::min(tag.size() + 1, rest.size()));
        const std::string_view wanted = tag.substr(tag.find('=') + 1);
        const std::string_view value = element.get(tag.substr(0, tag.find('=')));
        // "*" takes any value but "no", so building=no is not a building.
        if (wanted == "*" ? !value.empty() && value != "no" : value == wanted)
            return true;
    }
    return false;
}

std::vector<Theme> themes() {
    constexpr Rgb water = 0xa9cfe3;
    // The dashes cut the white core of a railway, so that its darker casing shows in the gaps. The
    // butt caps there keep the dashes at their length; round ones would add half the width at both
    // ends.
    constexpr char sleepers[] = R"({"type":"CIMGeometricEffectDashes","dashTemplate":[6,6]})";
    constexpr Rgb water_name = 0x3f7396;
    // Within a theme, the special kinds stand before the general ones: Landmark before building=*,
    // and Siding before railway=rail, since a siding may have both tags.
    return {
        land(),
        {.name = "Streams",
         .shape = Shape_kind::line,
         .minimum_scale = 120000,
         .kinds = {{"River", line(water, 2.2), "waterway=river waterway=canal"},
                   {"Brook", line(water, 1.1), "waterway=stream"},
                   {"Ditch", line(0xbcd9e6, 0.6), "waterway=ditch waterway=drain"}},
         .label_classes = line_labels(27000, water_name, 8, "italic")},
        {.name = "Water",
         .kinds = {{"Water", fill(water, line(0x97c1d8, 0.4)),
                    "natural=water waterway=riverbank landuse=reservoir landuse=basin"}},
         .label_classes = area_labels(200000, water_name, 9, "Name IS NOT NULL")},
        {.name = "Buildings",
         .minimum_scale = 40000,
         .kinds = {{"Landmark", fill(0xbfae9f, line(0xa39283, 0.4)),
                    "building=church amenity=place_of_worship historic=city_gate"},
                   {"Building", fill(0xd9d0c7, line(0xc6bbb0, 0.4)), "building=*"}},
         .tag_fields = {{"Street", "addr:street"}, {"Number", "addr:housenumber"}}},
        {.name = "Paths",
         .shape = Shape_kind::line,
         .minimum_scale = 25000,
         .kinds = {{"Driveway", line(0xffffff, 1.4), "highway=service"},
                   {"Track", line(0xb9a98c, 0.7, "Dash"), "highway=track"},
                   {"Footpath", line(0xa8917f, 0.9, "Dot"),
                    "highway=footway highway=path highway=cycleway highway=steps"}}},
        {.name = "Streets",
         .shape = Shape_kind::line,
         .minimum_scale = 60000,
         .kinds = {road("Street", 0xffffff, 0xcfc9c0, 2.2,
                        "highway=residential highway=unclassified highway=living_street"),
                   road("Pedestrian", 0xefedf2, 0xcfc9c0, 2, "highway=pedestrian")},
         .tag_fields = {{"Speed", "maxspeed"}},
         .label_classes = line_labels(20000, 0x3c3a37, 7.5)},
        {.name = "Railways",
         .shape = Shape_kind::line,
         .kinds = {{"Siding", line(0xb4b2b0, 0.6),
                    "service=siding service=spur service=yard service=crossover"},
                   cased("Railway", stroke("core", 0xffffff, 0.9, "Butt", sleepers),
                         stroke("casing", 0x93918f, 1.9, "Butt"), "railway=rail")}},
        {.name = "Roads",
         .shape = Shape_kind::line,
         .kinds = {road("Motorway", 0xf0a58a, 0xc9795f, 3.6,
                        "highway=motorway highway=trunk highway=motorway_link highway=trunk_link"),
                   road("Primary", 0xfbd08d, 0xd1a25c, 3.4, "highway=primary highway=primary_link"),
                   road("Secondary", 0xfdefb2, 0xcdbb7c, 3,
                        "highway=secondary highway=secondary_link"),
                   road("Tertiary", 0xffffff, 0xbdb6ab, 2.6,
                        "highway=tertiary highway=tertiary_link")},
         .tag_fields = {{"Ref", "ref"}, {"Speed", "maxspeed"}},
         .label_classes = line_labels(30000, 0x2e2c29, 8)},
        places(),
    };
}

// The names take turns by scale: the town's gives way at 50000, where those of the quarters set
// in, and at 10000 the names of villages and quarters end too. Hamlets appear from 60000 and stay.
Theme settlements() {
    // An alpha of 0 makes the marker invisible, so only the name shows, centred on the point.
    const std::string unmarked =
        R"({"type":"vorlSMS","style":"vorlSMSCircle","color":[0,0,0,0],"size":1})";
    constexpr char on_the_spot[] = "PointLabelPlacementCenterCenter";
    const Lettering district{on_the_spot, 0x5c5750, 9, "normal", "bold"};
    return {.name = "Settlements",
            .shape = Shape_kind::point,
            .kinds = {{"Hamlet", unmarked, "place=hamlet"},
                      {"Quarter", unmarked, "place=suburb"},
                      {"Village", unmarked, "place=village"},
                      {"Town", unmarked, "place=city place=town"}},
            .label_classes =
                label({on_the_spot, 0x2e2c29, 12, "normal", "bold"}, "Kind = 'Town'", 0, 50000) +
                ',' + label(district, "Kind = 'Village'", 200000, 10000) + ',' +
                label(district, "Kind = 'Quarter'", 50000, 10000) + ',' +
                label({on_the_spot, 0x5c5750, 8}, "Kind = 'Hamlet'", 60000)};
}

std::string Theme::description() const {
    // Indexed by `Shape_kind`, so the order must follow that enum.
    constexpr const char* shape_names[] = {"Point", "Polyline", "Polygon"};
    constexpr char length[] = R"(,"length":255)";
    std::vector<std::string> fields{field("OBJECTID", "OID"), field("Kind", "String", length),
                                    field("Name", "String", length)};
    for (const Tag_field& tag : tag_fields)
        fields.push_back(field(tag.name, "String", length));
    if (has_room())
        fields.push_back(field("Room", "Integer"));
    // Only the symbols from `cased` contain "CIM" and have strokes to put in order; without one
    // the member is null.
    const bool has_levels = std::ranges::any_of(
        kinds, [](const Kind& kind) { return kind.symbol.find("CIM") != std::string::npos; });
    return filled(R"("name":"$","geometryType":"vorlGeometry$","capabilities":"Query",)"
                  R"("displayField":"Name","minScale":$,"fields":$,"drawingInfo":)"
                  R"({"renderer":$,"labelingInfo":[$],"symbolLayerDrawing":$}})",
                  name, shape_names[int(shape)], minimum_scale, array_of(fields, std::identity()),
                  renderer_by_kind(kinds, [](const Kind& kind) { return kind.name; }),
                  label_classes, has_levels ? symbol_levels(kinds) : "null");
}

std::string observations_description() {
    const std::vector<Kind> kinds{{"Tree", marker(0x2e8b45, 12), ""},
                                  {"Bird", marker(0x1f6fd0, 13, "Diamond"), ""},
                                  {"Damage", marker(0xd7301f, 13, "Triangle"), ""}};
    // The code is the place in `kinds`, counted from 1: Tree 1, Bird 2, Damage 3. It comes from
    // the address, so it must be given the element itself, not a copy.
    const auto code_of = [&](const Kind& kind) { return &kind - kinds.data() + 1; };
    const auto type_of = [&](const Kind& kind) {
        // The type Bird replaces the Count range of 1 to 100 by 1 to 10000; the others inherit it.
        const std::string count = kind.name == "Bird"
                                      ? R"({"type":"range","name":"Flock","range":[1,10000]})"
                                      : R"({"type":"inherited"})";
        return filled(R"({"id":$,"name":"$","domains":{"Count":$},"templates":[{"name":"$",)"
                      R"("description":"","drawingTool":"vorlFeatureEditToolPoint",)"
                      R"("prototype":{"attributes":{"Kind":$,"Status":"open","Count":1}}}]})",
                      code_of(kind), kind.name, count, kind.name, code_of(kind));
    };
    const std::string editable = R"(,"editable":true,"nullable":true)";
    const std::string fields[] = {
        field("OBJECTID", "OID"),
        field("GlobalID", "GlobalID", R"(,"length":38)"),
        field("Kind", "SmallInteger", editable),
        field("Status", "String",
              editable + R"(,"length":10,"domain":{"type":"codedValue","name":"Statuses",)"
                         R"("codedValues":[{"code":"open","name":"Open"},)"
                         R"({"code":"checked","name":"Checked"},{"code":"done","name":"Done"}]})"),
        field("Count", "Integer",
              editable + R"(,"domain":{"type":"range","name":"Counts","range":[1,100]})"),
        field("Seen", "Date", editable),
        field("Note", "String", editable + R"(,"length":1000)")};
    // `typeIdField` ties the field Kind to the ids of the types, so types, prototypes and renderer
    // must all use the numbers of `code_of`.
    return filled(R"("name":"Observations","geometryType":"vorlGeometryPoint","minScale":0,)"
                  R"("capabilities":"Query,Create,Update,Delete,Editing,Uploads",)"
                  R"("hasAttachments":true,"globalIdField":"GlobalID","displayField":"Note",)"
                  R"("typeIdField":"Kind","fields":$,"types":$,)"
                  R"("drawingInfo":{"renderer":$,"labelingInfo":[$]}})",
                  array_of(fields, std::identity()), array_of(kinds, type_of),
                  renderer_by_kind(kinds, code_of),
                  label({"PointLabelPlacementCenterRight", 0x222222, 8}, "", 5000, 0, "Note"));
}

} // namespace Sample_data::Town
