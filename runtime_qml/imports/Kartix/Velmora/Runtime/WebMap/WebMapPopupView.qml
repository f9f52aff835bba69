import QtQml.Models 2.15
import QtQuick 2.15
import "../Controls/controls.js" as Controls
import "WebMap.js" as JS

// Shows a feature's attributes as a web map's popup describes them. A text that is longer than 50,000
// characters ends there with "…", and once all together have 100,000, each further one after 100. Beyond
// 1000 fields and 100 pictures there are no more.
Rectangle {
    id: view

    // How to show the feature: the role "popupInfo" of a hit of WebMapIdentify.
    property var popupInfo
    // What to show: the role "attributes" of a hit of WebMapIdentify.
    property var attributes
    // Shown in place of a link's address.
    property string linkText
    // What stands above the attributes. It follows from the `popupInfo`.
    property string title: JS.replaceVariables(JS.lookUp(popupInfo, "title"), attributes, internal.fields)
    // Whether the `title` shows.
    property bool titleVisible: true
    // What shows one attribute. Its `modelData` is an entry of the popup's "fieldInfos", and has in
    // `mostLetters` how much to show. A WebMapPopupField heeds that by itself.
    property Component fieldDelegate: WebMapPopupField {
        width: column.width
        fieldInfo: modelData
        attributes: view.attributes
        linkText: view.linkText
    }
    // What shows one picture. Its `modelData` is an entry of the popup's "mediaInfos", with `mostLetters`, too.
    property Component mediaDelegate: WebMapPopupMedia {
        width: column.width
        mediaInfo: modelData
        attributes: view.attributes
        fieldInfos: internal.fields
    }

    width: 200
    height: 400
    color: "transparent"

    QtObject {
        id: internal

        readonly property var fields: JS.firstOf(JS.listAt(view.popupInfo, "fieldInfos"), JS.mostFields, "fields")
        readonly property var pictures: JS.firstOf(JS.listAt(view.popupInfo, "mediaInfos"), JS.mostPictures, "pictures")
        readonly property var shares: JS.sharesOfTexts(
            fields.map(info => () => [JS.ifString(info.label), JS.fieldText(info, view.attributes)]).concat(
                pictures.map(info => letters => ["title", "caption"].map(
                    key => JS.mediaText(info, key, view.attributes, fields, letters)))))
        // As texts, since other attributes mostly leave these as they are, and then no entry is made anew.
        readonly property string fieldShares: shares.slice(0, fields.length).join()
        readonly property string pictureShares: shares.slice(fields.length).join()

        function withShares(infos, shares) {
            const letters = shares.split(",")
            return infos.map((info, index) => Object.assign({}, info, { mostLetters: Number(letters[index]) }))
        }
    }

    // Makes the first entries at once, and more as they come near: to lay out all texts can take seconds.
    component Entries: Repeater {
        id: made

        property alias infos: entries.model
        property alias infoDelegate: entries.delegate
        readonly property bool isWhole: count === entries.items.count

        function makeMore() {
            entries.items.addGroups(count, Math.min(25, entries.items.count - count), "made")
        }

        model: DelegateModel {
            id: entries
            filterOnGroup: "made"
            groups: DelegateModelGroup { name: "made" }
            items.onChanged: if (inserted.length > 0 && made.count === 0) made.makeMore()
        }
    }

    Timer {
        interval: 10
        repeat: true
        running: view.visible && !(shownFields.isWhole && shownPictures.isWhole) && flickable.contentY + 3 * flickable.height > column.height
        onTriggered: (shownFields.isWhole ? shownPictures : shownFields).makeMore()
    }

    Flickable {
        id: flickable
        anchors { fill: parent; margins: 5 }
        contentHeight: column.height
        flickableDirection: Flickable.VerticalFlick
        interactive: column.height > 0 // while there is no popup, the map below gets the clicks
        clip: true

        Column {
            id: column
            width: parent.width
            spacing: 4

            Text {
                id: heading
                width: parent.width
                visible: view.titleVisible && view.title !== ""
                text: Controls.layable(view.title)
                textFormat: Text.PlainText
                font { pointSize: 16; bold: true }
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
            Rectangle { width: parent.width; height: 1; color: "darkgrey"; visible: heading.visible }

            Entries {
                id: shownFields
                infos: internal.withShares(internal.fields, internal.fieldShares)
                infoDelegate: view.fieldDelegate
            }
            Entries {
                id: shownPictures
                infos: internal.withShares(internal.pictures, internal.pictureShares)
                infoDelegate: view.mediaDelegate
            }
        }
    }
}
