import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors

// A place that was found, and the way there.
Sheet {
    id: sheet

    property TownMap map
    property Router router
    // Whether the directions lead here. Those to another place go on meanwhile.
    readonly property bool isDestination: !!place && place === router.destination
    readonly property var steps: isDestination ? router.steps : []
    readonly property bool isLeft: isDestination && router.isLeft
    property string lack // why it may be the wrong place
    readonly property string gap: router.gap > 100 ? qsTr("The way by car ends %1 from the goal.").arg(lengthText(router.gap)) : ""
    readonly property string arrival: gap || qsTr("You have arrived") // what one hears at the end of the way
    // Why the directions cannot follow, if they cannot.
    readonly property string positionLack: map.hasPosition ? map.positionDoubt
        : map.positionDisplay.positionSource.active
        ? qsTr("Directions need your position, which is not known yet.")
        : qsTr("Directions need your position, which is switched off. Tap the circle on the map.")

    signal observationWanted()

    function show(name, point, reason = "") {
        const goal = router.destination
        showTop()
        title = name
        lack = reason
        place = goal && name === router.destinationName && point.distance(goal) < 1 ? goal : point
        showDue()
    }

    // Brings the next step into sight, whichever one has looked at before.
    function showDue() {
        watched = rows.itemAt(router.done + 1)
        showWatched()
    }

    // What remains of the way, in the steps' "length" or "minutes".
    function remaining(unit) {
        const shareOf = ({ start, length }) => Math.max(0, Math.min(1, (start + length - router.driven) / length))
        return steps.filter(step => step.length > 0).reduce((sum, step) => sum + step[unit] * shareOf(step), 0)
    }

    function findWay() {
        router.find(map.positionDisplay.mapPoint, place, title, map.course)
    }

    // Of two turns, the icon shows the one that comes next.
    function iconOf(kind, isBegun) {
        const names = kind.match(/Left|Right|UTurn|Roundabout|Stop|Depart/g) || []
        const icons = { Left: "left", Right: "right", UTurn: "back", Roundabout: "roundabout", Stop: "place", Depart: "place" }
        return `icons/${icons[names[isBegun ? names.length - 1 : 0]] || "straight"}.svg`
    }

    // Without the position, the distances stand still.
    doubt: steps.length > 0 && !router.hasArrived && positionLack ||
           (isLeft ? qsTr("You are off the route") : steps.length > 0 && gap || lack)
    remedy: isLeft && !router.isBusy && map.hasPosition ? qsTr("New route") : ""
    onRemedied: findWay()
    onVisibleChanged: if (visible) showDue()
    leads: true

    Connections { // whoever has looked at other steps goes on with the next one when the map goes on, too
        target: sheet.map.positionDisplay
        function onModeChanged() {
            if (target.mode !== Enums.AutoPanModeOff)
                sheet.showDue()
        }
    }

    Note {
        readonly property string coordinates: sheet.place ? sheet.place.toDecimalDegrees(5) : ""

        text: coordinates === sheet.title ? "" : coordinates
        opacity: 0.6
    }

    Note {
        visible: text !== "" && sheet.steps.length === 0
        text: sheet.positionLack
    }
    buttons: RowLayout {
        TextButton {
            objectName: "route"
            visible: sheet.steps.length === 0 || sheet.router.hasGoneOn
            enabled: !sheet.router.isBusy && sheet.map.hasPosition
            highlighted: true
            text: sheet.steps.length === 0 ? qsTr("Directions") : qsTr("New route")
            onClicked: sheet.findWay()
        }
        TextButton {
            objectName: "observeHere"
            visible: !sheet.isDestination
            text: qsTr("Observation here")
            onClicked: sheet.observationWanted()
        }
        Note {
            objectName: "remaining"
            visible: sheet.steps.length > 0
            text: sheet.isLeft || sheet.router.hasGoneOn ? "" : sheet.router.hasArrived ? sheet.gap ? "" : sheet.arrival
                : qsTr("%1 min by car · %2").arg(sheet.numberText(Math.ceil(sheet.remaining("minutes")), 0))
                                            .arg(sheet.lengthText(sheet.remaining("length")))
            color: Colors.accent
            font { pointSize: 1.33 * Qt.application.font.pointSize; weight: Font.DemiBold }
        }
        TextButton { objectName: "endRoute"; visible: sheet.isDestination; text: qsTr("End"); onClicked: sheet.router.end() }
    }

    Repeater {
        id: rows
        model: sheet.steps

        BaseButton {
            id: button

            readonly property bool isNext: index === sheet.router.done + 1 && !sheet.isLeft
            readonly property bool isBehind: index <= sheet.router.done
            // Whether one has begun to do what it says. Until then, one may wait close to its place.
            readonly property bool isBegun: isNext && sheet.router.driven > modelData.start + 10
            readonly property real before: isNext ? (isBegun ? modelData.end : modelData.start) - sheet.router.driven
                                                  : modelData.before // metres

            objectName: "step"
            onIsNextChanged: if (isNext) sheet.watched = button
            Layout.fillWidth: true
            padding: 4
            opacity: isBehind ? 0.5 : 1
            background: Rectangle { radius: 4; color: button.down ? Colors.pressed : button.isNext ? Colors.chosen : "white" }
            contentItem: RowLayout {
                spacing: 12

                Image { source: sheet.iconOf(modelData.kind, button.isBegun); sourceSize.width: 24; opacity: 0.7 }
                Note { objectName: "direction"; text: modelData.text }
                Label {
                    objectName: "before"
                    text: button.isBehind ? "✓" : button.before >= 5 ? sheet.lengthText(button.before) : ""
                    opacity: 0.6
                }
            }
            onClicked: sheet.map.fit(modelData.place.queryEnvelope())
        }
    }
}
