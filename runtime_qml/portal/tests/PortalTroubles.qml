import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

// The table of troubles for an operation on a portal, whose user is ann.
TroublesTestCase {
    id: test

    property var signInReplies: ({
        "/sharing/rest": { json: { currentVersion: "3.1" } },
        "/sharing/rest/info": { json: { authInfo: { tokenServicesUrl: server.url("/site/token") } } },
        "/token": { json: { token: "t" } },
        "/sharing/rest/portals/self": { json: { name: "Town" } },
        "/sharing/rest/community/self": { json: { username: "ann" } }
    })
    readonly property PortalItemInfo item: PortalItemInfo { itemId: "i"; file: "a.csv"; fileContentText: "x,y" }

    servicePath: "/site"
    statusProperty: "requestStatus"
    errorProperty: "requestError"
    // A request belongs to the address that it was sent to, and its answer is still wanted.
    except: ["address changed"]
    asksForAccount: false
    setUrl: (task, url) => {
        // The table takes any open connection for the task's.
        for (const path in signInReplies)
            server.answer(servicePath + path, Object.assign({ headers: { Connection: "close" } }, signInReplies[path]))
        const portal = createTemporaryObject(portals, test, { url })
        portal.signIn()
        tryVerify(() => portal.user.username === "ann")
        task.portal = portal
    }

    Component { id: portals; Portal { credentials: UserCredentials { userName: "ann"; password: "right" } } }

    // A token that is refused although it is new is none to renew again.
    function test_expiredToken() {
        const task = newTask()
        for (const path in replies)
            server.answer(servicePath + path, refusal(498))
        runTo(task, errored)
        serve()
        runTo(task, completed)
    }
}
