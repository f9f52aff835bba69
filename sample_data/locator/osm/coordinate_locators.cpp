/*
 * Describes locators that work without records: grammars that read a position out of typed
 * coordinates or grid references. The inner symbols match the pieces and tidy their text, and the
 * outermost ones of each notation pass these to a function that makes the position. Results refer
 * to the elements of their alternative by number, counted from one, so an element added or removed
 * shifts the numbers behind it. Symbols refer to each other by name, and describe_notations joins
 * the lists of one or more notations into a description.
 */
#include "sample_data/locator/osm/common_parts.h"
#include "sample_data/locator/osm/osm_locators.h"

namespace Sample_data::Locator {

namespace {

Value without_blanks(int element_number) {
    return call("Translate", {element(element_number)}, {{"Translate::From", " \t\r\n"}});
}

// A decimal comma becomes a point, and the "O" for "Ost" an "E".
Value in_english(int element_number) {
    // The characters of both lists pair up by place: "," with ".", and "O" and "o" with "E". The
    // "+" has no partner, just as the blanks above have none, and so drops out.
    return call("Translate", {without_blanks(element_number)},
                {{"Translate::From", ",Oo+"}, {"Translate::To", ".EE"}});
}

Symbol one_of(std::string name, const std::vector<std::string>& texts, bool may_be_empty = false) {
    Symbol choice{std::move(name)};
    for (const std::string& text : texts)
        choice.alternatives.push_back({{literal(text)}});
    // An alternative without elements matches where nothing is written, which makes the sign
    // optional.
    if (may_be_empty)
        choice.alternatives.emplace_back();
    return choice;
}

// An angle yields the text d°m's, however it was written, so that a letter may be put behind it.
Symbol angle_symbol(std::string name, const char* degree_sign) {
    // Here minutes and seconds are the numbers of elements, and 0 stands for a part that was not
    // written and becomes "0". So "13,5°" yields 13.5°0'0, and 53°1'30" yields 53°1'30 from the
    // elements 1, 3 and 5.
    const auto angle = [](std::vector<Element> elements, int minutes, int seconds) {
        const auto part = [](int number) { return number ? in_english(number) : constant("0"); };
        return Alternative{std::move(elements),
                           Result{call("Concatenate", {part(1), constant("°"), part(minutes),
                                                       constant("'"), part(seconds)})}};
    };
    const Element number = symbol("Number"), degrees = symbol(degree_sign),
                  minutes = symbol("MinuteSign");
    return {std::move(name),
            {angle({number, degrees}, 0, 0), angle({number, degrees, number, minutes}, 3, 0),
             angle({number, degrees, number, minutes, number, symbol("SecondSign")}, 3, 5)}};
}

// The letter may stand before or behind the angle but always ends up behind it: with German
// letters, both "O 13,5" and "13,5 O" yield 13.5°0'0E.
Symbol angle_with_letter(std::string name, const std::string& letters) {
    const auto result = [](int angle, int letter) {
        return Result{call("Concatenate", {element(angle), in_english(letter)})};
    };
    return {std::move(name),
            {{{symbol("Angle"), pattern(letters)}, result(1, 2)},
             {{pattern(letters), symbol("Angle")}, result(2, 1)}}};
}

// Without letters the latitude comes first, and both have a fraction or a degree sign: "12 17" is
// no position.
std::vector<Symbol> degree_symbols(bool is_german) {
    // The two angles are elements 2 and 4 around the separator, since the opening bracket counts
    // even where it is empty. The caller says which is which, because the function takes the
    // longitude first, whatever the order in the text.
    const auto pair = [](const char* first, const char* second, int longitude, int latitude) {
        return Alternative{
            {symbol("Opening"), symbol(first), symbol("Comma"), symbol(second), symbol("Closing")},
            Result{call("LatLongPlugin", {element(longitude), element(3), element(latitude)}),
                   {{component("Y")}, {component("X"), ", "}},
                   "LatLong"}};
    };
    const std::string decimal = "[0-9]+[.,][0-9]+";
    const auto signed_number = [](const std::string& expression) {
        return Alternative{{pattern(expression), symbol("DegreeSign")}, Result{in_english(1)}};
    };
    const Element marked = symbol("MarkedAngle");
    // The first symbol has to be the one for the whole notation, because describe_notations links
    // to that one. "O" is read as east only in German, as it means west in languages such as
    // French.
    return {{"Degrees",
             {pair("Signed", "Signed", 4, 2), pair("Latitude", "Longitude", 4, 2),
              pair("Longitude", "Latitude", 2, 4)}},
            {"Signed",
             {signed_number(decimal),
              signed_number("[-+]" + decimal),
              {{marked}, Result{element(1)}},
              {{pattern("-"), marked}, Result{call("Concatenate", {element(1), element(2)})}}}},
            angle_with_letter("Latitude", "[NSns]"),
            angle_with_letter("Longitude", is_german ? "[EOWeow]" : "[EWew]"),
            angle_symbol("Angle", "DegreeSign"),
            angle_symbol("MarkedAngle", "DegreeMark"),
            {"Number", {{{pattern(decimal)}}, {{pattern("[0-9]+")}}}},
            one_of("Opening", {"("}, true),
            one_of("Closing", {")"}, true),
            one_of("DegreeMark", {"°", "º"}),
            one_of("DegreeSign", {"°", "º"}, true),
            one_of("MinuteSign", {"'", "′", "’"}, true),
            one_of("SecondSign", {"\"", "″", "”", "''"}, true),
            one_of("Comma", {",", ";", "/"}, true)};
}

// A reference has at least four digits: "1 Weg 12" is none.
std::vector<Symbol> grid_symbols() {
    // The letter of the band, the square and the digits follow each other, so the place of the
    // first gives all three. Near the poles there is no zone number, so the band comes first and a
    // constant takes the zone's place.
    const auto reference = [](Value zone, int band) {
        return Result{call("CreatePointMGRS",
                           {std::move(zone), element(band), element(band + 1), element(band + 2)},
                           {{"GZDand100kmIDOption", "1"}}),
                      {},
                      "MGRS"};
    };
    const Element square = pattern("[A-Za-z][A-Za-z]"), digits = symbol("GridDigits");
    // In "33U UV 1234 5678" the parts are 33, U, UV and "1234 5678". "1 Weg 12" would fit as 1, W,
    // eg and 12, but fails because GridDigits wants four digits, or two groups of at least two.
    return {{"Grid",
             {{{symbol("GridZone"), pattern("[C-Xc-x]"), square, digits},
               reference(without_blanks(1), 2)},
              {{pattern("[ABYZabyz]"), square, digits}, reference(constant("_UPS_"), 1)}}},
            {"GridZone", {{{pattern("[0-9][0-9]")}}, {{pattern("[0-9]")}}}},
            {"GridDigits",
             {{{pattern("[0-9][0-9][0-9][0-9]+")}}, {{pattern("[0-9][0-9]+ +[0-9][0-9]+")}}}}};
}

Description describe_notations(std::string text,
                               const std::vector<std::vector<Symbol>>& notations) {
    Description description{
        .properties = {{"Description", std::move(text)}},
        .single_line = single_line_input(),
        .single_line_symbol = "Line",
        .inputs = {address_inputs()[0]},
        .start_symbol = "Fields",
        .symbols = {{"Line"},
                    {"Fields", {{{switch_to("Address"), symbol("Line")}, Result{element(2)}}}}},
        .outputs = outputs_with({})};
    // "Line" is the first symbol and starts without alternatives; each notation adds one. All
    // symbols end in one list, so no name may occur in two notations. "Fields" leads to "Line" as
    // well, so the address field takes the same notations as the single line.
    for (const std::vector<Symbol>& symbols : notations) {
        description.symbols[0].alternatives.push_back({{symbol(symbols[0].name)}});
        description.symbols.insert(description.symbols.end(), symbols.begin(), symbols.end());
    }
    return description;
}

} // namespace

Description describe_coordinates(bool is_german) {
    return describe_notations("Coordinates", {degree_symbols(is_german), grid_symbols()});
}

Description describe_grid() {
    Description description = describe_notations("MGRS references", {grid_symbols()});
    // The reference is worked out from the position alone, so no data is searched. It serves both
    // as an output of its own and as the candidate's text, which would otherwise be empty in
    // reverse.
    description.reverse_geocodings = {
        {.name = "Address",
         .outputs = outputs_with({{"MGRS", component("MGRS")}}, {{component("MGRS")}}, "MGRS"),
         .plugin = "ReverseMGRS",
         .searches_data = false}};
    return description;
}

} // namespace Sample_data::Locator
