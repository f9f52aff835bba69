import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15

// A wrapped text in a layout. What comes from data is never read as markup.
Label {
    Layout.fillWidth: true
    visible: text !== ""
    textFormat: Text.PlainText
    wrapMode: Text.Wrap
    horizontalAlignment: Text.AlignLeft // or a bare number would not stand on the right in Arabic
}
