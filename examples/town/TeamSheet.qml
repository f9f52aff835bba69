import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0

// Downloads the team's observations, and later syncs them.
Sheet {
    id: sheet

    property Map map
    property Team team
    property ObservationSheet form
    readonly property bool hasCopy: team.serviceUrl !== ""

    signal chosen(string featureId)
    signal adopted(string draftKey)

    function transfer() {
        if (team.isBusy || !transferButton.enabled)
            return
        if (sheet.team.wantsSignIn)
            sheet.team.signIn(user.text, password.text)
        password.forget()
        if (hasCopy)
            team.sync()
        else
            team.download(address.text.trim().replace(/^(?!https?:\/\/)/i, "https://"), map.fullExtent)
    }

    title: qsTr("Team")
    field: sheet.team.wantsSignIn ? user : hasCopy ? null : address
    onVisibleChanged: {
        password.forget() // or whoever opens the sheet next could sign in with it
        if (visible)
            form.findOrphans()
    }
    warning: !leaver.isAsking ? ""
        : (sheet.team.hasEdits ? qsTr("Leave the team? The edits that have not been sent will be lost.")
                               : qsTr("Leave the team? Its observations will go from this device.")) +
          (form.hasTeamDraft() ? " " + qsTr("Changes that you have begun stay, with their notes, until you discard them.") : "")

    Note {
        text: !sheet.hasCopy ? qsTr("To share observations with colleagues, ask your office for the address of the team's feature service.") + "\n" +
                                qsTr("Your own stay on this device until you open one and tap “Give to the team”.")
            : sheet.team.hasEdits ? qsTr("Some of your edits have not been sent yet.")
            : qsTr("There is nothing to send.")
    }
    Note {
        visible: sheet.hasCopy && sheet.team.hasEdits
        text: qsTr("If two people change the same observation, the one who syncs last wins.")
    }
    Note { objectName: "service"; text: sheet.team.address; opacity: 0.6 }

    TextField {
        id: address
        objectName: "address"
        Layout.fillWidth: true
        visible: !sheet.hasCopy
        placeholderText: "https://…/FeatureServer"
        text: sheet.team.settings.value("service", "")
        inputMethodHints: Qt.ImhUrlCharactersOnly
        selectByMouse: true
        onTextEdited: sheet.team.wantsSignIn = false
        onAccepted: sheet.transfer()
    }

    ProgressBar { Layout.fillWidth: true; visible: sheet.team.isBusy; indeterminate: visible }
    Note { objectName: "outcome"; text: sheet.team.outcome }

    // Whoever takes over the device would otherwise send edits as the one before.
    RowLayout {
        visible: sheet.hasCopy && sheet.team.userName !== "" && !sheet.team.wantsSignIn

        Note { objectName: "signedInAs"; text: qsTr("Signed in as %1").arg(sheet.team.userName) }
        TextButton {
            objectName: "signOut"
            enabled: !sheet.team.isBusy
            text: qsTr("Sign out")
            onClicked: {
                user.clear()
                sheet.team.signIn("", "")
            }
        }
    }

    TextField {
        id: user
        objectName: "user"
        Layout.fillWidth: true
        visible: sheet.team.wantsSignIn
        placeholderText: qsTr("User")
        onVisibleChanged: if (visible && sheet.app.hasKeyboard && sheet.focused) forceActiveFocus()
        inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText
        selectByMouse: true
        onAccepted: password.forceActiveFocus()
    }
    TextField {
        id: password

        // Undo brings back what was cleared or erased, but nothing from before a new text.
        function forget() {
            text = " "
            text = ""
        }

        objectName: "password"
        Layout.fillWidth: true
        visible: sheet.team.wantsSignIn
        placeholderText: qsTr("Password")
        echoMode: TextInput.Password
        onAccepted: sheet.transfer()
    }

    Repeater {
        model: sheet.form.orphans

        ColumnLayout {
            Note {
                text: sheet.hasCopy ? qsTr("A colleague has deleted an observation, but your change of it is kept:")
                                    : qsTr("The team's observations are not here, but your change of one is kept:")
            }
            Note { objectName: "orphan"; text: modelData.note }
            TextButton { objectName: "adopt"; text: qsTr("Show"); onClicked: sheet.adopted(modelData.key) }
        }
    }

    Repeater {
        model: sheet.team.refusals

        ColumnLayout {
            Note { objectName: "refusal"; text: modelData.text }
            RowLayout {
                SureButton {
                    id: discarder

                    readonly property bool isOnlyHere: sheet.team.existsOnlyHere(modelData.error)

                    name: "discard"
                    visible: sheet.team.canDiscard(modelData)
                    text: isOnlyHere ? qsTr("Discard") : qsTr("Undo")
                    sureText: isOnlyHere ? qsTr("Discard for good") : qsTr("Undo for good")
                    keepText: qsTr("Cancel")
                    onConfirmed: sheet.team.discard(modelData)
                }
                TextButton {
                    objectName: "sendAgain"
                    visible: !discarder.isAsking && modelData.error.isAttachment && sheet.team.existsOnlyHere(modelData.error)
                    enabled: !sheet.team.isBusy
                    text: qsTr("Send again")
                    onClicked: sheet.team.sendAgain(modelData)
                }
                TextButton {
                    objectName: "showRefused"
                    visible: !discarder.isAsking && modelData.isHere && modelData.table === sheet.team.table
                    text: qsTr("Show")
                    onClicked: sheet.chosen(modelData.error.objectId)
                }
            }
        }
    }

    Note {
        visible: !sheet.team.canUndo && sheet.team.refusals.some(refusal => !sheet.team.canDiscard(refusal))
        text: qsTr("Before changes and deletions can be undone, what is new must be sent or discarded.")
    }
    SureButton {
        name: "discardAll"
        visible: sheet.team.refusals.length > 1 && sheet.team.canUndo
        text: qsTr("Undo all")
        sureText: qsTr("Undo for good")
        keepText: qsTr("Cancel")
        onConfirmed: sheet.team.discardAll()
    }

    buttons: [
        SureButton {
            id: leaver
            name: "leave"
            visible: sheet.hasCopy
            enabled: !sheet.team.isBusy
            text: qsTr("Leave …")
            sureText: qsTr("Leave")
            keepText: qsTr("Stay")
            onConfirmed: {
                address.text = sheet.team.address
                user.clear()
                sheet.team.leave()
            }
        },
        Item { Layout.fillWidth: true },
        TextButton {
            id: transferButton
            objectName: "transfer"
            visible: !leaver.isAsking
            enabled: sheet.team.isBusy || (sheet.hasCopy || address.text !== "") && (!sheet.team.wantsSignIn || user.text !== "")
            highlighted: !sheet.team.isBusy
            text: sheet.team.isBusy ? qsTr("Cancel") : sheet.team.wantsSignIn ? qsTr("Sign in") : sheet.hasCopy ? qsTr("Sync") : qsTr("Download")
            onClicked: sheet.team.isBusy ? sheet.team.cancel() : sheet.transfer()
        }
    ]
}
