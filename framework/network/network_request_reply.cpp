#include "framework/base/debug.h"
#include "framework/network/network_request.h"
#include "framework/network/ssl_error_list.h"
#include "utility_qt/answer_text.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/replaced_file.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/server_reach.h"
#include "utility_qt/server_text.h"
#include "utility_qt/single_send.h"
#include "utility_qt/user_agent.h"

#include <QAuthenticator>
#include <QCoreApplication>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QThreadPool>

namespace {

constexpr int mostRedirects = 20;

// A packed byte can stand for a thousand others. So many packed ones are worked off at a time, or
// the window would stand still meanwhile.
constexpr qint64 packedBytesAtOnce = 1 << 14;
// What a file may grow to, as a multiple of its packed size. Texts and tables stay far below.
constexpr qint64 mostBytesPerPackedByte = 100;
constexpr auto inflatesAttribute = QNetworkRequest::Attribute(QNetworkRequest::UserMax - 1);

int httpStatusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

// Whether this side is to unpack it.
bool isPacked(const QNetworkReply& reply) {
    return reply.request().attribute(inflatesAttribute).toBool() &&
           reply.rawHeader("Content-Encoding").toLower() == "gzip";
}

QByteArray nextBytesOf(QNetworkReply& reply) {
    return isPacked(reply) ? reply.read(packedBytesAtOnce) : reply.readAll();
}

// An answer without a length may end early, and nothing but its text tells.
bool isBrokenJson(const QByteArray& text, const QVariant& value) {
    const QByteArray start = text.left(1000).trimmed().left(1);
    return (start == "{" || start == "[") && value.toMap().isEmpty() && value.toList().isEmpty() &&
           QJsonDocument::fromJson(text).isNull();
}

// A text may have no letters, and its server says so.
bool isEmptyText(const QNetworkReply& reply) {
    return reply.rawHeader("Content-Length").trimmed() == "0" &&
           reply.rawHeader("Content-Type").trimmed().toLower().startsWith("text/");
}

// Whether it is a redirect, and not the word that what the caller has is up to date.
bool isRedirectStatus(int status) {
    return status >= NetworkRequest::StatusCodeMultipleChoices &&
           status < NetworkRequest::StatusCodeBadRequest &&
           status != NetworkRequest::StatusCodeNotModified;
}

// Whether a GET of where the redirect leads brings the answer. Others only say that a thing is in
// another place, so what was to change it has changed nothing. Servers show by 302, too, what came
// of a POST.
bool leadsToAnswer(int status, const QByteArray& verb) {
    const bool asks = verb == "GET" || verb == "HEAD";
    return status == NetworkRequest::StatusCodeSeeOther ||
           (status == NetworkRequest::StatusCodeFound && (asks || verb == "POST")) ||
           (status == NetworkRequest::StatusCodeMovedPermanently && asks);
}

QUrl targetOf(const QNetworkReply& redirect) {
    return redirect.url().resolved(
        redirect.attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl());
}

// Whether it may be the page to sign in to a public network. A service that has moved permanently
// says so, and else it mostly means the same address, by another scheme or with a slash.
bool mayLeadToSignIn(int status, const QUrl& source, const QUrl& target) {
    const bool isPermanent = status == NetworkRequest::StatusCodeMovedPermanently || status == 308;
    const auto pathOf = [](const QUrl& url) {
        return url.adjusted(QUrl::NormalizePathSegments | QUrl::StripTrailingSlash).path();
    };
    return target.authority() != source.authority() ||
           (!isPermanent && pathOf(target) != pathOf(source));
}

// Qt quotes the URL with its blanks decoded, which would end a secret early.
QString harmlessErrorOf(const QNetworkReply& reply) {
    const QString url = reply.url().toString(QUrl::FullyEncoded);
    const QString masked = SecretUtility::masked(url);
    QString error = AnswerText::ofQt(reply);
    if (masked != url)
        error.replace(reply.url().toString(), masked);
    return NetworkUtility::readableText(SecretUtility::masked(error));
}

// Qt's text names the address and what was replied, as developers want it. People learn behind it
// what to make of that.
void explain(QString& error, const QNetworkReply& reply) {
    const QString reason = AnswerText::whyNone(reply.url(), httpStatusOf(reply), false);
    if (reason == NetworkUtility::webPageText)
        error = reason;
    else if (!reason.isEmpty())
        error += ". " + reason;
    error += AnswerText::certificateHint(reply);
}

bool namesJson(const QString& path) {
    return path.contains(QLatin1String(".json"), Qt::CaseInsensitive);
}

// Behind any other address, a page may be the text that was asked for.
bool namesData(const QUrl& address) {
    static const QRegularExpression endings(R"(\.(csv|tsv|txt|xml|json|geojson|gpx|kml)$)",
                                            QRegularExpression::CaseInsensitiveOption);
    return endings.match(address.fileName()).hasMatch();
}

} // namespace

