import QtQuick 2.15
import QtQuick.Shapes 1.15
import Kartix.Velmora.Runtime 1.0

// The shortest way between two places on the ellipsoid, drawn over a map in Web Mercator.
Item {
    id: root
    clip: true

    property Map map

    // Points in the map's spatial reference. A third one starts anew.
    property var ends: []
    property real meters: 0

    // Map coordinates along the way, without a jump at the antimeridian.
    property var way: []
    property var screenWay: []

    readonly property real worldWidth: 40075016.68557849

    LinearUnit { id: meter; wkid: Enums.LinearUnitCodeMeter }

    function addEnd(mapPoint) {
        const place = mapPoint.normalizeCentralMeridianOfGeometry()
        if (!place || !place.valid)
            return
        ends = ends.length === 1 ? [ends[0], place] : [place]
        way = ends.length === 2 ? findWay(ends[0], ends[1]) : [{x: place.x, y: place.y}]
        redraw()
    }

    function findWay(from, to) {
        const result = from.geodesicDistance(to, meter)
        meters = result.distance
        const points = [{x: from.x, y: from.y}]
        const steps = 96
        for (let step = 1; step <= steps; ++step) {
            const next = from.geodesicMove(meters * step / steps, result.azimuthFrom1To2, meter)
            if (next && next.valid)
                points.push({x: nearestRepetition(next.x, points[points.length - 1].x), y: next.y})
        }
        return points
    }

    function nearestRepetition(x, to) {
        return x - worldWidth * Math.round((x - to) / worldWidth)
    }

    // The view is linear, so two of its points tell where all others go.
    function redraw() {
        if (way.length === 0)
            return
        const center = map.toMapPoint(width / 2, height / 2)
        const right = map.toMapPoint(width / 2 + 1, height / 2)
        const ux = nearestRepetition(right.x, center.x) - center.x
        const uy = right.y - center.y
        const square = ux * ux + uy * uy
        const middle = way[way.length >> 1].x
        const originX = nearestRepetition(center.x, middle)
        screenWay = way.map(point => {
            const dx = point.x - originX
            const dy = point.y - center.y
            return Qt.point(width / 2 + (dx * ux + dy * uy) / square,
                            height / 2 + (dx * uy - dy * ux) / square)
        })
    }

    Connections {
        target: root.map
        function onExtentChanged() { root.redraw() }
    }

    Shape {
        ShapePath {
            strokeColor: "#c2185b"
            strokeWidth: 3
            fillColor: "transparent"
            joinStyle: ShapePath.RoundJoin
            PathPolyline { path: root.screenWay }
        }
    }

    Repeater {
        model: root.ends.length

        Rectangle {
            readonly property point at: root.screenWay[index * (root.screenWay.length - 1)] || Qt.point(0, 0)
            x: at.x - radius
            y: at.y - radius
            width: 14
            height: 14
            radius: 7
            color: "#c2185b"
            border { color: "white"; width: 2 }
        }
    }
}
