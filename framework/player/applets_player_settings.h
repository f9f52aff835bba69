#pragma once

#include "framework/settings/settings_base.h"

// The player's keys in the application's settings. Every write emits its signal.
//
// They are for apps: the player keeps `home`, `displayScale`, `portalUrl` and `portalUsername`, but
// does nothing by them. Until they are written, `displayScale` is 0, and `home` and
// `portalUsername` are empty.
class VELMORA_EXPORT AppletsPlayerSettings : public SettingsBase {
    Q_OBJECT
    Q_PROPERTY(QString home READ home WRITE setHome NOTIFY homeChanged)
    Q_PROPERTY(
        double displayScale READ displayScale WRITE setDisplayScale NOTIFY displayScaleChanged)
    Q_PROPERTY(QString portalUrl READ portalUrl WRITE setPortalUrl NOTIFY portalUrlChanged)
    Q_PROPERTY(QString portalUsername READ portalUsername WRITE setPortalUsername NOTIFY
                   portalUsernameChanged)

public:
    explicit AppletsPlayerSettings(QObject* parent = nullptr) : SettingsBase(parent) {}

    QString home() const { return value("home").toString(); }
    void setHome(const QString& home);
    double displayScale() const { return value("displayScale").toDouble(); }
    void setDisplayScale(double scale);
    // At first the portal that the build names, if any.
    QString portalUrl() const;
    void setPortalUrl(const QString& url);
    QString portalUsername() const { return groupValue("portal", "username").toString().trimmed(); }
    void setPortalUsername(const QString& name);
    QString dataPath() const { return value("dataPath", "~/Kartix/Ozmira/Data").toString(); }

signals:
    void homeChanged();
    void displayScaleChanged();
    void portalUrlChanged();
    void portalUsernameChanged();
};
