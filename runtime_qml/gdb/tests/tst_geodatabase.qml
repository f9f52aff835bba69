import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "Geodatabase"

    property var survey
    property var trees

    Component { id: geodatabaseComponent; Geodatabase {} }
    Component { id: tableComponent; GeodatabaseFeatureTable { readonly property int columns: fields.length } }
    Component { id: attachmentComponent; GeodatabaseAttachment {} }
    Component { id: logComponent; LogSpy {} }
    Component { id: featureComponent; Feature {} }
    Component { id: queryComponent; Query {} }
    Component { id: spyComponent; SignalSpy {} }
    Component {
        id: featureFormComponent

        QtObject {
            property Feature feature
            readonly property string uniqueId: feature.uniqueId
            readonly property var table: feature.table
            readonly property bool canSave: !!table && table.isEditable && table.editCapabilities(null).isUpdate
            readonly property bool hasSymbol: !!feature.symbol
        }
    }
    Component {
        id: photoListComponent

        ListView {
            property var table

            height: 100
            model: table.feature("1").attachmentModel
            delegate: Item { height: 1 }
        }
    }
    Component { id: relationshipComponent; Relationship {} }

    function make(component, properties) {
        return createTemporaryObject(component, test, properties || {})
    }

    function point(x) {
        return {x: x, y: 5935000, spatialReference: {wkid: 25833}}
    }

    function photo(name, text) {
        const path = TestFiles.temporaryFolder() + "/" + name
        TestFiles.writeText(path, text)
        const attachment = make(attachmentComponent)
        verify(attachment.loadFromFile(TestFiles.url(path), "text/plain"))
        return attachment
    }

    function textAt(url) {
        return TestFiles.readText(url.toString().replace("file://", ""))
    }

    function collect() {
        gc()
        wait(0)
    }

    function init() {
        survey = make(geodatabaseComponent, {path: TestGeodatabases.survey()})
        trees = survey.geodatabaseFeatureTable("Trees")
    }

    function test_opensAndReadsOnceAnotherProgramHasEnded() {
        const path = TestGeodatabases.survey()
        const file = make(geodatabaseComponent)
        const table = make(tableComponent, {geodatabase: file, featureServiceLayerName: "Trees"})
        TestGeodatabases.lock(path)
        const start = Date.now()
        file.path = path
        verify(Date.now() - start < 20000)
        verify(!file.valid)
        wait(600)
        verify(!file.valid)
        TestGeodatabases.unlock()
        tryVerify(() => file.valid && table.numberOfFeatures === "6")
    }

    Component {
        id: rowsComponent
        Repeater { delegate: Item { readonly property var shown: () => modelData.toText() } }
    }

    function test_viewsKeepTheObjectsOfTheirRows() {
        const models = [trees.fields, trees.featureTypes, trees.featureTypes[0].templates,
                        trees.features(["1", "2"])]
        for (const model of models) {
            const rows = createTemporaryObject(rowsComponent, test, { model: model })
            const before = rows.itemAt(0).shown()
            trees.features(["3"]) // for another view
            collect()
            compare(rows.itemAt(0).shown(), before)
        }
    }

    function test_description() {
        compare(survey.geodatabaseFeatureTables.length, 2)
        verify(survey.geodatabaseFeatureTables[0] === trees)
        compare(survey.geodatabaseFeatureTable("trees"), null)
        compare(trees.featureTableStatus, Enums.FeatureTableStatusInitialized)
        compare(trees.geodatabase.path, survey.path)
        compare([trees.copyright, trees.numberOfFeatures, trees.field("HEIGHT").name,
                 trees.spatialReference.wkid, trees.featureType("2").name],
                ["The foresters", "6", "Height", 25833, "Lime"])
        const visits = survey.geodatabaseFeatureTableByLayerId(1)
        verify(trees.relationships[0].relatedTable === visits)
        compare([trees.isTable, visits.isTable], [false, true])
        const relationship = make(relationshipComponent, {jsonGeodatabase: survey})
        relationship.json = {relatedTableId: 1, cardinality: "vorlRelCardinalityOneToOne"}
        verify(relationship.relatedTable === visits)

        const feature = trees.feature("2")
        verify(feature.table === trees)
        compare(feature.symbol.size, 9)
        compare(feature.typedAttributeValue("Planted").getTime(), 2 * 86400000)
        compare(JSON.parse(JSON.stringify({feature: feature})).feature.geometry.x, 380020)
    }

    function test_binding() {
        const late = make(geodatabaseComponent)
        const table = make(tableComponent, {geodatabase: late, featureServiceLayerName: "visits"})
        verify(!table.geodatabaseFeatureTableValid)
        late.path = survey.path
        compare([table.geodatabaseFeatureTableValid, table.tableName, table.columns], [true, "Visits", 3])
        ignoreWarning(/has no table of the layer "Vists"/)
        make(tableComponent, {geodatabase: late, featureServiceLayerName: "Vists"})
        verify(table.feature("1").table === table)

        table.featureServiceLayerName = "Trees"
        compare([table.tableName, table.geodatabase], ["Trees", late])
        table.featureServiceLayerId = 1
        compare(table.tableName, "Visits")
        ignoreWarning(/has no table of the layer "Tres"/)
        table.featureServiceLayerName = "Tres"
        compare(table.tableName, "Visits")

        table.json = {geodatabase: survey, layerId: 7}
        compare(table.tableName, "Visits")
        table.json = {geodatabase: survey, layerId: 0}
        compare([table.tableName, table.spatialReference.wkid], ["Trees", 25833])
        table.json = {geodatabase: survey, layerName: "Visits"}
        compare(table.fields.length, 3)
    }

    function test_aDeclaredTableFollowsAReplacedFile() {
        const table = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        const bytes = TestFiles.readBytes(survey.path)
        for (const file of ["", "-wal", "-shm"].map(ending => survey.path + ending).filter(file => TestFiles.exists(file)))
            TestFiles.remove(file)
        TestFiles.writeBytes(survey.path, bytes)
        survey.path = survey.path
        verify(table.addFeature({geometry: point(390000)}) !== "-1")
        compare(survey.geodatabaseFeatureTable("Trees").numberOfFeatures, table.numberOfFeatures)
    }

    function test_aDeclaredTableFollowsItsGeodatabase_data() {
        return [{ tag: "path", go: (table, path) => survey.path = path },
                { tag: "geodatabase", go: (table, path) => table.geodatabase = make(geodatabaseComponent, {path: path}) }]
    }

    function test_aDeclaredTableFollowsItsGeodatabase(data) {
        const former = survey.path, next = TestGeodatabases.survey()
        const count = path => make(geodatabaseComponent, {path: path}).geodatabaseFeatureTable("Trees").numberOfFeatures
        const table = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        const photos = table.feature("1").attachmentModel
        const ids = []
        survey.validChanged.connect(() => ids.push(table.addFeature({geometry: point(390000)})))
        data.go(table, next)
        ids.push(table.addFeature({geometry: point(390000)}))
        photos.append(photo("a.txt", "a")) // of the former file
        verify(!ids.includes("-1"))
        compare([count(former), Number(count(next)), table.geodatabase.path], ["6", 6 + ids.length, next])
        compare(make(geodatabaseComponent, {path: former}).hasLocalEdits, false)

        const plain = TestFiles.townGeodatabase() // which has no trees
        ignoreWarning(/has no table of the layer "Trees"/)
        data.go(table, plain)
        compare([table.geodatabaseFeatureTableValid, table.fields.length], [false, 0])
        ignoreWarning(/not initialized/)
        compare(table.addFeature({geometry: point(390000)}), "-1")
        data.go(table, next)
        compare(table.numberOfFeatures, count(next))
    }

    function test_reopeningEndsTheTables() {
        const feature = trees.feature("1")
        const attachments = feature.attachmentModel
        trees.queryFeatures({where: "1=1"})
        const spy = make(spyComponent, {target: survey, signalName: "pathChanged"})
        survey.useAdvancedSymbology = true
        compare(spy.count, 1)
        attachments.append(photo("a.txt", "a"))
        compare(feature.attributes.Name, "tree 1")
        compare(survey.geodatabaseFeatureTables[0].numberOfFeatures, "6")

        ignoreWarning(/Cannot open/)
        survey.path = photo("a.txt", "no database, but long enough").saveToFile(
                    TestFiles.url(TestFiles.temporaryFolder()), false)
        compare([survey.valid, survey.geodatabaseFeatureTables.length], [false, 0])
    }

    function test_featuresGoOnInAReopenedFile_data() {
        return [{ tag: "closed", reopen: path => { survey.path = ""; wait(0); survey.path = path } },
                { tag: "replaced", reopen: path => {
                    const bytes = TestFiles.readBytes(path)
                    TestFiles.remove(path)
                    TestFiles.writeBytes(path, bytes)
                    survey.path = path
                } },
                { tag: "another look", reopen: () => survey.useAdvancedSymbology = true }]
    }

    function test_featuresGoOnInAReopenedFile(row) {
        const feature = trees.feature("1"), photos = feature.attachmentModel
        for (const text of ["a", "b"]) {
            row.reopen(survey.path)
            const table = survey.geodatabaseFeatureTable("Trees")
            verify(feature.table === table)
            feature.setAttributeValue("Name", text)
            verify(feature.table.updateFeature("1", feature))
            compare(table.feature("1").attributes.Name, text)
            photos.append(photo(text, text))
        }
        tryCompare(photos, "count", 2)
        survey.path = TestGeodatabases.survey()
        tryVerify(() => feature.table === null)
    }

    function test_bindingsFollowAFeaturesTable() {
        const declared = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        const forms = [trees, declared].map(table => make(featureFormComponent, {feature: table.feature("1")}))
        const state = form => [!!form.table, form.canSave, form.hasSymbol]
        const path = survey.path
        compare(forms.map(state), [[true, true, true], [true, true, true]])
        survey.path = ""
        compare(forms.map(form => form.canSave), [false, false])
        survey.path = path
        tryVerify(() => forms[0].table === survey.geodatabaseFeatureTable("Trees"))
        compare(forms.map(state), [[true, true, true], [true, true, true]])
        survey.path = TestGeodatabases.survey()
        for (const form of forms)
            tryVerify(() => !form.table && !form.hasSymbol)

        const form = make(featureFormComponent, {feature: declared.createNewFeature({Name: "Elm"}, point(380000))})
        compare(form.uniqueId, "-1")
        compare(declared.addFeature(form.feature), form.uniqueId)
        verify(form.uniqueId !== "-1")
    }

    function test_aTableWhoseGeodatabaseIsTakenAway() {
        const table = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        const rows = table.numberOfFeatures
        table.geodatabase = null
        compare([table.geodatabaseFeatureTableValid, table.geodatabase.valid], [false, false])
        ignoreWarning(/The feature table is not initialized/)
        compare(table.addFeature({attributes: {Name: "Elm"}, geometry: point(380000).json}), "-1")
        table.geodatabase = survey
        compare([table.geodatabaseFeatureTableValid, table.numberOfFeatures], [true, rows])
    }

    function test_whatIsOpenGoesOnInAReopenedFile() {
        const table = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        const feature = table.feature("1")
        const attachments = feature.attachmentModel
        attachments.append(photo("a.txt", "a"))
        table.queryFeatures({})
        table.queryIds({})
        table.queryAttachmentInfos("1")
        table.retrieveAttachment("1", "1")
        table.queryRelated({objectIds: ["1"]})
        table.addAttachment("1", photo("b.txt", "b"))
        const path = survey.path
        survey.path = ""
        survey.path = path
        for (const query of ["queryFeatures", "queryIds", "queryAttachmentInfos", "retrieveAttachment", "queryRelated"])
            compare(table[query + "Status"], Enums.QueryFeaturesStatusErrored, query)
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        verify(feature.table === table)
        attachments.append(photo("c.txt", "c"))
        tryCompare(attachments, "count", 3)

        // What is stored otherwise is listed, too, and nothing that an app has let go of.
        table.deleteAttachment("1", attachments.getInfo(0).attachmentId)
        tryCompare(attachments, "count", 2)
        attachments.clear()
        table.addAttachment("1", photo("d.txt", "d"))
        tryCompare(table.feature("1").attachmentModel, "count", 3)
        compare(attachments.count, 0)
    }

    function test_whatAListOfPhotosHasAskedBeforeAnEditIsNoAnswerAfterIt() {
        const photos = trees.feature("1").attachmentModel
        Qt.callLater(() => { // by then the list has asked
            for (const end = Date.now() + 300; Date.now() < end;); // and its answer waits for the event loop
            trees.addAttachment("1", photo("a.txt", "a"))
            trees.queryAttachmentInfos("1")
        })
        tryCompare(trees, "queryAttachmentInfosStatus", Enums.QueryAttachmentInfosStatusCompleted)
        compare(trees.attachmentInfos.length, 1)
        tryCompare(photos, "count", 1)
    }

    function test_edits() {
        const oak = trees.createFeatureWithType(trees.featureTypes[0], point(380100))
        const plain = make(featureComponent, {attributes: {name: "plain"}})
        const ids = trees.addFeatures([oak, plain, {attributes: {Name: "json"}, geometry: point(1)}])
        compare([oak.uniqueId, plain.uniqueId], [ids[0], ids[1]])
        compare(trees.features(ids).map(each => each.attributes.Name || each.attributes.Height).sort(),
                [30, "json", "plain"])

        oak.setAttributeValue("Planted", new Date(5000))
        plain.attributes = {Name: null}
        verify(trees.updateFeatures([ids[0], ids[1]], [oak, plain]))
        compare(trees.feature(ids[0]).attributes.Planted, 5000)
        verify(!trees.feature(ids[1]).attributes.Name)
        verify(!trees.updateFeature(ids[0], 5))
        ignoreWarning(/Kind/)
        compare(trees.addFeature({attributes: {Kind: 70000}}), "-1")

        verify(trees.deleteFeatures([ids[0], "4"]))
        verify(!trees.deleteFeatures([ids[1], "4"]))
        verify(!trees.checkFeatureExists(ids[1]))
        compare(oak.attributes.Height, 30)
        compare([trees.addedFeatures.length, trees.deletedFeatures], [1, ["4"]])
        trees.clearEdits()
        compare([trees.numberOfFeatures, trees.checkFeatureExists(4)], ["6", true])
    }

    function test_manyEditsAreToldOnce() {
        const other = make(geodatabaseComponent, {path: survey.path}).geodatabaseFeatureTable("Trees")
        const rows = make(spyComponent, {target: trees, signalName: "rowsChanged"})
        const extent = make(spyComponent, {target: trees, signalName: "extentChanged"})
        wait(0)
        rows.clear()
        extent.clear()
        const right = trees.extent.xMax
        const ids = []
        for (let i = 0; i < 100; ++i)
            ids.push(other.addFeature({geometry: point(right + i)}))
        tryCompare(extent, "count", 1)
        compare([rows.count, trees.extent.xMax], [1, right + 99])

        verify(other.updateFeature(ids[5], {attributes: {Name: "renamed"}}))
        tryCompare(rows, "count", 2)
        compare(extent.count, 1)
    }

    function test_noPartOfAnEditIsDroppedSilently() {
        const place = x => KartixRuntime.createObject("Point", {json: point(x)})
        const id = trees.addFeature({geometry: place(380500), attributes: {Name: "here"}})
        compare(trees.feature(id).geometry.x, 380500)
        verify(trees.updateFeature(id, {geometry: place(380600)}))
        verify(trees.updateFeature(id, {geometry: null, attributes: {Name: "there"}}))
        compare(trees.feature(id).geometry.x, 380600)
        verify(trees.updateFeature(id, {attributes: {Name: ""}}))
        compare(trees.feature(id).attributes.Name, "")
        verify(trees.updateFeature(id, {attributes: {Name: "there"}}))
        verify(trees.updateFeature(id, {attributes: {Name: undefined}})) // is left out

        for (const odd of [{geometry: {latitude: 53, longitude: 13}}, {geometry: "here"},
                           {geometry: survey}, {attributes: {Name: ["a", "b"]}},
                           {attributes: {Name: survey}}]) {
            const feature = Object.assign({attributes: {Name: "odd"}, geometry: point(1)}, odd)
            compare(trees.addFeature(feature), "-1")
            verify(!trees.updateFeature(id, feature))
        }
        const tree = trees.feature("2"), planted = tree.attributes.Planted
        for (const odd of [{Planted: new Date("soon")}, {Height: NaN}]) {
            verify(!trees.updateFeature("2", {attributes: odd}))
            tree.attributes = odd
            verify(!trees.updateFeature("2", tree))
            tree.setAttributeValue(Object.keys(odd)[0], Object.values(odd)[0])
            verify(!trees.updateFeature("2", tree))
        }
        compare([trees.feature("2").attributes.Planted, trees.feature("2").attributes.Height], [planted, 4])
        verify(!trees.deleteFeatures([id, "undefined"]))
        compare([trees.numberOfFeatures, trees.feature(id).attributes.Name], ["7", "there"])
    }

    ListModel { id: form }
    QtObject { id: formObject; property string name: "object" }
    Repeater { id: formRows; model: form; Item { readonly property var row: model } }
    SpatialReference { id: degrees; wkid: 4326 }

    function bytes(...values) {
        const buffer = new ArrayBuffer(values.length)
        new Uint8Array(buffer).set(values)
        return buffer
    }

    // `name` is what the table has then; without one, the value is refused.
    function test_aValueIsStoredAsItIsOrRefused_data() {
        return [{ tag: "URL", value: Qt.resolvedUrl("file:///a.jpg"), name: "file:///a.jpg" },
                { tag: "bytes", value: bytes(0x6f, 0xc3, 0xa9), name: "oé" },
                { tag: "colour", value: Qt.rgba(1, 0, 0, 1), name: "#ff0000" },
                { tag: "bytes that are no text", value: bytes(0xff, 0xfe) },
                { tag: "point", value: Qt.point(1, 2) }, { tag: "object", value: { a: 1 } },
                { tag: "list", value: ["a"] }, { tag: "QtObject", value: formObject }]
    }

    function test_aValueIsStoredAsItIsOrRefused(row) {
        const before = trees.feature("2").attributes.Name, stored = row.name || before
        compare(trees.updateFeature("2", {attributes: {Name: row.value}}), "name" in row)
        compare(trees.feature("2").attributes.Name, stored)
        trees.updateFeature("2", {attributes: {Name: before}})
        const log = make(logComponent)
        for (const write of [tree => tree.setAttributeValue("Name", row.value),
                             tree => tree.attributes = Object.assign(tree.attributes, {Name: row.value})]) {
            const tree = trees.feature("2"), heard = log.warnings.length
            write(tree)
            compare(log.warnings.length - heard, row.name ? 0 : 1)
            verify(trees.updateFeature("2", tree))
            compare(trees.feature("2").attributes.Name, stored)
            trees.updateFeature("2", {attributes: {Name: before}})
        }
        const added = trees.createNewFeature({Name: row.value}, null)
        compare(added !== null, "name" in row)
        compare(trees.addFeature({attributes: {Name: row.value}}) !== "-1", "name" in row)
    }

    function test_aChangedCopyIsWarnedOfUnlessItsFeatureTakesAnEditBack() {
        const former = trees.feature("2"), values = former.attributes, log = make(logComponent)
        values.Name = "renamed"
        const warningsAt = update => {
            const heard = log.warnings.length
            verify(trees.updateFeature("2", update))
            return log.warnings.length - heard
        }
        compare([warningsAt({attributes: values}), warningsAt(former)], [0, 0])
        const present = trees.feature("2")
        present.attributes.Name = "lost"
        compare(warningsAt(present), 1)
        compare(present.attributes.Name, former.attributes.Name)
    }

    function test_attributesMayComeFromAModel() {
        form.clear()
        form.append({ Name: "row", Height: 2.5 })
        for (const [values, name] of [[form.get(0), "row"], [formRows.itemAt(0).row, "row"], [formObject, "object"]]) {
            verify(trees.updateFeature("2", {attributes: values}))
            compare(trees.feature("2").attributes.Name, name)
            const tree = trees.feature("3")
            tree.attributes = values
            verify(trees.updateFeature("3", tree))
            compare(trees.feature("3").attributes.Name, name)
            compare(trees.feature(trees.addFeature(trees.createNewFeature(values, point(1)))).attributes.Name, name)
        }
        compare(trees.feature("3").attributes.Height, 2.5)
    }

    function test_aPlaceIsInItsSpatialReference_data() {
        return [{ tag: "object", reference: degrees }, { tag: "text", reference: { wkid: "4326" } },
                { tag: "unknown", reference: { wkid: 999999 }, refused: true },
                { tag: "number", reference: 4326, refused: true }]
    }

    function test_aPlaceIsInItsSpatialReference(row) {
        const place = { x: 13.26, y: 53.55, spatialReference: row.reference }
        const id = trees.addFeature({ geometry: place, attributes: { Name: "here" } })
        compare(id === "-1", !!row.refused)
        compare(trees.updateFeature("2", { geometry: place }), !row.refused)
        verify(trees.feature("2").geometry.x > 300000)
        const around = { xmin: 13.25, ymin: 53.54, xmax: 13.27, ymax: 53.56, spatialReference: row.reference }
        trees.queryIds({ geometry: around, outSR: degrees })
        tryVerify(() => trees.queryIdsStatus !== Enums.QueryIdsStatusInProgress)
        compare(trees.queryIdsStatus === Enums.QueryIdsStatusErrored, !!row.refused)
        if (!row.refused)
            compare(Array.from(trees.queryIdsResults).sort().join(), id + ",2")
    }

    Component { id: referenceComponent; SpatialReference {} }

    function test_aPlaceWhoseReferenceHasGoneIsRefused() {
        const gone = referenceComponent.createObject(null, { wkid: 4326 })
        const places = [gone, make(referenceComponent), null].map(
                         spatialReference => ({ x: 13.26, y: 53.55, spatialReference }))
        verify(trees.addFeature({ geometry: places[0] }) !== "-1")
        gone.destroy()
        wait(0)
        for (const place of places) {
            ignoreWarning(/not known where the feature is/)
            compare(trees.addFeature({ geometry: place }), "-1")
            ignoreWarning(/not known where the feature is/)
            verify(!trees.updateFeature("2", { geometry: place }))
        }
        verify(trees.updateFeature("2", { geometry: { x: 390000, y: 5935000, spatialReference: undefined } }))
        compare(trees.feature("2").geometry.x, 390000)
    }

    function test_anEditThatWouldBeLostIsHeard() {
        const log = make(logComponent)
        const warnings = edit => {
            const before = log.warnings.length
            edit()
            return log.warnings.length - before
        }
        const tree = trees.feature("2")
        compare(warnings(() => trees.updateFeature("2", tree)), 0)
        compare(warnings(() => { tree.attributes.Name = "new"; trees.updateFeature("2", tree) }), 1)
        const both = 2 // the line that has changed only a copy, and the feature that is stored without that
        compare(warnings(() => { tree.geometry.x += 5; trees.updateFeature("2", tree) }), both)
        compare(warnings(() => trees.addFeature({ geometry: null, attributes: { Name: "nowhere" } })), 1)
        compare(warnings(() => trees.addFeature({ attributes: { Name: "nowhere" } })), 0)
    }

    function test_aFileIsWholeOnceItsPathIsTakenAway() {
        const path = survey.path
        for (const id of ["1", "2"])
            verify(trees.deleteFeature(id))
        const declared = make(tableComponent, {geodatabase: survey, featureServiceLayerName: "Trees"})
        survey.path = ""
        verify(!trees.deleteFeature("3") && !declared.deleteFeature("3") && !declared.geodatabaseFeatureTableValid)
        const copy = TestFiles.temporaryFolder() + "/copy.geodatabase"
        const bytes = TestFiles.readBytes(path)
        compare(new Uint8Array(bytes)[18], 1) // it can be read without a log beside it
        TestFiles.writeBytes(copy, bytes)
        compare(make(geodatabaseComponent, {path: copy}).geodatabaseFeatureTable("Trees").numberOfFeatures, "4")
        survey.path = copy
        compare([declared.numberOfFeatures, declared.deleteFeature("3")], ["4", true])
    }

    function test_iteratorsOutliveTheirResults() {
        trees.queryFeatures(make(queryComponent, {where: "Kind = 2"}))
        tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        const iterator = trees.queryFeaturesResult.iterator
        trees.queryFeatures({outStatistics: [{statisticType: "sum", onStatisticField: "Height",
                                              outStatisticFieldName: "total"}]})
        tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        collect()
        const names = []
        iterator.each(feature => names.push(feature.attributes.Name))
        compare(names, ["tree 2", "tree 4", "tree 6"])
        compare(iterator.next(), null)
        compare(iterator.first().uniqueId, "2")
        verify(iterator.featureTable === trees)
        compare(trees.queryFeaturesResult.iterator.first(), {total: 42})
    }

    function test_eachPassesOverWhatIsDeleted() {
        trees.queryFeatures({})
        tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        verify(trees.deleteFeature("2"))
        const ids = []
        trees.queryFeaturesResult.iterator.each(feature => ids.push(feature.uniqueId))
        compare(ids, ["1", "3", "4", "5", "6"])
    }

    function test_anExceptionEndsEachAndReachesTheCaller() {
        for (const query of [{}, {outStatistics: [{statisticsType: Enums.StatisticsTypeSum,
                                                   onStatisticField: "Height", outStatisticFieldName: "total"}]}]) {
            trees.queryFeatures(query)
            tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
            for (const thrown of [new TypeError("slip"), "text", undefined]) {
                const seen = []
                let caught = "nothing"
                try {
                    trees.queryFeaturesResult.iterator.each(row => { seen.push(row); throw thrown })
                } catch (error) {
                    caught = error
                }
                verify(caught === thrown)
                compare(seen.length, 1)
            }
        }
    }

    // The names are those of a Query's properties or of its JSON.
    function test_aPlainObjectIsAWholeQuery() {
        const last = {fieldName: "Height", order: Enums.OrderByFieldsDescending}
        for (const query of [{maxFeatures: 2, orderByFields: [last]},
                             {maxFeatures: 2, orderByFields: ["Height DESC"]},
                             {maxFeatures: 2, orderByFields: "Height DESC", outFields: ["Name"]}]) {
            trees.queryIds(query)
            tryCompare(trees, "queryIdsStatus", Enums.QueryIdsStatusCompleted)
            compare(trees.queryIdsResults, [6, 5])
            verify(trees.queryIdsResults === trees.queryIdsResults)
        }
        ignoreWarning(/A query has no member "wher"/)
        trees.queryIds({wher: "Height < 5"})
        tryCompare(trees, "queryIdsStatus", Enums.QueryIdsStatusCompleted)
    }

    function test_aPlainQuerysObjectsMayBePlainToo() {
        const wgs84 = Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; SpatialReference { wkid: 4326 }", test)
        for (const out of [{outSpatialReference: {wkid: 4326}}, {outSpatialReference: 4326},
                           {outSpatialReference: wgs84}, {outSR: 4326}, {outSR: {wkid: 4326}}]) {
            trees.queryFeatures(out)
            tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
            const place = trees.queryFeaturesResult.iterator.first().geometry
            verify(place.x > 13 && place.x < 14, JSON.stringify(out))
        }
        trees.queryFeatures({outSpatialReference: {wkid: 1}})
        tryCompare(trees, "queryFeaturesStatus", Enums.QueryFeaturesStatusErrored)
    }

    function test_aQueryStartedOnAnErrorGetsItsOwnAnswer() {
        const statuses = []
        trees.queryIdsStatusChanged.connect(() => {
            statuses.push(trees.queryIdsStatus)
            if (trees.queryIdsStatus === Enums.QueryIdsStatusErrored)
                trees.queryIds({where: "Height < 5"})
        })
        trees.queryIds({where: "Colour = 1"})
        trees.queryIds({where: "1=1"})
        tryCompare(trees, "queryIdsStatus", Enums.QueryIdsStatusCompleted)
        compare(statuses, [1, 3, 1, 2])
        compare(trees.queryIdsResults, [1, 2])
        verify(trees.queryIdsError.includes("Colour"))
    }

    function test_relatedRecords() {
        const visits = trees.relationships[0].relatedTable
        visits.queryRelated({relationshipId: 0, objectIds: "1,3"})
        tryCompare(visits, "queryRelatedStatus", Enums.QueryRelatedStatusCompleted)
        collect()
        const third = visits.relatedResults["3"]
        compare(visits.relatedResults["1"].iterator.next().attributes.Name, "tree 2")
        visits.queryRelated({relationshipId: 4, objectIds: "1"})
        tryCompare(visits, "queryRelatedStatus", Enums.QueryRelatedStatusErrored)
        compare(visits.relatedError, "Relationship ID does not exist.")
        visits.queryRelated({relationshipId: 0, objectIds: "9"})
        tryCompare(visits, "queryRelatedStatus", Enums.QueryRelatedStatusCompleted)
        collect()
        compare(third.iterator.next().attributes.Name, "tree 1")
    }

    function test_aTextIsNoQuery() { // and would find everything
        trees.queryIds("Height > 5")
        compare(trees.queryIdsStatus, Enums.QueryIdsStatusErrored)
        verify(/Neither a Query/.test(trees.queryIdsError), trees.queryIdsError)
    }

    function test_aTextIsLookedForInTheFieldThatNamesFeatures() {
        trees.queryIds({text: "TREE 2", where: "Height > 0 OR 1=1"})
        tryCompare(trees, "queryIdsStatus", Enums.QueryIdsStatusCompleted)
        compare(trees.queryIdsResults, [2])
        // The records name no such field.
        const visits = trees.relationships[0].relatedTable
        visits.queryIds({text: "a"})
        tryCompare(visits, "queryIdsStatus", Enums.QueryIdsStatusErrored)
        verify(/Use `where`/.test(visits.queryIdsError), visits.queryIdsError)
    }

    function test_aRefusedCallTellsWhy_data() {
        const tree = { attributes: { Name: "ash" }, geometry: point(393000) }
        return [
            { tag: "no such field", call: () => trees.addFeature({ attributes: { Nme: "ash" } }), reason: /"Nme"/ },
            { tag: "a bad value", call: () => trees.updateFeature("1", { attributes: { Height: "tall" } }), reason: /tall/ },
            { tag: "bare values", call: () => trees.updateFeature("1", { Height: 9 }), reason: /in Height/ },
            { tag: "no place yet", call: () => trees.addFeature({ geometry: { x: NaN, y: NaN } }), reason: /no coordinates/ },
            { tag: "half a place", call: () => trees.addFeature({ geometry: { x: 1 } }), reason: /geometry/ },
            { tag: "an empty Point", call: () => trees.addFeature({ geometry: KartixRuntime.createObject("Point") }),
              reason: /geometry/ },
            { tag: "no feature", call: () => trees.addFeature(undefined), reason: /Neither a Feature/ },
            { tag: "no such row", call: () => trees.updateFeature("99", tree), reason: /no feature with the id 99/ },
            { tag: "a field that is not there", call: () => trees.updateFeature("1", { attributes: { Nme: null } }),
              reason: /"Nme"/ },
            { tag: "no row to delete", call: () => trees.deleteFeature("99"), reason: /no feature with the id 99/ },
            { tag: "no id", call: () => trees.deleteFeature("ash"), reason: /"ash"/ },
            { tag: "too few ids", call: () => trees.updateFeatures(["1"], [tree, tree]), reason: /2 features for 1/ },
            { tag: "no attachment", call: () => trees.addAttachment("1", null), reason: /attachment is null/ },
            { tag: "no template", call: () => trees.createFeatureWithTemplate(null, tree.geometry), reason: /template is null/ }
        ]
    }

    function test_aRefusedCallTellsWhy(row) {
        const errors = []
        const listen = error => errors.push(error.description)
        trees.error.connect(listen)
        row.call()
        trees.error.disconnect(listen)
        compare([errors.length, row.reason.test(errors[0])], [1, true], errors.join())
    }

    Component {
        id: photosComponent
        Repeater { delegate: Item { readonly property string url: model.attachmentUrl } }
    }
    Component { id: portalComponent; Portal {} }

    // A list asks as soon as it hears of a file, and the answer may come after that was closed.
    function test_noAnswerComesFromAClosedFile() {
        const path = survey.path, rows = []
        const table = make(tableComponent, { geodatabase: survey, featureServiceLayerId: trees.featureServiceLayerId })
        table.featureTableStatusChanged.connect(() => table.queryFeatures({ where: "1=1" }))
        table.queryFeaturesStatusChanged.connect(() => {
            if (table.queryFeaturesStatus === Enums.QueryFeaturesStatusCompleted)
                table.queryFeaturesResult.iterator.each(() => rows.push(survey.path))
        })
        for (let round = 0; round < 40; ++round) {
            survey.path = path
            wait(round)
            survey.path = ""
            wait(1)
        }
        verify(rows.length > 0 && !rows.includes(""))
    }

    function test_noPhotoStaysBehindItsUser_data() {
        return [{ tag: "closed", leave: () => survey.path = "" },
                { tag: "signed out", leave: () => make(portalComponent).signOut() }]
    }
    function test_noPhotoStaysBehindItsUser(row) {
        const photos = trees.feature("1").attachmentModel
        photos.append(photo("a.txt", "a"))
        tryVerify(() => photos.isDataLocal(0))
        const view = make(photosComponent, { model: photos })
        const path = view.itemAt(0).url.replace("file://", "")
        row.leave()
        wait(0)
        verify(TestFiles.exists(path)) // it is still shown
        view.model = null
        tryVerify(() => !TestFiles.exists(path))
        compare(textAt(photos.get(0).attachmentUrl), "a")
    }

    function test_attachmentsOfATable() {
        trees.addAttachment("1", make(attachmentComponent))
        compare(trees.addAttachmentStatus, Enums.AttachmentEditStatusInProgress)
        tryCompare(trees, "addAttachmentStatus", Enums.AttachmentEditStatusErrored)
        compare(trees.addAttachmentResult.error.description, "Cannot add a zero-byte attachment.")

        trees.addAttachment("1", photo("a.txt", "bark"))
        const log = make(logComponent)
        trees.addAttachment("1", photo("lost.txt", "leaf"))
        verify(log.warnings.join().includes("an addAttachment operation currently in progress"))
        tryCompare(trees, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        const id = trees.addAttachmentResult.attachmentObjectId
        compare(trees.addAttachmentResult.globalId, trees.feature("1").attributes.GlobalID)
        trees.updateAttachment("1", id, make(attachmentComponent, {name: "b.txt"}))
        tryCompare(trees, "updateAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        trees.retrieveAttachment("1", id)
        tryCompare(trees, "retrieveAttachmentStatus", Enums.RetrieveAttachmentStatusCompleted)
        collect()
        const retrieved = trees.retrieveAttachmentResult
        const url = retrieved.attachmentUrl.toString()
        compare([retrieved.name, textAt(url)], ["b.txt", "bark"])
        retrieved.loadFromFile(photo("c.txt", "leaf").attachmentUrl, "text/plain")
        compare(textAt(retrieved.attachmentUrl), "leaf")
        verify(!TestFiles.exists(url.replace("file://", "")))

        trees.deleteAttachment("1", id)
        trees.queryAttachmentInfos("1")
        tryCompare(trees, "queryAttachmentInfosStatus", Enums.QueryAttachmentInfosStatusCompleted)
        compare(trees.attachmentInfos, [])
        trees.deleteAttachment("1", id)
        tryCompare(trees, "deleteAttachmentStatus", Enums.AttachmentEditStatusErrored)
    }

    function test_anEmptyAttachmentHasNoAddress() {
        const log = make(logComponent)
        compare(make(attachmentComponent).attachmentUrl.toString(), "")
        compare(log.warnings, [])
    }

    function test_anAttachmentShowsWhateverItsName() {
        for (const name of ["Front 1/2.txt", "../../up.txt", "..", "n".repeat(300) + ".txt"]) {
            const attachment = photo("a.txt", "bark")
            attachment.name = name
            const url = attachment.attachmentUrl.toString()
            compare([name, textAt(url), attachment.name], [name, "bark", name])
            verify(!decodeURIComponent(url).includes("/.."), url)
        }
        const half = photo("a.txt", "bark")
        half.name = "Front 1/2.txt"
        verify(half.attachmentUrl.toString().endsWith("/Front 1_2.txt"), half.attachmentUrl)
    }

    function test_aPictureThatWouldFillTheMemoryIsNotShown() {
        // The head of a PNG with 30,000 x 30,000 pixels.
        const head = "89504e470d0a1a0a0000000d49484452000075300000753008060000006627f8ba0000000b494441" +
                     "54789c6360c00400001400017dfe1eee"
        const path = TestFiles.temporaryFolder() + "/a.png"
        TestFiles.writeBytes(path, Uint8Array.from(head.match(/../g), digits => parseInt(digits, 16)).buffer)
        const picture = make(attachmentComponent)
        verify(picture.loadFromFile(TestFiles.url(path), "image/png"))
        compare(picture.attachmentUrl.toString(), "")
    }

    function test_severalPhotosAreStoredInALoop() {
        const photos = trees.feature("1").attachmentModel
        for (const name of ["a", "b", "c"])
            photos.append(photo(name + ".txt", name))
        compare(photos.count, 3)
        for (let row = 0; row < 3; ++row)
            photos.set(row, photo("new " + row + ".txt", "new"))
        const stored = trees.feature("1").attachmentModel
        tryCompare(stored, "count", 3)
        compare([0, 1, 2].map(row => stored.getInfo(row).name).sort(), ["new 0.txt", "new 1.txt", "new 2.txt"])
        tryVerify(() => [0, 1, 2].every(photos.isDataLocal))

        // One of another feature may have the same id.
        const feature = trees.feature("2")
        const errors = make(spyComponent, {target: feature, signalName: "error"})
        feature.attachmentModel.append(photos.get(0))
        feature.attachmentModel.append(make(attachmentComponent))
        compare([feature.attachmentModel.count, errors.count], [1, 1])
        verify(errors.signalArguments[0][0].description.includes("zero-byte"))
    }

    function test_photosStayWhenNobodyHoldsTheirFeature() {
        const list = make(photoListComponent, {table: trees})
        const held = trees.feature("2").attachmentModel
        for (let i = 0; i < 2; ++i) {
            gc()
            wait(0)
        }
        list.model.append(photo("a.txt", "a"))
        compare(list.count, 1)
        held.append(photo("b.txt", "b"))
        tryVerify(() => held.isDataLocal(0))
        const moved = held.get(0)
        held.remove(0)
        list.model.append(moved)
        compare([held.count, list.count], [0, 2])
    }

    function test_aBatchEndsAtTheFirstRefusal_data() {
        return [{tag: "value", bad: {attributes: {Height: "tall"}}},
                {tag: "place", bad: {geometry: {x: NaN, y: 1}}},
                {tag: "date", bad: {attributes: {Planted: new Date(NaN)}}}]
    }

    function test_aBatchEndsAtTheFirstRefusal(row) {
        const good = {geometry: point(1), attributes: {Name: "good"}}
        const errors = make(spyComponent, {target: trees, signalName: "error"})
        const ids = trees.addFeatures([good, Object.assign({}, good, row.bad), good])
        compare([ids[0] === "-1", ids.slice(1), errors.count], [false, ["-1", "-1"], 1])
        compare(trees.numberOfFeatures, "7")
        survey.path = ""
        compare(trees.addFeatures([good, good]), ["-1", "-1"])
    }

    function test_modelsOfOneTableKeepApart() {
        const features = trees.features(["1", "2", "1"]).concat([trees.feature("1")])
        const first = features[0].attachmentModel
        const second = features[1].attachmentModel
        first.append(photo("a.txt", "one"))
        second.append(photo("b.txt", "two"))
        tryVerify(() => first.isDataLocal(0) && second.isDataLocal(0))
        compare([first.count, textAt(first.get(0).attachmentUrl)], [1, "one"])
        compare([second.count, second.getInfo(0).name], [1, "b.txt"])

        // A row that was never fetched is replaced too.
        const again = features[2].attachmentModel
        tryCompare(again, "count", 1)
        verify(again.setData(again.index(0, 0), photo("c.txt", "three"), Qt.EditRole))
        tryVerify(() => again.isDataLocal(0))
        first.refresh()
        tryCompare(first, "count", 1)
        compare(first.getInfo(0).name, "c.txt")

        first.remove(0, 2)
        compare(first.count, 1)
        first.remove(0)
        tryVerify(() => {
            trees.queryAttachmentInfos("1")
            tryCompare(trees, "queryAttachmentInfosStatus", Enums.QueryAttachmentInfosStatusCompleted)
            return trees.attachmentInfos.length === 0
        })
    }
}
