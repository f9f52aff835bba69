import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Dialogs 1.0
import Kartix.Velmora.Runtime 1.0

// The form for a new observation, which goes into one's own table or into the team's.
Sheet {
    id: sheet

    property GeodatabaseFeatureTable ownTable
    property GeodatabaseFeatureTable teamTable
    readonly property GeodatabaseFeatureTable table: teamTable && forTheTeam.checked ? teamTable : ownTable
    readonly property var types: table ? Array.from(table.featureTypes) : []
    property int typeIndex: 0
    property bool takesPhotos: false
    property Point place
    property url photo
    property string problem

    signal saved(string message)

    function begin(point) {
        place = point
        note.text = problem = photo = ""
    }

    // What the table has taken is on the disk when each call returns.
    function save() {
        const type = types[typeIndex]
        const feature = type ? table.createFeatureWithType(type, place) : table.createNewFeature({}, place)
        const values = { Note: note.text, Seen: new Date() }
        for (const name of Object.keys(values).filter(name => table.field(name)))
            feature.setAttributeValue(name, values[name])

        const hasPhoto = takesPhotos && String(photo) !== ""
        if (hasPhoto && !attachment.loadFromFile(photo, /\.png$/i.test(photo) ? "image/png" : "image/jpeg")) {
            problem = qsTr("The photo cannot be read.")
            return
        }
        const id = table.addFeature(feature)
        if (id === "-1") {
            problem = qsTr("The observation cannot be saved.")
            return
        }
        if (hasPhoto)
            table.addAttachment(id, attachment)
        app.sheet = null
        saved(qsTr("Saved"))
    }

    title: qsTr("New observation")

    onTableChanged: {
        typeIndex = 0
        takesPhotos = !!table && table.hasAttachments
    }

    Note { text: qsTr("Tap the map to move the pin."); opacity: 0.6 }

    Flow {
        Layout.fillWidth: true
        spacing: 8

        Repeater {
            model: sheet.types

            TextButton {
                objectName: modelData.name
                text: qsTranslate("data", modelData.name)
                checked: index === sheet.typeIndex
                onClicked: sheet.typeIndex = index
            }
        }
    }

    TextField { id: note; objectName: "note"; Layout.fillWidth: true; placeholderText: qsTr("What do you see?") }

    RowLayout {
        visible: sheet.takesPhotos

        TextButton { text: qsTr("Camera"); icon.source: "icons/camera.svg"; onClicked: pick(cameras) }
        TextButton { objectName: "choose"; text: qsTr("Photos"); icon.source: "icons/picture.svg"; onClicked: pick(choosers) }
        Image {
            Layout.preferredWidth: 56
            Layout.preferredHeight: 40
            source: sheet.photo
            sourceSize.width: 112
            fillMode: Image.PreserveAspectCrop
            autoTransform: true
        }
    }

    Note { text: sheet.problem; color: "#c5221f" }

    RowLayout {
        CheckBox { id: forTheTeam; objectName: "forTheTeam"; visible: !!sheet.teamTable; padding: 0; text: qsTr("For the team") }
        Item { Layout.fillWidth: true }
        TextButton { objectName: "save"; highlighted: true; text: qsTr("Save"); onClicked: sheet.save() }
    }

    // A dialog is made when it is first needed, so that the camera stays off until then.
    function pick(component) {
        picker.sourceComponent = component
        picker.item.open()
    }

    Loader { id: picker; objectName: "picker"; visible: false }
    Component { id: cameras; ImageCaptureDialog { width: 640; height: 480; onAccepted: sheet.photo = imageUrl } }
    Component { id: choosers; ImageChooserDialog { width: 640; height: 480; onAccepted: sheet.photo = imageUrl } }

    GeodatabaseAttachment { id: attachment }

    Connections {
        target: sheet.table
        function onAddAttachmentStatusChanged() {
            if (sheet.table.addAttachmentStatus === Enums.AttachmentEditStatusErrored)
                sheet.saved(qsTr("Saved, but without the photo"))
        }
    }
}
