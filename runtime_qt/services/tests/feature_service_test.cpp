#include "runtime_qt/services/feature_service/edit_results.h"
#include "runtime_qt/services/feature_service/feature_service_info.h"

#include <gtest/gtest.h>

using namespace VorlRuntimeQt;

namespace {

const char* const hydrant_layer = R"({
    "id": 3, "name": "Hydrants", "geometryType": "vorlGeometryPoint",
    "extent": {"xmin": 1, "ymin": 2, "xmax": 3, "ymax": 4, "spatialReference": {"wkid": 4326}},
    "objectIdField": "none", "displayField": "NAME", "globalIdField": "Missing",
    "fields": [{"name": "OBJECTID", "type": "vorlFieldTypeOID"},
               {"name": "Name", "type": "vorlFieldTypeString"}],
    "types": [{"id": 2, "name": "Old"}, {"id": 1, "name": "Wall"},
              {"id": 2, "name": "Pillar",
               "domains": {"size": {"name": "Sizes", "range": [80, 150]}, "odd": 7,
                           "kind": {"type": "Inherited"}},
               "templates": [{"name": "New pillar", "drawingTool": "vorlFeatureEditToolPoint",
                              "prototype": {"attributes": {"size": 100, "Name": null}}}, 5]}],
    "drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlSMS", "size": 9}}},
    "timeInfo": {"startTimeField": "built"},
    "editFieldsInfo": {"editorField": "who"}})";

TEST(FeatureLayerInfo, ReadsALayerAndClonesItDeeply) {
    auto original = std::make_unique<FeatureLayerInfo>();
    original->fromJson(hydrant_layer, "http://host/3");
    const std::unique_ptr<FeatureLayerInfo> info(original->clone());
    original.reset();

    EXPECT_EQ(info->geometryType(), GeometryType::Point);
    EXPECT_EQ(Envelope(info->extent()).xMax(), 3);
    EXPECT_TRUE(info->isAllowGeometryUpdates());
    EXPECT_EQ((QStringList{info->objectIdField(), info->displayField(), info->globalIdField()}),
              (QStringList{"OBJECTID", "Name", "Missing"}));
    EXPECT_EQ(info->field("Name").fieldType(), FieldTypeString);
    EXPECT_EQ(info->renderer()->type(), RendererType::Simple);
    EXPECT_EQ(info->timeInfo()->startTimeField(), "built");
    EXPECT_EQ(info->editFieldInfo().editorField(), "who");

    ASSERT_EQ(info->subTypes().size(), 2);
    const FeatureType pillar = info->subTypes().last();
    EXPECT_EQ(pillar.toString(), "Type: [ id: 2, name: Pillar, domains: {kind,}{size,Sizes}");
    EXPECT_EQ(pillar.domains()["size"]->domainType(), DomainTypeRange);
    ASSERT_EQ(pillar.templates().size(), 2);
    EXPECT_EQ(pillar.templates()[0].drawingTool(), DrawingToolPoint);
    EXPECT_EQ(pillar.templates()[0].prototype(), (QVariantMap{{"size", 100}, {"Name", {}}}));
    EXPECT_TRUE(pillar.templates()[1].isEmpty());
}

TEST(FeatureLayerInfo, KeepsItsPlaceAmongTheLayersOfTheService) {
    FeatureLayerInfo info;
    info.fromJson(hydrant_layer);
    EXPECT_EQ(info.parentLayerId(), -1);
    info.fromJson(R"({"id": 3, "parentLayerId": 2, "subLayerIds": [4, 5]})");
    info.fromJson(hydrant_layer);
    EXPECT_EQ(info.parentLayerId(), 2);
    EXPECT_EQ(info.subLayerIds(), (QList<int>{4, 5}));
}

TEST(FeatureType, ReadsWhatItWrites) {
    FeatureLayerInfo info;
    info.fromJson(hydrant_layer);
    const FeatureType written = info.subType("2");
    FeatureType read;
    read.fromJson(written.toJson());
    EXPECT_EQ(read.toJson(), written.toJson());
    EXPECT_EQ(read.templates()[0].prototype()["size"], 100);

    read.fromJson("{}");
    EXPECT_TRUE(read.isEmpty());
}

TEST(FeatureServiceInfo, KeepsSomeMembersAndResetsOthersWhenReadAgain) {
    FeatureServiceInfo info;
    info.fromJson(R"({"currentVersion": 10.2, "zDefault": 5, "syncEnabled": true,
                      "syncCapabilities": {"supportsPerReplicaSync": true},
                      "layers": [{"id": 0, "name": "A"}, {"id": 3, "name": "B"}]})",
                  "http://host/FeatureServer");
    EXPECT_EQ(info.version(), "10.2");
    EXPECT_EQ(info.layers("B").at(0)->url(), "http://host/FeatureServer/3");
    EXPECT_TRUE(info.editorTrackingInfo().isEmpty());
    const FeatureServiceInfo copy = info;
    EXPECT_NE(copy.layer(3), info.layer(3));

    info.fromJson("{}", {});
    EXPECT_TRUE(qIsNaN(info.defaultZ()));
    EXPECT_TRUE(info.layers().isEmpty());
    EXPECT_TRUE(info.isSyncEnabled());
    EXPECT_TRUE(info.syncCapabilities().supportsPerGeodatabaseSync());
    EXPECT_EQ(copy.layer(3)->name(), "B");
}

TEST(FeatureEditResult, IsNotEmptyForAFailureWithoutAnError) {
    FeatureEditResult result;
    EXPECT_TRUE(result.isEmpty());
    result.fromJson(R"({"success": false})");
    EXPECT_FALSE(result.isEmpty());

    result.fromJson(R"({"objectId": 5000000000, "error": {"code": 1000, "description": "%1"}})");
    EXPECT_EQ(result.toString(),
              "FeatureEditResult [objectId=5000000000, globalId=, success=false, "
              "error=FeatureEditError [code=1000, description=%1]]");
}

TEST(EditInfo, ShowsADateByItsAge) {
    const qint64 now = 1'700'000'000'000;
    const std::pair<qint64, DateDisplayPattern> ages[] = {
        {-5, DateDisplayPatternSeconds},         {59'999, DateDisplayPatternSeconds},
        {60'000, DateDisplayPatternMinute},      {120'000, DateDisplayPatternMinutes},
        {3'600'000, DateDisplayPatternHour},     {7'200'000, DateDisplayPatternHours},
        {86'400'000, DateDisplayPatternWeekday}, {604'800'000, DateDisplayPatternFull},
        {now, DateDisplayPatternSeconds}, // no date
    };
    for (const auto& [age, pattern] : ages)
        EXPECT_EQ(EditInfo("ann", now - age, ActionTypeEdit).displayPatternAt(now), pattern) << age;
}

} // namespace
