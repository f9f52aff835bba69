// Point symbols, from the drawing instructions of milsymbol. Those use a square of 200 units with
// y downwards, whose centre is the symbol's position.
"use strict";

const milsymbol = require("milsymbol");
const cim = require("./cim");
const {subpaths, circle, lettering} = require("./outlines");

const pointsPerUnit = 0.24; // a friendly unit's frame is 36 by 24 points
const steps = 10;           // per unit: whole numbers are the quickest to read

function colorOf(text, opacity = 1) {
    const channels = {black: [0, 0, 0], red: [255, 0, 0]}[text] ?? text.match(/\d+/g).map(Number);
    return [...channels, Math.round(255 * opacity)];
}

function pathDataOf(shape) {
    switch (shape.type) {
    case "path":
        return shape.d;
    case "circle":
        return circle(shape.cx, shape.cy, shape.r);
    case "text":
        return lettering(String(shape.text), shape.x, shape.y, shape.fontsize,
                         shape.textanchor ?? "start", shape.alignmentBaseline ?? "alphabetic");
    }
    throw new Error(`Unknown drawing instruction "${shape.type}"`);
}

// `outer` is what the groups around the instruction hand down to it.
function graphicsOf(instruction, outer) {
    if (Array.isArray(instruction))
        return instruction.flatMap(part => graphicsOf(part, outer));
    if (!instruction)
        return [];

    const style = {...outer, fill: instruction.fill ?? outer.fill};
    if (instruction.stroke !== undefined) {
        style.stroke = instruction.stroke;
        style.width = (instruction.strokewidth ?? 4) * (instruction.non_scaling_stroke ?? 1);
    }
    if (instruction.type === "translate") {
        style.transform += ` translate(${instruction.x},${instruction.y})`;
        return graphicsOf(instruction.draw, style);
    }
    if (instruction.type === "scale") {
        style.transform += ` scale(${instruction.factor})`;
        style.scale *= instruction.factor;
        return graphicsOf(instruction.draw, style);
    }

    const length = value => Math.round(value * style.scale);
    const pattern = instruction.strokedasharray?.split(",").map(length);
    return cim.graphics(
        cim.rounded(subpaths(pathDataOf(instruction), 0.15 * steps, style.transform), 0),
        style.fill && cim.fill(colorOf(style.fill, instruction.fillopacity)),
        style.stroke && style.width > 0 &&
            cim.stroke(colorOf(style.stroke), length(style.width), pattern && {effects: [cim.dashes(...pattern)]}));
}

// Null for instructions that draw nothing.
function pointSymbol(instructions) {
    const half = 100 * steps;
    const markerGraphics = graphicsOf(instructions, {
        transform: `scale(${steps},${-steps}) translate(-100,-100)`, scale: steps, fill: "black"});
    return markerGraphics.length === 0 ? null : cim.symbol("Point", [{
        type: "CIMVectorMarker",
        size: 200 * pointsPerUnit,
        frame: {xmin: -half, ymin: -half, xmax: half, ymax: half},
        scaleStrokesAndFills: true,
        markerGraphics,
    }]);
}

// The frame and icon of a key of ten characters; null for one that milsymbol cannot draw.
function icon(key, standard) {
    const drawing = new milsymbol.Symbol(key + "-----", {standard});
    return drawing.isValid() ? pointSymbol(drawing.drawInstructions) : null;
}

module.exports = {pointsPerUnit, pointSymbol, icon};
