import QtQuick 2.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

MapTestCase {
    id: test
    name: "GraphicsLayer"

    readonly property string white: "#ffffff"
    readonly property string red: "#ff0000"
    readonly property string green: "#00ff00"
    readonly property string blue: "#0000ff"
    readonly property real pixel: edge / 128

    property Map map
    property GraphicsLayer graphics

    ScriptedServer { id: server }

    Component {
        id: scene

        Map {
            property int mode
            property alias graphics: layer
            property alias declared: declared

            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation
            vorlLogoVisible: false
            onMouseClicked: layer.findGraphics(mouse.x, mouse.y, 3, 5)

            KartixLocalTiledLayer { path: TestTiles.worldPackage(["white"]) }
            GraphicsLayer {
                id: layer
                selectionColor: "magenta"
                renderingMode: mode

                Graphic {
                    id: declared
                    geometry: Point { x: -100 * test.pixel; y: 100 * test.pixel }
                    symbol: SimpleMarkerSymbol { color: "blue"; size: 16 }
                }
            }
        }
    }

    Component { id: graphicComponent; Graphic {} }
    Component { id: pictures; PictureMarkerSymbol { readonly property var size: [width, height] } }
    Component { id: layerComponent; GraphicsLayer {} }
    Component {
        id: filledComponent

        Graphic { geometry: Point { x: 3; y: 4 } symbol: SimpleMarkerSymbol { size: 5 } }
    }
    Component {
        id: boundComponent

        GraphicsLayer {
            readonly property string id: one.uniqueId
            readonly property var bound: [one.selected, one.visible, one.drawOrder, numberOfGraphics]
            readonly property var orders: [minDrawOrder, maxDrawOrder]
            readonly property int chosen: selectionIds.length
            readonly property var content: [one.geometry ? one.geometry.x : 0,
                                            one.symbol ? one.symbol.size : 0, one.attributes.a]

            Graphic { id: one }
        }
    }

    function init_data() {
        return [{tag: "dynamic", mode: Enums.RenderingModeDynamic},
                {tag: "static", mode: Enums.RenderingModeStatic}]
    }

    function open(data) {
        map = readyMap(scene, {mode: data.mode})
        graphics = map.graphics
        compare(graphics.renderingMode, data.mode)
        hasExtent(map, [-128, -128, 128, 128])
    }

    // Places are pixels of the view.
    function xy(x, y) { return [(x - 128) * pixel, (128 - y) * pixel] }
    function point(x, y) { return {x: xy(x, y)[0], y: xy(x, y)[1]} }
    function box(left, top, right, bottom) {
        return {rings: [[xy(left, top), xy(right, top), xy(right, bottom), xy(left, bottom), xy(left, top)]]}
    }

    function rgba(name, alpha) {
        const color = Qt.tint(name, "transparent")
        return [color.r * 255, color.g * 255, color.b * 255, alpha || 255]
    }
    function square(color) { return {type: "vorlSMS", style: "vorlSMSSquare", size: 18, color: rgba(color)} }
    function fill(color, alpha) { return {type: "vorlSFS", style: "vorlSFSSolid", color: rgba(color, alpha)} }
    function marker(color) { return KartixRuntime.createObject("SimpleMarkerSymbol", {json: square(color)}) }

    // Each of `places` is an x, a y and the colour expected there, give or take 2 of 255.
    function paints(...places) {
        eventually(() => {
            const image = grabImage(map)
            return places.map(([x, y, color]) => {
                const found = String(image.pixel(x, y))
                return rgba(found).every((part, i) => Math.abs(part - rgba(color)[i]) <= 2) ? color : found
            })
        }, places.map(place => place[2]))
    }

    // Whether the colour comes to show somewhere in the box.
    function paintsWithin(left, top, right, bottom, isMeant) {
        tryVerify(() => {
            const image = grabImage(map)
            for (let y = top; y < bottom; ++y)
                for (let x = left; x < right; ++x)
                    if (isMeant(image.pixel(x, y)))
                        return true
            return false
        }, 10000)
    }

    function answerTo(ask) {
        const found = spyOn(graphics, "findGraphicsComplete")
        ask()
        compare(found.count, 0)
        found.wait(10000)
        return Array.from(found.signalArguments[0][0])
    }

    function test_aPictureFromTheWebTellsItsSize(data) {
        open(data)
        server.answer("/pin.png", {body: TestTiles.png("#00ff00")})
        const marker = createTemporaryObject(pictures, this, {image: server.url("/pin.png")})
        const given = createTemporaryObject(pictures, this, {image: server.url("/pin.png"), width: 20, height: 10})
        const changes = spyOn(given, "widthChanged")
        for (const symbol of [marker, given])
            graphics.addGraphic({geometry: {x: 0, y: 0}, symbol})
        compare(marker.size, [0, 0])
        tryCompare(marker, "size", [192, 192])
        compare([given.size, changes.count], [[20, 10], 0])
    }

    function test_drawsEachKindOfSymbol(data) {
        open(data)
        compare(graphics.numberOfGraphics, 1)
        compare(graphics.graphicIds, [map.declared.uniqueId])
        compare(map.declared.layer, graphics)
        const outlined = fill(green)
        outlined.outline = {type: "vorlSLS", style: "vorlSLSSolid", width: 4, color: rgba(red)}
        graphics.addGraphic({geometry: box(60, 10, 120, 60), symbol: outlined})
        graphics.addGraphic({geometry: {paths: [[xy(10, 100), xy(128, 100), xy(240, 100)]]},
                             symbol: {type: "vorlSLS", style: "vorlSLSSolid", width: 6, color: rgba(blue)}})
        graphics.addGraphic({geometry: {points: [xy(30, 140), xy(90, 140)]}, symbol: square(red)})
        graphics.addGraphic({geometry: point(128, 210),
                             symbol: {type: "vorlTS", text: "Text", color: rgba(green), font: {size: 30}}})
        const dot = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP4z8DwHwAFAAH/VscvDQAAAABJRU5ErkJggg=="
        graphics.addGraphic({geometry: point(200, 35),
                             symbol: {type: "vorlPMS", imageData: dot, contentType: "image/png", width: 24, height: 24}})
        paints([28, 28, blue], [90, 35, green], [60, 35, red], [128, 100, blue], [128, 110, white],
               [30, 140, red], [60, 140, white], [90, 140, red], [200, 35, red])
        paintsWithin(80, 175, 200, 235, color => String(color) === green)
    }

    function test_showsWhatIsAssigned(data) {
        open(data)
        const graphic = map.declared
        graphic.symbol = marker(red)
        paints([28, 28, red])
        graphic.geometry = KartixRuntime.createObject("Point", {json: point(100, 100)})
        paints([28, 28, white], [100, 100, red])
        graphics.graphics[0].moveTo(point(200, 50))
        paints([100, 100, white], [200, 50, red])
        compare(graphic.geometry.x, point(200, 50).x)
        graphic.visible = false
        paints([200, 50, white])
        verify(graphics.updateGraphic(graphic.uniqueId, {geometry: box(0, 0, 50, 50), symbol: fill(green)}))
        paints([25, 25, green])
        verify(!graphics.updateGraphic("0", {geometry: box(0, 0, 50, 50)}))
        graphics.removeAllGraphics()
        paints([25, 25, white])
    }

    function test_aGraphicThatStaysInvisibleIsTold() {
        const layer = createTemporaryObject(layerComponent, test)
        ignoreWarning(/stays invisible: A fill symbol cannot draw points/)
        layer.addGraphic({ geometry: { x: 1, y: 2 }, symbol: { type: "vorlSFS" } })
    }

    function test_renderersChooseTheSymbols(data) {
        open(data)
        const ids = [1, 2, 30].map((value, i) => graphics.addGraphic(
                                       {geometry: point(60 + 60 * i, 128), attributes: {value: value}}))
        const row = (...colors) => paints([28, 28, blue], ...colors.map((color, i) => [60 + 60 * i, 128, color]))
        const renderer = json => KartixRuntime.createObject("Renderer", json)

        graphics.renderer = renderer({type: "simple", symbol: square(red)})
        gc()
        row(red, red, red)
        graphics.renderer.symbol = marker(green)
        row(green, green, green)

        graphics.renderer = renderer({type: "uniqueValue", field1: "value", defaultSymbol: square(blue),
                                      uniqueValueInfos: [{value: "1", symbol: square(red)},
                                                         {value: "2", symbol: square(green)}]})
        row(red, green, blue)
        graphics.graphic(ids[2]).attributes = {value: 1}
        graphics.graphic(ids[0]).removeAttribute("value")
        row(blue, green, red)

        graphics.renderer = renderer({type: "classBreaks", field: "value", minValue: 0,
                                      classBreakInfos: [{classMaxValue: 1.5, symbol: square(green)},
                                                        {classMaxValue: 9, symbol: square(red)}]})
        graphics.graphic(ids[0]).setAttributeValue("value", "N/A")
        row(white, red, green)
        graphics.renderer = null
        verify(!graphics.hasRenderer)
        row(white, white, white)
    }

    function test_bindingsFollowWhateverMakesTheChange(data) {
        const layer = createTemporaryObject(boundComponent, test, {renderingMode: data.mode})
        const id = layer.id
        const other = layer.graphic(id)
        const changes = spyOn(other, "selectedChanged")
        for (const [change, expected] of [
                 [() => {}, [false, true, 0, 1]],
                 [() => layer.selectGraphic(id), [true, true, 0, 1]],
                 [() => layer.unselectGraphic(id), [false, true, 0, 1]],
                 [() => other.selected = true, [true, true, 0, 1]],
                 [() => layer.clearSelection(), [false, true, 0, 1]],
                 [() => layer.setGraphicVisible(id, false), [false, false, 0, 1]],
                 [() => other.json = {visible: true, selected: true}, [true, true, 0, 1]],
                 [() => layer.updateGraphicDrawOrder(id, 7), [true, true, 7, 1]],
                 [() => layer.graphics.push(graphicComponent.createObject(null)), [true, true, 7, 2]],
                 [() => layer.sendGraphicToBack(id), [true, true, -1, 2]],
                 [() => other.bringToFront(), [true, true, 1, 2]],
                 [() => other.drawOrder = 5, [true, true, 5, 2]],
                 [() => other.json = {drawOrder: 3}, [true, true, 3, 2]]]) {
            change()
            compare(layer.bound, expected, String(change))
            compare(layer.orders, [layer.minDrawOrder, layer.maxDrawOrder], String(change))
            compare(layer.chosen, Number(expected[0]), String(change))
        }
        compare(changes.count, 6)

        const filled = filledComponent.createObject(null)
        const told = ["geometryChanged", "symbolChanged", "attributesChanged"].map(name => spyOn(other, name))
        other.geometry = filled.geometry
        other.symbol = filled.symbol
        other.setAttributeValue("a", 6)
        compare([layer.content, told.map(spy => spy.count)], [[3, 5, 6], [1, 1, 1]])
        layer.removeAllGraphics()
        compare(layer.chosen, 0)
    }

    function test_orderSelectionAndOpacity(data) {
        open(data)
        const lower = graphics.addGraphic({geometry: box(60, 60, 140, 140), symbol: fill(red)})
        const upper = graphics.addGraphic({geometry: point(100, 100), symbol: square(green)})
        paints([100, 100, green])
        graphics.bringGraphicToFront(lower)
        paints([100, 100, red])
        graphics.graphic(lower).sendToBack()
        compare([graphics.minDrawOrder, graphics.maxDrawOrder], [-1, 0])
        paints([100, 100, green])

        graphics.selectGraphic(map.declared.uniqueId)
        graphics.selectGraphic("0")
        compare(graphics.selectionIds, [map.declared.uniqueId])
        paintsWithin(10, 27, 22, 29, color => color.r > 0.9 && color.b > 0.9 && color.g < 0.6)
        graphics.selectionSymbol = marker(red)
        paints([28, 28, red])
        map.declared.selected = false
        paints([28, 28, blue], [13, 28, white])

        // The layer fades as a whole, and what is translucent in it stays so where it overlaps.
        for (const twice of [0, 1])
            graphics.addGraphic({geometry: box(160, 160, 220, 220), symbol: fill("black", 128)})
        graphics.opacity = 0.5
        paints([100, 100, "#80ff80"], [190, 190, "#9f9f9f"])
    }

    function test_clicksFindGraphics(data) {
        open(data)
        const area = graphics.addGraphic({geometry: box(60, 60, 140, 140), symbol: fill(red)})
        const mark = graphics.addGraphic({geometry: point(100, 100), symbol: square(green)})
        paints([100, 100, green])
        compare(answerTo(() => mouseClick(map, 100, 100)), [mark, area])
        compare(answerTo(() => graphics.findGraphic(100, 100, 0)), [mark])
        compare(answerTo(() => graphics.findGraphics(150, 100, 12, -1)), [area])
        compare(answerTo(() => graphics.findGraphics(150, 100, 8, -1)), [])
        compare(answerTo(() => graphics.findGraphic(200, 200, -1)), [])

        const answers = []
        const hear = ids => answers.push(ids.join())
        graphics.findGraphicsComplete.connect(hear)
        graphics.findGraphic(100, 100, 0)
        graphics.findGraphics(150, 100, 12, -1)
        graphics.findGraphic(200, 200, 0)
        tryCompare(answers, "length", 3)
        graphics.findGraphicsComplete.disconnect(hear)
        compare(answers, [mark, area, ""])

        // A quarter turn to the left brings the top left corner to the bottom left.
        map.mapRotation = 90
        paints([28, 228, blue])
        compare(answerTo(() => mouseClick(map, 28, 228)), [map.declared.uniqueId])
    }

    function test_scriptsShareMoveAndDropGraphics(data) {
        open(data)
        let other = layerComponent.createObject(test, {renderingMode: data.mode})
        map.addLayer(other)
        for (const each of [graphics, other])
            ignoreWarning(/GraphicsLayer: a Graphic that is in a layer already is added as a copy/)
        for (let round = 0; round < 20; ++round) {
            let graphic = graphicComponent.createObject(null, {json: {geometry: point(128, 128), symbol: square(red)}})
            const id = graphics.addGraphic(graphic)
            graphic.moveTo(point(10 * round, 200))
            verify(graphics.addGraphic(graphic) !== id)
            other.addGraphic(round % 2 ? graphic : graphic.clone())
            compare(graphic.uniqueId, id)
            gc()
            graphics.removeGraphic(id)
            compare([graphic.uniqueId, graphic.layer, graphic.geometry.y], ["-1", null, point(0, 200).y])
            const again = graphics.addGraphic(graphic)
            verify(Number(again) > id)
            graphics.removeGraphic(again)
            graphic = null
            other.findGraphic(10 * round, 200, 2)
            gc()
            wait(round % 3 * 10)
        }
        compare([graphics.numberOfGraphics, other.numberOfGraphics], [21, 20])
        compare(graphics.addGraphic(test), "-1")

        map.removeLayer(graphics)
        paints([28, 28, white], [100, 200, red])
        other.findGraphics(100, 200, 2, 5)
        other.destroy()
        paints([100, 200, white])
        map.addLayer(graphics)
        paints([28, 28, blue], [100, 200, red])
    }

    function test_aDestroyedGraphicIsGoneAtOnce(data) {
        open(data)
        const count = graphics.numberOfGraphics
        let found = -1
        const marker = graphicComponent.createObject(null, {json: {geometry: point(128, 128), symbol: square(red)}})
        graphics.addGraphic(marker)
        compare(graphics.numberOfGraphics, count + 1)
        graphics.numberOfGraphicsChanged.connect(() => found = graphics.numberOfGraphics)
        marker.destroy()
        wait(0)
        compare(found, count)
    }

    function test_aGraphicWithoutASymbolIsSaid(data) {
        open(data)
        ignoreWarning(/a Graphic without a symbol is invisible/)
        for (let i = 0; i < 3; ++i) // one tells of it
            graphics.addGraphic({geometry: point(128, 128)})
        wait(2500)
    }

    function test_aPictureAtFullProgressShowsTheLastChange(data) {
        open(data)
        paints([28, 28, blue])
        wait(1500) // the map rests
        for (const x of [60, 90, 120]) {
            map.declared.moveTo(point(x, 200))
            tryCompare(map, "progress", 1)
            compare(String(grabImage(map).pixel(x, 200)), blue)
        }
    }

    Component {
        id: animationComponent

        Item {
            property real size
            onSizeChanged: map.declared.symbol = KartixRuntime.createObject("SimpleMarkerSymbol", {size: size})
            NumberAnimation on size { from: 10; to: 20; loops: Animation.Infinite }
        }
    }

    function test_aMapWithAnAnimatedSymbolIsDrawnAgainAndAgain(data) {
        if (data.mode === Enums.RenderingModeStatic)
            return
        open(data)
        createTemporaryObject(animationComponent, test)
        for (let round = 0; round < 2; ++round) {
            tryVerify(() => map.progress < 1)
            tryCompare(map, "progress", 1)
        }
    }

    function test_whileAGraphicMovesTheRestIsThere(data) {
        open(data)
        tryCompare(map, "progress", 1)
        for (let step = 0; step < 20; ++step) {
            map.declared.geometry.x += pixel
            wait(5)
            compare([graphics.progress, map.layerByIndex(0).progress, map.progress >= 0.99], [1, 1, true])
        }
    }

    Component { id: loaderComponent; Loader { sourceComponent: filledComponent } }

    function test_aDrawingIsSharpAtAnySize(data) {
        open(data)
        const path = TestFiles.temporaryFolder() + "/halves" + data.mode + ".svg"
        TestFiles.writeText(path, "<svg xmlns='http://www.w3.org/2000/svg' width='8' height='8'>" +
                                  "<rect width='4' height='8' fill='#f00'/><rect x='4' width='4' height='8' fill='#0f0'/></svg>")
        const size = {width: 60, height: 60}
        graphics.addGraphic({ geometry: point(64, 128),
                              symbol: Object.assign({ type: "vorlPMS", url: String(TestFiles.url(path)) }, size) })
        const symbol = KartixRuntime.createObject("PictureMarkerSymbol", Object.assign({ image: path }, size))
        graphics.addGraphic({ geometry: point(192, 128), symbol })
        paints([61, 128, red], [66, 128, green], [189, 128, red], [194, 128, green])
    }

    function test_atFullProgressPicturesInFilesShow(data) {
        open(data)
        const path = TestFiles.temporaryFolder() + "/tile" + data.mode + ".svg"
        TestFiles.writeText(path, "<svg xmlns='http://www.w3.org/2000/svg' width='900' height='900'>" +
                                  "<rect width='900' height='900' fill='#0f0'/></svg>")
        tryCompare(map, "progress", 1)
        graphics.addGraphic({ geometry: { x: 0, y: 0 },
                              symbol: { type: "vorlPMS", url: String(TestFiles.url(path)), width: 60, height: 60 } })
        tryCompare(map, "progress", 1)
        compare(String(grabImage(map).pixel(128, 128)), green)
    }

    function test_aGraphicGoesWithItsObject(data) {
        const layer = createTemporaryObject(layerComponent, test, {renderingMode: data.mode})
        const loader = createTemporaryObject(loaderComponent, test)
        layer.addGraphic(loader.item)
        const kept = layer.addGraphic(filledComponent.createObject(null))
        gc()
        wait(1)
        compare(layer.numberOfGraphics, 2)
        loader.active = false
        tryCompare(layer, "numberOfGraphics", 1)
        gc()
        wait(1)
        compare(layer.graphicIds, [kept])
    }

    function test_theAppGetsItsOwnObjects(data) {
        const layer = createTemporaryObject(layerComponent, test, {renderingMode: data.mode})
        const loader = createTemporaryObject(loaderComponent, test)
        const made = graphicComponent.createObject(null)
        for (const [i, own] of [loader.item, made].entries()) {
            const id = layer.addGraphic(own)
            verify(layer.graphic(id) === own)
            verify(layer.graphics[i] === own)
        }
        const counts = spyOn(layer, "numberOfGraphicsChanged")
        const plain = layer.addGraphic({geometry: point(1, 1)})
        compare([counts.count, layer.graphic(plain).uniqueId], [1, plain])

        layer.removeAllGraphics()
        for (let i = 0; i < 5; ++i) {
            gc()
            wait(1)
        }
        verify(loader.item)
        compare(loader.item.geometry.x, 3)
    }

    function test_whoeverFollowsAGraphicGoesOnHearingOfIt(data) {
        const layer = createTemporaryObject(layerComponent, test, {renderingMode: data.mode})
        const id = layer.addGraphic({geometry: point(1, 1)})
        let heard = 0
        layer.graphic(id).selectedChanged.connect(() => ++heard)
        for (let i = 0; i < 5; ++i) {
            gc()
            wait(1)
        }
        layer.selectGraphic(id)
        compare(heard, 1)
        verify(layer.graphics[0] === layer.graphic(id))
    }

    function test_aGraphicTellsThatItsLayerHasGone(data) {
        const layer = layerComponent.createObject(test, {renderingMode: data.mode})
        const graphic = createTemporaryObject(graphicComponent, test)
        layer.addGraphic(graphic)
        const changes = spyOn(graphic, "layerChanged")
        layer.destroy()
        tryCompare(changes, "count", 1)
        compare(graphic.layer, null)
    }

    function test_anUpdateLeavesTheGraphicItsObject(data) {
        open(data)
        const loader = createTemporaryObject(loaderComponent, test)
        const graphic = loader.item
        const id = graphics.addGraphic(graphic)
        const moves = spyOn(graphic, "geometryChanged")
        verify(graphics.updateGraphic(id, {geometry: point(100, 100), symbol: square(green)}))
        compare([moves.count, graphic.geometry.x, graphic.uniqueId], [1, point(100, 100).x, id])
        paints([100, 100, green])
        graphic.moveTo(point(200, 50))
        paints([100, 100, white], [200, 50, green])
        loader.active = false
        paints([200, 50, white])
    }

    function test_tellsOfAnotherSpatialReference(data) {
        const layer = createTemporaryObject(tellingLayer, test, {renderingMode: data.mode})
        open(data)
        map.addLayer(layer)
        const degrees = {x: 10, y: 20, spatialReference: {wkid: 4326}}
        const inDegrees = () => KartixRuntime.createObject("Point", {json: degrees})
        const id = layer.addGraphic({geometry: point(1, 1), symbol: square(red)})
        layer.graphic(id).moveTo(degrees)
        fuzzyCompare(layer.graphic(id).geometry.x, 1113194.9, 0.1)
        compare(layer.told, [])
        for (const write of [() => layer.graphic(id).geometry = inDegrees(),
                             () => layer.updateGraphic(id, {geometry: degrees})]) {
            write()
            verify(/4326.*Project/.test(layer.told.join()), layer.told.join())
        }
        compare(layer.told.length, 1)
    }

    function test_aGraphicOutlivesAScriptsLookAtIt(data) {
        const layer = createTemporaryObject(layerComponent, test, {renderingMode: data.mode})
        const change = id => {
            const graphic = layer.graphic(id)
            graphic.setAttributeValue("plate", "B 1")
            verify(layer.updateGraphic(id, graphic))
        }
        const ids = [1, 2, 3].map(x => layer.addGraphic({geometry: {x, y: 2}, symbol: square(red)}))
        ids.forEach(change)
        for (let i = 0; i < 20; ++i) { // the stack may still name some
            gc()
            wait(1)
        }
        compare(layer.graphicIds, ids)
    }

    Component {
        id: tellingLayer

        GraphicsLayer { property var told: []; onError: told.push(error.description) }
    }

    function test_whatIsLeftOutIsTold(data) {
        const layer = createTemporaryObject(tellingLayer, test, {renderingMode: data.mode})
        const told = layer.told
        const place = {x: 1, y: 2}
        for (const [graphic, expected] of [
                 [{geometry: place, symbol: square(red), attributes: {a: 1, b: "x", c: null, d: new Date}}, ""],
                 [{symbol: square(red)}, ""],
                 [{geometry: {latitude: 53, longitude: 13}}, "geometry cannot be read.*latitude"],
                 [{geometry: {latitude: 53, longitude: 13}}, ""], // the same again
                 [{geometry: place, symbol: {color: "red"}}, "symbol cannot be read.*red"],
                 [{geom: place, symbol: square(red)}, "in `geometry`, not in geom"],
                 [{geometry: place, attributes: {crew: ["Ann"], at: Qt.point(1, 2)}}, "left out: at, crew"]]) {
            verify(layer.addGraphic(graphic) > 0)
            verify(expected ? new RegExp(expected).test(told.join()) : told.length === 0, told.join())
            told.length = 0
        }
        const graphic = graphicComponent.createObject(null)
        graphic.error.connect(error => told.push(error.description))
        graphic.attributes = {plate: "B 1", crew: ["Ann"]}
        graphic.setAttributeValue("last", {at: 3})
        graphic.attributes = {plate: ["B 1"]}
        compare(told.map(text => text.split("these are ")[1]),
                ["not changed: crew", "not changed: last", "not changed: plate"])
        compare(graphic.attributes.plate, "B 1")
    }

    function test_theModeChangesUntilTheLayerIsInitialized(data) {
        const layer = createTemporaryObject(layerComponent, test, {renderingMode: data.mode, name: "Notes"})
        layer.renderer = KartixRuntime.createObject("Renderer", {type: "simple", symbol: square(red)})
        layer.renderingMode = 1 - data.mode
        compare([layer.renderingMode, layer.name, layer.hasRenderer], [1 - data.mode, "Notes", true])
        layer.initialize()
        layer.renderingMode = data.mode
        compare(layer.renderingMode, 1 - data.mode)
    }
}
