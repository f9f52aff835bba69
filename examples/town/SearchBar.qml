import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors
import "spelling.js" as Spelling

// Looks up addresses, places, coordinates and observations while they are typed. What it finds shows while the
// keyboard's focus is in here.
Card {
    id: bar

    property alias locator: locator
    property SpatialReference spatialReference
    property TownMap map
    property var lengthText // writes metres
    property var timeText // writes milliseconds since 1970
    // Where distances begin: where one was when the candidates were found, or else the middle of the map, also if
    // somebody has moved that to another town.
    property Point start
    property bool startsInMiddle: false
    // How far down the candidates may reach.
    property real room: 600
    property var candidates: []
    property string askedText: "" // what was typed when the locator was asked last
    property string wanted: "" // what of that names a place
    property var untried: [] // what else to ask for until something is found
    property string answeredText: "" // what the candidates were found for, while more is typed
    property string address: "" // what of that leads to the house's door
    // The tables of observations.
    property alias ownTable: ownNotes.target
    property alias teamTable: teamNotes.target
    readonly property int placesAtOnce: 8 // and all that are like one of these
    readonly property int notesAtOnce: 10
    property int mostNotes: notesAtOnce
    readonly property var foundNotes: ownNotes.found.concat(teamNotes.found).sort((a, b) => b.seen - a.seen || b.id - a.id)
    readonly property var notes: foundNotes.slice(0, mostNotes)
    // The notes that have each typed word, the candidates, and the other notes. Part of a word is enough if the best candidate
    // lacks one, and what that lacks is enough for a note beside it. Behind the notes is a row that brings more of them, if
    // there are any.
    property var rows: []
    // The addresses at notes without words, which are told apart by them, by the notes' places.
    property var doors: ({})
    property bool hasFoundNothing: false
    // Whether the answer to what is typed takes so long that one has to be told.
    property bool isSlow: false
    readonly property bool isBehind: !!focused && answeredText !== field.text
    property var typedHouses: [] // the house numbers among what was typed
    // What was chosen before the locator had answered what was typed: a candidate, {} for the first that comes, or null.
    property var early: null
    readonly property string region: "Mecklenburg-Vorpommern, MV, Deutschland, Germany, DE" // where all that is found lies
    // This mark keeps the numbers of a coordinate in their order where one writes from right to left.
    readonly property string leftToRight: "\u200e"

    signal chosen(string name, Point place, string doubt)
    signal noteChosen(GeodatabaseFeatureTable table, string id, Point place)
    signal left()

    function typed() {
        return field.text.replace(leftToRight, "").trim()
    }

    // A locator takes one request at a time, so what is typed meanwhile is asked for afterwards.
    function search() {
        for (const finder of [ownNotes, teamNotes])
            finder.find(typed(), mostNotes + 1)
        if (locator.findStatus === Enums.FindStatusInProgress)
            return
        askedText = field.text
        wanted = Spelling.withoutArticle(Spelling.withoutNearness(field.text))
        parameters.text = wanted
        untried = otherOrders(wanted)
        parameters.outSR = spatialReference
        if (typed() === "")
            show([], false)
        else
            locator.find(parameters)
    }

    // Shows what was found, or else asks for parts of what was typed. These lead only to names that are like them.
    function answer(results) {
        const isLikeTyped = ({ attributes: { Street, Name } }) => (
            Spelling.wordsOf(parameters.text).some(word => Spelling.isLike(word, Spelling.wordsOf(Street || Name || ""))))
        const found = parameters.text === wanted ? results : results.filter(isLikeTyped)
        if (found.length > 0 || untried.length === 0 || stillFitting().length > 0)
            show(found, true)
        else
            Qt.callLater(searchOn)
    }

    function searchOn() {
        if (untried.length === 0 || locator.findStatus === Enums.FindStatusInProgress)
            return // as something else has been typed
        parameters.text = untried.shift()
        locator.find(parameters)
    }

    // In "Lamp Turmstraße" a note has only what the street lacks.
    function findNotesBeside() {
        const isKnown = answeredText === field.text && candidates.length > 0
        const rest = isKnown ? wordsLeftOut(candidates[0]).filter(word => word.length > 2).join(" ").toLowerCase() : ""
        if (rest !== "" && foundNotes.length === 0)
            [ownNotes, teamNotes].filter(finder => !finder.isBusy() && finder.text !== rest).forEach(finder => finder.find(rest, mostNotes + 1))
    }

    // The locator finds whole words. Until the next one is whole, what was found may still fit.
    function stillFitting() {
        return candidates.filter(one => one.address.toLowerCase().includes(typed().toLowerCase()))
    }

    // What to ask for if nothing is found. The locator passes over what stands behind a street's whole name, but not over
    // what comes first, as in "Lamp Turmstraße". In "Lamp Turm" one word is all there is. Numbers have their place.
    function otherOrders(text) {
        const words = text.split(/[\s,]+/).filter(word => word !== "")
        if (words.length > 6 || /\d/.test(Spelling.withPlainDigits(text)))
            return []
        const turned = words.slice(1).map((_, index) => words.slice(index + 1).concat(words.slice(0, index + 1)).join(" "))
        const alone = words.filter(word => word.length > 4).sort((a, b) => b.length - a.length)
        return words.length > 1 ? turned.concat(alone) : []
    }

    function show(results, isAnswer) {
        const rest = isAnswer ? stillFitting() : []
        const found = results.length > 0 ? results : rest
        const streets = found.map(({ attributes: { Street, Name } }) => Street || Name || "")
        address = Spelling.withPoints(Spelling.addressIn(wanted), streets)
        const { place, time } = map.currentPlace()
        const isNearMe = Spelling.withoutNearness(askedText) !== askedText
        startsInMiddle = !time || !isNearMe && map.isMovedFrom(place)
        start = startsInMiddle ? map.middle() : place
        candidates = results.length > 0 ? inOrder(withoutRepeats(withoutItsStreets(results))) : rest
        const known = candidates.map(({ attributes }) => `${attributes.Postcode}, ${attributes.Street || attributes.Name}`)
        answeredText = askedText
        typedHouses = housesIn(address).filter(house => !housesIn(known.join()).includes(house))
        fillList()
        findNotesBeside()
        hasFoundNothing = false
        if (isAnswer && found.length === 0)
            nothingFound.restart()
        else
            nothingFound.stop()
        const taken = early && isAnswer && (early.address ? successorOf(early) : found.length > 0 && rows[0])
        early = null
        if (taken)
            choose(taken)
    }

    // A house that is known may also have an estimated place, and a square may also be a street. Two houses can have one
    // address, and shops of a chain share their name.
    function withoutRepeats(results) {
        const isRepeated = (one, other, isLater) => (
            isEstimated(one) ? isLater || !isEstimated(other)
                             : isLater && !one.attributes.House && other.location.distance(one.location) < 100)
        return results.filter((one, index) => !results.some((other, place) => (
            place !== index && other.address === one.address && isRepeated(one, other, index > place))))
    }

    // Beside a crossing, what lacks one of its streets is of no use.
    function withoutItsStreets(results) {
        const whole = results.filter(one => wordsLeftOut(one).length === 0)
        return whole.some(({ attributes }) => attributes.Addr_type === "Intersection") ? whole : results
    }

    // The best places, and all that are like one of these, but for other streets. Those follow each other, the nearest
    // first, and the rest stays as the locator ranks it, but for names with a slip behind the very one that was typed. A
    // house with the typed number comes right before its street, which may be ranked higher for a part of the town through
    // which it leads.
    function inOrder(results) {
        const exact = results.filter(fits)
        const fitting = exact.length > 0 && exact.every(hasTypedName) ? results.filter(hasTypedName) : exact
        const likenesses = results.map(result => (
            fitting.includes(result) && !isSettlement(result) ? "fits" : likenessOf(result)))
        const areOutdone = outdone(results)
        const ranks = results.map((_, index) => likenesses.indexOf(likenesses[index]) + areOutdone[index] * results.length)
        const houses = [].concat(...housesIn(address).map(house => [house, String(parseInt(house))])) // "12" for "12a"
        const streetRanks = result => ranks.filter((_, index) => (
            results[index].attributes.Type === "street" && areInOneStreet(results[index], result)))
        const all = results.map((result, index) => ({
            result, rank: hasOneOf(houses, result) ? Math.min(ranks[index], ...streetRanks(result).map(rank => rank - 0.5)) : ranks[index],
            distance: distanceTo(result) + (fitting.includes(result) ? 100 * (100 - result.score) : 0)
        }))
        const sorted = all.sort((a, b) => a.rank - b.rank || a.distance - b.distance)
        const best = sorted.slice(0, placesAtOnce)
        const streetOf = ({ attributes: { Street, Name, Type } }) => Street || Type === "street" && Name
        const isLike = one => other => one.rank === other.rank && streetOf(one.result) === streetOf(other.result)
        return sorted.filter((one, index) => index < placesAtOnce || best.some(isLike(one))).map(({ result }) => result)
    }

    function distanceTo(result) {
        return result.location.geodesicDistance(start).distance
    }

    // Whether a result has all that was typed, letter by letter. An estimated house has a little less than a known one, and
    // a place of the typed kind less than one of this name, which may thus be some hundred metres farther away.
    function fits({ score }) {
        return score >= 95
    }

    // Whether a place is called what was typed, if one takes "Am Markt" for "Markt". Whoever finds churches by their kind
    // does not mean a street "An der Kirche".
    function hasTypedName({ attributes: { Type, Name } }) {
        return Spelling.withoutPreposition(Spelling.fullWordsOf(Name)).join() === Spelling.fullWordsOf(parameters.text).join()
    }

    function isSettlement({ attributes: { Type } }) {
        return ["city", "town", "municipality", "suburb", "village", "hamlet"].includes(Type)
    }

    // All that fit are alike, but for towns, whose names others bear. Of the rest, houses and streets that have as much of
    // what was typed are alike, and so are all pharmacies for whoever types "pharm", and shops of one name.
    function likenessOf(result) {
        const { score, attributes: { Type, Name, Score } } = result
        if (!Name || Type === "street")
            return [Number(Score).toFixed(2), Type].join("\n") // as the whole score says less
        return !isSettlement(result) && hasAllWords(result) ? Type : [score, Type, Name.toLowerCase()].join("\n")
    }

    // Whether each typed word is like one of a place's name, or of what such places are called, or of the town, which may
    // be short, as in "Apotheke NB".
    function hasAllWords({ attributes: { Name, Kind, City, Locality } }) {
        const words = Spelling.wordsOf(parameters.text)
        const names = Spelling.wordsOf([Name, Kind, City, Locality].join())
        const areSpelt = Spelling.areSpelt(words, names)
        return words.every((word, index) => word.length < 3 || areSpelt[index] || Spelling.isLike(word, names))
    }

    // Whether the data lack the house, and it is placed between its neighbours.
    function isEstimated(candidate) {
        return candidate.attributes.Addr_type === "StreetAddress"
    }

    function distanceText(row) {
        const length = start ? lengthText(distanceTo(row)) : ""
        return length && startsInMiddle ? qsTr("%1 from the middle of the map").arg(length) : length
    }

    // How far away a candidate is, and what else tells it from those with the same address. Many notes have no words but
    // their kind.
    function whereaboutsOf(candidate) {
        const textOf = one => {
            const { Locality } = one.attributes
            const isElsewhere = candidates.some(({ address, attributes }) => address === one.address && attributes.Locality !== Locality)
            return [isElsewhere && Locality, distanceText(one)].filter(text => text).join(" · ")
        }
        if (candidate.table)
            return [doors[placeOf(candidate)], candidate.seen && timeText(candidate.seen), distanceText(candidate)].filter(text => text).join(" · ")
        if (!candidate.attributes)
            return ""
        const text = textOf(candidate)
        const twin = candidates.find(one => one !== candidate && one.address === candidate.address && textOf(one) === text)
        return twin ? [text, sideOf(candidate.location, twin.location)].join(" · ") : text
    }

    function sideOf(place, other) {
        const [east, north] = [place.x - other.x, place.y - other.y]
        return Math.abs(north) > Math.abs(east) ? north > 0 ? qsTr("farther north") : qsTr("farther south")
                                                : east > 0 ? qsTr("farther east") : qsTr("farther west")
    }

    // What may be house numbers, with their letters: "18" and "20" in "18-20", "5a" in "５ a" and "5-a", but nothing in
    // "17. Juni".
    function housesIn(text) {
        const plain = Spelling.withPlainDigits(text || "").toLowerCase()
        return (plain.match(/\d+[\s-]?[a-z]?(?=[\s,/+&–-]|$)/g) || []).map(house => house.replace(/[\s-]/, ""))
            .filter(house => parseInt(house) < 10000)
    }

    function placeOf({ location: { x, y } }) {
        return [x, y].join()
    }

    function findDoors() {
        const next = notes.find(note => !note.hasWords && !(placeOf(note) in doors))
        if (next && doorFinder.reverseGeocodeStatus !== Enums.ReverseGeocodeStatusInProgress) {
            doorFinder.place = placeOf(next)
            doorFinder.reverseGeocode(next.location, 100, next.location.spatialReference)
        }
    }

    // Notes and candidates may come when one is on the way down already.
    function fillList() {
        const index = list.currentIndex
        const current = rows[index]
        const [best] = candidates
        const lacking = best ? wordsLeftOut(best) : []
        const isBehindNotes = lacking.length > 0
        const isIn = (word, note) => Spelling.wordsOf(note.words).some(own => own === word || isBehindNotes && own.includes(word))
        const hasAll = (text, note) => Spelling.wordsOf(text).every(word => isIn(word, note))
        const isBeside = note => isBehindNotes && note.location.geodesicDistance(best.location).distance < 500
        const isWhole = note => hasAll(typed(), note) || isBeside(note) && hasAll(lacking.join(" "), note)
        const [whole, others] = [notes.filter(isWhole), notes.filter(note => !isWhole(note))]
        const more = foundNotes.length > notes.length ? [{ address: qsTr("Older observations"), bringsMore: true }] : []
        rows = others.length > 0 ? whole.concat(candidates, others, more) : whole.concat(more, candidates)
        const isThere = row => !row.location || !!row.table || row.location.distance(current.location) < 1 // as two may have one address
        const isCurrent = row => !!current && ["table", "id", "address"].every(key => row[key] === current[key]) && isThere(row)
        list.currentIndex = current && current.bringsMore ? Math.min(index, rows.length - 1) : rows.findIndex(isCurrent)
    }

    // The first of those that come takes the place of the row that was chosen.
    function showMore() {
        list.currentIndex = rows.findIndex(row => row.bringsMore)
        mostNotes += notesAtOnce
        search()
    }

    function accept() {
        if (list.currentIndex >= 0)
            take(rows[list.currentIndex])
        else if (locator.findStatus === Enums.FindStatusInProgress || askedText !== field.text)
            early = {}
        else if (rows.length > 0)
            choose(rows[0])
    }

    // Whoever has typed "Demminer Str 15" may still see and take the street, which was found for "Demminer Str".
    function take(candidate) {
        const isEarly = !!candidate.attributes && field.text !== answeredText && field.text.startsWith(answeredText)
        if (isEarly) {
            early = candidate
            list.currentIndex = rows.indexOf(candidate)
        } else {
            choose(candidate)
        }
    }

    // What the whole text has led to: a house in the candidate's street, or a longer coordinate. Anything else is still
    // what was taken.
    function successorOf(candidate) {
        const keyOf = ({ attributes: { Street, Name, Type, City, Loc_name } }) => (
            Loc_name === "coordinates" ? Loc_name : Street || Type === "street" ? `${Street || Name}, ${City}` : "")
        const isExact = ({ attributes: { House, Loc_name } }) => !!House || Loc_name === "coordinates"
        const successor = candidates.find(one => isExact(one) && keyOf(one) === keyOf(candidate))
        return successor && successor.address !== candidate.address ? successor : candidate // which may have a twin
    }

    function doubtOf(candidate) {
        if (candidate.table || candidate.bringsMore)
            return ""
        const others = wordsLeftOut(candidate).join(" ")
        const { House } = candidate.attributes
        const neighbour = typedHouses.find(house => parseInt(house) === parseInt(House)) // such as "12a" of "12"
        return [
            others && qsTr("Not found here: %1").arg(others),
            lacksHouse(candidate) && (neighbour ? qsTr("%1 was not found. This is %2.").arg(neighbour).arg(House)
                                                : qsTr("The house number was not found.")),
            isEstimated(candidate) && qsTr("The place of this house number is estimated.")
        ].filter(doubt => doubt).join("\n")
    }

    // The typed words that a candidate has nothing of, such as another village or a shop in that street. The locator
    // passes over them if it finds nothing with them. A street with a slip in its name may be another one than was meant.
    function wordsLeftOut({ address: found, attributes: { Street, Name, Type, Kind, City, Locality } }) {
        const parts = address.match(/(\d+\.\s*)?[^\s,;()/&+]+/g) || []
        const typed = [].concat(...parts.map(part => Spelling.countedWordsOf(part).map(word => ({ part, word }))))
        const isStreet = !!Street || Type === "street"
        const names = Spelling.fullWordsOf(isStreet ? Street || Name : [found, Name, Type, Kind].join(" "))
        const area = Spelling.wordsOf([City, Locality, region].join(" "))
        const isSpelt = Spelling.areSpelt(typed.map(({ word }) => word), names)
        const isNumber = word => /\d/.test(word) && !/^\d+\D{3}/.test(word) // unlike "4ringstrase"
        const isInArea = word => area.includes(word.replace(/^\d+/, "")) || ( // "Neue" is no town, and "Kl." is short for "Klein"
            word.length > 3 ? Spelling.isLike(word, area) : word.length < 3 && area.some(name => name.startsWith(word)))
        const isOther = ({ word }, index) => !Spelling.isAside(word) && !isNumber(word) && !isSpelt[index] && !isInArea(word) &&
            !(word === "strase" && (!isStreet || names.join("").includes(word))) && (isStreet || !Spelling.isLike(word, names))
        const others = typed.filter(isOther).map(({ part }) => part)
        return others.filter((part, index) => others.indexOf(part) === index)
    }

    // Which of the results are streets that lack a typed word, or have it with a slip, though other results have it.
    function outdone(results) {
        const words = Spelling.countedWordsOf(address)
        const areSpelt = results.map(({ attributes: { Street, Name, City, Locality } }) => (
            Spelling.areSpelt(words, Spelling.fullWordsOf([Street || Name, City, Locality, region].join(" ")))))
        const decisive = words.map((word, index) => word.length > 4 && areSpelt.some(are => are[index]))
        return results.map(({ attributes: { Street, Type } }, number) => (
            (!!Street || Type === "street") && decisive.some((decides, index) => decides && !areSpelt[number][index])))
    }

    function areInOneStreet({ attributes: one }, { attributes: other }) {
        return (one.Street || one.Name) === (other.Street || other.Name) && one.City === other.City
    }

    // Whether a result has one of these house numbers, if only among others, as in "37-43".
    function hasOneOf(houses, { attributes: { House } }) {
        const [first, last] = housesIn(House)
        return houses.some(house => (
            house === first || house === last || parseInt(first) < parseInt(house) && parseInt(house) < parseInt(last)))
    }

    // Whether a house number was typed that was not found in the candidate's street. There may be one in another town.
    function lacksHouse(candidate) {
        const { Type, House } = candidate.attributes
        const isFound = candidates.some(other => areInOneStreet(other, candidate) && hasOneOf(typedHouses, other))
        const mayHaveHouses = !!House || ["street", "square", "parking"].includes(Type) // the car park on a square
        return mayHaveHouses && typedHouses.length > 0 && !isFound
    }

    function choose(candidate) {
        if (candidate.bringsMore) {
            showMore()
            return
        }
        if (candidate.table)
            noteChosen(candidate.table, candidate.id, candidate.location)
        else
            chosen(candidate.address, candidate.location, doubtOf(candidate))
        left()
    }

    onNotesChanged: {
        fillList()
        findDoors()
        Qt.callLater(findNotesBeside)
    }
    onFocusedChanged: if (!focused) early = null
    onIsBehindChanged: isSlow = false

    height: column.height
    Keys.onEscapePressed: left()
    border.color: field.activeFocus ? Colors.accent : "#30000000"

    // Delays "Nothing found", which would otherwise flash up at letters that only lead to a name.
    Timer { id: nothingFound; interval: 800; onTriggered: bar.hasFoundNothing = true }

    Timer { interval: 400; running: bar.isBehind; onTriggered: bar.isSlow = true }

    NoteFinder { id: ownNotes }
    NoteFinder { id: teamNotes }
    LocatorFindParameters { id: parameters; maxLocations: 100 }

    LocalLocator {
        id: doorFinder

        property string place

        path: locator.path
        onReverseGeocodeStatusChanged: {
            if (reverseGeocodeStatus === Enums.ReverseGeocodeStatusInProgress)
                return
            const isFound = reverseGeocodeStatus === Enums.ReverseGeocodeStatusCompleted // or there is no house close by
            const { Street, House } = isFound ? reverseGeocodeResult.addressFields : {}
            bar.doors = Object.assign({}, bar.doors, { [place]: House ? `${Street} ${House}` : "" })
            Qt.callLater(bar.findDoors)
        }
    }

    LocalLocator {
        id: locator
        onFindStatusChanged: {
            if (findStatus === Enums.FindStatusInProgress)
                return
            if (findStatus === Enums.FindStatusErrored)
                console.warn("The search failed:", findError.message)
            if (askedText !== field.text)
                Qt.callLater(bar.search)
            else if (findStatus === Enums.FindStatusCompleted)
                bar.answer(Array.from(findResults))
            else
                bar.show([], true)
        }
    }

    Column {
        id: column
        width: parent.width
        bottomPadding: list.visible && list.count > 0 ? bar.radius : 0 // or the last row would cover the round corners

        TextField {
            id: field
            objectName: "search"
            width: parent.width
            height: 48
            leftPadding: 46
            rightPadding: 46
            placeholderText: qsTr("Address, place or coordinates")
            selectByMouse: true
            horizontalAlignment: Text.AlignLeft // which is the right in Arabic, also for numbers
            background: null
            // The press that brings the focus deselects. What was typed since is never selected, or the next letter would
            // replace it.
            property bool isEntered: false
            onPressed: isEntered = !activeFocus
            onReleased: {
                if (isEntered && selectedText === "")
                    selectAll()
                isEntered = false
            }
            onActiveFocusChanged: {
                if (!activeFocus || text === "")
                    return
                selectAll()
                bar.search()
            }
            onTextEdited: {
                isEntered = false
                bar.early = null
                bar.mostNotes = bar.notesAtOnce
                list.currentIndex = -1
                if (/^[-+\d]/.test(text))
                    insert(0, bar.leftToRight)
                else if (text === bar.leftToRight)
                    clear()
                bar.search()
            }
            onAccepted: bar.accept()
            Keys.onDownPressed: list.incrementCurrentIndex()
            Keys.onUpPressed: list.decrementCurrentIndex()

            Image {
                anchors { left: parent.left; leftMargin: 12; verticalCenter: parent.verticalCenter }
                source: "icons/search.svg"
                sourceSize.width: 24
                opacity: 0.55
                visible: !bar.isSlow
            }
            BusyIndicator {
                objectName: "searching"
                anchors { left: parent.left; leftMargin: 8; verticalCenter: parent.verticalCenter }
                width: 32
                height: 32
                padding: 0
                running: bar.isSlow
                visible: running
            }
            IconButton {
                objectName: "clear"
                anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
                visible: field.text !== ""
                flat: true
                symbol: "close"
                Accessible.name: qsTr("Clear") // a hint would cover what is found
                onClicked: {
                    field.clear()
                    field.forceActiveFocus()
                    bar.search()
                }
            }
        }

        ListView {
            id: list
            visible: !!bar.focused
            width: parent.width
            height: Math.min(contentHeight, bar.room - field.height - bar.radius)
            clip: true
            opacity: bar.isSlow ? 0.5 : 1 // as these are for an earlier text
            boundsBehavior: Flickable.StopAtBounds
            model: bar.rows
            ScrollIndicator.vertical: ScrollIndicator {
                contentItem: Rectangle { implicitWidth: 4; radius: 2; color: "#60000000"; visible: list.contentHeight > list.height }
            }

            delegate: ItemDelegate {
                objectName: "candidate"
                x: 1
                width: list.width - 2
                text: modelData.address
                contentItem: RowLayout { // since a control's own text takes markup
                    spacing: 10

                    Image {
                        opacity: modelData.bringsMore ? 0 : 0.55
                        source: modelData.table ? "icons/pin.svg" : "icons/place.svg"
                        sourceSize: Qt.size(24, 24)
                        fillMode: Image.PreserveAspectFit
                    }
                    ColumnLayout {
                        spacing: 2

                        Note { text: modelData.address }
                        Note { objectName: "distance"; text: bar.whereaboutsOf(modelData); opacity: 0.6 }
                        Note { objectName: "lack"; text: bar.doubtOf(modelData); color: Colors.doubt }
                    }
                }
                highlighted: ListView.isCurrentItem
                background: Rectangle { color: parent.highlighted || parent.down ? Colors.chosen : "white" }
                focusPolicy: Qt.NoFocus
                onClicked: bar.take(modelData)
            }
        }

        Label {
            width: parent.width
            visible: bar.focused && bar.hasFoundNothing && bar.notes.length === 0
            text: qsTr("Nothing found")
            padding: 12
            leftPadding: 46
            rightPadding: 46
            opacity: 0.6
        }
    }
}
