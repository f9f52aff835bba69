import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Window 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Controls 1.0

// A day in the field, without a network: find an address, go there, look at what is around, and
// note observations. With a feature service's address, it also works with a team's.
App {
    id: app
    width: 1100
    height: 720

    // A phone's window, upright or held sideways.
    readonly property bool isLow: height < 480 && width > height
    readonly property bool isNarrow: width < 700 && !isLow
    // Whether a field may take the focus by itself: after Tab, and on a large screen after a mouse's press. After a
    // finger's, that brings up a keyboard, which covers half of the screen.
    property bool hasKeyboard: false
    readonly property FileFolder userFolder: Velmora.fileFolder(
        Velmora.standardPaths.writableLocation(StandardPaths.AppDataLocation) + "/Town")
    // The sheet that is open, if any.
    property Sheet sheet: null
    readonly property bool isObserving: sheet === observationSheet
    // Whether the directions are in sight, and whether they are open, maybe behind another sheet.
    readonly property bool isGuiding: sheet === placeSheet && placeSheet.isDestination
    property bool isGuided: false
    // Whether what the search lists lies over a part of it. The rest would seem to belong to the list.
    readonly property bool isSheetCovered: !!sheet && !!search.focused && search.y + search.height > sheet.y &&
        search.x < sheet.x + sheet.width
    readonly property LocalLocator locator: search.locator

    Keys.onEscapePressed: {
        event.accepted = !!sheet
        closeSheet()
    }
    Keys.onReleased: {
        if ([Qt.Key_Tab, Qt.Key_Backtab].includes(event.key)) {
            hasKeyboard = true
            map.isTabbedTo = map.activeFocus // as the key is released where it has led to
        }
        taps.last = Qt.point(-99, -99) // as no tap behind a key is the second of a double one
    }
    onIsGuidingChanged: if (isGuiding) isGuided = true
    onSheetChanged: {
        if (!sheet)
            isGuided = false
        takeFocus()
        taps.isNew = true
        Qt.callLater(map.keepInView)
    }

    function takeFocus() {
        const focused = sheet && hasKeyboard && sheet.field || sheet || map
        focused.forceActiveFocus()
    }

    function showDirections() {
        const isOpen = sheet === placeSheet
        if (!placeSheet.isDestination)
            placeSheet.show(router.destinationName, router.destination)
        sheet = placeSheet
        if (isOpen) // but with another place until now
            sheetChanged()
    }

    // The directions come back when a sheet that has covered them is closed.
    function closeSheet() {
        if (isGuided && !isGuiding && router.destination) {
            showDirections()
            map.goOn()
        } else {
            sheet = null
        }
    }

    // The app's own folder may be read-only, so the observations go into a copy of the town.
    function ownCopyOf(name) {
        if (!userFolder.fileExists(name)) {
            const unfinished = name + ".part"
            const isThere = userFolder.makeFolder()
            userFolder.removeFile(unfinished)
            volume.path = userFolder.path
            const missing = folder.fileInfo("data/" + name).size - volume.bytesAvailable
            if (!folder.copyFile("data/" + name, userFolder.filePath(unfinished)) ||
                    !userFolder.renameFile(unfinished, name)) {
                userFolder.removeFile(unfinished)
                problem.text = qsTr("The town cannot be copied to %1").arg(userFolder.path) + "\n" +
                    (isThere && missing > 0 ? qsTr("The disk is full: it lacks %1 MB.").arg(Math.ceil(missing / 1e6))
                                            : qsTr("Nothing can be written there."))
            }
        }
        return userFolder.filePath(name)
    }

    // Where there is nothing, a place that somebody has looked for with the magnifier is meant itself.
    function inspect(hit, place, isMeant = false) {
        if (hit) {
            showFeature(hit.layer, hit.id, place)
            featureSheet.number = hit.number
            featureSheet.count = hit.count
        } else if (isMeant) {
            placeSheet.show(place.toDecimalDegrees(5), place)
            sheet = placeSheet
        } else
            closeSheet()
    }

    // An observation belongs where one stands, unless it is said to be elsewhere.
    function observe(elsewhere = null) {
        const { place, time, doubt } = map.currentPlace()
        observationSheet.begin(place, time, doubt)
        if (elsewhere)
            observationSheet.place = elsewhere
        sheet = observationSheet
    }

    function showFeature(layer, id, spot) {
        featureSheet.show(layer, id, spot)
        featureSheet.isObservation = [map.observations, team.table].includes(layer.featureTable)
        sheet = featureSheet
    }

    // The notes that come with the town are the user's from now on, in their language.
    function translateNotes(table) {
        for (let id = 1; table.checkFeatureExists(id); ++id) {
            const note = table.feature(String(id)).attributes.Note
            table.updateFeature(String(id), { attributes: { Note: qsTranslate("notes", note) } })
        }
    }

    Component.onCompleted: {
        const isNew = !userFolder.fileExists("town.geodatabase")
        town.path = ownCopyOf("town.geodatabase")
        map.showTown(town)
        if (isNew && town.valid)
            translateNotes(map.observations)
        team.reopen()
        observationSheet.resume()
        observationSheet.reopen()
    }

    Geodatabase { id: town }
    StorageInfo { id: volume }

    Team {
        id: team
        path: app.userFolder.filePath("team.geodatabase")
        settings: app.settings
        onTableChanged: map.showTeam(table)
        onOutcomeChanged: if (outcome !== "" && !teamSheet.visible) notice.show(outcome)
        onSynced: observationSheet.findOrphans()
        onLeft: observationSheet.leaveTeam()
    }

    Connections {
        target: map.positionDisplay
        function onModeChanged() { patience.restart() }
    }
    Timer { // as a receiver that has just been started needs a moment
        id: patience
        interval: 1500
        onTriggered: {
            if (map.positionDisplay.mode !== Enums.AutoPanModeOff && !map.hasPosition && map.restingMode < 0)
                notice.show(qsTr("Your position is not known yet. The map goes there once it is."))
        }
    }

    Router {
        id: router
        settings: app.settings
        database: app.folder.filePath("data/town_network.geodatabase")
        onFound: map.showRoute(route, isAnew)
        onIsLeftChanged: if (isLeft && !app.isGuiding) notice.show(qsTr("You are off the route"))
        onHasArrivedChanged: if (hasArrived) notice.show(placeSheet.arrival)
        onFailed: notice.show(qsTr("No way there was found"))
    }

    TownMap {
        id: map
        objectName: "map"
        anchors {
            fill: parent
            bottomMargin: app.isNarrow && app.sheet ? app.sheet.height : 0
            leftMargin: app.isLow && app.sheet ? app.sheet.width : 0
            rightMargin: -overhang
        }
        sheetWidth: app.sheet && !app.isNarrow && !app.isLow ? app.sheet.x + app.sheet.width : 0
        coveredWidth: app.isNarrow || app.isLow ? 0 : search.x + search.width
        buttonsWidth: buttons.width + 12
        coveredHeight: app.isLow && observeButton.visible ? observeButton.height : 0
        walk: app.folder.fileUrl("walk.nmea")
        timeText: observationSheet.timeText
        pin: app.isObserving || app.sheet === placeSheet ? app.sheet.place : router.destination
        isPlacing: app.isObserving
        subject: app.sheet && app.sheet.place || null
        isStill: app.isObserving || app.sheet === featureSheet && featureSheet.isObservation
        isRouteShown: !!router.route
        fitsRoute: isRouteShown && app.isGuiding

        property bool isHeld: false // whether the finger, or the mouse, has rested on the map before the click

        onLocated: {
            router.follow(positionDisplay.mapPoint, course)
            const { place, time, doubt } = currentPlace()
            if (doubt === "" && observationSheet.locate(place, time))
                keepInView()
        }
        onIsLocatedChanged: if (!isLocated) observationSheet.here = null
        onMousePressed: isHeld = false
        onMousePressAndHold: isHeld = true
        onMouseClicked: {
            if (mouse.button !== Qt.LeftButton) // the buttons on the map let the others through
                return
            if (search.focused || !app.sheet)
                app.takeFocus()
            if (app.isObserving) {
                app.sheet.place = mouse.mapPoint
                const { x, y } = map.mapToItem(app, mouse.x, mouse.y - 24) // the pin's head
                if (y < 0 || buttons.childAt(x - map.x - buttons.x, y - buttons.y) || search.contains(app.mapToItem(search, x, y)))
                    map.keepInView()
            } else
                app.inspect(map.featureAt(mouse.x, mouse.y, featureSheet.visible ? featureSheet : null), mouse.mapPoint, isHeld)
        }
        // The arrows move the pin while there is one to place.
        Keys.onPressed: {
            const step = { [Qt.Key_Left]: [-5, 0], [Qt.Key_Right]: [5, 0], [Qt.Key_Up]: [0, -5], [Qt.Key_Down]: [0, 5] }[event.key]
            if (!app.isObserving || !step)
                return
            const { x, y } = map.toScreenPoint(map.pin)
            app.sheet.place = map.toMapPoint(x + step[0], y + step[1])
            map.keepInView()
            event.accepted = true
        }
        Keys.onReturnPressed: {
            if (app.isObserving)
                app.takeFocus()
            else
                app.inspect(map.observationInView(featureSheet))
        }

        Repeater { // the gaps between the buttons are no part of the map
            model: buttons.children

            MouseArea {
                x: buttons.x + modelData.x - 4
                y: buttons.y + modelData.y - 4
                width: modelData.width + 8
                height: modelData.height + 8
                visible: modelData.visible
            }
        }
        Flow { // what finds no room in the column begins another
            id: buttons
            anchors {
                right: parent.right; top: parent.top; bottom: parent.bottom
                margins: 12; rightMargin: 12 + map.overhang
                topMargin: app.isNarrow ? 72 : 12; bottomMargin: copyright.x > 0 ? 24 : 4
            }
            flow: Flow.TopToBottom
            layoutDirection: Qt.RightToLeft
            spacing: 8

            MapButtons { map: map; buttons: buttonZoomIn + buttonZoomOut }
            MapButtons { map: map; buttons: buttonHome + buttonPosition } // apart, as a thumb that zooms may miss
            IconButton {
                objectName: "grid"
                symbol: "grid"
                hint: qsTr("Grid")
                checkable: true
                onToggled: {
                    map.grid.gridType = checked ? Enums.GridTypeLatLon : Enums.GridTypeNoType
                    for (let level = 0; level < map.grid.levelCount; ++level)
                        map.grid.setLabelColor(level, "white")
                }
            }
            IconButton {
                objectName: "team"
                symbol: "sync"
                hint: isMarked ? qsTr("Team: some of your edits have not been sent yet") : qsTr("Team")
                isMarked: team.hasEdits
                onClicked: {
                    app.sheet = teamSheet
                    app.takeFocus() // also if the sheet is open already
                }
            }
            IconButton {
                objectName: "directions"
                visible: !!router.destination && !app.isGuiding
                symbol: "right"
                hint: isMarked ? qsTr("You are off the route") : qsTr("Directions")
                isMarked: router.isLeft && map.hasPosition
                onClicked: app.showDirections()
            }
            IconButton { // on a phone, where a sheet leaves no room for the large one
                objectName: "observe"
                visible: app.isNarrow && !!app.sheet && !app.isObserving
                radius: 22
                highlighted: true
                symbol: "add"
                hint: observeButton.hint
                onClicked: app.observe()
            }
            NorthArrow {
                map: map
                size: 44 / Velmora.displayScaleFactor
                visible: map.mapRotation !== 0
                fader.enabled: false
                onClicked: {
                    if (map.positionDisplay.mode !== Enums.AutoPanModeOff)
                        map.positionDisplay.mode = Enums.AutoPanModeDefault
                    map.mapRotation = 0
                }
            }
        }

        ScaleBar {
            readonly property bool isCovered: map.coveredWidth > 0 && !!app.sheet && app.sheet.y + app.sheet.height > y

            anchors { left: parent.left; bottom: parent.bottom; margins: 12; leftMargin: 12 + isCovered * map.coveredWidth }
            visible: !(app.isNarrow && app.sheet) // as it would cover much of what is left of the map
        }

        Label { // beside the buttons where these need the whole height
            id: copyright
            anchors.bottom: parent.bottom
            x: app.isNarrow && app.sheet ? 0 : map.seenWidth - width
            text: "© OpenStreetMap contributors"
            font.pixelSize: 11
            padding: 3
            background: Rectangle { color: "#c0ffffff" }
        }

        IconButton {
            id: observeButton
            objectName: "observe"
            anchors { right: parent.right; bottom: parent.bottom; rightMargin: (app.isLow ? 64 : 12) + map.overhang; bottomMargin: 32 }
            width: 56
            radius: 28
            visible: app.isNarrow ? !app.sheet : !app.isObserving
            highlighted: true
            symbol: "add"
            hint: qsTr("Add an observation")
            onClicked: app.observe()
        }
    }

    PlaceSheet {
        id: placeSheet
        app: app
        map: map
        router: router
        onObservationWanted: app.observe(place)
    }
    FeatureSheet {
        id: featureSheet
        app: app
        teamTable: team.table
        form: observationSheet
        onChangeRequested: {
            observationSheet.change(table, id)
            app.sheet = observationSheet
        }
        onFailed: notice.show(message)
        onObservationWanted: app.observe(place.clone())
        onWayWanted: {
            placeSheet.show(name || address || title, place.clone()) // as a way to "Building" could be one to any
            app.sheet = placeSheet
            if (map.hasPosition)
                placeSheet.findWay()
        }
        onGiven: {
            team.noteEdit()
            notice.show(qsTr("The team gets it with the next sync"))
            if (isShown)
                app.showFeature(map.teamLayer, id)
        }
        onDeleted: {
            app.closeSheet()
            if (featureLayer === map.teamLayer)
                team.noteDeletion(feature.uniqueId, title)
            notice.show(qsTr("Deleted"))
        }
    }
    TeamSheet {
        id: teamSheet
        app: app
        map: map
        team: team
        form: observationSheet
        onAdopted: {
            observationSheet.adopt(draftKey)
            app.sheet = observationSheet
        }
        onChosen: {
            app.showFeature(map.teamLayer, featureId)
            map.visit(featureSheet.feature.geometry)
        }
    }
    ObservationSheet {
        id: observationSheet
        app: app
        ownTable: map.observations
        teamTable: team.table
        teamUrl: team.serviceUrl
        onRemedied: Qt.callLater(map.keepInView)
        onSaved: {
            if (isForTheTeam)
                team.noteEdit()
            notice.show(message)
            if (id && !search.focused) // where somebody may be typing by now
                app.showFeature(map.layerOf(featureTable), id)
        }
        onVisibleChanged: {
            if (!visible && isBegun)
                notice.show(featureId ? qsTr("Your change is kept. To go on with it, tap “Change” there.")
                          : draftKey !== "new" ? qsTr("Your observation is kept. To go on with it, tap “Team”.")
                                      : qsTr("Your observation is kept. To go on with it, tap “+”."))
        }
    }

    MouseArea { // a tap beside the list only brings the sheet back
        objectName: "cover"
        anchors.fill: app.sheet
        visible: app.isSheetCovered
        onClicked: app.takeFocus()
        onWheel: wheel.accepted = true
    }
    SearchBar {
        id: search
        x: map.x + 12
        y: 12
        width: app.isNarrow ? app.width - 24 : Math.min(360, map.seenWidth - buttons.width - 36)
        room: app.height - y - 12
        onLeft: app.takeFocus()
        locator.path: app.folder.filePath("data/town_locators/all.loc")
        map: map
        lengthText: placeSheet.lengthText
        timeText: observationSheet.timeText
        spatialReference: map.spatialReference
        ownTable: map.observations
        teamTable: team.table
        onNoteChosen: {
            app.showFeature(map.layerOf(table), id)
            map.visit(place)
        }
        onChosen: {
            if (!map.isNear(place)) {
                notice.show(qsTr("%1 is not on this map").arg(`\u2068${name}\u2069`)) // or Arabic would swap coordinates
                return
            }
            placeSheet.show(name, place, doubt)
            app.sheet = placeSheet
            map.visit(place)
        }
    }

    // The second tap of a double one is for what the first has hit, and not for what has come in its place.
    MouseArea {
        id: taps
        objectName: "taps"

        property point last
        // Whether the sheet, or the map without one, has not been drawn yet, and otherwise when that was. A Timer would
        // run on where frames are slow, and take taps that come much later.
        property bool isNew: false
        property real drawn: 0

        function isSecond(x, y) {
            const isEarly = isNew || Math.abs(Date.now() - drawn) < Qt.styleHints.mouseDoubleClickInterval
            return isEarly && Math.abs(x - last.x) < 20 && Math.abs(y - last.y) < 20
        }

        function note() {
            if (isNew)
                drawn = Date.now()
            isNew = false
        }

        anchors.fill: parent
        onPressed: {
            map.isTabbedTo = false
            app.hasKeyboard = mouse.source === Qt.MouseEventNotSynthesized && !app.isNarrow && !app.isLow
            mouse.accepted = isSecond(mouse.x, mouse.y)
            if (!mouse.accepted) {
                isNew = false
                drawn = 0
            }
            last = Qt.point(mouse.x, mouse.y)
        }
    }
    Connections {
        target: taps.isNew ? taps.Window.window : null
        function onAfterAnimating() { Qt.callLater(taps.note) } // once the frame is done
    }

    // A notice would be lost: the app has no window yet while it starts.
    Label {
        id: problem
        objectName: "problem"
        anchors { centerIn: map; margins: 24 }
        width: Math.min(implicitWidth, map.seenWidth - map.overhang - 48)
        horizontalAlignment: Text.AlignHCenter
        textFormat: Text.PlainText
        wrapMode: Text.Wrap
    }

    Hint {
        id: notice
        objectName: "notice"
        x: (app.width - width) / 2
        y: map.height - 100 - height
        timeout: 4000
        padding: 12
        width: Math.min(implicitWidth, app.width - 24)
        contentItem: Note { text: notice.text; color: "white" }
        background: Rectangle { color: "#e0323232"; radius: 6 }
    }
}
