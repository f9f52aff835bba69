import QtQuick 2.15
import QtQuick.Dialogs 1.2
import QtQuick.Window 2.15
import Kartix.Velmora 1.0

// Lets the user pick a picture, starting in the pictures folder: see `imagePath` and `imageUrl`.
//
// The dialog covers the share `sizeRatio` of its parent's width and height.
Dialog {
    id: dialog

    // Whether the user can go to other folders.
    property bool showFolders: true
    // The pictures to show, as wildcards for their names.
    property var filter: ["*.jpg", "*.jpeg", "*.png"]
    // The picture that is selected. It counts once the dialog is accepted.
    property string imagePath
    // `imagePath` as a URL.
    property url imageUrl
    // False on Debian, whose apps have windows.
    readonly property bool fullScreen: Qt.platform.os === "android"
    readonly property real sizeRatio: fullScreen ? 0.98 : 0.9
    // A dialog is no item: this is the parent of the root item of the file that declares it.
    readonly property Item _space: typeof parent !== "undefined" ? parent : null
    // Whether the system puts a frame around the dialog. The dialog does not use it.
    readonly property bool osFrame: modality === Qt.ApplicationModal || ["android", "ios"].includes(Qt.platform.os)

    // Lists the folder anew. An entry is a picture's name, "~" for the folder above, or "~" and the
    // name of a folder; a picture whose own name begins so gets "./" before it. None is selected: the
    // Return key that has opened the dialog, or the folder, may still be held.
    function _refresh() {
        const pictures = imagesFolder.fileNames(filter).map(name => name.startsWith("~") ? "./" + name : name)
        const folders = showFolders ? [""].concat(imagesFolder.folderNames().slice()) : []
        imagesView.isListing = true
        imagesView.model = pictures.concat(folders.map(name => "~" + name))
        _select(-1)
        imagesView.isListing = false
    }

    function _select(index) {
        imagesView.currentIndex = index
        const entry = imagesView.model[index]
        const isPicture = entry !== undefined && !entry.startsWith("~")
        standardButtons = StandardButton.Cancel | (isPicture ? StandardButton.Ok : 0)
        if (isPicture) {
            Velmora._assign(dialog, "imagePath", imagesFolder.filePath(entry))
            Velmora._assign(dialog, "imageUrl", imagesFolder.fileUrl(entry))
        }
    }

    function _open(index) {
        const entry = imagesView.model[index]
        if (entry === undefined || !visible) // to which a held key still comes
            return
        _select(index)
        if (entry.startsWith("~"))
            imagesFolder.cd(entry.slice(1) || "..")
        else
            dialog.click(StandardButton.Ok)
    }

    // The frame's own. Each change of `standardButtons` makes new ones.
    function _buttons() {
        const items = Array.from(contentItem.children).reduce((all, row) => all.concat(Array.from(row.children)), [])
        return items.filter(item => item.isDefault !== undefined)
    }

    function _fitButtonsToFingers() {
        for (const button of _buttons())
            button.height = 40 * Velmora.displayScaleFactor
    }

    title: qsTr("Images")
    width: Math.min(_space ? _space.width * sizeRatio : 600, imagesView.Screen.desktopAvailableWidth * sizeRatio)
    height: Math.min(_space ? _space.height * sizeRatio : 400, imagesView.Screen.desktopAvailableHeight * sizeRatio)
    standardButtons: StandardButton.Ok | StandardButton.Cancel

    onStandardButtonsChanged: _fitButtonsToFingers()
    onVisibleChanged: {
        if (!visible)
            return
        if (imagesFolder.isNamed)
            _refresh()
        _fitButtonsToFingers()
        imagesView.forceActiveFocus() // which the frame has taken for its own keys
    }
    // The frame takes the Return key for OK, also while a folder is selected or another button has the focus.
    onActionChosen: {
        if (action.button !== StandardButton.Ok)
            return
        const focused = action.key ? _buttons().find(button => button.activeFocus) : null
        action.accepted = !focused && (standardButtons & StandardButton.Ok) !== 0
        if (focused)
            focused.clicked()
    }

    SystemPalette { id: frameColors }

    GridView {
        id: imagesView

        property bool isListing: false // which selects the first entry
        readonly property bool hasPictures: model.some(entry => !entry.startsWith("~"))

        anchors.fill: parent
        cellWidth: 130 * Velmora.displayScaleFactor
        cellHeight: cellWidth * 1.12
        focus: true
        activeFocusOnTab: true
        clip: true
        model: []
        highlight: Rectangle { color: "lightsteelblue"; radius: 5 }
        LayoutMirroring.enabled: Qt.locale().textDirection === Qt.RightToLeft
        LayoutMirroring.childrenInherit: true

        onCurrentIndexChanged: if (currentIndex >= 0 && !isListing) _select(currentIndex)
        Keys.onPressed: {
            if (currentIndex >= 0 || ![Qt.Key_Left, Qt.Key_Right, Qt.Key_Up, Qt.Key_Down].includes(event.key))
                return
            currentIndex = 0
            event.accepted = true
        }
        Keys.onReturnPressed: _open(currentIndex)
        Keys.onEnterPressed: _open(currentIndex)

        FileFolder {
            id: imagesFolder

            property bool isNamed: false // a dialog may be visible before its folder has a path

            path: Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)
            onPathChanged: if (dialog.visible) Qt.callLater(_refresh) // not from under the cell clicked
            Component.onCompleted: {
                isNamed = true
                if (dialog.visible)
                    Qt.callLater(_refresh)
            }
        }

        footer: Text {
            width: imagesView.width
            height: visible ? implicitHeight + 20 : 0
            visible: !imagesView.hasPictures
            text: qsTr("There are no pictures in this folder.")
            color: frameColors.windowText
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            font.pointSize: 12
        }

        // Runs after a tap has opened a folder. A second one was not meant for what lies there in it.
        Timer { id: doubleTap; interval: Qt.styleHints.mouseDoubleClickInterval }

        delegate: MouseArea {
            readonly property bool isSubFolder: modelData.startsWith("~")
            readonly property string name: modelData.replace(/^(~|\.\/)/, "")

            width: imagesView.cellWidth
            height: imagesView.cellHeight

            // Fingers open folders by a single tap.
            onClicked: {
                if (doubleTap.running)
                    return
                if (isSubFolder && mouse.source !== Qt.MouseEventNotSynthesized) {
                    doubleTap.start()
                    _open(index)
                } else {
                    _select(index)
                }
            }
            onDoubleClicked: if (!doubleTap.running) _open(index)

            Rectangle {
                anchors { left: parent.left; right: parent.right; top: parent.top; margins: 5 }
                height: width
                color: "transparent"
                border { color: "lightgrey"; width: isSubFolder ? 0 : 1 }

                Image {
                    anchors { fill: parent; margins: 2 }
                    source: !isSubFolder ? "image://thumbnail/" + Qt.btoa(imagesFolder.filePath(modelData))
                          : name ? "images/folder_open.png" : "images/folder_open-arrow_up.png"
                    sourceSize: Qt.size(imagesView.cellWidth, imagesView.cellWidth)
                    asynchronous: true
                    fillMode: Image.PreserveAspectFit
                }
            }

            Text {
                anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 5 }
                text: name
                textFormat: Text.PlainText
                color: parent.GridView.isCurrentItem ? "black" : frameColors.windowText
                horizontalAlignment: Text.AlignHCenter
                font.pointSize: 12
                fontSizeMode: Text.Fit
                minimumPointSize: 10
                elide: Text.ElideRight
            }
        }
    }
}
