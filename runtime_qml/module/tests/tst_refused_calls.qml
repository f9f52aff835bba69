import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

// A call that is refused says why: by `error` where somebody listens, else in the log.
TestCase {
    name: "RefusedCalls"

    LinearUnit { id: metre; wkid: 9001 }
    Point { id: gps; x: 13; y: 53; spatialReference: SpatialReference { wkid: 4326 } }
    Polyline { id: line }
    GeodesicEllipseParameters { id: circle }
    Point { id: nowhere; x: 1; y: 1 }
    Graphic { id: church; geometry: gps; symbol: marker }
    property Geometry kept // a copy of the church's
    readonly property GeometryEngine engine: KartixRuntime.geometryEngine
    Map {
        id: map
        OpenStreetMapLayer { id: streets; tileServerUrls: ["file:///nowhere"] }
    }
    GraphicsLayer { id: layer }
    UniqueValueRenderer { id: renderer }
    SimpleMarkerSymbol { id: marker }
    GeodatabaseFeatureTable { id: table }
    Query { id: query }
    GeodatabaseAttachment { id: photo; name: "IMG_1.jpg" }
    readonly property url album: {
        const folder = TestFiles.temporaryFolder()
        TestFiles.writeText(folder + "/IMG_1.jpg", "another photo")
        return TestFiles.url(folder)
    }

    readonly property var calls: ({
        "a length in metres around a place in degrees": [gps, () => gps.buffer(100, metre), /unit/],
        "a relation without a system": [gps, () => gps.contains(nowhere), /contains/],
        "a relation to nothing": [gps, () => gps.within(null), /null/],
        "a vertex that is none": [line, () => line.lineTo(null), /null/],
        "a relation of a place that was read": [kept, () => kept.contains(nowhere), /contains/],
        "a relation of the map's extent": [null, () => map.extent.contains(5, 5), /null/],
        "JSON of another symbol for one that was read": [null, () => church.symbol.json = { type: "vorlSLS" }, /Incompatible/],
        "a change that only a copy gets": [null, () => church.geometry.setXY(1, 2), /only a copy of the geometry/],
        "JSON of another geometry": [gps, () => gps.json = { paths: [] }, /Incompatible/],
        "JSON of another symbol": [marker, () => marker.json = { type: "vorlSLS" }, /Incompatible/],
        "a class that is none": [renderer, () => renderer.addValue(null), /null/],
        "a graphic that is none": [null, () => layer.addGraphic(5), /Graphic/],
        "a graphic that is not there": [null, () => layer.updateGraphic("7", {}), /graphic 7/],
        "an edit of a table without data": [table, () => table.deleteFeature("1"), /not initialized/],
        "a circle without a centre": [null, () => engine.createGeodesicEllipse(circle), /empty/],
        "a layer that is none": [null, () => map.addLayer(null), /Null layer/],
        "a place that is none": [null, () => map.zoomTo("x"), /zoomTo/],
        "a scale that is none": [null, () => map.zoomToScale(-1), /zoomToScale/],
        "other tile servers for a layer that has begun": [null, () => streets.tileServerUrls = ["file:///late"], /too late/],
        "a second photo of one name": [photo, () => photo.saveToFile(album, false), /IMG_1.jpg.* of that name already/],
        "a plain object in a list of others": [query, () => query.outStatistics = [{ statisticType: "count" }], /outStatistics/]
    })

    function initTestCase() { kept = church.geometry }

    function test_theGeometryEngineKnowsTheLastReason() {
        engine.clearError()
        gps.contains(nowhere)
        verify(/contains/.test(engine.error), engine.error)
    }

    function test_reason_data() { return Object.keys(calls).map(tag => ({ tag })) }

    function test_reason(row) {
        const [object, call, reason] = calls[row.tag]
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        call()
        compare([log.warnings.length, reason.test(log.warnings[0])], [1, true], log.warnings.join())
        if (!object)
            return
        const heard = []
        const listen = error => heard.push(error.description)
        object.error.connect(listen)
        call()
        object.error.disconnect(listen)
        compare([heard.length, reason.test(heard[0]), log.warnings.length], [1, true, 1], heard.join())
    }
}
