import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "LocalLocator"

    // The place of Stargarder Straße 18 in the extract, in degrees and in Web Mercator by PROJ.
    readonly property var house: ({ lon: 13.2611288, lat: 53.5544838, x: 1476222.11, y: 7086228.33 })

    SpatialReference { id: mercator; wkid: 102100 }
    Component { id: locators; LocalLocator { path: TestFiles.townLocator("all") } }
    Component { id: parameters; LocatorFindParameters {} }
    Component { id: points; Point { spatialReference: mercator } }
    Component { id: envelopes; Envelope { spatialReference: mercator } }
    Component {
        id: tuned
        LocalLocator {
            path: TestFiles.townLocator("addresses")
            settings: LocatorSettings { memoryLimit: 1; preloadDictionaries: true }
        }
    }
    SignalSpy { id: spy }

    function make(component, properties) {
        return createTemporaryObject(component, test, properties || {})
    }

    // Returns the status with which an operation ends.
    function run(locator, operation, ...values) {
        spy.target = null
        spy.signalName = operation + "StatusChanged"
        spy.target = locator
        spy.clear()
        locator[operation](...values)
        tryVerify(() => spy.count > 0 && locator[operation + "Status"] !== Enums.FindStatusInProgress, 30000)
        return locator[operation + "Status"]
    }

    function find(locator, properties) {
        compare(run(locator, "find", make(parameters, properties)), Enums.FindStatusCompleted,
                locator.findError.message)
        return locator.findResults
    }

    function verifyAtHouse(location) {
        compare(location.spatialReference.wkid, 102100)
        fuzzyCompare(location.x, house.x, 0.1)
        fuzzyCompare(location.y, house.y, 0.1)
    }

    function test_find() {
        const locator = make(locators)
        const found = find(locator, { text: "stargarder str. 18, neubrandenburg", outSR: mercator })[0]
        compare([found.address, found.score, found.attributes.Loc_name, found.attributes.House],
                ["Stargarder Straße 18, 17033 Neubrandenburg", 100, "addresses", "18"])
        verifyAtHouse(found.location)
        compare(JSON.parse(JSON.stringify(found)).address, found.address)

        const own = find(locator, { text: "18 Stargarder Straße 17033", maxLocations: 1, outFields: ["City"] })
        compare([own.length, own[0].location.spatialReference.wkid, own[0].attributes.House],
                [1, 4326, undefined])
        fuzzyCompare(own[0].location.y, house.lat, 1e-6)
        compare(find(locator, { text: "Atlantisboulevard 8" }), [])
        compare(found.score, 100) // it outlives its run
    }

    Component { id: views; Repeater { delegate: Item { readonly property var address: () => modelData.address } } }

    // A function of its own, so that no variable keeps the results.
    function fill(view, locator) {
        view.model = find(locator, { text: "Stargarder Straße 18, 17033" })
    }

    function test_aViewMayKeepWhatItShowsWhenNothingMoreIsFound() {
        const locator = make(locators)
        const rows = make(views)
        fill(rows, locator)
        for (let i = 0; i < 2; ++i)
            compare(find(locator, { text: "Atlantisboulevard 8" }), [])
        gc()
        wait(1)
        compare(rows.itemAt(0).address(), "Stargarder Straße 18, 17033 Neubrandenburg")
    }

    function test_anExtentInTheMapsReferenceNarrowsTheSearch_data() {
        return [{ tag: "with outSR", outSR: mercator }, { tag: "without" }]
    }

    function test_anExtentInTheMapsReferenceNarrowsTheSearch(row) {
        const locator = make(locators)
        const within = (x, y) => {
            const box = make(envelopes, { xMin: x - 50, yMin: y - 50, xMax: x + 50, yMax: y + 50 })
            const properties = { text: "Stargarder Straße 18", searchExtent: box }
            if (row.outSR)
                properties.outSR = row.outSR
            return find(locator, properties).filter(r => r.score === 100).map(r => r.attributes.City)
        }
        compare(within(house.x, house.y), ["Neubrandenburg"])
        compare(within(house.x + 1000, house.y), [])
    }

    function test_aNewGeocodeReplacesTheLastAndAnErrorKeepsItsResults() {
        const locator = make(tuned)
        compare(locator.settings.memoryLimit, 1)
        const seen = []
        locator.geocodeStatusChanged.connect(() => seen.push(locator.geocodeStatus))
        locator.geocode({ Address: "Dorfstraße 1" }, [], mercator)
        compare(locator.geocodeStatus, Enums.GeocodeStatusInProgress)
        locator.geocode({ Address: "Stargarder Straße 18", Postcode: 17033 }, [], mercator)
        tryCompare(locator, "geocodeStatus", Enums.GeocodeStatusCompleted)
        compare(run(locator, "geocode", { City: "Penzlin" }, [], null), Enums.GeocodeStatusErrored)
        compare(locator.geocodeError.message, "Input location is missing a required attribute.")
        const started = Enums.GeocodeStatusInProgress
        compare(seen, [started, started, Enums.GeocodeStatusCompleted, started, Enums.GeocodeStatusErrored])
        verifyAtHouse(locator.geocodeResults[0].location)
    }

    function test_aBatchGoesOnAfterAFailureAndItsCandidatesOutliveIt() {
        const locator = make(tuned)
        const addresses = [{ City: "Penzlin" }, { Address: "Stargarder Straße 18", City: "Neubrandenburg" }]
        compare(run(locator, "batchGeocode", addresses, mercator), Enums.BatchGeocodeStatusCompleted)
        const first = locator.batchGeocodeResult.locations[0]
        compare(run(locator, "batchGeocode", addresses, null), Enums.BatchGeocodeStatusCompleted)
        gc()
        wait(1)
        verifyAtHouse(first.location)
        compare(run(locator, "batchGeocode", [{ Address: "Nowhere 1" }], null), Enums.BatchGeocodeStatusErrored)
        compare(locator.batchGeocodeError.message, "Unable to batch geocode.")
    }

    function test_reverseGeocode() {
        const locator = make(locators)
        const near = make(points, { x: house.x + 1, y: house.y })
        for (const reference of [null, mercator]) {
            compare(run(locator, "reverseGeocode", near, 50, reference), Enums.ReverseGeocodeStatusCompleted)
            const fields = locator.reverseGeocodeResult.addressFields
            compare([fields.Street, fields.House], ["Stargarder Straße", "18"])
        }
        verifyAtHouse(locator.reverseGeocodeResult.location)
        for (const [place, reason] of [[make(points, { x: 0, y: 0 }), /^Unable to find the address.$/], [null, /Point/]]) {
            compare(run(locator, "reverseGeocode", place, 50, mercator), Enums.ReverseGeocodeStatusErrored)
            verify(reason.test(locator.reverseGeocodeError.message))
        }
    }

    LocalLocator { id: lateLocator; readonly property int fieldCount: locatorServiceInfo.addressFields.length }

    function test_aDescriptionIsFollowedToAnotherLocator() {
        compare(lateLocator.fieldCount, 0)
        lateLocator.path = TestFiles.townLocator("all")
        verify(lateLocator.fieldCount > 0)
    }

    function test_description() {
        const locator = make(locators), info = locator.locatorServiceInfo
        verify(locator.locatorServiceInfo === info)
        compare([info.singleLineAddressField.name, info.spatialReference.wkid], ["SingleLine", 4326])
        compare(info.addressFields[0].toText(),
                "LocatorFieldInfo [alias=Street or place, name=Address, required=true, type=vorlFieldTypeString]")
        verify(Array.from(info.intersectionCandidateFields).some(field => field.name === "Street2"))
    }

    function test_aNewPathGivesUpTheRunAndABadOneIsAnError() {
        const locator = make(locators)
        const damaged = TestFiles.temporaryFolder() + "/damaged.loc"
        TestFiles.writeText(damaged, "")
        TestFiles.writeText(damaged + "b", "PLBS")
        ignoreWarning(/Geocode exception/)
        for (const path of [damaged, "/no/such.loc"]) {
            locator.find(make(parameters, { text: "Markt" }))
            locator.path = path
            compare(locator.findStatus, Enums.FindStatusReady)
            compare(run(locator, "find", make(parameters, { text: "Markt" })), Enums.FindStatusErrored)
            compare(locator.findError.message, "Locator not initialized.")
        }
        compare(locator.path, "")
    }
}
