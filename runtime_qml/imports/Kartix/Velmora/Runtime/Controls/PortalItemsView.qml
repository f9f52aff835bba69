import QtQuick 2.15
import QtQuick.Controls 2.15
import QtGraphicalEffects 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Internal 1.0
import "controls.js" as Controls

// A grid of the items that a query finds on a portal. It searches when it has a new query or
// portal, and after each sign-in. A sign-out empties it.
Item {
    id: root

    // What to search for, in the portal's language for queries, such as `type:"Web Map"`. An empty
    // one is searched after a sign-in, by `refresh`, and when it takes the place of another.
    property string query
    // What shows one item. Its `modelData` is the PortalItemInfo.
    property alias delegate: gridView.delegate
    // What marks the current item. It lies below the item.
    property alias highlight: gridView.highlight
    // Whether the `highlight` shows and follows the current item.
    property alias highlightFollowsCurrentItem: gridView.highlightFollowsCurrentItem
    // The GridView with the items.
    property alias gridView: gridView
    // The position of the current item, from 0. A click makes an item the current one.
    property alias currentIndex: gridView.currentIndex
    // How many items to show at most.
    property int searchPageSize: 100
    // Where to search.
    property Portal portal
    // Whether the items are missing because no answer came from the portal. The view asks again by
    // itself.
    readonly property bool waitingForNetwork: retry.isWaiting
    // Whether each item has a button that shows what the portal tells about it.
    property bool infoButtonVisible: true
    // The width and the height of the info buttons, before the display's scale factor.
    property int infoButtonSize: 25
    // The width that a cell should have, about, in pixels.
    property int referenceWidth: 200
    // The space around each item, in pixels.
    property int cellMargin: 10
    // How many cells make a row. It follows from the width.
    property int cells: calcCells(width)
    // In pixels. It follows from the width and the `cells`.
    property int cellWidth: width / cells
    // It is only kept: nothing depends on it.
    property int titleMargin: 45 * Velmora.displayScaleFactor
    // In pixels. The same as the `cellWidth` at first.
    property int cellHeight: cellWidth
    // The size of the titles' letters, in points.
    property real titlePointSize: 12
    // The item at the `currentIndex`. Null while there is none.
    property PortalItemInfo currentItem: search.items[currentIndex] || null

    // An item was clicked, and is the current one.
    signal clicked(PortalItemInfo itemInfo)
    // An item was double-clicked, for example to open it.
    signal doubleClicked(PortalItemInfo itemInfo)

    LayoutMirroring.enabled: Qt.locale().textDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true

    // Searches anew; during a search, as soon as that has ended.
    function refresh() {
        search.isOutdated = search.requestStatus === Enums.PortalRequestStatusInProgress
        if (!portal)
            retry.settle()
        if (search.isOutdated || !portal)
            return
        search.isUnwanted = false
        search.portal = portal
        parameters.query = query
        retry.expect()
        search.searchItems(parameters)
    }

    // How many cells make a row of that width.
    function calcCells(w) {
        const wanted = referenceWidth + cellMargin * Velmora.displayScaleFactor
        let count = Math.max(1, Math.round(w / referenceWidth))
        if (w / count > wanted)
            ++count
        if (count > 1 && w / count < 0.75 * wanted)
            --count
        return count
    }

    width: 600
    height: 500

    // While the view is being made, its portal may not have its address yet.
    onQueryChanged: if (search.isPossible) refresh()
    onPortalChanged: {
        if (!search.isPossible)
            return
        search.forget()
        if (query !== "")
            refresh()
    }
    Component.onCompleted: {
        search.isPossible = true
        if (query !== "")
            refresh()
    }

    Connections {
        target: root.portal
        function onSignInComplete() { root.refresh() }
        function onSignedInChanged() {
            if (!root.portal.signedIn)
                search.forget()
        }
    }

    PortalSearchParameters { id: parameters; start: 1; limit: root.searchPageSize }

    PortalSearchItems {
        id: search

        property bool isPossible: false
        property bool isOutdated: false
        property bool isUnwanted: false // whoever began it has signed out, or it was another portal's
        property var items: [] // keeps the items alive for the cells

        function forget() {
            retry.settle()
            information.close()
            isUnwanted = true
            items = []
        }

        onRequestStatusChanged: {
            if (requestStatus === Enums.PortalRequestStatusInProgress)
                return
            if (isOutdated) {
                Qt.callLater(root.refresh)
            } else if (requestStatus === Enums.PortalRequestStatusCompleted) {
                retry.settle()
                failure.text = ""
                const length = isUnwanted ? 0 : Math.min(results.length, Math.max(0, root.searchPageSize))
                items = Array.from({ length }, (_, i) => results[i]) // a portal may send more than it was asked for
            } else if (requestStatus === Enums.PortalRequestStatusErrored) {
                items = []
                failure.text = requestError.details || requestError.message
                console.warn("The search of the portal failed:", requestError.message, requestError.details)
                const awaitsSignIn = !!root.portal && root.portal._internalObject.awaitsNetwork()
                if (awaitsSignIn || retry.passesByItself(requestError))
                    return retry.miss(root.portal ? root.portal.url : "")
                retry.settle()
                if (root.portal)
                    root.portal._internalObject.awaitSignIn()
            }
        }
    }

    NetworkRetry {
        id: retry
        objectName: "retry"
        onDue: if (search.requestStatus !== Enums.PortalRequestStatusInProgress) root.refresh()
    }

    GridView {
        id: gridView
        anchors.fill: parent
        clip: true
        focus: true
        cellWidth: root.cellWidth
        cellHeight: root.cellHeight
        model: search.items

        highlight: Item {
            x: gridView.currentItem ? gridView.currentItem.x : 0
            y: gridView.currentItem ? gridView.currentItem.y : 0
            width: gridView.cellWidth
            height: gridView.cellHeight
            visible: gridView.highlightFollowsCurrentItem

            Behavior on x { SpringAnimation { spring: 3; damping: 0.2 } }
            Behavior on y { SpringAnimation { spring: 3; damping: 0.2 } }

            RectangularGlow {
                anchors { fill: parent; margins: root.cellMargin }
                glowRadius: root.cellMargin
                cornerRadius: root.cellMargin
                spread: 0.5
                color: "#0079c1"
            }
        }

        delegate: PortalItemCell {
            width: gridView.cellWidth
            height: gridView.cellHeight
            view: root
            itemInfo: modelData
            onClicked: {
                Velmora._assign(gridView, "currentIndex", index)
                root.clicked(itemInfo)
            }
            onDoubleClicked: root.doubleClicked(itemInfo)
            onInfoRequested: information.show(itemInfo)
        }
    }

    Label {
        id: failure
        objectName: "failure"
        anchors.centerIn: parent
        width: parent.width - 2 * root.cellMargin
        visible: gridView.count === 0
        horizontalAlignment: Text.AlignHCenter
        textFormat: Text.PlainText
        wrapMode: Text.Wrap
    }

    BusyIndicator {
        anchors.centerIn: parent
        objectName: "busy"
        // It would keep the screen drawing while there is nothing to wait for.
        running: gridView.count === 0 && failure.text === "" && search.requestStatus === Enums.PortalRequestStatusInProgress
    }

    Dialog {
        id: information

        function show(item) {
            const facts = [[qsTr("Type"), item.json.type], [qsTr("Owner"), item.owner],
                           [qsTr("Created"), item.created.toLocaleString(Qt.locale(), Locale.ShortFormat)],
                           [qsTr("Last Modified"), item.modified.toLocaleString(Qt.locale(), Locale.ShortFormat)]]
            heading.text = Controls.shortened(item.title, Controls.mostLettersOfFact)
            details.text = [Controls.layable(Controls.plainTextOf(item.description)), ""]
                .concat(facts.map(fact => Controls.shortened(fact.join(" : "), Controls.mostLettersOfFact))).join("\n").trim()
            open()
        }

        objectName: "information"
        anchors.centerIn: parent
        width: Math.min(root.width - 20, 400)
        height: Math.min(implicitHeight, root.height - 20)
        modal: true
        standardButtons: Dialog.Ok

        header: Label { id: heading; padding: 12; font.bold: true; textFormat: Text.PlainText; wrapMode: Text.Wrap }

        contentItem: Flickable {
            implicitHeight: details.implicitHeight
            contentHeight: details.implicitHeight
            clip: true

            Label { id: details; width: parent.width; textFormat: Text.PlainText; wrapMode: Text.Wrap }
        }
    }
}
