#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/content_infos.h"

// The QML type PortalItemInfo describes one item, as a portal tells of it or as it is to be added
// or updated.
class QmlPortalItemInfo : public QmlPortalRecord<VorlRuntimeQt::PortalItemInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::PortalAccess access READ access WRITE setAccess NOTIFY accessChanged)
    Q_PROPERTY(QString accessInformation READ accessInformation WRITE setAccessInformation NOTIFY
                   accessInformationChanged)
    Q_PROPERTY(int avgRating READ avgRating WRITE setAvgRating NOTIFY avgRatingChanged)
    Q_PROPERTY(bool commentsEnabled READ commentsEnabled WRITE setCommentsEnabled NOTIFY
                   commentsEnabledChanged)
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString culture READ culture WRITE setCulture NOTIFY cultureChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QString file READ file WRITE setFile NOTIFY fileChanged)
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(
        QmlEnums::PortalItemType itemType READ itemType WRITE setItemType NOTIFY itemTypeChanged)
    Q_PROPERTY(QString licenseInfo READ licenseInfo WRITE setLicenseInfo NOTIFY licenseInfoChanged)
    Q_PROPERTY(QDateTime modified READ modified WRITE setModified NOTIFY modifiedChanged)
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(int numComments READ numComments WRITE setNumComments NOTIFY numCommentsChanged)
    Q_PROPERTY(int numRatings READ numRatings WRITE setNumRatings NOTIFY numRatingsChanged)
    Q_PROPERTY(int numViews READ numViews WRITE setNumViews NOTIFY numViewsChanged)
    Q_PROPERTY(QString owner READ owner WRITE setOwner NOTIFY ownerChanged)
    Q_PROPERTY(QString ownerFolder READ ownerFolder WRITE setOwnerFolder NOTIFY ownerFolderChanged)
    Q_PROPERTY(int size READ size WRITE setSize NOTIFY sizeChanged)
    Q_PROPERTY(QString snippet READ snippet WRITE setSnippet NOTIFY snippetChanged)
    Q_PROPERTY(QStringList tags READ tags WRITE setTags NOTIFY tagsChanged)
    Q_PROPERTY(QString thumbnail READ thumbnail WRITE setThumbnail NOTIFY thumbnailChanged)
    Q_PROPERTY(QUrl thumbnailUrl READ thumbnailUrl WRITE setThumbnailUrl NOTIFY thumbnailUrlChanged)
    Q_PROPERTY(QString title READ title WRITE setTitle NOTIFY titleChanged)
    Q_PROPERTY(
        QStringList typeKeywords READ typeKeywords WRITE setTypeKeywords NOTIFY typeKeywordsChanged)
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QString fileContentText READ fileContentText WRITE setFileContentText NOTIFY
                   fileContentTextChanged)
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)
    Q_PROPERTY(QUrl thumbnailContentPath READ thumbnailContentPath WRITE setThumbnailContentPath
                   NOTIFY thumbnailContentPathChanged)
    Q_PROPERTY(QmlEnvelope* extent READ extent WRITE setExtent NOTIFY extentChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference WRITE setSpatialReference
                   NOTIFY spatialReferenceChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalAccess access() const {
        return enumCast<QmlEnums::PortalAccess>(rt().access());
    }
    void setAccess(QmlEnums::PortalAccess value) {
        change(rt(), &Runtime::access, &Runtime::setAccess, value,
               &QmlPortalItemInfo::accessChanged);
    }
    QString accessInformation() const { return rt().accessInformation(); }
    void setAccessInformation(const QString& value) {
        change(rt(), &Runtime::accessInformation, &Runtime::setAccessInformation, value,
               &QmlPortalItemInfo::accessInformationChanged);
    }
    int avgRating() const { return rt().avgRating(); }
    void setAvgRating(int value) {
        change(rt(), &Runtime::avgRating, &Runtime::setAvgRating, value,
               &QmlPortalItemInfo::avgRatingChanged);
    }
    bool commentsEnabled() const { return rt().commentsEnabled(); }
    void setCommentsEnabled(bool value) {
        change(rt(), &Runtime::commentsEnabled, &Runtime::setCommentsEnabled, value,
               &QmlPortalItemInfo::commentsEnabledChanged);
    }
    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalItemInfo::createdChanged);
    }
    QString culture() const { return rt().culture(); }
    void setCulture(const QString& value) {
        change(rt(), &Runtime::culture, &Runtime::setCulture, value,
               &QmlPortalItemInfo::cultureChanged);
    }
    QString description() const { return rt().description(); }
    void setDescription(const QString& value) {
        change(rt(), &Runtime::description, &Runtime::setDescription, value,
               &QmlPortalItemInfo::descriptionChanged);
    }
    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QString file() const { return rt().file(); }
    void setFile(const QString& value) {
        change(rt(), &Runtime::file, &Runtime::setFile, value, &QmlPortalItemInfo::fileChanged);
    }
    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalItemInfo::itemIdChanged);
    }
    QmlEnums::PortalItemType itemType() const {
        return enumCast<QmlEnums::PortalItemType>(rt().itemType());
    }
    void setItemType(QmlEnums::PortalItemType value) {
        change(rt(), &Runtime::itemType, &Runtime::setItemType, value,
               &QmlPortalItemInfo::itemTypeChanged);
    }
    QString licenseInfo() const { return rt().licenseInfo(); }
    void setLicenseInfo(const QString& value) {
        change(rt(), &Runtime::licenseInfo, &Runtime::setLicenseInfo, value,
               &QmlPortalItemInfo::licenseInfoChanged);
    }
    QDateTime modified() const { return rt().modified(); }
    void setModified(const QDateTime& value) {
        change(rt(), &Runtime::modified, &Runtime::setModified, value,
               &QmlPortalItemInfo::modifiedChanged);
    }
    QString name() const { return rt().name(); }
    void setName(const QString& value) {
        change(rt(), &Runtime::name, &Runtime::setName, value, &QmlPortalItemInfo::nameChanged);
    }
    int numComments() const { return rt().numComments(); }
    void setNumComments(int value) {
        change(rt(), &Runtime::numComments, &Runtime::setNumComments, value,
               &QmlPortalItemInfo::numCommentsChanged);
    }
    int numRatings() const { return rt().numRatings(); }
    void setNumRatings(int value) {
        change(rt(), &Runtime::numRatings, &Runtime::setNumRatings, value,
               &QmlPortalItemInfo::numRatingsChanged);
    }
    int numViews() const { return rt().numViews(); }
    void setNumViews(int value) {
        change(rt(), &Runtime::numViews, &Runtime::setNumViews, value,
               &QmlPortalItemInfo::numViewsChanged);
    }
    QString owner() const { return rt().owner(); }
    void setOwner(const QString& value) {
        change(rt(), &Runtime::owner, &Runtime::setOwner, value, &QmlPortalItemInfo::ownerChanged);
    }
    QString ownerFolder() const { return rt().ownerFolder(); }
    void setOwnerFolder(const QString& value) {
        change(rt(), &Runtime::ownerFolder, &Runtime::setOwnerFolder, value,
               &QmlPortalItemInfo::ownerFolderChanged);
    }
    int size() const { return rt().size(); }
    void setSize(int value) {
        change(rt(), &Runtime::size, &Runtime::setSize, value, &QmlPortalItemInfo::sizeChanged);
    }
    QString snippet() const { return rt().snippet(); }
    void setSnippet(const QString& value) {
        change(rt(), &Runtime::snippet, &Runtime::setSnippet, value,
               &QmlPortalItemInfo::snippetChanged);
    }
    QStringList tags() const { return rt().tags(); }
    void setTags(const QStringList& value) {
        change(rt(), &Runtime::tags, &Runtime::setTags, value, &QmlPortalItemInfo::tagsChanged);
    }
    QString thumbnail() const { return rt().thumbnail(); }
    void setThumbnail(const QString& value) {
        change(rt(), &Runtime::thumbnail, &Runtime::setThumbnail, value,
               &QmlPortalItemInfo::thumbnailChanged);
    }
    QUrl thumbnailUrl() const { return rt().thumbnailUrl(); }
    void setThumbnailUrl(const QUrl& value) {
        change(rt(), &Runtime::thumbnailUrl, &Runtime::setThumbnailUrl, value,
               &QmlPortalItemInfo::thumbnailUrlChanged);
    }
    QString title() const { return rt().title(); }
    void setTitle(const QString& value) {
        change(rt(), &Runtime::title, &Runtime::setTitle, value, &QmlPortalItemInfo::titleChanged);
    }
    QStringList typeKeywords() const { return rt().typeKeywords(); }
    void setTypeKeywords(const QStringList& value) {
        change(rt(), &Runtime::typeKeywords, &Runtime::setTypeKeywords, value,
               &QmlPortalItemInfo::typeKeywordsChanged);
    }
    QString url() const { return rt().url(); }
    void setUrl(const QString& value) {
        change(rt(), &Runtime::url, &Runtime::setUrl, value, &QmlPortalItemInfo::urlChanged);
    }
    QString fileContentText() const { return rt().fileContentText(); }
    void setFileContentText(const QString& value) {
        change(rt(), &Runtime::fileContentText, &Runtime::setFileContentText, value,
               &QmlPortalItemInfo::fileContentTextChanged);
    }
    QUrl fileContentPath() const { return QUrl::fromLocalFile(rt().fileContentPath()); }
    void setFileContentPath(const QUrl& url) {
        rt().setFileContentPath(contentPathOf(url));
        emit fileContentPathChanged();
    }
    QUrl thumbnailContentPath() const { return QUrl::fromLocalFile(rt().thumbnailContentPath()); }
    void setThumbnailContentPath(const QUrl& url) {
        rt().setThumbnailContentPath(contentPathOf(url));
        emit thumbnailContentPathChanged();
    }
    QmlEnvelope* extent() const { return newScriptObject<QmlEnvelope>(rt().extent()); }
    void setExtent(QmlEnvelope* extent);
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(rt().spatialReference());
    }
    void setSpatialReference(QmlSpatialReference* reference);
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }

