#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

// A PortalItemInfo describes one item, as a portal tells of it or as it is to be added or updated.
class PortalItemInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(Access, access, setAccess, KEY_ACCESS, PortalAccessPublic)
    PORTAL_MEMBER(String, accessInformation, setAccessInformation, KEY_ACCESS_INFORMATION)
    PORTAL_MEMBER(Int, avgRating, setAvgRating, KEY_AVG_RATING, PortalConstants::DEFAULT_AVG_RATING)
    PORTAL_MEMBER(Bool, clearEmptyFields, setClearEmptyFields, KEY_CLEAR_EMPTY_FIELDS,
                  PortalConstants::DEFAULT_CLEAR_EMPTY_FIELDS)
    PORTAL_MEMBER(Bool, commentsEnabled, setCommentsEnabled, KEY_COMMENTS_ENABLED,
                  PortalConstants::DEFAULT_COMMENTS_ENABLED)
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(String, culture, setCulture, KEY_CULTURE)
    PORTAL_MEMBER(String, description, setDescription, KEY_DESCRIPTION)
    PORTAL_MEMBER(Envelope, extent, setExtent, KEY_EXTENT)
    PORTAL_MEMBER(String, file, setFile, KEY_FILE)
    PORTAL_MEMBER(Id, itemId, setItemId, KEY_ID)
    PORTAL_MEMBER(ItemType, itemType, setItemType, KEY_TYPE)
    PORTAL_MEMBER(String, licenseInfo, setLicenseInfo, KEY_LICENSE_INFO)
    PORTAL_MEMBER(DateTime, modified, setModified, KEY_MODIFIED)
    PORTAL_MEMBER(String, name, setName, KEY_NAME)
    // The `name`, which anybody may have chosen, as that of a file on this device.
    QString fileName() const { return FileUtility::visibleFileName(name()); }
    PORTAL_MEMBER(Int, numComments, setNumComments, KEY_NUM_COMMENTS,
                  PortalConstants::DEFAULT_NUM_COMMENTS)
    PORTAL_MEMBER(Int, numRatings, setNumRatings, KEY_NUM_RATINGS,
                  PortalConstants::DEFAULT_NUM_RATINGS)
    PORTAL_MEMBER(Int, numViews, setNumViews, KEY_NUM_VIEWS, PortalConstants::DEFAULT_NUM_VIEWS)
    PORTAL_MEMBER(String, owner, setOwner, KEY_OWNER)
    PORTAL_MEMBER(String, ownerFolder, setOwnerFolder, KEY_OWNER_FOLDER)
    PORTAL_MEMBER(LongLong, size, setSize, KEY_SIZE, PortalConstants::DEFAULT_SIZE)
    PORTAL_MEMBER(String, snippet, setSnippet, KEY_SNIPPET)
    PORTAL_MEMBER(StringList, tags, setTags, KEY_TAGS)
    PORTAL_MEMBER(String, thumbnail, setThumbnail, KEY_THUMBNAIL)
    PORTAL_MEMBER(Url, thumbnailUrl, setThumbnailUrl, KEY_THUMBNAIL_URL)
    PORTAL_MEMBER(String, title, setTitle, KEY_TITLE)
    PORTAL_MEMBER(StringList, typeKeywords, setTypeKeywords, KEY_TYPE_KEYWORDS)
    PORTAL_MEMBER(String, url, setUrl, KEY_URL)

    // Falls back on that of the extent.
    SpatialReference spatialReference() const;
    void setSpatialReference(const SpatialReference& value);

    // A content is uploaded under the name that `file` or `thumbnail` gives, and only with one.
    PORTAL_CONTENT(fileContent, setFileContent, KEY_FILE)
    QString fileContentText() const { return item(PortalConstants::KEY_FILE).contentText(); }
    void setFileContentText(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentText(value);
    }
    PORTAL_CONTENT(thumbnailContent, setThumbnailContent, KEY_THUMBNAIL)

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

// A PortalFolderInfo describes one folder of a user's content.
class PortalFolderInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(Id, folderId, setFolderId, KEY_ID)
    PORTAL_MEMBER(String, title, setTitle, KEY_TITLE)
    PORTAL_MEMBER(String, username, setUsername, KEY_USERNAME)
};

// A PortalResourceInfo describes one of a portal's own files.
class PortalResourceInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(DateTime, created, setCreated, KEY_CREATED)
    PORTAL_MEMBER(String, key, setKey, KEY_KEY)
    PORTAL_MEMBER(LongLong, size, setSize, KEY_SIZE, 0)
};

// A PortalServiceInfo describes one service that publishing has made.
class PortalServiceInfo : public PortalRestValue {
public:
    PORTAL_MEMBER(Url, encodedServiceUrl, setEncodedServiceUrl, KEY_ENCODED_SERVICE_URL)
    PORTAL_MEMBER(String, jobId, setJobId, KEY_JOB_ID)
    PORTAL_MEMBER(Id, serviceItemId, setServiceItemId, KEY_SERVICE_ITEM_ID)
    PORTAL_MEMBER(String, serviceType, setServiceType, KEY_TYPE)
    PORTAL_MEMBER(Url, serviceUrl, setServiceUrl, KEY_SERVICEURL)
    PORTAL_MEMBER(LongLong, size, setSize, KEY_SIZE, PortalConstants::DEFAULT_SIZE)
};

} // namespace VorlRuntimeQt
