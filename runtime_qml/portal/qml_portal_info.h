#pragma once

#include "runtime_qml/portal/qml_community_infos.h"
#include "runtime_qt/portal/values/portal_info.h"

// The QML type PortalInfo is a portal's description of itself, or of one organisation on it.
//
// These are queries for PortalSearchGroups. Each finds the group whose items serve one purpose:
// - `basemapGalleryGroupQuery`: basemaps to choose from.
// - `colorSetsGroupQuery` and `symbolSetsGroupQuery`: colours and symbols.
// - `featuredItemsGroupQuery`: what the portal recommends.
// - `layerTemplatesGroupQuery` and `templatesGroupQuery`: templates for layers and for apps.
class QmlPortalInfo : public QmlPortalRecord<VorlRuntimeQt::PortalInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    // Whether the portal only speaks https.
    QML_PROPERTY(bool, allSSL, setAllSSL, rt())
    // What the organisation has left to pay for services with.
    QML_PROPERTY(double, availableCredits, setAvailableCredits, rt())
    QML_PROPERTY(QString, basemapGalleryGroupQuery, setBasemapGalleryGroupQuery, rt())
    // Whether members find what is public outside of their organisation. True if the portal doesn't
    // say.
    QML_PROPERTY(bool, canSearchPublic, setCanSearchPublic, rt())
    // Whether members may show their items to everybody. True if the portal doesn't say.
    QML_PROPERTY(bool, canSharePublic, setCanSharePublic, rt())
    QML_PROPERTY(QString, colorSetsGroupQuery, setColorSetsGroupQuery, rt())
    // Whether users may comment on items.
    QML_PROPERTY(bool, commentsEnabled, setCommentsEnabled, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, culture, setCulture, rt())
    // What follows the `urlKey` and a dot in the organisation's own address.
    QML_PROPERTY(QString, customBaseUrl, setCustomBaseUrl, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    QML_PROPERTY(QString, featuredItemsGroupQuery, setFeaturedItemsGroupQuery, rt())
    // What the portal's home page shows, in the portal's form.
    QML_PROPERTY(QString, homePageFeaturedContent, setHomePageFeaturedContent, rt())
    // How many items the home page shows.
    QML_PROPERTY(int, homePageFeaturedContentCount, setHomePageFeaturedContentCount, rt())
    // The id that `downloadInfo` takes.
    QML_PROPERTY(QString, organizationId, setOrganizationId, rt())
    // Whether it is an organisation's own installation.
    QML_PROPERTY(bool, isPortal, setIsPortal, rt())
    // The country that the request seems to come from.
    QML_PROPERTY(QString, ipCntryCode, setIpCntryCode, rt())
    QML_PROPERTY(QString, layerTemplatesGroupQuery, setLayerTemplatesGroupQuery, rt())
    // How long a sign-in can last. -1 if the portal doesn't say.
    QML_PROPERTY(int, maxTokenExpirationMinutes, setMaxTokenExpirationMinutes, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    // The organisation's name, while `portalName` is that of the whole portal.
    QML_PROPERTY(QString, name, setName, rt())
    // The host of the portal itself, without an organisation.
    QML_PROPERTY(QString, portalHostname, setPortalHostname, rt())
    // Whether the portal is one organisation's or that of many.
    QML_PROPERTY(QmlEnums::PortalMode, portalMode, setPortalMode, rt())
    // The name of the whole portal, which many organisations may share.
    QML_PROPERTY(QString, portalName, setPortalName, rt())
    // The picture of the portal itself, as `thumbnail` is the organisation's.
    QML_PROPERTY(QString, portalThumbnail, setPortalThumbnail, rt())
    // The address of `portalThumbnail` for an Image. It holds the portal's token, and so is not for
    // logs.
    QML_PROPERTY(QUrl, portalThumbnailUrl, setPortalThumbnailUrl, rt())
    QML_PROPERTY(QString, region, setRegion, rt())
    // Whether the home page shows the `description`.
    QML_PROPERTY(bool, showHomePageDescription, setShowHomePageDescription, rt())
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    // Whether one can sign in with an OAuthClientInfo. True if the portal doesn't say.
    QML_PROPERTY(bool, supportsOAuth, setSupportsOAuth, rt())
    QML_PROPERTY(QString, symbolSetsGroupQuery, setSymbolSetsGroupQuery, rt())
    QML_PROPERTY(QString, templatesGroupQuery, setTemplatesGroupQuery, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    // The first part of the organisation's own address, which `customBaseUrl` completes.
    QML_PROPERTY(QString, urlKey, setUrlKey, rt())
    // The signed-in user. Empty without an account.
    Q_PROPERTY(QmlPortalUserInfo* user READ user NOTIFY userChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QString storageQuota() const { return QString::number(rt().storageQuota()); }
    void setStorageQuota(const QString& value) {
        change(rt(), &Runtime::storageQuota, &Runtime::setStorageQuota, value.toLongLong(),
               &QmlPortalInfo::storageQuotaChanged);
    }
    QString storageUsage() const { return QString::number(rt().storageUsage()); }
    void setStorageUsage(const QString& value) {
        change(rt(), &Runtime::storageUsage, &Runtime::setStorageUsage, value.toLongLong(),
               &QmlPortalInfo::storageUsageChanged);
    }
    QmlPortalUserInfo* user() const { return newScriptObject<QmlPortalUserInfo>(rt().user()); }
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

signals:
    void storageQuotaChanged();
    void storageUsageChanged();
    // Never sent: there is no such property. `json` has a "defaultExtent".
    void defaultExtentChanged();
    void userChanged();
};
