import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import "spelling.js" as Spelling

// The team's observations: a copy of a feature service, which is edited offline and synced later.
Item {
    id: team

    property string path
    // The names of what was deleted here are kept there, in case the service refuses that.
    property Settings settings
    // The copy's first table of points that can be edited; null until there is a copy.
    property GeodatabaseFeatureTable table
    // As the service names itself in the copy.
    readonly property string serviceUrl: geodatabase.serviceUrl
    // As somebody has entered it. The account goes nowhere else, whatever the copy says.
    readonly property string address: serviceUrl && settings.value("service", "") || serviceUrl
    property bool hasEdits: false
    readonly property bool isBusy: description.isAsking || task.generateStatus === Enums.GenerateStatusInProgress ||
                                   task.syncStatus === Enums.SyncStatusInProgress
    // How the last download or sync has ended.
    property string outcome
    // Whether the service wants to know who asks. The account is forgotten when the app ends.
    property bool wantsSignIn: false
    readonly property string userName: account.userName
    // What the service has refused: { table, error, isHere, text }. The settings keep the errors, as the app may end
    // before the person has seen to them.
    property var refusals: []
    property var resending: null // the refusal of a photo
    // Whether nothing else waits to be sent. A table undoes its edits only together.
    property bool hasOnlyRefusals: false
    // New observations and photos would go as well.
    readonly property bool canUndo: hasOnlyRefusals && !refusals.some(({ error }) => existsOnlyHere(error))

    signal synced()
    signal left()

    function reopen() {
        if (!Velmora.fileInfo(path).exists)
            return
        geodatabase.path = path
        table = Array.from(geodatabase.geodatabaseFeatureTables).find(
            table => table.isEditable && table.geometryType === Enums.GeometryTypePoint) || null
        recallRefusals()
        countEdits()
    }

    function countEdits() {
        hasEdits = geodatabase.hasLocalEdits
        if (hasEdits)
            outcome = ""
        refusals = refusals.filter(({ table, error, isHere }) => !isHere || table.checkFeatureExists(error.objectId))
    }

    // What was refused and has been deleted since is no refusal any more.
    function recallRefusals() {
        refusals = JSON.parse(geodatabase.hasLocalEdits && settings.value("refusals", "") || "[]").map(describe)
            .filter(({ error, isHere }) => isHere || error.editOperation === Enums.EditOperationDelete)
    }

    function keepRefusals() {
        settings.setValue("refusals", JSON.stringify(refusals.map(refusal => refusal.error)))
    }

    // The error's values, which outlive it.
    function valuesOf({ layerId, objectId, isAttachment, attachmentObjectId, editOperation, error }) {
        const { code, description } = error
        return { layerId, objectId, isAttachment, attachmentObjectId, editOperation, error: { code, description } }
    }

    function noteEdit() {
        hasOnlyRefusals = false
        countEdits()
    }

    function noteDeletion(id, name) {
        settings.setValue("deleted/" + id, name)
        noteEdit()
    }

    function signIn(name, password) {
        account.token = ""
        account.userName = name
        account.password = password
        description.credentials = task.credentials = account
    }

    // The address to ask. Anybody on the way could read an account that goes by http, but not on this device.
    function secured(url) {
        const isOpen = account.userName !== "" && !/^http:\/\/(localhost|127\.[\d.]+|\[::1\])([:\/]|$)/i.test(url)
        return isOpen ? url.replace(/^http:(\/\/[^\/]*?)(:80)?(?=\/|$)/i, "https:$1") : url
    }

    // Gives up the copy, with the edits that have not been sent.
    function leave() {
        table = null
        geodatabase.path = ""
        refusals = []
        outcome = ""
        hasEdits = wantsSignIn = false
        signIn("", "")
        for (const key of ["deleted", "doomed", "refusals"])
            settings.remove(key)
        const file = Velmora.fileInfo(path)
        if (!file.folder.removeFile(file.fileName))
            outcome = qsTr("%1 cannot be deleted.").arg(path)
        left()
    }

    // Says what has happened and what to do. The error's own texts are for developers.
    function fail(error) {
        console.warn("The service failed:", error.code, error.message, error.details)
        // An address with a blank in it is no URL, and has no host.
        const server = Velmora.urlInfo(task.url).host || settings.value("service", "").replace(/^https?:\/\/([^/]*@)?|\/.*/gi, "")
        // Of a server that is out of order, the code is Qt's, which may equal one for signing in.
        const isOutOfOrder = /^Error transferring/.test(error.details)
        // Without a valid account there is no token. 200 stands for a login that the server itself wants.
        wantsSignIn = !isOutOfOrder && ([200, 401, 498, 499].includes(error.code) ||
                                        error.code === 400 && /token/i.test(error.message))
        outcome = isOutOfOrder ? qsTr("The service is out of order, or not at this address.")
                : wantsSignIn && account.userName === "" ? qsTr("The service wants to know who you are.")
                : error.code === 499 ? qsTr("The service wants a sign-in where your password does not go. Ask for its right address.")
                : wantsSignIn ? qsTr("The service does not accept this user and password.")
                : error.code >= 400 ? qsTr("The service has refused this: %1").arg(error.message)
                : [2, 205].includes(error.code) ? qsTr("The connection broke off. Please try again.")
                : error.code === 6 ? qsTr("There is no secure connection to %1.").arg(server)
                : error.code > 0 && error.code < 200 ? qsTr("%1 cannot be reached. Check the connection and the address.").arg(server)
                : qsTr("The answer is of no use. Check the address, whether the network wants a sign-in of its own, and whether this device is full.")
    }

    function cancel() {
        description.url = "" // which gives up its question
        description.isAsking = false
        task.cancelJob(task.geodatabaseSyncStatusInfo)
    }

    // Copies what the service has within the envelope, in the envelope's spatial reference.
    function download(url, extent) {
        settings.setValue("service", url)
        outcome = ""
        parameters.extent = extent
        parameters.outSpatialReference = extent.spatialReference
        description.url = task.url = secured(url)
        description.isAsking = true
        description.fetchFeatureServiceInfo()
    }

    function sync() {
        outcome = ""
        refusals = []
        hasOnlyRefusals = true // unless there are edits while it syncs
        task.url = secured(address)
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
    }

    function describe(error) {
        const table = geodatabase.geodatabaseFeatureTableByLayerId(error.layerId)
        const feature = table.feature(error.objectId)
        const name = feature ? feature.attributeValue(table.displayField) : settings.value("deleted/" + error.objectId)
        const subject = Spelling.beginningOf(String(name || "#" + error.objectId), 80)
        const kind = error.isAttachment ? qsTr("A photo of %1")
                   : error.editOperation === Enums.EditOperationDelete ? qsTr("%1 (deleted)") : "%1"
        const reason = error.error.code === -1 ? qsTr("It could not be sent. Change it again, then sync.") : error.error.description
        return { table, error, isHere: !!feature, text: kind.arg(subject) + ": " + reason }
    }

    // As what was added, or what a colleague has deleted.
    function existsOnlyHere(error) {
        return ![Enums.EditOperationUpdate, Enums.EditOperationDelete].includes(error.editOperation)
    }

    function canDiscard({ error }) {
        return existsOnlyHere(error) || refusals.length === 1 && canUndo
    }

    // A refused photo is sent again only when it has been replaced, be it by itself.
    function sendAgain({ table, error }) {
        resending = { table, error }
        table.retrieveAttachment(error.objectId, error.attachmentObjectId)
    }

    function discard({ table, error }) {
        if (!existsOnlyHere(error))
            table.clearEdits() // and it is as the service has it
        else if (error.isAttachment)
            table.deleteAttachment(error.objectId, error.attachmentObjectId)
        else
            table.deleteFeature(error.objectId)
        refusals = refusals.filter(other => JSON.stringify(valuesOf(other.error)) !== JSON.stringify(valuesOf(error)))
        keepRefusals()
        outcome = ""
        countEdits()
    }

    function discardAll() {
        refusals.forEach(({ table }) => table.clearEdits())
        refusals = []
        keepRefusals()
        outcome = ""
        countEdits()
    }

    Connections {
        target: team.resending ? team.resending.table : null
        function onRetrieveAttachmentStatusChanged() {
            const { error } = team.resending
            if (target.retrieveAttachmentStatus === Enums.RetrieveAttachmentStatusCompleted)
                target.updateAttachment(error.objectId, error.attachmentObjectId, target.retrieveAttachmentResult)
            else if (target.retrieveAttachmentStatus === Enums.RetrieveAttachmentStatusErrored)
                team.outcome = qsTr("The photo cannot be read.")
        }
        function onUpdateAttachmentStatusChanged() {
            if (target.updateAttachmentStatus === Enums.AttachmentEditStatusCompleted)
                Qt.callLater(team.sync)
            else if (target.updateAttachmentStatus === Enums.AttachmentEditStatusErrored)
                team.outcome = qsTr("The photo cannot be read.")
        }
    }

    Geodatabase { id: geodatabase }
    GenerateGeodatabaseParameters { id: parameters }
    UserCredentials { id: account }

    ServiceInfoTask {
        id: description

        property bool isAsking: false

        onFeatureServiceInfoStatusChanged: {
            isAsking = false
            if (featureServiceInfoStatus === Enums.FeatureServiceInfoStatusErrored) {
                team.fail(featureServiceInfoError)
            } else if (featureServiceInfoStatus === Enums.FeatureServiceInfoStatusCompleted) {
                const extent = parameters.extent
                parameters.initialize(featureServiceInfo)
                parameters.extent = extent
                parameters.outSpatialReference = extent.spatialReference
                parameters.returnAttachments = true
                task.generateGeodatabase(parameters, team.path)
            }
        }
    }

    GeodatabaseSyncTask {
        id: task

        onGenerateStatusChanged: {
            if (generateStatus === Enums.GenerateStatusCompleted) {
                team.wantsSignIn = false
                for (const key of ["refusals", "doomed"]) // of an earlier copy that could not be opened
                    team.settings.remove(key)
                team.reopen()
                team.outcome = qsTr("The team's observations are on the map.")
            } else if (generateStatus === Enums.GenerateStatusErrored)
                team.fail(generateGeodatabaseError)
        }

        onSyncStatusChanged: {
            team.countEdits()
            if (syncStatus === Enums.SyncStatusCompleted) {
                team.synced()
                team.wantsSignIn = false
                const features = Array.from(syncErrors ? syncErrors.featureEditErrors : [])
                // A photo goes with its observation, which may have been refused itself.
                const photos = Array.from(syncErrors ? syncErrors.attachmentEditErrors : [])
                    .filter(photo => !features.some(other => other.layerId === photo.layerId && other.objectId === photo.objectId))
                team.refusals = features.concat(photos).map(team.valuesOf).map(team.describe)
                team.keepRefusals()
                if (team.refusals.length === 0)
                    team.settings.remove("deleted")
                team.outcome = team.refusals.length > 0 ? qsTr("Synced, but the service has refused some edits.")
                             : team.hasEdits ? "" : qsTr("Synced.")
            } else if (syncStatus !== Enums.SyncStatusInProgress) {
                team.hasOnlyRefusals = false
                team.recallRefusals()
                if (syncStatus === Enums.SyncStatusErrored)
                    team.fail(syncGeodatabaseError)
            }
        }
    }
}
