// The parts that line and area symbols are put together from. A part is a function from the
// identity's colour to symbol layers.
//
// Shapes are SVG path data, with x along the line and y to its left. They are measured in points,
// but those of the parts "on the ground" in the width that the geometry carries on its first vertex.
"use strict";

const cim = require("./cim");
const {subpaths, lettering} = require("./outlines");

const lineWidth = 1.5;
const dashed = cim.dashes(7, 4);

// The points that stand for a width on the ground where a geometry has none, as in a legend.
const nominalWidth = 5;

const drawn = d => ({d, isDrawn: true});
const filled = (d, color) => ({d, isFilled: true, color});

function marker(shapes, color, placement, scale = 1) {
    const markerGraphics = [shapes].flat().flatMap(shape => cim.graphics(
        cim.rounded(subpaths(shape.d, 0.02, `scale(${scale}) ${shape.transform ?? ""}`), 3),
        shape.isFilled && cim.fill(shape.color ?? color),
        shape.isDrawn && cim.stroke(color, lineWidth, {capStyle: "Round", joinStyle: "Round"})));
    return {
        type: "CIMPlacedPointSymbols",
        pointSymbolPlacementEffect: placement,
        pointSymbol: cim.symbol("Point", [{type: "CIMVectorMarker", markerGraphics}]),
    };
}

const placement = (name, properties) =>
    ({type: "CIMPointSymbolPlacement" + name, angleToLine: true, ...properties});

// The line itself, after these effects.
const line = (...effects) => color =>
    [cim.stroke(color, lineWidth, {joinStyle: "Round", ...(effects.length > 0 && {effects})})];
const offset = distance => cim.effect("Offset", {offset: distance, joinStyle: "Miter"});
const cut = (beginCut, endCut) => cim.effect("CutCurve", {beginCut, endCut});
const wave = (waveform, period, amplitude) => cim.effect("Wave", {waveform, period, amplitude});

// The same part on what these effects make of the geometry.
const after = (effects, part) => color =>
    part(color).map(layer => ({...layer, effects: [...effects, ...(layer.effects ?? [])]}));

// At a share of each path's length, from 0 to 1.
const atShare = (share, shapes, angleToLine = true) => color => [marker(shapes, color,
    placement("Decorations", {positionArray: [share], positionAsRatio: true, angleToLine}))];
const onRing = shapes => color => [marker(shapes, color, placement("OnLine", {relativeTo: "LineMiddle"}))];
const atCenter = shapes => color =>
    [marker(shapes, color, {type: "CIMFillPlacementPolygonCenter", method: "LabelPoint"})];

// At both ends, with x pointing away from the line.
const atEnds = shapes => color => [marker(shapes, color, placement("AtExtremities", {extremityPlacement: "Both"}))];

const repeated = (step, shapes) => color => [marker(shapes, color,
    placement("AlongLineSameSize", {placementTemplate: [step], endings: "WithHalfGap"}))];

const hatched = color => [{type: "CIMFill", pattern: {
    type: "CIMHatchPattern", rotation: 45, separation: 8,
    lineSymbol: cim.symbol("Line", [cim.stroke(color, 0.75)])}}];

// Upright letters in a white gap of the line.
function letters(text, share = 0.5) {
    const half = 3.6 * text.length + 1.5;
    return atShare(share, [filled(`M${-half},-5.5 H${half} V5.5 H${-half} z`, cim.white),
                           {...filled(lettering(text, 0, 3.5, 10, "middle", "alphabetic")), transform: "scale(1,-1)"}],
                   false);
}

// The outline of an arrow whose shaft has the width on the ground.
const arrowEffect = (type, width = nominalWidth) => cim.effect("Arrow", {geometricEffectArrowType: type, width});

// Markers and cuts follow the width on the ground only in a symbol that has an arrow, though it
// need not be drawn.
const groundScale = color => [cim.stroke(color, lineWidth, {enable: false, effects: [arrowEffect("OpenEnded")]})];

// `origin` is "LineBeginning", "LineMiddle" or "LineEnd". A marker `distance` from an end is left
// out on a line that is shorter than that.
const onGround = (origin, shapes, distance = 0) => color => [marker(shapes, color,
    placement("OnLine", {relativeTo: origin, startPointOffset: distance * nominalWidth}), nominalWidth)];
const cutOnGround = (begin, end) => cut(begin * nominalWidth, end * nominalWidth);

// Lines beside a straight axis, that many widths to its left.
//
// No effect offsets a line by a width on the ground, so they are laid in pieces from both ends. The
// pieces double in length, and each is anchored at its inner end: those that would overshoot are
// left out, and the rest reach the middle of any axis up to 96 widths long.
function beside(sides) {
    const joints = [0, 0.125, 0.25, 0.5, 1, 2, 4, 8, 16, 24, 32, 40, 48];
    return color => joints.slice(1).flatMap((to, i) => {
        const piece = x => drawn(sides.map(y => `M0,${y} H${x}`).join(" "));
        const length = to - joints[i];
        return [...onGround("LineBeginning", piece(-length), to)(color), ...onGround("LineEnd", piece(length), to)(color)];
    });
}

// The same in dashes. These pieces are laid from the middle outwards: where two runs of dashes
// overlapped, they would fill each other's gaps.
function dashedBeside(sides) {
    const joints = [0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5, 4, 5, 6, 7, 8, 10, 12, 14, 16, 20, 24, 28, 32];
    const dashesAt = (places, side) => drawn(places.flatMap(x => sides.map(y => `M${x},${y * side} h0.28`)).join(" "));
    const half = side => color => joints.slice(1).flatMap((to, i) => {
        const places = Array.from({length: 2 * (to - joints[i])}, (_, k) => -0.39 - k / 2);
        return onGround("LineMiddle", dashesAt(places, side), to)(color);
    });
    const parts = [half(1), after([cim.effect("Reverse", {reverse: true})], half(-1)),
                   onGround("LineBeginning", dashesAt([0], 1)), onGround("LineEnd", dashesAt([-0.28], 1))];
    return color => parts.flatMap(part => part(color));
}

module.exports = {
    dashed, drawn, filled, line, offset, cut, wave, after, atShare, onRing, atCenter, atEnds, repeated,
    hatched, letters, arrowEffect, groundScale, onGround, cutOnGround, beside, dashedBeside,
};
