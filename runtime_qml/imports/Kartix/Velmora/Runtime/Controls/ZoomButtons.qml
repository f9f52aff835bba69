import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// Buttons that zoom a map in, out and home, and that go through the modes of its position display.
// `buttons` is the sum of those that show: `buttonZoomIn`, `buttonZoomOut`, `buttonHome` and
// `buttonPosition`. The last one shows only while the map has a position source that works. A map that
// follows the position goes on with that when it is zoomed in or out.
ButtonColumn {
    id: column

    // By how much a press changes the scale.
    property real zoomRatio: 2
    // Where the home button leads. Without one, to the map's full extent.
    property Envelope homeExtent
    readonly property int buttonZoomIn: 0x01
    readonly property int buttonZoomOut: 0x02
    readonly property int buttonHome: 0x04
    readonly property int buttonPosition: 0x08
    // All at first.
    property int buttons: buttonZoomIn + buttonZoomOut + buttonHome + buttonPosition

    MapPosition { id: position; map: column.map }

    MapButton {
        objectName: "zoomIn"
        visible: !!column.map && (column.buttons & column.buttonZoomIn) !== 0
        text: "+"
        onClicked: position.zoomBy(1 / column.zoomRatio)
    }

    MapButton {
        objectName: "home"
        visible: !!column.map && (column.buttons & column.buttonHome) !== 0
        picture: "images/home.png"
        pictureColor: column.color
        onClicked: {
            position.setMode(Enums.AutoPanModeOff)
            column.map.zoomTo(column.homeExtent || column.map.fullExtent)
        }
    }

    MapButton {
        objectName: "zoomOut"
        visible: !!column.map && (column.buttons & column.buttonZoomOut) !== 0
        text: "-"
        onClicked: position.zoomBy(column.zoomRatio)
    }

    MapButton {
        objectName: "position"
        visible: (column.buttons & column.buttonPosition) !== 0 && position.works
        picture: position.icon
        pictureColor: position.active ? "transparent" : column.color
        onClicked: {
            const lastMode = position.hasCompass ? Enums.AutoPanModeCompass : Enums.AutoPanModeNavigation
            if (!position.active) {
                position.show(Enums.AutoPanModeDefault)
            } else if (position.mode < lastMode) {
                position.show(position.mode + 1)
            } else {
                position.setMode(Enums.AutoPanModeOff)
                position.setActive(false)
            }
        }
        onPressAndHold: position.setActive(false)
    }
}
