#pragma once

#include <QNetworkConfiguration>
#include <QObject>

QT_WARNING_PUSH
QT_WARNING_DISABLE_DEPRECATED // Qt 5 has no successor to its bearer management

// One of the system's ways onto a network, as it was when this object was made.
class NetworkConfiguration : public QObject {
    Q_OBJECT
    // Whether the system knows it.
    Q_PROPERTY(bool valid READ valid CONSTANT)
    // As the system shows it to people.
    Q_PROPERTY(QString name READ name CONSTANT)
    // The technology, such as `BearerWLAN`.
    Q_PROPERTY(BearerType bearerType READ bearerType CONSTANT)
    // The same in broad terms: `Bearer3G` or `Bearer4G` for the kinds of those.
    Q_PROPERTY(BearerType bearerTypeFamily READ bearerTypeFamily CONSTANT)
    // The technology as a text, such as "WLAN".
    Q_PROPERTY(QString bearerTypeName READ bearerTypeName CONSTANT)
    // One of ConfigurationState: `StateActive` while it is in use, `StateDiscovered` while it could
    // be.
    Q_PROPERTY(int state READ state CONSTANT)

public:
    // The enumerations have QNetworkConfiguration's numbers.

    enum ConfigurationState {
        StateUndefined = 1,
        StateDefined = 2,
        StateDiscovered = 6,
        StateActive = 14
    };
    Q_ENUM(ConfigurationState)
    enum BearerType {
        BearerUnknown,
        BearerEthernet,
        BearerWLAN,
        Bearer2G,
        BearerCDMA2000,
        BearerWCDMA,
        BearerHSPA,
        BearerBluetooth,
        BearerWiMAX,
        BearerEVDO,
        BearerLTE,
        Bearer3G,
        Bearer4G
    };
    Q_ENUM(BearerType)

    explicit NetworkConfiguration(const QNetworkConfiguration& configuration,
                                  QObject* parent = nullptr)
        : QObject(parent), m_configuration(configuration) {}

    bool standsFor(const QNetworkConfiguration& configuration) const {
        return m_configuration == configuration;
    }

    bool valid() const { return m_configuration.isValid(); }
    QString name() const { return m_configuration.name(); }
    BearerType bearerType() const { return BearerType(m_configuration.bearerType()); }
    BearerType bearerTypeFamily() const { return BearerType(m_configuration.bearerTypeFamily()); }
    QString bearerTypeName() const { return m_configuration.bearerTypeName(); }
    int state() const { return m_configuration.state(); }

private:
    QNetworkConfiguration m_configuration;
};

QT_WARNING_POP
