import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// With `credentials: signedIn ? account : null`, nothing goes on with the account after a sign-out.
TestCase {
    id: test
    name: "SignedOut"

    ScriptedServer { id: server }
    FeatureService { id: service }
    Component { id: accounts; UserCredentials { token: "ann-was-here" } }
    Component { id: logins; UserCredentials { userName: "ann"; password: "right" } }
    Component { id: tables; GeodatabaseFeatureServiceTable {} }
    Component {
        id: maps

        Map {
            property alias shown: layer

            width: 100
            height: 100
            GraphicsLayer {}
            KartixFeatureLayer { id: layer; url: service.url(0); credentials: UserCredentials { userName: "ann"; password: "right" } }
        }
    }

    function init() {
        server.reset()
        server.answer("*", { json: { error: { code: 499, message: "Token Required" } } })
    }

    function cleanup() {
        KartixRuntime.identityManager.removeAllCredentials()
    }

    function test_taskWithoutItsAccount_data() {
        const parameters = (type, values = "") => Qt.createQmlObject(`import Kartix.Velmora.Runtime 1.0; ${type} { ${values} }`, test)
        const area = { xmin: 0, ymin: 0, xmax: 1, ymax: 1, spatialReference: { wkid: 4326 } }
        return [
            ["ExportTileCacheTask", task => task.estimateTileCacheSize({ tile_package: true, exportBy: "levelId", levels: "0;1", area_of_interest: area })],
            ["FindTask", task => task.execute({ searchText: "a", layerIds: [0], searchFields: ["a"] })],
            ["GeodatabaseSyncTask", task => task.generateGeodatabase(parameters("GenerateGeodatabaseParameters", "layerIds: [0]"),
                                                                   TestFiles.temporaryFolder() + "/a.geodatabase")],
            ["IdentifyTask", task => task.execute({ geometry: { x: 0, y: 0 }, mapExtent: area, imageWidth: 9, imageHeight: 9, DPI: 96 })],
            ["QueryTask", task => task.execute({ where: "1=1" })],
            ["ServiceInfoTask", task => task.fetchMapServiceInfo()],
            ["ServiceLocator", task => task.find(parameters("LocatorFindParameters", "text: 'a'"))],
            ["OnlineRouteTask", task => task.defaultParameters],
            ["ClosestFacilityTask", task => task.defaultParameters],
            ["ServiceAreaTask", task => task.defaultParameters],
        ].map(([type, ask]) => ({ tag: type, ask }))
    }

    function test_taskWithoutItsAccount(row) {
        const task = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; ${row.tag} { url: "${server.url("/rest/services/S/Server")}" }`, test)
        const isTokenShown = () => JSON.stringify(server.requests()).includes("ann-was-here")
        task.credentials = createTemporaryObject(accounts, test)
        row.ask(task)
        tryVerify(isTokenShown)
        task.credentials = null
        compare(task.credentials.token, "")
        wait(0)
        server.reset()
        init()
        row.ask(task)
        tryVerify(() => server.requestCount() > 0)
        wait(100)
        verify(!isTokenShown())
    }

    function test_openTableWithoutItsAccount() {
        service.requireLogin("ann", "right")
        const table = createTemporaryObject(tables, test, { url: service.url(0), credentials: createTemporaryObject(logins, test) })
        table.initialize()
        tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusInitialized)
        table.queryServiceFeatures({ where: "1=1" })
        tryCompare(table, "queryServiceFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        table.credentials = null
        KartixRuntime.identityManager.removeAllCredentials()
        table.queryServiceFeatures({ where: "1=1" })
        tryCompare(table, "queryServiceFeaturesStatus", Enums.QueryFeaturesStatusErrored)
    }

    function test_openLayerWithoutItsAccount() {
        service.requireLogin("ann", "right")
        const layer = createTemporaryObject(maps, test).shown
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        layer.queryFeatures({ where: "1=1" })
        tryCompare(layer, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        layer.credentials = null
        KartixRuntime.identityManager.removeAllCredentials()
        layer.queryFeatures({ where: "1=1" })
        tryCompare(layer, "queryFeaturesStatus", Enums.QueryFeaturesStatusErrored)
    }
}
