import QtQuick 2.15
import QtQuick.Window 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Dialogs 1.0
import Testing 1.0

DialogTest {
    id: test
    name: "ImageDialogs"
    width: 800
    height: 700

    readonly property string pictures: Velmora.standardPaths.writableLocation(StandardPaths.PicturesLocation)

    ImageChooserDialog { id: chooser }
    ImageChooserDialog { id: keyChooser }
    ImageChooserDialog { id: claimsChooser }
    ImageChooserDialog { id: fingerChooser }
    ImageCaptureDialog { id: capture; capturePath: Velmora.userHomePath + "/new/photos" }
    ImageObject { id: picture }
    Component { id: openChoosers; ImageChooserDialog { visible: true } }
    Component { id: smallChoosers; ImageChooserDialog { width: 340; height: 300 } }
    Component { id: smallCaptures; ImageCaptureDialog { width: 340; height: 300 } }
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
        verify(["OK", "Cancel"].every(text => waitFor(text).height >= 40)) // for fingers
        click("OK")
        compare([accepted.count, chooser.imagePath], [1, pictures + "/trip/~a.jpg"])
        chooser.open()
        mouseDoubleClickSequence(waitFor("b.PNG"))
        compare([accepted.count, chooser.visible, String(chooser.imageUrl)], [2, false, "file://" + pictures + "/trip/b.PNG"])
    }

    function test_oneThatIsOpenAtFirstShowsThePicturesFolder() {
        const strange = Velmora.standardPaths.writableLocation(StandardPaths.TempLocation) + "/strange.png"
        picture.clear(8, 8)
        verify(picture.save(strange) && picture.save(pictures + "/own.png"))
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", test)
        dialog = createTemporaryObject(openChoosers, test)
        waitFor("own.png")
        TestFiles.remove(strange)
        compare([find("strange.png"), log.warnings], [null, []])
        dialog.close()
    }

    function test_aFileThatClaimsAHugeSizeIsNotDecoded() {
        const folder = pictures + "/claims"
        TestFiles.writeText(folder + "/claim.png", "P6 16000 16000 255 ")
        picture.clear(300, 200)
        verify(picture.save(folder + "/\u00e4 100%.jpg"))
        ignoreWarning(folder + "/claim.png is not shown: it is damaged or far too large.")
        dialog = claimsChooser
        claimsChooser.open()
        mouseDoubleClickSequence(waitFor("claims"))
        const shownSize = name => {
            const image = find(Qt.btoa(folder + "/" + name))
            return image && image.status === Image.Ready ? image.implicitWidth : 0
        }
        waitFor("claim.png")
        tryVerify(() => shownSize("claim.png") === 1)
        tryVerify(() => shownSize("\u00e4 100%.jpg") > 100)
        claimsChooser.close()
    }

    function test_aFingerOpensAFolderByOneTap() {
        const empty = "There are no pictures in this folder."
        verify(Velmora.fileFolder(pictures + "/finger/inner").makeFolder())
        picture.clear(8, 8)
        verify(picture.save(pictures + "/finger/a.png"))
        dialog = fingerChooser
        accepted.clear()
        fingerChooser.open()
        const tap = item => {
            const finger = touchEvent(item)
            finger.press(1, item).commit()
            finger.release(1, item).commit()
        }
        const goTo = (folder, what) => {
            tap(waitFor(folder))
            waitFor(what)
        }
        click("finger") // the mouse's click only selects
        wait(Qt.styleHints.mouseDoubleClickInterval + 100) // or the next one would be the second of a double one
        verify(find("finger"))
        goTo("finger", "a.png")
        verify(!find(empty))
        wait(Qt.styleHints.mouseDoubleClickInterval + 100)
        tap(waitFor("a.png"))
        waitFor("OK")
        goTo("inner", empty)
        compare([accepted.count, fingerChooser.visible], [0, true])
        fingerChooser.close()
    }

    function test_choosesByKeyboard() {
        verify(Velmora.fileFolder(pictures + "/keys/inner").makeFolder())
        picture.clear(8, 8)
        for (const name of ["a.png", "b.png", "c.png"])
            verify(picture.save(pictures + "/keys/" + name))
        dialog = keyChooser
        accepted.clear()
        keyChooser.open()
        mouseDoubleClickSequence(waitFor("keys"))
        waitFor("c.png").Window.window.requestActivate()
        const press = (...keys) => keys.forEach(key => keyClick(key))
        press(Qt.Key_Return) // as one does that is still held from opening the dialog
        compare([accepted.count, keyChooser.visible, keyChooser.imagePath], [0, true, ""])
        press(Qt.Key_Down, Qt.Key_Right, Qt.Key_Right, Qt.Key_Right, Qt.Key_Right, Qt.Key_Return)
        tryVerify(() => !find("c.png")) // it is in the inner folder, which has only a way out
        compare([accepted.count, keyChooser.visible], [0, true])
        press(Qt.Key_Right, Qt.Key_Return)
        waitFor("c.png")
        press(Qt.Key_Right, Qt.Key_Right)
        const { window } = waitFor("c.png").Window
        const pictureView = window.activeFocusItem
        const goTo = item => {
            for (let tabs = 0; window.activeFocusItem !== item && tabs < 5; ++tabs)
                press(Qt.Key_Tab)
            compare(window.activeFocusItem, item)
        }
        goTo(find("Cancel"))
        goTo(pictureView)
        press(Qt.Key_Return, Qt.Key_Return)
        compare([accepted.count, keyChooser.visible, keyChooser.imagePath], [1, false, pictures + "/keys/b.png"])

        keyChooser.open()
        waitFor("c.png")
        press(Qt.Key_Right)
        goTo(find("Cancel"))
        press(Qt.Key_Return)
        compare([accepted.count, keyChooser.visible], [1, false])
    }

    function test_fitsAPhone_data() {
        return [{ tag: "chooser", dialogs: smallChoosers, last: "Cancel" },
                { tag: "capture", dialogs: smallCaptures, last: "camera.png" }]
    }

    function test_fitsAPhone({ dialogs, last }) {
        dialog = createTemporaryObject(dialogs, test)
        dialog.open()
        const button = waitFor(last)
        const { window } = button.Window
        compare([window.width, window.height], [340, 300])
        verify(window.minimumWidth <= 340 && window.minimumHeight <= 300) // or a window manager would widen it
        verify(button.mapToItem(null, 0, button.height).y < 300)
        dialog.close()
    }

    // As far as it goes without a camera.
    function test_theCaptureDialog() {
        dialog = capture
        const { capturePath } = capture
        capture.open()
        waitFor("No camera was found.").Window.window.requestActivate()
        for (const press of [() => click("camera.png"), () => keyClick(Qt.Key_Space)]) {
            press()
            tryVerify(() => Velmora.fileFolder(capture.capturePath).exists)
            capture.capturePath += "/others"
        }
        capture.capturePath = capturePath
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