// An app that names encodings itself gets the bytes as they come.
QNetworkRequest NetworkRequest::withDefaults(QNetworkRequest request) const {
    request.setTransferTimeout(m_silenceLimit);
    request.setAttribute(EngineSession::endedBySender, true);
    UserAgent::nameApp(request);
    if (!request.hasRawHeader("Accept-Encoding")) {
        request.setRawHeader("Accept-Encoding", "gzip");
        request.setAttribute(inflatesAttribute, true);
    }
    return request;
}

void NetworkRequest::watch(QNetworkReply* reply) {
    NetworkUtility::watchLength(reply);
    AnswerText::watchCertificate(reply);
    reply->setReadBufferSize(NetworkUtility::replyBufferBytes);
    m_reply = reply;
    connect(reply, &QNetworkReply::readyRead, this, &NetworkRequest::onReadyRead);
    connect(reply, &QNetworkReply::finished, this, &NetworkRequest::onFinished);
    connect(reply, &QNetworkReply::sslErrors, this, &NetworkRequest::onSslErrors);
    const bool mayRepeat = m_onlyAsks ||
                           reply->operation() == QNetworkAccessManager::GetOperation ||
                           reply->operation() == QNetworkAccessManager::HeadOperation;
    if (!mayRepeat || !FileUtility::isUrl(reply->url()))
        return;
    // Without a query it is mostly a file that lies there, and no work for the server.
    const bool isWork = reply->url().hasQuery();
    StalledAnswer::Request watched{.isCheap = !isWork, .keepsRepeats = isWork};
    // A stream may pause for as long as it likes. What has a length is no stream.
    const auto onHeaders = [this, watched] {
        StalledAnswer::Request body = watched;
        if (m_reply->header(QNetworkRequest::ContentLengthHeader).toLongLong() <= 0)
            body.repeats = 0;
        m_stalled.watch(*m_reply, body);
        m_stalled.heardBody();
        dropBesides();
    };
    connect(reply, &QNetworkReply::readyRead, this, [this] {
        m_stalled.heardBody();
        dropBesides();
    });
    if (httpStatusOf(*reply) != 0)
        return onHeaders();
    watched.wasLedElsewhere = isLedElsewhere();
    m_stalled.watch(*reply, watched);
    connect(reply, &QNetworkReply::metaDataChanged, this, [this, onHeaders] {
        m_stalled.heard();
        onHeaders();
    });
}

// What has come of the body is kept if the server sends parts.
void NetworkRequest::onConnectionLost() {
    if (!m_reply || !m_reply->isRunning() || m_transfer.stopping)
        return;
    if (canAskForRest())
        m_transfer.part.askForRest();
    else if (httpStatusOf(*m_reply) != 0)
        forgetBytes();
    startOver();
}

bool NetworkRequest::isLedElsewhere() const {
    return m_reply->url().authority() != m_transfer.start.url().authority();
}

// Where a redirect has led may be the right place all the same, and so the request there goes on
// until another one is answered. So does an answer that has stopped in the middle, until another
// one has brought more. If its server sends parts, the rest is asked for, after a while.
void NetworkRequest::askBeside() {
    if (!m_reply || m_transfer.stopping)
        return;
    const bool hasBegun = httpStatusOf(*m_reply) != 0;
    if (hasBegun && canAskForRest() && !m_transfer.part.awaitsRest())
        return;
    // The server may be working on the others.
    const bool isWork = m_reply->url().hasQuery() && !isLedElsewhere();
    for (const QPointer<QNetworkReply>& beside : QList(m_besides)) {
        if (!isWork || httpStatusOf(*beside) != 0)
            dropBeside(beside);
    }
    sendBeside(std::nullopt, hasBegun || m_transfer.redirects > 0 ? mostRedirects : 0);
}

// From the start, if there is no target. The connections that the manager has kept may be as dead
// as the first one's.
void NetworkRequest::sendBeside(const std::optional<QUrl>& target, int redirects) {
    QNetworkAccessManager* const own =
        m_ownManager ? nullptr : new QNetworkAccessManager(m_manager);
    if (own) {
        shareSettings(*own);
        connect(own, &QNetworkAccessManager::authenticationRequired, m_manager,
                &QNetworkAccessManager::authenticationRequired);
        connect(own, &QNetworkAccessManager::proxyAuthenticationRequired, m_manager,
                &QNetworkAccessManager::proxyAuthenticationRequired);
    }
    QNetworkAccessManager& sender = own ? *own : manager();
    m_transfer.challengeAnswered = false;
    QNetworkReply* const beside = target ? follow(*target, sender) : askFromStart(sender);
    if (own)
        connect(beside, &QObject::destroyed, own, &QObject::deleteLater);
    m_besides.append(beside);
    watchBeside(beside, redirects);
}

