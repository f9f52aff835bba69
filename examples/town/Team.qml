import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// The team's observations: a copy of a feature service, which is edited offline and synced later.
Item {
    id: team

    property string path
    // The copy's first table of points that can be edited; null until there is a copy.
    property GeodatabaseFeatureTable table
    readonly property string serviceUrl: geodatabase.serviceUrl
    property bool hasEdits: false
    readonly property bool isBusy: description.isAsking || task.generateStatus === Enums.GenerateStatusInProgress ||
                                   task.syncStatus === Enums.SyncStatusInProgress
    // How the last download or sync has ended.
    property string outcome
    // What the service has refused: { text, table, error }.
    property var refusals: []

    function reopen() {
        if (!Velmora.fileInfo(path).exists)
            return
        geodatabase.path = path
        table = Array.from(geodatabase.geodatabaseFeatureTables).find(
            table => table.isEditable && table.geometryType === Enums.GeometryTypePoint) || null
        countEdits()
    }

    function countEdits() {
        hasEdits = geodatabase.hasLocalEdits
    }

    // Copies what the service has within the envelope, in the envelope's spatial reference.
    function download(url, extent) {
        outcome = ""
        parameters.extent = extent
        parameters.outSpatialReference = extent.spatialReference
        description.url = task.url = url
        description.isAsking = true
        description.fetchFeatureServiceInfo()
    }

    function sync() {
        outcome = ""
        refusals = []
        task.url = serviceUrl
        task.syncGeodatabase(geodatabase.syncGeodatabaseParameters, geodatabase)
    }

    function describe(error) {
        const table = geodatabase.geodatabaseFeatureTableByLayerId(error.layerId)
        const feature = table ? table.feature(error.objectId) : null
        const name = feature ? feature.attributeValue(table.displayField) : null
        const subject = (error.isAttachment ? qsTr("A photo of %1") : "%1").arg(name || "#" + error.objectId)
        return { table, error, text: subject + ": " + error.error.description }
    }

    // Gives up what was added. It exists only here.
    function discard(refusal) {
        const error = refusal.error
        if (error.isAttachment)
            refusal.table.deleteAttachment(error.objectId, error.attachmentObjectId)
        else
            refusal.table.deleteFeature(error.objectId)
        refusals = refusals.filter(other => other !== refusal)
        countEdits()
    }

    Geodatabase { id: geodatabase }
    GenerateGeodatabaseParameters { id: parameters }

    ServiceInfoTask {
        id: description

        property bool isAsking: false

        onFeatureServiceInfoStatusChanged: {
            isAsking = false
            if (featureServiceInfoStatus === Enums.FeatureServiceInfoStatusErrored) {
                team.outcome = featureServiceInfoError.message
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
            if (generateStatus === Enums.GenerateStatusCompleted)
                team.reopen()
            else if (generateStatus === Enums.GenerateStatusErrored)
                team.outcome = generateGeodatabaseError.message
        }

        onSyncStatusChanged: {
            team.countEdits()
            if (syncStatus === Enums.SyncStatusCompleted) {
                const errors = syncErrors ? Array.from(syncErrors.featureEditErrors)
                                                 .concat(Array.from(syncErrors.attachmentEditErrors)) : []
                team.refusals = errors.map(team.describe)
                team.outcome = errors.length === 0 ? qsTr("Synced.")
                             : qsTr("Synced, but the service has refused some edits.")
            } else if (syncStatus === Enums.SyncStatusErrored)
                team.outcome = syncGeodatabaseError.message
        }
    }
}