signals:
    void accessChanged();
    void accessInformationChanged();
    void avgRatingChanged();
    void commentsEnabledChanged();
    void createdChanged();
    void cultureChanged();
    void descriptionChanged();
    void fileChanged();
    void itemIdChanged();
    void itemTypeChanged();
    void licenseInfoChanged();
    void modifiedChanged();
    void nameChanged();
    void numCommentsChanged();
    void numRatingsChanged();
    void numViewsChanged();
    void ownerChanged();
    void ownerFolderChanged();
    void sizeChanged();
    void snippetChanged();
    void tagsChanged();
    void thumbnailChanged();
    void thumbnailUrlChanged();
    void titleChanged();
    void typeKeywordsChanged();
    void urlChanged();
    void fileContentTextChanged();
    void fileContentPathChanged();
    void thumbnailContentPathChanged();
    void extentChanged();
    void spatialReferenceChanged();
};

// The QML type PortalFolderInfo describes one folder of a user's content.
class QmlPortalFolderInfo : public QmlPortalRecord<VorlRuntimeQt::PortalFolderInfo> {
    Q_OBJECT
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString folderId READ folderId WRITE setFolderId NOTIFY folderIdChanged)
    Q_PROPERTY(QString title READ title WRITE setTitle NOTIFY titleChanged)
    Q_PROPERTY(QString username READ username WRITE setUsername NOTIFY usernameChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalFolderInfo::createdChanged);
    }
    QString folderId() const { return rt().folderId(); }
    void setFolderId(const QString& value) {
        change(rt(), &Runtime::folderId, &Runtime::setFolderId, value,
               &QmlPortalFolderInfo::folderIdChanged);
    }
    QString title() const { return rt().title(); }
    void setTitle(const QString& value) {
        change(rt(), &Runtime::title, &Runtime::setTitle, value,
               &QmlPortalFolderInfo::titleChanged);
    }
    QString username() const { return rt().username(); }
    void setUsername(const QString& value) {
        change(rt(), &Runtime::username, &Runtime::setUsername, value,
               &QmlPortalFolderInfo::usernameChanged);
    }

