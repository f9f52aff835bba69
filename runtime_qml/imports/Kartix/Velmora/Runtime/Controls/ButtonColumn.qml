import QtQuick 2.15
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// What the columns of map buttons share.
Column {
    id: column

    // Needs no binding if the buttons are declared inside the map.
    property Map map: null
    // The width and the height of a button, before the display's scale factor.
    property real size: 40
    // That of the signs on the buttons.
    property color color: "#4C4C4C"
    // That of the sign on a button that is disabled.
    property color disabledColor: "#E5E6E7"
    // That of the button below the mouse.
    property color hoveredColor: "#E1F0FB"
    // That of a button while it is pressed.
    property color pressedColor: "#90CDF2"
    // That of the other buttons.
    property color backgroundColor: "#F7F8F8"
    // That of the border around the button that has the focus.
    property color focusBorderColor: "#AADBFA"
    // That of the border around the other buttons.
    property color borderColor: "#CBCBCB"
    // Dims the buttons while nobody uses them. To keep them as they are, set its `enabled` to
    // false.
    readonly property Fader fader: Fader {
        // A factor of its own: the column's opacity is the app's.
        readonly property QtObject shade: QtObject { property real opacity: 1 }
        target: shade
    }

    spacing: 1

    Component.onCompleted: Controls.adoptParentMap(column)
}
