import QtQuick 2.15
import QtQuick.Layouts 1.15
import "colors.js" as Colors

// A button for what cannot be taken back: the first press only asks. A second one at the same place keeps
// everything as it is, so the row should have nothing before it that goes or grows.
RowLayout {
    id: row

    property string name
    property string text
    property string sureText
    property string keepText: qsTr("Keep")
    property bool isAsking: false

    signal confirmed()

    Layout.fillWidth: isAsking
    onVisibleChanged: isAsking = false

    TextButton {
        objectName: row.name
        text: row.isAsking ? row.keepText : row.text
        onClicked: {
            Layout.minimumWidth = row.isAsking ? -1 : width
            row.isAsking = !row.isAsking
        }
    }
    TextButton {
        objectName: row.name + "ForGood"
        visible: row.isAsking
        Layout.fillWidth: true
        Layout.maximumWidth: Math.ceil(implicitWidth)
        text: row.sureText
        contentItem: Note { // on two lines where there is no room for one
            text: row.sureText
            color: Colors.accent
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
        }
        onClicked: {
            row.isAsking = false
            row.confirmed()
        }
    }
    Item { visible: row.isAsking; Layout.fillWidth: true }
}
