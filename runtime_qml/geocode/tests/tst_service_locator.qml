import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

Item {
    id: root

    readonly property var wgs84: ({ wkid: 4326 })
    readonly property var candidate: ({ address: "Markt 1", score: 97, location: { x: 13.26, y: 53.55 },
                                        attributes: { Floor: 2 } })

    SpatialReference { id: degrees; wkid: 4326 }
    SpatialReference {
        id: custom
        json: ({ wkt: 'GEOGCS["Moon",DATUM["Moon",SPHEROID["Moon",1737400,0]],PRIMEM["Zero",0],' +
                      'UNIT["Degree",0.0174532925199433]]' })
    }
    Point { id: bare; x: 1476123.456789; y: -2 }
    LocatorFindParameters { id: wanted; text: "Markt 1 & Co"; outSR: degrees; distance: 500 }
    Component { id: locators; ServiceLocator {} }

    function lastQuery(test, path) {
        return test.server.requests(test.servicePath + path).pop().query
    }

    TroublesTestCase {
        id: finding
        name: "Find"
        subject: locators
        statusProperty: "findStatus"
        errorProperty: "findError"
        replies: ({ "/find": { json: { spatialReference: root.wgs84, locations: [
            { name: "Markt 1", extent: { xmin: 13, ymin: 53, xmax: 14, ymax: 54 },
              feature: { geometry: { x: 13.26, y: 53.55 }, attributes: { Score: 87.4 } } }, {}] } } })
        start: task => task.find(wanted)
        check: task => {
            const found = task.findResults
            compare(found.map(r => [r.address, r.score, r.location.x, r.extent.yMax]),
                    [["Markt 1", 87, 13.26, 54]])
            compare([found[0].location.spatialReference.wkid, found[0].extent.spatialReference.wkid],
                    [4326, 4326])
            const query = root.lastQuery(finding, "/find")
            compare([query.text, query.outSR, query.maxLocations, query.outFields, query.distance],
                    ["Markt 1 & Co", "4326", "10", "*", undefined])
        }

        function test_nothingToFindIsAnErrorAndDoesNotBlock() {
            const task = newTask()
            task.find({ text: "Markt 1" }) // QML makes null of it
            tryCompare(task, "findStatus", Enums.FindStatusErrored)
            verify(task.findError.message.includes("LocatorFindParameters"))
            compare(server.requestCount(), 0)
            outcomes.pop()
            runTo(task, completed)
        }

        function test_theDescriptionIsFetchedOnceForEachUser() {
            const task = newTask()
            server.answer(servicePath, [refusal(400), { json: {
                serviceDescription: "Town", spatialReference: root.wgs84,
                addressFields: [{ name: "Street", required: true }, {}],
                singleLineAddressField: { name: "Line", type: "vorlFieldTypeString" },
                locatorProperties: { MaxBatchSize: 10 } } }])
            compare(task.locatorServiceInfo.serviceDescription, "")
            const info = task.locatorServiceInfo
            compare([info.addressFields.length, info.addressFields[0].isRequired,
                     info.singleLineAddressField.name, info.spatialReference.wkid,
                     info.locatorProperties.MaxBatchSize], [1, true, "Line", 4326, "10"])
            compare(task.locatorServiceInfo.serviceDescription, "Town")
            compare(server.requestCount(servicePath), 2)
            task.credentials.userName = "ann"
            compare(task.locatorServiceInfo.serviceDescription, "Town")
            compare(server.requestCount(servicePath), 3)
        }
    }

    TroublesTestCase {
        id: geocoding
        name: "Geocode"
        subject: locators
        statusProperty: "geocodeStatus"
        errorProperty: "geocodeError"
        replies: ({ "/findAddressCandidates":
                    { json: { spatialReference: root.wgs84, candidates: [root.candidate] } } })
        start: task => task.geocode({ Street: "Markt 1", ZIP: 17033 }, ["Floor", "Side"], custom)
        check: task => {
            compare(task.geocodeResults.map(r => [r.address, r.score, r.attributes.Floor]),
                    [["Markt 1", 97, "2"]])
            const query = root.lastQuery(geocoding, "/findAddressCandidates")
            compare([query.Street, query.ZIP, query.outFields], ["Markt 1", "17033", "Floor,Side"])
            verify(JSON.parse(query.outSR).wkt.includes("Moon"))
        }
    }

    TroublesTestCase {
        id: batching
        name: "BatchGeocode"
        subject: locators
        statusProperty: "batchGeocodeStatus"
        errorProperty: "batchGeocodeError"
        replies: ({ "/geocodeAddresses": { json: { spatialReference: root.wgs84,
                                                   locations: [root.candidate, {}, root.candidate] } } })
        start: task => task.batchGeocode([{ Street: "A" }, { Street: "B", OBJECTID: 7 }, { Street: "" }], null)
        check: task => {
            const locations = task.batchGeocodeResult.locations
            compare([locations.length, locations[1].location.spatialReference.wkid], [2, 4326])
            const query = root.lastQuery(batching, "/geocodeAddresses")
            compare(JSON.parse(query.addresses).records.map(r => [r.attributes.OBJECTID, r.attributes.Street]),
                    [[0, "A"], [7, "B"], [1, ""]])
            compare(query.outSR, undefined)
        }

        function test_fieldsOfAnAddressAreTexts() {
            const task = newTask(), day = new Date()
            ignoreWarning("Left out, as it is no text: Place")
            task.batchGeocode([{ Seen: day, Roof: Qt.rgba(1, 0, 0, 1), Place: bare }], null)
            tryVerify(() => task.batchGeocodeStatus === completed)
            const { Seen, Roof, Place } = JSON.parse(root.lastQuery(batching, "/geocodeAddresses").addresses).records[0].attributes
            compare([Seen, Roof, Place], [day.toJSON(), "#ff0000", undefined])
        }
    }

    TroublesTestCase {
        id: reversing
        name: "ReverseGeocode"
        subject: locators
        statusProperty: "reverseGeocodeStatus"
        errorProperty: "reverseGeocodeError"
        replies: ({ "/reverseGeocode": { json: { address: { Street: "Markt 1" },
                                                 location: { x: 13.26, y: 53.55, spatialReference: root.wgs84 } } } })
        start: task => task.reverseGeocode(bare, 100, degrees)
        check: task => {
            const result = task.reverseGeocodeResult
            compare([result.addressFields.Street, result.location.y], ["Markt 1", 53.55])
            const query = root.lastQuery(reversing, "/reverseGeocode")
            verify(query.location.split(",").map(Number)[0] === bare.x)
            compare([query.distance, query.outSR], ["100", "4326"])
        }
    }
}
