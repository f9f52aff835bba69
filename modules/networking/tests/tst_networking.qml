import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Networking 1.0
import Testing 1.0

TestCase {
    name: "Networking"

    ScriptedServer { id: server }
    TcpSocket {
        id: tcp
        property var received: []
        onDataReceived: {
            received.push(data)
            for (const end = Date.now() + 6; Date.now() < end;) {} // the rest waits for its next turn
        }
        onStateChanged: if (state === TcpSocket.StateUnconnected) received.push("end")
    }
    Component {
        id: busySockets
        TcpSocket {
            property var received: []
            onDataReceived: {
                received.push(data)
                for (const end = Date.now() + 2; Date.now() < end;) {}
            }
            onRemotePortChanged: if (state === TcpSocket.StateUnconnected) connectToHost("127.0.0.1", server.port())
        }
    }
    Timer { id: clock; property int ticks; interval: 1; repeat: true; onTriggered: ++ticks }
    UdpSocket { id: sender }
    UdpSocket { id: receiver }
    Component { id: sockets; UdpSocket {} }
    NetworkHost { id: host }
    NetworkAddress { id: subnet; address: "127.0.0.0" }
    SignalSpy { id: datagrams; target: receiver; signalName: "datagramReceived" }

    property int turn: 1
    Repeater {
        id: view
        model: Networking.interfaces
        Item {
            readonly property string name: modelData.name + turn
            readonly property alias addresses: addresses
            Repeater {
                id: addresses
                model: modelData.addresses
                Item { readonly property string address: modelData.address + turn }
            }
        }
    }

    function test_aViewsRowsOutliveTheCollector() {
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
        turn = 2
        verify(view.count > 0) // "lo" is everywhere
        for (let i = 0; i < view.count; ++i) {
            const row = view.itemAt(i)
            compare(row.name, Networking.interfaces[i].name + 2)
            for (let j = 0; j < row.addresses.count; ++j)
                compare(row.addresses.itemAt(j).address, Networking.interfaces[i].addresses[j].address + 2)
        }
    }

    function test_everyLineOfABurstArrives() {
        server.answer("/", { body: "one\r\ntwö\nthree\nunfinished", headers: { Connection: "close" } })
        tcp.connectToHost("127.0.0.1", server.port())
        tryCompare(tcp, "state", TcpSocket.StateConnected)
        compare([tcp.remotePort, tcp.remoteAddress.isLoopback, tcp.textMode], [server.port(), true, true])
        tcp.sendData("GET / HTTP/1.1\r")
        tcp.sendData(5)
        tcp.sendData("\r")
        tryVerify(() => tcp.received.includes("end"))
        compare(tcp.received.slice(-5), ["one\n", "twö\n", "three\n", "unfinished", "end"])
    }

    function test_theAppGoesOnWhileManyLinesCome() {
        const lines = Array.from({ length: 200 }, (_, index) => index + "\n")
        server.answer("/many", { body: lines.join("") + "unfinished", headers: { Connection: "close" } })
        const busy = createTemporaryObject(busySockets, this)
        busy.connectToHost("127.0.0.1", server.port())
        tryCompare(busy, "state", TcpSocket.StateConnected)
        clock.start()
        busy.sendData("GET /many HTTP/1.1\r\n\r")
        tryVerify(() => busy.received.includes("unfinished")) // though it has connected anew meanwhile
        clock.stop()
        compare(busy.received.slice(-201), lines.concat("unfinished"))
        verify(clock.ticks > 20, clock.ticks)
    }

    function test_datagramsAsTextAndAsBytes() {
        verify(!receiver.bind("no address"))
        verify(receiver.bind(Networking.localHostAddress))
        sender.sendDatagram("é", "127.0.0.1", receiver.localPort)
        tryCompare(datagrams, "count", 1)
        compare(datagrams.signalArguments[0][0], "é")

        receiver.textEncoding = UdpSocket.TextEncodingUnknown
        sender.sendDatagram(new Uint8Array([0, 255]).buffer, "127.0.0.1", receiver.localPort)
        tryCompare(datagrams, "count", 2)
        receiver.sendDatagram(datagrams.signalArguments[1][0], "127.0.0.1", receiver.localPort)
        tryCompare(datagrams, "count", 3)
        compare(Array.from(new Uint8Array(datagrams.signalArguments[2][0])), [0, 255])
        sender.sendDatagram("", "127.0.0.1", receiver.localPort)
        tryCompare(datagrams, "count", 4)
        verify(!receiver.joinMulticastGroup(""))
    }

    function test_aConnectedUdpSocketReceives() {
        const peer = createTemporaryObject(sockets, this)
        const replies = []
        sender.dataReceived.connect(data => replies.push(data))
        verify(peer.bind(Networking.localHostAddress))
        sender.connectToHost("127.0.0.1", peer.localPort)
        tryCompare(sender, "state", UdpSocket.StateConnected)
        peer.sendDatagram("one\r\ntwo", "127.0.0.1", sender.localPort)
        tryVerify(() => replies.length === 2)
        compare(replies, ["one\n", "two"])

        sender.textMode = false
        for (const size of [1, 40000])
            peer.sendDatagram("x".repeat(size), "127.0.0.1", sender.localPort)
        tryVerify(() => replies.length === 4)
        compare(replies[3].byteLength, 40000)
        sender.close()
    }

    function test_addresses() {
        const loopback = Array.from(Networking.interfaces).find(one => one.isLoopback).addresses[0]
        verify(Networking.isSpecialAddress(loopback) && loopback.isInSubnet(subnet, 8))
        verify(!Networking.isSpecialAddress("192.0.2.1"))
    }

    function test_onlyTheLatestLookupCounts() {
        host.hostName = "localhost"
        tryVerify(() => host.addresses.length > 0)
        host.lookup("localhost")
        host.autoLookup = false
        host.hostName = "other.example"
        wait(100)
        compare([host.hostName, host.addresses.length], ["other.example", 0])
    }
}
