import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// A handler may do again what it has just heard of.
TestCase {
    id: test
    name: "RepeatedCalls"

    function test_eachSignalComesOnce_data() {
        return [
            ["BinaryData { data: 'a' }", "clear", ["dataChanged"]],
            ["ClassBreaksRenderer { ClassBreakInfo { maximum: 1 } }", "removeAll", ["classBreaksChanged"]],
            ["DKFeaturesAsFeature { Component.onCompleted: addFeature({ geometry: { x: 1, y: 1 } }) }", "clearFeatures", ["featuresChanged"]],
            ["Feature { attributes: ({ kind: 'well' }) }", "removeAttribute", ["attributesChanged"], "kind"],
            ["GeodatabaseSyncTask {}", "cancelJob", ["generateStatusChanged", "syncStatusChanged"], null],
            ["MultiPoint { json: ({ points: [[1, 1]] }) }", "removePoint", ["geometryChanged"], 0],
            ["Portal {}", "signOut", ["signedInChanged"]],
            ["UniqueValueRenderer { UniqueValueInfo { value: ['a'] } }", "removeAll", ["uniqueValuesChanged"]],
        ].map(([source, method, signals, ...values]) => ({ tag: source.split(" ")[0] + "." + method, source, method, signals, values }))
    }

    function test_eachSignalComesOnce(row) {
        const object = Qt.createQmlObject("import QtQml 2.15; import Kartix.Velmora 1.0; import Kartix.Velmora.Runtime 1.0; " + row.source, test)
        const told = []
        for (const signal of row.signals)
            object[signal].connect(() => {
                told.push(signal)
                if (told.length < 9)
                    object[row.method](...row.values)
            })
        object[row.method](...row.values)
        compare(told, row.signals)
        object.destroy()
    }
}
