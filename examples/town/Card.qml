import QtQuick 2.15
import QtQuick.Window 2.15

// A white surface that lies above the map, and keeps clicks and the wheel from it.
Rectangle {
    id: card

    // What has the keyboard's focus, if that is in here.
    readonly property Item focused: {
        let item = Window.activeFocusItem
        while (item && item !== card)
            item = item.parent
        return item ? Window.activeFocusItem : null
    }

    radius: 10
    border.color: "#30000000"

    Rectangle {
        z: -1
        anchors { fill: parent; margins: -1; topMargin: 1; bottomMargin: -3 }
        radius: parent.radius + 1
        color: "#18000000"
    }

    MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons; onWheel: wheel.accepted = true }
    LayoutMirroring.enabled: Qt.locale().textDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true
}
