import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "CoordinateConversion"

    readonly property CoordinateConversion conversion: KartixRuntime.coordinateConversion

    SpatialReference { id: wgs84; wkid: 4326 }
    SpatialReference { id: zone18; wkid: 32618 }
    Point { id: place; x: 323481.51; y: 4306482.05; spatialReference: zone18 }

    function test_there_and_back_data() {
        const old = Enums.MgrsConversionModeOldStyle
        const hemispheres = Enums.UtmConversionModeUseNorthSouthLatitudeIndicators
        return [
            {tag: "decimalDegrees", text: place.toDecimalDegrees(5), expected: "38.88949N 077.03526W"},
            {tag: "degreesDecimalMinutes", text: place.toDegreesDecimalMinutes(3), expected: "38 53.369N 077 02.116W"},
            {tag: "degreesMinutesSeconds", text: place.toDegreesMinutesSeconds(1), expected: "38 53 22.2N 077 02 06.9W"},
            {tag: "gars", text: place.toGars(), expected: "206LT26", modes: [Enums.GarsConversionModeCenter], metres: 2000},
            {tag: "georef", text: place.toGeoref(5, true), expected: "GJNJ5788453369"},
            {tag: "mgrs", text: place.toMgrs(old, 5, true, false), expected: "18SUU2348206482", modes: [old]},
            {tag: "usng", text: place.toUsng(5, false, true), expected: "18S UJ 23481 06482"},
            {tag: "utm", text: place.toUtm(hemispheres, true), expected: "18N 323482 4306482", modes: [hemispheres]}]
    }

    function test_there_and_back(row) {
        compare(row.text, row.expected)
        const back = conversion[row.tag + "ToPoint"](row.text, zone18, ...(row.modes || []))
        compare(back.spatialReference.wkid, 32618)
        fuzzyCompare(back.x, place.x, row.metres || 2)
        fuzzyCompare(back.y, place.y, row.metres || 2)
    }

    function test_a_failure_is_an_empty_point() {
        compare(conversion.decimalDegreesToPoint("45.5° N 120.25° W", wgs84).x, -120.25)
        verify(isNaN(conversion.decimalDegreesToPoint("45.5 120.25", null).x))
        verify(isNaN(conversion.usngToPoint("nowhere", wgs84).x))
    }

    SignalSpy { id: errors; target: zone18; signalName: "error" }

    function test_military_grid_of_a_spatial_reference() {
        const mode = Enums.MgrsConversionModeAutomatic
        compare(zone18.toMilitaryGrid(mode, 2, false, true, place), "18S UJ 23 06")
        fuzzyCompare(zone18.fromMilitaryGrid("18S UJ 23 06", mode).x, 323000, 1e-6)
        compare(zone18.toMilitaryGrid(mode, 2, false, true, null), "")
        compare(zone18.toMilitaryGrid(mode, -1, false, true, place), "")
        compare(zone18.fromMilitaryGrid("nowhere", mode), null)
        compare(errors.count, 2)
    }
}
