import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Desktop 1.0
import Testing 1.0

TestCase {
    name: "FileSystemWatcher"

    FileSystemWatcher { id: watcher }
    FileFolder { id: home; path: "~" } // it saves by renaming
    SignalSpy { id: fileChanges; target: watcher; signalName: "fileChanged" }
    SignalSpy { id: folderChanges; target: watcher; signalName: "folderChanged" }

    function test_followsAFileThroughSaves() {
        verify(home.writeTextFile("notes", ""))
        watcher.paths = ["~/notes", "~/missing", "~"]
        compare(watcher.paths, [home.path, home.filePath("notes")])
        verify(!watcher.addPath(home.url))
        for (let save = 0; save < 3; ++save) {
            fileChanges.clear()
            verify(home.writeTextFile("notes", "save " + save))
            fileChanges.wait()
            wait(20)
        }
        compare(folderChanges.signalArguments[0][0], home.path)
        verify(watcher.removePath("~/notes"))
        compare(watcher.files.length, 0)
    }

    function test_aLoopOverPathsMayRemoveThem() {
        watcher.paths = ["/", "/tmp", "/usr"]
        const folders = watcher.folders
        for (const path of watcher.paths)
            verify(watcher.removePath(path))
        compare([watcher.paths.length, folders.length], [0, 3])
        watcher.paths.push("/usr")
        compare(watcher.paths, ["/usr"])
        watcher.clear()
    }

    function test_followsAFolderThatIsMadeAnew() {
        const folder = Velmora.fileFolder("~/data")
        verify(folder.makeFolder() && watcher.addPath("~/data"))
        folderChanges.clear()
        verify(folder.removeFolder() && folder.makeFolder())
        tryVerify(() => folderChanges.count > 0)
        verify(watcher.folders.includes(folder.path))
        folderChanges.clear()
        verify(folder.writeTextFile("new", ""))
        tryVerify(() => folderChanges.count > 0)

        verify(folder.removeFolder())
        tryVerify(() => !watcher.folders.includes(folder.path))
    }
}
