#pragma once

#include "framework/network/network_request_headers.h"
#include "utility_qt/download_rest.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/stalled_answer.h"

#include <QNetworkReply>
#include <QPointer>
#include <QQmlParserStatus>
#include <QSaveFile>
#include <QTimer>

#include <optional>

class NetworkFormData;

// One HTTP request at a time, in the manner of a browser's XMLHttpRequest.
//
// Every transfer ends in state DONE, a failed one after `error`; so does one whose server is silent
// for two minutes. Until then, a GET or HEAD whose connection may be dead is sent once more, and a
// body that breaks off is gone on with, if the server can send the rest. After a failure the next
// `send` goes on with the file, if it asks for the same and the server still has the same version.
//
// If the object goes first, as with a page that closes, a request that changes something still
// arrives, such as a POST. Only the log tells then if it fails, or if the app ends before. A GET or
// HEAD ends with the object.
//
// A transfer keeps what it was sent with: what is changed meanwhile counts from the next `send`.
// That can be called from the handler of `error` to try again, and then `readyState` tells only of
// the new transfer; and from that of `readyStateChanged` at DONE.
//
// During a transfer, a `send` that asks for something else takes its place, and nothing more is
// heard of the former. So `onUrlChanged: send()` shows the last address in the end. What changes
// something on the server, such as a POST, is not given up: a GET waits for its end, and another
// change is refused, so that a button that is pressed twice uploads once. `abort` clears the way.
//
// When the user signs out of a portal, whatever was sent with that sign-in or with cookies ends
// with error 5. What changes something still arrives, but nobody hears of the answer.
//
// With `responsePath`, the body of a successful reply goes to that file, which appears only when
// whole; any other stays in memory, where one of more than 128 MB is a failure. So is a web page
// that nobody asked for, such as the sign-in page of a public network, and in the place of a file a
// service's error object, unless the address or the file names a ".json". An empty
// reply with status 200 is a failure in the place of a file, unless the server calls it a text of
// no length, and when JSON was asked for by GET. A text in memory may be a page, unless the address
// ends in that of data, such as "trees.csv".
//
// - `async`: changes nothing, since no request ever blocks.
// - `followRedirects`: at first true. It follows those that lead to the answer, by GET and without
//   the headers, and never from https to http: for a GET or HEAD status 301 to 303, for a POST 302
//   and 303, for any other only 303. The rest is a failure, with its `status`: what was sent has
//   not arrived, as when the service has moved. Without `followRedirects`, each redirect is a
//   success, and the app goes on by itself to the "Location" of `responseHeaders`.
// - `ignoreSslErrors`: at first false. Servers with bad certificates are trusted while it is true.
// - `uploadPrefix`: a member of an object body whose text begins with it names a file to upload:
//   after the prefix comes the path, in which neither "~" nor a URL is resolved, then any of
//   ";type=", ";filename=", ";offset=" and ";size=".
//   It is empty at first, when nothing is uploaded. With a prefix, keep texts of others, such as a
//   user's note, out of the same body: they could name a file, too.
// - `user`, `password`, `realm`: the answer to a server that asks for them, if it is that of `url`.
class NetworkRequest : public QObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)
    // "GET" at first; always in capitals.
    Q_PROPERTY(QString method READ method WRITE setMethod NOTIFY methodChanged)
    Q_PROPERTY(bool async MEMBER m_async WRITE setAsync NOTIFY asyncChanged) // none ever blocks
    // What to send besides the usual ones: `request.headers["Accept"] = "text/csv"`.
    Q_PROPERTY(NetworkRequestHeaders* headers READ headers CONSTANT)
    Q_PROPERTY(bool followRedirects MEMBER m_followRedirects NOTIFY followRedirectsChanged)
    Q_PROPERTY(bool ignoreSslErrors MEMBER m_ignoreSslErrors NOTIFY ignoreSslErrorsChanged)
    Q_PROPERTY(
        QString uploadPrefix MEMBER m_uploadPrefix WRITE setUploadPrefix NOTIFY uploadPrefixChanged)
    // `OPENED` once there is a `url`, 2 from `send` on, `LOADING` while the reply comes, and
    // `DONE`. It is for reading only, though it can be written.
    Q_PROPERTY(ReadyState readyState READ readyState WRITE setReadyState NOTIFY readyStateChanged)
    // The status of HTTP, such as 200; 0 until a server answers. `onStatusChanged` runs with each
    // change of `readyState`.
    Q_PROPERTY(int status READ status NOTIFY readyStateChanged)
    // `status` and the server's words for it, such as "404 Not Found".
    Q_PROPERTY(QString statusText READ statusText NOTIFY readyStateChanged)
    // 0 after a success, -1 for a failure on this side, as of a file. Others are Qt's
    // (QNetworkReply::NetworkError), such as 203 for an address that the server does not have.
    Q_PROPERTY(int errorCode READ errorCode NOTIFY errorCodeChanged)
    // Why the last transfer failed, or `send` was refused; empty after a success. "UNEXPECTED"
    // tells of a `send` without a `url`, of one for what is already under way, and of a change
    // during another.
    Q_PROPERTY(QString errorText READ errorText NOTIFY errorTextChanged)
    // What `send` was last given.
    Q_PROPERTY(QVariant requestBody READ requestBody NOTIFY requestBodyChanged)
    // What `response` becomes: "text", as when it is empty, "json" or "base64". A reply that is no
    // JSON gives an empty object then. One that only begins like JSON is a failure, too.
    Q_PROPERTY(
        QString responseType READ responseType WRITE setResponseType NOTIFY responseTypeChanged)
    // The server's headers, by their names as it writes them.
    Q_PROPERTY(QVariantMap responseHeaders READ responseHeaders NOTIFY responseHeadersChanged)
    // The file for the body of a successful reply; empty to keep it in memory. May begin with a
    // path variable.
    Q_PROPERTY(
        QString responsePath READ responsePath WRITE setResponsePath NOTIFY responsePathChanged)
    // The body as it has come so far, read as UTF-8. Empty if it goes to a file.
    Q_PROPERTY(QString responseText READ responseText NOTIFY responseTextChanged)
    // The whole body as `responseType` says, once the transfer is done. Undefined if it goes to a
    // file.
    Q_PROPERTY(QVariant response READ response NOTIFY responseChanged)
    // An upload of files runs from 0 to 0.5, the download from 0.5 to 1.
    Q_PROPERTY(double progress READ progress NOTIFY progressChanged)
    Q_PROPERTY(QString user MEMBER m_user NOTIFY userChanged)
    Q_PROPERTY(QString password MEMBER m_password NOTIFY passwordChanged)
    Q_PROPERTY(QString realm MEMBER m_realm NOTIFY realmChanged)

