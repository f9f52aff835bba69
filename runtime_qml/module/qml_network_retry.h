#pragma once

#include "utility_qt/network_retry.h"

// A NetworkRetry for this module's own QML components. Applications don't see it.
class QmlNetworkRetry : public NetworkRetry {
    Q_OBJECT
    Q_PROPERTY(bool isWaiting READ isWaiting NOTIFY waitingChanged)

public:
    static constexpr char module[] = "Kartix.Velmora.Runtime.Internal";

    using NetworkRetry::NetworkRetry;

    Q_INVOKABLE void expect() { NetworkRetry::expect(); }
    Q_INVOKABLE bool miss() { return NetworkRetry::miss(); }
    Q_INVOKABLE void settle() { NetworkRetry::settle(); }
};
