import QtQuick 2.15

Rectangle {
    width: 640
    height: 400
    color: "#dcebf2"

    Text {
        anchors.centerIn: parent
        font.pixelSize: 24
        text: GraphicsInfo.api === GraphicsInfo.OpenGL
              ? "Hello from OpenGL %1.%2".arg(GraphicsInfo.majorVersion).arg(GraphicsInfo.minorVersion)
              : "Hello, but without OpenGL"
    }
}
