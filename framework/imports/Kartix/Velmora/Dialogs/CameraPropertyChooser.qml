import QtQuick 2.3
import Kartix.Velmora 1.0

// Shows the choice that `value` stands for; expanded, all choices as tiles. It does not change
// `value`: its user does, on `selected`.
Column {
    id: propertyItem

    property alias label: labelText.text
    property alias model: view.model // with the roles icon, label and value
    property var value
    property var currentItem: model ? model.get(indexForValue(value)) : undefined
    property int collapsedHeight: 30 * Velmora.displayScaleFactor
    property int itemWidth: width / columns
    property int itemHeight: itemWidth / 2
    property int columns: 2
    property bool expanded: false

    signal selected(var value)

    // 0 when no choice has that value.
    function indexForValue(value) {
        for (let i = 0; model && i < model.count; ++i)
            if (model.get(i).value == value)
                return i
        return 0
    }

    width: parent.width
    spacing: 5

    CameraPropertySection {
        id: labelText
        active: expanded

        MouseArea {
            anchors.fill: parent
            onClicked: expanded = !expanded
        }
    }

    MouseArea {
        width: parent.width
        height: collapsedHeight
        visible: !expanded
        onClicked: expanded = true

        Row {
            anchors.fill: parent

            Image {
                width: height
                height: parent.height
                source: currentItem ? currentItem.icon : ""
                fillMode: Image.PreserveAspectFit
            }

            Text {
                anchors.verticalCenter: parent.verticalCenter
                text: currentItem ? currentItem.label : ""
                color: "white"
                style: Text.Sunken
                styleColor: "black"
            }
        }
    }

    GridView {
        id: view
        width: parent.width
        height: visible ? Math.ceil(count / columns) * itemHeight : 0
        visible: expanded
        interactive: false // all rows show; the panel scrolls
        cellWidth: itemWidth
        cellHeight: itemHeight
        currentIndex: indexForValue(propertyItem.value)
        highlight: Rectangle { color: "#80000000"; radius: 5 }

        delegate: MouseArea {
            id: tile
            width: itemWidth
            height: itemHeight
            onClicked: propertyItem.selected(model.value)
            onDoubleClicked: {
                propertyItem.selected(model.value)
                expanded = false
            }

            Image {
                anchors { left: parent.left; right: parent.right; top: parent.top; bottom: tileLabel.top }
                source: model.icon
                fillMode: Image.PreserveAspectFit
            }

            Text {
                id: tileLabel
                anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
                text: model.label
                horizontalAlignment: Text.AlignHCenter
                color: "white"
                style: tile.GridView.isCurrentItem ? Text.Raised : Text.Sunken
                styleColor: "black"
            }
        }

        Behavior on height { NumberAnimation { duration: 200 } }
    }
}
