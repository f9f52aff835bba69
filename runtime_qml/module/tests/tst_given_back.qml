import QtQuick 2.15
import QtQml 2.15
import QtPositioning 5.15
import QtSensors 5.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// A State, or a Binding that restores, writes back the object that it has read. It keeps no hold of
// that meanwhile.
TestCase {
    id: test
    name: "GivenBack"

    Component { id: accounts; UserCredentials { userName: objectName } }
    Component { id: compasses; Compass {} }
    Component { id: featureSets; FeatureSet {} }
    Component { id: geodatabases; Geodatabase {} }
    Component { id: portals; Portal {} }
    Component { id: renderers; SimpleRenderer { symbol: SimpleFillSymbol {} } }
    Component { id: routeTasks; LocalRouteTask {} }
    Component { id: sources; PositionSource {} }
    Component { id: tables; GeodatabaseFeatureTable { geodatabase: Geodatabase { path: TestFiles.townGeodatabase() } } }
    Component { id: swaps; Binding { when: false; restoreMode: Binding.RestoreBindingOrValue } }

    function test_whatAScriptHasMade_data() {
        return [
            ["FeatureLayer", "credentials", accounts],
            ["GeodatabaseFeatureServiceTable", "credentials", accounts],
            ["GeodatabaseSyncTask", "credentials", accounts],
            ["KartixFeatureLayer", "credentials", accounts],
            ["Portal", "credentials", accounts],
            ["QueryTask", "credentials", accounts],
            ["FeatureLayer", "featureTable", tables],
            ["FeatureLayer", "renderer", renderers],
            ["GraphicsLayer", "renderer", renderers],
            ["GeodatabaseFeatureTable", "geodatabase", geodatabases],
            ["ItemPackage", "portal", portals],
            ["KartixFeatureLayer", "featureCollection", featureSets],
            ["LocalRouteTaskParameters", "task", routeTasks],
            ["Map", "compass", compasses, map => map.positionDisplay],
            ["Map", "positionSource", sources, map => map.positionDisplay],
            ["PositionLayer", "positionSource", sources],
            ["Relationship", "jsonGeodatabase", geodatabases],
        ].map(([type, property, values, part]) => ({ tag: type + "." + property, type, property, values, part }))
    }

    function test_whatAScriptHasMade(row) {
        const made = Qt.createQmlObject("import Kartix.Velmora 1.0; import Kartix.Velmora.Runtime 1.0; " + row.type + " {}", test)
        const target = row.part ? row.part(made) : made
        const name = () => target[row.property].userName || target[row.property].objectName
        target[row.property] = row.values.createObject(null, { objectName: "first" })
        const swap = createTemporaryObject(swaps, test, { target, property: row.property })
        swap.value = row.values.createObject(null, { objectName: "second" })
        for (let i = 0; i < 3; ++i) {
            for (const isSwapped of [true, false]) {
                swap.when = isSwapped
                gc()
                wait(0)
                compare(name(), isSwapped ? "second" : "first")
            }
        }
        made.destroy()
    }
}
