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
    Geodatabase { id: copy }
    GeodatabaseAttachment { id: photo }

    function pieces() {
        return TestFiles.readText("../../docs/guide.md").split(/\n##+ /).slice(1).map(section => ({
            tag: section.split("\n")[0], source: (/```qml\n([^]*?)```/.exec(section) || [])[1]
        })).filter(piece => piece.source)
    }

    function sourceOf(tag) { return pieces().find(piece => piece.tag === tag).source }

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

    function init() { service.reset() }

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
