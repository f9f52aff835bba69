import QtQuick 2.15
import QtTest 1.15
import QtPositioning 5.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    name: "Files"

    readonly property var log: new Uint8Array([0x37, 0x7f, 6, 0x82]).buffer // as SQLite begins one

    FileFolder { id: folder }
    File { id: file }
    StorageInfo { id: storage }
    ZipWriter { id: archive }
    ZipReader { id: unpacker }
    NetworkRequest { id: download }
    ScriptedServer { id: server }
    Component { id: bound; QtObject { property FileInfo info; readonly property int shown: info.permissions } }
    Component {
        id: listing
        QtObject {
            readonly property string first: below.filePath("first")
            readonly property FileFolder below: FileFolder { path: Velmora.userHomeFolder.path }
            readonly property string last: below.filePath("last")
            readonly property var names: below.fileNames()
        }
    }
    Component {
        id: sharing
        QtObject {
            readonly property FileFolder shared: FileFolder {}
            readonly property string data: namesIn("data")
            readonly property string others: namesIn("others")

            function namesIn(name) {
                shared.path = folder.filePath(name)
                return shared.fileNames().join()
            }
        }
    }
    Component { id: folderComponent; FileFolder {} }
    Component {
        id: guest
        QtObject {
            property FileFolder shared
            property string wanted
            readonly property string names: namesIn(wanted)

            function namesIn(path) {
                if (path)
                    shared.path = path
                return shared ? shared.fileNames().join() : ""
            }
        }
    }
    SignalSpy { id: fileErrors; target: file; signalName: "errorChanged" }

    function init() {
        folder.path = TestFiles.temporaryFolder()
        archive.path = unpacker.path = folder.filePath("new.zip")
        download.responsePath = folder.filePath("site.db")
        for (const name of ["a.txt", "b.json", ".hidden", "data/c.txt", "data/.d"])
            TestFiles.writeText(folder.filePath(name), "12345")
    }

    function cleanup() {
        file.close()
        file.textEncoding = BinaryData.TextEncodingUtf8
    }

    function test_lists() {
        compare(folder.fileNames(), ["a.txt", "b.json"])
        compare(folder.fileNames("*", true), ["a.txt", "b.json", "data/c.txt"])
        compare(folder.fileNames(["*.txt", "*.json"], true), ["a.txt", "b.json"])
        compare(folder.folderNames(), ["data"])
        compare(folder.size, 25)
    }

    function test_aBindingFollowsThePathOfTheFolderItAsks() {
        const made = createTemporaryObject(listing, this)
        const paths = () => [made.first, made.last]
        const home = Velmora.userHomeFolder.path
        compare(paths(), [`${home}/first`, `${home}/last`])
        made.below.path = folder.filePath("data")
        compare(paths(), [folder.filePath("data/first"), folder.filePath("data/last")])
        compare(made.names, ["c.txt"])
    }

    function test_bindingsShareAFolderThatEachLeadsToItsOwnPath() {
        folder.makePath("others")
        folder.writeTextFile("others/d.txt", "")
        const made = createTemporaryObject(sharing, this)
        compare([made.data, made.others], ["c.txt", "d.txt"])
    }

    // It may get the address of the one that is gone.
    function test_aBindingFollowsTheFolderThatOneBeforeItHasMoved() {
        const shared = createTemporaryObject(folderComponent, this)
        for (let i = 0; i < 20; ++i) {
            const mover = guest.createObject(this, { shared, wanted: folder.filePath("data") })
            compare(mover.names, "c.txt")
            mover.destroy()
            wait(0)
            const asking = createTemporaryObject(guest, this, { shared })
            shared.path = folder.path
            compare(asking.names, folder.fileNames().join())
        }
    }

    function test_wholeFiles() {
        verify(folder.writeFile("bytes", "AP8=", { decode: "BASE64" }))
        verify(folder.writeFile("copy", folder.readFile("bytes")))
        compare(String(folder.readFile("copy", { encode: "hex" })), "00ff")
        verify(!folder.writeFile("a.txt", undefined))
        verify(!folder.writeFile("a.txt", null))
        verify(folder.writeFile("view", new Uint8Array(folder.readFile("bytes")).subarray(1)))
        compare(String(folder.readFile("view", { encode: "hex" })), "ff")
        for (const noText of [undefined, null, { a: 1 }, [{ a: 1 }], folder, () => "text"])
            verify(!folder.writeTextFile("a.txt", noText), String(noText))
        for (const noObject of [undefined, null, [1, 2], '{"a": 1}'])
            verify(!folder.writeJsonFile("a.txt", noObject), String(noObject))
        compare(folder.readTextFile("a.txt"), "12345")
        verify(folder.writeJsonFile("b.json", { list: [1, "é"], on: true }))
        compare(folder.readJsonFile("b.json"), { list: [1, "é"], on: true })
        const when = new Date(2024, 1, 29, 8, 0)
        verify(folder.writeJsonFile("c.json", { visits: [{ when }] }))
        compare(folder.readJsonFile("c.json").visits[0].when, when.toISOString())
        verify(!folder.writeTextFile("missing/e.txt", "text"))
    }

    ListModel { id: sprayings; ListElement { product: "copper"; dose: 2.5; plots: [ListElement { name: "A" }] } }
    QtObject { id: circle; property var self: circle }
    QtObject { id: tree; property int height: 12; property var grow: () => ++height }

    function test_jsonFilesHaveWhatObjectsHold() {
        const row = { product: "copper", dose: 2.5, plots: [{ name: "A" }] }
        verify(folder.writeJsonFile("c.json", { rows: [sprayings.get(0)], all: sprayings, size: Qt.size(1, 2), none: null, tree,
                                                at: QtPositioning.coordinate(3, 4, 5) }))
        compare(folder.readJsonFile("c.json"), { rows: [row], all: [row], size: { width: 1, height: 2 }, none: undefined, tree: { height: 12 },
                                                at: { latitude: 3, longitude: 4, altitude: 5, isValid: true } })
        ignoreWarning(/a\.b\[1\]\.self holds itself/)
        verify(!folder.writeJsonFile("c.json", { a: { b: [1, circle] } }))
        const own = { empty: {}, rows: [[], { n: 1 }] }
        verify(folder.writeJsonFile("own.json", { first: own, second: own }))
        own.rows[1].back = own.rows
        ignoreWarning(/own\.rows\[1\]\.back holds itself/)
        verify(!folder.writeJsonFile("c.json", { own }))
        ignoreWarning(/The value is a function/)
        verify(!folder.writeJsonFile("c.json", "a".trim))
        compare(folder.readJsonFile("c.json").rows, [row])
    }

    function test_copies() {
        verify(folder.copyFile("data", folder.filePath("new/data")))
        compare(TestFiles.list(folder.filePath("new/data")), [".d", "c.txt"])
        verify(folder.copyFile("a.txt", "data/a.txt") && folder.fileExists("data/a.txt"))
        verify(folder.folder("data").removeFile("a.txt"))
        verify(!folder.copyFile("a.txt", folder.filePath("b.json")))
        verify(!folder.copyFile("data", folder.filePath("data/inner")))
        compare(TestFiles.list(folder.filePath("data")), [".d", "c.txt"])
    }

    // SQLite would write what an app that was killed has left into whatever has the database's name.
    function test_aDatabaseGetsNoLogOfAFormerOne_data() {
        return [{ tag: "copied", put: () => folder.copyFile("new.db", "site.db") },
                { tag: "renamed", put: () => folder.renameFile("new.db", "site.db") },
                { tag: "written", replaces: true, put: () => folder.writeFile("site.db", "new") },
                { tag: "unpacked", replaces: true, put: () => unpacker.extractAll(folder.path) },
                { tag: "downloaded", replaces: true,
                  put: () => { download.open("GET", server.url("/")); download.send() } }]
    }

    function test_aDatabaseGetsNoLogOfAFormerOne(row) {
        server.answer("*", { body: "new" })
        TestFiles.writeBytes(folder.filePath("site.db-wal"), log)
        TestFiles.writeText(folder.filePath("new.db"), "new")
        TestFiles.writeText(folder.filePath("site.db-wal-of-replaced-file"), "Earlier edits")
        TestFiles.writeText(folder.filePath("site.db-journal"), "A diary")
        verify(archive.addFile(folder.filePath("new.db"), "site.db"))
        if (row.replaces)
            TestFiles.writeText(folder.filePath("site.db"), "old")
        row.put()
        tryVerify(() => folder.readTextFile("site.db") === "new")
        compare(folder.readTextFile("site.db-of-replaced-file-2"), row.replaces ? "old" : "")
        compare(folder.fileNames("site.db-*"),
                ["site.db-journal"].concat(row.replaces ? "site.db-of-replaced-file-2" : [],
                                           "site.db-wal-of-replaced-file", "site.db-wal-of-replaced-file-2"))
        compare(folder.readTextFile("site.db-wal-of-replaced-file"), "Earlier edits")
    }

    function test_aDatabaseKeepsItsOwnLogThatCameFirst() {
        TestFiles.writeText(folder.filePath("data/a.db"), "new")
        TestFiles.writeBytes(folder.filePath("data/a.db-wal"), log)
        folder.makePath("copy")
        for (const name of ["a.db-wal", "a.db"])
            verify(archive.addFile(folder.filePath("data/" + name)) && folder.copyFile("data/" + name, "copy/" + name))
        wait(20) // or the times of both would be the same
        for (const name of ["a.db-wal", "a.db"])
            verify(folder.renameFile("data/" + name, name))
        verify(unpacker.extractAll(folder.filePath("unpacked")))
        for (const place of ["", "copy/", "unpacked/"])
            verify(folder.fileExists(place + "a.db-wal"), place)
    }

    function test_removesOnlyWhatIsNamed() {
        const data = folder.folder("data")
        for (const name of [undefined, "", ".", "..", "x/.."])
            verify(!data.removeFolder(name, true), String(name))
        verify(!folder.removeFolder("data"))
        verify(folder.removeFolder("data", true))
        verify(!data.exists)

        verify(data.makeFolder() && data.makePath("x/y") && data.removePath("x/y"))
        verify(data.makePath("x") && data.removePath(data.filePath("x")))
        verify(data.exists)
        compare(TestFiles.list(data.path), [])
        data.path = "" // as from a setting that is missing
        const unnamed = createTemporaryQmlObject("import Kartix.Velmora 1.0; FileFolder {}", this)
        for (const place of [data, unnamed, Velmora.fileFolder("")]) {
            compare(place.path, unnamed.path)
            verify(place.writeTextFile("others", "") && place.fileNames().includes("others"))
            verify(!place.removeFolder() && place.removeFile("others"))
        }
    }

    function test_removesALinkAndNotWhatItLeadsTo() {
        for (const remove of [() => folder.removeFolder("card", true), () => folder.folder("card").removeFolder()]) {
            TestFiles.writeLink(folder.filePath("card"), folder.filePath("data"))
            verify(remove() && !folder.fileExists("card"))
            compare(TestFiles.list(folder.filePath("data")), [".d", "c.txt"])
        }
    }

    function test_linesInEveryEncoding_data() {
        return [{ tag: "UTF-8", encoding: BinaryData.TextEncodingUtf8, text: "é€" },
                { tag: "Latin-1", encoding: BinaryData.TextEncodingLatin1, text: "é" },
                { tag: "UTF-16", encoding: BinaryData.TextEncodingUtf16, text: "\u010a\u0a0d" }]
    }

    function test_linesInEveryEncoding(row) {
        file.path = folder.filePath("lines")
        file.textEncoding = row.encoding
        verify(file.open(File.OpenModeWriteOnly))
        file.writeLine(row.text + "\r")
        file.write("last")
        file.close()
        verify(file.open())
        compare([file.readLine(), file.readLine(), file.atEnd], [row.text + "\n", "last", true])
    }

    function test_anOpenFileStaysTheSame() {
        const file = folder.file("a")
        verify(file.open(File.OpenModeWriteOnly))
        file.path = folder.filePath("b")
        file.write("a")
        file.close()
        verify(!file.exists && file.open(File.OpenModeWriteOnly))
        file.write("b")
        file.close()
        compare([folder.readTextFile("a"), folder.readTextFile("b")], ["a", "b"])
    }

    function test_aFailedWriteIsReported() {
        file.path = "/dev/full"
        verify(file.open(File.OpenModeWriteOnly))
        fileErrors.clear()
        file.writeLine("lost")
        file.close()
        compare(fileErrors.count, 1)
        verify(file.error !== File.NoError)
    }

    function test_aFailedReadIsReported() {
        file.path = "/proc/self/mem" // whose first page nobody can read
        verify(file.open(File.OpenModeReadOnly))
        fileErrors.clear()
        compare([file.read(10).byteLength, fileErrors.count, file.error], [0, 1, File.ErrorRead])
    }

    function test_whatIsNeitherTextNorBytesIsAnError() {
        const file = folder.file("p.txt")
        verify(file.open(File.OpenModeWriteOnly))
        for (const odd of [12.5, ["a"], { a: 1 }, null, undefined]) {
            file.write(odd)
            verify(file.error !== File.NoError && file.errorString && !file.flush())
            file.write("")
            compare(file.error, File.NoError)
        }
        file.write(new Uint8Array(folder.readFile("a.txt")).subarray(1, 3))
        file.close()
        compare(folder.readTextFile("p.txt"), "23")
    }

    function test_fileInfo() {
        const info = folder.fileInfo("data/c.txt")
        const holder = info.folder
        compare([info.baseName, info.size, info.isFile, holder.folderName], ["c", 5, true, "data"])
        verify(info.setPermissions(FileInfo.ReadOwner | FileInfo.ReadGroup))
        compare(info.permissions & 0x77, FileInfo.ReadGroup)
        info.url = folder.fileUrl("a.txt")
        compare(holder.path, folder.path)

        info.url = folder.fileUrl("late.txt")
        const rights = createTemporaryObject(bound, this, { info })
        verify(!info.exists && !rights.shown)
        folder.writeTextFile("late.txt", "late")
        compare([info.exists, info.isFile, info.size], [false, false, 0])
        info.refresh()
        compare([info.exists, info.isFile, info.size], [true, true, 4])
        verify(rights.shown & FileInfo.ReadOwner)
    }

    function test_storage() {
        if (!/ \/ /.test(TestFiles.readText("/proc/self/mounts")))
            skip("The root folder is no volume, as in a chroot.")
        verify(storage.isRoot)
        storage.path = folder.path
        verify(storage.bytesTotal >= storage.bytesAvailable && storage.bytesAvailable > 0)
        verify(folder.path.startsWith(storage.folder.path))
        verify(storage.mountedVolumes[0].isValid)
        compare(JSON.parse(JSON.stringify({ storage })).storage.path, storage.path) // without reading the whole volume
    }
}
