#pragma once

#include "runtime_qml/portal/qml_community_infos.h"
#include "runtime_qt/portal/values/portal_info.h"

// The QML type PortalInfo is a portal's description of itself.
class QmlPortalInfo : public QmlPortalRecord<VorlRuntimeQt::PortalInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::PortalAccess access READ access WRITE setAccess NOTIFY accessChanged)
    Q_PROPERTY(bool allSSL READ allSSL WRITE setAllSSL NOTIFY allSSLChanged)
    Q_PROPERTY(double availableCredits READ availableCredits WRITE setAvailableCredits NOTIFY
                   availableCreditsChanged)
    Q_PROPERTY(QString basemapGalleryGroupQuery READ basemapGalleryGroupQuery WRITE
                   setBasemapGalleryGroupQuery NOTIFY basemapGalleryGroupQueryChanged)
    Q_PROPERTY(bool canSearchPublic READ canSearchPublic WRITE setCanSearchPublic NOTIFY
                   canSearchPublicChanged)
    Q_PROPERTY(bool canSharePublic READ canSharePublic WRITE setCanSharePublic NOTIFY
                   canSharePublicChanged)
    Q_PROPERTY(QString colorSetsGroupQuery READ colorSetsGroupQuery WRITE setColorSetsGroupQuery
                   NOTIFY colorSetsGroupQueryChanged)
    Q_PROPERTY(bool commentsEnabled READ commentsEnabled WRITE setCommentsEnabled NOTIFY
                   commentsEnabledChanged)
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString culture READ culture WRITE setCulture NOTIFY cultureChanged)
    Q_PROPERTY(
        QString customBaseUrl READ customBaseUrl WRITE setCustomBaseUrl NOTIFY customBaseUrlChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QString featuredItemsGroupQuery READ featuredItemsGroupQuery WRITE
                   setFeaturedItemsGroupQuery NOTIFY featuredItemsGroupQueryChanged)
    Q_PROPERTY(QString homePageFeaturedContent READ homePageFeaturedContent WRITE
                   setHomePageFeaturedContent NOTIFY homePageFeaturedContentChanged)
    Q_PROPERTY(int homePageFeaturedContentCount READ homePageFeaturedContentCount WRITE
                   setHomePageFeaturedContentCount NOTIFY homePageFeaturedContentCountChanged)
    Q_PROPERTY(QString organizationId READ organizationId WRITE setOrganizationId NOTIFY
                   organizationIdChanged)
    Q_PROPERTY(bool isPortal READ isPortal WRITE setIsPortal NOTIFY isPortalChanged)
    Q_PROPERTY(QString ipCntryCode READ ipCntryCode WRITE setIpCntryCode NOTIFY ipCntryCodeChanged)
    Q_PROPERTY(QString layerTemplatesGroupQuery READ layerTemplatesGroupQuery WRITE
                   setLayerTemplatesGroupQuery NOTIFY layerTemplatesGroupQueryChanged)
    Q_PROPERTY(int maxTokenExpirationMinutes READ maxTokenExpirationMinutes WRITE
                   setMaxTokenExpirationMinutes NOTIFY maxTokenExpirationMinutesChanged)
    Q_PROPERTY(QDateTime modified READ modified WRITE setModified NOTIFY modifiedChanged)
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(QString portalHostname READ portalHostname WRITE setPortalHostname NOTIFY
                   portalHostnameChanged)
    Q_PROPERTY(QmlEnums::PortalMode portalMode READ portalMode WRITE setPortalMode NOTIFY
                   portalModeChanged)
    Q_PROPERTY(QString portalName READ portalName WRITE setPortalName NOTIFY portalNameChanged)
    Q_PROPERTY(QString portalThumbnail READ portalThumbnail WRITE setPortalThumbnail NOTIFY
                   portalThumbnailChanged)
    Q_PROPERTY(QUrl portalThumbnailUrl READ portalThumbnailUrl WRITE setPortalThumbnailUrl NOTIFY
                   portalThumbnailUrlChanged)
    Q_PROPERTY(QString region READ region WRITE setRegion NOTIFY regionChanged)
    Q_PROPERTY(bool showHomePageDescription READ showHomePageDescription WRITE
                   setShowHomePageDescription NOTIFY showHomePageDescriptionChanged)
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    Q_PROPERTY(
        bool supportsOAuth READ supportsOAuth WRITE setSupportsOAuth NOTIFY supportsOAuthChanged)
    Q_PROPERTY(QString symbolSetsGroupQuery READ symbolSetsGroupQuery WRITE setSymbolSetsGroupQuery
                   NOTIFY symbolSetsGroupQueryChanged)
    Q_PROPERTY(QString templatesGroupQuery READ templatesGroupQuery WRITE setTemplatesGroupQuery
                   NOTIFY templatesGroupQueryChanged)
    Q_PROPERTY(QString thumbnail READ thumbnail WRITE setThumbnail NOTIFY thumbnailChanged)
    Q_PROPERTY(QUrl thumbnailUrl READ thumbnailUrl WRITE setThumbnailUrl NOTIFY thumbnailUrlChanged)
    Q_PROPERTY(QString urlKey READ urlKey WRITE setUrlKey NOTIFY urlKeyChanged)
    Q_PROPERTY(QmlPortalUserInfo* user READ user NOTIFY userChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalAccess access() const {
        return enumCast<QmlEnums::PortalAccess>(rt().access());
    }
    void setAccess(QmlEnums::PortalAccess value) {
        change(rt(), &Runtime::access, &Runtime::setAccess, value, &QmlPortalInfo::accessChanged);
    }
    bool allSSL() const { return rt().allSSL(); }
    void setAllSSL(bool value) {
        change(rt(), &Runtime::allSSL, &Runtime::setAllSSL, value, &QmlPortalInfo::allSSLChanged);
    }
    double availableCredits() const { return rt().availableCredits(); }
    void setAvailableCredits(double value) {
        change(rt(), &Runtime::availableCredits, &Runtime::setAvailableCredits, value,
               &QmlPortalInfo::availableCreditsChanged);
    }
    QString basemapGalleryGroupQuery() const { return rt().basemapGalleryGroupQuery(); }
    void setBasemapGalleryGroupQuery(const QString& value) {
        change(rt(), &Runtime::basemapGalleryGroupQuery, &Runtime::setBasemapGalleryGroupQuery,
               value, &QmlPortalInfo::basemapGalleryGroupQueryChanged);
    }
    bool canSearchPublic() const { return rt().canSearchPublic(); }
    void setCanSearchPublic(bool value) {
        change(rt(), &Runtime::canSearchPublic, &Runtime::setCanSearchPublic, value,
               &QmlPortalInfo::canSearchPublicChanged);
    }
    bool canSharePublic() const { return rt().canSharePublic(); }
    void setCanSharePublic(bool value) {
        change(rt(), &Runtime::canSharePublic, &Runtime::setCanSharePublic, value,
               &QmlPortalInfo::canSharePublicChanged);
    }
    QString colorSetsGroupQuery() const { return rt().colorSetsGroupQuery(); }
    void setColorSetsGroupQuery(const QString& value) {
        change(rt(), &Runtime::colorSetsGroupQuery, &Runtime::setColorSetsGroupQuery, value,
               &QmlPortalInfo::colorSetsGroupQueryChanged);
    }
    bool commentsEnabled() const { return rt().commentsEnabled(); }
    void setCommentsEnabled(bool value) {
        change(rt(), &Runtime::commentsEnabled, &Runtime::setCommentsEnabled, value,
               &QmlPortalInfo::commentsEnabledChanged);
    }
    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalInfo::createdChanged);
    }
    QString culture() const { return rt().culture(); }
    void setCulture(const QString& value) {
        change(rt(), &Runtime::culture, &Runtime::setCulture, value,
               &QmlPortalInfo::cultureChanged);
    }
    QString customBaseUrl() const { return rt().customBaseUrl(); }
    void setCustomBaseUrl(const QString& value) {
        change(rt(), &Runtime::customBaseUrl, &Runtime::setCustomBaseUrl, value,
               &QmlPortalInfo::customBaseUrlChanged);
    }
    QString description() const { return rt().description(); }
    void setDescription(const QString& value) {
        change(rt(), &Runtime::description, &Runtime::setDescription, value,
               &QmlPortalInfo::descriptionChanged);
    }
    QString featuredItemsGroupQuery() const { return rt().featuredItemsGroupQuery(); }
    void setFeaturedItemsGroupQuery(const QString& value) {
        change(rt(), &Runtime::featuredItemsGroupQuery, &Runtime::setFeaturedItemsGroupQuery, value,
               &QmlPortalInfo::featuredItemsGroupQueryChanged);
    }
    QString homePageFeaturedContent() const { return rt().homePageFeaturedContent(); }
    void setHomePageFeaturedContent(const QString& value) {
        change(rt(), &Runtime::homePageFeaturedContent, &Runtime::setHomePageFeaturedContent, value,
               &QmlPortalInfo::homePageFeaturedContentChanged);
    }
    int homePageFeaturedContentCount() const { return rt().homePageFeaturedContentCount(); }
    void setHomePageFeaturedContentCount(int value) {
        change(rt(), &Runtime::homePageFeaturedContentCount,
               &Runtime::setHomePageFeaturedContentCount, value,
               &QmlPortalInfo::homePageFeaturedContentCountChanged);
    }
    QString organizationId() const { return rt().organizationId(); }
    void setOrganizationId(const QString& value) {
        change(rt(), &Runtime::organizationId, &Runtime::setOrganizationId, value,
               &QmlPortalInfo::organizationIdChanged);
    }
    bool isPortal() const { return rt().isPortal(); }
    void setIsPortal(bool value) {
        change(rt(), &Runtime::isPortal, &Runtime::setIsPortal, value,
               &QmlPortalInfo::isPortalChanged);
    }
    QString ipCntryCode() const { return rt().ipCntryCode(); }
    void setIpCntryCode(const QString& value) {
        change(rt(), &Runtime::ipCntryCode, &Runtime::setIpCntryCode, value,
               &QmlPortalInfo::ipCntryCodeChanged);
    }
    QString layerTemplatesGroupQuery() const { return rt().layerTemplatesGroupQuery(); }
    void setLayerTemplatesGroupQuery(const QString& value) {
        change(rt(), &Runtime::layerTemplatesGroupQuery, &Runtime::setLayerTemplatesGroupQuery,
               value, &QmlPortalInfo::layerTemplatesGroupQueryChanged);
    }
    int maxTokenExpirationMinutes() const { return rt().maxTokenExpirationMinutes(); }
    void setMaxTokenExpirationMinutes(int value) {
        change(rt(), &Runtime::maxTokenExpirationMinutes, &Runtime::setMaxTokenExpirationMinutes,
               value, &QmlPortalInfo::maxTokenExpirationMinutesChanged);
    }
    QDateTime modified() const { return rt().modified(); }
    void setModified(const QDateTime& value) {
        change(rt(), &Runtime::modified, &Runtime::setModified, value,
               &QmlPortalInfo::modifiedChanged);
    }
    QString name() const { return rt().name(); }
    void setName(const QString& value) {
        change(rt(), &Runtime::name, &Runtime::setName, value, &QmlPortalInfo::nameChanged);
    }
    QString portalHostname() const { return rt().portalHostname(); }
    void setPortalHostname(const QString& value) {
        change(rt(), &Runtime::portalHostname, &Runtime::setPortalHostname, value,
               &QmlPortalInfo::portalHostnameChanged);
    }
    QmlEnums::PortalMode portalMode() const {
        return enumCast<QmlEnums::PortalMode>(rt().portalMode());
    }
    void setPortalMode(QmlEnums::PortalMode value) {
        change(rt(), &Runtime::portalMode, &Runtime::setPortalMode, value,
               &QmlPortalInfo::portalModeChanged);
    }
    QString portalName() const { return rt().portalName(); }
    void setPortalName(const QString& value) {
        change(rt(), &Runtime::portalName, &Runtime::setPortalName, value,
               &QmlPortalInfo::portalNameChanged);
    }
    QString portalThumbnail() const { return rt().portalThumbnail(); }
    void setPortalThumbnail(const QString& value) {
        change(rt(), &Runtime::portalThumbnail, &Runtime::setPortalThumbnail, value,
               &QmlPortalInfo::portalThumbnailChanged);
    }
    QUrl portalThumbnailUrl() const { return rt().portalThumbnailUrl(); }
    void setPortalThumbnailUrl(const QUrl& value) {
        change(rt(), &Runtime::portalThumbnailUrl, &Runtime::setPortalThumbnailUrl, value,
               &QmlPortalInfo::portalThumbnailUrlChanged);
    }
    QString region() const { return rt().region(); }
    void setRegion(const QString& value) {
        change(rt(), &Runtime::region, &Runtime::setRegion, value, &QmlPortalInfo::regionChanged);
    }
    bool showHomePageDescription() const { return rt().showHomePageDescription(); }
    void setShowHomePageDescription(bool value) {
        change(rt(), &Runtime::showHomePageDescription, &Runtime::setShowHomePageDescription, value,
               &QmlPortalInfo::showHomePageDescriptionChanged);
    }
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
    bool supportsOAuth() const { return rt().supportsOAuth(); }
    void setSupportsOAuth(bool value) {
        change(rt(), &Runtime::supportsOAuth, &Runtime::setSupportsOAuth, value,
               &QmlPortalInfo::supportsOAuthChanged);
    }
    QString symbolSetsGroupQuery() const { return rt().symbolSetsGroupQuery(); }
    void setSymbolSetsGroupQuery(const QString& value) {
        change(rt(), &Runtime::symbolSetsGroupQuery, &Runtime::setSymbolSetsGroupQuery, value,
               &QmlPortalInfo::symbolSetsGroupQueryChanged);
    }
    QString templatesGroupQuery() const { return rt().templatesGroupQuery(); }
    void setTemplatesGroupQuery(const QString& value) {
        change(rt(), &Runtime::templatesGroupQuery, &Runtime::setTemplatesGroupQuery, value,
               &QmlPortalInfo::templatesGroupQueryChanged);
    }
    QString thumbnail() const { return rt().thumbnail(); }
    void setThumbnail(const QString& value) {
        change(rt(), &Runtime::thumbnail, &Runtime::setThumbnail, value,
               &QmlPortalInfo::thumbnailChanged);
    }
    QUrl thumbnailUrl() const { return rt().thumbnailUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        change(rt(), &Runtime::thumbnailUrl, &Runtime::setThumbnailUrl, value,
               &QmlPortalInfo::thumbnailUrlChanged);
    }
    QString urlKey() const { return rt().urlKey(); }
    void setUrlKey(const QString& value) {
        change(rt(), &Runtime::urlKey, &Runtime::setUrlKey, value, &QmlPortalInfo::urlKeyChanged);
    }
    QmlPortalUserInfo* user() const { return newScriptObject<QmlPortalUserInfo>(rt().user()); }
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

