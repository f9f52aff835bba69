import QtTest 1.15
import Kartix.Velmora 1.0

TestCase {
    name: "ExifInfo"

    ExifInfo { id: exif }

    // Both files were written by ExifTool.
    function test_readsTags_data() {
        return [{ tag: "little_endian" }, { tag: "big_endian" }]
    }

    function test_readsTags(row) {
        exif.url = Qt.resolvedUrl("data/" + row.tag + ".jpg")
        verify(exif.isExifValid)
        fuzzyCompare(exif.gpsLatitude, -33.86, 1e-9)
        fuzzyCompare(exif.gpsLongitude, 151.2111, 1e-9)
        compare(exif.gpsAltitude, 56.7)
        compare(exif.imageValue(271), ["Fieldcam"])
        compare(exif.imageValue(274), 6)
        compare(exif.extendedValue(0x9204), -1.5)
        compare(exif.gpsValue(2), [33, 51, 36])
        compare(exif.gpsValue(0x10002), undefined)
        verify(exif.imageTags.indexOf(34665) < 0)

        exif.filePath = "tst_exif_info.qml"
        verify(!exif.isExifValid)
        verify(isNaN(exif.gpsLatitude))
        compare(exif.imageTags.length, 0)
    }
}
