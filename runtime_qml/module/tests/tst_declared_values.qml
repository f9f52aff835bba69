import QtQuick 2.15
import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// What a declaration gives to a property is copied there, and follows its bindings all the same.
TestCase {
    id: test
    name: "DeclaredValues"

    property real at: 1
    property color tint: "red"
    property bool chosen: false
    property string kind: "well"

    SimpleMarkerSymbol { id: plain; color: tint }
    SimpleMarkerSymbol { id: special; size: at; readonly property real written: json.size }
    SimpleLineSymbol { id: edge; width: at + 6 }
    SimpleFillSymbol { id: area; json: ({ type: "vorlSFS", outline: edge }) }

    Query {
        id: query
        geometry: Envelope {
            xMin: at; yMin: at; xMax: at + 1; yMax: at + 1
            spatialReference: SpatialReference { wkid: 32600 + at }
        }
        outStatistics: OutStatistics { onStatisticField: kind; statisticsType: Enums.StatisticsTypeSum }
    }
    SpatialFilter { id: filter; geometry: Point { x: at; y: 0 } }
    GenerateGeodatabaseParameters {
        id: download
        extent: Envelope { xMin: at; yMin: 0; xMax: 10; yMax: 10 }
        LayerQuery { layerId: 3; where: "kind = '" + kind + "'" }
    }
    LocatorFindParameters { id: search; searchExtent: Envelope { xMin: at; yMin: 0; xMax: 10; yMax: 10 } }
    SimpleRenderer {
        id: renderer
        SimpleFillSymbol { outline: SimpleLineSymbol { color: tint } }
    }
    UniqueValueRenderer {
        id: classes
        attributeNames: ["kind"]
        UniqueValueInfo { value: [kind]; symbol: SimpleMarkerSymbol { color: tint } }
        UniqueValueInfo { value: ["other"]; symbol: SimpleMarkerSymbol { color: tint } }
    }
    ClassBreaksRenderer {
        id: breaks
        ClassBreakInfo { id: lower; minimum: at; maximum: at + 1; symbol: SimpleMarkerSymbol { color: tint } }
    }
    Map {
        id: map
        extent: Envelope { xMin: at; yMin: 0; xMax: at + 10; yMax: 10 }
        positionDisplay {
            accuracySymbol: SimpleFillSymbol { color: tint }
            defaultSymbol: SimpleMarkerSymbol { size: at }
        }
    }
    Component {
        id: graphics
        Graphic {
            geometry: Point { x: at; y: 0 }
            symbol: chosen ? special : plain
        }
    }

    Component {
        id: calls
        Item {
            readonly property var before: place.project(mercator)
            readonly property alias ring: ring.geometry
            readonly property string written: place.toDecimalDegrees(1)
            readonly property real away: place.geodesicDistance(home, unit).distance

            Graphic { id: ring; geometry: KartixRuntime.geometryEngine.createGeodesicEllipse(circle) }
            GeodesicEllipseParameters {
                id: circle
                center: Point { x: at; y: 0; spatialReference: SpatialReference { wkid: 4326 } }
                semiAxis1Length: at * 1000
                semiAxis2Length: 0
            }
            Point { id: place; x: at; y: 0; spatialReference: gps }
            Point { id: home; x: 0; y: 0; spatialReference: gps }
            SpatialReference { id: mercator; wkid: kind ? 3857 : 0 }
            SpatialReference { id: gps; wkid: kind ? 4326 : 0 }
            LinearUnit { id: unit; wkid: chosen ? 9001 : 9036 }
        }
    }
    Component {
        id: scenes

        Item {
            property alias kind: kind
            property alias ship: ship
            property alias buoy: buoy
            property alias dots: dots
            property alias easing: easing
            property bool docked: false
            property Point place: null

            Graphic {
                id: ship
                geometry: Point { x: at; y: 0 }
                symbol: SimpleMarkerSymbol { size: at }
            }
            Graphic { id: buoy; geometry: place }
            GraphicsLayer { id: dots; selectionSymbol: SimpleMarkerSymbol { size: at } }
            UniqueValueInfo { id: kind; symbol: SimpleMarkerSymbol { size: at } }
            Point { id: harbour; x: at + 100; y: 0 }
            Rectangle { id: page; color: tint }
            SimpleMarkerSymbol { id: bright; size: at + 100 }
            Binding { target: ship; property: "geometry"; value: harbour; when: docked; restoreMode: Binding.RestoreBindingOrValue }
            states: State {
                name: "night"
                PropertyChanges { target: ship; symbol: bright }
                PropertyChanges { target: dots; selectionSymbol: bright }
                PropertyChanges { target: kind; symbol: bright }
                PropertyChanges { target: page; color: "black" }
            }
            transitions: Transition { id: easing; enabled: false; ColorAnimation { duration: 1 } }
        }
    }
    Component { id: points; Point { x: 1; y: 1 } }
    Component { id: logs; LogSpy {} }

    SignalSpy { id: errors; target: breaks; signalName: "error" }
    SignalSpy { id: moves; target: map; signalName: "extentChanged" }

    function init() {
        at = 1
        tint = "red"
        kind = "well"
        chosen = false
        wait(0)
    }

    function test_objectsInJsonAreComplete() {
        compare(area.outline.width, 7)
    }

    function test_valuesFollowTheirBindings() {
        for (const next of [5, 9]) {
            at = next
            tint = next === 5 ? "lime" : "blue"
            kind = "pond" + next
            compare([query.geometry.xMin, query.geometry.xMax, query.geometry.spatialReference.wkid],
                    [next, next + 1, 32600 + next])
            compare(query.outStatistics[0].onStatisticField, kind)
            compare([filter.geometry.x, search.searchExtent.xMin, download.extent.xMin], [next, next, next])
            compare(download.layerQueries[0].where, "kind = '" + kind + "'")
            verify(Qt.colorEqual(renderer.symbol.outline.color, tint))
            verify(Qt.colorEqual(map.positionDisplay.accuracySymbol.color, tint))
            compare(map.positionDisplay.defaultSymbol.size, next)
            compare(classes.uniqueValues.length, 2)
            for (const info of [classes.uniqueValues[0], classes.uniqueValues[1], breaks.classBreaks[0]])
                verify(Qt.colorEqual(info.symbol.color, tint))
            compare(classes.json.uniqueValueInfos.map(info => info.value), ["other", kind])
            compare([breaks.classBreaks.length, breaks.classBreaks[0].minimum, errors.count], [1, next, 0])
        }
        wait(0)
        moves.clear()
        at = 20
        compare(moves.count, 0)
        wait(0) // a map takes the changes of one turn together, lest it starts for each edge
        compare(moves.count, 1)
    }

    function test_aGraphicFollowsWhicheverSymbolItIsBoundTo() {
        const graphic = graphics.createObject(test)
        let moves = 0
        graphic.geometryChanged.connect(() => ++moves)
        at = 7
        compare(moves, 1)
        chosen = true
        compare([graphic.geometry.x, graphic.symbol.size], [7, 7])
        at = 8
        compare([graphic.geometry.x, graphic.symbol.size], [8, 8])
        chosen = false
        tint = "blue"
        verify(Qt.colorEqual(graphic.symbol.color, "blue"))
        graphic.destroy()
    }

    // QML evaluates a binding that calls a method before the value is complete.
    function test_aCallInABindingFollowsItsValues() {
        const log = createTemporaryObject(logs, test)
        const called = createTemporaryObject(calls, test)
        const degree = 111319.49 // on the equator, in metres
        for (const next of [1, 2]) {
            at = next
            fuzzyCompare(called.before.x, next * degree, 1)
            const box = called.ring.queryEnvelope()
            fuzzyCompare((box.xMax - box.xMin) * degree, next * 2000, 1)
            compare(called.written, `00.0N 00${next}.0E`)
            fuzzyCompare(called.away, next * degree / 1000, 0.1)
        }
        chosen = true
        fuzzyCompare(called.away, 2 * degree, 1)
        compare(log.warnings, [])
    }

    function test_aValueThatComesBackIsFollowedAgain_data() {
        return [{ tag: "at once", eased: false }, { tag: "by a transition", eased: true }]
    }

    function test_aValueThatComesBackIsFollowedAgain(data) {
        const scene = createTemporaryObject(scenes, test)
        const seen = () => [scene.ship.geometry.x, scene.ship.symbol.size, scene.dots.selectionSymbol.size, scene.kind.symbol.size]
        const enter = state => {
            scene.state = state
            tryCompare(scene.easing, "running", false)
        }
        scene.easing.enabled = data.eased
        for (let round = 0; round < 2; ++round) {
            enter("night")
            scene.docked = true
            at += 1
            compare(seen().slice(1), [at + 100, at + 100, at + 100])
            enter("")
            scene.docked = false
            compare(seen(), [at, at, at, at], "it has changed meanwhile")
            at += 1
            compare(seen(), [at, at, at, at])
        }
        scene.state = "night"
        scene.ship.symbol = plain // a script's word ends it
        scene.ship.geometry = scene.ship.geometry
        at += 1
        compare([scene.ship.geometry.x, scene.ship.symbol.size], [at - 1, plain.size])
        enter("")
        compare(scene.ship.symbol.size, at, "a State gives back what it has found")

        scene.ship.symbol = plain
        enter("night")
        at += 1
        enter("")
        compare(scene.ship.symbol.size, plain.size)
    }

    function test_aBindingFollowsWhatAScriptHasMade() {
        const scene = createTemporaryObject(scenes, test)
        const buoy = scene.buoy
        for (const made of [points.createObject(test), KartixRuntime.createObject("Point", {x: 1, y: 1})]) {
            scene.place = made
            made.x = 9
            compare(buoy.geometry.x, 9)
        }
        const copied = points.createObject(test)
        buoy.geometry = copied
        copied.x = 5
        scene.place.x = 7
        compare(buoy.geometry.x, 1)
    }

    function test_aBindingFollowsTheJsonOfWhatItReads_data() {
        return [{ type: "Field", json: { alias: "Street" }, read: "alias", expected: "Street" },
                { type: "FeatureSet", json: { features: [{ attributes: {} }] }, read: "count", expected: 1 },
                { type: "IdentifyResult", json: { layerName: "Roads" }, read: "layerName", expected: "Roads" },
                { type: "LocatorGeocodeResult", json: { address: "Home" }, read: "address", expected: "Home" },
                { type: "RelatedRecordSet", json: { geometryType: "x" }, read: "geometryType", expected: "x" },
                { type: "RoutingResult", json: { messages: [{ type: 50 }] }, read: "messages.length", expected: 1 },
                { type: "TimeInfo", json: { startTimeField: "since" }, read: "startTimeField", expected: "since" }]
    }

    function test_aBindingFollowsTheJsonOfWhatItReads(data) {
        const page = createTemporaryQmlObject(`import QtQml 2.15
            import Kartix.Velmora.Runtime 1.0
            QtObject {
                property var reply: ({})
                readonly property var shown: part.${data.read}
                readonly property QtObject part: ${data.type} { json: reply }
            }`, test)
        page.reply = data.json
        compare(page.shown, data.expected)

        at += 1
        compare(special.written, at)
    }

    function test_whatAScriptAssignsIsCopiedOnce() {
        const graphic = graphics.createObject(test)
        const point = KartixRuntime.createObject("Point", { json: { x: 3, y: 4 } })
        graphic.geometry = point
        at = 9
        point.x = 5
        compare(graphic.geometry.x, 3)

        const other = graphics.createObject(test, { geometry: point, symbol: plain })
        const third = KartixRuntime.createObject("Graphic", { symbol: plain })
        point.x = 6
        tint = "blue"
        compare([other.geometry.x, String(other.symbol.color), String(third.symbol.color)], [5, "#ff0000", "#ff0000"])

        breaks.removeBreak(lower)
        at = 11
        compare(breaks.classBreaks.length, 0)
    }

    ListModel { id: cranes; ListElement { state: "free" } }
    QtObject { id: crane; property string state: "free" }
    Instantiator { id: markers; model: cranes; Graphic { attributes: model } }
    Graphic { id: marker; attributes: crane }

    function test_attributesFollowTheRowThatABindingGives() {
        const states = () => [markers.objectAt(0), marker].map(graphic => graphic.attributes.state)
        cranes.setProperty(0, "state", "booked")
        crane.state = "booked"
        compare(states(), ["booked", "booked"])

        markers.objectAt(0).attributes = { state: "sold" }
        marker.attributes = cranes.get(0)
        cranes.setProperty(0, "state", "free")
        crane.state = "free"
        compare(states(), ["sold", "booked"])
    }
}
