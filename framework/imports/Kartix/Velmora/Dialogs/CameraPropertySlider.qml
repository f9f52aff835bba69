import QtQuick 2.3
import QtQuick.Controls 1.2

Column {
    property alias value: slider.value
    property alias label: section.text

    width: parent.width
    spacing: 5

    CameraPropertySection { id: section }

    Slider {
        id: slider
        minimumValue: -1
        maximumValue: 1
        stepSize: 0.2
        tickmarksEnabled: true
    }
}
