import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Controls.impl 2.15
import Kartix.Velmora 1.0

// A square button with a text or a picture. Its size, colours and fader are those of `owner`.
AbstractButton {
    id: button

    property Item owner: parent
    property url picture
    // What a picture of one colour is drawn in. Others have their own.
    property color pictureColor: "transparent"
    property real pictureScale: 0.8
    property string hint

    implicitWidth: 40
    implicitHeight: 40
    width: owner.size * Velmora.displayScaleFactor
    height: width
    opacity: owner.fader.shade.opacity
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.name: hint || text
    ToolTip.text: hint
    ToolTip.visible: hovered && hint !== ""
    ToolTip.delay: 800

    onHoveredChanged: hovered ? owner.fader.stop() : owner.fader.start()
    onPressed: owner.fader.start()
    // Or the map, in which the button lies, would take them for its own.
    Keys.onReturnPressed: clicked()
    Keys.onEnterPressed: clicked()

    background: Rectangle {
        color: button.hovered ? button.owner.hoveredColor
             : button.pressed ? button.owner.pressedColor : button.owner.backgroundColor
        border.color: button.activeFocus ? button.owner.focusBorderColor : button.owner.borderColor
        border.width: button.activeFocus ? 2 : 1
        radius: 4
    }

    contentItem: Item {
        IconImage {
            anchors.centerIn: parent
            scale: Math.round(button.width * button.pictureScale) / Math.max(1, implicitWidth)
            source: button.picture
            color: button.pictureColor
        }
        Text {
            anchors.centerIn: parent
            text: button.text
            color: button.enabled ? button.owner.color : button.owner.disabledColor
            font { bold: true; pixelSize: Math.max(1, button.width * 0.75) }
        }
    }
}
