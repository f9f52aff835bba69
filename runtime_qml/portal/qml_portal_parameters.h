#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_parameters.h"

// The QML type PortalSearchParameters says what to search for, and which page; `start` counts
// from 1.
class QmlPortalSearchParameters : public QmlPortalRecord<VorlRuntimeQt::PortalSearchParameters> {
    Q_OBJECT
    QML_PROPERTY(QString, query, setQuery, rt())
    QML_PROPERTY(int, start, setStart, rt())
    QML_PROPERTY(int, limit, setLimit, rt())
    QML_PROPERTY(QString, sortField, setSortField, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;

signals:
    void sortOrderChanged();
};

// The QML type PortalShareItemParameters names those who may see an item.
class QmlPortalShareItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalShareItemParameters> {
    Q_OBJECT
    QML_PROPERTY(bool, everyone, setEveryone, rt())
    QML_PROPERTY(QStringList, groups, setGroups, rt())
    QML_PROPERTY(bool, org, setOrg, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalAddResourceParameters describes a file or a text that a portal is to keep.
class QmlPortalAddResourceParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalAddResourceParameters> {
    Q_OBJECT
    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QML_PROPERTY(QString, file, setFile, rt())
    QML_PROPERTY(QString, key, setKey, rt())
    QML_PROPERTY(QString, text, setText, rt())
    QML_PROPERTY(QString, fileContentText, setFileContentText, rt())
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QUrl fileContentPath() const { return QUrl::fromLocalFile(rt().fileContentPath()); }
    void setFileContentPath(const QUrl& url) {
        rt().setFileContentPath(contentPathOf(url));
        emit fileContentPathChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }

signals:
    void fileContentPathChanged();
};

// The QML type PortalAnalyzeParameters names the item that is to be analysed.
class QmlPortalAnalyzeParameters : public QmlPortalRecord<VorlRuntimeQt::PortalAnalyzeParameters> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalFileType, fileType, setFileType, rt())
    QML_PROPERTY(QString, itemId, setItemId, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};

// The QML type PortalPublishItemParameters says which item is to become a service, and how.
class QmlPortalPublishItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalPublishItemParameters> {
    Q_OBJECT
    QML_PROPERTY(QmlEnums::PortalFileType, fileType, setFileType, rt())
    QML_PROPERTY(QString, itemId, setItemId, rt())
    QML_PROPERTY(QString, outputType, setOutputType, rt())
    QML_PROPERTY(QVariantMap, publishParameters, setPublishParameters, rt())

public:
    using QmlPortalRecord::QmlPortalRecord;
};
