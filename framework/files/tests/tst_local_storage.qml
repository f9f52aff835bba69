import QtQuick 2.15
import QtQuick.LocalStorage 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Testing 1.0

TestCase {
    name: "LocalStorage"

    function rowsOf(name) {
        let count = 0
        LocalStorage.openDatabaseSync(name, "", name, 1000).transaction(change => {
            change.executeSql("CREATE TABLE IF NOT EXISTS notes (note)")
            change.executeSql("INSERT INTO notes VALUES ('oak')")
            count = change.executeSql("SELECT * FROM notes").rows.length
        })
        return count
    }

    // A journal names its super-journal behind the page with the lock, with the length and the sum of
    // the name's bytes (https://www.sqlite.org/fileformat2.html, 3.2).
    function journalNaming(path, pageSize, pages) {
        const magic = [0xd9, 0xd5, 5, 0xf9, 0x20, 0xa1, 0x63, 0xd7]
        const number = value => [24, 16, 8, 0].map(shift => value >>> shift & 255)
        const name = path.split("").map(letter => letter.charCodeAt(0))
        const head = [...magic, ...[].concat(...[0, 1, pages, 512, pageSize].map(number))]
        const tail = [...number(0x40000000 / pageSize + 1), ...name, ...number(name.length),
                      ...number(name.reduce((sum, each) => sum + each, 0)), ...magic]
        return new Uint8Array([...head, ...Array(512 - head.length).fill(0), ...tail]).buffer
    }

    function test_aCopiedJournalDeletesNoOtherFile() {
        const folder = TestFiles.temporaryFolder()
        const diary = folder + "/diary.txt"
        TestFiles.writeText(diary, "private")
        Velmora.offlineStoragePath = TestFiles.url(folder)
        compare(rowsOf("made"), 1)
        const databases = folder + "/Databases/"
        const made = TestFiles.list(databases).find(name => name.endsWith(".sqlite"))
        const copy = Qt.md5("copied") + ".sqlite"
        const bytes = new Uint8Array(TestFiles.readBytes(databases + made))
        const pageSize = bytes[16] << 8 | bytes[17]
        TestFiles.writeBytes(databases + copy, bytes.buffer)
        TestFiles.writeText(databases + copy.replace("sqlite", "ini"),
                            TestFiles.readText(databases + made.replace("sqlite", "ini")).replace(/made/g, "copied"))
        TestFiles.writeBytes(databases + copy + "-journal", journalNaming(diary, pageSize, bytes.length / pageSize))
        compare([rowsOf("copied"), TestFiles.exists(diary)], [2, true])
    }
}
