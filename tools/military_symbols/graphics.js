// The drawings of the tactical graphics that have more than one point.
//
// A row names its graphics by their category and function id in MIL-STD-2525C and in APP-6B. It
// draws the geometry that the rule engine derives from their control points, so the rows are
// grouped by the kind of that conversion.
"use strict";

const cim = require("./cim");
const labels = require("./labels");
const {circle} = require("./outlines");
const {
    dashed, drawn, filled, line, offset, cut, wave, after, atShare, atCenter, atEnds, repeated, hatched,
    letters, arrowEffect, groundScale, onGround, cutOnGround, beside, dashedBeside,
} = require("./line_parts");

// Without label rules, a graphic gets those of the default line or area.
const path = (parts, rules) => ({kind: "Line", parts, rules});
const area = (title, parts = [line()]) => ({kind: "Polygon", parts, rules: title && labels.area(title)});
const titled = (title, parts = [line()]) => path(parts, labels.lineEnds(title));
const route = (title, parts = [line()]) => path(parts, labels.lineMiddle(title));
const sized = (...parts) => path([groundScale, ...parts]);

const solid = line();
const broken = line(dashed);
const head = atShare(1, drawn("M-8,5 L0,0 -8,-5"));
const solidHead = atShare(1, filled("M-9,5 L1.5,0 -9,-5 z"));
const bowTie = atShare(0.4, drawn("M-8,4 L8,-4 V4 L-8,-4 z"));
const zigzag = [after([cut(12, 16)], line(wave("Triangle", 5, 10))),
                line(cim.effect("CutCurve", {beginCut: 12, endCut: 16, invert: true}))];
const lightning = line(cim.effect("Jog", {length: 12, position: 45, angle: 40}));
const teeth = (make, side = 1) => repeated(12, make(`M-5,0 L0,${8 * side} 5,0 z`));
const ticks = repeated(9, drawn("M0,0 V6"));
const bumps = side => repeated(12, drawn(`M-6,${side} c0,${8 * side} 12,${8 * side} 12,0`));
const battlements = line(wave("Square", 7, 7));
const cross = (x = 0) => `M${x - 3.5},-4 l7,8 m0,-8 l-7,8`;
const loops = repeated(11, drawn(circle(0, 4, 4)));
const corridor = title => path([line(offset(9)), line(offset(-9))], labels.onLine(title));

// These are sized on the ground.
const atStart = d => onGround("LineBeginning", drawn(d));
const atEnd = (d, distance) => onGround("LineEnd", drawn(d), distance);
const barbs = (...sides) => sides.map(y => `M-0.3,${y + 0.2} L0,${y} -0.3,${y - 0.2}`).join(" ");
const axis = (type, ...effects) => line(arrowEffect(type), ...effects);
const crossbar = "M0,-1 V1";
const bracket = [beside([1, -1]), atStart(crossbar)];
const feintMarks = "M-0.9,1.25 l0.3,-0.3 m0.15,-0.15 l0.3,-0.3 m0.15,-0.15 L0.35,0 0,-0.35 m-0.15,-0.15 l-0.3,-0.3 m-0.15,-0.15 l-0.3,-0.3";
const tripleArrow = [
    atStart(crossbar + " M0,0 H-0.5"),
    beside([1]), atEnd(barbs(1)),
    line(cutOnGround(0, 0.4)), atEnd(barbs(0), 0.4),
    after([cutOnGround(0, 0.8)], beside([-1])), atEnd(barbs(-1), 0.8),
];
const hook = text => sized(solid, head, atStart("M0,0 A0.5,0.5 0 0 1 0,-1"), letters(text));
const security = text => path([after([cut(8, 0)], lightning), head, letters(text, 0.2)]);

