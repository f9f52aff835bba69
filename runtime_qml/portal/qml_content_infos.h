#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/content_infos.h"

// The QML type PortalItemInfo describes one item, as a portal tells of it or as it is to be added
// or updated.
class QmlPortalItemInfo : public QmlPortalRecord<VorlRuntimeQt::PortalItemInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    QML_PROPERTY(QString, accessInformation, setAccessInformation, rt())
    QML_PROPERTY(int, avgRating, setAvgRating, rt())
    QML_PROPERTY(bool, commentsEnabled, setCommentsEnabled, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, culture, setCulture, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QML_PROPERTY(QString, file, setFile, rt())
    QML_PROPERTY(QString, itemId, setItemId, rt())
    QML_PROPERTY(QmlEnums::PortalItemType, itemType, setItemType, rt())
    QML_PROPERTY(QString, licenseInfo, setLicenseInfo, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    QML_PROPERTY(QString, name, setName, rt())
    QML_PROPERTY(int, numComments, setNumComments, rt())
    QML_PROPERTY(int, numRatings, setNumRatings, rt())
    QML_PROPERTY(int, numViews, setNumViews, rt())
    QML_PROPERTY(QString, owner, setOwner, rt())
    QML_PROPERTY(QString, ownerFolder, setOwnerFolder, rt())
    QML_PROPERTY(int, size, setSize, rt())
    QML_PROPERTY(QString, snippet, setSnippet, rt())
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    QML_PROPERTY(QString, title, setTitle, rt())
    QML_PROPERTY(QStringList, typeKeywords, setTypeKeywords, rt())
    QML_PROPERTY(QString, url, setUrl, rt())
    QML_PROPERTY(QString, fileContentText, setFileContentText, rt())
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)
    Q_PROPERTY(QUrl thumbnailContentPath READ thumbnailContentPath WRITE setThumbnailContentPath
                   NOTIFY thumbnailContentPathChanged)
    Q_PROPERTY(QmlEnvelope* extent READ extent WRITE setExtent NOTIFY extentChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference WRITE setSpatialReference
                   NOTIFY spatialReferenceChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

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
    void fileContentPathChanged();
    void thumbnailContentPathChanged();
    void extentChanged();
    void spatialReferenceChanged();
};

// The QML type PortalFolderInfo describes one folder of a user's content.
class QmlPortalFolderInfo : public QmlPortalRecord<VorlRuntimeQt::PortalFolderInfo> {
    Q_OBJECT
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, folderId, setFolderId, rt())
    QML_PROPERTY(QString, title, setTitle, rt())
    QML_PROPERTY(QString, username, setUsername, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalResourceInfo describes one of a portal's own files.
class QmlPortalResourceInfo : public QmlPortalRecord<VorlRuntimeQt::PortalResourceInfo> {
    Q_OBJECT
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, key, setKey, rt())
    Q_PROPERTY(QString size READ size WRITE setSize NOTIFY sizeChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QString size() const { return QString::number(rt().size()); }
    void setSize(const QString& value) {
        change(rt(), &Runtime::size, &Runtime::setSize, value.toLongLong(),
               &QmlPortalResourceInfo::sizeChanged);
    }

signals:
    void sizeChanged();
};

// The QML type PortalServiceInfo describes one service that publishing has made.
class QmlPortalServiceInfo : public QmlPortalRecord<VorlRuntimeQt::PortalServiceInfo> {
    Q_OBJECT
    QML_PROPERTY(QUrl, encodedServiceUrl, setEncodedServiceUrl, rt())
    QML_PROPERTY(QString, jobId, setJobId, rt())
    QML_PROPERTY(QString, serviceItemId, setServiceItemId, rt())
    QML_PROPERTY(QString, serviceType, setServiceType, rt())
    QML_PROPERTY(QUrl, serviceUrl, setServiceUrl, rt())
    QML_PROPERTY(int, size, setSize, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }
};
