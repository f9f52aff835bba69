#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <utility>
#include <vector>

namespace Testing {

// What a ScriptedServer does about a request. Name the fields that matter, in this order:
//
//     {.status = 302, .headers = {{"Location", "/elsewhere"}}}
//     {.body = picture, .cutAfter = 100}
struct HttpReply {
    int status = 200;
    // Content-Length is added, nothing else. "Connection: close" closes after the reply.
    std::vector<std::pair<QByteArray, QByteArray>> headers = {};
    QByteArray body = {};
    QString bodyFile = {}; // sent in place of `body`, piece by piece

    int delayMs = 0;
    QString heldUntil = {}; // after the delay, waits for ScriptedServer::release() of this name

    // Ways to misbehave; a reply takes one of them.
    bool stall = false;                       // sends nothing and leaves the connection open
    bool hangUp = false;                      // sends nothing and closes
    std::optional<int> stallAfter = {};       // sends so many bytes of the body, then stalls
    std::optional<int> cutAfter = {};         // sends so many bytes of the body, then closes
    std::optional<qint64> claimedLength = {}; // says this Content-Length, sends the body, closes
                                              // (a negative one: says none)
    bool endless = false;                     // sends the body again and again, without a length

    // The value of the first header of that name, in any case; null when there is none.
    QByteArray header(const QByteArray& name) const {
        for (const auto& [key, value] : headers) {
            if (key.compare(name, Qt::CaseInsensitive) == 0)
                return value;
        }
        return {};
    }
};

inline HttpReply jsonReply(QByteArray text, int status = 200) {
    return {status, {{"Content-Type", "application/json"}}, std::move(text)};
}

} // namespace Testing
