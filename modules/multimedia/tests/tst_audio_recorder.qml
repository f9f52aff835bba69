import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Multimedia 1.0
import Testing 1.0

TestCase {
    name: "AudioRecorder"

    AudioRecorder { id: recorder }
    Component { id: recorders; AudioRecorder { input: "alsa:null"; containerFormat: "audio/x-wav"; codec: "audio/x-raw" } }
    SignalSpy { id: settingsChanges; target: recorder; signalName: "audioSettingsChanged" }

    function test_settingsKeepEachOther() {
        settingsChanges.clear()
        recorder.sampleRate = 8000
        recorder.channelCount = 1
        recorder.channelCount = 1
        compare([recorder.sampleRate, settingsChanges.count], [8000, 2])
    }

    function test_recordsSilenceAlsoAfterAFailure() {
        recorder.input = "alsa:null"
        recorder.containerFormat = "audio/x-wav"
        recorder.codec = "audio/x-raw"
        recorder.outputLocation = "file:///missing/card/note.wav"
        recorder.record()
        tryVerify(() => recorder.error !== AudioRecorder.NoError && recorder.state === AudioRecorder.StoppedState)

        const folder = TestFiles.temporaryFolder()
        const notes = ["/one.wav", "/two.wav", "/three.wav"].map(name => folder + name)
        for (const note of notes) { // each at once after the one before
            recorder.outputLocation = TestFiles.url(note)
            recorder.record()
            tryVerify(() => recorder.status === AudioRecorder.RecordingStatus && recorder.duration > 0, 30000)
            recorder.stop()
        }
        tryVerify(() => recorder.status !== AudioRecorder.FinalizingStatus, 30000)
        compare([recorder.errorString].concat(notes.map(note => TestFiles.readText(note).slice(0, 4))),
                ["", "RIFF", "RIFF", "RIFF"])
    }

    function test_aRecordingThatIsStoppedAtOnceIsWhole() {
        const folder = Velmora.fileFolder(TestFiles.temporaryFolder())
        const hasty = recorders.createObject(this)
        const notes = ["one.wav", "two.wav", "three.wav"]
        for (const note of notes) {
            hasty.outputLocation = folder.fileUrl(note)
            hasty.record()
            hasty.stop()
            compare(hasty.state, AudioRecorder.StoppedState)
            tryVerify(() => hasty.status !== AudioRecorder.FinalizingStatus, 30000)
            verify(folder.fileInfo(note).size > 44, note)
        }
        compare(hasty.errorString, "")
        hasty.outputLocation = ""
        hasty.record()
        tryVerify(() => hasty.duration > 0, 30000)
        verify(Velmora.fileInfo(hasty.actualLocation).exists, hasty.actualLocation)
        hasty.destroy()
    }

    function test_aNewPlaceCountsFromTheNextRecording() {
        const folder = Velmora.fileFolder(TestFiles.temporaryFolder())
        const moving = createTemporaryObject(recorders, this, { outputLocation: folder.fileUrl("one.wav") })
        moving.record()
        tryVerify(() => moving.duration > 0, 30000)
        moving.outputLocation = folder.fileUrl("two.wav")
        compare([moving.outputLocation, moving.actualLocation], [folder.fileUrl("two.wav"), folder.fileUrl("one.wav")])
        for (const name of ["one.wav", "two.wav"]) {
            moving.stop()
            tryVerify(() => moving.status !== AudioRecorder.FinalizingStatus, 30000)
            compare([moving.errorString, moving.actualLocation], ["", folder.fileUrl(name)])
            verify(folder.fileInfo(name).size > 44, name)
            moving.record()
            tryVerify(() => moving.duration > 0, 30000)
        }
    }

    function test_aRecordingOutlivesItsRecorder() {
        const folder = Velmora.fileFolder(TestFiles.temporaryFolder())
        const leaving = recorders.createObject(null, { outputLocation: folder.fileUrl("left.wav") })
        leaving.record()
        tryVerify(() => leaving.duration > 0, 30000)
        leaving.destroy()
        tryVerify(() => { // the length of the sound is written last
            const file = folder.readFile("left.wav")
            return file.byteLength > 44 && new DataView(file).getUint32(40, true) === file.byteLength - 44
        }, 30000)
    }

    function test_anOlderRecordingStaysUntilThereIsSound() {
        const folder = Velmora.fileFolder(TestFiles.temporaryFolder())
        const note = folder.filePath("note.wav")
        TestFiles.writeText(note, "the older recording")
        const again = createTemporaryObject(recorders, this, { input: "alsa:missing", outputLocation: folder.fileUrl("note.wav") })
        again.record()
        tryVerify(() => again.error !== AudioRecorder.NoError && again.errorString)
        tryCompare(again, "state", AudioRecorder.StoppedState)
        compare(TestFiles.readText(note), "the older recording") // an empty file may lie beside it until the next begins
        compare([again.outputLocation, again.actualLocation], [folder.fileUrl("note.wav"), folder.fileUrl("note.wav")])

        const told = []
        again.errorChanged.connect(() => told.push(again.error))
        again.input = "alsa:null"
        again.record()
        compare(told, [AudioRecorder.NoError])
        tryVerify(() => again.duration > 0, 30000)
        again.stop()
        tryVerify(() => again.status !== AudioRecorder.FinalizingStatus, 30000)
        compare([again.errorString, TestFiles.readText(note).slice(0, 4)], ["", "RIFF"])
        compare([again.actualLocation, TestFiles.list(folder.path)], [folder.fileUrl("note.wav"), ["note.wav"]])
    }
}
