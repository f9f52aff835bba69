import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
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
        const second = bound.createObject()
        compare([second.zoom, second.user, second.view, second.opacity, second.recent],
                [7, "", { x: 5 }, 0.5, []])

        first.setValue("zoom", "abc")
        compare(bound.createObject().zoom, 3)
        compare(first.value("zoom"), "abc")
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
