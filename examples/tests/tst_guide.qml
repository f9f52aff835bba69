import QtQuick 2.15
import QtTest 1.15
import Testing 1.0

// Plays each piece of QML in the guide where the guide says to.
TestCase {
    name: "Guide"
    width: 1000
    height: 600
    visible: true
    when: windowShown

    // What a piece logs when it has done its work, by its heading.
    readonly property var outcomes: ({
        "Graphics and geometry": /^27\d{4} square metres on the ground$/,
        "Editing and querying": /^Lime, newly planted$/,
        "Geocoding": /^\{.*Stargarder Straße 18/,
        "Routing": /^Finish at Lake/,
        "Files and requests": /^\[plot.json\] 12$/
    })

    function test_piece_data() {
        return TestFiles.readText("../../docs/guide.md").split("\n## ").slice(1).map(section => ({
            tag: section.split("\n")[0], source: /```qml\n([^]*?)```/.exec(section)[1] }))
    }

    function test_piece(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const piece = createTemporaryQmlObject(row.source, this, TestFiles.example("town") + "try.qml")
        if (outcomes[row.tag])
            tryVerify(() => log.messages.some(message => outcomes[row.tag].test(message)), 30000)
        else
            wait(500)
        compare(log.warnings, [])
    }
}
