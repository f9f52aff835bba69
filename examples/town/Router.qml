import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Finds the way by car between two points, with directions in the app's language.
LocalRouteTask {
    id: task

    // It owns the route's graphics.
    property RoutingResult result
    property Route route
    // Where the way leads. This stays until one ends it or finds the way to another place, and outlives the app.
    property Point destination
    property string destinationName
    property Settings settings
    property var wanted: null // { place, name }, while the way is searched for
    readonly property bool isBusy: solveStatus === Enums.SolveStatusInProgress
    readonly property DKFeaturesAsFeature stops: DKFeaturesAsFeature {}
    readonly property LocalRouteTaskParameters parameters: LocalRouteTaskParameters {
        task: task
        returnDirections: true
        directionsLanguage: qsTr("en") // that of the app's texts, as the stops have names from there
        directionsLengthUnit: Enums.DirectionsLengthUnitMeters
    }
    readonly property Component points: Component { Point {} }

    signal found()
    signal failed()

    // The directions' texts, each with the stretch that it is about. What one passes on such a stretch,
    // such as a roundabout on the same street, has a text of its own.
    function steps() {
        return Array.from(route ? route.routingDirections : []).reduce((all, step) => all.concat(
            { text: step.text, length: step.length, place: step.geometry, kind: step.maneuverString },
            Array.from(step.directionsEvents, event => (
                { text: event.directionsStrings[0].value, length: 0, place: event.geometry, kind: "" }))), [])
    }

    // The directions call the place by its name without the town, but coordinates are kept whole.
    function find(from, place, name) {
        const first = name.split(",")[0]
        wanted = { place, name }
        stops.setFeatures([{ geometry: from.json, attributes: { Name: qsTr("your position") } },
                           { geometry: place.json, attributes: { Name: isNaN(first) ? first : name } }])
        parameters.stops = stops
        parameters.outSpatialReference = place.spatialReference
        solve(parameters)
    }

    function end() {
        route = destination = null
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
            result = solveResult
            route = result.routes[0]
            destinationName = wanted.name
            destination = wanted.place
            settings.setValue("destination", JSON.stringify({ place: destination.json, name: destinationName }))
            found()
        } else if (solveStatus === Enums.SolveStatusErrored) {
            console.warn("The search for a way failed:", solveError.message, solveError.details)
            failed()
        }
    }
}
