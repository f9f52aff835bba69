#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/community_infos.h"

// The QML type PortalUserInfo describes one user of a portal.
class QmlPortalUserInfo : public QmlPortalRecord<VorlRuntimeQt::PortalUserInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, culture, setCulture, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    // Empty if the portal doesn't tell it.
    QML_PROPERTY(QString, email, setEmail, rt())
    // To show instead of `username`.
    QML_PROPERTY(QString, fullName, setFullName, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    // The `organizationId` of the user's organisation.
    QML_PROPERTY(QString, orgId, setOrgId, rt())
    // How the user likes to see the portal's maps, in the portal's words.
    QML_PROPERTY(QString, preferredView, setPreferredView, rt())
    QML_PROPERTY(QString, region, setRegion, rt())
    // What the user may do in the organisation, in the portal's words.
    QML_PROPERTY(QString, role, setRole, rt())
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    // The name to sign in with, of which the portal has no second.
    QML_PROPERTY(QString, username, setUsername, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

    QString storageQuota() const { return QString::number(rt().storageQuota()); }
    void setStorageQuota(const QString& value) {
        change(rt(), &Runtime::storageQuota, &Runtime::setStorageQuota, value.toLongLong(),
               &QmlPortalUserInfo::storageQuotaChanged);
    }
    QString storageUsage() const { return QString::number(rt().storageUsage()); }
    void setStorageUsage(const QString& value) {
        change(rt(), &Runtime::storageUsage, &Runtime::setStorageUsage, value.toLongLong(),
               &QmlPortalUserInfo::storageUsageChanged);
    }
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

signals:
    void storageQuotaChanged();
    void storageUsageChanged();
};

// The QML type PortalGroupInfo describes one group of a portal.
class QmlPortalGroupInfo : public QmlPortalRecord<VorlRuntimeQt::PortalGroupInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    // For `downloadGroupInfo`, and for sharing an item with the group.
    QML_PROPERTY(QString, groupId, setGroupId, rt())
    // Whether one cannot ask to join.
    QML_PROPERTY(bool, isInvitationOnly, setIsInvitationOnly, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    // The `username` of the one who has made it.
    QML_PROPERTY(QString, owner, setOwner, rt())
    // How to reach the group.
    QML_PROPERTY(QString, phone, setPhone, rt())
    QML_PROPERTY(QString, snippet, setSnippet, rt())
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    // The group's name.
    QML_PROPERTY(QString, title, setTitle, rt())
    // What the signed-in user is in this group, as an object in the portal's form.
    QML_PROPERTY(QVariant, userMembership, setUserMembership, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }
};
