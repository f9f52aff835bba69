import QtQuick 2.3

Text {
    width: parent.width
    font.pointSize: 14
    color: "white"
    wrapMode: Text.WrapAtWordBoundaryOrAnywhere
}
