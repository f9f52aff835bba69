import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../../map/tests"

MapTestCase {
    id: test
    name: "GeodatabaseFeatureServiceTable"

    readonly property int completed: 2
    readonly property int errored: 3

    FeatureService { id: service }
    ScriptedServer { id: heightServer }
    SpatialReference { id: wgs84; wkid: 4326 }
    ScriptedServer { id: retries }
    Component { id: spies; SignalSpy { signalName: "error" } }
    Component { id: tables; GeodatabaseFeatureServiceTable {} }
    Component { id: attachments; GeodatabaseAttachment {} }
    Component { id: accounts; UserCredentials { userName: "ann"; password: "right" } }
    Component { id: emptyAccounts; UserCredentials {} }
    Component {
        id: securedMaps

        Map {
            property alias credentials: layer.credentials
            property alias secured: layer

            width: 256
            height: 256

            KartixFeatureLayer { id: layer; url: service.url(0) }
        }
    }
    Component {
        id: maps

        Map {
            property alias table: table
            property alias features: features

            width: 256
            height: 256

            FeatureLayer { featureTable: GeodatabaseFeatureServiceTable { url: service.url(1) } }
            FeatureLayer {
                id: features
                featureTable: GeodatabaseFeatureServiceTable { id: table; url: service.url(0) }
            }
        }
    }

    Component { id: bareMaps; Map { width: 256; height: 256 } }
    Component { id: featureLayers; FeatureLayer {} }
    Component {
        id: degreeLayers

        KartixFeatureLayer {
            layerDefinition: JSON.stringify({ extent: {
                xmin: 13.25, ymin: 53.54, xmax: 13.27, ymax: 53.56, spatialReference: { wkid: 4326 } } })
        }
    }

    function init() {
        service.reset()
    }

    function test_appliedEditsArriveWithoutTheTable() {
        const table = tables.createObject(null, { url: service.url(0) })
        table.initialize()
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized, 30000)
        add(table, "on leaving")
        table.applyFeatureEdits()
        table.destroy()
        tryVerify(() => serviceNotes().includes("on leaving"), 30000)
    }

    function newTable(layer, properties) {
        const table = createTemporaryObject(
                        tables, test, Object.assign({ url: service.url(layer) }, properties || {}))
        table.initialize()
        tryVerify(() => table.featureTableStatus !== Enums.FeatureTableStatusUninitialized, 30000)
        return table
    }

    function run(table, operation, expected, ...values) {
        table[operation](...values)
        tryVerify(() => table[operation + "Status"] >= completed, 30000, operation + " ends")
        compare(table[operation + "Status"], expected, operation)
    }

    function filledTable(layer) {
        const table = newTable(layer || 0)
        compare(table.initializationError, "")
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        return table
    }

    function add(table, text, x) {
        const id = table.addFeature({ attributes: { Note: text, Kind: 1 }, geometry: {
                                            x: x || 1476050, y: 7086000, spatialReference: { wkid: 3857 } } })
        verify(id !== "-1")
        return id
    }

    function editThree(table) {
        verify(table.updateFeature("1", { attributes: { Note: "geändert" } }))
        verify(table.deleteFeature("3"))
        return add(table, "mine & yours")
    }

    function pending(table) {
        return [table.addedFeatures.length, table.updatedFeatures.length, table.deletedFeatures.length]
    }

    function serviceNotes(layer) {
        return service.rows(layer || 0).map(row => row.Note)
    }

    function fileWith(name, text) {
        const path = TestFiles.temporaryFolder() + "/" + name
        TestFiles.writeText(path, text)
        const file = createTemporaryObject(attachments, test)
        verify(file.loadFromFile(TestFiles.url(path), "text/plain"))
        return file
    }

    function attach(table, featureId, name, text) {
        run(table, "addAttachment", completed, featureId, fileWith(name, text))
    }

    function errorsOf(list) {
        const errors = []
        for (let i = 0; i < list.length; ++i)
            errors.push(list[i])
        return errors
    }

    function test_aLayerShowsWhatIsInViewAndItsEdits() {
        const map = readyMap(maps)
        tryCompare(map.features, "status", Enums.LayerStatusInitialized)
        map.extent = envelope(1476200 - 256, 7086000 - 256, 1476200 + 256, 7086000 + 256)
        const idsAt = x => map.features.findFeatures(x, 128, 3, 5)
        eventually(() => [idsAt(78), idsAt(128), idsAt(178)], [["1"], ["2"], ["3"]])
        eventually(() => { // the picture of the former extent is shown, stretched, until the next is there
            const image = grabImage(map)
            return image.pixel(128, 20) != image.pixel(128, 128)
        }, true)

        const id = add(map.table, "mine", 1476000)
        run(map.table, "applyFeatureEdits", completed)
        compare(map.table.lookupObjectId(id), "4")
        eventually(() => idsAt(28), ["4"])

        // The answer for the first filter is still on its way when the second is set.
        const queries = service.requestCount("Query")
        service.troubleNext("Query", "Hold")
        map.table.definitionExpression = "Kind = 2"
        tryVerify(() => service.requestCount("Query") > queries)
        map.table.definitionExpression = "Kind = 3"
        service.release()
        eventually(() => [idsAt(28), idsAt(78), idsAt(128), idsAt(178)], [[], [], [], ["3"]])

        add(map.table, "pending")
        map.removeLayer(map.features)
        map.addLayer(map.features)
        tryCompare(map.features, "status", Enums.LayerStatusInitialized)
        compare(pending(map.table), [1, 0, 0])
    }

    function test_aMapShowsAndEditsBothSidesOfTheAntimeridian() {
        const edge = 20037508.342789244
        const map = readyMap(maps)
        map.wrapAroundEnabled = true
        tryCompare(map.features, "status", Enums.LayerStatusInitialized)
        add(map.table, "west of it", edge - 50)
        add(map.table, "east of it", edge + 50) // as it was tapped
        run(map.table, "applyFeatureEdits", completed)
        compare(service.rows(0).slice(3).map(row => Math.round(row.geometry.x - edge)),
                [-50, Math.round(50 - 2 * edge)])
        service.edit(0, { Note: "on it", geometry: { x: -20037508.3428, y: 7086000 } }) // as rounded

        map.table.refreshFeatures(false)
        map.extent = envelope(edge - 128, 7086000 - 128, edge + 128, 7086000 + 128)
        const idsAt = x => map.features.findFeatures(x, 128, 3, 5)
        eventually(() => [idsAt(78), idsAt(128), idsAt(178)], [["4"], ["6"], ["5"]])
        const place = map.toMapPoint(178, 128)
        compare(Math.round(map.toScreenPoint(place.normalizeCentralMeridianOfGeometry()).x), 178)
    }

    function test_aCacheInAnotherSpatialReferenceIsToldOf() {
        const map = createTemporaryObject(bareMaps, test)
        map.addLayer(createTemporaryObject(degreeLayers, test))
        tryCompare(map, "status", Enums.MapStatusReady)
        const layer = createTemporaryObject(featureLayers, test, { featureTable: newTable(0) })
        map.addLayer(layer)
        tryCompare(layer, "error", "Feature layer has different spatial reference from the map.")
        compare(layer.status, Enums.LayerStatusInitialized)

        // What the former map found is not said of the next.
        layer.featureTable = newTable(0)
        map.reset()
        map.addLayer(layer)
        tryCompare(map, "status", Enums.MapStatusReady)
        wait(50)
        compare(layer.error, "")
    }

    // EPSG:6360 counts in US survey feet of 1200/3937 m.
    function test_heightsHaveTheServicesUnit() {
        const reference = { wkid: 2913, vcsWkid: 6360 }
        heightServer.answer("/s", { json: {
            id: 0, name: "s", type: "Feature Layer", geometryType: "vorlGeometryPoint", hasZ: true, objectIdField: "id",
            capabilities: "Query,Create,Update,Delete,Editing", fields: [{ name: "id", type: "vorlFieldTypeOID" }],
            extent: { xmin: 7600000, ymin: 600000, xmax: 7700000, ymax: 700000, spatialReference: reference } } })
        heightServer.answer("/s/query", { json: {
            objectIdFieldName: "id", geometryType: "vorlGeometryPoint", hasZ: true, spatialReference: reference,
            fields: [{ name: "id", type: "vorlFieldTypeOID" }],
            features: [{ attributes: { id: 1 }, geometry: { x: 7645979, y: 683149, z: 50 } }] } })
        heightServer.answer("/s/applyEdits", { json: { addResults: [{ objectId: 2, success: true }] } })
        const table = newTable(0, { url: heightServer.url("/s") })
        compare(table.initializationError, "")
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        fuzzyCompare(table.feature("1").geometry.project(wgs84).z, 15.24003, 1e-4)
        table.addFeature({ geometry: { x: -122.6765, y: 45.5231, z: 18, spatialReference: { wkid: 4326 } } })
        run(table, "applyFeatureEdits", completed)
        const [added] = JSON.parse(heightServer.requests("/s/applyEdits")[0].form.adds)
        fuzzyCompare(added.geometry.z, 59.055, 1e-3)
    }

    function test_editsArriveOnce() {
        const table = filledTable()
        const id = editThree(table)
        run(table, "applyFeatureEdits", completed)
        compare(serviceNotes(), ["geändert", "observation 2", "mine & yours"])
        compare(service.rows(0).map(row => row.geometry.x), [1476100, 1476200, 1476050])
        compare(table.feature(id).attributes.OBJECTID, 4)
        compare(pending(table), [0, 0, 0])
        run(table, "applyFeatureEdits", errored)
        compare(service.requestCount("ApplyEdits"), 1)
    }

    function test_twoPeopleEditOneFeature() {
        const mine = filledTable(), theirs = filledTable()
        const held = mine.feature("2")
        verify(theirs.updateFeature("1", { attributes: { Kind: 3, Count: null } }))
        verify(theirs.updateFeature("2", {
            geometry: { x: 1476230, y: 7086000, spatialReference: { wkid: 3857 } } }))
        verify(mine.updateFeature("1", { attributes: { Note: "mine" } }))
        run(theirs, "applyFeatureEdits", completed)
        run(mine, "applyFeatureEdits", completed)
        const row = service.rows(0)[0]
        compare([row.Note, row.Kind, row.Count], ["mine", 3, null])

        // The app has held this one since before the other's edit was fetched.
        run(mine, "queryServiceFeatures", completed, { where: "1=1" })
        held.setAttributeValue("Note", "mine too")
        verify(mine.updateFeature("2", held))
        run(mine, "applyFeatureEdits", completed)
        compare([service.rows(0)[1].Note, service.rows(0)[1].geometry.x], ["mine too", 1476230])
    }

    function test_aRefreshReplacesAllOnceTheServiceHasAnswered() {
        const map = readyMap(maps)
        tryCompare(map.features, "status", Enums.LayerStatusInitialized)
        map.extent = envelope(1476200 - 256, 7086000 - 256, 1476200 + 256, 7086000 + 256)
        const notes = () => ["1", "2", "3"].map(id => map.table.feature(id)).map(row => row && row.attributes.Note)
        eventually(notes, ["observation 1", "observation 2", "observation 3"])
        map.features.selectFeature("1")
        verify(map.table.updateFeature("3", { attributes: { Note: "pending" } }))
        let queries = -1
        while (queries !== (queries = service.requestCount("Query")))
            wait(500) // the layer may still ask on its own
        const rows = service.rows(0)
        service.edit(0, Object.assign(rows[0], { Note: "amended" }))
        service.remove(0, rows[1].GlobalID)

        service.troubleNext("Query", "Hold")
        map.table.refreshFeatures()
        tryVerify(() => service.requestCount("Query") > queries)
        compare(notes(), ["observation 1", "observation 2", "pending"])
        service.release()
        eventually(notes, ["amended", null, "pending"])
        verify(map.features.isFeatureSelected("1"))
        compare(pending(map.table), [0, 1, 0])

        service.troubleNext("Query", "Hold")
        map.table.refreshFeatures(false)
        compare([notes(), pending(map.table)], [["amended", null, "observation 3"], [0, 0, 0]])
        service.release()
    }

    function test_aTableWithoutShapes() {
        const table = filledTable(2)
        verify(table.addFeature({ attributes: { Note: "third" } }) !== "-1")
        run(table, "applyFeatureEdits", completed)
        compare(serviceNotes(2), ["first", "second", "third"])
    }

    function test_refusedEditsStayPending() {
        const table = filledTable()
        service.refuseRows({ Note: "rude" })
        const ids = ["kind", "rude", "nice"].map(text => add(table, text))
        run(table, "applyFeatureEdits", errored)
        compare(errorsOf(table.applyFeatureEditsErrors).map(e => [e.objectId, e.error.code, e.layerId]),
                [[ids[1], 1000, 0]])
        compare(ids.map(id => table.lookupObjectId(id)), ["4", ids[1], "5"])
        service.refuseRows()
        run(table, "applyFeatureEdits", completed)
        compare(serviceNotes().slice(3), ["kind", "nice", "rude"])
    }

    function test_troubledEditsStayPending_data() {
        return [["Cut", "Before", true], ["Cut", "After", true], ["CutBody", "After", true],
                ["LoginPage", "Before", true], ["Busy", "Before", true], ["Busy", "After", true], ["Refuse", "Before", false], ["Refuse", "After", false]].map(
                    ([kind, moment, isUnknown]) => ({ tag: kind + moment, kind, moment, isUnknown }))
    }
    function test_troubledEditsStayPending(row) {
        const table = filledTable()
        editThree(table)
        attach(table, "2", "photo.txt", "bytes")
        for (const [request, operation, count] of [["ApplyEdits", "applyFeatureEdits", 3],
                                                   ["AddAttachment", "applyAttachmentEdits", 1]]) {
            service.troubleNext(request, row.kind, row.moment)
            run(table, operation, errored)
            const reasons = errorsOf(table[operation + "Errors"]).map(e => e.error.description)
            compare([reasons.length, reasons.includes("")], [count, false])
            compare(reasons.filter(text => text.includes("unknown")).length, row.isUnknown ? count : 0)
            compare(service.requestCount(request), 1)
        }
        compare(pending(table), [1, 1, 1])
        run(table, "applyFeatureEdits", completed)
        run(table, "applyAttachmentEdits", completed)
        compare(serviceNotes(), ["geändert", "observation 2", "mine & yours"])
        compare(service.attachments().map(file => file.text), ["412 cm", "bytes"])
    }

    // Whether the edits have arrived cannot be asked there.
    function test_aServiceThatShowsNothingTakesEdits() {
        const table = newTable(0)
        service.troubleNext("Query", "Forbid", "Before", 100)
        service.troubleNext("AttachmentInfos", "Forbid", "Before", 100)
        for (const trouble of ["Refuse", "Cut"]) {
            const id = add(table, trouble)
            service.troubleNext("ApplyEdits", trouble)
            run(table, "applyFeatureEdits", errored)
            run(table, "applyFeatureEdits", completed)
            attach(table, table.lookupObjectId(id), "photo.txt", trouble)
            service.troubleNext("AddAttachment", trouble)
            run(table, "applyAttachmentEdits", errored)
            run(table, "applyAttachmentEdits", completed)
        }
        compare(serviceNotes().slice(3), ["Refuse", "Cut"])
        compare(service.attachments().slice(1).map(file => file.text), ["Refuse", "Cut"])
    }

    function test_whatABusyServiceHasPutOffIsSentAgain() {
        const table = filledTable()
        editThree(table)
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "deleteAttachment", completed, "1", "1")
        attach(table, "1", "photo.txt", "bytes")
        for (const request of ["ApplyEdits", "AttachmentInfos", "AddAttachment", "DeleteAttachments"])
            service.troubleNext(request, "PutOff")
        run(table, "applyFeatureEdits", completed)
        run(table, "applyAttachmentEdits", completed)
        compare(serviceNotes(), ["geändert", "observation 2", "mine & yours"])
        compare(service.attachments().map(file => file.text), ["bytes"])
        compare(service.requestCount("ApplyEdits"), 2)
    }

    function test_theListHasAttachmentsOfBothSides() {
        const table = filledTable()
        attach(table, "1", "new.txt", "new")
        const names = () => {
            run(table, "queryAttachmentInfos", completed, "1")
            return table.attachmentInfos.map(info => info.name).sort()
        }
        service.troubleNext("AttachmentInfos", "Refuse")
        compare(names(), ["new.txt"])
        compare(names(), ["girth.txt", "new.txt"])
        service.editAttachment({ REL_GLOBALID: service.rows(0)[0].GlobalID, ATT_NAME: "theirs.txt", CONTENT_TYPE: "text/plain", DATA: "1" })
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare(names(), ["girth.txt", "new.txt", "theirs.txt"])
        run(table, "deleteAttachment", completed, "1", "1")
        table.refreshFeatures(true)
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare(names(), ["new.txt", "theirs.txt"])

        const id = table.attachmentInfos.find(info => info.name === "new.txt").attachmentId
        service.refuseRows({ ATT_NAME: "new.txt" })
        run(table, "applyAttachmentEdits", errored)
        compare(errorsOf(table.applyAttachmentEditsErrors).map(error => error.attachmentObjectId), [String(id)])
    }

    function test_aWaitingAttachmentHoldsBackNoNewsOfItsFeature() {
        const table = filledTable()
        const globalId = table.feature("1").attributes.GlobalID
        const fetched = text => {
            service.edit(0, { GlobalID: globalId, Note: text })
            run(table, "queryServiceFeatures", completed, { where: "1=1" })
            return table.feature("1").attributes.Note
        }
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "deleteAttachment", completed, "1", "1")
        attach(table, "1", "new.txt", "new")
        service.refuseRows({ ATT_NAME: "new.txt" })
        run(table, "applyAttachmentEdits", errored)
        compare(fetched("closed"), "closed")
        service.refuseRows()
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["new"])

        attach(table, "1", "given up.txt", "blurred")
        run(table, "queryAttachmentInfos", completed, "1")
        const given = table.attachmentInfos.find(info => info.name === "given up.txt")
        run(table, "deleteAttachment", completed, "1", String(given.attachmentId))
        compare(fetched("open"), "open")
        table.refreshFeatures(true)
        compare(table.numberOfFeatures, "0")
    }

    function test_aLostAttachmentIsToldFromItsLikes() {
        const table = filledTable()
        attach(table, "2", "photo.txt", "bytes")
        run(table, "applyAttachmentEdits", completed)
        const twin = service.attachments()[1].ATTACHMENTID
        attach(table, "2", "photo.txt", "bytes")
        run(table, "deleteAttachment", completed, "2", String(twin))
        service.troubleNext("AddAttachment", "Cut", "Before")
        service.troubleNext("DeleteAttachments", "Cut", "Before")
        run(table, "applyAttachmentEdits", errored)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "bytes"])
        verify(service.attachments()[1].ATTACHMENTID !== twin)

        // It arrives, and is replaced before that is known.
        attach(table, "3", "sketch.txt", "draft")
        service.troubleNext("AddAttachment", "Cut", "After")
        run(table, "applyAttachmentEdits", errored)
        run(table, "queryAttachmentInfos", completed, "3")
        run(table, "retrieveAttachment", completed, "3", table.attachmentInfos[0].attachmentId)
        const path = TestFiles.temporaryFolder() + "/sketch.txt"
        TestFiles.writeText(path, "final")
        const file = createTemporaryObject(attachments, test)
        verify(file.loadFromFile(TestFiles.url(path), "text/plain"))
        run(table, "updateAttachment", completed, "3", table.attachmentInfos[0].attachmentId, file)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "bytes", "final"])
    }

    function test_aLostAttachmentIsNotMissedInHalfAnAnswer() {
        const table = filledTable()
        attach(table, "2", "photo.txt", "bytes")
        service.troubleNext("AddAttachment", "Cut", "After")
        run(table, "applyAttachmentEdits", errored)
        for (const request of ["AttachmentInfos", "AttachmentData"]) {
            service.troubleNext(request, "HalveBody", "After")
            run(table, "applyAttachmentEdits", errored)
        }
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "bytes"])
    }

    function test_aLostAttachmentIsOneWithWhatTheServiceHas_data() {
        return [{ tag: "it arrived", left: [] }, { tag: "it did not", moment: "Before", left: [] },
                { tag: "the deletion is lost too", deletion: "After", left: [] },
                { tag: "the deletion does not arrive", deletion: "Before", left: [] },
                { tag: "its feature is gone", isOrphan: true, left: [] },
                { tag: "cleared", isCleared: true, left: ["photo"] },
                { tag: "an older one is the same", moment: "Before", older: ["photo.txt"], left: ["photo"] }]
    }
    function test_aLostAttachmentIsOneWithWhatTheServiceHas(row) {
        const table = filledTable(), older = row.older || []
        for (const name of older)
            service.editAttachment({ REL_GLOBALID: service.rows(0)[1].GlobalID, ATT_NAME: name, CONTENT_TYPE: "text/plain", DATA: "photo" })
        const names = () => {
            run(table, "queryAttachmentInfos", completed, "2")
            return table.attachmentInfos.map(info => info.name)
        }
        attach(table, "2", "photo.txt", "photo")
        const id = table.addAttachmentResult.attachmentObjectId
        service.troubleNext("AddAttachment", "Cut", row.moment || "After")
        run(table, "applyAttachmentEdits", errored)
        compare(names(), ["photo.txt"].concat(older))
        if (row.isCleared)
            table.clearEdits()
        else
            run(table, "deleteAttachment", completed, "2", id)
        compare(names(), row.isCleared ? ["photo.txt"] : older)
        if (row.isOrphan)
            service.remove(0, service.rows(0)[1].GlobalID)
        if (row.deletion) {
            service.troubleNext("DeleteAttachments", "Cut", row.deletion)
            run(table, "applyAttachmentEdits", errored)
            compare(errorsOf(table.applyAttachmentEditsErrors).map(e => [e.objectId, e.attachmentObjectId]), [["2", id]])
        }
        run(table, "applyAttachmentEdits", row.isCleared ? errored : completed)
        compare(service.attachments().slice(1).map(file => file.text), row.left)
        run(table, "applyAttachmentEdits", errored) // nothing is left to send
        compare(table.applyAttachmentEditsErrors.length, 0)
    }

    function test_anAttachmentIsDeletedWhileItIsSent() {
        const table = filledTable()
        attach(table, "2", "photo.txt", "photo")
        service.troubleNext("AddAttachment", "Cut", "After")
        table.applyAttachmentEdits()
        tryVerify(() => service.requestCount("AddAttachment") > 0)
        run(table, "deleteAttachment", completed, "2", table.addAttachmentResult.attachmentObjectId)
        tryCompare(table, "applyAttachmentEditsStatus", errored, 30000)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm"])
    }

    function test_whatAColleagueHasDeleted_data() {
        return [{ tag: "deleteFeature", ids: ["2"], left: [0, 0, 1] }, { tag: "clearEdits", ids: [], left: [0, 0, 0] }]
    }
    function test_whatAColleagueHasDeleted(row) {
        const table = filledTable()
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "deleteAttachment", completed, "1", "1")
        verify(table.updateFeature("2", { attributes: { Note: "mine" } }))
        verify(table.deleteFeature("3"))
        service.removeAttachment(service.attachments()[0].GLOBALID)
        for (const gone of service.rows(0).slice(1))
            service.remove(0, gone.GlobalID)
        run(table, "applyAttachmentEdits", completed)
        run(table, "applyFeatureEdits", errored)
        compare(errorsOf(table.applyFeatureEditsErrors).map(e => e.objectId), ["2"])
        compare(pending(table), [0, 1, 0])

        table[row.tag](...row.ids)
        compare(pending(table), row.left)
        run(table, "applyFeatureEdits", row.left[2] ? completed : errored)
        compare(table.applyFeatureEditsErrors.length, 0)
        run(table, "queryServiceFeatures", completed, { where: "Kind = 1" })
        compare([pending(table), table.numberOfFeatures], [[0, 0, 0], "1"])
    }

    // Who changes it again after having been told wants it back.
    function test_aDeletedFeatureComesBackWithWhatIsAddedToIt() {
        const trees = filledTable(), visits = filledTable(2)
        const globalId = trees.feature("2").attributes.GlobalID
        service.remove(0, globalId)
        verify(visits.addFeature({ attributes: { Note: "late visit", ObservationID: globalId } }) !== "-1")
        run(visits, "applyFeatureEdits", errored)
        attach(trees, "2", "late.txt", "photo")
        verify(trees.updateFeature("2", { attributes: { Note: "mine" } }))
        for (let i = 0; i < 2; ++i) {
            run(trees, "applyFeatureEdits", errored)
            run(trees, "applyAttachmentEdits", errored)
        }
        verify(trees.updateFeature("2", { attributes: { Note: "needed" } }))
        service.refuseRows({ Note: "needed" })
        run(trees, "applyFeatureEdits", errored)
        service.refuseRows()
        run(trees, "applyFeatureEdits", completed)
        run(trees, "applyAttachmentEdits", completed)
        run(visits, "applyFeatureEdits", completed)
        const back = service.rows(0, "Note = 'needed'")[0]
        compare([back.GlobalID, back.Kind, back.geometry.x], [globalId, 2, 1476200])
        compare([trees.feature("2"), trees.numberOfFeatures], [null, "3"])
        compare(service.rows(2).map(visit => visit.ObservationID), [globalId])
        compare(service.attachments().map(file => file.text), ["412 cm", "photo"])

        verify(trees.updateFeature(String(back.OBJECTID), { attributes: { Note: "again" } }))
        run(trees, "applyFeatureEdits", completed)
        compare(serviceNotes(), ["observation 1", "observation 3", "again"])
    }

    // As it is when somebody undoes a deletion, or another device sends its edit of the feature: it has a new id.
    function test_editsGoOnInAFeatureThatOthersHaveBroughtBack_data() {
        return [{ tag: "unseen", isSeen: false }, { tag: "seen", isSeen: true }]
    }
    function test_editsGoOnInAFeatureThatOthersHaveBroughtBack(row) {
        const table = filledTable(), theirs = service.rows(0).slice(0, 2)
        verify(table.updateFeature("1", { attributes: { Note: "mine" } }))
        attach(table, "2", "new.txt", "photo")
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "updateAttachment", completed, "1", "1", fileWith("girth.txt", "413 cm"))
        service.refuseRows({ Note: "rude" })
        const rude = add(table, "rude")
        for (const feature of theirs) {
            service.remove(0, feature.GlobalID)
            service.edit(0, { GlobalID: feature.GlobalID, Note: "theirs", Count: 7, geometry: feature.geometry })
        }
        if (row.isSeen)
            run(table, "queryServiceFeatures", completed, { where: "1=1" })
        run(table, "applyFeatureEdits", errored)
        compare(errorsOf(table.applyFeatureEditsErrors).map(e => e.objectId), [rude])
        run(table, "applyAttachmentEdits", completed)
        const there = service.rows(0).slice(1)
        compare(there.map(r => [r.Note, r.Count]), [["mine", 7], ["theirs", 7]])
        compare(service.attachments().map(file => [file.text, file.REL_GLOBALID]).sort(),
                [["413 cm", theirs[0].GlobalID], ["photo", theirs[1].GlobalID]])
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare([pending(table), table.numberOfFeatures], [[1, 0, 0], "4"])
    }

    function test_aPhotoOfADeletedFeatureTellsTheWayOut_data() {
        return [{ tag: "changed", note: "needed" }, { tag: "saved as it is", note: "observation 2" }]
    }
    function test_aPhotoOfADeletedFeatureTellsTheWayOut(row) {
        const table = filledTable()
        attach(table, "2", "new.txt", "photo")
        service.remove(0, table.feature("2").attributes.GlobalID)
        run(table, "applyAttachmentEdits", errored)
        const [error] = errorsOf(table.applyAttachmentEditsErrors)
        compare([error.objectId, error.error.description.includes("Change it now to bring it back")], ["2", true])
        verify(table.updateFeature("2", { attributes: { Note: row.note } }))
        run(table, "applyFeatureEdits", completed)
        run(table, "applyAttachmentEdits", completed)
        compare([serviceNotes()[2], service.attachments()[1].text], [row.note, "photo"])
    }

    function test_aReplacementOutlastsTheDeletionOfWhatItReplaces() {
        const table = filledTable()
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "updateAttachment", completed, "1", "1", fileWith("girth.txt", "413 cm"))
        service.removeAttachment(service.attachments()[0].GLOBALID)
        service.troubleNext("AddAttachment", "Cut", "After")
        run(table, "applyAttachmentEdits", errored)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["413 cm"])
    }

    // Both bring back what a third has deleted.
    function test_whatAColleagueHasBroughtBackIsNotTakenForMine_data() {
        const theirs = { Note: "theirs", Count: 27 }
        return [{ tag: "the same value", theirs, outcome: errored, there: ["theirs", 27] },
                { tag: "seen before", theirs, isSeen: true, outcome: errored, there: ["theirs", 27] },
                { tag: "other values", theirs: { Note: "theirs" }, outcome: completed, there: ["theirs", 98] },
                { tag: "mine has arrived", moment: "After", outcome: completed, there: ["observation 2", 98] }]
    }
    function test_whatAColleagueHasBroughtBackIsNotTakenForMine(row) {
        const table = filledTable(), { GlobalID, Note, Count } = table.feature("2").attributes
        const there = () => service.rows(0).filter(r => r.GlobalID === GlobalID).map(r => [r.Note, r.Count])
        service.remove(0, GlobalID)
        for (const count of [97, 98]) {
            verify(table.updateFeature("2", { attributes: { Count: count } }))
            if (count === 98)
                service.troubleNext("ApplyEdits", "Cut", row.moment || "Before")
            run(table, "applyFeatureEdits", errored)
        }
        if (row.theirs)
            service.edit(0, Object.assign({ GlobalID, Note, Count, geometry: { x: 1476200, y: 7086000 } }, row.theirs))
        if (row.isSeen) {
            run(table, "queryServiceFeatures", completed, { where: "1=1" })
            compare([table.numberOfFeatures, table.feature("2").attributes.Count], ["3", 98])
        }
        run(table, "applyFeatureEdits", row.outcome)
        compare(there(), [row.there])
        if (row.outcome === completed)
            return compare(pending(table), [0, 0, 0])

        const id = errorsOf(table.applyFeatureEditsErrors)[0].objectId
        compare([table.feature(id).attributes.Note, table.feature(id).attributes.Count], ["theirs", 98])
        verify(table.updateFeature(id, { attributes: { Count: 99 } }))
        run(table, "applyFeatureEdits", completed)
        compare(there(), [["theirs", 99]])
    }

    function test_aNewRowIsOneWithWhatTheServiceMadeOfIt_data() {
        const rows = []
        for (const isSeen of [true, false])
            for (const [action, notes, files] of [["nothing", ["Valve"], ["photo"]], ["edit", ["Valve, closed"], ["photo"]],
                                                  ["delete", [], []], ["clear", ["Valve"], []]])
                rows.push({ tag: action + (isSeen ? " once it is seen" : " before"), isSeen, action, notes, files })
        rows.push({ tag: "delete while it is sent", action: "nothing", isSent: true, notes: [], files: [] })
        return rows
    }
    function test_aNewRowIsOneWithWhatTheServiceMadeOfIt(row) {
        const table = filledTable()
        const id = add(table, "Valve")
        attach(table, id, "new.txt", "photo")
        service.troubleNext("ApplyEdits", "Cut", "After")
        if (row.isSent) {
            table.applyFeatureEdits()
            tryVerify(() => service.requestCount("ApplyEdits") > 0)
            verify(table.deleteFeature(id))
            tryCompare(table, "applyFeatureEditsStatus", errored, 30000)
        } else {
            run(table, "applyFeatureEdits", errored)
        }
        service.edit(0, { GlobalID: service.rows(0)[3].GlobalID, Count: 7 })
        if (row.isSeen) {
            run(table, "queryServiceFeatures", completed, { where: "1=1" })
            compare([table.lookupObjectId(id), table.numberOfFeatures, table.feature("4").attributes.Count],
                    ["4", "4", 7])
        }
        if (row.action === "edit")
            verify(table.updateFeature(id, { attributes: { Note: "Valve, closed" } }))
        else if (row.action === "delete")
            verify(table.deleteFeature(id))
        else if (row.action === "clear")
            table.clearEdits()
        run(table, "applyFeatureEdits", row.action === "clear" && !row.isSeen ? errored : completed)
        run(table, "applyAttachmentEdits", row.files.length > 0 ? completed : errored)
        compare(service.rows(0).slice(3).map(r => [r.Note, r.Count]), row.notes.map(text => [text, 7]))
        compare(service.attachments().slice(1).map(file => file.text), row.files)
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare([table.numberOfFeatures, pending(table)], [String(3 + row.notes.length), [0, 0, 0]])
    }

    // The service gives it another global id, and may have its like from others or from before.
    function test_aNewFeatureIsKnownByWhoHasMadeItAndWhen_data() {
        return [{ tag: "arrived", moment: "After" },
                { tag: "arrived, edited since", moment: "After", edit: "Valve, closed" },
                { tag: "arrived, deleted since", moment: "After", isDeleted: true },
                { tag: "arrived, seen on the map", moment: "After", isSeen: true },
                { tag: "two alike arrived", moment: "After", isTwice: true },
                { tag: "two alike arrived, and keep their ids", moment: "After", isTwice: true, keepsIds: true },
                { tag: "lost", moment: "Before" },
                { tag: "lost, a colleague's is alike", moment: "Before", likeBy: "bob", age: 0 },
                { tag: "lost, an older one is alike", moment: "Before", likeBy: "ann", age: 3600000 }]
    }
    function test_aNewFeatureIsKnownByWhoHasMadeItAndWhen(row) {
        service.requireLogin("ann", "right")
        service.setKeepsGlobalIds(!!row.keepsIds)
        service.setNotesCreators(true)
        const table = newTable(0, { credentials: createTemporaryObject(accounts, test) })
        compare(table.initializationError, "")
        const id = add(table, "Valve")
        attach(table, id, "new.txt", "photo")
        if (row.isTwice)
            add(table, "Valve")
        service.troubleNext("ApplyEdits", "Cut", row.moment)
        run(table, "applyFeatureEdits", errored)
        if (row.likeBy)
            service.edit(0, { Note: "Valve", Kind: 1, Status: row.likeBy, Seen: Date.now() - row.age,
                              geometry: { x: 1476050, y: 7086000 } })
        if (row.isSeen) {
            run(table, "queryServiceFeatures", completed, { where: "1=1" })
            compare([table.lookupObjectId(id), table.numberOfFeatures], ["4", "4"])
        }
        if (row.edit)
            verify(table.updateFeature(id, { attributes: { Note: row.edit } }))
        if (row.isDeleted)
            verify(table.deleteFeature(id))
        run(table, "applyFeatureEdits", completed)
        if (row.isDeleted)
            return compare([serviceNotes().length, pending(table)], [3, [0, 0, 0]])
        run(table, "applyAttachmentEdits", completed)
        compare(serviceNotes().slice(3), row.likeBy || row.isTwice ? ["Valve", "Valve"] : [row.edit || "Valve"])
        const [, photo] = service.attachments(), added = service.rows(0).slice(row.likeBy ? 4 : 3)
        compare([photo.text, added[0].Status], ["photo", "ann"])
        verify(added.some(feature => feature.GlobalID === photo.REL_GLOBALID))
        compare(pending(table), [0, 0, 0])
    }

    function test_anEditWithoutAnswerUndoesNobodysWork_data() {
        const repaired = { Note: "repaired" }
        return [{ tag: "it arrived", moment: "After", outcome: completed, there: ["leaks", 1] },
                { tag: "it did not", moment: "Before", outcome: completed, there: ["leaks", 1] },
                { tag: "another field", moment: "Before", theirs: { Kind: 3 }, outcome: completed, there: ["leaks", 3] },
                { tag: "set back here", moment: "After", mine: "observation 1", outcome: completed,
                  there: ["observation 1", 1] },
                { tag: "given up", moment: "After", theirs: repaired, mine: "observation 1", outcome: completed,
                  there: ["repaired", 1] },
                { tag: "answered", moment: "After", theirs: repaired, outcome: errored, there: ["repaired", 1] },
                { tag: "sent all the same", moment: "After", theirs: repaired, again: "leaks", outcome: errored,
                  there: ["repaired", 1] },
                { tag: "given up once it is known", moment: "After", theirs: repaired, last: "observation 1",
                  outcome: errored, there: ["repaired", 1] },
                { tag: "both went on", moment: "After", theirs: repaired, mine: "leaks badly", outcome: errored,
                  there: ["repaired", 1] }]
    }
    function test_anEditWithoutAnswerUndoesNobodysWork(row) {
        const table = filledTable()
        const there = () => [service.rows(0)[0].Note, service.rows(0)[0].Kind]
        verify(table.updateFeature("1", { attributes: { Note: "leaks" } }))
        service.troubleNext("ApplyEdits", "Cut", row.moment)
        run(table, "applyFeatureEdits", errored)
        service.edit(0, Object.assign({ GlobalID: service.rows(0)[0].GlobalID }, row.theirs || {}))
        if (row.mine)
            verify(table.updateFeature("1", { attributes: { Note: row.mine } }))
        service.troubleNext("Query", "LoginPage") // nothing is sent unseen
        run(table, "applyFeatureEdits", errored)
        compare([table.applyFeatureEditsErrors.length, service.requestCount("ApplyEdits")], [1, 1])
        run(table, "applyFeatureEdits", row.outcome)
        compare(there(), row.there)
        if (row.outcome === completed)
            return compare(pending(table), [0, 0, 0])

        add(table, "new")
        run(table, "applyFeatureEdits", errored)
        compare([errorsOf(table.applyFeatureEditsErrors).map(e => e.objectId), pending(table), there()],
                [["1"], [0, 1, 0], row.there])
        if (row.mine) {
            table.clearEdits()
            return compare(table.feature("1").attributes.Note, "repaired")
        }
        const note = row.last || row.again || "leaks again"
        verify(table.updateFeature("1", { attributes: { Note: note } }))
        run(table, "applyFeatureEdits", completed)
        compare(there(), [row.last ? "repaired" : note, 1])
        compare([table.feature("1").attributes.Note, pending(table)], [there()[0], [0, 0, 0]])
    }

    // The service has the new row already, under an id that the cache has not learned yet.
    function test_editsAndQueriesDuringAnUpload() {
        const table = filledTable()
        const id = add(table, "first")
        service.troubleNext("ApplyEdits", "Hold")
        table.applyFeatureEdits()
        tryVerify(() => serviceNotes().includes("first"), 30000)
        verify(table.updateFeature(id, { attributes: { Note: "first, amended" } }))
        add(table, "second")
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare([table.numberOfFeatures, table.applyFeatureEditsStatus], ["5", Enums.ApplyEditsStatusInProgress])
        service.release()
        tryCompare(table, "applyFeatureEditsStatus", completed)
        compare([table.numberOfFeatures, pending(table)], ["5", [1, 1, 0]])
        run(table, "applyFeatureEdits", completed)
        compare(serviceNotes().slice(3), ["first, amended", "second"])
    }

    // The answer to an upload that had no deletion says nothing of attachments.
    function test_whatIsDeletedDuringAnUploadTakesNoOtherPhotoAlong() {
        const table = filledTable()
        attach(table, "2", "photo.txt", "photo")
        run(table, "applyAttachmentEdits", completed)
        attach(table, "1", "waiting.txt", "waiting")
        verify(table.updateFeature("2", { attributes: { Note: "checked" } }))
        service.troubleNext("ApplyEdits", "Hold", "After")
        table.applyFeatureEdits()
        tryVerify(() => service.requestCount("ApplyEdits") > 0, 30000)
        verify(table.deleteFeature("3"))
        service.release()
        tryCompare(table, "applyFeatureEditsStatus", completed)
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "photo", "waiting"])
        compare([service.requestCount("DeleteAttachments"), pending(table)], [0, [0, 0, 1]])
    }

    // As most services do: they give each new feature a global id of their own.
    function test_aPhotoFollowsItsFeatureToTheServicesGlobalId_data() {
        return [{ tag: "waiting" }, { tag: "sent without an answer", isLost: true }]
    }
    function test_aPhotoFollowsItsFeatureToTheServicesGlobalId(row) {
        const table = filledTable()
        service.setKeepsGlobalIds(false)
        const id = add(table, "new")
        attach(table, id, "photo.txt", "photo")
        run(table, "applyFeatureEdits", completed)
        if (row.isLost) {
            service.troubleNext("AddAttachment", "Cut", "After")
            run(table, "applyAttachmentEdits", errored)
        }
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare(table.feature(id).attributes.GlobalID, service.rows(0)[3].GlobalID)
        run(table, "queryAttachmentInfos", completed, id)
        compare(table.attachmentInfos.map(info => info.name), ["photo.txt"])
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "photo"])
    }

    function test_clearEditsGivesUpAPhotoDuringAnUpload() {
        const table = filledTable()
        attach(table, "2", "photo.txt", "photo")
        verify(table.deleteFeature("3"))
        service.troubleNext("ApplyEdits", "Hold", "After")
        table.applyFeatureEdits()
        tryVerify(() => service.requestCount("ApplyEdits") > 0)
        table.clearEdits()
        service.release()
        tryCompare(table, "applyFeatureEditsStatus", completed)
        run(table, "applyAttachmentEdits", errored) // nothing is left to send
        compare([table.numberOfFeatures, service.attachments().map(file => file.text)], ["2", ["412 cm"]])
    }

    function test_clearEditsForgetsNoLostPhotoOfAnUpload() {
        const table = filledTable()
        attach(table, "2", "lamp.txt", "lamp")
        attach(table, "3", "rail.txt", "rail")
        service.troubleNext("AddAttachment", "Cut", "After")
        service.troubleNext("AddAttachment", "Hold", "After")
        table.applyAttachmentEdits()
        tryVerify(() => service.requestCount("AddAttachment") > 1, 30000)
        table.clearEdits()
        service.release()
        tryCompare(table, "applyAttachmentEditsStatus", errored, 30000)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.text), ["412 cm", "lamp", "rail"])
    }

    function test_anAnswerFromBeforeAnUploadUndoesNothing_data() {
        return [{ tag: "query" }, { tag: "refresh", refreshes: true }]
    }
    function test_anAnswerFromBeforeAnUploadUndoesNothing(row) {
        const map = readyMap(maps), table = map.table
        tryCompare(map.features, "status", Enums.LayerStatusInitialized)
        map.extent = envelope(1476200 - 256, 7086000 - 256, 1476200 + 256, 7086000 + 256)
        eventually(() => table.numberOfFeatures, "3")
        let queries = -1
        while (queries !== (queries = service.requestCount("Query")))
            wait(500) // the layer may still ask on its own
        service.troubleNext("Query", "Hold")
        if (row.refreshes)
            table.refreshFeatures()
        else
            table.queryServiceFeatures({ where: "1=1" })
        tryVerify(() => service.requestCount("Query") > queries)
        editThree(table)
        run(table, "applyFeatureEdits", completed)
        const notes = () => ["1", "2", "3", "4"].map(id => table.feature(id)).map(row => row && row.attributes.Note)
        const edited = ["geändert", "observation 2", null, "mine & yours"]
        compare(notes(), edited)
        const second = service.rows(0)[1]
        service.edit(0, Object.assign(second, { Note: "news" }))
        service.release()
        row.refreshes ? wait(1000) : tryCompare(table, "queryServiceFeaturesStatus", completed)
        compare(notes(), edited)
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare(notes(), ["geändert", "news", null, "mine & yours"])
    }

    function test_attachmentsAreListedWhileOneIsSent() {
        const table = filledTable()
        attach(table, "1", "new.txt", "new")
        const names = () => {
            run(table, "queryAttachmentInfos", completed, "1")
            return table.attachmentInfos.map(info => info.name).sort()
        }
        service.troubleNext("AddAttachment", "Hold")
        table.applyAttachmentEdits()
        tryVerify(() => service.attachments().length === 2)
        compare(names(), ["girth.txt", "new.txt"])
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        compare(table.applyAttachmentEditsStatus, Enums.ApplyEditsStatusInProgress)
        service.release()
        tryCompare(table, "applyAttachmentEditsStatus", completed)
        compare([names(), table.attachmentInfos.length], [["girth.txt", "new.txt"], 2])
    }

    function test_attachments() {
        const table = filledTable()
        run(table, "queryAttachmentInfos", completed, "1")
        compare(table.attachmentInfos.map(info => info.name), ["girth.txt"])
        for (const trouble of ["LoginPage", "HalveBody"]) {
            service.troubleNext("AttachmentData", trouble, "After")
            run(table, "retrieveAttachment", errored, "1", "1")
        }
        for (let i = 0; i < 2; ++i) {
            run(table, "retrieveAttachment", completed, "1", "1")
            const folder = TestFiles.temporaryFolder()
            table.retrieveAttachmentResult.saveToFile(TestFiles.url(folder), true)
            compare(TestFiles.readText(folder + "/girth.txt"), "412 cm")
        }
        compare(service.requestCount("AttachmentData"), 3)

        attach(table, add(table, "new"), "Größe.txt", "7 m")
        run(table, "applyAttachmentEdits", errored)
        run(table, "applyFeatureEdits", completed)
        const replacement = table.retrieveAttachmentResult
        replacement.name = "renamed.txt"
        run(table, "updateAttachment", completed, "1", "1", replacement)
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => [file.ATT_NAME, file.text]),
                [["renamed.txt", "412 cm"], ["Größe.txt", "7 m"]])
        compare(service.attachments()[1].REL_GLOBALID, service.rows(0)[3].GlobalID)

        run(table, "deleteAttachment", completed, "4", String(service.attachments()[1].ATTACHMENTID))
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().length, 1)
    }

    function test_whatAColleagueHasAttachedInsteadStaysUntilItIsSeen_data() {
        return [{ tag: "deleted", left: ["theirs.txt"] },
                { tag: "replaced", left: ["theirs.txt", "mine.txt"] }]
    }
    function test_whatAColleagueHasAttachedInsteadStaysUntilItIsSeen(row) {
        const names = list => Array.from(list).map(file => file.ATT_NAME || file.name).sort().reverse()
        const table = filledTable()
        run(table, "queryAttachmentInfos", completed, "1")
        const { GLOBALID, REL_GLOBALID } = service.attachments()[0]
        service.editAttachment({ GLOBALID, REL_GLOBALID, ATT_NAME: "theirs.txt", CONTENT_TYPE: "text/plain", DATA: "8 m" })
        if (row.tag === "deleted") {
            run(table, "deleteAttachment", completed, "1", "1")
            run(table, "applyAttachmentEdits", errored)
            compare(errorsOf(table.applyAttachmentEditsErrors).map(error => error.attachmentObjectId), ["1"])
        } else {
            run(table, "updateAttachment", completed, "1", "1", fileWith("mine.txt", "9 m"))
            run(table, "applyAttachmentEdits", completed)
        }
        compare(names(service.attachments()), row.left)

        run(table, "queryAttachmentInfos", completed, "1")
        compare(names(table.attachmentInfos), row.left)
        const seen = Array.from(table.attachmentInfos).find(info => info.name === "theirs.txt")
        run(table, "deleteAttachment", completed, "1", String(seen.attachmentId))
        run(table, "applyAttachmentEdits", completed)
        compare(names(service.attachments()), row.left.slice(1))
    }

    // The first answer was lost, and what the service has is from here.
    function test_aReplacementWithoutAnswerIsReplacedItself() {
        const table = filledTable()
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "updateAttachment", completed, "1", "1", fileWith("first.txt", "8 m"))
        service.troubleNext("UpdateAttachment", "Cut", "After")
        run(table, "applyAttachmentEdits", errored)
        run(table, "updateAttachment", completed, "1", "1", fileWith("second.txt", "10 m"))
        run(table, "applyAttachmentEdits", completed)
        compare(service.attachments().map(file => file.ATT_NAME), ["second.txt"])
    }

    function test_aListOfAttachmentsFillsOnceTheLineIsGood() {
        const table = filledTable()
        attach(table, "2", "mine.txt", "7 m")
        service.editAttachment({ REL_GLOBALID: service.rows(0)[1].GlobalID, ATT_NAME: "theirs.txt", CONTENT_TYPE: "text/plain", DATA: "8 m" })
        retries.setClientPause(500)
        service.troubleNext("AttachmentInfos", "LoginPage", "Before", 2)
        service.troubleNext("AttachmentData", "LoginPage")
        const features = ["1", "2"].map(id => table.feature(id))
        const errors = features.map(feature => createTemporaryObject(spies, test, { target: feature }))
        const [file, mixed] = features.map(feature => feature.attachmentModel)
        tryCompare(mixed, "count", 1)
        tryCompare(errors[0], "count", 1)
        tryCompare(file, "count", 1)
        tryCompare(mixed, "count", 2)
        file.fetchData(0)
        tryCompare(errors[0], "count", 2)
        tryVerify(() => file.isDataLocal(0))
        retries.setClientPause(0)
    }

    // It stays pending. A photo of the next user takes nothing along, but whoever applies sends all.
    function test_nothingMoreIsSentForAUserWhoHasSignedOut() {
        service.requireLogin("ann", "right")
        const account = createTemporaryObject(accounts, test)
        const table = newTable(0, { credentials: account })
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        const bobsFeature = table.feature("3")
        const files = () => service.attachments().map(file => file.text)
        add(table, "ann's")
        attach(table, "2", "first.txt", "first")
        attach(table, "2", "second.txt", "second")
        run(table, "queryAttachmentInfos", completed, "1")
        run(table, "deleteAttachment", completed, "1", String(service.attachments()[0].ATTACHMENTID))
        service.troubleNext("AddAttachment", "Hold")
        table.applyAttachmentEdits()
        table.applyFeatureEdits()
        tryVerify(() => files().includes("first"))

        account.userName = "bob"
        service.requireLogin("bob", "right")
        service.release()
        for (const [operation, count] of [["applyAttachmentEdits", 2], ["applyFeatureEdits", 1]]) {
            tryCompare(table, operation + "Status", errored)
            compare(errorsOf(table[operation + "Errors"]).map(edit => edit.error.code), Array(count).fill(499))
        }
        compare([files(), serviceNotes().length], [["412 cm", "first"], 3])

        bobsFeature.attachmentModel.append(fileWith("bob.txt", "bob's"))
        tryVerify(() => files().length > 2)
        run(table, "applyFeatureEdits", completed)
        compare([files(), serviceNotes()[3]], [["412 cm", "first", "bob's"], "ann's"])
        run(table, "applyAttachmentEdits", completed)
        compare(files(), ["first", "bob's", "second"])
    }

    // Ann leaves before she has wholly answered who she is, and the next user gives his account.
    function test_nothingIsSentInTheNameOfWhoeverAnswersForAFormerUser() {
        const identities = KartixRuntime.identityManager
        identities.removeAllCredentials()
        const account = createTemporaryObject(emptyAccounts, test)
        const table = newTable(0, { credentials: account })
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        const files = () => service.attachments().map(file => file.text)
        const before = [files(), serviceNotes()]
        add(table, "ann's")
        for (const name of ["first", "second", "third"])
            attach(table, "2", name + ".txt", name)
        service.requireLogin("bob", "right")
        let questions = 0
        const answer = (url, credentials) => {
            credentials.userName = ++questions === 1 ? "ann" : "bob"
            if (questions > 1)
                credentials.password = "right"
        }
        identities.userCredentialsRequired.connect(answer)
        table.applyAttachmentEdits()
        table.applyFeatureEdits()
        tryVerify(() => questions === 1, 10000)
        identities.removeAllCredentials()
        for (const [operation, count] of [["applyAttachmentEdits", 3], ["applyFeatureEdits", 1]]) {
            tryVerify(() => table[operation + "Status"] >= completed, 10000)
            compare(errorsOf(table[operation + "Errors"]).map(edit => edit.error.code), Array(count).fill(499))
        }
        compare([files(), serviceNotes()], before)
        run(table, "applyFeatureEdits", completed)
        identities.userCredentialsRequired.disconnect(answer)
        identities.removeAllCredentials()
    }

    // Each edit is uploaded at once, and the first upload gives the attachment another id.
    function test_aListedAttachmentCanBeEditedAgain() {
        const table = filledTable(), feature = table.feature("2")
        const errors = createTemporaryObject(spies, test, { target: feature })
        const arrives = texts => tryVerify(() => String(service.attachments().map(file => file.text)) === String(texts))
        feature.attachmentModel.append(fileWith("mine.txt", "7 m"))
        arrives(["412 cm", "7 m"])
        wait(100) // until the table has heard of it
        feature.attachmentModel.set(0, fileWith("mine.txt", "8 m"))
        arrives(["412 cm", "8 m"])
        feature.attachmentModel.remove(0)
        arrives(["412 cm"])
        compare(errors.count, 0)
    }

    function test_theFilterBindsEveryQuery() {
        const table = newTable(0, { definitionExpression: "Kind = 1 OR Kind = 2" })
        run(table, "queryServiceFeatures", completed, { where: "Count > 1" })
        compare([Number(table.queryServiceFeaturesResult.featureCount), table.numberOfFeatures], [1, "1"])
        verify(table.feature("2").geometry.x > 0)
    }

    function test_aQueryDuringTheInitializationFillsTheTable_data() {
        return [{ tag: "under way", failures: 0, expected: completed },
                { tag: "waits for the network", failures: 1, expected: completed },
                { tag: "no network", failures: 2, expected: errored }]
    }
    function test_aQueryDuringTheInitializationFillsTheTable(row) {
        retries.setClientPause(30000)
        const table = createTemporaryObject(tables, test, { url: service.url(0) })
        if (row.failures > 0)
            service.troubleNext("LayerInfo", "LoginPage", "Before", row.failures)
        table.initialize()
        if (row.failures > 0)
            tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusErrored)
        run(table, "queryServiceFeatures", row.expected, { where: "OBJECTID = 1" })
        compare(table.feature("1") !== null, row.expected === completed)
        retries.setClientPause(0)
    }

    function test_untilTheServiceIsReachedEveryOperationSaysSo() {
        service.troubleNext("LayerInfo", "LoginPage", "Before", 2)
        retries.setClientPause(3000)
        const table = newTable(0), reached = /has not been reached/, refusals = []
        table.error.connect(error => refusals.push(error.description))
        table.addFeature({ attributes: { Note: "early" } })
        table.updateFeature("1", { attributes: { Note: "early" } })
        table.deleteFeature("1")
        compare(refusals.map(text => reached.test(text)), [true, true, true], refusals.join())

        const failure = (operation, ...values) => {
            run(table, operation, errored, ...values)
            const result = table[operation + "Result"]
            return result ? result.error.description : table[operation + "Error"]
        }
        const file = fileWith("early.txt", "early")
        for (const call of [["queryIds", {}], ["queryFeatures", {}], ["queryAttachmentInfos", "1"],
                            ["retrieveAttachment", "1", "1"], ["addAttachment", "1", file],
                            ["updateAttachment", "1", "1", file], ["deleteAttachment", "1", "1"]])
            verify(reached.test(failure(...call)), call[0])
        run(table, "queryRelated", errored, { relationshipId: 0, objectIds: ["1"] })
        verify(reached.test(table.relatedError), table.relatedError)
        for (const operation of ["applyFeatureEdits", "applyAttachmentEdits"]) {
            ignoreWarning(/not applied.*has not been reached/)
            run(table, operation, errored)
        }
        retries.setClientPause(0)
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized, 30000)
        verify(add(table, "in time") !== "-1")
    }

    function test_aTypedAccountIsTriedWhenTypingRests() {
        service.requireLogin("ann", "right")
        const account = createTemporaryObject(emptyAccounts, test)
        const table = newTable(0, { credentials: account })
        ignoreWarning(/cannot be shown: Token Required/)
        ignoreWarning(/cannot be shown: Unable to generate token/)
        const layer = createTemporaryObject(securedMaps, test, { credentials: account }).secured
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        const type = text => {
            for (let length = 1; length <= text.length; ++length) {
                account.password = text.slice(0, length)
                wait(20)
            }
        }
        account.userName = "ann"
        type("wrong")
        tryCompare(table, "initializationError", "Unable to generate token.", 10000)
        const tries = service.requestCount("Token")
        verify(tries <= 2, tries + " tries") // one for each, at most
        wait(5000)
        compare(service.requestCount("Token"), tries)
        type("right")
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized, 15000)
        tryCompare(layer, "status", Enums.LayerStatusInitialized, 10000)
        compare(layer.error, "")
    }

    function test_aFailedStartCanBeRepeated() {
        service.requireLogin("ann", "right")
        const table = newTable(0)
        verify(table.initializationError !== "")
        ignoreWarning(/not applied.*"The feature table is not initialized"/)
        run(table, "applyFeatureEdits", errored)
        table.credentials = createTemporaryObject(accounts, test)
        table.initialize()
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized)
        run(table, "queryServiceFeatures", completed, { where: "1=1" })
        service.expireTokens()
        add(table, "signed in again")
        run(table, "applyFeatureEdits", completed)
        compare(serviceNotes().slice(3), ["signed in again"])
    }
}
