#pragma once

#include "utility_qt/number_list.h"

#include <QAudioRecorder>
#include <QPointer>
#include <QTimer>
#include <QUrl>
#include <QVariantList>

#include <memory>
#include <optional>

class LateName;

// Records an audio input of the machine into a file. The elements of `availableInputs`,
// `availableCodecs` and `availableContainerFormats` are objects with "name" and "description".
// Settings that the system cannot use show as an error when recording starts.
class AudioRecorder : public QObject {
    Q_OBJECT
    // The name of the input that the system prefers.
    Q_PROPERTY(QString defaultInput READ defaultInput NOTIFY availableInputsChanged)
    Q_PROPERTY(QVariantList availableInputs READ availableInputs NOTIFY availableInputsChanged)
    Q_PROPERTY(QVariantList availableCodecs READ availableCodecs CONSTANT)
    Q_PROPERTY(QVariantList availableContainerFormats READ availableContainerFormats CONSTANT)
    Q_PROPERTY(QVariant availableSampleRates READ availableSampleRates NOTIFY audioSettingsChanged)
    // Whether any rate between those of `availableSampleRates` will do, too.
    Q_PROPERTY(bool continuousSampleRates READ continuousSampleRates NOTIFY audioSettingsChanged)
    // The name of one of `availableInputs`.
    Q_PROPERTY(QString input READ input WRITE setInput NOTIFY inputChanged)
    // `input` as people know it.
    Q_PROPERTY(QString inputDescription READ inputDescription NOTIFY inputChanged)
    // The kind of file: the name of one of `availableContainerFormats`. While it is empty, the
    // system chooses.
    Q_PROPERTY(QString containerFormat READ containerFormat WRITE setContainerFormat NOTIFY
                   containerFormatChanged)
    // `containerFormat` in words.
    Q_PROPERTY(QString containerFormatDescription READ containerFormatDescription NOTIFY
                   containerFormatChanged)
    // From 0 for silence to 1, as at first.
    Q_PROPERTY(double volume READ volume WRITE setVolume NOTIFY volumeChanged)
    Q_PROPERTY(qint64 duration READ duration NOTIFY durationChanged)
    // The file that is written; known once recording has begun.
    Q_PROPERTY(QUrl actualLocation READ actualLocation NOTIFY actualLocationChanged)
    // The file to write. While it is empty, the system chooses a name and a folder. During a
    // recording, another one counts from the next. An older recording of that name stays until
    // there is sound to put in its place.
    Q_PROPERTY(QUrl outputLocation READ outputLocation WRITE setOutputLocation NOTIFY
                   outputLocationChanged)
    // `NoError` unless the last recording failed.
    Q_PROPERTY(Error error READ error NOTIFY errorChanged)
    // `error` in words.
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)
    // What was asked for: `record`, `pause` or `stop`.
    Q_PROPERTY(State state READ state NOTIFY stateChanged)
    // What the recorder does. After `stop` the file is whole once `FinalizingStatus` is over.
    Q_PROPERTY(Status status READ status NOTIFY statusChanged)
    // Whether the system can record, and why not.
    Q_PROPERTY(AvailabilityStatus availability READ availability NOTIFY availabilityChanged)
    // Whether `availability` is `Available`.
    Q_PROPERTY(bool available READ available NOTIFY availableChanged)
    // The name of one of `availableCodecs`. While it is empty, the system chooses.
    Q_PROPERTY(QString codec READ codec WRITE setCodec NOTIFY audioSettingsChanged)
    // `codec` in words.
    Q_PROPERTY(QString codecDescription READ codecDescription NOTIFY audioSettingsChanged)
    // In bits per second, for the encoding modes that keep to a rate; -1 to let the system choose.
    Q_PROPERTY(int bitRate READ bitRate WRITE setBitRate NOTIFY audioSettingsChanged)
    // In hertz; -1 to let the system choose.
    Q_PROPERTY(int sampleRate READ sampleRate WRITE setSampleRate NOTIFY audioSettingsChanged)
    // 1 for mono, 2 for stereo; -1 to let the system choose.
    Q_PROPERTY(int channelCount READ channelCount WRITE setChannelCount NOTIFY audioSettingsChanged)
    // Whether `quality` or `bitRate` counts; at first `quality`.
    Q_PROPERTY(EncodingMode encodingMode READ encodingMode WRITE setEncodingMode NOTIFY
                   audioSettingsChanged)
    // Counts in the mode `ConstantQualityEncoding`.
    Q_PROPERTY(EncodingQuality quality READ quality WRITE setQuality NOTIFY audioSettingsChanged)

