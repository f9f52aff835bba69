#pragma once

#include "runtime_qt/portal/values/community_infos.h"

namespace VorlRuntimeQt {

// A PortalInfo is a portal's description of itself.
class PortalInfo : public PortalRestValue {
public:
    PortalAccess access() const {
        return item(PortalConstants::KEY_ACCESS).toAccess(PortalAccessPublic);
    }
    void setAccess(PortalAccess value) { item(PortalConstants::KEY_ACCESS).fromAccess(value); }
    bool allSSL() const {
        return item(PortalConstants::KEY_ALL_SSL).toBool(PortalConstants::DEFAULT_ALL_SSL);
    }
    void setAllSSL(bool value) { item(PortalConstants::KEY_ALL_SSL).fromBool(value); }
    double availableCredits() const {
        return item(PortalConstants::KEY_AVAILABLE_CREDITS)
            .toDouble(PortalConstants::DEFAULT_AVAILABLE_CREDITS);
    }
    void setAvailableCredits(double value) {
        item(PortalConstants::KEY_AVAILABLE_CREDITS).fromDouble(value);
    }
    QString basemapGalleryGroupQuery() const {
        return item(PortalConstants::KEY_BASEMAP_GALLERY_GROUP_QUERY).toString();
    }
    void setBasemapGalleryGroupQuery(const QString& value) {
        item(PortalConstants::KEY_BASEMAP_GALLERY_GROUP_QUERY).fromString(value);
    }
    bool canSearchPublic() const {
        return item(PortalConstants::KEY_CAN_SEARCH_PUBLIC)
            .toBool(PortalConstants::DEFAULT_CAN_SEARCH_PUBLIC);
    }
    void setCanSearchPublic(bool value) {
        item(PortalConstants::KEY_CAN_SEARCH_PUBLIC).fromBool(value);
    }
    bool canSharePublic() const {
        return item(PortalConstants::KEY_CAN_SHARE_PUBLIC)
            .toBool(PortalConstants::DEFAULT_CAN_SHARE_PUBLIC);
    }
    void setCanSharePublic(bool value) {
        item(PortalConstants::KEY_CAN_SHARE_PUBLIC).fromBool(value);
    }
    QString colorSetsGroupQuery() const {
        return item(PortalConstants::KEY_COLOR_SETS_GROUP_QUERY).toString();
    }
    void setColorSetsGroupQuery(const QString& value) {
        item(PortalConstants::KEY_COLOR_SETS_GROUP_QUERY).fromString(value);
    }
    bool commentsEnabled() const {
        return item(PortalConstants::KEY_COMMENTS_ENABLED)
            .toBool(PortalConstants::DEFAULT_COMMENTS_ENABLED);
    }
    void setCommentsEnabled(bool value) {
        item(PortalConstants::KEY_COMMENTS_ENABLED).fromBool(value);
    }
    QDateTime created() const { return item(PortalConstants::KEY_CREATED).toDateTime(); }
    void setCreated(const QDateTime& value) {
        item(PortalConstants::KEY_CREATED).fromDateTime(value);
    }
    QString culture() const { return item(PortalConstants::KEY_CULTURE).toString(); }
    void setCulture(const QString& value) { item(PortalConstants::KEY_CULTURE).fromString(value); }
    QString customBaseUrl() const { return item(PortalConstants::KEY_CUSTOM_BASE_URL).toString(); }
    void setCustomBaseUrl(const QString& value) {
        item(PortalConstants::KEY_CUSTOM_BASE_URL).fromString(value);
    }
    QVariant defaultBasemap() const {
        return item(PortalConstants::KEY_DEFAULT_BASEMAP).toVariant();
    }
    void setDefaultBasemap(const QVariant& value) {
        item(PortalConstants::KEY_DEFAULT_BASEMAP).fromVariant(value);
    }
    Envelope defaultExtent() const {
        return item(PortalConstants::KEY_DEFAULT_EXTENT).toEnvelope();
    }
    void setDefaultExtent(const Envelope& value) {
        item(PortalConstants::KEY_DEFAULT_EXTENT).fromEnvelope(value);
    }
    QString description() const { return item(PortalConstants::KEY_DESCRIPTION).toString(); }
    void setDescription(const QString& value) {
        item(PortalConstants::KEY_DESCRIPTION).fromString(value);
    }
    QString featuredItemsGroupQuery() const {
        return item(PortalConstants::KEY_FEATURED_ITEMS_GROUP_QUERY).toString();
    }
    void setFeaturedItemsGroupQuery(const QString& value) {
        item(PortalConstants::KEY_FEATURED_ITEMS_GROUP_QUERY).fromString(value);
    }
    QVariant helperServices() const {
        return item(PortalConstants::KEY_HELPER_SERVICES).toVariant();
    }
    void setHelperServices(const QVariant& value) {
        item(PortalConstants::KEY_HELPER_SERVICES).fromVariant(value);
    }
    QString homePageFeaturedContent() const {
        return item(PortalConstants::KEY_HOME_PAGE_FEATURED_CONTENT).toString();
    }
    void setHomePageFeaturedContent(const QString& value) {
        item(PortalConstants::KEY_HOME_PAGE_FEATURED_CONTENT).fromString(value);
    }
    int homePageFeaturedContentCount() const {
        return item(PortalConstants::KEY_HOME_PAGE_FEATURED_CONTENT_COUNT)
            .toInt(PortalConstants::DEFAULT_HOME_PAGE_FEATURED_CONTENT_COUNT);
    }
    void setHomePageFeaturedContentCount(int value) {
        item(PortalConstants::KEY_HOME_PAGE_FEATURED_CONTENT_COUNT).fromInt(value);
    }
    QString organizationId() const { return item(PortalConstants::KEY_ID).toString(); }
    void setOrganizationId(const QString& value) {
        item(PortalConstants::KEY_ID).fromString(value);
    }
    bool isPortal() const {
        return item(PortalConstants::KEY_IS_PORTAL).toBool(PortalConstants::DEFAULT_IS_PORTAL);
    }
    void setIsPortal(bool value) { item(PortalConstants::KEY_IS_PORTAL).fromBool(value); }
    QString ipCntryCode() const { return item(PortalConstants::KEY_IP_CNTRY_CODE).toString(); }
    void setIpCntryCode(const QString& value) {
        item(PortalConstants::KEY_IP_CNTRY_CODE).fromString(value);
    }
    QString layerTemplatesGroupQuery() const {
        return item(PortalConstants::KEY_LAYER_TEMPLATES_GROUP_QUERY).toString();
    }
    void setLayerTemplatesGroupQuery(const QString& value) {
        item(PortalConstants::KEY_LAYER_TEMPLATES_GROUP_QUERY).fromString(value);
    }
    int maxTokenExpirationMinutes() const {
        return item(PortalConstants::KEY_MAX_TOKEN_EXPIRATION_MINUTES)
            .toInt(PortalConstants::DEFAULT_MAX_TOKEN_EXPIRATION_MINUTES);
    }
    void setMaxTokenExpirationMinutes(int value) {
        item(PortalConstants::KEY_MAX_TOKEN_EXPIRATION_MINUTES).fromInt(value);
    }
    QDateTime modified() const { return item(PortalConstants::KEY_MODIFIED).toDateTime(); }
    void setModified(const QDateTime& value) {
        item(PortalConstants::KEY_MODIFIED).fromDateTime(value);
    }
    QString name() const { return item(PortalConstants::KEY_NAME).toString(); }
    void setName(const QString& value) { item(PortalConstants::KEY_NAME).fromString(value); }
    QString portalHostname() const { return item(PortalConstants::KEY_PORTAL_HOSTNAME).toString(); }
    void setPortalHostname(const QString& value) {
        item(PortalConstants::KEY_PORTAL_HOSTNAME).fromString(value);
    }
    PortalMode portalMode() const { return item(PortalConstants::KEY_PORTAL_MODE).toMode(); }
    void setPortalMode(PortalMode value) { item(PortalConstants::KEY_PORTAL_MODE).fromMode(value); }
    QString portalName() const { return item(PortalConstants::KEY_PORTAL_NAME).toString(); }
    void setPortalName(const QString& value) {
        item(PortalConstants::KEY_PORTAL_NAME).fromString(value);
    }
    QString portalThumbnail() const {
        return item(PortalConstants::KEY_PORTAL_THUMBNAIL).toString();
    }
    void setPortalThumbnail(const QString& value) {
        item(PortalConstants::KEY_PORTAL_THUMBNAIL).fromString(value);
    }
    QUrl portalThumbnailUrl() const {
        return item(PortalConstants::KEY_PORTAL_THUMBNAIL_URL).toUrl();
    }
    void setPortalThumbnailUrl(const QUrl& value) {
        item(PortalConstants::KEY_PORTAL_THUMBNAIL_URL).fromUrl(value);
    }
    QString region() const { return item(PortalConstants::KEY_REGION).toString(); }
    void setRegion(const QString& value) { item(PortalConstants::KEY_REGION).fromString(value); }
    QVariant rotatorPanels() const { return item(PortalConstants::KEY_ROTATOR_PANELS).toVariant(); }
    void setRotatorPanels(const QVariant& value) {
        item(PortalConstants::KEY_ROTATOR_PANELS).fromVariant(value);
    }
    bool showHomePageDescription() const {
        return item(PortalConstants::KEY_SHOW_HOME_PAGE_DESCRIPTION)
            .toBool(PortalConstants::DEFAULT_SHOW_HOME_PAGE_DESCRIPTION);
    }
    void setShowHomePageDescription(bool value) {
        item(PortalConstants::KEY_SHOW_HOME_PAGE_DESCRIPTION).fromBool(value);
    }
    qint64 storageQuota() const {
        return item(PortalConstants::KEY_STORAGE_QUOTA)
            .toLongLong(PortalConstants::DEFAULT_STORAGE_QUOTA);
    }
    void setStorageQuota(qint64 value) {
        item(PortalConstants::KEY_STORAGE_QUOTA).fromLongLong(value);
    }
    qint64 storageUsage() const {
        return item(PortalConstants::KEY_STORAGE_USAGE)
            .toLongLong(PortalConstants::DEFAULT_STORAGE_USAGE);
    }
    void setStorageUsage(qint64 value) {
        item(PortalConstants::KEY_STORAGE_USAGE).fromLongLong(value);
    }
    bool supportsHostedServices() const {
        return item(PortalConstants::KEY_SUPPORTS_HOSTED_SERVICES)
            .toBool(PortalConstants::DEFAULT_SUPPORTS_HOSTED_SERVICES);
    }
    void setSupportsHostedServices(bool value) {
        item(PortalConstants::KEY_SUPPORTS_HOSTED_SERVICES).fromBool(value);
    }
    bool supportsOAuth() const {
        return item(PortalConstants::KEY_SUPPORTS_OAUTH)
            .toBool(PortalConstants::DEFAULT_SUPPORTS_OAUTH);
    }
    void setSupportsOAuth(bool value) { item(PortalConstants::KEY_SUPPORTS_OAUTH).fromBool(value); }
    QString symbolSetsGroupQuery() const {
        return item(PortalConstants::KEY_SYMBOL_SETS_GROUP_QUERY).toString();
    }
    void setSymbolSetsGroupQuery(const QString& value) {
        item(PortalConstants::KEY_SYMBOL_SETS_GROUP_QUERY).fromString(value);
    }
    QString templatesGroupQuery() const {
        return item(PortalConstants::KEY_TEMPLATES_GROUP_QUERY).toString();
    }
    void setTemplatesGroupQuery(const QString& value) {
        item(PortalConstants::KEY_TEMPLATES_GROUP_QUERY).fromString(value);
    }
    QString thumbnail() const { return item(PortalConstants::KEY_THUMBNAIL).toString(); }
    void setThumbnail(const QString& value) {
        item(PortalConstants::KEY_THUMBNAIL).fromString(value);
    }
    QUrl thumbnailUrl() const { return item(PortalConstants::KEY_THUMBNAIL_URL).toUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        item(PortalConstants::KEY_THUMBNAIL_URL).fromUrl(value);
    }
    QString urlKey() const { return item(PortalConstants::KEY_URL_KEY).toString(); }
    void setUrlKey(const QString& value) { item(PortalConstants::KEY_URL_KEY).fromString(value); }
    PortalUserInfo user() const { return item(PortalConstants::KEY_USER).to<PortalUserInfo>(); }

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

} // namespace VorlRuntimeQt
