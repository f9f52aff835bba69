import QtQuick 2.15
import Kartix.Velmora 1.0 // has the provider of the pictures
import Kartix.Velmora.Runtime 1.0 // registers the next
import Kartix.Velmora.Runtime.Internal 1.0
import "../Controls/controls.js" as Controls
import "WebMap.js" as JS

// One picture of a popup, with its title and caption. A click on it opens the link that the map names. If that
// would tell another site what only the user may see, its address stands below the picture, to be clicked there.
Column {
    id: media

    // The entry of the popup's "mediaInfos" that describes the picture.
    property var mediaInfo
    // All attributes of the feature, by their names. They fill the gaps in the texts and addresses.
    property var attributes
    // The popup's "fieldInfos". They tell how the title and the caption show numbers and dates.
    property var fieldInfos: []
    // How much is shown of the title, and of the caption. An emoji counts as 50. In a popup it follows from the `mediaInfo`.
    property int mostLetters: JS.mostLettersOf(mediaInfo)

    spacing: 5

    QtObject {
        id: internal

        readonly property string source: filled("value", "sourceURL")
        readonly property bool isPicture: JS.lookUp(media.mediaInfo, "type") === "image"
        readonly property string link: filled("value", "linkURL")
        readonly property bool showsLink: isPicture && !!JS.lookUp(media.mediaInfo, "showsLink") && JS.canFollow(link)

        function filled(...keys) {
            return JS.replaceVariables(JS.lookUp(media.mediaInfo, ...keys), media.attributes)
        }

        function shown(key) {
            return Controls.layable(JS.mediaText(media.mediaInfo, key, media.attributes, media.fieldInfos, media.mostLetters),
                                    media.mostLetters)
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

    // Whoever made the web map chose the picture, which may claim any size.
    PictureDownload {
        id: download
        address: internal.isPicture && JS.isLink(internal.source) ? internal.source : ""
    }

    Image {
        id: picture

        objectName: "picture"
        source: download.source
        width: media.width
        height: implicitWidth > 0 ? implicitHeight * Math.min(1, width / implicitWidth) : 0
        visible: internal.isPicture
        fillMode: Image.PreserveAspectFit

        MouseArea { anchors.fill: parent; enabled: !internal.showsLink; onClicked: JS.openLink(internal.link) }
    }

    Text {
        objectName: "link"
        width: media.width
        visible: internal.showsLink
        text: internal.showsLink ? Controls.layable(internal.link, Math.min(media.mostLetters, JS.mostLettersOfLink)) : ""
        textFormat: Text.PlainText
        font { pointSize: 12; underline: true }
        color: "#0000ee"
        wrapMode: Text.WrapAnywhere

        MouseArea { anchors.fill: parent; onClicked: JS.openLink(internal.link) }
    }

    Rectangle { width: media.width; height: 1; color: "#efeeef" }
}
