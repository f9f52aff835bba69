import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// Finds a table's observations by the words of their notes, and by their kinds.
Connections {
    id: finder

    // At most ten, as the search bar lists them: { address, location, table, id, words }.
    property var found: []
    property string text
    property string askedText
    property bool forgivesSlips: false // once nothing else is found

    // What stands for each other where a keyboard lacks a letter.
    readonly property var pairs: ({ "ä": "ae", "ö": "oe", "ü": "ue", "ß": "ss", "ae": "ä", "oe": "ö", "ue": "ü", "ss": "ß" })
    // The letters with accents, by those without.
    readonly property var accented: {
        const letters = {}
        for (let code = 0xc0; code < 0x530; ++code) {
            const letter = String.fromCharCode(code)
            if (letter === letter.toLowerCase() && plain(letter) !== letter)
                letters[plain(letter)] = (letters[plain(letter)] || "") + letter
        }
        return letters
    }

    // A table takes one query at a time, so what is typed meanwhile is asked for afterwards.
    function find(wanted) {
        text = wanted.toLowerCase()
        if (text === "" || !target || !target.displayField)
            found = []
        else if (target.queryFeaturesStatus !== Enums.QueryFeaturesStatusInProgress)
            ask(false)
    }

    function ask(forgiving) {
        askedText = text
        forgivesSlips = forgiving
        target.queryFeatures({ where: text.split(/\s+/).map(condition).join(" AND "), maxFeatures: 10 })
    }

    function condition(word) {
        const column = name => `"${name.replace(/"/g, '""')}"`
        const literal = text => `'${String(text).replace(/'/g, "''")}'`
        const anyOf = patterns => {
            const matches = patterns.map(pattern => `lower(${column(target.displayField)}) GLOB ${literal(`*${pattern}*`)}`)
            return `(${matches.join(" OR ")})`
        }
        const slips = forgivesSlips ? slipsOf(word) : []
        const notes = slips.length === 0 ? anyOf(patternsOf(word)) : `(${anyOf(endsOf(word))} AND ${anyOf(slips)})`
        const kinds = Array.from(target.featureTypes).filter(type => plain(nameOf(type)).startsWith(plain(word)))
        return kinds.length === 0 ? notes
            : `(${notes} OR ${column(target.typeIdField)} IN (${kinds.map(type => literal(type.featureTypeId))}))`
    }

    // The same for "Möller", "Moeller" and "moller".
    function plain(text) {
        const bare = text.toLowerCase().normalize("NFD").replace(/[\u0300-\u036f]/g, "")
        return bare.replace(/([aou])e/g, "$1").replace(/ss|ß/g, "s").replace(/ø/g, "o").replace(/ł/g, "l")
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

    function nameOf(type) {
        return type ? qsTranslate("data", type.name) : ""
    }

    function onQueryFeaturesStatusChanged() {
        if (target.queryFeaturesStatus === Enums.QueryFeaturesStatusInProgress)
            return
        if (text !== askedText) {
            find(text)
            return
        }
        const features = []
        const isAnswered = target.queryFeaturesStatus === Enums.QueryFeaturesStatusCompleted
        if (isAnswered)
            target.queryFeaturesResult.iterator.each(feature => features.push(feature))
        else
            console.warn("The search for observations failed:", target.queryFeaturesError)
        if (isAnswered && features.length === 0 && !forgivesSlips && text.split(/\s+/).some(word => slipsOf(word).length > 0)) {
            ask(true)
            return
        }
        found = features.map(feature => {
            const note = (feature.attributeValue(target.displayField) || "").replace(/^([^]{500}[\udc00-\udfff]?)[^]+/, "$1…")
            const kind = nameOf(target.featureType(feature.attributeValue(target.typeIdField)))
            return { address: note || kind, words: `${note} ${kind}`, location: feature.geometry, table: target, id: feature.uniqueId }
        })
    }
}
