/*
 * Sets up a scripted map service that can be used only with a token, for tests of how a request
 * signs in. The service's info names the token service, which gives a token for the right name and
 * password, and the secured routes compare each request's token with the current one. Expiring the
 * token makes those given before worthless without a word to the client. A further check searches
 * what a server has received for traces of secrets.
 */
#pragma once

#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/network_manager.h"
#include "testing/qt/scripted_server.h"

#include <atomic>

inline constexpr char servicePath[] = "/site/rest/services/Roads/MapServer";
// With every character that a form body treats specially.
inline constexpr char rightPassword[] = "hush+%41&=ü x";

inline Testing::HttpReply errorReply(int code, const QByteArray& detail = {}) {
    // errorReply(498) has the body {"error":{"code":498,"message":"","details":[""]}}. The detail
    // is inserted as it is, so it must not contain quotes or backslashes.
    return Testing::jsonReply("{\"error\":{\"code\":" + QByteArray::number(code) +
                              ",\"message\":\"" + detail + "\",\"details\":[\"" + detail + "\"]}}");
}

inline Testing::HttpReply redirectTo(const QString& target, int status = 302) {
    return {.status = status, .headers = {{"Location", target.toUtf8()}}};
}

inline VorlRuntimeQt::ServiceError errorOf(const VorlRuntimeQt::Connect_message& answer) {
    VorlRuntimeQt::ServiceError error;
    error.fromJson(answer.response);
    return error;
}

// A server whose services want the token that it gives to "ann".
class SecuredServer {
    std::atomic<int> generation_ = 1; // before the server, whose thread reads it

public:
    explicit SecuredServer(
        Testing::ScriptedServer::Scheme scheme = Testing::ScriptedServer::Scheme::Http)
        : http(scheme) {
        announce(http.url("/site/tokens/generateToken"));
        http.answerWith("POST /site/tokens/generateToken", [this](const auto& request) {
            if (request.form["username"] != "ann" || request.form["password"] != rightPassword)
                return errorReply(400, "Invalid username or password.");
            return Testing::jsonReply("{\"token\":\"" + token().toUtf8() + "\"}");
        });
        answerSecured("/site/rest/services/*", Testing::jsonReply("{\"name\":\"Roads\"}"));
    }

    // Each call replaces the answer of the info route, so a test can name another token service or
    // an owner after construction.
    void announce(const QUrl& tokenService, const QUrl& owner = {}) {
        http.answer("/site/rest/info",
                    Testing::jsonReply("{\"owningSystemUrl\":\"" + owner.toEncoded() +
                                       "\",\"authInfo\":{\"tokenServicesUrl\":\"" +
                                       tokenService.toEncoded() + "\"}}"));
    }

    void answerSecured(const QString& route, const Testing::HttpReply& reply) {
        http.answerWith(route, [this, reply](const Testing::HttpRequest& request) {
            // Compared when the request comes, not when the route is set up, so expireToken takes
            // effect at once: a request with "hush-token-1" then gets 498, as "hush-token-2" is
            // wanted. One without a token gets 499.
            const QString shown = request.parameter("token");
            return shown == token() ? reply : errorReply(shown.isEmpty() ? 499 : 498);
        });
    }

    QString token() const { return "hush-token-" + QString::number(generation_); }
    void expireToken() { ++generation_; }
    QUrl service(const QString& rest = {}) const { return http.url(servicePath + rest); }
    int signIns() const { return http.requestCount("/site/tokens/*"); }

    Testing::ScriptedServer http;
};

// Whether a server has been shown anything of a secret: those of the tests all begin with "hush".
inline bool sawSecret(const Testing::ScriptedServer& server) {
    for (const Testing::HttpRequest& request : server.requests()) {
        // The word survives percent-encoding, but not Base64, so an authorization header counts
        // whatever it holds.
        if (request.target.contains("hush") || request.body.contains("hush") ||
            request.headers.contains("authorization"))
            return true;
    }
    return false;
}
