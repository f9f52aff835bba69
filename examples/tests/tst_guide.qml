import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Plays each piece of QML in the guide where the guide says to.
TestCase {
    name: "Guide"
    width: 1000
    height: 600
    visible: true
    when: windowShown

    // What a piece logs when it has done its work, by its heading.
    readonly property var outcomes: ({
        "A picture, and a print": /^true$/,
        "Graphics and geometry": /^785\d{3} square metres on the ground$/,
        "Editing and querying": /^Lime, newly planted$/,
        "Geocoding": /^\{.*Stargarder Straße 18/,
        "Routing": /^Finish at Lake/,
        "Files and requests": /^\[plot.json\] 12$/,
        "Rows for other programs": /^Ready to be sent: 3, refused: 0$/
    })

    // The empty GeoPackage that the guide has another program make.
    readonly property string emptyPackage: TestGeodatabases.package(notesWith("Note TEXT, Kind INTEGER, Day DATE"))

    FeatureService { id: service }
    Geodatabase { id: copy }
    GeodatabaseAttachment { id: photo }

    function pieces() {
        return TestFiles.readText("../../docs/guide.md").split(/\n##+ /).slice(1).map(section => ({
            tag: section.split("\n")[0], source: (/```qml\n([^]*?)```/.exec(section) || [])[1]
        })).filter(piece => piece.source)
    }

    function notesWith(fields) {
        return `insert into gpkg_contents (table_name, data_type) values ('notes', 'features');
                insert into gpkg_geometry_columns values ('notes', 'geom', 'POINT', 4326, 0, 0);
                create table notes (fid INTEGER PRIMARY KEY, geom POINT, ${fields})`
    }

    function sourceOf(tag) { return pieces().find(piece => piece.tag === tag).source }

    function load(name, text) {
        const folder = TestFiles.temporaryFolder()
        TestFiles.writeText(folder + "/" + name, text)
        verify(photo.loadFromFile(folder + "/" + name, "text/plain"))
    }

    function attach(table, id, name) {
        load(name, name)
        table.addAttachment(id, photo)
        tryCompare(table, "addAttachmentStatus", Enums.AttachmentEditStatusCompleted)
    }

    function init() { service.reset() }

    function test_refusalsNameWhatWasRefused() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = sourceOf("Sync").replace(/"https:[^"]*"/, JSON.stringify(service.url()))
        const app = createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        const path = Velmora.userHomeFolder.filePath("trees.geodatabase")
        const button = Array.from(app.children).find(item => item.text === "Download")
        mouseClick(button)
        tryCompare(button, "text", "Sync", 30000)
        copy.path = path
        const trees = copy.geodatabaseFeatureTableByLayerId(0)
        attach(trees, "1", "crown.txt")
        service.refuseRows({ ATT_NAME: "crown.txt" })
        mouseClick(button)
        tryVerify(() => log.warnings.includes("crown.txt of observation 1: The service refuses this row."), 30000)
        app.settings.setValue("deleted/0/3", "Old oak")
        verify(trees.deleteFeature("3"))
        service.refuseRows({ Note: "observation 3" })
        mouseClick(button)
        tryVerify(() => log.warnings.includes("Deleted: Old oak: The service refuses this row."), 30000)
        service.refuseRows()
        copy.path = ""
        Velmora.userHomeFolder.removeFile("trees.geodatabase")
    }

    function test_whatPeopleTypeIsUnderstood() {
        const app = createTemporaryQmlObject(sourceOf("Days, times and numbers that people type"), this,
                                             TestFiles.example("town") + "try.qml")
        const numbers = [["ar_JO", "12.5", 12.5], ["ar_JO", "١٢٫٥", 12.5], ["en_GB", "١٢", 12], ["de_DE", "12,5", 12.5],
                         ["de_DE", "12.5", 12.5], ["de_DE", "0.125", 0.125], ["en_US", "0,125", 0.125], ["fa_IR", "۱۲", 12],
                         ["de_CH", " +00,125 ", 0.125], ["en_US", "20,5", 20.5], ["en_US", "7,105", NaN], ["de_DE", "7.105", NaN],
                         ["de_DE", "7,105", 7.105], ["en_US", "12,500.5", 12500.5], ["en_GB", "twelve", NaN], ["ar_JO", "", NaN],
                         ["ja_JP", "１２．５", 12.5], ["fr_FR", "1 234,5", 1234.5], ["fr_MA", "1\u202f234\u00a0567,5", 1234567.5],
                         ["de_CH", "1'234.5", 1234.5], ["fr_FR", "12 34", NaN]]
        for (const [locale, text, number] of numbers)
            compare(app.typedNumber(Qt.locale(locale), text), number, locale + " " + text)

        const day = app.middleOfDay(2026, 4, 7)
        const days = [["ar_JO", "7/5/2026"], ["ar_JO", "٠٧/٠٥/٢٠٢٦"], ["en_GB", "07/05/26"], ["en_GB", "٧/٥/٢٠٢٦"],
                      ["en_US", "5/7/2026"], ["de_DE", "7.5.2026"], ["hu_HU", "2026. 05. 07."], ["ja_JP", "2026/05/07"], ["fr_FR", "2026-05-07"], ["ar_MA", "2026/5/7"], ["C", "7 May 2026"],
                      ["ja_JP", "２０２６／５／７"], ["ja_JP", "2026年5月7日"], ["pt_BR", "7 mai 2026"], ["pt_BR", "7 mai. 2026"]]
        for (const [locale, text] of days)
            compare(app.typedDay(Qt.locale(locale), text), day, locale + " " + text)
        const named = [["en_GB", "31 December 2026"], ["en_US", "December 31, 2026"], ["fr_FR", "31 décembre 2026"],
                       ["fr_FR", "31 DECEMBRE 2026"], ["es_ES", "31 de diciembre de 2026"], ["ru_RU", "31 декабря 2026 г."],
                       ["ko_KR", "2026년 12월 31일"], ["sl_SI", "31. decembra 2026"], ["pl_PL", "31 grudzień 2026"],
                       ["lv_LV", "31. decembrī 2026"], ["ar_JO", "31 كانون الأول 2026"], ["ca_ES", "31 de desembre de 2026"]]
        for (const [locale, text] of named)
            compare(app.typedDay(Qt.locale(locale), text), app.middleOfDay(2026, 11, 31), locale + " " + text)
        compare(app.typedDay(Qt.locale("fr_FR"), "mar 5 mai 2026"), null) // "mar" is Tuesday here, and like "mars"
        compare(app.typedDay(Qt.locale("cs_CZ"), "5. červenci 2026"), null) // like two months
        for (const text of ["31.4.2026", "7.5.", "7. Mai", "", "7.5.202", "7.5.2026 3", "26 Mai 31", "7 May 2026"])
            compare(app.typedDay(Qt.locale("de_DE"), text), null, text)
        compare(app.typedDay(Qt.locale("ja_JP"), "8.5.7"), null) // the eighth year of an emperor
        compare(app.typedDay(Qt.locale("th_TH"), "7/5/2569"), null) // of the Buddhist calendar
        compare(app.typedDay(Qt.locale("zh_TW"), "98/5/7"), null) // of the Republic's
        compare(app.typedDay(Qt.locale("ne_NP"), "२०८३/०९/१६"), null) // of Nepal's
        compare(app.typedDay(Qt.locale("en_IN"), "७/५/२०२६"), day)
        const old = app.middleOfDay(1979, 6, 15)
        for (const locale of ["el_GR", "de_DE", "en_US", "hu_HU", "ja_JP", "ar_EG", "fa_IR", "th_TH"])
            compare(app.typedDay(Qt.locale(locale), app.shownDay(Qt.locale(locale), old.getTime())), old, locale)
        compare([app.dayText(new Date(2026, 4, 7).getTime()), app.dayText(null)], ["2026-05-07", null])
    }

    function test_timesOfDayAreUnderstood() {
        const app = createTemporaryQmlObject(sourceOf("Days, times and numbers that people type"), this,
                                             TestFiles.example("town") + "try.qml")
        const times = [["7.10", 7, 10], ["19:10", 19, 10], ["7:10 PM", 19, 10], ["7:10 p.m.", 19, 10], ["12:05 am", 0, 5],
                       ["12 PM", 12, 0], ["7h10", 7, 10], ["7", 7, 0], ["٧:١٠", 7, 10], ["７：１０", 7, 10]]
        for (const [text, hour, minute] of times)
            compare(app.typedTime(Qt.locale("en_US"), text), [hour, minute], text)
        for (const text of ["", "soon", "24:00", "7:60", "7:1", "7-10", "710", "19:10 PM", "0:10 AM", "7:10 tomorrow"])
            compare(app.typedTime(Qt.locale("en_US"), text), null, text)
        for (const name of ["ar_EG", "bg_BG", "bn_BD", "de_DE", "el_GR", "es_MX", "fr_CA", "ja_JP", "ko_KR", "zh_TW"]) {
            const text = new Date(2026, 4, 7, 19, 10).toLocaleTimeString(Qt.locale(name), Locale.ShortFormat)
            compare(app.typedTime(Qt.locale(name), text), [19, 10], name + " " + text)
        }
    }

    function test_theRowsOfAFileTellTheOrderOfItsDays() {
        const localeOfDays = eval(`(${/function localeOfDays[^]*?\n}/.exec(TestFiles.readText("../../docs/guide.md"))[0]})`)
        const columns = [[["03/04/2026", "17/05/2026", null, ""], "en_GB"], [["03/04/2026", "5/17/2026"], "en_US"],
                         [["03/04/2026", "05/07/2026"], null], [["13/04/2026", "05/17/2026"], null],
                         [["2026-05-17", "17 May 2026"], "en_GB"], [["26/05/17"], null], [["12/31/26"], "en_US"]]
        for (const [texts, name] of columns) {
            const locale = localeOfDays(texts)
            compare(locale && locale.name, name, texts.join())
        }
    }

    function test_undoBringsNoPasswordBack() {
        const app = createTemporaryQmlObject(sourceOf("A portal and its web maps"), this, TestFiles.example("town") + "try.qml")
        const row = Array.from(app.children).find(item => item.children.length > 2 && item.children[2].text === "Sign in")
        const [user, password, button] = Array.from(row.children)
        user.text = "secret" // as from a password safe
        user.selectAll()
        user.cut()
        password.forceActiveFocus()
        keySequence(StandardKey.Paste)
        compare(password.text, "secret")
        mouseClick(button)
        compare(password.text, "")
        password.forceActiveFocus()
        keySequence(StandardKey.Undo)
        compare(password.text, "")
    }

    function test_rowsOfAnOldTableGiveWhatTheNewOneHas() {
        const old = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; Geodatabase {}", this)
        old.path = TestGeodatabases.package(notesWith("Note TEXT, Colour TEXT") + "; insert into notes (Note, Colour) values ('Oak', 'red')")
        copy.path = emptyPackage
        const source = old.geodatabaseFeatureTable("notes"), notes = copy.geodatabaseFeatureTable("notes")
        source.queryFeatures({ where: "1=1" })
        tryCompare(source, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        const rows = []
        source.queryFeaturesResult.iterator.each(row => rows.push(row))
        const [id] = notes.addFeatures(rows)
        compare(notes.feature(id).attributes.Note, "Oak")
        compare(notes.addFeature({ attributes: { Note: "Elm", Colour: "red" } }), "-1") // may be a slip
        copy.path = old.path = ""
    }

    function test_rowsBehindARefusedOneAreReadyToo() {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const strict = TestGeodatabases.package(notesWith("Note TEXT, Kind INTEGER UNIQUE, Day DATE"))
        const source = sourceOf("Rows for other programs").replace('copyFile("notes.gpkg"', `copyFile("${strict}"`)
            .replace("Note, Kind, Day: Seen", "Note, Kind: Math.max(rows.length, 1), Day: Seen")
        createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        tryVerify(() => log.messages.includes("Ready to be sent: 2, refused: 1"), 30000)
    }

    function test_piece_data() { return pieces() }

    function test_piece(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const source = row.source.replace("OpenStreetMapLayer {", '$& tileServerUrls: ["file:///nowhere"];')
            .replace('copyFile("notes.gpkg"', `copyFile("${emptyPackage}"`)
        const piece = createTemporaryQmlObject(source, this, TestFiles.example("town") + "try.qml")
        if (outcomes[row.tag])
            tryVerify(() => log.messages.some(message => outcomes[row.tag].test(message)), 30000)
        else
            wait(500)
        compare(log.warnings.filter(text => !/^No tile could be had|example.org not found/.test(text)), [])
    }
}
