import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Internal 1.0
import "WebMap.js" as JS

// One download of a web map: its item's description, then its JSON. While the network fails it tries
// again by itself, and reports that once. What the portal refuses while nobody is signed in is asked for
// again after the next sign-in at its address. Destroying it gives it up.
QtObject {
    id: download

    property Portal portal
    readonly property PortalItemInfo itemInfo: description.itemInfo
    readonly property bool isWaitingForNetwork: retry.isWaiting

    // It comes before `itemInfo` has changed.
    signal described(var json)
    signal arrived(string text)
    signal failed(string message)

    function start(itemId) {
        attempt.itemId = itemId
        attempt.isOfStranger = !attempt.isSignedIn()
        attempt.isRefused = false
        retry.expect()
        description.downloadItemInfo(itemId)
    }

    readonly property QtObject attempt: QtObject {
        property string itemId
        property bool isOfStranger
        property bool isRefused

        function isSignedIn() {
            return !!download.portal && download.portal.signedIn
        }

        function isUnderWay() {
            return [description, content].some(task => task.requestStatus === Enums.PortalRequestStatusInProgress)
        }

        function hasCompleted(task) {
            if (task.requestStatus === Enums.PortalRequestStatusErrored)
                fail(task.requestError.message || "There was an error!", retry.passesByItself(task.requestError))
            return task.requestStatus === Enums.PortalRequestStatusCompleted
        }

        function isObject(text) {
            try {
                return /^\s*\{/.test(text) && !!JSON.parse(text)
            } catch (error) {
                return false
            }
        }

        function fail(message, passesByItself) {
            isRefused = !passesByItself && !(isOfStranger && isSignedIn()) // or somebody has just signed in
            if (isRefused)
                retry.settle()
            if (isRefused || retry.miss(download.portal ? download.portal.url : ""))
                download.failed(message)
            goOnAsUser()
        }

        function goOnAsUser() {
            if (!isRefused || !isOfStranger)
                return
            if (isSignedIn())
                download.start(itemId)
            else
                download.portal._internalObject.awaitSignIn()
        }
    }

    readonly property Connections signIns: Connections {
        target: download.portal
        function onSignInComplete() { attempt.goOnAsUser() }
    }

    readonly property QtObject retry: NetworkRetry {
        onDue: if (!attempt.isUnderWay()) download.start(attempt.itemId)
    }

    readonly property PortalDownloadItemInfo description: PortalDownloadItemInfo {
        portal: download.portal
        onRequestStatusChanged: {
            if (attempt.hasCompleted(this)) {
                retry.expect()
                download.described(itemInfo.json)
                download.content.downloadItemData(itemInfo)
            }
        }
    }

    readonly property PortalDownloadItemData content: PortalDownloadItemData {
        portal: download.portal
        onRequestStatusChanged: {
            if (!attempt.hasCompleted(this))
                return
            if (!attempt.isObject(responseText)) // it is cut short, or a page
                return attempt.fail(JS.troubleWith(responseText, "The portal's answer is no web map."), true)
            retry.settle()
            download.arrived(responseText)
        }
    }
}
