import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    id: test
    name: "QueryValues"

    // Whatever depends on these gets its value only after it has been assigned to its owner.
    readonly property int ten: 10
    readonly property string field: "depth"

    Query {
        id: declared
        geometry: Point { x: ten; y: 2 }
        spatialRelationship: Enums.SpatialRelationshipWithin
        outSpatialReference: SpatialReference { wkid: 4316 + ten }
        objectIds: ["5000000000", "x"]
        orderByFields: ["a desc", { fieldName: "b" }, "c"]
        outStatistics: OutStatistics { statisticsType: Enums.StatisticsTypeSum; onStatisticField: field }
        dynamicLayerInfo: DynamicLayerInfo {
            layerId: ten
            layerSource: LayerMapSource { id: source; layerId: ten }
            drawingInfo: DrawingInfo { renderer: SimpleRenderer { SimpleLineSymbol { width: ten } } }
        }
    }

    SignalSpy { id: errors; signalName: "error" }
    Component { id: layers; GraphicsLayer {} }

    function make(type, properties) {
        return Object.assign(KartixRuntime.createObject(type), properties)
    }

    function collect() {
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
    }

    function test_declaration() {
        const json = declared.json
        compare([JSON.parse(json.geometry).x, json.spatialRel, json.outSR],
                [10, "vorlSpatialRelWithin", "4326"])
        compare([json.objectIds, json.orderByFields], ["5000000000,0", "a DESC,b ASC,c ASC"])
        compare(json.outStatistics, [{ statisticType: "sum", onStatisticField: "depth" }])
        compare(json.layer.drawingInfo.renderer.symbol.width, 10)
        source.layerId = 11
        compare(declared.json.layer.source.mapLayerId, 11)
    }

    function test_jsonCarriesTheWholeQuery() {
        const copy = make("Query", { json: declared.json })
        compare(copy.json, declared.json)
        compare(copy.outStatistics[0].statisticsTypeString, "sum")
    }

    // Without its geometry, a query would find everything.
    function test_jsonWithAnUnreadableGeometryIsRefused() {
        const query = make("Query", { json: { where: "a", geometry: make("Point", { x: 1, y: 2 }) } })
        errors.target = query
        for (const geometry of [7, "odd", [1, 2], { latitude: 1 }, query])
            query.json = { where: "b", geometry }
        compare([query.where, query.geometry.x, errors.count], ["a", 1, 5])
        query.json = { where: "b", geometry: null }
        compare([query.where, errors.count], ["b", 5])
    }

    function test_partsStayWhenTheirWrappersAreCollected() {
        const query = make("Query")
        const fill = () => {
            query.timeExtent = make("TimeInfo", { json: { timeExtent: [1000, 2000] } }).timeExtent
            query.dynamicLayerInfo = make("DynamicLayerInfo")
            const layer = query.dynamicLayerInfo
            layer.timeOptions = make("TimeOptions", { timeOffset: 3 })
            layer.layerSource = make("LayerDataSource", {
                dataSource: make("TableDataSource", { json: { dataSourceName: "Wells" } }) })
            layer.drawingInfo = make("DrawingInfo", { renderer: make("SimpleRenderer") })
        }
        fill()
        const before = query.json
        compare([before.time, before.layer.source.dataSource.dataSourceName], ["1000, 2000", "Wells"])
        collect()
        compare(query.json, before)

        const drawing = query.dynamicLayerInfo.drawingInfo
        drawing.renderer = drawing.renderer
        collect()
        compare(query.json, before)
    }

    function test_relatedRecordsLiveAsLongAsTheirSet() {
        const groupsOf = name => ({ relatedRecordGroups: [{ relatedRecords: [{ attributes: { name } }] }] })
        const set = make("RelatedRecordSet", { json: groupsOf("old") })
        compare(set.relatedRecordGroups.length, 1)
        set.json = groupsOf("new")
        const graphic = set.relatedRecordGroups[0].graphics[0]
        collect()
        compare([set.relatedRecordGroups.length, graphic.attributes], [1, { name: "new" }])
    }

    function test_aRelatedRecordOutlivesItsSetInALayer() {
        const record = { geometry: { x: 1, y: 2 }, attributes: { name: "kept" } }
        const set = make("RelatedRecordSet", { json: { relatedRecordGroups: [{ relatedRecords: [record] }] } })
        const layer = createTemporaryObject(layers, this)
        const id = layer.addGraphic(set.relatedRecordGroups[0].graphics[0])
        set.destroy()
        collect()
        compare(layer.graphic(id).attributes, { name: "kept" })
    }
}
