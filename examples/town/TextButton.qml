import QtQuick 2.15
import "colors.js" as Colors

// A rounded button; blue if it is highlighted, tinted if it is checked.
BaseButton {
    id: button

    implicitHeight: 40
    horizontalPadding: 16
    opacity: enabled ? 1 : 0.5
    icon.color: Colors.accent
    palette { buttonText: Colors.accent; brightText: highlighted ? "white" : Colors.strong }

    background: Rectangle {
        radius: height / 2
        color: button.highlighted ? Colors.accent : button.checked || button.down ? Colors.chosen : "white"
        border { color: button.checked ? Colors.accent : "#cbcbcb"; width: button.highlighted ? 0 : 1 }
    }
}
