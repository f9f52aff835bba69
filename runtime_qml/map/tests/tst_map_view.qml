import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

MapTestCase {
    name: "MapView"

    property real east: 90 // makes a bound a binding, which QML evaluates late

    Component {
        id: worldMap

        Map {
            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation

            KartixLocalTiledLayer { path: world }
        }
    }

    Component {
        id: northEastMap

        Map {
            width: 256
            height: 256
            extent: Envelope {
                xMin: 0; yMin: 0; xMax: east; yMax: 66.51326044
                spatialReference: SpatialReference { wkid: 4326 }
            }

            Rectangle { width: 128; height: 128; color: "white" }
            KartixLocalTiledLayer { path: world }
        }
    }

    Component {
        id: offlineMap

        Map {
            width: 256
            height: 256

            KartixLocalTiledLayer { path: "/missing.tpk" }
            GraphicsLayer { }
            KartixLocalTiledLayer { path: world }
        }
    }

    function test_showsWhatIsThereThoughTheFirstLayerFails() {
        shows(readyMap(offlineMap), quarters)
    }

    function test_aReferenceThatAnAppHasKeptOutlivesTheMapsReset() {
        const map = readyMap(offlineMap)
        const place = { x: 1, y: 2, spatialReference: map.spatialReference }
        const wkid = place.spatialReference.wkid
        map.reset()
        wait(0)
        compare(place.spatialReference.wkid, wkid)
        verify(map.spatialReference !== place.spatialReference)
    }

    function test_aReferenceMayHaveItsMapResetAsItTellsOfBeingUnknown() {
        const map = readyMap(offlineMap), reference = map.spatialReference
        const errors = spyOn(reference, "error")
        reference.spatialReferenceChanged.connect(() => map.reset())
        reference.wkid = 99
        compare(errors.count, 1)
    }

    Component { id: timeExtents; TimeExtent {} }
    FeatureService { id: service }
    Component {
        id: layerOfATable
        FeatureLayer { featureTable: GeodatabaseFeatureServiceTable { url: service.url(0) } }
    }
    Component {
        id: lowLayers
        Map { width: 256; height: 256; KartixLocalTiledLayer { path: "/missing.tpk" } GraphicsLayer {} }
    }
    Component { id: layerOfAService; KartixFeatureLayer { url: service.url(0) } }

    function test_anOnlineLayerMakesTheMapReadyThoughOthersLieBelow_data() {
        return [{ tag: "table", component: layerOfATable }, { tag: "service", component: layerOfAService }]
    }

    function test_anOnlineLayerMakesTheMapReadyThoughOthersLieBelow(data) {
        const map = createTemporaryObject(lowLayers, this)
        map.addLayer(createTemporaryObject(data.component, map))
        tryCompare(map, "status", Enums.MapStatusReady)
        verify(map.spatialReference.wkid > 0)
    }

    function test_aMapHasAllOfAnItem() {
        const map = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0\n Map { activeFocusOnTab: true\n" +
                                             "readonly property string grab: typeof grabToImage }", this)
        compare(map.grab, "function")
    }

    function test_showsATilePackage() {
        const map = readyMap(worldMap)
        shows(map, quarters)
        hasExtent(map, [-128, -128, 128, 128])
        fuzzyCompare(map.resolution, edge / 128, 1e-3)
        verify(map.spatialReference.isAnyWebMercator)
        compare(map.resolutionList.resolutions.length, 4)
        compare(map.objectType, "Map")
        compare(map.objects.length, 0)
    }

    function test_declaredExtentIsProjectedOnceReady() {
        const map = readyMap(northEastMap)
        hasExtent(map, [0, 0, 64, 64])
        shows(map, ["#ffffff", "#00ff00", "#00ff00", "#00ff00"])
    }

    Component {
        id: scaledMap

        Map {
            property var begin: () => {}

            width: 256
            height: 256
            mapScale: 1.2e8
            zoomSnapEnabled: false
            extent: Envelope { xMin: 0; yMin: 0; xMax: east / 90 * edge; yMax: edge }

            KartixLocalTiledLayer { path: world }
            Component.onCompleted: begin(this)
        }
    }

    Component {
        id: lateExtent

        Map {
            property Envelope plan: null // such as the `fullExtent` of a layer that is still opening
            property Envelope whole: null

            width: 256
            height: 256
            mapScale: 1.2e8
            zoomSnapEnabled: false
            extent: plan
            fullExtent: whole

            KartixLocalTiledLayer { path: world }
            Component.onCompleted: {
                plan = envelope(0, 0, edge, edge)
                whole = envelope(-edge, -edge, edge, edge)
            }
        }
    }

    function test_aDeclaredScaleOutlivesExtentsThatComeLater() {
        const map = readyMap(lateExtent)
        eventually(() => Math.round(map.extent.centerX / edge * 128), 64)
        fuzzyCompare(map.mapScale / 1.2e8, 1, 1e-6)
    }

    // Of an extent and a scale that are declared, one gives the place and the other the scale.
    function test_theLastWishHoldsOnceReady() {
        const corner = {x: -edge / 4, y: -edge / 4}
        const middle = map => [map.extent.centerX, map.extent.centerY].map(x => Math.round(x / edge * 128))
        for (const [begin, scale, place] of [
                 [map => {}, 1.2e8, 64],
                 [map => map.mapScale = 6e7, 6e7, 64],
                 [map => map.zoomToScale(6e7), 6e7, 64],
                 [map => { map.fullExtent = envelope(-edge, -edge, edge, edge); map.mapScale = 6e7 }, 6e7, 64],
                 [map => map.panTo(corner), 1.2e8, -32],
                 [map => map.zoomTo(corner), 1.2e8, -32],
                 [map => map.zoomToScale(6e7, corner), 6e7, -32],
                 [map => { map.panTo(corner); map.zoom(0.5) }, 6e7, -32],
                 [map => { map.zoom(0.5); map.panTo(corner); map.zoomToScale(6e7); map.zoom(2) }, 1.2e8, -32],
                 [map => { map.panTo(corner); map.extent = envelope(-edge, -edge, 0, 0) }, 0, -64],
                 [map => map.extent = envelope(-edge, -edge, 0, 0), 0, -64]]) {
            const map = readyMap(scaledMap, {begin: begin})
            eventually(() => middle(map), [place, place])
            if (scale)
                fuzzyCompare(map.mapScale / scale, 1, 1e-6, String(begin))
            else
                hasExtent(map, [-128, -128, 0, 0])
        }
    }

    function test_navigation_data() {
        const point = {x: edge / 2, y: edge / 2}
        return [
            {tag: "extent", act: map => map.extent = envelope(-edge, -edge, 0, 0),
             bounds: [-128, -128, 0, 0], colors: "#0000ff"},
            {tag: "null extent", act: map => map.extent = null, bounds: [-128, -128, 128, 128]},
            {tag: "full extent", act: map => { map.fullExtent = envelope(0, 0, edge, edge); map.zoom(2) },
             bounds: [0, 0, 128, 128], colors: "#00ff00"},
            {tag: "scale", act: map => map.mapScale /= 4, bounds: [-32, -32, 32, 32]},
            {tag: "scale limit", act: map => { map.maxMapScale = map.mapScale / 2; map.zoom(0.1) },
             bounds: [-64, -64, 64, 64]},
            {tag: "zoom about", act: map => map.zoom(0.5, point), bounds: [-32, -32, 96, 96]},
            {tag: "zoom about nothing", act: map => map.zoom(0.5, {}), bounds: [-128, -128, 128, 128]},
            {tag: "to scale", act: map => map.zoomToScale(map.mapScale / 2), bounds: [-64, -64, 64, 64]},
            {tag: "to scale about", act: map => map.zoomToScale(map.mapScale / 4, point),
             bounds: [32, 32, 96, 96]},
            {tag: "to resolution", act: map => map.zoomToResolution(edge / 512, point),
             bounds: [32, 32, 96, 96]},
            {tag: "to degrees", act: map => map.zoomTo(envelope(0, -66.51326044, 90, 0, 4326)),
             bounds: [0, -64, 64, 0], colors: "#ffff00"},
            {tag: "to the next level", act: map => { map.zoomSnapEnabled = true
                                                     map.zoomTo(envelope(-0.6 * edge, -0.6 * edge, 0.6 * edge, 0.6 * edge)) },
             bounds: [-128, -128, 128, 128]},
            {tag: "to its own level", act: map => { map.zoomSnapEnabled = true
                                                    map.zoomTo(envelope(0, 0, edge, edge)) },
             bounds: [0, 0, 128, 128]},
            {tag: "pan", act: map => { map.zoom(0.25); map.panTo(point) }, bounds: [32, 32, 96, 96]},
            {tag: "animated", act: map => { map.animationMode = Enums.AnimationModeAnimate
                                            map.zoomTo(envelope(-edge, 0, 0, edge)) },
             bounds: [-128, 0, 0, 128], colors: "#ff0000"},
            {tag: "rotation", act: map => map.mapRotation = 180, bounds: [-128, -128, 128, 128],
             colors: quarters.slice().reverse()},
        ]
    }

    function test_navigation(row) {
        const map = readyMap(worldMap)
        row.act(map)
        hasExtent(map, row.bounds)
        if (row.colors)
            shows(map, row.colors)
    }

    function test_aZoomLeadsToWhereThePanDoes() {
        const place = {x: edge / 2, y: edge / 2}
        for (const zoom of [map => map.zoomToScale(map.mapScale / 4), map => map.zoomToResolution(edge / 512),
                            map => map.zoom(0.25)]) {
            const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate, animationDuration: 0.2})
            map.panTo(place)
            zoom(map)
            hasExtent(map, [32, 32, 96, 96])
        }
    }

    function test_clicksInARowAddUp() {
        const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate, animationDuration: 0.4})
        for (const zoom of [() => map.zoomToResolution(edge / 256), () => map.zoomToScale(map.mapScale / 2),
                            () => map.zoomTo(envelope(-edge / 2, -edge / 2, edge / 2, edge / 2))]) {
            map.extent = envelope(-edge, -edge, edge, edge)
            zoom()
            wait(120)
            map.zoom(0.5)
            hasExtent(map, [-32, -32, 32, 32])
        }
        map.extent = envelope(-edge, -edge, edge, edge)
        map.zoomTo(envelope(0, 0, edge, edge))
        wait(120)
        map.zoom(0.5, {x: edge, y: edge})
        hasExtent(map, [64, 64, 128, 128])

    }

    Component { id: compassComponent; Item { property Map map; rotation: map ? map.mapRotation : 0 } }
    Component { id: bindingComponent; Binding { property: "mapRotation" } }

    function test_aCompassTurnsWithTheMapAndClicksAddUp() {
        const settings = {animationMode: Enums.AnimationModeAnimate, animationDuration: 0.4}
        const map = readyMap(worldMap, settings)
        const other = readyMap(worldMap, settings)
        for (const [target, source] of [[map, other], [other, map]])
            createTemporaryObject(bindingComponent, this, {target, value: Qt.binding(() => source.mapRotation)})
        const shown = map => {
            const center = map.extent.center
            const east = map.toScreenPoint({x: center.x + 5e6, y: center.y})
            return Math.atan2(128 - east.y, east.x - 128) * 180 / Math.PI
        }
        const compass = createTemporaryObject(compassComponent, this, {map})
        let steps = 0
        compass.rotationChanged.connect(() => {
            ++steps
            fuzzyCompare(compass.rotation, shown(map), 2)
        })
        for (const angle of [55.5, 111, 166.5]) {
            const before = compass.rotation
            map.mapRotation += 55.5
            compare(map.mapRotation, angle)
            // Late frames of the turn before may be caught up on.
            verify(compass.rotation >= before && compass.rotation <= angle - 55.5, compass.rotation)
            wait(120)
        }
        tryCompare(compass, "rotation", 166.5)
        verify(steps > 3, steps) // more than one for each angle, however few frames there were
        fuzzyCompare(shown(other), 166.5, 1)
    }

    Component {
        id: proxyComponent

        ShaderEffectSource { width: 256; height: 256 }
    }

    function test_aHiddenMapShowsInAnEffect() {
        const map = readyMap(worldMap, {visible: false})
        const proxy = createTemporaryObject(proxyComponent, this, {sourceItem: map})
        shows(proxy, quarters)
        map.mapRotation = 180
        shows(proxy, quarters.slice().reverse())
    }

    Component { id: sheetComponent; Item { width: 256; height: 256 } }

    Component {
        id: layerOfACopy // that hasn't been brought yet
        FeatureLayer { featureTable: GeodatabaseFeatureTable { featureServiceLayerId: 0; geodatabase: Geodatabase {} } }
    }

    function test_isWholeWhenItSaysSo() {
        const map = readyMap(worldMap)
        map.addLayer(createTemporaryObject(layerOfACopy, this))
        tryCompare(map, "progress", 1)
        const progress = spyOn(map, "progressChanged")
        let pictures = 0
        map.parent = createTemporaryObject(sheetComponent, this)
        map.progressChanged.connect(() => { if (map.progress === 1) map.parent.grabToImage(() => ++pictures) })
        for (const bounds of [[0, 0, edge, edge], [-edge, -edge, 0, 0], [-edge, -edge, edge, edge]]) {
            progress.clear()
            pictures = 0
            map.extent = envelope(...bounds)
            progress.wait()
            tryCompare(map, "progress", 1)
            compare(map.layerByIndex(0).progress, 1)
            tryVerify(() => pictures > 0) // though nothing else has the window drawn
            const image = grabImage(map)
            compare(String(image.pixel(192, 64)), bounds[0] < 0 && bounds[2] === 0 ? "#0000ff" : "#00ff00")
        }
        map.animationMode = Enums.AnimationModeAnimate
        map.zoomTo(envelope(0, 0, edge, edge))
        verify(map.progress < 1)
    }

    Component {
        id: areaLayer

        GraphicsLayer {
            renderingMode: Enums.RenderingModeStatic

            Graphic {
                geometry: envelope(-edge, -edge, edge, edge)
                symbol: SimpleFillSymbol { color: "#008000" }
            }
        }
    }

    function test_isWholeOnceItsLayersHaveFadedIn_data() {
        const add = (map, layer) => map.addLayer(layer)
        return [
            {tag: "added", show: add},
            {tag: "added while nobody sees the map", unseen: true, show: add},
            {tag: "added again", hide: (map, layer) => map.removeLayer(layer), show: add},
            {tag: "shown again", hide: (map, layer) => layer.visible = false,
             show: (map, layer) => layer.visible = true},
        ]
    }

    function test_isWholeOnceItsLayersHaveFadedIn(row) {
        const map = readyMap(worldMap)
        const layer = createTemporaryObject(areaLayer, this)
        if (row.hide) {
            map.addLayer(layer)
            shows(map, "#008000")
            row.hide(map, layer)
        }
        shows(map, quarters)
        tryCompare(map, "progress", 1)
        const progress = spyOn(map, "progressChanged")
        map.visible = !row.unseen
        row.show(map, layer)
        progress.wait()
        tryCompare(map, "progress", 1)
        map.visible = true
        compare(String(grabImage(map).pixel(64, 64)), "#008000")
    }

    Component { id: turnComponent; NumberAnimation { property: "mapRotation"; to: 160; duration: 800 } }

    function test_rotationFollowsAnAnimation() {
        const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate})
        const turn = createTemporaryObject(turnComponent, this, {target: map})
        turn.start()
        tryVerify(() => map.mapRotation > 40 && map.mapRotation < 120)
        tryCompare(turn, "running", false)
        compare(map.mapRotation, 160)
    }

    function test_aMapThatLeavesItsWindowTellsWhereItsMovesLead() {
        const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate})
        const scale = map.mapScale, told = {}
        map.mapRotationChanged.connect(() => told.rotation = map.mapRotation)
        map.mapScaleChanged.connect(() => told.scale = map.mapScale)
        map.mapRotation = 90
        map.zoom(0.25)
        map.parent = null
        fuzzyCompare(told.rotation, 90, 1e-9)
        fuzzyCompare(scale / told.scale, 4, 1e-9)
    }

    function test_theMapGlidesOnlyForMovesThatStandAlone_data() {
        const at = step => ({ x: step * 1e5, y: 0 })
        return [
            {tag: "panTo", act: (map, step) => map.panTo(at(step))},
            {tag: "zoom", act: map => map.zoom(0.9)},
            {tag: "zoomToScale", act: (map, step) => map.zoomToScale(1e8 - step * 1e6)},
            {tag: "zoomToResolution", act: (map, step) => map.zoomToResolution(1e4, at(step))},
            {tag: "zoomTo", act: (map, step) => map.zoomTo({ xmin: 0, ymin: 0, xmax: 1e7 + step * 1e5, ymax: 1e7 })},
            {tag: "setMapRotation", act: (map, step) => map.setMapRotation(step, 9, 9)}
        ]
    }

    function test_theMapGlidesOnlyForMovesThatStandAlone(row) {
        const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate})
        let step = 0
        const movesAtOnce = () => {
            const view = () => JSON.stringify(map.toMapPoint(0, 0).json)
            const before = view()
            row.act(map, ++step)
            return view() !== before
        }
        verify(!movesAtOnce())
        verify(!movesAtOnce()) // in the same handler
        tryVerify(movesAtOnce)
        wait(600)
        verify(!movesAtOnce())
    }

    function test_aMapThatFollowsFromAfarGlidesThere_data() {
        const at = step => ({ x: 1e7 + step * 1e5, y: 0 })
        return [
            {tag: "panTo", act: (map, step) => map.panTo(at(step))},
            {tag: "zoomToScale", act: (map, step) => map.zoomToScale(1e8, at(step))},
            {tag: "zoomToResolution", act: (map, step) => map.zoomToResolution(4e4, at(step))},
            {tag: "mapRotation", act: (map, step) => map.mapRotation = 100 + step, turns: true}
        ]
    }

    function test_aMapThatFollowsFromAfarGlidesThere(row) {
        const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate, animationDuration: 1})
        const away = () => row.turns ? 100 - angle : 1e7 - map.toMapPoint(map.width / 2, map.height / 2).x
        let angle = 0
        map.mapRotationChanged.connect(() => angle = map.mapRotation)
        const start = away()
        for (let step = 0; step < 3; ++step) {
            row.act(map, step)
            wait(20)
            verify(away() > start / 2)
        }
        tryVerify(() => Math.abs(away() + (row.turns ? 2 : 2e5)) < 0.1)
    }

    Component {
        id: sprungMap

        Map {
            width: 256
            height: 256
            KartixLocalTiledLayer { path: world }
            Behavior on mapScale { SpringAnimation { spring: 5; damping: 0.5; epsilon: 1000 } }
            Component.onCompleted: mapScale = 1.2e8
        }
    }
    Component {
        id: farMap

        Map {
            id: farther
            property bool isFar: true

            width: 256
            height: 256
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }
            KartixLocalTiledLayer { path: world }
            states: State { when: isFar; PropertyChanges { target: farther; mapScale: 3e8 } }
        }
    }

    Component {
        id: elsewhereMap

        Map {
            id: elsewhere
            property bool isFar: true
            property Envelope other: Envelope { xMin: 0; yMin: 0; xMax: edge; yMax: edge }

            width: 256
            height: 256
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }
            KartixLocalTiledLayer { path: world }
            states: State { when: isFar; PropertyChanges { target: elsewhere; extent: other } }
        }
    }

    function test_theViewCanBeAnimatedAndGivenBackFromTheStart() {
        const sprung = readyMap(sprungMap)
        tryVerify(() => Math.abs(sprung.mapScale / 1.2e8 - 1) < 0.001)
        for (const [component, isLeftEarly] of [[farMap, false], [farMap, true], [elsewhereMap, false],
                                                [elsewhereMap, true]]) {
            const map = isLeftEarly ? createTemporaryObject(component, this) : readyMap(component)
            if (!isLeftEarly && component === farMap)
                fuzzyCompare(map.mapScale / 3e8, 1, 1e-6)
            else if (!isLeftEarly)
                hasExtent(map, [0, 0, 128, 128])
            map.isFar = false
            tryCompare(map, "status", Enums.MapStatusReady)
            hasExtent(map, [-64, -64, 64, 64])
        }
    }

    function test_requestsHoldWhileTheWheelZooms_data() {
        const corner = {x: edge / 2, y: edge / 2}
        return [
            {tag: "extent", act: map => map.extent = envelope(0, 0, edge / 2, edge / 2), bounds: [0, 0, 64, 64]},
            {tag: "resolution", act: map => map.zoomToResolution(edge / 512, corner), bounds: [32, 32, 96, 96]},
            {tag: "center", act: map => map.panTo(corner), bounds: [0, 0, 128, 128]},
            {tag: "next level", act: map => { map.zoomSnapEnabled = true; mouseWheel(map, 128, 128, 0, 120) },
             bounds: [-32, -32, 32, 32]},
        ]
    }

    function test_requestsHoldWhileTheWheelZooms(row) {
        for (const mode of [Enums.AnimationModeNoAnimation, Enums.AnimationModeAnimate]) {
            const map = readyMap(worldMap, {animationMode: Enums.AnimationModeAnimate, animationDuration: 0.3})
            const start = map.resolution
            const pivot = row.tag === "next level" ? 128 : 192
            mouseWheel(map, pivot, pivot, 0, 120)
            tryVerify(() => map.resolution < start)
            map.animationMode = mode
            row.act(map)
            wait(400) // what loses would drift off by then
            hasExtent(map, row.bounds)
        }
    }

    function test_mapsMayFollowEachOther() {
        const settings = {animationMode: Enums.AnimationModeAnimate, animationDuration: 0.1}
        const maps = [readyMap(worldMap, settings), readyMap(worldMap, settings)]
        maps.forEach((map, i) => map.extentChanged.connect(() => maps[1 - i].extent = map.extent))
        for (const notch of [1, 2])
            mouseWheel(maps[1], 128, 128, 0, 120)
        for (const map of maps)
            hasExtent(map, [-32, -32, 32, 32])
    }

    // Two whose shapes or limits differ, of which each writes what the other tells.
    function test_mapsThatCannotAgreeComeToRest_data() {
        return [
            {tag: "extent", value: () => envelope(0, 0, edge / 2, edge / 2)},
            {tag: "fullExtent", value: () => envelope(0, 0, edge / 2, edge / 2)},
            {tag: "mapScale", value: () => 1e8},
            {tag: "mapRotation", value: () => 370},
            {tag: "timeInterval", value: () => createTemporaryObject(timeExtents, this)},
        ]
    }

    function test_mapsThatCannotAgreeComeToRest(row) {
        for (const width of [255, 100]) {
            const maps = [readyMap(worldMap), readyMap(worldMap, {width, maxMapScale: 3e8})]
            maps[0].minMapScale = 2e8
            let changes = 0
            const follow = (map, other) => map[row.tag + "Changed"].connect(() => {
                if (++changes < 20)
                    other[row.tag] = map[row.tag]
            })
            follow(maps[0], maps[1])
            follow(maps[1], maps[0])
            maps[0][row.tag] = row.value()
            wait(100)
            verify(changes > 0 && changes < 9, changes)
        }
    }

    function test_whatStaysTellsNothing_data() {
        return [
            {tag: "extentChanged", act: map => {
                map.extent = envelope(-9 * edge, -9 * edge, 9 * edge, 9 * edge)
                map.panTo({x: 1e-6, y: 0}) // as rounding does
            }},
            {tag: "fullExtentChanged", act: map => map.fullExtent = map.fullExtent},
            {tag: "mapScaleChanged", act: map => { map.mapScale = 9e9; map.panTo({x: 9, y: 9}) }},
            {tag: "mapRotationChanged", act: map => { map.setMapRotation(0, 9, 9); map.mapRotation = 360; map.zoom(0.5) }},
        ]
    }

    function test_whatStaysTellsNothing(row) {
        const map = readyMap(worldMap)
        map.fullExtent = envelope(-edge, -edge, edge, edge)
        wait(100)
        const changes = spyOn(map, row.tag)
        row.act(map)
        wait(100)
        compare(changes.count, 0)
    }

    // A handler that does the same again would never end.
    function test_whatIsEmptyTellsNothing() {
        const map = readyMap(worldMap)
        const statuses = []
        map.statusChanged.connect(() => {
            statuses.push(map.status)
            map.reset()
        })
        map.reset()
        compare(statuses, [Enums.MapStatusUninitialized])

        for (const [type, signal, clear] of [["GraphicsLayer", "graphicsChanged", "removeAllGraphics"],
                                             ["GroupLayer", "layersChanged", "removeAllLayers"]]) {
            const object = KartixRuntime.createObject(type)
            const changes = spyOn(object, signal)
            object[clear]()
            compare(changes.count, 0, type)
        }
    }

    // What a script asks for after a change of the bound extent holds.
    function test_aCallFollowsTheBoundExtent_data() {
        return [
            {tag: "mapScale", act: map => map.mapScale = 1e8, wants: [45, 1e8]},
            {tag: "zoomToScale", act: map => map.zoomToScale(1e8), wants: [45, 1e8]},
            {tag: "panTo", act: map => map.panTo({x: 0, y: 0}), wants: [0]},
            {tag: "extent", act: map => map.extent = envelope(-edge / 9, -edge / 9, edge / 9, edge / 9), wants: [0]},
        ]
    }

    function test_aCallFollowsTheBoundExtent(row) {
        east = 60
        const map = readyMap(northEastMap)
        map.animationMode = Enums.AnimationModeNoAnimation
        east = 90
        row.act(map)
        for (let i = 0; i < 2; ++i) {
            const degrees = map.extent.center.x / edge * 180
            fuzzyCompare(degrees, row.wants[0], 0.1)
            if (row.wants[1])
                fuzzyCompare(map.mapScale, row.wants[1], 1)
            wait(50)
        }
    }

    function test_bindingsFollowTheView() {
        const map = readyMap(worldMap)
        const start = map.mapScale
        const changes = spyOn(map, "mapScaleChanged")
        map.mapScale = start
        compare(changes.count, 0)
        const moves = spyOn(map, "extentChanged")
        map.panTo({x: 9, y: 9})
        compare(moves.count, 1) // at once
        map.zoom(0.5)
        changes.wait()
        fuzzyCompare(map.mapScale / start, 0.5, 1e-6)

        map.hidingNoDataTiles = !map.hidingNoDataTiles // too late, and must not throw
    }

    // An asynchronous Loader takes several turns for a page, and the map may be ready in the first.
    function test_aPageSettlesWhatItsMapIsWhileTheRestIsCompleted() {
        const page = createTemporaryQmlObject(`import QtQuick 2.15
            import Kartix.Velmora.Runtime 1.0
            Loader {
                asynchronous: true
                sourceComponent: Item {
                    readonly property bool hides: map.hidingNoDataTiles
                    Item { Component.onCompleted: map.hidingNoDataTiles = false }
                    ${"Item { Component.onCompleted: { const end = Date.now() + 10; while (Date.now() < end); } }\n".repeat(20)}
                    Map { id: map; width: 99; height: 99; KartixLocalTiledLayer { path: "${world}" } }
                }
            }`, this)
        tryCompare(page, "status", Loader.Ready)
        verify(!page.item.hides)
    }

    function test_bindingsFollowHowFarTheMapZoomsOut() {
        const map = readyMap(worldMap, {width: 512})
        const limits = spyOn(map, "minMapScaleChanged")
        for (const change of [() => map.wrapAroundEnabled = true, () => map.width = 400,
                              () => map.wrapAroundEnabled = false]) {
            const former = map.minMapScale
            limits.clear()
            change()
            tryVerify(() => limits.count > 0)
            verify(map.minMapScale !== former)
        }
    }

    // Only the map tells where the world ends.
    function test_anExtentAroundAShapeWithoutAReferenceMayLieAcrossTheEdge() {
        const shape = KartixRuntime.createObject("Polyline", {json: {paths: [[[0.9 * edge, 0], [-0.9 * edge, 0]]]}})
        const map = createTemporaryObject(worldMap, this, {extent: shape.queryEnvelope()})
        tryCompare(map, "status", Enums.MapStatusReady)
        map.animationMode = Enums.AnimationModeNoAnimation
        map.wrapAroundEnabled = true
        for (const go of [() => map.extent = shape.queryEnvelope(), () => map.zoomTo(shape.queryEnvelope())]) {
            map.zoomTo(map.fullExtent)
            go()
            fuzzyCompare(map.extent.width / edge, 0.2, 0.01)
            fuzzyCompare(Math.abs(map.extent.centerX) / edge, 1, 0.01)
        }
        map.extent = shape.queryEnvelope().inflate(-0.1 * edge, 9) // which is a plain one
        fuzzyCompare(map.extent.width / edge, 1.6, 0.01)
    }

    function test_conversions() {
        const map = readyMap(worldMap)
        const pixel = point => [Math.round(point.x / edge * 128) + 128,
                                128 - Math.round(point.y / edge * 128)]
        const box = geometry => {
            const bounds = geometry.queryEnvelope()
            return pixel(bounds.upperLeft).concat(pixel(bounds.lowerRight))
        }
        compare(pixel(map.toMapPoint(10.9, -3.9)), [10, -3])
        compare(pixel(map.toMapPoint(Qt.point(10.9, -3.9))), [11, -4])
        compare(pixel(map.toMapPoint(createTemporaryQmlObject(
                                         "import QtQuick 2.15; Item { x: 7; y: 9 }", map))), [7, 9])
        compare(pixel(map.toMapPoint({x: 10.2, y: 20.7})), [10, 21])
        compare(map.toMapPoint("here"), null)
        compare(map.toMapPoint(map.spatialReference), null)

        compare(pixel(map.toMapGeometry({x: 10, y: 20})), [10, 20])
        compare(box(map.toMapGeometry(Qt.rect(10, 20, 100, 50))), [10, 20, 110, 70])
        compare(box(map.toMapGeometry({x: 10, y: 20, width: 100, height: 50})), [10, 20, 110, 70])
        compare(map.toMapGeometry({x: 10}), null)

        compare(map.toScreenPoint({x: edge / 2, y: 0}), Qt.point(192, 128))
        compare(map.toScreenPoint({}), Qt.point(0, 0))
        compare(map.fromMapGeometry(map.toMapPoint(30, 40)), Qt.point(30, 40))
        compare(map.fromMapGeometry(map.visibleExtent), undefined)

        map.setMapRotation(45, 128, 128)
        tryCompare(map, "mapRotation", 45)
        eventually(() => box(map.visibleExtent), [-53, -53, 309, 309])
        fuzzyCompare(Math.abs(map.visibleExtent.calculateArea2D()) / (4 * edge * edge), 1, 1e-4)
    }

    function test_resizingKeepsTheScale() {
        const map = readyMap(worldMap)
        map.zoom(0.5)
        map.width = 128
        hasExtent(map, [-32, -64, 32, 64])
        shows(map, quarters)
    }

    function test_timeIntervalOutlivesItsWrapper() {
        const map = readyMap(worldMap)
        compare(map.timeInterval, null)
        const day = KartixRuntime.createObject("TimeExtent", {startDate: new Date(2020, 0, 1)})
        map.timeInterval = day.offset(0, 0, 1)
        gc()
        wait(1)
        compare(map.timeInterval.startDate, new Date(2020, 0, 2))
        map.timeInterval = null
        compare(map.timeInterval, null)
    }

    function test_showsBesideAnItemThatClips() {
        const scene = createTemporaryQmlObject(`import QtQuick 2.15; import Kartix.Velmora.Runtime 1.0
            Item {
                anchors.fill: parent
                Map { anchors.fill: parent; KartixLocalTiledLayer { path: world } }
                Item { width: 10; height: 10; clip: true; Rectangle { width: 20; height: 20 } }
            }`, this)
        shows(scene, quarters)
    }
}
