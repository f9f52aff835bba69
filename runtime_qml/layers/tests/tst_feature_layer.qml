import QtQuick 2.15
import QtQml 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

// The view shows the town's lake shore at 4 m a pixel. The observation "2", a bird, is in its
// middle, on the water.
MapTestCase {
    name: "FeatureLayer"

    readonly property real birdX: edge * 13.2478 / 180
    readonly property real birdY: edge / Math.PI * Math.log(Math.tan(Math.PI * (45 + 53.5478 / 2) / 180))
    readonly property string lakeBlue: "#a9cfe3"
    readonly property string birdBlue: "#1f6fd0"
    readonly property string damageRed: "#d7301f"

    Component {
        id: townComponent

        Map {
            property alias path: geodatabase.path
            property alias geodatabase: geodatabase
            property alias water: water
            property alias observations: observations
            property alias table: table

            width: 256
            height: 256
            onMouseClicked: observations.selectFeaturesByIds(
                                observations.findFeatures(mouse.x, mouse.y, 4, 1), false)

            Geodatabase { id: geodatabase }
            FeatureLayer {
                id: water
                featureTable: GeodatabaseFeatureTable {
                    geodatabase: geodatabase
                    featureServiceLayerName: "Water"
                }
            }
            FeatureLayer {
                id: observations
                selectionColor: "yellow"
                featureTable: GeodatabaseFeatureTable {
                    id: table
                    geodatabase: geodatabase
                    featureServiceLayerName: "Observations"
                }
            }
        }
    }

    Component {
        id: missingComponent

        Map {
            property alias path: lowerFile.path
            property alias layerName: lowerTable.featureServiceLayerName
            property alias lower: lower

            width: 256
            height: 256

            Geodatabase { id: lowerFile }
            Geodatabase { id: upperFile; path: TestFiles.townGeodatabase() }
            FeatureLayer {
                id: lower
                featureTable: GeodatabaseFeatureTable { id: lowerTable; geodatabase: lowerFile }
            }
            FeatureLayer {
                featureTable: GeodatabaseFeatureTable {
                    geodatabase: upperFile
                    featureServiceLayerName: "Observations"
                }
            }
        }
    }

    Component { id: layerComponent; FeatureLayer {} }
    Component { id: geodatabaseComponent; Geodatabase {} }
    Component { id: attachmentComponent; GeodatabaseAttachment {} }
    Component { id: fillComponent; SimpleFillSymbol {} }
    Component { id: errorSpyComponent; SignalSpy { signalName: "error" } }
    Component { id: valuesComponent; UniqueValueRenderer { attributeNames: ["Kind"]; defaultSymbol: SimpleMarkerSymbol {} } }
    Component { id: plainComponent; SimpleRenderer { SimpleFillSymbol { color: "red" } } }

    function openTown(path) {
        const map = createTemporaryObject(townComponent, this)
        compare(map.water.status, Enums.LayerStatusInitializing)
        map.path = path || TestFiles.townGeodatabase()
        tryCompare(map, "status", Enums.MapStatusReady)
        map.extent = envelope(birdX - 512, birdY - 512, birdX + 512, birdY + 512)
        return map
    }

    function showsAt(map, x, y, color) {
        eventually(() => String(grabImage(map).pixel(x, y)), color)
    }

    function glowsAt(map, x, y, glows) {
        eventually(() => {
            const color = grabImage(map).pixel(x + 10, y)
            return color.r > color.b
        }, glows)
    }

    function test_aClickSelectsWhatIsDrawnThere() {
        const map = openTown()
        const layer = map.observations
        compare([layer.name, layer.geometryTypeString], ["Observations", "vorlGeometryPoint"])
        showsAt(map, 128, 128, birdBlue)
        showsAt(map, 60, 200, lakeBlue)

        mouseClick(map, 128, 138) // beside the marker, but within the tolerance
        tryCompare(layer, "selectionIds", ["2"])
        compare(layer.selectedFeatures[0].attributes.Note, "Coots off the shore")
        glowsAt(map, 128, 128, true)
        compare(layer.findFeatures(128, 150, -1, 10), [])

        mouseClick(map, 60, 200)
        tryCompare(layer, "selectionIds", [])
        glowsAt(map, 128, 128, false)
    }

    function test_aRefusedCallIsNoErrorOfAWorkingLayer() {
        const map = openTown()
        map.water.initialize()
        compare([map.water.status, map.water.error], [Enums.LayerStatusInitialized, ""])
        verify(!map.geodatabase.isSyncEnabled) // no service knows it
    }

    function test_aMissingTableDoesNotHoldUpTheMap_data() {
        return [{ tag: "file", path: "/missing/town.gpkg", layerName: "Water", error: /There is no geodatabase at .*town.gpkg/ },
                { tag: "table", path: TestFiles.townGeodatabase(), layerName: "Watr", error: /has no table of the layer "Watr"/ }]
    }

    function test_aMissingTableDoesNotHoldUpTheMap(row) {
        ignoreWarning(row.error)
        const map = readyMap(missingComponent, { path: row.path, layerName: row.layerName })
        compare(map.lower.status, Enums.LayerStatusErrored)
        verify(row.error.test(map.lower.error), map.lower.error)
        map.layerName = "Water"
        map.path = TestFiles.townGeodatabase()
        tryCompare(map.lower, "status", Enums.LayerStatusInitialized)
        compare(map.lower.error, "")
    }

    function test_anotherTableLeavesTheAppsTexts() {
        const map = openTown()
        const texts = { description: "All lakes", copyrightText: "© Town" }
        Object.assign(map.water, texts)
        map.water.featureTable = map.observations.featureTable
        compare([map.water.description, map.water.copyrightText], Object.values(texts))
    }

    function test_theProgressOfALayerThatFailsIsTold() {
        const map = openTown()
        tryCompare(map.water, "progress", 1)
        const told = spyOn(map.water, "progressChanged")
        ignoreWarning(/There is no geodatabase/)
        map.path = "/missing/town.gpkg"
        told.wait()
        compare(map.water.progress, 0)
    }

    function test_filtersAndHides() {
        const map = openTown()
        const layer = map.observations
        const hiders = [hide => layer.definitionExpression = hide ? "Count < 100" : "Count > 100",
                        hide => layer.setFeatureVisible("2", !hide),
                        hide => layer.maxScale = hide ? 20000 : 0]
        for (const hide of hiders) {
            hide(true)
            showsAt(map, 128, 128, lakeBlue)
            hide(false)
            showsAt(map, 128, 128, birdBlue)
        }
    }

    function test_selectsByQueriesInTheirOrder() {
        const map = openTown()
        const layer = map.observations
        const changes = spyOn(layer, "selectionChanged")
        ignoreWarning(/no such column/)
        layer.selectFeaturesByQuery({where: "Kind < 3"})
        layer.selectFeaturesByQuery({where: "Missing = 1"})
        layer.selectFeaturesByQuery({where: "Kind = 3"}, Enums.SelectionMethodAdd)
        layer.selectFeaturesByQuery({where: "Kind = 1"}, Enums.SelectionMethodSubtract)
        tryCompare(changes, "count", 3)
        compare(layer.selectionIds, ["2", "3"])

        layer.selectFeaturesByQuery({geometry: envelope(birdX - 9, birdY - 9, birdX + 9, birdY + 9)})
        tryCompare(layer, "selectionIds", ["2"])
        const errors = spyOn(layer, "error")
        layer.selectFeaturesByQuery({geometry: map})
        compare(errors.count, 1)
        layer.selectFeaturesByQuery({where: "Kind = 9"})
        tryCompare(changes, "count", 5)
        compare(layer.selectionIds, [])

        map.table.queryFeatures({where: "Kind > 0"})
        tryCompare(map.table, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        const iterator = map.table.queryFeaturesResult.iterator
        iterator.next()
        layer.selectFeaturesFromIterator(iterator)
        compare(layer.selectionIds, ["2", "3"])
        layer.unselectFeaturesFromIterator(iterator)
        compare(layer.selectionIds, [])
    }

    function test_aHandlerMaySelectTheSameAgain() {
        const layer = openTown().observations
        let changes = 0
        layer.selectionChanged.connect(() => {
            if (++changes < 9)
                layer.selectFeaturesByIds(["2"], false)
        })
        layer.selectFeature("1")
        compare([layer.selectionIds, changes], [["2"], 2])
        layer.unselectFeature("1")
        layer.setFeatureVisible("1", false)
        layer.featureTable = layer.featureTable // as a binding does that is evaluated anew
        compare([layer.selectionIds, layer.featureVisible("1"), changes], [["2"], false, 2])
    }

    function test_whatIsDeletedLeavesTheSelection() {
        const map = openTown()
        const layer = map.observations
        layer.selectFeaturesByIds(["1", "2", "3"], false)
        const changes = spyOn(layer, "selectionChanged")
        verify(map.table.updateFeature("2", {attributes: {Note: "Gone"}}))
        verify(map.table.deleteFeature("3"))
        tryCompare(changes, "count", 1)
        compare(layer.selectionIds, ["1", "2"])
    }

    function test_followsWhatAnotherGeodatabaseOfTheFileChanges() {
        const map = openTown()
        const layer = map.observations
        showsAt(map, 128, 128, birdBlue)
        layer.selectFeaturesByIds(["1", "2"], false)
        const changes = spyOn(layer, "selectionChanged")
        const other = createTemporaryObject(geodatabaseComponent, this, {path: map.path})
        verify(other.geodatabaseFeatureTable("Observations").deleteFeature("2"))
        tryCompare(changes, "count", 1)
        compare(layer.selectionIds, ["1"])
        showsAt(map, 128, 128, lakeBlue)
    }

    function test_keepsTheGeodatabaseOfItsTable() {
        const layer = createTemporaryObject(layerComponent, this)
        const give = () => {
            const geodatabase = geodatabaseComponent.createObject(null, {path: TestFiles.townGeodatabase()})
            layer.featureTable = geodatabase.geodatabaseFeatureTable("Observations")
        }
        give()
        for (let i = 0; i < 5; ++i) { // the stack may still name it
            gc()
            wait(1)
        }
        compare(layer.featureTable.tableName, "Observations")
    }

    // Whether there is dark lettering to the right of that place.
    function isLabelledAt(map, x, y, labelled) {
        eventually(() => {
            const picture = grabImage(map)
            for (let column = x + 12; column < x + 40; ++column)
                for (let row = y - 12; row < y + 12; row += 2)
                    if (picture.blue(column, row) < 110)
                        return true
            return false
        }, labelled)
    }

    function test_labelsFollowEditsFiltersVisibilityAndScales() {
        const map = openTown()
        const layer = map.observations
        const zoomTo = reach => map.extent = envelope(birdX - reach, birdY - reach,
                                                      birdX + reach, birdY + reach)
        zoomTo(128)
        showsAt(map, 128, 128, birdBlue)
        const setNote = note => {
            const feature = map.table.feature("2")
            feature.setAttributeValue("Note", note)
            verify(map.table.updateFeature("2", feature))
        }
        const hiders = [hide => layer.enableLabels = !hide,
                        hide => setNote(hide ? "" : "Mallards"),
                        hide => layer.definitionExpression = hide ? "Count < 100" : "",
                        hide => layer.setFeatureVisible("2", !hide),
                        hide => layer.visible = !hide,
                        hide => layer.opacity = hide ? 0.2 : 1,
                        hide => layer.maxScale = hide ? 20000 : 0,
                        hide => zoomTo(hide ? 256 : 128)] // the label class ends at 1:5,000
        for (const hide of hiders) {
            hide(true)
            isLabelledAt(map, 128, 128, false)
            hide(false)
            isLabelledAt(map, 128, 128, true)
        }

        const feature = map.table.feature("2")
        feature.geometry = map.toMapPoint(60, 200)
        verify(map.table.updateFeature("2", feature))
        isLabelledAt(map, 60, 200, true)
        isLabelledAt(map, 128, 128, false)
    }

    function test_editsShowAndLast() {
        const map = openTown()
        const table = map.table
        const id = table.addFeature({geometry: map.toMapPoint(60, 200).json, attributes: {Kind: 3}})
        showsAt(map, 60, 202, damageRed)

        const feature = table.feature(id)
        feature.geometry = map.toMapPoint(100, 220)
        verify(table.updateFeature(id, feature))
        showsAt(map, 100, 222, damageRed)
        showsAt(map, 60, 202, lakeBlue)

        const path = TestFiles.temporaryFolder() + "/photo.jpg"
        TestFiles.writeText(path, "pixels")
        const photo = createTemporaryObject(attachmentComponent, this)
        verify(photo.loadFromFile(TestFiles.url(path), "image/jpeg"))
        table.addAttachment(id, photo)
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)

        map.observations.selectFeature("2")
        glowsAt(map, 128, 128, true)
        verify(table.deleteFeature("2"))
        glowsAt(map, 128, 128, false)
        compare(map.observations.selectionIds, [])

        // The files as they are now are what a killed process would leave.
        const copy = TestFiles.temporaryFolder() + "/town.geodatabase"
        for (const ending of ["", "-wal"])
            TestFiles.writeBytes(copy + ending, TestFiles.readBytes(map.path + ending))
        map.visible = false
        const again = openTown(copy)
        showsAt(again, 100, 222, damageRed)
        showsAt(again, 128, 128, lakeBlue)
        again.table.queryAttachmentInfos(id)
        eventually(() => again.table.attachmentInfos.map(info => info.name), ["photo.jpg"])
    }

    function test_followsItsRenderer() {
        const map = openTown()
        const layer = map.water
        const own = layer.renderer
        layer.renderer = plainComponent.createObject(null)
        gc()
        wait(0)
        showsAt(map, 60, 200, "#ff0000")
        layer.renderer.symbol = createTemporaryObject(fillComponent, this, {color: "#00ff00"})
        showsAt(map, 60, 200, "#00ff00")

        layer.renderer = KartixRuntime.createObject("Renderer", {type: "uniqueValue", field1: "Missing"})
        compare(layer.renderer.rendererType, Enums.RendererTypeSimple)

        layer.renderer = null // as at first
        showsAt(map, 60, 200, lakeBlue)
        layer.renderer = own
        showsAt(map, 60, 200, lakeBlue)
    }

    function test_aRendererThatCannotDrawSaysSo() {
        const map = openTown()
        const renderer = createTemporaryObject(plainComponent, this)
        const errors = createTemporaryObject(errorSpyComponent, this, { target: map.observations })
        map.observations.renderer = renderer // a fill for points
        compare(map.observations.error, "A fill symbol cannot draw points.")
        const values = createTemporaryObject(valuesComponent, this)
        map.observations.renderer = values
        compare([map.observations.error, errors.count], ["", 1])
        values.attributeNames = ["Knd"]
        verify(map.observations.error.includes("Knd"), map.observations.error)
        compare(errors.count, 2)
        values.attributeNames = ["Kind"]
        compare(map.observations.error, "")
    }

    function test_keepsItsPlaceAndSettingsWithAnotherTable() {
        const map = openTown()
        const layer = createTemporaryObject(layerComponent, this)
        verify(map.insertLayer(layer, 1))
        compare([layer.status, layer.error], [Enums.LayerStatusErrored, "No feature table type"])

        layer.definitionExpression = "Knd = 'Open land'"
        layer.featureTable = map.geodatabase.geodatabaseFeatureTable("Land")
        verify(layer.error.includes("Knd"), layer.error)
        layer.definitionExpression = "Kind = 'Open land'"
        compare(layer.error, "")
        layer.featureTable = map.geodatabase.geodatabaseFeatureTable("Water")
        compare(layer.status, Enums.LayerStatusInitialized)
        layer.name = "Mine"
        layer.featureTable = map.geodatabase.geodatabaseFeatureTable("Land")
        compare(map.layerNames, ["Water", "Mine", "Observations"])
        showsAt(map, 60, 200, "#f4f1ea")
        showsAt(map, 128, 128, birdBlue)

        layer.renderer = createTemporaryObject(plainComponent, this)
        layer.featureTable = layer.featureTable
        map.removeLayer(layer)
        map.addLayer(layer)
        showsAt(map, 128, 128, "#ff0000")
    }

    function test_aLayerFollowsItsGeodatabase() {
        const map = openTown()
        showsAt(map, 128, 128, birdBlue)
        const next = TestFiles.townGeodatabase()
        const town = createTemporaryObject(geodatabaseComponent, this, {path: next})
        const birds = town.geodatabaseFeatureTable("Observations")
        birds.queryIds({where: "1 = 1"})
        tryCompare(birds, "queryIdsStatus", Enums.QueryIdsStatusCompleted)
        verify(birds.deleteFeatures(birds.queryIdsResults))
        map.path = next
        eventually(() => String(grabImage(map).pixel(128, 128)) !== birdBlue, true)
        compare(map.observations.findFeatures(128, 128, 4, 1), [])
    }

    function test_aLayerShowsNothingOfAClosedFile_data() {
        return [{ tag: "declared", close: map => map.path = "" },
                { tag: "without its geodatabase", close: map => map.table.geodatabase = null,
                  open: map => map.table.geodatabase = map.geodatabase },
                { tag: "handed out", close: map => map.path = "", isHandedOut: true }]
    }

    function test_aLayerShowsNothingOfAClosedFile(row) {
        const map = openTown()
        const layer = map.observations
        const path = map.path
        if (row.isHandedOut)
            layer.featureTable = map.geodatabase.geodatabaseFeatureTable("Observations")
        showsAt(map, 128, 128, birdBlue)
        layer.selectFeature("2")
        verify(TestFiles.isOpen(path))
        row.close(map)
        compare([layer.findFeatures(128, 128, 4, 1), layer.selectionIds, map.status],
                [[], [], Enums.MapStatusReady])
        eventually(() => String(grabImage(map).pixel(128, 128)) !== birdBlue, true)
        if (row.open) {
            row.open(map)
        } else {
            tryVerify(() => !TestFiles.isOpen(path))
            map.path = path
        }
        showsAt(map, 128, 128, birdBlue)
        compare(layer.findFeatures(128, 128, 4, 1), ["2"])
    }

    function test_anotherTableBringsItsOwnName() {
        const map = openTown()
        const layer = map.water
        map.removeLayer(layer)
        layer.featureTable = map.geodatabase.geodatabaseFeatureTable("Land")
        map.addLayer(layer)
        compare([layer.status, layer.name], [Enums.LayerStatusInitialized, "Land"])
    }

    function test_survivesTheEndOfItsGeodatabaseWhileItWorks() {
        const map = openTown()
        const layer = createTemporaryObject(layerComponent, this, {
            featureTable: map.geodatabase.geodatabaseFeatureTable("Buildings")})
        map.addLayer(layer)
        layer.selectFeaturesByQuery({where: "1 = 1"})
        layer.selectFeaturesByQuery({where: "1 = 1"}, Enums.SelectionMethodSubtract)
        map.path = TestFiles.townGeodatabase()
        tryVerify(() => layer.featureTable === null)
        showsAt(map, 128, 128, birdBlue)
        map.water.selectFeaturesByQuery({where: "1 = 1"})
        map.destroy()
        wait(0)
    }
}
