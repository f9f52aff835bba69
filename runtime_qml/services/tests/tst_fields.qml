import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "Fields"

    Component { id: fieldType; Field {} }
    RangeDomain { id: range; readonly property real span: maxValue - minValue }
    CodedValueDomain { id: coded; readonly property int count: codedValues.length }

    function test_aDomainOutlivesItsField() {
        const field = fieldType.createObject(this)
        compare([field.name, field.fieldType, field.domain], ["", Enums.FieldTypeNoType, null])
        field.json = {name: "depth", type: "vorlFieldTypeDouble", editable: true,
                      domain: {type: "range", name: "Depths", range: [0.5, 9]}}
        compare([field.fieldType, field.fieldTypeString, field.isEditable],
                [Enums.FieldTypeDouble, "vorlFieldTypeDouble", true])
        field.domain.domainName = "Soundings"
        compare(field.json.domain.name, "Soundings")

        const domain = field.domain
        field.json = {domain: {type: "inherited"}}
        compare(field.domain.objectType, "InheritedDomain")
        field.destroy()
        wait(0)
        gc()
        compare([domain.domainType, domain.domainName, domain.minValue, domain.maxValue],
                [Enums.DomainTypeRange, "Soundings", 0.5, 9])
    }

    function test_bindingsFollowJson() {
        verify(isNaN(range.span))
        range.json = {range: [10, 100]}
        range.json = range.json
        compare(range.span, 90)

        const values = [{code: 0.2, name: "Low"}, {code: 1, name: "Open"}, {code: "C", name: "Closed"}]
        coded.json = {type: "codedValue", name: "Status", codedValues: values}
        compare([coded.count, coded.domainName, coded.codedValues], [3, "Status", values])
    }
}
