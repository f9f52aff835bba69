#include "modules/multimedia/audio_recorder.h"

#include <QLoggingCategory>

namespace {

Q_LOGGING_CATEGORY(FRAMEWORK_MULTIMEDIA, "Kartix.Velmora.Multimedia", QtInfoMsg)

template <class Describe>
QVariantList choices(const QStringList& names, const QAudioRecorder& recorder, Describe describe) {
    QVariantList list;
    for (const QString& name : names)
        list += QVariantMap{{"name", name}, {"description", (recorder.*describe)(name)}};
    return list;
}

} // namespace

AudioRecorder::AudioRecorder(QObject* parent) : QObject(parent) {
    using Source = QMediaRecorder;
    connect(&m_recorder, &Source::volumeChanged, this, &AudioRecorder::volumeChanged);
    connect(&m_recorder, &Source::durationChanged, this, &AudioRecorder::durationChanged);
    connect(&m_recorder, &Source::actualLocationChanged, this,
            &AudioRecorder::actualLocationChanged);
    connect(&m_recorder, &Source::actualLocationChanged, this,
            &AudioRecorder::outputLocationChanged);
    connect(&m_recorder, qOverload<Source::Error>(&Source::error), this,
            [this](int error) { emit errorChanged(Error(error)); });
    connect(&m_recorder, &Source::stateChanged, this,
            [this](int state) { emit stateChanged(State(state)); });
    connect(&m_recorder, &Source::statusChanged, this,
            [this](int status) { emit statusChanged(Status(status)); });
    connect(&m_recorder, qOverload<QMultimedia::AvailabilityStatus>(&Source::availabilityChanged),
            this, [this](int status) { emit availabilityChanged(AvailabilityStatus(status)); });
    connect(&m_recorder, qOverload<bool>(&Source::availabilityChanged), this,
            &AudioRecorder::availableChanged);
}

AudioRecorder::~AudioRecorder() {
    m_recorder.disconnect(this);
    m_recorder.stop(); // so that the file gets its end
}

QVariantList AudioRecorder::availableInputs() const {
    return choices(m_recorder.audioInputs(), m_recorder, &QAudioRecorder::audioInputDescription);
}

QVariantList AudioRecorder::availableCodecs() const {
    return choices(m_recorder.supportedAudioCodecs(), m_recorder,
                   &QAudioRecorder::audioCodecDescription);
}

QVariantList AudioRecorder::availableContainerFormats() const {
    return choices(m_recorder.supportedContainers(), m_recorder,
                   &QAudioRecorder::containerDescription);
}

bool AudioRecorder::continuousSampleRates() const {
    bool continuous = false;
    m_recorder.supportedAudioSampleRates(settings(), &continuous);
    return continuous;
}

void AudioRecorder::setInput(const QString& name) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << name;
    if (name == input())
        return;
    m_recorder.setAudioInput(name);
    emit inputChanged();
}

void AudioRecorder::setContainerFormat(const QString& format) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << format;
    if (format == containerFormat())
        return;
    m_recorder.setContainerFormat(format);
    emit containerFormatChanged();
}

void AudioRecorder::setOutputLocation(const QUrl& location) {
    qCDebug(FRAMEWORK_MULTIMEDIA) << Q_FUNC_INFO << location;
    if (location == outputLocation())
        return;
    m_recorder.setOutputLocation(location);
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
    m_recorder.setAudioSettings(changed);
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
    return m_lacksInput ? tr("There is no audio input to record from") : m_recorder.errorString();
}

void AudioRecorder::record() {
    m_lacksInput = !available() || m_recorder.audioInputs().isEmpty();
    if (m_lacksInput)
        emit errorChanged(ResourceError);
    else
        m_recorder.record();
}
