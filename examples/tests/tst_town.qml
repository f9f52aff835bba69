import QtQuick 2.15
import QtQuick.Dialogs 1.2
import QtQuick.Window 2.15
import QtPositioning 5.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// A day with the town app, by real input, on a desktop and on a phone.
TestCase {
    id: test
    name: "Town"
    width: 1000
    height: 700
    visible: true
    when: windowShown

    readonly property int patience: 30000
    property Item app
    property Item map

    FeatureService { id: service }
    FeatureService { id: otherService }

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

    function test_aTapOpensTheNearestObservation() {
        start({ width: 1000, height: 700 })
        for (const [x, note] of [[1475400, "Left"], [1475418, "Right"]]) // 18 pixels apart
            map.observations.addFeature({ geometry: { x, y: 7085900, spatialReference: { wkid: 102100 } },
                                          attributes: { Note: note, Kind: 1 } })
        for (const [x, note] of [[1475400, "Left"], [1475408, "Left"], [1475410, "Right"], [1475418, "Right"]]) {
            tap(x, 7085900)
            tryVerify(() => app.sheet && app.sheet.title === note, patience, `${x}: ${note}`)
        }
    }

    function test_aSpotOnTheMapTellsItsAddress() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        const hold = () => {
            rest(map)
            mousePress(map)
            wait(2 * Qt.styleHints.mousePressAndHoldInterval)
            mouseRelease(map)
        }
        for (const [x, y, press, address] of [[1475315, 7086934, () => mouseClick(map), "Jahnstraße 7"],
                                              [1476398, 7086747, hold, "Turmstraße 9"], // which shares a building
                                              [1476443, 7086878, hold, "Badstüberstraße 14"], // with this
                                              [1475545, 7085988, hold, "Near Lessingstraße 10"]]) {
            app.sheet = null
            map.zoomToResolution(0.5, { x, y, spatialReference: { wkid: 102100 } })
            wait(2 * Qt.styleHints.mouseDoubleClickInterval)
            press()
            tryVerify(() => texts("street")[0] === address, patience, `${address}: ${texts("street")}`)
        }
        click("observe") // which begins where one is, and not at that place
        tryVerify(() => texts("street").length > 0 && texts("street")[0] !== "Near Lessingstraße 10", patience)
    }

    function test_aBuildingIsCalledByItsNameAddressOrKind() {
        start({ width: 1000, height: 700 })
        const layer = map.tappable[2]
        const attributesOf = id => layer.featureTable.feature(String(id)).attributes
        const ids = Array.from({ length: 2000 }, (_, index) => index + 1)
        for (const [has, titleOf] of [[({ Name }) => Name, ({ Name }) => Name],
                                      [({ Name, Number }) => !Name && Number, ({ Street, Number }) => `${Street} ${Number}`],
                                      [({ Name, Number }) => !Name && !Number, () => "Building"]]) {
            const id = ids.find(id => has(attributesOf(id)))
            app.showFeature(layer, id)
            compare(app.sheet.title, titleOf(attributesOf(id)))
        }
    }

    function test_aSlowSearchTellsThatItGoesOn() {
        start({ width: 360, height: 640 })
        type("search", "Markt")
        tryVerify(() => shown("candidate").length > 0, patience)
        compare(shown("searching").length, 0)
        const field = findChild(app, "search")
        field.parent.parent.answeredText = "Mark" // as if no answer had come since
        tryVerify(() => shown("searching").length === 1)
        field.textEdited()
        tryVerify(() => shown("searching").length === 0, patience)
    }

    function test_enterOpensTheObservationInTheMiddle() {
        start({ width: 1000, height: 700 })
        map.forceActiveFocus()
        for (const id of ["1", "2"]) {
            const { x, y } = map.observations.feature(id).geometry
            map.zoomToResolution(1, { x: x - map.coveredWidth / 2 + 30, y, spatialReference: { wkid: 102100 } })
            tryVerify(() => {
                keyClick(Qt.Key_Return)
                return app.sheet && app.sheet.feature.uniqueId === id
            }, patience)
            if (id === "2")
                map.forceActiveFocus() // from where the key closes the sheet, too
            keyClick(Qt.Key_Escape)
            verify(!app.sheet && map.activeFocus)
        }
        shown("grid")[0].forceActiveFocus()
        tap(1479000, 7085000) // where there is nothing, and so the arrows move the map again
        tryVerify(() => map.activeFocus)
    }

    function test_whatWasBegunOutlivesOtherSheetsAndTheApp() {
        const size = { width: 1000, height: 700 }
        const open = id => app.showFeature(map.layerOf(map.observations), id)
        start(size)
        const pictures = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)
        TestFiles.writeBytes(pictures + "/heron.png", TestTiles.png("#8fae6b"))
        TestFiles.writeText(pictures + "/broken.png", "This is no picture.")
        click("observe")
        findChild(app, "note").text = "Heron"
        const sheet = app.sheet
        TestFiles.writeBytes(pictures + "/nest.png", TestTiles.png("#6b4f2a"))
        for (const name of ["heron", "nest"])
            sheet.takePhoto(`file://${pictures}/${name}.png`)
        sheet.takePhoto("file://" + pictures + "/broken.png")
        compare(sheet.warning, "The photo cannot be read.")

        for (const [id, text] of [["1", "First"], ["2", "Second"]]) {
            open(id)
            click("change")
            verify(!sheet.isBegun)
            findChild(app, "note").text = text
        }
        wait(0)
        start(size)
        compare([texts("note")[0], texts("unfinished")], ["Heron", ["First", "Second"]])
        shown("unfinished")[1].clicked()
        compare([texts("note")[0], texts("unfinished")], ["Second", ["Heron", "First"]])
        findChild(app, "note").text = "Second thoughts"
        shown("unfinished")[0].clicked() // at once
        compare([texts("note")[0], texts("unfinished")], ["Heron", ["First", "Second thoughts"]])
        shown("unfinished")[1].clicked()
        findChild(app, "note").text = "Second"
        open("1")
        click("change")
        compare(texts("note"), ["First"])
        click("save")
        compare(map.observations.feature("1").attributes.Note, "First")
        open("2")
        click("change")
        compare(texts("note"), ["Second"])
        click("discard")
        click("discardForGood")
        open("2")
        click("change")
        verify(texts("note")[0] !== "Second")
        click("close")
        click("observe")
        compare(texts("note"), ["Heron"])
        compare(app.sheet.photos.map(url => url.replace(/.*\//, "")), ["heron.png", "nest.png"])
        click("discardPhoto")
        compare(app.sheet.photos.map(url => url.replace(/.*\//, "")), ["nest.png"])
    }

    function test_aWarningGoesWithItsCause() {
        start({ width: 360, height: 640 })
        const photo = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation) + "/heron.png"
        TestFiles.writeBytes(photo, TestTiles.png("#8fae6b"))
        click("observe")
        const sheet = app.sheet
        sheet.takePhoto("file://" + photo)
        TestFiles.remove(photo)
        click("save")
        compare(sheet.warning, "The photo cannot be read.")
        findChild(app, "note").text = "Heron"
        verify(sheet.warning !== "")
        click("discardPhoto")
        compare(sheet.warning, "")
        shown("seen")[0].text = "soon"
        click("save")
        verify(sheet.warning.startsWith("The time cannot be read."))
        shown("seen")[0].text = ""
        compare(sheet.warning, "")
    }

    function test_aPlaceOrKindThatWasChosenIsKept() {
        start({ width: 1000, height: 700 })
        click("observe")
        click("close")
        click("observe")
        verify(!app.sheet.isBegun)
        const { place } = app.sheet
        mouseClick(map, 700, 300)
        tryVerify(() => app.sheet.place !== place)
        const { x } = app.sheet.place
        click("close")
        map.zoomToResolution(1, { x: 1475400, y: 7085900, spatialReference: { wkid: 102100 } })
        click("observe")
        compare(app.sheet.place.x, x)
        click("discard")
        click("discardForGood")
        click("observe")
        verify(!app.sheet.isBegun)
        click("Damage")
        click("close")
        click("observe")
        verify(app.sheet.isBegun)
    }

    function test_aPinThatWasJustMovedIsSavedThere() {
        start({ width: 1000, height: 700 })
        click("observe")
        const id = String(Number(map.observations.numberOfFeatures) + 1)
        const save = shown("save")[0]
        const place = map.toMapPoint(700, 300)
        mouseClick(map, 700, 300)
        mouseClick(save)
        fuzzyCompare(map.observations.feature(id).geometry.x, place.x, 0.01)
    }

    function test_whatAnEndedAppHasLeftUnfinishedIsPutRight() {
        const size = { width: 1000, height: 700 }
        const photos = ["heron", "nest"].map(
            name => `${Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)}/${name}.png`)
        photos.forEach(path => TestFiles.writeBytes(path, TestTiles.png("#8fae6b")))
        start(size)
        const team = joinTeam()
        const whole = team.addFeature({ attributes: { Note: "Whole" } })
        const known = team.numberOfFeatures
        const [copy] = ["Half", "Half, too"].map(Note => team.addFeature({ attributes: { Note } }))
        const saving = JSON.stringify({ isForTheTeam: false, id: "1", photos: photos.map(path => "file://" + path) })
        for (const doomed of [{ isForTheTeam: true, id: copy }, { isForTheTeam: true, others: [whole] },
                              { isForTheTeam: false, id: "2" }]) {
            app.settings.setValue("doomed", JSON.stringify(doomed))
            app.settings.setValue("saving", saving) // the second time, both photos are stored already
            start(size)
            tryVerify(() => !app.settings.value("saving"), patience)
            app.showFeature(map.layerOf(map.observations), "1")
            tryVerify(() => shown("photo").length === 2, patience)
        }
        compare(map.teamLayer.featureTable.numberOfFeatures, known)
        verify(map.teamLayer.featureTable.checkFeatureExists(whole))
        verify(!map.observations.checkFeatureExists(2))
    }

    function test_photosWaitUntilTheirTableCanBeOpened() {
        const size = { width: 1000, height: 700 }
        const path = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation) + "/swan.png"
        TestFiles.writeBytes(path, TestTiles.png("#8fae6b"))
        start(size)
        const id = joinTeam().addFeature({ attributes: { Note: "Swan" } })
        app.settings.setValue("saving", JSON.stringify({ isForTheTeam: true, id, photos: ["file://" + path] }))
        const folder = app.userFolder
        const move = (from, to) => ["", "-wal", "-shm"].forEach(end => folder.fileExists(from + end) &&
                                                                       folder.renameFile(from + end, to + end))
        app.destroy()
        app = null
        wait(0)
        move("team.geodatabase", "away")
        start(size)
        verify(!map.teamLayer)
        click("observe")
        type("note", "Mine")
        click("save")
        app.destroy()
        app = null
        wait(0)
        move("away", "team.geodatabase")
        start(size)
        tryVerify(() => !app.settings.value("saving"), patience)
        app.showFeature(map.teamLayer, id)
        tryVerify(() => shown("photo").length === 1, patience)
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

    function test_anObservationGoesOnlyToTheTeamItIsFor() {
        start({ width: 1000, height: 700 })
        joinTeam()
        click("observe")
        const form = app.sheet
        click("forTheTeam")
        type("note", "Heron")
        for (const [url, isFor] of [[otherService.url(), false], [service.url(), true]]) {
            click("team")
            click("leave")
            click("leaveForGood")
            findChild(app, "address").text = url
            click("transfer")
            tryVerify(() => !!map.teamLayer, patience)
            click("observe")
            compare([texts("note")[0], shown("forTheTeam")[0].checked], ["Heron", isFor])
            compare(form.table === map.teamLayer.featureTable, isFor)
        }
    }

    function test_theSearchFindsObservationsByTheirNotes() {
        start({ width: 1000, height: 700 })
        const team = joinTeam()
        for (const table of [map.observations, team])
            table.addFeature({ geometry: { x: 1475400, y: 7085900, spatialReference: { wkid: 102100 } },
                               attributes: { Note: "Bob's ÜBUNG" } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: "Rathaus", Kind: 1 } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: "Gehweg", Kind: 1 } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Kind: 3 } })
        click("close")
        type("search", "rathaus") // there are places of this name, too
        tryVerify(() => texts("candidate").length > 1 && texts("candidate")[0] === "Rathaus", patience)
        findChild(app, "search").text = "gehwe"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").length > 1 && texts("candidate")[0] === "Gehweg", patience) // and not "Gewerbepark"
        findChild(app, "search").text = "rathaus"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").includes("Rathaus"), patience)
        keyClick(Qt.Key_Tab) // to the button that empties it
        keyClick("x")
        keyClick("x") // as one letter too many is forgiven
        tryVerify(() => !texts("candidate").includes("Rathaus"), patience)
        keyClick(Qt.Key_Escape)
        compare([shown("candidate"), map.activeFocus], [[], true])
        click("clear")
        type("search", "damage")
        tryVerify(() => texts("candidate").includes("Damage"), patience)
        keyClick(Qt.Key_Escape)
        click("search")
        findChild(app, "search").text = "bob's üb"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").filter(text => text.startsWith("Bob's ÜBUNG")).length === 2, patience)
        for (const candidate of texts("candidate"))
            keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.featureLayer === map.teamLayer && app.sheet.title.startsWith("Bob's"))
    }

    function test_theSearchTellsObservationsWithoutWordsApart() {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        for (const [day, x] of [[3, 1475400], [4, 1475400], [4, 1476400]])
            map.observations.addFeature({ geometry: { x, y: 7085900, spatialReference: { wkid: 102100 } },
                                          attributes: { Kind: 3, Seen: new Date(2026, 1, day) } })
        type("search", "damage")
        const rows = () => texts("distance").filter((_, index) => texts("candidate")[index] === "Damage")
        tryVerify(() => new Set(rows()).size === 3 && rows().every(text => /^.*26.* · .*m$/.test(text)), patience, rows().join("\n"))
        look("damages")
    }

    function test_theSearchFindsGreekNotesByCapitals() {
        start({ width: 360, height: 640 })
        const table = map.observations
        const ids = ["Έλος", "Ὀλοῦς"].map(Note => table.addFeature({ geometry: map.extent.center, attributes: { Note, Kind: 1 } }))
        for (const [typed, found] of [["ΕΛΟΣ", "Έλος"], ["ΟΛΟΥΣ", "Ὀλοῦς"]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => texts("candidate").includes(found), patience, typed)
        }
        table.deleteFeatures(ids)
    }

    function test_theSearchListsACrossingWithoutItsStreets() {
        start({ width: 360, height: 640 })
        for (const [typed, ...found] of [["Stargarder Ecke Poststr", "Stargarder Straße & Poststraße, Neubrandenburg"],
                                         ["Rostocker Ecke Schimmelweg", "Rostocker Straße, Neubrandenburg"]]) { // which don't meet
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => texts("candidate").join() === found.join(), patience, typed)
        }
        compare(texts("lack"), ["Not found here: Schimmelweg"])
    }

    function test_theSearchBringsTheNewestObservationsFirstAndThenTheOthers() {
        start({ width: 1000, height: 900 })
        const table = map.observations
        const ids = Array.from({ length: 15 }, (_, index) => table.addFeature({
            geometry: map.extent.center, attributes: { Note: `Swept ${index}`, Kind: 1, Seen: new Date(2026, 0, 1 + index * 4 % 15) } }))
        const newest = [11, 7, 3, 14, 10, 6, 2, 13, 9, 5, 1, 12, 8, 4, 0].map(index => `Swept ${index}`)
        type("search", "swept")
        tryVerify(() => texts("candidate").length > 10, patience)
        compare(texts("candidate").slice(0, 11), newest.slice(0, 10).concat("Older observations"))
        for (let row = 0; row < 11; ++row)
            keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Return)
        tryVerify(() => texts("candidate").includes(newest[12]), patience)
        verify(!texts("candidate").includes("Older observations"))
        keyClick(Qt.Key_Return) // on the first that came
        tryVerify(() => app.sheet && app.sheet.title === newest[10])
        table.deleteFeatures(ids)
    }

    function test_theSearchListsEachShopOfAChainTheNearestFirst() {
        start({ width: 360, height: 640 })
        for (const [typed, name, count, north, east] of [["netto", "Netto, Neubrandenburg", 5, "34.5", "15.6710"],
                                                         ["kaufland", "Kaufland, Neubrandenburg", 2, "33.498", "16.410"]]) {
            stand(north, east)
            tryVerify(() => map.isLocated && Math.abs(map.positionDisplay.geoPoint.x - 13 - east / 60) < 1e-5, patience)
            lookUp(typed, name)
            verify(app.sheet.place.distance(map.positionDisplay.mapPoint.project(map.spatialReference)) < 3000)
            click("search")
            tryVerify(() => texts("candidate").filter(text => text === name).length === count, patience)
            look(typed)
            const meters = texts("distance").slice(0, count).map(text => parseFloat(text) * (text.endsWith("km") ? 1000 : 1))
            compare(meters, meters.slice().sort((a, b) => a - b))
            keyClick(Qt.Key_Escape)
        }
    }

    function test_theSearchListsAllOfAKindTheNearestFirst_data() {
        return [{ tag: "Apotheke" }, { tag: "apoteke" }]
    }

    function test_theSearchListsAllOfAKindTheNearestFirst({ tag }) {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        type("search", tag)
        const bar = findChild(app, "search").parent.parent
        tryVerify(() => bar.rows.length > 20 && bar.rows.every(({ attributes }) => attributes.Type === "pharmacy"), patience)
        look("pharmacies")
        const meters = bar.rows.map(({ location }) => location.geodesicDistance(bar.start).distance)
        compare(meters, meters.slice().sort((a, b) => a - b))
        verify(meters[0] < 500)
        verify(texts("distance").every(text => text !== ""))
    }

    function test_theSearchLeadsToTheNearestDoorThatFits() {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        const bar = findChild(app, "search").parent.parent
        for (const [typed, ...first] of [
            ["rosenstr 4", "Rosenstraße 4, 17033 Neubrandenburg", "Rosenstraße 4, 17094 Burg Stargard"], // the farther one is no estimate
            ["rosenstr 4 burg stargard", "Rosenstraße 4, 17094 Burg Stargard"],
            ["jahnstr 3", "Jahnstraße 3, 17033 Neubrandenburg", "Jahnstraße 3, 17033 Neubrandenburg"],
            ["am gehölz 30", "Am Gehölz 30, 17033 Neubrandenburg", "Am Gehölz 30, 17033 Neubrandenburg"],
            ["bahnhof", "Bahnhof Neubrandenburg, Neubrandenburg"], // and not the street "Bahnhof" in a village
            ["rathaus", "Rathaus, Neubrandenburg", "Gesundheitsamt, Neubrandenburg"], // which is a little nearer
            ["krankenhaus", "Dr.-Bonhoeffer-Klinikum, Neubrandenburg"], // and not the house of doctors in the centre
            ["jugendherberge", "Jugendherberge, Burg Stargard"], // and not the nearest hostel
            ["lindenstr 62-63", "Lindenstraße 63, 17033 Neubrandenburg"]
        ]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText === typed && texts("candidate").slice(0, first.length).join() === first.join(), patience, typed)
            const rows = bar.rows.map(row => [row.address, bar.whereaboutsOf(row)].join())
            compare(new Set(rows).size, rows.length, rows.join("\n"))
        }
        look("doors")

        click("search")
        findChild(app, "search").text = "jahnstr 3"
        findChild(app, "search").textEdited()
        tryVerify(() => bar.answeredText === "jahnstr 3" && shown("candidate").length > 1, patience)
        const second = bar.rows[1]
        keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Down)
        bar.fillList() // as when notes come
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.place.distance(second.location) < 1)

        click("search")
        tryVerify(() => shown("candidate").length > 1, patience)
        findChild(app, "search").text += ", 17033"
        findChild(app, "search").textEdited()
        mouseClick(shown("candidate")[1]) // before the answer comes
        tryVerify(() => app.sheet.place.distance(second.location) < 1 && !bar.focused, patience)
    }

    function test_theSearchBeginsInTheTownWhereOneIsOrToWhichOneHasMovedTheMap() {
        start({ width: 360, height: 640 })
        const bar = findChild(app, "search").parent.parent
        const find = text => {
            click("search")
            for (const typed of ["", text]) {
                findChild(app, "search").text = typed
                findChild(app, "search").textEdited()
                tryVerify(() => bar.answeredText === typed && texts("candidate").length > 0 === (typed !== ""), patience, typed)
            }
            return [texts("candidate")[0], texts("distance")[0].includes("middle of the map")]
        }
        stand("29.7300", "18.5700") // in Burg Stargard, while the map still shows the middle of Neubrandenburg
        tryVerify(() => map.isLocated, patience)
        compare(find("markt"), ["Am Markt, Burg Stargard", false])
        compare(find("linde 6"), ["Lindenweg 6, 17094 Burg Stargard", false])

        stand("33.51", "15.672") // in Neubrandenburg
        tryVerify(() => map.isLocated && map.positionDisplay.geoPoint.y > 53.55, patience)
        compare(find("markt"), ["Markt, Neubrandenburg", false])
        keyClick(Qt.Key_Escape)
        tap(1481607, 7075183)
        compare(find("markt"), ["Am Markt, Burg Stargard", true])
        compare(find("Apotheke in der Nähe")[1], false)
    }

    function test_theGoalLiesBesideTheButtonsOfALowScreen() {
        start({ width: 740, height: 360 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        lookUp("Wieselweg 23", "Wieselweg 23,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        look("goal")
        const { x, y } = map.toScreenPoint(map.pin)
        const button = findChild(map, "observe")
        verify(button.visible && x > 0 && x < map.width && y > 0)
        verify(y < button.y || x < button.x - 12 || x > button.x + button.width + 12, `${x}, ${y}`)
        app.showFeature(map.layerOf(map.observations), "1")
        click("directions") // in the second column, beside the search bar
        verify(app.sheet.isDestination)
    }

    function test_directionsLeaveTheButtonsOfASmallPhoneInSight() {
        start({ width: 360, height: 560 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Woldegker Str 12", "Woldegker Straße")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        const button = shown("position")[0]
        const { x, y } = button.mapToItem(map, 0, 0)
        const copyright = Array.from(map.children).find(({ text }) => String(text).startsWith("©"))
        verify(y + button.height <= map.height && x > copyright.x + copyright.width, `${x}, ${y}`)
    }

    function markerX() {
        return map.toScreenPoint(map.positionDisplay.mapPoint.project(map.spatialReference)).x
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

    function test_aPlaceTellsItsAddressOrOneCloseBy() {
        start({ width: 360, height: 640 })
        for (const [name, address] of [["Kaufhof", "Stargarder Straße 19"], ["Hugendubel", "Near Stargarder Straße 17"],
                                       ["Ihlenfelder Straße 20", undefined]]) {
            lookUp(name, name)
            tryVerify(() => texts("street")[0] === address, patience, `${name}: ${texts("street")}`)
            look(name)
        }
    }

    function test_aWordOfANoteAndItsStreetAreFoundInEitherOrder() {
        start({ width: 360, height: 640 })
        const note = "Lamp on the second floor flickers"
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: note, Kind: 1 } })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, ...found] of [
            ["lamp markt", note, "Markt, Neubrandenburg"], // which is beside the note
            ["Markt lamp", note, "Markt, Neubrandenburg"],
            ["flickers Katharinenstraße", "Katharinenstraße, Neubrandenburg", note],
            ["Loch Stargarder", "Stargarder Straße, Neubrandenburg"],
            ["Paris London"]
        ]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText === typed, patience, typed)
            tryVerify(() => texts("candidate").slice(0, found.length || 1).join() === found.join(), patience, typed)
        }
    }

    function test_notesWithoutWordsAreToldApartByTheirStreets() {
        start({ width: 360, height: 640 })
        for (const [x, y] of [[1475400, 7085900], [1476143, 7086457]])
            map.observations.addFeature({ geometry: { x, y, spatialReference: { wkid: 102100 } }, attributes: { Kind: 2 } })
        click("search")
        findChild(app, "search").text = "bird"
        findChild(app, "search").textEdited()
        const streets = () => texts("distance").map(text => (/^[^·]* \d+\w*(?= ·)/.exec(text) || [""])[0]).filter(text => text !== "")
        tryVerify(() => streets().length === 2, patience, texts("distance").join("\n"))
        verify(streets()[0] !== streets()[1])
        look("birds")
    }

    function test_theSearchKnowsTheLettersOfAllScripts() {
        start({ width: 1000, height: 700 })
        const notes = ["石畳の段差", "病院の看板", "Сосна", "Берёза", "100 % full", "100 m away", "Straße bei Möller"]
        notes.forEach(Note => map.observations.addFeature({ geometry: map.extent.center, attributes: { Note, Kind: 1 } }))
        click("search")
        const field = findChild(app, "search")
        for (const [typed, note] of [["石畳", notes[0]], ["СОСНА", notes[2]], ["0 %", notes[4]], ["moller", notes[6]],
                                     ["береза", notes[3]], ["MOELLER strasse", notes[6]], ["mölelr", notes[6]], ["muller strase", notes[6]]]) {
            field.text = typed
            field.textEdited()
            tryVerify(() => texts("candidate").includes(note), patience, typed)
            compare(texts("candidate").filter(text => notes.includes(text)), [note])
        }
    }

    function test_anotherTapShowsTheNextAtTheSamePlace() {
        start({ width: 1000, height: 700 })
        for (const Note of ["First", "Second", "Third"])
            map.observations.addFeature({ geometry: { x: 1475400, y: 7085900, spatialReference: { wkid: 102100 } },
                                          attributes: { Note, Kind: 1 } })
        const titles = [1, 2, 3, 4].map(() => {
            const last = app.sheet ? app.sheet.feature.uniqueId : ""
            tap(1475400, 7085900)
            tryVerify(() => app.sheet && app.sheet.feature.uniqueId !== last, patience)
            return app.sheet.title
        })
        compare(titles.slice(0, 3).sort(), ["First", "Second", "Third"])
        compare(titles[3], titles[0])
        keyClick(Qt.Key_Escape)
        keyClick(Qt.Key_Return)
        compare(app.sheet.title, titles[1])
    }

    function test_aFingerGoesThroughAllReportsAtAHouse() {
        start({ width: 360, height: 640 })
        for (const [dx, dy] of [[0, 0], [4, 3], [-4, 2], [3, -4]])
            map.observations.addFeature({ geometry: { x: 1475400 + dx, y: 7085900 + dy, spatialReference: { wkid: 102100 } },
                                          attributes: { Note: "Lamp", Kind: 3 } })
        const seen = [[0, 0], [5, 4], [-5, 3], [4, -5], [-2, 5]].map(([dx, dy]) => {
            const last = app.sheet ? app.sheet.feature.uniqueId : ""
            tap(1475400 + dx, 7085900 + dy)
            tryVerify(() => app.sheet && app.sheet.feature.uniqueId !== last, patience)
            return texts("turn")[0].slice(0, 6)
        })
        look("turn")
        compare(seen, ["1 of 4", "2 of 4", "3 of 4", "4 of 4", "1 of 4"])
        app.showFeature(map.layerOf(map.observations), "1")
        compare(texts("turn"), [])
    }

    function test_aReportThatWasLeftSaysHowFarItIs() {
        start({ width: 360, height: 640 })
        stand("33.5945")
        tryVerify(() => map.isLocated, patience)
        wait(300)
        click("observe")
        type("note", "Pothole")
        const { place } = app.sheet
        click("close")
        click("observe")
        compare(texts("doubt"), [])
        click("close")
        stand("33.4937") // 187 m on
        tryVerify(() => findChild(map, "observe").visible && map.currentPlace().place.distance(place) > 300, patience)
        click("observe")
        tryVerify(() => texts("doubt")[0] === "You are 190\u00a0m from the pin.")
        look("left")
        click("remedy")
        compare(shown("doubt"), [])
        verify(app.sheet.place.distance(place) > 300)
    }

    function test_aMapThatFollowsARouteShowsTheNextTurn() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        verify(map.mapScale > 10000)
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        tryVerify(() => map.mapScale < 6100, patience)
        look("following")
        wait(1500) // in which it gets there
        click("zoomOut")
        click("zoomOut")
        tryVerify(() => map.mapScale > 19000)
        click("close")
        click("observe")
        click("close")
        wait(3000) // in which there are more fixes
        compare(map.positionDisplay.mode, Enums.AutoPanModeDefault)
        verify(map.mapScale > 19000)

        stand("33.5945", "15.6710", 27)
        tryVerify(() => map.course > 0, patience)
        click("directions")
        click("endRoute")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(map.positionDisplay.mode, Enums.AutoPanModeDefault)
    }

    // With each fix of a receiver that tells none, Qt repeats the last course.
    function test_aRepeatedCourseDoesNotOutliveACorner() {
        start({ width: 360, height: 640 })
        const drive = [[0, 0, 0.5, 0.5], [10, 0, 0.5, 0.5], [20, 0, 0.5, 0.5], [20, 10, 0.5, NaN], [20, 20, 0.5, NaN], [20, 30, 90, 90]]
        const metre = 360 / 40e6
        const courses = drive.map(([north, east, direction]) => map.courseOf(
            { speed: 10, direction, coordinate: QtPositioning.coordinate(north * metre, east * metre) }))
        compare(courses, drive.map(row => row[3]))
    }

    function test_aMapThatFollowedGoesOnAfterEachAddress() {
        start({ width: 360, height: 640 })
        stand("33.5955")
        tryVerify(() => map.isLocated, patience)
        const display = map.positionDisplay
        display.mode = Enums.AutoPanModeDefault
        lookUp("Marienkirche", "Konzertkirche")
        compare(display.mode, Enums.AutoPanModeOff) // or one would not see the place
        click("close")
        tryCompare(display, "mode", Enums.AutoPanModeDefault)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(display.mode, Enums.AutoPanModeOff) // and the whole way shows
        stand("33.5855", "15.6710", 27) // southwards, as the sentences say
        tryCompare(display, "mode", Enums.AutoPanModeDefault, patience)
        stand("33.5755", "15.6710", 27)
        tryVerify(() => map.mapScale < 6100, patience) // so close that one sees the next turn
        display.mode = Enums.AutoPanModeOff // as a drag does
        click("close")
        wait(100)
        compare(display.mode, Enums.AutoPanModeOff)
    }

    function test_eachFormBeginsAtItsTopAndAHalfSeenButtonTakesATap() {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        joinTeam()
        click("close")
        click("observe")
        const button = shown("choose")[0]
        const top = () => button.mapToItem(app, 0, 0).y
        tryVerify(() => top() > 550 && top() < 577, patience) // while the lower buttons begin at 580
        const { x } = button.mapToItem(app, 20, 0)
        const finger = touchEvent(app)
        finger.press(1, app, x, 576).commit()
        wait(50)
        finger.move(1, app, x + 1, 576).commit()
        finger.release(1, app, x + 1, 576).commit()
        const picker = findChild(app, "picker")
        tryVerify(() => !!picker.item && picker.item.visible, patience)
        picker.item.close()
        let list = button
        while (list.contentY === undefined)
            list = list.parent
        tryVerify(() => list.contentY > 0) // so that the button is in sight as a whole
        click("close")
        click("observe")
        tryCompare(list, "contentY", 0)
    }

    function test_aStoredPhotoCanBeRemoved() {
        const pictures = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)
        start({ width: 1000, height: 700 })
        const open = () => {
            app.showFeature(map.layerOf(map.observations), "1")
            click("change")
        }
        open()
        for (const name of ["heron", "nest"]) {
            TestFiles.writeBytes(`${pictures}/${name}.png`, TestTiles.png("#8fae6b"))
            app.sheet.takePhoto(`file://${pictures}/${name}.png`)
        }
        click("save")
        tryVerify(() => shown("photo").length === 2, patience)
        const [photo] = shown("photo")
        tryCompare(photo, "status", Image.Ready, patience)
        const { height } = photo
        photo.source = "" // as it is before it arrives
        wait(100)
        compare(photo.height, height)
        click("change")
        tryVerify(() => shown("discardPhoto").length === 2, patience)
        click("discardPhoto")
        compare(shown("discardPhoto").length, 1)
        click("close")
        open()
        tryVerify(() => shown("discardPhoto").length === 1, patience)
        click("save")
        tryVerify(() => app.sheet && shown("photo").length === 1, patience)
    }

    function test_aPhotoThatIsStoredLateLeavesTheSearchAlone() {
        start({ width: 1000, height: 700 })
        const photo = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation) + "/heron.png"
        TestFiles.writeBytes(photo, TestTiles.png("#8fae6b"))
        app.showFeature(map.layerOf(map.observations), "1")
        click("change")
        const form = app.sheet
        form.takePhoto("file://" + photo)
        form.save()
        verify(!!form.saving)
        const search = findChild(app, "search")
        mouseClick(search, 100, 20)
        tryVerify(() => !form.saving, patience)
        for (const character of "Turmstr")
            keyClick(character)
        compare(search.text, "Turmstr")
    }

    function lookUp(address, name) {
        if (shown("clear").length > 0)
            click("clear")
        type("search", address)
        tryVerify(() => (texts("candidate")[0] || "").includes(name), patience)
        click("candidate")
    }

    function test_anObservationBelongsWhereOneStands_data() {
        return [{ tag: "desktop", width: 1000, height: 700 }, { tag: "phone", width: 360, height: 640 },
                { tag: "phone held sideways", width: 740, height: 360 }]
    }

    function test_anObservationBelongsWhereOneStands(size) {
        start(size)
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        if (app.isNarrow)
            click("close")
        const display = map.positionDisplay
        display.mode = Enums.AutoPanModeNavigation
        const here = display.mapPoint.project(map.spatialReference)
        click("observe")
        verify(app.sheet.place.distance(here) < 50)
        const isPinFree = () => {
            const { x, y } = map.toScreenPoint(app.sheet.place)
            return x > map.free.left && x < map.free.right && y > map.free.top && y < map.free.bottom
        }
        tryVerify(isPinFree)
        click("close")
        compare(display.mode, Enums.AutoPanModeNavigation)
        if (app.isNarrow) // elsewhere they were open, and have come back
            click("directions")
        compare(texts("direction").length > 3, true)
        wait(100)
        compare(display.mode, Enums.AutoPanModeNavigation)
    }

    function test_anObservationCanBelongToAnAddress() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        for (const [address, name] of [["Jahnstr 7", "Jahnstraße 7"], ["Lessingstr 10", "Lessingstraße 10"]]) {
            lookUp(address, name + ",")
            const { place } = app.sheet
            click("observeHere") // which also moves the pin of the one that has been begun
            verify(app.isObserving)
            verify(app.sheet.place.distance(place) < 1)
            tryVerify(() => texts("street")[0] === name, patience)
            type("note", "x")
        }
        compare(texts("note"), ["xx"])
        click("close")
        tap(1475315, 7086934) // a building
        tryVerify(() => !!app.sheet, patience)
        const { place } = app.sheet
        click("observeHere")
        verify(app.isObserving && app.sheet.place.distance(place) < 1)
    }

    function test_directionsStayUntilOneEndsThem() {
        const size = { width: 1000, height: 700 }
        start(size)
        tryVerify(() => map.hasPosition, patience)
        const [address, name] = ["Ihlenfelder Str 20", "Ihlenfelder Straße 20,"]
        lookUp(address, name)
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        verify(app.sheet.activeFocus) // and not the button that is gone
        const steps = texts("direction")
        const { x, y } = app.sheet.router.route.route.geometry.point(20)
        const place = { x, y, spatialReference: { wkid: 102100 } }
        map.observations.addFeature({ geometry: place, attributes: { Kind: 2 } })
        map.zoomToResolution(1, place)
        centreShows("#1f6fd0") // above the route
        lookUp("Marienkirche", "Marienkirche")
        compare([texts("direction"), shown("route").length, map.isRouteShown], [[], 1, true])
        click("directions")
        compare(texts("direction"), steps)
        lookUp(address, name)
        compare(texts("direction"), steps)
        start(size)
        click("directions")
        verify(app.sheet.title.startsWith(name))
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        click("endRoute")
        verify(app.sheet.activeFocus) // and not the search bar
        start(size)
        compare(shown("directions"), [])
    }

    function test_directionsComeBackFromBehindOtherSheets() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        const { title } = app.sheet
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        const steps = texts("direction")
        const note = () => {
            click("observe")
            type("note", "Ice")
            click("save")
        }
        const lookAround = () => {
            lookUp("Marienkirche", "Marienkirche")
            compare(texts("direction"), [])
            click("observeHere") // from where one doesn't come back to the church
            click("close")
        }
        const covers = {
            note, lookAround,
            team: () => { click("team"); click("close") },
            place: () => { lookUp("Marienkirche", "Marienkirche"); click("close") },
            building: () => { app.showFeature(map.tappable[2], "1"); keyClick(Qt.Key_Escape) }
        }
        for (const name in covers) {
            map.positionDisplay.mode = Enums.AutoPanModeNavigation
            covers[name]()
            tryVerify(() => app.isGuiding, patience, name)
            compare([app.sheet.title, texts("direction")], [title, steps], name)
            tryCompare(map.positionDisplay, "mode", Enums.AutoPanModeNavigation, patience, name)
        }
        click("close")
        verify(!app.sheet)
        note()
        verify(!app.sheet)
    }

    function test_anOldPositionIsNoSilentPlace() {
        const size = { width: 1000, height: 700 }
        const openWithoutFix = () => {
            stand("33.5945")
            tryVerify(() => map.positionDoubt !== "", patience)
            click("observe")
            verify(texts("doubt")[0].startsWith("Your position was last known at "))
            return app.sheet.place
        }
        start(size)
        tryVerify(() => map.hasPosition, patience)
        click("observe")
        compare(texts("doubt"), [])
        verify(texts("stood")[0].startsWith("The pin is where you were at "))
        click("close")

        stand("33.5945")
        tryVerify(() => map.isLocated, patience)
        findChild(map, "fix").time = new Date(2026, 0, 5, 9, 30) // as if the device had slept since
        click("observe")
        verify(/^Your position was last known at .*26.*9:30/.test(texts("doubt")[0]), texts("doubt")[0])
        click("close")

        let place = openWithoutFix()
        stand("33.5675") // 50 m on
        tryVerify(() => shown("doubt").length === 0)
        fuzzyCompare(app.sheet.place.distance(place), 84, 1)
        click("close")

        place = openWithoutFix()
        stand("33.4937") // 187 m on
        tryVerify(() => texts("doubt")[0] === "You are 190\u00a0m from the pin.")
        compare(app.sheet.place, place)
        const { seen } = app.sheet
        click("remedy")
        verify(app.sheet.seen > seen)
        compare(shown("doubt"), [])
        fuzzyCompare(app.sheet.place.distance(place), 315, 2)
        click("close")

        const { x, y } = openWithoutFix()
        type("note", "Pothole")
        shown("seen")[0].text = "3 Feb 2026 4:05"
        wait(0)
        start(size)
        tryVerify(() => shown("remedy").length === 1, patience)
        compare([app.sheet.place.x, app.sheet.place.y], [x, y])
        mouseClick(map, 700, 300)
        tryVerify(() => shown("doubt").length === 0)
        verify(!texts("stood").some(text => text.startsWith("The pin is where you were")))
        const placed = app.sheet.place
        wait(2500) // in which there are more fixes
        compare([app.sheet.place, shown("doubt")], [placed, []])
        click("toMe")
        compare(app.sheet.seen, Number(new Date(2026, 1, 3, 4, 5))) // as somebody has set it
    }

    function test_theFirstObservationIsOfNoKindUntilOneIsChosen() {
        start({ width: 360, height: 640 })
        app.settings.remove("kind")
        const known = Number(map.observations.numberOfFeatures)
        click("observe")
        type("note", "Ice")
        click("save")
        verify(app.isObserving)
        compare([app.sheet.warning, Number(map.observations.numberOfFeatures)], ["Choose what it is.", known])
        click("Damage")
        compare(app.sheet.warning, "")
        click("save")
        tryCompare(app, "isObserving", false)
        compare(map.observations.feature(String(known + 1)).attributes.Kind, 3)
    }

    function test_anUnfinishedObservationOpensAgainAsItWas() {
        const size = { width: 1000, height: 700 }
        start(size)
        click("observe")
        click("Damage")
        const { seen } = app.sheet
        for (const character of "Pothole") // into the note, which a press of the mouse elsewhere leaves as it is
            keyClick(character)
        wait(0)
        start(size)
        compare([texts("note"), shown("Damage")[0].checked, app.sheet.seen], [["Pothole"], true, seen])
        const id = String(Number(map.observations.numberOfFeatures) + 1)
        click("save")
        compare(Number(map.observations.feature(id).attributes.Seen), seen)

        start(size)
        verify(!app.sheet)
        click("observe")
        verify(shown("Damage")[0].checked)
        click("close")
        app.showFeature(map.layerOf(map.observations), id)
        click("change")
        verify(!app.sheet.isBegun)
        const field = shown("seen")[0]
        field.forceActiveFocus()
        field.text = "3 Feb 2026 4."
        wait(0)
        start(size)
        compare([app.sheet.featureId, texts("note"), texts("seen")], [id, ["Pothole"], ["3 Feb 2026 4."]])
        click("save")
        verify(app.sheet.warning.startsWith("The time cannot be read."))
        shown("seen")[0].text = "3 Feb 26 4:05"
        shown("seen")[0].forceActiveFocus()
        keyClick(Qt.Key_Tab)
        wait(0)
        start(size)
        compare(app.sheet.seen, Number(new Date(2026, 1, 3, 4, 5)))
        shown("seen")[0].text = "１７：08"
        shown("seen")[0].forceActiveFocus()
        keyClick(Qt.Key_Return)
        compare(Number(map.observations.feature(id).attributes.Seen), Number(new Date(2026, 1, 3, 17, 8)))

        const yesterday = new Date(Date.now() - 24 * 60 * 60 * 1000)
        yesterday.setHours(16, 0, 0, 0)
        click("change")
        shown("seen")[0].text = yesterday.toLocaleString(Qt.locale(), "d MMM H:mm")
        click("save")
        compare(Number(map.observations.feature(id).attributes.Seen), Number(yesterday))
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

    function test_aMapThatOneMovesStaysThereWhileTheFormGrows() {
        start({ width: 360, height: 800 })
        tryVerify(() => map.hasPosition, patience)
        click("observe")
        const sheet = app.sheet
        const settling = findChild(map, "settling")
        tryCompare(settling, "running", false, patience) // the form has its height, and the map is at the pin
        const { height } = sheet
        const grow = (warning, isInView) => {
            tryCompare(map, "wasInView", isInView) // by the next frame
            sheet.warning = warning
            tryVerify(() => sheet.height > height)
            wait(100)
        }
        const away = { x: 1475400, y: 7085900, spatialReference: { wkid: 102100 } }
        map.zoomToResolution(1, away)
        grow("Far away", false)
        compare(map.extent.center.x, away.x)
        sheet.warning = ""
        const { x, y } = sheet.place
        map.zoomToResolution(1, { x, y: y + map.height / 2 - 45, spatialReference: { wkid: 102100 } }) // at the lower edge
        grow("Close by\n".repeat(5), true)
        verify(map.isInView())

        sheet.warning = ""
        tryCompare(sheet, "height", height)
        wait(0) // in which the map follows that
        map.keepInView() // as when the form has just been opened
        mouseWheel(map, 100, 100, 0, 120)
        map.zoomToResolution(1, away)
        grow("Far away", false)
        compare(map.extent.center.x, away.x)
    }

    function test_theSecondTapOnSaveOpensNothing() {
        start({ width: 360, height: 640 })
        click("observe")
        type("note", "Pothole")
        const save = shown("save")[0]
        const { x, y } = save.mapToItem(app, save.width / 2, 5) // "+" comes here, too
        for (const tap of [1, 2])
            mouseClick(app, x, y)
        verify(!app.sheet)
        wait(2 * Qt.styleHints.mouseDoubleClickInterval)
        click("observe")
        verify(!app.sheet.isBegun)
    }

    function test_aKeptChangeNeitherUndoesNorFollowsWhatColleaguesDo() {
        start({ width: 1000, height: 700 })
        const team = joinTeam()
        const idOf = id => team.feature(id).attributeValue(team.globalIdField)
        const change = id => {
            app.showFeature(map.teamLayer, id)
            click("change")
        }

        change("1")
        const { x } = map.toMapPoint(700, 300)
        mouseClick(map, 700, 300)
        click("team")
        service.edit(0, { GlobalID: idOf("1"), Note: "Newer" })
        sync()
        change("1")
        compare(texts("note"), ["Newer"])
        service.edit(0, { GlobalID: idOf("1"), Note: "Newest" })
        app.sheet = null
        sync()
        change("1")
        click("save")
        compare(team.feature("1").attributes.Note, "Newest")
        fuzzyCompare(team.feature("1").geometry.x, x, 0.01)

        const photos = ["heron", "nest", "egg"].map(
            name => `${Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)}/${name}.png`)
        photos.forEach(path => TestFiles.writeBytes(path, TestTiles.png("#8fae6b")))
        change("2")
        photos.slice(0, 2).forEach(path => app.sheet.takePhoto("file://" + path))
        click("save")
        tryVerify(() => shown("photo").length === 2, patience)
        sync()
        const nest = service.attachments("ATT_NAME = 'nest.png'")[0]
        service.editAttachment({ GLOBALID: nest.GLOBALID, ATT_NAME: "nest/2.png" }) // no name for a file
        sync()
        change("2")
        tryVerify(() => shown("discardPhoto").length === 2, patience)
        click("discardPhoto")
        app.sheet.takePhoto("file://" + photos[2])

        for (const [id, text] of [["2", "Long"], ["3", "Longer"]]) {
            change(id)
            findChild(app, "note").text = text
            wait(0)
        }
        for (const id of ["2", "3"])
            service.remove(0, idOf(id))
        sync()
        tryVerify(() => texts("orphan").sort().join() === "Long,Longer")
        look("deleted")
        for (const count of [1, 0]) {
            click("adopt")
            click("save")
            click("team")
            tryVerify(() => shown("orphan").length === count)
        }
        change("1")
        findChild(app, "note").text = "Longest"
        team.deleteFeature("1") // as a sync does while the form is open
        click("save")
        verify(app.sheet.warning !== "")
        click("save")
        sync()
        compare(service.rows(0, "Note LIKE 'Long%'").map(row => row.Note).sort(), ["Long", "Longer", "Longest"])
        compare(service.attachments().map(photo => photo.ATT_NAME).sort(), ["egg.png", "nest_2.png"])
    }

    function test_aPhotoWithoutAPreviewOutlivesTheObservation() {
        start({ width: 1000, height: 700 })
        const team = joinTeam()
        // The head of a PNG with 30,000 x 30,000 pixels, which would fill the memory.
        const head = "89504e470d0a1a0a0000000d49484452000075300000753008060000006627f8ba0000000b494441" +
                     "54789c6360c00400001400017dfe1eee"
        const path = TestFiles.temporaryFolder() + "/big.png"
        TestFiles.writeBytes(path, Uint8Array.from(head.match(/../g), digits => parseInt(digits, 16)).buffer)
        const photo = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; GeodatabaseAttachment {}", test)
        verify(photo.loadFromFile("file://" + path, "image/png"))
        photo.name = "big/1.png" // no name for a file
        const stored = team.feature("2").attachmentModel
        stored.append(photo)
        tryVerify(() => stored.count === 1 && stored.isDataLocal(0), patience)

        app.showFeature(map.teamLayer, "2")
        click("change")
        findChild(app, "note").text = "Long"
        tryVerify(() => Object.keys(app.sheet.copies).length === 1, patience)
        team.deleteFeature("2") // as a sync does while the form is open
        click("save")
        click("save")
        sync()
        compare(service.attachments("ATT_NAME LIKE '%.png'").map(photo => photo.ATT_NAME), ["photo_big_1.png"])
    }

    function test_theButtonsForPhotosStayInANarrowSheet() {
        start({ width: 740, height: 360 })
        click("observe")
        app.sheet.takesPhotos = true
        const [camera, choose] = ["camera", "choose"].map(name => shown(name)[0])
        camera.text = "A long text, as in some languages"
        grabImage(app) // lays them out
        look("camera")
        const { x } = choose.mapToItem(app.sheet, choose.width, 0)
        verify(x <= app.sheet.width - 16, x)
    }

    function test_anAccountGoesByHttpOnlyWithinTheDevice() {
        start({ width: 1000, height: 700 })
        click("team")
        const team = app.sheet.team
        const cases = [["http://maps.example.org/x:80/", "https://maps.example.org/x:80/"],
                       ["HTTP://maps.example.org:80/x", "https://maps.example.org/x"],
                       ["http://localhost.example.org", "https://localhost.example.org"],
                       ["http://127.0.0.1:8080/x", "http://127.0.0.1:8080/x"]]
        cases.forEach(([typed]) => compare(team.secured(typed), typed))
        team.signIn("ann", "hush")
        cases.forEach(([typed, asked]) => compare(team.secured(typed), asked))
    }

    function test_onlyARefusedPasswordIsCalledWrong() {
        start({ width: 1000, height: 700 })
        click("team")
        const team = app.sheet.team
        team.signIn("ann", "hush")
        for (const [code, message, outcome] of [[400, "Unable to generate token.", "does not accept"],
                                                [499, "Token Required", "where your password does not go"]]) {
            team.fail({ code, message, details: "" })
            verify(team.outcome.includes(outcome), team.outcome)
        }
    }

    function test_whoeverTakesOverTheDeviceSignsInAnew() {
        start({ width: 1000, height: 700 })
        joinTeam()
        click("observe")
        click("forTheTeam")
        type("note", "Heron")
        click("team")
        service.requireLogin("ann", "secret")
        click("transfer")
        const undone = () => {
            click("password")
            keySequence(StandardKey.Undo)
            return texts("password")
        }
        type("password", "secret")
        keySequence(StandardKey.SelectAll)
        keyClick(Qt.Key_Delete)
        click("close")
        click("team")
        compare(undone(), [""])
        type("user", "secret") // as from a password safe
        keySequence(StandardKey.SelectAll)
        keySequence(StandardKey.Cut)
        type("user", "ann")
        click("password")
        keySequence(StandardKey.Paste)
        compare(texts("password"), ["secret"])
        click("transfer")
        tryVerify(() => texts("outcome")[0] === "Synced.", patience)
        compare(texts("signedInAs"), ["Signed in as ann"])
        click("signOut")
        compare(texts("signedInAs"), [])
        click("transfer")
        tryVerify(() => texts("transfer")[0] === "Sign in", patience)
        compare(texts("user"), [""])
        compare(undone(), [""])
        click("leave")
        verify(app.sheet.warning.includes("you have begun")) // which the next person would find
    }

    function test_aKeptChangeWaitsForTheNextCopyOfTheTeam() {
        start({ width: 1000, height: 700 })
        const table = joinTeam()
        const key = table.feature("2").attributeValue(table.globalIdField)
        app.showFeature(map.teamLayer, "2")
        click("change")
        findChild(app, "note").text = "Long"
        const form = app.sheet
        wait(0)
        form.saving = { table, id: "1", photos: ["file:///heron.png"], removed: [], isNew: false, isForTheTeam: true, message: "" }
        form.keepSaving()
        click("team")
        click("leave")
        verify(app.sheet.warning.includes("you have begun"))
        click("leaveForGood")
        verify(!form.saving && !app.settings.value("saving"))
        tryVerify(() => texts("orphan")[0] === "Long")
        click("close")

        const row = service.rows(0).find(row => row.GlobalID === key)
        service.remove(0, key)
        delete row.OBJECTID // so the next copy has it under another id
        service.edit(0, row)
        click("team")
        click("transfer") // the address is still there
        tryVerify(() => !!map.teamLayer, patience)
        const copy = map.teamLayer.featureTable
        tryVerify(() => copy.queryIdsStatus === Enums.QueryIdsStatusCompleted)
        compare(texts("orphan"), [])
        app.showFeature(map.teamLayer, "4")
        click("change")
        compare(texts("note"), ["Long"])
    }

    function test_syncsWithTheAddressThatWasEntered() {
        start({ width: 1000, height: 700 })
        const entered = service.url().replace("127.0.0.1", "localhost")
        click("team")
        type("address", entered)
        click("transfer")
        tryVerify(() => !!map.teamLayer, patience)
        compare(texts("service"), [entered])
        map.teamLayer.featureTable.addFeature({ attributes: { Note: "Rail" } })
        sync()
        verify(service.requests("Synchronize").every(request => request.headers.host.startsWith("localhost")))
    }

    function test_aVeryLongNoteHoldsNothingUp() {
        start({ width: 1000, height: 700 })
        const text = "heron" + "z".repeat(200000)
        service.edit(0, { GlobalID: service.rows(0)[0].GlobalID, Note: text })
        const table = joinTeam()
        const id = ["1", "2", "3", "4"].find(id => table.checkFeatureExists(id) && table.feature(id).attributes.Note === text)
        app.showFeature(map.teamLayer, id)
        verify(app.sheet.title.startsWith("heronz") && app.sheet.title.length < 10000)
        verify(texts("value").every(shown => shown.length < 10000))
        const start500 = "heronz".padEnd(499, "z")
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: start500 + "\u{1f426}" } })
        click("search")
        type("search", "heronz")
        tryVerify(() => texts("candidate").some(shown => shown.startsWith("heronz") && shown.length < 1000), patience)
        tryVerify(() => texts("candidate").includes(start500 + "…"), patience) // and not with half of the bird
    }

    function test_aSecondTapAtTheSamePlaceDestroysNothing() {
        start({ width: 360, height: 640 })
        const team = joinTeam()
        const tapTwice = name => {
            tryVerify(() => shown(name).length > 0)
            rest(shown(name)[0], shown(name)[0].width - 5, 20)
            const { x, y } = shown(name)[0].mapToItem(app, shown(name)[0].width - 5, 20)
            mouseClick(app, x, y)
            compare(shown(name + "ForGood").length, 1, name)
            look(name)
            wait(600)
            mouseClick(app, x, y)
            compare(shown(name + "ForGood").length, 0, name)
        }
        tapTwice("leave")
        app.showFeature(map.layerOf(map.observations), "1")
        tapTwice("delete")
        verify(map.observations.checkFeatureExists(1))
        compare(map.teamLayer.featureTable, team)
    }

    function test_whatTheServiceRefusesHasANameAndAWayOut() {
        start({ width: 1000, height: 700 })
        const table = joinTeam()
        const names = () => [1, 2].map(id => { const feature = table.feature(id); return feature && feature.attributeValue("Note") })
        const original = names()
        const edit = count => {
            app.showFeature(map.teamLayer, "1")
            click("delete")
            click("deleteForGood")
            app.showFeature(map.teamLayer, "2")
            click("change")
            findChild(app, "note").text = "Changed"
            click("save")
            click("team")
            click("transfer")
            tryVerify(() => shown("refusal").length === count, patience)
        }
        service.refuseRows({ Status: "open" })
        edit(2)
        compare(texts("refusal").map(text => text.split(":")[0]).sort(), ["Changed", original[0] + " (deleted)"])
        look("refusals")
        app.showFeature(map.layerOf(map.observations), "1")
        click("change")
        findChild(app, "note").text = "Mine"
        click("save") // which the team has nothing to do with
        click("team")
        click("discardAll")
        click("discardAllForGood")
        compare(names(), original)
        compare(texts("refusal"), [])
        click("transfer")
        tryVerify(() => texts("outcome")[0] === "Synced.", patience)

        // New ones are never undone together with the rest.
        table.addFeature({ geometry: map.extent.center, attributes: { Note: "New", Status: "open" } })
        edit(3)
        compare(shown("discardAll").length, 0)
        const refused = texts("refusal")
        start({ width: 1000, height: 700 })
        click("team")
        compare([texts("refusal"), shown("discardAll").length], [refused, 0])
        service.troubleNext("Synchronize", "Hold")
        click("transfer")
        tryVerify(() => texts("transfer")[0] === "Cancel")
        click("transfer")
        tryVerify(() => texts("refusal").length === refused.length)
        service.release()
        service.refuseRows()

        const photo = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation) + "/heron.png"
        TestFiles.writeBytes(photo, TestTiles.png("#8fae6b"))
        service.refuseRows({ ATT_NAME: "heron.png" })
        app.showFeature(map.teamLayer, "3")
        click("change")
        app.sheet.takePhoto("file://" + photo)
        click("save")
        sync()
        compare(texts("refusal").map(text => text.split(":")[0]), ["A photo of observation 3"])
        look("photo-refused")
        service.refuseRows()
        click("sendAgain")
        tryVerify(() => texts("outcome")[0] === "Synced.", patience)
        compare(service.attachments("ATT_NAME = 'heron.png'").length, 1)
    }

    function test_whatIsOpenedWhileAnObservationGoesToTheTeamStays() {
        start({ width: 1000, height: 700 })
        joinTeam()
        app.showFeature(map.layerOf(map.observations), "1")
        app.sheet.give()
        app.showFeature(map.layerOf(map.observations), "2")
        tryVerify(() => !map.observations.checkFeatureExists(1), patience)
        wait(0)
        compare([app.sheet.featureLayer.featureTable, app.sheet.feature.uniqueId], [map.observations, "2"])
    }

    function test_whatIsGivenAtOnceKeepsItsPhotos() {
        start({ width: 1000, height: 700 })
        const photo = Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation) + "/heron.png"
        TestFiles.writeBytes(photo, TestTiles.png("#8fae6b"))
        app.showFeature(map.layerOf(map.observations), "1")
        click("change")
        app.sheet.takePhoto("file://" + photo)
        click("save")
        tryVerify(() => shown("photo").length === 1, patience)
        const team = joinTeam()
        app.showFeature(map.layerOf(map.observations), "1")
        app.sheet.give() // before the sheet has its photos
        tryVerify(() => app.sheet.featureLayer === map.teamLayer && shown("photo").length === 1, patience)
        verify(!map.observations.checkFeatureExists(1))
    }

    function test_anAddressWithABlankIsNamed() {
        start({ width: 360, height: 640 })
        click("team")
        findChild(app, "address").text = "me:secret@town server.example/FeatureServer"
        click("transfer")
        tryVerify(() => shown("outcome").length > 0 && texts("outcome")[0] !== "", patience)
        verify(texts("outcome")[0].startsWith("town server.example cannot be reached."), texts("outcome")[0])
    }

    function test_aServiceThatDoesNotAnswerCanBeLeftAlone() {
        const size = { width: 1000, height: 700 }
        start(size)
        for (const request of ["ServiceInfo", "CreateReplica"]) {
            service.troubleNext(request, "Hold")
            click("team")
            if (request === "ServiceInfo")
                type("address", service.url())
            click("transfer")
            tryVerify(() => service.requestCount(request) > 0, patience)
            compare(texts("transfer"), ["Cancel"])
            click("transfer")
            tryVerify(() => texts("transfer")[0] === "Download")
            service.release()
            start(size) // which still knows the address
        }
        service.troubleNext("ServiceInfo", "Hold")
        click("team")
        click("transfer")
        click("close")
        service.release()
        tryVerify(() => findChild(app, "notice").text === "The team's observations are on the map.", patience)
    }

    function test_aFormBeginsInItsFieldUnlessAKeyboardWouldOpen() {
        start({ width: 1000, height: 700 })
        const [button, finger] = [shown("observe")[0], touchEvent(app)]
        finger.press(1, button).commit()
        finger.release(1, button).commit()
        tryVerify(() => app.sheet && app.sheet.activeFocus)
        click("close")
        click("observe")
        verify(shown("note")[0].activeFocus)

        click("close")
        app.hasKeyboard = false
        while (!shown("observe")[0].activeFocus)
            keyClick(Qt.Key_Tab)
        keyClick(Qt.Key_Return)
        verify(shown("note")[0].activeFocus)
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

    function test_theGapsBetweenTheButtonsLeaveThePin() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.isLocated, patience)
        click("observe")
        tryCompare(findChild(map, "settling"), "running", false, patience) // the form has its height
        const { place } = app.sheet
        const grid = shown("grid")[0]
        const tap = (x, y) => {
            const { x: mapX, y: mapY } = grid.mapToItem(map, x, y)
            rest(map, mapX, mapY)
            mouseClick(map, mapX, mapY)
            wait(2 * Qt.styleHints.mouseDoubleClickInterval)
        }
        tap(20, grid.height + 4)
        compare(app.sheet.place, place)

        tap(-60, 20)
        verify(app.sheet.place.distance(place) > 10)
        click("toMe")
        verify(app.sheet.place.distance(app.sheet.here) < 10) // where one may have gone on to
    }

    function test_theArrowsMoveThePin() {
        start({ width: 1000, height: 700 })
        click("observe")
        const { x, y } = app.sheet.place
        map.forceActiveFocus()
        for (const key of [Qt.Key_Left, Qt.Key_Up])
            keyClick(key)
        verify(app.sheet.place.x < x && app.sheet.place.y > y)
    }

    function test_aKindThatIsTappedTwiceStaysChosen() {
        start({ width: 1000, height: 700 })
        click("observe")
        for (const repetition of [1, 2]) {
            click("Bird")
            verify(shown("Bird")[0].checked)
        }
    }

    function test_aHouseThatWasNotFoundIsNoSilentStreet() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        const notFound = "The house number was not found."
        const estimated = "The place of this house number is estimated."
        for (const [typed, lack] of [["Pfaffenstr 1", notFound], ["17033 Pfaffenstr", ""], ["Marktplatz 1", ""],
                                     ["Turmstr. 9a", "9a was not found. This is 9."], ["Jahnstr 5 a", ""],
                                     ["999 Stargarder Straße", notFound], ["Stargarder Str.９９９", notFound],
                                     ["Lindenstr 12, Burg Stargard", notFound], ["Pferdemarkt 1", notFound],
                                     ["Jahnstr ５-ａ", ""], ["Turmstr. 9-11", ""], ["Turmstr. 9+11", ""],
                                     ["Kopernikusstr. 34", estimated], ["Pfaffenstr. 13", estimated],
                                     ["Dorfstr 12, Weitin", notFound], ["Gartenstr 5, Weitin", "Not found here: Weitin"],
                                     ["Rosenstr. 4 NB", "Not found here: NB"], ["Am Damm 10, Kl. Nemerow", ""],
                                     ["Rosenstr Ecke Ziegelbergstr", ""], ["Rosenstr, Kreuzung Ziegelbergstr", ""], ["Rosenstr./Mondstr.", "Not found here: Mondstr."],
                                     ["Rostocker Str, Apotheke", "Not found here: Apotheke"], ["Turmstr 99 c/o Hahn", notFound],
                                     ["Turmstr 5 Hinterhaus, 2. OG links, Whg. 7, c/o Hahn, Deutschland", ""]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            const name = /[A-Z][a-z]+?(?=str|\b)/.exec(typed)[0]
            tryVerify(() => bar.answeredText.endsWith(typed) && (texts("candidate")[0] || "").startsWith(name), patience, typed)
            compare(shown("lack", shown("candidate")[0]).map(note => note.text).join(), lack)
            keyClick(Qt.Key_Return)
            tryVerify(() => app.sheet && (texts("doubt")[0] || "") === lack)
        }
    }

    function test_nothingOfAnOpenPlaceLooksLikeAPartOfWhatIsFound() {
        for (const [size, isCovered] of [[{ width: 1000, height: 700 }, true], [{ width: 360, height: 640 }, false]]) {
            start(size)
            stand("33.50")
            type("search", "Jahnstr 7")
            tryVerify(() => (texts("candidate")[0] || "").startsWith("Jahnstraße 7,"), patience)
            keyClick(Qt.Key_Return)
            tryVerify(() => !!app.sheet && shown("route")[0].enabled, patience)
            const [sheet, button] = [app.sheet, shown("route")[0]]
            let ways = 0
            button.clicked.connect(() => ++ways)
            type("search", "Schwanenteich")
            tryVerify(() => (texts("candidate")[0] || "").startsWith("Schwanenteich"), patience)
            compare(sheet.opacity, isCovered ? 0 : 1)
            rest(button)
            mouseClick(button)
            compare(ways, isCovered ? 0 : 1)
            compare(app.sheet, sheet)
            tryCompare(sheet, "opacity", 1)
        }
    }

    function test_aPlaceThatIsFoundByItsKindLacksNothing() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, isLacking] of [["Zahnarzt Neubrandenburg", false], ["gas station", false], ["nearest pharmacy", false],
                                           ["Apotheke in der Nähe", false], ["Kita in der Südstadt", false], ["Kino Burg Stargard", true]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText.endsWith(typed) && shown("candidate").length > 2, patience, typed)
            compare(shown("lack").length > 0, isLacking, typed)
            verify(isLacking || texts("distance").filter(text => text !== "").length > 2, typed) // the nearest comes first
        }
    }

    function test_whatIsTypedRightAfterATapIsKept() {
        for (const size of [{ width: 1000, height: 700 }, { width: 360, height: 640 }]) {
            start(size)
            const search = findChild(app, "search")
            const enter = text => {
                mouseClick(search, 100, 20)
                for (const character of text) {
                    keyClick(character)
                    wait(0)
                }
                compare(search.text, text)
            }
            enter("Jahnstr")
            tryVerify(() => texts("candidate").some(text => text.startsWith("Jahnstr")), patience)
            keyClick(Qt.Key_Return)
            tryVerify(() => !!app.sheet)
            enter("Turmstr")
            app.sheet = null
            click("observe")
            mouseClick(shown("note")[0])
            for (const character of "Heron")
                keyClick(character)
            compare(texts("note"), ["Heron"])
            app.sheet.fill(app.sheet.original)
        }
    }

    function test_aStreetThatBearsTheTypedNameComesFirst() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, first, lack] of [["Hochstr. 7", "An der Hochstraße,", "The house number was not found."],
                                            ["Hochstr. 7 HH", "An der Hochstraße,", "The house number was not found."],
                                            ["Burgstr. 7", "Burgstraße,", "The house number was not found."],
                                            ["Woldegker Str 27 Oststadt", "Woldegker Straße 27,", "Not found here: Oststadt"],
                                            ["Demminer Str 60 Datzeberg", "Demminer Straße,", "The house number was not found."],
                                            ["Heinestr. 7", "Heinrich-Heine-Straße 7,", ""],
                                            ["Talstr. 7", "Aalstraße 7,", "Not found here: Talstr."],
                                            ["7. Ringstr. 5", "1.Ringstraße 5,", "Not found here: 7. Ringstr."],
                                            ["4.Ringstraße 5", "4.Ringstraße,", "The house number was not found."],
                                            ["4 Ringstr 5", "4.Ringstraße,", "The house number was not found."],
                                            ["7 Ringstr. 5", "1.Ringstraße 5,", "Not found here: 7. Ringstr."],
                                            ["1.Ringstr 5, 2. OG", "1.Ringstraße 5,", ""],
                                            ["1. Werderstr. 1a", "1.Werderstraße,", "The house number was not found."],
                                            ["Katarinen Strasse 8", "Katharinenstraße 8,", ""],
                                            ["Voss Str 7 a", "Voßstraße 7a,", ""]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText.endsWith(typed) && (texts("candidate")[0] || "").startsWith(first), patience, typed)
            compare(shown("lack", shown("candidate")[0]).map(note => note.text).join(), lack)
        }
    }

    function test_theDirectionsFollow() {
        start({ width: 1000, height: 700 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => shown("step").length > 3, patience)
        const sheet = app.sheet
        const { router } = sheet
        const turn = sheet.steps.findIndex(({ length }, index) => index > router.done + 1 && length > 50)
        const stretch = sheet.steps[turn].place
        const sum = (all, step) => all + step.length
        for (const index of [Math.floor(stretch.pointCount / 2), stretch.pointCount - 1]) {
            router.follow(stretch.point(index))
            const ahead = stretch.clone()
            for (let passed = 0; passed < index; ++passed)
                ahead.removePoint(0, 0)
            const toTurn = index < stretch.pointCount - 1 ? ahead.geodesicLength() : 0
            fuzzyCompare(shown("step")[turn + 1].before, toTurn, 3)
            fuzzyCompare(sheet.remaining("length"), sheet.steps.slice(turn + 1).reduce(sum, toTurn), 3)
        }
        compare(shown("step").map(step => step.isBehind ? -1 : Number(!step.isNext)),
                sheet.steps.map((step, index) => Math.sign(index - turn - 1)))

        const longest = router.corners.slice(1).map((to, index) => ({ from: router.corners[index], to }))
            .reduce((best, part) => part.to.at - part.from.at > best.to.at - best.from.at ? part : best)
        const { from, to } = longest
        const length = to.at - from.at
        const [east, north] = [to.x - from.x, to.y - from.y].map(way => way / length) // for each metre
        const course = Math.atan2(east, north) * 180 / Math.PI
        const here = stretch.point(0)
        const drive = (way, beside, course) => {
            here.setXY(from.x + east * way - north * beside, from.y + north * way + east * beside)
            router.follow(here, course)
        }
        for (let way = 0; way < length; way += 10) {
            drive(way, way % 50 === 40 ? 60 : 0, course) // a receiver may err now and then
            verify(!router.isLeft)
        }
        const { driven } = router
        for (let way = length; way > length - 40; way -= 10) // back on the other carriageway
            drive(way, 9, course + 180)
        compare([router.isLeft, router.driven], [true, driven])

        for (const minutes of ["32.8", "32.9"]) {
            stand(minutes)
            const { positionSource } = map.positionDisplay
            tryVerify(() => Math.abs(positionSource.position.coordinate.latitude - 53 - minutes / 60) < 1e-5, patience)
            wait(100) // in which the route hears of it
        }
        tryVerify(() => texts("doubt")[0] === "You are off the route", patience)
        const former = shown("step")
        verify(former[0].isBehind && !former.some(step => step.isNext))
        click("close")
        tryVerify(() => shown("directions")[0].isMarked)
        click("directions")
        click("remedy")
        tryVerify(() => shown("doubt").length === 0 && shown("step").length > 3, patience)
        compare(shown("step").map(step => step.isBehind).indexOf(false), 1) // after "Start at your position"
        tryVerify(() => (texts("doubt")[0] || "").startsWith("Your position was last known at "), patience)
        while (map.positionDisplay.positionSource.active)
            click("position")
        compare(texts("doubt"), ["Directions need your position, which is switched off. Tap the circle on the map."])
    }

    // Rows get lower as they are passed, and higher or lower with the sheet's width.
    function test_theInstructionThatIsDueIsWhollyInSight() {
        start({ width: 300, height: 640 })
        stand("34.2294", "15.6623")
        tryVerify(() => map.isLocated, patience)
        lookUp("Lindenstr 63", "Lindenstraße 63,")
        click("route")
        tryVerify(() => shown("step").length > 8, patience)
        const { router } = app.sheet
        const isInSight = () => {
            grabImage(app)
            const due = shown("step").find(step => step.isNext)
            const list = due.parent.parent.parent // the layout's in the Flickable's
            const { y } = due.mapToItem(list, 0, 0)
            return y >= 0 && y + due.height <= list.height
        }
        for (const { place, length } of router.steps.slice(0, -2).filter(({ length }) => length > 50)) {
            router.follow(place.point(place.pointCount - 1), NaN)
            for (const [width, height] of [[640, 360], [320, 480], [300, 640]]) {
                app.width = width
                app.height = height
                tryVerify(isInSight, patience, `${width}: ${router.steps[router.done + 1].text}`)
            }
        }
        const comeBack = {
            search: () => lookUp("Lindenstr 63", "Lindenstraße 63,"),
            directions: () => { click("close"); click("directions") },
            map: () => {
                for (const mode of [Enums.AutoPanModeOff, Enums.AutoPanModeNavigation])
                    map.positionDisplay.mode = mode
            },
            newRoute: () => {
                const { route } = router
                app.sheet.findWay()
                tryVerify(() => router.route !== route, patience)
            }
        }
        for (const name in comeBack) {
            app.sheet.scrollTo(0)
            comeBack[name]()
            tryVerify(isInSight, patience, name)
        }
    }

    function test_aWayBeginsInTheDirectionInWhichOneDrives() {
        start({ width: 1000, height: 700 })
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => shown("step").length > 3, patience)
        const { place, title, router } = app.sheet
        const here = place.clone()
        here.setXY(1476219, 7086512) // on the Stargarder Straße, which leads to the north and the south
        for (const [course, sign] of [[NaN, -1], [180, -1], [0, 1]]) {
            const { result } = router
            router.find(here, place, title, course)
            tryVerify(() => router.result !== result, patience)
            const [from, to] = router.corners
            compare(Math.sign(to.y - from.y), sign, course)
        }
    }

    function test_directionsFromAYardSayOnlyWhatPeopleUnderstand() {
        start({ width: 360, height: 640 })
        stand("33.3360", "15.5580")
        tryVerify(() => map.isLocated, patience)
        lookUp("Lessingstr 3", "Lessingstraße 3")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(texts("direction").filter(text => text.includes("NoThroughTraffic")), [])
    }

    function test_aStepIsDueUntilAllThatItTellsIsDone() {
        start({ width: 360, height: 640 })
        lookUp("Lindenstr 63", "Lindenstraße 63,")
        const { place, title, router } = app.sheet
        const house = [place.x, place.y]
        for (const [from, to, text, length, icon] of [
            [[1476212, 7089228], house, "At roundabout, take the second exit", 33, "roundabout"],
            [[1476521, 7083210], house, "Turn right on Bornmühlenstraße and immediately turn left", 56, "left"],
            [[1474985, 7088961], [1474827, 7088902], "Turn left and immediately turn left", 25, "left"],
            [[1477276, 7088180], [1477132, 7088084], "Turn left on Demminer Straße", 14, "left"], // behind a carriageway
            [[1477218, 7087022], [1477198, 7087006], "Make U-turn", 13, "back"]
        ]) {
            const [here, goal] = [place.clone(), place.clone()]
            here.setXY(...from)
            goal.setXY(...to)
            router.find(here, goal, title)
            tryCompare(router, "destination", goal, patience)
            const index = router.steps.findIndex(step => step.text.startsWith(text))
            verify(index > 0, text)
            const { start: first, end, kind } = router.steps[index]
            fuzzyCompare(end - first, length, 3, text)
            for (const [at, done] of [[first - 30, index - 1], [end - 3, index - 1], [end + 17, index]]) {
                const corner = router.corners.findIndex(corner => corner.at > at)
                const [from, to] = [router.corners[corner - 1], router.corners[corner]]
                const share = (at - from.at) / (to.at - from.at)
                here.setXY(from.x + share * (to.x - from.x), from.y + share * (to.y - from.y))
                router.follow(here, NaN)
                compare(router.done, done, `${text}: ${at - first}`)
            }
            compare(app.sheet.iconOf(kind, true), `icons/${icon}.svg`)
        }
    }

    function test_oneArrivesAtTheEndOfTheWayAndNotBesideIt() {
        start({ width: 1000, height: 700 })
        lookUp("Am Blumenborn 23", "Am Blumenborn 23,")
        const { place, title, router } = app.sheet
        const here = place.clone()
        const follow = (x, y) => {
            here.setXY(x, y)
            router.follow(here)
        }
        here.setXY(1476677, 7083858) // from where the way passes the house, turns, and comes back
        router.find(here, place, title)
        tryVerify(() => router.steps.length > 0, patience)

        const turn = router.steps.findIndex(({ text }) => text.startsWith("Turn right"))
        const [corner, next] = [0, 1].map(index => router.steps[turn].place.point(index))
        const [dx, dy] = [next.x - corner.x, next.y - corner.y].map(length => length / corner.distance(next))
        for (let way = 0; !router.isLeft; way += 10) { // past it, half right of the road that one should take
            follow(corner.x + (dx + dy) * way, corner.y + (dy - dx) * way)
            compare(router.done, turn - 1)
        }

        const hasArrived = router.steps.filter(step => step.length > 0).map(step => {
            const points = Array.from({ length: step.place.pointCount }, (_, index) => step.place.point(index))
            return points.map(({ x, y }) => {
                follow(x, y)
                return router.hasArrived
            })
        }).reduce((all, some) => all.concat(some), [])
        compare(hasArrived.indexOf(true), hasArrived.length - 1)
        const { x, y } = here
        compare([texts("remaining"), texts("route")], [["You have arrived"], []])
        follow(x + 150, y + 150)
        compare([router.hasArrived, router.isLeft], [true, false]) // as there is no way to leave
        compare([texts("remaining"), texts("route")], [[""], ["New route"]])

        lookUp("53.5421 13.2452", "53.542100") // in the lake
        click("route")
        tryCompare(router, "hasArrived", false)
        tryVerify(() => texts("doubt")[0] === "The way by car ends 710\u00a0m from the goal.", patience, texts("doubt")[0])
    }

    function test_enterOpensWhatWasTypedLast() {
        start({ width: 1000, height: 700 })
        type("search", "Ihlenfelder Str 20")
        tryVerify(() => (texts("candidate")[0] || "").startsWith("Ihlenfelder Straße 20,"), patience)
        const field = shown("search")[0]
        field.selectAll()
        for (const character of "Marienkirche")
            keyClick(character)
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.title.includes("Marienkirche"), patience, app.sheet && app.sheet.title)
    }

    function test_aTapOnTheListForWhatWasTypedBeforeTakesTheWholeAddress() {
        start({ width: 360, height: 640 })
        const field = findChild(app, "search")
        for (const [before, since, title] of [["Demminer Str", " 15", "Demminer Straße 15,"], ["Marienkirche", " Neu", "Konzertkirche"],
                                              ["53.55, 13.2", "6", "53.550000, 13.260000"]]) {
            click("search")
            field.text = before
            field.textEdited()
            const bar = field.parent.parent
            tryVerify(() => bar.answeredText.endsWith(before) && shown("candidate").length > 0, patience)
            const candidate = shown("candidate")[0]
            field.text += since
            field.textEdited()
            mouseClick(candidate)
            tryVerify(() => app.sheet && app.sheet.title.startsWith(title), patience, title)
        }
    }

    function test_aKnownPositionIsNotCalledUnknown() {
        start({ width: 1000, height: 700 })
        tryVerify(() => map.hasPosition, patience)
        const notice = findChild(app, "notice")
        while (map.positionDisplay.positionSource.active)
            click("position")
        click("position")
        wait(2000)
        verify(!notice.visible, notice.text)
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
