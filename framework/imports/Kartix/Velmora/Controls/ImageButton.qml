import QtQuick 2.3
import QtGraphicalEffects 1.0

// A picture as a button. A glow around its shape shows its state.
Rectangle {
    id: button

    property alias source: buttonImage.source
    property alias image: buttonImage
    property alias glow: buttonGlow
    property bool checked: false // a click does not change it
    property color checkedColor: "#00b2ff"
    property color pressedColor: "lightgrey"
    property color hoverColor: "grey"
    property color glowColor: "transparent"
    property bool enabled: true // unlike an item's own, leaves the button in the way of clicks

    signal clicked()
    signal doubleClicked()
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
