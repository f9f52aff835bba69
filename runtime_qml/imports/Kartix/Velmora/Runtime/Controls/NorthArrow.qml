import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// An arrow that points to the north of a map. A double click turns the map north up.
Item {
    id: arrow

    property alias image: image
    // Needs no binding if the arrow is declared inside the map.
    property Map map: null
    // Before the display's scale factor.
    property real size: 40
    property bool resetOnDoubleClick: true
    property alias fader: fader

    signal clicked()
    signal doubleClicked()

    implicitWidth: 40
    implicitHeight: 40
    width: size * Velmora.displayScaleFactor
    height: width

    Component.onCompleted: Controls.adoptParentMap(arrow)

    Fader { id: fader; minumumOpacity: 0.25 }

    Image {
        id: image
        anchors.fill: parent
        source: "images/NorthArrow.png"
        fillMode: Image.PreserveAspectFit
        mipmap: true
        rotation: arrow.map ? -arrow.map.mapRotation : 0
        onRotationChanged: fader.start()
    }

    MouseArea {
        anchors.fill: parent
        hoverEnabled: true
        onEntered: fader.stop()
        onExited: fader.start()
        onClicked: {
            fader.start()
            arrow.clicked()
        }
        onDoubleClicked: {
            fader.start()
            if (arrow.map && arrow.resetOnDoubleClick)
                arrow.map.mapRotation = 0
            arrow.doubleClicked()
        }
    }
}
