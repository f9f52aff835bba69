import QtQuick 2.15
import QtTest 1.15
import Testing 1.0

TestCase {
    name: "TestingModule"

    ScriptedServer { id: server }
    ScriptedServer { id: secureServer; secure: true }

    function send(method, url, body, responseType) {
        const request = new XMLHttpRequest()
        request.open(method, url)
        request.responseType = responseType || "text"
        request.setRequestHeader("Content-Type", "application/x-www-form-urlencoded")
        request.send(body)
        tryVerify(() => request.readyState === XMLHttpRequest.DONE)
        return request
    }

    function throwsError(work) {
        try {
            work()
        } catch (error) {
            return true
        }
        return false
    }

    function bytesOf(buffer) {
        return Array.from(new Uint8Array(buffer))
    }

    function test_server() {
        server.answer("POST /a", [{status: 503, headers: {"Retry-After": 7}, body: "busy"},
                                  {json: {city: "Zürich"}}])
        const refused = send("POST", server.url("/a?f=json"), "user=J%C3%B6")
        compare(refused.status, 503)
        compare(refused.getResponseHeader("Retry-After"), "7")
        compare(JSON.parse(send("POST", server.url("/a"), "").responseText), {city: "Zürich"})

        const requests = server.requests("/a")
        compare(requests.length, 2)
        compare(requests[0].query, {f: "json"})
        compare(requests[0].form, {user: "Jö"})
        compare(requests[0].headers.host, "127.0.0.1:" + server.port())

        verify(throwsError(() => server.answer("/a", {staus: 500})))
        server.reset()
        compare(send("POST", server.url("/a"), "").status, 404)
        compare(server.requestCount(), 1)
    }

    function test_bytesOverTls() {
        secureServer.setCertificateTrusted(true)
        secureServer.answer("/b", {body: new Uint8Array([0, 255, 1]).buffer})
        verify(secureServer.url().startsWith("https:"))
        compare(bytesOf(send("GET", secureServer.url("/b"), "", "arraybuffer").response), [0, 255, 1])
    }

    function test_files() {
        const folder = TestFiles.temporaryFolder()
        TestFiles.writeText(folder + "/a/ü.txt", "Zürich")
        TestFiles.writeBytes(folder + "/.b", new Uint8Array([0, 255]).buffer)
        compare(TestFiles.list(folder), [".b", "a"])
        compare(TestFiles.readText(folder + "/a/ü.txt"), "Zürich")
        compare(bytesOf(TestFiles.readBytes(folder + "/.b")), [0, 255])
        compare(TestFiles.url("tst_testing_module.qml"), Qt.resolvedUrl("tst_testing_module.qml"))

        TestFiles.remove(folder + "/a")
        verify(!TestFiles.exists(folder + "/a") && TestFiles.exists(folder + "/.b"))
        verify(throwsError(() => TestFiles.readText(folder + "/a/ü.txt")))
        verify(throwsError(() => TestFiles.writeText("stray.txt", "")))
    }

    function test_homeIsNotTheUsers() {
        verify(TestFiles.homeFolder().includes("/kartix-home-"))
    }
}
