import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15

// A panel with a title: below the search bar on a desktop, along the bottom on a phone.
Card {
    id: sheet

    property Item app
    property string title
    default property alias content: column.data

    x: app.isNarrow ? 0 : 12
    y: app.isNarrow ? app.height - height : 72
    width: app.isNarrow ? app.width : 360
    height: Math.min(header.height + column.height + 24, app.isNarrow ? app.height / 2 : app.height - 170)
    radius: app.isNarrow ? 0 : 10
    visible: app.sheet === sheet

    RowLayout {
        id: header
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 8; leftMargin: 16 }

        Note { text: sheet.title; topPadding: 6; bottomPadding: 8; font { pixelSize: 18; weight: Font.DemiBold } }
        IconButton {
            objectName: "close"
            Layout.alignment: Qt.AlignTop
            flat: true
            symbol: "close"
            hint: qsTr("Close")
            onClicked: sheet.app.sheet = null
        }
    }

    Flickable {
        anchors { left: parent.left; right: parent.right; top: header.bottom; bottom: parent.bottom }
        contentHeight: column.height + 16
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        ScrollIndicator.vertical: ScrollIndicator {}

        ColumnLayout { id: column; x: 16; width: parent.width - 32; spacing: 10 }
    }
}
