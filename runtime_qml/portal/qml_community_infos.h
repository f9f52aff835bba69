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
    QML_PROPERTY(QString, email, setEmail, rt())
    QML_PROPERTY(QString, fullName, setFullName, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    QML_PROPERTY(QString, orgId, setOrgId, rt())
    QML_PROPERTY(QString, preferredView, setPreferredView, rt())
    QML_PROPERTY(QString, region, setRegion, rt())
    QML_PROPERTY(QString, role, setRole, rt())
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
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
    QML_PROPERTY(QString, groupId, setGroupId, rt())
    QML_PROPERTY(bool, isInvitationOnly, setIsInvitationOnly, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    QML_PROPERTY(QString, owner, setOwner, rt())
    QML_PROPERTY(QString, phone, setPhone, rt())
    QML_PROPERTY(QString, snippet, setSnippet, rt())
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    QML_PROPERTY(QString, title, setTitle, rt())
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
