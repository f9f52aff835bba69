import QtQuick 2.15
import QtQuick.Controls 2.15
import "colors.js" as Colors

// A square button with one of the pictures in icons/.
BaseButton {
    id: button

    property string symbol
    property string hint
    property real radius: 4
    property bool isMarked: false // whether something waits behind it
    readonly property bool isLit: highlighted || checked
    // A finger leaves the button hovered until it comes down elsewhere. Whoever has used it needs no hint.
    property bool isUsed: false

    implicitWidth: 44
    implicitHeight: width
    padding: 0
    focusPolicy: Qt.TabFocus
    icon { source: "icons/" + symbol + ".svg"; color: isLit ? "white" : "#4c4c4c" }
    Accessible.name: hint
    onClicked: isUsed = true
    onHoveredChanged: if (!hovered) isUsed = false

    Hint { // beside the button, as others lie above and below it
        objectName: "hint"
        x: button.mirrored ? button.width + 6 : -width - 6
        y: (button.height - height) / 2
        text: button.hint
        visible: button.hovered && !button.isUsed && text !== ""
        delay: 800
    }

    Rectangle {
        objectName: "mark"
        anchors { right: parent.right; top: parent.top; margins: 4 }
        width: 12
        height: 12
        radius: 6
        visible: button.isMarked
        color: "#d93025"
        border { color: "white"; width: 1.5 }
    }

    background: Rectangle {
        radius: button.radius
        color: button.isLit ? Colors.accent : button.down ? Colors.pressed : button.flat ? "transparent" : "white"
        border { color: "#cbcbcb"; width: button.isLit || button.flat ? 0 : 1 }
    }
}