void NetworkRequest::watchBeside(QNetworkReply* reply, int redirects) {
    reply->setReadBufferSize(NetworkUtility::replyBufferBytes);
    connect(reply, &QNetworkReply::sslErrors, this, [this, reply](const QList<QSslError>& errors) {
        if (m_sent.ignoreSslErrors && m_ownManager)
            reply->ignoreSslErrors(errors);
    });
    const auto leadsOn = [this, reply, redirects] { return redirects > 0 && isRedirect(*reply); };
    const auto take = [this, reply] {
        m_stalled.noteLoss();
        takeBeside(reply);
    };
    connect(reply, &QNetworkReply::metaDataChanged, this, [this, leadsOn, take] {
        if (leadsOn())
            return;
        if (httpStatusOf(*m_reply) == 0)
            take();
        else
            m_stalled.heardBodyOfRepeat();
    });
    connect(reply, &QNetworkReply::readyRead, this, [this, reply, leadsOn, take] {
        const qint64 before = m_transfer.part.awaitsRest() ? 0 : m_transfer.part.size();
        const qint64 known = before + m_reply->bytesAvailable();
        if (leadsOn())
            reply->readAll();
        else if (reply->bytesAvailable() > std::min(known, NetworkUtility::replyBufferBytes - 1))
            take();
    });
    connect(reply, &QNetworkReply::finished, this, [this, reply, leadsOn, take, redirects] {
        const QUrl next = leadsOn() ? targetOf(*reply) : QUrl();
        const bool isFollowed = !next.isEmpty() && objectionTo(next, reply->url()).code == 0;
        if (next.isEmpty() && reply->error() == QNetworkReply::NoError &&
            !NetworkUtility::isCutShort(*reply))
            return take();
        dropBeside(reply);
        if (isFollowed)
            sendBeside(next, redirects - 1);
    });
}

// Its body is read from the beginning, unless it is the rest.
void NetworkRequest::takeBeside(QNetworkReply* reply) {
    m_besides.removeOne(reply);
    reply->disconnect(this);
    if (httpStatusOf(*m_reply) != 0 && !m_transfer.part.awaitsRest())
        forgetBytes();
    releaseReply();
    if (m_transfer.verb != "GET")
        m_transfer.request = reply->request();
    watch(reply);
    if (reply->bytesAvailable() > 0 || reply->isFinished())
        m_nextBytes.start();
}

void NetworkRequest::dropBeside(QNetworkReply* reply) {
    m_besides.removeOne(reply);
    reply->disconnect(this);
    if (reply->isRunning())
        reply->abort();
    reply->deleteLater();
}

void NetworkRequest::dropBesides() {
    for (const QPointer<QNetworkReply>& beside : std::exchange(m_besides, {})) {
        if (beside) // or its manager has gone
            dropBeside(beside);
    }
}

void NetworkRequest::releaseReply() {
    m_restTimer.endLull();
    m_nextBytes.stop();
    m_stalled.stop();
    dropBesides();
    if (!m_reply)
        return;
    m_reply->disconnect(this);
    for (const QObject* body : m_reply->findChildren<QObject*>())
        body->disconnect(this);
    if (m_reply->isRunning())
        m_reply->abort();
    std::exchange(m_reply, nullptr)->deleteLater();
}

// What may change something on the server is left to another object until it has been answered.
void NetworkRequest::leaveChange() {
    if (!m_reply || !m_reply->isRunning() || m_transfer.stopping || m_onlyAsks ||
        m_readyState == LOADING || m_reply->operation() == QNetworkAccessManager::GetOperation ||
        m_reply->operation() == QNetworkAccessManager::HeadOperation)
        return;
    if (m_manager)
        (new NetworkRequest(m_manager))->finishFor(*this);
    else
        tellLoss();
}

void NetworkRequest::tellLoss() const {
    qWarning().noquote() << m_sent.method << SecretUtility::masked(m_sent.url)
                         << "was under way when the app ended. It may not have arrived.";
}

void NetworkRequest::finishFor(NetworkRequest& owner) {
    QNetworkReply* const reply = std::exchange(owner.m_reply, nullptr);
    reply->disconnect(&owner);
    for (const QObject* body : reply->findChildren<QObject*>())
        body->disconnect(&owner);
    m_manager = owner.m_manager;
    if (m_ownManager = std::exchange(owner.m_ownManager, nullptr); m_ownManager) {
        m_ownManager->disconnect(&owner);
        connect(m_ownManager, &QNetworkAccessManager::authenticationRequired, this,
                &NetworkRequest::onAuthenticationRequired);
    }
    m_transfer.verb = owner.m_transfer.verb;
    m_transfer.challengeAnswered = owner.m_transfer.challengeAnswered;
    m_sent = owner.m_sent;
    m_sent.followRedirects = false; // they only lead to what the server shows next
    m_readyState = ReadyStateSending;
    watch(reply);
    connect(reply, &QObject::destroyed, this, &NetworkRequest::tellLoss); // with the engine
    connect(this, &NetworkRequest::readyStateChanged, this, [this] {
        if (m_errorCode != 0 || m_status >= StatusCodeBadRequest ||
            (isRedirectStatus(m_status) && !leadsToAnswer(m_status, m_transfer.verb)))
            qWarning().noquote() << m_sent.method << SecretUtility::masked(m_sent.url)
                                 << "failed after its NetworkRequest had gone:"
                                 << (m_errorText.isEmpty() ? m_statusText : m_errorText);
        disconnect(this, &NetworkRequest::readyStateChanged, nullptr, nullptr);
        deleteLater();
    });
}

