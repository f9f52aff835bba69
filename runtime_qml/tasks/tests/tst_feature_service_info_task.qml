import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TroublesTestCase {
    name: "FeatureServiceInfo"
    subject: Component { ServiceInfoTask {} }
    statusProperty: "featureServiceInfoStatus"
    errorProperty: "featureServiceInfoError"
    servicePath: "/site/rest/services/Town/FeatureServer"
    replies: ({
        "": { json: { description: "Zürich", layers: [{ id: 3 }], tables: [{ id: 7, name: "Owners" }],
                      syncCapabilities: { supportsPerReplicaSync: true } } },
        "/3": { json: { id: 3, name: "Roads", fields: [{ name: "lanes" }],
                        extent: { xmin: 1, ymin: 2, xmax: 3, ymax: 4 },
                        relationships: [{ id: 1, relatedTableId: 7 }],
                        types: [{ id: 1, domains: { lanes: { range: [1, 4] } },
                                  templates: [{ prototype: { attributes: { lanes: 2 } } }] }],
                        drawingInfo: { renderer: { type: "simple", symbol: { type: "vorlSLS" } } } } }
    })
    start: task => task.fetchFeatureServiceInfo()
    check: task => {
        const info = task.featureServiceInfo
        compare([info.description, info.tables[0].tableName, info.layers.length], ["Zürich", "Owners", 1])
        verify(info.syncCapabilities.supportsPerGeodatabaseSync)
        compare([info.layers[0].name, info.layers[0].url], ["Roads", serviceUrl + "/3"])
    }

    function test_asksNoEndlessListOfLayers() {
        const task = newTask()
        server.answer(servicePath, { json: { layers: Array.from({ length: 1001 }, (_, id) => ({ id })) } })
        runTo(task, errored)
        compare(server.requestCount(servicePath + "/*"), 0)
    }

    function test_partsOutliveTheirOwners() {
        const task = newTask()
        runTo(task, completed)
        const layer = task.featureServiceInfo.layers[0]
        const renderer = task.featureServiceInfo.layers[0].drawingInfo.renderer
        const domain = task.featureServiceInfo.layers[0].subTypes[0].domains.lanes
        task.destroy()
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
        compare([layer.fields[0].name, layer.extent.yMax, layer.relationships[0].relatedTableId],
                ["lanes", 4, 7])
        compare(layer.subTypes[0].templates[0].prototype, { lanes: 2 })
        compare(renderer.json.symbol.type, "vorlSLS")
        compare(domain.maxValue, 4)
    }
}
