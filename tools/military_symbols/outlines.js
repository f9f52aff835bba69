// Turns SVG path data and texts into runs of points.
"use strict";

const fs = require("fs");
const opentype = require("opentype.js");
const svgpath = require("svgpath");

// Letters become outlines, so that they fit their frames whatever fonts a device has.
const font = opentype.parse(new Uint8Array(fs.readFileSync(
    require.resolve("@fontsource/arimo/files/arimo-latin-700-normal.woff"))).buffer);

function distanceToChord([x, y], [ax, ay], [bx, by]) {
    const square = (bx - ax) ** 2 + (by - ay) ** 2;
    const along = square ? ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / square : 0;
    const share = Math.min(1, Math.max(0, along));
    return Math.hypot(x - ax - share * (bx - ax), y - ay - share * (by - ay));
}

// Douglas and Peucker's thinning.
function thinned(points, tolerance) {
    let worst = 0;
    let at = 0;
    for (let i = 1; i < points.length - 1; ++i) {
        const distance = distanceToChord(points[i], points[0], points.at(-1));
        if (distance > worst)
            [worst, at] = [distance, i];
    }
    if (worst <= tolerance)
        return [points[0], points.at(-1)];
    return [...thinned(points.slice(0, at + 1), tolerance).slice(0, -1),
            ...thinned(points.slice(at), tolerance)];
}

// The points of a Bézier curve of any degree, without its first.
function flattened(controls, tolerance) {
    const pointAt = (points, t) => points.length === 1 ? points[0] : pointAt(
        points.slice(1).map((end, i) => end.map((value, axis) => points[i][axis] * (1 - t) + value * t)), t);
    return thinned(Array.from({length: 49}, (_, i) => pointAt(controls, i / 48)), tolerance).slice(1);
}

// The subpaths as {points, closed}, transformed by an SVG transform list. Curves stay within
// `tolerance` of the result's units.
function subpaths(data, tolerance, transform = "") {
    const result = [];
    const path = svgpath(data).abs().unshort().unarc().transform(transform);
    path.iterate(([command, ...numbers], _, x, y) => {
        if (command === "M")
            return void result.push({points: [numbers], closed: false});
        if (result.at(-1).closed)
            result.push({points: [[x, y]], closed: false});
        const {points} = result.at(-1);
        if (command === "Z") {
            result.at(-1).closed = true;
        } else if (command === "H" || command === "V") {
            points.push(command === "H" ? [numbers[0], y] : [x, numbers[0]]);
        } else {
            const pairs = numbers.flatMap((value, i) => i % 2 ? [] : [[value, numbers[i + 1]]]);
            points.push(...(command === "L" ? pairs : flattened([[x, y], ...pairs], tolerance)));
        }
    });
    return result.filter(({points}) => points.length > 1);
}

function circle(x, y, radius) {
    const half = `a${radius},${radius} 0 0 1`;
    return `M${x - radius},${y} ${half} ${2 * radius},0 ${half} ${-2 * radius},0 z`;
}

// The path data of a text, with y downwards. `anchor` and `baseline` are as in SVG.
function lettering(text, x, y, size, anchor = "middle", baseline = "middle") {
    const scale = size / font.unitsPerEm;
    const glyphs = [...text].map(letter => font.charToGlyph(letter));
    if (glyphs.some(glyph => glyph.index === 0))
        throw new Error(`The font lacks a letter of "${text}"`);
    const width = scale * glyphs.reduce((sum, glyph) => sum + glyph.advanceWidth, 0);
    let left = x - width * {start: 0, middle: 0.5, end: 1}[anchor];
    const base = y + (baseline === "middle" ? scale * font.tables.os2.sxHeight / 2 : 0);
    return glyphs.flatMap(glyph => {
        const {commands} = glyph.getPath(left, base, size);
        left += scale * glyph.advanceWidth;
        return commands.map(c => c.type + [c.x1, c.y1, c.x2, c.y2, c.x, c.y].filter(Number.isFinite).join(" "));
    }).join(" ");
}

module.exports = {subpaths, circle, lettering};