void NetworkRequest::abort() {
    m_next.reset();
    stop(QNetworkReply::OperationCanceledError, "Operation canceled");
}

void NetworkRequest::onUserLeft(const QString& token) {
    m_brokenOff.reset();
    if (m_next)
        m_next->failure = {QNetworkReply::OperationCanceledError, EngineSession::userLeftText};
    if (!m_reply || m_transfer.stopping || m_staysAtHome)
        return;
    const QByteArray& body = m_transfer.body;
    const bool hasToken = !token.isEmpty() && (body.contains(token.toUtf8()) ||
                                               body.contains(QUrl::toPercentEncoding(token)));
    if (!hasToken && !EngineSession::isPersonal(m_reply->request(), token))
        return;
    const bool hadText = !m_responseData.isEmpty();
    m_responseData.clear();
    leaveChange();
    stop(QNetworkReply::OperationCanceledError, EngineSession::userLeftText);
    if (!m_reply) { // the change goes on without this object
        releaseReply();
        const auto end = [this] {
            if (m_transfer.stopping && !m_reply)
                finish(QNetworkReply::OperationCanceledError,
                       NetworkUtility::withUnknownOutcome(EngineSession::userLeftText));
        };
        QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
    }
    if (hadText)
        emit responseTextChanged();
}

void NetworkRequest::discard() {
    m_next.reset();
    releaseReply();
    m_restTimer.stop();
    m_transfer = {};
    ++m_transferCount;
    m_brokenOff.reset();
    if (m_readyState != UNSENT)
        m_readyState = OPENED;
}

// Queued, since the caller may be a handler that runs inside one of the reply's own signals.
void NetworkRequest::stop(int code, const QString& text) {
    m_transfer.stopping = true;
    m_transfer.failure = {code, text};
    dropBesides();
    const auto end = [this, reply = m_reply] {
        if (reply && reply == m_reply && reply->isFinished()) // a pause before the rest
            onFinished();
        else if (reply)
            reply->abort();
    };
    if (m_reply)
        QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
}

bool NetworkRequest::canAskForRest() const {
    return m_reply->operation() == QNetworkAccessManager::GetOperation &&
           m_transfer.part.canAskForRest();
}

// Returns whether the body of the reply, if there is one, belongs to the answer.
bool NetworkRequest::acceptRest() {
    const auto reply = m_transfer.part.judge(*m_reply, m_sent.url, m_sent.responsePath);
    if (reply == DownloadedPart::Reply::Rest)
        return true;
    if (reply == DownloadedPart::Reply::NoAnswer) {
        m_reply->readAll();
        return false;
    }
    forgetBytes();
    if (reply == DownloadedPart::Reply::Wrong)
        stop(QNetworkReply::RemoteHostClosedError, NetworkUtility::cutShortText);
    if (reply != DownloadedPart::Reply::OtherPart)
        return true;
    releaseReply();
    watch(manager().get(m_transfer.request));
    return false;
}

void NetworkRequest::forgetBytes() {
    m_transfer.file.reset();
    m_transfer.gzip.reset();
    m_transfer.part.forget();
    m_transfer.headers.reset();
    m_responseData.clear();
    m_readyState = HEADERS_RECEIVED; // the headers are new, too
}

bool NetworkRequest::isBrokenOff() const {
    const bool isComplete =
        m_reply->error() == QNetworkReply::NoError && !NetworkUtility::isCutShort(*m_reply);
    return canAskForRest() && m_transfer.part.isBrokenOff(httpStatusOf(*m_reply), isComplete);
}

// Whether the rest will be asked for after a pause.
bool NetworkRequest::goesOnLater() {
    ServerPause::learnFrom(*m_reply);
    ServerReach::learnFrom(*m_reply, m_reply->url(), false);
    return !m_transfer.stopping && m_restTimer.wait(m_reply->url());
}

