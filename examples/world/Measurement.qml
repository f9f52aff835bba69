import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// The shortest way between two places on the ellipsoid, as a layer of a map in Web Mercator.
GraphicsLayer {
    // Points in the map's spatial reference. A third one starts anew.
    property var ends: []
    property real meters: 0

    readonly property real worldWidth: 40075016.68557849
    readonly property LinearUnit meter: LinearUnit { wkid: Enums.LinearUnitCodeMeter }

    Graphic {
        id: line
        symbol: SimpleLineSymbol { color: "#c2185b"; width: 3 }
    }

    Graphic {
        id: marks
        symbol: SimpleMarkerSymbol {
            color: "#c2185b"
            size: 12
            outline: SimpleLineSymbol { color: "white"; width: 2 }
        }
    }

    function addEnd(mapPoint) {
        const place = mapPoint.normalizeCentralMeridianOfGeometry()
        if (!place || !place.valid)
            return
        ends = ends.length === 1 ? [ends[0], place] : [place]
        marks.json = {geometry: {points: ends.map(end => [end.x, end.y])}}
        line.visible = ends.length === 2
        if (line.visible)
            line.json = {geometry: {paths: [findWay(ends[0], ends[1])]}}
    }

    // Map coordinates along the way, without a jump at the antimeridian.
    function findWay(from, to) {
        const result = from.geodesicDistance(to, meter)
        meters = result.distance
        const points = [[from.x, from.y]]
        const steps = 96
        for (let step = 1; step <= steps; ++step) {
            const next = from.geodesicMove(meters * step / steps, result.azimuthFrom1To2, meter)
            if (next && next.valid)
                points.push([nearestRepetition(next.x, points[points.length - 1][0]), next.y])
        }
        return points
    }

    function nearestRepetition(x, to) {
        return x - worldWidth * Math.round((x - to) / worldWidth)
    }
}
