import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0

TestCase {
    id: test
    name: "QuickElements"

    ScriptedServer { id: server }

    function fetch(path) {
        const request = new XMLHttpRequest
        request.open("GET", server.url(path))
        request.send()
        tryVerify(() => request.readyState === XMLHttpRequest.DONE)
        return request.responseText
    }

    // They follow the redirect by themselves.
    function test_leaveTheConnectionThatHasLedToALoginPage() {
        const page = "<html>Welcome to our hotel</html>"
        server.answer("/welcome.html", { headers: { "Content-Type": "text/html" }, body: page })
        server.answer("/plan", [{ status: 302, headers: { Location: "/welcome.html" } }, { body: "{}" }])
        compare([fetch("/plan"), fetch("/plan")], [page, "{}"])
        const [first, second] = server.requests("/plan")
        verify(first.connection !== second.connection)
    }
}
