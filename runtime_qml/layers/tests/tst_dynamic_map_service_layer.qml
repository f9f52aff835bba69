import QtQuick 2.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

// The server's pictures have one colour for each thing that a request can ask.
MapTestCase {
    name: "DynamicMapServiceLayer"

    ScriptedServer { id: server }

    Component {
        id: serviceMap

        Map {
            readonly property alias service: service
            readonly property int subLayerCount: service.layers.length

            width: 256
            height: 256

            KartixDynamicMapServiceLayer { id: service; url: server.url("/town") }
        }
    }
    Component { id: serviceLayer; KartixDynamicMapServiceLayer { url: server.url("/town") } }
    Component { id: period; TimeExtent {} }
    Component { id: timeOptions; TimeOptions {} }
    Component {
        id: bindings

        QtObject {
            property MapServiceLayerInfo info
            property TimeExtent extent
            readonly property bool visible: info.visible
            readonly property real start: Number(extent.startDate)
        }
    }

    readonly property string awkward: "NAME = '50% + \"Zürich\" 東京 %41'"
    readonly property var description: ({
        mapName: "Zürich",
        supportsDynamicLayers: true,
        spatialReference: { wkid: 102100 },
        fullExtent: { xmin: -edge, ymin: -edge, xmax: edge, ymax: edge, spatialReference: { wkid: 102100 } },
        timeInfo: { timeExtent: [1000, 9000] },
        layers: [{ id: 0, name: "Water", defaultVisibility: true, subLayerIds: [3] },
                 { id: 3, name: "Wells", defaultVisibility: true, parentLayerId: 0 },
                 { id: 7, name: "Roads", defaultVisibility: true }]
    })

    function draws(condition, color) {
        server.answer("/town/export" + condition, { body: TestTiles.png(color) })
    }

    function lastItems() {
        const request = server.requests("/town/export").pop()
        return request.method === "POST" ? request.form : request.query
    }

    function init() {
        server.reset()
        server.answer("/town", { json: description })
        server.answer("/town/dynamicLayer", { json: {} })
        draws("?layers=hide:-1", "#ff0000")
    }

    function test_hiddenSubLayers() {
        draws("?layers=hide:0,3", "#00ff00")
        const map = readyMap(serviceMap)
        shows(map, "#ff0000")
        const sent = lastItems()
        compare([sent.size, sent.format, sent.transparent, sent.f, sent.imageSR, sent.dynamicLayers],
                ["256,256", "png32", "true", "image", "102100", undefined])
        compare([map.service.name, map.subLayerCount, map.service.subLayerById(5)], ["Zürich", 3, null])

        map.service.subLayerByName("Water").visible = false
        shows(map, "#00ff00")
    }

    function test_partsTellWhenTheirLayerGoes() {
        const map = readyMap(serviceMap)
        const info = map.service.subLayerByName("Water")
        const extent = map.service.timeExtent
        const shown = createTemporaryObject(bindings, this, { info, extent })
        info.visible = false
        extent.startDate = new Date(5000)
        compare([shown.visible, shown.start], [false, 5000])
        map.removeLayer(map.service)
        map.service.destroy()
        tryVerify(() => !map.service)
        wait(0)
        compare([shown.visible, shown.start], [info.visible, Number(extent.startDate)])
    }

    function test_aScaleOf0IsNoLimitEvenIfTheServiceHasOne() {
        server.answer("/town", { json: Object.assign({}, description, { minScale: 60000, maxScale: 500 }) })
        for (const [written, expected] of [[{}, [60000, 500]], [{ minScale: 0, maxScale: 0 }, [0, 0]]]) {
            const layer = createTemporaryObject(serviceLayer, this, written)
            layer.initialize()
            tryCompare(layer, "status", Enums.LayerStatusInitialized)
            compare([layer.minScale, layer.maxScale], expected)
        }
    }

    function test_anotherUrlBringsItsOwnName() {
        server.answer("/village", { json: Object.assign({}, description, { mapName: "Village" }) })
        const map = readyMap(serviceMap)
        const layer = map.service
        map.removeLayer(layer)
        layer.url = server.url("/village")
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        compare(layer.name, "Village")
    }

    function test_definitions() {
        draws("?dynamicLayers=*Zürich*", "#0000ff")
        draws("?layers=hide:0,3,7", "#00ff00")
        server.answer("/town/legend", { json: { layers: [{ layerId: 7, layerName: "Roads" }] } })
        const map = readyMap(serviceMap)
        shows(map, "#ff0000")
        const infos = map.service.dynamicLayerInfos
        compare(Array.from(infos, info => info.layerId), [0, 3, 7])

        const lengthy = awkward + " OR 1 = 2".repeat(300)
        infos[1].visible = false
        infos[2].definitionExpression = lengthy
        map.service.refresh()
        shows(map, "#0000ff")
        compare(server.requests("/town/export").pop().method, "POST")
        compare(JSON.parse(lastItems().dynamicLayers).map(info => [info.id, info.definitionExpression || ""]),
                [[0, ""], [7, lengthy]])
        compare(server.requestCount("/town/dynamicLayer"), 3)
        compare(map.service.legend[0].layerName, "Roads")
        compare(JSON.parse(server.requests("/town/legend").pop().form.dynamicLayers).length, 2)

        map.service.subLayerByName("Roads").visible = false
        map.service.refresh()
        tryVerify(() => lastItems().layers === "hide:7")
        compare(JSON.parse(lastItems().dynamicLayers).map(info => info.id), [0])
        map.service.subLayerByName("Roads").visible = true

        // The picture comes although the service no longer answers for the layers.
        server.answer("/town/dynamicLayer", { status: 503 })
        infos[0].visible = infos[2].visible = false
        map.service.refresh()
        shows(map, "#00ff00")
    }

    function test_time() {
        draws("?time=2000*3000", "#00ff00")
        draws("?layerTimeOptions=*\"timeOffset\":4*", "#0000ff")
        const map = readyMap(serviceMap)
        shows(map, "#ff0000")
        compare(map.service.timeExtent.endDate.getTime(), 9000)

        const interval = period.createObject(null, { startDate: new Date(2000), endDate: new Date(3000) })
        map.service.timeInterval = interval
        interval.destroy()
        shows(map, "#00ff00")

        map.service.layerTimeOptions[1].timeOptions = timeOptions.createObject(null, { timeOffset: 4 })
        gc()
        map.service.refresh()
        shows(map, "#0000ff")
        compare(lastItems().time.split(",").map(Number), [2000, 3000])
        const options = JSON.parse(lastItems().layerTimeOptions)
        compare([options[0], options[3].timeOffset, options[7]], [{}, 4, {}])
    }

    function test_keepsItsSettingsWhenAddedAgain() {
        draws("?dynamicLayers=*Zürich*&time=2000*3000", "#0000ff")
        const map = readyMap(serviceMap)
        const layer = createTemporaryObject(serviceLayer, this)
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        const former = layer.layers[2]
        layer.dynamicLayerInfos[2].definitionExpression = awkward
        layer.timeInterval = period.createObject(null, { startDate: new Date(2000), endDate: new Date(3000) })
        map.removeLayer(layer)
        map.addLayer(layer)
        shows(map, "#0000ff")
        compare([former.name, layer.layers.length, layer.dynamicLayerInfos.length], ["Roads", 3, 3])
    }

    function test_badDescription_data() {
        const without = key => ({ json: Object.assign({}, description, { [key]: undefined }) })
        return [
            { tag: "Gone", reply: { json: { error: { code: 400, message: "Gone" } } } },
            { tag: "Layer could not obtain service info.", reply: { body: "[]" } },
            { tag: "Layer does not have a valid full extent.", reply: without("fullExtent") }
        ]
    }

    function test_badDescription(row) {
        server.answer("/town", row.reply)
        const layer = createTemporaryObject(serviceLayer, this)
        layer.initialize()
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        compare(layer.error, row.tag)
    }
}
