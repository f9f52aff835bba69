import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

Rectangle {
    id: root
    width: 40
    height: 40

    App { width: 20; height: 20; fillColor: "red" }
    ImageObject { id: picture }

    TestCase {
        name: "Velmora"
        when: windowShown

        function test_types() {
            const cases = [[null, "null"], [true, "bool"], [0.5, "double"], [[], "array"], [{}, "object"], [/a/, "regexp"],
                           [new Date(), "date"], [root.color, "color"], [root.children, "list"], [root, "Rectangle"]]
            for (const [value, name] of cases)
                compare(Velmora.typeOf(value, true), name)
            verify(Velmora.instanceOf(root, "QQuickItem"))
            verify(!Velmora.instanceOf(root, "Item"))
        }

        function test_placesAndServices() {
            compare(Velmora.userHomeFolder.path, TestFiles.homeFolder())
            compare(Velmora.fileInfo(Velmora.resolvedPathUrl("~/a")).filePath, TestFiles.homeFolder() + "/a")
            const here = Velmora.fileFolder(Qt.resolvedUrl("."))
            compare([here.exists, here.fileExists(Qt.resolvedUrl("tst_singleton.qml"))], [true, true])
            compare(Velmora.standardPaths.writableFolder(StandardPaths.HomeLocation).path, TestFiles.homeFolder())
            compare(Velmora.environment.setValue("SURVEYOR", 5), undefined)
            compare(Velmora.environment.setValue("SURVEYOR", null), "5")
            verify(!Velmora.environment.isSet("SURVEYOR"))
            verify(Velmora.xmlToJson("<a><b/></a>").b === null)
            verify(/^[0-9a-f]{32}$/.test(Velmora.createId()))
            compare(Velmora.binaryData("é").size, 2)
            const automatic = Velmora.displayScaleFactor
            Velmora.displayScaleFactor = 7
            Velmora.displayScaleFactor = -1
            compare(Velmora.displayScaleFactor, automatic)
        }

        function test_grabsTheWindow() {
            verify(Velmora.grabWindowToFile("~/window.png", Qt.rect(15, 15, 10, 10)))
            verify(picture.load("~/window.png"))
            compare([picture.pixel(0, 0), picture.pixel(9, 9)], [Qt.rgba(1, 0, 0, 1), Qt.rgba(1, 1, 1, 1)])
        }
    }
}
