#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// A PortalItemInfo describes one item, as a portal tells of it or as it is to be added or updated.
class PortalItemInfo : public PortalRestValue {
public:
    PortalAccess access() const {
        return item(PortalConstants::KEY_ACCESS).toAccess(PortalAccessPublic);
    }
    void setAccess(PortalAccess value) { item(PortalConstants::KEY_ACCESS).fromAccess(value); }
    QString accessInformation() const {
        return item(PortalConstants::KEY_ACCESS_INFORMATION).toString();
    }
    void setAccessInformation(const QString& value) {
        item(PortalConstants::KEY_ACCESS_INFORMATION).fromString(value);
    }
    int avgRating() const {
        return item(PortalConstants::KEY_AVG_RATING).toInt(PortalConstants::DEFAULT_AVG_RATING);
    }
    void setAvgRating(int value) { item(PortalConstants::KEY_AVG_RATING).fromInt(value); }
    bool clearEmptyFields() const {
        return item(PortalConstants::KEY_CLEAR_EMPTY_FIELDS)
            .toBool(PortalConstants::DEFAULT_CLEAR_EMPTY_FIELDS);
    }
    void setClearEmptyFields(bool value) {
        item(PortalConstants::KEY_CLEAR_EMPTY_FIELDS).fromBool(value);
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
    QString description() const { return item(PortalConstants::KEY_DESCRIPTION).toString(); }
    void setDescription(const QString& value) {
        item(PortalConstants::KEY_DESCRIPTION).fromString(value);
    }
    Envelope extent() const { return item(PortalConstants::KEY_EXTENT).toEnvelope(); }
    void setExtent(const Envelope& value) { item(PortalConstants::KEY_EXTENT).fromEnvelope(value); }
    QString file() const { return item(PortalConstants::KEY_FILE).toString(); }
    void setFile(const QString& value) { item(PortalConstants::KEY_FILE).fromString(value); }
    QString itemId() const { return item(PortalConstants::KEY_ID).toString(); }
    void setItemId(const QString& value) { item(PortalConstants::KEY_ID).fromString(value); }
    PortalItemType itemType() const { return item(PortalConstants::KEY_TYPE).toItemType(); }
    void setItemType(PortalItemType value) { item(PortalConstants::KEY_TYPE).fromItemType(value); }
    QString licenseInfo() const { return item(PortalConstants::KEY_LICENSE_INFO).toString(); }
    void setLicenseInfo(const QString& value) {
        item(PortalConstants::KEY_LICENSE_INFO).fromString(value);
    }
    QDateTime modified() const { return item(PortalConstants::KEY_MODIFIED).toDateTime(); }
    void setModified(const QDateTime& value) {
        item(PortalConstants::KEY_MODIFIED).fromDateTime(value);
    }
    QString name() const { return item(PortalConstants::KEY_NAME).toString(); }
    void setName(const QString& value) { item(PortalConstants::KEY_NAME).fromString(value); }
    int numComments() const {
        return item(PortalConstants::KEY_NUM_COMMENTS).toInt(PortalConstants::DEFAULT_NUM_COMMENTS);
    }
    void setNumComments(int value) { item(PortalConstants::KEY_NUM_COMMENTS).fromInt(value); }
    int numRatings() const {
        return item(PortalConstants::KEY_NUM_RATINGS).toInt(PortalConstants::DEFAULT_NUM_RATINGS);
    }
    void setNumRatings(int value) { item(PortalConstants::KEY_NUM_RATINGS).fromInt(value); }
    int numViews() const {
        return item(PortalConstants::KEY_NUM_VIEWS).toInt(PortalConstants::DEFAULT_NUM_VIEWS);
    }
    void setNumViews(int value) { item(PortalConstants::KEY_NUM_VIEWS).fromInt(value); }
    QString owner() const { return item(PortalConstants::KEY_OWNER).toString(); }
    void setOwner(const QString& value) { item(PortalConstants::KEY_OWNER).fromString(value); }
    QString ownerFolder() const { return item(PortalConstants::KEY_OWNER_FOLDER).toString(); }
    void setOwnerFolder(const QString& value) {
        item(PortalConstants::KEY_OWNER_FOLDER).fromString(value);
    }
    qint64 size() const {
        return item(PortalConstants::KEY_SIZE).toLongLong(PortalConstants::DEFAULT_SIZE);
    }
    void setSize(qint64 value) { item(PortalConstants::KEY_SIZE).fromLongLong(value); }
    QString snippet() const { return item(PortalConstants::KEY_SNIPPET).toString(); }
    void setSnippet(const QString& value) { item(PortalConstants::KEY_SNIPPET).fromString(value); }
    QStringList tags() const { return item(PortalConstants::KEY_TAGS).toStringList(); }
    void setTags(const QStringList& value) {
        item(PortalConstants::KEY_TAGS).fromStringList(value);
    }
    QString thumbnail() const { return item(PortalConstants::KEY_THUMBNAIL).toString(); }
    void setThumbnail(const QString& value) {
        item(PortalConstants::KEY_THUMBNAIL).fromString(value);
    }
    QUrl thumbnailUrl() const { return item(PortalConstants::KEY_THUMBNAIL_URL).toUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        item(PortalConstants::KEY_THUMBNAIL_URL).fromUrl(value);
    }
    QString title() const { return item(PortalConstants::KEY_TITLE).toString(); }
    void setTitle(const QString& value) { item(PortalConstants::KEY_TITLE).fromString(value); }
    QStringList typeKeywords() const {
        return item(PortalConstants::KEY_TYPE_KEYWORDS).toStringList();
    }
    void setTypeKeywords(const QStringList& value) {
        item(PortalConstants::KEY_TYPE_KEYWORDS).fromStringList(value);
    }
    QString url() const { return item(PortalConstants::KEY_URL).toString(); }
    void setUrl(const QString& value) { item(PortalConstants::KEY_URL).fromString(value); }

    // Falls back on that of the extent.
    SpatialReference spatialReference() const;
    void setSpatialReference(const SpatialReference& value);

    // A content is uploaded under the name that `file` or `thumbnail` gives, and only with one.
    QByteArray fileContentBytes() const { return item(PortalConstants::KEY_FILE).contentBytes(); }
    void setFileContentBytes(const QByteArray& value) {
        item(PortalConstants::KEY_FILE).setContentBytes(value);
    }
    QIODevice* fileContentDevice() const { return item(PortalConstants::KEY_FILE).contentDevice(); }
    void setFileContentDevice(QIODevice* value) {
        item(PortalConstants::KEY_FILE).setContentDevice(value);
    }
    QString fileContentPath() const { return item(PortalConstants::KEY_FILE).contentPath(); }
    void setFileContentPath(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentPath(value);
    }
    QString fileContentText() const { return item(PortalConstants::KEY_FILE).contentText(); }
    void setFileContentText(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentText(value);
    }
    QByteArray thumbnailContentBytes() const {
        return item(PortalConstants::KEY_THUMBNAIL).contentBytes();
    }
    void setThumbnailContentBytes(const QByteArray& value) {
        item(PortalConstants::KEY_THUMBNAIL).setContentBytes(value);
    }
    QIODevice* thumbnailContentDevice() const {
        return item(PortalConstants::KEY_THUMBNAIL).contentDevice();
    }
    void setThumbnailContentDevice(QIODevice* value) {
        item(PortalConstants::KEY_THUMBNAIL).setContentDevice(value);
    }
    QString thumbnailContentPath() const {
        return item(PortalConstants::KEY_THUMBNAIL).contentPath();
    }
    void setThumbnailContentPath(const QString& value) {
        item(PortalConstants::KEY_THUMBNAIL).setContentPath(value);
    }

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

// A PortalFolderInfo describes one folder of a user's content.
class PortalFolderInfo : public PortalRestValue {
public:
    QDateTime created() const { return item(PortalConstants::KEY_CREATED).toDateTime(); }
    void setCreated(const QDateTime& value) {
        item(PortalConstants::KEY_CREATED).fromDateTime(value);
    }
    QString folderId() const { return item(PortalConstants::KEY_ID).toString(); }
    void setFolderId(const QString& value) { item(PortalConstants::KEY_ID).fromString(value); }
    QString title() const { return item(PortalConstants::KEY_TITLE).toString(); }
    void setTitle(const QString& value) { item(PortalConstants::KEY_TITLE).fromString(value); }
    QString username() const { return item(PortalConstants::KEY_USERNAME).toString(); }
    void setUsername(const QString& value) {
        item(PortalConstants::KEY_USERNAME).fromString(value);
    }
};

// A PortalResourceInfo describes one of a portal's own files.
class PortalResourceInfo : public PortalRestValue {
public:
    QDateTime created() const { return item(PortalConstants::KEY_CREATED).toDateTime(); }
    void setCreated(const QDateTime& value) {
        item(PortalConstants::KEY_CREATED).fromDateTime(value);
    }
    QString key() const { return item(PortalConstants::KEY_KEY).toString(); }
    void setKey(const QString& value) { item(PortalConstants::KEY_KEY).fromString(value); }
    qint64 size() const { return item(PortalConstants::KEY_SIZE).toLongLong(0); }
    void setSize(qint64 value) { item(PortalConstants::KEY_SIZE).fromLongLong(value); }
};

// A PortalServiceInfo describes one service that publishing has made.
class PortalServiceInfo : public PortalRestValue {
public:
    QUrl encodedServiceUrl() const {
        return item(PortalConstants::KEY_ENCODED_SERVICE_URL).toUrl();
    }
    void setEncodedServiceUrl(const QUrl& value) {
        item(PortalConstants::KEY_ENCODED_SERVICE_URL).fromUrl(value);
    }
    QString jobId() const { return item(PortalConstants::KEY_JOB_ID).toString(); }
    void setJobId(const QString& value) { item(PortalConstants::KEY_JOB_ID).fromString(value); }
    QString serviceItemId() const { return item(PortalConstants::KEY_SERVICE_ITEM_ID).toString(); }
    void setServiceItemId(const QString& value) {
        item(PortalConstants::KEY_SERVICE_ITEM_ID).fromString(value);
    }
    QString serviceType() const { return item(PortalConstants::KEY_TYPE).toString(); }
    void setServiceType(const QString& value) { item(PortalConstants::KEY_TYPE).fromString(value); }
    QUrl serviceUrl() const { return item(PortalConstants::KEY_SERVICEURL).toUrl(); }
    void setServiceUrl(const QUrl& value) { item(PortalConstants::KEY_SERVICEURL).fromUrl(value); }
    qint64 size() const {
        return item(PortalConstants::KEY_SIZE).toLongLong(PortalConstants::DEFAULT_SIZE);
    }
    void setSize(qint64 value) { item(PortalConstants::KEY_SIZE).fromLongLong(value); }
};

} // namespace VorlRuntimeQt
