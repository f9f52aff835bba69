/*
 * Lets QML test scripts drive a scripted HTTP server. Reply objects from JavaScript become
 * HttpReply values on the way in, and recorded HttpRequest values become variant maps on the way
 * out. Work that may throw runs inside withScriptErrors, so a malformed reply reaches the script
 * as a JavaScript error. The server itself starts with the first call that needs it, so `secure`
 * has to be set before then.
 */
#include "testing/qml_runner/qml_scripted_server.h"

#include "testing/qml_runner/script_errors.h"

#include <QJSValueIterator>

#include <stdexcept>

namespace Testing {
namespace {

// A string gives its UTF-8 bytes and an ArrayBuffer its own. Numbers, objects and undefined throw
// instead of being turned into text.
QByteArray bytesOf(const QJSValue& value) {
    const QVariant variant = value.toVariant();
    if (variant.type() != QVariant::String && variant.type() != QVariant::ByteArray)
        throw std::invalid_argument("a body is a string or an ArrayBuffer");
    return variant.toByteArray();
}

// `body` and `json` both write reply.body, so if an object has both, the one visited last wins.
void setField(HttpReply& reply, const QString& name, const QJSValue& value, QJSEngine& engine) {
    if (name == "status") {
        reply.status = value.toInt();
    } else if (name == "headers") {
        for (QJSValueIterator header(value); header.hasNext();) {
            header.next();
            reply.headers.emplace_back(header.name().toUtf8(), header.value().toString().toUtf8());
        }
    } else if (name == "body") {
        reply.body = bytesOf(value);
    } else if (name == "json") {
        // Goes through the engine's own JSON.stringify. For undefined or a function that returns
        // undefined, which bytesOf() then rejects.
        reply.body = bytesOf(engine.evaluate("JSON.stringify").call({value}));
    } else if (name == "delayMs") {
        reply.delayMs = value.toInt();
    } else if (name == "heldUntil") {
        reply.heldUntil = value.toString();
    } else if (name == "stall") {
        reply.stall = value.toBool();
    } else if (name == "hangUp") {
        reply.hangUp = value.toBool();
    } else if (name == "stallAfter") {
        reply.stallAfter = value.toInt();
    } else if (name == "cutAfter") {
        reply.cutAfter = value.toInt();
    } else if (name == "claimedLength") {
        // QJSValue converts to 32-bit integers at most. By way of QVariant a length such as
        // 5000000000 keeps its value.
        reply.claimedLength = value.toVariant().toLongLong();
    } else if (name == "endless") {
        reply.endless = value.toBool();
    } else {
        throw std::invalid_argument("a reply has no field " + name.toStdString());
    }
}

HttpReply replyFrom(const QJSValue& object, QJSEngine& engine) {
    // In JavaScript a function is an object too, so it has to be ruled out separately.
    if (!object.isObject() || object.isCallable())
        throw std::invalid_argument("a reply is a plain object");
    HttpReply reply;
    for (QJSValueIterator field(object); field.hasNext();) {
        field.next();
        setField(reply, field.name(), field.value(), engine);
    }
    // Done after the loop because `headers` may come after `json` in the object. A Content-Type
    // from the script stays as it is.
    if (object.hasProperty("json") && reply.header("Content-Type").isNull())
        reply.headers.emplace_back("Content-Type", "application/json");
    return reply;
}

QVariantMap toVariantMap(const QMap<QString, QString>& fields) {
    QVariantMap map;
    for (auto field = fields.begin(); field != fields.end(); ++field)
        map[field.key()] = field.value();
    return map;
}

} // namespace

// The body appears twice because `body` is decoded as UTF-8, which replaces invalid sequences.
// Binary uploads have to be compared through `bytes`.
QVariantMap toVariantMap(const HttpRequest& request) {
    QVariantMap files;
    for (auto file = request.files.begin(); file != request.files.end(); ++file) {
        files[file.key()] = QVariantMap{{"fileName", file->fileName},
                                        {"contentType", file->contentType},
                                        {"content", file->content}};
    }
    return {{"method", request.method},
            {"target", request.target},
            {"path", request.path},
            {"query", toVariantMap(request.query)},
            {"headers", toVariantMap(request.headers)},
            {"body", QString::fromUtf8(request.body)},
            {"bytes", request.body},
            {"form", toVariantMap(request.form)},
            {"files", files},
            {"connection", request.connection}};
}

// Reads m_secure only when it creates the server. A later change of `secure` has no effect on a
// server that exists.
ScriptedServer& QmlScriptedServer::server() {
    if (!m_server)
        m_server.emplace(m_secure ? ScriptedServer::Scheme::Https : ScriptedServer::Scheme::Http);
    return *m_server;
}

int QmlScriptedServer::port() {
    return withScriptErrors(this, [&] { return server().port(); });
}

QString QmlScriptedServer::url(const QString& path) {
    // Not through QUrl, which would encode the braces of a URL template.
    return withScriptErrors(this, [&] { return server().url().toString() + path; });
}

void QmlScriptedServer::answer(const QString& route, const QJSValue& replies) {
    withScriptErrors(this, [&] {
        QJSEngine& engine = *qjsEngine(this);
        if (!replies.isArray())
            return server().answer(route, replyFrom(replies, engine));
        // Every reply is converted before the server hears of the first, so an error in the third
        // leaves the route unchanged.
        std::vector<HttpReply> inTurn;
        for (quint32 i = 0; i < replies.property("length").toUInt(); ++i)
            inTurn.push_back(replyFrom(replies.property(i), engine));
        server().answerInTurn(route, std::move(inTurn));
    });
}

void QmlScriptedServer::release(const QString& name) {
    withScriptErrors(this, [&] { server().release(name); });
}

QVariantList QmlScriptedServer::requests(const QString& route) {
    return withScriptErrors(this, [&] {
        QVariantList list;
        for (const HttpRequest& request : server().requests(route))
            list.append(toVariantMap(request));
        return list;
    });
}

int QmlScriptedServer::requestCount(const QString& route) {
    return withScriptErrors(this, [&] { return server().requestCount(route); });
}

int QmlScriptedServer::openConnections() {
    // Asks m_server directly, as reset() does, so that neither of them starts a server just to
    // find it idle.
    return m_server ? m_server->openConnections() : 0;
}

void QmlScriptedServer::reset() {
    if (m_server)
        m_server->reset();
}

void QmlScriptedServer::setClientTimeout(int milliseconds) {
    // The variable belongs to the process, not to this server: it concerns requests to other
    // servers too, and outlives this object.
    qputenv("KARTIX_TEST_TIMEOUT_MS", QByteArray::number(milliseconds));
}

void QmlScriptedServer::setClientPause(int milliseconds) {
    qputenv("KARTIX_TEST_RETRY_MS", QByteArray::number(milliseconds));
}

void QmlScriptedServer::setCertificateTrusted(bool trusted) {
    // A static function, so the setting is not tied to this object's server, and none is started
    // for it.
    withScriptErrors(this, [&] { ScriptedServer::setCertificateTrusted(trusted); });
}

} // namespace Testing
