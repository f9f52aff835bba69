import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Gives observations to another table. A copy gets what both tables have, then the photos, and only
// then replaces the original.
Item {
    id: handover

    property GeodatabaseFeatureTable target
    property GeodatabaseFeatureTable ownTable
    // They know what goes at the next start if the app ends meanwhile: the unfinished copy, which has no id
    // until it is stored, and once it is finished, the original.
    property Settings settings
    property bool isBusy: false
    // The original, its copy's id, and the ids of the photos that the copy still lacks.
    property GeodatabaseFeatureTable source
    property string originalId
    property string copyId
    property var photos: []

    signal done(string id)
    signal failed()

    function give(table, feature, photoIds) {
        const kind = table.featureType(feature.attributeValue(table.typeIdField))
        const type = Array.from(target.featureTypes).find(type => kind && type.name === kind.name)
        const copy = type ? target.createFeatureWithType(type, feature.geometry)
                          : target.createNewFeature({}, feature.geometry)
        if (!copy) {
            failed()
            return
        }
        const own = [table.objectIdField, table.globalIdField, table.typeIdField]
        for (const name of Array.from(table.fields, field => field.name).filter(name => !own.includes(name)))
            if (target.field(name).name && feature.attributeValue(name) !== null)
                copy.setAttributeValue(name, feature.attributeValue(name))

        source = table
        originalId = feature.uniqueId
        photos = photoIds
        const canTakeAll = photos.length === 0 || target.hasAttachments
        doom(target, "", addedIds())
        copyId = canTakeAll ? target.addFeature(copy) : "-1"
        isBusy = copyId !== "-1"
        doom(target, isBusy ? copyId : "")
        if (isBusy)
            goOn()
        else
            failed()
    }

    function goOn() {
        if (photos.length > 0) {
            source.retrieveAttachment(originalId, photos.shift())
            return
        }
        doom(source, originalId)
        if (!source.deleteFeature(originalId)) {
            doom(target, copyId)
            giveUp()
            return
        }
        isBusy = false
        doom(source, "")
        done(copyId)
    }

    function giveUp() {
        isBusy = false
        target.deleteFeature(copyId)
        doom(target, "")
        failed()
    }

    function addedIds() {
        return Array.from(target.addedFeatures, feature => String(feature.attributes[target.objectIdField]))
    }

    // Without an id, it is what the table gets besides the `others`.
    function doom(table, id, others) {
        settings.setValue("doomed", id || others ? JSON.stringify({ isForTheTeam: table === target, id, others }) : "")
        settings.synchronize()
    }

    onTargetChanged: {
        isBusy = false
        const { isForTheTeam, id, others } = JSON.parse(settings.value("doomed", "{}"))
        const table = isForTheTeam ? target : ownTable
        if (!(id || others) || !target)
            return
        for (const doomed of id ? [id] : addedIds().filter(added => !others.includes(added)))
            if (table.checkFeatureExists(doomed))
                table.deleteFeature(doomed)
        doom(table, "")
    }

    Connections {
        target: handover.isBusy ? handover.source : null
        function onRetrieveAttachmentStatusChanged() {
            if (target.retrieveAttachmentStatus === Enums.RetrieveAttachmentStatusCompleted)
                handover.target.addAttachment(handover.copyId, target.retrieveAttachmentResult)
            else if (target.retrieveAttachmentStatus === Enums.RetrieveAttachmentStatusErrored)
                handover.giveUp()
        }
    }
    Connections {
        target: handover.isBusy ? handover.target : null
        function onAddAttachmentStatusChanged() {
            if (target.addAttachmentStatus === Enums.AttachmentEditStatusCompleted)
                Qt.callLater(handover.goOn)
            else if (target.addAttachmentStatus === Enums.AttachmentEditStatusErrored)
                handover.giveUp()
        }
    }
}
