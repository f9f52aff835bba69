import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// One operation of each kind: those left out share their way to the portal with one of these.
Item {
    readonly property string annsContent: "/sharing/rest/content/users/ann"
    // A change is finished without its owner, too.
    readonly property var notForChanges: ["address changed", "owner destroyed"]

    PortalTroubles {
        name: "SignInTroubles"
        subject: Component {
            Portal {
                property int requestStatus: 0
                property var requestError: ({ message: "" })
                credentials: UserCredentials { userName: "ann"; password: "right" }
                onSignInComplete: requestStatus = 2
                onSignInError: { requestError = error; requestStatus = 3 }
            }
        }
        replies: signInReplies
        troubled: ["/token", "/sharing/rest/community/self"]
        setUrl: (portal, url) => { portal.url = url }
        start: portal => { portal.signOut(); portal.requestStatus = 1; portal.signIn() }
        check: portal => compare(portal.user.username, "ann")
    }

    PortalTroubles {
        name: "SearchTroubles"
        subject: Component { PortalSearchItems {} }
        replies: ({ "/sharing/rest/search": { json: { results: [{ id: "i" }] } } })
        start: task => task.searchItems(null)
        check: task => compare(task.results[0].itemId, "i")
    }

    PortalTroubles {
        name: "DownloadTroubles"
        subject: Component { PortalDownloadItemData {} }
        replies: ({ "/sharing/rest/content/items/i/data": { body: "x,y" } })
        // An item's data can be anything.
        except: ["address changed", "login page", "empty reply", "array", "unfinished JSON"]
        start: task => task.downloadItemData(item)
        check: task => compare(task.responseText, "x,y")
    }

    PortalTroubles {
        name: "UploadTroubles"
        subject: Component { PortalAddItem {} }
        except: notForChanges
        replies: ({ [annsContent + "/addItem"]: { json: { id: "new" } } })
        start: task => task.addItem(item)
        check: task => compare([task.success, task.itemId], [true, "new"])

        // However long it took to send.
        function test_whatABusyPortalHasPutOffIsSentAgain() {
            const task = newTask()
            server.setClientTimeout(2000)
            server.answer(servicePath + annsContent + "/addItem",
                          [{ status: 429, headers: { "Retry-After": "2" }, delayMs: 1500 }, { json: { id: "new" } }])
            runTo(task, completed)
            compare(task.itemId, "new")
        }

        function test_aWebPageIsNamed() {
            const task = newTask()
            server.answer(servicePath + annsContent + "/addItem", { body: "<html>Welcome to our hotel</html>" })
            runTo(task, errored)
            verify(/web page.*unknown/.test(task.requestError.details), task.requestError.details)
        }
    }

    PortalTroubles {
        name: "PublishTroubles"
        subject: Component { PortalPublishItem {} }
        replies: ({ [annsContent + "/publish"]: { json: { services: [{ serviceItemId: "s", jobId: "j" }] } },
                    [annsContent + "/items/s/status"]: { json: { status: "completed" } } })
        troubled: [annsContent + "/publish"]
        except: notForChanges
        start: task => task.publishItem(publishing)
        check: task => compare(task.services[0].serviceItemId, "s")

        PortalPublishItemParameters { id: publishing; itemId: "i" }
    }
}
