/*
 * Turns the properties and the argument of `send` into a Question, a snapshot that later changes
 * cannot touch, and decides what becomes of it. `ask` begins it, keeps it for later or refuses it,
 * depending on the transfer under way. Beginning one resets the state, tells the handlers, chooses
 * a network manager and hands the reply to `watch`. Handlers may call back into the object at
 * nearly every signal, so state is set before signals are emitted. Whatever runs later compares
 * m_transferCount with the number it remembers, and does nothing if another transfer has begun.
 */
#include "framework/network/network_request.h"

#include "framework/base/debug.h"
#include "framework/network/network_form_data.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/single_send.h"

#include <QAuthenticator>
#include <QLocale>
#include <QNetworkCookieJar>
#include <QNetworkProxy>
#include <QQmlEngine>
#include <QQmlInfo>

namespace {

// An empty method counts as GET, as in sendBytes. Fields of a DELETE go into the URL, too.
bool carriesBody(const QString& method) {
    return method != "GET" && method != "HEAD" && method != "DELETE" && !method.isEmpty();
}

// A line break would end the header and make the rest of the text another one, so "a\nb" is sent
// as "a b".
QByteArray onOneLine(const QString& text) {
    return text.toUtf8().replace('\r', ' ').replace('\n', ' ');
}

// As HTTP has dates.
QString headerText(const QVariant& plain) {
    // The C locale keeps the names of days and months English in any language of the user. The
    // time must be UTC, since "GMT" is written as a fixed text.
    return plain.userType() == QMetaType::QDateTime
               ? QLocale::c().toString(plain.toDateTime().toUTC(),
                                       "ddd, dd MMM yyyy hh:mm:ss 'GMT'")
               : JsonUtility::textOf(plain);
}

} // namespace

NetworkRequest::NetworkRequest(QObject* parent)
    : QObject(parent), m_headers(new NetworkRequestHeaders(this)) {
    setSilenceLimit(std::chrono::milliseconds(StalledAnswer::failureAfter).count());
    connect(&m_restTimer, &RestTimer::restWanted, this, &NetworkRequest::askForRest);
    connect(&m_stalled, &StalledAnswer::repeatWanted, this, &NetworkRequest::askBeside);
    connect(&m_stalled, &StalledAnswer::connectionLost, this, &NetworkRequest::onConnectionLost);
    m_nextBytes.setSingleShot(true);
    // The timer may fire after the reply has finished or gone, so both are looked up only now.
    m_nextBytes.callOnTimeout(this, [this] {
        if (m_reply)
            m_reply->isFinished() ? onFinished() : onReadyRead();
    });
}

NetworkRequest::~NetworkRequest() {
    leaveChange();
    releaseReply();
    // The manager is a child of the shared one, not of this object, and would otherwise live on.
    // If the shared one went first, the QPointer is null and nothing happens.
    delete m_ownManager;
}

void NetworkRequest::componentComplete() {
    setNetworkAccessManager(qmlEngine(this)->networkAccessManager());
}

void NetworkRequest::setNetworkAccessManager(QNetworkAccessManager* manager) {
    m_manager = manager;
    // The unique connection keeps onUserLeft from running twice when the same manager is set
    // again, as by componentComplete.
    if (manager)
        connect(&SessionEnd::of(*manager), &SessionEnd::userLeft, this, &NetworkRequest::onUserLeft,
                Qt::UniqueConnection);
}

void NetworkRequest::setSilenceLimit(int limit) {
    m_silenceLimit = limit;
    m_restTimer.setLimit(std::chrono::milliseconds(limit));
}

