import QtQuick 2.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

MapTestCase {
    name: "MapLayers"

    readonly property string red: TestTiles.worldPackage(["red"])
    readonly property string blue: TestTiles.worldPackage(["blue"])

    Component {
        id: twoLayers

        Map {
            width: 256
            height: 256

            KartixLocalTiledLayer { name: "Red"; path: red }
            KartixLocalTiledLayer { name: "Blue"; path: blue }
        }
    }

    Component {
        id: listedLayers

        Map {
            width: 256
            height: 256
            layers: [KartixLocalTiledLayer { path: red }, KartixLocalTiledLayer { path: blue }]
        }
    }

    Component {
        id: groupedLayers

        Map {
            width: 256
            height: 256

            KartixLocalTiledLayer { path: world }
            GroupLayer {
                KartixLocalTiledLayer { name: "a"; path: red }
                KartixLocalTiledLayer { name: "b"; path: blue }
            }
        }
    }

    Component {
        id: onlyAGroup

        Map {
            width: 256
            height: 256

            GroupLayer { KartixLocalTiledLayer { path: world } }
        }
    }

    Component {
        id: groupedFeatures

        Map {
            width: 256
            height: 256

            GroupLayer { FeatureLayer { featureTable: sites.geodatabaseFeatureTableByLayerId(0) } }
            Geodatabase { id: sites; path: TestGeodatabases.survey() }
        }
    }

    Component { id: emptyGroup; GroupLayer {} }
    Component { id: dotsLayer; GraphicsLayer {} }
    Component { id: dot; Graphic {} }
    Component { id: localLayer; KartixLocalTiledLayer {} }

    // Without a parent, so that the collector takes it unless somebody gives it one.
    function newLayer(name, path) {
        return localLayer.createObject(null, {name: name, path: path})
    }

    function test_aGroupTellsThatALayerHasGone() {
        const group = createTemporaryObject(emptyGroup, this)
        const layer = dotsLayer.createObject(this)
        group.add(layer)
        const changes = spyOn(group, "layersChanged")
        layer.destroy()
        tryCompare(changes, "count", 1)
        compare(group.size, 0)
    }

    function test_order() {
        const map = readyMap(twoLayers)
        const lower = map.layers[0], upper = map.layerByName("BLUE")
        compare(map.layerNames, ["Red", "Blue"])
        compare([lower.map, map.layerByIndex(1), map.layerByIndex(2), map.layerByIndex(-1)],
                [map, upper, null, null])
        shows(map, "#0000ff")

        const changes = spyOn(map, "layersChanged")
        compare([upper.moveUp(), lower.moveDown(), lower.moveToTop()], [false, false, true])
        compare(changes.count, 1)
        shows(map, "#ff0000")
        verify(map.moveLayer(0, 1))
        shows(map, "#0000ff")
        map.layers = [upper, lower]
        compare(map.layerNames, ["Blue", "Red"])
        shows(map, "#ff0000")
        lower.visible = false
        shows(map, "#0000ff")
    }

    function test_declaredAsAList() {
        shows(readyMap(listedLayers), "#0000ff")
    }

    function test_addingAndRemoving() {
        const map = readyMap(twoLayers)
        const counts = spyOn(map, "layerCountChanged")
        verify(map.insertLayer(newLayer("World", world), 2))
        gc()
        shows(map, quarters)

        compare([map.addLayer(map.layers[0]), map.addLayer(null), map.insertLayer(newLayer("x", red), 9)],
                [false, false, false])
        map.removeLayerByIndex(3)
        compare([map.layerCount, counts.count], [3, 1])

        map.layers[2].destroy()
        tryCompare(counts, "count", 2)
        shows(map, "#0000ff")
        const upper = map.layers[1]
        map.removeLayer(upper)
        compare([map.containsLayer(upper), upper.map, upper.moveUp()], [false, null, false])
        shows(map, "#ff0000")
        map.removeAll()
        compare([map.layerCount, counts.count], [0, 4])
    }

    function test_childrenThatAreNotAdded() {
        const map = readyMap(groupedLayers), group = map.layers[1]
        const dots = dotsLayer.createObject(null)
        map.addLayer(dots)
        map.addLayer(localLayer.createObject(map, {path: red}))
        dots.addGraphic(dot.createObject(dots))
        const parents = {Map: [map, localLayer, "KartixLocalTiledLayer", "addLayer"],
                         GroupLayer: [group, localLayer, "KartixLocalTiledLayer", "add"],
                         GraphicsLayer: [dots, dot, "Graphic", "addGraphic"]}
        for (const name in parents) {
            const [parent, child, type, call] = parents[name]
            ignoreWarning("createObject has made a " + type + " a child of its " + name +
                          ", but not added it: call " + call)
            child.createObject(parent)
        }
        wait(1500)
    }

    Component {
        id: madeLayers

        Map {
            property alias loader: loader
            property alias instantiator: instantiator
            property alias ownLoader: ownLoader

            width: 256
            height: 256

            Loader { id: loader; sourceComponent: KartixLocalTiledLayer { name: "Loaded"; path: red } }
            KartixLocalTiledLayer { name: "Declared"; path: blue }
            Instantiator { id: instantiator; model: ["a", "b"]; GraphicsLayer { name: modelData } }
            GraphicsLayer { name: "Top" }
            Loader {
                id: ownLoader
                active: false
                sourceComponent: GraphicsLayer { name: "Added" }
                onLoaded: parent.insertLayer(item, 0)
            }
        }
    }

    Component {
        id: framedLayers

        FramedMap {
            readonly property ListModel rows: rows

            GraphicsLayer { name: "Given" }
            Instantiator {
                model: ListModel { id: rows; ListElement { row: "a" } ListElement { row: "b" } ListElement { row: "c" } }
                GraphicsLayer { name: row }
            }
            GraphicsLayer { name: "Top" }
        }
    }

    function test_layersOfAMapInAnItemMoveWithTheirRows() {
        const frame = createTemporaryObject(framedLayers, this)
        compare(frame.map.layerNames, ["Base", "Given", "a", "b", "c", "Top"])
        verify(frame.map.moveLayer(5, 3)) // others keep the places that they have got
        for (const [move, expected] of [[[0, 2, 1], "b,Top,c,a"], [[2, 0, 1], "a,Top,b,c"], [[0, 1, 2], "c,Top,a,b"]]) {
            frame.rows.move(...move)
            tryVerify(() => frame.map.layerNames.slice(2).join() === expected, 5000, frame.map.layerNames.join())
        }
    }

    function test_layersThatOthersMakeComeAndGoInTheirPlace() {
        const map = readyMap(madeLayers)
        const names = expected => tryVerify(() => map.layerNames.join() === expected, 5000, map.layerNames.join())
        names("Loaded,Declared,a,b,Top")
        map.loader.active = false
        map.instantiator.model = []
        names("Declared,Top")
        shows(map, "#0000ff")
        const changes = spyOn(map, "layersChanged")
        map.instantiator.model = ["c", "d"]
        map.loader.active = true
        names("Loaded,Declared,c,d,Top")
        compare(changes.count, 3)
        gc()
        map.ownLoader.active = true
        names("Added,Loaded,Declared,c,d,Top")
    }

    // What a property holds may be meant for later, and a layer made in an item may have been added.
    Component {
        id: nothingUnseen
        Map {
            id: fullMap
            property Graphic template: Graphic {}
            Item { property Graphic template: Graphic {} }
            Item { Instantiator { model: 2; GraphicsLayer { Graphic {} } onObjectAdded: fullMap.addLayer(object) } }
        }
    }

    Component {
        id: graphicsAlone
        Map { GraphicsLayer { Graphic { geometry: Point { x: 13; y: 52 } } } }
    }
    Component {
        id: degrees
        GraphicsLayer {
            Graphic { geometry: Point { x: 13; y: 52; spatialReference: SpatialReference { wkid: 4326 } } }
        }
    }

    // A map has no error for what it does not show.
    function test_whatWouldStayUnseenIsTold() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const told = () => log.warnings.slice(-1).join()
        createTemporaryObject(graphicsAlone, this)
        tryVerify(() => /no spatial reference/.test(told()), 5000, told())
        const map = readyMap(twoLayers)
        map.addLayer(degrees.createObject(map))
        verify(/spatial reference 4326, and its map in 102100/.test(told()), told())
        map.addLayer(map.layers[0])
        verify(/Red .*in a map already/.test(told()), told())
    }

    function test_whatIsDeclaredWhereNoMapShowsItIsTold_data() {
        const inItem = /^Map: a GraphicsLayer is declared in another item/, inNoLayer = /^Map: a Graphic is declared in the map, but/
        return [["Repeater { model: 2; GraphicsLayer {} }", /a Repeater makes only items. An Instantiator makes layers/],
                ["Repeater { model: 2; Loader { sourceComponent: GraphicsLayer {} } }", inItem],
                ["Item { GraphicsLayer {} }", inItem],
                ["Item { Loader { sourceComponent: GraphicsLayer {} } }", inItem],
                ["Item { Instantiator { model: 2; GraphicsLayer {} } }", inItem],
                ["ListView { width: 9; height: 9; model: 1; delegate: Item { height: 9; GraphicsLayer { Graphic {} } } }", inItem],
                ["Flickable { GraphicsLayer {} }", inItem],
                ["Graphic {}", inNoLayer],
                ["Instantiator { model: 2; Graphic {} }", inNoLayer],
                ["Item { Graphic {} }", inNoLayer],
                ["Repeater { model: 2; Item { Graphic {} } }", inNoLayer]].map(([body, reason]) => ({tag: body, reason}))
    }

    function test_whatIsDeclaredWhereNoMapShowsItIsTold(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const imports = "import QtQuick 2.15; import QtQml 2.15; import Kartix.Velmora.Runtime 1.0; "
        createTemporaryQmlObject(imports + "Map { " + row.tag + " }", this)
        const told = () => log.warnings.filter(text => row.reason.test(text))
        tryVerify(() => told().length > 0, 5000, log.warnings.join())
        compare(told().length, 1)
    }

    function test_whatMayBeShownLaterIsNotTold() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        createTemporaryObject(nothingUnseen, this)
        wait(1500) // the warnings wait a second
        compare(log.warnings.filter(text => /declared/.test(text)), [])
    }

    Component {
        id: layersThatLeave
        Map {
            id: leftMap
            Loader { id: loader; sourceComponent: GraphicsLayer {} }
            Item { GraphicsLayer { id: inner } }
            Component.onCompleted: {
                const made = degrees.createObject(this)
                addLayer(inner)
                addLayer(made)
                Qt.callLater(() => [inner, made, loader.item].forEach(layer => leftMap.removeLayer(layer)))
            }
        }
    }

    function test_aLayerThatLeavesIsNotMissed() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const map = createTemporaryObject(layersThatLeave, this)
        wait(1500) // the map waits a second before it warns
        compare([map.layerCount, log.warnings.filter(text => /addLayer/.test(text))], [0, []])
    }

    Component {
        id: layersOfTheApp

        Item {
            property alias track: track
            property alias sites: sites

            GraphicsLayer { id: track; Graphic { geometry: Point { x: 1; y: 2 } } }
            GroupLayer { id: sites; KartixLocalTiledLayer { path: red } }
        }
    }

    function test_aLayerOfTheAppOutlivesThePagesThatShowIt() {
        const app = createTemporaryObject(layersOfTheApp, this)
        const added = newLayer("Added", blue)
        for (const leave of [map => {}, map => map.removeLayer(app.track), map => map.removeAll()]) {
            const map = readyMap(twoLayers)
            verify(map.addLayer(app.track) && map.addLayer(app.sites))
            if (app.sites.size < 2)
                app.sites.add(added)
            leave(map)
            map.destroy()
            wait(1)
            gc()
            compare([app.track.numberOfGraphics, app.sites.size, app.sites.layers[1].name], [1, 2, "Added"])
        }
        const track = app.track
        app.destroy()
        tryVerify(() => !track || track.numberOfGraphics === undefined)
    }

    function test_refusedLayerStaysWithItsMap() {
        const owner = readyMap(twoLayers)
        const other = twoLayers.createObject(owner.parent)
        verify(!other.addLayer(owner.layers[1]))
        other.destroy()
        wait(1)
        compare(owner.layerNames, ["Red", "Blue"])
    }

    function test_group() {
        const map = readyMap(groupedLayers)
        const group = map.layers[1], upper = group.layerByName("b")
        compare([group.size, group.layers[1], group.layerByIndex(2), group.layerByName("B"), upper.map],
                [2, upper, null, null, map])
        fuzzyCompare(group.fullExtent.width, 2 * edge, 1)
        shows(map, "#0000ff")

        const changes = spyOn(group, "layersChanged")
        ignoreWarning("GroupLayer: The layer b is not added because it is in a map or a group already.")
        ignoreWarning(/because a group cannot contain itself/)
        compare([group.add(upper), group.add(group), group.add(null), group.addLayerByIndex(newLayer("x", red), 7)],
                [-1, -1, -1, false])
        compare(changes.count, 0)
        verify(group.addLayerByIndex(newLayer("b", blue), 0))
        group.removeLayerByName("b")
        compare([group.size, group.contains(upper), changes.count], [1, false, 2])
        shows(map, "#ff0000")
        group.opacity = 0
        shows(map, quarters)
    }

    // Its table comes after it, and its drawing with the map.
    function test_aGroupTakesAFeatureLayerLikeAMap() {
        const map = readyMap(groupedFeatures)
        const group = map.layers[0], layer = group.layerByIndex(0)
        compare([group.size, layer.status], [1, Enums.LayerStatusInitialized])
        group.removeLayerByIndex(0)
        map.addLayer(layer)
        map.removeLayer(layer)
        compare([group.add(layer), layer.map], [0, map])
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
    }

    function test_groupAloneMakesTheMapReady() {
        shows(readyMap(onlyAGroup), quarters)
    }

    function test_groupKeepsLayersFromTheCollector() {
        const group = createTemporaryObject(emptyGroup, this, {name: "Both"})
        verify(group.addLayerByIndex(newLayer("World", world), 0))
        gc()
        wait(1)
        const map = readyMap(twoLayers)
        verify(map.addLayer(group))
        compare(map.layerNames[2], "Both")
        shows(map, quarters)
    }
}
