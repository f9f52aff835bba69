import QtQml 2.15
import Kartix.Velmora 1.0

// Has what could not be had for want of the network asked for again: 5, 15 and then every 30 seconds
// after the last time, and soon after the device has come online. A portal that refuses has answered,
// so that is no reason to ask again.
QtObject {
    id: root

    readonly property bool isWaiting: internal.isMissing || internal.isSilent

    // Time to ask again. That must lead to `expect`, and in the end to `miss` or to `settle`.
    signal due()

    // Something has been asked for. Ten seconds without an answer count as waiting too.
    function expect() {
        internal.pause.stop()
        internal.silence.restart()
        internal.isSilent = false
    }

    // No answer came. Returns whether that is news: the same trouble is reported once.
    function miss() {
        internal.silence.stop()
        internal.pause.interval = [5000, 15000, 30000][Math.min(internal.attempts++, 2)]
        internal.pause.restart()
        const isNews = !internal.isMissing
        internal.isMissing = true
        internal.isSilent = false
        return isNews
    }

    // There was an answer, or it is no longer wanted.
    function settle() {
        internal.silence.stop()
        internal.pause.stop()
        internal.attempts = 0
        internal.isMissing = internal.isSilent = false
    }

    readonly property QtObject internal: QtObject {
        property bool isMissing: false
        property bool isSilent: false
        property int attempts: 0
        readonly property Timer pause: Timer { onTriggered: root.due() }
        readonly property Timer silence: Timer { interval: 10000; onTriggered: root.internal.isSilent = true }
        readonly property Connections network: Connections {
            target: root.internal.pause.running ? Velmora.network : null
            function onOnlineStateChanged(online) {
                if (online)
                    root.internal.pause.interval = 1000
            }
        }
    }
}
