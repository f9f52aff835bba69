import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    name: "Zip"

    property string folder

    ZipReader { id: reader }
    ZipWriter { id: writer }
    SignalSpy { id: progress; target: reader; signalName: "progress" }
    SignalSpy { id: errors; target: reader; signalName: "error" }

    function init() {
        folder = TestFiles.temporaryFolder()
        reader.path = "data/survey.zip" // the archives in data/ were written by Python's zipfile
        progress.clear()
        errors.clear()
    }

    function test_listsAndReads() {
        compare(reader.fileNames, ["docs/readme.txt", "Docs/é.json", "data/sub/b.txt", "data/a.txt", "empty.txt"])
        compare(reader.folderNames, ["docs", "data/sub", "data", "."])
        compare(reader.readJsonFile("Docs/é.json"), { a: null, n: 2 })
        verify(!reader.exists("DATA/a.txt"))
        const info = reader.fileInfo("docs/readme.txt")
        compare([info.size, info.path, info.suffix], [10000, "docs", "txt"])
        compare(info.lastModified, new Date(2020, 4, 31, 12, 30, 10))
        compare(reader.fileInfo("missing"), null)
    }

    function test_extracts() {
        verify(reader.extractFile("docs/readme.txt", folder + "/readme"))
        compare(progress.signalArguments.length, 4)
        compare(progress.signalArguments[1][2], 40.96)
        verify(reader.extractAll(TestFiles.url(folder + "/part"), "data"))
        verify(!reader.extractAll(folder + "/none", "dat"))
        compare(TestFiles.list(folder + "/part"), ["a.txt"])
        for (const unpack of [to => reader.extractFile("data/a.txt", to + "/a.txt"), to => reader.extractAll(to, "data")]) {
            const home = TestFiles.homeFolder() + "/unpacked"
            Velmora.fileFolder(home).makeFolder()
            verify(unpack("~/unpacked"))
            compare(TestFiles.list(home), ["a.txt"])
            TestFiles.remove(home)
        }
        reader.path = "data/none.zip"
        verify(reader.extractAll(folder))
    }

    // As archives from 4 GB on have them. These sizes and places are small.
    function test_readsNumbersOf64Bits() {
        reader.path = "data/wide_numbers.zip"
        compare(reader.fileInfo("deflated.txt").size, 11000)
        compare(reader.readTextFile("deflated.txt"), "many trees ".repeat(1000))
        verify(reader.extractAll(folder))
        compare(TestFiles.readText(folder + "/stored.txt"), "one tree")
        compare(TestFiles.readText(folder + "/small.txt"), "small")
    }

    function test_tellsNamesOfOldProgramsApart() {
        reader.path = "data/code_page.zip" // without the mark of UTF-8
        verify(reader.extractAll(folder))
        compare(TestFiles.list(folder), ["Fläche.txt", "Flöche.txt"])
        compare(reader.readTextFile("Flöche.txt"), "rafts")
    }

    function test_handlersMayUseTheReaderMeanwhile() {
        const meddle = () => { reader.readTextFile("data/a.txt"); reader.close() }
        reader.progress.connect(meddle)
        verify(reader.extractAll(folder))
        reader.progress.disconnect(meddle)
        compare(TestFiles.readText(folder + "/docs/readme.txt").length, 10000)
        compare(TestFiles.list(folder), ["Docs", "data", "docs", "empty.txt"])
    }

    function test_hostileEntriesChangeNothing() {
        TestFiles.writeText(folder + "/out/broken.txt", "old")
        reader.path = "data/hostile.zip"
        verify(!reader.extractAll(folder + "/out"))
        compare(TestFiles.list(folder), ["out"])
        compare(TestFiles.list(folder + "/out"), ["broken.txt", "good.txt"])
        compare(TestFiles.readText(folder + "/out/broken.txt"), "old")
        compare(errors.signalArguments[0][2], ZipReader.CrcError)
    }

    function test_writes() {
        TestFiles.writeText(folder + "/deep/a.txt", "first")
        reader.path = writer.path = folder + "/new.zip"
        verify(writer.addFile(folder + "/deep/a.txt"))
        verify(writer.addFile(folder + "/deep/a.txt", "docs//./é.txt", "a comment"))
        verify(!writer.addFile(folder + "/missing", "", "", false))
        verify(!writer.addFile(writer.path))
        compare(reader.fileNames, ["a.txt", "docs/é.txt"])
        compare(reader.readTextFile("docs/é.txt"), "first")

        TestFiles.writeText(folder + "/deep/a.txt", "later")
        verify(writer.addFile(folder + "/deep/a.txt"))
        reader.refresh()
        compare(reader.readTextFile("a.txt"), "later")

        verify(writer.addFile(folder + "/deep/a.txt", "only", "", false))
        reader.refresh()
        compare(reader.fileNames, ["only"])
    }
}
