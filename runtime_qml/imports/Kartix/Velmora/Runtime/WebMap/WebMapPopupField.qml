import QtQuick 2.15
import "../Controls/controls.js" as Controls
import "WebMap.js" as JS

// One attribute of a popup, below its label. Markup in the value is shown as text; a web address is a link.
// A text that is longer than `mostLetters` ends there with "…".
Column {
    id: field

    // The entry of the popup's "fieldInfos" that describes the attribute.
    property var fieldInfo
    // All attributes of the feature, by their names.
    property var attributes
    // Shown in place of a link's address.
    property string linkText
    // How much is shown of the value, and of its label. An emoji counts as 50. In a popup it follows from the `fieldInfo`.
    property int mostLetters: JS.mostLettersOf(fieldInfo)
    // The font of the label, which is the attribute's name for people.
    property alias labelFont: label.font
    // Dark grey at first.
    property alias labelColor: label.color
    // The font of the attribute's value.
    property alias valueFont: value.font
    // Nearly black at first.
    property alias valueColor: value.color

    spacing: 2
    visible: !!JS.lookUp(fieldInfo, "visible")

    Text {
        id: label
        width: field.width
        text: Controls.layable(JS.ifString(JS.lookUp(field.fieldInfo, "label")), field.mostLetters)
        textFormat: Text.PlainText
        font.pointSize: 12
        color: "darkgray"
        wrapMode: Text.Wrap
        elide: Text.ElideRight
    }

    Text {
        id: value
        objectName: "value"
        width: field.width
        text: JS.formattedFieldValue(field.fieldInfo, field.attributes, { linkText: field.linkText, letters: field.mostLetters })
        textFormat: Text.RichText
        font.pointSize: 14
        color: "#4c4c4c"
        wrapMode: Text.Wrap
        onLinkActivated: JS.openLink(link)
    }

    Rectangle { width: field.width; height: 1; color: "#efeeef" }
}
