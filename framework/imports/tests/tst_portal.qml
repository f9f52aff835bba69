import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Portal 1.0
import Testing 1.0

DialogTest {
    id: test
    name: "Portal"

    property Portal portal
    property Settings settings

    ScriptedServer { id: server }
    ScriptedServer { id: secure; secure: true }
    ScriptedServer { id: stranger }
    Component { id: portals; Portal {} }
    Component { id: dialogs; PortalDialog {} }
    Component {
        id: apps

        Item {
            property string account: "ann"
            property string secret
            property string place: "Shed"
            property bool remembers: false
            readonly property Portal portal: Portal { portalUrl: server.url(""); name: place; username: account; token: secret }
            readonly property PortalDialog dialog: PortalDialog {
                portal: parent.portal
                settings: test.settings
                username: account
                password: secret
                saveUserChecked: remembers
            }
        }
    }
    SignalSpy { id: errors; target: portal; signalName: "error" }

    function grant(token, lifetime) {
        server.answer("/token?password=@abc", { json: { token: token, expires: Date.now() + lifetime } })
    }

    function nameTokenService() {
        server.answer("/sharing/rest/info", { json: { authInfo: { tokenServicesUrl: server.url("/token") } } })
    }

    function init() {
        server.reset()
        nameTokenService()
        server.answer("/token", { json: { error: { message: "Wrong password", details: ["Try again"] } } })
        grant("t1", 3600000)
        server.answer("/sharing/rest/portals/self", { json: { name: "Town" } })
        server.answer("/sharing/rest/community/users/*", { json: { thumbnail: "me.png" } })
        portal = createTemporaryObject(portals, test, { portalUrl: server.url("") })
        settings = Velmora.fileFolder(TestFiles.temporaryFolder()).settingsFile("")
        errors.clear()
    }

    function openDialog() {
        dialog = createTemporaryObject(dialogs, test, { portal: portal, settings: settings })
        dialog.show("Welcome")
        waitFor("Welcome")
    }

    function field(placeholder) {
        return Array.from(waitFor(placeholder).parent.children).find(item => item.placeholderText === placeholder)
    }

    function test_aSignInEndsWithItsPortal() {
        openDialog()
        server.answer("/sharing/rest/info", { delayMs: 60000 })
        type(field("Username"), "ann")
        type(field("Password"), "@abc")
        click("Sign In")
        verify(dialog.busy)
        portal.destroy()
        tryCompare(dialog, "busy", false)
        dialog.close()
    }

    function test_aLowDialogKeepsItsButtons() {
        openDialog()
        dialog.message = "Wrong password\nTry again"
        dialog.height = 320
        const cancel = waitFor("Cancel")
        tryVerify(() => cancel.mapToItem(null, 0, cancel.height).y < 320)
        const password = field("Password")
        password.forceActiveFocus()
        tryVerify(() => password.mapToItem(null, 0, password.height).y < cancel.mapToItem(null, 0, 0).y - 40) // above the message
        dialog.close()
    }

    function test_addsAPortalAndSignsIn() {
        openDialog()
        for (const address of [server.url(""), server.url("/")]) {
            server.answer("*/sharing/rest/portals/self", { json: { name: address.endsWith("/") ? "Spare".padEnd(9000, "!") : "Town" } })
            if (!find("Portals"))
                click("gear.png")
            tryVerify(() => !find("Welcome")) // the page has slid in
            type(waitFor("URL of your Portal for Kartix"), address)
            click("Add Portal")
            waitFor(address)
            tryVerify(() => String(portal.portalUrl) === address)
        }
        mouseClick(waitFor("Town"))
        click("trash_bin.png") // of the middle row: the one below takes its place
        const spare = "Spare".padEnd(200, "!")
        compare([portal.name, settings.value("Portal/name")], [spare, spare])
        compare(JSON.parse(settings.value("Portal/portals")).map(entry => entry.name), ["Kartix Online", spare])
        click("back.png")
        tryVerify(() => !find("Portals"))

        server.answer("//sharing/rest/info", { json: { authInfo: { tokenServicesUrl: server.url("/token") } } })
        type(field("Username"), " ann ")
        type(field("Password"), "wrong")
        click("Sign In")
        tryCompare(dialog, "message", "Wrong password\r\nTry again")
        for (let again = 0; again < 2; ++again) { // also while signed in
            dialog.show("Welcome")
            type(field("Password"), "@abc")
            keyClick(Qt.Key_Return)
            tryCompare(dialog, "visible", false)
            verify(portal.signedIn && !dialog.busy)
            compare(dialog.password, "")
        }
        dialog.show("Welcome")
        type(field("Password"), "@abc")
        keySequence(StandardKey.SelectAll)
        keyClick(Qt.Key_Delete)
        click("Cancel")
        dialog.show("Welcome")
        type(field("Password"), "")
        keySequence(StandardKey.Undo)
        compare(dialog.password, "")
        click("Cancel")
        portal.signOut()
        compare(portal.password, "")

        portal = createTemporaryObject(portals, test)
        openDialog()
        compare([dialog.username, dialog.password, dialog.title], ["ann", "", "Sign in to " + spare])
        click("Cancel")
        verify(!dialog.visible)
    }

    Component { id: declaredPortals; Portal { username: "ann"; password: "@abc"; portalUrl: server.url("") } }

    function test_signsInWithWhatIsDeclared() {
        portal = createTemporaryObject(declaredPortals, test)
        portal.signIn()
        tryCompare(portal, "signedIn", true)
        portal.signIn("ann") // the password is not for anybody else
        compare(errors.count, 1)
    }

    function test_goesOnSigningInOnceTheNetworkIsBack_data() {
        return [{ tag: "same account", errors: 1, signIns: 1 },
                { tag: "wrong password", password: "wrong", errors: 2, signIns: 1 },
                { tag: "signed out", change: () => portal.signOut(), errors: 1, signIns: 0 },
                { tag: "half a password", change: () => { portal.password = "@a" }, errors: 1, signIns: 0 },
                { tag: "dialog", inDialog: true, errors: 1, signIns: 0 }]
    }
    function test_goesOnSigningInOnceTheNetworkIsBack(row) {
        server.setClientPause(700)
        server.answer("/sharing/rest/info", { status: 502 })
        if (row.inDialog) {
            openDialog()
            portal.portalUrl = server.url("")
            type(field("Username"), "ann")
            type(field("Password"), "@abc")
            click("Sign In")
        } else {
            portal.signIn("ann", row.password || "@abc")
            tryVerify(() => server.requestCount("/sharing/rest/info") > 2)
        }
        tryCompare(errors, "count", 1)
        if (row.change)
            row.change()
        nameTokenService()
        if (row.signIns > 0)
            tryVerify(() => portal.signedIn || errors.count === 2, 10000)
        wait(1500)
        compare([errors.count, server.requestCount("/token")], [row.errors, row.signIns])
        server.setClientPause(0)
    }

    function test_theBindingsStayTheApps() {
        const app = createTemporaryObject(apps, test)
        dialog = app.dialog
        compare([dialog.username, dialog.saveUserChecked], ["", true]) // as remembered
        dialog.show("")
        click("Remember me")
        type(field("Password"), "abc")
        dialog.close()
        compare([dialog.saveUserChecked, dialog.password], [false, ""])
        app.portal.signIn("ann", "@abc")
        tryCompare(app.portal, "token", "t1")

        app.account = "bob"
        app.remembers = true
        app.remembers = false
        app.secret = "x"
        app.place = "Depot"
        compare([dialog.username, dialog.saveUserChecked, dialog.password, app.portal.name, app.portal.username, app.portal.token],
                ["bob", false, "x", "Depot", "bob", "x"])
    }

    function test_keepsTheAppsPortal() {
        portal.name = "Depot"
        openDialog()
        compare([String(portal.portalUrl), dialog.title], [server.url(""), "Sign in to Depot"])
        click("gear.png")
        tryVerify(() => !find("Welcome"))
        mouseClick(waitFor("Depot"))
        compare([String(portal.portalUrl), settings.value("Portal/url")], [server.url(""), server.url("")])
    }

    function test_describesTheUser() {
        portal.signIn("a/b?", "@abc")
        tryVerify(() => portal.user && portal.info)
        compare(server.requests("/sharing/rest/community/*")[0].target, "/sharing/rest/community/users/a%2Fb%3F")
        tryVerify(() => String(portal.userThumbnailUrl).startsWith("image://picture/"))
        compare(server.requestCount("*/info/me.png?token=t1"), 1)
    }

    function test_thePicturesNameCannotLeadTheTokenElsewhere() {
        for (const name of ["../../../../../../other-app/me.png", "a\\..\\..\\me.png"]) {
            server.answer("/sharing/rest/community/users/*", { json: { thumbnail: name } })
            portal.signIn("ann", "@abc")
            tryVerify(() => portal.user && portal.user.thumbnail === name)
        }
        wait(100)
        compare(server.requestCount("*me.png*"), 0)
    }

    function test_aSignInCanBeStopped_data() {
        return [{ tag: "Cancel", stop: () => click("Cancel") },
                { tag: "Escape", stop: () => keyClick(Qt.Key_Escape) },
                { tag: "closed", stop: () => dialog.close(), isSilent: true }]
    }
    function test_aSignInCanBeStopped(row) {
        server.answer("/token", { json: { token: "late", expires: Date.now() + 3600000 }, heldUntil: "stopped" })
        openDialog()
        portal.portalUrl = server.url("")
        let rejections = 0
        dialog.rejected.connect(() => ++rejections)
        type(field("Username"), "ann")
        type(field("Password"), "secret")
        click("Sign In")
        tryVerify(() => server.requestCount("/token") === 1)
        row.stop()
        tryCompare(dialog, "visible", false)
        server.release("stopped")
        wait(100)
        compare([portal.signedIn, dialog.busy, errors.count, rejections], [false, false, 0, row.isSilent ? 0 : 1])
    }

    function test_aRefusedSignInLeavesTheLastOne() {
        const account = () => [portal.username, portal.password, portal.token]
        portal.signIn("ann", "@abc")
        tryVerify(() => portal.info)
        portal.signIn("bob", "guess")
        tryCompare(errors, "count", 1)
        compare(account(), ["ann", "@abc", "t1"])
        portal.signOut()
        portal.signIn("bob", "guess")
        tryCompare(errors, "count", 2)
        compare([...account(), portal.info], ["ann", "", "", undefined])
    }

    // A picture is asked for in another thread, whose cookies are its own.
    function test_noServerKnowsTheNextUserForTheLast() {
        const cookie = { "Set-Cookie": "who=ann; Path=/" }
        const challenge = { status: 401, headers: { "WWW-Authenticate": "Basic realm=\"depot\"" } }
        server.answer("/pictures/*", { headers: cookie, body: TestTiles.png("#ff0000") })
        server.answer("/notes", { headers: cookie })
        server.answer("/late", { headers: cookie, heldUntil: "the user has left" })
        server.answer("/account", [challenge, {}, challenge])
        const known = path => {
            const headers = server.requests(path).pop().headers
            return [headers.cookie, headers.authorization].filter(value => value).length > 0
        }
        const start = (path, ...account) => {
            const request = new XMLHttpRequest()
            request.open("GET", server.url(path), true, ...account)
            request.send()
            return request
        }
        const ask = (path, ...account) => {
            const request = start(path, ...account)
            tryVerify(() => request.readyState === XMLHttpRequest.DONE)
            return known(path)
        }
        const show = name => {
            const picture = createTemporaryQmlObject("import QtQuick 2.15; Image {}", test)
            picture.source = server.url("/pictures/" + name)
            tryVerify(() => picture.status !== Image.Loading)
            picture.destroy()
            return known("/pictures/" + name)
        }
        ask("/notes")
        ask("/account", "ann", "secret")
        show("a")
        verify(ask("/notes") && show("b"))

        const late = start("/late")
        tryVerify(() => server.requestCount("/late") === 1)
        portal.signOut()
        server.release("the user has left")
        tryVerify(() => late.readyState === XMLHttpRequest.DONE)
        compare([ask("/account"), ask("/notes"), show("c")], [false, false, false])
    }

    function test_whatIsUnderWayEndsWithTheSignIn_data() {
        return [{ tag: "with a cookie", url: "/known/notes", ends: true },
                { tag: "with the token", url: "/notes?token=t1", ends: true },
                { tag: "a change", url: "/notes", method: "POST", body: { token: "t1" }, ends: true },
                { tag: "another's", url: "/notes?token=other", ends: false }]
    }
    function test_whatIsUnderWayEndsWithTheSignIn(row) {
        const request = createTemporaryQmlObject("import Kartix.Velmora 1.0; NetworkRequest {}", test)
        server.answer("/known/cookie", { headers: { "Set-Cookie": "who=ann; Path=/known" } })
        request.open("GET", server.url("/known/cookie"))
        request.send()
        tryCompare(request, "readyState", NetworkRequest.DONE)
        portal.signIn("ann", "@abc")
        tryVerify(() => portal.signedIn && portal.info && portal.user)
        server.answer("*/notes*", { body: "ann's", heldUntil: "the user has left" })
        request.open(row.method || "GET", server.url(row.url))
        request.send(row.body)
        tryVerify(() => server.requestCount("*/notes*") === 1)
        portal.signOut()
        if (row.ends)
            tryCompare(request, "readyState", NetworkRequest.DONE)
        server.release("the user has left")
        tryCompare(request, "readyState", NetworkRequest.DONE)
        compare([request.responseText, request.errorText.startsWith("The user has signed out")],
                row.ends ? ["", true] : ["ann's", false])
    }

    function test_aTokenForHttpsIsNotSentInTheClear() {
        server.answer("/token?password=@abc", { json: { token: "t1", expires: Date.now() + 3600000, ssl: true } })
        portal.signIn("ann", "@abc")
        tryCompare(portal, "signedIn", true)
        verify(String(portal.restUrl).startsWith("https:"))
    }

    // 0.0.0.0 reaches this machine without being a loopback address.
    function test_aPortalWithoutHttpsIsAskedNothing() {
        portal.portalUrl = "http://0.0.0.0:" + server.port()
        portal.signIn("ann", "@abc")
        tryCompare(errors, "count", 1)
        compare([portal.signedIn, server.requestCount("*")], [false, 0])
        compare(String(Velmora._secured("http://town.example:80/a%2Fb")), "https://town.example/a%2Fb")
    }

    function test_aLongRefusalLeavesTheButtonsTheirPlace() {
        server.answer("/token", { json: { error: { message: "No. ".repeat(1000) } } })
        openDialog()
        portal.portalUrl = server.url("")
        type(field("Username"), "bob")
        type(field("Password"), "guess")
        click("Sign In")
        tryVerify(() => dialog.message)
        const button = waitFor("Cancel")
        wait(50) // the layout follows later
        verify(button.mapToItem(null, 0, button.height).y < dialog.contentItem.height)
    }

    function test_aNameThatIsNotToBeRememberedGoesWithTheDialog() {
        openDialog()
        type(field("Username"), "ann")
        dialog.saveUserChecked = false
        click("Cancel")
        tryCompare(dialog, "visible", false)
        compare(dialog.username, "")
    }

    function test_theDialogOpensAtTheUserName() {
        openDialog()
        tryVerify(() => field("Username").focus && field("Username").activeFocus)
    }

    function test_everyFailureIsAnError() {
        portal.ignoreSslErrors = true
        secure.answer("*", { json: { authInfo: { tokenServicesUrl: server.url("/token") } } })
        server.answer("/page/*", { body: "<html>" })
        for (const address of ["", server.url("/missing"), server.url("/page"), secure.url("")]) {
            errors.clear()
            portal.portalUrl = address
            portal.signIn("ann", "@abc")
            tryCompare(errors, "count", 1)
        }
        compare(server.requestCount("/token"), 0)
    }

    function test_noOtherSiteSaysWhereThePasswordGoes() {
        stranger.answer("*", { json: { authInfo: { tokenServicesUrl: stranger.url("/token") } } })
        server.answer("/sharing/rest/info", { status: 302, headers: { Location: stranger.url("/sharing/rest/info") } })
        portal.signIn("ann", "@abc")
        tryCompare(errors, "count", 1)
        compare(errors.signalArguments[0][0].message, "The request was redirected to where it must not go. This network may want you to sign in first.")
        compare(stranger.requestCount("*"), 0)

        server.answer("/sharing/rest/info", { status: 302, headers: { Location: "/info" } })
        server.answer("/info", { json: { authInfo: { tokenServicesUrl: server.url("/token") } } })
        server.answer("/token?password=@abc", { status: 302, headers: { Location: stranger.url("/token") } })
        portal.signIn("ann", "@abc")
        tryCompare(errors, "count", 2)
        compare(stranger.requestCount("*"), 0)
        grant("t1", 3600000)
        portal.signIn("ann", "@abc")
        tryCompare(portal, "signedIn", true)
    }

    function test_nobodySignsInWithoutAnAccount() {
        for (const account of [["", ""], ["ann", ""], ["", "@abc"]])
            portal.signIn(...account)
        compare([errors.count, server.requestCount("*")], [3, 0])
    }

    function test_aSilentPortalFreesTheDialog() {
        openDialog()
        portal.portalUrl = server.url("")
        findChild(portal, "patience").interval = 500
        type(field("Username"), "ann")
        type(field("Password"), "@abc")
        for (const route of ["/token", "/sharing/rest/info"]) {
            server.answer(route, { heldUntil: "never" })
            portal.tokenServicesUrl = ""
            click("Sign In")
            tryCompare(dialog, "message", "The portal does not answer\r\n")
            verify(!dialog.busy)
        }

        click("gear.png")
        tryVerify(() => !find("Welcome"))
        server.answer("/sharing/rest/portals/self", { heldUntil: "never" })
        findChild(dialog.contentItem, "patience").interval = 100
        type(waitFor("URL of your Portal for Kartix"), server.url(""))
        click("Add Portal")
        waitFor("The portal does not answer")
        verify(waitFor("Add Portal").enabled)
    }

    function test_aTokenStaysWithItsPortal() {
        server.answer("/token", { json: { token: "late" }, heldUntil: "changed" })
        portal.signIn("ann", "@abc")
        tryVerify(() => server.requestCount("/token") === 1)
        portal.portalUrl = secure.url("")
        server.release("changed")
        wait(100)
        compare([portal.signedIn, errors.count, String(portal.restUrl)], [false, 1, secure.url("/sharing/rest")])
    }

    function test_expiry() {
        const others = [-3600000, 40 * 24 * 3600000].map(lifetime => { // a wrong clock, a long life
            const other = createTemporaryObject(portals, test, { portalUrl: server.url("") })
            grant("other", lifetime)
            other.signIn("bob", "@abc")
            tryCompare(other, "signedIn", true)
            return other
        })
        grant("short", 5000)
        portal.expiryMode = portal.expiryModeSignIn
        portal.signIn("ann", "@abc")
        tryCompare(portal, "token", "short")
        grant("renewed", 3600000)
        tryCompare(portal, "token", "renewed")
        verify(others.every(other => other.signedIn))
        portal.expiryMode = portal.expiryModeSignOut
        portal.expires = new Date(Date.now() + 5000)
        tryCompare(portal, "signedIn", false)
    }
}
