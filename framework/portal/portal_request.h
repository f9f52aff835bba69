#pragma once

#include "framework/core/velmora_error.h"
#include "framework/network/network_request.h"

#include <optional>

// A POST to a portal's REST interface. Each ends with exactly one of `completed` and `failed`, also
// when the portal reports its error in a JSON body with status 200, or stays silent for two
// minutes.
class PortalRequest : public NetworkRequest {
    Q_OBJECT

public:
    explicit PortalRequest(QObject* parent = nullptr);

    // Drops a transfer under way. No parameter can name a file to upload.
    void post(const QString& url, const QVariantMap& parameters);

    // The "message" of the "error" object of a JSON reply; none for any other bytes.
    static std::optional<QString> errorMessageIn(const QByteArray& reply);

signals:
    // `response` is empty unless `responseType` is "json".
    void completed(const QVariantMap& response);
    // The error lives only during the emission.
    void failed(const VelmoraError& error);

private:
    void onReadyStateChanged();
};
