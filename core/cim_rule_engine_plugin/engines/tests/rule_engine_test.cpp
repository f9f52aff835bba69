/*
 * Runs the rule engines against small dictionary files written to temporary folders, mostly
 * through Symbol_dictionary, as a caller would. Most tests share one "mil2525c" dictionary, which
 * is built on first use and then kept. Tests that need a changed or broken file write their own,
 * so that the shared one stays as it was.
 */
#include "core/cim_rule_engine/symbol_dictionary.h"
#include "core/cim_rule_engine/tests/small_dictionary.h"
#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"
#include "core/common/exception.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/references/spatial_reference.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {
namespace {

using Cim_rule_engine::Symbol_dictionary;

Symbol_dictionary& small_dictionary() {
    // The folder is declared before the dictionary, so it is destroyed after it and the file
    // outlasts its user. Both are initialized once, even if two threads make the first call
    // together.
    static const Testing::Temporary_folder folder;
    static const auto dictionary = [] {
        Testing::write_small_dictionary(folder.path(), "mil2525c");
        Symbol_dictionary::register_rule_engine("mil2525c", Mil2525c_rule_engine::create);
        return Symbol_dictionary::get_instance_by_name("mil2525c", folder.path() / "");
    }();
    return *dictionary;
}

std::string keys_of(const std::string& code) {
    std::string keys;
    // The attribute is spelled "Sic" here and "sic" elsewhere, which also checks that the letter
    // case of its name does not matter.
    for (const auto& [key, part] : small_dictionary().construct_cim_symbol({{"Sic", code}}))
        keys += (keys.empty() ? "" : " ") + key;
    return keys;
}

Texts labels_of(const Attribute_map& attributes) {
    Texts texts;
    const auto parts = small_dictionary().construct_cim_symbol(attributes);
    // Only the first part's labels are read; at() throws if the symbol has no parts, which fails
    // the test.
    for (const auto& label : parts.at(0).second->labels())
        texts.push_back(label.text);
    return texts;
}

TEST(Rule_engine, composes_a_code_of_an_icon_and_modifiers) {
    // In the first case 'a' and 'e' at positions 11 and 12 give "HQ_F" and "SE-" once the code is
    // in upper case. In the second, identity 'A' and status 'A' still find the icon stored under
    // 'F' and 'P'. "EFIDA-----AE---" gets no "SD" for its status 'D', because add_damaged does not
    // accept scheme 'E'. "SDGPUCI---H" has just the 11 characters that an installation needs, and
    // is too short for an echelon.
    const std::pair<const char*, const char*> cases[] = {
        {"sfgpuci---ae---", "SFGPUCI--- HQ_F SE-"},
        {"SAGAUCI----K---", "SFGPUCI--- SK"},
        {"SNGPUCI---DF---", "SFGPUCI--- SF- SE HQ_N SFF"}, // there is no neutral icon
        {"SHGPUCI---HB---", "SHGPUCI--- SF- SINSTALLH"},
        {"SFGPUCI---NL---", "SFGPUCI--- SNL"},
        {"SKGXUCI---MO---", "SHGPUCI--- FAKER SX SMO"},
        {"SDGPUCI---H", "SFGPUCI--- EX_F SINSTALLF"},
        {"IJADSCP---AE---", "IFAPSCP--- JOKER SD"},
        {"EFIDA-----AE---", "EFIPA-----"},
        {"OFVPZZ-----A---", "SUGPU----- SA"}, // unknown, and yet to be seen
        {"WAS-PL----P----", "WAS-PL----"},
        {"GFGPGLB----K--X", "GFGPGLB--- SK/L"},
        {"GFGPGAG----F--X", "GFGPGAG--- SFF/A"},
        {"SFGPUCI--", "SUGPU-----"},
        {"SF'PU'CI--' OR 1", "SUGPU-----"},
        {"", "SUGPU-----"},
        {"hq_f", "HQ_F"}};
    for (const auto& [code, keys] : cases)
        EXPECT_EQ(keys_of(code), keys) << code;
    // No code at all gives no symbol, unlike the empty code above, which gives the unknown one. A
    // number in place of text throws.
    EXPECT_TRUE(small_dictionary().construct_cim_symbol({}).empty());
    EXPECT_THROW(small_dictionary().construct_cim_symbol({{"sic", 5}}), Common::Exception);
}

TEST(Rule_engine, labels_come_from_the_attributes) {
    EXPECT_EQ(labels_of({{"sic", "SFGPUCI---"}}), (Texts{"", ""}));
    EXPECT_EQ(labels_of({{"sic", "SFGPUCI---"}, {"NAME", 12}, {"speed", 2.5}}),
              (Texts{"12", "2.5-"}));
    // An empty speed must also drop the dash that follows the number in "2.5-".
    EXPECT_EQ(labels_of({{"sic", "SFGPUCI---"}, {"speed", ""}, {"course", ""}}), (Texts{"", ""}));

    // The default rules of points and of lines.
    EXPECT_EQ(labels_of({{"sic", "SHGPUCI---"}, {"name", "A"}}), Texts{"A"});
    EXPECT_EQ(labels_of({{"sic", "GFGPGLB---"}}), Texts{"PL *ERROR*"});
}

TEST(Rule_engine, gives_a_symbol_each_label_once_and_not_thousands) {
    using Vorl_runtimecore::Sqlite_rs::Connection;
    const Testing::Temporary_folder folder;
    Testing::write_small_dictionary(folder.path(), "mil2525c");
    // The rules become "1;1;1;2;3" and so on up to 5000, so label 1 occurs three times. The
    // connection is a temporary and closes at the end of this statement, before the provider opens
    // the file.
    Connection(folder.file("mil2525c.dat"), Connection::Access::read_write).execute(R"(
        WITH RECURSIVE ids(id) AS (VALUES(1) UNION ALL SELECT id + 1 FROM ids WHERE id < 5000)
        UPDATE ITEMS SET LabelRules = (SELECT '1;1;' || group_concat(id, ';') FROM ids)
            WHERE Key = 'SFGPUCI---')");
    const auto provider = std::make_shared<Cim_rule_engine::Dictionary_data_provider>();
    ASSERT_TRUE(provider->set_database_source(folder.file("mil2525c.dat")));
    const auto engine = Mil2525c_rule_engine::create();
    engine->set_data_provider(provider);
    const Texts ids = engine->symbol_attributes_to_label_ids({{"sic", "SFGPUCI---"}});
    EXPECT_EQ(ids.size(), 100u);
    // A set drops repeats, so its size equals that of the list only if no label came twice.
    EXPECT_EQ(std::set(ids.begin(), ids.end()).size(), 100u);
}

TEST(Rule_engine, serves_maps_in_different_references_and_stamps_the_type) {
    using Semantics = Geometry::Vertex_description::Semantics;
    // The control points are in degrees, as "_WKID" 4326 says; the first one, at 15 degrees on the
    // equator, becomes the arrow's tip.
    const Geometry::Point_2D points[] = {{15, 0}, {16, 1}};
    const auto tip_on = [&](int map, const char* code) {
        const auto line = std::dynamic_pointer_cast<Geometry::Multi_vertex_geometry>(
            small_dictionary().get_derived_geometry_from_control_points(
                {{"sic", code}, {"_WKID", "4326"}},
                std::make_shared<Geometry::Multi_point>(points, 2),
                Geometry::Spatial_reference::create(map)));
        // 4 is the position of GCT_Arrow in the list of gct_number, so a change of that order
        // fails here.
        EXPECT_EQ(line->get_attribute_as_int(Semantics::TEXTURE_3D, 0, 0), 4);
        return line->get_xy(1).x;
    };
    EXPECT_NEAR(tip_on(3857, "GFGPOLKA------X"), 1669792.36, 0.01); // 15 degrees of the equator
    // Status 'A' must find the arrow that is listed under 'P'. The same dictionary now serves a
    // second map reference, so a converter kept from the first would give the wrong x.
    EXPECT_NEAR(tip_on(32633, "GFGAOLKA------X"), 500000, 0.01);    // the zone's meridian
}

TEST(Rule_engine, searches_and_symbols_share_the_file_among_threads) {
    const auto work = [](std::string stem) {
        for (int i = 0; i < 300; ++i) {
            // Each code occurs once in the whole run, so no answer from an earlier round can serve
            // it and the threads keep working at the same time.
            EXPECT_EQ(keys_of(stem + std::to_string(1000000 + i)), "SUGPU-----");
            EXPECT_EQ(small_dictionary().create_search()->search("infantry").size(), 2u);
        }
    };
    // Both threads join when they go out of scope, so their failed expectations are recorded
    // before the test ends.
    const std::jthread first(work, "SFA"), second(work, "SFG");
}

TEST(Symbol_dictionary, an_empty_file_is_none_and_leaves_its_place_to_a_sound_one) {
    const Testing::Temporary_folder failed_copy, sound;
    failed_copy.write("app6b.dat", "");
    Testing::write_small_dictionary(sound.path(), "app6b");
    Symbol_dictionary::register_rule_engine("app6b", App6b_rule_engine::create);

    EXPECT_FALSE(Symbol_dictionary::get_instance_by_name("app6b", failed_copy.path() / ""));
    // This succeeds only if the failed attempt above left nothing behind under the same name.
    EXPECT_EQ(Symbol_dictionary::get_instance_by_name("app6b", sound.path() / "")->version(), "7");
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
