#pragma once

#include "runtime_qml/portal/qml_portal_rest_value.h"
#include "runtime_qt/portal/values/portal_parameters.h"

// The QML type PortalSearchParameters says what to search for, and which page; `start` counts
// from 1.
class QmlPortalSearchParameters : public QmlPortalRecord<VorlRuntimeQt::PortalSearchParameters> {
    Q_OBJECT
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    Q_PROPERTY(int start READ start WRITE setStart NOTIFY startChanged)
    Q_PROPERTY(int limit READ limit WRITE setLimit NOTIFY limitChanged)
    Q_PROPERTY(QString sortField READ sortField WRITE setSortField NOTIFY sortFieldChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QString query() const { return rt().query(); }
    void setQuery(const QString& value) {
        change(rt(), &Runtime::query, &Runtime::setQuery, value,
               &QmlPortalSearchParameters::queryChanged);
    }
    int start() const { return rt().start(); }
    void setStart(int value) {
        change(rt(), &Runtime::start, &Runtime::setStart, value,
               &QmlPortalSearchParameters::startChanged);
    }
    int limit() const { return rt().limit(); }
    void setLimit(int value) {
        change(rt(), &Runtime::limit, &Runtime::setLimit, value,
               &QmlPortalSearchParameters::limitChanged);
    }
    QString sortField() const { return rt().sortField(); }
    void setSortField(const QString& value) {
        change(rt(), &Runtime::sortField, &Runtime::setSortField, value,
               &QmlPortalSearchParameters::sortFieldChanged);
    }

signals:
    void queryChanged();
    void startChanged();
    void limitChanged();
    void sortFieldChanged();
    void sortOrderChanged();
};

// The QML type PortalShareItemParameters names those who may see an item.
class QmlPortalShareItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalShareItemParameters> {
    Q_OBJECT
    Q_PROPERTY(bool everyone READ everyone WRITE setEveryone NOTIFY everyoneChanged)
    Q_PROPERTY(QStringList groups READ groups WRITE setGroups NOTIFY groupsChanged)
    Q_PROPERTY(bool org READ org WRITE setOrg NOTIFY orgChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    bool everyone() const { return rt().everyone(); }
    void setEveryone(bool value) {
        change(rt(), &Runtime::everyone, &Runtime::setEveryone, value,
               &QmlPortalShareItemParameters::everyoneChanged);
    }
    QStringList groups() const { return rt().groups(); }
    void setGroups(const QStringList& value) {
        change(rt(), &Runtime::groups, &Runtime::setGroups, value,
               &QmlPortalShareItemParameters::groupsChanged);
    }
    bool org() const { return rt().org(); }
    void setOrg(bool value) {
        change(rt(), &Runtime::org, &Runtime::setOrg, value,
               &QmlPortalShareItemParameters::orgChanged);
    }

signals:
    void everyoneChanged();
    void groupsChanged();
    void orgChanged();
};

// The QML type PortalAddResourceParameters describes a file or a text that a portal is to keep.
class QmlPortalAddResourceParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalAddResourceParameters> {
    Q_OBJECT
    Q_PROPERTY(QString file READ file WRITE setFile NOTIFY fileChanged)
    Q_PROPERTY(QString key READ key WRITE setKey NOTIFY keyChanged)
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(QString fileContentText READ fileContentText WRITE setFileContentText NOTIFY
                   fileContentTextChanged)
    Q_PROPERTY(QUrl fileContentPath READ fileContentPath WRITE setFileContentPath NOTIFY
                   fileContentPathChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    // The name under which `fileContentPath` or `fileContentText` is uploaded. Without one, neither
    // is.
    QString file() const { return rt().file(); }
    void setFile(const QString& value) {
        change(rt(), &Runtime::file, &Runtime::setFile, value,
               &QmlPortalAddResourceParameters::fileChanged);
    }
    QString key() const { return rt().key(); }
    void setKey(const QString& value) {
        change(rt(), &Runtime::key, &Runtime::setKey, value,
               &QmlPortalAddResourceParameters::keyChanged);
    }
    QString text() const { return rt().text(); }
    void setText(const QString& value) {
        change(rt(), &Runtime::text, &Runtime::setText, value,
               &QmlPortalAddResourceParameters::textChanged);
    }
    QString fileContentText() const { return rt().fileContentText(); }
    void setFileContentText(const QString& value) {
        change(rt(), &Runtime::fileContentText, &Runtime::setFileContentText, value,
               &QmlPortalAddResourceParameters::fileContentTextChanged);
    }
    QUrl fileContentPath() const { return QUrl::fromLocalFile(rt().fileContentPath()); }
    void setFileContentPath(const QUrl& url) {
        rt().setFileContentPath(contentPathOf(url));
        emit fileContentPathChanged();
    }

protected:
    void emitAllChanged() override { emitPropertiesChanged(); }

signals:
    void fileChanged();
    void keyChanged();
    void textChanged();
    void fileContentTextChanged();
    void fileContentPathChanged();
};

// The QML type PortalAnalyzeParameters names the item that is to be analysed.
class QmlPortalAnalyzeParameters : public QmlPortalRecord<VorlRuntimeQt::PortalAnalyzeParameters> {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::PortalFileType fileType READ fileType WRITE setFileType NOTIFY fileTypeChanged)
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalFileType fileType() const {
        return enumCast<QmlEnums::PortalFileType>(rt().fileType());
    }
    void setFileType(QmlEnums::PortalFileType value) {
        change(rt(), &Runtime::fileType, &Runtime::setFileType, value,
               &QmlPortalAnalyzeParameters::fileTypeChanged);
    }
    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalAnalyzeParameters::itemIdChanged);
    }

signals:
    void fileTypeChanged();
    void itemIdChanged();
};

// The QML type PortalPublishItemParameters says which item is to become a service, and how.
class QmlPortalPublishItemParameters
    : public QmlPortalRecord<VorlRuntimeQt::PortalPublishItemParameters> {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::PortalFileType fileType READ fileType WRITE setFileType NOTIFY fileTypeChanged)
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(QString outputType READ outputType WRITE setOutputType NOTIFY outputTypeChanged)
    Q_PROPERTY(QVariantMap publishParameters READ publishParameters WRITE setPublishParameters
                   NOTIFY publishParametersChanged)

public:
    using QmlPortalRecord::QmlPortalRecord;

    QmlEnums::PortalFileType fileType() const {
        return enumCast<QmlEnums::PortalFileType>(rt().fileType());
    }
    void setFileType(QmlEnums::PortalFileType value) {
        change(rt(), &Runtime::fileType, &Runtime::setFileType, value,
               &QmlPortalPublishItemParameters::fileTypeChanged);
    }
    QString itemId() const { return rt().itemId(); }
    void setItemId(const QString& value) {
        change(rt(), &Runtime::itemId, &Runtime::setItemId, value,
               &QmlPortalPublishItemParameters::itemIdChanged);
    }
    QString outputType() const { return rt().outputType(); }
    void setOutputType(const QString& value) {
        change(rt(), &Runtime::outputType, &Runtime::setOutputType, value,
               &QmlPortalPublishItemParameters::outputTypeChanged);
    }
    QVariantMap publishParameters() const { return rt().publishParameters(); }
    void setPublishParameters(const QVariantMap& value) {
        change(rt(), &Runtime::publishParameters, &Runtime::setPublishParameters, value,
               &QmlPortalPublishItemParameters::publishParametersChanged);
    }

signals:
    void fileTypeChanged();
    void itemIdChanged();
    void outputTypeChanged();
    void publishParametersChanged();
};
