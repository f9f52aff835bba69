import QtQuick 2.3
import QtQuick.Controls 1.2
import QtQuick.Controls.Styles 1.2
import Kartix.Velmora 1.0

// Orange when it is the default button, else grey.
Button {
    style: ButtonStyle {
        readonly property color accent: control.isDefault ? "#e36b00" : "darkgray"

        padding { left: 10 * Velmora.displayScaleFactor; right: 10 * Velmora.displayScaleFactor }

        label: Text {
            text: control.text
            font { pointSize: 14; capitalization: Font.AllUppercase }
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            color: !control.enabled ? "gray" : control.isDefault ? "white" : "dimgray"
        }

        background: Rectangle {
            radius: 4
            color: control.hovered || control.pressed ? accent : control.isDefault ? "#e98d32" : "lightgray"
            border { color: control.activeFocus ? accent : "transparent"; width: control.activeFocus ? 2 : 1 }
        }
    }
}
