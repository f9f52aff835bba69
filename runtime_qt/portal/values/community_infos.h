#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// A PortalUserInfo describes one user of a portal.
class PortalUserInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(Access, access, setAccess, KEY_ACCESS, PortalAccessPublic)
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(String, culture, setCulture, KEY_CULTURE)
    PORTAL_MEMBER(String, description, setDescription, KEY_DESCRIPTION)
    PORTAL_MEMBER(String, email, setEmail, KEY_EMAIL)
    PORTAL_MEMBER(String, fullName, setFullName, KEY_FULL_NAME)
    PORTAL_MEMBER(DateTime, modified, setModified, KEY_MODIFIED)
    PORTAL_MEMBER(String, orgId, setOrgId, KEY_ORG_ID)
    PORTAL_MEMBER(String, preferredView, setPreferredView, KEY_PREFERRED_VIEW)
    PORTAL_MEMBER(String, region, setRegion, KEY_REGION)
    PORTAL_MEMBER(String, role, setRole, KEY_ROLE)
    PORTAL_MEMBER(LongLong, storageQuota, setStorageQuota, KEY_STORAGE_QUOTA,
                  PortalConstants::DEFAULT_STORAGE_QUOTA)
    PORTAL_MEMBER(LongLong, storageUsage, setStorageUsage, KEY_STORAGE_USAGE,
                  PortalConstants::DEFAULT_STORAGE_USAGE)
    PORTAL_MEMBER(StringList, tags, setTags, KEY_TAGS)
    PORTAL_MEMBER(String, thumbnail, setThumbnail, KEY_THUMBNAIL)
    PORTAL_MEMBER(Url, thumbnailUrl, setThumbnailUrl, KEY_THUMBNAIL_URL)
    PORTAL_MEMBER(String, username, setUsername, KEY_USERNAME)

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

// A PortalGroupInfo describes one group of a portal.
class PortalGroupInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(Access, access, setAccess, KEY_ACCESS, PortalAccessPublic)
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(String, description, setDescription, KEY_DESCRIPTION)
    PORTAL_MEMBER(Id, groupId, setGroupId, KEY_ID)
    PORTAL_MEMBER(Bool, isInvitationOnly, setIsInvitationOnly, KEY_IS_INVITATION_ONLY,
                  PortalConstants::DEFAULT_IS_INVITATION_ONLY)
    PORTAL_MEMBER(DateTime, modified, setModified, KEY_MODIFIED)
    PORTAL_MEMBER(String, owner, setOwner, KEY_OWNER)
    PORTAL_MEMBER(String, phone, setPhone, KEY_PHONE)
    PORTAL_MEMBER(String, snippet, setSnippet, KEY_SNIPPET)
    PORTAL_MEMBER(StringList, tags, setTags, KEY_TAGS)
    PORTAL_MEMBER(String, thumbnail, setThumbnail, KEY_THUMBNAIL)
    PORTAL_MEMBER(Url, thumbnailUrl, setThumbnailUrl, KEY_THUMBNAIL_URL)
    PORTAL_MEMBER(String, title, setTitle, KEY_TITLE)
    PORTAL_MEMBER(Variant, userMembership, setUserMembership, KEY_USER_MEMBERSHIP)

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

} // namespace VorlRuntimeQt
