import QtQuick 2.15

// A rounded button; blue if it is highlighted, tinted if it is checked.
BaseButton {
    id: button

    implicitHeight: 40
    horizontalPadding: 16
    opacity: enabled ? 1 : 0.5
    icon.color: "#1a73e8"
    palette { buttonText: "#1a73e8"; brightText: highlighted ? "white" : "#0b4fb0" }

    background: Rectangle {
        radius: height / 2
        color: button.highlighted ? "#1a73e8" : button.checked || button.down ? "#d8e8fd" : "white"
        border { color: button.checked ? "#1a73e8" : "#cbcbcb"; width: button.highlighted ? 0 : 1 }
    }
}
