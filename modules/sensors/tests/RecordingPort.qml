import QtQml 2.15
import Kartix.Velmora.Sensors 1.0

SensorPort {
    id: port

    property var seen: []

    dataFormat: SensorPort.Nmea
    baudRate: 4800
    csvSeparator: ";"

    onNmeaReceived: seen.push([talker, type, fields.join(), checksumValid].join("|"))
    onCsvReceived: seen.push(csv.join("|"))
    onTextReceived: seen.push(text)
    Component.onCompleted: port.connect()
}
