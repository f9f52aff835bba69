import QtQuick 2.15
import QtQuick.Window 2.15
import QtPositioning 5.15
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors

// The town's tables as layers, with a route below the markers, and with one's own position and a pin above all.
Map {
    id: map

    // An NMEA log stands in for a receiver. Without it, the source asks the device.
    property alias walk: walker.nmeaSource
    // Whether it is known where one was at the last fix, however long ago that is, and whether one is still there: a
    // receiver that has lost the satellites says nothing.
    readonly property bool hasPosition: walker.active && walker.position.latitudeValid && !!positionDisplay.mapPoint
    readonly property bool isLocated: hasPosition && fix.running
    property var timeText // writes milliseconds since 1970
    // In degrees from the north, while one drives. Slower, receivers guess it, so that it is NaN.
    property real course: NaN
    // Empty while the position is up to date.
    readonly property string positionDoubt: isLocated || !hasPosition ? ""
        : qsTr("Your position was last known at %1.").arg(timeText(Number(fix.time)))
    // How much of its left side a sheet covers, or could, and of its right side the buttons.
    property real coveredWidth: 0
    property real buttonsWidth: 0
    // How much of its left side the open sheet covers. The map reaches as far beyond the window, so that its middle,
    // where it follows the position, zooms and turns, is that of what one sees.
    property real sheetWidth: 0
    property real overhang: 0
    readonly property real seenWidth: parent.width - x
    // How much of its lower side a button covers that stands beside the others.
    property real coveredHeight: 0
    // What the sheet, the search bar and the buttons leave free, with room for a pin at its upper edge.
    readonly property rect free: Qt.rect(coveredWidth + 24, 104, seenWidth - coveredWidth - buttonsWidth - 48, height - 144 - coveredHeight)
    property Point pin
    property bool isPlacing: false // whether somebody is placing the pin
    // What a sheet is about, and whether the map stays with it and follows the position only afterwards.
    property Point subject
    property bool isStill: false
    property int laterMode: Enums.AutoPanModeOff
    // How the map followed the position before it was sent to a place. It goes on with that when nothing is shown there any
    // more, or when one drives off on the way there.
    property int pausedMode: Enums.AutoPanModeOff
    property alias isRouteShown: routeLayer.visible
    // Whether the view keeps to the route when the map's height changes.
    property bool fitsRoute: false
    property GeodatabaseFeatureTable observations
    // How close it goes to a place: the units of the map to a pixel.
    readonly property real closest: 1
    readonly property real scaleOfDriving: 6000
    readonly property Envelope home: Envelope {
        xMin: 1475200; yMin: 7085700; xMax: 1477200; yMax: 7087700
        spatialReference: SpatialReference { wkid: 102100 }
    }

    // The layers that answer a tap, the topmost first.
    property var tappable: []
    property FeatureLayer teamLayer
    property Envelope routeBox

    // The position is up to date.
    signal located()

    // The layers' ids count up in drawing order.
    function showTown(geodatabase) {
        const tables = Array.from(geodatabase.geodatabaseFeatureTables)
            .sort((a, b) => a.featureServiceLayerId - b.featureServiceLayerId)
        const nameless = ["Buildings", "Paths", "Railways"]
        const layers = tables.map(table => featureLayers.createObject(
            map, { featureTable: table, enableLabels: !nameless.includes(table.tableName) }))
        layers.forEach(layer => addLayer(layer))
        insertLayer(routeLayer, layers.findIndex(layer => layer.geometryType === Enums.GeometryTypePoint))
        tappable = ["Observations", "Places", "Buildings"].map(
            name => layers.find(layer => layer.featureTable.tableName === name))
        observations = geodatabase.geodatabaseFeatureTable("Observations")
        extent = home
    }

    function showTeam(table) {
        heap = []
        if (teamLayer) {
            removeLayer(teamLayer)
            teamLayer.destroy()
        }
        teamLayer = table ? featureLayers.createObject(map, { featureTable: table }) : null
        if (teamLayer)
            addLayer(teamLayer)
    }

    // While the map follows the position, it goes on with that if the route has only been found anew, or if one drives.
    function showRoute(route, isAnew) {
        routeLayer.removeAllGraphics()
        for (const symbol of [routeCasing, routeLine])
            routeLayer.addGraphic({ geometry: route.route.geometry, symbol })
        routeBox = route.route.geometry.queryEnvelope()
        const follows = positionDisplay.mode !== Enums.AutoPanModeOff || pausedMode !== Enums.AutoPanModeOff
        if (follows && (isAnew || !isNaN(course)))
            goOn()
        else
            fit(routeBox)
    }

    function goOn() {
        if (pausedMode !== Enums.AutoPanModeOff)
            positionDisplay.mode = pausedMode
    }

    // On a phone a sheet takes half of the room.
    function keepInView() {
        if (status !== Enums.MapStatusReady || positionDisplay.mode !== Enums.AutoPanModeOff)
            return
        const goal = way.running ? way.envelope || subject && subject.queryEnvelope() : null
        if (goal) {
            fit(goal, way.finest)
        } else if (fitsRoute && routeBox) {
            fit(routeBox)
        } else if (subject && !isInView()) {
            const { x, y } = toScreenPoint(subject)
            panTo(toMapPoint(width / 2 + x - free.x - free.width / 2, height / 2 + y - free.y - free.height / 2))
        }
        settling.restart()
    }

    function isInView() {
        const { x, y } = toScreenPoint(subject)
        return x >= free.left && x <= free.right && y >= free.top && y <= free.bottom
    }

    function visit(place) {
        if (place)
            fit(place.queryEnvelope())
    }

    // Shows the envelope in the free part.
    function fit(envelope, finest = closest) {
        const unitsPerPixel = Math.max(finest, envelope.width / free.width, envelope.height / free.height)
        const lastMode = positionDisplay.mode || pausedMode
        positionDisplay.mode = Enums.AutoPanModeOff
        pausedMode = lastMode
        const centre = envelope.center
        centre.x += (width / 2 - free.x - free.width / 2) * unitsPerPixel
        centre.y -= (height / 2 - free.y - free.height / 2) * unitsPerPixel
        mapRotation = 0
        zoomToResolution(unitsPerPixel, centre)
        touchedFrom = null
        way.begin(envelope, finest)
    }

    function middle() {
        return toMapPoint((coveredWidth + seenWidth) / 2, height / 2)
    }

    // Whether somebody has moved the map to another town than the one where he still is.
    function isMovedFrom(here) {
        const isFar = place => place.geodesicDistance(here).distance > 3000
        return !!touchedFrom && !isFar(touchedFrom) && isFar(middle()) && !extent.isIntersecting(here.queryEnvelope())
    }

    // Where one stands, and since when that is known; or else the middle of the free part. And why that may be
    // the wrong place.
    function currentPlace() {
        fix.check()
        const here = hasPosition ? positionDisplay.mapPoint.project(spatialReference) : null // a copy, as that point moves on
        return here && isNear(here) ? { place: here, time: Number(fix.time), doubt: positionDoubt }
            : { place: middle(), time: 0,
                doubt: here ? qsTr("Your position is not on this map, so the pin is in the middle.")
                            : qsTr("Your position is not known, so the pin is in the middle of the map.") }
    }

    // Once a receiver tells no course any more, Qt repeats the last one. So what is repeated counts only while one moves
    // that way.
    function courseOf({ speed, direction, coordinate }) {
        const here = QtPositioning.coordinate(coordinate.latitude, coordinate.longitude) // a copy, as the source's moves on
        const { from, told } = lastFix
        lastFix = { from: here, told: direction }
        const turn = direction === told ? Math.abs((from.azimuthTo(here) - direction + 540) % 360 - 180) : 0
        return speed > 2 && turn < 45 ? direction : NaN
    }

    property var lastFix: ({})

    // Whether the place lies on the map, or a little beyond its edge.
    function isNear(place) {
        return fullExtent.inflate(2000, 2000).isIntersecting(place.queryEnvelope())
    }

    function layerOf(table) {
        return [teamLayer].concat(tappable).find(layer => layer && layer.featureTable === table)
    }

    // The observation nearest to the middle of what no sheet covers, for those who have no pointer.
    function observationInView(shown) {
        return featureAt((coveredWidth + seenWidth) / 2, height / 2, shown, (seenWidth - coveredWidth) / 2, [layerOf(observations)])
    }

    // The layer and the id of the feature nearest to a pixel, or null. Areas lie below all points. Of several that a
    // finger cannot tell apart, it is the one that follows the one that is `shown`. The result also has its `number`
    // among them, and their `count`.
    function featureAt(x, y, shown = null, reach = 10, layers = tappable) {
        const hits = hitsAt(x, y, reach, layers)
        if (hits.length === 0)
            return null
        const nearest = hits.reduce((best, hit) => hit.distance < best.distance ? hit : best)
        const isIn = (all, layer, id) => all.some(hit => hit.layer === layer && hit.id === id)
        // A finger comes down elsewhere each time, and still means the same ones.
        const isSameTurn = shown && heapResolution === resolution && isIn(heap, nearest.layer, nearest.id) &&
                           isIn(heap, shown.featureLayer, shown.feature.uniqueId) &&
                           heap.every(({ layer, id }) => layer.featureTable.checkFeatureExists(id))
        if (!isSameTurn) {
            heap = heapAround(nearest, hits, layers)
            heapResolution = resolution
        }
        const last = heap.findIndex(({ layer, id }) => shown && layer === shown.featureLayer && id === shown.feature.uniqueId)
        const index = last >= 0 ? (last + 1) % heap.length
                                : heap.findIndex(({ layer, id }) => layer === nearest.layer && id === nearest.id)
        return Object.assign({ number: index + 1, count: heap.length }, heap[index])
    }

    // What lay together at the last tap, and the map's resolution then.
    property var heap: []
    property real heapResolution: 0

    // In an order that stays: that of the layers, and in each that of the ids.
    function hitsAt(x, y, reach, layers) {
        const place = toMapPoint(x, y)
        return [teamLayer].concat(layers).filter(layer => !!layer).reduce((all, layer) => {
            const isArea = layer.geometryType === Enums.GeometryTypePolygon
            const distance = id => isArea ? Infinity : layer.featureTable.feature(id).geometry.distance(place)
            const ids = Array.from(layer.findFeatures(x, y, isArea ? 1 : reach, 0)).sort((a, b) => a - b)
            return all.concat(ids.map(id => ({ layer, id, distance: distance(id) })))
        }, [])
    }

    function heapAround(nearest, hits, layers) {
        if (nearest.distance === Infinity)
            return hits
        const { x, y } = toScreenPoint(nearest.layer.featureTable.feature(nearest.id).geometry)
        const all = hitsAt(x, y, 10, layers).filter(hit => hit.distance <= 10 * resolution)
        return all.length > 0 ? all : [nearest] // as nothing is found beyond the map's edge
    }

    // What one sees stays where it is, unless the map follows the position.
    onSheetWidthChanged: {
        const stays = status === Enums.MapStatusReady && positionDisplay.mode === Enums.AutoPanModeOff
        const middle = stays ? toMapPoint((seenWidth + sheetWidth) / 2, height / 2) : null
        overhang = sheetWidth
        if (stays) {
            panAnimationEnabled = false
            panTo(middle)
            panAnimationEnabled = true
        }
    }
    onStatusChanged: Qt.callLater(keepInView) // a form may be open from the last time
    focus: true
    activeFocusOnTab: true
    vorlLogoVisible: false
    rotationByPinchingEnabled: true
    panToleranceEnabled: true
    maxMapScale: 500
    magnifierOnPressAndHoldEnabled: true
    positionDisplay.zoomScale: 0
    // While the map follows it, one's own marker stays beside what lies over the map.
    positionDisplay.wanderExtentFactor: Math.min(0.5, 1 - 2 * (overhang + buttonsWidth + 20) / width)
    positionDisplay.onModeChanged: {
        const follows = positionDisplay.mode !== Enums.AutoPanModeOff
        if (follows && !isFollowing)
            positionDisplay.zoomScale = isRouteShown ? scaleOfDriving : 0
        isFollowing = follows
        pausedMode = Enums.AutoPanModeOff
    }
    onSubjectChanged: Qt.callLater(() => { if (!subject) goOn() }) // as another sheet may come
    onLocated: {
        const wasDriving = !isNaN(course)
        course = courseOf(walker.position)
        if (!wasDriving && !isNaN(course) && fitsRoute)
            goOn()
    }
    positionDisplay.showPing: false // it would keep the screen busy
    // Rings, which leave in sight what one observes where one is.
    positionDisplay.defaultSymbol: PictureMarkerSymbol { image: "icons/me.svg" }
    positionDisplay.courseSymbol: PictureMarkerSymbol { image: "icons/going.svg" } // with a tip that points ahead
    positionDisplay.positionSource: PositionSource {
        id: walker
        active: map.status === Enums.MapStatusReady
    }
    positionDisplay.onGeoPointChanged: { // unlike the source, it leaves out 0°, 0°, which some receivers say without satellites
        positionDisplay.zoomScale = 0 // whoever zooms out from here on wants that
        fix.time = new Date()
        fix.restart()
        Qt.callLater(located) // once the source has told the rest
    }
    Timer { // runs while the position is up to date
        id: fix
        objectName: "fix"

        property date time

        function check() { // by the clock, as a timer sleeps with the device
            if (Math.abs(Date.now() - time) > 10000)
                stop()
        }

        interval: 1000
        repeat: true
        onTriggered: check()
    }
    Timer { // runs while the map glides to an envelope, or else to the subject
        id: way

        property Envelope envelope
        property real finest

        function begin(goal, unitsPerPixel) {
            envelope = goal
            finest = unitsPerPixel
            if (map.animationMode !== Enums.AnimationModeNoAnimation)
                restart()
        }

        interval: 1000 * map.animationDuration
    }

    // When the map begins to follow the position along a route, it comes so close that one sees the next turn.
    property bool isFollowing: false

    // Goes on in a mode at the scale that the map has.
    function resume(mode) {
        positionDisplay.mode = mode
        positionDisplay.zoomScale = 0
    }

    // A receiver takes as much of the battery as a screen, so it rests while nobody sees the map.
    readonly property bool isSeen: ![Window.Hidden, Window.Minimized].includes(Window.visibility)
    property int restingMode: -1 // that of the position display, while its receiver rests
    onIsSeenChanged: {
        if (!isSeen && walker.active) {
            restingMode = positionDisplay.mode
            walker.active = false
            fix.stop() // as the device may sleep, and its timers too
        } else if (isSeen && restingMode >= 0) {
            walker.active = true
            resume(restingMode)
            restingMode = -1
        }
    }

    // When a sheet grows, what it is about stays in view, unless one has moved the map away from it.
    property bool wasInView: false
    onFreeChanged: if (wasInView || settling.running || fitsRoute) Qt.callLater(keepInView)
    Timer { id: settling; objectName: "settling"; interval: 1000 } // in which a sheet finds its height, and the map glides
    // Where one was when somebody last touched the map, unless it has gone to a place by itself since.
    property Point touchedFrom: null
    function touch() {
        settling.stop()
        touchedFrom = hasPosition ? positionDisplay.mapPoint.project(spatialReference) : null // a copy, as that point moves on
    }
    onMousePressed: touch()
    onMouseWheel: touch()
    onIsStillChanged: {
        const { mode } = positionDisplay
        if (isStill) {
            laterMode = mode || pausedMode
            if (mode && mapRotation !== 0) // the map turns to the north when it follows no more
                way.begin(null, resolution)
        }
        resume(isStill ? Enums.AutoPanModeOff : mode || laterMode)
    }

    // An item, as the map's labels lie above all layers. It moves with each frame.
    Image {
        id: pinImage

        function move() {
            const { x, y } = map.pin ? map.toScreenPoint(map.pin) : Qt.point(0, 0)
            pinImage.x = x - width / 2
            pinImage.y = y - height
        }

        visible: !!map.pin
        source: "icons/pin.svg"
    }
    onPinChanged: pinImage.move()
    // Whether one has come here by Tab, so that the arrows move the map.
    property bool isTabbedTo: false
    onActiveFocusChanged: isTabbedTo = false
    Rectangle {
        width: map.seenWidth
        height: parent.height
        visible: map.activeFocus && (map.isPlacing || map.isTabbedTo)
        color: "transparent"
        border { color: Colors.strong; width: 2 }
    }
    Connections {
        target: map.Window.window
        function onAfterAnimating() {
            pinImage.move()
            map.wasInView = !!map.subject && map.isInView()
        }
    }

    Component { id: featureLayers; FeatureLayer { enableLabels: true; selectionColor: "#ffb300" } }

    // As a property, it is not added to the map before the town is.
    readonly property GraphicsLayer routeLayer: GraphicsLayer { id: routeLayer }

    SimpleLineSymbol { id: routeCasing; color: "white"; width: 7 }
    SimpleLineSymbol { id: routeLine; color: Colors.accent; width: 4 }
}
