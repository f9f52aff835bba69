/*
 * Records through a QAudioRecorder that is replaced after a failure. record() chooses the file and
 * starts; the recorder's signals come back through follow(), which passes them on, has an ended
 * file checked and starts a recording that had to wait. A stop before the first sound is held back
 * by m_start: while it runs, state() gives StoppedState and status() FinalizingStatus, until
 * endLate() or giveUp() settles it. On quitting or destruction, finish() and finishAndDelete() try
 * to bring the file to its end.
 */
#include "modules/multimedia/audio_recorder.h"

#include "utility_qt/file_utility.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QLoggingCategory>
#include <QTimer>
#include <QUuid>

#include <cstdio>

// The name of a recording that an older one has. The new one is written beside it, and takes the
// name with its first sound.
class LateName : public QObject {
public:
    // As a child of the recorder it lives on when the recorder is handed to finishAndDelete(), and
    // can still take the name then.
    LateName(QAudioRecorder& recorder, const QString& path)
        : QObject(&recorder), m_path(path), m_beside(nameBeside(path)) {
        connect(&recorder, &QMediaRecorder::durationChanged, this, &LateName::isTaken);
        connect(&recorder, &QMediaRecorder::statusChanged, this, &LateName::isTaken);
        connect(&recorder, qOverload<QMediaRecorder::Error>(&QMediaRecorder::error), this,
                &LateName::end);
    }
    ~LateName() override { end(); }

    QUrl path() const { return QUrl::fromLocalFile(m_path); }
    QUrl beside() const { return QUrl::fromLocalFile(m_beside); }
    bool isTaken() {
        // Once the rename has succeeded, m_beside is gone and its size reads as 0, so the result
        // must be kept. Until then each call tries again, and a file without bytes does not
        // replace the older one.
        m_isTaken =
            m_isTaken || (QFileInfo(m_beside).size() > 0 &&
                          std::rename(QFile::encodeName(m_beside), QFile::encodeName(m_path)) == 0);
        return m_isTaken;
    }

private:
    // Tries the rename a last time. A file with contents that cannot take the name is kept beside
    // the older one; an empty one is removed.
    void end() {
        if (isTaken())
            return;
        if (QFileInfo(m_beside).size() > 0)
            qWarning("The recording %s could not take the place of %s.", qUtf8Printable(m_beside),
                     qUtf8Printable(m_path));
        else
            QFile::remove(m_beside);
    }
    static QString nameBeside(const QString& path) {
        const QFileInfo file(path);
        // The same folder keeps the rename within one file system. "/a/take.wav" gives a name such
        // as "/a/.3f2a9c01b7de.wav": a dot, 12 hexadecimal digits and the old suffix.
        return file.path() + "/." + QUuid::createUuid().toString(QUuid::Id128).left(12) + '.' +
               file.suffix();
    }

    const QString m_path;
    const QString m_beside;
    bool m_isTaken = false;
};

namespace {

Q_LOGGING_CATEGORY(FRAMEWORK_MULTIMEDIA, "Kartix.Velmora.Multimedia", QtInfoMsg)

template <class Describe>
QVariantList choices(const QStringList& names, const QAudioRecorder& recorder, Describe describe) {
    QVariantList list;
    for (const QString& name : names)
        list += QVariantMap{{"name", name}, {"description", (recorder.*describe)(name)}};
    return list;
}

// Qt gives the plain path of a file that it has named itself.
QUrl asUrl(const QUrl& location) {
    return location.isRelative() && !location.isEmpty() ? QUrl::fromLocalFile(location.path())
                                                        : location;
}

// Ends a recording while the application ends. Most formats cannot be read without what is written
// last, which needs an event loop. A recording that is stopped as it starts would not get it. Where
// no sound comes at all, Qt's recorder would wait for it for ever, both to stop and to be deleted.
void finish(QAudioRecorder& recorder) {
    // Waits for the next status change or 5 seconds, whichever comes first, so the two calls below
    // wait about 10 seconds at most.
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
    // Still no sound: stop() would block here, so the recorder is left as it is.
    if (recorder.status() == QMediaRecorder::StartingStatus)
        return;
    recorder.stop();
    waitWhile(QMediaRecorder::FinalizingStatus);
}

// The same while the application goes on. Deletes the recorder once the file has its end.
void finishAndDelete(QAudioRecorder* recorder) {
    const auto advance = [recorder] {
        const QMediaRecorder::Status status = recorder->status();
        // A child of qApp is deleted with it, and deleting a recorder that is still starting would
        // block. So it has no parent until it has started.
        recorder->setParent(status == QMediaRecorder::StartingStatus ? nullptr : qApp);
        if (status == QMediaRecorder::RecordingStatus || status == QMediaRecorder::PausedStatus)
            recorder->stop();
        else if (status != QMediaRecorder::StartingStatus &&
                 status != QMediaRecorder::FinalizingStatus)
            recorder->deleteLater();
    };
    QObject::connect(recorder, &QMediaRecorder::statusChanged, recorder, advance);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, recorder,
                     [recorder] { finish(*recorder); });
    // The first step is taken by hand, as the recorder may be recording or idle already, with no
    // status change to come.
    advance();
}

} // namespace

