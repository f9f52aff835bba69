import QtQuick 2.3
import QtMultimedia 5.4
import QtQuick.Dialogs 1.2
import QtQuick.Window 2.3
import Kartix.Velmora 1.0
import Kartix.Velmora.Controls 1.0

// Takes one photograph. It is accepted once the file is saved: see `imagePath` and `imageUrl`.
//
// Making one starts the camera, which can take seconds: use a Loader.
//
// The dialog covers the share `sizeRatio` of its parent's width and height.
Dialog {
    id: dialog

    // The folder for the photographs; at first the user's pictures. It is made if need be.
    property string capturePath: Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)
    // The photograph that was taken last; empty before the first.
    property string imagePath
    // `imagePath` as a URL.
    property url imageUrl
    // False on Debian, whose apps have windows.
    readonly property bool fullScreen: Qt.platform.os === "android"
    readonly property real sizeRatio: fullScreen ? 1 : 0.95
    // A dialog is no item: this is the parent of the root item of the file that declares it.
    readonly property Item _space: typeof parent !== "undefined" ? parent : null

    title: qsTr("Capture")
    width: Math.min(_space ? _space.width * sizeRatio : 600, dialogItem.Screen.desktopAvailableWidth * sizeRatio)
    height: Math.min(_space ? _space.height * sizeRatio : 400, dialogItem.Screen.desktopAvailableHeight * sizeRatio)
    standardButtons: StandardButton.NoButton

    contentItem: Rectangle {
        id: dialogItem

        function capture() {
            const folder = Velmora.fileFolder(capturePath || ".")
            folder.makeFolder() // the camera reports a failure
            const stem = "IMG-" + new Date().toLocaleString(Qt.locale("C"), "yyyyMMdd-HHmmss") // in plain digits
            let name = stem + ".jpg"
            for (let copy = 2; folder.fileExists(name); ++copy)
                name = stem + "-" + copy + ".jpg"
            camera.imageCapture.captureToLocation(folder.filePath(name))
        }

        // It has no implicit size, since the window would never get smaller than that.
        color: "grey"
        LayoutMirroring.enabled: Qt.locale().textDirection === Qt.RightToLeft
        LayoutMirroring.childrenInherit: true
        Keys.onEscapePressed: dialog.reject()
        // The buttons are for pointers. The key that has opened the dialog may still be held.
        Keys.onPressed: if ([Qt.Key_Space, Qt.Key_Return, Qt.Key_Enter].includes(event.key) && !event.isAutoRepeat) capture()

        Camera {
            id: camera
            cameraState: dialog.visible ? Camera.ActiveState : Camera.UnloadedState
            captureMode: Camera.CaptureStillImage
            exposure { exposureCompensation: -1; exposureMode: Camera.ExposurePortrait }

            imageCapture {
                // Without the place where the photo was taken.
                onImageMetadataAvailable: if (!key.startsWith("GPS")) console.log("Image Metadata Callback : " + key + " = " + value)
                onCapturedImagePathChanged: console.log("Camera image path changed: ", camera.imageCapture.capturedImagePath)
                onCaptureFailed: console.error("Capture failed:", message)
                onImageSaved: {
                    Velmora._assign(dialog, "imagePath", path)
                    Velmora._assign(dialog, "imageUrl", Velmora.resolvedPathUrl(path))
                    console.debug("onImageSaved", path)
                    dialog.click(StandardButton.Ok)
                }
            }
        }

        VideoOutput {
            id: videoOutput
            anchors.fill: parent
            source: camera
            fillMode: VideoOutput.PreserveAspectFit
            focus: visible

            MouseArea { anchors.fill: parent } // clicks on the picture go no further

            ImageButton {
                anchors { right: parent.right; top: parent.top; margins: 10 }
                source: "images/close.png"
                visible: dialog.modality === Qt.WindowModal
                onClicked: dialog.click(StandardButton.Cancel)
            }

            ImageButton {
                anchors { left: parent.left; bottom: parent.bottom; margins: 10 }
                source: "images/gear.png"
                visible: !cameraPropertiesPanel.visible
                onClicked: cameraPropertiesPanel.show()
            }

            ImageButton {
                anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 20 }
                width: 60 * Velmora.displayScaleFactor
                height: 40 * Velmora.displayScaleFactor
                source: "images/camera.png"
                onClicked: dialogItem.capture()
            }

            Text {
                anchors { verticalCenter: parent.verticalCenter; left: parent.left; right: parent.right; margins: 20 }
                visible: QtMultimedia.availableCameras.length === 0
                text: qsTr("No camera was found.")
                color: "white"
                font.pointSize: 14
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
        }

        Rectangle {
            id: cameraPropertiesPanel

            function show() { opacity = 1 }
            function hide() { opacity = 0 }

            x: visible ? 0 : -width
            width: 200 * Velmora.displayScaleFactor
            height: parent.height
            color: "#80808080"
            opacity: 0
            visible: opacity > 0

            Behavior on x { NumberAnimation { duration: 200 } }
            Behavior on opacity { NumberAnimation { duration: 200 } }

            Rectangle {
                id: configTitleArea
                width: parent.width
                height: configCloseButton.height + 2 * configCloseButton.anchors.margins
                color: "#60000000"

                ImageButton {
                    id: configCloseButton
                    anchors { right: parent.right; top: parent.top; margins: 5 }
                    source: "images/close.png"
                    visible: dialog.modality === Qt.WindowModal
                    onClicked: cameraPropertiesPanel.hide()
                }
            }

            Flickable {
                id: scroller
                anchors { left: parent.left; right: parent.right; top: configTitleArea.bottom; bottom: parent.bottom; margins: 5 }
                clip: true
                contentHeight: cameraProperties.height

                CameraProperties {
                    id: cameraProperties
                    width: scroller.width
                    camera: camera
                    videoOutput: videoOutput
                }
            }
        }
    }
}
