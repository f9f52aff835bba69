// The 72 parts that the rule engines add to a symbol for the 2nd, 4th, 11th and 12th character of
// its code.
//
// Their keys don't tell the frame, so each has one place that suits all frames: those lie between
// x = 25 and 175, and the ones that can have such parts between y = 28 and 172 (see points.js).
"use strict";

const cim = require("./cim");
const {atShare, onRing, drawn, filled} = require("./line_parts");
const {circle, lettering} = require("./outlines");
const {pointSymbol, pointsPerUnit} = require("./points");
const svgpath = require("svgpath");

const line = (d, more) => ({type: "path", d, fill: false, stroke: "black", ...more});
const solid = d => ({type: "path", d, fill: "black", stroke: false});

// The marks of echelons lie around (0, 0), and within the task force's bracket.
function row(count, pitch, mark) {
    return Array.from({length: count}, (_, i) => mark((i - (count - 1) / 2) * pitch)).join(" ");
}
const dots = count => ({d: row(count, 26, x => circle(x, 2, 9)), width: 26 * count, isSolid: true});
const bars = count => ({d: row(count, 18, x => `M${x},-12 v24`), width: 18 * count});
function crosses(count) {
    const pitch = Math.min(30, 102 / count);
    const half = pitch * 0.38;
    return {d: row(count, pitch, x => `M${x - half},-12 l${2 * half},24 m0,-24 l${-2 * half},24`),
            width: pitch * count};
}

const echelons = [
    ["SA", "TEAM/CREW", {d: circle(0, 0, 11) + " M-18,11 L18,-11", width: 40}],
    ["SB", "SQUAD", dots(1)],
    ["SC-", "SECTION", dots(2)],
    ["SD-", "PLATOON/DETACHMENT", dots(3)],
    ["SE-", "COMPANY/BATTERY/TROOP", bars(1)],
    ["SFF", "BATTALION/SQUADRON", bars(2)],
    ["SG", "REGIMENT/GROUP", bars(3)],
    ["SH", "BRIGADE", crosses(1)],
    ["SI", "DIVISION", crosses(2)],
    ["SJ", "CORPS", crosses(3)],
    ["SK", "ARMY", crosses(4)],
    ["SL", "ARMY GROUP/FRONT", crosses(5)],
    ["SM", "REGION", crosses(6)],
    ["SN", "COMMAND", {d: row(2, 34, x => `M${x - 12},0 h24 M${x},-12 v24`), width: 68}],
];

// These hang from y = 0.
const wheels = (...places) => places.map(x => circle(x, 9, 8)).join(" ");
const track = left => `M${left},1 H142 c11,0 11,16 0,16 H${left} c-11,0 -11,-16 0,-16 z`;
const blocks = (...places) => places.map(x => `M${x - 6},2 h12 v12 h-12 z`).join(" ");
const lozenges = (...places) => places.map(x => `M${x},0 l8,8 -8,8 -8,-8 z`).join(" ");
const mobilities = [
    ["SMO", "WHEELED, LIMITED CROSS COUNTRY", line("M53,1 H147 " + wheels(58, 142))],
    ["SMP", "WHEELED, CROSS COUNTRY", line("M53,1 H147 " + wheels(58, 100, 142))],
    ["SMQ", "TRACKED", line(track(58))],
    ["SMR", "WHEELED AND TRACKED", line(wheels(58) + track(83))],
    ["SMS", "TOWED", line(`M66,4 H134 ${circle(58, 4, 8)} ${circle(142, 4, 8)}`)],
    ["SMT", "RAIL", line("M53,1 H147 " + wheels(58, 74, 126, 142))],
    ["SMU", "OVER SNOW", line("M50,-6 l10,10 H150")],
    ["SMV", "SLED", line("M143,-10 c12,0 12,14 0,14 H57 c-12,0 -12,-14 0,-14")],
    ["SMW", "PACK ANIMALS", line("M80,17 l10,-14 10,14 10,-14 10,14")],
    ["SMX", "BARGE", line("M52,1 H148 c0,18 -96,18 -96,0 z")],
    ["SMY", "AMPHIBIOUS", line("M58,9" + " c0,-9 12,-9 12,0 c0,9 12,9 12,0".repeat(3) + " c0,-9 12,-9 12,0")],
    ["SNS", "SHORT TOWED ARRAY", [line("M50,8 H150"), solid(blocks(55, 145) + lozenges(100))]],
    ["SNL", "LONG TOWED ARRAY", [line("M50,8 H150"), solid(blocks(55, 100, 145) + lozenges(77, 123))]],
];

