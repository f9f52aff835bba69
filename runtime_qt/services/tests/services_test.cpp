#include "runtime_qt/services/base/future_synchronizer.h"
#include "runtime_qt/services/map_service/image_service_info.h"
#include "runtime_qt/services/map_service/legend_info.h"
#include "runtime_qt/services/map_service/map_service_info.h"
#include "runtime_qt/services/schema/field.h"

#include <QBuffer>
#include <QFutureInterface>

#include <gtest/gtest.h>

#include <thread>

using namespace VorlRuntimeQt;

void PrintTo(const QString& text, std::ostream* out) {
    *out << text.toStdString();
}

namespace {

const char* const map_service = R"({
    "mapName": "Zürich %1", "singleFusedMapCache": true, "exportTilesAllowed": true,
    "maxExportTilesCount": 5000000000, "minScale": 1e6, "spatialReference": {"wkid": 102100},
    "layers": [{"id": 3, "name": "Group", "subLayerIds": [4, 7], "minScale": 1234.9},
               {"id": 4, "name": "Roads", "defaultVisibility": true}],
    "tables": [{"id": "8", "name": "Owners"}],
    "fullExtent": {"xmin": -2e7, "ymin": -1e7, "xmax": 2e7, "ymax": 1e7},
    "initialExtent": {"xmin": 0, "ymin": 0, "xmax": 90, "ymax": 45, "spatialReference": {"wkid": 4326}},
    "tileInfo": {"rows": 128, "cols": 256, "dpi": 96, "format": "PNG", "origin": {"x": -5, "y": 7},
                 "lods": [{"level": 0, "resolution": 8, "scale": 800},
                          {"level": 1, "resolution": 4.5, "scale": 450}]},
    "timeInfo": {"startTimeField": "From", "timeExtent": [10, 5000000000000],
                 "timeIntervalUnits": "vorlTimeUnitsWeeks", "timeReference": {"timeZone": "UTC"},
                 "exportOptions": {"timeOffset": 3}}})";

QDateTime at(qint64 milliseconds) {
    return QDateTime::fromMSecsSinceEpoch(milliseconds);
}

TEST(MapServiceInfo, ReadsADescription) {
    MapServiceInfo service;
    EXPECT_TRUE(service.isEmpty());
    service.fromJson(map_service, "http://host/a%2Fb");
    service.fromJson(map_service, "http://host/a%2Fb"); // no list may grow
    EXPECT_EQ(service.toString(),
              "MapServiceInfo [serviceDescription=, mapName=Zürich %1, description=, "
              "copyrightText=, layers={MapServiceLayerInfo [layerId=3, url=http://host/a%2Fb/3, "
              "layerName=Group, isVisible=false, minScale=1234, maxScale=0, geometryType=, "
              "subLayerIds={4}{7}]}{MapServiceLayerInfo [layerId=4, url=http://host/a%2Fb/4, "
              "layerName=Roads, isVisible=true, minScale=0, maxScale=0, geometryType=, "
              "subLayerIds=]}, tables={Tables [id=8, name=Owners]}, spatialReference={102100," +
                  SpatialReference(102100).text() +
                  "}, singleFusedMapCache=true, tileInfo=TileInfo [rows=128, cols=256, "
                  "compressionQuality=0, dpi=96, format=PNG, lods={LOD [level=0, resolution=8, "
                  "scale=800]}{LOD [level=1, resolution=4.5, scale=450]}, origin={-5,7}, "
                  "spatialReference={-1,}], initialExtent={0,0,90,45}, "
                  "fullExtent={-2e+07,-1e+07,2e+07,1e+07}, units=, supportedImageFormatTypes=, "
                  "timeInfo=TimeInfo [startTimeField=From, endTimeField=, trackIdField=, "
                  "timeExtent=10, 5000000000000, timeReference=TimeReference [timeZone=UTC, "
                  "respectsDaylightSaving=false], timeInterval=0, "
                  "timeIntervalUnits=vorlTimeUnitsWeeks, exportOptions={\"timeDataCumulative\":"
                  "false,\"timeOffset\":3,\"timeOffsetUnits\":\"vorlTimeUnitsUnknown\","
                  "\"useTime\":false}], minScale=1e+06, maxScale=0, exportTilesAllowed=true, "
                  "maxExportTilesCount=5000000000]");
    EXPECT_EQ(service.layer(7), nullptr);
    EXPECT_EQ(service.layers("Roads"), QList{service.layer(4)});

    // On the sphere of radius R = 6378137: R * pi / 2, and R * ln(tan(67.5 degrees)).
    EXPECT_NEAR(service.initialExtent().xMax(), 10018754.171, 0.01);
    EXPECT_NEAR(service.initialExtent().yMax(), 5621521.486, 0.01);
}

