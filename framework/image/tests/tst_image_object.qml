import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    name: "ImageObject"

    ImageObject { id: picture }
    ImageObject { id: other }
    ScriptedServer { id: server }
    Image { id: sent }
    Image { id: small; sourceSize: Qt.size(20, 40) }
    NetworkRequest {
        id: download
        responseType: "base64"
        onReadyStateChanged: if (readyState === NetworkRequest.DONE) sent.source = "image://picture/" + response
    }
    Image { id: view; source: picture.url; asynchronous: true }
    Image { id: thumbnail; sourceSize.width: 10 }
    Component { id: shown; Image {} }

    function init() {
        picture.clear(100, 50)
        picture.fill("blue")
        picture.setPixel(0, 0, "red")
        picture.sync()
    }

    function test_anImageFollowsTheEdits() {
        tryCompare(view, "implicitWidth", 100)
        picture.rotate(90)
        tryCompare(view, "implicitWidth", 50)
        compare(picture.pixel(49, 0), "#ff0000")
        verify(other.load(picture.url))
        compare(other.size, Qt.size(50, 100))
    }

    function test_derivedImages() {
        compare(picture.scaled(20, 20).size, Qt.size(20, 10))
        compare(picture.mirrored(true, false).pixel(99, 0), "#ff0000")
        compare(picture.copy(Qt.rect(10, 10, 20, 30)).size, Qt.size(20, 30))
        compare(picture.convertedToFormat(ImageObject.ImageFormatGrayscale8).depth, 8)
        verify(picture.convertedToFormat(99).empty)
        compare(picture.create(64, 64).pixel(63, 63), "#000000")
    }

    function test_aDerivedImageShowsInAnotherSizeAfterACollection() {
        thumbnail.source = picture.scaledToWidth(40).url
        compare(thumbnail.status, Image.Ready)
        gc()
        wait(0)
        thumbnail.sourceSize.width = 20
        compare([thumbnail.status, thumbnail.implicitWidth], [Image.Ready, 40])
    }

    function test_savesAndLoads() {
        const path = TestFiles.temporaryFolder() + "/a.png"
        picture.setText("Author", "Ann")
        verify(picture.save(path))
        verify(!picture.save(path, "no such format"))
        verify(other.load(TestFiles.url(path)))
        compare([other.textValues, other.pixel(0, 0)], [{ Author: "Ann" }, Qt.rgba(1, 0, 0, 1)])
        verify(!other.load(path + ".missing"))
    }

    function test_manyPicturesShareTheMemory() {
        const folder = TestFiles.temporaryFolder()
        const sides = []
        picture.clear(2000, 2000, ImageObject.ImageFormatMono)
        for (let i = 0; i < 30; ++i) {
            const path = `${folder}/${i}.png`
            verify(picture.save(path))
            const image = createTemporaryObject(shown, this, { source: "image://thumbnail/" + Qt.btoa(path) })
            tryCompare(image, "status", Image.Ready)
            sides.push(image.implicitWidth)
        }
        compare([sides[0], sides[10], sides[29]], [2000, 1024, 128])
    }

    function test_aFewBytesDoNotFillTheMemory() {
        const path = TestFiles.temporaryFolder() + "/a.png"
        for (const [side, isShown] of [[10000, false], [3000, true]]) {
            picture.clear(side, side, ImageObject.ImageFormatMono)
            verify(picture.save(path))
            compare(other.load(path), isShown)
            server.answer("/a.png", { body: TestFiles.readBytes(path) })
            sent.source = ""
            download.open("GET", server.url("/a.png"))
            download.send()
            tryCompare(sent, "status", Image.Ready)
            compare(sent.implicitWidth, isShown ? 2048 : 1)
        }
    }

    // The camera was held upright, which it has noted beside the picture as it lay on the chip.
    function test_photosAreShownUpright() {
        const path = TestFiles.temporaryFolder() + "/a.jpg"
        verify(picture.save(path))
        const orientation = [0xff, 0xe1, 0, 34, ...Array.from("Exif\0\0II*\0", letter => letter.charCodeAt(0)),
                             8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0, 0, 0, 0, 0]
        const bytes = Array.from(new Uint8Array(TestFiles.readBytes(path)))
        TestFiles.writeBytes(path, new Uint8Array([...bytes.slice(0, 2), ...orientation, ...bytes.slice(2)]).buffer)
        server.answer("/a.jpg", { body: TestFiles.readBytes(path) })

        download.open("GET", server.url("/a.jpg"))
        download.send()
        tryCompare(sent, "implicitHeight", 100)
        compare(sent.implicitWidth, 50)
        small.source = sent.source
        tryCompare(small, "status", Image.Ready)
        compare([small.implicitWidth, small.implicitHeight], [20, 40])
        small.source = "image://thumbnail/" + Qt.btoa(path)
        tryCompare(small, "status", Image.Ready)
        compare([small.implicitWidth, small.implicitHeight], [20, 40])
    }

    function test_aPictureWithAPaletteTakesAnyColour() {
        for (const draw of [() => picture.setPixel(1, 1, "#123456"), () => picture.fill("#123456")]) {
            picture.convertToFormat(ImageObject.ImageFormatIndexed8)
            draw()
            compare(picture.pixel(1, 1), "#123456")
        }
    }

    function test_oddPicturesAndAreas() {
        const odd = Qt.createQmlObject("import Kartix.Velmora 1.0; ImageObject {}", this)
        for (let format = 1; format < 30; ++format) {
            odd.clear(1, 3, format)
            verify(odd.rotated(62.33).width > 1)
        }
        compare(odd.copy(2147483647, 0, 2147483647, 1).width, 0)
    }
}
