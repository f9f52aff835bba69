#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_parameters.h"

// The QML type PortalSearchParameters says what to search for, and which page.
class QmlPortalSearchParameters : public QmlPortalRecord<VorlRuntimeQt::PortalSearchParameters> {
    Q_OBJECT
    // Words to find, or conditions such as "owner:anna".
    QML_PROPERTY(QString, query, setQuery, rt())
    // The number of the page's first result, from 1.
    QML_PROPERTY(int, start, setStart, rt())
    // How many results a page has; 10 unless it is set.
    QML_PROPERTY(int, limit, setLimit, rt())
    // Such as "title". The order is ascending, unless `json` has a "sortOrder" of "desc".
    QML_PROPERTY(QString, sortField, setSortField, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

signals:
    // Never sent: there is no such property. `json` has a "sortOrder".
    void sortOrderChanged();
};

// The QML type PortalShareItemParameters names those who may see an item.
class QmlPortalShareItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalShareItemParameters> {
    Q_OBJECT
    // Also those who have no account.
    QML_PROPERTY(bool, everyone, setEveryone, rt())
    // The `groupId` of each group.
    QML_PROPERTY(QStringList, groups, setGroups, rt())
    // All members of the user's organisation.
    QML_PROPERTY(bool, org, setOrg, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalAddResourceParameters describes a file or a text that a portal is to keep.
class QmlPortalAddResourceParameters
    : public QmlPortalUpload<VorlRuntimeQt::PortalAddResourceParameters> {
    Q_OBJECT
    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QML_PROPERTY(QString, file, setFile, rt())
    // The name under which the portal keeps it.
    QML_PROPERTY(QString, key, setKey, rt())
    // The content, if it is no file.
    QML_PROPERTY(QString, text, setText, rt())
    // A text to upload as a file. It takes the place of `fileContentPath`.
    Q_PROPERTY(QString fileContentText READ fileContentText WRITE setFileContentText NOTIFY
                   fileContentTextChanged)
    // A file to upload. It takes the place of `fileContentText`.
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)

public:
    using QmlPortalUpload::QmlPortalUpload;

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }
    void emitFileChanged() override {
        emit fileContentTextChanged();
        emit fileContentPathChanged();
    }

signals:
    void fileContentTextChanged();
    void fileContentPathChanged();
};

// The QML type PortalAnalyzeParameters names the item that is to be analysed.
class QmlPortalAnalyzeParameters : public QmlPortalRecord<VorlRuntimeQt::PortalAnalyzeParameters> {
    Q_OBJECT
    // `Enums.PortalFileTypeCSV` or `Enums.PortalFileTypeShapefile`. The portal is told no other.
    QML_PROPERTY(QmlEnums::PortalFileType, fileType, setFileType, rt())
    // The item whose file it is.
    QML_PROPERTY(QString, itemId, setItemId, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalPublishItemParameters says which item is to become a service, and how.
class QmlPortalPublishItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalPublishItemParameters> {
    Q_OBJECT
    // `Enums.PortalFileTypeCSV` or `Enums.PortalFileTypeShapefile`. The portal is told no other.
    QML_PROPERTY(QmlEnums::PortalFileType, fileType, setFileType, rt())
    // The item whose file it is.
    QML_PROPERTY(QString, itemId, setItemId, rt())
    // What kind of service to make, in the portal's words. It may be left out.
    QML_PROPERTY(QString, outputType, setOutputType, rt())
    // The service's name and more, in the portal's form. PortalAnalyze suggests them.
    QML_PROPERTY(QVariantMap, publishParameters, setPublishParameters, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};
