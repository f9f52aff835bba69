import QtQuick 2.15

// What the search of the town app finds, and how places are called.
TownTest {
    name: "TownSearch"

    function test_aSpotOnTheMapTellsItsAddress() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        const hold = () => {
            rest(map)
            mousePress(map)
            wait(2 * Qt.styleHints.mousePressAndHoldInterval)
            mouseRelease(map)
        }
        for (const [x, y, press, address] of [[1475315, 7086934, () => mouseClick(map), "Jahnstraße 7"],
                                              [1476398, 7086747, hold, "Turmstraße 9"], // which shares a building
                                              [1476443, 7086878, hold, "Badstüberstraße 14"], // with this
                                              [1475545, 7085988, hold, "Near Lessingstraße 10"]]) {
            app.sheet = null
            map.zoomToResolution(0.5, { x, y, spatialReference: { wkid: 102100 } })
            wait(2 * Qt.styleHints.mouseDoubleClickInterval)
            press()
            tryVerify(() => texts("street")[0] === address, patience, `${address}: ${texts("street")}`)
        }
        click("observe") // which begins where one is, and not at that place
        tryVerify(() => texts("street").length > 0 && texts("street")[0] !== "Near Lessingstraße 10", patience)
    }

    function test_aBuildingIsCalledByItsNameAddressOrKind() {
        start({ width: 1000, height: 700 })
        const layer = map.tappable[2]
        const attributesOf = id => layer.featureTable.feature(String(id)).attributes
        const ids = Array.from({ length: 2000 }, (_, index) => index + 1)
        for (const [has, titleOf] of [[({ Name }) => Name, ({ Name }) => Name],
                                      [({ Name, Number }) => !Name && Number, ({ Street, Number }) => `${Street} ${Number}`],
                                      [({ Name, Number }) => !Name && !Number, () => "Building"]]) {
            const id = ids.find(id => has(attributesOf(id)))
            app.showFeature(layer, id)
            compare(app.sheet.title, titleOf(attributesOf(id)))
        }
    }

    function test_aSlowSearchTellsThatItGoesOn() {
        start({ width: 360, height: 640 })
        type("search", "Markt")
        tryVerify(() => shown("candidate").length > 0, patience)
        compare(shown("searching").length, 0)
        const field = findChild(app, "search")
        field.parent.parent.answeredText = "Mark" // as if no answer had come since
        tryVerify(() => shown("searching").length === 1)
        field.textEdited()
        tryVerify(() => shown("searching").length === 0, patience)
    }

    function test_theSearchFindsObservationsByTheirNotes() {
        start({ width: 1000, height: 700 })
        const team = joinTeam()
        for (const table of [map.observations, team])
            table.addFeature({ geometry: { x: 1475400, y: 7085900, spatialReference: { wkid: 102100 } },
                               attributes: { Note: "Bob's ÜBUNG" } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: "Rathaus", Kind: 1 } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: "Gehweg", Kind: 1 } })
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Kind: 3 } })
        click("close")
        type("search", "rathaus") // there are places of this name, too
        tryVerify(() => texts("candidate").length > 1 && texts("candidate")[0] === "Rathaus", patience)
        findChild(app, "search").text = "gehwe"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").length > 1 && texts("candidate")[0] === "Gehweg", patience) // and not "Gewerbepark"
        findChild(app, "search").text = "rathaus"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").includes("Rathaus"), patience)
        keyClick(Qt.Key_Tab) // to the button that empties it
        keyClick("x")
        keyClick("x") // as one letter too many is forgiven
        tryVerify(() => !texts("candidate").includes("Rathaus"), patience)
        keyClick(Qt.Key_Escape)
        compare([shown("candidate"), map.activeFocus], [[], true])
        click("clear")
        type("search", "damage")
        tryVerify(() => texts("candidate").includes("Damage"), patience)
        keyClick(Qt.Key_Escape)
        click("search")
        findChild(app, "search").text = "bob's üb"
        findChild(app, "search").textEdited()
        tryVerify(() => texts("candidate").filter(text => text.startsWith("Bob's ÜBUNG")).length === 2, patience)
        for (const candidate of texts("candidate"))
            keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.featureLayer === map.teamLayer && app.sheet.title.startsWith("Bob's"))
    }

    function test_theSearchTellsObservationsWithoutWordsApart() {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        for (const [day, x] of [[3, 1475400], [4, 1475400], [4, 1476400]])
            map.observations.addFeature({ geometry: { x, y: 7085900, spatialReference: { wkid: 102100 } },
                                          attributes: { Kind: 3, Seen: new Date(2026, 1, day) } })
        type("search", "damage")
        const rows = () => texts("distance").filter((_, index) => texts("candidate")[index] === "Damage")
        tryVerify(() => new Set(rows()).size === 3 && rows().every(text => /^.*26.* · .*m$/.test(text)), patience, rows().join("\n"))
        look("damages")
    }

    function test_theSearchFindsGreekNotesByCapitals() {
        start({ width: 360, height: 640 })
        const table = map.observations
        const ids = ["Έλος", "Ὀλοῦς"].map(Note => table.addFeature({ geometry: map.extent.center, attributes: { Note, Kind: 1 } }))
        for (const [typed, found] of [["ΕΛΟΣ", "Έλος"], ["ΟΛΟΥΣ", "Ὀλοῦς"]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => texts("candidate").includes(found), patience, typed)
        }
        table.deleteFeatures(ids)
    }

    function test_theSearchListsACrossingWithoutItsStreets() {
        start({ width: 360, height: 640 })
        for (const [typed, ...found] of [["Stargarder Ecke Poststr", "Stargarder Straße & Poststraße, Neubrandenburg"],
                                         ["Rostocker Ecke Schimmelweg", "Rostocker Straße, Neubrandenburg"]]) { // which don't meet
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => texts("candidate").join() === found.join(), patience, typed)
        }
        compare(texts("lack"), ["Not found here: Schimmelweg"])
    }

    function test_theSearchBringsTheNewestObservationsFirstAndThenTheOthers() {
        start({ width: 1000, height: 900 })
        const table = map.observations
        const ids = Array.from({ length: 15 }, (_, index) => table.addFeature({
            geometry: map.extent.center, attributes: { Note: `Swept ${index}`, Kind: 1, Seen: new Date(2026, 0, 1 + index * 4 % 15) } }))
        const newest = [11, 7, 3, 14, 10, 6, 2, 13, 9, 5, 1, 12, 8, 4, 0].map(index => `Swept ${index}`)
        type("search", "swept")
        tryVerify(() => texts("candidate").length > 10, patience)
        compare(texts("candidate").slice(0, 11), newest.slice(0, 10).concat("Older observations"))
        for (let row = 0; row < 11; ++row)
            keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Return)
        tryVerify(() => texts("candidate").includes(newest[12]), patience)
        verify(!texts("candidate").includes("Older observations"))
        keyClick(Qt.Key_Return) // on the first that came
        tryVerify(() => app.sheet && app.sheet.title === newest[10])
        table.deleteFeatures(ids)
    }

    function test_theSearchListsEachShopOfAChainTheNearestFirst() {
        start({ width: 360, height: 640 })
        for (const [typed, name, count, north, east] of [["netto", "Netto, Neubrandenburg", 5, "34.5", "15.6710"],
                                                         ["kaufland", "Kaufland, Neubrandenburg", 2, "33.498", "16.410"]]) {
            stand(north, east)
            tryVerify(() => map.isLocated && Math.abs(map.positionDisplay.geoPoint.x - 13 - east / 60) < 1e-5, patience)
            lookUp(typed, name)
            verify(app.sheet.place.distance(map.positionDisplay.mapPoint.project(map.spatialReference)) < 3000)
            click("search")
            tryVerify(() => texts("candidate").filter(text => text === name).length === count, patience)
            look(typed)
            const meters = texts("distance").slice(0, count).map(text => parseFloat(text) * (text.endsWith("km") ? 1000 : 1))
            compare(meters, meters.slice().sort((a, b) => a - b))
            keyClick(Qt.Key_Escape)
        }
    }

    function test_theSearchListsAllOfAKindTheNearestFirst_data() {
        return [{ tag: "Apotheke" }, { tag: "apoteke" }]
    }

    function test_theSearchListsAllOfAKindTheNearestFirst({ tag }) {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        type("search", tag)
        const bar = findChild(app, "search").parent.parent
        tryVerify(() => bar.rows.length > 20 && bar.rows.every(({ attributes }) => attributes.Type === "pharmacy"), patience)
        look("pharmacies")
        const meters = bar.rows.map(({ location }) => location.geodesicDistance(bar.start).distance)
        compare(meters, meters.slice().sort((a, b) => a - b))
        verify(meters[0] < 500)
        verify(texts("distance").every(text => text !== ""))
    }

    function test_theSearchLeadsToTheNearestDoorThatFits() {
        start({ width: 360, height: 640 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        const bar = findChild(app, "search").parent.parent
        for (const [typed, ...first] of [
            ["rosenstr 4", "Rosenstraße 4, 17033 Neubrandenburg", "Rosenstraße 4, 17094 Burg Stargard"], // the farther one is no estimate
            ["rosenstr 4 burg stargard", "Rosenstraße 4, 17094 Burg Stargard"],
            ["jahnstr 3", "Jahnstraße 3, 17033 Neubrandenburg", "Jahnstraße 3, 17033 Neubrandenburg"],
            ["am gehölz 30", "Am Gehölz 30, 17033 Neubrandenburg", "Am Gehölz 30, 17033 Neubrandenburg"],
            ["bahnhof", "Bahnhof Neubrandenburg, Neubrandenburg"], // and not the street "Bahnhof" in a village
            ["rathaus", "Rathaus, Neubrandenburg", "Gesundheitsamt, Neubrandenburg"], // which is a little nearer
            ["krankenhaus", "Dr.-Bonhoeffer-Klinikum, Neubrandenburg"], // and not the house of doctors in the centre
            ["jugendherberge", "Jugendherberge, Burg Stargard"], // and not the nearest hostel
            ["lindenstr 62-63", "Lindenstraße 63, 17033 Neubrandenburg"]
        ]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText === typed && texts("candidate").slice(0, first.length).join() === first.join(), patience, typed)
            const rows = bar.rows.map(row => [row.address, bar.whereaboutsOf(row)].join())
            compare(new Set(rows).size, rows.length, rows.join("\n"))
        }
        look("doors")

        click("search")
        findChild(app, "search").text = "jahnstr 3"
        findChild(app, "search").textEdited()
        tryVerify(() => bar.answeredText === "jahnstr 3" && shown("candidate").length > 1, patience)
        const second = bar.rows[1]
        keyClick(Qt.Key_Down)
        keyClick(Qt.Key_Down)
        bar.fillList() // as when notes come
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.place.distance(second.location) < 1)

        click("search")
        tryVerify(() => shown("candidate").length > 1, patience)
        findChild(app, "search").text += ", 17033"
        findChild(app, "search").textEdited()
        mouseClick(shown("candidate")[1]) // before the answer comes
        tryVerify(() => app.sheet.place.distance(second.location) < 1 && !bar.focused, patience)
    }

    function test_theSearchBeginsInTheTownWhereOneIsOrToWhichOneHasMovedTheMap() {
        start({ width: 360, height: 640 })
        const bar = findChild(app, "search").parent.parent
        const find = text => {
            click("search")
            for (const typed of ["", text]) {
                findChild(app, "search").text = typed
                findChild(app, "search").textEdited()
                tryVerify(() => bar.answeredText === typed && texts("candidate").length > 0 === (typed !== ""), patience, typed)
            }
            return [texts("candidate")[0], texts("distance")[0].includes("middle of the map")]
        }
        stand("29.7300", "18.5700") // in Burg Stargard, while the map still shows the middle of Neubrandenburg
        tryVerify(() => map.isLocated, patience)
        compare(find("markt"), ["Am Markt, Burg Stargard", false])
        compare(find("linde 6"), ["Lindenweg 6, 17094 Burg Stargard", false])

        stand("33.51", "15.672") // in Neubrandenburg
        tryVerify(() => map.isLocated && map.positionDisplay.geoPoint.y > 53.55, patience)
        compare(find("markt"), ["Markt, Neubrandenburg", false])
        keyClick(Qt.Key_Escape)
        tap(1481607, 7075183)
        compare(find("markt"), ["Am Markt, Burg Stargard", true])
        compare(find("Apotheke in der Nähe")[1], false)
    }

    function test_aPlaceTellsItsAddressOrOneCloseBy() {
        start({ width: 360, height: 640 })
        for (const [name, address] of [["Kaufhof", "Stargarder Straße 19"], ["Hugendubel", "Near Stargarder Straße 17"],
                                       ["Ihlenfelder Straße 20", undefined]]) {
            lookUp(name, name)
            tryVerify(() => texts("street")[0] === address, patience, `${name}: ${texts("street")}`)
            look(name)
        }
    }

    function test_aWordOfANoteAndItsStreetAreFoundInEitherOrder() {
        start({ width: 360, height: 640 })
        const note = "Lamp on the second floor flickers"
        map.observations.addFeature({ geometry: map.extent.center, attributes: { Note: note, Kind: 1 } })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, ...found] of [
            ["lamp markt", note, "Markt, Neubrandenburg"], // which is beside the note
            ["Markt lamp", note, "Markt, Neubrandenburg"],
            ["flickers Katharinenstraße", "Katharinenstraße, Neubrandenburg", note],
            ["Loch Stargarder", "Stargarder Straße, Neubrandenburg"],
            ["Paris London"]
        ]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText === typed, patience, typed)
            tryVerify(() => texts("candidate").slice(0, found.length || 1).join() === found.join(), patience, typed)
        }
    }

    function test_notesWithoutWordsAreToldApartByTheirStreets() {
        start({ width: 360, height: 640 })
        for (const [x, y] of [[1475400, 7085900], [1476143, 7086457]])
            map.observations.addFeature({ geometry: { x, y, spatialReference: { wkid: 102100 } }, attributes: { Kind: 2 } })
        click("search")
        findChild(app, "search").text = "bird"
        findChild(app, "search").textEdited()
        const streets = () => texts("distance").map(text => (/^[^·]* \d+\w*(?= ·)/.exec(text) || [""])[0]).filter(text => text !== "")
        tryVerify(() => streets().length === 2, patience, texts("distance").join("\n"))
        verify(streets()[0] !== streets()[1])
        look("birds")
    }

    function test_theSearchKnowsTheLettersOfAllScripts() {
        start({ width: 1000, height: 700 })
        const notes = ["石畳の段差", "病院の看板", "Сосна", "Берёза", "100 % full", "100 m away", "Straße bei Möller"]
        notes.forEach(Note => map.observations.addFeature({ geometry: map.extent.center, attributes: { Note, Kind: 1 } }))
        click("search")
        const field = findChild(app, "search")
        for (const [typed, note] of [["石畳", notes[0]], ["СОСНА", notes[2]], ["0 %", notes[4]], ["moller", notes[6]],
                                     ["береза", notes[3]], ["MOELLER strasse", notes[6]], ["mölelr", notes[6]], ["muller strase", notes[6]]]) {
            field.text = typed
            field.textEdited()
            tryVerify(() => texts("candidate").includes(note), patience, typed)
            compare(texts("candidate").filter(text => notes.includes(text)), [note])
        }
    }

    function test_aHouseThatWasNotFoundIsNoSilentStreet() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        const notFound = "The house number was not found."
        const estimated = "The place of this house number is estimated."
        for (const [typed, lack] of [["Pfaffenstr 1", notFound], ["17033 Pfaffenstr", ""], ["Marktplatz 1", ""],
                                     ["Turmstr. 9a", "9a was not found. This is 9."], ["Jahnstr 5 a", ""],
                                     ["999 Stargarder Straße", notFound], ["Stargarder Str.９９９", notFound],
                                     ["Lindenstr 12, Burg Stargard", notFound], ["Pferdemarkt 1", notFound],
                                     ["Jahnstr ５-ａ", ""], ["Turmstr. 9-11", ""], ["Turmstr. 9+11", ""],
                                     ["Kopernikusstr. 34", estimated], ["Pfaffenstr. 13", estimated],
                                     ["Dorfstr 12, Weitin", notFound], ["Gartenstr 5, Weitin", "Not found here: Weitin"],
                                     ["Rosenstr. 4 NB", "Not found here: NB"], ["Am Damm 10, Kl. Nemerow", ""],
                                     ["Rosenstr Ecke Ziegelbergstr", ""], ["Rosenstr, Kreuzung Ziegelbergstr", ""], ["Rosenstr./Mondstr.", "Not found here: Mondstr."],
                                     ["Rostocker Str, Apotheke", "Not found here: Apotheke"], ["Turmstr 99 c/o Hahn", notFound],
                                     ["Turmstr 5 Hinterhaus, 2. OG links, Whg. 7, c/o Hahn, Deutschland", ""]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            const name = /[A-Z][a-z]+?(?=str|\b)/.exec(typed)[0]
            tryVerify(() => bar.answeredText.endsWith(typed) && (texts("candidate")[0] || "").startsWith(name), patience, typed)
            compare(shown("lack", shown("candidate")[0]).map(note => note.text).join(), lack)
            keyClick(Qt.Key_Return)
            tryVerify(() => app.sheet && (texts("doubt")[0] || "") === lack)
        }
    }

    function test_nothingOfAnOpenPlaceLooksLikeAPartOfWhatIsFound() {
        for (const [size, isCovered] of [[{ width: 1000, height: 700 }, true], [{ width: 360, height: 640 }, false]]) {
            start(size)
            stand("33.50")
            type("search", "Jahnstr 7")
            tryVerify(() => (texts("candidate")[0] || "").startsWith("Jahnstraße 7,"), patience)
            keyClick(Qt.Key_Return)
            tryVerify(() => !!app.sheet && shown("route")[0].enabled, patience)
            const [sheet, button] = [app.sheet, shown("route")[0]]
            let ways = 0
            button.clicked.connect(() => ++ways)
            type("search", "Schwanenteich")
            tryVerify(() => (texts("candidate")[0] || "").startsWith("Schwanenteich"), patience)
            compare(sheet.opacity, isCovered ? 0 : 1)
            rest(button)
            mouseClick(button)
            compare(ways, isCovered ? 0 : 1)
            compare(app.sheet, sheet)
            tryCompare(sheet, "opacity", 1)
        }
    }

    function test_aPlaceThatIsFoundByItsKindLacksNothing() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, isLacking] of [["Zahnarzt Neubrandenburg", false], ["gas station", false], ["nearest pharmacy", false],
                                           ["Apotheke in der Nähe", false], ["Kita in der Südstadt", false], ["Kino Burg Stargard", true]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText.endsWith(typed) && shown("candidate").length > 2, patience, typed)
            compare(shown("lack").length > 0, isLacking, typed)
            verify(isLacking || texts("distance").filter(text => text !== "").length > 2, typed) // the nearest comes first
        }
    }

    function test_whatIsTypedRightAfterATapIsKept() {
        for (const size of [{ width: 1000, height: 700 }, { width: 360, height: 640 }]) {
            start(size)
            const search = findChild(app, "search")
            const enter = text => {
                mouseClick(search, 100, 20)
                for (const character of text) {
                    keyClick(character)
                    wait(0)
                }
                compare(search.text, text)
            }
            enter("Jahnstr")
            tryVerify(() => texts("candidate").some(text => text.startsWith("Jahnstr")), patience)
            keyClick(Qt.Key_Return)
            tryVerify(() => !!app.sheet)
            enter("Turmstr")
            app.sheet = null
            click("observe")
            mouseClick(shown("note")[0])
            for (const character of "Heron")
                keyClick(character)
            compare(texts("note"), ["Heron"])
            app.sheet.fill(app.sheet.original)
        }
    }

    function test_aStreetThatBearsTheTypedNameComesFirst() {
        start({ width: 1000, height: 700 })
        const bar = findChild(app, "search").parent.parent
        for (const [typed, first, lack] of [["Hochstr. 7", "An der Hochstraße,", "The house number was not found."],
                                            ["Hochstr. 7 HH", "An der Hochstraße,", "The house number was not found."],
                                            ["Burgstr. 7", "Burgstraße,", "The house number was not found."],
                                            ["Woldegker Str 27 Oststadt", "Woldegker Straße 27,", "Not found here: Oststadt"],
                                            ["Demminer Str 60 Datzeberg", "Demminer Straße,", "The house number was not found."],
                                            ["Heinestr. 7", "Heinrich-Heine-Straße 7,", ""],
                                            ["Talstr. 7", "Aalstraße 7,", "Not found here: Talstr."],
                                            ["7. Ringstr. 5", "1.Ringstraße 5,", "Not found here: 7. Ringstr."],
                                            ["4.Ringstraße 5", "4.Ringstraße,", "The house number was not found."],
                                            ["4 Ringstr 5", "4.Ringstraße,", "The house number was not found."],
                                            ["7 Ringstr. 5", "1.Ringstraße 5,", "Not found here: 7. Ringstr."],
                                            ["1.Ringstr 5, 2. OG", "1.Ringstraße 5,", ""],
                                            ["1. Werderstr. 1a", "1.Werderstraße,", "The house number was not found."],
                                            ["Katarinen Strasse 8", "Katharinenstraße 8,", ""],
                                            ["Voss Str 7 a", "Voßstraße 7a,", ""]]) {
            click("search")
            findChild(app, "search").text = typed
            findChild(app, "search").textEdited()
            tryVerify(() => bar.answeredText.endsWith(typed) && (texts("candidate")[0] || "").startsWith(first), patience, typed)
            compare(shown("lack", shown("candidate")[0]).map(note => note.text).join(), lack)
        }
    }

    function test_enterOpensWhatWasTypedLast() {
        start({ width: 1000, height: 700 })
        type("search", "Ihlenfelder Str 20")
        tryVerify(() => (texts("candidate")[0] || "").startsWith("Ihlenfelder Straße 20,"), patience)
        const field = shown("search")[0]
        field.selectAll()
        for (const character of "Marienkirche")
            keyClick(character)
        keyClick(Qt.Key_Return)
        tryVerify(() => app.sheet && app.sheet.title.includes("Marienkirche"), patience, app.sheet && app.sheet.title)
    }

    function test_aTapOnTheListForWhatWasTypedBeforeTakesTheWholeAddress() {
        start({ width: 360, height: 640 })
        const field = findChild(app, "search")
        for (const [before, since, title] of [["Demminer Str", " 15", "Demminer Straße 15,"], ["Marienkirche", " Neu", "Konzertkirche"],
                                              ["53.55, 13.2", "6", "53.550000, 13.260000"]]) {
            click("search")
            field.text = before
            field.textEdited()
            const bar = field.parent.parent
            tryVerify(() => bar.answeredText.endsWith(before) && shown("candidate").length > 0, patience)
            const candidate = shown("candidate")[0]
            field.text += since
            field.textEdited()
            mouseClick(candidate)
            tryVerify(() => app.sheet && app.sheet.title.startsWith(title), patience, title)
        }
    }
}
