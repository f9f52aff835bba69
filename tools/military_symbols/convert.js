#!/usr/bin/env node
// Writes the contents of the two military symbol dictionaries, and the notices that go with them,
// to sample_data/military/data/. Run `npm install && node convert.js` here, and commit the result.
"use strict";

const fs = require("fs");
const path = require("path");
const zlib = require("zlib");
const cim = require("./cim");
const labels = require("./labels");
const {graphicsOf, plainLine, plainArea} = require("./graphics");
const {modifiers} = require("./modifiers");
const {icon} = require("./points");

const folder = path.join(__dirname, "../../sample_data/military/data");
const version = "1.0";

const standards = [
    {file: "mil2525c", tables: require("mil-std-2525").ms2525c, drawings: "2525", graphics: graphicsOf(0),
     more: []},
    // The rule engine knows the turn by this second code, too.
    {file: "app6b", tables: require("stanag-app6").app6b, drawings: "APP6", graphics: graphicsOf(1),
     more: [{stem: "GCMOAET-", category: "TACTICAL GRAPHICS", names: ["OBSTACLE EFFECT", "TURN, CURVED"]}]},
];

// The colours are those of lines and areas.
const identities = [
    {letter: "F", name: "Friend", color: cim.black},
    {letter: "H", name: "Hostile", color: [255, 0, 0, 255]},
    {letter: "N", name: "Neutral", color: [0, 150, 0, 255]},
    {letter: "U", name: "Unknown", color: [200, 150, 0, 255]},
];

const classes = {Point: 1, Line: 2, Polygon: 3};

// The rule engines fall back on these keys, and take the default label rules from them.
const defaults = new Map([
    ["SUGPU-----", {name: "DEFAULT UNIT", kind: "Point", rules: labels.framed, content: icon("SUGPU-----", "2525")}],
    ["GUGPGPP---", {name: "DEFAULT POINT", kind: "Point", rules: labels.tacticalPoint, content: icon("GUGPGPP---", "2525")}],
    ["GUGPGLB---", {name: "DEFAULT LINE", ...drawGraphic(plainLine, identities[3]), rules: labels.lineMiddle()}],
    ["GUGPGAG---", {name: "DEFAULT AREA", ...drawGraphic(plainArea, identities[3]), rules: labels.area()}],
]);

// This collects the rows of a dictionary's tables, each a line of the table's name and its values.
class Dictionary {
    lines = [["DatabaseVersion", version], ...Object.entries(classes).map(([kind, id]) => ["CLASSES", id, `${kind} Symbol`])];
    keys = new Set();
    #names = new Set();
    #ids = new Map();
    #itemCount = 0;

    // Without `rules` a symbol has the default labels of its kind. The last tag is no keyword.
    add({key, name, kind, category, keywords, rules, content}) {
        if (this.keys.has(key) || this.#names.has(name))
            throw new Error(`${key} "${name}" is there twice`);
        this.keys.add(key);
        this.#names.add(name);
        const ruleIds = rules ? rules.map(rule => this.#ruleId(rule)).join(";") : "-1";
        this.#addItem(kind, category, name, [...new Set(keywords), key].join(";"), key, ruleIds, content);
    }

    #addItem(kind, category, name, tags, key, ruleIds, content) {
        this.lines.push(["ITEMS", ++this.#itemCount, classes[kind], category, name, tags, key, ruleIds, JSON.stringify(content)]);
        return this.#itemCount;
    }

    #once(value, make) {
        const text = JSON.stringify(value);
        if (!this.#ids.has(text))
            this.#ids.set(text, make());
        return this.#ids.get(text);
    }

    // The parts of labels have no category of their own, which a search would offer in vain.
    #ruleId(rule) {
        const itemId = content => this.#once(content,
            () => this.#addItem("Point", "MODIFIERS", `${content.type} ${this.#itemCount + 1}`, "", "", "", content));
        return this.#once(rule, () => {
            const id = this.lines.filter(([table]) => table === "LabelRules").length + 1;
            const values = [itemId(rule.symbol), rule.expression, itemId(rule.placement)];
            this.lines.push(["LabelRules", id, ...values]);
            return id;
        });
    }
}

function rowsOf(tables) {
    if (tables.mainIcon)
        return tables.mainIcon.map(row => ({...row, category: tables.name}));
    return Object.values(tables).filter(value => typeof value === "object").flatMap(rowsOf);
}

