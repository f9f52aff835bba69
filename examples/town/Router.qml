import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// Finds the way by car between two points, with directions in the app's language.
LocalRouteTask {
    id: task

    // It owns the route's graphics.
    property RoutingResult result
    property Route route
    readonly property bool isBusy: solveStatus === Enums.SolveStatusInProgress
    readonly property DKFeaturesAsFeature stops: DKFeaturesAsFeature {}
    readonly property LocalRouteTaskParameters parameters: LocalRouteTaskParameters {
        task: task
        returnDirections: true
        directionsLanguage: qsTr("en") // that of the app's texts, as the stops have names from there
        directionsLengthUnit: Enums.DirectionsLengthUnitMeters
    }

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

    function find(from, to, name) {
        route = null
        stops.setFeatures([{ geometry: from.json, attributes: { Name: qsTr("your position") } },
                           { geometry: to.json, attributes: { Name: name } }])
        parameters.stops = stops
        parameters.outSpatialReference = to.spatialReference
        solve(parameters)
    }

    network: "Roads"

    onSolveStatusChanged: {
        if (solveStatus === Enums.SolveStatusCompleted) {
            result = solveResult
            route = result.routes[0]
            found()
        } else if (solveStatus === Enums.SolveStatusErrored) {
            console.warn("The search for a way failed:", solveError.message, solveError.details)
            failed()
        }
    }
}
