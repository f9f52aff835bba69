import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0

// A place that was found, and the way there.
Sheet {
    id: sheet

    property TownMap map
    property Router router
    property Point place
    // Whether the directions lead here. Those to another place go on meanwhile.
    readonly property bool isDestination: !!place && place === router.destination
    // Kept here, since a view does not keep the objects in an array.
    readonly property var steps: isDestination ? router.steps() : []

    function show(name, point) {
        const goal = router.destination
        title = name
        place = goal && name === router.destinationName && point.distance(goal) < 1 ? goal : point
    }

    function numberText(number, places) {
        return number.toLocaleString(Qt.locale(), "f", places)
    }

    function lengthText(meters) {
        const text = meters < 1000 ? qsTr("%1 m").arg(numberText(Math.round(meters / 10) * 10, 0))
                                   : qsTr("%1 km").arg(numberText(meters / 1000, 1))
        return text.replace(" ", "\u00a0") // so that it stays on one line
    }

    function iconOf(kind) {
        const match = /Left|Right|UTurn|Roundabout|Stop|Depart/.exec(kind)
        const icons = { Left: "left", Right: "right", UTurn: "back", Roundabout: "roundabout", Stop: "place", Depart: "place" }
        return `icons/${match ? icons[match[0]] : "straight"}.svg`
    }

    Note { text: sheet.place ? sheet.place.toDecimalDegrees(5) : ""; opacity: 0.6 }

    Note {
        visible: text !== "" && sheet.steps.length === 0
        text: sheet.map.hasPosition ? sheet.map.positionDoubt
            : sheet.map.positionDisplay.positionSource.active
            ? qsTr("Directions begin at your position, which is not known yet.")
            : qsTr("Directions begin at your position, which is switched off. Tap the circle on the map.")
    }
    RowLayout {
        readonly property Route route: sheet.router.route

        TextButton {
            objectName: "route"
            visible: sheet.steps.length === 0
            enabled: !sheet.router.isBusy && sheet.map.hasPosition
            highlighted: true
            text: qsTr("Directions")
            onClicked: sheet.router.find(sheet.map.positionDisplay.mapPoint, sheet.place, sheet.title)
        }
        Note {
            visible: sheet.steps.length > 0
            text: parent.route ? qsTr("%1 min by car · %2").arg(sheet.numberText(Math.ceil(parent.route.totalMinutes), 0))
                                                           .arg(sheet.lengthText(parent.route.totalKilometers * 1000)) : ""
            color: "#1a73e8"
            font { pixelSize: 16; weight: Font.DemiBold }
        }
        TextButton { objectName: "endRoute"; visible: sheet.isDestination; text: qsTr("End"); onClicked: sheet.router.end() }
    }

    Repeater {
        model: sheet.steps

        BaseButton {
            Layout.fillWidth: true
            padding: 4
            background: Rectangle { radius: 4; color: parent.down ? "#e1f0fb" : "white" }
            contentItem: RowLayout {
                spacing: 12

                Image { source: sheet.iconOf(modelData.kind); sourceSize.width: 24; opacity: 0.7 }
                Note { objectName: "direction"; text: modelData.text }
                Label { text: modelData.length >= 5 ? sheet.lengthText(modelData.length) : ""; opacity: 0.6 }
            }
            onClicked: sheet.map.fit(modelData.place.queryEnvelope())
        }
    }
}
