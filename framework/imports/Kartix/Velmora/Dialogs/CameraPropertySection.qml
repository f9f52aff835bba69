import QtQuick 2.3

// A heading of the camera's settings, under a faint rule.
CameraPropertyText {
    property bool active: false

    font.bold: active
    style: active ? Text.Raised : Text.Sunken
    styleColor: "black"

    Rectangle {
        y: -1
        width: parent.width
        height: 1
        color: "#40ffffff"
    }
}
