import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Dialogs 1.0

DialogTest {
    id: test
    name: "ImageDialogs"
    width: 800
    height: 700

    readonly property string pictures: Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)

    ImageChooserDialog { id: chooser }
    ImageCaptureDialog { id: capture; capturePath: Velmora.userHomePath + "/new/photos" }
    ImageObject { id: picture }
    SignalSpy { id: accepted; target: dialog; signalName: "accepted" }

    function test_choosesAPicture() {
        verify(Velmora.fileFolder(pictures + "/trip").makeFolder())
        picture.clear(8, 8)
        verify(picture.save(pictures + "/trip/~a.jpg") && picture.save(pictures + "/trip/b.PNG"))
        dialog = chooser
        chooser.open()
        const trip = waitFor("trip")
        verify(!find("OK"))
        mouseDoubleClickSequence(trip)
        click("~a.jpg")
        click("OK")
        compare([accepted.count, chooser.imagePath], [1, pictures + "/trip/~a.jpg"])
        chooser.open()
        mouseDoubleClickSequence(waitFor("b.PNG"))
        compare([accepted.count, chooser.visible, String(chooser.imageUrl)], [2, false, "file://" + pictures + "/trip/b.PNG"])
    }

    // As far as it goes without a camera.
    function test_theCaptureDialog() {
        dialog = capture
        capture.open()
        waitFor("No camera was found.")
        click("camera.png")
        verify(Velmora.fileFolder(capture.capturePath).exists)
        click("close.png")
        verify(!capture.visible)

        capture.open()
        click("gear.png")
        tryVerify(() => find("Flash") && find("Flash").mapToItem(null, 0, 0).x === 5)
        click("Flash")
        waitFor("Red Eye")
        capture.close()
    }
}
