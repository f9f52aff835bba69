import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0
import "replies.js" as Replies

TroublesTestCase {
    id: test
    name: "ServiceAreaTask"
    subject: Component { ServiceAreaTask {} }
    statusProperty: "solveStatus"
    errorProperty: "solveError"
    replies: ({ "/solveServiceArea": { json: {
        saPolygons: Replies.set([{ attributes: { ToBreak: 5 }, geometry: { rings: [[[0, 0], [0, 2], [3, 0], [0, 0]]] } }]),
        saPolylines: {} } } })
    start: task => task.solve(createTemporaryObject(parameterSets, test))
    check: task => {
        const result = task.solveResult
        const area = result.serviceAreaPolygons.graphics[0]
        compare([area.attributes.ToBreak, area.geometry.calculateArea2D(), area.geometry.spatialReference.wkid], [5, 3, 4326])
        compare([result.serviceAreaPolylines, result.toText()], [null, "ServiceAreaResult [Facilities=]"])
    }

    Component {
        id: parameterSets
        ServiceAreaTaskParameters {
            facilities: DKFeaturesAsLayer { layerName: "Stations" }
            defaultBreaks: [5, NaN, 1234567]
            outputLines: Enums.DKOutputLineStraight
            overlapPolygons: true
            splitLinesAtBreaks: false
        }
    }

    function test_request() {
        runTo(newTask(), completed)
        compare(server.requests()[0].query, { f: "json", facilities: '{"layerName":"Stations","type":"layer"}',
                                              defaultBreaks: "5,1234567", overlapPolygons: "true",
                                              splitLinesAtBreaks: "false" })
    }

    function test_onlyWhatTheServiceDescribesIsSet() {
        const task = newTask()
        server.answer(servicePath, { json: {
            defaultBreaks: [3, 6], overlapLines: false, trimPolygonDistance: null, trimPolygonDistanceUnits: "vorlMeters",
            outputLineType: "vorlDKOutputLineTrueShape", outputLines: "vorlDKOutputLineNone", restrictions: [] } })
        compare(task.defaultParameters.json, { defaultBreaks: "3,6", overlapLines: false,
                                               trimPolygonDistanceUnits: "vorlMeters", outputLines: "vorlDKOutputLineNone" })
    }
}
