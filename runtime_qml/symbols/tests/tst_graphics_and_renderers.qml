import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    id: test
    name: "GraphicsAndRenderers"

    // Whatever depends on this gets its value only after it has been assigned to its owner.
    readonly property int ten: 10

    SimpleFillSymbol {
        id: declaredFirst
        SimpleLineSymbol { width: ten }
    }
    Graphic {
        id: declared
        geometry: Point { x: ten; y: 2 * ten }
        symbol: declaredFirst
        attributes: ({kind: "well"})
    }
    SimpleRenderer {
        id: simple
        TextSymbol { size: ten }
    }
    ClassBreaksRenderer {
        id: breaks
        readonly property int count: classBreaks.length
        attributeName: "depth"
        defaultSymbol: TextSymbol { text: "beyond " + ten }
        ClassBreakInfo { minimum: ten; maximum: 2 * ten; label: "deep"; symbol: TextSymbol { text: "from " + ten } }
        ClassBreakInfo { minimum: 0; maximum: ten; symbol: TextSymbol { text: "to " + ten } }
    }
    UniqueValueRenderer {
        id: unique
        attributeNames: ["kind", "depth"]
        uniqueValues: [
            UniqueValueInfo { value: ["well", ten]; symbol: TextSymbol { text: "well " + ten } },
            UniqueValueInfo { value: ["pond", 1] }
        ]
    }
    Component {
        id: legends

        Item {
            id: legend

            property color color: "red"

            function shown() {
                return [byKind, byDepth].map(rows => rows.count === 1 ? String(rows.itemAt(0).color) : rows.count)
            }

            GraphicsLayer {
                id: graphics
                renderer: UniqueValueRenderer {
                    attributeNames: ["kind"]
                    UniqueValueInfo { value: ["well"]; symbol: SimpleMarkerSymbol { color: legend.color } }
                }
            }
            FeatureLayer {
                id: features
                renderer: ClassBreaksRenderer {
                    attributeName: "depth"
                    ClassBreakInfo { maximum: 9; symbol: SimpleFillSymbol { color: legend.color } }
                }
            }
            Repeater { id: byKind; model: graphics.renderer.uniqueValues; Rectangle { color: modelData.symbol.color } }
            Repeater { id: byDepth; model: features.renderer.classBreaks; Rectangle { color: modelData.symbol.color } }
        }
    }
    SignalSpy { id: errors; signalName: "error" }

    function make(type, properties) {
        return KartixRuntime.createObject(type, properties)
    }

    function symbolFor(renderer, attributes) {
        const symbol = renderer.featureSymbol(make("Feature", {attributes: attributes}))
        gc()
        wait(0)
        return symbol && symbol.text
    }

    function test_aGraphicIsCompletedWithItsBindings() {
        declared.geometry.x = 99
        declared.symbol.color = "red"
        gc()
        compare([declared.geometry.x, declared.geometry.y, declared.symbol.outline.width], [10, 20, 10])
        compare(declared.json.symbol.color, [0, 0, 0, 255])
        compare([declared.uniqueId, declared.layer, declared.visible, declared.selected, declared.drawOrder],
                ["-1", null, true, false, 0])
    }

    function test_aListStaysAsItWasRead() {
        const layer = make("GraphicsLayer")
        for (let i = 0; i < 6; ++i)
            layer.addGraphic({geometry: {x: i, y: 0}})
        const ids = layer.graphicIds
        ids.forEach(id => layer.selectGraphic(id))
        const selected = layer.selectionIds
        selected.forEach(id => layer.unselectGraphic(id))
        compare([layer.selectionIds, selected, selected.includes(ids[5])], [[], ids, true])
        for (const id of layer.graphicIds)
            layer.removeGraphic(id)
        compare([layer.numberOfGraphics, ids.length, JSON.stringify(ids)], [0, 6, JSON.stringify(Array.from(ids))])

        const resolutions = make("ResolutionList")
        resolutions.append([4, 3, 2, 1])
        resolutions.resolutions.forEach(each => resolutions.removeOne(each))
        compare(resolutions.resolutions, [])
    }

    function test_aListTakesOnlyItsOwnType() {
        const layer = make("GraphicsLayer")
        ignoreWarning("A list of QmlGraphic takes no QmlGraphicsLayer.")
        layer.graphics.push(layer)
        layer.graphics.push(declared)
        compare([layer.graphics.length, layer.graphics[0]], [1, declared])
    }

    function test_graphicsFromScript() {
        const graphic = make("Graphic")
        const seen = []
        graphic.visibleChanged.connect(() => seen.push(graphic.visible))
        graphic.json = {geometry: make("Point", {x: 1, y: 2}), visible: false, attributes: {none: null, blank: ""},
                        symbol: {type: "vorlSFS", color: null, outline: {type: "vorlSLS", color: "lime"}}}
        compare([seen, graphic.json.attributes, graphic.json.symbol.outline.color],
                [[false], {blank: "", none: null}, [0, 255, 0, 255]])
        graphic.attributes = graphic.attributes
        compare(JSON.stringify([graphic.attributes, graphic.json.attributes]),
                '[{"blank":"","none":null},{"blank":"","none":null}]')
        verify(graphic.attributeValue("NONE") === null && graphic.attributeValue("other") === undefined)

        const copy = graphic.clone()
        copy.setAttributeValue("at", new Date(1420070400000))
        compare([copy.attributeValue("AT").getTime(), copy.json.attributes.at], [1420070400000, 1420070400000])
        compare([graphic.attributeValue("at"), copy.geometry.y, copy.visible], [undefined, 2, false])

        errors.target = graphic
        errors.clear()
        graphic.bringToFront()
        graphic.json = {symbol: {type: "vorlSLS", style: "wavy"}}
        compare([errors.count, errors.signalArguments[0][0].category], [2, Enums.CategoryProperty])
        compare(graphic.attributeNames, ["blank", "none"])
    }

    function test_classBreaks() {
        compare([simple.symbol.size, breaks.count, breaks.classBreaks[1].label], [10, 2, "deep"])
        compare([5, 15, 25].map(depth => symbolFor(breaks, {depth: depth})), ["to 10", "from 10", "beyond 10"])

        errors.target = breaks
        errors.clear()
        breaks.addBreak(make("ClassBreakInfo", {minimum: 2, maximum: 1}))
        breaks.addBreak(null)
        breaks.json = unique.json
        compare([errors.count, breaks.count], [3, 2])

        const saved = breaks.json
        breaks.removeBreak(breaks.classBreaks[0])
        compare([breaks.count, breaks.classBreaks[0].maximum], [1, 20])
        breaks.json = saved
        compare(breaks.count, 2)
    }

    function test_legendsFollowTheRenderersOfLayers() {
        const legend = createTemporaryObject(legends, test)
        tryVerify(() => String(legend.shown()) === "#ff0000,#ff0000")
        legend.color = "lime"
        gc()
        tryVerify(() => String(legend.shown()) === "#00ff00,#00ff00")
    }

    function test_uniqueValues() {
        compare([symbolFor(unique, {kind: "well", depth: 10}), symbolFor(unique, {kind: "well"})], ["well 10", null])
        compare(unique.uniqueValues[0].json.value, "pond\t1")

        const made = make("Renderer", unique.json)
        unique.removeAll()
        gc()
        wait(0)
        made.removeValue(made.uniqueValues[0])
        compare([made.objectType, made.uniqueValues.length, unique.uniqueValues.length], ["UniqueValueRenderer", 1, 0])
        compare(symbolFor(made, {kind: "well", depth: 10}), "well 10")
    }
}
