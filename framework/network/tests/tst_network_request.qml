import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    id: test
    name: "NetworkRequest"

    property NetworkRequest request
    property string folder

    ScriptedServer { id: server }
    ScriptedServer { id: stranger }
    ScriptedServer { id: unvisited } // has no idle connections of other tests
    ScriptedServer { id: forgetful } // and not known to be slow
    ScriptedServer { id: secure; secure: true }
    Component { id: requests; NetworkRequest {} }
    Component { id: bodies; QtObject { property string tree: "oak" } }
    Component {
        id: boundRequests
        NetworkRequest {
            property string page: "a"
            url: server.url("/" + page)
            responsePath: test.folder + "/" + page
            headers.referer: "http://here/" + page
        }
    }
    SignalSpy { id: errors; target: request; signalName: "error" }
    SignalSpy { id: sslErrors; target: request; signalName: "sslErrors" }

    function init() {
        server.reset()
        request = createTemporaryObject(requests, test)
        folder = TestFiles.temporaryFolder()
        errors.clear()
    }

    function fetch(method, url, body) {
        request.open(method, url)
        request.send(body)
        tryCompare(request, "readyState", NetworkRequest.DONE)
    }

    function test_sendsAChangeOnce_data() {
        return [{ tag: "POST", body: { a: 1 } }, { tag: "PUT", body: "" }, { tag: "DELETE", body: "" },
                { tag: "PATCH", body: { file: "@tst_network_request.qml" } }]
    }

    function test_sendsAChangeOnce(row) {
        server.answer("*", [{ hangUp: true }, {}])
        request.uploadPrefix = "@"
        fetch(row.tag, server.url("/edit"), row.body)
        compare(server.requestCount(), 1)
        verify(request.errorCode !== 0 && request.errorText.includes("unknown"), request.errorText)
    }

    // A hotel's login page may come for as long as a connection is kept.
    function test_leavesTheConnectionWhenSomebodyElseAnswers() {
        server.answer("/data.json", [{ body: "<html>Welcome to our hotel</html>" }, { body: "{}" }])
        server.answer("/slow", { stall: true })
        const other = createTemporaryObject(requests, test)
        other.open("GET", server.url("/slow"))
        other.send()
        fetch("GET", server.url("/data.json"))
        verify(request.errorCode !== 0)
        fetch("GET", server.url("/data.json"))
        compare([request.errorText, request.responseText], ["", "{}"])
        const [first, second] = server.requests("/data.json")
        verify(first.connection !== second.connection)
        other.abort()
    }

    function test_aLostRequestIsSentOnceMoreUnlessItChangesSomething() {
        server.setClientTimeout(2400)
        forgetful.answer("/chart.bin", [{ stall: true }, { body: "chart" }])
        forgetful.answer("/edit", { stall: true })
        const change = createTemporaryObject(requests, test)
        change.open("POST", forgetful.url("/edit"))
        change.send()
        request.responsePath = folder + "/chart.bin"
        fetch("GET", forgetful.url("/chart.bin"))
        compare([request.errorText, TestFiles.readText(request.responsePath)], ["", "chart"])
        compare([change.readyState, forgetful.requestCount("/edit")], [NetworkRequest.HEADERS_RECEIVED, 1])

        // Some lines let only short answers through.
        const half = { body: "all of them", stallAfter: 3 }, none = { body: "all of them", stallAfter: 0 }
        forgetful.answer("/notes", [half, none, half, { stall: true }, half, { body: "all of them" }])
        request.responsePath = ""
        fetch("GET", forgetful.url("/notes"))
        compare([request.errorText, request.responseText], ["", "all of them"])
        server.setClientTimeout(0)
    }

    // The good network may lead on, too.
    function test_aHangingPageOfAHotelIsLeftOnceTheNetworkIsGood() {
        server.setClientTimeout(2400)
        stranger.answer("*", { stall: true })
        unvisited.answer("*", { body: "{}" })
        const toHotel = { status: 302, headers: { Location: stranger.url("/login") } }
        for (const good of [{ body: "{}" }, { status: 302, headers: { Location: unvisited.url("/") } }]) {
            server.answer("/data.json", [toHotel, toHotel, good])
            fetch("GET", server.url("/data.json"))
            compare([request.errorText, request.responseText], ["", "{}"])
        }
        server.setClientTimeout(0)
    }

    function test_inflatesGzipAndNoticesItsCut() {
        const hex = "1f8b08000000000002034b4c1c05a360140c77000003da389ae8030000" // 1,000 times "a"
        const packed = new Uint8Array(hex.match(/../g).map(digits => parseInt(digits, 16))).buffer
        const headers = { "Content-Encoding": "gzip" }
        server.answer("*", [{ headers, body: packed }, { headers, body: packed.slice(0, 20) }])
        fetch("GET", server.url("/whole"))
        compare([request.errorCode, request.responseText], [0, "a".repeat(1000)])
        fetch("GET", server.url("/cut"))
        verify(request.errorCode !== 0)
    }

    function test_jsonThatWouldFillTheMemoryIsAnError() {
        server.answer("*", { body: "[" + "[0],".repeat(4000000) + "0]" })
        request.responseType = "json"
        fetch("GET", server.url("/"))
        compare(request.errorText, "The response is too large")
    }

    function test_anEndlessAnswerDoesNotFillTheMemory() {
        const before = TestFiles.peakMegabytes()
        server.answer("*", { body: "a".repeat(100000), endless: true })
        fetch("GET", server.url("/"))
        compare([request.errorText, request.responseText], ["The response is too large", ""])
        verify(TestFiles.peakMegabytes() - before < 250, "grew by " + (TestFiles.peakMegabytes() - before))
    }

    function test_sendsObjects_data() {
        return [{ tag: "GET", place: "query" }, { tag: "DELETE", place: "query" },
                { tag: "POST", place: "form" }, { tag: "PATCH", place: "form" }]
    }

    function test_sendsObjects(row) {
        server.answer("*", { json: { ok: null }, headers: { "X-Reply": "yes" } })
        request.responseType = "JSON"
        request.headers.userAgent = "Surveyor"
        request.headers.json = { "X-Note": "a\r\nX-Forged: b", "If-Modified-Since": new Date(784111777000) }
        fetch(row.tag.toLowerCase(), server.url("/a?f=json"), { b: "1+1=é&#%41", a: 1, c: { at: Qt.point(1, 2) }, d: [1, "x"] })
        const seen = server.requests()[0]
        compare([seen.method, seen[row.place]], [row.tag, { f: "json", a: "1", b: "1+1=é&#%41", c: '{"at":{"x":1,"y":2}}', d: '[1,"x"]' }])
        compare([seen.headers["user-agent"], seen.headers["x-forged"]], ["Surveyor", undefined])
        compare(seen.headers["if-modified-since"], "Sun, 06 Nov 1994 08:49:37 GMT") // of RFC 9110, 5.6.7
        compare([request.statusText.slice(0, 3), request.responseHeaders["X-Reply"], request.progress], ["200", "yes", 1])
        verify(request.response.ok === null)
    }

    function test_twoAtOnceAndBusy() {
        server.answer("/slow", { body: "slow", heldUntil: "go" })
        server.answer("/empty", { status: 204 })
        const slow = createTemporaryObject(requests, test, { url: server.url("/slow") })
        slow.send()
        slow.send()
        compare(slow.errorText, "UNEXPECTED")
        fetch("GET", server.url("/empty"))
        compare(request.status, 204)
        server.release("go")
        tryCompare(slow, "response", "slow")
    }

    function test_withoutAUrlItFails() {
        const unaddressed = createTemporaryObject(requests, test)
        let errors = 0
        unaddressed.error.connect(() => ++errors)
        unaddressed.send()
        tryCompare(unaddressed, "readyState", NetworkRequest.DONE)
        compare([errors, unaddressed.errorText], [1, "The request has no URL."])
    }

    function test_theLastThatIsAskedForIsShown_data() {
        return [{ tag: "new address", first: "GET", steps: r => { r.url = server.url("/b"); r.send(); r.url = server.url("/c"); r.send() } },
                { tag: "abort", first: "GET", steps: r => { r.abort(); r.open("GET", server.url("/c")); r.send() } },
                { tag: "abort and the same", first: "GET", steps: r => { r.abort(); r.open("GET", server.url("/a")); r.send() }, end: "a" },
                { tag: "after a change", first: "POST", steps: r => { r.open("GET", server.url("/b")); r.send(); r.open("GET", server.url("/c")); r.send() }, ends: ["a", "c"] },
                { tag: "two changes", first: "POST", steps: r => { r.url = server.url("/b"); r.send("again") }, end: "a", error: "UNEXPECTED" },
                { tag: "aborted change", first: "POST", steps: r => { r.abort(); r.url = server.url("/c"); r.send("again") } }]
    }

    function test_theLastThatIsAskedForIsShown(row) {
        server.answer("/a", [{ body: "a", heldUntil: "go" }, { body: "a" }])
        server.answer("/b", { body: "b" })
        server.answer("/c", { body: "c" })
        const ends = []
        request.readyStateChanged.connect(() => {
            if (request.readyState === NetworkRequest.DONE)
                ends.push(request.response)
        })
        request.open(row.first, server.url("/a"))
        request.send("text")
        tryVerify(() => server.requestCount("/a") === 1)
        row.steps(request)
        compare(request.errorText, row.error || "")
        server.release("go")
        const expected = row.ends || [row.end || "c"]
        tryVerify(() => ends.length === expected.length)
        wait(50)
        compare([ends, errors.count, request.errorText], [expected, 0, ""])
    }

    function test_itAndItsBodyMayGoAtAnyTime() {
        server.answer("*", { stall: true })
        for (const method of ["GET", "POST"]) {
            const other = requests.createObject(test)
            other.open(method, server.url("/data"))
            other.send()
            other.abort()
            other.destroy()
        }
        const body = bodies.createObject(test)
        request.open("POST", server.url("/data"))
        request.send(body)
        compare(request.requestBody.tree, "oak")
        body.destroy()
        wait(0)
        compare(request.requestBody.tree, undefined)
    }

    function test_whatChangesDuringATransferCountsFromTheNext() {
        server.answer("/a", { body: "a", heldUntil: "go" })
        server.answer("/b", { body: "b" })
        TestFiles.writeText(folder + "/b", "old")
        request = createTemporaryObject(boundRequests, test)
        request.headers["X-Who"] = "Ann"
        request.send()
        tryVerify(() => server.requestCount("/a") === 1)
        request.page = "b"
        request.method = "POST"
        server.release("go")
        tryCompare(request, "readyState", NetworkRequest.DONE)
        compare([request.errorText, TestFiles.readText(folder + "/a"), TestFiles.readText(folder + "/b")], ["", "a", "old"])

        request.headers["X-Who"] = "Bert"
        request.headers["X-New"] = "yes"
        request.send()
        tryVerify(() => request.readyState === NetworkRequest.DONE && server.requestCount("/b") === 1)
        const seen = server.requests("/b")[0]
        compare([seen.method, seen.headers.referer, seen.headers["x-who"], seen.headers["x-new"]],
                ["POST", "http://here/b", "Bert", "yes"])
        compare([request.errorText, TestFiles.readText(folder + "/b")], ["", "b"])
    }

    function test_sendsAgainFromItsHandlers_data() {
        return [{ tag: "reply", body: "" }, { tag: "file that is missing", body: { file: "@/missing" } }]
    }

    function test_sendsAgainFromItsHandlers(row) {
        server.answer("*", [{ status: 404 }, { status: 404 }, {}, {}])
        const ends = []
        let isInside = false
        request.uploadPrefix = "@"
        request.error.connect(() => {
            verify(!isInside)
            isInside = true
            request.send(errors.count < 2 ? row.body : "")
            isInside = false
        })
        request.readyStateChanged.connect(() => {
            if (request.readyState === NetworkRequest.DONE && ends.push(request.errorText) < 2)
                request.send()
        })
        request.open("POST", server.url("/"))
        request.send(row.body)
        tryVerify(() => ends.length === 2)
        compare([ends, errors.count], [["", ""], row.body ? 4 : 2])
    }

    function test_refusesABodyItCannotSend() {
        server.answer("*", {})
        request.url = server.url("/edit")
        ignoreWarning(/TODO/)
        ignoreWarning(/body:/)
        ignoreWarning(/text or an object/)
        request.send([{ a: 1 }])
        verify(request.errorText.includes("text or an object"))
        tryCompare(errors, "count", 1)
        compare([request.readyState, server.requestCount()], [NetworkRequest.OPENED, 0])
        request.send(JSON.stringify([{ a: 1 }]))
        tryCompare(request, "readyState", NetworkRequest.DONE)
        compare([request.errorText, server.requestCount()], ["", 1])
    }

    function test_redirects_data() {
        return [{ tag: "relative", location: "../end", code: 0 }, { tag: "circle", location: "start", code: 10 },
                { tag: "to a file", location: "file:///etc/passwd", code: 11 }]
    }

    function test_redirects(row) {
        server.answer("/a/start", { status: 302, headers: { Location: row.location }, body: "moved" })
        server.answer("GET /end", { body: "end" })
        fetch("POST", server.url("/a/start"), "text")
        compare([request.errorCode, request.responseText], [row.code, row.code ? "" : "end"])
    }

    function test_aChangeThatHasNotArrivedIsAFailure_data() {
        return [["POST", 301], ["POST", 307], ["POST", 308], ["PUT", 302], ["DELETE", 301], ["GET", 307]].map(
            ([method, status]) => ({ tag: method + " " + status, method, status }))
    }

    function test_aChangeThatHasNotArrivedIsAFailure(row) {
        server.answer("*", { status: row.status, headers: { Location: "/elsewhere" }, body: "moved" })
        fetch(row.method, server.url("/"), "text")
        compare([request.status, request.errorCode !== 0, errors.count, request.responseText, server.requestCount()],
                [row.status, true, 1, "moved", 1])
        verify(request.errorText.includes(row.status), request.errorText)
    }

    function test_aLoginPageInTheWayIsNamed_data() {
        const page = { "Content-Type": "text/html" }
        return [{ tag: "511", reply: { status: 511, headers: page, body: "<html>Sign in" } },
                { tag: "307", reply: { status: 307, headers: { Location: "http://login.invalid/?to=x" } } },
                { tag: "307 by itself", reply: { status: 307, headers: { Location: "/login?to=x" } } }]
    }

    function test_aLoginPageInTheWayIsNamed(row) {
        server.answer("*", row.reply)
        for (const method of ["GET", "POST"]) {
            fetch(method, server.url("/"), "text")
            compare([request.status, request.errorCode !== 0], [row.reply.status, true])
            verify(request.errorText.endsWith("This network may want you to sign in first."), request.errorText)
        }
    }

    function test_saysWhatToMakeOfAFailure_data() {
        return [{ tag: "502", text: /replied: .*\. The service is out of order\.$/ },
                { tag: "503", text: /replied: .*\. The service is busy\. Try again in \d+ s\.$/ },
                { tag: "404", text: /replied: [^.]*$/ }]
    }

    function test_saysWhatToMakeOfAFailure(row) {
        const headers = { "Content-Type": "text/html" }
        if (row.tag === "503")
            headers["Retry-After"] = "30"
        server.answer("*", { status: +row.tag, headers, body: "<html><h1>Sorry</h1>" })
        fetch("GET", server.url("/"), "text")
        verify(row.text.test(request.errorText), request.errorText)
    }

    function test_aResultMayLeadOn() {
        server.answer("POST /report", { status: 303, headers: { Location: "/result" } })
        server.answer("GET /result", { status: 301, headers: { Location: "/results/1" } })
        server.answer("GET /results/1", { body: "thanks" })
        fetch("POST", server.url("/report"), "text")
        compare([request.errorText, request.responseText], ["", "thanks"])
    }

    function test_aRedirectIsNoFile_data() {
        return [{ tag: "300" }, { tag: "307" }, { tag: "308" }]
    }

    function test_aRedirectIsNoFile(row) {
        server.answer("*", { status: +row.tag, headers: { Location: "/elsewhere" }, body: "moved" })
        request.responsePath = folder + "/file"
        fetch("GET", server.url("/"))
        compare([request.status, request.errorCode !== 0, errors.count], [+row.tag, true, 1])
        verify(request.errorText.includes(row.tag), request.errorText)
        request.followRedirects = false // the app does it itself
        fetch("GET", server.url("/"))
        compare(request.errorCode, 0)
    }

    readonly property var begunFile: ({ headers: { ETag: '"v1"', "Accept-Ranges": "bytes" }, body: "0123456789" })

    function part(range, body, version) {
        return { status: 206, headers: { "Content-Range": "bytes " + range, ETag: version || '"v1"' }, body }
    }

    function test_aDownloadThatBreaksOffGoesOn_data() {
        const rest = part("4-9/10", "456789")
        const page = { headers: { "Content-Type": "text/html" }, body: "<html>Sign in" }
        return [{ tag: "silent", begun: { stallAfter: 4 }, replies: [rest], text: "0123456789" },
                { tag: "silent again", replies: [Object.assign({ stallAfter: 0 }, rest), rest], text: "0123456789" },
                { tag: "cut", replies: [rest], text: "0123456789" },
                { tag: "cut again", replies: [Object.assign({ cutAfter: 3 }, rest), part("7-9/10", "789")], text: "0123456789" },
                { tag: "lost, then the rest", replies: [{ hangUp: true }, { hangUp: true }, { hangUp: true },
                                                        { hangUp: true }, rest], text: "0123456789" },
                { tag: "others answer", replies: [page, { status: 503, body: "busy" }, rest], text: "0123456789" },
                { tag: "newer file", replies: [{ body: "abc" }], text: "abc" },
                { tag: "part of a newer file", replies: [part("4-9/10", "efghij", '"v2"'), { body: "abcdefghij" }], text: "abcdefghij" },
                { tag: "another part", replies: [part("5-9/10", "56789")] },
                { tag: "gone", replies: [{ status: 404, body: "gone" }] }]
    }

    function test_aDownloadThatBreaksOffGoesOn(row) {
        server.answer("*", [Object.assign({}, begunFile, row.begun || { cutAfter: 4 })].concat(row.replies))
        server.setClientTimeout(400)
        server.setClientPause(50)
        request.responsePath = folder + "/file"
        fetch("GET", server.url("/"))
        server.setClientPause(0)
        server.setClientTimeout(0)
        const asked = server.requests()[1].headers
        compare([asked.range, asked["if-range"]], ["bytes=4-", '"v1"'])
        compare(request.errorCode === 0, row.text !== undefined, request.errorText)
        compare(TestFiles.exists(request.responsePath) ? TestFiles.readText(request.responsePath) : undefined, row.text)
    }

    // A server that asks for more patience than anybody has ends the first one.
    function test_theNextSendGoesOnWithTheSameFile_data() {
        const rest = part("4-9/10", "456789")
        return [{ tag: "rest", reply: rest, range: "bytes=4-", text: "0123456789" },
                { tag: "newer file", reply: { body: "abc" }, range: "bytes=4-", text: "abc" },
                { tag: "another address", path: "/b", reply: { body: "abc" }, text: "abc" },
                { tag: "another file", target: "/b", reply: { body: "abc" }, text: "abc" }]
    }

    function test_theNextSendGoesOnWithTheSameFile(row) {
        stranger.answer("*", [Object.assign({ cutAfter: 4 }, begunFile),
                              { status: 503, headers: { "Retry-After": "200" } }, row.reply])
        stranger.setClientPause(50)
        request.responsePath = folder + "/file"
        fetch("GET", stranger.url("/a"))
        stranger.setClientPause(0)
        compare([request.status, request.errorCode !== 0], [503, true])
        verify(!TestFiles.exists(request.responsePath))
        request.responsePath = folder + (row.target || "/file")
        fetch("GET", stranger.url(row.path || "/a"))
        compare([request.status, request.errorText, stranger.requests().pop().headers.range], [200, "", row.range])
        compare(TestFiles.readText(request.responsePath), row.text)
    }

    function test_onlyItsOwnHostGetsThePassword() {
        const challenge = { status: 401, headers: { "WWW-Authenticate": 'Basic realm="r"' } }
        stranger.answer("*", challenge)
        server.answer("*", { status: 302, headers: { Location: stranger.url("/") } })
        request.user = "ann"
        request.password = "secret"
        fetch("GET", server.url("/?token=abc"))
        compare(request.status, 401)
        verify(stranger.requests().every(seen => !seen.headers.authorization))

        server.answer("*", challenge)
        fetch("GET", server.url("/?token=abc")) // ends although the password is refused
        compare(server.requests().pop().headers.authorization, "Basic YW5uOnNlY3JldA==")
        server.answer("*", { status: 404 })
        fetch("GET", server.url("/?token=a%20bc"))
        verify(/token=\*{3}(?! bc)/.test(request.errorText), request.errorText)
    }

    function test_aSignInStaysWithItsRequest() {
        server.answer("*", [{ status: 401, headers: { "WWW-Authenticate": 'Basic realm="r"' } }, {}])
        request.user = "ann"
        request.password = "secret"
        fetch("GET", server.url("/"))
        verify(server.requests().pop().headers.authorization)
        request = createTemporaryObject(requests, test)
        fetch("GET", server.url("/"))
        verify(!server.requests().pop().headers.authorization)
    }

    function test_aHandlerCannotSendInsideASend() {
        let sends = 0
        request.responseTextChanged.connect(() => { if (sends++ < 1) request.send() })
        request.open("GET", stranger.url("/"))
        request.send()
        request.abort()
        tryCompare(request, "readyState", NetworkRequest.DONE)
        compare(request.errorCode, 5)
    }

    function test_aChangeWithoutABodyAnswersAChallengeAndIsMadeOnce() {
        const challenge = { status: 401, headers: { "WWW-Authenticate": 'Basic realm="up"' } }
        request.user = "bob"
        request.password = "pw"
        for (const [headers, method] of [[{}, "POST"], [{ Connection: "close" }, "PUT"]]) {
            Object.assign(challenge.headers, headers)
            server.answer("/up", [challenge, { body: "thanks" }])
            fetch(method, server.url("/up"))
            compare([request.errorText, request.response], ["", "thanks"])
            server.answer("/cut", [challenge, { hangUp: true }, { body: "twice" }])
            fetch(method, server.url("/cut"))
            verify(request.errorText.includes("unknown"), request.errorText)
        }
        compare(server.requestCount(), 8)
    }

    function test_uploadsAgainAfterAChallenge() {
        TestFiles.writeText(folder + "/a.TXT", "0123456789".repeat(30000))
        server.answer("*", [{ status: 401, headers: { "WWW-Authenticate": 'Basic realm="up"' } }, { body: "thanks" }])
        request.user = "bob"
        request.password = "pw"
        request.uploadPrefix = "@"
        fetch("GET", server.url("/up"), { z: 1, whole: "@" + folder + "/a.TXT",
                                          tail: "@" + folder + '/a.TXT;offset=299995;size=50;filename=x".png;type=image/png' })
        const seen = server.requests()[1]
        compare([request.response, seen.method, seen.form], ["thanks", "POST", { z: "1" }])
        compare([seen.files.whole.contentType, seen.files.whole.content.byteLength], ["text/plain", 300000])
        compare([seen.files.tail.fileName, String(seen.files.tail.content)], ["x%22.png", "56789"])

        // Another file has the first part of the name.
        TestFiles.writeText(folder + "/s", "private")
        TestFiles.writeText(folder + "/s;filename=b.txt", "chosen")
        fetch("POST", server.url("/up"), { file: "@" + folder + "/s;filename=b.txt;type=a/b" })
        const { fileName, content, contentType } = server.requests()[2].files.file
        compare([fileName, String(content), contentType], ["s;filename=b.txt", "chosen", "a/b"])

        fetch("POST", server.url("/up"), { file: "@" + folder + "/missing" })
        compare([request.errorCode, errors.count, server.requestCount()], [-1, 1, 3])
    }

    function test_aTextChoosesNoFileToUpload() {
        TestFiles.writeText(folder + "/diary", "private")
        server.answer("*", {})
        ignoreWarning(/"note" begins with "@" and was sent as text/)
        fetch("POST", server.url("/notes"), { note: "@" + folder + "/diary" })
        compare([request.errorCode, server.requests()[0].form], [0, { note: "@" + folder + "/diary" }])
    }

    function test_onlyAWholeReplyReplacesTheFile_data() {
        const large = "x".repeat(20000000) // more than is held in memory
        const html = { "Content-Type": "text/html; charset=utf-8" }
        const emptyGzip = new Uint8Array([31, 139, 8, 0, 0, 0, 0, 0, 0, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0]).buffer
        return [{ tag: "whole", reply: { body: "new file" }, content: "new file" },
                { tag: "large, and moved", content: large,
                  reply: [{ status: 302, headers: { Location: "/there" }, body: large }, { body: large }] },
                { tag: "cut", reply: { body: "new file", cutAfter: 3 } },
                { tag: "error page", reply: { status: 404, body: "not found" } },
                { tag: "sign-in page", reply: { body: "<!-- Hotel -->\n<!DOCTYPE html><html>Welcome</html>" } },
                { tag: "script to sign in", reply: { headers: html, body: "<script>location = '/login'</script>" } },
                { tag: "text called HTML", reply: { headers: html, body: "Please sign in" } },
                { tag: "error object", reply: { json: { error: { code: 499, message: "Token Required" } } } },
                { tag: "data with an error", reply: { body: '{"error":{"code":1},"rows":2}' }, content: '{"error":{"code":1},"rows":2}' },
                { tag: "empty page", reply: { headers: html } },
                { tag: "nothing", reply: {} },
                { tag: "nothing, packed", reply: { headers: { "Content-Encoding": "gzip" }, body: emptyGzip } },
                { tag: "empty text", reply: { headers: { "Content-Type": "text/plain" } }, content: "" },
                { tag: "no content", reply: { status: 204 }, content: "old" },
                { tag: "data called HTML", reply: { headers: html, body: "PK\u0003\u0004" }, content: "PK\u0003\u0004" },
                { tag: "stalled, then aborted", reply: { body: "new file", stallAfter: 3 }, abort: true }]
    }

    function test_onlyAWholeReplyReplacesTheFile(row) {
        TestFiles.writeText(folder + "/file", "old")
        server.answer("*", row.reply)
        request.responsePath = folder + "/file"
        if (row.abort)
            request.responseTextChanged.connect(() => { if (request.readyState === NetworkRequest.LOADING) request.abort() })
        fetch("GET", server.url("/"))
        const isKept = row.content === undefined
        compare([TestFiles.list(folder), TestFiles.readText(folder + "/file")], [["file"], isKept ? "old" : row.content])
        compare(errors.count, isKept ? 1 : 0)
    }

    function test_aFewPackedBytesDoNotFillTheDisk_data() {
        return [{ tag: "can send it as it is", rest: [{ body: "blank picture" }], files: ["file"], error: "" },
                { tag: "sends it again", rest: [], files: [], error: "The response is too large" }]
    }

    function test_aFewPackedBytesDoNotFillTheDisk(row) {
        const megabyte = [236, 193, 49, 1, 0, 0, 0, 194, 160, 245, 79, 109, 8, 95, 160, ...Array(1016).fill(0), 62, 3, 0, 0, 255, 255]
        const packed = new Uint8Array([31, 139, 8, 0, 0, 0, 0, 0, 0, 3].concat(...Array(300).fill(megabyte))).buffer
        server.answer("*", [{ headers: { "Content-Encoding": "gzip" }, body: packed }, ...row.rest])
        request.responsePath = folder + "/file"
        fetch("GET", server.url("/"))
        compare([request.errorText, TestFiles.list(folder)], [row.error, row.files])
        if (row.files.length > 0)
            compare(TestFiles.readText(folder + "/file"), "blank picture")
    }

    function test_whatIsNoJsonIsAnError() {
        request.responseType = "json"
        const answers = [["[]", 0], ["<!DOCTYPE html><html>Welcome to our hotel</html>", 1], ["", 1], ['{"trees": [1, 2', 1]]
        answers.forEach(([body, errorCount]) => {
            errors.clear()
            server.answer("*", { body })
            fetch("GET", server.url("/list.json"))
            compare([errors.count, request.errorCode !== 0], [errorCount, errorCount > 0], body)
        })
        server.answer("*", {})
        fetch("POST", server.url("/trees"), "{}")
        compare(request.errorCode, 0, "a change that is answered by its status")
    }

    function test_aPageIsNoData() {
        server.answer("*", { body: "<!DOCTYPE html><html>Welcome to our hotel</html>" })
        for (const [path, errorCount] of [["/news", 0], ["/trees.csv", 1]]) {
            fetch("GET", server.url(path))
            compare(errors.count, errorCount, path)
        }
    }

    function test_aFileThatCannotBeMadeIsAnError() {
        server.answer("*", { body: "kept" })
        request.responsePath = folder + "/missing/file"
        fetch("GET", server.url("/"))
        compare([request.errorCode, request.response], [-1, "kept"])
    }

    function test_aChangeArrivesWithoutItsObject() {
        TestFiles.writeText(folder + "/big", "x".repeat(5000000))
        server.answer("/up", [{ status: 401, headers: { "WWW-Authenticate": 'Basic realm="up"' } }, {}])
        server.answer("/full", { status: 507 })
        const send = (path, method, body) => {
            const doomed = requests.createObject(null, { url: server.url(path), method: method, uploadPrefix: "@",
                                                         user: "bob", password: "pw" })
            doomed.send(body)
            doomed.destroy()
        }
        send("/up", "POST", { file: "@" + folder + "/big" })
        tryVerify(() => server.requestCount("/up") === 2, 20000)
        compare(server.requests()[1].files.file.content.byteLength, 5000000)

        server.answer("/moved", { status: 308, headers: { Location: "/elsewhere" } })
        for (const path of ["/full", "/moved"]) {
            ignoreWarning(new RegExp("PUT .*" + path + " failed after its NetworkRequest had gone"))
            send(path, "PUT", "note")
            tryVerify(() => server.requestCount(path) === 1)
        }

        unvisited.answer("*", { stall: true })
        const asking = requests.createObject(null, { url: unvisited.url("/") })
        asking.send()
        tryVerify(() => unvisited.openConnections() > 0)
        asking.destroy()
        tryVerify(() => unvisited.openConnections() === 0)
    }

    function test_certificates() {
        secure.setCertificateTrusted(false)
        secure.answer("/", { body: "safe" })
        secure.answer("/down", { status: 302, headers: { Location: server.url("/") } })
        fetch("GET", secure.url("/"))
        compare(request.errorCode, 6)
        verify(sslErrors.signalArguments[0][0][0].certificate.isSelfSigned)
        request.ignoreSslErrors = true
        fetch("GET", secure.url("/"))
        compare(request.response, "safe")
        fetch("GET", secure.url("/down"))
        compare([request.errorCode, server.requestCount()], [11, 0])
        request.ignoreSslErrors = false
        fetch("GET", secure.url("/"))
        compare(request.errorCode, 6)
    }

    function test_urlInfo() {
        const info = Velmora.urlInfo("https://ann@maps.example.co.uk/a/b.json?a=1;b=2#top")
        compare([info.topLevelDomain, info.fileName, info.port, info.queryParameters], [".co.uk", "b.json", -1, { a: "1;b=2" }])
        info.queryPairDelimiter = ";"
        compare(info.queryParameters, { a: "1", b: "2" })
        info.path = "/100%41"
        info.query = "q=a%20b"
        compare([info.path, info.queryParameters.q], ["/100%41", "a b"])
        const now = new Date()
        info.queryParameters = { now, list: [now] }
        compare(info.queryParameters, { now: now.toJSON(), list: JSON.stringify([now]) })

        info.query = "q=a+b%2Bc" // as a form writes it
        compare(info.queryParameters.q, "a b+c")
        const texts = { "+02:00": "+49 30", "100%41": "a&b=c;d", "é?": "#/" }
        for (const delimiter of [";", ":", "&"]) {
            info.queryPairDelimiter = delimiter
            info.queryParameters = texts
            compare(info.queryParameters, texts)
        }
        server.answer("*", [{}])
        const sent = Velmora.urlInfo(server.url("/"))
        sent.queryParameters = { tel: "+49 30" }
        fetch("GET", sent.url)
        compare(server.requests().pop().target, "/?tel=%2B49%2030")
    }

    function test_z_takesOverTheSystemProxy() { // last, as it changes the process
        verify(Velmora.network.addresses.some(address => address.isLoopback))
        Velmora.environment.setValue("http_proxy", String(server.url("")).replace("://", "://ann:secret@"))
        server.answer("*", [{ status: 407, headers: { "Proxy-Authenticate": 'Basic realm="r"' } }, { body: "changed" }])
        fetch("POST", "http://maps.example/edit", "text")
        compare([request.errorText, request.responseText], ["", "changed"])

        server.reset()
        Velmora.environment.setValue("http_proxy", server.url(""))
        compare(Velmora.network.proxy.type, NetworkProxy.HttpProxy)
        Velmora.environment.remove("http_proxy")
        server.answer("*", { body: "proxied" })
        fetch("GET", "http://maps.example/a")
        compare(server.requests()[0].target, "http://maps.example/a")
    }
}
