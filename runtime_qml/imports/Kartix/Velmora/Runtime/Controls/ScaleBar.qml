import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// A map's scale as a ratio, and a bar that stands for a round length on the ground at the map's
// centre. The bar and its numbers take up as much of the width as that leaves. The ratio is the map's
// `mapScale`, by which layers come and go. Only in Web Mercator it is that on the ground, at 60 degrees
// north 1:5000 where the `mapScale` is 10000.
Item {
    id: bar

    // Needs no binding if the bar is declared inside the map.
    property Map map: null

    // Also comes with a double click.
    signal clicked()
    // Follows the second click.
    signal doubleClicked()

    implicitWidth: 100
    implicitHeight: Math.max(50, 2 * (lines.fullHeight + lines.fullThickness))

    Component.onCompleted: Controls.adoptParentMap(bar)

    ShownView { id: view; map: bar.map }

    // In an item that is too low for all, the bar becomes thinner first, and then the letters smaller.
    QtObject {
        id: lines

        readonly property real fullHeight: Math.ceil(letters.height)
        readonly property real fullThickness: bar.width * 0.05
        readonly property real leastThickness: Math.min(3, fullThickness)
        readonly property real rounding: 1 // smaller letters have lines of whole pixels, too
        readonly property real textScale: Math.max(0.5, Math.min(1, (bar.height / 2 - leastThickness - rounding) / fullHeight))
        readonly property real thickness: textScale < 1 ? leastThickness : Math.min(fullThickness, bar.height / 2 - fullHeight)
    }

    QtObject {
        id: ground

        readonly property LinearUnit meter: LinearUnit {}
        readonly property real available: isShown() ? bar.width * metersPerPixel() : NaN
        readonly property real meters: roundLength(available)
        readonly property real barWidth: meters > 0 ? bar.width * meters / available : bar.width
        readonly property real textScale: Math.min(lines.textScale, meters > 0 ? Math.max(0.5, textScaleFor(meters)) : 1)
        // The bar begins at the middle of its "0".
        readonly property real start: Math.ceil(widthOf(number(0, meters)) / 2)

        // While the map changes, the view still has the resolution of the former one.
        function isShown() {
            return !!bar.map && view.resolution > 0
        }

        // The longest one whose numbers fit in full size, or in the largest size that there is.
        function roundLength(most) {
            if (!(most > 0))
                return NaN
            const power = Math.pow(10, Math.floor(Math.log10(most)))
            const lengths = [5, 3, 2, 1, 0.5, 0.3, 0.2].map(step => step * power).filter(length => length <= most)
            const scales = lengths.map(textScaleFor)
            return lengths[scales.indexOf(Math.max(...scales))]
        }

        // By how much the numbers of a bar for `length` have to shrink: the one in the middle must end
        // before the last one begins, and the unit within the item.
        function textScaleFor(length) {
            const shownWidth = bar.width * length / available
            const [first, middle, last] = [0, 0.5, 1].map(share => letters.advanceWidth(number(share, length)) / 2)
            const outside = first + last + letters.advanceWidth(unit(length))
            return Math.min(1, shownWidth / 2 / (middle + last + 5), (bar.width - shownWidth) / (outside + 2))
        }

        function widthOf(text) {
            return letters.advanceWidth(text) * textScale
        }

        // Map units would be wrong: Web Mercator doubles lengths at 60 degrees north.
        function metersPerPixel() {
            const map = bar.map
            if (map.spatialReference.coordinateSystemType === Enums.SpatialReferenceTypeLocal)
                return view.resolution * map.spatialReference.unit.baseFactor
            const neighbour = map.toMapPoint(map.width / 2 + 1, map.height / 2)
            const way = view.center && neighbour && view.center.geodesicDistance(neighbour, meter)
            return way ? way.distance : NaN
        }

        // Web Mercator stretches the ground by the hyperbolic cosine of this angle.
        function scale() {
            const map = bar.map
            const isStretched = view.center && map.spatialReference.isAnyWebMercator
            return map.mapScale / (isStretched ? Math.cosh(view.center.y / 6378137) : 1)
        }

        function wholeNumber(value) {
            return Math.round(value).toLocaleString(Qt.locale(), "f", 0)
        }

        function number(share, length) {
            const value = Number((share * length / (length >= 1000 ? 1000 : 1)).toPrecision(3))
            const decimals = (String(value).split(".")[1] || "").length
            return length > 0 ? value.toLocaleString(Qt.locale(), "f", decimals) : ""
        }

        // Metres, or kilometres. The mark keeps it to the right of its number also in Arabic, where it would
        // stand beside the number in the middle.
        function unit(length) {
            return length > 0 ? "\u200e " + (length >= 1000 ? qsTr("km") : qsTr("m")) : ""
        }
    }

    FontMetrics {
        id: letters
        font { pointSize: 10; bold: true }
    }

    component Caption: Text {
        width: bar.width
        font { pointSize: 10; bold: true }
        style: Text.Outline
        styleColor: "#c0ffffff"
    }

    // The bar can be read on a dark map, too.
    Rectangle {
        x: -4
        width: bar.width + 8
        height: column.height
        radius: 4
        color: "#a0ffffff"
    }

    Column {
        id: column

        // The numbers stand at their places on the bar in every language.
        LayoutMirroring.enabled: false
        LayoutMirroring.childrenInherit: true

        Caption {
            objectName: "ratio"
            text: ground.isShown() ? [1, ground.scale()].map(ground.wholeNumber).join(":") : ""
            font.pointSize: 10 * lines.textScale
            horizontalAlignment: Text.AlignHCenter
            fontSizeMode: Text.HorizontalFit
            minimumPointSize: 5
            elide: Text.ElideRight
        }

        Item {
            objectName: "bar"
            x: ground.start
            width: ground.barWidth
            height: segments.height

            Grid {
                id: segments
                columns: 4

                Repeater {
                    model: 8

                    Rectangle {
                        width: ground.barWidth / 4
                        height: lines.thickness
                        color: (index + Math.floor(index / 4)) % 2 ? "white" : "black"
                    }
                }
            }
            Rectangle { anchors.fill: parent; color: "transparent"; border.color: "black" }
        }

        Item {
            width: bar.width
            height: childrenRect.height

            Repeater {
                model: 3

                // Its number has its middle at its mark.
                Caption {
                    readonly property string number: ground.number(index / 2, ground.meters)

                    objectName: "distance" + index
                    x: ground.start + ground.barWidth * index / 2 - ground.widthOf(number) / 2
                    width: implicitWidth
                    font.pointSize: 10 * ground.textScale
                    text: index < 2 ? number : number + ground.unit(ground.meters)
                    horizontalAlignment: Text.AlignLeft
                }
            }
        }
    }

    MouseArea {
        anchors.fill: parent
        onClicked: bar.clicked()
        onDoubleClicked: bar.doubleClicked()
    }
}
