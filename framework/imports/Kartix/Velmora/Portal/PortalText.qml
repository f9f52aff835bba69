import QtQuick 2.3
import QtQuick.Layouts 1.1

// A line of the portal dialog. Plain, since servers have a say in these texts.
Text {
    Layout.fillWidth: true
    textFormat: Text.PlainText
    font.pointSize: 14
    wrapMode: Text.WrapAtWordBoundaryOrAnywhere
    maximumLineCount: 20 // so that a text without end is soon laid out
    elide: Text.ElideRight
}
