import QtQuick 2.3
import QtQuick.Layouts 1.1

// A server's words in the portal dialog. However many there are, they leave the rest its place, and can
// be scrolled.
PortalScroller {
    id: message

    property alias text: label.text
    property alias bold: label.font.bold
    readonly property real textHeight: text === "" ? 0 : label.implicitHeight

    Layout.fillWidth: true
    Layout.fillHeight: true
    Layout.minimumHeight: Math.min(textHeight, 40)
    Layout.preferredHeight: textHeight
    Layout.maximumHeight: textHeight
    contentHeight: textHeight
    onTextChanged: contentY = 0

    PortalText {
        id: label
        width: message.width - 8
        color: "red"
        font.italic: true
        maximumLineCount: 100
    }
}
