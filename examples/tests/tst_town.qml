import QtQuick 2.15
import QtQuick.Dialogs 1.2
import QtQuick.Window 2.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// A day with the town app on a desktop and on a phone, and what its map does.
TownTest {
    id: test
    name: "Town"

    function test_aTownThatCannotBeCopiedSaysWhy() {
        const place = Velmora.fileFolder(Velmora.standardPaths.writableLocation(StandardPaths.AppDataLocation))
        TestFiles.writeText(place.filePath("Town"), "") // where its folder would be
        app = Qt.createComponent(TestFiles.example("town") + "main.qml").createObject(test)
        verify(texts("problem")[0].includes(place.path))
        verify(texts("problem")[0].includes("Nothing can be written there."))
    }

    function test_theReceiverRestsWhileNobodySeesTheMap() {
        start({ width: 700, height: 500 })
        tryVerify(() => map.hasPosition, patience)
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        test.Window.window.showMinimized()
        tryVerify(() => !map.hasPosition)
        test.Window.window.showNormal()
        tryVerify(() => map.hasPosition)
        compare(map.positionDisplay.mode, Enums.AutoPanModeDefault)
    }

    function test_whatLiesOverTheMapTakesEveryButton() {
        start({ width: 1000, height: 700 })
        click("observe")
        const sheet = app.sheet
        const { x } = sheet.place
        const covered = [shown("note")[0], sheet, shown("grid")[0], shown("search")[0]]
        for (const button of [Qt.RightButton, Qt.MiddleButton])
            covered.forEach(item => mouseClick(item, item.width / 2, item.height / 2, button))
        wait(600) // in which the map would tell a click from a double click
        compare(sheet.place.x, x)
        compare(app.sheet, sheet)
    }

    function test_onesOwnMarkerIsInTheMiddleOfWhatASheetLeaves() {
        start({ width: 720, height: 700 })
        stand("33.4937")
        tryVerify(() => map.isLocated, patience)
        lookUp("Marienkirche", "Marienkirche")
        const middle = (app.sheet.x + app.sheet.width + app.width) / 2
        for (const mode of [Enums.AutoPanModeDefault, Enums.AutoPanModeNavigation]) {
            map.positionDisplay.mode = mode
            tryVerify(() => Math.abs(markerX() - middle) < 2, patience)
        }
        map.positionDisplay.mode = Enums.AutoPanModeOff
        click("close")
        fuzzyCompare(markerX(), middle, 2) // as what one sees does not jump
    }

    function test_onesOwnMarkerStaysBesideTheButtons() {
        start({ width: 360, height: 640 })
        lookUp("Marienkirche", "Marienkirche") // whose sheet leaves room for two columns of buttons
        stand("33.4937")
        tryVerify(() => map.isLocated, patience)
        map.zoomToResolution(1, map.positionDisplay.mapPoint)
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        stand("33.4937", "15.7163") // 84 pixels to the east
        tryVerify(() => markerX() > map.width / 2 + 50, patience)
        tryVerify(() => markerX() < map.width - map.buttonsWidth - 15)
    }

    function test_whatIsOpenedStaysOnTheMap_data() {
        return [{ tag: "desktop", width: 1000, height: 700, x: 100, y: 300 },
                { tag: "phone", width: 360, height: 640, x: 100, y: 560 },
                { tag: "phone held sideways", width: 740, height: 360, x: 600, y: 300 }]
    }

    function test_whatIsOpenedStaysOnTheMap(row) {
        start(row)
        const place = map.toMapPoint(row.x, row.y)
        map.observations.addFeature({ geometry: place, attributes: { Note: "Pothole", Kind: 1 } })
        tryVerify(() => {
            const { x, y } = map.toScreenPoint(place)
            mouseClick(map, x, y)
            wait(Qt.styleHints.mouseDoubleClickInterval + 100)
            return app.sheet && app.sheet.title === "Pothole"
        }, patience)
        const isFree = () => {
            const { x, y } = map.toScreenPoint(place)
            return x > map.free.left && x < map.free.right && y > map.free.top && y < map.free.bottom
        }
        tryVerify(isFree)
    }

    function test_hintsAndNoticesLetClicksThrough() {
        for (const name of ["hint", "notice"]) {
            start({ width: 360, height: 640 })
            const team = shown("team")[0]
            const text = findChild(name === "hint" ? team : app, name)
            waitForItemPolished(team.parent)
            for (const place of [5, 10]) // the pointer comes, and rests
                mouseMove(team, place, place)
            if (name === "notice")
                text.show("Deleted")
            const { x, y } = text.parent.mapFromItem(team, 0, 0) // where a narrow window pushes it
            text.x = x
            text.y = y
            tryVerify(() => text.opened)
            mouseClick(team, 10, 10)
            verify(!!app.sheet, name)
            if (name === "hint")
                tryVerify(() => !text.visible) // as the button has been used
            else
                verify(text.visible)
        }
    }

    function test_day_data() {
        return [{ tag: "desktop", size: { width: 1000, height: 700 } }, { tag: "phone", size: { width: 360, height: 700 } }]
    }

    function test_day(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", test)
        start(row.size)
        tryVerify(() => map.hasPosition, patience)
        look("start")
        const known = Number(map.observations.numberOfFeatures)

        type("search", "Ihlenfelder Str 20")
        tryVerify(() => (texts("candidate")[0] || "").startsWith("Ihlenfelder Straße 20,"), patience)
        look("search")
        click("candidate")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        verify(texts("direction").some(text => text.includes("Stargarder Straße")), texts("direction").join("\n"))
        tryVerify(() => pixelsOf("#1a73e8") > 50, patience)
        look("route")
        click("close")
        verify(pixelsOf("#1a73e8") > 50)
        click("directions")
        compare(shown("direction").length > 3, true)
        click("endRoute")
        click("close")

        tap(1476143, 7086457)
        tryVerify(() => app.sheet && app.sheet.title.includes("Marienkirche"), patience)
        look("building")
        click("way")
        tryVerify(() => texts("direction").length > 1, patience)
        click("endRoute")
        click("close")

        const pictures = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)
        TestFiles.writeBytes(pictures + "/heron.png", TestTiles.png("#8fae6b"))
        TestFiles.writeBytes(pictures + "/nest.png", TestTiles.png("#6b4f2a"))
        observe(1475400, 7085900, "Heron")
        click("choose")
        const chooser = findChild(app, "picker").item
        chooser._select(0)
        chooser.click(StandardButton.Ok)
        app.sheet.takePhoto(`file://${pictures}/nest.png`)
        look("observation")
        type("search", "Ihlenfelder Str 20") // meanwhile; the observation waits
        tryVerify(() => texts("candidate").length > 0, patience)
        keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Return)
        tryVerify(() => shown("route").length === 1)
        keyClick(Qt.Key_Escape)
        click("observe")
        compare(texts("note"), ["Heron"])
        click("save")
        keyClick(Qt.Key_Space) // the button is gone
        compare(map.observations.numberOfFeatures, String(known + 1))

        click("grid")
        compare(map.grid.gridType, Enums.GridTypeLatLon)
        look("grid")
        click("grid") // which has a line right here

        service.requireLogin("ann", "secret")
        click("team")
        type("address", service.url())
        click("transfer")
        tryVerify(() => texts("transfer")[0] === "Sign in", patience)
        type("user", "ann")
        type("password", "secret")
        click("close") // without a password for whoever opens it next
        click("team")
        type("password", "wrong")
        keyClick(Qt.Key_Return)
        tryVerify(() => String(texts("outcome")).includes("does not accept"), patience)
        type("password", "secret")
        keyClick(Qt.Key_Return)
        tryVerify(() => texts("transfer")[0] === "Sync", patience)
        look("signed-in")
        click("close")
        tap(1475400, 7085900, "#1f6fd0")
        tryVerify(() => shown("photo").length === 2, patience)
        click("change")
        type("note", " with a fish")
        click("close")
        tap(1475400, 7085900, "#1f6fd0")
        tryVerify(() => shown("photo").filter(photo => photo.status === Image.Ready).length === 2, patience)
        click("give")
        verify(app.sheet.warning !== "") // first the change that is kept
        click("save")
        tryVerify(() => shown("photo").filter(photo => photo.status === Image.Ready).length === 2, patience)
        click("give")
        tryVerify(() => app.sheet.featureLayer === map.teamLayer, patience)
        verify(texts("value").includes("Heron with a fish"), texts("value"))
        compare(map.observations.numberOfFeatures, String(known))
        click("close")
        observe(1475600, 7086000, "Coot")
        click("forTheTeam")
        verify(shown("Bird")[0].checked)
        click("save")

        start(row.size)
        tap(1475400, 7085900, "#ff0000")
        tryVerify(() => texts("value").includes("Heron with a fish") && texts("value").includes("Bird"), patience)
        tryVerify(() => shown("photo").filter(photo => photo.status === Image.Ready).length === 2, patience)
        look("photo")
        click("change")
        click("Damage")
        type("note", "!")
        keyClick(Qt.Key_Return)
        tryVerify(() => texts("value").includes("Heron with a fish!") && texts("value").includes("Damage"))
        tryVerify(() => shown("photo").length === 2, patience)
        click("delete")
        click("deleteForGood")
        compare(map.observations.numberOfFeatures, String(known))
        service.refuseRows({ Note: "Coot" })
        click("team")
        click("transfer")
        tryVerify(() => texts("transfer")[0] === "Sign in", patience)
        type("user", "ann")
        type("password", "secret")
        click("transfer")
        tryVerify(() => texts("refusal")[0] === "Coot: The service refuses this row.", patience)
        look("refused")
        click("showRefused")
        tryVerify(() => texts("value").includes("Coot"), patience)
        click("close")
        service.refuseRows()
        compare(shown("mark").length, 1) // something waits to be sent
        service.troubleNext("Synchronize", "Cut", "After")
        click("team")
        click("transfer")
        tryVerify(() => texts("outcome")[0] === "The connection broke off. Please try again.", patience)
        click("transfer")
        tryVerify(() => texts("outcome")[0] === "Synced.", patience)
        compare(shown("mark").length, 0)
        compare(texts("refusal"), [])
        map.teamLayer.featureTable.addFeature({ attributes: { Note: "Rude" } })
        service.refuseRows({ Note: "Rude" })
        click("transfer")
        click("discard")
        compare(texts("refusal").length, 1)
        click("discardForGood")
        compare(texts("refusal"), [])
        compare(texts("outcome"), [])
        look("team")
        type("search", "10.5 20.5") // far from the town
        click("candidate")
        compare(shown("route"), [])
        compare(service.rows(0, "Note LIKE 'Heron%' OR Note = 'Coot'").map(row => row.Note), ["Coot"])

        click("team")
        click("leave")
        click("leaveForGood")
        compare(texts("address"), [service.url()])
        verify(!Velmora.fileInfo(app.userFolder.filePath("team.geodatabase")).exists)
        const expected = /XCB error|^The service failed|shows no labels/ // there is no window manager
        compare(Array.from(log.warnings).filter(text => !expected.test(text)), [])
    }
}
