#pragma once

#include <QAudioRecorder>
#include <QUrl>
#include <QVariantList>

#include <memory>

// Records an audio input of the machine into a file. The enumerations have Qt Multimedia's numbers;
// the elements of the three lists of choices are maps with "name" and "description". Settings that
// the system cannot use show as an error when recording starts.
class AudioRecorder : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString defaultInput READ defaultInput CONSTANT)
    Q_PROPERTY(QVariantList availableInputs READ availableInputs CONSTANT)
    Q_PROPERTY(QVariantList availableCodecs READ availableCodecs CONSTANT)
    Q_PROPERTY(QVariantList availableContainerFormats READ availableContainerFormats CONSTANT)
    Q_PROPERTY(
        QList<int> availableSampleRates READ availableSampleRates NOTIFY audioSettingsChanged)
    Q_PROPERTY(bool continuousSampleRates READ continuousSampleRates NOTIFY audioSettingsChanged)
    Q_PROPERTY(QString input READ input WRITE setInput NOTIFY inputChanged)
    Q_PROPERTY(QString inputDescription READ inputDescription NOTIFY inputChanged)
    Q_PROPERTY(QString containerFormat READ containerFormat WRITE setContainerFormat NOTIFY
                   containerFormatChanged)
    Q_PROPERTY(QString containerFormatDescription READ containerFormatDescription NOTIFY
                   containerFormatChanged)
    Q_PROPERTY(double volume READ volume WRITE setVolume NOTIFY volumeChanged)
    Q_PROPERTY(qint64 duration READ duration NOTIFY durationChanged)
    Q_PROPERTY(QUrl actualLocation READ actualLocation NOTIFY actualLocationChanged)
    Q_PROPERTY(QUrl outputLocation READ outputLocation WRITE setOutputLocation NOTIFY
                   outputLocationChanged)
    Q_PROPERTY(Error error READ error NOTIFY errorChanged)
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)
    Q_PROPERTY(State state READ state NOTIFY stateChanged)
    Q_PROPERTY(Status status READ status NOTIFY statusChanged)
    Q_PROPERTY(AvailabilityStatus availability READ availability NOTIFY availabilityChanged)
    Q_PROPERTY(bool available READ available NOTIFY availableChanged)
    Q_PROPERTY(QString codec READ codec WRITE setCodec NOTIFY audioSettingsChanged)
    Q_PROPERTY(QString codecDescription READ codecDescription NOTIFY audioSettingsChanged)
    Q_PROPERTY(int bitRate READ bitRate WRITE setBitRate NOTIFY audioSettingsChanged)
    Q_PROPERTY(int sampleRate READ sampleRate WRITE setSampleRate NOTIFY audioSettingsChanged)
    Q_PROPERTY(int channelCount READ channelCount WRITE setChannelCount NOTIFY audioSettingsChanged)
    Q_PROPERTY(EncodingMode encodingMode READ encodingMode WRITE setEncodingMode NOTIFY
                   audioSettingsChanged)
    Q_PROPERTY(EncodingQuality quality READ quality WRITE setQuality NOTIFY audioSettingsChanged)

public:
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
    // With the present settings.
    QList<int> availableSampleRates() const {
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
    QUrl outputLocation() const { return m_recorder->outputLocation(); }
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

    // In milliseconds.
    qint64 duration() const { return m_recorder->duration(); }
    QUrl actualLocation() const { return m_recorder->actualLocation(); }
    Error error() const { return m_lacksInput ? ResourceError : Error(m_recorder->error()); }
    QString errorString() const;
    State state() const { return State(m_recorder->state()); }
    Status status() const { return Status(m_recorder->status()); }
    AvailabilityStatus availability() const {
        return AvailabilityStatus(m_recorder->availability());
    }
    bool available() const { return m_recorder->isAvailable(); }

    // Starts once the file before has its end. A ResourceError on a machine that has nothing to
    // record from.
    Q_INVOKABLE void record();
    Q_INVOKABLE void pause();
    Q_INVOKABLE void stop();

signals:
    void inputChanged();
    void volumeChanged(double volume);
    void durationChanged(qint64 duration);
    void containerFormatChanged();
    void actualLocationChanged(const QUrl& location);
    void outputLocationChanged(const QUrl& location);
    void audioSettingsChanged();
    void errorChanged(AudioRecorder::Error error);
    void stateChanged(AudioRecorder::State state);
    void statusChanged(AudioRecorder::Status status);
    void availabilityChanged(AudioRecorder::AvailabilityStatus status);
    void availableChanged(bool available);

private:
    void follow();
    void replaceRecorder();
    QAudioEncoderSettings settings() const { return m_recorder->audioSettings(); }
    template <class Value>
    void changeSetting(void (QAudioEncoderSettings::*set)(Value),
                       std::type_identity_t<Value> value);

    std::unique_ptr<QAudioRecorder> m_recorder = std::make_unique<QAudioRecorder>();
    bool m_lacksInput = false;
    bool m_recordsNext = false;
};