TEST(MapServiceInfo, LendsObjectsOfItsOwn) {
    auto service = std::make_unique<MapServiceInfo>();
    service->fromJson(map_service, "u");
    const MapServiceInfo copy = *service;
    const QPointer<MapServiceLayerInfo> replaced = service->layer(3);
    const QPointer<MapServiceLayerInfo> adopted = service->layer(4);
    QObject parent;
    adopted->setParent(&parent);
    replaced->setVisible(true);

    service->fromJson("{}", "u");
    EXPECT_TRUE(service->layers().isEmpty());
    EXPECT_TRUE(service->exportTilesAllowed());
    EXPECT_EQ(service->tileInfo(), copy.tileInfo());
    EXPECT_EQ(*service->timeInfo(), *copy.timeInfo());
    EXPECT_TRUE(replaced);

    service.reset();
    EXPECT_FALSE(replaced);
    EXPECT_TRUE(adopted);
    EXPECT_FALSE(copy.layer(3)->isVisible());
    EXPECT_EQ(copy.layer(3)->childLayer(1)->url(), "u/7");
    EXPECT_EQ(copy.timeInfo()->timeExtent()->startDate(), at(10));
}

TEST(ImageServiceInfo, KeepsWhatALaterDescriptionLacks) {
    ImageServiceInfo service;
    const QString lists = R"("minValues": [1, "2.5"], "objectIdField": "x",
                             "fields": [{"name": "Id", "type": "vorlFieldTypeOID"}])";
    service.fromJson(R"({"pixelType": "U8", "pixelSizeX": 30, "pixelSizeY": 30,
                         "extent": {"xmin": 0, "ymin": 0, "xmax": 2, "ymax": 1},
                         "fullExtent": {"xmin": 0, "ymin": 0, "xmax": 2, "ymax": 1},)" +
                         lists + '}',
                     "u");
    service.fromJson(
        R"({"pixelSizeY": "?", "extent": {"a": 1}, "fullExtent": {"a": 1},)" + lists + '}', "u");
    EXPECT_EQ(service.pixelType(), PixelTypeU8);
    EXPECT_EQ(service.pixelSizeX(), 30);
    EXPECT_EQ(service.pixelSizeY(), 0);
    EXPECT_TRUE(service.extent().isEmpty());
    EXPECT_EQ(service.fullExtent().xMax(), 2);
    EXPECT_EQ(service.minValues(), (QList{1.0, 2.5}));
    EXPECT_EQ(service.fields().size(), 1);
    EXPECT_EQ(service.objectIdField(), "Id");
    service.clear();
    EXPECT_TRUE(service.isEmpty());
}

TEST(Field, ReadsAllThatItWrites) {
    for (
        const QString domain :
        {R"({"codedValues":[{"code":0.2,"name":"a"},{"code":0.4,"name":""},{"code":"7","name":"c"},)"
         R"({"code":7,"name":"d"},{"code":5000000000,"name":"e"}],"name":"D","type":"codedValue"})",
         R"({"name":"D","range":{"maxValue":"NaN","minValue":-1.5},"type":"range"})",
         R"({"name":"D","type":"inherited"})"}) {
        const QString json =
            R"({"alias":"","domain":)" + domain +
            R"(,"editable":true,"length":8,"name":"f","type":"vorlFieldTypeDouble"})";
        Field field;
        field.fromJson(json);
        const Field copy = field;
        field.domain()->setDomainName("changed");
        EXPECT_EQ(copy.toJson(), json);
        EXPECT_EQ(copy.fieldType(), FieldTypeDouble);
    }

    Field field;
    field.fromJson(
        R"({"domain": {"name": "R", "codedValues": [{"code": 1}], "range": [2, 1234567]}})");
    EXPECT_EQ(qobject_cast<RangeDomain*>(field.domain())->toString(),
              "RangeDomain: [ domainName:R, minValue:2, maxValue:1.23457e+06 ]");
}

