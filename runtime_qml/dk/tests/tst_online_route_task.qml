import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0
import "replies.js" as Replies

TroublesTestCase {
    id: test
    name: "OnlineRouteTask"
    subject: Component { OnlineRouteTask {} }
    statusProperty: "solveStatus"
    errorProperty: "solveError"
    replies: ({ "": { json: Replies.description({ startTime: null, findBestSequence: true }) },
                "/solve": { json: Replies.routes({ stops: Replies.set([Replies.point("A")]), barriers: {},
                                                   polygonBarriers: Replies.set([{ attributes: { Id: 1 } }]) }) } })
    troubled: ["/solve"]
    start: task => task.solve(createTemporaryObject(parameterSets, test))
    check: task => {
        const result = task.solveResult
        const routes = Array.from(result.routes)
        compare(routes.map(route => [route.routeId, route.routeName, route.totalMinutes, route.totalDriveMinutes]),
                [[0, "", 120, 0], [1, "A - B", 30, 15]])
        fuzzyCompare(routes[1].totalMiles, 1, 1e-5)
        fuzzyCompare(routes[1].totalKilometers, 1.609344, 1e-9)
        compare(routes[1].route.geometry.json, { paths: [[[13, 53], [14, 54]]], spatialReference: { wkid: 4326 } })

        compare(routes[1].routingDirections.length, 1)
        const step = routes[1].routingDirections[0]
        compare([step.text, step.time, step.eta, step.maneuver], ["Links abbiegen", 15, "1700000000000", Enums.RoutingManeuverTurnLeft])
        compare(step.geometry.json, routes[1].route.geometry.json)
        compare(Array.from(step.directionsStrings).map(text => text.toText()), ["DirectionsString [type=vorlDSTStreetName, value=Ring]"])
        compare([result.stops.count, result.pointBarriers, result.barriers.count], [1, null, 1])
        compare(Array.from(result.messages).map(message => message.description), ["Mind the gap"])
    }

    Component {
        id: parameterSets
        OnlineRouteTaskParameters {
            stops: DKFeaturesAsFeature { Component.onCompleted: setFeatures([Replies.point("A"), Replies.point("B & C")]) }
        }
    }
    Component {
        id: layerFeatures
        DKFeaturesAsLayer {
            layerName: "Works"
            spatialFilter: SpatialFilter { geometry: Envelope { xMin: 1 - 1; yMin: 0; xMax: 2; yMax: 3 } }
        }
    }
    Component { id: references; SpatialReference {} }
    Component { id: results; RoutingResult {} }

    function solve(task, parameters, expected) {
        task.solve(parameters)
        tryVerify(() => outcomes.length > 0, 30000)
        compare(outcomes.splice(0), [expected], task.solveError.message)
        return server.requests(servicePath + "/solve").pop()
    }

    function test_requestFromTheServicesDefaults() {
        const task = newTask()
        const parameters = task.defaultParameters
        parameters.stops = createTemporaryObject(parameterSets, test).stops
        parameters.polylineBarriers = createTemporaryObject(layerFeatures, test)
        parameters.directionsLengthUnit = Enums.DirectionsLengthUnitMiles
        parameters.useHierarchy = false

        const query = solve(task, parameters, completed).query
        for (const key of ["stops", "polylineBarriers", "attributeParameterValues"])
            query[key] = JSON.parse(query[key])
        compare(query, {
            f: "json", stops: { type: "features", hasZ: false, features: [Replies.point("A"), Replies.point("B & C")] },
            polylineBarriers: { type: "layer", layerName: "Works", spatialRel: "vorlSpatialRelIntersects",
                                geometry: { xmin: 0, ymin: 0, xmax: 2, ymax: 3 } },
            attributeParameterValues: [{ attributeName: "Oneway", parameterName: "Usage", value: "Prohibited" }],
            impedanceAttributeName: "Hours", accumulateAttributeNames: "Length", directionsTimeAttributeName: "Hours",
            restrictionAttributeNames: "Oneway", restrictUTurns: "vorlNFSBNoBacktrack", useHierarchy: "false", outSR: "4326",
            directionsLanguage: "de", directionsOutputType: "vorlDOTStandard",
            directionsLengthUnit: "vorlDKUMiles", directionsLengthUnits: "vorlDKUMiles",
            returnDirections: "true", returnRoutes: "true", returnStops: "false", ignoreInvalidLocations: "false",
            findBestSequence: "true", preserveFirstStop: "false", preserveLastStop: "false", useTimeWindows: "false" })
        compare(parameters.accumulateAttributeNames, ["Length"])
    }

    function test_descriptionIsFetchedOnceForEachUser() {
        const task = newTask()
        const network = task.networkDescription
        compare([network.name, network.costAttributes.length, network.restrictionAttributes[0].parameters[0].defaultValue],
                ["Streets", 2, "Prohibited"])
        compare(task.defaultParameters.impedanceAttributeName, "Hours")
        runTo(task, completed)
        compare(server.requestCount(servicePath), 1)
        task.credentials.userName = "bob"
        compare(task.networkDescription.name, "Streets")
        compare(server.requestCount(servicePath), 2)
    }

    function test_withoutDescriptionTheTotalsStayAndAMessageSaysSo() {
        const task = newTask()
        server.answer(servicePath, { status: 500 })
        compare([task.networkDescription.name, task.defaultParameters.returnDirections], ["", true])
        solve(task, createTemporaryObject(parameterSets, test), completed)
        compare([task.solveResult.routes[1].totalMinutes, task.solveResult.messages.length], [0.5, 2])
        serve()
        runTo(task, completed)
    }

    function test_parametersAreReadAtTheStart() {
        const task = newTask()
        const parameters = parameterSets.createObject(null)
        parameters.stops.compressedRequest = true
        task.solve(parameters)
        parameters.stops.clearFeatures()
        parameters.destroy()
        const request = solve(task, null, completed) // which is refused
        compare(request.query.stops, "13.25000000000000,53.50000000000000;13.25000000000000,53.50000000000000")
        solve(task, null, errored)
        compare(task.solveError.message, "No parameters provided for solve task.")
    }

    function test_longRequestIsPosted() {
        const parameters = createTemporaryObject(parameterSets, test)
        parameters.stops.addFeatures(Array(100).fill(Replies.point("Far")))
        parameters.outSpatialReference = createTemporaryObject(references, test, { json: { wkt:
            'GEOGCS["Ball",DATUM["D_Ball",SPHEROID["Ball",6000000,0]],PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]]' } })
        const request = solve(newTask(), parameters, completed)
        compare([request.method, JSON.parse(request.form.stops).features.length], ["POST", 102])
        verify(JSON.parse(request.form.outSR).wkt.includes("Ball"))
    }

    function test_resultFromJson() {
        const result = createTemporaryObject(results, test)
        compare(result.routes.length, 0)
        result.json = Replies.routes()
        compare([result.routes[1].routeName, result.routes[1].totalMiles, result.stops], ["A - B", 1, null])
    }
}
