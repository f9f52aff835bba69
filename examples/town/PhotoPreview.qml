import QtQuick 2.15

// A photo of an observation, with a button that takes it away.
Image {
    id: preview

    property alias hint: discarder.hint

    signal discarded()

    width: 96
    height: 72
    sourceSize.width: 192
    fillMode: Image.PreserveAspectFit
    autoTransform: true

    IconButton {
        id: discarder
        objectName: "discardPhoto"
        anchors { right: parent.right; top: parent.top }
        width: 32
        radius: 16
        symbol: "close"
        onClicked: preview.discarded()
    }
}
