import QtQuick 2.15
import QtPositioning 5.15
import QtSensors 5.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

// The log has eleven fixes along 53.55° N, from 13.26° to 13.27° E, with a course of 90°.
MapTestCase {
    name: "Position"

    readonly property real startX: edge * 13.26 / 180
    readonly property real endX: edge * 13.27 / 180
    readonly property real trackY: edge / Math.PI * Math.log(Math.tan(Math.PI * (45 + 53.55 / 2) / 180))
    readonly property string paper: "#ffffff"
    readonly property string blank: TestTiles.worldPackage([paper, paper, paper, paper])

    Component {
        id: mapComponent

        Map {
            property alias source: source
            property var places: [] // longitudes, as each handler finds them

            width: 256
            height: 256
            positionDisplay {
                showPing: false
                zoomScale: 0
                positionSource: PositionSource {
                    id: source
                    nmeaSource: "data/eastwards.nmea"
                    onPositionChanged: {
                        const shown = positionDisplay.geoPoint
                        places.push([position.coordinate.longitude, shown ? shown.x : null])
                    }
                }
                courseSymbol: SimpleMarkerSymbol { color: "red"; size: 12 }
                headingSymbol: SimpleMarkerSymbol { color: "blue"; size: 12 } // for which a compass is missing
            }

            KartixLocalTiledLayer { path: blank }
        }
    }

    Component {
        id: layerComponent

        PositionLayer {
            courseSymbol: SimpleMarkerSymbol { color: "blue"; size: 12 }
            trackPointSymbol: SimpleMarkerSymbol { color: "#00ff00"; size: 4 }

            PositionSource { nmeaSource: "data/eastwards.nmea" }
        }
    }

    ScriptedServer { id: server }
    Component {
        id: surveyComponent

        Map {
            width: 64
            height: 64
            positionDisplay.positionSource: PositionSource { nmeaSource: "data/eastwards.nmea"; active: true }

            KartixDynamicMapServiceLayer { url: server.url("/MapServer") }
        }
    }

    Compass { id: compass }
    Component { id: sourceComponent; PositionSource {} }
    Component { id: logComponent; PositionSource { nmeaSource: "data/eastwards.nmea"; active: true } }
    Component { id: compassComponent; Compass {} }

    // EPSG:6360 counts in US survey feet of 1200/3937 m.
    function test_heightsHaveTheMapsUnit() {
        const reference = { wkid: 25833, vcsWkid: 6360 }
        const extent = { xmin: 3e5, ymin: 58e5, xmax: 5e5, ymax: 6e6, spatialReference: reference }
        server.answer("/MapServer", { json: { mapName: "pegs", layers: [], spatialReference: reference,
                                              fullExtent: extent, initialExtent: extent } })
        const map = createTemporaryObject(surveyComponent, this)
        tryVerify(() => map.status === Enums.MapStatusReady && map.positionDisplay.geoPoint && map.positionDisplay.geoPoint.hasZ)
        verify(map.spatialReference.wkt.includes("Foot_US"))
        fuzzyCompare(map.positionDisplay.mapPoint.z, map.positionDisplay.geoPoint.z * 3937 / 1200, 1e-6)
    }

    function test_keepsWhatAScriptHasGiven() {
        const layer = createTemporaryObject(layerComponent, this)
        const display = createTemporaryObject(mapComponent, this).positionDisplay
        const give = () => {
            layer.positionSource = sourceComponent.createObject()
            display.positionSource = sourceComponent.createObject()
            display.compass = compassComponent.createObject()
        }
        give()
        for (let i = 0; i < 5; ++i) { // the stack may still name them
            gc()
            wait(1)
        }
        verify(layer.positionSource && display.positionSource && display.compass)
    }

    // At 10 m a pixel with the start in the middle, so that the end lies 111 pixels to its right.
    function mapAtTheStart() {
        const map = readyMap(mapComponent)
        map.maxMapScale = 100
        map.extent = envelope(startX - 1280, trackY - 1280, startX + 1280, trackY + 1280)
        fuzzyCompare(map.resolution, 10, 1e-6)
        return map
    }

    function play(map) {
        map.source.start()
        tryVerify(() => map.source.position.coordinate.longitude > 13.2699, 20000)
    }

    function showsAt(map, x, y, color) {
        eventually(() => String(grabImage(map).pixel(x, y)), color)
    }

    function hasEndAt(map, x, y) {
        eventually(() => {
            const point = map.toMapPoint(x, y)
            return Math.hypot(point.x - endX, point.y - trackY) < 1.5 * map.resolution
        }, true)
        showsAt(map, x, y, "#ff0000")
    }

    function test_followsTheLog_data() {
        return [
            {tag: "off", mode: Enums.AutoPanModeOff, x: 239, y: 128, rotation: 0},
            {tag: "default, wandering", mode: Enums.AutoPanModeDefault, wander: 1,
             x: 239, y: 128, rotation: 0},
            {tag: "default, centred", mode: Enums.AutoPanModeDefault, wander: 0,
             x: 128, y: 128, rotation: 0},
            {tag: "navigation", mode: Enums.AutoPanModeNavigation, x: 128, y: 224, rotation: 90},
            {tag: "compass", mode: Enums.AutoPanModeCompass, x: 128, y: 128, rotation: 0},
        ]
    }

    function test_followsTheLog(data) {
        const map = mapAtTheStart()
        const display = map.positionDisplay
        display.mode = data.mode
        display.wanderExtentFactor = data.wander || 0
        compare(display.geoPoint, null)
        play(map)
        hasEndAt(map, data.x, data.y)
        eventually(() => Math.round(map.mapRotation), data.rotation)
        compare(display.mode, data.mode)
        fuzzyCompare(display.geoPoint.x, 13.27, 1e-9)
        fuzzyCompare(display.mapPoint.y, trackY, 1e-3)

        // A drag takes the map back, for good.
        const changes = spyOn(display, "modeChanged")
        mouseDrag(map, 100, 60, -60, 0)
        compare(display.mode, Enums.AutoPanModeOff)
        compare(changes.count, data.mode === Enums.AutoPanModeOff ? 0 : 1)
        eventually(() => Math.round(map.mapRotation) % 360, 0)
    }

    function test_isUpToDateInTheSourcesOwnHandler() {
        const map = mapAtTheStart()
        play(map)
        verify(map.places.length > 5)
        compare(map.places.filter(([told, shown]) => told !== shown), [])
    }

    function test_zoomsInOnce() {
        const map = mapAtTheStart()
        map.positionDisplay.zoomScale = 10000
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        map.positionDisplay.wanderExtentFactor = 0
        play(map)
        eventually(() => Math.round(map.mapScale), 10000)
        hasEndAt(map, 128, 128)
    }

    function test_anInactiveSourceHidesThePositionAndEndsTheMode() {
        const map = mapAtTheStart()
        map.source.start()
        showsAt(map, 2, 2, paper)
        play(map)
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        hasEndAt(map, 128, 128)
        map.source.stop()
        compare(map.positionDisplay.mode, Enums.AutoPanModeOff)
        verify(map.positionDisplay.showPosition)
        showsAt(map, 128, 128, paper)
        map.source.start()
        showsAt(map, 128, 128, "#ff0000")

        const moves = spyOn(map.positionDisplay, "geoPointChanged")
        map.positionDisplay.positionSource = null
        compare([map.positionDisplay.geoPoint, moves.count], [null, 1])
        showsAt(map, 128, 128, paper)
        map.positionDisplay.showPosition = true
        map.positionDisplay.positionSource = map.source
        showsAt(map, 128, 128, "#ff0000")
    }

    function test_anotherSourceHasNoPositionBeforeItsFirstFix() {
        const map = mapAtTheStart()
        const display = map.positionDisplay
        play(map)
        const moves = spyOn(display, "geoPointChanged")
        display.positionSource = sourceComponent.createObject(map)
        compare([display.geoPoint, display.mapPoint, moves.count], [null, null, 1])
        display.positionSource = null
        display.positionSource = logComponent.createObject(map)
        compare([display.geoPoint, moves.count], [null, 1])
        tryVerify(() => display.geoPoint !== null)
        verify(moves.count > 1)
    }

    // As for a receiver that has fallen silent.
    function test_theMapGoesOnWithASourceThatIsMadeAnew() {
        const map = mapAtTheStart()
        const display = map.positionDisplay
        const state = () => [display.mode, Math.round(map.mapRotation), Math.round(map.mapScale)]
        display.zoomScale = 10000
        display.mode = Enums.AutoPanModeNavigation
        play(map)
        eventually(state, [Enums.AutoPanModeNavigation, 90, 10000])
        map.mapScale = 40000
        const overview = [Enums.AutoPanModeNavigation, 90, 40000]
        eventually(state, overview)

        display.positionSource = null
        wait(10)
        display.positionSource = sourceComponent.createObject(map)
        wait(1500)
        compare(state(), overview)
        display.positionSource = logComponent.createObject(map)
        tryVerify(() => display.geoPoint && display.geoPoint.x > 13.2699, 20000)
        wait(1500)
        compare(state(), overview)

        // Nor does the course pass for a heading, where there is no compass.
        display.mode = Enums.AutoPanModeCompass
        eventually(state, [Enums.AutoPanModeCompass, 0, 40000])
    }

    function test_aSourceMayEndWithItsPage() {
        const map = mapAtTheStart()
        const display = map.positionDisplay
        const source = logComponent.createObject(this)
        display.positionSource = source
        showsAt(map, 239, 128, "#ff0000")
        display.mode = Enums.AutoPanModeDefault
        const changes = spyOn(display, "positionSourceChanged")
        source.destroy()
        tryCompare(changes, "count", 1)
        compare(display.positionSource, null)
        tryCompare(display, "mode", Enums.AutoPanModeOff)
        showsAt(map, 239, 128, paper)
        showsAt(map, 128, 128, paper)

        const layer = createTemporaryObject(layerComponent, this)
        layer.positionSource = logComponent.createObject(this)
        const others = spyOn(layer, "positionSourceChanged")
        layer.positionSource.destroy()
        tryCompare(others, "count", 1)
        compare(layer.positionSource, null)
    }

    function test_refusesOtherObjectsAndOutlivesAReset() {
        const map = mapAtTheStart()
        const display = map.positionDisplay
        const changes = spyOn(display, "positionSourceChanged")
        display.positionSource = map.source
        compare(changes.count, 0)

        const refusals = []
        display.error.connect(error => refusals.push(error.description))
        display.compass = compass
        display.compass = map
        compare(display.compass, compass)
        display.positionSource = compass
        compare(refusals, ["compass: Not a QML Compass", "positionSource: Not a QDeclarativePositionSource"])
        compare(display.positionSource, null)
        compare(changes.count, 1)

        display.positionSource = map.source
        map.reset()
        verify(map.positionDisplay !== display)
        play(map)
        display.mode = Enums.AutoPanModeNavigation
        compare(map.positionDisplay.mode, Enums.AutoPanModeOff)
    }

    function test_layerDrawsTheTrack_data() {
        return [{tag: "dynamic", mode: Enums.RenderingModeDynamic, track: true},
                {tag: "static", mode: Enums.RenderingModeStatic, track: true},
                {tag: "marker only", mode: Enums.RenderingModeDynamic, track: false}]
    }

    function test_layerDrawsTheTrack(data) {
        const map = mapAtTheStart()
        const layer = createTemporaryObject(layerComponent, this, {
            renderingMode: data.mode, showTrail: data.track, showTrackPoints: data.track})
        verify(map.addLayer(layer))
        compare(layer.layerType, Enums.LayerTypePosition)
        const additions = spyOn(layer, "numberOfGraphicsChanged")
        layer.positionSource.start()
        showsAt(map, 244, 128, "#0000ff")
        verify(additions.count > 0)
        showsAt(map, 128, 128, data.track ? "#00ff00" : paper)
        showsAt(map, 133, 128, data.track ? "#ff0000" : paper)
        verify(data.track ? layer.numberOfGraphics >= 21 : layer.numberOfGraphics === 1)
    }
}
