#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

#include <optional>

namespace Testing {

// A part of a multipart form that came with a file name.
struct UploadedFile {
    QString fileName; // as sent, between the quotes
    QString contentType;
    QByteArray content;
};

// A request as a server received it. Of a repeated query item or form field the last one counts;
// `target` and `body` still hold them all.
struct HttpRequest {
    QString method;
    QString target;                    // as sent: "/a%20b?f=json", or a whole URL for a proxy
    QString path;                      // decoded: "/a b"
    QMap<QString, QString> query;      // decoded, "+" as a blank
    QMap<QString, QString> headers;    // names in lower case; repeated ones joined by ", "
    QByteArray body;                   // as sent
    QMap<QString, QString> form;       // the fields of a URL-encoded or multipart body
    QMap<QString, UploadedFile> files; // by field name
    int connection = 0;                // the server counts its connections from 1

    // The form field or else the query item `name`; a null string when there is neither.
    QString parameter(const QString& name) const { return form.value(name, query.value(name)); }
};

// The request without its body and its files' content, if the body is larger than `bytes`.
HttpRequest withoutBulk(HttpRequest request, int bytes);

// Removes the first request from the bytes that a connection has received; nothing while it is
// incomplete. Throws std::runtime_error for bytes that are not HTTP, and for a chunked body.
std::optional<HttpRequest> takeRequest(QByteArray& received);

} // namespace Testing
