/*
 * Runs map service, WMS and image service layers in a real map window against a scripted HTTP
 * server. The server draws its pictures from the box in the request, so a wrong axis order, system
 * or extent puts the magenta field at the wrong pixels, and the tests find it by reading single
 * colours. Routes spell out the query parameters that a request must have to be answered. Requests
 * run asynchronously, so the tests wait for colours, request counts or progress before they go on.
 * A few tests at the end of a topic call the parsing and envelope helpers directly, without a
 * window.
 */
#include "runtime_qt/core/exception.h"
#include "runtime_qt/geoprocessing/gp_job_resource.h"
#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"
#include "runtime_qt/layers/dynamic/kartix_dynamic_map_service_layer.h"
#include "runtime_qt/layers/dynamic/kartix_image_service_layer.h"
#include "runtime_qt/layers/wms/wms_capabilities.h"
#include "runtime_qt/layers/wms/wms_dynamic_map_service_layer.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "runtime_qt/services/time/time_extent.h"
#include "testing/qt/json_literal.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/network_utility.h"

#include <QBuffer>
#include <QPainter>
#include <QSignalSpy>
#include <QTest>
#include <QUrlQuery>

using namespace Testing;
using namespace VorlRuntimeQt;

namespace {

// A white world with magenta fields between x 10 and 30, and from its western edge to -170, both
// between y 40 and 50.
HttpReply picture(const QString& box, bool northingFirst, int width, int height) {
    // The box is read as xmin, ymin, xmax, ymax. With the northing first, i ^ 1 swaps places 0
    // with 1 and 2 with 3, so bound(0) is the western edge either way.
    const QStringList bounds = box.split(',');
    const auto bound = [&](int i) { return bounds.value(northingFirst ? i ^ 1 : i).toDouble(); };
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    // The vertical factor is negative, since image rows grow downwards and northings upwards. For
    // a box from -10, 25 to 30, 55 in 400 by 300 pixels the factors are 10 and -10, and the point
    // 10, 40 lands at 200, 150.
    painter.scale(width / (bound(2) - bound(0)), height / (bound(1) - bound(3)));
    painter.translate(-bound(0), -bound(3));
    painter.fillRect(QRectF(10, 40, 20, 10), Qt::magenta);
    painter.fillRect(QRectF(-180, 40, 10, 10), Qt::magenta);
    painter.end();
    QBuffer png;
    image.save(&png, "PNG");
    return {.headers = {{"Content-Type", "image/png"}}, .body = png.data()};
}

HttpReply getMap(const HttpRequest& request) {
    // An older server is asked with SRS, so CRS is empty there and the box is read with the
    // longitude first, even for EPSG:4326.
    return picture(request.parameter("BBOX"), request.parameter("CRS") == "EPSG:4326",
                   request.parameter("WIDTH").toInt(), request.parameter("HEIGHT").toInt());
}

QByteArray capabilities(const QByteArray& version, const QByteArray& placement) {
    // The eszett is the single byte df, which is right only in the declared ISO-8859-1. The
    // literal is split after it because the next letter, e, would be taken as another hex digit.
    // Version 1.1.1 leaves the xlink prefix undeclared although the legend uses it, one format is
    // given as an element, and Lakes sits inside an element of a foreign namespace; the layer has
    // to cope with all of these.
    return "<?xml version='1.0' encoding='ISO-8859-1'?><WMS_Capabilities version='" + version +
           "' xmlns='http://www.opengis.net/wms' " +
           (version == "1.3.0" ? "xmlns:xlink='http://www.w3.org/1999/xlink'" : "") +
           "><Capability>"
           "<Request><GetCapabilities><Format>text/xml</Format></GetCapabilities>"
           "<GetMap><Format>image/png</Format><Format><GIF/></Format></GetMap></Request>"
           "<Layer><Title>All</Title>" +
           placement +
           "<Layer><Name>roads</Name><Title>Stra\xdf"
           "en &amp; Wege</Title><Style><Name>plain</Name>"
           "<LegendURL><OnlineResource "
           "xlink:href='http://a.example/key'/></LegendURL></Style></Layer>"
           "<x:More xmlns:x='urn:x'><Layer><Name>Lakes</Name></Layer></x:More>"
           "</Layer></Capability></WMS_Capabilities>";
}

// Each bound has its own element here, so this box reads the same whatever the axis order of the
// system.
const QByteArray wholeWorld =
    "<EX_GeographicBoundingBox><westBoundLongitude>-180</westBoundLongitude>"
    "<eastBoundLongitude>180</eastBoundLongitude><southBoundLatitude>-90</southBoundLatitude>"
    "<northBoundLatitude>90</northBoundLatitude></EX_GeographicBoundingBox>";

// The field's lower left corner is at the window's centre.
bool showsTheField(MapWindow& window) {
    // At 10 pixels per unit the centre, 10, 40, is pixel 200, 150. The units are those of the map:
    // degrees in most tests, metres for the image service in 3857.
    window.map->setExtent(Envelope(-10, 25, 30, 55, window.map->spatialReference()));
    return QTest::qWaitFor([&] {
        // The four pixels are the points 10.5, 40.5 inside the field, 9.5, 40.5 to its left, 10.5,
        // 39.5 below it and 10.5, 50.5 above it. A shifted, flipped or transposed picture fails at
        // least one of them.
        return window.colorAt(205, 145) == Qt::magenta && window.colorAt(195, 145) == Qt::white &&
               window.colorAt(205, 155) == Qt::white && window.colorAt(205, 45) == Qt::white;
    });
}

} // namespace

