import QtQuick 2.15

// A white surface that lies above the map, and keeps clicks and the wheel from it.
Rectangle {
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
