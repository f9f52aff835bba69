import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    id: test
    name: "Apps"

    property string root
    property AppInfoList list
    property AppPackage appPackage
    readonly property string items: "/sharing/rest/content/items/"
    // Later than the files that the test packs, and not a whole second.
    readonly property double published: Math.floor(Date.now() / 1000) * 1000 + 600123

    ScriptedServer { id: server }
    Portal { id: portal; portalUrl: server.url("") }
    Portal { id: otherPortal; portalUrl: server.url(""); signedIn: true }
    Component { id: lists; AppInfoList {} }
    Component { id: infos; AppInfo { readonly property bool isThere: isPublished } }
    Component { id: packages; AppPackage {} }
    Component { id: itemPackages; ItemPackage {} }
    ZipWriter { id: zip }
    ImageObject { id: picture }
    SignalSpy { id: completions; target: list; signalName: "refreshComplete" }

    function init() {
        server.reset()
        portal.signedIn = false
        Velmora.userHomePath = TestFiles.temporaryFolder()
        root = Velmora.userHomePath + "/Kartix/Ozmira"
        list = createTemporaryObject(lists, test, { portal: portal })
        appPackage = createTemporaryObject(packages, test, { portal: portal })
        completions.clear()
    }

    function install(folder, item, app) {
        TestFiles.writeText(root + "/" + folder + "/appinfo.json", JSON.stringify(app || {}))
        TestFiles.writeText(root + "/" + folder + "/iteminfo.json", JSON.stringify(item))
    }

    function titles(apps) {
        return Array.from(apps).map(app => app.title)
    }

    function test_anAppHasAllOfAnItem() {
        const app = createTemporaryQmlObject("import Kartix.Velmora 1.0\n App { activeFocusOnTab: true\n" +
                                             "readonly property string grab: typeof grabToImage }", test)
        compare(app.grab, "function")
    }

    function archive(files) {
        const folder = TestFiles.temporaryFolder()
        zip.path = folder + "/a.zip"
        for (const name in files) {
            TestFiles.writeText(folder + "/file", files[name])
            verify(zip.addFile(folder + "/file", name))
        }
        return TestFiles.readBytes(zip.path)
    }

    function offer(item, data) {
        server.answer(items + item.id + "?token=@secret", { json: Object.assign({ modified: published }, item) })
        server.answer(items + item.id + "/data?token=@secret", data)
    }

    function download(id) {
        const info = createTemporaryObject(infos, test, { itemId: id })
        compare(info.isThere, /^\w+$/.test(id))
        appPackage.appInfo = info
        appPackage.download()
        tryVerify(() => appPackage.status !== ItemPackage.Downloading)
    }

    function test_theAppItem() {
        const app = createTemporaryObject(Qt.createComponent("data/survey/main.qml"), test)
        compare(app.modeAtFirst, "field")
        compare([app.info.version, app.info.typeString, app.folder.folderName], ["1.0.1", "App", "survey"])
        compare(app.dependencies.length, 1)
        TestFiles.writeText(root + "/Modules/maps/iteminfo.json", '{"name": "../../town.tpk"}')
        compare(app.dependency("MAPS").dataPath, root + "/Modules/maps/town.tpk")
        verify(!app.folder.writeTextFile("new", "text"))
        app.settings.setValue("zoom", 3)
        app.settings.synchronize()
        compare(JSON.parse(TestFiles.readText(root + "/Settings/survey.json")), { zoom: 3 })
    }

    function test_aDescriptionNamesNoLocalPicture() {
        install("Apps/a", { id: "a", thumbnailUrl: "file:///dev/tty" })
        compare(createTemporaryObject(infos, test, { path: root + "/Apps/a" }).thumbnail.toString(), "")
    }

    function test_aListIsEmptyOnceItsOwnerIsGone() {
        install("Apps/survey", { title: "Survey" })
        const owner = lists.createObject(test)
        const apps = owner.apps
        compare(titles(apps), ["Survey"])
        owner.destroy()
        wait(1)
        compare(apps.length, 0)
    }

    function test_descriptionsAreWrittenBack() {
        install("Apps/a", { title: "Old", typeKeywords: ["TOOL"], extra: null }, { other: [1] })
        const info = createTemporaryObject(infos, test, { path: "~/Kartix/Ozmira/Apps/a" })
        verify(info.isEditable)
        info.microVersion = 0
        info.tags = [" trees ", " "]
        info.setValue("itemInfo/surveyed", new Date(5000))
        info.write()
        compare(JSON.parse(TestFiles.readText(info.path + "/appinfo.json")),
                { mainFile: "main.qml", other: [1], type: "Tool", version: { micro: 0 } })
        compare(JSON.parse(TestFiles.readText(info.path + "/iteminfo.json")),
                { title: "Old", typeKeywords: ["TOOL"], extra: null, tags: ["trees"], surveyed: 5000 })
        info.path = info.path + "/other.qml"
        compare(info.source, TestFiles.url(info.path + "/other.qml"))
    }

    function test_aDamagedDescriptionSurvivesAWrite() {
        const damaged = '{"mainFile": "survey.qml",}'
        TestFiles.writeText(root + "/Apps/a/appinfo.json", damaged)
        createTemporaryObject(infos, test, { path: root + "/Apps/a" }).write()
        compare(TestFiles.readText(root + "/Apps/a/appinfo.json.damaged"), damaged)
    }

    function test_listsAndFilters() {
        install("Apps/1", { title: "birds", tags: ["qml", "Nature"], owner: "ann" })
        install("Apps/2", { title: "Trees", tags: ["forest"], owner: "bob" })
        install("Apps/_hidden", { title: "Hidden" })
        install("Templates/3", { title: "Blank" }, { type: 2 })
        compare(titles(list.apps), ["birds", "Trees"])
        compare(list.tags, ["forest", "Nature"])
        for (const [text, expected] of [["REE", ["Trees"]], ["#nature", ["birds"]], ["#none @Bob", ["Trees"]], ["#", []]]) {
            list.filter.text = text
            compare(titles(list.filteredApps), expected)
        }
        const kept = list.apps[0]
        list.filter.clear()
        list.filter.types = AppInfo.App | AppInfo.Template
        list.sortByName(AppInfoList.Descending)
        list.refresh()
        gc()
        wait(0)
        compare(titles(list.filteredApps), ["Trees", "Blank", "birds"])
        compare(kept.title, "birds")
    }

    function test_searchesPageByPage() {
        install("Apps/a", { id: "a", title: "A" })
        server.answer("/sharing/rest/search?start=1", { json: { nextStart: 51, results: [{ id: "b", title: "B", thumbnail: "t.png" }] } })
        server.answer("/sharing/rest/search?start=51", { json: { nextStart: 51, results: [{ id: "a", modified: published }, { id: "c", title: "C" }] } })
        let shown = []
        list.filteredAppsChanged.connect(() => titles(list.filteredApps)) // as a view does at each page
        list.refreshComplete.connect(() => shown = titles(list.filteredApps))
        portal.signedIn = true
        completions.wait()
        compare(shown, ["A", "B", "C"])
        compare([titles(list.apps), list.onlineUpdatesCount, server.requestCount()], [["A", "B", "C"], 1, 2])
        verify(picture.load(list.apps[2].thumbnail))
        list.apps[1].write() // must not leave its token in the current folder
        verify(!TestFiles.exists("iteminfo.json"))

        server.answer("*", { json: { error: { message: "Invalid token" } } })
        list.refresh(true)
        tryCompare(completions, "count", 2)
        verify(!list.isRefreshing)
        portal.signedIn = false
        compare(titles(list.apps), ["A"])
    }

    function test_aPageThatRepeatsTheOneBeforeEndsTheSearch() {
        for (const start of [1, 51, 101])
            server.answer("/sharing/rest/search?start=" + start, { json: { nextStart: start + 50, results: [{ id: "a", title: "A" }] } })
        portal.signedIn = true
        completions.wait()
        compare([titles(list.apps), server.requestCount()], [["A"], 2])
    }

    function test_aPortalThatInventsItemsWithoutEndIsLeft() {
        const results = Array.from({ length: 1100 }, (_, index) => ({ id: "i" + index, title: "I" }))
        server.answer("/sharing/rest/search", { json: { total: 3, nextStart: 1101, results } })
        let message = ""
        list.error.connect(error => message = error.message)
        portal.signedIn = true
        completions.wait()
        compare([message, list.isRefreshing, list.apps.length, server.requestCount()],
                ["The portal's search does not end", false, 1100, 1])
    }

    function test_anotherPortalEndsTheSearch() {
        server.answer("/sharing/rest/search", { stall: true })
        portal.signedIn = true
        verify(list.isRefreshing)
        list.portal = null
        compare([list.isRefreshing, completions.count], [false, 1])
        list.portal = portal
        list.refresh(true)
        server.answer("/sharing/rest/search", { json: { results: [{ id: "a", title: "A" }] } })
        list.portalChanged.connect(() => list.refresh(true))
        list.portal = otherPortal
        tryCompare(completions, "count", 3)
        compare(titles(list.apps), ["A"])
    }

    function test_installsAnAppWithItsDependencies() {
        picture.clear(4, 3)
        verify(picture.save(root + "/photo.jpg"))
        offer({ id: "app", title: "App", thumbnail: "thumbnail/photo.JPG" },
              { body: archive({ "appinfo.json": '{"dependencies": ["module", "tiles"]}', "qml/a.qml": "" }) })
        server.answer(items + "app/info/thumbnail/photo.JPG", { body: TestFiles.readBytes(root + "/photo.jpg") })
        offer({ id: "module", typeKeywords: ["MODULE"], thumbnail: "missing.png" }, { body: archive({ qmldir: "" }) })
        offer({ id: "tiles", title: "Town", type: "Tile Package", name: "../../town.tpk" }, { body: archive({ "conf.xml": "" }) })
        download("app")
        compare(appPackage.status, ItemPackage.Ready)
        compare(appPackage.statusMessage, "Downloading dependency 2 of 2\r\nTown")
        compare(TestFiles.list(root + "/Apps/app"), ["appinfo.json", "iteminfo.json", "qml", "thumbnail.png"])
        compare(TestFiles.list(root + "/Modules/module"), ["iteminfo.json", "qmldir"])
        compare(TestFiles.list(root + "/Data/tiles"), ["iteminfo.json", "town.tpk"])

        server.answer("/sharing/rest/search", { json: { results: [{ id: "app", modified: published }] } })
        portal.signedIn = true
        completions.wait()
        compare([list.apps.length, list.onlineUpdatesCount, list.localUpdatesCount], [1, 0, 0])

        TestFiles.writeText(root + "/Apps/app/qml/mine.qml", "")
        offer({ id: "app" }, { body: archive({ "qml/b.qml": "" }) })
        download("app")
        compare(TestFiles.list(root + "/Apps/app/qml"), ["a.qml", "b.qml", "mine.qml"])
    }

    function test_thePicturesNameCannotLeadTheTokenElsewhere() {
        const names = ["../../../../other-app/a.png", "x\\..\\..\\..\\a.png", "..%2f..%2fa.png", "/other/a.png"]
        const results = [{ id: "../../x", title: "X", thumbnail: "a.png" }]
        names.forEach((thumbnail, row) => {
            const item = { id: "app" + row, title: "App " + row, thumbnail: thumbnail }
            results.push(item)
            offer(item, { body: archive({ "appinfo.json": "{}" }) })
            download(item.id)
            compare(appPackage.status, ItemPackage.Ready)
        })
        const expected = ["app2/info/..%252f..%252fa.png", "app3/info//other/a.png"].map(path => items + path)
        compare(server.requests().map(request => request.target).filter(target => !/items\/app\d(\/data)?$/.test(target)), expected)

        server.answer("/sharing/rest/search", { json: { results: results.map(item => Object.assign({}, item, { id: item.id + "-online" })) } })
        portal.signedIn = true
        completions.wait()
        const pictures = Array.from(list.apps).filter(app => !app.isLocal).map(app => String(app.thumbnail)).filter(url => url.includes("token="))
        compare(pictures.map(url => url.split("?")[0]), expected.map(path => server.url(path.replace("/info", "-online/info"))))
        compare(Array.from(list.apps).find(app => app.title === "X").itemId, "")
    }

    // As two downloads at once may leave it, without the mark of a whole one.
    function test_aPartThatLacksFilesGetsThem() {
        offer({ id: "app" }, { body: archive({ "appinfo.json": '{"dependencies": ["module"]}' }) })
        for (const data of [{ status: 500 }, { body: archive({ qmldir: "", "a.qml": "new" }) }, { status: 500 }]) {
            offer({ id: "module", typeKeywords: ["Module"] }, data)
            if (!TestFiles.exists(root + "/Modules/module/qmldir")) {
                TestFiles.writeText(root + "/Modules/module/iteminfo.json", '{"id": "module"}')
                TestFiles.writeText(root + "/Modules/module/a.qml", "mine")
            }
            download("app")
            compare(appPackage.status, ItemPackage.Ready)
        }
        compare(TestFiles.list(root + "/Modules/module"), ["a.qml", "iteminfo.json", "qmldir"])
        compare(TestFiles.readText(root + "/Modules/module/a.qml"), "mine")
        compare(server.requestCount("*/module/data"), 2)
    }

    // The archive's own times are all the same, and later than the item.
    function test_anUpdateIsOfferedAndRuns() {
        const info = createTemporaryObject(infos, test)
        for (const modified of [published, published + 60000]) {
            offer({ id: "app", modified: modified }, { body: archive({ "appinfo.json": "{}", "main.qml": "" }) })
            download("app")
            info.path = ""
            info.path = root + "/Apps/app"
            compare(Math.floor(info.modified.getTime() / 1000), Math.floor(modified / 1000))
            compare(Velmora.fileFolder(info.path).fileInfo("main.qml").lastModified.getTime(), info.modified.getTime())
        }
    }

    function test_installsACompressedFolder() {
        offer({ id: "app" }, { body: archive({ "Town\\appinfo.json": "{}", "Town\\qml\\a.qml": "", "__MACOSX/x": "" }) })
        download("app")
        compare(appPackage.status, ItemPackage.Ready)
        compare(TestFiles.list(root + "/Apps/app"), ["appinfo.json", "iteminfo.json", "qml"])
        offer({ id: "notes" }, { body: archive({ "a.txt": "" }) })
        download("notes")
        compare(appPackage.status, ItemPackage.Error)
    }

    function test_triesAgainAsSoonAsItHearsOfAnError() {
        offer({ id: "app" }, [{ status: 500 }, { body: archive({ "appinfo.json": "{}" }) }])
        const statuses = []
        const again = () => {
            appPackage.errorChanged.disconnect(again)
            appPackage.download()
        }
        appPackage.errorChanged.connect(again)
        appPackage.statusChanged.connect(() => statuses.push(appPackage.status))
        appPackage.appInfo = createTemporaryObject(infos, test, { itemId: "app" })
        appPackage.download()
        tryCompare(appPackage, "status", ItemPackage.Ready)
        compare(statuses, [ItemPackage.Downloading, ItemPackage.Downloading, ItemPackage.Ready])
    }

    // As from a hotspot's login page, or over a connection that announces no length.
    function test_onlyAWholeTilePackageReplacesTheOld() {
        const tiles = { id: "tiles", type: "Tile Package", name: "town.tpk" }
        const whole = archive({ "conf.xml": "" })
        const page = { body: "<html>Please log in</html>" }
        const item = createTemporaryObject(itemPackages, test, { portal: portal })
        TestFiles.writeText(root + "/Data/tiles/town.tpk", "old")
        for (const [data, description] of [[page], [{ body: whole.slice(0, 60) }], [{ body: whole }, page]]) {
            offer(tiles, data)
            if (description)
                server.answer(items + "tiles", description)
            item.download("tiles")
            tryVerify(() => item.status !== ItemPackage.Downloading)
            compare([item.status, TestFiles.list(root + "/Data/tiles")], [ItemPackage.Error, ["town.tpk"]])
            compare(TestFiles.readText(root + "/Data/tiles/town.tpk"), "old")
        }
    }

    function test_twoDownloadsOfOneItem() {
        offer({ id: "tiles", type: "Tile Package", name: "town.tpk" }, { body: archive({ "conf.xml": "" }), heldUntil: "both" })
        const both = [1, 2].map(() => createTemporaryObject(itemPackages, test, { portal: portal }))
        both.forEach(item => item.download("tiles"))
        tryVerify(() => server.requestCount("*/data") === 2)
        server.release("both")
        tryVerify(() => both.every(item => item.status !== ItemPackage.Downloading))
        compare([both.map(item => item.status), TestFiles.list(root + "/Data")], [[ItemPackage.Ready, ItemPackage.Ready], ["tiles"]])
    }

    function test_aDownloadDroppedAtItsLastProgressStaysDropped() {
        offer({ id: "app" }, {})
        appPackage.progress.connect(() => { if (server.requestCount("*/data") > 0) appPackage.appInfo = null })
        download("app")
        compare([appPackage.status, TestFiles.list(root + "/Apps")], [ItemPackage.Null, []])
    }

    function test_aFailedDownloadChangesNothing() {
        install("Apps/old", { id: "old" })
        const whole = archive({ "appinfo.json": "new", "main.qml": "new" })
        const failures = [{ body: whole, cutAfter: 60 }, { status: 500 }, {}, { json: { error: { message: "Denied" } } },
                          { body: archive({ "appinfo.json": "new", "../escaped": "" }) }]
        const noApp = { body: archive({ "notes.txt": "" }) }
        for (const id of ["old", "new", "../Data", ""]) {
            for (const failure of id === "old" ? failures : failures.concat(noApp)) {
                offer({ id: id }, failure)
                download(id)
                compare(appPackage.status, ItemPackage.Error)
                verify(appPackage.error.message)
                compare(["Apps", "Data", ".cache/packages"].map(folder => TestFiles.list(root + "/" + folder)),
                        [["old"], [], []])
                compare(TestFiles.readText(root + "/Apps/old/appinfo.json"), "{}")
            }
        }
    }
}
