#include "modules/multimedia/audio_recorder.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QLoggingCategory>
#include <QTimer>

namespace {

Q_LOGGING_CATEGORY(FRAMEWORK_MULTIMEDIA, "Kartix.Velmora.Multimedia", QtInfoMsg)

template <class Describe>
QVariantList choices(const QStringList& names, const QAudioRecorder& recorder, Describe describe) {
    QVariantList list;
    for (const QString& name : names)
        list += QVariantMap{{"name", name}, {"description", (recorder.*describe)(name)}};
    return list;
}

// Ends a recording while the application ends. Most formats cannot be read without what is written
// last, which needs an event loop. A recording that is stopped as it starts would not get it.
void finish(QAudioRecorder& recorder) {
    const auto waitWhile = [&recorder](QMediaRecorder::Status status) {
        constexpr int patienceMs = 5000;
        if (recorder.status() != status)
            return;
        QEventLoop loop;
        QObject::connect(&recorder, &QMediaRecorder::statusChanged, &loop, &QEventLoop::quit);
        QTimer::singleShot(patienceMs, &loop, &QEventLoop::quit);
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    };
    waitWhile(QMediaRecorder::StartingStatus);
    recorder.stop();
    waitWhile(QMediaRecorder::FinalizingStatus);
}

// The same while the application goes on. Deletes the recorder once the file has its end.
void finishAndDelete(QAudioRecorder* recorder) {
    const auto advance = [recorder] {
        const QMediaRecorder::Status status = recorder->status();
        if (status == QMediaRecorder::RecordingStatus || status == QMediaRecorder::PausedStatus)
            recorder->stop();
        else if (status != QMediaRecorder::StartingStatus &&
                 status != QMediaRecorder::FinalizingStatus)
            recorder->deleteLater();
    };
    recorder->setParent(qApp);
    QObject::connect(recorder, &QMediaRecorder::statusChanged, recorder, advance);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, recorder,
                     [recorder] { finish(*recorder); });
    advance();
}

} // namespace

AudioRecorder::AudioRecorder(QObject* parent) : QObject(parent) {
    follow();
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        m_recordsNext = false;
        finish(*m_recorder);
    });
}

// Queued, so that none of the app's handlers runs within the recorder: it may record anew there.
void AudioRecorder::follow() {
    using Source = QMediaRecorder;
    const auto relay = [this](auto signal, auto slot) {
        connect(m_recorder.get(), signal, this, slot, Qt::QueuedConnection);
    };
    relay(&Source::volumeChanged, &AudioRecorder::volumeChanged);
    relay(&Source::durationChanged, &AudioRecorder::durationChanged);
    relay(&Source::actualLocationChanged, &AudioRecorder::actualLocationChanged);
    relay(&Source::actualLocationChanged, &AudioRecorder::outputLocationChanged);
    relay(qOverload<Source::Error>(&Source::error),
          [this](int error) { emit errorChanged(Error(error)); });
    relay(&Source::stateChanged, [this](int state) { emit stateChanged(State(state)); });
    relay(&Source::statusChanged, [this](int status) {
        emit statusChanged(Status(status));
        if (m_recordsNext && this->status() != FinalizingStatus)
            record();
    });
    relay(qOverload<QMultimedia::AvailabilityStatus>(&Source::availabilityChanged),
          [this](int status) { emit availabilityChanged(AvailabilityStatus(status)); });
    relay(qOverload<bool>(&Source::availabilityChanged), &AudioRecorder::availableChanged);
}

// Qt's recorder, once it has failed, tries the old file again before it takes a new one.
void AudioRecorder::replaceRecorder() {
    auto fresh = std::make_unique<QAudioRecorder>();
    fresh->setAudioInput(m_recorder->audioInput());
    fresh->setContainerFormat(m_recorder->containerFormat());
    fresh->setAudioSettings(settings());
    fresh->setOutputLocation(m_recorder->outputLocation());
    fresh->setVolume(m_recorder->volume());
    m_recorder->disconnect(this);
    m_recorder = std::move(fresh); // the old one gives the input free
    follow();
}

AudioRecorder::~AudioRecorder() {
    m_recorder->disconnect(this);
    if (qApp && (state() != StoppedState || status() == FinalizingStatus))
        finishAndDelete(m_recorder.release());
}

QVariantList AudioRecorder::availableInputs() const {
    return choices(m_recorder->audioInputs(), *m_recorder, &QAudioRecorder::audioInputDescription);
}

QVariantList AudioRecorder::availableCodecs() const {
    return choices(m_recorder->supportedAudioCodecs(), *m_recorder,
                   &QAudioRecorder::audioCodecDescription);
}

QVariantList AudioRecorder::availableContainerFormats() const {
    return choices(m_recorder->supportedContainers(), *m_recorder,
                   &QAudioRecorder::containerDescription);
}

bool AudioRecorder::continuousSampleRates() const {
    bool continuous = false;
    m_recorder->supportedAudioSampleRates(settings(), &continuous);
    return continuous;
}

void AudioRecorder::setInput(const QString& name) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << name;
    if (name == input())
        return;
    m_recorder->setAudioInput(name);
    emit inputChanged();
}

void AudioRecorder::setContainerFormat(const QString& format) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << format;
    if (format == containerFormat())
        return;
    m_recorder->setContainerFormat(format);
    emit containerFormatChanged();
}

void AudioRecorder::setOutputLocation(const QUrl& location) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << location;
    if (location == outputLocation())
        return;
    m_recorder->setOutputLocation(location);
    emit outputLocationChanged(location);
}

template <class Value>
void AudioRecorder::changeSetting(void (QAudioEncoderSettings::*set)(Value),
                                  std::type_identity_t<Value> value) {
    QAudioEncoderSettings changed = settings();
    (changed.*set)(value);
    if (changed == settings())
        return;
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO;
    m_recorder->setAudioSettings(changed);
    emit audioSettingsChanged();
}

void AudioRecorder::setCodec(const QString& codec) {
    changeSetting(&QAudioEncoderSettings::setCodec, codec);
}

void AudioRecorder::setBitRate(int rate) {
    changeSetting(&QAudioEncoderSettings::setBitRate, rate);
}

void AudioRecorder::setSampleRate(int rate) {
    changeSetting(&QAudioEncoderSettings::setSampleRate, rate);
}

void AudioRecorder::setChannelCount(int count) {
    changeSetting(&QAudioEncoderSettings::setChannelCount, count);
}

void AudioRecorder::setEncodingMode(EncodingMode mode) {
    changeSetting(&QAudioEncoderSettings::setEncodingMode, QMultimedia::EncodingMode(mode));
}

void AudioRecorder::setQuality(EncodingQuality quality) {
    changeSetting(&QAudioEncoderSettings::setQuality, QMultimedia::EncodingQuality(quality));
}

QString AudioRecorder::errorString() const {
    return m_lacksInput ? tr("There is no audio input to record from") : m_recorder->errorString();
}

void AudioRecorder::record() {
    // Until the last file has its end, Qt's recorder would go on with it, and make no new one.
    m_recordsNext = status() == FinalizingStatus;
    if (m_recordsNext)
        return;
    if (state() == StoppedState && m_recorder->error() != QMediaRecorder::NoError)
        replaceRecorder();
    m_lacksInput = !available() || m_recorder->audioInputs().isEmpty();
    if (m_lacksInput)
        emit errorChanged(ResourceError);
    else
        m_recorder->record();
}

void AudioRecorder::pause() {
    if (!std::exchange(m_recordsNext, false))
        m_recorder->pause();
}

void AudioRecorder::stop() {
    m_recordsNext = false;
    m_recorder->stop();
}
