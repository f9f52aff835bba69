// The pieces of CIM JSON that the dictionaries are made of. Colours are [red, green, blue, alpha].
"use strict";

const black = [0, 0, 0, 255];
const white = [255, 255, 255, 255];

const fill = color => ({type: "CIMFill", pattern: {type: "CIMSolidPattern", color}});

const stroke = (color, width, more = {}) =>
    ({type: "CIMSolidStroke", color, width, capStyle: "Butt", joinStyle: "Miter", ...more});

const effect = (name, properties) => ({type: "CIMGeometricEffect" + name, ...properties});
const dashes = (...dashTemplate) => effect("Dashes", {dashTemplate});

// `kind` is Point, Line or Polygon. The layers are given in the order of drawing.
const symbol = (kind, layers) => ({type: `CIM${kind}Symbol`, symbolLayers: layers.toReversed()});

const same = (a, b) => a[0] === b[0] && a[1] === b[1];
const closedRing = points => same(points[0], points.at(-1)) ? points : [...points, points[0]];
const edgesOf = ring => ring.slice(1).map((end, i) => [ring[i], end]);
const areaOf = ring => edgesOf(ring).reduce((sum, [a, b]) => sum + a[0] * b[1] - b[0] * a[1], 0) / 2;

function contains(ring, [x, y]) {
    return edgesOf(ring).filter(([a, b]) => (a[1] > y) !== (b[1] > y) &&
        x < a[0] + (y - a[1]) / (b[1] - a[1]) * (b[0] - a[0])).length % 2 === 1;
}

function boxesOverlap(a, b) {
    const isBefore = (first, second, axis) =>
        Math.max(...first.map(point => point[axis])) <= Math.min(...second.map(point => point[axis]));
    return [0, 1].every(axis => !isBefore(a, b, axis) && !isBefore(b, a, axis));
}

// SVG fills by winding number and a polygon by parity. The two agree once rings that overlap while
// running the same way lie in different polygons.
function polygonsOf(rings) {
    const polygons = [];
    for (const ring of rings.toSorted((a, b) => Math.abs(areaOf(b)) - Math.abs(areaOf(a)))) {
        const turn = Math.sign(areaOf(ring));
        const windingIn = polygon => polygon
            .filter(other => ring.filter(point => contains(other, point)).length > ring.length / 2)
            .reduce((sum, other) => sum + Math.sign(areaOf(other)), 0);
        const home = polygons.find(polygon => turn !== 0 && windingIn(polygon) === -turn) ??
            polygons.find(polygon => polygon.every(other => !boxesOverlap(ring, other)));
        if (home)
            home.push(ring);
        else
            polygons.push([ring]);
    }
    return polygons;
}

// The marker graphics that paint subpaths with a fill layer, a stroke layer or both.
function graphics(subpaths, fillLayer, strokeLayer) {
    const graphic = (geometry, kind, ...layers) =>
        ({type: "CIMMarkerGraphic", geometry, symbol: symbol(kind, layers)});
    const isRing = ({points, closed}) => closed && closedRing(points).length > 3;
    const rings = subpaths.map(({points}) => closedRing(points)).filter(ring => ring.length > 3);
    const polygons = fillLayer ? polygonsOf(rings) : [];
    if (strokeLayer && polygons.length === 1 && subpaths.every(isRing))
        return [graphic({rings: polygons[0]}, "Polygon", fillLayer, strokeLayer)];

    const result = polygons.map(polygon => graphic({rings: polygon}, "Polygon", fillLayer));
    if (strokeLayer) {
        const closed = subpaths.filter(isRing).map(({points}) => closedRing(points));
        const open = subpaths.filter(subpath => !isRing(subpath)).map(({points}) => points);
        if (closed.length > 0)
            result.push(graphic({rings: closed}, "Polygon", strokeLayer));
        if (open.length > 0)
            result.push(graphic({paths: open}, "Line", strokeLayer));
    }
    return result;
}

// The subpaths with their coordinates rounded to that many decimals.
function rounded(subpaths, decimals) {
    return subpaths.map(({points, closed}) => ({
        closed,
        points: points.map(point => point.map(value => Number(value.toFixed(decimals)) + 0))
            .filter((point, i, all) => i === 0 || !same(point, all[i - 1])),
    })).filter(({points}) => points.length > 1);
}

module.exports = {black, white, fill, stroke, effect, dashes, symbol, graphics, rounded};
