import QtQml 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Internal 1.0
import "WebMap.js" as JS

// One download of a web map: its item's description, then its JSON. While the network fails it tries
// again by itself, and reports that once. What the portal refuses while nobody is signed in is asked for
// again after the next sign-in at its address. If one is under way, or waits for the network, the refusal
// is reported only once that has failed. Destroying the download gives it up.
QtObject {
    id: download

    property Portal portal
    readonly property PortalItemInfo itemInfo: description.itemInfo
    readonly property bool isWaitingForNetwork: retry.isWaiting

    // It comes before `itemInfo` has changed.
    signal described(var json)
    signal arrived(var info)
    signal failed(string message, string details)

    function start(itemId) {
        attempt.itemId = itemId
        attempt.isOfStranger = !attempt.isSignedIn()
        attempt.isRefused = false
        attempt.untold = null
        retry.expect()
        description.downloadItemInfo(itemId)
    }

    readonly property QtObject attempt: QtObject {
        property string itemId
        property bool isOfStranger
        property bool isRefused
        property var untold // the failure, until it is known whether a sign-in mends it

        function isSignedIn() {
            return !!download.portal && download.portal.signedIn
        }

        function awaitsNetworkToSignIn() {
            return isOfStranger && !!download.portal && download.portal._internalObject.awaitsNetwork()
        }

        function isUnderWay() {
            return [description, content].some(task => task.requestStatus === Enums.PortalRequestStatusInProgress)
        }

        function hasCompleted(task) {
            if (task.requestStatus === Enums.PortalRequestStatusErrored)
                fail(task.requestError.message || "There was an error!", task.requestError.details,
                     retry.passesByItself(task.requestError))
            return task.requestStatus === Enums.PortalRequestStatusCompleted
        }

        function fail(message, details, passesByItself) {
            isRefused = !passesByItself
            const isNews = (passesByItself || awaitsNetworkToSignIn()) && retry.miss(download.portal ? download.portal.url : "")
            untold = isRefused || isNews ? { message, details } : null
            goOn()
        }

        function goOnIfUntold() {
            if (untold)
                goOn()
        }

        function goOn() {
            const mayLackSignIn = isRefused && isOfStranger && !!download.portal
            if (mayLackSignIn && isSignedIn())
                return download.start(itemId)
            if (mayLackSignIn && awaitsNetworkToSignIn())
                return
            if (isRefused)
                retry.settle()
            if (mayLackSignIn && download.portal._internalObject.isSigningIn())
                return
            const failure = untold
            untold = null
            if (failure)
                download.failed(failure.message, failure.details)
            if (mayLackSignIn)
                download.portal._internalObject.awaitSignIn()
        }
    }

    readonly property Connections signIns: Connections {
        target: download.portal
        function onSignInComplete() { attempt.goOn() }
        function onSignedInChanged() { attempt.goOnIfUntold() } // it may have been given up
    }

    readonly property Connections endsOfSignIns: Connections {
        target: download.portal ? download.portal._internalObject : null
        function onSignInEnded() { attempt.goOnIfUntold() }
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
            const info = Velmora._jsonObject(responseText)
            if (info === null) // it is cut short, or a page
                return attempt.fail(JS.troubleWith(responseText, "The portal's answer is no web map."), "", true)
            retry.settle()
            if (info)
                download.arrived(info)
            else
                download.failed("The web map is too large.", "")
        }
    }
}
