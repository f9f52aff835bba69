import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

// Whatever has become of an upload, after clearEdits and a sync both sides have what they had before the edits.
SyncTestCase {
    id: test
    name: "UndoneEdits"

    property var table

    Component { id: attachments; GeodatabaseAttachment {} }

    function photo(name) {
        const made = createTemporaryObject(attachments, test)
        TestFiles.writeText(folder + "/" + name, name)
        made.loadFromFile(folder + "/" + name, "text/plain")
        TestFiles.remove(folder + "/" + name)
        return made
    }

    function photosOf(id) {
        table.queryAttachmentInfos(id)
        tryCompare(table, "queryAttachmentInfosStatus", completed)
        return Array.from(table.attachmentInfos)
    }

    function here() {
        table.queryIds({ where: "1=1" })
        tryCompare(table, "queryIdsStatus", completed)
        return table.queryIdsResults.map(id => [table.feature(id).attributes.Note].concat(photosOf(id).map(info => info.name).sort()).join()).sort()
    }

    function there() {
        return service.rows(0).map(row => [row.Note].concat(service.attachments(`REL_GLOBALID = '${row.GlobalID}'`)
                                                                  .map(file => file.ATT_NAME).sort()).join()).sort()
    }

    // What somebody does, how they take it back, and the values by which the service can refuse it.
    readonly property var edits: ({
        "a new feature": [geodatabase => note(geodatabase, "mine"), id => table.deleteFeature(id), { Note: "mine" }],
        "a new feature with a photo": [geodatabase => {
            const id = note(geodatabase, "mine")
            table.addAttachment(id, photo("mine.txt"))
            return id
        }, id => table.deleteFeature(id), { Note: "mine" }],
        "a change": [() => table.updateFeature("1", { attributes: { Note: "mine" } }),
                     () => table.updateFeature("1", { attributes: { Note: "observation 1" } }), { Note: "mine" }],
        "a deletion": [() => table.deleteFeature("1"), () => {}, { Note: "observation 1" }],
        "a new photo": [() => table.addAttachment("1", photo("mine.txt")),
                        () => table.deleteAttachment("1", photosOf("1").find(info => info.name === "mine.txt").attachmentId),
                        { ATT_NAME: "mine.txt" }],
        "another photo": [() => table.updateAttachment("1", photosOf("1")[0].attachmentId, photo("mine.txt")),
                          () => table.deleteAttachment("1", photosOf("1")[0].attachmentId), { ATT_NAME: "mine.txt" }],
        "no photo": [() => table.deleteAttachment("1", photosOf("1")[0].attachmentId), () => {}, { ATT_NAME: "girth.txt" }]
    })

    function syncInVain(geodatabase, request, trouble, moment) {
        const count = service.requestCount(request)
        service.troubleNext(request, trouble, moment)
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        tryVerify(() => service.requestCount(request) > count || task.syncStatus >= completed, 30000)
    }

    function cancel() {
        task.cancelJob(null)
        tryVerify(() => task.syncStatus !== Enums.SyncStatusInProgress, 30000)
        service.release()
    }

    readonly property var fates: ({
        "not sent": geodatabase => syncInVain(geodatabase, "UploadPart", "Stall", "Before"),
        "not taken": geodatabase => syncInVain(geodatabase, "Synchronize", "Stall", "Before"),
        "taken without an answer": geodatabase => syncInVain(geodatabase, "Synchronize", "Hold", "After"),
        "taken, and its answer cut": geodatabase => {
            service.troubleNext("Download", "HalveBody", "After")
            sync(geodatabase, errored)
        },
        "refused": (geodatabase, values) => {
            service.refuseRows(values)
            sync(geodatabase, completed)
            service.refuseRows()
        }
    })

    function test_clearEditsLeavesBothSidesAlike_data() {
        const rows = []
        for (const edit of Object.keys(edits)) {
            for (const fate of Object.keys(fates)) {
                rows.push({ tag: edit + ", " + fate, edit, fate, model: models[rows.length % 2].model })
            }
        }
        return rows
    }
    function test_clearEditsLeavesBothSidesAlike(row) {
        const geodatabase = generate(row.model)
        table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const own = here()
        for (const isTakenBack of [false, true]) {
            service.edit(0, { Note: "theirs", geometry: { x: 1476010, y: 7086000 } }) // so that there is something to download
            const before = there()
            const [make, takeBack, refusable] = edits[row.edit]
            const id = make(geodatabase)
            fates[row.fate](geodatabase, refusable)
            if (isTakenBack)
                takeBack(id)
            cancel()
            if (isTakenBack) {
                syncInVain(geodatabase, row.fate === "not sent" ? "UploadPart" : "Synchronize", "Stall", "Before")
                cancel()
            }
            table.clearEdits()
            if (!isTakenBack) // or the second sync may have settled the first upload, and clearEdits undoes what came after
                compare(here().filter(text => text !== "theirs"), own)
            sync(geodatabase, completed)
            sync(geodatabase, completed)
            compare([here(), geodatabase.hasLocalEdits], [there(), false])
            if (!isTakenBack)
                compare(there(), before)
        }
    }
    // What the service has of a feature are earlier values from here.
    function test_theLogBlamesNobodyElseForOnesOwnValues() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", test)
        const geodatabase = generate("perReplica")
        table = geodatabase.geodatabaseFeatureTableByLayerId(0)
        const id = note(geodatabase, "mine")
        const change = count => table.updateFeature(id, { attributes: { Count: count } })
        change(1)
        service.troubleNext("Synchronize", "Cut", "After")
        sync(geodatabase, errored)
        for (const edit of [() => {}, () => change(2) && table.deleteFeature(id)]) {
            edit()
            service.edit(0, { Note: "theirs", geometry: { x: 1476010, y: 7086000 } })
            service.troubleNext("Download", "HalveBody", "After")
            sync(geodatabase, errored)
        }
        table.clearEdits()
        sync(geodatabase, completed)
        compare(here(), there())
        compare(log.messages.filter(line => /somebody else/i.test(line)), [])
    }
}
