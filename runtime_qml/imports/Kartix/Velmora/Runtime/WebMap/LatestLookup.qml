import QtQml 2.15

// A locator runs one look-up of a kind at a time. This keeps the latest wish until the locator is
// free, and tells an answer that is still wanted from one that is not.
QtObject {
    property bool isBusy: false
    property bool isWanted: false
    property var waiting: null

    // `start` begins the look-up.
    function ask(start) {
        waiting = start
        isWanted = false
        startWaiting()
    }

    function giveUp() {
        waiting = null
        isWanted = false
    }

    // For the end of each look-up. Returns whether its outcome counts.
    function end() {
        const counts = isWanted
        isBusy = isWanted = false
        Qt.callLater(startWaiting)
        return counts
    }

    function startWaiting() {
        if (isBusy || !waiting)
            return
        const start = waiting
        waiting = null
        isBusy = isWanted = true
        start()
    }
}