// The next send may go on with it. Not where the server fails over the question for the rest.
void NetworkRequest::keepFile() {
    const int status = httpStatusOf(*m_reply);
    if (m_transfer.stopping || m_transfer.verb != "GET" ||
        status == StatusCodeInternalServerError || !(m_transfer.part.awaitsRest() || isBrokenOff()))
        return;
    m_brokenOff = Transfer();
    m_brokenOff->request = m_transfer.request;
    m_brokenOff->headers = m_transfer.headers;
    m_brokenOff->part = m_transfer.part;
    m_brokenOff->file = std::move(m_transfer.file);
    m_brokenOff->possibleRefusal = m_transfer.possibleRefusal;
}

bool NetworkRequest::isRedirect(const QNetworkReply& reply) const {
    const bool isGet = reply.operation() == QNetworkAccessManager::GetOperation;
    return m_sent.followRedirects &&
           leadsToAnswer(httpStatusOf(reply), isGet ? "GET" : m_transfer.verb) &&
           !reply.attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl().isEmpty();
}

// An app that follows redirects itself expects them.
bool NetworkRequest::isRedirectLeftAlone() const {
    return m_sent.followRedirects && m_transfer.verb != "HEAD" &&
           isRedirectStatus(httpStatusOf(*m_reply));
}

void NetworkRequest::onReadyRead() {
    if (m_transfer.stopping)
        return;
    if (isRedirect(*m_reply)) {
        m_reply->readAll(); // a full buffer would hold up the rest
        return;
    }
    if (m_transfer.part.awaitsRest() && !acceptRest())
        return;
    const QPointer reply = m_reply;
    if (m_readyState != LOADING) {
        takeHeaders();
        if (reply && reply == m_reply) // or a handler has started anew
            setReadyState(LOADING);
    }
    if (reply && reply == m_reply)
        appendResponse(nextBytesOf(*reply));
    if (reply && reply == m_reply && reply->bytesAvailable() > 0)
        m_nextBytes.start();
}

auto NetworkRequest::headersOf(const QNetworkReply& reply) -> Headers {
    Headers headers{httpStatusOf(reply), {}, {}};
    if (headers.status != 0)
        headers.statusText = NetworkUtility::readableText(
            QString::number(headers.status) + ' ' +
            reply.attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString());
    for (const auto& [name, value] : reply.rawHeaderPairs())
        headers.values[QString::fromUtf8(name)] = QString::fromUtf8(value);
    return headers;
}

// Where a download went on, its first reply counts: the headers of the rest tell only of the rest.
void NetworkRequest::takeHeaders() {
    if (!m_transfer.headers)
        m_transfer.headers = headersOf(*m_reply);
    takeHeaders(Headers(*m_transfer.headers));
}

void NetworkRequest::takeHeaders(const Headers& headers) {
    m_status = headers.status;
    m_statusText = headers.statusText;
    m_responseHeaders = headers.values;
    emit responseHeadersChanged();
}

void NetworkRequest::appendResponse(const QByteArray& bytes) {
    if (bytes.isEmpty() || m_transfer.stopping)
        return;
    DownloadedPart& part = m_transfer.part;
    const bool isFirst = part.size() == 0;
    if (isFirst)
        part.begin(*m_reply);
    const qint64 total = part.wholeSize() >= 0
                             ? part.wholeSize()
                             : m_reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (isFirst && httpStatusOf(*m_reply) == StatusCodePartialContent &&
        !m_reply->request().hasRawHeader("Range"))
        return stop(QNetworkReply::UnknownContentError, "The server sent only a part.");
    if (isFirst && !m_sent.responsePath.isEmpty() && m_status < StatusCodeMultipleChoices)
        openResponseFile();
    if (isFirst && isPacked(*m_reply))
        m_transfer.gzip = std::make_unique<GzipReader>();
    if (m_transfer.gzip)
        m_transfer.gzip->read(bytes,
                              [this](const QByteArray& piece) { return keepResponse(piece); });
    else
        keepResponse(bytes);
    if (m_transfer.isTooDense)
        return askForUnpacked();
    part.add(bytes.size());
    m_restTimer.hear(canAskForRest() && !m_transfer.stopping);
    const QPointer reply = m_reply;
    emit responseTextChanged();
    if (total > 0 && reply && reply == m_reply)
        setProgress(std::min(0.5 + 0.5 * part.size() / total, 1.0));
}

// Returns whether more is wanted.
bool NetworkRequest::keepResponse(const QByteArray& bytes) {
    if (m_transfer.file) {
        if (m_transfer.file->pos() == 0)
            m_transfer.possibleRefusal.clear();
        if (m_transfer.file->pos() <= NetworkUtility::longestRefusal)
            m_transfer.possibleRefusal += bytes.left(NetworkUtility::longestRefusal + 1);
        if (m_transfer.file->pos() == 0 &&
            NetworkUtility::isUnaskedWebPage(*m_reply, m_sent.url, m_sent.responsePath, bytes))
            stop(QNetworkReply::UnknownContentError, NetworkUtility::webPageText);
        else if (m_transfer.gzip && m_transfer.file->pos() + bytes.size() > largestUnpackedFile())
            m_transfer.isTooDense = true;
        else if (m_transfer.file->write(bytes) != bytes.size())
            stop(-1, "Cannot write " + m_transfer.file->fileName());
    } else if (bytes.size() <= largestResponse() - m_responseData.size()) {
        m_responseData.append(bytes.constData(), bytes.size());
    } else {
        m_responseData.clear();
        stop(-1, m_transfer.failure ? m_transfer.failure->text : "The response is too large");
    }
    return !m_transfer.stopping && !m_transfer.isTooDense;
}

