import QtQml 2.15
import Kartix.Velmora.Runtime 1.0 // registers the next
import Kartix.Velmora.Runtime.Internal 1.0
import "WebMap.js" as JS

// Runs queries for the features of a web map's layers side by side, until they are given up.
QtObject {
    id: queries

    property var running: []

    // `query` holds properties of a Query, and gains what all queries for the map share and `choice`, which is the
    // layer's: see JS.choiceOf. One of the two functions is called in the end: with the FeatureSet and with the popup
    // that may show its features, which `popupInfo` describes, or with the ServiceError.
    function run(map, url, popupInfo, choice, query, onResult, onError) {
        if (running.length >= JS.mostLayers)
            return onError({ message: "The web map has too many layers to ask them all.", details: "" })
        if (!JS.mayBeAsked(url, map.portal))
            return onError({ message: "The web map names no service there.", details: url.split("?")[0] })
        const parameters = KartixRuntime.createObject("Query", Object.assign({
            returnGeometry: true, outFields: ["*"], maxAllowableOffset: 2 * map.resolution },
            choice, query, { where: JS.joinedClauses([choice.where, query.where]) }))
        parameters.outSpatialReference = map.spatialReference
        const task = tasks.createObject(queries, { url: JS.withoutFilter(url) })
        running.push(task)
        task.queryTaskStatusChanged.connect(() => {
            const hasCompleted = task.queryTaskStatus === Enums.QueryTaskStatusCompleted
            if (!running.includes(task) || !(hasCompleted || task.queryTaskStatus === Enums.QueryTaskStatusErrored))
                return
            if (hasCompleted)
                return choosePopup(task, popupInfo, choice, popup => end(task, () => onResult(task.queryResult, popup)))
            end(task, () => onError(task.queryError))
        })
        task.execute(parameters)
    }

    function end(task, tell) {
        running.splice(running.indexOf(task), 1)
        task.destroy()
        tell()
    }

    // What the layer shows only to the user stays with it.
    function choosePopup(task, popupInfo, choice, onChosen) {
        const result = task.queryResult
        const discreet = JS.discreetPopup(popupInfo, task.url, result.graphics, choice.where !== "")
        const hasSignIn = task.credentials.token !== "" || task.credentials.type !== Enums.AuthenticationTypeNoType
        if (discreet === popupInfo || !hasSignIn)
            return onChosen(popupInfo)
        const check = checks.createObject(task)
        check.answered.connect(isPublic => onChosen(isPublic ? popupInfo : discreet))
        check.ask(task.url, Array.from(result.graphics).map(graphic => graphic.attributeValue(result.objectIdFieldName)))
    }

    function giveUp() {
        for (const task of running.splice(0))
            task.destroy()
    }

    readonly property Component tasks: Component { QueryTask {} }
    readonly property Component checks: Component { PublicCheck {} }
}
