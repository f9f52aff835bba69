import QtQuick 2.4
import Kartix.Velmora 1.0
import Kartix.Velmora.Internal 1.0
import "defaults.js" as Defaults

// A portal and the user's sign-in to it. A sign-in ends with a new `token` or with `error`.
//
// This is the Portal of PortalDialog. What finds and loads items takes that of Kartix.Velmora.Runtime.
Item {
    // The framework knows a portal by its class, which is named after this file.
    id: _portal

    // What people call the portal, for an app to show.
    property string name: "Kartix Online"
    // The portal's address; at first that of the build, if any. Changing it signs out. Unless it is
    // on this machine, a portal is asked by https, whatever the address says.
    property url portalUrl: Defaults.portalUrl
    // The same as `portalUrl`.
    readonly property url url: portalUrl
    // Where tokens come from. The first sign-in learns it from the portal.
    property url tokenServicesUrl
    // The address that users and items are found at. The first sign-in learns it from the portal.
    property url owningSystemUrl: portalUrl
    // The root of the requests for users and items.
    readonly property url restUrl: owningSystemUrl + "/sharing/rest"
    // The account that `token` is for.
    property string username
    // Kept in memory to sign in anew, as with `expiryModeSignIn`. `signOut` forgets it.
    property string password
    // What requests prove the sign-in with; empty while nobody is signed in.
    property string token
    // Whether the portal takes the token by https only.
    property bool ssl: false
    // Whether a portal with a bad certificate is trusted; at first false.
    property bool ignoreSslErrors: false
    // When `token` ends. An app that writes it, as for a token that it has kept, changes when
    // `expiryMode` counts.
    property date expires
    // Whether there is a `token`.
    readonly property bool signedIn: token !== ""
    // What happens five seconds before the token ends: one of the three modes below, at first
    // `expiryModeSignOut`.
    property int expiryMode: expiryModeSignOut
    // For an app's own use; the sign-in dialog stores it with the portal.
    property bool isPortal: false
    // A value for `expiryMode`: `expired` is emitted, and the token stays.
    property int expiryModeSignal: 0
    // A value for `expiryMode`: signs out.
    property int expiryModeSignOut: 1
    // A value for `expiryMode`: signs in anew with the same name and password.
    property int expiryModeSignIn: 2
    // The portal's description of itself, some time after the sign-in; undefined before that, and
    // an empty object if none has come.
    property var info
    // The portal's description of the user, some time after the sign-in; null or undefined before
    // that, and an empty object if none has come.
    property var user
    // The user's picture, for an Image; empty without one. It holds the picture itself, so that the
    // token is in no address.
    property url userThumbnailUrl: user ? internal.thumbnail : ""

    // The token ends in five seconds. Comes only with `expiryModeSignal`.
    signal expired()
    // A sign-in has failed. The object has a `message` and `details`.
    signal error(var error)

    // Asks the portal for a token. A new `token` or `error` follows. `signIn()` takes the object's
    // own `username` and `password`. After an `error` that is only for want of the network, the portal
    // goes on trying by itself until the `token` has come or the account is refused. `signOut`, another
    // `portalUrl`, `username` or `password` end that.
    function signIn(user, pass) {
        internal.endSignIn()
        const hasOwn = user === undefined && pass === undefined
        internal.start({ username: String((hasOwn ? username : user) || ""),
                         password: String((hasOwn ? password : pass) || "") })
    }

    // Forgets `token`, `password`, `user` and `info`. `username` stays. Also ends what servers know
    // the user by, such as cookies, for all that the app asks from QML. What was asked with that and
    // is under way fails.
    function signOut() {
        const former = token
        internal.forgetSignIn()
        Velmora._endSession(former)
    }

    // For the sign-in dialog: ends a sign-in that is under way or waits for the network, without a word.
    function _giveUpSignIn() {
        if (internal.isSigningIn() || internal.lost)
            internal.endSignIn()
    }

    // Does nothing, and returns nothing.
    function authorizedUrl(url) {}

    Component.onCompleted: internal.isComplete = true

    onExpiresChanged: timer.endIn(expires.getTime() - Date.now())

    onPortalUrlChanged: {
        const wasSigningIn = internal.isSigningIn() && !internal.lost
        const wasSignedIn = signedIn
        internal.assign("tokenServicesUrl", "")
        internal.assign("owningSystemUrl", portalUrl)
        if (wasSignedIn)
            signOut()
        else
            internal.forgetSignIn(!internal.isComplete) // a password declared beside the address is for it
        if (wasSigningIn)
            internal.fail(qsTr("The portal was changed"))
    }

    Component {
        id: requestComponent
        NetworkRequest { uploadPrefix: ""; ignoreSslErrors: _portal.ignoreSslErrors }
    }

    Timer {
        id: timer

        property double due

        // A wrong clock must neither end the sign-in at once, nor ask for tokens without pause, nor show
        // one that has ended.
        function schedule() {
            const asked = internal.minutesAsked * 60000
            const lifetime = expires.getTime() - Date.now()
            endIn(lifetime > 0 ? Math.min(lifetime, asked) : asked)
        }

        function endIn(lifetime) {
            if (isNaN(lifetime))
                return stop()
            due = Date.now() + Math.max(lifetime - 5000, 1000)
            proceed()
        }

        function proceed() {
            interval = Math.min(due - Date.now(), 24 * 3600 * 1000) // longer ones overflow
            restart()
        }

        onTriggered: {
            if (due - Date.now() > 1000)
                proceed()
            else if (!signedIn)
                return
            else if (expiryMode === expiryModeSignIn)
                signIn(username, password)
            else if (expiryMode === expiryModeSignOut)
                signOut()
            else
                expired()
        }
    }

    PortalRetry {
        id: retry
        onDue: internal.tryAgain()
    }

    // A request has no time limit of its own.
    Timer {
        id: patience

        objectName: "patience"
        interval: Velmora._patience()
        onTriggered: if (internal.isSigningIn()) internal.giveUp()
    }

    QtObject {
        id: internal

        readonly property int minutesAsked: 120
        property bool isComplete: false
        property string thumbnail
        property var requests: [] // under way
        property var account // to sign in with
        property var lost: null // the sign-in that waits for the network, with what the app had set then

        // For what an app may have bound.
        function assign(property, value) {
            Velmora._assign(_portal, property, value)
        }

        function start(newAccount) {
            account = newAccount
            if (!account.username || !account.password)
                fail(qsTr("Username or password missing"))
            else if (String(tokenServicesUrl))
                generateToken()
            else if (String(portalUrl))
                send("infoRequest", portalUrl + "/sharing/rest/info?f=json", undefined, takeInformation)
            else
                fail(qsTr("No portal address"))
        }

        function tryAgain() {
            if (lost.username === username && lost.password === password)
                start(lost.account)
            else
                endSignIn()
        }

        // A POST when there are parameters. `done` gets the reply, the error text, if any, and whether the
        // network is to blame for that.
        function send(name, url, parameters, done, responseType) {
            const address = Velmora.urlInfo("")
            address.fromString(url) // a text assigned to a URL would have its "%2F" decoded
            const request = requestComponent.createObject(_portal, { objectName: name, responseType: responseType || "json" })
            // Each carries a secret, or asks where one goes.
            request.open(parameters ? "POST" : "GET", Velmora._secured(address.url))
            if (["infoRequest", "generateToken"].includes(name)) // one tells where the password goes, one sends it
                request._stayAtHome()
            requests.push(request)
            request.readyStateChanged.connect(() => {
                if (request.readyState !== NetworkRequest.ReadyStateComplete || !requests.includes(request))
                    return
                requests.splice(requests.indexOf(request), 1)
                request.destroy()
                if (request.errorText)
                    console.log(name + " error", request.errorText)
                const isLost = request.errorCode > 0 && retry.passesByItself(request.status < 400 ? 0 : request.status)
                done(request.response || {}, request.errorText, isLost)
            })
            patience.restart()
            request.send(parameters)
        }

        function isSigningIn() {
            return requests.some(request => ["infoRequest", "generateToken"].includes(request.objectName))
        }

        function giveUp() {
            dropRequests()
            fail(qsTr("The portal does not answer"), true)
        }

        function forgetSignIn(keepsPassword) {
            endSignIn()
            timer.stop()
            if (!keepsPassword)
                assign("password", "")
            assign("token", "")
            _portal.user = null
            _portal.info = undefined
        }

        function dropRequests() {
            requests.splice(0).forEach(request => request.destroy())
        }

        function endSignIn() {
            dropRequests()
            settle()
        }

        function settle() {
            account = lost = null
            retry.settle()
        }

        function fail(message, isLost) {
            if (isLost)
                lost = lost || { account, username, password }
            else
                settle()
            if (!isLost || retry.miss(portalUrl)) // the same trouble is told once
                _portal.error({ message: message, details: "" })
        }

        function userUrl() {
            return restUrl + "/community/users/" + encodeURIComponent(username)
        }

        function isSecure(url) {
            return /^https:/i.test(String(url))
        }

        function takeInformation(reply, errorText, isLost) {
            const service = reply.authInfo && reply.authInfo.tokenServicesUrl
            if (errorText || !/^https?:/i.test(service))
                return fail(errorText || qsTr("The portal names no token service"), isLost)
            const owner = /^https?:/i.test(reply.owningSystemUrl) ? reply.owningSystemUrl : String(portalUrl)
            assign("owningSystemUrl", isSecure(portalUrl) ? owner.replace(/^http:/i, "https:") : owner)
            assign("tokenServicesUrl", service)
            generateToken()
        }

        function generateToken() {
            if (isSecure(portalUrl) && !isSecure(tokenServicesUrl)) {
                assign("tokenServicesUrl", "")
                return fail(qsTr("The portal's token service is not secure"))
            }
            send("generateToken", tokenServicesUrl,
                 Object.assign({ expiration: minutesAsked, referer: String(portalUrl), f: "json" }, account), takeToken)
        }

        function takeUser(description) {
            thumbnail = ""
            user = description
            if (!description.thumbnail)
                return
            const name = String(description.thumbnail)
            if (name.split(/[\/\\]/).some(part => part === ".." || part === ".")) // the token must not go there
                return console.warn("Not the name of a picture:", name)
            const address = userUrl() + "/info/" + encodeURIComponent(name).replace(/%2F/g, "/") +
                            "?token=" + encodeURIComponent(token)
            send("thumbnailRequest", address, undefined, (picture, errorText) => {
                if (!errorText && typeof picture === "string")
                    thumbnail = "image://picture/" + picture
            }, "base64")
        }

        // A label with a very long word would hold up the app.
        function withReadableTexts(error) {
            const start = text => String(text).length > 4000 ? String(text).slice(0, 4000) + "…" : text
            return Object.assign({}, error, { message: start(error.message), details: start(error.details) })
        }

        function takeToken(reply, errorText, isLost) {
            if (reply.error) {
                settle()
                return _portal.error(withReadableTexts(reply.error))
            }
            if (errorText || !reply.token)
                return fail(errorText || qsTr("The portal sent no token"), isLost)
            if (signedIn && account.username !== username)
                Velmora._endSession(token)
            assign("username", account.username)
            assign("password", account.password)
            settle()
            assign("expires", new Date(reply.expires))
            ssl = Boolean(reply.ssl)
            if (ssl && !isSecure(owningSystemUrl))
                assign("owningSystemUrl", String(owningSystemUrl).replace(/^http:/i, "https:"))
            console.log("username", username, "generateToken:", "expires", expires)
            timer.schedule()
            const parameters = { f: "pjson", token: reply.token }
            send("selfRequest", restUrl + "/portals/self", parameters, description => info = description)
            send("userRequest", userUrl(), parameters, takeUser)
            if (token === reply.token) // the same again is a sign-in all the same
                tokenChanged()
            assign("token", reply.token)
        }
    }
}
