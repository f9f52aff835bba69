import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TroublesTestCase {
    name: "MapServiceInfo"
    subject: Component { ServiceInfoTask {} }
    statusProperty: "mapServiceInfoStatus"
    errorProperty: "mapServiceInfoError"
    replies: ({ "": { json: { mapName: "Zürich", layers: [{ id: 3, name: "Roads" }],
                              tables: [{ id: 7, name: "Owners" }] } } })
    start: task => task.fetchMapServiceInfo()
    check: task => {
        const info = task.mapServiceInfo
        compare([info.url, info.mapName, info.layers[0].name], [serviceUrl, "Zürich", "Roads"])
        compare(info.tables[0].json, { id: 7, name: "Owners" })
    }

    function test_credentialsOutliveTheTaskThatIsReplaced() {
        const task = newTask()
        task.credentials.userName = "ann"
        task.url = serviceUrl
        wait(1)
        compare(task.credentials.userName, "ann")
    }
}