// So that a few bytes cannot fill the disk.
qint64 NetworkRequest::largestUnpackedFile() const {
    return std::max(NetworkUtility::largestAnswerInMemory,
                    mostBytesPerPackedByte * m_transfer.part.size());
}

// Some files do pack so well, such as a blank picture. Whoever has one can send it as it is.
void NetworkRequest::askForUnpacked() {
    QNetworkRequest request = m_reply->request();
    if (m_reply->operation() != QNetworkAccessManager::GetOperation ||
        request.rawHeader("Accept-Encoding") == "identity")
        return stop(-1, "The response is too large");
    request.setRawHeader("Accept-Encoding", "identity");
    releaseReply();
    forgetBytes();
    m_transfer.isTooDense = false;
    watch(manager().get(request));
}

// As base64, the response takes five times as much beside the bytes themselves.
qint64 NetworkRequest::largestResponse() const {
    return NetworkUtility::largestAnswerInMemory /
           (m_sent.responseType.toLower() == "base64" ? 2 : 1);
}

void NetworkRequest::openResponseFile() {
    const QString path = FileUtility::resolvedPath(m_sent.responsePath);
    auto file = std::make_unique<QSaveFile>(path);
    if (!FileUtility::leadsAstray(path, FileUtility::Writing) && file->open(QIODevice::WriteOnly))
        m_transfer.file = std::move(file);
    else
        m_transfer.failure = {-1, "Cannot open " + path};
}

bool NetworkRequest::wantsJson() const {
    return m_sent.responsePath.isEmpty() && m_sent.responseType.toLower() == "json";
}

// Whether nothing has come in the place of a file or of JSON. Whoever changes something may get no
// more than the status.
bool NetworkRequest::isEmptyUnasked() const {
    if (m_transfer.verb == "HEAD")
        return false;
    if (wantsJson())
        return m_transfer.verb == "GET" && m_responseData.trimmed().isEmpty();
    return !m_sent.responsePath.isEmpty() && m_responseData.isEmpty() &&
           (!m_transfer.file || m_transfer.file->pos() == 0);
}

// Null for an answer that is no redirect, and for one that must not be followed.
std::optional<QUrl> NetworkRequest::redirectToFollow() {
    if (m_transfer.stopping || !isRedirect(*m_reply))
        return std::nullopt;
    const QUrl target = targetOf(*m_reply);
    if (const Failure objection = objectionTo(target, m_reply->url()); objection.code != 0)
        stop(objection.code, objection.text);
    else if (++m_transfer.redirects > mostRedirects)
        stop(QNetworkReply::TooManyRedirectsError, "Too many redirects");
    else
        return target;
    return std::nullopt;
}

// Without a code if there is none.
NetworkRequest::Failure NetworkRequest::objectionTo(const QUrl& target, const QUrl& source) const {
    if (target.scheme() != "https" && (target.scheme() != "http" || source.scheme() == "https"))
        return {QNetworkReply::InsecureRedirectError,
                "Insecure redirect to " + SecretUtility::masked(target)};
    if (m_staysAtHome && !SecretUtility::mayReceiveSecretOf(target, m_sent.url))
        return {QNetworkReply::InsecureRedirectError,
                QString("The request was redirected to where it must not go.") +
                    AnswerText::signInHint};
    return {};
}