signals:
    void createdChanged();
    void folderIdChanged();
    void titleChanged();
    void usernameChanged();
};

// The QML type PortalResourceInfo describes one of a portal's own files.
class QmlPortalResourceInfo : public QmlPortalRecord<VorlRuntimeQt::PortalResourceInfo> {
    Q_OBJECT
    Q_PROPERTY(QDateTime created READ created WRITE setCreated NOTIFY createdChanged)
    Q_PROPERTY(QString key READ key WRITE setKey NOTIFY keyChanged)
    Q_PROPERTY(QString size READ size WRITE setSize NOTIFY sizeChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QDateTime created() const { return rt().created(); }
    void setCreated(const QDateTime& value) {
        change(rt(), &Runtime::created, &Runtime::setCreated, value,
               &QmlPortalResourceInfo::createdChanged);
    }
    QString key() const { return rt().key(); }
    void setKey(const QString& value) {
        change(rt(), &Runtime::key, &Runtime::setKey, value, &QmlPortalResourceInfo::keyChanged);
    }
    QString size() const { return QString::number(rt().size()); }
    void setSize(const QString& value) {
        change(rt(), &Runtime::size, &Runtime::setSize, value.toLongLong(),
               &QmlPortalResourceInfo::sizeChanged);
    }

signals:
    void createdChanged();
    void keyChanged();
    void sizeChanged();
};

// The QML type PortalServiceInfo describes one service that publishing has made.
class QmlPortalServiceInfo : public QmlPortalRecord<VorlRuntimeQt::PortalServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(QUrl encodedServiceUrl READ encodedServiceUrl WRITE setEncodedServiceUrl NOTIFY
                   encodedServiceUrlChanged)
    Q_PROPERTY(QString jobId READ jobId WRITE setJobId NOTIFY jobIdChanged)
    Q_PROPERTY(
        QString serviceItemId READ serviceItemId WRITE setServiceItemId NOTIFY serviceItemIdChanged)
    Q_PROPERTY(QString serviceType READ serviceType WRITE setServiceType NOTIFY serviceTypeChanged)
    Q_PROPERTY(QUrl serviceUrl READ serviceUrl WRITE setServiceUrl NOTIFY serviceUrlChanged)
    Q_PROPERTY(int size READ size WRITE setSize NOTIFY sizeChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QUrl encodedServiceUrl() const { return rt().encodedServiceUrl(); }
    void setEncodedServiceUrl(const QUrl& value) {
        change(rt(), &Runtime::encodedServiceUrl, &Runtime::setEncodedServiceUrl, value,
               &QmlPortalServiceInfo::encodedServiceUrlChanged);
    }
    QString jobId() const { return rt().jobId(); }
    void setJobId(const QString& value) {
        change(rt(), &Runtime::jobId, &Runtime::setJobId, value,
               &QmlPortalServiceInfo::jobIdChanged);
    }
    QString serviceItemId() const { return rt().serviceItemId(); }
    void setServiceItemId(const QString& value) {
        change(rt(), &Runtime::serviceItemId, &Runtime::setServiceItemId, value,
               &QmlPortalServiceInfo::serviceItemIdChanged);
    }
    QString serviceType() const { return rt().serviceType(); }
    void setServiceType(const QString& value) {
        change(rt(), &Runtime::serviceType, &Runtime::setServiceType, value,
               &QmlPortalServiceInfo::serviceTypeChanged);
    }
    QUrl serviceUrl() const { return rt().serviceUrl(); }
    void setServiceUrl(const QUrl& value) {
        change(rt(), &Runtime::serviceUrl, &Runtime::setServiceUrl, value,
               &QmlPortalServiceInfo::serviceUrlChanged);
    }
    int size() const { return rt().size(); }
    void setSize(int value) {
        change(rt(), &Runtime::size, &Runtime::setSize, value, &QmlPortalServiceInfo::sizeChanged);
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }

signals:
    void encodedServiceUrlChanged();
    void jobIdChanged();
    void serviceItemIdChanged();
    void serviceTypeChanged();
    void serviceUrlChanged();
    void sizeChanged();
};
