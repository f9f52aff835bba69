/*
 * Stores the player's keys and emits the signal of each after every write, even if the value is
 * the same.
 */
#include "framework/player/applets_player_settings.h"

#include "service_addresses.h"

void AppletsPlayerSettings::setHome(const QString& home) {
    setValue("home", home);
    emit homeChanged();
}

void AppletsPlayerSettings::setDisplayScale(double scale) {
    setValue("displayScale", scale);
    emit displayScaleChanged();
}

QString AppletsPlayerSettings::portalUrl() const {
    // The text is stored as given and trimmed only on reading. The build's address counts until
    // another is written.
    return groupValue("portal", "url", ServiceAddresses::portal_url).toString().trimmed();
}

void AppletsPlayerSettings::setPortalUrl(const QString& url) {
    setGroupValue("portal", "url", url);
    emit portalUrlChanged();
}

void AppletsPlayerSettings::setPortalUsername(const QString& name) {
    setGroupValue("portal", "username", name);
    emit portalUsernameChanged();
}