// Each private slot is a test. One whose name ends in _data fills the table for its namesake,
// which then runs once per row.
class DynamicLayersTest : public QObject {
    Q_OBJECT

private slots:
    void aMapServiceLayerShowsWhatAJobHasDrawn() {
        const QByteArray world =
            "{'xmin':-180,'ymin':-90,'xmax':180,'ymax':90,'spatialReference':{'wkid':4326}}"_json;
        ScriptedServer server;
        server.answer(
            "/Tools/MapServer/jobs/j1",
            jsonReply("{'spatialReference':{'wkid':4326},'fullExtent':"_json + world + '}'));
        // The result's paramUrl is relative to the job, so results/out is looked for below the
        // task's jobs/j1.
        server.answer("/Tools/GPServer/Buffer/jobs/j1/results/out",
                      jsonReply("{'mapImage':{'extent':"_json + world + "}}"));
        server.answerWith("*/export?bboxSR=4326", [](const HttpRequest& request) {
            const QStringList size = request.parameter("size").split(',');
            return picture(request.parameter("bbox"), false, size[0].toInt(), size[1].toInt());
        });
        GPJobResource job;
        job.fromJson("{'jobId':'j1','results':{'out':{'paramUrl':'results/out'}}}"_json);
        const QString task = server.url("/Tools/GPServer/Buffer").toString();
        // The job has a single result, at index 0, while -1 names none. Both have to show the same
        // field, and 1, being past the end, makes the constructor throw.
        for (const int index : {-1, 0}) {
            KartixDynamicMapServiceLayer layer(task, job, index);
            MapWindow window;
            QVERIFY(window.open(&layer));
            QVERIFY(showsTheField(window));
        }
        QVERIFY_EXCEPTION_THROWN(KartixDynamicMapServiceLayer(task, job, 1), Exception);
    }

    void wmsHasItsAxesInOrder_data() {
        QTest::addColumn<QByteArray>("version");
        QTest::addColumn<QByteArray>("placement");
        QTest::addColumn<QString>("system");
        // In version 1.3.0 EPSG:4326 has the latitude first, so minx and maxx hold -90 and 90
        // here.
        QTest::newRow("latitude first")
            << QByteArray("1.3.0")
            << QByteArray("<CRS>EPSG:4326</CRS><BoundingBox CRS='EPSG:4326' minx='-90' miny='-180' "
                          "maxx='90' maxy='180'/>")
            << "CRS=EPSG:4326";
        QTest::newRow("longitude first")
            << QByteArray("1.3.0") << "<CRS>CRS:84</CRS>" + wholeWorld << "CRS=CRS:84";
        // The box from 1 to 2 must be passed over, as its system cannot be placed; the full extent
        // has to come from the geographic box instead.
        QTest::newRow("box in an unknown system")
            << QByteArray("1.3.0")
            << "<CRS>CRS:84</CRS><BoundingBox CRS='EPSG:99999' minx='1' miny='1' maxx='2' "
               "maxy='2'/>" +
                   wholeWorld
            << "CRS=CRS:84";
        // Two systems share one element, separated by a space, and the first is the one to ask
        // for. The longitude comes first in this version.
        QTest::newRow("older server")
            << QByteArray("1.1.1")
            << QByteArray("<SRS>EPSG:4326 EPSG:4269</SRS><LatLonBoundingBox minx='-180' miny='-90' "
                          "maxx='180' maxy='90'/>")
            << "SRS=EPSG:4326";
    }
    void wmsHasItsAxesInOrder() {
        QFETCH(QByteArray, version);
        QFETCH(QByteArray, placement);
        QFETCH(QString, system);
        ScriptedServer server;
        server.answer("/wms?map=a&REQUEST=GetCapabilities",
                      {.body = capabilities(version, placement)});
        // A request with other layers, another version or another system finds no answer. STYLES=,
        // leaves the style of both layers empty, and map=a has to survive from the layer's own
        // address.
        server.answerWith("/wms?map=a&REQUEST=GetMap&LAYERS=roads,Lakes&STYLES=,&VERSION=" +
                              version + '&' + system,
                          getMap);
        WmsDynamicMapServiceLayer layer(server.url("/wms?map=a").toString());
        MapWindow window;
        QVERIFY(window.open(&layer));
        QVERIFY(showsTheField(window));
        // Reading the latitude first box without a swap would give 90 here.
        QCOMPARE(layer.fullExtent().xMax(), 180.0);
        QCOMPARE(layer.supportedImageFormats(), QStringList({"image/png", "GIF"}));
        QCOMPARE(layer.layer("roads")->title(), "Stra\u00dfen & Wege");
        QCOMPARE(layer.legend().layerLegendInfo(1).legendItemInfos().value(0).imageUrl(),
                 "http://a.example/key");
    }

