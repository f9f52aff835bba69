import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Uses the town app by real input. What it tells about its observations, its routes and so on is in files of
// their own, which run side by side.
TestCase {
    id: test
    width: 1000
    height: 700
    visible: true
    when: windowShown

    readonly property int patience: 30000
    property Item app
    property Item map

    readonly property FeatureService service: FeatureService {}
    readonly property FeatureService otherService: FeatureService {}

    function start(size) {
        if (app) {
            app.destroy()
            wait(0)
        }
        const component = Qt.createComponent(TestFiles.example("town") + "main.qml")
        compare(component.errorString(), "")
        app = component.createObject(test, size)
        map = findChild(app, "map")
        tryCompare(map, "status", Enums.MapStatusReady, patience)
        map.animationMode = Enums.AnimationModeNoAnimation
        if (!app.settings.value("kind", ""))
            app.settings.setValue("kind", "Tree") // as that of the last observation
    }

    function shown(name, item) {
        item = item || app
        if (!item.visible)
            return []
        return [].concat(item.objectName === name ? [item] : [], ...Array.from(item.children, child => shown(name, child)))
    }

    function texts(name) {
        return shown(name).map(item => item.text)
    }

    // Waits until a press there is no second one of a double click.
    function rest(item, x = item.width / 2, y = item.height / 2) {
        const taps = findChild(app, "taps")
        const place = item.mapToItem(app, x, y)
        tryVerify(() => !taps.isSecond(place.x, place.y), patience)
    }

    function click(name) {
        tryVerify(() => shown(name).length > 0 && shown(name)[0].enabled, patience, name)
        const place = () => String(shown(name)[0].mapToItem(app, 0, 0))
        for (let last = ""; last !== place(); wait(100)) // a text above may yet find its lines
            last = place()
        grabImage(app) // lays out the rest; Qt's waitForRendering may crash, as it lists frames on two threads
        rest(shown(name)[0])
        mouseClick(shown(name)[0])
    }

    function type(name, text) {
        click(name)
        wait(0)
        for (const character of text)
            keyClick(character)
    }

    function centreShows(color, above) {
        const shows = () => Qt.colorEqual(grabImage(map).pixel(map.width / 2, map.height / 2 - (above || 0)), color)
        tryVerify(shows, patience, color)
    }

    // Brings the place into view first, and waits for its colour if that is given.
    function tap(x, y, color) {
        map.zoomToResolution(1, { x, y, spatialReference: { wkid: 102100 } })
        if (color)
            centreShows(color)
        wait(2 * Qt.styleHints.mouseDoubleClickInterval) // or it would be half of a double click
        rest(map)
        mouseClick(map)
    }

    function pixelsOf(color) {
        const image = grabImage(app)
        let count = 0
        for (let x = 380 * !app.isNarrow; x < app.width - 80; x += 2)
            for (let y = 70; y < map.height - 80; y += 2)
                count += Qt.colorEqual(image.pixel(x, y), color)
        return count
    }

    // Leaves a picture of each step in the folder that TOWN_PICTURES names, if any.
    function look(name) {
        const folder = Velmora.environment.value("TOWN_PICTURES")
        if (folder) {
            wait(2500)
            grabImage(app).save(`${folder}/${name}-${app.width}.png`)
        }
    }

    function observe(x, y, note) {
        click("observe")
        wait(200) // in which the form gets its height, and the map goes to the pin
        tap(x, y)
        click("Bird")
        centreShows("#212121", 18) // the pin's head
        type("note", note)
    }

    function joinTeam() {
        click("team")
        compare(shown("address")[0].activeFocus, app.width > 700) // or a phone's keyboard would open
        type("address", service.url())
        click("transfer")
        tryVerify(() => !!map.teamLayer, patience)
        return map.teamLayer.featureTable
    }

    function sync() {
        click("team")
        click("transfer")
        tryVerify(() => String(texts("outcome")).startsWith("Synced"), patience)
    }

    // Has the receiver say once that one is at 53° and so many minutes north, and 13° and so many east.
    function stand(minutes, east = "15.6710", knots = 2.7) {
        const sentence = `GPRMC,090459.00,A,53${minutes},N,013${east},E,${knots},183.4,290216,,,A`
        const sum = Array.from(sentence).reduce((all, character) => all ^ character.charCodeAt(0), 0)
        const path = Velmora.userHomeFolder.filePath(`${minutes}-${east}.nmea`)
        TestFiles.writeText(path, `$${sentence}*${sum.toString(16).toUpperCase().padStart(2, "0")}\r\n`)
        map.walk = "file://" + path
    }

    function cleanup() {
        const folder = app.userFolder.path
        wait(0) // in which the form keeps its draft
        for (const key of ["drafts", "kind", "addressee", "saving", "doomed", "destination", "service"])
            app.settings.remove(key)
        app.destroy()
        app = null
        wait(0)
        TestFiles.remove(folder)
        service.reset()
    }

    function markerX() {
        return map.toScreenPoint(map.positionDisplay.mapPoint.project(map.spatialReference)).x
    }

    function lookUp(address, name) {
        if (shown("clear").length > 0)
            click("clear")
        type("search", address)
        tryVerify(() => (texts("candidate")[0] || "").includes(name), patience)
        click("candidate")
    }
}
