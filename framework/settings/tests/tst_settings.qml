import QtPositioning 5.15
import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    name: "Settings"

    FileFolder { id: folder; path: TestFiles.temporaryFolder() }

    Component {
        id: bound
        Settings {
            property int zoom: 3
            property string user: "nobody"
            property var view: ({ x: 0 })
            property var opacity: 1
            property var recent: ["first"]
        }
    }

    LogSpy { id: log }

    function test_declaredPropertiesAreKept() {
        const first = bound.createObject()
        compare(first.numberValue("zoom"), 3)
        verify(!first.contains("path"))
        first.zoom = 7
        first.user = ""
        first.view = { x: 5 }
        first.opacity = 0.5
        first.recent = []
        first.synchronize()
        compare(log.warnings.filter(text => /cannot be stored/.test(text)), []) // though no organisation has a name here
        const second = bound.createObject()
        compare([second.zoom, second.user, second.view, second.opacity, second.recent],
                [7, "", { x: 5 }, 0.5, []])

        first.setValue("zoom", "abc")
        compare(bound.createObject().zoom, 3)
        compare(first.value("zoom"), "abc")
    }

    function test_whatChangesInsideIsStoredWithTheNextChange() {
        const first = bound.createObject()
        first.recent = ["a"]
        first.recent.push("b")
        first.view.x = 8
        first.zoom++
        const second = bound.createObject()
        compare([second.recent, second.view], [["a", "b"], { x: 8 }])
        first.recent.push("c")
        first.synchronize()
        compare(bound.createObject().recent, ["a", "b", "c"])
    }

    Component {
        id: places
        Settings {
            property Point home
            property Point gate: Point { x: 1; y: 1 }
            property alias area: map.area
            property QtObject parts: QtObject { id: map; property Envelope area }
        }
    }

    function test_objectsComeBack() {
        ignoreWarning(/parts is stored, but will not come back/)
        const first = places.createObject()
        compare([first.home, first.gate.x], [null, 1])
        first.home = Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; Point { x: 5; y: 6 }", first)
        first.gate.x = 7
        first.area = Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; Envelope { xMin: 1; xMax: 2; yMin: 3; yMax: 4 }", first)
        const second = places.createObject()
        gc()
        compare([second.home.x, second.home.y, second.gate.x, second.area.yMax], [5, 6, 7, 4])
    }

    Component {
        id: harbour
        Settings {
            property variant home: QtPositioning.coordinate(1, 2)
            property var berths: []
            property int visits
        }
    }

    function test_coordinatesComeBack() {
        const first = harbour.createObject()
        first.home = QtPositioning.coordinate(53.5, 13.2)
        first.berths = [{ at: QtPositioning.coordinate(3, 4, 5) }]
        const stored = []
        first.valueChanged.connect(key => stored.push(key))
        first.visits++
        compare(stored, ["visits"])
        const second = harbour.createObject()
        compare(second.home, QtPositioning.coordinate(53.5, 13.2))
        compare(second.berths[0].at.distanceTo(QtPositioning.coordinate(3, 4)), 0)
    }

    function test_blankAndDefaultValuesAreMissing() {
        const settings = folder.settingsFile("")
        settings.setValue("kept", "false")
        for (const value of ["  ", null, undefined, 5]) {
            settings.setValue("key", "old")
            settings.setValue("key", value, 5)
            compare(settings.value("key", "default"), "default")
        }
        settings.setValue("", null)
        ignoreWarning("A setting without a key cannot be removed.")
        settings.remove(undefined)
        settings.setColorValue("color", Qt.rgba(1, 0, 0, 128 / 255))
        compare(settings.boolValue("kept", true), false)
        settings.synchronize()
        compare(folder.readTextFile("settings.ini"), "[General]\ncolor=#80ff0000\nkept=false\n")
    }
}
