#pragma once

#include "runtime_qml/portal/qml_community_infos.h"
#include "runtime_qt/portal/values/portal_info.h"

// The QML type PortalInfo is a portal's description of itself.
class QmlPortalInfo : public QmlPortalRecord<VorlRuntimeQt::PortalInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    QML_PROPERTY(bool, allSSL, setAllSSL, rt())
    QML_PROPERTY(double, availableCredits, setAvailableCredits, rt())
    QML_PROPERTY(QString, basemapGalleryGroupQuery, setBasemapGalleryGroupQuery, rt())
    QML_PROPERTY(bool, canSearchPublic, setCanSearchPublic, rt())
    QML_PROPERTY(bool, canSharePublic, setCanSharePublic, rt())
    QML_PROPERTY(QString, colorSetsGroupQuery, setColorSetsGroupQuery, rt())
    QML_PROPERTY(bool, commentsEnabled, setCommentsEnabled, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, culture, setCulture, rt())
    QML_PROPERTY(QString, customBaseUrl, setCustomBaseUrl, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    QML_PROPERTY(QString, featuredItemsGroupQuery, setFeaturedItemsGroupQuery, rt())
    QML_PROPERTY(QString, homePageFeaturedContent, setHomePageFeaturedContent, rt())
    QML_PROPERTY(int, homePageFeaturedContentCount, setHomePageFeaturedContentCount, rt())
    QML_PROPERTY(QString, organizationId, setOrganizationId, rt())
    QML_PROPERTY(bool, isPortal, setIsPortal, rt())
    QML_PROPERTY(QString, ipCntryCode, setIpCntryCode, rt())
    QML_PROPERTY(QString, layerTemplatesGroupQuery, setLayerTemplatesGroupQuery, rt())
    QML_PROPERTY(int, maxTokenExpirationMinutes, setMaxTokenExpirationMinutes, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    QML_PROPERTY(QString, name, setName, rt())
    QML_PROPERTY(QString, portalHostname, setPortalHostname, rt())
    QML_PROPERTY(QmlEnums::PortalMode, portalMode, setPortalMode, rt())
    QML_PROPERTY(QString, portalName, setPortalName, rt())
    QML_PROPERTY(QString, portalThumbnail, setPortalThumbnail, rt())
    QML_PROPERTY(QUrl, portalThumbnailUrl, setPortalThumbnailUrl, rt())
    QML_PROPERTY(QString, region, setRegion, rt())
    QML_PROPERTY(bool, showHomePageDescription, setShowHomePageDescription, rt())
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    QML_PROPERTY(bool, supportsOAuth, setSupportsOAuth, rt())
    QML_PROPERTY(QString, symbolSetsGroupQuery, setSymbolSetsGroupQuery, rt())
    QML_PROPERTY(QString, templatesGroupQuery, setTemplatesGroupQuery, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    QML_PROPERTY(QString, urlKey, setUrlKey, rt())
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
    void defaultExtentChanged();
    void userChanged();
};