// Why an answer that has come without an error is none to what was asked.
NetworkRequest::Failure NetworkRequest::troubleWith(const QNetworkReply& reply) {
    const Failure webPage{QNetworkReply::UnknownContentError, NetworkUtility::webPageText};
    if (m_transfer.part.awaitsRest() || NetworkUtility::isCutShort(reply) ||
        (m_transfer.gzip && !m_transfer.gzip->isComplete()) ||
        (m_transfer.part.wholeSize() >= 0 && m_transfer.part.wholeSize() != m_transfer.part.size()))
        return {QNetworkReply::RemoteHostClosedError, NetworkUtility::cutShortText};
    if (!m_sent.responsePath.isEmpty() && m_transfer.part.size() == 0 &&
        m_transfer.verb != "HEAD" &&
        NetworkUtility::isUnaskedWebPage(reply, m_sent.url, m_sent.responsePath, {}))
        return webPage;
    if (isRedirectLeftAlone()) {
        const QUrl target = targetOf(reply);
        QString text = "The server sent a redirect that is not followed: " + m_statusText;
        if (mayLeadToSignIn(httpStatusOf(reply), reply.url(), target))
            text = text + '.' + AnswerText::signInHint;
        return {QNetworkReply::UnknownContentError, text};
    }
    if (m_transfer.file && !namesJson(m_sent.url.path()) && !namesJson(m_sent.responsePath)) {
        const QString refusal = NetworkUtility::refusalIn(m_transfer.possibleRefusal);
        if (!refusal.isNull())
            return {QNetworkReply::UnknownContentError, SecretUtility::masked(refusal)};
    }
    if (httpStatusOf(reply) == StatusCodeOK && isEmptyUnasked()) {
        if (wantsJson() || !isEmptyText(reply))
            return {QNetworkReply::UnknownContentError, "The server's reply is empty."};
        openResponseFile();
        if (m_transfer.failure)
            return *m_transfer.failure;
    }
    const bool wantsData = wantsJson() || (m_sent.responsePath.isEmpty() && namesData(m_sent.url));
    if (wantsData && !m_responseData.isEmpty() &&
        NetworkUtility::isUnaskedWebPage(reply, m_sent.url, {}, m_responseData.left(1000)))
        return webPage;
    return {};
}

NetworkRequest::Failure NetworkRequest::outcomeOf(const QNetworkReply& reply) {
    Failure outcome = m_transfer.failure.value_or(Failure{reply.error(), harmlessErrorOf(reply)});
    if (!m_transfer.failure && outcome.code == QNetworkReply::OperationCanceledError)
        outcome = {QNetworkReply::TimeoutError, NetworkUtility::isUnsent(reply)
                                                    ? NetworkUtility::unsentText
                                                    : "The server did not answer in time."};
    if (!m_transfer.failure && NetworkUtility::isRedirectKeepingBody(reply))
        outcome = {};
    if (!m_transfer.failure && outcome.code != 0)
        explain(outcome.text, reply);
    if (outcome.code == 0)
        outcome = troubleWith(reply);
    if (!m_transfer.failure && NetworkUtility::isOutcomeUnknown(reply))
        outcome.text = m_transfer.file ? NetworkUtility::cutShortText // a download
                                       : NetworkUtility::outcomeUnknownText;
    return outcome;
}

void NetworkRequest::onFinished() {
    const QNetworkReply::NetworkError error = m_reply->error();
    const bool isCut = error != QNetworkReply::NoError &&
                       error != QNetworkReply::OperationCanceledError && // or too late
                       (httpStatusOf(*m_reply) == 0 || error < QNetworkReply::ContentAccessDenied);
    if (!m_besides.isEmpty() && isCut && !m_transfer.stopping)
        return takeBeside(m_besides.last());
    if (const std::optional<QUrl> target = redirectToFollow())
        return followRedirect(*target);

    m_restTimer.endLull();
    if (m_transfer.part.awaitsRest() && !m_transfer.stopping && !acceptRest() &&
        (!m_transfer.part.awaitsRest() || goesOnLater()))
        return;
    const QPointer reply = m_reply;
    if (m_transfer.part.awaitsRest()) { // that answer is the outcome
        m_reply->readAll();
        takeHeaders(headersOf(*m_reply));
    } else if (m_readyState != LOADING) {
        takeHeaders();
    }
    if (reply && reply == m_reply && reply->isReadable() && !m_transfer.part.awaitsRest())
        appendResponse(nextBytesOf(*reply));
    if (reply && reply == m_reply && reply->bytesAvailable() > 0 && !m_transfer.stopping)
        return m_nextBytes.start();
    if (reply && reply == m_reply && !m_transfer.part.awaitsRest() && isBrokenOff() &&
        goesOnLater())
        return;
    if (reply && reply == m_reply)
        setProgress(1);
    if (!reply || reply != m_reply) // a handler has started anew
        return;
    ServerPause::learnFrom(*reply);
    Failure outcome = outcomeOf(*reply);
    const bool isFromStranger =
        outcome.text == NetworkUtility::webPageText ||
        (NetworkUtility::isPageOfStranger(*reply, false) &&
         NetworkUtility::isUnaskedWebPage(*reply, m_sent.url, m_sent.responsePath,
                                          m_responseData.left(1000)));
    ServerReach::learnFrom(*reply, reply->url(), isFromStranger);
    if (isFromStranger)
        ServerDoubt::note(*reply, m_sent.url);
    const bool hasFile = m_transfer.file != nullptr;
    if (hasFile && outcome.code != 0)
        keepFile();
    releaseReply();

    if (hasFile && outcome.code == 0)
        return storeFile();
    m_transfer.file.reset();
    if (!hasFile) {
        const QString type = m_sent.responseType.toLower();
        if (!m_transfer.stopping && wantsJson() && JsonUtility::isTooLarge(m_responseData)) {
            m_responseData.clear();
            outcome = {-1, "The response is too large"};
        }
        m_isResponseText = !m_transfer.stopping && (type.isEmpty() || type == "text");
        m_response = m_transfer.stopping ? QVariant() : decodedResponse();
        if (outcome.code == 0 && wantsJson() && isBrokenJson(m_responseData, m_response))
            outcome = {QNetworkReply::UnknownContentError, "The reply is no valid JSON."};
    }
    finish(outcome.code, outcome.text, !hasFile);
}

