import QtQuick 2.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Observations that go to a feature service and come from it.
TownTest {
    name: "TownTeam"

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
}
