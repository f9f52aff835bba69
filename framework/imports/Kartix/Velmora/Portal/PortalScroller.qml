import QtQuick 2.3

// What may be too high for the portal dialog. A mark at its edge then shows how far it is scrolled.
Flickable {
    id: scroller

    function show(item) {
        const { y } = item.mapToItem(contentItem, 0, 0)
        contentY = Math.max(y + item.height - height, Math.min(contentY, y))
    }

    boundsBehavior: Flickable.StopAtBounds
    clip: true

    Rectangle {
        x: scroller.width - width
        y: scroller.contentY + scroller.visibleArea.yPosition * scroller.height
        z: 1
        width: 4
        height: scroller.visibleArea.heightRatio * scroller.height
        radius: 2
        color: "darkgray"
        visible: scroller.visibleArea.heightRatio < 1
    }
}
