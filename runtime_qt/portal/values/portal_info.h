/*
 * Gives typed access to the JSON object with which a portal describes itself, from its limits and
 * quotas to its group queries. The accessors have no fields behind them: each pair that
 * PORTAL_MEMBER makes opens a short-lived view on one key of the object in the base class, and
 * reads or writes there. So fromJson or fromVariantMap replaces the whole record in one step, and
 * the getters see the change at once. The nested user record is different: user() returns an
 * independent copy, and changes to that copy do not reach this record unless they are written back
 * through item().
 */
#pragma once

#include "runtime_qt/portal/values/community_infos.h"

namespace VorlRuntimeQt {

// A PortalInfo is a portal's description of itself.
class PortalInfo : public PortalRestValue {
public:
    // The last argument is what the getter returns when the key is missing or null; what else
    // falls back depends on the kind. Access does so for a text it does not know, which then reads
    // as public. Int and Double take only numbers, and Int only those that fit: a
    // maxTokenExpirationMinutes of 3000000000 is above 2147483647 and gives the default. LongLong
    // falls back only for null, so a storageQuota of "abc" reads as 0. Texts without a fallback
    // read as empty, but a missing created or modified reads as the epoch, not as an invalid time.
    PORTAL_MEMBER(Access, access, setAccess, KEY_ACCESS, PortalAccessPublic)
    PORTAL_MEMBER(Bool, allSSL, setAllSSL, KEY_ALL_SSL, PortalConstants::DEFAULT_ALL_SSL)
    PORTAL_MEMBER(Double, availableCredits, setAvailableCredits, KEY_AVAILABLE_CREDITS,
                  PortalConstants::DEFAULT_AVAILABLE_CREDITS)
    PORTAL_MEMBER(String, basemapGalleryGroupQuery, setBasemapGalleryGroupQuery,
                  KEY_BASEMAP_GALLERY_GROUP_QUERY)
    PORTAL_MEMBER(Bool, canSearchPublic, setCanSearchPublic, KEY_CAN_SEARCH_PUBLIC,
                  PortalConstants::DEFAULT_CAN_SEARCH_PUBLIC)
    PORTAL_MEMBER(Bool, canSharePublic, setCanSharePublic, KEY_CAN_SHARE_PUBLIC,
                  PortalConstants::DEFAULT_CAN_SHARE_PUBLIC)
    PORTAL_MEMBER(String, colorSetsGroupQuery, setColorSetsGroupQuery, KEY_COLOR_SETS_GROUP_QUERY)
    PORTAL_MEMBER(Bool, commentsEnabled, setCommentsEnabled, KEY_COMMENTS_ENABLED,
                  PortalConstants::DEFAULT_COMMENTS_ENABLED)
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(String, culture, setCulture, KEY_CULTURE)
    PORTAL_MEMBER(String, customBaseUrl, setCustomBaseUrl, KEY_CUSTOM_BASE_URL)
    PORTAL_MEMBER(Variant, defaultBasemap, setDefaultBasemap, KEY_DEFAULT_BASEMAP)
    PORTAL_MEMBER(Envelope, defaultExtent, setDefaultExtent, KEY_DEFAULT_EXTENT)
    PORTAL_MEMBER(String, description, setDescription, KEY_DESCRIPTION)
    PORTAL_MEMBER(String, featuredItemsGroupQuery, setFeaturedItemsGroupQuery,
                  KEY_FEATURED_ITEMS_GROUP_QUERY)
    PORTAL_MEMBER(Variant, helperServices, setHelperServices, KEY_HELPER_SERVICES)
    PORTAL_MEMBER(String, homePageFeaturedContent, setHomePageFeaturedContent,
                  KEY_HOME_PAGE_FEATURED_CONTENT)
    PORTAL_MEMBER(Int, homePageFeaturedContentCount, setHomePageFeaturedContentCount,
                  KEY_HOME_PAGE_FEATURED_CONTENT_COUNT,
                  PortalConstants::DEFAULT_HOME_PAGE_FEATURED_CONTENT_COUNT)
    PORTAL_MEMBER(Id, organizationId, setOrganizationId, KEY_ID)
    PORTAL_MEMBER(Bool, isPortal, setIsPortal, KEY_IS_PORTAL, PortalConstants::DEFAULT_IS_PORTAL)
    PORTAL_MEMBER(String, ipCntryCode, setIpCntryCode, KEY_IP_CNTRY_CODE)
    PORTAL_MEMBER(String, layerTemplatesGroupQuery, setLayerTemplatesGroupQuery,
                  KEY_LAYER_TEMPLATES_GROUP_QUERY)
    PORTAL_MEMBER(Int, maxTokenExpirationMinutes, setMaxTokenExpirationMinutes,
                  KEY_MAX_TOKEN_EXPIRATION_MINUTES,
                  PortalConstants::DEFAULT_MAX_TOKEN_EXPIRATION_MINUTES)
    PORTAL_MEMBER(DateTime, modified, setModified, KEY_MODIFIED)
    PORTAL_MEMBER(String, name, setName, KEY_NAME)
    PORTAL_MEMBER(String, portalHostname, setPortalHostname, KEY_PORTAL_HOSTNAME)
    PORTAL_MEMBER(Mode, portalMode, setPortalMode, KEY_PORTAL_MODE)
    PORTAL_MEMBER(String, portalName, setPortalName, KEY_PORTAL_NAME)
    PORTAL_MEMBER(String, portalThumbnail, setPortalThumbnail, KEY_PORTAL_THUMBNAIL)
    PORTAL_MEMBER(Url, portalThumbnailUrl, setPortalThumbnailUrl, KEY_PORTAL_THUMBNAIL_URL)
    PORTAL_MEMBER(String, region, setRegion, KEY_REGION)
    PORTAL_MEMBER(Variant, rotatorPanels, setRotatorPanels, KEY_ROTATOR_PANELS)
    PORTAL_MEMBER(Bool, showHomePageDescription, setShowHomePageDescription,
                  KEY_SHOW_HOME_PAGE_DESCRIPTION,
                  PortalConstants::DEFAULT_SHOW_HOME_PAGE_DESCRIPTION)
    PORTAL_MEMBER(LongLong, storageQuota, setStorageQuota, KEY_STORAGE_QUOTA,
                  PortalConstants::DEFAULT_STORAGE_QUOTA)
    PORTAL_MEMBER(LongLong, storageUsage, setStorageUsage, KEY_STORAGE_USAGE,
                  PortalConstants::DEFAULT_STORAGE_USAGE)
    PORTAL_MEMBER(Bool, supportsHostedServices, setSupportsHostedServices,
                  KEY_SUPPORTS_HOSTED_SERVICES, PortalConstants::DEFAULT_SUPPORTS_HOSTED_SERVICES)
    PORTAL_MEMBER(Bool, supportsOAuth, setSupportsOAuth, KEY_SUPPORTS_OAUTH,
                  PortalConstants::DEFAULT_SUPPORTS_OAUTH)
    PORTAL_MEMBER(String, symbolSetsGroupQuery, setSymbolSetsGroupQuery,
                  KEY_SYMBOL_SETS_GROUP_QUERY)
    PORTAL_MEMBER(String, templatesGroupQuery, setTemplatesGroupQuery, KEY_TEMPLATES_GROUP_QUERY)
    PORTAL_MEMBER(String, thumbnail, setThumbnail, KEY_THUMBNAIL)
    PORTAL_MEMBER(Url, thumbnailUrl, setThumbnailUrl, KEY_THUMBNAIL_URL)
    PORTAL_MEMBER(String, urlKey, setUrlKey, KEY_URL_KEY)
    PortalUserInfo user() const { return item(PortalConstants::KEY_USER).to<PortalUserInfo>(); }

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

} // namespace VorlRuntimeQt
