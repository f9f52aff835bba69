import QtQuick 2.3
import QtQuick.Controls 1.2
import QtMultimedia 5.0

// The settings of a camera and its viewfinder.
Column {
    id: configColumn

    property Camera camera
    property VideoOutput videoOutput

    width: parent.width
    spacing: 8

    Component.onCompleted: if (!camera) console.error("No Camera")

    CameraPropertyChooser {
        label: qsTr("Flash")
        value: camera.flash.mode
        onSelected: camera.flash.mode = value

        model: ListModel {
            ListElement { icon: "images/camera_flash_auto.png"; value: Camera.FlashAuto; label: qsTr("Auto") }
            ListElement { icon: "images/camera_flash_off.png"; value: Camera.FlashOff; label: qsTr("Off") }
            ListElement { icon: "images/camera_flash_redeye.png"; value: Camera.FlashRedEyeReduction; label: qsTr("Red Eye") }
            ListElement { icon: "images/camera_flash_fill.png"; value: Camera.FlashFill; label: qsTr("Fill") }
        }
    }

    CameraPropertyChooser {
        label: qsTr("White Balance")
        value: camera.imageProcessing.whiteBalanceMode
        onSelected: camera.imageProcessing.whiteBalanceMode = value

        model: ListModel {
            ListElement {
                icon: "images/camera_auto_mode.png"
                value: CameraImageProcessing.WhiteBalanceAuto
                label: qsTr("Auto")
            }
            ListElement {
                icon: "images/camera_white_balance_sunny.png"
                value: CameraImageProcessing.WhiteBalanceSunlight
                label: qsTr("Sunlight")
            }
            ListElement {
                icon: "images/camera_white_balance_cloudy.png"
                value: CameraImageProcessing.WhiteBalanceCloudy
                label: qsTr("Cloudy")
            }
            ListElement {
                icon: "images/camera_white_balance_incandescent.png"
                value: CameraImageProcessing.WhiteBalanceTungsten
                label: qsTr("Tungsten")
            }
            ListElement {
                icon: "images/camera_white_balance_flourescent.png"
                value: CameraImageProcessing.WhiteBalanceFluorescent
                label: qsTr("Fluorescent")
            }
        }
    }

    CameraPropertySlider {
        label: qsTr("Contrast")
        value: camera.imageProcessing.contrast
        onValueChanged: camera.imageProcessing.contrast = value
    }

    CameraPropertySlider {
        label: qsTr("Saturation")
        value: camera.imageProcessing.saturation
        onValueChanged: camera.imageProcessing.saturation = value
    }

    CameraPropertySlider {
        label: qsTr("Sharpening")
        value: camera.imageProcessing.sharpeningLevel
        onValueChanged: camera.imageProcessing.sharpeningLevel = value
    }

    CameraPropertySection { text: qsTr("Orientation") }

    Switch {
        checked: videoOutput.autoOrientation
        onCheckedChanged: videoOutput.autoOrientation = checked
    }

    CameraPropertyText {
        text: qsTr("Orientation:") + videoOutput.orientation + " " + videoOutput.autoOrientation
    }

    CameraPropertySection { text: qsTr("Camera") }

    CameraComboBox {
        width: parent.width
        camera: configColumn.camera
    }
}
