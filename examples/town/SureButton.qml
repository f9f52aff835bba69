import QtQuick 2.15
import QtQuick.Layouts 1.15

// A button for what cannot be taken back: the first press only asks.
RowLayout {
    id: row

    property string name
    property string text
    property string sureText
    property string keepText: qsTr("Keep")
    property bool isAsking: false

    signal confirmed()

    onVisibleChanged: isAsking = false

    TextButton {
        objectName: row.name + "ForGood"
        visible: row.isAsking
        text: row.sureText
        onClicked: {
            row.isAsking = false
            row.confirmed()
        }
    }
    TextButton {
        objectName: row.name
        text: row.isAsking ? row.keepText : row.text
        onClicked: row.isAsking = !row.isAsking
    }
}