public:
    enum ReadyState {
        ReadyStateUninitialized = 0,
        UNSENT = 0,
        ReadyStateInitialized = 1,
        OPENED = 1,
        ReadyStateSending = 2,
        HEADERS_RECEIVED = 2,
        ReadyStateProcessing = 3,
        LOADING = 3,
        ReadyStateComplete = 4,
        DONE = 4
    };
    Q_ENUM(ReadyState)
    enum StatusCode {
        StatusCodeContinue = 100,
        StatusCodeSwitchingProtocols,
        StatusCodeOK = 200,
        StatusCodeCreated,
        StatusCodeAccepted,
        StatusCodeNonAuthoritativeInformation,
        StatusCodeNoContent,
        StatusCodeResetContent,
        StatusCodePartialContent,
        StatusCodeMultipleChoices = 300,
        StatusCodeMovedPermanently,
        StatusCodeFound,
        StatusCodeSeeOther,
        StatusCodeNotModified,
        StatusCodeUseProxy,
        StatusCodeTemporaryRedirect = 307,
        StatusCodeBadRequest = 400,
        StatusCodeUnauthorized,
        StatusCodePaymentRequired,
        StatusCodeForbidden,
        StatusCodeNotFound,
        StatusCodeMethodNotAllowed,
        StatusCodeNotAcceptable,
        StatusCodeProxyAuthenticationRequired,
        StatusCodeRequestTimeout,
        StatusCodeConflict,
        StatusCodeGone,
        StatusCodeLengthRequired,
        StatusCodePreconditionFailed,
        StatusCodeRequestEntityTooLarge,
        StatusCodeRequestURITooLong,
        StatusCodeUnsupportedMediaType,
        StatusCodeRequestedRangeNotSuitable,
        StatusCodeExpectationFailed,
        StatusCodeInternalServerError = 500,
        StatusCodeNotImplemented,
        StatusCodeBadGateway,
        StatusCodeServiceUnavailable,
        StatusCodeGatewayTimeout,
        StatusCodeHTTPVersionNotSupported
    };
    Q_ENUM(StatusCode)

    explicit NetworkRequest(QObject* parent = nullptr);
    ~NetworkRequest() override;

    // Needed before the first send; a request that QML makes gets its engine's.
    void setNetworkAccessManager(QNetworkAccessManager* manager);
    QNetworkAccessManager* networkAccessManager() const { return m_manager; }
    // In milliseconds, and two minutes at first. A server that stays silent so long ends the
    // transfer with error 4; 0 lets it take for ever.
    void setSilenceLimit(int limit);

    QUrl url() const { return m_url; }
    void setUrl(const QUrl& url);
    QString method() const { return m_method; }
    void setMethod(const QString& method);
    void setAsync(bool async);
    NetworkRequestHeaders* headers() { return m_headers; }
    void setUploadPrefix(const QString& prefix);
    ReadyState readyState() const { return m_readyState; }
    void setReadyState(ReadyState state);
    int status() const { return m_status; }
    QString statusText() const { return m_statusText; }
    int errorCode() const { return m_errorCode; }
    QString errorText() const { return m_errorText; }
    QVariant requestBody() const { return m_requestBody; }
    QString responseType() const { return m_responseType; }
    void setResponseType(const QString& type);
    QVariantMap responseHeaders() const { return m_responseHeaders; }
    QString responsePath() const { return m_responsePath; }
    void setResponsePath(const QString& path);
    QByteArray responseData() const { return m_responseData; }
    QString responseText() const { return QString::fromUtf8(m_responseData); }
    QVariant response() const { return m_isResponseText ? responseText() : m_response; }
    double progress() const { return m_progress; }

    // Sets `method` and `url`. `send` starts the transfer.
    Q_INVOKABLE void open(const QString& method, const QUrl& url, bool async = true);
    // Nothing, a string, or an object, whose members join the URL's query: in the URL for GET, HEAD
    // and DELETE, else as a form. Anything else is refused, so send a list as JSON.
    Q_INVOKABLE void send(const QVariant& body = QVariant());
    // The transfer ends shortly after, with error 5.
    Q_INVOKABLE void abort();
    // Its POST changes nothing, and so ends with the object, too.
    void setOnlyAsks() { m_onlyAsks = true; }
    // For the module itself, not for apps: a sign-in. It ends with no former one.
    Q_INVOKABLE void _stayAtHome() { m_staysAtHome = true; }
    // Ends the transfer at once, without any signal.
    void discard();

    void classBegin() override {}
    void componentComplete() override;

