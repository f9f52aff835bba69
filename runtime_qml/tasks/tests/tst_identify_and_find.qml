import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

Item {
    readonly property string awkward: "NAME = '50% + \"Zürich\" & 東京 %41'"
    readonly property var hit: ({
        layerId: 3, layerName: "Wells", value: 42, foundFieldName: "DEPTH",
        attributes: { GlobalID: "{6F3A-11}" }, geometry: { x: 13, y: 53, spatialReference: { wkid: 4326 } }
    })

    function itemsOf(request) {
        return request.method === "POST" ? request.form : request.query
    }

    Component {
        id: atWell

        IdentifyParameters {
            geometry: Point { x: 13; y: 53; spatialReference: SpatialReference { wkid: 4326 } }
            mapExtent: Envelope { xMin: 12; yMin: 52; xMax: 14; yMax: 54.5; spatialReference: SpatialReference { wkid: 4326 } }
            mapWidth: 800
            mapHeight: 600
            layerMode: Enums.LayerModeVisibleLayers
            layers: [2, 5]
            layerDefinitions: ({ [awkward]: [2, 5], "A > 1": 7 })
            timeExtent: TimeExtent { startDate: new Date(1000); endDate: new Date(1700000000000) }
            layerTimeOptions: [
                LayerTimeOptions { layerId: 2; timeOptions: TimeOptions { timeOffset: 1 } },
                LayerTimeOptions { layerId: 5; timeOptions: TimeOptions { timeOffset: 4 } }
            ]
            dynamicLayers: DynamicLayerInfo { layerId: 9; definitionExpression: awkward }
        }
    }
    Component { id: plainIdentify; IdentifyParameters {} }
    Component { id: plainFind; FindParameters {} }

    TroublesTestCase {
        id: identify

        name: "Identify"
        subject: Component { IdentifyTask {} }
        statusProperty: "identifyTaskStatus"
        errorProperty: "identifyError"
        replies: ({ "/identify": { json: { results: [hit] } } })
        except: ["address changed"] // the request runs on
        start: task => task.execute(createTemporaryObject(atWell, identify))
        check: task => {
            verify(task.identifyResult === task.identifyResult, "a loop over the hits makes them once")
            const result = task.identifyResult[0]
            compare([result.layerId, result.value, result.feature.geometry.x], [3, 42, 13])
        }

        function test_sendsWhatWasAsked() {
            runTo(newTask(), completed)
            const sent = itemsOf(server.requests()[0])
            compare([sent.layers, sent.sr, sent.mapExtent, sent.geometryType, sent.geometryPrecision],
                    ["visible:2,5", "4326", "12.000000,52.000000,14.000000,54.500000", "vorlGeometryPoint", undefined])
            verify(/^800,600,[1-9]\d*$/.test(sent.imageDisplay))
            compare(JSON.parse(sent.geometry).y, 53)
            compare(JSON.parse(sent.layerDefs), { 2: awkward, 5: awkward, 7: "A > 1" })
            compare(JSON.parse(sent.dynamicLayers)[0].definitionExpression, awkward)
            const options = JSON.parse(sent.layerTimeOptions)
            compare([options[2].timeOffset, options[5].timeOffset], [1, 4])
            compare(sent.time.split(",").map(Number), [1000, 1700000000000])
        }

        function test_parametersReadWhatTheyWrite() {
            const source = createTemporaryObject(atWell, identify)
            const copy = createTemporaryObject(plainIdentify, identify)
            copy.json = source.json
            copy.json = source.json
            compare(copy.json, source.json)
            compare(copy.layerDefinitions, source.layerDefinitions)
            compare(copy.layerTimeOptions.length, 2)
            copy.json = { layers: "top" }
            compare([copy.geometryPrecision, copy.returnGeometry, copy.tolerance], [-1, true, 5])
        }

        function test_aFeatureOutlivesItsResultAndARequestItsAddress() {
            const task = newTask()
            runTo(task, completed)
            const feature = task.identifyResult[0].feature
            server.answer("*/identify", { json: { results: [] } })
            start(task)
            task.url = "http://elsewhere.invalid"
            tryVerify(() => task.identifyResult.length === 0)
            gc()
            wait(1)
            compare(feature.attributes, hit.attributes)
        }
    }

    TroublesTestCase {
        id: find

        name: "Find"
        subject: Component { FindTask {} }
        statusProperty: "findTaskStatus"
        errorProperty: "findError"
        replies: ({ "/find": { json: { results: [hit] } } })
        start: task => task.execute({ searchText: awkward, layers: [1, 2], layerDefs: "5:T > '12:30'" })
        check: task => {
            verify(task.findResults === task.findResults)
            const result = task.findResults[0]
            compare([result.foundFieldName, result.value, result.feature.geometry.y], ["DEPTH", "42", 53])
            compare(result.feature.attributes, hit.attributes)
        }

        function test_sendsWhatWasAsked() {
            runTo(newTask(), completed)
            const request = server.requests()[0]
            compare(request.headers["content-type"], "application/x-www-form-urlencoded")
            compare(request.query, {
                contains: "true", layers: "1,2", returnGeometry: "true", returnM: "false", returnZ: "false",
                searchText: awkward, layerDefs: JSON.stringify({ 5: "T > '12:30'" }), f: "json"
            })

            const parameters = createTemporaryObject(plainFind, find, {
                searchText: "a", layerDefinitions: { B: 5, A: 2 }, maxAllowableOffset: 2.5, geometryPrecision: 0
            })
            parameters.dynamicLayers = createTemporaryObject(atWell, find).dynamicLayers
            const items = parameters.json
            compare([items.layerDefs, items.maxAllowableOffset, items.geometryPrecision], ["2:A;5:B", "2.5", "0"])
            compare(JSON.parse(items.dynamicLayers)[0].id, 9)
        }

        function test_objectsInQuotes() {
            const task = newTask()
            server.answer("*/find", { body: '{"results":[{"layerId":1,"geometry":"{"x":13,"y":53}"}]}' })
            start(task)
            tryCompare(task, "findTaskStatus", completed)
            compare(task.findResults[0].feature.geometry.x, 13)
        }

        function test_emptyParametersAreRefused() {
            const task = newTask()
            task.execute({})
            tryCompare(task, "findTaskStatus", errored)
            compare([task.findError.message, server.requestCount()], ["No find parameters to execute the task.", 0])
        }
    }
}
