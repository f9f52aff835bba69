#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// A PortalUserInfo describes one user of a portal.
class PortalUserInfo : public PortalRestValue {
public:
    PortalAccess access() const {
        return item(PortalConstants::KEY_ACCESS).toAccess(PortalAccessPublic);
    }
    void setAccess(PortalAccess value) { item(PortalConstants::KEY_ACCESS).fromAccess(value); }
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
    QString email() const { return item(PortalConstants::KEY_EMAIL).toString(); }
    void setEmail(const QString& value) { item(PortalConstants::KEY_EMAIL).fromString(value); }
    QString fullName() const { return item(PortalConstants::KEY_FULL_NAME).toString(); }
    void setFullName(const QString& value) {
        item(PortalConstants::KEY_FULL_NAME).fromString(value);
    }
    QDateTime modified() const { return item(PortalConstants::KEY_MODIFIED).toDateTime(); }
    void setModified(const QDateTime& value) {
        item(PortalConstants::KEY_MODIFIED).fromDateTime(value);
    }
    QString orgId() const { return item(PortalConstants::KEY_ORG_ID).toString(); }
    void setOrgId(const QString& value) { item(PortalConstants::KEY_ORG_ID).fromString(value); }
    QString preferredView() const { return item(PortalConstants::KEY_PREFERRED_VIEW).toString(); }
    void setPreferredView(const QString& value) {
        item(PortalConstants::KEY_PREFERRED_VIEW).fromString(value);
    }
    QString region() const { return item(PortalConstants::KEY_REGION).toString(); }
    void setRegion(const QString& value) { item(PortalConstants::KEY_REGION).fromString(value); }
    QString role() const { return item(PortalConstants::KEY_ROLE).toString(); }
    void setRole(const QString& value) { item(PortalConstants::KEY_ROLE).fromString(value); }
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
    QString username() const { return item(PortalConstants::KEY_USERNAME).toString(); }
    void setUsername(const QString& value) {
        item(PortalConstants::KEY_USERNAME).fromString(value);
    }

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

// A PortalGroupInfo describes one group of a portal.
class PortalGroupInfo : public PortalRestValue {
public:
    PortalAccess access() const {
        return item(PortalConstants::KEY_ACCESS).toAccess(PortalAccessPublic);
    }
    void setAccess(PortalAccess value) { item(PortalConstants::KEY_ACCESS).fromAccess(value); }
    QDateTime created() const { return item(PortalConstants::KEY_CREATED).toDateTime(); }
    void setCreated(const QDateTime& value) {
        item(PortalConstants::KEY_CREATED).fromDateTime(value);
    }
    QString description() const { return item(PortalConstants::KEY_DESCRIPTION).toString(); }
    void setDescription(const QString& value) {
        item(PortalConstants::KEY_DESCRIPTION).fromString(value);
    }
    QString groupId() const { return item(PortalConstants::KEY_ID).toString(); }
    void setGroupId(const QString& value) { item(PortalConstants::KEY_ID).fromString(value); }
    bool isInvitationOnly() const {
        return item(PortalConstants::KEY_IS_INVITATION_ONLY)
            .toBool(PortalConstants::DEFAULT_IS_INVITATION_ONLY);
    }
    void setIsInvitationOnly(bool value) {
        item(PortalConstants::KEY_IS_INVITATION_ONLY).fromBool(value);
    }
    QDateTime modified() const { return item(PortalConstants::KEY_MODIFIED).toDateTime(); }
    void setModified(const QDateTime& value) {
        item(PortalConstants::KEY_MODIFIED).fromDateTime(value);
    }
    QString owner() const { return item(PortalConstants::KEY_OWNER).toString(); }
    void setOwner(const QString& value) { item(PortalConstants::KEY_OWNER).fromString(value); }
    QString phone() const { return item(PortalConstants::KEY_PHONE).toString(); }
    void setPhone(const QString& value) { item(PortalConstants::KEY_PHONE).fromString(value); }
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
    QVariant userMembership() const {
        return item(PortalConstants::KEY_USER_MEMBERSHIP).toVariant();
    }
    void setUserMembership(const QVariant& value) {
        item(PortalConstants::KEY_USER_MEMBERSHIP).fromVariant(value);
    }

    // Fills in the addresses of the thumbnails, which hold the portal's token.
    void setPortal(Portal* portal) override;
};

} // namespace VorlRuntimeQt
