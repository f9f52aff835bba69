import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0
import "spelling.js" as Spelling

// Finds a table's observations by the words of their notes, and by their kinds.
Connections {
    id: finder

    // The newest, as the search bar lists them: { address, location, table, id, hasWords, words, seen }.
    property var found: []
    property string text
    property int most // that are looked for
    property string askedText
    property int askedMost
    property bool forgivesSlips: false // once nothing else is found

    // A table takes one query at a time, so what is typed meanwhile is asked for afterwards.
    function find(wanted, count) {
        text = wanted.toLowerCase()
        most = count
        if (text === "" || !target || !target.displayField)
            found = []
        else if (!isBusy())
            ask(false)
    }

    function isBusy() {
        return !!target && target.queryFeaturesStatus === Enums.QueryFeaturesStatusInProgress
    }

    function ask(forgiving) {
        askedText = text
        askedMost = most
        forgivesSlips = forgiving
        const order = (target.field("Seen").name ? ["Seen DESC"] : []).concat(`${target.objectIdField} DESC`)
        target.queryFeatures({ where: text.split(/\s+/).map(condition).join(" AND "), maxFeatures: most,
                               orderByFields: order })
    }

    function condition(word) {
        const column = name => `"${name.replace(/"/g, '""')}"`
        const literal = text => `'${String(text).replace(/'/g, "''")}'`
        const anyOf = patterns => {
            const matches = patterns.map(pattern => `lower(${column(target.displayField)}) GLOB ${literal(`*${pattern}*`)}`)
            return `(${matches.join(" OR ")})`
        }
        const slips = forgivesSlips ? Spelling.slipsOf(word) : []
        const notes = slips.length === 0 ? anyOf(Spelling.patternsOf(word)) : `(${anyOf(Spelling.endsOf(word))} AND ${anyOf(slips)})`
        const kinds = Array.from(target.featureTypes).filter(type => Spelling.plain(nameOf(type)).startsWith(Spelling.plain(word)))
        return kinds.length === 0 ? notes
            : `(${notes} OR ${column(target.typeIdField)} IN (${kinds.map(type => literal(type.featureTypeId))}))`
    }

    function nameOf(type) {
        return type ? qsTranslate("data", type.name) : ""
    }

    function onQueryFeaturesStatusChanged() {
        if (isBusy())
            return
        if (text !== askedText || most !== askedMost) {
            find(text, most)
            return
        }
        const features = []
        const isAnswered = target.queryFeaturesStatus === Enums.QueryFeaturesStatusCompleted
        if (isAnswered)
            target.queryFeaturesResult.iterator.each(feature => features.push(feature))
        else
            console.warn("The search for observations failed:", target.queryFeaturesError)
        if (isAnswered && features.length === 0 && !forgivesSlips && text.split(/\s+/).some(word => Spelling.slipsOf(word).length > 0)) {
            ask(true)
            return
        }
        found = features.map(feature => {
            const note = Spelling.beginningOf(feature.attributeValue(target.displayField) || "", 500)
            const kind = nameOf(target.featureType(feature.attributeValue(target.typeIdField)))
            const seen = target.field("Seen").name ? Number(feature.typedAttributeValue("Seen")) : 0
            return { address: note || kind, hasWords: note !== "", words: `${note} ${kind}`, location: feature.geometry, table: target,
                     id: feature.uniqueId, seen }
        })
    }
}
