#pragma once

#include "runtime_qt/geocode/locator.h"

namespace VorlRuntimeQt {

// This locator asks a geocode service.
class ServiceLocator : public Locator {
    Q_OBJECT

public:
    explicit ServiceLocator(QObject* parent = nullptr) : ServiceLocator({}, nullptr, parent) {}
    explicit ServiceLocator(const QString& url, QObject* parent = nullptr)
        : ServiceLocator(url, nullptr, parent) {}
    ServiceLocator(const QString& url, UserCredentials* credentials, QObject* parent = nullptr);

    QString url() const;
    // Never null. Those that were given stay the caller's, who may delete them.
    UserCredentials* credentials() const override;

    // Fetches the description, once for each user, and waits ten seconds at most. After a failure,
    // of which only the `geocodeError` with a message tells, it is empty.
    LocatorServiceInfo locatorServiceInfo() const override;

private:
    QStringList user_() const;

    mutable std::optional<LocatorServiceInfo> info_;
    mutable QStringList user_of_info_;
};

} // namespace VorlRuntimeQt
