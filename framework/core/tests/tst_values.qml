import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora 1.0

TestCase {
    id: test
    name: "Values"

    property int number: 1

    PropertySet { id: set }
    PropertySet { id: boundSet; objectName: "set " + test.number }
    BinaryData { id: bytes }
    Component { id: things; QtObject { property int number: 3 } }
    Component { id: plainSets; PropertySet {} }
    Component { id: headers; NetworkRequestHeaders {} }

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

    function test_aPropertySetMayHoldItself() {
        const outer = createTemporaryObject(plainSets, test), inner = createTemporaryObject(plainSets, test)
        outer.json = { self: outer, inner: inner, name: "Ann" }
        inner.outer = outer
        ignoreWarning(/lies within itself/)
        ignoreWarning(/lies within itself/)
        compare(outer.json, { self: {}, inner: { outer: {} }, name: "Ann" })
    }

    function giveObjects(set) {
        set.json = { one: things.createObject(null), many: { all: [things.createObject(null)] } }
        set.other = things.createObject(null)
    }

    function test_aPropertySetKeepsItsObjectsUntilTheyAreDestroyed() {
        const set = createTemporaryObject(plainSets, test)
        giveObjects(set)
        gc()
        wait(0)
        compare([set.one.number, set.many.all[0].number, set.other.number], [3, 3, 3])
        set.one.destroy()
        wait(0)
        gc()
        compare([set.one.number, set.json.one], [undefined, null])
    }

    function test_aNewPropertySetGetsValues() {
        const set = createTemporaryObject(plainSets, test, { objectName: "trees", json: { oak: 1, elm: 2 } })
        compare([set.objectName, set.oak, set.json], ["trees", 1, { elm: 2, oak: 1 }])
        compare(createTemporaryObject(headers, test, { referer: "a", userAgent: "b" }).json, { Referer: "a", "User-Agent": "b" })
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
