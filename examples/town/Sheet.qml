import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors

// A panel with a title: below the search bar on a desktop, along the bottom on a phone, and along the
// side on one that is held sideways.
Card {
    id: sheet

    property Item app
    property string title
    // What it is about, if that lies on the map, and what that covers there.
    property Point place: null
    property Geometry shape: place
    readonly property string address: addressIn(app.locator.reverseGeocodeResult)
    property Item field: null // what one fills in first, if anything
    default property alias content: column.data
    // A row of buttons, and above them a doubt, with a button for what ends it, and a warning. They stay in sight
    // whatever is scrolled.
    property alias buttons: buttonRow.data
    property alias doubt: doubtNote.text
    property alias remedy: remedyButton.text
    property alias warning: warningNote.text

    readonly property real upperEdge: app.isLow ? 0 : 72 // unless it lies along the bottom
    // Which leaves the map room for the search bar and a column of four buttons, unless the window is very low.
    readonly property real narrowHeight: Math.min(app.height * 0.6, Math.max(app.height * 0.45, app.height - 280))
    readonly property real mostHeight: app.isLow ? app.height : app.isNarrow ? narrowHeight : app.height - upperEdge - 12

    signal remedied()

    x: app.isNarrow || app.isLow ? 0 : 12
    y: app.isNarrow ? app.height - height : upperEdge
    width: app.isNarrow ? app.width : app.isLow ? 320 : 360
    height: app.isLow ? mostHeight : Math.min(header.height + column.height + footer.height + 36, mostHeight)
    radius: app.isNarrow || app.isLow ? 0 : 10
    visible: app.sheet === sheet
    opacity: app.isSheetCovered ? 0 : 1
    activeFocusOnTab: true // from here, Tab goes through its own items
    border.color: activeFocus ? Colors.accent : "#30000000"
    Keys.onUpPressed: scrollTo(flickable.contentY - 60)
    Keys.onDownPressed: scrollTo(flickable.contentY + 60)

    // What stays in view whatever grows around it: an item of the sheet that has the keyboard's focus, or
    // that was added last.
    property Item watched
    property bool leads: false // whether it stays at the upper edge, since what follows it matters more
    // Where it lies in what is scrolled. A layout moves it some time after a neighbour has got another height.
    readonly property real watchedTop: {
        let top = 0
        for (let item = watched; item && item !== column; item = item.parent)
            top += item.y
        return top
    }
    readonly property real watchedHeight: watched ? watched.height : 0
    // A button that moved from under a finger would take no tap.
    readonly property bool isPressed: !!watched && watched.pressed === true
    onFocusedChanged: Qt.callLater(watchFocused) // as a press brings the focus before anything else
    onWatchedChanged: showWatched()
    onIsPressedChanged: showWatched()
    onWatchedTopChanged: showWatched()
    onWatchedHeightChanged: showWatched()

    // Whether it moves with what is scrolled, unlike the buttons at the lower edge.
    function isScrolled(item) {
        while (item && item !== column)
            item = item.parent
        return !!item
    }

    function watchFocused() {
        if (isScrolled(focused))
            watched = focused
    }

    function showWatched() {
        if (!isScrolled(watched) || watched.pressed === true)
            return
        const [top, bottom] = [watchedTop - 8, watchedTop + watchedHeight + 8]
        scrollTo(leads ? top : Math.max(bottom - flickable.height, Math.min(flickable.contentY, top)))
    }

    onPlaceChanged: findAddress()
    onVisibleChanged: findAddress()

    function findAddress() {
        if (visible && place)
            app.locator.reverseGeocode(place, 100, place.spatialReference)
    }

    // The street and house number of the place, or of a house close by, unless the title has them.
    function addressIn(found) {
        const { Street, House } = found ? found.addressFields : {}
        const distance = House && shape ? found.location.distance(shape) : Infinity
        const address = `${Street} ${House}`
        if (distance > 200 || title.includes(address)) // the first is still that of another place
            return ""
        return distance < 1 ? address : qsTr("Near %1").arg(address)
    }

    function numberText(number, places) {
        return number.toLocaleString(Qt.locale(), "f", places)
    }

    function lengthText(meters) {
        const text = meters < 995 ? qsTr("%1 m").arg(numberText(Math.round(meters / 10) * 10, 0))
                                   : qsTr("%1 km").arg(numberText(meters / 1000, 1))
        return text.replace(" ", "\u00a0") // so that it stays on one line
    }

    function scrollTo(y) {
        flickable.contentY = Math.max(0, Math.min(y, flickable.contentHeight - flickable.height))
    }

    // For whatever it is about from now on.
    function showTop() {
        watched = null
        scrollTo(0)
    }

    RowLayout {
        id: header
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 8; leftMargin: 16 }

        Note {
            readonly property real heightOfTwo: 3 * fontInfo.pixelSize + 14
            // What leads is in sight as a whole, even if that leaves the title a single line.
            readonly property bool isCrowded: sheet.leads && footer.height + heightOfTwo + sheet.watchedHeight + 44 > sheet.mostHeight

            text: sheet.title
            maximumLineCount: isCrowded ? 1 : 2
            elide: Text.ElideRight
            topPadding: 6
            bottomPadding: 8
            font { pointSize: 1.5 * Qt.application.font.pointSize; weight: Font.DemiBold }
        }
        IconButton {
            objectName: "close"
            Layout.alignment: Qt.AlignTop
            flat: true
            symbol: "close"
            hint: qsTr("Close")
            onClicked: sheet.app.closeSheet()
        }
    }

    Flickable {
        id: flickable
        anchors { left: parent.left; right: parent.right; top: header.bottom; bottom: footer.top; bottomMargin: 8 }
        contentHeight: column.height + 8
        onContentHeightChanged: sheet.showWatched()
        onHeightChanged: sheet.showWatched()
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        ScrollIndicator.vertical: ScrollIndicator {
            contentItem: Rectangle { implicitWidth: 4; radius: 2; color: "#60000000"; visible: flickable.isLong }
        }

        readonly property bool isLong: contentHeight > height

        ColumnLayout {
            id: column
            x: 16
            width: parent.width - 32
            spacing: sheet.app.isLow ? 6 : 10

            Note { objectName: "street"; text: sheet.address }
        }
    }
    Rectangle { // a shadow over what goes on below
        anchors { left: parent.left; right: parent.right; margins: 1; bottom: flickable.bottom }
        height: 16
        visible: flickable.isLong && !flickable.atYEnd
        gradient: Gradient {
            GradientStop { position: 0; color: "#00000000" }
            GradientStop { position: 1; color: "#30000000" }
        }
    }

    Column {
        id: footer
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 16; bottomMargin: 12 }
        spacing: 8

        RowLayout {
            width: parent.width
            visible: sheet.doubt !== ""
            spacing: 12

            Note { id: doubtNote; objectName: "doubt"; color: Colors.doubt }
            TextButton { id: remedyButton; objectName: "remedy"; visible: text !== ""; onClicked: sheet.remedied() }
        }
        Note { id: warningNote; width: parent.width; color: "#c5221f" }
        RowLayout { id: buttonRow; width: parent.width }
    }
}