signals:
    void urlChanged();
    void methodChanged();
    void asyncChanged();
    void errorCodeChanged();
    void errorTextChanged();
    void readyStateChanged();
    void progressChanged();
    void followRedirectsChanged();
    void ignoreSslErrorsChanged();
    void passwordChanged();
    void realmChanged();
    void requestBodyChanged();
    void responseHeadersChanged();
    void responseChanged();
    void responseTypeChanged();
    void responseTextChanged();
    void responsePathChanged();
    void uploadPrefixChanged();
    void userChanged();
    void error();
    // The server's certificate is refused, and the transfer fails. Each error is an object with
    // "error", "errorString" and "certificate".
    void sslErrors(const QVariant& errors);
    // As `sslErrors`, but the transfer goes on, since `ignoreSslErrors` is true.
    void sslErrorsIgnored(const QVariant& errors);

private:
    struct Headers {
        int status;
        QString statusText;
        QVariantMap values;
    };

    template <class Value>
    void change(Value& field, const Value& value, void (NetworkRequest::*changed)()) {
        if (field == value)
            return;
        field = value;
        emit(this->*changed)();
    }

    struct Failure {
        int code;
        QString text;
    };

    // The properties as they were at a send.
    struct Sent {
        QUrl url;
        QString method;
        bool followRedirects = true;
        bool ignoreSslErrors = false;
        QString uploadPrefix;
        QString user;
        QString password;
        QString realm;
        QString responseType;
        QString responsePath;

        bool operator==(const Sent&) const = default;
    };

    struct Question {
        Sent sent;
        QByteArray verb;
        QNetworkRequest request;
        QByteArray body;
        std::optional<QVariantMap> files = std::nullopt; // in place of the body
        std::optional<Failure> failure = std::nullopt;   // it need not be asked any more
    };

    // Up to the start of the transfer: network_request.cpp.
    bool isUnderWay() const;
    void refuseBody(const QString& reason);
    void sendMap(QVariantMap fields);
    void sendFormData(const QVariantMap& fields);
    void sendBytes(const QUrl& url, const QByteArray& body);
    Sent properties() const;
    bool changesServer(const QByteArray& verb) const;
    void ask(const Question& question);
    void begin(const Question& question);
    void beginBytes(const Question& question);
    void beginUpload(const Question& question);
    bool beginTransfer(const Question& question);
    void failSoon(const Failure& failure);
    QNetworkRequest newRequest(const QUrl& url) const;
    QNetworkRequest withDefaults(QNetworkRequest request) const;
    QNetworkRequest forRest(QNetworkRequest request) const;
    void takeUpFile(const QNetworkRequest& request);
    void askForRest();
    QNetworkReply* askFromStart(QNetworkAccessManager& sender) const;
    void startOver();

    // From then on: network_request_reply.cpp.
    void watch(QNetworkReply* reply);
    void releaseReply();
    void leaveChange();
    void onUserLeft(const QString& token);
    void finishFor(NetworkRequest& owner);
    void tellLoss() const;
    void onConnectionLost();
    bool isLedElsewhere() const;
    void askBeside();
    void sendBeside(const std::optional<QUrl>& target, int redirects);
    void watchBeside(QNetworkReply* reply, int redirects);
    void takeBeside(QNetworkReply* reply);
    void dropBeside(QNetworkReply* reply);
    void dropBesides();
    void onReadyRead();
    void onFinished();
    void onSslErrors(const QList<QSslError>& errors);
    void onAuthenticationRequired(QNetworkReply* reply, QAuthenticator* authenticator);
    std::optional<QUrl> redirectToFollow();
    Failure objectionTo(const QUrl& target, const QUrl& source) const;
    Failure troubleWith(const QNetworkReply& reply);
    Failure outcomeOf(const QNetworkReply& reply);
    bool isRedirect(const QNetworkReply& reply) const;
    bool isRedirectLeftAlone() const;
    bool wantsJson() const;
    bool isEmptyUnasked() const;
    QNetworkReply* follow(const QUrl& target, QNetworkAccessManager& sender) const;
    void followRedirect(const QUrl& target);
    static Headers headersOf(const QNetworkReply& reply);
    void takeHeaders();
    void takeHeaders(const Headers& headers);
    void appendResponse(const QByteArray& bytes);
    bool keepResponse(const QByteArray& bytes);
    void chooseManager();
    void shareSettings(QNetworkAccessManager& own) const;
    QNetworkAccessManager& manager() const { return m_ownManager ? *m_ownManager : *m_manager; }
    qint64 largestResponse() const;
    qint64 largestUnpackedFile() const;
    void askForUnpacked();
    void openResponseFile();
    void storeFile();
    void stop(int code, const QString& text);
    bool canAskForRest() const;
    bool acceptRest();
    bool isBrokenOff() const;
    bool goesOnLater();
    void forgetBytes();
    void keepFile();
    void finish(int code, const QString& text, bool hasNewResponse = false);
    QVariant decodedResponse() const;
    void setErrorText(const QString& text);
    void setProgress(double progress);

    // What starts anew with each send.
    struct Transfer {
        QByteArray verb;
        QByteArray body;
        QNetworkRequest start;          // what may be sent again, before the redirects
        QNetworkRequest request;        // asks for the body, and for its rest
        std::optional<Headers> headers; // of the first reply with the body
        int redirects = 0;
        bool challengeAnswered = false;
        bool isBeginning = false;       // which is being told
        bool stopping = false;          // nothing more is read
        bool isOver = false;            // which is being told
        std::optional<Failure> failure; // on this side; it outranks the reply's own
        DownloadedPart part;            // of the body, as it is sent
        std::unique_ptr<QSaveFile> file;
        QByteArray possibleRefusal; // what is in the file, while that is short
        std::unique_ptr<GzipReader> gzip;
        bool isTooDense = false;      // what is packed stands for more than a file may hold
        std::shared_ptr<bool> stored; // whether the file is in its place, once another thread knows
    };

    QPointer<QNetworkAccessManager> m_manager;
    // A manager remembers sign-ins and ignored certificate errors for all who use it after. So a
    // request with either has one of its own, until they change. It is the other's child.
    QPointer<QNetworkAccessManager> m_ownManager;
    QVariantList m_ownManagerServes;
    QPointer<QNetworkReply> m_reply;
    StalledAnswer m_stalled;
    QList<QPointer<QNetworkReply>> m_besides; // to the same request; the first answer counts
    Sent m_sent;
    Transfer m_transfer;
    std::optional<Question> m_next; // until a change has been answered, or a file is stored
    int m_transferCount = 0;
    std::optional<Transfer> m_brokenOff; // the last one, if the next send may go on with its file
    int m_silenceLimit;
    RestTimer m_restTimer;
    QTimer m_nextBytes; // of a packed body, after other events

    QUrl m_url;
    QString m_method = "GET";
    bool m_async = false;
    NetworkRequestHeaders* m_headers;
    bool m_followRedirects = true;
    bool m_staysAtHome = false; // no redirect leads to another site
    bool m_onlyAsks = false;
    bool m_ignoreSslErrors = false;
    QString m_uploadPrefix;
    bool m_isUploadPrefixChosen = false;
    QString m_user;
    QString m_password;
    QString m_realm;
    QVariant m_requestBody;
    QString m_responseType;
    QString m_responsePath;

    ReadyState m_readyState = UNSENT;
    int m_status = 0;
    QString m_statusText;
    int m_errorCode = 0;
    QString m_errorText;
    QVariantMap m_responseHeaders;
    QByteArray m_responseData;
    QVariant m_response;
    bool m_isResponseText = false; // made when asked for, as it takes twice as much as the data
    double m_progress = 0;
};