    void wmsFollowsTheMapAndKeepsItsSettingsWhenAddedAgain() {
        ScriptedServer server;
        server.answer("/?REQUEST=GetCapabilities",
                      {.body = capabilities("1.3.0", "<CRS>CRS:84</CRS><CRS>EPSG:900913</CRS>" +
                                                         wholeWorld)});
        // Pictures come in EPSG:900913 alone, which the service lists second, so the layer has to
        // follow the map's system and not take the first on offer.
        server.answerWith("/?REQUEST=GetMap&CRS=EPSG:900913", getMap);
        QuadrantLayer base;
        WmsDynamicMapServiceLayer layer(server.url("/").toString());
        MapWindow window;
        QVERIFY(window.open(&base));
        window.map->addLayer(&layer);
        QVERIFY(showsTheField(window));

        // LAYERS=roads is asked for below once the layer is back in the map, so the hidden state
        // of Lakes must outlive the removal.
        layer.layer("Lakes")->setVisible(false);
        window.map->removeLayer(&layer);
        window.map->addLayer(&layer);
        QTRY_VERIFY(server.requestCount("/?LAYERS=roads") > 0);
        // The earlier requests have to be finished before the answer changes, or their progress
        // could be mistaken for that of the refresh.
        QTRY_COMPARE(layer.progress(), 100);

        // The reason for a blank map is told once.
        server.answer("/?REQUEST=GetMap",
                      {.body = "<ServiceException>Too many layers</ServiceException>"});
        // Has to be set up before the refresh that brings the warning. Qt Test fails the test if
        // the message does not come.
        QTest::ignoreMessage(QtWarningMsg,
                             QRegularExpression("^No picture could be had from .*Too many layers"));
        // The spy starts after the earlier 100, so the one awaited below belongs to the failed
        // refresh: a failure has to end the progress as well.
        const QSignalSpy progress(&layer, &Layer::layerProgress);
        layer.refresh();
        QTRY_VERIFY(progress.contains(QVariantList{100}));
    }

    void wmsShowsBothSidesOfTheAntimeridian() {
        ScriptedServer server;
        server.answer("/?REQUEST=GetCapabilities",
                      {.body = capabilities("1.3.0", "<CRS>CRS:84</CRS>" + wholeWorld)});
        server.answerWith("/?REQUEST=GetMap", getMap);
        WmsDynamicMapServiceLayer layer(server.url("/").toString());
        MapWindow window;
        window.map->setWrapAroundEnabled(true);
        QVERIFY(window.open(&layer));
        for (const double center : {180, -180, 179}) {
            // The pixel column of the antimeridian, at 10 pixels per degree. Around 180 and -180
            // it is the centre, 200; around 179 the view begins at 159, so 180 is at 210. The
            // field beyond it is 10 degrees or 100 pixels wide, hence white again at edge + 105.
            const int edge = 200 + int(180 - std::abs(center)) * 10;
            window.map->setExtent(
                Envelope(center - 20, 25, center + 20, 55, SpatialReference(4326)));
            QTRY_COMPARE(window.colorAt(edge + 5, 145), QColor(Qt::magenta));
            QTRY_COMPARE(window.colorAt(edge - 5, 145), QColor(Qt::white));
            QTRY_COMPARE(window.colorAt(edge + 105, 145), QColor(Qt::white));
        }
    }

