import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Noting observations, and finding them on the map again.
TownTest {
    id: test
    name: "TownObservations"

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
}
