import QtQuick 2.15
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// What the columns of map buttons share.
Column {
    id: column

    // Needs no binding if the buttons are declared inside the map.
    property Map map: null
    // Of a button, before the display's scale factor.
    property real size: 40
    property color color: "#4C4C4C"
    property color disabledColor: "#E5E6E7"
    property color hoveredColor: "#E1F0FB"
    property color pressedColor: "#90CDF2"
    property color backgroundColor: "#F7F8F8"
    property color focusBorderColor: "#AADBFA"
    property color borderColor: "#CBCBCB"
    readonly property Fader fader: Fader { target: column }

    spacing: 1

    Component.onCompleted: Controls.adoptParentMap(column)
}