// The codes of a standard. A stem is a key without identity and status. Some rows of the tables
// hold stray blanks or dashes; where a code is listed again, the later name becomes a keyword.
function codesOf(standard) {
    const codes = new Map();
    const tidy = text => text.replace(/[\s;]+/g, " ").replace("GRAPHICSMULTIPOINT", "GRAPHICS").trim();
    for (const row of rowsOf(standard.tables)) {
        const stem = (row.codingscheme + row.battledimension + row.functionid).replace(/\s/g, "").padEnd(8, "-").slice(0, 8);
        const names = row.names.filter(Boolean).map(tidy).filter(Boolean);
        if (codes.has(stem))
            codes.get(stem).aliases.push(tidy(row.name));
        else if (/^[A-Z]{2}/.test(stem))
            codes.set(stem, {...row, stem, names, aliases: []});
    }
    const unknownDimension = {stem: "SZ------", category: "GROUND UNIT", names: ["UNKNOWN BATTLE DIMENSION"]};
    return [...codes.values(), ...[unknownDimension, ...standard.more].filter(({stem}) => !codes.has(stem))];
}

// Symbols are found by name, so each code gets as many of its ancestors' names as set it apart.
function nameCodes(codes) {
    const tail = (code, count) => code.names.slice(-count).join(" / ");
    for (const code of codes) {
        const isAlone = count => codes.every(other => other === code || tail(other, count) !== tail(code, count));
        const count = [1, 2, 3, 4].find(isAlone);
        code.name = count ? tail(code, count) : `${tail(code, 2)} [${code.stem.replace(/-+$/, "")}]`;
    }
}

function drawGraphic({kind, parts, rules}, identity) {
    return {kind, rules: rules || undefined, content: cim.symbol(kind, parts.flatMap(part => part(identity.color)))};
}

// {kind, rules, content}; null for a row that is only a heading.
function draw(code, key, identity, standard) {
    const isTactical = key[0] === "G";
    const graphic = isTactical && standard.graphics.get(code.stem.slice(1).replace(/-+$/, ""));
    if (graphic)
        return drawGraphic(graphic, identity);
    if (code.geometry && code.geometry !== "POINT")
        return drawGraphic(code.geometry === "POLYGON" ? plainArea : plainLine, identity);

    const content = icon(key, standard.drawings) ??
        (code.geometry === "POINT" ? icon(`G${identity.letter}GPGPP---`, "2525") : null);
    return content && {kind: "Point", rules: isTactical ? labels.tacticalPoint : undefined, content};
}

// A weather code has neither identity nor status: other letters stand in their places.
const isWeather = ({stem}) => stem[0] === "W";

function keyOf(code, identity) {
    const [second, fourth] = isWeather(code) ? [code.affiliation, code.status] : [identity.letter, "P"];
    return code.stem[0] + second + code.stem[1] + fourth + code.stem.slice(2);
}

function convert(standard) {
    const dictionary = new Dictionary();
    const codes = codesOf(standard).filter(code => draw(code, keyOf(code, identities[0]), identities[0], standard));
    nameCodes(codes);
    for (const code of codes) {
        for (const identity of isWeather(code) ? [{name: "Weather"}] : identities) {
            const key = keyOf(code, identity);
            dictionary.add({
                ...draw(code, key, identity, standard),
                ...(defaults.has(key) && {rules: defaults.get(key).rules}),
                key, name: `${code.name} (${identity.name})`, category: code.category,
                keywords: [...code.names, ...(code.aliases ?? []), identity.name.toUpperCase()],
            });
        }
    }
    for (const [key, item] of defaults)
        if (!dictionary.keys.has(key))
            dictionary.add({...item, key, category: "TACTICAL GRAPHICS", keywords: ["DEFAULT"]});
    for (const item of modifiers())
        dictionary.add({...item, category: "MODIFIERS", rules: [], keywords: ["MODIFIER", item.name.split(/:| \(/)[0]]});

    for (const id of standard.graphics.keys())
        if (!codes.some(({stem}) => stem === `G${id}`.padEnd(8, "-")))
            throw new Error(`${standard.file} has no graphic ${id}`);

    const text = dictionary.lines.map(values => values.join("\t") + "\n").join("");
    fs.writeFileSync(path.join(folder, standard.file + ".tsv.gz"), zlib.gzipSync(text, {level: 9}));
    console.log(`${standard.file}: ${codes.length} codes, ${dictionary.keys.size} keys`);
}

function writeNotices() {
    const sources = [
        ["milsymbol", "the drawings of the point symbols"],
        ["mil-std-2525", "the codes and names of MIL-STD-2525C"],
        ["stanag-app6", "the codes and names of APP-6B"],
        ["@fontsource/arimo", "the shapes of the letters within symbols"],
    ];
    const notices = sources.map(([name, use]) => {
        const home = require.resolve.paths(name).map(base => path.join(base, name)).find(fs.existsSync);
        const heading = `${name} ${require("./package.json").dependencies[name]}: ${use}`;
        return `${heading}\n${"=".repeat(heading.length)}\n\n${fs.readFileSync(path.join(home, "LICENSE"), "utf8").trim()}\n`;
    });
    fs.writeFileSync(path.join(folder, "NOTICES.txt"), notices.join("\n\n").replaceAll("\r", ""));
}

standards.forEach(convert);
writeNotices();
