#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/community_infos.h"

// The QML type PortalUserInfo describes one user of a portal.
class QmlPortalUserInfo : public QmlPortalRecord<VorlRuntimeQt::PortalUserInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::PortalAccess access READ access WRITE setAccess NOTIFY accessChanged)
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString culture READ culture WRITE setCulture NOTIFY cultureChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QString email READ email WRITE setEmail NOTIFY emailChanged)
    Q_PROPERTY(QString fullName READ fullName WRITE setFullName NOTIFY fullNameChanged)
    Q_PROPERTY(QDateTime modified READ modified WRITE setModified NOTIFY modifiedChanged)
    Q_PROPERTY(QString orgId READ orgId WRITE setOrgId NOTIFY orgIdChanged)
    Q_PROPERTY(
        QString preferredView READ preferredView WRITE setPreferredView NOTIFY preferredViewChanged)
    Q_PROPERTY(QString region READ region WRITE setRegion NOTIFY regionChanged)
    Q_PROPERTY(QString role READ role WRITE setRole NOTIFY roleChanged)
    Q_PROPERTY(
        QString storageQuota READ storageQuota WRITE setStorageQuota NOTIFY storageQuotaChanged)
    Q_PROPERTY(
        QString storageUsage READ storageUsage WRITE setStorageUsage NOTIFY storageUsageChanged)
    Q_PROPERTY(QStringList tags READ tags WRITE setTags NOTIFY tagsChanged)
    Q_PROPERTY(QString thumbnail READ thumbnail WRITE setThumbnail NOTIFY thumbnailChanged)
    Q_PROPERTY(QUrl thumbnailUrl READ thumbnailUrl WRITE setThumbnailUrl NOTIFY thumbnailUrlChanged)
    Q_PROPERTY(QString username READ username WRITE setUsername NOTIFY usernameChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalAccess access() const {
        return enumCast<QmlEnums::PortalAccess>(rt().access());
    }
    void setAccess(QmlEnums::PortalAccess value) {
        change(rt(), &Runtime::access, &Runtime::setAccess, value,
               &QmlPortalUserInfo::accessChanged);
    }
    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalUserInfo::createdChanged);
    }
    QString culture() const { return rt().culture(); }
    void setCulture(const QString& value) {
        change(rt(), &Runtime::culture, &Runtime::setCulture, value,
               &QmlPortalUserInfo::cultureChanged);
    }
    QString description() const { return rt().description(); }
    void setDescription(const QString& value) {
        change(rt(), &Runtime::description, &Runtime::setDescription, value,
               &QmlPortalUserInfo::descriptionChanged);
    }
    QString email() const { return rt().email(); }
    void setEmail(const QString& value) {
        change(rt(), &Runtime::email, &Runtime::setEmail, value, &QmlPortalUserInfo::emailChanged);
    }
    QString fullName() const { return rt().fullName(); }
    void setFullName(const QString& value) {
        change(rt(), &Runtime::fullName, &Runtime::setFullName, value,
               &QmlPortalUserInfo::fullNameChanged);
    }
    QDateTime modified() const { return rt().modified(); }
    void setModified(const QDateTime& value) {
        change(rt(), &Runtime::modified, &Runtime::setModified, value,
               &QmlPortalUserInfo::modifiedChanged);
    }
    QString orgId() const { return rt().orgId(); }
    void setOrgId(const QString& value) {
        change(rt(), &Runtime::orgId, &Runtime::setOrgId, value, &QmlPortalUserInfo::orgIdChanged);
    }
    QString preferredView() const { return rt().preferredView(); }
    void setPreferredView(const QString& value) {
        change(rt(), &Runtime::preferredView, &Runtime::setPreferredView, value,
               &QmlPortalUserInfo::preferredViewChanged);
    }
    QString region() const { return rt().region(); }
    void setRegion(const QString& value) {
        change(rt(), &Runtime::region, &Runtime::setRegion, value,
               &QmlPortalUserInfo::regionChanged);
    }
    QString role() const { return rt().role(); }
    void setRole(const QString& value) {
        change(rt(), &Runtime::role, &Runtime::setRole, value, &QmlPortalUserInfo::roleChanged);
    }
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
    QStringList tags() const { return rt().tags(); }
    void setTags(const QStringList& value) {
        change(rt(), &Runtime::tags, &Runtime::setTags, value, &QmlPortalUserInfo::tagsChanged);
    }
    QString thumbnail() const { return rt().thumbnail(); }
    void setThumbnail(const QString& value) {
        change(rt(), &Runtime::thumbnail, &Runtime::setThumbnail, value,
               &QmlPortalUserInfo::thumbnailChanged);
    }
    QUrl thumbnailUrl() const { return rt().thumbnailUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        change(rt(), &Runtime::thumbnailUrl, &Runtime::setThumbnailUrl, value,
               &QmlPortalUserInfo::thumbnailUrlChanged);
    }
    QString username() const { return rt().username(); }
    void setUsername(const QString& value) {
        change(rt(), &Runtime::username, &Runtime::setUsername, value,
               &QmlPortalUserInfo::usernameChanged);
    }
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

signals:
    void accessChanged();
    void createdChanged();
    void cultureChanged();
    void descriptionChanged();
    void emailChanged();
    void fullNameChanged();
    void modifiedChanged();
    void orgIdChanged();
    void preferredViewChanged();
    void regionChanged();
    void roleChanged();
    void storageQuotaChanged();
    void storageUsageChanged();
    void tagsChanged();
    void thumbnailChanged();
    void thumbnailUrlChanged();
    void usernameChanged();
};

