import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

MapTestCase {
    name: "MapGrid"

    Component {
        id: worldMap

        Map {
            readonly property int shownType: grid.gridType

            width: 256
            height: 256

            KartixLocalTiledLayer { path: world }
        }
    }

    Component {
        id: declaredGridMap

        Map {
            Component.onCompleted: {
                grid.visible = false
                grid.gridType = Enums.GridTypeMgrs
            }
        }
    }

    Component { id: unlabelledMap; Map { grid { gridType: Enums.GridTypeMgrs; labelVisible: false } } }

    function test_labelsCanBeDeclaredOff() {
        const grid = createTemporaryObject(unlabelledMap, this).grid
        compare([grid.gridType, grid.labelVisible], [Enums.GridTypeMgrs, false])
    }

    function test_isDrawnHiddenAndRemoved() {
        const map = readyMap(worldMap)
        const grid = map.grid
        const coverTheMap = () => {
            grid.gridType = Enums.GridTypeUtm
            grid.setLineColor(0, "#123456")
            grid.setLineWidth(0, 20)
            shows(map, "#123456")
        }
        coverTheMap()
        grid.visible = false
        shows(map, quarters)
        grid.visible = true
        shows(map, "#123456")
        grid.gridType = Enums.GridTypeNoType
        shows(map, quarters)
        compare([grid.levelCount, grid.visible], [0, false])

        coverTheMap()
        grid.setLineWidth(0, 2000000000)
        shows(map, "#123456")
        grid.setLineWidth(0, -1)
        shows(map, quarters)
    }

    function test_aNewTypeResetsTheStylesButNotTheVisibility() {
        const grid = createTemporaryObject(declaredGridMap, this).grid
        const typeChanges = spyOn(grid, "gridTypeChanged")
        compare([grid.objectType, grid.levelCount, grid.visible], ["Grid", 5, false])
        grid.setLabelColor(1, "#80102030")
        grid.labelVisible = false
        grid.gridType = Enums.GridTypeMgrs
        compare([String(grid.labelColor(1)), grid.labelVisible], ["#80102030", false])

        grid.gridType = Enums.GridTypeLatLon
        compare([String(grid.labelColor(1)), grid.labelVisible, grid.visible, typeChanges.count],
                ["#c0ff0000", true, false, 1])
    }

    function test_aMissingLevelIsAnError() {
        const grid = createTemporaryObject(declaredGridMap, this).grid
        const messages = []
        grid.error.connect(error => messages.push(error.description))
        grid.setLineWidth(5, 1)
        grid.lineColor(-1)
        compare(messages, ["Error: A grid level of less than 0 or greater than 4 is not allowed.",
                           "Invalid level value"])
    }

    function test_resetRenewsIt() {
        const map = readyMap(worldMap)
        const former = map.grid
        former.gridType = Enums.GridTypeUsng
        verify(map.grid === former)
        map.reset()
        verify(map.grid !== former)
        compare(map.shownType, Enums.GridTypeNoType)
        tryCompare(former, "levelCount", 0) // its map is deleted later
        former.gridType = Enums.GridTypeUtm
        compare(map.grid.gridType, Enums.GridTypeNoType)
    }
}
