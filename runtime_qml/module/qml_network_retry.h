#pragma once

#include "runtime_qml/base/qml_service_error.h"
#include "runtime_qt/portal/requests/portal_error.h"
#include "utility_qt/network_retry.h"

// A NetworkRetry for this module's own QML components. Applications don't see it.
class QmlNetworkRetry : public NetworkRetry {
    Q_OBJECT
    Q_PROPERTY(bool isWaiting READ isWaiting NOTIFY waitingChanged)

public:
    static constexpr char module[] = "Kartix.Velmora.Runtime.Internal";

    using NetworkRetry::NetworkRetry;

    Q_INVOKABLE void expect() { NetworkRetry::expect(); }
    Q_INVOKABLE bool miss(const QUrl& address) { return NetworkRetry::miss(address); }
    Q_INVOKABLE void settle() { NetworkRetry::settle(); }
    // Whether a portal's request that has failed so is worth repeating.
    Q_INVOKABLE static bool passesByItself(QmlServiceError* error) {
        return error && VorlRuntimeQt::Portal_error::passes_by_itself(error->rtValue());
    }
};