AudioRecorder::AudioRecorder(QObject* parent) : QObject(parent) {
    follow();
    constexpr int longestStartMs = 15000;
    m_start.setSingleShot(true);
    m_start.setInterval(longestStartMs);
    connect(&m_start, &QTimer::timeout, this, &AudioRecorder::giveUp);
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        // finish() runs an event loop in which queued status changes arrive; one of them could
        // otherwise start the waiting recording.
        m_recordsNext = false;
        finish(*m_recorder);
        delete m_lateName;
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
    relay(&Source::actualLocationChanged, [this](const QUrl& location) {
        emit actualLocationChanged(placeOf(location));
        emit outputLocationChanged(placeOf(location));
    });
    relay(qOverload<Source::Error>(&Source::error),
          [this](int error) { emit errorChanged(Error(error)); });
    relay(&Source::stateChanged, [this](int state) {
        // A stop() during the start has told StoppedState already, so the recorder's own is
        // swallowed once. Other states leave the flag alone.
        if (state != StoppedState || !std::exchange(m_hasToldStop, false))
            emit stateChanged(State(state));
    });
    relay(&Source::statusChanged, [this](int status) {
        // Outside, the status is FinalizingStatus while m_start runs, so the recorder's changes
        // are not passed on. Once it leaves StartingStatus, the delayed stop can be carried out.
        if (m_start.isActive()) {
            if (m_recorder->status() != QMediaRecorder::StartingStatus)
                endLate();
            return;
        }
        // `status` dates from when the signal was sent, so the decisions ask for the present one.
        // The check comes before statusChanged, so that a handler finds `error` already set.
        if (m_isEnding && this->status() != FinalizingStatus)
            checkFile();
        emit statusChanged(Status(status));
        if (m_recordsNext && this->status() != FinalizingStatus)
            record();
    });
    relay(qOverload<QMultimedia::AvailabilityStatus>(&Source::availabilityChanged),
          [this](int status) { emit availabilityChanged(AvailabilityStatus(status)); });
    relay(qOverload<bool>(&Source::availabilityChanged), &AudioRecorder::availableChanged);
    relay(&QAudioRecorder::availableAudioInputsChanged, &AudioRecorder::availableInputsChanged);
}

// Where a recording was stopped before there was any sound, and none has come since.
void AudioRecorder::giveUp() {
    replaceRecorder();
    m_trouble = Trouble::NoSound;
    emit errorChanged(ResourceError);
    emit statusChanged(status());
    if (m_recordsNext)
        record();
}

// For a recording that was stopped before there was any sound.
void AudioRecorder::endLate() {
    // This comes first, as state() and status() answer for the timer while it runs.
    m_start.stop();
    m_isEnding = true;
    m_recorder->stop();
    if (status() == FinalizingStatus)
        return;
    checkFile();
    emit statusChanged(status());
    if (m_recordsNext)
        record();
}

// Reports a local file that stayed empty, unless the recorder has an error of its own. With a
// LateName, isTaken() answers instead of the size, and tries the rename once more.
void AudioRecorder::checkFile() {
    m_isEnding = false;
    if (m_recorder->error() != QMediaRecorder::NoError || !actualLocation().isLocalFile() ||
        (m_lateName ? m_lateName->isTaken() : QFileInfo(actualLocation().toLocalFile()).size() > 0))
        return;
    m_trouble = Trouble::NoSound;
    emit errorChanged(ResourceError);
}

// Qt's recorder, once it has failed, tries the old file again before it takes a new one.
void AudioRecorder::replaceRecorder() {
    auto fresh = std::make_unique<QAudioRecorder>();
    // All of this reads the old recorder, so it must come before the swap. outputLocation() gives
    // the file that was asked for, not the name beside it.
    fresh->setAudioInput(m_recorder->audioInput());
    fresh->setContainerFormat(m_recorder->containerFormat());
    fresh->setAudioSettings(settings());
    fresh->setOutputLocation(outputLocation());
    fresh->setVolume(m_recorder->volume());
    m_recorder->disconnect(this);
    delete m_lateName;
    std::swap(m_recorder, fresh);
    // After the swap `fresh` holds the old recorder. One that is still starting would block when
    // deleted, so it is left to end by itself.
    if (fresh->status() == QMediaRecorder::StartingStatus)
        finishAndDelete(fresh.release());
    fresh.reset(); // it gives the input free
    follow();
}