const rows = [
    // Polylines.
    ["GGLB", "CMGLBGF CMGLBGK CMGLBL CMGLBF CMGLBR", path([solid])],
    ["", "CMGLBGO CMGLBGS", path([broken])],
    ["GGLF", "CMGLF", path([bumps(1)])],
    ["GGLC", "CMGLL", path([repeated(12, drawn("M-6,7 c0,-8 12,-8 12,0 M-6,-7 c0,8 12,8 12,0"))])],
    ["GGLP", "CMGLP COLP", titled("PL")],
    ["GGLL", "COLN", titled("LL")],
    ["GDLF", "CMMDF CMMDFA", titled("FEBA")],
    ["", "CMMDFP", titled("FEBA", [broken])],
    ["GOLF", "CMOLF", titled("FINAL CL")],
    ["GOLL", "CMOLL", titled("LOA")],
    ["GOLT", "CMOLT", titled("LD")],
    ["GOLC", "CMOLC", titled("LD/LC")],
    ["GOLP", "CMOLP", titled("PLD", [broken])],
    ["GSLR", "CMSLR", titled("RL")],
    ["", "CMALIN", titled("IFF ON")],
    ["", "CMALIF", titled("IFF OFF")],
    ["FLCF", "CFLC", titled("FSCL")],
    ["FLCC", "CFLF", route("CFL", [broken])],
    ["FLCN", "CFLN", titled("NFL")],
    ["FLCR", "CFLR", titled("RFL")],
    ["FLCM", "", route("MFP")],
    ["FLT", "CFLT", path([solid, atEnds(drawn("M0,-5 V5"))])],
    ["FLTS", "CFLKT", route("SMOKE", [solid, atEnds(drawn("M0,-5 V5"))])],
    ["FLTF", "CFLTP", route("FPF", [solid, atEnds(drawn("M0,-5 V5"))])],
    ["GALC", "CMALC", corridor("AC")],
    ["GALM", "CMALM", corridor("MRR")],
    ["GALS", "CMALS", corridor("SAAFR")],
    ["GALU", "CMALU", corridor("UA")],
    ["GALL", "CMALL", corridor("LLTR")],
    ["SLRM", "CSLRM", route("MSR")],
    ["SLRA", "CSLRA", route("ASR")],
    ["SLRO", "CSLRO", route("MSR", [solid, atShare(0.2, drawn("M-10,-6 H10 l-4,2.5 m0,-5 l4,2.5"))])],
    ["SLRT", "CSLRT", route("MSR (ALT)", [solid, atShare(0.2, drawn("M-10,-6 H10 l-4,2.5 m0,-5 l4,2.5 M-6,-3.5 l-4,-2.5 4,-2.5"))])],
    ["SLRW", "CSLRW", route("MSR", [solid, atShare(0.2, drawn("M-10,-6 H10 l-4,2.5 m0,-5 l4,2.5 M10,-13 H-10 l4,2.5 m0,-5 l-4,2.5"))])],
    ["OB", "CMGLE", path([solid, letters("B")])],
    ["OBE", "CMGLEE", path([solid, letters("E")])],
    ["OBA", "CMGLEA", path([solid, letters("A")])],
    ["OBT", "CMGLET", path([solid, letters("T")])],
    ["OBO", "CMGLEO", path([solid, letters("O")])],
    ["MOGL", "CBOGL", path([solid, teeth(drawn)])],
    ["MOS", "CBOA", path([line(cut(14, 0)), atShare(0, drawn("M0,0 L7,10 14,0"))])],
    ["MOADU", "", path([solid, teeth(drawn)])],
    ["MOADC", "CBOATO", path([solid, teeth(filled)])],
    ["MOAR", "CBOATM", path([solid, repeated(20, filled("M-10,0 L-5,8 0,0 z " + circle(5, 5, 2.5)))])],
    ["MOAW", "CBOATW", path([repeated(18, drawn("M-9,0 H-5 L0,-8 5,0 H9"))])],
    ["MOWU", "CBOAWU", path([repeated(13, drawn(cross()))])],
    ["MOWS", "CBOAWS", path([solid, repeated(30, drawn(cross()))])],
    ["MOWD", "CBOAWD", path([solid, repeated(36, drawn(cross(-5) + cross(5)))])],
    ["MOWA", "CBOAWA", path([solid, repeated(13, drawn(cross()))])],
    ["MOWL", "CBOAWL", path([line(offset(-4)), repeated(13, drawn(cross()))])],
    ["MOWH", "CBOAWH", path([line(offset(4)), line(offset(-4)), repeated(13, drawn(cross()))])],
    ["MOWCS", "CBOAWC", path([solid, loops])],
    ["MOWCD", "CBOAWB", path([solid, line(offset(4)), loops])],
    ["MOWCT", "CBOAWR", path([solid, line(offset(8)), loops])],
    ["MSL", "CBSL", path([battlements])],
    ["MSW", "CBSW", path([solid, atShare(0, drawn("M0,0 V-9")), atShare(1, drawn("M0,0 V-9"))])],
    ["MBCF", "CBYCF", path([solid, atEnds(filled("M-9,5 L1.5,0 -9,-5 z"))])],
    ["MBCL MBCR", "CBYCL CBYCR", path([solid, atEnds(drawn("M7,5 L0,0 7,-5"))])],
    ["", "CMOLR", path([solid, head, letters("RAID")])],
    ["", "CMSLA", route("AIRHEAD LINE")],
    ["", "CBOAMN CBWM", path([solid])],

    // Arrows: the line ends at the tip.
    ["GOLKGS", "CMOLDS CMOLDG", path([solid, head])],
    ["", "CMOLDO CMOLDR", path([broken, head])],
    ["GOLKGM", "CMOLDM", path([line(cut(0, 5)), atShare(1, drawn("M-11,8 L0,0 -11,-8 V-4.5 L-5,0 -11,4.5 z"))])],
    ["GOLKA", "CMOLDF CMOLDE", path([solid, bowTie, head])],
    ["", "CMOLDY CMOLDT", path([broken, bowTie, head])],
    ["GPF", "CMDF", path([solid, head, atShare(1, drawn("M-7,9 l3,-2 m3,-2 l3,-2 m2.5,-1.7 L6.5,0 4.5,-1.3 M2,-3 l-3,-2 m-3,-2 l-3,-2"))])],
    ["TF", "TGF", path([...zigzag, head, letters("F", 0.04)])],
    ["MOEF", "CBOAEF", path([...zigzag, solidHead])],
    ["TA", "TGA", path([line(cut(20, 5), dashed), atShare(0, drawn("M0,-6 H14 L20,0 14,6 H0 z")),
                        atShare(1, drawn("M-11,8 L0,0 -11,-8 V-4.5 L-5,0 -11,4.5 z"))])],
    ["TAS", "TGAS", path([line(cut(20, 0)), atShare(0, drawn("M0,-6 H14 L20,0 14,6 H0 L5,0 z")), solidHead])],
    ["SLCM", "CSLCM", path([line(arrowEffect("Block", 9))])],
    ["SLCH", "CSLCH", path([after([cut(0, 9)], line(offset(4.5))), after([cut(0, 9)], line(offset(-4.5))),
                            atShare(0, drawn("M0,-4.5 V4.5")), atShare(1, drawn("M-9,-4.5 V4.5 M-9,0 L0,8 V-8 z"))])],

    // Arrows with an offset point, which gives the shaft's width.
    ["GOLAGS", "CMOLAS CMOLAE", path([axis("OpenEnded")])],
    ["", "CMOLAO CMOLAT", path([axis("OpenEnded", dashed)])],
    ["GOLAGM", "CMOLAM", path([axis("OpenEnded"), atEnd("M-1,0.5 L-0.5,0 -1,-0.5")])],
    ["GOLAV GOLAA", "CMOLAF CMOLAA", path([axis("Crossed")])],
    ["GOLAR", "CMOLAH", path([axis("Crossed"), atEnd("M-0.2,-0.6 h0.4 M0,-0.6 V0.6 M-0.15,0.4 L0,0.6 0.15,0.4", 1.866)])],
    ["GPA", "CMDA", path([axis("OpenEnded"), atEnd(feintMarks)])],
    ["TK", "TGK", path([axis("OpenEnded", dashed), letters("CATK")])],
    ["TKF", "TGKF", path([axis("OpenEnded", dashed), letters("CATK"),
                          atEnd("M-0.1,1.2 L0.25,0.9 V-0.9 L-0.1,-1.2 M0.25,0 H0.9 l-0.25,0.15 m0,-0.3 l0.25,0.15")])],

    // U and T shapes: from the rear to the middle of the front, whose half is the width.
    ["TB", "TGB", sized(solid, atEnd(crossbar), letters("B"))],
    ["MOEB", "CBOAEB", sized(solid, atEnd(crossbar))],
    ["TP", "TGP", sized(solid, atEnd(crossbar + barbs(0)), letters("P"))],
    ["TX", "TGX", sized(solid, beside([0.7, -0.7]), atEnd(crossbar + barbs(0.7, 0, -0.7)), letters("C"))],
    ["TH", "TGH", sized(...bracket, atEnd("M-0.15,1.2 l0.3,-0.4 M-0.15,-1.2 l0.3,0.4"), letters("B", 0))],
    ["TC", "TGC", sized(...bracket, atEnd("M0.15,1.2 l-0.3,-0.4 M0.15,-1.2 l-0.3,0.4"), letters("C", 0))],
    ["TY", "TGY", sized(...bracket, atEnd(barbs(1, -1)), letters("B", 0))],
    ["TJ", "TGJ", sized(solid, letters("ENY"), atEnd(barbs(0) + "M0,1 A1,1 0 0 0 0,-1" +
        [-90, -60, -30, 0, 30, 60, 90].map(degrees => {
            const [x, y] = [Math.cos(degrees * Math.PI / 180), Math.sin(degrees * Math.PI / 180)];
            return `M${x.toFixed(3)},${y.toFixed(3)} L${(0.8 * x).toFixed(3)},${(0.8 * y).toFixed(3)}`;
        }).join(" ")))],
    ["MBDE", "CBYOE", sized(...bracket, atEnd(barbs(1, -1)))],
    ["MBDD", "CBYOD", sized(beside([1, -1]), atEnd(barbs(1, -1)),
                            atStart("M0,-1 l-0.15,0.125" + " l0.3,0.25 l-0.3,0.25".repeat(3) + " l0.3,0.25 L0,1"))],
    ["MBDI", "CBYOI", sized(beside([1, -1]), atEnd(barbs(1, -1)), atStart("M0,1 V0.2 m-0.2,0 h0.4 M0,-1 V-0.2 m-0.2,0 h0.4"))],

    // Arrows with a tail, and triple arrows: from the middle of the base, whose half is the width.
    ["GOAF", "CMOOP", sized(solid, head, atStart("M-0.35,1.35 L0,1 V-1 L-0.35,-1.35"))],
    ["GSLA", "CMSGA", sized(line(cutOnGround(0.4, 0)), head, atStart("M0,1 Q0.8,0 0,-1" +
        [-0.8, -0.48, -0.16, 0.16, 0.48, 0.8].map(y => `M${(0.4 * (1 - y * y)).toFixed(3)},${y} h-0.35`).join(" ")))],
    ["TT", "TGT", sized(...tripleArrow, letters("D", 0.4))],
    ["MOED", "CBOAED", sized(...tripleArrow)],

    // Parallel lines: on both sides of the axis, or the axis and one to its left.
    ["GOLI MORA", "CMOLI CBOARS", sized(beside([1, -1]))],
    ["MORP", "CBOARP", sized(dashedBeside([1, -1]))],
    ["MORS", "CBOARE", sized(dashedBeside([1]), beside([-1]))],
    ["MORC", "CBOARC", sized(beside([1, -1]), after([cim.effect("Rotate", {angle: 60})], beside([1, -1])))],
    ["MBCE", "CBYCE", sized(dashedBeside([0, 1]))],
    ["MBCD", "CBYCD", sized(dashedBeside([0, 1]), onGround("LineMiddle",
        drawn("M0,-0.4 l-0.15,0.1" + " l0.3,0.2 l-0.3,0.2".repeat(4) + " L0,1.4")))],
    ["MBCA MBCB MOFG", "CBYCA CBYCB CBOAIG", sized(beside([1, -1]), atStart("M0,1 l-0.5,0.5 M0,-1 l-0.5,-0.5"),
                                                   atEnd("M0,1 l0.5,0.5 M0,-1 l0.5,-0.5"))],

    // Horns: the width is that of the whole base.
    ["GOAS", "CMOOS", sized(atStart("M-0.2,0.7 L0,0.5 V-0.5 L-0.2,-0.7"), beside([0.5, -0.5]),
                            atEnd("M-0.18,0.62 L0,0.5 -0.18,0.38 M-0.18,-0.62 L0,-0.5 -0.18,-0.38"))],

    // Hooks: the width is the diameter of the bend.
    ["TL", "TGL TGLT", hook("D")],
    ["TM", "TGM", hook("R")],
    ["TW", "TGW", hook("W")],
    ["TWP", "TGWP", hook("WP")],

    // The T of a trip wire.
    ["MOT", "CBOAP", sized(solid, atStart("M0,1 V-1"), atEnd("M0,0 q0.3,0 0.3,0.3"))],

    // Circles, which run clockwise and stay open.
    ["TE", "TGE", path([solid, after([cut(6, 14)], repeated(22, drawn("M-5,0 L0,-8 5,0"))), head])],
    ["TO", "TGO", path([solid, atShare(1, drawn("M-5,-5 L5,5 M-5,5 L5,-5")), letters("O")])],
    ["TQ", "TGQ", path([solid, after([cut(0, 10)], ticks), head, letters("R")])],
    ["TS", "TGS", path([solid, head, letters("S")])],

    // Freehand lines, arrows and U shapes.
    ["GSLB", "CMSLB", route("BRIDGEHEAD LINE")],
    ["GSLH", "CMSLH", route("HOLDING LINE")],
    ["MOET", "CBOAET CMOAET", path([solid, solidHead])],
    ["TZ", "TGZ", path([line(cut(9, 0)), atShare(0, drawn(circle(0, 0, 9))), head, letters("S")])],
    ["TR", "TGR", path([solid, head, atShare(0.25, drawn("M-8,5 L0,0 -8,-5")), letters("RIP")])],

    // An open triangle, and pairs of lines from one point.
    ["GPD", "CMDD", path([broken])],
    ["GDLP", "CMMDP", path([solid, head])],
    ["GGAS", "CMGASS", path([lightning, head])],
    ["TUS", "TGSS", security("S")],
    ["TUG", "TGSG", security("G")],
    ["TUC", "TGSC", security("C")],

    // Polygons, circles and rectangles. Rings run clockwise, so their left is outside.
    ["GGAG GDAB GOAP FAT FATR FATC FATG FAXC",
     "CMGAUAF CMGAUAE CMMPBO CMOOX CMOOR CFAT CFSTC CFARS CFARU CFAZT CFAZU CBOAIL CBWR", area()],
    ["", "CMGAUAP CMGAUAS CMMPBL", area("", [broken])],
    ["GDABP", "CMMPBP", area("(P)", [broken])],
    ["GGAA", "CMGAUB CMGAUBO CMGAUBM", area("AA")],
    ["", "CMGAUBR", area("AA", [broken])],
    ["GGAE GDAE", "CMGASG CMMAE", area("EA")],
    ["GGAF", "CMGASF", area("", [battlements])],
    ["GGAD", "CMGASD", area("DZ")],
    ["GGAX", "CMGASE", area("EZ")],
    ["GGAL", "CMGASL", area("LZ")],
    ["GGAP", "CMGASP", area("PZ")],
    ["GGAY", "CMGASM", area("", [hatched, solid])],
    ["GGAZ", "COAZ", {...area("", [solid, atCenter(drawn("M-12,0 H12 M-8,-6 L8,6"))]), rules: []}],
    ["", "CMGAST", area("STAGING AREA")],
    ["GAAR", "CMAVR", area("ROZ")],
    ["GAAF", "", area("SHORADEZ")],
    ["", "CMAVF", area("FAADZ")],
    ["GAAH", "CMAVH", area("HIDACZ")],
    ["GAAM", "CMAVM", area("MEZ")],
    ["GAAML", "CMAVML", area("LOMEZ")],
    ["GAAMH", "CMAVMH", area("HIMEZ")],
    ["GAAW", "CMAVW", area("WFZ", [hatched, solid])],
    ["GPM GPY", "CMDM CMDY", area("M", [broken])],
    ["GOAA", "CMOOA", area("ASLT PSN")],
    ["GOAK", "CMOOTF CMOOTC", area("ATK")],
    ["", "CMOOTP", area("ATK", [broken])],
    ["GOAO", "CMOOJ", area("OBJ")],
    ["GSAO", "CMSAO", area("AO")],
    ["GSAA", "", area("AIRHEAD LINE")],
    ["GSAE", "CMSGEF CMSGEY", area("", [solid, teeth(filled)])],
    ["GSAN", "CMSAN", area("NAI")],
    ["GSAT", "CMSAT", area("TAI")],
    ["MOGB MOGZ", "CBOGB CBOGZ", area("", [solid, teeth(drawn)])],
    ["MOGF", "CBOAF", area("FREE", [solid, teeth(drawn, -1)])],
    ["MOGR", "CBOAFR", area("", [hatched, solid, teeth(drawn, -1)])],
    ["MOFA", "CBOAIM", area("M")],
    ["MOU", "CBOAU", area("UXO")],
    ["MSP", "CBSP CMMPSF CMMPSE", area("", [solid, ticks])],
    ["MNR", "CBWA", area("R", [hatched, solid])],
    ["MNB", "CBWC", area("B", [hatched, solid])],
    ["MNC", "CBWH", area("C", [hatched, solid])],
    ["FATS", "CFLKS", area("SMOKE")],
    ["", "CFLKP", area("SMOKE", [broken])],
    ["FATB", "CFAB", area("BOMB")],
    ["FACSI FACSR FACSC", "CFAS", area("FSA")],
    ["FACAI FACAR FACAC", "CFAC", area("ACA")],
    ["FACFI FACFR FACFC", "CFAI", area("FFA")],
    ["FACNI FACNR FACNC", "CFAN", area("NFA", [hatched, solid])],
    ["FACRI FACRR FACRC", "CFAD", area("RFA")],
    ["FACPR FACPC", "CFAP", area("PAA")],
    ["", "CFATA", area("TAA")],
    ["FACEI FACER FACEC", "", area("SENSOR ZONE")],
    ["FACDI FACDR FACDC", "", area("DA")],
    ["FACZI FACZR FACZC", "", area("ZOR")],
    ["FACBI FACBR FACBC", "", area("TBA")],
    ["FACVI FACVR FACVC", "", area("TVAR")],
    ["FACT", "", area("TGMF")],
    ["FAZII FAZIR", "", area("ATI ZONE")],
    ["FAZXI FAZXR", "", area("CFF ZONE")],
    ["FAZCI FAZCR", "", area("CENSOR ZONE")],
    ["FAZFI FAZFR", "", area("CF ZONE")],
    ["FAKBI FAKBR FAKBC", "", area("BKB", [hatched, solid])],
    ["FAKPI FAKPR FAKPC", "", area("PKB", [hatched, solid])],
    ["SAD", "CSAD", area("DETAINEE HOLDING AREA")],
    ["SAE", "CSAP", area("EPW HOLDING AREA")],
    ["SAR", "CSAR", area("FARP")],
    ["SAH", "CSAH", area("REFUGEE HOLDING AREA")],
    ["SASB", "CSATB", area("BSA")],
    ["SASD", "CSATD", area("DSA")],
    ["SASR", "CSATR", area("RSA")],
    ["", "CSARR", area("RA")],
];

// A map from category and function id to {kind, parts, rules}; `column` 0 is MIL-STD-2525C.
function graphicsOf(column) {
    return new Map(rows.flatMap(row => row[column].split(" ").filter(Boolean).map(id => [id, row[2]])));
}

module.exports = {graphicsOf, plainLine: path([solid]), plainArea: area()};
