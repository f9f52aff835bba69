import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "Symbols"
    width: 100; height: 100; visible: true
    when: windowShown

    // A PNG of 4 by 2 blue pixels.
    readonly property string bluePng: "iVBORw0KGgoAAAANSUhEUgAAAAQAAAACCAIAAADwyuo0AAAAEklEQVQI12NkYPjPAANMDEgAABc3AQOjaP/RAAAAAElFTkSuQmCC"

    Rectangle { anchors.fill: parent; color: "white" }
    Rectangle { id: wide; width: 40; height: 20 }
    Image { id: picture; cache: false }
    SignalSpy { id: spy }
    ScriptedServer { id: server }

    function make(type) {
        return KartixRuntime.createObject(type)
    }

    function watch(target, signalName) {
        spy.target = null
        spy.signalName = signalName
        spy.target = target
        spy.clear()
    }

    function collect() {
        gc()
        wait(0)
    }

    function test_properties_data() {
        return [
            {tag: "SimpleMarkerSymbol", kept: {xAnchor: 1, yAnchor: 2, alignment: Enums.MarkerAngleAlignmentNorth},
             stored: {size: 12, style: Enums.SimpleMarkerSymbolStyleTriangle, color: "#80102030",
                      angle: 45.1, xOffset: 0.3, yOffset: -4.7}},
            {tag: "PictureMarkerSymbol", stored: {width: 5, height: 6}, kept: {opacity: 0.3}},
            {tag: "SimpleLineSymbol", stored: {width: 0.3, color: "#010203", style: Enums.SimpleLineSymbolStyleDashDotDot}},
            {tag: "SimpleFillSymbol", stored: {color: "#010203", style: Enums.SimpleFillSymbolStyleVertical}},
            {tag: "TextSymbol", kept: {antiAliased: false, strikeThrough: true},
             stored: {text: "Grüße", size: 9.3, textColor: "#010203", fontFamily: "Serif", bold: true,
                      italic: true, underline: true, textOutlineWidth: 2, textOutlineColor: "#040506",
                      backgroundColor: "#070809", rightToLeft: true,
                      horizontalAlignment: Enums.HorizontalAlignmentJustify,
                      verticalAlignment: Enums.VerticalAlignmentBaseLine}}]
    }

    // Each signals once, and those that JSON stores come back from it.
    function test_properties(row) {
        const symbol = make(row.tag)
        compare(symbol.symbolTypeString, "SymbolType" + row.tag)
        const all = Object.assign({}, row.stored, row.kept)
        for (const name in all) {
            watch(symbol, name + "Changed")
            symbol[name] = all[name]
            symbol[name] = all[name]
            compare(spy.count, 1, name)
        }
        for (const name in all)
            compare(symbol[name], all[name], name)

        const copy = make(row.tag)
        watch(copy, Object.keys(row.stored)[0] + "Changed")
        copy.json = symbol.json
        compare(spy.count, 1)
        for (const name in row.stored)
            compare(copy[name], row.stored[name], name)
    }

    function test_wrongValuesChangeNothing() {
        const line = make("SimpleLineSymbol")
        const before = line.json
        watch(line, "error")
        line.json = make("SimpleFillSymbol").json
        line.json = {}
        compare(spy.count, 2)
        line.json = {type: "vorlSLS", width: 5, style: "wavy"}
        line.style = 17
        compare([spy.count, line.json], [4, before])
    }

    function test_jsonMayHoldObjects() {
        const line = make("SimpleLineSymbol"), fill = make("SimpleFillSymbol"), renderer = make("SimpleRenderer")
        line.width = 7
        fill.json = { type: "vorlSFS", color: Qt.rgba(1, 0, 0, 0.2), outline: line }
        compare([fill.color, fill.outline.width], [Qt.rgba(1, 0, 0, 0.2), 7])
        const text = make("TextSymbol")
        text.json = { type: "vorlTS", text: "x", color: "red", backgroundColor: fill.color }
        compare([text.textColor, text.backgroundColor], [Qt.rgba(1, 0, 0, 1), fill.color])

        const json = { type: "simple", symbol: fill }
        renderer.json = json
        const drawing = make("DrawingInfo")
        drawing.json = { renderer }
        const graphic = make("Graphic")
        graphic.json = { symbol: { type: "vorlSFS", outline: line } }
        for (const symbol of [renderer.symbol, KartixRuntime.createObject("Renderer", json).symbol,
                              drawing.renderer.symbol, graphic.symbol])
            compare(symbol.outline.width, 7)

        watch(fill, "error")
        fill.json = { type: "vorlSFS", outline: { width: Qt.matrix4x4() } }
        compare([spy.count, fill.outline.width], [1, 7])
        verify(/outline.width/.test(spy.signalArguments[0][0].description), spy.signalArguments[0][0].description)
    }

    function test_outlinesAreCopies() {
        const line = make("SimpleLineSymbol")
        for (const type of ["SimpleMarkerSymbol", "SimpleFillSymbol"]) {
            const symbol = make(type)
            line.color = "red"
            symbol.outline = line
            line.color = "blue"
            symbol.outline.color = "green"
            collect()
            compare(symbol.json.outline.color, [255, 0, 0, 255])
            symbol.outline = null
            compare(symbol.json.outline, undefined)
        }
    }

    function test_aSymbolImageOutlivesTheSymbolItCameFrom() {
        const image = (() => {
            const graphic = make("Graphic")
            graphic.json = {symbol: {type: "vorlSFS", color: "red"}}
            return graphic.symbol.symbolImage()
        })()
        collect()
        compare(image.geometry.pointCount, 5)
        picture.source = Qt.binding(() => image.url)
        compare([picture.width, picture.height], [72, 72])
        compare(grabImage(test).pixel(36, 36), Qt.rgba(1, 0, 0, 1))

        const marker = make("SimpleMarkerSymbol")
        marker.color = "blue"
        image.symbol = marker
        image.geometry = marker.symbolImage("red").geometry
        image.backgroundColor = "yellow"
        picture.sourceSize.width = 30
        compare([picture.implicitWidth, picture.implicitHeight], [30, 72])
        compare(grabImage(test).pixel(15, 36), Qt.rgba(0, 0, 1, 1))
        compare(grabImage(test).pixel(1, 1), Qt.rgba(1, 1, 0, 1))
        picture.source = ""
        picture.sourceSize = undefined
    }

    function test_aPictureFromTheWebNeedsNoMap() {
        server.answer("/pin.png", {body: TestTiles.png("#00ff00")})
        const marker = make("PictureMarkerSymbol")
        marker.json = {type: "vorlPMS", url: server.url("/pin.png"), width: 100, height: 100}
        const image = marker.symbolImage()
        picture.source = Qt.binding(() => image.url)
        tryVerify(() => Qt.colorEqual(grabImage(test).pixel(36, 36), "#00ff00"))
        picture.source = ""
    }

    function test_pictures() {
        const marker = make("PictureMarkerSymbol")
        const blank = String(marker.image)
        marker.json = {type: "vorlPMS", contentType: "image/png", imageData: bluePng}
        verify(String(marker.image) !== blank)
        picture.source = marker.image
        compare([picture.width, picture.height], [4, 2])

        const path = TestFiles.temporaryFolder() + "/white.png"
        grabImage(test).save(path)
        picture.source = ""
        make("PictureMarkerSymbol").image = "file:///dev/ptmx" // has no end, and says nothing

        const fromFile = make("PictureMarkerSymbol")
        watch(fromFile, "widthChanged")
        fromFile.image = TestFiles.url(path)
        compare([fromFile.image, fromFile.width, spy.count], [TestFiles.url(path), 75, 1])

        // The properties are assigned in the order of their names.
        const sized = KartixRuntime.createObject("PictureMarkerSymbol", {height: 20, image: fromFile.image, width: 30})
        compare([sized.width, sized.height], [30, 20])

        // Another picture brings its own size, but for what the app has given.
        const widePath = TestFiles.temporaryFolder() + "/wide.png"
        grabImage(wide).save(widePath)
        for (const [given, first, second] of [[{}, [75, 75], [30, 15]], [{width: 20}, [20, 20], [20, 10]],
                                              [{height: 20}, [20, 20], [40, 20]],
                                              [{width: 75, height: 75}, [75, 75], [75, 75]]]) {
            const marker = KartixRuntime.createObject("PictureMarkerSymbol", Object.assign({image: fromFile.image}, given))
            compare([marker.width, marker.height], first)
            marker.image = TestFiles.url(widePath)
            compare([marker.width, marker.height], second)
            for (const side in given)
                marker[side] *= 2
            compare([marker.width, marker.height], Object.keys(given).length ? second.map(length => 2 * length) : second)
        }
    }
}
