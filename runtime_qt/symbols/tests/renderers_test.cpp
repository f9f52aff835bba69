/*
 * Checks how edits, JSON texts and feature attributes lead a renderer to a symbol. Symbols are
 * told apart by the text they carry: a test fills a renderer with named text symbols, asks it for
 * the symbol of a feature and reads the name back. Each test builds its own renderer, but within a
 * test the order of the edits matters, since later expectations rest on earlier ones.
 */
#include "core/map_renderer/renderers/renderer.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/symbols/graphics/feature.h"
#include "runtime_qt/symbols/renderers/class_breaks_renderer.h"
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"
#include "runtime_qt/symbols/text_symbol.h"

#include <QDateTime>
#include <QUuid>

#include <gtest/gtest.h>

namespace VorlRuntimeQt {
namespace {

Symbol named(const char* name) {
    return TextSymbol(QString(name));
}

// Views any symbol as a text symbol; one of another kind has a null text and so gives an empty
// string.
std::string name_of(const Symbol& symbol) {
    return TextSymbol(symbol).text().toStdString();
}

// Keeps the renderer's own order and sticks the label to the upper bound, so one string checks
// bounds, order and labels: 10 to 20 labelled m gives 10-20m.
std::string bounds_of(const ClassBreaksRenderer& renderer) {
    QStringList bounds;
    for (const ClassBreakInfo& info : renderer.classBreaks())
        bounds.append(QString("%1-%2").arg(info.minimum()).arg(info.maximum()) + info.label());
    return bounds.join(' ').toStdString();
}

TEST(Renderers, a_core_that_a_layer_holds_never_changes) {
    UniqueValueRenderer renderer({"kind"}, named("other"));
    int changes = 0;
    QObject::connect(&renderer, &Renderer::changed, [&] { ++changes; });
    // Each edit has to alter the JSON, or the inequality in the loop fails. The last one leaves
    // the field x for the checks at the end.
    const std::function<void()> edits[] = {[&] {
                                               renderer.addValue({QVariant("a"), named("a")});
                                           },
                                           [&] { renderer.setDefaultLabel("rest"); },
                                           [&] { renderer.removeAll(); },
                                           [&] { renderer.fromJson(R"({"field1": "x"})"); }};
    for (const auto& edit : edits) {
        // Held across the edit, as a layer would hold it: the edit must leave this core alone and
        // give the renderer different content.
        const Renderer::Core drawn = renderer.core();
        const std::string before = drawn->to_JSON();
        edit();
        EXPECT_EQ(drawn->to_JSON(), before);
        EXPECT_NE(renderer.core()->to_JSON(), before);
    }
    // A refused JSON leaves the field x in place and signals no change, so the count stays at the
    // four edits.
    EXPECT_ANY_THROW(renderer.fromJson("[]"));
    EXPECT_EQ(renderer.attributeNames(), QStringList{"x"});
    EXPECT_EQ(changes, 4);
}

TEST(Renderers, the_factory_knows_each_kind) {
    QObject parent;
    // Asks a clone for its type, so that clone() is shown to keep the class as well.
    const auto type_of = [&](const char* json) {
        const Renderer* renderer = Renderer::createFromJson(json, &parent);
        return renderer ? renderer->clone(&parent)->metaObject() : nullptr;
    };
    // An unknown type and broken JSON give null, while a known type with a bad symbol inside
    // throws.
    EXPECT_FALSE(type_of(R"({"type": "simpleRenderer"})") || type_of("{"));
    EXPECT_ANY_THROW(type_of(R"({"type": "simple", "symbol": {"type": "vorlSLS", "style": "?"}})"));
    // A failed call may leave no renderer under the parent. This has to come before the calls that
    // succeed.
    EXPECT_TRUE(parent.children().isEmpty());
    // The type is matched without regard to case.
    EXPECT_EQ(type_of(R"({"type": "SIMPLE"})"), &SimpleRenderer::staticMetaObject);
    EXPECT_EQ(type_of(R"({"type": "uniqueValue"})"), &UniqueValueRenderer::staticMetaObject);
    EXPECT_EQ(type_of(R"({"type": "ClassBreaks"})"), &ClassBreaksRenderer::staticMetaObject);
    EXPECT_EQ(SimpleRenderer().toJson(), R"({"type":"simple"})");
}

TEST(Renderers, unique_values_choose_what_the_map_draws) {
    const QDateTime day = QDateTime::fromMSecsSinceEpoch(1420070400000);
    const QUuid guid("{01234567-89ab-cdef-0123-456789abcdef}");
    UniqueValueRenderer renderer({"v"}, named("other"));
    renderer.addValue({QVariant("Residential"), named("text")});
    renderer.addValue({QVariant(7), named("seven")});
    // The same key as the number 7 above; the cases expect the first one added to win.
    renderer.addValue({QVariant("7"), named("seven again")});
    renderer.addValue({QVariant(1e6), named("million")});
    renderer.addValue({QVariant(day), named("day")});
    // Upper-case text must still match a QUuid, although plain text is matched by case, as
    // residential shows.
    renderer.addValue({QVariant(guid.toString().toUpper()), named("guid")});
    renderer.addValue({QVariant(""), named("empty")});
    renderer.addValue({QVariant("<Null>"), named("none")});
    // In doubles 0.1 + 0.2 is 0.30000000000000004, so the match has to work on a rounded form.
    renderer.addValue({QVariant("0.3"), named("third")});

    // Zero and true must fall to the default symbol and not to the entries for empty or null. An
    // integer and a double of equal value find the same entry.
    const std::pair<QVariant, const char*> cases[] = {{"Residential", "text"},
                                                      {"residential", "other"},
                                                      {0, "other"},
                                                      {0.0, "other"},
                                                      {true, "other"},
                                                      {7, "seven"},
                                                      {7.0, "seven"},
                                                      {1000000, "million"},
                                                      {0.1 + 0.2, "third"},
                                                      {day, "day"},
                                                      {guid, "guid"},
                                                      {"", "empty"},
                                                      {QVariant(), "none"}};
    for (const auto& [value, expected] : cases) {
        const Feature feature({}, {{"v", value}});
        SCOPED_TRACE(feature.toJson().toStdString());
        // The renderer and its core are asked separately, and both must choose the same symbol.
        EXPECT_EQ(name_of(renderer.symbol(&feature)), expected);
        EXPECT_EQ(name_of(Symbol::create(renderer.core()->get_symbol(feature.core()))), expected);
    }
}

TEST(Renderers, unique_values_write_any_text_as_JSON) {
    // The quotes and the %1 would show up a writer that skips escaping or fills in placeholders
    // inside the data.
    UniqueValueRenderer renderer({"A", "%1\""}, {});
    UniqueValueInfo info(QVariantList{5, "x"}, {});
    info.setLabel("\"%3\"\n");
    renderer.addValue(info);
    EXPECT_EQ(renderer.toJson().toStdString(),
              R"({"type":"uniqueValue","field1" : "A", "field2" : "%1\"","fieldDelimiter":",",)"
              R"("defaultSymbol":null,"defaultLabel":"","uniqueValueInfos":[)"
              R"({"value":"5,x","label":"\"%3\"\n","description":"","symbol":null}]})");

    UniqueValueRenderer back;
    back.fromJson(renderer.toJson());
    // With two fields the text 5,x is split again, and the 5 read from text equals the number in
    // info.
    EXPECT_TRUE(back.uniqueValues() == QList{info});

    // With a single field the delimiter means nothing, so the comma stays part of the value.
    back.fromJson(R"({"field1": "A", "uniqueValueInfos": [{"value": "Oak, red"}]})");
    EXPECT_EQ(back.uniqueValues().first().value(), QVariantList{"Oak, red"});

    back.fromJson(R"({"uniqueValueInfos": [{"value": "a", "symbol": {"type": "vorlPFS"}}],
                      "rotationType": "arithmetic", "rotationExpression": "[wind]"})");
    EXPECT_TRUE(back.toJson().contains("vorlPFS"));
    renderer.fromJson(back.toJson());
    EXPECT_EQ(renderer.core()->rotation_expression(), "[wind]");
    EXPECT_EQ(renderer.core()->rotation_type(), Core_renderer::Renderer::Rotation_type::arithmetic);
}