TEST(Field, TypesValues) {
    const struct {
        QVariant value;
        FieldType type;
        bool converts;
        QVariant result;
    } cases[] = {{86400000, FieldTypeDate, true, at(86400000)},
                 {{}, FieldTypeDate, true, {}},
                 {"1970-01-02T00:00:00Z", FieldTypeDate, true, at(86400000)},
                 {"soon", FieldTypeDate, false, "soon"},
                 {"12", FieldTypeInteger, true, 12},
                 {5'000'000'000LL, FieldTypeInteger, false, 5'000'000'000LL},
                 {"none", FieldTypeGuid, false, "none"},
                 {12, FieldTypeObjectId, true, 12LL},
                 {12, FieldTypeNoType, false, 12},
                 {12, FieldTypeRaster, false, 12}};
    for (auto [value, type, converts, result] : cases) {
        EXPECT_EQ(Field::convertValueType(value, type), converts) << type;
        EXPECT_TRUE(value.type() == result.type() && value == result) << type;
    }
}

TEST(TimeExtent, IntersectsWithItsEndsIncluded) {
    const TimeExtent extent(at(10), at(20));
    for (const auto& [start, end, intersects] : {std::tuple{20, 30, true},
                                                 {0, 10, true},
                                                 {12, 13, true},
                                                 {0, 30, true},
                                                 {21, 30, false}}) {
        const TimeExtent other(at(start), at(end));
        EXPECT_EQ(extent.intersects(&other), intersects) << start << ' ' << end;
    }
    EXPECT_TRUE(extent.intersects(at(20)));
    EXPECT_FALSE(extent.intersects(at(9)));
    EXPECT_FALSE(TimeExtent(at(20), at(10)).intersects(at(15)));
    EXPECT_EQ(TimeExtent(at(5)).toString(), "5");
}

TEST(TimeExtent, MovesByTheCalendarAndKeepsOpenEnds) {
    TimeExtent extent;
    extent.setStartDate(QDateTime({2023, 1, 31}, {12, 0}));
    const TimeExtent* moved = extent.offset(1, 1, 1, 2, -30, 0, 7, &extent);
    EXPECT_EQ(moved->startDate(), QDateTime({2024, 3, 1}, {13, 30, 0, 7}));
    EXPECT_EQ(moved->core().end, TimeExtent::Core::open_end);
    EXPECT_TRUE(TimeExtent().offset(-1, 0, 0, &extent)->core().is_unbounded());
}

TEST(Legend, SurvivesWritingAndDropsEmptyItems) {
    QImage swatch(2, 3, QImage::Format_RGB32);
    swatch.fill(Qt::red);
    QBuffer bitmap;
    swatch.save(&bitmap, "BMP");
    LayerLegendInfoCollection legends;
    legends.fromJson(R"({"layers": [{"layerId": 4, "layerName": "Roads", "legend": [{"width": 2},
                         {"label": "A", "values": [1, null, ""], "imageData": ")" +
                         bitmap.data().toBase64() + R"("}, {"label": "B"}]}]})",
                     "u");
    EXPECT_TRUE(legends.layerLegendInfo(7).isEmpty());

    LayerLegendInfo legend;
    EXPECT_EQ(legend.toJson(), "{}");
    legend.fromJson(legends.layerLegendInfo(4).toJson(), "u");
    EXPECT_EQ(legend.layerName(), "Roads");
    const QList<LegendItemInfo> items = legend.legendItemInfos();
    ASSERT_EQ(items.size(), 2);
    EXPECT_EQ(items[0].values(), (QStringList{"1", ""}));
    EXPECT_EQ(items[0].image().convertToFormat(swatch.format()), swatch);
    EXPECT_EQ(items[1].label(), "B");
}

TEST(Legend, ShowsNoHugeSwatch) {
    QImage swatch(600, 600, QImage::Format_Mono);
    swatch.fill(1);
    QBuffer png;
    swatch.save(&png, "PNG");
    LegendItemInfo item;
    item.fromVariantMap({{"label", "A"}, {"imageData", png.data().toBase64()}});
    EXPECT_TRUE(item.image().isNull());
    EXPECT_EQ(item.toJson(), R"({"label":"A"})");
}

TEST(FutureSynchronizer, WaitsOnlyForJobsThatCannotBeAborted) {
    QFutureInterface<void> over, stuck, working;
    for (QFutureInterface<void>* job : {&over, &stuck, &working})
        job->reportStarted();
    over.reportFinished();

    std::jthread worker;
    {
        FutureSynchronizer<void> jobs;
        jobs.addFuture(over.future());
        jobs.addFuture(working.future());
        jobs.addFuture(stuck.future(), [&] {
            worker = std::jthread([&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
                working.reportFinished();
            });
        });
        EXPECT_EQ(jobs.futures().size(), 2);
    }
    EXPECT_TRUE(working.isFinished());
}

} // namespace
