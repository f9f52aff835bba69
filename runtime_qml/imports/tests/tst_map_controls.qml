import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Controls 1.0
import QtPositioning 5.15
import QtSensors 5.15
import "../../map/tests"

MapTestCase {
    id: test
    name: "MapControls"
    width: 640
    height: 512

    ScriptedServer { id: server }
    FontMetrics { id: letters }

    Component {
        id: maps

        Map {
            property alias arrow: arrow
            property alias buttons: buttons
            property alias positionButton: positionButton
            property alias bar: bar
            property alias overview: overview
            property string overviewTiles
            property Layer overviewBase

            width: 512
            height: 512
            animationMode: Enums.AnimationModeNoAnimation
            maxMapScale: 100

            KartixLocalTiledLayer { path: world }
            NorthArrow { id: arrow; x: 460; y: 10 }
            ZoomButtons { id: buttons; x: 10; y: 10 }
            PositionDisplayButton { id: positionButton; x: 80; y: 10 }
            ScaleBar { id: bar; x: 10; y: 440 }
            OverviewMap { id: overview; x: 300; y: 360; basemapPath: overviewTiles; baseLayer: overviewBase }
        }
    }

    Component {
        id: nights

        Rectangle { width: 150; height: 50; color: "black"; ScaleBar {} }
    }

    Component {
        id: gridMaps

        Map {
            property alias arrow: arrow

            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation

            FeatureLayer {
                featureTable: GeodatabaseFeatureTable {
                    geodatabase: Geodatabase { path: TestGeodatabases.survey() }
                    featureServiceLayerId: 0
                }
            }
            NorthArrow { id: arrow }
        }
    }

    Component {
        id: siteMaps

        Map {
            property alias bar: bar

            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation
            KartixDynamicMapServiceLayer { url: server.url("/site") }
            ScaleBar { id: bar }
        }
    }

    Component { id: tiles; KartixLocalTiledLayer { path: world } }
    Component { id: logs; LogSpy {} }
    Component { id: overviews; OverviewMap {} }
    Component {
        id: panels

        Item {
            property Map map

            NorthArrow { map: parent.map }
            ZoomButtons { map: parent.map }
            PositionDisplayButton { map: parent.map }
            ScaleBar { map: parent.map }
            OverviewMap { map: parent.map; baseLayer: KartixLocalTiledLayer { path: world } }
        }
    }

    Component {
        id: boundMaps

        Map {
            id: bound

            property real bearing: 30
            property bool isLocating: true
            property int follows: Enums.AutoPanModeOff
            property Map shown: null
            readonly property alias source: source
            readonly property alias buttons: buttons
            readonly property alias arrow: arrow

            width: 512
            height: 512
            animationMode: Enums.AnimationModeNoAnimation
            mapRotation: bearing
            positionDisplay { positionSource: source; mode: bound.follows }

            PositionSource { id: source; active: bound.isLocating; nmeaSource: "../../position/tests/data/eastwards.nmea" }
            KartixLocalTiledLayer { path: world }
            NorthArrow { id: arrow; x: 460; y: 10; map: bound.shown }
            ZoomButtons { id: buttons; x: 10; y: 10 }
        }
    }

    Component { id: compasses; Compass {} }
    Component { id: sources; PositionSource { nmeaSource: "../../position/tests/data/eastwards.nmea" } }
    Component { id: receivers; PositionSource { nmeaSource: server.url("").replace("http", "socket") } }
    Component {
        id: itemViews
        PortalItemsView { property int chosen: 0; currentIndex: chosen; portal: Portal { url: server.url("") } }
    }

    function test_northArrowFollowsAndResetsTheRotation() {
        const map = readyMap(maps)
        map.mapRotation = 30
        tryCompare(map.arrow.image, "rotation", -30)
        mouseDoubleClickSequence(map.arrow)
        tryCompare(map, "mapRotation", 0)
    }

    function test_theyLeaveTheBindingsToTheApp() {
        const map = readyMap(boundMaps)
        const state = () => [Math.round(map.mapRotation), map.positionDisplay.mode, map.source.active]
        const position = findChild(map.buttons, "position")
        eventually(state, [30, 0, true])
        compare(map.arrow.map, map)
        waitForItemPolished(map.buttons)
        mouseDoubleClickSequence(map.arrow)
        mouseClick(position)
        eventually(state, [0, 1, true])
        mouseClick(position)
        mouseClick(position)
        eventually(state, [0, 0, false])

        map.bearing = 60
        map.follows = Enums.AutoPanModeNavigation
        eventually(state, [60, 2, false])
        map.isLocating = false
        map.isLocating = true
        eventually(() => state().slice(1), [2, true]) // and the next position turns the map
        const other = readyMap(maps)
        map.shown = other
        compare(map.arrow.map, other)
    }

    // Off the grid's by what PROJ gives for the middle of the trees.
    function test_theNorthArrowPointsToTrueNorth() {
        const map = readyMap(gridMaps)
        const isNear = (angle, expected) => Math.abs(angle - expected) < 0.01
        tryVerify(() => isNear(map.arrow.image.rotation, 1.457))
        mouseDoubleClickSequence(map.arrow)
        tryVerify(() => isNear(map.arrow.image.rotation, 0) && isNear(map.mapRotation, 1.457))
    }

    function test_controlsOutliveTheirMap() {
        const map = readyMap(maps, {overviewTiles: world})
        const panel = createTemporaryObject(panels, test, {map})
        const log = createTemporaryObject(logs, test)
        wait(100)
        panel.map = null
        wait(100)
        panel.map = map
        wait(100)
        map.destroy()
        tryCompare(panel, "map", null)
        wait(100)
        compare(log.warnings, [])
    }

    function test_theirFadingLeavesTheOpacityToTheApp() {
        const map = readyMap(maps)
        for (const [control, shown] of [[map.arrow, map.arrow.image.parent],
                                        [map.buttons, findChild(map.buttons, "zoomIn")],
                                        [map.positionButton, findChild(map.positionButton, "position")]]) {
            control.opacity = 0.5
            control.fader.timeoutDuration = control.fader.animationDuration = 10
            control.fader.start()
            tryCompare(shown, "opacity", control.fader.minumumOpacity)
            control.fader.enabled = false
            compare([control.opacity, shown.opacity], [0.5, 1])
        }
    }

    function test_zoomButtons() {
        const map = readyMap(maps)
        const click = name => mouseClick(findChild(map.buttons, name))
        const shown = () => Array.from(map.buttons.children).filter(child => child.visible).map(child => child.objectName)
        compare(shown(), ["zoomIn", "home", "zoomOut"])
        hasExtent(map, [-128, -128, 128, 128])
        click("zoomIn")
        hasExtent(map, [-64, -64, 64, 64])
        click("zoomOut")
        hasExtent(map, [-128, -128, 128, 128])
        map.buttons.homeExtent = envelope(0, 0, edge, edge)
        findChild(map.buttons, "home").forceActiveFocus()
        keyClick(Qt.Key_Return)
        hasExtent(map, [0, 0, 128, 128])
        map.buttons.buttons = 5
        compare(shown(), ["zoomIn", "home"])
        map.buttons.color = "#ff0000"
        map.buttons.fader.enabled = false
        const home = findChild(map.buttons, "home")
        const roof = home.mapToItem(map, home.width / 2, home.height * 0.4)
        eventually(() => String(grabImage(map).pixel(roof.x, roof.y)), "#ff0000")
    }

    function test_theButtonComesOnceAReceiverOnTheNetworkIsConnected() {
        const map = readyMap(maps)
        map.positionDisplay.positionSource = createTemporaryObject(receivers, test)
        tryCompare(findChild(map.buttons, "position"), "visible", true)
    }

    function test_positionButtonsGoThroughTheModes() {
        const map = readyMap(maps)
        const source = map.positionDisplay.positionSource = createTemporaryObject(sources, test)
        map.positionDisplay.compass = createTemporaryObject(compasses, test) // of a device that has none
        const state = () => [source.active, map.positionDisplay.mode]
        waitForItemPolished(map.buttons)
        for (const expected of [[true, 1], [true, 2], [false, 0]]) {
            mouseClick(findChild(map.buttons, "position"))
            eventually(state, expected)
        }

        map.positionDisplay.mode = Enums.AutoPanModeNavigation
        source.active = true
        const scale = map.mapScale
        mouseClick(findChild(map.buttons, "zoomIn"))
        eventually(() => [Math.round(scale / map.mapScale), state()], [2, [true, 2]])
        source.active = false

        const button = findChild(map.positionButton, "position")
        mouseClick(button)
        eventually(() => [state(), button.checked], [[true, 0], true])
        const menu = findChild(button, "modes")
        for (const [entry, expected] of [[3, [true, 2]], [3, [true, 2]], [0, [false, 0]]]) {
            mouseClick(button, 5, 5, Qt.RightButton)
            tryCompare(menu, "opened", true)
            mouseClick(menu.itemAt(entry))
            eventually(() => [state(), menu.count, menu.itemAt(entry).checked], [expected, 4, true])
            tryCompare(menu, "visible", false)
        }
        const finger = touchEvent(button)
        finger.press(1, button).commit()
        finger.release(1, button).commit()
        eventually(() => [state(), menu.visible], [[true, 0], false])
        finger.press(1, button).commit()
        tryCompare(menu, "opened", true)
        finger.release(1, button).commit()
        verify(menu.opened)
    }

    // At 60° N a degree of longitude is 55,800 m on WGS 84, and 111,319 map units.
    function test_scaleBarCanBeReadOnADarkMap() {
        const night = createTemporaryObject(nights, test)
        const image = grabImage(night)
        verify(image.red(2, 10) > 120 && image.red(98, 40) > 120)
        compare(image.red(149, 10), 0)
    }

    function test_scaleBarKnowsTheUnitOfALocalGrid() {
        const extent = { xmin: 0, ymin: 0, xmax: 1000, ymax: 1000, spatialReference: { wkt: 'LOCAL_CS["Site grid",UNIT["foot",0.3048]]' } }
        server.answer("/site", { json: { spatialReference: extent.spatialReference, fullExtent: extent, initialExtent: extent } })
        const map = readyMap(siteMaps)
        map.mapScale = 500
        const metersPerPixel = () => parseFloat(findChild(map.bar, "distance2").text) / findChild(map.bar, "bar").width
        eventually(() => Math.abs(metersPerPixel() / (map.resolution * 0.3048) - 1) < 0.01, true)
        compare(map.mapUnits, "Foot")
    }

    function test_scaleBarIsRightOnTheGround() {
        const map = readyMap(maps)
        const sixty = KartixRuntime.geometryEngine.project(179.99, 60, map.spatialReference)
        const marks = ["distance0", "distance1", "distance2"].map(name => findChild(map.bar, name))
        const ruler = findChild(map.bar, "bar")
        const ends = () => marks.map(mark => mark.x + mark.contentWidth)
        for (const resolution of [1113.19, 900, 700, 500, 11.1319, 0.17]) {
            map.zoomToResolution(resolution, sixty)
            const shownLength = () => parseFloat(marks[2].text) * (/km/.test(marks[2].text) ? 1000 : 1)
            eventually(() => Math.abs(ruler.width - shownLength() / (resolution * 55800 / 111319)) < 1, true)
            compare(marks[0].text, "0")
            fuzzyCompare(parseFloat(marks[1].text) * 2, parseFloat(marks[2].text), 0.001)

            // Each number has its middle at its mark on the bar.
            marks.forEach((mark, i) => {
                letters.font = mark.font
                const middle = mark.x + letters.advanceWidth(mark.text.split(" ")[0]) / 2
                fuzzyCompare(middle, ruler.x + ruler.width * i / 2, 1)
            })

            // The numbers are of one size, keep apart, and lie within the bar's item.
            compare(new Set(marks.map(mark => mark.font.pointSize)).size, 1)
            verify(marks[0].font.pointSize > 7)
            verify(marks[0].x >= 0 && ends()[0] < marks[1].x && ends()[1] < marks[2].x && ends()[2] <= map.bar.width, ends())
        }
        compare(findChild(map.bar, "ratio").text, "1:" + Math.round(map.mapScale / 2).toLocaleString(Qt.locale(), "f", 0))

        // In Arabic too, the numbers stand at their places.
        map.LayoutMirroring.enabled = true
        map.LayoutMirroring.childrenInherit = true
        const places = marks.map(mark => mark.x)
        marks[2].text = "\u0665\u0660\u0660 \u0645"
        compare(marks.map(mark => [mark.x, mark.effectiveHorizontalAlignment]),
                places.map(x => [x, Text.AlignLeft]))
    }

    // A zero is a mere dot in Arabic, and the letter for metres has more ink.
    function test_theUnitStandsBehindTheLastNumberInArabic() {
        const map = readyMap(maps)
        const mark = findChild(map.bar, "distance2")
        tryVerify(() => /m/.test(mark.text))
        const paper = createTemporaryQmlObject(`import QtQuick 2.15
            Rectangle { width: childrenRect.width; height: childrenRect.height; Text { font.pixelSize: 40 } }`, test)
        paper.children[0].text = mark.text.replace(/[\d.,]+/, "\u0660").replace(/k?m/, "\u0645")
        const image = grabImage(paper)
        const ink = [0, 0]
        for (let x = 0; x < image.width; ++x)
            for (let y = 0; y < image.height; ++y)
                ink[x < image.width / 2 ? 0 : 1] += 255 - image.red(x, y)
        verify(ink[1] > 2 * ink[0], ink.join())
    }

    function test_theScaleBarFollowsAGlideAndADrag() {
        const map = readyMap(maps, { animationMode: Enums.AnimationModeAnimate, animationDuration: 0.8 })
        const ratio = findChild(map.bar, "ratio")
        const steps = spyOn(ratio, "textChanged")
        map.zoomToResolution(10000)
        eventually(() => map.resolution, 10000)
        verify(steps.count > 1, steps.count) // a busy machine shows few frames

        const atTheEquator = ratio.text
        mousePress(map, 256, 100)
        for (let y = 110; y < 400; y += 10)
            mouseMove(map, 256, y, -1, Qt.LeftButton)
        tryVerify(() => ratio.text !== atTheEquator)
        mouseRelease(map, 256, 400)
    }

    function test_aLowScaleBarKeepsAllOfItselfInside() {
        const map = readyMap(maps)
        const column = findChild(map.bar, "ratio").parent
        const fillsItself = () => column.height <= map.bar.height && column.height > map.bar.height - 4
        map.bar.width = 260
        for (const [height, pointSize] of [[40, 8], [30, 5], [undefined, 10]]) {
            map.bar.height = height
            tryVerify(fillsItself, 5000, String(height))
            verify(findChild(map.bar, "distance2").font.pointSize >= pointSize)
        }
    }

    function test_overviewWaitsForItsMap() {
        const overview = createTemporaryObject(overviews, test, { baseLayer: createTemporaryObject(tiles, test) })
        const map = readyMap(maps, { visible: false })
        eventually(() => overview.initialized, true)
        overview.map = map
        tryCompare(overview.northArrow.map, "status", Enums.MapStatusReady)
        eventually(() => String(grabImage(overview).pixel(110, 60)), "#00ff00")
    }

    function test_overviewShadesWhatIsOutOfView_data() {
        return [{ tag: "tiles", properties: () => ({ overviewTiles: world }) },
                { tag: "base layer", properties: () => ({ overviewBase: createTemporaryObject(tiles, test) }) }]
    }
    function test_overviewShadesWhatIsOutOfView(row) {
        const log = createTemporaryObject(logs, test)
        const map = readyMap(maps, row.properties())
        map.extent = envelope(edge / 8, edge / 8, edge * 7 / 8, edge * 7 / 8)
        eventually(() => map.overview.initialized, true)
        const inner = map.overview.northArrow.map
        tryCompare(inner, "status", Enums.MapStatusReady)
        inner.animationMode = Enums.AnimationModeNoAnimation
        const scale = inner.mapScale
        mouseWheel(map.overview, 20, 20, 0, 120)
        eventually(() => inner.mapScale < scale, true)
        map.overview.zoomAll()
        const colors = () => {
            const image = grabImage(map)
            return [[430, 396], [370, 396]].map(([x, y]) => String(image.pixel(x, y)))
        }
        eventually(colors, ["#00ff00", "#9f0000"])
        map.extent = envelope(-edge * 7 / 8, edge / 8, -edge / 8, edge * 7 / 8)
        eventually(colors, ["#009f00", "#ff0000"])
        mousePress(map, 480, 250)
        mouseMove(map, 60, 250, -1, Qt.LeftButton)
        eventually(colors, ["#00ff00", "#9f0000"]) // while the button is down
        mouseRelease(map, 60, 250)
        map.wrapAroundEnabled = true
        map.extent = envelope(edge / 4, -edge * 3 / 4, edge * 7 / 4, edge * 3 / 4)
        eventually(colors, ["#00ff00", "#ff0000"]) // on both sides of the date line
        compare(log.warnings, [])
    }

    function test_portalItemsViewShowsTheLatestQuery() {
        const results = [{ id: "a", title: "<b>Oaks</b>", thumbnail: "t.png", owner: "ann", type: "Web Map",
                           description: "<p>Old &amp; tall</p>" },
                         { id: "b", title: "Elms", thumbnail: "missing.png" }]
        server.answer("/sharing/rest/search", { json: { results: [] }, delayMs: 50 })
        server.answer("/sharing/rest/search?q=trees", { json: { results } })
        server.answer("*/items/a/info/t.png", { body: TestTiles.png("#ff00ff") })
        const idle = createTemporaryObject(itemViews, test)
        verify(!findChild(idle, "busy").running)
        const view = createTemporaryObject(itemViews, test, { query: "t" })
        compare([view.cells, view.calcCells(150)], [3, 1])
        tryVerify(() => server.requestCount("*/search?q=t") === 1)
        view.query = "tre"
        view.query = "trees"
        tryCompare(view.gridView, "count", 2)
        const portal = view.portal
        view.portal = null
        compare(view.gridView.count, 0)
        view.portal = portal
        tryVerify(() => server.requestCount("*/search?q=trees") === 2)
        tryCompare(view.gridView, "count", 2)
        eventually(() => String(grabImage(view).pixel(100, 60)), "#ff00ff")

        server.answer("*/search?q=oaks", { hangUp: true })
        view.query = "oaks"
        tryVerify(() => findChild(view, "failure").text !== "" && view.gridView.count === 0)
        verify(view.waitingForNetwork)
        server.answer("*/search?q=oaks", { json: { results } })
        findChild(view, "retry").due()
        tryCompare(view.gridView, "count", 2)
        compare([findChild(view, "failure").text, view.waitingForNetwork], ["", false])

        view.searchPageSize = 1
        view.refresh()
        tryCompare(view.gridView, "count", 1)
        view.searchPageSize = 2
        view.refresh()
        tryCompare(view.gridView, "count", 2)

        const clicks = spyOn(view, "clicked")
        mouseClick(view, 300, 60)
        compare([view.currentItem.title, clicks.signalArguments[0][0].itemId], ["Elms", "b"])
        view.chosen = 1
        view.chosen = 0
        compare(view.currentItem.title, results[0].title)
        mouseClick(findChild(view.gridView.itemAtIndex(0), "info"))
        const dialog = findChild(view, "information")
        tryCompare(dialog, "opened", true)
        verify(dialog.contentItem.contentItem.children[0].text.startsWith("Old & tall\n\nType : Web Map\nOwner : ann"))

        portal.signOut()
        tryCompare(dialog, "visible", false)
        compare(view.gridView.count, 0)
    }

    function test_portalItemsCutTextsWithoutEnd() {
        const word = "A".repeat(300000)
        server.answer("*/search?q=long", { json: { results: [{ id: "a", title: word, description: word, type: "Web Map" }] } })
        const view = createTemporaryObject(itemViews, test, { query: "long" })
        tryCompare(view.gridView, "count", 1)
        const cell = view.gridView.itemAtIndex(0)
        compare(findChild(cell, "title").text, word.slice(0, 500) + "…")
        mouseClick(findChild(cell, "info"))
        const dialog = findChild(view, "information")
        tryCompare(dialog, "opened", true)
        verify(dialog.contentItem.contentItem.children[0].text.replace(/\u200b/g, "").startsWith(word.slice(0, 50000) + "…\n\nType"))
    }
}
