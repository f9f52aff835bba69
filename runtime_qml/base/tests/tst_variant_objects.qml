import QtQml 2.15
import QtQml.Models 2.15
import QtQuick 2.15
import QtQuick.Controls 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

// Points that nothing keeps but what Qt Quick has put into C++ variants.
Item {
    id: page
    width: 200; height: 100
    property int ended

    Component { id: spot; Point { Component.onDestruction: ++page.ended } }
    Component { id: row; Text { function place() { return modelData.place } } }
    Component { id: listView; ListView { height: 50; delegate: row } }
    Component { id: gridView; Item { property alias model: inner.model; property Item view: GridView { id: inner; height: 50; delegate: row } } }
    Component { id: delegateModel; ListView { id: list; property alias rows: parts.model; height: 50; model: DelegateModel { id: parts; delegate: row } } }
    Component { id: comboBox; ComboBox { textRole: "name"; valueRole: "place" } }
    Component { id: repeater; Repeater { delegate: row } }
    Component { id: instantiator; Instantiator { delegate: QtObject { function place() { return modelData.place } } } }

    function berths() {
        const rows = []
        for (let i = 0; i < 40; ++i)
            rows.push({ name: "A" + i, place: spot.createObject(null, { x: i }) })
        return rows
    }

    Item {
        id: harbour
        property var chosen
        property bool isNight
        states: State { when: harbour.isNight; PropertyChanges { target: harbour; chosen: null } }
    }

    // In functions of their own, as a function's temporary values are kept until it returns.
    property var held
    function hold() {
        held = listView.createObject(null)
        held.model = berths().concat({ place: held })
    }
    function steer() {
        held = boats.createObject(null)
        held.geometry = spot.createObject(null, { x: 9 })
    }
    Component { id: boats; Graphic { Behavior on geometry { PropertyAnimation { duration: 50 } } } }

    ClassBreakInfo { id: depth; symbol: SimpleMarkerSymbol { size: 7 } }
    ListModel { id: legend }
    function describe() {
        for (let i = 0; i < 40; ++i)
            legend.append({ symbol: depth.symbol })
    }

    Graphic { id: boat; Behavior on geometry { PropertyAnimation { duration: 50 } } }

    TestCase {
        name: "VariantObjects"
        when: windowShown

        function lastOf(view) {
            view.positionViewAtEnd()
            view.forceLayout()
            return view.itemAtIndex(39).place()
        }

        function test_viewsKeepWhatIsInTheirLists_data() {
            return [{ tag: "ListView", type: listView, model: "model", last: lastOf },
                    { tag: "GridView beside the items", type: gridView, model: "model", last: item => lastOf(item.view) },
                    { tag: "DelegateModel", type: delegateModel, model: "rows", last: lastOf },
                    { tag: "ComboBox", type: comboBox, model: "model", last: box => { box.currentIndex = 39; return box.currentValue } },
                    { tag: "Repeater", type: repeater, model: "model", last: views => views.itemAt(39).place() },
                    { tag: "Instantiator", type: instantiator, model: "model", last: parts => parts.objectAt(39).place() }]
        }

        function test_viewsKeepWhatIsInTheirLists({ type, model, last }) {
            const view = type.createObject(page)
            view[model] = berths()
            page.ended = 0
            collect()
            compare(page.ended, 0)
            compare(last(view).x, 39)
            view[model] = null
            wait(0)
            gc()
            tryCompare(page, "ended", 40)
            view.destroy()
        }

        function collect() {
            for (let round = 0; round < 3; ++round) {
                gc()
                wait(0)
            }
        }

        function test_whatOnlyAScriptHoldsKeepsItsOwn() {
            page.ended = 0
            page.hold()
            collect()
            compare(page.ended, 0)
            page.held = null
            collect()
            compare(page.ended, 40) // though the list names its view
            page.steer()
            gc()
            tryVerify(() => page.held.geometry && page.held.geometry.x === 9)
        }

        // Its rows are hidden from the collector, so the parts in them are kept by their owner.
        function test_aListModelGoesOnShowingParts() {
            page.describe()
            collect()
            for (let i = 0; i < legend.count; ++i)
                compare(legend.get(i).symbol.size, 7)
        }

        function test_propertiesGetWhatWasMeantForThem() {
            harbour.chosen = spot.createObject(null, { x: 7 })
            harbour.isNight = true
            boat.geometry = spot.createObject(null, { x: 8 })
            gc()
            wait(0)
            gc()
            harbour.isNight = false
            compare(harbour.chosen.x, 7)
            tryVerify(() => boat.geometry && boat.geometry.x === 8)
        }
    }
}
