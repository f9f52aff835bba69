import QtQuick 2.15
import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

// Reading a value from a property gives a copy. Where Qt itself writes to a part of it, as to
// "symbol.color", no script sees that copy, and the property has the change.
TestCase {
    id: test
    name: "WrittenParts"

    property bool chosen: false
    property bool fixed: false
    property real thick: 5

    Component {
        id: scenes

        Item {
            property alias row: row
            property alias marks: marks
            property alias wide: wide
            property alias kind: kind
            property alias move: move

            Graphic {
                id: row
                geometry: Point { x: 1; y: 2 }
                symbol: SimpleMarkerSymbol { color: "blue"; size: thick; outline: SimpleLineSymbol { width: 1 } }
            }
            GraphicsLayer { id: marks; renderer: SimpleRenderer { symbol: SimpleLineSymbol { color: "blue"; width: 3 } } }
            Graphic { id: wide; symbol: shared }
            SimpleMarkerSymbol { id: shared; color: "blue"; size: thick }
            UniqueValueInfo { id: kind; symbol: SimpleMarkerSymbol { color: "blue" } }

            states: State {
                when: chosen
                PropertyChanges { target: row; symbol.color: "red"; symbol.angle: 45; symbol.outline.width: 4 }
                PropertyChanges { target: marks; renderer.symbol.color: "red" }
                PropertyChanges { target: wide; symbol.color: "red" }
                PropertyChanges { target: kind; symbol.color: "red" }
            }
            Binding {
                target: row; property: "geometry.y"; value: 20
                when: fixed; restoreMode: Binding.RestoreBindingOrValue
            }
            NumberAnimation { id: move; target: row; property: "geometry.x"; to: 100; duration: 50 }
        }
    }

    function init() {
        chosen = fixed = false
        thick = 5
    }

    function colors(scene) {
        return [scene.row, scene.marks.renderer, scene.wide, scene.kind].map(owner => String(owner.symbol.color)).join(" ")
    }

    function test_stateChangesParts() {
        const scene = createTemporaryObject(scenes, test)
        const blue = "#0000ff #0000ff #0000ff #0000ff", red = "#ff0000 #ff0000 #ff0000 #ff0000"
        for (let i = 0; i < 2; ++i) {
            compare(colors(scene), blue)
            chosen = true
            compare(colors(scene), red)
            compare(scene.row.symbol.angle, 45)
            compare(scene.row.symbol.outline.width, 4)

            thick += 3 // which the rest of the symbol goes on following
            compare(scene.row.symbol.size, thick)
            compare(String(scene.row.symbol.color), "#ff0000")
            chosen = false
            compare(scene.row.symbol.size, thick)
            compare(scene.row.symbol.angle, 0)
            compare(scene.row.symbol.outline.width, 1)
        }
        compare(colors(scene), blue)
    }

    function test_bindingAndAnimationOfParts() {
        const scene = createTemporaryObject(scenes, test)
        scene.row.geometry = Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; Point { x: 5; y: 6 }", test)
        fixed = true
        compare(scene.row.geometry.y, 20)
        scene.move.start()
        tryCompare(scene.move, "running", false)
        compare(scene.row.geometry.x, 100)
        compare(scene.row.geometry.y, 20)
        fixed = false
        compare(scene.row.geometry.y, 6)
        compare(scene.row.geometry.x, 100)
    }

    function test_aScriptsCopyIsItsOwn() {
        const scene = createTemporaryObject(scenes, test)
        chosen = true
        scene.kind.symbol.color = "green"
        const copy = scene.row.symbol
        copy.color = "green"
        compare(colors(scene), "#ff0000 #ff0000 #ff0000 #ff0000")
        scene.wide.symbol = copy
        compare(String(scene.wide.symbol.color), "#008000")
        compare(String(scene.row.symbol.color), "#ff0000")
    }

    Component {
        id: marks

        Graphic {
            geometry: Point { x: thick; y: thick }
            symbol: SimpleMarkerSymbol {
                color: chosen ? "red" : "blue"
                size: thick
                angle: thick
                outline: SimpleLineSymbol { width: thick; color: "blue" }
            }
        }
    }
    Component { id: plain; SimpleMarkerSymbol {} }
    Component { id: kinds; UniqueValueInfo { symbol: SimpleMarkerSymbol { color: "blue"; size: thick } } }

    function test_initialValues_data() {
        return [
            { tag: "createObject", make: (component, values) => component.createObject(test, values) },
            { tag: "incubateObject", make: (component, values) => {
                const incubator = component.incubateObject(test, values)
                incubator.forceCompletion()
                return incubator.object
            } },
        ]
    }

    function test_initialValues(row) {
        const mark = row.make(marks, {
            "symbol.color": "#00ff00", "symbol.angle": 0, "symbol.outline.width": 9, "symbol.outline.color": "red",
            "geometry.x": 500
        })
        const found = () => [mark.symbol.color, mark.symbol.angle, mark.symbol.size, mark.symbol.outline.width,
                             mark.symbol.outline.color, mark.geometry.x, mark.geometry.y].join(" ")
        compare(found(), "#00ff00 0 5 9 #ff0000 500 5")
        thick = 7 // which only the others go on following
        chosen = true
        compare(found(), "#00ff00 0 7 9 #ff0000 500 7")
        const copy = mark.symbol
        copy.color = "black"
        compare(found(), "#00ff00 0 7 9 #ff0000 500 7")
        mark.destroy()

        const symbol = row.make(plain, { "outline.width": 9, "outline.color": "red" })
        compare(`${symbol.outline.width} ${symbol.outline.color}`, "9 #ff0000")
        symbol.destroy()
        const kind = row.make(kinds, { "symbol.color": "red" })
        compare(`${kind.symbol.size} ${kind.symbol.color}`, "7 #ff0000")
        kind.destroy()
    }

    Component {
        id: walks

        Item {
            property alias mark: mark
            property alias box: box

            Graphic { id: mark; symbol: SimpleMarkerSymbol { color: "blue"; size: thick } }
            Rectangle { id: box; color: "blue"; width: thick }
            SimpleMarkerSymbol { id: large; color: "black"; size: 77 }
            SimpleMarkerSymbol { id: huge; size: 99 }

            states: [
                State { name: "huge"; PropertyChanges { target: mark; symbol: huge } },
                State {
                    name: "both"
                    PropertyChanges { target: mark; symbol.color: "red"; symbol.size: 10 }
                    PropertyChanges { target: box; color: "red"; width: 10 }
                },
                State {
                    name: "color"
                    PropertyChanges { target: mark; symbol.color: "green" }
                    PropertyChanges { target: box; color: "green" }
                },
                State {
                    name: "bound"
                    PropertyChanges { target: mark; symbol.size: thick * 3 }
                    PropertyChanges { target: box; width: thick * 3 }
                },
                State {
                    name: "whole"
                    PropertyChanges { target: mark; symbol: large }
                    PropertyChanges { target: box; color: "black"; width: 77 }
                }
            ]
        }
    }

    // States change a symbol as they change an item of Qt's own, in any order. But a whole value that
    // one gives back takes the parts along that the next one sets, as with Qt's fonts.
    function test_statesInAnyOrder() {
        const scene = createTemporaryObject(walks, test)
        const path = []
        const names = ["", "both", "color", "bound"]
        for (const first of names) {
            for (const next of names.concat("whole", "")) {
                for (const name of [first, next, ""]) {
                    scene.state = name
                    path.push(name)
                    for (const moment of ["at once", "later"]) {
                        const { color, size } = scene.mark.symbol
                        compare(`${color} ${size}`, `${scene.box.color} ${scene.box.width}`, `${path.join(" > ")}, ${moment}`)
                        thick += 1
                    }
                }
            }
        }
    }

    function test_wholeValuesInARow() {
        const scene = createTemporaryObject(walks, test)
        for (const name of ["whole", "huge", "whole"]) {
            scene.state = name
            compare(scene.mark.symbol.size, name === "huge" ? 99 : 77)
        }
        scene.state = ""
        thick = 6
        compare(`${scene.mark.symbol.color} ${scene.mark.symbol.size}`, "#0000ff 6")
    }

    Component {
        id: targets

        Item {
            property Graphic row
            property alias move: move
            property alias heard: heard

            NumberAnimation { id: move; target: row.symbol; property: "size"; to: 50; duration: 20 }
            Binding { target: row.symbol; property: "angle"; value: thick }
            Connections { id: heard; property int count: 0; target: row.symbol; function onSizeChanged() { ++count } }
            states: State { name: "red"; PropertyChanges { target: row.symbol; color: "red" } }
        }
    }

    // The part itself may be what an element changes, also after the collector has been there.
    function test_partsAsTargets() {
        const scene = createTemporaryObject(scenes, test)
        const root = createTemporaryObject(targets, test, { row: scene.row })
        const found = () => ["size", "angle", "color"].map(name => String(scene.row.symbol[name])).join(" ")
        for (let i = 0; i < 3000; ++i)
            scene.row.symbol.size
        gc()
        wait(0) // in which the collector deletes
        root.move.start()
        tryCompare(root.move, "running", false)
        compare(found(), "50 5 #0000ff")
        verify(root.heard.count > 0)
        root.state = "red"
        compare(found(), "50 5 #ff0000")
        const heard = root.heard.count
        thick = 6
        compare(found(), "6 6 #ff0000")
        compare(root.heard.count, heard + 1)
        root.state = ""
        const copy = scene.row.symbol
        copy.size = 99
        compare(found(), "6 6 #0000ff")
    }

    Component {
        id: starts

        Item {
            property alias before: before
            property alias after: after
            readonly property alias row: rows.object

            Binding { target: before; property: "geometry.y"; value: 20 }
            Binding { target: before; property: "symbol.angle"; value: 45 }
            Binding { target: before; property: "symbol.color"; value: "blue" }
            Graphic { id: before; geometry: Point { x: thick; y: 2 } symbol: SimpleMarkerSymbol { size: thick } }
            Graphic { id: after; geometry: Point { x: thick; y: 2 } symbol: SimpleMarkerSymbol { size: thick } }
            Binding { target: after; property: "geometry.y"; value: 20 }
            Binding { target: after; property: "symbol.angle"; value: 45 }
            Binding { target: after; property: "symbol.color"; value: "blue" }
            Instantiator {
                id: rows
                model: ListModel { ListElement { side: 2 } }

                Graphic {
                    id: marker
                    geometry: Point { x: thick; y: model.side }
                    symbol: SimpleMarkerSymbol { size: thick }
                    property list<QtObject> bindings: [
                        Binding { target: marker; property: "geometry.y"; value: 20 },
                        Binding { target: marker; property: "symbol.angle"; value: 45 },
                        Binding { target: marker.symbol; property: "color"; value: "blue" }
                    ]
                }
            }
        }
    }

    // Wherever they stand, they act before the value around the parts is complete.
    function test_bindingsFromTheStart() {
        const scene = createTemporaryObject(starts, test)
        for (const side of [5, 6]) {
            thick = side
            for (const name of ["before", "after", "row"]) {
                const { geometry: { x, y }, symbol: { size, angle, color } } = scene[name]
                compare([x, y, size, angle, color].join(), `${side},20,${side},45,#0000ff`, name)
            }
        }
    }

    Component {
        id: herds

        Item {
            id: herd
            property alias white: white
            property alias marked: marked
            property alias plain: plain
            property color tint: "red"

            SimpleMarkerSymbol { id: shared; size: thick; color: herd.tint; outline: SimpleLineSymbol { width: thick } }
            Graphic { id: white; symbol: shared }
            Graphic { id: marked; symbol: shared }
            Graphic { id: plain; symbol: shared }
            states: State { when: chosen; PropertyChanges { target: white; symbol.color: "white"; symbol.outline.color: "white" } }
            Binding { target: marked; property: "symbol.color"; value: "white"; when: chosen; restoreMode: Binding.RestoreBindingOrValue }
        }
    }

    function test_aSharedValue() {
        const scene = createTemporaryObject(herds, test)
        const found = () => [scene.white, scene.marked, scene.plain].map(({ symbol }) => `${symbol.color} ${symbol.size} ${symbol.outline.width}`)
        chosen = true
        compare(found(), ["#ffffff 5 5", "#ffffff 5 5", "#ff0000 5 5"])
        thick = 6
        scene.tint = "lime"
        compare(found(), ["#ffffff 6 6", "#ffffff 6 6", "#00ff00 6 6"])
        compare(String(scene.white.symbol.outline.color), "#ffffff")
        chosen = false
        compare(found(), ["#00ff00 6 6", "#00ff00 6 6", "#00ff00 6 6"])
        scene.tint = "red"
        compare(found(), ["#ff0000 6 6", "#ff0000 6 6", "#ff0000 6 6"])
    }

    Component {
        id: glides

        Item {
            property alias mark: mark
            property alias box: box

            Graphic { id: mark; symbol: SimpleMarkerSymbol { size: 10; angle: 0; color: "red" } }
            Rectangle { id: box; border { width: 10; color: "red" } }
            states: State {
                name: "big"
                PropertyChanges { target: mark; symbol.size: 110; symbol.angle: 90 }
                PropertyChanges { target: mark.symbol; color: "blue" }
                PropertyChanges { target: box; border { width: 110; color: "blue" } }
            }
            transitions: Transition {
                id: glide
                NumberAnimation { target: mark.symbol; property: "size"; duration: 200 }
                ColorAnimation { targets: [mark.symbol, box.border]; property: "color"; duration: 200 }
                NumberAnimation { target: box.border; property: "width"; duration: 200 }
                SequentialAnimation {
                    PauseAnimation { duration: 200 }
                    PropertyAction { target: mark.symbol; property: "angle" }
                }
            }
        }
    }

    function test_transitionOfAPart() {
        const scene = createTemporaryObject(glides, test)
        const found = () => [scene.mark.symbol.size, scene.mark.symbol.color, scene.mark.symbol.angle].join()
        scene.state = "big"
        compare(found(), "10,#ff0000,0")
        tryVerify(() => scene.mark.symbol.size > 20)
        compare(`${scene.mark.symbol.size} ${scene.mark.symbol.color}`, `${Math.round(scene.box.border.width)} ${scene.box.border.color}`)
        tryVerify(() => found() === "110,#0000ff,90")
        scene.state = ""
        tryVerify(() => found() === "10,#ff0000,0")
    }

    Component {
        id: observations

        Item {
            property alias row: row
            property alias move: move

            GeodatabaseFeature { id: row; geometry: Point { x: 1; y: 2 } }
            Binding { target: row; property: "geometry.y"; value: thick }
            NumberAnimation { id: move; target: row; property: "geometry.x"; to: 100; duration: 20 }
        }
    }

    function test_featuresOfTables() {
        const scene = createTemporaryObject(observations, test)
        scene.move.start()
        tryCompare(scene.move, "running", false)
        thick = 6
        scene.row.geometry.toText() // a copy
        compare(`${scene.row.geometry.x} ${scene.row.geometry.y}`, "100 6")
    }

    Component { id: maps; Map { extent: Envelope { xMin: 1; yMin: 2; xMax: 3; yMax: thick } } }

    function test_initialExtent() {
        const map = createTemporaryObject(maps, test, { "extent.xMin": 0, "extent.yMax": 9 })
        const { xMin, yMin, xMax, yMax } = map.extent
        compare([xMin, yMin, xMax, yMax].join(), "0,2,3,9")
    }

    function test_groups_data() {
        return [
            ["SimpleMarkerSymbol", "outline", "width: 5; color: 'red'"],
            ["SimpleMarkerSymbol", "outline", "width: test.thick"],
            ["Point", "spatialReference", "wkid: 4326"],
            ["Polyline", "spatialReference", "wkid: 4326"],
            ["GeodesicEllipseParameters", "center", "x: 5; y: 6"],
            ["GeodesicEllipseParameters", "unit", "wkid: 9002"],
            ["Query", "outSpatialReference", "wkid: 4326"],
            ["GenerateGeodatabaseParameters", "outSpatialReference", "wkid: 4326"],
            ["LocatorFindParameters", "location", "x: 5; y: 6"],
            ["LocatorFindParameters", "searchExtent", "xMin: 1; yMin: 2; xMax: 3; yMax: 4"],
            ["LocatorFindParameters", "outSR", "wkid: 4326"],
            ["OnlineRouteTaskParameters", "outSpatialReference", "wkid: 4326"],
            ["IdentifyParameters", "mapExtent", "xMin: 1; yMin: 2; xMax: 3; yMax: 4"],
            ["GeodatabaseFeatureServiceTable", "spatialReference", "wkid: 4326"],
            ["PositionLayer", "trailSymbol", "width: 9"],
            ["PositionLayer", "trackPointSymbol", "width: 9"],
            ["UserCredentials", "oAuthClientInfo", "clientId: 'a'"],
            ["Map", "extent", "xMin: 1; yMin: 2; xMax: 3; yMax: 4"],
            ["Map", "fullExtent", "xMin: 1; yMin: 2; xMax: 3; yMax: 4"],
        ].map(([type, property, group]) => ({ tag: `${type} { ${property} { ${group} } }`, property, group }))
    }

    function test_groups(row) {
        const made = Qt.createQmlObject("import QtQuick 2.15; import Kartix.Velmora.Runtime 1.0; " + row.tag, test)
        for (const part of row.group.split("; ")) {
            const [name, value] = part.split(": ")
            const found = made[row.property][name]
            compare(String(found), String(value === "'red'" ? "#ff0000" : eval(value)), name)
        }
        made.destroy()
    }
}