    void wmsAsksForLayersInTheOrderOfTheMap() {
        ScriptedServer server;
        QByteArray description = capabilities("1.3.0", "<CRS>CRS:84</CRS>" + wholeWorld);
        // Gives the root layer a name, so that it can be asked for in place of the layers inside
        // it.
        description.replace("<Title>All", "<Name>all</Name><Title>All");
        server.answer("/?REQUEST=GetCapabilities", {.body = description});
        server.answerWith("/?REQUEST=GetMap", getMap);
        WmsDynamicMapServiceLayer layer(server.url("/").toString());
        MapWindow window;
        QVERIFY(window.open(&layer));
        QVERIFY(showsTheField(window));
        const auto lastNames = [&] {
            // Taking the last request needs at least one to exist, which the wait for the field
            // has ensured.
            return server.requests("/?REQUEST=GetMap").back().query["LAYERS"];
        };
        QCOMPARE(lastNames(), "all");
        // The service lists roads before Lakes, so the first list shows that the order given here
        // is kept.
        for (const QStringList& names : {QStringList{"Lakes", "roads"}, QStringList{"roads"}}) {
            layer.setLayerNames(names);
            QTRY_COMPARE(lastNames(), names.join(','));
        }
    }

    // The names of the first axes in the EPSG dataset decide.
    void wmsSystemsHaveEpsgsFirstAxis() {
        // The version matters: the swap is asked about for 1.3.0, while 1.1.1 puts the longitude
        // first even for 4326. The message names the code that failed.
        for (const int northing : {2180, 3414, 3844, 3879, 4326, 5186, 5482, 6677, 7844, 32661})
            QVERIFY2(Wms_extent::is_axis_swapping_needed("1.3.0", QString("EPSG:%1").arg(northing)),
                     qPrintable(QString::number(northing)));
        // The x of 5513 is its southing here, too.
        for (const int easting : {2056, 2154, 3031, 3857, 3995, 5513, 5514, 27700, 32633})
            QVERIFY2(!Wms_extent::is_axis_swapping_needed("1.3.0", QString("EPSG:%1").arg(easting)),
                     qPrintable(QString::number(easting)));
    }

    void aWorldWideBoxIsCutToWebMercator() {
        const auto read =
            Wms_capabilities::parse_xml(capabilities("1.3.0", "<CRS>EPSG:3857</CRS>" + wholeWorld));
        // Latitude 90 has no finite northing in Web Mercator. The box is cut where the
        // projection's square ends, at about 85.05 degrees or 20037508 metres.
        QCOMPARE(qRound(read.full_extent_of(*read.root_layer, true).extent.yMax()), 20037508);
    }

    void whatIsNoDescriptionEndsErrored_data() {
        QTest::addColumn<QByteArray>("body");
        QTest::addColumn<QString>("error");
        QTest::newRow("login page")
            << QByteArray("<html><body>Sign in</body></html>") << NetworkUtility::webPageText;
        // A hundred thousand nested elements that are never closed must end in the ordinary error
        // and not exhaust the stack.
        QTest::newRow("deep") << QByteArray("<a>").repeated(100000)
                              << "Layer could not obtain service info.";
        QTest::newRow("error") << QByteArray(R"({"error": {"code": 500, "message": "Down"}})")
                               << "Down";
    }
    void whatIsNoDescriptionEndsErrored() {
        QFETCH(QByteArray, body);
        QFETCH(QString, error);
        ScriptedServer server;
        server.answer("*", {.body = body});
        WmsDynamicMapServiceLayer wms(server.url("/wms").toString());
        KartixImageServiceLayer images(server.url("/images").toString());
        for (Layer* layer : std::initializer_list<Layer*>{&wms, &images}) {
            // The spy has to exist before initialize, or an early error would go uncounted.
            QSignalSpy errors(layer, &Layer::layerCreateError);
            layer->initialize();
            QTRY_COMPARE(errors.count(), 1);
            QCOMPARE(errors[0][0].toString(), error);
            QCOMPARE(layer->status(), LayerStatus::Errored);
        }
    }

