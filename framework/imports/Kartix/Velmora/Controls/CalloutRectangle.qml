import QtQuick 2.2
import QtGraphicalEffects 1.0
import Kartix.Velmora 1.0

// A rounded box with a shadow, and a tail that points at (`originX`, `originY`) of its parent.
Rectangle {
    id: calloutRectangle

    property real originX: 0
    property real originY: 0
    // Half the length of the tail's base.
    property real tailWidth: 20 * Velmora.displayScaleFactor
    // At first that of the box.
    property color tailColor: color
    // The shadow, a RectangularGlow.
    property alias glow: rectangularGlow

    // `p1` minus `p2`, as a point.
    function diff(p1, p2) {
        return Qt.point(p1.x - p2.x, p1.y - p2.y)
    }

    // Where the segments pt1-pt2 and lpt1-lpt2 meet; undefined when they don't.
    function intersect(pt1, pt2, lpt1, lpt2) {
        const r = diff(pt2, pt1), s = diff(lpt1, lpt2), q = diff(pt1, lpt1)
        const d = r.y * s.x - r.x * s.y
        const t = (q.x * s.y - q.y * s.x) / d
        const u = (r.x * q.y - r.y * q.x) / d
        return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? Qt.point(pt1.x + t * r.x, pt1.y + t * r.y) : undefined
    }

    // Puts the tail's base on the edge that lies between the origin and the centre: just inside
    // the border, so that the tail covers it, and clear of the rounded corners.
    function updateTail() {
        const right = x + width, bottom = y + height
        const tip = internal.tip()
        const crosses = (x1, y1, x2, y2) => intersect(tip, Qt.point(x + width / 2, y + height / 2),
                                                      Qt.point(x1, y1), Qt.point(x2, y2)) !== undefined
        const top = crosses(x, y, right, y)
        if (top || crosses(x, bottom, right, bottom)) {
            const [from, to] = internal.span(tip.x, x, right)
            const edge = top ? y + border.width : bottom - border.width
            internal.base = [Qt.point(from, edge), Qt.point(to, edge)]
        } else {
            const [from, to] = internal.span(tip.y, y, bottom)
            const edge = crosses(x, y, x, bottom) ? x + border.width : right - border.width
            internal.base = [Qt.point(edge, from), Qt.point(edge, to)]
        }
    }

    color: "white"
    radius: 6
    border.color: "darkgrey"
    z: 1

    QtObject {
        id: internal

        property var base: []
        readonly property var place: [x, y, width, height, rotation, scale, transformOrigin]
        readonly property var look: [originX, originY, tailWidth, tailColor, radius, place]

        // The origin where it would be if the callout, turned back and unscaled, took it along.
        function tip() {
            const seen = calloutRectangle.mapFromItem(calloutRectangle.parent, originX, originY)
            return Qt.point(x + seen.x, y + seen.y)
        }

        // The base's two ends along an edge that runs from `low` to `high`.
        function span(origin, low, high) {
            const from = origin < low ? low + radius
                       : origin > high ? high - radius - 2 * tailWidth : origin - tailWidth
            return [Math.max(low + radius, from), Math.min(high - radius, from + 2 * tailWidth)]
        }

        onLookChanged: canvas.requestPaint()
    }

    RectangularGlow {
        id: rectangularGlow
        anchors.fill: parent
        z: -1
        glowRadius: 6
        spread: 0.3
        color: "#80000000"
        cornerRadius: calloutRectangle.radius + glowRadius
    }

    // Covers the callout's parent, and shares its coordinates unless the callout is turned.
    Canvas {
        id: canvas

        readonly property Item covered: calloutRectangle.parent
        readonly property rect area: covered && internal.place
                                     ? calloutRectangle.mapFromItem(covered, 0, 0, covered.width, covered.height)
                                     : Qt.rect(0, 0, 0, 0)

        x: area.x
        y: area.y
        width: area.width
        height: area.height

        onPaint: {
            updateTail()
            const context = getContext("2d")
            const [from, to] = internal.base, tip = internal.tip()
            context.resetTransform()
            context.clearRect(0, 0, width, height)
            context.translate(-x - calloutRectangle.x, -y - calloutRectangle.y)
            context.beginPath()
            context.moveTo(from.x, from.y)
            context.lineTo(tip.x, tip.y)
            context.lineTo(to.x, to.y)
            context.fillStyle = tailColor
            context.fill()
            context.strokeStyle = calloutRectangle.border.color
            context.lineWidth = calloutRectangle.border.width
            context.stroke()
        }
    }
}
