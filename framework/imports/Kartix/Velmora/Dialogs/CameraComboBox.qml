import QtQuick 2.5
import QtQuick.Controls 1.4
import QtMultimedia 5.5

// Switches a camera to another device.
ComboBox {
    property Camera camera

    model: QtMultimedia.availableCameras
    textRole: "displayName"
    visible: false

    onActivated: {
        camera.stop()
        camera.deviceId = model[index].deviceId
        camera.start()
    }

    onVisibleChanged: {
        const index = visible ? model.findIndex(entry => entry.deviceId === camera.deviceId) : -1
        if (index >= 0)
            currentIndex = index
    }
}
