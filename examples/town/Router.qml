import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Finds the way by car between two points, with directions in the app's language.
LocalRouteTask {
    id: task

    // The result owns the route's graphics.
    property RoutingResult result
    property Route route
    // Where the way leads. This stays until one ends it or finds the way to another place, and outlives the app.
    property Point destination
    property string destinationName
    property Settings settings
    property var wanted: null // { from, place, name }, while the way is searched for
    // Whether one has left the way before its end. It begins at a road, which may be some way off, so what counts is
    // how close to it one has been.
    property bool isLeft: false
    property bool hasArrived: false
    property real closest: Infinity
    readonly property bool isBusy: solveStatus === Enums.SolveStatusInProgress
    readonly property DKFeaturesAsFeature stops: DKFeaturesAsFeature {}
    readonly property LocalRouteTaskParameters parameters: LocalRouteTaskParameters {
        task: task
        returnDirections: true
        directionsLanguage: qsTr("en") // that of the app's texts, as the stops have names from there
        directionsLengthUnit: Enums.DirectionsLengthUnitMeters
    }
    readonly property Component points: Component { Point {} }

    // The way to another place, or a new one to the same.
    signal found(bool isAnew)
    signal failed()

    // The directions' texts, each with the stretch of road that follows it. What one passes on such a stretch, such as a
    // roundabout on the same street, has a text of its own. `start` counts the metres from the start of the way, and
    // `before` those from the last text's place.
    function steps() {
        let start = 0
        const all = Array.from(route ? route.routingDirections : []).reduce((all, step) => {
            const { text, length, time, geometry, maneuverString } = step
            const events = Array.from(step.directionsEvents, event => (
                { text: event.directionsStrings[0].value, start: start + length * shareBefore(event.geometry, geometry),
                  length: 0, minutes: 0, place: event.geometry, kind: "" }))
            const own = { text, start, length, minutes: time, place: geometry, kind: maneuverString }
            start += length
            return all.concat(own, events)
        }, [])
        return all.map((step, index) => Object.assign({ before: step.start - all[Math.max(0, index - 1)].start }, step))
    }

    // The share of the line that one has behind oneself at the place on it that is nearest to the point.
    function shareBefore(point, line) {
        const { coordinate, vertexIndex } = line.nearestCoordinate(point, false)
        const lengthOf = (from, to) => Math.hypot(to.x - from.x, to.y - from.y)
        let length = lengthOf(line.qpoint(vertexIndex), coordinate)
        for (let index = 0; index < vertexIndex; ++index)
            length += lengthOf(line.qpoint(index), line.qpoint(index + 1))
        return length > 0 ? Math.min(1, length / line.calculateLength2D()) : 0
    }

    // The directions call the place by its name without the town, but coordinates are kept whole.
    function find(from, place, name) {
        const first = name.split(",")[0]
        wanted = { from, place, name }
        stops.setFeatures([{ geometry: from.json, attributes: { Name: qsTr("your position") } },
                           { geometry: place.json, attributes: { Name: isNaN(first) ? first : name } }])
        parameters.stops = stops
        parameters.outSpatialReference = place.spatialReference
        solve(parameters)
    }

    function follow(here) {
        if (!route)
            return
        const way = route.route.geometry
        const place = here.project(destination.spatialReference)
        const distance = way.distance(place)
        closest = Math.min(closest, distance)
        hasArrived = hasArrived || way.point(way.pointCount - 1).distance(place) < 50
        isLeft = !hasArrived && distance > closest + 100
    }

    function end() {
        route = destination = null
        isLeft = false
        settings.remove("destination")
    }

    network: "Roads"

    Component.onCompleted: {
        const { place, name } = JSON.parse(settings.value("destination", "{}"))
        destinationName = name || ""
        destination = place ? points.createObject(null, { json: place }) : null
    }

    onSolveStatusChanged: {
        if (solveStatus === Enums.SolveStatusCompleted) {
            const isAnew = !!route && wanted.place === destination
            result = solveResult
            route = result.routes[0]
            destinationName = wanted.name
            destination = wanted.place
            settings.setValue("destination", JSON.stringify({ place: destination.json, name: destinationName }))
            closest = Infinity
            hasArrived = false
            follow(wanted.from)
            found(isAnew)
        } else if (solveStatus === Enums.SolveStatusErrored) {
            console.warn("The search for a way failed:", solveError.message, solveError.details)
            failed()
        }
    }
}