// The QML type PortalGroupInfo describes one group of a portal.
class QmlPortalGroupInfo : public QmlPortalRecord<VorlRuntimeQt::PortalGroupInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::PortalAccess access READ access WRITE setAccess NOTIFY accessChanged)
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QString groupId READ groupId WRITE setGroupId NOTIFY groupIdChanged)
    Q_PROPERTY(bool isInvitationOnly READ isInvitationOnly WRITE setIsInvitationOnly NOTIFY
                   isInvitationOnlyChanged)
    Q_PROPERTY(QDateTime modified READ modified WRITE setModified NOTIFY modifiedChanged)
    Q_PROPERTY(QString owner READ owner WRITE setOwner NOTIFY ownerChanged)
    Q_PROPERTY(QString phone READ phone WRITE setPhone NOTIFY phoneChanged)
    Q_PROPERTY(QString snippet READ snippet WRITE setSnippet NOTIFY snippetChanged)
    Q_PROPERTY(QStringList tags READ tags WRITE setTags NOTIFY tagsChanged)
    Q_PROPERTY(QString thumbnail READ thumbnail WRITE setThumbnail NOTIFY thumbnailChanged)
    Q_PROPERTY(QUrl thumbnailUrl READ thumbnailUrl WRITE setThumbnailUrl NOTIFY thumbnailUrlChanged)
    Q_PROPERTY(QString title READ title WRITE setTitle NOTIFY titleChanged)
    Q_PROPERTY(QVariant userMembership READ userMembership WRITE setUserMembership NOTIFY
                   userMembershipChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalAccess access() const {
        return enumCast<QmlEnums::PortalAccess>(rt().access());
    }
    void setAccess(QmlEnums::PortalAccess value) {
        change(rt(), &Runtime::access, &Runtime::setAccess, value,
               &QmlPortalGroupInfo::accessChanged);
    }
    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalGroupInfo::createdChanged);
    }
    QString description() const { return rt().description(); }
    void setDescription(const QString& value) {
        change(rt(), &Runtime::description, &Runtime::setDescription, value,
               &QmlPortalGroupInfo::descriptionChanged);
    }
    QString groupId() const { return rt().groupId(); }
    void setGroupId(const QString& value) {
        change(rt(), &Runtime::groupId, &Runtime::setGroupId, value,
               &QmlPortalGroupInfo::groupIdChanged);
    }
    bool isInvitationOnly() const { return rt().isInvitationOnly(); }
    void setIsInvitationOnly(bool value) {
        change(rt(), &Runtime::isInvitationOnly, &Runtime::setIsInvitationOnly, value,
               &QmlPortalGroupInfo::isInvitationOnlyChanged);
    }
    QDateTime modified() const { return rt().modified(); }
    void setModified(const QDateTime& value) {
        change(rt(), &Runtime::modified, &Runtime::setModified, value,
               &QmlPortalGroupInfo::modifiedChanged);
    }
    QString owner() const { return rt().owner(); }
    void setOwner(const QString& value) {
        change(rt(), &Runtime::owner, &Runtime::setOwner, value, &QmlPortalGroupInfo::ownerChanged);
    }
    QString phone() const { return rt().phone(); }
    void setPhone(const QString& value) {
        change(rt(), &Runtime::phone, &Runtime::setPhone, value, &QmlPortalGroupInfo::phoneChanged);
    }
    QString snippet() const { return rt().snippet(); }
    void setSnippet(const QString& value) {
        change(rt(), &Runtime::snippet, &Runtime::setSnippet, value,
               &QmlPortalGroupInfo::snippetChanged);
    }
    QStringList tags() const { return rt().tags(); }
    void setTags(const QStringList& value) {
        change(rt(), &Runtime::tags, &Runtime::setTags, value, &QmlPortalGroupInfo::tagsChanged);
    }
    QString thumbnail() const { return rt().thumbnail(); }
    void setThumbnail(const QString& value) {
        change(rt(), &Runtime::thumbnail, &Runtime::setThumbnail, value,
               &QmlPortalGroupInfo::thumbnailChanged);
    }
    QUrl thumbnailUrl() const { return rt().thumbnailUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        change(rt(), &Runtime::thumbnailUrl, &Runtime::setThumbnailUrl, value,
               &QmlPortalGroupInfo::thumbnailUrlChanged);
    }
    QString title() const { return rt().title(); }
    void setTitle(const QString& value) {
        change(rt(), &Runtime::title, &Runtime::setTitle, value, &QmlPortalGroupInfo::titleChanged);
    }
    QVariant userMembership() const { return rt().userMembership(); }
    void setUserMembership(const QVariant& value) {
        change(rt(), &Runtime::userMembership, &Runtime::setUserMembership, value,
               &QmlPortalGroupInfo::userMembershipChanged);
    }
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }

signals:
    void accessChanged();
    void createdChanged();
    void descriptionChanged();
    void groupIdChanged();
    void isInvitationOnlyChanged();
    void modifiedChanged();
    void ownerChanged();
    void phoneChanged();
    void snippetChanged();
    void tagsChanged();
    void thumbnailChanged();
    void thumbnailUrlChanged();
    void titleChanged();
    void userMembershipChanged();
};