// Decides what manager() returns for the transfer in m_sent, so it must run after that is set and
// before anything is sent. The shared manager serves only while there is no own one, no sign-in or
// ignored certificate error is involved, and dropDeadConnections returns true for it. An own
// manager stays as long as its privileges are the same, and with it the connections and sign-ins
// it remembers.
void NetworkRequest::chooseManager() {
    const QVariantList privileges{m_sent.user, m_sent.password, m_sent.realm, m_sent.url.userInfo(),
                                  m_sent.ignoreSslErrors};
    if (m_ownManager && privileges != m_ownManagerServes) {
        // Deleted later, as this may run within one of its signals. Clearing the pointer at once
        // makes room for the next one.
        m_ownManager->deleteLater();
        m_ownManager.clear();
    }
    const bool hasAny = !m_sent.user.isEmpty() || !m_sent.password.isEmpty() ||
                        !m_sent.url.userInfo().isEmpty() || m_sent.ignoreSslErrors;
    if (!m_ownManager && !hasAny && ServerDoubt::dropDeadConnections(*m_manager, m_sent.url))
        return;
    if (!m_ownManager) {
        m_ownManager = new QNetworkAccessManager(m_manager);
        m_ownManagerServes = privileges;
        connect(m_ownManager, &QNetworkAccessManager::authenticationRequired, this,
                &NetworkRequest::onAuthenticationRequired);
    }
    shareSettings(*m_ownManager);
    ServerDoubt::dropDeadConnections(*m_ownManager, m_sent.url);
}

// Runs before each use of the own manager, so that a proxy set on the shared one meanwhile counts
// here, too.
void NetworkRequest::shareSettings(QNetworkAccessManager& own) const {
    own.setProxy(m_manager->proxy());
    QNetworkCookieJar* const cookies = m_manager->cookieJar();
    QObject* const ownerOfCookies = cookies->parent();
    own.setCookieJar(cookies);
    // setCookieJar makes the own manager the parent of the jar. Without giving it back, the jar
    // that all share would be deleted along with this manager.
    cookies->setParent(ownerOfCookies);
}

bool NetworkRequest::isUnderWay() const {
    return m_readyState == ReadyStateSending || m_readyState == ReadyStateProcessing;
}

void NetworkRequest::setUrl(const QUrl& url) {
    if (url == m_url)
        return;
    m_url = url;
    if (!isUnderWay())
        setReadyState(OPENED); // first, as a handler may send
    emit urlChanged();
}

void NetworkRequest::setMethod(const QString& method) {
    if (method == m_method)
        return;
    m_method = method.toUpper();
    emit methodChanged();
}

void NetworkRequest::setAsync(bool async) {
    change(m_async, async, &NetworkRequest::asyncChanged);
}

void NetworkRequest::setUploadPrefix(const QString& prefix) {
    // Noted even if the prefix stays the same: whoever sets it has decided, and sendMap no longer
    // warns of a leading "@".
    m_isUploadPrefixChosen = true;
    change(m_uploadPrefix, prefix, &NetworkRequest::uploadPrefixChanged);
}

void NetworkRequest::setReadyState(ReadyState state) {
    change(m_readyState, state, &NetworkRequest::readyStateChanged);
}

void NetworkRequest::setResponseType(const QString& type) {
    static const QStringList known{"", "text", "json", "base64"};
    if (!known.contains(type.toLower()))
        qmlWarning(this) << "With the responseType \"" << type
                         << "\" there is no response, only responseText. It can be \"text\", "
                            "\"json\" or \"base64\".";
    // An unknown type is kept all the same; the warning is its only effect here.
    change(m_responseType, type, &NetworkRequest::responseTypeChanged);
}

void NetworkRequest::setResponsePath(const QString& path) {
    change(m_responsePath, path, &NetworkRequest::responsePathChanged);
}

void NetworkRequest::open(const QString& method, const QUrl& url, bool async) {
    setMethod(method);
    setAsync(async);
    // The url comes last, as its handler may send at once and needs the new method by then.
    setUrl(url);
}