    void anImageServiceGetsItsSettingsAndAFailureKeepsThePicture() {
        ScriptedServer server;
        server.answer(
            "/images",
            jsonReply(
                R"({"currentVersion": 10.2, "name": "Relief", "bandCount": 3,)"
                R"("timeInfo": {"timeExtent": [0, 9000]},)"
                R"("extent": {"xmin": -9e3, "ymin": -9e3, "xmax": 9e3, "ymax": 9e3, "spatialReference": {"wkid": 3857}}})"));
        // The description gives just an extent, so the full and the initial one fall back to it,
        // and both systems in the request come from its spatial reference.
        server.answerWith("/images/exportImage?f=image&bboxSR=3857&imageSR=3857",
                          [](const HttpRequest& request) {
                              const QStringList size = request.parameter("size").split(',');
                              return picture(request.parameter("bbox"), false,
                                             size.value(0).toInt(), size.value(1).toInt());
                          });
        KartixImageServiceLayer layer(server.url("/images").toString());
        MapWindow window;
        QVERIFY(window.open(&layer));
        QVERIFY(showsTheField(window));
        QCOMPARE(layer.name(), "Relief");
        // Three bands have the ids 0 to 2, so 3 is refused and the options keep their former
        // bands.
        QVERIFY_EXCEPTION_THROWN(layer.setBandIds({0, 3}), Exception);

        // From here on picture requests fail, while the window still has the picture drawn before.
        server.answer("/images/exportImage", {.status = 500});
        QTest::ignoreMessage(
            QtWarningMsg,
            QRegularExpression(
                "^No picture could be had from .*/images: The service is out of order.$"));
        MosaicRule rule;
        rule.setObjectIds({1, 2});
        rule.setWhere("a = 1+1");
        layer.setMosaicRule(&rule);
        layer.setBandIds({2, 0});
        TimeExtent interval(TimeExtent::Core(1000, 2000));
        // The new interval reaches the layer through the map and refreshes it. The request must
        // then carry the time together with the rule and bands set just before; version 10.2 and
        // the timeInfo above let the time through.
        window.map->setTimeInterval(&interval);
        // The object ids travel as text inside the JSON. A plus left bare in a query can be read
        // as a space, so the where clause also tests the encoding.
        const QString ruleJson = R"({"ascending":false,"fids":"[1,2]","where":"a = 1+1"})";
        const QString route = "/images/exportImage?time=1000, 2000&bandIds=2,0";
        QTRY_VERIFY(server.requestCount(route) > 0);
        QCOMPARE(server.requests(route)[0].parameter("mosaicRule"), ruleJson);
        // Waits until the failure has been handled; read sooner, the colour would prove nothing.
        QTRY_VERIFY(
            !layer.getImpl()->core_layer_as<Core_map::Service_image_layer>()->processing_());
        QCOMPARE(window.colorAt(205, 145), QColor(Qt::magenta));
    }

    void aViewAcrossTheAntimeridianGetsAMeridianExactEnough() {
        const SpatialReference mercator(3857);
        // The centre, 20e6, becomes the central meridian: 20e6 / 20037508.34 * 180 is 179.663.
        // Measured from there the box runs from -1e6 to 1e6.
        const auto wide =
            Dynamic_layer_impl::normalized_envelope(Envelope(19e6, 0, 21e6, 1e6, mercator), 1000);
        QCOMPARE(wide.envelope.xMin(), -1e6);
        QVERIFY(wide.modified_WKT.contains(",179.663]"));
        // The centre is 8.34 metres short of the antimeridian, or 0.000075 degrees. Three decimals
        // could be off by some 55 metres, too much for a box 200 metres wide, so more are needed.
        const auto close = Dynamic_layer_impl::normalized_envelope(
            Envelope(20037400, 0, 20037600, 100, mercator), 1000);
        QVERIFY2(close.modified_WKT.contains(",179.999925]"), qPrintable(close.modified_WKT));
        // One turn of 360 degrees brings 370 back to 10. The box then crosses no antimeridian, so
        // no modified system is needed.
        const auto beyond = Dynamic_layer_impl::normalized_envelope(
            Envelope(370, 0, 380, 5, SpatialReference(4326)), 1000);
        QVERIFY(beyond.envelope.xMin() == 10 && beyond.modified_WKT.isEmpty());
    }
};

// The class with Q_OBJECT is defined in a source file, so its moc output has to be included after
// it.
QTEST_MAIN(DynamicLayersTest)
#include "tst_dynamic_layers.moc"
