#pragma once

#include "utility_qt/network_retry.h"
#include "utility_qt/network_utility.h"

// The NetworkRetry of the component Portal. Applications don't see it.
class PortalRetry : public NetworkRetry {
    Q_OBJECT

public:
    static constexpr char module[] = "Kartix.Velmora.Internal";

    using NetworkRetry::NetworkRetry;

    Q_INVOKABLE bool miss(const QUrl& address) { return NetworkRetry::miss(address); }
    Q_INVOKABLE void settle() { NetworkRetry::settle(); }
    // Whether a request that has failed with this HTTP status, or 0, is worth repeating.
    Q_INVOKABLE static bool passesByItself(int status) {
        return NetworkUtility::passesByItself(status);
    }
};