// Only a text, nothing or an object gets through: a number such as 5 ends in refuseBody. A refusal
// starts no transfer and leaves one under way alone.
void NetworkRequest::send(const QVariant& body) {
    m_requestBody = JsonUtility::guarded(body);
    emit requestBodyChanged();
    const PlainValue value(body);
    if (value.isRefused())
        return refuseBody("The body cannot be sent: " + value.refusal());
    const QVariant plain = JsonUtility::withUtcDates(value.value());
    if (plain.isNull() || plain.userType() == QMetaType::QString) {
        sendBytes(m_url, plain.toString().toUtf8());
    } else if (plain.canConvert<QVariantMap>()) {
        sendMap(plain.toMap());
    } else {
        // The word is only what the log says: nothing else can be a body.
        qCWarning(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "TODO";
        qCWarning(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "body:" << plain.typeName();
        const QString reason = "The body must be a text or an object.";
        qCWarning(FRAMEWORK_NETWORK).noquote() << reason;
        refuseBody(reason);
    }
}

void NetworkRequest::refuseBody(const QString& reason) {
    setErrorText(reason);
    change(m_errorCode, -1, &NetworkRequest::errorCodeChanged);
    // If a transfer begins before the event loop gets here, its count differs and the signal is
    // dropped, since the error would seem to be that of the new transfer.
    const auto tell = [this, transfer = m_transferCount] {
        if (transfer == m_transferCount)
            emit error();
    };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection); // as in failSoon
}

// Joins the fields to the URL's own query: with "a=1" in the URL, a field b of "x y" makes
// "a=1&b=x%20y". That text is the body if the method carries one, else the new query. All fields
// become texts first, so that the search for file references sees what would be sent.
void NetworkRequest::sendMap(QVariantMap fields) {
    for (QVariant& field : fields)
        field = JsonUtility::textOf(field);
    QByteArray query = m_url.query(QUrl::FullyEncoded).toLatin1();
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        // A single file is enough to send all fields as form data; the query built so far is
        // dropped.
        if (NetworkFormData::isFileReference(*field, m_uploadPrefix))
            return sendFormData(fields);
        if (!m_isUploadPrefixChosen && field->toString().startsWith('@'))
            qCWarning(FRAMEWORK_NETWORK).noquote()
                << QString("\"%1\" begins with \"@\" and was sent as text. To upload files, set "
                           "uploadPrefix.")
                       .arg(field.key());
        if (!query.isEmpty())
            query += '&';
        query +=
            QUrl::toPercentEncoding(field.key()) + '=' + QUrl::toPercentEncoding(field->toString());
    }
    if (carriesBody(m_method))
        return sendBytes(m_url, query);
    QUrl url = m_url;
    url.setQuery(query.isEmpty() ? "" : QString(query));
    sendBytes(url, {});
}

void NetworkRequest::sendBytes(const QUrl& url, const QByteArray& body) {
    // Encoding keeps a space or line break in the method out of the request line; "PATCH" stays as
    // it is.
    ask({properties(), m_method.isEmpty() ? "GET" : QUrl::toPercentEncoding(m_method),
         newRequest(url), body});
}

// Files need a body, so a GET with files goes out as POST. From then on it is the verb, not the
// method, that tells whether the request changes something.
void NetworkRequest::sendFormData(const QVariantMap& fields) {
    ask({properties(),
         carriesBody(m_method) ? QUrl::toPercentEncoding(m_method) : "POST",
         newRequest(m_url),
         {},
         fields});
}

auto NetworkRequest::properties() const -> Sent {
    // The values are matched to the members of Sent by position. Most are strings, so a wrong
    // order would compile and mix up, say, password and realm.
    return {m_url,  m_method,   m_followRedirects, m_ignoreSslErrors, m_uploadPrefix,
            m_user, m_password, m_realm,           m_responseType,    m_responsePath};
}

bool NetworkRequest::changesServer(const QByteArray& verb) const {
    return !m_onlyAsks && verb != "GET" && verb != "HEAD";
}

// While a POST is under way, a GET waits in m_next and a second POST is refused. While a GET is
// under way, the same GET is refused, and a different one takes its place. A transfer that is
// stopping holds up no other, unless its file is still being stored, and one whose end is being
// told counts as over, so that a handler can send again.
void NetworkRequest::ask(const Question& question) {
    const bool isBusy = isUnderWay() && !m_transfer.isOver;
    const bool isSending = isBusy && !m_transfer.stopping;
    const bool isChanging = isSending && changesServer(m_transfer.verb);
    const bool isChange = changesServer(question.verb);
    const bool isSame = isSending && !isChange && question.sent == m_sent &&
                        question.request == m_transfer.request && question.body == m_transfer.body;
    if (!isBusy && question.sent.url.isEmpty()) {
        // Goes through a whole transfer that fails, so that handlers see the usual states and
        // `error`.
        Question unasked = question;
        unasked.failure = {-1, "The request has no URL."};
        begin(unasked);
    } else if (m_readyState == UNSENT || (isBusy && m_transfer.isBeginning) ||
               (isChanging && isChange) || isSame) {
        qCWarning(FRAMEWORK_NETWORK).noquote()
            << Q_FUNC_INFO << "readyState error:"
            << (isBusy ? "The request is still under way, and this `send` does nothing. Wait until "
                         "its readyState is ReadyStateComplete, or use another NetworkRequest."
                       : "Set the url, or call `open`, before `send`.");
        setErrorText("UNEXPECTED");
    } else if (isChanging || (isBusy && m_transfer.stored && !isChange)) {
        // There is room for one: a later question replaces the one that waits.
        m_next = question;
    } else {
        begin(question);
    }
}

