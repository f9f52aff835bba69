import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0
import "replies.js" as Replies

TroublesTestCase {
    id: test
    name: "ClosestFacilityTask"
    subject: Component { ClosestFacilityTask {} }
    statusProperty: "solveStatus"
    errorProperty: "solveError"
    replies: ({ "": { json: Replies.description({ defaultCutoffValue: null, facilityCount: 2, useHierarchy: false,
                                                  directionsTimeAttribute: "Hours", timeOfDay: "noon" }) },
                "/solveClosestFacility": { json: Replies.routes({ facilities: Replies.set([Replies.point("Clinic")]),
                                                                  incidents: Replies.set([Replies.point("Fall")]) }) } })
    troubled: ["/solveClosestFacility"]
    start: task => task.solve(createTemporaryObject(parameterSets, test))
    check: task => {
        const result = task.solveResult
        compare(Array.from(result.routes).map(route => [route.routeName, route.totalMinutes]), [["", 120], ["A - B", 30]])
        compare([result.facilities, result.incidents].map(set => set.graphics[0].attributes.Name), ["Clinic", "Fall"])
    }

    Component { id: parameterSets; ClosestFacilityTaskParameters { facilities: DKFeaturesAsLayer { layerName: "Clinics" } } }

    function test_requestFromTheServicesDefaults() {
        const task = newTask()
        const parameters = task.defaultParameters
        parameters.incidents = createTemporaryObject(parameterSets, test).facilities
        compare(parameters.incidents.layerName, "Clinics")
        parameters.attributeParameterValues = []
        parameters.travelDirection = Enums.DKTravelDirectionToFacility
        task.solve(parameters)
        tryCompare(task, "solveStatus", completed, 30000)
        compare(server.requests(servicePath + "/solveClosestFacility")[0].query, {
            f: "json", incidents: '{"layerName":"Clinics","type":"layer"}', defaultTargetFacilityCount: "2",
            travelDirection: "vorlDKTravelDirectionToFacility", impedanceAttributeName: "Hours",
            accumulateAttributeNames: "Length", restrictionAttributeNames: "Oneway", restrictUTurns: "vorlNFSBNoBacktrack",
            useHierarchy: "false", outSR: "4326", directionsLanguage: "de", directionsOutputType: "vorlDOTStandard",
            directionsTimeAttributeName: "Hours", returnDirections: "true", returnCFRoutes: "true",
            returnFacilities: "false", returnIncidents: "false" })

        Object.assign(parameters, { defaultCutoff: 5, timeOfDay: "5000000000" })
        compare([parameters.json.defaultCutoff, parameters.json.timeOfDay], ["5.00000000000000", "5000000000"])
    }

    function test_refusedDefaultsAreAnError() {
        const task = newTask()
        server.answer(servicePath, refusal(403))
        compare([task.defaultParameters, outcomes, task.solveError.code], [null, [errored], 403])
    }
}