signals:
    void accessChanged();
    void allSSLChanged();
    void availableCreditsChanged();
    void basemapGalleryGroupQueryChanged();
    void canSearchPublicChanged();
    void canSharePublicChanged();
    void colorSetsGroupQueryChanged();
    void commentsEnabledChanged();
    void createdChanged();
    void cultureChanged();
    void customBaseUrlChanged();
    void descriptionChanged();
    void featuredItemsGroupQueryChanged();
    void homePageFeaturedContentChanged();
    void homePageFeaturedContentCountChanged();
    void organizationIdChanged();
    void isPortalChanged();
    void ipCntryCodeChanged();
    void layerTemplatesGroupQueryChanged();
    void maxTokenExpirationMinutesChanged();
    void modifiedChanged();
    void nameChanged();
    void portalHostnameChanged();
    void portalModeChanged();
    void portalNameChanged();
    void portalThumbnailChanged();
    void portalThumbnailUrlChanged();
    void regionChanged();
    void showHomePageDescriptionChanged();
    void storageQuotaChanged();
    void storageUsageChanged();
    void supportsOAuthChanged();
    void symbolSetsGroupQueryChanged();
    void templatesGroupQueryChanged();
    void thumbnailChanged();
    void thumbnailUrlChanged();
    void urlKeyChanged();
    void defaultExtentChanged();
    void userChanged();
};
