import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "ServiceValues"

    TimeExtent { id: always }
    TimeExtent { id: morning; startDate: at(10); endDate: at(12) }
    TimeOptions { id: options; readonly property int boundOffset: timeOffset }
    TileInfo { id: scheme; json: ({rows: 512, origin: {x: 1, y: 2}, lods: [{level: 4, resolution: 8}]}) }
    Component { id: timeInfo; TimeInfo {} }

    function at(hour, milliseconds) {
        return new Date(2016, 1, 29, hour, 0, 0, milliseconds || 0)
    }

    function test_timeExtent() {
        compare([always.intersects(at(0)), morning.intersects(at(12)), morning.intersects(at(12, 1))],
                [true, true, false])
        compare([morning.intersects(morning.offset(2, 0, 0, 0)), morning.intersects(morning.offset(2, 0, 0, 1)),
                 morning.intersects(null)], [true, false, false])
        compare(morning.offset(1, 0, 0).startDate, new Date(2017, 1, 28, 10))
        compare(morning.offset(0, 0, 1, -1, 0, 0, 0).endDate, new Date(2016, 2, 1, 11))
    }

    function test_timeOptions() {
        options.json = {timeOffsetUnits: "vorlTimeUnitsDays", timeOffset: 2}
        compare([options.timeOffsetUnits, options.boundOffset], [Enums.TimeOptionsUnitsDays, 2])
        options.timeOffsetUnits = Enums.TimeOptionsUnitsHours
        compare(options.json.timeOffsetUnits, "vorlTimeUnitsHours")
    }

    function test_partsOutliveTheirTimeInfo() {
        const info = timeInfo.createObject(this)
        compare([info.timeExtent, info.exportOptions], [null, null])
        info.json = {startTimeField: "from", timeExtent: [1000, 2000], timeReference: {timeZone: "UTC"},
                     exportOptions: {timeOffset: 3}}
        info.exportOptions.timeOffset += 1
        compare([info.startTimeField, info.timeReference.timeZone], ["from", "UTC"])
        const extent = info.timeExtent, exportOptions = info.exportOptions
        info.destroy()
        wait(1)
        compare([extent.endDate.getTime(), exportOptions.timeOffset], [2000, 4])
    }

    function test_tileInfo() {
        compare([scheme.rows, scheme.origin.y, scheme.lods.length], [512, 2, 1])
        scheme.lods[0].level = 9 // a copy
        scheme.lods.push(KartixRuntime.createObject("LOD", {level: 5}))
        compare([scheme.lods[0].level, scheme.lods[1].level], [4, 5])
    }
}
