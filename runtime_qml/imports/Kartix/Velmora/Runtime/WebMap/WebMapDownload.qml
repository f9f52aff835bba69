import QtQml 2.15
import Kartix.Velmora.Runtime 1.0

// One download of a web map: its item's description, then its JSON. Destroying it gives it up.
QtObject {
    id: download

    property Portal portal
    readonly property PortalItemInfo itemInfo: description.itemInfo

    // It comes before `itemInfo` has changed.
    signal described(var json)
    signal arrived(string text)
    signal failed(string message)

    function start(itemId) {
        description.downloadItemInfo(itemId)
    }

    function hasCompleted(task) {
        if (task.requestStatus === Enums.PortalRequestStatusErrored)
            failed(task.requestError.message || "There was an error!")
        return task.requestStatus === Enums.PortalRequestStatusCompleted
    }

    readonly property PortalDownloadItemInfo description: PortalDownloadItemInfo {
        portal: download.portal
        onRequestStatusChanged: {
            if (download.hasCompleted(this)) {
                download.described(itemInfo.json)
                download.content.downloadItemData(itemInfo)
            }
        }
    }

    readonly property PortalDownloadItemData content: PortalDownloadItemData {
        portal: download.portal
        onRequestStatusChanged: if (download.hasCompleted(this)) download.arrived(responseText)
    }
}
