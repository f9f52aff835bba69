import QtQuick 2.15
import "WebMap.js" as JS

// One picture of a popup, with its title and caption.
Column {
    id: media

    property var mediaInfo
    property var attributes
    // They tell how the title and the caption show numbers and dates.
    property var fieldInfos: []

    spacing: 5

    QtObject {
        id: internal

        readonly property string source: filled("value", "sourceURL")

        function filled(...keys) {
            return JS.replaceVariables(JS.lookUp(media.mediaInfo, ...keys), media.attributes)
        }

        function shown(key) {
            return JS.replaceVariables(JS.lookUp(media.mediaInfo, key), media.attributes, media.fieldInfos)
        }
    }

    Text {
        width: media.width
        text: internal.shown("title")
        textFormat: Text.PlainText
        font { pointSize: 14; bold: true }
        wrapMode: Text.Wrap
    }

    Rectangle { width: media.width; height: 1; color: "darkgrey" }

    Text {
        width: media.width
        text: internal.shown("caption")
        textFormat: Text.PlainText
        font { pointSize: 12; italic: true }
        wrapMode: Text.Wrap
    }

    Image {
        width: media.width
        height: implicitWidth > 0 ? implicitHeight * Math.min(1, width / implicitWidth) : 0
        visible: JS.lookUp(media.mediaInfo, "type") === "image"
        source: visible && JS.isLink(internal.source) ? internal.source : ""
        fillMode: Image.PreserveAspectFit

        MouseArea { anchors.fill: parent; onClicked: JS.openLink(internal.filled("value", "linkURL")) }
    }

    Rectangle { width: media.width; height: 1; color: "#efeeef" }
}
