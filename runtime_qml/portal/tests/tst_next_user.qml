import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.WebMap 1.0
import Testing 1.0

// Two people use one device after each other. A server that belongs to the portal takes the tokens
// for which the portal has exchanged theirs.
TestCase {
    id: test
    name: "NextUser"
    width: 200
    height: 200
    visible: true
    when: windowShown

    readonly property url service: server.url("/arc/rest/services/S/FeatureServer/0")
    property int seen

    ScriptedServer { id: town }
    ScriptedServer { id: server }
    FeatureService { id: model }
    Component {
        id: portals
        Portal {
            property string greeting: "Hello " + user.username
            url: town.url("")
        }
    }
    Component {
        id: maps
        Map {
            property alias table: table
            width: 200
            height: 200
            extent: Envelope { xMin: 1475000; yMin: 7085000; xMax: 1477500; yMax: 7087500; spatialReference: SpatialReference { wkid: 102100 } }
            FeatureLayer { featureTable: GeodatabaseFeatureServiceTable { id: table; url: test.service } }
        }
    }

    Component {
        id: webMaps
        WebMap {
            property var errors: []
            webMapId: "plain"
            onWebMapError: errors.push(message)
        }
    }

    function read(url) {
        const request = new XMLHttpRequest()
        request.open("GET", url)
        request.send()
        tryVerify(() => request.readyState === XMLHttpRequest.DONE)
        return JSON.parse(request.responseText)
    }

    function init() {
        const expires = Date.now() + 3600000
        const information = { owningSystemUrl: town.url(""), authInfo: { isTokenBasedSecurity: true, tokenServicesUrl: town.url("/sharing/generateToken") } }
        const description = read(model.url(0) + "?f=json")
        const features = read(model.url(0) + "/query?f=json&where=1%3D1&outFields=*&returnGeometry=true")
        town.reset()
        server.reset()
        seen = 0
        town.answer("*", { json: { error: { code: 499, message: "Token Required" } } })
        town.answer("/sharing/rest", { json: { currentVersion: "10.3" } })
        server.answer("*", { json: { error: { code: 499, message: "Token Required" } } })
        for (const each of [town, server])
            each.answer("*/rest/info", { json: information })
        for (const user of ["ann", "bob"]) {
            town.answer("/sharing/generateToken?username=" + user, { json: { token: user, expires } })
            town.answer("/sharing/generateToken?token=" + user, { json: { token: user + "-here", expires } })
            town.answer("*/community/self?token=" + user, { json: { username: user } })
            town.answer("*/portals/self?token=" + user, { json: { id: "town", user: { username: user } } })
            server.answer("*FeatureServer/0?token=" + user + "-here", { json: description })
            server.answer("*/query?token=" + user + "-here", { json: features })
            server.answer("*/applyEdits?token=" + user + "-here", { json: { addResults: [{ objectId: 99, success: true }], updateResults: [], deleteResults: [] } })
        }
    }

    function cleanup() {
        KartixRuntime.identityManager.removeAllCredentials()
    }

    function signIn(portal, user) {
        portal.credentials.userName = user
        portal.credentials.password = "secret"
        portal.signIn()
        tryVerify(() => portal.signedIn && portal.user.username === user)
    }

    function openTable() {
        const queries = server.requestCount("*/query")
        const table = createTemporaryObject(maps, test).table
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized)
        tryVerify(() => server.requestCount("*/query") > queries) // the layer's own
        return table
    }

    // The tokens that the server has got since the call before.
    function tokens() {
        const requests = server.requests().slice(seen)
        seen += requests.length
        return Array.from(new Set(requests.map(request => request.query.token || request.form.token))).filter(token => token)
    }

    function test_signingOutForgetsWhoItWas() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        compare(portal.greeting, "Hello ann")
        portal.signOut()
        compare([portal.greeting, portal.credentials.password], ["Hello ", ""])
    }

    function test_aTokenOfHisOwnSignsInNobodyElse() {
        const anns = createTemporaryObject(portals, test)
        signIn(anns, "ann")
        const bobs = createTemporaryObject(portals, test, { token: "bob" })
        bobs.signIn()
        tryVerify(() => bobs.user.username)
        compare([bobs.user.username, bobs.token, anns.user.username], ["bob", "bob", "ann"])
        bobs.signOut()
        anns.signOut()
        anns.token = "bob"
        anns.signIn()
        tryVerify(() => anns.user.username === "bob")
    }

    function test_theNextUserReplacesASignInUnderWay_data() {
        return [{ tag: "/sharing/rest", reply: { currentVersion: "10.3" } },
                { tag: "/sharing/generateToken?username=ann", reply: { token: "ann", expires: Date.now() + 3600000 } },
                { tag: "*/portals/self?token=ann", reply: { id: "town" } }]
    }
    function test_theNextUserReplacesASignInUnderWay(row) {
        town.answer(row.tag, [{ json: row.reply, heldUntil: "bob is there" }, { json: row.reply }])
        const portal = createTemporaryObject(portals, test)
        const users = []
        portal.signInComplete.connect(() => users.push(portal.user.username + " by " + portal.token))
        Object.assign(portal.credentials, { userName: "ann", password: "secret" })
        portal.signIn()
        tryVerify(() => town.requestCount(row.tag) === 1)
        signIn(portal, "bob")
        town.release("bob is there")
        wait(100)
        compare([users, portal.credentials.userName], [["bob by bob"], "bob"])
    }

    function test_noTokenEndsUpBesideAnotherName() {
        const token = "/sharing/generateToken?username=ann"
        town.answer(token, { json: { token: "ann", expires: Date.now() + 3600000 }, heldUntil: "bob types" })
        const portal = createTemporaryObject(portals, test)
        const errors = []
        portal.signInError.connect(error => errors.push(error.message))
        Object.assign(portal.credentials, { userName: "ann", password: "secret" })
        portal.signIn()
        tryVerify(() => town.requestCount(token) === 1)
        portal.credentials.userName = "bob"
        town.release("bob types")
        tryVerify(() => errors.length === 1)
        compare([errors[0], portal.signedIn, portal.token], ["The account was changed", false, ""])
    }

    function test_cookiesEndWithTheSignIn() {
        server.answer("/notes", { headers: { "Set-Cookie": "who=ann; Path=/" }, json: {} })
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        for (const cookie of [undefined, "who=ann"]) {
            read(server.url("/notes"))
            compare(server.requests("/notes").pop().headers.cookie, cookie)
        }
        portal.signOut()
        read(server.url("/notes"))
        compare(server.requests("/notes").pop().headers.cookie, undefined)
    }

    function test_noPictureStaysForTheNextUser() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        server.answer("/photo.png", { body: TestTiles.png("blue") })
        const page = createTemporaryQmlObject(`import QtQuick 2.15; Loader { sourceComponent: Image { source: "${server.url("/photo.png")}" } }`, test)
        tryCompare(page.item, "status", Image.Ready)
        portal.signOut()
        page.active = false
        for (let turn = 0; turn < 3; ++turn) // the picture is deleted in one, and forgotten in the next
            wait(20)
        page.active = true
        tryVerify(() => server.requestCount("/photo.png") === 2)
    }

    function test_whatOneUserHasFoundIsNotForTheNext() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const results = read(model.url(0) + "/query?f=json&where=1%3D1&outFields=*")
        server.answer("*/query?token=ann-here", [{ json: results }, { stall: true }])
        town.answer("*/search?token=ann", [{ json: { total: 1, start: 1, num: 10, nextStart: -1, results: [{ id: "plan", title: "Ann's plan" }] } }, { stall: true }])
        const queries = [], searches = []
        for (const status of [2, 1]) { // one has ended, the next is under way
            queries.push(createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; QueryTask {}", test))
            searches.push(createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; PortalSearchItems { property var parameters: PortalSearchParameters { query: 'plan' } }", test))
            const query = queries[queries.length - 1], search = searches[searches.length - 1]
            query.url = service
            query.execute({ where: "1=1" })
            search.portal = portal
            search.searchItems(search.parameters)
            tryVerify(() => server.requestCount("*/query?token=ann-here") === queries.length)
            tryVerify(() => town.requestCount("*/search?token=ann") === searches.length)
            tryCompare(query, "queryTaskStatus", status)
            tryCompare(search, "requestStatus", status)
        }
        verify(queries[0].queryResult.graphics.length > 0)
        compare(searches[0].results[0].title, "Ann's plan")

        portal.signOut()
        compare([queries[0].queryResult, queries[0].queryTaskStatus], [null, Enums.QueryTaskStatusReady])
        compare([searches[0].results.length, searches[0].responseText, searches[0].requestStatus], [0, "", Enums.PortalRequestStatusReady])
        tryVerify(() => queries[1].queryError.details === "The user has signed out meanwhile.")
        compare(searches[1].requestError.details, "The user has signed out meanwhile.")
    }

    function test_whatWasAskedDuringTheSignInEndsWithItToo() {
        const portal = createTemporaryObject(portals, test)
        const search = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; PortalSearchItems { property var parameters: PortalSearchParameters { query: 'plan' } }", test)
        town.answer("*/community/self?token=ann", { json: { username: "ann" }, heldUntil: "the search was sent" })
        town.answer("*/search?token=ann", { stall: true })
        portal.credentials.userName = "ann"
        portal.credentials.password = "secret"
        portal.signIn()
        tryVerify(() => town.requestCount("*/community/self") === 1)
        search.portal = portal
        search.searchItems(search.parameters)
        tryVerify(() => town.requestCount("*/search?token=ann") === 1)
        town.release("the search was sent")
        tryVerify(() => portal.user.username === "ann")
        portal.signOut()
        compare(search.requestError.details, "The user has signed out meanwhile.")
    }

    function test_aLayersOldFeaturesGoOnceItAsksAnew() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; KartixFeatureLayer {}", test)
        layer.url = service
        map.addLayer(layer)
        tryVerify(() => layer.graphicIds.length === 3)
        tryCompare(map.table, "numberOfFeatures", "3")
        server.answer("*/query?token=bob-here", { json: { features: [{ geometry: { x: 1476000, y: 7086000 }, attributes: { OBJECTID: 7 } }] } })
        const shown = () => layer.graphicIds.map(id => layer.graphic(id).attributes.OBJECTID)

        portal.signOut()
        compare(layer.graphicIds.length, 3)
        layer.refresh()
        map.table.refreshFeatures()
        compare(map.table.numberOfFeatures, "0")
        tryVerify(() => layer.graphicIds.length === 0)
        signIn(portal, "bob")
        tryVerify(() => shown()[0] === 7 && map.table.numberOfFeatures === "1") // by themselves

        portal.signOut()
        signIn(portal, "ann")
        compare(shown(), [7])
        layer.refresh()
        tryVerify(() => layer.graphicIds.length === 3)
    }

    function test_aLayersOldFeaturesGoWithTheTokenThatTheAppTakesBack() {
        const account = createTemporaryQmlObject('import Kartix.Velmora.Runtime 1.0; UserCredentials { token: "ann-here" }', test)
        KartixRuntime.identityManager.setCredential(account, service)
        const layer = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; KartixFeatureLayer {}", test)
        layer.url = service
        createTemporaryObject(maps, test).addLayer(layer)
        tryVerify(() => layer.graphicIds.length === 3)
        account.token = ""
        layer.refresh()
        tryVerify(() => layer.graphicIds.length === 0)
    }

    function rowsOf(features) {
        return { json: { features: features.map(([id, note]) => ({ geometry: { x: 1476000, y: 7086000 }, attributes: { OBJECTID: id, Note: note } })) } }
    }
    function notesIn(table) {
        return ["1", "2", "7", "8"].map(id => table.feature(id)).filter(feature => feature).map(feature => feature.attributes.Note)
    }

    function test_noLateAnswerReachesTheNextUser() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; KartixFeatureLayer {}", test)
        layer.url = service
        map.addLayer(layer)
        tryVerify(() => layer.graphicIds.length === 3)
        tryCompare(map.table, "numberOfFeatures", "3")
        const heldUntil = "bob is there"
        server.answer("*/query?token=ann-here", { heldUntil, json: rowsOf([[7, "ann's"]]).json })
        server.answer("*/attachments?token=ann-here", { heldUntil, json: { attachmentInfos: [{ id: 1, name: "ann.txt", contentType: "text/plain", size: 3 }] } })
        server.answer("*/query?token=bob-here", rowsOf([[8, "bob's"], [1, "bob's too"]]))
        server.answer("*/attachments?token=bob-here", { json: { attachmentInfos: [] } })
        const queries = server.requestCount("*/query?token=ann-here")
        map.table.refreshFeatures()
        map.table.queryServiceFeatures({ where: "1=1" })
        map.table.queryAttachmentInfos("1")
        layer.selectFeatures({ where: "1=1" }, Enums.SelectionMethodNew)
        tryVerify(() => server.requestCount("*/query?token=ann-here") === queries + 3 && server.requestCount("*/attachments") === 1)

        portal.signOut()
        signIn(portal, "bob")
        layer.refresh()
        tryVerify(() => layer.graphicIds.length === 2)
        tryVerify(() => map.table.numberOfFeatures === "2") // by itself
        server.release(heldUntil)
        wait(100)
        compare(notesIn(map.table), ["bob's too", "bob's"])
        compare(layer.graphicIds.map(id => layer.graphic(id).attributes.OBJECTID), [8, 1])
        compare([map.table.queryServiceFeaturesStatus, map.table.queryAttachmentInfosStatus], [Enums.QueryFeaturesStatusErrored, Enums.QueryAttachmentInfosStatusErrored])
        map.table.queryAttachmentInfos("1")
        tryCompare(map.table, "queryAttachmentInfosStatus", Enums.QueryAttachmentInfosStatusCompleted)
        compare(map.table.attachmentInfos.length, 0)
    }

    function test_attachmentsThatWereLookedAtAreNotForTheNextUser() {
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const table = openTable()
        tryCompare(table, "numberOfFeatures", "3")
        server.answer("*/attachments?token=ann-here", { json: { attachmentInfos: [{ id: 1, name: "ann.txt", contentType: "text/plain", size: 3 }] } })
        server.answer("*/attachments/1?token=ann-here", { body: "ann" })
        table.queryAttachmentInfos("1")
        table.retrieveAttachment("1", "1")
        tryVerify(() => table.attachmentInfos.length === 1 && table.retrieveAttachmentResult)
        portal.signOut()
        compare([table.attachmentInfos.length, table.retrieveAttachmentResult], [0, null])
    }

    function test_undoingEditsBringsBackNothingOfTheFormerUser() {
        const portal = createTemporaryObject(portals, test)
        server.answer("*/query?token=ann-here", rowsOf([[1, "ann's"], [2, "ann's"], [7, "ann's"]]))
        server.answer("*/query?token=bob-here", rowsOf([[1, "bob's"], [8, "bob's"]]))
        signIn(portal, "ann")
        const table = openTable()
        tryCompare(table, "numberOfFeatures", "3")
        verify(table.updateFeature("1", { attributes: { Note: "changed" } }))
        verify(table.deleteFeature("2"))
        portal.signOut()
        signIn(portal, "bob")
        table.refreshFeatures()
        tryVerify(() => table.feature("8"))
        compare([notesIn(table), Array.from(table.deletedFeatures)], [["changed", "bob's"], ["2"]]) // they may still be sent
        verify(table.updateFeature("8", { attributes: { Note: "changed" } }))
        table.clearEdits()
        compare(notesIn(table), ["bob's"])
        tryVerify(() => notesIn(table).length === 2)
        compare([notesIn(table), table.updatedFeatures.length, table.deletedFeatures.length], [["bob's", "bob's"], 0, 0])
    }

    function test_aTableThatWasSigningInComesUpForTheNextUser_data() {
        return [{ tag: "its token comes after he has signed in", isLate: true }, { tag: "its token comes before" }]
    }
    function test_aTableThatWasSigningInComesUpForTheNextUser(row) {
        const exchange = "/sharing/generateToken?token=ann"
        town.answer(exchange, { json: { token: "ann-here", expires: Date.now() + 3600000 }, heldUntil: "ann has left" })
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const table = createTemporaryObject(maps, test).table
        tryVerify(() => town.requestCount(exchange) === 1)
        portal.signOut()
        if (!row.isLate) {
            town.release("ann has left")
            tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusErrored)
        }
        signIn(portal, "bob")
        town.release("ann has left")
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized)
        tryCompare(table, "numberOfFeatures", "3")
        compare(tokens(), ["bob-here"])
    }

    function test_aLayersOldPictureGoesOnceItAsksAnew() {
        const box = { xmin: 0, ymin: 0, xmax: 100, ymax: 100, spatialReference: { wkid: 102100 } }
        for (const [user, colour] of [["ann", "#ff0000"], ["bob", "#0000ff"]]) {
            server.answer(`*/map?token=${user}-here`, { json: { spatialReference: box.spatialReference, initialExtent: box, fullExtent: box } })
            server.answer(`*/map/export?token=${user}-here`, { body: TestTiles.png(colour) })
        }
        const portal = createTemporaryObject(portals, test)
        signIn(portal, "ann")
        const map = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; Map { width: 200; height: 200; KartixDynamicMapServiceLayer { url: "${service}/map" } }`, test)
        const colour = () => String(grabImage(map).pixel(100, 100))
        tryVerify(() => colour() === "#ff0000")

        portal.signOut()
        map.layers[0].refresh()
        tryVerify(() => !["#ff0000", "#0000ff"].includes(colour()))
        signIn(portal, "bob")
        tryVerify(() => colour() === "#0000ff") // by itself
    }

    function test_aLayerThatWantedASignInBeginsAnewAfterOne_data() {
        return [{ tag: "asked in vain", type: "KartixFeatureLayer", path: "", isAsked: true },
                { tag: "unasked", type: "KartixFeatureLayer", path: "" },
                { tag: "pictures", type: "KartixDynamicMapServiceLayer", path: "/map" }]
    }
    function test_aLayerThatWantedASignInBeginsAnewAfterOne(row) {
        const identities = KartixRuntime.identityManager
        const patience = identities.challengeTimeoutSeconds
        const ignore = () => {}
        if (row.isAsked) {
            identities.challengeTimeoutSeconds = 1
            identities.userCredentialsRequired.connect(ignore)
        }
        const box = { xmin: 0, ymin: 0, xmax: 9, ymax: 9, spatialReference: { wkid: 102100 } }
        server.answer("*/map?token=bob-here", { json: { spatialReference: box.spatialReference, initialExtent: box, fullExtent: box } })
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; ${row.type} { url: "${service + row.path}" }`, test)
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        tryCompare(map.table, "featureTableStatus", Enums.FeatureTableStatusErrored)
        signIn(createTemporaryObject(portals, test), "bob")
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        tryCompare(map.table, "featureTableStatus", Enums.FeatureTableStatusInitialized)
        if (row.isAsked) {
            identities.userCredentialsRequired.disconnect(ignore)
            identities.challengeTimeoutSeconds = patience
        }
    }

    function test_nothingGoesOutWithTheTokenOfWhoeverHasLeft_data() {
        const another = portal => createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; UserCredentials {}", portal)
        return [{ tag: "signs out", leave: portal => portal.signOut() },
                { tag: "gives way to another account", leave: portal => portal.credentials = another(portal) },
                { tag: "gives way to another name", leave: portal => portal.credentials.userName = "bob" },
                { tag: "signs out of a portal that shares the sign-in", shares: true, leave: portal => portal.signOut() }]
    }
    function test_nothingGoesOutWithTheTokenOfWhoeverHasLeft(row) {
        const first = createTemporaryObject(portals, test)
        signIn(first, "ann")
        const portal = row.shares ? createTemporaryObject(portals, test) : first
        if (row.shares) {
            portal.signIn()
            tryVerify(() => portal.signedIn)
        }
        const exchanging = openTable()
        const borrowing = openTable()
        compare(tokens(), ["ann-here"])
        for (const table of [exchanging, borrowing])
            verify(table.addFeature({ geometry: { x: 1476000, y: 7086000, spatialReference: { wkid: 102100 } }, attributes: { Kind: 1 } }))

        row.leave(portal)
        verify(!first.signedIn)
        signIn(portal, "bob")
        for (const table of [borrowing, exchanging]) { // the first has to exchange the token itself
            table.applyFeatureEdits()
            tryCompare(table, "applyFeatureEditsStatus", Enums.ApplyEditsStatusCompleted)
        }
        compare(tokens(), ["bob-here"])
    }

    function test_aRefusedWebMapComesAfterTheSignIn_data() {
        const account = () => createTemporaryQmlObject(
            'import Kartix.Velmora.Runtime 1.0; UserCredentials { userName: "ann"; password: "secret" }', test)
        return [{ tag: "its portal's", signIn: portal => signIn(portal, "ann") },
                { tag: "another portal's", signIn: () => signIn(createTemporaryObject(portals, test), "ann") },
                { tag: "an account's", signIn: () => KartixRuntime.identityManager.setCredential(account(), town.url("")) }]
    }
    function test_aRefusedWebMapComesAfterTheSignIn(row) {
        town.answer("*/items/plain?token=ann", { json: { id: "plain" } })
        town.answer("*/items/plain/data?token=ann", { json: { baseMap: { baseMapLayers: [] }, version: "2.0" } })
        const portal = createTemporaryObject(portals, test)
        const map = createTemporaryObject(webMaps, test, { portal })
        tryVerify(() => map.errors.length === 1)
        compare([map.errors[0], map.webMapInfo], ["Token Required", undefined])
        row.signIn(portal)
        tryVerify(() => map.webMapInfo && map.webMapInfo.version === "2.0")
        compare([portal.user.username, map.errors.length], ["ann", 2]) // it has no base map
        portal.signOut()
        compare(map.webMapInfo, undefined)
        row.signIn(portal)
        tryVerify(() => map.webMapInfo && map.webMapInfo.version === "2.0")
    }
}
