import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// An arrow that points to true north at the centre of a map. A double click turns the map north up.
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

    QtObject {
        id: grid

        readonly property LinearUnit meter: LinearUnit {}
        // The resolution is read for its signal, which tells of every change of the view.
        readonly property real north: arrow.map && arrow.map.resolution > 0 ? directionOfNorth() : 0

        // The map's grid need not point there: degrees clockwise from its y axis.
        function directionOfNorth() {
            const reference = arrow.map.spatialReference
            const isStraight = !reference || reference.isAnyWebMercator
                               || reference.coordinateSystemType !== Enums.SpatialReferenceTypeProjected
            const center = isStraight ? null : arrow.map.extent.center
            const further = center ? center.geodesicMove(100, 0, meter) : null
            const angle = further ? Math.atan2(further.x - center.x, further.y - center.y) * 180 / Math.PI : 0
            return Number((angle || 0).toFixed(4))
        }
    }

    // What is dimmed: the opacity of the arrow itself, and of its image, is the app's.
    Item {
        anchors.fill: parent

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
                arrow.map.mapRotation = grid.north
            arrow.doubleClicked()
        }
    }
}
