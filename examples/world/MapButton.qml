import QtQuick 2.15
import QtQuick.Controls 2.15

// A round button above the map.
RoundButton {
    property string hint
    width: 44
    height: 44
    font.pixelSize: 20
    focusPolicy: Qt.NoFocus
    palette.button: "white"
    Accessible.name: hint
    ToolTip.text: hint
    ToolTip.visible: hovered
    ToolTip.delay: 600
}
