import QtQuick 2.3
import QtQuick.Controls 1.2
import QtQuick.Layouts 1.1
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0

// The portal dialog's second page, where the user chooses, adds and removes portals.
Rectangle {
    id: page

    property QtObject dialog
    property ListModel portals
    readonly property real iconSize: 20 * Velmora.displayScaleFactor

    signal back()

    function choose(index) {
        portalsListView.currentIndex = index
        dialog.selectPortal(index)
    }

    function remove(index) {
        portals.remove(index)
        dialog.writePortals()
        choose(Math.min(index, portals.count - 1))
    }

    // `reply` is the portal's description of itself.
    function add(address, reply) {
        if (reply.error || Object.keys(reply).length === 0) {
            addPortalError.text = String(reply.error && reply.error.message || qsTr("This is not the address of a portal")).slice(0, 4000)
            return
        }
        if (reply.isPortal && !reply.supportsSceneServices) {
            addPortalError.text = qsTr("Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store")
            return
        }
        // A name without end would hold up the dialog each time it opens.
        const name = String(reply.name || (reply.portalName ? reply.portalName + " (" + address + ")" : address)).slice(0, 200)
        portals.append({ name, url: address, ignoreSslErrors: sslCheckBox.checked, isPortal: Boolean(reply.isPortal) })
        dialog.writePortals()
        choose(portals.count - 1)
        portalUrlField.text = ""
        sslCheckBox.checked = false
    }

    color: "white"

    // A request has no time limit of its own.
    Timer {
        id: patience

        property bool isOver

        objectName: "patience"
        interval: Velmora._patience()
        running: portalInfoRequest.isBusy
        onTriggered: {
            isOver = true
            portalInfoRequest.abort()
        }
    }

    NetworkRequest {
        id: portalInfoRequest

        property string portalUrl
        readonly property bool isBusy: readyState === NetworkRequest.ReadyStateSending
                                       || readyState === NetworkRequest.ReadyStateProcessing

        function sendRequest(address) {
            addPortalError.text = ""
            patience.isOver = false
            portalUrl = address
            url = address + "/sharing/rest/portals/self"
            send({ f: "pjson" })
        }

        method: "POST"
        responseType: "json"
        ignoreSslErrors: sslCheckBox.checked

        onErrorTextChanged: addPortalError.text = patience.isOver ? qsTr("The portal does not answer") : errorText
        onReadyStateChanged: {
            if (readyState !== NetworkRequest.ReadyStateComplete || status !== 200 || errorCode !== 0)
                return
            infoRequest.url = portalUrl + "/sharing/rest/info?f=json"
            infoRequest.send()
            console.log("self", JSON.stringify(response, undefined, 2))
            page.add(portalUrl, response)
        }
    }

    // Only for the log.
    NetworkRequest {
        id: infoRequest
        responseType: "json"
        onErrorTextChanged: if (errorText) console.log("infoRequest error", errorText)
        onReadyStateChanged: {
            if (readyState === NetworkRequest.ReadyStateComplete)
                console.log("info:", JSON.stringify(response, undefined, 2))
        }
    }

    Rectangle {
        id: portalsBanner
        width: parent.width
        height: portalsBannerRow.height + 20
        color: dialog.bannerColor

        RowLayout {
            id: portalsBannerRow
            anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }

            ImageButton {
                Layout.preferredWidth: iconSize
                Layout.preferredHeight: iconSize
                source: "images/back.png"
                onClicked: page.back()
            }

            PortalText {
                text: qsTr("Portals")
                horizontalAlignment: Text.AlignHCenter
                color: dialog.bannerTextColor
                font { pointSize: 22; bold: true }
            }
        }
    }

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; top: portalsBanner.bottom; bottom: parent.bottom; margins: 10 }

        PortalText { text: qsTr("Select your active Kartix Portal"); color: "#4c4c4c" }

        Rectangle { Layout.fillWidth: true; height: 1; color: dialog.bannerColor }

        ListView {
            id: portalsListView
            Layout.fillWidth: true
            Layout.fillHeight: true
            model: portals
            currentIndex: -1
            spacing: 5
            clip: true
            highlightFollowsCurrentItem: false

            Component.onCompleted: currentIndex = dialog.findCurrent()

            highlight: Rectangle {
                readonly property Item row: portalsListView.currentItem

                y: row ? row.y : 0
                width: portalsListView.width
                height: row ? row.height : 0
                color: "darkgrey"
                radius: 2

                Behavior on y { SpringAnimation { spring: 3; damping: 0.2 } }
            }

            delegate: MouseArea {
                id: row
                width: portalsListView.width
                height: portalRow.height
                onClicked: page.choose(index)
                onDoubleClicked: {
                    page.choose(index)
                    page.back()
                }
                onPressAndHold: Qt.openUrlExternally(model.url)

                RowLayout {
                    id: portalRow
                    width: parent.width

                    ColumnLayout {
                        spacing: 0

                        PortalText { text: model.name; font.bold: row.ListView.isCurrentItem }

                        RowLayout {
                            visible: index > 0

                            Image {
                                Layout.preferredWidth: 15 * Velmora.displayScaleFactor
                                Layout.preferredHeight: 15 * Velmora.displayScaleFactor
                                source: "images/security_unlock.png"
                                mipmap: true
                                visible: model.ignoreSslErrors
                            }

                            PortalText { text: model.url; color: "#4c4c4c"; font { pointSize: 12; italic: true } }
                        }
                    }

                    ImageButton {
                        Layout.preferredWidth: iconSize
                        Layout.preferredHeight: iconSize
                        source: "images/trash_bin.png"
                        visible: row.ListView.isCurrentItem && index > 0
                        onClicked: page.remove(index)
                    }
                }
            }
        }

        Rectangle { Layout.fillWidth: true; height: 1; color: dialog.bannerColor }

        RowLayout {
            ColumnLayout {
                spacing: 5

                TextField {
                    id: portalUrlField
                    Layout.fillWidth: true
                    placeholderText: qsTr("URL of your Portal for Kartix")
                    textColor: "black"
                    enabled: !portalInfoRequest.isBusy
                }

                PortalCheckBox { id: sslCheckBox; text: qsTr("Ignore SSL Errors") }
            }

            Button {
                text: qsTr("Add Portal")
                enabled: /^http/i.test(portalUrlField.text) && !portalInfoRequest.isBusy
                onClicked: portalInfoRequest.sendRequest(portalUrlField.text)
            }
        }

        PortalMessage { id: addPortalError; visible: text !== "" }
    }

    BusyIndicator {
        anchors.centerIn: parent
        running: portalInfoRequest.isBusy
        visible: running
    }
}
