#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/content_infos.h"

// The QML type PortalItemInfo describes one item, as a portal tells of it or as it is to be added
// or updated.
class QmlPortalItemInfo : public QmlPortalUpload<VorlRuntimeQt::PortalItemInfo> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalAccess, access, setAccess, rt())
    // Whom to name as the source.
    QML_PROPERTY(QString, accessInformation, setAccessInformation, rt())
    // Cut to a whole number.
    QML_PROPERTY(int, avgRating, setAvgRating, rt())
    // Whether users may comment on it.
    QML_PROPERTY(bool, commentsEnabled, setCommentsEnabled, rt())
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    QML_PROPERTY(QString, culture, setCulture, rt())
    QML_PROPERTY(QString, description, setDescription, rt())
    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QML_PROPERTY(QString, file, setFile, rt())
    // The portal gives each item one, of letters, digits, "-" and "_". Empty for any other text.
    // `addItem` needs none.
    QML_PROPERTY(QString, itemId, setItemId, rt())
    // `Enums.PortalItemTypeUnknown` for one that this module doesn't know.
    QML_PROPERTY(QmlEnums::PortalItemType, itemType, setItemType, rt())
    // The terms of use. The text may hold HTML.
    QML_PROPERTY(QString, licenseInfo, setLicenseInfo, rt())
    QML_PROPERTY(QDateTime, modified, setModified, rt())
    // The name of the item's file, without what would hide it or lead out of the folder it is saved
    // in. Empty if nothing remains. The one to show is `title`.
    QML_PROPERTY_OF(QString, name, setName, rt(), fileName)
    // How many users' comments it has.
    QML_PROPERTY(int, numComments, setNumComments, rt())
    // How many ratings `avgRating` is made of.
    QML_PROPERTY(int, numRatings, setNumRatings, rt())
    // How often it was opened.
    QML_PROPERTY(int, numViews, setNumViews, rt())
    // The owner's `username`.
    QML_PROPERTY(QString, owner, setOwner, rt())
    // The id of the folder that it lies in. Empty for the owner's top folder.
    QML_PROPERTY(QString, ownerFolder, setOwnerFolder, rt())
    // Of the item's file, in bytes. -1 if the portal doesn't say.
    QML_PROPERTY(double, size, setSize, rt())
    QML_PROPERTY(QString, snippet, setSnippet, rt())
    QML_PROPERTY(QStringList, tags, setTags, rt())
    QML_PROPERTY(QString, thumbnail, setThumbnail, rt())
    QML_PROPERTY(QUrl, thumbnailUrl, setThumbnailUrl, rt())
    // The name to show.
    QML_PROPERTY(QString, title, setTitle, rt())
    // What more the portal says of the item's type.
    QML_PROPERTY(QStringList, typeKeywords, setTypeKeywords, rt())
    // The address of the service or page that the item stands for. Empty if it has data of its own.
    QML_PROPERTY(QString, url, setUrl, rt())
    // A text to upload as the item's file. It takes the place of `fileContentPath`.
    Q_PROPERTY(QString fileContentText READ fileContentText WRITE setFileContentText NOTIFY
                   fileContentTextChanged)
    // A file to upload. It takes the place of `fileContentText`.
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)
    // A picture to upload, under the name in `thumbnail`. Without that it is left out.
    Q_PROPERTY(QUrl thumbnailContentPath READ thumbnailContentPath WRITE setThumbnailContentPath
                   NOTIFY thumbnailContentPathChanged)
    // Where the item's map or data lie. Writing it also writes `spatialReference`.
    Q_PROPERTY(QmlEnvelope* extent READ extent WRITE setExtent NOTIFY extentChanged)
    // The spatial reference of the `extent` unless the item has one of its own.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference WRITE setSpatialReference
                   NOTIFY spatialReferenceChanged)

public:
    using QmlPortalUpload::QmlPortalUpload;

    QUrl thumbnailContentPath() const { return QUrl::fromLocalFile(rt().thumbnailContentPath()); }
    void setThumbnailContentPath(const QUrl& url) {
        if (contentPathOf(url) == rt().thumbnailContentPath())
            return;
        rt().setThumbnailContentPath(contentPathOf(url));
        emit thumbnailContentPathChanged();
    }
    QmlEnvelope* extent() const {
        return writablePart(this, "extent", newScriptObject<QmlEnvelope>(rt().extent()));
    }
    void setExtent(QmlEnvelope* extent);
    QmlSpatialReference* spatialReference() const {
        return writablePart(this, "spatialReference",
                            newScriptObject<QmlSpatialReference>(rt().spatialReference()));
    }
    void setSpatialReference(QmlSpatialReference* reference);
    Q_INVOKABLE void setPortal(QmlPortal* portal) {
        attachTo(portal);
        emit thumbnailUrlChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }
    void emitFileChanged() override {
        emit fileContentTextChanged();
        emit fileContentPathChanged();
    }

signals:
    void fileContentTextChanged();
    void fileContentPathChanged();
    void thumbnailContentPathChanged();
    void extentChanged();
    void spatialReferenceChanged();
};

// The QML type PortalFolderInfo describes one folder of a user's content.
class QmlPortalFolderInfo : public QmlPortalRecord<VorlRuntimeQt::PortalFolderInfo> {
    Q_OBJECT
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    // For `downloadUserContent`, and for the `ownerFolder` of an item.
    QML_PROPERTY(QString, folderId, setFolderId, rt())
    // The folder's name.
    QML_PROPERTY(QString, title, setTitle, rt())
    // Whose folder it is.
    QML_PROPERTY(QString, username, setUsername, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalResourceInfo describes one of a portal's own files.
class QmlPortalResourceInfo : public QmlPortalRecord<VorlRuntimeQt::PortalResourceInfo> {
    Q_OBJECT
    QML_PROPERTY(QDateTime, created, setCreated, rt())
    // For `downloadResourceData` and `removeResource`.
    QML_PROPERTY(QString, key, setKey, rt())
    // In bytes, as a text.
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
    // The `serviceUrl` with its special characters encoded.
    QML_PROPERTY(QUrl, encodedServiceUrl, setEncodedServiceUrl, rt())
    // The portal's job that makes the service.
    QML_PROPERTY(QString, jobId, setJobId, rt())
    // The item that describes the service.
    QML_PROPERTY(QString, serviceItemId, setServiceItemId, rt())
    // What kind of service it is, in the portal's words.
    QML_PROPERTY(QString, serviceType, setServiceType, rt())
    // The address for a layer or a task.
    QML_PROPERTY(QUrl, serviceUrl, setServiceUrl, rt())
    // In bytes, -1 if the portal doesn't say.
    QML_PROPERTY(double, size, setSize, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }
};
