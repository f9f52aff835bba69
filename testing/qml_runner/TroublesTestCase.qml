import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// This test case runs one operation of a QML task through everything that can go wrong with each of
// its requests. A run must end once, succeed only where that is deserved, and the next one must work.
//
//     TroublesTestCase {
//         name: "QueryTroubles"
//         subject: Component { QueryTask {} }
//         statusProperty: "queryTaskStatus"
//         errorProperty: "queryError"
//         replies: ({ "/query": { json: { features: [{ attributes: { id: 1 } }] } } })
//         start: task => task.execute({ where: "1=1" })
//         check: task => compare(task.queryResult.graphics.length, 1)
//     }
TestCase {
    id: test

    property Component subject
    property string statusProperty // its signal is this with "Changed", and it counts as all do
    property string errorProperty
    property var replies // of a good run, by the path behind `serviceUrl`
    property var start   // starts the operation
    property var check   // verifies the result of a good run

    // The paths that meet the troubles. Leave out those whose failures the task gets over.
    property var troubled: Object.keys(replies)
    // The names of troubles that the operation rightly takes for an answer.
    property var except: []
    // Whether the application is asked for an account that the task lacks.
    property bool asksForAccount: true
    // For a task whose address or credentials are set otherwise.
    property var setUrl: (task, url) => { task.url = url }
    property var setCredentials: (task, credentials) => { task.credentials = credentials }

    property string servicePath: "/site/rest/services/Town/MapServer"
    readonly property string serviceUrl: scripted.url(servicePath)
    readonly property alias server: scripted

    readonly property int inProgress: 1
    readonly property int completed: 2
    readonly property int errored: 3
    property var outcomes: []

    ScriptedServer { id: scripted }
    Component { id: accounts; UserCredentials { userName: "ann"; password: "right" } }

    function refusal(code) {
        return { json: { error: { code: code, message: "Refused", details: [] } } }
    }

    function serve(condition) {
        for (const path in replies)
            server.answer(servicePath + path + (condition || ""), replies[path])
    }

    // A task whose outcomes are noted.
    function newTask() {
        server.reset()
        serve()
        const noted = []
        outcomes = noted
        const task = createTemporaryObject(subject, test)
        setUrl(task, serviceUrl)
        task[statusProperty + "Changed"].connect(() => {
            if (task[statusProperty] >= completed)
                noted.push(task[statusProperty])
        })
        return task
    }

    function runTo(task, expected) {
        start(task)
        tryVerify(() => outcomes.length > 0, 30000, "the run ends")
        wait(1) // for a second outcome
        compare(outcomes.splice(0), [expected], task[errorProperty].message)
        if (expected === completed)
            check(task)
        else
            verify(task[errorProperty].message !== "", "the error has a message")
    }

    function rowsOf(troubles) {
        const rows = []
        for (const path of troubled) {
            for (const name in troubles) {
                if (!except.includes(name))
                    rows.push({ tag: name + " at " + (path || "/"), path: path, trouble: troubles[name] })
            }
        }
        return rows
    }

    function test_badReply_data() {
        const start = '{"name":"Town","layers":[' + " ".repeat(100)
        return rowsOf({
            "error object": refusal(400),
            "error object without a code": { json: { error: {} } },
            "error status": { status: 500, body: "Internal error" },
            "login page": { status: 302, headers: { Location: "/login" } },
            "empty reply": { body: "" },
            "array": { json: [] },
            "unfinished JSON": { body: start },
            "cut reply": { body: start + "]}", cutAfter: 30 },
            "hang-up": { hangUp: true },
            "endless redirect": { status: 307, headers: { Location: "#again" } },
            "endless reply": { body: start + "]}", stallAfter: 30 },
            "stall": { stall: true }
        })
    }

    function test_badReply(row) {
        const task = newTask()
        server.answer(servicePath + row.path, row.trouble)
        server.answer("/login", { headers: { "Content-Type": "text/html" }, body: "<script>location = '/'</script>" })
        if (row.trouble.stall || row.trouble.stallAfter)
            server.setClientTimeout(300)
        runTo(task, errored)
        if (row.tag.startsWith("login page")) {
            const text = task[errorProperty].message + task[errorProperty].details
            verify(/web page|unknown/.test(text), text)
        }
        server.setClientTimeout(0)
        serve()
        runTo(task, completed)
    }

    function acceptOnly(token) {
        server.answer(servicePath + "*", refusal(499))
        server.answer(servicePath + "*?token=*", refusal(498))
        serve("?token=" + token)
    }

    function test_expiredToken() {
        const task = newTask()
        const issue = token => server.answer("/site/tokens", { json: { token: token } })
        server.answer("/site/rest/info", { json: { authInfo: { tokenServicesUrl: server.url("/site/tokens") } } })
        setCredentials(task, createTemporaryObject(accounts, test))
        for (const token of ["first", "renewed"]) {
            issue(token)
            acceptOnly(token)
            runTo(task, completed)
        }
        acceptOnly("withheld")
        server.answer("/site/tokens", { status: 503 })
        runTo(task, errored)
        issue("withheld")
        runTo(task, completed)
    }

    // In the turn in which a script has made the task.
    function test_asksForAccount() {
        if (!asksForAccount)
            return skip("It works with the portal's sign-in.")
        const task = newTask()
        server.answer("/site/rest/info", { json: { authInfo: { tokenServicesUrl: server.url("/site/tokens") } } })
        server.answer("/site/tokens", { json: { token: "asked" } })
        acceptOnly("asked")
        const identities = KartixRuntime.identityManager
        const answer = (url, credentials) => {
            credentials.userName = "ann"
            credentials.password = "right"
        }
        identities.userCredentialsRequired.connect(answer)
        runTo(task, completed)
        identities.userCredentialsRequired.disconnect(answer)
        identities.removeAllCredentials()
    }

    function test_meanwhile_data() {
        return rowsOf({ "owner destroyed": "destroy", "address changed": "move" })
    }

    function test_meanwhile(row) {
        let task = newTask()
        const route = servicePath + row.path
        server.answer(route, { stall: true })
        start(task)
        tryVerify(() => server.requestCount(route) > 0, 30000)
        if (row.trouble === "destroy") {
            task.destroy()
        } else {
            setUrl(task, serviceUrl + "/elsewhere")
            verify(task[statusProperty] !== inProgress)
        }
        tryVerify(() => server.openConnections() === 0, 30000, "the request is given up")
        compare(outcomes, [])

        if (row.trouble === "destroy")
            task = newTask()
        serve()
        setUrl(task, serviceUrl)
        runTo(task, completed)
    }

    function cleanup() {
        server.setClientTimeout(0)
    }
}
