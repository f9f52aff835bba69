import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

// What the tests of generating and syncing share: a service, a task for it, and a folder.
TestCase {
    id: test

    readonly property int ready: 0
    readonly property int completed: 2
    readonly property int errored: 3
    readonly property var models: [{ tag: "per geodatabase", model: "perReplica" },
                                   { tag: "per layer", model: "perLayer" }]
    property string folder
    property string path
    property var task
    property var errors
    readonly property alias service: service

    FeatureService { id: service }
    Component { id: tasks; GeodatabaseSyncTask {} }
    Component { id: geodatabases; Geodatabase {} }

    function init() {
        service.reset()
        folder = TestFiles.temporaryFolder()
        path = folder + "/survey.geodatabase"
        task = newTask()
    }

    function newTask() {
        const made = createTemporaryObject(tasks, test, { url: service.url() })
        errors = []
        made.error.connect(error => errors.push(error.description))
        return made
    }

    function request(model) {
        return { layers: "0,1,2", returnAttachments: true, syncModel: model || "perLayer" }
    }

    function ends(operation, expected) {
        tryVerify(() => task[operation + "Status"] >= completed, 30000, "the run ends")
        const error = task[operation + "GeodatabaseError"]
        compare(task[operation + "Status"], expected, error.message + " " + error.details)
        return error
    }

    function open(file) {
        return createTemporaryObject(geodatabases, test, { path: file })
    }

    function generate(model) {
        task.generateGeodatabase(request(model), path)
        ends("generate", completed)
        return open(task.geodatabasePath)
    }

    function sync(geodatabase, expected, direction) {
        const parameters = geodatabase.syncGeodatabaseParameters
        if (direction !== undefined)
            parameters.syncDirection = direction
        task.syncGeodatabase(parameters, geodatabase)
        return ends("sync", expected)
    }

    function note(geodatabase, text, layer) {
        const table = geodatabase.geodatabaseFeatureTableByLayerId(layer || 0)
        const feature = { attributes: { Note: text } }
        if (!layer)
            feature.geometry = { x: 1476050, y: 7086000, spatialReference: { wkid: 3857 } }
        const id = table.addFeature(feature)
        verify(id !== "-1")
        return id
    }

    function localNotes(geodatabase, layer) {
        const table = geodatabase.geodatabaseFeatureTableByLayerId(layer || 0)
        table.queryIds({ where: "1=1" })
        tryCompare(table, "queryIdsStatus", completed)
        return table.queryIdsResults.map(id => table.feature(id).attributes.Note).sort()
    }

    function serviceNotes(layer) {
        return service.rows(layer || 0).map(row => row.Note).sort()
    }

    function leftovers() {
        return TestFiles.list(folder).filter(name => !/^survey.geodatabase(-wal|-shm)?$/.test(name))
    }
}
