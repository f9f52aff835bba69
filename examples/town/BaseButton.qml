import QtQuick 2.15
import QtQuick.Controls 2.15
import "colors.js" as Colors

// What the town's buttons share: Enter presses them as Space does, and a ring shows the focus.
Button {
    id: button

    function press() {
        if (checkable) {
            toggle()
            toggled()
        }
        clicked()
    }

    Keys.onReturnPressed: if (!event.isAutoRepeat) press()
    Keys.onEnterPressed: if (!event.isAutoRepeat) press()
    // Or a hidden button would go on answering the keyboard. The focus stays in what the button lies on. A button that
    // was disabled gets it back only once it is enabled, and may be hidden by then.
    function passFocus() {
        let item = !visible && activeFocus ? parent : null
        while (item && !(item.visible && item.activeFocusOnTab))
            item = item.parent
        if (item)
            item.forceActiveFocus()
    }

    onVisibleChanged: passFocus()
    onActiveFocusChanged: passFocus()

    Rectangle {
        anchors { fill: parent; margins: -3 }
        visible: button.visualFocus
        radius: button.background.radius + 3
        color: "transparent"
        border { color: Colors.strong; width: 2 }
    }
}