void NetworkRequest::begin(const Question& question) {
    if (!beginTransfer(question))
        return;
    if (question.files)
        beginUpload(question);
    else
        beginBytes(question);
}

void NetworkRequest::beginBytes(const Question& question) {
    const QNetworkRequest& request = question.request;
    const QByteArray& body = question.body;
    const QUrl url = request.url();
    SentSecrets::note(request, body);
    SentSecrets::note(m_sent.password);
    const QString& method = m_sent.method;
    // takeUpFile may replace all of m_transfer, so the fields of this request are set after it.
    // The broken-off transfer is dropped only then, whether it was taken up or not.
    if (question.verb == "GET")
        takeUpFile(request);
    m_brokenOff.reset();
    m_transfer.verb = question.verb;
    m_transfer.request = m_transfer.start = request;
    // What changes nothing shares the path of the repeats, askFromStart. The branches below are
    // for changes. A DELETE takes no body in either form, so a text given to `send` is left out.
    if (!changesServer(question.verb))
        watch(askFromStart(manager()));
    else if (FileUtility::isUrl(url))
        watch(NetworkUtility::sendOnce(manager(), request, m_transfer.verb,
                                       method == "DELETE" ? QByteArray() : body));
    else if (method == "DELETE")
        watch(manager().deleteResource(request));
    else if (method == "POST")
        watch(manager().post(request, body));
    else if (method == "PUT")
        watch(manager().put(request, body));
    else
        watch(manager().sendCustomRequest(request, m_transfer.verb, body));
}

void NetworkRequest::beginUpload(const Question& question) {
    auto body = std::make_unique<NetworkFormData>(*question.files, m_sent.uploadPrefix);
    // Checked before anything is sent, so the server never gets a form that lacks a file.
    if (body->unreadablePath())
        return failSoon({-1, QString("Cannot open %1").arg(*body->unreadablePath())});
    // Connected before the body is moved into sendOnce below. A file body read to 0.5 gives a
    // progress of 0.25, as the upload is the first half.
    connect(body.get(), &NetworkFormData::readProgress, this,
            [this](double read) { setProgress(read / 2); });
    connect(body.get(), &NetworkFormData::readFailed, this,
            [this] { stop(-1, "Cannot read a file of the upload"); });

    QNetworkRequest request = question.request;
    // Replaces the form type from newRequest, and any that the app set, as the parts can only be
    // read with the type of this body.
    request.setRawHeader("Content-Type", body->contentType().toLatin1());
    watch(NetworkUtility::sendOnce(manager(), request, m_transfer.verb, std::move(body)));
}

bool NetworkRequest::beginTransfer(const Question& question) {
    if (!m_manager && qmlEngine(this)) // sent from a handler that runs before completion
        componentComplete();
    releaseReply();
    m_restTimer.stop();
    m_next.reset();
    m_transfer = {};
    m_transfer.verb = question.verb;
    m_transfer.body =
        question.files ? JsonUtility::textOf(*question.files).toUtf8() : question.body;
    // Until this is cleared, `ask` refuses a `send` from the handlers of the signals below.
    m_transfer.isBeginning = true;
    m_transfer.failure = question.failure;
    // Everything queued for the former transfer, such as failSoon's call, is void from here on.
    const int transfer = ++m_transferCount;
    m_sent = question.sent;
    m_readyState = ReadyStateSending; // before any signal, whose handler might send again
    // All of the old answer is cleared before the first signal, so no handler sees a mix of two
    // transfers.
    m_responseHeaders.clear();
    m_status = 0;
    m_statusText.clear();
    m_responseData.clear();
    m_response.clear();
    m_isResponseText = false;
    m_progress = 0;
    emit responseHeadersChanged();
    emit progressChanged();
    emit responseChanged();
    emit responseTextChanged();
    change(m_errorCode, 0, &NetworkRequest::errorCodeChanged);
    setErrorText({});
    emit readyStateChanged();
    if (transfer != m_transferCount) // discarded by a handler
        return false;
    m_transfer.isBeginning = false;

    if (!m_manager)
        m_transfer.failure = {-1, "No network access manager"};
    // A failure known by now still came through the signals above. It ends in `finish` by way of
    // the event loop, and the caller sends nothing.
    if (!m_transfer.failure) {
        chooseManager();
        return true;
    }
    failSoon(*m_transfer.failure);
    return false;
}

