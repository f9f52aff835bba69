import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Plays each piece of QML in the guide where the guide says to.
TestCase {
    name: "Guide"
    width: 1000
    height: 600
    visible: true
    when: windowShown

    // What a piece logs when it has done its work, by its heading.
    readonly property var outcomes: ({
        "A picture, and a print": /^true$/,
        "Graphics and geometry": /^785\d{3} square metres on the ground$/,
        "Editing and querying": /^Lime, newly planted$/,
        "Geocoding": /^\{.*Stargarder Straße 18/,
        "Routing": /^Finish at Lake/,
        "Files and requests": /^\[plot.json\] 12$/
    })

    FeatureService { id: service }
    GeodatabaseSyncTask { id: task; url: service.url() }
    Geodatabase { id: copy }
    GeodatabaseAttachment { id: photo }

    function pieces() {
        return TestFiles.readText("../../docs/guide.md").split(/\n##+ /).slice(1).map(section => ({
            tag: section.split("\n")[0], source: (/```qml\n([^]*?)```/.exec(section) || [])[1]
        })).filter(piece => piece.source)
    }

    function sourceOf(tag) { return pieces().find(piece => piece.tag === tag).source }

    function generate(path) {
        task.generateGeodatabase({ layers: "0,2", returnAttachments: true, syncModel: "perLayer" }, path)
        tryCompare(task, "generateStatus", Enums.GenerateStatusCompleted, 30000)
    }

    function load(name, text) {
        const folder = TestFiles.temporaryFolder()
        TestFiles.writeText(folder + "/" + name, text)
        verify(photo.loadFromFile(folder + "/" + name, "text/plain"))
    }

    function attach(table, id, name) {
        load(name, name)
        table.addAttachment(id, photo)
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
    }

    function init() {
        service.reset()
        task.url = service.url()
    }

    function test_editsMoveToANewCopy() {
        const path = Velmora.userHomeFolder.filePath("trees.geodatabase")
        generate(path)
        copy.path = path
        const [trees, visits] = [0, 2].map(layer => copy.geodatabaseFeatureTableByLayerId(layer))
        const sync = (status = Enums.SyncStatusCompleted) => {
            task.syncGeodatabase(copy.syncGeodatabaseParameters, copy)
            tryCompare(task, "syncStatus", status, 30000)
        }
        const failToSync = (...trouble) => {
            service.troubleNext("Synchronize", ...trouble)
            sync(Enums.SyncStatusErrored)
        }
        attach(trees, "2", "photo.txt")
        const replaced = trees.addAttachmentResult.attachmentObjectId
        sync()
        const mistake = trees.addFeature({ attributes: { Note: "mistake" } })
        failToSync("Cut", "After") // so the service has it
        verify(trees.deleteFeature(mistake))
        failToSync("Refuse")
        const added = trees.addFeature({ geometry: { x: 1476000, y: 7086000, spatialReference: { wkid: 3857 } },
                                         attributes: { Note: "new" } })
        visits.addFeature({ attributes: { Note: "of the new one",
                                          ObservationID: trees.feature(added).attributeValue("GlobalID") } })
        attach(trees, added, "first.txt")
        attach(trees, "2", "second.txt")
        trees.queryAttachmentInfos("1")
        tryCompare(trees, "queryAttachmentInfosStatus", Enums.QueryAttachmentInfosStatusCompleted)
        trees.deleteAttachment("1", trees.attachmentInfos[0].attachmentId)
        tryCompare(trees, "deleteAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        verify(trees.updateFeature("2", { attributes: { Note: "changed" } }))
        verify(trees.updateFeature("1", { attributes: { Note: "observation 1" } })) // as it was
        verify(trees.deleteFeature("3"))
        load("photo.txt", "PHOTO.txt") // as large as the old one
        trees.updateAttachment("2", replaced, photo)
        tryCompare(trees, "updateAttachmentStatus", Enums.AttachmentEditStatusCompleted)
        copy.path = ""

        service.edit(0, { GlobalID: service.rows(0)[1].GlobalID, Count: 77, Seen: 86400000 }) // by a colleague
        generate(Velmora.userHomeFolder.filePath("trees1.geodatabase"))
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = sourceOf("Moving edits to a new copy")
        const start = source => createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        const play = (source, end) => {
            const piece = start(source)
            tryVerify(() => log.messages.includes(end), 30000)
            piece.destroy()
            wait(0)
        }
        play(source.replace('settings.setValue("copy"', "return console.log('cut short')\n$&"), "cut short")
        play(source, "All edits are in the new copy. Sync it, and then delete the old one.")
        compare(start(source).copy, 1) // so another start finds nothing to carry
        compare(log.warnings, [])
        copy.path = Velmora.userHomeFolder.filePath("trees1.geodatabase")
        sync()
        compare(service.rows(0).map(row => row.Note), ["observation 1", "changed", "new"])
        compare([service.rows(0)[1].Count, Number(service.rows(0)[1].Seen)], [77, 86400000])
        compare(service.rows(2, "Note = 'of the new one'").map(row => row.ObservationID), [service.rows(0)[2].GlobalID])
        compare(service.attachments().map(file => [file.text, file.REL_GLOBALID]).sort(),
                [["PHOTO.txt", service.rows(0)[1].GlobalID], ["first.txt", service.rows(0)[2].GlobalID],
                 ["second.txt", service.rows(0)[1].GlobalID]])
        copy.path = ""
        for (const name of ["trees", "trees1"])
            Velmora.userHomeFolder.removeFile(name + ".geodatabase")
    }

    function test_refusalsNameWhatWasRefused() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = sourceOf("Sync").replace(/"https:[^"]*"/, JSON.stringify(service.url()))
        const app = createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        const path = Velmora.userHomeFolder.filePath("trees.geodatabase")
        const button = Array.from(app.children).find(item => item.text === "Download")
        mouseClick(button)
        tryCompare(button, "text", "Sync", 30000)
        copy.path = path
        const trees = copy.geodatabaseFeatureTableByLayerId(0)
        attach(trees, "1", "crown.txt")
        service.refuseRows({ ATT_NAME: "crown.txt" })
        mouseClick(button)
        tryVerify(() => log.warnings.includes("crown.txt of observation 1: The service refuses this row."), 30000)
        app.settings.setValue("deleted/0/3", "Old oak")
        verify(trees.deleteFeature("3"))
        service.refuseRows({ Note: "observation 3" })
        mouseClick(button)
        tryVerify(() => log.warnings.includes("Deleted: Old oak: The service refuses this row."), 30000)
        service.refuseRows()
        copy.path = ""
        Velmora.userHomeFolder.removeFile("trees.geodatabase")
    }

    function test_piece_data() { return pieces() }

    function test_piece(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = row.source.replace("OpenStreetMapLayer {", '$& tileServerUrls: ["file:///nowhere"];')
        const piece = createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        if (outcomes[row.tag])
            tryVerify(() => log.messages.some(message => outcomes[row.tag].test(message)), 30000)
        else
            wait(500)
        compare(log.warnings.filter(text => !/^No tile could be had|example.org not found/.test(text)), [])
    }
}
