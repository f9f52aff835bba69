import QtQuick 2.3
import QtGraphicalEffects 1.0

// A picture as a button. A glow around its shape shows its state. Keys don't press it, and a `Pane` doesn't
// know its size, since it has no implicit one: there, take Qt's `ToolButton` with the picture as its `icon`.
Rectangle {
    id: button

    // The address of the picture.
    property alias source: buttonImage.source
    // The Image that shows the picture.
    property alias image: buttonImage
    // The Glow around the picture.
    property alias glow: buttonGlow
    // Gives the picture a glow in `checkedColor`. A click does not change it.
    property bool checked: false
    // The colour of the glow while `checked` is true.
    property color checkedColor: "#00b2ff"
    // The colour of the glow while the button is pressed.
    property color pressedColor: "lightgrey"
    // The colour of the glow while the mouse is over the button.
    property color hoverColor: "grey"
    // The colour of the glow at all other times; at first there is none.
    property color glowColor: "transparent"
    // False ends the glow and the signals. The button still keeps clicks from what lies below it.
    property bool enabled: true

    // Also comes before `doubleClicked`.
    signal clicked()
    // The second click came quickly after the first.
    signal doubleClicked()
    // The button is held down for a while. `clicked` does not follow.
    signal pressAndHold()

    width: 32
    height: 32
    color: "transparent"

    Glow {
        id: buttonGlow
        anchors.fill: parent
        source: buttonImage
        radius: 12
        samples: 16
        spread: 0.75
        color: mouseArea.pressed ? button.pressedColor
             : mouseArea.containsMouse ? button.hoverColor
             : button.checked ? button.checkedColor : button.glowColor
        visible: button.enabled && color.a > 0
    }

    Image {
        id: buttonImage
        anchors.fill: parent
        fillMode: Image.PreserveAspectFit
        mipmap: true
    }

    MouseArea {
        id: mouseArea
        anchors.fill: parent
        hoverEnabled: true
        cursorShape: button.enabled && containsMouse ? Qt.PointingHandCursor : Qt.ArrowCursor
        onClicked: if (button.enabled) button.clicked()
        onDoubleClicked: if (button.enabled) button.doubleClicked()
        onPressAndHold: if (button.enabled) button.pressAndHold()
    }
}
