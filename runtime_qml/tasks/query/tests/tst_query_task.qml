import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TroublesTestCase {
    name: "QueryTask"
    subject: Component { QueryTask {} }
    statusProperty: "queryTaskStatus"
    errorProperty: "queryError"
    replies: ({ "/query": { json: { features: [{ attributes: { name: "Zürich" } }] } } })
    start: task => task.execute({ where: "1=1", outFields: ["name", "id"] })
    check: task => compare(task.queryResult.graphics[0].attributes, { name: "Zürich" })

    Query { id: declared; where: "a = '5% + 1'" }

    function test_aNewQueryTakesThePlaceOfTheLast() {
        const task = newTask()
        compare(task.queryResult, null)
        server.answer(servicePath + "/query?where=" + declared.where, { stall: true })
        task.execute(declared)
        compare(task.queryTaskStatus, Enums.QueryTaskStatusInProgress)
        tryVerify(() => server.requestCount() === 1)
        runTo(task, completed)
        compare(server.requests()[1].query.outFields, "name,id")

        const first = task.queryResult
        runTo(task, completed)
        compare(first.graphics.length, 1)
    }

    function test_aCountIsTold() {
        const task = newTask()
        server.answer(servicePath + "/query", { json: { count: 42 } })
        start(task)
        tryCompare(task, statusProperty, completed)
        compare([task.queryResult.count, task.queryResult.graphics.length], [42, 0])
    }

    function graphicsOf(task) { return task.queryResult.graphics }

    function collect() {
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
    }

    // Nothing but the task holds the result.
    function test_aListLastsAsLongAsItsResult() {
        const task = newTask()
        runTo(task, completed)
        const list = graphicsOf(task)
        collect()
        compare([list.length, list[0].attributes.name], [1, "Zürich"])
        runTo(task, completed)
        collect()
        compare([list.length, list[0]], [0, undefined])
        compare(graphicsOf(task).length, 1)
    }
}
