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

    function generate(path) {
        task.generateGeodatabase({ layers: "0,2", returnAttachments: true, syncModel: "perLayer" }, path)
        tryCompare(task, "generateStatus", Enums.GenerateStatusCompleted, 30000)
    }

    function attach(table, id, name) {
        const folder = TestFiles.temporaryFolder()
        TestFiles.writeText(folder + "/" + name, name)
        verify(photo.loadFromFile(folder + "/" + name, "text/plain"))
        table.addAttachment(id, photo)
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
    }

    function test_editsMoveToANewCopy() {
        const path = Velmora.userHomeFolder.filePath("trees.geodatabase")
        generate(path)
        copy.path = path
        const [trees, visits] = [0, 2].map(layer => copy.geodatabaseFeatureTableByLayerId(layer))
        const failToSync = (...trouble) => {
            service.troubleNext("Synchronize", ...trouble)
            task.syncGeodatabase(copy.syncGeodatabaseParameters, copy)
            tryCompare(task, "syncStatus", Enums.SyncStatusErrored, 30000)
        }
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
        verify(trees.deleteFeature("3"))
        copy.path = ""
        verify(Velmora.userHomeFolder.renameFile("trees.geodatabase", "trees-old.geodatabase"))

        generate(path)
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = pieces().find(piece => piece.tag === "Moving edits to a new copy").source
        createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        tryVerify(() => log.messages.some(text => text.startsWith("All edits are in the new copy")), 30000)
        compare(log.warnings, [])
        copy.path = path
        task.syncGeodatabase(copy.syncGeodatabaseParameters, copy)
        tryCompare(task, "syncStatus", Enums.SyncStatusCompleted, 30000)
        compare(service.rows(0).map(row => row.Note), ["observation 1", "changed", "new"])
        compare(service.rows(2, "Note = 'of the new one'")[0].ObservationID, service.rows(0)[2].GlobalID)
        compare(service.attachments().map(file => [file.text, file.REL_GLOBALID]).sort(),
                [["first.txt", service.rows(0)[2].GlobalID], ["second.txt", service.rows(0)[1].GlobalID]])
        copy.path = ""
        for (const name of ["trees", "trees-old"])
            Velmora.userHomeFolder.removeFile(name + ".geodatabase")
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
