#include "runtime_qt/core/exception.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/services/dynamic_layers/data_source.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/services/dynamic_layers/layer_time_options.h"
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"

#include <QJsonDocument>

#include <gtest/gtest.h>

using namespace VorlRuntimeQt;

namespace {

std::string normalised(const QString& json) {
    return QJsonDocument::fromJson(json.toUtf8()).toJson().toStdString();
}

TEST(DynamicLayerInfo, ACloneWritesWhatTheOriginalRead) {
    const QString json = R"({
        "id": 2, "definitionExpression": "name = 'Zürich'",
        "layerTimeOptions": {"useTime": true, "timeDataCumulative": false, "timeOffset": 2,
                             "timeOffsetUnits": "vorlTimeUnitsDays"},
        "drawingInfo": {"showLabels": true, "scaleSymbols": false, "transparency": 25,
            "opacity": 0.75,
            "labelingInfo": [{"labelExpression": "[name]", "where": "", "symbol": {},
                "labelPlacement": "vorlServerLinePlacementBelowEnd", "useCodedValues": true,
                "minScale": 5000, "maxScale": 0}]},
        "source": {"type": "dataLayer", "dataSource": {
            "type": "joinTable", "joinType": "vorlLeftOuterJoin",
            "leftTableKey": "a", "rightTableKey": "b",
            "leftTableSource": {"type": "mapLayer", "mapLayerId": 5, "gdbVersion": "v"},
            "rightTableSource": {"type": "dataLayer", "dataSource": {
                "type": "queryTable", "workspaceId": "w", "query": "select 1", "oidFields": "id",
                "geometryType": "vorlGeometryPoint", "spatialReference": 4326}}}}})";
    auto original = std::make_unique<DynamicLayerInfo>();
    original->fromJson(json);
    const std::unique_ptr<DynamicLayerInfo> copy(original->clone());
    original.reset();
    EXPECT_EQ(normalised(copy->toJson()), normalised(json));
}

TEST(DrawingInfo, TransparencyDoesNotDrift) {
    for (int percent = 0; percent <= 100; ++percent) {
        DrawingInfo info;
        info.setTransparency(percent);
        const float opacity = info.opacity();
        for (int round = 0; round < 3; ++round)
            info.fromJson(info.toJson());
        EXPECT_EQ(info.opacity(), opacity) << percent;
    }
    DrawingInfo info;
    info.fromJson(R"({"transparency": 50, "opacity": 0.9})");
    EXPECT_EQ(info.opacity(), 0.5f);
}

TEST(DrawingInfo, OfVeryManyClassesOnlyTheFirstAreRead) {
    QByteArray classes = R"({"value": "0"})";
    for (int i = 1; i < 30'000; ++i)
        classes += R"(, {"value": "a", "symbol": {"sizes": [1, 2]}})";
    const QByteArray text = R"({"drawingInfo": {"renderer": {"uniqueValueInfos": [)" + classes +
                            R"(], "field1": "a"}}, "types": [{"classBreakInfos": [1]}]})";
    const QVariantMap read = Service_json::parse(Service_json::without_surplus_classes(text));
    const QVariantMap renderer = read["drawingInfo"].toMap()["renderer"].toMap();
    EXPECT_EQ(renderer["uniqueValueInfos"].toList().size(), 20'001);
    EXPECT_EQ(renderer["field1"], "a");
    EXPECT_EQ(read["types"].toList().size(), 1);
    for (const QByteArray& other : {text.left(text.size() - 9), QByteArray(R"({"a": [1]})")})
        EXPECT_EQ(Service_json::without_surplus_classes(other), other);
}

TEST(DrawingInfo, AnUnknownStyleCostsOnlyThatStyle) {
    DrawingInfo info;
    info.fromJson(R"({"renderer": {"type": "uniqueValue", "field1": "kind", "uniqueValueInfos": [
        {"value": "a", "symbol": {"type": "vorlSLS", "style": "wavy", "width": 7}},
        {"value": "b", "symbol": {"type": "vorlSLS", "style": "vorlSLSDash", "width": 3}}]}})");
    ASSERT_TRUE(info.renderer());
    QVariantList found;
    for (const QVariant& entry : info.renderer()->toVariantMap()["uniqueValueInfos"].toList()) {
        const QVariantMap symbol = entry.toMap()["symbol"].toMap();
        found << symbol["style"] << symbol["width"];
    }
    EXPECT_EQ(found, (QVariantList{"vorlSLSSolid", 7, "vorlSLSDash", 3}));
}

TEST(JoinTableDataSource, CannotContainItself) {
    JoinTableDataSource join;
    LayerDataSource outer;
    LayerDataSource side;
    outer.setDataSource(&join);
    join.setRightTableSource(&side);
    EXPECT_THROW(join.setLeftTableSource(&outer), Exception);
    EXPECT_THROW(side.setDataSource(&join), Exception);
}

TEST(DynamicLayerInfoCollection, KnowsInfosByTheirIds) {
    DynamicLayerInfo seventh(7), hidden(3, false), first(0), foreign(5);
    auto replacement = std::make_unique<DynamicLayerInfo>(7);
    DynamicLayerInfoCollection infos({0, 3, 7});
    EXPECT_FALSE(infos.add(&foreign));
    EXPECT_TRUE(infos.addAll({&seventh, nullptr, &hidden, &first, replacement.get()}));
    EXPECT_EQ(infos.visibleList(), (QList{&first, replacement.get()}));
    replacement.reset();
    EXPECT_EQ(infos.visibleList(), QList{&first});

    EXPECT_TRUE(infos.retainAll({&hidden, &seventh, &foreign}));
    EXPECT_FALSE(infos.retainAll({&hidden, &seventh}));
    EXPECT_TRUE(infos.remove(&seventh));
    EXPECT_EQ(infos.infos(), QList{&hidden});
}

TEST(LayerTimeOptions, SeveralMakeOneObject) {
    TimeOptions options;
    LayerTimeOptions second(2, &options, nullptr), without(4), read;
    EXPECT_EQ(without.toJson(), "");
    read.fromJson(R"({"3": {}, "10": {"timeOffset": 6}})");
    const QVariantMap json = LayerTimeOptionsCollection::requestValue({&second, &without, &read});
    EXPECT_EQ(json.keys(), (QStringList{"10", "2", "4"}));
    EXPECT_EQ(json["10"].toMap()["timeOffset"], 6);
}

} // namespace
