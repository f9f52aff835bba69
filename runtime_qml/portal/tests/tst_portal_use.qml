import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// Whole errands on a portal that keeps state, with debug logging on. No secret may reach the log or
// a stranger in any of them.
TestCase {
    id: test
    name: "PortalUse"

    property Portal portal
    property int questions
    property bool userIsAway
    property LogSpy log

    ScriptedPortal { id: town; secure: true }
    ScriptedServer { id: stranger; secure: true }
    ScriptedServer { id: plain }
    Component { id: logs; LogSpy {} }
    Component {
        id: portals
        Portal {
            property var outcome
            url: town.url("")
            onSignInComplete: outcome = "complete"
            onSignInError: outcome = error.message
        }
    }
    Connections {
        target: KartixRuntime.identityManager
        function onOAuthCodeRequired(url) {
            ++questions
            if (!userIsAway)
                KartixRuntime.identityManager.setOAuthCodeForUrl(url, town.issueCode("ann"))
        }
    }

    function make(type, properties) {
        const object = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; " + type + " {}", test)
        return Object.assign(object, properties)
    }

    function account(name) {
        return { userName: name, password: name + ": a+b%41&ü" }
    }

    function oauthUser() {
        return { oAuthClientInfo: make("OAuthClientInfo", { clientId: "app", oAuthMode: Enums.OAuthModeUser }) }
    }

    function signIn(which, credentials) {
        which.outcome = undefined
        Object.assign(which.credentials, credentials)
        which.signIn()
        tryVerify(() => which.outcome)
        return which.outcome
    }

    function signedIn(credentials) {
        const another = createTemporaryObject(portals, test)
        compare(signIn(another, credentials), "complete")
        return another
    }

    // These two return the task once it has ended. Any status but the expected one fails the test.
    function ended(task, status) {
        tryVerify(() => task.requestStatus > Enums.PortalRequestStatusInProgress, 20000)
        compare(task.requestStatus, status || Enums.PortalRequestStatusCompleted, task.requestError.message)
        task.dump()
        return task
    }

    function run(operation, ...parameters) {
        return ended(start(operation, ...parameters))
    }

    function refused(operation, ...parameters) {
        return ended(start(operation, ...parameters), Enums.PortalRequestStatusErrored).requestError
    }

    function start(operation, ...parameters) {
        const task = make("Portal" + operation[0].toUpperCase() + operation.slice(1), { portal })
        task[operation](...parameters)
        return task
    }

    function add(properties) {
        const added = run("addItem", make("PortalItemInfo", properties))
        return run("downloadItemInfo", added.itemId).itemInfo
    }

    function titles(items) {
        return Array.from(items).map(item => item.title)
    }

    function initTestCase() {
        town.setCertificateTrusted(true)
        KartixRuntime.loggingEnabled = true
    }

    function init() {
        questions = 0
        userIsAway = false
        KartixRuntime.identityManager.challengeTimeoutSeconds = 60
        log = createTemporaryObject(logs, test)
        town.open()
        stranger.reset()
        plain.reset()
        portal = createTemporaryObject(portals, test)
    }

    function cleanup() {
        for (const object of [portal, portal.credentials, portal.user])
            object.dump()
        portal.signOut()
        KartixRuntime.identityManager.removeAllCredentials()
        verify(log.messages.some(message => message.includes("QmlPortal")), "the log is on")
        const secret = /secret-\d|app-secret|a(\+|%2B)b%(25)?41/
        compare(log.messages.filter(message => secret.test(message)), [])
        compare(stranger.requests().concat(plain.requests()).filter(request => secret.test(JSON.stringify(request))), [])
    }

    function test_signsIn_data() {
        const app = { clientId: "app", clientSecret: "app-secret", oAuthMode: Enums.OAuthModeApp }
        return [{ tag: "password", user: "ann", credentials: () => account("ann") },
                { tag: "token", user: "bob", credentials: () => ({ token: town.issueToken("bob") }) },
                { tag: "OAuth as a user", user: "ann", credentials: oauthUser },
                { tag: "OAuth as an app", user: "", credentials: () => ({ oAuthClientInfo: make("OAuthClientInfo", app) }) }]
    }
    function test_signsIn(row) {
        compare(signIn(portal, row.credentials()), "complete")
        compare([portal.signedIn, portal.user.username, portal.portalInfo.user.username], [true, row.user, row.user])
        portal.signOut()
        compare(run("downloadInfo").info.user.username, "")
    }

    function test_signingOutEndsTheSignInsThatCameOfIt() {
        signIn(portal, account("ann"))
        const unnamed = signedIn({})
        compare(unnamed.user.username, "ann")
        compare(signIn(createTemporaryObject(portals, test), { userName: "ann", password: "wrong" }), "Wrong name or password")
        portal.signOut()
        compare([unnamed.signedIn, unnamed.token], [false, ""])
        compare([signIn(unnamed, {}), unnamed.portalInfo.user.username], ["complete", ""])
        compare([signIn(portal, account("bob")), portal.user.username], ["complete", "bob"])
    }

    function test_requestsShareOneRenewal_data() {
        return [{ tag: "OAuth", credentials: oauthUser, questions: 1, renewal: "*?grant_type=refresh_token" },
                { tag: "password", credentials: () => account("ann"), questions: 0, renewal: "*?password=*" }]
    }
    function test_requestsShareOneRenewal(row) {
        signIn(portal, row.credentials())
        const before = town.requestCount(row.renewal)
        town.expireTokens()
        const tasks = [1, 2, 3].map(() => start("downloadUserInfo"))
        compare(tasks.map(task => ended(task).userInfo.username), ["ann", "ann", "ann"])
        compare([questions, town.requestCount(row.renewal) - before], [row.questions, 1])
    }

    function test_onlyAChangedPasswordIsTriedOnce_data() {
        return [{ tag: "changed", tries: 1, answer: { json: { error: { code: 400, message: "Wrong name or password" } } } },
                { tag: "portal being restarted", tries: 3, answer: { status: 404 } }]
    }
    function test_onlyAChangedPasswordIsTriedOnce(row) {
        signIn(portal, account("ann"))
        town.answer("*?password=*", row.answer)
        const before = town.requestCount("*?password=*")
        town.expireTokens()
        for (let request = 0; request < 3; ++request)
            refused("downloadUserInfo")
        compare(town.requestCount("*?password=*") - before, row.tries)
    }

    function test_aBorrowedSignInIsRenewedForBoth() {
        const lender = portal
        signIn(lender, account("ann"))
        portal = signedIn({})
        town.expireTokens()
        compare(run("downloadUserInfo").userInfo.username, "ann")
        portal = lender
        run("downloadUserInfo")
        compare(town.requestCount("*?password=*"), 2)
    }

    function test_aRenewalThatNobodyAuthorisesEnds() {
        signIn(portal, oauthUser())
        town.answer("*?grant_type=refresh_token", { json: { error: { code: 498, message: "refresh_token expired" } } })
        town.expireTokens()
        userIsAway = true
        KartixRuntime.identityManager.challengeTimeoutSeconds = 1
        refused("downloadUserInfo")
        compare(questions, 2)
    }

    function test_aRefusedRequestIsNotRepeatedForTheNextUser() {
        signIn(portal, account("bob"))
        town.answer("*/addResource", { heldUntil: "changed", json: { error: { code: 498, message: "Invalid token" } } })
        const task = start("addResource", make("PortalAddResourceParameters", { key: "k", text: "t" }))
        tryVerify(() => town.requestCount("*/addResource") === 1)
        portal.signOut()
        signIn(portal, oauthUser())
        town.release("changed")
        compare([ended(task, Enums.PortalRequestStatusErrored).requestError.code, town.requestCount("*/addResource")], [498, 1])
    }

    function test_theLifeOfAnItem() {
        const folder = TestFiles.temporaryFolder()
        const table = "name,x\r\n--Ölbaum,1\r\n".repeat(20000)
        TestFiles.writeText(folder + "/trees.csv", table)
        signIn(portal, account("ann"))
        const item = add({ title: "Bäume & \"Sträucher\"", tags: ["a+b", "c"], file: "trees.csv", thumbnail: "t 1.png",
                           fileContentPath: TestFiles.url(folder + "/trees.csv"),
                           thumbnailContentPath: TestFiles.url(folder + "/trees.csv") })
        compare([item.title, item.tags, item.owner], ["Bäume & \"Sträucher\"", ["a+b", "c"], "ann"])
        verify(run("downloadItemThumbnail", item).responseText === table)
        item.dump()

        item.title = "100% trees"
        verify(run("updateItem", item).success)
        const analysis = run("analyze", make("PortalAnalyzeParameters", { itemId: item.itemId, fileType: Enums.PortalFileTypeCSV }))
        compare(analysis.publishParameters.columns[0], "name")
        const publishing = run("publishItem", make("PortalPublishItemParameters", {
            itemId: item.itemId, fileType: Enums.PortalFileTypeCSV, publishParameters: { name: "Trees served" } }))
        compare(run("downloadItemInfo", publishing.services[0].serviceItemId).itemInfo.title, "Trees served")
        compare(titles(run("downloadUserContent").items).sort(), ["100% trees", "Trees served"])

        const [anns, bobs] = [portal, signedIn(account("bob"))]
        portal = bobs
        compare(refused("downloadItemData", item).code, 403)
        portal = anns
        run("shareItem", item, make("PortalShareItemParameters", { everyone: true }))
        const download = make("PortalDownloadItemData", { portal: bobs, responseFilename: TestFiles.url(folder + "/copy") })
        download.downloadItemData(item)
        ended(download)
        verify(TestFiles.readText(folder + "/copy") === table)

        compare(run("deleteItem", item).itemId, item.itemId)
        compare(refused("downloadItemInfo", item.itemId).message, "No such item")
    }

    function test_pagesThroughASortedSearch() {
        signIn(portal, account("ann"))
        for (const title of ["c+ 2", "c+ 5", "other", "c+ 1", "c+ 4", "c+ 3"])
            add({ title })
        const search = run("searchItems", make("PortalSearchParameters", { json: { q: "c+", num: 2, start: 2, sortField: "title", sortOrder: "desc" } }))
        const pages = [titles(search.results)]
        for (const turn of ["Next", "Next", "Previous", "Previous", "Previous"]) {
            search[`search${turn}Items`]()
            pages.push(titles(ended(search).results))
        }
        compare(pages.map(page => page.map(title => title[3]).join("")), ["43", "21", "21", "43", "54", "54"])
    }

    function test_resources() {
        signIn(portal, account("ann"))
        run("addResource", make("PortalAddResourceParameters", { key: "a?b#c %41", text: "1 + 1" }))
        run("addResource", make("PortalAddResourceParameters", { key: "logos/ö.png", file: "ö.png", fileContentText: "picture" }))
        const keys = () => Array.from(run("downloadResources").resources).map(resource => resource.key)
        compare(keys().map(key => run("downloadResourceData", key).responseText), ["1 + 1", "picture"])
        run("removeResource", "a?b#c %41")
        compare(keys(), ["logos/ö.png"])
    }

    function test_aRedirectionGetsNoSecret_data() {
        const rows = []
        for (const status of [302, 303, 307])
            rows.push({ tag: status + " abroad", status, host: stranger }, { tag: status + " to http", status, host: plain })
        return rows
    }
    function test_aRedirectionGetsNoSecret(row) {
        const redirect = (route, query) => town.answer(route, { status: row.status, headers: { Location: row.host.url("/?" + query) } })
        stranger.answer("*", { status: 401, headers: { "WWW-Authenticate": 'Basic realm="Town"' } })
        signIn(portal, account("ann"))
        const item = add({ title: "Trees" })
        redirect("*/items/*", "token=" + encodeURIComponent(portal.token))
        refused("downloadItemData", item)
        refused("deleteItem", item)

        redirect("/sharing/generateToken", "")
        verify(signIn(createTemporaryObject(portals, test), account("bob")) !== "complete")
        compare(stranger.requests().filter(request => request.headers.authorization), [])
        compare(plain.requestCount(), 0)
    }

    function test_aRefusalThatQuotesTheRequestIsLoggedWithoutItsToken() {
        signIn(portal, account("ann"))
        const quote = "Cannot serve /portals/self?token=" + encodeURIComponent(portal.token)
        town.answer("*/portals/self", { json: { error: { code: 400, message: quote, details: [quote] } } })
        compare(refused("downloadInfo").code, 400)
        verify(signIn(portal, {}).startsWith("Cannot serve"))
    }

    // 0.0.0.0 reaches this machine without being a loopback address.
    function test_aPortalWithoutHttpsGetsNoSecret_data() {
        return [{ tag: "password", credentials: account("ann") }, { tag: "token", credentials: { token: "secret-1" } }]
    }
    function test_aPortalWithoutHttpsGetsNoSecret(row) {
        const address = "http://0.0.0.0:" + plain.port()
        plain.answer("*", { json: { token: "t", authInfo: { tokenServicesUrl: address + "/token" } } })
        portal.url = address
        verify(signIn(portal, row.credentials) !== "complete")
        compare(plain.requestCount("*/rest/info") > 0, row.tag === "password")
    }
}
