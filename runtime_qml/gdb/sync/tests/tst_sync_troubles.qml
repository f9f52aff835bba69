import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

SyncTestCase {
    name: "SyncTroubles"

    function troublesOf(requests) {
        const rows = []
        for (const request of requests) {
            for (const trouble of ["Cut Before", "Cut After", "CutBody After", "Refuse Before",
                                   "Refuse After", "LoginPage Before"]) {
                const [kind, moment] = trouble.split(" ")
                // Without an answer a poll is repeated, after five seconds.
                if (request !== "JobStatus" || kind === "Refuse")
                    rows.push({ tag: trouble + " " + request, request: request, kind: kind, moment: moment })
            }
        }
        return rows
    }

    // Qt asks again by itself when a connection closes without a word, unless that changes something.
    function trouble(row) {
        const isRepeated = row.kind === "Cut" && row.request === "Download"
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
        if (!mayPass) {
            verify(ends("sync", errored).message !== "")
            verify(geodatabase.hasLocalEdits)
        }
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
}
