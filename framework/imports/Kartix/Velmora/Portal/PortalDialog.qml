import QtQuick 2.3
import QtQuick.Controls 1.2
import QtQuick.Window 2.0
import QtQuick.Dialogs 1.2
import QtQuick.Layouts 1.1
import QtGraphicalEffects 1.0
import QtQml 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0
import "defaults.js" as Defaults

// Asks for a user name and a password, and closes, without `accepted`, once `portal` is signed in.
// Closing it before ends the sign-in.
//
// With `settings` it remembers the user name, the list of portals and the chosen one, which at
// creation replaces whatever the app had put into `portal`. It never stores the password, and
// forgets it once the dialog closes or the portal signs out. So it does with the user name that was
// entered, if that isn't to be remembered.
//
// `usernameLabel`, `passwordLabel`, `saveUserLabel`, `acceptLabel` and `rejectLabel` are the texts
// of the dialog's fields and buttons; `bannerImage`, `bannerColor` and `bannerTextColor` are the
// look of its head.
Dialog {
    id: portalSignInDialog

    // The Portal to sign in to. The dialog needs one.
    property Portal portal
    property alias usernameLabel: usernameText.text
    // What the user has entered, or `settings` remembers.
    property alias username: usernameField.text
    property alias passwordLabel: passwordText.text
    // What the user has entered.
    property alias password: passwordField.text
    // Whether a sign-in is under way.
    property bool busy: false
    // Why the last sign-in failed, in red below the fields.
    property string message
    property alias saveUserLabel: saveUserCheckBox.text
    // Whether the user name is remembered once the sign-in succeeds.
    property alias saveUserChecked: saveUserCheckBox.checked
    // Whether users can choose that; at first only with `settings`.
    property alias saveUserVisible: saveUserCheckBox.visible
    property alias acceptLabel: acceptButton.text
    property alias rejectLabel: rejectButton.text
    property alias bannerImage: image.source
    property alias bannerColor: banner.color
    property alias bannerTextColor: titleText.color
    // Where to remember things; null to remember nothing.
    property Settings settings: null
    // What the keys in `settings` begin with.
    property string settingsGroup: "Portal"
    // The portal's name in the title; at first its own.
    property string portalName: portal ? portal.name : ""
    // A text above the fields, such as why to sign in.
    property string prompt

    // Opens the dialog with this text as its `prompt`.
    function show(promptText) {
        Velmora._assign(portalSignInDialog, "prompt", promptText || "")
        open()
    }

    // Takes over the user name and the portal that `settings` remembers. Done at creation. False
    // without `settings`.
    function readSettings() {
        if (!settings)
            return false
        Velmora._assign(saveUserCheckBox, "checked", settings.boolValue(settingsGroup + "/saveUsername", true))
        Velmora._assign(usernameField, "text", settings.value(settingsGroup + "/username", ""))
        if (portal && !settings.value(settingsGroup + "/url", ""))
            internal.use(internal.builtIn)
        else if (portal)
            internal.use({ url: settings.value(settingsGroup + "/url", ""),
                           name: settings.value(settingsGroup + "/name", internal.builtIn.name),
                           ignoreSslErrors: settings.boolValue(settingsGroup + "/ignoreSslErrors"),
                           isPortal: settings.boolValue(settingsGroup + "/isPortal") })
        return true
    }

    // Remembers the name of the user who is signed in. False without `settings`.
    function writeUserSettings() {
        return internal.store({ username: portal.username })
    }

    // Forgets the remembered user name. False without `settings`.
    function clearUserSettings() {
        return internal.store({ username: null })
    }

    // Remembers the present portal. False without `settings`.
    function writePortalSettings() {
        return internal.store({ url: String(portal.portalUrl), name: portal.name,
                                ignoreSslErrors: portal.ignoreSslErrors, isPortal: portal.isPortal })
    }

    // Fills the list of portals to choose from with what `settings` remembers.
    function readPortals() {
        let stored = null
        try {
            stored = settings && JSON.parse(settings.value(settingsGroup + "/portals", "null"))
        } catch (error) {
            console.warn("The stored list of portals is unreadable:", error.message)
        }
        portalsModel.clear()
        portalsModel.append(Array.isArray(stored) ? stored.filter(Boolean).map(internal.plainEntry) : internal.builtIn)
        if (portalsModel.count > 0 && !portalsModel.get(0).url)
            portalsModel.set(0, internal.builtIn)
    }

    // Remembers the list of portals.
    function writePortals() {
        internal.store({ portals: JSON.stringify(internal.entries()) })
    }

    // The row of `portal` in the list of portals, or -1.
    function findCurrent() {
        return internal.entries().findIndex(entry => String(Velmora.resolvedUrl(entry.url)) === String(portal.portalUrl))
    }

    // Takes the portal in this row of the list, and remembers it.
    function selectPortal(index) {
        internal.use(portalsModel.get(index))
        writePortalSettings()
    }

    title: (busy ? qsTr("Signing in to %1") : qsTr("Sign in to %1")).arg(portalName)

    onPortalChanged: busy = false // nothing will tell how the former one's sign-in ends

    // The page that a StackView shows does not get the focus by itself.
    onVisibleChanged: {
        if (visible) {
            internal.formerName = username
            return usernameField.forceActiveFocus()
        }
        passwordField.forget()
        if (!saveUserChecked && username !== internal.formerName)
            Velmora._assign(usernameField, "text", internal.formerName)
        if (busy) { // or whoever holds the device by then is signed in as this user
            portal._giveUpSignIn()
            busy = false
        }
    }

    Component.onCompleted: {
        if (!internal.builtIn.url && portal)
            internal.builtIn = internal.plainEntry({ url: portal.portalUrl, name: portal.name,
                ignoreSslErrors: portal.ignoreSslErrors, isPortal: portal.isPortal })
        readSettings()
        readPortals()
    }

    contentItem: Rectangle {
        implicitWidth: Math.min(400 * Velmora.displayScaleFactor, 0.95 * Screen.desktopAvailableWidth)
        implicitHeight: Math.min(400 * Velmora.displayScaleFactor, 0.95 * Screen.desktopAvailableHeight)
        color: "white"
        LayoutMirroring.enabled: Qt.locale().textDirection === Qt.RightToLeft
        LayoutMirroring.childrenInherit: true
        Keys.onEscapePressed: internal.cancel()

        ListModel { id: portalsModel }

        QtObject {
            id: internal

            // The list's first entry. Where the build names no portal, it is the app's own.
            property var builtIn: plainEntry({ url: Defaults.portalUrl, name: "Kartix Online" })

            // In the field before it was shown.
            property string formerName

            function plainEntry(entry) {
                return { ignoreSslErrors: entry.ignoreSslErrors === true, isPortal: entry.isPortal === true,
                         name: String(entry.name || ""), url: String(entry.url || "") }
            }

            function cancel() {
                portalSignInDialog.close()
                portalSignInDialog.rejected()
            }

            function entries() {
                return Array.from({ length: portalsModel.count }, (_, row) => plainEntry(portalsModel.get(row)))
            }

            function use(entry) {
                Velmora._assign(portal, "portalUrl", entry.url)
                for (const key of ["name", "ignoreSslErrors", "isPortal"])
                    Velmora._assign(portal, key, entry[key])
            }

            // Null removes a key. False without settings.
            function store(values) {
                if (!settings)
                    return false
                for (const key in values)
                    settings.setValue(settingsGroup + "/" + key, values[key])
                return true
            }
        }

        Connections {
            target: portal

            // Not signedIn, which stays as it is when a user signs in anew.
            function onTokenChanged() {
                busy = false
                passwordField.forget()
                if (!portal.token)
                    return
                saveUserChecked ? writeUserSettings() : clearUserSettings()
                internal.formerName = ""
                internal.store({ saveUsername: saveUserChecked })
                portalSignInDialog.close()
            }

            function onError(error) {
                if (busy) // whoever is at the dialog tries again, or somebody else does
                    portal._giveUpSignIn()
                busy = false
                message = (error.message || "") + "\r\n" + (error.details || "")
            }
        }

        Component {
            id: signInOptions
            PortalsPage { dialog: portalSignInDialog; portals: portalsModel; onBack: stackView.pop() }
        }

        StackView {
            id: stackView
            anchors.fill: parent
            focus: true

            initialItem: Rectangle {
                Rectangle {
                    id: banner
                    width: parent.width
                    height: bannerRow.height + 20
                    color: "#0079C1"

                    RowLayout {
                        id: bannerRow
                        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 10 }
                        spacing: 10

                        Image {
                            id: image
                            Layout.fillHeight: true
                            fillMode: Image.PreserveAspectCrop
                            visible: String(source) !== ""
                        }

                        PortalText {
                            id: titleText
                            text: portalSignInDialog.title
                            color: "white"
                            font { pointSize: 22; bold: true }
                            maximumLineCount: 3 // portals name themselves
                        }

                        Column {
                            Layout.preferredWidth: 20 * Velmora.displayScaleFactor
                            spacing: 5

                            Image {
                                width: 20 * Velmora.displayScaleFactor
                                height: width
                                source: "images/security_unlock.png"
                                mipmap: true
                                visible: portal !== null && portal.ignoreSslErrors
                            }

                            ImageButton {
                                id: configButton
                                width: 20 * Velmora.displayScaleFactor
                                height: width
                                source: "images/gear.png"
                                enabled: !busy && portal !== null
                                onClicked: stackView.push(signInOptions)

                                ColorOverlay { anchors.fill: parent; source: configButton.image; color: bannerTextColor }
                            }
                        }
                    }
                }

                FocusScope {
                    anchors { left: parent.left; right: parent.right; top: banner.bottom; bottom: parent.bottom; margins: 20 }
                    focus: true

                    ColumnLayout {
                        anchors.fill: parent
                        spacing: 5

                        PortalScroller {
                            id: fields
                            Layout.fillWidth: true
                            Layout.fillHeight: true
                            Layout.preferredHeight: contentHeight
                            contentHeight: column.height

                            ColumnLayout {
                                id: column
                                width: fields.width
                                spacing: 5

                                PortalText {
                                    text: prompt
                                    horizontalAlignment: Text.AlignHCenter
                                    font { pointSize: 16; bold: true }
                                    visible: prompt !== ""
                                }

                                PortalText { id: usernameText; text: qsTr("Username") }

                                PortalField {
                                    id: usernameField
                                    placeholderText: usernameLabel
                                    onActiveFocusChanged: if (activeFocus) fields.show(this)
                                    focus: true
                                    onAccepted: acceptButton.tryClick()
                                }

                                PortalText { id: passwordText; text: qsTr("Password") }

                                PortalField {
                                    id: passwordField

                                    // Undo brings back what was erased, but nothing from before a new text.
                                    function forget() {
                                        Velmora._assign(passwordField, "text", " ")
                                        Velmora._assign(passwordField, "text", "")
                                    }

                                    placeholderText: passwordLabel
                                    onActiveFocusChanged: if (activeFocus) fields.show(this)
                                    echoMode: TextInput.Password
                                    onAccepted: acceptButton.tryClick()
                                }

                                PortalCheckBox { id: saveUserCheckBox; text: qsTr("Remember me"); visible: settings !== null }
                            }
                        }

                        // A carriage return would push an Arabic line over the edge.
                        PortalMessage { bold: true; text: message.trim().replace(/\r/g, "") }

                        RowLayout {
                            PortalButton {
                                id: acceptButton

                                function tryClick() {
                                    if (!enabled)
                                        return
                                    busy = true
                                    message = ""
                                    portal.signIn(username.trim(), password.trim())
                                }

                                text: busy ? qsTr("Signing In") : qsTr("Sign In")
                                isDefault: true
                                enabled: !busy && portal !== null && username.trim() !== "" && password.trim() !== ""
                                onClicked: tryClick()
                            }

                            Item { Layout.fillWidth: true }

                            PortalButton {
                                id: rejectButton
                                text: qsTr("Cancel")
                                onClicked: internal.cancel()
                            }
                        }
                    }
                }
            }
        }

        BusyIndicator { anchors.centerIn: parent; running: busy; visible: busy }
    }
}
