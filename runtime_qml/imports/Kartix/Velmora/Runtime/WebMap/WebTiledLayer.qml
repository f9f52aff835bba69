import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import "WebMap.js" as JS

// Tiles in Web Mercator whose addresses follow a web map's template.
TiledMapServiceLayer {
    id: layer

    property var layerInfo
    readonly property real halfWorld: 20037508.342789244

    copyrightText: JS.ifString(layerInfo.copyright)
    defaultSpatialReference: SpatialReference { wkid: 102100 }
    fullExtent: Envelope {
        json: ({ xmin: -layer.halfWorld, ymin: -layer.halfWorld, xmax: layer.halfWorld, ymax: layer.halfWorld,
                 spatialReference: { wkid: 102100 } })
    }

    Component.onCompleted: {
        const lods = []
        for (let level = 0; level <= 16; ++level) {
            const resolution = 2 * halfWorld / 256 / Math.pow(2, level)
            lods.push({ level, resolution, scale: resolution * 96 / 0.0254 })
        }
        const origin = { x: -halfWorld, y: halfWorld, spatialReference: { wkid: 102100 } }
        tileInfo = KartixRuntime.createObject("TileInfo", { json: { origin, dpi: 96, rows: 256, cols: 256, lods } })
    }

    onRequestTile: {
        const subDomains = JS.listAt(layerInfo, "subDomains")
        let address = JS.ifString(layerInfo.templateUrl).replace(/%7B(\w+)%7D/gi, "{$1}") // as URLs encode it
            .replace("{column}", col).replace("{col}", col).replace("{row}", row).replace("{level}", level)
        if (subDomains.length > 0)
            address = address.replace("{subDomain}", subDomains[Math.floor(Math.random() * subDomains.length)])
        setTile(level, col, row, JS.isLink(address) ? address : "") // a web map reads no local files
    }
}
