import QtTest 1.15
import Kartix.Velmora.Multimedia 1.0
import Testing 1.0

TestCase {
    name: "AudioRecorder"

    AudioRecorder { id: recorder }
    SignalSpy { id: settingsChanges; target: recorder; signalName: "audioSettingsChanged" }

    function test_settingsKeepEachOther() {
        settingsChanges.clear()
        recorder.sampleRate = 8000
        recorder.channelCount = 1
        recorder.channelCount = 1
        compare([recorder.sampleRate, settingsChanges.count], [8000, 2])
    }

    function test_recordsSilence() {
        const path = TestFiles.temporaryFolder() + "/note.wav"
        recorder.input = "alsa:null"
        recorder.containerFormat = "audio/x-wav"
        recorder.codec = "audio/x-raw"
        recorder.outputLocation = TestFiles.url(path)
        recorder.record()
        tryCompare(recorder, "status", AudioRecorder.RecordingStatus, 30000)
        tryVerify(() => recorder.duration > 0, 30000)
        recorder.stop()
        tryVerify(() => recorder.status !== AudioRecorder.RecordingStatus
                        && recorder.status !== AudioRecorder.FinalizingStatus, 30000)
        compare([recorder.errorString, TestFiles.readText(path).slice(0, 4)], ["", "RIFF"])
    }

    function test_saysWhyItCannotRecord() {
        recorder.input = "alsa:missing"
        recorder.record()
        tryVerify(() => recorder.error !== AudioRecorder.NoError && recorder.errorString)
    }
}
