import QtTest 1.15
import Kartix.Velmora 1.0

TestCase {
    id: test
    name: "Values"

    property int number: 1

    PropertySet { id: set }
    PropertySet { id: boundSet; objectName: "set " + test.number }
    BinaryData { id: bytes }

    function test_propertySet() {
        set.json = { name: "Ann", age: 7, twin: "Ann" }
        set.age = 8
        compare(set.replaceVariables("@NAME@ is @age@ @other@"), "Ann is 8 @other@")
        compare(set.replaceVariables("${NAME} ${name}", true, "${key}"), "${NAME} Ann")
        compare(set.containsValue("Ann"), ["name", "twin"])
        set.clear()
        verify(set.containsKey("name"))
        compare(set.value("name", "default"), "default")
    }

    function test_aBoundPropertySetGetsNewKeys() {
        boundSet.first = 1
        number = 2
        boundSet.first = 2
        boundSet.second = Qt.binding(() => number)
        boundSet.json = { third: 3 }
        boundSet.fourth = Qt.binding(() => number * boundSet.first)
        number = 5
        boundSet.fifth = 5
        compare([boundSet.objectName, boundSet.json], ["set 5", { first: 2, second: 5, third: 3, fourth: 10, fifth: 5 }])
    }

    function test_binaryData() {
        verify(bytes.isNull)
        bytes.setStringData("hé")
        compare([bytes.size, bytes.dataAt(1), bytes.dataAt(3)], [3, -61, undefined])
        compare(bytes.stringData(BinaryData.TextEncodingLatin1), "hÃ©")
        bytes.size = 4
        verify(bytes.setDataAt(0, 300))
        compare(Array.from(new Uint8Array(bytes.data)), [44, 0xC3, 0xA9, 0])
        bytes.textEncoding = BinaryData.TextEncodingUtf16
        bytes.setStringData("ab", BinaryData.TextEncodingUnknown)
        bytes.data = [1, 2]
        compare(bytes.size, 4)
        bytes.size = 0
        verify(!bytes.isNull)
        bytes.clear()
        verify(bytes.isNull)
    }
}
