import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// A map of the world that needs no network. Click two places to measure the way between them.
App {
    id: app
    width: 1000
    height: 640

    property alias map: map
    property alias measurement: measurement
    property string pointerText

    SpatialReference { id: degrees; wkid: 4326 }

    function describe(mapPoint) {
        const place = mapPoint.normalizeCentralMeridianOfGeometry().project(degrees)
        if (!place || !place.valid)
            return ""
        return "%1° %2   %3° %4".arg(Math.abs(place.y).toFixed(3)).arg(place.y < 0 ? "S" : "N")
                                .arg(Math.abs(place.x).toFixed(3)).arg(place.x < 0 ? "W" : "E")
    }

    Map {
        id: map
        anchors.fill: parent
        focus: true
        wrapAroundEnabled: true
        rotationByPinchingEnabled: true
        panToleranceEnabled: true
        vorlLogoVisible: false

        onStatusChanged: {
            if (status === Enums.MapStatusReady)
                zoomToResolution(39135.76, {x: 1.1e6, y: 3.2e6, spatialReference: {wkid: 102100}})
        }
        onMousePositionChanged: app.pointerText = app.describe(mouse.mapPoint)
        onMouseClicked: if (mouse.button === Qt.LeftButton) measurement.addEnd(mouse.mapPoint)

        KartixLocalTiledLayer {
            id: countries
            path: app.folder.filePath("world.tpk")
        }

        Measurement { id: measurement }
    }

    Column {
        anchors { top: parent.top; right: parent.right; margins: 12 }
        spacing: 6

        MapButton { text: "+"; hint: qsTr("Zoom in"); onClicked: map.zoom(0.5) }
        MapButton { text: "−"; hint: qsTr("Zoom out"); onClicked: map.zoom(2) }
        MapButton { text: "↺"; hint: qsTr("Turn left"); onClicked: map.mapRotation += 15 }
        MapButton { text: "↻"; hint: qsTr("Turn right"); onClicked: map.mapRotation -= 15 }
        MapButton {
            text: "↑"
            hint: qsTr("North up")
            rotation: -map.mapRotation
            onClicked: map.mapRotation = 0
        }
    }

    Pane {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        padding: 8
        background: Rectangle { color: "#e6ffffff" }

        GridLayout {
            anchors.fill: parent
            columns: app.width < 700 ? 1 : 3 // a phone shows them one below the other
            columnSpacing: 24
            rowSpacing: 2

            Label {
                Layout.fillWidth: true
                elide: Text.ElideRight
                textFormat: Text.PlainText
                text: countries.status === Enums.LayerStatusErrored ? countries.error
                    : measurement.ends.length === 2
                      ? qsTr("%1 km along the ellipsoid").arg(
                            (measurement.meters / 1000).toLocaleString(Qt.locale(), "f", 1))
                    : measurement.ends.length === 1 ? qsTr("Click a second place")
                                                    : qsTr("Click a place to measure from")
            }
            Label { text: app.pointerText }
            Label { text: qsTr("Made with Natural Earth"); opacity: 0.6 }
        }
    }
}
