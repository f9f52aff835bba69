import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0
import "../../map/tests"

Item {
    width: 256
    height: 256

    readonly property var description: ({
        fullExtent: { xmin: -2e7, ymin: -2e7, xmax: 2e7, ymax: 2e7, spatialReference: { wkid: 102100 } },
        tileInfo: { lods: [{ level: 2 }, { level: 0 }, { level: 1 }] }
    })
    readonly property var request: ({
        tile_package: true, exportBy: "levelId", levels: "0;1", area_of_interest: description.fullExtent
    })

    function jobReplies(operation, result) {
        const replies = { "": { json: description } }
        replies[operation + "/submitJob"] = { json: { jobId: "j1", jobStatus: "vorlJobSubmitted" } }
        replies[operation + "/jobs/j1"] = { json: { jobId: "j1", jobStatus: "vorlJobSucceeded" } }
        replies[operation + "/jobs/j1/results/out_service_url"] = { json: { dataType: "GPString", value: result } }
        return replies
    }

    function exportReplies(serviceUrl, bytes) {
        return Object.assign(jobReplies("/exportTiles", serviceUrl + "/out"), {
            "/out": { json: { files: [{ name: "a.tpk", url: serviceUrl + "/out/a.tpk" }] } },
            "/out/a.tpk": { body: bytes }
        })
    }

    Component {
        id: exporter

        ExportTileCacheTask {
            readonly property var failure: ({ message: tileCacheErrors.join() })
            readonly property string path: TestFiles.temporaryFolder() + "/world.tpk"
        }
    }

    // A poll that gets lost is repeated five seconds later, which the runtime's own test covers.
    TroublesTestCase {
        name: "Export"
        subject: exporter
        statusProperty: "exportStatus"
        errorProperty: "failure"
        replies: exportReplies(serviceUrl, "PK package")
        troubled: Object.keys(replies).filter(path => !path.endsWith("j1") && !path.endsWith(".tpk"))
        start: task => task.exportTileCache(request, task.path)
        check: task => compare(TestFiles.readText(task.tileCachePath), "PK package")
    }

    TroublesTestCase {
        name: "ExportDownload"
        subject: exporter
        statusProperty: "exportStatus"
        errorProperty: "failure"
        replies: exportReplies(serviceUrl, "PK package")
        troubled: ["/out/a.tpk"]
        start: task => task.exportTileCache(request, task.path)
        check: task => compare(TestFiles.readText(task.tileCachePath), "PK package")
    }

    TroublesTestCase {
        name: "Estimate"
        subject: exporter
        statusProperty: "estimateStatus"
        errorProperty: "failure"
        replies: jobReplies("/estimateExportTilesSize", "5000000001")
        troubled: Object.keys(replies).filter(path => !path.endsWith("j1"))
        start: task => task.estimateTileCacheSize(request)
        check: task => compare(task.estimatedSize, "5000000001")

        function test_whatIsNoSizeIsAnError() {
            const task = newTask()
            server.answer("*/out_service_url", { json: { dataType: "GPString", value: "many" } })
            runTo(task, errored)
            compare(task.exportStatus, Enums.ExportStatusErrored)
        }
    }

    MapTestCase {
        name: "ExportedPackage"

        ScriptedServer { id: tiles }
        ServiceInfoTask { id: service; url: tiles.url("/world") }
        ExportTileCacheParameters { id: parameters }
        Component {
            id: offlineMap

            Map {
                property alias path: offline.path

                width: 256
                height: 256

                KartixLocalTiledLayer { id: offline }
            }
        }

        function test_showsOnTheMapAfterACutDownload() {
            const replies = exportReplies(service.url, TestFiles.readBytes(world))
            for (const path in replies)
                tiles.answer("/world" + path, replies[path])
            const whole = replies["/out/a.tpk"]
            tiles.answer("*.tpk", [Object.assign({ cutAfter: 1000 }, whole), whole])
            service.fetchMapServiceInfo()
            tryCompare(service, "mapServiceInfoStatus", Enums.MapServiceInfoStatusCompleted)
            parameters.initialize(service.mapServiceInfo)

            const recovery = TestFiles.temporaryFolder()
            const task = createTemporaryObject(exporter, this, { recoveryDir: TestFiles.url(recovery) })
            task.url = service.url
            task.exportTileCache(parameters, task.path)
            tryCompare(task, "exportStatus", Enums.ExportStatusErrored, 30000)
            compare(task.tileCacheJobStatus.json, { jobID: "j1", serviceUrl: service.url })
            compare(TestFiles.list(recovery), ["ExportTileCacheRequest"])
            task.exportTileCache(parameters, task.path)
            tryCompare(task, "exportStatus", Enums.ExportStatusCompleted, 30000)
            compare(tiles.requests("*/submitJob").map(sent => sent.query.levels), ["2;0;1"])

            shows(readyMap(offlineMap, { path: task.tileCachePath }), quarters)
        }
    }
}
