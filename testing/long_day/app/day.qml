import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Controls 1.0
import Kartix.Velmora.Runtime.WebMap 1.0

// A surveyor's day: goes from page to page, edits and syncs, signs in and out, and looks for places.
// In the evening it syncs until nothing is left to send, tells which rows it has, and ends.
//
//     player day.qml -- <town's server> <feature service> <folder> <rounds>
App {
    id: app

    readonly property var given: Qt.application.arguments.slice(-4)
    readonly property string town: given[0]
    readonly property string service: given[1]
    readonly property var mercator: ({ wkid: 102100 })
    readonly property var pages: [onlineMap, webMap, items, places]

    property Geodatabase geodatabase
    readonly property var table: geodatabase ? geodatabase.geodatabaseFeatureTableByLayerId(0) : null
    property int round: 0
    property bool isEvening: false
    property bool isAllSent: false // and the last sync may still bring something

    width: 400
    height: 400

    function below(limit) {
        return Math.floor(Math.random() * limit)
    }

    function edit() {
        const ids = table.queryIdsResults
        const id = ids[below(ids.length)]
        if (ids.length < 20)
            table.addFeature({ geometry: { x: 1476000 + below(1000), y: 7086000, spatialReference: mercator },
                               attributes: { Note: "new in round " + round } })
        else if (below(3) === 0)
            table.deleteFeature(id)
        else
            table.updateFeature(id, { attributes: { Note: "changed in round " + round } })
    }

    function signInOrOut() {
        if (office.signedIn)
            return office.signOut()
        office.credentials.userName = "ann"
        office.credentials.password = "right"
        office.signIn()
    }

    function sync() {
        if (geodatabase)
            task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
        else
            task.generateGeodatabase({ layers: "0", returnAttachments: true, syncModel: "perLayer" },
                                     given[2] + "/day.geodatabase")
    }

    function work() {
        ++round
        if (table && table.queryIdsStatus === Enums.QueryIdsStatusCompleted)
            edit()
        if (table && table.queryIdsStatus !== Enums.QueryIdsStatusInProgress)
            table.queryIds({ where: "1=1" })
        if (round % 5 === 0 && !task.isBusy)
            sync()
        if (round % 10 === 0)
            page.sourceComponent = pages[round / 10 % pages.length]
        if (round % 70 === 0)
            signInOrOut()
        if (round === 100)
            rest("MORNING BREAK", () => console.info("WORK"))
        else if (round >= given[3] && table && table.queryIdsResults.length > 5) // which come late on a busy machine
            rest("EVENING BREAK", () => {
                page.sourceComponent = undefined
                isEvening = true
                console.info("SETTLING")
            })
    }

    // The map gives memory back once it has been at rest for a while.
    function rest(name, then) {
        console.info(name)
        clock.stop()
        page.sourceComponent = quietMap
        pause.then = then
        pause.start()
    }

    function finish() {
        if (task.isBusy)
            return
        if (isAllSent && task.syncStatus === Enums.SyncStatusCompleted) {
            clock.stop()
            table.queryIdsStatusChanged.connect(() => {
                if (table.queryIdsStatus !== Enums.QueryIdsStatusCompleted)
                    return
                console.info("ROWS", JSON.stringify(table.queryIdsResults.map(id => table.feature(id).attributes.Note)))
                Qt.quit()
            })
            return table.queryIds({ where: "1=1" })
        }
        isAllSent = !!geodatabase && !geodatabase.hasLocalEdits
        sync()
    }

    Timer {
        id: clock
        running: true
        repeat: true
        interval: 100
        onTriggered: app.isEvening ? app.finish() : app.work()
    }

    Timer {
        id: pause

        property var then

        interval: 5000
        onTriggered: {
            then()
            clock.start()
        }
    }

    Component { id: geodatabases; Geodatabase {} }

    GeodatabaseSyncTask {
        id: task

        readonly property bool isBusy: generateStatus === Enums.GenerateStatusInProgress ||
                                       syncStatus === Enums.SyncStatusInProgress

        url: app.service
        onGenerateStatusChanged: {
            if (generateStatus === Enums.GenerateStatusCompleted)
                app.geodatabase = geodatabases.createObject(app, { path: geodatabasePath })
        }
    }

    Portal { id: office; url: app.town }

    Loader { id: page; anchors.fill: parent }

    Component {
        id: onlineMap

        Map {
            id: map

            extent: Envelope {
                json: ({ xmin: 1475500, ymin: 7085500, xmax: 1477500, ymax: 7086500, spatialReference: app.mercator })
            }

            KartixTiledMapServiceLayer { url: app.town + "/tiles/MapServer" }
            KartixDynamicMapServiceLayer { url: app.town + "/pictures/MapServer" }
            KartixFeatureLayer { url: app.service + "/0" }
            FeatureLayer { featureTable: GeodatabaseFeatureServiceTable { url: app.service + "/1" } }
            FeatureLayer { featureTable: app.table }
            ScaleBar { map: map }

            Timer {
                running: true
                repeat: true
                interval: 150
                onTriggered: map.panTo({ x: 1476000 + app.below(100000), y: 7086000 + app.below(100000),
                                         spatialReference: app.mercator })
            }
        }
    }

    Component {
        id: webMap

        WebMap {
            id: map

            portal: office
            webMapId: "town"

            WebMapSearch { id: search; webMap: map; geocodeServerUrl: app.town + "/geocoder" }
            Timer {
                running: true
                interval: 300
                onTriggered: {
                    search.executeSearch("round", true)
                    search.executePlaceSearch()
                }
            }
        }
    }

    Component {
        id: quietMap
        Map { FeatureLayer { featureTable: app.table } }
    }

    Component { id: items; PortalItemsView { portal: office; query: "trees " + app.round } }

    Component {
        id: places

        Item {
            LocatorFindParameters { id: address; text: "Markt 1" }
            ServiceLocator { url: app.town + "/geocoder"; Component.onCompleted: find(address) }
        }
    }
}
