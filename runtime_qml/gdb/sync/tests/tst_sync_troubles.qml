import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

SyncTestCase {
    name: "SyncTroubles"

    ScriptedServer { id: impostor }

    function troublesOf(requests) {
        const rows = []
        for (const request of requests) {
            for (const trouble of ["Cut Before", "Cut After", "CutBody After", "Refuse Before",
                                   "Refuse After", "Busy After", "PutOff Before",
                                   "LoginPage Before"]) {
                const [kind, moment] = trouble.split(" ")
                // Without an answer a poll is repeated, after five seconds.
                if (request !== "JobStatus" || kind === "Refuse")
                    rows.push({ tag: trouble + " " + request, request: request, kind: kind, moment: moment })
            }
        }
        return rows
    }

    // Qt asks again by itself when a connection closes without a word, unless that changes something. An
    // upload sends a part or its end again. What a busy service has put off is asked for when it wants to be.
    function trouble(row) {
        const isRepeated = row.kind === "PutOff" || (row.kind === "Cut" && ["CreateReplica", "Download", "RegisterUpload", "CommitUpload"].includes(row.request)) ||
                           (/^Cut|Busy/.test(row.kind) && row.request === "UploadPart")
        service.troubleNext(row.request, row.kind, row.moment)
        return isRepeated
    }

    function test_troubledSyncLosesNothing_data() {
        return troublesOf(["RegisterUpload", "UploadPart", "CommitUpload", "Synchronize", "JobStatus",
                           "Download"])
    }
    function test_troubledSyncLosesNothing(row) {
        const geodatabase = generate()
        note(geodatabase, "mine")
        service.edit(0, { Note: "theirs" })
        const mayPass = trouble(row)
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        tryVerify(() => task.syncStatus >= completed, 30000)
        // The service refuses to answer for the upload, but other answers show that it has it.
        const isFound = row.kind === "Refuse" && row.request !== "Download" && serviceNotes().includes("mine")
        if (!mayPass && !isFound)
            verify(ends("sync", errored).message !== "")
        compare(geodatabase.hasLocalEdits, !mayPass && !isFound)
        note(geodatabase, "meanwhile")
        sync(geodatabase, completed)
        compare(serviceNotes().filter(text => !text.startsWith("observation")),
                ["meanwhile", "mine", "theirs"])
        compare(localNotes(geodatabase), serviceNotes())
        compare(leftovers(), [])
    }

    function test_troubledGenerateKeepsTheOldFile_data() {
        return troublesOf(["CreateReplica", "JobStatus", "Download"])
    }
    function test_troubledGenerateKeepsTheOldFile(row) {
        TestFiles.writeText(path, "old")
        const mayPass = trouble(row)
        task.generateGeodatabase(request(), path)
        tryVerify(() => task.generateStatus >= completed, 30000)
        if (!mayPass) {
            verify(ends("generate", errored).message !== "")
            compare(TestFiles.readText(path), "old")
        }
        compare(localNotes(generate()), serviceNotes())
        if (row.request === "Download" && !mayPass && row.kind !== "Refuse")
            compare(service.requestCount("CreateReplica"), 1)
        compare(leftovers(), [])
    }

    function test_aSyncWhoseFirstRequestIsLostGoesOn_data() {
        return [{ tag: "edits", request: "RegisterUpload", text: "mine" }, { tag: "no edits", request: "Synchronize" }]
    }
    function test_aSyncWhoseFirstRequestIsLostGoesOn(row) {
        const geodatabase = generate()
        if (row.text)
            note(geodatabase, row.text)
        impostor.setClientTimeout(4000)
        service.troubleNext(row.request, "Stall")
        sync(geodatabase, completed)
        compare(geodatabase.hasLocalEdits, false)
        impostor.setClientTimeout(0)
    }

    // The impostor completes every job, and has nothing of use to show for it.
    function promiseBadResult(kind) {
        const replica = TestFiles.readBytes(path)
        const resultUrl = kind === "nowhere" ? "" : kind === "localFile" ? String(TestFiles.url(path))
                                                                         : impostor.url("/result")
        impostor.reset()
        for (const step of ["register", "u/uploadPart", "u/commit"])
            impostor.answer("/s/uploads/" + step, { json: { success: true, item: { itemID: "u" } } })
        for (const operation of ["createReplica", "synchronizeReplica"])
            impostor.answer("/s/" + operation, { json: { statusUrl: impostor.url("/s/jobs/j") } })
        impostor.answer("/s/jobs/j", { json: { status: "Completed", resultUrl, replicaServerGen: 999,
                                               responseType: "vorlReplicaResponseTypeEdits" } })
        impostor.answer("/result", { status: kind === "missing" ? 404 : 200,
                                     body: kind === "half" ? replica.slice(0, replica.byteLength / 2)
                                                           : kind === "noise" ? "noise ".repeat(999) : "" })
        task.url = impostor.url("/s")
    }

    function test_aBadResultCostsNoEdit_data() {
        return ["empty", "noise", "half", "missing", "nowhere", "localFile"].map(tag => ({ tag }))
    }
    function test_aBadResultCostsNoEdit(row) {
        const geodatabase = generate("perReplica")
        note(geodatabase, "mine")
        service.edit(0, { Note: "theirs" })
        promiseBadResult(row.tag)
        for (let attempt = 0; attempt < 2; ++attempt) {
            verify(sync(geodatabase, errored).message !== "")
            task.generateGeodatabase(request(), folder + "/other.geodatabase")
            verify(ends("generate", errored).message !== "")
        }
        compare(leftovers(), ["SyncGeodatabaseRequest"]) // names the upload that has no answer yet
        task.url = service.url()
        sync(open(path), completed)
        verify(serviceNotes().includes("mine"))
        compare(localNotes(geodatabase), serviceNotes())
    }

    // As a power cut leaves it.
    function test_anEmptyLockFileHoldsNobodyUp() {
        const geodatabase = generate()
        TestFiles.writeText(path + ".lock", "")
        sync(geodatabase, completed)
        compare(leftovers(), [])
    }

    function test_anOldJobDoesNotStandInForAnotherDirection() {
        const geodatabase = generate()
        note(geodatabase, "mine")
        service.troubleNext("JobStatus", "Stall")
        const parameters = geodatabase.syncGeodatabaseParameters
        parameters.syncDirection = Enums.SyncDirectionUpload
        task.syncGeodatabase(parameters, geodatabase)
        tryVerify(() => service.requestCount("JobStatus") === 2, 30000)
        task.cancelJob(null)
        service.edit(0, { Note: "theirs" })
        sync(geodatabase, completed)
        compare(localNotes(geodatabase), serviceNotes())
        compare(service.requestCount("RegisterUpload"), 1)
    }

    function test_aReplacedGeodatabaseTakesNoMoreEdits() {
        const former = generate()
        const table = former.geodatabaseFeatureTableByLayerId(2)
        task.generateGeodatabase(Object.assign(request(), { layers: "2" }), path) // so another file
        ends("generate", completed)
        const replacement = open(path)
        ignoreWarning(/has been replaced/)
        compare(table.addFeature({ attributes: { Note: "into the void" } }), "-1")
        note(replacement, "kept", 2)
        former.path = path
        note(former, "kept too", 2)
    }
}
