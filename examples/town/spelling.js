.pragma library

// How people write names: with or without accents, and with slips. Patterns are those of SQLite's GLOB.

// What stands for each other where a keyboard lacks a letter.
const pairs = { "ä": "ae", "ö": "oe", "ü": "ue", "ß": "ss", "ae": "ä", "oe": "ö", "ue": "ü", "ss": "ß" }

// The letters with accents, by those without. Most languages' end at U+0530; those of old Greek and of Vietnamese
// begin at U+1E00.
const accented = {}
for (let code = 0xc0; code < 0x2000; code = code === 0x52f ? 0x1e00 : code + 1) {
    const letter = String.fromCharCode(code)
    if (letter === letter.toLowerCase() && plain(letter) !== letter)
        accented[plain(letter)] = (accented[plain(letter)] || "") + letter
}

// The same for "Möller", "Moeller" and "moller", and for "Έλος" and "ΕΛΟΣ".
function plain(text) {
    const bare = text.toLowerCase().normalize("NFD").replace(/[\u0300-\u036f]/g, "")
    return bare.replace(/([aou])e/g, "$1").replace(/ss|ß/g, "s").replace(/ø/g, "o").replace(/ł/g, "l").replace(/ς/g, "σ")
}

function wordsOf(text) {
    return plain(text).split(/[\s.,;:!?()[\]"'„“”‚‘’«»/-]+/).filter(word => word !== "")
}

function patternOf(text) {
    return Array.from(text).map(letter => {
        const others = accented[plain(letter)]
        return others ? `[${plain(letter)}${others}]` : letter.replace(/[*?[]/, "[$&]")
    }).join("")
}

function patternsOf(word) {
    return word.split(/(ae|oe|ue|ss|[äöüß])/).reduce((starts, piece, index) => {
        const forms = index % 2 === 1 && starts.length < 16 ? [piece, pairs[piece]] : [piece]
        return [].concat(...forms.map(form => starts.map(start => start + patternOf(form))))
    }, [""])
}

// With a letter behind the first that is wrong, missing, too many, or in the place of the next.
function slipsOf(word) {
    const letters = Array.from(word)
    if (letters.length < 5 || letters.length > 30)
        return []
    return [].concat(...letters.slice(1).map((letter, index) => {
        const start = patternOf(letters.slice(0, index + 1))
        const [next, ...others] = letters.slice(index + 2)
        const rest = patternOf(letters.slice(index + 2))
        const swapped = next ? [start + patternOf([next, letter, ...others])] : []
        return [`${start}?${rest}`, `${start}?${patternOf(letter)}${rest}`, start + rest].concat(swapped)
    }))
}

// A slip leaves one end of a word as it is. Looking for that first spares most notes the rest.
function endsOf(word) {
    const letters = Array.from(word)
    const length = Math.floor((letters.length - 1) / 2)
    return [letters.slice(0, length), letters.slice(-length)].map(patternOf)
}

// Finds the words that begin like the typed one, or are the same but for a slip; or else texts that have it anywhere.
function expressionFor(word, isAnywhere = false) {
    const inScript = pattern => pattern.replace(/\[\?\]|[?.+(){}|^$\\]/g, part => part === "?" ? "." : part[1] ? part : `\\${part}`)
    const [start, end] = isAnywhere ? ["", ""] : ["^", "$"]
    const expressions = patternsOf(word).map(inScript).concat(slipsOf(word).map(pattern => `${inScript(pattern)}${end}`))
    return new RegExp(`${start}(${expressions.join("|")})`)
}

// The words with "Str." written out.
function fullWordsOf(text) {
    return wordsOf(text || "").map(word => word.replace(/str$/, "strase"))
}

// The words of "Markt" for those of "Am Markt" and "An dem Markt".
function withoutPreposition(words) {
    const isSmall = word => /^(a[mn]|auf|beim?|im|zu[mr]|de[mnr])$/.test(word)
    return words.slice(Math.max(0, words.findIndex(word => !isSmall(word))))
}

// The same for a typed address, where a number with a point is one word with what it counts: "4. Ringstr.", "17.Juni".
function countedWordsOf(text) {
    return fullWordsOf(text.replace(/(\d)\.\s*(?=[^\s\d.,;:()/&+-]{3})/g, "$1"))
}

// Puts the point behind a number that tells a street from its sisters, as in "4 Ringstr 5" if there is a "1.Ringstraße".
function withPoints(text, streets) {
    const sisters = streets.filter(name => /^\d+\./.test(name)).map(name => fullWordsOf(name).slice(1).join(""))
    return text.replace(/(^|[\s,;])(\d+)\s+([^\d,;]+)(?=\d)/g, (all, start, number, name) => (
        sisters.includes(fullWordsOf(name).join("")) ? `${start}${number}. ${name}` : all))
}

// Tells of each typed word whether it stands in a name, letter by letter. It may be short there or here, as "D." in
// "Caspar-D.-Friedrich-Ring", and people join and part words: "Engelsring", "Voss Str". Doubled letters count once.
function areSpelt(words, names) {
    const single = text => text.replace(/(.)\1/g, "$1")
    const ends = names.map((_, index) => single(names.slice(index).join("")))
    const isIn = text => ends.some(end => end.startsWith(single(text))) || names.some(name => /^\D$/.test(name) && text.startsWith(name))
    return words.map((word, index) => (
        isIn(word) || index > 0 && isIn(words[index - 1] + word) || index + 1 < words.length && isIn(word + words[index + 1])))
}

// Whether a typed word stands in a name with a slip at the most.
function isLike(word, names) {
    const all = names.join("")
    return word.length > 5 && (all.includes(word.slice(1)) || expressionFor(word, true).test(all)) ||
        names.some(name => expressionFor(word).test(name))
}

// Whether a word says nothing without the one beside it, as in "in Penzlin", "OT Weitin", "Nr. 5", "10 Uhr" and "Ecke
// Turmstr.".
function isAside(word) {
    return word.length < 2 || /^(a[bmnt]|by|i[mn]|n[or]|o[fnt]|to|uhr|um|von|zu|and?|der|the|ecke|corner|crossing|intersection|kreuzung|und)$/.test(word)
}

// The beginning of a long text, which does not end within a character.
function beginningOf(text, length) {
    const isWhole = text.length <= length
    return isWhole ? text : text.slice(0, length).replace(/[\ud800-\udbff]$/, "") + "…"
}

// A question for the nearest of a kind, as the locator knows it: "pharmacy" for "nearest pharmacy", and "Apotheke" for
// "Apotheke in der Nähe". An address stays as it is.
function withoutNearness(text) {
    return /\d/.test(text) ? text : text.replace(/^(\s*)(the\s+)?(n(ä|ae)chst(gelegen)?e[nrs]?|nearest|closest)\s+(?=\S)/i, "$1")
        .replace(/(\S)\s+(in\s+(der|meiner)\s+n(ä|ae)he|nearby|near\s+(me|here))\s*$/i, "$1")
}

// The same for those in a part of the town: "Kita Südstadt" for "Kita in der Südstadt".
function withoutArticle(text) {
    return /\d/.test(text) ? text : text.replace(/([^\s,;.])\s+(in|auf|on)\s+(de[mnr]|the)\s+(?=\S)/i, "$1 ")
}

// With the digits from 0 to 9, whichever were typed.
function withPlainDigits(text) {
    return text.normalize("NFKC").replace(/[٠-٩۰-۹༠-༩၀-၉᱐-᱙]/g, digit => digit.charCodeAt(0) & 15)
        .replace(/[०-९০-৯]/g, digit => digit.charCodeAt(0) - 6 & 15)
}

// An address without what leads on from the house's door: whose guest somebody is, and the part of the building.
// Marks of the direction of writing are left out, too.
function addressIn(text) {
    const parts = "(Vorder|Hinter|Garten)?haus|(Hinter|Innen)?hof|Seitenflügel|(Seiten|Quer)gebäude|[DEKOQU]G|[GHV]H|SF|" +
        "(Erd|Unter|Ober|Dach|Keller)geschoss|Souterrain|hinten|vorne?|links|rechts|Mitte|li|re|mi|left|right|rear"
    const numbered = "Etage|Stock|Stockwerk|Aufgang|Eingang|Wohnung|Whg|WE|Zimmer|Tür|floor|flat|apartment|apt|suite|room"
    const expression = `(^|[\\s,;(])(c/o\\s[^,;]*|(\\d+\\.\\s*)?(${parts})|(\\d+\\.\\s*)?(${numbered})\\.?(\\s*\\d+[a-z]?|\\s[a-z])?)(?=[\\s.,;)]|$)`
    return withPlainDigits(text).replace(/[\u200e\u200f]/g, "").replace(new RegExp(expression, "gi"), "$1")
}
