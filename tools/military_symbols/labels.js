// Label rules, each {symbol, expression, placement}. Attribute names match in any letter case.
"use strict";

const cim = require("./cim");

const rowHeight = 9.5; // points

function rule(expression, placement, xOffset = 0, yOffset = 0) {
    return {
        expression,
        symbol: {
            type: "CIMTextSymbol", fontFamilyName: "DejaVu Sans", height: 8, xOffset, yOffset,
            symbol: cim.symbol("Polygon", [cim.fill(cim.black), cim.stroke(cim.white, 1)]),
        },
        placement: {type: "CIMTrelinLabelPlacementProperties", primaryOffset: 2, ...placement},
    };
}

const nearPoint = (side, expression, xOffset, yOffset) =>
    rule(expression, {featureType: "Point", pointPlacementMethod: side + "Point"}, xOffset, yOffset);

// Five rows on either side of a frame, as both standards have them.
const column = (side, names) => names.map((name, row) => {
    const clearsExerciseLetter = side === "EastOf" && row === 0;
    return nearPoint(side, `[${name}]`, clearsExerciseLetter ? 10 : 0, (2 - row) * rowHeight);
});
const framed = [
    ...column("WestOf", ["dtg", "altitudeDepth", "type", "uniqueDesignation", "speed"]),
    ...column("EastOf", ["reinforcedReduced", "staffComments", "additionalInformation", "higherFormation",
                         "evaluationRating"]),
    nearPoint("NorthOf", "[quantity]"),
];

const tacticalPoint = [
    nearPoint("EastOf", "[uniqueDesignation]"),
    nearPoint("NorthOf", "[additionalInformation]"),
    nearPoint("WestOf", "[dtg]"),
];

// Texts stay level: along a line that runs westwards they would stand on their heads.
const nearLine = (expression, constrainOffset, placementMethod, primaryOffset) => rule(expression, {
    featureType: "Line", linePlacementMethod: "OffsetHorizontalFromLine", constrainOffset, primaryOffset,
    offsetAlongLineProperties: {type: "CIMTrelinOffsetAlongLineProperties", placementMethod},
});

const named = title => `${title} [uniqueDesignation]`.trim();

// The gap leaves room for an echelon.
const lineMiddle = (title = "") => [
    nearLine(named(title), "AboveLine", "BestPositionAlongLine", 6),
    nearLine("[additionalInformation]", "BelowLine", "BestPositionAlongLine", 6),
];

const lineEnds = title => ["BeforeStartOfLine", "AfterEndOfLine"].map(end => nearLine(named(title), "AboveLine", end, 0));

const onLine = title => [rule(named(title), {featureType: "Line", linePlacementMethod: "CenteredHorizontalOnLine"})];

const inArea = (expression, row) =>
    rule(expression, {featureType: "Polygon", polygonPlacementMethod: "HorizontalInPolygon"}, 0, -row * rowHeight);
const area = (title = "") => [inArea(named(title), 0), inArea("[additionalInformation]", 1), inArea("[dtg]", 2)];

module.exports = {framed, tacticalPoint, lineMiddle, lineEnds, onLine, area};
