import QtQuick 2.15
import QtQuick.Controls 2.15
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// A button that shows or hides one's position on a map. Held down, it offers a menu of the modes.
ButtonColumn {
    id: column

    MapPosition { id: position; map: column.map }

    MapButton {
        objectName: "position"
        checked: position.active
        picture: position.icon
        pictureColor: position.active ? "transparent" : column.color
        pictureScale: 1
        hint: checked ? qsTr("Hide Position") : qsTr("Show Position")

        onClicked: if (position.source) position.setActive(!position.active)
        onPressAndHold: menu.open()
        Keys.onDownPressed: menu.open()

        // Without the devices, it would take each finger from the button.
        TapHandler { acceptedDevices: PointerDevice.Mouse; acceptedButtons: Qt.RightButton; onTapped: menu.open() }

        Menu {
            id: menu
            objectName: "modes"
            y: parent.height

            Repeater {
                // The first entry hides the position, and the others stand for the modes.
                model: [qsTr("Off"), qsTr("On"), qsTr("Autopan"), qsTr("Navigation"), qsTr("Compass")]
                    .slice(0, position.hasCompass ? 5 : 4)

                MenuItem {
                    readonly property int mode: index - 1
                    readonly property bool isCurrent:
                        !!position.source && mode === (position.active ? position.mode : -1)

                    text: modelData
                    icon { source: Controls.modeIcons[mode] || Controls.offIcon; color: "transparent" }
                    enabled: !!position.source
                    checkable: true
                    checked: isCurrent
                    onTriggered: {
                        if (mode < 0)
                            position.setActive(false)
                        else
                            position.show(mode)
                        checked = Qt.binding(() => isCurrent) // the click has toggled it
                    }
                }
            }
        }
    }
}
