import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import "WebMap.js" as JS
import "defaults.js" as Defaults

// Asks a geocoding service to complete a text, and for the places behind one of its suggestions.
Item {
    id: task

    property url url: Defaults.geocodeServerUrl
    readonly property bool suggestRunning: !!internal.suggesting
    readonly property bool findRunning: !!internal.finding
    property var suggestions: []
    property alias locationsSpatialReference: locationsSpatialReference
    property var locations: []
    // Why the last request has no answer; empty if it has one.
    property string errorText
    property SpatialReference outputSpatialReference

    function suggest(text, location, distance) {
        suggestions = []
        suggestCancel()
        const items = { text, location: `${location.x},${location.y}`, distance }
        internal.suggesting = internal.get("suggest", items, reply => suggestions = internal.firstOf(reply, "suggestions"))
    }

    function suggestCancel() {
        internal.abort(internal.suggesting)
        internal.suggesting = null
    }

    function findSuggestion(index) {
        const suggestion = suggestions[index]
        if (suggestion)
            find(suggestion.text, suggestion.magicKey)
        else
            console.error("findSuggestion: Invalid index", index)
        return !!suggestion
    }

    function find(text, magicKey) {
        internal.abort(internal.finding)
        const items = { text, magicKey }
        if (outputSpatialReference) {
            const wkid = outputSpatialReference.wkid
            items.outSR = wkid > 0 ? wkid : JSON.stringify(outputSpatialReference.json)
        }
        internal.finding = internal.get("find", items, reply => {
            if (!reply)
                return
            if (reply.spatialReference)
                locationsSpatialReference.json = reply.spatialReference
            locations = internal.firstOf(reply, "locations")
        })
    }

    SpatialReference { id: locationsSpatialReference }

    // An XMLHttpRequest waits for ever. One that is aborted here ends with status 0.
    Timer {
        id: patience
        interval: Velmora._patience()
        onTriggered: [internal.suggesting, internal.finding].forEach(request => request && request.abort())
    }

    QtObject {
        id: internal

        property var suggesting: null
        property var finding: null

        function abort(request) {
            if (request) {
                request.onreadystatechange = () => {}
                request.abort()
            }
        }

        // `onReply` gets the reply's JSON, or null after a failure.
        function get(operation, items, onReply) {
            const request = new XMLHttpRequest()
            // They keep the collector away until the reply, and have no properties once destroyed.
            // Component.onDestruction will not do: run by the collector, it corrupts the heap.
            const [owner, self] = [task, internal]
            errorText = ""
            request.onreadystatechange = () => {
                const state = request.readyState
                if (owner.url === undefined || state < XMLHttpRequest.LOADING ||
                    (state === XMLHttpRequest.LOADING && !self.isTooLarge(request)))
                    return
                const reply = self.replyOf(request, operation)
                self.abort(request)
                onReply(reply)
            }
            const query = Object.keys(items).map(key => `${key}=${encodeURIComponent(items[key])}&`).join("")
            patience.restart()
            request.open("GET", `${task.url}/${operation}?${query}f=json`)
            request.send()
            return request
        }

        function firstOf(reply, name) {
            return JS.firstOf(JS.listAt(reply, name), JS.mostHits, name, "The geocoder")
        }

        function isTooLarge(request) { // it would fill the memory
            return request.responseText.length > 1 << 22
        }

        function replyOf(request, operation) {
            try {
                if (request.status === 0)
                    throw new Error("The geocoder does not answer.")
                if (request.status !== 200)
                    throw new Error("The geocoder answers with status " + request.status + ".")
                if (isTooLarge(request))
                    throw new Error("The geocoder's reply is too large.")
                const reply = Velmora._jsonObject(request.responseText)
                if (reply === null)
                    throw new Error(JS.troubleWith(request.responseText, "The geocoder's reply is no JSON object."))
                if (!reply)
                    throw new Error("The geocoder's reply is too large.")
                if (reply.error)
                    throw new Error(reply.error.message)
                return reply
            } catch (error) {
                console.warn(`The geocoder's "${operation}" failed:`, error.message)
                errorText = error.message || "The geocoder has failed."
                return null
            }
        }
    }
}