AudioRecorder::~AudioRecorder() {
    m_recorder->disconnect(this);
    // finishAndDelete() needs qApp. While m_start runs, status() is FinalizingStatus, so a
    // recording that waits for its first sound is handed over too.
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
    m_nextLocation = location; // Qt's recorder would forget where its file lies
    emit outputLocationChanged(location);
}

// `Value` is deduced from the setter alone: setCodec takes a const QString&, while `value` would
// suggest QString and conflict. The setter works on a copy, so an equal result touches neither the
// recorder nor the signal.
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
    switch (m_trouble) {
    case Trouble::NoInput:
        return tr("There is no audio input to record from");
    case Trouble::NoSound:
        return tr("The audio input gave no sound, and the recording is empty");
    case Trouble::ForeignLink:
        return tr("The file is a link that another account has made");
    case Trouble::None:
        break;
    }
    return m_recorder->errorString();
}

QUrl AudioRecorder::actualLocation() const {
    return placeOf(m_recorder->actualLocation());
}

QUrl AudioRecorder::placeOf(const QUrl& location) const {
    // The recorder goes on giving the name beside the older file even after the rename, so it is
    // translated here.
    return m_lateName && location == m_lateName->beside() ? m_lateName->path() : asUrl(location);
}

QUrl AudioRecorder::outputLocation() const {
    return m_nextLocation.value_or(asUrl(m_recorder->outputLocation()));
}

void AudioRecorder::record() {
    // Until the last file has its end, Qt's recorder would go on with it, and make no new one.
    m_recordsNext = status() == FinalizingStatus;
    if (m_recordsNext)
        return;
    // Noted now, because a fresh recorder or a new m_trouble may wipe the old error out below.
    const bool hadError = error() != NoError;
    if (state() == StoppedState &&
        (m_recorder->error() != QMediaRecorder::NoError || m_trouble == Trouble::NoSound))
        replaceRecorder();
    const bool lacksInput = !available() || m_recorder->audioInputs().isEmpty();
    const bool isForeign =
        FileUtility::leadsAstray(outputLocation().toLocalFile(), FileUtility::Writing);
    m_trouble = lacksInput ? Trouble::NoInput : isForeign ? Trouble::ForeignLink : Trouble::None;
    m_isEnding = false;
    if (m_trouble != Trouble::None) {
        emit errorChanged(ResourceError);
        return;
    }
    if (state() == StoppedState)
        chooseFile();
    m_recorder->record();
    // A fresh recorder starts without an error and sends no signal for that, so the end of the old
    // error is told here. error() is asked anew, as record() may have failed at once.
    if (hadError && error() == NoError)
        emit errorChanged(NoError);
}

void AudioRecorder::chooseFile() {
    delete m_lateName;
    const QUrl location = outputLocation();
    // canonicalFilePath() follows links and is empty for a missing file. If "take.wav" links to
    // "/music/a.wav", the new file is written beside "/music/a.wav" and replaces that, while the
    // link stays.
    const QFileInfo former(QFileInfo(location.toLocalFile()).canonicalFilePath());
    // An empty file needs no keeping. The folder must be writable, since the new file is made and
    // renamed there; otherwise the recorder gets the name itself.
    if (former.isFile() && former.size() > 0 && QFileInfo(former.path()).isWritable()) {
        m_lateName = new LateName(*m_recorder, former.filePath());
        m_recorder->setOutputLocation(m_lateName->beside());
        // Kept so that outputLocation() does not give the name beside, and the next recording
        // starts from the right one.
        m_nextLocation = location;
    } else if (m_nextLocation) {
        m_recorder->setOutputLocation(*std::exchange(m_nextLocation, std::nullopt));
    }
}

void AudioRecorder::pause() {
    // A recording that waits for its turn is called off instead of paused. While m_start runs, the
    // stop is already announced, and a pause must not reach the recorder.
    if (!std::exchange(m_recordsNext, false) && !m_start.isActive())
        m_recorder->pause();
}

void AudioRecorder::stop() {
    m_recordsNext = false;
    if (state() == StoppedState)
        return;
    if (m_recorder->status() != QMediaRecorder::StartingStatus) {
        m_isEnding = true;
        m_recorder->stop();
        return;
    }
    // Qt's recorder would leave an empty file, and write the next recording into it.
    m_start.start();
    m_hasToldStop = true;
    // The timer runs by now, so handlers that ask state() and status() get the same answers as the
    // signals give.
    emit stateChanged(StoppedState);
    emit statusChanged(FinalizingStatus);
}
