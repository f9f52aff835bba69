import QtQuick 2.15
import QtQuick.Controls 2.15
import Kartix.Velmora.Runtime 1.0

// Looks up addresses, places and coordinates while they are typed.
Card {
    id: bar

    property alias locatorPath: locator.path
    property SpatialReference spatialReference
    property var candidates: []
    property bool hasFoundNothing: false

    signal chosen(string name, Point place)

    // A locator takes one request at a time, so what is typed meanwhile is asked for afterwards.
    function search() {
        if (locator.findStatus === Enums.FindStatusInProgress)
            return
        parameters.text = field.text
        parameters.outSR = spatialReference
        if (field.text.trim() === "")
            show([], false)
        else
            locator.find(parameters)
    }

    function show(results, isAnswer) {
        // An address may be known as a house, and as a place along its street.
        candidates = results.filter((one, index) => results.findIndex(other => other.address === one.address) === index)
        hasFoundNothing = isAnswer && results.length === 0
    }

    function choose(candidate) {
        chosen(candidate.address, candidate.location)
        dismiss()
    }

    function dismiss() {
        field.focus = false
        show([], false)
    }

    height: column.height

    LocatorFindParameters { id: parameters; maxLocations: 8 }

    LocalLocator {
        id: locator
        onFindStatusChanged: {
            if (findStatus === Enums.FindStatusInProgress || !field.focus)
                return
            if (findStatus === Enums.FindStatusErrored)
                console.warn("The search failed:", findError.message)
            if (parameters.text !== field.text)
                Qt.callLater(bar.search)
            else
                bar.show(findStatus === Enums.FindStatusCompleted ? Array.from(findResults) : [], true)
        }
    }

    Column {
        id: column
        width: parent.width

        TextField {
            id: field
            objectName: "search"
            width: parent.width
            height: 48
            leftPadding: 46
            placeholderText: qsTr("Address, place or coordinates")
            selectByMouse: true
            background: null
            onTextEdited: bar.search()
            onAccepted: if (bar.candidates.length > 0) bar.choose(bar.candidates[0])
            Keys.onEscapePressed: bar.dismiss()

            Image { x: 12; y: 12; source: "icons/search.svg"; sourceSize.width: 24; opacity: 0.55 }
        }

        Repeater {
            model: bar.candidates

            ItemDelegate {
                objectName: "candidate"
                x: 1
                width: column.width - 2
                text: modelData.address
                // The control's own label would read markup in a name.
                contentItem: Label { leftPadding: 34; text: modelData.address; textFormat: Text.PlainText; elide: Text.ElideRight }
                focusPolicy: Qt.NoFocus
                onClicked: bar.choose(modelData)

                Image { x: 12; anchors.verticalCenter: parent.verticalCenter; source: "icons/place.svg"; sourceSize.width: 24; opacity: 0.55 }
            }
        }

        Label { visible: bar.hasFoundNothing; text: qsTr("Nothing found"); padding: 12; leftPadding: 46; opacity: 0.6 }
    }
}
