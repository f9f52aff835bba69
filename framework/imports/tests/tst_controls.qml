import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0

Rectangle {
    id: root
    width: 200
    height: 200

    CalloutRectangle { id: callout; x: 60; y: 60; width: 80; height: 80; color: "red"; tailWidth: 15 }
    Column { id: column; CalloutRectangle { width: 5; height: 5; opacity: 0 } }
    ImageButton { id: button; checked: true }
    Item { id: faded; opacity: 0.9; Fader { id: fader; enabled: false; timeoutDuration: 10; animationDuration: 10 } }
    SignalSpy { id: clicks; target: button; signalName: "clicked" }

    TestCase {
        name: "Controls"
        when: windowShown

        function test_theTailFollowsTheOrigin_data() { return [{tag: "upright", turn: 0}, {tag: "turned", turn: 90}] }

        function test_theTailFollowsTheOrigin(row) {
            callout.rotation = row.turn
            for (const [x, y] of [[100, 0], [100, 200], [0, 100], [200, 100]]) {
                callout.originX = x
                callout.originY = y
                const between = (far) => 100 + (far - 100) * 0.6
                tryVerify(() => Qt.colorEqual(grabImage(root).pixel(between(x), between(y)), "red"))
                verify(!Qt.colorEqual(grabImage(root).pixel(between(200 - x), between(200 - y)), "red"))
            }
        }

        function test_theShadowGoesWithTheBox() {
            compare(column.height, 5)
            callout.opacity = 0
            tryVerify(() => Qt.colorEqual(grabImage(root).pixel(100, 100), "white"))
            callout.opacity = 1
        }

        function test_button() {
            mouseMove(button)
            mouseClick(button)
            compare(button.glow.color, button.hoverColor)
            mouseMove(root, 199, 199)
            compare(button.glow.color, button.checkedColor)
            button.enabled = false
            mouseClick(button)
            compare([clicks.count, button.glow.visible], [1, false])
        }

        function test_fader() {
            compare(faded.opacity, 0.9)
            fader.enabled = true
            tryCompare(faded, "opacity", 0.35)
            fader.enabled = false
            compare(faded.opacity, 1)
        }
    }
}
