import QtQuick 2.15
import QtQuick.Controls 2.15
import Kartix.Velmora.Runtime 1.0

MapTestCase {
    id: test
    name: "MapInput"

    // Shows the middle of the world: [-64, -64, 64, 64], two pixels for each unit of that.
    Component {
        id: plainMap

        Map {
            property alias field: field

            width: 256
            height: 256
            focus: true
            animationMode: Enums.AnimationModeNoAnimation
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }

            KartixLocalTiledLayer { path: world }
            TextInput { id: field }
        }
    }

    Component {
        id: listeningMap

        Map {
            property var heard: []
            property bool claims: false
            property var lastPoint

            function hear(name, event, details) {
                heard.push([name].concat(details).join(" "))
                lastPoint = event.mapPoint
                event.accepted = claims
            }

            width: 256
            height: 256
            focus: true
            animationMode: Enums.AnimationModeNoAnimation

            onMousePressed: hear("press", mouse, [mouse.x, mouse.y, mouse.button, mouse.modifiers])
            onMousePositionChanged: hear("move", mouse, [mouse.x, mouse.y, mouse.buttons])
            onMouseReleased: hear("release", mouse, [mouse.x, mouse.y])
            onMouseClicked: hear("click", mouse, [mouse.x, mouse.y])
            onMouseDoubleClicked: hear("double", mouse, [mouse.x, mouse.y])
            onMousePressAndHold: hear("hold", mouse, [mouse.x, mouse.y])
            onMouseWheel: hear("wheel", wheel, [wheel.x, wheel.y, wheel.angleDelta.y])
            onKeyPressed: hear("key", key, [key.key, key.text])
            onKeyReleased: hear("keyUp", key, [key.key])

            KartixLocalTiledLayer { path: world }
        }
    }

    Component { id: flickables; Flickable { width: 256; height: 256; contentWidth: 512; contentHeight: 512 } }

    Component {
        id: handledMap

        Map {
            property int takeovers: 0

            width: 256
            height: 256
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }
            KartixLocalTiledLayer { path: world }
            DragHandler { target: null; onActiveChanged: takeovers += active }
            PinchHandler { target: null; onActiveChanged: takeovers += active }
        }
    }

    Component {
        id: mapWithHandledItem

        Map {
            property int takeovers: 0

            width: 256
            height: 256
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }
            KartixLocalTiledLayer { path: world }
            Rectangle {
                width: 256
                height: 256
                opacity: 0.5
                DragHandler { target: null; onActiveChanged: takeovers += active }
                PinchHandler { target: null; onActiveChanged: takeovers += active }
            }
        }
    }

    Component {
        id: tappedMap

        Map {
            property var seen: []
            property int clicks: 0

            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation
            onMouseClicked: ++clicks
            KartixLocalTiledLayer { path: world }
            TapHandler { onTapped: seen.push("tap") }
            PointHandler { onActiveChanged: if (active) seen.push("point") }
            WheelHandler { onWheel: seen.push("wheel") }
            WheelHandler { acceptedModifiers: Qt.ControlModifier; property: "mapRotation" }
        }
    }

    Component {
        id: hoveringItems

        Row {
            Rectangle { width: 40; height: 40; HoverHandler {} }
            MouseArea { width: 40; height: 40; hoverEnabled: true }
            Button { width: 40; height: 40; hoverEnabled: true }
        }
    }

    Component {
        id: hoveredMaps

        Column {
            property alias around: around.hovered
            property alias within: within.hovered

            Item {
                width: 200
                height: 40
                HoverHandler { id: around }
                Map { anchors.fill: parent; Loader { x: 40; sourceComponent: hoveringItems } }
            }
            Map {
                width: 200
                height: 40
                HoverHandler { id: within }
                Loader { x: 40; sourceComponent: hoveringItems }
            }
        }
    }

    // An item in the map, of 40 pixels about the point where `drag` begins.
    Component {
        id: markedMap

        Map {
            property Component marker
            property var seen: []

            width: 256
            height: 256
            animationMode: Enums.AnimationModeNoAnimation
            extent: Envelope { xMin: -edge / 2; yMin: -edge / 2; xMax: edge / 2; yMax: edge / 2 }
            KartixLocalTiledLayer { path: world }
            Loader { x: 44; y: 44; width: 40; height: 40; sourceComponent: marker }
        }
    }

    Component { id: tapMarkers; Rectangle { TapHandler { onTapped: parent.parent.parent.seen.push("click") } } }
    Component {
        id: boundTapMarkers
        Rectangle {
            TapHandler {
                gesturePolicy: TapHandler.WithinBounds
                onTapped: parent.parent.parent.seen.push("click")
            }
        }
    }
    Component { id: areaMarkers; MouseArea { onClicked: parent.parent.seen.push("click") } }
    Component { id: buttonMarkers; ToolButton { onClicked: parent.parent.seen.push("click") } }
    Component {
        id: coveringAreas
        Item { MouseArea { x: -44; y: -44; width: 256; height: 256; onClicked: parent.parent.parent.seen.push("click") } }
    }
    Component {
        id: keepingAreas
        MouseArea { preventStealing: true; onPositionChanged: parent.parent.seen.push("drag") }
    }
    Component {
        id: draggedAreas
        MouseArea { drag.target: parent; onPositionChanged: parent.parent.seen.push("drag") }
    }
    Component {
        id: draggedMarkers
        Rectangle {
            TapHandler {}
            DragHandler { onActiveChanged: parent.parent.parent.seen.push("drag") }
        }
    }
    Component {
        id: labelledMarkers
        Item {
            Rectangle { width: 40; height: 40; DragHandler { onActiveChanged: parent.parent.parent.parent.seen.push("drag") } }
            Text { width: 40; height: 40; text: "12" }
        }
    }
    Component {
        id: lists
        ListView { model: 9; delegate: Item { width: 40; height: 40 } onContentYChanged: parent.parent.seen.push("drag") }
    }
    Component {
        id: tumblers
        Tumbler { width: 40; height: 40; model: 30; onMovingChanged: parent.parent.seen.push("drag") }
    }
    Component { id: sliderMarkers; Slider { handle: Item {} onMoved: parent.parent.seen.push("drag") } }

    Component { id: mouseAreas; MouseArea { width: 256; height: 256 } }

    function drag(map, dx, dy) {
        mousePress(map, 64, 64)
        mouseMove(map, 64 + dx / 2, 64 + dy / 2, -1, Qt.LeftButton)
        mouseMove(map, 64 + dx, 64 + dy, -1, Qt.LeftButton)
        mouseRelease(map, 64 + dx, 64 + dy)
    }

    // `path(t)` gives the fingers' positions for t from 0 to 1. They rest before they are lifted.
    function gesture(map, path) {
        grabImage(map) // Qt gathers a finger's moves until the next frame, and the first one takes long
        const touch = touchEvent(map)
        const all = (action, t) => {
            path(t).forEach((at, finger) => touch[action](finger, map, at[0], at[1]))
            touch.commit()
            wait(20)
        }
        all("press", 0)
        for (let step = 1; step <= 16; ++step)
            all("move", step / 16)
        wait(300)
        all("release", 1)
    }

    function test_gestures_data() {
        return [
            {tag: "drag", act: map => drag(map, 128, 128), bounds: [-128, 0, 0, 128], colors: "#ff0000"},
            {tag: "wheel", act: map => mouseWheel(map, 192, 192, 0, 120), bounds: [-16, -48, 48, 16]},
            {tag: "wheel reversed", bounds: [-128, -128, 128, 128], act: map => {
                map.wheelZoomDirection = Enums.MouseWheelZoomDirectionForwardZoomOut
                mouseWheel(map, 128, 128, 0, 120)
            }},
            {tag: "double click", act: map => mouseDoubleClickSequence(map, 64, 192),
             bounds: [-48, -48, 16, 16]},
            {tag: "arrows", bounds: [0, 0, 128, 128], colors: "#00ff00",
             act: () => [Qt.Key_Right, Qt.Key_Right, Qt.Key_Up, Qt.Key_Up].forEach(k => keyClick(k))},
            {tag: "plus", act: () => keyClick(Qt.Key_Plus), bounds: [-32, -32, 32, 32]},
            {tag: "keyboard off", bounds: [-64, -64, 64, 64], act: map => {
                map.keyboardEnabled = false
                keyClick(Qt.Key_Plus)
            }},
            {tag: "focus in a child and back", bounds: [-32, -32, 32, 32], act: map => {
                map.field.forceActiveFocus()
                keyClick(Qt.Key_Up)
                map.forceActiveFocus()
                keyClick(Qt.Key_Plus)
            }},
        ]
    }

    function test_gestures(row) {
        const map = readyMap(plainMap)
        shows(map, quarters)
        row.act(map)
        hasExtent(map, row.bounds)
        if (row.colors)
            shows(map, row.colors)
    }

    function test_fingerPans() {
        const map = readyMap(plainMap)
        const start = map.mapScale
        gesture(map, t => [[200 - 128 * t, 200 - 128 * t]])
        shows(map, "#ffff00")
        compare(map.mapScale, start)
        // The first pixels only tell a pan from a tap.
        fuzzyCompare(map.extent.centerX / edge, 0.5, 0.1)
    }

    function test_tilesArriveWhileTheMapIsHeld() {
        const map = readyMap(plainMap)
        map.zoomToResolution(edge / 1024, {x: -edge / 2, y: edge / 2})
        wait(50)
        tryCompare(map, "progress", 1)
        mousePress(map, 250, 128)
        for (let x = 245; x >= 5; x -= 5) {
            mouseMove(map, x, 128, -1, Qt.LeftButton)
            if (x % 60 === 5)
                wait(20)
        }
        wait(50)
        tryCompare(map, "progress", 1)
        mouseRelease(map, 5, 128)
    }

    function test_aPageThatFlicksLeavesDragsToTheMap() {
        const map = readyMap(plainMap)
        const page = createTemporaryObject(flickables, this)
        map.parent = page.contentItem
        drag(map, 128, 128)
        hasExtent(map, [-128, 0, 0, 128])
        gesture(map, t => [[200 - 128 * t, 200 - 128 * t]])
        fuzzyCompare(map.extent.centerX / edge, 0, 0.2)
        compare([page.contentX, page.contentY], [0, 0])
    }

    function test_handlersInAMapTakeOver_data() {
        return [{tag: "its own", map: handledMap}, {tag: "an item's", map: mapWithHandledItem},
                {tag: "its own, on a page that flicks", map: handledMap, isInPage: true}]
    }

    function test_handlersInAMapTakeOver(row) {
        const map = readyMap(row.map)
        const page = row.isInPage ? createTemporaryObject(flickables, this) : null
        map.parent = page ? page.contentItem
                          : createTemporaryObject(mouseAreas, this) // it sees the map's drags, but takes none
        const acts = [() => drag(map, 128, 128), () => gesture(map, t => [[64 + 128 * t, 64]]),
                      () => gesture(map, t => [[88 - 40 * t, 128], [168 + 40 * t, 128]])]
        acts.forEach((act, i) => {
            act()
            compare(map.takeovers, i + 1)
            hasExtent(map, [-64, -64, 64, 64])
            verify(!page || page.contentX === 0)
        })
    }

    function test_dragsThatBeginOnAnItemPanTheMap_data() {
        return [
            {tag: "TapHandler", marker: tapMarkers},
            {tag: "TapHandler within bounds", marker: boundTapMarkers},
            {tag: "MouseArea", marker: areaMarkers},
            {tag: "button", marker: buttonMarkers},
            {tag: "MouseArea over the map", marker: coveringAreas, covers: true},
        ]
    }

    function test_dragsThatBeginOnAnItemPanTheMap(row) {
        const map = readyMap(markedMap, {marker: row.marker})
        const pressed = spyOn(map, "mousePressed")
        mouseClick(map, 64, 64)
        compare(map.seen, ["click"])
        compare(pressed.count, 0)
        drag(map, 128, 128)
        hasExtent(map, [-128, 0, 0, 128])
        compare([map.seen.length, pressed.count], [1, 1])

        gesture(map, t => [[64 + 128 * t, 64]])
        verify(map.extent.centerX < -edge * 0.8)
        const finger = touchEvent(map)
        finger.press(0, map, 64, 64).commit()
        finger.release(0, map, 64, 64).commit()
        compare(map.seen, ["click", "click"])

        const scale = map.mapScale
        gesture(map, t => [[80 - 60 * t, 80], [144 + 60 * t, 80]])
        verify(map.mapScale < scale * 0.6)
        if (row.covers) {
            const before = map.mapScale
            mouseDoubleClickSequence(map, 200, 200)
            tryVerify(() => map.mapScale < before * 0.6)
        }
    }

    // As one in a glove does.
    function test_aFingerThatSlidesOnAButtonPressesIt() {
        const map = readyMap(markedMap, {marker: buttonMarkers})
        gesture(map, t => [[50 + 28 * t, 64]])
        compare(map.seen, ["click"])
        mousePress(map, 50, 64)
        for (let x = 54; x <= 78; x += 4)
            mouseMove(map, x, 64, 20, Qt.LeftButton)
        mouseRelease(map, 78, 64)
        compare(map.seen, ["click", "click"])
        hasExtent(map, [-64, -64, 64, 64])
    }

    function test_itemsKeepTheDragsThatTheyUse_data() {
        return [
            {tag: "preventStealing", marker: keepingAreas},
            {tag: "drag.target", marker: draggedAreas},
            {tag: "DragHandler", marker: draggedMarkers},
            {tag: "DragHandler below a label", marker: labelledMarkers},
            {tag: "Slider", marker: sliderMarkers},
            {tag: "Tumbler", marker: tumblers, isPage: true},
            {tag: "list", marker: lists, isPage: true}, // Qt gives what leads both ways to the outer one
        ]
    }

    function test_itemsKeepTheDragsThatTheyUse(row) {
        for (const act of [map => mouseDrag(map, 64, 64, -60, -50),
                           map => gesture(map, t => [[64 - 60 * t, 64 - 50 * t]])]) {
            for (const isInPage of row.isPage ? [false] : [false, true]) {
                const map = readyMap(markedMap, {marker: row.marker})
                const page = isInPage ? createTemporaryObject(flickables, this) : null
                if (page)
                    map.parent = page.contentItem
                act(map)
                verify(map.seen.includes("drag"))
                hasExtent(map, [-64, -64, 64, 64])
                verify(!page || page.contentX === 0)
            }
        }
    }

    function test_aListLeavesTheMapWhatLeadsAcrossIt_data() {
        return [{tag: "list", marker: lists}, {tag: "Tumbler", marker: tumblers}]
    }

    function test_aListLeavesTheMapWhatLeadsAcrossIt(row) {
        const map = readyMap(markedMap, {marker: row.marker})
        drag(map, 128, 0)
        hasExtent(map, [-128, -64, 0, 64])
        gesture(map, t => [[64 + 128 * t, 64]])
        verify(map.extent.centerX < -edge * 0.8)
        compare(map.seen, [])
    }

    // The first finger is the TapHandler's until then.
    function test_twoFingersPinchBelowATapHandler() {
        const map = readyMap(plainMap)
        createTemporaryObject(tapMarkers, test, {width: 256, height: 256, opacity: 0.5})
        const scale = map.mapScale, touch = touchEvent(test)
        touch.press(0, test, 88, 128).commit()
        touch.stationary(0).press(1, test, 168, 128).commit()
        for (let step = 1; step <= 8; ++step) {
            touch.move(0, test, 88 - 5 * step, 128).move(1, test, 168 + 5 * step, 128).commit()
            wait(20)
        }
        touch.release(0, test, 48, 128).release(1, test, 208, 128).commit()
        verify(map.mapScale < scale * 0.7)
    }

    function test_aFingerDragsAnItemWhileAnotherPansTheMap() {
        const map = readyMap(markedMap, {marker: draggedMarkers})
        gesture(map, t => [[64 - 40 * t, 64], [200, 128 + 100 * t]])
        compare(map.seen.length, 2) // it begins and ends
        fuzzyCompare(map.extent.centerX / edge, 0, 0.05)
        verify(map.extent.centerY > edge / 8)
    }

    function test_aFingerIsNoHoveringMouse() {
        const map = readyMap(listeningMap)
        const touch = touchEvent(map)
        touch.press(0, map, 20, 50).commit()
        for (let x = 30; x <= 60; x += 10) {
            touch.move(0, map, x, 50).commit()
            map.opacity = x / 100 // for another frame
            wait(50)
        }
        touch.release(0, map, 60, 50).commit()
        wait(50)
        compare(map.heard.filter(line => line.startsWith("move")), [30, 40, 50, 60].map(x => `move ${x} 50 1`))
    }

    function test_theMouseStaysOverAMapWhileOverItemsInIt() {
        const maps = createTemporaryObject(hoveredMaps, test)
        for (const y of [20, 60]) {
            for (let x = 20; x < 200; x += 40) {
                mouseMove(maps, x, y)
                compare([maps.around, maps.within], [y === 20, y === 60], x)
            }
        }
    }

    function test_handlersInAMapSeeWhatTheMapActsOn() {
        const map = readyMap(tappedMap)
        for (let round = 0; round < 2; ++round) {
            map.seen = []
            mouseClick(map, 64, 64)
            tryCompare(map, "clicks", 2 * round + 1)
            mouseWheel(map, 64, 64, 0, 120)
            compare(map.seen, ["point", "tap", "wheel"])
            drag(map, 128, 128)
            verify(map.extent.centerX < -edge / 8)
            const before = map.extent.centerX
            map.seen = []
            gesture(map, t => [[200 - 128 * t, 128]])
            verify(map.extent.centerX > before + edge / 16)
            compare(map.seen, ["point"])
            const clicks = map.clicks
            const finger = touchEvent(map)
            finger.press(0, map, 64, 64).commit()
            finger.release(0, map, 64, 64).commit()
            tryCompare(map, "clicks", clicks + 1)
            compare(map.seen, ["point", "point", "tap"])
            mouseWheel(map, 64, 64, 0, 120, Qt.NoButton, Qt.ControlModifier)
            tryCompare(map, "mapRotation", 15)

            const layer = map.layerByIndex(0)
            map.reset() // which gives it another view
            map.animationMode = Enums.AnimationModeNoAnimation
            map.addLayer(layer)
            tryCompare(map, "status", Enums.MapStatusReady)
        }
    }

    function test_pinchAndTwist() {
        const map = readyMap(plainMap, {rotationByPinchingEnabled: true})
        const start = map.mapScale
        gesture(map, t => [[88 - 40 * t, 128], [168 + 40 * t, 128]])
        fuzzyCompare(map.mapScale / start, 0.5, 0.1)

        const around = angle => [128 + 80 * Math.cos(angle), 128 + 80 * Math.sin(angle)]
        gesture(map, t => [around(t * Math.PI / 2), around(t * Math.PI / 2 + Math.PI)])
        shows(map, [quarters[2], quarters[0], quarters[3], quarters[1]])
    }

    function test_handlersHearEvents() {
        const map = readyMap(listeningMap)
        const hears = (act, expected) => {
            map.heard = []
            act()
            eventually(() => map.heard.filter(line => expected[0].startsWith("move") ||
                                                      !line.startsWith("move")), expected)
        }
        mouseMove(map, 1, 1)
        hears(() => mouseMove(map, 192, 64), ["move 192 64 0"])
        gc()
        fuzzyCompare(map.lastPoint.x, edge / 2, 1)
        fuzzyCompare(map.lastPoint.y, edge / 2, 1)

        hears(() => mouseClick(map, 10, 20, Qt.RightButton, Qt.ShiftModifier),
              [`press 10 20 ${Qt.RightButton} ${Qt.ShiftModifier}`, "release 10 20", "click 10 20"])
        hears(() => mousePress(map, 30, 40), ["press 30 40 1 0", "hold 30 40"])
        mouseRelease(map, 30, 40)
        hears(() => mouseWheel(map, 50, 60, 0, -120), ["wheel 50 60 -120"])
        hears(() => keyClick("a"), [`key ${Qt.Key_A} a`, `keyUp ${Qt.Key_A}`])

        const clicks = spyOn(map, "mouseClicked")
        mouseClick(map, 10, 20)
        tryCompare(clicks, "count", 1)
        gc()
        compare([clicks.signalArguments[0][0].x, clicks.signalArguments[0][0].y], [10, 20])
    }

    function test_aPressThatHidesTheMapIsOver_data() {
        return [{tag: "visible"}, {tag: "enabled"}]
    }

    function test_aPressThatHidesTheMapIsOver(row) {
        const frame = createTemporaryObject(surroundings, this, {width: 256, height: 256})
        const map = readyMap(listeningMap, {parent: frame})
        const heard = () => map.heard.map(line => line.split(" ")[0]).filter(name => name !== "move")
        map.mousePressed.connect(() => frame[row.tag] = false)
        mousePress(test, 30, 40)
        wait(1000)
        mouseRelease(test, 30, 40)
        compare(heard(), ["press", "release"])
        frame[row.tag] = true
        touchEvent(map).press(1, map, 30, 40).commit()
        wait(1000)
        touchEvent(map).release(1, map, 30, 40).commit()
        compare(heard(), ["press", "release", "press", "release"])
    }

    function test_acceptedEventsLeaveTheMapAlone() {
        const map = readyMap(listeningMap, {claims: true})
        drag(map, 100, 100)
        mouseWheel(map, 50, 60, 0, 120)
        mouseDoubleClickSequence(map, 50, 60)
        keyClick(Qt.Key_Plus)
        verify(map.heard.includes("double 50 60"))
        wait(50)
        hasExtent(map, [-128, -128, 128, 128])
    }

    Component {
        id: surroundings

        Item {
            property var leftOver: []

            Keys.onPressed: leftOver.push(event.key)
        }
    }

    Component { id: sender; Item { focus: true } }

    function test_heedsForwardedKeys() {
        const map = readyMap(plainMap)
        const search = createTemporaryObject(sender, this)
        search.Keys.forwardTo = [map]
        search.forceActiveFocus()
        keyClick(Qt.Key_Plus)
        hasExtent(map, [-32, -32, 32, 32])
    }

    function test_onlyUnusedKeysGoOnToWhatIsAroundTheMap() {
        const around = createTemporaryObject(surroundings, this)
        const map = readyMap(plainMap, {parent: around})
        const keys = [Qt.Key_Left, Qt.Key_Up, Qt.Key_Plus, Qt.Key_Minus, Qt.Key_Return]
        keys.forEach(key => keyClick(key))
        compare(around.leftOver, [Qt.Key_Return])
        map.keyboardEnabled = false
        keys.forEach(key => keyClick(key))
        compare(around.leftOver.length, 1 + keys.length)
    }

    function test_keyHandlersSwitchTheKeyboard() {
        const map = readyMap(plainMap, {keyboardEnabled: false})
        const handler = () => {}
        map.keyPressed.connect(handler)
        map.keyReleased.connect(handler)
        map.keyPressed.disconnect(handler)
        verify(map.keyboardEnabled)
        map.keyReleased.disconnect(handler)
        verify(!map.keyboardEnabled)
    }

    function test_resetFromAHandler() {
        const map = readyMap(listeningMap)
        const layer = map.layerByIndex(0)
        const reset = () => map.reset()
        map.mousePressed.connect(reset)
        mouseClick(map, 5, 5)
        map.mousePressed.disconnect(reset)
        compare([map.status, map.layerCount, layer.map], [Enums.MapStatusUninitialized, 0, null])

        verify(map.addLayer(layer))
        shows(map, quarters)
        verify(map.spatialReference.isAnyWebMercator)
        map.heard = []
        mouseMove(map, 70, 80)
        keyClick(Qt.Key_Plus)
        verify(map.heard.includes("move 70 80 0"), map.heard)
        hasExtent(map, [-64, -64, 64, 64])
    }
}
