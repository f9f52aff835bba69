import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "KartixRuntime"

    SignalSpy { id: spy; target: KartixRuntime }

    readonly property string client: "survey"
    UserCredentials {
        id: declared
        tokenServiceUrl: "https://portal.example/oauth2/token"
        oAuthClientInfo: OAuthClientInfo { clientId: test.client; oAuthMode: Enums.OAuthModeApp }
    }

    function test_declared_credentials_are_whole() {
        compare(declared.oAuthClientInfo.clientId, client)
        compare(declared.tokenServiceUrl, "https://portal.example/oauth2/token")
    }

    function test_cached_credentials_outlast_the_collector() {
        const identities = KartixRuntime.identityManager
        const url = "https://maps.example/site/rest/services"
        const signIn = () => identities.setCredential(KartixRuntime.createObject("UserCredentials", {userName: "ann"}), url)
        verify(signIn())
        gc()
        wait(0)
        compare(identities.credential(url).userName, "ann")
        verify(identities.removeCredential(url))
    }

    Component { id: views; Repeater { delegate: Item { readonly property var part: () => modelData.part } } }

    // A function of its own, so that no variable keeps the part.
    function showPart(view, owner, name) {
        view.model = [owner].map(each => ({ part: each[name] }))
    }

    function test_a_view_over_plain_objects_may_use_parts_data() {
        const place = { x: 3, y: 4, spatialReference: { wkid: 102100 } }
        const symbol = { type: "vorlSMS", style: "vorlSMSCircle", color: [1, 2, 3, 255], size: 5 }
        return [
            { tag: "Feature", name: "geometry", json: { geometry: place, attributes: {} } },
            { tag: "LocatorGeocodeResult", name: "location", json: { address: "Here", location: place, score: 1, attributes: {} } },
            { tag: "IdentifyResult", name: "feature", json: { layerId: 1, attributes: {}, geometry: place } },
            { tag: "RoutingDirection", name: "geometry", json: { attributes: {}, compressedGeometry: "+1+1+1" } },
            { tag: "UniqueValueInfo", name: "symbol", values: { symbol: KartixRuntime.createObject("SimpleMarkerSymbol") } },
            { tag: "ClassBreakInfo", name: "symbol", json: { classMaxValue: 1, symbol } },
        ]
    }

    function test_a_view_over_plain_objects_may_use_parts(row) {
        const owner = KartixRuntime.createObject(row.tag, row.values || { json: row.json })
        const expected = owner[row.name].objectType
        const view = createTemporaryObject(views, test)
        showPart(view, owner, row.name)
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
        const others = Array.from({ length: 1000 }, () => KartixRuntime.createObject("Point")) // where it would have been
        compare(view.itemAt(0).part().objectType, expected)
        compare(others.length, 1000)
    }

    function test_types_that_cannot_be_declared() {
        for (const name of ["RuntimeObject", "Enums", "RuntimeError", "IdentityManager", "Geometry", "Unit"]) {
            let message = ""
            try {
                Qt.createQmlObject("import Kartix.Velmora.Runtime 1.0; " + name + " {}", test)
            } catch (error) {
                message = error.qmlErrors[0].message
            }
            compare(message, "The Kartix type " + name + " is not creatable")
        }
    }

    function test_enumerations_keep_their_numbers() {
        compare([Enums.LayerStatusErrored, Enums.LayerStatusUninitialized, Enums.LayerTypePosition,
                 Enums.LayerTypeOpenStreetMap, Enums.LinearUnitCodeChain, Enums.PortalFileTypeCSV,
                 Enums.PortalItemTypeUnknown, Enums.PortalItemTypeLink, Enums.SyncStatusErrored],
                [0, 3, 13, 14, 9097, 0, -1, 59, 3])
    }

    function test_settings_signal_only_changes_data() {
        return [{tag: "doPost", value: true, same: true, back: false},
                {tag: "loggingEnabled", value: true, same: true, back: false},
                {tag: "installDirectory", value: "~/maps", same: TestFiles.homeFolder() + "/maps", back: ""}]
    }

    function test_settings_signal_only_changes(row) {
        spy.signalName = row.tag + "Changed"
        spy.clear()
        KartixRuntime[row.tag] = row.value
        KartixRuntime[row.tag] = row.same
        compare(KartixRuntime[row.tag], row.same)
        compare(spy.count, 1)
        KartixRuntime[row.tag] = row.back
    }

    function test_createObject_sets_properties() {
        const reference = KartixRuntime.createObject("SpatialReference", {json: {wkid: 4326}})
        const point = KartixRuntime.createObject("Point", {x: 1, y: 2.5, z: undefined, spatialReference: reference})
        compare(point.toText(), "Point(1, 2.5) WKID:4326")
        compare(KartixRuntime.createObject("OAuthClientInfo", {oAuthMode: "OAuthModeApp"}).oAuthMode, Enums.OAuthModeApp)
        compare(KartixRuntime.createObject("Text", {"font.pixelSize": 9}).font.pixelSize, 9)
        compare(KartixRuntime.createObject("LinearUnit").wkid, 9001)
    }

    function test_createObject_refuses_what_does_not_fit() {
        compare(KartixRuntime.createObject("Nonsense"), null)
        compare(KartixRuntime.createObject("Geometry"), null)
        compare(KartixRuntime.createObject("Point", {nonsense: 1}), null)
        compare(KartixRuntime.createObject("Point", {x: "far"}), null)
        compare(KartixRuntime.createObject("Point", {valid: true}), null)
    }

    function test_createObject_runs_nothing() {
        const run = "KartixRuntime.doPost = true"
        const hostile = "\\\"; Component.onCompleted: " + run + " //"
        compare(KartixRuntime.createObject("UserCredentials", {userName: hostile}).userName, hostile)
        compare(KartixRuntime.createObject("Item { Component.onCompleted: " + run + "\n} //"), null)
        compare(KartixRuntime.createObject("Item", {["Component.onCompleted: " + run + "; x"]: 1}), null)
        verify(!KartixRuntime.doPost)
    }
}
