import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// An arrow that points to true north at the centre of a map. A double click turns the map north up.
// On a map whose spatial reference does not say where on Earth it lies there is nothing to point to,
// and no arrow.
Item {
    id: arrow

    // The Image that shows the arrow. Another `source` gives it another look.
    property alias image: image
    // Needs no binding if the arrow is declared inside the map.
    property Map map: null
    // The width and the height, before the display's scale factor.
    property real size: 40
    // Whether a double click turns the map north up.
    property bool resetOnDoubleClick: true
    // Dims the arrow while nobody uses it. To keep it as it is, set its `enabled` to false.
    property alias fader: fader

    // The arrow was clicked. Also comes with a double click.
    signal clicked()
    // The map has been turned already, if `resetOnDoubleClick` is on.
    signal doubleClicked()

    implicitWidth: 40
    implicitHeight: 40
    width: size * Velmora.displayScaleFactor
    height: width

    Component.onCompleted: Controls.adoptParentMap(arrow)

    ShownView { id: view; map: arrow.map }

    QtObject {
        id: grid

        readonly property LinearUnit meter: LinearUnit {}
        readonly property bool isOnEarth: !arrow.map || !arrow.map.spatialReference
                                          || arrow.map.spatialReference.coordinateSystemType !== Enums.SpatialReferenceTypeLocal
        readonly property real north: arrow.map && view.center ? Controls.directionOfNorth(arrow.map.extent, meter) : 0
    }

    // What is dimmed: the opacity of the arrow itself, and of its image, is the app's.
    Item {
        anchors.fill: parent
        visible: grid.isOnEarth

        Fader { id: fader; minumumOpacity: 0.25 }

        Image {
            id: image
            anchors.fill: parent
            source: "images/NorthArrow.png"
            fillMode: Image.PreserveAspectFit
            mipmap: true
            rotation: arrow.map ? grid.north - arrow.map.mapRotation : 0
            onRotationChanged: fader.start()
        }
    }

    MouseArea {
        anchors.fill: parent
        enabled: grid.isOnEarth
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
                Velmora._assign(arrow.map, "mapRotation", grid.north)
            arrow.doubleClicked()
        }
    }
}
