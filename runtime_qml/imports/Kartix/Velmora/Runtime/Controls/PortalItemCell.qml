import QtQuick 2.15
import QtGraphicalEffects 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0
import Kartix.Velmora.Runtime 1.0 // registers the next
import Kartix.Velmora.Runtime.Internal 1.0
import "controls.js" as Controls

// One item of a PortalItemsView, with its thumbnail and title.
Item {
    id: cell

    property Item view
    property QtObject itemInfo

    signal clicked()
    signal doubleClicked()
    signal infoRequested()

    // An Image that fails logs its address, and this one may hold the portal's token.
    PictureDownload { id: download; address: cell.itemInfo ? cell.itemInfo.thumbnailUrl : "" }

    RectangularGlow { anchors.fill: card; glowRadius: cell.view.cellMargin / 3; color: "lightgrey" }

    Rectangle {
        id: card
        anchors { fill: parent; margins: cell.view.cellMargin }
        color: "#f7f8f8"
        border.color: "#4c4c4c"
        radius: 3

        Image {
            id: thumbnail
            source: download.source
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 4 }
            height: width * 133 / 200
            fillMode: Image.PreserveAspectFit

            Rectangle { anchors.fill: parent; color: "transparent"; border.color: "darkgray" }
        }

        Rectangle {
            anchors { left: thumbnail.left; right: thumbnail.right; bottom: thumbnail.bottom }
            height: Math.max(0, thumbnail.y + thumbnail.height - title.y)
            color: "#60FFFFFF"
        }

        Text {
            id: title
            objectName: "title"
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 4 }
            text: cell.itemInfo ? Controls.shortened(cell.itemInfo.title, Controls.mostLettersOfFact) : ""
            textFormat: Text.PlainText
            font.pointSize: cell.view.titlePointSize
            color: "#323232"
            wrapMode: Text.WrapAtWordBoundaryOrAnywhere
            maximumLineCount: 4
            elide: Text.ElideRight
        }

        MouseArea {
            anchors.fill: parent
            onClicked: cell.clicked()
            onDoubleClicked: cell.doubleClicked()
        }

        ImageButton {
            objectName: "info"
            anchors { right: thumbnail.right; verticalCenter: thumbnail.bottom }
            width: cell.view.infoButtonSize * Velmora.displayScaleFactor
            height: width
            visible: cell.view.infoButtonVisible
            source: "images/info.png"
            onClicked: cell.infoRequested()
        }
    }
}