TEST(Renderers, class_breaks) {
    ClassBreaksRenderer renderer("v", named("other"));
    // A class whose ends are equal is refused and leaves nothing behind, as the list of bounds
    // below shows.
    EXPECT_THROW(renderer.addBreak(10, 10, {}), Exception);
    ClassBreakInfo middle(10, 20, named("middle"));
    middle.setLabel("m");
    renderer.addBreak(20, 30, named("high"));
    renderer.addBreak(0, 10, named("low"));
    renderer.addBreak(middle);
    // It ends at 20, as the middle class does, and is not kept. The others come out sorted, though
    // they were added out of order.
    renderer.addBreak(15, 20, named("dropped"));
    EXPECT_EQ(bounds_of(renderer), "0-10 10-20m 20-30");
    EXPECT_FALSE(renderer.hasOverlaps());

    // A shared bound belongs to the lower class: 10 is low and 10.5 is middle. Above the last
    // class comes the default symbol.
    for (const auto& [value, expected] :
         {std::pair(10.0, "low"), {10.5, "middle"}, {31, "other"}}) {
        const Feature feature({}, {{"v", value}});
        EXPECT_EQ(name_of(renderer.symbol(&feature)), expected);
    }
    const Feature bare;
    EXPECT_EQ(name_of(renderer.symbol(&bare)), "other");

    // With 0 now inside the lowest class, a null value read as 0 would wrongly give low. The field
    // V also shows that names match in any case.
    renderer.setMinimumValue(0);
    const Feature row({}, {{"V", 5}}), empty_row({}, {{"v", QVariant()}});
    EXPECT_EQ(name_of(renderer.symbol(&row)), "low");
    EXPECT_EQ(name_of(renderer.symbol(&empty_row)), "other");

    renderer.addBreak(10, 25, {});
    EXPECT_TRUE(renderer.hasOverlaps());
    renderer.removeBreak(middle);
    // No class has exactly these bounds, so nothing is removed, although the range covers them
    // all.
    renderer.removeBreak({0, 30, {}});
    EXPECT_EQ(bounds_of(renderer), "0-10 10-25 20-30");

    // The JSON names upper ends only. Once the first class is gone, the other reports NaN as its
    // minimum, not the 1 at which the removed one ended.
    renderer.fromJson(R"({"classBreakInfos": [{"classMaxValue": 1}, {"classMaxValue": 2}]})");
    renderer.removeBreak(renderer.classBreaks().first());
    EXPECT_EQ(bounds_of(renderer), "nan-2");
}

} // namespace
} // namespace VorlRuntimeQt
