import QtQuick 2.15
import QtGraphicalEffects 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// A small second map that shows where a map looks, by shading all the rest. It is black until it has
// a `basemapPath` or a `baseLayer` to show.
Item {
    id: overview

    // Needs no binding if the overview is declared inside the map.
    property Map map: null
    // The path of a tile package, or of a folder with a tile cache, which the overview shows.
    property string basemapPath
    // The shadow around the overview, a RectangularGlow.
    property alias glow: glow
    // A GraphicsLayer for the app's own graphics.
    property alias markupLayer: markupLayer
    // The colour that shades what the map does not show. It counts from the next change of the view
    // on.
    property string fillColor: "#60000000"
    // Becomes true a second after the start. Nothing is shaded before.
    property bool initialized: false
    // A layer to put below the others, or in place of the tiles; it is read when the `map` comes. The
    // overview zooms out only as far as this layer is drawn.
    property var baseLayer
    // The overview's own NorthArrow.
    property alias northArrow: northArrow

    // Shows the whole of the tiles or of the base layer, north up.
    function zoomAll() {
        inner.mapRotation = Controls.directionOfNorth(inner.fullExtent, meter)
        inner.extent = inner.fullExtent
    }

    // Shades anew what the map does not show.
    function updateView() {
        if (!initialized || !map || map.status !== Enums.MapStatusReady || inner.status !== Enums.MapStatusReady)
            return
        shade.removeAllGraphics()
        const all = tiles.extent
        const projected = map.visibleExtent.project(inner.spatialReference)
        const view = projected && projected.normalizeCentralMeridianOfGeometry()
        if (!view || view.pathCount === 0)
            return
        // The edge of the world parts a view across it. Each part goes where the overview has it.
        const world = inner.spatialReference.pannableExtent.width
        const inFrame = ring => {
            const xs = ring.map(corner => corner[0])
            const offset = all.center.x - (Math.min(...xs) + Math.max(...xs)) / 2
            const turn = world > 0 ? Math.round(offset / world) * world : 0
            return ring.map(([x, y]) => [x + turn, y])
        }
        view.reverseAllPaths()
        const frame = [[all.xMin, all.yMax], [all.xMax, all.yMax], [all.xMax, all.yMin],
                       [all.xMin, all.yMin], [all.xMin, all.yMax]]
        fill.color = fillColor
        shade.addGraphic({ geometry: { rings: [frame, ...view.json.rings.map(inFrame)] }, symbol: fill.json })
    }

    width: 200
    height: width * 0.665

    Component.onCompleted: {
        Controls.adoptParentMap(overview)
        mapChanged.connect(inner.begin)
        inner.begin()
    }

    SimpleFillSymbol { id: fill }
    LinearUnit { id: meter }

    Timer {
        interval: 1000
        running: true
        onTriggered: {
            Velmora._assign(overview, "initialized", true)
            if (!overview.basemapPath && !overview.baseLayer)
                console.warn("OverviewMap: it has nothing to show without a basemapPath or a baseLayer.")
            overview.updateView()
        }
    }

    // While the mouse drags the map, its extent is not reported.
    Timer { id: drag; interval: 50; repeat: true; onTriggered: overview.updateView() }

    Connections {
        target: overview.map
        function onMousePressed() { drag.start() }
        function onMouseReleased() { drag.stop() }
        function onExtentChanged() {
            drag.stop()
            overview.updateView()
        }
    }

    RectangularGlow {
        id: glow
        anchors.fill: parent
        glowRadius: 10
        spread: 0.2
        color: "black"
        cornerRadius: 10
    }

    Map {
        id: inner

        // The other map may come late, from a Loader, and be ready already.
        function begin() {
            drag.stop()
            if (overview.map && overview.baseLayer && !containsLayer(overview.baseLayer))
                insertLayer(overview.baseLayer, 0)
            overview.updateView()
        }

        anchors.fill: parent
        wrapAroundEnabled: true
        vorlLogoVisible: false

        onStatusChanged: if (status === Enums.MapStatusReady && tiles.fullExtent.valid) fullExtent = tiles.fullExtent
        onExtentChanged: overview.updateView()

        KartixLocalTiledLayer { id: tiles; path: overview.basemapPath }
        GraphicsLayer { id: shade }
        GraphicsLayer { id: markupLayer }

        NorthArrow {
            id: northArrow
            anchors { top: parent.top; right: parent.right; margins: 5 }
            width: 20
        }
    }
}
