import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0

// Downloads the team's observations, and later syncs them.
Sheet {
    id: sheet

    property Map map
    property Team team
    readonly property bool hasCopy: team.serviceUrl !== ""

    signal chosen(string featureId)

    title: qsTr("Team")

    Note {
        text: !sheet.hasCopy ? qsTr("Take the town's part of a feature service with you. Your own observations stay on this device.")
            : sheet.team.hasEdits ? qsTr("Some of your edits have not been sent yet.")
            : qsTr("All your edits have been sent.")
    }
    Note { text: sheet.team.serviceUrl; opacity: 0.6 }

    TextField {
        id: address
        objectName: "address"
        Layout.fillWidth: true
        visible: !sheet.hasCopy
        placeholderText: "https://…/FeatureServer"
        inputMethodHints: Qt.ImhUrlCharactersOnly
        selectByMouse: true
    }

    ProgressBar { Layout.fillWidth: true; visible: sheet.team.isBusy; indeterminate: visible }
    Note { objectName: "outcome"; text: sheet.team.outcome }

    Repeater {
        model: sheet.team.refusals

        ColumnLayout {
            Note { objectName: "refusal"; text: modelData.text }
            RowLayout {
                TextButton {
                    objectName: "showRefused"
                    visible: modelData.table === sheet.team.table
                    text: qsTr("Show")
                    onClicked: sheet.chosen(modelData.error.objectId)
                }
                TextButton {
                    objectName: "discard"
                    visible: modelData.error.editOperation === Enums.EditOperationAdd
                    text: qsTr("Discard")
                    onClicked: sheet.team.discard(modelData)
                }
            }
        }
    }

    TextButton {
        objectName: "transfer"
        Layout.alignment: Qt.AlignRight
        enabled: !sheet.team.isBusy && (sheet.hasCopy || address.text !== "")
        highlighted: true
        text: sheet.hasCopy ? qsTr("Sync") : qsTr("Download")
        onClicked: sheet.hasCopy ? sheet.team.sync() : sheet.team.download(address.text.trim(), sheet.map.fullExtent)
    }
}