public:
    // The enumerations have Qt Multimedia's numbers.

    enum State { StoppedState, RecordingState, PausedState };
    Q_ENUM(State)
    enum Status {
        UnavailableStatus,
        UnloadedStatus,
        LoadingStatus,
        LoadedStatus,
        StartingStatus,
        RecordingStatus,
        PausedStatus,
        FinalizingStatus
    };
    Q_ENUM(Status)
    enum Error { NoError, ResourceError, FormatError, OutOfSpaceError };
    Q_ENUM(Error)
    enum EncodingQuality {
        VeryLowQuality,
        LowQuality,
        NormalQuality,
        HighQuality,
        VeryHighQuality
    };
    Q_ENUM(EncodingQuality)
    enum EncodingMode {
        ConstantQualityEncoding,
        ConstantBitRateEncoding,
        AverageBitRateEncoding,
        TwoPassEncoding
    };
    Q_ENUM(EncodingMode)
    enum AvailabilityStatus { Available, Unavailable, Busy, ResourceMissing };
    Q_ENUM(AvailabilityStatus)

    explicit AudioRecorder(QObject* parent = nullptr);
    // A recording that is under way is ended, as when the application quits.
    ~AudioRecorder() override;

    QString defaultInput() const { return m_recorder->defaultAudioInput(); }
    QVariantList availableInputs() const;
    QVariantList availableCodecs() const;
    QVariantList availableContainerFormats() const;
    // In hertz, with the present settings.
    NumberList<int> availableSampleRates() const {
        return m_recorder->supportedAudioSampleRates(settings());
    }
    bool continuousSampleRates() const;

    QString input() const { return m_recorder->audioInput(); }
    void setInput(const QString& input);
    QString inputDescription() const { return m_recorder->audioInputDescription(input()); }
    QString containerFormat() const { return m_recorder->containerFormat(); }
    void setContainerFormat(const QString& format);
    QString containerFormatDescription() const {
        return m_recorder->containerDescription(containerFormat());
    }
    double volume() const { return m_recorder->volume(); }
    void setVolume(double volume) { m_recorder->setVolume(volume); }
    QUrl outputLocation() const;
    void setOutputLocation(const QUrl& location);

    QString codec() const { return settings().codec(); }
    void setCodec(const QString& codec);
    QString codecDescription() const { return m_recorder->audioCodecDescription(codec()); }
    int bitRate() const { return settings().bitRate(); }
    void setBitRate(int rate);
    int sampleRate() const { return settings().sampleRate(); }
    void setSampleRate(int rate);
    int channelCount() const { return settings().channelCount(); }
    void setChannelCount(int count);
    EncodingMode encodingMode() const { return EncodingMode(settings().encodingMode()); }
    void setEncodingMode(EncodingMode mode);
    EncodingQuality quality() const { return EncodingQuality(settings().quality()); }
    void setQuality(EncodingQuality quality);

    // What is recorded so far, in milliseconds.
    qint64 duration() const { return m_recorder->duration(); }
    QUrl actualLocation() const;
    Error error() const {
        return m_trouble == Trouble::None ? Error(m_recorder->error()) : ResourceError;
    }
    QString errorString() const;
    State state() const { return m_start.isActive() ? StoppedState : State(m_recorder->state()); }
    Status status() const {
        return m_start.isActive() ? FinalizingStatus : Status(m_recorder->status());
    }
    AvailabilityStatus availability() const {
        return AvailabilityStatus(m_recorder->availability());
    }
    bool available() const { return m_recorder->isAvailable(); }

    // Starts a recording or goes on after `pause`. After `stop` it waits until the file before is
    // whole. Where there is nothing to record from, `error` becomes `ResourceError`.
    Q_INVOKABLE void record();
    // `record` goes on in the same file.
    Q_INVOKABLE void pause();
    // Ends the recording. Its file is whole a little later: see `status`. If there was no sound
    // yet, it waits for the first. Where none comes, `error` becomes `ResourceError`.
    Q_INVOKABLE void stop();

signals:
    void availableInputsChanged();
    void inputChanged();
    void volumeChanged(double volume);
    void durationChanged(qint64 duration);
    void containerFormatChanged();
    void actualLocationChanged(const QUrl& location);
    void outputLocationChanged(const QUrl& location);
    // `codec`, `bitRate`, `sampleRate`, `channelCount`, `encodingMode` or `quality` has changed,
    // and with it perhaps `availableSampleRates`.
    void audioSettingsChanged();
    void errorChanged(AudioRecorder::Error error);
    void stateChanged(AudioRecorder::State state);
    void statusChanged(AudioRecorder::Status status);
    void availabilityChanged(AudioRecorder::AvailabilityStatus status);
    void availableChanged(bool available);

private:
    enum class Trouble { None, NoInput, NoSound, ForeignLink };

    void follow();
    void chooseFile();
    QUrl placeOf(const QUrl& location) const;
    void giveUp();
    void endLate();
    void checkFile();
    void replaceRecorder();
    QAudioEncoderSettings settings() const { return m_recorder->audioSettings(); }
    template <class Value>
    void changeSetting(void (QAudioEncoderSettings::*set)(Value),
                       std::type_identity_t<Value> value);

    std::unique_ptr<QAudioRecorder> m_recorder = std::make_unique<QAudioRecorder>();
    QTimer m_start; // of a recording that was stopped before it had begun
    Trouble m_trouble = Trouble::None;
    std::optional<QUrl> m_nextLocation;
    QPointer<LateName> m_lateName; // belongs to the recorder
    bool m_hasToldStop = false;
    bool m_isEnding = false; // its file is still to be checked
    bool m_recordsNext = false;
};
