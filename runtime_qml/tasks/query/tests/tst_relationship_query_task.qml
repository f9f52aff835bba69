import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TroublesTestCase {
    name: "RelationshipQueryTask"
    subject: Component { QueryTask {} }
    statusProperty: "relationshipQueryTaskStatus"
    errorProperty: "relationshipQueryError"
    replies: ({ "/queryRelatedRecords": { json: { relatedRecordGroups: [
        { objectId: 4, relatedRecords: [{ attributes: { name: "Zürich" } }] }] } } })
    start: task => task.executeRelationshipQuery({ objectIds: [4], relationshipId: 1 })
    check: task => {
        const group = task.relationshipQueryResult.relatedRecordGroups[0]
        compare([group.objectId, group.graphics[0].attributes], ["4", { name: "Zürich" }])
    }

    function test_listsOutliveTheirObjects() {
        const task = newTask()
        runTo(task, completed)
        const model = task.relationshipQueryResult.relatedRecordGroups[0].graphics
        gc()
        wait(0)
        compare(model.length, 1)
    }
}