// A disk can take seconds for a large file, so another thread waits for it.
void NetworkRequest::storeFile() {
    m_transfer.stored = std::make_shared<bool>(false);
    const auto store = [request = QPointer(this), stored = m_transfer.stored,
                        file = std::shared_ptr<QSaveFile>(std::move(m_transfer.file))] {
        *stored = file->flush() && replaceFile(file->fileName(), [&] { return file->commit(); });
        const auto tell = [request, stored, file] {
            if (!request || request->m_transfer.stored != stored)
                return; // given up
            const QString failure = *stored ? "" : "Cannot write " + file->fileName();
            request->finish(*stored ? 0 : -1, failure);
        };
        QMetaObject::invokeMethod(QCoreApplication::instance(), tell, Qt::QueuedConnection);
    };
    QThreadPool::globalInstance()->start(store);
}

QNetworkReply* NetworkRequest::follow(const QUrl& target, QNetworkAccessManager& sender) const {
    QNetworkRequest request = withDefaults(QNetworkRequest(target));
    if (m_transfer.part.awaitsRest())
        request = forRest(request);
    return m_transfer.verb == "HEAD" ? sender.head(request) : sender.get(request);
}

void NetworkRequest::followRedirect(const QUrl& target) {
    releaseReply();
    m_transfer.challengeAnswered = false;
    if (m_transfer.verb != "GET")
        m_transfer.request = withDefaults(QNetworkRequest(target));
    if (changesServer(m_transfer.verb)) // and that has been done
        m_transfer.start = m_transfer.request;
    watch(follow(target, manager()));
}

// A handler may send anew, and what is left to tell would be untrue of that transfer. It may also
// delete the request.
void NetworkRequest::finish(int code, const QString& text, bool hasNewResponse) {
    m_restTimer.stop();
    m_transfer.isOver = true;
    const QString reason = code == 0 ? QString() : text;
    if (!reason.isEmpty())
        qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << reason;
    const bool hasNewText = std::exchange(m_errorText, reason) != reason;
    const bool hasNewCode = std::exchange(m_errorCode, code) != code;
    const std::pair<bool, void (NetworkRequest::*)()> news[] = {
        {hasNewResponse, &NetworkRequest::responseChanged},
        {hasNewText, &NetworkRequest::errorTextChanged},
        {hasNewCode, &NetworkRequest::errorCodeChanged},
        {code != 0, &NetworkRequest::error}};
    const QPointer alive(this);
    const int transfer = m_transferCount;
    for (const auto& [isNew, signal] : news) {
        if (isNew)
            emit(this->*signal)();
        if (!alive || transfer != m_transferCount)
            return;
    }
    setReadyState(DONE);
    if (alive && transfer == m_transferCount && m_next)
        begin(*std::exchange(m_next, std::nullopt));
}

QVariant NetworkRequest::decodedResponse() const {
    const QString type = m_sent.responseType.toLower();
    if (type == "json")
        return JsonUtility::toVariant(m_responseData, m_responseData.contains("null"));
    if (type == "base64")
        return QString::fromLatin1(m_responseData.toBase64());
    return {};
}

void NetworkRequest::onSslErrors(const QList<QSslError>& errors) {
    qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << errors;
    if (m_sent.ignoreSslErrors && m_ownManager) {
        m_reply->ignoreSslErrors(errors);
        emit sslErrorsIgnored(sslErrorList(errors));
    } else {
        emit sslErrors(sslErrorList(errors));
    }
}

void NetworkRequest::onAuthenticationRequired(QNetworkReply* reply, QAuthenticator* authenticator) {
    if (reply != m_reply && !m_besides.contains(reply))
        return;
    qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "Begin";
    if (!SecretUtility::mayReceiveSecretOf(reply->url(), m_sent.url) ||
        std::exchange(m_transfer.challengeAnswered, true))
        return;
    if (!m_sent.user.isEmpty())
        authenticator->setUser(m_sent.user);
    if (!m_sent.password.isEmpty())
        authenticator->setPassword(m_sent.password);
    if (!m_sent.realm.isEmpty())
        authenticator->setRealm(m_sent.realm);
}

void NetworkRequest::setErrorText(const QString& text) {
    if (!text.isEmpty())
        qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << text;
    change(m_errorText, text, &NetworkRequest::errorTextChanged);
}

void NetworkRequest::setProgress(double progress) {
    change(m_progress, progress, &NetworkRequest::progressChanged);
}
