import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors
import "spelling.js" as Spelling

// The attributes and photos of a feature, which is selected on the map while they show.
Sheet {
    id: sheet

    property FeatureLayer featureLayer
    property GeodatabaseFeature feature
    property string name // or else its address, if it has that
    property var rows: []
    // Of those that lie together where somebody has tapped, which one it is, and how many there are.
    property int number: 1
    property int count: 1
    // Whether it may be changed and deleted.
    property bool isObservation: false
    property GeodatabaseFeatureTable teamTable
    property ObservationSheet form
    // The observation that is to go to the team, while its photos are listed: { table, id }.
    property var listed: null
    readonly property bool isGiving: !!listed || handover.isBusy

    signal changeRequested(GeodatabaseFeatureTable table, string id)
    signal deleted()
    signal given(string id, bool isShown) // whether the sheet still shows what has gone
    signal failed(string message)
    signal wayWanted()
    signal observationWanted()

    // A building can have many doors, so its place is the spot where somebody has tapped it, if that is known.
    function show(layer, id, spot = null) {
        const table = layer.featureTable
        unselect()
        showTop()
        number = count = 1
        remover.isAsking = false
        featureLayer = layer
        featureLayer.selectFeature(id)
        attachments.model = null
        feature = table.feature(id)
        place = layer.geometryType === Enums.GeometryTypePolygon && spot || (shape ? shape.queryEnvelope().center : null)
        attachments.model = table.hasAttachments ? feature.attachmentModel : null
        name = nameIn(table)
        const [type, kind] = [table.typeIdField, "Kind"].map(field => textOf(table, table.field(field)))
        title = name || type || kind || qsTranslate("data", table.tableName)
        rows = Array.from(table.fields) // but for what the form does not know
            .filter(field => ![table.objectIdField, table.globalIdField, "Room", "Status", "Count"].includes(field.name))
            .filter(field => field.name !== "Kind" || textOf(table, field) !== title)
            .map(field => ({ label: qsTranslate("data", field.alias || field.name), text: textOf(table, field) }))
            .filter(row => row.text !== "")
    }

    function nameIn(table) {
        const [name, street, number] = [table.displayField, "Street", "Number"].map(field => textOf(table, table.field(field)))
        return name || (street && number && `${street} ${number}`)
    }

    // Types and coded values are shown by their names. The translations of what the data call things
    // have a context of their own. Of a text that would take long to lay out, only the beginning shows.
    function textOf(table, field) {
        const value = field ? feature.typedAttributeValue(field.name) : null
        if (value === null || value === undefined)
            return ""
        if (value instanceof Date)
            return value.toLocaleString(Qt.locale(), Locale.ShortFormat)
        const type = field.name === table.typeIdField && table.featureType(value)
        const codes = field.domain && field.domain.codedValues || []
        const named = type || codes.find(entry => entry.code == value)
        if (named || field.name === "Kind")
            return qsTranslate("data", named ? named.name : value)
        return Spelling.beginningOf(String(value), 5000)
    }

    function remove() {
        const table = featureLayer.featureTable
        const key = form.keyOf(table, feature.uniqueId)
        if (table.deleteFeature(feature.uniqueId)) {
            form.forget(key)
            deleted()
        } else
            failed(qsTr("The observation cannot be deleted."))
    }

    // Not before the table has listed all photos, or the original would be deleted with those that are missing.
    function give() {
        const table = featureLayer.featureTable
        const id = feature.uniqueId
        if (form.drafts()[form.keyOf(table, id)]) {
            changeRequested(table, id)
            form.warn(qsTr("Save or discard your change first."))
        } else if (table.hasAttachments) {
            listed = { table, id }
            table.queryAttachmentInfos(id)
        } else {
            handover.give(table, table.feature(id), [])
        }
    }

    function unselect() {
        if (featureLayer)
            featureLayer.clearSelection()
    }

    shape: feature ? feature.geometry : null
    onVisibleChanged: if (!visible) unselect()
    onTeamTableChanged: listed = null

    Connections {
        target: sheet.listed ? sheet.listed.table : null
        function onQueryAttachmentInfosStatusChanged() {
            const { table, id } = sheet.listed
            if (table.queryAttachmentInfosStatus === Enums.QueryAttachmentInfosStatusInProgress)
                return
            sheet.listed = null
            if (table.queryAttachmentInfosStatus === Enums.QueryAttachmentInfosStatusCompleted)
                handover.give(table, table.feature(id),
                              Array.from(table.attachmentInfos, ({ attachmentId }) => String(attachmentId)))
            else
                sheet.failed(qsTr("The team cannot take this observation."))
        }
    }

    Handover {
        id: handover
        target: sheet.teamTable
        ownTable: sheet.form.ownTable
        settings: sheet.app.settings
        onDone: sheet.given(id, sheet.visible && sheet.featureLayer.featureTable === source &&
                                sheet.feature.uniqueId === originalId)
        onFailed: sheet.failed(qsTr("The team cannot take this observation."))
    }

    Note {
        objectName: "turn"
        text: sheet.count < 2 ? "" : qsTr("%1 of %2 here. Tap there again for the next.")
            .arg(sheet.numberText(sheet.number, 0)).arg(sheet.numberText(sheet.count, 0))
        color: Colors.accent
    }

    Repeater {
        model: sheet.rows

        RowLayout {
            Label { Layout.preferredWidth: 90; Layout.alignment: Qt.AlignTop; text: modelData.label; textFormat: Text.PlainText; opacity: 0.6 }
            Note { objectName: "value"; text: modelData.text }
        }
    }

    Flow {
        Layout.fillWidth: true
        visible: sheet.isObservation
        spacing: 8

        TextButton {
            objectName: "change"
            enabled: !sheet.isGiving
            text: qsTr("Change")
            onClicked: sheet.changeRequested(sheet.featureLayer.featureTable, sheet.feature.uniqueId)
        }
        TextButton {
            objectName: "give"
            visible: !!sheet.teamTable && !!sheet.featureLayer && sheet.featureLayer.featureTable !== sheet.teamTable
            enabled: !sheet.isGiving && !sheet.form.saving
            text: qsTr("Give to the team")
            onClicked: sheet.give()
        }
    }

    buttons: [
        SureButton {
            id: remover
            name: "delete"
            visible: sheet.isObservation
            text: qsTr("Delete")
            sureText: qsTr("Delete for good")
            onConfirmed: sheet.remove()
        },
        TextButton {
            objectName: "way"
            visible: !remover.isAsking
            text: qsTranslate("PlaceSheet", "Directions")
            onClicked: sheet.wayWanted()
        },
        TextButton {
            objectName: "observeHere"
            visible: !sheet.isObservation
            text: qsTranslate("PlaceSheet", "Observation here")
            onClicked: sheet.observationWanted()
        },
        Item { Layout.fillWidth: !remover.isAsking }
    ]

    Repeater {
        id: attachments

        Image {
            readonly property bool isPicture: model.contentType.startsWith("image/")

            objectName: "photo"
            Layout.fillWidth: true
            Layout.preferredHeight: Math.min(320, width) // also before it is loaded, or the buttons would jump
            visible: isPicture
            source: isPicture && model.isDataLocal ? model.attachmentUrl : ""
            sourceSize.width: 720
            fillMode: Image.PreserveAspectFit
            verticalAlignment: Image.AlignTop
            autoTransform: true
            asynchronous: true

            Component.onCompleted: if (!model.isDataLocal) attachments.model.fetchData(index)
        }
    }
}