// Not at once: a handler that tries again would never come to an end.
void NetworkRequest::failSoon(const Failure& failure) {
    const auto fail = [this, failure, transfer = m_transferCount] {
        if (transfer == m_transferCount)
            finish(failure.code, failure.text);
    };
    QMetaObject::invokeMethod(this, fail, Qt::QueuedConnection);
}

QNetworkRequest NetworkRequest::newRequest(const QUrl& url) const {
    QNetworkRequest request(url);
    // Set before the app's headers, which can thus replace it: a "Content-Type" of
    // "application/json" wins.
    request.setRawHeader("Content-Type", "application/x-www-form-urlencoded");
    const QVariantMap headers = m_headers->json();
    for (auto header = headers.begin(); header != headers.end(); ++header) {
        const PlainValue plain(*header);
        if (plain.isRefused())
            qWarning().noquote() << "A header is not sent:" << header.key() + '.'
                                 << plain.refusal();
        request.setRawHeader(onOneLine(header.key()),
                             plain.value().isValid()
                                 ? onOneLine(headerText(plain.value())).append("")
                                 : QByteArray()); // removes it
    }
    return withDefaults(request);
}

// With 1000 bytes at hand it asks for "bytes=1000-", which begins with the first missing one, as
// bytes count from 0. If-Range makes the server send the whole anew if its version has changed;
// otherwise two versions would be joined in one file.
QNetworkRequest NetworkRequest::forRest(QNetworkRequest request) const {
    request.setRawHeader("Range", "bytes=" + QByteArray::number(m_transfer.part.size()) + '-');
    request.setRawHeader("If-Range", m_transfer.part.version());
    request.setRawHeader("Accept-Encoding", "identity");
    return request;
}

// Goes on with the kept transfer, its file and bytes included, only if the request is equal and
// the path resolves to the same file. Otherwise m_transfer stays fresh and the download starts at
// the beginning.
void NetworkRequest::takeUpFile(const QNetworkRequest& request) {
    if (!m_brokenOff || m_brokenOff->request != request ||
        m_brokenOff->file->fileName() != FileUtility::resolvedPath(m_sent.responsePath))
        return;
    m_transfer = std::move(*m_brokenOff);
    m_transfer.part.askForRest();
    m_restTimer.hear(false);
}

void NetworkRequest::askForRest() {
    // Must come before startOver, where askFromStart looks at awaitsRest to choose between the
    // rest and the whole.
    m_transfer.part.askForRest();
    startOver();
}

// GET is the only verb that "file:" and "qrc:" URLs know.
QNetworkReply* NetworkRequest::askFromStart(QNetworkAccessManager& sender) const {
    // The rest is asked for with `request`, which led to the body, and the whole with `start`,
    // which goes through the redirects again.
    if (m_transfer.part.awaitsRest())
        return sender.get(forRest(m_transfer.request));
    if (m_transfer.verb == "HEAD")
        return sender.head(m_transfer.start);
    return m_onlyAsks && m_transfer.verb == "POST" ? sender.post(m_transfer.start, m_transfer.body)
                                                   : sender.get(m_transfer.start);
}

// Sends again within the same transfer: the count and the bytes at hand stay, and no state is told
// anew. The redirects count from 0 because the former chain is given up.
void NetworkRequest::startOver() {
    releaseReply();
    chooseManager();
    m_transfer.redirects = 0;
    watch(askFromStart(manager()));
}
