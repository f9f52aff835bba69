/*
 * Writes a small symbol dictionary as an SQLite database, and beside it a folder of message types
 * that refer to it. One transaction creates the tables, fills in classes, label rules and two
 * helper items, and then adds the symbols through a lambda. Label rules refer to items by id and
 * symbols to label rules by lists of ids, so the helper items must keep their numbers.
 */
#pragma once

#include "core/sqlite_rs/handles/connection.h"

#include <filesystem>
#include <fstream>

namespace Testing {

// Writes "<type>.dat" and the message types "unit" and "plan" into the folder.
//
// Friendly infantry is a blue square of 18 points with a label to its right, hostile infantry a red
// one, and a headquarters has a green square below it. Lines and areas are black strokes.
inline void write_small_dictionary(const std::filesystem::path& folder, const std::string& type) {
    using Vorl_runtimecore::Sqlite_rs::Connection;
    Connection file(folder / (type + ".dat"), Connection::Access::create);
    // Items 1 and 2, the text symbol and the placement that all three rules use, have neither name
    // nor key. Rule 2 joins two fields with a dash, and rule 3 lacks its closing bracket.
    file.execute(R"(BEGIN;
        CREATE TABLE DatabaseVersion(Version); INSERT INTO DatabaseVersion VALUES ('7');
        CREATE TABLE CLASSES(ID INTEGER, NAME);
        INSERT INTO CLASSES VALUES (1, 'Point Symbol'), (2, 'Line Symbol'), (3, 'Polygon Symbol');
        CREATE TABLE LabelRules(ID INTEGER, Symbol, Expression, Placement);
        INSERT INTO LabelRules VALUES (1, 1, '[Name]', 2), (2, 1, '[speed]-[course]', 2),
                                      (3, 1, 'PL [name', 2);
        CREATE TABLE ITEMS(ID INTEGER PRIMARY KEY, CLASS INTEGER, CATEGORY, NAME, TAGS, CONTENT,
                           Key, LabelRules);
        INSERT INTO ITEMS(ID, CONTENT) VALUES
            (1, '{"type":"CIMTextSymbol","height":12,"symbol":{"type":"CIMPolygonSymbol",
                  "symbolLayers":[{"type":"CIMFill","pattern":{"type":"CIMSolidPattern",
                                                               "color":[0,0,0,255]}}]}}'),
            (2, '{"type":"CIMTrelinLabelPlacementProperties","featureType":"Point",
                  "pointPlacementMethod":"EastOfPoint","primaryOffset":15}');)");

    // The text in more goes inside the layer's object right after the color, so it has to begin
    // with a comma.
    const auto square = [](const std::string& color, const std::string& more = "") {
        return R"({"type":"CIMPointSymbol","symbolLayers":[{"type":"CIMSimpleMarker","size":18,)"
               R"("simpleMarkerType":"Square","fillColor":[)" +
               color + ",255]" + more + "}]}";
    };
    const auto stroke = [](const std::string& kind) {
        return R"({"type":")" + kind +
               R"(","symbolLayers":[{"type":"CIMSolidStroke","width":3,"color":[0,0,0,255]}]})";
    };
    const std::string line = stroke("CIMLineSymbol"), area = stroke("CIMPolygonSymbol");
    const auto add = [&](const char* key, int geometry, const char* category, const char* name,
                         const std::string& tags, const std::string& json, const char* labels) {
        // For a null id SQLite gives the next number, 3 for the first symbol. The key becomes the
        // last tag. Values are bound, so the apostrophe in "Others' acts" needs no escape.
        file.run("INSERT INTO ITEMS VALUES (NULL, ?, ?, ?, ?, ?, ?, ?)", geometry, category, name,
                 tags + ';' + key, json, key, labels);
    };
    add("SUGPU-----", 1, "Units", "Unknown", "ground", square("255,255,0"), "1");
    // No rule has the id 9, so a reader of this list has to pass over it.
    add("SFGPUCI---", 1, "Units", "Infantry F", "ground; foot", square("0,0,255"), "1;9;2");
    // The lone -1 asks for the labels of the default symbol.
    add("SHGPUCI---", 1, "Units", "Infantry H", "ground; foot;foe", square("255,0,0"), "-1");
    add("OFVPA-----", 1, "Others' acts", "100% arson", "fire_arm", square("9,9,9"), "");
    add("IFAPSCP---", 1, "Signals", "Radio", "air", square("9,9,9"), "");
    add("EFIPA-----", 1, "Incidents", "Damaged item", "fire-arm", "{\"type\":", "");
    add("WAS-PL----", 1, "Weather", "Low", "air", square("9,9,9"), "");
    // This square is centred 24 lower and reaches from -33 to -15, clear of the icon's -9 to 9.
    add("HQ_F", 1, "Modifiers", "Staff", "", square("0,255,0", R"(,"offsetY":-24)"), "");
    add("GUGPGLB---", 2, "Graphics", "Boundary U", "line", line, "3");
    add("GFGPGLB---", 2, "Graphics", "Boundary F", "line", line, "-1");
    add("GFGPOLKA--", 2, "Graphics", "Attack", "line", line, "");
    add("GFMPBCE---", 2, "Graphics", "Ford", "line", line, "");
    add("GFGPSLB---", 2, "Graphics", "Bridgehead", "line", line, "");
    add("GFTPT-----", 2, "Graphics", "Disrupt", "line", line, "");
    add("GUGPGAG---", 3, "Graphics", "Area U", "area", area, "");
    add("GFGPGAG---", 3, "Graphics", "Area F", "area", area, "");
    add("GFFPATC---", 3, "Graphics", "Round target", "area", area, "");
    // Without this the rows would be rolled back when the connection closes.
    file.execute("COMMIT");

    const std::filesystem::path types = folder / "messagetypes";
    // The two closing braces end the renderer and the message type. The type goes in unescaped, so
    // it must not hold quotes or backslashes.
    const auto rest = R"("renderer":{"type":"dictionary","dictionaryType":")" + type + "\"}}";
    std::filesystem::create_directory(types);
    std::ofstream(types / "unit.json") << R"({"type":"unit","layerName":"Units",)" << rest;
    std::ofstream(types / "PLAN.JSON") << R"({"type":"plan","layerName":"Plans",)" << rest;
    // Neither its extension nor its lone brace makes this a message type.
    std::ofstream(types / "notes.txt") << "{";
}

} // namespace Testing
