import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

// Finds a table's observations by what was noted.
Connections {
    id: finder

    // At most five, as the search bar lists them: { address, location, table, id }.
    property var found: []
    property string text
    property string askedText

    // A table takes one query at a time, so what is typed meanwhile is asked for afterwards.
    function find(wanted) {
        text = wanted.trim()
        if (text === "" || !target || !target.displayField) {
            found = []
        } else if (target.queryFeaturesStatus !== Enums.QueryFeaturesStatusInProgress) {
            askedText = text
            // Quotes are doubled, and "_" stands for a letter whose small form SQL does not know.
            const pattern = text.replace(/'/g, "''").replace(/[^\x00-\x7f]/gu, "_")
            target.queryFeatures({ where: `"${target.displayField.replace(/"/g, '""')}" LIKE '%${pattern}%'`, maxFeatures: 5 })
        }
    }

    function onQueryFeaturesStatusChanged() {
        if (target.queryFeaturesStatus === Enums.QueryFeaturesStatusInProgress)
            return
        if (text !== askedText) {
            find(text)
            return
        }
        const features = []
        if (target.queryFeaturesStatus === Enums.QueryFeaturesStatusCompleted)
            target.queryFeaturesResult.iterator.each(feature => features.push(feature))
        else
            console.warn("The search for observations failed:", target.queryFeaturesError)
        found = features.map(feature => ({ address: feature.attributeValue(target.displayField), location: feature.geometry,
                                           table: target, id: feature.uniqueId }))
    }
}
