import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

SyncTestCase {
    id: test
    name: "GeodatabaseSyncTask"

    ScriptedServer { id: stranger }
    Component { id: attachments; GeodatabaseAttachment {} }
    Component { id: infoTasks; ServiceInfoTask {} }
    Component {
        id: badges

        QtObject {
            property Geodatabase geodatabase
            readonly property bool isShown: geodatabase.hasLocalEdits
        }
    }
    Component {
        id: declaredParameters

        GenerateGeodatabaseParameters {
            id: parameters

            property int least: 2

            layerIds: [0, 2]
            syncModel: Enums.SyncModelGeodatabase

            LayerQuery {
                layerId: 0
                queryOption: Enums.QueryOptionUseFilter
                where: "Count >= " + parameters.least
            }
        }
    }

    function textsBelow(place) {
        return TestFiles.list(place).map(name => /Request$|^[{\d]/.test(name)
                                         ? textsBelow(place + "/" + name)
                                         : TestFiles.readText(place + "/" + name)).join("\n")
    }

    function photo(name, text) {
        const made = createTemporaryObject(attachments, test)
        TestFiles.writeText(folder + "/" + name, text || "Grüße")
        made.loadFromFile(folder + "/" + name, "text/plain")
        TestFiles.remove(folder + "/" + name)
        return made
    }

    function test_editsOfBothSidesMeet_data() { return models }
    function test_editsOfBothSidesMeet(row) {
        const geodatabase = generate(row.model)
        verify(geodatabase.isSyncEnabled && !geodatabase.hasLocalEdits)
        compare(geodatabase.serviceUrl, service.url())
        compare(geodatabase.syncModel,
                row.model === "perLayer" ? Enums.SyncModelLayer : Enums.SyncModelGeodatabase)

        const badge = createTemporaryObject(badges, test, { geodatabase: geodatabase })
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        table.addAttachment(note(geodatabase, "mine"), photo("photo.txt"))
        verify(table.updateFeature("1", { attributes: { Note: "changed" } }))
        verify(table.deleteFeature("3"))
        service.edit(0, { Note: "theirs", geometry: { x: 1476010, y: 7086000 } })
        verify(geodatabase.hasLocalEdits)
        tryCompare(badge, "isShown", true)

        const uploaded = []
        task.geodatabaseSyncStatusInfoChanged.connect(() => {
            const info = task.geodatabaseSyncStatusInfo
            if (info.status === Enums.GeodatabaseStatusUploadingDelta)
                uploaded.push(info.deltaUploadProgress / info.deltaSize)
        })
        sync(geodatabase, completed)
        compare(serviceNotes(), ["changed", "mine", "observation 2", "theirs"])
        compare(localNotes(geodatabase), serviceNotes())
        compare(service.attachments("ATT_NAME = 'photo.txt'").map(file => file.text), ["Grüße"])
        compare([uploaded[0], uploaded.pop()], [0, 1])
        const last = task.geodatabaseSyncStatusInfo
        compare(last.updateUrl, service.url() + "/jobs/" + last.jobId)
        verify(!geodatabase.hasLocalEdits)
        tryCompare(badge, "isShown", false)
        compare(leftovers(), [])

        sync(geodatabase, completed)
        compare(service.requestCount("RegisterUpload"), 1)

        task.unregisterGeodatabase(geodatabase)
        compare([errors, service.replicaIds()], [[], []])
        task.unregisterGeodatabase(geodatabase)
        compare(task.geodatabaseSyncStatusInfo.status, Enums.GeodatabaseStatusFailed)
        compare(errors.length, 1)
    }

    function test_theLogNamesRowsByTheirIdsHere() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", test)
        const geodatabase = generate()
        service.remove(0, service.rows(0)[2].GlobalID)
        sync(geodatabase, completed)
        verify(log.messages.some(line => /receives Observations: deleted 1 \(3\)/.test(line)))
    }

    // The upload takes effect only now that it is named again.
    function loseAnswerAgain(geodatabase) {
        service.troubleNext("ApplyUpload", "Cut", "After")
        sync(geodatabase, errored)
    }

    function test_whatOthersHaveChangedStays_data() { return models }
    function test_whatOthersHaveChangedStays(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const globalId = service.rows(0, "OBJECTID = 1")[0].GlobalID
        const troubles = [null, ["RegisterUpload", "LoginPage"], ["Download", "CutBody"], ["ApplyUpload", "Busy"],
                          ["ApplyUpload", "Cut"], ["ApplyUpload", "Cut", "Before", 1]]
        for (const trouble of troubles) {
            const x = 1476333 + 111 * troubles.indexOf(trouble)
            table.updateFeature("1", { attributes: { Note: "mine " + x } })
            if (trouble) { // also while an upload or a download waits to go on, or may have arrived
                service.edit(0, { GlobalID: globalId, Count: 5 + troubles.indexOf(trouble) })
                service.troubleNext(...trouble)
                sync(geodatabase, errored)
            }
            service.edit(0, { GlobalID: globalId, Note: "theirs", geometry: { x: x, y: 7086000 } })
            if (trouble && trouble.length === 4)
                loseAnswerAgain(geodatabase)
            sync(geodatabase, completed)
            const [found] = service.rows(0, "OBJECTID = 1")
            compare([found.Note, Math.round(found.geometry.x)], ["mine " + x, x])
            compare([table.feature("1").attributes.Note, Math.round(table.feature("1").geometry.x)],
                    ["mine " + x, x])
        }
    }

    function test_nobodysFileGoesWithAnothers_data() {
        return [].concat(...[undefined, "forgotten", "unanswered", "unanswered twice", "unanswered and forgotten"].map(trouble => [].concat(
            ...models.map(({ tag, model }) => [
                { tag: "replaced twice, " + tag, model, trouble, edit: "updateAttachment", left: ["mine", "theirs"] },
                { tag: "replaced and deleted, " + tag, model, trouble, edit: "deleteAttachment", left: ["theirs"] }
            ])))).map(row => Object.assign(row, { tag: row.tag + (row.trouble ? ", " + row.trouble : "") }))
    }
    function test_nobodysFileGoesWithAnothers(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const names = () => service.attachments().map(file => file.ATT_NAME).sort()
        const [file] = service.attachments()
        table.queryAttachmentInfos("1")
        tryCompare(table, "queryAttachmentInfosStatus", completed)
        table[row.edit]("1", table.attachmentInfos[0].attachmentId, photo("mine"))
        if (/unanswered/.test(row.trouble)) {
            service.troubleNext("ApplyUpload", "Cut")
            sync(geodatabase, errored)
        }
        service.editAttachment({ GLOBALID: file.GLOBALID, ATT_NAME: "theirs", DATA: "theirs" })
        if (/twice/.test(row.trouble))
            loseAnswerAgain(geodatabase)
        if (/forgotten/.test(row.trouble)) {
            task.unregisterGeodatabase(geodatabase)
            generate(row.model)
        }
        sync(geodatabase, completed)
        compare([names(), geodatabase.hasLocalEdits], [row.left, false])
        table.queryAttachmentInfos("1")
        tryVerify(() => String(Array.from(table.attachmentInfos).map(info => info.name).sort())
                        === String(row.left))
    }

    // One whose upload has not arrived, or has, gives up, and colleagues keep what they have entered.
    function test_whatIsPutBackAfterALostAnswerLeavesOthersTheirs_data() {
        return [].concat(...models.map(({ tag, model }) => [].concat(...["Before", "After"].map(lost => [
            { tag: "by hand, " + lost + ", " + tag, model, lost },
            { tag: "clearEdits, " + lost + ", " + tag, model, lost, clears: true }
        ]))))
    }
    function test_whatIsPutBackAfterALostAnswerLeavesOthersTheirs(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const globalId = service.rows(0, "OBJECTID = 1")[0].GlobalID
        const [file] = service.attachments()
        table.queryAttachmentInfos("1")
        tryCompare(table, "queryAttachmentInfosStatus", completed)
        const id = table.attachmentInfos[0].attachmentId
        const old = table.feature("1").json
        table.updateFeature("1", { attributes: { Note: "mine", Count: 7 } })
        table.updateAttachment("1", id, photo("mine"))
        service.troubleNext("ApplyUpload", "Cut", row.lost, 1)
        sync(geodatabase, errored)
        service.edit(0, { GlobalID: globalId, Note: "theirs", Status: "closed" })
        service.editAttachment({ GLOBALID: file.GLOBALID, ATT_NAME: "theirs", DATA: "theirs" })
        if (row.clears) {
            table.clearEdits()
        } else {
            table.updateFeature("1", old)
            table.updateAttachment("1", id, photo(file.ATT_NAME, "412 cm"))
        }
        compare(table.feature("1").attributes.Note, "observation 1")
        sync(geodatabase, completed)
        const [kept] = service.rows(0, "OBJECTID = 1"), own = table.feature("1").attributes
        compare([kept.Note, kept.Count, kept.Status], ["theirs", 1, "closed"])
        compare([own.Note, own.Count, own.Status], ["theirs", 1, "closed"])
        compare([service.attachments().map(file => file.ATT_NAME), geodatabase.hasLocalEdits], [["theirs"], false])
    }

    function test_anUploadAloneSparesWhatOthersHaveChanged_data() { return models }
    function test_anUploadAloneSparesWhatOthersHaveChanged(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const [file] = service.attachments()
        table.queryAttachmentInfos("1")
        tryCompare(table, "queryAttachmentInfosStatus", completed)
        table.updateFeature("1", { attributes: { Note: "mine" } })
        table.updateAttachment("1", table.attachmentInfos[0].attachmentId, photo("mine"))
        service.edit(0, { GlobalID: service.rows(0, "OBJECTID = 1")[0].GlobalID, Count: 7 })
        service.editAttachment({ GLOBALID: file.GLOBALID, ATT_NAME: "theirs", DATA: "theirs" })
        sync(geodatabase, completed, Enums.SyncDirectionUpload)
        const [found] = service.rows(0, "OBJECTID = 1")
        compare([found.Note, found.Count, geodatabase.hasLocalEdits], ["mine", 7, false])
        compare(service.attachments().map(file => file.ATT_NAME).sort(), ["mine", "theirs"])
    }

    // The upload has gone over what others had changed before, and nobody has heard of it.
    function test_whatAnUploadWithoutAnswerHasGoneOverComesBack_data() {
        return [].concat(...models.map(({ tag, model }) => [
            { tag: "taken back, " + tag, model, clears: true },
            { tag: "taken back, new copy, " + tag, model, clears: true, renews: true },
            { tag: "new copy, " + tag, model, renews: true }
        ]))
    }
    function test_whatAnUploadWithoutAnswerHasGoneOverComesBack(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const [first, second] = service.rows(0).map(feature => feature.GlobalID)
        const valuesThere = () => service.rows(0).slice(0, 2).map(feature => [feature.Note, feature.Count])
        service.edit(0, { GlobalID: first, Note: "theirs", Count: 7 })
        service.edit(0, { GlobalID: second, Count: 8 })
        table.updateFeature("1", { attributes: { Note: "mine" } })
        table.updateFeature("2", { attributes: { Note: "also mine" } })
        service.troubleNext("ApplyUpload", "Cut", "After", 1)
        sync(geodatabase, errored, Enums.SyncDirectionUpload)
        compare(valuesThere(), [["mine", 1], ["also mine", 2]])
        if (row.clears)
            table.clearEdits()
        if (row.renews) {
            task.unregisterGeodatabase(geodatabase)
            generate(row.model)
            if (row.clears) // there is nothing to take back any more
                service.edit(0, { GlobalID: second, Note: "later" })
        }
        sync(geodatabase, completed)
        const takenBack = [["theirs", 7], [row.renews ? "later" : "observation 2", 8]]
        compare(valuesThere(), row.clears ? takenBack : [["mine", 7], ["also mine", 8]])
        compare([localNotes(geodatabase), geodatabase.hasLocalEdits], [serviceNotes(), false])
    }

    // The parameters are from before another sync, as those of one that was cancelled while it stored its rows.
    function test_aSyncBeginsWhereTheLastHasEnded_data() { return models }
    function test_aSyncBeginsWhereTheLastHasEnded(row) {
        const geodatabase = generate(row.model)
        const parameters = geodatabase.syncGeodatabaseParameters
        const feature = service.edit(0, { Note: "theirs", geometry: { x: 1476010, y: 7086000 } })
        const file = service.editAttachment({ REL_GLOBALID: feature, ATT_NAME: "theirs", CONTENT_TYPE: "text/plain", text: "theirs" })
        for (const change of [() => {}, () => service.removeAttachment(file)]) {
            change()
            task.syncGeodatabase(parameters, geodatabase)
            ends("sync", completed)
        }
        compare([service.attachments("ATT_NAME = 'theirs'").length, geodatabase.hasLocalEdits], [0, false])
    }

    function test_oneDirectionAtATime_data() { return models }
    function test_oneDirectionAtATime(row) {
        const geodatabase = generate(row.model)
        note(geodatabase, "mine")
        service.edit(0, { Note: "theirs" })
        sync(geodatabase, completed, Enums.SyncDirectionDownload)
        verify(localNotes(geodatabase).includes("theirs") && !serviceNotes().includes("mine"))

        service.edit(0, { Note: "later" })
        sync(geodatabase, completed, Enums.SyncDirectionUpload)
        verify(serviceNotes().includes("mine") && !geodatabase.hasLocalEdits)
        verify(!localNotes(geodatabase).includes("later"))

        sync(geodatabase, completed)
        compare(localNotes(geodatabase), serviceNotes())
    }

    function test_editsOfALayerThatOnlyDownloadsStayPending() {
        const geodatabase = generate("perLayer")
        note(geodatabase, "seen")
        note(geodatabase, "visited", 2)
        const parameters = geodatabase.syncGeodatabaseParameters
        const layers = []
        for (let i = 0; i < parameters.layerSyncInfos.length; ++i) {
            layers.push(parameters.layerSyncInfos[i])
            if (layers[i].layerId === 2)
                layers[i].syncDirection = Enums.SyncDirectionDownload
        }
        parameters.layerSyncInfos = layers
        task.syncGeodatabase(parameters, geodatabase)
        ends("sync", completed)
        verify(serviceNotes().includes("seen") && geodatabase.hasLocalEdits)
        compare(serviceNotes(2), ["first", "second"])
        sync(geodatabase, completed)
        compare(serviceNotes(2), ["first", "second", "visited"])
    }

    function test_aLayerLeftOutOfASyncCatchesUpLater() {
        const geodatabase = generate("perLayer")
        service.edit(0, { Note: "since" })
        const parameters = geodatabase.syncGeodatabaseParameters
        parameters.layerSyncInfos = Array.from(parameters.layerSyncInfos).filter(info => info.layerId === 2)
        task.syncGeodatabase(parameters, geodatabase)
        ends("sync", completed)
        sync(geodatabase, completed)
        compare(localNotes(geodatabase), serviceNotes())
    }

    function test_refusedEditsAreReportedThoughTheFirstDownloadBreaks() {
        const geodatabase = generate()
        service.refuseRows({ Note: "rude" })
        note(geodatabase, "kind")
        const id = note(geodatabase, "rude")
        service.troubleNext("Download", "CutBody")
        sync(geodatabase, errored)
        sync(geodatabase, completed)
        const refused = task.syncErrors.featureEditErrors
        compare(refused.length, 1)
        compare([refused[0].layerId, refused[0].objectId, refused[0].editOperation, refused[0].error.code],
                [0, id, Enums.EditOperationAdd, 1000])
        compare(service.requestCount("Synchronize"), 2) // for what is new since
    }

    function refusals() {
        const errors = task.syncErrors
        return errors ? Array.from(errors.featureEditErrors).concat(Array.from(errors.attachmentEditErrors))
                      : []
    }

    // One that only uploads is not told what was refused, and asks.
    function test_whatIsRefusedIsSentUntilItIsTaken_data() {
        return models.concat({ tag: "one direction", model: "perLayer", direction: Enums.SyncDirectionUpload })
    }
    function test_whatIsRefusedIsSentUntilItIsTaken(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const id = note(geodatabase, "rude")
        table.addAttachment(id, photo("large"))
        note(geodatabase, "kind")
        const visits = geodatabase.geodatabaseFeatureTableByLayerId(2)
        visits.addFeature({ attributes: { Note: "third",
                                          ObservationID: table.feature(id).attributeValue("GlobalID") } })
        service.refuseRows({ Note: "rude" })
        for (let round = 0; round < 2; ++round) {
            sync(geodatabase, completed, row.direction)
            verify(refusals().some(error => error.objectId === id && error.error.code === 1000))
            verify(geodatabase.hasLocalEdits)
        }
        compare(localNotes(geodatabase, 2), ["first", "second", "third"])

        table.updateFeature(id, { attributes: { Note: "polite" } })
        sync(geodatabase, completed, row.direction)
        compare(refusals(), [])
        verify(!geodatabase.hasLocalEdits)
        compare(serviceNotes(2), ["first", "second", "third"])
        compare(service.attachments("ATT_NAME = 'large'").length, 1)
        const observation = service.rows(0, "Note = 'polite'")[0]
        compare(service.rows(2, "Note = 'third'")[0].ObservationID, observation.GlobalID)
    }

    function test_aRefusedDeletionLeavesEverythingWithTheService_data() { return models }
    function test_aRefusedDeletionLeavesEverythingWithTheService(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        table.addAttachment("2", photo("large"))
        sync(geodatabase, completed)
        service.refuseRows({ Note: "observation 2" })
        verify(table.deleteFeature("2"))
        compare(localNotes(geodatabase, 2), [])
        for (let round = 0; round < 2; ++round) {
            sync(geodatabase, completed)
            compare(refusals().map(error => [error.editOperation, error.objectId]),
                    [[Enums.EditOperationDelete, "2"]])
            compare(serviceNotes(2), ["first", "second"])
            compare(service.attachments("ATT_NAME = 'large'").length, 1)
        }
        table.clearEdits()
        verify(!geodatabase.hasLocalEdits)
        compare(localNotes(geodatabase, 2), ["first", "second"])

        service.refuseRows()
        table.deleteFeature("2")
        for (const direction of [Enums.SyncDirectionUpload, Enums.SyncDirectionBidirectional]) {
            sync(geodatabase, completed, direction)
            verify(!geodatabase.hasLocalEdits)
            compare([serviceNotes(2), refusals()], [[], []])
        }
    }

    // Somebody deletes a feature, while a colleague inspects it.
    function test_aDeletionSparesTheNewerWorkOfOthers_data() {
        return models.concat({ tag: "refused before", model: "perLayer", isRefused: true },
                             { tag: "sent before", model: "perReplica", isLost: true })
    }
    function test_aDeletionSparesTheNewerWorkOfOthers(row) {
        task.generateGeodatabase(Object.assign(request(row.model), { layers: "0,1,2,3" }), path)
        ends("generate", completed)
        const geodatabase = open(path), table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        verify(table.deleteFeature("2"))
        if (row.isRefused) {
            service.refuseRows({ Note: "observation 2" })
            sync(geodatabase, completed)
            service.refuseRows()
        } else if (row.isLost) {
            service.troubleNext("ApplyUpload", "Cut")
            sync(geodatabase, errored)
        }
        service.edit(3, { Note: "crack", VisitID: service.rows(2, "Note = 'first'")[0].GlobalID })
        sync(geodatabase, completed)
        compare(refusals().map(error => [error.editOperation, error.objectId]), [[Enums.EditOperationDelete, "2"]])
        verify(/is back/.test(refusals()[0].error.description) && table.checkFeatureExists("2"))
        verify(!geodatabase.hasLocalEdits)
        for (const layer of [0, 2, 3])
            compare(localNotes(geodatabase, layer), serviceNotes(layer))
        compare(serviceNotes(3), ["crack"])

        sync(geodatabase, completed)
        compare(refusals(), [])
        table.deleteFeature("2")
        sync(geodatabase, completed)
        compare([refusals(), serviceNotes(2), serviceNotes(3)], [[], [], []])
    }

    function test_aLostAnswerSaysNothingOfLaterEdits_data() { return models }
    function test_aLostAnswerSaysNothingOfLaterEdits(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        service.refuseRows({ Note: "rude" })
        const id = note(geodatabase, "rude")
        table.updateFeature("1", { attributes: { Note: "changed" } })
        service.troubleNext("Download", "CutBody")
        sync(geodatabase, errored)
        table.updateFeature(id, { attributes: { Note: "polite" } })
        sync(geodatabase, completed)
        compare(refusals(), [])
        verify(serviceNotes().includes("polite") && !geodatabase.hasLocalEdits)

        note(geodatabase, "new")
        table.deleteFeature("2")
        table.updateFeature("1", { attributes: { Note: "changed again" } })
        service.troubleNext("ApplyUpload", "Cut", "After")
        sync(geodatabase, errored)
        table.clearEdits()
        const before = ["changed", "observation 2", "observation 3", "polite"]
        compare(localNotes(geodatabase), before)
        sync(geodatabase, completed)
        compare([localNotes(geodatabase), serviceNotes()], [before, before])
        const visits = ["first", "second"]
        compare([localNotes(geodatabase, 2), serviceNotes(2)], [visits, visits])

        // What the service has not been asked to apply is undone without it.
        table.deleteFeature("2")
        service.troubleNext("RegisterUpload", "LoginPage")
        sync(geodatabase, errored)
        table.clearEdits()
        const uploads = service.requestCount("RegisterUpload")
        sync(geodatabase, completed)
        compare([localNotes(geodatabase), service.requestCount("RegisterUpload")], [before, uploads])
    }

    function test_anUnansweredUploadTakesEffectOnce_data() {
        const lost = ["ApplyUpload", "Cut", "After"], refusal = ["ApplyUpload", "Refuse", "Before"]
        return [
            { tag: "lost", troubles: [lost] },
            { tag: "lost, then refused", troubles: [lost, refusal], isFound: true },
            { tag: "carried out, but refused", troubles: [["ApplyUpload", "Refuse", "After"]], isFound: true },
            { tag: "job refused", troubles: [["JobStatus", "Refuse", "Before"]], isFound: true, onlyAdds: true },
            { tag: "result refused", troubles: [["Download", "Refuse", "Before"], ["Download", "Refuse", "Before"]], onlyAdds: true },
            { tag: "never carried out", troubles: [["ApplyUpload", "Cut", "Before"], refusal], isForgotten: true }
        ]
    }
    function test_anUnansweredUploadTakesEffectOnce(row) {
        const geodatabase = generate()
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const mistake = note(geodatabase, "mistake")
        service.edit(0, { Note: "theirs" })
        if (!row.onlyAdds) // or it would first ask what others have changed
            table.updateFeature("1", { attributes: { Note: "typo" } })
        for (const trouble of row.troubles) {
            service.troubleNext(...trouble, 1)
            sync(geodatabase, row.isFound && trouble[1] === "Refuse" ? completed : errored)
        }
        table.deleteFeature(mistake)
        if (row.isForgotten) { // the service takes all other requests
            service.troubleNext("ApplyUpload", "Refuse", "Before", 2)
        } else {
            service.edit(0, { GlobalID: service.rows(0, "OBJECTID = 1")[0].GlobalID, Note: "corrected" })
        }
        sync(geodatabase, completed)
        verify(!geodatabase.hasLocalEdits)
        compare(serviceNotes(), [row.isForgotten ? "typo" : "corrected", "observation 2", "observation 3", "theirs"].sort())
        compare(localNotes(geodatabase), serviceNotes())
    }

    // Nothing at the service tells whether the colleague has seen the edit.
    function test_aLostEditIsNotSentOverAColleagues_data() { return models }
    function test_aLostEditIsNotSentOverAColleagues(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        table.updateFeature("1", { attributes: { Note: "mine" } })
        service.troubleNext("ApplyUpload", "Cut", "After")
        sync(geodatabase, errored)
        const globalId = service.rows(0, "OBJECTID = 1")[0].GlobalID
        service.edit(0, { GlobalID: globalId, Note: "theirs" })
        service.troubleNext("ApplyUpload", "Refuse")
        sync(geodatabase, errored)
        service.troubleNext("ApplyUpload", "Refuse", "Before", 2)
        for (let i = 0; i < 2; ++i) {
            sync(geodatabase, completed)
            compare(refusals().length, 1)
            compare([serviceNotes()[2], table.feature("1").attributes.Note], ["theirs", "mine"])
        }
        table.updateFeature("1", { attributes: { Note: "mine, after all" } })
        sync(geodatabase, completed)
        verify(!geodatabase.hasLocalEdits && serviceNotes().includes("mine, after all"))
    }

    function test_aRefusedChangeIsPutBack_data() { return models }
    function test_aRefusedChangeIsPutBack(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const before = table.feature("1")
        const former = { attributes: before.attributes, geometry: before.geometry }
        service.refuseRows({ Count: 13 })
        table.updateFeature("1", { attributes: { Count: 13, Seen: new Date() },
                                   geometry: { x: 1476012.3, y: 7086045.6, spatialReference: { wkid: 3857 } } })
        const globalId = service.rows(0, "OBJECTID = 1")[0].GlobalID
        for (const theirs of ["theirs", "theirs again"]) {
            service.edit(0, { GlobalID: globalId, Note: theirs })
            sync(geodatabase, completed)
            compare(refusals().length, 1)
        }
        verify(table.updateFeature("1", former))
        sync(geodatabase, completed)
        verify(!geodatabase.hasLocalEdits)
        compare([table.feature("1").attributes.Note, table.feature("1").attributes.Count], ["theirs again", 1])
        const kept = service.rows(0, "OBJECTID = 1")[0]
        compare([kept.Note, kept.Count, kept.geometry.x], ["theirs again", 1, 1476100])
    }

    function test_aDeletedFeatureComesBackWithItsParts_data() {
        const rows = []
        for (const model of models) {
            for (const edited of ["feature", "part"])
                rows.push({ tag: edited + " edited, " + model.tag, model: model.model, edited })
        }
        return rows.concat({ tag: "saved as it is", model: "perLayer", edited: "part", saved: "observation 1" },
                           { tag: "given up", model: "perLayer", edited: "part", isGivenUp: true },
                           { tag: "part given up", model: "perLayer", edited: "part", isGivenUp: true, isPart: true })
    }
    function test_aDeletedFeatureComesBackWithItsParts(row) {
        const globalId = service.rows(0, "OBJECTID = 1")[0].GlobalID
        const visit = service.edit(2, { Note: "third", ObservationID: globalId })
        service.edit(2, { Note: "fourth", ObservationID: globalId })
        service.edit(3, { Note: "crack", VisitID: visit })
        task.generateGeodatabase(Object.assign(request(row.model), { layers: "0,1,2,3" }), path)
        ends("generate", completed)
        const geodatabase = open(path)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const visits = geodatabase.geodatabaseFeatureTableByLayerId(2)
        service.remove(0, globalId)
        compare([serviceNotes(2), serviceNotes(3), service.attachments().length], [["first", "second"], [], 0])
        if (row.edited === "feature")
            table.updateFeature("1", { attributes: { Note: "wanted" } })
        else
            visits.updateFeature("4", { attributes: { Note: "last" } })
        sync(geodatabase, completed)
        if (row.edited === "part") {
            verify(refusals().some(error => error.objectId === "1" && /has deleted/.test(error.error.description)))
            compare([localNotes(geodatabase, 2), localNotes(geodatabase, 3)],
                    [["first", "last", "second", "third"], ["crack"]])
            if (row.isPart)
                visits.deleteFeature("4")
            else if (row.isGivenUp)
                table.deleteFeature("1")
            else
                table.updateFeature("1", { attributes: { Note: row.saved || "wanted" } })
            sync(geodatabase, completed)
        }
        compare(refusals(), [])
        verify(!geodatabase.hasLocalEdits)
        compare(serviceNotes().includes(row.saved || "wanted"), !row.isGivenUp)
        compare(serviceNotes(2), row.isGivenUp ? ["first", "second"]
                                               : ["first", row.edited === "part" ? "last" : "fourth", "second", "third"])
        compare(serviceNotes(3), row.isGivenUp ? [] : ["crack"])
        compare(service.attachments().map(file => file.ATT_NAME), row.isGivenUp ? [] : ["girth.txt"])
        for (const layer of [0, 2, 3])
            compare(localNotes(geodatabase, layer), serviceNotes(layer))
    }

    function test_whatWaitsForADeletedFeatureGoesWhenThatIsBack_data() { return models }
    function test_whatWaitsForADeletedFeatureGoesWhenThatIsBack(row) {
        const geodatabase = generate(row.model)
        const globalId = service.rows(0, "OBJECTID = 3")[0].GlobalID
        const visits = geodatabase.geodatabaseFeatureTableByLayerId(2)
        visits.addFeature({ attributes: { Note: "mine", ObservationID: globalId } })
        service.remove(0, globalId)
        sync(geodatabase, completed)
        compare(refusals().length, 2)
        service.edit(0, { GlobalID: globalId, Note: "back" })
        sync(geodatabase, completed)
        compare([refusals(), geodatabase.hasLocalEdits], [[], false])
        verify(serviceNotes(2).includes("mine") && localNotes(geodatabase).includes("back"))
    }

    // A colleague may just as well delete a part of a feature that is edited here.
    function test_onlyADeletedPartIsGone() {
        const geodatabase = generate()
        geodatabase.geodatabaseFeatureTableByLayerId(0).updateFeature("2", { attributes: { Note: "mine" } })
        service.remove(2, service.rows(2, "Note = 'first'")[0].GlobalID)
        sync(geodatabase, completed)
        verify(!geodatabase.hasLocalEdits)
        compare([localNotes(geodatabase, 2), serviceNotes(2)], [["second"], ["second"]])
        verify(serviceNotes().includes("mine"))
    }

    function test_eachRefusalSaysWhy() {
        const geodatabase = generate()
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        service.refuseRows({ Note: "rude" })
        const id = note(geodatabase, "rude")
        table.addAttachment(id, photo("one.txt"))
        const visits = geodatabase.geodatabaseFeatureTableByLayerId(2)
        visits.addFeature({ attributes: { Note: "third", ObservationID: table.feature(id).attributes.GlobalID } })
        visits.addFeature({ attributes: { Note: "lost", ObservationID: "{00000000-0000-0000-0000-00000000002A}" } })
        sync(geodatabase, completed)
        const absent = "The observation does not exist. The feature that it belongs to is not on this device. " +
                       "If that was deleted, give it another."
        const lacking = "It belongs to a feature that the service does not have. See to that one first. " +
                        "The service's answer to this one: The observation does not exist."
        compare(refusals().map(error => error.error.description).sort(),
                [lacking, lacking, absent, "The service refuses this row."])
    }

    function test_aRefusedFileWaitsForAChange_data() { return models }
    function test_aRefusedFileWaitsForAChange(row) {
        const geodatabase = generate(row.model)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        table.addAttachment("1", photo("large"))
        service.refuseRows({ ATT_NAME: "large" })
        for (let round = 0; round < 3; ++round) {
            sync(geodatabase, completed)
            compare(refusals().map(error => [error.isAttachment, error.objectId, error.error.code]),
                    [[true, "1", 1000]])
        }
        compare(service.requestCount("RegisterUpload"), 1)
        table.updateAttachment("1", refusals()[0].attachmentObjectId, photo("small"))
        sync(geodatabase, completed)
        verify(!geodatabase.hasLocalEdits)
        compare(service.attachments("ATT_NAME = 'small'").length, 1)
    }

    function test_aFileThatWasCutShortIsCalledSo() {
        const geodatabase = generate()
        service.edit(0, { Note: "theirs" })
        for (const operation of ["sync", "generate"]) {
            service.troubleNext("Download", "HalveBody", "After", 1)
            if (operation === "sync")
                task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
            else
                task.generateGeodatabase(request(), path)
            verify(/incomplete or damaged/.test(ends(operation, errored).details), errors)
        }
        sync(geodatabase, completed)
        verify(localNotes(geodatabase).includes("theirs"))
    }

    // The service has forgotten the replica, after an upload whose answer was lost.
    function test_aNewCopyKeepsWhatWasNotSent_data() { return models }
    function test_aNewCopyKeepsWhatWasNotSent(row) {
        const all = Object.assign(request(row.model), { layers: "0,1,2,3" })
        const [first, second, third] = service.rows(0).map(feature => feature.GlobalID)
        const visit = service.edit(2, { Note: "inspected", ObservationID: third })
        task.generateGeodatabase(all, path)
        ends("generate", completed)
        const geodatabase = open(path)
        const table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        note(geodatabase, "arrived")
        note(geodatabase, "corrected")
        service.troubleNext("Synchronize", "Cut", "After")
        verify(sync(geodatabase, errored).message)
        const arrived = service.rows(0, "Note = 'arrived'")[0].GlobalID
        service.edit(0, { GlobalID: service.rows(0, "Note = 'corrected'")[0].GlobalID, Note: "by a colleague" })
        task.unregisterGeodatabase(geodatabase)
        table.updateFeature("1", { attributes: { Note: "mine" } })
        service.edit(0, { GlobalID: first, Count: 77 })
        table.updateFeature("2", { attributes: { Note: "also mine" } })
        service.edit(0, { GlobalID: second, Note: "theirs" })
        geodatabase.geodatabaseFeatureTableByLayerId(3).addFeature({ attributes: { Note: "crack", VisitID: visit } })
        table.addAttachment("3", photo("late.txt"))
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        service.remove(0, third)
        sync(geodatabase, errored)

        task.generateGeodatabase(request(row.model), path)
        verify(/not been uploaded/.test(ends("generate", errored).message)) // it lacks a layer
        task.generateGeodatabase(all, path)
        ends("generate", completed)
        geodatabase.path = path
        sync(geodatabase, completed)
        const notes = ["also mine", "arrived", "by a colleague", "mine", "observation 3"]
        compare(localNotes(geodatabase), notes)
        compare(serviceNotes(), ["arrived", "by a colleague", "mine", "theirs"])
        compare(service.rows(0, "Note = 'mine'")[0].Count, 77)
        compare(service.rows(0, "Note = 'arrived'").map(feature => feature.GlobalID), [arrived])
        const reasons = refusals().map(error => error.error.description.slice(0, 30)).sort()
        compare(reasons, ["It belongs to a feature that t", "It belongs to a feature that t",
                          "Somebody else has changed the ", "The service has deleted this f"])
        const present = geodatabase.geodatabaseFeatureTableByLayerId(0)
        for (const note of ["also mine", "observation 3"]) {
            present.queryIds({ where: `Note = '${note}'` })
            tryCompare(present, "queryIdsStatus", completed)
            verify(present.updateFeature(present.queryIdsResults[0], { attributes: { Count: 5 } }))
        }
        sync(geodatabase, completed)
        compare(refusals(), [])
        compare(serviceNotes(), notes)
        compare([serviceNotes(2).includes("inspected"), serviceNotes(3)], [true, ["crack"]])
        compare(service.attachments("ATT_NAME = 'late.txt'").map(file => file.REL_GLOBALID), [third])
    }

    // The job knows nothing of what was synced since it was asked for.
    function test_whatWasSyncedMeanwhileIsInTheNewCopy_data() {
        return [{ tag: "synced", early: true }, { tag: "only edited", early: false }]
    }
    function test_whatWasSyncedMeanwhileIsInTheNewCopy(row) {
        const geodatabase = generate(), others = newTask()
        const syncOthers = () => {
            others.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
            tryCompare(others, "syncStatus", completed, 30000)
        }
        service.troubleNext("Download", "Hold", "Before", 1)
        task.generateGeodatabase(request(), path)
        tryVerify(() => service.requestCount("Download") === 2, 30000)
        geodatabase.geodatabaseFeatureTableByLayerId(0).updateFeature("1", { attributes: { Note: "mine" } })
        if (row.early)
            syncOthers()
        service.release()
        if (row.early)
            verify(/synced meanwhile/.test(ends("generate", errored).message))
        else
            ends("generate", completed)
        verify(localNotes(generate()).includes("mine"))
        tryVerify(() => service.replicaIds().length === 1, 10000) // no copy that is out of use
    }

    function test_theLogOfAnOpenFileStaysOutOfItsReplacement() {
        const geodatabase = generate()
        note(geodatabase, "never synced")
        geodatabase.geodatabaseFeatureTableByLayerId(0).clearEdits()
        compare(localNotes(generate()), serviceNotes())
    }

    function test_theSamePathOpensItsReplacement() {
        const geodatabase = generate()
        service.edit(0, { Note: "since" })
        generate()
        note(geodatabase, "from a form that was open")
        geodatabase.path = path
        note(geodatabase, "mine")
        const notes = localNotes(geodatabase)
        verify(notes.includes("since") && notes.includes("from a form that was open"), notes)
    }

    function test_cancelledJobsAreTakenUpWithoutSecrets() {
        service.requireLogin("ann", "right")
        service.setJobPolls(1)
        const recovery = TestFiles.temporaryFolder()
        task.recoveryDir = TestFiles.url(recovery)
        task.credentials.token = service.issueToken()
        const cancelWhenPolled = operation => {
            tryVerify(() => task.geodatabaseSyncStatusInfo.statusString === "InProgress", 30000)
            task.cancelJob(task.geodatabaseSyncStatusInfo)
            compare(task[operation + "Status"], ready)
            tryVerify(() => task.geodatabaseSyncStatusInfo.statusString === "Cancelled")
            const recorded = textsBelow(recovery)
            verify(recorded.includes(task.geodatabaseSyncStatusInfo.jobId))
            verify(!recorded.includes("secret-"))
        }
        task.generateGeodatabase(request(), path)
        cancelWhenPolled("generate")
        const geodatabase = generate()
        compare(service.replicaIds().length, 1)

        note(geodatabase, "before")
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        cancelWhenPolled("sync")
        const submissions = service.requestCount("Synchronize")
        sync(geodatabase, completed)
        compare(service.requestCount("RegisterUpload"), 1)
        compare(service.requestCount("Synchronize"), submissions + 1) // for what is new since
        verify(serviceNotes().includes("before") && !geodatabase.hasLocalEdits)
        compare(TestFiles.list(recovery), [])
    }

    function test_whatIsUnderWayEndsWithTheSignIn() {
        const user = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; UserCredentials {}", test)
        const portal = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; Portal {}", test)
        service.requireLogin("ann", "right")
        portal.credentials = task.credentials = user
        const interrupt = (operation, request) => {
            user.token = service.issueToken()
            const requests = service.requestCount(request)
            service.troubleNext(request, "Hold")
            operation()
            tryVerify(() => service.requestCount(request) > requests, 30000)
            portal.signOut()
        }
        interrupt(() => task.generateGeodatabase(request(), path), "Download")
        compare(ends("generate", errored).details, "The user has signed out meanwhile.")
        service.release()
        wait(100)
        verify(!TestFiles.exists(path))

        user.token = service.issueToken()
        const geodatabase = generate()
        note(geodatabase, "mine")
        interrupt(() => task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase), "Synchronize")
        compare(ends("sync", errored).details, "The user has signed out meanwhile.")
        service.release()
        verify(geodatabase.hasLocalEdits)
        user.token = service.issueToken()
        sync(geodatabase, completed)
        compare(serviceNotes(), ["mine", "observation 1", "observation 2", "observation 3"])
        verify(!geodatabase.hasLocalEdits)
    }

    function test_editsMadeDuringASyncGoWithTheNext_data() { return models }
    function test_editsMadeDuringASyncGoWithTheNext(row) {
        const geodatabase = generate(row.model)
        const id = note(geodatabase, "before")
        service.troubleNext("Synchronize", "Hold")
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        tryVerify(() => serviceNotes().includes("before"), 30000)
        geodatabase.geodatabaseFeatureTableByLayerId(0).updateFeature(id, { attributes: { Note: "during" } })
        service.release()
        ends("sync", completed)
        verify(geodatabase.hasLocalEdits)
        sync(geodatabase, completed)
        compare(serviceNotes(), ["during", "observation 1", "observation 2", "observation 3"])
        compare(localNotes(geodatabase), serviceNotes())
    }

    function test_whatIsUndoneDuringASyncIsUndoneAtTheService_data() { return models }
    function test_whatIsUndoneDuringASyncIsUndoneAtTheService(row) {
        const geodatabase = generate(row.model)
        note(geodatabase, "before")
        service.troubleNext("Synchronize", "Hold")
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        tryVerify(() => serviceNotes().includes("before"), 30000)
        geodatabase.geodatabaseFeatureTableByLayerId(0).clearEdits()
        service.release()
        ends("sync", completed)
        compare(localNotes(geodatabase), ["observation 1", "observation 2", "observation 3"])
        compare(serviceNotes(), localNotes(geodatabase))
    }

    // The second attempt has stamped an upload that the recorded job knows nothing of.
    function test_aRecordedJobAcknowledgesNoLaterUpload() {
        const geodatabase = generate()
        note(geodatabase, "first")
        service.edit(0, { Note: "theirs" })
        service.troubleNext("Download", "CutBody")
        sync(geodatabase, errored)

        note(geodatabase, "second")
        task.recoveryDir = TestFiles.temporaryFolder()
        service.troubleNext("Synchronize", "Refuse", "Before", 2)
        sync(geodatabase, errored)

        task.recoveryDir = folder
        sync(geodatabase, completed)
        verify(serviceNotes().includes("second"))
    }

    function test_syncsOfOneFileTakeTurns() {
        const geodatabase = generate()
        note(geodatabase, "once")
        const other = newTask()
        other.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        sync(open(path), completed)
        tryCompare(other, "syncStatus", completed)
        compare(service.requestCount("RegisterUpload"), 1)
    }

    function test_anotherAddressGivesUpTheRun() {
        const geodatabase = generate()
        note(geodatabase, "mine")
        service.troubleNext("UploadPart", "Stall")
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        tryVerify(() => service.requestCount("UploadPart") === 1, 30000)
        task.url = ""
        compare([task.syncStatus, task.recoveryDir], [ready, folder])
        task.url = service.url()
        sync(geodatabase, completed)
        verify(serviceNotes().includes("mine"))
    }

    function test_theTokenStaysWithItsOrigin() {
        service.requireLogin("ann", "right")
        stranger.answer("/service/createReplica", { json: { error: { code: 499, message: "Who?" } } })
        stranger.answer("/service/createReplica?token=secret-1",
                        { json: { statusUrl: service.url() + "/jobs/j42" } })
        task.url = stranger.url("/service")
        task.credentials.token = "secret-1"
        task.generateGeodatabase(request(), path)
        ends("generate", errored)
        verify(JSON.stringify(stranger.requests()).includes("secret-1"))
        verify(service.requestCount("JobStatus") > 0)
        verify(!JSON.stringify(service.requests("JobStatus")).includes("secret-1"))
    }

    function test_aCopyBecomesAReplicaOfItsOwn_data() { return models }
    function test_aCopyBecomesAReplicaOfItsOwn(row) {
        task.generateGeodatabase(request(row.model), path)
        ends("generate", completed)
        TestFiles.writeBytes(folder + "/copy.geodatabase", TestFiles.readBytes(path))
        const original = open(path), copy = open(folder + "/copy.geodatabase")
        service.edit(0, { Note: "since" })
        service.troubleNext("Download", "LoginPage")
        task.registerGeodatabase(copy)
        compare([task.geodatabaseSyncStatusInfo.statusString, errors.length], ["Failed", 1])
        task.registerGeodatabase(copy)
        compare(task.geodatabaseSyncStatusInfo.statusString, "Completed")

        task.syncGeodatabase(original.syncGeodatabaseParameters, copy)
        compare(ends("sync", errored).message, "The sync parameters are not those of this Geodatabase.")
        sync(copy, completed)
        compare(localNotes(copy), serviceNotes())
    }

    function test_declaredParameters() {
        const parameters = createTemporaryObject(declaredParameters, test)
        task.generateGeodatabase(parameters, path)
        ends("generate", completed)
        const geodatabase = open(path)
        compare(localNotes(geodatabase), ["observation 2", "observation 3"])
        compare(geodatabase.syncModel, Enums.SyncModelGeodatabase)

        const written = parameters.json
        parameters.json = written
        compare(parameters.json.layerQueries, written.layerQueries)
        compare(parameters.layerIds, [0, 2])

        const describer = createTemporaryObject(infoTasks, test, { url: service.url() })
        describer.fetchFeatureServiceInfo()
        tryCompare(describer, "featureServiceInfoStatus", completed)
        for (let i = 0; i < 2; ++i) {
            parameters.initialize(describer.featureServiceInfo)
            compare([parameters.json.layers, parameters.json.syncModel], ["0,1", "perLayer"])
        }
    }

    function test_wrongArguments() {
        task.generateGeodatabase(request(), "")
        compare(ends("generate", errored).message, "A non-empty filename must be specified.")
        task.syncGeodatabase({}, null)
        compare(ends("sync", errored).message, "The specified Geodatabase is null.")
        task.registerGeodatabase(open(folder + "/missing.geodatabase"))
        compare(errors, ["The Geodatabase is not open."])
        compare(service.log(), [])
    }
}
