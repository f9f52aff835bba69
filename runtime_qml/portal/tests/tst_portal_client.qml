import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "PortalClient"

    readonly property string password: "a+b%41&ü"
    readonly property string annsItems: "/sharing/rest/content/users/ann"
    property Portal portal
    property var outcomes
    property bool turnsAway: false // from the question whether the app may use the account

    ScriptedServer { id: server }
    ScriptedServer { id: secure; secure: true }
    ScriptedServer { id: stranger }
    Component {
        id: portals
        Portal {
            onSignInComplete: outcomes.push("complete")
            onSignInError: outcomes.push(error.code)
        }
    }
    Connections {
        target: KartixRuntime.identityManager
        function onOAuthCodeRequired(url) {
            outcomes.push("asked")
            if (!turnsAway)
                KartixRuntime.identityManager.setOAuthCodeForUrl(url, "c1")
        }
    }

    function make(type, properties) {
        const object = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; " + type + " {}", test)
        return Object.assign(object, properties)
    }

    function refusal(code) {
        return { json: { error: { code: code, message: "Refused", details: ["one", "two"] } } }
    }

    function serve(host) {
        host.reset()
        host.answer("POST /sharing/rest", { json: { currentVersion: "3.1" } })
        host.answer("POST /sharing/rest/info", { json: { owningSystemUrl: host.url(""), authInfo: { tokenServicesUrl: host.url("/token") } } })
        host.answer("POST /token", refusal(400))
        host.answer("POST /token?username=ann", { json: { token: "t-ann", expires: Date.now() + 3600000 } })
        host.answer("/sharing/rest/portals/self", { json: { name: "Town" } })
        host.answer("/sharing/rest/community/self?token=t-ann", { json: { username: "ann", thumbnail: "me.png" } })
    }

    function init() {
        serve(server)
        stranger.reset()
        portal = createTemporaryObject(portals, test, { url: server.url("") })
    }

    function cleanup() {
        portal.signOut()
    }

    function signIn(which, account) {
        outcomes = []
        Object.assign(which.credentials, account)
        which.signIn()
        which.signIn()
        tryVerify(() => outcomes.some(outcome => outcome !== "asked"))
        return outcomes
    }

    // Returns the task once it has ended.
    function run(type, start, properties) {
        if (!portal.signedIn)
            signIn(portal, { userName: "ann", password: password })
        const task = make(type, Object.assign({ portal: portal }, properties))
        start(task)
        tryVerify(() => task.requestStatus > Enums.PortalRequestStatusInProgress)
        return task
    }

    function test_signsInByPasswordAndOut() {
        compare(signIn(portal, { userName: "ann", password: password }), ["complete"])
        compare(server.requests("/token").map(request => request.form.password), [password])
        compare([portal.signedIn, portal.token, portal.currentVersion, portal.portalInfo.name], [true, "t-ann", "3.1", "Town"])
        compare(String(portal.user.thumbnailUrl), server.url("/sharing/rest/community/users/ann/info/me.png?token=t-ann"))
        portal.signOut()
        compare([portal.signedIn, portal.token, portal.user.isEmpty], [false, "", true])
    }

    function test_goesOnSigningInOnceTheNetworkIsBack_data() {
        return [{ tag: "same account", outcomes: ["complete"], signIns: 1 },
                { tag: "wrong password", userName: "bob", outcomes: [400], signIns: 1 },
                { tag: "signed out", change: () => portal.signOut(), outcomes: [], signIns: 0 },
                { tag: "half a name", change: () => { portal.credentials.userName = "an" }, outcomes: [], signIns: 0 },
                { tag: "other credentials", change: () => { portal.credentials = make("UserCredentials", { userName: "ann", password: "x" }) },
                  outcomes: [], signIns: 0 },
                { tag: "other portal", change: () => { portal.url = stranger.url("") }, outcomes: [], signIns: 0 }]
    }
    function test_goesOnSigningInOnceTheNetworkIsBack(row) {
        server.setClientPause(700)
        server.reset()
        server.answer("*", { status: 503 })
        compare(signIn(portal, { userName: row.userName || "ann", password: password }).length, 1)
        tryVerify(() => server.requestCount("/sharing/rest") > 2) // of which it tells nothing
        compare(outcomes.length, 1)
        outcomes = []
        if (row.change)
            row.change()
        serve(server)
        serve(stranger)
        if (row.signIns > 0)
            tryVerify(() => outcomes.length > 0, 10000)
        wait(1500)
        compare([outcomes, server.requestCount("/token"), stranger.requestCount("*")], [row.outcomes, row.signIns, 0])
        server.setClientPause(0)
    }

    function test_whatIsStoredHoldsNoToken() {
        const item = run("PortalDownloadItemInfo", task => {
            server.answer("/sharing/rest/content/items/m1", { json: { id: "m1", thumbnail: "a.png" } })
            task.downloadItemInfo("m1")
        })
        const search = make("PortalRestValue", { json: { results: [item.itemInfo.json] } })
        for (const each of [portal, portal.user, item.itemInfo, item, search])
            compare(JSON.stringify(each).replace(/.*t-ann.*/, "holds the token"), JSON.stringify(each))
        compare(JSON.parse(JSON.stringify(item.itemInfo)).thumbnailUrl, server.url("/sharing/rest/content/items/m1/info/a.png"))
        verify([portal.json, item.itemInfo.json].every(json => JSON.stringify(json).includes("t-ann")))
    }

    function test_theEndOfAnIssuedTokenCounts() {
        const at = minutes => new Date(Date.now() + minutes * 60000)
        const [first, second] = [at(10), at(20)]
        portal.token = "t-ann"
        portal.expires = first
        compare(portal.expires, first)
        compare(signIn(portal, {}), ["complete"])
        compare([portal.user.username, portal.expires], ["ann", first])
        portal.expires = second
        compare([portal.expires, portal.credentials.tokenExpiry], [second, second])
    }

    function test_filesMayBeLarge() {
        compare([make("PortalItemInfo", { json: { size: 3e9 } }).size, make("PortalItemInfo").size], [3e9, -1])
    }

    function test_anItemsFileStaysInItsFolder() {
        const fileName = name => make("PortalItemInfo", { json: { name } }).name
        compare([fileName("town.zip"), fileName(".bashrc"), fileName("../../.bashrc")], ["town.zip", "bashrc", ""])
    }

    function test_aCachedSignInServesOnlyItsUserAndItsPortal() {
        signIn(portal, { userName: "ann", password: password })
        const another = url => createTemporaryObject(portals, test, { url: url })
        compare(signIn(another(server.url("")), { userName: "bob", password: "x" }), [400])
        const unnamed = another(server.url(""))
        signIn(unnamed, {})
        compare([unnamed.user.username, server.requestCount("/token?username=ann")], ["ann", 1])

        serve(stranger)
        stranger.answer("POST /sharing/rest/info", { json: { owningSystemUrl: server.url(""), authInfo: {} } })
        compare(signIn(another(stranger.url("")), {}), ["complete"])
        portal.url = stranger.url("")
        compare([portal.token, stranger.requestCount("*?token=t-ann")], ["", 0])
    }

    function test_itsCredentialsMayServeAnotherServerToo() {
        signIn(portal, { userName: "ann", password: password })
        const path = "/site/rest/services/Roads/FeatureServer"
        stranger.answer(path, refusal(499))
        stranger.answer(path + "?token=t-roads", { json: { layers: [], tables: [] } })
        stranger.answer("/site/rest/info", { json: { authInfo: { tokenServicesUrl: stranger.url("/token") } } })
        stranger.answer("POST /token", { json: { token: "t-roads" } })
        const task = make("ServiceInfoTask", { url: stranger.url(path), credentials: portal.credentials })
        task.fetchFeatureServiceInfo()
        tryCompare(task, "featureServiceInfoStatus", Enums.FeatureServiceInfoStatusCompleted)
        compare([portal.signedIn, portal.token], [true, "t-ann"])
        compare([stranger.requestCount("*?token=t-ann"), server.requestCount("*?token=t-roads")], [0, 0])
    }

    function test_oauthSpendsItsCodeOnceAndRenewsItsToken() {
        secure.setCertificateTrusted(true)
        serve(secure)
        const grant = "POST /sharing/oauth2/token?client_id=app&"
        secure.answer(grant + "code=c1", { json: { access_token: "t-ann", refresh_token: "r", expires_in: 600 } })
        secure.answer(grant + "refresh_token=r", { json: { access_token: "t2", expires_in: 600 } })
        secure.answer("*/items/i", refusal(498))
        secure.answer("*/items/i?token=t2", { json: { title: "Trees" } })
        portal.url = secure.url("")
        const client = make("OAuthClientInfo", { clientId: "app", oAuthMode: Enums.OAuthModeUser })
        turnsAway = true
        outcomes = []
        portal.credentials.oAuthClientInfo = client
        portal.signIn()
        tryVerify(() => outcomes.length === 1)
        turnsAway = false
        compare(signIn(portal, {}), ["asked", "complete"])
        compare(run("PortalDownloadItemInfo", task => task.downloadItemInfo("i")).itemInfo.title, "Trees")
        compare([portal.token, secure.requestCount("*?code=c1")], ["t2", 1])
    }

    function test_pagesKeepTheirOrder() {
        server.answer("/sharing/rest/search", [
            { json: { query: "trees", start: 1, num: 1, nextStart: 2, total: 2, results: [{ id: "a", thumbnail: "t/a.png" }] } },
            { json: { query: "trees", start: 2, num: 1, nextStart: -1, total: 2, results: [{ id: "b", type: "Web Map" }] } }])
        const parameters = make("PortalSearchParameters", { query: "trees", limit: 1, sortField: "title" })
        const search = run("PortalSearchItems", task => { task.searchItems(parameters); task.searchItems(parameters) })
        compare(search.requestStatus, Enums.PortalRequestStatusCompleted) // of the second, which replaced the first
        verify(String(search.results[0].thumbnailUrl).endsWith("/items/a/info/t/a.png?token=t-ann"))
        search.searchNextItems()
        tryCompare(search, "start", 2)
        tryCompare(search, "requestStatus", Enums.PortalRequestStatusCompleted)
        search.searchNextItems()
        compare([search.requestStatus, search.results[0].itemType], [Enums.PortalRequestStatusCompleted, Enums.PortalItemTypeWebMap])
        compare(server.requestCount("*/search?sortField=title&q=trees"), 2)
    }

    // Apps save an item's file under its id.
    function test_takesNoPathForAnId() {
        const ids = ["../.bashrc", "/etc/x", "file:///etc/x", "..", ".bashrc", "%2e%2e%2fx", "a\\b", "é", "0a-B_9"]
        server.answer("/sharing/rest/search", { json: { total: ids.length, results: ids.map(id => ({ id: id, title: "Trees" })) } })
        const search = run("PortalSearchItems", task => task.searchItems(make("PortalSearchParameters", { query: "trees" })))
        compare(Array.from(search.results, item => item.itemId), ids.map(id => id === "0a-B_9" ? id : ""))
    }

    function test_aSearchForGroupsTellsOfItsEnd() {
        server.answer("/sharing/rest/community/groups", { json: { start: 1, num: 1, nextStart: -1, total: 1, results: [{ id: "g", title: "Trees" }] } })
        const ends = []
        run("PortalSearchGroups", task => {
            task.requestComplete.connect(() => ends.push(task.results[0].title))
            task.searchGroups(make("PortalSearchParameters", { query: "trees" }))
        })
        compare(ends, ["Trees"])
    }

    // Each read once made the whole list anew, which took minutes here.
    function test_readsALongListAtOnce() {
        const items = Array.from({ length: 3000 }, (_, i) => ({ id: "i" + i, title: "Tree", thumbnail: "t.png", extent: [[1, 2], [3, 4]] }))
        server.answer(annsItems, { json: { username: "ann", items: items } })
        const content = run("PortalDownloadUserContent", task => task.downloadUserContent())
        for (let i = 0; i < content.items.length; i++)
            items[i].read = content.items[i].itemId === items[i].id
        verify(items.every(item => item.read))
    }

    function test_uploadsAnItem() {
        server.answer("POST " + annsItems + "/f1/addItem", { json: { id: "new" } })
        const item = make("PortalItemInfo", { json: { id: "x", thumbnailUrl: "t", created: 1e12, extent: [[13.1234567, 53], [14, 54]] } })
        Object.assign(item, { title: "Bäume \"1\"", tags: ["a", "b"], ownerFolder: "f1", file: "/home/ann/t\"\r\n.csv", fileContentText: "x,y" })
        const added = run("PortalAddItem", task => { verify(!task.success); task.addItem(item) })
        compare([added.success, added.itemId], [true, "new"])
        const sent = server.requests("*/addItem")[0]
        compare(sent.form, { title: "Bäume \"1\"", tags: "a,b", created: "1000000000000", extent: "13.1234567,53,14,54", f: "json", token: "t-ann" })
        compare([sent.files.file.fileName, sent.files.file.content.byteLength], ["t%22%0D%0A.csv", 3])

        item.fileContentPath = "file:///no/such/file"
        verify(run("PortalAddItem", task => task.addItem(item)).requestError.message.includes("/no/such/file"))
        compare(server.requestCount("*/addItem"), 1)
    }

    function troubles() {
        return [{ tag: "error", reply: refusal(400) },
                { tag: "expired token", reply: refusal(498) },
                { tag: "not found", reply: { status: 404, body: "gone" } },
                { tag: "cut", reply: { json: { success: true }, cutAfter: 5 } },
                { tag: "hang-up", reply: { hangUp: true } }]
    }

    function test_aChangeFailsOnceAndIsNotRepeated_data() {
        return troubles().concat([{ tag: "login page", reply: { body: "<html>" } },
                                  { tag: "empty", reply: {} },
                                  { tag: "sent abroad", reply: { status: 302, headers: { Location: stranger.url("/") } } }])
    }
    function test_aChangeFailsOnceAndIsNotRepeated(row) {
        server.answer("POST " + annsItems + "/items/i/delete", [row.reply, { json: { itemId: "i" } }])
        const item = make("PortalItemInfo", { itemId: "i" })
        const deletion = run("PortalDeleteItem", task => task.deleteItem(item))
        compare([deletion.requestStatus, deletion.success], [Enums.PortalRequestStatusErrored, false])
        compare([server.requestCount("*/delete"), stranger.requestCount()], [1, 0])
        deletion.deleteItem(item)
        tryCompare(deletion, "success", true)
    }

    function test_aChangeOutlivesItsPage() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", test)
        const path = annsItems + "/items/i/delete"
        server.answer("POST " + path, Object.assign({ delayMs: 200 }, refusal(403)))
        const page = portals.createObject(null, { url: server.url("") })
        signIn(page, { userName: "ann", password: password })
        const task = make("PortalDeleteItem", { portal: page })
        task.deleteItem(make("PortalItemInfo", { itemId: "i" }))
        task.destroy()
        page.destroy()
        tryVerify(() => log.warnings.some(line => /items.i.delete failed after its page had gone: Refused/.test(line)))
        compare(server.requestCount(path), 1)
    }

    function test_onlyAWholeAnswerReplacesTheFile_data() {
        const packed = { "Content-Type": "text/html", "Content-Encoding": "gzip" }
        return troubles().concat([{ tag: "empty", reply: {} },
                                  { tag: "script to sign in", reply: { headers: { "Content-Type": "text/html" }, body: "<script>" } },
                                  { tag: "packed page", reply: { headers: packed, body: new Uint8Array([31, 139, 8]).buffer } }])
    }
    function test_onlyAWholeAnswerReplacesTheFile(row) {
        const path = TestFiles.temporaryFolder() + "/data"
        const item = make("PortalItemInfo", { itemId: "i" })
        const download = () => run("PortalDownloadItemData", task => task.downloadItemData(item), { responseFilename: "file://" + path })
        const data = "{".repeat(200000)
        server.answer("*/items/i/data?token=t-ann", { body: data })
        compare(download().requestProgress.progressPercentage, 100)
        server.answer("*/items/i/data", row.reply)
        compare(download().requestStatus, Enums.PortalRequestStatusErrored)
        verify(TestFiles.readText(path) === data)
    }

    function test_aFileThatBreaksOffGoesOn_data() {
        const part = (range, body, version) => ({ status: 206, headers: { "Content-Range": range, ETag: version || '"v1"' }, body })
        const rest = part("bytes 100000-100002/100003", "end")
        return [{ tag: "silent", begun: "stallAfter", replies: [rest], end: "end" },
                { tag: "cut", replies: [rest], end: "end" },
                { tag: "others answer", replies: [{ hangUp: true }, { headers: { "Content-Type": "text/html" }, body: "<html>" },
                                                  { status: 503, body: "busy" }, rest], end: "end" },
                { tag: "at the next try", fails: true, replies: [{ status: 503, headers: { "Retry-After": "200" } }, rest], end: "end" },
                { tag: "refused until the next try", fails: true, end: "end",
                  replies: [{ json: { error: { code: 403, message: "Not for you" } } }, rest] },
                { tag: "another part", replies: [part("bytes 100001-100002/100003", "nd")] },
                { tag: "part of a newer file", replies: [part("bytes 100000-100002/100003", "new", '"v2"'), { body: "new" }], whole: "new" },
                { tag: "newer file", replies: [{ body: "new" }], whole: "new" }]
    }
    function test_aFileThatBreaksOffGoesOn(row) {
        const path = TestFiles.temporaryFolder() + "/data"
        const start = "{".repeat(100000)
        const begun = { headers: { ETag: '"v1"', "Accept-Ranges": "bytes" }, body: start + "end" }
        begun[row.begun || "cutAfter"] = start.length
        server.answer("*/items/i/data", [begun].concat(row.replies))
        server.setClientTimeout(2000)
        server.setClientPause(50)
        const item = make("PortalItemInfo", { itemId: "i" })
        const download = run("PortalDownloadItemData", task => task.downloadItemData(item), { responseFilename: "file://" + path })
        if (row.fails) {
            compare(download.requestStatus, Enums.PortalRequestStatusErrored)
            download.downloadItemData(item)
            tryVerify(() => download.requestStatus !== Enums.PortalRequestStatusInProgress)
        }
        server.setClientPause(0)
        server.setClientTimeout(0)
        compare(server.requests("*/items/i/data")[1].headers["if-range"], '"v1"')
        const whole = row.whole || (row.end && start + row.end)
        compare(download.requestStatus, whole ? Enums.PortalRequestStatusCompleted : Enums.PortalRequestStatusErrored)
        verify(TestFiles.exists(path) ? TestFiles.readText(path) === whole : !whole)
    }

    function test_progressStartsAnewWithEachRequest() {
        server.answer("*/items/i/data", [{ body: "x" }, { body: "y", heldUntil: "seen" }])
        const item = make("PortalItemInfo", { itemId: "i" })
        const download = run("PortalDownloadItemData", task => task.downloadItemData(item))
        compare(download.requestProgress.progressPercentage, 100)
        download.downloadItemData(item)
        tryVerify(() => download.requestProgress.progressPercentage === 0)
        server.release("seen")
        tryCompare(download, "responseText", "y")
    }

    function test_namesCannotLeadElsewhere() {
        compare(run("PortalDownloadItemInfo", task => task.downloadItemInfo("..")).requestError.code, 1)
        for (const name of ["a/../../x", "a\\..\\..\\x"])
            compare(run("PortalDownloadResourceData", task => task.downloadResourceData(name)).requestError.code, 1)
        run("PortalDownloadItemInfo", task => task.downloadItemInfo("../a?b"))
        verify(server.requests().pop().target.startsWith("/sharing/rest/content/items/..%2Fa%3Fb?"))
    }

    function test_publishingWaitsForItsJob_data() {
        return [{ tag: "completed", status: Enums.PortalRequestStatusCompleted }, { tag: "failed", status: Enums.PortalRequestStatusErrored }]
    }
    function test_publishingWaitsForItsJob(row) {
        server.answer("POST " + annsItems + "/publish?itemId=i&filetype=csv", { json: { services: [{ serviceItemId: "s", jobId: "j" }] } })
        server.answer("POST " + annsItems + "/items/s/status?jobid=j", [{ json: { status: "processing" } }, { json: { status: row.tag } }])
        const parameters = make("PortalPublishItemParameters", { itemId: "i", fileType: Enums.PortalFileTypeCSV })
        compare(run("PortalPublishItem", task => task.publishItem(parameters)).requestStatus, row.status)
        compare(server.requestCount("*/status"), 2)
    }

    function test_objectsInItsJsonAreTheirOwn() {
        const item = make("PortalItemInfo", { title: "Trees" })
        compare(make("PortalRestValue", { json: { a: [item, 1] } }).json, { a: [{ title: "Trees" }, 1] })
    }

    function test_aViewOutlivesItsValue() {
        const view = Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; PortalRestValue {}", test)
        const deep = view.item("a").item("b")
        deep.toString = "x"
        compare([view.json, deep.stringValue], [{ a: { b: "x" } }, "x"])
        view.destroy()
        wait(0)
        gc()
        verify(!deep.isEmpty)
    }

    function test_theFrameworkTakesItForAPortal() {
        signIn(portal, { userName: "ann", password: password })
        const item = createTemporaryQmlObject("import Kartix.Velmora 1.0; ItemPackage {}", test)
        item.portal = portal
        item.download("tiles")
        tryVerify(() => server.requestCount("*/items/tiles*?token=t-ann") > 0)
    }

    function test_theLogHidesATokenThatAServerRepeats() {
        const log = createTemporaryQmlObject("import Kartix.Velmora 1.0; import QtQml 2.15; QtObject { readonly property var log: Velmora.logging }", test).log
        const path = TestFiles.temporaryFolder() + "/app.log"
        log.outputLocation = TestFiles.url(path)
        log.enabled = true
        server.answer("POST /token?username=ann", { json: { token: "AbC123dEf456", expires: Date.now() + 3600000 } })
        server.answer("*/search*", { json: { error: { code: 400, message: "Your token AbC123dEf456 has expired" } } })
        const search = run("PortalSearchItems", task => task.searchItems(make("PortalSearchParameters", { query: "x" })))
        console.warn(search.requestError.message)
        log.enabled = false
        const text = TestFiles.readText(path)
        verify(text.includes("Your token *** has expired"), text)
        verify(!text.includes("AbC123dEf456"), text)
    }
}