const bar = fill => line("M47,196 H153 v16 H47 z", {fill});
const letter = text => solid(lettering(text, 177, 33, 38, "start", "alphabetic"));
const others = [
    ["SC", "CONDITION: FULLY CAPABLE", bar("rgb(0,255,0)")],
    ["SD", "CONDITION: DAMAGED", bar("rgb(255,255,0)")],
    ["SX", "CONDITION: DESTROYED", bar("rgb(255,0,0)")],
    ["SF", "CONDITION: FULL TO CAPACITY", bar("rgb(0,180,240)")],

    // The bracket stands on the lowest frame, beside the pointed ones, and in line with the square.
    ["SE", "TASK FORCE INDICATOR", line("M45,50 V-10 H155 V50")],
    ["SF-", "FEINT/DUMMY INDICATOR", line("M25,28 L100,-47 175,28", {strokedasharray: "9,7"})],

    // The arm of a staff lies on the side of a ground frame, and reaches out to the narrower ones.
    ["HQ_F", "HEADQUARTERS STAFF (Friend)", line("M67,150 H25 V250")],
    ["HQ_H", "HEADQUARTERS STAFF (Hostile)", line("M45,117 L28,100 M28,100 V260")],
    ["HQ_N", "HEADQUARTERS STAFF (Neutral)", line("M45,150 V250")],
    ["HQ_U", "HEADQUARTERS STAFF (Unknown)", line("M30.75,100 V260")],
    ["SINSTALLF", "INSTALLATION INDICATOR (Friend)", solid("M83,35 h34 V49 H83 z")],
    ["SINSTALLH", "INSTALLATION INDICATOR (Hostile)", solid("M83,45 V18 h34 V45 L100,28 z")],
    ["SINSTALLN", "INSTALLATION INDICATOR (Neutral)", solid("M83,32 h34 V44 H83 z")],
    ["SINSTALLU", "INSTALLATION INDICATOR (Unknown)", solid("M83,34 V18 h34 V34 L100,30 z")],
    ["EX_F", "EXERCISE INDICATOR", letter("X")],
    ["JOKER", "JOKER INDICATOR", letter("J")],
    ["FAKER", "FAKER INDICATOR", letter("K")],
];

// On a line, the marks stand in a white gap.
function echelonShapes({d, width, isSolid}) {
    const scale = 1.25 * pointsPerUnit;
    const half = width * scale / 2 + 1.5;
    const marks = svgpath(d).scale(scale, -scale).toString();
    return [filled(`M${-half},-5 H${half} V5 H${-half} z`, cim.white), isSolid ? filled(marks) : drawn(marks)];
}

// Each is {key, name, kind, content}.
function modifiers() {
    const point = (key, name, drawing) => ({key, name, kind: "Point", content: pointSymbol(drawing)});
    const moved = (x, y, drawing) => ({type: "translate", x, y, draw: [drawing]});
    return [
        ...echelons.flatMap(([key, name, mark]) => [
            point(key, `ECHELON: ${name}`, moved(100, 9, mark.isSolid ? solid(mark.d) : line(mark.d))),
            {key: key + "/L", name: `ECHELON ON A LINE: ${name}`, kind: "Line",
             content: cim.symbol("Line", atShare(0.5, echelonShapes(mark))(cim.black))},
            {key: key + "/A", name: `ECHELON ON AN AREA: ${name}`, kind: "Polygon",
             content: cim.symbol("Polygon", onRing(echelonShapes(mark))(cim.black))},
        ]),
        ...mobilities.map(([key, name, drawing]) => point(key, `MOBILITY: ${name}`, moved(0, 173, drawing))),
        ...others.map(([key, name, drawing]) => point(key, name, drawing)),
    ];
}

module.exports = {modifiers};
